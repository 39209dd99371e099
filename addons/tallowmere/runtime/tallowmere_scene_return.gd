# Makes a scene what its record says, in one pass: one that comes back, after `prepare`, or the running one as a game is loaded.
#
# The way is `_go`. Its parts stand below in this order, each with its steps:
#
#   Who is there      first, since all that follows goes by who is who
#   Out of states     before anything is put back: a state that ends takes away what it has put on a node
#   All as it was     before the machines go on, which look around as they do
#   Into states       all machines are in theirs before the first one acts
#   All act           last those of which the record doesn't speak: their first states are about the whole scene
#
# Where a step needs another one before it, and its name doesn't tell, half a line does.
extends RefCounted

const AroundScene := preload("tallowmere_around_scene.gd")
const CarryOver := preload("tallowmere_carry_over.gd")
const Doorway := preload("tallowmere_doorway.gd")
const KeptByScripts := preload("tallowmere_kept_by_scripts.gd")
const KnownBetter := preload("tallowmere_known_better.gd")
const NotedValues := preload("tallowmere_noted_values.gd")
const Origins := preload("tallowmere_scene_origins.gd")
const Outside := preload("tallowmere_outside.gd")
const OwnState := preload("tallowmere_own_state.gd")
const ProjectFiles := preload("tallowmere_project_files.gd")
const SceneBeginning := preload("tallowmere_scene_beginning.gd")
const SceneConnections := preload("tallowmere_scene_connections.gd")
const SceneLoot := preload("tallowmere_scene_loot.gd")
const SceneMadeAnew := preload("tallowmere_scene_made_anew.gd")
const SceneMachines := preload("tallowmere_scene_machines.gd")
const SceneMenus := preload("tallowmere_scene_menus.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")
const SceneTiles := preload("tallowmere_scene_tiles.gd")
const SceneTouches := preload("tallowmere_scene_touches.gd")
const SceneTravellers := preload("tallowmere_scene_travellers.gd")
const SetGoing := preload("tallowmere_set_going.gd")
const Visit := preload("tallowmere_visit.gd")

# What was deferred until then has been done.
signal _all_came

# No machine is to save half of a scene.
static var is_under_way := false
# The machine that begins anew just now, since nothing else had ever led it on than itself.
static var beginning_anew: Node

var _scene: Node
var _record: Dictionary
# From a saved game. Else the scene is entered again, and travellers aren't in its record.
var _is_loaded := false
# The machine that loads the scene, which comes back last. Null when that was in another scene.
var _asking: Node
# Where the player arrives; empty where he stays.
var _spot := &""
# Whether what runs beside that machine's state comes back.
var _asking_comes_back := false
var _origins: Origins
# Path -> node in the scene.
var _nodes := {}
# What a script keeps for later, such as the level that isn't played.
var _put_aside := []
# What hears that somebody has gone, once all others are there.
var _to_hear: Array[Callable] = []
# Kind -> how many more of it _ready has made than there were.
var _fewer := {}
# The machines that a script or another machine had paused.
var _paused := []
# The machines that go on just where they were.
var _as_before := []
# Those outside of the scene that go on with it, by their paths.
var _others := {}
# What scripts know better than the record.
var _better: KnownBetter
# The travellers who were there before any machine went on.
var _travelling := []


# Before the children of the scene are in the tree. Its machines wait for `put_back`, and all others for `let_others_begin`.
static func prepare(scene: Node, record: Dictionary, is_loaded: bool) -> void:
	SCMachineBase.native_helper(&"hold_newcomers", [true])
	Outside.expect(record.outside, true)
	SceneNodes.prepare(scene, record, "", true)
	KeptByScripts.fill_bags(scene, record, is_loaded)


# The machines of travellers, and those that have come with a newer version of the game.
static func let_others_begin() -> void:
	var tree := Engine.get_main_loop() as SceneTree
	var made := []
	var note := func(node: Node) -> void: made.append(node)
	tree.node_added.connect(note)
	SCMachineBase.native_helper(&"hold_newcomers", [false])
	tree.node_added.disconnect(note)
	_let_give_way(made)


# `spot`: where the player arrives.
static func put_back(scene: Node, record: Dictionary, spot: StringName) -> void:
	var way_back = new()
	way_back._spot = spot
	await way_back._make(scene, record)


static func load_into(scene: Node, record: Dictionary, asking: Node) -> void:
	var way_back = new()
	way_back._is_loaded = true
	way_back._asking = asking
	await way_back._make(scene, record)


# Called when the state that has loaded the scene has done all else.
static func bring_back(machine: Node) -> void:
	if SceneMachines.is_left_over(machine):
		Visit.now.left_over.queue_free()
		return
	is_under_way = true
	machine.set_paused(true)
	# From now on, it leads on again.
	Visit.now.stays = null
	SceneMachines.come_back(machine)
	is_under_way = false
	machine.set_paused(false)


func _make(scene: Node, record: Dictionary) -> void:
	_scene = scene
	_record = record.duplicate(true)
	Visit.now.was_played = _record.is_played
	_find_others()
	_let_spare_ones_go()
	SceneNodes.skip_numbers_of_gone(_record)
	_origins = Origins.new(scene, _is_loaded, _record.aside)
	is_under_way = true
	await _go()
	is_under_way = false
	_origins.forget()


# Not the machine that loads the game, and none that lacks the states by now.
func _find_others() -> void:
	for path in _record.others:
		var machine := _scene.get_tree().root.get_node_or_null(path) as SCMachine
		if machine and machine != _asking and SceneMachines.knows_states(machine, _record.others[path]):
			_others[path] = machine


