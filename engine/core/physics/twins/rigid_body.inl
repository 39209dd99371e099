// The values of a rigid body, and what it touches. Forces and falling wait for the solver.
//
// The flat and the solid twin are the same but for their types. Each twin's source names them (Self, Place) and takes this in.

namespace godot {

ENGINE_RESOURCE_ACCESS(Self, PhysicsMaterial, physics_material_override)

void Self::set_mass(float p_mass) {
	ERR_FAIL_COND(p_mass <= 0);
	mass = p_mass;
}

void Self::watch_contacts() { solid->set_watching(contact_monitor && max_contacts_reported > 0); }
void Self::set_contact_monitor(bool p_enabled) {
	ERR_FAIL_COND_MSG(solid->is_telling() && !p_enabled,
			"Can't disable contact monitoring during in/out callback. Use call_deferred(\"set_contact_monitor\", "
			"false) "
			"instead.");
	contact_monitor = p_enabled;
	watch_contacts();
}
void Self::set_max_contacts_reported(int32_t p_amount) {
	ERR_FAIL_COND_MSG(p_amount < 0, "Max contacts reported allocates memory, so it can't be negative.");
	max_contacts_reported = p_amount;
	watch_contacts();
}
TypedArray<Place> Self::get_colliding_bodies() const {
	ERR_FAIL_COND_V(!contact_monitor, TypedArray<Place>());
	TypedArray<Place> bodies;
	for (Node *body : solid->contents(engine::Solid::Kind::BODY)) {
		bodies.push_back(body);
	}
	return bodies;
}

void Self::_bind_methods() {
	BIND_VALUE(mass, PROPERTY_HINT_RANGE, "0.001,1000,0.001,or_greater,exp,suffix:kg");
	BIND_VALUE(physics_material_override);
	BIND_VALUE(gravity_scale);
	BIND_VALUE(inertia);
	BIND_PROPERTY(sleeping, set_sleeping, is_sleeping);
	BIND_PROPERTY(can_sleep, set_can_sleep, is_able_to_sleep);
	BIND_PROPERTY(lock_rotation, set_lock_rotation_enabled, is_lock_rotation_enabled);
	BIND_PROPERTY(freeze, set_freeze_enabled, is_freeze_enabled);
	BIND_VALUE(freeze_mode, PROPERTY_HINT_ENUM, "Static,Kinematic");
	BIND_PROPERTY(contact_monitor, set_contact_monitor, is_contact_monitor_enabled);
	BIND_VALUE(max_contacts_reported, PROPERTY_HINT_RANGE, "0,64,1,or_greater");
	BIND_VALUE(linear_velocity);
	BIND_VALUE(linear_damp_mode, PROPERTY_HINT_ENUM, "Combine,Replace");
	BIND_VALUE(linear_damp);
	BIND_VALUE(angular_velocity);
	BIND_VALUE(angular_damp_mode, PROPERTY_HINT_ENUM, "Combine,Replace");
	BIND_VALUE(angular_damp);
	BIND_METHOD(get_colliding_bodies);
	const PropertyInfo body(Variant::OBJECT, "body", PROPERTY_HINT_RESOURCE_TYPE, "Node");
	ADD_SIGNAL(MethodInfo("body_entered", body));
	ADD_SIGNAL(MethodInfo("body_exited", body));
	ADD_SIGNAL(MethodInfo("sleeping_state_changed"));
	BIND_ENUM_CONSTANT(FREEZE_MODE_STATIC);
	BIND_ENUM_CONSTANT(FREEZE_MODE_KINEMATIC);
	BIND_ENUM_CONSTANT(DAMP_MODE_COMBINE);
	BIND_ENUM_CONSTANT(DAMP_MODE_REPLACE);
}

} // namespace godot
