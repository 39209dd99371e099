// Easing curves over a share of time from 0 to 1. Most transitions are one curve; its other three eases are that curve
// mirrored and joined. Back, elastic and exponential have their own middle, as the engine's have.
#include "core/easing.hpp"

#include <godot_cpp/variant/utility_functions.hpp>

#include <cmath>

namespace engine {

using namespace godot;

namespace {

// Maps a share of time to progress along a curve, and works out Variants that lie between, after
// or apart from others. For the curves, eased splits the time by ease type and passes each part to
// a helper that expects its own range of t. The value functions choose their arithmetic by the
// type of their first argument. The two groups don't call each other, and nothing is kept between
// calls.
constexpr double PI = 3.14159265358979323846;
constexpr double BACK_SWING = 1.70158;

// Four pieces of one parabola, each touching 1 where the next begins. STEEPNESS is FALLS squared,
// so the first piece reaches 1 at t = 1 / 2.75. The second dips to 0.75 at 1.5 / 2.75 and is back
// at 0.75 + 0.25 = 1 at 2 / 2.75. Changing one constant alone breaks these joins.
double bounce_out(double t) {
	constexpr double STEEPNESS = 7.5625;
	constexpr double FALLS = 2.75;
	if (t < 1.0 / FALLS) {
		return STEEPNESS * t * t;
	}
	if (t < 2.0 / FALLS) {
		t -= 1.5 / FALLS;
		return STEEPNESS * t * t + 0.75;
	}
	if (t < 2.5 / FALLS) {
		t -= 2.25 / FALLS;
		return STEEPNESS * t * t + 0.9375;
	}
	t -= 2.625 / FALLS;
	return STEEPNESS * t * t + 0.984375;
}

// Both ends are exact: at 0 the sine and t are 0, and at 1 rest is 0, which removes the swing and
// the extra factor.
double spring_out(double t) {
	const double rest = 1.0 - t;
	const double swing = std::sin(t * PI * (0.2 + 2.5 * t * t * t)) * std::pow(rest, 2.2) + t;
	return swing * (1.0 + 1.2 * rest);
}

// The swing grows with t and arrives at 1 when t is 1, where the sine is that of minus a quarter
// turn. At 0 it is only near 0, so callers handle that end themselves.
double elastic(double t, double p_period) {
	return -std::exp2(10.0 * (t - 1.0)) * std::sin((t - 1.0 - p_period / 4.0) * 2.0 * PI / p_period);
}

double ease_in(Tween::TransitionType p_transition, double t) {
	switch (p_transition) {
		case Tween::TRANS_LINEAR: return t;
		case Tween::TRANS_SINE: return 1.0 - std::cos(t * PI / 2.0);
		case Tween::TRANS_QUINT: return t * t * t * t * t;
		case Tween::TRANS_QUART: return t * t * t * t;
		case Tween::TRANS_QUAD: return t * t;
		// Without the test the start would be 2^-10 - 0.001, slightly below 0.
		case Tween::TRANS_EXPO: return t == 0.0 ? 0.0 : std::exp2(10.0 * (t - 1.0)) - 0.001;
		case Tween::TRANS_ELASTIC: return t == 0.0 || t == 1.0 ? t : elastic(t, 0.3);
		case Tween::TRANS_CUBIC: return t * t * t;
		case Tween::TRANS_CIRC: return 1.0 - std::sqrt(1.0 - t * t);
		case Tween::TRANS_BOUNCE: return 1.0 - bounce_out(1.0 - t);
		case Tween::TRANS_BACK: return t * t * ((BACK_SWING + 1.0) * t - BACK_SWING);
		case Tween::TRANS_SPRING: return 1.0 - spring_out(1.0 - t);
	}
	return t;
}

double ease_out(Tween::TransitionType p_transition, double t) {
	if (p_transition == Tween::TRANS_EXPO) {
		// The factor 1.001 lifts the end to about 1.00002, so the last point is given exactly.
		return t == 1.0 ? 1.0 : 1.001 * (1.0 - std::exp2(-10.0 * t));
	}
	return 1.0 - ease_in(p_transition, 1.0 - t);
}

/// `t` runs from 0 to 2 here: the first half speeds up, the second slows down.
double ease_in_out(Tween::TransitionType p_transition, double t) {
	switch (p_transition) {
		case Tween::TRANS_EXPO:
			if (t == 0.0 || t == 2.0) {
				return t / 2.0;
			}
			return t < 1.0 ? 0.5 * std::exp2(10.0 * (t - 1.0)) - 0.0005
						   : 0.5 * 1.0005 * (2.0 - std::exp2(-10.0 * (t - 1.0)));
		case Tween::TRANS_ELASTIC:
			if (t == 0.0 || t == 2.0) {
				return t / 2.0;
			}
			// Both halves meet at 0.5 when t is 1, because elastic is 1 there for any period.
			return t < 1.0 ? elastic(t, 0.45) / 2.0 : 1.0 - elastic(2.0 - t, 0.45) / 2.0;
		case Tween::TRANS_BACK: {
			constexpr double SWING = BACK_SWING * 1.525;
			const double rest = t - 2.0;
			return t < 1.0 ? t * t * ((SWING + 1.0) * t - SWING) / 2.0
						   : (rest * rest * ((SWING + 1.0) * rest + SWING) + 2.0) / 2.0;
		}
		// The second half is the first turned about the middle. For a cubic, t = 0.5 gives 0.125 /
		// 2 = 0.0625 and t = 1.5 gives 1 - 0.0625 = 0.9375.
		default: return t < 1.0 ? ease_in(p_transition, t) / 2.0 : 1.0 - ease_in(p_transition, 2.0 - t) / 2.0;
	}
}

Variant combined(Variant::Operator p_operator, const Variant &p_a, const Variant &p_b) {
	Variant result;
	bool valid = false;
	Variant::evaluate(p_operator, p_a, p_b, result, valid);
	// Types that lack the operator give back the left value unchanged instead of an empty Variant.
	return valid ? result : p_a;
}

bool is_turned(Variant::Type p_type) {
	return p_type == Variant::QUATERNION || p_type == Variant::BASIS || p_type == Variant::TRANSFORM2D ||
			p_type == Variant::TRANSFORM3D;
}

} // namespace

double eased(Tween::TransitionType p_transition, Tween::EaseType p_ease, double p_share) {
	switch (p_ease) {
		case Tween::EASE_IN: return ease_in(p_transition, p_share);
		case Tween::EASE_OUT: return ease_out(p_transition, p_share);
		case Tween::EASE_IN_OUT:
			return p_transition == Tween::TRANS_LINEAR ? p_share : ease_in_out(p_transition, p_share * 2.0);
		case Tween::EASE_OUT_IN:
			// Each half of the time covers half of the way. With a quadratic curve, a share of
			// 0.25 gives 0.75 / 2 = 0.375 and 0.75 gives 0.5 + 0.25 / 2 = 0.625.
			return p_share < 0.5 ? ease_out(p_transition, p_share * 2.0) / 2.0
								 : 0.5 + ease_in(p_transition, p_share * 2.0 - 1.0) / 2.0;
	}
	return p_share;
}

Variant value_between(const Variant &p_from, const Variant &p_to, double p_share) {
	switch (p_from.get_type()) {
		case Variant::FLOAT: {
			const double from = p_from;
			return from + ((double)p_to - from) * p_share;
		}
		case Variant::INT: {
			const int64_t from = p_from;
			// The cast drops the fraction: from 0 to 10 at 0.37 gives 3, not 4.
			return (int64_t)((double)from + (double)((int64_t)p_to - from) * p_share);
		}
		case Variant::VECTOR2I:
			return Vector2i(Vector2(p_from.operator Vector2i()).lerp(Vector2(p_to.operator Vector2i()), p_share));
		case Variant::VECTOR3I:
			return Vector3i(Vector3(p_from.operator Vector3i()).lerp(Vector3(p_to.operator Vector3i()), p_share));
		case Variant::RECT2: {
			const Rect2 from = p_from, to = p_to;
			return Rect2(from.position.lerp(to.position, p_share), from.size.lerp(to.size, p_share));
		}
		case Variant::VECTOR2:
		case Variant::VECTOR3:
		case Variant::VECTOR4:
		case Variant::COLOR:
		case Variant::QUATERNION:
		case Variant::BASIS:
		case Variant::TRANSFORM2D:
		case Variant::TRANSFORM3D: return UtilityFunctions::lerp(p_from, p_to, p_share);
		// Types that can't be blended switch over in one step, and a share of exactly 0.5 already
		// gives the end value.
		default: return p_share < 0.5 ? p_from : p_to;
	}
}

Variant value_sum(const Variant &p_value, const Variant &p_difference) {
	if (p_value.get_type() == Variant::BOOL) {
		// For bools a difference means "flip or not", so adding it to the starting value gives the
		// other value again.
		return (bool)p_value != (bool)p_difference;
	}
	return combined(is_turned(p_value.get_type()) ? Variant::OP_MULTIPLY : Variant::OP_ADD, p_value, p_difference);
}

Variant value_difference(const Variant &p_value, const Variant &p_from) {
	switch (p_value.get_type()) {
		case Variant::BOOL: return (bool)p_value != (bool)p_from;
		// The inverse of the start stands on the left because value_sum multiplies the difference
		// on the right: from * (inverse of from * value) is value. Swapping the order in one place
		// only breaks that round trip.
		case Variant::QUATERNION: return p_from.operator Quaternion().inverse() * p_value.operator Quaternion();
		case Variant::BASIS: return p_from.operator Basis().inverse() * p_value.operator Basis();
		case Variant::TRANSFORM2D:
			return p_from.operator Transform2D().affine_inverse() * p_value.operator Transform2D();
		case Variant::TRANSFORM3D:
			return p_from.operator Transform3D().affine_inverse() * p_value.operator Transform3D();
		default: return combined(Variant::OP_SUBTRACT, p_value, p_from);
	}
}

} // namespace engine
