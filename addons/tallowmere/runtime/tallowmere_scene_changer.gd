# Goes from one scene to the next, or starts the running one again.
#
# A node below the root window does it: it outlives the scene that asked. It fades the game out under a cover of its own,
# loads, swaps the scenes at the end of a frame, and fades in again. All of that takes real time, also while the game is
# paused. A scene that a traveller has left is remembered until the player comes back to it.
extends CanvasLayer

const Root := preload("tallowmere_root.gd")
const Buses := preload("tallowmere_buses.gd")
const Doorway := preload("tallowmere_doorway.gd")
const KeptByScripts := preload("tallowmere_kept_by_scripts.gd")
const LeadingOut := preload("tallowmere_leading_out.gd")
const OnceMore := preload("tallowmere_once_more.gd")
const SceneArrival := preload("tallowmere_scene_arrival.gd")
const SceneConnections := preload("tallowmere_scene_connections.gd")
const SceneMenus := preload("tallowmere_scene_menus.gd")
const SceneReturn := preload("tallowmere_scene_return.gd")
const SceneSave := preload("tallowmere_scene_save.gd")
const Story := preload("tallowmere_story.gd")
const Visit := preload("tallowmere_visit.gd")
const Warnings := preload("tallowmere_warnings.gd")
const WayOut := preload("tallowmere_way_out.gd")

# So long before, in seconds, sounds may have begun that belong to the way to another scene: a click, the creak of a door.
const BELONGS_TO_IT := 0.1
# Above all that a game draws.
const TOPMOST := 128
# How long the cover of a change that was called off may take to go.
const BACK_SECONDS := 0.3

# What was deferred until then has been done.
signal _all_done

# What the machine that asks for a scene can listen to.
class Answer:
	# The scene couldn't be loaded, and the game stays where it is.
	signal failed

# How far a change is. It can be led elsewhere while the game fades out, and called off until the scenes are swapped.
enum Phase { FADES_OUT, LOADS, SWAPS }

# The change that is under way.
static var _changing: Node

var _tree: SceneTree
var _path: String
var _scene: PackedScene
var _fade_seconds: float
var _loading_screen: PackedScene
var _progress_variable: StringName
var _spot: StringName
var _is_restart: bool
var _then: Callable
var _began_paused: bool
var _answer: Answer
var _machine: Variant
# The nodes that it works on, and those that have had it lead on, by id. All may go with their scene.
var _leaders := []
# The number of the game that was saved on the way here, if there is one.
var _save_number := 0
# The record of a saved game that is loaded there, what puts it into the scene, and the global variables that go with it.
var _loaded := {}
var _put_back: Callable
var _values := {}
var _phase := Phase.FADES_OUT
var _cover := ColorRect.new()
var _fade_under_way: Tween


# Called by Change Scene. `path` is a scene's file; without one, `scene` is the scene itself. `then` is called between the
# scenes.
static func go(tree: SceneTree, path: String, scene: PackedScene, fade_seconds: float, fade_colour: Color,
		loading_screen: PackedScene, progress_variable: StringName, spot: StringName, is_restart: bool,
		machine: Variant, then: Callable, answer := Answer.new()) -> Answer:
	if (SceneReturn.beginning_anew and is_same(machine, SceneReturn.beginning_anew)
			and _turns_away(machine, scene.resource_path if scene else path)):
		return answer
	if Visit.now.stays and is_same(machine, Visit.now.stays):
		return answer
	# What leads on late, or by chance, is a ferry if it names a spot, and else a fight in the grass.
	if (machine and not is_restart and (scene.resource_path if scene else path) == Story.now.came_from and Doorway.is_arriving()
			and machine._core_turn_back_at_door(spot != &"" and not Doorway.is_back(tree.current_scene))):
		# It has darkened the screen for the way.
		SCMachineBase.native_helper(&"uncover_screen", [tree, false])
		Doorway.let_be_there(tree.current_scene)
		return answer
	LeadingOut.begin(machine)
	if Root.has(tree, _changing):
		# Doors are touched twice, and buttons are pressed twice.
		if _changing._is_led_elsewhere_by(machine):
			_changing._lead_to(path, scene, fade_seconds, fade_colour, loading_screen, progress_variable, spot,
					is_restart, machine, then, answer)
		return answer
	_begin(tree)
	_changing._lead_to(path, scene, fade_seconds, fade_colour, loading_screen, progress_variable, spot, is_restart,
			machine, then, answer)
	return answer


