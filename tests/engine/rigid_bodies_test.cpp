// Bodies that fall, push each other and come to rest.
#include "bodies_stage.h"

#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/kinematic_collision2d.hpp>
#include <godot_cpp/classes/physics_direct_body_state2d.hpp>
#include <godot_cpp/classes/physics_direct_body_state3d.hpp>
#include <godot_cpp/classes/physics_material.hpp>
#include <godot_cpp/classes/physics_server2d.hpp>
#include <godot_cpp/classes/physics_server3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <cmath>

using namespace stage;

namespace {

// The helpers take a body and return it, so they can be wrapped around solid() and around each
// other, and as templates they serve 2D and 3D bodies alike.
class RigidBodies : public BodiesStage {
protected:
	template <typename T>
	static T *undamped(T *p_body) {
		// In this mode the body's own damping, 0 unless a test sets it, takes the place of the
		// project's instead of being added to it. Without that the speeds below would fade and the
		// exact numbers wouldn't hold.
		p_body->set_linear_damp_mode(T::DAMP_MODE_REPLACE);
		p_body->set_angular_damp_mode(T::DAMP_MODE_REPLACE);
		return p_body;
	}
	template <typename T>
	static T *weightless(T *p_body) {
		p_body->set_gravity_scale(0);
		return undamped(p_body);
	}
	template <typename T>
	static T *with_surface(T *p_body, float p_friction, float p_bounce) {
		Ref<PhysicsMaterial> material;
		material.instantiate();
		material->set_friction(p_friction);
		material->set_bounce(p_bounce);
		p_body->set_physics_material_override(material);
		return p_body;
	}
	template <typename T>
	static T *with_monitor(T *p_body, int p_contacts = 8) {
		// Both settings are needed: with the monitor on but room for 0 contacts, which is the
		// default, no touches would be reported.
		p_body->set_contact_monitor(true);
		p_body->set_max_contacts_reported(p_contacts);
		return p_body;
	}
	// The place is the middle of the crate, and y points down. On ground(), whose top is at 100, a
	// crate of 20 rests at a y of 90, the number that many tests check.
	RigidBody2D *crate(const char *p_name, const Vector2 &p_place) {
		return solid<RigidBody2D>(p_name, p_place, rectangle(20, 20));
	}
	/// Its top is at a height of 100.
	StaticBody2D *ground() { return solid<StaticBody2D>("Ground", Vector2(0, 150), rectangle(2000, 100)); }
	// Gives null for a body that is in no world, so tests that take a body out must check for
	// that.
	static PhysicsDirectBodyState2D *touches_of(const RigidBody2D *p_body) {
		return PhysicsServer2D::get_singleton()->body_get_direct_state(p_body->get_rid());
	}

	// One step is one tick, so step(60) is one second at the usual 60 ticks.
	void step(int p_times) {
		for (int i = 0; i < p_times; i++) {
			physics();
		}
	}
	/// Writes "Crate body_entered" into the log and then does what the test wants.
	void listen(Object *p_body, const char *p_signal, const std::function<void()> &p_reaction = nullptr) {
		Probe *ear = add<Probe>("Ear");
		// The lambda keeps a copy of p_reaction, since the function that was passed in may be gone
		// when the signal comes.
		ear->reaction = [=](const std::string &p_what) {
			if (p_what == "heard" && p_reaction) {
				p_reaction();
			}
		};
		// The signals used here pass the body they are about; unbind(1) drops it because
		// tell_heard takes no argument.
		p_body->connect(p_signal, callable_mp(ear, &Probe::tell_heard).unbind(1));
	}
	void clear_stage() {
		// Freeing a child takes it out of the list, so the first one is freed until none is left;
		// counting upwards would skip every second one.
		while (root->get_child_count() > 0) {
			memdelete(root->get_child(0));
		}
	}
};

} // namespace

