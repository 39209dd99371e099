// Colours: their forms as hue, saturation and value, as perceived lightness, as codes and as names.
#include "core/math/named_colors.hpp"

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/color.hpp>
#include <godot_cpp/variant/string.hpp>

#include <iterator>

using namespace godot;
using engine::NAMED_COLORS;

// Converts colours between float channels and packed integers, hue and saturation, linear light,
// HTML codes and names. Text is first tried as a code and then as a name, and the table of names
// holds packed numbers that go through `hex`. Channels may lie outside 0 to 1, so the 16-bit and
// shared-exponent forms limit them while packing, whereas mixing and unpacking don't.
Color::Color(const String &p_code) { *this = html_is_valid(p_code) ? html(p_code) : named(p_code); }
Color::Color(const String &p_code, float p_a) : Color(Color(p_code), p_a) {}

// Packed into one number.

static uint32_t packed8(int32_t p_a, int32_t p_b, int32_t p_c, int32_t p_d) {
	// The first argument lands in the highest byte, so the callers decide the layout by their
	// order. Values have to be within 0 to 255, or they would spill into their neighbours.
	return (uint32_t)p_a << 24 | (uint32_t)p_b << 16 | (uint32_t)p_c << 8 | (uint32_t)p_d;
}
static uint64_t packed16(float p_a, float p_b, float p_c, float p_d) {
	const auto steps = [](float p_channel) {
		// Negative channels and NaN fail the comparison and become 0, because converting them to
		// an unsigned number is undefined. The limit is applied before the conversion too, so 2.0
		// gives 65535.
		return p_channel > 0 ? (uint64_t)MIN(Math::round(p_channel * 65535.0f), 65535.0f) : 0;
	};
	return steps(p_a) << 48 | steps(p_b) << 32 | steps(p_c) << 16 | steps(p_d);
}
uint32_t Color::to_rgba32() const { return packed8(get_r8(), get_g8(), get_b8(), get_a8()); }
uint32_t Color::to_argb32() const { return packed8(get_a8(), get_r8(), get_g8(), get_b8()); }
uint32_t Color::to_abgr32() const { return packed8(get_a8(), get_b8(), get_g8(), get_r8()); }
uint64_t Color::to_rgba64() const { return packed16(r, g, b, a); }
uint64_t Color::to_argb64() const { return packed16(a, r, g, b); }
uint64_t Color::to_abgr64() const { return packed16(a, b, g, r); }

Color Color::hex(uint32_t p_hex) {
	return from_rgba8(p_hex >> 24 & 0xFF, p_hex >> 16 & 0xFF, p_hex >> 8 & 0xFF, p_hex & 0xFF);
}
Color Color::hex64(uint64_t p_hex) {
	const auto channel = [=](int p_shift) { return (float)(p_hex >> p_shift & 0xFFFF) / 65535.0f; };
	return Color(channel(48), channel(32), channel(16), channel(0));
}
Color Color::from_rgba8(int64_t p_r8, int64_t p_g8, int64_t p_b8, int64_t p_a8) {
	return Color((float)p_r8 / 255.0f, (float)p_g8 / 255.0f, (float)p_b8 / 255.0f, (float)p_a8 / 255.0f);
}

// Nine bits for each channel and one exponent for all three.
Color Color::from_rgbe9995(uint32_t p_rgbe) {
	// The exponent is in the top five bits with 15 added, and the nine bits of a channel count as
	// a fraction, hence the 9. Exponent 16 and a channel of 256 give 256 / 256, or 1.0.
	const float scale = std::ldexp(1.0f, (int)(p_rgbe >> 27) - 15 - 9);
	return Color((float)(p_rgbe & 0x1FF) * scale, (float)(p_rgbe >> 9 & 0x1FF) * scale,
			(float)(p_rgbe >> 18 & 0x1FF) * scale, 1.0f);
}
uint32_t Color::to_rgbe9995() const {
	// The largest value that fits: 511 steps at the highest exponent, 31, are 511 * 128.
	static constexpr float LARGEST = 65408.0f;
	const float red = CLAMP(r, 0.0f, LARGEST), green = CLAMP(g, 0.0f, LARGEST), blue = CLAMP(b, 0.0f, LARGEST);
	const float largest = MAX(red, MAX(green, blue));
	// The largest channel sets the exponent for all three. For 1.0 it is 16, which makes 256
	// steps. Black is handled apart because 0 has no logarithm.
	int exponent = (largest > 0 ? MAX(-16, (int)std::floor(std::log2(largest))) : -16) + 16;
	const auto steps = [&](float p_channel) {
		return (uint32_t)std::floor(std::ldexp(p_channel, 15 + 9 - exponent) + 0.5f);
	};
	// 0.9999 gets exponent 15 and would round to 512 steps, one too many for nine bits. With 16 it
	// is 256. `steps` sees the new exponent because it captures by reference.
	if (steps(largest) == 512) {
		exponent++; // Rounding carried the largest channel over its nine bits.
	}
	return steps(red) | steps(green) << 9 | steps(blue) << 18 | (uint32_t)exponent << 27;
}

