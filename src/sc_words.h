// How summaries and warnings put things into words.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/variant.hpp>

/// A node's name; empty without a node.
godot::String name_of(const godot::Node *p_node);
/// Its last name, "Self", "Parent" and so on; p_otherwise for an empty path.
godot::String name_in_line(const godot::NodePath &p_path, const godot::String &p_otherwise = "Self");
/// max_speed is Max Speed, modulate:a is Modulate A.
godot::String property_in_line(const godot::StringName &p_property);
/// "a float", "a Node", "nothing".
godot::String kind_in_words(const godot::Variant &p_value);
/// A value as a line shows it.
godot::String said(const godot::Variant &p_value);
/// The name, or "(pick one)" in place of an empty one.
godot::String name_or_pick_one(const godot::StringName &p_name);
/// " carrying ..." for an event that carries the variable's value, or this one; empty for one that carries nothing.
godot::String carried_words(const godot::Variant &p_value, const godot::StringName &p_variable);
