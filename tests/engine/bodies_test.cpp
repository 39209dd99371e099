// Areas that notice what comes in, bodies that are moved by code, and what rigid bodies touch.
#include "bodies_stage.h"

#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/kinematic_collision2d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <cmath>

using namespace stage;

namespace {

// A test sets up solid objects, moves or changes them, lets physics frames pass and compares the
// log with what it expects. Signals reach the log through listen() and the Listener, or through
// probes; characters are driven by walk() and the pointer by click(). What an area meets becomes
// known one frame after the step that finds it, which is why so many checks follow two calls of
// physics().
class Bodies : public BodiesStage {
protected:
	/// Writes "Door body_entered Hero" into the log.
	void listen(Node *p_node) {
		for (const char *signal : {"body_entered", "body_exited", "area_entered", "area_exited"}) {
			// Areas have all four signals and rigid bodies just the two about bodies; connecting
			// one that doesn't exist would be an error.
			if (p_node->has_signal(signal)) {
				// Bound arguments follow those of the signal, so hear() gets who came, then the
				// signal, then the listener's name as it was when connected.
				p_node->connect(signal, callable_mp(listener, &Listener::hear).bind(signal, p_node->get_name()));
			}
		}
	}

	// A plain Object outside the tree: it outlives nodes that a test frees, and somebody has to
	// free it by hand, which TearDown does.
	class Listener : public Object {
		GDCLASS(Listener, Object)
	public:
		Log *log = nullptr;
		std::function<void()> reaction;
		void hear(Node *p_who, const String &p_what, const String &p_listener) {
			log->push_back((p_listener + String(" ") + p_what + " " + String(p_who->get_name())).utf8().get_data());
			// Calls a copy, so a reaction may replace or clear the member without destroying the
			// function that is running.
			if (const auto react = reaction) {
				react();
			}
		}
		void hear_pick(Node *p_camera, const Ref<InputEvent> &p_event, const Vector3 &p_place, const Vector3 &p_normal,
				int p_shape, const String &p_listener) {
			// Rounded to hundredths, so that small errors of the collision can't change the text
			// that is compared.
			const String surface = String(p_place.snappedf(0.01)) + ", " + String(p_normal.snappedf(0.01));
			// "heard" is in the line because click() asks told() for that word.
			log->push_back((p_listener + String(" at ") + surface + " heard").utf8().get_data());
		}

	protected:
		static void _bind_methods() {}
	};
	Listener *listener = nullptr;

	void SetUp() override {
		Stage::SetUp();
		// The class has to be known before the first memnew, but may be registered just once in a
		// process; the static makes later tests skip it.
		[[maybe_unused]] static const bool known = (ClassDB::register_class<Listener>(), true);
		listener = memnew(Listener);
		listener->log = &log;
	}
	void TearDown() override {
		// The stage goes first, so that a signal sent while it is taken down would still find its
		// listener.
		Stage::TearDown();
		memdelete(listener);
	}

	/// Presses there and tells what was heard in the next physics frame.
	Log click(const Vector2 &p_place) {
		Ref<InputEventMouseButton> event;
		event.instantiate();
		event->set_button_index(MOUSE_BUTTON_LEFT);
		event->set_pressed(true);
		event->set_position(p_place);
		root->push_input(event);
		// Objects are picked in the physics frame, not when the event is pushed, so nothing is
		// heard before this.
		physics();
		return told("heard");
	}

	/// Moves a character for some physics frames with the velocity that the rule gives it.
	template <typename T, typename F>
	void walk(T *p_body, int p_frames, F p_velocity) {
		Probe *feet = add<Probe>("Feet");
		// No log, or each step would add lines to what the test compares.
		feet->log = nullptr;
		feet->reaction = [&](const std::string &p_what) {
			if (p_what == "physics") {
				// The rule is given the velocity that the last slide left, so a fall grows from
				// frame to frame and a landing clears it. This runs inside the physics step
				// because move_and_slide() takes its time step from there.
				p_body->set_velocity(p_velocity(p_body->get_velocity()));
				p_body->move_and_slide();
			}
		};
		for (int i = 0; i < p_frames; i++) {
			physics();
		}
		// The reaction refers to this call's arguments and must not outlive them.
		memdelete(feet);
	}
};

} // namespace

