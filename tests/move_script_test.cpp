// What the add-on's script makes of pushes, jumps and corners, on bodies that a machine moves.
#include "bodies_stage.h"
#include "machine_stage.h"

#include "sc_machine_base.h"
#include "world/facing.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/gd_script.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>

using namespace stage;

// Runs the move script's pushes, jump cuts, corner slips and facing on bodies in actual physics
// frames, and compares where they end up with worked-out distances. The script's functions are
// called through the loaded script, while the machine's move_character does the moving. The body's
// own metadata carries what is asked for between the two. So a test pushes or sets metadata first,
// then lets frames pass, then measures.
class MoveScriptTest : public WithBodies<MachineStage> {
protected:
	static constexpr double WEIGHTLESS = 1e-4;
	Ref<Script> script;
	SCMachineBase *m = nullptr;

	void SetUp() override {
		MachineStage::SetUp();
		script = ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/tallowmere_move.gd");
		m = Object::cast_to<SCMachineBase>(play(Array()));
	}

	/// The machine moves the body in each physics frame for this long.
	void move(Node *p_body, double p_seconds, bool p_falls = false, double p_gravity = WEIGHTLESS) {
		const double step = 1.0 / Engine::get_singleton()->get_physics_ticks_per_second();
		const Callable mover = doing([=, this] { m->move_character(p_body, p_falls, p_gravity, step); });
		tree->connect("physics_frame", mover);
		// Rounded, because a quotient can fall just under a whole number and truncation would lose
		// a frame. A quarter of a second makes 5 frames at 20 ticks and 60 at 240; zero seconds
		// make none.
		for (int frame = 0; frame < (int)std::lround(p_seconds / step); frame++) {
			physics();
		}
		// Without this the next call would move the body twice in each frame.
		tree->disconnect("physics_frame", mover);
	}
	CharacterBody2D *hero(const Vector2 &p_place = Vector2()) {
		return solid<CharacterBody2D>("Hero", p_place, rectangle(20, 20));
	}
};

// ---- Pushes ----

TEST_F(MoveScriptTest, APushFadesByTimeAndLeavesTheSpeedAlone) {
	for (const int ticks : {20, 60, 240}) {
		Engine::get_singleton()->set_physics_ticks_per_second(ticks);
		CharacterBody2D *body = hero();
		body->set_velocity(Vector2(0, 10));
		script->call("add_push", body, Vector2(200, 0));
		script->call("add_push", body, Vector2(100, 0));
		move(body, 0.25);
		// The pushes add up to 300 a second, which fades evenly to nothing in half a second. After
		// 0.25 s that covers 300 * (0.25 - 0.25 * 0.25) = 56.25, and in the end 300 * 0.5 / 2 =
		// 75, at each tick rate.
		EXPECT_NEAR(body->get_position().x, 300 * 0.1875, 0.1) << ticks;
		EXPECT_EQ(body->get_velocity(), Vector2(0, 10));
		move(body, 0.75);
		EXPECT_NEAR(body->get_position().x, 300 * 0.25, 0.1) << ticks;
		EXPECT_NEAR(body->get_position().y, 10, 0.01);
		EXPECT_FALSE(body->has_meta("tallowmere_push"));
		memdelete(body);
	}
}

TEST_F(MoveScriptTest, APushMovesWhomNoMachineMoves) {
	for (const int ticks : {20, 60, 240}) {
		for (const double moved_for : {0.0, 0.2}) {
			Engine::get_singleton()->set_physics_ticks_per_second(ticks);
			CharacterBody2D *body = hero();
			script->call("add_push", body, Vector2(300, 0));
			// No machine moves the body here, yet the push goes on. Handing the body to the
			// machine for 0.2 s and back must neither lose nor double any of the 75 units.
			run(0.1);
			move(body, moved_for);
			run(0.6);
			EXPECT_NEAR(body->get_position().x, 75, 0.1) << ticks << " " << moved_for;
			memdelete(body);
		}
	}
}

TEST_F(MoveScriptTest, WhatIsThrownUpFalls) {
	CharacterBody2D *body = hero();
	script->call("add_push", body, Vector2(60, -200));
	move(body, 0.5, true, 400);
	// The upward 200 goes into the velocity and gravity takes it back: -200 + 400 * 0.5 = 0. The
	// sideways 60 fades as a push and covers 60 * 0.25 = 15.
	EXPECT_NEAR(body->get_velocity().y, 0, 0.01);
	EXPECT_NEAR(body->get_position().x, 15, 0.1);
	// Seen from above there is no up.
	CharacterBody2D *flat = hero(Vector2(0, 500));
	script->call("add_push", flat, Vector2(0, -200));
	// p_falls is false, so the upward part fades like any other: 500 - 200 * 0.25 = 450, and the
	// velocity stays zero.
	move(flat, 0.6);
	EXPECT_NEAR(flat->get_position().y, 450, 0.1);
	EXPECT_EQ(flat->get_velocity(), Vector2());
}

