# What the project's scripts set going in _ready: Timers, tweens and clips.
#
# When a scene comes again, they set it going anew. In a loaded game, it may have been over long ago: see tallowmere_once_more.gd. Behind a
# door, it rests as it was left, unless they start it again.
extends RefCounted

const KeptByScripts := preload("tallowmere_kept_by_scripts.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")
const Visit := preload("tallowmere_visit.gd")

# In seconds: so finely tweens are played until somebody moves.
const STEP := 0.05


# Those that stood, though they start by themselves. If one runs after _ready, a script has started it, as for a new day. In a loaded game,
# those that run only once have yet to end what they ended then: see tallowmere_once_more.gd.
static func let_timers_rest(own: Dictionary, notes: Dictionary, age: float) -> void:
	for path in own:
		if own[path] is Timer and notes.get(path, {}).get("time_left") == 0.0 and not (age and own[path].one_shot):
			own[path].autostart = false


# For the record, once _ready is over. `about`: behind a door, what was noted of it.
static func hear_timer(timer: Timer, scene: Node, about: Dictionary) -> void:
	_note_spawner(timer, Visit.now.spawners)
	_note_last_ring(timer, Visit.now.rung)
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


static func _note_last_ring(timer: Timer, rung: Dictionary) -> void:
	var id := timer.get_instance_id()
	var look := func() -> void:
		if is_instance_valid(timer) and timer.is_stopped():
			rung[id] = true
	timer.timeout.connect(func(): look.call_deferred())


# As a scene comes again, once its scripts have had their _ready. `others`: the tweens from before that. `age`: for how many seconds the scene
# of a saved game had been played; 0 behind a door.
static func catch_up(scene: Node, others: Array, age: float) -> void:
	var tweens := tweens_since(others)
	_catch_up_endless(scene, tweens.filter(func(tween): return tween.get_loops_left() < 0), Visit.now.age_before + age)
	if not age:
		tweens.filter(func(tween): return tween.get_loops_left() > 0).map(func(tween): tween.custom_step(0.0))


static func tweens_since(others: Array) -> Array:
	return Engine.get_main_loop().get_processed_tweens().filter(func(tween): return not others.has(tween))


# For what is brought back into a scene, and only what plays for ever. `others`: the tweens from before it came.
static func let_play_on(made: Node, others: Array, age: float) -> void:
	var endless := tweens_since(others).filter(func(tween): return tween.get_loops_left() < 0)
	if endless:
		_catch_up_endless(made, endless, age)
		made.set_meta(SceneNodes.CAME_WHEN, SCMachineBase.native_helper(&"played_seconds", []) - age)


# What plays for ever begins from where the scene's file has it: a platform would set out from where the record puts it, farther away
# each time. Whoever stands on that stays there, and those that meet do so on each visit. But a spawner isn't to make all of its enemies once
# more.
static func _catch_up_endless(scene: Node, tweens: Array, age: float) -> void:
	var bodies := bodies_in(scene)
	var late := have_tell_at_once(bodies)
	# They lead a body only when that is asked for.
	var leading := scene.find_children("*", "RemoteTransform2D", true, false) + scene.find_children("*", "RemoteTransform3D", true, false)
	var places := func():
		leading.filter(is_instance_valid).map(func(node): node.force_update_transform())
		return places_of(bodies)
	for tween in tweens:
		var before: Array = places.call()
		var has_moved := func(): return places.call() != before
		var played := play_until_moved(tween, age, has_moved)
		if has_moved.call():
			tween.custom_step(age - played)
	have_tell_late(late)


# Many rest before they set out. Who makes somebody in the first round is a spawner. Gives for how long it was played.
static func play_until_moved(tween: Tween, age: float, has_moved: Callable) -> float:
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


static func bodies_in(scene: Node) -> Array:
	return ([scene] + scene.find_children("*", "", true, false)).filter(func(node):
		return node is CollisionObject2D or node is CollisionObject3D)


static func places_of(bodies: Array) -> Array:
	return bodies.map(func(body): return body.global_transform if is_instance_valid(body) else null)


# Some tell their place only with the next physics step, and each way begins where the one before has ended. Gives those.
static func have_tell_at_once(bodies: Array) -> Array:
	var late := bodies.filter(func(body): return body.get(&"sync_to_physics"))
	late.map(func(body): body.sync_to_physics = false)
	return late


static func have_tell_late(late: Array) -> void:
	late.filter(is_instance_valid).map(func(body): body.sync_to_physics = true)
