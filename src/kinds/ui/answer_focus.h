// The focus of answers that wait for the player: dialogues and choices.
#pragma once

#include <godot_cpp/classes/control.hpp>

using namespace godot;

/// Gives the first answer the focus, and lets gamepads press it. When a pause menu takes it from the answers and closes, the last of them to have had it
/// gets it back: else keys and gamepads would press nothing any more. Answers false when the answer takes no focus.
bool focus_answers(Control *p_first);
