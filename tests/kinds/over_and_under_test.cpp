// Characters that crouch, step up, cling to walls and climb ledges.
#include "bodies_stage.h"
#include "kind_stage.h"

#include <godot_cpp/classes/animatable_body3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>

using namespace stage;

// Plays state machines on character bodies in small levels of boxes, then checks where the bodies
// end up, which events were sent and which warnings came. A test builds its solids, hands a body
// to play() or play_states(), lets physics frames pass and reads heard(), which empties the list
// as it returns it. The machine last played stays in machine, to be stopped, freed or sent events.
// The key that gets held is the input action duck, which must be taken away again because the
// engine's input map outlives a test. In 2D, down is positive.
class OverAndUnderTest : public WithBodies<KindStage> {
protected:
	static constexpr const char *MOVE = "SCMoveCharacterAction", *CROUCH = "SCCrouchAction", *STEP = "SCStepUpAction",
								*CLING = "SCWallClingAction", *LEDGE = "SCLedgeGrabAction";

	void SetUp() override {
		KindStage::SetUp();
		InputMap::get_singleton()->add_action("duck");
	}
	// The key is let go while its action still exists, so a test that ends with it held does not
	// hand a pressed key on to the next one.
	void TearDown() override {
		Input::get_singleton()->action_release("duck");
		InputMap::get_singleton()->erase_action("duck");
		KindStage::TearDown();
	}

	// The capsule is 1.8 tall, so a centre at 0.901 puts the feet a millimetre above a ground at
	// 0. That is where the 0.9 in the expected heights comes from, and the radius of 0.4 is why a
	// wall at x = 2 stops him at 1.6.
	CharacterBody3D *hero(const Vector3 &p_place = Vector3(0, 0.901f, 0)) {
		return solid<CharacterBody3D>("Hero", p_place, round<CapsuleShape3D>(0.4f, 1.8f));
	}
	/// A box that reaches up to the height.
	StaticBody3D *ground(float p_from, float p_to, float p_top) {
		// The box is 10 tall and its centre lies 5 below the wanted top. ground(2, 20, 0.25) is
		// centred on (11, -4.75), so its upper face is at 0.25. It reaches 5 to either side in z.
		return solid<StaticBody3D>("Ground", Vector3((p_from + p_to) / 2, p_top - 5, 0), box({p_to - p_from, 10, 10}));
	}
	void frames(int p_count) {
		for (int frame = 0; frame < p_count; frame++) {
			physics();
		}
	}
	// Counts 60 physics frames to a second and rounds to the nearest whole one: 0.25 seconds are
	// 15 frames, 0.35 are 21.
	void seconds(double p_seconds) { frames((int)std::lround(p_seconds * 60)); }
};

// ---- Words ----

TEST_F(OverAndUnderTest, Summaries) {
	// Empty settings show the defaults in words, and the name of a variable takes the place of the
	// number. A slide speed of zero or less drops the words about sliding, as the character then
	// sticks to the wall.
	expect_summaries({
			{CROUCH, {}, "Crouch to 1 tall"},
			{CROUCH, {{"crouched_height_variable", "low"}}, "Crouch to low tall"},
			{STEP, {}, "Step up onto anything 0.3 or lower"},
			{STEP, {{"tallest_step_variable", "step"}}, "Step up onto anything step or lower"},
			{CLING, {}, "Cling to walls, sliding 1.5"},
			{CLING, {{"slide_speed", -1.0}}, "Cling to walls"},
			{CLING, {{"slide_speed", 0.0}, {"only_while_held", "grab"}}, "Cling to walls while grab is held"},
			{CLING, {{"slide_speed_variable", "grip"}, {"only_while_held", "grab"}},
					"Cling to walls, sliding grip while grab is held"},
			{LEDGE, {}, "Climb a ledge up to 1.2 higher"},
			{LEDGE, {{"reach_up_variable", "arms"}}, "Climb a ledge up to arms higher"},
	});
}

TEST_F(OverAndUnderTest, Complaints) {
	// The first child is the collision shape. It gets a name of its own because the warnings name
	// the shape, not the body, when the shape is what is wrong.
	solid<CharacterBody2D>("Ball", Vector2(), circle(10))->get_child(0)->set_name("Round");
	solid<CharacterBody2D>("Crate", Vector2(), rectangle(20, 20))->get_child(0)->set_name("Square");
	add("Stone");
	const Settings stone = {{"body_path", NodePath("/root/Stone")}};
	expect_complaints({
			{CROUCH, stone,
					"Crouch on Machine: Stone has no CollisionShape under it, and a character with no shape has"},
			{CROUCH, {{"body_path", NodePath("../Nobody")}}, "Crouch on Machine: nothing has no CollisionShape"},
			{CROUCH, {{"body_path", NodePath("/root/Ball")}}, "Crouch on Machine: Round's shape has no"},
			{CROUCH, {{"body_path", NodePath("/root/Crate")}, {"crouched_height", 32.0}},
					"Crouch on Machine: Square is 20 tall and was asked to crouch to 32, which is no "
					"shorter"},
			{LEDGE, stone, "Ledge Grab on Machine: Stone is not a character body, and only a CharacterBody2D or"},
	});
	// These two warnings are looked for while the machine runs. Three frames pass and one warning
	// may come, so an action that complained once a frame would fail here. The list is emptied
	// first, since earlier warnings would be counted too.
	for (const auto &[kind, warning] :
			{std::pair(STEP, "Step Up on Machine: Stone is not"), {CLING, "Wall Cling on Machine: Stone is not"}}) {
		warnings.clear();
		play(Array::make(make(kind, stone)));
		frames(3);
		ASSERT_EQ(warnings.size(), 1u);
		EXPECT_TRUE(warnings[0].starts_with(warning)) << warnings[0];
		memdelete(machine);
	}
}

