// The longer functions on plain numbers: curves through several points, easing, decimals.
#include <godot_cpp/core/math.hpp>

#include <godot_cpp/core/error_macros.hpp>

#include <iterator>

namespace godot::Math {

/// The value that is `p_to`'s angle, written so that it lies within half a turn of `p_from`.
template <typename T>
static T near_angle(T p_from, T p_to) {
	// Adding the shortest signed turn keeps the result next to p_from even across the seam of the
	// circle: from 6.2 to 0.1 the difference is about 0.183, so the answer is about 6.383. A plain
	// curve between the two then takes the short way instead of running back through the whole
	// turn.
	return p_from + angle_difference(p_from, p_to);
}

// A Catmull-Rom curve: it passes p_from at weight 0 and p_to at weight 1, with the slope at p_from
// being half of p_to - p_pre. Neighbouring pieces share that slope, so they join without a kink.
// For 0, 1, 2, 3 in curve order and weight 0.5, the square and cube terms cancel and 1.5 is left.
template <typename T>
static T cubic(T p_from, T p_to, T p_pre, T p_post, T p_weight) {
	return (T)0.5 *
			((p_from * (T)2.0) + (-p_pre + p_to) * p_weight +
					((T)2.0 * p_pre - (T)5.0 * p_from + (T)4.0 * p_to - p_post) * (p_weight * p_weight) +
					(-p_pre + (T)3.0 * p_from - (T)3.0 * p_to + p_post) * (p_weight * p_weight * p_weight));
}

/// The Barry-Goldman way through four points, whose moments are counted from the first of the two in the middle.
template <typename T>
static T cubic_in_time(T p_from, T p_to, T p_pre, T p_post, T p_weight, T p_to_t, T p_pre_t, T p_post_t) {
	// The weight becomes a time since p_from. On that clock p_pre_t normally lies below 0 and
	// p_post_t beyond p_to_t.
	const T t = lerp((T)0, p_to_t, p_weight);
	// With p_pre_t at -1 and t at 0.5 the weight is 1.5, so this line runs on past p_from; that is
	// intended. The zero tests here and below keep coinciding moments from dividing by zero.
	const T a1 = lerp(p_pre, p_from, p_pre_t == 0 ? (T)0 : (t - p_pre_t) / -p_pre_t);
	const T a2 = lerp(p_from, p_to, p_to_t == 0 ? (T)0.5 : t / p_to_t);
	const T a3 = lerp(p_to, p_post, p_post_t - p_to_t == 0 ? (T)1 : (t - p_to_t) / (p_post_t - p_to_t));
	// The second round blends over wider spans, p_pre_t to p_to_t and 0 to p_post_t. At t = 0 both
	// a1 and a2 are p_from, and at p_to_t both a2 and a3 are p_to, which is why the curve meets
	// its two middle points exactly.
	const T b1 = lerp(a1, a2, p_to_t - p_pre_t == 0 ? (T)0 : (t - p_pre_t) / (p_to_t - p_pre_t));
	const T b2 = lerp(a2, a3, p_post_t == 0 ? (T)1 : t / p_post_t);
	return lerp(b1, b2, p_to_t == 0 ? (T)0.5 : t / p_to_t);
}

template <typename T>
static T bezier(T p_start, T p_control_1, T p_control_2, T p_end, T p_t) {
	const T rest = 1 - p_t;
	// The four weights sum to 1. At p_t = 0.5 they are 0.125, 0.375, 0.375 and 0.125, so the
	// control points pull on the curve without it having to pass through them.
	return p_start * rest * rest * rest + p_control_1 * rest * rest * p_t * 3 + p_control_2 * rest * p_t * p_t * 3 +
			p_end * p_t * p_t * p_t;
}

template <typename T>
static T bezier_slope(T p_start, T p_control_1, T p_control_2, T p_end, T p_t) {
	const T rest = 1 - p_t;
	// At p_t = 0 only 3 * (p_control_1 - p_start) is left, and at 1 only 3 * (p_end -
	// p_control_2). The control points therefore set the direction in which the curve leaves and
	// arrives.
	return (p_control_1 - p_start) * 3 * rest * rest + (p_control_2 - p_control_1) * 6 * rest * p_t +
			(p_end - p_control_2) * 3 * p_t * p_t;
}

// Plain overloads for each number type stand in front of the templates. The angle versions must
// settle p_from first, then p_to near it, then p_pre near p_from and p_post near p_to, so that
// each neighbouring pair is at most half a turn apart. The result is not wrapped back into one
// turn.
#define MATH_BOTH_PRECISIONS(m_number)                                                                                 \
	m_number cubic_interpolate(m_number p_from, m_number p_to, m_number p_pre, m_number p_post, m_number p_weight) {   \
		return cubic(p_from, p_to, p_pre, p_post, p_weight);                                                           \
	}                                                                                                                  \
	m_number cubic_interpolate_angle(                                                                                  \
			m_number p_from, m_number p_to, m_number p_pre, m_number p_post, m_number p_weight) {                      \
		const m_number from = fmod(p_from, (m_number)TAU);                                                             \
		const m_number to = near_angle(from, p_to);                                                                    \
		return cubic(from, to, near_angle(from, p_pre), near_angle(to, p_post), p_weight);                             \
	}                                                                                                                  \
	m_number cubic_interpolate_in_time(m_number p_from, m_number p_to, m_number p_pre, m_number p_post,                \
			m_number p_weight, m_number p_to_t, m_number p_pre_t, m_number p_post_t) {                                 \
		return cubic_in_time(p_from, p_to, p_pre, p_post, p_weight, p_to_t, p_pre_t, p_post_t);                        \
	}                                                                                                                  \
	m_number cubic_interpolate_angle_in_time(m_number p_from, m_number p_to, m_number p_pre, m_number p_post,          \
			m_number p_weight, m_number p_to_t, m_number p_pre_t, m_number p_post_t) {                                 \
		const m_number from = fmod(p_from, (m_number)TAU);                                                             \
		const m_number to = near_angle(from, p_to);                                                                    \
		return cubic_in_time(                                                                                          \
				from, to, near_angle(from, p_pre), near_angle(to, p_post), p_weight, p_to_t, p_pre_t, p_post_t);       \
	}                                                                                                                  \
	m_number bezier_interpolate(                                                                                       \
			m_number p_start, m_number p_control_1, m_number p_control_2, m_number p_end, m_number p_t) {              \
		return bezier(p_start, p_control_1, p_control_2, p_end, p_t);                                                  \
	}                                                                                                                  \
	m_number bezier_derivative(                                                                                        \
			m_number p_start, m_number p_control_1, m_number p_control_2, m_number p_end, m_number p_t) {              \
		return bezier_slope(p_start, p_control_1, p_control_2, p_end, p_t);                                            \
	}
MATH_BOTH_PRECISIONS(double)
MATH_BOTH_PRECISIONS(float)
#undef MATH_BOTH_PRECISIONS

/// Above 0 the curve eases in (above 1) or out (below 1); below 0 it does both, one half each; 0 stands still.
double ease(double p_x, double p_c) {
	const double x = clamp(p_x, 0.0, 1.0);
	if (p_c > 0) {
		// At x = 0.5, a curve of 2 gives 0.25 and a curve of 0.5 gives 1 - 0.5 * 0.5 = 0.75: the
		// second is the first turned upside down.
		return p_c < 1.0 ? 1.0 - pow(1.0 - x, 1.0 / p_c) : pow(x, p_c);
	}
	if (p_c < 0) {
		// With -2, x = 0.25 gives 0.125 and x = 0.75 gives 0.875. Both halves reach 0.5 in the
		// middle.
		return x < 0.5 ? pow(x * 2.0, -p_c) * 0.5 : (1.0 - pow(1.0 - (x - 0.5) * 2.0, -p_c)) * 0.5 + 0.5;
	}
	return 0;
}

/// Where a step's first digit behind the point stands: 2 for 0.01. 0 for whole steps and for very fine ones.
int step_decimals(double p_step) {
	// Each bound sits a little below a power of ten, so that a step such as 0.01 still counts when
	// its stored fraction comes out slightly small. The index is the answer.
	static constexpr double STEPS[] = {0.9999, 0.09999, 0.009999, 0.0009999, 0.00009999, 0.000009999, 0.0000009999,
			0.00000009999, 0.000000009999, 0.0000000009999};
	// Only the fraction matters: 1.05 leaves about 0.05, which first passes the bound at index 2.
	// A step of 0.25 gives 1, as later digits are not looked at.
	const double rest = abs(p_step) - (double)(int64_t)abs(p_step);
	for (int decimals = 0; decimals < (int)std::size(STEPS); decimals++) {
		if (rest >= STEPS[decimals]) {
			return decimals;
		}
	}
	return 0;
}

// Zero and negative steps also take the first branch and give 16, while step_decimals gives 0 for
// a step of zero.
int range_step_decimals(double p_step) { return p_step < 0.0000000000001 ? 16 : step_decimals(p_step); }

/// The smallest of the engine's table sizes above a number.
uint32_t larger_prime(uint32_t p_value) {
	// The list must stay in rising order, since the search takes the first entry that is large
	// enough.
	static constexpr uint32_t PRIMES[] = {5, 13, 23, 47, 97, 193, 389, 769, 1543, 3079, 6151, 12289, 24593, 49157,
			98317, 196613, 393241, 786433, 1572869, 3145739, 6291469, 12582917, 25165843, 50331653, 100663319,
			201326611, 402653189, 805306457, 1610612741};
	for (const uint32_t prime : PRIMES) {
		// Strictly larger: 4 gives 5, but 5 gives 13.
		if (prime > p_value) {
			return prime;
		}
	}
	// From 1610612741 upwards no entry is left; the error is reported and the caller gets 0.
	ERR_FAIL_V(0);
}

} // namespace godot::Math
