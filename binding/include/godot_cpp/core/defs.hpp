// Compiler words and small arithmetic helpers that every header may use.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

#define GDE_EXPORT __attribute__((visibility("default")))
#define _ALWAYS_INLINE_ __attribute__((always_inline)) inline
#define _FORCE_INLINE_ _ALWAYS_INLINE_
#define _NO_DISCARD_ [[nodiscard]]

#ifndef likely
#define likely(x) __builtin_expect(!!(x), 1)
#define unlikely(x) __builtin_expect(!!(x), 0)
#endif

#ifndef _STR
#define _STR(m_x) #m_x
#define _MKSTR(m_x) _STR(m_x)
#endif

// Arithmetic on values of any, also different, types.
#undef ABS
#undef SIGN
#undef MIN
#undef MAX
#undef CLAMP
#undef SWAP

namespace godot {
typedef float real_t;

template <typename T>
constexpr T ABS(T p_value) {
	return p_value < 0 ? -p_value : p_value;
}
template <typename T>
constexpr T SIGN(T p_value) {
	return p_value > 0 ? T(1) : (p_value < 0 ? T(-1) : T(0));
}
template <typename T, typename T2>
constexpr auto MIN(const T p_a, const T2 p_b) {
	return p_a < p_b ? p_a : p_b;
}
template <typename T, typename T2>
constexpr auto MAX(const T p_a, const T2 p_b) {
	return p_a > p_b ? p_a : p_b;
}
template <typename T, typename T2, typename T3>
constexpr auto CLAMP(const T p_value, const T2 p_min, const T3 p_max) {
	return p_value < p_min ? p_min : (p_value > p_max ? p_max : p_value);
}
template <typename T>
inline void SWAP(T &r_x, T &r_y) {
	T kept = static_cast<T &&>(r_x);
	r_x = static_cast<T &&>(r_y);
	r_y = static_cast<T &&>(kept);
}
} // namespace godot
