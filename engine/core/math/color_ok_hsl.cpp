// Colours as hue, saturation and lightness that look evenly spaced: the OKHSL space.
//
// A colour is first taken into Oklab, a space of lightness and two colour axes that follows the eye. There a hue is a
// direction, and what a screen can show along it ends at some distance. Saturation is the distance in parts of that
// one, bent so that 0.8 is about equally colourful for every hue.
#include <godot_cpp/variant/color.hpp>
#include <godot_cpp/variant/vector3.hpp>

#include <algorithm>
#include <limits>

using namespace godot;

namespace {

struct Lab {
	float l, a, b;
};
struct OkHsl {
	float h, s, l;
};

// Each channel of the screen is a weighted sum of three cone responses, and each response the cube of a sum of Lab.
constexpr Vector3 CONES_TO_RGB[3] = {{4.0767416621f, -3.3077115913f, 0.2309699292f},
		{-1.2684380046f, 2.6097574011f, -0.3413193965f}, {-0.0041960863f, -0.7034186147f, 1.7076147010f}};

/// How fast each cone's response grows along a hue.
Vector3 cone_slopes(float p_a, float p_b) {
	return Vector3(0.3963377774f * p_a + 0.2158037573f * p_b, -0.1055613458f * p_a - 0.0638541728f * p_b,
			-0.0894841775f * p_a - 1.2914855480f * p_b);
}

Lab to_lab(const Color &p_linear) {
	const auto cone = [&](float p_r, float p_g, float p_b) {
		return std::cbrt(p_r * p_linear.r + p_g * p_linear.g + p_b * p_linear.b);
	};
	const float l = cone(0.4122214708f, 0.5363325363f, 0.0514459929f);
	const float m = cone(0.2119034982f, 0.6806995451f, 0.1073969566f);
	const float s = cone(0.0883024619f, 0.2817188376f, 0.6299787005f);
	return {0.2104542553f * l + 0.7936177850f * m - 0.0040720468f * s,
			1.9779984951f * l - 2.4285922050f * m + 0.4505937099f * s,
			0.0259040371f * l + 0.7827717662f * m - 0.8086757660f * s};
}

Color from_lab(const Lab &p_lab) {
	const Vector3 cone = Vector3(p_lab.l, p_lab.l, p_lab.l) + cone_slopes(p_lab.a, p_lab.b);
	const Vector3 response = cone * cone * cone;
	return Color(CONES_TO_RGB[0].dot(response), CONES_TO_RGB[1].dot(response), CONES_TO_RGB[2].dot(response));
}

/// A function's value with its first and second derivative.
struct Slopes {
	float value, first, second;
};

/// One channel at a lightness and a distance along a hue, as a function of the distance.
Slopes channel_at(int p_channel, const Vector3 &p_slopes, float p_lightness, float p_distance) {
	const Vector3 cone = Vector3(p_lightness, p_lightness, p_lightness) + p_slopes * p_distance;
	const Vector3 &weights = CONES_TO_RGB[p_channel];
	return {weights.dot(cone * cone * cone), weights.dot(p_slopes * cone * cone) * 3,
			weights.dot(p_slopes * p_slopes * cone) * 6};
}

/// The largest distance from grey per lightness that a screen can show: where the first channel reaches 0.
float largest_saturation(float p_a, float p_b) {
	// A close guess for the channel that gets there first, then one step of Halley's method.
	static constexpr float GUESSES[3][5] = {{1.19086277f, 1.76576728f, 0.59662641f, 0.75515197f, 0.56771245f},
			{0.73956515f, -0.45954404f, 0.08285427f, 0.12541070f, 0.14503204f},
			{1.35733652f, -0.00915799f, -1.15130210f, -0.50559606f, 0.00692167f}};
	const int channel = -1.88170328f * p_a - 0.80936493f * p_b > 1 ? 0
			: 1.81444104f * p_a - 1.19445276f * p_b > 1			   ? 1
																   : 2;
	const float *k = GUESSES[channel];
	const float guess = k[0] + k[1] * p_a + k[2] * p_b + k[3] * p_a * p_a + k[4] * p_a * p_b;
	const Slopes at = channel_at(channel, cone_slopes(p_a, p_b), 1, guess);
	return guess - at.value * at.first / (at.first * at.first - 0.5f * at.value * at.second);
}

/// Where a hue is most colourful.
struct Cusp {
	float lightness, distance;
};
Cusp cusp_of(float p_a, float p_b) {
	const float saturation = largest_saturation(p_a, p_b);
	const Color brightest = from_lab({1, saturation * p_a, saturation * p_b});
	const float lightness = std::cbrt(1.0f / std::max({brightest.r, brightest.g, brightest.b}));
	return {lightness, lightness * saturation};
}

/// How far from grey a screen can go at a lightness: along a straight line to the cusp, mended above it.
float largest_distance(float p_a, float p_b, float p_lightness, const Cusp &p_cusp) {
	if (p_lightness <= p_cusp.lightness) {
		return p_cusp.distance * p_lightness / p_cusp.lightness;
	}
	const float guess = p_cusp.distance * (p_lightness - 1) / (p_cusp.lightness - 1);
	const Vector3 slopes = cone_slopes(p_a, p_b);
	float step = std::numeric_limits<float>::max();
	for (int channel = 0; channel < 3; channel++) {
		const Slopes at = channel_at(channel, slopes, p_lightness, guess);
		const float over = at.value - 1;
		const float u = at.first / (at.first * at.first - 0.5f * over * at.second);
		if (u >= 0) {
			step = std::min(step, -over * u);
		}
	}
	return guess + step;
}

/// The distances from grey that saturation 0 starts along, 0.8 stands for and 1 stands for.
struct Distances {
	float start, middle, end;
};
constexpr float MIDDLE = 0.8f;

Distances distances(float p_lightness, float a, float b) {
	const Cusp cusp = cusp_of(a, b);
	const float end = largest_distance(a, b, p_lightness, cusp);
	const float dark = p_lightness;
	const float light = 1 - p_lightness;
	const float part =
			end / std::min(dark * cusp.distance / cusp.lightness, light * cusp.distance / (1 - cusp.lightness));

	// A smooth stand-in for the cusp's two slopes.
	const float dark_slope = 0.11516993f +
			1.0f /
					(7.44778970f + 4.15901240f * b +
							a *
									(-2.19557347f + 1.75198401f * b +
											a *
													(-2.13704948f - 10.02301043f * b +
															a * (-4.24894561f + 5.38770819f * b + 4.69891013f * a))));
	const float light_slope = 0.11239642f +
			1.0f /
					(1.61320320f - 0.68124379f * b +
							a *
									(0.40370612f + 0.90148123f * b +
											a *
													(-0.27087943f + 0.61223990f * b +
															a * (0.00299215f - 0.45399568f * b - 0.14661872f * a))));
	const auto soft_least = [](float p_x, float p_y, float p_power) {
		return std::pow(1.0f / (std::pow(p_x, -p_power) + std::pow(p_y, -p_power)), 1.0f / p_power);
	};
	return {soft_least(dark * 0.4f, light * 0.8f, 2),
			0.9f * part * soft_least(dark * dark_slope, light * light_slope, 4), end};
}

// The lightness that the eye sees, with a darker foot than Oklab's.
constexpr float K1 = 0.206f;
constexpr float K2 = 0.03f;
constexpr float K3 = (1 + K1) / (1 + K2);
float seen_lightness(float p_l) {
	const float x = K3 * p_l - K1;
	return 0.5f * (x + std::sqrt(x * x + 4 * K2 * K3 * p_l));
}
float lab_lightness(float p_l) { return (p_l * p_l + K1 * p_l) / (K3 * (p_l + K2)); }

OkHsl to_ok_hsl(const Color &p_color) {
	const Lab lab = to_lab(p_color.srgb_to_linear());
	const float lightness = seen_lightness(lab.l);
	const float distance = std::sqrt(lab.a * lab.a + lab.b * lab.b);
	if (distance < 1e-6f || lab.l >= 1) {
		return {0, 0, lightness}; // Grey has no hue.
	}
	const Distances c = distances(lab.l, lab.a / distance, lab.b / distance);
	const float hue = 0.5f + 0.5f * std::atan2(-lab.b, -lab.a) / (float)Math::PI;
	if (distance < c.middle) {
		const float k1 = MIDDLE * c.start;
		return {hue, MIDDLE * distance / (k1 + (1 - k1 / c.middle) * distance), lightness};
	}
	const float k1 = (1 - MIDDLE) * c.middle * c.middle / (MIDDLE * MIDDLE * c.start);
	const float past = distance - c.middle;
	return {hue, MIDDLE + (1 - MIDDLE) * past / (k1 + (1 - k1 / (c.end - c.middle)) * past), lightness};
}

} // namespace

