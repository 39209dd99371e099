// Which way a node faces and how a body falls.
#pragma once

#include <godot_cpp/classes/node.hpp>

// ---- Facing ----

/// The node's own mark, or that of the nearest of its three parents.
bool faces_left(const godot::Node *p_node);
/// Marks the node and turns the pictures right under it.
void set_faces_left(godot::Node *p_node, bool p_left);

// ---- Falling ----

/// The project's gravity.
double default_gravity(bool p_is_2d);
bool is_on_floor_of(godot::Object *p_body);
/// No gravity given means the project's.
double gravity_or_default(const godot::Object *p_body, double p_gravity);
/// The same, as much as this body feels of it.
double scaled_gravity(const godot::Object *p_body, double p_gravity);
/// Whether the action's Falls lets the body fall; a floating 2D body doesn't, and the designer is told.
bool falls_allowed(godot::Node *p_machine, godot::Object *p_action, const godot::Node *p_body);
