# What has become of a scene: to save it, and to find it again as it was left.
#
# Here is when that happens. Save Game calls `save` and `load_into`, and Change Scene calls `leave`. What happens then stands in
# files of its own.
#
# On the way from scene to scene:
#
#   tallowmere_scene_changer.gd   fades, loads, and puts the next scene in the place of the old one
#   tallowmere_leading_out.gd     which machines lead out of a scene
#   tallowmere_doorway.gd         who comes through a door, and where they stand then
#   tallowmere_scene_arrival.gd   how a scene comes, and what one that comes back does first
#   tallowmere_scene_return.gd    makes a scene what its record says
#   tallowmere_scene_beginning.gd  what the project's scripts decide as it begins
#   tallowmere_known_better.gd    what they know better than the record of it
#   tallowmere_set_going.gd       what they set going then
#   tallowmere_once_more.gd       what of that was over as a game was saved
#   tallowmere_story.gd           what a game knows beside the running scene: who travels with what, and the scenes left behind
#   tallowmere_visit.gd           what is known of the running scene since it came
#   tallowmere_way_in.gd          which scenes lie before the game, such as the title
#   tallowmere_way_out.gd         where a saved game goes on whose saver has led out of the scene
#   tallowmere_scene_purpose.gd   what a scene is there for: the game, a page between two scenes, loading
#   tallowmere_carry_over.gd      how travellers are packed
#
# The record of a scene:
#
#   tallowmere_scene_record.gd    takes it
#   tallowmere_scene_file.gd      what there is in one, and its file in a saved game
#   tallowmere_older_saves.gd     makes those of earlier versions such as today's
#   tallowmere_variables_before.gd  the variables of the slot, while only they are new
#   tallowmere_scene_nodes.gd     who is who
#   tallowmere_scene_origins.gd   what they were like at first
#   tallowmere_scene_machines.gd  what machines do and know
#   tallowmere_scene_menus.gd     open menus
#   tallowmere_scene_touches.gd   who touches whom
#   tallowmere_scene_loot.gd      what lies on the floor
#   tallowmere_scene_travellers.gd  the travellers whom it sets up by itself
#   tallowmere_own_state.gd       what no property of a node tells
#   tallowmere_outside.gd         how it was outside of the scene, such as the music
#   tallowmere_noted_values.gd    values, and in them resources (tallowmere_project_files.gd) and nodes
#
# Travellers go on into other scenes, so the record leaves them out, unless a game is saved.
#
# No setting tells some of what a maker wants. These are the rules for that, each with the game that it serves, and the one that it
# has to leave alone. Where one is wrong, the game is to go on.
#
#   Whoever leads out of a scene is back where others had led him when the player comes back (way_back.cpp).
#       a locked door that creaks before it leads on           a level that is set up as it begins, and only once
#   So is whoever saves and then leads to the title, or quits (tallowmere_way_out.gd).
#       "Save and quit"                                        a level that saves as it is won, and shows a map
#   But not behind a choice that the player has made since: the story has gone on (way_back.cpp).
#       a reward between two choices                           "Stop for today", which is a choice itself
#   The menu in which a game is saved is shut when that is loaded, whatever shows it (tallowmere_scene_menus.gd).
#       a pause menu with a Save button                        a night that pauses the game, saves, and goes on by itself
#   A choice that pauses the game is asked again when another machine waits for it (tallowmere_scene_menus.gd).
#       three cards as a reward                                a shop that the player has opened
#   While all players are beaten, or one of them as the game is about to be loaded for that, the older saved game stays.
#       a checkpoint beside the pit                            a trainer whose pet has fallen, a friend who is helped up
#   Whoever loads the scene is back where he was saved, too, once his state has done the rest (tallowmere_scene_machines.gd).
#       "Try again", with a fade                               "Press a key to go on"
#   A level that looks as it begins whether there is something to load for it means only itself.
#       a dungeon with a save of its own                       a loading screen, and a program that continues as it begins
#   The Change Scene of a machine that loads a game only lends that its fade (tallowmere_scene_changer.gd).
#       "Continue", which goes on to "New game"                a load that has failed
#   Whoever has just arrived in a doorway isn't led back by it (way_back.cpp, system_events.cpp).
#       a spot in the doorway                                  "Press E", and a fight against time
#   Whoever was beside the player comes along, and stands beside him (tallowmere_doorway.gd).
#       a dog                                                  a guard who is at home in that scene
#   A traveller who isn't known there gets what another one has left (tallowmere_story.gd).
#       a hero with another name in a film                     players whom a script brings one by one
#   Darkness stays behind with the one who has made it, unless he leads on or has it done (fade_screen_native.cpp).
#       who dies in a door that leads on                       a level that comes out of the dark by itself
#   A player with a global health who was beaten has it back as he begins (sc_machine.cpp).
#       "New game" after a death                               a boss who stays dead
extends RefCounted

