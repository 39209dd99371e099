// Convex polygons that can be walked on in the 2D world.
#include <godot_cpp/classes/navigation_polygon.hpp>

#include "core/navigation/twins.inl"

ENGINE_CLASS(NavigationPolygon)

namespace godot {

template class WalkableSurface<PackedVector2Array>;

void NavigationPolygon::_bind_methods() { bind_surface<NavigationPolygon>(); }

} // namespace godot