// ---- Crouching ----

TEST_F(OverAndUnderTest, TheFeetStayWhereTheyAre) {
	// One body and what crouching does to it: the height asked for, the property path that holds
	// the height of its kind of shape, and how far the shape must move along y. The size is a
	// scale set on the shape node.
	struct Case {
		const char *what;
		Ref<Shape2D> shape;
		double height;
		const char *crouched;
		float moved;
		bool upside_down = false;
		float size = 1;
	};
	// The shape moves by half of the height it loses, towards the feet. The box goes from 40 to 24
	// and moves by 8; at twice the size that is 16 in the body's own units. A height of -5 is
	// raised to 0.01, which gives (40 - 0.01) / 2 = 19.995. With the up direction turned round the
	// feet are at the top, hence -8.
	const Case flat[] = {
			{"capsule", capsule(10, 64), 32, "height", 16},
			{"box", rectangle(20, 40), 24, "size:y", 8},
			{"enlarged", rectangle(20, 40), 24, "size:y", 16, false, 2},
			{"to nothing", rectangle(20, 40), -5, "size:y", 19.995f},
			{"on the ceiling", rectangle(20, 40), 24, "size:y", -8, true},
	};
	for (const Case &each : flat) {
		SCOPED_TRACE(each.what);
		CharacterBody2D *body = solid<CharacterBody2D>("Body", Vector2(), each.shape);
		body->set_up_direction(Vector2(0, each.upside_down ? 1 : -1));
		CollisionShape2D *shape = Object::cast_to<CollisionShape2D>(body->get_child(0));
		shape->set_scale(Vector2(each.size, each.size));
		play(Array::make(make(CROUCH, {{"crouched_height", each.height}})), {}, body);
		// The body must get another shape resource while it crouches. Changing the height of the
		// given one would shorten whoever else uses it.
		EXPECT_NE(shape->get_shape(), each.shape);
		EXPECT_NEAR(
				(double)shape->get_shape()->get_indexed(NodePath(each.crouched)), std::max(each.height, 0.01), 1e-4);
		EXPECT_NEAR(shape->get_position().y, each.moved, 1e-3);
		// Stopping has to bring back the very same resource and an exact position, not one rebuilt
		// from the crouched numbers.
		machine->call("stop");
		EXPECT_EQ(shape->get_shape(), each.shape);
		EXPECT_EQ(shape->get_position(), Vector2());
		memdelete(body);
	}
	const Ref<Shape3D> tall = round<CapsuleShape3D>(0.4f, 2);
	// In 3D up is positive, so the sign is the other way round: from 2 tall to the default of 1
	// the shape moves by 0.5 against the up direction. Both rounds share one shape, whose height
	// is looked at after them.
	for (const float up : {1.0f, -1.0f}) {
		CharacterBody3D *body = solid<CharacterBody3D>("Body", Vector3(), tall);
		body->set_up_direction(Vector3(0, up, 0));
		play(Array::make(make(CROUCH)), {}, body);
		EXPECT_EQ(Object::cast_to<CollisionShape3D>(body->get_child(0))->get_position(), Vector3(0, -0.5f * up, 0));
		memdelete(body);
	}
	EXPECT_EQ(tall->get("height"), Variant(2.0)) << "whoever shares it never changed";
}

TEST_F(OverAndUnderTest, UnderABeamItStaysDownAndBehindItStandsUp) {
	ground(-10, 20, 0);
	// The beam spans x from 2 to 4 and its underside is at 1.3. The crouched hero, 1 tall, passes
	// below it, while the standing one at 1.8 does not fit.
	solid<StaticBody3D>("Beam", Vector3(3, 2.3f, 0), box({2, 2, 4}));
	CharacterBody3D *body = hero();
	CollisionShape3D *shape = Object::cast_to<CollisionShape3D>(body->get_child(0));
	const Ref<Shape3D> standing = shape->get_shape();
	Input::get_singleton()->action_press("duck");
	play(Array::make(make(CROUCH,
							 {{"stays_while_held", "duck"}, {"room_above_event", "room"},
									 {"no_room_above_event", "low"}, {"stood_up_event", "up"}}),
				 make(MOVE, {{"direction_variable", "way"}, {"speed", 2.0}})),
			{{"way", Vector2(1, 0)}}, body);
	// The first look overhead is reported at once. After that an event comes when the answer
	// changes, which is why the frames under the beam bring no second "low".
	frames(1);
	EXPECT_EQ(heard(), Words{"room"});
	seconds(1.5);
	EXPECT_EQ(heard(), Words{"low"});
	// At 2 m/s he is about 3.4 along when the key is let go and its release has been noticed,
	// still under the beam. He has to remember that he wants to stand up.
	Input::get_singleton()->action_release("duck");
	frames(10);
	EXPECT_EQ(heard(), Words());
	EXPECT_NE(shape->get_shape(), standing);
	seconds(1);
	// The order matters: the room is found first, then he stands. After 161 frames he is about 5.4
	// along, well past the far end of the beam.
	EXPECT_EQ(heard(), (Words{"room", "up"}));
	EXPECT_EQ(shape->get_shape(), standing);
	EXPECT_GT(body->get_position().x, 4.3f);
	EXPECT_TRUE(warnings.empty());
}

