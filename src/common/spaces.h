// In which space a node tells its own place, turn and size: that of its parent, unless it is on Top Level.
#pragma once

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/node3d.hpp>

/// Below the parent that the node has or is to get. A 3D node's parent needs to be in the tree.
inline godot::Transform2D space_of_parent(const godot::CanvasItem *p_node, const godot::Node *p_parent) {
	const auto *parent = p_node->is_set_as_top_level() ? nullptr : godot::Object::cast_to<godot::CanvasItem>(p_parent);
	return parent ? parent->get_global_transform() : godot::Transform2D();
}
inline godot::Transform3D space_of_parent(const godot::Node3D *p_node, const godot::Node *p_parent) {
	const auto *parent = p_node->is_set_as_top_level() ? nullptr : godot::Object::cast_to<godot::Node3D>(p_parent);
	return parent ? parent->get_global_transform() : godot::Transform3D();
}
template <typename N>
auto space_of_parent(const N *p_node) {
	return space_of_parent(p_node, p_node->get_parent());
}
