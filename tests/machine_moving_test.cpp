// How machines move character bodies.
#include "actor_stage.h"
#include "bodies_stage.h"

#include "sc_native_actions.h"
#include "world/given.h"

#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/animatable_body3d.hpp>
#include <godot_cpp/classes/box_mesh.hpp>
#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/directional_light3d.hpp>
#include <godot_cpp/classes/gd_script.hpp>
#include <godot_cpp/classes/image.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/remote_transform2d.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/sub_viewport.hpp>
#include <godot_cpp/classes/viewport_texture.hpp>

using namespace stage;

// These tests call move_character on a machine and compare where the body ends up. A body is moved
// once per physics frame, so they let a frame pass with physics() before each further move, or
// take a new body. Sizes and speeds are chosen so that the expected place can be worked out by
// hand.
class MachineMovingTest : public WithBodies<ActorStage> {
protected:
	void SetUp() override {
		ActorStage::SetUp();
		// A machine without states is enough, as most tests call its methods directly.
		m = Object::cast_to<SCMachineBase>(play(Array()));
	}
	// Returns one of the script's own tables. A Dictionary is shared and not copied, so what a
	// test writes or erases here is seen by the script, too.
	static Dictionary noted(const char *p_table) {
		return ResourceLoader::get_singleton()
				->load("res://addons/tallowmere/runtime/tallowmere_move.gd")
				->get(p_table);
	}
};

TEST_F(MachineMovingTest, BodiesFallWithinTheirLimits) {
	struct Case {
		const char *what;
		Vector2 velocity;
		bool falls;
		double gravity;
		double fastest;
		double scale;
		bool floats;
		Vector2 result;
	};
	// Each case moves for 0.1 s. Gravity of 600 adds 60, and a gravity of 0 stands for the
	// project's, 980, which adds 98. A fastest of 0 sets no limit; with 300, a fall of 500 + 60 is
	// cut to 300, while a rise of -500 only slows to -440.
	const Case cases[] = {
			{"its own gravity", Vector2(5, 0), true, 600, 0, 1, false, Vector2(5, 60)},
			{"the project's", Vector2(), true, 0, 0, 1, false, Vector2(0, 98)},
			{"weightless", Vector2(0, 7), true, 0, 0, 0, false, Vector2(0, 7)},
			{"no faster than it may", Vector2(5, 500), true, 600, 300, 1, false, Vector2(5, 300)},
			{"rising", Vector2(0, -500), true, 600, 300, 1, false, Vector2(0, -440)},
			{"not falling", Vector2(5, 5), false, 600, 300, 1, false, Vector2(5, 5)},
			{"floating", Vector2(5, 5), true, 600, 0, 1, true, Vector2(5, 5)},
	};
	for (const Case &each : cases) {
		SCOPED_TRACE(each.what);
		CharacterBody2D *body = add<CharacterBody2D>("Body");
		body->set_velocity(each.velocity);
		// The scale travels with the body as metadata; 0 makes it weightless.
		body->set_meta("tallowmere_gravity_scale", each.scale);
		body->set_motion_mode(
				each.floats ? CharacterBody2D::MOTION_MODE_FLOATING : CharacterBody2D::MOTION_MODE_GROUNDED);
		EXPECT_TRUE(m->move_character(body, each.falls, each.gravity, 0.1, each.fastest));
		EXPECT_LT((body->get_velocity() - each.result).length(), 0.01f) << testing::PrintToString(body->get_velocity());
		// The mark is set only on a body that really falls; a floating one isn't pulled down even
		// when asked to fall.
		EXPECT_EQ(body->has_meta("tallowmere_side_on"), each.falls && !each.floats);
		memdelete(body);
	}
	CharacterBody3D *solid = add<CharacterBody3D>("Solid");
	EXPECT_TRUE(m->move_character(solid, true, 10, 0.5));
	// In 3D down is negative: 10 times 0.5 s gives -5.
	EXPECT_EQ(solid->get_velocity(), Vector3(0, -5, 0));
}

