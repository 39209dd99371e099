// A 4 by 4 matrix that maps what a camera sees to the screen.
#pragma once

#include <godot_cpp/variant/plane.hpp>
#include <godot_cpp/variant/vector2.hpp>
#include <godot_cpp/variant/vector3.hpp>
#include <godot_cpp/variant/vector4.hpp>

namespace godot {

class Array;
class String;
struct AABB;
struct Rect2;
struct Transform3D;

struct [[nodiscard]] Projection {
	enum Planes { PLANE_NEAR, PLANE_FAR, PLANE_LEFT, PLANE_TOP, PLANE_RIGHT, PLANE_BOTTOM };

	Vector4 columns[4] = {Vector4(1, 0, 0, 0), Vector4(0, 1, 0, 0), Vector4(0, 0, 1, 0), Vector4(0, 0, 0, 1)};

	constexpr Projection() {}
	constexpr Projection(const Vector4 &p_x, const Vector4 &p_y, const Vector4 &p_z, const Vector4 &p_w) :
			columns{p_x, p_y, p_z, p_w} {}
	Projection(const Transform3D &p_transform);
	operator Transform3D() const;

	const Vector4 &operator[](int p_axis) const { return columns[p_axis]; }
	Vector4 &operator[](int p_axis) { return columns[p_axis]; }

	void set_identity() { *this = Projection(); }
	void set_zero() { *this = Projection(Vector4(), Vector4(), Vector4(), Vector4()); }
	void set_perspective(
			real_t p_fovy_degrees, real_t p_aspect, real_t p_z_near, real_t p_z_far, bool p_flip_fov = false);
	void set_perspective(real_t p_fovy_degrees, real_t p_aspect, real_t p_z_near, real_t p_z_far, bool p_flip_fov,
			int p_eye, real_t p_intraocular_dist, real_t p_convergence_dist);
	void set_orthogonal(real_t p_left, real_t p_right, real_t p_bottom, real_t p_top, real_t p_znear, real_t p_zfar);
	void set_orthogonal(real_t p_size, real_t p_aspect, real_t p_znear, real_t p_zfar, bool p_flip_fov = false);
	void set_frustum(real_t p_left, real_t p_right, real_t p_bottom, real_t p_top, real_t p_near, real_t p_far);
	void set_frustum(
			real_t p_size, real_t p_aspect, Vector2 p_offset, real_t p_near, real_t p_far, bool p_flip_fov = false);

	real_t get_fov() const;
	bool is_orthogonal() const { return columns[2][3] == 0; }

	void invert() { *this = inverse(); }
	Projection inverse() const;
	real_t determinant() const;

	Projection operator*(const Projection &p_matrix) const;
	Vector3 xform(const Vector3 &p_vec3) const;
	Vector4 xform(const Vector4 &p_vec4) const;
	Vector4 xform_inv(const Vector4 &p_vec4) const;

	constexpr bool operator==(const Projection &p_cam) const {
		return columns[0] == p_cam.columns[0] && columns[1] == p_cam.columns[1] && columns[2] == p_cam.columns[2] &&
				columns[3] == p_cam.columns[3];
	}
	constexpr bool operator!=(const Projection &p_cam) const { return !(*this == p_cam); }

	explicit operator String() const;
};

} // namespace godot
