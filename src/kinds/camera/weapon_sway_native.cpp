// What Weapon Sway does while a machine runs.
#include "kinds/camera/added_offset.h"
#include "kinds/camera/weapon_sway.h"

#include <godot_cpp/core/math.hpp>

#include <algorithm>

namespace {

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
		if (!holder || !(delta > 0)) {
			if (held && !holder) {
				warn(machine, action, index, NOTHING_TURNS, held);
			}
			return;
		}
		const float amount = (float)finite_or_zero(SC_SETTING(action, amount));
		const float most = std::max((float)SC_SETTING(action, most), 0.0f);
		const double return_speed = SC_SETTING(action, return_speed);
		Dictionary memory = machine->slot(index);
		const Basis now = holder->get_global_basis(), before = memory.get(SC_NAME("turn"), now);
		const Vector3 turn = (before.inverse() * now).get_euler(EULER_ORDER_YXZ);
		Vector3 offset = memory.get(SC_NAME("offset"), Vector3());
		offset += Vector3(Math::rad_to_deg(turn.y), -Math::rad_to_deg(turn.x), 0) * amount;
		offset = offset.limit_length(most) * (float)std::exp(-std::max(return_speed, 0.0) * delta);
		memory[SC_NAME("offset")] = offset;
		memory[SC_NAME("turn")] = now;
		notice_new_place(held);
		add(machine, index, offset);
	}

protected:
	void let_go(Node3D *held) override { notice_new_place(held); }

private:
	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *held) {
		warn_action_once(machine, action, index, SC_NAME("_warn_sway"), which, held);
	}
};

} // namespace

SC_NATIVES(weapon_sway) { register_native_action<WeaponSway>("weapon_sway"); }
