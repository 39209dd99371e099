// A sun for the whole 3D world.
#pragma once

#include <godot_cpp/classes/light3d.hpp>

namespace godot {

class DirectionalLight3D : public Light3D {
	GDCLASS(DirectionalLight3D, Light3D)

protected:
	static void _bind_methods();
};

} // namespace godot
