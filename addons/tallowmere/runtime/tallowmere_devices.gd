# Knows what the player plays with: the device and the gamepad used last, and whether something has just been pressed.
#
# A device is used with a press. A mouse that is only moved and the noise of a resting stick change nothing.
extends Node

const Root := preload("tallowmere_root.gd")
const Inputs := preload("tallowmere_input.gd")
const Names := preload("tallowmere_input_names.gd")
const Presses := preload("tallowmere_presses.gd")

# Of the node that listens, below the root window.
const NAME := "TallowMereDevices"

const KEYBOARD := "keyboard"
const MOUSE := "mouse"
const GAMEPAD := "gamepad"
const TOUCH := "touch"

# What the names of gamepads say about their make.
const OTHER_MAKE := "other"
const MAKES := {
	"xbox": ["xbox", "x-box", "xinput"],
	"playstation": ["playstation", "sony", "dualshock", "dualsense", "ps3", "ps4", "ps5"],
	"nintendo": ["nintendo", "switch", "joy-con", "joycon"],
}

static var _known: Node
static var _watchers: Array[Callable] = []

var _last := KEYBOARD
# -1 while none has been used.
var _last_pad := -1

# Whether a key or button has just been pressed, for those who ask in an idle frame and in a physics frame.
var _pressed_now: bool:
	get:
		return any_just_pressed(get_tree())
var _pressed_step: bool:
	get:
		return any_just_pressed(get_tree())


static func last_used(tree: SceneTree) -> String:
	return _watcher(tree)._last


# Whether a key or button has just been pressed. A finger may be on a button that the game shows, which acts as it is let go.
static func any_just_pressed(_tree: SceneTree) -> bool:
	var press := Presses.new_press()
	return press != null and not _is_finger(press.event)


# Whether what has just been pressed breaks a combo of these inputs, after the input action that came last: a stick passes
# half way only after it has pressed one with a smaller dead zone. Another player's gamepad breaks nothing.
static func is_combo_broken(tree: SceneTree, inputs: Array, last: StringName) -> bool:
	if not any_just_pressed(tree):
		return false
	var event := Presses.last().event
	return not (last and event.is_action(last)) and inputs.any(Inputs.is_on_device_of.bind(event))


# ---- Gamepads ----

# The first connected one stands in for one that was never used or is gone. -1 without any.
static func last_pad(tree: SceneTree) -> int:
	var last: int = _watcher(tree)._last_pad
	return last if last in Input.get_connected_joypads() else _connected_pad(0)


# 0 is the one used last, 1 the first connected, 2 the second. -1 when there is none.
static func pad_numbered(tree: SceneTree, number: int) -> int:
	return last_pad(tree) if number < 1 else _connected_pad(number - 1)


static func _connected_pad(place: int) -> int:
	var pads := Input.get_connected_joypads()
	return pads[place] if place < pads.size() else -1


# Its make, for the pictures of its buttons.
static func pad_kind(pad: int) -> String:
	return make_of(Input.get_joy_name(pad)) if pad >= 0 else OTHER_MAKE


static func make_of(pad_name: String) -> String:
	for make in MAKES:
		for word in MAKES[make]:
			if word in pad_name.to_lower():
				return make
	return OTHER_MAKE


# ---- Watching ----

# Calls back whenever the player takes up another device or gamepad, and when a gamepad comes or goes.
static func watch(watcher: Callable) -> void:
	_watchers.append(watcher)


static func unwatch(watcher: Callable) -> void:
	_watchers.erase(watcher)


static func _tell() -> void:
	for watcher in _watchers.duplicate():
		if not watcher.is_valid():
			_watchers.erase(watcher)
		# One of those before it may have ended its watch.
		elif _watchers.has(watcher):
			watcher.call()


static func _watcher(tree: SceneTree) -> Node:
	if not Root.has(tree, _known):
		_known = Root.add(tree, new(), NAME)
		Presses.watcher().came.connect(_known._hear)
		Input.joy_connection_changed.connect(_known._hear_of_pad)
		# Every game with a machine comes by here. Its own scripts may ask the engine about a control at any time, which has
		# to be on the player's key by then.
		Inputs.action_for(&"")
	return _known


func _hear(event: InputEvent) -> void:
	if Names.is_of_gamepad(event):
		_use(GAMEPAD, event.device)
	elif _is_finger(event):
		_use(TOUCH, _last_pad)
	else:
		_use(KEYBOARD if event is InputEventKey else MOUSE, _last_pad)


# The engine presses the mouse for it.
static func _is_finger(event: InputEvent) -> bool:
	return event is InputEventScreenTouch or event.device == Presses.EMULATED


func _use(device: String, pad: int) -> void:
	if device != _last or pad != _last_pad:
		_last = device
		_last_pad = pad
		_tell()


func _hear_of_pad(pad: int, connected: bool) -> void:
	if pad == _last_pad and not connected:
		_last_pad = -1
	_tell()
