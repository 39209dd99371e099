// What the editor knows of the design that a designer works on, beyond what the design says itself: the names that settings
// can be picked from, and what each row of its lists is called.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource.hpp>

using namespace godot;

/// Gives each gap in a design's lists a new object, and the design its own copy of whatever belongs to another one. So designs
/// are to be known before anything is copied out of them, and after each change. Takes a template, or a machine that has its
/// states itself; gives all its states. p_machine: one that has it, if any.
Array know_design(Object *p_design, const Node *p_machine);
/// To be called when another design is shown and whenever something was changed.
/// p_machine: the one that is selected, if any.
void learn_design(Object *p_design, const Node *p_machine = nullptr);
/// What a machine in the editor works on.
Node *edited_target(const Node *p_machine);

/// Lets a setting that holds a name be picked from those of the design. One with a hint of its own stays as it is.
void offer_names(PropertyInfo &r_property);
/// The same for the name of a signal, a method, a property or an animation, of which the setting's node has its own.
void offer_names_of_node(const Object *p_object, PropertyInfo &r_property);
/// Keeps what a row is called out of files, unless a designer has typed it.
void leave_out_given_name(const Resource *p_resource, PropertyInfo &r_property);
