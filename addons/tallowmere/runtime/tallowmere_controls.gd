# The keys that players chose for the controls of a game, and what each control had before.
#
# The choices are kept for the next game, as a list of names for each control. Some of these controls are made by a script
# only later, and others the game no longer has: their choices wait. Whoever has chosen a gamepad button has chosen no key: that
# stays as the project or a menu of the game's own has it. Lists of earlier versions hold both.
extends RefCounted

const Names := preload("tallowmere_input_names.gd")

const FILE := "user://tallowmere_controls.json"

static var _is_read := false
# Control -> the names of its inputs, the first for a label.
static var _choices := {}
# Those of them whose action isn't there yet.
static var _awaited := []
# Action -> its events from before the first choice.
static var _before := {}
# The actions that a stick drives: the input script's own table.
static var _on_a_stick := {}


# Reads what players chose in earlier games, once.
static func read(on_a_stick: Dictionary) -> void:
	if _is_read:
		return
	_is_read = true
	_on_a_stick = on_a_stick
	var saved = JSON.parse_string(FileAccess.get_file_as_string(FILE)) if FileAccess.file_exists(FILE) else null
	_choices = saved if saved is Dictionary else {}
	_awaited = _choices.keys()


# Whether the players chose keys for controls that aren't there yet.
static func are_any_awaited() -> bool:
	return not _awaited.is_empty()


# To be called in every frame while any are awaited: scripts make controls of their own at any time.
static func give_awaited() -> void:
	for i in range(_awaited.size() - 1, -1, -1):
		if InputMap.has_action(_awaited[i]):
			var control: String = _awaited.pop_at(i)
			give(control, control)


# Puts the action of a control on the keys that the player chose for it, if any.
static func give(control: String, action: StringName) -> void:
	if not _choices.get(control) is Array:
		return
	var had := InputMap.action_get_events(action)
	if not _before.has(action):
		_before[action] = had
	var chosen := []
	for name in _choices[control]:
		chosen.append_array(_events_for(name, had))
	# What has no name, such as a gamepad's paddle, can't be chosen and stays.
	var others := had.filter(func(event: InputEvent) -> bool:
		return Names.name_of(event).is_empty() or not chosen.any(_are_of_same_kind.bind(event)))
	InputMap.action_erase_events(action)
	for event in chosen + others:
		InputMap.action_add_event(action, event)
	_note_stick(action)


# What the control has already stays as the project made it, with its modifiers and on its gamepad. A control of one gamepad,
# as each of two players has, stays with that gamepad, and one of the real mouse doesn't go over to fingers.
static func _events_for(name: String, had: Array) -> Array:
	var event := Names.event_of(name)
	if not event:
		return []
	var same := had.filter(func(old: InputEvent) -> bool: return old.is_match(event, event is InputEventJoypadMotion))
	if same:
		return same
	var is_of_pad := Names.is_of_gamepad(event)
	var of_device := had.filter(func(old: InputEvent) -> bool:
		return Names.is_of_gamepad(old) if is_of_pad else old.get_class() == event.get_class())
	if of_device:
		event.device = of_device[0].device
	return [event]


static func _are_of_same_kind(one: InputEvent, other: InputEvent) -> bool:
	return Names.is_of_gamepad(one) == Names.is_of_gamepad(other)


static func _note_stick(action: StringName) -> void:
	_on_a_stick.erase(action)
	if InputMap.action_get_events(action).any(Names.is_of_stick):
		_on_a_stick[action] = true


# Gives a control this input in place of its others of the same kind, or beside them, for this game and the next. It comes
# first, so that a label goes on showing what the player chose. An earlier choice of the other kind lasts, unless a menu of the
# game's own has changed it since.
static func choose(control: String, action: StringName, event: InputEvent, keep_others: bool) -> void:
	var names := [Names.name_of(event)]
	var chosen_before: Array = _choices[control] if _choices.get(control) is Array else []
	for old in InputMap.action_get_events(action):
		var name := Names.name_of(old)
		var stays: bool = keep_others if _are_of_same_kind(old, event) else chosen_before.has(name)
		if stays and not name.is_empty() and not names.has(name):
			names.append(name)
	_choices[control] = names
	give(control, action)
	_save()


static func put_back_defaults() -> void:
	var all := {}
	for action in InputMap.get_actions():
		all[action] = [InputMap.action_get_deadzone(action), _before.get(action, InputMap.action_get_events(action))]
	# A key that the player holds may leave the action, and nobody would hear of its release.
	for action in _before:
		if InputMap.has_action(action) and Input.is_action_pressed(action):
			Input.action_release(action)
	InputMap.load_from_project_settings()
	for action in all:
		_on_a_stick.erase(action)
		# One that a script has made, and that the project doesn't know.
		if not InputMap.has_action(action):
			InputMap.add_action(action, all[action][0])
			for event in all[action][1]:
				InputMap.action_add_event(action, event)
			_note_stick(action)
	_choices = {}
	_awaited = []
	_before = {}
	_save()


static func _save() -> void:
	if not SCMachineBase.native_helper(&"write_whole", [FILE, JSON.stringify(_choices)]):
		push_warning("The controls that the player chose can't be saved in %s." % FILE)
