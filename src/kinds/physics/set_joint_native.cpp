// What Set Joint does while a machine runs.
#include "common/helper_of.h"
#include "kinds/action_shapes.h"
#include "kinds/physics/set_joint.h"
#include "world/given.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/joint2d.hpp>
#include <godot_cpp/classes/joint3d.hpp>
#include <godot_cpp/classes/physics_body2d.hpp>
#include <godot_cpp/classes/physics_body3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>

#include <array>

namespace {

// ---- Joints ----

bool is_joint(const Node *node) { return Object::cast_to<Joint2D>(node) || Object::cast_to<Joint3D>(node); }

Node *first_joint_under(const Node *above) {
	for (int i = 0; above && i < above->get_child_count(); i++) {
		Node *child = above->get_child(i);
		if (Node *joint = is_joint(child) ? child : first_joint_under(child)) {
			return joint;
		}
	}
	return nullptr;
}

/// Joints don't agree on the names of their values, so there are up to two for each.
using Names = std::array<StringName, 2>;

StringName property_on(const Node *joint, int wanted) {
	static const auto &names = *new std::array<Names, SCSetJointAction::DISABLE_COLLISION + 1>{{
			{"bias", "params/bias"},
			{"softness"},
			{"length"},
			{"rest_length"},
			{"stiffness"},
			{"damping", "params/damping"},
			{"angular_limit_lower", "angular_limit/lower"},
			{"angular_limit_upper", "angular_limit/upper"},
			{"motor_target_velocity", "motor/target_velocity"},
			{"angular_limit_enabled", "angular_limit/enable"},
			{"motor_enabled", "motor/enable"},
			{"disable_collision", "exclude_nodes_from_collision"},
	}};
	if (joint && wanted >= 0 && wanted < (int)names.size()) {
		for (const StringName &name : names[(size_t)wanted]) {
			if (!name.is_empty() && joint->get(name).get_type() != Variant::NIL) {
				return name;
			}
		}
	}
	return StringName();
}

// ---- Who hangs on a joint ----

using Sides = std::array<Node *, 2>;

const StringName &side_name(int side) { return side == 0 ? SC_NAME("node_a") : SC_NAME("node_b"); }
NodePath held_path(const Node *joint, int side) { return joint->get(side_name(side)); }
Node *held_body(const Node *joint, int side) {
	const NodePath path = held_path(joint, side);
	return path.is_empty() ? nullptr : joint->get_node_or_null(path);
}
Array held_paths(const Node *joint) { return Array::make(held_path(joint, 0), held_path(joint, 1)); }
Array held_bodies(const Node *joint) { return Array::make(held_body(joint, 0), held_body(joint, 1)); }

/// The bodies that a joint last let go.
const StringName &let_go_key() { return SC_NAME("_sc_joint_let_go"); }

/// On one that was tied while the game ran: see as_tied. It has to be tied anew when a scene has put its bodies back.
const StringName &tied_key() { return SC_NAME("tallowmere_tied"); }

/// Where a joint finds it: a body in 2D where the physics has it, which its node tells a step later.
Variant place_for_joint(const Node *node) {
	if (const PhysicsBody2D *flat = Object::cast_to<PhysicsBody2D>(node)) {
		return PhysicsServer2D::get_singleton()->body_get_state(flat->get_rid(), PhysicsServer2D::BODY_STATE_TRANSFORM);
	}
	return node ? node->get(SC_NAME("global_transform")) : Variant();
}

/// Whom a joint holds, and how Node A, Node B and the joint itself stand.
Array as_tied(const Node *joint) {
	Array tied = held_paths(joint);
	tied.append_array(Array::make(
			place_for_joint(held_body(joint, 0)), place_for_joint(held_body(joint, 1)), place_for_joint(joint)));
	return tied;
}

/// The engine ties a joint as soon as it knows both bodies.
void tie(Node *joint) {
	const NodePath second = held_path(joint, 1);
	joint->set(side_name(1), NodePath());
	joint->set(side_name(1), second);
}

/// A joint's anchors, its length and its limits count from how all stood as it was tied. So they stand like that for a moment,
/// around the body that isn't moved, or in the world where there is none.
template <typename Rigid>
void tie_as_before(auto *joint, const Array &tied) {
	using Place = decltype(joint->get_global_transform());
	const auto then = [&tied](int which) { return (Place)tied[2 + which]; };
	const int moved = Object::cast_to<Rigid>(held_body(joint, 1)) ? 1 : 0, still = 1 - moved;
	Rigid *body = Object::cast_to<Rigid>(held_body(joint, moved));
	if (!body) {
		tie(joint);
		return;
	}
	const Node *other = held_body(joint, still);
	const Place way = other ? (Place)other->get(SC_NAME("global_transform")) * then(still).affine_inverse() : Place();
	const Place body_now = body->get_global_transform(), joint_now = joint->get_transform();
	body->set_global_transform(way * then(moved));
	joint->set_global_transform(way * then(2));
	put_in_physics(body);
	tie(joint);
	body->set_global_transform(body_now);
	joint->set_transform(joint_now);
	put_in_physics(body);
}

void tie_anew(Node *joint) {
	if (!is_joint(joint)) {
		return;
	}
	for (int side = 0; side < 2; side++) {
		put_in_physics(held_body(joint, side));
	}
	const Variant noted = joint->get_meta(tied_key(), Variant());
	Array tied = noted.get_type() == Variant::ARRAY ? (Array)noted : Array();
	// Somebody else may have tied it since.
	if (tied.size() != 5 || tied.slice(0, 2) != held_paths(joint)) {
		tied = as_tied(joint);
		joint->set_meta(tied_key(), tied);
	}
	if (Joint2D *flat = Object::cast_to<Joint2D>(joint)) {
		tie_as_before<RigidBody2D>(flat, tied);
	} else {
		tie_as_before<RigidBody3D>(Object::cast_to<Joint3D>(joint), tied);
	}
}

void let_go(Node *joint) {
	const TypedArray<NodePath> held = held_paths(joint);
	if (!NodePath(held[0]).is_empty() || !NodePath(held[1]).is_empty()) {
		joint->set_meta(let_go_key(), held);
	}
	joint->set(side_name(0), NodePath());
	joint->set(side_name(1), NodePath());
}

struct SetJoint final : SCNativeAction {
	using enum SCSetJointAction::Change;
	using enum SCSetJointAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (Node *joint = find_joint(machine, action, index)) {
			const int change = SC_SETTING(action, change);
			if (change == SET_VALUE) {
				set_value(machine, action, index, joint);
			} else if (change == CONNECT || change == DISCONNECT) {
				Array bodies = held_bodies(joint);
				if (change == CONNECT) {
					const Array before = held_paths(joint);
					connect(machine, action, index, joint);
					if (held_paths(joint) != before) {
						joint->set_meta(tied_key(), as_tied(joint));
					}
				} else {
					let_go(joint);
				}
				bodies.append_array(held_bodies(joint));
				let_set_off(machine, bodies);
			}
		}
		if (!repeats(action)) {
			machine->finish(index);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if (!repeats(action)) {
			machine->finish(index);
		} else if (Node *joint = find_joint(machine, action, index)) {
			set_value(machine, action, index, joint);
		}
	}

private:
	static bool repeats(Object *action) {
		return (int)SC_SETTING(action, change) == SET_VALUE && runs_every_frame(action);
	}

