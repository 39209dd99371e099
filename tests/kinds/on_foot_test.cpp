// Characters on foot: Move Character, Jump and Dash, alone and with each other.
#include "bodies_stage.h"
#include "kind_stage.h"

#include "kinds/physics/jump.h"
#include "pressing.h"
#include "world/input.h"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>

using namespace stage;

// Bodies are built with the shapes below, driven by machines that play the three actions, and
// stepped one physics tick at a time, so results can be compared with sums done by hand. Events
// the actions send are collected and read back with heard(), which also empties the list.
class OnFootTest : public WithBodies<KindStage> {
protected:
	static constexpr const char *MOVE = "SCMoveCharacterAction", *JUMP = "SCJumpAction", *DASH = "SCDashAction";

	// The box is 40 high and placed by its middle, and y grows downward, so at -20 its feet are at
	// height 0. Some tests use -20.1 to start just clear of the floor.
	CharacterBody2D *flat_hero(const Vector2 &p_place = Vector2(0, -20)) {
		return solid<CharacterBody2D>("Hero", p_place, rectangle(20, 40));
	}
	// Half of the capsule's 1.8 is 0.9, which leaves a millimetre between its feet and the floor.
	CharacterBody3D *hero(const Vector3 &p_place = Vector3(0, 0.901f, 0)) {
		return solid<CharacterBody3D>("Hero", p_place, round<CapsuleShape3D>(0.4f, 1.8f));
	}
	/// Their tops lie at height 0.
	void flat_floor() { solid<StaticBody2D>("Floor", Vector2(0, 10), rectangle(2000, 20)); }
	void floor() { solid<StaticBody3D>("Floor", Vector3(0, -0.5f, 0), box({100, 1, 100})); }

	void frames(int p_count) {
		for (int frame = 0; frame < p_count; frame++) {
			physics();
		}
	}
	/// Frames of the present rate.
	void seconds(double p_seconds) {
		// Rounded to whole ticks: 0.1 s is 2 ticks at a rate of 20 and 24 at 240. The rate has to
		// be set before this is called.
		frames((int)std::lround(p_seconds * Engine::get_singleton()->get_physics_ticks_per_second()));
	}
	// The rate belongs to the engine and not to a body or machine, so it stays as set when those
	// are deleted.
	static void set_rate(int p_ticks) { Engine::get_singleton()->set_physics_ticks_per_second(p_ticks); }
	static Array alone(const char *p_kind, const Settings &p_settings) { return Array::make(make(p_kind, p_settings)); }
};

// ---- Words ----

TEST_F(OnFootTest, Summaries) {
	// The numbers used throughout: heading 0 is a direction, 1 a node, 2 a place and 3 a velocity;
	// way 0 is the way it is going, 1 ahead, 2 a direction and 3 a node. Where both a variable and
	// a fixed value are given, the line names the variable.
	expect_summaries({
			{MOVE, {{"direction", Vector2(1, 0)}}, "Walk (1, 0) at 5"},
			{MOVE, {{"direction_variable", "stick"}, {"speed", 2.5}}, "Walk stick at 2.5"},
			{MOVE, {{"heading", 3}, {"direction_variable", "stick"}}, "Walk at a velocity of stick"},
			{MOVE, {{"heading", 2}, {"toward_place", Vector2(3, 4)}}, "Walk to (3, 4)"},
			{MOVE, {{"heading", 1}}, "Walk toward nothing yet"},
			{MOVE, {{"heading", 1}, {"toward_path", NodePath("../Door")}}, "Walk toward Door"},
			{MOVE, {{"heading", 1}, {"toward_path", NodePath("../Door")}, {"toward_variable", "foe"}},
					"Walk toward foe"},
			{JUMP, {}, "Jump 2 high"},
			{JUMP, {{"height_variable", "spring"}, {"off_walls", true}}, "Jump spring high, off walls too"},
			{DASH, {}, "Dash 4 the way it is going"},
			{DASH, {{"way", 1}, {"distance_variable", "far"}}, "Dash far ahead"},
			{DASH, {{"way", 2}}, "Dash 4 along a direction"},
			{DASH, {{"way", 2}, {"direction_variable", "stick"}}, "Dash 4 along stick"},
			{DASH, {{"way", 3}, {"toward_variable", "foe"}}, "Dash 4 at Self"},
	});
}

TEST_F(OnFootTest, InspectorShowsWhatApplies) {
	// These are shown for a walker that falls. The case with falls turned off ends before them,
	// and it has no speed either, because a velocity brings its own.
	const char *falling = "gravity falls_faster_than_it_rises floats_at_the_top fastest_fall slips_round_corners "
						  "acceleration_in_the_air";
	const std::string shared = "acceleration turn_to_face turn_speed falls";
	const std::string steered = "body_path heading direction direction_variable space camera_path ";
	const std::string headed = " stop_within arrived_event speed speed_variable feel " + shared + " " + falling;
	const std::string by_direction = steered + "speed speed_variable feel " + shared + " " + falling;
	const std::string by_velocity = steered + "feel " + shared;
	const std::string to_node = "body_path heading toward_path toward_variable" + headed;
	const std::string to_place = "body_path heading toward_place" + headed;
	expect_shown({
			{MOVE, {}, by_direction.c_str()},
			{MOVE, {{"heading", 3}, {"falls", false}}, by_velocity.c_str()},
			{MOVE, {{"heading", 1}}, to_node.c_str()},
			{MOVE, {{"heading", 2}}, to_place.c_str()},
			{JUMP, {{"only_from_the_floor", false}, {"off_walls", true}},
					"body_path height height_variable only_from_the_floor cut_short_input off_walls away_from_wall "
					"jumped_event falls gravity"},
			{DASH, {{"way", 3}},
					"body_path way toward_path toward_variable distance distance_variable seconds ignores_gravity "
					"wait_between one_until_it_lands dashed_event refused_event"},
	});
}

