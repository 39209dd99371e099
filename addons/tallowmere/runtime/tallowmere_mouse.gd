# Where the mouse points, what lies under it, and how far it and its wheel have come since the last frame.
#
# A node below the root window counts. Idle frames and physics frames each get every bit of the movement once, however
# many there are of either. While a game holds the mouse for looking around, Esc sets it free and a click takes it back.
extends Node

const Root := preload("tallowmere_root.gd")
const Presses := preload("tallowmere_presses.gd")

const ALL_LAYERS := 0xFFFFFFFF
const WHEEL := [MOUSE_BUTTON_WHEEL_UP, MOUSE_BUTTON_WHEEL_DOWN, MOUSE_BUTTON_WHEEL_LEFT, MOUSE_BUTTON_WHEEL_RIGHT]

static var _known: Node
# The player freed the mouse, and the game hasn't taken it back yet.
static var _freed_by_escape := false
# How many hold the mouse for looking around.
static var _lookers := 0

var _moved_this_frame := Vector2.ZERO
var _moved_this_physics := Vector2.ZERO
var _looked_this_frame := Vector2.ZERO
var _looked_this_physics := Vector2.ZERO
var _wheel_this_frame := 0.0
var _wheel_this_physics := 0.0

# What came since the last frame of either kind.
var _moved_since_frame := Vector2.ZERO
var _moved_since_physics := Vector2.ZERO
var _looked_since_frame := Vector2.ZERO
var _looked_since_physics := Vector2.ZERO
var _wheel_since_frame := 0.0
var _wheel_since_physics := 0.0

# Whether the button that went down last drags something of the interface, such as a slider, for as long as it is held.
var _drags_control := false

# The engine tells of each gesture twice.
var _last_gesture: InputEventGesture

# It knows this script from the beginning, so this one asks for it only when there is a finger.
static var _touch: Script


# ---- Movement and wheel ----

# In screen pixels, also while the mouse is hidden and held.
static func moved(tree: SceneTree) -> Vector2:
	var watcher := _watcher(tree)
	return watcher._moved_this_physics if Engine.is_in_physics_frame() else watcher._moved_this_frame


# How far of that the player looks around.
static func looked(tree: SceneTree) -> Vector2:
	var watcher := _watcher(tree)
	return watcher._looked_this_physics if Engine.is_in_physics_frame() else watcher._looked_this_frame


# In clicks, up or away from the player positive.
static func wheel(tree: SceneTree) -> float:
	var watcher := _watcher(tree)
	return watcher._wheel_this_physics if Engine.is_in_physics_frame() else watcher._wheel_this_frame


static func _watcher(tree: SceneTree) -> Node:
	if not Root.has(tree, _known):
		_known = Root.add(tree, new(), "TallowMereMouse")
		# It counts from now on, and doesn't miss what a scene keeps from others.
		tree.root.window_input.connect(_known._hear)
		tree.process_frame.connect(_known._begin_frame)
		tree.physics_frame.connect(_known._begin_physics)
	return _known


func _begin_frame() -> void:
	_moved_this_frame = _moved_since_frame
	_looked_this_frame = _looked_since_frame
	_wheel_this_frame = _wheel_since_frame
	_moved_since_frame = Vector2.ZERO
	_looked_since_frame = Vector2.ZERO
	_wheel_since_frame = 0.0


func _begin_physics() -> void:
	_moved_this_physics = _moved_since_physics
	_looked_this_physics = _looked_since_physics
	_wheel_this_physics = _wheel_since_physics
	_moved_since_physics = Vector2.ZERO
	_looked_since_physics = Vector2.ZERO
	_wheel_since_physics = 0.0


func _hear(event: InputEvent) -> void:
	if _freed_by_escape and Input.mouse_mode == Input.MOUSE_MODE_CAPTURED:
		_freed_by_escape = false
	if event is InputEventMouseMotion or event is InputEventScreenDrag:
		if _looks_around(event):
			_moved_since_frame += event.relative
			_moved_since_physics += event.relative
			if not _is_drag(event):
				_looked_since_frame += event.relative
				_looked_since_physics += event.relative
	elif event is InputEventKey:
		_let_go_on_escape(event)
	elif event is InputEventGesture:
		if event == _last_gesture:
			return
		_last_gesture = event
		_turn_wheel(event)
	elif event is InputEventMouseButton:
		if event.pressed and not event.button_index in WHEEL:
			_drags_control = _is_in_inner_window(event)
		if not is_inside_tree():
			# The root is still busy, and the scenes' events don't come by here yet.
			_input(event)


