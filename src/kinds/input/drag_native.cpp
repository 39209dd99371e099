// What Drag does while a machine runs.
//
// A tick that carries nothing only asks whether the button was just pressed. What was picked up then is carried by its id
// until it is dropped, wherever the settings lead meanwhile: to what the mouse is over, for one.
//
// Things in 2D can lie on one another, and the press is on the top one alone. Each Drag knows only its own, so a press asks for
// the thing first. In the next tick, the Drag that had asked for the top one picks it up.
//
// The event for picking it up can lead to another state. A Drag for the same thing there carries it on.
#include "common/ids.h"
#include "common/twins.h"
#include "kinds/input/drag.h"
#include "kinds/input/players_event.h"
#include "world/found_node.h"
#include "world/frames_since.h"
#include "world/given.h"
#include "world/input.h"
#include "world/mouse_place.h"
#include "world/passing.h"
#include "world/pointer_over_ui.h"

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/sprite2d.hpp>

#include <unordered_map>
#include <utility>

namespace {

// ---- Bodies held still ----

/// What freezes each carried rigid body, by its id. Several actions can carry one: the first to drop it lets it fall.
std::unordered_map<uint64_t, uint64_t> frozen_by;

void hold_still(Node *node) {
	const bool is_rigid = Object::cast_to<RigidBody2D>(node) || Object::cast_to<RigidBody3D>(node);
	if (is_rigid && !frozen_by.contains(node->get_instance_id())) {
		frozen_by[node->get_instance_id()] = put_on(node, SC_NAME("freeze"), becomes(true), SHADES);
		land_now(node, SC_NAME("freeze"));
	}
}

void let_fall(uint64_t id) {
	const auto change = frozen_by.extract(id);
	if (change.empty()) {
		return;
	}
	take_off(change.mapped());
	with_twin<RigidBody2D, RigidBody3D>(node_of(id), [](auto *body) {
		land_now(body, SC_NAME("freeze"));
		body->set_linear_velocity({});
	});
}

// ---- Places ----

Camera3D *camera_of(const Node *node) { return node->get_viewport()->get_camera_3d(); }

/// Where the pointer is in the node's world, in 3D on level ground at this height; nil for nowhere.
Variant pointer_place(Node *node, double height) {
	if (const CanvasItem *item = Object::cast_to<CanvasItem>(node)) {
		return mouse_in_2d(item);
	}
	return mouse_on_ground(camera_of(node), height);
}

template <typename... Types>
bool has_any_of(Node *node) {
	return (first_in_scene<Types>(node) || ...);
}

bool can_be_pressed(Node *node) {
	return Object::cast_to<Control>(node) ||
			has_any_of<CollisionObject2D, CollisionObject3D, Sprite2D, AnimatedSprite2D>(node);
}

// ---- What lies on top ----

/// What was asked for in the frames of that number, and lies on top of all others that were.
struct {
	Vector2i frames;
	uint64_t node = 0;
} asked_for;

void ask_for(const CanvasItem *item) {
	const Vector2i now = frames_now();
	CanvasItem *top = asked_for.frames == now ? node_of<CanvasItem>(asked_for.node) : nullptr;
	if (!top || !top->is_inside_tree() || is_drawn_above(item, top)) {
		asked_for = {now, item->get_instance_id()};
	}
}

// ---- From state to state ----

/// What a machine carried as it left a state in these frames.
struct {
	Vector2i frames;
	uint64_t machine = 0, node = 0;
	double height = 0;
	Vector3 offset;
} carried_until_now;

struct Drag final : SCNativeAction {
	using enum SCDragAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Dictionary memory = machine->slot(index);
		memory.erase(carried());
		memory.erase(asked_in());
		const NodePath path = SC_SETTING(action, node_path);
		Node *node = node_for_path(machine, path);
		carry_on(machine, memory, node);
		if (!node) {
			// A variable for what the mouse is over holds nothing most of the time.
			if (path != no_node()) {
				warn(machine, action, index, NO_NODE);
			}
		} else if (!has_place(node)) {
			warn(machine, action, index, NO_PLACE, node);
		} else if (StringName(SC_SETTING(action, input_action)).is_empty()) {
			warn(machine, action, index, NO_BUTTON, node);
		} else if (!(bool)SC_SETTING(action, from_anywhere) && !can_be_pressed(node)) {
			warn(machine, action, index, NOTHING_TO_PRESS, node);
		}
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		const StringName button = SC_SETTING(action, input_action);
		if (button.is_empty() || !machine->is_inside_tree()) {
			return;
		}
		Dictionary memory = machine->slot(index);
		if (memory.has(carried())) {
			carry(machine, action, memory, input_is_held(button));
		} else if (memory.has(asked_in())) {
			pick_up_if_on_top(machine, action, memory);
		} else if (input_just_pressed(machine, button)) {
			pick_up(machine, action, index, memory);
		}
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		const Dictionary memory = machine->slot(index);
		if (memory.has(carried())) {
			carried_until_now = {frames_now(), machine->get_instance_id(), (uint64_t)(int64_t)memory[carried()],
					memory[height()], memory[offset()]};
			put_down(memory);
		}
	}

private:
	/// The id of what is carried.
	static const StringName &carried() { return SC_NAME("carried"); }
	/// From the pointer to its place, so that it doesn't jump to the pointer.
	static const StringName &offset() { return SC_NAME("offset"); }
	static const StringName &height() { return SC_NAME("height"); }
	/// The idle frame in which it was last carried further.
	static const StringName &moved_in() { return SC_NAME("moved_in"); }
	/// The frames of a press on something that may not be the top one, and the id of that.
	static const StringName &asked_in() { return SC_NAME("asked_in"); }
	static const StringName &asked_node() { return SC_NAME("asked_node"); }

