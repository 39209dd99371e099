// Things that keep turning, moving or facing something for as long as a state runs.
#include "bodies_stage.h"
#include "kind_stage.h"
#include "pressing.h"

#include "common/nodes.h"

#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/animatable_body3d.hpp>
#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/static_body3d.hpp>

using namespace stage;

namespace {

// Puts a machine on a node, lets frames or physics ticks pass and compares where the node stands
// with speed times time. Many tests run twice, with a fixed number and with the same number read
// from a variable, because a fixed one can be left to run without the machine while the other has
// to be read again. Both must give the same movement. The helpers below build such a machine and
// check where a node looks.
class SteadyTest : public WithBodies<KindStage> {
protected:
	/// A machine on the node whose only state keeps doing this, and then rests.
	Node *keep(Node *p_node, const char *p_kind, const Settings &p_settings, const Settings &p_variables = {}) {
		// Busy gets no transition, so a test leaves it by going to Idle. As Idle does nothing,
		// whatever still moves the node then was left behind by Busy.
		return play_states(Array::make(state("Busy", Array::make(make(p_kind, p_settings))), state("Idle", Array())),
				p_variables, p_node);
	}
	// Names the variable that a setting is read from, in the form that from_variables takes:
	// setting as key, variable as value.
	static Dictionary from(const char *p_setting, const char *p_variable) {
		Dictionary named;
		named[StringName(p_setting)] = StringName(p_variable);
		return named;
	}
	static void expect_looks(const Node3D *p_node, const Vector3 &p_way, const char *p_what) {
		// A Node3D looks along its negative z axis, and column 2 of the basis is the positive one.
		// The wanted way may have any length, since it is normalized before they are compared.
		const Vector3 ahead = -p_node->get_global_basis().get_column(2);
		EXPECT_LT(ahead.distance_to(p_way.normalized()), 0.001f) << p_what << " " << testing::PrintToString(ahead);
	}
	static bool works(const Node *p_machine) {
		return p_machine->is_processing() || p_machine->is_physics_processing();
	}
};

} // namespace

// ---- Words ----

TEST_F(SteadyTest, TheirLines) {
	expect_summaries({
			{"SCRotateAction", {}, "Keep turning: Turn 90 degrees a second"},
			{"SCRotateAction", {{"node_path", NodePath("../Fan")}, {"turn_per_second", 0.0}},
					"Keep Fan turning: 0 degrees a second"},
			{"SCTranslateAction", {}, "Keep moving forward at 10"},
			{"SCTranslateAction", {{"node_path", NodePath("../Cloud")}, {"way", 1}},
					"Keep Cloud moving along (1, 0) at 10"},
			{"SCLookAtAction", {}, "Look at (nothing picked yet)"},
			{"SCLookAtAction", {{"node_path", NodePath("../Gun")}, {"face", 1}}, "Gun: Look at the mouse"},
			{"SCLookAtAction", {{"face", 2}}, "Look at (0, 0, 0)"},
			{"SCLookAtAction", {{"face", 3}, {"direction", Vector2(0, -1)}}, "Face along (0, -1)"},
	});
	expect_shown({
			{"SCTranslateAction", {}, "node_path way speed"},
			{"SCLookAtAction", {{"face", 2}}, "node_path face place turn_speed tilt finish_within_degrees"},
	});
}

TEST_F(SteadyTest, WhatCannotTurnOrMoveSaysWhy) {
	add("Plain");
	add<Node2D>("Gun");
	const Variant gun = NodePath("../../Gun"), plain = NodePath("../../Plain"), nowhere = NodePath("../Nowhere");
	expect_complaints({
			{"SCRotateAction", {{"node_path", plain}},
					"Rotate on Machine: Plain is a Node, which has no place in the world, so it cannot turn. Pick"},
			{"SCTranslateAction", {{"node_path", nowhere}},
					"Translate on Machine: there is no node at ../Nowhere to move. Pick"},
			{"SCLookAtAction", {{"node_path", nowhere}}, "Look At on Machine: there is no node at Nowhere to turn."},
			{"SCLookAtAction", {{"node_path", gun}}, "Look At on Machine: no node is picked, so"},
			{"SCLookAtAction", {{"node_path", gun}, {"look_at_path", nowhere}},
					"Look At on Machine: there is no node at ../Nowhere, so"},
			{"SCLookAtAction", {{"node_path", gun}, {"look_at_path", plain}},
					"Look At on Machine: Plain is a Node, which has no place in the world"},
	});
}

// ---- Rotate ----

