// A mesh that is made once, of finished surfaces.
#include <godot_cpp/classes/array_mesh.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(ArrayMesh)

namespace godot {

void ArrayMesh::_bind_methods() { BIND_VALUE(custom_aabb); }

} // namespace godot
