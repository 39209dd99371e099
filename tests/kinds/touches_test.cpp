// What touches what: Get Contact, Get Last Collision, Get Overlapping, Event On Collision and Touching.
#include "bodies_stage.h"
#include "kind_stage.h"

#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/kinematic_collision3d.hpp>
#include <godot_cpp/classes/physics_material.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>

using namespace stage;

// Puts bodies and areas into a small world, plays a machine beneath one of them and checks what it
// learns of its contacts. solid() places a node with its shape, play() or play_states() starts a
// machine under the node given last, and physics() or run() lets the world move. The answers are
// read with value() and heard(). Deleting the body takes its machine along, which is how a test
// clears the stage for its next round.
class TouchesTest : public WithBodies<KindStage> {
protected:
	// The run mode of an action that acts on entering its state and is then done, in contrast to
	// EVERY_FRAME.
	static constexpr int ONCE = 0;

	Ref<Resource> touching(const Settings &p_settings = {}) { return make("SCTouchingCondition", p_settings); }
	/// Asks in every tick, and tells as the answer turns.
	Ref<Resource> check(const Ref<Resource> &p_condition) {
		// The same answer twice in a row is told once. A list such as no, yes therefore means that
		// it turned exactly once, and an empty one that it has not turned since the last look.
		return make("SCCheckAction",
				{{"condition", p_condition}, {"run_mode", EVERY_FRAME}, {"true_event", "yes"}, {"false_event", "no"}});
	}
	// Two units thick with its middle at -1, so that its top is at height 0.
	StaticBody3D *floor_3d() { return solid<StaticBody3D>("Floor", Vector3(0, -1, 0), box(Vector3(20, 2, 20))); }
	// p_height is the gap between the underside and the floor, as half of the crate's height is
	// added: 2.5 puts its middle at 3, and 0 sets it down on the floor.
	RigidBody3D *crate_3d(float p_height) {
		return solid<RigidBody3D>("Crate", Vector3(0, p_height + 0.5f, 0), box(Vector3(1, 1, 1)));
	}
};

TEST_F(TouchesTest, TheirLines) {
	const char *const contact = "SCGetContactAction", *const last = "SCGetLastCollisionAction",
					  *const event = "SCEventOnCollisionAction";
	// The rows go from bare defaults to filled settings, so each line is seen both as an
	// invitation to pick something and as a finished sentence.
	expect_summaries({
			{contact, {}, "Pick a variable for where Self touches anything"},
			{contact, {{"hit_event", "thud"}}, "Where Self touches anything: thud"},
			{contact, {{"store_node_in", "node"}, {"store_speed_in", "speed"}, {"hit_event", "thud"}},
					"Where Self touches anything: node = the node, speed = how fast, then thud"},
			{last, {}, "Pick a variable for what Self last bumped into"},
			{last, {{"only_group", "enemies"}, {"store_node_in", "hit"}},
					"What Self last bumped into (enemies): hit = the node"},
			{"SCGetOverlappingAction", {}, " = everything inside the area"},
			{"SCGetOverlappingAction", {{"store_in", "all"}, {"only_group", "coins"}}, "all = coins inside the area"},
			{event, {}, "anything touches it: "},
			{event, {{"only_group", "player"}, {"event_name", "OPENED"}, {"store_node_in", "who"}},
					"player touches it: OPENED"},
			{event, {{"when", 1}, {"store_node_in", "thing"}}, "anything stops touching it: keep it in thing"},
	});
	// The numbers of the tests, used below as plain numbers: 0 touching, 1 floor, 2 wall, 3
	// ceiling, 4 ledge. All are made with the group player, yet only the first names it.
	const std::pair<int, const char *> tests[] = {{0, "Touching player"}, {1, "On the floor"}, {2, "Against a wall"},
			{3, "Hit the ceiling"}, {4, "At a ledge"}};
	for (const auto &[test, line] : tests) {
		const Ref<Resource> condition = touching({{"test", test}, {"only_group", "player"}});
		EXPECT_EQ(String(condition->call("summary")), line);
		// Only the plain question about touching may rest until something comes. The other four
		// are about where a character stands and have to be asked again.
		EXPECT_EQ((bool)condition->get("can_rest"), test == 0);
	}
	EXPECT_TRUE((bool)touching()->get("can_rest"));
}

