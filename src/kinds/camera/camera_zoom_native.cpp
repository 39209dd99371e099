// What Camera Zoom does while a machine runs. Of several that zoom a camera, the one that came last does.
#include "common/by_object.h"
#include "common/ids.h"
#include "kinds/action_shapes.h"
#include "kinds/camera/camera_zoom.h"
#include "world/cameras.h"

#include <godot_cpp/core/math.hpp>

#include <algorithm>
#include <cmath>

namespace {

/// The number of the last zoom that each camera got.
SCByObject<int64_t> &last_zooms() {
	static auto *const all = new SCByObject<int64_t>;
	return *all;
}

int64_t new_zoom(const Node *camera) {
	static int64_t last = 0;
	return last_zooms().of(camera->get_instance_id()) = ++last;
}
bool is_outdated(int64_t number, const Node *camera) {
	const int64_t *last = last_zooms().find(camera->get_instance_id());
	return last && *last > number;
}

double zoom_of(Node *camera) {
	const Camera3D *deep = Object::cast_to<Camera3D>(camera);
	return deep ? view_width(deep) : Object::cast_to<Camera2D>(camera)->get_zoom().x;
}

void zoom(Node *camera, double value) {
	if (Camera3D *deep = Object::cast_to<Camera3D>(camera)) {
		set_view_width(deep, value);
	} else if (Camera2D *flat = Object::cast_to<Camera2D>(camera)) {
		// There is none from which it could come back.
		if (std::isfinite(value) && !Math::is_zero_approx(value)) {
			flat->set_zoom(Vector2((float)value, (float)value));
		}
	}
}

/// Has so many of the game's pixels fill the height of the view. Only a Camera2D can.
void fit(Node *camera, double height, bool in_whole_steps) {
	Camera2D *flat = Object::cast_to<Camera2D>(camera);
	if (!flat || !flat->is_inside_tree()) {
		return;
	}
	double closeness = flat->get_viewport_rect().size.y / height;
	if (in_whole_steps) {
		closeness = std::max(std::floor(closeness), 1.0);
	}
	if (!flat->get_zoom().is_equal_approx(Vector2((float)closeness, (float)closeness))) {
		zoom(flat, closeness);
	}
}

struct CameraZoom final : SCNativeAction {
	using enum SCCameraZoomAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const double duration = SC_SETTING(action, duration);
		const double height = SC_SETTING(action, show_height);
		const bool in_whole_steps = SC_SETTING(action, whole_steps);
		const double typed_in = SC_SETTING(action, to);
		const StringName to_variable = SC_SETTING(action, to_variable);
		const auto warn = [&](int which, Node *named) {
			action->call(SC_NAME("_warn_zoom"), machine, index, which, named);
		};
		Node *camera = picked_camera(
				machine, SC_SETTING(action, camera_path), [&](Node *other) { warn(NOT_A_CAMERA, other); });
		if (!camera) {
			warn(NO_CAMERA, nullptr);
			machine->finish(index);
			return;
		}
		Dictionary memory = machine->slot(index);
		memory[SC_NAME("number")] = new_zoom(camera);
		if (height > 0) {
			fit(camera, height, in_whole_steps);
		} else {
			const double goal = number_or_variable(machine, typed_in, to_variable);
			if (duration > 0) {
				memory[SC_NAME("camera")] = camera->get_instance_id();
				memory[SC_NAME("from")] = zoom_of(camera);
				memory[SC_NAME("goal")] = goal;
				memory[SC_NAME("time")] = 0.0;
				return;
			}
			zoom(camera, goal);
		}
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		const double height = SC_SETTING(action, show_height);
		Dictionary memory = machine->slot(index);
		const int64_t number = memory.get(SC_NAME("number"), 0);
		if (height > 0) {
			Node *camera = picked_camera(machine, SC_SETTING(action, camera_path), [](Node *) {});
			if (camera && !is_outdated(number, camera)) {
				fit(camera, height, SC_SETTING(action, whole_steps));
			}
			return;
		}
		// Another one may show the game by now.
		Node *camera = node_of(memory.get(SC_NAME("camera"), 0));
		if (!camera || !memory.has(SC_NAME("goal")) || is_outdated(number, camera)) {
			machine->finish(index);
			return;
		}
		const double duration = SC_SETTING(action, duration);
		const double time = (double)memory[SC_NAME("time")] + delta;
		memory[SC_NAME("time")] = time;
		const double along = duration > 0 ? std::clamp(time / duration, 0.0, 1.0) : 1.0;
		const double from = memory[SC_NAME("from")], goal = memory[SC_NAME("goal")];
		zoom(camera, from + (goal - from) * (along * along * (3 - 2 * along)));
		if (along >= 1) {
			machine->finish(index);
		}
	}
};

} // namespace

SC_NATIVES(camera_zoom) { register_native_action<CameraZoom>("camera_zoom"); }
