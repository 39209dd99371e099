# What the machines of a scene do and know, for the record of the scene, and how they go on with that.
extends RefCounted

const NotedValues := preload("tallowmere_noted_values.gd")
const SceneMenus := preload("tallowmere_scene_menus.gd")
const Stats := preload("tallowmere_stats.gd")
const Visit := preload("tallowmere_visit.gd")

# What a record says of a machine's states.
const DOING := ["states", "around", "way", "outside_since", "actions", "came_from", "asked_by", "kept", "answers", "waits",
		"gathered", "times", "paused_in", "ways", "behind_save", "death_missed_in", "is_to_begin",
		"done"]


# ---- For a record ----

# `path_of`: the nodes in the scene, with their paths. A machine that leads out of it isn't to do that again, and comes back to
# where it was before. `pause`: the one that it begins anew, if there is one.
static func note(machine: Node, about: Dictionary, path_of: Dictionary, turns_back: bool, pause := {}) -> void:
	if machine._is_still_to_begin():
		about.is_to_begin = true
	elif Visit.now.coming_back.has(machine) and machine._core_is_coming_back():
		about.merge(_doing_once_back(machine))
	elif turns_back:
		about.turned_back = true
		var doing := SceneMenus.doing_on_return(machine)
		about.merge(doing)
		about.erase("led_there")
		var seen := SceneMenus.seen_on_return(machine, doing)
		for node in seen:
			if path_of.has(node):
				about.get_or_add("seen", {})[path_of[node]] = seen[node]
	elif pause:
		about.merge(machine._core_doing_anew_in(pause.state))
		about.get_or_add("asked_by", {})[pause.state.state_name] = pause.asked_by
	else:
		about.merge(machine._core_doing())
	if (about.has("is_to_begin") or about.get("states") == []) and machine._knows_values():
		about.knows_values = true
	if about.has("asked_by"):
		about.asked_by = NotedValues.all_noted(about.asked_by, path_of)
	note_values(machine, about, path_of)


# The panel comes again, and asks once more. What the player got as it came, he has.
static func leave_out_what_is_done(about: Dictionary, pause: Dictionary) -> void:
	about.actions = {pause.state.state_name: "".join(pause.state.actions.map(func(action):
		return "-" if is_of_panel(action) or action in pause.get("bring", []) else "o"))}


static func is_of_panel(action: SCMachineAction) -> bool:
	return (action is SCPauseGameAction or action is SCSetVisibleAction or action is SCGrabFocusAction or action is SCShowChoicesAction
			or action is SCEventOnSignalAction or action is SCEventOnInputAction or action is SCInputComboAction)


static func pauses(action: SCMachineAction) -> bool:
	return action is SCPauseGameAction and not action.disabled and action.what == SCPauseGameAction.PAUSE


# Whether its own ways lead it there again where it comes back to.
static func comes_back_by_itself(machine: SCMachine) -> bool:
	var reached: Array = machine.active_states().duplicate()
	for state in reached:
		for way in state.transitions.filter(is_instance_valid):
			var next := machine.find_state(way.to_state)
			if next and not reached.has(next):
				reached.append(next)
	var names := reached.map(func(state): return state.state_name)
	return SceneMenus.doing_on_return(machine).get("states", [machine.initial_state.state_name]).all(names.has)


static func note_values(machine: Node, about: Dictionary, path_of: Dictionary) -> void:
	if machine._paused:
		about.paused = true
	about.values = NotedValues.all_noted(_own_values_of(machine), path_of)


static func _own_values_of(machine: Node) -> Dictionary:
	if machine._knows_values():
		Stats.note_times(machine)
	var own: Dictionary = machine.values.duplicate()
	for variable in own.keys():
		if machine.is_global_value(variable):
			own.erase(variable)
	return own


# The actions that the machine has begun, and won't have begun when it comes back. `then`: what it does then.
static func done_since(machine: SCMachine, then: Dictionary) -> Array:
	var now: Dictionary = machine._core_doing()
	var way: Array = now.get("way", []).slice(then.get("way", []).size())
	return _begun(machine, way, now.get("actions", {}), then.get("actions", {}))


