// A collision object hands its layers, masks and shapes to the physics of its world.
//
// The flat and the solid twin are the same but for their types. Each twin's source names them (Self, Shape, Transform,
// to_space, from_space) and takes this in.

namespace godot {

void Self::_notification(int p_what) { solid->notification(p_what); }

RID Self::get_rid() const { return RID::_from_id(get_instance_id()); }

void Self::set_collision_layer(uint32_t p_layer) {
	solid->layer = p_layer;
	solid->changed();
}
uint32_t Self::get_collision_layer() const { return solid->layer; }
void Self::set_collision_mask(uint32_t p_mask) {
	solid->mask = p_mask;
	solid->changed();
}
uint32_t Self::get_collision_mask() const { return solid->mask; }

static uint32_t with_bit(uint32_t p_bits, int32_t p_number, bool p_on) {
	ERR_FAIL_COND_V_MSG(
			p_number < 1 || p_number > 32, p_bits, "Collision layer number must be between 1 and 32 inclusive.");
	const uint32_t bit = uint32_t(1) << (p_number - 1);
	return p_on ? p_bits | bit : p_bits & ~bit;
}
void Self::set_collision_layer_value(int32_t p_layer_number, bool p_value) {
	set_collision_layer(with_bit(solid->layer, p_layer_number, p_value));
}
bool Self::get_collision_layer_value(int32_t p_layer_number) const {
	return solid->layer & with_bit(0, p_layer_number, true);
}
void Self::set_collision_mask_value(int32_t p_layer_number, bool p_value) {
	set_collision_mask(with_bit(solid->mask, p_layer_number, p_value));
}
bool Self::get_collision_mask_value(int32_t p_layer_number) const {
	return solid->mask & with_bit(0, p_layer_number, true);
}

void Self::set_disable_mode(Self::DisableMode p_mode) {
	disable_mode = p_mode;
	solid->set_when_disabled((Solid::WhenDisabled)p_mode);
}

// Shapes, by the node that gives them.

uint32_t Self::create_shape_owner(Object *p_owner) { return solid->add_owner(p_owner); }
void Self::remove_shape_owner(uint32_t p_owner_id) { solid->remove_owner(p_owner_id); }
PackedInt32Array Self::get_shape_owners() {
	PackedInt32Array ids;
	for (const ShapeOwner &owner : solid->get_owners()) {
		ids.push_back((int32_t)owner.id);
	}
	return ids;
}
void Self::shape_owner_set_transform(uint32_t p_owner_id, const Transform &p_transform) {
	if (ShapeOwner *owner = solid->owner(p_owner_id)) {
		owner->place = to_space(p_transform);
		solid->changed();
	}
}
Transform Self::shape_owner_get_transform(uint32_t p_owner_id) const {
	const ShapeOwner *owner = solid->owner(p_owner_id);
	return owner ? from_space(owner->place) : Transform();
}
Object *Self::shape_owner_get_owner(uint32_t p_owner_id) const {
	const ShapeOwner *owner = solid->owner(p_owner_id);
	return owner ? ObjectDB::get_instance(owner->owner) : nullptr;
}
void Self::shape_owner_set_disabled(uint32_t p_owner_id, bool p_disabled) {
	if (ShapeOwner *owner = solid->owner(p_owner_id)) {
		owner->disabled = p_disabled;
		solid->changed();
	}
}
bool Self::is_shape_owner_disabled(uint32_t p_owner_id) const {
	const ShapeOwner *owner = solid->owner(p_owner_id);
	return owner && owner->disabled;
}
void Self::shape_owner_add_shape(uint32_t p_owner_id, const Ref<Shape> &p_shape) {
	ERR_FAIL_COND(p_shape.is_null());
	if (ShapeOwner *owner = solid->owner(p_owner_id)) {
		owner->shapes.push_back(p_shape);
		solid->changed();
	}
}
int32_t Self::shape_owner_get_shape_count(uint32_t p_owner_id) const {
	const ShapeOwner *owner = solid->owner(p_owner_id);
	return owner ? (int32_t)owner->shapes.size() : 0;
}
Ref<Shape> Self::shape_owner_get_shape(uint32_t p_owner_id, int32_t p_shape_id) const {
	const ShapeOwner *owner = solid->owner(p_owner_id);
	if (!owner) {
		return Ref<Shape>();
	}
	ERR_FAIL_INDEX_V(p_shape_id, (int32_t)owner->shapes.size(), Ref<Shape>());
	return owner->shapes[p_shape_id];
}
void Self::shape_owner_remove_shape(uint32_t p_owner_id, int32_t p_shape_id) {
	if (ShapeOwner *owner = solid->owner(p_owner_id)) {
		ERR_FAIL_INDEX(p_shape_id, (int32_t)owner->shapes.size());
		owner->shapes.erase(owner->shapes.begin() + p_shape_id);
		solid->changed();
	}
}
void Self::shape_owner_clear_shapes(uint32_t p_owner_id) {
	if (ShapeOwner *owner = solid->owner(p_owner_id)) {
		owner->shapes.clear();
		solid->changed();
	}
}

/// What the twins have in common; the rest each binds itself.
void Self::bind_shared() {
	BIND_METHOD(get_rid);
	BIND_VALUE(disable_mode, PROPERTY_HINT_ENUM, "Remove,Make Static,Keep Active");
	BIND_METHOD(set_collision_layer_value, "layer_number", "value");
	BIND_METHOD(get_collision_layer_value, "layer_number");
	BIND_METHOD(set_collision_mask_value, "layer_number", "value");
	BIND_METHOD(get_collision_mask_value, "layer_number");
	BIND_METHOD(create_shape_owner, "owner");
	BIND_METHOD(remove_shape_owner, "owner_id");
	BIND_METHOD(get_shape_owners);
	BIND_METHOD(shape_owner_set_transform, "owner_id", "transform");
	BIND_METHOD(shape_owner_get_transform, "owner_id");
	BIND_METHOD(shape_owner_get_owner, "owner_id");
	BIND_METHOD(shape_owner_set_disabled, "owner_id", "disabled");
	BIND_METHOD(is_shape_owner_disabled, "owner_id");
	BIND_METHOD(shape_owner_add_shape, "owner_id", "shape");
	BIND_METHOD(shape_owner_get_shape_count, "owner_id");
	BIND_METHOD(shape_owner_get_shape, "owner_id", "shape_id");
	BIND_METHOD(shape_owner_remove_shape, "owner_id", "shape_id");
	BIND_METHOD(shape_owner_clear_shapes, "owner_id");
	ADD_SIGNAL(MethodInfo("mouse_entered"));
	ADD_SIGNAL(MethodInfo("mouse_exited"));
	BIND_ENUM_CONSTANT(DISABLE_MODE_REMOVE);
	BIND_ENUM_CONSTANT(DISABLE_MODE_MAKE_STATIC);
	BIND_ENUM_CONSTANT(DISABLE_MODE_KEEP_ACTIVE);
}

} // namespace godot
