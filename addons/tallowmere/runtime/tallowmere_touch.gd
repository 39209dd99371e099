# Keeps the fingers on the touch screen, from a node that listens below the root window.
#
# The left mouse button is a finger, too, so that a game can be tried on a computer. The engine also presses the mouse for
# each finger, and can touch the screen for the mouse; those events are passed over, or each tap would be two.
extends Node

# A frame begins, and a finger has come down since the last one. Sticks take theirs before anybody acts on the press.
signal came_down

const Root := preload("tallowmere_root.gd")
const Presses := preload("tallowmere_presses.gd")
const Mouse := preload("tallowmere_mouse.gd")
const Inputs := preload("tallowmere_input.gd")

const MOUSE_FINGER := -1
const ALL_LAYERS := 0xFFFFFFFF

static var _known: Node

var _window: Window
# finger -> where, start, since, travel, the press, the actions that it pressed, and the ids of nodes -> whether it began on
# them, as far as somebody has asked. Whoever writes more into it finds that again until the finger lifts.
var _down := {}
var _last_since := 0.0
# The records of those that came down since the last frame.
var _come_down: Array[Dictionary] = []
# When the engine let go of the mouse for the finger that it will tell of next; 0 for none.
var _mouse_let_go_at := 0

# Idle frames and physics frames each get every lift once.
var _lifted_this_frame := []
var _lifted_this_physics := []
var _lifted_since_frame := []
var _lifted_since_physics := []


# ---- Questions ----

# The first question begins to listen, too.
static func listen(tree: SceneTree) -> Node:
	return _watcher(tree)


static func fingers(tree: SceneTree) -> Dictionary:
	var down: Dictionary = _watcher(tree)._down
	if not Presses.is_any_kept():
		return down
	var heard := {}
	for finger in down:
		if not _is_kept(down[finger]):
			heard[finger] = down[finger]
	return heard


static func is_listening() -> bool:
	return is_instance_valid(_known)


# Whether it is this finger that turns the view: the first that does nothing else.
static func looks_around(finger: int) -> bool:
	return is_listening() and _known._finger_that_looks() == finger


# Whether it drags something of the interface, such as a slider.
static func drags_control(finger: int) -> bool:
	return _known._down.get(finger, {}).has("drags_control")


static func lifted(tree: SceneTree) -> Array:
	var watcher := _watcher(tree)
	return watcher._lifted_this_physics if Engine.is_in_physics_frame() else watcher._lifted_this_frame


# The place in the node's game world that shows there in the window; null for none.
static func world_place(node: Node, place: Vector2) -> Variant:
	if not node or not node.is_inside_tree():
		return null
	var view := node.get_viewport()
	if Mouse.is_2d_game(node):
		return Mouse.in_2d(view, place)
	var height: float = node.global_position.y if node is Node3D else 0.0
	return Mouse.in_3d(view.get_camera_3d(), height, ALL_LAYERS, place)


# ---- Listening ----

static func _watcher(tree: SceneTree) -> Node:
	if not Root.has(tree, _known):
		# It notes the press of a finger before this node hears of that.
		Presses.watcher()
		_known = Root.add(tree, new(), "TallowMereTouch")
		# It listens from now on, and doesn't miss what a scene keeps from others.
		_known._window = tree.root
		tree.root.window_input.connect(_known._hear)
		tree.process_frame.connect(_known._begin_frame)
		tree.physics_frame.connect(_known._begin_physics)
	return _known


func _begin_frame() -> void:
	_hand_out_fingers()
	for record in _down.values():
		if record.has("left_pushed") and not _is_in_game(record.left_pushed[0]):
			_put_stick_at_rest(record)
	_lifted_this_frame = _lifted_since_frame
	_lifted_since_frame = []


func _begin_physics() -> void:
	_hand_out_fingers()
	_lifted_this_physics = _lifted_since_physics
	_lifted_since_physics = []


func _hand_out_fingers() -> void:
	if _come_down:
		came_down.emit()
		for record in _come_down:
			if _steers_with_mouse(record):
				Inputs.take_back(record.pressed)
		_come_down.clear()


# Such a finger makes no gestures.
static func _steers_or_zooms(record: Dictionary) -> bool:
	return record.has("only_steers") or record.has("has_pinched")


# Whether the finger only steers a stick, and the engine has pressed the mouse for it.
static func _steers_with_mouse(record: Dictionary) -> bool:
	return record.has("only_steers") and record.press != null and record.press.event.device == Presses.EMULATED


