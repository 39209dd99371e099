// What holds two 3D bodies together.
#include <godot_cpp/classes/joint3d.hpp>

#include "core/engine_class.hpp"

ENGINE_ABSTRACT_CLASS(Joint3D)

namespace godot {

void Joint3D::_bind_methods() {
	BIND_VALUE(node_a);
	BIND_VALUE(node_b);
	BIND_VALUE(exclude_nodes_from_collision);
}

} // namespace godot
