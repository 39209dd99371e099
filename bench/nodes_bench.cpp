// What it costs to reach nodes by name on every frame: a called method, a property asked about, a counted group.
#include "bench.h"
#include "made.h"

#include "core/frames.hpp"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/class_db.hpp>

using namespace godot;

namespace {

// Compares machines that act on a thousand nodes in each idle frame with loops that call the nodes
// directly. Each scenario hands one action to a world, which wraps it in a state, gives that to
// the machines and puts everything into a running scene tree. The plain loops then go over the
// same nodes, so the world has to outlive both measurements.
constexpr double FRAME = 1.0 / 60.0;
constexpr int NODES = 1000;

/// Many nodes, each with a machine that does this on every frame, unless there are to be no machines.
struct World {
	SceneTree *tree = memnew(SceneTree);
	std::vector<Node2D *> nodes;

	explicit World(const Ref<Resource> &p_action, int p_machines = NODES) {
		engine::start_main_loop(tree);
		p_action->set("run_mode", 1);
		// One state and one action are shared by all the machines, so a change to either reaches
		// every one of them.
		const Ref<Resource> state = make("SCMachineState", {{"actions", Array::make(p_action)}});
		for (int i = 0; i < NODES; i++) {
			Node2D *node = memnew(Node2D);
			node->add_to_group("enemy");
			if (i < p_machines) {
				Node *machine = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
				machine->set("states", Array::make(state));
				// The machine gets its states before its node enters the tree, so it is complete
				// when it becomes ready.
				machine->set("initial_state", state);
				node->add_child(machine);
			}
			tree->get_root()->add_child(node);
			// These are bare pointers. The nodes belong to the tree and must not be used once the
			// main loop has ended.
			nodes.push_back(node);
		}
	}
	~World() { engine::end_main_loop(); }
};

void play_frame() { engine::run_idle_frame(FRAME); }

} // namespace

BENCH("Calling a method on every frame") {
	World world(make("SCCallMethodAction", {{"method", "set_rotation"}, {"argument_count", 1}, {"argument_1", 1.0}}));
	const auto call_plainly = [&] {
		for (Node2D *node : world.nodes) {
			node->set_rotation(1.0);
		}
	};
	bench::compare(200, play_frame, call_plainly, NODES);
}

BENCH("Asking about a property on every frame") {
	const Ref<Resource> far = make("SCPropertyCondition", {{"property", "position:x"}, {"test", 2}, {"value", 100.0}});
	World world(make("SCCheckAction", {{"condition", far}, {"true_event", "FAR"}}));
	const auto ask_plainly = [&] {
		int found = 0;
		for (const Node2D *node : world.nodes) {
			// No node is ever moved from the origin, so this adds 0 each time.
			found += node->get_position().x > 100;
		}
		bench::keep(found);
	};
	bench::compare(200, play_frame, ask_plainly, NODES);
}

BENCH("Counting a group of 1,000") {
	// All 1,000 nodes are in the group but only one has a machine, so the group is counted once in
	// a frame. That is why no number of nodes is passed to the comparison below.
	World world(make("SCGroupAction", {{"group", "enemy"}, {"store_count_in", "left"}}), 1);
	const auto count_plainly = [&] {
		int left = 0;
		for (const Node2D *node : world.nodes) {
			left += !node->is_queued_for_deletion();
		}
		bench::keep(left);
	};
	bench::compare(500, play_frame, count_plainly);
}
