// Bodies that are pushed, blown up, frozen, turned upside down and given other values.
#include "bodies_stage.h"
#include "kind_stage.h"

#include "sc_action.h"
#include "sc_machine_base.h"
#include "world/facing.h"

#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/physics_material.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>

using namespace stage;

namespace {

// Runs the state machine's actions for forces, explosions, freezing, velocity, gravity and body
// properties against real Godot bodies, and reads back what became of them. A test builds bodies
// with solid or floating, hands actions to a machine through play, act or play_states, lets time
// pass with physics, idle or run, and then compares speeds, events or warnings. The fixture's
// machine member is replaced by the next play, so value, set_value and machine refer to the latest
// one. Explosion tests use soldiers, whose machines record what they heard.
class PushesTest : public WithBodies<KindStage> {
protected:
	// These enumerators go into the settings as plain integers, so their order has to agree with
	// the choices of the actions. Moving one here would make a test pick another choice without a
	// compile error.
	enum FreezeChange { FREEZE, UNFREEZE, GRAVITY_OFF, GRAVITY_ON };
	enum GravityChange { GRAVITY_SCALE, UPSIDE_DOWN, RIGHT_WAY_UP, FLIP };
	enum Property { MASS, LINEAR_DAMP, ANGULAR_DAMP, BOUNCE, FRICTION, LOCK_ROTATION };
	// Tests that leave the kind out get an impulse, as the first summary in SayWhatTheyDo shows.
	static constexpr int FORCE = 0, TORQUE = 2;

	/// Nothing but pushes moves it.
	template <typename T = RigidBody2D>
	T *floating(const char *p_name, double p_mass = 1, const Vector2 &p_place = Vector2()) {
		// With no gravity, the speed read later comes from the push under test. Godot's default
		// damping still slows the body a little, which is why tests either allow a tolerance or
		// replace the damping.
		T *body = solid<T>(p_name, p_place, circle(5));
		body->set_gravity_scale(0);
		body->set_mass(p_mass);
		return body;
	}
	/// One action that works on a node, done by a machine of its own.
	void act(const char *p_kind, Node *p_node, const Settings &p_settings = {}) {
		// Plays the single action on the node and gives it a physics step before the machine is
		// deleted. Whatever a test sees afterwards must therefore live on without the machine,
		// such as the end of a timed freeze. The machine member dangles from here until the next
		// play, so tests that need value or set_value call play themselves.
		play(Array::make(make(p_kind, p_settings)), {}, p_node);
		physics();
		memdelete(machine);
	}
	// Returns the machine and not the node, because heard_by takes the machine; the node is its
	// parent. The group is the one that an explosion looks for by default. The node has no shape,
	// so distances run to its position.
	Node *soldier(const char *p_name, const Vector3 &p_place) {
		Node3D *node = add<Node3D>(p_name);
		node->set_position(p_place);
		node->add_to_group("enemies");
		return play(Array(), {}, node);
	}
};

} // namespace

// ---- What the editor shows ----

TEST_F(PushesTest, SayWhatTheyDo) {
	const NodePath crate("../Crate");
	// Settings left out show the defaults. A damage_at_edge of 0.000001 together with a damage of
	// 0 must read as no damage, so tiny remainders count as nothing, and a time of -1 must not
	// turn up in the text.
	expect_summaries({
			{"SCApplyForceAction", {{"force", Vector2(0, -160)}}, "Impulse (0, -160)"},
			{"SCApplyForceAction", {{"kind", FORCE}, {"node_path", crate}, {"strength_variable", "wind"}},
					"Force along (0, 1, 0) at [wind] on Crate"},
			{"SCExplosionAction", {}, "Explosion enemies within 6: 100 to 10 damage"},
			{"SCExplosionAction", {{"group", ""}, {"event_name", ""}},
					"Explosion everything within 6: 100 to 10 damage, sent as (pick one)"},
			{"SCExplosionAction", {{"damage", 0}, {"damage_at_edge", 0.000001}},
					"Explosion enemies within 6: push 10, no damage"},
			{"SCFreezeAction", {{"for_seconds", 2}}, "Freeze Self for 2 s"},
			{"SCFreezeAction", {{"change", GRAVITY_ON}, {"for_seconds", -1}}, "Gravity on for Self"},
			{"SCSetVelocityAction", {{"velocity", Vector2(3, 0)}}, "Move at (3, 0)"},
			{"SCSetVelocityAction", {{"velocity", Vector2(3, 0)}, {"node_path", crate}}, "Move Crate at (3, 0)"},
			{"SCGetVelocityAction", {}, "Pick a variable for Self's velocity"},
			{"SCGetVelocityAction", {{"store_in", "way"}, {"store_speed_in", "speed"}, {"local_space", true}},
					"way = Self's own velocity, speed = Self's speed"},
			{"SCSetGravityAction", {}, "Flip gravity for Self"},
			{"SCSetGravityAction", {{"change", GRAVITY_SCALE}, {"strength", 0.5}, {"reset_on_exit", true}},
					"Gravity for Self at 0.5 times usual, until the state ends"},
			{"SCSetBodyPropertiesAction", {}, "Set Self's Mass to 1 kg"},
			{"SCSetBodyPropertiesAction", {{"property", LINEAR_DAMP}, {"value", 0.5}, {"node_path", crate}},
					"Set Crate's Linear Damp to 0.5"},
			{"SCSetBodyPropertiesAction", {{"property", LOCK_ROTATION}, {"lock_rotation", false}},
					"Unlock Self's rotation"},
	});
	// Lists the properties on show, which depend on the choice made: spin appears with the torque,
	// and strength takes the place of turn_picture when the gravity is scaled. A property that
	// shows up in the wrong case fails here.
	expect_shown({
			{"SCApplyForceAction", {}, "node_path kind force strength_variable local_space"},
			{"SCApplyForceAction", {{"kind", TORQUE}}, "node_path kind force spin strength_variable local_space"},
			{"SCSetGravityAction", {}, "node_path change turn_picture reset_on_exit"},
			{"SCSetGravityAction", {{"change", GRAVITY_SCALE}}, "node_path change strength reset_on_exit"},
			{"SCSetBodyPropertiesAction", {}, "node_path property value"},
			{"SCSetBodyPropertiesAction", {{"property", LOCK_ROTATION}}, "node_path property lock_rotation"},
	});
}

