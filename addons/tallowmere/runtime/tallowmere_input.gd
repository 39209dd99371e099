# Answers for the inputs that game makers name: a key, a mouse button, a gamepad input, or any of them.
#
# A name says what is meant: "Key: W", "Mouse: Left Button", "Pad: Right Trigger", several of these joined by " or ",
# or "Any Key or Button". The first question about such a name makes an action for it in the Input Map; from then on
# the engine itself answers. Presses of a few inputs are remembered for a moment, so that a jump pressed just before
# landing still happens.
extends RefCounted

const KEY := "Key: "
const MOUSE := "Mouse: "
const PAD := "Pad: "
const ANY := &"Any Key or Button"
const ANY_ACTION := &"tallowmere any key or button"

# Whose keys are meant, where a control has one for each.
const EITHER := 0
const KEYBOARD_AND_MOUSE := 1
const GAMEPAD := 2

# Where the keys that players chose are kept: control -> the names of its inputs.
const CHOICES := "user://tallowmere_controls.json"

# A stick direction counts as pressed from half way; a trigger has no play.
const STICK_DEADZONE := 0.5
const TRIGGER_DEADZONE := 0.05

# The device of events that the engine makes of others: mouse presses of touches, and touches of mouse presses.
const EMULATED := -1
# The device of an action's inputs: whichever it is, those of a finger included.
const ANY_DEVICE := -1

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

# Shared with the module: the action made for each name; the actions that a stick drives; and the frame in which an
# action was made while its input was down already, which is no press.
static var _control_of := {}
static var _on_a_stick := {}
static var _held_since_made := {}

# The inputs of such actions.
static var _held_by_hand := {}

# Something other than null while the game must hear no input: while somebody keeps it, and until the last press that
# was kept is over.
static var _swallowed = null
static var _swallowers := 0
static var _last_kept: InputEvent
# The frame and the physics frame in which that press was last seen.
static var _last_kept_at := Vector2i.ZERO

# When each remembered input was last pressed, in seconds; -1 when that press was taken or there was none.
static var _pressed_at := {}

# The keys and buttons that are down. The action for all of them is pressed with the first and released with the last, so
# that the engine counts its presses as it does for every action, in both kinds of frames.
static var _things_held := {}

static var _knows_choices := false
static var _choices := {}

static var _pads_accept := false


# ---- From names to actions ----

# The input action for a name, made when there is none yet; empty when the name means nothing.
static func action_for(name: StringName) -> StringName:
	restore_choices()
	if name.is_empty() or name == ANY or InputMap.has_action(name):
		return &"" if name == ANY else name
	# The project's own actions can be loaded anew, which takes away those made here.
	if _control_of.has(name) and InputMap.has_action(_control_of[name]):
		return _control_of[name]
	var events := _events_of(name)
	if events.is_empty():
		return &""
	var action := StringName("tallowmere " + name)
	var on_a_stick := has_stick_push(name)
	InputMap.add_action(action, STICK_DEADZONE if on_a_stick else TRIGGER_DEADZONE)
	for event in events:
		InputMap.action_add_event(action, event)
	if on_a_stick:
		_on_a_stick[action] = true
	_control_of[name] = action
	# The engine learns of an input when it changes. One that is down already is held by hand until it is let go.
	if events.any(_is_down):
		Input.action_press(action)
		_held_since_made[action] = Engine.get_process_frames()
		_held_by_hand[action] = events
		_watch()
	return action


# Whether the name stands for a push of a stick, which has to come back to rest between two taps.
static func has_stick_push(name: StringName) -> bool:
	for part in name.split(" or "):
		if part.begins_with(PAD) and PAD_STICKS.has(part.trim_prefix(PAD)):
			return true
	return _on_a_stick.has(name)


static func _events_of(name: String) -> Array:
	var events := []
	for part in name.split(" or "):
		var event = _event_of(part)
		if event:
			events.append(event)
	return events


