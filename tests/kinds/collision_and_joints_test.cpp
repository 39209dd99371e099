// Collision that is switched off and on, layers that change for a time, and bodies that hang on joints.
#include "bodies_stage.h"
#include "kind_stage.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/damped_spring_joint2d.hpp>
#include <godot_cpp/classes/groove_joint2d.hpp>
#include <godot_cpp/classes/hinge_joint3d.hpp>
#include <godot_cpp/classes/pin_joint2d.hpp>
#include <godot_cpp/classes/pin_joint3d.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>

using namespace stage;

namespace {

/// One action at a time, each done by a machine of its own.
class ActingStage : public WithBodies<KindStage> {
protected:
	void act(const char *p_kind, Node *p_node, const Settings &p_settings) {
		play(Array::make(make(p_kind, p_settings)), {}, p_node);
		// The machine is gone before the caller continues, so a switch that lands later in the
		// frame, or one undone after "for_seconds", has to finish without the machine that started
		// it.
		memdelete(machine);
	}
};

class SetCollisionTest : public ActingStage {
protected:
	// The values are passed to the action as plain numbers, so their order must match the action's
	// own. DISABLE is 0, which is also what the action does when no change is set.
	enum Change { DISABLE, ENABLE, ADD_LAYER, REMOVE_LAYER, ADD_MASK, REMOVE_MASK };

	void change(Node *p_node, Change p_change, const Settings &p_more = {}) {
		Settings settings = {{"change", (int)p_change}};
		settings.insert(settings.end(), p_more.begin(), p_more.end());
		act("SCSetCollisionAction", p_node, settings);
	}
	// Reads only the first child and casts it unchecked, so the body's own shape must come before
	// anything else hung on it.
	static bool is_solid(const Node *p_body) {
		return !Object::cast_to<CollisionShape2D>(p_body->get_child(0))->is_disabled();
	}
};

class SetJointTest : public ActingStage {
protected:
	enum Change { CONNECT, DISCONNECT, SET_VALUE };
	// The order is the action's numbering, from 0 for BIAS to 11 for DISABLE_COLLISION. The fixed
	// int type keeps a cast such as (Value)-1 well defined, which the last test relies on.
	enum Value : int {
		BIAS,
		SOFTNESS,
		LENGTH,
		REST_LENGTH,
		STIFFNESS,
		DAMPING,
		LOWER,
		UPPER,
		MOTOR_SPEED,
		LIMITED,
		MOTOR_ENABLED,
		DISABLE_COLLISION
	};

	/// Disconnects the joint, or connects it with what it held.
	void change(Node *p_joint, Change p_change) { act("SCSetJointAction", p_joint, {{"change", (int)p_change}}); }
	// Leaves "change" unset, which means connect. An empty path keeps what the joint already has
	// on that side, so one body can be swapped without naming the other.
	void connect(Node *p_joint, const NodePath &p_a, const NodePath &p_b = NodePath()) {
		act("SCSetJointAction", p_joint, {{"node_a_path", p_a}, {"node_b_path", p_b}});
	}
	// The amount goes in twice because numeric values are read from "amount" and on/off values
	// such as LIMITED from "enabled". This way one helper serves both sorts.
	void set(Node *p_joint, Value p_value, const Variant &p_amount) {
		act("SCSetJointAction", p_joint,
				{{"change", SET_VALUE}, {"value", (int)p_value}, {"amount", p_amount}, {"enabled", p_amount}});
	}
	/// "Roof Lamp" or "Roof -".
	static String held_by(const Node *p_joint) {
		// A path that is empty and one that leads nowhere both read as "-".
		const auto name = [&](const char *p_side) {
			const NodePath path = p_joint->get(p_side);
			const Node *body = path.is_empty() ? nullptr : p_joint->get_node_or_null(path);
			return body ? String(body->get_name()) : String("-");
		};
		return name("node_a") + " " + name("node_b");
	}
};

} // namespace

// ---- Set Collision ----