# What scripts kept in lists: as they begin anew, they have the rooms of a house in theirs again. But a coin that was
# picked up, and put by for the next one to be dropped, is in none. It is gone.
func _let_spare_ones_go() -> void:
	var listed: Array = _record.aside.keys().filter(func(path): return _record.aside[path] and _scene.has_node(path))
	var kept := KeptByScripts.all(_scene.get_tree()) if listed else {}
	for path in listed:
		if not kept.has(_scene.get_node(path)):
			_record.aside.erase(path)
			_record.gone.append(path)


func _go() -> void:
	# As machines leave their states, they do what their first ones do outside of the scene, unless the record tells it.
	Outside.expect(_record.outside, false)
	_find_nodes()
	# Before any node is moved: until `know_again`, no machine hears who comes and goes.
	var touches := SceneTouches.put_off(_nodes.values())
	await _have_all_there()
	if not _is_still_there():
		return
	_leave_states()
	_make_all_as_it_was()
	if not _is_still_there():
		return
	if not _is_loaded and _record.is_played and Visit.now.began_at != INF:
		_let_players_go()
	_record.players.keys().map(_have_in_mind)
	var machines := _let_go_on()
	_put_back_what_states_change()
	_let_act(machines, touches)
	_let_new_ones_begin()
	_settle_all()
	_show_places()
	if Visit.now.began_at != INF:
		_let_rays_look()
	Doorway.once_noticed(_scene.get_tree(), [], SceneTouches.tell_who_left.bind(_record.nodes, _everybody(), _is_loaded))
	if _path_of_asking() != null:
		SceneMachines.come_back_later(_asking, _about(_path_of_asking()), _nodes)


# In _ready, many levels pause the game or stop the hero until the player presses Start, or "3, 2, 1, go!" is over. That was so on an
# earlier visit, in which he has walked. But on a map, he may be put away each time.
func _let_players_go() -> void:
	if not _nodes.keys().any(_is_button_of_new_page):
		SCMachineBase.native_helper(&"end_pause_by_script", [_scene.get_tree()])
	var players := Doorway.deciding_players_in(_scene)
	if players.all(OwnState.is_waiting):
		players.filter(_travelling.has).map(OwnState.end_waiting)


# And many let him stand by a flag while a talk is on the screen. That was read, and nobody would end it again.
func _have_in_mind(path: String) -> void:
	var player := _scene.get_node_or_null(path)
	var before: Dictionary = Visit.now.before_ready.get(path, {}) if player else {}
	var then = _record.players[path]
	if not then is Array or then.size() != 2 or not then.all(func(each): return each is Dictionary):
		return
	for variable in before:
		var now = player.get(variable)
		if [now] != [before[variable]] and [now] == [then[0].get(variable)] and [before[variable]] == [then[1].get(variable)]:
			player.set(variable, before[variable])


# A pause waits for it. But all that was there as he left is only on the screen.
func _is_button_of_new_page(path: String) -> bool:
	var button := _node_at(path) as BaseButton
	if not button or not button.is_visible_in_tree() or not button.can_process():
		return false
	while path and _node_at(path) is Control:
		if not _about(path).get("properties", {}).get(&"visible", _origins.twin_of(path, _nodes[path]).get(&"visible")):
			return true
		path = path.get_base_dir()
	return false


# ---- Who is there ----

# All nodes that were there then, where they stood, and no others.
func _have_all_there() -> void:
	if Visit.now.began_at != INF:
		_change_places_as_then()
	if _origins.note_homes(_nodes):
		_find_nodes()
	# Before any node goes: it would take along what it holds.
	_empty_hands()
	SceneNodes.spare_those_who_left(_scene, _nodes, _record)
	_take_out_who_came_since()
	await _bring_back()
	if not _is_still_there():
		return
	SceneTravellers.put_back(_scene, _record.travellers, _is_loaded)
	_travelling = CarryOver.travellers_in(_scene)
	# Before any node is moved: one that leaves its owner would count as made by the game.
	_keep_homes()
	_put_all_in_place()
	_put_all_in_order()
	_silence_those_who_leave()
	for hear in _to_hear.filter(func(each): return each.is_valid()):
		hear.call()


# Scripts take the house out of the tree as the player goes into the garden, or the map for a battle. As they begin anew, they have the
# first of them there.
func _change_places_as_then() -> void:
	var kept := KeptByScripts.all(_scene.get_tree())
	var out := kept.keys().filter(func(node): return not node.get_parent() and node.is_node_ready())
	var to_go: Array = _record.aside.keys().map(_scene.get_node_or_null).filter(func(node):
		return kept.has(node) and not (_asking and node.is_ancestor_of(_asking)))
	_origins.learn(_nodes)
	for path in _origins.paths_below("") if out else []:
		var place := out.find_custom(func(node): return _origins.is_place_of(path, node)) if _is_missing(path) else -1
		if place >= 0:
			_node_at(path.get_base_dir()).add_child(out.pop_at(place))
	to_go.map(func(node): node.get_parent().remove_child(node))
	if out or to_go:
		_find_nodes()


func _empty_hands() -> void:
	var carried := _nodes.values().filter(SceneNodes.is_in_hand)
	for node in carried:
		SCMachineBase.native_helper(&"carry_put_down", [node])
	if carried:
		_find_nodes()


