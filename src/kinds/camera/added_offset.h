// What Head Bob and Weapon Sway share: they add an offset to where a node is, on top of whatever else moves it, and take it
// off again when the state is left or another node is picked.
#pragma once

#include "kinds/shapes.h"

#include <godot_cpp/classes/node3d.hpp>

struct SCOffsetAction : SCNativeAction {
	void exit(SCMachineBase *machine, Object *action, int index) override {
		// The path may name another node by now.
		move_another(machine, action, index, nullptr);
	}

protected:
	/// Gets a node ready to be moved.
	virtual void begin(SCMachineBase *machine, Object *action, int index, Node3D *node) = 0;
	virtual void take_off(Node3D *node) = 0;

	/// The node to move now, or null.
	Node3D *node_to_move(SCMachineBase *machine, Object *action, int index) {
		Node3D *node = Object::cast_to<Node3D>(node_for_path(machine, SC_SETTING(action, node_path)));
		move_another(machine, action, index, node);
		return node;
	}

private:
	void move_another(SCMachineBase *machine, Object *action, int index, Node3D *node) {
		Dictionary memory = machine->slot(index);
		const uint64_t before = memory.get(SC_NAME("moved"), 0), now = node ? node->get_instance_id() : 0;
		if (before == now) {
			return;
		}
		if (Node3D *moved = Object::cast_to<Node3D>(ObjectDB::get_instance(before))) {
			take_off(moved);
		}
		memory[SC_NAME("moved")] = now;
		if (node) {
			begin(machine, action, index, node);
		}
	}
};
