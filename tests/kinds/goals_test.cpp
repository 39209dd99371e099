// Things that go to a place, an angle or a size and then stay, and what is kicked and springs back.
#include "bodies_stage.h"
#include "common/values.h"
#include "inspected.h"
#include "kind_stage.h"
#include "world/facing.h"

#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/container.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/curve3d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/path3d.hpp>
#include <godot_cpp/classes/polygon2d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>

using namespace stage;

namespace {

// Plays single actions and tells when they are over: go() starts one on a node, is_done() looks at
// the newest machine, and the other helpers compare places and stances with some tolerance. After
// a second go() the first machine runs on, but is_done() no longer asks about it.
class GoalsTest : public WithBodies<KindStage> {
protected:
	/// One action on the node, after which the state "Done" follows.
	Node *go(Node *p_node, const char *p_kind, const Settings &p_settings, const Settings &p_variables = {}) {
		// An action that ends sends FINISHED, which leads to the empty state Done. One that is
		// over at once has therefore reached Done by the time this returns.
		return play_states(Array::make(state("Going", Array::make(make(p_kind, p_settings)),
											   Array::make(transition("FINISHED", "Done"))),
								   state("Done", Array())),
				p_variables, p_node);
	}
	bool is_done() const { return machine->get("current_state").stringify() == "Done"; }

	void expect_near(const Vector3 &p_value, const Vector3 &p_expected, const char *p_what, float p_tolerance = 0.01f) {
		EXPECT_LT(p_value.distance_to(p_expected), p_tolerance) << p_what << " " << testing::PrintToString(p_value);
	}
	/// Whether both stand the same way, whatever their angles are called.
	static void expect_stands(const Node3D *p_node, const Vector3 &p_degrees, const char *p_what) {
		// One stance has several sets of angles: (100, 40, 0) and (80, 220, 180) are the same. The
		// axes are compared instead, made unit length so that the node's size doesn't matter.
		const Basis wanted = Basis::from_euler(p_degrees * (float)Math::deg_to_rad(1.0));
		for (int axis = 0; axis < 3; axis++) {
			EXPECT_LT(
					p_node->get_global_basis().orthonormalized().get_column(axis).distance_to(wanted.get_column(axis)),
					0.001f)
					<< p_what << ", axis " << axis;
		}
	}
};

} // namespace

// ---- Words ----

TEST_F(GoalsTest, TheirLines) {
	// A duration of 0 drops "over 1 s", a turn of 0.000001 is left out as if it were 0, and
	// the_other_way changes the words only together with relative.
	expect_summaries({
			{"SCMoveToAction", {}, "Move to (0, 0, 0) over 1 s"},
			{"SCMoveToAction",
					{{"node_path", NodePath("../Lift")}, {"to", Vector2(0, 3)}, {"relative", true},
							{"the_other_way", true}, {"duration", 0.0}},
					"Move Lift by (0, 3) the other way"},
			{"SCRotateToAction", {}, "Rotate to level over 1 s"},
			{"SCRotateToAction", {{"relative", true}, {"duration", 0.0}}, "Rotate by nothing"},
			{"SCRotateToAction", {{"tip", 45.0}, {"turn", 0.000001}, {"roll", -10.0}, {"run_mode", EVERY_FRAME}},
					"Keep turned to Tip 45, Roll -10"},
			{"SCScaleToAction", {{"to", Vector2(2, 2)}}, "Scale to (2, 2) over 1 s"},
			{"SCScaleToAction", {{"relative", true}, {"the_other_way", true}, {"to", 2}}, "Scale down by 2 over 1 s"},
			{"SCPunchAction", {}, "Punch the scale by (0.3, 0.3, 0.3) for 0.5 s"},
			{"SCPunchAction", {{"node_path", NodePath("../Coin")}, {"what", 1}, {"amount", 15}, {"duration", 0.0}},
					"Punch Coin's rotation by 15°"},
	});
	// The box for the_other_way appears only with relative on. A rotation held every frame has no
	// end, so it hides relative, duration and smooth.
	expect_shown({
			{"SCMoveToAction", {}, "node_path to relative duration smooth"},
			{"SCScaleToAction", {{"relative", true}}, "node_path to relative the_other_way duration smooth"},
			{"SCRotateToAction", {{"run_mode", EVERY_FRAME}}, "node_path angle tip turn roll"},
	});
}

TEST_F(GoalsTest, WhatCannotGoAnywhereSaysWhy) {
	// Physics takes charge of a rigid body's transform, so its size can't be scaled or punched.
	// Punching its position isn't refused for that reason: the last row gets as far as the
	// duration.
	add<RigidBody2D>("Crate");
	add("Plain");
	const Variant crate = NodePath("../../Crate");
	const Variant nowhere = NodePath("../Nowhere");
	expect_complaints({
			{"SCMoveToAction", {},
					"Move To on Machine: Self is a Node, which has no place in the world, so it cannot move. Pick"},
			{"SCMoveToAction", {{"node_path", nowhere}}, "Move To on Machine: there is no node at ../Nowhere to move."},
			{"SCRotateToAction", {{"node_path", nowhere}},
					"Rotate To on Machine: there is no node at ../Nowhere to turn."},
			{"SCScaleToAction", {{"node_path", NodePath("../../Plain")}},
					"Scale To on Machine: Plain is not a 2D node, a 3D node or a Control, so it has no scale."},
			{"SCScaleToAction", {{"node_path", crate}}, "Scale To on Machine: Crate is a RigidBody2D"},
			{"SCPunchAction", {{"node_path", NodePath("../../Plain")}},
					"Punch on Machine: Plain is not a 2D node, a 3D node or a Control"},
			{"SCPunchAction", {{"node_path", crate}}, "Punch on Machine: Crate is a RigidBody2D"},
			{"SCPunchAction", {{"node_path", crate}, {"what", 0}, {"duration", 0.0}},
					"Punch on Machine: Duration is 0,"},
	});
	warnings.clear();
	Node3D *box = add<Node3D>("Box");
	// Scaling down divides by each part of the goal, and y is 0 here. The action warns once, ends
	// and leaves the box as it was.
	go(box, "SCScaleToAction", {{"to", Vector3(2, 0, 1)}, {"relative", true}, {"the_other_way", true}});
	EXPECT_TRUE(is_done());
	EXPECT_EQ(warnings.size(), 1u);
	EXPECT_EQ(box->get_scale(), Vector3(1, 1, 1));
}

