// A place in space with its turn, scale and skew.
#pragma once

#include <godot_cpp/variant/aabb.hpp>
#include <godot_cpp/variant/basis.hpp>

namespace godot {

// Joins a basis and an origin: a point first goes through the basis and is then shifted by the
// origin, and the way back undoes these in reverse. In a product the right transform is applied
// first. Apart from the two setters, the methods leave the transform as it is.
struct [[nodiscard]] Transform3D {
	Basis basis;
	Vector3 origin;

	constexpr Transform3D() {}
	// Not explicit, so a basis alone converts to a transform without a shift.
	constexpr Transform3D(const Basis &p_basis, const Vector3 &p_origin = Vector3()) :
			basis(p_basis), origin(p_origin) {}

	const Basis &get_basis() const { return basis; }
	void set_basis(const Basis &p_basis) { basis = p_basis; }
	const Vector3 &get_origin() const { return origin; }
	void set_origin(const Vector3 &p_origin) { origin = p_origin; }

	/// Of a pure turn and shift; `affine_inverse` undoes scale too.
	Transform3D inverse() const;
	Transform3D affine_inverse() const;
	Transform3D orthonormalized() const;
	Transform3D looking_at(
			const Vector3 &p_target, const Vector3 &p_up = Vector3(0, 1, 0), bool p_use_model_front = false) const;
	Transform3D interpolate_with(const Transform3D &p_transform, real_t p_weight) const;
	// The offset counts in the outer space, so the basis has no part in it.
	Transform3D translated(const Vector3 &p_offset) const { return Transform3D(basis, origin + p_offset); }
	Transform3D translated_local(const Vector3 &p_offset) const {
		// The offset counts along the transform's own axes: with a basis that scales by 2, (1, 0,
		// 0) moves the origin by (2, 0, 0).
		return Transform3D(basis, origin + basis.xform(p_offset));
	}

	constexpr Vector3 xform(const Vector3 &p_vector) const { return basis.xform(p_vector) + origin; }
	AABB xform(const AABB &p_box) const;
	/// Backwards through a pure turn and shift only.
	constexpr Vector3 xform_inv(const Vector3 &p_vector) const { return basis.xform_inv(p_vector - origin); }

	Transform3D operator*(const Transform3D &p_transform) const {
		// The right origin is a point in this transform's space, so it needs the full `xform`,
		// shift included.
		return Transform3D(basis * p_transform.basis, xform(p_transform.origin));
	}

	bool is_finite() const;
	bool is_equal_approx(const Transform3D &p_transform) const;
	constexpr bool operator==(const Transform3D &p_transform) const {
		return basis == p_transform.basis && origin == p_transform.origin;
	}
	constexpr bool operator!=(const Transform3D &p_transform) const { return !(*this == p_transform); }
};

} // namespace godot
