// Where a frame shows something, and how smoothly; see the header.
#include "world/drawn.h"

#include "common/by_object.h"
#include "common/callable.h"
#include "common/helper_of.h"
#include "common/names.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/physics_body2d.hpp>
#include <godot_cpp/classes/physics_body3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/sub_viewport_container.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>

#include <utility>

// ---- Where ----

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

// ---- How smoothly ----

/// In the frame in which the engine's interpolation was switched on, whatever is interpolated is still drawn where it was. So the
/// node isn't while it is put there.
static void place_anew(Node3D *node) {
	const Node::PhysicsInterpolationMode mode = node->get_physics_interpolation_mode();
	node->set_physics_interpolation_mode(Node::PHYSICS_INTERPOLATION_MODE_OFF);
	node->set_transform(node->get_transform());
	node->set_physics_interpolation_mode(mode);
}

void draw_in_its_place(Node *camera) {
	if (!Object::cast_to<Camera2D>(camera)) {
		if (Node3D *deep = Object::cast_to<Node3D>(camera)) {
			place_anew(deep);
		}
		camera->reset_physics_interpolation();
		return;
	}
	// At the end of the frame, since the same state may still limit or zoom it, or lead on to another scene.
	when_called(static_cast<Camera2D *>(camera), "camera: draw in its place", [](Camera2D *flat) {
		if (flat->is_inside_tree()) {
			flat->reset_physics_interpolation();
			flat->align();
			flat->reset_smoothing();
			flat->force_update_scroll();
		}
	}).call_deferred();
}

/// The body that a head or a mark is part of moves, and not they.
static Node *mover_of(Node *seen) {
	for (Node *node = seen; node; node = node->get_parent()) {
		if (Object::cast_to<PhysicsBody2D>(node) || Object::cast_to<PhysicsBody3D>(node)) {
			return node;
		}
	}
	return seen;
}

static SCByObject<bool> moved_in_ticks;
void note_moved_in_ticks(const Node *node) { moved_in_ticks.of(node->get_instance_id()) = true; }

static bool moves_in_ticks(const Node *node) {
	return Object::cast_to<RigidBody3D>(node) || Object::cast_to<RigidBody2D>(node) || node->is_physics_processing() ||
			moved_in_ticks.find(node->get_instance_id());
}

/// Such as by Mouse Look, which turns him in each frame.
static bool is_kept_from_it(const Node *node) {
	return node->get_physics_interpolation_mode() == Node::PHYSICS_INTERPOLATION_MODE_OFF;
}

void draw_as_smoothly(Node *camera, Node *seen) {
	bool smoothly = seen->is_physics_interpolated_and_enabled();
	if (!smoothly) {
		Node *mover = mover_of(seen);
		if (moves_in_ticks(mover)) {
			SCMachineBase::core_smooth_moved_in_physics(mover);
		}
		smoothly = !is_kept_from_it(seen) && !is_kept_from_it(mover);
	}
	if (smoothly) {
		SCMachineBase::core_smooth_moved_in_physics(camera);
	}
	if (camera->is_physics_interpolated_and_enabled() != smoothly) {
		camera->set_physics_interpolation_mode(
				smoothly ? Node::PHYSICS_INTERPOLATION_MODE_ON : Node::PHYSICS_INTERPOLATION_MODE_OFF);
		camera->reset_physics_interpolation();
	}
}

/// How a camera that is drawn between the ticks goes on in a pause.
struct SCSeenInPause {
	Transform2D as_tick_began;
	bool is_new_tick = false, moves_in_ticks = false;
};
static SCByObject<SCSeenInPause> drawn_smoothly;
void note_drawn_smoothly(const Camera2D *camera) { drawn_smoothly.of(camera->get_instance_id()); }

void show_cameras_moved_in_pause(const Viewport *game, bool tick_begins) {
	// Where the project itself has everything drawn so, nobody else notes it.
	if (const Camera2D *shown = game->get_camera_2d()) {
		note_drawn_smoothly(shown);
	}
	for (const auto &[id, noted] : drawn_smoothly) {
		Camera2D *camera = Object::cast_to<Camera2D>(ObjectDB::get_instance(id));
		if (!camera || !camera->is_inside_tree() || !camera->is_current() || camera->can_process() ||
				!camera->is_physics_interpolated_and_enabled() || camera->is_position_smoothing_enabled()) {
			continue;
		}
		SCSeenInPause &seen = *drawn_smoothly.find(id);
		const Transform2D place = camera->get_global_transform();
		if (tick_begins) {
			seen.as_tick_began = place;
			seen.is_new_tick = true;
			continue;
		}
		if (std::exchange(seen.is_new_tick, false)) {
			seen.moves_in_ticks = place != seen.as_tick_began;
		}
		// Who rides a lift is drawn on his way from tick to tick, and would tremble before a camera that is there already.
		if (!seen.moves_in_ticks) {
			camera->reset_physics_interpolation();
		}
		camera->force_update_scroll();
	}
}

SC_NATIVES(drawn) { register_native_helper("draw_in_its_place", &helper_of<&draw_in_its_place>); }
