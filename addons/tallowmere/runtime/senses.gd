## A character's Perception: put it below the body that is to see and hear.
##
## It deals with one target at a time: it spots it, remembers it while that is out of sight, and gives it up in the end.
##
## A player who is only invisible is still seen. To hide one from guards, as in a locker, take them out of the watched group
## (Group, Remove) and switch off their collision, or the guards walk into them. Or switch them off (Enable Node).
class_name SCPerception
extends Node

# Somebody came into view, or an ally told of them.
signal spotted(who: Node)
# Whom it was dealing with came back into view.
signal seen_again(who: Node)
# Whom it was dealing with has been out of sight for too long, or is gone.
signal lost

# Ranges are metres in 3D. In a 2D game those that nobody set are as many pixels as this.
const PIXELS_PER_METRE := 32.0
const SIGHT_RANGE := 15.0
const HEARING_RANGE := 20.0
# Who has killed its target may be at its blow for some time yet, before it chases on.
const GONE_SECONDS := 5.0

## The group of those that it looks for. A new one lets go of a target that was only of the old one.
@export var watch_group := &"player":
	set(value):
		var was_found := has_a_target() and target.is_in_group(watch_group)
		watch_group = value
		if was_found and not target.is_in_group(value):
			_give_up()
		last_lost = null
## How far it sees: metres in 3D, pixels in 2D. There, the usual 15 means 480 pixels, and any other number means itself.
@export var sight_range := SIGHT_RANGE
## In degrees, from one side to the other of where it looks. 360 sees what is behind, too. In 2D, it looks the way that it went
## last, and to the right before it has moved. In 3D, it looks along its own -Z.
@export_range(0.0, 360.0) var view_angle := 120.0
## The layers of what nobody can see through.
@export_flags_3d_physics var blocked_by := 1
## How far above the ground it looks, in 3D.
@export var eye_height := 1.6
## How far it hears, with 0 for not at all: metres in 3D, pixels in 2D. There, the usual 20 means 640 pixels, and any other
## number means itself.
@export var hearing_range := HEARING_RANGE
## So many seconds out of sight it takes to give somebody up. 0 never does.
@export var remember_for := 5.0
## Seconds from one look to the next.
@export var look_every := 0.2

# Whom it deals with.
var target: Node = null
var can_see_target := false
# Where its target was when it last knew. Null while it deals with nobody.
var last_known_position: Variant = null
# Whom it gave up last, of those that it looks for. He may have left their group to hide.
var last_lost: Node = null
# Where it last gave somebody up, or heard a noise since.
var last_lost_position: Variant = null
# Where that noise was. Null when it has given somebody up since.
var last_heard_position: Variant = null

# Counts all characters, so that they don't look in the same frame.
static var _made := 0
var _until_look := 0.0
# For how many seconds its target has been. Below 0 when that is gone or has fallen, and was given up for that: so many seconds
# are left in which a chase finds it lost.
var _out_of_sight := 0.0
# Whom an ally told of, though it looks for no such thing. Any other target that isn't in its group any more hides.
var _told_of: Node = null
# A copy only looks. Noises and allies tell the character's own.
var _is_copy := false


func _enter_tree() -> void:
	const SPREAD := 0.618
	_made += 1
	_until_look = look_every * fposmod(_made * SPREAD, 1.0)
	if not _is_copy:
		add_to_group(&"tallowmere_hearing")
	if get_parent() is Node2D:
		if sight_range == SIGHT_RANGE:
			sight_range *= PIXELS_PER_METRE
		if hearing_range == HEARING_RANGE:
			hearing_range *= PIXELS_PER_METRE


func _physics_process(delta: float) -> void:
	_until_look -= delta
	if _out_of_sight < 0.0 or has_a_target() and not can_see_target:
		_out_of_sight += delta
	var forgets := remember_for > 0.0 and has_a_target() and has_lost_it(remember_for)
	if _is_target_gone():
		_lose_who_is_gone()
	elif forgets:
		_give_up()
		lost.emit()
	elif _until_look <= 0.0:
		_until_look = maxf(_until_look + look_every, 0.0)
		look_now()


# ---- What others ask and tell ----

## Whether it has somebody to deal with, seen or not.
func has_a_target() -> bool:
	return is_instance_valid(target) and target.is_inside_tree()


## Whether its target has been out of sight for so many seconds. One that it has given up isn't lost any more, unless it has only
## just gone or fallen, with nobody else in sight.
func has_lost_it(seconds: float) -> bool:
	if has_a_target():
		return not can_see_target and _out_of_sight >= seconds
	return _out_of_sight < 0.0 and not _look_around()


