// Which camera an action means; see the header.
#include "world/cameras.h"

#include "common/by_object.h"
#include "common/helper_of.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/values.h"
#include "sc_native_actions.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/sub_viewport_container.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>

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

static Transform2D way_between(const Viewport *looked_at, const Viewport *showing) {
	return showing == looked_at || !Object::cast_to<SubViewportContainer>(showing->get_parent())
			? Transform2D()
			: looked_at->get_screen_transform().affine_inverse() * showing->get_screen_transform();
}

Vector2 as_seen_in(const Viewport *looked_at, const Vector2 &point, const Viewport *showing) {
	return way_between(looked_at, showing).xform(point);
}

Rect2 part_showing(const Viewport *looked_at, const Viewport *showing) {
	const Rect2 whole = looked_at->get_visible_rect();
	return Object::cast_to<SubViewportContainer>(showing->get_parent())
			? whole.intersection(way_between(looked_at, showing).xform(showing->get_visible_rect()))
			: whole;
}

/// As drawn_place() for 2D, where the engine doesn't say how far an item has come. So this notes where it was when it was asked
/// for in the last ticks.
static Vector2 drawn_place(const CanvasItem *item) {
	struct Asked {
		uint64_t tick = 0;
		Vector2 before, now;
	};
	static auto *const all = new SCByObject<Asked>;
	constexpr uint64_t LATELY = 10;

	const Vector2 now = item->get_global_transform().get_origin();
	const Engine *engine = Engine::get_singleton();
	if (engine->is_in_physics_frame() || !item->is_physics_interpolated_and_enabled()) {
		return now;
	}
	Asked &asked = all->of(item->get_instance_id());
	const uint64_t tick = engine->get_physics_frames(), ticks = tick - asked.tick;
	if (ticks > 0) {
		asked.before = ticks < LATELY ? now - (now - asked.now) / (float)ticks : now;
		asked.tick = tick;
	}
	asked.now = now;
	return asked.before.lerp(now, (float)engine->get_physics_interpolation_fraction());
}

/// A camera that moves smoothly goes on when its own turn in the frame comes, which may be later.
static void bring_up_to_date(const Viewport *view) {
	Camera2D *camera = view->get_camera_2d();
	if (camera && camera->is_physics_interpolated_and_enabled()) {
		camera->force_update_scroll();
	}
}

Vector2 drawn_point(const CanvasItem *item, const Viewport *view) {
	bring_up_to_date(view);
	const bool is_own = item->get_viewport() == view;
	return (is_own ? item->get_canvas_transform() : view->get_canvas_transform()).xform(drawn_place(item));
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
