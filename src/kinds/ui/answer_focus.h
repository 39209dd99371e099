// The focus of answers that wait for the player: dialogues and choices.
#pragma once

#include <godot_cpp/classes/control.hpp>

using namespace godot;

/// Gives the first answer the focus, and lets gamepads press it. When a pause menu takes it from the answers and closes, the
/// last of them to have had it gets it back: else keys and gamepads would press nothing any more. While the keys are for
/// others, the answers wait for that, too. Answers false when the answer takes no focus. p_before: as below.
bool focus_answers(Control *p_first, const Control *p_before);

/// Whether Enter and a gamepad's A are for something outside of a box with lines or answers: for a text that is being typed, or
/// for what is selected in a menu. Other answers are no menu, nor is what had the focus before, p_before, unless it lies over
/// the box: nobody could read on.
bool are_keys_for_others(Control *p_box, const Control *p_before);