# Called when a game is loaded that was saved in another scene. A change that leads there already takes it along, and so does any
# that the machine asks for: a player who continues a game wants to see it fade, and not to go elsewhere.
static func go_into_saved(machine: Node, record: Dictionary, put_back: Callable) -> void:
	var tree := machine.get_tree()
	if not Root.has(tree, _changing) or not (_changing._file() == record.scene or is_same(machine, _changing._machine)):
		call_off()
		_begin(tree)
		_changing._lead_to(record.scene, null, 0.0, Color.BLACK, null, &"", &"", false, machine, Callable(), Answer.new())
	LeadingOut.begin(machine)
	_changing._loaded = record
	_changing._put_back = put_back
	_changing._lead_to_loaded()
	keep_values.call_deferred()


# Called when a game's variables have been loaded, too. The scene that is left goes on until the other one comes: a hero who lies in
# the spikes is hurt again, and coins are picked up.
static func keep_values() -> void:
	if is_instance_valid(_changing) and _changing._loaded:
		_changing._values = SCMachine._core_global_values().duplicate(true)


# Called when a game is loaded into the running scene: a Change Scene behind that has no change left to lend its fade to.
static func stay(machine: Node) -> void:
	Visit.now.stays = machine
	(func(): Visit.now.stays = null).call_deferred()


# The changer is ready at the end of the frame, so the machine that asks can finish what it does.
static func _begin(tree: SceneTree) -> void:
	var changer = new()
	changer._tree = tree
	changer._began_paused = tree.paused
	_changing = Root.add(tree, changer, "TallowMereSceneChanger")
	if tree.current_scene:
		tree.current_scene.tree_exited.connect(changer._on_scene_left)


# Whether the machine would lead a player who comes back straight to where he comes from. He could never come back to a level that
# begins with a film in a scene of its own. But a gate that has sent him back does so again, and a map picks the same level for a
# player who has lost it.
static func _turns_away(machine: SCMachine, path: String) -> bool:
	var last_visit: Dictionary = Story.now.left_behind.get(machine.get_tree().current_scene.scene_file_path, {})
	return (path == Story.now.came_from and path != last_visit.get("came_from")
			and not machine.running_state().actions.any(func(action):
				return action is SCChangeSceneAction and (action.path_variable or action.from_variables.has("scene_path"))))


# Called by Change Scene with the pauses that it has ended: the player doesn't come back into their menus.
static func has_ended(pauses: Array) -> void:
	LeadingOut.note_pauses(pauses)


# Called when a saved game is loaded into the running scene, which goes on with it, and when a script goes to another one by
# itself. Between the scenes it is too late.
static func call_off() -> void:
	if not is_instance_valid(_changing) or _changing._phase == Phase.SWAPS:
		return
	var changer := _changing
	_changing = null
	LeadingOut.forget()
	changer._fade_seconds = minf(changer._fade_seconds, BACK_SECONDS * changer._cover.modulate.a)
	if changer._fade_under_way:
		changer._fade_under_way.kill()
		changer._fade_under_way.finished.emit()


func _lead_to(path: String, scene: PackedScene, fade_seconds: float, fade_colour: Color, loading_screen: PackedScene,
		progress_variable: StringName, spot: StringName, is_restart: bool, machine: Variant, then: Callable,
		answer: Answer) -> void:
	var takes_loaded_along := not _loaded.is_empty() and is_same(machine, _machine)
	_path = path
	_scene = scene
	_fade_seconds = fade_seconds
	_loading_screen = loading_screen
	_progress_variable = progress_variable
	_spot = spot
	_is_restart = is_restart
	_then = then
	_answer = answer
	_machine = machine
	var is_machine: bool = is_instance_valid(machine) and machine is SCMachine
	_leaders = SceneMenus.with_askers([machine] if is_machine else []).map(func(each):
		return each.target.get_instance_id() if each.target else 0)
	_save_number = machine._core_save_number() if is_instance_valid(machine) and machine is SCMachineBase else 0
	_cover.color = fade_colour
	if takes_loaded_along:
		_lead_to_loaded()
	elif _loaded and _file() != _loaded.scene:
		_loaded = {}


