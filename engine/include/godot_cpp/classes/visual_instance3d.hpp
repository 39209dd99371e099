// The base of what is seen in the 3D world.
#pragma once

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class VisualInstance3D : public Node3D {
	GDCLASS(VisualInstance3D, Node3D)

public:
	AABB get_aabb() const;
	virtual AABB _get_aabb() const;

	ENGINE_VALUE_AS(uint32_t, layers, set_layer_mask, get_layer_mask, 1)

protected:
	static void _bind_methods();
};

} // namespace godot
