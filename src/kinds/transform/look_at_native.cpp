// What Look At does while a machine runs.
//
// In each update it measures afresh how far the node has to turn, so it follows whatever moves, and it goes on doing so after
// it has finished. It judges whether the node faces its target before it turns it. One that turns at once already does so as
// its state is entered: what the actions below it shoot is to fly there.
#include "common/own_memory.h"
#include "design/lists.h"
#include "design/state.h"
#include "kinds/transform/gradual.h"
#include "kinds/transform/kicks.h"
#include "kinds/transform/look_at.h"
#include "kinds/transform/places.h"
#include "world/body_notes.h"
#include "world/facing.h"
#include "world/frames_since.h"
#include "world/mouse_place.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

/// Nothing can be faced that is nearer than this, squared.
constexpr float NO_WAY = 0.0001f;

/// Whether the path comes from a variable that holds no node yet.
bool is_waited_for(const Object *action, const StringName &setting) {
	const NodePath path = read_setting_cached(action, setting);
	return (path.is_empty() || path == no_node()) && Dictionary(SC_SETTING(action, from_variables)).has(setting);
}

Vector3 way_from(const Node *node, const Variant &place) {
	return to_vector3(vector_for(node, place)) - to_vector3(node_position(node));
}

/// How far the node has to turn to look that way, in radians. Nothing for one that can't.
std::optional<double> turn_to(const Node *node, const Vector3 &way, bool tilts) {
	const auto short_way = [](double turn) { return Math::wrapf(turn, -FULL_TURN / 2, FULL_TURN / 2); };
	if (const Node3D *deep = Object::cast_to<Node3D>(node)) {
		const float across = way.x * way.x + way.z * way.z;
		if (across < NO_WAY) {
			// Straight above or below it: it can only look up or down.
			return tilts && across + way.y * way.y >= NO_WAY ? std::optional(0.0) : std::nullopt;
		}
		return short_way(std::atan2(-(double)way.x, -(double)way.z) - deep->get_global_rotation().y);
	}
	if (!is_2d_node(node) || way.length_squared() < NO_WAY) {
		return std::nullopt;
	}
	const Node2D *flat = Object::cast_to<Node2D>(node);
	const double now = flat ? facing_angle_2d(flat) : Object::cast_to<Control>(node)->get_rotation();
	return short_way(Vector2(way.x, way.y).angle() - now);
}

void turn_by(Node *node, double turn, const Vector3 &way, bool tilts) {
	if (Node3D *deep = Object::cast_to<Node3D>(node)) {
		Vector3 rotation = deep->get_global_rotation();
		rotation.y += (float)turn;
		if (tilts) {
			rotation.x = std::atan2(way.y, Vector2(way.x, way.z).length());
		}
		deep->set_global_rotation(rotation);
	} else if (Node2D *flat = Object::cast_to<Node2D>(node)) {
		flat->set_rotation(rotation_to_face_2d(flat, facing_angle_2d(flat) + turn));
	} else if (Control *control = Object::cast_to<Control>(node)) {
		control->set_rotation(control->get_rotation() + turn);
	}
}

/// Turns the node that way by so much at most, and tells how far it had to go. Nothing for one that can't.
std::optional<double> turn_towards(Node *node, const Vector3 &way, double most, bool tilts) {
	if (Node2D *flat = Object::cast_to<Node2D>(node)) {
		note_aims_itself(flat);
	}
	// A creature seen from the side stands upright, and only turns round.
	if (is_2d_node(node) && is_seen_from_the_side(node)) {
		turn_toward(node, Vector2(way.x, way.y), 1);
		return 0;
	}
	const SCWithoutKicks own(node);
	const std::optional<double> turn = turn_to(node, way, tilts);
	// A node that stands right is left alone: writing its rotation would move all that is on it.
	if (turn && (tilts || !Math::is_zero_approx(*turn))) {
		turn_by(node, std::clamp(*turn, -most, most), way, tilts);
	}
	return turn;
}

/// A body is known to be seen from the side once a machine has moved it. In the first moments of a game others are about to do
/// so, and later on another action of the same state may, only after this one.
struct FirstFrames {
	std::optional<Vector2i> began;
	static void each(auto &&field) { field(SC_NAME("began"), &FirstFrames::began); }

