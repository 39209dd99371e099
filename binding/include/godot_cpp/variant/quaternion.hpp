// A turn in space, as a unit quaternion. The module has its turns as bases, and hands these on at most.
#pragma once

#include <godot_cpp/core/defs.hpp>

namespace godot {

struct [[nodiscard]] Quaternion {
	real_t x = 0;
	real_t y = 0;
	real_t z = 0;
	real_t w = 1;
};

} // namespace godot