TEST_F(GoalsTest, WhoLooksLeftGoesOnDoingSoWhileHeIsSquashed) {
	Node2D *hero = add<Node2D>("Hero");
	Polygon2D *picture = add<Polygon2D>("Picture", hero);
	// Facing left shows as a negative x scale on the picture. The goal is given as a plain 1.2,
	// and the sign has to be kept while the size changes.
	set_faces_left(hero, true);
	go(picture, "SCScaleToAction", {{"to", Vector2(1.2f, 0.8f)}});
	run(0.5);
	// Half way from -1 to -1.2, so x is already beyond -1 on the left side.
	EXPECT_LT(picture->get_scale().x, -1);
	// The hero turns round in the middle of the action, so it must end at +1.2 and not at the sign
	// it began with.
	set_faces_left(hero, false);
	run(0.6);
	EXPECT_EQ(picture->get_scale(), Vector2(1.2f, 0.8f));
}

// ---- Move To ----

TEST_F(GoalsTest, AMoveIsHalfWayAtHalfTimeAtAnyFrameRate) {
	// From 100 by 300 the middle is 250 and the end 400. The frames in the first loop add up to
	// half a second at each rate.
	for (const int frames : {20, 60, 240}) {
		Node2D *lift = add<Node2D>("Lift");
		lift->set_position(Vector2(100, 0));
		go(lift, "SCMoveToAction", {{"to", Vector2(300, 0)}, {"relative", true}});
		for (int i = 0; i < frames / 2; i++) {
			idle(1.0 / frames);
		}
		EXPECT_NEAR(lift->get_position().x, 250, 0.01) << frames;
		// One frame more than the other half, because the sum of many small steps may fall just
		// short of 1 s.
		for (int i = 0; i < frames / 2 + 1; i++) {
			idle(1.0 / frames);
		}
		EXPECT_EQ(lift->get_position(), Vector2(400, 0));
		EXPECT_TRUE(is_done());
		memdelete(lift);
	}

	// With an update interval it jumps.
	Node2D *lift = add<Node2D>("Lift");
	go(lift, "SCMoveToAction", {{"to", Vector2(300, 0)}, {"update_interval", 0.25}});
	// The places follow the smooth curve 3t² - 2t³ at each quarter: for t = 0.25 it gives 0.15625,
	// and 300 times that is 46.875.
	for (const float stands_at : {46.875f, 150.f, 253.125f, 300.f}) {
		EXPECT_FALSE(is_done());
		// Two frames of 0.125 fill one interval of 0.25. Both numbers are exact in binary, so no
		// jump comes a frame late.
		idle(0.125);
		idle(0.125);
		EXPECT_FLOAT_EQ(lift->get_position().x, stands_at);
	}
	EXPECT_TRUE(is_done());
}

TEST_F(GoalsTest, AMoveByAnAmountGoesWithWhatIsAround) {
	Node3D *train = add<Node3D>("Train"), *door = memnew(Node3D), *leaf = memnew(Node3D);
	train->add_child(door);
	train->add_child(leaf);
	door->set_position(Vector3(2, 0, 0));
	// The amount counts in the parent's space. The train drives and turns meanwhile, so aiming at
	// a fixed place in the world would leave the door behind.
	go(door, "SCMoveToAction", {{"to", Vector3(0, 2, 0)}, {"relative", true}});
	go(leaf, "SCRotateToAction", {{"turn", 70.0}, {"relative", true}});
	// 70 frames at 60 per second outlast the 1 s that both actions take.
	for (int i = 0; i < 70; i++) {
		train->set_position(train->get_position() + Vector3(0, 0, 0.1f));
		train->rotate_y(0.02f);
		idle(1.0 / 60);
	}
	expect_near(door->get_position(), Vector3(2, 2, 0), "the door");
	expect_near(leaf->get_rotation_degrees(), Vector3(0, 70, 0), "the leaf", 0.1f);
}

TEST_F(GoalsTest, ADoorThatIsCalledBackShutsAgain) {
	// Each door opens by an amount and shuts by the opposite one, written either as a negative
	// amount or with the_other_way. The rows cover moving, turning, scaling and tweening, a
	// physics body and a door that moves in steps.
	const struct {
		const char *kind, *property;
		Node *leaf;
		Settings opens, shuts;
	} doors[] = {
			{"SCMoveToAction", "position", add<Node3D>("Lift"), {{"to", Vector3(0, 2, 0)}},
					{{"to", Vector3(0, 2, 0)}, {"the_other_way", true}}},
			{"SCMoveToAction", "position", add<AnimatableBody2D>("Slab"), {{"to", Vector2(0, -64)}},
					{{"to", Vector2(0, 64)}}},
			{"SCMoveToAction", "position", add<Node2D>("InSteps"), {{"to", Vector2(0, -64)}, {"update_interval", 0.05}},
					{{"to", Vector2(0, 64)}, {"update_interval", 0.05}}},
			{"SCRotateToAction", "rotation", add<Node3D>("Hatch"), {{"tip", 90.0}}, {{"tip", -90.0}}},
			{"SCRotateToAction", "rotation", add<Node2D>("Flap"), {{"angle", 270.0}}, {{"angle", -270.0}}},
			{"SCScaleToAction", "scale", add<Node2D>("Curtain"), {{"to", Vector2(1, 3)}},
					{{"to", Vector2(1, 3)}, {"the_other_way", true}}},
			{"SCTweenPropertyAction", "modulate:a", add<Node2D>("Ghost"), {{"property", "modulate:a"}, {"to", -0.5}},
					{{"property", "modulate:a"}, {"to", 0.5}}},
	};
	for (const auto &door : doors) {
		// Builds a state with one relative action that is left as soon as p_event comes, even if
		// the action is still under way.
		const auto moves = [&](const char *p_name, const Settings &p_settings, const char *p_event, const char *p_to) {
			const Ref<Resource> action = make(door.kind, {{"relative", true}});
			for (const auto &[name, setting] : p_settings) {
				action->set(name, setting);
			}
			return state(p_name, Array::make(action), Array::make(transition(p_event, p_to)));
		};
		// Read by path, so that a part such as modulate:a works like a whole property.
		const Variant shut = door.leaf->get_indexed(NodePath(door.property));
		play_states(Array::make(state("Shut", Array(), Array::make(transition("comes", "Opens"))),
							moves("Opens", door.opens, "goes", "Shuts"), moves("Shuts", door.shuts, "comes", "Opens")),
				{}, door.leaf);
		// Opening is cut off after 0.7 s and shutting after 0.4 s, and only the last shutting has
		// time to end. At 0.7 s the lift is 1.568 of 2 up, so going down by 2 from there would end
		// at -0.432. Calling it back has to undo just what was done.
		for (int time = 0; time < 3; time++) {
			machine->call("send_event", "comes", Variant());
			run(0.7);
			machine->call("send_event", "goes", Variant());
			run(time < 2 ? 0.4 : 1.2);
		}
		Variant off;
		bool is_valid = false;
		// The property may be an angle, a number or a vector, so Variant does the subtraction and
		// the difference is then taken as one number.
		Variant::evaluate(Variant::OP_SUBTRACT, door.leaf->get_indexed(NodePath(door.property)), shut, off, is_valid);
		EXPECT_TRUE(is_valid);
		EXPECT_NEAR(as_number(off), 0, 1e-5) << String(door.leaf->get_name()).utf8().get_data();
	}
}