TEST_F(SteadyTest, ItTurnsAtItsSpeedUntilTheStateIsLeft) {
	for (const int frames : {20, 60, 240}) {
		// Three ways to the same result: a fixed speed, one read from a variable, and one that the
		// machine looks after just four times a second. After two seconds at 90 all must be at
		// 180.
		for (const Settings &how : {Settings{}, Settings{{"from_variables", from("degrees_per_second", "speed")}},
					 Settings{{"update_interval", 0.25}}}) {
			Node2D *coin = add<Node2D>("Coin");
			keep(coin, "SCRotateAction", how, {{"speed", 90.0}});
			// With a fixed speed the machine has nothing to do.
			EXPECT_EQ(works(machine), !how.empty());
			for (int i = 0; i < frames * 2; i++) {
				idle(1.0 / frames);
			}
			EXPECT_NEAR(coin->get_rotation_degrees(), 180, 0.01) << frames;
			// One more frame after leaving must not add anything, so whatever turned the coin has
			// to let go with the state.
			machine->call("go_to", "Idle");
			idle();
			EXPECT_NEAR(coin->get_rotation_degrees(), 180, 0.01) << frames;
			memdelete(coin);
		}
	}
	// A frame longer than a second loses nothing, and the fan can go before the machine does.
	Control *fan = add<Control>("Fan");
	// The machine hangs on the root and not on the fan, so it outlives the fan. Two and a half
	// seconds at -10 in a single frame must give the full -25.
	keep(root, "SCRotateAction", {{"node_path", NodePath("../Fan")}, {"degrees_per_second", -10.0}});
	idle(2.5);
	EXPECT_NEAR(fan->get_rotation_degrees(), -25, 0.001);
	memdelete(fan);
	idle();
	idle();
}

TEST_F(SteadyTest, ItTurnsEvenlyAtEveryFrameRate) {
	for (const int frames : {75, 90, 120, 144, 165, 240}) {
		Node2D *coin = add<Node2D>("Coin");
		keep(coin, "SCRotateAction", {{"degrees_per_second", 60.0}});
		double before = coin->get_rotation_degrees(), worst = 0;
		for (int i = 0; i < frames * 3; i++) {
			// Runs whole engine frames, in which physics ticks don't fall evenly on the drawn
			// ones. At 75 frames each should turn the coin by 0.8 degrees, whereas turning in
			// ticks of a sixtieth would give 1 in some frames and 0 in others.
			engine::iterate(1.0 / frames);
			const double now = coin->get_rotation_degrees();
			worst = std::max(worst, std::abs(now - before - 60.0 / frames));
			before = now;
		}
		EXPECT_LT(worst, 0.01) << frames;
		memdelete(coin);
	}
}

/// After an hour, single precision can't tell an angle so exactly any more that small steps add up.
TEST_F(SteadyTest, ItTurnsAtItsSpeedAfterAnHour) {
	for (const Settings &how : {Settings{}, Settings{{"from_variables", from("turn_per_second", "speed")}}}) {
		Node2D *flat = add<Node2D>("Flat");
		Node3D *deep = add<Node3D>("Deep");
		// 324000 degrees are about 5655 radians, where neighbouring floats lie roughly 0.03
		// degrees apart. A frame turns by 1.5, so adding sixty rounded steps to the stored angle
		// could miss by more than the 0.1 allowed.
		flat->set_rotation_degrees(90 * 3600);
		deep->set_rotation_degrees(Vector3(0, 90 * 3600, 0));
		for (Node *coin : {(Node *)flat, (Node *)deep}) {
			keep(coin, "SCRotateAction", how, {{"speed", 90.0}});
		}
		run(1);
		EXPECT_NEAR(flat->get_rotation_degrees(), 90 * 3601, 0.1);
		// The hour was 900 full turns, and the 3D node is expected to read just the 90 degrees on
		// top, while the 2D node keeps counting.
		EXPECT_NEAR(deep->get_rotation_degrees().y, 90, 0.1);
		memdelete(flat);
		memdelete(deep);
	}
}

/// A state can end in the middle of a frame, by a wait that stands before or after.
TEST_F(SteadyTest, TheLastFrameOfAStateCountsAsFarAsItGoes) {
	// Others turn already.
	keep(add<Node2D>("Fan"), "SCRotateAction", {});
	run(0.1);
	const Ref<Resource> turn = make("SCRotateAction", {{"degrees_per_second", 60.0}});
	// 0.495 seconds are 29.7 frames, so the wait ends within the thirtieth frame, and no rounding
	// can move it into a neighbouring one.
	const Ref<Resource> wait = make("SCWaitAction", {{"seconds", 0.495}});
	// At one degree a frame the order decides about the last one. If the turn stands first, its
	// thirtieth step counts before the wait ends the state. If the wait stands first, the state is
	// over before that step, which leaves 29.
	for (const auto &[actions, degrees] : {std::pair(Array::make(turn, wait), 30), {Array::make(wait, turn), 29}}) {
		Node2D *coin = add<Node2D>("Coin");
		play_states(Array::make(state("Turning", actions, Array::make(transition("FINISHED", "Still"))),
							state("Still", Array())),
				{}, coin);
		run(1);
		EXPECT_NEAR(coin->get_rotation_degrees(), degrees, 0.01);
		memdelete(coin);
	}
}

