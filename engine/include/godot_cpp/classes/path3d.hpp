// A place in the scene for a drawn line.
#pragma once

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class Curve3D;

class Path3D : public Node3D {
	GDCLASS(Path3D, Node3D)

public:
	ENGINE_RESOURCE(Curve3D, curve)

protected:
	static void _bind_methods();
};

} // namespace godot