TEST_F(GoalsTest, BlowsBeforeTheLastOneIsOverAddUp) {
	Node2D *hurt = add<Node2D>("Hurt");
	// Both states share this list, so each hit goes to the other state and begins the same move
	// again.
	const Array knocked = Array::make(make("SCMoveToAction", {{"to", Vector2(32, 0)}, {"relative", true}}));
	play_states(Array::make(state("Hit", knocked, Array::make(transition("hit", "HitAgain"))),
						state("HitAgain", knocked, Array::make(transition("hit", "Hit")))),
			{}, hurt);
	float come_to = 0;
	// Each blow counts from where the node stands, not from the goal of the one before: about 16
	// after the first half second, 32 after the second, and 32 more at the end.
	for (int blow = 0; blow < 2; blow++) {
		run(0.5);
		come_to = hurt->get_position().x;
		machine->call("send_event", "hit", Variant());
	}
	run(1.1);
	EXPECT_FLOAT_EQ(hurt->get_position().x, come_to + 32);
	// Without this check the test would also pass if the second blow had replaced the first and
	// left the node near 16.
	EXPECT_GT(come_to, 25);
}

TEST_F(GoalsTest, EverythingWithAPlaceMovesThere) {
	Node2D *goal = add<Node2D>("Goal");
	goal->set_position(Vector2(7, 8));
	const struct {
		Variant to;
		Vector3 flat;
		Vector3 deep;
		Settings more;
	} cases[] = {
			{Vector3(1, 2, 3), Vector3(1, 2, 0), Vector3(1, 2, 3), {}},
			{Vector2(1, 2), Vector3(1, 2, 0), Vector3(1, 2, 0), {}},
			{Vector3(1, 2, 3), Vector3(9, 8, 0), Vector3(9, 8, 7), {{"relative", true}, {"the_other_way", true}}},
			{Vector3(1, 2, 3), Vector3(1, 2, 0), Vector3(1, 2, 3), {{"the_other_way", true}}},
	};
	for (const auto &each : cases) {
		// With a duration of 0 the move is over at once, and the update interval must not hold it
		// back.
		Settings settings = {{"to", each.to}, {"duration", 0.0}, {"update_interval", 0.5}};
		settings.insert(settings.end(), each.more.begin(), each.more.end());
		Node2D *flat = add<Node2D>("Flat");
		flat->set_position(Vector2(10, 10));
		Node3D *deep = add<Node3D>("Deep");
		deep->set_position(Vector3(10, 10, 10));
		Control *control = add<Control>("Control");
		control->set_position(Vector2(10, 10));
		for (Node *node : {(Node *)flat, (Node *)deep, (Node *)control}) {
			go(node, "SCMoveToAction", settings);
			EXPECT_TRUE(is_done());
		}
		expect_near(deep->get_position(), each.deep, "3D");
		expect_near(Vector3(flat->get_position().x, flat->get_position().y, 0), each.flat, "2D");
		expect_near(Vector3(control->get_position().x, control->get_position().y, 0), each.flat, "control");
		for (Node *node : {(Node *)flat, (Node *)deep, (Node *)control}) {
			memdelete(node);
		}
	}
}

TEST_F(GoalsTest, AVariableWithoutAPlaceMovesAndShrinksNothing) {
	Node2D *target = add<Node2D>("Target");
	target->set_position(Vector2(7, 8));
	Node2D *missile = add<Node2D>("Missile");
	missile->set_position(Vector2(50, 50));
	Dictionary from_target;
	// The goal comes from the variable target, so the same settings serve an empty variable, a
	// number and a node.
	from_target["to"] = StringName("target");
	const Settings settings = {{"from_variables", from_target}, {"duration", 0.0}};
	// An empty goal must not be taken for zero: that would send the missile to the origin and
	// shrink it to nothing. The action ends without a warning instead.
	go(missile, "SCMoveToAction", settings, {{"target", Variant()}});
	EXPECT_TRUE(is_done());
	EXPECT_EQ(missile->get_position(), Vector2(50, 50));
	go(missile, "SCScaleToAction", settings, {{"target", Variant()}});
	EXPECT_TRUE(is_done());
	EXPECT_EQ(missile->get_scale(), Vector2(1, 1));

	// A single number is used for each direction.
	go(missile, "SCScaleToAction", settings, {{"target", 3}});
	EXPECT_EQ(missile->get_scale(), Vector2(3, 3));
	play_states(Array::make(state("Waiting", Array(), Array::make(transition("fly", "Going"))),
						state("Going", Array::make(make("SCMoveToAction", settings)))),
			{{"target", Variant()}}, missile);
	// The variable was empty when the machine started, so reaching (7, 8) shows that it is read
	// when the state begins. A node held there stands for its position.
	set_value("target", target);
	machine->call("send_event", "fly");
	EXPECT_EQ(missile->get_position(), Vector2(7, 8));
	EXPECT_TRUE(warnings.empty());
}