TEST_F(SteadyTest, ACrateTumblesOnWhileItIsCarried) {
	for (const Settings &how : {Settings{}, Settings{{"from_variables", from("tip_per_second", "speed")}}}) {
		Node3D *crate = add<Node3D>("Crate");
		crate->set_rotation_degrees(Vector3(0, 30, 0));
		// A second machine moves the same crate at the same time, so each of the two must leave
		// alone what the other one changes.
		keep(crate, "SCTranslateAction", {{"way", 1}, {"direction", Vector3(3, 0, 0)}, {"speed", 2.0}});
		Settings tumbles = {{"tip_per_second", 90.0}, {"turn_per_second", 0.0}};
		// Added behind the fixed speed, so the second round reads tip_per_second from its
		// variable.
		tumbles.insert(tumbles.end(), how.begin(), how.end());
		keep(crate, "SCRotateAction", tumbles, {{"speed", 90.0}});
		run(1.5);
		const float turned = (float)Math::deg_to_rad(30.0);
		// After 1.5 seconds it has tipped by 135 degrees, so its top points down at an angle: the
		// cosine of 135 is minus the root of one half.
		const Vector3 up(-std::sin(turned) * (float)std::sqrt(0.5), -(float)std::sqrt(0.5), 0);
		// The axis is compared and not the angles, since past 90 degrees of tip the same attitude
		// can be read as other angles.
		EXPECT_NEAR(crate->get_global_basis().get_column(1).y, up.y, 0.001);
		run(2.5);
		// Four seconds are 360 degrees, so it stands upright again and still looks along its first
		// 30 degrees. Meanwhile it was carried 2 times 4, which is 8.
		EXPECT_LT(crate->get_global_basis().get_column(1).distance_to(Vector3(0, 1, 0)), 0.001f);
		expect_looks(crate, Vector3(-std::sin(turned), 0, -std::cos(turned)), "upright again");
		EXPECT_NEAR(crate->get_position().x, 8, 0.1);

		// Turned by somebody else, it goes on from there.
		crate->set_rotation_degrees(Vector3(0, 90, 0));
		run(0.5);
		EXPECT_NEAR(crate->get_rotation_degrees().x, 45, 2);
		EXPECT_NEAR(crate->get_rotation_degrees().y, 90, 0.1);
		memdelete(crate);
	}
}

// ---- Translate ----

TEST_F(SteadyTest, BothRoadsMoveEverythingAlike) {
	for (const Settings &how : {Settings{}, Settings{{"from_variables", from("speed", "speed")}}}) {
		const auto move = [&](Node *p_node, const Settings &p_more) {
			Settings settings = {{"speed", 60.0}};
			settings.insert(settings.end(), how.begin(), how.end());
			settings.insert(settings.end(), p_more.begin(), p_more.end());
			keep(p_node, "SCTranslateAction", settings, {{"speed", 60.0}});
			// Two ticks at 60 a second and a speed of 60 make a way of 2, which is the length
			// behind all the places below.
			physics();
			physics();
		};
		Node2D *bullet = add<Node2D>("Bullet");
		// Forward in 2D is the node's own x axis, so turned by 90 degrees it flies down the
		// screen, to (0, 2).
		bullet->set_rotation_degrees(90);
		move(bullet, {});
		EXPECT_LT(bullet->get_position().distance_to(Vector2(0, 2)), 0.001f);
		machine->call("go_to", "Idle");
		physics();
		EXPECT_LT(bullet->get_position().distance_to(Vector2(0, 2)), 0.001f);

		Node2D *hero = add<Node2D>("Hero");
		// With this mark forward is to the left, although the rotation is still 0.
		hero->set_meta("tallowmere_faces_left", true);
		move(hero, {});
		EXPECT_LT(hero->get_position().distance_to(Vector2(-2, 0)), 0.001f);
		Node3D *rocket = add<Node3D>("Rocket");
		move(rocket, {});
		EXPECT_LT(rocket->get_position().distance_to(Vector3(0, 0, -2)), 0.001f);
		// The direction sets the way and not the speed. (3, 4) becomes (0.6, 0.8), which gives
		// (1.2, 1.6) after two ticks.
		const Settings aside = {{"way", 1}, {"direction", Vector2(3, 4)}};
		Control *label = add<Control>("Label");
		move(label, aside);
		EXPECT_LT(label->get_position().distance_to(Vector2(1.2f, 1.6f)), 0.001f);
		CharacterBody2D *box = add<CharacterBody2D>("Box");
		move(box, aside);
		EXPECT_LT(box->get_position().distance_to(Vector2(1.2f, 1.6f)), 0.001f);
		RigidBody2D *rock = add<RigidBody2D>("Rock");
		rock->set_gravity_scale(0);
		move(rock, aside);
		// A rigid body is driven by its velocity and isn't put in its place, so 60 along (0.6,
		// 0.8) must appear there as (36, 48). Gravity is off, as it would change the second
		// number.
		EXPECT_LT(rock->get_linear_velocity().distance_to(Vector2(36, 48)), 0.2f);
		for (Node *node : {(Node *)bullet, (Node *)hero, (Node *)rocket, (Node *)label, (Node *)box, (Node *)rock}) {
			memdelete(node);
		}
	}
}

