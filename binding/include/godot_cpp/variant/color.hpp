// A colour: red, green, blue and opacity, usually from 0 to 1; above 1 it is overbright.
#pragma once

#include <godot_cpp/core/math.hpp>

namespace godot {

// Keeps a colour as four floats, reached by name or by index, with arithmetic that treats opacity
// like the other channels. The operators don't clamp, so results may leave the range from 0 to 1.
// String is only declared here, which is enough for a return type.
class String;

struct [[nodiscard]] Color {
	// Both views share the same memory, so the order of the fields sets the index: r is 0 and a is
	// 3.
	union {
		struct {
			float r;
			float g;
			float b;
			float a;
		};
		float components[4];
	};

	constexpr Color() : r(0), g(0), b(0), a(1) {}
	constexpr Color(float p_r, float p_g, float p_b, float p_a = 1) : r(p_r), g(p_g), b(p_b), a(p_a) {}
	constexpr Color(const Color &p_c, float p_a) : r(p_c.r), g(p_c.g), b(p_c.b), a(p_a) {}

	float &operator[](int p_idx) { return components[p_idx]; }
	const float &operator[](int p_idx) const { return components[p_idx]; }

	float get_h() const;
	float get_s() const;
	float get_v() const;
	static Color from_hsv(float p_h, float p_s, float p_v, float p_alpha = 1.0f);
	String to_html(bool p_alpha = true) const;
	// Weight 0 gives this colour and 1 the other; red from 0.2 to 0.6 at 0.5 gives 0.4. Weights
	// outside that range run on past the ends.
	Color lerp(const Color &p_to, float p_weight) const { return *this + (p_to - *this) * p_weight; }

	constexpr Color operator+(const Color &p_c) const { return Color(r + p_c.r, g + p_c.g, b + p_c.b, a + p_c.a); }
	constexpr Color operator-(const Color &p_c) const { return Color(r - p_c.r, g - p_c.g, b - p_c.b, a - p_c.a); }
	constexpr Color operator*(const Color &p_c) const { return Color(r * p_c.r, g * p_c.g, b * p_c.b, a * p_c.a); }
	// Scales opacity as well: opaque white times 0.5 is a half transparent grey.
	constexpr Color operator*(float p_s) const { return Color(r * p_s, g * p_s, b * p_s, a * p_s); }

	bool is_equal_approx(const Color &p_c) const {
		return Math::is_equal_approx(r, p_c.r) && Math::is_equal_approx(g, p_c.g) && Math::is_equal_approx(b, p_c.b) &&
				Math::is_equal_approx(a, p_c.a);
	}
	constexpr bool operator==(const Color &p_c) const { return r == p_c.r && g == p_c.g && b == p_c.b && a == p_c.a; }
	constexpr bool operator!=(const Color &p_c) const { return !(*this == p_c); }
	// The first channel that differs decides, in the order r, g, b, a.
	constexpr bool operator<(const Color &p_c) const {
		return r != p_c.r ? r < p_c.r : (g != p_c.g ? g < p_c.g : (b != p_c.b ? b < p_c.b : a < p_c.a));
	}
};

} // namespace godot
