# The names under which designers and players know inputs, and the events that they stand for: one name for one event.
#
# "Key: Y" is the key that says Y. "Key at: Y" is the one in the place where an English keyboard has its Y, as projects
# store their controls; on a German keyboard it says Z.
extends RefCounted

const KEY := "Key: "
const KEY_PLACE := "Key at: "
const MOUSE := "Mouse: "
const PAD := "Pad: "

# The device of an action's inputs: whichever it is, those of a finger included.
const ANY_DEVICE := -1

# Some keys to pick from, which show how the others are written.
const KEYS := ["Escape", "Space", "Enter", "Shift", "E", "W", "A", "S", "D"]

# A stick or a trigger counts as pressed from half way.
const HALF_WAY := 0.5

const MOUSE_BUTTONS := {
	"Left Button": MOUSE_BUTTON_LEFT,
	"Right Button": MOUSE_BUTTON_RIGHT,
	"Middle Button": MOUSE_BUTTON_MIDDLE,
	"Wheel Up": MOUSE_BUTTON_WHEEL_UP,
	"Wheel Down": MOUSE_BUTTON_WHEEL_DOWN,
	"Back Button": MOUSE_BUTTON_XBUTTON1,
	"Forward Button": MOUSE_BUTTON_XBUTTON2,
}

const PAD_BUTTONS := {
	"Bottom Button (A / Cross)": JOY_BUTTON_A,
	"Right Button (B / Circle)": JOY_BUTTON_B,
	"Left Button (X / Square)": JOY_BUTTON_X,
	"Top Button (Y / Triangle)": JOY_BUTTON_Y,
	"Left Shoulder": JOY_BUTTON_LEFT_SHOULDER,
	"Right Shoulder": JOY_BUTTON_RIGHT_SHOULDER,
	"Left Stick Press": JOY_BUTTON_LEFT_STICK,
	"Right Stick Press": JOY_BUTTON_RIGHT_STICK,
	"D-Pad Up": JOY_BUTTON_DPAD_UP,
	"D-Pad Down": JOY_BUTTON_DPAD_DOWN,
	"D-Pad Left": JOY_BUTTON_DPAD_LEFT,
	"D-Pad Right": JOY_BUTTON_DPAD_RIGHT,
	"Start": JOY_BUTTON_START,
	"Select / Back": JOY_BUTTON_BACK,
}

# Axis and direction.
const PAD_TRIGGERS := {
	"Left Trigger": [JOY_AXIS_TRIGGER_LEFT, 1.0],
	"Right Trigger": [JOY_AXIS_TRIGGER_RIGHT, 1.0],
}
const PAD_STICKS := {
	"Left Stick Left": [JOY_AXIS_LEFT_X, -1.0],
	"Left Stick Right": [JOY_AXIS_LEFT_X, 1.0],
	"Left Stick Up": [JOY_AXIS_LEFT_Y, -1.0],
	"Left Stick Down": [JOY_AXIS_LEFT_Y, 1.0],
	"Right Stick Left": [JOY_AXIS_RIGHT_X, -1.0],
	"Right Stick Right": [JOY_AXIS_RIGHT_X, 1.0],
	"Right Stick Up": [JOY_AXIS_RIGHT_Y, -1.0],
	"Right Stick Down": [JOY_AXIS_RIGHT_Y, 1.0],
}


# ---- From names to events ----

# The names that are joined in this one.
static func parts_of(names: String) -> Array:
	return Array(names.split(" or "))


static func is_known(part: String) -> bool:
	return InputMap.has_action(part) or event_of(part) != null


# An input action stands for those that it has now. What means nothing has none.
static func events_of(part: String) -> Array:
	if InputMap.has_action(part):
		return InputMap.action_get_events(part)
	var event := event_of(part)
	return [event] if event else []


static func event_of(name: String) -> InputEvent:
	var event := _event_of(name)
	if event:
		event.device = ANY_DEVICE
	return event


static func _event_of(name: String) -> InputEvent:
	if name.begins_with(KEY) or name.begins_with(KEY_PLACE):
		var event := InputEventKey.new()
		var key := OS.find_keycode_from_string(name.get_slice(": ", 1))
		event.set("keycode" if name.begins_with(KEY) else "physical_keycode", key)
		return event if key != KEY_NONE else null
	if name.begins_with(MOUSE):
		return _button(InputEventMouseButton.new(), MOUSE_BUTTONS.get(name.trim_prefix(MOUSE)))
	if not name.begins_with(PAD):
		return null
	var input := name.trim_prefix(PAD)
	var push = PAD_TRIGGERS.get(input, PAD_STICKS.get(input))
	if push == null:
		return _button(InputEventJoypadButton.new(), PAD_BUTTONS.get(input))
	var event := InputEventJoypadMotion.new()
	event.axis = push[0]
	event.axis_value = push[1]
	return event