TEST_F(RigidBodies, AThrownBodyFliesAlongItsParabola) {
	// The speed is changed before the place in each tick, so the fall in one second is 490 * (1 +
	// 1 / ticks) and not 490. At 60 ticks that is 498.17 - 400 = 98.17, at 240 ticks 492.04 - 400
	// = 92.04.
	for (const auto &[ticks, height] : {std::pair(60, 98.17), std::pair(240, 92.04)}) {
		Engine::get_singleton()->set_physics_ticks_per_second(ticks);
		RigidBody2D *ball = undamped(solid<RigidBody2D>("Ball", Vector2(), circle(5)));
		ball->set_linear_velocity(Vector2(200, -400));
		step(ticks);
		EXPECT_NEAR(ball->get_position().x, 200, 0.01);
		EXPECT_NEAR(ball->get_position().y, height, 0.01);
		clear_stage();
	}
}

TEST_F(RigidBodies, DampingIsTheProjectsAndTheBodysOwn) {
	RigidBody2D *own = solid<RigidBody2D>("Own", Vector2(), circle(5));
	RigidBody2D *both = solid<RigidBody2D>("Both", Vector2(0, 100), circle(5));
	for (RigidBody2D *ball : {own, both}) {
		ball->set_gravity_scale(0);
		ball->set_linear_damp(6);
		ball->set_linear_velocity(Vector2(100, 0));
		ball->set_angular_velocity(10);
	}
	own->set_linear_damp_mode(RigidBody2D::DAMP_MODE_REPLACE);
	physics();
	// One tick takes away damping / 60 of the speed. The own damping of 6 leaves 100 * (1 - 6 /
	// 60) = 90. The other ball adds the project's 0.1 to it, which makes 6.1, and turns with the
	// project's angular damping of 1 alone.
	EXPECT_NEAR(own->get_linear_velocity().x, 90, 1e-3);
	EXPECT_NEAR(both->get_linear_velocity().x, 100 * (1 - 6.1 / 60), 1e-3);
	EXPECT_NEAR(both->get_angular_velocity(), 10 * (1 - 1.0 / 60), 1e-4);
}

TEST_F(RigidBodies, ACollisionKeepsTheMomentum) {
	// A mass of 1 at a speed of 4 hits a mass of 3 at rest, so the momentum is 4. With full bounce
	// the speeds become -2 and 2, and -2 + 3 * 2 = 4; without bounce both move on at 1, and 1 + 3
	// * 1 = 4.
	const struct { float bounce, light, heavy; } cases[] = {{1, -2, 2}, {0, 1, 1}};
	for (const Ref<Shape3D> &shape : {round<SphereShape3D>(0.5f), box({1, 1, 1})}) {
		for (const auto &test : cases) {
			RigidBody3D *light =
					with_surface(weightless(solid<RigidBody3D>("Light", Vector3(), shape)), 1, test.bounce);
			RigidBody3D *heavy = weightless(solid<RigidBody3D>("Heavy", Vector3(3, 0, 0), shape));
			heavy->set_mass(3);
			light->set_linear_velocity(Vector3(4, 0, 0));
			step(60);
			EXPECT_NEAR(light->get_linear_velocity().x, test.light, 1e-3);
			EXPECT_NEAR(heavy->get_linear_velocity().x, test.heavy, 1e-3);
			// The hit goes through the middle, so even with friction nothing may start to turn,
			// also not for the boxes, which meet with whole sides.
			EXPECT_NEAR(heavy->get_angular_velocity().length(), 0, 1e-3);
			clear_stage();
		}
	}
}

TEST_F(RigidBodies, AFastBallHitOffItsMiddleGoesOnAskewAndUnspun) {
	// The cue's friction of 0 has to be enough to keep the touch from spinning either ball.
	RigidBody2D *cue = with_surface(weightless(solid<RigidBody2D>("Cue", Vector2(), circle(10))), 0, 1);
	RigidBody2D *ball = weightless(solid<RigidBody2D>("Ball", Vector2(40, 10), circle(10)));
	// At about 16.7 per tick the cue reaches the ball at an x of 22.7, in the middle of the second
	// tick. The push has to follow from that moment; the places at the end of the tick, with the
	// cue at 33.3, would give a quite different angle.
	cue->set_linear_velocity(Vector2(1000, 0));
	step(10);
	// They touch at 30 degrees.
	EXPECT_LT(ball->get_linear_velocity().distance_to(Vector2(750, 433.01f)), 2);
	EXPECT_LT(cue->get_linear_velocity().distance_to(Vector2(250, -433.01f)), 2);
	EXPECT_NEAR(cue->get_angular_velocity(), 0, 1e-3);
}