TEST_F(TouchesTest, WhatTheyComplainAbout) {
	add<Node2D>("Plain");
	// Its group is needed for the last row of complaints, where a crate is asked to watch for a
	// member that is a character.
	add<CharacterBody2D>("Hero")->add_to_group("heroes");
	add<RigidBody2D>("Crate");
	add<Area2D>("Blind")->set_monitoring(false);
	const Variant nowhere = NodePath("Nowhere"), plain = NodePath("/root/Plain"), hero = NodePath("/root/Hero"),
				  crate = NodePath("/root/Crate"), blind = NodePath("/root/Blind");
	const char *const contact = "SCGetContactAction", *const last = "SCGetLastCollisionAction",
					  *const inside = "SCGetOverlappingAction", *const event = "SCEventOnCollisionAction";
	const Variant once = ONCE;
	// Nodes are checked before settings: the hero in the first block is refused as the wrong kind
	// of body although a variable is given, while the crate is the right kind and is told that
	// nothing would be stored or sent.
	expect_complaints({
			{contact, {{"run_mode", once}, {"node_path", nowhere}},
					"Get Contact on Machine: there is no rigid body here. Pick a RigidBody2D or RigidBody3D under "
					"Node."},
			{contact, {{"run_mode", once}, {"node_path", hero}, {"store_node_in", "node"}},
					"Get Contact on Machine: Hero is not a RigidBody2D or RigidBody3D, so Godot keeps no record of "
					"what "
					"it touches. Pick a RigidBody2D or RigidBody3D under Node. For a character body, Get Last "
					"Collision "
					"says what it bumped into."},
			{contact, {{"run_mode", once}, {"node_path", crate}},
					"Get Contact on Machine: every Store setting and Hit Event are empty"},
			{last, {{"run_mode", once}, {"node_path", nowhere}},
					"Get Last Collision on Machine: there is no character body here."},
			{last, {{"run_mode", once}, {"node_path", crate}},
					"Get Last Collision on Machine: Crate is not a CharacterBody2D or CharacterBody3D, so it never "
					"slides into anything. Pick a CharacterBody2D or CharacterBody3D under Node. For a RigidBody, Get "
					"Contact says what it touches."},
			{last, {{"run_mode", once}, {"node_path", hero}},
					"Get Last Collision on Machine: Store Node In, Store Point In and Store Normal In are all empty"},
			{inside, {{"area_path", nowhere}}, "Get Overlapping on Machine: Area points at nothing"},
			{inside, {{"area_path", plain}}, "Get Overlapping on Machine: Plain is not an Area2D or an Area3D"},
			{inside, {{"area_path", blind}}, "Get Overlapping on Machine: Blind has Monitoring off"},
			{event, {{"node_path", nowhere}, {"event_name", "Hit"}},
					"Event On Collision on Machine: Node points at nothing, so Hit is never sent."},
			{event, {{"node_path", hero}, {"when", 1}},
					"Event On Collision on Machine: Hero never says when something stops touching it, so the event is "
					"never sent."},
			{event, {{"node_path", crate}, {"only_group", "heroes"}, {"event_name", "Hit"}},
					"Event On Collision on Machine: Crate doesn't feel a character that runs into it, so Hit is never "
					"sent for that."},
	});
	// A condition complains when it is asked and not when it is made, so these are played. Plain
	// appears twice, as the complaint depends on the test that was picked.
	const std::pair<Settings, const char *> questions[] = {
			{{{"node_path", nowhere}}, "Touching on Machine: Node points at nothing"},
			{{{"node_path", plain}}, "Touching on Machine: Plain is not an area, a RigidBody or a CharacterBody"},
			{{{"node_path", plain}, {"test", 2}},
					"Touching on Machine: Plain is not a CharacterBody2D or "
					"CharacterBody3D, so On Floor, On Wall and On Ceiling"},
			{{{"node_path", crate}, {"test", 4}},
					"Touching on Machine: Crate is not a CharacterBody2D or CharacterBody3D, so At A Ledge"},
	};
	for (const auto &[settings, warning] : questions) {
		warnings.clear();
		play(Array::make(check(touching(settings))));
		run(0.1);
		// The question is asked in tick after tick for 0.1 s, but the warning comes once. The
		// answer is a plain no.
		ASSERT_EQ(warnings.size(), 1u) << warning;
		EXPECT_TRUE(warnings[0].starts_with(warning)) << warnings[0];
		EXPECT_EQ(heard(), Words({"no"}));
		memdelete(machine);
	}
}

TEST_F(TouchesTest, ACrateTellsHowHardItLandsAndNothingMore) {
	StaticBody3D *floor = floor_3d();
	RigidBody3D *crate = crate_3d(2.5f);
	const Array actions = Array::make(
			// It switches the body's reports on as well, in the same frame.
			make("SCEventOnCollisionAction", {{"event_name", "touched"}}),
			make("SCGetContactAction",
					{{"store_node_in", "node"}, {"store_point_in", "point"}, {"store_normal_in", "normal"},
							{"store_speed_in", "speed"}, {"hit_event", "hit"}}));
	// Both states hold the very same actions. The landing leads from Falling to Lying, where they
	// begin again on a crate that is already in touch with the floor.
	play_states(Array::make(state("Falling", actions, Array::make(transition("hit", "Lying"))),
						state("Lying", actions, Array::make(transition("again", "Lying")))),
			{{"node", Variant()}, {"point", Variant()}, {"normal", Variant()}, {"speed", 0.0}}, crate);
	double landed_with = 0;
	// Stops at the first tick that has a speed, since later ones would bring the small speed of a
	// crate at rest. The fall takes about 0.7 s, well within the 120 ticks.
	for (int i = 0; i < 120 && landed_with == 0; i++) {
		physics();
		landed_with = value("speed");
	}
	// A fall of 2.5 m at 9.8 m/s² ends with the root of 2 * 9.8 * 2.5 = 49, which is 7 m/s. The
	// speed is that before the landing, as afterwards the crate stands still.
	EXPECT_NEAR(landed_with, 7, 0.4);
	EXPECT_EQ(value("node"), Variant(floor));
	// The normal points from the floor up to the crate, and the point lies on the floor's top at
	// height 0.
	EXPECT_NEAR(Vector3(value("normal")).y, 1, 1e-3);
	EXPECT_NEAR(Vector3(value("point")).y, 0, 0.1);
	// One hit and one touch, although the actions started again in Lying. The event of a collision
	// carries the node behind its name.
	EXPECT_EQ(heard(), Words({"hit", "touched: " + std::string(Variant(floor).stringify().utf8().get_data())}));
	run(3);
	machine->call("send_event", "again");
	run(0.5);
	// Entering the state once more while the crate lies still is no new hit, so only the event
	// sent by the test is heard.
	EXPECT_EQ(heard(), Words({"again"}));
	EXPECT_LT((double)value("speed"), 0.2);

	crate->set_position(Vector3(0, 50, 0));
	// At rest for more than three seconds, the crate may sleep. Awake it falls about 5 cm in 0.1 s
	// and is far from the floor, so node goes back to nothing and speed to zero.
	crate->set_sleeping(false);
	run(0.1);
	EXPECT_EQ(value("node"), Variant());
	EXPECT_NEAR((double)value("speed"), 0, 1e-5);
}

