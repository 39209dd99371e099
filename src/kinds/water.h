// Water: an Area2D or an Area3D, by its place in a setting or by the group "water". Whatever it covers is water, and its
// surface is the top of the upright box around its shapes.
#pragma once

#include "sc_machine_base.h"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>

#include <vector>

// Kinds are written in the engine's types throughout.
using namespace godot;

/// The node itself when it is an area, else the first area of the group "water" right below it; null without one.
Node *water_of(Node *node);
/// Only such water can tell who is in it.
bool is_monitoring(const Node *water);
/// All water in the machine's level that can tell who is in it.
std::vector<Node *> waters_in_level(const SCMachineBase *machine);

/// Water that looks at the first layer alone misses a body that isn't on it, and is told to look at the body's layers too.
/// It knows who is there from the next physics step on.
void let_water_notice(Node *water, const Node *body);

/// The upright box around the shapes of a body or an area, those that are switched on. False without any; the box then
/// stays as it was.
bool box_of_shapes(CollisionObject2D *object, Rect2 &r_box);
bool box_of_shapes(CollisionObject3D *object, AABB &r_box);
