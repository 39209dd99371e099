// A straight line to ask the 2D space about.
#pragma once

#include <godot_cpp/core/space_question.hpp>

namespace godot {

class PhysicsRayQueryParameters2D : public engine::SpaceQuestion {
	GDCLASS(PhysicsRayQueryParameters2D, RefCounted)

	ENGINE_VALUE(Vector2, from)
	ENGINE_VALUE(Vector2, to)

	static Ref<PhysicsRayQueryParameters2D> create(const Vector2 &p_from, const Vector2 &p_to,
			uint32_t p_collision_mask = UINT32_MAX, const TypedArray<RID> &p_exclude = {});

protected:
	static void _bind_methods();
};

} // namespace godot
