// A cell in space: a vector of whole numbers.
#pragma once

#include <godot_cpp/core/math.hpp>

namespace godot {

class String;
struct Vector3;

struct [[nodiscard]] Vector3i {
	static const int AXIS_COUNT = 3;

	enum Axis {
		AXIS_X,
		AXIS_Y,
		AXIS_Z,
	};

	union {
		struct {
			int32_t x;
			int32_t y;
			int32_t z;
		};
		int32_t coord[3];
	};

	constexpr Vector3i() : x(0), y(0), z(0) {}
	constexpr Vector3i(const int32_t p_x, const int32_t p_y, const int32_t p_z) : x(p_x), y(p_y), z(p_z) {}

	int32_t &operator[](const int p_axis) { return coord[p_axis]; }
	const int32_t &operator[](const int p_axis) const { return coord[p_axis]; }

	Axis min_axis_index() const { return x < y ? (x < z ? AXIS_X : AXIS_Z) : (y < z ? AXIS_Y : AXIS_Z); }
	Axis max_axis_index() const { return x < y ? (y < z ? AXIS_Z : AXIS_Y) : (x < z ? AXIS_Z : AXIS_X); }

	Vector3i min(const Vector3i &p_v) const { return Vector3i(MIN(x, p_v.x), MIN(y, p_v.y), MIN(z, p_v.z)); }
	Vector3i mini(int32_t p_scalar) const { return min(Vector3i(p_scalar, p_scalar, p_scalar)); }
	Vector3i max(const Vector3i &p_v) const { return Vector3i(MAX(x, p_v.x), MAX(y, p_v.y), MAX(z, p_v.z)); }
	Vector3i maxi(int32_t p_scalar) const { return max(Vector3i(p_scalar, p_scalar, p_scalar)); }

	constexpr int64_t length_squared() const { return x * (int64_t)x + y * (int64_t)y + z * (int64_t)z; }
	double length() const { return Math::sqrt((double)length_squared()); }
	int64_t distance_squared_to(const Vector3i &p_to) const { return (p_to - *this).length_squared(); }
	double distance_to(const Vector3i &p_to) const { return (p_to - *this).length(); }

	void zero() { *this = Vector3i(); }
	Vector3i abs() const { return Vector3i(Math::abs(x), Math::abs(y), Math::abs(z)); }
	Vector3i sign() const { return Vector3i(SIGN(x), SIGN(y), SIGN(z)); }
	Vector3i clamp(const Vector3i &p_min, const Vector3i &p_max) const {
		return Vector3i(CLAMP(x, p_min.x, p_max.x), CLAMP(y, p_min.y, p_max.y), CLAMP(z, p_min.z, p_max.z));
	}
	Vector3i clampi(int32_t p_min, int32_t p_max) const {
		return clamp(Vector3i(p_min, p_min, p_min), Vector3i(p_max, p_max, p_max));
	}
	Vector3i snapped(const Vector3i &p_step) const;
	Vector3i snappedi(int32_t p_step) const { return snapped(Vector3i(p_step, p_step, p_step)); }

	constexpr Vector3i operator+(const Vector3i &p_v) const { return Vector3i(x + p_v.x, y + p_v.y, z + p_v.z); }
	constexpr Vector3i operator-(const Vector3i &p_v) const { return Vector3i(x - p_v.x, y - p_v.y, z - p_v.z); }
	constexpr Vector3i operator*(const Vector3i &p_v) const { return Vector3i(x * p_v.x, y * p_v.y, z * p_v.z); }
	constexpr Vector3i operator/(const Vector3i &p_v) const { return Vector3i(x / p_v.x, y / p_v.y, z / p_v.z); }
	constexpr Vector3i operator%(const Vector3i &p_v) const { return Vector3i(x % p_v.x, y % p_v.y, z % p_v.z); }
	constexpr Vector3i operator*(const int32_t p_scalar) const {
		return Vector3i(x * p_scalar, y * p_scalar, z * p_scalar);
	}
	constexpr Vector3i operator/(const int32_t p_scalar) const {
		return Vector3i(x / p_scalar, y / p_scalar, z / p_scalar);
	}
	constexpr Vector3i operator%(const int32_t p_scalar) const {
		return Vector3i(x % p_scalar, y % p_scalar, z % p_scalar);
	}
	constexpr Vector3i &operator+=(const Vector3i &p_v) { return *this = *this + p_v; }
	constexpr Vector3i &operator-=(const Vector3i &p_v) { return *this = *this - p_v; }
	constexpr Vector3i &operator*=(const Vector3i &p_v) { return *this = *this * p_v; }
	constexpr Vector3i &operator/=(const Vector3i &p_v) { return *this = *this / p_v; }
	constexpr Vector3i &operator%=(const Vector3i &p_v) { return *this = *this % p_v; }
	constexpr Vector3i &operator*=(const int32_t p_scalar) { return *this = *this * p_scalar; }
	constexpr Vector3i &operator/=(const int32_t p_scalar) { return *this = *this / p_scalar; }
	constexpr Vector3i &operator%=(const int32_t p_scalar) { return *this = *this % p_scalar; }
	constexpr Vector3i operator-() const { return Vector3i(-x, -y, -z); }

	constexpr bool operator==(const Vector3i &p_v) const { return x == p_v.x && y == p_v.y && z == p_v.z; }
	constexpr bool operator!=(const Vector3i &p_v) const { return !(*this == p_v); }
	constexpr bool operator<(const Vector3i &p_v) const {
		return x != p_v.x ? x < p_v.x : (y != p_v.y ? y < p_v.y : z < p_v.z);
	}
	constexpr bool operator<=(const Vector3i &p_v) const {
		return x != p_v.x ? x < p_v.x : (y != p_v.y ? y < p_v.y : z <= p_v.z);
	}
	constexpr bool operator>(const Vector3i &p_v) const { return p_v < *this; }
	constexpr bool operator>=(const Vector3i &p_v) const { return p_v <= *this; }

	explicit operator String() const;
	operator Vector3() const;
};

// Multiplication by a number from the left, whatever kind of number it is.
constexpr Vector3i operator*(const int32_t p_scalar, const Vector3i &p_vec) { return p_vec * p_scalar; }
constexpr Vector3i operator*(const int64_t p_scalar, const Vector3i &p_vec) { return p_vec * (int32_t)p_scalar; }
constexpr Vector3i operator*(const float p_scalar, const Vector3i &p_vec) { return p_vec * (int32_t)p_scalar; }
constexpr Vector3i operator*(const double p_scalar, const Vector3i &p_vec) { return p_vec * (int32_t)p_scalar; }

} // namespace godot
