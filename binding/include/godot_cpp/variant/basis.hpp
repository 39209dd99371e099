// A turn, scale and skew in space: the three axes, which are the columns, kept as rows.
#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/variant/quaternion.hpp>
#include <godot_cpp/variant/vector3.hpp>

namespace godot {

class String;

struct [[nodiscard]] Basis {
	Vector3 rows[3] = {Vector3(1, 0, 0), Vector3(0, 1, 0), Vector3(0, 0, 1)};

	constexpr Basis() {}
	constexpr Basis(const Vector3 &p_x_axis, const Vector3 &p_y_axis, const Vector3 &p_z_axis) :
			rows{Vector3(p_x_axis.x, p_y_axis.x, p_z_axis.x), Vector3(p_x_axis.y, p_y_axis.y, p_z_axis.y),
					Vector3(p_x_axis.z, p_y_axis.z, p_z_axis.z)} {}
	constexpr Basis(real_t p_xx, real_t p_xy, real_t p_xz, real_t p_yx, real_t p_yy, real_t p_yz, real_t p_zx,
			real_t p_zy, real_t p_zz) :
			rows{Vector3(p_xx, p_xy, p_xz), Vector3(p_yx, p_yy, p_yz), Vector3(p_zx, p_zy, p_zz)} {}
	Basis(const Quaternion &p_quaternion) { set_quaternion(p_quaternion); }
	Basis(const Quaternion &p_quaternion, const Vector3 &p_scale) { set_quaternion_scale(p_quaternion, p_scale); }
	Basis(const Vector3 &p_axis, real_t p_angle) { set_axis_angle(p_axis, p_angle); }
	Basis(const Vector3 &p_axis, real_t p_angle, const Vector3 &p_scale) {
		set_axis_angle_scale(p_axis, p_angle, p_scale);
	}
	static Basis from_scale(const Vector3 &p_scale) { return Basis(p_scale.x, 0, 0, 0, p_scale.y, 0, 0, 0, p_scale.z); }
	static Basis from_euler(const Vector3 &p_euler, EulerOrder p_order = EULER_ORDER_YXZ);

	const Vector3 &operator[](int p_row) const { return rows[p_row]; }
	Vector3 &operator[](int p_row) { return rows[p_row]; }

	void invert();
	Basis inverse() const;
	void transpose() { *this = transposed(); }
	Basis transposed() const { return Basis(rows[0], rows[1], rows[2]); }
	real_t determinant() const;

	void rotate(const Vector3 &p_axis, real_t p_angle) { *this = rotated(p_axis, p_angle); }
	Basis rotated(const Vector3 &p_axis, real_t p_angle) const;
	void rotate_local(const Vector3 &p_axis, real_t p_angle) { *this = rotated_local(p_axis, p_angle); }
	Basis rotated_local(const Vector3 &p_axis, real_t p_angle) const;
	void rotate(const Vector3 &p_euler, EulerOrder p_order = EULER_ORDER_YXZ) { *this = rotated(p_euler, p_order); }
	Basis rotated(const Vector3 &p_euler, EulerOrder p_order = EULER_ORDER_YXZ) const;
	void rotate(const Quaternion &p_quaternion) { *this = rotated(p_quaternion); }
	Basis rotated(const Quaternion &p_quaternion) const;

	// The turn without the scale; a mirrored basis is mirrored back first.
	Vector3 get_euler_normalized(EulerOrder p_order = EULER_ORDER_YXZ) const;

	Vector3 get_euler(EulerOrder p_order = EULER_ORDER_YXZ) const;
	Quaternion get_quaternion() const;
	void set_quaternion(const Quaternion &p_quaternion);
	void set_axis_angle(const Vector3 &p_axis, real_t p_angle);

	/// Scales in the outer space; `scale_local` scales along the basis' own axes.
	void scale(const Vector3 &p_scale) { *this = scaled(p_scale); }
	Basis scaled(const Vector3 &p_scale) const {
		return from_rows(rows[0] * p_scale.x, rows[1] * p_scale.y, rows[2] * p_scale.z);
	}
	void scale_local(const Vector3 &p_scale) { *this = scaled_local(p_scale); }
	Basis scaled_local(const Vector3 &p_scale) const {
		return from_rows(rows[0] * p_scale, rows[1] * p_scale, rows[2] * p_scale);
	}
	void scale_orthogonal(const Vector3 &p_scale) { *this = scaled_orthogonal(p_scale); }
	Basis scaled_orthogonal(const Vector3 &p_scale) const;

	Vector3 get_scale() const;
	Vector3 get_scale_abs() const;

	void set_axis_angle_scale(const Vector3 &p_axis, real_t p_angle, const Vector3 &p_scale);
	void set_quaternion_scale(const Quaternion &p_quaternion, const Vector3 &p_scale);

