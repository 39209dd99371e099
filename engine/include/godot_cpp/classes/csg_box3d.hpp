// A solid box.
#pragma once

#include <godot_cpp/classes/csg_primitive3d.hpp>

namespace godot {

// Adds a size, one unit along each axis by default, and a material to the primitive.
class CSGBox3D : public CSGPrimitive3D {
	GDCLASS(CSGBox3D, CSGPrimitive3D)

public:
	ENGINE_VALUE(Vector3, size, 1, 1, 1)
	ENGINE_RESOURCE(Material, material)

protected:
	static void _bind_methods();
};

} // namespace godot
