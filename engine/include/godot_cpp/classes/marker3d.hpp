// A spot in a level that shows only in the editor.
#pragma once

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class Marker3D : public Node3D {
	GDCLASS(Marker3D, Node3D)

public:
	ENGINE_VALUE(float, gizmo_extents, 0.25f)

protected:
	static void _bind_methods();
};

} // namespace godot