TEST_F(PushesTest, SayWhatTheyLack) {
	// The expected texts are only the openings of the warnings, often cut off in the middle of a
	// sentence, so a change to the wording after that point does not break the test.
	const NodePath nobody("../Nobody"), node = add("Plain")->get_path();
	const NodePath wall = solid<StaticBody2D>("Wall", Vector2(), circle(5))->get_path();
	const NodePath hero = solid<CharacterBody2D>("Hero", Vector2(500, 0), circle(5))->get_path();
	// The mass of 3 is checked again after the table: the last row asks for a mass of 0, which
	// must be refused and leave 3 in place.
	const NodePath crate = floating("Crate", 3, Vector2(900, 0))->get_path();
	expect_complaints({
			{"SCApplyForceAction", {{"node_path", nobody}}, "Apply Force on Machine: Node points at nothing, so"},
			{"SCApplyForceAction", {{"node_path", wall}}, "Apply Force on Machine: Wall is not a RigidBody or a Char"},
			{"SCApplyForceAction", {{"node_path", crate}, {"kind", FORCE}},
					"Apply Force on Machine: Kind Force on Once"},
			{"SCApplyForceAction", {{"node_path", hero}, {"kind", TORQUE}}, "Apply Force on Machine: Hero is a char"},
			{"SCExplosionAction", {{"center_path", nobody}}, "Explosion on Machine: there is no node at Center"},
			{"SCExplosionAction", {{"center_path", node}}, "Explosion on Machine: "},
			{"SCExplosionAction", {{"center_path", wall}, {"radius", 0}},
					"Explosion on Machine: its Radius is 0, so it"},
			{"SCFreezeAction", {{"node_path", nobody}}, "Freeze on Machine: Node points at nothing"},
			{"SCFreezeAction", {{"node_path", hero}}, "Freeze on Machine: Hero is not a RigidBody, and only"},
			{"SCFreezeAction", {{"node_path", crate}, {"change", GRAVITY_ON}}, "Freeze on Machine: Crate did not have"},
			{"SCSetVelocityAction", {{"node_path", wall}}, "Set Velocity on Machine: Wall is not a RigidBody"},
			{"SCGetVelocityAction", {{"node_path", nobody}}, "Get Velocity on Machine: there is no body here to read."},
			{"SCGetVelocityAction", {{"node_path", crate}}, "Get Velocity on Machine: Store In and Store Speed In are"},
			{"SCSetGravityAction", {{"node_path", nobody}}, "Set Gravity on Machine: Node points at nothing"},
			{"SCSetGravityAction", {{"node_path", wall}}, "Set Gravity: Wall is not a character or physics body."},
			{"SCSetBodyPropertiesAction", {{"node_path", nobody}}, "Set Body Properties on Machine: there is no body"},
			{"SCSetBodyPropertiesAction", {{"node_path", hero}, {"property", BOUNCE}},
					"Set Body Properties on Machine: Hero is not a RigidBody or a StaticBody, so it has no Bounce to"},
			{"SCSetBodyPropertiesAction", {{"node_path", wall}, {"value", 0}},
					"Set Body Properties on Machine: Wall is not a RigidBody2D or RigidBody3D, so it has no Mass to"},
			{"SCSetBodyPropertiesAction", {{"node_path", crate}, {"value", 0}},
					"Set Body Properties on Machine: a mass of 0 is not a weight Godot can use, so Crate keeps"},
	});
	EXPECT_EQ(root->get_node<RigidBody2D>(crate)->get_mass(), 3);
	// Not one for each frame either.
	warnings.clear();
	// The action runs again on many ticks within 0.2 seconds but has no body to move. Exactly one
	// warning may come of it, or the output would fill up.
	play(Array::make(make("SCSetVelocityAction", {{"run_mode", EVERY_FRAME}})));
	run(0.2);
	EXPECT_EQ(warnings.size(), 1u);
}

// ---- Apply Force ----

TEST_F(PushesTest, AnImpulsePushesHeavyBodiesLess) {
	// A rigid body divides the impulse by its mass: -160 / 4 gives -40. The boulder keeps Godot's
	// default mass of 1, and as it is turned by 90 degrees about Z its own up points along -X, so
	// a local (0, 5, 0) becomes -5 on X.
	RigidBody2D *crate = floating("Crate", 4);
	RigidBody3D *boulder = solid<RigidBody3D>("Boulder", Vector3(), round<SphereShape3D>(1));
	boulder->set_gravity_scale(0);
	boulder->set_rotation_degrees(Vector3(0, 0, 90));
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(500, 0), circle(5));
	hero->set_rotation_degrees(90);
	act("SCApplyForceAction", crate, {{"force", Vector2(0, -160)}});
	act("SCApplyForceAction", boulder, {{"force", Vector3(0, 5, 0)}, {"local_space", true}});
	EXPECT_NEAR(crate->get_linear_velocity().y, -40, 0.5);
	EXPECT_NEAR(boulder->get_linear_velocity().x, -5, 0.1);
	// A character has no mass, so the impulse is added to its velocity as it is.
	act("SCApplyForceAction", hero, {{"force", Vector2(0, -160)}});
	EXPECT_EQ(hero->get_velocity(), Vector2(0, -160));
	// Turned by 90 degrees, the hero's own (0, -160) is (160, 0) in the world. Added to the (0,
	// -160) left from the push before, it gives (160, -160).
	act("SCApplyForceAction", hero, {{"force", Vector2(0, -160)}, {"local_space", true}});
	EXPECT_TRUE(hero->get_velocity().is_equal_approx(Vector2(160, -160)));

	// A variable gives the strength, and the force only the way.
	hero->set_velocity(Vector2());
	// The force (0, 3) is brought to length 1 before the variable's 70 is applied, so the result
	// is 70 and not 210.
	play(Array::make(make("SCApplyForceAction", {{"force", Vector2(0, 3)}, {"strength_variable", "wind"}})),
			{{"wind", 70}}, hero);
	physics();
	EXPECT_EQ(hero->get_velocity(), Vector2(0, 70));
}

TEST_F(PushesTest, WhoWasStruckIsSeenToRollAtOnce) {
	// Both actions are entered by the same play and no physics step is asked for in between. The
	// second must already read the speed that the first one gave, though a body normally reports a
	// new speed only after the engine has stepped. The 2D ball gets a Vector3 too, whose Z has no
	// meaning for it.
	for (Node *ball : {(Node *)floating("Ball", 1), (Node *)solid<RigidBody3D>("Ball 3D", Vector3(), box({1, 1, 1}))}) {
		play(Array::make(make("SCApplyForceAction", {{"force", Vector3(300, 0, 0)}}),
					 make("SCGetVelocityAction", {{"store_speed_in", "speed"}})),
				{{"speed", 0.0}}, ball);
		EXPECT_NEAR((double)value("speed"), 300, 1) << ball->is_class("RigidBody3D");
	}
}

