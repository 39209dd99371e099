// Which camera an action means; see the header.
#include "world/cameras.h"

#include "common/names.h"
#include "common/nodes.h"
#include "common/values.h"
#include "world/drawn.h"

#include <godot_cpp/classes/viewport.hpp>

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

void keep_where_picture_follows(Camera2D *camera) {
	if (!camera->is_current() || !camera->is_limit_enabled()) {
		return;
	}
	const Vector2 shown = camera->get_viewport()->get_visible_rect().size / camera->get_zoom();
	const bool is_centred = camera->get_anchor_mode() == Camera2D::ANCHOR_MODE_DRAG_CENTER;
	const float turn = camera->is_ignoring_rotation() ? 0 : camera->get_global_rotation();
	const Vector2 before = is_centred ? (shown / 2).rotated(turn) : Vector2(), behind = shown - before;
	const bool lags[] = {
			is_centred && camera->is_drag_horizontal_enabled(), is_centred && camera->is_drag_vertical_enabled()};
	const auto lag = [&](int axis, Side side) {
		return lags[axis] ? shown[axis] / 2 * camera->get_drag_margin(side) : 0;
	};
	const Vector2 place = camera->get_global_position();
	Vector2 kept = place;
	for (const int axis : {0, 1}) {
		const Side low = axis == 0 ? SIDE_LEFT : SIDE_TOP, high = axis == 0 ? SIDE_RIGHT : SIDE_BOTTOM;
		const float least = (float)camera->get_limit(low) + before[axis] - lag(axis, low);
		const float most = (float)camera->get_limit(high) - behind[axis] + lag(axis, high);
		// In a level that is smaller than the picture, nothing moves that.
		kept[axis] = std::max(least, std::min(place[axis], most));
	}
	if (kept != place) {
		camera->set_global_position(kept);
	}
}
