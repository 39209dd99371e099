# Knows which device the player used last, from a node that listens below the root window.
extends Node

const Root := preload("tallowmere_root.gd")

const KEYBOARD := "keyboard"
const MOUSE := "mouse"
const GAMEPAD := "gamepad"
const TOUCH := "touch"

static var _known: Node

var _last := KEYBOARD


static func last_used(tree: SceneTree) -> String:
	if not Root.has(tree, _known):
		_known = Root.add(tree, new(), "TallowMereDevices")
	return _known._last


func _input(event: InputEvent) -> void:
	if event is InputEventKey:
		_last = KEYBOARD
	elif event is InputEventMouse:
		_last = MOUSE
	elif event is InputEventJoypadButton or event is InputEventJoypadMotion:
		_last = GAMEPAD
	elif event is InputEventScreenTouch or event is InputEventScreenDrag:
		_last = TOUCH
