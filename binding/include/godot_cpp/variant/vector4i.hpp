// Four whole numbers, as shaders have them.
#pragma once

#include <godot_cpp/core/defs.hpp>

namespace godot {

struct [[nodiscard]] Vector4i {
	int32_t x = 0;
	int32_t y = 0;
	int32_t z = 0;
	int32_t w = 0;

	bool operator==(const Vector4i &p_other) const = default;
};

} // namespace godot