TEST_F(OverAndUnderTest, WhoIsTooShortToCrouchGetsOutOfItAllTheSame) {
	Input::get_singleton()->action_press("duck");
	// The body is 16 tall and is asked to crouch to 32, so it gets the warning and keeps its
	// height. The events must come nevertheless, or a state that waits for "up" would never be
	// left.
	play(Array::make(make(CROUCH,
				 {{"crouched_height", 32.0}, {"stays_while_held", "duck"}, {"room_above_event", "room"},
						 {"stood_up_event", "up"}})),
			{}, solid<CharacterBody2D>("Hero", Vector2(), rectangle(16, 16)));
	frames(2);
	EXPECT_EQ(heard(), Words{"room"});
	Input::get_singleton()->action_release("duck");
	frames(2);
	EXPECT_EQ(heard(), Words{"up"});
	EXPECT_EQ(warnings.size(), 1u);
}

TEST_F(OverAndUnderTest, InALevelOfAnotherSizeItLooksUpAsFarAsItIsTall) {
	for (const float size : {0.5f, 3.0f}) {
		// The ceiling value is the underside of the beam. The standing head is at -20, so -25
		// leaves room and -15 is in the way. Crouched, the head is at 0 and clear of both.
		for (const auto &[ceiling, says] : {std::pair(-25.0f, "room"), {-15.0f, "low"}}) {
			Node2D *level = add<Node2D>("Level");
			level->set_scale(Vector2(size, size));
			// The shape is divided by the scale of the level, so that it measures 20 by 40 in the
			// world at both sizes. A look overhead that used local lengths would go wrong: at half
			// size the shape is 80 tall in its own units.
			CharacterBody2D *body = solid<CharacterBody2D>("Body", Vector2(), rectangle(20 / size, 40 / size));
			// Keeps the local transform. Keeping the global one would give the body the inverse
			// scale and cancel what the test is about.
			body->reparent(level, false);
			StaticBody2D *beam = solid<StaticBody2D>("Beam", Vector2(0, ceiling - 10), rectangle(100, 20));
			frames(2);
			play(Array::make(make(CROUCH,
						 {{"crouched_height", 20 / size}, {"room_above_event", "room"},
								 {"no_room_above_event", "low"}})),
					{}, body);
			frames(2);
			EXPECT_EQ(heard(), Words{says}) << size;
			memdelete(level);
			memdelete(beam);
		}
	}
}

// The top of the lift is at 0, right under the hero's feet. As it rises it pushes into him from
// below, and that must not be taken for something overhead.
TEST_F(OverAndUnderTest, OnARisingLiftItStandsUp) {
	Node3D *lift = solid<AnimatableBody3D>("Lift", Vector3(0, -0.25f, 0), box({3, 0.5f, 3}));
	CharacterBody3D *body = hero();
	Input::get_singleton()->action_press("duck");
	play(Array::make(
				 make(CROUCH, {{"stays_while_held", "duck"}, {"no_room_above_event", "low"}, {"stood_up_event", "up"}}),
				 make(MOVE)),
			{}, body);
	// Moves the lift 2 / 60 of a metre before each physics frame, which is 2 m/s, or two thirds of
	// a metre in one call.
	const auto rise = [&] {
		for (int frame = 0; frame < 20; frame++) {
			lift->translate(Vector3(0, 2 / 60.0f, 0));
			physics();
		}
	};
	rise();
	EXPECT_EQ(heard(), Words());
	Input::get_singleton()->action_release("duck");
	rise();
	EXPECT_EQ(heard(), Words{"up"});
}

TEST_F(OverAndUnderTest, ItGivesBackTheShapeOfWhomItShortened) {
	ground(-10, 10, 0);
	CharacterBody3D *first = hero(), *second = hero(Vector3(5, 0.901f, 0));
	second->set_name("Second");
	CollisionShape3D *shape = Object::cast_to<CollisionShape3D>(first->get_child(0));
	const Ref<Shape3D> standing = shape->get_shape();
	const Ref<Resource> crouch = make(CROUCH, {{"body_path", NodePath("/root/Hero")}});
	play(Array::make(crouch));
	frames(2);
	// The path is changed while the hero is still crouched. When the machine is freed he must get
	// his shape back, so the action has to go by the body it shortened and not look the path up
	// again.
	crouch->set("body_path", NodePath("/root/Second"));
	EXPECT_NE(shape->get_shape(), standing);
	memdelete(machine);
	EXPECT_EQ(shape->get_shape(), standing);

	// It goes together with the scene, or under a low ceiling.
	play(Array::make(make(CROUCH)), {}, first);
	// Leaving the tree ends the crouch at once. Coming back starts it anew, as the warning
	// expected further down is about standing up a second time.
	root->remove_child(first);
	EXPECT_EQ(shape->get_shape(), standing);
	root->add_child(first);
	frames(2);
	// The underside is at 1.2, between the crouched height of 1 and the standing height of 1.8.
	solid<StaticBody3D>("Ceiling", Vector3(0, 2.2f, 0), box({2, 2, 2}));
	EXPECT_TRUE(warnings.empty());
	// Stopping gives the shape back whether there is room or not. The warning comes with the next
	// frame, hence the wait before it is counted.
	machine->call("stop");
	EXPECT_EQ(shape->get_shape(), standing);
	frames(1);
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_TRUE(warnings[0].starts_with("Crouch on Machine: Hero stood up with something overhead in the way"));
}

