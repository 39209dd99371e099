// What it costs to let 1,000 crates fall onto each other: one step of the whole world.
#include "bench.h"

#include "core/frames.hpp"

#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/rectangle_shape2d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/window.hpp>

#include <vector>

using namespace godot;

namespace {

// Measures physics frames of a world that a Pile builds and owns from constructor to destructor.
// The constructor leaves the crates at the origin, so lift() has to run before step(). The first
// scenario shares out the time of whole falls over crates and steps; the second lets the pile
// settle and then times single steps of the world.
constexpr int COUNT = 1'000;
constexpr int COLUMNS = 40;

template <typename T>
T *make(const Vector2 &p_place, const Vector2 &p_size) {
	Ref<RectangleShape2D> shape;
	shape.instantiate();
	shape->set_size(p_size);
	CollisionShape2D *holder = memnew(CollisionShape2D);
	holder->set_shape(shape);
	T *body = memnew(T);
	body->add_child(holder);
	body->set_position(p_place);
	return body;
}

/// Crates that fall onto a floor and onto each other, a little askew so that they tumble.
struct Pile {
	SceneTree *tree = memnew(SceneTree);
	std::vector<RigidBody2D *> crates;

	Pile() {
		// Centred at 50 and 100 high, the floor has its top at y 0. Y points down, so crates with
		// negative y are above it.
		tree->get_root()->add_child(make<StaticBody2D>(Vector2(0, 50), Vector2(4000, 100)));
		for (int i = 0; i < COUNT; i++) {
			crates.push_back(make<RigidBody2D>(Vector2(), Vector2(20, 20)));
			tree->get_root()->add_child(crates.back());
		}
		engine::start_main_loop(tree);
	}
	~Pile() { engine::end_main_loop(); }

	void lift() {
		for (int i = 0; i < COUNT; i++) {
			const int column = i % COLUMNS, row = i / COLUMNS;
			// Crate 45 is in column 5 of row 1 and goes to (157, -50): odd rows are shifted by 7.
			// Velocities are cleared too, so that each fall starts alike.
			crates[i]->set_transform(Transform2D(0, Vector2(column * 30 + row % 2 * 7, -20 - row * 30)));
			crates[i]->set_linear_velocity(Vector2());
			crates[i]->set_angular_velocity(0);
		}
	}
};

void step(int p_times) {
	for (int i = 0; i < p_times; i++) {
		engine::run_physics_frame();
	}
}

} // namespace

BENCH("1,000 falling crates, a step of one") {
	constexpr int STEPS = 180;
	Pile pile;
	const auto fall = [&] {
		pile.lift();
		step(STEPS);
	};
	struct Crate {
		Vector2 place = Vector2(0, -500), speed;
	};
	const auto fall_plainly = [] {
		std::vector<Crate> crates(COUNT);
		for (int i = 0; i < STEPS; i++) {
			for (Crate &crate : crates) {
				crate.speed.y += 980.0f / 60;
				crate.place += crate.speed / 60;
				if (crate.place.y > 0) {
					crate.place.y = crate.speed.y = 0;
				}
			}
			bench::keep(crates);
		}
	};
	const double steps = COUNT * STEPS;
	const double time = bench::time_of(1, fall);
	// Counted over one more fall, because allocations_of would play 1,100 of them.
	const uint64_t before = bench::allocations;
	fall();
	bench::print(time / steps, bench::time_of(1, fall_plainly) / steps, (double)(bench::allocations - before) / steps);
}

BENCH("1,000 crates at rest, a step of all") {
	Pile pile;
	pile.lift();
	step(1'000);
	bench::compare(
			1'000, [] { step(1); }, [] { bench::keep(0); });
}
