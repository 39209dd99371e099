// A turn, scale and skew in space: the three axes, which are the columns, kept as rows.
#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/variant/vector3.hpp>

namespace godot {

// Holds a 3 by 3 matrix by rows, so that transforming a vector takes three dot products, while the
// axes are read and written as columns across those rows. The index operator therefore gives a
// row, and `get_column` an axis. Scaling is a product with a diagonal matrix on the left, and
// products in turn rest on `xform_inv`.
struct [[nodiscard]] Basis {
	Vector3 rows[3] = {Vector3(1, 0, 0), Vector3(0, 1, 0), Vector3(0, 0, 1)};

	constexpr Basis() {}
	// Spreads each axis over the rows: the first row gets the x parts of all three axes.
	constexpr Basis(const Vector3 &p_x_axis, const Vector3 &p_y_axis, const Vector3 &p_z_axis) :
			rows{Vector3(p_x_axis.x, p_y_axis.x, p_z_axis.x), Vector3(p_x_axis.y, p_y_axis.y, p_z_axis.y),
					Vector3(p_x_axis.z, p_y_axis.z, p_z_axis.z)} {}
	// Takes the numbers row by row, unlike the constructor from three vectors, which takes
	// columns.
	constexpr Basis(real_t p_xx, real_t p_xy, real_t p_xz, real_t p_yx, real_t p_yy, real_t p_yz, real_t p_zx,
			real_t p_zy, real_t p_zz) :
			rows{Vector3(p_xx, p_xy, p_xz), Vector3(p_yx, p_yy, p_yz), Vector3(p_zx, p_zy, p_zz)} {}
	Basis(const Vector3 &p_axis, real_t p_angle) { set_axis_angle(p_axis, p_angle); }
	static Basis from_scale(const Vector3 &p_scale) { return Basis(p_scale.x, 0, 0, 0, p_scale.y, 0, 0, 0, p_scale.z); }
	static Basis from_euler(const Vector3 &p_euler, EulerOrder p_order = EULER_ORDER_YXZ);

	const Vector3 &operator[](int p_row) const { return rows[p_row]; }
	Vector3 &operator[](int p_row) { return rows[p_row]; }
	Vector3 get_column(int p_index) const { return Vector3(rows[0][p_index], rows[1][p_index], rows[2][p_index]); }
	void set_column(int p_index, const Vector3 &p_value) {
		rows[0][p_index] = p_value.x;
		rows[1][p_index] = p_value.y;
		rows[2][p_index] = p_value.z;
	}

	void set_axis_angle(const Vector3 &p_axis, real_t p_angle);
	Vector3 get_euler(EulerOrder p_order = EULER_ORDER_YXZ) const;
	/// Of the turn without the scale; a mirrored basis is mirrored back first.
	Vector3 get_euler_normalized(EulerOrder p_order = EULER_ORDER_YXZ) const;
	Vector3 get_scale() const;
	// Lengths have no sign, so a mirrored basis gives the same result here as its unmirrored twin.
	Vector3 get_scale_abs() const {
		return Vector3(get_column(0).length(), get_column(1).length(), get_column(2).length());
	}

	real_t determinant() const;
	Basis inverse() const;
	// The rows are passed as axes and so end up as columns, which is the transpose.
	Basis transposed() const { return Basis(rows[0], rows[1], rows[2]); }
	Basis orthonormalized() const;
	Basis rotated(const Vector3 &p_axis, real_t p_angle) const;
	Basis slerp(const Basis &p_to, real_t p_weight) const;
	/// In the outer space.
	Basis scaled(const Vector3 &p_scale) const { return from_scale(p_scale) * *this; }

	constexpr Vector3 xform(const Vector3 &p_vector) const {
		return Vector3(rows[0].dot(p_vector), rows[1].dot(p_vector), rows[2].dot(p_vector));
	}
	/// Times the transpose, which is the inverse of a pure turn only.
	constexpr Vector3 xform_inv(const Vector3 &p_vector) const {
		// Adding up the weighted rows equals a dot product with each column, without having to
		// gather the columns.
		return rows[0] * p_vector.x + rows[1] * p_vector.y + rows[2] * p_vector.z;
	}

	Basis operator*(const Basis &p_matrix) const {
		Basis product;
		for (int i = 0; i < 3; i++) {
			// A row of the product is the left matrix's row times the whole right matrix, which is
			// what `xform_inv` computes. This is exact for scaled and skewed matrices too, as no
			// inverse is meant here. A left row of (0, 2, 0) gives twice the second row of
			// `p_matrix`.
			product.rows[i] = p_matrix.xform_inv(rows[i]);
		}
		return product;
	}
	Basis operator*(real_t p_factor) const { return scaled(Vector3(p_factor, p_factor, p_factor)); }

	bool is_equal_approx(const Basis &p_basis) const;
	constexpr bool operator==(const Basis &p_matrix) const {
		return rows[0] == p_matrix.rows[0] && rows[1] == p_matrix.rows[1] && rows[2] == p_matrix.rows[2];
	}
	constexpr bool operator!=(const Basis &p_matrix) const { return !(*this == p_matrix); }
};

} // namespace godot
