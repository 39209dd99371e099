// Things that are picked up, carried, put down and thrown.
#include "bodies_stage.h"
#include "kind_stage.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>
#include <godot_cpp/classes/vehicle_body3d.hpp>
#include <godot_cpp/classes/vehicle_wheel3d.hpp>

using namespace stage;

namespace {

// Plays carry actions on small machines and then looks at where the thing hangs, how it lies and
// how it moves. A test builds bodies under root, lets one node pick up, put down or throw another
// through act(), and checks the thing directly or after some simulated time. Names matter: nodes
// are found by path, so the loops free what they made before the next round makes nodes of the
// same names.
class CarryTest : public WithBodies<KindStage> {
protected:
	// The order is fixed: these numbers go straight into the action's "change" setting, where 1
	// reads as "Put down" and 2 as "Throw".
	enum { PICK_UP, PUT_DOWN, THROW };

	// Takes p_more by value, so the two settings added here do not end up in the caller's list.
	static Ref<Resource> carry(int p_change, const String &p_thing, Settings p_more = {}) {
		p_more.push_back({"change", p_change});
		p_more.push_back({"node_path", NodePath(p_thing)});
		return make("SCCarryAction", p_more);
	}
	/// One step of a machine that works on the node.
	void act(Node *p_self, int p_change, const String &p_thing, const Settings &p_more = {}) {
		// The machine hangs under p_self and the path is read from the machine. In "../../Crate"
		// the first step leads to p_self and the second to its parent, so a hand that is itself a
		// child of a hero needs one step more.
		play(Array::make(carry(p_change, p_thing, p_more)), {}, p_self);
		// The step has done its work by the time play() returns, so the machine can go at once.
		// Picking up and putting down are thus done by two different machines, and what has to be
		// remembered in between cannot live in either of them.
		memdelete(machine);
	}
	// A cube with sides of 1, so it rests half a unit above whatever it lies on. It starts 5 units
	// to the side, clear of hands near the origin.
	RigidBody3D *crate(const char *p_name = "Crate") {
		return solid<RigidBody3D>(p_name, Vector3(5, 0, 0), box(Vector3(1, 1, 1)));
	}
	template <typename V>
	static void expect_near(const V &p_value, const V &p_expected) {
		// Works for 2D and 3D vectors alike, as both have distance_to. A NaN fails as well,
		// because no comparison with it is true.
		EXPECT_LT(p_value.distance_to(p_expected), 1e-3) << testing::PrintToString(p_value);
	}
};

} // namespace

TEST_F(CarryTest, SaysWhatItDoesAndWhatItLacks) {
	// No node of this name exists in the test. The summaries still say "Sword", so the name comes
	// from the path alone.
	const NodePath sword("../Sword");
	expect_summaries({
			{"SCCarryAction", {}, "Pick up (pick one)"},
			{"SCCarryAction", {{"node_path", sword}, {"change", 1}}, "Put down Sword"},
			{"SCCarryAction", {{"node_path", sword}, {"change", 2}}, "Throw Sword"},
	});
	// The settings on show depend on the change: who carries and snapping belong to picking up,
	// the speed to throwing.
	expect_shown({
			{"SCCarryAction", {}, "change node_path carried_by_path snap_to_the_hand"},
			{"SCCarryAction", {{"change", 1}}, "change node_path"},
			{"SCCarryAction", {{"change", 2}}, "change node_path throw"},
	});
	// This one does exist, so the complaints below get past the missing thing and reach the checks
	// on the carrier.
	const NodePath box = add("Box")->get_path();
	expect_complaints({
			{"SCCarryAction", {}, "Carry on Machine: no node is picked, so there is nothing to pick up."},
			{"SCCarryAction", {{"node_path", sword}, {"change", 2}},
					"Carry on Machine: there is no node at ../Sword, so there is nothing to throw."},
			{"SCCarryAction", {{"node_path", box}, {"carried_by_path", sword}},
					"Carry on Machine: there is no node at ../Sword to carry Box, so it is not picked up."},
			{"SCCarryAction", {{"node_path", box}, {"carried_by_path", box}},
					"Carry on Machine: Box cannot carry itself, so it is not picked up."},
	});
}

