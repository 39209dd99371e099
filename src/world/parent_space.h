// In which space a node tells its own place, turn and size: that of its parent, unless it is on Top Level.
#pragma once

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/node3d.hpp>

#include <algorithm>

using namespace godot;

/// Below the parent that the node has or is to get. A 3D node's parent needs to be in the tree.
inline Transform2D space_of_parent(const CanvasItem *p_node, const Node *p_parent) {
	const auto *parent = p_node->is_set_as_top_level() ? nullptr : Object::cast_to<CanvasItem>(p_parent);
	return parent ? parent->get_global_transform() : Transform2D();
}
inline Transform3D space_of_parent(const Node3D *p_node, const Node *p_parent) {
	const auto *parent = p_node->is_set_as_top_level() ? nullptr : Object::cast_to<Node3D>(p_parent);
	return parent ? parent->get_global_transform() : Transform3D();
}
template <typename N>
auto space_of_parent(const N *p_node) {
	return space_of_parent(p_node, p_node->get_parent());
}

/// Whether a space is squashed so flat that no place in the world has an answer in it. The engine keeps a 2D node that is
/// scaled to 0 at 0.00001, which the nodes above it may enlarge.
template <typename V>
bool is_flat(float p_determinant, std::initializer_list<V> p_axes) {
	constexpr float SHORTEST = 0.0001f;
	return p_determinant == 0 ||
			std::any_of(p_axes.begin(), p_axes.end(), [](const V &axis) { return axis.length() < SHORTEST; });
}
inline bool is_flat(const Transform2D &p_space) { return is_flat(p_space.determinant(), {p_space[0], p_space[1]}); }
inline bool is_flat(const Transform3D &p_space) {
	const Basis &axes = p_space.basis;
	return is_flat(axes.determinant(), {axes.get_column(0), axes.get_column(1), axes.get_column(2)});
}