TEST_F(SteadyTest, ACameraTurnsBackAtItsLimitsAtOnce) {
	constexpr float LEFT = 100;
	const float wide = (float)root->get_visible_rect().size.x, RIGHT = LEFT + 4 * wide, PER_TICK = wide / 10;
	const struct {
		const char *what;
		Settings settings;
		// The camera's own place has to stop at these bounds. If it ran on behind the limit, it
		// would first have to come all the way back before the view moved again.
		float least, most;
	} cases[] = {{"usual", {}, LEFT + wide / 2, RIGHT - wide / 2},
			{"zoomed", {{"zoom", Vector2(2, 2)}}, LEFT + wide / 4, RIGHT - wide / 4},
			{"by its corner", {{"anchor_mode", Camera2D::ANCHOR_MODE_FIXED_TOP_LEFT}}, LEFT, RIGHT - wide},
			{"dragged along", {{"drag_horizontal_enabled", true}, {"drag_left_margin", 0.5}, {"drag_right_margin", 0}},
					LEFT + wide / 4, RIGHT - wide / 2},
			{"turned", {{"ignore_rotation", false}, {"rotation_degrees", 180}}, LEFT - wide / 2, RIGHT - wide * 1.5f},
			{"free", {{"limit_enabled", false}}, LEFT - 8 * wide, LEFT + 12 * wide}};
	for (const auto &[what, settings, least, most] : cases) {
		Camera2D *camera = add<Camera2D>("Camera");
		camera->set_limit(SIDE_LEFT, (int32_t)LEFT);
		camera->set_limit(SIDE_RIGHT, (int32_t)RIGHT);
		camera->set_position(Vector2(LEFT + 2 * wide, 0));
		for (const auto &[name, value] : settings) {
			camera->set(name, value);
		}
		const auto go = [&](float p_way, int p_ticks) {
			keep(camera, "SCTranslateAction", {{"way", 1}, {"direction", Vector2(p_way, 0)}, {"speed", PER_TICK * 60}});
			for (int tick = 0; tick < p_ticks; tick++) {
				physics();
			}
			// The next call moves the camera the other way, and two machines at once would cancel
			// each other out.
			memdelete(machine);
			return camera->get_position().x;
		};
		EXPECT_NEAR(go(-1, 100), least, 0.1) << what;
		EXPECT_TRUE(camera->is_physics_interpolated_and_enabled()) << "walkers don't tremble before it";
		EXPECT_NEAR(go(1, 200), most, 0.1) << what;
		memdelete(camera);
	}
}

TEST_F(SteadyTest, ItRestsWithItsMachineAndGoesByTheTimeOfTheGame) {
	for (const bool in_physics : {false, true}) {
		Node2D *coin = add<Node2D>("Coin");
		const Array states = Array::make(state("Busy",
												 Array::make(make("SCRotateAction", {{"degrees_per_second", 60.0}}),
														 make("SCTranslateAction", {{"way", 1}, {"speed", 60.0}}))),
				state("Idle", Array()));
		// Covers both kinds of machine, one that ticks in drawn frames and one that ticks in
		// physics, as rotating and translating may each run in the other kind.
		new_machine({{"states", states}, {"initial_state", states[0]}, {"physics_tick", in_physics}});
		coin->add_child(machine);
		// The first frame can have a step more of the one or the other.
		run(0.1);
		// One frame is one degree and one unit of way at a speed of 60, so the same number serves
		// for both. Half a second is 30 frames. Differences are compared, so each phase may begin
		// wherever the last one ended.
		const auto expect_frames = [&](int p_frames, const char *p_when) {
			const double angle = coin->get_rotation_degrees(), place = coin->get_position().x;
			run(0.5);
			EXPECT_NEAR(coin->get_rotation_degrees() - angle, p_frames, 0.01) << p_when << in_physics;
			EXPECT_NEAR(coin->get_position().x - place, p_frames, 0.01) << p_when << in_physics;
		};
		expect_frames(30, "plain");
		coin->get_tree()->set_pause(true);
		expect_frames(0, "paused game");
		coin->get_tree()->set_pause(false);
		Engine::get_singleton()->set_time_scale(0.5);
		expect_frames(15, "slow motion");
		// The time scale belongs to the whole engine and would slow down every later test.
		Engine::get_singleton()->set_time_scale(1);

		machine->call("set_paused", true);
		const double angle = coin->get_rotation_degrees(), place = coin->get_position().x;
		// A single step moves a paused machine by one sixtieth of a second, and its effect is
		// there at once, without a frame in between. Afterwards it rests again.
		machine->call("step_once");
		EXPECT_NEAR(coin->get_rotation_degrees() - angle, 1, 0.01);
		EXPECT_NEAR(coin->get_position().x - place, 1, 0.01);
		expect_frames(0, "paused machine");
		machine->call("set_paused", false);
		expect_frames(30, "going on");
		machine->call("go_to", "Idle");
		expect_frames(0, "left state");
		memdelete(coin);
	}
}