TEST_F(CarryTest, PutsDownWhatItPickedUpAsItWas) {
	Node3D *hand = add<Node3D>("Hand");
	hand->set_position(Vector3(1, 2, 0));
	hand->set_rotation_degrees(Vector3(40, 30, 20));
	// Both starting values are needed: a thing that was already frozen has to stay frozen after it
	// is put down, not merely be released.
	for (const bool frozen : {false, true}) {
		RigidBody3D *thing = crate();
		thing->set_collision_layer(6);
		thing->set_collision_mask(3);
		thing->set_freeze_enabled(frozen);
		act(hand, PICK_UP, "../../Crate");
		EXPECT_EQ(thing->get_parent(), hand);
		expect_near(thing->get_global_position(), hand->get_position());
		// The rotation is local, so zero means that the thing has taken on the hand's own tilt.
		expect_near(thing->get_rotation(), Vector3());
		// The two are joined with OR, so the result is 0 just when both layer and mask are 0.
		EXPECT_EQ(thing->get_collision_layer() | thing->get_collision_mask(), 0u);
		EXPECT_TRUE(thing->is_freeze_enabled());

		// Another hand takes it over; what is remembered is how it was at first.
		Node3D *other = add<Node3D>("Other");
		// The path now leads through the first hand. Other stands at the origin, so without
		// snapping the thing has to keep its place in the world and not jump there.
		act(other, PICK_UP, "../../Hand/Crate", {{"snap_to_the_hand", false}});
		EXPECT_EQ(thing->get_parent(), other);
		expect_near(thing->get_global_position(), hand->get_position());

		// Asks by the path the crate had before anybody picked it up, although it hangs under
		// Other by now.
		act(hand, PUT_DOWN, "../../Crate");
		EXPECT_EQ(thing->get_parent(), root);
		expect_near(thing->get_global_position(), hand->get_position());
		// Of the hand's (40, 30, 20) just the turn about the upright axis is left: a thing put
		// down stands level but keeps its heading.
		expect_near(thing->get_rotation_degrees(), Vector3(0, 30, 0));
		EXPECT_EQ(thing->get_collision_layer(), 6u);
		EXPECT_EQ(thing->get_collision_mask(), 3u);
		// The second pick up found the crate frozen by the first. Had it stored that afresh, the
		// round with frozen == false would end with true here.
		EXPECT_EQ(thing->is_freeze_enabled(), frozen);
		EXPECT_FALSE(thing->has_meta("tallowmere_carried"));
		memdelete(other);
		// A crate left behind would hold the name, and the next round's crate would be renamed and
		// not be found.
		memdelete(thing);
	}
}

TEST_F(CarryTest, WhatIsFrozenForATimeStaysSoWhenItIsPutDown) {
	Node3D *hand = add<Node3D>("Hand");
	RigidBody3D *thing = crate();
	// This machine stays on the crate and keeps counting while act() makes and frees machines of
	// its own.
	play(Array::make(make("SCFreezeAction", {{"for_seconds", 0.5}})), {}, thing);
	run(FRAME);
	act(hand, PICK_UP, "../../Crate");
	act(hand, PUT_DOWN, "../../Crate");
	run(0.3);
	// About 0.3 of the 0.5 seconds have passed, so putting it down must not cut the freeze short.
	// After another 0.3 the time is over, and the carrying must not have made the freeze
	// permanent.
	EXPECT_TRUE(thing->is_freeze_enabled());
	run(0.3);
	EXPECT_FALSE(thing->is_freeze_enabled());
}

TEST_F(CarryTest, ThrowsInTheDirectionsThatTheHandFaces) {
	Node3D *hand = add<Node3D>("Hand");
	// The expected speeds below are those of an unscaled hand, so scale must not make a throw
	// faster.
	hand->set_scale(Vector3(2, 2, 2));
	// The default throw is (0, 2, -8) as the hand sees it. Turned by -90 degrees about Y, its -Z
	// points along +X, which gives (8, 2, 0).
	for (const auto &[degrees, speed] : {std::pair(0, Vector3(0, 2, -8)), std::pair(-90, Vector3(8, 2, 0))}) {
		hand->set_rotation_degrees(Vector3(0, degrees, 0));
		RigidBody3D *thing = crate();
		act(hand, PICK_UP, "../../Crate");
		act(hand, THROW, "../../Crate");
		expect_near(thing->get_linear_velocity(), speed);
		memdelete(thing);
	}

	// One way for a flat hand to face, with x as the sideways speed expected from a throw of (200,
	// -120).
	struct Flat {
		const char *what;
		bool marked;
		Vector2 scale;
		float x;
	};
	for (const Flat &each :
			{Flat{"right", false, Vector2(1, 1), 200}, Flat{"left by its mark", true, Vector2(1, 1), -200},
					Flat{"left by its scale", false, Vector2(-1, 1), -200}}) {
		SCOPED_TRACE(each.what);
		Node2D *hero = add<Node2D>("Hero");
		hero->set_scale(each.scale);
		// Set in the unmarked cases too, so a mark that is there but false has to count as facing
		// right.
		hero->set_meta("tallowmere_faces_left", each.marked);
		CharacterBody2D *thing = solid<CharacterBody2D>("Bird", Vector2(50, 0), circle(5));
		act(hero, PICK_UP, "../../Bird");
		// Not upside down, whichever way the hand is mirrored.
		expect_near(thing->get_global_transform()[1], Vector2(0, 1));
		act(hero, THROW, "../../Bird", {{"throw", Vector2(200, -120)}});
		expect_near(thing->get_velocity(), Vector2(each.x, -120));
		memdelete(thing);
		memdelete(hero);
	}
}