TEST_F(PushesTest, ANewBodyAndANewMassCountAtOnce) {
	RigidBody2D *crate = floating("Crate", 4);
	RigidBody3D *boulder = solid<RigidBody3D>("Boulder", Vector3(), box({1, 1, 1}));
	boulder->set_mass(2);
	boulder->set_gravity_scale(0);
	// Neither body has been through a physics step when it is pushed, yet its mass must count
	// already: -160 / 4 is -40 and 5 / 2 is 2.5. With the default mass of 1 the speeds would be
	// -160 and 5.
	play(Array::make(make("SCApplyForceAction", {{"force", Vector2(0, -160)}})), {}, crate);
	play(Array::make(make("SCApplyForceAction", {{"force", Vector3(0, 5, 0)}})), {}, boulder);
	physics();
	physics();
	EXPECT_NEAR(crate->get_linear_velocity().y, -40, 0.2);
	EXPECT_NEAR(boulder->get_linear_velocity().y, 2.5, 0.02);

	crate->set_linear_velocity(Vector2());
	// The mass changes from 4 to 8 just before the push in the same state. 80 / 8 gives 10,
	// whereas the old mass would give 20.
	play(Array::make(make("SCSetBodyPropertiesAction", {{"property", MASS}, {"value", 8}}),
				 make("SCApplyForceAction", {{"force", Vector2(80, 0)}})),
			{}, crate);
	physics();
	physics();
	EXPECT_NEAR(crate->get_linear_velocity().x, 10, 0.1);

	// A cube with sides of 1 and a mass of 1 has an inertia of 1/6, so a turning impulse of 1
	// makes it spin at 6 radians a second. An inertia not yet worked out from the shape would give
	// another number.
	RigidBody3D *die = solid<RigidBody3D>("Die", Vector3(5, 0, 0), box({1, 1, 1}));
	die->set_gravity_scale(0);
	play(Array::make(make("SCApplyForceAction", {{"kind", TORQUE}, {"force", Vector3(0, 1, 0)}})), {}, die);
	run(0.1);
	EXPECT_NEAR(die->get_angular_velocity().y, 6, 0.1);
}

TEST_F(PushesTest, ASteadyForceIsTheSameAtEveryTickRate) {
	// One action resource serves the machines of both bodies in all three rounds, so it must not
	// keep anything that belongs to one of them.
	const Ref<Resource> wind =
			make("SCApplyForceAction", {{"kind", FORCE}, {"force", Vector2(60, 0)}, {"run_mode", EVERY_FRAME}});
	for (const int ticks : {20, 60, 240}) {
		Engine::get_singleton()->set_physics_ticks_per_second(ticks);
		// A step at the new rate passes before the bodies are made.
		physics();
		RigidBody2D *leaf = floating("Leaf");
		// The body's own damping is 0 by default, and in this mode it replaces that of the
		// surroundings, so the leaf is not slowed at all.
		leaf->set_linear_damp_mode(RigidBody2D::DAMP_MODE_REPLACE);
		CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(0, 500), circle(5));
		play(Array::make(wind), {}, leaf);
		play(Array::make(wind), {}, hero);
		run(1);
		// This is the speed gained in one tick by a force of 60 on a mass of 1: 3 at 20 ticks, 1
		// at 60 and 0.25 at 240. One tick more or less within the second is allowed, and nothing
		// beyond that.
		const double step = 60.0 / ticks;
		EXPECT_NEAR(leaf->get_linear_velocity().x, 60, step + 0.01) << ticks;
		EXPECT_NEAR(hero->get_velocity().x, 60, step + 0.01) << ticks;
		memdelete(leaf);
		memdelete(hero);
	}
}

TEST_F(PushesTest, ASteadyForceWaitsForSomethingToPush) {
	StaticBody2D *wall = solid<StaticBody2D>("Wall", Vector2(500, 0), circle(5));
	RigidBody2D *crate = floating("Crate");
	Dictionary found;
	found["node_path"] = "found";
	// The action's node_path is read from the variable found, which starts out empty and is
	// changed while the state goes on. The force must follow it from tick to tick and not hold on
	// to what it found on entering.
	play(Array::make(make("SCApplyForceAction",
				 {{"kind", FORCE}, {"force", Vector2(60, 0)}, {"run_mode", EVERY_FRAME}, {"from_variables", found}})),
			{{"found", Variant()}});
	// Nothing at all and a wall are both passed over in silence, because a variable filled by
	// touching things will often hold them. Then comes the crate, which must be pushed: 60 for 0.2
	// seconds is about 12, so more than 5 leaves room for a late start.
	for (Node *touched : {(Node *)nullptr, (Node *)wall, (Node *)crate}) {
		machine->call("set_value", "found", touched);
		run(0.2);
	}
	EXPECT_GT(crate->get_linear_velocity().x, 5);
	EXPECT_EQ(warnings, Words());
	// A plain node is no body of any kind, so this is reported, and once only although the action
	// goes on running.
	machine->call("set_value", "found", add("Plain"));
	run(0.1);
	EXPECT_EQ(warnings.size(), 1u) << "nobody can push that";
}

TEST_F(PushesTest, ASteadyForceIsTheSameInSteps) {
	for (const double interval : {0.0, 0.1, 0.25}) {
		// Takes the settings by value, so that adding the two common entries leaves the caller's
		// list alone.
		const auto steadily = [&](Settings p_settings) {
			p_settings.insert(p_settings.end(), {{"run_mode", EVERY_FRAME}, {"update_interval", interval}});
			return make("SCApplyForceAction", p_settings);
		};
		RigidBody2D *leaf = floating("Leaf"), *wheel = floating("Wheel");
		leaf->set_linear_damp_mode(RigidBody2D::DAMP_MODE_REPLACE);
		wheel->set_angular_damp_mode(RigidBody2D::DAMP_MODE_REPLACE);
		// Without this the inertia would come from the shape. With 1, a spin of 60 adds 60 radians
		// a second in each second, just as the force does with the leaf's mass of 1, and both can
		// be held to the same number.
		wheel->set_inertia(1);
		play(Array::make(steadily({{"kind", FORCE}, {"force", Vector2(60, 0)}})), {}, leaf);
		play(Array::make(steadily({{"kind", TORQUE}, {"spin", 60}})), {}, wheel);
		// In 1.05 seconds a steady push gives 63. An action that works in steps has to make up for
		// the time since its last step. With an interval of 0.25 the pushes end near 1 second, at
		// about 60, and 59 to 65 covers both. A step that pushed for one tick only would stay far
		// below.
		run(1.05);
		EXPECT_NEAR(leaf->get_linear_velocity().x, 62, 3) << interval;
		EXPECT_NEAR(wheel->get_angular_velocity(), 62, 3) << interval;
		memdelete(leaf);
		memdelete(wheel);
	}
}

