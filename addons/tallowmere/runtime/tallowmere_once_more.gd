# What the project's scripts had set going in _ready, and what of that was over by the time that a game was saved: the countdown, the hero's
# walk into the level. As the game is loaded, they begin anew, and hear once more how it ends, since they keep in mind what came of it: the
# hero may go.
#
# It is to change nothing else. In the scene, the record puts all back as it was saved. Outside, all is put back here, such as the coins that
# were paid for it then. And who comes into the tree for it goes again, as the record has those, too.
extends RefCounted

const AroundScene := preload("tallowmere_around_scene.gd")
const Doorway := preload("tallowmere_doorway.gd")
const KeptByScripts := preload("tallowmere_kept_by_scripts.gd")
const SetGoing := preload("tallowmere_set_going.gd")
const Visit := preload("tallowmere_visit.gd")

# In the record of a saved game that is loaded, and in no file: what leads the player out of it as it ends. Scripts may take a race for lost
# that was won. So tallowmere_scene_changer.gd brings the scene once more, without that.
const LEFT_OUT := "left_out"
# What ends may set something else going: behind the name of the level, a bridge is let down. Some go on for ever.
const ROUNDS := 10

var _scene: Node
var _record: Dictionary
var _age: float
var _left_out: Array
# What is ending just now, by the path of its node or the number of the tween.
var _ending: Variant
# Tweens, clips and Timers that were told of. As keys.
var _ended := {}
# The tweens from before the scene began.
var _others: Array
var _bodies: Array
# Who has come for it, and how it was outside before that.
var _came := []
var _outside: Dictionary


# Called once scripts have had their _ready. `age`: for how many seconds the scene had been played.
static func tell(scene: Node, record: Dictionary, others: Array, age: float) -> void:
	var once_more = new()
	once_more._scene = scene
	once_more._record = record
	once_more._age = age
	once_more._others = others
	once_more._left_out = record.get(LEFT_OUT, [])
	# Scripts may lead elsewhere in _ready.
	if scene.is_inside_tree():
		once_more._tell()


func _tell() -> void:
	_scene.tree_exited.connect(func() -> void:
		if _ending != null:
			_record[LEFT_OUT] = _left_out + [_ending])
	# What scripts have deferred until now has nothing to do with it. But what they defer from here on does.
	_begin.call_deferred()
	_begin()
	_bodies = SetGoing.bodies_in(_scene)
	var late := SetGoing.have_tell_at_once(_bodies)
	for i in ROUNDS:
		if not _end_all():
			break
	SetGoing.have_tell_late(late)
	_leave_no_trace()
	(func() -> void: _leave_no_trace()).call_deferred()


func _begin() -> void:
	_outside = AroundScene.noted(_scene)
	_came.clear()
	Engine.get_main_loop().node_added.connect(_hear_who_comes)


func _hear_who_comes(node: Node) -> void:
	if not Visit.now.first_looks.has(node.get_instance_id()):
		_came.append(node)


func _leave_no_trace() -> void:
	_ending = null
	Engine.get_main_loop().node_added.disconnect(_hear_who_comes)
	_came.filter(_has_come_for_it).map(func(node): node.free())
	AroundScene.put_back(_outside)


