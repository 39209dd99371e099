# Takes the record of a scene: which of its own nodes are gone, what came into it since, and in what each node differs from what
# the scene's file says. What lies on the floor is noted apart: it is of no scene's file.
extends RefCounted

const CarryOver := preload("tallowmere_carry_over.gd")
const Doorway := preload("tallowmere_doorway.gd")
const KeptByScripts := preload("tallowmere_kept_by_scripts.gd")
const LeadingOut := preload("tallowmere_leading_out.gd")
const LedBy := preload("tallowmere_led_by.gd")
const NotedValues := preload("tallowmere_noted_values.gd")
const Origins := preload("tallowmere_scene_origins.gd")
const Outside := preload("tallowmere_outside.gd")
const OwnState := preload("tallowmere_own_state.gd")
const SceneBeginning := preload("tallowmere_scene_beginning.gd")
const SceneConnections := preload("tallowmere_scene_connections.gd")
const SceneLoot := preload("tallowmere_scene_loot.gd")
const SceneMachines := preload("tallowmere_scene_machines.gd")
const SceneMenus := preload("tallowmere_scene_menus.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")
const ScenePurpose := preload("tallowmere_scene_purpose.gd")
const SceneTiles := preload("tallowmere_scene_tiles.gd")
const SceneTouches := preload("tallowmere_scene_touches.gd")
const SceneTravellers := preload("tallowmere_scene_travellers.gd")
const Story := preload("tallowmere_story.gd")
const Visit := preload("tallowmere_visit.gd")

# How a thing is that nobody can use any more.
const TAKEN_AWAY := {&"visible": false, &"disabled": true, &"process_mode": Node.PROCESS_MODE_DISABLED}

var _scene: Node
# The machine that saves the game; null as the scene is left.
var _saving: Node
# The save numbers by which that machine and those that have asked it to save know the game.
var _games := []
# The machines that come back to where they were before.
var _turning_back: Array
# The machines that pause the game anew -> the pause.
var _pausing_anew := {}
# Those that go on in their pause -> the name of the state in which that began.
var _paused_in := {}
# Those that end the game in a panel which had come by itself, or have put that in -> its pause. The player is there again.
var _in_panel := {}
# Those about to vanish who are in the record all the same, since machines wait for them to leave.
var _leaving: Array
var _origins: Origins
# The nodes that the record is about; and the same together with the travellers.
var _there: SceneNodes
var _everybody: SceneNodes
var _machines: Array
# Path -> node, for those that count.
var _now: Dictionary
var _open_menus: Array
var _players: Array
var _written_by_others: Dictionary
# Node -> to whom the project's scripts have connected it.
var _connected: Dictionary
# Parent -> whether its children stand in another order than in the file.
var _shuffled := {}


static func of(scene: Node) -> Dictionary:
	var record = _begin(scene, false)
	var all: Dictionary = record._note_scene()
	record._origins.forget()
	return all


# Also of the travellers. `saving`: the machine that saves the game, and `games` the save numbers by which the game is known to
# machines that may end it. `end` gets what is different when they do.
static func for_saving(scene: Node, saving: Variant, games: Array, end: Dictionary) -> Dictionary:
	var record = _begin(scene, true, saving, games)
	var all: Dictionary = record._note_scene()
	end.merge(record._note_end())
	record._origins.forget()
	return all


# The same once a saved game was loaded.
static func end_of(scene: Node) -> Dictionary:
	var games := []
	for machine in SCMachine.machines_in_the_scene():
		games += machine._core_save_numbers()
	var record = _begin(scene, true, null, games)
	var end: Dictionary = record._note_end()
	record._origins.forget()
	return end


static func _begin(scene: Node, with_travellers: bool, saving: Variant = null, games := []) -> RefCounted:
	var record = new()
	record._scene = scene
	record._games = games
	if is_instance_valid(saving):
		record._saving = saving
	record._turning_back = LeadingOut.machines()
	var others := []
	for pause in SceneMenus.pauses():
		if record._goes_on_in(pause):
			record._paused_in[pause.machine] = pause.state.state_name
		else:
			others.append(pause)
	var pausing := SceneMenus.back_from_pause(others, record._turning_back + [saving])
	for machine in pausing:
		if pausing[machine]:
			record._pausing_anew[machine] = pausing[machine]
		else:
			record._turning_back.append(machine)
	record._look_round(with_travellers)
	return record


