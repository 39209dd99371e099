// Kicks that punches put on a node's place, turn or size, and that springs take off again. What Head Bob puts on a head is
// treated alike.
//
// Whoever adds to these finds the node as it is and changes it by that much: a hero walks on while he shudders. Whoever reads
// where a node belongs, or puts it somewhere outright, does so without the kicks, and they are back on it afterwards:
//
//     const SCWithoutKicks own(node);
//     node->set_position(goal);
#pragma once

#include "kinds/transform/given.h"
#include "kinds/transform/punch.h"

/// For a tween, which passes how much of the kick is to be on the node. A flat node turns by the first number, in radians.
Callable new_kick(const Node *node, SCPunchAction::What what, const Vector3 &kick);

/// Holds the kicks off the node for as long as it lives.
class SCWithoutKicks {
	const SCAsGiven given;
	const uint64_t node;
	const Vector3 bob;

public:
	explicit SCWithoutKicks(const Node *p_node);
	~SCWithoutKicks();
	SCWithoutKicks(const SCWithoutKicks &) = delete;
	SCWithoutKicks &operator=(const SCWithoutKicks &) = delete;
};

template <typename F>
auto without_kicks(const Node *node, F &&read) {
	const SCWithoutKicks own(node);
	return read();
}

/// For a tween, which passes what the property becomes.
Callable set_without_kicks(const Node *node, const NodePath &property);

/// A copy of the node, as it and all under it are without their kicks: no spring would ever take those off the copy. Null when
/// there is none.
Node *copy_without_kicks(Node *p_original);
