// What the mouse kinds do while a machine runs. Outside of the tree there is no mouse: what repeats waits.
#include "common/helper_of.h"
#include "common/ids.h"
#include "kinds/input/devices_script.h"
#include "kinds/input/mouse.h"
#include "kinds/input/players_event.h"
#include "world/input.h"
#include "world/mouse_looking.h"
#include "world/mouse_place.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/physics_point_query_parameters2d.hpp>
#include <godot_cpp/classes/physics_ray_query_parameters3d.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>

namespace {

/// Null outside of the tree.
Viewport *view_of(const Node *node) { return node->is_inside_tree() ? node->get_viewport() : nullptr; }

bool plays_in_2d(SCMachineBase *machine) {
	Node *target = machine_target(machine);
	return is_in_2d_game(target ? target : machine);
}

// ---- Mouse Position ----

struct MousePosition final : SCReadingAction {
	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		Viewport *view = view_of(machine);
		if (!view) {
			return;
		}
		// Whoever watches the first variable may free the view.
		const StringName store_in = SC_SETTING(action, store_in);
		const StringName wheel_in = SC_SETTING(action, store_wheel_in);
		const Variant place = store_in.is_empty() ? Variant() : place_in_world(machine, action, view);
		const double wheel = wheel_in.is_empty() ? 0 : wheel_turned(machine);
		store(machine, SC_SETTING(action, store_on_screen_in), mouse_on_screen(view));
		if (machine->still_here()) {
			store(machine, wheel_in, wheel);
		}
		if (machine->still_here() && !is_null_or_freed(place)) {
			store(machine, store_in, place);
		}
	}

private:
	static Variant place_in_world(SCMachineBase *machine, const Object *action, Viewport *view) {
		return plays_in_2d(machine)
				? Variant(mouse_in_2d(view))
				: mouse_in_3d(view->get_camera_3d(), SC_SETTING(action, ground_height), SC_SETTING(action, layers));
	}
};

// ---- Mouse Motion ----

struct MouseMotion final : SCReadingAction {
	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty() || !machine->is_inside_tree()) {
			return;
		}
		Vector2 moved = mouse_moved(machine) * (float)finite_or_zero(SC_SETTING(action, sensitivity));
		if (SC_SETTING(action, invert_up_and_down)) {
			moved.y = -moved.y;
		}
		store_fitted(machine, store_in, moved, [&](const Variant &now) {
			action->call(SC_NAME("_warn_motion"), machine, index, store_in, now, moved);
		});
	}
};

// ---- Mouse Pick ----

SCToldNow told_now;

struct MousePick final : SCReadingAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Dictionary memory = machine->slot(index);
		const std::optional<uint64_t> told = told_now.by(machine);
		memory[picked()] = node_of(told.value_or(0));
		memory[is_back()] = told.has_value();
		SCReadingAction::enter(machine, action, index);
	}

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const StringName held = SC_SETTING(action, only_while_held);
		Viewport *view = view_of(machine);
		if (!view) {
			return;
		}
		// A quick tap is over before anybody looks.
		if (!held.is_empty() && !input_is_held(held) && !input_just_pressed(machine, held)) {
			forget_from_before(machine->slot(index));
			return;
		}
		if (is_beside_view(view, view->get_mouse_position())) {
			tell(machine, action, index, Found());
			return;
		}
		Camera3D *camera = picked_camera(machine, action, index);
		Found found;
		if (!camera && plays_in_2d(machine)) {
			found = look_in_2d(view, SC_SETTING(action, layers));
		} else {
			camera = camera ? camera : view->get_camera_3d();
			if (!camera) {
				return;
			}
			found = look_through(
					camera, view->get_mouse_position(), SC_SETTING(action, distance), SC_SETTING(action, layers));
		}
		tell(machine, action, index, found);
	}

