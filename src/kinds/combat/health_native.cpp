// What Heal and Hurt do while a machine runs.
#include "common/ids.h"
#include "kinds/action_shapes.h"
#include "kinds/combat/health.h"
#include "sc_machine.h"
#include "world/hits.h"

namespace {

struct Hurt final : SCRepeatingAction {
	using enum SCHurtAction::Problem;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		Node *target = node_for_path(machine, SC_SETTING(action, target_path));
		Object *hurt_box = target ? hurt_box_of(target) : nullptr;
		const double damage = SC_SETTING(action, damage);
		if (!hurt_box || !(damage > 0)) {
			const int problem = !target ? NO_TARGET : !hurt_box ? NO_HURT_BOX : NO_DAMAGE;
			warn_action_once(machine, action, index, SC_NAME("_warn_hurt"), problem, target);
			return;
		}
		const NodePath by = SC_SETTING(action, attacker_path);
		Node *attacker = by.is_empty() ? nullptr : machine_node_at(machine, by);
		hurt_box->call(SC_NAME("take_hit"), damage, attacker, SC_SETTING(action, knockback));
	}
};

struct Heal final : SCRepeatingAction {
	using enum SCHealAction::Problem;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		Node *target = node_for_path(machine, SC_SETTING(action, target_path));
		Object *hurt_box = target ? hurt_box_of(target) : nullptr;
		const double amount = SC_SETTING(action, amount);
		StringName health;
		const auto warn = [&](int problem) {
			warn_action_once(machine, action, index, SC_NAME("_warn_heal"), problem, target, health);
		};
		if (!hurt_box || !(amount > 0)) {
			return warn(!target ? NO_TARGET : !hurt_box ? NO_HURT_BOX : NO_AMOUNT);
		}
		SCMachineBase *keeper = Object::cast_to<SCMachineBase>(live_object(hurt_box->call(SC_NAME("machine"))));
		health = hurt_box->get(SC_NAME("health_variable"));
		if (!keeper || !keeper->has_value(health)) {
			return warn(NO_HEALTH);
		}
		const double now = as_number(keeper->get_value(health));
		if (now <= 0 && !(bool)SC_SETTING(action, revives)) {
			return warn(BEATEN);
		}
		const Variant highest = keeper->limits_of(health)[1];
		if (highest.get_type() == Variant::NIL) {
			warn(NO_MAX);
		}
		give(keeper, hurt_box, health, now, amount, highest, SC_SETTING(action, healed_event));
	}

private:
	static void give(SCMachineBase *keeper, Object *hurt_box, const StringName &health, double now, double amount,
			const Variant &highest, const StringName &event) {
		const bool is_whole = keeper->get_value(health).get_type() == Variant::INT;
		const auto fitted = [is_whole](double number) {
			return is_whole ? Variant(whole_number(number)) : Variant(number);
		};
		double healed = now + (is_whole ? (double)std::max<int64_t>(nearest_whole(amount), 1) : amount);
		if (highest.get_type() != Variant::NIL) {
			healed = std::min(healed, (double)fitted(as_number(highest)));
		}
		if (healed <= now) {
			return;
		}
		if (now <= 0) {
			hurt_box->call(SC_NAME("be_safe"));
		}
		// Whoever watches the health may free its machine.
		const uint64_t id = keeper->get_instance_id();
		keeper->set_value(health, fitted(healed));
		if (const SCMachineBase *alive = node_of<SCMachineBase>(id)) {
			SCMachine::tell(alive->get_parent(), event, fitted(healed - now));
		}
	}
};

} // namespace

SC_NATIVES(health) {
	register_native_action<Hurt>("hurt");
	register_native_action<Heal>("heal");
}