	bool may_tell_more(SCMachineBase *machine, const Node *node) {
		const CharacterBody2D *body = Object::cast_to<CharacterBody2D>(node);
		const bool may_fall = body && body->get_motion_mode() == CharacterBody2D::MOTION_MODE_GROUNDED;
		if (!may_fall || last_driven_frame(body) >= 0) {
			return false;
		}
		began = began.value_or(frames_now());
		return !both_frames_passed_since(*began) && (has_just_begun(machine) || may_move_bodies(machine));
	}

private:
	static bool has_just_begun(SCMachineBase *machine) {
		constexpr int32_t MOMENTS = 10;
		return machine->has_slept_since((uint64_t)std::max(frames_now().x - MOMENTS, 0));
	}
	static bool may_move_bodies(SCMachineBase *machine) {
		const Ref<SCMachineState> state = machine->running_state();
		const Array actions = state.is_valid() ? state->actions : Array();
		for (const SCMachineAction *each : live_in<SCMachineAction>(actions)) {
			if (each->wants_physics()) {
				return true;
			}
		}
		return false;
	}
};

struct LookAt final : SCNativeAction {
	using K = SCLookAtAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = placed_node(machine, action);
		if (node && (double)SC_SETTING(action, turn_speed) <= 0 &&
				!machine->memory<FirstFrames>(index).may_tell_more(machine, node)) {
			look(machine, action, node, FULL_TURN);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Node *node = placed_node(machine, action);
		if (!node) {
			if (!is_waited_for(action, SC_NAME("node_path"))) {
				warn(machine, action, index, K::NO_NODE, nullptr);
				machine->finish(index);
			}
			return;
		}
		if (machine->memory<FirstFrames>(index).may_tell_more(machine, node)) {
			return;
		}
		const double turn_speed = SC_SETTING(action, turn_speed);
		const double near_enough = SC_SETTING(action, finish_within_degrees);
		const double most = turn_speed > 0 ? Math::deg_to_rad(turn_speed) * delta : FULL_TURN;
		const std::optional<double> turn = look(machine, action, node, most);
		if (!turn && (int64_t)SC_SETTING(action, face) == K::A_NODE) {
			warn_of_target(machine, action, index);
		}
		if (!turn || std::abs(*turn) <= Math::deg_to_rad(near_enough)) {
			machine->finish(index);
		}
	}

private:
	/// As turn_towards, to what it is to face.
	static std::optional<double> look(SCMachineBase *machine, Object *action, Node *node, double most) {
		const std::optional<Vector3> way = way_to_face(machine, action, node);
		return way ? turn_towards(node, *way, most, SC_SETTING(action, tilt)) : std::nullopt;
	}

	static Variant place_of_mouse(Node *node, bool tilts) {
		if (const CanvasItem *item = Object::cast_to<CanvasItem>(node)) {
			return mouse_in_2d(item);
		}
		Node3D *deep = Object::cast_to<Node3D>(node);
		return deep ? aimed_at_with_mouse(deep, tilts) : Variant();
	}

	static std::optional<Vector3> way_to_face(SCMachineBase *machine, Object *action, Node *node) {
		switch ((int64_t)SC_SETTING(action, face)) {
			case K::A_PLACE:
				return is_without_value(machine, action, SC_NAME("place"))
						? std::nullopt
						: std::optional(way_from(node, SC_SETTING(action, place)));
			case K::A_DIRECTION: return direction(machine, action, node);
			case K::THE_MOUSE: {
				const Variant place = place_of_mouse(node, SC_SETTING(action, tilt));
				return is_null_or_freed(place) ? std::nullopt : std::optional(way_from(node, place));
			}
			default: {
				const Node *target = target_of(machine, action);
				return has_place(target) ? std::optional(way_from(node, node_position(target))) : std::nullopt;
			}
		}
	}

	static std::optional<Vector3> direction(SCMachineBase *machine, Object *action, const Node *node) {
		constexpr float SHORTEST = 0.2f;
		const Variant given = SC_SETTING(action, direction);
		Vector3 way = to_vector3(vector_for(node, given));
		if (!is_2d_node(node) && given.get_type() == Variant::VECTOR2) {
			way = Vector3(way.x, 0, way.y);
		}
		const bool is_one = way.length() >= SHORTEST && !is_without_value(machine, action, SC_NAME("direction"));
		return is_one ? std::optional(way) : std::nullopt;
	}

	static Node *target_of(SCMachineBase *machine, Object *action) {
		return picked_node(machine, StringName(), SC_SETTING(action, look_at_path));
	}

	static void warn_of_target(SCMachineBase *machine, Object *action, int index) {
		Node *target = target_of(machine, action);
		if (has_place(target)) {
			return;
		}
		if (target) {
			warn(machine, action, index, K::NO_PLACE, target);
		} else if (!is_waited_for(action, SC_NAME("look_at_path"))) {
			warn(machine, action, index, K::NO_TARGET, nullptr);
		}
	}

	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *target) {
		warn_action_once(machine, action, index, SC_NAME("_warn_look"), which, target);
	}
};

} // namespace

SC_NATIVES(look_at) { register_native_action<LookAt>("look_at"); }
