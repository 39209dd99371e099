// What Pick Item, Offer Item, Give Item and New Run do while a machine runs. Which items turned up is the add-on's business.
#include "kinds/action_shapes.h"
#include "kinds/items/found_items.h"
#include "kinds/items/items.h"
#include "sc_machine.h"

namespace {

// ---- Pick Item, Offer Item ----

struct ChoosesItem : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) final {
		const StringName store_in = SC_SETTING(action, store_in), none_left_event = SC_SETTING(action, none_left_event);
		const Variant chosen = choose(action);
		if (store_in.is_empty()) {
			action->call(SC_NAME("_warn"), machine, index);
		} else {
			machine->set_value(store_in, chosen);
		}
		if (machine->still_here()) {
			send_and_finish(machine, index, is_null_or_freed(chosen) ? none_left_event : StringName());
		}
	}

protected:
	virtual Variant choose(Object *action) = 0;
};

struct PickItem final : ChoosesItem {
	Variant choose(Object *action) override {
		const bool not_seen = SC_SETTING(action, not_seen_this_run);
		return items_script().call(SC_NAME("pick"), SC_SETTING(action, items), rarity_weights(action), not_seen);
	}
};

struct OfferItem final : ChoosesItem {
	Variant choose(Object *action) override {
		const Array items = SC_SETTING(action, items);
		const bool not_taken = SC_SETTING(action, not_taken_this_run);
		Array left = items.duplicate();
		left.clear();
		for (const Variant &item : items) {
			if (live_object(item) && !(not_taken && items_script().call(SC_NAME("was_given"), item).booleanize())) {
				left.push_back(item);
			}
		}
		// An offer doesn't count as having turned up.
		return items_script().call(SC_NAME("pick"), left, rarity_weights(action), false, false);
	}
};

// ---- Give Item ----

struct GiveItem final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		using K = SCGiveItemAction;
		const Ref<Resource> item = item_of(machine, action);
		const NodePath path = SC_SETTING(action, machine_path);
		SCMachineBase *taker =
				path.is_empty() ? machine : SCMachine::machine_of_or_above(machine_node_at(machine, path));
		if (!taker || item.is_null()) {
			action->call(SC_NAME("_warn"), machine, index, (int)(taker ? K::NO_ITEM : K::NO_MACHINE));
			machine->finish(index);
			return;
		}
		const bool gives = (int)SC_SETTING(action, what) == K::GIVE;
		const StringName item_event = gives ? (StringName)SC_SETTING(action, item_event) : StringName();
		items_script().call(gives ? SC_NAME("give") : SC_NAME("take_away"), taker, item);
		send_and_finish(machine, index, item_event, item);
	}
};

// ---- New Run ----

struct NewRun final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		items_script().call(SC_NAME("new_run"));
		machine->finish(index);
	}
};

} // namespace

SC_NATIVES(found_items) {
	register_native_action<PickItem>("pick_item");
	register_native_action<OfferItem>("offer_item");
	register_native_action<GiveItem>("give_item");
	register_native_action<NewRun>("new_run");
}
