# Keeps from the game what only shuts a window in front of it: a list that drops down, or a dialogue. A menu behind it stays open.
extends RefCounted

const Inputs := preload("tallowmere_input.gd")
const Names := preload("tallowmere_input_names.gd")
const SceneMenus := preload("tallowmere_scene_menus.gd")


# `press`: Escape, or the button for that on a gamepad. A machine that waits for it in the window, or has shown that, is meant, too.
static func keep_what_shuts(window: Window, press: InputEvent) -> void:
	# While a key is chosen in it, that press is the choice.
	var shuts := (window.popup_window or window is AcceptDialog) and Inputs.hears()
	if not shuts:
		return
	var meant := SCMachine.machines_in_the_scene().filter(_waits_for_input_in.bind(window))
	if meant:
		# It can hear that the window is shut first. The state that this leads to mustn't open it again.
		meant[0].use_press(Names.name_of(press))
		return
	Inputs.keep(press)
	if not press.is_action(&"ui_cancel"):
		_shut.call_deferred(window)


# As the engine does at Escape.
static func _shut(window: Window) -> void:
	var asks := window is AcceptDialog
	if asks and not window.dialog_close_on_escape:
		return
	window.hide()
	if asks:
		window.canceled.emit()


static func _waits_for_input_in(machine: SCMachine, window: Window) -> bool:
	return machine.active_states().any(func(state):
		return ((window.is_ancestor_of(machine) or SceneMenus.shown_in(machine, state).has(window))
				and state.actions.any(_hears_input)))


static func _hears_input(action: SCMachineAction) -> bool:
	return action is SCEventOnInputAction or (action is SCCheckAction and action.condition is SCInputCondition)
