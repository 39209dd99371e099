// Keep Distance, Strafe Around and Keep Apart.
#include "creature_stage.h"

#include "sc_action.h"

using namespace stage;

namespace {

// Checks the actions that keep a creature in a band of distances, lead it round a target or push
// it off its neighbours, in flat and in deep worlds. Usually sheep_of puts the target at place(0),
// wolf_beside starts the actions on a wolf some metres away, live lets time pass, and apart and
// angle_of measure the outcome. Distances and speeds are thought of in metres and suited to each
// world, so one set of numbers serves them all. Rounds of a loop free their creatures, so that
// names and neighbours don't carry over into the next. These two numbers are the values of the
// setting "way".
constexpr int CLOCKWISE = 1, ANTICLOCKWISE = 2;

class CirclingTest : public CreatureStage {
protected:
	// The side-on world, worlds[0], has no name here and is taken by its index where it is needed.
	static constexpr const World &from_above = worlds[1], &in_space = worlds[2];

	/// Starts the actions on a new wolf this many metres away from the sheep.
	Node *wolf_beside(const World &p_world, Node *p_sheep, double p_metres, const Array &p_actions) {
		Node *wolf = creature(p_world.body, p_world.place(p_metres), "Wolf");
		play(p_actions, {{"sheep", p_sheep}}, wolf);
		return wolf;
	}
	Node *sheep_of(const World &p_world) {
		return creature(p_world.metre == 1 ? "Node3D" : "Node2D", p_world.place(0), "Sheep");
	}
	/// How far it has gone round, in degrees, clockwise as seen from above.
	static double angle_of(const Node *p_node) {
		// Measured round the origin, so it tells the way round the sheep only while the sheep
		// stands at place(0).
		const Variant place = node_position(p_node);
		const Vector3 deep = to_vector3(place);
		// The y axis points down in 2D, so angles grow clockwise: (1, 0) is 0 degrees and (0, 1)
		// is 90. Taking x and z in 3D gives the same sense from above.
		const Vector2 flat = place.get_type() == Variant::VECTOR3 ? Vector2(deep.x, deep.z) : to_vector2(place);
		return Math::rad_to_deg((double)flat.angle());
	}
};

TEST_F(CirclingTest, SayWhatTheyDo) {
	expect_summaries(
			{{"SCKeepDistanceAction", {}, "Keep 2 to 3.5 away"}, {"SCStrafeAroundAction", {}, "Circle it at 2.5"},
					{"SCStrafeAroundAction", {{"radius", 4}}, "Circle it at 4 out"},
					{"SCKeepApartAction", {}, "Keep 1.6 clear of the enemies"}});
}

TEST_F(CirclingTest, OnlyCharactersCanBeMovedThisWay) {
	for (const char *kind : {"SCKeepDistanceAction", "SCStrafeAroundAction"}) {
		warnings.clear();
		Node *crate = creature("Node2D", Vector2(500, 0), "Crate");
		play(Array::make(make(kind, {{"target_variable", "sheep"}})), {{"sheep", root->get_child(0)}}, crate);
		// The target changes while the action runs, even to the crate itself, and still there is
		// just one complaint.
		set_value("sheep", crate);
		live(0.2);
		EXPECT_EQ(node_position(crate), Variant(Vector2(500, 0)));
		ASSERT_EQ(warnings.size(), 1u);
		// The message starts with the action's own title, so only the part that both kinds share
		// is looked for.
		EXPECT_NE(warnings[0].find(" on Machine: Crate is not a character body"), std::string::npos) << warnings[0];
		memdelete(crate);
	}
}

TEST_F(CirclingTest, WhoeverHangsOnARopeStandsUpright) {
	const World &side_on = worlds[0];
	for (const char *kind : {"SCKeepDistanceAction", "SCStrafeAroundAction"}) {
		creature("Node2D", Vector2(40, -150), "Hook");
		Node *sheep = creature("Node2D", Vector2(300, 150), "Sheep");
		Node *wolf = wolf_beside(side_on, sheep, 0,
				Array::make(make("SCSwingAction", {{"point_path", NodePath("/root/Hook")}}),
						suited(side_on, kind, {{"target_variable", "sheep"}})));
		live(0.5);
		EXPECT_EQ(wolf->get("rotation"), Variant(0.0)) << kind;
		for (const char *name : {"Hook", "Sheep", "Wolf"}) {
			// The swing finds its hook by path, so the old one must be gone before the next round
			// adds another; Godot would rename a second node of the same name.
			memdelete(root->get_node_or_null(NodePath(name)));
		}
	}
}

// ---- Keep Distance ----

TEST_F(CirclingTest, ClosesInBacksOffAndSettles) {
	for (const World &world : worlds) {
		// Only character bodies can be moved by this action, as the test of the crate shows, so
		// other worlds are passed over.
		if (!std::string(world.body).starts_with("Char")) {
			continue;
		}
		SCOPED_TRACE(world.name);
		Node *sheep = sheep_of(world);
		const Ref<Resource> keep = suited(world, "SCKeepDistanceAction", {{"target_variable", "sheep"}, {"spread", 0}});
		Node *wolf = wolf_beside(world, sheep, 8, Array::make(keep));
		// The action doesn't hold up its state: it counts as finished before the wolf has come
		// anywhere near.
		EXPECT_TRUE(machine->call("is_finished", 0));
		live(1);
		// At 3 metres a second the wolf comes from 8 to 5 in the first second, still outside the
		// band, so nothing has been sent.
		EXPECT_NEAR(apart(world, wolf, sheep), 5, 0.05);
		EXPECT_EQ(heard(), Words());
		live(1);
		// Another full second would bring it to 2, but it halts at the outer edge of the band,
		// after half a second.
		EXPECT_NEAR(apart(world, wolf, sheep), 3.5, 0.05);
		EXPECT_EQ(heard().size(), 1u);
		// The wolf stands at 3.5, now only 0.5 from the sheep. It backs off to the inner edge, 2
		// away, which takes 1.5 metres or half a second.
		set_node_position(sheep, world.place(3));
		live(1.2);
		EXPECT_NEAR(apart(world, wolf, sheep), 2, 0.05);
		// What was heard is handed over only once, so this is a new event: settling is told again
		// after the wolf had to move.
		EXPECT_EQ(heard().size(), 1u);
		memdelete(wolf);
		memdelete(sheep);
	}
}

// Else a knife thrower in a corner would never strike again.
TEST_F(CirclingTest, WhoeverHasHisBackToAWallHasSettled) {
	Node *sheep = sheep_of(from_above), *wolf = solid<CharacterBody2D>("Wolf", Vector2(32, 0), circle(8));
	// The wolf's edge is at 40 and the wall begins at 52, so it can back off by 12 at most and
	// never reaches the inner edge of the band. The event has to come all the same.
	solid<StaticBody2D>("Wall", Vector2(62, 0), rectangle(20, 400));
	play(Array::make(suited(from_above, "SCKeepDistanceAction", {{"target_variable", "sheep"}, {"spread", 0}})),
			{{"sheep", sheep}}, wolf);
	live(1);
	EXPECT_LT(apart(from_above, wolf, sheep), 2);
	EXPECT_EQ(heard().size(), 1u);
}

TEST_F(CirclingTest, FollowsWhoIsSlowerWithoutStopping) {
	for (const World &world : {from_above, in_space}) {
		SCOPED_TRACE(world.name);
		Node *sheep = sheep_of(world);
		Node *wolf = wolf_beside(world, sheep, 4,
				Array::make(suited(world, "SCKeepDistanceAction", {{"target_variable", "sheep"}, {"spread", 0}})));
		// The wolf can do 3.
		EXPECT_EQ(stops_behind_who_walks_on(world, wolf, sheep), 0);
		// Trailing the sheep counts as settled once; it isn't told again and again while both
		// walk.
		EXPECT_EQ(heard().size(), 1u);
		memdelete(wolf);
		memdelete(sheep);
	}
}

TEST_F(CirclingTest, EachKeepsADistanceOfItsOwn) {
	Node *sheep = sheep_of(from_above);
	// All ten wolves use this one resource, so the distance that each draws can't be kept in the
	// resource's settings.
	const Ref<Resource> keep =
			suited(from_above, "SCKeepDistanceAction", {{"target_variable", "sheep"}, {"spread", 4}});
	double nearest = 100, furthest = 0;
	for (int i = 0; i < 10; i++) {
		Node *wolf = wolf_beside(from_above, sheep, 10, Array::make(keep));
		live(3);
		nearest = std::min(nearest, apart(from_above, wolf, sheep));
		furthest = std::max(furthest, apart(from_above, wolf, sheep));
		memdelete(wolf);
	}
	// Coming from outside, a wolf halts at its outer edge: 3.5 plus something between 0 and the
	// spread of 4, so from 3.5 to 7.5, with a little slack below.
	EXPECT_GE(nearest, 3.4);
	EXPECT_LE(furthest, 7.5);
	EXPECT_GT(furthest - nearest, 2);
}

// ---- Strafe Around ----

TEST_F(CirclingTest, CirclesTheWayThatWasPicked) {
	for (const World &world : {from_above, in_space}) {
		// The second number is the sign that angle_of should give for that way round.
		for (const auto &[way, turn] : {std::pair(CLOCKWISE, 1.0), {ANTICLOCKWISE, -1.0}}) {
			SCOPED_TRACE(std::string(world.name) + std::to_string(way));
			Node *sheep = sheep_of(world);
			// The wolf starts on the ring already, so the whole second goes into circling. The
			// ring is 2 * pi * 4 = 25.1 metres long, and 2.5 of them make 35.8 degrees.
			const Ref<Resource> strafe = suited(world, "SCStrafeAroundAction",
					{{"target_variable", "sheep"}, {"way", way}, {"radius", 4}, {"change_direction_every", 0}});
			Node *wolf = wolf_beside(world, sheep, 4, Array::make(strafe));
			live(1);
			// 2.5 m/s on a ring of 25 m.
			EXPECT_NEAR(angle_of(wolf), turn * 36, 2);
			EXPECT_NEAR(apart(world, wolf, sheep), 4, 0.2);
			memdelete(wolf);
			memdelete(sheep);
		}
	}
}

TEST_F(CirclingTest, KeepsToItsRingWithoutTrembling) {
	for (const World &world : {from_above, in_space}) {
		Node *sheep = sheep_of(world);
		const Ref<Resource> strafe = suited(world, "SCStrafeAroundAction",
				{{"target_variable", "sheep"}, {"radius", 3}, {"speed", 6}, {"change_direction_every", 0}});
		Node *wolf = wolf_beside(world, sheep, 4, Array::make(strafe));
		live(3);
		for (int tick = 0; tick < 20; tick++) {
			const double before = apart(world, wolf, sheep);
			physics();
			// Compared with the tick before and not with the radius: a steady offset from the ring
			// is allowed, a wobble of more than 3 millimetres isn't.
			ASSERT_NEAR(apart(world, wolf, sheep), before, 0.003) << world.name;
		}
		memdelete(wolf);
		memdelete(sheep);
	}
}

TEST_F(CirclingTest, TurnsRoundAfterAWhile) {
	Node *sheep = sheep_of(from_above);
	// Without random extra time the turns fall at 1, 2 and 3 seconds, which the checks below count
	// on.
	const Ref<Resource> strafe = suited(from_above, "SCStrafeAroundAction",
			{{"target_variable", "sheep"}, {"way", CLOCKWISE}, {"change_direction_every", 1}, {"random_extra", 0}});
	Node *wolf = wolf_beside(from_above, sheep, 4, Array::make(strafe));
	live(0.9);
	EXPECT_GT(angle_of(wolf), 25);
	live(1.1);
	// One second there and one second back cancel out.
	EXPECT_NEAR(angle_of(wolf), 0, 3);
	live(1);
	// At 2.5 metres a second on a ring of 2.5 it does about 57 degrees a second. Had it missed the
	// second turn, it would be near -57 by now.
	EXPECT_GT(angle_of(wolf), -3) << "and back again";
	live(0.5);
	EXPECT_GT(angle_of(wolf), 5);
}

TEST_F(CirclingTest, ThePackStaysInItsBandWhileItCircles) {
	for (const World &world : {from_above, in_space}) {
		// Both actions steer the same body, and the outcome mustn't depend on which of them comes
		// first in the state.
		for (const bool strafes_first : {true, false}) {
			SCOPED_TRACE(std::string(world.name) + (strafes_first ? ", strafing first" : ""));
			Node *sheep = sheep_of(world);
			const Ref<Resource> keep =
					suited(world, "SCKeepDistanceAction", {{"target_variable", "sheep"}, {"spread", 0}});
			// The default ring of 2.5 lies inside the band from 2 to 3.5, so the two actions can
			// agree.
			const Ref<Resource> strafe = suited(world, "SCStrafeAroundAction",
					{{"target_variable", "sheep"}, {"way", CLOCKWISE}, {"change_direction_every", 0}});
			Node *wolf =
					wolf_beside(world, sheep, 3, strafes_first ? Array::make(strafe, keep) : Array::make(keep, strafe));
			double turned = 0, before = angle_of(wolf);
			for (int i = 0; i < 200; i++) {
				live(0.1);
				ASSERT_GT(apart(world, wolf, sheep), 1.9);
				ASSERT_LT(apart(world, wolf, sheep), 3.7);
				// The angle jumps from 180 to -180 on the far side. Wrapping the difference keeps
				// the sum right: from 175 to -179 is -354, which becomes 6.
				turned += Math::wrapf(angle_of(wolf) - before, -180.0, 180.0);
				before = angle_of(wolf);
			}
			EXPECT_GT(turned, 360);
			memdelete(wolf);
			memdelete(sheep);
		}
	}
}

TEST_F(CirclingTest, TurnsRoundAtACliff) {
	// The floor reaches 4 metres to either side while the ring has a radius of 5, so following it
	// all the way would lead over the edge.
	ground(in_space, -4, 4);
	Node *sheep = sheep_of(in_space), *wolf = somebody(in_space, "Wolf", 3);
	play(Array::make(suited(in_space, "SCStrafeAroundAction",
				 {{"target_variable", "sheep"}, {"way", CLOCKWISE}, {"radius", 5}, {"change_direction_every", 0}})),
			{{"sheep", sheep}}, wolf);
	double least = 0, most = 0;
	for (int i = 0; i < 200; i++) {
		live(0.1);
		ASSERT_GT(to_vector3(node_position(wolf)).y, 0.5) << "it fell";
		least = std::min(least, angle_of(wolf));
		most = std::max(most, angle_of(wolf));
	}
	// Standing still at the edge would keep it from falling too, so it must also have covered a
	// good part of the ring.
	EXPECT_GT(most - least, 60);
}

// ---- Keep Apart ----

TEST_F(CirclingTest, NeighboursPushByHowNearTheyAre) {
	struct Case {
		const char *body;
		bool falls;
		Variant neighbour;
		/// In tenths of a second, with a push of 10 within a space of 10.
		Variant moved;
	};
	// The way moved is push * (1 - distance / space) * time. A neighbour at (3, -4) is 5 away, so
	// 10 * 0.5 * 0.1 = 0.5, along (-0.6, 0.8). Who falls is moved sideways only, but by the full
	// 0.5, and not at all by somebody straight above. In 3D the height of 50 counts for nothing.
	// At the rim of the space, or on the very same spot, there is no push.
	const Case cases[] = {{"Node2D", false, Vector2(5, 0), Vector2(-0.5f, 0)},
			{"Node2D", false, Vector2(3, -4), Vector2(-0.3f, 0.4f)},
			{"Node2D", true, Vector2(3, -4), Vector2(-0.5f, 0)}, {"Node2D", true, Vector2(0, -4), Vector2()},
			{"Node2D", false, Vector2(10, 0), Vector2()}, {"Node2D", false, Vector2(), Vector2()},
			{"CharacterBody2D", false, Vector2(5, 0), Vector2(-0.5f, 0)},
			{"Node3D", true, Vector3(3, 50, -4), Vector3(-0.3f, 0, 0.4f)},
			{"CharacterBody3D", false, Vector3(3, 50, -4), Vector3(-0.3f, 0, 0.4f)}};
	// One tick lasts a tenth of a second, so a single physics() yields the amounts in the table.
	set_ticks(10);
	for (const Case &each : cases) {
		const bool is_flat = each.moved.get_type() == Variant::VECTOR2;
		Node *wolf = creature(each.body, is_flat ? Variant(Vector2()) : Variant(Vector3()));
		Node *other = creature(is_flat ? "Node2D" : "Node3D", each.neighbour, "Other");
		wolf->add_to_group("enemies");
		other->add_to_group("enemies");
		play(Array::make(make("SCKeepApartAction", {{"personal_space", 10}, {"push", 10}, {"falls", each.falls}})), {},
				wolf);
		physics();
		EXPECT_LT((to_vector3(node_position(wolf)) - to_vector3(each.moved)).length(), 1e-4f)
				<< each.body << " " << Variant(node_position(wolf)).stringify().utf8().get_data();
		memdelete(wolf);
		memdelete(other);
	}
}

TEST_F(CirclingTest, ACrowdSpreadsAsIfEverybodyLookedAtEverybody) {
	// Many sizes of personal space share one grid, whoever lays it; and who is nowhere pushes nobody.
	struct Member {
		Node2D *node;
		double space;
	};
	std::vector<Member> crowd;
	set_ticks(10);
	for (int i = 0; i < 60; i++) {
		const Vector2 place(
				(float)UtilityFunctions::randf_range(-40, 40), (float)UtilityFunctions::randf_range(-40, 40));
		Node2D *wolf = creature<Node2D>("Node2D", place, "Wolf");
		wolf->add_to_group("enemies");
		// The first has next to no space and notices nobody who isn't on its very spot; the second
		// reaches far beyond the whole crowd. Both must fit in with ordinary sizes.
		const double space = i == 0 ? 1e-9 : i == 1 ? 1e6 : UtilityFunctions::randf_range(1, 30);
		crowd.push_back({wolf, space});
		play(Array::make(make("SCKeepApartAction", {{"personal_space", space}, {"push", 10}, {"falls", false}})), {},
				wolf);
	}
	// These three belong to the group but are left out of the sums below, so any influence of
	// theirs shows as a difference.
	creature("Node2D", Vector2(NAN, 0), "Nowhere")->add_to_group("enemies");
	creature("Node2D", Vector2(INFINITY, 0), "FarAway")->add_to_group("enemies");
	add("Nothing")->add_to_group("enemies");
	std::vector<Vector2> before, expected;
	// Everybody's push is reckoned from the places before the tick, so a wolf that has moved
	// already mustn't alter the push on those whose turn comes later.
	for (const Member &each : crowd) {
		before.push_back(each.node->get_position());
	}
	for (size_t i = 0; i < crowd.size(); i++) {
		Vector2 push;
		for (size_t j = 0; j < crowd.size(); j++) {
			const Vector2 away = before[i] - before[j];
			// The space of the one who is pushed decides, so a wolf with a large space may give
			// way to one that doesn't budge.
			if (i != j && away.length() < crowd[i].space) {
				// A push of 10 over a tenth of a second is a factor of 1, so the weights add up to
				// metres or pixels moved without further scaling.
				push += away.normalized() * (float)(1 - away.length() / crowd[i].space);
			}
		}
		expected.push_back(before[i] + push);
	}
	physics();
	for (size_t i = 0; i < crowd.size(); i++) {
		EXPECT_LT((crowd[i].node->get_position() - expected[i]).length(), 1e-3f) << i << " " << crowd[i].space;
	}
}

TEST_F(CirclingTest, ABoundlessPersonalSpaceHoldsEverybody) {
	set_ticks(10);
	creature("Node2D", Vector2(500, 0), "Wolf")->add_to_group("enemies");
	Node *hermit = creature("Node2D", Vector2(), "Hermit");
	// A distance divided by infinity is 0, which leaves the full push: 10 * 0.1 = 1. The hermit
	// isn't in the group himself and is pushed all the same.
	play(Array::make(make("SCKeepApartAction", {{"personal_space", INFINITY}, {"push", 10}, {"falls", false}})), {},
			hermit);
	physics();
	EXPECT_EQ(node_position(hermit), Variant(Vector2(-1, 0)));
}

TEST_F(CirclingTest, APackSpreadsRoundItsTarget) {
	// With 0.0 the whole pack starts in one straight line with the sheep, where nothing pushes
	// sideways by itself. It has to fan out even then.
	for (const auto &[world, out_of_line] :
			{std::pair(from_above, 0.1), {in_space, 0.1}, {from_above, 0.0}, {in_space, 0.0}}) {
		Node *sheep = sheep_of(world);
		std::vector<Node *> pack;
		for (int i = 0; i < 5; i++) {
			const Ref<Resource> chase =
					suited(world, "SCChaseAction", {{"target_variable", "sheep"}, {"stop_within", 2}});
			pack.push_back(creature(world.body, world.place(8 + i * 0.3, i * out_of_line), "Wolf"));
			pack.back()->add_to_group("enemies");
			play(Array::make(chase, suited(world, "SCKeepApartAction")), {{"sheep", sheep}}, pack.back());
		}
		live(8);
		double furthest_aside = 0;
		for (size_t i = 0; i < pack.size(); i++) {
			EXPECT_LT(apart(world, pack[i], sheep), 3) << world.name;
			// The sine is 0 both in front of the sheep and behind it; more than 0.5 means that
			// somebody stands over 30 degrees off the line.
			furthest_aside = std::max(furthest_aside, std::abs(std::sin(Math::deg_to_rad(angle_of(pack[i])))));
			for (size_t j = 0; j < i; j++) {
				EXPECT_GT(apart(world, pack[i], pack[j]), 1) << world.name;
			}
		}
		EXPECT_GT(furthest_aside, 0.5) << world.name << out_of_line;
		for (Node *wolf : pack) {
			memdelete(wolf);
		}
		memdelete(sheep);
	}
}

TEST_F(CirclingTest, NobodyIsPushedOffHisFloor) {
	for (const World &world : {worlds[0], in_space}) {
		// Two friends one metre apart with a space of 4 push each other outwards, and each has
		// only half a metre of floor left on his side.
		ground(world, -1, 1);
		std::vector<Node *> crowd;
		for (const double right : {-0.5, 0.5}) {
			crowd.push_back(somebody(world, "Friend", right));
			crowd.back()->add_to_group("enemies");
			play(Array::make(suited(world, "SCKeepApartAction", {{"personal_space", 4}})), {}, crowd.back());
		}
		live(4);
		for (Node *each : crowd) {
			EXPECT_LT(std::abs(to_vector3(node_position(each)).y) / world.metre, 1) << world.name;
			memdelete(each);
		}
	}
}

// ---- Everybody ----

TEST_F(CirclingTest, WhoeverIsTakenAwayLeavesTheOthersStanding) {
	for (const char *kind : {"SCKeepDistanceAction", "SCStrafeAroundAction", "SCKeepApartAction"}) {
		for (const World &world : {from_above, in_space}) {
			Node *sheep = sheep_of(world);
			// In the group as well as in the variable, so that it matters to all three kinds.
			sheep->add_to_group("enemies");
			Node *wolf =
					wolf_beside(world, sheep, 1, Array::make(make(kind, {{"target_variable", "sheep"}, {"speed", 0}})));
			live(0.1);
			// Out of the tree but still alive: the wolf has to stand still rather than go on after
			// a target without a place.
			root->remove_child(sheep);
			live(0.1);
			const Variant place = node_position(wolf);
			live(0.1);
			EXPECT_EQ(node_position(wolf), place) << kind;
			root->add_child(sheep);
			// Frees the sheep in the middle of an event, while whoever sent it is still at work.
			machine->connect("event_sent", doing([=] { memdelete(sheep); }), Object::CONNECT_ONE_SHOT);
			live(0.2);
			// If no event came, the sheep is still there. It is looked up by name because the
			// pointer may dangle.
			if (Node *left = root->get_node_or_null("Sheep")) {
				memdelete(left);
			}
			live(0.1);
			memdelete(wolf);
		}
	}
}

} // namespace