TEST_F(TouchesTest, EachBounceIsAHit) {
	floor_3d();
	// Its underside is 1 m above the floor. With a bounce of 1 it comes back up nearly as high,
	// and a full round takes about 0.9 s.
	RigidBody3D *ball = solid<RigidBody3D>("Ball", Vector3(0, 1.5f, 0), round<SphereShape3D>(0.5f));
	Ref<PhysicsMaterial> rubber;
	rubber.instantiate();
	rubber->set_bounce(1);
	ball->set_physics_material_override(rubber);
	play(Array::make(make("SCGetContactAction", {{"hit_event", "hit"}})), {}, ball);
	int bounces = 0;
	float last = 0;
	for (int i = 0; i < 240; i++) {
		physics();
		const float now = ball->get_linear_velocity().y;
		// A bounce is a tick in which the ball goes up after it went down. The count comes from
		// the ball itself, not from the action under test.
		bounces += last < 0 && now > 0;
		last = now;
	}
	EXPECT_GE(bounces, 3);
	// One more or less is allowed, for a bounce at the very end of the loop can be counted on one
	// side and not yet on the other.
	EXPECT_NEAR((double)heard().size(), bounces, 1);
}

TEST_F(TouchesTest, ASleepingCrateIsWokenAndReadOnceItsContactsAreKnown) {
	StaticBody3D *floor = floor_3d();
	RigidBody3D *crate = crate_3d(0);
	run(2);
	// The rest depends on a body that truly sleeps, so the test ends here if it doesn't.
	ASSERT_TRUE(crate->is_sleeping());
	play_states(Array::make(state("Reading",
									Array::make(make("SCGetContactAction",
											{{"run_mode", ONCE}, {"store_node_in", "node"}, {"hit_event", "hit"}})),
									Array::make(transition("FINISHED", "Done"))),
						state("Done", Array())),
			{{"node", Variant()}}, crate);
	// An action that runs once would usually be finished by now. This one holds its state open,
	// since the contacts of a body that was asleep are known only after the physics has moved on.
	EXPECT_EQ(machine->get("current_state").stringify(), "Reading");
	run(0.1);
	EXPECT_EQ(machine->get("current_state").stringify(), "Done");
	EXPECT_EQ(value("node"), Variant(floor));
	// The crate lay on the floor before the action began, so what is read is a contact and not a
	// hit.
	EXPECT_EQ(heard(), Words());
	// Makes room for the second crate, which stands on the same spot.
	memdelete(crate);

	RigidBody3D *other = crate_3d(0);
	run(2);
	ASSERT_TRUE(other->is_sleeping());
	play(Array::make(check(touching({{"store_touching_in", "node"}}))), {{"node", Variant()}}, other);
	// Read straight after play(), without a tick in between. The first answer is already yes, and
	// no false no comes before it.
	EXPECT_EQ(heard(), Words({"yes"})) << "whoever asks once, as before a jump, gets the right answer, too";
	run(0.1);
	EXPECT_EQ(heard(), Words());
	EXPECT_EQ(value("node"), Variant(floor));
}

TEST_F(TouchesTest, TheLastCollisionIsThatOfTheGroup) {
	// The floor's top is at 20 and the hero's feet are at 19. The enemy's side is at 15 and the
	// hero's at 10. The hero can thus run into both in one move.
	solid<StaticBody2D>("Floor", Vector2(0, 30), rectangle(400, 20));
	StaticBody2D *enemy = solid<StaticBody2D>("Enemy", Vector2(25, 0), rectangle(20, 30));
	enemy->add_to_group("enemies");
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(0, 0), rectangle(20, 38));
	play(Array::make(make("SCGetLastCollisionAction",
				 {{"only_group", "enemies"}, {"store_node_in", "node"}, {"store_normal_in", "normal"}})),
			{{"node", 5}, {"normal", Variant()}}, hero);
	physics();
	// The 5 from the start is replaced by nothing: as long as there is no collision, the variable
	// says so and keeps no old value.
	EXPECT_EQ(value("node"), Variant());
	idle();
	for (int i = 0; i < 3; i++) {
		// Down and to the right at once, so floor and enemy are both among the collisions. The
		// group has to pick the enemy.
		hero->set_velocity(Vector2(300, 300));
		hero->move_and_slide();
		physics();
	}
	EXPECT_EQ(value("node"), Variant(enemy));
	// The normal belongs to the enemy, not to the floor, and points from him back to the hero.
	EXPECT_LT(Vector2(value("normal")).distance_to(Vector2(-1, 0)), 1e-3);
}

TEST_F(TouchesTest, WhoStoodBesideAnEnemyHasNotBumpedIntoHimOnceMore) {
	solid<StaticBody2D>("Floor", Vector2(0, 30), rectangle(2000, 20));
	solid<StaticBody2D>("Enemy", Vector2(60, 0), rectangle(20, 30))->add_to_group("enemies");
	const Ref<Resource> looks =
			make("SCGetLastCollisionAction", {{"only_group", "enemies"}, {"store_node_in", "node"}});
	const Ref<Resource> walks = make("SCMoveCharacterAction", {{"direction_variable", "way"}, {"speed", 200.0}});
	// The order of looking and walking decides whether a collision is from this tick or the one
	// before. In the third case the machine does not walk at all, and a script moves the body.
	const std::pair<const char *, Array> walkers[] = {{"looks as he has walked", Array::make(walks, looks)},
			{"looks before he walks", Array::make(looks, walks)}, {"a script walks", Array::make(looks)}};
	for (const auto &[how, actions] : walkers) {
		SCOPED_TRACE(how);
		CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(0, 0), rectangle(20, 38));
		// A copy, since arrays are shared. Adding the check to the original would make its size 2,
		// and the tests for size 1 below would no longer find the case with the script.
		Array walking = actions.duplicate();
		walking.push_back(check(make("SCNodeCondition", {{"node_variable", "node"}})));
		// Walk leads to Ouch as soon as node holds something. Ouch adds one to hits, waits 0.2 s
		// and returns. A collision left over from before the hit would be found on the return and
		// counted twice.
		play_states(Array::make(state("Walk", walking, Array::make(transition("yes", "Ouch"))),
							state("Ouch",
									Array::make(make("SCSetVariableAction",
														{{"variable_name", "hits"}, {"operation", 1}, {"value", 1}}),
											make("SCWaitAction", {{"seconds", 0.2}})),
									Array::make(transition("FINISHED", "Walk")))),
				{{"way", Vector2(1, 0)}, {"node", Variant()}, {"hits", 0}}, hero);
		const Callable script = doing([this, hero] {
			hero->set_velocity((Vector2)value("way") * 200 + Vector2(0, 100));
			hero->move_and_slide();
		});
		if (actions.size() == 1) {
			tree->connect("physics_frame", script);
		}
		// The enemy is 40 pixels away, which is 0.2 s at a speed of 200. 60 ticks are plenty, and
		// the loop ends with the first hit.
		for (int frame = 0; frame < 60 && value("hits") == Variant(0); frame++) {
			physics();
		}
		machine->call("set_value", "way", Vector2(-1, 0));
		run(0.8);
		// He turned around before Walk began again, so the old collision must not count as a new
		// one. The next check makes sure that he really left and isn't just stuck.
		EXPECT_EQ(value("hits"), Variant(1));
		EXPECT_LT(hero->get_position().x, -40);
		machine->call("set_value", "way", Vector2(1, 0));
		run(2);
		// He comes back and keeps pushing for the rest of the 2 s. Here each return to Walk is a
		// real collision again, so at least two more hits fit in.
		EXPECT_GE((int)value("hits"), 3) << "he presses on";
		if (actions.size() == 1) {
			// The script holds the hero, who is deleted next.
			tree->disconnect("physics_frame", script);
		}
		memdelete(hero);
	}
}

