// What World To Screen and Screen To World do while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/camera/screen_points.h"
#include "world/drawn.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/viewport.hpp>

#include <optional>

namespace {

/// Null outside of the tree.
Viewport *view_of(const SCMachineBase *machine) {
	return machine->is_inside_tree() ? machine->get_viewport() : nullptr;
}

/// A place is one in the 2D world for a machine that works on a 2D node, and where no Camera3D shows the game.
bool places_are_flat(SCMachineBase *machine) {
	const Node *target = machine_target(machine);
	const Node *node = target ? target : machine;
	const Viewport *view = node->get_viewport();
	return is_2d_node(node) || !view || !view->get_camera_3d();
}

/// Stores what came out, or has the kind word why it can't: once for each of its results.
void keep(SCMachineBase *machine, Object *action, int index, const StringName &variable, const Variant &value,
		int which_result = 0) {
	store_fitted(machine, variable, value, [&](const Variant &now) {
		if (is_new_problem(machine, index, SHARED_PROBLEMS - 1 - which_result)) {
			action->call(SC_NAME("_warn_store"), machine, index, variable, now, value);
		}
	});
}

struct Spot {
	Vector2 point;
	bool in_front = true;
	/// Where the view that shows it does.
	Rect2 shown_in;
};

struct WorldToScreen final : SCReadingAction {
	using K = SCWorldToScreenAction;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const Viewport *view = view_of(machine);
		if (!view) {
			return;
		}
		const StringName variables[] = {SC_SETTING(action, store_in), SC_SETTING(action, store_in_front_in),
				SC_SETTING(action, store_inside_screen_in)};
		const bool a_node = (int)SC_SETTING(action, where) == K::A_NODE;
		const std::optional<Spot> spot =
				a_node ? spot_of_node(machine, action, index, view) : spot_of_place(machine, action, index, view);
		if (!spot) {
			return;
		}
		const bool inside = spot->in_front && spot->shown_in.has_point(spot->point);
		const Variant results[] = {spot->point, spot->in_front, inside};
		for (int i = 0; i < 3; i++) {
			if (!variables[i].is_empty()) {
				keep(machine, action, index, variables[i], results[i], i);
			}
		}
	}

private:
	static std::optional<Spot> spot_of_node(SCMachineBase *machine, Object *action, int index, const Viewport *view) {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		if (!node || !node->is_inside_tree()) {
			return nowhere(machine, action, index, K::NO_NODE);
		}
		if (const CanvasItem *item = Object::cast_to<CanvasItem>(node)) {
			const Viewport *showing = view_showing(item, view);
			return Spot{as_seen_in(view, drawn_point(item, showing), showing), true, part_showing(view, showing)};
		}
		if (const Node3D *solid = Object::cast_to<Node3D>(node)) {
			const Vector3 place = runs_every_frame(action) ? drawn_place(solid) : solid->get_global_position();
			const Viewport *showing = view_showing(node, view);
			std::optional<Spot> spot = seen_by(showing, place, machine, action, index);
			if (spot) {
				spot->point = as_seen_in(view, spot->point, showing);
				spot->shown_in = part_showing(view, showing);
			}
			return spot;
		}
		return nowhere(machine, action, index, K::HAS_NO_PLACE, node);
	}

	static std::optional<Spot> spot_of_place(SCMachineBase *machine, Object *action, int index, const Viewport *view) {
		const Variant place = SC_SETTING(action, place);
		if (places_are_flat(machine)) {
			return Spot{view->get_canvas_transform().xform(to_vector2(place)), true, view->get_visible_rect()};
		}
		return seen_by(view, to_vector3(place), machine, action, index);
	}

	static std::optional<Spot> seen_by(
			const Viewport *view, const Vector3 &place, SCMachineBase *machine, Object *action, int index) {
		const Camera3D *camera = view->get_camera_3d();
		if (!camera) {
			return nowhere(machine, action, index, K::NO_CAMERA);
		}
		return Spot{point_seen_by(camera, place).value_or(Vector2()), !camera->is_position_behind(place),
				view->get_visible_rect()};
	}

	static std::nullopt_t nowhere(
			SCMachineBase *machine, Object *action, int index, K::Problem why, Node *node = nullptr) {
		warn_action_once(machine, action, index, SC_NAME("_warn_world_to_screen"), why, node);
		return std::nullopt;
	}
};

struct ScreenToWorld final : SCReadingAction {
	using K = SCScreenToWorldAction;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const auto warn = [&](K::Problem which) {
			warn_action_once(machine, action, index, SC_NAME("_warn_screen_to_world"), which);
		};
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty()) {
			warn(K::NO_VARIABLE);
			return;
		}
		const Viewport *view = view_of(machine);
		if (!view) {
			return;
		}
		const Vector2 point = SC_SETTING(action, screen_point);
		if (places_are_flat(machine)) {
			keep(machine, action, index, store_in, view->get_canvas_transform().affine_inverse().xform(point));
		} else if (const std::optional<Vector3> place = place_under(view->get_camera_3d(), action, point)) {
			keep(machine, action, index, store_in, *place);
		} else {
			warn(K::MEETS_NOTHING);
		}
	}

private:
	/// Where on the line from the camera through the point; none when the line never gets there.
	static std::optional<Vector3> place_under(const Camera3D *camera, Object *action, const Vector2 &point) {
		const int depth = SC_SETTING(action, depth);
		if (!camera || depth < K::Z_DEPTH || depth > K::INTERSECT_RAY) {
			return std::nullopt;
		}
		if (depth == K::Z_DEPTH) {
			return camera->project_position(point, (float)(double)SC_SETTING(action, z_depth));
		}
		const Vector3 from = camera->project_ray_origin(point), way = camera->project_ray_normal(point);
		if (depth == K::INTERSECT_RAY) {
			PhysicsDirectSpaceState3D *space = space_around(camera);
			const auto layers = (uint32_t)(int64_t)SC_SETTING(action, layers);
			const Dictionary hit = space ? space->intersect_ray(PhysicsRayQueryParameters3D::create(
												   from, from + way * camera->get_far(), layers))
										 : Dictionary();
			if (!hit.is_empty()) {
				return hit[SC_NAME("position")];
			}
		}
		const Plane ground(Vector3(0, 1, 0), (float)(double)SC_SETTING(action, ground_height));
		Vector3 met;
		return ground.intersects_ray(from, way, &met) ? std::optional(met) : std::nullopt;
	}
};

} // namespace

SC_NATIVES(screen_points) {
	register_native_action<WorldToScreen>("world_to_screen");
	register_native_action<ScreenToWorld>("screen_to_world");
}
