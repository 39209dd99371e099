// Nodes that the module adds to a designer's own for itself.
#pragma once

#include <godot_cpp/classes/node.hpp>

using namespace godot;

/// Adds a child that no scene saves and no designer sees: at once, or at the end of the frame when the parent is busy.
/// Gives the child, or null when the game has freed it already.
Node *add_internal_child_when_free(Node *p_parent, Node *p_child);
