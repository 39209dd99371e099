// A node that is a shape owner of its parent, which follows its place, shapes and switch.
//
// Shapes and polygons, flat and solid, are the same here. Each source names its types (Self, Holder) and says with
// `give_shapes` what it is made of.

namespace godot {

void Self::_notification(int p_what) {
	switch (p_what) {
		case NOTIFICATION_PARENTED:
			object = cast_to<Holder>(get_parent());
			if (object) {
				owner_id = object->create_shape_owner(this);
				object->shape_owner_set_transform(owner_id, get_transform());
				object->shape_owner_set_disabled(owner_id, disabled);
				give_shapes();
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

void Self::set_disabled(bool p_disabled) {
	disabled = p_disabled;
	if (object) {
		object->shape_owner_set_disabled(owner_id, p_disabled);
	}
}

} // namespace godot