TEST_F(Bodies, ShapesMeetWhereTheyReallyAre2D) {
	// Two circles of 10 meet below a distance of 20: 14.2 on both axes is 20.08, 14.1 is 19.94. At
	// 45 degrees a square of 20 reaches 14.14 to the side, so 23 is within 10 + 14.14; at (18, 18)
	// the corner (10, 10) lies 8 + 8 = 16 from its middle, counted along the axes, and misses.
	// Sharing an edge isn't meeting.
	const struct {
		const char *what;
		Ref<Shape2D> area, body;
		Vector2 offset;
		double degrees;
		bool meets;
	} cases[] = {
			{"circles just apart on the diagonal", circle(10), circle(10), {14.2f, 14.2f}, 0, false},
			{"circles just touching on the diagonal", circle(10), circle(10), {14.1f, 14.1f}, 0, true},
			{"circle beside a corner, inside its box", circle(10), rectangle(20, 20), {17.5f, 17.5f}, 0, false},
			{"circle over a corner", circle(10), rectangle(20, 20), {16.5f, 16.5f}, 0, true},
			{"rectangles edge to edge", rectangle(20, 20), rectangle(20, 20), {20, 0}, 0, false},
			{"a turned rectangle reaches further", rectangle(20, 20), rectangle(20, 20), {23, 0}, 45, true},
			{"but not with its corners' box", rectangle(20, 20), rectangle(20, 20), {18, 18}, 45, false},
			{"one inside the other", rectangle(100, 100), circle(1), {5, 5}, 0, true},
			{"capsule beside its round end", capsule(10, 60), circle(5), {13, 30}, 0, false},
			{"capsule at its side", capsule(10, 60), circle(5), {14, 15}, 0, true},
			{"a lying capsule", capsule(10, 60), capsule(10, 60), {35, 0}, 90, true},
	};
	for (const auto &test : cases) {
		Area2D *area = solid<Area2D>("Area", Vector2(1000, 500), test.area);
		solid<StaticBody2D>("Body", Vector2(1000, 500) + test.offset, test.body, test.degrees);
		physics();
		physics();
		EXPECT_EQ(area->has_overlapping_bodies(), test.meets) << test.what;
		// Child 0 each time, as the rest move up. The next row must find neither the old area nor
		// the old body.
		while (root->get_child_count() > 0) {
			memdelete(root->get_child(0));
		}
	}
}

TEST_F(Bodies, ShapesMeetWhereTheyReallyAre3D) {
	// The same in space: balls of 1 are 2.08 apart at 1.2 on each axis and 1.91 at 1.1. The turned
	// box reaches 1.41, so 2.3 is less than 1 + 1.41. Crossed capsules of radius 0.5 meet below 1.
	// The box's edge at (0.8, 0.8) is 1.13 from the cylinder's axis and stays outside its radius
	// of 1.
	const struct {
		const char *what;
		Ref<Shape3D> area, body;
		Vector3 offset;
		double degrees;
		bool meets;
	} cases[] = {
			{"balls apart on the diagonal", round<SphereShape3D>(1), round<SphereShape3D>(1), {1.2f, 1.2f, 1.2f}, 0,
					false},
			{"balls meeting", round<SphereShape3D>(1), round<SphereShape3D>(1), {1.1f, 1.1f, 1.1f}, 0, true},
			{"ball beside a corner", round<SphereShape3D>(1), box({2, 2, 2}), {1.6f, 1.6f, 1.6f}, 0, false},
			{"ball over a corner", round<SphereShape3D>(1), box({2, 2, 2}), {1.5f, 1.5f, 1.5f}, 0, true},
			{"boxes face to face", box({2, 2, 2}), box({2, 2, 2}), {0, 2, 0}, 0, false},
			{"a turned box", box({2, 2, 2}), box({2, 2, 2}), {2.3f, 0, 0}, 45, true},
			{"crossed capsules", round<CapsuleShape3D>(0.5f, 4), round<CapsuleShape3D>(0.5f, 4), {0, 0, 0.9f}, 90,
					true},
			{"crossed capsules apart", round<CapsuleShape3D>(0.5f, 4), round<CapsuleShape3D>(0.5f, 4), {0, 0, 1.1f}, 90,
					false},
			{"cylinder beside its rim", round<CylinderShape3D>(1, 2), box({2, 2, 2}), {1.8f, 0, 1.8f}, 0, false},
			{"cylinder from above", round<CylinderShape3D>(1, 2), box({2, 2, 2}), {0, 1.9f, 0}, 0, true},
	};
	for (const auto &test : cases) {
		Area3D *area = solid<Area3D>("Area", Vector3(100, 5, -30), test.area);
		solid<StaticBody3D>("Body", Vector3(100, 5, -30) + test.offset, test.body, test.degrees);
		physics();
		physics();
		EXPECT_EQ(area->has_overlapping_bodies(), test.meets) << test.what;
		while (root->get_child_count() > 0) {
			memdelete(root->get_child(0));
		}
	}
}