TEST_F(MoveScriptTest, NothingFliesBackFromTheWallThatItWasPushedInto) {
	solid<StaticBody2D>("Wall", Vector2(30, 0), rectangle(20, 200));
	solid<StaticBody2D>("Floor", Vector2(0, 30), rectangle(200, 20));
	CharacterBody2D *body = hero();
	script->call("add_push", body, Vector2(300, 300));
	move(body, 0.1, true, 600);
	EXPECT_NEAR(body->get_velocity().x, 0, 0.01);
	EXPECT_NEAR(body->get_velocity().y, 0, 0.01);
	move(body, 0.6, true, 600);
	// The wall's near side is at x = 20 and the floor's top at y = 20; with half a body of 10 it
	// rests at (10, 10).
	EXPECT_LT((body->get_position() - Vector2(10, 10)).length(), 0.2f);
}

TEST_F(MoveScriptTest, APushWaitsThroughAPauseAndStaysWithItsBody) {
	CharacterBody2D *body = hero();
	script->call("add_push", body, Vector2(300, 0));
	move(body, 0.25);
	tree->set_pause(true);
	// These frames must not use up the push: 0.25 s before and 0.5 s after still make the full 75.
	for (int frame = 0; frame < 60; frame++) {
		physics();
	}
	tree->set_pause(false);
	move(body, 0.5);
	EXPECT_NEAR(body->get_position().x, 75, 0.1);

	script->call("add_push", body, Vector2(300, 0));
	// A duplicate takes over the metadata, and with it the note of a push that was meant for the
	// original. The copy must stay put.
	CharacterBody2D *copy = Object::cast_to<CharacterBody2D>(body->duplicate());
	copy->set_position(Vector2(0, 100));
	root->add_child(copy);
	move(copy, 0.1);
	EXPECT_EQ(copy->get_position(), Vector2(0, 100));
}

// ---- Jumps ----

TEST_F(MoveScriptTest, LettingGoCutsAJumpShort) {
	InputMap::get_singleton()->add_action("leap");
	solid<StaticBody2D>("Floor", Vector2(0, 20), rectangle(200, 20));
	CharacterBody2D *body = hero();
	move(body, 0.1, true, 1000);
	const float ground = body->get_position().y;
	// A jump at 400 against 1000 rises 400 * 400 / 2000 = 80. Letting go cuts the speed to 200,
	// good for 20 more. After 0.1 s the body has risen 35 and still has 300, so the cut goes to
	// half of tallowmere_cut_from, not half of the present speed.
	for (const auto &[held_for, height] : {std::pair(1.0, 80.0), {0.0, 20.0}, {0.1, 35 + 20.0}}) {
		ASSERT_TRUE(body->is_on_floor());
		body->set_velocity(Vector2(0, -400));
		body->set_meta("tallowmere_cut_short", "leap");
		body->set_meta("tallowmere_cut_from", 400.0);
		float highest = ground;
		for (int frame = 0; frame < 60; frame++) {
			// A hold of 1.0 would end at frame 60, which the loop never reaches; the next case
			// lets go in its first frame, before the body moves.
			if (frame == 0 && held_for > 0) {
				Input::get_singleton()->action_press("leap");
			} else if (frame == (int)(held_for * 60)) {
				Input::get_singleton()->action_release("leap");
			}
			move(body, 1.0 / 60, true, 1000);
			highest = std::min(highest, body->get_position().y);
		}
		EXPECT_NEAR(ground - highest, height, 5) << held_for;
		EXPECT_FALSE(body->has_meta("tallowmere_cut_short") || body->has_meta("tallowmere_cut_from"));
	}
	InputMap::get_singleton()->erase_action("leap");
}