func _take_out_who_came_since() -> void:
	_put_aside = KeptByScripts.aside_in(_scene, _record.kept, _nodes)
	var others: Array = _record.gone.filter(func(path): return _nodes.has(path)).map(func(path): return _nodes[path])
	for path in _nodes:
		if _is_in_open_menu(path):
			continue
		var node: Node = _nodes[path]
		var made := SceneNodes.made_of(node) if path else ""
		# Sounds of what hasn't happened now go, too, and so does what had only been announced then, whatever has become of it.
		if (node.has_meta(SceneNodes.ONLY_FOR_NOW)
				or (made and (_about(path).get("made") != made or _about(path).has("is_announced")))):
			others.append(node)
	for node in others:
		if Visit.now.began_at != INF and is_instance_valid(node) and node.is_inside_tree() and SceneNodes.made_of(node):
			_take_out_quietly(node)
		else:
			_take_out(node)
	if others:
		_find_nodes()


# As the enemies of _ready are taken out, the others aren't there yet. Scripts would send the next wave, or the hero once more. So they only
# hear of as many as there were less, and later. Of the last one, they had heard before.
func _take_out_quietly(node: Node) -> void:
	var made := SceneNodes.made_of(node)
	if not _fewer.has(made):
		var then: int = _record.nodes.values().filter(func(about): return about.get("made") == made).size()
		var now := _nodes.values().filter(func(each): return is_instance_valid(each) and SceneNodes.made_of(each) == made).size()
		_fewer[made] = now - then if then else 0
	var above := node.get_parent()
	for told: Signal in [node.tree_exiting, node.tree_exited, above.child_exiting_tree]:
		for connection in told.get_connections():
			var hearing: Object = connection.callable.get_object()
			if hearing and hearing != node and ProjectFiles.is_own_script(hearing.get_script()):
				if told.get_object() == node:
					told.disconnect(connection.callable)
				if _fewer[made] > 0:
					_to_hear.append(connection.callable.bind(node) if told.get_object() == above else connection.callable)
	_fewer[made] -= 1
	above.set_block_signals(true)
	_take_out(node)
	above.set_block_signals(false)


# Frees the node. One with the machine that loads the scene, such as a game over that has come since, goes when that is done.
func _take_out(node: Variant) -> void:
	if not is_instance_valid(node) or not node.is_inside_tree():
		return
	SCPauseGameAction._end_pause_of(node)
	if _asking and (node == _asking or node.is_ancestor_of(_asking)):
		Visit.now.left_over = Visit.now.left_over if is_instance_valid(Visit.now.left_over) else node
		node.set_meta(SceneNodes.GOES, node.get_instance_id())
		return
	node.get_parent().remove_child(node)
	if is_instance_valid(node) and not _put_aside.has(node):
		node.queue_free()


# The scene's own nodes that went since, and what the game had made, are made again.
func _bring_back() -> void:
	# Some of the nodes that have gone had the places of others.
	_origins.learn_anew(_nodes)
	var all := _made_again()
	_origins.learn(all)
	var owner_of := _paths_of_owners(all)
	# A node that is there already doesn't come once more with the one above it.
	var spare := all.keys().filter(func(path): return _nodes.has(path)).map(func(path): return all[path])
	for node in spare.filter(_can_leave):
		node.get_parent().remove_child(node)
	KeptByScripts.tell_first(all, _record.kept, _everybody())
	_put_in_what_came_along(all)
	await _put_all_there(all, owner_of)
	for node in spare.filter(func(node): return is_instance_valid(node) and not node.get_parent()):
		node.free()


func _put_all_there(all: Dictionary, owner_of: Dictionary) -> void:
	var tree := _scene.get_tree()
	var made_anew := SceneMadeAnew.new(all, _record)
	var hears: bool = Visit.now.began_at != INF
	if hears and all:
		# Whoever is on his way by now was made by none of them, such as a player whom an autoload brings.
		await _late_ones_come()
	if hears:
		tree.node_added.connect(made_anew.hear)
	for path in all:
		if _nodes.has(path) or not is_instance_valid(all[path]) or _origins.is_aside(path) or not _is_still_there():
			continue
		if hears and not all[path].is_inside_tree() and SceneNodes.are_scripts_in(all[path]):
			await _put_there_with_scripts(path, all[path], owner_of[path])
		else:
			_put_there(path, all[path], owner_of[path])
		made_anew.know_again(all, _nodes)
	if hears:
		tree.node_added.disconnect(made_anew.hear)


# With what its scripts add and set going in _ready.
func _put_there_with_scripts(path: String, node: Node, owner_path: Variant) -> void:
	var others := _scene.get_tree().get_processed_tweens()
	_put_there(path, node, owner_path)
	await _late_ones_come()
	if _node_at(path) and _about(path).has("age"):
		SetGoing.let_play_on(_node_at(path), others, _about(path).age)


# In _ready, scripts can add something beside their node only with call_deferred, and that may do so as well. But a machine that loads
# the scene as that begins goes on at once, and counts on finding all as it was.
func _late_ones_come() -> void:
	for i in 2 if is_same(_scene, Visit.now.coming) else 0:
		_all_came.emit.call_deferred()
		await _all_came


# Two files may put nodes of the same name below one parent. The engine can take out only one of them, and the other
# goes with that parent.
static func _can_leave(node: Node) -> bool:
	return node.get_parent() and node.get_parent().get_node_or_null(NodePath(node.name)) == node


