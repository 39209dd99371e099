// What the editor knows of the design that a designer works on, beyond what the design says itself: the names that settings
// can be picked from, and what each row of its lists is called.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource.hpp>

using namespace godot;

/// To be called when another design is shown and whenever something was changed.
/// p_states: all that it has. p_machine: the one that is selected, if any.
void learn_design(Object *p_design, const Array &p_states, const Node *p_machine);
/// What a machine in the editor works on.
Node *edited_target(const Node *p_machine);

/// Lets a setting that holds a name be picked from those of the design. One with a hint of its own stays as it is.
void offer_names(PropertyInfo &r_property);
/// The same for the name of a signal, a method, a property or an animation, of which the setting's node has its own.
void offer_names_of_node(const Object *p_object, PropertyInfo &r_property);
/// Empty for a row that only has the name that it is given here.
String typed_name(const Resource *p_resource);
/// Keeps what a row is called out of files, unless a designer has typed it.
void leave_out_given_name(const Resource *p_resource, PropertyInfo &r_property);
