// Swim, In Water, Get Water Depth and Swing.
#include "bodies_stage.h"
#include "kind_stage.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/line2d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>

using namespace stage;

namespace {

class WaterAndRopeTest : public WithBodies<KindStage> {
protected:
	static constexpr const char *SWIM = "SCSwimAction", *IN_WATER = "SCInWaterCondition",
								*DEPTH = "SCGetWaterDepthAction", *SWING = "SCSwingAction";

	/// Its surface lies at height 0.
	Area2D *pool() {
		Area2D *water = solid<Area2D>("Pool", Vector2(0, 100), rectangle(400, 200));
		water->add_to_group("water");
		return water;
	}
	Area3D *lake() {
		Area3D *water = solid<Area3D>("Lake", Vector3(0, -5, 0), box({40, 10, 40}));
		water->add_to_group("water");
		return water;
	}
	/// Forty pixels tall.
	CharacterBody2D *hero(float p_feet) {
		return solid<CharacterBody2D>("Hero", Vector2(0, p_feet - 20), rectangle(20, 40));
	}
	void frames(int p_count) {
		for (int frame = 0; frame < p_count; frame++) {
			physics();
		}
	}
	/// The condition's answer two frames later, when the water has noticed whom it can.
	bool is_in_water(Node *p_target, const Settings &p_settings) {
		play(Array::make(make("SCCheckAction",
					 {{"condition", make(IN_WATER, p_settings)}, {"store_in", "answer"}, {"run_mode", EVERY_FRAME}})),
				{{"answer", Variant()}}, p_target);
		run(0.1);
		const bool yes = value("answer");
		memdelete(machine);
		return yes;
	}
};

TEST_F(WaterAndRopeTest, Summaries) {
	expect_summaries({
			{SWIM, {}, "Swim in the water"},
			{SWIM, {{"water_path", NodePath("../Lake")}}, "Swim in Lake"},
			{DEPTH, {}, "Pick a variable for how deep Self is in the water"},
			{DEPTH, {{"store_in", "depth"}}, "depth = how deep Self is in the water"},
			{IN_WATER, {}, "Self has its feet in the water"},
			{IN_WATER, {{"how_deep", 2}, {"water_path", NodePath("../Lake")}}, "Self has its head under Lake"},
			{SWING, {}, "Swing from (pick one)"},
			{SWING, {{"point_path", NodePath("../Ring")}, {"stiff", true}}, "Swing from Ring on a pole"},
			{SWING, {{"point_variable", "ring"}, {"rope_length", 3}, {"climb_speed", 1}},
					"Swing from [ring] on a rope 3 long, climbing the rope"},
			{SWING, {{"point_variable", "ring"}, {"rope_length_variable", "far"}, {"stiff", true}},
					"Swing from [ring] on a pole [far] long"},
	});
}

TEST_F(WaterAndRopeTest, SaysWhatIsMissing) {
	Area2D *dry = solid<Area2D>("Dry", Vector2(), rectangle(10, 10));
	dry->set_monitoring(false);
	hero(0);
	add("Thought");
	const NodePath thought("../../Thought"), nobody("../../Nobody"), body("../../Hero");
	for (const auto &[kind, settings, warning] : std::vector<std::tuple<const char *, Settings, const char *>>{
				 {SWIM, {{"body_path", thought}}, "Swim on Machine: Thought is not a character body"},
				 {SWIM, {{"body_path", body}}, "Swim on Machine: Water is not an Area and holds none"},
				 {SWIM, {{"body_path", body}, {"water_path", NodePath("../../Dry")}},
						 "Swim on Machine: Dry has Monitoring off"},
				 {DEPTH, {{"node_path", nobody}}, "Get Water Depth on Machine: Who points at nothing"},
				 {DEPTH, {{"node_path", body}}, "Get Water Depth on Machine: Store In is empty"},
				 {DEPTH, {{"node_path", body}, {"store_in", "depth"}},
						 "Get Water Depth on Machine: there is no water in the level"},
				 {DEPTH, {{"node_path", body}, {"store_in", "depth"}, {"water_path", thought}},
						 "Get Water Depth on Machine: Thought is not water and holds none"},
				 {SWING, {{"body_path", nobody}}, "Swing on Machine: nothing is not a character body"},
				 {SWING, {{"body_path", body}}, "Swing on Machine: there is no point"},
				 {SWING, {{"body_path", body}, {"point_path", thought}},
						 "Swing on Machine: Thought is not a 2D node with a place"},
		 }) {
		warnings.clear();
		play(Array::make(make(kind, settings)), {{"depth", 5.0}}, add("Self"));
		run(0.05);
		ASSERT_EQ(warnings.size(), 1u) << warning;
		EXPECT_TRUE(warnings[0].starts_with(warning)) << warnings[0];
		memdelete(machine->get_parent());
	}
	warnings.clear();
	EXPECT_FALSE(is_in_water(root->get_node_or_null("Hero"), {}));
	EXPECT_EQ(warnings.size(), 1u);
}

// ---- How deep ----

TEST_F(WaterAndRopeTest, DepthIsMeasuredFromTheSurfaceToTheFeet) {
	pool();
	lake();
	const auto depth_of = [&](Node *p_who) {
		play(Array::make(make(DEPTH, {{"store_in", "depth"}, {"run_mode", EVERY_FRAME}})), {{"depth", -1.0}}, p_who);
		frames(3);
		const double depth = value("depth");
		memdelete(machine);
		return depth;
	};
	Node2D *stick = add<Node2D>("Stick");
	stick->set_position(Vector2(0, 30));
	CharacterBody2D *wader = hero(12), *diver = hero(150), *bather = hero(-1);
	wader->set_collision_layer(2);
	EXPECT_NEAR(depth_of(stick), 30, 0.01);
	EXPECT_NEAR(depth_of(wader), 12, 0.01);
	EXPECT_NEAR(depth_of(diver), 150, 0.01);
	EXPECT_EQ(depth_of(bather), 0);
	Node *deep = solid<CharacterBody3D>("Deep", Vector3(0, 0.4f, 0), round<CapsuleShape3D>(0.4f, 1.8f));
	EXPECT_NEAR(depth_of(deep), 0.5, 0.01);

	for (const auto &[who, depths] : {std::pair((Node *)wader, "feet"), {diver, "feet waist head"}, {bather, ""}}) {
		for (const auto &[how_deep, name] : {std::pair(0, "feet"), {1, "waist"}, {2, "head"}}) {
			EXPECT_EQ(is_in_water(who, {{"how_deep", how_deep}}), std::string(depths).find(name) != std::string::npos)
					<< depths << "/" << name;
		}
	}
}

TEST_F(WaterAndRopeTest, WhoIsBornInTheWaterKnowsItBesideOthers) {
	pool();
	play(Array::make(make("SCCheckAction", {{"condition", make(IN_WATER)}, {"run_mode", EVERY_FRAME}})), {}, hero(100));
	frames(10);
	play(Array::make(make("SCCheckAction", {{"condition", make(IN_WATER)}, {"store_in", "answer"}})),
			{{"answer", Variant()}}, hero(100));
	EXPECT_EQ(value("answer"), Variant(true));
}

// ---- Swim ----

TEST_F(WaterAndRopeTest, InTheWaterNothingPulls) {
	Area2D *water = pool();
	InputMap::get_singleton()->add_action("rise");
	CharacterBody2D *body = hero(100);
	body->set_meta("tallowmere_gravity_scale", 0.5);
	const Array swimming =
			Array::make(make(SWIM,
								{{"water_path", NodePath("../../Pool")}, {"settles_at", 12.0}, {"up_input", "rise"},
										{"swim_speed", 60.0}, {"entered_event", "splash"}, {"left_event", "out"}}),
					make("SCMoveCharacterAction"));
	const auto weight = [&] { return (double)body->get_meta("tallowmere_gravity_scale"); };
	play_states(
			Array::make(state("Wet", swimming, Array::make(transition("go", "Dry"))), state("Dry", Array())), {}, body);
	frames(5);
	EXPECT_EQ(heard(), Words({"splash"}));
	EXPECT_EQ(weight(), 0);
	EXPECT_NEAR(body->get_velocity().y, 12, 0.01);
	Input::get_singleton()->action_press("rise");
	frames(2);
	EXPECT_NEAR(body->get_velocity().y, -60, 0.01);
	body->set_position(Vector2(0, -100));
	frames(3);
	EXPECT_EQ(heard(), Words({"out"}));
	Input::get_singleton()->action_release("rise");

	// Whatever ends it gives the weight back: the water goes, or the state is left with the settings changed.
	body->set_position(Vector2(0, 100));
	body->set_velocity(Vector2());
	frames(3);
	EXPECT_EQ(weight(), 0);
	heard();
	water->set_monitoring(false);
	frames(2);
	EXPECT_EQ(weight(), 0.5);
	EXPECT_EQ(heard(), Words({"out"}));
	EXPECT_EQ(warnings.size(), 1u);
	warnings.clear();
	water->set_monitoring(true);
	body->set_position(Vector2(0, 100));
	frames(3);
	EXPECT_EQ(weight(), 0);
	Object::cast_to<Resource>(swimming[0])->set("body_path", NodePath("../../Pool"));
	machine->call("send_event", "go");
	frames(1);
	EXPECT_EQ(weight(), 0.5);
	EXPECT_FALSE(body->has_meta("tallowmere_weight_out_of_water"));
	InputMap::get_singleton()->erase_action("rise");
}

// He is put ashore as one state leads to the next, or in a leap between. In the pond beside it he never was.
TEST_F(WaterAndRopeTest, WhoLeavesTheWaterBetweenTwoStatesWalksAgain) {
	pool();
	solid<Area2D>("Pond", Vector2(900, 100), rectangle(100, 100));
	CharacterBody2D *body = hero(100);
	const auto swims = [](const char *p_water) {
		return make(SWIM, {{"water_path", NodePath(p_water)}, {"entered_event", "in"}, {"left_event", "out"}});
	};
	play_states(Array::make(state("Walks", Array::make(swims("../../Pool")), Array::make(transition("in", "Swims"))),
						state("Swims", Array::make(swims("../../Pond"), swims("../../Pool")),
								Array::make(transition("out", "Walks"), transition("leap", "Leaps"))),
						state("Leaps", Array::make(make("SCWaitAction", {{"seconds", 0.2}})),
								Array::make(transition("FINISHED", "Swims")))),
			{}, body);
	const auto where = [&] { return machine->get("current_state").stringify(); };
	for (const bool leaps : {false, true}) {
		SCOPED_TRACE(leaps);
		body->set_position(Vector2(0, 100));
		for (int tick = 0; where() != "Swims"; tick++) {
			ASSERT_LT(tick, 10);
			frames(1);
		}
		if (leaps) {
			frames(5);
			EXPECT_EQ(where(), "Swims");
			machine->call("send_event", "leap");
		}
		body->set_position(Vector2(0, -200));
		run(0.5);
		EXPECT_EQ(where(), "Walks");
	}
}

TEST_F(WaterAndRopeTest, WhoRisesComesToRestHalfOutOfTheWater) {
	pool();
	InputMap::get_singleton()->add_action("rise");
	Input::get_singleton()->action_press("rise");
	for (const Settings &way : {Settings{{"settles_at", -60.0}}, {{"up_input", "rise"}, {"swim_speed", 60.0}}}) {
		CharacterBody2D *body = hero(100);
		const Ref<Resource> swim = make(SWIM, way);
		swim->set("water_path", NodePath("../../Pool"));
		swim->set("left_event", "out");
		play(Array::make(swim, make("SCMoveCharacterAction")), {}, body);
		frames(300);
		EXPECT_EQ(heard(), Words()) << way[0].first;
		EXPECT_NEAR(body->get_position().y, 0, 1) << way[0].first;
		memdelete(body);
	}
	InputMap::get_singleton()->erase_action("rise");
}

TEST_F(WaterAndRopeTest, WhoSwimsUpAgainstALowBankClimbsOut) {
	pool();
	InputMap::get_singleton()->add_action("rise");
	Input::get_singleton()->action_press("rise");
	for (const float height : {0.0f, 8.0f, 30.0f}) {
		StaticBody2D *bank = solid<StaticBody2D>("Bank", Vector2(150, 100 - height), rectangle(200, 200));
		CharacterBody2D *body = solid<CharacterBody2D>("Hero", Vector2(0, 80), capsule(10, 40));
		play(Array::make(make(SWIM,
								 {{"water_path", NodePath("../../Pool")}, {"up_input", "rise"}, {"swim_speed", 60.0},
										 {"left_event", "out"}}),
					 make("SCMoveCharacterAction", {{"direction", Vector2(1, 0)}, {"speed", 60.0}})),
				{}, body);
		frames(50);
		EXPECT_NEAR(body->get_velocity().y, -60, 1) << "still in the deep, at the wall";
		frames(190);
		const bool is_low = height < 10;
		EXPECT_EQ(!heard().empty(), is_low) << height;
		EXPECT_EQ(body->get_position().x > 60, is_low) << height;
		EXPECT_NEAR(body->get_position().y, is_low ? -height - 20 : 0, 1) << height;
		memdelete(body);
		memdelete(bank);
	}
	InputMap::get_singleton()->erase_action("rise");
}

TEST_F(WaterAndRopeTest, AJumpInTheWaterIsAsHighAsOnLand) {
	pool();
	const Settings in_the_pool = {{"water_path", NodePath("../../Pool")}, {"settles_at", 12.0}, {"swim_speed", 60.0}};
	for (const float depth : {15.0f, 150.0f}) {
		StaticBody2D *ground = solid<StaticBody2D>("Ground", Vector2(0, depth + 10), rectangle(400, 20));
		CharacterBody2D *body = hero(depth);
		play(Array::make(make(SWIM, in_the_pool), make("SCMoveCharacterAction")), {}, body);
		frames(30);
		const float feet = body->get_position().y;
		play(Array::make(make("SCJumpAction", {{"height", 100.0}})), {}, body);
		float top = feet;
		for (int frame = 0; frame < 60; frame++) {
			frames(1);
			top = std::min(top, body->get_position().y);
		}
		EXPECT_NEAR(feet - top, 100, 8) << depth;
		memdelete(body);
		memdelete(ground);
	}
}

/// Whichever of the two begins and ends first.
TEST_F(WaterAndRopeTest, LighterInTheWaterIsNoLighterAfterwards) {
	pool();
	CharacterBody2D *body = hero(100);
	const auto plays = [&](const Ref<Resource> &p_action) {
		play_states(Array::make(state("Off", Array(), Array::make(transition("on", "On"))),
							state("On", Array::make(p_action), Array::make(transition("off", "Off")))),
				{}, body);
		return machine;
	};
	Node *swims = plays(make(SWIM, {{"water_path", NodePath("../../Pool")}}));
	Node *is_light = plays(make("SCSetGravityAction", {{"change", 0}, {"strength", 0.25}, {"reset_on_exit", true}}));
	for (const auto &[first, second] : {std::pair(swims, is_light), std::pair(is_light, swims)}) {
		for (const auto &[ends_first, ends_last] : {std::pair(first, second), std::pair(second, first)}) {
			for (const auto &[who, event] :
					{std::pair(first, "on"), {second, "on"}, {ends_first, "off"}, {ends_last, "off"}}) {
				who->call("send_event", event);
				frames(3);
			}
			EXPECT_EQ(body->get_meta("tallowmere_gravity_scale", 1.0), Variant(1.0));
		}
	}
}

// ---- Swing ----

TEST_F(WaterAndRopeTest, ASwingKeepsItsHeight) {
	Node2D *ring = add<Node2D>("Ring");
	CharacterBody2D *body = hero(20);
	body->set_position(Vector2(100, 0));
	Line2D *line = add<Line2D>("Rope");
	play_states(Array::make(state("Swinging",
									Array::make(make(SWING,
											{{"point_path", NodePath("../../Ring")}, {"slows_down", 0.0},
													{"rope_line_path", NodePath("../../Rope")}})),
									Array::make(transition("go", "Free"))),
						state("Free", Array())),
			{}, body);
	double fastest = 0, highest = 1000;
	for (int frame = 0; frame < 1000; frame++) {
		frames(1);
		const Vector2 place = body->get_position();
		ASSERT_NEAR(place.length(), 100, 0.6);
		if (std::abs(place.x) < 4) {
			fastest = std::max<double>(fastest, body->get_velocity().length());
		}
		highest = frame > 850 ? std::min<double>(highest, place.y) : highest;
	}
	EXPECT_GT(fastest, 435);
	EXPECT_LT(fastest, 455);
	EXPECT_NEAR(highest, 0, 5);
	EXPECT_EQ(line->get_point_count(), 2);

	root->remove_child(ring);
	const Vector2 here = body->get_position();
	frames(5);
	EXPECT_EQ(body->get_position(), here);
	root->add_child(ring);
	machine->call("send_event", "go");
	frames(1);
	EXPECT_EQ(line->get_point_count(), 0);
}

TEST_F(WaterAndRopeTest, APointThatMovesTakesItsSwingerAlong) {
	Node2D *hook = add<Node2D>("Hook");
	CharacterBody2D *body = hero(120);
	play(Array::make(make(SWING, {{"point_path", NodePath("../../Hook")}})), {}, body);
	double widest = 0;
	for (int frame = 0; frame < 480; frame++) {
		hook->set_position(Vector2(300 * std::min(frame / 180.0f, 1.0f), 0));
		frames(1);
		const Vector2 rope = body->get_position() - hook->get_position();
		widest = std::max(widest, std::abs(Math::rad_to_deg((double)std::atan2(rope.x, rope.y))));
	}
	EXPECT_LT(widest, 40);
	EXPECT_GT(widest, 10);

	hook->set_position(Vector2());
	frames(1);
	EXPECT_LT(body->get_velocity().length(), 300) << "put elsewhere, it hurls nobody along";
}

TEST_F(WaterAndRopeTest, NoGravityOfItsOwnMeansTheProjects) {
	add<Node2D>("Ring");
	std::vector<Vector2> ends;
	for (const double gravity : {0.0, -50.0}) {
		CharacterBody2D *body = hero(20);
		body->set_position(Vector2(100, 0));
		play(Array::make(make(SWING, {{"point_path", NodePath("../../Ring")}, {"gravity", gravity}})), {}, body);
		frames(20);
		ends.push_back(body->get_position());
		memdelete(body);
	}
	EXPECT_GT(ends[0].y, 20);
	EXPECT_EQ(ends[0], ends[1]);
}

TEST_F(WaterAndRopeTest, AWallStopsTheSwinger) {
	add<Node2D>("Ring");
	solid<StaticBody2D>("Wall", Vector2(-60, 100), rectangle(100, 300));
	CharacterBody2D *body = hero(20);
	body->set_position(Vector2(100, 0));
	play(Array::make(make(SWING, {{"point_path", NodePath("../../Ring")}})), {}, body);
	frames(40);
	double fastest = 0;
	for (int frame = 0; frame < 120; frame++) {
		frames(1);
		fastest = std::max<double>(fastest, body->get_velocity().length());
	}
	EXPECT_LT(fastest, 60);
}

TEST_F(WaterAndRopeTest, ARopeThatIsHeldBackThrowsNobodyAbout) {
	for (const bool is_tower : {false, true}) {
		Node2D *ring = add<Node2D>("Ring");
		Node *wall = is_tower ? solid<StaticBody2D>("Wall", Vector2(70, 200), rectangle(60, 600))
							  : solid<StaticBody2D>("Wall", Vector2(0, 150), rectangle(200, 20));
		CharacterBody2D *body = hero(20);
		body->set_position(is_tower ? Vector2(150, 150) : Vector2(0, 300));
		play(Array::make(make(SWING,
					 {{"point_path", NodePath("../../Ring")}, {"climb_speed", 96.0}, {"shortest", 32.0},
							 {"direction_variable", "stick"}})),
				{{"stick", Vector2(0, -1)}}, body);
		double fastest = 0;
		for (const Vector2 &stick : {Vector2(0, -1), Vector2(1, 1), Vector2(-1, -1)}) {
			set_value("stick", stick);
			for (int frame = 0; frame < 200; frame++) {
				frames(1);
				fastest = std::max<double>(fastest, body->get_velocity().length());
			}
		}
		EXPECT_LT(fastest, 15 * 32) << is_tower;
		for (Node *node : {(Node *)ring, wall, (Node *)body}) {
			memdelete(node);
		}
	}
}

TEST_F(WaterAndRopeTest, HoldingAWayPumpsAndClimbs) {
	add<Node2D>("Ring");
	CharacterBody2D *body = hero(20);
	body->set_position(Vector2(0, 100));
	play(Array::make(make(SWING,
				 {{"point_path", NodePath("../../Ring")}, {"pump", 300.0}, {"climb_speed", 50.0}, {"shortest", 16.0},
						 {"direction_variable", "stick"}})),
			{{"stick", Vector2(0, -1)}}, body);
	frames(60);
	EXPECT_NEAR(body->get_position().y, 50, 2);
	set_value("stick", Vector2(1, 0));
	frames(20);
	EXPECT_GT(body->get_position().x, 5);
	set_value("stick", "up");
	frames(5);
	EXPECT_TRUE(body->get_position().is_finite());

	add<Node3D>("Hook")->set_position(Vector3(0, 5, 0));
	CharacterBody3D *deep = solid<CharacterBody3D>("Deep", Vector3(2, 5, 0), round<CapsuleShape3D>(0.4f, 1.8f));
	play(Array::make(make(SWING, {{"point_path", NodePath("../../Hook")}, {"stiff", true}})), {}, deep);
	for (int frame = 0; frame < 120; frame++) {
		frames(1);
		ASSERT_NEAR((deep->get_position() - Vector3(0, 5, 0)).length(), 2, 0.02);
	}
}

// ---- Everybody ----

TEST_F(WaterAndRopeTest, AnythingMayGoAtAnyTime) {
	for (const char *victim : {"Hero", "Pool", "Ring"}) {
		for (const bool is_freed : {true, false}) {
			Area2D *water = pool();
			Node2D *ring = add<Node2D>("Ring");
			CharacterBody2D *body = hero(80);
			const NodePath hero_path("../Hero");
			const Ref<Resource> swim = make(SWIM,
					{{"body_path", hero_path}, {"water_path", NodePath("../Pool")}, {"entered_event", "splash"},
							{"left_event", "out"}});
			const Ref<Resource> swing = make(SWING, {{"body_path", hero_path}, {"point_path", NodePath("../Ring")}});
			const Ref<Resource> depth =
					make(DEPTH, {{"node_path", hero_path}, {"store_in", "depth"}, {"run_mode", EVERY_FRAME}});
			play(Array::make(swim, swing, depth), {{"depth", 0.0}});
			machine->connect("event_sent", doing([&] {
				Node *node = root->get_node_or_null(victim);
				if (is_freed) {
					memdelete(node);
				} else {
					root->remove_child(node);
				}
			}),
					Object::CONNECT_ONE_SHOT);
			frames(10);
			EXPECT_EQ(root->get_node_or_null(victim), nullptr);
			for (Node *node : {(Node *)water, (Node *)ring, (Node *)body}) {
				if (!is_freed && !node->is_inside_tree()) {
					root->add_child(node);
				}
			}
			frames(5);
			memdelete(machine);
			if (Node *left = root->get_node_or_null("Hero")) {
				EXPECT_EQ((double)left->get_meta("tallowmere_gravity_scale", 1.0), 1.0);
			}
			for (const char *name : {"Hero", "Pool", "Ring"}) {
				if (Node *node = root->get_node_or_null(name)) {
					memdelete(node);
				}
			}
		}
	}
	warnings.clear();
}

} // namespace
