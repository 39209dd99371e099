// 1,000 characters that chase the player, and a crowd of 2,000 that keeps apart. The figures are for one of them in one
// physics frame.
#include "bench.h"
#include "crowd.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

using namespace godot;

// Sets machines or scripted nodes in a Crowd against plain loops over the same bodies. The first
// two scenarios give each body's machine an action, the third hangs a scripted node on each body,
// and the last puts one working machine on the player. The module's side is a whole engine frame,
// the plain side a direct call, and both are divided by the number of bodies.
BENCH("A character chases") {
	constexpr int COUNT = 1000;
	// So slow that the distances hardly change while frames are measured.
	constexpr float SPEED = 0.1f;
	const Array chase = Array::make(
			bench::make("SCChaseAction", {{"target_variable", "target"}, {"falls", false}, {"speed", SPEED}}));
	const bench::Crowd<CharacterBody2D> crowd(COUNT, chase, [](int i) { return Vector2((float)i, 1000); });
	const auto chase_plainly = [&] {
		const Vector2 place = crowd.player->get_global_position();
		for (CharacterBody2D *body : crowd.bodies) {
			// normalized() gives a zero vector when both places are the same, so nothing is
			// divided by zero.
			const Vector2 way = (place - body->get_global_position()).normalized();
			body->set_velocity(way * SPEED);
			// Turns 16% of the remaining angle the shorter way round: from 0 towards 1 radian
			// gives 0.16.
			body->set_rotation((float)Math::lerp_angle((double)body->get_rotation(), (double)way.angle(), 0.16));
			body->move_and_slide();
		}
	};
	bench::compare(
			20, [] { engine::run_physics_frame(); }, chase_plainly, COUNT);
}

BENCH("A crowd keeps apart") {
	constexpr int COUNT = 2000, ACROSS = 45;
	constexpr float SPACE = 50;
	const Array apart = Array::make(bench::make("SCKeepApartAction",
			{{"crowd_group", "crowd"}, {"falls", false}, {"personal_space", SPACE}, {"push", 0.001}}));
	// Body 100 stands in column 10 of row 2, at (300, 60). Neighbours are 30 away, or about 42
	// diagonally, so inside the grid eight of them are within 50.
	const bench::Crowd<> crowd(
			COUNT, apart, [](int i) { return Vector2((float)(i % ACROSS), (float)(i / ACROSS)) * 30; });
	const auto look_at_everybody = [&] {
		for (Node2D *body : crowd.bodies) {
			const Vector2 here = body->get_global_position();
			Vector2 push;
			for (const Node2D *other : crowd.bodies) {
				const Vector2 away = here - other->get_global_position();
				const float distance = away.length();
				// Above 0 leaves out the body itself and keeps the division below from a zero.
				if (distance > 0 && distance < SPACE) {
					// The push fades with distance: at 30 of 50 it weighs 0.4, at 50 nothing.
					push += away / distance * (1 - distance / SPACE);
				}
			}
			body->set_global_position(here + push * 1e-5f);
		}
	};
	bench::compare(
			5, [] { engine::run_physics_frame(); }, look_at_everybody, COUNT);
}

BENCH("A Perception looks for 20 others") {
	constexpr int COUNT = 500, TARGETS = 20;
	const bench::Crowd<> crowd(COUNT, Array(), [](int i) { return Vector2((float)i * 10, 0); });
	const Variant senses = ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/senses.gd");
	for (Node2D *body : crowd.bodies) {
		Node *made = memnew(Node);
		made->set_script(senses);
		// The script is set before the node enters the tree, so its _ready() runs.
		body->add_child(made);
	}
	std::vector<Node2D *> others;
	for (int i = 0; i < TARGETS; i++) {
		others.push_back(memnew(Node2D));
		others.back()->set_position(Vector2((float)i * 250, 1000));
		others.back()->add_to_group("player");
		crowd.tree->get_root()->add_child(others.back());
	}
	const auto measure_all = [&] {
		float nearest = 1e9f;
		for (const Node2D *body : crowd.bodies) {
			for (const Node2D *other : others) {
				nearest = std::min(nearest, body->get_global_position().distance_to(other->get_global_position()));
			}
		}
		bench::keep(nearest);
	};
	bench::compare(
			20, [] { engine::run_physics_frame(); }, measure_all, COUNT);
}

BENCH("One of 2,000 things is offered") {
	constexpr int COUNT = 2000;
	const bench::Crowd<> crowd(COUNT, Array(), [](int i) { return Vector2((float)i * 10, 0); });
	const Ref<Resource> use = bench::make("SCInteractionAction", {{"usable_group", "crowd"}, {"reach", 64}});
	const Ref<Resource> state = bench::make("SCMachineState", {{"actions", Array::make(use)}});
	Node *machine = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
	machine->set("states", Array::make(state));
	machine->set("initial_state", state);
	// The player stands at the origin, so the seven bodies from x 0 to 60 are within the reach of
	// 64.
	crowd.player->add_child(machine);
	const auto measure_all = [&] {
		float nearest = 1e9f;
		for (const Node2D *body : crowd.bodies) {
			nearest = std::min(nearest, crowd.player->get_global_position().distance_to(body->get_global_position()));
		}
		bench::keep(nearest);
	};
	bench::compare(
			20, [] { engine::run_idle_frame(1.0 / 60); }, measure_all, COUNT);
}
