// Which camera an action means; see the header.
#include "world/cameras.h"

#include "common/nodes.h"

#include <godot_cpp/classes/viewport.hpp>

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

Vector3 drawn_place(const Node3D *node) {
	// The engine notes on the node that it was asked.
	return const_cast<Node3D *>(node)->get_global_transform_interpolated().origin;
}

std::optional<Vector2> point_seen_by(const Camera3D *camera, const Vector3 &place) {
	const bool is_beside = camera->get_projection() != Camera3D::PROJECTION_ORTHOGONAL &&
			camera->get_camera_transform().xform_inv(place).z == 0;
	return is_beside ? std::nullopt : std::optional(camera->unproject_position(place));
}
