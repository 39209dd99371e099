// What Get Contact does while a machine runs.
//
// What a body was touching is remembered on the body itself, for each machine and action: so a crate that rests on the
// floor doesn't hit it again when its state begins anew.
#include "common/twins.h"
#include "kinds/action_shapes.h"
#include "kinds/physics/looking.h"
#include "kinds/physics/touches.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/physics_direct_body_state2d.hpp>
#include <godot_cpp/classes/physics_direct_body_state3d.hpp>
#include <godot_cpp/classes/physics_server2d.hpp>
#include <godot_cpp/classes/physics_server3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>

#include <algorithm>
#include <vector>

namespace {

/// One thing that the body touches, all their points taken together.
template <typename V>
struct Contact {
	Node *node;
	uint64_t id;
	/// At which they came together where that was fastest.
	double speed;
	V places;
	V normals;
	int points;
};

PhysicsDirectBodyState2D *state_of(const RigidBody2D *body) {
	return PhysicsServer2D::get_singleton()->body_get_direct_state(body->get_rid());
}
PhysicsDirectBodyState3D *state_of(const RigidBody3D *body) {
	return PhysicsServer3D::get_singleton()->body_get_direct_state(body->get_rid());
}

template <typename V, typename State>
void add_contacts(State *state, const StringName &group, std::vector<Contact<V>> &r_contacts) {
	for (int i = 0; i < state->get_contact_count(); i++) {
		Node *node = node_that_counts(state->get_contact_collider_object(i), group);
		if (!node) {
			continue;
		}
		const V normal = state->get_contact_local_normal(i);
		const V approach =
				state->get_contact_collider_velocity_at_position(i) - state->get_contact_local_velocity_at_position(i);
		auto contact = std::find_if(
				r_contacts.begin(), r_contacts.end(), [&](const Contact<V> &each) { return each.node == node; });
		if (contact == r_contacts.end()) {
			contact = r_contacts.insert(contact, {node, node->get_instance_id(), 0, V(), V(), 0});
		}
		contact->speed = std::max(contact->speed, (double)approach.dot(normal));
		contact->places += state->get_contact_local_position(i);
		contact->normals += normal;
		contact->points++;
	}
}

/// The ids of what the action counted on this body at its last reading. It is the body that keeps them; the action's memory
/// only saves looking them up in every tick.
Dictionary known_to(SCMachineBase *machine, const Object *action, int index, Object *body, bool &r_is_first) {
	Dictionary memory = machine->slot(index);
	const Variant id = body->get_instance_id();
	if (memory.get(SC_NAME("known_on"), Variant()) == id) {
		return memory[SC_NAME("known")];
	}
	const StringName &name = SC_NAME("tallowmere_touching");
	if (!body->has_meta(name)) {
		body->set_meta(name, Dictionary());
	}
	Dictionary of_all = body->get_meta(name);
	const String key = vformat("%d:%d", machine->get_instance_id(), action->get_instance_id());
	r_is_first = !of_all.has(key);
	if (r_is_first) {
		of_all[key] = Dictionary();
	}
	memory[SC_NAME("known_on")] = id;
	memory[SC_NAME("known")] = of_all[key];
	return of_all[key];
}

struct GetContact final : SCNativeAction {
	using Kind = SCGetContactAction;

	template <typename V>
	static void tell(
			SCMachineBase *machine, Object *action, int index, Object *body, const std::vector<Contact<V>> &contacts) {
		bool is_first = false;
		Dictionary known = known_to(machine, action, index, body, is_first);

		// What is new goes first, then what came fastest.
		const Contact<V> *chosen = nullptr;
		bool is_hit = false;
		for (const Contact<V> &each : contacts) {
			const bool is_new = !is_first && !known.has(each.id);
			if (!chosen || is_new > is_hit || (is_new == is_hit && each.speed > chosen->speed)) {
				chosen = &each;
				is_hit = is_new;
			}
		}
		if (is_first || is_hit || known.size() != (int64_t)contacts.size()) {
			known.clear();
			for (const Contact<V> &each : contacts) {
				known[each.id] = true;
			}
		}

		const StringName node_in = SC_SETTING(action, store_node_in), speed_in = SC_SETTING(action, store_speed_in);
		if (chosen) {
			tell_of_findings(machine, is_hit ? (StringName)SC_SETTING(action, hit_event) : StringName(),
					{{node_in, chosen->node},
							{SC_SETTING(action, store_point_in), chosen->places / (float)chosen->points},
							{SC_SETTING(action, store_normal_in), chosen->normals.normalized()},
							{speed_in, chosen->speed}});
			return;
		}
		store_no_node(machine, node_in);
		if (!speed_in.is_empty() && !Math::is_zero_approx(as_number(machine->get_value(speed_in)))) {
			store(machine, speed_in, 0.0);
		}
	}

	template <typename Body>
	static void read(SCMachineBase *machine, Object *action, int index, Body *body) {
		using V = decltype(body->get_linear_velocity());
		auto *state = state_of(body);
		if (!state) {
			return;
		}
		// Kept, so that no tick takes memory for it. Nothing reads it any more once other code may run.
		static std::vector<Contact<V>> contacts;
		contacts.clear();
		add_contacts(state, SC_SETTING(action, only_group), contacts);
		tell(machine, action, index, body, contacts);
	}

	/// The engine records a body's contacts only once it is asked to, so the first reading may have to wait for that.
	/// False for what is no rigid body.
	static bool read_when_known(SCMachineBase *machine, Object *action, int index, Node *node) {
		return with_twin<RigidBody2D, RigidBody3D>(node, [&](auto *body) {
			if (record_contacts(body)) {
				body->set_sleeping(false);
			}
			if (!knows_contacts(body)) {
				return;
			}
			const bool is_once = !runs_every_frame(action);
			read(machine, action, index, body);
			if (is_once) {
				machine->finish(index);
			}
		});
	}

	static bool has_use(Object *action) {
		const StringName uses[] = {SC_SETTING(action, store_node_in), SC_SETTING(action, store_point_in),
				SC_SETTING(action, store_normal_in), SC_SETTING(action, store_speed_in), SC_SETTING(action, hit_event)};
		return std::any_of(std::begin(uses), std::end(uses), [](const StringName &each) { return !each.is_empty(); });
	}

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const bool is_rigid = Object::cast_to<RigidBody2D>(node) || Object::cast_to<RigidBody3D>(node);
		if (is_rigid && has_use(action)) {
			read_when_known(machine, action, index, node);
			return;
		}
		const int which = is_rigid ? Kind::NOTHING_TO_STORE : Kind::NO_RIGID_BODY;
		action->call(SC_NAME("_warn_contact"), machine, index, which, node);
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if (!runs_every_frame(action) && machine->is_finished(index)) {
			return;
		}
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		if (!read_when_known(machine, action, index, node)) {
			machine->finish(index);
		}
	}
};

} // namespace

SC_NATIVES(get_contact) { register_native_action<GetContact>("get_contact"); }