func _lead_to_loaded() -> void:
	_path = _loaded.scene
	_scene = null
	_then = Callable()


# Where it leads.
func _file() -> String:
	return _scene.resource_path if _scene else _path


func _ready() -> void:
	layer = TOPMOST
	_cover.set_anchors_preset(Control.PRESET_FULL_RECT)
	_cover.modulate.a = 0.0
	add_child(_cover)
	var focused := get_viewport().gui_get_focus_owner()
	if focused:
		focused.gui_input.connect(_keep_from_menu)
	var sounds: Array = SCMachineBase.native_helper(&"sounds_begun_beside", [_machine, BELONGS_TO_IT])
	# A scene may lead on to the next as it starts, but first all its nodes are to be there.
	if is_instance_valid(Visit.now.coming):
		await _tree.process_frame
	await _fade(1.0)
	_phase = Phase.LOADS
	if not _loading_screen:
		# Late in a frame, the engine would take the old scene away and bring the next one only in the frame after.
		await _tree.process_frame
	var loaded: PackedScene = await _load()
	# So far the cover has kept a second click from pressing another button of the menu that goes.
	_cover.mouse_filter = Control.MOUSE_FILTER_IGNORE
	if _is_called_off():
		_uncover()
		return
	var next: Node = loaded.instantiate() if loaded else null
	var is_there := next != null
	if is_there:
		sounds.map(_let_end)
		var last_visit := Visit.now
		await _swap(next)
		# Scripts may lead away from a saved game as it comes: see tallowmere_once_more.gd.
		var left_out := []
		while _loaded and await _is_more_left_out(left_out):
			left_out = _loaded[OnceMore.LEFT_OUT]
			Visit.now = last_visit
			await _swap(loaded.instantiate())
	else:
		Warnings.say("Change Scene: %s could not be loaded, so the game stays where it is." % _path)
		var asked := LeadingOut.machines()
		_be_over()
		LeadingOut.take_ways_on(asked)
		_answer.failed.emit()
	SCMachineBase.native_helper(&"note_scene_begins", [])
	if is_there:
		SCMachineBase.native_helper(&"leave_darkness_behind", [_tree, _leaders])
	# A loading screen is still seen when all is loaded.
	_uncover.call_deferred()


# From now on, a machine may ask for the next scene.
func _be_over() -> void:
	_changing = null
	LeadingOut.forget()


# A script has gone to the title meanwhile, and the player isn't to be led out of that.
func _on_scene_left() -> void:
	if _changing == self:
		call_off()


func _uncover() -> void:
	for child in get_children():
		if child != _cover:
			child.queue_free()
	await _fade(0.0)
	queue_free()


func _is_called_off() -> bool:
	return _changing != self


# The cover doesn't stop keys and gamepads, which would press another button of the menu that goes. The focus stays where it
# is: a player who comes back finds it there.
func _keep_from_menu(event: InputEvent) -> void:
	if event.is_pressed() and _cover.mouse_filter == Control.MOUSE_FILTER_STOP:
		_cover.accept_event()


func _fade(opacity: float) -> void:
	if _fade_seconds > 0.0:
		_fade_under_way = create_tween().set_ignore_time_scale()
		_fade_under_way.tween_property(_cover, "modulate:a", opacity, _fade_seconds)
		SCMachineBase.native_helper(&"play_once_seen", [_tree, _fade_under_way])
		await _fade_under_way.finished


func _load() -> PackedScene:
	if _is_called_off():
		return null
	if _scene:
		return _scene
	if not _loading_screen:
		return load(_path) as PackedScene
	_tell_progress(0.0)
	add_child(_loading_screen.instantiate())
	if ResourceLoader.load_threaded_request(_path) != OK:
		return null
	var progress := []
	while ResourceLoader.load_threaded_get_status(_path, progress) == ResourceLoader.THREAD_LOAD_IN_PROGRESS:
		_tell_progress(progress[0])
		await _tree.process_frame
		if _is_called_off():
			return null
	_tell_progress(1.0)
	return ResourceLoader.load_threaded_get(_path) as PackedScene


