# What actions have made that no scene's file knows: nodes of plain kinds, and sounds that never end.
#
# A machine that is put back into a state makes them anew, and the earlier ones go.
extends RefCounted

const SOUND_OF := &"tallowmere_endless_sound_of"
# On a machine: which node each of its actions has made last, all by their ids.
const LAST_MADE := &"tallowmere_last_made"


# `machines` are those that begin anew.
static func end_sounds(scene: Node, machines: Dictionary) -> void:
	for player in scene.get_children().filter(func(node): return node.has_meta(SOUND_OF)):
		var machine := instance_from_id(player.get_meta(SOUND_OF))
		if not machine or machines.has(machine):
			player.free()


static func resume(machine: Node, states: Array) -> void:
	var before := _last_made(machine)
	machine._core_resume(states)
	var now := _last_made(machine)
	for action in before:
		var earlier := instance_from_id(before[action]) as Node
		var later := instance_from_id(now[action]) as Node
		if earlier and later and earlier != later:
			var known_as := earlier.name
			# The name is free at once.
			if earlier.get_parent():
				earlier.get_parent().remove_child(earlier)
			earlier.queue_free()
			later.name = known_as


# A copy of a machine has its notes, too.
static func _last_made(machine: Node) -> Dictionary:
	var notes: Dictionary = machine.get_meta(LAST_MADE, {})
	return notes.made.duplicate() if notes.get("machine") == machine.get_instance_id() else {}