TEST_F(SetCollisionTest, SaysWhatItDoes) {
	ProjectSettings::get_singleton()->set_setting("layer_names/3d_physics/layer_1", "World");
	const char *kind = "SCSetCollisionAction";
	// Layers are a bit mask: 5 is 0b101, so layers 1 and 3. Layer 1 shows the name set above and
	// layer 3, having none, its number. With no "layers" given the mask is layer 1 alone.
	expect_summaries({
			{kind, {}, "Collision off for Self"},
			{kind, {{"change", ENABLE}, {"for_seconds", 2}}, "Collision on for Self for 2 s"},
			{kind, {{"change", ADD_LAYER}, {"layers", 5}}, "Put Self on layers World, 3"},
			{kind, {{"change", REMOVE_LAYER}, {"layers", 0}}, "Take Self off layers none"},
			{kind, {{"change", ADD_MASK}}, "Self bumps into layers World"},
			{kind, {{"change", REMOVE_MASK}, {"for_seconds", 0.5}}, "Self passes through layers World for 0.5 s"},
	});
	expect_shown({{kind, {}, "node_path change for_seconds"},
			{kind, {{"change", ADD_LAYER}}, "node_path change layers for_seconds"}});
	const NodePath plain = add("Plain")->get_path();
	expect_complaints({
			{kind, {{"node_path", NodePath("../Nobody")}}, "Set Collision on Machine: Node points at nothing, so no"},
			{kind, {{"node_path", plain}}, "Set Collision on Machine: Plain has no collision shape to switch."},
			{kind, {{"node_path", plain}, {"change", ADD_MASK}},
					"Set Collision on Machine: Plain has no collision to put on layers."},
	});
}

TEST_F(SetCollisionTest, OnlyTheNodesOwnShapesAreSwitched) {
	StaticBody2D *door = solid<StaticBody2D>("Door", Vector2(), rectangle(20, 20));
	Area2D *keyhole = solid<Area2D>("Keyhole", Vector2(), circle(2));
	// The keyhole lands behind the door's own shape, so child 0 of the door is still the shape
	// that is_solid() reads.
	keyhole->reparent(door);
	change(door, DISABLE);
	// The switch is deferred: the shape stays enabled until the frame's idle step has run.
	EXPECT_TRUE(is_solid(door));
	idle();
	EXPECT_FALSE(is_solid(door));
	EXPECT_TRUE(is_solid(keyhole));
	// This count goes down into the keyhole as well and finds both shapes, whereas the switch
	// above touched only the door's.
	const Array all = ClassDB::class_call_static("SCSetCollisionAction", "all_shapes_in", door);
	EXPECT_EQ(all.size(), 2);
	const Array bodies = ClassDB::class_call_static("SCSetCollisionAction", "bodies_of", root);
	EXPECT_EQ(bodies, Array::make(door));
}

TEST_F(SetCollisionTest, TheLastSwitchOfAFrameCounts) {
	StaticBody2D *door = solid<StaticBody2D>("Door", Vector2(), rectangle(20, 20));
	change(door, DISABLE);
	// Both switches are still waiting when idle() runs, so the later one must win over the
	// earlier.
	change(door, ENABLE);
	idle();
	EXPECT_TRUE(is_solid(door));
}

TEST_F(SetCollisionTest, WhatRestsOnAPlatformFallsWhenItIsSwitchedOff) {
	// The top edge lies at y 0, and coins of radius 5 centred at y -5 just touch it. They stand 30
	// apart, from x -300 to 270, so none leans on another.
	StaticBody2D *platform = solid<StaticBody2D>("Platform", Vector2(0, 10), rectangle(800, 20));
	std::vector<RigidBody2D *> coins;
	for (int i = 0; i < 20; i++) {
		coins.push_back(solid<RigidBody2D>("Coin", Vector2(i * 30.0f - 300, -5), circle(5)));
	}
	// The coins must be asleep first. A sleeping body does not notice by itself that its support
	// has gone, so the action has to wake it.
	run(3);
	for (const RigidBody2D *coin : coins) {
		ASSERT_TRUE(coin->is_sleeping());
	}
	change(platform, DISABLE, {{"for_seconds", 2}});
	run(1);
	for (const RigidBody2D *coin : coins) {
		EXPECT_GT(coin->get_position().y, 50);
	}
	// Time spent paused must not count. One of the two seconds has passed, the paused two add
	// nothing, and the 1.1 after them bring the total to 2.1, when the platform is back.
	tree->set_pause(true);
	run(2);
	tree->set_pause(false);
	EXPECT_FALSE(is_solid(platform));
	run(1.1);
	EXPECT_TRUE(is_solid(platform));
}