TEST_F(CarryTest, WhoCarriesIsInNobodysWayAndACatStaysInHisArms) {
	// No direction is given, so whoever plays this stands still and falls. The cat's machine goes
	// on running while it is held and would pull it out of the arms if it still had effect.
	const auto walks = [] { return make("SCMoveCharacterAction", {{"speed", 100}, {"gravity", 900}}); };
	// The top is at 110 - 100 = 10, while hero and cat start with their feet at 0.
	solid<StaticBody2D>("Floor", Vector2(0, 110), rectangle(4000, 200));
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(0, -16), rectangle(24, 32));
	Node2D *model = add<Node2D>("Model");
	// The body sits inside a plain Node2D, so the carrying has to reach bodies further down as
	// well as the thing itself.
	solid<StaticBody2D>("Body", Vector2(), rectangle(20, 20))->reparent(model);
	model->set_position(Vector2(-60, -10));
	CharacterBody2D *cat = solid<CharacterBody2D>("Cat", Vector2(50, -7), rectangle(14, 14));
	play(Array::make(walks()), {}, cat);
	play(Array::make(walks()), {}, hero);
	// Long enough to land: 10 pixels at a gravity of 900 take about 0.15 seconds. Taken earlier,
	// the position to compare with would still be in the air.
	run(0.2);
	const Vector2 stands = hero->get_position();
	for (Node *thing : {(Node *)cat, (Node *)model}) {
		const String path = "../../" + String(thing->get_name());
		play(Array::make(carry(PICK_UP, path)), {}, hero);
		run(0.5);
		// The position is local: after half a second the thing is still exactly at the hero's
		// origin, inside his own shape.
		expect_near(Object::cast_to<Node2D>(thing)->get_position(), Vector2());
		play(Array::make(carry(THROW, path, {{"throw", Vector2(200, -120)}})), {}, hero);
		run(1);
		// A hero pushed by what overlaps him, in the arms or on release, would have left this
		// spot.
		expect_near(hero->get_position(), stands);
	}
	EXPECT_NEAR(cat->get_global_position().x, 50, 1);
	EXPECT_TRUE(cat->is_on_floor());
	// Whatever kept cat and hero from colliding has to be gone once they are apart, or they would
	// pass through each other from then on.
	EXPECT_TRUE(cat->get_collision_exceptions().is_empty());
}

TEST_F(CarryTest, ThrowsAsFarToBothSidesWhicheverTheHandIsOn) {
	solid<StaticBody2D>("Floor", Vector2(0, 50), rectangle(4000, 100));
	// A hero can face left in two ways: he turns himself, or his picture is flipped. The wait
	// fills the place of the flip in the first case.
	for (const bool turns : {false, true}) {
		CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(0, -21), rectangle(20, 40));
		add<Sprite2D>("Picture", hero);
		RigidBody2D *thing = solid<RigidBody2D>("Crate", Vector2(500, -16), rectangle(30, 30));
		Node2D *hand = add<Node2D>("Hand", hero);
		for (const float side : {36, -36}) {
			hand->set_position(Vector2(side, 0));
			for (const float way : {1, -1}) {
				play(Array::make(make("SCMoveCharacterAction",
										 {{"direction", Vector2(way, 0)}, {"speed", 100.0}, {"turn_to_face", turns}}),
							 make(turns ? "SCWaitAction" : "SCFlipSpriteAction")),
						{}, hero);
				run(0.2);
				// Without its machine the hero no longer walks, so the distance measured below
				// comes from the throw and not from him.
				memdelete(machine);
				act(hand, PICK_UP, "../../../Crate");
				act(hand, THROW, "../../../Crate", {{"throw", Vector2(200, -120)}});
				run(1);
				// Multiplying by way folds throws to the left onto those to the right: 90 pixels
				// to the left is -90 * -1 = 90. The same range has to hold with the hand 36 pixels
				// in front or behind.
				EXPECT_NEAR((thing->get_position().x - hero->get_position().x) * way, 90, 10)
						<< turns << " " << side << " " << way;
			}
		}
		memdelete(thing);
		memdelete(hero);
	}
}

TEST_F(CarryTest, WhatWasHeldOverTheHeadHoldsNobodyDown) {
	const auto walk = [&](Node *p_hero, double p_speed) {
		play(Array::make(make("SCMoveCharacterAction", {{"direction", Vector2(1, 0)}, {"speed", p_speed}})), {},
				p_hero);
		run(1);
		memdelete(machine);
	};
	const auto walks_on = [&](auto *p_hero, const auto &p_over_the_head, double p_speed) {
		// p_hero is taken by value, so its type is the plain pointer and the comparison can choose
		// between a flat and a solid hand.
		auto *hand = add<std::conditional_t<std::is_same_v<decltype(p_hero), CharacterBody2D *>, Node2D, Node3D>>(
				"Hand", p_hero);
		hand->set_position(p_over_the_head);
		act(hand, PICK_UP, "../../../Crate");
		run(0.2);
		act(hand, PUT_DOWN, "../../../Crate");
		// A second at speed 0 gives the crate time to drop onto the head before the walk that is
		// measured.
		walk(p_hero, 0);
		walk(p_hero, p_speed);
		// Both heroes start at x = 0 and walk for one second, so the distance equals the speed,
		// give or take a tenth.
		EXPECT_NEAR(p_hero->get_position().x, p_speed, p_speed * 0.1) << p_hero->get_class().utf8().get_data();
		// Frees the name as well, since the 3D half calls its crate the same.
		memdelete(root->get_node_or_null("Crate"));
	};
	solid<StaticBody2D>("Floor", Vector2(0, 50), rectangle(4000, 100));
	solid<RigidBody2D>("Crate", Vector2(100, -10), rectangle(20, 20));
	// The crate's lower edge is held at -40 + 10 = -30 from the hero's middle, 10 pixels above his
	// head, so it falls on him when let go.
	walks_on(solid<CharacterBody2D>("Hero", Vector2(0, -21), rectangle(20, 40)), Vector2(0, -40), 100);

	solid<StaticBody3D>("Ground", Vector3(0, -0.5, 0), box(Vector3(100, 1, 100)));
	crate();
	walks_on(solid<CharacterBody3D>("Heroine", Vector3(0, 1, 0), box(Vector3(1, 2, 1))), Vector3(0, 1.7, 0), 3);
}

