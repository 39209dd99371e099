// What a body touched in the last step. It lives as long as its body.
#pragma once

#include <godot_cpp/core/object.hpp>

namespace engine {
struct TouchRecord;
}

namespace godot {

class PhysicsDirectBodyState3D : public Object {
	GDCLASS(PhysicsDirectBodyState3D, Object)

public:
	float get_inverse_mass() const { return 0; }
	Vector3 get_inverse_inertia() const { return Vector3(1, 1, 1); }
	int32_t get_contact_count() const;
	/// In the world, whatever is local in these names.
	Vector3 get_contact_local_position(int32_t p_contact_idx) const;
	Vector3 get_contact_local_normal(int32_t p_contact_idx) const;
	Vector3 get_contact_local_velocity_at_position(int32_t p_contact_idx) const;
	Vector3 get_contact_collider_velocity_at_position(int32_t p_contact_idx) const;
	Object *get_contact_collider_object(int32_t p_contact_idx) const;
	uint64_t get_contact_collider_id(int32_t p_contact_idx) const;

protected:
	static void _bind_methods();

private:
	friend class PhysicsServer3D;
	const std::vector<engine::TouchRecord> *records = nullptr;
};

} // namespace godot
