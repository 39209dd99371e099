// What Swing does while a machine runs.
//
// A pendulum that is moved in steps would gain or lose speed with each of them. So the action remembers the energy of the
// last tick, and the swinger gets the speed that goes with its height now.
#include "common/ids.h"
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/physics/swing.h"
#include "world/bodies.h"
#include "world/body_notes.h"
#include "world/characters.h"

#include <godot_cpp/classes/line2d.hpp>

#include <cmath>
#include <optional>
#include <utility>

namespace {

/// Lengths that suit pixels and metres.
struct Margins {
	/// A rope that is shorter by this hangs loose.
	double slack;
	/// Somebody carried off further than this has another length of rope.
	double snap;
	/// Less than this twice the energy of moving isn't worth keeping.
	double least_energy;
	/// A point that is faster hasn't moved: it was put elsewhere, or is another one.
	double fastest_point;
};
constexpr Margins margins_for(const CharacterBody2D *) { return {0.5, 16, 1, 1500}; }
constexpr Margins margins_for(const CharacterBody3D *) { return {0.015625, 0.5, 0.0009765625, 50}; }
constexpr double SMALLEST = 0.001;

// ---- The point and the way held ----

Node2D *as_point(const CharacterBody2D *, Node *node) { return Object::cast_to<Node2D>(node); }
Node3D *as_point(const CharacterBody3D *, Node *node) { return Object::cast_to<Node3D>(node); }

Node *chosen_point(SCMachineBase *machine, Object *action) {
	return picked_node(machine, SC_SETTING(action, point_variable), SC_SETTING(action, point_path));
}

/// The way held, as it pushes; how far it climbs down the rope is one of its parts in 2D.
Vector2 push_of(const CharacterBody2D *, const Variant &held) { return Vector2(to_vector2(held).x, 0); }
Vector3 push_of(const CharacterBody3D *body, const Variant &held) {
	Vector3 push = held.get_type() == Variant::VECTOR2 ? flat_way_for(body, held) : to_vector3(held);
	if (is_seen_from_the_side(body)) {
		// Up and down would push it out of the plane in which it plays.
		push.z = 0;
	}
	return with_rise(push, body->get_up_direction(), 0);
}
double climbing_of(const CharacterBody2D *, const Variant &held) { return to_vector2(held).y; }
double climbing_of(const CharacterBody3D *, const Variant &) { return 0; }

// ---- The rope ----

struct Rope {
	/// None while there is nothing to swing from.
	std::optional<double> length;
	double started_at = 0;
	bool taut = false;
	/// Of moving and of height together, for each unit of mass.
	double energy = 0;
	/// Where its point was in the last tick; nil before the first one.
	Variant anchor;
	/// The line that shows it, by its id.
	uint64_t line = 0;

