// From the name of an input to its answer: is it held, how far, was it just pressed.
//
// Designers name an input action of the project ("ui_accept"), a device input ("Key: W", "Mouse: Left Button",
// "Pad: Right Trigger") or "Any Key or Button". The engine's own input answers for actions; everything else is answered
// by the add-on's input script, which makes actions for device inputs as they are needed.
#pragma once

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/script.hpp>

#include <optional>
#include <vector>

using namespace godot;

class SCMachineBase;

/// The add-on's input script; null while it can't be loaded, and then no input answers but the project's actions.
Script *input_script();

/// An input action for the name, made where needed; empty when nothing knows the name.
StringName input_action_for(const StringName &p_name);

bool input_is_held(const StringName &p_name);
/// From 0 to 1.
double input_strength(const StringName &p_name);
bool input_just_pressed(SceneTree *p_tree, const StringName &p_name);
bool input_just_released(SceneTree *p_tree, const StringName &p_name);
/// The same for a machine, which every kind asks: what has just woken the machine is nothing new to it.
bool input_just_pressed(const SCMachineBase *p_machine, const StringName &p_name);
bool input_just_released(const SCMachineBase *p_machine, const StringName &p_name);
/// Whether the name stands for a push of a stick, which has to come back to rest between two taps.
bool input_is_stick_push(const StringName &p_name);

/// Which way the player pushes and how far, up to 1. The first fifth of the way is rest, as for every stick. A way counts only
/// with its opposite; nothing without any such pair.
std::optional<Vector2> input_direction(
		const StringName &p_left, const StringName &p_right, const StringName &p_up, const StringName &p_down);

/// From now on a gamepad's bottom button presses the focused button, unless the project gives it another.
void let_pads_accept();

/// Whether the game must hear no input, as while the player chooses a key. The questions above heed it by themselves.
bool input_is_swallowed();
/// Something else took this frame's input; until the input script says otherwise, nothing is pressed.
void mark_input_swallowed();

/// Takes a press for this machine, which has just come or still waits for it. False when there is none, and in states that
/// were entered after somebody had taken it.
bool take_press(SCMachineBase *p_machine, const StringName &p_name);
/// The same for a caller that has asked already whether it was just pressed.
bool take_press(SCMachineBase *p_machine, const StringName &p_name, bool p_just_pressed);
/// The same for a release that the caller has found.
bool take_release(SCMachineBase *p_machine, const StringName &p_name);
/// The input actions that were pressed in the same frame, each by something else.
std::vector<StringName> actions_pressed_beside(const StringName &p_key);
/// Whether such an action was pressed only before the key. Of a release, or what a script presses, nobody knows the order.
bool was_pressed_before(const StringName &p_action, const StringName &p_key);
/// What a control tells as a press comes, such as the end of a typed name, is done with that press.
void use_press_of_control(SCMachineBase *p_machine, const Object *p_sender, const StringName &p_signal);
/// Whether both keys stand for the same press, or for the same release: their inputs have one in common.
bool is_same_press(const StringName &p_key, const StringName &p_other);
/// Whether a key stands for a release.
bool is_release(const StringName &p_key);