TEST_F(Bodies, AreaTellsWhoComesAndGoes) {
	Area2D *door = solid<Area2D>("Door", Vector2(0, 0), rectangle(20, 20));
	listen(door);
	StaticBody2D *hero = solid<StaticBody2D>("Hero", Vector2(100, 0), circle(5));
	Area2D *lamp = solid<Area2D>("Lamp", Vector2(100, 0), circle(5));
	physics();
	hero->set_position(Vector2(5, 0));
	lamp->set_position(Vector2(5, 0));
	physics();
	EXPECT_EQ(told(), Log()) << "the step has only just found them";
	EXPECT_FALSE(door->overlaps_body(hero));
	physics();
	// Bodies are told before areas when both come in the same step.
	EXPECT_EQ(told(), (Log{"Door body_entered Hero", "Door area_entered Lamp"}));
	EXPECT_EQ(door->get_overlapping_bodies(), Array::make(hero));
	EXPECT_EQ(door->get_overlapping_areas(), Array::make(lamp));
	run(0.1);
	EXPECT_EQ(told(), Log()) << "staying inside is no news";

	hero->set_position(Vector2(100, 0));
	physics();
	physics();
	EXPECT_EQ(told(), Log{"Door body_exited Hero"});
	memdelete(lamp);
	// Freeing what is inside is told at once, without a physics frame.
	EXPECT_EQ(told(), Log{"Door area_exited Lamp"});
}

TEST_F(Bodies, LayersAndSwitchesDecideWhoIsNoticed) {
	Area2D *door = solid<Area2D>("Door", Vector2(), circle(10));
	StaticBody2D *hero = solid<StaticBody2D>("Hero", Vector2(), circle(10));
	Area2D *lamp = solid<Area2D>("Lamp", Vector2(), circle(10));
	listen(door);
	CollisionShape2D *heros_shape = Object::cast_to<CollisionShape2D>(hero->get_child(0));
	// The steps build on each other, so their order matters. A layer of 4 is a bit mask and means
	// layer number 3, the one that set_collision_mask_value(3, true) adds. The lamp stays
	// unmonitorable once switched off, so the later steps speak of the hero alone.
	const struct {
		const char *what;
		std::function<void()> change;
		Log expected;
	} steps[] = {
			{"all by default", [] {}, {"Door body_entered Hero", "Door area_entered Lamp"}},
			{"a layer that the mask lacks", [&] { hero->set_collision_layer(4); }, {"Door body_exited Hero"}},
			{"the mask gets it", [&] { door->set_collision_mask_value(3, true); }, {"Door body_entered Hero"}},
			{"the other's mask is no matter", [&] { hero->set_collision_mask(0); }, {}},
			{"no longer monitorable", [&] { lamp->set_monitorable(false); }, {"Door area_exited Lamp"}},
			{"a disabled shape", [&] { heros_shape->set_disabled(true); }, {"Door body_exited Hero"}},
			{"and back", [&] { heros_shape->set_disabled(false); }, {"Door body_entered Hero"}},
			{"a disabled node leaves the physics", [&] { hero->set_process_mode(Node::PROCESS_MODE_DISABLED); },
					{"Door body_exited Hero"}},
			{"and comes back", [&] { hero->set_process_mode(Node::PROCESS_MODE_INHERIT); }, {"Door body_entered Hero"}},
			{"no longer monitoring", [&] { door->set_monitoring(false); }, {"Door body_exited Hero"}},
			{"monitoring again", [&] { door->set_monitoring(true); }, {"Door body_entered Hero"}},
	};
	for (const auto &step : steps) {
		step.change();
		physics();
		physics();
		EXPECT_EQ(told(), step.expected) << step.what;
	}
	// Switching things on and off between frames must not cause errors either.
	EXPECT_EQ(errors, std::vector<std::string>());
}