## Looks at once, without waiting for its next look.
func look_now() -> void:
	var seen := _look_around()
	if seen:
		var is_new := not has_a_target() or seen != target
		var was_hidden := not can_see_target
		can_see_target = true
		_deal_with(seen)
		if is_new:
			spotted.emit(seen)
		elif was_hidden:
			seen_again.emit(seen)
		return
	can_see_target = false
	if _is_target_gone() or has_a_target() and _is_laid_aside(target):
		_lose_who_is_gone()


## Tells it of a target, which it doesn't see by that.
func notice(who: Node) -> void:
	if not is_instance_valid(who) or not who.is_inside_tree() or who == get_parent():
		return
	var is_new := not has_a_target() or who != target
	if is_new:
		can_see_target = false
		_told_of = null if who.is_in_group(watch_group) else who
	_deal_with(who)
	if is_new:
		spotted.emit(who)


## Tells it of somebody who was there, but is gone by now. It loses him at once.
func notice_lost(place: Variant) -> void:
	if not has_a_target():
		last_known_position = place


## Lets it hear a noise, at a Vector2 or Vector3. Who sees his target doesn't care; who has lost sight of it takes that for it.
func hear(place: Variant) -> void:
	if not has_a_target():
		last_heard_position = place
		last_lost_position = place
	elif not can_see_target:
		last_known_position = place


# ---- Dealing with somebody ----

func _deal_with(who: Node) -> void:
	target = who
	last_known_position = who.get(&"global_position")
	_out_of_sight = 0.0


# Freed, or taken out of the tree.
func _is_target_gone() -> bool:
	return last_known_position != null and not has_a_target()


func _lose_who_is_gone() -> void:
	_give_up()
	_out_of_sight = -GONE_SECONDS
	lost.emit()


func _give_up() -> void:
	last_lost = target if is_instance_valid(target) else null
	last_lost_position = last_known_position
	last_known_position = null
	last_heard_position = null
	target = null
	can_see_target = false


# ---- Looking for several groups at once ----

func copy_looking_for(group: StringName) -> SCPerception:
	var copy: SCPerception = duplicate(DUPLICATE_SCRIPTS)
	copy._is_copy = true
	copy.watch_group = group
	# Somebody else to chase.
	copy.spotted.connect(func(_who: Node) -> void: _out_of_sight = maxf(_out_of_sight, 0.0))
	return copy


# Goes on from what a copy knows.
func take_over(copy: SCPerception) -> void:
	watch_group = copy.watch_group
	target = copy.target
	can_see_target = copy.can_see_target
	last_known_position = copy.last_known_position
	last_lost_position = copy.last_lost_position
	last_heard_position = copy.last_heard_position
	_out_of_sight = copy._out_of_sight


# ---- Scenes that are left and saved ----

# What it knows about its target and others that it looked for. Its target goes by its path from the scene.
func memories(scene: Node) -> Dictionary:
	var path_to := func(who: Variant) -> String:
		return String(scene.get_path_to(who)) if is_instance_valid(who) and scene.is_ancestor_of(who) else ""
	return {
		"target": path_to.call(target) if has_a_target() else "",
		"gave_up": path_to.call(last_lost),
		"out_of_sight": _out_of_sight,
		"known": last_known_position,
		"lost": last_lost_position,
		"heard": last_heard_position,
	}


# It gives up at once whom it doesn't find again. Players may have changed what comes out of a file.
func recall(memories_then: Dictionary, scene: Node) -> void:
	var place := func(name: String) -> Variant:
		var then = memories_then.get(name)
		return then if typeof(then) == typeof(get_parent().get(&"global_position")) else null
	last_known_position = place.call("known")
	last_lost_position = place.call("lost")
	last_heard_position = place.call("heard")
	var somebody := func(name: String) -> Node:
		var path = memories_then.get(name)
		return scene.get_node_or_null(path) if path is String and path else null
	target = somebody.call("target") if last_known_position != null else null
	last_lost = somebody.call("gave_up")
	var then = memories_then.get("out_of_sight")
	_out_of_sight = then if then is float else 0.0
	can_see_target = false


# ---- Seeing ----

# Whom it sees: its target, as long as that is one of those it looks for, else the nearest of them.
func _look_around() -> Node:
	var body := get_parent()
	if not is_inside_tree() or not (body is Node2D or body is Node3D):
		return null
	var seen: Node = null
	if has_a_target() and (target.is_in_group(watch_group) or target == _told_of) and _sees(body, target, sight_range):
		seen = target
		if target.is_in_group(watch_group):
			return seen
	var nearest := sight_range
	var from = body.global_position
	var is_3d := body is Node3D
	for other in get_tree().get_nodes_in_group(watch_group) if watch_group else []:
		# Most of a crowd is far away, and told by that alone.
		if (not (other is Node3D if is_3d else other is Node2D)
				or from.distance_squared_to(other.global_position) > nearest * nearest):
			continue
		if _sees(body, other, nearest):
			seen = other
			nearest = body.global_position.distance_to(other.global_position)
	return seen


