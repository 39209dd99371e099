// Shows many of one mesh in the 3D world.
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/multi_mesh.hpp>

ENGINE_CLASS(MultiMeshInstance3D)

namespace godot {

ENGINE_RESOURCE_ACCESS(MultiMeshInstance3D, MultiMesh, multimesh)

void MultiMeshInstance3D::_bind_methods() { BIND_VALUE(multimesh, PROPERTY_HINT_RESOURCE_TYPE, "MultiMesh"); }

} // namespace godot