TEST_F(SteadyTest, AMachineStartedOutsideOfTheTreeMovesItsNodeOnceItIsThere) {
	Node3D *cloud = memnew(Node3D);
	const Array states = Array::make(state("Busy", Array::make(make("SCTranslateAction", {{"speed", 60.0}}))));
	new_machine({{"states", states}, {"initial_state", states[0]}});
	cloud->add_child(machine);
	// Started by hand, since a node that isn't in the tree doesn't get going by itself.
	machine->call("start");
	physics();
	// The state runs already, but the cloud may not move yet, not even by a trace, so this
	// compares exactly.
	EXPECT_EQ(cloud->get_position(), Vector3());
	root->add_child(cloud);
	physics();
	EXPECT_LT(cloud->get_position().z, 0);
	// Taken out and then freed in the middle of its state, with a tick after each: whatever moves
	// the cloud must first let go of a node outside the tree and then not touch a freed one.
	root->remove_child(cloud);
	physics();
	memdelete(cloud);
	physics();
}

TEST_F(SteadyTest, ASpinBeginsWhereTheNodeStandsInAnyRotationOrder) {
	for (const EulerOrder order :
			{EULER_ORDER_XYZ, EULER_ORDER_XZY, EULER_ORDER_YXZ, EULER_ORDER_YZX, EULER_ORDER_ZXY, EULER_ORDER_ZYX}) {
		Node3D *gate = add<Node3D>("Gate");
		gate->set_rotation_order(order);
		// Three angles other than 0, so that reading them in a wrong order gives another attitude,
		// and the gate would jump as the spin begins.
		gate->set_rotation_degrees(Vector3(30, 20, 120));
		const Basis before = gate->get_basis();
		// So slow that 0.1 seconds turn it by a ten-thousandth of a degree. Any visible difference
		// is therefore a jump. Two axes are enough, as the third follows from them.
		keep(gate, "SCRotateAction", {{"turn_per_second", 0.001}});
		run(0.1);
		EXPECT_LT(gate->get_basis().get_column(0).distance_to(before.get_column(0)), 0.001f) << order;
		EXPECT_LT(gate->get_basis().get_column(1).distance_to(before.get_column(1)), 0.001f) << order;
		memdelete(gate);
	}
}

TEST_F(SteadyTest, ADirectionFromAVariableKeepsItsDepth) {
	const std::pair<const char *, Settings> kinds[] = {{"SCTranslateAction", {{"way", 1}}},
			{"SCMoveCharacterAction", {{"turn_to_face", false}}}, {"SCDashAction", {{"way", 2}}},
			{"SCLookAtAction", {{"face", 3}}}};
	Node3D *post = add<Node3D>("Post");
	post->set_position(Vector3(0, 0, 1));
	for (const auto &[kind, settings] : kinds) {
		// The variable may hold a direction or a node to go towards. Seen from the hero's start,
		// both mean straight along z. If just x and y were taken over, (0, 0, 1) would be no
		// direction at all.
		for (const Variant &way : {Variant(Vector3(0, 0, 1)), Variant(post)}) {
			SCOPED_TRACE(kind);
			CharacterBody3D *hero = add<CharacterBody3D>("Hero");
			// Otherwise the hero would fall during the test.
			hero->set_meta("tallowmere_gravity_scale", 0.0);
			Settings with_way = settings;
			with_way.push_back({"from_variables", from("direction", "way")});
			keep(hero, kind, with_way, {{"way", way}});
			run(0.2);
			const Vector3 place = hero->get_position();
			if (std::string(kind) == "SCLookAtAction") {
				expect_looks(hero, Vector3(0, 0, 1), kind);
			} else {
				EXPECT_GT(place.z, 0.1);
				EXPECT_NEAR(place.x, 0, 0.001);
			}
			memdelete(hero);
		}
	}
}