TEST_F(RigidBodies, ABallBouncesAsHighAsItsSurfaceLets) {
	// The lower edge of the ball starts 2 above the floor. The speed after the bounce is
	// multiplied by the bounce value and the height by its square, so 0.5 gives 0.25 * 2 = 0.5.
	for (const auto &[bounce, height] : {std::pair(0.5f, 0.5), std::pair(1.0f, 2.0), std::pair(0.0f, 0.0)}) {
		// The height must not depend on how a tick happens to meet the floor, hence several rates,
		// among them some that don't divide evenly.
		for (const int ticks : {60, 50, 144}) {
			Engine::get_singleton()->set_physics_ticks_per_second(ticks);
			solid<StaticBody3D>("Floor", Vector3(0, -1, 0), box({10, 2, 10}));
			RigidBody3D *ball = undamped(solid<RigidBody3D>("Ball", Vector3(0, 2.5f, 0), round<SphereShape3D>(0.5f)));
			with_surface(ball, 1, bounce);
			// Waits for the end of the first fall, so that the starting height doesn't count as
			// the top. The second condition ends the loop for a ball that doesn't bounce and would
			// never get an upward speed.
			while (ball->get_linear_velocity().y <= 0 && ball->get_position().y > 0.51f) {
				physics();
			}
			double top = 0;
			for (int i = 0; i < 10 * ticks; i++) {
				physics();
				top = std::max(top, ball->get_position().y - 0.5);
			}
			EXPECT_NEAR(top, height, 0.003) << bounce << " at " << ticks;
			// With a bounce of 1 the ball jumps several times within the ten seconds and must not
			// gain height from any of them.
			EXPECT_LE(top, 2.0);
			clear_stage();
		}
	}
}

TEST_F(RigidBodies, ACrateSlidesAsFarAsFrictionLets) {
	// In tiles, whose seams must not catch it.
	for (int i = 0; i < 5; i++) {
		solid<StaticBody3D>("Floor", Vector3(i - 0.2f, -1, 0), box({1, 2, 10}));
	}
	RigidBody3D *crate = undamped(solid<RigidBody3D>("Crate", Vector3(0, 0.5f, 0), box({1, 1, 1})));
	with_surface(crate, 0.5f, 0)->set_linear_velocity(Vector3(5, 0, 0));
	step(120);
	// The friction of 0.5 slows the crate by 4.9 per second, which gives 25 / (2 * 4.9) = 2.55. As
	// the speed drops before the place changes, half a tick of the first speed, 5 / 120 = 0.04, is
	// missing, which leaves 2.51. It stands still after about one second, well within the 120
	// ticks.
	EXPECT_NEAR(crate->get_position().x, 2.51, 0.005);
	EXPECT_NEAR(crate->get_position().z, 0, 0.005);
}

TEST_F(RigidBodies, InertiaFollowsFromShapesAndMassOnceTheWorldHasStepped) {
	PhysicsServer2D *server = PhysicsServer2D::get_singleton();
	const auto inertia = [&](const RigidBody2D *p_body) {
		return (double)server->body_get_param(p_body->get_rid(), PhysicsServer2D::BODY_PARAM_INERTIA);
	};
	RigidBody2D *square = weightless(crate("Square", Vector2()));
	EXPECT_EQ(inertia(square), 0);
	square->apply_torque_impulse(1000);
	EXPECT_EQ(square->get_angular_velocity(), 0) << "nothing is known to turn yet";
	physics();
	// For a mass of 1 and sides of 20 this is (400 + 400) / 12 = 66.7. An impulse of 1000 then
	// gives a turning speed of 1000 / 66.7 = 15.
	EXPECT_NEAR(inertia(square), 800.0 / 12, 1e-3);
	square->apply_torque_impulse(1000);
	EXPECT_NEAR(square->get_angular_velocity(), 15, 1e-4);
	square->set_lock_rotation_enabled(true);
	physics();
	EXPECT_EQ(square->get_angular_velocity(), 0);

	RigidBody3D *plank = weightless(solid<RigidBody3D>("Plank", Vector3(), box({3, 1, 1}), 90));
	plank->apply_torque_impulse(Vector3(0, 1, 0));
	// About the long side the inertia is (1 + 1) / 12 = 1 / 6, hence 6. If the turn of the plank
	// were left out, the impulse would act about a short side, with (9 + 1) / 12, and give 1.2.
	EXPECT_NEAR(plank->get_angular_velocity().y, 6, 1e-4) << "about its long side, which stands upright";
}

