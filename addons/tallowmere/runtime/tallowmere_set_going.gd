# What the project's scripts set going in _ready: Timers, tweens and clips.
#
# When a scene comes again, they set it going anew. In a loaded game, it may have been over long ago, and they hear of that once more, since
# they keep in mind what came of it. Behind a door, it rests as it was left, unless they start it again.
extends RefCounted

const Doorway := preload("tallowmere_doorway.gd")
const KeptByScripts := preload("tallowmere_kept_by_scripts.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")
const Visit := preload("tallowmere_visit.gd")

# In the record of a saved game that is loaded, and in no file: see `_end_again`.
const LEFT_OUT := "left_out"
# In seconds: so finely tweens are played until somebody moves.
const STEP := 0.05


# Those that stood, though they start by themselves. If one runs after _ready, a script has started it, as for a new day. In a loaded game,
# those that run only once have yet to end what they ended then: see `catch_up`.
static func let_timers_rest(own: Dictionary, notes: Dictionary, age: float) -> void:
	for path in own:
		if own[path] is Timer and notes.get(path, {}).get("time_left") == 0.0 and not (age and own[path].one_shot):
			own[path].autostart = false


# For the record, once _ready is over. `about`: behind a door, what was noted of it.
static func hear_timer(timer: Timer, scene: Node, about: Dictionary) -> void:
	_note_spawner(timer, Visit.now.spawners)
	if timer.one_shot:
		_count_ends(timer, scene, about)


# Scripts begin anew, and one that runs ends for them for the first time.
static func _count_ends(timer: Timer, scene: Node, about: Dictionary) -> void:
	if timer.is_stopped() and not about.has("ended"):
		return
	var id := timer.get_instance_id()
	var visit := Visit.now
	visit.countdowns[id] = about.ended if timer.is_stopped() else 0
	visit.before_ends[id] = about.get("before_end", {})
	var before := {}
	_hear_first(timer.timeout, func():
		if not visit.countdowns[id]:
			before.assign(KeptByScripts.plain_values_around(timer, scene)))
	timer.timeout.connect(func():
		if not visit.countdowns[id] and timer.is_inside_tree():
			visit.before_ends[id] = KeptByScripts.plain_values_changed(before, KeptByScripts.plain_values_around(timer, scene), scene)
		before.clear()
		visit.countdowns[id] += 1)


static func _hear_first(told: Signal, hear: Callable) -> void:
	var others := told.get_connections()
	others.map(func(connection): told.disconnect(connection.callable))
	told.connect(hear)
	others.map(func(connection): told.connect(connection.callable, connection.flags))


# Many scripts add whom they send with call_deferred.
static func _note_spawner(timer: Timer, spawners: Dictionary) -> void:
	var id := timer.get_instance_id()
	var look := func():
		if SCMachineBase.native_helper(&"has_anybody_come_in_this_frame", []):
			spawners[id] = true
	# While a saved game is loaded, others come as well, and its record tells who has sent anybody.
	timer.timeout.connect(func():
		if not is_instance_valid(Visit.now.coming):
			look.call_deferred())


# What _ready has set going, such as the hero's walk into the level, may have been over long ago.
static func catch_up(scene: Node, record: Dictionary, others: Array, age: float) -> void:
	# Scripts may lead elsewhere in _ready.
	if not scene.is_inside_tree():
		return
	# The coins that were paid for it then are in an autoload or a global variable by now.
	var paid := KeptByScripts.plain_values_outside(scene) if age else {}
	var shared: Dictionary = SCMachine._core_global_values().duplicate(true) if age else {}
	var tweens := _tweens_since(others)
	var passing := tweens.filter(func(tween): return tween.get_loops_left() > 0)
	_catch_up_endless(scene, tweens.filter(func(tween): return not passing.has(tween)), Visit.now.age_before + age)
	if age:
		_end_again(scene, record, passing, age)
	else:
		passing.map(func(tween): tween.custom_step(0.0))
	KeptByScripts.put_plain_values_back(paid)
	for name in shared:
		if [SCMachine.global_value(name)] != [shared[name]]:
			SCMachine.set_global_value(name, shared[name])


