// A torch in the 3D world, which shines ahead.
#pragma once

#include <godot_cpp/classes/light3d.hpp>

namespace godot {

class SpotLight3D : public Light3D {
	GDCLASS(SpotLight3D, Light3D)

protected:
	static void _bind_methods();
};

} // namespace godot
