// An area answers what the physics found in it, as of the last signals.
//
// The flat and the solid twin are the same but for their types. Each twin's source names them (Self, Place) and takes this in.

namespace godot {

void Self::set_monitoring(bool p_enable) {
	ERR_FAIL_COND_MSG(solid->is_telling(),
			"Function blocked during in/out signal. Use set_deferred(\"monitoring\", true/false).");
	solid->set_watching(p_enable);
}
bool Self::is_monitoring() const { return solid->is_watching(); }
void Self::set_monitorable(bool p_enable) {
	ERR_FAIL_COND_MSG(solid->is_telling(),
			"Function blocked during in/out signal. Use set_deferred(\"monitorable\", true/false).");
	solid->monitorable = p_enable;
	solid->changed();
}
bool Self::is_monitorable() const { return solid->monitorable; }

template <typename T>
static TypedArray<T> contents(const Solid &p_solid, Solid::Kind p_kind) {
	TypedArray<T> nodes;
	for (Node *node : p_solid.contents(p_kind)) {
		nodes.push_back(node);
	}
	return nodes;
}
TypedArray<Place> Self::get_overlapping_bodies() const {
	ERR_FAIL_COND_V_MSG(
			!is_monitoring(), TypedArray<Place>(), "Can't find overlapping bodies when monitoring is off.");
	return contents<Place>(*solid, Solid::Kind::BODY);
}
TypedArray<Self> Self::get_overlapping_areas() const {
	ERR_FAIL_COND_V_MSG(!is_monitoring(), TypedArray<Self>(), "Can't find overlapping areas when monitoring is off.");
	return contents<Self>(*solid, Solid::Kind::AREA);
}
bool Self::has_overlapping_bodies() const { return !solid->contents(Solid::Kind::BODY).empty(); }
bool Self::has_overlapping_areas() const { return !solid->contents(Solid::Kind::AREA).empty(); }
bool Self::overlaps_body(Node *p_body) const { return !cast_to<Self>(p_body) && solid->contains(p_body); }
bool Self::overlaps_area(Node *p_area) const { return cast_to<Self>(p_area) && solid->contains(p_area); }

void Self::_bind_methods() {
	BIND_FLAG(monitoring);
	BIND_FLAG(monitorable);
	BIND_METHOD(get_overlapping_bodies);
	BIND_METHOD(get_overlapping_areas);
	BIND_METHOD(has_overlapping_bodies);
	BIND_METHOD(has_overlapping_areas);
	BIND_METHOD(overlaps_body, "body");
	BIND_METHOD(overlaps_area, "area");
	const PropertyInfo body(Variant::OBJECT, "body", PROPERTY_HINT_RESOURCE_TYPE, String(Place::get_class_static()));
	const PropertyInfo area(Variant::OBJECT, "area", PROPERTY_HINT_RESOURCE_TYPE, String(get_class_static()));
	ADD_SIGNAL(MethodInfo("body_entered", body));
	ADD_SIGNAL(MethodInfo("body_exited", body));
	ADD_SIGNAL(MethodInfo("area_entered", area));
	ADD_SIGNAL(MethodInfo("area_exited", area));
}

} // namespace godot
