// Asks the add-on's mouse script.
#include "world/mouse_place.h"

#include "common/addon_script.h"
#include "common/names.h"
#include "common/nodes.h"

#include <godot_cpp/classes/node2d.hpp>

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

bool is_in_2d_game(Node *p_node) { return mouse_script.call(SC_NAME("is_2d_game"), p_node); }

Node *node_under_mouse(Node *p_body, int64_t p_layers) {
	const bool is_flat = Object::cast_to<Node2D>(p_body);
	return live_node(mouse_script.call(is_flat ? SC_NAME("picked_2d") : SC_NAME("under"), p_body, p_layers));
}

bool is_mouse_over(Node *p_node) { return mouse_script.call(SC_NAME("is_over"), p_node); }
bool is_node_at(Node *p_node, const Vector2 &p_in_window) {
	return mouse_script.call(SC_NAME("is_over"), p_node, p_in_window);
}