const CarryOver := preload("tallowmere_carry_over.gd")
const Doorway := preload("tallowmere_doorway.gd")
const LeadingOut := preload("tallowmere_leading_out.gd")
const ProjectFiles := preload("tallowmere_project_files.gd")
const SceneArrival := preload("tallowmere_scene_arrival.gd")
const SceneFile := preload("tallowmere_scene_file.gd")
const SceneMachines := preload("tallowmere_scene_machines.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")
const ScenePurpose := preload("tallowmere_scene_purpose.gd")
const SceneRecord := preload("tallowmere_scene_record.gd")
const SceneReturn := preload("tallowmere_scene_return.gd")
const Story := preload("tallowmere_story.gd")
const VariablesBefore := preload("tallowmere_variables_before.gd")
const Visit := preload("tallowmere_visit.gd")
const Warnings := preload("tallowmere_warnings.gd")
const WayIn := preload("tallowmere_way_in.gd")
const WayOut := preload("tallowmere_way_out.gd")
# It preloads this script, so it is loaded when it is needed.
const SCENE_CHANGER := "res://addons/tallowmere/runtime/tallowmere_scene_changer.gd"

static var _ends: Dictionary:
	get: return Visit.now.ends


# ---- Save Game ----

static func save(machine: Node, path: String) -> bool:
	var scene := _scene_around(machine)
	if not scene or not scene.scene_file_path or _is_kept_beside(machine, scene):
		return false
	# The player would lie there for ever in the loaded game, so the older saved game stays, with its variables.
	if _are_players_beaten(scene) or _is_left_by_players(scene):
		VariablesBefore.stay(_variables_beside(path), machine.running_state())
		return false
	var games: Array = machine._core_note_save()
	# Whether the file can be written shows at once all the same.
	_save_again_if_early(scene, machine, _write.bind(scene, machine, games, path))
	return _write(scene, machine, games, path)


# Called before a machine saves variables there. They belong to the scene that is saved in the same slot. Without one, the level
# begins anew with them, and takes its fee again.
static func before_saving_variables(machine: Node, path: String, save_them: Callable) -> void:
	var scene := _scene_around(machine)
	if not scene:
		return
	_save_again_if_early(scene, machine, _save_with_scene.bind(path, save_them))
	VariablesBefore.keep(path, machine.running_state())
	if machine is SCMachine and SceneMachines.still_to_do(machine).any(_saves_scene_beside.bind(path, machine)):
		VariablesBefore.lay_aside(path)


static func _saves_scene_beside(action: Resource, path: String, machine: SCMachine) -> bool:
	return (action is SCSaveGameAction and action.what == SCSaveGameAction.SAVE_THE_SCENE and not action.disabled
			and action._path(machine) == path)


static func _save_with_scene(path: String, save_them: Callable) -> void:
	if _ends.has(VariablesBefore.scene_beside(path)):
		VariablesBefore.keep(path)
		save_them.call()


static func _variables_beside(path: String) -> String:
	return path.trim_suffix(".scene.json") + ".json"


