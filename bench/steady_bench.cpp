// What things that keep turning cost: coins that spin by themselves, and guards who keep an eye on the player. The figures are
// for one of them in one frame.
#include "bench.h"
#include "crowd.h"

#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/classes/tween.hpp>

using namespace godot;

namespace {

// Weighs engine work done by machines against the same effect from plainer means. The first case
// builds a crowd twice, once with a rotating action and once with bare tweens, and prints both
// times with the allocations of the first. The second moves a target in each round, then lets
// either the machines or a loop of `look_at` calls follow it.
constexpr double FRAME = 1.0 / 60;

// Rows of 40, 30 apart: number 41 stands at (30, 80), as 41 / 40 is cut to 1.
Vector2 in_rows(int i) { return Vector2((float)(i % 40) * 30, (float)(i / 40) * 30 + 50); }

} // namespace

BENCH("A coin spins, beside one with a tween alone") {
	constexpr int COUNT = 1000;
	const auto frame = [] { engine::run_idle_frame(FRAME); };
	const auto cost_with = [&](const Array &actions, bool by_tweens, double &r_allocations) {
		const bench::Crowd<> crowd(COUNT, actions, in_rows);
		for (Node2D *coin : crowd.bodies) {
			if (by_tweens) {
				const Ref<Tween> tween = coin->create_tween();
				// 0 loops means without end; otherwise the tween would be over after its one
				// second.
				tween->set_loops(0);
				tween->tween_property(coin, NodePath("rotation_degrees"), 90.0, 1.0)->as_relative();
			}
		}
		r_allocations = bench::allocations_of(frame) / COUNT;
		return bench::time_of(20, frame) / COUNT;
	};
	double allocations = 0, ignored = 0;
	const double spinning = cost_with(Array::make(bench::make("SCRotateAction", {})), false, allocations);
	const double tweened = cost_with(Array(), true, ignored);
	bench::print(spinning, tweened, allocations);
}

BENCH("A guard looks at the player") {
	constexpr int COUNT = 500;
	const Array look = Array::make(bench::make("SCLookAtAction", {{"look_at_path", NodePath("/root/Player")}}));
	Node2D *player = memnew(Node2D);
	player->set_name("Player");
	const bench::Crowd<> crowd(COUNT, look, in_rows, player);
	float walked = 0;
	// The player moves in both rounds, so its cost is in both figures and the angle to it keeps
	// changing.
	const auto walk = [&] { player->set_position(Vector2(walked += 0.5f, 0)); };
	const auto look_plainly = [&] {
		walk();
		for (Node2D *guard : crowd.bodies) {
			guard->look_at(player->get_global_position());
		}
	};
	const auto look_by_machines = [&] {
		walk();
		engine::run_idle_frame(FRAME);
	};
	bench::compare(20, look_by_machines, look_plainly, COUNT);
}