TEST_F(OnFootTest, AFeelFillsInNumbersForTheSpeed) {
	// Picking a feel is a one-time fill: it works numbers out for the speed of 10, writes them
	// into the other settings and goes back to 0, so they can be changed by hand afterwards.
	const Ref<Resource> move = make(MOVE, {{"speed", 10.0}, {"feel", 1}});
	EXPECT_EQ(move->get("feel"), Variant(0));
	EXPECT_EQ(move->get("falls_faster_than_it_rises"), Variant(2.0));
	EXPECT_EQ(move->get("acceleration"), Variant(120.0));
	EXPECT_EQ(move->get("acceleration_in_the_air"), Variant(80.0));
	EXPECT_EQ(move->get("fastest_fall"), Variant(40.0));
	// A feel that doesn't exist leaves the numbers as they were.
	move->set("feel", 9);
	EXPECT_EQ(move->get("acceleration"), Variant(120.0));
}

TEST_F(OnFootTest, LaunchSpeeds) {
	const auto speed = [](double p_pull, double p_high, double p_hang) {
		return SCJumpAction::launch_speed(p_pull, p_high, p_hang, 0.15);
	};
	// Without a hang the square of the speed is 2 * pull * height, here 2 * 9.8 * 2 = 39.2. A hang
	// of 0 counts as none.
	EXPECT_NEAR(speed(9.8, 2, 1), std::sqrt(39.2), 1e-9);
	EXPECT_NEAR(speed(9.8, 2, 0), std::sqrt(39.2), 1e-9);
	// The hang applies below a speed of 10 * 0.15 = 1.5. At half the pull that last part covers
	// 2.25 / 10 = 0.225 of the height, and the other 1.775 is climbed at full pull: 2 * 10 * 1.775
	// + 2.25 = 37.75.
	EXPECT_NEAR(speed(10, 2, 0.5), std::sqrt(37.75), 1e-9);
	// A jump lower than the hanging part is under the weaker pull all the way: 2 * 5 * 0.05 = 0.5.
	// The next line is the same case with 2 * 15 * 0.1 = 3.
	EXPECT_NEAR(speed(10, 0.05, 0.5), std::sqrt(0.5), 1e-9);
	EXPECT_NEAR(speed(30, 0.1, 0.5), std::sqrt(3.0), 1e-9);
}

TEST_F(OnFootTest, Complaints) {
	add("Stone");
	const Settings stone = {{"body_path", NodePath("/root/Stone")}};
	expect_complaints({
			{JUMP, stone, "Jump on Machine: Stone is a Node, not a character body, so nothing jumps."},
			{JUMP, {{"body_path", NodePath("../Nobody")}}, "Jump on Machine: there is no node at Nobody, so"},
			{DASH, stone, "Dash on Machine: Stone is not a character body, and only"},
			{DASH, {{"body_path", NodePath("../Nobody")}}, "Dash on Machine: nothing is not a character body"},
	});
	hero();
	const Settings far = {{"body_path", NodePath("/root/Hero")}};
	// Adds the hero's path to a case's own settings, so that the body is found and the complaint
	// is about the direction.
	const auto with = [&far](Settings p_more) {
		p_more.insert(p_more.end(), far.begin(), far.end());
		return p_more;
	};
	expect_complaints({
			{DASH, far, "Dash on Machine: there is nowhere to dash. It is set to go the way it is moving, and it is"},
			{DASH, with({{"way", 2}}), "Dash on Machine: there is nowhere to dash. It is set to go along a direction"},
			{DASH, with({{"way", 3}}), "Dash on Machine: there is nowhere to dash. It is set to go at a node, and"},
	});
	// These go on for as long as their state does.
	const std::pair<Settings, const char *> walks[] = {
			{stone,
					"Move Character on Machine: Stone is not a character body (CharacterBody2D or CharacterBody3D), "
					"so"},
			{{{"body_path", NodePath("../Nobody")}}, "Move Character on Machine: there is no node at Nobody, so"},
			{with({{"heading", 1}}), "Move Character on Machine: it is set to head Toward A Node, but no node is"},
			{with({{"heading", 1}, {"toward_path", NodePath("../Door")}}),
					"Move Character on Machine: it is set to head toward ../Door, but there is no node there"},
	};
	for (const auto &[settings, warning] : walks) {
		warnings.clear();
		play(alone(MOVE, settings), {}, add("Self"));
		// The action runs again on each tick, yet it may complain just once.
		frames(3);
		ASSERT_EQ(warnings.size(), 1u) << warning;
		EXPECT_TRUE(warnings[0].starts_with(warning)) << warnings[0];
		memdelete(machine);
	}
}

// ---- Walking ----

TEST_F(OnFootTest, ADirectionMeansWhatItsSpaceSays2D) {
	struct Case {
		const char *what;
		Settings settings;
		Vector2 velocity;
	};
	// The body is turned by 90 degrees and the speed is 100. A direction longer than 1 is cut to
	// length 1, so (3, 4) gives (60, 80), while a shorter one walks slower. A direction with three
	// parts loses its height and uses x and z. When falling, the y of the direction is dropped and
	// one tick of gravity takes its place: 600 / 60 = 10. What can't be read as a direction means
	// standing still.
	const Case cases[] = {
			{"at full speed", {{"direction", Vector2(3, 4)}, {"falls", false}}, Vector2(60, 80)},
			{"half way", {{"direction", Vector2(0.5f, 0)}, {"falls", false}}, Vector2(50, 0)},
			{"its own", {{"direction", Vector2(1, 0)}, {"falls", false}, {"space", 1}}, Vector2(0, 100)},
			{"on the ground of three", {{"direction", Vector3(1, 7, 0)}, {"falls", false}}, Vector2(100, 0)},
			{"a velocity", {{"direction", Vector2(3, 4)}, {"falls", false}, {"heading", 3}}, Vector2(3, 4)},
			{"falling", {{"direction", Vector2(0.6f, 0.8f)}, {"gravity", 600.0}}, Vector2(60, 10)},
			{"no number", {{"direction", Vector2(NAN, 1)}, {"falls", false}}, Vector2()},
			{"words", {{"direction", "north"}, {"falls", false}}, Vector2()},
	};
	for (const Case &each : cases) {
		CharacterBody2D *body = add<CharacterBody2D>("Body");
		body->set_rotation_degrees(90);
		Settings settings = each.settings;
		settings.push_back({"speed", 100.0});
		play(alone(MOVE, settings), {}, body);
		physics();
		EXPECT_LT((body->get_velocity() - each.velocity).length(), 0.01f) << each.what;
		memdelete(body);
	}
}

