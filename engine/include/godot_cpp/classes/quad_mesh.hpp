// A flat square that stands upright, as pictures do.
#pragma once

#include <godot_cpp/classes/plane_mesh.hpp>

namespace godot {

class QuadMesh : public PlaneMesh {
	GDCLASS(QuadMesh, PlaneMesh)

public:
	QuadMesh();

protected:
	static void _bind_methods();
};

} // namespace godot
