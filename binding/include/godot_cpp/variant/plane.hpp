// An endless flat surface: a unit normal and how far along it the surface lies from the origin.
#pragma once

#include <godot_cpp/variant/vector3.hpp>

namespace godot {

struct [[nodiscard]] Plane {
	Vector3 normal;
	real_t d = 0;

	constexpr Plane() {}
	constexpr Plane(const Vector3 &p_normal, real_t p_d = 0) : normal(p_normal), d(p_d) {}
	constexpr Plane(const Vector3 &p_normal, const Vector3 &p_point) : normal(p_normal), d(p_normal.dot(p_point)) {}

	constexpr real_t distance_to(const Vector3 &p_point) const { return normal.dot(p_point) - d; }
	bool intersects_ray(const Vector3 &p_from, const Vector3 &p_dir, Vector3 *r_intersection) const;

	constexpr bool operator==(const Plane &p_plane) const { return normal == p_plane.normal && d == p_plane.d; }
	constexpr bool operator!=(const Plane &p_plane) const { return !(*this == p_plane); }
};

} // namespace godot
