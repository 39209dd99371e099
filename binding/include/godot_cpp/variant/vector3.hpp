// A point, a direction or a size in space. Y is up, negative Z is forward.
#pragma once

#include <godot_cpp/core/math.hpp>

namespace godot {

class String;
struct Basis;
struct Vector2;
struct Vector3i;

struct [[nodiscard]] Vector3 {
	static const int AXIS_COUNT = 3;

	enum Axis {
		AXIS_X,
		AXIS_Y,
		AXIS_Z,
	};

	union {
		struct {
			real_t x;
			real_t y;
			real_t z;
		};
		real_t coord[3];
	};

	constexpr Vector3() : x(0), y(0), z(0) {}
	constexpr Vector3(const real_t p_x, const real_t p_y, const real_t p_z) : x(p_x), y(p_y), z(p_z) {}

	const real_t &operator[](const int p_axis) const { return coord[p_axis]; }
	real_t &operator[](const int p_axis) { return coord[p_axis]; }

	Axis min_axis_index() const { return x < y ? (x < z ? AXIS_X : AXIS_Z) : (y < z ? AXIS_Y : AXIS_Z); }
	Axis max_axis_index() const { return x < y ? (y < z ? AXIS_Z : AXIS_Y) : (x < z ? AXIS_Z : AXIS_X); }

	Vector3 min(const Vector3 &p_v) const { return Vector3(MIN(x, p_v.x), MIN(y, p_v.y), MIN(z, p_v.z)); }
	Vector3 minf(real_t p_scalar) const { return min(Vector3(p_scalar, p_scalar, p_scalar)); }
	Vector3 max(const Vector3 &p_v) const { return Vector3(MAX(x, p_v.x), MAX(y, p_v.y), MAX(z, p_v.z)); }
	Vector3 maxf(real_t p_scalar) const { return max(Vector3(p_scalar, p_scalar, p_scalar)); }

	real_t length() const { return Math::sqrt(length_squared()); }
	constexpr real_t length_squared() const { return x * x + y * y + z * z; }
	void normalize() { *this = normalized(); }
	Vector3 normalized() const {
		const real_t squared = length_squared();
		return squared == 0 ? Vector3() : *this / Math::sqrt(squared);
	}
	constexpr Vector3 inverse() const { return Vector3(1.0f / x, 1.0f / y, 1.0f / z); }
	Vector3 limit_length(const real_t p_len = 1.0) const;

	void zero() { *this = Vector3(); }

	void snap(const Vector3 &p_step) { *this = snapped(p_step); }
	void snapf(real_t p_step) { *this = snappedf(p_step); }
	Vector3 snapped(const Vector3 &p_step) const;
	Vector3 snappedf(real_t p_step) const { return snapped(Vector3(p_step, p_step, p_step)); }

	void rotate(const Vector3 &p_axis, const real_t p_angle) { *this = rotated(p_axis, p_angle); }
	Vector3 rotated(const Vector3 &p_axis, const real_t p_angle) const;

	Vector3 lerp(const Vector3 &p_to, const real_t p_weight) const {
		return Vector3(
				Math::lerp(x, p_to.x, p_weight), Math::lerp(y, p_to.y, p_weight), Math::lerp(z, p_to.z, p_weight));
	}
	Vector3 move_toward(const Vector3 &p_to, const real_t p_delta) const;

	constexpr Vector3 cross(const Vector3 &p_with) const {
		return Vector3(
				(y * p_with.z) - (z * p_with.y), (z * p_with.x) - (x * p_with.z), (x * p_with.y) - (y * p_with.x));
	}
	constexpr real_t dot(const Vector3 &p_with) const { return x * p_with.x + y * p_with.y + z * p_with.z; }
	Basis outer(const Vector3 &p_with) const;

	Vector3 abs() const { return Vector3(Math::abs(x), Math::abs(y), Math::abs(z)); }
	Vector3 floor() const { return Vector3(Math::floor(x), Math::floor(y), Math::floor(z)); }
	Vector3 sign() const { return Vector3(SIGN(x), SIGN(y), SIGN(z)); }
	Vector3 ceil() const { return Vector3(Math::ceil(x), Math::ceil(y), Math::ceil(z)); }
	Vector3 round() const { return Vector3(Math::round(x), Math::round(y), Math::round(z)); }
	Vector3 clamp(const Vector3 &p_min, const Vector3 &p_max) const;
	Vector3 clampf(real_t p_min, real_t p_max) const {
		return clamp(Vector3(p_min, p_min, p_min), Vector3(p_max, p_max, p_max));
	}