TEST_F(RigidBodies, ImpulsesActAtOnceAndForcesInOneStep) {
	RigidBody2D *ball = weightless(solid<RigidBody2D>("Ball", Vector2(), circle(5)));
	ball->set_mass(2);
	ball->apply_central_impulse(Vector2(20, 0));
	// An impulse is divided by the mass at once, 20 / 2 = 10, without waiting for a step.
	EXPECT_EQ(ball->get_linear_velocity(), Vector2(10, 0));
	ball->apply_central_force(Vector2(0, 120));
	EXPECT_EQ(ball->get_linear_velocity(), Vector2(10, 0));
	// The force gives 120 / 2 / 60 = 1 in the first of these steps. The second must add nothing,
	// since a force lasts for one step.
	step(2);
	EXPECT_TRUE(ball->get_linear_velocity().is_equal_approx(Vector2(10, 1)));
	tree->set_pause(true);
	// A hundred forces of which even one left over would show as a speed of 2 instead of 1.
	for (int i = 0; i < 100; i++) {
		ball->apply_central_force(Vector2(0, 120));
		physics();
	}
	tree->set_pause(false);
	physics();
	EXPECT_TRUE(ball->get_linear_velocity().is_equal_approx(Vector2(10, 1))) << "a pause must not save up forces";
}

TEST_F(RigidBodies, AStackStandsSleepsHangsAndFalls) {
	StaticBody2D *floor = ground();
	solid<StaticBody3D>("Floor", Vector3(0, -1, 0), box({10, 2, 10}));
	std::vector<RigidBody2D *> crates;
	std::vector<RigidBody3D *> boxes;
	for (int i = 0; i < 5; i++) {
		crates.push_back(crate("Crate", Vector2(i % 2, 90 - 20 * i)));
		// Neighbours touch from the start and are shifted a little against each other, so the
		// stack isn't perfectly straight.
		boxes.push_back(solid<RigidBody3D>("Box", Vector3(0, 0.5f + i, 0.1f * (i % 2)), box({1, 1, 1})));
	}
	Probe *ear = add<Probe>("Ear");
	ear->log = &log;
	// This signal has no argument, so nothing is unbound here, unlike in listen().
	crates[4]->connect("sleeping_state_changed", callable_mp(ear, &Probe::tell_heard));
	told();
	step(600);
	// A single message means that the top crate fell asleep once and didn't wake again during the
	// 600 ticks.
	EXPECT_EQ(told("heard"), Log{"Ear heard"});
	for (int i = 0; i < 5; i++) {
		EXPECT_TRUE(crates[i]->is_sleeping());
		EXPECT_TRUE(boxes[i]->is_sleeping());
		EXPECT_LT(crates[i]->get_position().distance_to(Vector2(i % 2, 90 - 20 * i)), 0.4);
		EXPECT_LT(boxes[i]->get_position().distance_to(Vector3(0, 0.5f + i, 0.1f * (i % 2))), 0.01);
	}

	const Vector2 before = crates[0]->get_position();
	memdelete(floor);
	step(10);
	EXPECT_EQ(crates[0]->get_position(), before) << "nobody woke them";
	// Waking the lowest crate has to wake those above it too, since each rests on the one below.
	crates[0]->set_sleeping(false);
	step(10);
	for (int i = 0; i < 5; i++) {
		// A free fall of 10 ticks is 980 / 3600 * 55 = 15, so 10 leaves room for damping and for
		// crates that start a little later.
		EXPECT_GT(crates[i]->get_position().y, 90 - 20 * i + 10);
	}
}