TEST_F(Bodies, SignalsMayFreeAnyone) {
	Area2D *door = solid<Area2D>("Door", Vector2(), circle(10));
	listen(door);
	for (const char *name : {"One", "Two", "Three"}) {
		solid<StaticBody2D>(name, Vector2(), circle(10));
	}
	// The first arrival frees Two before it has been told of, so its name turns up nowhere. The
	// second frees the door, which then tells that One and Three have left. The door's pointer is
	// used only while a node of that name is in the tree.
	listener->reaction = [&] {
		if (Node *two = root->get_node_or_null("Two")) {
			memdelete(two);
		} else if (root->has_node("Door")) {
			memdelete(door);
		}
	};
	physics();
	physics();
	physics();
	EXPECT_EQ(told(),
			(Log{"Door body_entered One", "Door body_entered Three", "Door body_exited One",
					"Door body_exited Three"}));
}

TEST_F(Bodies, CharacterFallsLandsAndWalksToTheWall) {
	// Two floor tiles side by side, whose seam must not catch the feet.
	solid<StaticBody2D>("Floor", Vector2(0, 100), rectangle(100, 20));
	solid<StaticBody2D>("Floor2", Vector2(100, 100), rectangle(100, 20));
	solid<StaticBody2D>("Wall", Vector2(140, 50), rectangle(20, 100));
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(0, 50), rectangle(20, 20));
	// Gravity adds 16 to the downward speed each frame, while the sideways speed is set anew and
	// so doesn't suffer from earlier contacts.
	const auto fall = [](float p_pace) {
		return [=](const Vector2 &p_velocity) { return Vector2(p_pace, p_velocity.y + 16); };
	};
	// Speeds of 16 to 80 over five frames make 4 units, far less than the 30 to the floor.
	walk(hero, 5, fall(0));
	EXPECT_FALSE(hero->is_on_floor());
	walk(hero, 60, fall(0));
	EXPECT_TRUE(hero->is_on_floor());
	EXPECT_FALSE(hero->is_on_wall());
	// The floor's top is at 90 and the hero is 10 from middle to foot.
	EXPECT_NEAR(hero->get_position().y, 80, 0.2);
	EXPECT_EQ(hero->get_velocity(), Vector2());

	walk(hero, 30, fall(120));
	EXPECT_NEAR(hero->get_position().x, 60, 0.1) << "two units a frame";
	EXPECT_EQ(hero->get_velocity(), Vector2(120, 0));
	EXPECT_FALSE(hero->is_on_wall());

	// The wall's face is at 130, so the middle stops at 120. That takes about half of these
	// frames; in the others the hero pushes in vain and its speed is taken away.
	walk(hero, 60, fall(120));
	EXPECT_TRUE(hero->is_on_wall());
	EXPECT_TRUE(hero->is_on_floor());
	EXPECT_NEAR(hero->get_position().x, 120, 0.2);
	EXPECT_NEAR(hero->get_velocity().x, 0, 1e-3);
	EXPECT_TRUE(hero->get_wall_normal().is_equal_approx(Vector2(-1, 0)));

	walk(hero, 1, [](const Vector2 &) { return Vector2(0, -300); });
	EXPECT_FALSE(hero->is_on_floor()) << "a jump leaves the floor at once";
}

TEST_F(Bodies, CharacterFeelsTheWallEachFrameThatItLeansOnIt) {
	solid<StaticBody2D>("Wall", Vector2(120, 0), rectangle(20, 1000));
	// The slowest pace moves less than a hundredth of a unit per frame, the fastest half a unit.
	// Contact would be at 100, but the body keeps its default margin of 0.08, hence 99.92.
	for (const float pace : {0.5f, 2.0f, 30.0f}) {
		CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(99.9f, 0), rectangle(20, 20));
		walk(hero, 30, [&](const Vector2 &) { return Vector2(pace, 0); });
		for (int frame = 0; frame < 10; frame++) {
			// It slides down while leaning, and a slide along the wall must not lose the contact.
			walk(hero, 1, [&](const Vector2 &) { return Vector2(pace, 60); });
			EXPECT_TRUE(hero->is_on_wall()) << pace << ", frame " << frame;
		}
		EXPECT_NEAR(hero->get_position().x, 99.92, 0.01);
		memdelete(hero);
	}
}