private:
	struct Found {
		/// Nil for nothing.
		Variant thing;
		Variant point;
	};

	static const StringName &picked() { return SC_NAME("picked"); }
	/// Whether that is from before its state, to which it has led straight back.
	static const StringName &is_back() { return SC_NAME("is_back"); }

	/// The next press is a new one for this state.
	static void forget_from_before(Dictionary memory) {
		if (memory[is_back()]) {
			memory[is_back()] = false;
			memory[picked()] = Variant();
		}
	}

	/// Null for the game's own one.
	static Camera3D *picked_camera(SCMachineBase *machine, Object *action, int index) {
		const NodePath path = SC_SETTING(action, camera_path);
		if (path.is_empty()) {
			return nullptr;
		}
		Node *node = machine_node_at(machine, path);
		Camera3D *camera = Object::cast_to<Camera3D>(node);
		if (camera && camera->is_inside_tree()) {
			return camera;
		}
		if (is_new_problem(machine, index, 0)) {
			action->call(SC_NAME("_warn_pick"), machine, index, camera ? nullptr : node);
		}
		return nullptr;
	}

	static Found look_in_2d(Viewport *view, int64_t layers) {
		Ref<PhysicsPointQueryParameters2D> query;
		query.instantiate();
		query->set_position(mouse_in_2d(view));
		query->set_collision_mask((uint32_t)layers);
		query->set_collide_with_areas(true);
		// Null while the physics runs on a thread of its own.
		PhysicsDirectSpaceState2D *space = view->find_world_2d()->get_direct_space_state();
		const Array there = space ? colliders_in(space->intersect_point(query)) : Array();
		return there.is_empty() ? Found() : Found{seen_first(there), query->get_position()};
	}

	static Found look_through(const Camera3D *camera, const Vector2 &pointer, double distance, int64_t layers) {
		const Vector3 from = camera->project_ray_origin(pointer);
		const Vector3 to = from + camera->project_ray_normal(pointer) * (float)distance;
		const Ref<PhysicsRayQueryParameters3D> query =
				PhysicsRayQueryParameters3D::create(from, to, (uint32_t)layers, TypedArray<RID>());
		query->set_collide_with_areas(true);
		PhysicsDirectSpaceState3D *space = space_around(camera);
		const Dictionary hit = space ? space->intersect_ray(query) : Dictionary();
		return hit.is_empty() ? Found() : Found{hit["collider"], hit["position"]};
	}

	static void tell(SCMachineBase *machine, Object *action, int index, const Found &found) {
		Dictionary memory = machine->slot(index);
		Node *node = live_node(found.thing);
		const bool is_new = node && node != live_node(memory.get(picked(), Variant()));
		const StringName point_in = SC_SETTING(action, store_point_in);
		const StringName event = SC_SETTING(action, hit_event);
		memory[picked()] = node;
		if (is_null_or_freed(found.thing)) {
			store_no_node(machine, SC_SETTING(action, store_node_in));
			return;
		}
		store(machine, SC_SETTING(action, store_node_in), found.thing);
		if (machine->still_here()) {
			store(machine, point_in, found.point);
		}
		if (is_new) {
			told_now.note(machine, node->get_instance_id());
			send_for_player(machine, event);
		}
	}
};

// ---- Warp Mouse ----

Vector2 middle_of(const CanvasItem *item) {
	const Control *control = Object::cast_to<Control>(item);
	return item->get_global_transform_with_canvas().xform(control ? control->get_size() / 2 : Vector2());
}

/// Where a node shows on the screen. For one that doesn't, warn is told why.
template <typename F>
Variant place_of(Node *node, F &&warn) {
	if (!node || !node->is_inside_tree()) {
		return warn(SCWarpMouseAction::NO_NODE, nullptr);
	}
	if (const CanvasItem *item = Object::cast_to<CanvasItem>(node)) {
		return middle_of(item);
	}
	const Node3D *deep = Object::cast_to<Node3D>(node);
	if (!deep) {
		return warn(SCWarpMouseAction::NO_PLACE, node);
	}
	const Camera3D *camera = deep->get_viewport()->get_camera_3d();
	if (!camera) {
		return warn(SCWarpMouseAction::NO_CAMERA, node);
	}
	const Vector3 place = deep->get_global_position();
	return camera->is_position_behind(place) ? warn(SCWarpMouseAction::BEHIND_CAMERA, node)
											 : Variant(camera->unproject_position(place));
}

Variant place_to_warp_to(Object *action, SCMachineBase *machine, int index) {
	const Viewport *view = action && machine ? view_of(machine) : nullptr;
	if (!view) {
		return Variant();
	}
	switch ((int64_t)SC_SETTING(action, where)) {
		case SCWarpMouseAction::A_PLACE: return SC_SETTING(action, position);
		case SCWarpMouseAction::THE_MIDDLE: return view->get_visible_rect().get_center();
		default:
			return place_of(node_for_path(machine, SC_SETTING(action, node_path)),
					[&](SCWarpMouseAction::Problem which, Node *node) {
						action->call(SC_NAME("_warn_warp"), machine, index, (int)which, node);
						return Variant();
					});
	}
}

Variant warp_mouse_place_on_screen(const Array &arguments) {
	return arguments.size() < 3 ? Variant() : helper_of<&place_to_warp_to>(arguments);
}

struct WarpMouse final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const Variant place = place_to_warp_to(action, machine, index);
		if (place.get_type() != Variant::NIL) {
			if (DisplayServer::get_singleton()->has_feature(DisplayServer::FEATURE_MOUSE_WARP)) {
				machine->get_viewport()->warp_mouse(place);
			} else {
				warn_that_it_stays(machine, action, index);
			}
		}
		machine->finish(index);
	}

private:
	static void warn_that_it_stays(SCMachineBase *machine, Object *action, int index) {
		static uint64_t told_in = 0;
		if (is_first_in_game(told_in)) {
			action->call(SC_NAME("_warn_warp"), machine, index, (int)SCWarpMouseAction::CANNOT_MOVE, (Node *)nullptr);
		}
	}
};

} // namespace

SC_NATIVES(mouse) {
	register_native_action<MousePosition>("mouse_position");
	register_native_action<MouseMotion>("mouse_motion");
	register_native_action<MousePick>("mouse_pick");
	register_native_action<WarpMouse>("warp_mouse");
	register_native_helper("warp_mouse_place_on_screen", &warp_mouse_place_on_screen);
}
