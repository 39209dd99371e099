// A flat square that stands upright, as pictures do.
#include <godot_cpp/classes/quad_mesh.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(QuadMesh)

namespace godot {

QuadMesh::QuadMesh() {
	set_size(Vector2(1, 1));
	set_orientation(FACE_Z);
}

void QuadMesh::_bind_methods() {}

} // namespace godot
