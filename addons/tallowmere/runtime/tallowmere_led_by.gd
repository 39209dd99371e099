# Who has led a machine to what it does: the player, by a button or a key, or the game, by a death, a touch, or a machine that looks
# whether all is won. When a script has sent the event, nobody knows.
#
# To lead a machine back, it is enough to know that others have led it on, whoever they were: see `led_by` in machine/way_back.cpp.
# Here the player counts apart, since he can do once more what he has done himself. The design of the machine's ways tells it.
#
# A way is here an array of two: the state that was left, and the event that ended it.
extends RefCounted

const SceneMenus := preload("tallowmere_scene_menus.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")

# Of all signals, only these are surely the player's. Whether a scene waits for him at all is asked the other way round: see
# NOT_BY_PLAYERS in tallowmere_scene_purpose.gd.
const BY_BUTTONS := [&"pressed", &"released", &"button_down", &"button_up", &"toggled", &"confirmed", &"id_pressed", &"index_pressed"]


# From where it comes back to, so that he can do the same once more.
static func player(machine: SCMachine) -> bool:
	var ways := _ways_taken(machine)
	return ways and ways.all(_is_for_player) and not is_deed(machine) and _is_in_own_menu(machine)


# Whether the player has asked for what it does.
static func has_wished(machine: SCMachine) -> bool:
	return _ways_taken(machine).any(_is_for_player)


# Whether a panel has come that he can't open again when it is shut, such as "You win!" or a shop between two waves.
static func game(pause: Dictionary) -> bool:
	var ways := _ways_taken(pause.machine)
	if not ways:
		ways = _ways_to_makers(pause.machine)
	if ways.any(_is_for_player):
		return is_deed(pause.machine)
	# Whoever has asked for that may be gone.
	return (ways.any(_is_for_game.bind(pause.machine)) or (pause.asked_since != 0 and (not is_instance_valid(pause.asked_by)
			or SceneMenus.with_askers([pause.asked_by]).any(_is_led_by_game))))


static func _is_led_by_game(machine: SCMachine) -> bool:
	var ways := _ways_taken(machine)
	return not ways.any(_is_for_player) and ways.any(_is_for_game.bind(machine))


# Those on which it may have left the state to which it comes back.
static func _ways_taken(machine: SCMachine) -> Array:
	var way := _way_taken(machine)
	return _ways_to(way[1], machine.find_state(way[0])) if way else []


# The names of the states through which it has come from there.
static func _way_taken(machine: SCMachine) -> Array:
	var left: Array = machine._core_doing().get("way", [])
	var way := left + machine.active_states().map(func(state): return state.state_name)
	for name in SceneMenus.doing_on_return(machine).get("states", [machine.initial_state.state_name]):
		if machine.find_state(name) and left.has(name):
			return way.slice(left.rfind(name))
	return []


# The player has used a key or a button, but the game has looked whether that was right, and something is different since: he has
# dug out the treasure, or opened the door with what he had found. A menu may do one of the two.
static func is_deed(machine: SCMachine) -> bool:
	var states := _way_taken(machine).slice(1).map(machine.find_state).filter(func(state): return state)
	var has_changed := states.any(func(state): return state.actions.any(_changes_game))
	var is_judged := range(1, states.size()).any(func(i): return _ways_to(states[i].state_name, states[i - 1]).any(_is_judgement))
	if SceneMenus.pauses().any(func(pause): return pause.machine == machine):
		return is_judged and has_changed
	return is_judged or has_changed


static func _is_judgement(way: Array) -> bool:
	return (not _is_for_player(way) and way[1] != SCMachineTransition.finished_event()
			and _senders(way).any(func(action): return not action is SCSaveGameAction))


static func _changes_game(action: SCMachineAction) -> bool:
	return action and not action.disabled and (action is SCQueueFreeAction or (action is SCSetVariableAction and action.operation != 0))


# The ways on which a machine has come to put in the panel that this one is in. It has paused the game as it began.
static func _ways_to_makers(machine: SCMachine) -> Array:
	var ways := []
	for maker in makers(machine):
		ways += _all_ways_to(maker.state, maker.machine)
	return ways


# Who puts in the panel that this machine is in. Each is told of like a pause, with the actions that do it.
static func makers(machine: SCMachine) -> Array:
	var all := []
	var files := SceneMenus.brought_around(machine).map(func(panel): return panel.scene_file_path)
	for other in SCMachine.machines_in_the_scene() if files else []:
		for state in other.all_states():
			var bring: Array = state.actions.filter(func(action):
				return action is SCInstantiateAction and SceneNodes.file_made_by(action, other) in files)
			if bring:
				all.append({"machine": other, "state": state, "asked_by": other._core_asked_by(), "bring": bring})
	return all


static func _ways_to(to: StringName, from: SCMachineState) -> Array:
	return from.transitions.filter(func(way): return way and way.to_state == to).map(func(way): return [from, way.event])


static func _all_ways_to(state: SCMachineState, machine: SCMachine) -> Array:
	var ways := []
	machine.all_states().map(func(from): ways.append_array(_ways_to(state.state_name, from)))
	return ways


static func _is_for_player(way: Array) -> bool:
	return way[1] in BY_BUTTONS or _senders(way).any(func(action):
		return (action is SCEventOnInputAction or action is SCInputComboAction
				or (action is SCEventOnSignalAction and action.signal_name in BY_BUTTONS)
				or (action is SCCheckAction and action.condition is SCInputCondition)))


static func _is_for_game(way: Array, machine: SCMachine) -> bool:
	return (way[1] in [SCMachineTransition.finished_event(), &"DIED"] or not _senders(way).is_empty()
			or (machine.target and machine.target.has_signal(way[1])))


static func _senders(way: Array) -> Array:
	return way[0].actions.filter(func(action): return action and not action.disabled and Array(action.events_sent()).has(way[1]))


# Whether the player opens the panel around that button himself. It may be shut by now, but one that nobody opens may be gone, and so
# may be who has paused the game for it.
static func _is_in_own_menu(button: SCMachine) -> bool:
	var opened := _opened_around(button)
	var around: Node = button
	while around and not around is CanvasItem:
		around = around.get_parent()
	if not opened and around is Control:
		return around.is_visible_in_tree() and not SceneMenus.doing_on_return(button).is_empty()
	return opened.all(func(ways): return ways.all(_is_for_player))


# Also in one that the machine has opened itself.
static func is_in_opened_menu(machine: SCMachine) -> bool:
	return _opened_around(machine, _way_taken(machine)).any(func(ways): return ways and ways.all(_is_for_player))


# For each panel around that button, and each that its machine has shown on the way: the ways to the state that shows it.
static func _opened_around(button: SCMachine, way := []) -> Array:
	var opened := []
	for machine in SCMachine.machines_in_the_scene():
		for state in machine.all_states():
			if SceneMenus.shown_in(machine, state).any(func(panel): return panel and (panel.is_ancestor_of(button)
					or (machine == button and way.has(state.state_name)))):
				opened.append(_all_ways_to(state, machine))
	return opened
