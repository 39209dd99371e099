// 200 crates that tell what they touch, and 200 triggers that nobody enters. The figures are for one of them in one
// physics frame.
#include "bench.h"
#include "crowd.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/physics_direct_body_state2d.hpp>
#include <godot_cpp/classes/physics_server2d.hpp>
#include <godot_cpp/classes/rectangle_shape2d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>

using namespace godot;

// Times physics frames in which machines ask about contacts or overlaps, beside loops that put
// similar questions to the physics server or the area. In both cases the crowd comes first and its
// bodies get their shapes afterwards. The crates need frames to settle before the clock starts;
// the triggers need none.
static constexpr int COUNT = 200;

static CollisionShape2D *square() {
	Ref<RectangleShape2D> shape;
	shape.instantiate();
	shape->set_size(Vector2(20, 20));
	CollisionShape2D *node = memnew(CollisionShape2D);
	node->set_shape(shape);
	return node;
}

/// Pairs of crates that float side by side, asleep.
BENCH("A crate tells what it touches") {
	const Array tell =
			Array::make(bench::make("SCGetContactAction", {{"store_node_in", "node"}, {"store_speed_in", "speed"}}));
	// Numbers 2 and 3 stand at x = 100 and 120: squares 20 wide whose edges just meet, with a wide
	// gap to the next pair.
	const bench::Crowd<RigidBody2D> crowd(
			COUNT, tell, [](int i) { return Vector2((float)(i / 2) * 100 + (float)(i % 2) * 20, 0); });
	for (RigidBody2D *body : crowd.bodies) {
		body->add_child(square());
		// With gravity, the crates would fall, as there is no floor.
		body->set_gravity_scale(0);
	}
	for (int i = 0; i < 200; i++) {
		engine::run_physics_frame();
	}
	const auto ask_plainly = [&] {
		for (const RigidBody2D *body : crowd.bodies) {
			const PhysicsDirectBodyState2D *state =
					PhysicsServer2D::get_singleton()->body_get_direct_state(body->get_rid());
			double fastest = 0;
			for (int i = 0; i < state->get_contact_count(); i++) {
				// The normal points from the other body to this one, so closing in counts as
				// positive. If the other comes from the right at (-5, 0) and this one rests, the
				// normal (-1, 0) gives 5. Bodies that part give less than 0 and leave `fastest`
				// alone.
				const Vector2 approach = state->get_contact_collider_velocity_at_position(i) -
						state->get_contact_local_velocity_at_position(i);
				fastest = std::max(fastest, (double)approach.dot(state->get_contact_local_normal(i)));
				bench::keep(state->get_contact_collider_object(i));
			}
			bench::keep(fastest);
		}
	};
	bench::compare(
			20, [] { engine::run_physics_frame(); }, ask_plainly, COUNT);
}

BENCH("An empty trigger is watched") {
	const Ref<Resource> touching = bench::make("SCTouchingCondition", {{"only_group", "player"}});
	const Array check = Array::make(
			bench::make("SCCheckAction", {{"run_mode", 1}, {"condition", touching}, {"true_event", "entered"}}));
	const bench::Crowd<Area2D> crowd(COUNT, check, [](int i) { return Vector2((float)i * 100, 1000); });
	for (Area2D *area : crowd.bodies) {
		area->add_child(square());
		// The bit of the second layer. Nothing here is put on that layer, so the areas stay empty.
		area->set_collision_mask(2);
	}
	const auto ask_plainly = [&] {
		for (const Area2D *area : crowd.bodies) {
			bench::keep(area->has_overlapping_bodies());
		}
	};
	bench::compare(
			20, [] { engine::run_physics_frame(); }, ask_plainly, COUNT);
}
