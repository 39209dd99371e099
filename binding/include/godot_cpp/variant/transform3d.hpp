// A place in space with its turn, scale and skew.
#pragma once

#include <godot_cpp/variant/aabb.hpp>
#include <godot_cpp/variant/basis.hpp>
#include <godot_cpp/variant/plane.hpp>

namespace godot {

class PackedVector3Array;
class String;

struct [[nodiscard]] Transform3D {
	Basis basis;
	Vector3 origin;

	constexpr Transform3D() {}
	constexpr Transform3D(const Basis &p_basis, const Vector3 &p_origin = Vector3()) :
			basis(p_basis), origin(p_origin) {}
	constexpr Transform3D(const Vector3 &p_x, const Vector3 &p_y, const Vector3 &p_z, const Vector3 &p_origin) :
			basis(p_x, p_y, p_z), origin(p_origin) {}
	constexpr Transform3D(real_t p_xx, real_t p_xy, real_t p_xz, real_t p_yx, real_t p_yy, real_t p_yz, real_t p_zx,
			real_t p_zy, real_t p_zz, real_t p_ox, real_t p_oy, real_t p_oz) :
			basis(p_xx, p_xy, p_xz, p_yx, p_yy, p_yz, p_zx, p_zy, p_zz),
			origin(p_ox, p_oy, p_oz) {}

	/// The inverse of a pure turn and shift; `affine_inverse` undoes scale too.
	void invert();
	Transform3D inverse() const;
	Transform3D affine_inverse() const;

	void rotate(const Vector3 &p_axis, real_t p_angle) { *this = rotated(p_axis, p_angle); }
	Transform3D rotated(const Vector3 &p_axis, real_t p_angle) const;
	void rotate_basis(const Vector3 &p_axis, real_t p_angle) { basis.rotate(p_axis, p_angle); }

	void scale(const Vector3 &p_scale) { *this = scaled(p_scale); }
	Transform3D scaled(const Vector3 &p_scale) const { return Transform3D(basis.scaled(p_scale), origin * p_scale); }
	Transform3D scaled_local(const Vector3 &p_scale) const { return Transform3D(basis.scaled_local(p_scale), origin); }
	void scale_basis(const Vector3 &p_scale) { basis.scale(p_scale); }

	void translate_local(real_t p_tx, real_t p_ty, real_t p_tz) { translate_local(Vector3(p_tx, p_ty, p_tz)); }
	void translate_local(const Vector3 &p_translation) { *this = translated_local(p_translation); }
	Transform3D translated(const Vector3 &p_translation) const { return Transform3D(basis, origin + p_translation); }
	Transform3D translated_local(const Vector3 &p_translation) const {
		return Transform3D(basis, origin + basis.xform(p_translation));
	}

	const Basis &get_basis() const { return basis; }
	void set_basis(const Basis &p_basis) { basis = p_basis; }
	const Vector3 &get_origin() const { return origin; }
	void set_origin(const Vector3 &p_origin) { origin = p_origin; }

	Transform3D orthonormalized() const { return Transform3D(basis.orthonormalized(), origin); }

	bool is_equal_approx(const Transform3D &p_transform) const {
		return basis.is_equal_approx(p_transform.basis) && origin.is_equal_approx(p_transform.origin);
	}
	bool is_finite() const { return basis.is_finite() && origin.is_finite(); }
	constexpr bool operator==(const Transform3D &p_transform) const {
		return basis == p_transform.basis && origin == p_transform.origin;
	}
	constexpr bool operator!=(const Transform3D &p_transform) const { return !(*this == p_transform); }

	constexpr Vector3 xform(const Vector3 &p_vector) const { return basis.xform(p_vector) + origin; }
	AABB xform(const AABB &p_aabb) const;
	PackedVector3Array xform(const PackedVector3Array &p_array) const;
	// These three go backwards through a pure turn and shift only.
	constexpr Vector3 xform_inv(const Vector3 &p_vector) const { return basis.xform_inv(p_vector - origin); }
	AABB xform_inv(const AABB &p_aabb) const;
	PackedVector3Array xform_inv(const PackedVector3Array &p_array) const;
	// A plane's normal needs the inverse, so these two work with any scale.
	Plane xform(const Plane &p_plane) const;
	Plane xform_inv(const Plane &p_plane) const;

	void operator*=(const Transform3D &p_transform) { *this = *this * p_transform; }
	Transform3D operator*(const Transform3D &p_transform) const {
		return Transform3D(basis * p_transform.basis, xform(p_transform.origin));
	}
	void operator*=(real_t p_val) { *this = *this * p_val; }
	Transform3D operator*(real_t p_val) const { return Transform3D(basis * p_val, origin * p_val); }
	void operator/=(real_t p_val) { *this = *this / p_val; }
	Transform3D operator/(real_t p_val) const { return Transform3D(basis / p_val, origin / p_val); }

	void set(real_t p_xx, real_t p_xy, real_t p_xz, real_t p_yx, real_t p_yy, real_t p_yz, real_t p_zx, real_t p_zy,
			real_t p_zz, real_t p_tx, real_t p_ty, real_t p_tz) {
		*this = Transform3D(p_xx, p_xy, p_xz, p_yx, p_yy, p_yz, p_zx, p_zy, p_zz, p_tx, p_ty, p_tz);
	}

	explicit operator String() const;
};

} // namespace godot