# By their paths, with all that came into the scene with them.
func _made_again() -> Dictionary:
	var all := {}
	if _origins.paths_below("").any(_is_missing):
		var fresh: Node = load(_scene.scene_file_path).instantiate()
		SceneNodes.prepare(fresh, _record)
		all = SceneNodes.new(fresh, _is_loaded).nodes
	for path in _record.nodes:
		var above: String = path.get_base_dir()
		if not _about(path).has("made") or all.has(path):
			continue
		var is_there := _nodes.has(path)
		if (_origins.paths_below(path).any(_is_missing) if is_there
				else all.has(above) or _parent_at(path) or _about(path).has("stands")):
			var made := Origins.make(_about(path).made)
			if made:
				# In _ready, a coin asks by the name of its room whether it was taken.
				made.name = _about(path).get("stands", path).get_file()
				SceneNodes.prepare(made, _record, path, true)
				all.merge(SceneNodes.new(made, true, path).nodes)
	return all


func _is_missing(path: String) -> bool:
	return (not _nodes.has(path) and not path in _record.gone + _record.sent_away and not _origins.is_aside(path)
			and (_is_loaded or not path in Visit.now.sent_away or _about(path).has("stands"))
			and not _is_in_open_menu(path) and (_nodes.has(path.get_base_dir()) or _about(path).has("stands")))


static func _paths_of_owners(nodes: Dictionary) -> Dictionary:
	var path_of := {}
	for path in nodes:
		path_of[nodes[path]] = path
	var owner_of := {}
	for path in nodes:
		owner_of[path] = path_of.get(nodes[path].owner)
	return owner_of


func _put_there(path: String, node: Node, owner_path: Variant) -> void:
	# In _ready, a key asks whether it is in the bag by now.
	var has_moved: bool = _about(path).has("stands") and ProjectFiles.is_own_script(node.get_script())
	var above := _parent_at(_about(path).stands if has_moved else path)
	if not above:
		above = _scene
	_nodes[path] = node
	# Else it has come along with the one above it.
	if node.get_parent() != above:
		node.owner = null
		if node.get_parent():
			node.get_parent().remove_child(node)
		_make_as_it_came(path, node)
		if SceneNodes.is_joint(node):
			# Its bodies may come behind it.
			node.set_meta(SceneNodes.TIED, true)
		above.add_child(node)
		if not is_instance_valid(node):
			return
	var whole: Node = _nodes.get(owner_path)
	node.owner = whole if whole and whole.is_ancestor_of(node) else null
	KeptByScripts.tell_again(node, _about(path).get("told", {}))


# A tower asks in _ready for the gun that it was given before it came.
func _put_in_what_came_along(all: Dictionary) -> void:
	for path in all:
		var above: Node = all.get(path.get_base_dir())
		if above and _about(path).has("came_along") and not all[path].get_parent():
			_make_as_it_came(path, all[path])
			above.add_child(all[path])


# Scripts note in _ready where their node begins. `_give_back` puts it where it was.
func _make_as_it_came(path: String, node: Node) -> void:
	KeptByScripts.tell_again(node, _about(path).get("told", {}))
	SCMachineBase.native_helper(&"make_differ", [node, _origins.twin_of(path, node), _about(path)])
	var came_at = _about(path).get("came_at")
	if came_at != null and typeof(came_at) == typeof(node.get(&"transform")):
		node.transform = came_at


# The scene's own nodes note who they are, since one may have to give up its name for another.
func _keep_homes() -> void:
	var taken := {}
	for about in _record.nodes.values():
		taken[about.get("stands")] = true
	for path in _nodes:
		var node := _node_at(path)
		if node and (taken.has(path) or _about(path).has("stands")) and not SceneNodes.made_of(node):
			SceneNodes.keep_home(node, path)


func _put_all_in_place() -> void:
	var placed := {"": true}
	for path in _nodes:
		_put_in_place(path, placed)


# Those above go to their places before those below: now it may be the other way round.
func _put_in_place(path: String, placed: Dictionary) -> void:
	if placed.has(path):
		return
	placed[path] = true
	var stands: String = _about(path).get("stands", path)
	_put_in_place(stands.get_base_dir(), placed)
	var node := _node_at(path)
	if node and not SceneNodes.is_in_hand(node) and not _is_in_open_menu(path):
		SceneNodes.move(node, _parent_at(stands), stands.get_file())


func _put_all_in_order() -> void:
	var path_of := {}
	var parents := {}
	for path in _nodes:
		var node := _node_at(path)
		if path and node and node.is_inside_tree() and not _is_in_open_menu(path):
			path_of[node] = path
			parents[node.get_parent()] = true
	for above in parents:
		_put_in_order(above, path_of)


# Children stand as the file has them, but for those that had another place among their neighbours. Last come those that are about
# to be picked up, and what is in no file.
func _put_in_order(above: Node, path_of: Dictionary) -> void:
	# [place, which one it is, node]
	var own := []
	var placed := []
	var order := []
	var others := []
	var slots := []
	# Whoever is about to go counts for no place.
	for node in above.get_children().filter(func(each): return not each.is_queued_for_deletion()):
		var path: String = path_of.get(node, "")
		var about := _about(path)
		if about.has("at"):
			placed.append([about.at, placed.size(), node])
		elif about.has("made") or about.has("carried") or (path and not _origins.knows(path)):
			others.append(node)
		else:
			# Travellers aren't in the record, and keep their place.
			if path:
				own.append([_origins.place_of(path), own.size(), node])
				slots.append(order.size())
			order.append(node)
	own.sort()
	for i in own.size():
		order[slots[i]] = own[i][2]
	placed.sort()
	for each in placed:
		order.insert(clampi(each[0], 0, order.size()), each[2])
	order += others
	for i in order.size():
		if above.get_child(i) != order[i]:
			above.move_child(order[i], i)


