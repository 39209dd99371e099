// What moves the view, or what is held before it, on top of whatever else does. Head Bob and Weapon Sway add an offset to where
// a node is, until the state is left or another node is picked.
#pragma once

#include "common/ids.h"
#include "kinds/action_shapes.h"
#include "world/added_pose.h"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/physics_body3d.hpp>
#include <godot_cpp/classes/viewport.hpp>

/// The node itself, or for a body the camera on it that shows the game. Null for a body without one.
inline Node3D *view_on(Node3D *node) {
	if (!Object::cast_to<PhysicsBody3D>(node)) {
		return node;
	}
	Camera3D *camera = node->is_inside_tree() ? node->get_viewport()->get_camera_3d() : nullptr;
	return camera && node->is_ancestor_of(camera) ? camera : nullptr;
}

struct SCOffsetAction : SCNativeAction {
	void exit(SCMachineBase *machine, Object *action, int index) override {
		// The path may name another node by now.
		move_another(machine, index, nullptr);
	}

protected:
	/// What moves when this node is picked; null for nothing.
	virtual Node3D *moved_of(Node3D *picked) { return picked; }
	/// Before what was added to the node is taken off.
	virtual void let_go(Node3D *node) {}

	/// The node to move now, or null.
	Node3D *node_to_move(SCMachineBase *machine, Object *action, int index) {
		Node3D *node = moved_of(Object::cast_to<Node3D>(node_for_path(machine, SC_SETTING(action, node_path))));
		move_another(machine, index, node);
		return node;
	}

	/// In place of the offset that is on the node.
	static void add(SCMachineBase *machine, int index, const Vector3 &offset) {
		remake(machine->slot(index)[SC_NAME("offset_change")], plus(offset));
	}

private:
	void move_another(SCMachineBase *machine, int index, Node3D *node) {
		Dictionary memory = machine->slot(index);
		const uint64_t before = memory.get(SC_NAME("moved"), 0), now = node ? node->get_instance_id() : 0;
		if (before == now) {
			return;
		}
		if (Node3D *moved = node_of<Node3D>(before)) {
			let_go(moved);
			take_off(memory[SC_NAME("offset_change")]);
		}
		memory.clear();
		memory[SC_NAME("moved")] = now;
		if (node) {
			memory[SC_NAME("offset_change")] =
					lasts_with_state(machine, index, put_on(node, added_place(), stays(), SHADES));
		}
	}
};