TEST_F(MachineMovingTest, ABodyIsMovedOnceAFrame) {
	CharacterBody2D *body = add<CharacterBody2D>("Body");
	body->set_velocity(Vector2(60, 0));
	idle();
	// Null and a node that is no character body are refused with false.
	EXPECT_FALSE(m->move_character(nullptr, false, 0, 0.1));
	EXPECT_FALSE(m->move_character(root, false, 0, 0.1));
	EXPECT_TRUE(m->move_character(body, false, 0, 0.1));
	const float moved = body->get_position().x;
	EXPECT_GT(moved, 0);
	// The second call in the same frame is refused as a whole: not even the gravity it asks for
	// may change the velocity.
	EXPECT_FALSE(m->move_character(body, true, 600, 0.1));
	EXPECT_EQ(body->get_position().x, moved);
	EXPECT_EQ(body->get_velocity(), Vector2(60, 0));
	SCMachineBase *other = Object::cast_to<SCMachineBase>(play(Array()));
	// The rule belongs to the body and not to the machine, so another machine is refused, too.
	EXPECT_FALSE(other->move_character(body, false, 0, 0.1));
	physics();
	EXPECT_TRUE(m->move_character(body, false, 0, 0.1));

	const int64_t id = (int64_t)body->get_instance_id();
	// The notes are kept by instance id: the physics frame of the last move, and the direction as
	// a unit vector, so (60, 0) becomes (1, 0). A body that touched no floor has no entry as
	// grounded.
	EXPECT_EQ(noted("_driven")[id], Variant(Engine::get_singleton()->get_physics_frames()));
	EXPECT_EQ(noted("_heading")[id], Variant(Vector2(1, 0)));
	EXPECT_FALSE(noted("_grounded").has(id));
}

TEST_F(MachineMovingTest, WhoStandsStillHoldsNobodyBack) {
	SCMachineBase *other = Object::cast_to<SCMachineBase>(play(Array()));
	for (const Vector2 &way : {Vector2(60, 0), Vector2(0, -60)}) {
		for (SCMachineBase *walks : {m, other}) {
			for (const bool stands_first : {true, false}) {
				CharacterBody2D *body = add<CharacterBody2D>("Body");
				for (int frame = 0; frame < 30; frame++) {
					physics();
					// Two calls move the same body in each frame, one with no velocity and one
					// with 60. Whichever comes first, and whether one machine makes both or two
					// do, standing still may not use up the frame's move.
					for (const bool stands : {stands_first, !stands_first}) {
						body->set_velocity(stands ? Vector2() : way);
						(stands ? m : walks)->move_character(body, false, 0, FRAME);
					}
				}
				// Thirty frames at 60 pixels a second make 30 pixels; the tolerance leaves room
				// for one frame more or less.
				EXPECT_NEAR(body->get_position().length(), 30, 1.01) << way.x << (walks == m) << stands_first;
				memdelete(body);
			}
		}
	}
}

TEST_F(MachineMovingTest, WhereNobodyFallsNothingIsAFloor) {
	const float slanting = 0.317f;
	const struct {
		const char *what;
		Ref<Shape2D> in_the_way, shape;
		float angle;
		Vector2 from, velocity;
		float least, most;
	} cases[] = {
			{"down past a tree", circle(20), circle(10), 0, Vector2(8, -80), Vector2(0, 100), 150, 200},
			{"right past a tree", circle(20), circle(10), 0, Vector2(-80, 8), Vector2(100, 0), 150, 200},
			{"before a long wall", rectangle(64, 600), circle(10), 0, Vector2(-80, 0), Vector2(100, 1), 35, 42},
			{"turned, at a crate's corner", rectangle(64, 64), rectangle(24, 24), slanting, Vector2(-80, -38),
					Vector2(100, 0).rotated(slanting), 60, 200},
	};
	for (const auto &each : cases) {
		SCOPED_TRACE(each.what);
		tree->set_current_scene(add("Scene"));
		StaticBody2D *thing = solid<StaticBody2D>("Thing", Vector2(), each.in_the_way);
		CharacterBody2D *walker = solid<CharacterBody2D>("Walker", each.from, each.shape);
		// The body is turned by the same angle as its way, so it walks straight ahead as seen from
		// itself.
		walker->set_rotation(each.angle);
		for (int frame = 0; frame < 120; frame++) {
			physics();
			walker->set_velocity(each.velocity);
			m->move_character(walker, false, 0, FRAME);
		}
		const float moved = walker->get_position().distance_to(each.from);
		EXPECT_GE(moved, each.least);
		EXPECT_LE(moved, each.most);
		memdelete(thing);
		memdelete(walker);
	}

	CharacterBody2D *stands = solid<CharacterBody2D>("Stands", Vector2(), rectangle(20, 20));
	// He walks diagonally right over the place of the other, whom he would reach after about a
	// second. The one who stands is moved in every frame as well, with no velocity, and must not
	// take the other for a floor that carries him.
	CharacterBody2D *walks_by = solid<CharacterBody2D>("Walks by", Vector2(-60, 60), rectangle(20, 20));
	for (int frame = 0; frame < 120; frame++) {
		physics();
		m->move_character(stands, false, 0, FRAME);
		walks_by->set_velocity(Vector2(60, -60));
		m->move_character(walks_by, false, 0, FRAME);
	}
	EXPECT_LT(stands->get_position().length(), 1) << "nobody takes him along";
}

