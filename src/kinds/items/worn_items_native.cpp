// What Equip Item and Unequip Item do while a machine runs.
//
// When a number changes, whoever hears of it can fill the free place, or free an inventory. So every step looks whether it
// worked, and whatever doesn't find its place goes back to where it was.
#include "kinds/action_shapes.h"
#include "kinds/items/items.h"
#include "kinds/items/worn_items.h"

namespace {

/// An inventory that may be freed at any time.
class Inventory {
	const uint64_t id;

	Variant ask(const StringName &method, const Ref<Resource> &item) const {
		Object *inventory = ObjectDB::get_instance(id);
		return inventory ? inventory->call(method, item, 1) : Variant(0);
	}

public:
	explicit Inventory(const Object *inventory) : id(inventory->get_instance_id()) {}

	bool has_room_for(const Ref<Resource> &item) const {
		Object *inventory = ObjectDB::get_instance(id);
		return inventory && (int64_t)inventory->call(SC_NAME("room_for"), item) != 0;
	}
	void take(const Ref<Resource> &item) const { ask(SC_NAME("take"), item); }
	/// Answers whether it went in: only a number says that it didn't.
	bool add(const Ref<Resource> &item) const {
		const Variant added = ask(SC_NAME("add"), item);
		return !is_number(added) || (int64_t)added != 0;
	}
	/// Tells whose numbers an item in it has changed.
	void belongs_to(Object *machine, const Ref<Resource> &item) const {
		Object *inventory = ObjectDB::get_instance(id);
		if (inventory && machine) {
			inventory->call(SC_NAME("be_worn_by"), machine, item);
		}
	}
	/// For what came out of it a moment ago.
	void put_back(const Ref<Resource> &item) const {
		if (!add(item)) {
			ask(SC_NAME("put_back"), item);
		}
	}
};

/// Who wears things, and what they are carried in.
class Wearer {
	const Inventory worn, carried;
	const uint64_t changed;

	void change(const StringName &how, const Ref<Resource> &item) const {
		items_script().call(how, ObjectDB::get_instance(changed), item);
	}
	bool wear(const Ref<Resource> &item) const {
		if (!worn.add(item)) {
			return false;
		}
		change(SC_NAME("apply_changes"), item);
		worn.belongs_to(ObjectDB::get_instance(changed), item);
		return true;
	}
	void wear_again(const Ref<Resource> &item) const {
		if (!wear(item)) {
			carried.put_back(item);
		}
	}

public:
	/// machine: whose numbers change.
	Wearer(const Object *p_worn, const Object *p_carried, const SCMachineBase *machine) :
			worn(p_worn), carried(p_carried), changed(machine->get_instance_id()) {}

	bool take_off(const Ref<Resource> &item) const {
		if (!carried.has_room_for(item)) {
			return false;
		}
		worn.take(item);
		change(SC_NAME("undo_changes"), item);
		if (carried.add(item)) {
			return true;
		}
		wear_again(item);
		return false;
	}

	/// before: what is worn in its slot so far. The place that the item leaves counts for it.
	bool put_on(const Ref<Resource> &item, const Ref<Resource> &before) const {
		carried.take(item);
		if (before.is_null() || take_off(before)) {
			if (wear(item)) {
				return true;
			}
			if (before.is_valid()) {
				carried.take(before);
				wear_again(before);
			}
		}
		carried.put_back(item);
		return false;
	}
};

Ref<Resource> worn_in(Object *worn, const StringName &slot) {
	return Object::cast_to<Resource>(live_object(worn->call(SC_NAME("worn"), slot)));
}
/// The one that is meant by the item, with numbers of its own, or null.
Ref<Resource> found_in(Object *inventory, const Ref<Resource> &item) {
	return Object::cast_to<Resource>(live_object(inventory->call(SC_NAME("found"), item)));
}
bool has_slot(const Object *worn, const StringName &slot) {
	return worn->get(SC_NAME("slot_names")).operator Array().has(slot);
}
StringName slot_for(const Ref<Resource> &item) {
	return item.is_valid() ? StringName(item->get(SC_NAME("equips_to"))) : StringName();
}

// ---- Equip Item ----

struct EquipItem final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		using K = SCEquipItemAction;
		Object *worn = inventory_at(machine, SC_SETTING(action, worn_path), SCWhichInventory::WORN);
		Object *carried = inventory_at(machine, SC_SETTING(action, from_path), SCWhichInventory::CARRIED);
		const Ref<Resource> item = item_of(machine, action);
		if (!worn || !carried || item.is_null()) {
			const int problem = worn && carried ? K::NO_ITEM : K::NO_INVENTORY;
			action->call(SC_NAME("_warn"), machine, index, problem, !worn, Variant(), Variant());
			machine->finish(index);
			return;
		}
		const StringName equipped_event = SC_SETTING(action, equipped_event),
						 cannot_event = SC_SETTING(action, cannot_event);
		const Ref<Resource> on = put_on(machine, action, index, worn, carried, item);
		const bool is_on = on.is_valid();
		send_and_finish(machine, index, is_on ? equipped_event : cannot_event, is_on ? Variant(on) : Variant());
	}

