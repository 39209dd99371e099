# Helps areas and bodies that were never told what to look for to find what they need.
extends RefCounted


# A node whose collision mask is still the default sees only layer 1. Lets it also see the layers that the members of
# the group are on.
static func notice(node: Node, only_group: StringName) -> void:
	if not node or not node.is_inside_tree() or only_group.is_empty() or node.get(&"collision_mask") != 1:
		return
	var mask := 1
	for body in node.get_tree().get_nodes_in_group(only_group):
		var layer = body.get(&"collision_layer")
		if layer is int:
			mask |= layer
	node.set(&"collision_mask", mask)