# In a loaded game, scripts hear once more of what has ended since. They begin anew, so they may take a race for lost that was won, and lead
# the player out of it. What does so is left out as tallowmere_scene_changer.gd brings the scene once more.
static func _end_again(scene: Node, record: Dictionary, tweens: Array, age: float) -> void:
	var left_out: Array = record.get(LEFT_OUT, [])
	var heard_of := [null]
	var note := func(what: Variant) -> void: heard_of[0] = what
	scene.tree_exited.connect(func() -> void:
		if heard_of[0] != null:
			record[LEFT_OUT] = left_out + heard_of)
	var end := func(what: Variant, play: Callable, leave_out: Callable) -> void:
		if what in left_out:
			leave_out.call()
		elif scene.is_inside_tree():
			note.call(what)
			# For what scripts defer as they hear of it.
			note.call_deferred(what)
			play.call()
	var bodies := _bodies_in(scene)
	var late := _have_tell_at_once(bodies)
	for i in tweens.size():
		end.call(i, _play_tween.bind(tweens[i], scene, record, bodies, age), tweens[i].kill)
	_have_tell_late(late)
	for player: AnimationPlayer in scene.find_children("*", "AnimationPlayer", true, false):
		if player.is_playing() and player.get_animation(player.current_animation).loop_mode == Animation.LOOP_NONE:
			end.call(scene.get_path_to(player), player.advance.bind(age), player.stop.bind(true))
	_put_players_where_saved(scene, record)
	# Get ready! One that repeats counts down once more: it may have sent enemies, or paid coins.
	for timer in scene.find_children("*", "Timer", true, false):
		# Scripts may free what one of them is on.
		if is_instance_valid(timer) and timer.one_shot and not timer.is_stopped():
			var path := scene.get_path_to(timer)
			var catch_up := func(is_heard: bool): _catch_up_timer(timer, scene, record.nodes.get(str(path), {}), age, is_heard)
			end.call(path, catch_up.bind(true), catch_up.bind(false))
	note.call(null)
	note.call_deferred(null)


# A platform may go to and fro by one tween after the other, each from where the last one has ended. So one that moves it is played until it
# is where it was saved, and goes on from there.
static func _play_tween(tween: Tween, scene: Node, record: Dictionary, bodies: Array, age: float) -> void:
	var places := _places_of(bodies)
	var played := _play_until_moved(tween, age, func(): return _places_of(bodies) != places)
	var moved := range(bodies.size()).filter(func(i): return is_instance_valid(bodies[i]) and bodies[i].global_transform != places[i]
		).map(func(i): return bodies[i])
	if not moved or Doorway.players_in(scene).has(moved[0]):
		tween.custom_step(age - played)
		return
	var saved = _place_saved(moved[0], scene, record)
	var far := INF
	while saved != null and played < age and is_instance_valid(moved[0]) and tween.is_running():
		var left: float = moved[0].position.distance_to(saved)
		if left >= far:
			return
		far = left
		tween.custom_step(STEP)
		played += STEP


# Many rest before they set out. Who makes somebody in the first round is a spawner. Gives for how long it was played.
static func _play_until_moved(tween: Tween, age: float, has_moved: Callable) -> float:
	var is_over := [false]
	var end := func(_what = null): is_over[0] = true
	var tree: SceneTree = Engine.get_main_loop()
	tween.loop_finished.connect(end)
	tween.finished.connect(end)
	tree.node_added.connect(end)
	var played := 0.0
	while played < age and not is_over[0] and not has_moved.call():
		tween.custom_step(minf(STEP, age - played))
		played += STEP
	tween.loop_finished.disconnect(end)
	tween.finished.disconnect(end)
	tree.node_added.disconnect(end)
	return minf(played, age)


# Scripts may ask whether they have left the cave in time. All others stand where the file has them: a gate that is raised from there would
# be raised twice.
static func _put_players_where_saved(scene: Node, record: Dictionary) -> void:
	for player in Doorway.players_in(scene):
		var place = _place_saved(player, scene, record)
		if place != null:
			player.position = place


