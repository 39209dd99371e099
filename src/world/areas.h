// Areas that a designer marks out with a collision shape, for things to appear in. An area is flat: in 3D it lies level
// with the middle of its shape.
#pragma once

#include <godot_cpp/classes/node.hpp>

#include <optional>

struct SCArea {
	/// The collision shape's node. It stands in the tree.
	const godot::Node *shape;
	/// From the middle to the edges, across and along, as the shape measures itself.
	godot::Vector2 half_size;
	bool is_round = false;

	/// Any spot in it, each as likely as the others; measured like half_size.
	godot::Vector2 random_spot() const;
	/// Where in the world that is: a Vector2, or a Vector3 in a 3D world.
	godot::Variant place_of(const godot::Vector2 &p_spot) const;
};

/// The collision shape that the node is or has: the first one below it, and one in 3D before one in 2D.
godot::Node *area_shape_of(godot::Node *p_holder);
/// Nothing for a shape that isn't a box, sphere, cylinder, capsule, rectangle or circle.
std::optional<SCArea> area_of_shape(const godot::Node *p_shape);