static func _event_of(name: String) -> InputEvent:
	if name.begins_with(KEY):
		var key := OS.find_keycode_from_string(name.trim_prefix(KEY))
		if key == KEY_NONE:
			return null
		var event := InputEventKey.new()
		event.device = ANY_DEVICE
		event.keycode = key
		return event
	if name.begins_with(MOUSE):
		if not MOUSE_BUTTONS.has(name.trim_prefix(MOUSE)):
			return null
		var event := InputEventMouseButton.new()
		event.device = ANY_DEVICE
		event.button_index = MOUSE_BUTTONS[name.trim_prefix(MOUSE)]
		return event
	if not name.begins_with(PAD):
		return null
	var input := name.trim_prefix(PAD)
	if PAD_BUTTONS.has(input):
		var event := InputEventJoypadButton.new()
		event.device = ANY_DEVICE
		event.button_index = PAD_BUTTONS[input]
		return event
	var axis = PAD_TRIGGERS.get(input, PAD_STICKS.get(input))
	if axis == null:
		return null
	var event := InputEventJoypadMotion.new()
	event.device = ANY_DEVICE
	event.axis = axis[0]
	event.axis_value = axis[1]
	return event


static func _is_down(event: InputEvent) -> bool:
	if event is InputEventKey:
		return Input.is_key_pressed(event.keycode)
	if event is InputEventMouseButton:
		return Input.is_mouse_button_pressed(event.button_index)
	for pad in Input.get_connected_joypads():
		if event is InputEventJoypadButton:
			if Input.is_joy_button_pressed(pad, event.button_index):
				return true
		elif Input.get_joy_axis(pad, event.axis) * event.axis_value >= STICK_DEADZONE:
			return true
	return false


# ---- Questions about names that are no input action ----

static func is_held(name: StringName) -> bool:
	if _swallowed != null:
		return false
	if name == ANY:
		_watch()
		return Input.is_anything_pressed()
	var action := action_for(name)
	return not action.is_empty() and Input.is_action_pressed(action)


static func strength(name: StringName) -> float:
	if _swallowed != null:
		return 0.0
	if name == ANY:
		return 1.0 if is_held(ANY) else 0.0
	var action := action_for(name)
	return 0.0 if action.is_empty() else Input.get_action_strength(action)


static func just_pressed(_tree: SceneTree, name: StringName) -> bool:
	if _swallowed != null:
		return false
	var action := _heard_action_for(name)
	if action.is_empty() or not Input.is_action_just_pressed(action):
		return false
	return not _held_since_made.has(action) or Engine.get_process_frames() > _held_since_made[action] + 1


static func just_released(_tree: SceneTree, name: StringName) -> bool:
	if _swallowed != null:
		return false
	var action := _heard_action_for(name)
	return not action.is_empty() and Input.is_action_just_released(action)


# The action that counts an input's presses.
static func _heard_action_for(name: StringName) -> StringName:
	if name != ANY:
		return action_for(name)
	_watch()
	return ANY_ACTION


# ---- Remembered presses ----

# Starts keeping the presses of an input.
static func remember_presses_of(name: StringName) -> void:
	if not _pressed_at.has(name):
		_pressed_at[name] = -1.0
	_watch()


# Whether a press within that many seconds is still there to be taken.
static func pressed_lately(name: StringName, seconds: float) -> bool:
	remember_presses_of(name)
	_look()
	return _pressed_at[name] >= 0.0 and _now() - _pressed_at[name] <= seconds


static func take_press(name: StringName) -> void:
	_pressed_at[name] = -1.0


# ---- Controls that players change ----

# Gives a control this input in place of its others of the same kind, or beside them, for this game and the next. It comes
# first, so that a label goes on showing what the player chose.
static func bind(control: StringName, event: InputEvent, keep_others := false) -> void:
	var action := action_for(control)
	var input := _input_of(event)
	if action.is_empty() or input.is_empty():
		return
	var inputs := [input]
	for old in InputMap.action_get_events(action):
		var name := _input_of(old)
		if not name.is_empty() and not inputs.has(name) and (keep_others or is_of_gamepad(old) != is_of_gamepad(event)):
			inputs.append(name)
	_give(action, inputs)
	_choices[control] = inputs
	_save_choices()


static func put_back_defaults() -> void:
	InputMap.load_from_project_settings()
	_choices.clear()
	_control_of.clear()
	_on_a_stick.clear()
	_held_since_made.clear()
	_save_choices()
	# What the game was given beyond the project's own is gone, too.
	if _pads_accept:
		let_pads_accept()
	_watch()