TEST_F(RigidBodies, AWholePileComesToRest) {
	ground();
	std::vector<RigidBody2D *> crates;
	for (int i = 0; i < 80; i++) {
		// Ten rows of eight, with gaps of 5 between the crates. Every second row is shifted by 7,
		// so the crates land across each other and the pile has to settle.
		crates.push_back(crate("Crate", Vector2(i % 8 * 25 + i / 8 % 2 * 7, 80 - i / 8 * 25)));
	}
	step(900);
	for (const RigidBody2D *one : crates) {
		EXPECT_TRUE(one->is_sleeping());
		EXPECT_LT(one->get_position().y, 90.5) << "nobody is in the ground";
	}
}

TEST_F(RigidBodies, ThingsOfAllShapesComeToRestInABox) {
	solid<StaticBody3D>("Floor", Vector3(0, -1, 0), box({20, 2, 20}));
	for (const int side : {-1, 1}) {
		solid<StaticBody3D>("Wall", Vector3(2.5f * side, 5, 0), box({1, 10, 6}));
		solid<StaticBody3D>("Wall", Vector3(0, 5, 2.5f * side), box({6, 10, 1}));
	}
	// The smallest half thickness is the capsule's 0.3. The limit of 0.29 for the height below
	// follows from it and has to change with these sizes.
	const Ref<Shape3D> shapes[] = {box({1, 1, 1}), round<SphereShape3D>(0.5f), round<CapsuleShape3D>(0.3f, 1.2f),
			round<CylinderShape3D>(0.5f, 0.8f)};
	std::vector<RigidBody3D *> things;
	for (int i = 0; i < 36; i++) {
		const Vector3 place(i % 3 * 1.3f - 1.3f, 1 + i / 9 * 1.5f, i / 3 % 3 * 1.3f - 1.2f);
		// Each thing is turned by another angle, so they don't simply land flat and stay.
		things.push_back(solid<RigidBody3D>("Thing", place, shapes[i % 4], i * 7));
	}
	step(1200);
	for (const RigidBody3D *thing : things) {
		EXPECT_TRUE(thing->is_sleeping());
		EXPECT_GT(thing->get_position().y, 0.29) << "nobody is in the floor";
		// The inner sides of the walls are at 2. A middle beyond 1.75 would mean that a thing is
		// stuck in a wall, since even the thinnest reaches 0.3 from its middle.
		EXPECT_LT(std::max(std::abs(thing->get_position().x), std::abs(thing->get_position().z)), 1.75);
	}
}

TEST_F(RigidBodies, SleepersWakeWhenTheGameTouchesThem) {
	StaticBody2D *floor = ground();
	RigidBody2D *sleeper = crate("Crate", Vector2(0, 90));
	// These run one after the other on the same crate, so their order counts. The floor goes down
	// by 1 before the last one, which puts the top of the sleeper at 81. The other crate starts
	// with its lower side at 79 and, at 60 and falling, covers the gap of 2 within the two steps.
	// Setting a speed must wake the crate even if that speed is zero.
	const std::pair<const char *, std::function<void()>> ways[] = {
			{"an impulse", [&] { sleeper->apply_central_impulse(Vector2(1, 0)); }},
			{"a force", [&] { sleeper->apply_central_force(Vector2(1, 0)); }},
			{"a speed", [&] { sleeper->set_linear_velocity(Vector2()); }},
			{"a place", [&] { sleeper->set_position(sleeper->get_position() + Vector2(1, 0)); }},
			{"a moved floor", [&] { floor->set_position(floor->get_position() + Vector2(0, 1)); }},
			{"another one", [&] { crate("Other", Vector2(0, 69))->set_linear_velocity(Vector2(0, 60)); }},
	};
	for (const auto &[what, touch] : ways) {
		// The crate must fall asleep again after the previous touch, or the next one would prove
		// nothing.
		step(120);
		ASSERT_TRUE(sleeper->is_sleeping()) << what;
		touch();
		step(2);
		EXPECT_FALSE(sleeper->is_sleeping()) << what;
	}
}

