// An endless flat surface: a unit normal and how far along it the surface lies from the origin.
#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/variant/vector3.hpp>

namespace godot {

class String;
class Variant;

struct [[nodiscard]] Plane {
	Vector3 normal;
	real_t d = 0;

	constexpr Plane() {}
	constexpr Plane(real_t p_a, real_t p_b, real_t p_c, real_t p_d) : normal(p_a, p_b, p_c), d(p_d) {}
	constexpr Plane(const Vector3 &p_normal, real_t p_d = 0.0) : normal(p_normal), d(p_d) {}
	constexpr Plane(const Vector3 &p_normal, const Vector3 &p_point) : normal(p_normal), d(p_normal.dot(p_point)) {}
	Plane(const Vector3 &p_point1, const Vector3 &p_point2, const Vector3 &p_point3, ClockDirection p_dir = CLOCKWISE);

	void set_normal(const Vector3 &p_normal) { normal = p_normal; }
	Vector3 get_normal() const { return normal; }
	Plane normalized() const;

	Vector3 get_center() const { return normal * d; }

	constexpr bool is_point_over(const Vector3 &p_point) const { return normal.dot(p_point) > d; }
	constexpr real_t distance_to(const Vector3 &p_point) const { return normal.dot(p_point) - d; }
	bool has_point(const Vector3 &p_point, real_t p_tolerance = CMP_EPSILON) const {
		return Math::abs(distance_to(p_point)) <= p_tolerance;
	}

	bool intersects_ray(const Vector3 &p_from, const Vector3 &p_dir, Vector3 *p_intersection) const;

	constexpr Vector3 project(const Vector3 &p_point) const { return p_point - normal * distance_to(p_point); }

	constexpr Plane operator-() const { return Plane(-normal, -d); }
	bool is_equal_approx(const Plane &p_plane) const {
		return normal.is_equal_approx(p_plane.normal) && Math::is_equal_approx(d, p_plane.d);
	}
	bool is_equal_approx_any_side(const Plane &p_plane) const {
		return is_equal_approx(p_plane) || is_equal_approx(-p_plane);
	}
	bool is_finite() const { return normal.is_finite() && Math::is_finite(d); }

	constexpr bool operator==(const Plane &p_plane) const { return normal == p_plane.normal && d == p_plane.d; }
	constexpr bool operator!=(const Plane &p_plane) const { return !(*this == p_plane); }
	explicit operator String() const;
};

} // namespace godot
