// 200 villagers that find their way round a wall, beside a plain loop that asks the same agents. The figures are for one of
// them in one physics frame.
#include "bench.h"
#include "crowd.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_polygon.hpp>
#include <godot_cpp/classes/navigation_region2d.hpp>

using namespace godot;

// Times villagers led by an action against a loop that steers the same bodies by their agents. The
// crowd is made first, since its tree takes the region and its bodies take the agents. The goal
// stands only in the action; the loop sets no target of its own.
BENCH("A villager finds its way") {
	constexpr int COUNT = 200;
	// Pixels in a second: so slow that nobody gets near the goal, and each frame has the same
	// work.
	constexpr float SPEED = 0.1f;
	const Vector2 goal(2500, 100);
	const Array walk = Array::make(bench::make(
			"SCNavigateToAction", {{"to", goal}, {"falls", false}, {"speed", SPEED}, {"turn_to_face", false}}));
	const bench::Crowd<CharacterBody2D> crowd(COUNT, walk, [](int i) { return Vector2((float)i * 4, 100); });

	// A U round a wall.
	Ref<NavigationPolygon> ground;
	ground.instantiate();
	ground->set_vertices({Vector2(), Vector2(1000, 0), Vector2(1000, 1000), Vector2(0, 1000), Vector2(0, 2000),
			Vector2(1000, 2000), Vector2(2000, 2000), Vector2(2000, 1000), Vector2(3000, 1000), Vector2(3000, 2000),
			Vector2(3000, 0), Vector2(2000, 0)});
	// Neighbours share two corners, which joins them. The square from (1000, 0) to (2000, 1000) is
	// left out, so the way leads down, across and up again.
	for (const PackedInt32Array &polygon :
			{PackedInt32Array{0, 1, 2, 3}, {3, 2, 5, 4}, {2, 7, 6, 5}, {7, 8, 9, 6}, {11, 10, 8, 7}}) {
		ground->add_polygon(polygon);
	}
	NavigationRegion2D *region = memnew(NavigationRegion2D);
	region->set_navigation_polygon(ground);
	crowd.tree->get_root()->add_child(region);

	std::vector<NavigationAgent2D *> agents;
	for (CharacterBody2D *body : crowd.bodies) {
		agents.push_back(memnew(NavigationAgent2D));
		body->add_child(agents.back());
	}
	const auto walk_plainly = [&] {
		for (int i = 0; i < COUNT; i++) {
			// Agents were added in the order of the bodies, so one index fits both.
			CharacterBody2D *body = crowd.bodies[i];
			if (!agents[i]->is_navigation_finished()) {
				body->set_velocity(
						(agents[i]->get_next_path_position() - body->get_global_position()).normalized() * SPEED);
				body->move_and_slide();
			}
		}
	};
	bench::compare(
			20, [] { engine::run_physics_frame(); }, walk_plainly, COUNT);
}
