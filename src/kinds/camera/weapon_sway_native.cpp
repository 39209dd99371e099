// What Weapon Sway does while a machine runs.
#include "kinds/camera/added_offset.h"
#include "kinds/camera/weapon_sway.h"
#include "world/added_to_place.h"

#include <godot_cpp/core/math.hpp>

#include <algorithm>

namespace {

// On the held node, beside its offset and where it was left: how its parent was turned then.
const StringName &turn_key() { return SC_NAME("turn"); }

struct WeaponSway final : SCOffsetAction {
	using enum SCWeaponSwayAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (!node_to_move(machine, action, index)) {
			warn(machine, action, index, NO_NODE, nullptr);
		}
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Node3D *held = node_to_move(machine, action, index);
		const Node3D *holder = held ? Object::cast_to<Node3D>(held->get_parent()) : nullptr;
		if (!holder || !held->has_meta(sway_key()) || !(delta > 0)) {
			return;
		}
		const float amount = (float)finite_or_zero(SC_SETTING(action, amount));
		const float most = std::max((float)SC_SETTING(action, most), 0.0f);
		const double return_speed = SC_SETTING(action, return_speed);
		Dictionary sway = held->get_meta(sway_key());
		const Vector3 rest = place_without_sway(held, sway);
		const Basis now = holder->get_global_basis(), before = sway.get(turn_key(), now);
		const Vector3 turn = (before.inverse() * now).get_euler(EULER_ORDER_YXZ);
		Vector3 offset = sway.get(added_offset_key(), Vector3());
		offset += Vector3(Math::rad_to_deg(turn.y), -Math::rad_to_deg(turn.x), 0) * amount;
		offset = offset.limit_length(most) * (float)std::exp(-std::max(return_speed, 0.0) * delta);
		held->set_position(rest + offset);
		sway[added_offset_key()] = offset;
		sway[left_at_key()] = held->get_position();
		sway[turn_key()] = now;
	}

protected:
	void begin(SCMachineBase *machine, Object *action, int index, Node3D *held) override {
		const Node3D *holder = Object::cast_to<Node3D>(held->get_parent());
		if (!holder) {
			warn(machine, action, index, NOTHING_TURNS, held);
			return;
		}
		Dictionary sway;
		sway[added_offset_key()] = Vector3();
		sway[left_at_key()] = held->get_position();
		sway[turn_key()] = holder->get_global_basis();
		held->set_meta(sway_key(), sway);
	}

	void take_off(Node3D *held) override {
		if (held->has_meta(sway_key())) {
			held->set_position(place_without_sway(held, held->get_meta(sway_key())));
			held->remove_meta(sway_key());
		}
	}

private:
	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *held) {
		if (is_new_problem(machine, index, which)) {
			action->call(SC_NAME("_warn_sway"), machine, index, which, held);
		}
	}
};

} // namespace

SC_NATIVES(weapon_sway) { register_native_action<WeaponSway>("weapon_sway"); }