float Color::get_ok_hsl_h() const { return CLAMP(to_ok_hsl(*this).h, 0.0f, 1.0f); }
float Color::get_ok_hsl_s() const { return CLAMP(to_ok_hsl(*this).s, 0.0f, 1.0f); }
float Color::get_ok_hsl_l() const { return CLAMP(to_ok_hsl(*this).l, 0.0f, 1.0f); }

void Color::set_ok_hsl(float p_h, float p_s, float p_l, float p_alpha) {
	if (p_l <= 0 || p_l >= 1) {
		*this = p_l <= 0 ? Color(0, 0, 0, p_alpha) : Color(1, 1, 1, p_alpha);
		return;
	}
	const float a = std::cos((float)Math::TAU * p_h);
	const float b = std::sin((float)Math::TAU * p_h);
	const float lightness = lab_lightness(p_l);
	const Distances c = distances(lightness, a, b);
	float distance = 0;
	if (p_s < MIDDLE) {
		const float t = p_s / MIDDLE;
		const float k1 = MIDDLE * c.start;
		distance = t * k1 / (1 - (1 - k1 / c.middle) * t);
	} else {
		const float t = (p_s - MIDDLE) / (1 - MIDDLE);
		const float k1 = (1 - MIDDLE) * c.middle * c.middle / (MIDDLE * MIDDLE * c.start);
		distance = c.middle + t * k1 / (1 - (1 - k1 / (c.end - c.middle)) * t);
	}
	*this = Color(from_lab({lightness, distance * a, distance * b}).linear_to_srgb().clamp(), p_alpha);
}
Color Color::from_ok_hsl(float p_h, float p_s, float p_l, float p_alpha) {
	Color color;
	color.set_ok_hsl(p_h, p_s, p_l, p_alpha);
	return color;
}
