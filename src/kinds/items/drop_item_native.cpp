// What Drop Item does while a machine runs.
//
// A pickup joins the world with the item in it: one that frees itself when it is empty must not take the item along. What
// doesn't fit into the pickup stays where it was.
#include "kinds/action_shapes.h"
#include "kinds/items/drop_item.h"
#include "kinds/items/items.h"
#include "world/dungeon_floor.h"
#include "world/new_nodes.h"

namespace {

/// Without a scene being played, the machine itself is the pickup's home.
Node *home_of_pickup(SCMachineBase *machine) {
	Node *scene = scene_around(machine);
	return scene ? scene : machine;
}

Variant moved_by(const Variant &place, const Variant &offset) {
	return place.get_type() == Variant::VECTOR2 ? Variant((Vector2)place + to_vector2(offset))
												: Variant((Vector3)place + to_vector3(offset));
}

struct DropItem final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Object *from = inventory_at(machine, SC_SETTING(action, bag_path), SCWhichInventory::CARRIED);
		const Ref<Resource> item = item_of(machine, action);
		if (!from || item.is_null()) {
			warn(machine, action, index, from ? SCDropItemAction::NO_ITEM : SCDropItemAction::NO_INVENTORY,
					Ref<Resource>());
			machine->finish(index);
			return;
		}
		const StringName cannot_event = SC_SETTING(action, cannot_event),
						 dropped_event = SC_SETTING(action, dropped_event);
		const StringName store_pickup_in = SC_SETTING(action, store_pickup_in);
		Variant pickup;
		const bool is_down = drop(machine, action, index, from, item, pickup);
		if (is_down) {
			store(machine, store_pickup_in, pickup);
		}
		if (machine->still_here()) {
			send_and_finish(
					machine, index, is_down ? dropped_event : cannot_event, is_down ? Variant(item) : Variant());
		}
	}

private:
	static void warn(SCMachineBase *machine, Object *action, int index, SCDropItemAction::Problem which,
			const Ref<Resource> &item) {
		action->call(SC_NAME("_warn"), machine, index, (int)which, item);
	}

	/// Answers whether anything was dropped. The pickup may be gone by then: whoever takes the item can free it.
	static bool drop(SCMachineBase *machine, Object *action, int index, Object *from, const Ref<Resource> &item,
			Variant &r_pickup) {
		const Ref<PackedScene> scene = SC_SETTING(action, pickup_scene);
		if (scene.is_null()) {
			warn(machine, action, index, SCDropItemAction::NO_SCENE, item);
			return false;
		}
		int64_t how_many = how_many_of(machine, action);
		if (how_many < 1) {
			how_many = from->call(SC_NAME("count"), item);
		}
		if (how_many < 1 || !from->call(SC_NAME("has"), item, how_many).booleanize()) {
			return false;
		}
		const NodePath at_path = SC_SETTING(action, at_path);
		const Variant offset = SC_SETTING(action, offset);

		// Making the pickup can run its scripts.
		const uint64_t from_id = from->get_instance_id();
		Node *pickup = scene->instantiate();
		from = ObjectDB::get_instance(from_id);
		Object *into = inventory_on(pickup, SCWhichInventory::CARRIED);
		if (!into) {
			warn(machine, action, index, SCDropItemAction::NO_INVENTORY_IN_SCENE, item);
		}
		const int64_t dropped = into && from ? (int64_t)from->call(SC_NAME("move_to"), into, item, how_many) : 0;
		if (dropped == 0) {
			if (pickup) {
				memdelete(pickup);
			}
			return false;
		}

		Node *home = home_of_pickup(machine);
		const Node *at = node_for_path(machine, at_path);
		if (at && at->is_inside_tree()) {
			put_new_node(pickup, home, moved_by(node_position(at), offset));
		} else {
			warn(machine, action, index, SCDropItemAction::NO_PLACE, item);
		}
		SCFloorOfMaker(machine).take(pickup);
		r_pickup = add_child_when_free(home, pickup);
		return true;
	}
};

} // namespace

SC_NATIVES(drop_item) { register_native_action<DropItem>("drop_item"); }
