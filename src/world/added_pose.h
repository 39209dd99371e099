// What is added to how a node stands, on top of whatever else moves it: a kick, the bob of a head, a gun that lags behind.
// Changes go on these as on any other property; see world/passing.h. At rest, nothing is added.
#pragma once

#include "world/passing.h"

#include <godot_cpp/classes/node3d.hpp>

/// To the node's own place, turn and size, in their own numbers. A flat node turns by the first one.
const StringName &added_place();
const StringName &added_turn();
const StringName &added_size();
/// How a 3D node is turned before its own turn counts, as a Basis: a wheel rolls, whichever way it is fixed.
const StringName &added_basis();

SCMake plus(const Vector3 &amount);

/// A way in the world as the node's own place would go it.
Vector3 way_in_parent(const Node *node, const Vector3 &way);

/// For a node that only moves along with its parent: where it isn't as it was left, somebody has given it a new place, to
/// which nothing is added yet.
void notice_new_place(Node3D *node);
