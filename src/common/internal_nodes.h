// Nodes that the module adds to a designer's own for itself.
#pragma once

#include <godot_cpp/classes/node.hpp>

/// Adds a child that no scene saves and no designer sees: at once, or at the end of the frame when the parent is busy.
/// Gives the child, or null when the game has freed it already.
godot::Node *add_internal_child_when_free(godot::Node *p_parent, godot::Node *p_child);