# They do nothing any more.
func _silence_those_who_leave() -> void:
	var leaving := _leaving()
	for node in leaving:
		node.find_children("*", "SCMachine", true, false).map(_take_out)
	if leaving:
		_find_nodes()


# Those who were about to vanish then. Machines wait for that, so they are there once more, and leave in `_let_act`.
func _leaving() -> Array:
	return _record.nodes.keys().filter(func(path): return _about(path).has("is_leaving") and _node_at(path)).map(_node_at)


# ---- Out of states ----

# All machines do, before anything is put back, so that nothing of theirs is on any node. Their pauses end with that, so it is
# asked first which of them have paused the game.
func _leave_states() -> void:
	_end_later_pauses()
	var machines := _machines()
	for path in machines:
		# The machine that ran a template for another one goes with the state of that.
		if is_instance_valid(machines[path]) and not machines[path].is_queued_for_deletion():
			SceneMachines.leave_states(machines[path], _about(path))
	for path in _others:
		SceneMachines.leave_states(_others[path], _record.others[path])
	if _path_of_asking() != null:
		_asking_comes_back = SceneMachines.leave_beside(_asking, _about(_path_of_asking()))


# A pause that has begun since ends, unless its menu was open then, too: that stays as it is now. The machine that has paused the
# game isn't always in the record with its states: it may have saved the game itself, or loads it now.
func _end_later_pauses() -> void:
	if not _is_loaded:
		return
	var path_of := {}
	for path in _nodes:
		path_of[_nodes[path]] = path
	if not SceneMenus.open_in(_scene, path_of, []).any(func(menu): return menu in _record.open_menus):
		SCPauseGameAction._forget_who_is_gone(_scene.get_tree())
	for pause in SceneMenus.pauses():
		var machine: Node = pause.machine
		var about := _about(path_of.get(machine, ""))
		var open := SceneMenus.open_in(_scene, path_of, [machine])
		var is_back := machine == _asking and SceneMachines.comes_back(machine)
		if not is_back and open.any(func(menu): return menu in _record.open_menus):
			_record.open_menus += open
			about.erase("states")
			about.erase("seen")
		elif machine == _asking:
			SCPauseGameAction._end_pause_of(machine)
		elif about.has("values"):
			about.get_or_add("states", [machine.initial_state.state_name])


# ---- All as it was ----

func _make_all_as_it_was() -> void:
	if not _is_loaded:
		KeptByScripts.forget_what_is_new(_scene, _record.kept, _everybody())
	# A script that hears of another tab makes the page for it, and frees the one that it has.
	KeptByScripts.put_back(_scene, _record.kept, _everybody(), _nodes)
	_better = KnownBetter.new(_scene, _record, _nodes, _origins, _is_loaded)
	if not _is_loaded:
		# A trailer is still where the scene has it.
		Doorway.pull_along(_scene)
	_give_all_back()
	if not _is_still_there():
		return
	_let_scripts_know_again()
	# As noted, they are hidden.
	_have_back_who_was_put_away()
	# Once all wear again what they wore, which may count for their health.
	for path in _nodes if _is_loaded else {}:
		OwnState.let_live(_node_at(path), _about(path))
	# In the mode that was noted, the menu of this pause would stand still.
	SCPauseGameAction._keep_them_running()
	_show_menus_as_then()
	# When all stand in their places.
	_nodes.keys().map(_put_into_hand)
	SceneLoot.put_back(_scene, _record.loot)
	Outside.put_back(_scene, _record.outside, _is_loaded)
	_limit_cameras()
	_catch_up_with_frame()
	# When the spot stands in its place.
	Doorway.arrive(_scene, _spot)
	if not _is_loaded:
		Doorway.pull_along(_scene)
	# To what is seen by now.
	_give_focus_back()
	_share_nodes_again()


func _give_all_back() -> void:
	var then := {}
	for path in _nodes:
		if _node_at(path) and not _is_as_it_is(path):
			then[path] = _about_by_now(path, _nodes[path])
	_let_choices_be_heard(then)
	# What a clip moves is put back behind it: a platform tells only with the next physics step where the clip has it.
	var clips := then.keys().filter(func(path): return _node_at(path) is AnimationPlayer)
	for path in clips + then.keys().filter(func(path): return not clips.has(path)):
		# Some nodes have taken others along.
		if _node_at(path) and _is_still_there():
			_give_back(path, _nodes[path], then[path])


# Scripts are paid for a skill as they hear that its button is pressed. So they hear of it before all that they keep is put back.
func _let_choices_be_heard(then: Dictionary) -> void:
	var outside := AroundScene.noted(_scene) if Visit.now.began_at != INF else {}
	for path in then if outside else {}:
		for choice in KnownBetter.CHOICES:
			var node := _node_at(path) as Control
			if node and then[path].get("properties", {}).has(choice) and SceneBeginning.is_heard_by_scripts(node, KnownBetter.CHOICES[choice]):
				node.set(choice, then[path].properties[choice])
	if outside:
		AroundScene.put_back(outside)


# A script that hears of a tick box may lead to another scene, or begin this one again.
func _is_still_there() -> bool:
	return is_instance_valid(_scene) and _scene.is_inside_tree()