# The engine moves the mouse for the first finger alone, also while that steers a stick and another one is to look around. So
# once somebody keeps the fingers, they count by themselves, and that mouse doesn't.
static func _looks_around(event: InputEvent) -> bool:
	var is_finger := event is InputEventScreenDrag
	if event.device != Presses.EMULATED:
		return not is_finger or _touch_script().looks_around(event.index)
	return not is_finger and not _touch_script().is_listening()


# Whether a movement drags something of the interface. Beside the finger that does, another one can look around.
func _is_drag(event: InputEvent) -> bool:
	if event is InputEventScreenDrag:
		return _touch_script().drags_control(event.index)
	return _points(event) and is_control_dragged()


static func is_control_dragged() -> bool:
	return is_instance_valid(_known) and _known._drags_control and Input.get_mouse_button_mask() != 0


static func _touch_script() -> Script:
	if not _touch:
		_touch = load("res://addons/tallowmere/runtime/tallowmere_touch.gd")
	return _touch


# What scrolls under the pointer gets the wheel. A list that is at its end lets it through to the game, so it is asked here.
func _input(event: InputEvent) -> void:
	if not event is InputEventMouseButton:
		return
	var window := get_tree().root if is_inside_tree() else null
	if event.button_index in WHEEL:
		if not SCMachineBase.native_helper(&"takes_wheel", [window]):
			_turn_wheel(event)
	elif event.pressed:
		_drags_control = _points(event) and SCMachineBase.native_helper(&"takes_drag", [window])


# A mouse that is held for looking around points at nothing. A finger does.
static func _points(event: InputEventMouse) -> bool:
	return event.device == Presses.EMULATED or Input.mouse_mode != Input.MOUSE_MODE_CAPTURED


# The scenes don't hear of what happens in a list that drops down or in a dialogue.
func _is_in_inner_window(event: InputEventMouseButton) -> bool:
	var root := (Engine.get_main_loop() as SceneTree).root
	var place := root.get_final_transform().affine_inverse() * event.position
	return root.get_embedded_subwindows().any(
			func(window: Window) -> bool: return Rect2(window.position, window.size).has_point(place))


func _turn_wheel(event: InputEvent) -> void:
	var clicks := _wheel_clicks(event)
	_wheel_since_frame += clicks
	_wheel_since_physics += clicks


static func _wheel_clicks(event: InputEvent) -> float:
	if event is InputEventPanGesture:
		return -event.delta.y
	if event is InputEventMouseButton and event.pressed:
		match event.button_index:
			MOUSE_BUTTON_WHEEL_UP:
				return event.factor
			MOUSE_BUTTON_WHEEL_DOWN:
				return -event.factor
	return 0.0


# ---- Holding the mouse ----

# To be told right after a game has captured the mouse for looking around, and when it lets go of it.
static func hold_for_looking(tree: SceneTree, on: bool) -> void:
	_watcher(tree)
	_lookers = maxi(_lookers + (1 if on else -1), 0)
	if on or _lookers == 0:
		_freed_by_escape = false


# In a pause, the key is for whoever has paused the game: it puts away a letter. It may be held for a while.
static func _let_go_on_escape(event: InputEventKey) -> void:
	var is_paused: bool = (Engine.get_main_loop() as SceneTree).paused
	if not event.pressed or event.echo or event.keycode != KEY_ESCAPE or _lookers == 0 or is_paused:
		return
	if Input.mouse_mode == Input.MOUSE_MODE_CAPTURED:
		Input.mouse_mode = Input.MOUSE_MODE_VISIBLE
		_freed_by_escape = true


# A click that no button of a menu wanted.
func _unhandled_input(event: InputEvent) -> void:
	var is_click: bool = event is InputEventMouseButton and event.pressed and not event.button_index in WHEEL
	if not _freed_by_escape or not is_click or get_tree().paused:
		return
	Input.mouse_mode = Input.MOUSE_MODE_CAPTURED
	_freed_by_escape = false


# ---- Where it points ----

# Whether the game around the node is a 2D one. What belongs to neither world, such as a label, follows the camera.
static func is_2d_game(node: Node) -> bool:
	var bearer := node
	while bearer and not bearer is Viewport:
		if bearer is Node2D or bearer is Node3D:
			return bearer is Node2D
		bearer = bearer.get_parent()
	var view := node.get_viewport() if node else null
	return not view or not view.get_camera_3d()


