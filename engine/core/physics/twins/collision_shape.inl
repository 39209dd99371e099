// A shape owner of the parent that follows this node's place, shape and switch.
//
// The flat and the solid twin are the same but for their types. Each twin's source names them (Self, Holder, Shape) and takes this in.

namespace godot {

void Self::_notification(int p_what) {
	switch (p_what) {
		case NOTIFICATION_PARENTED:
			object = cast_to<Holder>(get_parent());
			if (object) {
				owner_id = object->create_shape_owner(this);
				object->shape_owner_set_transform(owner_id, get_transform());
				object->shape_owner_set_disabled(owner_id, disabled);
				set_shape(get_shape());
			}
			break;
		case NOTIFICATION_UNPARENTED:
			if (object) {
				object->remove_shape_owner(owner_id);
				object = nullptr;
			}
			break;
		case NOTIFICATION_LOCAL_TRANSFORM_CHANGED:
			if (object) {
				object->shape_owner_set_transform(owner_id, get_transform());
			}
			break;
		default: break;
	}
}

void Self::set_shape(const Ref<Shape> &p_shape) {
	shape = p_shape;
	if (!object) {
		return;
	}
	object->shape_owner_clear_shapes(owner_id);
	if (p_shape.is_valid()) {
		object->shape_owner_add_shape(owner_id, p_shape);
	}
}
Ref<Shape> Self::get_shape() const { return shape; }
void Self::set_disabled(bool p_disabled) {
	disabled = p_disabled;
	if (object) {
		object->shape_owner_set_disabled(owner_id, p_disabled);
	}
}

void Self::_bind_methods() {
	BIND_VALUE(shape);
	BIND_FLAG(disabled);
}

} // namespace godot
