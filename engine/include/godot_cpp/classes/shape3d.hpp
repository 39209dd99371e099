// What a collision object in the 3D world is made of: the base of all shapes.
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace engine {
struct Convex;
struct ShapeAccess;
} // namespace engine

namespace godot {

class ArrayMesh;

class Shape3D : public Resource {
	GDCLASS(Shape3D, Resource)

public:
	/// A mesh as big as the shape.
	Ref<ArrayMesh> get_debug_mesh();

protected:
	static void _bind_methods();
	friend struct engine::ShapeAccess;
	/// What the physics takes it for, about its own middle.
	virtual engine::Convex outline() const = 0;
};

} // namespace godot