func _note_scene() -> Dictionary:
	var nodes := _note_all()
	SceneBeginning.note_rows_filled_from_outside(_scene, _now.values())
	return {"scene": _scene.scene_file_path, "age": SceneBeginning.seconds_since(), "age_before": Visit.now.age_before,
			"chance": Visit.now.chance, "language": Visit.now.language, "gone": _gone(), "sent_away": _sent_away(),
			"first_made": Visit.now.first_made, "aside": _origins.aside, "nodes": nodes,
			"kept": KeptByScripts.noted(_scene, _everybody, _there, nodes), "shared": _shared(), "open_menus": _open_menus,
			"loot": SceneLoot.noted(_scene),
			"travellers": SceneTravellers.noted(_scene), "camera_limits": _camera_limits(),
			"focus": _focus(), "left_behind": [], "beginning": {}, "came_from": Story.now.came_from, "way_out": {},
			"is_played": Visit.now.was_played or Visit.now.has_been_played(),
			"numbers": KeptByScripts.numbers_in(_scene) if Visit.now.began_at != INF else {},
			"players": _kept_in_mind_by_players(),
			"put_away": _put_away_by(_turning_back, nodes), "others": _others(),
			"outside": Outside.noted(_scene, _changed_by_others(nodes))}


func _kept_in_mind_by_players() -> Dictionary:
	var kept := {}
	for path in Visit.now.after_ready:
		var player := _scene.get_node_or_null(path)
		if player:
			kept[path] = [Visit.now.after_ready[path], KeptByScripts.plain_values_of(player)]
	return kept


# The global variables that belong to the scene, as they hold nodes of it: such as the free seats of an inn, also when none is left,
# and what was found there and is gone.
func _shared() -> Dictionary:
	var all: Dictionary = SCMachine._core_global_values()
	var shared := {}
	for name in all:
		var held: Array = all[name] if all[name] is Array else [all[name]]
		if (SCMachineBase.native_helper(&"has_picked_here", [name])
				or held.any(func(each): return typeof(each) == TYPE_OBJECT and (not is_instance_valid(each) or _everybody.path_of.has(each)))):
			shared[name] = all[name]
	return NotedValues.all_noted(shared, _everybody.path_of)


# ---- Who counts ----

# A script may have put the key into a traveller's hand. It stays behind, and is his again as he comes back.
func _note_homes_in_hands() -> void:
	if Visit.now.parts and CarryOver.parts_of_travellers(_scene).any(func(part): return not Visit.now.parts.has(part)):
		var origins := Origins.new(_scene, true)
		origins.note_homes(_all_in_scene(true).nodes)
		origins.forget()


func _look_round(with_travellers: bool) -> void:
	if not with_travellers:
		_note_homes_in_hands()
	_origins = Origins.new(_scene, with_travellers)
	_leaving = SceneTouches.awaited_to_vanish(_scene).filter(func(node): return not _has_yet_to_act(node))
	var last := _leaving + _last_to_go()
	_there = _all_in_scene(with_travellers, last)
	if _origins.note_homes(_there.nodes):
		_there = _all_in_scene(with_travellers, last)
	_everybody = _there if with_travellers else _all_in_scene(true, last)
	_machines = _everybody.path_of.keys().filter(func(node): return node is SCMachine)
	_origins.learn(_there.nodes)
	_look_for_menus()
	_connected = SceneConnections.noted(_scene, _everybody)
	_players = Doorway.players_in(_scene) + [Doorway.hero_left_out(_scene)]
	# Those above come first.
	var passing := {}
	for path in _there.nodes:
		var node: Node = _there.nodes[path]
		if passing.has(node.get_parent()) or _is_passing(node):
			passing[node] = true
		else:
			_now[path] = node


# With scripts of its own, the scene will begin anew.
func _all_in_scene(with_travellers: bool, last := []) -> SceneNodes:
	return SceneNodes.new(_scene, with_travellers, "", last, Visit.now.began_at != INF)


# A goal may free itself before it saves the game and leads on. In the loaded game, it has yet to do the latter.
func _last_to_go() -> Array:
	var node := _saving
	while node and node != _scene and not node.is_queued_for_deletion():
		node = node.get_parent()
	return [node] if node and node != _scene and _leads_out(_saving) else []


# Whoever saves the game and does more behind that. Once he is being freed, only his way out counts.
func _has_yet_to_act(node: Node) -> bool:
	if not _saving or not (node == _saving or node.is_ancestor_of(_saving)):
		return false
	return _leads_out(_saving) if node.is_queued_for_deletion() else not SceneMachines.still_to_do(_saving).is_empty()