# Called before anybody looks into a slot.
static func put_in_order(path: String) -> void:
	VariablesBefore.put_in_order(path)


# A machine that saves as the scene is coming saves one that isn't complete yet.
static func _save_again_if_early(scene: Node, machine: Node, save_it: Callable) -> void:
	if is_same(scene, Visit.now.coming):
		Visit.now.saved_early.append(save_it)
	elif (not scene.is_node_ready() or scene != scene.get_tree().current_scene
			or (_has_just_begun(machine) and not SceneNodes.came_with(scene, machine) and _has_scripts_of_its_own(scene))):
		# A script that has put a level there has yet to listen to it, or to tell the engine of it.
		save_it.call_deferred()
	elif SCMachineBase.native_helper(&"has_leaving_in_it", [scene]):
		# A rider who is still getting out of a car that vanishes would be lost with it. First he is moved, and then the car goes.
		(func() -> void: save_it.call_deferred()).call_deferred()


# Where none is left of those who decide, the last one does.
static func _are_players_beaten(scene: Node) -> bool:
	var deciding := Doorway.deciding_players_in(scene)
	if Visit.now.went_beaten.has(true) and not deciding.any(func(each): return each.is_in_group(&"player")):
		return Visit.now.went_beaten[true]
	if not deciding:
		return Visit.now.went_beaten.get(false, false)
	var beaten := deciding.filter(SCHurtBox.has_fallen)
	if beaten.size() == deciding.size():
		return true
	# In many games the death of one is enough, though others could play on.
	return ((beaten or Visit.now.went_beaten.values().has(true))
			and SCMachine.machines_in_the_scene().any(_is_ending_the_game.bind(beaten)))


# A pit may only set the health to 0. Then nobody else hears of the fall, but the player's own machine leads on all the same.
static func _is_ending_the_game(machine: SCMachine, beaten: Array) -> bool:
	var is_his := beaten.any(func(player): return player.is_ancestor_of(machine))
	if not (is_his or Visit.now.has_just_fallen() or _goes_on_since_fall(machine)):
		return false
	if Visit.now.doing_at_fall.get(machine.get_instance_id()) == machine.active_states():
		return false
	var purpose := ScenePurpose.of_actions(SceneMachines.still_to_do(machine))
	return purpose.loads or (purpose.ways and is_his)


static func _goes_on_since_fall(machine: SCMachine) -> bool:
	var ahead := SceneMachines.ahead_of(machine, Visit.now.begun_at_fall.get(machine.get_instance_id(), []))
	return machine.active_states().any(ahead.has)


# Some goals free the hero before they lead on. In the loaded game, they would wait for him in vain.
static func _is_left_by_players(scene: Node) -> bool:
	return LeadingOut.machines() and Visit.now.had_players and Doorway.players_in(scene).is_empty()


static func is_putting_back() -> bool:
	return SceneReturn.is_under_way


# The machine is past its first state, as its record will say. What that loads or deletes, it does only as a game or the scene
# begins.
static func is_past_first_state(machine: Node) -> bool:
	return machine._core_waits_for_record() and (SceneReturn.is_under_way or not Visit.now.begins_again)


static func _write(scene: Node, saving: Variant, games: Array, path: String) -> bool:
	_ends[path] = {}
	# Somebody else may have saved them.
	VariablesBefore.lay_aside(_variables_beside(path))
	var record := SceneRecord.for_saving(scene, saving, games, _ends[path])
	# The other scenes belong to the same story: what was taken there has been taken.
	Story.note(record)
	if not SceneFile.write(record, path):
		VariablesBefore.put_back(_variables_beside(path))
		return false
	VariablesBefore.forget(_variables_beside(path))
	return true


# The scene that was saved there, if it isn't in the project any more.
static func lost_scene_in(path: String) -> String:
	var record := SceneFile.read(path)
	return record.scene if record and not SceneFile.is_there(record.scene) else ""


