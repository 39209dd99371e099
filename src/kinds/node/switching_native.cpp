// What Enable Node and Set Process Mode do while a machine runs.
//
// A node that is switched off remembers how it was: see world/in_the_game.h. Hiding, showing and stopping nodes can run the
// game's own code, so nodes are looked up again after each of them.
#include "common/helper_of.h"
#include "common/ids.h"
#include "common/kept_memory.h"
#include "common/loops.h"
#include "common/twins.h"
#include "kinds/action_shapes.h"
#include "kinds/node/switching.h"
#include "kinds/scene/stopping.h"
#include "sc_machine.h"
#include "world/in_the_game.h"
#include "world/jolt.h"
#include "world/passing.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/joint2d.hpp>
#include <godot_cpp/classes/joint3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

#include <algorithm>

namespace {

// ---- Off and on ----

/// Hides them, and tells which were visible.
Dictionary hide_all(const Node *node) {
	Dictionary visible;
	for (const uint64_t id : shown_parts_of(node)) {
		if (Node *each = node_of(id)) {
			visible[(int64_t)id] = each->get(SC_NAME("visible")).booleanize();
			each->set(SC_NAME("visible"), false);
		}
	}
	return visible;
}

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
		wake_all_sleepers(node->get_tree());
	}
	return modes;
}

void switch_off(Node *node) {
	if (node->get_process_mode() == Node::PROCESS_MODE_DISABLED && switched_off_note_on(node)) {
		return;
	}
	const uint64_t id = node->get_instance_id();
	const Dictionary visible = hide_all(node);
	if (!node_of(id)) {
		return;
	}
	// A pause that keeps it running ends.
	const int64_t mode = at_rest(node, SC_NAME("process_mode"));
	node->set_process_mode(Node::PROCESS_MODE_DISABLED);
	if (node_of(id)) {
		SCSwitchedOff{mode, visible, leave_world(node)}.note_on(node);
	}
}

/// The engine forgets the joints of bodies that leave the world, but for Jolt. It ties them anew as a joint gets another body:
/// as the bodies are now, so whoever hasn't left keeps his.
void tie_joints_anew(Node *node) {
	Array all = node->find_children("*", "", true, false);
	all.push_front(node);
	for (const Variant &each : all) {
		if (Object::cast_to<Joint3D>(each) && has_jolt()) {
			continue;
		}
		with_twin<Joint2D, Joint3D>(each, [](auto *joint) {
			const NodePath a = joint->get_node_a(), b = joint->get_node_b();
			joint->set_node_a(NodePath());
			joint->set_node_b(NodePath());
			joint->set_node_a(a);
			joint->set_node_b(b);
		});
	}
}

void switch_on(Node *node) {
	const uint64_t id = node->get_instance_id();
	SCSwitchedOff before = switched_off_note_on(node).value_or(SCSwitchedOff());
	if (before.visible.is_empty() && can_be_hidden(node)) {
		before.visible[(int64_t)id] = true;
	}
	remove_switched_off_note(node);
	const bool was_disabled = node->get_process_mode() == Node::PROCESS_MODE_DISABLED;
	if (was_disabled) {
		const bool was_off = before.process_mode == Node::PROCESS_MODE_DISABLED;
		node->set_process_mode(was_off ? Node::PROCESS_MODE_INHERIT : (Node::ProcessMode)before.process_mode);
		if (node_of(id) && SCPauseGameAction::_kept_running().has(id)) {
			SCPauseGameAction::keep_running(node);
		}
	}
	before.give_back();
	if (Node *there = was_disabled ? node_of(id) : nullptr) {
		tie_joints_anew(there);
	}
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
		const bool turns_off = what == TOGGLE ? toggled(machine, index, is_off) : what == DISABLE;
		if (turns_off) {
			switch_off(node);
		} else {
			switch_on(node);
		}
		if (node_of(id)) {
			open_walls_while_off(node);
		}
		if (node_of(id)) {
			// The node above that keeps this one switched off.
			Node *holding = turns_off ? nullptr : disabled_by(node);
			if (holding) {
				action->call(SC_NAME("_warn_enable"), machine, index, (int)HELD_FROM_ABOVE, node, holding);
			}
			// The engine stops and wakes this machine itself.
			SCMachine::process_mode_changed_under(node, machine);
		}
		machine->finish(index);
	}
};

/// For a script that brings back somebody who was hidden or switched off.
void have_there_again(Node *node) {
	if (!node) {
		return;
	}
	const uint64_t id = node->get_instance_id();
	switch_on(node);
	if (node_of(id) && can_be_hidden(node)) {
		// It may have been hidden before that.
		node->set(SC_NAME("visible"), true);
	}
	if (node_of(id)) {
		open_walls_while_off(node);
	}
	if (node_of(id)) {
		SCMachine::process_mode_changed_under(node);
	}
}

struct SetProcessMode final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		if (!node) {
			action->call(SC_NAME("_warn_process_mode"), machine, index);
			machine->finish(index);
			return;
		}
		const uint64_t id = node->get_instance_id();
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
	register_native_helper("have_there_again", &helper_of<&have_there_again>);
}
