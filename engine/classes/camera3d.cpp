// Shows the 3D world from its place.
//
// The camera looks along its own -Z axis. At each depth it sees a rectangle, whose size is all that the kinds of
// projection differ in; everything else follows from it.
#include <godot_cpp/classes/camera3d.hpp>

#include "core/engine_class.hpp"
#include "core/view_access.hpp"

#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/core/error_macros.hpp>

ENGINE_CLASS(Camera3D)

namespace godot {

using engine::ViewAccess;

ENGINE_RESOURCE_ACCESS(Camera3D, Environment, environment)

void Camera3D::_notification(int p_what) {
	switch (p_what) {
		case NOTIFICATION_ENTER_TREE:
			ViewAccess::cameras_3d(get_viewport()).add(get_instance_id());
			if (comes_current) {
				make_current();
			}
			break;
		case NOTIFICATION_EXIT_TREE:
			// It takes the view over again when it comes back.
			comes_current = is_current();
			ViewAccess::cameras_3d(get_viewport()).remove(get_instance_id());
			break;
		default: break;
	}
}

// Who is looked through.

void Camera3D::make_current() {
	comes_current = true;
	if (is_inside_tree()) {
		ViewAccess::cameras_3d(get_viewport()).show(get_instance_id());
	}
}
void Camera3D::set_current(bool p_enabled) {
	if (p_enabled) {
		make_current();
		return;
	}
	comes_current = false;
	if (is_current()) {
		ViewAccess::cameras_3d(get_viewport()).step_back(get_instance_id());
	}
}
bool Camera3D::is_current() const { return is_inside_tree() ? get_viewport()->get_camera_3d() == this : comes_current; }

// What it sees.

void Camera3D::set_fov(float p_fov) {
	ERR_FAIL_COND(p_fov < 1 || p_fov > 179);
	fov = p_fov;
}

Transform3D Camera3D::get_camera_transform() const {
	const Transform3D place = get_global_transform().orthonormalized();
	return place.translated_local(Vector3(h_offset, v_offset, 0));
}

/// Half the width and height of what it sees that far away.
Vector2 Camera3D::half_view_at(real_t p_depth) const {
	real_t height = size / 2;
	if (projection == PROJECTION_PERSPECTIVE) {
		height = Math::tan(Math::deg_to_rad(fov) / 2) * p_depth;
	} else if (projection == PROJECTION_FRUSTUM) {
		height = size / 2 / near * p_depth;
	}
	return Vector2(height * get_viewport()->get_visible_rect().size.aspect(), height);
}

/// In the camera's own space, what a pixel shows that far away.
Vector3 Camera3D::shown_at(const Vector2 &p_screen_point, real_t p_depth) const {
	const Vector2 from_middle = p_screen_point / get_viewport()->get_visible_rect().size * 2 - Vector2(1, 1);
	const Vector2 place = from_middle * half_view_at(p_depth);
	return Vector3(place.x, -place.y, -p_depth);
}

#define ERR_FAIL_OUTSIDE_TREE(m_answer)                                                                                \
	ERR_FAIL_COND_V_MSG(!is_inside_tree(), m_answer, "A camera sees nothing while it is outside the scene tree.")

Vector2 Camera3D::unproject_position(const Vector3 &p_world_point) const {
	ERR_FAIL_OUTSIDE_TREE(Vector2());
	const Vector3 place = get_camera_transform().xform_inv(p_world_point);
	const Vector2 half_view = half_view_at(-place.z);
	if (Math::is_zero_approx(half_view.y)) {
		// Right beside the camera.
		return Vector2();
	}
	const Vector2 from_middle = Vector2(place.x, -place.y) / half_view;
	return (from_middle + Vector2(1, 1)) * get_viewport()->get_visible_rect().size / 2;
}

/// What is nearer than the near side isn't seen either.
bool Camera3D::is_position_behind(const Vector3 &p_world_point) const {
	ERR_FAIL_OUTSIDE_TREE(false);
	return -get_camera_transform().xform_inv(p_world_point).z < near;
}

Vector3 Camera3D::project_ray_origin(const Vector2 &p_screen_point) const {
	ERR_FAIL_OUTSIDE_TREE(Vector3());
	return get_camera_transform().xform(shown_at(p_screen_point, widens() ? 0 : near));
}
Vector3 Camera3D::project_ray_normal(const Vector2 &p_screen_point) const {
	ERR_FAIL_OUTSIDE_TREE(Vector3());
	const Vector3 along = shown_at(p_screen_point, 1) - shown_at(p_screen_point, 0);
	return get_camera_transform().basis.xform(along).normalized();
}
Vector3 Camera3D::project_position(const Vector2 &p_screen_point, float p_z_depth) const {
	ERR_FAIL_OUTSIDE_TREE(Vector3());
	return get_camera_transform().xform(shown_at(p_screen_point, p_z_depth));
}

TypedArray<Plane> Camera3D::get_frustum() const {
	ERR_FAIL_OUTSIDE_TREE(TypedArray<Plane>());
	const Transform3D place = get_camera_transform();
	// How the sides lean outwards, and how far from the middle they begin.
	const Vector2 begin = half_view_at(0);
	const Vector2 lean = half_view_at(1) - begin;
	TypedArray<Plane> sides;
	const auto add = [&](const Vector3 &p_outwards, real_t p_distance) {
		const Vector3 normal = place.basis.xform(p_outwards.normalized());
		sides.push_back(Plane(normal, normal.dot(place.origin) + p_distance));
	};
	add(Vector3(0, 0, 1), -near);
	add(Vector3(0, 0, -1), far);
	add(Vector3(-1, 0, lean.x), begin.x);
	add(Vector3(0, 1, lean.y), begin.y);
	add(Vector3(1, 0, lean.x), begin.x);
	add(Vector3(0, -1, lean.y), begin.y);
	return sides;
}

void Camera3D::_bind_methods() {
	BIND_METHOD(make_current);
	BIND_METHOD(get_camera_transform);
	BIND_METHOD(unproject_position, "world_point");
	BIND_METHOD(is_position_behind, "world_point");
	BIND_METHOD(project_ray_origin, "screen_point");
	BIND_METHOD(project_ray_normal, "screen_point");
	BIND_METHOD(project_position, "screen_point", "z_depth");
	BIND_METHOD(get_frustum);
	BIND_VALUE(cull_mask, PROPERTY_HINT_LAYERS_3D_RENDER);
	BIND_VALUE(environment, PROPERTY_HINT_RESOURCE_TYPE, "Environment");
	BIND_VALUE(h_offset);
	BIND_VALUE(v_offset);
	BIND_VALUE(projection, PROPERTY_HINT_ENUM, "Perspective,Orthogonal,Frustum");
	BIND_FLAG(current);
	BIND_VALUE(fov, PROPERTY_HINT_RANGE, "1,179,0.1,degrees");
	BIND_VALUE(size);
	BIND_VALUE(near);
	BIND_VALUE(far);
	BIND_ENUM_CONSTANT(PROJECTION_PERSPECTIVE);
	BIND_ENUM_CONSTANT(PROJECTION_ORTHOGONAL);
	BIND_ENUM_CONSTANT(PROJECTION_FRUSTUM);
}

} // namespace godot