// In space, one collision holds all that was touched at once, and the floor can come first.
TEST_F(TouchesTest, AnEnemyIsFoundBehindTheFloor) {
	floor_3d();
	// Its near side is at x = 1.1 and the hero's is at 0.5. At a speed of 2 he is there after 0.3
	// s, pressed to the floor all the while by the -4.
	StaticBody3D *enemy = solid<StaticBody3D>("Enemy", Vector3(1.6f, 1, 0), box({1, 2, 4}));
	enemy->add_to_group("enemies");
	CharacterBody3D *hero = solid<CharacterBody3D>("Hero", Vector3(0, 0.51f, 0), box({1, 1, 1}));
	play(Array::make(make("SCGetLastCollisionAction",
							 {{"only_group", "enemies"}, {"store_node_in", "node"}, {"store_normal_in", "normal"}}),
				 check(touching({{"only_group", "enemies"}, {"store_touching_in", "touched"}}))),
			{{"node", Variant()}, {"normal", Variant()}, {"touched", Variant()}}, hero);
	const Callable walking = doing([hero] {
		hero->set_velocity(Vector3(2, -4, 0));
		hero->move_and_slide();
	});
	tree->connect("physics_frame", walking);
	run(1);
	// Makes sure that the case is the intended one: the collider that the first collision names by
	// itself is something other than the enemy. Looking no further than this would miss him.
	EXPECT_NE(hero->get_slide_collision(0)->get_collider(), enemy);
	EXPECT_EQ(value("node"), Variant(enemy));
	EXPECT_EQ(value("touched"), Variant(enemy));
	// The normal, too, has to come from the enemy's entry. The floor's would point up.
	EXPECT_LT(Vector3(value("normal")).distance_to(Vector3(-1, 0, 0)), 1e-3);
	tree->disconnect("physics_frame", walking);
}

TEST_F(TouchesTest, WhoIsPutElsewhereHasLeftAtOnce) {
	const auto visits = [&](Node *p_area, Node *p_hero, const Variant &p_inside, const Variant &p_outside) {
		// The count is asked for in every frame and the check beside it tells yes or no, so both
		// ways of asking see the same visit.
		play(Array::make(make("SCGetOverlappingAction", {{"run_mode", EVERY_FRAME}, {"store_count_in", "count"}}),
					 check(touching())),
				{{"count", 0}}, p_area);
		run(0.2);
		// Only the last answer matters, as a no may come first while the area has yet to notice
		// its guest.
		EXPECT_EQ(heard().back(), "yes");
		// First a jump to another place inside, then one to the outside. Each must be right from
		// the very first tick and stay so for four.
		for (const auto &[place, count] : {std::pair(p_inside, 1), std::pair(p_outside, 0)}) {
			// Set by name, so that the same lines serve a Vector2 and a Vector3.
			p_hero->set("position", place);
			for (int step = 0; step < 4; step++) {
				physics();
				EXPECT_EQ(value("count"), Variant(count)) << step;
			}
			// The jump within the area must not look like leaving and coming back, so nothing at
			// all is heard for it.
			EXPECT_EQ(heard(), count == 1 ? Words() : Words({"no"}));
		}
	};
	// The trap reaches from -200 to 200, so -150 and 150 are both inside and 900 is outside. The
	// pit does the same with -10 to 10.
	visits(solid<Area2D>("Trap", Vector2(), rectangle(400, 400)),
			solid<CharacterBody2D>("Hero", Vector2(-150, 0), circle(10)), Vector2(150, 0), Vector2(900, 0));
	visits(solid<Area3D>("Pit", Vector3(), box({20, 4, 4})),
			solid<CharacterBody3D>("Heroine", Vector3(-8, 0, 0), box({1, 1, 1})), Vector3(8, 0, 0), Vector3(50, 0, 0));
}