/// Who doesn't fall himself goes along on what moves below him only where the game is seen from the side.
TEST_F(MachineMovingTest, ARatInACellarGivesTheHouseNoFloor) {
	const struct {
		const char *what;
		float rat_below;
		Vector2 velocity;
		bool is_carried;
	} cases[] = {
			{"in a house, at a cart", 1000, Vector2(0, 50), false},
			{"flies where others fall, and lands", 300, Vector2(0, 50), true},
			{"walks to and fro on a lift, far above", 1000, Vector2(), true},
	};
	for (const auto &each : cases) {
		SCOPED_TRACE(each.what);
		tree->set_current_scene(add("Scene"));
		AnimatableBody2D *cart = solid<AnimatableBody2D>("Cart", Vector2(0, 20), rectangle(100, 20));
		CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(), rectangle(20, 20));
		CharacterBody2D *rat = solid<CharacterBody2D>("Rat", Vector2(0, each.rat_below), rectangle(20, 20));
		for (int frame = 0; frame < 80; frame++) {
			physics();
			m->move_character(rat, true, 900, FRAME);
			// He moves for 20 frames and then stands, which is when the cart sets off.
			hero->set_velocity(frame < 20 ? each.velocity : Vector2());
			m->move_character(hero, false, 0, FRAME);
			// The cart goes one pixel a frame from frame 20 on and ends at 59, so a hero who is
			// carried is near 58.
			cart->set_position(Vector2((float)std::max(0, frame - 20), 20));
		}
		EXPECT_NEAR(hero->get_position().x, each.is_carried ? 58 : 0, 3);
		memdelete(cart);
		memdelete(hero);
		memdelete(rat);
	}
}

TEST_F(MachineMovingTest, WhoLeavesACellarIsSeenFromAboveAgain) {
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(), circle(10));
	// Puts the hero somewhere, moves him once and tells whether he is marked as seen from the
	// side. The frame must pass first, or the move would be refused and the mark left as it was.
	const auto is_seen_from_the_side = [&](const Vector2 &p_place, bool p_falls) {
		physics();
		hero->set_position(p_place);
		m->move_character(hero, p_falls, 900, FRAME);
		return hero->has_meta("tallowmere_side_on");
	};
	// Falling sets the mark. Close to that place it stays even when he doesn't fall; 900 pixels
	// away it is taken off; and falling sets it again.
	EXPECT_TRUE(is_seen_from_the_side(Vector2(), true));
	EXPECT_TRUE(is_seen_from_the_side(Vector2(0, -5), false)) << "on a ladder";
	EXPECT_FALSE(is_seen_from_the_side(Vector2(900, 0), false));
	EXPECT_TRUE(is_seen_from_the_side(Vector2(), true));
}

/// The engine takes such a turn for a fast spin.
TEST_F(MachineMovingTest, APlatformThatTurnsAtOnceHurlsNobodyAway) {
	AnimatableBody2D *platform = solid<AnimatableBody2D>("Platform", Vector2(), rectangle(96, 16));
	// Half the platform's height and half the body's make 8 + 16 = 24, so the body begins just
	// above its place on top.
	CharacterBody2D *body = solid<CharacterBody2D>("Body", Vector2(10, -24.1f), rectangle(20, 32));
	for (int frame = 0; frame < 60; frame++) {
		physics();
		if (frame == 20) {
			const SCAsGiven given(platform);
			// Half a turn leaves the rectangle as it was, so the body should stay at -24
			// throughout.
			platform->set_rotation_degrees(180);
		}
		m->move_character(body, true, 900, FRAME);
		ASSERT_NEAR(body->get_position().y, -24, 1) << frame;
	}
}

