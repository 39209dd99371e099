// Which camera an action means; see the header.
#include "world/cameras.h"
#include "world/drawn.h"

#include "common/names.h"
#include "common/nodes.h"
#include "common/values.h"
#include "world/drawn.h"

#include <algorithm>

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

const StringName &placed_before() { return SC_NAME("tallowmere_followed"); }

void jump_along(Node *camera) {
	camera->remove_meta(placed_before());
	draw_in_its_place(camera);
}

static bool has_perspective(const Camera3D *camera) {
	return camera->get_projection() == Camera3D::PROJECTION_PERSPECTIVE;
}

double view_width(const Camera3D *camera) { return has_perspective(camera) ? camera->get_fov() : camera->get_size(); }

void set_view_width(Camera3D *camera, double width) {
	constexpr double LEAST_SIZE = 0.001, MOST_SIZE = 1e6;
	const double finite = finite_or_zero(width);
	if (has_perspective(camera)) {
		camera->set_fov((float)std::clamp(finite, 1.0, 179.0));
	} else {
		camera->set_size((float)std::clamp(finite, LEAST_SIZE, MOST_SIZE));
	}
}
