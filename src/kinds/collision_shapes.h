// The collision shapes that lie in a node, and the bodies that rest on them.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/typed_array.hpp>

/// The node itself, if it is one, and all below it, also those of other bodies inside.
godot::TypedArray<godot::Node> all_shapes_in(godot::Node *p_node);
/// A body that has come to rest sleeps, and goes on hanging in the air when what it lies on goes. So wake what touches
/// these shapes before they go or are switched off.
void wake_what_rests_on(const godot::Array &p_shapes);
