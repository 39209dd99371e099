// A 4 by 4 matrix that maps what a camera sees to the screen. The module hands it on at most.
#pragma once

#include <godot_cpp/variant/vector4.hpp>

namespace godot {

struct [[nodiscard]] Projection {
	Vector4 columns[4] = {Vector4(1, 0, 0, 0), Vector4(0, 1, 0, 0), Vector4(0, 0, 1, 0), Vector4(0, 0, 0, 1)};
};

} // namespace godot
