// Who uses a thing, as a player who opens a chest, pulls a lever or talks to somebody.
#pragma once

#include <godot_cpp/classes/node.hpp>

using namespace godot;

/// Sends the machines of the thing, if it is still there, the event with who uses it. This runs the game's own code.
void use_thing(Node *p_thing, Node *p_user, const StringName &p_event);
/// Who was the last to use what a machine works on; null for nobody.
Node *last_user_of(const Node *p_thing);