# Those that it has begun by then.
static func done_until(machine: SCMachine, then: Dictionary) -> Array:
	return _begun(machine, then.get("way", []), then.get("actions", {}), {})


static func _begun(machine: SCMachine, way: Array, letters: Dictionary, letters_before: Dictionary) -> Array:
	var begun := []
	for name in way + letters.keys():
		var state := machine.find_state(name)
		for i in state.actions.size() if state else 0:
			if not _is_begun(letters_before, name, i) and (name in way or _is_begun(letters, name, i)):
				begun.append(state.actions[i])
	return begun


# What it will do by itself, when it has a way on. Empty when it waits for others.
static func still_to_do(machine: SCMachine) -> Array:
	var letters: Dictionary = machine._core_doing().get("actions", {})
	var to_do := []
	var active := machine.active_states()
	for state in ahead_of(machine, active):
		if not active.has(state):
			# Those that only wait do something, too.
			to_do += state.actions if state.actions else [null]
			continue
		for i in state.actions.size():
			if not _is_begun(letters, state.state_name, i):
				to_do.append(state.actions[i])
	return to_do


# These states, and those to which they lead on by themselves.
static func ahead_of(machine: SCMachine, states: Array) -> Array:
	var all := states.duplicate()
	for state in all:
		for way in state.transitions:
			var next := machine.find_state(way.to_state) if way and way.event == SCMachineTransition.finished_event() else null
			if next and not all.has(next):
				all.append(next)
	return all


static func _is_begun(letters: Dictionary, state: StringName, action: int) -> bool:
	return not letters.get(state, "").substr(action, 1) in ["", "-"]


# ---- Going on ----

# What the machine knew, with those nodes and resources that are there. `nodes`: those in the scene, by their paths.
static func values_then(machine: Node, about: Dictionary, nodes: Dictionary) -> Dictionary:
	var values := NotedValues.all_found(about.values, nodes)
	# Actions may have kept something for themselves since. What the game's maker has added to the machine stays.
	var in_design: Array = machine.variables.map(func(variable): return variable.name)
	for variable in machine.values:
		if not (about.values.has(variable) or variable in in_design or machine.is_global_value(variable)
				or SCMachineBase.native_helper(&"save_game_holds_an_object", [machine.values[variable]])):
			values[variable] = null
	return values


static func give_values(machine: Node, about: Dictionary, nodes: Dictionary) -> void:
	if about.has("values"):
		SCMachineBase.native_helper(&"save_game_put_in", [machine, values_then(machine, about, nodes)])


static func give_nodes(machine: Node, about: Dictionary, nodes: Dictionary) -> void:
	var held := NotedValues.with_nodes(about.get("values", {}), nodes)
	SCMachineBase.native_helper(&"save_game_put_in", [machine, held])


# What the machine had on the things of the scene is off them then. One that begins anew has no states in the record, and stays in
# those that it is in.
static func leave_states(machine: Node, about: Dictionary) -> void:
	if about.get("is_to_begin"):
		SCPauseGameAction._end_pause_of(machine)
		machine._forget_that_it_began()
		if about.get("knows_values"):
			machine._core_wait_for_record()
	if about.has("states") and not (machine.is_running() and machine._core_waits_for_record()):
		# A pause outlasts the state that begins it.
		SCPauseGameAction._end_pause_of(machine)
		if about.states:
			machine._core_leave_for_record()
	if about.get("states") == []:
		# What an enemy in a pool knew as he was beaten counts for nothing as he starts again. Before the first start, it would be typed in.
		if about.get("knows_values") and not machine._knows_values():
			machine._core_leave_for_record()
		machine.stop()
	machine.set_paused(true)


