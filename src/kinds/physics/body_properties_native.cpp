// What Set Body Properties does while a machine runs.
//
// What lies still sleeps, and would lie on a slope that has become ice for ever. So a body is woken with what rests on it,
// but only by a new value: one that is set on every frame must let it sleep.
#include "common/twins.h"
#include "kinds/action_shapes.h"
#include "kinds/physics/body_properties.h"
#include "world/collision_shapes.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/physics_material.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>

namespace {

/// The material that belongs to this body alone. A copy of a body has the first one's notes and uses its material, so the
/// material tells whom it was made for.
template <typename Body>
Ref<PhysicsMaterial> own_material(Body *body) {
	const StringName &own = SC_NAME("_sc_own_physics_material"), &made_for = SC_NAME("_sc_made_for");
	const Variant id = (int64_t)body->get_instance_id();
	Ref<PhysicsMaterial> material = body->get_physics_material_override();
	if (material.is_valid() && body->get_meta(own, false) == Variant(material) &&
			material->get_meta(made_for, 0) == id) {
		return material;
	}
	if (material.is_valid()) {
		material = material->duplicate();
	} else {
		material.instantiate();
	}
	material->set_meta(made_for, id);
	body->set_meta(own, material);
	body->set_physics_material_override(material);
	return material;
}

struct SetBodyProperties final : SCRepeatingAction {
	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		Node *body = node_for_path(machine, SC_SETTING(action, node_path));
		const int property = SC_SETTING(action, property);
		const float value = SC_SETTING(action, value);
		if (!body) {
			warn(machine, action, index, SCSetBodyPropertiesAction::NO_BODY);
		} else if (property == SCSetBodyPropertiesAction::BOUNCE || property == SCSetBodyPropertiesAction::FRICTION) {
			const auto set = [&](auto *solid) { set_surface(machine, solid, property, value); };
			if (!with_twin<RigidBody2D, RigidBody3D>(body, set) && !with_twin<StaticBody2D, StaticBody3D>(body, set)) {
				warn(machine, action, index, SCSetBodyPropertiesAction::NO_MATERIAL, body);
			}
		} else if (property == SCSetBodyPropertiesAction::MASS && !(value > 0) && is_rigid(body)) {
			warn(machine, action, index, SCSetBodyPropertiesAction::NO_WEIGHT, body);
		} else if (!with_twin<RigidBody2D, RigidBody3D>(body, [&](auto *rigid) {
					   set_weight(machine, rigid, property, value, SC_SETTING(action, lock_rotation).booleanize());
				   })) {
			warn(machine, action, index, SCSetBodyPropertiesAction::NO_RIGID_BODY, body);
		}
	}

private:
	static bool is_rigid(Node *body) {
		return with_twin<RigidBody2D, RigidBody3D>(body, [](auto *) {});
	}

	template <typename Body>
	static void set_surface(const SCMachineBase *machine, Body *body, int property, float value) {
		const Ref<PhysicsMaterial> material = own_material(body);
		const bool is_bounce = property == SCSetBodyPropertiesAction::BOUNCE;
		if ((is_bounce ? material->get_bounce() : material->get_friction()) == value) {
			return;
		}
		if (is_bounce) {
			material->set_bounce(value);
		} else {
			material->set_friction(value);
		}
		let_set_off(machine, what_rests_on(all_shapes_in(body)));
	}

	template <typename Body>
	static void set_weight(const SCMachineBase *machine, Body *body, int property, float value, bool lock_rotation) {
		switch (property) {
			case SCSetBodyPropertiesAction::MASS:
				if (body->get_mass() != value) {
					body->set_mass(value);
					let_set_off(machine, what_rests_on(all_shapes_in(body)));
				}
				break;
			case SCSetBodyPropertiesAction::LINEAR_DAMP:
				body->set_linear_damp(value);
				body->set_linear_damp_mode(Body::DAMP_MODE_REPLACE);
				break;
			case SCSetBodyPropertiesAction::ANGULAR_DAMP:
				body->set_angular_damp(value);
				body->set_angular_damp_mode(Body::DAMP_MODE_REPLACE);
				break;
			case SCSetBodyPropertiesAction::LOCK_ROTATION:
				if (body->is_lock_rotation_enabled() != lock_rotation) {
					body->set_lock_rotation_enabled(lock_rotation);
					let_set_off(machine, what_rests_on(all_shapes_in(body)));
				}
				break;
		}
	}

	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *body = nullptr) {
		warn_action_once(machine, action, index, SC_NAME("_warn_body_properties"), which, body);
	}
};

} // namespace

SC_NATIVES(body_properties) { register_native_action<SetBodyProperties>("set_body_properties"); }