TEST_F(SteadyTest, APlatformThatTellsLateTurnsAtItsSpeedAndComesBackAfterAKick) {
	Node2D *flat = add<AnimatableBody2D>("Flat");
	Node3D *deep = add<AnimatableBody3D>("Deep");
	const auto degrees = [&](Node *p_node) {
		return p_node == flat ? (double)flat->get_rotation_degrees() : (double)deep->get_rotation_degrees().y;
	};
	for (Node *platform : {(Node *)flat, (Node *)deep}) {
		SCOPED_TRACE(platform == flat ? "2D" : "3D");
		const auto put_back = [&] {
			// The new transform needs a few ticks before the body reports it, so the test waits
			// before it starts anything from there.
			platform->set("transform", platform == flat ? Variant(Transform2D()) : Variant(Transform3D()));
			run(0.1);
		};
		// Holds the setting for 2D and the one for 3D, so the same action can turn either
		// platform.
		const Ref<Resource> turn = make("SCRotateAction", {{"degrees_per_second", 60.0}, {"turn_per_second", 60.0}});
		for (const Dictionary &named : {Dictionary(), from("speed", "speed")}) {
			// What else it is given isn't lost either.
			const Ref<Resource> go = make("SCTranslateAction",
					{{"way", 1}, {"direction", Vector3(1, 0, 0)}, {"speed", 60.0}, {"from_variables", named}});
			put_back();
			// An animatable body takes over a new transform with the physics step. If turning and
			// moving each read the old one and wrote it back, one would undo the other. After a
			// second both must have arrived, at 60 each, with a leeway of two ticks.
			play(Array::make(turn, go), {{"speed", 60.0}}, platform);
			run(1);
			EXPECT_NEAR(degrees(platform), 60, 2.1);
			EXPECT_NEAR(to_vector3(platform->get("position")).x, 60, 2.1);
			memdelete(machine);
		}
		put_back();
		keep(platform, "SCLookAtAction",
				{{"face", 3}, {"direction", platform == flat ? Vector2(-1, 0.01f) : Vector2(-0.01f, 1)},
						{"turn_speed", 60.0}});
		run(1);
		EXPECT_NEAR(degrees(platform), 60, 2.1);
		memdelete(machine);
		run(0.1);

		const double turned = degrees(platform);
		// Two punches of different length overlap on a body that reports late. After a second both
		// are over, and its place and its angle must be what they were before, not what some late
		// reading made them.
		play(Array::make(make("SCPunchAction", {{"what", 0}, {"amount", Vector3(10, 5, 0)}, {"duration", 0.5}}),
					 make("SCPunchAction", {{"what", 1}, {"amount", 30}, {"duration", 0.3}})),
				{}, platform);
		run(1);
		EXPECT_LT(to_vector3(platform->get("position")).length(), 0.001f);
		EXPECT_NEAR(degrees(platform), turned, 0.01);
		memdelete(machine);
	}
}

/// A formula that divides by 0 gives one. The node would be lost for good.
TEST_F(SteadyTest, ANumberThatIsNoneLeavesTheNodeInItsPlace) {
	// A check such as "not above 0" lets it through, since every comparison with it is false. Once
	// it is added to a place or an angle, that stays spoiled in all later frames.
	const std::pair<const char *, const char *> cases[] = {
			{"SCTranslateAction", "speed"},
			{"SCRotateAction", "turn_per_second"},
			{"SCRotateToAction", "turn"},
			{"SCRotateToAction", "duration"},
			{"SCMoveToAction", "duration"},
			{"SCScaleToAction", "duration"},
			{"SCPunchAction", "duration"},
	};
	for (const auto &[kind, name] : cases) {
		Node3D *node = add<Node3D>("Node");
		keep(node, kind, {{"from_variables", from(name, "number")}}, {{"number", std::nan("")}});
		for (int frame = 0; frame < 3; frame++) {
			// Ticks and drawn frames are both run, whichever of them the kind works in.
			physics();
			idle();
		}
		EXPECT_TRUE(node->get_transform().get_origin().is_finite()) << kind << ", " << name;
		memdelete(node);
	}
}

// ---- Look At ----

/// What stands below it in its state finds the turret already turned.
TEST_F(SteadyTest, WhatATurretShootsFirstFliesToItsTarget) {
	for (Node *turret :
			{(Node *)add<Node2D>("Flat"), (Node *)add<CharacterBody2D>("Creature"), (Node *)add<Node3D>("Deep")}) {
		const Ref<Resource> look = make("SCLookAtAction", {{"face", 2}, {"from_variables", from("place", "target")}});
		const Ref<Resource> shoot =
				make("SCGetPropertyAction", {{"property", "rotation_degrees"}, {"store_in", "shot"}});
		play_states(Array::make(state("Waiting", Array(), Array::make(transition("seen", "Shooting"))),
							state("Shooting", Array::make(look, shoot), Array::make(transition("gone", "Waiting")))),
				{{"target", Variant()}, {"shot", Variant()}}, turret);
		run(0.5);
		for (const float side : {1.0f, -1.0f}) {
			const bool is_flat = is_2d_node(turret);
			// To the node both mean a quarter turn: straight below is 90 degrees in 2D, and
			// looking towards negative x is 90 degrees around y in 3D. The other side gives -90,
			// so the second shot can't pass with the first one's angle.
			set_value("target", is_flat ? Variant(Vector2(0, 50 * side)) : Variant(Vector3(-50 * side, 0, 0)));
			machine->call("send_event", "seen");
			EXPECT_NEAR(is_flat ? (double)value("shot") : (double)Vector3(value("shot")).y, 90 * side, 0.01);
			machine->call("send_event", "gone");
		}
		memdelete(turret);
	}
}

