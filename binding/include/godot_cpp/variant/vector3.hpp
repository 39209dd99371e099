// A point, a direction or a size in space. Y is up, negative Z is forward.
#pragma once

#include <godot_cpp/core/math.hpp>

namespace godot {

struct Vector3i;

struct [[nodiscard]] Vector3 {
	enum Axis { AXIS_X, AXIS_Y, AXIS_Z };

	union {
		struct {
			real_t x;
			real_t y;
			real_t z;
		};
		real_t coord[3];
	};

	constexpr Vector3() : x(0), y(0), z(0) {}
	constexpr Vector3(real_t p_x, real_t p_y, real_t p_z) : x(p_x), y(p_y), z(p_z) {}

	real_t &operator[](int p_axis) { return coord[p_axis]; }
	const real_t &operator[](int p_axis) const { return coord[p_axis]; }

	constexpr real_t length_squared() const { return dot(*this); }
	real_t length() const { return Math::sqrt(length_squared()); }
	Vector3 normalized() const {
		const real_t squared = length_squared();
		return squared == 0 ? Vector3() : *this / Math::sqrt(squared);
	}
	Vector3 limit_length(real_t p_len = 1.0) const;

	real_t distance_to(const Vector3 &p_to) const { return (p_to - *this).length(); }
	real_t distance_squared_to(const Vector3 &p_to) const { return (p_to - *this).length_squared(); }
	Vector3 direction_to(const Vector3 &p_to) const { return (p_to - *this).normalized(); }
	constexpr real_t dot(const Vector3 &p_with) const { return x * p_with.x + y * p_with.y + z * p_with.z; }
	constexpr Vector3 cross(const Vector3 &p_with) const {
		return Vector3(y * p_with.z - z * p_with.y, z * p_with.x - x * p_with.z, x * p_with.y - y * p_with.x);
	}

	real_t angle_to(const Vector3 &p_to) const;
	real_t signed_angle_to(const Vector3 &p_to, const Vector3 &p_axis) const;
	Vector3 rotated(const Vector3 &p_axis, real_t p_angle) const;

	Vector3 lerp(const Vector3 &p_to, real_t p_weight) const { return *this + (p_to - *this) * p_weight; }
	Vector3 move_toward(const Vector3 &p_to, real_t p_delta) const;
	Vector3 project(const Vector3 &p_to) const;
	Vector3 slide(const Vector3 &p_normal) const;

	Vector3 min(const Vector3 &p_v) const { return Vector3(MIN(x, p_v.x), MIN(y, p_v.y), MIN(z, p_v.z)); }
	Vector3 max(const Vector3 &p_v) const { return Vector3(MAX(x, p_v.x), MAX(y, p_v.y), MAX(z, p_v.z)); }
	Vector3 clamp(const Vector3 &p_min, const Vector3 &p_max) const { return max(p_min).min(p_max); }
	Vector3 abs() const { return Vector3(Math::abs(x), Math::abs(y), Math::abs(z)); }
	Vector3 sign() const { return Vector3(SIGN(x), SIGN(y), SIGN(z)); }
	Vector3 floor() const { return Vector3(Math::floor(x), Math::floor(y), Math::floor(z)); }
	Vector3 round() const { return Vector3(Math::round(x), Math::round(y), Math::round(z)); }
	Vector3 snapped(const Vector3 &p_step) const;

	bool is_equal_approx(const Vector3 &p_v) const {
		return Math::is_equal_approx(x, p_v.x) && Math::is_equal_approx(y, p_v.y) && Math::is_equal_approx(z, p_v.z);
	}
	bool is_zero_approx() const {
		return Math::is_zero_approx(x) && Math::is_zero_approx(y) && Math::is_zero_approx(z);
	}
	bool is_finite() const { return Math::is_finite(x) && Math::is_finite(y) && Math::is_finite(z); }

	constexpr Vector3 operator+(const Vector3 &p_v) const { return Vector3(x + p_v.x, y + p_v.y, z + p_v.z); }
	constexpr Vector3 operator-(const Vector3 &p_v) const { return Vector3(x - p_v.x, y - p_v.y, z - p_v.z); }
	constexpr Vector3 operator*(const Vector3 &p_v) const { return Vector3(x * p_v.x, y * p_v.y, z * p_v.z); }
	constexpr Vector3 operator/(const Vector3 &p_v) const { return Vector3(x / p_v.x, y / p_v.y, z / p_v.z); }
	constexpr Vector3 operator*(real_t p_scalar) const { return Vector3(x * p_scalar, y * p_scalar, z * p_scalar); }
	constexpr Vector3 operator/(real_t p_scalar) const { return Vector3(x / p_scalar, y / p_scalar, z / p_scalar); }
	constexpr Vector3 operator-() const { return Vector3(-x, -y, -z); }
	constexpr Vector3 &operator+=(const Vector3 &p_v) { return *this = *this + p_v; }
	constexpr Vector3 &operator-=(const Vector3 &p_v) { return *this = *this - p_v; }
	constexpr Vector3 &operator*=(const Vector3 &p_v) { return *this = *this * p_v; }
	constexpr Vector3 &operator*=(real_t p_scalar) { return *this = *this * p_scalar; }
	constexpr Vector3 &operator/=(real_t p_scalar) { return *this = *this / p_scalar; }

	constexpr bool operator==(const Vector3 &p_v) const { return x == p_v.x && y == p_v.y && z == p_v.z; }
	constexpr bool operator!=(const Vector3 &p_v) const { return !(*this == p_v); }
	constexpr bool operator<(const Vector3 &p_v) const {
		return x != p_v.x ? x < p_v.x : (y != p_v.y ? y < p_v.y : z < p_v.z);
	}

	operator Vector3i() const;
};

constexpr Vector3 operator*(real_t p_scalar, const Vector3 &p_vec) { return p_vec * p_scalar; }

} // namespace godot
