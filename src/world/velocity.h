// How fast bodies move, and what a push, a way or a speed in a node's own axes is in the world (Local Space).
#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>

#include <optional>

using namespace godot;

/// A Vector2 or Vector3; nil for what is neither a character body nor a rigid body.
Variant velocity_of(Object *body);
/// False for what has no velocity.
bool set_velocity_of(Object *body, const Variant &velocity);

/// Gives a rigid body this push, which makes it as fast as its mass says. The engine itself goes by the mass that the
/// body had in its last physics step, and a new one flies off as if it had 1 kg.
void shove(RigidBody2D *body, const Vector2 &push);
void shove(RigidBody3D *body, const Vector3 &push);

/// The engine slides and pushes a body for one physics frame at a time, but with an Update Interval a step stands for
/// several: so many. Outside of the physics frames it is always one.
double frames_in(const Node *body, double seconds);

// ---- Arriving ----

/// In this physics frame, a machine sends something on at this velocity, a Vector2 or Vector3, as it has done or goes on doing
/// for so many seconds.
void note_sent_on(const Node *node, const Variant &velocity, double seconds);
/// The last bit of the way on which something came to where it is: as a machine sent it until a moment ago, even if a wall has
/// thrown it back since, or as its own script's velocity says. It is long enough to reach out of a wall of which the thing has
/// only just been told, and never begins before its start. Nil when nobody knows.
Variant way_of_arrival(const Node *node);

// ---- Walking ----

/// How fast a node goes by the velocity that it has or that its script declares. In 3D only over the ground, so that
/// neither a fall nor a jump counts as walking. Nothing for a node without a velocity.
std::optional<double> walking_speed_of(const Node *node);
/// What is faster than this walks; below it a character only settles.
double slowest_walk_of(const Node *node);

// ---- Own axes ----

/// A push or a speed that was told in the node's own axes, as it is in the world. In 2D it is only turned, in 3D a bigger
/// node gives more.
Vector2 push_from(const Node2D *node, const Vector2 &push);
Vector3 push_from(const Node3D *node, const Vector3 &push);
/// A direction to look or throw in, told in the node's own axes, as it is in the world. Size doesn't matter, and for a
/// mirrored node it is mirrored.
Vector2 way_from(const Node2D *node, const Vector2 &way);
Vector3 way_from(const Node3D *node, const Vector3 &way);
/// A velocity in the world, as the node sees it in its own axes.
Vector2 speed_seen_from(const Node2D *node, const Vector2 &speed);
Vector3 speed_seen_from(const Node3D *node, const Vector3 &speed);