TEST_F(CarryTest, WhoIsPutHomeLeavesTheBallWhereItLies) {
	CharacterBody2D *player = solid<CharacterBody2D>("Player", Vector2(), rectangle(24, 24));
	RigidBody2D *ball = solid<RigidBody2D>("Ball", Vector2(100, 0), rectangle(10, 10));
	// Nothing but the player can move the ball now, so any shift seen at the end comes from him.
	ball->set_gravity_scale(0);
	act(player, PICK_UP, "../../Ball");
	run(0.2);
	act(player, PUT_DOWN, "../../Ball");
	run(0.2);
	// The player jumps away while the ball still lies inside him. It must neither be dragged along
	// nor pushed out, and so stays within a pixel of the origin.
	player->set_position(Vector2(-200, 0));
	run(0.5);
	EXPECT_LT(ball->get_position().length(), 1);
}

TEST_F(CarryTest, AMirroredHandLetsGoOfAnUprightThing) {
	Node3D *hero = add<Node3D>("Hero");
	hero->set_scale(Vector3(-1, 1, 1));
	hero->set_rotation_degrees(Vector3(0, 30, 0));
	RigidBody3D *thing = crate();
	act(hero, PICK_UP, "../../Crate");
	// Taken while the thing is held. A mirrored thing could also be made upright by turning it the
	// wrong way round, so its heading is compared too.
	const Vector3 back = thing->get_global_basis().get_column(2);
	act(hero, PUT_DOWN, "../../Crate");
	expect_near(thing->get_global_basis().get_column(1), Vector3(0, 1, 0));
	expect_near(thing->get_global_basis().get_column(2), back);
}

TEST_F(CarryTest, WhatHasNoSpeedIsOnlyLetGo) {
	Node3D *hand = add<Node3D>("Hand");
	Node3D *thing = solid<StaticBody3D>("Statue", Vector3(), box(Vector3(1, 1, 1)));
	// Nobody holds the statue yet, so this does nothing and gives no warning. The one warning
	// expected at the end therefore belongs to the second throw.
	act(hand, THROW, "../../Statue");
	EXPECT_EQ(warnings, Words());
	act(hand, PICK_UP, "../../Statue");
	act(hand, THROW, "../../Statue");
	EXPECT_EQ(thing->get_parent(), root);
	EXPECT_EQ(warnings,
			Words{"Carry on Machine: Statue is a StaticBody3D, which has no speed of its own, so it is let go but "
				  "cannot fly. Throw a RigidBody, or a CharacterBody with a Move Character of its own."});
}

TEST_F(CarryTest, FindsEachThingAgainByTheNameThatItHad) {
	Node3D *hand = add<Node3D>("Hand");
	Node *shelf = add("Shelf");
	RigidBody3D *first = crate();
	RigidBody3D *second = crate("Other");
	second->reparent(shelf);
	// Allowed because it hangs under another parent. In the hand the two become siblings, whose
	// names must differ, so one of them is renamed there.
	second->set_name("Crate");
	act(hand, PICK_UP, "../../Crate");
	act(hand, PICK_UP, "../../Shelf/Crate");
	EXPECT_NE(second->get_name(), first->get_name());
	// A new one stands at the first one's place.
	RigidBody3D *third = crate();

	// Neither the place nor the name still fits: the shelf is empty and the crate goes by another
	// name in the hand.
	act(hand, PUT_DOWN, "../../Shelf/Crate");
	EXPECT_EQ(second->get_parent(), shelf);
	EXPECT_EQ(second->get_name(), StringName("Crate"));
	// An absolute path has to find the first crate too, although the third now stands at exactly
	// that path.
	act(hand, PUT_DOWN, "/root/Crate");
	EXPECT_EQ(first->get_parent(), root);
	// The newcomer keeps the name, so it is the returning crate that has to take another one.
	EXPECT_EQ(third->get_name(), StringName("Crate"));
	EXPECT_EQ(warnings, Words());
}