func _look_for_menus() -> void:
	_turning_back += _machines.filter(_has_opened_menu_for_saving)
	_open_menus = SceneMenus.open_in(_scene, _everybody.path_of, _turning_back)
	if not _games:
		_open_menus += SceneMenus.shown_for_pause(_everybody.path_of)
	# One machine may pause, and another show the menu.
	_turning_back += _machines.filter(func(machine): return (not _turning_back.has(machine) and not _is_behind_save(machine)
			and SceneMenus.shows_one_of(machine, _open_menus, _everybody.path_of)))
	_written_by_others = SceneMenus.written_by_others(_open_menus, _everybody.path_of, _turning_back)


# A menu that the player has opened himself may pause nothing, and a button in it may have shut it before it saves. But one for which the
# hero was switched off stays open, or he would be so for ever, and so does a chest that is opened once.
func _has_opened_menu_for_saving(machine: SCMachine) -> bool:
	if not _saving or _turning_back.has(machine) or _is_behind_save(machine):
		return false
	var has_opened: bool = machine.active_states().any(func(state):
		return (SceneMenus.shown_in(machine, state).any(func(menu): return menu and menu.is_ancestor_of(_saving))
				and state.actions.all(SceneMachines.is_of_panel)))
	return has_opened and LedBy.player(machine) and SceneMachines.comes_back_by_itself(machine)


# What is there only for now is left out: sounds end by themselves, and a bullet that no machine lets fly would hang in the air. A
# node that is about to vanish has gone by the time that the player comes back, unless it saves the game and does more behind that.
# What a warning announces is there then, instead of the warning.
func _is_passing(node: Node) -> bool:
	return (node.has_meta(SceneNodes.ONLY_FOR_NOW) or node.has_meta(SceneNodes.ANNOUNCES) or SceneNodes.is_page_waited_for(node)
			or (node != _scene and (SceneNodes.is_about_to_vanish(node) or SceneNodes.is_picked_up(node))
					and not (_leaving.has(node) or _has_yet_to_act(node))))


func _sent_away() -> Array:
	var paths := Visit.now.sent_away.duplicate()
	for path in _now:
		paths.append_array(Array(_now[path].get_meta(&"_tallowmere_sent_away", [])).map(func(below): return path.path_join(below)))
	return paths.filter(func(path): return not _now.has(path))


func _gone() -> Array:
	# Scripts will make anew what they had made at first.
	var made := Visit.now.made_by_scripts.keys().filter(func(path):
		return (not _now.has(path) and _now.has(path.get_base_dir()) and not _origins.is_aside(path)
				and not _is_successor(path.get_base_dir())))
	var above := {}
	for path in made:
		above[path.get_base_dir()] = true
	var filled := above.keys().filter(_is_filled_anew)
	made = made.filter(func(path): return not filled.has(path.get_base_dir()))
	return (_origins.gone_from(_now) + made).filter(func(path):
		return not SceneMenus.leaves_out(_open_menus, path) and (_saving or not path in Visit.now.sent_away))


# The next enemy may have the name of one who was beaten. What that one had made isn't gone from this one.
func _is_successor(path: String) -> bool:
	var id: int = Visit.now.made_by_scripts.get(path, 0)
	return (id and id != _now[path].get_instance_id()) or (path and _is_successor(path.get_base_dir()))


# With each change, scripts empty a hotbar or a list and fill it, as they will in _ready. Then nothing in there is from the beginning.
func _is_filled_anew(path: String) -> bool:
	var inside: Array = _now[path].get_children().filter(func(node):
		return not node.owner and not node.is_queued_for_deletion()) if _now[path] is Control else []
	return (SceneBeginning.is_filled_from_outside(_now[path], _scene)
			or (inside and not inside.any(func(node): return Visit.now.made_by_scripts.has(_there.path_of.get(node)))))


# ---- What there is to say of them ----

func _note_all() -> Dictionary:
	var notes := {}
	var awaited := _announce(notes)
	for path in _now:
		var about := _note(path)
		if about:
			notes[path] = about
	for path in awaited:
		var machine: Node = awaited[path][0]
		var about: Dictionary = notes.get(_there.path_of.get(machine), {})
		if awaited[path][1] and about.has("values"):
			about.values[awaited[path][1]] = NotedValues.of_node(path)
	return notes


