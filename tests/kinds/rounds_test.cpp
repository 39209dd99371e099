// Wander and Patrol.
#include "creature_stage.h"
#include "inspected.h"

#include <godot_cpp/classes/navigation_polygon.hpp>
#include <godot_cpp/classes/navigation_region2d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>

using namespace stage;

namespace {

// Plays patrol and wander actions on live machines, in 2D and 3D worlds, and checks them by what
// can be seen from outside: events, variables, positions and warnings. The usual path is to lay a
// route with markers, build an action with patrol, play it on a body and let some time pass, then
// have reached turn the events into a short string of marker numbers. Reading the events also uses
// them up, so each look covers what came since the last one. Nodes stay in the tree between loop
// rounds unless a test frees them, which is why many rounds end in memdelete.
class RoundsTest : public CreatureStage {
protected:
	// These go to the action's order setting as bare numbers, so their positions count: LOOP is 0,
	// PING_PONG 1 and ONCE 2.
	enum Order { LOOP, PING_PONG, ONCE };

	/// Markers on a line, a metre apart, in the group "route".
	std::vector<Node *> markers(const World &p_world, int p_count) {
		std::vector<Node *> all;
		for (int i = 0; i < p_count; i++) {
			// Names count from 1 while the places and the progress variable count from 0, so
			// progress 2 belongs to Marker3.
			const std::string name = "Marker" + std::to_string(i + 1);
			// A metre of 1 tells the 3D world from the 2D ones, whose metre is a number of pixels.
			all.push_back(creature(p_world.metre == 1 ? "Node3D" : "Node2D", p_world.place(i), name.c_str()));
			all.back()->add_to_group("route");
		}
		return all;
	}
	Ref<Resource> patrol(const World &p_world, const Settings &p_settings = {}) {
		return suited(p_world, "SCPatrolAction",
				{{"route_group", "route"}, {"reached_event", "At"}, {"arrive_within", 0.1}, {"speed", 10},
						{"wait_at_each", 0}},
				p_settings);
	}
	/// The numbers of the markers that it reached.
	std::string reached() {
		// Gives one character for each event, in order: the digit behind "Marker", or "!" for an
		// event that names no marker, such as the one that ends a ONCE round. A single digit is
		// read, so Marker10 would show as 1.
		std::string numbers;
		for (const std::string &event : heard()) {
			const size_t at = event.find("Marker");
			numbers += at == std::string::npos ? "!" : event.substr(at + 6, 1);
		}
		return numbers;
	}
};

TEST_F(RoundsTest, SayWhatTheyDo) {
	// The third path is empty on purpose, as it is in a list whose last entry nobody has filled in
	// yet. The summary has to show a placeholder for it.
	const Variant one = Array::make(NodePath("../Gate")),
				  three = Array::make(NodePath("../Gate"), NodePath("../Well"), NodePath());
	expect_summaries({{"SCWanderAction", {}, "Wander within 8"}, {"SCPatrolAction", {}, "No markers to patrol yet"},
			{"SCPatrolAction", {{"route_group", "route"}}, "Patrol the route markers"},
			{"SCPatrolAction", {{"route_group", "route"}, {"route_group_variable", "my route"}},
					"Patrol the markers in [my route]"},
			{"SCPatrolAction", {{"points", one}, {"route_group", "route"}}, "Patrol Gate"},
			{"SCPatrolAction", {{"points", three}, {"order", PING_PONG}}, "Patrol Gate, Well and (pick one) and back"},
			{"SCPatrolAction", {{"points", one}, {"order", ONCE}}, "Patrol Gate once"}});
	const Ref<Resource> patrol = make("SCPatrolAction", {{"reached_event", "PatrolDone"}});
	EXPECT_EQ(patrol->call("variables_written"), Variant(PackedStringArray({"patrol point", "patrol point_step"})));
	EXPECT_EQ(patrol->call("events_sent"), Variant(PackedStringArray({"PatrolDone"})));
	// The name stays in the list once, though a ONCE round now has two occasions to send it:
	// reaching a marker and the end. Clearing reached_event below leaves the second one.
	patrol->set("order", ONCE);
	EXPECT_EQ(patrol->call("events_sent"), Variant(PackedStringArray({"PatrolDone"})));
	patrol->set("reached_event", "");
	// Without a progress variable the step variable goes too, as its name is made from it.
	patrol->set("progress_variable", "");
	EXPECT_EQ(patrol->call("events_sent"), Variant(PackedStringArray({"PatrolDone"})));
	EXPECT_EQ(patrol->call("variables_written"), Variant(PackedStringArray()));
}

// ---- Patrol ----

TEST_F(RoundsTest, GoesRoundInEveryOrder) {
	struct Case {
		int order;
		Variant progress;
		Variant step;
		const char *reached;
	};
	// Progress 7 is beyond three markers and is cut to the last index, 2, so the round starts with
	// 3; wrapping it round would give index 1 and start with 2. PING_PONG at index 2 with step 1
	// has nowhere further to go and turns back: 3, 2, 1, 2. LOOP and ONCE don't care for a stored
	// step of -1.
	const Case cases[] = {{LOOP, 0, Variant(), "1231231"}, {PING_PONG, 0, Variant(), "1232123"},
			{ONCE, 0, Variant(), "123!"},
			// As an earlier round left them, or a designer declared them.
			{LOOP, 1, -1, "2312312"}, {ONCE, 1, -1.0, "23!"}, {LOOP, 0, 0, "1231231"}, {PING_PONG, 2, 1, "3212321"},
			{LOOP, 7, Variant(), "3123123"}, {PING_PONG, 1.0, 1e300, "2"}};
	for (const World &world : worlds) {
		const std::vector<Node *> route = markers(world, 3);
		for (const Case &each : cases) {
			Node *guard = creature(world.body, world.place(0), "Guard");
			Settings variables = {{"patrol point", each.progress}};
			// A nil step means that the variable isn't declared at all, which is another case than
			// a declared 0.
			if (each.step.get_type() != Variant::NIL) {
				variables.push_back({"patrol point_step", each.step});
			}
			play(Array::make(patrol(world, {{"order", each.order}})), variables, guard);
			// Seven arrivals of a LOOP cover 1 + 1 + 2 + 1 + 1 + 2 = 8 gaps between markers, as
			// the guard starts on the first one.
			live(1.5);
			// Compares as many characters as the case gives, so the last case, "2", checks just
			// the first arrival.
			EXPECT_EQ(reached().substr(0, 7).substr(0, strlen(each.reached)), each.reached) << world.name;
			// A designer may have declared the progress as a float. Writing it back must not turn
			// it into an integer, nor the other way round.
			EXPECT_EQ(value("patrol point").get_type(), each.progress.get_type());
			memdelete(guard);
		}
		for (Node *marker : route) {
			memdelete(marker);
		}
	}
}

TEST_F(RoundsTest, APlatformGoesItsRoundToo) {
	for (const World &world : worlds) {
		const std::vector<Node *> route = markers(world, 3);
		// An animatable body has no move_and_slide of its own as a character body has, so it has
		// to be moved in another way and still arrive in the same order.
		Node *lift = creature(world.metre == 1 ? "AnimatableBody3D" : "AnimatableBody2D", world.place(0), "Lift");
		play(Array::make(patrol(world)), {}, lift);
		live(1.5);
		EXPECT_EQ(reached().substr(0, 7), "1231231") << world.name;
		memdelete(lift);
		for (Node *marker : route) {
			memdelete(marker);
		}
	}
}

TEST_F(RoundsTest, AGuardWhoBrokeOffGoesOnToTheSameMarker) {
	const World &world = worlds[1];
	markers(world, 3);
	Node *guard = creature(world.body, world.place(0), "Guard");
	play_states(Array::make(state("Round", Array::make(patrol(world, {{"wait_at_each", 0.2}})),
									Array::make(transition("Noise", "Look"))),
						state("Look", Array(), Array::make(transition("Back", "Round")))),
			{}, guard);
	live(0.6);
	EXPECT_EQ(reached(), "12");
	machine->call("send_event", "Noise");
	live(0.1);
	// Back on Marker1, two metres from where he was going. A round that began anew or took the
	// nearest marker would report 1 now.
	set_node_position(guard, world.place(0));
	machine->call("send_event", "Back");
	// Drops what was heard up to here, so the check below sees the second visit to the state
	// alone. Its half second is enough for the way to 3 but not for the next arrival after it.
	heard();
	live(0.5);
	EXPECT_EQ(reached(), "3");
}

TEST_F(RoundsTest, AGuardWhoLooksAroundAtAMarkerGoesOnToTheNext) {
	struct Case {
		int order;
		const char *reached;
	};
	for (const World &world : worlds) {
		const std::vector<Node *> route = markers(world, 3);
		for (const Case &each : {Case{LOOP, "123123"}, {PING_PONG, "123212"}, {ONCE, "123!"}}) {
			SCOPED_TRACE(std::string(world.name) + " order " + std::to_string(each.order));
			Node *guard = creature(world.body, world.place(0), "Guard");
			// The reached event leaves the state at once, so the wait of 0.1 is cut short each
			// time. Progress must have moved on by then, or he would report the same marker for
			// ever.
			const Ref<Resource> round = patrol(world, {{"order", each.order}, {"wait_at_each", 0.1}});
			play_states(Array::make(state("Round", Array::make(round),
											Array::make(transition("At", "Look"), transition("FINISHED", "Home"))),
								state("Look", Array::make(make("SCWaitAction", {{"seconds", 0.05}})),
										Array::make(transition("FINISHED", "Round"))),
								state("Home", Array())),
					{}, guard);
			live(2);
			EXPECT_EQ(reached().substr(0, 6), each.reached);
			if (each.order == ONCE) {
				EXPECT_EQ(machine->get("current_state").stringify(), "Home");
				// Index 2 is Marker3, the last of three, so breaking off at the last marker
				// doesn't push the progress beyond the end.
				EXPECT_EQ(value("patrol point"), Variant(2.0)) << "as after a round without looks";
			}
			memdelete(guard);
		}
		for (Node *marker : route) {
			memdelete(marker);
		}
	}
}

TEST_F(RoundsTest, MarkersBelowTheGuardStayWhereTheyWere) {
	for (const World &world : worlds) {
		SCOPED_TRACE(world.name);
		Node *guard = creature(world.body, world.place(5), "Guard");
		for (const double side : {-1.0, 1.0}) {
			Node *marker = creature(world.metre == 1 ? "Node3D" : "Node2D", world.place(5 + side), "Marker");
			// Reparenting keeps the global place, so the markers still stand at 4 and 6, but from
			// now on they move along with the guard.
			marker->reparent(guard);
			marker->add_to_group("route");
		}
		play_states(Array::make(state("Round", Array::make(patrol(world)), Array::make(transition("Noise", "Look"))),
							state("Look", Array(), Array::make(transition("Back", "Round")))),
				{}, guard);
		live(1);
		machine->call("send_event", "Noise");
		// Takes the markers along to 7 and 9 or thereabouts. The round has to keep the places it
		// found when it was first walked, which are 4 and 6.
		set_node_position(guard, world.place(8));
		machine->call("send_event", "Back");
		live(1);
		double nearest = 100, furthest = 0;
		for (int tick = 0; tick < 60; tick++) {
			physics();
			const Variant place = node_position(guard);
			// Divided by the metre, places in pixels and in metres can be held against the same
			// numbers.
			const double right = (world.metre == 1 ? to_vector3(place).x : to_vector2(place).x) / world.metre;
			nearest = std::min(nearest, right);
			furthest = std::max(furthest, right);
		}
		EXPECT_NEAR(nearest, 4, 0.2);
		EXPECT_NEAR(furthest, 6, 0.2);
		memdelete(guard);
	}
}

TEST_F(RoundsTest, GuardsWhoMeetTurnRound) {
	std::vector<Node *> homes = markers(worlds[1], 2);
	set_node_position(homes[1], worlds[1].place(6));
	std::vector<Node *> guards;
	for (const int i : {0, 1}) {
		guards.push_back(solid<CharacterBody2D>("Guard", node_position(homes[i]), rectangle(24, 32)));
		// Each starts at his own home with the other's as his goal, index 1 - i, so they walk into
		// each other half way.
		play(Array::make(patrol(worlds[1], {{"speed", 2}, {"arrive_within", 0.5}})), {{"patrol point", 1 - i}},
				guards[i]);
	}
	int times_home[] = {0, 0};
	bool is_away[] = {false, false};
	for (int step = 0; step < 100; step++) {
		live(0.1);
		for (const int i : {0, 1}) {
			const double distance = apart(worlds[1], guards[i], homes[i]);
			// Counts a homecoming once: he must have been more than 2 away and then come closer
			// than 1. Distances 2.5, 0.9, 1.5, 0.8 make one, since 1.5 doesn't count as away
			// again. The count has to come before is_away is renewed.
			times_home[i] += is_away[i] && distance < 1 ? 1 : 0;
			is_away[i] = distance > 2 || (is_away[i] && distance >= 1);
		}
	}
	EXPECT_GE(std::min(times_home[0], times_home[1]), 2);
}

TEST_F(RoundsTest, TurnsBackAtTheEdgeOfItsFloor) {
	// The floor reaches from -100 to 100 and the markers stand at 500 and -500, so neither can be
	// reached. In 3D it is 3 against 50.
	solid<StaticBody2D>("Floor", Vector2(0, 20), rectangle(200, 20));
	solid<StaticBody3D>("Ground", Vector3(0, -1, 0), box(Vector3(6, 1, 6)));
	creature("Node2D", Vector2(500, 0), "Marker1");
	creature("Node2D", Vector2(-500, 0), "Marker2");
	creature("Node3D", Vector3(50, 0, 0), "Marker3");
	creature("Node3D", Vector3(-50, 0, 0), "Marker4");
	const auto round = [&](const char *p_a, const char *p_b, double p_speed, double p_interval) {
		const Variant points = Array::make(NodePath(String("/root/") + p_a), NodePath(String("/root/") + p_b));
		return Array::make(make("SCPatrolAction",
				{{"points", points}, {"speed", p_speed}, {"reached_event", "At"}, {"update_interval", p_interval}}));
	};
	for (const auto &[interval, start] : {std::pair(0.0, 0.0f), {0.25, 0.0f}, {0.25, 0.3f}, {0.25, -0.45f}}) {
		SCOPED_TRACE(testing::Message() << interval << " from " << start);
		Node *flat = solid<CharacterBody2D>("Guard", Vector2(start * 32, 0), rectangle(20, 20));
		Node *deep = solid<CharacterBody3D>("Guard", Vector3(start, 0, 0), box(Vector3(1, 1, 1)));
		Node *first = play(round("Marker1", "Marker2", 200, interval), {}, flat);
		play(round("Marker3", "Marker4", 6, interval), {}, deep);
		for (int i = 0; i < 100; i++) {
			live(0.1);
			// Half the guard's width beyond the edge, 100 + 10, is where he would lose the floor;
			// in 3D that is 3 + 0.5.
			ASSERT_LT(std::abs(to_vector2(node_position(flat)).x), 110);
			ASSERT_LT(std::abs(to_vector3(node_position(deep)).x), 3.5);
		}
		// An edge counts as an arrival, so the markers come in turn. The events are read from the
		// current machine, which is the one played last; the flat one has to be put in its place
		// for the next check.
		EXPECT_EQ(reached().substr(0, 3), "343");
		machine = first;
		EXPECT_EQ(reached().substr(0, 3), "121");
		memdelete(flat);
		memdelete(deep);
	}
}

TEST_F(RoundsTest, WalksToAndFroOnAPlatformOfAFewTiles) {
	ground(worlds[0], -5, 5);
	CharacterBody2D *guard = solid<CharacterBody2D>("Guard", Vector2(0, -8), rectangle(14, 16));
	for (const float side : {-20.0f, 20.0f}) {
		creature("Node2D", Vector2(side, -8), "Marker")->add_to_group("route");
	}
	const Ref<Resource> round = make("SCPatrolAction", {{"route_group", "route"}, {"wait_at_each", 0}});
	// This action comes from make and not from suited, so it has to be told to take the measures
	// for 2D by itself.
	round->call("suit_2d");
	play(Array::make(round), {}, guard);
	live(1);
	float left = 100, right = -100;
	for (int tick = 0; tick < 120; tick++) {
		physics();
		left = std::min(left, guard->get_position().x);
		right = std::max(right, guard->get_position().x);
	}
	// The markers are 40 apart. More than 30 leaves some room for stopping short of them, but not
	// for turning round in the middle.
	EXPECT_GT(right - left, 30);
}

TEST_F(RoundsTest, SaysWhatIsMissingAndEnds) {
	Node *guard = creature("Node2D", Vector2(), "Guard");
	Node *marker = creature("Node2D", Vector2(500, 0), "Marker1");
	const Variant points = Array::make(NodePath("/root/Marker1"), NodePath("/root/Gone"));
	const auto complaint = [&](const Settings &p_settings, const Settings &p_variables = {}) {
		warnings.clear();
		play(Array::make(make("SCPatrolAction", p_settings)), p_variables, guard);
		live(0.2);
		EXPECT_TRUE(machine->call("is_finished", 0));
		memdelete(machine);
		// Gives the warning if there was exactly one and otherwise their number as text, so a
		// search for words fails on silence as well as on a repeated complaint.
		return warnings.size() == 1 ? warnings[0] : std::to_string(warnings.size());
	};
	EXPECT_NE(complaint({}).find("Patrol on Machine has no round to walk."), std::string::npos);
	EXPECT_NE(
			complaint({{"route_group", "nobody"}}).find("Patrol on Machine has no round to walk."), std::string::npos);
	// Progress 5 is cut to the last index, 1, which is the path that leads nowhere. The message
	// counts from 1 and says marker 2.
	EXPECT_NE(complaint({{"points", points}}, {{"patrol point", 5}}).find("marker 2 of its round is missing"),
			std::string::npos);

	// A marker that goes while the guard is on his way to it.
	warnings.clear();
	play(Array::make(make("SCPatrolAction", {{"points", points}})), {}, guard);
	live(0.1);
	EXPECT_FALSE(machine->call("is_finished", 0));
	memdelete(marker);
	live(0.1);
	EXPECT_TRUE(machine->call("is_finished", 0));
	// One warning, although by now both points of the round are gone.
	EXPECT_EQ(warnings.size(), 1u);
}

TEST_F(RoundsTest, WhoHearsOfAMarkerMayFreeEverything) {
	for (const int victim : {0, 1, 2}) {
		const std::vector<Node *> route = markers(worlds[1], 1);
		Node *guard = creature("CharacterBody2D", Vector2(), "Guard");
		play(Array::make(patrol(worlds[1], {{"order", ONCE}})), {}, guard);
		Node *const victims[] = {route[0], guard, machine};
		// The victim is freed in the midst of the signal, while the action is still at work.
		// Nothing is expected afterwards but that the program goes on.
		machine->connect("event_sent", doing([&] { memdelete(victims[victim]); }), Object::CONNECT_ONE_SHOT);
		live(0.2);
		// Looks the rest up by name, as the pointers from above may belong to what was just freed.
		for (const char *left : {"Marker1", "Guard"}) {
			if (Node *node = root->get_node_or_null(left)) {
				memdelete(node);
			}
		}
	}
}

// ---- Wander ----

TEST_F(RoundsTest, StrollsNearHomeWithRests) {
	for (const World &world : worlds) {
		for (const bool turns : {true, false}) {
			SCOPED_TRACE(std::string(world.name) + (turns ? " turning" : ""));
			Node *home = creature(world.metre == 1 ? "Node3D" : "Node2D", world.place(0), "Home");
			Node *villager = creature(world.body, world.place(0), "Villager");
			const Ref<Resource> wander = suited(world, "SCWanderAction",
					{{"home_path", NodePath("/root/Home")}, {"radius", 3}, {"speed", 3}, {"turn_to_face", turns}});
			play(Array::make(wander), {}, villager);
			live(1.9);
			// A rest comes before the first stroll, so he hasn't stirred yet.
			EXPECT_EQ(apart(world, villager, home), 0);
			double furthest = 0;
			int rests = 0;
			Variant before;
			for (int i = 0; i < 300; i++) {
				live(0.1);
				furthest = std::max(furthest, apart(world, villager, home));
				// An unchanged place counts as rest. In the first round nothing is held for
				// comparison, so that one can't count.
				rests += node_position(villager) == before;
				before = node_position(villager);
			}
			EXPECT_GT(furthest, 1);
			EXPECT_LE(furthest, 3);
			EXPECT_GT(rests, 150);
			EXPECT_LT(rests, 290);
			EXPECT_EQ(machine->call("is_resting", 0), Variant(!turns && !std::string(world.body).starts_with("Char")));
			memdelete(villager);
			memdelete(home);
		}
	}
}

/// From the edge where a stroll has ended, the next one leads elsewhere. Seldom, nine draws in a row lie beyond it.
TEST_F(RoundsTest, AWandererOnASmallPlatformRestsNoLongerThanElsewhere) {
	for (const World &world : {worlds[0], worlds[2]}) {
		SCOPED_TRACE(world.name);
		Node *platform = block<StaticBody2D, StaticBody3D>(world, "Platform", 0, -1, Vector2(3, 1), 3);
		Node *goat = somebody(world, "Goat", 0);
		play(Array::make(suited(world, "SCWanderAction",
					 {{"speed", 3}, {"pause_for", 0.2}, {"random_extra_pause", 0}, {"turn_to_face", false}})),
				{}, goat);
		int strolls = 0, long_rests = 0, rest = 0;
		for (int tick = 0; tick < 3600; tick++) {
			const Variant before = node_position(goat);
			physics();
			const bool stands = node_position(goat) == before;
			strolls += !stands && rest > 0;
			// A rest is counted as long when it reaches 20 ticks, and once, however long it goes
			// on. The pause of 0.2 seconds is 12 ticks at 60 a second, so 20 means that several
			// draws found no place to go.
			rest = stands ? rest + 1 : 0;
			long_rests += rest == 20;
		}
		EXPECT_GT(strolls, 40);
		EXPECT_LT(long_rests, 3);
		memdelete(goat);
		memdelete(platform);
	}
}

TEST_F(RoundsTest, AWandererWhoIsThereFirstStillKeepsToTheMesh) {
	// The village and its ground come into the tree together.
	Ref<NavigationPolygon> ground;
	ground.instantiate();
	ground->set_vertices({Vector2(), Vector2(400, 0), Vector2(400, 20), Vector2(0, 20)});
	ground->add_polygon({0, 1, 2, 3});
	Node2D *village = memnew(Node2D), *villager = memnew(Node2D);
	villager->set_position(Vector2(200, 10));
	// The villager is added before the region, so his machine begins when the map doesn't know the
	// mesh yet.
	village->add_child(villager);
	NavigationRegion2D *region = memnew(NavigationRegion2D);
	region->set_navigation_polygon(ground);
	village->add_child(region);
	const Ref<Resource> wander = suited(worlds[1], "SCWanderAction",
			{{"radius", 6}, {"speed", 6}, {"turn_to_face", false}, {"pause_for", 0}, {"random_extra_pause", 0}});
	new_machine({{"states", Array::make(state("Out", Array::make(wander)))}});
	machine->set("initial_state", Array(machine->get("states"))[0]);
	villager->add_child(machine);
	root->add_child(village);
	float furthest = 0;
	for (int i = 0; i < 200; i++) {
		live(0.1);
		const Vector2 place = villager->get_position();
		// The mesh is 20 high. A stroll drawn without it would soon lead out of this strip, as the
		// radius is far larger.
		ASSERT_TRUE(place.y > -0.1f && place.y < 20.1f) << place.y;
		furthest = std::max(furthest, std::abs(place.x - 200));
	}
	EXPECT_GT(furthest, 60);
	EXPECT_FALSE(machine->call("is_resting", 0));
}

TEST_F(RoundsTest, AScriptCanChooseThePlaces) {
	const Ref<Resource> wander = scripted("extends SCWanderAction\n"
										  "@warning_ignore(\"native_method_override\")\n"
										  "func _somewhere(body, home):\n\treturn home + Vector2(100, 0)\n");
	wander->set("pause_for", 0);
	wander->set("speed", 200);
	for (const bool turns : {true, false}) {
		wander->set("turn_to_face", turns);
		Node2D *villager = creature<Node2D>("Node2D", Vector2());
		play(Array::make(wander), {}, villager);
		live(1);
		// A second at speed 200 would be enough for twice the way. Stopping at 100 shows that home
		// stays where he began and doesn't follow him.
		EXPECT_NEAR(villager->get_position().x, 100, 1) << turns;
		memdelete(villager);
	}
}

TEST_F(RoundsTest, WithoutAHomeItStaysAndSaysSo) {
	Node2D *villager = creature<Node2D>("Node2D", Vector2());
	play(Array::make(make("SCWanderAction", {{"home_path", NodePath("/root/Gone")}, {"pause_for", 0}})), {}, villager);
	live(0.5);
	EXPECT_EQ(villager->get_position(), Vector2());
	// The pause is 0, so the home is wanted again and again in this half second, but the complaint
	// comes once.
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_NE(warnings[0].find("Wander on Machine: the node named in Home was not found"), std::string::npos);
}

TEST_F(RoundsTest, AWholeSwarmThatFloatsIsToldOfOnceWithWhatComesOfIt) {
	const Ref<Resource> swarm =
			design(Array::make(state("Out", Array::make(make("SCWanderAction")), Array::make(transition("rain", "In"))),
					state("In", Array::make(make("SCWanderAction")))));
	for (const char *name : {"Ant", "Wasp", "Bee"}) {
		auto *body = creature<CharacterBody2D>("CharacterBody2D", Vector2(), name);
		body->set_motion_mode(CharacterBody2D::MOTION_MODE_FLOATING);
		play_template(swarm, body);
	}
	live(0.1);
	// Goes to the machine played last. Its second state holds another wander action, so the one
	// warning has to hold across bodies and across actions.
	machine->call("send_event", "rain");
	live(0.1);
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_NE(warnings[0].find("Ant has its Motion Mode set to Floating"), std::string::npos) << warnings[0];
	EXPECT_NE(warnings[0].find("it strolls only left and right"), std::string::npos) << warnings[0];
}

} // namespace
