// Where a node belongs, whatever shakes it just now: punches, the bob of a head and the like; see world/added_pose.h.
//
// Whoever adds to a node's place, turn or size finds the node as it is and changes it by that much: a hero walks on while he
// shudders. Whoever reads them as a goal, or sets them outright, does so without the kicks, and they are back on it afterwards:
//
//     const SCWithoutKicks own(node);
//     node->set_position(goal);
#pragma once

#include "world/given.h"
#include "world/passing.h"

#include <godot_cpp/variant/callable.hpp>

/// Holds the kicks off the node for as long as it lives.
class SCWithoutKicks {
	const SCAsGiven given;
	const SCHeldOff kicks;

public:
	explicit SCWithoutKicks(const Node *p_node) : given(p_node), kicks(hold_off_added(p_node)) {}
};

template <typename F>
auto without_kicks(const Node *node, F &&read) {
	const SCWithoutKicks own(node);
	return read();
}

/// For a tween, which passes what the property becomes.
Callable set_without_kicks(const Node *node, const NodePath &property);