TEST_F(TouchesTest, AnAreaListsWhatIsInside) {
	Area2D *area = solid<Area2D>("Area", Vector2(), rectangle(200, 200));
	StaticBody2D *far = solid<StaticBody2D>("Far", Vector2(80, 0), circle(5));
	StaticBody2D *near = solid<StaticBody2D>("Near", Vector2(0, 30), circle(5));
	Area2D *coin = solid<Area2D>("Coin", Vector2(10, 0), circle(5));
	far->add_to_group("loot");
	coin->add_to_group("loot");
	physics();
	// One tick after the bodies were placed, the area itself still knows of none. The action has
	// to find them without this list, as the checks below read its result with no further tick.
	EXPECT_FALSE(area->has_overlapping_bodies()) << "its own list is late";
	struct Case {
		Settings settings;
		Array found;
		Variant nearest;
	};
	// The distances are 80 for far, 30 for near and 10 for the coin. The coin is an area and
	// counts only with include_areas, which is when it takes over as the nearest. The group then
	// removes near from the list.
	for (const Case &each : {
				 Case{{}, Array::make(far, near), near},
				 Case{{{"include_areas", true}}, Array::make(far, near, coin), coin},
				 Case{{{"include_areas", true}, {"only_group", "loot"}}, Array::make(far, coin), coin},
				 Case{{{"only_group", "nobody"}}, Array(), Variant()},
		 }) {
		Settings settings = {{"store_in", "all"}, {"store_count_in", "count"}, {"store_nearest_in", "nearest"}};
		settings.insert(settings.end(), each.settings.begin(), each.settings.end());
		play(Array::make(make("SCGetOverlappingAction", settings)),
				{{"all", Array()}, {"count", 9.0}, {"nearest", near}}, area);
		const Array all = value("all");
		EXPECT_EQ(all.size(), each.found.size());
		for (int64_t i = 0; i < each.found.size(); i++) {
			EXPECT_TRUE(all.has(each.found[i]));
		}
		expect_same(value("count"), (double)each.found.size(), "count");
		EXPECT_EQ(value("nearest"), each.nearest);
	}
}

// Its machine waits for the number of foes, and then shoots at the nearest.
TEST_F(TouchesTest, ATowerThatSeesAFoeKnowsWhichOne) {
	constexpr int GREATER = 2;
	Node *tower = solid<Area2D>("Tower", Vector2(), circle(50));
	// The first action writes the number and the nearest in one go, and the check after it reads
	// the number. If aim came later than count, the tower would reach Shoots with nothing to aim
	// at.
	const Ref<Resource> looks = make("SCGetOverlappingAction",
								{{"store_count_in", "count"}, {"store_nearest_in", "aim"}, {"run_mode", EVERY_FRAME}}),
						sees = make("SCCheckAction",
								{{"condition",
										 make("SCVariableCondition",
												 {{"variable_name", "count"}, {"test", GREATER}, {"value", 0}})},
										{"true_event", "seen"}, {"run_mode", EVERY_FRAME}}),
						shoots = make("SCSetVariableAction", {{"variable_name", "shot"}, {"value_variable", "aim"}});
	play_states(Array::make(state("Looks", Array::make(looks, sees), Array::make(transition("seen", "Shoots"))),
						state("Shoots", Array::make(shoots))),
			{{"count", 0}, {"aim", Variant()}, {"shot", Variant()}}, tower);
	run(0.1);
	// 30 pixels from the middle of a circle of 50, and placed when the machine has been looking
	// for 0.1 s already.
	const Node *foe = solid<CharacterBody2D>("Foe", Vector2(30, 0), circle(5));
	run(0.1);
	// Shoots copies aim once on entering, so this is what was known at the moment of the change.
	EXPECT_EQ(value("shot"), Variant(foe));
}

TEST_F(TouchesTest, ATriggerHearsWhoComesUntilItsStateEnds) {
	// The trigger reaches 1 in each direction, so the player at 9 is well outside.
	Area3D *trigger = solid<Area3D>("Trigger", Vector3(), box(Vector3(2, 2, 2)));
	CharacterBody3D *player = solid<CharacterBody3D>("Player", Vector3(9, 0, 0), box(Vector3(1, 1, 1)));
	// The trigger was never told of that layer.
	player->set_collision_layer(2);
	player->add_to_group("player");
	// Lies inside from the start and on the first layer, which the trigger sees by default. It
	// isn't in the group, so its touch must not be told.
	solid<StaticBody3D>("Rock", Vector3(0.5f, 0, 0), box(Vector3(1, 1, 1)));
	const Ref<Resource> watch = make(
			"SCEventOnCollisionAction", {{"only_group", "player"}, {"event_name", "came"}, {"store_node_in", "who"}});
	play_states(Array::make(state("Watching", Array::make(watch), Array::make(transition("stop", "Off"))),
						state("Off", Array(), Array::make(transition("start", "Watching")))),
			{{"who", Variant()}}, trigger);
	const std::string came = "came: " + std::string(Variant(player).stringify().utf8().get_data());
	// In and out again with 0.1 s for each, then what was sent meanwhile. The player ends outside,
	// so that the next visit is a new arrival.
	const auto visit = [&] {
		player->set_position(Vector3());
		run(0.1);
		player->set_position(Vector3(9, 0, 0));
		run(0.1);
		return heard();
	};
	run(0.1);
	EXPECT_EQ(visit(), Words({came}));
	EXPECT_EQ(value("who"), Variant(player));

	// Another machine has left its own values in the shared action.
	watch->set("when", 1);
	machine->call("send_event", "stop");
	EXPECT_EQ(visit(), Words({"stop"}));
	watch->set("when", 0);
	machine->call("send_event", "start");
	// The same action listens again after the restart and tells of one visit once.
	EXPECT_EQ(visit(), Words({"start", came}));
}

TEST_F(TouchesTest, WhoIsInsideIsKnownAsAStateBegins) {
	Area2D *spring = solid<Area2D>("Spring", Vector2(), rectangle(40, 40));
	CharacterBody2D *player = solid<CharacterBody2D>("Player", Vector2(), circle(5));
	player->add_to_group("player");
	const Ref<Resource> looks = check(touching({{"test", 0}, {"only_group", "player"}, {"store_touching_in", "who"}}));
	play_states(Array::make(state("Waiting", Array(), Array::make(transition("go", "Springing"))),
						state("Springing", Array::make(looks), Array::make(transition("yes", "Waiting")))),
			{{"who", Variant()}}, spring);
	// Gives the player time to be noticed while the machine has nothing to do yet.
	run(0.1);
	machine->call("send_event", "go");
	// Read directly after the event, with no tick in between. Other actions of the state can rely
	// on who from their first moment.
	EXPECT_EQ(value("who"), Variant(player)) << "others in that state throw him up";
	// The answer is known at once, but the yes that leads back to Waiting isn't acted on before
	// the next tick.
	EXPECT_EQ(machine->get("current_state").stringify(), "Springing") << "there is time to walk away";
}

