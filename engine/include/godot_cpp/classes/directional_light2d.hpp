// A sun for the whole 2D world.
#pragma once

#include <godot_cpp/classes/light2d.hpp>

namespace godot {

class DirectionalLight2D : public Light2D {
	GDCLASS(DirectionalLight2D, Light2D)

public:
	ENGINE_VALUE(float, height, 0.0f)
	ENGINE_VALUE(float, max_distance, 10000.0f)

protected:
	static void _bind_methods();
};

} // namespace godot