/// Else a gate that a cut scene shows would open only when that is over, and all at once.
TEST_F(MachineMovingTest, AGateGoesInAPauseAndOnFromThereAfterwards) {
	AnimatableBody2D *flat = solid<AnimatableBody2D>("Gate", Vector2(), rectangle(20, 90));
	AnimatableBody3D *deep = solid<AnimatableBody3D>("Gate 3D", Vector3(), box({1, 3, 1}));
	// Both guards last until the end of the call, so each placing is made under them.
	const auto put = [&](float p_height) {
		const SCAsGiven given(flat), given_deep(deep);
		flat->set_position(Vector2(0, p_height));
		deep->set_position(Vector3(0, p_height, 0));
	};
	physics();
	tree->set_pause(true);
	for (const float height : {50.0f, 100.0f}) {
		put(height);
		// During the pause each height is reached as it was given.
		physics();
		EXPECT_EQ(flat->get_position().y, height);
		EXPECT_EQ(deep->get_position().y, height);
	}
	tree->set_pause(false);
	for (const float height : {110.0f, 120.0f}) {
		put(height);
		// After the pause the new place takes effect only with a physics step: at first the gate
		// is still at the height before, 100 and then 110. So it goes on from where the pause left
		// it and doesn't jump back.
		EXPECT_EQ(flat->get_position().y, height - 10) << "until the next step";
		EXPECT_EQ(deep->get_position().y, height - 10) << "until the next step";
		physics();
		physics();
	}
}

/// Else a lift in a cut scene would leave the hero in the air, and he would fall afterwards.
TEST_F(MachineMovingTest, WhoStandsOnALiftGoesAlongInAPause) {
	AnimatableBody2D *flat = solid<AnimatableBody2D>("Lift", Vector2(), rectangle(100, 20));
	AnimatableBody3D *deep = solid<AnimatableBody3D>("Lift 3D", Vector3(), box({5, 1, 5}));
	const CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(0, -30.1f), rectangle(20, 40));
	// Halves of 50 and 10 make 60, so he stands right beside the lift. Touching its side must not
	// take him along.
	const CharacterBody2D *leaning = solid<CharacterBody2D>("Leaning", Vector2(60.1f, 0), rectangle(20, 40));
	const CharacterBody3D *hero_3d = solid<CharacterBody3D>("Hero 3D", Vector3(0, 1.51f, 0), box({1, 2, 1}));
	physics();
	tree->set_pause(true);
	// The lift goes 50 and then 50 more. No physics frame passes before the checks, so the riders
	// must be moved together with it: from -30.1 to -130.1, and in 3D from 1.51 to 101.51.
	for (const float way : {50.0f, 100.0f}) {
		const SCAsGiven given(flat), given_deep(deep);
		flat->set_position(Vector2(way, -way));
		deep->set_position(Vector3(way, way, 0));
	}
	EXPECT_TRUE(hero->get_position().is_equal_approx(Vector2(100, -130.1f)));
	EXPECT_EQ(leaning->get_position(), Vector2(60.1f, 0));
	EXPECT_TRUE(hero_3d->get_position().is_equal_approx(Vector3(100, 101.51f, 0)));
	// The tree outlasts this block, so the pause is taken back.
	tree->set_pause(false);
}

