// How values, nodes and settings are put into words: in summaries, warnings, file names and on the screen.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/variant.hpp>

class SCMachineBase;

// ---- Values ----

/// A value as a game shows it.
godot::String text_of(const godot::Variant &p_value);
/// A value within a sentence: a colour comes with its opacity.
godot::String said(const godot::Variant &p_value);
/// In a form such as "m:ss left", "%", "0.00" or "000". An unknown form changes nothing.
godot::String shown_as(const godot::Variant &p_value, const godot::String &p_how);
/// Fills placeholders such as {score} or {time:m:ss} from p_also and the machine's variables, {target} with the node's
/// name. What nobody knows stays as it is.
godot::String fill_in(const godot::String &p_line, SCMachineBase *p_machine, const godot::Node *p_target,
		const godot::Dictionary &p_also);
/// "a float", "a Node", "nothing".
godot::String kind_in_words(const godot::Variant &p_value);

// ---- Parts of a summary ----

/// What stands for a name that is still to be picked.
inline godot::String not_picked() { return "(pick one)"; }
/// What a node setting gets when its variable holds no node.
inline godot::NodePath no_node() { return godot::NodePath("__no_node__"); }
/// A node's name; empty without a node.
godot::String name_of(const godot::Node *p_node);
/// Its last name, "Self", "Parent" and so on; p_otherwise for an empty path.
godot::String name_in_line(const godot::NodePath &p_path, const godot::String &p_otherwise = "Self");
/// max_speed is Max Speed, modulate:a is Modulate A.
godot::String property_in_line(const godot::StringName &p_property);
/// The name, or "(pick one)" in place of an empty one.
godot::String name_or_pick_one(const godot::StringName &p_name);
/// " carrying ..." for an event that carries the variable's value, or this one; empty for one that carries nothing.
godot::String carried_words(const godot::Variant &p_value, const godot::StringName &p_variable);

/// Whether the object is one of the add-on's items.
bool is_item(const godot::Object *p_object);