# Null where it stood as the file has it.
static func _place_saved(node: Node, scene: Node, record: Dictionary) -> Variant:
	var properties: Dictionary = record.nodes.get(str(scene.get_path_to(node)), {}).get("properties", {})
	return properties.get(&"position", properties[&"transform"].origin if properties.has(&"transform") else null)


# The wire of a bomb may have been cut before it went off, and what has sent one wave after another isn't to send the next one. So as
# scripts hear again of the first end, they find the number of the wave as it was until then. But each shot may have loaded a gun.
static func _catch_up_timer(timer: Timer, scene: Node, about: Dictionary, age: float, is_heard: bool) -> void:
	var times: int = about.get("ended", int(timer.time_left <= age))
	if is_zero_approx(about.get("time_left", 0.0)):
		timer.stop()
		var before: Dictionary = about.get("before_end", {})
		if is_heard and (times == 1 or (times and not before and not about.has("has_sent"))):
			var now := KeptByScripts.plain_values_around(timer, scene)
			KeptByScripts.hand_plain_values(before, now, scene)
			var note := func(node: Node) -> void: Visit.now.sent_again[node.get_instance_id()] = true
			var tree := scene.get_tree()
			tree.node_added.connect(note)
			timer.timeout.emit()
			# Many scripts add whom they send with call_deferred.
			tree.node_added.disconnect.call_deferred(note)
			KeptByScripts.put_plain_values_back(now)
	Visit.now.countdowns[timer.get_instance_id()] = times
	Visit.now.before_ends[timer.get_instance_id()] = about.get("before_end", {})


static func _tweens_since(others: Array) -> Array:
	return Engine.get_main_loop().get_processed_tweens().filter(func(tween): return not others.has(tween))


# For what is brought back into a scene, and only what plays for ever. `others`: the tweens from before it came.
static func let_play_on(made: Node, others: Array, age: float) -> void:
	var endless := _tweens_since(others).filter(func(tween): return tween.get_loops_left() < 0)
	if endless:
		_catch_up_endless(made, endless, age)
		made.set_meta(SceneNodes.CAME_WHEN, SCMachineBase.native_helper(&"played_seconds", []) - age)


# What plays for ever begins from where the scene's file has it: a platform would set out from where the record puts it, farther away
# each time. Whoever stands on that stays there, and those that meet do so on each visit. But a spawner isn't to make all of its enemies once more.
static func _catch_up_endless(scene: Node, tweens: Array, age: float) -> void:
	var bodies := _bodies_in(scene)
	var late := _have_tell_at_once(bodies)
	# They lead a body only when that is asked for.
	var leading := scene.find_children("*", "RemoteTransform2D", true, false) + scene.find_children("*", "RemoteTransform3D", true, false)
	var places := func():
		leading.filter(is_instance_valid).map(func(node): node.force_update_transform())
		return _places_of(bodies)
	for tween in tweens:
		var before: Array = places.call()
		var has_moved := func(): return places.call() != before
		var played := _play_until_moved(tween, age, has_moved)
		if has_moved.call():
			tween.custom_step(age - played)
	_have_tell_late(late)


static func _bodies_in(scene: Node) -> Array:
	return ([scene] + scene.find_children("*", "", true, false)).filter(func(node):
		return node is CollisionObject2D or node is CollisionObject3D)


static func _places_of(bodies: Array) -> Array:
	return bodies.map(func(body): return body.global_transform if is_instance_valid(body) else null)


# Some tell their place only with the next physics step, and each way begins where the one before has ended. Gives those.
static func _have_tell_at_once(bodies: Array) -> Array:
	var late := bodies.filter(func(body): return body.get(&"sync_to_physics"))
	late.map(func(body): body.sync_to_physics = false)
	return late


static func _have_tell_late(late: Array) -> void:
	late.filter(is_instance_valid).map(func(body): body.sync_to_physics = true)