TEST_F(OverAndUnderTest, FromOneCrouchToTheNextItStaysDown) {
	ground(-10, 10, 0);
	CharacterBody3D *body = hero();
	play_states(Array::make(state("Sneaking", Array::make(make(CROUCH)), Array::make(transition("crawl", "Crawling"))),
						state("Crawling", Array::make(make(CROUCH, {{"crouched_height", 0.9}})),
								Array::make(transition("up", "Standing"))),
						state("Standing", Array())),
			{}, body);
	// The ceiling is put up once he is crouched, since a standing hero would already be stuck in
	// it.
	solid<StaticBody3D>("Ceiling", Vector3(0, 2.2f, 0), box({2, 2, 2}));
	frames(2);
	// One crouch ends and the next begins under a ceiling at 1.2. Nothing may be said about
	// standing up in between, because he goes from 1 to 0.9. The state after that has no crouch,
	// and there the warning is due.
	machine->call("send_event", "crawl");
	frames(2);
	EXPECT_TRUE(warnings.empty());
	machine->call("send_event", "up");
	frames(2);
	EXPECT_EQ(warnings.size(), 1u);
}

TEST_F(OverAndUnderTest, WhoStandsUpSomewhereElseHasRoomThere) {
	ground(-10, 10, 0);
	CharacterBody3D *body = hero();
	play(Array::make(make(CROUCH)), {}, body);
	solid<StaticBody3D>("Ceiling", Vector3(0, 2.2f, 0), box({2, 2, 2}));
	frames(2);
	// He is moved after the stop but before a frame has passed. The look overhead must therefore
	// be made where he is by then, 5 further on, and not where he stood up.
	machine->call("stop");
	// As a loaded game puts him there.
	body->translate(Vector3(5, 0, 0));
	frames(2);
	EXPECT_TRUE(warnings.empty());
}

// ---- Steps ----

TEST_F(OverAndUnderTest, WhoIsSwitchedOffStandsUpWithoutAWord) {
	CharacterBody3D *body = hero();
	play_states(Array::make(state("Low", Array::make(make(CROUCH)), Array::make(transition("up", "High"))),
						state("High", Array())),
			{}, body);
	// The machine sits below the body and would be switched off along with it. Processing in spite
	// of that, it can still take the event and leave the crouch.
	machine->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	frames(2);
	body->set_process_mode(Node::PROCESS_MODE_DISABLED);
	frames(2);
	machine->call("send_event", "up");
	frames(2);
	EXPECT_EQ(machine->get("current_state").stringify(), "High");
	EXPECT_TRUE(warnings.empty());
}

TEST_F(OverAndUnderTest, KerbsAreStepsAndBlocksAreWalls) {
	// The tallest step is 0.3 by default, so 0.25 is taken and 0.5 is not. Both speeds are tried
	// because a slow body gets far less way per frame onto the step.
	for (const auto &[height, takes_it] : {std::pair(0.25f, true), {0.5f, false}}) {
		for (const double speed : {1.0, 4.0}) {
			SCOPED_TRACE(testing::Message() << height << " m at " << speed << " m/s");
			Node *floor = ground(-10, 2, 0), *step = ground(2, 20, height);
			CharacterBody3D *body = hero();
			play(Array::make(make(STEP, {{"stepped_event", "up"}}),
						 make(MOVE, {{"direction", Vector2(1, 0)}, {"speed", speed}})),
					{}, body);
			float highest = 0;
			for (int frame = 0; frame < 5 * 60; frame++) {
				physics();
				// The highest point is kept to catch a hop: he may rise 5 cm above his final
				// height and no more.
				highest = std::max(highest, body->get_position().y);
			}
			EXPECT_EQ(heard(), takes_it ? Words{"up"} : Words());
			EXPECT_NEAR(body->get_position().y, takes_it ? 0.9 + height : 0.9, 0.02);
			EXPECT_LT(highest, (takes_it ? 0.9 + height : 0.9) + 0.05);
			// Taking the kerb must not cost time: 4 m/s for 5 seconds is 20. Before the block he
			// stops at 2 less his radius, 1.6.
			EXPECT_NEAR(body->get_position().x, takes_it ? speed * 5 : 1.6, 0.1);
			for (Node *each : {(Node *)body, floor, step}) {
				memdelete(each);
			}
		}
	}
}