TEST_F(RigidBodies, ALandingIsToldOnceWithItsSpeed) {
	StaticBody2D *floor = ground();
	RigidBody2D *body = with_monitor(undamped(crate("Crate", Vector2(0, 50))));
	listen(body, "body_entered");
	listen(body, "body_exited");
	told();
	int landings = 0;
	for (int i = 0; i < 300; i++) {
		physics();
		const PhysicsDirectBodyState2D *state = touches_of(body);
		if (body->get_position().y < 89) {
			EXPECT_EQ(state->get_contact_count(), 0);
			continue;
		}
		ASSERT_EQ(state->get_contact_count(), 2) << "it stands on a whole side, also asleep";
		const Vector2 speed = state->get_contact_local_velocity_at_position(0);
		// Contacts go on being reported while the crate stands, but then with hardly any speed.
		// Just the tick of the impact counts as a landing.
		landings += speed.y > 1;
		if (speed.y > 1) {
			// A fall of 40 gives the root of 2 * 980 * 40 = 280. The contact must tell the speed
			// from before the crate was stopped. One tick changes it by 16, which the 20 allows
			// for.
			EXPECT_NEAR(speed.y, std::sqrt(2 * 980 * 40), 20);
			// The normal points from the floor to the crate, which is up, as y grows downwards.
			EXPECT_EQ(state->get_contact_local_normal(0), Vector2(0, -1));
			EXPECT_NEAR(state->get_contact_local_position(0).y, 100, 0.1);
			EXPECT_EQ(state->get_contact_collider_object(0), floor);
			EXPECT_EQ(state->get_contact_collider_velocity_at_position(0), Vector2());
		}
	}
	EXPECT_EQ(landings, 1);
	EXPECT_TRUE(body->is_sleeping());
	EXPECT_EQ(body->get_colliding_bodies(), Array::make(floor));
	// Two ears listen, one for entering and one for leaving, so a single entry means that the
	// crate came once and never left, not even by falling asleep.
	EXPECT_EQ(told("heard"), Log{"Ear heard"});
	root->remove_child(body);
	EXPECT_EQ(touches_of(body), nullptr) << "it is in no world";
	memdelete(body);
}

TEST_F(RigidBodies, TouchesAreToldFromTheFirstStepWithTheMonitorOn) {
	StaticBody3D *floor = solid<StaticBody3D>("Floor", Vector3(0, -1, 0), box({10, 2, 10}));
	RigidBody3D *body = solid<RigidBody3D>("Box", Vector3(0, 0.5f, 0), box({1, 1, 1}));
	const auto count = [&] {
		return PhysicsServer3D::get_singleton()->body_get_direct_state(body->get_rid())->get_contact_count();
	};
	step(120);
	ASSERT_TRUE(body->is_sleeping());
	// With the monitor off there is nothing to report, although the box stands on the floor.
	EXPECT_EQ(count(), 0);
	with_monitor(body, 3);
	physics();
	// The box stands on four corners, but there is room for three. The touches must appear
	// although the box was asleep when the monitor was turned on.
	EXPECT_EQ(count(), 3) << "of four";
	physics();
	EXPECT_EQ(body->get_colliding_bodies(), Array::make(floor));
	body->set_contact_monitor(false);
	physics();
	EXPECT_EQ(count(), 0);
}

TEST_F(RigidBodies, AThrowCountsAtOnce) {
	RigidBody2D *ball = undamped(solid<RigidBody2D>("Ball", Vector2(), circle(5)));
	ball->set_linear_velocity(Vector2(50, 50));
	ball->set_freeze_enabled(true);
	// The body has a speed but is frozen, so neither that speed nor gravity may move it in these
	// steps.
	step(10);
	EXPECT_EQ(ball->get_position(), Vector2()) << "frozen before it moved";
	idle();
	ball->set_global_position(Vector2(500, 0));
	ball->set_linear_velocity(Vector2(60, 0));
	// Place, speed and release are all set between two steps. The next step must start from all
	// three: 500 + 60 / 60 = 501.
	ball->set_freeze_enabled(false);
	idle();
	EXPECT_EQ(ball->get_position(), Vector2(500, 0));
	physics();
	EXPECT_NEAR(ball->get_position().x, 501, 1e-3);
	EXPECT_EQ(ball->get_linear_velocity().x, 60);
}