TEST_F(OnFootTest, ADirectionMeansWhatItsSpaceSays3D) {
	Camera3D *camera = add<Camera3D>("Camera");
	// Turned a quarter to the left, the camera looks along -X, and it also looks 30 degrees down.
	// The downward part must not slow the walk.
	camera->set_rotation_degrees(Vector3(-30, 90, 0));
	camera->make_current();
	Camera3D *above = add<Camera3D>("Above");
	// Looking straight down there is no level forward, so what is up on the screen has to serve,
	// which is -Z here.
	above->set_rotation_degrees(Vector3(-90, 0, 0));
	struct Case {
		const char *what;
		Settings settings;
		Vector3 velocity;
	};
	// The speed is the default of 5. A walker that falls loses the height of its direction before
	// the length is cut to 1: (0, 4, 3) becomes (0, 0, 3) and then 5 along Z. One that flies keeps
	// it and gets (0, 0.8, 0.6) * 5. A direction with three parts is taken as one in the level
	// even when the space is the camera's. Side on, the depth is dropped, and up on a stick, -1,
	// becomes +5 in height.
	const Case cases[] = {
			{"flat", {{"direction", Vector2(0, -1)}}, Vector3(0, 0, -5)},
			{"deep", {{"direction", Vector3(0, 4, 3)}}, Vector3(0, 0, 5)},
			{"flying", {{"direction", Vector3(0, 4, 3)}, {"falls", false}}, Vector3(0, 4, 3)},
			{"its own", {{"direction", Vector2(1, 0)}, {"space", 1}}, Vector3(0, 0, -5)},
			{"the camera's", {{"direction", Vector2(0, -1)}, {"space", 2}}, Vector3(-5, 0, 0)},
			{"from above", {{"direction", Vector2(0, -1)}, {"space", 2}, {"camera_path", NodePath("/root/Above")}},
					Vector3(0, 0, -5)},
			{"the level's", {{"direction", Vector3(0, 0, 3)}, {"space", 2}}, Vector3(0, 0, 5)},
			{"side on", {{"direction", Vector2(1, -1)}, {"space", 3}}, Vector3(5, 0, 0)},
			{"side on and flying", {{"direction", Vector2(0, -1)}, {"space", 3}, {"falls", false}}, Vector3(0, 5, 0)},
	};
	for (const Case &each : cases) {
		CharacterBody3D *body = add<CharacterBody3D>("Body");
		body->set_rotation_degrees(Vector3(0, 90, 0));
		Settings settings = each.settings;
		// Falling stays on, but one tick of so little gravity is far below the tolerance.
		settings.push_back({"gravity", 1e-4});
		play(alone(MOVE, settings), {}, body);
		physics();
		EXPECT_LT((body->get_velocity() - each.velocity).length(), 0.01f) << each.what << body->get_velocity().z;
		// Walking side on leaves a mark on the body itself, and the other spaces must not.
		EXPECT_EQ(body->has_meta("tallowmere_side_on"), std::string(each.what).starts_with("side on"));
		memdelete(body);
	}
}

TEST_F(OnFootTest, SpeedIsGainedAndLostPerSecond) {
	for (const int rate : {20, 60, 240}) {
		set_rate(rate);
		CharacterBody2D *body = add<CharacterBody2D>("Body");
		play(alone(MOVE,
					 {{"direction_variable", "way"}, {"speed", 100.0}, {"acceleration", 100.0}, {"falls", false},
							 {"turn_to_face", true}}),
				{{"way", Vector2(0, 1)}}, body);
		// At 100 per second each second, half a second gives 50 whatever the rate: 10 ticks of 5
		// at a rate of 20, or 120 ticks of 0.42 at 240. The next second would bring 150 but stops
		// at the speed of 100, and losing it all takes one more second.
		seconds(0.5);
		EXPECT_NEAR(body->get_velocity().y, 50, 0.1) << rate;
		EXPECT_NEAR(body->get_rotation_degrees(), 90, 5) << rate;
		seconds(1);
		EXPECT_NEAR(body->get_velocity().y, 100, 0.1) << rate;
		set_value("way", Vector2());
		seconds(1);
		EXPECT_NEAR(body->get_velocity().y, 0, 0.1) << rate;
		memdelete(body);
	}
}

TEST_F(OnFootTest, WhoLiesUnderAPlatformInTheTreeRidesAsFastAsIt) {
	AnimatableBody2D *platform = solid<AnimatableBody2D>("Platform", Vector2(0, 10), rectangle(400, 20));
	CharacterBody2D *body = flat_hero();
	// As a child the body is carried along by its parent already. If the motion of the floor under
	// it were added as well, it would go twice as fast as the platform.
	body->reparent(platform);
	play(alone(MOVE, {{"gravity", 600.0}}), {}, body);
	seconds(0.2);
	const float stands = body->get_position().x;
	play(alone("SCMoveToAction", {{"to", Vector2(200, 10)}, {"duration", 2}, {"smooth", false}}), {}, platform);
	seconds(1.5);
	// The position is relative to the platform, so riding along means that it doesn't change.
	EXPECT_NEAR(body->get_position().x, stands, 1);
	EXPECT_GT(platform->get_position().x, 100);
}