# Whether the control is one that a stick can steer, such as walking: it is on a stick or on keys alone. A thumb resting on
# a stick is no button.
static func takes_a_stick(control: StringName) -> bool:
	var action := action_for(control)
	if action.is_empty():
		return false
	var inputs := InputMap.action_get_events(action)
	return inputs.any(is_of_stick) or not inputs.any(is_of_gamepad)


# Lets the gamepad's bottom button press the focused button, unless the project has given it another.
static func let_pads_accept() -> void:
	_pads_accept = true
	if not InputMap.has_action(&"ui_accept"):
		return
	for event in InputMap.action_get_events(&"ui_accept"):
		if event is InputEventJoypadButton:
			return
	InputMap.action_add_event(&"ui_accept", _event_of(PAD + "Bottom Button (A / Cross)"))


# ---- Names for a label ----

# The control's key as a player knows it, such as "W", "Mouse Right Button" or "Pad A"; empty when it has none.
static func key_name(control: StringName, whose := EITHER) -> String:
	if control == ANY:
		return "any key or button"
	var action := action_for(control)
	if action.is_empty():
		return ""
	for event in InputMap.action_get_events(action):
		if whose == EITHER or (whose == GAMEPAD) == is_of_gamepad(event):
			return name_of(event)
	return ""


static func name_of(event: InputEvent) -> String:
	var input := _input_of(event)
	if input.begins_with(KEY):
		return input.trim_prefix(KEY)
	# "Bottom Button (A / Cross)" is A to most.
	if "(" in input:
		return "Pad " + input.get_slice("(", 1).get_slice(" /", 0)
	return input.replace(":", "")


# ---- Inputs and their names ----

# The name under which designers know an input, or an empty text.
static func _input_of(event: InputEvent) -> String:
	if event is InputEventKey:
		var key: int = event.keycode if event.keycode != KEY_NONE else event.physical_keycode
		return KEY + OS.get_keycode_string(key) if key != KEY_NONE else ""
	if event is InputEventMouseButton:
		return _named(MOUSE, MOUSE_BUTTONS, event.button_index)
	if event is InputEventJoypadButton:
		return _named(PAD, PAD_BUTTONS, event.button_index)
	if event is InputEventJoypadMotion:
		var push := [event.axis, signf(event.axis_value)]
		return _named(PAD, PAD_TRIGGERS, push) + _named(PAD, PAD_STICKS, push)
	return ""


static func _named(prefix: String, inputs: Dictionary, wanted) -> String:
	var name = inputs.find_key(wanted)
	return prefix + name if name != null else ""


static func is_of_gamepad(event: InputEvent) -> bool:
	return event is InputEventJoypadButton or event is InputEventJoypadMotion


static func is_of_stick(event: InputEvent) -> bool:
	return PAD_STICKS.has(_input_of(event).trim_prefix(PAD))


# What the control has already stays as the project made it, and so does what has no name here, such as a paddle. A control
# of one gamepad, as each of two players has, stays with that gamepad.
static func _give(action: StringName, inputs: Array) -> void:
	var old := InputMap.action_get_events(action)
	var of_pads := old.filter(is_of_gamepad)
	var events := []
	for input in inputs:
		var same := old.filter(func(event): return _input_of(event) == input)
		if not same:
			same = [_event_of(input)]
			if of_pads and same[0] and is_of_gamepad(same[0]):
				same[0].device = of_pads[0].device
		events.append_array(same)
	events.append_array(old.filter(func(event): return _input_of(event).is_empty()))
	for event in old:
		InputMap.action_erase_event(action, event)
	for event in events:
		if event:
			InputMap.action_add_event(action, event)
	_on_a_stick.erase(action)
	if InputMap.action_get_events(action).any(is_of_stick):
		_on_a_stick[action] = true


# Puts the controls on the keys that the player chose, in this game or an earlier one.
static func restore_choices() -> void:
	if _knows_choices:
		return
	_knows_choices = true
	if not FileAccess.file_exists(CHOICES):
		return
	var saved = JSON.parse_string(FileAccess.get_file_as_string(CHOICES))
	if not saved is Dictionary:
		return
	for control in saved:
		var action := action_for(control)
		if not action.is_empty() and saved[control] is Array:
			_choices[StringName(control)] = saved[control]
			_give(action, saved[control])