TEST_F(MachineMovingTest, AStepIsWorthTheTimeThatItStandsFor) {
	for (const int frames : {1, 6, 15}) {
		for (const bool is_pushed : {false, true}) {
			CharacterBody2D *body = solid<CharacterBody2D>("Body", Vector2(), rectangle(20, 20));
			const auto walker = actor("Walker");
			walker->physics = true;
			// An interval of 0 updates in each frame; the others update every 6th or 15th frame,
			// and delta then holds the longer time.
			walker->set("update_interval", frames == 1 ? 0.0 : frames * FRAME);
			walker->on_update = [&](SCMachineBase *m, int) {
				body->set_velocity(Vector2(0, 60));
				m->move_character(body, false, 0, walker->delta);
			};
			start(Array::make(state("Walk", Array::make(walker))));
			// The push is added only once the walker runs.
			if (is_pushed) {
				ResourceLoader::get_singleton()
						->load("res://addons/tallowmere/runtime/tallowmere_move.gd")
						->call("add_push", body, Vector2(400, 0));
			}
			for (int frame = 0; frame < 60; frame++) {
				physics();
			}
			// A second at 60 pixels a second makes 60 pixels, however seldom the steps come. The
			// push must carry equally far with each interval, about 100 pixels, and leave no trace
			// in the velocity.
			EXPECT_NEAR(body->get_position().y, 60, 1.1) << frames;
			EXPECT_NEAR(body->get_position().x, is_pushed ? 100 : 0, 6) << frames;
			EXPECT_EQ(body->get_velocity(), Vector2(0, 60)) << frames;
			memdelete(body);
			// The walker's function refers to this round's body, so the machine goes with it.
			memdelete(Object::cast_to<Node>(m));
		}
	}
}

TEST_F(MachineMovingTest, AStepLeavesOutTheTimeInWhichOthersHaveMovedTheBody) {
	for (const bool comes_first : {true, false}) {
		CharacterBody2D *body = solid<CharacterBody2D>("Body", Vector2(), rectangle(20, 20));
		body->set_velocity(Vector2(60, 0));
		Array actors;
		// One action moves the body in every frame, the other every 0.1 s, in both orders. Were
		// the slow one given its full time, each of its turns would add 6 pixels to what the other
		// had already moved, and the body would end well beyond 60.
		for (const double interval : {comes_first ? 0.1 : 0.0, comes_first ? 0.0 : 0.1}) {
			const auto mover = actor("Mover");
			mover->physics = true;
			mover->set("update_interval", interval);
			// The function belongs to the mover, so it takes only a pointer to delta. Holding the
			// mover itself would make it keep itself alive for ever.
			mover->on_update = [body, delta = &mover->delta](
									   SCMachineBase *m, int) { m->move_character(body, false, 0, *delta); };
			actors.push_back(mover);
		}
		start(Array::make(state("Walk", actors)));
		for (int frame = 0; frame < 60; frame++) {
			physics();
		}
		EXPECT_NEAR(body->get_position().x, 60, 1.1) << comes_first;
		memdelete(body);
		memdelete(Object::cast_to<Node>(m));
	}
}

TEST_F(MachineMovingTest, ABodyThatSetsOffUpwardsIsNoLongerNotedAsStanding) {
	// The floor's top is at 20 - 10 = 10, where the lower edge of a body at 0 is, so it stands at
	// once.
	solid<StaticBody2D>("Floor", Vector2(0, 20), rectangle(200, 20));
	CharacterBody2D *body = solid<CharacterBody2D>("Body", Vector2(), rectangle(20, 20));
	const int64_t id = (int64_t)body->get_instance_id();
	for (int frame = 0; frame < 3; frame++) {
		m->move_character(body, true, 600, FRAME);
		physics();
	}
	ASSERT_TRUE(body->is_on_floor());
	ASSERT_TRUE(noted("_grounded").has(id));
	// The entry is taken out by hand, so if it is there after the next move, that move must have
	// put it in. At that moment is_on_floor still holds from the last move, but the body already
	// goes up.
	noted("_grounded").erase(id);
	body->set_velocity(Vector2(0, -100));
	m->move_character(body, true, 600, FRAME);
	EXPECT_FALSE(noted("_grounded").has(id));
}

