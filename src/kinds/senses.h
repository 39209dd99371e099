// The eyes and ears of a character: the node among its children through which it sees, hears and remembers.
#pragma once

#include <godot_cpp/classes/node.hpp>

/// Null for a body without them, and while the add-on's script for them can't be loaded.
godot::Node *senses_of(const godot::Node *p_body);