TEST_F(PushesTest, AWalkingCharacterIsPushedOnTopOfItsSpeed) {
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(), circle(5));
	hero->set_velocity(Vector2(10, 0));
	// Notes that the hero was moved in the current physics frame, which is what marks him as
	// walking.
	SCMachineBase::core_note_step(hero, (int64_t)Engine::get_singleton()->get_physics_frames());
	act("SCApplyForceAction", hero, {{"force", Vector2(0, -160)}});
	// The walking speed stays untouched, since whatever drives the hero sets it anew, and the push
	// is kept apart in metadata. Compare the hero who does not walk in
	// AnImpulsePushesHeavyBodiesLess: his velocity takes the push directly.
	EXPECT_EQ(hero->get_velocity(), Vector2(10, 0));
	EXPECT_TRUE(hero->has_meta("tallowmere_push"));
	// Or he would slide on there.
	act("SCSetPropertyAction", hero, {{"property", "position"}, {"value", Vector2(100, 0)}});
	EXPECT_FALSE(hero->has_meta("tallowmere_push"));
}

TEST_F(PushesTest, ABodyThatHasJustComeIsTurned) {
	RigidBody2D *wheel = floating("Wheel");
	// No physics step lies between making the wheel and turning it, so the torque must not get
	// lost on a body that the engine has yet to settle.
	play(Array::make(make("SCApplyForceAction", {{"kind", TORQUE}, {"spin", 1000}})), {}, wheel);
	run(0.2);
	EXPECT_GT(wheel->get_angular_velocity(), 0);
	// One that goes at once is no trouble.
	RigidBody2D *hoop = floating("Hoop", 1, Vector2(100, 0));
	play(Array::make(make("SCApplyForceAction", {{"kind", TORQUE}})), {}, hoop);
	// The body is deleted before any step has run, so work put off until later must find out that
	// it is gone and not touch it.
	memdelete(hoop);
	run(0.1);
}

// ---- Explosion ----

TEST_F(PushesTest, ABlastHurtsLessFurtherOutAndNobodyBehindAWall) {
	// Damage falls in a straight line from 100 at the centre to 10 at the radius of 6. At distance
	// 3 it is 100 - 90 * 0.5 = 55, and at exactly 6 it is still 10. At 6.1 there is none.
	Node *near = soldier("Near", Vector3(3, 0, 0)), *edge = soldier("Edge", Vector3(0, 0, 6));
	Node *far = soldier("Far", Vector3(0, 0, -6.1f)), *behind = soldier("Behind", Vector3(-3, 0, 0));
	// The wall stands halfway to the one behind it and reaches only 2 to each side, so the lines
	// to the others stay clear.
	solid<StaticBody3D>("Wall", Vector3(-1.5f, 0, 0), box(Vector3(0.2f, 4, 4)));
	Node3D *bomb = add<Node3D>("Bomb");
	play(Array::make(make("SCExplosionAction", {{"store_count_in", "caught"}})), {{"caught", 0.0}}, bomb);
	physics();
	EXPECT_EQ(heard_by(near), Words({"HIT: 55.0"}));
	EXPECT_EQ(heard_by(edge), Words({"HIT: 10.0"}));
	EXPECT_EQ(heard_by(far), Words());
	EXPECT_EQ(heard_by(behind), Words());
	// Those out of reach and those sheltered are not counted, which leaves Near and Edge.
	expect_same(value("caught"), 2.0, "caught");
	// At the same distance of 3, the wall alone made the difference between nothing and 55.
	act("SCExplosionAction", bomb, {{"walls_shelter", false}, {"group", ""}});
	EXPECT_EQ(heard_by(behind), Words({"HIT: 55.0"}));
}

TEST_F(PushesTest, ABarrelDoesNotShelterFromItself) {
	Node *near = soldier("Near", Vector3(3, 0, 0));
	StaticBody3D *barrel = solid<StaticBody3D>("Barrel", Vector3(), box(Vector3(1, 1, 1)));
	// Just below the top, so that the line to somebody's chest begins above it.
	Node3D *fuse = add<Node3D>("Fuse", barrel);
	fuse->set_position(Vector3(0, 0.3f, 0));
	for (Node *center : {(Node *)barrel, (Node *)fuse}) {
		act("SCExplosionAction", center);
		// One hit in each round works only because heard_by empties what it hands out. The body
		// that holds the centre must not count as a wall, whether it is the centre itself or its
		// parent.
		EXPECT_EQ(heard_by(near).size(), 1u) << (center == barrel);
	}
}

TEST_F(PushesTest, ABombHurtsWhoCarriesItAndNobodyHimself) {
	Node *porter = soldier("Porter", Vector3()), *body = porter->get_parent();
	// The staff is simply a child of the porter's node, so it is part of him and its blast spares
	// him.
	act("SCExplosionAction", add<Node3D>("Staff", body));
	EXPECT_EQ(heard_by(porter), Words());
	RigidBody3D *bomb = solid<RigidBody3D>("Bomb", Vector3(1, 0, 0), round<SphereShape3D>(0.15f));
	act("SCCarryAction", body, {{"node_path", NodePath("../../Bomb")}});
	// The carried bomb is a child of the porter now, just like the staff. Having him as an
	// ancestor is therefore not enough to spare him; something picked up has to hurt its carrier.
	// Without this check the last line could pass with the bomb lying on the ground.
	ASSERT_TRUE(body->is_ancestor_of(bomb));
	act("SCExplosionAction", bomb);
	EXPECT_EQ(heard_by(porter).size(), 1u);
}

/// It hears of the wall when it is in it, or behind it.
TEST_F(PushesTest, ARocketHurtsThoseInFrontOfTheWallItHits) {
	for (const float thick : {0.3f, 2.0f}) {
		// At 60 ticks a second, 10 m/s is about 0.17 m a tick and 40 m/s about 0.67 m. The fast
		// rocket can thus jump right through the wall of 0.3 m before the collision is heard,
		// while in the wall of 2 m it is still inside. The blast has to be judged from the side it
		// came from in each case.
		for (const double speed : {10.0, 40.0}) {
			SCOPED_TRACE(testing::Message() << speed << " m/s, a wall of " << thick << " m");
			Node *wall = solid<StaticBody3D>("Wall", Vector3(thick / 2, 0, 0), box(Vector3(thick, 8, 10)));
			Node *before = soldier("Before", Vector3(-2, 0, 1)), *behind = soldier("Behind", Vector3(thick + 1, 0, 1));
			Area3D *rocket = solid<Area3D>("Rocket", Vector3(-3, 0, 0), round<SphereShape3D>(0.1f));
			// Part of it, and no wall.
			StaticBody3D *hull = solid<StaticBody3D>("Hull", Vector3(-3, 0, 0), box(Vector3(0.5f, 0.5f, 0.5f)));
			// The hull flies along as a child of the rocket, so it surrounds the centre of the
			// blast without sheltering anybody.
			hull->reparent(rocket);
			const Ref<Resource> fly =
					make("SCTranslateAction", {{"way", 1}, {"direction", Vector3(1, 0, 0)}, {"speed", speed}});
			const Ref<Resource> hit =
					make("SCEventOnCollisionAction", {{"event_name", "wall"}, {"only_group", "walls"}});
			wall->add_to_group("walls");
			// The explosion is in a state of its own and goes off on entering it, once the wall
			// event has ended the flight.
			play_states(Array::make(state("Flying", Array::make(fly, hit), Array::make(transition("wall", "Blast"))),
								state("Blast", Array::make(make("SCExplosionAction")))),
					{}, rocket);
			// The slow rocket needs 0.3 seconds for the 3 m to the wall, so both speeds have hit
			// by now.
			run(0.6);
			EXPECT_EQ(heard_by(before).size(), 1u);
			EXPECT_EQ(heard_by(behind), Words());
			// The next round uses the same names and places, so nothing may be left standing. The
			// machines and the hull go with their parents.
			for (Node *each : {wall, before->get_parent(), behind->get_parent(), (Node *)rocket}) {
				memdelete(each);
			}
		}
	}
}