TEST_F(SetCollisionTest, WhoDropsThroughTwiceStandsAgain) {
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(), circle(5));
	CharacterBody2D *ghost = solid<CharacterBody2D>("Ghost", Vector2(), circle(5));
	hero->set_collision_mask(0b111);
	for (int i = 0; i < 2; i++) {
		// Taking 0b1010 from 0b111 leaves 0b101. The second round, at 0.3 s, finds those bits
		// already gone and so has nothing to give back. The first round's return at 0.5 s restores
		// the mask, hence 0b111 at 0.6 s. Bit 0b1000 was not in the mask at the start and must not
		// appear in it afterwards.
		change(hero, REMOVE_MASK, {{"layers", 0b1010}, {"for_seconds", 0.5}});
		change(ghost, REMOVE_MASK, {{"for_seconds", 0.5}});
		run(0.3);
		EXPECT_EQ(hero->get_collision_mask(), i == 0 ? 0b101u : 0b111u);
	}
	// The ghost's second drop is due to end at 0.8 s and it is freed at 0.6 s, so the return has
	// to cope with a body that no longer exists.
	memdelete(ghost);
	run(0.5);
	EXPECT_EQ(hero->get_collision_mask(), 0b111u);

	// What others change meanwhile stays.
	hero->set_collision_layer(0b1);
	change(hero, ADD_LAYER, {{"layers", 0b100}, {"for_seconds", 0.5}});
	EXPECT_EQ(hero->get_collision_layer(), 0b101u);
	// Somebody else sets 0b010 while the added 0b100 is on loan. The end takes away only the loan,
	// giving 0b011, and does not put back the old 0b1.
	hero->set_collision_layer(0b111);
	run(0.6);
	EXPECT_EQ(hero->get_collision_layer(), 0b011u);
}

// ---- Set Joint ----

TEST_F(SetJointTest, SaysWhatItDoes) {
	const char *kind = "SCSetJointAction";
	expect_summaries({
			{kind, {}, "Connect the joint again to what it held"},
			{kind, {{"joint_path", NodePath("../Rope")}, {"node_b_path", NodePath("../Hero")}},
					"Connect Rope to what it holds and Hero"},
			{kind, {{"change", DISCONNECT}}, "Disconnect the joint"},
			{kind, {{"change", SET_VALUE}, {"value", MOTOR_SPEED}, {"amount", 90}},
					"Set the joint's Motor Target Velocity to 90°/s"},
			{kind, {{"change", SET_VALUE}, {"value", LOWER}, {"amount", 90}},
					"Set the joint's Angular Limit Lower to 90°"},
			{kind, {{"change", SET_VALUE}, {"value", SOFTNESS}, {"amount", 2}}, "Set the joint's Softness to 2"},
			{kind, {{"change", SET_VALUE}, {"value", MOTOR_ENABLED}, {"enabled", false}},
					"Turn off Motor Enabled on the joint"},
	});
	// Connecting asks for two bodies, disconnecting for none, and setting a value for either a
	// number or a switch, depending on which value is picked.
	expect_shown({{kind, {}, "joint_path change node_a_path node_b_path"},
			{kind, {{"change", DISCONNECT}}, "joint_path change"},
			{kind, {{"change", SET_VALUE}}, "joint_path change value amount"},
			{kind, {{"change", SET_VALUE}, {"value", LIMITED}}, "joint_path change value enabled"}});
	// 12 is one past the last value. An unknown value, or a null joint in the next line, gives
	// empty text and no error.
	EXPECT_EQ(ClassDB::class_call_static(kind, "value_words", 12), Variant(""));
	EXPECT_EQ(ClassDB::class_call_static(kind, "property_on", Variant(), 0), Variant(""));
}