TEST_F(SteadyTest, ATurretTurnsAtItsSpeedAndFollows) {
	Node2D *target = add<Node2D>("Target");
	for (const int frames : {20, 60, 240}) {
		target->set_position(Vector2(0, 100));
		Node2D *turret = add<Node2D>("Turret");
		play_states(Array::make(state("Aiming",
										Array::make(make("SCLookAtAction",
												{{"look_at_path", NodePath("../../Target")}, {"turn_speed", 90.0}})),
										Array::make(transition("FINISHED", "Locked"))),
							state("Locked", Array())),
				{}, turret);
		for (int i = 0; i < frames / 2; i++) {
			idle(1.0 / frames);
		}
		// The target lies straight below, at 90 degrees. Half a second at 90 a second gives 45 at
		// every frame rate, and once the turret faces it the state finishes and leads to Locked.
		EXPECT_NEAR(turret->get_rotation_degrees(), 45, 0.01) << frames;
		for (int i = 0; i < frames / 2; i++) {
			idle(1.0 / frames);
		}
		EXPECT_NEAR(turret->get_rotation_degrees(), 90, 2.1) << frames;
		idle(1.0 / frames);
		EXPECT_EQ(machine->get("current_state").stringify(), "Locked");
		memdelete(turret);

		turret = add<Node2D>("Turret");
		keep(turret, "SCLookAtAction", {{"look_at_path", NodePath("../../Target")}, {"turn_speed", 90.0}});
		run(1.1);
		// Nothing leads out of this machine's state, so it goes on after it has reached the
		// target. 1.1 seconds are enough for the first 90 degrees, then the target jumps to 180,
		// and half a second brings the turret to 135.
		target->set_position(Vector2(-100, 0));
		run(0.5);
		EXPECT_NEAR(turret->get_rotation_degrees(), 135, 0.1);
		memdelete(turret);
	}
}

/// A body is known to be seen from the side only once Move Character has moved it.
TEST_F(SteadyTest, WhoStandsOnAFloorOnlyTurnsRound) {
	CharacterBody2D *villager = add<CharacterBody2D>("Villager");
	Node2D *hero = add<Node2D>("Hero");
	hero->set_position(Vector2(128, -96));
	play(Array::make(make("SCLookAtAction", {{"look_at_path", NodePath("/root/Hero")}}), make("SCMoveCharacterAction")),
			{}, villager);
	for (const bool is_left : {false, true, false}) {
		hero->set_position(Vector2(is_left ? -500 : 500, -96));
		run(0.1);
		// Pointing straight at the hero would tilt the villager, by about 37 degrees at first and
		// 11 later on. The mark carries the side instead, and coming back to the right shows that
		// it is cleared as well as set.
		EXPECT_EQ(villager->get_rotation(), 0);
		EXPECT_EQ(villager->get_meta("tallowmere_faces_left"), Variant(is_left));
	}
}

TEST_F(SteadyTest, ItFacesWhateverIsAskedFor) {
	Node3D *target = add<Node3D>("Target");
	target->set_position(Vector3(0, 3, 4));
	const struct {
		Settings settings;
		Vector3 looks;
	} cases[] = {
			{{{"look_at_path", NodePath("../../Target")}}, Vector3(0, 0, 1)},
			{{{"look_at_path", NodePath("../../Target")}, {"tilt", true}}, Vector3(0, 3, 4)},
			{{{"face", 2}, {"place", Vector3(5, 0, 0)}}, Vector3(1, 0, 0)},
			{{{"face", 3}, {"direction", Vector2(0, 1)}}, Vector3(0, 0, 1)},
			{{{"face", 3}, {"direction", Vector3(-1, 5, 0)}}, Vector3(-1, 0, 0)},
			// Too short to tell, straight above, and straight above with a neck.
			{{{"face", 3}, {"direction", Vector2(0.1f, 0.1f)}}, Vector3(0.5f, 0, -0.8660254f)},
			{{{"face", 2}, {"place", Vector3(0, 9, 0)}}, Vector3(0.5f, 0, -0.8660254f)},
			{{{"face", 2}, {"place", Vector3(0, 9, 0)}, {"tilt", true}}, Vector3(0, 1, 0)},
			{{{"face", 2}, {"place", Vector3(0, -9, 0)}, {"tilt", true}}, Vector3(0, -1, 0)},
	};
	for (const auto &each : cases) {
		Node3D *guard = add<Node3D>("Guard");
		// Looking along (0.5, 0, -0.866) is what -30 degrees mean, so the cases that expect this
		// are those in which the guard must not turn at all.
		guard->set_rotation_degrees(Vector3(0, -30, 0));
		keep(guard, "SCLookAtAction", each.settings);
		idle();
		idle();
		expect_looks(guard, each.looks, "guard");
		if (each.looks.x == 0 && each.looks.z == 0) {
			// Straight up or down, the look no longer shows which way the guard is turned, so the
			// angle is asked about separately. It must be kept.
			EXPECT_NEAR(guard->get_rotation_degrees().y, -30, 0.1);
		}
		memdelete(guard);
	}

	mouse_to(root, Vector2(0, 50));
	for (Node *node : {(Node *)add<Node2D>("Flat"), (Node *)add<Control>("Control")}) {
		keep(node, "SCLookAtAction", {{"face", 1}});
		idle();
		// Read by name, as Node2D and Control have the property without sharing a class that
		// declares it. From the origin to (0, 50) is straight down, which is 90 degrees.
		EXPECT_NEAR((double)node->get("rotation_degrees"), 90, 0.01);
	}
}

