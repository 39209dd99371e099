# Decides what a press is, and notes each one as it comes, before anybody can react to it.
#
# Whoever asks later is answered from that note: a press can close the very button that it was meant for. It is new in the
# first idle frame and in the first physics frame that can see it, and in no others. Somebody can keep a press; then nobody
# else hears of it, nor of its end.
extends Node

# A key, a button or a stick goes down. The scenes hear of it after this.
signal came(event: InputEvent)

const Root := preload("tallowmere_root.gd")
const Names := preload("tallowmere_input_names.gd")

# The device of events that the engine makes of others: mouse presses of touches, and touches of mouse presses.
const EMULATED := -1

static var _known: Node

var _window: Window
var _last: Press
# Those that are still new to somebody, in the order in which they came.
var _new: Array[Press] = []
# The last press of the mouse button that the engine has made for a finger.
var _of_finger: Press
# The frames that can see the last release.
var _let_go_in := Vector2i(-1, -1)
# Whether the event under way is a press.
var _is_coming := false
# Device and axis -> side, for the sticks and triggers that are beyond half way.
var _tilted := {}
var _kept: Array[Press] = []
# The touch buttons of the scenes that can take the touch under way, the press that it is, and the id of the one that did.
var _touch_buttons: Array[TouchScreenButton] = []
var _touching: Press
var _touch_taken_by := 0


class Press:
	var event: InputEvent
	# The first idle frame and the first physics frame that can see it.
	var seen_in: Vector2i
	# Of a touch screen; -1 for none.
	var finger := -1
	# The id of the button of the interface that takes it; 0 for none.
	var button := 0
	var is_kept := false
	# As seen_in, for the frames that can still see its end.
	var over_in: Vector2i


# ---- Frames ----

# The first idle frame and the first physics frame that can see what happens now.
static func frames_to_see() -> Vector2i:
	return Vector2i(Engine.get_process_frames(), Engine.get_physics_frames() + 1)


# Whether it is one of these frames now.
static func is_in(frames: Vector2i) -> bool:
	if Engine.is_in_physics_frame():
		return frames.y == Engine.get_physics_frames()
	return frames.x == Engine.get_process_frames()


# Whether both have passed. To be asked in idle frames.
static func have_passed(frames: Vector2i) -> bool:
	return Engine.get_process_frames() > frames.x and Engine.get_physics_frames() >= frames.y


# ---- Questions ----

# The node that listens. The first question begins that.
static func watcher() -> Node:
	var tree := Engine.get_main_loop() as SceneTree
	if not Root.has(tree, _known):
		_known = Root.add(tree, new(), "TallowMerePresses")
		_known._window = tree.root
		tree.root.window_input.connect(_known._hear)
	return _known


# The last press; null before the first.
static func last() -> Press:
	return watcher()._last


# The last press while it is new, and nobody keeps it; else null.
static func new_press() -> Press:
	var press := last()
	return press if press and is_in(press.seen_in) and not press.is_kept else null


# Whether the last press of an input action came before the first one of another, as far as they are new.
static func came_before(action: StringName, other: StringName) -> bool:
	var presses: Array[Press] = watcher()._new
	var last := presses.rfind_custom(func(press: Press) -> bool: return press.event.is_action_pressed(action))
	return last >= 0 and last < presses.find_custom(
			func(press: Press) -> bool: return press.event.is_action_pressed(other))


# The press of the mouse button that the engine has just made for a finger, if any.
static func new_press_of_finger() -> Press:
	var press: Press = watcher()._of_finger
	return press if press and is_in(press.seen_in) else null


# Whether a key, button or finger has just been let go, and no other is held.
static func is_all_let_go() -> bool:
	return is_in(watcher()._let_go_in) and not Input.is_anything_pressed()


# ---- Keeping ----

# Nobody else hears of the press that an event brings. To be called from _input.
static func keep(event: InputEvent) -> void:
	var node := watcher()
	if not node._last or not _is_of(node._last, event):
		# One that a script has made up.
		node._note(event)
	node._last.is_kept = true
	node._kept.append(node._last)
	node._window.set_input_as_handled()


static func is_any_kept() -> bool:
	return not watcher()._kept.is_empty()


# The presses that somebody keeps, until nobody can hear of their end any more. To be asked in every frame.
static func kept() -> Array[Press]:
	var presses: Array[Press] = watcher()._kept
	for press in presses.duplicate():
		if Names.is_down(press.event):
			press.over_in = frames_to_see() + Vector2i.ONE
		elif have_passed(press.over_in):
			presses.erase(press)
	return presses


# Whether an event tells more of this press: that it is repeated, moved or let go.
static func _is_of(press: Press, event: InputEvent) -> bool:
	if event is InputEventScreenTouch or event is InputEventScreenDrag:
		return event.index == press.finger
	return event.device == press.event.device and press.event.is_match(event, event is InputEventJoypadMotion)


# ---- Listening ----

