// Shows the 3D world from its place.
#pragma once

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/core/stored_values.hpp>
#include <godot_cpp/variant/typed_array.hpp>

namespace godot {

class Environment;

class Camera3D : public Node3D {
	GDCLASS(Camera3D, Node3D)

public:
	enum ProjectionType {
		PROJECTION_PERSPECTIVE = 0,
		PROJECTION_ORTHOGONAL = 1,
		PROJECTION_FRUSTUM = 2,
	};

	void make_current();
	void set_current(bool p_enabled);
	bool is_current() const;
	void set_fov(float p_fov);
	float get_fov() const { return fov; }
	/// Its place in the world with the view's own shift, without any scale.
	Transform3D get_camera_transform() const;

	/// From the world to the view's pixels, also for what lies behind the camera: that is mirrored.
	Vector2 unproject_position(const Vector3 &p_world_point) const;
	bool is_position_behind(const Vector3 &p_world_point) const;
	/// Back from there: all that a pixel shows lies on its ray.
	Vector3 project_ray_origin(const Vector2 &p_screen_point) const;
	Vector3 project_ray_normal(const Vector2 &p_screen_point) const;
	Vector3 project_position(const Vector2 &p_screen_point, float p_z_depth) const;
	/// Near, far, left, top, right and bottom, their normals outwards.
	TypedArray<Plane> get_frustum() const;

	ENGINE_RESOURCE(Environment, environment)
	ENGINE_VALUE(Camera3D::ProjectionType, projection, PROJECTION_PERSPECTIVE)
	ENGINE_VALUE(float, size, 1.0f)
	ENGINE_VALUE(float, near, 0.05f)
	ENGINE_VALUE(float, far, 4000.0f)
	ENGINE_VALUE(float, h_offset, 0.0f)
	ENGINE_VALUE(float, v_offset, 0.0f)
	ENGINE_VALUE(uint32_t, cull_mask, 0xfffff)

protected:
	static void _bind_methods();
	void _notification(int p_what);

private:
	float fov = 75.0f;
	/// Takes the view over as soon as it is in the tree.
	bool comes_current = false;

	bool widens() const { return projection != PROJECTION_ORTHOGONAL; }
	Vector2 half_view_at(real_t p_depth) const;
	Vector3 shown_at(const Vector2 &p_screen_point, real_t p_depth) const;
};

} // namespace godot

VARIANT_ENUM_CAST(Camera3D::ProjectionType);
