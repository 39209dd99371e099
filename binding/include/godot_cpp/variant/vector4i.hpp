// Four whole numbers that are calculated with together.
#pragma once

#include <godot_cpp/core/math.hpp>

namespace godot {

class String;
struct Vector4;

struct [[nodiscard]] Vector4i {
	static const int AXIS_COUNT = 4;

	enum Axis {
		AXIS_X,
		AXIS_Y,
		AXIS_Z,
		AXIS_W,
	};

	union {
		struct {
			int32_t x;
			int32_t y;
			int32_t z;
			int32_t w;
		};
		int32_t coord[4];
	};

	constexpr Vector4i() : x(0), y(0), z(0), w(0) {}
	constexpr Vector4i(const int32_t p_x, const int32_t p_y, const int32_t p_z, const int32_t p_w) :
			x(p_x), y(p_y), z(p_z), w(p_w) {}

	int32_t &operator[](const int p_axis) { return coord[p_axis]; }
	const int32_t &operator[](const int p_axis) const { return coord[p_axis]; }

	Vector4i min(const Vector4i &p_v) const {
		return Vector4i(MIN(x, p_v.x), MIN(y, p_v.y), MIN(z, p_v.z), MIN(w, p_v.w));
	}
	Vector4i mini(int32_t p_scalar) const { return min(Vector4i(p_scalar, p_scalar, p_scalar, p_scalar)); }
	Vector4i max(const Vector4i &p_v) const {
		return Vector4i(MAX(x, p_v.x), MAX(y, p_v.y), MAX(z, p_v.z), MAX(w, p_v.w));
	}
	Vector4i maxi(int32_t p_scalar) const { return max(Vector4i(p_scalar, p_scalar, p_scalar, p_scalar)); }

	constexpr int64_t length_squared() const {
		return x * (int64_t)x + y * (int64_t)y + z * (int64_t)z + w * (int64_t)w;
	}
	double length() const { return Math::sqrt((double)length_squared()); }
	int64_t distance_squared_to(const Vector4i &p_to) const { return (p_to - *this).length_squared(); }
	double distance_to(const Vector4i &p_to) const { return (p_to - *this).length(); }

	Vector4i abs() const { return Vector4i(Math::abs(x), Math::abs(y), Math::abs(z), Math::abs(w)); }
	Vector4i sign() const { return Vector4i(SIGN(x), SIGN(y), SIGN(z), SIGN(w)); }
	Vector4i clamp(const Vector4i &p_min, const Vector4i &p_max) const {
		return Vector4i(CLAMP(x, p_min.x, p_max.x), CLAMP(y, p_min.y, p_max.y), CLAMP(z, p_min.z, p_max.z),
				CLAMP(w, p_min.w, p_max.w));
	}
	Vector4i clampi(int32_t p_min, int32_t p_max) const {
		return clamp(Vector4i(p_min, p_min, p_min, p_min), Vector4i(p_max, p_max, p_max, p_max));
	}
	Vector4i snapped(const Vector4i &p_step) const;
	Vector4i snappedi(int32_t p_step) const { return snapped(Vector4i(p_step, p_step, p_step, p_step)); }

	constexpr Vector4i operator+(const Vector4i &p_v) const {
		return Vector4i(x + p_v.x, y + p_v.y, z + p_v.z, w + p_v.w);
	}
	constexpr Vector4i operator-(const Vector4i &p_v) const {
		return Vector4i(x - p_v.x, y - p_v.y, z - p_v.z, w - p_v.w);
	}
	constexpr Vector4i operator*(const Vector4i &p_v) const {
		return Vector4i(x * p_v.x, y * p_v.y, z * p_v.z, w * p_v.w);
	}
	constexpr Vector4i operator/(const Vector4i &p_v) const {
		return Vector4i(x / p_v.x, y / p_v.y, z / p_v.z, w / p_v.w);
	}
	constexpr Vector4i operator%(const Vector4i &p_v) const {
		return Vector4i(x % p_v.x, y % p_v.y, z % p_v.z, w % p_v.w);
	}
	constexpr Vector4i operator*(const int32_t p_scalar) const {
		return Vector4i(x * p_scalar, y * p_scalar, z * p_scalar, w * p_scalar);
	}
	constexpr Vector4i operator/(const int32_t p_scalar) const {
		return Vector4i(x / p_scalar, y / p_scalar, z / p_scalar, w / p_scalar);
	}
	constexpr Vector4i operator%(const int32_t p_scalar) const {
		return Vector4i(x % p_scalar, y % p_scalar, z % p_scalar, w % p_scalar);
	}
	constexpr Vector4i &operator+=(const Vector4i &p_v) { return *this = *this + p_v; }
	constexpr Vector4i &operator-=(const Vector4i &p_v) { return *this = *this - p_v; }
	constexpr Vector4i &operator*=(const Vector4i &p_v) { return *this = *this * p_v; }
	constexpr Vector4i &operator/=(const Vector4i &p_v) { return *this = *this / p_v; }
	constexpr Vector4i &operator%=(const Vector4i &p_v) { return *this = *this % p_v; }
	constexpr Vector4i &operator*=(const int32_t p_scalar) { return *this = *this * p_scalar; }
	constexpr Vector4i &operator/=(const int32_t p_scalar) { return *this = *this / p_scalar; }
	constexpr Vector4i &operator%=(const int32_t p_scalar) { return *this = *this % p_scalar; }
	constexpr Vector4i operator-() const { return Vector4i(-x, -y, -z, -w); }

	constexpr bool operator==(const Vector4i &p_v) const {
		return x == p_v.x && y == p_v.y && z == p_v.z && w == p_v.w;
	}
	constexpr bool operator!=(const Vector4i &p_v) const { return !(*this == p_v); }
	constexpr bool operator<(const Vector4i &p_v) const {
		return x != p_v.x ? x < p_v.x : (y != p_v.y ? y < p_v.y : (z != p_v.z ? z < p_v.z : w < p_v.w));
	}
	constexpr bool operator<=(const Vector4i &p_v) const {
		return x != p_v.x ? x < p_v.x : (y != p_v.y ? y < p_v.y : (z != p_v.z ? z < p_v.z : w <= p_v.w));
	}
	constexpr bool operator>(const Vector4i &p_v) const { return p_v < *this; }
	constexpr bool operator>=(const Vector4i &p_v) const { return p_v <= *this; }

	explicit operator String() const;
	operator Vector4() const;
};

// Multiplication by a number from the left, whatever kind of number it is.
constexpr Vector4i operator*(const int32_t p_scalar, const Vector4i &p_vec) { return p_vec * p_scalar; }
constexpr Vector4i operator*(const int64_t p_scalar, const Vector4i &p_vec) { return p_vec * (int32_t)p_scalar; }
constexpr Vector4i operator*(const float p_scalar, const Vector4i &p_vec) { return p_vec * (int32_t)p_scalar; }
constexpr Vector4i operator*(const double p_scalar, const Vector4i &p_vec) { return p_vec * (int32_t)p_scalar; }

} // namespace godot
