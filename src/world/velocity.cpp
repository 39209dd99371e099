// Velocities and directions; see the header.
#include "world/velocity.h"

#include "common/by_object.h"
#include "common/names.h"
#include "common/thresholds.h"
#include "common/twins.h"
#include "world/facing.h"
#include "world/passing.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/physics_direct_body_state2d.hpp>
#include <godot_cpp/classes/physics_direct_body_state3d.hpp>
#include <godot_cpp/classes/physics_server2d.hpp>
#include <godot_cpp/classes/physics_server3d.hpp>

#include <algorithm>

/// An impulse is in the physics at once. The node hears of it after the next step.
template <typename Server, typename Rigid>
static Variant speed_in_physics(const Rigid *body) {
	return body->is_freeze_enabled()
			? Variant(body->get_linear_velocity())
			: Server::get_singleton()->body_get_state(body->get_rid(), Server::BODY_STATE_LINEAR_VELOCITY);
}

Variant velocity_of(Object *body) {
	if (const RigidBody2D *flat = Object::cast_to<RigidBody2D>(body)) {
		return speed_in_physics<PhysicsServer2D>(flat);
	}
	if (const RigidBody3D *deep = Object::cast_to<RigidBody3D>(body)) {
		return speed_in_physics<PhysicsServer3D>(deep);
	}
	Variant velocity;
	with_twin<CharacterBody2D, CharacterBody3D>(
			body, [&](const auto *character) { velocity = character->get_velocity(); });
	return velocity;
}

bool set_velocity_of(Object *body, const Variant &velocity) {
	return with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		character->set_velocity(velocity);
	}) || with_twin<RigidBody2D, RigidBody3D>(body, [&](auto *rigid) {
		land_now(rigid, SC_NAME("freeze"));
		rigid->set_linear_velocity(velocity);
	});
}

/// How many times the mass that the engine still reckons with goes into the body's own; 0 for a body that nothing
/// moves.
template <typename Server, typename Body>
static float mass_ahead_of_engine(const Body *body) {
	const auto *state = Server::get_singleton()->body_get_direct_state(body->get_rid());
	return state ? (float)(state->get_inverse_mass() * body->get_mass()) : 0;
}
template <typename V>
static V as_engine_needs(const V &push, float ahead) {
	return ahead > 0 ? push / ahead : push;
}
void shove(RigidBody2D *body, const Vector2 &push) {
	body->apply_central_impulse(as_engine_needs(push, mass_ahead_of_engine<PhysicsServer2D>(body)));
}
void shove(RigidBody3D *body, const Vector3 &push) {
	body->apply_central_impulse(as_engine_needs(push, mass_ahead_of_engine<PhysicsServer3D>(body)));
}

double frames_in(const Node *body, double seconds) {
	const double frame = Engine::get_singleton()->is_in_physics_frame() ? body->get_physics_process_delta_time() : 0;
	constexpr double ONE = 1.5;
	return frame > 0 && seconds > frame * ONE ? seconds / frame : 1;
}

// ---- Arriving ----

namespace {

double seconds_to_act() { return (double)STEPS_TO_ACT / Engine::get_singleton()->get_physics_ticks_per_second(); }

struct Sent {
	Variant velocity;
	/// For how long it was sent on, and in the last step alone.
	double seconds = 0, last_step = 0;
	uint64_t frame = 0;
};
SCByObject<Sent> &sent_things() {
	static auto *const things = new SCByObject<Sent>;
	return *things;
}

} // namespace

void note_sent_on(const Node *node, const Variant &velocity, double seconds) {
	const uint64_t frame = Engine::get_singleton()->get_physics_frames();
	Sent &sent = sent_things().of(node->get_instance_id());
	const double before = frame <= sent.frame + 1 ? sent.seconds : 0;
	sent = {velocity, before + seconds, seconds, frame};
}

Variant way_of_arrival(const Node *node) {
	const Sent *sent = sent_things().find(node->get_instance_id());
	const bool is_new = sent && sent->frame + STEPS_TO_ACT >= Engine::get_singleton()->get_physics_frames();
	const bool is_body = Object::cast_to<PhysicsBody2D>(node) || Object::cast_to<PhysicsBody3D>(node);
	const Variant velocity = is_new ? sent->velocity : is_body ? Variant() : node->get(SC_NAME("velocity"));
	const double last_bit = seconds_to_act();
	const float seconds = (float)(is_new ? std::min(sent->seconds, std::max(sent->last_step, last_bit)) : last_bit);
	switch (velocity.get_type()) {
		case Variant::VECTOR2: return (Vector2)velocity * seconds;
		case Variant::VECTOR3: return (Vector3)velocity * seconds;
		default: return Variant();
	}
}

// ---- Walking ----

std::optional<double> walking_speed_of(const Node *node) {
	if (const CharacterBody2D *flat = Object::cast_to<CharacterBody2D>(node)) {
		return flat->get_velocity().length();
	}
	const CharacterBody3D *deep = Object::cast_to<CharacterBody3D>(node);
	const Variant velocity = deep ? Variant(deep->get_velocity()) : node ? node->get(SC_NAME("velocity")) : Variant();
	if (velocity.get_type() == Variant::VECTOR2) {
		return ((Vector2)velocity).length();
	}
	if (velocity.get_type() == Variant::VECTOR3) {
		const Vector3 along = velocity;
		return Vector2(along.x, along.z).length();
	}
	return std::nullopt;
}

double slowest_walk_of(const Node *node) { return Object::cast_to<Node2D>(node) ? 10 : 0.2; }

// ---- Own axes ----

static Vector2 upright(const Node2D *node, const Vector2 &own) {
	return was_sent_left(node) ? Vector2(own.x, -own.y) : own;
}

Vector2 push_from(const Node2D *node, const Vector2 &push) {
	return upright(node, push).rotated(node->get_global_rotation());
}
Vector3 push_from(const Node3D *node, const Vector3 &push) { return node->get_global_basis().xform(push); }

Vector2 way_from(const Node2D *node, const Vector2 &way) {
	const bool is_mirrored = node->get_global_transform().determinant() < 0;
	return Vector2(way.x, is_mirrored ? -way.y : way.y).rotated(node->get_global_rotation());
}
Vector3 way_from(const Node3D *node, const Vector3 &way) {
	return node->get_global_basis().orthonormalized().xform(way);
}

Vector2 speed_seen_from(const Node2D *node, const Vector2 &speed) {
	return upright(node, speed.rotated(-node->get_global_rotation()));
}
Vector3 speed_seen_from(const Node3D *node, const Vector3 &speed) {
	return node->get_global_basis().orthonormalized().xform_inv(speed);
}
