// How the conditions about the screen are answered while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/conditions/screen.h"
#include "world/pointer_over_ui.h"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/control.hpp>

namespace {

bool is_on_screen(const CanvasItem *item, double margin) {
	const Viewport *view = item->is_visible_in_tree() ? item->get_viewport() : nullptr;
	if (!view) {
		return false;
	}
	const Control *control = Object::cast_to<Control>(item);
	const Vector2 middle = control ? control->get_size() / 2 : Vector2();
	return view->get_visible_rect()
			.grow((float)margin)
			.has_point(item->get_global_transform_with_canvas().xform(middle));
}

bool is_seen_by(const Camera3D *camera, const Vector3 &place, double margin) {
	const TypedArray<Plane> edges = camera->get_frustum();
	for (int64_t i = 0; i < edges.size(); i++) {
		if (((Plane)edges[i]).distance_to(place) > margin) {
			return false;
		}
	}
	return true;
}

bool check_on_screen(SCMachineBase *machine, Object *condition) {
	using K = SCOnScreenCondition;
	Node *node = node_for_path(machine, SC_SETTING(condition, node_path));
	const double margin = SC_SETTING(condition, margin);
	const auto warn = [&](K::Problem which) {
		warn_condition_once(machine, condition, SC_NAME("_warn_on_screen"), which, node);
		return false;
	};
	if (const CanvasItem *item = Object::cast_to<CanvasItem>(node)) {
		return is_on_screen(item, margin);
	}
	const Node3D *solid = Object::cast_to<Node3D>(node);
	if (!solid) {
		return warn(K::NOT_ON_ANY_SCREEN);
	}
	if (!solid->is_visible_in_tree()) {
		return false;
	}
	const Viewport *view = solid->get_viewport();
	const Camera3D *camera = view ? view->get_camera_3d() : nullptr;
	return camera ? is_seen_by(camera, solid->get_global_position(), margin) : warn(K::NO_CAMERA);
}

bool check_pointer_over_ui(SCMachineBase *machine, Object *condition) {
	return machine->is_inside_tree() && pointer_over_ui(machine->get_viewport());
}

} // namespace

SC_NATIVES(screen_conditions) {
	register_native_condition("SCOnScreenCondition", &check_on_screen);
	register_native_condition("SCPointerOverUiCondition", &check_pointer_over_ui);
}