# Gives, for the path of each node that is announced: the machine that waits for it, and its variable.
func _announce(notes: Dictionary) -> Dictionary:
	var awaited := {}
	for path in _there.nodes:
		var warning: Node = _there.nodes[path]
		if warning.has_meta(SceneNodes.ANNOUNCES) and _now.find_key(warning.get_parent()) != null:
			var about := _announced_by(warning)
			var named: String = path.get_base_dir().path_join(SceneNodes.name_in(about.made))
			named = path if _there.nodes.has(named) or notes.has(named) else named
			notes[named] = about
			awaited[named] = warning.get_meta(SceneNodes.ANNOUNCES).slice(1)
	return awaited


static func _announced_by(warning: Node) -> Dictionary:
	var about := {"made": warning.get_meta(SceneNodes.ANNOUNCES)[0], "at": warning.get_index(), "is_announced": true}
	if warning is Node2D:
		about.properties = {&"position": warning.position, &"rotation": warning.rotation}
	elif warning is Node3D:
		about.properties = {&"transform": warning.transform.orthonormalized()}
	return about


# On the way on which the game is saved. Such a machine goes on behind that, also in a pause: a night in which the hero sleeps, or
# the button of a menu that saves.
func _is_behind_save(machine: SCMachine) -> bool:
	return not _turning_back.has(machine) and _has_saved(machine)


# Or has had it done.
func _has_saved(machine: SCMachine) -> bool:
	return machine._core_save_numbers().any(_games.has)


# A night, or a "You win!" that saves and goes on by itself, is no menu: since its pause began, nobody has led the machine on. Or he has,
# and it is about to lead him out, or he couldn't open it again.
func _goes_on_in(pause: Dictionary) -> bool:
	if not _games or _turning_back.has(pause.machine):
		return false
	return (pause.machine._core_has_saved_on(pause.since, _games) or (_has_saved(pause.machine) and _leads_out(pause.machine))
			or LedBy.game(pause) or _is_left_from(pause))


# A panel that has come as a scene of its own stays until the button in it has led on.
func _is_left_from(pause: Dictionary) -> bool:
	return (_saving is SCMachine and pause.machine != _saving and _leads_out(_saving)
			and SceneMenus.brought_around(pause.machine).any(func(panel): return panel.is_ancestor_of(_saving)))


func _leads_out(machine: SCMachine) -> bool:
	return SceneMachines.still_to_do(machine).any(func(action):
		return (action is SCChangeSceneAction or action is SCQuitGameAction) and not action.disabled)


# The menu will be shut, but what machines outside of it wrote there is there, and its machines know what they knew.
func _note_in_menu(path: String) -> Dictionary:
	var node: Node = _now[path]
	var about := {}
	if node is SCMachine and _is_behind_save(node):
		_note_machine(node, about)
	elif node is SCMachine:
		SceneMachines.note_values(node, about, _everybody.path_of)
	elif _written_by_others.has(node):
		about = SCMachineBase.native_helper(&"differences", [node, _origins.twin_of(path, node)])
		about.is_written = true
	return about


func _note(path: String) -> Dictionary:
	var node: Node = _now[path]
	if SceneMenus.leaves_out(_open_menus, path) or (node is SCMachine and SceneMenus.holds(_open_menus, path)):
		return _note_in_menu(path)
	var fresh := _origins.twin_of(path, node)
	var about: Dictionary = SCMachineBase.native_helper(&"differences", [node, fresh])
	_have_names_as_noted(about.get("properties", {}))
	if node is TileMapLayer and about.get("properties", {}).has(&"tile_map_data"):
		SceneTiles.note(node, fresh, about, _there != _everybody)
	_note_place(node, about)
	var first_looks := SceneBeginning.noted_of(node, fresh)
	if first_looks:
		about.first_looks = first_looks
		var shown_by := SceneBeginning.shown_by(node)
		# Else they go together.
		if shown_by and not (path + "/").begins_with(shown_by + "/"):
			about.shown_by = shown_by
	if Visit.now.handed_looks.has(node.get_instance_id()):
		about.handed_looks = Visit.now.handed_looks[node.get_instance_id()].duplicate()
	if SceneBeginning.late_looks_of(node):
		about.late_looks = SceneBeginning.late_looks_of(node)
	var places := KeptByScripts.places_known_by(node)
	if places:
		about.places = places
	var told := KeptByScripts.told_to(node, fresh) if about.has("made") else {}
	if told:
		about.told = told
	if _leaving.has(node):
		about.is_leaving = true
	if _connected.has(node):
		about.connected = _connected[node]
	OwnState.note(node, fresh, about, _scene)
	# Where the player swaps heroes, the other one rests.
	if not _players.has(node) or _players.any(func(other): return other and other != node and not OwnState.is_waiting(other)):
		OwnState.note_who_was_stopped(node, about)
	SceneTouches.note(node, about, _everybody.path_of)
	if node is SCMachine:
		_note_machine(node, about)
		if node == _saving and about.has("way"):
			about.way = _without_rounds(about.way)
		# Other machines may have saved another game.
		if about.has("behind_save") and not _is_behind_save(node):
			about.erase("behind_save")
	return about