TEST_F(RigidBodies, ABodyMovedByCodePushesWithItsSpeed) {
	AnimatableBody2D *pusher = solid<AnimatableBody2D>("Pusher", Vector2(), rectangle(20, 20));
	RigidBody2D *pushed = with_monitor(weightless(crate("Crate", Vector2(21, 0))));
	physics();
	for (int i = 1; i <= 30; i++) {
		// Moves of 2 per tick are a speed of 120, which the crate must take over although nobody
		// sets a speed for the pusher.
		pusher->set_position(Vector2(2 * i, 0));
		physics();
	}
	EXPECT_NEAR(pushed->get_linear_velocity().x, 120, 0.5);
	// The pusher ends at 60 and the crate can't be nearer than 20 to it, so 82 with the tolerance
	// of 1 means just ahead of the pusher.
	EXPECT_NEAR(pushed->get_position().x, 82, 1);

	pushed->set_linear_velocity(Vector2());
	pushed->set_position(Vector2(500, 0));
	PhysicsServer2D *server = PhysicsServer2D::get_singleton();
	EXPECT_EQ(server->body_get_mode(pusher->get_rid()), PhysicsServer2D::BODY_MODE_KINEMATIC);
	// Switching to static and back comes before the new place, so the jump from 60 to 481 isn't
	// taken for a movement, which would be a speed of 25260.
	server->body_set_mode(pusher->get_rid(), PhysicsServer2D::BODY_MODE_STATIC);
	server->body_set_mode(pusher->get_rid(), PhysicsServer2D::BODY_MODE_KINEMATIC);
	// At 481 the pusher overlaps the crate at 500 by 1. Being pushed out of each other must not
	// leave the crate with a speed.
	server->body_set_state(pusher->get_rid(), PhysicsServer2D::BODY_STATE_TRANSFORM, Transform2D(0, Vector2(481, 0)));
	step(10);
	EXPECT_LT(pushed->get_linear_velocity().x, 1) << "it was put there, so it hits nobody";
}

TEST_F(RigidBodies, ACharacterMeetsACrateLikeAWall) {
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(), rectangle(20, 20));
	RigidBody2D *met = with_monitor(weightless(crate("Crate", Vector2(30, 0))));
	physics();
	hero->move_and_collide(Vector2(50, 0));
	physics();
	EXPECT_NEAR(hero->get_position().x, 10, 0.2);
	EXPECT_EQ(met->get_linear_velocity(), Vector2());
	ASSERT_GT(touches_of(met)->get_contact_count(), 0);
	// The hero gets 10 far before the crate stops it, and 10 in one tick is 600 per second. The
	// speed follows from the way it really went, not from the 50 it asked for.
	EXPECT_NEAR(touches_of(met)->get_contact_collider_velocity_at_position(0).x, 600, 10);
}

TEST_F(RigidBodies, ACharacterThatTurnsRoundByItsScaleTurnsNobody) {
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(), rectangle(20, 20));
	RigidBody2D *hat = crate("Hat", Vector2(0, -20));
	step(30);
	// A mirrored x axis can also be read as half a turn. If the body's turning speed were taken
	// from that, the jump within one tick would throw the hat off.
	for (const Vector2 &scale : {Vector2(-1, 1), Vector2(1, 1), Vector2(1, -1)}) {
		hero->set_scale(scale);
		step(2);
		EXPECT_NEAR(hat->get_angular_velocity(), 0, 0.01);
		EXPECT_NEAR(hat->get_position().x, 0, 0.1);
	}
}

TEST_F(RigidBodies, OnlyWhoLooksForTheOtherIsPushed) {
	const auto meet = [&](uint32_t p_first_mask, uint32_t p_second_mask) {
		RigidBody2D *first = with_surface(weightless(solid<RigidBody2D>("First", Vector2(), circle(10))), 0, 1);
		RigidBody2D *second = weightless(solid<RigidBody2D>("Second", Vector2(40, 0), circle(10)));
		first->set_linear_velocity(Vector2(60, 0));
		first->set_collision_mask(p_first_mask);
		second->set_collision_mask(p_second_mask);
		step(60);
		const Vector2 speeds(first->get_linear_velocity().x, second->get_linear_velocity().x);
		clear_stage();
		return speeds;
	};
	EXPECT_TRUE(meet(1, 1).is_equal_approx(Vector2(0, 60)));
	// Just the first ball looks for the other, so to it the second is like a wall: it goes back at
	// -60, and the second stays at rest.
	EXPECT_TRUE(meet(1, 0).is_equal_approx(Vector2(-60, 0)));
	// Now the second meets a wall that comes at 60 and bounces off it at full strength, so it
	// leaves at 2 * 60 = 120 while the first goes on undisturbed.
	EXPECT_TRUE(meet(0, 1).is_equal_approx(Vector2(60, 120)));
	EXPECT_TRUE(meet(0, 0).is_equal_approx(Vector2(60, 0)));
}

