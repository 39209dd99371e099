// 1,000 rays among 5,000 bodies, beside a plain loop over all of them. The figures are for one ray.
#include "bench.h"

#include "core/frames.hpp"

#include <godot_cpp/classes/circle_shape2d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/physics_direct_space_state2d.hpp>
#include <godot_cpp/classes/physics_ray_query_parameters2d.hpp>
#include <godot_cpp/classes/rectangle_shape2d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/classes/world2d.hpp>

#include <cmath>
#include <random>

using namespace godot;

// Times ray queries against the physics space beside a loop that measures each ray against every
// body's place. Balls and crates are strewn over a square level, and their places are kept in a
// list for the loop. Bodies and rays draw from one generator with a fixed seed, so another draw in
// between changes everything that comes after it. Both sides count the rays that meet something.
BENCH("Looking along a line among 5,000 bodies") {
	constexpr int RAYS = 1000, BODIES = 5000;
	constexpr float LEVEL = 10'000, SIGHT = 600, RADIUS = 16;
	std::mt19937 random(1);
	const auto number = [&](float p_most) { return std::uniform_real_distribution<float>(0, p_most)(random); };

	SceneTree *tree = memnew(SceneTree);
	engine::start_main_loop(tree);
	Ref<CircleShape2D> ball;
	ball.instantiate();
	ball->set_radius(RADIUS);
	Ref<RectangleShape2D> crate;
	crate.instantiate();
	// A crate is 32 wide, as wide as a ball, so one radius can stand for both in the plain loop.
	crate->set_size(Vector2(RADIUS, RADIUS) * 2);
	std::vector<Vector2> places;
	for (int i = 0; i < BODIES; i++) {
		StaticBody2D *body = memnew(StaticBody2D);
		CollisionShape2D *shape = memnew(CollisionShape2D);
		shape->set_shape(i % 2 ? Ref<Shape2D>(ball) : Ref<Shape2D>(crate));
		body->add_child(shape);
		places.push_back(Vector2(number(LEVEL), number(LEVEL)));
		body->set_position(places.back());
		tree->get_root()->add_child(body);
	}
	std::vector<Ref<PhysicsRayQueryParameters2D>> rays;
	for (int i = 0; i < RAYS; i++) {
		const Vector2 from(number(LEVEL), number(LEVEL));
		// 7 radians is a little more than a full turn of about 6.28, so rays go in all directions.
		rays.push_back(PhysicsRayQueryParameters2D::create(from, from + Vector2(SIGHT, 0).rotated(number(7))));
	}
	PhysicsDirectSpaceState2D *space = tree->get_root()->get_world_2d()->get_direct_space_state();

	const auto look = [&] {
		int hits = 0;
		for (const Ref<PhysicsRayQueryParameters2D> &ray : rays) {
			hits += !space->intersect_ray(ray).is_empty();
		}
		bench::keep(hits);
	};
	const auto look_plainly = [&] {
		int hits = 0;
		for (const Ref<PhysicsRayQueryParameters2D> &ray : rays) {
			// A ray is SIGHT long, so dividing by that gives a vector of length 1, which the
			// products below rely on.
			const Vector2 from = ray->get_from(), way = (ray->get_to() - from) / SIGHT;
			float nearest = SIGHT;
			for (const Vector2 &place : places) {
				const Vector2 there = place - from;
				// The first is how far along the ray the body's middle lies, the second the square
				// of its distance from the line. For a middle at (100, 10) and a ray to the right
				// they are 100 and 10,100 - 10,000 = 100. That is below 256, so the ray enters at
				// 100 - sqrt(156), about 87.5.
				const float along = there.dot(way), aside = there.length_squared() - along * along;
				if (along > 0 && along < nearest && aside < RADIUS * RADIUS) {
					nearest = along - std::sqrt(RADIUS * RADIUS - aside);
				}
			}
			hits += nearest < SIGHT;
		}
		bench::keep(hits);
	};
	bench::compare(1, look, look_plainly, RAYS);
	engine::end_main_loop();
}
