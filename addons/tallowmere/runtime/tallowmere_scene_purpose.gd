# What a scene is there for, as its machines tell: whether the player has something to do in it, and where it leads. What they have
# autoloads do counts like what they do themselves, so that a game is the same whoever saves it.
extends RefCounted

const Doorway := preload("tallowmere_doorway.gd")

# Among the ways: the program ends, or a variable says where to.
const QUITS := ""
const SOMEWHERE := "?"
# What comes by itself, or when a button only shows off.
const NOT_BY_PLAYERS := [&"timeout", &"finished", &"animation_finished", &"mouse_entered", &"mouse_exited", &"focus_entered",
		&"focus_exited"]

var has_players := false
# What machines do there.
var saves := false
var loads := false
# Whether one of them looks by itself for a game to load, as levels do.
var looks := false
var asks := false
var talks := false
# Whether the player can do something there that leads nowhere, such as a move in a puzzle.
var is_played_with := false
# Whether something waits there for the player, and not only for its own actions.
var waits := false
# Whether one of its ways is taken without him.
var leads_on_by_itself := false
# Whether the player can pause there, as in a game. A page that only ends a pause is none.
var pauses := false
# Whether its title lies over the game: a panel that is seen as the scene begins, from which games are loaded, and that is hidden then.
var has_title := false
# The files of the scenes to which its ways lead. As keys.
var ways := {}
# How many levels those are, as far as two. -1 until somebody has looked; see tallowmere_way_in.gd.
var levels := -1
# What it tells machines elsewhere. As keys.
var told := {}

# The events by which actions say how they ended. As keys.
var _ends := {SCMachineTransition.finished_event(): true}
var _heard := {}
var _is_of_menus := false


static func of(scene: Node) -> RefCounted:
	var purpose = new()
	var players := Doorway.players_in(scene)
	purpose.has_players = players.any(_takes_part.bind(scene))
	# What those do who only stand there is about the game.
	var machines := (([scene] if scene is SCMachine else []) + scene.find_children("*", "SCMachine", true, false)).filter(
			func(machine): return not players.any(func(each): return each.is_ancestor_of(machine)))
	# Most machines share their template with others.
	var known := {}
	for machine in machines:
		if not (machine.template and known.has(machine.template)):
			known[machine.template] = true
			purpose._add(_of_machine(machine))
	for event in purpose._heard:
		purpose.told.erase(event)
	purpose._add_what_is_told(scene)
	purpose.has_title = purpose.loads and _has_title_over_game(machines)
	return purpose


# Of a scene that isn't running.
static func in_file(file: String) -> RefCounted:
	var packed: PackedScene = load(file)
	if not packed or not packed.can_instantiate():
		return new()
	var scene := packed.instantiate()
	var purpose := of(scene)
	scene.free()
	return purpose


func _add_what_is_told(scene: Node) -> void:
	var outside := SCMachine.machines_in_the_scene().filter(_is_outside.bind(scene)) if told else []
	var events := told.keys()
	# They may tell others in turn.
	for event in events:
		for machine in outside:
			var done := of_actions(_done_when_told(machine, event))
			_add(done)
			events.append_array(done.told.keys().filter(func(other): return not events.has(other)))


static func _is_outside(machine: SCMachine, scene: Node) -> bool:
	var running := machine.get_tree().current_scene
	return not [scene, running].any(func(each): return each and (each == machine or each.is_ancestor_of(machine)))


# All that the machine does until it waits for something again.
static func _done_when_told(machine: SCMachine, event: StringName) -> Array:
	var waiting := machine.all_states().filter(func(state): return _next(state, [event]))
	var doing := []
	waiting.map(func(state): doing.append_array(_next(state, [event])))
	var actions := []
	for name in doing:
		var state := machine.find_state(name)
		if state and not waiting.has(state):
			actions += state.actions
			var ends: Array = of_actions(state.actions)._ends.keys()
			doing.append_array(_next(state, ends).filter(func(other): return not doing.has(other)))
	return actions


