// 200 machines that look for the ground in every tick. The figures are for one of them in one physics frame.
#include "bench.h"
#include "crowd.h"

#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/physics_direct_space_state2d.hpp>
#include <godot_cpp/classes/physics_ray_query_parameters2d.hpp>
#include <godot_cpp/classes/rectangle_shape2d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/world2d.hpp>

using namespace godot;

// Lets each machine cast a ray downwards in every physics frame, beside a loop that makes the same
// query through the space state. The ground is added after the crowd but before the first frame,
// so both sides have something to hit.
BENCH("A ray looks for the ground") {
	constexpr int COUNT = 200;
	const Array look = Array::make(bench::make("SCRaycastAction",
			{{"run_mode", 1}, {"direction", Vector2(0, 1)}, {"distance", 160}, {"store_node_in", "ground"}}));
	const bench::Crowd<> crowd(COUNT, look, [](int i) { return Vector2((float)i * 10, 0); });
	Ref<RectangleShape2D> slab;
	slab.instantiate();
	slab->set_size(Vector2(4000, 20));
	CollisionShape2D *shape = memnew(CollisionShape2D);
	shape->set_shape(slab);
	StaticBody2D *ground = memnew(StaticBody2D);
	ground->add_child(shape);
	// The slab's top is at y 90, within the ray's 160. It reaches to x 2000, and the last body
	// stands at 1990.
	ground->set_position(Vector2(0, 100));
	crowd.tree->get_root()->add_child(ground);

	const auto look_plainly = [&] {
		for (Node2D *body : crowd.bodies) {
			const Vector2 here = body->get_global_position();
			const Ref<PhysicsRayQueryParameters2D> query =
					PhysicsRayQueryParameters2D::create(here, here + Vector2(0, 160), 1);
			// Keeping the result stops the compiler from dropping the query.
			bench::keep(body->get_world_2d()->get_direct_space_state()->intersect_ray(query));
		}
	};
	bench::compare(
			20, [] { engine::run_physics_frame(); }, look_plainly, COUNT);
}
