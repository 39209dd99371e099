// The eyes and ears of a character: the node among its children through which it sees, hears and remembers.
#pragma once

#include <godot_cpp/classes/node.hpp>

using namespace godot;

/// Null for a body without them, and while the add-on's script for them can't be loaded.
Node *senses_of(const Node *p_body);
bool is_senses(const Node *p_node);
/// Where somebody was last that they know of: a Vector2 or Vector3. Nil when there was never anybody.
Variant last_known_place(const Node *p_senses);

/// From where a body looks, wherever its origin is: so far above its feet in 3D, but not above its head. In 2D the middle of it.
Variant eyes_of(Node *p_body, double p_height);

/// Whether nothing on the mask's layers stands between two places, Vector2 or Vector3. Characters don't stand
/// in the way, and neither does who looks or what is looked at.
bool is_line_clear(Node *p_viewer, const Variant &p_from, const Variant &p_to, Node *p_other, int64_t p_mask,
		const Array &p_ignored);
