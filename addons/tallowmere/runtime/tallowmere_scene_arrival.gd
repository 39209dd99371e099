# How a scene comes, whether Change Scene, a saved game or a script brings it.
#
# One that comes back first loses the nodes that are gone, before its children are in the tree, and its machines wait. Once it is
# whole, all is put back as it was left: see tallowmere_scene_return.gd. Then every machine begins or goes on, and what is done
# from there on counts.
#
# Scripts go to scenes by themselves, without Change Scene: the same one again is a restart, and any other begins a new game.
extends RefCounted

const CarryOver := preload("tallowmere_carry_over.gd")
const Doorway := preload("tallowmere_doorway.gd")
const KeptByScripts := preload("tallowmere_kept_by_scripts.gd")
const SceneBeginning := preload("tallowmere_scene_beginning.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")
const ScenePurpose := preload("tallowmere_scene_purpose.gd")
const SceneTiles := preload("tallowmere_scene_tiles.gd")
const Story := preload("tallowmere_story.gd")
const Visit := preload("tallowmere_visit.gd")
const Warnings := preload("tallowmere_warnings.gd")
const WayIn := preload("tallowmere_way_in.gd")
# It takes long to load, and a game that has left no scene behind doesn't need it.
const SCENE_RETURN := "res://addons/tallowmere/runtime/tallowmere_scene_return.gd"

# ---- By a script ----

# Called before any node of the game's first scene is ready. What its scripts choose by chance is to fall in the same way in a loaded game.
static func expect_first(scene: Node) -> void:
	if SceneNodes.are_scripts_in(scene):
		follow(scene)


# Called as the first machine of a scene begins. It may be the first one of the game, and the scene have come by a saved one.
static func follow(scene: Node) -> void:
	var root := scene.get_tree().root
	if not root.child_entered_tree.is_connected(_hear_of):
		root.child_entered_tree.connect(_hear_of)
		if scene.get_instance_id() != Visit.now.scene:
			_come_to(scene)
			SceneBeginning.expect(scene, {}, 0.0)
			_note_first_one.call_deferred(scene)


static func _note_first_one(scene: Variant) -> void:
	if _runs(scene):
		_follow_up_scripts(scene)
		_note_places(scene)


# Once they have had their _ready, and before the record of the scene is put back.
static func _follow_up_scripts(scene: Node) -> void:
	var all := scene.find_children("*", "", true, false) + [scene]
	if not SceneNodes.have_scripts(all):
		return
	Visit.now.made_by_scripts = SceneNodes.number_what_was_made(scene)
	for part in CarryOver.parts_of_travellers(scene):
		Visit.now.parts[part] = true
	for player in Doorway.players_in(scene):
		Visit.now.after_ready[str(scene.get_path_to(player))] = KeptByScripts.plain_values_of(player)
	for node in all.filter(func(each): return each != scene and SceneNodes.made_of(each)):
		var kind := SceneNodes.made_of(node)
		Visit.now.first_made[kind] = Visit.now.first_made.get(kind, 0) + 1
	SceneBeginning.note_rows_filled_from_outside(scene, all)
	SceneTiles.note_at_first(all)


static func _note_places(scene: Node) -> void:
	Visit.now.note_places(Doorway.deciding_players_in(scene))


static func _come_to(scene: Node) -> void:
	WayIn.lead_to(scene)
	Visit.begin(scene)
	Visit.now.had_players = ScenePurpose.are_players_in(scene)


# Whether it runs for two frames at most.
static func is_new(scene: Node) -> bool:
	return scene.get_instance_id() == Visit.now.scene and Engine.get_process_frames() <= Visit.now.came_in + 1


# What comes below the root, before its children do. A script may free the running scene and tell the engine of the next one only
# when that is there. But other nodes come in between, too, such as a curtain that falls.
static func _hear_of(node: Node) -> void:
	var scene := node.get_tree().current_scene
	if node.get_instance_id() == Visit.now.scene or (scene and scene != node and not scene.is_queued_for_deletion()):
		return
	if node == scene or _is_running_anew(node) or CarryOver.travelling_machines_in(node) or (not scene and _is_level(node)):
		_arrive_by_script(node)
	else:
		_arrive_if_it_runs.call_deferred(node)


# Once the running one is gone, it is to be known before its scripts have had their _ready.
static func _is_level(node: Node) -> bool:
	return node.scene_file_path and not node is CanvasLayer and SceneNodes.are_scripts_in(node)


