// What holds two 2D bodies together.
#include <godot_cpp/classes/joint2d.hpp>

#include "core/engine_class.hpp"

ENGINE_ABSTRACT_CLASS(Joint2D)

namespace godot {

void Joint2D::_bind_methods() {
	BIND_VALUE(node_a);
	BIND_VALUE(node_b);
	BIND_VALUE(bias, PROPERTY_HINT_RANGE, "0,0.9,0.001");
	BIND_PROPERTY(disable_collision, set_exclude_nodes_from_collision, get_exclude_nodes_from_collision);
}

} // namespace godot
