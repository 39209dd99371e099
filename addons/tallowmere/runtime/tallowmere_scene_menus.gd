# The menus that are open as a scene is left or saved.
#
# Machines that leave the scene or have paused the game are back where they were before when the player comes back, and nothing is
# paused then. Their menus would stay on the screen for ever, so the record of the scene tells nothing of how those look, but for
# whether they are seen in the states that led the machine there. A game that is loaded from an open menu leaves that open.
extends RefCounted

const SceneNodes := preload("tallowmere_scene_nodes.gd")
const Visit := preload("tallowmere_visit.gd")


# Which machines come back otherwise than as they are, since they have paused the game: machine -> the pause that it begins anew,
# or nothing when it is back where it was before. `users`: the machines that save the game, or lead out of the scene.
#
# A machine that lets the player choose for another one does so once more, or the other would wait for ever. But the menu in which
# the game is saved is shut, and a machine that waits for that is back where it was before, too.
static func back_from_pause(those: Array, users: Array) -> Dictionary:
	var back := {}
	for pause in those:
		var asker = pause.asked_by if is_instance_valid(pause.asked_by) else null
		var is_page: bool = back.has(asker) and not back[asker]
		var is_answer: bool = asker and not is_page and not _is_menu_of(pause.machine, users)
		back[pause.machine] = pause if is_answer else {}
		if asker and not is_answer:
			back[asker] = {}
	return back


# The pauses of the game and their machines, as SCPauseGameAction tells them. On the way to another scene, also those that Change
# Scene has ended.
static func pauses() -> Array:
	return (SCPauseGameAction._pauses() + Visit.now.ended_pauses).filter(func(pause): return is_instance_valid(pause.machine))


# Also when one of its buttons does that, or has another machine do it.
static func _is_menu_of(machine: SCMachine, users: Array) -> bool:
	var menus := _shown_for_a_while(machine) + brought_around(machine)
	var all := with_askers(users)
	return all.has(machine) or all.any(func(user): return menus.any(func(menu): return menu.is_ancestor_of(user)))


# The machines, and all that have had them do it.
static func with_askers(users: Array) -> Array:
	var all := users.filter(is_instance_valid)
	for user in all:
		var asker = user._core_asked_by()
		if asker and not all.has(asker):
			all.append(asker)
	return all


# The paths of the open menus. `path_of`: the nodes in the scene, with their paths. `machines`: those that begin anew.
static func open_in(scene: Node, path_of: Dictionary, machines: Array) -> Array:
	var open := _running_on(path_of, machines) if scene.get_tree().paused else []
	for machine in machines:
		var shown := _shown_for_a_while(machine)
		var seen := seen_on_return(machine, doing_on_return(machine)) if shown else {}
		open += shown.filter(func(menu): return not seen.get(menu))
	open += _come_for_pause(machines)
	return open.filter(func(menu): return path_of.has(menu)).map(func(menu): return path_of[menu])


# Scenes that have come for the pause.
static func _come_for_pause(machines: Array) -> Array:
	var menus := []
	for pause in pauses():
		if machines.has(pause.machine) and not doing_on_return(pause.machine):
			menus += brought_around(pause.machine)
	return menus


# Nobody need hide "You win!" before he leads out.
static func shown_for_pause(path_of: Dictionary) -> Array:
	var menus := []
	for pause in pauses():
		menus += shown_in(pause.machine, pause.state).filter(func(menu): return path_of.has(menu) and is_of_interface(menu))
	return menus.map(func(menu): return path_of[menu])


# What the game has made, and the machine is part of.
static func brought_around(machine: SCMachine) -> Array:
	var brought := []
	var node: Node = machine
	while node:
		if is_of_interface(node) and SceneNodes.made_of(node):
			brought.append(node)
		node = node.get_parent()
	return brought


# What is on the screen and runs on in the pause of these machines. All of a layer may: then only what the machines show there is
# their menu, and the goals beside it are none.
static func _running_on(path_of: Dictionary, machines: Array) -> Array:
	var shown := []
	var shown_by_others := []
	var pausing := pauses().map(func(pause): return pause.machine)
	for machine in pausing:
		(shown if machines.has(machine) else shown_by_others).append_array(_shown_for_a_while(machine))
	if pausing and not pausing.any(machines.has):
		return []
	var kept_running := SCPauseGameAction._kept_running()
	return path_of.keys().filter(func(node): return (
			_runs_on_in_pause(node) and not shown_by_others.any(func(menu): return menu == node or menu.is_ancestor_of(node))
			and (not shown or (kept_running.has(node.get_instance_id()) and not shown.any(node.is_ancestor_of)))))


# Whether the path is that of an open menu or leads into one.
static func holds(open: Array, path: String) -> bool:
	return open.any(func(menu): return path == menu or path.begins_with(menu + "/"))