# What the game had made, and they had kept or connected.
func _let_scripts_know_again() -> void:
	var everybody := _everybody()
	for path in _nodes:
		if _about(path).has("connected") and _node_at(path):
			SceneConnections.put_back(_nodes[path], _about(path).connected, everybody, _is_loaded)
	KeptByScripts.put_back(_scene, _record.kept, everybody, _nodes)
	for region in _nodes.values().filter(func(node): return is_instance_valid(node) and node.has_meta(SceneBeginning.BAKED)):
		_bake_again(region)


# Scripts bake the ways in _ready, when the houses that were built in the game aren't there yet.
static func _bake_again(region: Node) -> void:
	var bake := Callable(region, &"bake_navigation_polygon" if region is NavigationRegion2D else &"bake_navigation_mesh")
	if region.is_baking():
		region.bake_finished.connect(bake, CONNECT_ONE_SHOT | CONNECT_DEFERRED)
	else:
		bake.call()


# The record can't know what a script has put there since.
func _is_as_it_is(path: String) -> bool:
	return (_is_in_open_menu(path) and not _about(path).has("is_written")) or (not _about(path) and not _origins.knows(path))


func _about_by_now(path: String, node: Node) -> Dictionary:
	var fresh := _origins.twin_of(path, node)
	var about := _about(path)
	if is_same(_scene, Visit.now.coming):
		about = _put_over(about, _better.of(path, node, fresh, about))
		if about.has("is_current") and not _is_loaded and _shows_a_player(node.get_viewport()):
			about.erase("is_current")
		if not _is_loaded and _led_a_traveller(node, about):
			about.properties[&"remote_path"] = node.remote_path
	if about.has("changed"):
		SceneTiles.know_again(node, about)
		if not _is_loaded:
			about.properties[&"tile_map_data"] = SceneTiles.grown(node, fresh, about)
	return about


func _give_back(path: String, node: Node, about: Dictionary) -> void:
	var fresh := _origins.twin_of(path, node)
	var tied := _tied_by(node)
	if node is Camera3D and not _is_loaded:
		node.set_meta(Doorway.FIRST_VIEW, node.global_position)
	# A player who comes through a door stands there, and not where he was on the last visit.
	var arrived := [node.position, node.rotation] if node.has_meta(Doorway.BROUGHT) and not _is_loaded else []
	SCMachineBase.native_helper(&"make_differ", [node, fresh, about])
	if is_instance_valid(node):
		if arrived:
			node.position = arrived[0]
			node.rotation = arrived[1]
		# Else a script has put him elsewhere by now, and he knows that.
		elif [&"position", &"transform"].all(func(name): return (about.get("properties", {}).get(name)
				== _about(path).get("properties", {}).get(name))):
			KeptByScripts.put_places_back(node, about.get("places", {}))
		if tied != _tied_by(node) and not node.has_meta(SceneNodes.TIED):
			node.set_meta(SceneNodes.TIED, true)
		OwnState.put_back(node, fresh, about, _scene)
		# Behind a door, a script may know in _ready what was bought elsewhere since.
		if about.has("reach") and (_is_loaded or OwnState.reach_of(node) == OwnState.reach_of(fresh)):
			OwnState.let_reach(node, about.reach)


# As the saddle of a horse did, whose script has forgotten him: he comes back on foot.
func _led_a_traveller(node: Node, about: Dictionary) -> bool:
	var path = about.get("properties", {}).get(&"remote_path")
	return path is NodePath and node.get_node_or_null(path) in _travelling and not OwnState.runs_by_itself(node, _scene)


# With scripts, the camera of the car that he had left there isn't switched back by anybody.
func _shows_a_player(view: Viewport) -> bool:
	var eye: Node = view.get_camera_3d() if view.get_camera_3d() else view.get_camera_2d()
	return (eye and Visit.now.began_at != INF
			and Doorway.players_in(_scene).any(func(player): return player == eye or player.is_ancestor_of(eye)))


# Which bodies a joint holds, and how.
static func _tied_by(node: Node) -> Array:
	return [node.node_a, node.node_b, node.has_meta(SceneNodes.TIED)] if SceneNodes.is_joint(node) else []


# The differences of a node, with others in the place of those in the same properties.
static func _put_over(about: Dictionary, others: Dictionary) -> Dictionary:
	var both := about.duplicate(true)
	for part in others:
		for name in others[part]:
			if part != "groups":
				["properties", "files", "within"].map(func(each): both.get(each, {}).erase(name))
			both.get_or_add(part, {})[name] = others[part][name]
	return both


func _have_back_who_was_put_away() -> void:
	for path in _record.put_away:
		if _node_at(path):
			SceneNodes.have_there_again(_node_at(path), _origins.twin_of(path, _node_at(path)))


func _show_menus_as_then() -> void:
	var machines := _machines()
	if _path_of_asking() != null and SceneMachines.comes_back(_asking):
		machines[_path_of_asking()] = _asking
	for path in machines:
		SceneMenus.show_as_then(_about(path), _nodes)


# What was in a hand is in it again, since the machine that had picked it up is in a state that counts on it.
func _put_into_hand(path: String) -> void:
	var carried: Dictionary = _about(path).get("carried", {})
	var thing := _node_at(path)
	var hand := _node_at(carried.get("by", "")) if carried else null
	if (thing and hand and typeof(carried.get("place")) == typeof(thing.get("transform"))
			and SCMachineBase.native_helper(&"carry_pick_up", [thing, hand]) and is_instance_valid(thing)):
		thing.transform = carried.place