	static void warn(
			SCMachineBase *machine, Object *action, int index, SCDragAction::Problem which, Node *node = nullptr) {
		action->call(SC_NAME("_warn_drag"), machine, index, (int)which, node);
	}

	/// Not through a button that lies on it, nor as a slider in it is moved.
	static bool is_pressed(Node *node) {
		return is_mouse_over(node) && is_new_click_free_for(node) && !is_new_click_sliding_part_of(node);
	}

	static void start_carrying(Dictionary memory, Node *node) {
		memory[carried()] = (int64_t)node->get_instance_id();
		memory[moved_in()] = frames_now().x;
		hold_still(node);
	}

	static void carry_on(SCMachineBase *machine, Dictionary memory, Node *node) {
		const auto &last = carried_until_now;
		// Also after a tap, whose button is up again by now: the next tick drops it, and tells.
		if (node && last.node == node->get_instance_id() && last.machine == machine->get_instance_id() &&
				last.frames == frames_now()) {
			memory[height()] = last.height;
			memory[offset()] = last.offset;
			start_carrying(memory, node);
		}
	}

	static void pick_up_if_on_top(SCMachineBase *machine, Object *action, Dictionary memory) {
		const Vector2i frames = memory[asked_in()];
		const uint64_t id = (uint64_t)(int64_t)memory[asked_node()];
		memory.erase(asked_in());
		Node *node = frames == asked_for.frames && id == asked_for.node ? node_of(id) : nullptr;
		if (node && node->is_inside_tree()) {
			start_carrying(memory, node);
			send_for_player(machine, SC_SETTING(action, picked_up_event));
		}
	}

	static void pick_up(SCMachineBase *machine, Object *action, int index, Dictionary memory) {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const bool from_anywhere = SC_SETTING(action, from_anywhere);
		if (!node || !node->is_inside_tree() || !(from_anywhere || is_pressed(node))) {
			return;
		}
		const Node3D *deep = Object::cast_to<Node3D>(node);
		const double level = deep ? deep->get_global_position().y : 0;
		const Variant pointer = pointer_place(node, level);
		if (pointer.get_type() == Variant::NIL) {
			if (!camera_of(node)) {
				warn(machine, action, index, NO_CAMERA, node);
			}
			return;
		}
		memory[height()] = level;
		memory[offset()] = to_vector3(node_position(node)) - to_vector3(pointer);
		if (const CanvasItem *item = Object::cast_to<CanvasItem>(node); item && !from_anywhere) {
			ask_for(item);
			memory[asked_in()] = frames_now();
			memory[asked_node()] = (int64_t)node->get_instance_id();
			return;
		}
		start_carrying(memory, node);
		send_for_player(machine, SC_SETTING(action, picked_up_event));
	}

	static void carry(SCMachineBase *machine, Object *action, Dictionary memory, bool is_held) {
		Node *node = node_of((uint64_t)(int64_t)memory[carried()]);
		if (!node) {
			put_down(memory);
			return;
		}
		if (!node->is_inside_tree()) {
			return;
		}
		// Also when it's let go: the last movement may have come in the same frame. Those in a pause were for the menu.
		const bool let_go_asleep = !is_held && machine->has_slept_since((uint64_t)(int64_t)memory[moved_in()]);
		if (!let_go_asleep) {
			move_to_pointer(node, memory);
		}
		if (!is_held) {
			put_down(memory);
			send_for_player(machine, SC_SETTING(action, dropped_event));
		}
	}

	static void move_to_pointer(Node *node, Dictionary memory) {
		memory[moved_in()] = frames_now().x;
		if (const Variant pointer = pointer_place(node, memory[height()]); pointer.get_type() != Variant::NIL) {
			const SCAsGiven given(node);
			set_node_position(node, to_vector3(pointer) + Vector3(memory[offset()]));
		}
	}

	static void put_down(Dictionary memory) {
		const uint64_t id = (uint64_t)(int64_t)memory.get(carried(), 0);
		memory.erase(carried());
		let_fall(id);
	}
};

} // namespace

SC_NATIVES(drag) { register_native_action<Drag>("drag"); }
