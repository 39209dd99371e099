// A straight line to ask the 3D space about.
#pragma once

#include <godot_cpp/core/space_question.hpp>

namespace godot {

class PhysicsRayQueryParameters3D : public engine::SpaceQuestion {
	GDCLASS(PhysicsRayQueryParameters3D, RefCounted)

	ENGINE_VALUE(Vector3, from)
	ENGINE_VALUE(Vector3, to)

	static Ref<PhysicsRayQueryParameters3D> create(const Vector3 &p_from, const Vector3 &p_to,
			uint32_t p_collision_mask = UINT32_MAX, const TypedArray<RID> &p_exclude = {});

protected:
	static void _bind_methods();
};

} // namespace godot
