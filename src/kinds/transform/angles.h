// How a 3D node's rotation is told in tip, turn and roll.
//
// Each rotation has two such names. A node tells the one whose tip is a quarter turn at most: once it is tipped further, it
// says that it is turned and rolled by half a turn. What goes on turning it has to know both.
#pragma once

#include "common/values.h"

#include <godot_cpp/variant/vector3.hpp>

/// The same rotation by its other name. In radians, as everything here.
inline godot::Vector3 told_otherwise(const godot::Vector3 &p_angles) {
	constexpr float HALF_TURN = FULL_TURN / 2;
	return godot::Vector3(HALF_TURN - p_angles.x, p_angles.y + HALF_TURN, p_angles.z + HALF_TURN);
}

/// The name under which a node stands upright or is tipped over, and isn't rolled over: the one that turning goes on from.
inline godot::Vector3 told_without_rolling(const godot::Vector3 &p_angles) {
	return std::abs(p_angles.z) > (float)FULL_TURN / 4 ? told_otherwise(p_angles) : p_angles;
}