static func _next(state: SCMachineState, events: Array) -> Array:
	return state.transitions.filter(func(each): return each and events.has(each.event)).map(func(each): return each.to_state)


static func of_actions(actions: Array) -> RefCounted:
	var purpose = new()
	for action in actions:
		if action and not action.disabled:
			purpose._note(action)
	return purpose


# In a map or a film they may be hidden, or switched off.
static func are_players_in(scene: Node) -> bool:
	return Doorway.players_in(scene).any(_takes_part.bind(scene))


static func _takes_part(node: Node, scene: Node) -> bool:
	while node.get(&"visible") != false and node.process_mode != Node.PROCESS_MODE_DISABLED:
		if node == scene:
			return true
		node = node.get_parent()
	return false


static func _of_machine(machine: SCMachine) -> RefCounted:
	var actions := []
	var heard := {}
	for state in machine.all_states():
		actions += state.actions
		for transition in state.transitions.filter(is_instance_valid):
			heard[transition.event] = true
	var purpose := of_actions(actions)
	purpose._heard = heard
	purpose.waits = heard.keys().any(func(event): return not purpose._ends.has(event) and not event in NOT_BY_PLAYERS)
	purpose.looks = purpose.loads and not purpose.waits
	purpose.leads_on_by_itself = purpose.ways and not purpose.waits
	purpose.is_played_with = purpose.waits and not (purpose.ways or purpose.told or purpose._is_of_menus)
	return purpose


func _add(other: RefCounted) -> void:
	for part in [&"saves", &"loads", &"looks", &"asks", &"talks", &"is_played_with", &"waits", &"leads_on_by_itself", &"pauses"]:
		set(part, get(part) or other.get(part))
	ways.merge(other.ways)
	told.merge(other.told)
	_heard.merge(other._heard)


func _note(action: SCMachineAction) -> void:
	if action is SCChangeSceneAction:
		_ends[action.failed_event] = true
		var file := _file_of(action)
		if file and action.go_to == SCChangeSceneAction.ANOTHER_SCENE:
			ways[file] = true
	elif action is SCQuitGameAction:
		ways[QUITS] = true
	elif action is SCSaveGameAction:
		_is_of_menus = true
		_ends.merge({action.worked_event: true, action.failed_event: true})
		saves = saves or action.what == SCSaveGameAction.SAVE_THE_SCENE
		loads = loads or action.what == SCSaveGameAction.LOAD_THE_SCENE
	elif action is SCPauseGameAction:
		_is_of_menus = true
		pauses = pauses or action.what != SCPauseGameAction.RESUME
	elif action is SCShowChoicesAction:
		asks = true
	elif action is SCStartDialogueAction:
		talks = true
	elif action is SCSendEventAction and action.reach != SCSendEventAction.THIS_MACHINE:
		told[action.event_name] = true


static func _file_of(action: SCChangeSceneAction) -> String:
	if action.path_variable or action.from_variables.has("scene_path"):
		return SOMEWHERE
	return action.scene.resource_path if action.scene else ResourceUID.ensure_path(action.scene_path)


# ---- A title over the game ----

# One that pauses the game as it is opened later is none. But a title is shown again behind its options.
static func _has_title_over_game(machines: Array) -> bool:
	# Panel -> whether it is seen as the scene begins; whether it pauses the game later; the machines that show or hide it.
	var at_first := {}
	var later := {}
	var changed_by := {}
	# Most machines share their template with others.
	var changes_in := {}
	for machine in machines:
		if not changes_in.has(machine.template):
			changes_in[machine.template] = _shown_or_hidden_by(machine)
		var first := _at_first(machine) if changes_in[machine.template] else []
		for change in changes_in[machine.template]:
			var state: SCMachineState = change[0]
			var panel: Node = machine.get_node_or_null(change[1]) if change[1] else machine.get_parent()
			if not _holds_buttons(panel):
				continue
			changed_by.get_or_add(panel, []).append(machine)
			if first.has(state):
				at_first[panel] = change[2] == SCSetVisibleAction.SHOW
			else:
				later[panel] = later.get(panel, false) or (change[2] != SCSetVisibleAction.HIDE and of_actions(state.actions).pauses)
	return later.keys().any(func(panel):
		return (not later[panel] and at_first.get(panel, panel.visible)
				and (machines.any(_loads_from.bind(panel, machines)) or changed_by[panel].any(_loads_from_first_state))))


