// Compiler words and small arithmetic helpers that every header may use.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

#ifdef _WIN32
#define GDE_EXPORT __declspec(dllexport)
#else
#define GDE_EXPORT __attribute__((visibility("default")))
#endif

#ifndef likely
#define likely(x) __builtin_expect(!!(x), 1)
#define unlikely(x) __builtin_expect(!!(x), 0)
#endif

// Arithmetic on values of any, also different, types. Some system's headers have macros of these names.
#undef ABS
#undef SIGN
#undef MIN
#undef MAX
#undef CLAMP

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
constexpr auto MIN(T p_a, T2 p_b) {
	return p_a < p_b ? p_a : p_b;
}
template <typename T, typename T2>
constexpr auto MAX(T p_a, T2 p_b) {
	return p_a > p_b ? p_a : p_b;
}
template <typename T, typename T2, typename T3>
constexpr auto CLAMP(T p_value, T2 p_min, T3 p_max) {
	return p_value < p_min ? p_min : (p_value > p_max ? p_max : p_value);
}

} // namespace godot