TEST_F(Bodies, CharacterRidesOnWhatMoves) {
	for (const Vector2 &way : {Vector2(60, 0), Vector2(0, 60), Vector2(0, -60), Vector2(-30, -30)}) {
		SCOPED_TRACE(String(way).utf8().get_data());
		AnimatableBody2D *ferry = solid<AnimatableBody2D>("Ferry", Vector2(0, 20), rectangle(80, 20));
		CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(0, -0.1f), rectangle(20, 20));
		// Moves the ferry by a 60th of its way, then gives the hero a speed that knows nothing of
		// the ferry. In the air the hero keeps the speed it has, so what it took along at the jump
		// can be checked.
		const auto at_speed = [&](float p_velocity) {
			return [=](const Vector2 &p_now) {
				ferry->set_position(ferry->get_position() + way / 60);
				return hero->is_on_floor() ? Vector2(0, p_velocity) : p_now;
			};
		};
		walk(hero, 5, [](const Vector2 &) { return Vector2(0, 10); });
		// A few frames with the ferry in motion come before the measuring, so that setting off
		// doesn't count as slipping.
		walk(hero, 5, at_speed(10));
		const Vector2 place = hero->get_position() - ferry->get_position();
		walk(hero, 60, at_speed(10));
		EXPECT_TRUE(hero->is_on_floor());
		EXPECT_LT((hero->get_position() - ferry->get_position()).distance_to(place), 0.2);
		// The first frame leaves the floor and takes on the ferry's speed, the second keeps it:
		// (60, -200) for the first way.
		walk(hero, 2, at_speed(-200));
		EXPECT_LT(hero->get_velocity().distance_to(Vector2(0, -200) + way), 0.1) << "it jumps off with that speed, too";
		memdelete(hero);
		memdelete(ferry);
	}
}

TEST_F(Bodies, FloatingCharacterKnowsOnlyWalls) {
	solid<StaticBody2D>("Floor", Vector2(0, 100), rectangle(100, 20));
	CharacterBody2D *ship = solid<CharacterBody2D>("Ship", Vector2(0, 70), circle(10));
	// In this mode whatever is touched counts as a wall, the floor below as well. The ship comes
	// down 10 units to 80, then goes on sideways at one unit a frame.
	ship->set_motion_mode(CharacterBody2D::MOTION_MODE_FLOATING);
	walk(ship, 30, [](const Vector2 &) { return Vector2(60, 60); });
	EXPECT_TRUE(ship->is_on_wall());
	EXPECT_FALSE(ship->is_on_floor());
	EXPECT_NEAR(ship->get_position().x, 30, 0.1) << "it slides on";
	EXPECT_NEAR(ship->get_position().y, 80, 0.2);
}

TEST_F(Bodies, CharacterWalksDownSlopesAndStandsOnThem3D) {
	// The top of a slope of 30 degrees passes through the origin.
	solid<StaticBody3D>("Slope", Vector3(0, -1 / std::cos(0.5235988), 0), box({40, 2, 10}), 30);
	CharacterBody3D *hero = solid<CharacterBody3D>("Hero", Vector3(0, 2, 0), round<CapsuleShape3D>(0.5f, 2));
	const auto fall = [](float p_pace) {
		return [=](const Vector3 &p_velocity) { return Vector3(p_pace, p_velocity.y - 0.16f, 0); };
	};
	walk(hero, 120, fall(0));
	// The places below are compared with where it stands, so there is no point in going on without
	// a landing.
	ASSERT_TRUE(hero->is_on_floor());
	const Vector3 stood = hero->get_position();
	// Gravity still pulls in each frame; standing still on the slope is the body's own doing.
	walk(hero, 60, fall(0));
	EXPECT_TRUE(hero->get_position().is_equal_approx(stood)) << "it must not creep down";

	int frames_in_the_air = 0;
	// One frame at a time, since a short hop between two frames would not show at the end.
	for (int i = 0; i < 60; i++) {
		walk(hero, 1, fall(-3));
		frames_in_the_air += !hero->is_on_floor();
	}
	EXPECT_EQ(frames_in_the_air, 0);
	EXPECT_LT(hero->get_position().x, stood.x - 2);
	// The slope falls towards negative x, so going down by tan(30 degrees) per unit shows that the
	// feet kept to it.
	EXPECT_NEAR(hero->get_position().y - stood.y, (hero->get_position().x - stood.x) * std::tan(0.5235988), 0.05);
	EXPECT_NEAR(hero->get_floor_angle(), 0.5235988, 1e-3);
}