TEST_F(TouchesTest, WhoReachesFourCoinsAtOnceIsPaidForFourAndLeavesNone) {
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(500, 0), circle(20));
	// On no layer at all, so the purse he carries can't take him for a coin.
	hero->set_collision_layer(0);
	const Ref<Resource> take = make("SCQueueFreeAction");
	// Maps a setting to the variable it is read from: the node to remove is the one that coin
	// holds at that moment.
	Dictionary it_took;
	it_took["node_path"] = "coin";
	take->set("from_variables", it_took);
	const Ref<Resource> count =
			make("SCSetVariableAction", {{"variable_name", "gold"}, {"operation", 1}, {"value", 1}});
	for (const bool by_signal : {false, true}) {
		Area2D *purse = solid<Area2D>("Purse", Vector2(), circle(20));
		// Without keeping its place in the world, the purse lands on the hero at (500, 0) and
		// travels with him.
		purse->reparent(hero, false);
		for (int i = 0; i < 4; i++) {
			// One pixel apart, so all four are inside the purse in the same tick, whereas the
			// machine takes them one by one.
			solid<StaticBody2D>("Coin", Vector2((float)i, 0), circle(3))->add_to_group("coins");
		}
		const Ref<Resource> watch = by_signal
				? make("SCEventOnSignalAction",
						  {{"signal_name", "body_entered"}, {"event_name", "got"}, {"store_argument_in", "coin"}})
				: make("SCEventOnCollisionAction",
						  {{"only_group", "coins"}, {"event_name", "got"}, {"store_node_in", "coin"}});
		// One round through both states pays for one coin. The other three arrive while the
		// machine is in Taking, where nobody listens, and have to be told after the return to
		// Looking.
		play_states(Array::make(state("Looking", Array::make(watch), Array::make(transition("got", "Taking"))),
							state("Taking", Array::make(take, count), Array::make(transition("FINISHED", "Looking")))),
				{{"coin", Variant()}, {"gold", 0}}, purse);
		hero->set_position(Vector2());
		run(0.2);
		EXPECT_EQ(value("gold"), Variant(4)) << by_signal;
		// Counts the coins themselves, as a gold of 4 could also come from one coin that was paid
		// for several times.
		EXPECT_EQ(tree->get_node_count_in_group("coins"), 0) << by_signal;
		// Takes the hero away again, so that the coins of the second round are placed while no one
		// is there.
		hero->set_position(Vector2(500, 0));
		memdelete(purse);
	}
}

/// What was removed is there until the frame ends, and would be found again and again.
TEST_F(TouchesTest, WhoRemovesWhatItFindsFindsTheNext) {
	const std::pair<const char *, Ref<Resource>> looks[] = {
			{"ray",
					make("SCRaycastAction",
							{{"direction", Vector2(1, 0)}, {"distance", 200.0}, {"store_node_in", "one"},
									{"hit_event", "yes"}})},
			{"trigger", check(touching({{"only_group", "coins"}, {"store_touching_in", "one"}}))},
	};
	for (const auto &[name, look] : looks) {
		Area2D *trigger = solid<Area2D>("Trigger", Vector2(), rectangle(300, 300));
		// Both lie within the trigger, which reaches 150 to each side.
		for (const float place : {60.0f, 120.0f}) {
			solid<StaticBody2D>("Coin", Vector2(place, 0), rectangle(20, 20))->add_to_group("coins");
		}
		run(0.1);
		const Ref<Resource> remove = make("SCQueueFreeAction");
		Dictionary read;
		read["node_path"] = "one";
		remove->set("from_variables", read);
		// Watch and Remove take turns without a pause. Both coins have to go within 0.1 s,
		// although a removed one is still in the tree when the machine looks again.
		play_states(Array::make(state("Watch", Array::make(look), Array::make(transition("yes", "Remove"))),
							state("Remove", Array::make(remove), Array::make(transition("FINISHED", "Watch")))),
				{{"one", Variant()}}, trigger);
		run(0.1);
		EXPECT_EQ(trigger->get_tree()->get_nodes_in_group("coins").size(), 0) << name;
		// With nothing left to find, the machine stays in Watch. Finding a removed coin again
		// would take it back to Remove.
		EXPECT_EQ(machine->get("current_state").stringify(), "Watch") << name;
		memdelete(trigger);
	}
}

TEST_F(TouchesTest, ATowerNoticesAWaveThatComesLater) {
	Area3D *tower = solid<Area3D>("Tower", Vector3(), box(Vector3(4, 4, 4)));
	const Ref<Resource> listing =
			make("SCGetOverlappingAction", {{"store_in", "all"}, {"only_group", "wave"}, {"run_mode", EVERY_FRAME}});
	// Three ways to notice the wave run on one area: the condition, the list and the event. None
	// may depend on another having widened what the area sees.
	play(Array::make(check(touching({{"only_group", "wave"}})), listing,
				 make("SCEventOnCollisionAction", {{"only_group", "wave"}, {"event_name", "came"}})),
			{{"all", Array()}}, tower);
	run(0.2);
	CharacterBody3D *orc = solid<CharacterBody3D>("Orc", Vector3(), box(Vector3(1, 1, 1)));
	// The value 4 is the third layer, which an area doesn't see by default.
	orc->set_collision_layer(4);
	orc->add_to_group("wave");
	run(0.1);
	const Words all = heard();
	// The order of the events doesn't matter here, and the check told a no before the orc came, so
	// the list is searched rather than compared.
	EXPECT_TRUE(std::find(all.begin(), all.end(), "yes") != all.end());
	EXPECT_TRUE(std::any_of(all.begin(), all.end(), [](const std::string &each) { return each.starts_with("came"); }));
	EXPECT_EQ(Array(value("all")).size(), 1);

	// Where some are there already, it learns their layers and no others. A body would bump into what it sees.
	Area3D *second = solid<Area3D>("Second", Vector3(), box(Vector3(4, 4, 4)));
	play(Array::make(make("SCEventOnCollisionAction", {{"only_group", "wave"}})), {}, second);
	// The first layer that it had, plus the orc's: 1 + 4 = 0b101. This is read right after play(),
	// without a tick.
	EXPECT_EQ(second->get_collision_mask(), 0b101u);
	RigidBody3D *crate = crate_3d(0);
	play(Array::make(make("SCEventOnCollisionAction", {{"only_group", "nobody"}})), {}, crate);
	EXPECT_EQ(crate->get_collision_mask(), 1u);
}

