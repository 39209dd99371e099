// What creatures notice: their Perception, Look For Target, Alert Allies, Make Noise and Take Cover.
#include "creature_stage.h"

#include "world/facing.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>

using namespace stage;

namespace {

// Shared stage for tests of what creatures notice. A test puts down a guard and somebody to
// notice, lets time pass with live or run, then compares signals, machine events and Perception
// properties. The field senses holds the Perception of the guard made last, and sees() and the
// tests read it from there, so a second call to guard() turns them to the new one. Reading told()
// or heard() also empties it, so each check covers what came since the one before.
class AwarenessTest : public CreatureStage {
protected:
	// The 2D and 3D worlds that the looped tests share, so a rule has to hold in both. Distances
	// are given in metres and go through place() or metre. The test of drawn facing uses worlds[3]
	// instead.
	static constexpr World worlds_seen[] = {worlds[1], worlds[2]};

	/// A guard who looks to the right, with open eyes.
	Node *guard(const World &p_world, const Settings &p_senses = {}) {
		Node *made = creature(p_world.body, p_world.place(0), "Guard");
		if (Node3D *deep = Object::cast_to<Node3D>(made)) {
			// A Node3D looks along -Z, and a turn of -90 degrees about Y brings that to +X. A 2D
			// body looks along +X already, so "in front" is a positive first number in either
			// world.
			deep->set_rotation_degrees(Vector3(0, -90, 0));
		}
		Settings settings = {{"watch_group", "player"}, {"remember_for", 1.0}};
		// The caller's settings go after the defaults, so applied in order they have the last
		// word. One test relies on that to replace the watch_group "player" with an empty one.
		settings.insert(settings.end(), p_senses.begin(), p_senses.end());
		senses = add_senses(made, settings);
		for (const char *signal : {"spotted", "seen_again", "lost"}) {
			// These connections stay for the guard's whole life. Tests that count connections must
			// therefore allow for one of the test's own on each of the three signals.
			senses->connect(signal, doing([this, signal] { log.push_back(signal); }));
		}
		return made;
	}
	Node *player(const Variant &p_place, const char *p_class = nullptr) {
		// The kind of vector decides the kind of node: a Vector2 place makes a Node2D, and another
		// place makes a Node3D.
		const bool is_flat = p_place.get_type() == Variant::VECTOR2;
		Node *made = creature(p_class ? p_class : is_flat ? "Node2D" : "Node3D", p_place, "Player");
		made->add_to_group("player");
		return made;
	}
	Node *wall(const World &p_world, double p_right) {
		const Variant place = p_world.place(p_right);
		// A metre greater than 1 marks a world measured in pixels, which is the 2D one. Both walls
		// have the same proportions: 16 by 320 is 32 times 0.5 by 10. The casts give both branches
		// one type, which the conditional needs.
		return p_world.metre > 1 ? (Node *)solid<StaticBody2D>("Wall", (Vector2)place, rectangle(16, 320))
								 : (Node *)solid<StaticBody3D>("Wall", (Vector3)place, box(Vector3(0.5, 10, 10)));
	}
	bool sees(const Node *p_who) {
		// Looks at once instead of waiting for time to pass. The target alone would not prove
		// sight, because it is kept for a while after it is out of view, so can_see_target must
		// hold as well.
		senses->call("look_now");
		return senses->get("target") == Variant(p_who) && (bool)senses->get("can_see_target");
	}