private:
	/// What is worn now, or null.
	static Ref<Resource> put_on(SCMachineBase *machine, Object *action, int index, Object *worn, Object *carried,
			const Ref<Resource> &wanted) {
		using K = SCEquipItemAction;
		const StringName slot = slot_for(wanted);
		if (slot.is_empty() || !has_slot(worn, slot)) {
			action->call(SC_NAME("_warn"), machine, index, (int)K::NO_SLOT, false, wanted, worn);
			return Ref<Resource>();
		}
		const Ref<Resource> item = found_in(carried, wanted);
		if (item.is_null()) {
			return item;
		}
		const SCMachineBase *changed = machine_at_path(machine, SC_SETTING(action, on_path));
		if (!changed) {
			action->call(SC_NAME("_warn"), machine, index, (int)K::NO_MACHINE, false, item, Variant());
			return Ref<Resource>();
		}
		return Wearer(worn, carried, changed).put_on(item, worn_in(worn, slot)) ? item : Ref<Resource>();
	}
};

// ---- Unequip Item ----

struct UnequipItem final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		using K = SCUnequipItemAction;
		Object *worn = inventory_at(machine, SC_SETTING(action, worn_path), SCWhichInventory::WORN);
		Object *carried = inventory_at(machine, SC_SETTING(action, to_path), SCWhichInventory::CARRIED);
		if (!worn || !carried) {
			action->call(SC_NAME("_warn"), machine, index, (int)K::NO_INVENTORY, !worn, StringName(), Variant());
			machine->finish(index);
			return;
		}
		const StringName taken_off_event = SC_SETTING(action, taken_off_event),
						 cannot_event = SC_SETTING(action, cannot_event);
		const Ref<Resource> off = take_off(machine, action, index, worn, carried);
		const bool is_off = off.is_valid();
		send_and_finish(machine, index, is_off ? taken_off_event : cannot_event, is_off ? Variant(off) : Variant());
	}

private:
	/// What has come off, or null.
	static Ref<Resource> take_off(SCMachineBase *machine, Object *action, int index, Object *worn, Object *carried) {
		using K = SCUnequipItemAction;
		const StringName slot = SC_SETTING(action, slot);
		const Ref<Resource> wanted = slot.is_empty() ? item_of(machine, action) : Ref<Resource>();
		const StringName from_slot = slot.is_empty() ? slot_for(wanted) : slot;
		if (from_slot.is_empty()) {
			action->call(SC_NAME("_warn"), machine, index, (int)K::NO_SLOT_NAMED, false, from_slot, Variant());
		} else if (!has_slot(worn, from_slot)) {
			action->call(SC_NAME("_warn"), machine, index, (int)K::NO_SUCH_SLOT, false, from_slot, worn);
		}
		const SCMachineBase *changed = machine_at_path(machine, SC_SETTING(action, on_path));
		if (!changed) {
			action->call(SC_NAME("_warn"), machine, index, (int)K::NO_MACHINE, false, from_slot, Variant());
			return Ref<Resource>();
		}
		const Ref<Resource> item = worn_in(worn, from_slot);
		const bool is_wanted = item.is_valid() && (wanted.is_null() || found_in(worn, wanted) == item);
		return is_wanted && Wearer(worn, carried, changed).take_off(item) ? item : Ref<Resource>();
	}
};

} // namespace

SC_NATIVES(worn_items) {
	register_native_action<EquipItem>("equip_item");
	register_native_action<UnequipItem>("unequip_item");
}
