# Waits for the next key, mouse button or gamepad input that the player presses, and keeps it from everybody else.
#
# The game hears no input meanwhile.
extends Node

signal caught(event: InputEvent)
signal gave_up

const Inputs := preload("tallowmere_input.gd")
const Names := preload("tallowmere_input_names.gd")
const Presses := preload("tallowmere_presses.gd")

# Which presses count, as the input script numbers them. One of the other kind does nothing at all.
var kind := Inputs.EITHER
var sticks_allowed := false

var _is_over := false


func _init() -> void:
	Presses.watcher().came.connect(_hear)


func _enter_tree() -> void:
	if not _is_over:
		Inputs.swallow_input()


func _exit_tree() -> void:
	if not _is_over:
		Inputs.give_back_input()


func _end() -> void:
	_is_over = true
	Inputs.give_back_input()


func _hear(event: InputEvent) -> void:
	if _is_over or not is_inside_tree():
		return
	# A finger is no choice, and neither is an input without a name.
	if event.device == Presses.EMULATED or Names.name_of(event).is_empty():
		return
	Inputs.keep(event)
	if _gives_up(event):
		_end()
		gave_up.emit()
	elif _counts(event):
		_end()
		caught.emit(event)


func _gives_up(event: InputEvent) -> bool:
	if event is InputEventJoypadButton:
		return event.button_index == JOY_BUTTON_BACK and kind != Inputs.EITHER
	return event is InputEventKey and event.keycode == KEY_ESCAPE


func _counts(event: InputEvent) -> bool:
	if kind != Inputs.EITHER and Names.is_of_gamepad(event) != (kind == Inputs.GAMEPAD):
		return false
	return sticks_allowed or not Names.is_of_stick(event)