TEST_F(OnFootTest, ABladeThatSpinsElsewhereTakesNobodyOffHisLift) {
	AnimatableBody2D *lift = solid<AnimatableBody2D>("Lift", Vector2(0, 10), rectangle(400, 20));
	CharacterBody2D *body = flat_hero();
	// A quick spin, 24 degrees in a tick at 60 ticks, but far from the body and not under it, so
	// it must not have a say in how the body is carried.
	AnimatableBody2D *blade = solid<AnimatableBody2D>("Blade", Vector2(5000, 0), rectangle(60, 6));
	play(alone(MOVE, {{"gravity", 600.0}}), {}, body);
	play(alone("SCRotateAction", {{"degrees_per_second", 1440.0}}), {}, blade);
	seconds(0.2);
	play(alone("SCMoveToAction", {{"to", Vector2(200, 10)}, {"duration", 2}, {"smooth", false}}), {}, lift);
	seconds(1);
	// Here the body is no child of the lift, so it keeps up through the floor's motion alone.
	EXPECT_NEAR(body->get_position().x, lift->get_position().x, 5);
}

TEST_F(OnFootTest, ItArrivesOnceAndStandsThere) {
	struct Case {
		Vector2 place;
		double stop_within;
		bool falls;
		Vector2 end;
	};
	// Stopping within 10 of x 33 ends at 23. The last place lies 500 higher, but a walker that
	// falls can't climb to it, so being level with it in x has to count as having arrived.
	for (const Case &each : {Case{Vector2(33, 0), 10, false, Vector2(23, 0)}, {Vector2(30.5f, 40.25f), 0, false, {}},
				 {Vector2(-33, -500), 0, true, Vector2(-33, 0)}}) {
		CharacterBody2D *body = add<CharacterBody2D>("Body");
		play(alone(MOVE,
					 {{"heading", 2}, {"toward_place", each.place}, {"stop_within", each.stop_within},
							 {"arrived_event", "there"}, {"speed", 100.0}, {"falls", each.falls}, {"gravity", 1e-4}}),
				{}, body);
		seconds(1);
		// An end of zero means the place itself.
		const Vector2 end = each.end == Vector2() ? each.place : each.end;
		// One tick at a speed of 100 covers 1.67, so it may be off by about one step.
		EXPECT_LT((body->get_position() - end).length(), 1.7f) << body->get_position().x;
		EXPECT_EQ(body->get_velocity().x, 0);
		EXPECT_EQ(heard(), Words{"there"});
		memdelete(body);
	}
}

// The two bodies block each other, so their middles can't get closer than their widths allow: 32
// for the squares, 1 for the capsules. That is just the distance to stop within, and the small gap
// that collisions leave would keep a plain comparison from being met.
TEST_F(OnFootTest, WhoWalksUpToABodyThatIsInHisWayArrives) {
	constexpr int TOWARD_A_NODE = 1;
	// The last parameter is the size of a metre in the world's own units, 32 pixels or 1. At 5
	// metres per second the gap closes well within the 1.5 seconds.
	const auto arrives = [&](Node *p_messenger, Node *p_king, double p_metre) {
		play(alone(MOVE,
					 {{"heading", TOWARD_A_NODE}, {"toward_path", p_king->get_path()}, {"stop_within", p_metre},
							 {"arrived_event", "there"}, {"speed", 5 * p_metre}, {"gravity", 1e-4}}),
				{}, p_messenger);
		seconds(1.5);
		return heard() == Words{"there"};
	};
	EXPECT_TRUE(arrives(solid<CharacterBody2D>("Messenger", Vector2(), rectangle(32, 32)),
			solid<CharacterBody2D>("King", Vector2(100, 0), rectangle(32, 32)), 32));
	EXPECT_TRUE(arrives(solid<CharacterBody3D>("Rider", Vector3(), round<CapsuleShape3D>(0.5f, 2)),
			solid<CharacterBody3D>("Queen", Vector3(4, 0, 0), round<CapsuleShape3D>(0.5f, 2)), 1));
}

TEST_F(OnFootTest, ItFollowsOnlyWhoIsInTheWorld) {
	CharacterBody3D *body = add<CharacterBody3D>("Body");
	// It doesn't start at the origin, so that walking there by mistake would show as a speed of
	// -5.
	body->set_position(Vector3(10, 0, 0));
	CharacterBody3D *foe = add<CharacterBody3D>("Foe");
	foe->set_position(Vector3(20, 5, 0));
	play(alone(MOVE, {{"heading", 1}, {"toward_variable", "foe"}, {"gravity", 1e-4}}), {{"foe", Variant()}}, body);
	const auto pace = [&] {
		physics();
		return body->get_velocity().x;
	};
	EXPECT_EQ(pace(), 0);
	set_value("foe", foe);
	EXPECT_EQ(pace(), 5);
	// The foe still exists but is out of the tree, so it has no place in the world to walk to. A
	// freed foe and a value that is no node are treated alike: the walker stands, and nothing is
	// said.
	root->remove_child(foe);
	EXPECT_EQ(pace(), 0) << "not to the origin";
	root->add_child(foe);
	EXPECT_EQ(pace(), 5);
	memdelete(foe);
	EXPECT_EQ(pace(), 0);
	set_value("foe", 7);
	EXPECT_EQ(pace(), 0);
	EXPECT_TRUE(warnings.empty());
}

// ---- Jumping ----

