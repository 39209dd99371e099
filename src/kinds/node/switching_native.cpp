// What Enable Node and Set Process Mode do while a machine runs.
//
// A node that is switched off keeps a record of how it was: its process mode, which of its nodes were visible, and what
// its bodies and areas did when disabled, the last two by instance id. Hiding, showing and stopping nodes can run the
// game's own code, so nodes are looked up again after each of them.
#include "common/callable.h"
#include "common/loops.h"
#include "common/twins.h"
#include "kinds/lasting_changes.h"
#include "kinds/node/switching.h"
#include "kinds/shapes.h"
#include "sc_machine.h"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

#include <algorithm>
#include <vector>

namespace {

const StringName &record_key() { return SC_NAME("tallowmere_enable_node"); }

Node *node_of(uint64_t id) { return Object::cast_to<Node>(ObjectDB::get_instance(id)); }

// ---- What is seen of a node ----

bool can_be_hidden(const Node *node) { return node->get(SC_NAME("visible")).get_type() == Variant::BOOL; }

/// The node itself; for one that can't be hidden, the topmost ones below it that can.
void collect_shown(const Node *node, std::vector<uint64_t> &r_ids) {
	if (can_be_hidden(node)) {
		r_ids.push_back(node->get_instance_id());
		return;
	}
	for (int i = 0; i < node->get_child_count(); i++) {
		collect_shown(node->get_child(i), r_ids);
	}
}

/// Hides them, and tells which were visible.
Dictionary hide_all(const Node *node) {
	std::vector<uint64_t> ids;
	collect_shown(node, ids);
	Dictionary visible;
	for (const uint64_t id : ids) {
		if (Node *each = node_of(id)) {
			note_lasting_change(each, SC_NAME("visible"));
			visible[(int64_t)id] = each->get(SC_NAME("visible")).booleanize();
			each->set(SC_NAME("visible"), false);
		}
	}
	return visible;
}

// ---- The physics world ----

/// Bodies that rested on what has gone fall. They are looked for once, however much is switched off in one frame.
class WakeSleepers final : public SCCallable {
	static inline uint64_t awaited_in = 0;

	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		awaited_in = 0;
		Window *root = static_cast<SceneTree *>(owner)->get_root();
		if (!root) {
			// The game is over.
			return;
		}
		for (const StringName &type : {RigidBody2D::get_class_static(), RigidBody3D::get_class_static()}) {
			for (const Variant &each : Array(root->find_children("*", type, true, false))) {
				with_twin<RigidBody2D, RigidBody3D>(each, [](auto *body) {
					if (body->is_sleeping()) {
						body->set_sleeping(false);
					}
				});
			}
		}
	}

	explicit WakeSleepers(const SceneTree *tree) : SCCallable(tree, "Enable Node: wake sleepers") {}

public:
	static void at_end_of_frame(const SceneTree *tree) {
		if (std::exchange(awaited_in, tree->get_instance_id()) != tree->get_instance_id()) {
			Callable(memnew(WakeSleepers(tree))).call_deferred();
		}
	}
};

/// Lets the bodies and areas of a disabled node go out of the world, and tells what they did before.
Dictionary leave_world(Node *node) {
	Array all = node->find_children("*", "", true, false);
	all.push_front(node);
	Dictionary modes;
	bool any = false;
	for (const Variant &each : all) {
		any |= with_twin<CollisionObject2D, CollisionObject3D>(each, [&](auto *object) {
			// One with a process mode of its own goes on, and stays.
			const auto mode = object->get_disable_mode();
			if (mode != 0 && !(object->is_inside_tree() && object->can_process())) {
				modes[(int64_t)object->get_instance_id()] = (int64_t)mode;
				object->set_disable_mode(object->DISABLE_MODE_REMOVE);
			}
		});
	}
	if (any && node->is_inside_tree()) {
		WakeSleepers::at_end_of_frame(node->get_tree());
	}
	return modes;
}

// ---- Off and on ----

/// Empty when the node has none.
Array record_of(const Node *node) {
	const Variant held = node->get_meta(record_key(), Array());
	const Array record = held.get_type() == Variant::ARRAY ? Array(held) : Array();
	const bool is_whole = record.size() == 3 && record[0].get_type() == Variant::INT &&
			record[1].get_type() == Variant::DICTIONARY && record[2].get_type() == Variant::DICTIONARY;
	return is_whole ? record : Array();
}

