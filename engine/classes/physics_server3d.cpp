// The physics itself, where nodes tell too little.
#include <godot_cpp/classes/physics_server3d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/physics_direct_body_state3d.hpp>
#include <godot_cpp/core/error_macros.hpp>

// Gives access by RID to the simulated bodies behind 3D collision nodes, with the node's instance
// id as the RID's number. body_of finds the body, and the direct state built on it is kept there
// for later calls.
ENGINE_SINGLETON(PhysicsServer3D)

namespace godot {

using engine::Body;

/// A body goes by its node's own number.
static Object *object_of(const RID &p_body) { return ObjectDB::get_instance(p_body.get_id()); }
// Null if the node is gone, isn't a CollisionObject3D or has no body.
Body *PhysicsServer3D::body_of(const RID &p_body) {
	const CollisionObject3D *object = cast_to<CollisionObject3D>(object_of(p_body));
	return object ? object->solid->body.get() : nullptr;
}

RID PhysicsServer3D::body_get_space(const RID &p_body) const {
	// A body in the world answers with its own RID, any other with an empty one.
	const Body *body = body_of(p_body);
	return body && body->is_in_world() ? p_body : RID();
}
Variant PhysicsServer3D::body_get_state(const RID &p_body, PhysicsServer3D::BodyState p_state) const {
	return cast_to<CollisionObject3D>(object_of(p_body))->get_global_transform();
}

PhysicsDirectBodyState3D *PhysicsServer3D::body_get_direct_state(const RID &p_body) {
	Body *body = body_of(p_body);
	ERR_FAIL_NULL_V(body, nullptr);
	if (!body->is_in_world()) {
		return nullptr;
	}
	if (!body->direct_state) {
		PhysicsDirectBodyState3D *state = memnew(PhysicsDirectBodyState3D);
		// The state reads the body's own records through this pointer and must not be used after
		// the body is gone.
		state->records = &body->get_records();
		body->direct_state = state;
	}
	return static_cast<PhysicsDirectBodyState3D *>(body->direct_state);
}

void PhysicsServer3D::_bind_methods() { BIND_METHOD(body_get_direct_state, "body"); }

} // namespace godot