# The machine that asks stays in its state. When another scene runs, the game goes to the one that was saved.
static func load_into(machine: Node, path: String) -> bool:
	var scene := _scene_around(machine)
	var record := SceneFile.read(path)
	if not scene or not record or _is_kept_beside(machine, scene):
		return false
	var only_looks := _only_looks(machine, scene)
	if record.scene != scene.scene_file_path and (only_looks or not SceneFile.is_there(record.scene)):
		return false
	WayOut.settle(record, path, scene, only_looks)
	if record.scene != scene.scene_file_path or _is_to_begin_anew(scene, machine):
		load(SCENE_CHANGER).go_into_saved(machine, record, _put_into_new.bind(record, machine, path))
		return true
	load(SCENE_CHANGER).stay(machine)
	machine._core_note_load()
	Story.put_back(record, scene)
	if is_same(scene, Visit.now.coming):
		Visit.now.coming = null
	# The machine goes on with what it does, so it has its values at once.
	if scene.is_ancestor_of(machine):
		var everybody := SceneNodes.new(scene)
		SceneMachines.give_values(machine, record.nodes.get(everybody.path_of[machine], {}), everybody.nodes)
	if scene.is_node_ready():
		_put_back(scene, record, machine, path)
	else:
		# It is busy with its children.
		_put_back.call_deferred(scene, record, machine, path)
	return true


# What the project's scripts remember, and whom they wait for, is in no record: that the hero is dead, or whom the enemy is after. Only
# a new scene forgets it, and one that is only coming is new.
static func _is_to_begin_anew(scene: Node, machine: Node) -> bool:
	return not _is_only_coming(scene, machine) and _has_scripts_of_its_own(scene)


# The only one with a script may be gone, and others had heard of it by his signals.
static func _has_scripts_of_its_own(scene: Node) -> bool:
	return (SceneNodes.are_scripts_in(scene)
			or (scene.scene_file_path and _are_scripts_in(load(scene.scene_file_path).get_state())))


static func _are_scripts_in(file: SceneState) -> bool:
	for node in file.get_node_count():
		var inside := file.get_node_instance(node)
		if inside and _are_scripts_in(inside.get_state()):
			return true
		for property in file.get_node_property_count(node):
			if file.get_node_property_name(node, property) == &"script" and ProjectFiles.is_own_script(file.get_node_property_value(node, property)):
				return true
	return false


# A level may look as it begins whether there is something to load for it: a player who walks there isn't to be thrown back to
# where the game was saved. But a machine that is told to load, or does so after a hit, means it, and machines outside of the
# scene don't begin with it.
static func _only_looks(machine: Node, scene: Node) -> bool:
	if (not (machine == scene or scene.is_ancestor_of(machine))
			or SCMachineBase.native_helper(&"is_led_on_by_others", [machine])):
		return false
	if not machine.previous_state():
		return is_zero_approx(machine.state_time()) and not Visit.now.is_first and not _is_there_to_load(scene)
	return SceneArrival.is_new(scene) and not Doorway.players_in(scene).is_empty()


# Such as a loading screen, or a game over that leads back at once: the player has nothing to do there. But one who has left the
# game for the title doesn't come back to what the program began with for that.
static func _is_there_to_load(scene: Node) -> bool:
	var purpose := ScenePurpose.of(scene)
	var has_left: bool = WayIn.begins_with(scene.scene_file_path) and not WayIn.has(Story.now.came_from)
	return not (purpose.is_part_of_game() or purpose.waits or has_left)


# The machine that asked is gone, unless it outlives the scenes.
static func _put_into_new(scene: Node, record: Dictionary, machine: Variant, path: String) -> void:
	Story.put_back(record, scene)
	await _put_back(scene, record, machine if is_instance_valid(machine) else null, path)


static func _put_back(scene: Node, record: Dictionary, machine: Node, path: String) -> void:
	var leading_out := LeadingOut.machines()
	load(SCENE_CHANGER).call_off()
	await SceneReturn.load_into(scene, record, machine)
	# A script that hears of something may have led elsewhere.
	if not is_instance_valid(scene) or not scene.is_inside_tree():
		return
	Visit.now.went_beaten.clear()
	# Only the machine that loads is still on the way out.
	LeadingOut.take_ways_on(leading_out)
	_ends[path] = WayOut.end_of(scene, record)
	Doorway.let_stand_in_it(scene, true)