# Whom the engine had named has another name by now: see `_add` in tallowmere_scene_nodes.gd. A joint is to find its bodies.
static func _have_names_as_noted(properties: Dictionary) -> void:
	for property in properties:
		if properties[property] is NodePath:
			properties[property] = NodePath(str(properties[property]).replace("@", "_"))


# The way without its rounds, as they lead nowhere: the machine that saves a game mostly loads it, too.
static func _without_rounds(way: Array) -> Array:
	var straight := []
	for state in way:
		straight = straight.slice(0, straight.find(state)) if straight.has(state) else straight
		straight.append(state)
	return straight


# What it is made of, where it stands, and who has it in hand.
func _note_place(node: Node, about: Dictionary) -> void:
	var made := "" if node == _scene else SceneNodes.made_of(node)
	if made:
		about.made = made
		about.kind = SceneNodes.kind_of(node)
		if node.has_meta(SceneNodes.CAME_AT):
			about.came_at = node.get_meta(SceneNodes.CAME_AT)
		if node.has_meta(SceneNodes.CAME_WHEN):
			about.age = SCMachineBase.native_helper(&"played_seconds", []) - node.get_meta(SceneNodes.CAME_WHEN)
		if node.has_meta(SceneNodes.CAME_ALONG):
			about.came_along = true
	if _everybody.stands.has(node):
		about.stands = _everybody.stands[node]
	var is_in_no_file: bool = _there.path_of.has(node) and not _origins.knows(_there.path_of[node])
	if _everybody.place_of.has(node) and (made or about.has("stands") or is_in_no_file or _stands_among_shuffled(node)):
		about.at = _everybody.place_of[node]
	if SceneNodes.is_in_hand(node) and (node is Node2D or node is Node3D):
		about.get_or_add("properties", {}).merge(SceneNodes.properties_of_place(_place_of_carried(node)), true)
		# Travellers go on to another scene with empty hands.
		if _there.path_of.has(node.get_parent()):
			about.carried = {"by": _there.path_of[node.get_parent()], "place": node.transform}


func _stands_among_shuffled(node: Node) -> bool:
	var above := node.get_parent()
	if not _shuffled.has(above):
		_shuffled[above] = _are_shuffled(above)
	return _shuffled[above]


func _are_shuffled(above: Node) -> bool:
	var last := 0
	for node in above.get_children():
		var path: String = _there.path_of.get(node, "")
		if (path and _there.nodes.has(path) and path.get_base_dir() == _there.path_of.get(above) and not SceneNodes.made_of(node)
				and _origins.knows(path)):
			if _origins.place_of(path) < last:
				return true
			last = _origins.place_of(path)
	return false


# Below the node under which it stood. It will stand upright where it is now.
static func _place_of_carried(node: Node) -> Variant:
	var place = node.global_transform
	if node is Node3D:
		var upright := Basis.from_euler(Vector3(0, place.basis.get_euler().y, 0))
		place.basis = upright * Basis.from_scale(place.basis.get_scale())
	var above := SceneNodes.parent_of(node)
	var is_alike: bool = above is Node3D if node is Node3D else above is Node2D
	return above.global_transform.affine_inverse() * place if is_alike else place


# Travellers take their cameras along, but a room's edges are the room's: left, top, right and bottom.
func _camera_limits() -> Dictionary:
	var limits := {}
	for node in _everybody.path_of:
		if node is Camera2D and not _there.path_of.has(node):
			limits[_everybody.path_of[node]] = Vector4i(node.limit_left, node.limit_top, node.limit_right, node.limit_bottom)
	return limits


