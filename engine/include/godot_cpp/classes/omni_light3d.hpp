// A lamp in the 3D world, which shines all around.
#pragma once

#include <godot_cpp/classes/light3d.hpp>

namespace godot {

class OmniLight3D : public Light3D {
	GDCLASS(OmniLight3D, Light3D)

protected:
	static void _bind_methods();
};

} // namespace godot