func _sees(body: Node, other: Node, no_further_than: float) -> bool:
	if not (other is Node3D if body is Node3D else other is Node2D):
		return false
	var to = other.global_position
	var way = to - body.global_position
	if way.length() > no_further_than or not _is_in_view(body, way):
		return false
	if other == body or body.is_ancestor_of(other) or not SCMachineBase.native_helper(&"is_in_the_game", [other]):
		return false
	if _is_laid_aside(other):
		return false
	# Who crouches has his face lower.
	to = _above_feet(other, INF, eye_height) if body is Node3D else eyes_of(other, eye_height)
	var from = body.global_position if _hangs(body) else eyes_of(body, eye_height)
	return line_is_clear(body, from, to, other, blocked_by)


# A camera on a wall has no body to stand on, and no floor below it. It looks from where it is.
func _hangs(body: Node) -> bool:
	if not body is Node3D or SCMachineBase.native_helper(&"room_of", [body]) is AABB:
		return false
	var above_floor: Vector3 = body.global_position + Vector3.UP * 0.1
	return first_between(body, above_floor, above_floor + Vector3.DOWN * eye_height, blocked_by, []).is_empty()


# Players who die are hidden, and not freed, but the hunt is over all the same. Who is only hidden may sit in a car.
static func _is_laid_aside(who: Node) -> bool:
	return (who is CanvasItem or who is Node3D) and not who.is_visible_in_tree() and SCHurtBox.has_fallen(who)


func _is_in_view(body: Node, way: Variant) -> bool:
	if view_angle >= 360.0:
		return true
	# The angle to what is exactly behind is told a little larger than half a turn.
	var looks = SCMachineBase.native_helper(&"looks_along", [body])
	return absf(looks.angle_to(way)) <= deg_to_rad(view_angle) / 2.0


# From where a body looks, wherever its origin is: so far above its feet, but not above its head. In 2D from its middle, since at
# its feet a single step would hide everything.
static func eyes_of(node: Node, height: float) -> Variant:
	if node is Node3D:
		return _above_feet(node, height, height)
	var room = SCMachineBase.native_helper(&"room_of", [node])
	return room.get_center() if room is Rect2 else node.global_position


# No higher than its head. What has no shapes has no feet either, and its place is so far above its origin.
static func _above_feet(node: Node3D, height: float, above_origin: float) -> Vector3:
	const HEAD := 0.9
	var room = SCMachineBase.native_helper(&"room_of", [node])
	var place := node.global_position
	place.y = room.position.y + minf(height, HEAD * room.size.y) if room is AABB else place.y + above_origin
	return place


# Whether nothing on the mask's layers stands between two places, Vector2 or Vector3. What is seen and who looks don't
# stand in their own way, and neither does a body that a marker is in.
static func line_is_clear(
		viewer: Node, from: Variant, to: Variant, other: Node, mask: int, ignored: Array = []) -> bool:
	var left_out: Array[RID] = []
	left_out.assign(ignored)
	for end in [viewer, other]:
		left_out.append_array(_bodies_of(end))
	var hit := first_between(viewer, from, to, mask, left_out)
	if hit.is_empty():
		return true
	# Looking back from inside of something, it isn't there.
	var has_body := other is PhysicsBody2D or other is PhysicsBody3D
	return not has_body and first_between(viewer, to, hit.position, mask, left_out).is_empty()


# A body or an area, and those that hang directly on it.
static func _bodies_of(node: Node) -> Array[RID]:
	var bodies: Array[RID] = []
	if node is CollisionObject2D or node is CollisionObject3D:
		bodies.append(node.get_rid())
		for part in node.get_children():
			if part is CollisionObject2D or part is CollisionObject3D:
				bodies.append(part.get_rid())
	return bodies


# What is in the way. Nobody hides behind others.
static func first_between(viewer: Node, from: Variant, to: Variant, mask: int, left_out: Array[RID]) -> Dictionary:
	var view := viewer.get_viewport()
	var space
	var query
	if view and from is Vector3 and to is Vector3:
		query = PhysicsRayQueryParameters3D.create(from, to, mask, left_out)
		space = view.find_world_3d().direct_space_state
	elif view and from is Vector2 and to is Vector2:
		query = PhysicsRayQueryParameters2D.create(from, to, mask, left_out)
		space = view.find_world_2d().direct_space_state
	else:
		# Nothing of one world stands in the way in the other.
		return {}
	var hit: Dictionary = space.intersect_ray(query)
	while hit and (hit.collider is CharacterBody2D or hit.collider is CharacterBody3D):
		left_out.append(hit.rid)
		query.exclude = left_out
		hit = space.intersect_ray(query)
	return hit