# Whether the record tells nothing of how it looks. Scripts mostly have a layer that runs on in a pause, with the menu and all else that is on
# the screen, such as what is in the bag: so where there are any, only the menu itself is left out.
static func leaves_out(open: Array, path: String) -> bool:
	return path in open or (Visit.now.began_at == INF and holds(open, path))


# What machines that go on have written into the menus, such as a log of quests or a mark on a map: they don't do it again. But
# not what a machine that begins anew writes, too. As keys, for `has`.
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
			nodes[node_of(machine, action)] = true
	nodes.erase(null)
	return nodes


static func is_of_interface(node: Node) -> bool:
	return node is Control or node is Window or SCMachineBase.native_helper(&"lies_in_layer", [node])


# Pause Game sees to that for what it keeps running. Other nodes are made so in the editor.
static func _runs_on_in_pause(node: Node) -> bool:
	return (node.process_mode in [Node.PROCESS_MODE_ALWAYS, Node.PROCESS_MODE_WHEN_PAUSED]
			and not node is SCMachine and is_of_interface(node) and node.get(&"visible"))


# What the machine does when the player comes back, and its menus are shut. What it shows from its first state on is no menu.
static func doing_on_return(machine: SCMachine) -> Dictionary:
	var open := _shown_for_a_while(machine)
	var opening := machine.all_states().filter(func(state):
		return _changes_in(state).any(func(action):
			return action.what != SCSetVisibleAction.HIDE and open.has(node_of(machine, action))))
	# Or has another machine open it.
	var waiting := []
	for pause in pauses():
		if pause.asked_by == machine:
			waiting += machine._core_states_since(pause.asked_since)
	var doing: Dictionary = machine._core_doing_on_return(opening + waiting)
	# Whoever shuts a panel before it leads out needn't ask in it again. What asks from the beginning on is a title, and no way back.
	var before := doing
	var asked := _asking_in_shut_panel(machine, before)
	while asked:
		opening += asked
		before = machine._core_doing_on_return(opening + waiting)
		asked = _asking_in_shut_panel(machine, before).filter(func(state): return not opening.has(state))
	if before or doing:
		return before if before else doing
	return machine._core_doing_on_return(waiting)


static func _asking_in_shut_panel(machine: SCMachine, doing: Dictionary) -> Array:
	return doing.get("states", []).map(machine.find_state).filter(func(state):
		return state and not machine.active_states().has(state) and shown_in(machine, state).any(func(menu):
			return (menu and is_of_interface(menu) and not menu.visible and state.actions.any(func(action):
				return action is SCEventOnSignalAction and menu.is_ancestor_of(node_of(machine, action))))))


# Whether that is seen then which the machine shows and hides.
static func seen_on_return(machine: SCMachine, doing: Dictionary) -> Dictionary:
	var seen := {}
	var for_a_while := _for_a_while(machine)
	for name in doing.get("led_there", []) if for_a_while else []:
		for action in _changes_in(machine.find_state(name)):
			var node := node_of(machine, action)
			if for_a_while.has(node) and action.what != SCSetVisibleAction.TOGGLE:
				seen[node] = action.what == SCSetVisibleAction.SHOW
	return seen


# As the machine knows it that comes back.
static func show_as_then(about: Dictionary, nodes: Dictionary) -> void:
	for path in about.get("seen", {}):
		if is_instance_valid(nodes.get(path)):
			nodes[path].set(&"visible", about.seen[path])


static func shows_one_of(machine: SCMachine, open: Array, path_of: Dictionary) -> bool:
	return not open.is_empty() and _shown_for_a_while(machine).any(func(menu): return open.has(path_of.get(menu, "")))


# All else that the machine shows is there to stay.
static func _shown_for_a_while(machine: Variant) -> Array:
	if not is_instance_valid(machine) or not machine is SCMachine or not machine.is_inside_tree():
		return []
	return _for_a_while(machine).filter(func(node): return node.get(&"visible"))


# What the machine shows in one state and hides in another.
static func _for_a_while(machine: SCMachine) -> Array:
	var ways := {}
	for state in machine.all_states():
		for action in _changes_in(state):
			ways.get_or_add(node_of(machine, action), {})[action.what] = true
	return ways.keys().filter(func(node):
		return (node and is_of_interface(node)
				and (ways[node].size() > 1 or ways[node].has(SCSetVisibleAction.TOGGLE))))


static func shown_in(machine: SCMachine, state: SCMachineState) -> Array:
	var showing := _changes_in(state).filter(func(action): return action.what != SCSetVisibleAction.HIDE)
	return showing.map(func(action): return node_of(machine, action))


static func _changes_in(state: SCMachineState) -> Array:
	return state.actions.filter(func(action): return action is SCSetVisibleAction)


# What the action is about, null when it is about no node.
static func node_of(machine: SCMachine, action: SCMachineAction) -> Node:
	var path = action.get(&"machine_path" if action is SCEnableMachineAction else &"node_path") if action else null
	return null if not path is NodePath else machine.node_at(path) if path else machine.target
