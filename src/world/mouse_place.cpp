// Asks the add-on's mouse script.
#include "world/mouse_place.h"

#include "common/addon_script.h"
#include "common/helper_of.h"
#include "common/names.h"
#include "common/nodes.h"
#include "sc_native_actions.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/sub_viewport_container.hpp>

#include <utility>

Vector2 mouse_on_screen(Viewport *p_viewport) {
	return p_viewport ? to_vector2(mouse_script.call(SC_NAME("on_screen"), p_viewport)) : Vector2();
}

Vector2 mouse_in_2d(Viewport *p_viewport) {
	return p_viewport ? to_vector2(mouse_script.call(SC_NAME("in_2d"), p_viewport)) : Vector2();
}

Vector2 mouse_in_2d(const CanvasItem *p_item) {
	return p_item->get_canvas_transform().affine_inverse().xform(mouse_on_screen(p_item->get_viewport()));
}

Variant mouse_in_3d(Camera3D *p_camera, double p_height, int64_t p_layers) {
	return mouse_script.call(SC_NAME("in_3d"), p_camera, p_height, p_layers);
}

Variant mouse_on_ground(Camera3D *p_camera, double p_height) {
	return mouse_script.call(SC_NAME("on_ground"), p_camera, p_height);
}

Variant aimed_at_with_mouse(Node3D *p_aiming, bool p_tips) {
	return mouse_script.call(SC_NAME("aimed_at"), p_aiming, p_tips);
}

bool is_beside_view(const Viewport *p_view, const Vector2 &p_spot) {
	return Object::cast_to<SubViewportContainer>(p_view->get_parent()) && !p_view->get_visible_rect().has_point(p_spot);
}
SC_NATIVES(mouse_place) { register_native_helper("is_beside_view", &helper_of<&is_beside_view>); }

bool is_in_2d_game(Node *p_node) { return mouse_script.call(SC_NAME("is_2d_game"), p_node); }

Node *node_under_mouse(Node *p_body, int64_t p_layers) {
	return Object::cast_to<Node2D>(p_body) ? seen_first(mouse_script.call(SC_NAME("all_2d"), p_body, p_layers))
										   : live_node(mouse_script.call(SC_NAME("under"), p_body, p_layers));
}

Dictionary mouse_hit_on(Node3D *p_body) { return mouse_script.call(SC_NAME("hit_on"), p_body); }

bool is_mouse_over(Node *p_node) { return mouse_script.call(SC_NAME("is_over"), p_node); }
bool is_node_at(Node *p_node, const Vector2 &p_in_window) {
	return mouse_script.call(SC_NAME("is_over"), p_node, p_in_window);
}

int canvas_layer_of(const CanvasItem *item) {
	const CanvasLayer *layer = item->get_canvas_layer_node();
	return layer ? layer->get_layer() : 0;
}

static int height_in_layer(const CanvasItem *item) {
	int height = item->get_z_index();
	while (item->is_z_relative() && (item = Object::cast_to<CanvasItem>(item->get_parent()))) {
		height += item->get_z_index();
	}
	return height;
}

bool is_drawn_above(const CanvasItem *item, CanvasItem *other) {
	const auto place = [](const CanvasItem *each) { return std::pair(canvas_layer_of(each), height_in_layer(each)); };
	const auto here = place(item), there = place(other);
	return here == there ? item->is_greater_than(other) : here > there;
}

CanvasItem *seen_first(const Array &p_colliders) {
	CanvasItem *first = nullptr;
	for (int64_t i = 0; i < p_colliders.size(); i++) {
		CanvasItem *item = Object::cast_to<CanvasItem>(live_node(p_colliders[i]));
		const bool is_area = Object::cast_to<Area2D>(item), is_first_area = Object::cast_to<Area2D>(first);
		if (item && (!first || (is_area == is_first_area ? is_drawn_above(item, first) : is_first_area))) {
			first = item;
		}
	}
	return first;
}
