// Distance questions and chases for 10,000 machines: in the fast lane, and by an action in each machine. All figures are
// for one question or one step of one chase.
#include "bench.h"

#include "core/frames.hpp"
#include "sc_fast_lane.h"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/class_db.hpp>

using namespace godot;

namespace {

constexpr int COUNT = 10'000;
constexpr double FRAME = 1.0 / 60;

Ref<Resource> make(const char *p_class, std::initializer_list<std::pair<const char *, Variant>> p_settings) {
	const Ref<Resource> made = ClassDB::instantiate(p_class);
	for (const auto &[name, value] : p_settings) {
		made->set(name, value);
	}
	return made;
}

/// A player and 10,000 bodies, each with a machine that plays the same state.
struct Crowd {
	SceneTree *tree = memnew(SceneTree);
	Node2D *player = memnew(Node2D);
	std::vector<Node2D *> bodies;
	std::vector<Node *> machines;

	explicit Crowd(const Array &p_actions) {
		engine::start_main_loop(tree);
		player->add_to_group("player");
		tree->get_root()->add_child(player);
		const Ref<Resource> state = make("SCMachineState", {{"state_name", "Busy"}, {"actions", p_actions}});
		for (int i = 0; i < COUNT; i++) {
			Node2D *body = memnew(Node2D);
			body->set_position(Vector2((float)i, 1000));
			Node *machine = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
			machine->set("states", Array::make(state));
			machine->set("initial_state", state);
			body->add_child(machine);
			tree->get_root()->add_child(body);
			machine->call("set_value", "target", player);
			bodies.push_back(body);
			machines.push_back(machine);
		}
	}
	~Crowd() { engine::end_main_loop(); }

	void ask_plainly() const {
		int near = 0;
		const Vector2 place = player->get_global_position();
		for (const Node2D *body : bodies) {
			near += body->get_global_position().distance_to(place) <= 10;
		}
		bench::keep(near);
	}
	void chase_plainly() const {
		const Vector2 place = player->get_global_position();
		for (Node2D *body : bodies) {
			const Vector2 from = body->get_global_position();
			const Vector2 way = place - from;
			const float length = way.length();
			if (length > 1) {
				body->set_global_position(from + way / length * std::min<float>(0.01f, length));
			}
		}
	}
};

} // namespace

BENCH("Asking for a distance in the fast lane") {
	const Crowd crowd((Array()));
	SCFastLane *lane = memnew(SCFastLane);
	crowd.tree->get_root()->add_child(lane);
	for (int i = 0; i < COUNT; i++) {
		lane->add_distance_check(
				false, crowd.machines[i], crowd.bodies[i], "player", nullptr, 10, false, "near", "far", 0);
	}
	bench::compare(
			20, [&] { lane->_process(FRAME); }, [&] { crowd.ask_plainly(); }, COUNT);
}

BENCH("Asking for a distance with a Check each") {
	// An interval keeps the question out of the fast lane.
	const Crowd crowd(Array::make(make("SCCheckAction",
			{{"condition", make("SCDistanceCondition", {{"distance", 10.0}})}, {"run_mode", 1},
					{"update_interval", 0.0001}})));
	bench::compare(
			5, [&] { engine::run_idle_frame(FRAME); }, [&] { crowd.ask_plainly(); }, COUNT);
}

BENCH("Chasing in the fast lane") {
	const Crowd crowd((Array()));
	SCFastLane *lane = memnew(SCFastLane);
	crowd.tree->get_root()->add_child(lane);
	for (int i = 0; i < COUNT; i++) {
		lane->add_chase(false, crowd.machines[i], crowd.bodies[i], "target", 0.6f, 1, "", false);
	}
	bench::compare(
			20, [&] { lane->_process(FRAME); }, [&] { crowd.chase_plainly(); }, COUNT);
}
