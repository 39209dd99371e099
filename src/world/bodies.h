// Which way a node faces and how a body falls.
#pragma once

#include <godot_cpp/classes/node2d.hpp>

// ---- Facing ----

/// The node's own mark, or that of the nearest of its three parents.
bool faces_left(const godot::Node *p_node);
/// Marks the node and turns the pictures right under it.
void set_faces_left(godot::Node *p_node, bool p_left);

/// What counts as the front of a mirrored 2D node; of any other it is the x axis. Measure and turn by the same one.
enum class SCFront {
	/// Where it looked before it was mirrored by its width: what nodes turn, move and shoot by.
	AHEAD,
	/// The x axis as it is drawn: what creatures turn to their goal.
	X_AXIS,
};
/// The angle in the world at which it looks.
double facing_angle_2d(const godot::Node2D *p_node, SCFront p_front = SCFront::AHEAD);
/// The same for one that may be marked to face left; nothing looks at 0.
double marked_facing_angle_2d(const godot::Node2D *p_node);
/// The rotation with which it looks at that angle, on the short way from the one it has. A node on something without any
/// size can't look anywhere and stays as it is.
double rotation_to_face_2d(const godot::Node2D *p_node, double p_angle, SCFront p_front = SCFront::AHEAD);
/// Turns a node by this share of the way to a direction, a 3D node about the upright axis. One seen from the side only
/// turns round, and any other kind of node doesn't turn.
void turn_toward(
		godot::Node *p_node, const godot::Variant &p_direction, double p_share, SCFront p_front = SCFront::AHEAD);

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