func _tell_progress(share: float) -> void:
	if _progress_variable:
		SCMachine.set_global_value(_progress_variable, share)


# The node that plays the sound goes with its scene, and so does its place in the world.
func _let_end(player: Variant) -> void:
	if (not is_instance_valid(player) or not player.playing
			or SCMachineBase.native_helper(&"sound_loops", [player.stream])):
		return
	var outside := AudioStreamPlayer.new()
	for property in [&"stream", &"volume_db", &"pitch_scale", &"bus"]:
		outside.set(property, player.get(property))
	outside.finished.connect(outside.queue_free)
	outside.ready.connect(outside.play.bind(player.get_playback_position()))
	Root.add(_tree, outside, "TallowMereLastSound")


func _swap(next: Node) -> void:
	_phase = Phase.SWAPS
	if _loaded:
		# Of the game that is left, nothing goes on.
		Story.begin()
		# The menu that could end the pause goes with the scene, and so does what could stop muffling the music.
		if not _is_asked_from_outside() and SCMachineBase.native_helper(&"end_pause_by_script", [_tree]):
			Buses.put_effects_as_in_project()
	else:
		_leave(next)
	next.tree_entered.connect(_arrive.bind(next), CONNECT_ONE_SHOT)
	# The old scene leaves the tree here, and its machines may still write global values. What they add below it must know
	# that it is going.
	if _tree.current_scene:
		if _loaded:
			SceneConnections.let_go_unheard(_tree.current_scene)
		KeptByScripts.hand_on(_tree.current_scene, next)
		_tree.current_scene.queue_free()
	_tree.change_scene_to_node(next)
	for name in _values if _loaded else {}:
		SCMachine.set_global_value(name, _values[name])
	if _then.is_valid():
		_then.call()
		# Machines that outlive the scenes hear of what has changed.
		for name in SCMachine.global_names():
			SCMachine.set_global_value(name, SCMachine.global_value(name))
	await _tree.scene_changed


# Once scripts have also done what they had deferred.
func _is_more_left_out(than: Array) -> bool:
	_all_done.emit.call_deferred()
	await _all_done
	return _loaded.get(OnceMore.LEFT_OUT, []) != than


# By a machine that outlives the scene, such as that of a pause menu for all levels.
func _is_asked_from_outside() -> bool:
	return is_instance_valid(_machine) and not (_tree.current_scene and _tree.current_scene.is_ancestor_of(_machine))


func _leave(next: Node) -> void:
	var scene := _tree.current_scene
	WayOut.note(_save_number, scene, next, _puts_all_back())
	if _is_restart:
		LeadingOut.take_ways_on(LeadingOut.machines())
		Story.begin_again()
		_spot = Story.now.spot
		return
	SceneSave.leave(scene)
	Story.now.came_from = scene.scene_file_path if scene else ""
	Story.now.spot = _spot


# What comes between the scenes then puts the global variables back, but for those that it is given.
func _puts_all_back() -> bool:
	return _is_restart and _then.is_valid() and _then.get_bound_arguments().front().is_empty()


func _arrive(next: Node) -> void:
	_be_over()
	if _loaded:
		SceneArrival.arrive(next, &"", false, _loaded, _put_back)
	else:
		SceneArrival.arrive(next, _spot, _began_paused)


# Until the game has faded out, the machine that asked may still change its mind, and so may the player's own: a player who is
# killed in the doorway goes to his game over. But a door that he falls into doesn't lead him out of that.
func _is_led_elsewhere_by(machine: Variant) -> bool:
	if _phase != Phase.FADES_OUT or not is_instance_valid(machine):
		return false
	var players := Doorway.players_in(_tree.current_scene) if _tree.current_scene else []
	return is_same(machine, _machine) or (players and players[0].is_ancestor_of(machine))
