// Four numbers, as shaders have them.
#pragma once

#include <godot_cpp/core/defs.hpp>

namespace godot {

struct [[nodiscard]] Vector4 {
	real_t x = 0;
	real_t y = 0;
	real_t z = 0;
	real_t w = 0;

	constexpr Vector4() {}
	constexpr Vector4(real_t p_x, real_t p_y, real_t p_z, real_t p_w) : x(p_x), y(p_y), z(p_z), w(p_w) {}

	bool operator==(const Vector4 &p_other) const = default;
};

} // namespace godot