static func _arrive_if_it_runs(node: Variant) -> void:
	if is_instance_valid(node) and node.is_inside_tree() and node.get_tree().current_scene == node:
		_arrive_by_script(node)


static func _is_running_anew(scene: Node) -> bool:
	return scene.scene_file_path and scene.scene_file_path == Visit.now.file


static func _arrive_by_script(scene: Node) -> void:
	if _is_running_anew(scene):
		Story.begin_again()
	else:
		Story.begin()
	arrive(scene)


# ---- However it comes ----

# Called as the scene enters the tree, before its children do. `spot`: where the player arrives. `stays_paused`: the game had been
# paused before a machine asked for the scene, and goes on so. `saved` and `put_back`: the record of a saved game, and what puts
# that into the scene.
static func arrive(scene: Node, spot := &"", stays_paused := false, saved := {}, put_back := Callable()) -> void:
	var is_restart := _is_running_anew(scene)
	_come_to(scene)
	Visit.now.coming = scene
	if not stays_paused:
		SCMachineBase.native_helper(&"end_pause_of_the_gone", [scene.get_tree()])
	var record: Dictionary = saved if saved else Story.now.left_behind.get(scene.scene_file_path, {})
	if record:
		load(SCENE_RETURN).prepare(scene, record, not saved.is_empty())
	SceneBeginning.expect(scene, record, saved.get("age", 0.0))
	if not saved:
		put_back = _put_back.bind(record, spot)
	if not Doorway.arrive(scene, spot):
		Doorway.await_player(scene, spot)
	# As a level starts again, a script may know of a checkpoint.
	elif spot and not is_restart:
		scene.ready.connect(Doorway.stay_at_spot.bind(scene, spot, Doorway.places_of_arrived(scene)), CONNECT_ONE_SHOT)
	# In between, scripts and first states may still build rooms and bring the player.
	_call_later.call_deferred(_be_there.bind(scene, record, spot, put_back, is_restart))


static func _call_later(what: Callable) -> void:
	what.call_deferred()


static func _put_back(scene: Node, record: Dictionary, spot: StringName) -> void:
	await load(SCENE_RETURN).put_back(scene, record, spot)


static func _be_there(scene: Variant, record: Dictionary, spot: StringName, put_back: Callable, is_restart: bool) -> void:
	# A machine may have loaded a saved game, which knows better.
	var comes := _runs(scene) and is_same(scene, Visit.now.coming)
	if comes:
		# A title may have set the pointer itself by now, and a first state may have brought the player.
		SCMachineBase.native_helper(&"keep_mouse_free_after_menu", [_is_played(scene), is_restart])
		_follow_up_scripts(scene)
	if comes and record:
		await put_back.call(scene)
	if (comes and _runs(scene) and not Doorway.has_arrived(scene) and not Doorway.arrive(scene, spot)
			and not scene.find_child(spot, true, false)):
		Warnings.say("Change Scene: there is no %s in %s to arrive at, so the player stays where the scene has them. "
				% [spot, scene.name] + "Give a node there this name, or pick another under Arrive At.")
	elif comes and spot and _runs(scene):
		_warn_of_hero_left_out(scene, spot)
	if record:
		load(SCENE_RETURN).let_others_begin()
	if _runs(scene):
		Visit.now.had_players = Visit.now.had_players or ScenePurpose.are_players_in(scene)
		Doorway.keep_out_of_walls(scene)
		Doorway.forget_how_they_came(scene)
		SCInventory.fit_numbers_in(scene.get_tree())
		if spot:
			Doorway.let_stand_in_it(scene, false, not record.is_empty())
		_note_places(scene)
		Visit.now.saved_early.map(func(save): save.call())
	if is_same(scene, Visit.now.coming):
		Visit.now.coming = null


static func _warn_of_hero_left_out(scene: Node, spot: StringName) -> void:
	var hero := Doorway.hero_left_out(scene)
	if hero:
		Warnings.say(("Change Scene: %s doesn't arrive at %s in %s, since nobody there is in the group player. Put %s into it, in the Node "
				+ "dock, under Groups.") % [hero.name, spot, scene.name, hero.name])


# Not everybody's hero is in the group of players, and a script may lead him. But a title has nobody who could touch anything.
static func _is_played(scene: Node) -> bool:
	return not (Doorway.players_in(scene).is_empty() and scene.find_children("*", "CollisionObject2D", true, false).is_empty()
			and scene.find_children("*", "CollisionObject3D", true, false).is_empty())


# Any script of the game may go elsewhere.
static func _runs(scene: Variant) -> bool:
	return is_instance_valid(scene) and scene.is_inside_tree()