static func _save_choices() -> void:
	if not SCMachineBase.native_helper(&"write_whole", [CHOICES, JSON.stringify(_choices)]):
		push_warning("The controls that the player chose can't be saved in %s." % CHOICES)


# ---- Presses ----

# Whether something goes down with this event: no repeats, and a stick or trigger only as it passes half way. For these the
# caller keeps a table, which tilted_now begins.
static func is_press(event: InputEvent, tilted: Dictionary) -> bool:
	if event is InputEventJoypadMotion:
		var axis := Vector2i(event.device, event.axis)
		var side := signf(event.axis_value) if absf(event.axis_value) >= STICK_DEADZONE else 0.0
		var is_new: bool = side != 0.0 and side != tilted.get(axis, 0.0)
		tilted[axis] = side
		return is_new
	if not event is InputEventKey and not event is InputEventMouseButton and not event is InputEventJoypadButton:
		return false
	return event.is_pressed() and not event.is_echo() and event.device != EMULATED


# Device and axis -> side, for the sticks and triggers that are held beyond half way.
static func tilted_now() -> Dictionary:
	var tilted := {}
	for pad in Input.get_connected_joypads():
		for push in PAD_TRIGGERS.values() + PAD_STICKS.values():
			if Input.get_joy_axis(pad, push[0]) * push[1] >= STICK_DEADZONE:
				tilted[Vector2i(pad, push[0])] = push[1]
	return tilted


# ---- Keeping the game from hearing input ----

static func swallow_input() -> void:
	_swallowers += 1
	_swallowed = true
	SCMachineBase.input_swallowed()


# With the press that the player made meanwhile, if any: the game doesn't hear of it, nor of its end.
static func give_back_input(press: InputEvent = null) -> void:
	_swallowers = maxi(_swallowers - 1, 0)
	if press:
		_last_kept = _event_of(_input_of(press))
		_last_kept_at = _frames()
		_watch()
	# A press without a name, such as one that a script makes up, can't be waited for.
	if _swallowers == 0 and not _last_kept:
		_swallowed = null


static func _forget_kept_press() -> void:
	if _is_down(_last_kept):
		_last_kept_at = _frames()
	# An idle frame and a physics frame have to begin without it, as both hear of presses and releases in their own time.
	elif _frames().x > _last_kept_at.x + 1 and _frames().y > _last_kept_at.y:
		_last_kept = null
		if _swallowers == 0:
			_swallowed = null


static func _frames() -> Vector2i:
	return Vector2i(Engine.get_process_frames(), Engine.get_physics_frames())


# ---- Once a frame ----

static func _watch() -> void:
	if not InputMap.has_action(ANY_ACTION):
		InputMap.add_action(ANY_ACTION)
	var tree := Engine.get_main_loop() as SceneTree
	if not tree or tree.process_frame.is_connected(_look):
		return
	tree.process_frame.connect(_look)
	tree.root.window_input.connect(_hear)
	_things_held.clear()
	Input.action_release(ANY_ACTION)
	if Input.is_anything_pressed():
		# What is down by now is no press.
		_things_held[null] = true
		Input.action_press(ANY_ACTION)
		_held_since_made[ANY_ACTION] = Engine.get_process_frames()


static func _hear(event: InputEvent) -> void:
	var thing := ""
	if event is InputEventKey:
		thing = "key %d" % (event.physical_keycode if event.physical_keycode else event.keycode)
	elif event is InputEventMouseButton or event is InputEventJoypadButton:
		thing = "%s %d %d" % [event.get_class(), event.device, event.button_index]
	if thing.is_empty() or event.is_echo():
		return
	if event.is_pressed():
		if _things_held.is_empty():
			Input.action_press(ANY_ACTION)
		_things_held[thing] = true
	elif _things_held.erase(thing) or _things_held.erase(null):
		if _things_held.is_empty():
			Input.action_release(ANY_ACTION)


static func _look() -> void:
	_watch()
	if _last_kept:
		_forget_kept_press()
	for action in _held_by_hand.keys():
		if _held_by_hand[action].any(_is_down):
			continue
		_held_by_hand.erase(action)
		if InputMap.has_action(action):
			Input.action_release(action)
	for name in _pressed_at:
		if just_pressed(null, name):
			_pressed_at[name] = _now()


static func _now() -> float:
	return Time.get_ticks_msec() / 1000.0
