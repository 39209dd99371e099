# What machines know of the bodies that they move, and what becomes of those bodies' jumps, pushes and turns.
#
# The module moves the bodies and asks here for those with a wish of their own: a push, a jump that may be cut short, a
# ceiling's corner to slip round. The wishes are noted on the bodies.
extends RefCounted

const Inputs := preload("tallowmere_input.gd")
const Senses := preload("senses.gd")

# Tables by the bodies' instance ids. The module writes here at every step.
# The physics frame of its last step.
static var _driven := {}
# Which way a body went last, as the player sees it.
static var _heading := {}
# The physics frame in which it last stood on the floor.
static var _grounded := {}


# Whether a machine moves the body, or has done so before.
static func is_moved(body: Node) -> bool:
	return _driven.has(body.get_instance_id())


# Zero for one that has gone nowhere.
static func heading_noted_of(node: Node) -> Vector2:
	return _heading.get(node.get_instance_id(), Vector2.ZERO)


# ---- Pushes ----

# A push dies away within this time, however many steps that takes.
const PUSH_SECONDS := 0.5


class Push:
	# A copy of a body has its notes, too, but not its push.
	var body_id: int
	var speed: Variant
	# Tells the time, which stands still with the body.
	var time: Tween

	func left() -> Variant:
		return left_in(0.0)

	# So many seconds from now.
	func left_in(seconds: float) -> Variant:
		return speed * maxf(1.0 - (time.get_total_elapsed_time() + seconds) / PUSH_SECONDS, 0.0)


# Pushes a body with a speed on top of its own. In frames in which no machine moves it, the push does.
static func add_push(body: Node, speed: Variant) -> void:
	var push := _push_on(body)
	if push:
		push.speed = push.left() + speed
		push.time.stop()
		push.time.play()
		return
	push = Push.new()
	push.body_id = body.get_instance_id()
	push.speed = speed
	push.time = body.create_tween().set_process_mode(Tween.TWEEN_PROCESS_PHYSICS)
	push.time.tween_method(_push_along.bind(body), 0.0, 1.0, PUSH_SECONDS)
	body.set_meta(&"tallowmere_push", push)


static func end_push(body: Node) -> void:
	var push := _push_on(body)
	if push:
		push.time.kill()


# At the end of each frame.
static func _push_along(_share: float, body: Node) -> void:
	var push := _push_on(body)
	if push and _driven.get(body.get_instance_id(), -1) != Engine.get_physics_frames():
		var frame := body.get_physics_process_delta_time()
		body.move_and_collide(push.left_in(-frame / 2.0) * frame)
		# Who is knocked back looks where he looked before.
		SCMachineBase.native_helper(&"put_back_heading", [body, heading_noted_of(body)])


# The push for this one step. Of the frames that it may stand for, only this one isn't pushed yet.
static func settle_push(body: Node, falls: bool, frames := 1.0) -> Variant:
	var push := _push_on(body)
	if not push:
		body.remove_meta(&"tallowmere_push")
		return Vector2.ZERO if body is Node2D else Vector3.ZERO
	if falls:
		# What is thrown up comes down by its weight.
		body.velocity += push.left().project(body.up_direction)
		push.speed -= push.speed.project(body.up_direction)
	return push.left_in(body.get_physics_process_delta_time() / 2.0) / frames


static func _push_on(body: Node) -> Push:
	var push: Push = body.get_meta(&"tallowmere_push") if body.has_meta(&"tallowmere_push") else null
	return push if push and push.body_id == body.get_instance_id() and push.time.is_valid() else null


# ---- Jumps ----

# What is left of a jump's first speed once its input is let go: a quarter of the height.
const HOP := 0.5


# A jump lasts as long as its body rises: on its first step the body still stands on the floor.
static func cut_jump_short(body: Node) -> void:
	var rise: float = body.velocity.dot(body.up_direction)
	if rise <= 0.0:
		body.remove_meta(&"tallowmere_cut_short")
		body.remove_meta(&"tallowmere_cut_from")
		return
	var highest: float = body.get_meta(&"tallowmere_cut_from", 0.0) * HOP
	if rise > highest and not Inputs.is_held(body.get_meta(&"tallowmere_cut_short")):
		body.velocity -= body.up_direction * (rise - highest)


