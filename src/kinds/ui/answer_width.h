// How wide the answers are that wait for the player: dialogues and choices.
#pragma once

#include <godot_cpp/classes/button.hpp>

using namespace godot;

/// Lets the words of a button in the tree wrap, and asks for enough room that few of them do. A button whose words wrap asks for
/// none by itself, and a box that is as wide as what is in it would show it a letter wide.
void wrap_answer(Button *p_answer);