static func _button(event: InputEvent, button: Variant) -> InputEvent:
	if button == null:
		return null
	event.button_index = button
	return event


# What somebody may have meant who wrote a name that nothing has, such as "Tab" or, as players say it, "Pad: A".
static func name_meant_by(unknown: String) -> String:
	if event_of(KEY + unknown):
		return KEY + unknown
	for name in names_to_pick():
		if label_of(event_of(name)) == unknown.replace(":", ""):
			return name
	return KEY + "Escape"


# For the inspector.
static func names_to_pick() -> PackedStringArray:
	var names := PackedStringArray()
	for list in [[KEY, KEYS], [MOUSE, MOUSE_BUTTONS], [PAD, PAD_BUTTONS], [PAD, PAD_TRIGGERS], [PAD, PAD_STICKS]]:
		for input: String in list[1]:
			names.append(list[0] + input)
	return names


# ---- From events to names ----

# An empty text for one without a name, such as a gamepad's paddle.
static func name_of(event: InputEvent) -> String:
	if event is InputEventKey:
		if event.keycode != KEY_NONE:
			return KEY + OS.get_keycode_string(event.keycode)
		return KEY_PLACE + OS.get_keycode_string(event.physical_keycode) if event.physical_keycode != KEY_NONE else ""
	if event is InputEventMouseButton:
		return _named(MOUSE, MOUSE_BUTTONS, event.button_index)
	if event is InputEventJoypadButton:
		return _named(PAD, PAD_BUTTONS, event.button_index)
	if event is InputEventJoypadMotion:
		var push := [event.axis, signf(event.axis_value)]
		return _named(PAD, PAD_TRIGGERS, push) + _named(PAD, PAD_STICKS, push)
	return ""


static func _named(prefix: String, inputs: Dictionary, wanted: Variant) -> String:
	var name = inputs.find_key(wanted)
	return prefix + name if name != null else ""


# As a player knows it, such as "W", "Mouse Right Button" or "Pad A". A key says what it says on this keyboard.
static func label_of(event: InputEvent) -> String:
	if event is InputEventKey:
		var key: int = event.keycode if event.keycode != KEY_NONE else event.physical_keycode
		# Only a computer's own system knows the keyboard. Browsers, phones and servers complain when they are asked.
		if event.keycode == KEY_NONE and OS.has_feature("pc") and DisplayServer.get_name() != "headless":
			key = DisplayServer.keyboard_get_keycode_from_physical(key)
		return OS.get_keycode_string(key) if key != KEY_NONE else ""
	var name := name_of(event)
	# "Bottom Button (A / Cross)" is A to most.
	if "(" in name:
		return "Pad " + name.get_slice("(", 1).get_slice(" /", 0)
	return name.replace(":", "")


# ---- What an event is about ----

static func is_of_gamepad(event: InputEvent) -> bool:
	return event is InputEventJoypadButton or event is InputEventJoypadMotion


# Whether an action's input and what was pressed are in the same hands: on one gamepad, or both on the keyboard or mouse.
static func share_a_device(input: InputEvent, pressed: InputEvent) -> bool:
	if is_of_gamepad(input) != is_of_gamepad(pressed):
		return false
	return not is_of_gamepad(input) or input.device == ANY_DEVICE or input.device == pressed.device


static func is_of_stick(event: InputEvent) -> bool:
	return PAD_STICKS.has(name_of(event).trim_prefix(PAD))


# As the engine tells of it on a common keyboard, where a key has its place and says something.
static func as_pressed(event: InputEvent) -> InputEvent:
	if not event is InputEventKey:
		return event
	var pressed: InputEventKey = event.duplicate()
	if pressed.keycode == KEY_NONE:
		pressed.keycode = pressed.physical_keycode
	elif pressed.physical_keycode == KEY_NONE:
		pressed.physical_keycode = pressed.keycode
	return pressed


# Whether this input is held now.
static func is_down(event: InputEvent) -> bool:
	if event is InputEventKey:
		if event.keycode != KEY_NONE:
			return Input.is_key_pressed(event.keycode)
		return Input.is_physical_key_pressed(event.physical_keycode)
	if event is InputEventMouseButton:
		return Input.is_mouse_button_pressed(event.button_index)
	if event is InputEventAction:
		return Input.is_action_pressed(event.action)
	for pad in Input.get_connected_joypads():
		if event.device != ANY_DEVICE and event.device != pad:
			continue
		if event is InputEventJoypadButton:
			if Input.is_joy_button_pressed(pad, event.button_index):
				return true
		elif event is InputEventJoypadMotion and Input.get_joy_axis(pad, event.axis) * signf(event.axis_value) >= HALF_WAY:
			return true
	return false
