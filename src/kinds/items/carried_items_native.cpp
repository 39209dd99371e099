// What the kinds for what is carried do while a machine runs. How items stack and what fits is the inventories' business.
#include "kinds/action_shapes.h"
#include "kinds/items/carried_items.h"
#include "kinds/items/items.h"

#include <set>

namespace {

// ---- Add Item, Remove Item ----

/// Finds the inventory, the item and how many, or says what is missing and finishes.
struct InOrOut : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) final {
		using K = SCAddItemAction;
		Object *inventory = inventory_at(machine, SC_SETTING(action, bag_path), SCWhichInventory::ANY);
		const Ref<Resource> item = item_of(machine, action);
		const int64_t how_many = how_many_of(machine, action);
		const int problem = how_many < 1 ? K::TOO_FEW_ASKED : !inventory ? K::NO_INVENTORY : K::NO_ITEM;
		if (how_many < 1 || !inventory || item.is_null()) {
			action->call(SC_NAME("_warn"), machine, index, problem, how_many);
			machine->finish(index);
			return;
		}
		send_and_finish(machine, index, work(action, inventory, item, how_many));
	}

protected:
	/// Gives the event that tells how it went.
	virtual StringName work(Object *action, Object *inventory, const Ref<Resource> &item, int64_t how_many) = 0;
};

struct AddItem final : InOrOut {
	StringName work(Object *action, Object *inventory, const Ref<Resource> &item, int64_t how_many) override {
		const int64_t added = inventory->call(SC_NAME("add"), item, how_many);
		return added >= how_many ? SC_SETTING(action, added_event) : SC_SETTING(action, no_room_event);
	}
};

struct RemoveItem final : InOrOut {
	StringName work(Object *action, Object *inventory, const Ref<Resource> &item, int64_t how_many) override {
		if (!inventory->call(SC_NAME("has"), item, how_many).booleanize()) {
			return SC_SETTING(action, not_enough_event);
		}
		inventory->call(SC_NAME("take"), item, how_many);
		return SC_SETTING(action, removed_event);
	}
};

// ---- Count Item ----

struct CountItem final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		using K = SCCountItemAction;
		const auto warn = [&](K::Problem problem) { action->call(SC_NAME("_warn"), machine, index, (int)problem); };
		const int64_t counts = SC_SETTING(action, counts);
		const StringName store_in = SC_SETTING(action, store_in);
		Object *inventory = inventory_at(machine, SC_SETTING(action, bag_path), SCWhichInventory::ANY);
		if (!inventory) {
			warn(K::NO_INVENTORY);
		} else if (counts == K::STACKS_USED) {
			store(machine, store_in, stacks_in(inventory));
		} else if (counts == K::SLOTS_FREE) {
			const int64_t slots = inventory->get(SC_NAME("slots"));
			store(machine, store_in, slots < 1 ? -1 : std::max<int64_t>(slots - stacks_in(inventory), 0));
		} else if (const Ref<Resource> item = item_of(machine, action); item.is_valid()) {
			store(machine, store_in, (int64_t)inventory->call(SC_NAME("count"), item));
		} else {
			warn(K::NO_ITEM);
		}
		if (machine->still_here()) {
			machine->finish(index);
		}
	}

private:
	static int64_t stacks_in(Object *inventory) { return inventory->call(SC_NAME("stacks")); }
};

// ---- Move Item ----

struct MoveItem final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		using K = SCMoveItemAction;
		Object *from = inventory_at(machine, SC_SETTING(action, from_path), SCWhichInventory::ANY);
		// There is no usual place for things to go.
		const NodePath to_path = SC_SETTING(action, to_path);
		Object *to = to_path.is_empty() ? nullptr : inventory_at(machine, to_path, SCWhichInventory::ANY);
		const Ref<Resource> item = item_of(machine, action);
		const StringName store_moved_in = SC_SETTING(action, store_moved_in);
		const StringName moved_event = SC_SETTING(action, moved_event),
						 no_room_event = SC_SETTING(action, no_room_event);
		const bool lacks_item = item.is_null() && !SC_SETTING(action, item_variable).operator StringName().is_empty();
		if (!from || !to || lacks_item) {
			const bool lacks_inventory = !from || !to;
			action->call(SC_NAME("_warn"), machine, index, lacks_inventory ? K::NO_INVENTORY : K::NO_ITEM, !from);
			if (!lacks_inventory) {
				store(machine, store_moved_in, 0);
			}
			if (machine->still_here()) {
				machine->finish(index);
			}
			return;
		}
		int64_t moved = 0;
		bool is_all = false;
		if (item.is_null()) {
			moved = move_everything(from, to);
			is_all = (int64_t)from->call(SC_NAME("stacks")) == 0;
		} else {
			int64_t how_many = how_many_of(machine, action);
			if (how_many < 1) {
				how_many = from->call(SC_NAME("count"), item);
			}
			moved = from->call(SC_NAME("move_to"), to, item, how_many);
			is_all = how_many >= 1 && moved >= how_many;
		}
		store(machine, store_moved_in, moved);
		if (machine->still_here()) {
			send_and_finish(machine, index, is_all ? moved_event : no_room_event);
		}
	}

private:
	/// One item may fill several stacks.
	static int64_t move_everything(Object *from, Object *to) {
		int64_t moved = 0;
		std::set<String> seen;
		const Array held = from->get(SC_NAME("held")).operator Array().duplicate();
		for (const Variant &entry : held) {
			const Object *stack = live_object(entry);
			Object *item = stack ? live_object(stack->get(SC_NAME("item"))) : nullptr;
			if (item && seen.insert(item->call(SC_NAME("key"))).second) {
				moved += (int64_t)from->call(SC_NAME("move_to"), to, item, from->call(SC_NAME("count"), item));
			}
		}
		return moved;
	}
};

// ---- Sort Inventory ----

struct SortInventory final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (Object *inventory = inventory_at(machine, SC_SETTING(action, bag_path), SCWhichInventory::ANY)) {
			inventory->call(SC_NAME("sort_by"), SC_SETTING(action, order));
		} else {
			action->call(SC_NAME("_warn"), machine, index);
		}
		machine->finish(index);
	}
};

} // namespace

SC_NATIVES(carried_items) {
	register_native_action<AddItem>("add_item");
	register_native_action<RemoveItem>("remove_item");
	register_native_action<CountItem>("count_item");
	register_native_action<MoveItem>("move_item");
	register_native_action<SortInventory>("sort_bag");
}