	real_t distance_to(const Vector3 &p_to) const { return (p_to - *this).length(); }
	real_t distance_squared_to(const Vector3 &p_to) const { return (p_to - *this).length_squared(); }
	Vector3 posmod(const real_t p_mod) const;
	Vector3 project(const Vector3 &p_to) const;
	real_t angle_to(const Vector3 &p_to) const;
	real_t signed_angle_to(const Vector3 &p_to, const Vector3 &p_axis) const;
	Vector3 direction_to(const Vector3 &p_to) const { return (p_to - *this).normalized(); }

	Vector3 slide(const Vector3 &p_normal) const;
	Vector3 bounce(const Vector3 &p_normal) const;

	bool is_equal_approx(const Vector3 &p_v) const {
		return Math::is_equal_approx(x, p_v.x) && Math::is_equal_approx(y, p_v.y) && Math::is_equal_approx(z, p_v.z);
	}
	bool is_zero_approx() const {
		return Math::is_zero_approx(x) && Math::is_zero_approx(y) && Math::is_zero_approx(z);
	}
	bool is_finite() const { return Math::is_finite(x) && Math::is_finite(y) && Math::is_finite(z); }
	/// Equal, where not-a-number equals itself.

	constexpr Vector3 operator+(const Vector3 &p_v) const { return Vector3(x + p_v.x, y + p_v.y, z + p_v.z); }
	constexpr Vector3 operator-(const Vector3 &p_v) const { return Vector3(x - p_v.x, y - p_v.y, z - p_v.z); }
	constexpr Vector3 operator*(const Vector3 &p_v) const { return Vector3(x * p_v.x, y * p_v.y, z * p_v.z); }
	constexpr Vector3 operator/(const Vector3 &p_v) const { return Vector3(x / p_v.x, y / p_v.y, z / p_v.z); }
	constexpr Vector3 operator*(const real_t p_scalar) const {
		return Vector3(x * p_scalar, y * p_scalar, z * p_scalar);
	}
	constexpr Vector3 operator/(const real_t p_scalar) const {
		return Vector3(x / p_scalar, y / p_scalar, z / p_scalar);
	}
	constexpr Vector3 &operator+=(const Vector3 &p_v) { return *this = *this + p_v; }
	constexpr Vector3 &operator-=(const Vector3 &p_v) { return *this = *this - p_v; }
	constexpr Vector3 &operator*=(const Vector3 &p_v) { return *this = *this * p_v; }
	constexpr Vector3 &operator/=(const Vector3 &p_v) { return *this = *this / p_v; }
	constexpr Vector3 &operator*=(const real_t p_scalar) { return *this = *this * p_scalar; }
	constexpr Vector3 &operator/=(const real_t p_scalar) { return *this = *this / p_scalar; }
	constexpr Vector3 operator-() const { return Vector3(-x, -y, -z); }

	constexpr bool operator==(const Vector3 &p_v) const { return x == p_v.x && y == p_v.y && z == p_v.z; }
	constexpr bool operator!=(const Vector3 &p_v) const { return !(*this == p_v); }
	constexpr bool operator<(const Vector3 &p_v) const {
		return x != p_v.x ? x < p_v.x : (y != p_v.y ? y < p_v.y : z < p_v.z);
	}
	constexpr bool operator<=(const Vector3 &p_v) const {
		return x != p_v.x ? x < p_v.x : (y != p_v.y ? y < p_v.y : z <= p_v.z);
	}
	constexpr bool operator>(const Vector3 &p_v) const { return p_v < *this; }
	constexpr bool operator>=(const Vector3 &p_v) const { return p_v <= *this; }

	explicit operator String() const;
	operator Vector3i() const;
};

// Multiplication by a number from the left, whatever kind of number it is.
constexpr Vector3 operator*(const float p_scalar, const Vector3 &p_vec) { return p_vec * p_scalar; }
constexpr Vector3 operator*(const double p_scalar, const Vector3 &p_vec) { return p_vec * (real_t)p_scalar; }
constexpr Vector3 operator*(const int32_t p_scalar, const Vector3 &p_vec) { return p_vec * (real_t)p_scalar; }
constexpr Vector3 operator*(const int64_t p_scalar, const Vector3 &p_vec) { return p_vec * (real_t)p_scalar; }

inline Vector3 vec3_cross(const Vector3 &p_a, const Vector3 &p_b) { return p_a.cross(p_b); }

} // namespace godot