TEST_F(TouchesTest, ACheckOnAnEmptyTriggerRestsUntilSomethingComes) {
	Area2D *trigger = solid<Area2D>("Trigger", Vector2(), rectangle(50, 50));
	CharacterBody2D *player = solid<CharacterBody2D>("Player", Vector2(), rectangle(10, 10));
	// Layer 2 is outside of what the trigger sees by default, so the yes below shows that it
	// learned the layer from the group.
	player->set_collision_layer(2);
	player->add_to_group("player");
	play(Array::make(check(touching({{"only_group", "player"}}))), {}, trigger);
	physics();
	physics();
	EXPECT_EQ(heard(), Words({"yes"}));
	// With somebody inside, the check keeps asking, as it has to notice when he goes.
	EXPECT_FALSE((bool)machine->call("is_resting", 0));

	player->set_position(Vector2(500, 0));
	run(0.1);
	EXPECT_EQ(heard(), Words({"no"}));
	// Now that the trigger is empty, the check may sleep, and the return of the player has to wake
	// it. Were it to sleep on, the yes that follows would be missing.
	EXPECT_TRUE((bool)machine->call("is_resting", 0));
	player->set_position(Vector2());
	run(0.1);
	EXPECT_EQ(heard(), Words({"yes"}));

	// Switched off with the player still inside. The check has to notice this as well and tell
	// that nothing is touched.
	trigger->set_monitoring(false);
	run(0.1);
	EXPECT_EQ(heard(), Words({"no"}));

	// As they come, triggers see the first layer alone, which is all that they have to see for anybody.
	play(Array::make(check(touching())), {}, solid<Area2D>("Plain", Vector2(900, 0), rectangle(50, 50)));
	run(0.1);
	EXPECT_TRUE((bool)machine->call("is_resting", 0));
}

TEST_F(TouchesTest, EveryTriggerLearnsToSeeAPlayerWhoChangesLayers) {
	CharacterBody2D *player = solid<CharacterBody2D>("Player", Vector2(500, 0), rectangle(10, 10));
	player->add_to_group("player");
	// Keeps each machine with its trigger, as heard() asks the latest one only and heard_by()
	// needs to be told which.
	std::vector<std::pair<Area2D *, Node *>> triggers;
	for (const char *name : {"First", "Second"}) {
		Area2D *trigger = solid<Area2D>(name, Vector2(), rectangle(50, 50));
		triggers.push_back({trigger, play(Array::make(check(touching({{"only_group", "player"}}))), {}, trigger)});
	}
	run(0.1);
	// Changed after both checks have begun, while they wait with empty triggers. What they learned
	// of the player's layer at the start is out of date from here on.
	player->set_collision_layer(4);
	player->set_position(Vector2());
	run(0.1);
	for (const auto &[trigger, asking] : triggers) {
		// The old layer is kept and the new one added, 1 + 4, and this holds for both and not just
		// for the trigger that noticed first.
		EXPECT_EQ(trigger->get_collision_mask(), 0b101u);
		EXPECT_EQ(heard_by(asking), Words({"no", "yes"}));
	}
}

TEST_F(TouchesTest, WhoeverHearsACheckMayGiveItAnotherCondition) {
	constexpr int IS_TRUE = 6;
	const Ref<Resource> asking = check(touching());
	const Ref<Resource> other = make("SCVariableCondition", {{"variable_name", "on"}, {"test", IS_TRUE}});
	const Array states = Array::make(state("Asking", Array::make(asking)));
	new_machine({{"states", states}, {"initial_state", states[0]}, {"variables", Array::make(variable("on", false))}});
	// Connected before the machine enters the tree, so that its first event is heard. While the no
	// is being sent, the condition of the very check that sends it is replaced.
	machine->connect("event_sent", answering([&](const Variant **, int) {
		asking->set("condition", other);
		return Variant();
	}));
	solid<Area2D>("Trigger", Vector2(), rectangle(50, 50))->add_child(machine);
	// The trigger stays empty to the end. A yes can therefore come only from the new condition,
	// and only if the check no longer waits for a touch.
	set_value("on", true);
	run(0.1);
	EXPECT_EQ(heard(), Words({"no", "yes"})) << "it doesn't wait for what only the first condition waits for";
}

TEST_F(TouchesTest, AShotThatBeginsInItsShooterHitsOthers) {
	Node *hero = solid<CharacterBody2D>("Hero", Vector2(), rectangle(20, 20));
	solid<StaticBody2D>("Wall", Vector2(200, 0), rectangle(20, 20));
	Area2D *shot = solid<Area2D>("Shot", Vector2(), circle(2));
	// Names the node that made the shot, which is how the shot can tell its shooter from the
	// others it starts inside of.
	shot->set_meta("tallowmere_made_by", hero);
	play(Array::make(make("SCEventOnCollisionAction", {{"event_name", "hit"}, {"store_node_in", "who"}})),
			{{"who", Variant()}}, shot);
	// Whoever throws a boomerang catches it.
	for (const auto &[place, name] : {std::pair{0, ""}, {200, "Wall"}, {0, "Hero"}}) {
		shot->set_position(Vector2((float)place, 0));
		run(0.2);
		// Before the first hit, who is empty and there is no node to name, so the name compared is
		// an empty one.
		const Node *who = Object::cast_to<Node>(value("who").get_validated_object());
		EXPECT_EQ(who ? String(who->get_name()) : String(), name);
	}
}

