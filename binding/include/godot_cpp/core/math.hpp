// The engine's functions on plain numbers.
//
// They exist for double and for float, since vectors calculate in single precision and scripts in double: one formula
// each, in which what the caller's number is decides.
#pragma once

#include <godot_cpp/core/defs.hpp>

#include <cmath>
#include <limits>

// Provides floating-point helpers as overload pairs, expanded from one macro body for double and
// for float, and a remainder for integers. The arguments choose the precision, so a call that
// mixes float and double, or passes plain integers, is ambiguous and doesn't compile. The formulas
// build on each other: lerp_angle needs angle_difference, while smoothstep and wrapf need the
// approximate comparisons, which share this tolerance. The std functions brought into the
// namespace have overloads for both precisions, which keeps the float versions in float.
#define CMP_EPSILON 0.00001

namespace godot {
namespace Math {

// The degree and radian factors are divided in double and only then cast, so the float versions
// round the finished factor once.
inline constexpr double PI = 3.1415926535897932384626433833;
// One full turn. angle_difference uses it to find the shorter way round: from 0 to 4.712 (three
// quarters of a turn), doubling gives 9.425, the remainder is 3.142, and subtracting 4.712 leaves
// -1.571, a quarter turn back. Exactly half a turn forward comes out as minus half a turn.
inline constexpr double TAU = 6.2831853071795864769252867666;
// Two equal infinities pass is_equal_approx only through its first test with ==, because their
// difference is NaN and fails the comparison with the tolerance.
inline constexpr double INF = std::numeric_limits<double>::infinity();

using std::abs;
using std::atan2;
using std::ceil;
using std::cos;
using std::floor;
using std::round;
using std::sin;
using std::sqrt;

// One overload is enough here, since a float converts to double exactly. Infinities and NaN both
// give false.
inline bool is_finite(double p_x) { return std::isfinite(p_x); }

// Everything below is one formula for both precisions. Plain arithmetic on a float stays single precision.
#define MATH_BOTH_PRECISIONS(m_number)                                                                                 \
	inline bool is_zero_approx(m_number p_value) { return abs(p_value) < (m_number)CMP_EPSILON; }                      \
	/* The tolerance grows with the first value and is never below CMP_EPSILON. */                                     \
	inline bool is_equal_approx(m_number p_left, m_number p_right) {                                                   \
		return p_left == p_right ||                                                                                    \
				abs(p_left - p_right) < MAX((m_number)CMP_EPSILON * abs(p_left), (m_number)CMP_EPSILON);               \
	}                                                                                                                  \
	/* A remainder with the sign of the divisor. Adding 0.0 turns -0.0 into 0.0. */                                    \
	inline m_number fposmod(m_number p_x, m_number p_y) {                                                              \
		const m_number value = std::fmod(p_x, p_y);                                                                    \
		const bool is_other_side = (value < 0 && p_y > 0) || (value > 0 && p_y < 0);                                   \
		return value + (is_other_side ? p_y : (m_number)0.0);                                                          \
	}                                                                                                                  \
	constexpr m_number deg_to_rad(m_number p_y) { return p_y * (m_number)(PI / 180.0); }                               \
	constexpr m_number rad_to_deg(m_number p_y) { return p_y * (m_number)(180.0 / PI); }                               \
	constexpr m_number lerp(m_number p_from, m_number p_to, m_number p_weight) {                                       \
		return p_from + (p_to - p_from) * p_weight;                                                                    \
	}                                                                                                                  \
	inline m_number angle_difference(m_number p_from, m_number p_to) {                                                 \
		const m_number difference = std::fmod(p_to - p_from, (m_number)TAU);                                           \
		return std::fmod((m_number)2.0 * difference, (m_number)TAU) - difference;                                      \
	}                                                                                                                  \
	inline m_number lerp_angle(m_number p_from, m_number p_to, m_number p_weight) {                                    \
		return p_from + angle_difference(p_from, p_to) * p_weight;                                                     \
	}                                                                                                                  \
	inline m_number move_toward(m_number p_from, m_number p_to, m_number p_delta) {                                    \
		return abs(p_to - p_from) <= p_delta ? p_to : p_from + SIGN(p_to - p_from) * p_delta;                          \
	}                                                                                                                  \
	inline m_number smoothstep(m_number p_from, m_number p_to, m_number p_s) {                                         \
		if (is_equal_approx(p_from, p_to)) {                                                                           \
			return p_from <= p_to ? (p_s <= p_from ? 0 : 1) : (p_s <= p_to ? 1 : 0);                                   \
		}                                                                                                              \
		const m_number s = CLAMP((p_s - p_from) / (p_to - p_from), (m_number)0.0, (m_number)1.0);                      \
		return s * s * ((m_number)3.0 - (m_number)2.0 * s);                                                            \
	}                                                                                                                  \
	/* The upper end counts as the lower one, and so does what is about equal to it. */                                \
	inline m_number wrapf(m_number p_value, m_number p_min, m_number p_max) {                                          \
		const m_number range = p_max - p_min;                                                                          \
		if (is_zero_approx(range)) {                                                                                   \
			return p_min;                                                                                              \
		}                                                                                                              \
		const m_number result = p_value - (range * floor((p_value - p_min) / range));                                  \
		return is_equal_approx(result, p_max) ? p_min : result;                                                        \
	}

// In smoothstep, ends that are about equal would make the division meaningless, so it becomes a
// hard step; otherwise 2.5 between 0 and 10 gives s = 0.25 and the result 0.15625. wrapf(370, 0,
// 360) subtracts one range and gives 10, and -10 gives 350; a range of about zero returns p_min
// before anything is divided. move_toward returns the target itself once it is within p_delta, so
// it doesn't overshoot, and a negative p_delta moves away from it.
MATH_BOTH_PRECISIONS(double)
MATH_BOTH_PRECISIONS(float)
#undef MATH_BOTH_PRECISIONS

constexpr int64_t posmod(int64_t p_x, int64_t p_y) {
	// C++ rounds the quotient toward zero, so this remainder has the sign of p_x. p_y must not be
	// zero.
	const int64_t value = p_x % p_y;
	// A remainder on the other side of zero from the divisor is moved over by one divisor: -1 and
	// 5 give 4, 1 and -5 give -4. A remainder of 0 stays 0.
	return ((value < 0 && p_y > 0) || (value > 0 && p_y < 0)) ? value + p_y : value;
}

} // namespace Math
} // namespace godot