	static void each(auto &&field) {
		field(SC_NAME("length"), &Rope::length);
		field(SC_NAME("started_at"), &Rope::started_at);
		field(SC_NAME("taut"), &Rope::taut);
		field(SC_NAME("energy"), &Rope::energy);
		field(SC_NAME("anchor"), &Rope::anchor);
		field(SC_NAME("line"), &Rope::line);
	}
};

double climbed_length(Object *action, const Rope &rope, double climbing, double delta) {
	const double speed = SC_SETTING(action, climb_speed);
	if (!(speed > 0)) {
		return *rope.length;
	}
	const double longest = SC_SETTING(action, longest);
	const double most = longest > 0 ? longest : rope.started_at;
	const double least = std::min((double)SC_SETTING(action, shortest), most);
	return std::clamp(*rope.length + finite_or_zero(speed * climbing * delta), least, most);
}

void draw_rope(SCMachineBase *machine, Object *action, Rope &rope, const CharacterBody2D *body, Vector2 anchor) {
	const NodePath path = SC_SETTING(action, rope_line_path);
	Line2D *line = path.is_empty() ? nullptr : Object::cast_to<Line2D>(node_for_path(machine, path));
	if (line && line->is_inside_tree()) {
		line->set_points({line->to_local(body->get_global_position()), line->to_local(anchor)});
		rope.line = line->get_instance_id();
	}
}
void draw_rope(SCMachineBase *, Object *, Rope &, const CharacterBody3D *, const Vector3 &) {}

// ---- One tick ----

template <typename Body>
void swing(
		SCMachineBase *machine, Object *action, Rope &rope, Body *body, const SCVectorOf<Body> &anchor, double delta) {
	using V = SCVectorOf<Body>;
	const Margins margins = margins_for(body);
	const V place = body->get_global_position(), up = body->get_up_direction(), offset = place - anchor;
	const double distance = offset.length();
	if (!(distance > SMALLEST)) {
		return;
	}
	const V radial = offset / (float)distance;
	const Variant held =
			value_or_variable(machine, SC_SETTING(action, direction), SC_SETTING(action, direction_variable));
	const bool stiff = SC_SETTING(action, stiff);
	bool was_taut = rope.taut;
	double length = climbed_length(action, rope, climbing_of(body, held), delta);
	if (was_taut && distance > length + std::max(margins.snap, length * 0.25)) {
		length = distance;
		was_taut = false;
	}
	rope.length = length;

	const double gravity = gravity_or_default(body, std::max((double)SC_SETTING(action, gravity), 0.0));
	const double height_energy = gravity * place.dot(up);
	V velocity = body->get_velocity() - up * (float)(gravity * delta);
	// A point that moves takes the swinger along, and gives or takes energy.
	const Variant last_anchor = std::exchange(rope.anchor, anchor);
	V anchor_speed = last_anchor.get_type() == Variant::NIL ? V() : (anchor - (V)last_anchor) / (float)delta;
	if (anchor_speed.length() > margins.fastest_point) {
		anchor_speed = V();
	}
	const bool is_taut = stiff || distance >= length - margins.slack;
	if (is_taut) {
		const float outward = (velocity - anchor_speed).dot(radial);
		velocity -= radial * (stiff ? outward : std::max(outward, 0.0f));
		const double left = 2 * (rope.energy - height_energy);
		if (was_taut && anchor_speed == V() && velocity.length() > SMALLEST && left > margins.least_energy) {
			velocity = velocity.normalized() * (float)std::sqrt(left);
		}
		const V push = push_of(body, held);
		velocity += (push - radial * push.dot(radial)) * (float)((double)SC_SETTING(action, pump) * delta);
	}
	velocity *= (float)std::max(0.0, 1 - std::max(0.0, (double)SC_SETTING(action, slows_down)) * delta);
	if (const double top_speed = SC_SETTING(action, top_speed); top_speed > 0) {
		velocity = velocity.limit_length((float)top_speed);
	}

	// What brings the body back onto the circle is no speed of its own.
	const V next = place + velocity * (float)delta, from_anchor = next - anchor;
	const double reach = from_anchor.length();
	V correction;
	if (reach > SMALLEST && (stiff || reach > length)) {
		correction = (anchor + from_anchor * (float)(length / reach) - next) / (float)delta;
	}
	body->set_velocity(velocity + correction);
	const bool hit = machine->move_character(body, false, 0.0, delta) && body->get_slide_collision_count() > 0;
	// A slack rope that pulls tight really stops the fall.
	const V speed_left = body->get_velocity() - (is_taut ? past_walls(body, correction) : V());
	body->set_velocity(speed_left);
	rope.taut = is_taut;
	rope.energy = 0.5 * (hit ? speed_left : velocity).length_squared() + height_energy;
	draw_rope(machine, action, rope, body, anchor);
}

struct Swing final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Rope &rope = machine->memory<Rope>(index);
		rope = Rope();
		Node *point = chosen_point(machine, action);
		const auto warn = [&](int problem, Node *body) {
			action->call(SC_NAME("_warn_swing"), machine, index, problem, body, point);
		};
		const auto catch_hold = [&](auto *body) {
			const auto *there = as_point(body, point);
			if (!there) {
				return warn(SCSwingAction::NO_POINT, body);
			}
			const double given = finite_or_zero(number_or_variable(
					machine, SC_SETTING(action, rope_length), SC_SETTING(action, rope_length_variable)));
			const double distance = (body->get_global_position() - there->get_global_position()).length();
			rope.started_at = given > 0 ? given : distance;
			rope.length = rope.started_at;
		};
		with_character(machine, SC_SETTING(action, body_path), catch_hold,
				[&](Node *other) { warn(SCSwingAction::NO_CHARACTER, other); });
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Rope &rope = machine->memory<Rope>(index);
		if (!rope.length || !(delta > 0)) {
			return;
		}
		with_character(
				machine, SC_SETTING(action, body_path),
				[&](auto *body) {
					if (const auto *point = as_point(body, chosen_point(machine, action))) {
						swing(machine, action, rope, body, point->get_global_position(), delta);
					}
				},
				[](Node *) {});
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		if (Line2D *line = Object::cast_to<Line2D>(node_of(machine->memory<Rope>(index).line))) {
			line->set_points({});
		}
	}
};

} // namespace

SC_NATIVES(swing) { register_native_action<Swing>("swing"); }