TEST_F(GoalsTest, ATopLevelThingGoesByTheWorldWhateverItHangsOn) {
	// A top level node ignores its parent's transform. If the gun's place or its quarter turn were
	// counted in, the bullet would fly or face another way.
	Node2D *gun = add<Node2D>("Gun");
	gun->set_position(Vector2(300, 0));
	gun->set_rotation_degrees(90);
	struct Case {
		const char *kind;
		Settings settings;
		Vector2 place;
		double degrees;
	};
	constexpr int A_PLACE = 2, A_NODE = 1;
	// Moving at 60 for 1.02 s gives about 61, which the tolerance of 2 allows for. The y axis
	// points down in 2D, so looking from the origin at (0, 500) is 90 degrees.
	for (const Case &each : {Case{"SCTranslateAction", {{"speed", 60.0}}, Vector2(60, 0), 0},
				 {"SCLookAtAction", {{"face", A_PLACE}, {"place", Vector2(0, 500)}, {"turn_speed", 0.0}}, Vector2(),
						 90},
				 {"SCRotateToAction", {{"angle", 30.0}}, Vector2(), 30}}) {
		Node2D *bullet = add<Node2D>("Bullet", gun);
		bullet->set_as_top_level(true);
		play(Array::make(make(each.kind, each.settings)), {}, bullet);
		run(1.02);
		EXPECT_LT(bullet->get_position().distance_to(each.place), 2) << each.kind;
		EXPECT_NEAR(bullet->get_rotation_degrees(), each.degrees, 0.01) << each.kind;
		memdelete(bullet);
	}
	// The same for a scene whose own root is top level: put at the gun and under the gun, it must
	// stand at (300, 0), with the gun's place counted once.
	Node2D *model = add<Node2D>("Bullet");
	model->set_as_top_level(true);
	const Ref<PackedScene> scene = make("PackedScene");
	scene->pack(model);
	memdelete(model);
	play(Array::make(make("SCInstantiateAction",
			{{"scene", scene}, {"at", A_NODE}, {"at_node_path", NodePath("/root/Gun")},
					{"parent_path", NodePath("/root/Gun")}})));
	run(0.05);
	// The bullets above were deleted, so the new node is the gun's only child. The test must stop
	// if it isn't there, since the next line uses it.
	ASSERT_EQ(gun->get_child_count(), 1);
	EXPECT_LT(Object::cast_to<Node2D>(gun->get_child(0))->get_global_position().distance_to(Vector2(300, 0)), 0.01f);
}

TEST_F(GoalsTest, WhoIsSetBackWhileAPushLastsStaysThere) {
	CharacterBody2D *hero = add<CharacterBody2D>("Hero");
	// Used in all three states, so that the hero is carried on by the same kind of movement
	// before, during and after the push.
	const Ref<Resource> walk = make("SCMoveCharacterAction", {{"falls", false}});
	play_states(
			Array::make(state("Walk", Array::make(walk), Array::make(transition("hit", "Hit"))),
					state("Hit", Array::make(make("SCApplyForceAction", {{"force", Vector2(300, 0)}}), walk),
							Array::make(transition("back", "Back"))),
					state("Back",
							Array::make(make("SCMoveToAction", {{"to", Vector2(-50, 0)}, {"duration", 0.0}}), walk))),
			{}, hero);
	run(0.1);
	machine->call("send_event", "hit");
	run(0.1);
	// Shows that the push was really under way before he is set back.
	EXPECT_GT(hero->get_position().x, 10);
	machine->call("send_event", "back");
	// A second is time enough for a leftover push to show. Being put somewhere has to end it, or
	// he would slide away from -50.
	run(1);
	EXPECT_LT(hero->get_position().distance_to(Vector2(-50, 0)), 0.1f);
}

TEST_F(GoalsTest, TwoWhoChangePlacesGetThere) {
	const auto expect_swapped = [&](const auto &p_first, const auto &p_second, auto *p_one, auto *p_other) {
		// The bodies are made at the same spot, so they are first set apart, and the run after
		// this lets the physics take note of it.
		for (const auto &[body, place] : {std::pair(p_one, p_first), {p_other, p_second}}) {
			body->set_position(place);
		}
		run(0.1);
		// The first body is sent to where the second still stands. A move that stopped at
		// obstacles would end against it, so a move without duration must put the body there
		// directly.
		play(Array::make(
				make("SCMoveToAction", {{"node_path", p_one->get_path()}, {"to", p_second}, {"duration", 0.0}}),
				make("SCMoveToAction", {{"node_path", p_other->get_path()}, {"to", p_first}, {"duration", 0.0}})));
		run(0.1);
		EXPECT_LT(p_one->get_position().distance_to(p_second), 0.01f);
		EXPECT_LT(p_other->get_position().distance_to(p_first), 0.01f);
	};
	const Ref<Shape2D> flat = rectangle(30, 40);
	const Ref<Shape3D> deep = box(Vector3(1, 2, 1));
	expect_swapped(Vector2(-100, 0), Vector2(100, 0), solid<CharacterBody2D>("One", Vector2(), flat),
			solid<CharacterBody2D>("Two", Vector2(), flat));
	expect_swapped(Vector3(-5, 0, 0), Vector3(5, 0, 0), solid<CharacterBody3D>("Three", Vector3(), deep),
			solid<CharacterBody3D>("Four", Vector3(), deep));
}

