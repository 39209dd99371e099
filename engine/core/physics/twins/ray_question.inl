// A line from one place to another.
//
// The flat and the solid twin are the same but for their types. Each twin's source names them (Self, Place) and takes
// this in.

namespace godot {

Ref<Self> Self::create(
		const Place &p_from, const Place &p_to, uint32_t p_collision_mask, const TypedArray<RID> &p_exclude) {
	Ref<Self> question;
	question.instantiate();
	question->set_from(p_from);
	question->set_to(p_to);
	question->set_collision_mask(p_collision_mask);
	question->set_exclude(p_exclude);
	return question;
}

void Self::_bind_methods() {
	bind_question(get_class_static());
	BIND_VALUE(from);
	BIND_VALUE(to);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("create", "from", "to", "collision_mask", "exclude"),
			&Self::create, DEFVAL(UINT32_MAX), DEFVAL(TypedArray<RID>()));
}

} // namespace godot
