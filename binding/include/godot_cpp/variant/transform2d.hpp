// A place in the plane with its turn, scale and skew: the x axis, the y axis and the origin.
#pragma once

#include <godot_cpp/variant/rect2.hpp>
#include <godot_cpp/variant/vector2.hpp>

namespace godot {

class PackedVector2Array;
class String;

struct [[nodiscard]] Transform2D {
	Vector2 columns[3] = {Vector2(1, 0), Vector2(0, 1), Vector2(0, 0)};

	constexpr Transform2D() {}
	constexpr Transform2D(real_t p_xx, real_t p_xy, real_t p_yx, real_t p_yy, real_t p_ox, real_t p_oy) :
			columns{Vector2(p_xx, p_xy), Vector2(p_yx, p_yy), Vector2(p_ox, p_oy)} {}
	constexpr Transform2D(const Vector2 &p_x, const Vector2 &p_y, const Vector2 &p_origin) :
			columns{p_x, p_y, p_origin} {}
	Transform2D(real_t p_rot, const Vector2 &p_pos);
	Transform2D(real_t p_rot, const Size2 &p_scale, real_t p_skew, const Vector2 &p_pos);

	const Vector2 &operator[](int p_idx) const { return columns[p_idx]; }
	Vector2 &operator[](int p_idx) { return columns[p_idx]; }

	// A vector times one row.
	constexpr real_t tdotx(const Vector2 &p_v) const { return columns[0].x * p_v.x + columns[1].x * p_v.y; }
	constexpr real_t tdoty(const Vector2 &p_v) const { return columns[0].y * p_v.x + columns[1].y * p_v.y; }

	/// The inverse of a pure turn and shift; `affine_inverse` undoes scale too.
	void invert();
	Transform2D inverse() const;
	Transform2D affine_inverse() const;

	void set_rotation(real_t p_rot);
	real_t get_rotation() const { return columns[0].angle(); }
	real_t get_skew() const;
	void rotate(real_t p_angle) { *this = rotated(p_angle); }

	void scale(const Size2 &p_scale) { *this = scaled(p_scale); }
	void translate_local(real_t p_tx, real_t p_ty) { translate_local(Vector2(p_tx, p_ty)); }
	void translate_local(const Vector2 &p_translation) { *this = translated_local(p_translation); }

	constexpr real_t determinant() const { return columns[0].x * columns[1].y - columns[0].y * columns[1].x; }

	Size2 get_scale() const;
	void set_scale(const Size2 &p_scale);
	const Vector2 &get_origin() const { return columns[2]; }
	void set_origin(const Vector2 &p_origin) { columns[2] = p_origin; }

	Transform2D scaled(const Size2 &p_scale) const;
	Transform2D translated(const Vector2 &p_offset) const;
	Transform2D translated_local(const Vector2 &p_offset) const;
	Transform2D rotated(real_t p_angle) const;
	Transform2D untranslated() const { return Transform2D(columns[0], columns[1], Vector2()); }

	Transform2D orthonormalized() const;
	bool is_equal_approx(const Transform2D &p_transform) const;
	bool is_finite() const { return columns[0].is_finite() && columns[1].is_finite() && columns[2].is_finite(); }

	constexpr bool operator==(const Transform2D &p_transform) const {
		return columns[0] == p_transform.columns[0] && columns[1] == p_transform.columns[1] &&
				columns[2] == p_transform.columns[2];
	}
	constexpr bool operator!=(const Transform2D &p_transform) const { return !(*this == p_transform); }

	void operator*=(const Transform2D &p_transform) { *this = *this * p_transform; }
	constexpr Transform2D operator*(const Transform2D &p_transform) const {
		return Transform2D(basis_xform(p_transform.columns[0]), basis_xform(p_transform.columns[1]),
				xform(p_transform.columns[2]));
	}
	void operator*=(real_t p_val) { *this = *this * p_val; }
	Transform2D operator*(real_t p_val) const {
		return Transform2D(columns[0] * p_val, columns[1] * p_val, columns[2] * p_val);
	}
	void operator/=(real_t p_val) { *this = *this / p_val; }
	Transform2D operator/(real_t p_val) const {
		return Transform2D(columns[0] / p_val, columns[1] / p_val, columns[2] / p_val);
	}

	constexpr Vector2 basis_xform(const Vector2 &p_vec) const { return Vector2(tdotx(p_vec), tdoty(p_vec)); }
	constexpr Vector2 xform(const Vector2 &p_vec) const { return basis_xform(p_vec) + columns[2]; }
	Rect2 xform(const Rect2 &p_rect) const;
	PackedVector2Array xform(const PackedVector2Array &p_array) const;
	// These go backwards through a pure turn and shift only.
	constexpr Vector2 basis_xform_inv(const Vector2 &p_vec) const {
		return Vector2(columns[0].dot(p_vec), columns[1].dot(p_vec));
	}
	constexpr Vector2 xform_inv(const Vector2 &p_vec) const { return basis_xform_inv(p_vec - columns[2]); }
	Rect2 xform_inv(const Rect2 &p_rect) const;
	PackedVector2Array xform_inv(const PackedVector2Array &p_array) const;

	explicit operator String() const;
};

} // namespace godot