/// The next stair, or the lintel, stands where the tallest step would end.
TEST_F(OverAndUnderTest, StairsAndSillsAreNoWalls) {
	for (const bool is_door : {false, true}) {
		for (const Ref<Shape3D> &shape : {box({0.7f, 1.8f, 0.7f}), round<CylinderShape3D>(0.35f, 1.8f)}) {
			std::vector<Node *> level = {ground(-10, is_door ? 30 : 2, 0)};
			if (is_door) {
				// The sill is 0.1 high and the lintel's underside is at 2. On the sill the body
				// reaches 1.9 and fits, but raised by a full step of 0.3 it would reach 2.1 and
				// hit the lintel.
				level.push_back(ground(2, 2.2f, 0.1f));
				level.push_back(solid<StaticBody3D>("Lintel", Vector3(2.1f, 2.5f, 0), box({0.2f, 1, 10})));
			}
			for (int stair = 0; !is_door && stair < 6; stair++) {
				// Two stairs together are 0.34 high, more than the tallest step, and each is
				// narrower than the body. Whoever tries a full step at once finds the second stair
				// in front of him.
				const float from = 2 + 0.28f * stair;
				level.push_back(ground(from, stair == 5 ? 30 : from + 0.28f, 0.17f * (stair + 1)));
			}
			CharacterBody3D *body = solid<CharacterBody3D>("Hero", Vector3(0, 0.901f, 0), shape);
			play(Array::make(make(STEP), make(MOVE, {{"direction", Vector2(1, 0)}, {"speed", 3.0}})), {}, body);
			seconds(3);
			EXPECT_GT(body->get_position().x, 4) << is_door << shape->get_class().utf8().get_data();
			memdelete(body);
			for (Node *each : level) {
				memdelete(each);
			}
		}
	}
}

/// Most characters are capsules: round feet touch an edge aslant and come off each step.
TEST_F(OverAndUnderTest, RoundFeetRunUpStairsAsFastAsOthers) {
	// A flight of equal stairs and the way it is walked. One who leans is pushed sideways against
	// a wall as he climbs.
	struct Stair {
		double speed, acceleration;
		float rise, depth;
		bool leans, is_climbed;
	};
	const Stair stairs[] = {
			{5, 0, 0.18f, 0.28f, false, true},
			{5, 20, 0.18f, 0.28f, true, true},
			{3, 0, 0.25f, 0.25f, true, true},
			{8, 20, 0.25f, 0.25f, false, true},
			{8, 0, 0.05f, 0.3f, true, true},
			{5, 0, 0.34f, 0.34f, false, false},
			{3, 20, 0.4f, 0.4f, false, false},
	};
	constexpr int STEPS = 12;
	// The same flights for a wide and a slim capsule, as the radius decides how aslant the foot
	// meets the edge.
	for (const Ref<Shape3D> &shape : {round<CapsuleShape3D>(0.5f, 2), round<CapsuleShape3D>(0.3f, 1.8f)}) {
		for (const Stair &each : stairs) {
			SCOPED_TRACE(testing::Message() << each.rise << " x " << each.depth << " m at " << each.speed << " m/s"
											<< (each.leans ? ", leaning" : ""));
			std::vector<Node *> level = {ground(-10, 0, 0)};
			for (int step = 0; step < STEPS; step++) {
				const float from = each.depth * step;
				level.push_back(ground(from, step == STEPS - 1 ? 30 : from + each.depth, each.rise * (step + 1)));
			}
			if (each.leans) {
				// The near side of the wall is at z = 0.6, so the wide capsule has 0.1 to go
				// before it rubs along it and the slim one 0.3.
				level.push_back(solid<StaticBody3D>("Wall", Vector3(0, 0, 1.1f), box({60, 20, 1})));
			}
			CharacterBody3D *body = solid<CharacterBody3D>("Hero", Vector3(-4, 1.01f, 0), shape);
			const Vector2 way = Vector2(1, each.leans ? 0.4f : 0).normalized();
			play(Array::make(make(STEP),
						 make(MOVE, {{"direction", way}, {"speed", each.speed}, {"acceleration", each.acceleration}})),
					{}, body);
			// The front edge of the top stair, 11 depths along. Counting starts at x = 0, so the
			// run-up from -4 is left out.
			const float end = each.depth * (STEPS - 1);
			int on_stair = 0;
			for (int frame = 0; frame < 5 * 60 && body->get_position().x < end; frame++) {
				physics();
				on_stair += body->get_position().x >= 0;
			}
			if (each.is_climbed) {
				// Allows the time that 60 percent of the speed would need. For the first flight,
				// 3.08 m at 5 m/s are 37 frames, and the limit is about 61. Leaning, just the
				// forward part of the speed counts.
				EXPECT_LT(on_stair, 60 * end / (each.speed * way.x) / 0.6);
			} else {
				EXPECT_LT(body->get_position().x, 0);
			}
			memdelete(body);
			for (Node *part : level) {
				memdelete(part);
			}
		}
	}
}

