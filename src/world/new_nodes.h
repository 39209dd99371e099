// New nodes in a running game: under which node they come, and where they stand.
//
// A place in the world is a Variant: a point (Vector2, Vector3), or a point with a turn (Transform2D, Transform3D), whose
// size is always 1. Nothing at all stands for where the new node's own scene puts it.
#pragma once

#include "common/nodes.h"
#include "sc_machine_base.h"

using namespace godot;

/// The scene being played, as this node sees it: mostly the engine's current one. When a script has put the node's own scene beside a
/// menu, or before it tells the engine of it, it is that one.
Node *scene_with(const Node *p_node);
/// Where new nodes meet this one: the scene being played, or the node's own view when that is part of the scene, such as the
/// small one of a game with large pixels. Null without a scene, and for a node outside of the tree.
Node *scene_around(const Node *p_node);
/// The same; without a scene, the root. Null when asked by a node outside of the tree.
Node *home_of_new_nodes(const Node *p_asking);

/// The node at the path, for new ones to go under. An empty path means the scene being played, and so does one that
/// leads nowhere, which warn is told of.
template <typename F>
Node *parent_for_new_nodes(SCMachineBase *p_machine, const NodePath &p_path, F &&warn) {
	if (!p_path.is_empty()) {
		if (Node *picked = machine_node_at(p_machine, p_path)) {
			return picked;
		}
		warn();
	}
	return home_of_new_nodes(p_machine);
}

/// Where the node stands and how it is turned, moved by the offset in the directions in which it faces. Only 2D and 3D
/// nodes have such a place.
Variant place_at_node(const Node *p_node, const Vector3 &p_offset = Vector3());

/// The engine hurls away two characters that stand in the very same place, such as the halves of a slime. So each new one
/// stands a hair aside of where it was put, which nobody sees.
void stand_a_hair_aside(Node *p_new);

/// Puts a node at a place before it comes under its parent. It keeps its own size: at a point as its parent shows it, with
/// a turn as it is in the world. A place of the other world changes nothing, nor does one under a parent without size, which
/// has no place for it.
void put_new_node(Node *p_node, const Node *p_parent, const Variant &p_place);
