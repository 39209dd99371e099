// What a collision object in the 2D world is made of: the base of all shapes.
#include <godot_cpp/classes/shape2d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

ENGINE_ABSTRACT_CLASS(Shape2D)

namespace godot {

Rect2 Shape2D::get_rect() const {
	const engine::Box box = outline().placed(Transform3D()).box;
	return Rect2(Vector2(box.low), Vector2(box.high - box.low));
}

void Shape2D::_bind_methods() { BIND_METHOD(get_rect); }

} // namespace godot