// Hue, saturation and value.

float Color::get_h() const {
	const float high = MAX(r, MAX(g, b));
	const float range = high - MIN(r, MIN(g, b));
	if (range == 0) {
		return 0;
	}
	// The strongest channel picks the part of the colour circle, counted in sixths with red at 0,
	// green at 2 and blue at 4; the other two tell how far to either side. Red with half as much
	// blue gives -0.5 sixths, which wraps round to a hue of about 0.917.
	const float sixth = r == high ? (g - b) / range : (g == high ? 2 + (b - r) / range : 4 + (r - g) / range);
	const float hue = sixth / 6.0f;
	return hue < 0 ? hue + 1.0f : hue;
}
float Color::get_s() const {
	const float high = MAX(r, MAX(g, b));
	return high != 0 ? (high - MIN(r, MIN(g, b))) / high : 0;
}
float Color::get_v() const { return MAX(r, MAX(g, b)); }

void Color::set_hsv(float p_h, float p_s, float p_v, float p_alpha) {
	if (p_s == 0) {
		*this = Color(p_v, p_v, p_v, p_alpha);
		return;
	}
	// Hues above 1 wrap round: 1.25 gives 1.5 sixths, just as 0.25 does.
	const float hue = std::fmod(p_h * 6.0f, 6.0f);
	// Converting NaN to an integer is undefined, so it gets a sixth by hand.
	const int sixth = std::isnan(hue) ? 5 : (int)std::floor(hue);
	const float f = hue - (float)sixth;
	const float low = p_v * (1.0f - p_s);
	// Within a sixth one channel stays at the value, one at the low end, and the third moves
	// between them. At hue 0.25 with full saturation and value, `f` is 0.5 and the colour is (0.5,
	// 1, 0).
	const float falling = p_v * (1.0f - p_s * f);
	const float rising = p_v * (1.0f - p_s * (1.0f - f));
	switch (sixth) {
		case 0: *this = Color(p_v, rising, low, p_alpha); return;
		case 1: *this = Color(falling, p_v, low, p_alpha); return;
		case 2: *this = Color(low, p_v, rising, p_alpha); return;
		case 3: *this = Color(low, falling, p_v, p_alpha); return;
		case 4: *this = Color(rising, low, p_v, p_alpha); return;
		default: *this = Color(p_v, low, falling, p_alpha);
	}
}
Color Color::from_hsv(float p_h, float p_s, float p_v, float p_alpha) {
	Color color;
	color.set_hsv(p_h, p_s, p_v, p_alpha);
	return color;
}

// Mixing.

Color Color::clamp(const Color &p_min, const Color &p_max) const {
	return Color(CLAMP(r, p_min.r, p_max.r), CLAMP(g, p_min.g, p_max.g), CLAMP(b, p_min.b, p_max.b),
			CLAMP(a, p_min.a, p_max.a));
}

Color Color::blend(const Color &p_over) const {
	const float left = 1.0f - p_over.a;
	const float alpha = a * left + p_over.a;
	if (alpha == 0) {
		return Color(0, 0, 0, 0);
	}
	// Channels are stored without their alpha, so they are weighted by it here and divided by the
	// resulting alpha, which the test above keeps from being 0. Half-transparent white over opaque
	// black gives 0.5 with alpha 1.
	const auto mixed = [&](float p_under, float p_upper) { return (p_under * a * left + p_upper * p_over.a) / alpha; };
	return Color(mixed(r, p_over.r), mixed(g, p_over.g), mixed(b, p_over.b), alpha);
}

// The sRGB curve is a straight line near black and a power above it; `to_srgb` undoes it. Alpha is
// no light and passes unchanged through both conversions.
static float to_linear(float p_channel) {
	return p_channel < 0.04045f ? p_channel * (1.0f / 12.92f) : std::pow((p_channel + 0.055f) * (1.0f / 1.055f), 2.4f);
}
static float to_srgb(float p_channel) {
	return p_channel < 0.0031308f ? 12.92f * p_channel : 1.055f * std::pow(p_channel, 1.0f / 2.4f) - 0.055f;
}
Color Color::srgb_to_linear() const { return Color(to_linear(r), to_linear(g), to_linear(b), a); }
Color Color::linear_to_srgb() const { return Color(to_srgb(r), to_srgb(g), to_srgb(b), a); }

