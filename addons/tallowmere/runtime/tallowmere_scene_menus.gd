# The menus that are open as a scene is left or saved.
#
# Whoever comes back finds them shut: nothing is paused then, and their machines begin anew. So the record of the scene tells
# nothing of how they look. A game that is loaded from an open menu leaves that open.
extends RefCounted


# Their paths. `path_of`: who is in the scene. `asking`: the machines that leave or save it.
static func open_in(scene: Node, path_of: Dictionary, asking: Array) -> Array:
	var open := path_of.keys().filter(_runs_on_in_pause) if scene.get_tree().paused else []
	for machine in asking:
		if _lies_in_layer(machine):
			open.append(_menu_around(machine, open))
	return open.filter(func(menu): return path_of.has(menu)).map(func(menu): return path_of[menu])


# Whether the path is one of theirs or leads into one.
static func holds(open: Array, path: String) -> bool:
	return open.any(func(menu): return path == menu or path.begins_with(menu + "/"))


# Pause Game sees to that for what it keeps running. Others are made so in the editor.
static func _runs_on_in_pause(node: Node) -> bool:
	if node is SCMachine:
		return SCPauseGameAction._kept_running().has(node.get_instance_id()) and _lies_in_layer(node)
	return (node.process_mode in [Node.PROCESS_MODE_ALWAYS, Node.PROCESS_MODE_WHEN_PAUSED]
			and (node is Control or node is Window or _lies_in_layer(node)))


# False for whoever is gone.
static func _lies_in_layer(node: Variant) -> bool:
	return SCMachineBase.native_helper(&"lies_in_layer", [node])


# The outermost control around it, but for one that holds all that is on the screen, other menus among it.
static func _menu_around(machine: Node, others: Array) -> Control:
	var menu: Control = null
	var above := machine.get_parent()
	while (above and not above is CanvasLayer
			and not others.any(func(other): return other != machine and above.is_ancestor_of(other))):
		if above is Control:
			menu = above
		above = above.get_parent()
	return menu