# Rows of a state, the path of the node that it shows or hides, and which of both it does, as in Set Visible.
static func _shown_or_hidden_by(machine: SCMachine) -> Array:
	var changes := []
	for state in machine.all_states():
		for action in state.actions:
			if not action or action.disabled:
				continue
			if action is SCSetVisibleAction:
				changes.append([state, action.node_path, action.what])
			elif action is SCQueueFreeAction and not action.group:
				changes.append([state, action.node_path, SCSetVisibleAction.HIDE])
			elif action is SCSetPropertyAction and action.property == "visible":
				changes.append([state, action.node_path, SCSetVisibleAction.SHOW if action.value else SCSetVisibleAction.HIDE])
	return changes


# In a 2D game, the buttons may lie below a Node2D. The scene may not be there yet.
static func _holds_buttons(node: Node) -> bool:
	return node is Control or node is CanvasLayer or (node is Node2D and not node.find_children("*", "BaseButton", true, false).is_empty())


# What it does as the scene begins, until it waits for somebody, or for longer than a logo is shown.
static func _at_first(machine: SCMachine) -> Array:
	const LOGO_SECONDS := 5.0
	var states := [machine.template.initial_state] if machine.template and machine.template.initial_state else []
	for state in states:
		if not state.actions.any(func(action): return action is SCWaitAction and action.seconds > LOGO_SECONDS):
			for name in _next(state, of_actions(state.actions)._ends.keys()):
				var next := machine.find_state(name)
				if next and not states.has(next):
					states.append(next)
		states.append_array(state.inner_starts().filter(is_instance_valid))
	return states


# With a machine below its "Continue", which may have others do it.
static func _loads_from(machine: SCMachine, panel: Node, machines: Array) -> bool:
	if not panel.is_ancestor_of(machine):
		return false
	var purpose := _of_machine(machine)
	return purpose.loads or purpose.told.keys().any(func(event):
		return (machines + Array(SCMachine.machines_in_the_scene())).any(_loads_when_told.bind(event)))


# With one machine for all of the menu, which hears of its buttons.
static func _loads_from_first_state(machine: SCMachine) -> bool:
	return _at_first(machine).any(func(state):
		return state.transitions.any(func(way): return way and _loads_when_told(machine, way.event)))


static func _loads_when_told(machine: SCMachine, event: StringName) -> bool:
	return of_actions(_done_when_told(machine, event)).loads


# ---- What that means ----

func is_part_of_game() -> bool:
	return has_players or saves or asks or talks


# Such as a splash.
func is_passed_by() -> bool:
	return leads_on_by_itself and not waits


# Such as a title with "New" and "Continue".
func offers_choice() -> bool:
	return not leads_on_by_itself and waits and (loads or ways.size() > 1)


# Such as one with "Start" and "Quit".
func only_starts() -> bool:
	return ways.keys().filter(func(way): return way != QUITS).size() <= 1


func leads_to(files: Array) -> bool:
	return files.any(func(file): return ways.has(file))


# Such as a choice of languages.
func only_leads_on() -> bool:
	return not (is_part_of_game() or loads or told)


# No machine leads on from there, and there is nothing else to do. A script may lead on.
func is_the_end() -> bool:
	return only_leads_on() and not ways and not is_played_with