# The path of the control that keys and gamepads use once the open menus are shut, empty when there is none.
func _focus() -> String:
	for control in SCMachineBase.native_helper(&"focus_owners", [_scene.get_tree()]):
		var path: String = _there.path_of.get(control, "")
		if path and not SceneMenus.holds(_open_menus, path):
			return path
	return ""


func _note_machine(machine: SCMachine, about: Dictionary) -> void:
	SceneMachines.note(machine, about, _everybody.path_of, _turning_back.has(machine), _in_panel.get(machine, _pausing_anew.get(machine, {})))
	if _in_panel.has(machine):
		SceneMachines.leave_out_what_is_done(about, _in_panel[machine])
	elif _paused_in.has(machine) and not _turning_back.has(machine):
		# A panel may have opened another one.
		var last: Array = machine.active_states().filter(func(state): return state.actions.any(SceneMachines.pauses))
		about.paused_in = last[0].state_name if last else _paused_in[machine]


# An autoload that saves the game is in no scene, but whoever has asked for that may wait for what it does then.
func _others() -> Dictionary:
	var others := {}
	for machine in SCMachine.machines_in_the_scene() if _games else []:
		if machine != _scene and not _scene.is_ancestor_of(machine) and _has_saved(machine):
			var about := {}
			_note_machine(machine, about)
			about.erase("values")
			others[str(machine.get_path())] = about
	return others


# ---- When the game ends behind the save ----

# What is different in the record then, and the save numbers by which the game is known. Whoever was asked to save comes back like
# the one who has asked.
func _note_end() -> Dictionary:
	if not _games:
		return {}
	var players := Doorway.players_in(_scene)
	var machines := Array(SCMachine.machines_in_the_scene())
	var knowing := machines.filter(func(each): return each._core_turn_back_from(_games, players.is_empty()))
	var ending := knowing.filter(func(each): return not _has_more_to_do(each))
	# A hero who was told to cheer would do so for ever.
	var ways := []
	machines.map(func(each): ways.append_array(each._core_ways_to(_games)))
	var told := machines.filter(func(each): return (not ending.has(each)
			and players.any(func(player): return player.is_ancestor_of(each)) and each._core_turn_back_on(ways)))
	ending += told
	var others := _turning_back
	for pause in SceneMenus.pauses():
		if ending.has(pause.machine) and LedBy.game(pause):
			ending.erase(pause.machine)
			_in_panel[pause.machine] = pause
	_turning_back = others + ending
	for pause in SceneMenus.pauses():
		if not _turning_back.has(pause.machine) and _is_left_from(pause) and not LedBy.game(pause):
			_turning_back.append(pause.machine)
	for pause in SceneMenus.pauses():
		if _turning_back.has(pause.machine):
			_lead_on_makers_of(pause.machine)
	_look_for_menus()
	var nodes := {}
	for machine in _turning_back + _in_panel.keys():
		var path = _there.path_of.get(machine)
		if _now.has(path):
			nodes[path] = _note(path)
	for path in _now if _open_menus else {}:
		if SceneMenus.holds(_open_menus, path):
			nodes[path] = _note(path)
	for machine in ending:
		_have_back_what_it_took(machine, nodes)
	var end := {"games": _games, "put_away": _put_away_by(knowing + told, nodes), "nodes": nodes, "others": _others(),
			"open_menus": _open_menus, "outside": Outside.noted(_scene, _changed_by_others(nodes))}
	for machine in machines:
		machine._core_turn_back_from([], false)
	_in_panel.clear()
	_turning_back = others
	return end


# The panel around that machine will be gone. Whoever has put it in does so once more or, if the player had asked for it, waits there
# no longer.
func _lead_on_makers_of(machine: SCMachine) -> void:
	for maker in LedBy.makers(machine).filter(func(each): return each.machine.active_states().has(each.state)):
		if LedBy.has_wished(maker.machine):
			_turning_back.append(maker.machine)
		else:
			_in_panel[maker.machine] = maker


# The last coin has the game saved, and vanishes: it isn't to lie there again.
func _has_more_to_do(machine: SCMachine) -> bool:
	var to_do := SceneMachines.still_to_do(machine) if machine != _saving else []
	var purpose := ScenePurpose.of_actions(to_do)
	return to_do and purpose.only_leads_on() and not purpose.ways


