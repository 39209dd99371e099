// An area answers what the physics found in it, as of the last signals.
#include <godot_cpp/classes/area3d.hpp>

#include "core/engine_class.hpp"
#include "core/physics/space.hpp"

#include <godot_cpp/core/error_macros.hpp>

ENGINE_CLASS(Area3D)

namespace godot {

using engine::Solid;

Area3D::Area3D() : CollisionObject3D(true) {
	solid->monitorable = true;
	solid->set_watching(true);
}

void Area3D::set_monitoring(bool p_enable) {
	ERR_FAIL_COND_MSG(solid->is_telling(),
			"Function blocked during in/out signal. Use set_deferred(\"monitoring\", true/false).");
	solid->set_watching(p_enable);
}
bool Area3D::is_monitoring() const { return solid->is_watching(); }
void Area3D::set_monitorable(bool p_enable) {
	ERR_FAIL_COND_MSG(solid->is_telling(),
			"Function blocked during in/out signal. Use set_deferred(\"monitorable\", true/false).");
	solid->monitorable = p_enable;
	solid->changed();
}
bool Area3D::is_monitorable() const { return solid->monitorable; }

template <typename T>
static TypedArray<T> contents(const Solid &p_solid, Solid::Kind p_kind) {
	TypedArray<T> nodes;
	for (Node *node : p_solid.contents(p_kind)) {
		nodes.push_back(node);
	}
	return nodes;
}
TypedArray<Node3D> Area3D::get_overlapping_bodies() const {
	ERR_FAIL_COND_V_MSG(
			!is_monitoring(), TypedArray<Node3D>(), "Can't find overlapping bodies when monitoring is off.");
	return contents<Node3D>(*solid, Solid::Kind::BODY);
}
TypedArray<Area3D> Area3D::get_overlapping_areas() const {
	ERR_FAIL_COND_V_MSG(!is_monitoring(), TypedArray<Area3D>(), "Can't find overlapping areas when monitoring is off.");
	return contents<Area3D>(*solid, Solid::Kind::AREA);
}
bool Area3D::has_overlapping_bodies() const { return !solid->contents(Solid::Kind::BODY).empty(); }
bool Area3D::has_overlapping_areas() const { return !solid->contents(Solid::Kind::AREA).empty(); }
bool Area3D::overlaps_body(Node *p_body) const { return !cast_to<Area3D>(p_body) && solid->contains(p_body); }
bool Area3D::overlaps_area(Node *p_area) const { return cast_to<Area3D>(p_area) && solid->contains(p_area); }

void Area3D::_bind_methods() {
	BIND_FLAG(monitoring);
	BIND_FLAG(monitorable);
	BIND_METHOD(get_overlapping_bodies);
	BIND_METHOD(get_overlapping_areas);
	BIND_METHOD(has_overlapping_bodies);
	BIND_METHOD(has_overlapping_areas);
	BIND_METHOD(overlaps_body, "body");
	BIND_METHOD(overlaps_area, "area");
	const PropertyInfo body(Variant::OBJECT, "body", PROPERTY_HINT_RESOURCE_TYPE, "Node3D");
	const PropertyInfo area(Variant::OBJECT, "area", PROPERTY_HINT_RESOURCE_TYPE, "Area3D");
	ADD_SIGNAL(MethodInfo("body_entered", body));
	ADD_SIGNAL(MethodInfo("body_exited", body));
	ADD_SIGNAL(MethodInfo("area_entered", area));
	ADD_SIGNAL(MethodInfo("area_exited", area));
}

} // namespace godot