/// Nobody knows which way it came: the nearest face counts.
TEST_F(PushesTest, ABombInAWallHurtsThoseOnItsSide) {
	solid<StaticBody3D>("Wall", Vector3(1, 0, 0), box(Vector3(2, 8, 12)));
	Node *before = soldier("Before", Vector3(-2, 0, 1)), *behind = soldier("Behind", Vector3(3, 0, 1));
	// The wall fills X from 0 to 2. Even at a depth of 0.4 the front face is 0.4 away and the back
	// face 1.6, so the blast belongs to the front.
	for (const float depth : {0.01f, 0.04f, 0.1f, 0.2f, 0.4f}) {
		RigidBody3D *bomb = solid<RigidBody3D>("Bomb", Vector3(depth, 0, 0), round<SphereShape3D>(0.15f));
		act("SCExplosionAction", bomb);
		EXPECT_EQ(heard_by(before).size(), 1u) << depth;
		EXPECT_EQ(heard_by(behind), Words()) << depth;
		memdelete(bomb);
	}
}

TEST_F(PushesTest, AMineOnTheFloorHurtsThoseInItsRoom) {
	solid<StaticBody3D>("Floor", Vector3(0, -0.5f, 0), box(Vector3(20, 1, 20)));
	solid<StaticBody3D>("Ceiling", Vector3(0, 3.1f, 0), box(Vector3(20, 0.2f, 20)));
	// The one above stands on top of the ceiling, about 3.4 from the mine and so well within the
	// radius of 6. Only the ceiling keeps him from harm.
	Node *here = soldier("Here", Vector3(3, 0, 0)), *above = soldier("Above", Vector3(1, 3.2f, 0));
	// The top of the floor is at 0, so the second mine lies 0.3 inside it and must still count as
	// being in the room above the floor.
	for (const float depth : {0.0f, 0.3f}) {
		Node3D *mine = add<Node3D>("Mine");
		mine->set_position(Vector3(0, -depth, 0));
		act("SCExplosionAction", mine);
		EXPECT_EQ(heard_by(here).size(), 1u) << depth;
		EXPECT_EQ(heard_by(above), Words()) << depth;
	}
}

TEST_F(PushesTest, ABlastThrowsAllCratesOfAPileOnAFloorOfManyTiles) {
	// Godot's shape queries return 32 hits unless told otherwise. A floor of 100 tiles can fill
	// such a list by itself, and the crates must be found all the same.
	for (int tile = 0; tile < 100; tile++) {
		solid<StaticBody3D>("Tile", Vector3(tile % 10 - 5, -0.5f, tile / 10 - 5), box(Vector3(1, 1, 1)));
	}
	const auto crate = [this](float p_along, float p_height) {
		return solid<RigidBody3D>("Crate", Vector3(p_along, p_height, 0), box(Vector3(1, 1, 1)));
	};
	// The crates at 3 lie behind those at 2 as seen from the bomb, yet must fly too: loose bodies
	// give no shelter from a blast, while the static wall does.
	const RigidBody3D *pile[] = {crate(2, 0.5f), crate(3, 0.5f), crate(2, 1.5f), crate(3, 1.5f)};
	const RigidBody3D *behind_a_wall = crate(-2, 0.5f);
	solid<StaticBody3D>("Wall", Vector3(-1, 2, 0), box(Vector3(0.2f, 4, 4)));
	physics();
	act("SCExplosionAction", add<Node3D>("Bomb"));
	for (const RigidBody3D *each : pile) {
		EXPECT_GT(each->get_linear_velocity().length(), 1) << each->get_position().x;
	}
	EXPECT_LT(behind_a_wall->get_linear_velocity().length(), 0.5f);
}

TEST_F(PushesTest, LightAndHeavyBodiesFlyOffEquallyFast) {
	// Both are 50 from the centre, half of the radius of 100, so half of the push of 200 arrives:
	// 100. It is a change of speed and not an impulse, or the body of mass 30 would barely move.
	RigidBody2D *light = floating("Light", 1, Vector2(50, 0)), *heavy = floating("Heavy", 30, Vector2(-50, 0));
	RigidBody2D *held = floating("Held", 1, Vector2(0, 50));
	held->set_freeze_enabled(true);
	physics();
	act("SCExplosionAction", add<Node2D>("Bomb"), {{"radius", 100}, {"push", 200}});
	EXPECT_NEAR(light->get_linear_velocity().x, 100, 1);
	EXPECT_NEAR(heavy->get_linear_velocity().x, -100, 1);
	EXPECT_EQ(held->get_linear_velocity(), Vector2());
	// An endless push has to be dropped, or infinity would get into the body's speed and from
	// there into its position.
	act("SCExplosionAction", add<Node2D>("Bomb"), {{"radius", 100}, {"push", INFINITY}});
	EXPECT_NEAR(light->get_linear_velocity().x, 100, 1) << "no push can be without end";
}

