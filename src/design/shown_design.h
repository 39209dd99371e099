// What the editor knows of the design that a designer works on, beyond what the design says itself: the names that settings
// can be picked from, and what each row of its lists is called.
#pragma once

#include <godot_cpp/classes/resource.hpp>

using namespace godot;

/// To be called when another design is shown and whenever something was changed. Takes a template, or a machine that has its
/// states itself. Each gap in its lists gets a new object, and a first state that is only a copy of one in the list becomes
/// that one.
void learn_design(Object *p_design);

/// Lets a setting that holds a name be picked from those of the design. One with a hint of its own stays as it is.
void offer_names(PropertyInfo &r_property);
/// Keeps what a row is called out of files, unless a designer has typed it.
void leave_out_given_name(const Resource *p_resource, PropertyInfo &r_property);
