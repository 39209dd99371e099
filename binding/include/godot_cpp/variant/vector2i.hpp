// A cell or a pixel: a vector of whole numbers in the plane.
#pragma once

#include <godot_cpp/variant/vector2.hpp>

namespace godot {

struct [[nodiscard]] Vector2i {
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
	constexpr Vector2i(int32_t p_x, int32_t p_y) : x(p_x), y(p_y) {}

	int32_t &operator[](int p_axis) { return coord[p_axis]; }
	const int32_t &operator[](int p_axis) const { return coord[p_axis]; }

	int64_t length_squared() const;
	Vector2i min(const Vector2i &p_v) const { return Vector2i(MIN(x, p_v.x), MIN(y, p_v.y)); }
	Vector2i max(const Vector2i &p_v) const { return Vector2i(MAX(x, p_v.x), MAX(y, p_v.y)); }
	Vector2i clamp(const Vector2i &p_min, const Vector2i &p_max) const { return max(p_min).min(p_max); }
	Vector2i abs() const { return Vector2i(ABS(x), ABS(y)); }

	constexpr Vector2i operator+(const Vector2i &p_v) const { return Vector2i(x + p_v.x, y + p_v.y); }
	constexpr Vector2i operator-(const Vector2i &p_v) const { return Vector2i(x - p_v.x, y - p_v.y); }
	constexpr Vector2i operator*(const Vector2i &p_v) const { return Vector2i(x * p_v.x, y * p_v.y); }
	constexpr Vector2i operator/(const Vector2i &p_v) const { return Vector2i(x / p_v.x, y / p_v.y); }
	constexpr Vector2i operator*(int32_t p_scalar) const { return Vector2i(x * p_scalar, y * p_scalar); }
	constexpr Vector2i operator/(int32_t p_scalar) const { return Vector2i(x / p_scalar, y / p_scalar); }
	constexpr Vector2i operator-() const { return Vector2i(-x, -y); }
	constexpr void operator+=(const Vector2i &p_v) { *this = *this + p_v; }
	constexpr void operator-=(const Vector2i &p_v) { *this = *this - p_v; }

	constexpr bool operator==(const Vector2i &p_v) const { return x == p_v.x && y == p_v.y; }
	constexpr bool operator!=(const Vector2i &p_v) const { return !(*this == p_v); }
	constexpr bool operator<(const Vector2i &p_v) const { return x != p_v.x ? x < p_v.x : y < p_v.y; }

	operator Vector2() const { return Vector2((real_t)x, (real_t)y); }
};

inline Vector2::operator Vector2i() const { return Vector2i((int32_t)x, (int32_t)y); }

typedef Vector2i Size2i;
typedef Vector2i Point2i;

} // namespace godot
