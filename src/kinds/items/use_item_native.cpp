// What Use Item does while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/items/items.h"
#include "kinds/items/use_item.h"

namespace {

struct UseItem final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const Ref<Resource> item = item_of(machine, action);
		if (item.is_null() && SC_SETTING(action, item_variable).operator StringName().is_empty()) {
			warn(machine, action, index, SCUseItemAction::NO_ITEM, item);
		}
		if (item.is_valid() && item->get(SC_NAME("used_up")).booleanize()) {
			use_up(machine, action, index, item);
		} else {
			set_off(machine, action, index, item);
		}
	}

private:
	static void warn(SCMachineBase *machine, Object *action, int index, SCUseItemAction::Problem which,
			const Ref<Resource> &item) {
		action->call(SC_NAME("_warn"), machine, index, (int)which, item);
	}

	static void use_up(SCMachineBase *machine, Object *action, int index, const Ref<Resource> &item) {
		Object *inventory = inventory_at(machine, SC_SETTING(action, bag_path), SCWhichInventory::ANY);
		if (!inventory) {
			warn(machine, action, index, SCUseItemAction::NO_INVENTORY, item);
			machine->finish(index);
			return;
		}
		if (!inventory->call(SC_NAME("has"), item, 1).booleanize()) {
			send_and_finish(machine, index, SC_SETTING(action, none_left_event));
			return;
		}
		const NodePath on_path = SC_SETTING(action, on_path);
		if (item->get(SC_NAME("leaves_the_bag")).booleanize()) {
			inventory->call(SC_NAME("take"), item, 1);
		}
		if (item->get(SC_NAME("when_used")).operator Array().is_empty()) {
			warn(machine, action, index, SCUseItemAction::CHANGES_NOTHING, item);
		}
		SCMachineBase *user = machine_at_path(machine, on_path);
		if (!user) {
			warn(machine, action, index, SCUseItemAction::NO_MACHINE, item);
			user = machine;
		}
		items_script().call(SC_NAME("use_up"), user, item);
		if (machine->still_here()) {
			machine->finish(index);
		}
	}

	/// item: null is never ready.
	static void set_off(SCMachineBase *machine, Object *action, int index, const Ref<Resource> &item) {
		const StringName charge_variable = SC_SETTING(action, charge_variable);
		const Variant charge = machine->get_value(charge_variable, 0.0);
		if (item.is_null() || (int64_t)item->get(SC_NAME("charge")) > as_number(charge)) {
			send_and_finish(machine, index, SC_SETTING(action, not_ready_event));
			return;
		}
		store(machine, charge_variable, charge.get_type() == Variant::INT ? Variant(0) : Variant(0.0));
		if (machine->still_here()) {
			machine->finish(index);
		}
		// The charge is spent, so it goes off in any case.
		machine->send_event(item->get(SC_NAME("use_event")), item);
	}
};

} // namespace

SC_NATIVES(use_item) { register_native_action<UseItem>("use_item"); }
