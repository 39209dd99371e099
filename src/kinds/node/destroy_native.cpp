// What Queue Free does while a machine runs.
#include "common/callable.h"
#include "common/ids.h"
#include "kinds/action_shapes.h"
#include "kinds/node/destroy.h"
#include "world/changed_parents.h"
#include "world/collision_shapes.h"
#include "world/passing.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>

namespace {

/// Whoever is in what goes can still get out, as a rider does, and is there again as soon as he enters the tree.
void switch_off(Node *node, const StringName &property, const Variant &off) {
	if (node->is_queued_for_deletion()) {
		node->set(property, off);
		return;
	}
	const uint64_t change = put_on(node, property, becomes(off), SHADES);
	node->connect(SC_NAME("tree_entered"), takes_off(node, change), Object::CONNECT_ONE_SHOT);
}

/// No ray or shape finds it any more, though it is there until the frame ends: who looks again at once finds what stands
/// behind it.
void leave_space(Node *node) {
	Array all = node->find_children("*", "", true, false);
	all.push_back(node);
	for (const Variant &each : all) {
		Node *other = live_node(each);
		if (TileMapLayer *tiles = Object::cast_to<TileMapLayer>(other)) {
			switch_off(tiles, SC_NAME("collision_enabled"), false);
			tiles->update_internals();
		} else if (other && (int64_t)other->get(SC_NAME("collision_layer"))) {
			switch_off(other, SC_NAME("collision_layer"), 0);
		}
	}
}

/// What rests on the node falls when it goes. Who has been told to get out of it does so first.
void remove(Node *node) {
	if (has_leaving_in_it(node)) {
		when_called(node, "Destroy: after who gets out", &remove).call_deferred();
	} else if (!node->is_queued_for_deletion()) {
		let_fall_what_rests_in(node);
		node->queue_free();
		leave_space(node);
	}
}

/// For the record of a scene, in which the node is gone already. A game that is loaded meanwhile takes the mark off, and then the
/// node stays. Copies of a node have its marks, too, but not its id.
uint64_t mark_as_going(Node *node) {
	return put_on(node, SC_NAME("metadata/_tallowmere_goes"), becomes((int64_t)node->get_instance_id()), COVERS);
}

struct Destroy final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const StringName group = SC_SETTING(action, group);
		const double delay = SC_SETTING(action, delay);
		Node *node = group.is_empty() ? node_for_path(machine, SC_SETTING(action, node_path)) : nullptr;
		if (!group.is_empty()) {
			remove_group(machine, action, group, delay);
		} else if (node && !is_root_window(node)) {
			remove_after(machine, action, node, delay);
		} else {
			action->call(SC_NAME("_warn_destroy"), machine, index);
		}
		machine->finish(index);
	}

private:
	static void remove_after(const SCMachineBase *machine, const Object *action, Node *node, double delay) {
		if (delay <= 0) {
			remove(node);
		} else {
			// Belongs to the action: when nobody knows its template any more, the node stays.
			const Callable later = when_called(action, "Destroy: after the delay",
					[id = node->get_instance_id(), mark = mark_as_going(node)](Object *) {
						if (Node *alive = is_on(mark) ? node_of(id) : nullptr) {
							remove(alive);
						}
					});
			call_after(machine, delay, later, runs_through_pause(machine));
		}
	}

	/// All but the machine and what it lies in.
	static void remove_group(SCMachineBase *machine, const Object *action, const StringName &group, double delay) {
		if (!machine->is_inside_tree()) {
			return;
		}
		const Array members = machine->get_tree()->get_nodes_in_group(group);
		for (int64_t i = 0; i < members.size(); i++) {
			Node *node = live_node(members[i]);
			if (node && node != machine && !node->is_ancestor_of(machine)) {
				remove_after(machine, action, node, delay);
			}
		}
	}
};

} // namespace

SC_NATIVES(destroy) { register_native_action<Destroy>("destroy"); }