TEST_F(OverAndUnderTest, OnlyWhoWalksIntoAStepTakesIt) {
	solid<StaticBody2D>("Floor", Vector2(0, 10), rectangle(2000, 20));
	// The kerb begins at x = 30 and is 10 high, within the tallest step of 16. The hero is 20 wide
	// and touches it with his centre at 20.
	solid<StaticBody2D>("Kerb", Vector2(50, -5), rectangle(40, 10));
	CharacterBody2D *body = solid<CharacterBody2D>("Hero", Vector2(0, -20.1f), rectangle(20, 40));
	play(Array::make(make(STEP, {{"tallest_step", 16.0}, {"stepped_event", "up"}}),
				 make(MOVE, {{"direction_variable", "way"}, {"speed", 100.0}})),
			{{"way", Vector2(1, 0)}}, body);
	while (!body->is_on_wall()) {
		physics();
	}
	// Still beside the wall, but on its way back.
	body->set_meta("tallowmere_asked_speed", Vector2(-100, 0));
	// The speed noted on the body points away from the kerb although it still counts as touching.
	// The step has to go by that wish and not by the contact.
	set_value("way", Vector2());
	frames(1);
	EXPECT_EQ(heard(), Words());
	set_value("way", Vector2(1, 0));
	frames(5);
	EXPECT_EQ(heard(), Words{"up"});
	// The kerb's top at -10 less half of his height gives -30. His speed is still the full 100, so
	// the step did not brake him.
	EXPECT_NEAR(body->get_position().y, -30, 0.3);
	EXPECT_NEAR(body->get_velocity().x, 100, 0.1);
}

/// A round foot would slip off the edge again and again.
TEST_F(OverAndUnderTest, WhoWalksAlongAKerbDoesNotBob) {
	solid<StaticBody3D>("Floor", Vector3(0, -0.5f, 0), box({60, 1, 60}));
	// The kerb begins at x = 0 and is 0.25 high. The hero starts 2 cm beside it.
	solid<StaticBody3D>("Kerb", Vector3(10, 0, 0), box({20, 0.5f, 60}));
	// At 75 degrees he nears the kerb with 0.26 m/s, at 86 with just 0.07, so his centre is still
	// short of the edge after 4 seconds.
	for (const double degrees : {75.0, 86.0}) {
		Ref<CapsuleShape3D> shape;
		shape.instantiate();
		shape->set_radius(0.4f);
		shape->set_height(1.8f);
		CharacterBody3D *body = solid<CharacterBody3D>("Hero", Vector3(-0.42f, 0.91f, -20), shape);
		const double angle = Math::deg_to_rad(degrees);
		play(Array::make(make(STEP, {{"tallest_step", 0.3}}),
					 make(MOVE, {{"direction", Vector2(std::cos(angle), std::sin(angle))}, {"speed", 1.0}})),
				{}, body);
		// Sums the movement up and down. One climb is 0.25, while slipping off and climbing again
		// would add twice that each time and soon pass 0.6.
		float up_and_down = 0;
		for (int frame = 0; frame < 4 * 60; frame++) {
			const float before = body->get_position().y;
			physics();
			up_and_down += std::abs(body->get_position().y - before);
		}
		EXPECT_LT(up_and_down, 0.6f) << degrees;
		EXPECT_GT(body->get_position().y, 1.0f) << degrees;
		memdelete(body);
	}
}

// ---- Walls ----

TEST_F(OverAndUnderTest, AWallSlowsTheFall) {
	solid<StaticBody2D>("Wall", Vector2(20, 0), rectangle(20, 4000));
	CharacterBody2D *body = solid<CharacterBody2D>("Hero", Vector2(0, -1900), rectangle(20, 40));
	play(Array::make(make(CLING,
							 {{"slide_speed", 48.0}, {"only_while_held", "duck"}, {"lets_go_after", 0.5},
									 {"clinging_event", "hold"}, {"let_go_event", "slip"}}),
				 make(MOVE, {{"direction", Vector2(1, 0)}, {"speed", 100.0}})),
			{}, body);
	// Tells how far he fell since the last call and remembers the new height. Called without using
	// the result, it sets the mark anew.
	auto fallen = [&, from = body->get_position().y]() mutable {
		return body->get_position().y - std::exchange(from, body->get_position().y);
	};
	seconds(0.5);
	EXPECT_GT(fallen(), 100);
	EXPECT_EQ(heard(), Words());
	Input::get_singleton()->action_press("duck");
	frames(2);
	fallen();
	seconds(0.25);
	// A slide of 48 a second makes 12 in a quarter of one.
	EXPECT_NEAR(fallen(), 12, 1);
	EXPECT_EQ(heard(), Words{"hold"});

	// Set back to a checkpoint it goes on from there.
	body->set_position(Vector2(0.1f, -1500));
	fallen();
	frames(6);
	EXPECT_NEAR(fallen(), 48 * 0.1, 3);
	// He has clung for 23 frames by now, so the limit of half a second runs out early in this
	// stretch and the rest is free fall. The lone "slip" also shows that being set back did not
	// end the hold.
	seconds(0.5);
	EXPECT_EQ(heard(), Words{"slip"}) << "out of time";
	EXPECT_GT(fallen(), 50);
	// Letting the key go for a frame is enough to be allowed a new hold, though he is still pushed
	// against the wall.
	Input::get_singleton()->action_release("duck");
	frames(1);
	Input::get_singleton()->action_press("duck");
	frames(2);
	EXPECT_EQ(heard(), Words{"hold"});
}

