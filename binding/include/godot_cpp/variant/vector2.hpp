// A point, a direction or a size in the plane.
#pragma once

#include <godot_cpp/core/math.hpp>

namespace godot {

struct Vector2i;

struct [[nodiscard]] Vector2 {
	union {
		struct {
			union {
				real_t x;
				real_t width;
			};
			union {
				real_t y;
				real_t height;
			};
		};
		real_t coord[2];
	};

	constexpr Vector2() : x(0), y(0) {}
	constexpr Vector2(real_t p_x, real_t p_y) : x(p_x), y(p_y) {}

	real_t &operator[](int p_axis) { return coord[p_axis]; }
	const real_t &operator[](int p_axis) const { return coord[p_axis]; }

	constexpr real_t length_squared() const { return dot(*this); }
	real_t length() const { return Math::sqrt(length_squared()); }
	Vector2 normalized() const {
		const real_t squared = length_squared();
		return squared == 0 ? Vector2() : *this / Math::sqrt(squared);
	}
	Vector2 limit_length(real_t p_len = 1.0) const;

	real_t distance_to(const Vector2 &p_other) const { return (*this - p_other).length(); }
	real_t distance_squared_to(const Vector2 &p_other) const { return (*this - p_other).length_squared(); }
	Vector2 direction_to(const Vector2 &p_to) const { return (p_to - *this).normalized(); }
	constexpr real_t dot(const Vector2 &p_other) const { return x * p_other.x + y * p_other.y; }
	constexpr real_t cross(const Vector2 &p_other) const { return x * p_other.y - y * p_other.x; }

	real_t angle() const { return Math::atan2(y, x); }
	real_t angle_to(const Vector2 &p_other) const { return Math::atan2(cross(p_other), dot(p_other)); }
	static Vector2 from_angle(real_t p_angle) { return Vector2(Math::cos(p_angle), Math::sin(p_angle)); }
	Vector2 rotated(real_t p_by) const;
	constexpr Vector2 orthogonal() const { return Vector2(y, -x); }

	Vector2 lerp(const Vector2 &p_to, real_t p_weight) const { return *this + (p_to - *this) * p_weight; }
	Vector2 move_toward(const Vector2 &p_to, real_t p_delta) const;
	Vector2 project(const Vector2 &p_to) const;
	Vector2 slide(const Vector2 &p_normal) const;

	Vector2 min(const Vector2 &p_other) const { return Vector2(MIN(x, p_other.x), MIN(y, p_other.y)); }
	Vector2 max(const Vector2 &p_other) const { return Vector2(MAX(x, p_other.x), MAX(y, p_other.y)); }
	Vector2 clamp(const Vector2 &p_min, const Vector2 &p_max) const { return max(p_min).min(p_max); }
	Vector2 abs() const { return Vector2(Math::abs(x), Math::abs(y)); }
	Vector2 sign() const { return Vector2(SIGN(x), SIGN(y)); }
	Vector2 floor() const { return Vector2(Math::floor(x), Math::floor(y)); }
	Vector2 round() const { return Vector2(Math::round(x), Math::round(y)); }
	Vector2 snapped(const Vector2 &p_by) const;

	bool is_equal_approx(const Vector2 &p_v) const {
		return Math::is_equal_approx(x, p_v.x) && Math::is_equal_approx(y, p_v.y);
	}
	bool is_zero_approx() const { return Math::is_zero_approx(x) && Math::is_zero_approx(y); }
	bool is_finite() const { return Math::is_finite(x) && Math::is_finite(y); }

	constexpr Vector2 operator+(const Vector2 &p_v) const { return Vector2(x + p_v.x, y + p_v.y); }
	constexpr Vector2 operator-(const Vector2 &p_v) const { return Vector2(x - p_v.x, y - p_v.y); }
	constexpr Vector2 operator*(const Vector2 &p_v) const { return Vector2(x * p_v.x, y * p_v.y); }
	constexpr Vector2 operator/(const Vector2 &p_v) const { return Vector2(x / p_v.x, y / p_v.y); }
	constexpr Vector2 operator*(real_t p_scalar) const { return Vector2(x * p_scalar, y * p_scalar); }
	constexpr Vector2 operator/(real_t p_scalar) const { return Vector2(x / p_scalar, y / p_scalar); }
	constexpr Vector2 operator-() const { return Vector2(-x, -y); }
	constexpr void operator+=(const Vector2 &p_v) { *this = *this + p_v; }
	constexpr void operator-=(const Vector2 &p_v) { *this = *this - p_v; }
	constexpr void operator*=(const Vector2 &p_v) { *this = *this * p_v; }
	constexpr void operator*=(real_t p_scalar) { *this = *this * p_scalar; }
	constexpr void operator/=(real_t p_scalar) { *this = *this / p_scalar; }

	constexpr bool operator==(const Vector2 &p_v) const { return x == p_v.x && y == p_v.y; }
	constexpr bool operator!=(const Vector2 &p_v) const { return !(*this == p_v); }
	constexpr bool operator<(const Vector2 &p_v) const { return x == p_v.x ? y < p_v.y : x < p_v.x; }

	operator Vector2i() const;
};

constexpr Vector2 operator*(real_t p_scalar, const Vector2 &p_vec) { return p_vec * p_scalar; }

typedef Vector2 Size2;
typedef Vector2 Point2;

} // namespace godot