# False when nothing is under way any more.
func _end_all() -> bool:
	var tweens := SetGoing.tweens_since(_others).filter(func(tween): return not _ended.has(tween) and tween.get_loops_left() > 0)
	for tween in tweens:
		_ended[tween] = true
		_end(_ended.size(), _play_tween.bind(tween), tween.kill)
	# One may play another clip next.
	var clips := _in_scene("AnimationPlayer").filter(func(player): return (player.is_playing() and not _ended.has([player, player.current_animation])
			and player.get_animation(player.current_animation).loop_mode == Animation.LOOP_NONE))
	for player in clips.filter(is_instance_valid):
		_ended[[player, player.current_animation]] = true
		_end(_scene.get_path_to(player), player.advance.bind(_age), player.stop.bind(true))
	_put_players_where_saved()
	# One that repeats counts down once more: it may have sent enemies, or paid coins.
	var timers := _in_scene("Timer").filter(func(timer): return timer.one_shot and not timer.is_stopped() and not _ended.has(timer))
	# Scripts may free what one of them is on.
	for timer in timers.filter(is_instance_valid):
		_ended[timer] = true
		var path := _scene.get_path_to(timer)
		var about: Dictionary = _record.nodes.get(str(path), {})
		_end(path, _end_timer.bind(timer, about, true), _end_timer.bind(timer, about, false))
	return not (tweens + clips + timers).is_empty()


func _in_scene(type: String) -> Array:
	return _scene.find_children("*", type, true, false) if _scene.is_inside_tree() else []


func _end(what: Variant, play: Callable, leave_out: Callable) -> void:
	if what in _left_out:
		leave_out.call()
	elif _scene.is_inside_tree():
		_ending = what
		# For what scripts defer as they hear of it.
		(func() -> void: _ending = what).call_deferred()
		play.call()


# A platform may go to and fro by one tween after the other, each from where the last one has ended. So one that moves it is played until it
# is where it was saved, and goes on from there.
func _play_tween(tween: Tween) -> void:
	var places := SetGoing.places_of(_bodies)
	var played := SetGoing.play_until_moved(tween, _age, func(): return SetGoing.places_of(_bodies) != places)
	var moved := _bodies.filter(func(body): return is_instance_valid(body) and body.global_transform != places[_bodies.find(body)])
	if not moved or Doorway.players_in(_scene).has(moved[0]):
		tween.custom_step(_age - played)
		return
	var saved = _place_saved(moved[0])
	var far := INF
	while saved != null and played < _age and is_instance_valid(moved[0]) and tween.is_running():
		var left: float = moved[0].position.distance_to(saved)
		if left >= far:
			return
		far = left
		tween.custom_step(SetGoing.STEP)
		played += SetGoing.STEP


# Scripts may ask whether they have left the cave in time. All others stand where the file has them: a gate that is raised from there would
# be raised twice.
func _put_players_where_saved() -> void:
	for player in Doorway.players_in(_scene) if _scene.is_inside_tree() else []:
		var place = _place_saved(player)
		if place != null:
			player.position = place


# Null where it stood as the file has it.
func _place_saved(node: Node) -> Variant:
	var properties: Dictionary = _record.nodes.get(str(_scene.get_path_to(node)), {}).get("properties", {})
	return properties.get(&"position", properties[&"transform"].origin if properties.has(&"transform") else null)


# The wire of a bomb may have been cut before it went off, and what has sent one wave after another isn't to send the next one. So as
# scripts hear again of the first end, they find the number of the wave as it was until then. But each shot may have loaded a gun.
func _end_timer(timer: Timer, about: Dictionary, is_heard: bool) -> void:
	var times: int = about.get("ended", int(timer.time_left <= _age))
	var before: Dictionary = about.get("before_end", {})
	if is_zero_approx(about.get("time_left", 0.0)):
		timer.stop()
		if is_heard and (times == 1 or (times and not before and not about.has("has_sent"))):
			var now := KeptByScripts.plain_values_around(timer, _scene)
			KeptByScripts.hand_plain_values(before, now, _scene)
			timer.timeout.emit()
			KeptByScripts.put_plain_values_back(now)
	Visit.now.countdowns[timer.get_instance_id()] = times
	Visit.now.before_ends[timer.get_instance_id()] = before


# ---- Without a trace ----

# What is new to the scene. A label that a script has made with new() is in no file, and isn't in the record.
func _has_come_for_it(node: Variant) -> bool:
	return is_instance_valid(node) and node.is_inside_tree() and not node.owner and not _came.has(node.get_parent())
