# What a scene is there for, as its machines tell: whether the player has something to do in it, and where it leads. What they have
# autoloads do counts like what they do themselves, so that a game is the same whoever saves it.
extends RefCounted

const Doorway := preload("tallowmere_doorway.gd")

# Among the ways: the program ends, or a variable says where to.
const QUITS := ""
const SOMEWHERE := "?"
# What comes by itself, or when a button only shows off. All else may be the player's, also an event that only a script knows. Whether
# it was, is asked more strictly: see BY_BUTTONS in tallowmere_led_by.gd.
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
# The files of the scenes to which its ways lead. As keys.
var ways := {}
# How many levels those are, as far as two. -1 until somebody has looked.
var levels := -1
# What it tells machines elsewhere. As keys.
var told := {}

# The events by which actions say how they ended. As keys.
var _ends := {SCMachineTransition.finished_event(): true}
var _heard := {}
var _is_of_menus := false


static func of(scene: Node) -> RefCounted:
	var purpose = new()
	purpose.has_players = are_players_in(scene)
	# Most machines share their template with others.
	var known := {}
	for machine in machines_in(scene):
		if not (machine.template and known.has(machine.template)):
			known[machine.template] = true
			purpose._add(_of_machine(machine))
	for event in purpose._heard:
		purpose.told.erase(event)
	purpose._add_what_is_told(scene)
	return purpose


# Without those of the players. What those do who only stand there is about the game.
static func machines_in(scene: Node) -> Array:
	var players := Doorway.players_in(scene)
	return (([scene] if scene is SCMachine else []) + scene.find_children("*", "SCMachine", true, false)).filter(func(machine):
		return not players.any(func(each): return each.is_ancestor_of(machine)))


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
	var outside := _machines_outside(scene) if told else []
	var events := told.keys()
	# They may tell others in turn.
	for event in events:
		for machine in outside:
			var done := of_actions(_done_when_told(machine, event))
			_add(done)
			events.append_array(done.told.keys().filter(func(other): return not events.has(other)))


# Such as those of autoloads.
static func _machines_outside(scene: Node) -> Array:
	return Array(SCMachine.machines_in_the_scene()).filter(func(machine):
		return not [scene, machine.get_tree().current_scene].any(func(each): return each and (each == machine or each.is_ancestor_of(machine))))


# All that the machine does until it waits for something again.
static func _done_when_told(machine: SCMachine, event: StringName) -> Array:
	var waiting := machine.all_states().filter(func(state): return _states_behind(state, [event]))
	var doing := []
	waiting.map(func(state): doing.append_array(_states_behind(state, [event])))
	var actions := []
	for name in doing:
		var state := machine.find_state(name)
		if state and not waiting.has(state):
			actions += state.actions
			var ends: Array = of_actions(state.actions)._ends.keys()
			doing.append_array(_states_behind(state, ends).filter(func(other): return not doing.has(other)))
	return actions


static func _states_behind(state: SCMachineState, events: Array) -> Array:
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


# ---- What that means ----

func is_part_of_game() -> bool:
	return has_players or saves or asks or talks


func has_something_to_do() -> bool:
	return is_part_of_game() or is_played_with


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
