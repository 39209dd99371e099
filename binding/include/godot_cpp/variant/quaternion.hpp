// A turn in space, as a unit quaternion.
#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/variant/vector3.hpp>

namespace godot {

class String;

struct [[nodiscard]] Quaternion {
	union {
		struct {
			real_t x;
			real_t y;
			real_t z;
			real_t w;
		};
		real_t components[4];
	};

	constexpr Quaternion() : x(0), y(0), z(0), w(1) {}
	constexpr Quaternion(real_t p_x, real_t p_y, real_t p_z, real_t p_w) : x(p_x), y(p_y), z(p_z), w(p_w) {}
	Quaternion(const Vector3 &p_axis, real_t p_angle);
	/// The shortest turn from one direction to another.
	Quaternion(const Vector3 &p_v0, const Vector3 &p_v1);

	real_t &operator[](int p_idx) { return components[p_idx]; }
	const real_t &operator[](int p_idx) const { return components[p_idx]; }

	constexpr real_t length_squared() const { return dot(*this); }
	real_t length() const { return Math::sqrt(length_squared()); }
	void normalize() { *this /= length(); }
	Quaternion normalized() const { return *this / length(); }
	bool is_equal_approx(const Quaternion &p_quaternion) const;
	bool is_finite() const;

	Quaternion inverse() const;
	Quaternion log() const;
	Quaternion exp() const;
	constexpr real_t dot(const Quaternion &p_q) const { return x * p_q.x + y * p_q.y + z * p_q.z + w * p_q.w; }
	real_t angle_to(const Quaternion &p_to) const;

	Vector3 get_euler(EulerOrder p_order = EULER_ORDER_YXZ) const;
	static Quaternion from_euler(const Vector3 &p_euler);

	real_t get_angle() const { return 2 * Math::acos(w); }

	Vector3 xform(const Vector3 &p_v) const;
	Vector3 xform_inv(const Vector3 &p_v) const { return inverse().xform(p_v); }

	void operator*=(const Quaternion &p_q) { *this = *this * p_q; }
	Quaternion operator*(const Quaternion &p_q) const;
	constexpr void operator+=(const Quaternion &p_q) { *this = *this + p_q; }
	constexpr void operator-=(const Quaternion &p_q) { *this = *this - p_q; }
	constexpr void operator*=(real_t p_s) { *this = *this * p_s; }
	constexpr void operator/=(real_t p_s) { *this = *this / p_s; }
	constexpr Quaternion operator+(const Quaternion &p_q) const {
		return Quaternion(x + p_q.x, y + p_q.y, z + p_q.z, w + p_q.w);
	}
	constexpr Quaternion operator-(const Quaternion &p_q) const {
		return Quaternion(x - p_q.x, y - p_q.y, z - p_q.z, w - p_q.w);
	}
	constexpr Quaternion operator-() const { return Quaternion(-x, -y, -z, -w); }
	constexpr Quaternion operator*(real_t p_s) const { return Quaternion(x * p_s, y * p_s, z * p_s, w * p_s); }
	constexpr Quaternion operator/(real_t p_s) const { return *this * (1.0f / p_s); }

	constexpr bool operator==(const Quaternion &p_q) const {
		return x == p_q.x && y == p_q.y && z == p_q.z && w == p_q.w;
	}
	constexpr bool operator!=(const Quaternion &p_q) const { return !(*this == p_q); }

	explicit operator String() const;
};

constexpr Quaternion operator*(real_t p_real, const Quaternion &p_quaternion) { return p_quaternion * p_real; }

} // namespace godot