TEST_F(MachineMovingTest, OnlyBodiesThatAreGoneAreForgotten) {
	constexpr int64_t MANY = 5000;
	CharacterBody2D *resting = add<CharacterBody2D>("Resting");
	CharacterBody2D *body = add<CharacterBody2D>("Body");
	for (const char *table : {"_driven", "_heading"}) {
		SCOPED_TRACE(table);
		Dictionary notes = noted(table);
		const int64_t resting_id = (int64_t)resting->get_instance_id(), id = (int64_t)body->get_instance_id();
		// A body that is alive but isn't being moved must keep its entry, too.
		notes[resting_id] = Variant();
		for (int64_t i = 0; i < MANY; i++) {
			// Made and freed at once, each node leaves an id that no longer belongs to any object.
			Node *gone = memnew(Node);
			notes[(int64_t)gone->get_instance_id()] = Variant();
			memdelete(gone);
		}
		body->set_velocity(Vector2(60, 0));
		// A new frame, or the move for the second table would be refused.
		physics();
		EXPECT_TRUE(m->move_character(body, false, 0, 0.1));
		EXPECT_TRUE(notes.has(resting_id) && notes.has(id));
		// The move itself clears up: the table ends smaller than the number of dead entries put
		// in, while both living bodies are still in it.
		EXPECT_LT(notes.size(), MANY);
	}
}

TEST_F(MachineMovingTest, ASpeedThatIsNoNumberLosesNobody) {
	const float none = std::numeric_limits<float>::quiet_NaN();
	CharacterBody2D *flat = add<CharacterBody2D>("Flat");
	flat->set_velocity(Vector2(none, 60));
	// Gravity is NaN here as well, and so adds nothing. Of the velocity only the broken part
	// becomes 0; the 60 stays.
	m->move_character(flat, true, 0.0 / 0.0, FRAME);
	EXPECT_EQ(flat->get_velocity(), Vector2(0, 60));
	CharacterBody3D *deep = add<CharacterBody3D>("Deep");
	// Infinity is treated like NaN, so only the 6 along x is left.
	deep->set_velocity(Vector3(6, none, INFINITY));
	m->move_character(deep, false, 0, FRAME);
	EXPECT_EQ(deep->get_velocity(), Vector3(6, 0, 0));
	EXPECT_TRUE(deep->get_position().is_finite());
}

TEST_F(MachineMovingTest, AnActionCanHaveABodyForItself) {
	CharacterBody2D *body = add<CharacterBody2D>("Body");
	const Ref<Actor> walker = actor("Walker"), dasher = actor("Dasher"), rival = actor("Rival");
	walker->physics = dasher->physics = rival->physics = true;
	int walked = 0, dashed = 0;
	bool dashing = true;
	// The function returns whether it moved the body, so adding it up counts the frames in which
	// it did.
	walker->on_update = [&](SCMachineBase *m, int) { walked += m->move_character(body, false, 0, FRAME); };
	// Claims the body in each frame while dashing is true, and lets it go by the action's index
	// otherwise.
	dasher->on_update = [&](SCMachineBase *m, int index) {
		if (dashing) {
			dashed += m->move_character_alone(body, index, false, FRAME);
		} else {
			m->let_character_go(index);
		}
	};
	rival->on_update = [&](SCMachineBase *m, int index) {
		// While the dasher holds the body, another action of the same machine can't have it. When
		// nobody dashes, the rival doesn't ask at all, so it can't take the body for itself.
		EXPECT_TRUE(!dashing || !m->move_character_alone(body, index, false, FRAME));
	};
	// The outer state's actions come first.
	const Ref<Resource> outer = state("Outer", Array::make(walker));
	outer->set("sub_states",
			Array::make(state("Dash", Array::make(dasher, rival), Array::make(transition("stop", "Rest"))),
					state("Rest", Array())));
	start(Array::make(outer));
	const auto frames = [&](int p_count) {
		walked = dashed = 0;
		for (int frame = 0; frame < p_count; frame++) {
			physics();
		}
		return std::pair(walked, dashed);
	};
	// The walker has moved the body before the dasher asks, so the dasher gets nothing in this
	// frame, but the body is his from the next one on.
	EXPECT_EQ(frames(1), std::pair(1, 0)) << "moved already, but held from now on";
	EXPECT_EQ(frames(3), std::pair(0, 3));
	dashing = false;
	// The walker comes first in each frame and is still refused in the first one, as the dasher
	// lets go only after him. Two of three frames are left to him.
	EXPECT_EQ(frames(3), std::pair(2, 0)) << "it lets go in the first of them";
	dashing = true;
	// The claim begins anew: the walker has the first frame and the dasher the second.
	EXPECT_EQ(frames(2), std::pair(1, 1));
	// The dasher never lets go here. Leaving its state has to do that, so the walker has both
	// frames.
	m->send_event("stop");
	EXPECT_EQ(frames(2), std::pair(2, 0)) << "left states hold nothing";
}