TEST_F(SetJointTest, ALampFallsFromItsChainAndIsHungUpAgain) {
	StaticBody2D *roof = solid<StaticBody2D>("Roof", Vector2(), rectangle(50, 5));
	RigidBody2D *lamp = solid<RigidBody2D>("Lamp", Vector2(0, 100), circle(5));
	// The joint sits two levels below the roof, so the calls aimed at the roof work only if the
	// action searches down for it.
	Node *chain = add<PinJoint2D>("Chain", add("Hook", roof));
	change(roof, CONNECT);
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_EQ(warnings[0],
			"Set Joint on Machine: neither Node A nor Node B is picked, and Chain has held nothing yet, so there is "
			"nothing to connect. Pick the bodies the joint holds.");
	connect(roof, roof->get_path(), lamp->get_path());
	EXPECT_EQ(held_by(chain), "Roof Lamp");

	// Put to sleep on purpose: the lamp falls only if disconnecting wakes it.
	lamp->set_sleeping(true);
	change(roof, DISCONNECT);
	// Disconnecting an already empty joint must not overwrite the remembered bodies with nothing,
	// or the reconnecting below would have none to use.
	change(roof, DISCONNECT);
	EXPECT_EQ(held_by(chain), "- -");
	run(0.3);
	EXPECT_GT(lamp->get_position().y, 105);
	// The second round connects a joint that is already connected, which must leave it as it is.
	for (int i = 0; i < 2; i++) {
		change(chain, CONNECT);
		EXPECT_EQ(held_by(chain), "Roof Lamp");
	}
}

TEST_F(SetJointTest, WhatCannotBeConnectedChangesNothing) {
	const NodePath roof = solid<StaticBody2D>("Roof", Vector2(), circle(5))->get_path();
	const NodePath lamp = solid<RigidBody2D>("Lamp", Vector2(0, 100), circle(5))->get_path();
	const NodePath rock = solid<RigidBody3D>("Rock", Vector3(), round<SphereShape3D>(1))->get_path();
	const NodePath nobody("../Nobody");
	Node *chain = add<PinJoint2D>("Chain");
	// The cases share one chain, so each starts from what the one before left and their order
	// matters. An empty p_warning means that none may come. A failed ASSERT leaves only this
	// lambda, and the later cases still run.
	const auto expect = [&](const NodePath &p_a, const NodePath &p_b, const char *p_held, const char *p_warning) {
		warnings.clear();
		connect(chain, p_a, p_b);
		EXPECT_EQ(held_by(chain), p_held);
		ASSERT_EQ(warnings.size(), *p_warning ? 1u : 0u) << p_warning;
		if (*p_warning) {
			EXPECT_NE(warnings[0].find(p_warning), std::string::npos) << warnings[0];
		}
	};
	// One body alone is put in place even though it earns a warning, which is why the next case
	// finds Lamp already on side B.
	expect(NodePath(), lamp, "- Lamp",
			"Chain holds only one body, and a 2D joint holds nothing until it has two. Pick "
			"the other under Node A.");
	expect(lamp, NodePath(), "- Lamp", "Node A and Node B are both Lamp, and a joint holds two different bodies");
	expect(roof, NodePath(), "Roof Lamp", "");
	expect(lamp, lamp, "Roof Lamp", "Node A and Node B are both Lamp");
	// Node A is valid here, yet it is not applied either: one bad side rejects the whole change.
	expect(lamp, rock, "Roof Lamp",
			"Node B points at Rock, which is not a body, and a PinJoint2D can only hold a Phys");
	expect(nobody, NodePath(), "Roof Lamp", "Node A points at nothing, and a PinJoint2D can only hold a PhysicsBody2D");
	warnings.clear();
	change(root->get_node<Node>(lamp), DISCONNECT);
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_TRUE(warnings[0].starts_with("Set Joint on Machine: there is no joint here. Pick a PinJoint2D,"));
}

