// Areas that a designer marks out with a collision shape, for things to appear in. An area is flat: in 3D it lies level
// with the middle of its shape.
#pragma once

#include <godot_cpp/classes/node.hpp>

#include <optional>

using namespace godot;

struct SCArea {
	/// The collision shape's node. It stands in the tree.
	const Node *shape;
	/// From the middle to the edges, across and along, as the shape measures itself.
	Vector2 half_size;
	bool is_round = false;

	/// Any spot in it, each as likely as the others; measured like half_size.
	Vector2 random_spot() const;
	/// Where in the world that is: a Vector2, or a Vector3 in a 3D world.
	Variant place_of(const Vector2 &p_spot) const;
};

/// The collision shape that the node is or has: the first one below it, and one in 3D before one in 2D.
Node *area_shape_of(Node *p_holder);
/// Nothing for a shape that isn't a box, sphere, cylinder, capsule, rectangle or circle.
std::optional<SCArea> area_of_shape(const Node *p_shape);
