// Shows the 2D world around itself, by moving the canvas of its viewport.
//
// The canvas follows a changed setting at once, and a moved camera when nodes are told of their moves: several times in
// each frame, at the latest before it is drawn.
#include <godot_cpp/classes/camera2d.hpp>

#include "core/engine_class.hpp"
#include "core/view_access.hpp"

#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

ENGINE_CLASS(Camera2D)

namespace engine {

void ViewAccess::follow_camera(Viewport *p_viewport) {
	if (const Camera2D *camera = p_viewport->get_camera_2d()) {
		p_viewport->set_canvas_transform(camera->world_to_view());
	}
}

} // namespace engine

namespace godot {

using engine::ViewAccess;

Camera2D::Camera2D() { set_notify_transform(true); }

void Camera2D::_notification(int p_what) {
	switch (p_what) {
		case NOTIFICATION_ENTER_TREE:
			if (!is_inside_tree()) {
				// Whoever saw it come has taken it out again.
				break;
			}
			in_view = true;
			if (enabled) {
				wait_for_view();
			}
			break;
		case NOTIFICATION_EXIT_TREE:
			in_view = false;
			leave_view();
			break;
		case NOTIFICATION_TRANSFORM_CHANGED: looks_elsewhere(); break;
		default: break;
	}
}

// Who is looked through.

void Camera2D::wait_for_view() {
	ViewAccess::cameras_2d(get_viewport()).add(get_instance_id());
	looks_elsewhere();
}
void Camera2D::leave_view() {
	const bool was_current = is_current();
	ViewAccess::cameras_2d(get_viewport()).remove(get_instance_id());
	if (was_current) {
		get_viewport()->set_canvas_transform(Transform2D());
		ViewAccess::follow_camera(get_viewport());
	}
}
void Camera2D::set_enabled(bool p_enabled) {
	if (enabled == p_enabled) {
		return;
	}
	enabled = p_enabled;
	if (in_view) {
		enabled ? wait_for_view() : leave_view();
	}
}
void Camera2D::make_current() {
	ERR_FAIL_COND_MSG(!enabled || !in_view, "Only a camera that is enabled and in the scene tree can be made current.");
	ViewAccess::cameras_2d(get_viewport()).show(get_instance_id());
	looks_elsewhere();
}
bool Camera2D::is_current() const { return is_inside_tree() && get_viewport()->get_camera_2d() == this; }

// Where it looks.

void Camera2D::looks_elsewhere() {
	if (is_current()) {
		ViewAccess::follow_camera(get_viewport());
	}
}

Transform2D Camera2D::world_to_view() const {
	const Vector2 view = get_viewport_rect().size;
	const Vector2 own_place_in_view = anchor_mode == ANCHOR_MODE_DRAG_CENTER ? view / 2 : Vector2();
	Transform2D view_to_world;
	view_to_world.set_rotation_and_scale(ignore_rotation ? 0.0 : get_global_rotation(), Vector2(1, 1) / zoom);

	// Limits hold all that is seen. Where the view is larger than what they leave, it begins at the left and at the top.
	const Rect2 seen = view_to_world.xform(Rect2(-own_place_in_view, view));
	Vector2 place = get_global_position();
	for (const int axis : {0, 1}) {
		const real_t lowest = limits[axis] - seen.position[axis];
		const real_t highest = limits[axis + 2] - seen.get_end()[axis];
		place[axis] = std::max(lowest, std::min(place[axis], highest));
	}
	view_to_world.set_origin(place + offset - view_to_world.basis_xform(own_place_in_view));
	return view_to_world.affine_inverse();
}

void Camera2D::set_offset(const Vector2 &p_offset) {
	offset = p_offset;
	looks_elsewhere();
}
void Camera2D::set_anchor_mode(Camera2D::AnchorMode p_anchor_mode) {
	anchor_mode = p_anchor_mode;
	looks_elsewhere();
}
void Camera2D::set_ignore_rotation(bool p_ignore) {
	ignore_rotation = p_ignore;
	looks_elsewhere();
}
void Camera2D::set_zoom(const Vector2 &p_zoom) {
	ERR_FAIL_COND_MSG(p_zoom.x == 0 || p_zoom.y == 0, "Zoom level must be different from 0 (can be negative).");
	zoom = p_zoom;
	looks_elsewhere();
}
void Camera2D::set_limit(Side p_margin, int32_t p_limit) {
	ERR_FAIL_INDEX((int)p_margin, 4);
	limits[p_margin] = p_limit;
	looks_elsewhere();
}
int32_t Camera2D::get_limit(Side p_margin) const {
	ERR_FAIL_INDEX_V((int)p_margin, 4, 0);
	return limits[p_margin];
}

void Camera2D::_bind_methods() {
	BIND_METHOD(make_current);
	BIND_METHOD(is_current);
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