/// Or it would be seen to fly across the level, and to sweep over it with all that is on it.
TEST_F(GoalsTest, WhatIsPutOrTurnedAtOnceIsntDrawnOnTheWay) {
	tree->set_physics_interpolation_enabled(true);
	Ref<Curve3D> track;
	track.instantiate();
	for (const float x : {50, 60}) {
		track->add_point(Vector3(x, 0, 0));
	}
	Path3D *path = add<Path3D>("Track");
	path->set_curve(track);
	// The goals differ, but each moves the hook by more than 10: a quarter turn at 20 from the
	// centre shifts it about 28, one radian about 19, and a size of 3 shifts it 40.
	const struct {
		const char *kind;
		Settings settings;
	} cases[] = {
			{"SCMoveToAction", {{"to", Vector3(50, 0, 0)}, {"duration", 0}}},
			{"SCRotateToAction", {{"turn", 90}, {"duration", 0}}},
			{"SCScaleToAction", {{"to", 3}, {"duration", 0}}},
			{"SCSetPropertyAction", {{"property", "position"}, {"value", Vector3(50, 0, 0)}}},
			{"SCSetPropertyAction", {{"property", "rotation"}, {"value", Vector3(0, 1, 0)}}},
			{"SCTweenPropertyAction", {{"property", "position:x"}, {"to", 50.0}, {"duration", 0}}},
			{"SCFollowPathAction", {{"path_path", path->get_path()}, {"speed", 0}}},
	};
	for (const auto &[kind, settings] : cases) {
		// The hook hangs 20 out on the crane, so turning or scaling the crane moves it as well,
		// and it shows whether children are also drawn at the new place.
		Node3D *crane = add<Node3D>("Crane"), *hook = add<Node3D>("Hook", crane);
		crane->set_physics_interpolation_mode(Node::PHYSICS_INTERPOLATION_MODE_ON);
		hook->set_position(Vector3(20, 0, 0));
		run(0.1);
		const Vector3 before = hook->get_global_position();
		go(crane, kind, settings);
		const Vector3 there = hook->get_global_position();
		EXPECT_GT(there.distance_to(before), 10) << kind;
		// Eight frames at 240 per second span more than one physics frame at Godot's usual 60. Had
		// the old transform been kept for interpolation, a frame in between would show the hook on
		// its way.
		for (int frame = 0; frame < 8; frame++) {
			engine::iterate(1.0 / 240);
			EXPECT_LT(hook->get_global_transform_interpolated().origin.distance_to(there), 0.01f) << kind << frame;
		}
		memdelete(crane);
	}
	// The switch belongs to the whole tree, so it is turned back for whatever runs next.
	tree->set_physics_interpolation_enabled(false);
}

TEST_F(GoalsTest, WhatIsTurnedBitByBitIsDrawnOnTheWay) {
	tree->set_physics_interpolation_enabled(true);
	Node3D *crane = add<Node3D>("Crane"), *hook = add<Node3D>("Hook", crane);
	crane->set_physics_interpolation_mode(Node::PHYSICS_INTERPOLATION_MODE_ON);
	hook->set_position(Vector3(20, 0, 0));
	// The state leads back to itself, and each time it begins the crane jumps by 2 degrees. A
	// small jump that is repeated is a movement and should be drawn smoothly, even though the
	// duration is 0.
	play_states(Array::make(state("Turns",
						Array::make(make("SCRotateToAction", {{"turn", 2}, {"relative", true}, {"duration", 0}})),
						Array::make(transition("on", "Turns")))),
			{}, crane);
	int on_the_way = 0;
	for (int frame = 0; frame < 80; frame++) {
		// Every fourth frame of 240 per second makes 60 turns a second. Each moves the hook about
		// 0.7, well above the 0.01 that counts as a difference below.
		if (frame % 4 == 0) {
			machine->call("send_event", "on");
		}
		engine::iterate(1.0 / 240);
		on_the_way += hook->get_global_transform_interpolated().origin.distance_to(hook->get_global_position()) > 0.01f;
	}
	// In more than half of the frames the hook must be drawn somewhere other than where it stands.
	EXPECT_GT(on_the_way, 40);
	tree->set_physics_interpolation_enabled(false);
}

TEST_F(GoalsTest, BodiesMoveInThePhysicsFrames) {
	CharacterBody2D *platform = add<CharacterBody2D>("Platform");
	go(platform, "SCMoveToAction", {{"to", Vector2(60, 0)}, {"smooth", false}});
	// A plain frame must leave a body alone, and the next physics frame moves it. Without
	// smoothing, 60 in 1 s is 1 for each step at 60 per second.
	idle();
	EXPECT_EQ(platform->get_position().x, 0);
	physics();
	EXPECT_FLOAT_EQ(platform->get_position().x, 1);

	// What leaves the tree on its way waits, and what is freed is no longer waited for.
	Node3D *box = add<Node3D>("Box");
	play_states(Array::make(state("Going", Array::make(make("SCMoveToAction", {{"node_path", NodePath("../Box")}})),
									Array::make(transition("FINISHED", "Done"))),
			state("Done", Array())));
	idle();
	root->remove_child(box);
	idle();
	// Freed while the action still wants to move it. The action has to notice and end, or the
	// machine would never reach Done.
	memdelete(box);
	idle();
	idle();
	EXPECT_TRUE(is_done());
}

// ---- Rotate To ----

TEST_F(GoalsTest, AFlatThingTurnsTheShortWayToAnAngleAndAllTheWayByOne) {
	const struct {
		double start;
		double angle;
		bool relative;
		double half_way;
		double end;
		bool in_mirror;
	} cases[] = {
			{170, -170, false, 180, 190, false},
			{0, 270, false, -45, -90, false},
			{0, 360, true, 180, 360, false},
			{10, 90, true, 55, 100, false},
			// As it is seen on the screen.
			{0, 90, true, -45, -90, true},
	};
	for (const auto &each : cases) {
		// Half a second is one interval here as well, so moving in steps must pass through the
		// same two angles.
		for (const double interval : {0.0, 0.5}) {
			Node2D *holder = add<Node2D>("Holder");
			holder->set_scale(Vector2(1, each.in_mirror ? -1.f : 1.f));
			Node2D *arrow = add<Node2D>("Arrow", holder);
			arrow->set_rotation_degrees(each.start);
			go(arrow, "SCRotateToAction",
					{{"angle", each.angle}, {"relative", each.relative}, {"update_interval", interval}});
			idle(0.5);
			EXPECT_NEAR(arrow->get_rotation_degrees(), each.half_way, 0.001) << each.start << " " << interval;
			idle(0.5);
			EXPECT_NEAR(arrow->get_rotation_degrees(), each.end, 0.001) << each.start << " " << interval;
			memdelete(holder);
		}
	}

	Control *dial = add<Control>("Dial");
	go(dial, "SCRotateToAction", {{"angle", 180.0}, {"duration", 0.0}});
	EXPECT_NEAR(dial->get_rotation_degrees(), 180, 0.001);
	EXPECT_TRUE(is_done());
	dial->set_rotation(0);
	// Half a turn is equally short both ways. Turned over time it goes backwards and reads -180,
	// while set at once it reads 180, which is the same stance.
	go(dial, "SCRotateToAction", {{"angle", 180.0}});
	run(1.1);
	EXPECT_NEAR(dial->get_rotation_degrees(), -180, 0.001);
}

