// A shape owner of the parent with one shape.
//
// The flat and the solid twin are the same but for their types. Each twin's source names them (Self, Holder, Shape) and
// takes this in.
#include "core/physics/twins/shape_owner.inl"

namespace godot {

void Self::give_shapes() {
	if (!object) {
		return;
	}
	object->shape_owner_clear_shapes(owner_id);
	if (shape.is_valid()) {
		object->shape_owner_add_shape(owner_id, get_shape());
	}
}
void Self::set_shape(const Ref<Shape> &p_shape) {
	shape = p_shape;
	give_shapes();
}
Ref<Shape> Self::get_shape() const { return shape; }

void Self::_bind_methods() {
	BIND_VALUE(shape);
	BIND_FLAG(disabled);
}

} // namespace godot