using EditorMachineMovingTest = MachineMovingTest;
TEST_F(EditorMachineMovingTest, LeavesAloneHowThingsAreDrawn) {
	SCMachineBase::core_smooth_moved_in_physics(add<CharacterBody2D>("Body"));
	// Here the same call must leave the tree's interpolation off, while the next test expects it
	// to be switched on.
	EXPECT_FALSE(tree->is_physics_interpolation_enabled());
}

TEST_F(MachineMovingTest, WhatItMovesIsDrawnSmoothlyAndNothingElse) {
	CharacterBody2D *body = add<CharacterBody2D>("Body");
	Camera2D *camera = add<Camera2D>("Camera", body);
	Camera2D *beside = add<Camera2D>("Beside");
	// The path leads from the leader over the body up to the root. What a body leads in this way
	// is moved in physics as well, without being its child.
	add<RemoteTransform2D>("Leader", body)->set_remote_node(NodePath("../../Beside"));
	CharacterBody2D *decided = add<CharacterBody2D>("Decided");
	// A mode that the game has set itself must be left as it is.
	decided->set_physics_interpolation_mode(Node::PHYSICS_INTERPOLATION_MODE_OFF);
	SCMachineBase::core_smooth_moved_in_physics(body);
	SCMachineBase::core_smooth_moved_in_physics(decided);
	EXPECT_TRUE(SCMachineBase::core_smoothing_switched_on());
	EXPECT_TRUE(tree->is_physics_interpolation_enabled());
	// The root is switched off, so that nodes which only inherit their mode aren't smoothed; what
	// is moved gets the mode for itself.
	EXPECT_EQ(root->get_physics_interpolation_mode(), Node::PHYSICS_INTERPOLATION_MODE_OFF);
	EXPECT_EQ(body->get_physics_interpolation_mode(), Node::PHYSICS_INTERPOLATION_MODE_ON);
	// The camera follows its body in the physics step, too, or the two would be drawn out of step.
	EXPECT_EQ(camera->get_process_callback(), Camera2D::CAMERA2D_PROCESS_PHYSICS);
	EXPECT_EQ(beside->get_physics_interpolation_mode(), Node::PHYSICS_INTERPOLATION_MODE_ON);
	EXPECT_EQ(decided->get_physics_interpolation_mode(), Node::PHYSICS_INTERPOLATION_MODE_OFF);
}

/// The second player's half of the screen, in a game that was saved before anybody had moved.
TEST_F(MachineMovingTest, AViewStaysAsItIsWhenALoadedGameKnowsOfNoSmoothing) {
	SubViewport *view = add<SubViewport>("View"), *fresh = memnew(SubViewport);
	SCMachineBase::core_smooth_moved_in_physics(add<CharacterBody2D>("Body"));
	// Sets the view against a new one, with an empty table of saved differences. The view must
	// keep the mode it has and not be given that of the new one.
	sc_native_helper("make_differ", Array::make(view, fresh, Dictionary()));
	EXPECT_EQ(view->get_physics_interpolation_mode(), Node::PHYSICS_INTERPOLATION_MODE_OFF);
	// It never entered the tree, so nothing else frees it.
	memdelete(fresh);
}

/// Such as that of the hero who begins anew, while the one who has died is still there.
TEST_F(MachineMovingTest, ACameraFollowsItsHeroWhenTheOneBeforeItIsFreed) {
	CharacterBody2D *dead = add<CharacterBody2D>("Dead"), *hero = add<CharacterBody2D>("Hero");
	// The first camera in the tree becomes the current one, so the hero's has to take over when
	// this one goes.
	add<Camera2D>("Camera", dead);
	Camera2D *camera = add<Camera2D>("Camera", hero);
	SCMachineBase::core_smooth_moved_in_physics(dead);
	SCMachineBase::core_smooth_moved_in_physics(hero);
	memdelete(dead);
	EXPECT_TRUE(camera->is_current());
	// Taken after the change of cameras and before the hero moves. As he goes 500 to the right,
	// the canvas must shift by 500 to the left.
	const Vector2 seen = root->get_canvas_transform().get_origin();
	hero->set_position(Vector2(500, 0));
	run(0.1);
	EXPECT_NEAR(root->get_canvas_transform().get_origin().x, seen.x - 500, 0.1);
}