# Players may have changed a saved game.
func _limit_cameras() -> void:
	for path in _record.camera_limits:
		var camera := _scene.get_node_or_null(path) as Camera2D
		var limits = _record.camera_limits[path]
		if camera and limits is Vector4i:
			camera.limit_left = limits.x
			camera.limit_top = limits.y
			camera.limit_right = limits.z
			camera.limit_bottom = limits.w


# What would be so only at its end: it would come on top of what machines do as they go on, and they would see bodies where the
# scene's file has them.
func _catch_up_with_frame() -> void:
	SCMachineBase.native_helper(&"land_changes", [])
	for node in _nodes.values():
		if is_instance_valid(node) and (node is PhysicsBody2D or node is PhysicsBody3D):
			SCMachineBase.native_helper(&"put_in_physics", [node])


func _give_focus_back() -> void:
	SCMachineBase.native_helper(&"put_focus_back", [_scene.get_tree(), _node_at(_record.focus) if _record.focus else null])


# What was gone then is no empty place in a list.
func _share_nodes_again() -> void:
	var gone := Node.new()
	gone.free()
	var shared := NotedValues.all_found(_record.shared, _everybody() if _record.shared else {})
	for name in shared:
		var list: Array = shared[name] if shared[name] is Array else []
		for i in list.size():
			if list[i] == null:
				list[i] = gone
		SCMachine.set_global_value(name, shared[name])


# ---- Into states ----

# The machines enter their states, but for actions that were over, and stay paused: none hears of anything before all are back.
func _let_go_on() -> Array:
	var all := []
	var more_come := true
	while more_come:
		var machines := _machines()
		var new_ones := machines.keys().filter(func(path): return not all.has(machines[path]))
		all += new_ones.map(func(path): return machines[path])
		_paused += new_ones.filter(func(path): return _about(path).has("paused")).map(func(path): return machines[path])
		# Scripts that hear of a value may free nodes.
		var everybody := _everybody()
		for path in new_ones:
			if is_instance_valid(machines[path]):
				SceneMachines.give_values(machines[path], _about(path), everybody)
		for path in _in_time(new_ones):
			if not is_instance_valid(machines[path]):
				continue
			if machines[path] == _asking:
				SceneMachines.go_on_beside(_asking, _about(path), everybody)
			elif SceneMachines.go_on(machines[path], _about(path), everybody):
				# A player who loads the game may stand in the goal that had led him out.
				if _is_loaded or not _about(path).has("turned_back"):
					_as_before.append(machines[path])
		# Some machines bring others along, which run a template for them.
		more_come = new_ones and _waiting()
		if more_come:
			_find_nodes()
	for path in _others:
		SceneMachines.go_on(_others[path], _record.others[path], _everybody())
	return all + _others.values()


# Machines that do something outside of the scene come last, in the order in which they did it then: the music is the last one's.
func _in_time(paths: Array) -> Array:
	var outside := paths.filter(func(path): return _about(path).has("outside_since"))
	outside.sort_custom(func(a, b): return _about(a).outside_since < _about(b).outside_since)
	return paths.filter(func(path): return not _about(path).has("outside_since")) + outside


# As they are entered, states take the pointer, begin pictures anew and bring others along.
func _put_back_what_states_change() -> void:
	Outside.put_pointer_back(_record.outside)
	# The machine that loads got its values before all nodes were there.
	if _path_of_asking() != null:
		SceneMachines.give_nodes(_asking, _about(_path_of_asking()), _nodes)
	for path in _nodes:
		if is_instance_valid(_nodes[path]):
			OwnState.catch_up(_nodes[path], _about(path))


# ---- All act ----

# The first machine acts when all know who is there, and have forgotten what they have told each other so far: that is no news, but
# what they do from there on is.
func _let_act(machines: Array, touches: Array) -> void:
	var leaving := _leaving()
	# So that `know_again` takes it for news that they leave.
	leaving.map(func(node): node.queue_free())
	SceneTouches.know_again(_scene.get_tree(), _record.nodes, _nodes, _as_before + ([_asking] if _asking else []), touches)
	for machine in machines:
		if is_instance_valid(machine):
			machine._core_forget_held_from_others()
	for machine in machines:
		if is_instance_valid(machine):
			machine.set_paused(_paused.has(machine) and machine != _asking)
	# Now there are machines that hear of it.
	leaving.map(_take_out)


# Machines of which the record doesn't speak come last: what their first states do is about the whole scene, and all hear of it.
func _let_new_ones_begin() -> void:
	for machine in _waiting():
		if is_instance_valid(machine):
			beginning_anew = machine
			machine._core_begin_without_record()
	beginning_anew = null
	_let_give_way(CarryOver.travellers_in(_scene).filter(func(body): return not _travelling.has(body)))


func _waiting() -> Array:
	return SCMachine.machines_in_the_scene().filter(func(machine): return machine._core_waits_for_record())


func _settle_all() -> void:
	for path in _nodes:
		SceneNodes.settle(_node_at(path))


# With the engine's physics interpolation, the first frame would still show all where the scene's file has it.
func _show_places() -> void:
	var tree := _scene.get_tree()
	if tree.physics_interpolation:
		tree.physics_interpolation = false
		for node in _scene.find_children("*", "Node3D", true, false):
			node.force_update_transform()
		tree.physics_interpolation = true
		_scene.reset_physics_interpolation()