// Each state has an action of its own for that.
TEST_F(OverAndUnderTest, TheNextStateKnowsWhoHoldsOnToAWall) {
	solid<StaticBody2D>("Wall", Vector2(20, 0), rectangle(20, 4000));
	CharacterBody2D *body = solid<CharacterBody2D>("Hero", Vector2(0, -1900), rectangle(20, 40));
	const Ref<Resource> moves = make(MOVE, {{"direction", Vector2(1, 0)}, {"speed", 100.0}}),
						clings = make(CLING,
								{{"slide_speed", 48.0}, {"only_while_held", "duck"}, {"lets_go_after", 0.5},
										{"clinging_event", "hold"}, {"let_go_event", "slip"}});
	play_states(Array::make(state("Falls", Array::make(clings, moves), Array::make(transition("hold", "Clings"))),
						state("Clings", Array::make(clings, moves), Array::make(transition("slip", "Falls")))),
			{}, body);
	seconds(0.2);
	Input::get_singleton()->action_press("duck");
	while (heard() != Words{"hold"}) {
		// Ends the loop if he falls to the foot of the wall without having caught it.
		ASSERT_LT(body->get_position().y, 1900);
		frames(1);
	}
	// The second state has just been entered and has not clung itself. It must learn from the
	// first that he was holding on, or no "slip" would come and he would stay in it.
	Input::get_singleton()->action_release("duck");
	frames(3);
	EXPECT_EQ(heard(), Words{"slip"}) << "the key was let go as the wall was caught";

	Input::get_singleton()->action_press("duck");
	seconds(1.5);
	// The falling state says "hold", the clinging one says it again, and the time runs out once.
	// The key stays down for the rest of the 1.5 seconds without a further "hold".
	EXPECT_EQ(heard(), (Words{"hold", "hold", "slip"})) << "in both states, and out of time until he has left the wall";
	Input::get_singleton()->action_release("duck");
}

TEST_F(OverAndUnderTest, AWeakPushHoldsOnToTheWall) {
	solid<StaticBody2D>("Wall", Vector2(20, 0), rectangle(20, 4000));
	CharacterBody2D *body = solid<CharacterBody2D>("Hero", Vector2(-1, -1900), rectangle(20, 40));
	// The acceleration gives about 3.3 of speed per frame, and the wall takes it away again. That
	// moves him by some 0.06 a frame, so little that contact could come and go; one "hold" and a
	// steady slide show that it does not.
	play(Array::make(make(CLING, {{"slide_speed", 48.0}, {"clinging_event", "hold"}, {"let_go_event", "slip"}}),
				 make(MOVE, {{"direction_variable", "way"}, {"speed", 100.0}, {"acceleration", 200.0}})),
			{{"way", Vector2(1, 0)}}, body);
	seconds(0.5);
	const float height = body->get_position().y;
	seconds(1);
	EXPECT_NEAR(body->get_position().y - height, 48, 1);
	EXPECT_EQ(heard(), Words{"hold"});
	set_value("way", Vector2(-1, 0));
	frames(5);
	EXPECT_EQ(heard(), Words{"slip"});
}

TEST_F(OverAndUnderTest, ItSticksToAWallWithoutASlideSpeed) {
	solid<StaticBody3D>("Wall", Vector3(1, 0, 0), box({1, 100, 10}));
	CharacterBody3D *body = hero(Vector3(0, 10, 0));
	// A speed of -2 from a variable counts as no sliding, the same as one set on the action.
	// Without a key to hold he clings by pushing alone.
	play(Array::make(make(CLING, {{"slide_speed_variable", "grip"}}), make(MOVE, {{"direction", Vector2(1, 0)}})),
			{{"grip", -2}}, body);
	seconds(0.2);
	const float height = body->get_position().y;
	seconds(2);
	EXPECT_NEAR(body->get_position().y, height, 0.02);
}

// ---- Ledges ----

TEST_F(OverAndUnderTest, ItClimbsWhatItCanReach) {
	struct Case {
		const char *what;
		float height;
		double reach;
		bool climbs;
	};
	// The wall must be no higher than the reach: 1 is within 1.2, while 2 needs the long arms. A
	// reach of 0 finds no ledge at all.
	for (const Case &each : {Case{"a low wall", 1, 1.2, true}, {"a high one", 2, 1.2, false},
				 {"with long arms", 2, 2.5, true}, {"no arms", 1, 0, false}}) {
		SCOPED_TRACE(each.what);
		Node *floor = ground(-10, 2, 0), *wall = ground(2, 20, each.height);
		CharacterBody3D *body = hero(Vector3(1.5f, 0.901f, 0));
		play_states(Array::make(state("Walk", Array::make(make(MOVE, {{"direction", Vector2(1, 0)}})),
										Array::make(transition("grab", "Grab"))),
							state("Grab",
									Array::make(make(LEDGE,
											{{"reach_up_variable", "reach"}, {"grabbed_event", "got it"},
													{"no_ledge_event", "nothing"}})),
									Array::make(transition("FINISHED", "Done"))),
							state("Done", Array())),
				{{"reach", each.reach}}, body);
		frames(20);
		machine->call("send_event", "grab", Variant());
		// Throws away what was sent so far, the "grab" included, so that the next frame's answer
		// stands alone.
		heard();
		frames(1);
		EXPECT_EQ(heard(), Words{each.climbs ? "got it" : "nothing"});
		// Without a ledge the action finishes in that very frame and the machine moves on. With
		// one it stays in the state until the climb is over.
		EXPECT_EQ(machine->get("current_state").stringify(), each.climbs ? "Grab" : "Done");
		seconds(0.4);
		EXPECT_EQ(machine->get("current_state").stringify(), "Done");
		EXPECT_NEAR(body->get_position().y, each.climbs ? 0.9 + each.height : 0.9, 0.01);
		// A step that a wall ends, ends up to a fifth of it before the wall.
		EXPECT_NEAR(body->get_position().x, each.climbs ? 2.2 : 1.6, 0.02);
		EXPECT_EQ(body->is_on_floor(), true);
		EXPECT_EQ(body->get_velocity(), Vector3());
		for (Node *each_node : {(Node *)body, floor, wall}) {
			memdelete(each_node);
		}
	}
}

