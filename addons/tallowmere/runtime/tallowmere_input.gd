# Answers for the inputs that game makers name: a key, a mouse button, a gamepad input, or any of them.
#
# A name says what is meant: "Key: W", "Mouse: Left Button", "Pad: Right Trigger", several of these joined by " or ",
# or "Any Key or Button". The first question about such a name makes an action for it in the Input Map; from then on
# the engine itself answers. Presses of a few inputs are remembered for a moment, so that a jump pressed just before
# landing still happens.
extends RefCounted

const Names := preload("tallowmere_input_names.gd")
const Controls := preload("tallowmere_controls.gd")
const Presses := preload("tallowmere_presses.gd")
const Warnings := preload("tallowmere_warnings.gd")

const KEY := Names.KEY
const MOUSE := Names.MOUSE
const PAD := Names.PAD
const ANY := &"Any Key or Button"

# Whose keys are meant, where a control has one for each.
const EITHER := 0
const KEYBOARD_AND_MOUSE := 1
const GAMEPAD := 2

# A trigger has no play.
const TRIGGER_DEADZONE := 0.05
# The part of a stick's way in which it rests.
const STICK_REST := 0.2

# Shared with the module: the action made for each name; the actions that a stick drives; the frame in which an action
# was made while its input was down already, which is no press; and the last one in which a thumb on the screen's stick
# came down or lifted, for the actions on the mouse button that the engine presses for it.
static var _control_of := {}
static var _on_a_stick := {}
static var _held_since_made := {}
static var _steered_in := {}

# The inputs of such actions.
static var _held_by_hand := {}

# What the game must not hear: true for all input, or the presses that somebody keeps; null for nothing.
static var _swallowed = null
# How many keep all input from the game.
static var _swallowers := 0

# When each remembered input was last pressed, in seconds; -1 when that press was taken or there was none.
static var _pressed_at := {}
# The frames that can see that press, from the one in which it came or was taken.
static var _pressed_in := {}

static var _pads_accept := false

# The names that mean nothing, of which the designer was told.
static var _unknown := {}


# ---- From names to actions ----

# The input action for a name, made when there is none yet; empty when the name means nothing.
static func action_for(name: StringName) -> StringName:
	_watch()
	if name.is_empty() or name == ANY or InputMap.has_action(name):
		return &"" if name == ANY else name
	# The project's own actions can be loaded anew, which takes away those made here.
	if _control_of.has(name) and InputMap.has_action(_control_of[name]):
		return _control_of[name]
	var parts := Names.parts_of(name)
	if not parts.any(Names.is_known):
		return &""
	var action := StringName("tallowmere " + name)
	InputMap.add_action(action, parts.map(_dead_zone_of).max())
	# What was let go while the engine didn't know the action would count as held for good.
	if Input.is_action_pressed(action):
		Input.action_release(action)
	for part in parts:
		if not Names.is_known(part):
			tell_of_unknown(part)
		for event in Names.events_of(part):
			InputMap.action_add_event(action, event)
	var events := InputMap.action_get_events(action)
	if events.any(Names.is_of_stick):
		_on_a_stick[action] = true
	_control_of[name] = action
	Controls.give(name, action)
	# The engine learns of an input when it changes. One that is down already is held by hand until it is let go.
	events = InputMap.action_get_events(action)
	if events.any(Names.is_down):
		Input.action_press(action)
		var press := Presses.new_press()
		if not press or not press.event.is_action(action):
			_held_since_made[action] = Engine.get_process_frames()
		_held_by_hand[action] = events
		_watch()
	return action


# From where on a push counts. An input action has its own measure for that.
static func _dead_zone_of(part: String) -> float:
	var pushes := Names.events_of(part).filter(func(event: InputEvent) -> bool: return event is InputEventJoypadMotion)
	if pushes and InputMap.has_action(part):
		return InputMap.action_get_deadzone(part)
	return Names.HALF_WAY if pushes.any(Names.is_of_stick) else TRIGGER_DEADZONE


# What was made for names with a changed input action among them has that one's old inputs. The next question makes it anew.
static func _forget_old_inputs(is_changed := InputMap.has_action) -> void:
	for name in _control_of.keys():
		var action: StringName = _control_of[name]
		if not InputMap.has_action(action) or not Names.parts_of(name).any(is_changed):
			continue
		if Input.is_action_pressed(action):
			Input.action_release(action)
		InputMap.erase_action(action)
		_control_of.erase(name)
		_on_a_stick.erase(action)
		_held_by_hand.erase(action)


# Whether the name stands for a push of a stick, which has to come back to rest between two taps.
static func has_stick_push(name: StringName) -> bool:
	return _on_a_stick.has(action_for(name))