	// A vector times one column.
	constexpr real_t tdotx(const Vector3 &p_v) const {
		return rows[0].x * p_v.x + rows[1].x * p_v.y + rows[2].x * p_v.z;
	}
	constexpr real_t tdoty(const Vector3 &p_v) const {
		return rows[0].y * p_v.x + rows[1].y * p_v.y + rows[2].y * p_v.z;
	}
	constexpr real_t tdotz(const Vector3 &p_v) const {
		return rows[0].z * p_v.x + rows[1].z * p_v.y + rows[2].z * p_v.z;
	}

	bool is_equal_approx(const Basis &p_basis) const;
	bool is_finite() const { return rows[0].is_finite() && rows[1].is_finite() && rows[2].is_finite(); }
	constexpr bool operator==(const Basis &p_matrix) const {
		return rows[0] == p_matrix.rows[0] && rows[1] == p_matrix.rows[1] && rows[2] == p_matrix.rows[2];
	}
	constexpr bool operator!=(const Basis &p_matrix) const { return !(*this == p_matrix); }

	constexpr Vector3 xform(const Vector3 &p_vector) const {
		return Vector3(rows[0].dot(p_vector), rows[1].dot(p_vector), rows[2].dot(p_vector));
	}
	/// Times the transpose, which is the inverse of a pure turn only.
	constexpr Vector3 xform_inv(const Vector3 &p_vector) const {
		return Vector3(tdotx(p_vector), tdoty(p_vector), tdotz(p_vector));
	}
	void operator*=(const Basis &p_matrix) { *this = *this * p_matrix; }
	Basis operator*(const Basis &p_matrix) const {
		return from_rows(p_matrix.xform_inv(rows[0]), p_matrix.xform_inv(rows[1]), p_matrix.xform_inv(rows[2]));
	}
	void operator+=(const Basis &p_matrix) { *this = *this + p_matrix; }
	Basis operator+(const Basis &p_matrix) const {
		return from_rows(rows[0] + p_matrix.rows[0], rows[1] + p_matrix.rows[1], rows[2] + p_matrix.rows[2]);
	}
	void operator-=(const Basis &p_matrix) { *this = *this - p_matrix; }
	Basis operator-(const Basis &p_matrix) const {
		return from_rows(rows[0] - p_matrix.rows[0], rows[1] - p_matrix.rows[1], rows[2] - p_matrix.rows[2]);
	}
	void operator*=(real_t p_val) { *this = *this * p_val; }
	Basis operator*(real_t p_val) const { return from_rows(rows[0] * p_val, rows[1] * p_val, rows[2] * p_val); }
	void operator/=(real_t p_val) { *this = *this / p_val; }
	Basis operator/(real_t p_val) const { return from_rows(rows[0] / p_val, rows[1] / p_val, rows[2] / p_val); }

	Basis lerp(const Basis &p_to, real_t p_weight) const;

	explicit operator String() const;
	operator Quaternion() const { return get_quaternion(); }

	constexpr Vector3 get_column(int p_index) const {
		return p_index == 0
				? Vector3(rows[0].x, rows[1].x, rows[2].x)
				: (p_index == 1 ? Vector3(rows[0].y, rows[1].y, rows[2].y) : Vector3(rows[0].z, rows[1].z, rows[2].z));
	}
	void set_column(int p_index, const Vector3 &p_value) {
		rows[0][p_index] = p_value.x;
		rows[1][p_index] = p_value.y;
		rows[2][p_index] = p_value.z;
	}
	void set_columns(const Vector3 &p_x, const Vector3 &p_y, const Vector3 &p_z) { *this = Basis(p_x, p_y, p_z); }
	void set_zero() { *this = from_rows(Vector3(), Vector3(), Vector3()); }
	void set(real_t p_xx, real_t p_xy, real_t p_xz, real_t p_yx, real_t p_yy, real_t p_yz, real_t p_zx, real_t p_zy,
			real_t p_zz) {
		*this = Basis(p_xx, p_xy, p_xz, p_yx, p_yy, p_yz, p_zx, p_zy, p_zz);
	}
	constexpr Vector3 get_main_diagonal() const { return Vector3(rows[0].x, rows[1].y, rows[2].z); }
	Basis transpose_xform(const Basis &p_m) const { return transposed() * p_m; }

	Basis orthonormalized() const;

private:
	static constexpr Basis from_rows(const Vector3 &p_row0, const Vector3 &p_row1, const Vector3 &p_row2) {
		return Basis(p_row0.x, p_row0.y, p_row0.z, p_row1.x, p_row1.y, p_row1.z, p_row2.x, p_row2.y, p_row2.z);
	}
};

} // namespace godot
