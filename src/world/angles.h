// How a 3D node's rotation is told in tip, turn and roll.
//
// Each rotation has two such names. A node tells the one whose tip is a quarter turn at most: once it is tipped further, it
// says that it is turned and rolled by half a turn. What goes on turning it has to know both. In another rotation order than the
// usual one, another axis takes the part of the tip.
#pragma once

#include "common/values.h"

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/core/math.hpp>

using namespace godot;

/// The axis between the two others: the one whose angle a node tells only up to a quarter turn.
inline int middle_axis(EulerOrder p_order) {
	constexpr int AXES[] = {1, 2, 0, 2, 0, 1};
	return AXES[p_order];
}

/// The same rotation by its other name. In radians, as everything here.
inline Vector3 told_otherwise(const Vector3 &p_angles, EulerOrder p_order = EULER_ORDER_YXZ) {
	constexpr float HALF_TURN = FULL_TURN / 2;
	const int middle = middle_axis(p_order);
	Vector3 other = p_angles + Vector3(HALF_TURN, HALF_TURN, HALF_TURN);
	other[middle] = HALF_TURN - p_angles[middle];
	return other;
}

/// The same rotation by that one of its names that is rolled nearly as the other angles are.
inline Vector3 told_like(const Vector3 &p_other, const Vector3 &p_angles, EulerOrder p_order = EULER_ORDER_YXZ) {
	const int outer = middle_axis(p_order) == 2 ? 1 : 2;
	const float roll = (float)Math::angle_difference(p_other[outer], p_angles[outer]);
	return std::abs(roll) > (float)FULL_TURN / 4 ? told_otherwise(p_angles, p_order) : p_angles;
}

/// The name under which a node stands upright or is tipped over, and isn't rolled over: the one that turning goes on from.
inline Vector3 told_without_rolling(const Vector3 &p_angles, EulerOrder p_order = EULER_ORDER_YXZ) {
	return told_like(Vector3(), p_angles, p_order);
}

/// Whether the node is turned by these angles, whatever it calls them.
inline bool stands_in(const Node3D *p_node, const Vector3 &p_angles) {
	return p_node->get_rotation() == p_angles ||
			p_node->get_basis().orthonormalized().is_equal_approx(
					Basis::from_euler(p_angles, p_node->get_rotation_order()));
}
