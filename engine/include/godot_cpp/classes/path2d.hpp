// A place in the scene for a drawn line.
#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class Curve2D;

class Path2D : public Node2D {
	GDCLASS(Path2D, Node2D)

public:
	ENGINE_RESOURCE(Curve2D, curve)

protected:
	static void _bind_methods();
};

} // namespace godot