# By themselves, they do so only after the first step of the scripts above them. A hero who was saved as he crept through a tunnel would
# find no roof above him, and stand up in it.
func _let_rays_look() -> void:
	_scene.find_children("*", "TileMapLayer", true, false).map(func(grid): grid.update_internals())
	for world in ["2D", "3D"]:
		# Nobody can ask then.
		if ProjectSettings.get_setting("physics/%s/run_on_separate_thread" % world.to_lower()):
			continue
		for ray in _scene.find_children("*", "RayCast" + world, true, false).filter(func(each): return each.enabled):
			ray.force_raycast_update()
		for cast in _scene.find_children("*", "ShapeCast" + world, true, false).filter(func(each): return each.enabled):
			cast.force_shapecast_update()


# ---- What was made twice ----

# What was made anew does so to what is there of the last visit, or a pet would stand there twice.
static func _let_give_way(made: Array) -> void:
	# Those that stand beside one another and were made of the same.
	var rows := {}
	for node in made:
		var kind := SceneNodes.made_of(node) if _stays(node) else ""
		if kind:
			rows.get_or_add([node.get_parent(), kind], []).append(node)
	for row in rows:
		var parent = row[0]
		var kind: String = row[1]
		var new_ones: Array = rows[row]
		# It may have gone with somebody who gave way.
		if not is_instance_valid(parent):
			continue
		var left: Array = parent.get_children().filter(
				func(other): return SceneNodes.made_of(other) == kind and _stays(other) and not new_ones.has(other))
		# Of three dens, the one that has lost its bat gets the new one.
		var are_some_gone := left.size() < new_ones.size()
		for other in left:
			var alike := new_ones.filter(_is_alike.bind(other))
			if are_some_gone and "position" in other:
				alike.sort_custom(func(a, b): return a.position.distance_to(other.position) < b.position.distance_to(other.position))
			if alike:
				new_ones.erase(alike[0])
				_give_way(alike[0], other)


static func _stays(node: Variant) -> bool:
	return is_instance_valid(node) and node.get_parent() and not node.is_queued_for_deletion()


# The engine has changed the name, since the other one has that: a Gold into Gold2, and a Wolf into @Node2D@7.
static func _is_alike(node: Variant, other: Node) -> bool:
	return (is_instance_valid(node) and node.get(&"stream") == other.get(&"stream")
			and (String(node.name).contains("@") or node.name.begins_with(other.name)))


static func _give_way(node: Node, other: Node) -> void:
	for machine in SCMachine.machines_in_the_scene():
		for variable in machine.values:
			var value = machine.values[variable]
			if value is Array:
				# A typed list can't be asked for what doesn't go into it.
				for i in value.size():
					if is_same(value[i], node):
						value[i] = other
			elif is_same(value, node):
				machine.set_value(variable, other)
	if node.get_tree().current_scene:
		SceneTravellers.forget(node, node.get_tree().current_scene)
	node.free()


# ---- What the record speaks of ----

func _find_nodes() -> void:
	_nodes = SceneNodes.new(_scene, _is_loaded).nodes
	for path in _nodes.keys().filter(_origins.is_aside) if _origins.aside else []:
		_nodes.erase(path)
	for newcomer in SceneBeginning.newcomers_in(_nodes, _record):
		var kind := SceneNodes.made_of(_nodes[newcomer])
		var replaced := SceneBeginning.replaced_by(newcomer, kind, _record)
		if not _is_loaded:
			replaced.map(_forget_below.bind(_record.nodes))
			_forget_below(newcomer, _nodes)
		elif not replaced:
			SceneBeginning.forget_newcomer(kind, _record)
	if not _is_loaded:
		SceneBeginning.forgotten_in(_record).map(_forget_below.bind(_record.nodes))
	else:
		for row in SceneBeginning.rows_filled_from_outside(_nodes, _record, _scene):
			_forget_below(row, _nodes)
			_forget_below(row, _record.nodes)


static func _forget_below(top: String, all: Dictionary) -> void:
	for path in all.keys().filter(func(each): return (each + "/").begins_with(top + "/")):
		all.erase(path)


# Travellers aren't in the record of a visit, but the scene's machines know them.
func _everybody() -> Dictionary:
	return _nodes if _is_loaded else SceneNodes.new(_scene).nodes


# By their paths, those that the record speaks of.
func _machines() -> Dictionary:
	var machines := {}
	for path in _nodes:
		var node = _nodes[path]
		if (is_instance_valid(node) and node is SCMachine and (node != _asking or _asking_comes_back)
				and _about(path).has("values") and not node.is_queued_for_deletion()):
			machines[path] = node
	return machines


func _about(path: String) -> Dictionary:
	return _record.nodes.get(path, {})


# Null for a node that is gone. The game may free any node as it hears of one that comes or goes.
func _node_at(path: String) -> Node:
	var node = _nodes.get(path)
	return node if is_instance_valid(node) else null


# The node's parent, as the path tells it: also one of the travellers, who aren't in the record.
func _parent_at(path: String) -> Node:
	var above := _node_at(path.get_base_dir())
	if not above:
		above = _scene.get_node_or_null(path.get_base_dir())
	# Players may have changed a saved game.
	return above if above == _scene or (above and _scene.is_ancestor_of(above)) else null


# Null when it isn't in the scene.
func _path_of_asking() -> Variant:
	return _nodes.find_key(_asking) if is_instance_valid(_asking) else null


func _is_in_open_menu(path: String) -> bool:
	return SceneMenus.leaves_out(_record.open_menus, path)
