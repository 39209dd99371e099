# Nodes of the add-on's scripts that live beside the scenes, below the root window, and work through every pause. They come
# after all scenes, so that the last child is the newest scene to whoever asks, and input reaches them before the scenes.
extends RefCounted


# Whether the node stands in the tree, or will at the end of the frame.
static func has(tree: SceneTree, node: Variant) -> bool:
	return (is_instance_valid(node) and not node.is_queued_for_deletion()
			and node.get_meta(&"tree_id") == tree.get_instance_id())


static func add(tree: SceneTree, node: Node, name: String) -> Node:
	node.name = name
	node.process_mode = Node.PROCESS_MODE_ALWAYS
	node.set_meta(&"tree_id", tree.get_instance_id())
	# The root is busy while a scene comes in.
	tree.root.add_child.call_deferred(node, false, Node.INTERNAL_MODE_BACK)
	return node
