// A rigid body hands what the game wants of it to the physics, which moves it.
//
// The flat and the solid twin are the same but for their types. Each twin's source names them (Self, Place, Way, Turn,
// about, turn_of) and takes this in.

namespace godot {

using engine::Body;
using engine::Point;

void Self::set_mass(float p_mass) {
	ERR_FAIL_COND_MSG(!(p_mass > 0), "The mass of a rigid body must be above 0.");
	solid->body->mass = p_mass;
}
float Self::get_mass() const { return (float)solid->body->mass; }
void Self::set_inertia(Turn p_inertia) { solid->body->own_inertia = about(p_inertia); }
auto Self::get_inertia() const -> decltype(turn_of(Point())) { return turn_of(solid->body->own_inertia); }
void Self::set_physics_material_override(const Ref<PhysicsMaterial> &p_physics_material_override) {
	solid->body->material = p_physics_material_override;
}
Ref<PhysicsMaterial> Self::get_physics_material_override() const { return solid->body->material; }
void Self::set_gravity_scale(float p_gravity_scale) {
	if (p_gravity_scale != get_gravity_scale()) {
		solid->body->gravity_scale = p_gravity_scale;
		solid->body->wake();
	}
}
float Self::get_gravity_scale() const { return (float)solid->body->gravity_scale; }

void Self::set_linear_damp_mode(Self::DampMode p_linear_damp_mode) {
	solid->body->damp.replaces = p_linear_damp_mode == DAMP_MODE_REPLACE;
}
Self::DampMode Self::get_linear_damp_mode() const { return (DampMode)solid->body->damp.replaces; }
void Self::set_angular_damp_mode(Self::DampMode p_angular_damp_mode) {
	solid->body->turn_damp.replaces = p_angular_damp_mode == DAMP_MODE_REPLACE;
}
Self::DampMode Self::get_angular_damp_mode() const { return (DampMode)solid->body->turn_damp.replaces; }
void Self::set_linear_damp(float p_linear_damp) { solid->body->damp.strength = p_linear_damp; }
float Self::get_linear_damp() const { return (float)solid->body->damp.strength; }
void Self::set_angular_damp(float p_angular_damp) { solid->body->turn_damp.strength = p_angular_damp; }
float Self::get_angular_damp() const { return (float)solid->body->turn_damp.strength; }

// Moving.

void Self::set_linear_velocity(const Way &p_linear_velocity) {
	solid->body->set_speed({Point(p_linear_velocity), solid->body->get_speed().turn});
}
Way Self::get_linear_velocity() const { return Way(solid->body->get_speed().along); }
void Self::set_angular_velocity(Turn p_angular_velocity) {
	solid->body->set_speed({solid->body->get_speed().along, about(p_angular_velocity)});
}
auto Self::get_angular_velocity() const -> decltype(turn_of(Point())) {
	return turn_of(solid->body->get_speed().turn);
}
void Self::apply_central_impulse(const Way &p_impulse) { solid->body->push(Point(p_impulse)); }
void Self::apply_torque_impulse(Turn p_impulse) { solid->body->twist(about(p_impulse)); }
void Self::apply_central_force(const Way &p_force) { solid->body->pull(Point(p_force)); }
void Self::apply_torque(Turn p_torque) { solid->body->turn(about(p_torque)); }

void Self::set_sleeping(bool p_sleeping) { solid->body->set_sleeping(p_sleeping); }
bool Self::is_sleeping() const { return solid->body->is_sleeping(); }
void Self::set_can_sleep(bool p_able_to_sleep) { solid->body->set_can_sleep(p_able_to_sleep); }
bool Self::is_able_to_sleep() const { return solid->body->get_can_sleep(); }
void Self::set_lock_rotation_enabled(bool p_lock_rotation) { solid->body->can_turn = !p_lock_rotation; }
bool Self::is_lock_rotation_enabled() const { return !solid->body->can_turn; }

void Self::follow_freeze() {
	const Body::Mode frozen = freeze_mode == FREEZE_MODE_STATIC ? Body::Mode::STATIC : Body::Mode::KINEMATIC;
	solid->body->set_mode(freeze ? frozen : Body::Mode::RIGID);
}
void Self::set_freeze_enabled(bool p_freeze_mode) {
	if (freeze != p_freeze_mode) {
		freeze = p_freeze_mode;
		follow_freeze();
	}
}
void Self::set_freeze_mode(Self::FreezeMode p_freeze_mode) {
	if (freeze_mode != p_freeze_mode) {
		freeze_mode = p_freeze_mode;
		follow_freeze();
	}
}

// What it touches.

void Self::watch_contacts() { solid->set_watching(contact_monitor && solid->body->most_records > 0); }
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
	solid->body->most_records = p_amount;
	solid->space().motion.renew_records(*solid);
	watch_contacts();
}
int32_t Self::get_max_contacts_reported() const { return solid->body->most_records; }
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
	ClassDB::bind_method(
			D_METHOD("apply_central_impulse", "impulse"), &Self::apply_central_impulse, DEFVAL(Way()));
	BIND_METHOD(apply_torque_impulse, "impulse");
	BIND_METHOD(apply_central_force, "force");
	BIND_METHOD(apply_torque, "torque");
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