TEST_F(CarryTest, EachWorkerPutsDownHisOwnBox) {
	Node3D *belt = add<Node3D>("Belt"), *workers[] = {add<Node3D>("First"), add<Node3D>("Second")};
	Node *boxes[2];
	for (int i = 0; i < 2; i++) {
		// The first box has already left the belt, so the second gets the same name and both were
		// picked up from the same path.
		boxes[i] = add<Node3D>("Box", belt);
		act(workers[i], PICK_UP, "../../Belt/Box");
	}
	// He has got into a cart since.
	ClassDB::class_call_static("SCMachine", "move_node", workers[1], add("Cart"));
	act(workers[1], PUT_DOWN, "../../Belt/Box");
	EXPECT_EQ(boxes[1]->get_parent(), belt);
	EXPECT_EQ(boxes[0]->get_parent(), workers[0]);
}

TEST_F(CarryTest, WhatWasTakenFromSomebodyIsHisNoMore) {
	Node3D *ball = add<Node3D>("Ball"), *hall = add<Node3D>("Hall");
	Node *players[2];
	// A reference, so the loop fills the array. Both are made as "Player", which siblings cannot
	// share, but "../Hand" is read from the machine and finds the right hand anyway.
	for (Node *&player : players) {
		player = solid<CharacterBody3D>("Player", Vector3(), round<SphereShape3D>(1));
		add<Node3D>("Hand", player);
	}
	const auto take = [&](int p_player) {
		act(players[p_player], PICK_UP, "../../Ball", {{"carried_by_path", NodePath("../Hand")}});
	};
	// Both have held the ball by the end, and player 0 has it.
	for (const int player : {0, 1, 0}) {
		take(player);
	}
	for (const int lets_go : {PUT_DOWN, THROW}) {
		act(players[1], lets_go, "../../Ball");
		// The ball hangs in a hand, so its holder is two levels up. Player 1 had it once but lost
		// it, and neither way of letting go may take it from player 0.
		EXPECT_EQ(ball->get_parent()->get_parent(), players[0]);
	}
	// Who never had it means it wherever it is.
	act(hall, PUT_DOWN, "../../Ball");
	EXPECT_EQ(ball->get_parent(), root);
	// Having lost it once must not bar him from putting it down after he takes it again.
	take(1);
	act(players[1], PUT_DOWN, "../../Ball");
	EXPECT_EQ(ball->get_parent(), root);

	// Who loads a cannon fires it, unless another one has emptied it.
	Node *cannon = solid<StaticBody3D>("Cannon", Vector3(), box(Vector3(1, 1, 1)));
	for (const bool is_emptied : {false, true}) {
		take(0);
		// The cannon becomes the parent, but it was player 0 who put the ball there, so his later
		// put down still applies to it.
		act(players[0], PICK_UP, "../../Ball", {{"carried_by_path", NodePath("../../Cannon")}});
		EXPECT_EQ(ball->get_parent(), cannon);
		if (is_emptied) {
			take(1);
		}
		act(players[0], PUT_DOWN, "../../Ball");
		// Once player 1 has emptied the cannon, player 0 has no more claim and the ball stays
		// where it is.
		EXPECT_EQ(ball->get_parent() == root, !is_emptied);
	}
	// The refusals above are part of normal play and so make no warning.
	EXPECT_EQ(warnings, Words());
}

TEST_F(CarryTest, AMirroredHeroPutsAFlatThingDownAsItWas) {
	Node2D *hero = add<Node2D>("Hero");
	// He turns round while he carries it.
	for (const int picks : {-1, 1}) {
		for (const int puts : {-1, 1}) {
			Node2D *lamp = add<Node2D>("Lamp");
			hero->set_scale(Vector2((float)picks, 1));
			// When he turns round in between, the lamp is picked up without snapping, so it keeps
			// its own look in the world rather than the hero's mirroring.
			act(hero, PICK_UP, "../../Lamp", {{"snap_to_the_hand", picks == puts}});
			hero->set_scale(Vector2((float)puts, 1));
			act(hero, PUT_DOWN, "../../Lamp");
			// Godot reads a flat transform mirrored in x as half a turn with a negative y scale.
			// Both values have to be checked, as the mirroring could show up in either.
			EXPECT_NEAR(lamp->get_rotation(), 0, 1e-5) << picks << " " << puts;
			expect_near(lamp->get_scale(), Vector2(1, 1));
			memdelete(lamp);
		}
	}
}

TEST_F(CarryTest, WorksInTheFirstStateOfAScene) {
	Node *scene = memnew(Node);
	scene->set_name("Scene");
	Node3D *hand = memnew(Node3D);
	// The hand comes before the crates, so its machine gets going while the scene is still being
	// set up.
	scene->add_child(hand);
	RigidBody3D *kept = crate("Kept");
	RigidBody3D *thrown = crate("Thrown");
	for (RigidBody3D *each : {kept, thrown}) {
		root->remove_child(each);
		scene->add_child(each);
	}
	// Three steps in one state: the throw has to work on a crate whose pick up was asked for only
	// a moment before.
	const Ref<Resource> first = state("First",
			Array::make(carry(PICK_UP, "../../Kept"), carry(PICK_UP, "../../Thrown"), carry(THROW, "../../Thrown")));
	hand->add_child(new_machine({{"states", Array::make(first)}, {"initial_state", first}}));
	// The whole scene enters the tree at once. Godot refuses to add or remove children of a parent
	// that is busy setting them up, so the moves may have to wait, and idle() gives them the time.
	root->add_child(scene);
	idle();
	EXPECT_EQ(kept->get_parent(), hand);
	EXPECT_EQ(thrown->get_parent(), scene);
	expect_near(thrown->get_linear_velocity(), Vector3(0, 2, -8));
}

