# Hands out the fast lane: the one node that asks distance questions and moves bodies for many machines at once.
#
# There is one lane for each way of behaving while the game is paused, so that a machine's work in the lane stops and
# goes on with the machine. The lanes live beside the scenes, under the root, and outlast them.
extends SCFastLane

# Lane by process mode.
static var _lanes := {}


static func lane_for(machine: Node) -> Node:
	if machine == null or not machine.is_inside_tree():
		return null
	var mode := _process_mode_of(machine)
	if mode == Node.PROCESS_MODE_DISABLED:
		return null
	var lane = _lanes.get(mode)
	if not is_instance_valid(lane) or lane.is_queued_for_deletion():
		lane = new()
		lane.name = "TallowMereFastLane%d" % mode
		lane.process_mode = mode
		_lanes[mode] = lane
		# The root is busy while a scene comes in.
		machine.get_tree().root.add_child.call_deferred(lane)
	return lane


# Tells the add-on that this body is moved by setting its position, not by the physics engine.
static func note_moved_by_position(body: Node) -> void:
	body.set_meta(&"tallowmere_moved_by_position", true)


static func _process_mode_of(node: Node) -> int:
	while node and node.process_mode == Node.PROCESS_MODE_INHERIT:
		node = node.get_parent()
	return node.process_mode if node else Node.PROCESS_MODE_PAUSABLE
