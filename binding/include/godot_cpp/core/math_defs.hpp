// The numbers that the engine's maths is built on: tolerances and mathematical constants.
#pragma once

#include <godot_cpp/core/defs.hpp>

#include <limits>

namespace godot {

// Compile-time tolerances and double constants, without state or functions; the Math_ macros are
// second names for the constants.
#define CMP_EPSILON 0.00001
// Comes to 1e-10, which suits squared quantities compared without taking a root.
#define CMP_EPSILON2 (CMP_EPSILON * CMP_EPSILON)
#define CMP_NORMALIZE_TOLERANCE 0.000001
#define CMP_POINT_IN_PLANE_EPSILON 0.00001
#define UNIT_EPSILON 0.001

namespace Math {
inline constexpr double SQRT2 = 1.4142135623730950488016887242;
inline constexpr double SQRT3 = 1.7320508075688772935274463415059;
// The root of one half, not of twelve; SQRT13 is likewise the root of one third.
inline constexpr double SQRT12 = 0.7071067811865475244008443621048490;
inline constexpr double SQRT13 = 0.57735026918962576450914878050196;
inline constexpr double LN2 = 0.6931471805599453094172321215;
inline constexpr double PI = 3.1415926535897932384626433833;
inline constexpr double TAU = 6.2831853071795864769252867666;
inline constexpr double E = 2.7182818284590452353602874714;
inline constexpr double INF = std::numeric_limits<double>::infinity();
// Compares unequal even to itself, so == can't detect it.
inline constexpr double NaN = std::numeric_limits<double>::quiet_NaN();
} // namespace Math

} // namespace godot

// The leading :: makes these macros work inside any namespace.
#define Math_SQRT12 ::godot::Math::SQRT12
#define Math_SQRT2 ::godot::Math::SQRT2
#define Math_LN2 ::godot::Math::LN2
#define Math_PI ::godot::Math::PI
#define Math_TAU ::godot::Math::TAU
#define Math_E ::godot::Math::E
#define Math_INF ::godot::Math::INF
#define Math_NAN ::godot::Math::NaN
