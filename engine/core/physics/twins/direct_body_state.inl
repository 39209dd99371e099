// Reads out the touches that a body remembers.
//
// The flat and the solid twin are the same but for their types. Each twin's source names them (Self, Way) and takes this
// in.

namespace godot {

int32_t Self::get_contact_count() const { return (int32_t)records->size(); }
Way Self::get_contact_local_position(int32_t p_contact_idx) const {
	ERR_FAIL_INDEX_V(p_contact_idx, get_contact_count(), Way());
	return Way((*records)[p_contact_idx].place);
}
Way Self::get_contact_local_normal(int32_t p_contact_idx) const {
	ERR_FAIL_INDEX_V(p_contact_idx, get_contact_count(), Way());
	return Way((*records)[p_contact_idx].normal);
}
Way Self::get_contact_local_velocity_at_position(int32_t p_contact_idx) const {
	ERR_FAIL_INDEX_V(p_contact_idx, get_contact_count(), Way());
	return Way((*records)[p_contact_idx].speed);
}
Way Self::get_contact_collider_velocity_at_position(int32_t p_contact_idx) const {
	ERR_FAIL_INDEX_V(p_contact_idx, get_contact_count(), Way());
	return Way((*records)[p_contact_idx].other_speed);
}
Object *Self::get_contact_collider_object(int32_t p_contact_idx) const {
	return ObjectDB::get_instance(get_contact_collider_id(p_contact_idx));
}
uint64_t Self::get_contact_collider_id(int32_t p_contact_idx) const {
	ERR_FAIL_INDEX_V(p_contact_idx, get_contact_count(), 0);
	return (*records)[p_contact_idx].other;
}

void Self::_bind_methods() {
	BIND_METHOD(get_contact_count);
	BIND_METHOD(get_contact_local_position, "contact_idx");
	BIND_METHOD(get_contact_local_normal, "contact_idx");
	BIND_METHOD(get_contact_local_velocity_at_position, "contact_idx");
	BIND_METHOD(get_contact_collider_velocity_at_position, "contact_idx");
	BIND_METHOD(get_contact_collider_object, "contact_idx");
	BIND_METHOD(get_contact_collider_id, "contact_idx");
}

} // namespace godot
