// The physics itself, where nodes tell too little: bodies by the numbers that `get_rid` answers.
#pragma once

#include <godot_cpp/core/object.hpp>

namespace engine {
// Reaches bodies by RID instead of by node: the body methods take such a number, and the private
// body_of turns it into an engine::Body pointer. State is read and written as a Variant picked by
// BodyState, while parameters have just a getter, picked by BodyParameter.
class Body;
}

namespace godot {

class PhysicsDirectBodyState2D;

class PhysicsServer2D : public Object {
	GDCLASS(PhysicsServer2D, Object)

public:
	void set_active(bool p_active) {}
	enum BodyMode {
		BODY_MODE_STATIC = 0,
		BODY_MODE_KINEMATIC = 1,
		BODY_MODE_RIGID = 2,
		BODY_MODE_RIGID_LINEAR = 3,
	};
	enum BodyParameter {
		BODY_PARAM_BOUNCE = 0,
		BODY_PARAM_FRICTION = 1,
		BODY_PARAM_MASS = 2,
		BODY_PARAM_INERTIA = 3,
	};
	enum BodyState {
		BODY_STATE_TRANSFORM = 0,
		BODY_STATE_LINEAR_VELOCITY = 1,
		BODY_STATE_ANGULAR_VELOCITY = 2,
		BODY_STATE_SLEEPING = 3,
		BODY_STATE_CAN_SLEEP = 4,
	};

	static PhysicsServer2D *get_singleton();

	RID body_get_space(const RID &p_body) const;
	Variant body_get_state(const RID &p_body, PhysicsServer2D::BodyState p_state) const;

	/// Null for a body outside the world.
	PhysicsDirectBodyState2D *body_get_direct_state(const RID &p_body);
	void body_set_mode(const RID &p_body, PhysicsServer2D::BodyMode p_mode);
	PhysicsServer2D::BodyMode body_get_mode(const RID &p_body) const;
	Variant body_get_param(const RID &p_body, PhysicsServer2D::BodyParameter p_param) const;
	void body_set_state(const RID &p_body, PhysicsServer2D::BodyState p_state, const Variant &p_value);

protected:
	static void _bind_methods();

private:
	// Static, so the lookup can't lean on any field of the server object.
	static engine::Body *body_of(const RID &p_body);
};

} // namespace godot

// A bound method can take or return an enum once this cast lets it travel through Variant. It
// stands after the class because a nested enum can't be named earlier.
VARIANT_ENUM_CAST(PhysicsServer2D::BodyMode);
VARIANT_ENUM_CAST(PhysicsServer2D::BodyParameter);
VARIANT_ENUM_CAST(PhysicsServer2D::BodyState);