TEST_F(CarryTest, WithItsHomeGoneItLandsInTheScene) {
	Node3D *hand = add<Node3D>("Hand");
	Node *scene = add("Scene");
	tree->set_current_scene(scene);
	Node *shelf = add("Shelf");
	RigidBody3D *thing = crate();
	thing->reparent(shelf);
	act(hand, PICK_UP, "../../Shelf/Crate");
	// The crate hangs in the hand and survives, but the parent it should go back to is gone.
	memdelete(shelf);
	act(hand, PUT_DOWN, "../../Shelf/Crate");
	EXPECT_EQ(thing->get_parent(), scene);
}

TEST_F(CarryTest, AStackFallsAndWhatIsThrownFlies) {
	// The top is at -0.5, so a crate at rest on it has y = 0 and the one above has y = 1.
	solid<StaticBody3D>("Floor", Vector3(0, -1, 0), box(Vector3(100, 1, 100)));
	RigidBody3D *thing = crate();
	RigidBody3D *above = crate("Above");
	above->set_position(Vector3(5, 1, 0));
	run(3);
	// The rest proves nothing unless both are asleep: a sleeping body does not notice by itself
	// that its support is gone.
	ASSERT_TRUE(thing->is_sleeping() && above->is_sleeping());

	Node3D *hand = add<Node3D>("Hand");
	hand->set_position(Vector3(0, 5, 0));
	act(hand, PICK_UP, "../../Crate");
	run(1);
	// It has to be woken by the pick up and drop from 1 to 0.
	EXPECT_NEAR(above->get_position().y, 0, 0.05);
	expect_near(thing->get_global_position(), hand->get_position());

	act(hand, THROW, "../../Crate");
	run(0.5);
	// Half a second at -8 along Z makes -4.
	EXPECT_NEAR(thing->get_position().z, -4, 0.5);
	run(3);
	// It fell asleep as it was held, too.
	act(hand, PICK_UP, "../../Crate");
	run(2);
	act(hand, PUT_DOWN, "../../Crate");
	run(2);
	// Held still for 2 seconds, the crate could doze off. It has to wake when let go, or it would
	// hang in the air at y = 5.
	EXPECT_NEAR(thing->get_position().y, 0, 0.05);
}

TEST_F(CarryTest, ACarThatIsLiftedKeepsItsWheels) {
	// Set on the tree, not on a node of this test, so it is switched off again at the end.
	tree->set_physics_interpolation_enabled(true);
	solid<StaticBody3D>("Floor", Vector3(0, -0.5f, 0), box({100, 1, 100}));
	VehicleBody3D *car = solid<VehicleBody3D>("Car", Vector3(0, 1, 0), box({2, 0.6f, 4}));
	car->set_mass(800);
	for (const Vector2 &place :
			{Vector2(-0.8f, -1.4f), Vector2(0.8f, -1.4f), Vector2(-0.8f, 1.4f), Vector2(0.8f, 1.4f)}) {
		VehicleWheel3D *wheel = memnew(VehicleWheel3D);
		// place is a spot on the ground plane, so its y goes into z.
		wheel->set_position(Vector3(place.x, -0.2f, place.y));
		car->add_child(wheel);
	}
	Node3D *crane = add<Node3D>("Crane");
	crane->set_position(Vector3(0, 4, 0));
	run(0.5);
	act(crane, PICK_UP, String(car->get_path()));
	// 0.3 units a frame, about 60 frames to reach 18. The car is carried all the way, so wheels
	// that lag behind or lose their place would show when it lands.
	while (crane->get_position().x < 18) {
		crane->set_position(crane->get_position() + Vector3(0.3f, 0, 0));
		run(FRAME);
	}
	act(crane, PUT_DOWN, String(car->get_path()));
	run(2);
	EXPECT_GT(car->get_basis().get_column(1).y, 0.99) << "it lies on its roof";
	EXPECT_LT(car->get_position().distance_to(Vector3(18, 0.5f, 0)), 0.5f);
	tree->set_physics_interpolation_enabled(false);
}