TEST_F(MoveScriptTest, RisingBodiesSlipRoundCorners) {
	solid<StaticBody2D>("Ceiling", Vector2(100, -30), rectangle(100, 20));
	solid<StaticBody3D>("Roof", Vector3(5, 3, 0), box(Vector3(4, 1, 4)));
	struct Case {
		float overlap;
		double room;
		bool passes;
	};
	// The body is 20 wide, so at x = 44.5 its right side reaches 4.5 under the ceiling's left end.
	// Room of 5 lets it slip past, 4 is too little. The negative overlap tries the right end.
	for (const Case &each : {Case{4.5, 5, true}, {4.5, 4, false}, {4.5, 0, false}, {-4.5, 5, true}}) {
		// The left end of the ceiling is at 50, the right one at 150.
		const float x = each.overlap > 0 ? 40 + each.overlap : 160 + each.overlap;
		CharacterBody2D *body = hero(Vector2(x, 0));
		body->set_velocity(Vector2(0, -300));
		body->set_meta("tallowmere_corners", each.room);
		move(body, 0.2);
		// A body that passes rises 300 * 0.2 = 60; one that is stopped hangs near -10, under the
		// ceiling's lower side at -20.
		EXPECT_EQ(body->get_position().y < -50, each.passes) << each.overlap << " " << each.room;
		memdelete(body);

		// In 3D the same in tenths.
		const float side = each.overlap > 0 ? 2 + each.overlap / 10 : 8 + each.overlap / 10;
		CharacterBody3D *solid_body = solid<CharacterBody3D>("Deep", Vector3(side, 0, 0), box(Vector3(2, 2, 2)));
		solid_body->set_velocity(Vector3(0, 10, 0));
		solid_body->set_meta("tallowmere_corners", each.room / 10);
		move(solid_body, 0.6);
		EXPECT_EQ(solid_body->get_position().y > 5, each.passes) << each.overlap << " " << each.room;
		memdelete(solid_body);
	}
}

// ---- Facing and perception ----

TEST_F(MoveScriptTest, BodiesFaceWhereTheyLookOrWent) {
	const auto facing = [&](Node *p_body) { return script->call("facing", p_body); };
	CharacterBody2D *body = hero();
	EXPECT_EQ(facing(body), Variant(Vector2(1, 0)));
	body->set_velocity(Vector2(0, -50));
	move(body, 0.1);
	EXPECT_EQ(facing(body), Variant(Vector2(0, -1))) << "where it walked";
	script->call("face_along", body, Vector2(-1, 1), 1.0);
	EXPECT_LT((Vector2(facing(body)) - Vector2(-1, 1).normalized()).length(), 1e-5f) << "where it turned";
	// Seen from the side only left and right count, so the turn to (-1, 1) no longer shows and the
	// mark for facing left decides.
	body->set_meta("tallowmere_side_on", true);
	EXPECT_EQ(facing(body), Variant(Vector2(1, 0)));
	set_faces_left(body, true);
	EXPECT_EQ(facing(body), Variant(Vector2(-1, 0)));

	Node3D *deep = add<Node3D>("Deep");
	deep->set_scale(Vector3(2, 2, 2));
	EXPECT_EQ(facing(deep), Variant(Vector3(0, 0, -1)));
	EXPECT_EQ(facing(root), Variant());
}

TEST_F(MoveScriptTest, ABodyDealsWithWhatAVariableHoldsOrItsSensesFound) {
	const auto dealing_with = [&](Node *p_body, const char *p_variable) {
		return script->call("dealing_with", machine, p_body, StringName(p_variable));
	};
	Node *body = add<Node2D>("Guard");
	Node *thief = add<Node2D>("Thief");
	add<Node>("Eye", body);
	EXPECT_EQ(script->call("senses_of", body), Variant());
	EXPECT_EQ(dealing_with(body, ""), Variant());

	Ref<GDScript> eyes;
	eyes.instantiate();
	eyes->set_source_code("extends \"res://addons/tallowmere/runtime/senses.gd\"");
	ASSERT_EQ(eyes->reload(), OK);
	Node *senses = Object::cast_to<Node>(eyes->new_().get_validated_object());
	body->add_child(senses);
	senses->set("target", thief);
	EXPECT_EQ(script->call("senses_of", body), Variant(senses));
	EXPECT_EQ(script->call("senses_of", Variant()), Variant());
	EXPECT_EQ(dealing_with(body, ""), Variant(thief));

	set_value("foe", machine);
	set_value("count", 3);
	EXPECT_EQ(dealing_with(body, "foe"), Variant(machine));
	// A named variable is read without need of a body; an empty name asks the body's senses.
	EXPECT_EQ(dealing_with(nullptr, "foe"), Variant(machine));
	EXPECT_EQ(dealing_with(body, "count"), Variant());
	set_value("foe", thief);
	memdelete(thief);
	// Freed objects read as nothing, both from the variable and from the senses' target.
	EXPECT_EQ(dealing_with(body, "foe"), Variant());
	EXPECT_EQ(dealing_with(body, ""), Variant());
}
