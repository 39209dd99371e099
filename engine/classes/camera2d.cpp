// Shows the 2D world around itself.
#include <godot_cpp/classes/camera2d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/core/error_macros.hpp>

ENGINE_CLASS(Camera2D)

namespace godot {

void Camera2D::set_limit(Side p_margin, int32_t p_limit) {
	ERR_FAIL_INDEX((int)p_margin, 4);
	limits[p_margin] = p_limit;
}
int32_t Camera2D::get_limit(Side p_margin) const {
	ERR_FAIL_INDEX_V((int)p_margin, 4, 0);
	return limits[p_margin];
}
void Camera2D::set_zoom(const Vector2 &p_zoom) {
	ERR_FAIL_COND_MSG(p_zoom.x == 0 || p_zoom.y == 0, "Zoom level must be different from 0 (can be negative).");
	zoom = p_zoom;
}

void Camera2D::_bind_methods() {
	BIND_VALUE(offset);
	BIND_VALUE(anchor_mode, PROPERTY_HINT_ENUM, "Fixed Top Left,Drag Center");
	BIND_PROPERTY(ignore_rotation, set_ignore_rotation, is_ignoring_rotation);
	BIND_FLAG(enabled);
	BIND_VALUE(zoom);
	BIND_VALUE(process_callback, PROPERTY_HINT_ENUM, "Physics,Idle");
	BIND_METHOD(set_limit, "margin", "limit");
	BIND_METHOD(get_limit, "margin");
	ADD_PROPERTYI(PropertyInfo(Variant::INT, "limit_left"), "set_limit", "get_limit", SIDE_LEFT);
	ADD_PROPERTYI(PropertyInfo(Variant::INT, "limit_top"), "set_limit", "get_limit", SIDE_TOP);
	ADD_PROPERTYI(PropertyInfo(Variant::INT, "limit_right"), "set_limit", "get_limit", SIDE_RIGHT);
	ADD_PROPERTYI(PropertyInfo(Variant::INT, "limit_bottom"), "set_limit", "get_limit", SIDE_BOTTOM);
	BIND_ENUM_CONSTANT(ANCHOR_MODE_FIXED_TOP_LEFT);
	BIND_ENUM_CONSTANT(ANCHOR_MODE_DRAG_CENTER);
	BIND_ENUM_CONSTANT(CAMERA2D_PROCESS_PHYSICS);
	BIND_ENUM_CONSTANT(CAMERA2D_PROCESS_IDLE);
}

} // namespace godot