# Moves a rising body aside, by whole pixels, when that takes it past the corner of a ceiling.
static func slip_round_corner(body: CharacterBody2D, delta: float) -> void:
	var rise := Vector2(0.0, body.velocity.y * delta)
	_slip(body, rise, Vector2.RIGHT, int(body.get_meta(&"tallowmere_corners", 0.0)))


static func slip_round_corner_3d(body: CharacterBody3D, delta: float) -> void:
	const TRIES := 10
	var rise := Vector3(0.0, body.velocity.y * delta, 0.0)
	_slip(body, rise, Vector3.RIGHT * body.get_meta(&"tallowmere_corners", 0.0) / TRIES, TRIES)


static func _slip(body: Node, rise: Variant, aside: Variant, tries: int) -> void:
	var here = body.global_transform
	if not body.test_move(here, rise):
		return
	# The way that it goes comes first.
	if body.velocity.x < 0.0:
		aside = -aside
	for times in range(1, tries + 1):
		for way in [aside * times, aside * -times]:
			if not body.test_move(here, way) and not body.test_move(here.translated(way), rise):
				body.global_position += way
				return


# ---- Facing ----

# The direction in which a body looks; null for what has no place.
static func facing(body: Node) -> Variant:
	return SCMachineBase.native_helper(&"looks_along", [body])


# Turns a body by this share of the way to the direction.
static func face_along(body: Node, direction: Variant, share: float) -> void:
	SCMachineBase.native_helper(&"turn_toward", [body, direction, share])


# ---- Perception ----

# The node through which a body sees and hears, or null.
static func senses_of(body: Node) -> Node:
	for part in body.get_children() if body else []:
		if part is Senses:
			return part
	return null


# Whom the body deals with: the node that the machine's variable holds, or without one what its senses found.
static func dealing_with(machine: Node, body: Node, variable: StringName) -> Node:
	var senses := senses_of(body)
	var found = machine.get_value(variable) if variable else senses.get(&"target") if senses else null
	return found if is_instance_valid(found) and found is Node else null


# ---- Ways over the navigation mesh ----

# For each class of regions: the map that had none when it was last asked for, as it was then, and whether the level will
# bring it some.
static var _awaited := {}


# Whether a map has a navigation mesh. Takes a map that isn't there, too.
static func has_mesh_2d(map: RID) -> bool:
	return map.is_valid() and (not NavigationServer2D.map_get_regions(map).is_empty()
			or _awaits_mesh(map, NavigationServer2D.map_get_iteration_id(map), "NavigationRegion2D"))


static func has_mesh_3d(map: RID) -> bool:
	return map.is_valid() and (not NavigationServer3D.map_get_regions(map).is_empty()
			or _awaits_mesh(map, NavigationServer3D.map_get_iteration_id(map), "NavigationRegion3D"))


# A level's regions reach their map a physics frame after the level began, but who sets out with it must know of them.
static func _awaits_mesh(map: RID, iteration: int, region_class: String) -> bool:
	var tree := Engine.get_main_loop() as SceneTree
	var asked := [map, iteration, tree.root.get_children(), tree.get_node_count()]
	var answer: Array = _awaited.get(region_class, [[], false])
	if answer[0] != asked:
		var regions := tree.root.find_children("*", region_class, true, false)
		answer = [asked, regions.any(func(region: Node) -> bool: return region.get_navigation_map() == map)]
		_awaited[region_class] = answer
	return answer[1]


# The place on the mesh that is nearest to another.
static func closest_on_map_2d(map: RID, place: Vector2) -> Vector2:
	return NavigationServer2D.map_get_closest_point(map, place)


static func closest_on_map_3d(map: RID, place: Vector3) -> Vector3:
	return NavigationServer3D.map_get_closest_point(map, place)


# Whether a way over the mesh leads that near to a place.
static func can_walk_2d(map: RID, from: Vector2, to: Vector2, arrive_within: float) -> bool:
	var way := NavigationServer2D.map_get_path(map, from, to, true)
	return not way.is_empty() and way[-1].distance_to(to) <= maxf(arrive_within, 0.01)


static func can_walk_3d(map: RID, from: Vector3, to: Vector3, arrive_within: float) -> bool:
	var way := NavigationServer3D.map_get_path(map, from, to, true)
	return not way.is_empty() and way[-1].distance_to(to) <= maxf(arrive_within, 0.01)