TEST_F(PushesTest, BarrelsInARowGoOffOnceEachWithTheirOwnDamage) {
	// The barrels stand 20 apart, so a radius of 25 reaches the direct neighbours and not the next
	// ones at 40.
	const Ref<Resource> blast = make("SCExplosionAction", {{"radius", 25}, {"group", "barrels"}});
	Dictionary read;
	read["damage"] = "power";
	// The same value at the centre and at the edge makes the damage independent of the distance,
	// so its number tells which barrel it came from.
	read["damage_at_edge"] = "power";
	blast->set("from_variables", read);
	// Blown has no way out, so a second HIT is heard but does not set the barrel off again.
	const Ref<Resource> barrel =
			design(Array::make(state("Standing", Array(), Array::make(transition("HIT", "Blown"))),
						   state("Blown", Array::make(make("SCSendEventAction", {{"event_name", "boom"}}), blast))),
					Array::make(variable("power", 0.0)));
	std::vector<Node *> machines;
	for (int i = 0; i < 10; i++) {
		Node2D *node = add<Node2D>("Barrel");
		node->set_position(Vector2(i * 20.0f, 0));
		node->add_to_group("barrels");
		machines.push_back(play_template(barrel, node));
		// No machine is named here, so this has to follow play_template directly to reach the
		// barrel just made.
		set_value("power", i + 1.0);
	}
	// A hit sets off the neighbour while the first blast may still be under way, with the same
	// action resource in use by both. The values read from the variables must stay those of each
	// barrel's own machine.
	machines[0]->call("send_event", "HIT");
	run(0.2);
	for (int i = 0; i < 10; i++) {
		const Words words = heard_by(machines[i]);
		EXPECT_EQ(std::count(words.begin(), words.end(), "boom"), 1) << i;
		// Barrel n has the power n + 1. Barrel 4, for example, must hear "HIT: 4.0" from barrel 3
		// and "HIT: 6.0" from barrel 5, once each.
		const auto heard_from = [&](int p_other) {
			return std::count(words.begin(), words.end(), "HIT: " + std::to_string(p_other + 1) + ".0");
		};
		EXPECT_EQ(heard_from(i - 1), i > 0 ? 1 : 0) << i;
		EXPECT_EQ(heard_from(i + 1), i < 9 ? 1 : 0) << i;
	}
}

TEST_F(PushesTest, AHitMayRemoveTheBombAndItsMachine) {
	for (const bool removes_machine_only : {true, false}) {
		Node *victim = soldier("Victim", Vector3(1, 0, 0)), *next = soldier("Next", Vector3(2, 0, 0));
		Node3D *bomb = add<Node3D>("Bomb");
		// The machine member is read when the event comes and not when this is connected, so it is
		// the bomb's machine, started in the next line, that goes. The bomb itself is captured by
		// value.
		victim->connect("event_sent", doing([=, this] { (removes_machine_only ? machine : bomb)->queue_free(); }));
		play(Array::make(make("SCExplosionAction")), {}, bomb);
		physics();
		// At distance 2 of 6 the damage is 100 - 90 / 3 = 70. It must arrive although an earlier
		// victim has already sent the bomb or its machine away.
		EXPECT_EQ(heard_by(next), Words({"HIT: 70.0"}));
		memdelete(victim->get_parent());
		memdelete(next->get_parent());
		// In the other round the bomb has been freed by its own queue_free, and deleting it again
		// would crash.
		if (removes_machine_only) {
			memdelete(bomb);
		}
	}
}

TEST_F(PushesTest, WhoHasAHurtBoxLosesHealth) {
	Node *machine_of_hero = soldier("Hero", Vector3(3, 0, 0));
	machine_of_hero->call("set_value", "health", 100.0);
	Node *hurt_box = add("HurtBox", machine_of_hero->get_parent());
	hurt_box->set_script(ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/hurt_box.gd"));
	act("SCExplosionAction", add<Node3D>("Bomb"));
	// Distance 3 gives 55 damage, which leaves 45 of 100. The hurt box takes it off the machine's
	// health, and the machine hears HURT in place of HIT.
	EXPECT_EQ(machine_of_hero->call("get_value", "health"), Variant(45.0));
	EXPECT_EQ(heard_by(machine_of_hero), Words({"HURT: 55.0"}));
}

// ---- Freeze ----

TEST_F(PushesTest, TheLastFreezeOrUnfreezeOfAFrameCounts) {
	RigidBody2D *crate = floating("Crate");
	const auto freeze = [](int p_change) { return make("SCFreezeAction", {{"change", p_change}}); };
	// The result is read after an idle frame, so that changes put off to its end have been made.
	// Two changes and then three show that the last one wins, whatever their number and wherever
	// the body started.
	play(Array::make(freeze(FREEZE), freeze(UNFREEZE)), {}, crate);
	idle();
	EXPECT_FALSE(crate->is_freeze_enabled());
	play(Array::make(freeze(FREEZE), freeze(UNFREEZE), freeze(FREEZE)), {}, crate);
	idle();
	EXPECT_TRUE(crate->is_freeze_enabled());
}

TEST_F(PushesTest, WhatWasJustLetGoFlies) {
	// The impulse and the set velocity give -400. The bomb lies 20 below with a radius of 200, so
	// 400 * (1 - 20 / 200) = 360 arrives, upwards. All three are beyond the limit of -300.
	const std::pair<const char *, Settings> pushes[] = {{"SCApplyForceAction", {{"force", Vector2(0, -400)}}},
			{"SCSetVelocityAction", {{"velocity", Vector2(0, -400)}}},
			{"SCExplosionAction", {{"center_path", NodePath("/root/Bomb")}, {"radius", 200}, {"push", 400}}}};
	add<Node2D>("Bomb")->set_position(Vector2(0, 20));
	for (const auto &[kind, settings] : pushes) {
		RigidBody2D *crate = floating("Crate");
		crate->set_freeze_enabled(true);
		physics();
		// The push comes right after the unfreezing in the same state. If the body still counted
		// as frozen at that moment, the push would be lost.
		play(Array::make(make("SCFreezeAction", {{"change", UNFREEZE}}), make(kind, settings)), {}, crate);
		run(0.1);
		EXPECT_LT(crate->get_linear_velocity().y, -300) << kind;
		memdelete(crate);
	}
}

TEST_F(PushesTest, WhatIsFrozenForATimeFallsAgain) {
	RigidBody2D *crate = solid<RigidBody2D>("Crate", Vector2(), circle(5));
	RigidBody2D *gone = solid<RigidBody2D>("Gone", Vector2(100, 0), circle(5));
	// The machine is gone when act returns, so the end of the freeze must not depend on it.
	act("SCFreezeAction", crate, {{"for_seconds", 0.5}});
	act("SCFreezeAction", gone, {{"for_seconds", 0.5}});
	// When its time is up, this body no longer exists, and the thaw has to cope with that.
	memdelete(gone);
	run(0.3);
	EXPECT_TRUE(crate->is_freeze_enabled());
	const Vector2 held_at = crate->get_position();
	// Only 0.3 of the 0.5 seconds have passed. A second of pause must not count, or the crate
	// would be let go while the game stands still.
	tree->set_pause(true);
	run(1);
	tree->set_pause(false);
	EXPECT_TRUE(crate->is_freeze_enabled());
	EXPECT_EQ(crate->get_position(), held_at);
	run(0.5);
	EXPECT_FALSE(crate->is_freeze_enabled());
	EXPECT_GT(crate->get_position().y, held_at.y + 1);
	// Nothing changes, so nothing changes back.
	crate->set_freeze_enabled(true);
	act("SCFreezeAction", crate, {{"for_seconds", 0.1}});
	run(0.3);
	EXPECT_TRUE(crate->is_freeze_enabled());
}

TEST_F(PushesTest, GravityOnPutsBackTheBodysOwn) {
	RigidBody2D *balloon = solid<RigidBody2D>("Balloon", Vector2(), circle(5));
	balloon->set_gravity_scale(0.25);
	act("SCFreezeAction", balloon, {{"change", GRAVITY_OFF}});
	// Gravity is off already, so this changes nothing and has nothing to put back after 0.1
	// seconds. Nor may it store the present 0 as the balloon's own value, or the 0.25 would be
	// lost.
	act("SCFreezeAction", balloon, {{"change", GRAVITY_OFF}, {"for_seconds", 0.1}});
	run(0.3);
	EXPECT_EQ(balloon->get_gravity_scale(), 0);
	// A sleeping body would hang where it is, so turning gravity on has to wake it as well.
	balloon->set_sleeping(true);
	act("SCFreezeAction", balloon, {{"change", GRAVITY_ON}});
	EXPECT_EQ(balloon->get_gravity_scale(), 0.25);
	EXPECT_FALSE(balloon->is_sleeping());
}

// ---- Set Velocity and Get Velocity ----

TEST_F(PushesTest, AxesLeftOutKeepTheirSpeed) {
	RigidBody2D *crate = floating("Crate");
	crate->set_linear_velocity(Vector2(1, 2));
	act("SCSetVelocityAction", crate, {{"velocity", Vector2(30, 40)}, {"set_y", false}});
	EXPECT_NEAR(crate->get_linear_velocity().x, 30, 0.5);
	EXPECT_NEAR(crate->get_linear_velocity().y, 2, 0.1);
	CharacterBody3D *hero = solid<CharacterBody3D>("Hero", Vector3(), round<SphereShape3D>(1));
	hero->set_scale(Vector3(2, 2, 2));
	hero->set_velocity(Vector3(1, 2, 3));
	// The hero is twice its size, and its own directions carry that scale: -4 along its Z is -8 in
	// the world. X is set to 0, and the axis left out keeps its 2.
	act("SCSetVelocityAction", hero, {{"velocity", Vector3(0, 0, -4)}, {"set_y", false}, {"local_space", true}});
	EXPECT_TRUE(hero->get_velocity().is_equal_approx(Vector3(0, 2, -8)));
	// A 2D body has no third axis to change.
	act("SCSetVelocityAction", crate, {{"velocity", Vector3(7, 8, 9)}});
	EXPECT_NEAR(crate->get_linear_velocity().y, 8, 0.1);
}

TEST_F(PushesTest, VelocityIsReadInTheWorldOrInTheBodysOwnDirections) {
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(), circle(5));
	hero->set_velocity(Vector2(0, 50));
	hero->set_rotation_degrees(90);
	// Turned by 90 degrees, the hero's own X points down the world's Y, so (0, 50) reads as (50,
	// 0) in its own directions. The speed is the same either way.
	for (const bool own : {false, true}) {
		play(Array::make(make(
					 "SCGetVelocityAction", {{"store_in", "way"}, {"store_speed_in", "speed"}, {"local_space", own}})),
				{{"way", Variant()}, {"speed", 0.0}}, hero);
		physics();
		EXPECT_TRUE(((Vector2)value("way")).is_equal_approx(own ? Vector2(50, 0) : Vector2(0, 50))) << own;
		EXPECT_NEAR((double)value("speed"), 50, 0.001);
	}
	// Who is switched off rests, though the engine remembers how fast it was.
	make("SCEnableNodeAction")->call("enter", machine, 0);
	make("SCGetVelocityAction", {{"store_in", "way"}, {"store_speed_in", "speed"}})->call("enter", machine, 0);
	EXPECT_EQ(value("way"), Variant(Vector2()));
	EXPECT_EQ(value("speed"), Variant(0.0));
}