	/// The joint that was picked, or the first one on the target, which it then keeps to.
	static Node *find_joint(SCMachineBase *machine, Object *action, int index) {
		const NodePath path = SC_SETTING(action, joint_path);
		Node *node = path.is_empty() ? machine_target(machine) : machine_node_at(machine, path);
		if (is_joint(node)) {
			return node;
		}
		if (node && path.is_empty()) {
			Dictionary memory = machine->slot(index);
			Node *joint = live_node(memory.get(SC_NAME("joint"), Variant()));
			if (!joint || !node->is_ancestor_of(joint)) {
				joint = first_joint_under(node);
				memory[SC_NAME("joint")] = joint;
			}
			if (joint) {
				return joint;
			}
		}
		warn(machine, action, index, NO_JOINT);
		return nullptr;
	}

	static void connect(SCMachineBase *machine, Object *action, int index, Node *joint) {
		const std::array<NodePath, 2> paths = {SC_SETTING(action, node_a_path), SC_SETTING(action, node_b_path)};
		const bool is_flat = Object::cast_to<Joint2D>(joint);
		Sides picked = {};
		for (int side = 0; side < 2; side++) {
			if (paths[(size_t)side].is_empty()) {
				continue;
			}
			Node *body = machine_node_at(machine, paths[(size_t)side]);
			if (is_flat ? !Object::cast_to<PhysicsBody2D>(body) : !Object::cast_to<PhysicsBody3D>(body)) {
				warn(machine, action, index, NO_BODY, joint, body, side);
				return;
			}
			picked[(size_t)side] = body;
		}
		if (!picked[0] && !picked[1]) {
			connect_again(machine, action, index, joint);
			return;
		}

		const Node *first = picked[0] ? picked[0] : held_body(joint, 0);
		if (Node *second = picked[1] ? picked[1] : held_body(joint, 1); first == second) {
			warn(machine, action, index, SAME_BODY, joint, second);
			return;
		}
		for (int side = 0; side < 2; side++) {
			if (Node *body = picked[(size_t)side]) {
				joint->set(side_name(side), joint->get_path_to(body));
			}
		}
		if (is_flat && (held_path(joint, 0).is_empty() || held_path(joint, 1).is_empty())) {
			warn(machine, action, index, ONLY_ONE_BODY, joint);
		}
	}

