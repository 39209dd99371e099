// A shape owner of the parent that follows this node's place, shape and switch.
#include <godot_cpp/classes/collision_shape2d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/shape2d.hpp>

ENGINE_CLASS(CollisionShape2D)

namespace godot {

CollisionShape2D::CollisionShape2D() { set_notify_local_transform(true); }

void CollisionShape2D::_notification(int p_what) {
	switch (p_what) {
		case NOTIFICATION_PARENTED:
			object = cast_to<CollisionObject2D>(get_parent());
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

void CollisionShape2D::set_shape(const Ref<Shape2D> &p_shape) {
	shape = p_shape;
	if (!object) {
		return;
	}
	object->shape_owner_clear_shapes(owner_id);
	if (p_shape.is_valid()) {
		object->shape_owner_add_shape(owner_id, p_shape);
	}
}
Ref<Shape2D> CollisionShape2D::get_shape() const { return shape; }
void CollisionShape2D::set_disabled(bool p_disabled) {
	disabled = p_disabled;
	if (object) {
		object->shape_owner_set_disabled(owner_id, p_disabled);
	}
}

void CollisionShape2D::_bind_methods() {
	BIND_VALUE(shape);
	BIND_FLAG(disabled);
}

} // namespace godot