	Node *senses = nullptr;
};

constexpr CreatureStage::World AwarenessTest::worlds_seen[];

// ---- Perception ----

TEST_F(AwarenessTest, SeesWhoIsNearInFrontAndNotHidden) {
	for (const World &world : worlds_seen) {
		struct Case {
			double right, down;
			bool seen;
		};
		// Pairs on both sides of each limit. 14.9 and 15.1 enclose the range of 15. At 3 to the
		// right, 5 down is about 59 degrees off the line of sight and 5.4 is about 61, which
		// encloses a half angle of 60. Standing on the very same spot counts as seen, although
		// there is no direction to measure.
		for (const auto &[right, down, seen] : {Case{14.9, 0, true}, {15.1, 0, false}, {-3, 0, false}, {3, 5, true},
					 {3, 5.4, false}, {3, -5, true}, {0, 0, true}}) {
			Node *looking = guard(world), *seen_by = player(world.place(right, down));
			EXPECT_EQ(sees(seen_by), seen) << world.name << " " << right << " " << down;
			memdelete(looking);
			memdelete(seen_by);
		}
		Node *looking = guard(world), *hiding = player(world.place(6));
		// The hiding one stands at 6, so the wall at 3 is in between and the wall at 8 is behind
		// him. Once the near one is gone he must be seen, which shows that the far wall does not
		// count.
		Node *far = wall(world, 8), *near = wall(world, 3);
		EXPECT_FALSE(sees(hiding)) << world.name;
		memdelete(near);
		EXPECT_TRUE(sees(hiding)) << world.name;
		// All round, and the nearest first.
		senses->set("view_angle", 360.0);
		memdelete(hiding);
		// The farther one, 4 away, is made before the one who is 3 away, so picking by order of
		// creation would give the wrong answer. At 360 degrees it does not matter that one is
		// behind and the other beside the guard.
		Node *second = player(world.place(-4)), *first = player(world.place(0, 3));
		EXPECT_TRUE(sees(first)) << world.name;
		// Now the second is 1 away and nearer than the first at 3, yet a target in sight is not
		// exchanged for a nearer one.
		set_node_position(second, world.place(1));
		EXPECT_TRUE(sees(first)) << "it stays with the one that it sees";
		for (Node *node : {looking, first, second, far}) {
			memdelete(node);
		}
	}
}

TEST_F(AwarenessTest, LooksTheWayItIsDrawn) {
	struct Case {
		const char *what;
		std::function<void(Node2D *)> turn;
		double right, down;
	};
	// Each case gives a way to turn the body and a place that is then in front of it. A quarter
	// turn points +X down the screen, hence 0, 3. The two mirrorings belong together: Godot can't
	// tell a negative X scale from a half turn with a negative Y scale when it reads a transform
	// back, so one must look left and the other still right.
	const Case cases[] = {{"side-on", [](Node2D *p_body) { set_faces_left(p_body, true); }, -3, 0},
			{"turned", [](Node2D *p_body) { p_body->set_rotation_degrees(90); }, 0, 3},
			{"mirrored", [](Node2D *p_body) { p_body->set_scale(Vector2(-1, 1)); }, -3, 0},
			{"upside down", [](Node2D *p_body) { p_body->set_scale(Vector2(1, -1)); }, 3, 0}};
	for (const Case &each : cases) {
		Node *looking = guard(worlds[3]), *seen = player(worlds[3].place(each.right, each.down));
		each.turn(Object::cast_to<Node2D>(looking));
		EXPECT_TRUE(sees(seen)) << each.what;
		// The opposite place must be out of view, or a body that sees all round would pass. The
		// target is cleared first, so that the second look starts without anybody in mind.
		set_node_position(seen, worlds[3].place(-each.right, -each.down));
		senses->set("target", Variant());
		EXPECT_FALSE(sees(seen)) << each.what;
		memdelete(looking);
		memdelete(seen);
	}
}

TEST_F(AwarenessTest, SpotsRemembersAndGivesUp) {
	for (const World &world : worlds_seen) {
		// The same seconds at 20, 60 and 240 ticks must give the same signals, so memory has to be
		// counted in time and not in ticks.
		for (const int ticks : {20, 60, 240}) {
			SCOPED_TRACE(std::string(world.name) + " at " + std::to_string(ticks));
			set_ticks(ticks);
			Node *looking = guard(world), *thief = player(world.place(5));
			live(1);
			EXPECT_EQ(told(), Log({"spotted"}));
			EXPECT_EQ(senses->get("last_known_position"), world.place(5));
			// Behind the guard, with remember_for at 1 second. After 0.7 seconds out of sight he
			// is still the target, so has_lost_it says no to 0.9 seconds and yes to 0.3.
			set_node_position(thief, world.place(-5));
			live(0.7);
			EXPECT_EQ(told(), Log()) << "it remembers";
			EXPECT_FALSE(senses->call("has_lost_it", 0.9));
			EXPECT_TRUE(senses->call("has_lost_it", 0.3));
			set_node_position(thief, world.place(6));
			live(0.3);
			EXPECT_EQ(told(), Log({"seen_again"}));
			set_node_position(thief, world.place(-5));
			// Being seen again started the count afresh: 0.95 seconds is still short of 1, and the
			// next 0.5 takes it past that. Had the earlier 0.7 been carried over, "lost" would
			// come too soon.
			live(0.95);
			EXPECT_EQ(told(), Log());
			live(0.5);
			EXPECT_EQ(told(), Log({"lost"}));
			// Giving up moves the place where he was last seen, 6 to the right, from
			// last_known_position to last_lost_position, and clears the target. With the target
			// gone and a player still in the group, has_lost_it is false even for 0 seconds.
			EXPECT_FALSE(senses->call("has_lost_it", 0.0));
			EXPECT_EQ(senses->get("target"), Variant());
			EXPECT_EQ(senses->get("last_known_position"), Variant());
			EXPECT_EQ(senses->get("last_lost_position"), world.place(6));
			live(2);
			EXPECT_EQ(told(), Log());
			memdelete(looking);
			memdelete(thief);
		}
	}
}

TEST_F(AwarenessTest, GivesUpWhoIsGoneAndListensAgain) {
	for (const bool is_freed : {true, false}) {
		Node *looking = guard(worlds[1]), *thief = player(Vector2(100, 0));
		live(0.3);
		// While there is a target, a noise leaves no trace in last_heard_position. The same call
		// further down, with the target gone, is taken.
		senses->call("hear", Vector2(9, 9));
		EXPECT_EQ(senses->get("last_heard_position"), Variant()) << "it is busy";
		// Two ways to be gone: freed, or alive but out of the tree. Either one is "lost" within
		// 0.1 seconds, without the second of memory that somebody merely out of sight gets.
		is_freed ? memdelete(thief) : root->remove_child(thief);
		live(0.1);
		EXPECT_EQ(told(), Log({"spotted", "lost"}));
		EXPECT_EQ(senses->get("last_lost_position"), Variant(Vector2(100, 0)));
		EXPECT_TRUE(senses->call("has_lost_it", 0.5)) << "a chase ends with that";
		Node *next = player(Vector2(200, 0));
		EXPECT_FALSE(senses->call("has_lost_it", 0.5)) << "but not while others are there";
		memdelete(next);
		senses->call("hear", Vector2(9, 9));
		EXPECT_EQ(senses->get("last_heard_position"), Variant(Vector2(9, 9)));
		// A noise that is heard takes the place of the last lost position, so whoever searches
		// there goes to the noise.
		EXPECT_EQ(senses->get("last_lost_position"), Variant(Vector2(9, 9)));
		if (!is_freed) {
			// A node that was taken out of the tree no longer goes with its parent, so the test
			// has to free it.
			memdelete(thief);
		}
		memdelete(looking);
	}
}

TEST_F(AwarenessTest, IsToldOfSomebodyWhomItDoesNotSee) {
	guard(worlds[1]);
	Node *thief = player(Vector2(-100, 0));
	senses->call("notice", thief);
	// Telling of the same one twice gives one "spotted", and telling of nobody does nothing.
	senses->call("notice", thief);
	senses->call("notice", Variant());
	EXPECT_EQ(told(), Log({"spotted"}));
	EXPECT_TRUE(senses->call("has_a_target"));
	EXPECT_FALSE(senses->get("can_see_target"));
	// He stands behind the guard, so nothing renews the memory: after 0.5 seconds he is still
	// known, and after 1.1 in all he is lost.
	live(0.5);
	EXPECT_EQ(senses->get("last_known_position"), Variant(Vector2(-100, 0)));
	live(0.6);
	EXPECT_EQ(told(), Log({"lost"}));
}

TEST_F(AwarenessTest, WhoLeavesTheGroupHidesUnlikeWhomAnAllyTellsOf) {
	guard(worlds[1]);
	Node *thief = player(Vector2(100, 0));
	live(0.3);
	// He stays in plain view, so it is leaving the watched group that hides him. As he still
	// exists, he is remembered for the usual second before he is lost.
	thief->remove_from_group("player");
	live(1.5);
	EXPECT_EQ(told(), Log({"spotted", "lost"}));
	// Being told of him by name overrides the group: from then on he can be seen although he isn't
	// in it.
	senses->call("notice", thief);
	EXPECT_TRUE(sees(thief));
}

// ---- Look For Target ----

TEST_F(AwarenessTest, WatchesWhileItsStateRuns) {
	// With an empty watch_group the guard has nobody to watch for by itself, so whatever it finds
	// here comes from the action.
	Node *looking = guard(worlds[1], {{"watch_group", ""}}), *thief = player(Vector2(100, 0));
	const std::string spotted = "Spotted: " + std::string(Variant(thief).stringify().utf8().get_data());
	play_states(Array::make(state("Watching", Array::make(make("SCLookForTargetAction")),
									Array::make(transition("Stop", "Idle"))),
						state("Idle", Array(), Array::make(transition("Go", "Watching")))),
			{{"target", Variant()}}, looking);
	EXPECT_EQ(heard(), Words()) << "nobody takes an event while the state is being entered";
	// The variable is filled already while the state is entered, but the event waits until the
	// machine can take it. A state may thus read its target before Spotted arrives.
	EXPECT_EQ(value("target"), Variant(thief));
	run(0.3);
	EXPECT_EQ(heard(), Words({spotted}));
	set_node_position(thief, Vector2(-100, 0));
	run(1.5);
	EXPECT_EQ(heard(), Words({"Lost"}));
	EXPECT_EQ(value("target"), Variant());
	set_node_position(thief, Vector2(100, 0));
	run(0.3);
	EXPECT_EQ(heard(), Words({spotted}));

	machine->call("send_event", "Stop");
	// Both changes would have been reported while watching. After Stop the list holds nothing but
	// Stop, and the connection count shows that the action removed its own.
	set_node_position(thief, Vector2(-100, 0));
	run(1.5);
	set_node_position(thief, Vector2(100, 0));
	run(0.3);
	EXPECT_EQ(heard(), Words({"Stop"}));
	for (const char *signal : {"spotted", "seen_again", "lost"}) {
		EXPECT_EQ(senses->get_signal_connection_list(signal).size(), 1) << "only the test's own is left";
	}
	// Whom it knew is gone by the time that it watches again.
	set_value("target", thief);
	// The machine's variable still names the thief while the Perception has forgotten him. On
	// entering, the action must notice that difference, send Lost and clear the variable, as no
	// signal is going to come for him.
	senses->set("target", Variant());
	senses->set("last_known_position", Variant());
	set_node_position(thief, Vector2(-100, 0));
	machine->call("send_event", "Go");
	run(0.1);
	EXPECT_EQ(heard(), Words({"Go", "Lost"}));
	// And so it is when he left the group to hide, and was forgotten in between.
	set_node_position(thief, Vector2(100, 0));
	run(0.3);
	thief->remove_from_group("player");
	machine->call("send_event", "Stop");
	// Longer than the 1 second of memory, so the Perception gives him up while nobody is
	// listening.
	run(1.5);
	machine->call("send_event", "Go");
	run(0.1);
	EXPECT_EQ(heard(), Words({spotted, "Stop", "Go", "Lost"}));
	// And so it is when he was struck down in between.
	set_value("target", thief);
	machine->call("send_event", "Stop");
	// The variable now holds a freed object. It has to be treated as somebody lost, and be
	// emptied, without being used.
	memdelete(thief);
	machine->call("send_event", "Go");
	run(0.3);
	EXPECT_EQ(heard(), Words({"Stop", "Go", "Lost"}));
	EXPECT_EQ(value("target"), Variant());
}

TEST_F(AwarenessTest, SaysOnceThatNobodyIsThereToBeFound) {
	Node *looking = guard(worlds[1]);
	const auto watch = [&](const char *p_group) {
		const Ref<Resource> near = make("SCDistanceCondition", {{"group", p_group}});
		play(Array::make(make("SCLookForTargetAction", {{"look_for", p_group}}),
					 make("SCCheckAction", {{"condition", near}, {"run_mode", 1}})),
				{}, looking);
	};
	watch("heroes");
	// Nothing is said after 1.5 seconds, and one warning is there after 2.5, so a group may fill
	// up a little late without a complaint.
	run(1.5);
	EXPECT_EQ(warnings, Words());
	run(1);
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_NE(warnings[0].find(
					  "Look For Target on Machine: nobody is in the group heroes yet, so there is nobody to find."),
			std::string::npos);
	watch("heroes");
	watch("passers-by");
	Node *passing = add("Passing");
	passing->add_to_group("passers-by");
	run(1);
	memdelete(passing);
	watch("latecomers");
	run(1);
	Node *hero = player(Vector2(100, 0));
	hero->add_to_group("latecomers");
	hero->add_to_group("mortals");
	watch("mortals");
	run(1.5);
	// The group mortals is empty again, but it has had a member, so even 3 more seconds bring no
	// warning. The list is still the single one about heroes.
	memdelete(hero);
	watch("mortals");
	run(3);
	EXPECT_EQ(warnings.size(), 1u) << "one joined in time, and has died since";
}

TEST_F(AwarenessTest, OneCharacterLooksForSeveralThings) {
	const auto look_for = [](const char *p_group, const char *p_event) {
		return make(
				"SCLookForTargetAction", {{"look_for", p_group}, {"spotted_event", p_event}, {"store_target_in", ""}});
	};
	const Ref<Resource> food = look_for("food", "Food"), danger = look_for("player", "Danger");
	// Both orders are tried, because the two actions share one creature and its Perception, and
	// neither may depend on being first.
	for (const bool food_first : {true, false}) {
		Node *deer = guard(worlds[1]);
		const Ref<Resource> flee = suited(worlds[1], "SCFleeAction");
		play_states(Array::make(state("Grazing", food_first ? Array::make(food, danger) : Array::make(danger, food),
										Array::make(transition("Danger", "Running"))),
							state("Running", Array::make(flee), Array::make(transition("Safe", "Grazing")))),
				{}, deer);
		run(0.3);
		EXPECT_EQ(heard(), Words());
		Node *grass = creature("Node2D", Vector2(100, 0), "Grass");
		grass->add_to_group("food");
		run(0.3);
		// Grassland has no transition for Food, so the deer stays; a second event would mean that
		// the search for the player had reported the grass.
		EXPECT_EQ(heard().size(), 1u) << "only the one that looks for it";
		Node *hunter = player(Vector2(100, 50));
		run(0.3);
		EXPECT_EQ(machine->get("current_state").stringify(), "Running") << "from the hunter, whom a copy saw";
		run(4);
		// Fleeing ends with Safe beyond 14 metres, which is 14 * 32 = 448 pixels, and that leads
		// back to grazing.
		EXPECT_GT(node_distance(deer, hunter), 14 * 32);
		EXPECT_EQ(machine->get("current_state").stringify(), "Grazing");
		for (Node *node : {deer, grass, hunter}) {
			memdelete(node);
		}
	}
}

TEST_F(AwarenessTest, WhoHasEatenIsNotAfraidOfTheGrass) {
	Node *deer = guard(worlds[1]), *grass = creature("Node2D", Vector2(100, 0), "Grass");
	grass->add_to_group("food");
	// Both states use the same target variable, so Alert begins with the grass in it. The second
	// action looks for the player, and must neither report the grass as Spotted, which leads to
	// Running, nor as Lost, which leads to Sad.
	play_states(Array::make(state("Hungry", Array::make(make("SCLookForTargetAction", {{"look_for", "food"}})),
									Array::make(transition("Spotted", "Alert"))),
						state("Alert", Array::make(make("SCLookForTargetAction")),
								Array::make(transition("Spotted", "Running"), transition("Lost", "Sad"))),
						state("Running", Array()), state("Sad", Array())),
			{{"target", Variant()}}, deer);
	run(1);
	EXPECT_EQ(machine->get("current_state").stringify(), "Alert");
}

TEST_F(AwarenessTest, ASignalBeforeTheFirstUpdateReportsItself) {
	Node *looking = guard(worlds[1]), *thief = player(Vector2(100, 0));
	play(Array::make(make("SCLookForTargetAction")), {}, looking);
	// Sent by hand before the machine has had an update. It must give one event and finish the
	// action, not a second event when the update comes.
	senses->emit_signal("spotted", thief);
	run(0.1);
	EXPECT_EQ(heard().size(), 1u);
	EXPECT_EQ(machine->call("is_finished", 0), Variant(true));
}

TEST_F(AwarenessTest, ASightCanEndTheWatchAsItBegins) {
	Node *looking = guard(worlds[1]);
	player(Vector2(100, 0));
	// Connected before the action runs, so this leaves the state while the action is still
	// starting. The two connections counted below are this one and the guard's log, so the
	// interrupted action must leave none of its own.
	senses->connect("spotted", doing([this] { machine->call("go_to", "Idle"); }));
	play_states(Array::make(state("Idle", Array(), Array::make(transition("Go", "Watching"))),
						state("Watching", Array::make(make("SCLookForTargetAction")))),
			{{"target", Variant()}}, looking);
	machine->call("send_event", "Go");
	EXPECT_EQ(machine->get("current_state").stringify(), "Idle");
	EXPECT_EQ(senses->get_signal_connection_list("spotted").size(), 2) << "the test's own";
}

// ---- Alert Allies ----

TEST_F(AwarenessTest, TellsFriendsInReach) {
	Node *caller = creature("Node2D", Vector2(), "Caller"), *thief = player(Vector2(100, 0));
	caller->add_to_group("guards");
	const auto friend_at = [&](double p_right, bool p_has_machine, bool p_has_senses) {
		Node *made = creature("Node2D", Vector2((float)p_right, 0), "Friend");
		made->add_to_group("guards");
		if (p_has_senses) {
			add_senses(made);
		}
		const Ref<Resource> idle = state("Idle", Array(), Array::make(transition("Alerted", "Idle")));
		return p_has_machine ? play_states(Array::make(idle), {}, made) : made;
	};
	// One friend for each mix of Machine and Perception, and two at the limit: with a reach of 50
	// the one at 50 is told and the one at 51 is not. The count of 4 is clever, dull, quiet and
	// edge. Neither the deaf one nor the caller, who is in the group himself, is counted.
	Node *clever = friend_at(10, true, true), *dull = friend_at(20, true, false), *quiet = friend_at(30, false, true),
		 *deaf = friend_at(40, false, false), *edge = friend_at(50, true, false), *far = friend_at(51, true, false);
	const auto alert = [&](const Settings &p_settings) {
		// The count starts at -1, so that a stored 0 differs from nothing having been stored.
		play(Array::make(make("SCAlertAlliesAction", p_settings)), {{"who", thief}, {"told", -1}}, caller);
		const Variant told = value("told");
		EXPECT_TRUE(machine->call("is_finished", 0));
		return (int)told;
	};
	const std::string about = "Alerted: " + std::string(Variant(thief).stringify().utf8().get_data());
	EXPECT_EQ(alert({{"within", 50}, {"target_variable", "who"}, {"store_count_in", "told"}}), 4);
	EXPECT_EQ(heard_by(clever), Words({about}));
	EXPECT_EQ(clever->call("last_event_sender"), Variant(caller));
	EXPECT_EQ(heard_by(dull), Words({about}));
	EXPECT_EQ(heard_by(edge), Words({about}));
	EXPECT_EQ(heard_by(far), Words());
	EXPECT_EQ(quiet->get_node_or_null("Perception")->get("target"), Variant(thief));
	// Without a target it is only an event.
	EXPECT_EQ(alert({{"within", 0}, {"store_count_in", "told"}}), 4);
	EXPECT_EQ(heard_by(far), Words({"Alerted"}));
	EXPECT_EQ(warnings.size(), 0u);

	const Settings to_deaf = {
			{"ally_group", "deaf"}, {"within", 0}, {"nobody_event", "Nobody"}, {"store_count_in", "told"}};
	deaf->add_to_group("deaf");
	EXPECT_EQ(alert(to_deaf), 0);
	EXPECT_EQ(heard(), Words({"Nobody"}));
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_NE(warnings[0].find("in reach, but with no Machine to take Alerted (and no Perception"), std::string::npos);
	EXPECT_EQ(alert({{"ally_group", ""}, {"store_count_in", "told"}}), 0);
}

TEST_F(AwarenessTest, WhoIsAlertedAboutNobodySearchesWhereTheCallerWould) {
	const struct {
		const char *what;
		bool caller_has_heard, gives_target, checks;
		const char *ends_in;
		Variant searches_at;
	} cases[] = {
			{"a bell", false, true, false, "Searching", Vector2(-50, 0)},
			{"who has heard a bottle", true, true, false, "Searching", Vector2(300, 0)},
			{"to who checks by himself", true, true, true, "Searching", Vector2(300, 0)},
			{"a mere event", true, false, false, "Hunting", Variant()},
	};
	const Ref<Resource> chase = make("SCChaseAction"), look = make("SCLookForTargetAction"),
						check = make("SCCheckAction",
								{{"condition", make("SCTargetLostCondition")}, {"true_event", "Lost"},
										{"run_mode", EVERY_FRAME}});
	for (const auto &[what, caller_has_heard, gives_target, checks, ends_in, searches_at] : cases) {
		Node *looking = guard(worlds[1]), *caller = creature("Node2D", Vector2(-50, 0), "Caller");
		looking->add_to_group("guards");
		Node *hunter = play_states(
				Array::make(state("Watching", Array::make(look), Array::make(transition("Alerted", "Hunting"))),
						state("Hunting", Array::make(chase, checks ? check : look),
								Array::make(transition("Lost", "Searching"))),
						state("Searching", Array())),
				{{"target", Variant()}}, looking);
		if (caller_has_heard) {
			add_senses(caller)->call("hear", Vector2(300, 0));
		}
		play(Array::make(make("SCAlertAlliesAction", {{"within", 0}, {"give_them_the_target", gives_target}})), {},
				caller);
		run(0.1);
		EXPECT_EQ(hunter->get("current_state").stringify(), ends_in) << what;
		EXPECT_EQ(senses->get("last_lost_position"), searches_at) << what;
		memdelete(looking);
		memdelete(caller);
	}
}

TEST_F(AwarenessTest, AWholeGarrisonPassesTheAlarmOn) {
	constexpr int GUARDS = 300;
	Node *thief = player(Vector2(-100, 0));
	const Ref<Resource> garrison =
			design(Array::make(state("Watching", Array::make(make("SCLookForTargetAction", {{"store_target_in", ""}})),
									   Array::make(transition("Spotted", "Alarm"))),
					state("Alarm", Array::make(make("SCAlertAlliesAction", {{"within", 40}})))));
	std::vector<Node *> eyes;
	for (int i = 0; i < GUARDS; i++) {
		// At 30 apart and with a reach of 40, a guard reaches his neighbours but not the next ones
		// at 60. The news has to make 299 hops to get to the last guard.
		Node *each = creature("Node2D", Vector2((float)i * 30, 0), "Guard");
		each->add_to_group("guards");
		eyes.push_back(add_senses(each));
		play_template(garrison, each);
	}
	// Lets the machines settle in Watching first, since an event isn't taken while a state is
	// being entered. The whole chain then has a single frame to run through.
	run(FRAME);
	eyes[0]->call("notice", thief);
	run(FRAME);
	for (int i = 0; i < GUARDS; i++) {
		EXPECT_EQ(eyes[i]->get("target"), Variant(thief)) << i;
	}
}

// ---- Make Noise ----

TEST_F(AwarenessTest, NoisesAreHeardInReachOfBoth) {
	for (const World &world : worlds_seen) {
		SCOPED_TRACE(world.name);
		Node *maker = creature(world.body, world.place(0), "Maker");
		add_senses(maker);
		struct Listener {
			double away, hears;
			bool heard;
		};
		const Listener listeners[] = {
				{10, 10, true}, {15, 20, true}, {15.1, 20, false}, {5, 4.9, false}, {3, 0, false}};
		std::vector<Node *> machines;
		for (const Listener &each : listeners) {
			Node *listening = creature(world.body, world.place(each.away), "Listener");
			add_senses(listening, {{"hearing_range", each.hears * world.metre}});
			machines.push_back(play(Array(), {}, listening));
		}
		// A Perception in the other kind of space, with no distance to the maker that could be
		// measured. It must be neither counted nor warned about, and nor is the maker counted for
		// his own noise.
		Node *elsewhere = creature(world.metre > 1 ? "Node3D" : "Node2D", Variant(), "Elsewhere");
		add_senses(elsewhere);
		play(Array::make(make("SCMakeNoiseAction", {{"max_distance", 15 * world.metre}, {"store_count_in", "count"}})),
				{{"count", -1}}, maker);
		EXPECT_EQ(value("count"), Variant(2));
		for (size_t i = 0; i < machines.size(); i++) {
			const Words events = heard_by(machines[i]);
			EXPECT_EQ(events.size(), listeners[i].heard ? 1u : 0u) << i;
			const Node *ears = machines[i]->get_parent()->get_node_or_null("Perception");
			EXPECT_EQ(ears->get("last_lost_position"), listeners[i].heard ? world.place(0) : Variant()) << i;
			memdelete(machines[i]->get_parent());
		}
		memdelete(maker);
		memdelete(elsewhere);
	}
	EXPECT_EQ(warnings.size(), 0u);
}

TEST_F(AwarenessTest, AStoneLuresWhoSearchesAndShotsAtTheSameOneDoNot) {
	guard(worlds[1]);
	Node *searching = senses, *thief = player(Vector2(-100, 0)),
		 *ally = solid<CharacterBody2D>("Ally", Vector2(0, 200), rectangle(20, 20)), *gun = add<Node2D>("Gun", ally),
		 *stone = creature("Node2D", Vector2(200, 0), "Stone"), *ally_senses = add_senses(ally),
		 *shot = creature("Node2D", Vector2(200, 0), "Shot"), *blast = creature("Node2D", Vector2(200, 0), "Blast"),
		 *boards = solid<Area2D>("Boards", Vector2(0, 250), rectangle(20, 200));
	// Ways in which a noise can belong to the ally: a gun that is his child, a shot whose maker is
	// that gun, a blast whose maker's maker he is, and boards, an area that he stands in.
	shot->set_meta("tallowmere_made_by", gun);
	blast->set_meta("tallowmere_maker_made_by", ally);
	// Gives the physics time to find that the ally overlaps the boards.
	run(0.1);
	const struct {
		Node *maker;
		bool ally_hunts_him, lures;
	} cases[] = {{stone, true, true}, {ally, true, false}, {gun, true, false}, {shot, true, false},
			{blast, true, false}, {boards, true, false}, {ally, false, true}, {shot, false, true}};
	// A noise of an ally who hunts the same thief says nothing new, so the thief's place stays
	// known. The same ally without a target is a stranger's noise again and lures. The stone
	// belongs to nobody and lures in any case.
	for (const auto &[maker, ally_hunts_him, lures] : cases) {
		ally_senses->set("target", ally_hunts_him ? Variant(thief) : Variant());
		// Puts the thief's place back after a case that lured the searcher elsewhere.
		searching->call("notice", thief);
		play(Array::make(make("SCMakeNoiseAction", {{"max_distance", 500.0}})), {}, maker);
		EXPECT_EQ(searching->get("last_known_position"), node_position(lures ? maker : thief))
				<< String(maker->get_name()).utf8().get_data() << ally_hunts_him;
	}
}

TEST_F(AwarenessTest, NoisesThatNobodyCanHearSayWhy) {
	struct Case {
		Settings settings;
		const char *warning;
	};
	// A plain Node has no position, so the first case has nowhere to make the noise. The second
	// names a place and so gets as far as its reach of 0. Either way the action finishes, so a
	// machine doesn't hang on it.
	const Case cases[] = {{{}, "Make Noise on Machine: there is no node in the world to make the noise at."},
			{{{"at", 1}, {"max_distance", 0}}, "Make Noise on Machine: Max Distance is 0, so nobody can hear it."}};
	for (const Case &each : cases) {
		warnings.clear();
		play(Array::make(make("SCMakeNoiseAction", each.settings)), {}, add("Nowhere"));
		EXPECT_TRUE(machine->call("is_finished", 0));
		ASSERT_EQ(warnings.size(), 1u) << each.warning;
		EXPECT_NE(warnings[0].find(each.warning), std::string::npos) << warnings[0];
	}
}

TEST_F(AwarenessTest, ADeafBatIsntSpokenOfWhereOthersHaveEars) {
	add_senses(creature("Node2D", Vector2(5, 0), "Bat"), {{"hearing_range", 0.0}});
	const auto make_noise = [&] {
		play(Array::make(make("SCMakeNoiseAction", {{"max_distance", 100.0}})), {}, add<Node2D>("Bell"));
		// Hands over the warnings and empties the list, so the second noise is judged by itself.
		return std::exchange(warnings, {});
	};
	EXPECT_EQ(make_noise(),
			Words{"Make Noise on Machine: Bat would hear it, but its Perception has Hearing Range 0, which is deaf. "
				  "Give it a Hearing Range."});
	// This guard is far out of reach of the noise at 100, yet one creature that can hear is enough
	// to take the bat's deafness as intended.
	add_senses(creature("Node2D", Vector2(5000, 0), "Guard"));
	EXPECT_EQ(make_noise(), Words());
}

TEST_F(AwarenessTest, WhoeverIsToldMayRemoveAnybody) {
	for (const char *kind : {"SCAlertAlliesAction", "SCMakeNoiseAction"}) {
		for (const int victim : {0, 1, 2, 3}) {
			Node *caller = creature("Node2D", Vector2(), "Caller"), *thief = player(Vector2(1, 0));
			Node *friends[2];
			for (Node *&each : friends) {
				each = creature("Node2D", Vector2(5, 0), "Friend");
				each->add_to_group("guards");
				add_senses(each);
				play(Array(), {}, each);
			}
			Node *victims[] = {caller, thief, friends[0], friends[1]};
			// The first friend who is told removes somebody while the action may still have others
			// to tell. The victim can be the caller, the target, that friend himself or the next
			// one. Nothing is compared here: the test is that no freed node gets used.
			friends[0]->get_node_or_null("Machine")->connect(
					"event_sent", doing([&] { victims[victim]->queue_free(); }), Object::CONNECT_ONE_SHOT);
			play(Array::make(make(kind, {{"target_variable", "who"}})), {{"who", thief}}, caller);
			run(0.05);
			for (const char *left : {"Caller", "Player"}) {
				if (Node *node = root->get_node_or_null(left)) {
					memdelete(node);
				}
			}
			for (const int i : {0, 1}) {
				// Victims 2 and 3 are the two friends, and the one removed must not be freed
				// twice. Caller and thief are looked up by name instead, as either may be gone.
				if (victim != i + 2) {
					memdelete(friends[i]);
				}
			}
		}
	}
}

// ---- Take Cover ----

TEST_F(AwarenessTest, HidesAtTheNearestPlaceOutOfSight) {
	for (const World &world : worlds_seen) {
		SCOPED_TRACE(world.name);
		Node *danger = player(world.place(10)), *soldier = creature(world.body, world.place(0), "Soldier");
		Node *stone = wall(world, -3);
		std::vector<Node *> markers;
		// With the danger at 10 and the stone at -3, the marker at -2 is nearest but in full view,
		// while -4 and -6 are behind the stone. The right answer, -4, is made last, so order can't
		// produce it.
		for (const double right : {-2.0, -6.0, -4.0}) {
			markers.push_back(creature(world.metre > 1 ? "Node2D" : "Node3D", world.place(right), "Cover"));
			markers.back()->add_to_group("cover");
		}
		const auto chosen = [&](const Settings &p_settings) {
			play(Array::make(suited(world, "SCTakeCoverAction",
						 {{"target_variable", "danger"}, {"store_cover_in", "cover"}, {"within", 25 * world.metre}},
						 p_settings)),
					{{"danger", danger}, {"cover", soldier}}, soldier);
			return value("cover");
		};
		EXPECT_EQ(chosen({}), Variant(markers[2]));
		memdelete(stone);
		live(2);
		EXPECT_LT(apart(world, soldier, markers[2]), 0.81);
		EXPECT_EQ(heard().size(), 1u);
		live(0.5);
		EXPECT_EQ(heard(), Words()) << "it stays there";
		set_node_position(soldier, world.place(0));
		live(2);
		EXPECT_EQ(heard().size(), 1u) << "and comes back when it is pushed away";
		set_node_position(soldier, world.place(0));

		// Without the stone no marker is hidden, so NoCover is sent. If sight doesn't matter, the
		// marker at -2 wins, and a reach of 1.9 leaves even that one out.
		EXPECT_EQ(chosen({}), Variant());
		EXPECT_EQ(heard(), Words({"NoCover"}));
		EXPECT_TRUE(machine->call("is_finished", 0));
		EXPECT_EQ(chosen({{"must_be_out_of_sight", false}}), Variant(markers[0]));
		EXPECT_EQ(chosen({{"must_be_out_of_sight", false}, {"within", 1.9 * world.metre}}), Variant());
		for (Node *node : markers) {
			memdelete(node);
		}
		memdelete(soldier);
		memdelete(danger);
	}
}

TEST_F(AwarenessTest, EachTakesACoverOfHisOwnAsLongAsThereIsOne) {
	Node *markers[2], *soldiers[4];
	for (const int i : {0, 1}) {
		markers[i] = creature("Node2D", Vector2(100 + 100 * (float)i, 0), "Cover");
		markers[i]->add_to_group("cover");
	}
	const auto choice = [&](int p_soldier) {
		play(Array::make(suited(worlds[1], "SCTakeCoverAction",
					 {{"target_variable", "danger"}, {"store_cover_in", "cover"}, {"within", 0}})),
				{{"danger", Variant()}, {"cover", Variant()}}, soldiers[p_soldier]);
		return value("cover");
	};
	for (Node *&soldier : soldiers) {
		soldier = creature("CharacterBody2D", Vector2(), "Soldier");
	}
	EXPECT_EQ(choice(0), Variant(markers[0]));
	EXPECT_EQ(choice(0), Variant(markers[0])) << "his own";
	EXPECT_EQ(choice(1), Variant(markers[1]));
	EXPECT_EQ(choice(2), Variant(markers[0])) << "better than none";
	live(2);
	// The first marker was shared by these two. With both gone it must be free again, while
	// soldier 1 keeps the marker that he has walked to.
	for (Node *gone : {soldiers[0], soldiers[2]}) {
		memdelete(gone);
	}
	EXPECT_EQ(choice(1), Variant(markers[1])) << "where he stands";
	EXPECT_EQ(choice(3), Variant(markers[0]));
}

TEST_F(AwarenessTest, CoverIsJudgedFromWhateverTheDangerIs) {
	const Ref<Resource> action = make("SCTakeCoverAction");
	Node *flat = creature("Node2D", Vector2(10, 0)), *deep = creature("Node3D", Vector3(10, 0, 0));
	for (Node *spot : {flat, deep}) {
		for (Node *danger : {flat, deep, (Node *)nullptr}) {
			// Nothing stands between these nodes, so none is hidden. Mixing 2D with 3D, or passing
			// null as the second argument, must also give a plain false, where a null in the first
			// place gives true.
			EXPECT_FALSE(action->call("_hidden_at", spot, danger, Variant()));
		}
	}
	EXPECT_TRUE(action->call("_hidden_at", Variant(), flat, flat));
}

TEST_F(AwarenessTest, SaysWhatItDoes) {
	// Pairs of settings and the sentence that a designer reads. Emptied names must still give a
	// sentence: no group reads as "something", and an empty event is left out in one action and
	// shown as "(pick one)" in another.
	expect_summaries({{"SCLookForTargetAction", {}, "Look for Player, Spotted when found"},
			{"SCLookForTargetAction", {{"look_for", ""}, {"spotted_event", ""}}, "Look for something"},
			{"SCAlertAlliesAction", {}, "Tell the guards"}, {"SCTakeCoverAction", {}, "Get behind the nearest cover"},
			{"SCMakeNoiseAction", {}, "Make a noise at Self that anyone within 15 hears, sending HEARD"},
			{"SCMakeNoiseAction", {{"at", 1}, {"only_group", "guards"}, {"heard_event", ""}},
					"Make a noise at a place that the guards within 15 hears, sending (pick one)"}});
	expect_shown({{"SCMakeNoiseAction", {{"at", 1}}, "at place max_distance only_group heard_event store_count_in"}});
}

} // namespace
