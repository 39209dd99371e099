// A cell or a pixel: a vector of whole numbers in the plane.
#pragma once

#include <godot_cpp/core/math.hpp>

namespace godot {

class String;
struct Vector2;

struct [[nodiscard]] Vector2i {
	static const int AXIS_COUNT = 2;

	enum Axis {
		AXIS_X,
		AXIS_Y,
	};

	union {
		struct {
			union {
				int32_t x;
				int32_t width;
			};
			union {
				int32_t y;
				int32_t height;
			};
		};
		int32_t coord[2];
	};

	constexpr Vector2i() : x(0), y(0) {}
	constexpr Vector2i(const int32_t p_x, const int32_t p_y) : x(p_x), y(p_y) {}

	int32_t &operator[](const int p_axis) { return coord[p_axis]; }
	const int32_t &operator[](const int p_axis) const { return coord[p_axis]; }

	Axis min_axis_index() const { return x < y ? AXIS_X : AXIS_Y; }
	Axis max_axis_index() const { return x < y ? AXIS_Y : AXIS_X; }

	Vector2i min(const Vector2i &p_v) const { return Vector2i(MIN(x, p_v.x), MIN(y, p_v.y)); }
	Vector2i mini(int32_t p_scalar) const { return min(Vector2i(p_scalar, p_scalar)); }
	Vector2i max(const Vector2i &p_v) const { return Vector2i(MAX(x, p_v.x), MAX(y, p_v.y)); }
	Vector2i maxi(int32_t p_scalar) const { return max(Vector2i(p_scalar, p_scalar)); }

	constexpr int64_t length_squared() const { return x * (int64_t)x + y * (int64_t)y; }
	double length() const { return Math::sqrt((double)length_squared()); }
	int64_t distance_squared_to(const Vector2i &p_to) const { return (p_to - *this).length_squared(); }
	double distance_to(const Vector2i &p_to) const { return (p_to - *this).length(); }

	real_t aspect() const { return width / (real_t)height; }
	Vector2i abs() const { return Vector2i(Math::abs(x), Math::abs(y)); }
	Vector2i sign() const { return Vector2i(SIGN(x), SIGN(y)); }
	Vector2i clamp(const Vector2i &p_min, const Vector2i &p_max) const {
		return Vector2i(CLAMP(x, p_min.x, p_max.x), CLAMP(y, p_min.y, p_max.y));
	}
	Vector2i clampi(int32_t p_min, int32_t p_max) const {
		return clamp(Vector2i(p_min, p_min), Vector2i(p_max, p_max));
	}
	Vector2i snapped(const Vector2i &p_step) const;
	Vector2i snappedi(int32_t p_step) const { return snapped(Vector2i(p_step, p_step)); }

	constexpr Vector2i operator+(const Vector2i &p_v) const { return Vector2i(x + p_v.x, y + p_v.y); }
	constexpr Vector2i operator-(const Vector2i &p_v) const { return Vector2i(x - p_v.x, y - p_v.y); }
	constexpr Vector2i operator*(const Vector2i &p_v) const { return Vector2i(x * p_v.x, y * p_v.y); }
	constexpr Vector2i operator/(const Vector2i &p_v) const { return Vector2i(x / p_v.x, y / p_v.y); }
	constexpr Vector2i operator%(const Vector2i &p_v) const { return Vector2i(x % p_v.x, y % p_v.y); }
	constexpr Vector2i operator*(const int32_t p_scalar) const { return Vector2i(x * p_scalar, y * p_scalar); }
	constexpr Vector2i operator/(const int32_t p_scalar) const { return Vector2i(x / p_scalar, y / p_scalar); }
	constexpr Vector2i operator%(const int32_t p_scalar) const { return Vector2i(x % p_scalar, y % p_scalar); }
	// The other vectors' return themselves, and multiply by a vector too.
	constexpr void operator+=(const Vector2i &p_v) { *this = *this + p_v; }
	constexpr void operator-=(const Vector2i &p_v) { *this = *this - p_v; }
	constexpr void operator*=(const int32_t p_scalar) { *this = *this * p_scalar; }
	constexpr void operator/=(const int32_t p_scalar) { *this = *this / p_scalar; }
	constexpr void operator%=(const int32_t p_scalar) { *this = *this % p_scalar; }
	constexpr Vector2i operator-() const { return Vector2i(-x, -y); }

	constexpr bool operator==(const Vector2i &p_v) const { return x == p_v.x && y == p_v.y; }
	constexpr bool operator!=(const Vector2i &p_v) const { return !(*this == p_v); }
	constexpr bool operator<(const Vector2i &p_v) const { return x != p_v.x ? x < p_v.x : y < p_v.y; }
	constexpr bool operator<=(const Vector2i &p_v) const { return x != p_v.x ? x < p_v.x : y <= p_v.y; }
	constexpr bool operator>(const Vector2i &p_v) const { return p_v < *this; }
	constexpr bool operator>=(const Vector2i &p_v) const { return p_v <= *this; }

	explicit operator String() const;
	operator Vector2() const;
};

// Multiplication by a number from the left, whatever kind of number it is.
constexpr Vector2i operator*(const int32_t p_scalar, const Vector2i &p_vec) { return p_vec * p_scalar; }
constexpr Vector2i operator*(const int64_t p_scalar, const Vector2i &p_vec) { return p_vec * (int32_t)p_scalar; }
constexpr Vector2i operator*(const float p_scalar, const Vector2i &p_vec) { return p_vec * (int32_t)p_scalar; }
constexpr Vector2i operator*(const double p_scalar, const Vector2i &p_vec) { return p_vec * (int32_t)p_scalar; }

typedef Vector2i Size2i;
typedef Vector2i Point2i;

} // namespace godot
