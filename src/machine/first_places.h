// Where nodes stood in the tree before the game moved them: a designer picks a path as the scene has it at first.
#pragma once

#include <godot_cpp/classes/node.hpp>

using namespace godot;

/// Before each move of a node.
void note_first_place(const Node *p_node);
/// Where the path led as things stood at first, or to whoever stands there now. Null for none, and as long as nothing has been
/// moved.
Node *node_that_was_at(const Node *p_from, const NodePath &p_path);
/// As much of it as leads from parent to parent.
NodePath way_up_in(const NodePath &p_path);
/// Whether it leads to a parent of whoever asks.
bool leads_up(const NodePath &p_path);