TEST_F(Bodies, AKerbLiftsNobodyWhoWalksIntoIt) {
	solid<StaticBody3D>("Floor", Vector3(0, -0.5f, 0), box({40, 1, 10}));
	solid<StaticBody3D>("Kerb", Vector3(6, 0, 0), box({10, 0.5f, 10}));
	const auto walk_from = [](float p_pace) {
		return [=](const Vector3 &p_velocity) { return Vector3(p_pace, p_velocity.y - 0.16f, 1); };
	};
	for (const bool blocks : {true, false}) {
		// The kerb's top is at 0.25, lower than the capsule's radius of 0.4, so the round foot
		// meets its edge on a slant of about 68 degrees. That is too steep for a floor and counts
		// as a wall, yet a slide along it would lead upwards. Standing height is 0.9, on top of
		// the kerb 1.15.
		CharacterBody3D *hero = solid<CharacterBody3D>("Hero", Vector3(0, 0.91f, 0), round<CapsuleShape3D>(0.4f, 1.8f));
		hero->set_floor_block_on_wall_enabled(blocks);
		float highest = 0;
		for (int i = 0; i < 60; i++) {
			walk(hero, 1, walk_from(4));
			highest = std::max(highest, hero->get_position().y);
		}
		if (blocks) {
			EXPECT_LT(highest, 0.93f);
			EXPECT_TRUE(hero->is_on_floor());
			EXPECT_TRUE(hero->is_on_wall());
			// One unit a second along the kerb for 60 frames: the block stops the climb, not this.
			EXPECT_NEAR(hero->get_position().z, 1, 0.05) << "it slides along";
		} else {
			EXPECT_GT(highest, 1.15f);
		}
		memdelete(hero);
	}
}

TEST_F(Bodies, MovedBodyStopsAndTellsWhatItMet) {
	StaticBody2D *wall = solid<StaticBody2D>("Wall", Vector2(100, 0), rectangle(20, 100));
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(), circle(10));
	// From the hero's edge at 10 to the wall's face at 90 there are 80 units: 50 fit, 90 don't.
	// Asking moves nothing.
	EXPECT_FALSE(hero->test_move(hero->get_global_transform(), Vector2(50, 0)));
	EXPECT_TRUE(hero->test_move(hero->get_global_transform(), Vector2(90, 0)));
	EXPECT_EQ(hero->get_position(), Vector2());

	const Ref<KinematicCollision2D> met = hero->move_and_collide(Vector2(200, 0));
	ASSERT_TRUE(met.is_valid());
	EXPECT_EQ(met->get_collider(), wall);
	EXPECT_TRUE(met->get_normal().is_equal_approx(Vector2(-1, 0)));
	// The point of contact lies on the wall's face, while the hero's middle stays a radius short
	// of it.
	EXPECT_NEAR(met->get_position().x, 90, 0.1);
	EXPECT_NEAR(hero->get_position().x, 80, 0.2);
	// What was travelled and what was left add up to the motion asked for.
	EXPECT_NEAR(met->get_travel().x + met->get_remainder().x, 200, 0.2);

	// With the exception the same motion passes through the wall and meets nothing.
	hero->add_collision_exception_with(wall);
	EXPECT_FALSE(hero->move_and_collide(Vector2(200, 0)).is_valid());
}

