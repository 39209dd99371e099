// Chase, Flee and Search Last Known.
#include "creature_stage.h"

#include "common/twins.h"
#include "sc_machine_base.h"
#include "world/facing.h"

#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/animatable_body3d.hpp>
#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_agent3d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>

using namespace stage;

namespace {

// Chasers, fleers and searchers are played in several worlds, 2D and 3D, and the 2D ones count 32
// pixels to the metre. The one they deal with mostly stands in a variable called prey.
class PursuitTest : public CreatureStage {
protected:
	// Changes the variable while the machine runs, so an action has to pick up its target anew.
	void set_target(Node *p_target) { set_value("prey", p_target); }
};

TEST_F(PursuitTest, SaysWhatItDoes) {
	expect_summaries({{"SCChaseAction", {}, "Chase what it senses, stopping 1.5 short"},
			{"SCChaseAction", {{"target_variable", "prey"}, {"stop_within", 2}}, "Chase prey, stopping 2 short"},
			{"SCFleeAction", {}, "Run away until 15 clear"},
			{"SCSearchLastKnownAction", {}, "Search where it was last seen"}});
	// A chase goes on after it has arrived, so it tells how its state can be left. Ticking Finish
	// On Arrival silences the hint, and fleeing doesn't need it because it finishes when safe
	// unless told otherwise.
	EXPECT_EQ(make("SCChaseAction")->call("holds_its_state"),
			Variant("Tick Finish On Arrival, or move on with an event sent after a Delay"));
	EXPECT_EQ(make("SCChaseAction", {{"finish_on_arrival", true}})->call("holds_its_state"), Variant(""));
	EXPECT_EQ(make("SCFleeAction")->call("holds_its_state"), Variant(""));
}

// ---- Chase ----

TEST_F(PursuitTest, AChaserStopsShortAndSaysSoOnceForEachArrival) {
	for (const World &world : worlds) {
		// A chaser at 4 metres a second covers 4.0 / ticks in one tick: 0.2 at 20 ticks, 0.017 at
		// 240. That is how far it may overshoot, so the tolerances below grow and shrink with it.
		for (const int ticks : {20, 60, 240}) {
			set_ticks(ticks);
			SCOPED_TRACE(std::string(world.name) + " at " + std::to_string(ticks));
			Node *wolf = creature(world.body, world.place(0)),
				 *sheep = creature(world.body, world.place(6, 0), "Sheep");
			play(Array::make(suited(world, "SCChaseAction", {{"target_variable", "prey"}})), {{"prey", Variant()}},
					wolf);
			live(0.5);
			EXPECT_NEAR(apart(world, wolf, sheep), 6, 0.001) << "there is nobody yet";
			// From here it walks: after one second 4 of the 6 metres are gone, and 2 are left.
			set_target(sheep);
			live(1);
			EXPECT_NEAR(apart(world, wolf, sheep), 2, 0.01 + 4.0 / ticks);
			EXPECT_EQ(heard(), Words());
			live(1);
			const double there = apart(world, wolf, sheep);
			EXPECT_LE(there, 1.5);
			EXPECT_GE(there, 1.49 - 4.0 / ticks);
			live(0.5);
			// Exactly equal on purpose: one who has arrived stands still and doesn't tremble
			// around the mark.
			EXPECT_EQ(apart(world, wolf, sheep), there);
			// Asking what was heard also empties the list, so each check covers the time since the
			// one before.
			EXPECT_EQ(heard(), Words({"Reached: " + std::string(Variant(sheep).stringify().utf8().get_data())}));

			// About 7.5 metres lie between them now, and 6 of these take 1.5 s. The second arrival
			// has to be announced as the first one was.
			set_node_position(sheep, world.place(-3));
			live(3);
			EXPECT_EQ(heard().size(), 1u);
			memdelete(wolf);
			memdelete(sheep);
		}
	}
}

// Chase and Move Character share the rule that arriving ends the walking but not the looking.
TEST_F(PursuitTest, WhoHasReachedSomebodyLooksAtHimAsHeStepsBehind) {
	constexpr int TOWARD_A_NODE = 1;
	for (const World &world : {worlds[0], worlds[1], worlds[2]}) {
		for (const bool chases : {true, false}) {
			// A 2D creature that isn't turned is drawn from several sides.
			for (const bool turns : {true, world.metre == 1}) {
				SCOPED_TRACE(testing::Message() << world.name << chases << turns);
				Node *wolf = creature(world.body, world.place(0)),
					 *sheep = creature(world.body, world.place(0), "Sheep");
				const Settings settings = {
						{"turn_to_face", turns}, {chases ? "target_variable" : "toward_variable", "prey"}};
				play(Array::make(chases
									 ? suited(world, "SCChaseAction", settings)
									 : suited(world, "SCMoveCharacterAction", settings, {{"heading", TOWARD_A_NODE}})),
						{{"prey", sheep}}, wolf);
				// Both spots are nearer than the 1.5 at which it stops, so it has no reason to
				// walk and can only turn. Looking straight at the sheep gives 1 × 0.9, and 0.85
				// leaves a little slack.
				for (const double side : {0.9, -0.9}) {
					set_node_position(sheep, world.place(side));
					live(1.5);
					EXPECT_GT(to_vector3(looks_along(wolf)).x * side, 0.85);
				}
				// The sheep is still 0.9 away, so the wolf hasn't taken a step.
				EXPECT_NEAR(apart(world, wolf, sheep), 0.9, 0.001);
				memdelete(wolf);
				memdelete(sheep);
			}
		}
	}
}

TEST_F(PursuitTest, HasReachedWhomItBumpsIntoAndNobodyOnAnotherFloor) {
	// The height is where the sheep's feet are. Boards stand at 30 unless a case moves them, which
	// is past the end of the ground and out of everybody's way.
	struct Case {
		const char *who;
		Vector2 size;
		double height;
		bool is_reached;
		double boards_at = 30, reach = 1.5;
		Vector2 own_size = Vector2(0.8f, 1.8f);
	};
	// The same arrivals are asked of both actions. Move Character has to be told which event to
	// send, and its heading of 1 means toward a node.
	const Settings chase = {{"target_variable", "prey"}},
				   walk = {{"heading", 1}, {"toward_variable", "prey"}, {"arrived_event", "Reached"}};
	for (const World &world : {worlds[0], worlds[2]}) {
		ground(world, -20, 20);
		// Distance alone doesn't decide. At 2.1 above, somebody is reached with nothing between
		// them, but not with boards in between. A long reach gets up to a tower 4 high, unless
		// boards stand over the archer himself at 6.
		for (const Case &each : {Case{"a boss as wide as a house", Vector2(6, 3), 0, true},
					 {"a crocodile as low as a step", Vector2(6, 0.4f), 0, true},
					 {"somebody on a step", Vector2(0.8f, 1.8f), 0.6, true},
					 {"somebody right above", Vector2(0.8f, 1.8f), 2.1, true},
					 {"somebody on thin boards", Vector2(0.8f, 1.8f), 2.1, false, 8},
					 {"somebody on a balcony", Vector2(0.8f, 1.8f), 4, false, 10.5},
					 {"an archer's aim on a tower", Vector2(0.8f, 1.8f), 4, true, 30, 4},
					 {"an archer's aim, seen from below a porch", Vector2(0.8f, 1.8f), 4, true, 2, 4},
					 {"an archer's aim above his ceiling", Vector2(0.8f, 1.8f), 4, false, 6, 4},
					 {"by a boss, somebody on a step", Vector2(0.8f, 1.8f), 1, true, 10.5, 1.5, Vector2(4, 3)},
					 {"by a boss, somebody on a pillar", Vector2(0.8f, 1.8f), 6, false, 10.5, 2.5, Vector2(4, 3)}}) {
			for (const auto &[kind, settings] : {std::pair("SCChaseAction", chase), {"SCMoveCharacterAction", walk}}) {
				SCOPED_TRACE(std::string(world.name) + ", " + kind + ", " + each.who);
				Node *wolf = somebody(world, "Wolf", 0, 0, each.own_size),
					 *sheep = somebody(world, "Sheep", 8, each.height, each.size);
				// The boards are 0.2 thick and start 0.2 below the sheep's feet, so their top is
				// level with its feet.
				Node *boards = block<StaticBody2D, StaticBody3D>(
						world, "Boards", each.boards_at, each.height - 0.2, Vector2(6, 0.2f), 4);
				play(Array::make(suited(world, kind, settings, {{"stop_within", each.reach}})), {{"prey", sheep}},
						wolf);
				live(3);
				// Once if reached, not at all otherwise: a repeated event fails as well.
				EXPECT_EQ(heard().size(), each.is_reached ? 1u : 0u);
				for (Node *node : {wolf, sheep, boards}) {
					memdelete(node);
				}
			}
		}
	}
}

// The ground ends at 6 and the craft, 2 wide around 7, begins right there. With no floor under it
// that he could get to, a difference of 4 in height must not keep the passenger from arriving.
TEST_F(PursuitTest, PassengersGetToAHelicopterThatHoversAndToABoatBelowTheQuay) {
	for (const World &world : {worlds[0], worlds[2]}) {
		ground(world, -20, 6);
		for (const auto &[height, chases] : {std::pair(4.0, false), {-4.0, false}, {4.0, true}}) {
			SCOPED_TRACE(testing::Message() << world.name << height << chases);
			Node *passenger = somebody(world, "Passenger", 0, 0, Vector2(0.8f, 1.8f)),
				 *craft = somebody(world, "Craft", 7, height, Vector2(2, 1));
			const Ref<Resource> chase = suited(world, "SCChaseAction", {{"target_variable", "craft"}});
			play(Array::make(chases
								 ? chase
								 : suited(world, "SCMoveCharacterAction",
										   {{"heading", 1}, {"toward_variable", "craft"}, {"arrived_event", "Reached"}},
										   {{"stop_within", 1.5}})),
					{{"craft", craft}}, passenger);
			live(3);
			EXPECT_EQ(heard().size(), 1u);
			memdelete(passenger);
			memdelete(craft);
		}
	}
}

TEST_F(PursuitTest, PassengersComeAsFarOntoAFerryAndAWagonAsTheyAreTold) {
	for (const World &world : {worlds[0], worlds[2]}) {
		ground(world, -20, 20);
		ground(world, -20, 2, 1);
		// The edge is how far the deck stands above the quay. At 0.2 he has to step up, which Step
		// Up allows, as it takes steps of up to 0.4. A wagon is a character body and a ferry a
		// static one, and both must be boarded alike.
		for (const auto &[is_wagon, edge] : {std::pair(false, 0.0f), {false, 0.2f}, {true, 0.0f}, {true, 0.2f}}) {
			SCOPED_TRACE(testing::Message() << world.name << (is_wagon ? ", wagon " : ", ferry ") << edge);
			const Vector2 size(6, 1 + edge);
			Node *deck = is_wagon ? somebody(world, "Deck", 5, 0, size)
								  : block<StaticBody2D, StaticBody3D>(world, "Deck", 5, 0, size);
			Node *passenger = somebody(world, "Passenger", 0, 1);
			play(Array::make(suited(world, "SCMoveCharacterAction",
									 {{"heading", 1}, {"toward_variable", "deck"}, {"arrived_event", "Reached"}},
									 {{"stop_within", 1.5}}),
						 make("SCStepUpAction", {{"tallest_step", 0.4 * world.metre}})),
					{{"deck", deck}}, passenger);
			// Stops at the tick of the first event, so the distance below is the one at which he
			// said so and not where he came to rest later.
			for (int tick = 0; tick < 180 && heard().empty(); tick++) {
				physics();
			}
			EXPECT_NEAR(apart(world, passenger, deck), 1.5, 0.1) << "as it says so";
			memdelete(passenger);
			memdelete(deck);
		}
	}
}

/// He may hop over the side of a cart.
TEST_F(PursuitTest, WhatIsInTheWayIsReachedOnceItHasHeldHimUp) {
	for (const World &world : {worlds[0], worlds[2]}) {
		SCOPED_TRACE(world.name);
		ground(world, -20, 20);
		// The counter reaches from 3 to 9 and is too high to walk onto, so its middle stays
		// further away than the 1.5 he wants to get to.
		Node *counter = block<StaticBody2D, StaticBody3D>(world, "Counter", 6, 0, Vector2(6, 1)),
			 *guest = somebody(world, "Guest", 0);
		play(Array::make(suited(world, "SCChaseAction", {{"target_variable", "prey"}})), {{"prey", counter}}, guest);
		double left = 0;
		int steps_before_it = 0;
		for (int tick = 0; tick < 180 && heard().empty(); tick++) {
			physics();
			const double now = apart(world, guest, counter);
			// Counts the ticks in a row in which he got no nearer, and starts again at 0 as soon
			// as he moves.
			steps_before_it = Math::is_equal_approx(now, left) ? steps_before_it + 1 : 0;
			left = now;
		}
		// Not at the first touch, or he would give up on what he could still get over, but within
		// half a second at 60 ticks.
		EXPECT_GT(steps_before_it, 3);
		EXPECT_LT(steps_before_it, 30);
		memdelete(counter);
		memdelete(guest);
	}
}

/// Its side holds him up until it is low enough to step onto.
TEST_F(PursuitTest, WhoWaitsForALiftOnItsWayDownHasReachedItOnceHeIsOnIt) {
	for (const World &world : {worlds[0], worlds[2]}) {
		SCOPED_TRACE(world.name);
		ground(world, -20, 20);
		// It starts with its underside at 0.8, so its middle is at 1.3, where the loop below takes
		// over.
		Node *lift = block<AnimatableBody2D, AnimatableBody3D>(world, "Lift", 6, 0.8, Vector2(6, 1)),
			 *guest = somebody(world, "Guest", 0);
		play(Array::make(suited(world, "SCMoveCharacterAction",
								 {{"heading", 1}, {"toward_variable", "lift"}, {"arrived_event", "Reached"}},
								 {{"stop_within", 1.5}}),
					 make("SCStepUpAction", {{"tallest_step", 0.4 * world.metre}})),
				{{"lift", lift}}, guest);
		for (int tick = 0; tick < 240 && heard().empty(); tick++) {
			// The middle sinks by 1 metre in 60 ticks, down to -0.3. Its top is half a metre
			// higher, so after 84 ticks it is at 0.4, the tallest step he can take.
			const float height = std::max(1.3f - (float)tick / 60, -0.3f);
			set_node_position(
					lift, world.metre > 1 ? Variant(Vector2(6, -height) * 32) : Variant(Vector3(6, height, 0)));
			physics();
		}
		// 1.5 from the middle is on the lift, whose edge is 3 from it. Had he counted as arrived
		// while its side held him up, he would be further off.
		EXPECT_NEAR(apart(world, guest, lift), 1.5, 0.1);
		memdelete(lift);
		memdelete(guest);
	}
}

/// Nobody lands there, also where it has a bottom.
TEST_F(PursuitTest, WhoWalksIntoTheWaterAfterSomebodyReachesHimAsHeSinks) {
	// At -20 the bottom is far below them both, at -3 it is level with the sheep's feet.
	for (const auto &[world, bottom] :
			{std::pair(worlds[0], -20), {worlds[0], -3}, {worlds[2], -20}, {worlds[2], -3}}) {
		SCOPED_TRACE(testing::Message() << world.name << bottom);
		Node *const level[] = {ground(world, -20, 2), ground(world, -20, 20, bottom)};
		Node *wolf = somebody(world, "Wolf", 0, 0, Vector2(0.8f, 1.8f)),
			 *sheep = somebody(world, "Sheep", 5, -3, Vector2(0.8f, 1.8f));
		play(Array::make(suited(world, "SCChaseAction", {{"target_variable", "prey"}})), {{"prey", sheep}}, wolf);
		live(0.3);
		// Puts the wolf beside the sheep and a little above it, about 1.4 metres away in 2D and
		// 1.3 in 3D, so within the 1.5. Without gravity he sinks slowly and evenly, by less than
		// 0.2 metres in the 0.3 s that follow, and is still in the water when the event is due.
		wolf->set("position", sheep->get("position"));
		wolf->set("velocity", world.metre > 1 ? Variant(Vector2(0, 20)) : Variant(Vector3(0, -0.5f, 0)));
		wolf->set_meta("tallowmere_gravity_scale", 0.0);
		wolf->call("translate", world.metre > 1 ? Variant(Vector2(-40, -20)) : Variant(Vector3(-1.2f, 0.5f, 0)));
		live(0.3);
		EXPECT_EQ(heard().size(), 1u);
		for (Node *node : {wolf, sheep, level[0], level[1]}) {
			memdelete(node);
		}
	}
}

TEST_F(PursuitTest, FromALedgeItLandsBesideWhoStandsBelowTheRimBeforeItHasReachedHimAndNotOnARoofAboveHim) {
	// The rim is where the upper floor ends, and it begins at -10. The two flags tell whether the
	// wolf ends up on the lower floor, and whether it may say that it has reached the sheep.
	struct Case {
		const char *where;
		double rim, sheep_at, wolf_at, height, reach;
		bool comes_down, is_reached;
	};
	// The upper floor, the top of the sheep's head, and the middle of a body above its feet.
	constexpr double HIGH = 3, HEAD = 1.8, MIDDLE = 0.9;
	const Settings chase = {{"target_variable", "prey"}},
				   walk = {{"heading", 1}, {"toward_variable", "prey"}, {"arrived_event", "Reached"}};
	for (const auto &[world, kind, settings] :
			{std::tuple(worlds[0], "SCChaseAction", chase), {worlds[2], "SCChaseAction", chase},
					{worlds[0], "SCMoveCharacterAction", walk}, {worlds[2], "SCMoveCharacterAction", walk}}) {
		// With the rim at 0 and the sheep at 0.7, the wolf is within 1.5 from -0.8 on, while still
		// on the ledge, and has to walk on and land first. A rim at 3 makes the ledge a roof over
		// the sheep, with no way down to it. An archer with a reach of 4 is content to stay on
		// top.
		for (const Case &each : {Case{"from above his head", 0, 0.7, -4, HIGH, 1.5, true, true},
					 {"from a step further off", 0, 1.9, -4, HIGH, 1.5, true, true},
					 {"from his very head", -9, 0.7, 0.7, HEAD, 1.5, true, true},
					 {"onto a roof", 3, 0.7, -4, HIGH, 1.5, false, false},
					 {"an archer", 0, 0.7, -4, HIGH, 4, false, true}}) {
			SCOPED_TRACE(std::string(world.name) + ", " + kind + ", " + each.where);
			Node *const level[] = {ground(world, -20, 20), ground(world, -10, each.rim, HIGH)};
			Node *wolf = somebody(world, "Wolf", each.wolf_at, each.height),
				 *sheep = somebody(world, "Sheep", each.sheep_at);
			live(0.1);
			// A character body learns that it stands on a floor from move_and_slide, so the sheep
			// is pushed down once at a metre a second. Up is asked of the body because it points
			// the other way in 2D.
			with_twin<CharacterBody2D, CharacterBody3D>(sheep, [&](auto *body) {
				body->set_velocity(body->get_up_direction() * -(float)world.metre);
				body->move_and_slide();
			});
			play(Array::make(suited(world, kind, settings, {{"stop_within", each.reach}})), {{"prey", sheep}}, wolf);
			// How high the wolf's feet are in metres. In 2D y grows downward, so the sign is
			// dropped.
			const auto height = [&, metre = world.metre] {
				return std::abs(to_vector3(node_position(wolf)).y) / metre - MIDDLE;
			};
			const double lands_at = each.comes_down ? 0 : HIGH;
			size_t times = 0;
			// The ticks run to the end even after an event, so one sent twice or sent too early is
			// caught too.
			for (int tick = 0; tick < 240; tick++) {
				physics();
				if (const size_t told = heard().size()) {
					times += told;
					// The event must come when he has landed, not while he is still on the ledge
					// or in the air.
					EXPECT_NEAR(height(), lands_at, 0.05) << "as it says so";
				}
			}
			EXPECT_EQ(times, each.is_reached ? 1u : 0u);
			EXPECT_NEAR(height(), lands_at, 0.05);
			for (Node *node : {wolf, sheep, level[0], level[1]}) {
				memdelete(node);
			}
		}
	}
}

TEST_F(PursuitTest, InALevelWithoutAMeshAnAgentIsNoHindrance) {
	for (const World &world : {worlds[0], worlds[1], worlds[2]}) {
		SCOPED_TRACE(world.name);
		Node *wolf = creature(world.body, world.place(0)), *sheep = creature(world.body, world.place(6), "Sheep");
		// There is no navigation mesh to find a path on, so the wolf has to go straight at the
		// sheep as if it had no agent.
		wolf->add_child(world.metre > 1 ? (Node *)memnew(NavigationAgent2D) : memnew(NavigationAgent3D));
		play(Array::make(suited(world, "SCChaseAction", {{"target_variable", "prey"}})), {{"prey", sheep}}, wolf);
		live(2);
		// At 60 ticks a second one tick covers 0.067 metres, which the tolerance has to let
		// through.
		EXPECT_NEAR(apart(world, wolf, sheep), 1.5, 0.08);
		EXPECT_EQ(heard().size(), 1u);
		memdelete(wolf);
		memdelete(sheep);
	}
}

// The wolf catches up with somebody who walks on more slowly. It should match his pace rather than
// stop and start, and staying beside him is one arrival, not a new one after each step.
TEST_F(PursuitTest, BesideSomebodySlowerTheyWalkWithoutStopping) {
	const Settings chase = {{"target_variable", "prey"}},
				   walk = {{"heading", 1}, {"toward_variable", "prey"}, {"arrived_event", "Reached"}};
	for (const World &world : {worlds[1], worlds[2]}) {
		for (const auto &[kind, settings] : {std::pair("SCChaseAction", chase), {"SCMoveCharacterAction", walk}}) {
			SCOPED_TRACE(std::string(world.name) + kind);
			Node *wolf = creature(world.body, world.place(2));
			Node *sheep = creature(world.metre > 1 ? "Node2D" : "Node3D", world.place(0), "Sheep");
			play(Array::make(suited(world, kind, settings)), {{"prey", sheep}}, wolf);
			// The wolf can do 4.
			EXPECT_EQ(stops_behind_who_walks_on(world, wolf, sheep), 0);
			EXPECT_EQ(heard().size(), 1u);
			memdelete(wolf);
			memdelete(sheep);
		}
	}
}

// With an update interval the action decides less often, but the creature has to keep moving in
// between. At a speed of 100 it covers about 200 pixels in 2 s, and the sheep at 9000 is too far
// away to end the walk.
TEST_F(PursuitTest, InStepsNobodyIsSlower) {
	const Settings chase = {{"target_variable", "prey"}}, walk = {{"direction", Vector2(1, 0)}};
	for (const auto &[kind, settings, keeps_clear] :
			{std::tuple("SCChaseAction", chase, false), {"SCMoveCharacterAction", walk, false},
					{"SCMoveCharacterAction", walk, true}, {"SCTranslateAction", Settings(), false}}) {
		double whole_way = 0;
		// The 0.0 has to come first, as its way is the measure for the other two.
		for (const double interval : {0.0, 0.1, 0.25}) {
			Node *wolf = creature("CharacterBody2D", Vector2()), *sheep = creature("Node2D", Vector2(9000, 0), "Sheep");
			// With avoidance switched on the agent has a say in the velocity, which is another
			// route the movement can take and has to hold up as well.
			if (keeps_clear) {
				add<NavigationAgent2D>("Agent", wolf)->set_avoidance_enabled(true);
			}
			const Ref<Resource> action = make(kind, settings);
			for (const auto &[name, value] :
					Settings{{"speed", 100}, {"update_interval", interval}, {"falls", false}}) {
				action->set(name, value);
			}
			play(Array::make(action), {{"prey", sheep}}, wolf);
			live(2);
			const double way = to_vector2(node_position(wolf)).x;
			whole_way = interval == 0 ? way : whole_way;
			// A creature that moved just in the ticks in which the action updates would fall far
			// short of 80 percent.
			EXPECT_GE(way, whole_way * 0.8) << kind << " " << interval << " " << keeps_clear;
			memdelete(wolf);
			memdelete(sheep);
		}
		EXPECT_GT(whole_way, 150) << kind << " " << keeps_clear;
	}
}

TEST_F(PursuitTest, AnArrivalCanEndTheState) {
	// At 10 pixels the sheep is well within 1.5 metres, which are 48, so the chase arrives as it
	// starts.
	Node *wolf = creature("CharacterBody2D", Vector2()), *sheep = creature("Node2D", Vector2(10, 0), "Sheep");
	const auto chase = [&](const char *p_event) {
		return suited(worlds[1], "SCChaseAction",
				{{"target_variable", "prey"}, {"finish_on_arrival", true}, {"reached_event", p_event}});
	};
	// Tells the state the machine is in after the arrival. The wait of 9 s outlasts the test, so
	// Waiting can't reach Idle unless somebody else's finish is taken for its own.
	const auto chasing = [&](const char *p_event) {
		play_states(Array::make(state("Chasing", Array::make(chase(p_event)),
										Array::make(transition("FINISHED", "Idle"), transition("Caught", "Waiting"))),
							state("Idle", Array()),
							state("Waiting", Array::make(make("SCWaitAction", {{"seconds", 9}})),
									Array::make(transition("FINISHED", "Idle")))),
				{{"prey", sheep}}, wolf);
		live(0.1);
		const String state = machine->get("current_state").stringify();
		memdelete(machine);
		return state;
	};
	// With no event to send, finishing is all that is left to end the state.
	EXPECT_EQ(chasing(""), "Idle");
	EXPECT_EQ(chasing("Caught"), "Waiting") << "the next state's action isn't the one that has finished";
}

TEST_F(PursuitTest, SimpleChasesRestInTheFastLane) {
	Node *wolf = creature("Node2D", Vector2()), *sheep = creature("Node2D", Vector2(320, 0), "Sheep");
	// Tells whether the machine rests while it chases. The settings of a case come after the
	// common ones, so they win where both name the same, as with turn_to_face.
	const auto rests = [&](const Settings &p_settings) {
		Settings settings = {{"target_variable", "prey"}, {"turn_to_face", false}};
		settings.insert(settings.end(), p_settings.begin(), p_settings.end());
		play(Array::make(suited(worlds[3], "SCChaseAction", settings)), {{"prey", sheep}, {"pace", 64.0}}, wolf);
		return machine->call("is_resting", 0);
	};
	EXPECT_EQ(rests({}), Variant(true));
	live(1);
	// One second at 4 metres of 32 pixels: a chase at rest is as fast as any other.
	EXPECT_NEAR(to_vector2(node_position(wolf)).x, 128, 5);
	// Out of the tree, there is no sheep.
	root->remove_child(sheep);
	live(0.5);
	EXPECT_NEAR(to_vector2(node_position(wolf)).x, 128, 5);
	root->add_child(sheep);
	// From 128 to 272, which is 48 short of the sheep, takes a little over a second, so it has
	// arrived once by now.
	live(2);
	EXPECT_EQ(heard().size(), 1u);

	// Any of these needs more than the fast lane does: turning, a speed from a variable,
	// finishing, a target from the senses, or updates at intervals.
	for (const Settings &settings : {Settings{{"turn_to_face", true}}, {{"speed_variable", "pace"}},
				 {{"finish_on_arrival", true}}, {{"target_variable", ""}}, {{"update_interval", 0.1}}}) {
		EXPECT_EQ(rests(settings), Variant(false)) << settings[0].first;
	}
	// It says what is wrong all the same.
	warnings.clear();
	// A variable that doesn't exist doesn't keep the chase out of the fast lane, so the complaint
	// has to come from there too.
	EXPECT_EQ(rests({{"target_variable", "pray"}}), Variant(true));
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_NE(warnings[0].find("there is no variable called pray"), std::string::npos) << warnings[0];
	memdelete(sheep);
}

// A node outside the tree still exists, so a check for freed objects wouldn't catch it. Both sides
// are taken out in turn, and the chase has to take up again once they are back.
TEST_F(PursuitTest, WhoIsTakenOutOfTheTreeIsNobody) {
	for (const World &world : worlds) {
		Node *wolf = creature(world.body, world.place(3, 0)), *sheep = creature(world.body, world.place(20), "Sheep");
		play(Array::make(suited(world, "SCChaseAction", {{"target_variable", "prey"}})), {{"prey", sheep}}, wolf);
		live(0.1);
		root->remove_child(sheep);
		const Variant from = node_position(wolf);
		live(0.5);
		EXPECT_NEAR(to_vector2(node_position(wolf)).x, to_vector2(from).x, 0.001) << world.name;
		// The chaser itself, with its machine and without.
		root->remove_child(wolf);
		live(0.1);
		root->add_child(wolf);
		// The machine moves out of the wolf and is told whom to steer, so it goes on running while
		// its target is out of the tree.
		machine->reparent(root);
		machine->set("target", wolf);
		live(0.1);
		root->remove_child(wolf);
		live(0.1);
		root->add_child(wolf);
		root->add_child(sheep);
		live(0.5);
		// With both of them back the wolf walks on, though nobody has started the machine anew.
		EXPECT_GT(to_vector2(node_position(wolf)).x, to_vector2(from).x + 1) << world.name;
		// It hangs on the root since it was moved, so it has to be freed by itself and not along
		// with the wolf.
		memdelete(machine);
		memdelete(wolf);
		memdelete(sheep);
	}
}

TEST_F(PursuitTest, SaysOnceWhyThereIsNobodyToDealWith) {
	// What the variable prey holds, whether there is a Perception, and the warning to expect,
	// where nullptr stands for silence.
	struct Case {
		Settings settings;
		Variant held;
		bool has_senses;
		const char *warning;
	};
	// Having nobody right now is no mistake: an empty variable or a Perception that sees nobody
	// stays silent. Having no way to ever find somebody is one, and so is a number in place of a
	// node or a name that isn't among the variables.
	const Case cases[] = {
			{{}, Variant(), false,
					"Chase on Machine: Wolf has no Perception node to find anything with, and no Target Variable is "
					"named, so there is never anything to deal with. Add a child node SCPerception to Wolf, or name "
					"a variable holding the target."},
			{{}, Variant(), true, nullptr},
			{{{"target_variable", "prey"}}, 3, false, "Chase on Machine: prey holds an int, which is not a node"},
			{{{"target_variable", "prey"}}, Variant(), false, nullptr},
			{{{"target_variable", "pray"}}, Variant(), false, "Chase on Machine: there is no variable called pray"},
	};
	for (const Case &each : cases) {
		warnings.clear();
		Node *wolf = creature("Node3D", Vector3(), "Wolf");
		if (each.has_senses) {
			add_senses(wolf);
		}
		play(Array::make(make("SCChaseAction", each.settings)), {{"prey", each.held}}, wolf);
		live(0.2);
		ASSERT_EQ(warnings.size(), each.warning ? 1u : 0u) << (each.warning ? each.warning : "nothing");
		// What follows the << is evaluated on a failure alone, so the silent cases don't reach
		// into an empty list.
		EXPECT_TRUE(!each.warning || warnings[0].find(each.warning) != std::string::npos) << warnings[0];
		memdelete(wolf);
	}
}

TEST_F(PursuitTest, SaysThatNobodyIsInTheGroupItLooksFor) {
	Node *wolf = creature("Node3D", Vector3(), "Wolf");
	add_senses(wolf)->set("watch_group", "sheep");
	// Both actions look for the same missing sheep, but one warning is enough, and Chase comes
	// first.
	play(Array::make(make("SCChaseAction"), make("SCFleeAction")), {}, wolf);
	run(2.5);
	ASSERT_EQ(warnings.size(), 1u);
	// Found at 0, so the warning begins with these words.
	EXPECT_EQ(warnings[0].find("Chase on Machine: nobody is in the group sheep yet, so there is nobody to find."), 0u)
			<< warnings[0];
}

// ---- Flee ----

TEST_F(PursuitTest, RunsUntilItIsSafeAndSaysSoEachTime) {
	for (const World &world : worlds) {
		SCOPED_TRACE(world.name);
		Node *deer = creature(world.body, world.place(0)),
			 *wolf = creature(world.metre == 1 ? "Node3D" : "Node2D", world.place(-2), "Wolf");
		// Finishing is switched off, so the action stays alive after the first escape and can run
		// a second time.
		const Ref<Resource> flee =
				suited(world, "SCFleeAction", {{"target_variable", "wolf"}, {"finish_when_safe", false}});
		play(Array::make(flee), {{"wolf", wolf}}, deer);
		live(2);
		// The deer starts 2 away and makes 5 metres a second, so 2 s bring it to 12. The last 3
		// take a little more than half a second.
		EXPECT_NEAR(apart(world, deer, wolf), 12, 0.1);
		EXPECT_EQ(heard(), Words());
		live(2);
		const double safe = apart(world, deer, wolf);
		EXPECT_NEAR(safe, 15, 0.2);
		live(0.5);
		EXPECT_EQ(apart(world, deer, wolf), safe);
		EXPECT_EQ(heard().size(), 1u);
		// The wolf is about 8 away now. Being safe has to be lost again before it can be announced
		// again.
		set_node_position(wolf, world.place(5));
		live(3);
		EXPECT_EQ(heard().size(), 1u);
		memdelete(wolf);
		live(0.1);
		EXPECT_EQ(heard(), Words()) << "it was safe already";
		memdelete(deer);
	}
}

// From straight above or from the very same spot there is no direction to run away in, so the
// fleer has to choose one.
TEST_F(PursuitTest, RunsFromWhatIsRightAboveOrOnItsSpot) {
	Node2D *bird = creature<Node2D>("Node2D", Vector2(0, -100), "Bird");
	for (const World &world : worlds) {
		Node *mouse = creature(world.body, world.place(0), "Mouse");
		// The bird hangs 100 pixels over the mouse where 2D creatures fall. Elsewhere a ghost
		// stands on the mouse's own spot.
		Node *threat = world.falls && world.metre > 1 ? (Node *)bird : creature(world.body, world.place(0), "Ghost");
		play(Array::make(suited(world, "SCFleeAction", {{"target_variable", "threat"}, {"safe_distance", 100}})),
				{{"threat", threat}}, mouse);
		live(0.5);
		// Half a second at 5 metres a second. In the world with the bird this is the way along the
		// ground, as the bird's height isn't counted.
		EXPECT_NEAR(apart(world, mouse, threat), 2.5, 0.1) << world.name;
		memdelete(mouse);
	}
}

TEST_F(PursuitTest, WhoIsHeldInACornerSlipsOutPastWhoComesNear) {
	for (const World &world : {worlds[1], worlds[2]}) {
		SCOPED_TRACE(world.name);
		const float metre = (float)world.metre;
		// One plan of the corner serves both worlds: y in 2D becomes z in 3D. The body types can't
		// be deduced from the arguments, so the calls below have to name them.
		const auto upright = [&]<typename Flat, typename Deep>(
									 const char *name, const Vector2 &at, const Vector2 &size) {
			return world.metre > 1 ? (Node *)solid<Flat>(name, at * metre, rectangle(size.x * metre, size.y * metre))
								   : solid<Deep>(name, Vector3(at.x, 0, at.y), box(Vector3(size.x, 2, size.y)));
		};
		const auto standing = [&](const char *name, const Vector2 &at) {
			Node *body = upright.template operator()<CharacterBody2D, CharacterBody3D>(name, at, Vector2(0.6f, 0.6f));
			// The corner has walls but no floor, so in 3D they would fall without this.
			body->set_meta("tallowmere_gravity_scale", 0.0);
			return body;
		};
		// Both walls begin at 0.5. A body 0.6 wide gets its middle no further than 0.2 into the
		// corner.
		Node *right = upright.template operator()<StaticBody2D, StaticBody3D>("Right", Vector2(1, 0), Vector2(1, 40)),
			 *front = upright.template operator()<StaticBody2D, StaticBody3D>("Front", Vector2(0, 1), Vector2(40, 1));
		Node *deer = standing("Deer", Vector2(0.1f, 0.1f)), *wolf = standing("Wolf", Vector2(-3, -3));
		play(Array::make(suited(world, "SCFleeAction", {{"target_variable", "wolf"}})), {{"wolf", wolf}}, deer);
		live(3);
		// From (0.2, 0.2) to the wolf at (-3, -3) it is 3.2 × 1.41, about 4.5. That isn't safe
		// yet, but he stays put as long as the wolf keeps its distance.
		EXPECT_NEAR(apart(world, deer, wolf), 4.5, 0.2) << "nobody comes near";
		set_node_position(wolf, world.place(-1, -1));
		live(0.8);
		// The wolf at (-1, -1) is 1.2 × 1.41 away, about 1.7, so after 0.8 s the deer still sits
		// in the corner.
		EXPECT_NEAR(apart(world, deer, wolf), 1.7, 0.2) << "he can be caught";
		// A step back gives him no new second.
		const Vector3 corner = to_vector3(node_position(deer));
		set_node_position(wolf, world.place(-2, -2));
		live(0.1);
		set_node_position(wolf, world.place(-1, -1));
		// The 0.7 s are too short for a whole new wait. They are enough if the 0.8 from before
		// still count.
		live(0.7);
		EXPECT_GT(corner.distance_to(to_vector3(node_position(deer))), metre / 2);
		live(2);
		EXPECT_GT(apart(world, deer, wolf), 4);
		for (Node *node : {right, front, deer, wolf}) {
			memdelete(node);
		}
	}
}

TEST_F(PursuitTest, AForgottenThreatEndsTheFlight) {
	Node *deer = creature("Node2D", Vector2()), *wolf = creature("Node2D", Vector2(5, 0), "Wolf");
	Node *senses = add_senses(deer);
	// With no target variable named, fleeing goes by the target of the Perception.
	senses->set("target", wolf);
	play_states(Array::make(state("Fleeing", Array::make(make("SCFleeAction")),
									Array::make(transition("FINISHED", "Idle"))),
						state("Idle", Array())),
			{}, deer);
	live(0.1);
	EXPECT_EQ(machine->get("current_state").stringify(), "Fleeing");
	// Nobody to run from is as good as being safe, so the event is sent and the state finishes,
	// though the wolf stands where it stood.
	senses->set("target", Variant());
	live(0.1);
	EXPECT_EQ(machine->get("current_state").stringify(), "Idle");
	EXPECT_EQ(heard(), Words({"Safe"}));
}

// ---- Search Last Known ----

TEST_F(PursuitTest, SearchesLooksAroundAndGivesUp) {
	for (const World &world : worlds) {
		SCOPED_TRACE(world.name);
		Node *guard = creature(world.body, world.place(0), "Guard");
		Node *senses = add_senses(guard);
		senses->set("last_lost_position", world.place(4));
		play(Array::make(suited(world, "SCSearchLastKnownAction", {{"arrived_event", "There"}})), {}, guard);
		// The way of 4 metres takes one second, so it isn't there at 0.9 but is at 1.1.
		live(0.9);
		EXPECT_EQ(heard(), Words());
		live(0.2);
		EXPECT_EQ(heard(), Words({"There"}));
		// Looking around takes about two seconds more. Arriving doesn't finish the action, giving
		// up does.
		live(1.8);
		EXPECT_EQ(heard(), Words());
		EXPECT_FALSE(machine->call("is_finished", 0));
		live(0.3);
		EXPECT_EQ(heard(), Words({"GaveUp"}));
		memdelete(guard);
	}
}

TEST_F(PursuitTest, LooksOneWayAndTheOther) {
	// The spot to search is where the guard already stands, so it begins to look around at once.
	const auto looking = [&](const char *p_class, bool p_falls) {
		Node *guard = creature(p_class, Variant(), "Guard");
		const bool is_flat = is_2d_node(guard);
		add_senses(guard)->set("last_known_position", is_flat ? Variant(Vector2()) : Variant(Vector3()));
		play(Array::make(make("SCSearchLastKnownAction", {{"falls", p_falls}})), {}, guard);
		return guard;
	};
	Node2D *flat = Object::cast_to<Node2D>(looking("Node2D", false));
	Node3D *deep = Object::cast_to<Node3D>(looking("CharacterBody3D", false));
	Node *side_on = looking("CharacterBody2D", true);
	live(FRAME);
	// Half a second apart: 60 degrees one way, straight ahead, 60 the other way. The one seen from
	// the side can't rotate, so it flips the side it faces, and in the middle there is none to
	// check.
	for (const auto &[degrees, left] : {std::pair(60.0, false), {0.0, false}, {-60.0, true}}) {
		live(0.5);
		EXPECT_NEAR(flat->get_rotation_degrees(), degrees, 0.5);
		EXPECT_NEAR(deep->get_rotation_degrees().y, degrees, 0.5);
		if (degrees != 0) {
			EXPECT_EQ(side_on->get_meta("tallowmere_faces_left"), Variant(left));
		}
	}
}

TEST_F(PursuitTest, ASearcherWhoIsStuckLooksAroundWhereItStands) {
	// The wall begins at 90 and the guard is 10 to each side, so it is held up at 80, far from the
	// 300 it wants to reach. It gets there after about 0.6 s.
	solid<StaticBody2D>("Wall", Vector2(100, 0), rectangle(20, 200));
	CharacterBody2D *guard = solid<CharacterBody2D>("Guard", Vector2(), rectangle(20, 20));
	add_senses(guard)->set("last_known_position", Vector2(300, 0));
	play(Array::make(suited(worlds[1], "SCSearchLastKnownAction", {{"arrived_event", "There"}})), {}, guard);
	// It doesn't give in as soon as it is blocked. Some time between 1.5 and 2 s it takes the
	// place where it stands for the place to search.
	live(1.5);
	EXPECT_EQ(heard(), Words());
	live(0.5);
	EXPECT_EQ(heard(), Words({"There"}));
}

TEST_F(PursuitTest, WhoHasNothingToSearchGivesUpAtOnce) {
	Node *guard = creature("Node2D", Vector2(), "Guard");
	// With no place to go it must not claim to have arrived: the one event is GaveUp, along with a
	// warning that tells why. The machine is freed so that the second search starts afresh.
	const auto search = [&](const char *p_warning) {
		warnings.clear();
		play(Array::make(make("SCSearchLastKnownAction", {{"arrived_event", "There"}})), {}, guard);
		live(0.1);
		EXPECT_EQ(heard(), Words({"GaveUp"}));
		ASSERT_EQ(warnings.size(), 1u);
		EXPECT_NE(warnings[0].find(p_warning), std::string::npos) << warnings[0];
		memdelete(machine);
	};
	search("Search Last Known on Machine has no Perception node under the character");
	add_senses(guard);
	search("Search Last Known on Machine: its Perception has never seen anything");
}

// ---- Everybody ----

TEST_F(PursuitTest, WhoeverHearsTheEventMayFreeEverything) {
	// The event goes out in the middle of an action's own step. Whoever listens may free the
	// target, the body or the machine, and the action has to get through the rest of that step
	// without touching what is gone.
	for (const char *kind : {"SCChaseAction", "SCFleeAction", "SCSearchLastKnownAction"}) {
		for (const int victim : {0, 1, 2}) {
			Node *body = creature("CharacterBody2D", Vector2()), *other = creature("Node2D", Vector2(1000, 0), "Other");
			Node *senses = add_senses(body);
			senses->set("target", other);
			senses->set("last_known_position", Vector2());
			// All three have their event due right away: the other is within 2000 for the chase,
			// beyond 100 for the flight, and the searcher stands on the spot it is to search.
			const Ref<Resource> action =
					make(kind, {{"stop_within", 2000}, {"safe_distance", 100}, {"arrived_event", "There"}});
			play(Array::make(action), {}, body);
			Node *victims[] = {other, body, machine};
			int events = 0;
			// Connected for one event, since a second one would free the same node twice.
			machine->connect("event_sent", doing([&] {
				events++;
				memdelete(victims[victim]);
			}),
					Object::CONNECT_ONE_SHOT);
			live(0.2);
			EXPECT_EQ(events, 1) << kind;
			// The pointers may dangle by now, so what is left is looked up by name.
			for (const char *left : {"Creature", "Other"}) {
				if (Node *node = root->get_node_or_null(left)) {
					memdelete(node);
				}
			}
		}
	}
}

} // namespace
