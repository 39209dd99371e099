// Shows many of one mesh in the 3D world.
#pragma once

#include <godot_cpp/classes/geometry_instance3d.hpp>

namespace godot {

class MultiMesh;

class MultiMeshInstance3D : public GeometryInstance3D {
	GDCLASS(MultiMeshInstance3D, GeometryInstance3D)

public:
	ENGINE_RESOURCE(MultiMesh, multimesh)

protected:
	static void _bind_methods();
};

} // namespace godot
