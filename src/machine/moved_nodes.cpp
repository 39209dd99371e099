// Nodes that get another parent while the game runs, and the machines that go with them.
//
// The engine takes a node out of the tree to move it. A machine that acts on it, or on something below it, would take that for
// leaving its scene, so it is told that it only moves.
#include "common/callable.h"
#include "common/ids.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/twins.h"
#include "machine/first_places.h"
#include "sc_machine.h"
#include "world/changed_parents.h"
#include "world/in_the_game.h"
#include "world/origins.h"
#include "world/put_at_once.h"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/core/object.hpp>

#include <utility>

bool SCMachine::is_moved_with(Node *p_node) const {
	Node *node = get_target();
	return node && (node == p_node || p_node->is_ancestor_of(node));
}

/// The node's own and all below it, by id.
static std::vector<uint64_t> machines_under(Node *p_node) {
	Array below = p_node->find_children("*", SCMachine::get_class_static(), true, false);
	below.push_front(p_node);
	std::vector<uint64_t> machines;
	for (const Variant &entry : below) {
		if (const SCMachine *machine = Object::cast_to<SCMachine>(entry.get_validated_object())) {
			machines.push_back(machine->get_instance_id());
		}
	}
	return machines;
}

namespace {

/// Where a node is in the world, for `put_into_world`; nothing for what has no place.
Variant place_in_world(Node *p_node) {
	Variant place;
	if (const Control *control = Object::cast_to<Control>(p_node)) {
		place = control->get_global_position();
	} else if (p_node->is_inside_tree()) {
		with_twin<Node2D, Node3D>(p_node, [&place](auto *p_placed) { place = p_placed->get_global_transform(); });
	}
	return place;
}
/// The same below its parent.
Variant place_below_parent(Node *p_node) {
	Variant place;
	if (const Control *control = Object::cast_to<Control>(p_node)) {
		place = control->get_position();
	} else {
		with_twin<Node2D, Node3D>(p_node, [&place](auto *p_placed) { place = p_placed->get_transform(); });
	}
	return place;
}
void put_into_world(Node *p_node, const Variant &p_place) {
	if (Control *control = Object::cast_to<Control>(p_node)) {
		control->set_global_position(p_place);
	} else {
		with_twin<Node2D, Node3D>(p_node, [&p_place](auto *p_placed) { p_placed->set_global_transform(p_place); });
	}
}

const StringName &own_name_key() { return SC_NAME("_tallowmere_own_name"); }

/// The engine gives another name to one that comes beside a namesake. Where it comes next, it gets its own one back: a sword in the
/// hand is found by the same path, whoever had it before.
void call_by_own_name(Node *p_node, const StringName &p_own_name) {
	const Node *parent = p_node->get_parent();
	if (p_node->get_name() == p_own_name) {
		return;
	}
	if (parent && !parent->has_node(NodePath(p_own_name))) {
		p_node->set_name(p_own_name);
		p_node->remove_meta(own_name_key());
	} else {
		p_node->set_meta(own_name_key(), p_own_name);
	}
}

/// Ends a move that had to wait: a parent refused, since it was letting another child go, or the new one is going. No parent
/// can be asked whether it is doing either right now. p_place: none for what doesn't keep it.
void move_again(const Node *p_node, uint64_t p_new_parent, const Variant &p_place) {
	// Where the move left the node: under its old parent, or under none.
	const uint64_t left_under = id_of(p_node->get_parent());
	when_called(p_node, "Move again", [=](Node *p_moved) {
		Node *parent = node_of(p_new_parent);
		const bool keeps_place = p_place.get_type() != Variant::NIL;
		if (id_of(p_moved->get_parent()) != left_under) {
			return;
		}
		if (left_under == 0) {
			const Node *added = add_child_when_free(parent, p_moved);
			if (added && added->is_inside_tree() && keeps_place) {
				put_into_world(p_moved, p_place);
			}
		} else if (parent && !is_at_or_under(parent, p_moved)) {
			SCMachine::move_node_now(p_moved, parent, keeps_place);
		}
	}).call_deferred();
}

} // namespace