# In pixels from the view's top left.
static func on_screen(view: Viewport) -> Vector2:
	return view.get_mouse_position()


# Without a place in the window these mean the pointer.
static func in_2d(view: Viewport, place: Variant = null) -> Vector2:
	return view.canvas_transform.affine_inverse() * _spot(view, place)


# On what lies there on these layers, or on level ground at this height; null where neither is.
static func in_3d(camera: Camera3D, height: float, mask := 0, place: Variant = null) -> Variant:
	if not camera:
		return null
	var spot := _spot(camera.get_viewport(), place)
	var hit := _hit(camera, spot, mask, false)
	return hit.position if hit else on_ground(camera, height, place)


static func on_ground(camera: Camera3D, height: float, place: Variant = null) -> Variant:
	if not camera:
		return null
	var spot := _spot(camera.get_viewport(), place)
	var ground := Plane(Vector3.UP, height)
	return ground.intersects_ray(camera.project_ray_origin(spot), camera.project_ray_normal(spot))


# What somebody turns to: level ground at his height, and above the horizon the sky. Who tips up and down as well aims at
# whatever lies there but himself and his own shots. Null without a camera.
static func aimed_at(aiming: Node3D, tips: bool) -> Variant:
	var camera := aiming.get_viewport().get_camera_3d()
	if not camera:
		return null
	var spot := on_screen(camera.get_viewport())
	var hit := _hit_but_own(camera, spot, aiming) if tips else {}
	if hit:
		return hit.position
	# Seen from below, that level can lie behind him.
	var looks_down := camera.project_ray_normal(spot).y < 0.0
	var ground: Variant = on_ground(camera, aiming.global_position.y) if looks_down else null
	return camera.project_position(spot, camera.far) if ground == null else ground


static func _hit_but_own(camera: Camera3D, spot: Vector2, aiming: Node3D) -> Dictionary:
	var own: Array[RID] = []
	var hit := _hit(camera, spot, ALL_LAYERS, false)
	while hit and (_belong_together(hit.collider, aiming) or _is_shot_of(hit.collider, aiming)):
		own.append(hit.rid)
		hit = _hit(camera, spot, ALL_LAYERS, false, own)
	return hit


static func _belong_together(one: Node, other: Node) -> bool:
	return one == other or one.is_ancestor_of(other) or other.is_ancestor_of(one)


# What a level has made is no shot of those who stand in it, and what was built is none either.
static func _is_shot_of(body: Node, aiming: Node3D) -> bool:
	var maker: Node = null if body is StaticBody3D else SCMachineBase.native_helper(&"who_fired", [body])
	return maker and (maker is CollisionObject3D or not maker.is_ancestor_of(aiming)) and _belong_together(maker, aiming)


# Where it meets a body, with position and normal; empty where something else on its layers lies before that.
static func hit_on(body: Node3D) -> Dictionary:
	var view := body.get_viewport()
	var hit := _hit(view.get_camera_3d(), on_screen(view), body.collision_layer, false)
	return hit if hit.get("collider") == body else {}


# In pixels of the view, which can be larger than those of the window around it.
static func _spot(view: Viewport, place: Variant) -> Vector2:
	if place == null:
		return on_screen(view)
	if not view.get_parent() is SubViewportContainer:
		return place
	return view.get_screen_transform().affine_inverse() * (view.get_tree().root.get_screen_transform() * place)


# ---- What lies under it ----

# All that lies there in the body's 2D world, in no order.
static func all_2d(body: CanvasItem, mask: int) -> Array:
	if not body or not body.is_inside_tree():
		return []
	return _hits_2d(body, on_screen(body.get_viewport()), mask).map(func(hit: Dictionary) -> Node: return hit.collider)


# In 3D, it is the first thing that the camera sees there. Without a body it is the game's own camera.
static func under(body: Node, mask: int) -> Node:
	var in_tree := body and body.is_inside_tree()
	var view: Viewport = body.get_viewport() if in_tree else (Engine.get_main_loop() as SceneTree).root
	var camera := view.get_camera_3d()
	return _hit(camera, on_screen(view), mask, true).get("collider")