TEST_F(TouchesTest, WhoPushesACrateStandsOnTheFloor) {
	// The flat hero starts half a pixel above the floor and 15 pixels from the crate; the deep one
	// starts 0.05 above his and 0.4 from his crate. Both need a moment to settle and get there.
	StaticBody2D *flat_floor = solid<StaticBody2D>("FlatFloor", Vector2(0, 30), rectangle(400, 20));
	StaticBody2D *flat_crate = solid<StaticBody2D>("FlatCrate", Vector2(40, 5), rectangle(30, 30));
	CharacterBody2D *flat = solid<CharacterBody2D>("Flat", Vector2(0, 0), rectangle(20, 39));
	StaticBody3D *floor = floor_3d();
	StaticBody3D *crate = solid<StaticBody3D>("DeepCrate", Vector3(1.2f, 0.5f, 0), box(Vector3(1, 1, 1)));
	CharacterBody3D *deep = solid<CharacterBody3D>("Deep", Vector3(0, 0.95f, 0), box(Vector3(0.6f, 1.8f, 0.6f)));
	const auto asks = [this](int p_test, const char *p_variable) {
		return make("SCCheckAction",
				{{"run_mode", EVERY_FRAME},
						{"condition", touching({{"test", p_test}, {"store_touching_in", p_variable}})}});
	};
	const auto push = [&](Node *p_hero, const Variant &p_way, double p_speed, Node *p_floor, Node *p_crate) {
		play(Array::make(make("SCMoveCharacterAction", {{"direction", p_way}, {"speed", p_speed}}), asks(1, "floor"),
					 asks(2, "wall")),
				{{"floor", Variant()}, {"wall", Variant()}}, p_hero);
		for (int tick = 0; tick < 90; tick++) {
			physics();
			// The first 30 ticks are left for landing and reaching the crate. From then on floor
			// and wall must both hold in every tick, as an answer that flickers would show up as a
			// single failing tick.
			if (tick >= 30) {
				ASSERT_EQ(value("floor"), Variant(p_floor)) << tick;
				ASSERT_EQ(value("wall"), Variant(p_crate)) << tick;
			}
		}
	};
	push(flat, Vector2(1, 0), 100, flat_floor, flat_crate);
	push(deep, Vector3(1, 0, 0), 3, floor, crate);
}

TEST_F(TouchesTest, ACharacterKnowsItsFloorAndItsLedge) {
	StaticBody2D *floor = solid<StaticBody2D>("Floor", Vector2(0, 30), rectangle(200, 20));
	// The floor ends at -100 and the hero covers -105 to -85, so he stands with his left side over
	// the edge and has ground to his right.
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(-95, 0), rectangle(20, 39));
	idle();
	hero->set_velocity(Vector2(0, 100));
	hero->move_and_slide();
	// Everything below asks about a hero who stands, so a miss here would make those answers
	// meaningless.
	ASSERT_TRUE(hero->is_on_floor());
	// Starts a new machine for each question and lets one tick pass. It holds if yes is the whole
	// of what was heard; node starts at 5, so that a stored nothing can be told from one not
	// stored.
	const auto ask = [&](int p_test, const char *p_group = "") {
		play(Array::make(check(touching({{"test", p_test}, {"only_group", p_group}, {"store_touching_in", "node"}}))),
				{{"node", 5}}, hero);
		physics();
		return heard() == Words({"yes"});
	};
	EXPECT_TRUE(ask(1));
	EXPECT_EQ(value("node"), Variant(floor));
	// He is on the floor whichever group is asked for. The group only decides whether the floor is
	// stored, and it isn't in grass, so node becomes nothing.
	EXPECT_TRUE(ask(1, "grass"));
	EXPECT_EQ(value("node"), Variant());
	EXPECT_FALSE(ask(2));
	EXPECT_TRUE(ask(0));

	hero->set_velocity(Vector2());
	// Standing still, he is taken to face right, where the floor goes on. With the mark for facing
	// left, the edge lies ahead of him.
	EXPECT_FALSE(ask(4));
	hero->set_meta("tallowmere_faces_left", true);
	EXPECT_TRUE(ask(4));
	hero->set_velocity(Vector2(50, 0));
	// He still has the mark for the left, but now moves to the right, and the movement outweighs
	// the mark.
	EXPECT_FALSE(ask(4));
}

TEST_F(TouchesTest, WhoLandsWhereNobodyFallsKnowsItAndGoesAlong) {
	tree->set_current_scene(add("Scene"));
	AnimatableBody2D *ship = solid<AnimatableBody2D>("Ship", Vector2(0, 30), rectangle(200, 20));
	CharacterBody2D *helicopter = solid<CharacterBody2D>("Helicopter", Vector2(), rectangle(40, 20));
	// With falls off nothing pulls him down, so he touches the ship only because way points there.
	// The gap is 10 pixels, which takes 0.1 s.
	play(Array::make(
				 make("SCMoveCharacterAction", {{"direction_variable", "way"}, {"speed", 100.0}, {"falls", false}})),
			{{"way", Vector2(0, 1)}}, helicopter);
	run(0.5);
	// Kept by name, since the questions below set machine anew while this one has to fly on.
	Node *flies = machine;
	// What lies below must count as a floor and not as a wall, even for somebody who doesn't fall.
	for (const auto &[test, answer] : {std::pair(2, "no"), std::pair(1, "yes")}) {
		play(Array::make(check(touching({{"test", test}}))), {}, helicopter);
		run(0.1);
		EXPECT_EQ(heard(), Words({answer})) << test;
	}
	// He no longer pushes against the ship. From here on he moves along only if he is taken for
	// standing on it.
	flies->call("set_value", "way", Vector2());
	for (int frame = 1; frame <= 60; frame++) {
		// One pixel per frame, 60 in all, which is where the helicopter has to be at the end, give
		// or take 3.
		ship->set_position(Vector2((float)frame, 30));
		run(FRAME);
	}
	EXPECT_NEAR(helicopter->get_position().x, 60, 3);
	// This is the machine that asked about the floor and said yes. Its silence means that the
	// answer didn't turn during the whole ride.
	EXPECT_EQ(heard(), Words());
}