TEST_F(GoalsTest, ACubeThatRollsStandsAsBeforeAfterFourSides) {
	// Turning at once, smoothly and in steps must agree.
	for (const Settings &how : {Settings{{"duration", 0.0}}, Settings{{"duration", 0.2}},
				 Settings{{"duration", 0.2}, {"update_interval", 0.05}}}) {
		Node3D *cube = add<Node3D>("Cube");
		cube->set_rotation_degrees(Vector3(0, 30, 0));
		Settings settings = {{"tip", 90.0}, {"relative", true}};
		settings.insert(settings.end(), how.begin(), how.end());
		// Each roll starts from the result of the last one. Tips of 90 and 270 are where a 3D
		// node's angles become ambiguous, so adding to the angles it reports could go wrong there.
		// After the fourth the cube stands as it did at first.
		for (int side = 1; side <= 4; side++) {
			go(cube, "SCRotateToAction", settings);
			run(0.3);
			ASSERT_TRUE(is_done());
			expect_stands(cube, Vector3((float)side * 90, 30, 0), "rolled");
			memdelete(machine);
		}
		memdelete(cube);
	}
}

TEST_F(GoalsTest, ADrawbridgeClosesWithoutSpinning) {
	Node3D *bridge = add<Node3D>("Bridge");
	bridge->set_rotation_degrees(Vector3(100, 40, 0));
	// Moved by its parent's transform, it tells its angles anew.
	bridge->set_global_position(Vector3(1, 0, 0));
	// From a tip of 100 to 0 with the turn kept at 40. The bridge may now report that same stance
	// as (80, -140, 180), and going from those numbers would swing it right round.
	go(bridge, "SCRotateToAction", {{"turn", 40.0}});
	run(0.5);
	// Checked half way because a spin would still end in the right stance.
	expect_stands(bridge, Vector3(50, 40, 0), "half closed");
	run(0.6);
	expect_stands(bridge, Vector3(0, 40, 0), "closed");
}

TEST_F(GoalsTest, EveryFrameItFollowsTheAngle) {
	Dictionary from_aim;
	from_aim["angle"] = StringName("aim");
	Node2D *gun = add<Node2D>("Gun");
	go(gun, "SCRotateToAction", {{"from_variables", from_aim}, {"run_mode", EVERY_FRAME}}, {{"aim", 20.0}});
	EXPECT_NEAR(gun->get_rotation_degrees(), 20, 0.001);
	// From 20 the short way to 300 is back by 80, so the gun reads -60. A rotation kept up every
	// frame follows the variable without a duration and doesn't finish.
	set_value("aim", 300.0);
	idle();
	EXPECT_NEAR(gun->get_rotation_degrees(), -60, 0.001);
	EXPECT_FALSE(is_done());
}

// ---- Scale To ----

TEST_F(GoalsTest, SizesGrowAndComeBack) {
	Node3D *box = add<Node3D>("Box");
	const struct {
		Settings settings;
		Vector3 size;
	} cases[] = {
			{{{"to", Vector3(2, 2, 2)}, {"relative", true}}, Vector3(2, 1, 2)},
			{{{"to", Vector3(2, 2, 2)}, {"relative", true}, {"the_other_way", true}}, Vector3(0.5f, 0.25f, 0.5f)},
			{{{"to", Vector3(3, 3, 1)}, {"the_other_way", true}}, Vector3(3, 3, 1)},
	};
	for (const auto &each : cases) {
		// Set before each case, since the action before left another size. Relative multiplies, so
		// 2 times (1, 0.5, 1) is (2, 1, 2), and the other way divides, giving (0.5, 0.25, 0.5).
		box->set_scale(Vector3(1, 0.5f, 1));
		go(box, "SCScaleToAction", each.settings);
		run(1.1);
		EXPECT_TRUE(is_done());
		expect_near(box->get_scale(), each.size, "size");
	}

	Control *button = add<Control>("Button");
	go(button, "SCScaleToAction", {{"to", Vector2(2, 2)}, {"update_interval", 0.25}});
	// The action moves the pivot to the middle, so that the button grows evenly and not away from
	// its corner.
	EXPECT_EQ(button->get_pivot_offset_ratio(), Vector2(0.5f, 0.5f));
	// A quarter of the way along the smooth curve is 0.15625, added to the size of 1.
	idle(0.25);
	EXPECT_FLOAT_EQ(button->get_scale().x, 1.15625f);
}

TEST_F(GoalsTest, AThingShrunkToNothingRemembersHowItStood) {
	Node3D *ghost = add<Node3D>("Ghost");
	ghost->set_rotation_degrees(Vector3(0, 70, 0));
	go(ghost, "SCScaleToAction", {{"to", Vector3()}, {"duration", 0.0}});
	// At size 0 the transform no longer holds any rotation, and moving the node in the world makes
	// it read its angles from that transform. The 70 degrees must therefore be remembered
	// somewhere else.
	ghost->set_global_position(Vector3(5, 0, 0));
	go(ghost, "SCScaleToAction", {{"duration", 0.0}});
	expect_near(ghost->get_scale(), Vector3(1, 1, 1), "size");
	expect_stands(ghost, Vector3(0, 70, 0), "back");
}

// ---- Punch ----

