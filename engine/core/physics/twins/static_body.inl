// What a thing that stands still does to what touches it.
//
// The flat and the solid twin are the same but for their types. Each twin's source names them (Self, Way) and takes this
// in.

namespace godot {

void Self::set_physics_material_override(const Ref<PhysicsMaterial> &p_physics_material_override) {
	solid->body->material = p_physics_material_override;
}
Ref<PhysicsMaterial> Self::get_physics_material_override() const { return solid->body->material; }
void Self::set_constant_linear_velocity(const Way &p_vel) { solid->body->belt_speed = engine::Point(p_vel); }
Way Self::get_constant_linear_velocity() const { return Way(solid->body->belt_speed); }

void Self::_bind_methods() {
	BIND_VALUE(physics_material_override);
	BIND_VALUE(constant_linear_velocity);
}

} // namespace godot