# The machine has loaded these values, of its own and of the game. `is_all`: the whole game. `path`: where the scene would lie
# that was saved with them.
static func values_came(machine: Node, own: Array, global: Array, is_all: bool, path: String) -> void:
	var scene := _scene_around(machine)
	# Most variables are loaded as the program starts, long before anybody needs it.
	if ResourceLoader.has_cached(SCENE_CHANGER):
		load(SCENE_CHANGER).keep_values()
	var is_scene_there := FileAccess.file_exists(path)
	if is_all:
		Story.kept_apart.clear()
	elif not is_scene_there:
		for name in global:
			Story.kept_apart[name] = true
	var record := SceneFile.read(path) if is_all and is_scene_there else {}
	if scene and record.get("scene") == scene.scene_file_path and record.beginning:
		Story.put_beginning_back(record.beginning)
	else:
		Story.take_loaded(machine, own, global, is_all)


# A loaded game finds them as if the program had started anew. But the scene that comes waits for its record.
static func forget_other_scenes() -> void:
	var coming := Visit.now.coming.scene_file_path if is_instance_valid(Visit.now.coming) else ""
	Story.now.left_behind = {coming: Story.now.left_behind[coming]} if Story.now.left_behind.has(coming) else {}


static func _scene_around(machine: Node) -> Node:
	return SCMachineBase.native_helper(&"scene_with", [machine])


# A loaded game takes the place of the current scene, so a level that a script keeps beside that would stay there, too.
static func _is_kept_beside(machine: Node, scene: Node) -> bool:
	if scene == scene.get_tree().current_scene or _is_only_coming(scene, machine):
		return false
	Warnings.once_for(machine, "kept beside", ("Save Game: %s can't be saved or loaded, since a script has put it below the root, and it "
			+ "isn't the tree's current_scene. Go there with Change Scene, or let the script set that.") % scene.name)
	return true


# A script may tell the engine of it only when the first states in there have begun.
static func _is_only_coming(scene: Node, machine: Node) -> bool:
	return (is_same(scene, Visit.now.coming) or not scene.is_node_ready()
			or (scene != scene.get_tree().current_scene and _has_just_begun(machine)))


static func _has_just_begun(machine: Node) -> bool:
	return not machine.previous_state() and is_zero_approx(machine.state_time())


# ---- Change Scene ----

# When no traveller goes on from it, the next scene begins a new game.
static func leave(scene: Node) -> void:
	var travellers := _travelling_in(scene) if scene else []
	var is_left_behind := travellers and scene.scene_file_path
	LeadingOut.take_ways_on(LeadingOut.machines().filter(func(machine): return not is_left_behind or travellers.has(machine)))
	if not Story.lead_on(scene):
		return
	Doorway.note_who_comes_along(scene)
	# What the states of travellers show here, such as an arrow on the screen, would stay behind with no machine to take it away.
	for machine in travellers:
		if is_instance_valid(machine):
			machine.stop()
	if scene.scene_file_path:
		Story.now.left_behind[scene.scene_file_path] = SceneRecord.of(scene)


# The machines of the travellers, and of all that they have with them. What is in hand stays behind, and so does what they have
# taken from the scene.
static func _travelling_in(scene: Node) -> Array:
	var all := []
	for body in CarryOver.travellers_in(scene):
		all += ([body] + body.find_children("*", "SCMachine", true, false)).filter(func(machine):
			return machine is SCMachine and not _stays_behind(machine, body, scene))
	return all


static func _stays_behind(node: Node, body: Node, scene: Node) -> bool:
	while node != body and not SceneNodes.is_in_hand(node) and not SceneNodes.has_taken(body, node, scene):
		node = node.get_parent()
	return node != body