// HTML codes.

String Color::to_html(bool p_alpha) const {
	// Without the padding, zeros at the front would be lost and the digits would slip into the
	// wrong channels. Alpha comes last, so cutting after six digits removes just that.
	const String code = String::num_uint64(to_rgba32(), 16).lpad(8, "0");
	return p_alpha ? code : code.left(6);
}

static int digit(char32_t p_letter) {
	if (p_letter >= '0' && p_letter <= '9') {
		return (int)(p_letter - '0');
	}
	// Setting this bit turns a capital letter into its small one.
	const char32_t small = p_letter | 0x20;
	return small >= 'a' && small <= 'f' ? (int)(small - 'a') + 10 : -1;
}

/// Reads rgb, rgba, rrggbb or rrggbbaa, with or without a "#" before it.
static bool read_html(const String &p_code, Color &r_color) {
	const int64_t start = p_code.begins_with("#") ? 1 : 0;
	const int64_t length = p_code.length() - start;
	if (length != 3 && length != 4 && length != 6 && length != 8) {
		return false;
	}
	// Short codes double their digits: with one digit per channel `first` and `last` are the same
	// letter, so "f80" reads as "ff8800".
	const int64_t digits = length < 5 ? 1 : 2;
	// Codes without alpha mean opaque; a fourth channel overwrites this.
	r_color.a = 1;
	for (int64_t i = 0; i * digits < length; i++) {
		const int first = digit(p_code[start + i * digits]);
		const int last = digit(p_code[start + i * digits + digits - 1]);
		if (first < 0 || last < 0) {
			return false;
		}
		r_color[(int)i] = (float)(first * 16 + last) / 255.0f;
	}
	return true;
}

bool Color::html_is_valid(const String &p_color) {
	Color color;
	return read_html(p_color, color);
}
Color Color::html(const String &p_rgba) {
	if (p_rgba.is_empty()) {
		return Color();
	}
	Color color;
	ERR_FAIL_COND_V_MSG(!read_html(p_rgba, color), Color(), "Invalid color code: " + p_rgba + ".");
	return color;
}

// Names.

/// Spaces and punctuation in a name don't matter, nor do capitals: "light-blue" is LIGHT_BLUE.
static String plain_name(const String &p_name) { return p_name.remove_chars(" -_'.").to_upper(); }

// Both sides are stripped to the plain form before comparing, and -1 means that no name fits.
int Color::find_named_color(const String &p_name) {
	const String name = plain_name(p_name);
	for (int i = 0; i < get_named_color_count(); i++) {
		if (name == plain_name(NAMED_COLORS[i].name)) {
			return i;
		}
	}
	return -1;
}
Color Color::named(const String &p_name) {
	const int index = find_named_color(p_name);
	ERR_FAIL_COND_V_MSG(index < 0, Color(), "Invalid color name: " + p_name + ".");
	return get_named_color(index);
}
// Unlike the form without a default, an unknown name is no error here.
Color Color::named(const String &p_name, const Color &p_default) {
	const int index = find_named_color(p_name);
	return index < 0 ? p_default : get_named_color(index);
}
int Color::get_named_color_count() { return (int)std::size(NAMED_COLORS); }
String Color::get_named_color_name(int p_idx) {
	ERR_FAIL_INDEX_V(p_idx, get_named_color_count(), "");
	return NAMED_COLORS[p_idx].name;
}
Color Color::get_named_color(int p_idx) {
	ERR_FAIL_INDEX_V(p_idx, get_named_color_count(), Color());
	return hex(NAMED_COLORS[p_idx].rgba);
}
Color Color::from_string(const String &p_string, const Color &p_default) {
	return html_is_valid(p_string) ? html(p_string) : named(p_string, p_default);
}

// Written.

Color::operator String() const {
	const auto channel = [](float p_channel) {
		const String text = String::num(p_channel, 4);
		// Whole numbers get ".0" so that they still read as floats; infinity and NaN stay as they
		// are.
		return text.contains(".") || !Math::is_finite(p_channel) ? text : text + String(".0");
	};
	return "(" + channel(r) + ", " + channel(g) + ", " + channel(b) + ", " + channel(a) + ")";
}
