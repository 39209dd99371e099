// A place in the plane with its turn, scale and skew: the x axis, the y axis and the origin.
#pragma once

#include <godot_cpp/variant/rect2.hpp>

namespace godot {

// Maps points from a local plane to an outer one: the first two columns say where the local axes
// go, the third where the local origin goes. Points pass through `xform`, while directions and
// offsets pass through `basis_xform`, which leaves the origin out. In a product the right
// transform is applied first.
struct [[nodiscard]] Transform2D {
	Vector2 columns[3] = {Vector2(1, 0), Vector2(0, 1), Vector2(0, 0)};

	constexpr Transform2D() {}
	constexpr Transform2D(const Vector2 &p_x, const Vector2 &p_y, const Vector2 &p_origin) :
			columns{p_x, p_y, p_origin} {}
	constexpr Transform2D(real_t p_xx, real_t p_xy, real_t p_yx, real_t p_yy, real_t p_ox, real_t p_oy) :
			columns{Vector2(p_xx, p_xy), Vector2(p_yx, p_yy), Vector2(p_ox, p_oy)} {}
	Transform2D(real_t p_rot, const Vector2 &p_pos) : Transform2D(p_rot, Size2(1, 1), 0, p_pos) {}
	// The y axis is the turned and skewed direction, rotated by a right angle; the minus makes up
	// for `orthogonal` turning the other way. With no turn or skew and a scale of (2, 3), the axes
	// become (2, 0) and (0, 3).
	Transform2D(real_t p_rot, const Size2 &p_scale, real_t p_skew, const Vector2 &p_pos) :
			Transform2D(Vector2::from_angle(p_rot) * p_scale.x,
					Vector2::from_angle(p_rot + p_skew).orthogonal() * -p_scale.y, p_pos) {}

	const Vector2 &operator[](int p_idx) const { return columns[p_idx]; }
	Vector2 &operator[](int p_idx) { return columns[p_idx]; }
	const Vector2 &get_origin() const { return columns[2]; }
	void set_origin(const Vector2 &p_origin) { columns[2] = p_origin; }
	// Read from the x axis alone, so skew doesn't affect it, but a negative x scale shows up as
	// half a turn.
	real_t get_rotation() const { return columns[0].angle(); }
	Size2 get_scale() const;
	real_t get_skew() const;
	// The signed area that the axes span: 6 for a scale of (2, 3), negative when mirrored, and 0
	// when the plane is flattened and can't be inverted.
	constexpr real_t determinant() const { return columns[0].cross(columns[1]); }

	/// Of a pure turn and shift; `affine_inverse` undoes scale too.
	Transform2D inverse() const;
	Transform2D affine_inverse() const;
	Transform2D orthonormalized() const;
	Transform2D rotated(real_t p_angle) const;
	Transform2D scaled(const Size2 &p_scale) const;
	Transform2D translated(const Vector2 &p_offset) const;
	Transform2D translated_local(const Vector2 &p_offset) const;
	Transform2D interpolate_with(const Transform2D &p_transform, real_t p_weight) const;

	constexpr Vector2 basis_xform(const Vector2 &p_vec) const { return columns[0] * p_vec.x + columns[1] * p_vec.y; }
	constexpr Vector2 xform(const Vector2 &p_vec) const { return basis_xform(p_vec) + columns[2]; }
	Rect2 xform(const Rect2 &p_rect) const;
	// Backwards through a pure turn and shift only.
	constexpr Vector2 basis_xform_inv(const Vector2 &p_vec) const {
		// With an x axis of (2, 0), the local (1, 0) goes out as (2, 0) but would come back as (4,
		// 0), as the scale is applied twice.
		return Vector2(columns[0].dot(p_vec), columns[1].dot(p_vec));
	}
	// The shift was added last on the way out, so it comes off first.
	constexpr Vector2 xform_inv(const Vector2 &p_vec) const { return basis_xform_inv(p_vec - columns[2]); }

	constexpr Transform2D operator*(const Transform2D &p_transform) const {
		// Axes are directions and must not pick up the shift; the origin is a point and must.
		return Transform2D(basis_xform(p_transform.columns[0]), basis_xform(p_transform.columns[1]),
				xform(p_transform.columns[2]));
	}

	bool is_finite() const;
	bool is_equal_approx(const Transform2D &p_transform) const;
	constexpr bool operator==(const Transform2D &p_transform) const {
		return columns[0] == p_transform.columns[0] && columns[1] == p_transform.columns[1] &&
				columns[2] == p_transform.columns[2];
	}
	constexpr bool operator!=(const Transform2D &p_transform) const { return !(*this == p_transform); }
};

} // namespace godot
