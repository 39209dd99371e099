// What the Off Screen Indicator does while a machine runs.
//
// It places the marker in each tick, and once more just before the frame is drawn, since the camera may have moved by
// then. Machines of one design share its settings, which therefore are read afresh at both moments.
#include "common/ids.h"
#include "kinds/action_shapes.h"
#include "kinds/ui/off_screen_indicator.h"
#include "world/camera_ground.h"
#include "world/drawn.h"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/viewport.hpp>

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

// ---- The target ----

/// Nothing for what no camera sees ahead of it.
std::optional<Vector2> point_on_screen(const Node *target, const Viewport *view) {
	if (const CanvasItem *flat = Object::cast_to<CanvasItem>(target)) {
		return drawn_point(flat, view);
	}
	const Node3D *deep = Object::cast_to<Node3D>(target);
	const Camera3D *camera = deep ? view->get_camera_3d() : nullptr;
	if (!camera || camera->is_position_behind(drawn_place(deep))) {
		return std::nullopt;
	}
	return point_seen_by(camera, drawn_place(deep));
}

/// As on a compass whose top is where the camera looks. How high the target lies doesn't matter.
Vector2 way_round_the_middle(const Node *target, const Viewport *view) {
	Vector2 way;
	if (const CanvasItem *flat = Object::cast_to<CanvasItem>(target)) {
		way = drawn_point(flat, view) - view->get_visible_rect().get_center();
	} else if (const Node3D *deep = Object::cast_to<Node3D>(target); deep && view->get_camera_3d()) {
		const Camera3D *camera = view->get_camera_3d();
		const SCCameraGround ground(camera->get_global_basis());
		const Vector3 offset = drawn_place(deep) - drawn_place(camera);
		way = Vector2(offset.dot(ground.right), offset.dot(ground.back));
	}
	return way.is_zero_approx() ? Vector2(0, -1) : way.normalized();
}

// ---- The marker ----

/// How the marker was turned before it was first touched.
const StringName &own_turn() { return SC_NAME("tallowmere_marker_turn"); }

void turn_back(Control *marker) { marker->set_rotation(marker->get_meta(own_turn(), 0.0)); }

/// on_screen: where its middle belongs. Its layer may be moved or scaled.
/// Shows or hides it last, since whoever hears of that may free it.
void put(Control *marker, const Vector2 &on_screen, bool is_shown = true) {
	const Vector2 half = marker->get_size() / 2;
	const Vector2 middle = marker->get_canvas_transform().affine_inverse().xform(on_screen);
	const CanvasItem *above =
			marker->is_set_as_top_level() ? nullptr : Object::cast_to<CanvasItem>(marker->get_parent());
	marker->set_pivot_offset(half);
	// Not by its global position, which belongs to a corner that turns along.
	marker->set_position((above ? above->get_global_transform().affine_inverse().xform(middle) : middle) - half);
	marker->set_visible(is_shown);
}

void put_round_the_middle(Object *action, Control *marker, const Node *target, const Rect2 &screen) {
	const Vector2 way = way_round_the_middle(target, view_showing(target, marker->get_viewport()));
	marker->set_rotation(way.angle());
	put(marker, screen.get_center() + way * (real_t)(double)SC_SETTING(action, radius));
}

void put_over_target_or_at_edge(Object *action, Control *marker, const Node *target, const Rect2 &screen) {
	const bool points = SC_SETTING(action, point_when_off_screen);
	const real_t lift = (real_t)(double)SC_SETTING(action, lift);
	const real_t margin = (real_t)(double)SC_SETTING(action, edge_margin);
	const Vector2 reach = (screen.size / 2 - Vector2(margin, margin)).max(Vector2());

	// What lies behind the camera is marked where a compass would show it.
	const Viewport *view = view_showing(target, marker->get_viewport());
	const std::optional<Vector2> point = point_on_screen(target, view);
	const Vector2 way = point
			? as_seen_in(marker->get_viewport(), *point, view) - Vector2(0, lift) - screen.get_center()
			: way_round_the_middle(target, view) * screen.size.length();
	if (point && way.x >= -reach.x && way.x < reach.x && way.y >= -reach.y && way.y < reach.y) {
		if (points) {
			turn_back(marker);
		}
		put(marker, screen.get_center() + way, !(bool)SC_SETTING(action, only_when_off_screen));
		return;
	}

	// The side that the way meets first ends it.
	constexpr real_t STRAIGHT = 0.00001f;
	real_t share = 1;
	for (const int axis : {0, 1}) {
		if (std::abs(way[axis]) >= STRAIGHT) {
			share = std::min(share, reach[axis] / std::abs(way[axis]));
		}
	}
	if (points) {
		marker->set_rotation(way.angle());
	}
	put(marker, screen.get_center() + way * share);
}