// ---- Set Gravity ----

TEST_F(PushesTest, ASleepingCrateFallsUp) {
	solid<StaticBody2D>("Floor", Vector2(0, 20), rectangle(500, 20));
	RigidBody2D *crate = solid<RigidBody2D>("Crate", Vector2(0, 0), rectangle(20, 20));
	crate->set_gravity_scale(2);
	// A sleeping body is not moved by the engine, so the flip must also wake it. Y grows downwards
	// in 2D, so rising means a smaller Y.
	crate->set_sleeping(true);
	act("SCSetGravityAction", crate);
	run(0.3);
	EXPECT_LT(crate->get_position().y, -5);
	// The strength changes the size and not the direction: after the flip from 2 to -2, 0.5
	// becomes -0.5. RIGHT_WAY_UP then changes only the sign.
	act("SCSetGravityAction", crate, {{"change", GRAVITY_SCALE}, {"strength", 0.5}});
	EXPECT_EQ(crate->get_gravity_scale(), -0.5);
	act("SCSetGravityAction", crate, {{"change", RIGHT_WAY_UP}});
	EXPECT_EQ(crate->get_gravity_scale(), 0.5);
}

TEST_F(PushesTest, ACharacterTurnsOver) {
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(), circle(5));
	hero->set_velocity(Vector2(50, 300));
	act("SCSetGravityAction", hero, {{"change", UPSIDE_DOWN}});
	EXPECT_EQ(hero->get_up_direction(), Vector2(0, 1));
	// The speed of the fall is dropped when the hero turns over and the speed along the floor is
	// kept. Asked again while already upside down, nothing turns, so the second time the 300
	// stays.
	EXPECT_EQ(hero->get_velocity(), Vector2(50, 0));
	EXPECT_TRUE(hero->get_scale().is_equal_approx(Vector2(1, -1)));
	hero->set_velocity(Vector2(50, 300));
	act("SCSetGravityAction", hero, {{"change", UPSIDE_DOWN}});
	EXPECT_EQ(hero->get_velocity(), Vector2(50, 300));
	EXPECT_NEAR(marked_facing_angle_2d(hero), 0, 1e-4) << "it looks on to the right";
	// With its origin at its feet, it turns over where it is.
	Node2D *shape = Object::cast_to<Node2D>(hero->get_child(0));
	// Upside down, the shape now lies 5 below the hero's origin, and turning back would put it 5
	// above. The hero has to move down by 10 for the shape to stay where it is.
	shape->set_position(Vector2(0, -5));
	const Vector2 place = shape->get_global_position();
	make("SCSetGravityAction")->call("apply", hero);
	EXPECT_EQ(hero->get_up_direction(), Vector2(0, -1));
	EXPECT_TRUE(shape->get_global_position().is_equal_approx(place));
	// No body at all must end in one reported error and not in a crash.
	make("SCSetGravityAction")->call("apply", Variant());
	EXPECT_EQ(take_errors(), 1u);
}