TEST_F(OnFootTest, AJumpReachesItsHeightWithEveryFeel) {
	floor();
	for (const int rate : {20, 60, 240}) {
		for (int feel = 0; feel <= 4; feel++) {
			// Who moves the body during the jump: Move Character listed before or after Jump in
			// the same state, Jump with no mover beside it, or Move Character in the state around
			// it.
			enum Mover { ABOVE, BELOW, ITSELF, PARENT };
			// The number of ticks in the air with the first mover, which the other three are
			// measured against. ABOVE therefore has to stay first in the loop.
			int as_walked = 0;
			for (const Mover mover : {ABOVE, BELOW, ITSELF, PARENT}) {
				SCOPED_TRACE(testing::Message() << rate << " ticks, feel " << feel << ", mover " << mover);
				set_rate(rate);
				CharacterBody3D *body = hero();
				const Ref<Resource> move = make(MOVE, {{"feel", feel}}), jump = make(JUMP);
				if (mover != PARENT) {
					const Array jumping = mover == ABOVE ? Array::make(move, jump)
							: mover == BELOW			 ? Array::make(jump, move)
														 : Array::make(jump);
					play_states(Array::make(state("Walk", Array::make(move), Array::make(transition("jump", "Jump"))),
										state("Jump", jumping)),
							{}, body);
				} else {
					const Ref<Resource> outer = state("Outer", Array::make(move));
					outer->set("sub_states",
							Array::make(state("Walk", Array(), Array::make(transition("jump", "Jump"))),
									state("Jump", Array::make(jump))));
					play_states(Array::make(outer), {}, body);
				}
				// Time to settle on the floor, since the height of the jump is measured from where
				// it stands.
				seconds(0.2);
				ASSERT_TRUE(body->is_on_floor());
				const float ground = body->get_position().y;
				machine->call("send_event", "jump", Variant());
				float highest = ground;
				int aloft = 0;
				for (int frame = 0; frame < 3 * rate; frame++) {
					physics();
					highest = std::max(highest, body->get_position().y);
					aloft += !body->is_on_floor();
				}
				as_walked = mover == ABOVE ? aloft : as_walked;
				EXPECT_NEAR(aloft, as_walked, 2) << "whoever moves it, it falls by its feel";
				EXPECT_GE(highest - ground, 1.95f);
				// The default height is 2. The room above it is for the coarse steps of the
				// slowest rate.
				EXPECT_LE(highest - ground, 2.2f);
				EXPECT_TRUE(body->is_on_floor());
				memdelete(body);
			}
		}
	}
}

TEST_F(OnFootTest, AJumpIsStillAllowedJustAfterALedge) {
	flat_floor();
	// Ticks spent off the floor when the jump is asked for. At 60 ticks, 5 are 0.083 s and still
	// allowed, while 7 are 0.117 s and too late.
	for (const auto &[late, jumps] : {std::pair(5, true), {7, false}}) {
		// It walks off the right end of the floor.
		CharacterBody2D *body = flat_hero(Vector2(1000, -20.1f));
		// With no time to wait for a landing, a jump that comes too late is refused at once and
		// not held back until the ground is near.
		play_states(Array::make(state("Walk", alone(MOVE, {{"direction", Vector2(1, 0)}, {"speed", 160.0}}),
										Array::make(transition("jump", "Jump"))),
							state("Jump",
									alone(JUMP,
											{{"height", 64.0}, {"waits_to_land_for", 0.0}, {"jumped_event", "up"},
													{"refused_event", "no"}}))),
				{}, body);
		frames(2);
		ASSERT_TRUE(body->is_on_floor());
		while (body->is_on_floor()) {
			physics();
		}
		// The loop above has already used the first tick in the air.
		frames(late - 1);
		machine->call("send_event", "jump", Variant());
		// Clears out the "jump" event, so that what is read next is the action's own answer.
		heard();
		frames(1);
		EXPECT_EQ(heard(), Words{jumps ? "up" : "no"}) << late;
		EXPECT_EQ(body->get_velocity().y < 0, jumps);
		memdelete(body);
	}
}

TEST_F(OnFootTest, TwoQuickTapsGiveOneJump) {
	flat_floor();
	CharacterBody2D *body = flat_hero();
	const Ref<Resource> move = make(MOVE);
	const Settings jump = {{"height", 64.0}, {"jumped_event", "up"}, {"refused_event", "no"}};
	play_states(
			Array::make(state("Walk", Array::make(move), Array::make(transition("jump", "Jump"))),
					state("Jump", Array::make(make(JUMP, jump), move), Array::make(transition("FINISHED", "Walk")))),
			{}, body);
	frames(3);
	for (int tap = 0; tap < 2; tap++) {
		machine->call("send_event", "jump", Variant());
		frames(3);
	}
	// The second jump may first wait for the ground, so its refusal needs time to come. It must
	// not pass as a jump just after a ledge, though the body left the floor moments ago.
	seconds(0.2);
	EXPECT_EQ(heard(), (Words{"jump", "up", "jump", "no"}));

	// Pressed just before it lands, the jump waits for the ground.
	while (body->get_position().y < -30) {
		physics();
	}
	// It stands at -20, so by now it is within 10 pixels of the floor and lands before the wait
	// runs out.
	machine->call("send_event", "jump", Variant());
	seconds(0.1);
	EXPECT_EQ(heard(), (Words{"jump", "up"}));
	EXPECT_LT(body->get_velocity().y, 0);
}

