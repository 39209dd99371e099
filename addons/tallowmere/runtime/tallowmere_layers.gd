# Helps areas and bodies that were never told what to look for to find what they need.
extends RefCounted


const ALL_LAYERS := 0xFFFFFFFF


# A node whose collision mask is still the default sees only layer 1. Lets it also see the layers that the members of
# the group are on. Whoever comes later may be on any: an area that finds nobody yet looks at all. A body would bump into
# what it sees.
static func notice(node: Node, only_group: StringName) -> void:
	if not node or not node.is_inside_tree() or only_group.is_empty() or node.get(&"collision_mask") != 1:
		return
	var layers := 0
	for body in node.get_tree().get_nodes_in_group(only_group):
		var layer = body.get(&"collision_layer")
		if layer is int:
			layers |= layer
	if layers == 0 and (node is Area2D or node is Area3D):
		layers = ALL_LAYERS
	# Even the same mask, set again, has the engine look at all that the node could touch.
	if layers | 1 != 1:
		node.set(&"collision_mask", layers | 1)
