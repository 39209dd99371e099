// The engine's functions on plain numbers.
//
// Most exist for double and for float, because the value types calculate in single precision and scripts in double.
#pragma once

#include <godot_cpp/core/math_defs.hpp>

#include <cmath>
#include <type_traits>

namespace godot {
namespace Math {

#define MATH_ONE_ARGUMENT(m_name, m_function)                                                                          \
	inline double m_name(double p_x) { return m_function(p_x); }                                                       \
	inline float m_name(float p_x) { return m_function(p_x); }
#define MATH_TWO_ARGUMENTS(m_name, m_function)                                                                         \
	inline double m_name(double p_x, double p_y) { return m_function(p_x, p_y); }                                      \
	inline float m_name(float p_x, float p_y) { return m_function(p_x, p_y); }

MATH_ONE_ARGUMENT(sin, std::sin)
MATH_ONE_ARGUMENT(cos, std::cos)
MATH_ONE_ARGUMENT(tan, std::tan)
MATH_ONE_ARGUMENT(sinh, std::sinh)
MATH_ONE_ARGUMENT(cosh, std::cosh)
MATH_ONE_ARGUMENT(tanh, std::tanh)
MATH_ONE_ARGUMENT(atan, std::atan)
MATH_ONE_ARGUMENT(asinh, std::asinh)
MATH_ONE_ARGUMENT(sqrt, std::sqrt)
MATH_ONE_ARGUMENT(log, std::log)
MATH_ONE_ARGUMENT(log1p, std::log1p)
MATH_ONE_ARGUMENT(log2, std::log2)
MATH_ONE_ARGUMENT(exp, std::exp)
MATH_ONE_ARGUMENT(floor, std::floor)
MATH_ONE_ARGUMENT(ceil, std::ceil)
MATH_ONE_ARGUMENT(round, std::round)
MATH_TWO_ARGUMENTS(fmod, std::fmod)
MATH_TWO_ARGUMENTS(atan2, std::atan2)
MATH_TWO_ARGUMENTS(pow, std::pow)
#undef MATH_ONE_ARGUMENT
#undef MATH_TWO_ARGUMENTS

// The inverse functions take a value that rounding carried out of their range as the end of the range.
inline double asin(double p_x) { return p_x < -1 ? (-PI / 2) : (p_x > 1 ? (PI / 2) : std::asin(p_x)); }
inline float asin(float p_x) { return p_x < -1 ? (float)(-PI / 2) : (p_x > 1 ? (float)(PI / 2) : std::asin(p_x)); }
inline double acos(double p_x) { return p_x < -1 ? PI : (p_x > 1 ? 0 : std::acos(p_x)); }
inline float acos(float p_x) { return p_x < -1 ? (float)PI : (p_x > 1 ? 0 : std::acos(p_x)); }
inline double acosh(double p_x) { return p_x < 1 ? 0 : std::acosh(p_x); }
inline float acosh(float p_x) { return p_x < 1 ? 0 : std::acosh(p_x); }
inline double atanh(double p_x) { return p_x <= -1 ? -INF : (p_x >= 1 ? INF : std::atanh(p_x)); }
inline float atanh(float p_x) { return p_x <= -1 ? (float)-INF : (p_x >= 1 ? (float)INF : std::atanh(p_x)); }

inline double sinc(double p_x) { return p_x == 0 ? 1 : sin(p_x) / p_x; }
inline float sinc(float p_x) { return p_x == 0 ? 1 : sin(p_x) / p_x; }
inline double sincn(double p_x) { return sinc(PI * p_x); }
inline float sincn(float p_x) { return sinc((float)PI * p_x); }

inline bool is_nan(double p_x) { return std::isnan(p_x); }
inline bool is_nan(float p_x) { return std::isnan(p_x); }
inline bool is_inf(double p_x) { return std::isinf(p_x); }
inline bool is_inf(float p_x) { return std::isinf(p_x); }
inline bool is_finite(double p_x) { return std::isfinite(p_x); }
inline bool is_finite(float p_x) { return std::isfinite(p_x); }

inline double abs(double p_x) { return std::fabs(p_x); }
inline float abs(float p_x) { return std::fabs(p_x); }
constexpr int8_t abs(int8_t p_x) { return p_x > 0 ? p_x : -p_x; }
constexpr int16_t abs(int16_t p_x) { return p_x > 0 ? p_x : -p_x; }
constexpr int32_t abs(int32_t p_x) { return p_x > 0 ? p_x : -p_x; }
constexpr int64_t abs(int64_t p_x) { return p_x > 0 ? p_x : -p_x; }
inline double absd(double p_x) { return abs(p_x); }
inline float absf(float p_x) { return abs(p_x); }

template <typename T>
constexpr const T &min(const T &p_a, const T &p_b) {
	return p_a < p_b ? p_a : p_b;
}
template <typename T>
constexpr const T &max(const T &p_a, const T &p_b) {
	return p_a > p_b ? p_a : p_b;
}
template <typename T>
constexpr const T &clamp(const T &p_value, const T &p_min, const T &p_max) {
	return p_value < p_min ? p_min : (p_value > p_max ? p_max : p_value);
}
template <typename T>
constexpr T sign(const T p_value) {
	return p_value > T(0) ? T(1) : (p_value < T(0) ? T(-1) : T(0));
}

// Everything below is one formula for both precisions. Plain arithmetic on a float stays single precision.
#define MATH_BOTH_PRECISIONS(m_number)                                                                                 \
	inline bool is_zero_approx(m_number p_value) { return abs(p_value) < (m_number)CMP_EPSILON; }                      \
	/* The tolerance grows with the first value and is never below CMP_EPSILON. */                                     \
	inline bool is_equal_approx(m_number p_left, m_number p_right) {                                                   \
		if (p_left == p_right) {                                                                                       \
			return true;                                                                                               \
		}                                                                                                              \
		const m_number tolerance = (m_number)CMP_EPSILON * abs(p_left);                                                \
		return abs(p_left - p_right) < max(tolerance, (m_number)CMP_EPSILON);                                          \
	}                                                                                                                  \
	inline bool is_equal_approx(m_number p_left, m_number p_right, m_number p_tolerance) {                             \
		return p_left == p_right || abs(p_left - p_right) < p_tolerance;                                               \
	}                                                                                                                  \
	/* A remainder with the sign of the divisor. Adding 0.0 turns -0.0 into 0.0. */                                    \
	inline m_number fposmod(m_number p_x, m_number p_y) {                                                              \
		m_number value = fmod(p_x, p_y);                                                                               \
		if ((value < 0 && p_y > 0) || (value > 0 && p_y < 0)) {                                                        \
			value += p_y;                                                                                              \
		}                                                                                                              \
		return value + (m_number)0.0;                                                                                  \
	}                                                                                                                  \
	inline m_number fposmodp(m_number p_x, m_number p_y) {                                                             \
		const m_number value = fmod(p_x, p_y);                                                                         \
		return (value < 0 ? value + p_y : value) + (m_number)0.0;                                                      \
	}                                                                                                                  \
	constexpr m_number deg_to_rad(m_number p_y) { return p_y * (m_number)(PI / 180.0); }                               \
	constexpr m_number rad_to_deg(m_number p_y) { return p_y * (m_number)(180.0 / PI); }                               \
	constexpr m_number lerp(m_number p_from, m_number p_to, m_number p_weight) {                                       \
		return p_from + (p_to - p_from) * p_weight;                                                                    \
	}                                                                                                                  \
	constexpr m_number inverse_lerp(m_number p_from, m_number p_to, m_number p_value) {                                \
		return (p_value - p_from) / (p_to - p_from);                                                                   \
	}                                                                                                                  \
	constexpr m_number remap(                                                                                          \
			m_number p_value, m_number p_istart, m_number p_istop, m_number p_ostart, m_number p_ostop) {              \
		return lerp(p_ostart, p_ostop, inverse_lerp(p_istart, p_istop, p_value));                                      \
	}                                                                                                                  \
	inline m_number angle_difference(m_number p_from, m_number p_to) {                                                 \
		const m_number difference = fmod(p_to - p_from, (m_number)TAU);                                                \
		return fmod((m_number)2.0 * difference, (m_number)TAU) - difference;                                           \
	}                                                                                                                  \
	inline m_number lerp_angle(m_number p_from, m_number p_to, m_number p_weight) {                                    \
		return p_from + angle_difference(p_from, p_to) * p_weight;                                                     \
	}                                                                                                                  \
	inline m_number move_toward(m_number p_from, m_number p_to, m_number p_delta) {                                    \
		return abs(p_to - p_from) <= p_delta ? p_to : p_from + sign(p_to - p_from) * p_delta;                          \
	}                                                                                                                  \
	/* A negative step turns away from the target, at most until it lies opposite. */                                  \
	inline m_number rotate_toward(m_number p_from, m_number p_to, m_number p_delta) {                                  \
		const m_number difference = angle_difference(p_from, p_to);                                                    \
		const m_number distance = abs(difference);                                                                     \
		return p_from + clamp(p_delta, distance - (m_number)PI, distance) * (difference >= 0 ? 1 : -1);                \
	}                                                                                                                  \
	inline m_number smoothstep(m_number p_from, m_number p_to, m_number p_s) {                                         \
		if (is_equal_approx(p_from, p_to)) {                                                                           \
			return p_from <= p_to ? (p_s <= p_from ? 0 : 1) : (p_s <= p_to ? 1 : 0);                                   \
		}                                                                                                              \
		const m_number s = clamp((p_s - p_from) / (p_to - p_from), (m_number)0.0, (m_number)1.0);                      \
		return s * s * ((m_number)3.0 - (m_number)2.0 * s);                                                            \
	}                                                                                                                  \
	inline m_number linear_to_db(m_number p_linear) {                                                                  \
		return log(p_linear) * (m_number)8.6858896380650365530225783783321;                                            \
	}                                                                                                                  \
	inline m_number db_to_linear(m_number p_db) { return exp(p_db * (m_number)0.11512925464970228420089957273422); }   \
	/* The upper end counts as the lower one, and so does what is about equal to it. */                                \
	inline m_number wrapf(m_number p_value, m_number p_min, m_number p_max) {                                          \
		const m_number range = p_max - p_min;                                                                          \
		if (is_zero_approx(range)) {                                                                                   \
			return p_min;                                                                                              \
		}                                                                                                              \
		const m_number result = p_value - (range * floor((p_value - p_min) / range));                                  \
		return is_equal_approx(result, p_max) ? p_min : result;                                                        \
	}                                                                                                                  \
	inline m_number fract(m_number p_value) { return p_value - floor(p_value); }                                       \
	inline m_number pingpong(m_number p_value, m_number p_length) {                                                    \
		const m_number twice = p_length * (m_number)2.0;                                                               \
		return p_length == 0 ? 0 : abs(fract((p_value - p_length) / twice) * twice - p_length);                        \
	}                                                                                                                  \
	m_number cubic_interpolate(m_number p_from, m_number p_to, m_number p_pre, m_number p_post, m_number p_weight);    \
	m_number cubic_interpolate_angle(                                                                                  \
			m_number p_from, m_number p_to, m_number p_pre, m_number p_post, m_number p_weight);                       \
	m_number cubic_interpolate_in_time(m_number p_from, m_number p_to, m_number p_pre, m_number p_post,                \
			m_number p_weight, m_number p_to_t, m_number p_pre_t, m_number p_post_t);                                  \
	m_number cubic_interpolate_angle_in_time(m_number p_from, m_number p_to, m_number p_pre, m_number p_post,          \
			m_number p_weight, m_number p_to_t, m_number p_pre_t, m_number p_post_t);                                  \
	m_number bezier_interpolate(                                                                                       \
			m_number p_start, m_number p_control_1, m_number p_control_2, m_number p_end, m_number p_t);               \
	m_number bezier_derivative(                                                                                        \
			m_number p_start, m_number p_control_1, m_number p_control_2, m_number p_end, m_number p_t);

MATH_BOTH_PRECISIONS(double)
MATH_BOTH_PRECISIONS(float)
#undef MATH_BOTH_PRECISIONS

constexpr int64_t posmod(int64_t p_x, int64_t p_y) {
	const int64_t value = p_x % p_y;
	return ((value < 0 && p_y > 0) || (value > 0 && p_y < 0)) ? value + p_y : value;
}
constexpr int64_t wrapi(int64_t p_value, int64_t p_min, int64_t p_max) {
	const int64_t range = p_max - p_min;
	return range == 0 ? p_min : p_min + ((((p_value - p_min) % range) + range) % range);
}
/// Always in double precision, so that a vector's components meet their steps as closely as they can.
inline double snapped(double p_value, double p_step) {
	return p_step == 0 ? p_value : floor(p_value / p_step + 0.5) * p_step;
}
inline int fast_ftoi(float p_value) { return (int)std::rint(p_value); }

double ease(double p_x, double p_c);
int step_decimals(double p_step);
int range_step_decimals(double p_step);
uint32_t larger_prime(uint32_t p_value);

} // namespace Math
} // namespace godot