/// Else the hero would sink into a lift that a clip or a script moves, and it would tremble before his camera.
TEST_F(MachineMovingTest, WhatCarriesSomebodyIsDrawnAsSmoothlyAsHe) {
	AnimatableBody2D *lift = solid<AnimatableBody2D>("Lift", Vector2(), rectangle(100, 20));
	// Halves of 10 and 20 make 30, so he begins one pixel above the lift and lands on it.
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(0, -31), rectangle(20, 40));
	SCMachineBase::core_smooth_moved_in_physics(hero);
	EXPECT_FALSE(lift->is_physics_interpolated_and_enabled());
	for (int tick = 1; tick <= 10; tick++) {
		// The lift is moved by its position alone, two pixels up a tick, and is never passed to
		// the machine. It is smoothed only because the hero is found standing on it.
		lift->set_position(Vector2(0, -2.0f * (float)tick));
		physics();
		m->move_character(hero, true, 980, FRAME);
	}
	EXPECT_TRUE(lift->is_physics_interpolated_and_enabled());
}

/// Before the module has switched it on in any other test.
using FreshMachineMovingTest = MachineMovingTest;
TEST_F(FreshMachineMovingTest, AGameThatDrawsItselfSmoothlyMaySwitchThatOffAndOn) {
	CharacterBody2D *body = add<CharacterBody2D>("Body");
	// The game's own setting must win each time: the moved body and a new plain node both follow
	// it, also after it has been off in between.
	for (const bool smoothly : {true, false, true}) {
		tree->set_physics_interpolation_enabled(smoothly);
		SCMachineBase::core_smooth_moved_in_physics(body);
		for (const Node *each : {(Node *)body, (Node *)add<Node2D>("Other")}) {
			EXPECT_EQ(each->is_physics_interpolated_and_enabled(), smoothly) << each->get_class().utf8().get_data();
		}
	}
	// The tree's setting would otherwise stay on after this test.
	tree->set_physics_interpolation_enabled(false);
}

using ShownMachineMovingTest = MachineMovingTest;
TEST_F(ShownMachineMovingTest, ALevelIsLitAndInPlaceWhenSomebodyStartsToWalk) {
	// With 0 the level is put in place in the frame in which it was added, with 0.1 only after it
	// has run for a while.
	for (const double before : {0.0, 0.1}) {
		// The round before switched it on, and the call below has to do so anew.
		tree->set_physics_interpolation_enabled(false);
		Node3D *level = add<Node3D>("Level");
		DirectionalLight3D *sun = add<DirectionalLight3D>("Sun", level);
		Camera3D *camera = add<Camera3D>("Camera", level);
		MeshInstance3D *plate = add<MeshInstance3D>("Plate", level);
		plate->set_mesh(Ref<BoxMesh>(memnew(BoxMesh)));
		run(before);
		// From above, where else no light comes from.
		sun->set_rotation(Vector3(-Math::PI / 2, 0, 0));
		camera->set_position(Vector3(0, 5, 0));
		camera->set_rotation(Vector3(-Math::PI / 2, 0, 0));
		plate->set_position(Vector3(2, 0, 0));
		// This switches the smoothing on right after sun, camera and plate have been put in place,
		// with no frame between. They must be drawn where they are now and not on the way from
		// where they were.
		SCMachineBase::core_smooth_moved_in_physics(add<CharacterBody3D>("Walker", level));
		run(0.1);
		RenderingServer::get_singleton()->force_draw();
		const Ref<Image> picture = root->get_texture()->get_image();
		// The box is one unit high, so the middle of its top is at 0.5. Seen from straight above,
		// it is bright only if the plate, the camera and the light are all in place.
		const Vector2i there = camera->unproject_position(Vector3(2, 0.5f, 0));
		EXPECT_GT(picture->get_pixelv(there).r, 0.5f) << before;
		memdelete(level);
	}
}
