# The menus that are open as a scene is left or saved.
#
# Machines that leave the scene, save it or have paused the game begin anew when somebody comes back, and nothing is paused
# then. Their menus would stay on the screen for ever, so the record of the scene tells nothing of how those look. A game that
# is loaded from an open menu leaves that open.
extends RefCounted


# Their paths. `path_of`: who is in the scene. `machines`: those that begin anew.
static func open_in(scene: Node, path_of: Dictionary, machines: Array) -> Array:
	var open := path_of.keys().filter(_runs_on_in_pause) if scene.get_tree().paused else []
	for machine in machines:
		if is_instance_valid(machine) and machine is SCMachine and machine.is_inside_tree():
			open += _shown_for_a_while(machine)
	return open.filter(func(menu): return path_of.has(menu)).map(func(menu): return path_of[menu])


# Whether the path is one of theirs or leads into one.
static func holds(open: Array, path: String) -> bool:
	return open.any(func(menu): return path == menu or path.begins_with(menu + "/"))


# What machines that go on have written into the menus, such as a log of quests or a mark on a map: they don't do it again. But
# not what somebody who begins anew writes, too. As keys, for `has`.
static func written_by_others(open: Array, path_of: Dictionary, machines: Array) -> Dictionary:
	var written := {}
	var written_anew := {}
	for node in path_of if open else {}:
		if node is SCMachine:
			var begins_anew := machines.has(node) or holds(open, path_of[node])
			(written_anew if begins_anew else written).merge(_written_by(node))
	for node in written.keys():
		if written_anew.has(node) or not path_of.has(node) or open.has(path_of[node]) or not holds(open, path_of[node]):
			written.erase(node)
	return written


static func _written_by(machine: SCMachine) -> Dictionary:
	var nodes := {}
	for state in machine.all_states():
		for action in state.actions:
			var path = action.get(&"node_path") if action else null
			if path is NodePath:
				nodes[machine.node_at(path) if path else machine.target] = true
	return nodes


static func _is_on_screen(node: Node) -> bool:
	return node is Control or node is Window or SCMachineBase.native_helper(&"lies_in_layer", [node])


# Pause Game sees to that for what it keeps running. Others are made so in the editor.
static func _runs_on_in_pause(node: Node) -> bool:
	return (node.process_mode in [Node.PROCESS_MODE_ALWAYS, Node.PROCESS_MODE_WHEN_PAUSED]
			and not node is SCMachine and _is_on_screen(node))


# What the machine also hides somewhere. All else that it shows is there to stay.
static func _shown_for_a_while(machine: SCMachine) -> Array:
	var ways := {}
	for state in machine.all_states():
		for action in state.actions:
			if action is SCSetVisibleAction:
				var node: Node = machine.node_at(action.node_path) if action.node_path else machine.target
				ways.get_or_add(node, {})[action.what] = true
	return ways.keys().filter(func(node):
		return (node and _is_on_screen(node) and node.get(&"visible")
				and (ways[node].size() > 1 or ways[node].has(SCSetVisibleAction.TOGGLE))))