# A trophy that vanishes as it is won, and a card that can't be turned twice, are what the machine waits with. But a gate that it has
# opened before stays open.
func _have_back_what_it_took(machine: SCMachine, notes: Dictionary) -> void:
	var then := SceneMenus.doing_on_return(machine)
	# Node -> property -> value.
	var before := {}
	for action in SceneMachines.done_until(machine, then):
		for node in _changed_by(machine, action).filter(func(each): return not _is_used_with(machine, each)):
			before.get_or_add(node, {}).merge(_made_so_by(action), true)
	for action in SceneMachines.done_since(machine, then):
		for node in _changed_by(machine, action):
			var path: String = _there.path_of.get(node, "")
			if not path or not _now.has(path):
				continue
			if not notes.has(path):
				notes[path] = _note(path)
			var properties: Dictionary = notes[path].get("properties", {})
			for property in TAKEN_AWAY:
				if properties.get(property) == TAKEN_AWAY[property] and before.get(node, {}).get(property) != TAKEN_AWAY[property]:
					properties.erase(property)


# What the machine is on was there, or nobody could have touched it. It may have hidden itself at first, until somebody else has shown it:
# a trophy that a boss leaves.
func _is_used_with(machine: SCMachine, node: Node) -> bool:
	var thing := machine.get_parent()
	return (thing == node or thing.is_ancestor_of(node)) and thing != _scene and not Doorway.players_in(_scene).any(thing.is_ancestor_of)


static func _changed_by(machine: SCMachine, action: SCMachineAction) -> Array:
	var node := SceneMenus.node_of(machine, action)
	if not node:
		return []
	return SCSetCollisionAction.all_shapes_in(node) if action is SCSetCollisionAction else [node]


# As far as the action alone tells, and it is one of those above.
static func _made_so_by(action: SCMachineAction) -> Dictionary:
	if action is SCSetVisibleAction and action.what != SCSetVisibleAction.TOGGLE:
		return {&"visible": action.what == SCSetVisibleAction.SHOW}
	if action is SCSetCollisionAction and action.change <= SCSetCollisionAction.ENABLE:
		return {&"disabled": action.change == SCSetCollisionAction.DISABLE}
	if action is SCEnableNodeAction and action.what != SCEnableNodeAction.TOGGLE:
		return {&"process_mode": Node.PROCESS_MODE_DISABLED if action.what == SCEnableNodeAction.DISABLE else Node.PROCESS_MODE_INHERIT}
	return {}


# What these machines have done to the players on the way to the save. A bed hides the hero or switches him off, and a goal has his
# machine stand still. Gives the paths of whom one doesn't see; `notes` say then of their machines that they go on.
func _put_away_by(machines: Array, notes: Dictionary) -> Array:
	var players := Doorway.players_in(_scene)
	var away := {}
	for machine in machines.filter(is_instance_valid):
		for action in SceneMachines.done_since(machine, {}):
			var node := SceneMenus.node_of(machine, action)
			if not _there.path_of.has(node) or not players.any(func(player): return player == node or player.is_ancestor_of(node)):
				continue
			if action is SCEnableMachineAction:
				for each in [node] + node.find_children("*", "SCMachine", true, false):
					_let_run(each, notes)
			elif SceneNodes.is_put_away(node):
				away[_there.path_of[node]] = true
	return away.keys()


func _let_run(machine: Node, notes: Dictionary) -> void:
	if machine is SCMachine and _there.path_of.has(machine) and (machine._paused or not machine.is_running()):
		var about := _note(_there.path_of[machine])
		about.erase("paused")
		if not about.get("states"):
			about.states = [machine.initial_state.state_name]
		notes[_there.path_of[machine]] = about


# ---- Outside of the scene ----

# What machines that don't come back as they are have changed outside of the scene. Travellers on a visit go on with what they do.
func _changed_by_others(notes: Dictionary) -> Dictionary:
	var changed := LeadingOut.changed_outside()
	for pause in SceneMenus.pauses():
		if not _everybody.path_of.has(pause.machine):
			changed.merge(Outside.changed_by(pause.machine, SceneMenus.doing_on_return(pause.machine)))
	for machine in _machines:
		var path: String = _everybody.path_of[machine]
		if not _there.path_of.has(machine):
			changed.merge(Outside.changed_by(machine, {"way": machine._core_doing().get("way", [])}))
		elif _turning_back.has(machine) or _pausing_anew.has(machine) or SceneMenus.holds(_open_menus, path):
			changed.merge(Outside.changed_by(machine, notes.get(path, {})))
	return changed
