// The physics itself, where nodes tell too little.
#include <godot_cpp/classes/physics_server2d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/physics_direct_body_state2d.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

// Gives access by RID to the simulated bodies behind 2D collision nodes. The RID carries the
// node's instance id; body_of leads from it to the node and on to its engine::Body, which the
// other methods read or change. Modes and speeds are translated between the server's terms and
// those of the body.
ENGINE_SINGLETON(PhysicsServer2D)

namespace godot {

using engine::Body;

/// A body goes by its node's own number.
static Object *object_of(const RID &p_body) { return ObjectDB::get_instance(p_body.get_id()); }
// Null if the node is gone, isn't a CollisionObject2D or has no body, so callers have to check.
Body *PhysicsServer2D::body_of(const RID &p_body) {
	const CollisionObject2D *object = cast_to<CollisionObject2D>(object_of(p_body));
	return object ? object->solid->body.get() : nullptr;
}

RID PhysicsServer2D::body_get_space(const RID &p_body) const {
	// The answer only tells whether the body is in the world: its own RID if so, an empty one if
	// not.
	const Body *body = body_of(p_body);
	return body && body->is_in_world() ? p_body : RID();
}
Variant PhysicsServer2D::body_get_state(const RID &p_body, PhysicsServer2D::BodyState p_state) const {
	return cast_to<CollisionObject2D>(object_of(p_body))->get_global_transform();
}

PhysicsDirectBodyState2D *PhysicsServer2D::body_get_direct_state(const RID &p_body) {
	Body *body = body_of(p_body);
	ERR_FAIL_NULL_V(body, nullptr);
	// Being outside the world is an ordinary case and gives null without an error, unlike an
	// unknown body.
	if (!body->is_in_world()) {
		return nullptr;
	}
	// Made when first asked for and then kept in the body, so later calls return the same object.
	if (!body->direct_state) {
		PhysicsDirectBodyState2D *state = memnew(PhysicsDirectBodyState2D);
		// Points into the body, so the state is of use only while the body lives.
		state->records = &body->get_records();
		body->direct_state = state;
	}
	return static_cast<PhysicsDirectBodyState2D *>(body->direct_state);
}

void PhysicsServer2D::body_set_mode(const RID &p_body, PhysicsServer2D::BodyMode p_mode) {
	Body *body = body_of(p_body);
	ERR_FAIL_NULL(body);
	// Any mode but the linear one lets the body turn again.
	body->can_turn = p_mode != BODY_MODE_RIGID_LINEAR;
	// Body has no linear mode. The linear value is the highest, so min folds it into rigid and
	// can_turn keeps the difference; this needs the other values to match Body::Mode.
	body->set_mode((Body::Mode)std::min(p_mode, BODY_MODE_RIGID));
}
PhysicsServer2D::BodyMode PhysicsServer2D::body_get_mode(const RID &p_body) const {
	const Body *body = body_of(p_body);
	ERR_FAIL_NULL_V(body, BODY_MODE_STATIC);
	const BodyMode mode = (BodyMode)body->get_mode();
	// The way back: rigid without turning is reported as linear.
	return mode == BODY_MODE_RIGID && !body->can_turn ? BODY_MODE_RIGID_LINEAR : mode;
}

Variant PhysicsServer2D::body_get_param(const RID &p_body, PhysicsServer2D::BodyParameter p_param) const {
	Body *body = body_of(p_body);
	ERR_FAIL_NULL_V(body, 0);
	switch (p_param) {
		// Without a material a body has bounce 0 and friction 1.
		case BODY_PARAM_BOUNCE: return body->material.is_valid() ? body->material->get_bounce() : 0.0f;
		case BODY_PARAM_FRICTION: return body->material.is_valid() ? body->material->get_friction() : 1.0f;
		case BODY_PARAM_MASS: return body->mass;
		// In 2D a body turns about z, so only that part counts; it is 0 as long as the inertia
		// isn't known.
		case BODY_PARAM_INERTIA: return body->knows_inertia() ? body->inertia().z : 0.0;
	}
	ERR_FAIL_V_MSG(0, "There is no such parameter of a body.");
}

void PhysicsServer2D::body_set_state(const RID &p_body, PhysicsServer2D::BodyState p_state, const Variant &p_value) {
	Body *body = body_of(p_body);
	ERR_FAIL_NULL(body);
	// Read whole and written back with one part changed, so that setting the linear velocity keeps
	// the angular one, and the other way round.
	engine::Speed speed = body->get_speed();
	switch (p_state) {
		case BODY_STATE_TRANSFORM: cast_to<CollisionObject2D>(object_of(p_body))->set_global_transform(p_value); break;
		case BODY_STATE_LINEAR_VELOCITY:
			speed.along = engine::Point(Vector2(p_value));
			body->set_speed(speed);
			break;
		case BODY_STATE_ANGULAR_VELOCITY:
			speed.turn.z = p_value;
			body->set_speed(speed);
			break;
		case BODY_STATE_SLEEPING: body->set_sleeping(p_value); break;
		case BODY_STATE_CAN_SLEEP: body->set_can_sleep(p_value); break;
	}
}

void PhysicsServer2D::_bind_methods() {
	BIND_METHOD(body_get_direct_state, "body");
	BIND_METHOD(body_set_mode, "body", "mode");
	BIND_METHOD(body_get_mode, "body");
	BIND_METHOD(body_get_param, "body", "param");
	BIND_METHOD(body_set_state, "body", "state", "value");
	BIND_ENUM_CONSTANT(BODY_MODE_STATIC);
	BIND_ENUM_CONSTANT(BODY_MODE_KINEMATIC);
	BIND_ENUM_CONSTANT(BODY_MODE_RIGID);
	BIND_ENUM_CONSTANT(BODY_MODE_RIGID_LINEAR);
	BIND_ENUM_CONSTANT(BODY_PARAM_BOUNCE);
	BIND_ENUM_CONSTANT(BODY_PARAM_FRICTION);
	BIND_ENUM_CONSTANT(BODY_PARAM_MASS);
	BIND_ENUM_CONSTANT(BODY_PARAM_INERTIA);
	BIND_ENUM_CONSTANT(BODY_STATE_TRANSFORM);
	BIND_ENUM_CONSTANT(BODY_STATE_LINEAR_VELOCITY);
	BIND_ENUM_CONSTANT(BODY_STATE_ANGULAR_VELOCITY);
	BIND_ENUM_CONSTANT(BODY_STATE_SLEEPING);
	BIND_ENUM_CONSTANT(BODY_STATE_CAN_SLEEP);
}

} // namespace godot