TEST_F(RigidBodies, SignalsMayFreeAnyone) {
	for (const char *victim : {"Crate", "Ground", "Area", "Other"}) {
		ground();
		RigidBody2D *body = with_monitor(crate("Crate", Vector2(0, 85)));
		with_monitor(crate("Other", Vector2(0, 64)));
		Area2D *area = solid<Area2D>("Area", Vector2(0, 90), circle(30));
		// This captures victim by reference, and the ears keep a copy of the function, so the
		// stage is cleared before the round ends.
		const auto free_victim = [&] {
			// Both signals can come, and the first may have freed the victim already, so it is
			// looked up anew each time.
			if (Node *node = root->get_node_or_null(victim)) {
				memdelete(node);
			}
		};
		listen(body, "body_entered", free_victim);
		listen(area, "body_entered", free_victim);
		step(30);
		// Nothing but the signal handlers frees the victim, so this also shows that a signal was
		// sent.
		EXPECT_FALSE(root->has_node(victim));
		clear_stage();
	}
}

TEST_F(RigidBodies, LeavingComingBackAndStandingTimeAreNoTrouble) {
	ground();
	RigidBody2D *body = crate("Crate", Vector2(0, 0));
	RigidBody2D *other = crate("Other", Vector2(200, -25));
	step(20);
	const Vector2 place = body->get_position(), speed = body->get_linear_velocity();
	root->remove_child(body);
	step(5);
	// Outside the tree the body neither falls nor loses its speed, and both are there again when
	// it comes back.
	EXPECT_EQ(body->get_position(), place);
	root->add_child(body);
	EXPECT_EQ(body->get_linear_velocity(), speed);
	// With a scale of 0 a step has no length, so any division by it would give numbers that aren't
	// finite.
	Engine::get_singleton()->set_time_scale(0);
	const Vector2 other_place = other->get_position();
	step(10);
	EXPECT_EQ(body->get_position(), place);
	EXPECT_EQ(other->get_position(), other_place);
	// From here the length of a step grows a hundredfold between one tick and the next, which must
	// not fling the falling bodies about.
	Engine::get_singleton()->set_time_scale(0.01);
	step(10);
	Engine::get_singleton()->set_time_scale(1);
	step(200);
	EXPECT_TRUE(body->get_position().is_finite());
	EXPECT_NEAR(body->get_position().y, 90, 0.5);
}

TEST_F(RigidBodies, NonsenseStopsNobodyElse) {
	ground();
	RigidBody2D *good = crate("Good", Vector2(0, 0));
	// This one stands right in the way of the good crate. Once its place is no number, it must not
	// hold that one up on its way to the ground.
	RigidBody2D *lost = crate("Lost", Vector2(0, 40));
	RigidBody2D *mad = crate("Mad", Vector2(100, 0));
	RigidBody2D *bare = add<RigidBody2D>("Bare");
	good->set_mass(0);
	// The mass of 0 is refused with a message and the old value stays.
	EXPECT_EQ(take_errors(), 1u);
	EXPECT_EQ(good->get_mass(), 1);
	lost->set_position(Vector2(NAN, 0));
	mad->apply_central_impulse(Vector2(0, NAN));
	step(120);
	// The world has made 120 steps with the nonsense in place, so it must not be reported again in
	// each of them.
	EXPECT_EQ(take_errors(), 2u) << "one message for each";
	EXPECT_NEAR(good->get_position().y, 90, 0.5);
	// The impulse is dropped as a whole, and the crate falls as if it had never come.
	EXPECT_NEAR(mad->get_position().y, 90, 0.5);
	EXPECT_GT(bare->get_position().y, 500) << "without a shape it falls for ever";
	// A proper place is enough to bring the lost body back into the simulation.
	lost->set_position(Vector2(-100, 0));
	step(120);
	EXPECT_NEAR(lost->get_position().y, 90, 0.5);
}