TEST_F(OnFootTest, JumpsGoOffWallsAndAreCutShort) {
	InputMap::get_singleton()->add_action("leap");
	// The wall's near side is at 20 - 10 = 10, right where the hero's own side is, so walking
	// right presses against it.
	solid<StaticBody2D>("Wall", Vector2(20, 0), rectangle(20, 2000));
	CharacterBody2D *body = flat_hero();
	const Ref<Resource> move = make(MOVE, {{"direction_variable", "way"}, {"speed", 100.0}});
	play_states(Array::make(state("Fall", Array::make(move), Array::make(transition("jump", "Jump"))),
						state("Jump",
								Array::make(make(JUMP,
													{{"height", 64.0}, {"off_walls", true}, {"away_from_wall", 200.0},
															{"cut_short_input", "leap"}}),
										move))),
			{{"way", Vector2(1, 0)}}, body);
	frames(5);
	ASSERT_TRUE(body->is_on_wall());
	Input::get_singleton()->action_press("leap");
	// With no direction held, the way to the left can come from the push off the wall alone.
	set_value("way", Vector2());
	machine->call("send_event", "jump", Variant());
	frames(10);
	const Vector2 rising = body->get_velocity();
	EXPECT_LT(rising.y, -150);
	EXPECT_LT(body->get_position().x, -15);
	Input::get_singleton()->action_release("leap");
	frames(2);
	// Letting go of the input cuts the rise short. From a rise of -200 the bound is -160, which
	// two ticks of ordinary gravity should not reach by themselves.
	EXPECT_GT(body->get_velocity().y, rising.y / 2 - 60);
	// The input map is shared by the whole program, so the action is taken out again.
	InputMap::get_singleton()->erase_action("leap");
}

// Move Character takes him off the wall before Jump looks.
TEST_F(OnFootTest, WhoPressesAwayFromAWallStillJumpsOffItForAMoment) {
	solid<StaticBody2D>("Wall", Vector2(20, 0), rectangle(20, 2000));
	CharacterBody2D *body = flat_hero();
	play_states(Array::make(state("Fall", Array::make(make(MOVE, {{"direction_variable", "way"}, {"speed", 100.0}})),
									Array::make(transition("jump", "Jump"))),
						state("Jump", Array::make(make(JUMP, {{"height", 64.0}, {"off_walls", true}})),
								Array::make(transition("FINISHED", "Fall")))),
			{{"way", Vector2(1, 0)}}, body);
	// At 60 ticks, 1 and 3 are a moment after leaving the wall and 20 are a third of a second,
	// which is too long.
	for (const int frames_late : {1, 3, 20}) {
		body->set_position(Vector2());
		set_value("way", Vector2(1, 0));
		frames(5);
		ASSERT_TRUE(body->is_on_wall());
		set_value("way", Vector2(-1, 0));
		frames(frames_late);
		// It is falling already, so a jump is told by how much the speed changes and not by its
		// sign.
		const double falls = body->get_velocity().y;
		machine->call("send_event", "jump", Variant());
		frames(2);
		EXPECT_EQ(body->get_velocity().y < falls - 100, frames_late < 20) << frames_late;
		// Lets this round's jump, or the one still waiting for ground, come to an end before the
		// next.
		frames(20);
	}
}

TEST_F(OnFootTest, GravityThatPullsUpMakesNoJumpAndLosesNobody) {
	floor();
	CharacterBody3D *body = hero();
	// With the pull reversed there is no launch speed that reaches a height, since it would be the
	// root of a negative number. The walking speed is no number either, and neither may get into
	// the body's position.
	body->set_meta("tallowmere_gravity_scale", -1.0);
	play(Array::make(make(JUMP, {{"only_from_the_floor", false}}), make(MOVE, {{"speed_variable", "speed"}})),
			{{"speed", 0.0 / 0.0}}, body);
	frames(5);
	EXPECT_TRUE(body->get_position().is_finite());
	EXPECT_LT(body->get_position().y, 2);
}

// ---- Dashing ----

TEST_F(OnFootTest, ADashGoesItsWholeWay) {
	flat_floor();
	for (const int rate : {20, 60, 240}) {
		for (const bool in_the_air : {false, true}) {
			// At 60 ticks 0.13 s is 7.8 ticks and at 20 it is 2.6, so the last tick must cover
			// just what is left. With no time at all the distance still has to be gone in full.
			for (const double time : {0.2, 0.13, 0.0}) {
				SCOPED_TRACE(testing::Message() << rate << " ticks, " << time << " s" << (in_the_air ? ", air" : ""));
				set_rate(rate);
				CharacterBody2D *body = flat_hero(Vector2(0, in_the_air ? -500.0f : -20.1f));
				// The walker is in the outer state and goes left the whole time, against the dash,
				// so it has to let go of the body while the dash lasts and take it back
				// afterwards.
				const Ref<Resource> outer =
						state("Outer", alone(MOVE, {{"direction", Vector2(-1, 0)}, {"speed", 160.0}}));
				const Settings dash = {{"way", 2}, {"direction", Vector2(1, 0)}, {"distance", 128.0}, {"seconds", time},
						{"dashed_event", "off"}};
				outer->set("sub_states",
						Array::make(state("Walk", Array(), Array::make(transition("dash", "Dash"))),
								state("Dash", alone(DASH, dash), Array::make(transition("FINISHED", "Done"))),
								state("Done", Array())));
				play_states(Array::make(outer), {}, body);
				seconds(0.1);
				machine->call("send_event", "dash", Variant());
				const Vector2 before = body->get_position();
				Vector2 end = before;
				for (int frame = 0; frame < rate; frame++) {
					physics();
					// Keeps the point furthest to the right, because the walker drags the body
					// back to the left once the dash is over.
					end = body->get_position().x > end.x ? body->get_position() : end;
				}
				// The walker takes one step back before the dash has the body.
				EXPECT_NEAR(end.x - before.x, 128 - 160.0 / rate, 0.5);
				// In the air it falls a little before the dash takes hold, but not the long way it
				// would fall in the dash's time and after it.
				EXPECT_NEAR(end.y, before.y, in_the_air ? 20 : 0.2);
				EXPECT_EQ(body->get_velocity().x, -160) << "the walker has it again";
				memdelete(body);
			}
		}
	}
}

