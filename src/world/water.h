// Water: an Area2D or an Area3D, by its place in a setting or by the group "water". Whatever it covers is water, and its
// surface is the top of the upright box around its shapes.
#pragma once

#include "sc_machine_base.h"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>

#include <vector>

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

// ---- Who is in which water ----

/// The water that a setting means, and what is wrong with it.
struct SCWaters {
	/// What water_problem_in_words has words for.
	enum Problem : int { NONE = -1, NO_WATER, NOT_WATER, NOT_MONITORING, NO_PLACE };

	std::vector<Node *> all;
	Problem problem = NONE;
	/// The node that the problem is about, if there is one.
	Node *about = nullptr;
};
/// The water at the path, or without a path all water in the level.
SCWaters waters_at(SCMachineBase *machine, const NodePath &path);
String water_problem_in_words(int problem, const Node *about);

/// A 2D or 3D node in the tree.
bool can_be_in_water(const Node *node);
/// Whether the water covers a body or an area, as the engine found in the last physics step.
bool is_covered(Node *water, Node *thing);

/// Heights in the world, the higher the greater, in 2D too.
struct SCWaterLevels {
	double surface;
	double feet;
	double head;
};
/// False for a node that isn't in that water.
bool measure_in_water(Node *who, Node *water, SCWaterLevels &r_levels);
