# Holds the sound player above it for as long as the game wants that.
#
# The engine lets each sound go on that comes out of a pause, is switched on again or comes back into the tree. A child hears of
# all that after its parent. Whoever else lets the sound go or plays it anew has the last word: then this node goes, too.
extends Node

# Whether the next way into the tree is one back.
var _comes_back := false


func _ready() -> void:
	# Comes in a pause and outside of the tree as well.
	get_tree().process_frame.connect(_look)


func _notification(what: int) -> void:
	if what == NOTIFICATION_PARENTED:
		_comes_back = not get_parent().is_inside_tree()
	elif is_queued_for_deletion():
		return
	elif what == NOTIFICATION_UNPAUSED:
		get_parent().stream_paused = true
	elif what == NOTIFICATION_ENTER_TREE:
		if _comes_back:
			# One with an autoplay begins anew, a moment later.
			SCMachineBase.native_helper(&"hold_player", [get_parent(), true])
		_comes_back = true


func _look() -> void:
	if not get_parent().stream_paused:
		queue_free()
