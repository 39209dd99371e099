# Waits for the next key, mouse button or gamepad input that the player presses, and keeps it from everybody else.
#
# The game hears no input meanwhile, and none before that press is over.
extends Node

signal caught(event: InputEvent)
signal gave_up

const Inputs := preload("tallowmere_input.gd")

# Which presses count, as the input script numbers them. One of the other kind does nothing at all.
var kind := Inputs.EITHER
var sticks_allowed := false

var _is_over := false
var _tilted := {}


func _init() -> void:
	# A game that is paused meanwhile must hear its input again, too.
	process_mode = PROCESS_MODE_ALWAYS


func _enter_tree() -> void:
	if not _is_over:
		_tilted = Inputs.tilted_now()
		Inputs.swallow_input()


func _exit_tree() -> void:
	if not _is_over:
		Inputs.give_back_input()


func _input(event: InputEvent) -> void:
	# An input without a name can't be chosen.
	if _is_over or not Inputs.is_press(event, _tilted) or Inputs.name_of(event).is_empty():
		return
	get_viewport().set_input_as_handled()
	if _gives_up(event):
		_end(event)
		gave_up.emit()
	elif _counts(event):
		_end(event)
		caught.emit(event)


func _end(press: InputEvent) -> void:
	_is_over = true
	Inputs.give_back_input(press)


func _gives_up(event: InputEvent) -> bool:
	if event is InputEventJoypadButton:
		return event.button_index == JOY_BUTTON_BACK and kind != Inputs.EITHER
	return event is InputEventKey and event.keycode == KEY_ESCAPE


func _counts(event: InputEvent) -> bool:
	if kind != Inputs.EITHER and Inputs.is_of_gamepad(event) != (kind == Inputs.GAMEPAD):
		return false
	return sticks_allowed or not Inputs.is_of_stick(event)