void SCMachine::move_node(Node *p_node, Node *p_parent, bool p_keep_global_transform) {
	ERR_FAIL_NULL(p_node);
	ERR_FAIL_NULL(p_parent);
	if (!is_going(p_parent)) {
		move_node_now(p_node, p_parent, p_keep_global_transform);
		return;
	}
	// One that comes as its new parent leaves the tree would never leave it.
	const Variant place = p_keep_global_transform ? place_in_world(p_node) : Variant();
	move_again(p_node, p_parent->get_instance_id(), place);
}

void SCMachine::move_node_later(Node *p_node, Node *p_parent, bool p_keep_global_transform) {
	note_leaving(p_node, true);
	const Variant place = p_keep_global_transform ? place_in_world(p_node) : Variant();
	const auto move = [=, below = place_below_parent(p_node), id = p_parent->get_instance_id()](Node *p_moved) {
		note_leaving(p_moved, false);
		Node *parent = node_of(id);
		// Another move of this frame may have put the parent under the node.
		if (!parent || is_top_of_scene(p_moved) || is_at_or_under(parent, p_moved)) {
			return;
		}
		// Whoever carried it may have gone home by now, and it stays where he let go of it.
		if (place.get_type() != Variant::NIL && place_below_parent(p_moved) == below) {
			put_into_world(p_moved, place);
		}
		move_node(p_moved, parent, p_keep_global_transform);
	};
	when_called(p_node, "Reparent: move later", move).call_deferred();
}

void SCMachine::move_node_now(Node *p_node, Node *p_parent, bool p_keep_global_transform) {
	note_where_from(p_node);
	note_first_place(p_node);
	std::vector<uint64_t> moved;
	for (const uint64_t id : machines_under(p_node)) {
		SCMachine *machine = node_of<SCMachine>(id);
		if (machine->is_running() && machine->is_moved_with(p_node)) {
			machine->moving = true;
			moved.push_back(id);
		}
	}
	const uint64_t node = p_node->get_instance_id(), old_parent = id_of(p_node->get_parent());
	const uint64_t new_parent = p_parent->get_instance_id();
	const StringName own_name = p_node->get_meta(own_name_key(), p_node->get_name());
	const Variant place = p_keep_global_transform ? place_in_world(p_node) : Variant();
	{
		const SCChangingParent changing(p_parent->is_inside_tree() ? p_node : nullptr);
		p_node->reparent(p_parent, p_keep_global_transform);
	}
	if (Node *alive = node_of(node)) {
		call_by_own_name(alive, own_name);
		tell_physics_where(alive);
	}
	if (const Node *alive = node_of(node); alive && new_parent != old_parent) {
		const uint64_t left_under = id_of(alive->get_parent());
		if (left_under == 0 || left_under == old_parent) {
			move_again(alive, new_parent, place);
		}
	}
	for (const uint64_t id : moved) {
		if (SCMachine *machine = node_of<SCMachine>(id)) {
			machine->moving = false;
			machine->catch_up_with_frame();
			if (!machine->is_inside_tree()) {
				// Its new place isn't in the tree, so it has left after all.
				machine->leave_tree();
			}
		}
	}
	if (Node *alive = node_of(node)) {
		process_mode_changed_under(alive);
	}
	if (Node *alive = node_of(node)) {
		leave_switched_off_rooms(alive, node_of(old_parent));
	}
}

void SCMachine::process_mode_changed_under(Node *p_node, const SCMachineBase *p_except) {
	for (const uint64_t id : machines_under(p_node)) {
		SCMachine *machine = node_of<SCMachine>(id);
		if (machine && machine != p_except) {
			machine->process_mode_changed();
		}
	}
}