# Whether one press can be one of both names. A project's keys often go by their place, and "Key: E" by what it says.
static func share_an_input(one: StringName, other: StringName) -> bool:
	return one == ANY or other == ANY or _is_any_in(one, other) or _is_any_in(other, one)


# Whether the name has an input on the device that an event is from.
static func is_on_device_of(name: StringName, event: InputEvent) -> bool:
	var action := action_for(name)
	return name == ANY or not action.is_empty() and InputMap.action_get_events(action).any(Names.share_a_device.bind(event))


static func _is_any_in(one: StringName, other: StringName) -> bool:
	var action := action_for(one)
	var other_action := action_for(other)
	return not action.is_empty() and not other_action.is_empty() and InputMap.action_get_events(action).any(
			func(event: InputEvent) -> bool:
				# To is_action, both ways of a stick are the same input.
				return (event.is_action_pressed(other_action) if event is InputEventJoypadMotion
						else Names.as_pressed(event).is_action(other_action)))


# ---- Questions about names that are no input action ----

static func is_held(name: StringName) -> bool:
	if name == ANY:
		return _swallowed == null and Input.is_anything_pressed()
	var action := _heard_action_for(name)
	return not action.is_empty() and Input.is_action_pressed(action)


static func strength(name: StringName) -> float:
	if name == ANY:
		return 1.0 if is_held(ANY) else 0.0
	var action := _heard_action_for(name)
	if action.is_empty():
		return 0.0
	var value := Input.get_action_strength(action)
	if not _on_a_stick.has(action):
		return value
	# As the module has it, which asks here for every name while a press is kept.
	return maxf(value, clampf((Input.get_action_raw_strength(action) - STICK_REST) / (1.0 - STICK_REST), 0.0, 1.0))


static func just_pressed(_tree: SceneTree, name: StringName) -> bool:
	if name == ANY:
		var press := Presses.new_press()
		# A thumb that moves a stick is no button.
		return _swallowed == null and press != null and not press.event is InputEventJoypadMotion
	var action := _heard_action_for(name)
	if action.is_empty() or not Input.is_action_just_pressed(action):
		return false
	return not _held_since_made.has(action) or Engine.get_process_frames() > _held_since_made[action] + 1


# Whether an input action was just pressed by the mouse button that the engine presses for a finger.
static func is_by_finger(action: StringName) -> bool:
	var press := Presses.new_press_of_finger()
	return press != null and press.event.is_action(action)


# Whether an input action was just pressed, but only before the press of that name.
static func came_before(action: StringName, name: StringName) -> bool:
	var other := action_for(name)
	return not other.is_empty() and Presses.came_before(action, other)


# The press that has just come, as a game maker would name it; empty when there is none.
static func name_of_new_press() -> String:
	var press := Presses.new_press()
	return Names.name_of(press.event) if press else ""


static func just_released(_tree: SceneTree, name: StringName) -> bool:
	if name == ANY:
		return _swallowed == null and Presses.is_all_let_go()
	var action := _heard_action_for(name)
	return not action.is_empty() and Input.is_action_just_released(action)


static func _heard_action_for(name: StringName) -> StringName:
	var action := action_for(name)
	if action.is_empty():
		tell_of_unknown(name)
	return action if action.is_empty() or hears(action) else &""


# For a name that has no action.
static func tell_of_unknown(name: StringName) -> void:
	if name.is_empty() or name == ANY or _unknown.has(name):
		return
	_unknown[name] = true
	var who := "Somebody"
	for machine in SCMachine.machines_in_the_scene():
		# The one that asks is just being called.
		if machine.still_here() and machine.target:
			who = "The machine on %s" % machine.target.name
	Warnings.say("%s waits for the input %s, which is no key, no button and no input action in Project Settings. Write an "
			% [who, name] + "input like this: %s." % Names.name_meant_by(name))


# ---- Thumbs that steer ----

# The actions that an event has just pressed, and nobody held before. To be asked as it comes.
static func pressed_by(event: InputEvent) -> Array[StringName]:
	return InputMap.get_actions().filter(func(action: StringName) -> bool:
		return event.is_action(action) and Input.is_action_just_pressed(action))


# Nobody means the mouse button that the engine presses for such a thumb. Its actions are free for others, such as a
# touch button.
static func take_back(actions: Array[StringName]) -> void:
	for action in actions:
		Input.action_release(action)
	pass_over(actions)


# As the thumb comes down or lifts.
static func pass_over(actions: Array[StringName]) -> void:
	for action in actions:
		_steered_in[action] = Engine.get_process_frames()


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