TEST_F(OnFootTest, ADashThatIsBrokenOffGoesNoFurther) {
	flat_floor();
	// Upward nothing but gravity slows what is left of the dash's speed, and along the floor the
	// next state has to do it. Neither may carry the body on to the full 128.
	for (const Vector2 &way : {Vector2(0, -1), Vector2(1, 0)}) {
		CharacterBody2D *body = flat_hero(Vector2(0, -20.1f));
		play_states(Array::make(state("Dash", alone(DASH, {{"way", 2}, {"direction", way}, {"distance", 128.0}}),
										Array::make(transition("hit", "Hit"))),
							state("Hit", alone(MOVE, {}))),
				{}, body);
		seconds(0.1);
		// Leaves the dash before its time is up, so the action ends without having finished.
		machine->call("send_event", "hit", Variant());
		double furthest = 0;
		for (int tick = 0; tick < 60; tick++) {
			physics();
			furthest = std::max<double>(furthest, body->get_position().distance_to(Vector2(0, -20)));
		}
		EXPECT_GT(furthest, 50);
		EXPECT_LT(furthest, 128);
		memdelete(body);
	}
}

TEST_F(OnFootTest, ADashHasTheBodyForItselfBesideASecondMachine) {
	floor();
	CharacterBody3D *body = hero();
	play(alone(MOVE, {{"direction", Vector2(1, 0)}}), {}, body);
	seconds(0.2);
	const Vector3 before = body->get_position();
	// This is a second machine on the same body, and the first goes on walking. In 0.2 s the walk
	// alone would add 1 along X, so staying below 0.2 shows that it was held off.
	play(alone(DASH, {{"way", 2}, {"direction", Vector2(0, 1)}}), {}, body);
	seconds(0.2);
	const Vector3 gone = body->get_position() - before;
	EXPECT_GT(gone.z, 3.6f);
	EXPECT_LT(gone.x, 0.2f);
}

TEST_F(OnFootTest, DashesWaitForEachOtherBeyondTheirState) {
	flat_floor();
	CharacterBody2D *body = flat_hero(Vector2(0, -20.1f));
	// Plays a walk and a dash that goes back to it, with the given rule added. Each dash enters
	// its state afresh, so the rule can't depend on what is remembered within one visit.
	const auto dashes = [&](const Settings &p_rule) {
		Settings settings = {
				{"way", 1}, {"distance", 40.0}, {"seconds", 0.1}, {"dashed_event", "off"}, {"refused_event", "no"}};
		settings.insert(settings.end(), p_rule.begin(), p_rule.end());
		play_states(Array::make(state("Walk", alone(MOVE, {}), Array::make(transition("dash", "Dash"))),
							state("Dash", alone(DASH, settings), Array::make(transition("FINISHED", "Walk")))),
				{}, body);
		frames(3);
	};
	// Sends the event, lets one tick pass and gives back the last thing heard, which is the dash's
	// own answer.
	const auto dash = [&] {
		machine->call("send_event", "dash", Variant());
		frames(1);
		Words told = heard();
		return told.back();
	};
	dashes({{"wait_between", 0.5}});
	EXPECT_EQ(dash(), "off");
	seconds(0.3);
	EXPECT_EQ(dash(), "no");
	// Ticks that pass during a pause must not count toward the wait.
	body->get_tree()->set_pause(true);
	seconds(1);
	body->get_tree()->set_pause(false);
	EXPECT_EQ(dash(), "no") << "a pause is no rest";
	// Together with the 0.3 s before the pause this is more than the 0.5 s asked for. The refused
	// tries in between must not have started the wait over.
	seconds(0.25);
	EXPECT_EQ(dash(), "off");
	memdelete(machine);

	dashes({{"one_until_it_lands", true}});
	EXPECT_EQ(dash(), "off");
	seconds(0.2);
	// With this rule a dash on the floor uses nothing up.
	EXPECT_EQ(dash(), "off") << "it stood on the floor";
	// High enough that the next two dashes both happen before it lands.
	body->set_position(Vector2(0, -400));
	seconds(0.2);
	EXPECT_EQ(dash(), "off");
	seconds(0.15);
	// The first dash in the air was allowed, so the second has to wait for the floor.
	EXPECT_EQ(dash(), "no");
	seconds(1.5);
	EXPECT_EQ(dash(), "off") << "landed";
}

// On a fast screen, several frames go by before the body moves at all.
TEST_F(OnFootTest, AKeyThatComesWithAJumpTakesNothingFromIt) {
	flat_floor();
	set_rate(20);
	const auto on = [](const char *p_input, const char *p_event) {
		return make("SCEventOnInputAction", {{"input_action", p_input}, {"event_name", p_event}});
	};
	input_action_for("Key: K");
	// Frames between the two keys. At 20 ticks a second the second key can arrive before a single
	// physics tick has passed, and the machine then leaves Jump before the body has moved.
	for (const int frames_between : {0, 1, 2, 3}) {
		CharacterBody2D *body = flat_hero(Vector2(0, -20.1f));
		play_states(Array::make(state("Walk", Array::make(make(MOVE), on("Key: J", "jump")),
										Array::make(transition("jump", "Jump"))),
							state("Jump", Array::make(make(JUMP, {{"height", 60.0}}), on("Key: K", "strike")),
									Array::make(transition("strike", "Strike"))),
							state("Strike", alone(MOVE, {}))),
				{}, body);
		run(0.5);
		key(KEY_J, true);
		run(frames_between * FRAME);
		key(KEY_K, true);
		run(0.2);
		// It stood at -20, so the jump has lifted it by more than 10 even though its state is long
		// gone.
		EXPECT_LT(body->get_position().y, -30) << frames_between;
		EXPECT_EQ(machine->get("current_state").stringify(), "Strike") << frames_between;
		key(KEY_J, false);
		key(KEY_K, false);
		memdelete(body);
	}
	// The rate outlives this test, so it goes back to 60.
	set_rate(60);
}

