// The physics itself, where nodes tell too little: bodies by the numbers that `get_rid` answers.
#pragma once

#include <godot_cpp/core/object.hpp>

namespace engine {
class Body;
}

namespace godot {

class PhysicsDirectBodyState3D;

class PhysicsServer3D : public Object {
	GDCLASS(PhysicsServer3D, Object)

public:
	void set_active(bool p_active) {}
	enum BodyState { BODY_STATE_TRANSFORM };

	static PhysicsServer3D *get_singleton();

	RID body_get_space(const RID &p_body) const;
	Variant body_get_state(const RID &p_body, PhysicsServer3D::BodyState p_state) const;

	/// Null for a body outside the world.
	PhysicsDirectBodyState3D *body_get_direct_state(const RID &p_body);

protected:
	static void _bind_methods();

private:
	static engine::Body *body_of(const RID &p_body);
};

} // namespace godot
