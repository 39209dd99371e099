// How values, nodes and settings are put into words: in summaries, warnings, file names and on the screen.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/variant.hpp>

using namespace godot;

class SCMachineBase;

// ---- Values ----

/// A value as a game shows it.
String text_of(const Variant &p_value);
/// A value within a sentence: a colour comes with its opacity.
String said(const Variant &p_value);
/// In a form such as "m:ss left", "%", "0.00" or "000". An unknown form changes nothing.
String shown_as(const Variant &p_value, const String &p_how);
/// Fills placeholders such as {score} or {time:m:ss} from p_also and the machine's variables, {target} with the node's
/// name. What nobody knows stays as it is.
String fill_in(const String &p_line, SCMachineBase *p_machine, const Node *p_target, const Dictionary &p_also);
/// The same for words that the node shows, in the player's language. The translation is that of the words as they were written,
/// which may be a mere key, such as COINS. What has no placeholder stays as it is, since the engine translates it, and again once
/// the player picks another language.
String fill_in_translated(const String &p_line, SCMachineBase *p_machine, const Node *p_target, const Node *p_shown_by);
/// "a float", "a Node", "nothing".
String kind_in_words(const Variant &p_value);
String type_in_words(Variant::Type p_type);

// ---- Parts of a summary ----

/// What stands for a name that is still to be picked.
inline String not_picked() { return "(pick one)"; }
/// What a node setting gets when its variable holds no node.
inline NodePath no_node() { return NodePath("__no_node__"); }
/// A node's name; empty without a node.
String name_of(const Node *p_node);
/// Its last name, "Self", "Parent" and so on; p_otherwise for an empty path.
String name_in_line(const NodePath &p_path, const String &p_otherwise = "Self");
/// max_speed is Max Speed, modulate:a is Modulate A.
String property_in_line(const StringName &p_property);
/// The name, or "(pick one)" in place of an empty one.
String name_or_pick_one(const StringName &p_name);
/// " carrying ..." for an event that carries the variable's value, or this one; empty for one that carries nothing.
String carried_words(const Variant &p_value, const StringName &p_variable);

// ---- Parts of a warning ----

/// What to do about a variable that a machine doesn't have; begins a sentence.
String how_to_declare(const StringName &p_variable);

/// The item that a value is or, for a stack out of an inventory, holds. Null for anything else.
Object *item_held_in(const Variant &p_value);