TEST_F(PushesTest, TheSameBodyGetsItsGravityBack) {
	RigidBody2D *first = floating("First"), *second = floating("Second", 1, Vector2(100, 0));
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(500, 0), circle(5));
	first->set_gravity_scale(3);
	const auto leaves = Array::make(transition("leave", "Done"));
	const auto half = [](const NodePath &p_path) {
		return make("SCSetGravityAction",
				{{"node_path", p_path}, {"change", GRAVITY_SCALE}, {"strength", 0.5}, {"reset_on_exit", true}});
	};
	play_states(Array::make(state("Light", Array::make(half(first->get_path()), half(hero->get_path())), leaves),
			state("Done", Array())));
	physics();
	// The strength is measured against the usual gravity and not against the body's own 3, which
	// would give 1.5. A character has no gravity scale of its own, so its value is kept as
	// metadata.
	EXPECT_EQ(first->get_gravity_scale(), 0.5);
	EXPECT_EQ(hero->get_meta("tallowmere_gravity_scale"), Variant(0.5));
	// The stored path now leads to the other body. On leaving, the state must restore the body it
	// changed and not look the path up again, or the second would get the 3.
	first->set_name("Renamed");
	second->set_name("First");
	machine->call("send_event", "leave");
	EXPECT_EQ(first->get_gravity_scale(), 3);
	EXPECT_EQ(second->get_gravity_scale(), 0);
	EXPECT_FALSE(hero->has_meta("tallowmere_gravity_scale"));
}

// ---- Set Body Properties ----

TEST_F(PushesTest, EachBodyBouncesByItself) {
	Ref<PhysicsMaterial> rubber;
	rubber.instantiate();
	RigidBody2D *ball = floating("Ball");
	ball->set_physics_material_override(rubber);
	act("SCSetBodyPropertiesAction", ball, {{"property", BOUNCE}, {"value", 0.5}});
	// The material given to the ball may be shared with others, so the action changes a copy. The
	// second change must go into that same copy and not make another.
	EXPECT_EQ(rubber->get_bounce(), 0);
	const Ref<PhysicsMaterial> own = ball->get_physics_material_override();
	act("SCSetBodyPropertiesAction", ball, {{"property", FRICTION}, {"value", 0.25}});
	EXPECT_EQ(ball->get_physics_material_override(), own);
	EXPECT_EQ(own->get_friction(), 0.25);

	// A duplicated body refers to the same material as the ball. That the ball already had one to
	// itself must not be taken over by the duplicate, or its bounce of 1 would show on the ball
	// too.
	RigidBody2D *copy = Object::cast_to<RigidBody2D>(ball->duplicate());
	root->add_child(copy);
	act("SCSetBodyPropertiesAction", copy, {{"property", BOUNCE}, {"value", 1}});
	EXPECT_EQ(own->get_bounce(), 0.5);
	EXPECT_EQ(copy->get_physics_material_override()->get_bounce(), 1);

	// Without any material there is nothing to copy, so one has to be made.
	StaticBody3D *wall = solid<StaticBody3D>("Wall", Vector3(), box(Vector3(1, 1, 1)));
	act("SCSetBodyPropertiesAction", wall, {{"property", BOUNCE}, {"value", 1}});
	EXPECT_EQ(wall->get_physics_material_override()->get_bounce(), 1);
}

TEST_F(PushesTest, WhatLiesStillMovesWhenItsSlopeBecomesIce) {
	for (const bool on_the_slope : {false, true}) {
		StaticBody3D *slope = solid<StaticBody3D>("Slope", Vector3(), box(Vector3(40, 1, 10)), 15);
		RigidBody3D *crate = solid<RigidBody3D>("Crate", Vector3(0, 1.1f, 0), box(Vector3(1, 1, 1)), 15);
		run(3);
		// The test means something only if the crate is asleep, since a body awake would slide by
		// itself once the friction is gone. When the slope is changed, it is the crate lying on it
		// that must be woken.
		ASSERT_TRUE(crate->is_sleeping());
		const Vector3 before = crate->get_position();
		act("SCSetBodyPropertiesAction", on_the_slope ? (Node *)slope : crate, {{"property", FRICTION}, {"value", 0}});
		run(1);
		EXPECT_GT(crate->get_position().distance_to(before), 0.5) << on_the_slope;
		memdelete(slope);
		memdelete(crate);
	}
}

TEST_F(PushesTest, ABallRollsOnceItMayTurnAndSleepsUnderTheSameValue) {
	solid<StaticBody3D>("Slope", Vector3(), box(Vector3(40, 1, 10)), 5);
	RigidBody3D *ball = solid<RigidBody3D>("Ball", Vector3(0, 1.01f, 0), round<SphereShape3D>(0.5f));
	ball->set_lock_rotation_enabled(true);
	// Writing a value on each tick would keep waking the ball. Both actions must notice that the
	// value is already there and leave it alone, or it never falls asleep.
	play(Array::make(make("SCSetBodyPropertiesAction",
							 {{"property", LOCK_ROTATION}, {"run_mode", EVERY_FRAME}, {"lock_rotation", true}}),
				 make("SCSetBodyPropertiesAction", {{"property", FRICTION}, {"run_mode", EVERY_FRAME}, {"value", 1}})),
			{}, ball);
	run(3);
	EXPECT_TRUE(ball->is_sleeping());
	// Otherwise the action that locks the rotation on each tick would undo the unlocking below.
	memdelete(machine);
	const Vector3 before = ball->get_position();
	act("SCSetBodyPropertiesAction", ball, {{"property", LOCK_ROTATION}, {"lock_rotation", false}});
	run(1);
	EXPECT_GT(ball->get_position().distance_to(before), 0.1);
}

TEST_F(PushesTest, ARigidBodyGetsItsValues) {
	RigidBody3D *barrel = solid<RigidBody3D>("Barrel", Vector3(), round<SphereShape3D>(1));
	// The property left out is the mass, and further down the lock left out is on.
	act("SCSetBodyPropertiesAction", barrel, {{"value", 12}});
	act("SCSetBodyPropertiesAction", barrel, {{"property", LINEAR_DAMP}, {"value", 2}});
	act("SCSetBodyPropertiesAction", barrel, {{"property", ANGULAR_DAMP}, {"value", 3}});
	act("SCSetBodyPropertiesAction", barrel, {{"property", LOCK_ROTATION}});
	EXPECT_EQ(barrel->get_mass(), 12);
	EXPECT_EQ(barrel->get_linear_damp(), 2);
	// In this mode the value given is the whole damping. Otherwise it would be added to that of
	// the surroundings.
	EXPECT_EQ(barrel->get_linear_damp_mode(), RigidBody3D::DAMP_MODE_REPLACE);
	EXPECT_EQ(barrel->get_angular_damp(), 3);
	EXPECT_TRUE(barrel->is_lock_rotation_enabled());
}
