# Knows which device the player used last, from a node that listens below the root window.
extends Node

const NAME := "TallowMereDevices"
const KEYBOARD := "keyboard"
const MOUSE := "mouse"
const GAMEPAD := "gamepad"
const TOUCH := "touch"

static var _known: Node
# The tree that it stands in, or will at the end of the frame.
static var _tree_id := 0

var _last := KEYBOARD


static func last_used(tree: SceneTree) -> String:
	if not is_instance_valid(_known) or _known.is_queued_for_deletion() or _tree_id != tree.get_instance_id():
		_tree_id = tree.get_instance_id()
		_known = new()
		_known.name = NAME
		_known.process_mode = Node.PROCESS_MODE_ALWAYS
		# The root is busy while a scene comes in.
		tree.root.add_child.call_deferred(_known)
	return _known._last


func _input(event: InputEvent) -> void:
	if event is InputEventKey:
		_last = KEYBOARD
	elif event is InputEventMouse:
		_last = MOUSE
	elif event is InputEventJoypadButton or event is InputEventJoypadMotion:
		_last = GAMEPAD
	elif event is InputEventScreenTouch or event is InputEventScreenDrag:
		_last = TOUCH
