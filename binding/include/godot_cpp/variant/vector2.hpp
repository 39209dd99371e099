// A point, a direction or a size in the plane.
#pragma once

#include <godot_cpp/core/math.hpp>

namespace godot {

class String;
struct Vector2i;

struct [[nodiscard]] Vector2 {
	static const int AXIS_COUNT = 2;

	enum Axis {
		AXIS_X,
		AXIS_Y,
	};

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
	constexpr Vector2(const real_t p_x, const real_t p_y) : x(p_x), y(p_y) {}

	real_t &operator[](int p_axis) { return coord[p_axis]; }
	const real_t &operator[](int p_axis) const { return coord[p_axis]; }
	void set_all(const real_t p_value) { x = y = p_value; }

	Axis min_axis_index() const { return x < y ? AXIS_X : AXIS_Y; }
	Axis max_axis_index() const { return x < y ? AXIS_Y : AXIS_X; }

	void normalize() { *this = normalized(); }
	Vector2 normalized() const {
		const real_t squared = length_squared();
		return squared == 0 ? Vector2() : *this / Math::sqrt(squared);
	}
	real_t length() const { return Math::sqrt(x * x + y * y); }
	constexpr real_t length_squared() const { return x * x + y * y; }
	Vector2 limit_length(const real_t p_len = 1.0) const;

	Vector2 min(const Vector2 &p_other) const { return Vector2(MIN(x, p_other.x), MIN(y, p_other.y)); }
	Vector2 minf(real_t p_scalar) const { return Vector2(MIN(x, p_scalar), MIN(y, p_scalar)); }
	Vector2 max(const Vector2 &p_other) const { return Vector2(MAX(x, p_other.x), MAX(y, p_other.y)); }
	Vector2 maxf(real_t p_scalar) const { return Vector2(MAX(x, p_scalar), MAX(y, p_scalar)); }

	real_t distance_to(const Vector2 &p_other) const { return (*this - p_other).length(); }
	real_t distance_squared_to(const Vector2 &p_other) const { return (*this - p_other).length_squared(); }
	real_t angle_to(const Vector2 &p_other) const { return Math::atan2(cross(p_other), dot(p_other)); }
	real_t angle_to_point(const Vector2 &p_other) const { return (p_other - *this).angle(); }
	Vector2 direction_to(const Vector2 &p_to) const { return (p_to - *this).normalized(); }

	constexpr real_t dot(const Vector2 &p_other) const { return x * p_other.x + y * p_other.y; }
	constexpr real_t cross(const Vector2 &p_other) const { return x * p_other.y - y * p_other.x; }
	Vector2 posmod(const real_t p_mod) const;
	Vector2 project(const Vector2 &p_to) const;

	Vector2 lerp(const Vector2 &p_to, const real_t p_weight) const {
		return Vector2(Math::lerp(x, p_to.x, p_weight), Math::lerp(y, p_to.y, p_weight));
	}
	Vector2 move_toward(const Vector2 &p_to, const real_t p_delta) const;

	Vector2 slide(const Vector2 &p_normal) const;
	Vector2 bounce(const Vector2 &p_normal) const;

	bool is_equal_approx(const Vector2 &p_v) const {
		return Math::is_equal_approx(x, p_v.x) && Math::is_equal_approx(y, p_v.y);
	}
	bool is_zero_approx() const { return Math::is_zero_approx(x) && Math::is_zero_approx(y); }
	bool is_finite() const { return Math::is_finite(x) && Math::is_finite(y); }
	/// Equal, where not-a-number equals itself.

	constexpr Vector2 operator+(const Vector2 &p_v) const { return Vector2(x + p_v.x, y + p_v.y); }
	constexpr void operator+=(const Vector2 &p_v) { *this = *this + p_v; }
	constexpr Vector2 operator-(const Vector2 &p_v) const { return Vector2(x - p_v.x, y - p_v.y); }
	constexpr void operator-=(const Vector2 &p_v) { *this = *this - p_v; }
	constexpr Vector2 operator*(const Vector2 &p_v) const { return Vector2(x * p_v.x, y * p_v.y); }
	constexpr Vector2 operator*(const real_t &p_scalar) const { return Vector2(x * p_scalar, y * p_scalar); }
	constexpr void operator*=(const real_t &p_scalar) { *this = *this * p_scalar; }
	constexpr void operator*=(const Vector2 &p_v) { *this = *this * p_v; }
	constexpr Vector2 operator/(const Vector2 &p_v) const { return Vector2(x / p_v.x, y / p_v.y); }
	constexpr Vector2 operator/(const real_t &p_scalar) const { return Vector2(x / p_scalar, y / p_scalar); }
	constexpr void operator/=(const real_t &p_scalar) { *this = *this / p_scalar; }
	constexpr void operator/=(const Vector2 &p_v) { *this = *this / p_v; }
	constexpr Vector2 operator-() const { return Vector2(-x, -y); }

	constexpr bool operator==(const Vector2 &p_v) const { return x == p_v.x && y == p_v.y; }
	constexpr bool operator!=(const Vector2 &p_v) const { return !(*this == p_v); }
	constexpr bool operator<(const Vector2 &p_v) const { return x == p_v.x ? y < p_v.y : x < p_v.x; }
	constexpr bool operator>(const Vector2 &p_v) const { return x == p_v.x ? y > p_v.y : x > p_v.x; }
	constexpr bool operator<=(const Vector2 &p_v) const { return x == p_v.x ? y <= p_v.y : x < p_v.x; }
	constexpr bool operator>=(const Vector2 &p_v) const { return x == p_v.x ? y >= p_v.y : x > p_v.x; }

	real_t angle() const { return Math::atan2(y, x); }
	static Vector2 from_angle(const real_t p_angle) { return Vector2(Math::cos(p_angle), Math::sin(p_angle)); }

	Vector2 abs() const { return Vector2(Math::abs(x), Math::abs(y)); }
	Vector2 rotated(const real_t p_by) const;
	constexpr Vector2 orthogonal() const { return Vector2(y, -x); }

	Vector2 sign() const { return Vector2(SIGN(x), SIGN(y)); }
	Vector2 floor() const { return Vector2(Math::floor(x), Math::floor(y)); }
	Vector2 ceil() const { return Vector2(Math::ceil(x), Math::ceil(y)); }
	Vector2 round() const { return Vector2(Math::round(x), Math::round(y)); }
	Vector2 snapped(const Vector2 &p_by) const;
	Vector2 snappedf(real_t p_by) const { return snapped(Vector2(p_by, p_by)); }
	Vector2 clamp(const Vector2 &p_min, const Vector2 &p_max) const;
	Vector2 clampf(real_t p_min, real_t p_max) const { return clamp(Vector2(p_min, p_min), Vector2(p_max, p_max)); }
	real_t aspect() const { return width / height; }

	explicit operator String() const;
	operator Vector2i() const;
};

// Multiplication by a number from the left, whatever kind of number it is.
constexpr Vector2 operator*(const float p_scalar, const Vector2 &p_vec) { return p_vec * p_scalar; }
constexpr Vector2 operator*(const double p_scalar, const Vector2 &p_vec) { return p_vec * (real_t)p_scalar; }
constexpr Vector2 operator*(const int32_t p_scalar, const Vector2 &p_vec) { return p_vec * (real_t)p_scalar; }
constexpr Vector2 operator*(const int64_t p_scalar, const Vector2 &p_vec) { return p_vec * (real_t)p_scalar; }

typedef Vector2 Size2;
typedef Vector2 Point2;

} // namespace godot