TEST_F(SetJointTest, ADrawbridgeAtRestWakesWhenItsMotorRuns) {
	solid<StaticBody2D>("Gate", Vector2(), rectangle(10, 10));
	RigidBody2D *bridge = solid<RigidBody2D>("Bridge", Vector2(0, 60), rectangle(10, 80));
	// Without gravity only the hinge's motor can set the bridge moving.
	bridge->set_gravity_scale(0);
	Node *hinge = add<PinJoint2D>("Hinge");
	connect(hinge, NodePath("/root/Gate"), NodePath("/root/Bridge"));
	Dictionary from;
	from["amount"] = "speed";
	// Played directly and not through act(), because this machine must live on and read "speed"
	// anew each frame.
	play(Array::make(make("SCSetJointAction",
				 {{"change", SET_VALUE}, {"value", MOTOR_SPEED}, {"from_variables", from}, {"run_mode", EVERY_FRAME}})),
			{{"speed", 0.0}}, hinge);
	// The walls' inner faces are at x -25 and 25, and the bridge reaches from -5 to 5. They stop
	// its swing, so it can fall asleep again while the motor still pushes.
	solid<StaticBody2D>("Left", Vector2(-30, 60), rectangle(10, 200));
	solid<StaticBody2D>("Right", Vector2(30, 60), rectangle(10, 200));
	// A motor that stands still is a brake, and one that goes on as before is no news.
	for (const auto &[speed, wakes] :
			{std::pair(0.0, false), {90.0, true}, {90.0, false}, {0.0, false}, {-90.0, true}}) {
		run(3);
		// Waking proves something only if the bridge was asleep. Going from 0 to 90 wakes it, 90
		// again does not, nor does dropping to 0, and -90 does.
		ASSERT_TRUE(bridge->is_sleeping()) << speed;
		set_value("speed", speed);
		physics();
		physics();
		EXPECT_EQ(bridge->is_sleeping(), !wakes) << speed;
	}
}

TEST_F(SetJointTest, EachJointHasTheValueUnderItsOwnName) {
	Node *pin = add<PinJoint2D>("Pin"), *spring = add<DampedSpringJoint2D>("Spring"), *groove = add<GrooveJoint2D>("G");
	Node *hinge = add<HingeJoint3D>("Hinge"), *ball = add<PinJoint3D>("Ball");
	const double radians = Math::deg_to_rad(30.0);
	// Angles and angular speeds go in as degrees and are stored as radians, so 30 becomes about
	// 0.5236. The same value can have another property name on another joint, as "bias" and
	// "params/bias" show.
	const std::vector<std::tuple<Node *, Value, Variant, const char *, double>> cases = {{pin, BIAS, 0.5, "bias", 0.5},
			{hinge, BIAS, 0.5, "params/bias", 0.5}, {pin, SOFTNESS, 2, "softness", 2}, {groove, LENGTH, 7, "length", 7},
			{spring, REST_LENGTH, 8, "rest_length", 8}, {spring, STIFFNESS, 9, "stiffness", 9},
			{ball, DAMPING, 0.25, "params/damping", 0.25}, {pin, LOWER, 30, "angular_limit_lower", radians},
			{hinge, UPPER, 30, "angular_limit/upper", radians},
			{hinge, MOTOR_SPEED, 30, "motor/target_velocity", radians},
			{hinge, LIMITED, false, "angular_limit/enable", 0}, {pin, DISABLE_COLLISION, false, "disable_collision", 0},
			{ball, DISABLE_COLLISION, false, "exclude_nodes_from_collision", 0}};
	for (const auto &[joint, value, amount, property, expected] : cases) {
		set(joint, value, amount);
		EXPECT_NEAR((double)joint->get(property), expected, 0.0001) << property;
	}
	// Neither switch was set directly: giving the pin a lower limit turned its limits on, and
	// giving the hinge a speed turned its motor on.
	EXPECT_TRUE((bool)pin->get("angular_limit_enabled"));
	EXPECT_TRUE((bool)hinge->get("motor/enable"));
	EXPECT_TRUE(warnings.empty());
	set(hinge, SOFTNESS, 1);
	set(ball, (Value)-1, 1);
	// One warning is for a value this joint lacks and one for a number outside the enum. Neither
	// may pass silently.
	ASSERT_EQ(warnings.size(), 2u);
	EXPECT_EQ(warnings[0],
			"Set Joint on Machine: a HingeJoint3D has no Softness, so nothing was changed. Softness is a "
			"PinJoint2D's.");
}
