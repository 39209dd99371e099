# Hands out the fast lane: the one node that asks distance questions and moves bodies for many machines at once.
#
# It runs also while the game is paused, and passes over the machines that don't. It lives beside the scenes, under the
# root, and outlasts them.
extends SCFastLane

static var _lane: SCFastLane


static func lane_for(machine: Node) -> Node:
	if machine == null or not machine.is_inside_tree():
		return null
	if not is_instance_valid(_lane) or _lane.is_queued_for_deletion():
		_lane = new()
		_lane.name = "TallowMereFastLane"
		_lane.process_mode = Node.PROCESS_MODE_ALWAYS
		# The root is busy while a scene comes in.
		machine.get_tree().root.add_child.call_deferred(_lane)
	return _lane


# Tells the add-on that this body is moved by setting its position, not by the physics engine.
static func note_moved_by_position(body: Node) -> void:
	body.set_meta(&"tallowmere_moved_by_position", true)
