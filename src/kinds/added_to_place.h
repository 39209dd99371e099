// What comes and goes on top of where a node is, such as the kick of a gun that sways.
#pragma once

#include "common/names.h"

#include <godot_cpp/classes/node3d.hpp>

// Kinds are written in the engine's types throughout.
using namespace godot;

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