# Whether a place in the window, or the pointer, is over the node's shapes or over what is drawn of it.
static func is_over(node: Node, place: Variant = null) -> bool:
	if not node or not node.is_inside_tree():
		return false
	var spot := _spot(node.get_viewport(), place)
	if SCMachineBase.native_helper(&"is_beside_view", [node.get_viewport(), spot]):
		return false
	return _is_over_3d(node, spot) if node is Node3D else _is_over_2d(node, spot)


static func _is_over_2d(node: Node, spot: Vector2) -> bool:
	if not node is CanvasItem:
		return false
	for hit in _hits_2d(node, spot, ALL_LAYERS):
		if hit.collider.is_visible_in_tree() and _belongs_to(hit.collider, node):
			return true
	return _is_drawn_at(node, spot)


static func _is_over_3d(node: Node3D, spot: Vector2) -> bool:
	var camera := node.get_viewport().get_camera_3d()
	if not camera:
		return false
	# Areas that aren't its own can be looked through, as can all that is hidden. Other bodies can't.
	var passed: Array[RID] = []
	while true:
		var hit := _hit(camera, spot, ALL_LAYERS, true, passed)
		if not hit:
			break
		var is_shown: bool = hit.collider.is_visible_in_tree()
		if is_shown and _belongs_to(hit.collider, node):
			return true
		if is_shown and not hit.collider is Area3D:
			return false
		passed.append(hit.rid)
	return _is_shown_at(node, camera, spot)


# A body's own shapes count, and not the areas around it, such as what it hears. Anything else has those below it, but for
# areas that aren't to be picked, such as a tower's range.
static func _belongs_to(collider: Node, node: Node) -> bool:
	if collider == node:
		return true
	var is_body := node is CollisionObject2D or node is CollisionObject3D
	return not is_body and node.is_ancestor_of(collider) and not _is_passed_over(collider)


static func _is_passed_over(collider: Node) -> bool:
	return (collider is Area2D and not collider.input_pickable) or (
			collider is Area3D and not collider.input_ray_pickable)


static func _hits_2d(node: CanvasItem, spot: Vector2, mask: int) -> Array[Dictionary]:
	var query := PhysicsPointQueryParameters2D.new()
	query.position = node.get_canvas_transform().affine_inverse() * spot
	query.collision_mask = mask
	query.collide_with_areas = true
	var layer := node.get_canvas_layer_node()
	if layer:
		query.canvas_instance_id = layer.get_instance_id()
	# Null while the physics runs on a thread of its own, here and below.
	var space := node.get_world_2d().direct_space_state
	if not space:
		return []
	return space.intersect_point(query)


static func _hit(
		camera: Camera3D, spot: Vector2, mask: int, with_areas: bool, passed: Array[RID] = []) -> Dictionary:
	if not camera or mask == 0:
		return {}
	var from := camera.project_ray_origin(spot)
	var to := from + camera.project_ray_normal(spot) * camera.far
	var query := PhysicsRayQueryParameters3D.create(from, to, mask, passed)
	query.collide_with_areas = with_areas
	var space := camera.get_world_3d().direct_space_state
	return space.intersect_ray(query) if space else {}


# ---- What is drawn ----

static func _is_drawn_at(item: CanvasItem, spot: Vector2) -> bool:
	if not item.is_visible_in_tree():
		return false
	if _box_of(item).has_point(item.get_global_transform_with_canvas().affine_inverse() * spot):
		return true
	for part in item.get_children():
		if part is CanvasItem and _is_drawn_at(part, spot):
			return true
	return false


# In the item's own space.
static func _box_of(item: CanvasItem) -> Rect2:
	if item is Control:
		return Rect2(Vector2.ZERO, item.size)
	if item is Sprite2D:
		return item.get_rect()
	if item is AnimatedSprite2D and item.sprite_frames:
		var picture: Texture2D = item.sprite_frames.get_frame_texture(item.animation, item.frame)
		if picture:
			var size := picture.get_size()
			return Rect2(item.offset - (size / 2.0 if item.centered else Vector2.ZERO), size)
	return Rect2()


static func _is_shown_at(part: Node3D, camera: Camera3D, spot: Vector2) -> bool:
	if not part.is_visible_in_tree():
		return false
	if part is GeometryInstance3D:
		var to_part := part.global_transform.affine_inverse()
		var from := to_part * camera.project_ray_origin(spot)
		var way := to_part.basis * camera.project_ray_normal(spot)
		if part.get_aabb().intersects_ray(from, way) != null:
			return true
	for child in part.get_children():
		if child is Node3D and _is_shown_at(child, camera, spot):
			return true
	return false
