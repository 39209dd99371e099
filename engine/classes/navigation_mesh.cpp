// Convex polygons that can be walked on in the 3D world.
#include <godot_cpp/classes/navigation_mesh.hpp>

#include "core/navigation/twins.inl"

ENGINE_CLASS(NavigationMesh)

namespace godot {

template class WalkableSurface<PackedVector3Array>;

void NavigationMesh::_bind_methods() { bind_surface<NavigationMesh>(); }

} // namespace godot
