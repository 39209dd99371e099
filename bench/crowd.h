// A player and many bodies, each with a machine that plays the same state.
#pragma once

#include "core/frames.hpp"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/class_db.hpp>

#include <vector>

namespace bench {

using namespace godot;

// Builds resources from a class name and a list of settings, and a running scene tree to measure
// them in. Crowd starts the main loop first, then adds scenery, player and bodies, whose machines
// share one state resource made by make(). Its destructor ends the main loop, so frames may only
// be run while the Crowd lives.
inline Ref<Resource> make(const char *p_class, std::initializer_list<std::pair<const char *, Variant>> p_settings) {
	const Ref<Resource> made = ClassDB::instantiate(p_class);
	for (const auto &[name, value] : p_settings) {
		made->set(name, value);
	}
	return made;
}

template <typename Body = Node2D>
struct Crowd {
	SceneTree *tree = memnew(SceneTree);
	Node2D *player = memnew(Node2D);
	std::vector<Body *> bodies;
	std::vector<Node *> machines;

	/// p_place: where the body with this number stands. p_scenery: what is there before them.
	template <typename F>
	Crowd(int p_count, const Array &p_actions, F &&p_place, Node *p_scenery = nullptr) {
		engine::start_main_loop(tree);
		if (p_scenery) {
			tree->get_root()->add_child(p_scenery);
		}
		player->add_to_group("player");
		tree->get_root()->add_child(player);
		const Ref<Resource> state = make("SCMachineState", {{"state_name", "Busy"}, {"actions", p_actions}});
		for (int i = 0; i < p_count; i++) {
			Body *body = memnew(Body);
			// p_place has to return what this Body takes: a Vector2 for 2D nodes, a Vector3 for
			// Node3D.
			body->set_position(p_place(i));
			body->add_to_group("crowd");
			Node *machine = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
			machine->set("states", Array::make(state));
			machine->set("initial_state", state);
			// States are set before the machine enters the tree along with its body; the target
			// follows once it is inside.
			body->add_child(machine);
			tree->get_root()->add_child(body);
			machine->call("set_value", "target", player);
			bodies.push_back(body);
			machines.push_back(machine);
		}
	}
	~Crowd() { engine::end_main_loop(); }
};

} // namespace bench
