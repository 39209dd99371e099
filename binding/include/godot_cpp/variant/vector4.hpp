// Four numbers that are calculated with together.
#pragma once

#include <godot_cpp/core/math.hpp>

namespace godot {

class String;
struct Vector4i;

struct [[nodiscard]] Vector4 {
	static const int AXIS_COUNT = 4;

	enum Axis {
		AXIS_X,
		AXIS_Y,
		AXIS_Z,
		AXIS_W,
	};

	union {
		struct {
			real_t x;
			real_t y;
			real_t z;
			real_t w;
		};
		real_t components[4];
	};

	constexpr Vector4() : x(0), y(0), z(0), w(0) {}
	constexpr Vector4(real_t p_x, real_t p_y, real_t p_z, real_t p_w) : x(p_x), y(p_y), z(p_z), w(p_w) {}

	real_t &operator[](const int p_axis) { return components[p_axis]; }
	const real_t &operator[](const int p_axis) const { return components[p_axis]; }

	Vector4 min(const Vector4 &p_v) const {
		return Vector4(MIN(x, p_v.x), MIN(y, p_v.y), MIN(z, p_v.z), MIN(w, p_v.w));
	}
	Vector4 minf(real_t p_scalar) const { return min(Vector4(p_scalar, p_scalar, p_scalar, p_scalar)); }
	Vector4 max(const Vector4 &p_v) const {
		return Vector4(MAX(x, p_v.x), MAX(y, p_v.y), MAX(z, p_v.z), MAX(w, p_v.w));
	}
	Vector4 maxf(real_t p_scalar) const { return max(Vector4(p_scalar, p_scalar, p_scalar, p_scalar)); }

	constexpr real_t length_squared() const { return dot(*this); }
	real_t length() const { return Math::sqrt(length_squared()); }
	Vector4 normalized() const;

	real_t distance_to(const Vector4 &p_to) const { return (p_to - *this).length(); }
	real_t distance_squared_to(const Vector4 &p_to) const { return (p_to - *this).length_squared(); }
	Vector4 direction_to(const Vector4 &p_to) const { return (p_to - *this).normalized(); }

	Vector4 abs() const { return Vector4(Math::abs(x), Math::abs(y), Math::abs(z), Math::abs(w)); }
	Vector4 sign() const { return Vector4(SIGN(x), SIGN(y), SIGN(z), SIGN(w)); }
	Vector4 floor() const { return Vector4(Math::floor(x), Math::floor(y), Math::floor(z), Math::floor(w)); }
	Vector4 ceil() const { return Vector4(Math::ceil(x), Math::ceil(y), Math::ceil(z), Math::ceil(w)); }
	Vector4 round() const { return Vector4(Math::round(x), Math::round(y), Math::round(z), Math::round(w)); }
	Vector4 lerp(const Vector4 &p_to, const real_t p_weight) const { return *this + (p_to - *this) * p_weight; }

	Vector4 posmod(const real_t p_mod) const { return posmodv(Vector4(p_mod, p_mod, p_mod, p_mod)); }
	Vector4 posmodv(const Vector4 &p_modv) const;
	void snap(const Vector4 &p_step) { *this = snapped(p_step); }
	void snapf(real_t p_step) { *this = snappedf(p_step); }
	Vector4 snapped(const Vector4 &p_step) const;
	Vector4 snappedf(real_t p_step) const { return snapped(Vector4(p_step, p_step, p_step, p_step)); }
	Vector4 clamp(const Vector4 &p_min, const Vector4 &p_max) const;
	Vector4 clampf(real_t p_min, real_t p_max) const {
		return clamp(Vector4(p_min, p_min, p_min, p_min), Vector4(p_max, p_max, p_max, p_max));
	}

	constexpr Vector4 inverse() const { return Vector4(1.0f / x, 1.0f / y, 1.0f / z, 1.0f / w); }
	constexpr real_t dot(const Vector4 &p_v) const { return x * p_v.x + y * p_v.y + z * p_v.z + w * p_v.w; }

	bool is_equal_approx(const Vector4 &p_v) const;
	bool is_zero_approx() const;
	bool is_finite() const;
	/// Equal, where not-a-number equals itself.

	constexpr Vector4 operator+(const Vector4 &p_v) const {
		return Vector4(x + p_v.x, y + p_v.y, z + p_v.z, w + p_v.w);
	}
	constexpr Vector4 operator-(const Vector4 &p_v) const {
		return Vector4(x - p_v.x, y - p_v.y, z - p_v.z, w - p_v.w);
	}
	constexpr Vector4 operator*(const Vector4 &p_v) const {
		return Vector4(x * p_v.x, y * p_v.y, z * p_v.z, w * p_v.w);
	}
	constexpr Vector4 operator/(const Vector4 &p_v) const {
		return Vector4(x / p_v.x, y / p_v.y, z / p_v.z, w / p_v.w);
	}
	constexpr Vector4 operator*(const real_t p_s) const { return Vector4(x * p_s, y * p_s, z * p_s, w * p_s); }
	constexpr Vector4 operator/(const real_t p_s) const { return Vector4(x / p_s, y / p_s, z / p_s, w / p_s); }
	constexpr void operator+=(const Vector4 &p_v) { *this = *this + p_v; }
	constexpr void operator-=(const Vector4 &p_v) { *this = *this - p_v; }
	constexpr void operator*=(const Vector4 &p_v) { *this = *this * p_v; }
	constexpr void operator/=(const Vector4 &p_v) { *this = *this / p_v; }
	constexpr void operator*=(const real_t p_scalar) { *this = *this * p_scalar; }
	constexpr void operator/=(const real_t p_scalar) { *this = *this / p_scalar; }
	constexpr Vector4 operator-() const { return Vector4(-x, -y, -z, -w); }

	constexpr bool operator==(const Vector4 &p_v) const { return x == p_v.x && y == p_v.y && z == p_v.z && w == p_v.w; }
	constexpr bool operator!=(const Vector4 &p_v) const { return !(*this == p_v); }
	constexpr bool operator<(const Vector4 &p_v) const {
		return x != p_v.x ? x < p_v.x : (y != p_v.y ? y < p_v.y : (z != p_v.z ? z < p_v.z : w < p_v.w));
	}
	constexpr bool operator<=(const Vector4 &p_v) const {
		return x != p_v.x ? x < p_v.x : (y != p_v.y ? y < p_v.y : (z != p_v.z ? z < p_v.z : w <= p_v.w));
	}
	constexpr bool operator>(const Vector4 &p_v) const { return p_v < *this; }
	constexpr bool operator>=(const Vector4 &p_v) const { return p_v <= *this; }

	explicit operator String() const;
	operator Vector4i() const;
};

constexpr Vector4 operator*(const float p_scalar, const Vector4 &p_vec) { return p_vec * p_scalar; }
constexpr Vector4 operator*(const double p_scalar, const Vector4 &p_vec) { return p_vec * (real_t)p_scalar; }
constexpr Vector4 operator*(const int32_t p_scalar, const Vector4 &p_vec) { return p_vec * (real_t)p_scalar; }
constexpr Vector4 operator*(const int64_t p_scalar, const Vector4 &p_vec) { return p_vec * (real_t)p_scalar; }

} // namespace godot
