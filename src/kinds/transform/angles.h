// How a 3D node's rotation is told in tip, turn and roll.
//
// Each rotation has two such names. A node tells the one whose tip is a quarter turn at most: once it is tipped further, it
// says that it is turned and rolled by half a turn. What goes on turning it has to know both.
#pragma once

#include "common/values.h"

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/core/math.hpp>

/// The same rotation by its other name. In radians, as everything here.
inline godot::Vector3 told_otherwise(const godot::Vector3 &p_angles) {
	constexpr float HALF_TURN = FULL_TURN / 2;
	return godot::Vector3(HALF_TURN - p_angles.x, p_angles.y + HALF_TURN, p_angles.z + HALF_TURN);
}

/// The same rotation by that one of its names that is rolled nearly as the other angles are.
inline godot::Vector3 told_like(const godot::Vector3 &p_other, const godot::Vector3 &p_angles) {
	const float roll = (float)godot::Math::angle_difference(p_other.z, p_angles.z);
	return std::abs(roll) > (float)FULL_TURN / 4 ? told_otherwise(p_angles) : p_angles;
}

/// The name under which a node stands upright or is tipped over, and isn't rolled over: the one that turning goes on from.
inline godot::Vector3 told_without_rolling(const godot::Vector3 &p_angles) {
	return told_like(godot::Vector3(), p_angles);
}

/// Whether the node is turned by these angles, whatever it calls them.
inline bool stands_in(const godot::Node3D *p_node, const godot::Vector3 &p_angles) {
	return p_node->get_rotation() == p_angles ||
			p_node->get_basis().orthonormalized().is_equal_approx(
					godot::Basis::from_euler(p_angles, p_node->get_rotation_order()));
}
