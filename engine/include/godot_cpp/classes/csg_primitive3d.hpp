// The base of solids that a few numbers describe.
#pragma once

#include <godot_cpp/classes/csg_shape3d.hpp>

namespace godot {

class CSGPrimitive3D : public CSGShape3D {
	GDCLASS(CSGPrimitive3D, CSGShape3D)

public:
	ENGINE_VALUE(bool, flip_faces, false)

protected:
	static void _bind_methods();
};

} // namespace godot
