// The machines of the edited scene, and what each has to do with the others: they share variables by name, and send each other
// events.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/variant/array.hpp>

#include <map>
#include <vector>

using namespace godot;

/// The scene that is being edited; null when the machine isn't in the tree, or is null itself.
Node *edited_scene_with(const Node *p_machine);
/// A scene's top comes with them, which needn't be one. The scene may be null.
Array machines_in(Node *p_scene);
/// The template of a machine, or the machine that has its states itself.
Object *design_of(Object *p_machine);
Array states_of(const Object *p_design);
/// Not the answers to the machine's own questions, which are for its own transitions.
PackedStringArray events_sent_in(const Array &p_all_states);
/// Whether the text is in a script of the game, or in one that it extends. It may be null.
bool is_in_script(const String &p_text, const Ref<Script> &p_script);
/// Whether such a script names the variable or the event, and so may write or send it.
bool has_script_with(const Object *p_object, const String &p_name);

/// A button, whose press may lead others on.
struct SceneButton {
	uint64_t id = 0;
	/// Or may do so, as far as one can see.
	bool runs_in_pause = false;
	/// By the machines on it: the events that they send.
	std::map<uint64_t, PackedStringArray> sent = {};
	bool operator==(const SceneButton &) const = default;
};
const std::vector<SceneButton> &buttons_in(Node *p_scene);

/// The names of all global variables that the machines of a scene declare.
const PackedStringArray &names_shared_in(Node *p_scene);
/// To be called when some machine may have changed.
void forget_neighbours();
/// Whether a machine with another design than this one fills the global variable, or sends the event by itself: an answer to a
/// question of its own is for its own transitions.
bool is_filled_by_others(const StringName &p_variable, Node *p_scene, const Object *p_design);
bool is_sent_by_others(const StringName &p_event, Node *p_scene, const Object *p_design);
/// Whether a machine with this design may get another value for the variable than the design gives it: one is typed in on a
/// machine, or an action that reaches other machines or a script names it.
bool may_be_set_from_outside(const StringName &p_variable, Node *p_scene, const Object *p_design);