# The idle frame in which that press came.
static func pressed_in(name: StringName) -> int:
	return _pressed_in.get(name, Vector2i.ZERO).x


static func take_press(name: StringName) -> void:
	_pressed_at[name] = -1.0
	_pressed_in[name] = Presses.frames_to_see()


# ---- Controls that players change ----

static func bind(control: StringName, event: InputEvent, keep_others := false) -> void:
	var action := action_for(control)
	if not action.is_empty() and not Names.name_of(event).is_empty():
		Controls.choose(control, action, event, keep_others)
		_forget_old_inputs()


static func put_back_defaults() -> void:
	Controls.put_back_defaults()
	_forget_old_inputs()
	# What the game was given beyond the project's own is gone.
	if _pads_accept:
		let_pads_accept()


# Whether the control is one that a stick can steer, such as walking: it is on a stick or on keys alone. A thumb resting on
# a stick is no button.
static func takes_a_stick(control: StringName) -> bool:
	var action := action_for(control)
	if action.is_empty():
		return false
	var inputs := InputMap.action_get_events(action)
	return inputs.any(Names.is_of_stick) or not inputs.any(Names.is_of_gamepad)


# Lets the gamepad's bottom button press the focused button, unless the project has given it another.
static func let_pads_accept() -> void:
	_pads_accept = true
	if not InputMap.has_action(&"ui_accept"):
		return
	for event in InputMap.action_get_events(&"ui_accept"):
		if event is InputEventJoypadButton:
			return
	InputMap.action_add_event(&"ui_accept", Names.event_of(PAD + "Bottom Button (A / Cross)"))
	_forget_old_inputs(["ui_accept"].has)


# The control's key for a label, such as "W", "Mouse Right Button" or "Pad A"; empty when it has none.
static func key_name(control: StringName, whose := EITHER) -> String:
	if control == ANY:
		return "any key or button"
	var action := action_for(control)
	if action.is_empty():
		return ""
	for event in InputMap.action_get_events(action):
		if whose == EITHER or (whose == GAMEPAD) == Names.is_of_gamepad(event):
			return Names.label_of(event)
	return ""


static func name_of(event: InputEvent) -> String:
	return Names.label_of(event)


# ---- Keeping input from the game ----

# Whether the game hears of an action, or without one whether it hears anything.
static func hears(action := &"") -> bool:
	if _swallowed is Array:
		return action.is_empty() or not _swallowed.any(func(press) -> bool: return press.event.is_action(action))
	return _swallowed == null


# Nobody else hears of the press that an event brings, nor of its end. All other input goes on. To be called from _input.
static func keep(press: InputEvent) -> void:
	Presses.keep(press)
	_note_swallowed()


# The game hears nothing at all until the input is given back.
static func swallow_input() -> void:
	_swallowers += 1
	_note_swallowed()


static func give_back_input() -> void:
	_swallowers = maxi(_swallowers - 1, 0)
	_note_swallowed()


static func _note_swallowed() -> void:
	var kept := Presses.kept()
	_swallowed = null if kept.is_empty() else kept
	if _swallowers > 0:
		_swallowed = true
	if _swallowed != null:
		SCMachineBase.input_swallowed()
		_watch()


# ---- Once a frame ----

# Looks in each frame while there is something to look for. Other games pay nothing for it.
static func _watch() -> void:
	var tree := Engine.get_main_loop() as SceneTree
	if not tree or Engine.is_editor_hint():
		return
	Controls.read(_on_a_stick)
	Controls.give_awaited()
	var is_needed := (_swallowed != null or not _held_by_hand.is_empty() or not _pressed_at.is_empty()
			or Controls.are_any_awaited())
	if is_needed == tree.process_frame.is_connected(_look):
		return
	if is_needed:
		tree.process_frame.connect(_look)
	else:
		tree.process_frame.disconnect(_look)


static func _look() -> void:
	Controls.give_awaited()
	if _swallowed != null:
		_note_swallowed()
	for action in _held_by_hand.keys():
		if _held_by_hand[action].any(Names.is_down):
			continue
		_held_by_hand.erase(action)
		if InputMap.has_action(action):
			Input.action_release(action)
	for name in _pressed_at:
		# A press is new in an idle frame and in a physics frame, whichever comes first, but it is only one.
		var seen: Vector2i = _pressed_in.get(name, -Vector2i.ONE)
		if seen.x != Engine.get_process_frames() and not Presses.is_in(seen) and just_pressed(null, name):
			_pressed_at[name] = _now()
			_pressed_in[name] = Presses.frames_to_see()
	_watch()


static func _now() -> float:
	return Time.get_ticks_msec() / 1000.0
