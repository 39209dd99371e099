// Which camera an action means; see the header.
#include "world/cameras.h"

#include "common/helper_of.h"
#include "common/names.h"
#include "common/nodes.h"
#include "sc_native_actions.h"

#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>

bool is_camera(Node *node) { return Object::cast_to<Camera2D>(node) || Object::cast_to<Camera3D>(node); }

Node *camera_showing_game(SCMachineBase *machine) {
	if (!machine->is_inside_tree()) {
		return nullptr;
	}
	const Viewport *view = machine->get_viewport();
	Node *const flat = view->get_camera_2d(), *const deep = view->get_camera_3d();
	const bool flat_first = is_2d_node(machine_target(machine));
	return deep && !(flat && flat_first) ? deep : flat;
}

void draw_in_its_place(Node *camera) {
	if (!Object::cast_to<Camera2D>(camera)) {
		camera->reset_physics_interpolation();
		return;
	}
	// At the end of the frame, since the same state may still limit or zoom it.
	for (const StringName &method : {SC_NAME("reset_physics_interpolation"), SC_NAME("align"),
				 SC_NAME("reset_smoothing"), SC_NAME("force_update_scroll")}) {
		camera->call_deferred(method);
	}
}

const StringName &placed_before() { return SC_NAME("tallowmere_followed"); }

void jump_along(Node *camera) {
	camera->remove_meta(placed_before());
	draw_in_its_place(camera);
}

const Viewport *view_showing(const Node *node, const Viewport *looked_at) {
	Viewport *own = node->get_viewport();
	if (own == looked_at || looked_at->is_ancestor_of(own)) {
		return own;
	}
	const CanvasItem *item = Object::cast_to<CanvasItem>(node);
	const bool shows_it = item ? !item->get_canvas_layer_node() && looked_at->find_world_2d() == own->find_world_2d()
							   : looked_at->get_camera_3d() && looked_at->find_world_3d() == own->find_world_3d();
	return shows_it ? looked_at : own;
}

Vector2 drawn_point(const CanvasItem *item, const Viewport *view) {
	return item->get_viewport() == view ? item->get_global_transform_with_canvas().get_origin()
										: view->get_canvas_transform().xform(item->get_global_transform().get_origin());
}

Vector3 drawn_place(const Node3D *node) {
	// The engine notes on the node that it was asked.
	return const_cast<Node3D *>(node)->get_global_transform_interpolated().origin;
}

std::optional<Vector2> point_seen_by(const Camera3D *camera, const Vector3 &place) {
	const bool is_beside = camera->get_projection() != Camera3D::PROJECTION_ORTHOGONAL &&
			camera->get_camera_transform().xform_inv(place).z == 0;
	return is_beside ? std::nullopt : std::optional(camera->unproject_position(place));
}

SC_NATIVES(cameras) { register_native_helper("draw_in_its_place", &helper_of<&draw_in_its_place>); }