# The machine stays paused. The game may have been changed since, and have other states. `nodes`: those in the scene, by their
# paths. False when the machine isn't where it was, and so doesn't know what it knew there.
static func go_on(machine: Node, about: Dictionary, nodes: Dictionary) -> bool:
	if about.get("is_to_begin"):
		machine._start_if_it_can()
	var states := _states_in(machine, about)
	if states:
		machine._core_go_on(states, _doing_in(about, nodes))
		machine.set_paused(true)
	return not states.is_empty()


# What runs beside the state that loads the scene comes back at once. False when nothing does.
static func leave_beside(machine: Node, about: Dictionary) -> bool:
	if not machine._core_leave_beside(_states_in(machine, about)):
		return false
	machine.set_paused(true)
	return true


static func go_on_beside(machine: Node, about: Dictionary, nodes: Dictionary) -> void:
	machine._core_go_on_beside(_states_in(machine, about), _doing_in(about, nodes))


# The state that loads the scene does the rest first. But one that waits for the player stays until he leads on from it.
static func come_back_later(machine: Node, about: Dictionary, nodes: Dictionary) -> void:
	var state: SCMachineState = machine._core_state_that_loads()
	if not state or _waits_for_player(state):
		return
	var doing := _doing_in(about, nodes)
	for part in doing.keys().filter(func(each): return not each in DOING):
		doing.erase(part)
	if not doing.has("is_to_begin"):
		# An open menu is left as it is now, and its machines could never load again.
		doing.get_or_add("states", [machine.initial_state.state_name])
	var states := _states_in(machine, doing)
	if not states.has(state) or is_left_over(machine):
		Visit.now.coming_back[machine] = doing
		machine._core_come_back_later(states)


# Whether nothing leads on from the state in which the machine loads the scene.
static func comes_back(machine: Node) -> bool:
	var state: SCMachineState = machine._core_state_that_loads()
	return state and not "FINISHED" in _events_heard_in(state) and not _waits_for_player(state)


static func _events_heard_in(state: SCMachineState) -> Array:
	return state.transitions.map(func(way): return String(way.event) if way else "")


# "Press a key to go on", and what goes on after a moment: such a state leads on itself. Whether it was the player who has led on, is
# asked in tallowmere_led_by.gd, where a moment doesn't count.
static func _waits_for_player(state: SCMachineState) -> bool:
	var ways := _events_heard_in(state)
	return state.actions.any(func(action):
		return (action and not action.disabled and (action is SCEventOnInputAction or action is SCInputComboAction
				or action is SCEventOnSignalAction or (action is SCCheckAction
				and (action.condition is SCInputCondition or action.condition is SCTimeoutCondition)))
				and Array(action.events_sent()).any(ways.has)))


# The loaded game knows nothing of the machine, nor of what it is in.
static func is_left_over(machine: Node) -> bool:
	var node = Visit.now.left_over
	return is_instance_valid(node) and (node == machine or node.is_ancestor_of(machine))


static func come_back(machine: Node) -> void:
	var doing: Dictionary = Visit.now.coming_back[machine]
	Visit.now.coming_back.erase(machine)
	if not machine._core_come_back_in_region(doing):
		leave_states(machine, doing)
		go_on(machine, doing, {})


# A game that is saved until then has the machine where it goes.
static func _doing_once_back(machine: Node) -> Dictionary:
	var doing: Dictionary = machine._core_doing_beside()
	doing.erase("way")
	var then: Dictionary = Visit.now.coming_back[machine]
	for part in then:
		if doing.get(part) is Array:
			doing[part] += then[part]
		elif doing.get(part) is Dictionary:
			doing[part].merge(then[part])
		else:
			doing[part] = then[part]
	return doing


static func _doing_in(about: Dictionary, nodes: Dictionary) -> Dictionary:
	return about.merged({"asked_by": NotedValues.all_found(about.get("asked_by", {}), nodes)}, true)


static func knows_states(machine: Node, about: Dictionary) -> bool:
	return not _states_in(machine, about).is_empty()


# Where one of them is gone, what was around it or beside it goes on all the same.
static func _states_in(machine: Node, about: Dictionary) -> Array:
	return (about.get("states", []) + about.get("around", [])).map(machine.find_state).filter(is_instance_valid)