func _hear(event: InputEvent) -> void:
	if event.device == Presses.EMULATED:
		# The whole game reacts to this before the touch itself comes, and may be in another state by then.
		if event is InputEventMouseButton and not event.pressed:
			_mouse_let_go_at = Time.get_ticks_usec()
		return
	if event is InputEventScreenTouch:
		_touch(event.index, event)
	elif event is InputEventScreenDrag:
		_move(event.index, event)
	elif event is InputEventMouseButton and event.button_index == MOUSE_BUTTON_LEFT:
		_touch(MOUSE_FINGER, event)
	elif event is InputEventMouseMotion and _down.has(MOUSE_FINGER):
		_move(MOUSE_FINGER, event)


func _touch(finger: int, event: InputEvent) -> void:
	if event.is_pressed():
		_put_down(finger, _place_of(event))
		var record: Dictionary = _down[finger]
		record.press = Presses.last()
		record.pressed = Inputs.pressed_by(record.press.event)
		if record.press.event.device == Presses.EMULATED and Mouse.is_control_dragged():
			record.drags_control = true
		_come_down.append(record)
	elif _down.has(finger):
		_move(finger, event)
		var record: Dictionary = _down[finger]
		_down.erase(finger)
		_put_stick_at_rest(record)
		if _steers_with_mouse(record):
			Inputs.pass_over(record.pressed)
		# The system has taken it away, such as for a call. The player meant nothing by that.
		if not event.is_canceled() and not _is_kept(record):
			_lift(finger, record)
	_mouse_let_go_at = 0


# The state of a stick ended while the finger was down, and no other stick took that over.
static func _put_stick_at_rest(record: Dictionary) -> void:
	if record.has("left_pushed"):
		SCMachineBase.native_helper(&"stick_at_rest", record.left_pushed)
		record.erase("left_pushed")


static func _is_in_game(machine: Variant) -> bool:
	return is_instance_valid(machine) and machine.is_inside_tree()


# Whether somebody else keeps what the finger does, such as a talk that goes on with it.
static func _is_kept(record: Dictionary) -> bool:
	return record.press != null and record.press.is_kept


func _put_down(finger: int, place: Vector2) -> void:
	# The moment also tells presses apart, those of two fingers that land together, too.
	_last_since = maxf(Time.get_ticks_msec() / 1000.0, _last_since + 0.000001)
	_down[finger] = {"where": place, "start": place, "since": _last_since, "travel": 0.0, "press": null, "pressed": [],
			"began_on": {}}


func _move(finger: int, event: InputEvent) -> void:
	var place := _place_of(event)
	if not _down.has(finger):
		# It was there before anybody listened.
		_put_down(finger, place)
	var record: Dictionary = _down[finger]
	record.where = place
	# At its farthest: a resting finger trembles, and that doesn't add up.
	record.travel = maxf(record.travel, place.distance_to(record.start))


# -1 for none. One on a button can slide off it and turn the view, unless another finger is there for that.
func _finger_that_looks() -> int:
	var on_button := -1
	for finger: int in _down:
		var record: Dictionary = _down[finger]
		if finger == MOUSE_FINGER or record.has("only_steers") or (record.has("has_pinched") and _are_two_pinching()):
			continue
		if record.press == null or (record.press.button == 0 and not record.has("drags_control")):
			return finger
		if on_button < 0:
			on_button = finger
	return on_button


func _are_two_pinching() -> bool:
	return _down.values().filter(func(record: Dictionary) -> bool: return record.has("has_pinched")).size() > 1


func _lift(finger: int, record: Dictionary) -> void:
	if _steers_or_zooms(record):
		return
	var lift := {
		"finger": finger,
		"at": _mouse_let_go_at if _mouse_let_go_at > 0 else Time.get_ticks_usec(),
		"start": record.start,
		"end": record.where,
		"since": record.since,
		"seconds": Time.get_ticks_msec() / 1000.0 - record.since,
		"travel": record.travel,
		"press": record.press,
		"began_on": record.began_on,
	}
	_lifted_since_frame.append(lift)
	_lifted_since_physics.append(lift)


# In the pixels of the root's view, however large the window is.
func _place_of(event: InputEvent) -> Vector2:
	return _window.get_final_transform().affine_inverse() * event.position
