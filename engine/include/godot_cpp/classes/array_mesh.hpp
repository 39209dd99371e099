// A mesh that is made once, of finished surfaces.
//
// Nobody sees surfaces here, so it is only as big as it is told to be.
#pragma once

#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class ArrayMesh : public Mesh {
	GDCLASS(ArrayMesh, Mesh)

	ENGINE_VALUE(AABB, custom_aabb)

	AABB _get_aabb() const override { return custom_aabb; }

protected:
	static void _bind_methods();
};

} // namespace godot