TEST_F(CarryTest, WhatIsLetGoOfAtAWallStaysOnThisSide) {
	const auto end_of = [&](Node *p_thing, Node *p_hand, int p_change) {
		act(p_hand, PICK_UP, String(p_thing->get_path()));
		run(0.05);
		act(p_hand, p_change, String(p_thing->get_path()), {{"throw", Vector3(3, 0, 0)}});
		run(0.2);
		// Reading the property as a Variant lets one line serve both kinds: a Vector2 turns into a
		// Vector3 with the same x.
		const double x = Vector3(p_thing->get("position")).x;
		memdelete(p_thing);
		return x;
	};
	solid<CharacterBody2D>("Hero", Vector2(), rectangle(20, 40));
	solid<CharacterBody3D>("Knight", Vector3(), box(Vector3(1, 2, 1)));
	Node2D *hand = add<Node2D>("Hand", root->get_node<Node>("Hero"));
	Node3D *glove = add<Node3D>("Glove", root->get_node<Node>("Knight"));
	hand->set_position(Vector2(35, 0));
	glove->set_position(Vector3(2, 0, 0));
	// The round without a wall shows that things otherwise stay out at the hand, so the check does
	// not pass merely because they are pulled back to the holder.
	for (const bool has_wall : {false, true}) {
		if (has_wall) {
			solid<StaticBody2D>("Wall", Vector2(20, 0), rectangle(10, 400));
			solid<StaticBody3D>("Thick", Vector3(1.2, 0, 0), box(Vector3(1, 9, 9)));
		}
		for (const int change : {PUT_DOWN, THROW}) {
			// 11 means put down with a wall, 2 means thrown without one.
			SCOPED_TRACE(has_wall * 10 + change);
			// The wall spans 15 to 25 and the hand is beyond it at 35. Below 20 the thing is on
			// the hero's side of its middle; without a wall it has to be past that.
			EXPECT_EQ(end_of(solid<RigidBody2D>("Crate", Vector2(-50, 0), circle(5)), hand, change) < 20, has_wall);
			EXPECT_EQ(end_of(solid<Area2D>("Key", Vector2(-50, 0), circle(5)), hand, change) < 20, has_wall);
			EXPECT_EQ(end_of(solid<RigidBody3D>("Box", Vector3(-5, 0, 0), box(Vector3(0.3f, 0.3f, 0.3f))), glove,
							  change) < 1,
					has_wall);
		}
	}
}

TEST_F(CarryTest, AShelfOverTheChestTakesWhatIsPutOnIt) {
	solid<CharacterBody2D>("Hero", Vector2(), rectangle(20, 40));
	solid<CharacterBody3D>("Knight", Vector3(), box(Vector3(1, 2, 1)));
	Node2D *hand = add<Node2D>("Hand", root->get_node<Node>("Hero"));
	Node3D *glove = add<Node3D>("Glove", root->get_node<Node>("Knight"));
	// A straight line from the hero's middle to the hand at (35, -30) goes through this board, yet
	// the hand is above it. Stopping the crate at the first hit would leave it underneath.
	solid<StaticBody2D>("Board", Vector2(35, -20), rectangle(40, 4));
	solid<StaticBody3D>("Shelf", Vector3(1.6f, 1, 0), box(Vector3(2, 0.1f, 2)));
	solid<StaticBody3D>("Back", Vector3(2.7f, 1, 0), box(Vector3(0.2f, 3, 2)));
	RigidBody2D *crate = solid<RigidBody2D>("Crate", Vector2(-50, 0), circle(5));
	RigidBody3D *box_3d = solid<RigidBody3D>("Box", Vector3(-5, 0, 0), box(Vector3(0.3f, 0.3f, 0.3f)));
	hand->set_position(Vector2(35, -30));
	// At 1.8 the glove is over the shelf; at 2.7 it is in the middle of the back wall, which spans
	// 2.6 to 2.8. The box has to end on the shelf both times.
	for (const float reach : {1.8f, 2.7f}) {
		glove->set_position(Vector3(reach, 1.4f, 0));
		for (const int change : {PICK_UP, PUT_DOWN}) {
			act(hand, change, "../../../Crate");
			act(glove, change, "../../../Box");
			run(0.05);
		}
		run(1);
		// The board's top is at -20 - 2 = -22, and a radius of 5 puts the crate at -27. For the
		// box it is 1 + 0.05 + 0.15 = 1.2.
		EXPECT_NEAR(crate->get_position().y, -27, 0.5) << reach;
		EXPECT_NEAR(box_3d->get_position().y, 1.2, 0.05) << reach;
	}
}

TEST_F(CarryTest, OnlyWhatIsLaidOnAnAltarIsPutDownInIt) {
	solid<CharacterBody3D>("Priest", Vector3(), box(Vector3(1, 2, 1)));
	Node3D *hand = add<Node3D>("Hand", root->get_node<Node>("Priest"));
	hand->set_position(Vector3(2, 0.3f, 0));
	// Spans 2.25 to 3.75 in x with its top at 0.5, so an idol moved to a height of 0.49 is
	// slightly inside it, while the hand at x = 2 is outside.
	solid<StaticBody3D>("Altar", Vector3(3, 0, 0), box(Vector3(1.5f, 1, 1)));
	// Its origin is its foot.
	Node3D *idol = solid<StaticBody3D>("Idol", Vector3(-5, 0, 0), box(Vector3(0.1f, 0.3f, 0.1f)));
	for (const bool is_laid : {true, false}) {
		act(hand, PICK_UP, "../../../Idol");
		run(0.05);
		// Lifted a little, it is still in the hand.
		play(Array::make(make("SCMoveToAction",
					 {{"to", is_laid ? Vector3(3, 0.49f, 0) : Vector3(0, 0.1f, 0)}, {"relative", !is_laid},
							 {"duration", 0.0}})),
				{}, idol);
		act(hand, PUT_DOWN, "../../../Idol");
		run(0.05);
		// Laid on the altar it stays near x = 3, although it touches it. Merely lifted in the
		// hand, it has to come down at the hand and not in the altar.
		EXPECT_EQ(idol->get_global_position().x > 2.3, is_laid) << idol->get_global_position().x;
	}
}

