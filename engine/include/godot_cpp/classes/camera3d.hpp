// Shows the 3D world from its place.
#pragma once

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class Camera3D : public Node3D {
	GDCLASS(Camera3D, Node3D)

public:
	enum ProjectionType {
		PROJECTION_PERSPECTIVE = 0,
		PROJECTION_ORTHOGONAL = 1,
		PROJECTION_FRUSTUM = 2,
	};

	void set_fov(float p_fov);
	float get_fov() const { return fov; }

	ENGINE_VALUE(Camera3D::ProjectionType, projection, PROJECTION_PERSPECTIVE)
	ENGINE_VALUE(float, size, 1.0f)
	ENGINE_VALUE(float, near, 0.05f)
	ENGINE_VALUE(float, far, 4000.0f)
	ENGINE_VALUE(float, h_offset, 0.0f)
	ENGINE_VALUE(float, v_offset, 0.0f)
	ENGINE_VALUE(uint32_t, cull_mask, 0xfffff)

private:
	float fov = 75.0f;

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(Camera3D::ProjectionType);