TEST_F(OverAndUnderTest, ItClimbsOntoAPlatformThatGoesOn) {
	// The platform goes sideways or down by 2 a frame, 44 in all. A climb towards a fixed point in
	// the world would miss it.
	for (const Vector2 way : {Vector2(2, 0), Vector2(0, 2)}) {
		AnimatableBody2D *platform = solid<AnimatableBody2D>("Platform", Vector2(61, 0), rectangle(100, 20));
		CharacterBody2D *body = solid<CharacterBody2D>("Hero", Vector2(0, 10), rectangle(20, 40));
		play_states(Array::make(state("Fall", Array::make(make(MOVE, {{"direction", Vector2(1, 0)}, {"speed", 100.0}})),
										Array::make(transition("grab", "Grab"))),
							state("Grab", Array::make(make(LEDGE, {{"reach_up", 60.0}, {"over_the_edge", 20.0}})))),
				{}, body);
		frames(3);
		ASSERT_TRUE(body->is_on_wall());
		machine->call("send_event", "grab", Variant());
		for (int frame = 0; frame < 22; frame++) {
			platform->translate(way);
			physics();
		}
		const Vector2 stands = body->get_position() - platform->get_position();
		// Measured from the platform's centre, whose left edge is at -50. He starts with his
		// centre near -60 and goes 20 over the edge. Half of the platform's height and half of his
		// make the 30.
		EXPECT_NEAR(stands.x, -41, 5) << way.x;
		EXPECT_NEAR(stands.y, -30, 5) << way.y;
		memdelete(body);
		memdelete(platform);
	}
}

/// There it touches both walls, and only one of them has a ledge.
TEST_F(OverAndUnderTest, ItClimbsInTheCornerOfAHigherWall) {
	ground(0, 20, 2);
	for (const int side : {-1, 1}) {
		// The wall's near side is 1.5 from the middle and the hero starts 5 cm from it and 5 cm
		// from the ledge.
		Node *higher = solid<StaticBody3D>("Higher", Vector3(0, 0, 2.0f * side), box({40, 20, 1}));
		// The angle shares out the push between both walls. At 80 degrees nearly all of it goes
		// into the higher one, and the ledge must still be found.
		for (const double degrees : {5.0, 45.0, 80.0}) {
			CharacterBody3D *body = hero(Vector3(-0.45f, 2.7f, 1.05f * side));
			const double angle = Math::deg_to_rad(degrees);
			const Vector2 way = Vector2((float)std::cos(angle), (float)std::sin(angle) * side);
			play_states(Array::make(state("Fall", Array::make(make(MOVE, {{"direction", way}})),
											Array::make(transition("grab", "Grab"))),
								state("Grab", Array::make(make(LEDGE)))),
					{}, body);
			seconds(0.35);
			machine->call("send_event", "grab", Variant());
			seconds(0.5);
			EXPECT_NEAR(body->get_position().y, 2.9, 0.02) << degrees << " degrees, side " << side;
			memdelete(body);
		}
		memdelete(higher);
	}
}

TEST_F(OverAndUnderTest, AFenceIsNoLedge) {
	solid<StaticBody2D>("Floor", Vector2(0, 10), rectangle(2000, 20));
	// The top is 30 up, within the reach of 40, but the fence is just 2 thick. Going 30 over the
	// edge would put him beyond it with nothing under his feet.
	solid<StaticBody2D>("Fence", Vector2(21, -15), rectangle(2, 30));
	CharacterBody2D *body = solid<CharacterBody2D>("Hero", Vector2(9, -20.1f), rectangle(20, 40));
	body->set_velocity(Vector2(100, 0));
	play_states(Array::make(state("Walk", Array::make(make(MOVE, {{"direction", Vector2(1, 0)}, {"speed", 100.0}})),
									Array::make(transition("grab", "Grab"))),
						state("Grab",
								Array::make(make(LEDGE,
										{{"reach_up", 40.0}, {"over_the_edge", 30.0}, {"grabbed_event", "got it"},
												{"no_ledge_event", "nothing"}})))),
			{}, body);
	frames(5);
	ASSERT_TRUE(body->is_on_wall());
	machine->call("send_event", "grab", Variant());
	frames(10);
	// The "grab" sent by the test is heard as well. He must still stand before the fence, not
	// partly over it.
	EXPECT_EQ(heard(), (Words{"grab", "nothing"}));
	EXPECT_NEAR(body->get_position().x, 10, 0.2);
}
