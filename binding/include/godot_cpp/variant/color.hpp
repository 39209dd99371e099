// A colour: red, green, blue and opacity, usually from 0 to 1; above 1 it is overbright.
#pragma once

#include <godot_cpp/core/math.hpp>

namespace godot {

class String;

struct [[nodiscard]] Color {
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
	constexpr Color(float p_r, float p_g, float p_b) : r(p_r), g(p_g), b(p_b), a(1) {}
	constexpr Color(float p_r, float p_g, float p_b, float p_a) : r(p_r), g(p_g), b(p_b), a(p_a) {}
	constexpr Color(const Color &p_c, float p_a) : r(p_c.r), g(p_c.g), b(p_c.b), a(p_a) {}
	/// An HTML code such as "#ff8000" or "f80", or a colour's name.
	Color(const String &p_code);
	Color(const String &p_code, float p_a);

	float &operator[](int p_idx) { return components[p_idx]; }
	const float &operator[](int p_idx) const { return components[p_idx]; }
	constexpr bool operator==(const Color &p_color) const {
		return r == p_color.r && g == p_color.g && b == p_color.b && a == p_color.a;
	}
	constexpr bool operator!=(const Color &p_color) const { return !(*this == p_color); }

	String to_html(bool p_alpha = true) const;
	float get_h() const;
	float get_s() const;
	float get_v() const;
	void set_hsv(float p_h, float p_s, float p_v, float p_alpha = 1.0);
	float get_ok_hsl_h() const;
	float get_ok_hsl_s() const;
	float get_ok_hsl_l() const;
	void set_ok_hsl(float p_h, float p_s, float p_l, float p_alpha = 1.0);

	constexpr Color operator+(const Color &p_c) const { return Color(r + p_c.r, g + p_c.g, b + p_c.b, a + p_c.a); }
	constexpr Color operator-(const Color &p_c) const { return Color(r - p_c.r, g - p_c.g, b - p_c.b, a - p_c.a); }
	constexpr Color operator*(const Color &p_c) const { return Color(r * p_c.r, g * p_c.g, b * p_c.b, a * p_c.a); }
	constexpr Color operator/(const Color &p_c) const { return Color(r / p_c.r, g / p_c.g, b / p_c.b, a / p_c.a); }
	constexpr Color operator*(float p_s) const { return Color(r * p_s, g * p_s, b * p_s, a * p_s); }
	constexpr Color operator/(float p_s) const { return Color(r / p_s, g / p_s, b / p_s, a / p_s); }
	constexpr Color operator-() const { return Color(1.0f - r, 1.0f - g, 1.0f - b, 1.0f - a); }
	constexpr void operator+=(const Color &p_color) { *this = *this + p_color; }
	constexpr void operator-=(const Color &p_color) { *this = *this - p_color; }
	constexpr void operator*=(const Color &p_color) { *this = *this * p_color; }
	constexpr void operator/=(const Color &p_color) { *this = *this / p_color; }
	constexpr void operator*=(float p_scalar) { *this = *this * p_scalar; }
	constexpr void operator/=(float p_scalar) { *this = *this / p_scalar; }

	bool is_equal_approx(const Color &p_color) const {
		return Math::is_equal_approx(r, p_color.r) && Math::is_equal_approx(g, p_color.g) &&
				Math::is_equal_approx(b, p_color.b) && Math::is_equal_approx(a, p_color.a);
	}

	Color clamp(const Color &p_min = Color(0, 0, 0, 0), const Color &p_max = Color(1, 1, 1, 1)) const;
	void invert() { *this = inverted(); }
	constexpr Color inverted() const { return Color(1.0f - r, 1.0f - g, 1.0f - b, a); }
	constexpr float get_luminance() const { return 0.2126f * r + 0.7152f * g + 0.0722f * b; }
	Color lerp(const Color &p_to, float p_weight) const {
		return Color(Math::lerp(r, p_to.r, p_weight), Math::lerp(g, p_to.g, p_weight), Math::lerp(b, p_to.b, p_weight),
				Math::lerp(a, p_to.a, p_weight));
	}
	constexpr Color darkened(float p_amount) const {
		return Color(r * (1.0f - p_amount), g * (1.0f - p_amount), b * (1.0f - p_amount), a);
	}
	constexpr Color lightened(float p_amount) const {
		return Color(r + (1.0f - r) * p_amount, g + (1.0f - g) * p_amount, b + (1.0f - b) * p_amount, a);
	}
	/// Lays another colour over this one.
	Color blend(const Color &p_over) const;

	static Color named(const String &p_name);
	static Color named(const String &p_name, const Color &p_default);
	static Color from_hsv(float p_h, float p_s, float p_v, float p_alpha = 1.0f);

	constexpr bool operator<(const Color &p_c) const {
		return r != p_c.r ? r < p_c.r : (g != p_c.g ? g < p_c.g : (b != p_c.b ? b < p_c.b : a < p_c.a));
	}
	explicit operator String() const;

	// The channels in whole steps from 0 to 255.
	void set_r8(int32_t p_r8) { r = (float)(CLAMP(p_r8, 0, 255) / 255.0); }
	int32_t get_r8() const { return in_steps(r); }
	void set_g8(int32_t p_g8) { g = (float)(CLAMP(p_g8, 0, 255) / 255.0); }
	int32_t get_g8() const { return in_steps(g); }
	void set_b8(int32_t p_b8) { b = (float)(CLAMP(p_b8, 0, 255) / 255.0); }
	int32_t get_b8() const { return in_steps(b); }
	void set_a8(int32_t p_a8) { a = (float)(CLAMP(p_a8, 0, 255) / 255.0); }
	int32_t get_a8() const { return in_steps(a); }

	void set_h(float p_h) { set_hsv(p_h, get_s(), get_v(), a); }
	void set_s(float p_s) { set_hsv(get_h(), p_s, get_v(), a); }
	void set_v(float p_v) { set_hsv(get_h(), get_s(), p_v, a); }
	void set_ok_hsl_h(float p_h) { set_ok_hsl(p_h, get_ok_hsl_s(), get_ok_hsl_l(), a); }
	void set_ok_hsl_s(float p_s) { set_ok_hsl(get_ok_hsl_h(), p_s, get_ok_hsl_l(), a); }
	void set_ok_hsl_l(float p_l) { set_ok_hsl(get_ok_hsl_h(), get_ok_hsl_s(), p_l, a); }

private:
	/// 0 for what is no number.
	static int32_t in_steps(float p_channel) {
		return p_channel > 0 ? (int32_t)MIN(Math::round(p_channel * 255.0f), 255.0f) : 0;
	}
};

constexpr Color operator*(float p_scalar, const Color &p_color) { return p_color * p_scalar; }

} // namespace godot
