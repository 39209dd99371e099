// What comes and goes on top of where a node is, such as the kick of a gun that sways.
#pragma once

#include "common/names.h"

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/core/math.hpp>

// Kinds are written in the engine's types throughout.
using namespace godot;

/// On a node that Head Bob moves.
inline const StringName &bob_key() { return SC_NAME("tallowmere_head_bob"); }
/// What either has added to the node's position.
inline const StringName &added_offset_key() { return SC_NAME("offset"); }

/// On a node that Weapon Sway moves. Where it finds the node elsewhere than it has left it, the node has got a new place.
inline const StringName &sway_key() { return SC_NAME("tallowmere_weapon_sway"); }
inline const StringName &left_at_key() { return SC_NAME("written"); }

/// Runs what adds something to the node's position that will come off again, and so is no new place.
template <typename F>
void add_to_place(Node *node, F &&add) {
	const Node3D *swaying = node->has_meta(sway_key()) ? Object::cast_to<Node3D>(node) : nullptr;
	if (!swaying) {
		add();
		return;
	}
	Dictionary sway = node->get_meta(sway_key());
	const Vector3 before = swaying->get_position();
	add();
	sway[left_at_key()] = (Vector3)sway[left_at_key()] + (swaying->get_position() - before);
}

/// Where a swaying node belongs. Along an axis on which something else has placed it since, that is where it is.
inline Vector3 place_without_sway(const Node3D *held, const Dictionary &sway) {
	Vector3 place = held->get_position();
	const Vector3 offset = sway.get(added_offset_key(), Vector3()), left_at = sway.get(left_at_key(), place);
	for (int axis = 0; axis < 3; axis++) {
		if (Math::is_equal_approx(place[axis], left_at[axis])) {
			place[axis] -= offset[axis];
		}
	}
	return place;
}