# Comes before everything else.
func _hear(event: InputEvent) -> void:
	_is_coming = _is_press(event)
	if _is_coming:
		for press in _kept.duplicate():
			if _is_of(press, event):
				_kept.erase(press)
		_note(event)
	elif _is_release(event):
		_let_go_in = frames_to_see()
	if event is InputEventScreenTouch or event is InputEventScreenDrag:
		_ask_touch_buttons(event)
	var in_front := _window_that_takes(event) if _is_coming else null
	if in_front and _goes_back(event):
		# That script needs this one.
		load("res://addons/tallowmere/runtime/tallowmere_window_in_front.gd").keep_what_shuts(in_front, event)
	if in_front or not is_inside_tree():
		# The scenes don't hear what goes to that window, or the root is still busy and they don't hear of anything yet.
		_input(event)


# The engine itself knows no button of a gamepad for that.
static func _goes_back(event: InputEvent) -> bool:
	return event.is_action(&"ui_cancel") or (event is InputEventJoypadButton and event.button_index == JOY_BUTTON_B)


# A list that drops down and a dialogue are windows in the game's own, and take the keys and the gamepad while they are open.
func _window_that_takes(event: InputEvent) -> Window:
	if event is InputEventKey or Names.is_of_gamepad(event):
		for window in _window.get_embedded_subwindows():
			if window.has_focus():
				return window
	return null


func _note(event: InputEvent) -> void:
	_last = Press.new()
	_last.event = event
	_last.seen_in = frames_to_see()
	_last.over_in = _last.seen_in
	_new = _new.filter(func(press: Press) -> bool: return not have_passed(press.seen_in))
	_new.append(_last)
	SCMachineBase.native_helper(&"note_typing", [_window.get_tree(), event.is_action(&"ui_cancel")])
	if event is InputEventScreenTouch:
		_last.finger = event.index
	elif event is InputEventMouseButton:
		_of_finger = _last if event.device == EMULATED else _of_finger
		# A list that drops down is a window, and its clicks never reach the scenes.
		_note_click(false)


func _note_click(reaches_scenes: bool) -> void:
	_last.button = SCMachineBase.native_helper(&"note_click", [_window, reaches_scenes, _last.seen_in])
	if _last.button == 0 and _last.event.device != EMULATED:
		# The engine touches the screen for the mouse before it tells of the click.
		_note_taken(_last)


# They are no part of the interface, and hear of a touch after this script. So they are asked to tell.
func _ask_touch_buttons(event: InputEvent) -> void:
	for button in _touch_buttons:
		if is_instance_valid(button):
			button.pressed.disconnect(_note_touch_button)
	_touch_buttons.clear()
	_touch_taken_by = 0
	if event is InputEventScreenTouch and event.pressed:
		_touching = null if event.device == EMULATED else _last
		for button: TouchScreenButton in _window.find_children("*", "TouchScreenButton", true, false):
			if not button.is_pressed():
				_touch_buttons.append(button)
				button.pressed.connect(_note_touch_button)


func _note_touch_button() -> void:
	for button in _touch_buttons:
		if is_instance_valid(button) and button.is_pressed():
			_touch_taken_by = button.get_instance_id()
	if _touching:
		_note_taken(_touching)


func _note_taken(press: Press) -> void:
	press.button = _touch_taken_by
	if press.button != 0 and press.event is InputEventMouseButton:
		SCMachineBase.native_helper(&"note_click_on_touch_button", [press.button])


# No repeats, and a stick or trigger only as it passes half way.
func _is_press(event: InputEvent) -> bool:
	if event is InputEventJoypadMotion:
		var axis := Vector2i(event.device, event.axis)
		var side := signf(event.axis_value) if absf(event.axis_value) >= Names.HALF_WAY else 0.0
		var is_new: bool = side != 0.0 and side != _tilted.get(axis, 0.0)
		_tilted[axis] = side
		return is_new
	if event is InputEventScreenTouch:
		return event.pressed and event.device != EMULATED and not _has_pressed_mouse(event)
	return _is_button(event) and event.is_pressed() and not event.is_echo()


# For a finger the engine presses the mouse first, and lets the whole game react before it tells of the touch.
func _has_pressed_mouse(touch: InputEventScreenTouch) -> bool:
	if not _last or _last.event.device != EMULATED or _last.finger >= 0:
		return false
	_last.finger = touch.index
	return true


# Every movement of the mouse counts as released, too.
static func _is_release(event: InputEvent) -> bool:
	return (_is_button(event) or event is InputEventScreenTouch) and event.is_released()


static func _is_button(event: InputEvent) -> bool:
	return event is InputEventKey or event is InputEventMouseButton or event is InputEventJoypadButton


func _input(event: InputEvent) -> void:
	# Each move of the mouse comes by here, too.
	if not _kept.is_empty() and _kept.any(func(press: Press) -> bool: return _is_of(press, event)):
		_window.set_input_as_handled()
	elif _is_coming:
		_is_coming = false
		if event is InputEventMouseButton:
			_note_click(true)
		came.emit(event)