TEST_F(GoalsTest, KicksAddUpAndGoWithoutATrace) {
	const auto punch = [&](Node *p_on, const Settings &p_settings) { return go(p_on, "SCPunchAction", p_settings); };
	// Run once with kicks that fade by themselves and once with machines that leave before the
	// kicks are over.
	for (const bool leaves : {false, true}) {
		Node3D *hero = add<Node3D>("Hero");
		Node *first = punch(hero, {{"what", 0}, {"amount", Vector3(0, 1, 0)}});
		// A kick is at its full strength at once and then springs back.
		EXPECT_EQ(hero->get_position(), Vector3(0, 1, 0));
		Node *second = punch(hero, {});
		expect_near(hero->get_scale(), Vector3(1.3f, 1.3f, 1.3f), "kicked");
		run(0.1);
		punch(hero, {{"what", 0}, {"amount", Vector3(2, 0, 0)}});
		for (int step = 0; step < 20; step++) {
			// The hero walks by himself in between, 20 steps of 0.1. Once the kicks are gone
			// exactly those 2 must remain, so a kick can't simply put back the position it began
			// with.
			hero->set_position(hero->get_position() + Vector3(0.1f, 0, 0));
			if (leaves && step == 6) {
				// Three ways to end early: leaving the state, deleting the machine at once, and
				// queueing it for deletion. Each must take its share of the kick away.
				first->call("go_to", "Done");
				memdelete(second);
				machine->queue_free();
			}
			run(0.05);
		}
		expect_near(hero->get_position(), Vector3(2, 0, 0), "walked", 0.0001f);
		expect_near(hero->get_scale(), Vector3(1, 1, 1), "own size", 0.0001f);
		memdelete(hero);
	}
}

/// Kicked by others while it rides on what turns and grows, is put where it stands anew, and is out of the tree for a while.
TEST_F(GoalsTest, AKickedThingIsItselfAgainWhateverBecomesOfIt) {
	// Indexed by what: 0 is the position, 1 the rotation in degrees and 2 the scale.
	const Vector3 kicks[] = {Vector3(1, 0, 0), Vector3(30, 0, 0), Vector3(0.4f, -0.4f, 0)};
	for (int what = 0; what < 3; what++) {
		for (const bool waits : {false, true}) {
			Node3D *carousel = add<Node3D>("Carousel");
			Node3D *rider = add<Node3D>("Rider", carousel);
			rider->set_position(Vector3(3, 0, 0));
			rider->set_rotation_degrees(Vector3(80, 40, 0));
			const Transform3D before = rider->get_transform();
			Node *gun = add<Node>("Gun");
			// Four machines kick the same rider at the same moment, so their shares have to be
			// kept apart and removed together.
			for (int pellet = 0; pellet < 4; pellet++) {
				go(gun, "SCPunchAction",
						{{"node_path", NodePath("../../Carousel/Rider")}, {"what", what}, {"amount", kicks[what]},
								{"wait_for_end", waits}});
			}
			EXPECT_FALSE(rider->get_transform().is_equal_approx(before));
			for (int step = 1; step <= 20; step++) {
				carousel->set_rotation_degrees(Vector3(0, (float)step * 15, 0));
				carousel->set_scale(Vector3(1, 1, 1) * (1 + (float)step / 20));
				// This looks idle, but setting the whole transform makes the node work out its
				// angles and size anew from it, with the kick still in them.
				rider->set_transform(rider->get_transform());
				if (step == 4) {
					// Away for two steps while the kicks are still running, which must neither be
					// lost nor be taken off twice when the rider returns.
					carousel->remove_child(rider);
				} else if (step == 6) {
					carousel->add_child(rider);
				}
				run(0.05);
			}
			// Compared in the carousel's space, where the rider didn't move by itself, however far
			// the carousel has turned and grown.
			expect_near(rider->get_position(), before.origin, "place", 0.0001f);
			expect_near(rider->get_scale(), Vector3(1, 1, 1), "size", 0.0001f);
			for (int axis = 0; axis < 3; axis++) {
				expect_near(rider->get_basis().get_column(axis), before.basis.get_column(axis), "turn", 0.0001f);
			}
			memdelete(gun);
			memdelete(carousel);
		}
	}
}

/// In one state, a pickup is punched and grows to twice its size.
TEST_F(GoalsTest, KicksDontShiftTheGoal) {
	const struct {
		const char *kind;
		Settings goal;
		int what;
		Vector3 amount;
	} cases[] = {
			{"SCMoveToAction", {{"to", Vector3(5, 0, 0)}}, 0, Vector3(1, 1, 0)},
			{"SCRotateToAction", {{"turn", 90.0}}, 1, Vector3(20, 20, 0)},
			{"SCScaleToAction", {{"to", Vector3(2, 2, 2)}}, 2, Vector3(0.3f, 0.3f, 0.3f)},
			{"SCSetPropertyAction", {{"property", "position"}, {"value", Vector3(5, 0, 0)}}, 0, Vector3(1, 1, 0)},
			{"SCTweenPropertyAction", {{"to", Vector3(5, 0, 0)}}, 0, Vector3(1, 1, 0)},
			{"SCTweenPropertyAction", {{"property", "rotation_degrees"}, {"to", Vector3(0, 90, 0)}}, 1,
					Vector3(20, 20, 0)},
	};
	for (const auto &each : cases) {
		// Takes the same goal without a kick and is the measure for the others.
		Node3D *aim = add<Node3D>("Aim");
		go(aim, each.kind, each.goal);
		run(1.1);
		for (const bool relative : {false, true}) {
			for (const double duration : {0.0, 0.2}) {
				Node3D *pickup = add<Node3D>("Pickup");
				Settings goal = each.goal;
				// The pickup starts at zero with a size of 1, so going by the amount and going to
				// it end the same.
				goal.insert(goal.end(), {{"relative", relative}, {"duration", duration}});
				// The punch comes first, so the goal begins on a node that is already displaced.
				// Taking that displacement for the starting point would shift a relative goal.
				play(Array::make(make("SCPunchAction", {{"what", each.what}, {"amount", each.amount}}),
							 make(each.kind, goal)),
						{}, pickup);
				// Longer than the 0.5 s of the kick and the 0.2 s of the goal.
				run(0.6);
				EXPECT_LT(pickup->get_position().distance_to(aim->get_position()), 0.001f) << each.kind;
				expect_near(pickup->get_scale(), aim->get_scale(), each.kind, 0.001f);
				expect_stands(pickup, aim->get_rotation_degrees(), each.kind);
				memdelete(pickup);
			}
		}
		memdelete(aim);
	}
}

