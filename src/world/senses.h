// The eyes and ears of a character: the node among its children through which it sees, hears and remembers.
#pragma once

#include <godot_cpp/classes/node.hpp>

using namespace godot;

/// Null for a body without them, and while the add-on's script for them can't be loaded.
Node *senses_of(const Node *p_body);
bool is_senses(const Node *p_node);

/// Whether nothing on the mask's layers stands between two places, Vector2 or Vector3. Neither who looks nor what is
/// looked at stands in the way.
bool is_line_clear(Node *p_viewer, const Variant &p_from, const Variant &p_to, Node *p_other, int64_t p_mask,
		const Array &p_ignored);