TEST_F(OnFootTest, OneDashInEachJumpWhoeverJumps) {
	flat_floor();
	for (const bool by_script : {false, true}) {
		CharacterBody2D *body = flat_hero(Vector2(0, -20.1f));
		// Stands in for a game's own movement code: 16 more downward speed each tick, with no Move
		// Character to tell the dash when the body lands.
		const Callable falls = doing([body] {
			body->set_velocity(body->get_velocity() + Vector2(0, 16));
			body->move_and_slide();
		});
		const Settings settings = {{"way", 2}, {"direction", Vector2(1, 0)}, {"distance", 40.0}, {"seconds", 0.1},
				{"one_until_it_lands", true}, {"dashed_event", "off"}, {"refused_event", "no"}};
		play_states(
				Array::make(state("Walk", by_script ? Array() : alone(MOVE, {}),
									Array::make(transition("jump", "Jump"), transition("dash", "Dash"))),
						state("Jump", alone(JUMP, {{"height", 120.0}}), Array::make(transition("FINISHED", "Walk"))),
						state("Dash", alone(DASH, settings), Array::make(transition("FINISHED", "Walk")))),
				{}, body);
		if (by_script) {
			tree->connect("physics_frame", falls);
		}
		frames(3);
		for (int jump = 0; jump < 3; jump++) {
			SCOPED_TRACE(testing::Message() << (by_script ? "script, " : "machine, ") << jump);
			if (by_script) {
				// The script jumps by setting the speed, so the dash can't learn of it from the
				// Jump action and has to go by the body.
				body->set_velocity(Vector2(0, -500));
			} else {
				machine->call("send_event", "jump", Variant());
			}
			seconds(0.1);
			// Each jump allows one dash and refuses the next, and landing makes the following
			// round start fresh.
			for (const char *expected : {"off", "no"}) {
				machine->call("send_event", "dash", Variant());
				frames(1);
				EXPECT_EQ(heard().back(), expected);
				seconds(0.15);
			}
			// The limit of two seconds keeps a body that never lands from holding the loop
			// forever.
			for (int frame = 0; frame < 120 && !body->is_on_floor(); frame++) {
				physics();
			}
			ASSERT_TRUE(body->is_on_floor());
		}
		if (by_script) {
			// The callable holds a plain pointer to the body, so it has to be gone before the body
			// is.
			tree->disconnect("physics_frame", falls);
		}
		memdelete(body);
	}
}

TEST_F(OnFootTest, AKeyLeadsOneWayThroughATurnedCamera) {
	Camera3D *camera = add<Camera3D>("Camera");
	// The camera looks along -X and downward, so its right is -Z. That is where the key leads when
	// the walk goes by the camera, while by the level it leads along +X.
	camera->set_rotation_degrees(Vector3(-50, 90, 0));
	camera->make_current();
	Node3D *hook = add<Node3D>("Hook");
	const Settings key = {{"direction", Vector2(1, 0)}};
	const auto with_key = [&key](const char *p_kind, Settings p_settings) {
		p_settings.insert(p_settings.end(), key.begin(), key.end());
		return make(p_kind, p_settings);
	};
	for (const bool is_led : {true, false}) {
		CharacterBody3D *body = add<CharacterBody3D>("Body");
		const Vector3 way = is_led ? Vector3(0, 0, -1) : Vector3(1, 0, 0);
		// The dash and the swing are given no space of their own, yet must go the way the walk
		// read the key. What the walk used has to stay with the body, so the walk comes first and
		// the body is kept while the machines change.
		const std::pair<const char *, Ref<Resource>> actions[] = {
				{"walk", with_key(MOVE, {{"space", is_led ? 2 : 0}, {"falls", false}})},
				{"dash", with_key(DASH, {{"way", 2}})},
				{"swing", with_key("SCSwingAction", {{"point_path", NodePath("/root/Hook")}})},
		};
		for (const auto &[name, action] : actions) {
			body->set_position(Vector3());
			body->set_velocity(Vector3());
			hook->set_position(Vector3(0, 4, 0));
			play(Array::make(action), {}, body);
			seconds(0.2);
			const Vector3 gone = body->get_position();
			// Height is left out, since a swing also rises and falls. A product of 0.99 allows
			// about 8 degrees.
			EXPECT_GT(Vector3(gone.x, 0, gone.z).normalized().dot(way), 0.99f) << name << is_led;
			memdelete(machine);
		}
		memdelete(body);
	}
}

TEST_F(OnFootTest, WaysToDash) {
	CharacterBody3D *body = add<CharacterBody3D>("Body");
	CharacterBody3D *foe = add<CharacterBody3D>("Foe");
	foe->set_position(Vector3(0, 30, 6));
	struct Case {
		const char *what;
		Settings settings;
		Vector3 way;
	};
	// The default distance is 4. The way it is going drops the fall, so (3, -5, 0) gives (1, 0,
	// 0), and a node that is 30 higher is dashed at along the ground. A direction with three parts
	// may lead straight up, and its length doesn't matter.
	const Case cases[] = {
			{"moving", {}, Vector3(1, 0, 0)},
			{"facing", {{"way", 1}}, Vector3(0, 0, -1)},
			{"flat", {{"way", 2}, {"direction", Vector2(0, 2)}}, Vector3(0, 0, 1)},
			{"up", {{"way", 2}, {"direction", Vector3(0, 5, 0)}}, Vector3(0, 1, 0)},
			{"node", {{"way", 3}, {"toward_path", NodePath("/root/Foe")}}, Vector3(0, 0, 1)},
			{"no such way", {{"way", 8}}, Vector3()},
	};
	for (const Case &each : cases) {
		body->set_position(Vector3());
		// Set again for each case, as the first takes its way from it. With the unknown way
		// nothing moves the body, so it stays at the origin in spite of this speed.
		body->set_velocity(Vector3(3, -5, 0));
		play(alone(DASH, each.settings), {}, body);
		seconds(0.3);
		EXPECT_LT((body->get_position() - each.way * 4).length(), 0.01f) << each.what;
		memdelete(machine);
	}
}