TEST_F(GoalsTest, AKickedThingCanBePickedUp) {
	Node3D *hand = add<Node3D>("Hand");
	hand->set_rotation_degrees(Vector3(0, 90, 0));
	Node3D *coin = add<Node3D>("Coin");
	go(hand, "SCPunchAction", {{"node_path", NodePath("../../Coin")}, {"what", 0}, {"amount", Vector3(1, 0, 0)}});
	run(0.05);
	// The coin keeps its place in the world but gets a parent that is turned by 90 degrees, so the
	// rest of the kick points along another axis of its new space. Taking it off along the old one
	// would leave the coin beside the origin.
	coin->reparent(hand);
	run(0.6);
	expect_near(coin->get_global_position(), Vector3(), "where it was", 0.0001f);
}

TEST_F(GoalsTest, AKickGoesByWhatIsKicked) {
	const struct {
		int what;
		Variant amount;
		double flat;
		// A flat node takes the x of a vector as its angle. A single number turns a 3D node about
		// its upright axis, so 15 becomes (0, 15, 0).
		Vector3 deep;
	} cases[] = {
			{1, Vector3(30, 0, 0), 30, Vector3(30, 0, 0)},
			{1, 15, 15, Vector3(0, 15, 0)},
	};
	for (const auto &each : cases) {
		Node2D *flat = add<Node2D>("Flat");
		Node3D *deep = add<Node3D>("Deep");
		for (Node *node : {(Node *)flat, (Node *)deep}) {
			go(node, "SCPunchAction", {{"what", each.what}, {"amount", each.amount}});
		}
		EXPECT_NEAR(flat->get_rotation_degrees(), each.flat, 0.001);
		expect_near(deep->get_rotation_degrees(), each.deep, "turned");
		memdelete(flat);
		memdelete(deep);
	}
}

TEST_F(GoalsTest, TheLastCoinStillLetsTheScoreSpringBack) {
	Control *score = add<Control>("Score");
	Node2D *coin = add<Node2D>("Coin");
	// The machine is on the coin but kicks the score. Without waiting it is done at once, with the
	// kick still at full strength.
	go(coin, "SCPunchAction", {{"node_path", NodePath("../../Score")}, {"wait_for_end", false}});
	EXPECT_TRUE(is_done());
	EXPECT_FLOAT_EQ(score->get_scale().x, 1.3f);
	EXPECT_EQ(score->get_pivot_offset_ratio(), Vector2(0.5f, 0.5f));
	run(0.05);
	// Deletes the kicker and its machine in the middle of the kick. The score must still come
	// back, so the springing can't depend on them.
	memdelete(coin);
	run(0.6);
	EXPECT_NEAR(score->get_scale().x, 1, 0.0001);
}

TEST_F(GoalsTest, ALabelLaidOutAnewKeepsItsOwnLook) {
	for (const bool leaves : {false, true}) {
		Container *row = add<Container>("Row");
		Control *label = add<Control>("Label", row);
		std::vector<Node *> machines;
		// Kicks the place, the turn and the size, then writes all three as a container does when
		// it lays out its children. What is written is the label's own look from then on, and no
		// rest of a kick may be taken off it.
		const auto kick_and_lay_out = [&](float place) {
			for (const int what : {0, 1, 2}) {
				machines.push_back(go(label, "SCPunchAction", {{"what", what}, {"amount", Vector2(20, 20)}}));
			}
			run(0.03);
			label->set_scale(Vector2(1, 1));
			label->set_rotation(0);
			label->set_position(Vector2(place, 0));
		};
		kick_and_lay_out(20);
		kick_and_lay_out(40);
		// When the machines leave, they do so right after the second layout. Otherwise the kicks
		// get some time first and fade by themselves.
		run(leaves ? 0.0 : 0.05);
		for (Node *each : machines) {
			if (leaves) {
				each->call("go_to", "Done");
			}
		}
		run(0.6);
		// The place of the last layout, 40, must win over the first one, 20, and over what both
		// rounds of kicks added.
		EXPECT_LT(label->get_position().distance_to(Vector2(40, 0)), 0.001f) << leaves;
		EXPECT_NEAR(label->get_rotation(), 0, 0.0001) << leaves;
		EXPECT_LT(label->get_scale().distance_to(Vector2(1, 1)), 0.0001f) << leaves;
		memdelete(row);
	}
}

// ---- Kicks ----

TEST_F(GoalsTest, AKickWobblesToItsEnd) {
	for (const int frames : {60, 120, 144}) {
		for (const double seconds : {0.4, 0.5, 0.8, 1.0, 2.0}) {
			SCOPED_TRACE(std::to_string(frames) + " for " + std::to_string(seconds));
			Node2D *coin = add<Node2D>("Coin");
			coin->set_position(Vector2(7, 5));
			play(Array::make(make("SCPunchAction", {{"what", 0}, {"amount", Vector2(100, 0)}, {"duration", seconds}})),
					{}, coin);
			double last_moved = 0;
			// Goes on for 0.1 s beyond the kick, so that its end is seen at each frame rate.
			for (int i = 0; i < (int)(frames * (seconds + 0.1)); i++) {
				const Vector2 before = coin->get_position();
				engine::iterate(1.0 / frames);
				// Keeps the time of the last frame in which the coin moved. It has to lie in the
				// last fifth of the duration, so a kick that dies down too early fails.
				last_moved = coin->get_position() == before ? last_moved : (double)i / frames;
			}
			EXPECT_GT(last_moved, 0.8 * seconds);
			// Compared exactly: after the last swing the coin must be back at its own place and
			// not merely near it.
			EXPECT_EQ(coin->get_position(), Vector2(7, 5));
			memdelete(coin);
		}
	}
}

TEST_F(GoalsTest, AKickWithoutEndLeavesTheNodeAlone) {
	Node2D *coin = add<Node2D>("Coin");
	// A duration of 1e300 is refused: the coin keeps its transform from the start, one warning is
	// given, and the action ends so that the machine doesn't wait for it.
	play_states(Array::make(state("Kicked", Array::make(make("SCPunchAction", {{"duration", 1e300}})),
									Array::make(transition("FINISHED", "Done"))),
						state("Done", Array())),
			{}, coin);
	run(0.1);
	EXPECT_EQ(coin->get_transform(), Transform2D());
	EXPECT_EQ(machine->get("current_state").stringify(), "Done");
	EXPECT_EQ(warnings.size(), 1u);
}