// ---- Off Screen Indicator ----

struct Placed {
	Node *marker = nullptr;
	std::optional<SCOffScreenIndicatorAction::Problem> problem = {};
	bool saw_target = false;
};

Placed place(SCMachineBase *machine, Object *action) {
	Node *node = node_for_path(machine, SC_SETTING(action, marker_path));
	Control *marker = Object::cast_to<Control>(node);
	if (!marker) {
		return {node, node ? SCOffScreenIndicatorAction::NOT_A_CONTROL : SCOffScreenIndicatorAction::NO_MARKER};
	}
	if (!marker->has_meta(own_turn())) {
		marker->set_meta(own_turn(), marker->get_rotation());
	}
	const NodePath target_path = SC_SETTING(action, target_path);
	const Node *target = target_path.is_empty() ? nullptr : machine_node_at(machine, target_path);
	if (!target || !target->is_inside_tree() || !marker->is_inside_tree()) {
		marker->set_visible(false);
		return target_path.is_empty() ? Placed{marker, SCOffScreenIndicatorAction::NO_TARGET_PICKED}
				: target			  ? Placed{marker}
									  : Placed{marker, SCOffScreenIndicatorAction::NO_TARGET};
	}
	const Viewport *looked_at = marker->get_viewport();
	const Rect2 screen = part_showing(looked_at, view_showing(target, looked_at));
	if ((bool)SC_SETTING(action, around_the_middle)) {
		put_round_the_middle(action, marker, target, screen);
	} else {
		put_over_target_or_at_edge(action, marker, target, screen);
	}
	return {.marker = marker, .saw_target = true};
}

struct ScreenMarker final : SCListeningAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->finish(index);
		place_and_note(machine, action, index);
		listen(machine, index, RenderingServer::get_singleton(), SC_NAME("frame_pre_draw"),
				when_heard(machine, action, "Off Screen Indicator", [](SCMachineBase *drawn, Object *heard) {
					if (drawn->is_running() && !drawn->is_paused() && drawn->is_inside_tree() && drawn->can_process()) {
						place(drawn, heard);
					}
				}));
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		place_and_note(machine, action, index);
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		SCListeningAction::exit(machine, action, index);
		put_away(marker_in(machine->slot(index)));
	}

private:
	/// Null once it is gone.
	static Node *marker_in(const Dictionary &memory) { return node_of((int64_t)memory.get(SC_NAME("marker"), 0)); }

	static void put_away(Node *node) {
		if (Control *marker = Object::cast_to<Control>(node)) {
			turn_back(marker);
			marker->set_visible(false);
		}
	}

	static void place_and_note(SCMachineBase *machine, Object *action, int index) {
		const Placed placed = place(machine, action);
		Dictionary memory = machine->slot(index);
		if (Node *before = marker_in(memory); before != placed.marker) {
			put_away(before);
			memory[SC_NAME("marker")] = placed.marker ? (int64_t)placed.marker->get_instance_id() : 0;
		}
		if (placed.saw_target) {
			memory[SC_NAME("target_seen")] = true;
		}
		// A target that was there and has gone is no fault.
		const bool is_gone =
				placed.problem == SCOffScreenIndicatorAction::NO_TARGET && memory.has(SC_NAME("target_seen"));
		if (placed.problem && !is_gone && is_new_problem(machine, index, *placed.problem)) {
			action->call(SC_NAME("_warn_marker"), machine, index, (int)*placed.problem, placed.marker);
		}
	}
};

} // namespace

SC_NATIVES(off_screen_indicator) { register_native_action<ScreenMarker>("screen_marker"); }