TEST_F(CarryTest, TheGameMayFreeTheHandOrTheThingAsItMoves) {
	for (const bool frees_hand : {true, false}) {
		for (const int change : {PICK_UP, PUT_DOWN}) {
			Node *hand = add("Hand");
			Probe *thing = add<Probe>("Thing");
			if (change == PUT_DOWN) {
				// Done before the reaction is set, so the node is freed during the put down being
				// tested and not during this preparation.
				act(hand, PICK_UP, "../../Thing");
			}
			// An id and not a pointer: the lookup gives null once the node is gone, so the
			// reaction can run again without touching freed memory.
			const uint64_t freed = (frees_hand ? hand : thing)->get_instance_id();
			thing->reaction = [freed](const std::string &what) {
				Node *left = what == "enter" ? Object::cast_to<Node>(ObjectDB::get_instance(freed)) : nullptr;
				if (left) {
					left->queue_free();
				}
			};
			// A third node does the work, so the machine does not hang under the hand that may be
			// freed.
			play(Array::make(carry(change, "../../Thing", {{"carried_by_path", hand->get_path()}})), {}, add("Self"));
			idle();
			EXPECT_FALSE(ObjectDB::get_instance(freed));
			for (const char *left : {"Hand", "Thing", "Self"}) {
				// Looked up by name, because freeing the hand takes a thing inside it along, and
				// pointers kept from before could be stale.
				if (Node *node = root->get_node_or_null(left)) {
					memdelete(node);
				}
			}
		}
	}
}

TEST_F(CarryTest, TheCopyOfAHeldBombIsThrownFromWhereTheFirstOneLay) {
	Node3D *shelf = add<Node3D>("Shelf");
	Node3D *hand = add<Node3D>("Hand");
	RigidBody3D *bomb = crate("Bomb");
	bomb->reparent(shelf);
	bomb->set_collision_layer(4);
	// Without gravity the speed after a physics frame is still close to the one thrown.
	bomb->set_gravity_scale(0);
	act(hand, PICK_UP, "../../Shelf/Bomb");
	// The bomb is copied while it is held, so the copy starts out frozen and without its layer,
	// under the same hand.
	play(Array::make(make("SCDuplicateAction", {{"node_path", bomb->get_path()}, {"store_in", "copy"}})),
			{{"copy", Variant()}}, hand);
	run(0.1);
	RigidBody3D *copy = Object::cast_to<RigidBody3D>(value("copy"));
	ASSERT_TRUE(copy);
	EXPECT_EQ(copy->get_parent(), hand);
	act(hand, THROW, String(copy->get_path()), {{"throw", Vector3(0, 2, -8)}});
	physics();
	// The copy was never on the shelf itself. It has to get the parent, layer and freeze that are
	// remembered for the bomb, while the bomb stays held.
	EXPECT_EQ(copy->get_parent(), shelf);
	EXPECT_EQ(copy->get_collision_layer(), 4u);
	EXPECT_FALSE(copy->is_freeze_enabled());
	EXPECT_LT(copy->get_linear_velocity().distance_to(Vector3(0, 2, -8)), 0.3f);
	EXPECT_EQ(bomb->get_parent(), hand);
	EXPECT_TRUE(bomb->is_freeze_enabled());
}

TEST_F(CarryTest, WhoIsTakenOutOfASwitchedOffPoolIsSeen) {
	for (const bool carries : {true, false}) {
		Node *pool = add("Pool"), *hand = add<Node3D>("Hand");
		Node3D *enemy = add<Node3D>("Enemy", pool);
		play(Array::make(make("SCEnableNodeAction", {{"node_path", pool->get_path()}})));
		run(0.1);
		// Makes sure that the pool really hides its children, or the check at the end would prove
		// nothing.
		EXPECT_FALSE(enemy->is_visible_in_tree());
		const Variant path = enemy->get_path();
		// Both actions move the enemy out of the pool and must leave it visible; they differ in
		// the name of the setting for the new parent.
		play(Array::make(make(carries ? "SCCarryAction" : "SCReparentAction",
				{{"node_path", path}, {carries ? "carried_by_path" : "new_parent_path", hand->get_path()}})));
		run(0.1);
		EXPECT_EQ(enemy->get_parent(), hand);
		EXPECT_TRUE(enemy->is_visible_in_tree()) << carries;
		// The enemy hangs under the hand by now and goes with it.
		memdelete(hand);
		memdelete(pool);
	}
}
