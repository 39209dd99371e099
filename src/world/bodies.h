// How a body falls.
#pragma once

#include <godot_cpp/classes/node.hpp>

using namespace godot;

/// The project's gravity.
double default_gravity(bool p_is_2d);
bool is_on_floor_of(Object *p_body);
/// No gravity given means the project's.
double gravity_or_default(const Object *p_body, double p_gravity);
/// The same, as much as this body feels of it.
double scaled_gravity(const Object *p_body, double p_gravity);
/// And as much as it feels out of the water in which it swims.
double gravity_out_of_water(const Object *p_body, double p_gravity);
/// Whether the action's Falls lets the body fall; a floating 2D body doesn't, and the designer is told once for a template, also
/// what else comes of it.
bool falls_allowed(Node *p_machine, Object *p_action, const Node *p_body, const char *p_also = "");
