// Shows the 3D world from its place.
#include <godot_cpp/classes/camera3d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/core/error_macros.hpp>

ENGINE_CLASS(Camera3D)

namespace godot {

void Camera3D::set_fov(float p_fov) {
	ERR_FAIL_COND(p_fov < 1 || p_fov > 179);
	fov = p_fov;
}

void Camera3D::_bind_methods() {
	BIND_VALUE(cull_mask, PROPERTY_HINT_LAYERS_3D_RENDER);
	BIND_VALUE(h_offset);
	BIND_VALUE(v_offset);
	BIND_VALUE(projection, PROPERTY_HINT_ENUM, "Perspective,Orthogonal,Frustum");
	BIND_VALUE(fov, PROPERTY_HINT_RANGE, "1,179,0.1,degrees");
	BIND_VALUE(size);
	BIND_VALUE(near);
	BIND_VALUE(far);
	BIND_ENUM_CONSTANT(PROJECTION_PERSPECTIVE);
	BIND_ENUM_CONSTANT(PROJECTION_ORTHOGONAL);
	BIND_ENUM_CONSTANT(PROJECTION_FRUSTUM);
}

} // namespace godot
