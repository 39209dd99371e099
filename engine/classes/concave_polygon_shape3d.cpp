// The triangles of a level's mesh.
#include <godot_cpp/classes/concave_polygon_shape3d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/convex.hpp"

// Exposes the faces of a triangle mesh as the property "data"; outline() returns an empty outline,
// whatever the faces are.
ENGINE_CLASS(ConcavePolygonShape3D)

namespace godot {

engine::Convex ConcavePolygonShape3D::outline() const { return {}; }

void ConcavePolygonShape3D::_bind_methods() {
	engine::add_property(get_class_static(), "data", BIND_METHOD(set_faces, "faces"), BIND_METHOD(get_faces));
}

} // namespace godot
