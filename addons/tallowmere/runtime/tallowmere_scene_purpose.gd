# What a scene is there for, as its machines tell: whether the player has something to do in it, and where it leads.
extends RefCounted

const Doorway := preload("tallowmere_doorway.gd")

# Among the ways: the program ends, or a variable says where to.
const QUITS := ""
const SOMEWHERE := "?"

var has_players := false
# Whether machines do this there. A talk in which nobody can answer asks nothing.
var saves := false
var loads := false
var asks := false
var talks := false
var pauses := false
# The files of the scenes to which its ways lead. As keys.
var ways := {}
# What it tells machines elsewhere: any of that may lead on, too. As keys.
var told := {}
# Whether a machine waits there for more than its own actions, such as for a button.
var waits := false

# The events by which actions say how they ended. As keys.
var _ends := {SCMachineTransition.finished_event(): true}


# Of a scene that isn't running.
static func in_file(file: String) -> RefCounted:
	var scene: Node = load(file).instantiate()
	var purpose := of(scene)
	scene.free()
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


static func of(scene: Node) -> RefCounted:
	var purpose = new()
	var players := Doorway.players_in(scene)
	purpose.has_players = players.any(_takes_part.bind(scene))
	# What those do who only stand there is about the game.
	purpose._ask((([scene] if scene is SCMachine else []) + scene.find_children("*", "SCMachine", true, false)).filter(
			func(machine): return not players.any(func(player): return player.is_ancestor_of(machine))))
	return purpose


# Most machines share their template with others.
func _ask(machines: Array) -> void:
	var known := {}
	var heard := {}
	for machine in machines:
		if machine.template and known.has(machine.template):
			continue
		known[machine.template] = true
		for state in machine.all_states():
			for action in state.actions.filter(func(each): return each and not each.disabled):
				_note(action)
			for transition in state.transitions.filter(is_instance_valid):
				heard[transition.event] = true
	for event in heard:
		told.erase(event)
		waits = waits or not _ends.has(event)


func _note(action: SCMachineAction) -> void:
	if action is SCChangeSceneAction:
		_ends[action.failed_event] = true
		if action.go_to == SCChangeSceneAction.ANOTHER_SCENE:
			ways[_file_of(action)] = true
	elif action is SCQuitGameAction:
		ways[QUITS] = true
	elif action is SCSaveGameAction:
		_ends.merge({action.worked_event: true, action.failed_event: true})
		saves = saves or action.what == SCSaveGameAction.SAVE_THE_SCENE
		loads = loads or action.what == SCSaveGameAction.LOAD_THE_SCENE
	elif action is SCPauseGameAction:
		pauses = true
	elif action is SCShowChoicesAction:
		asks = true
	elif action is SCStartDialogueAction:
		talks = true
		asks = asks or (action.conversation and action.conversation.lines.any(func(line): return line and line.answers))
	elif action is SCSendEventAction and action.reach != SCSendEventAction.THIS_MACHINE:
		told[action.event_name] = true


static func _file_of(action: SCChangeSceneAction) -> String:
	if action.path_variable or action.from_variables.has("scene_path"):
		return SOMEWHERE
	return action.scene.resource_path if action.scene else ResourceUID.ensure_path(action.scene_path)


func is_part_of_game() -> bool:
	return has_players or saves or asks or talks


# Such as a splash, or a choice of languages.
func only_leads_on() -> bool:
	return not (is_part_of_game() or loads or told)


# No machine leads on from there. A script may.
func is_the_end() -> bool:
	return only_leads_on() and not ways
