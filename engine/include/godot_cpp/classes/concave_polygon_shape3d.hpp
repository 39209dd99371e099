// The triangles of a level's mesh. They are held, and nothing collides with them.
#pragma once

#include <godot_cpp/classes/shape3d.hpp>

namespace godot {

class ConcavePolygonShape3D : public Shape3D {
	GDCLASS(ConcavePolygonShape3D, Shape3D)

	PackedVector3Array faces;

public:
	/// Three corners for each triangle.
	void set_faces(const PackedVector3Array &p_faces) { faces = p_faces; }
	PackedVector3Array get_faces() const { return faces; }

protected:
	static void _bind_methods();
	engine::Convex outline() const override;
};

} // namespace godot