TEST_F(SteadyTest, ACannonIsAimedWithTheMouse) {
	Camera3D *camera = add<Camera3D>("Camera");
	camera->set_position(Vector3(0, 4, 8));
	solid<StaticBody3D>("Tower", Vector3(2, 5, -10), box(Vector3(4, 10, 1)));
	CharacterBody3D *gunner = solid<CharacterBody3D>("Gunner", Vector3(0, 1, 0), box(Vector3(1, 2, 1)));
	Node3D *cannon = add<Node3D>("Cannon", gunner);
	const Vector3 here = cannon->get_global_position();
	// Stands right between the camera and the tower's top: the ray from (0, 4, 8) to (2, 9, -9.5)
	// passes about (1.1, 6.9) at z = -2. The mark makes it the cannon's own shot, which must not
	// be taken for what the mouse points at.
	CharacterBody3D *ball = solid<CharacterBody3D>("ItsBall", Vector3(1.1f, 6.9f, -2), box(Vector3(1, 1, 1)));
	ball->set_meta("tallowmere_made_by", cannon);
	const struct {
		const char *what;
		/// Where the mouse points, and what that is to the cannon.
		Vector3 pointed, meant;
		bool tilts = true;
	} cases[] = {{"the sky without Tilt", Vector3(-200, 204, -392), Vector3(-2000, 1, -3992), false},
			{"level ground without Tilt", Vector3(-3, 1, -4), Vector3(-3, 1, -4), false},
			{"the tower's top", Vector3(2, 9, -9.5f), Vector3(2, 9, -9.5f)},
			{"its foot", Vector3(2, 1, -9.5f), Vector3(2, 1, -9.5f)},
			{"level ground, where the gunner himself is", Vector3(0, 0.3f, 0.5f), Vector3(0, 1, 2)},
			{"the sky", Vector3(-200, 204, -392), Vector3(-2000, 2004, -3992)}};
	for (const auto &[what, pointed, meant, tilts] : cases) {
		mouse_to(root, camera->unproject_position(pointed));
		keep(cannon, "SCLookAtAction", {{"face", 1}, {"tilt", tilts}});
		physics();
		idle();
		expect_looks(cannon, meant - here, what);
		memdelete(machine);
	}
}

TEST_F(SteadyTest, WhatAVariableDoesntHoldYetIsWaitedFor) {
	Node2D *guard = add<Node2D>("Guard");
	Node2D *thief = add<Node2D>("Thief");
	thief->set_position(Vector2(0, 10));
	for (const char *setting : {"node_path", "look_at_path", "place"}) {
		guard->set_rotation(0);
		const bool is_place = String(setting) == "place";
		// Each setting also has a usable fixed value, which must not step in while the variable is
		// empty: a turn towards the thief or to (-5, -5) would show in the check for 0.
		Settings settings = {{"node_path", NodePath("../Guard")}, {"look_at_path", NodePath("../Thief")},
				{"from_variables", from(setting, "held")}, {"face", is_place ? 2 : 0}, {"place", Vector2(-5, -5)}};
		keep(root, "SCLookAtAction", settings, {{"held", Variant()}});
		idle();
		idle();
		EXPECT_EQ(guard->get_rotation(), 0) << setting;
		// A node in the variable serves for all three settings, even for a place. The thief is
		// straight below the guard, which gives the 90 degrees.
		set_value("held", String(setting) == "node_path" ? guard : thief);
		idle();
		EXPECT_NEAR(guard->get_rotation_degrees(), 90, 0.01) << setting;
		memdelete(machine);
	}
	// An empty variable is a normal state of the game here, so waiting for it doesn't call for a
	// message.
	EXPECT_TRUE(warnings.empty());
}