TEST_F(Bodies, RigidBodyTellsContactsOnlyWhenAsked) {
	solid<StaticBody2D>("Floor", Vector2(0, 20), rectangle(100, 20));
	RigidBody2D *crate = solid<RigidBody2D>("Crate", Vector2(), rectangle(20, 20));
	listen(crate);
	physics();
	physics();
	EXPECT_EQ(told(), Log());
	crate->set_contact_monitor(true);
	// Both settings are needed: by default no contacts are kept, and the monitor would have
	// nothing to tell.
	crate->set_max_contacts_reported(4);
	physics();
	physics();
	EXPECT_EQ(told(), Log{"Crate body_entered Floor"});
	// The crate touched the floor from the start; lifted by 30, it can't fall back within two
	// frames.
	crate->set_position(Vector2(0, -30));
	physics();
	physics();
	EXPECT_EQ(told(), Log{"Crate body_exited Floor"});
}

TEST_F(Bodies, PointerReachesPickableObjectsThatNothingCovers) {
	Area2D *door = solid<Area2D>("Door", Vector2(100, 100), circle(20));
	StaticBody2D *wall = solid<StaticBody2D>("Wall", Vector2(100, 100), circle(20));
	for (Node *node : {(Node *)door, (Node *)wall}) {
		Probe *probe = add<Probe>((String(node->get_name()) + "Probe").utf8().get_data());
		const Callable heard = callable_mp(probe, &Probe::tell_heard);
		node->connect("mouse_entered", heard);
		node->connect("mouse_exited", heard);
		// This signal brings the viewport, the event and the shape, none of which tell_heard
		// takes; the mouse signals bring nothing.
		node->connect("input_event", heard.unbind(3));
	}
	told();
	// 16 on both axes is 22.6 from the middle, outside the radius of 20 though inside its box; 10
	// on both is 14.1 and hits.
	EXPECT_EQ(click({116, 116}), Log()) << "beside the circle";
	EXPECT_EQ(click({110, 110}), (Log{"DoorProbe heard", "DoorProbe heard"})) << "entered and clicked; walls by choice";
	wall->set_pickable(true);
	door->set_pickable(false);
	// The door hears that the pointer has left, the wall that it has come and clicked.
	EXPECT_EQ(click({110, 110}), (Log{"DoorProbe heard", "WallProbe heard", "WallProbe heard"}));
	Control *cover = add<Control>("Cover");
	cover->set_size(Vector2(200, 200));
	// The control takes the click, so the wall hears no more than the pointer leaving.
	EXPECT_EQ(click({110, 110}), Log{"WallProbe heard"}) << "only left";
	cover->set_mouse_filter(Control::MOUSE_FILTER_IGNORE);
	// The canvas is shifted by 500, so what was at 110 now shows at 610.
	root->set_canvas_transform(Transform2D(0, Vector2(500, 0)));
	EXPECT_EQ(click({610, 110}), (Log{"WallProbe heard", "WallProbe heard"})) << "the camera has moved on";
}

TEST_F(Bodies, PointerReachesWhatTheCameraSeesFirst) {
	Area3D *button = solid<Area3D>("Button", Vector3(0, 0, -10), round<SphereShape3D>(2));
	StaticBody3D *glass = solid<StaticBody3D>("Glass", Vector3(0, 0, -5), box(Vector3(20, 20, 1)));
	for (Node *node : {(Node *)button, (Node *)glass}) {
		// The name is bound last, after the five arguments of the signal, as hear_pick() expects.
		node->connect("input_event", callable_mp(listener, &Listener::hear_pick).bind(node->get_name()));
	}
	const Vector2 middle = root->get_visible_rect().get_center();
	EXPECT_EQ(click(middle), Log()) << "no camera yet";
	Camera3D *camera = add<Camera3D>("Camera");
	// The camera looks along negative z from the origin and meets the glass at its near face, -5 +
	// 0.5; the normal points back at it.
	EXPECT_EQ(click(middle), (Log{"Glass at (0.0, 0.0, -4.5), (0.0, 0.0, 1.0) heard"}));
	glass->set_ray_pickable(false);
	// The ray goes through what isn't pickable and meets the ball at -10 + 2.
	EXPECT_EQ(click(middle), (Log{"Button at (0.0, 0.0, -8.0), (0.0, 0.0, 1.0) heard"}));
	EXPECT_EQ(click(Vector2()), Log()) << "beside the button";
	// Now both objects are at its back, as it still looks along negative z.
	camera->set_position(Vector3(0, 0, -20));
	EXPECT_EQ(click(middle), Log()) << "behind the camera";
}