void switch_off(Node *node) {
	if (node->get_process_mode() == Node::PROCESS_MODE_DISABLED && !record_of(node).is_empty()) {
		return;
	}
	const uint64_t id = node->get_instance_id();
	const Dictionary visible = hide_all(node);
	if (!node_of(id)) {
		return;
	}
	const int64_t mode = node->get_process_mode();
	node->set_process_mode(Node::PROCESS_MODE_DISABLED);
	if (node_of(id)) {
		node->set_meta(record_key(), Array::make(mode, visible, leave_world(node)));
	}
}

/// A copy of a switched-off node has the first one's record, and so has one from a scene that was saved meanwhile.
bool is_about(const Array &ids, const Node *node) {
	return std::any_of(begin(ids), end(ids), [node](const Variant &id) {
		Node *each = node_of((int64_t)id);
		return each && is_at_or_under(each, node);
	});
}

void give_back(const Dictionary &values, const StringName &property) {
	for (const Variant &id : values.keys()) {
		if (Object *object = ObjectDB::get_instance((int64_t)id)) {
			object->set(property, values[id]);
		}
	}
}

void switch_on(Node *node) {
	const Array record = record_of(node);
	node->remove_meta(record_key());
	Dictionary visible;
	Dictionary disable_modes;
	int64_t mode = Node::PROCESS_MODE_INHERIT;
	if (record.is_empty()) {
		if (can_be_hidden(node)) {
			visible[(int64_t)node->get_instance_id()] = true;
		}
	} else {
		mode = (int64_t)record[0] == Node::PROCESS_MODE_DISABLED ? mode : (int64_t)record[0];
		visible = record[1];
		disable_modes = record[2];
	}
	Array ids = visible.keys();
	ids.append_array(disable_modes.keys());
	if (!is_about(ids, node)) {
		const Array values = visible.values();
		std::vector<uint64_t> own;
		collect_shown(node, own);
		visible = Dictionary();
		disable_modes = Dictionary();
		for (int64_t i = 0; i < std::min<int64_t>(values.size(), own.size()); i++) {
			visible[(int64_t)own[i]] = values[i];
		}
	}

	if (node->get_process_mode() == Node::PROCESS_MODE_DISABLED) {
		node->set_process_mode((Node::ProcessMode)mode);
	}
	give_back(disable_modes, SC_NAME("disable_mode"));
	give_back(visible, SC_NAME("visible"));
}

/// The node above that keeps this one switched off.
Node *held_by(const Node *node) {
	Node *above = node->get_parent();
	while (above && above->get_process_mode() == Node::PROCESS_MODE_INHERIT) {
		above = above->get_parent();
	}
	return above && above->get_process_mode() == Node::PROCESS_MODE_DISABLED ? above : nullptr;
}

struct EnableNode final : SCNativeAction {
	using enum SCEnableNodeAction::What;
	using enum SCEnableNodeAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const int32_t what = SC_SETTING(action, what);
		if (!node) {
			action->call(SC_NAME("_warn_enable"), machine, index, (int)NO_NODE, Variant(), Variant());
			machine->finish(index);
			return;
		}
		const uint64_t id = node->get_instance_id();
		const bool is_off = node->get_process_mode() == Node::PROCESS_MODE_DISABLED;
		const bool turns_off = what == DISABLE || (what == TOGGLE && !is_off);
		note_lasting_change(node, SC_NAME("process_mode"));
		if (turns_off) {
			switch_off(node);
		} else {
			switch_on(node);
		}
		if (node_of(id)) {
			Node *holding = turns_off ? nullptr : held_by(node);
			if (holding) {
				action->call(SC_NAME("_warn_enable"), machine, index, (int)HELD_FROM_ABOVE, node, holding);
			}
			// The engine stops and wakes this machine itself.
			SCMachine::process_mode_changed_under(node, machine);
		}
		machine->finish(index);
	}
};

struct SetProcessMode final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		if (!node) {
			action->call(SC_NAME("_warn_process_mode"), machine, index);
			machine->finish(index);
			return;
		}
		const uint64_t id = node->get_instance_id();
		note_lasting_change(node, SC_NAME("process_mode"));
		// A template may hold any number, the engine's enum can't.
		const int64_t mode = SC_SETTING(action, process_mode);
		node->set_process_mode(
				(Node::ProcessMode)std::clamp<int64_t>(mode, Node::PROCESS_MODE_INHERIT, Node::PROCESS_MODE_DISABLED));
		if (node_of(id)) {
			SCMachine::process_mode_changed_under(node);
		}
		machine->finish(index);
	}
};

} // namespace

SC_NATIVES(switching) {
	register_native_action<EnableNode>("enable_node");
	register_native_action<SetProcessMode>("set_process_mode");
}
