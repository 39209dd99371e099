// A filled shape with corners.
#include <godot_cpp/classes/polygon2d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(Polygon2D)

namespace godot {

void Polygon2D::_bind_methods() {
	BIND_VALUE(color);
	BIND_VALUE(offset);
	BIND_VALUE(polygon);
}

} // namespace godot