	static void connect_again(SCMachineBase *machine, Object *action, int index, Node *joint) {
		const Array before = joint->get_meta(let_go_key(), Array());
		if (before.size() != 2) {
			warn(machine, action, index, HELD_NOTHING, joint);
			return;
		}
		joint->set(side_name(0), before[0]);
		joint->set(side_name(1), before[1]);
	}

	static void set_value(SCMachineBase *machine, Object *action, int index, Node *joint) {
		using K = SCSetJointAction;
		const int value = SC_SETTING(action, value);
		const double amount = SC_SETTING(action, amount);
		const StringName property = property_on(joint, value);
		bool is_new = false;
		if (property.is_empty()) {
			warn(machine, action, index, NO_SUCH_VALUE, joint);
		} else if (K::is_switch(value)) {
			is_new = set_anew(joint, property, SC_SETTING(action, enabled));
		} else if (K::is_angle(value)) {
			is_new = set_anew(joint, property, Math::deg_to_rad(amount));
			is_new |= set_anew(joint, property_on(joint, K::switch_of(value)), true);
		} else {
			is_new = set_anew(joint, property, amount);
		}
		const bool is_brake = value == K::MOTOR_TARGET_VELOCITY && amount == 0;
		if (is_new && !is_brake) {
			let_set_off(machine, held_bodies(joint));
		}
	}

	/// Whether the joint had another value. Bodies that sleep wouldn't notice that a motor runs, but one that is set on
	/// every frame must let them sleep. The engine keeps a joint's numbers in single precision, and writing one wakes
	/// them.
	static bool set_anew(Node *joint, const StringName &property, const Variant &value) {
		const Variant before = joint->get(property);
		if ((float)as_number(before) == (float)as_number(value)) {
			return false;
		}
		joint->set(property, value);
		return joint->get(property) != before;
	}

	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *joint = nullptr,
			Node *body = nullptr, int side = 0) {
		warn_action_once(machine, action, index, SC_NAME("_warn_set_joint"), which, joint, body, side);
	}
};

Variant first_joint_helper(const Array &arguments) {
	ERR_FAIL_COND_V(arguments.size() != 1, Variant());
	return first_joint_under(live_node(arguments[0]));
}
Variant property_on_helper(const Array &arguments) {
	ERR_FAIL_COND_V(arguments.size() != 2, String());
	return String(property_on(live_node(arguments[0]), arguments[1]));
}

} // namespace

SC_NATIVES(set_joint) {
	register_native_action<SetJoint>("set_joint");
	register_native_helper("set_joint_first_joint", &first_joint_helper);
	register_native_helper("tie_anew", &helper_of<&tie_anew>);
	register_native_helper("set_joint_property_on", &property_on_helper);
}
