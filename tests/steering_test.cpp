// How bodies of every kind go to a place, tick by tick, with and without a navigation agent.
#include "bodies_stage.h"
#include "machine_stage.h"

#include "kinds/steering.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_agent3d.hpp>
#include <godot_cpp/classes/navigation_mesh.hpp>
#include <godot_cpp/classes/navigation_polygon.hpp>
#include <godot_cpp/classes/navigation_region2d.hpp>
#include <godot_cpp/classes/navigation_region3d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>

#include <limits>

using namespace stage;

namespace {

// Drives steer_toward and aim_agent on real nodes and compares where bodies end up with what speed
// and time allow. The method steer does the stepping: it hooks the steering to the tree's
// physics_frame signal, runs the frames and counts those in which the body had arrived. An empty
// machine, played in SetUp, serves as the mover. The later tests add navigation agents, whose map
// needs a physics frame before it can lead anybody.
class SteeringTest : public WithBodies<MachineStage> {
protected:
	SCMachineBase *mover = nullptr;

	void SetUp() override {
		MachineStage::SetUp();
		mover = Object::cast_to<SCMachineBase>(play(Array()));
	}

	/// Steers the body in every physics frame. Tells in how many of them it had arrived.
	int steer(Node *p_body, const Variant &p_place, double p_seconds, SCStride p_stride, double p_stop_within = 0) {
		const int ticks = Engine::get_singleton()->get_physics_ticks_per_second();
		// Replaces whatever delta the caller gave, so that speed times time is right at any tick
		// rate.
		p_stride.delta = 1.0 / ticks;
		int arrived = 0;
		const Callable steering =
				doing([&] { arrived += steer_toward(mover, p_body, p_place, p_stop_within, p_stride); });
		tree->connect("physics_frame", steering);
		for (int frame = 0; frame < (int)std::lround(p_seconds * ticks); frame++) {
			physics();
		}
		// The callable holds references to locals of this call and must not outlive it.
		tree->disconnect("physics_frame", steering);
		return arrived;
	}
};

TEST_F(SteeringTest, EveryKindOfBodyArrivesAndStands) {
	struct Case {
		const char *body;
		Variant from;
		Variant to;
		bool falls;
		Variant ends_at;
	};
	// Each way is 50 long, as 30 and 40 are the sides of a right angle. In 3D the goal is 4 higher
	// than the start, but height is left out and the body ends at its old 5.
	const Case cases[] = {
			{"Node2D", Vector2(), Vector2(30, 40), false, Vector2(30, 40)},
			{"CharacterBody2D", Vector2(), Vector2(30, 40), false, Vector2(30, 40)},
			{"Node3D", Vector3(0, 5, 0), Vector3(30, 9, -40), false, Vector3(30, 5, -40)},
			{"CharacterBody3D", Vector3(0, 5, 0), Vector3(30, 9, -40), false, Vector3(30, 5, -40)},
	};
	for (const int ticks : {20, 60, 240}) {
		Engine::get_singleton()->set_physics_ticks_per_second(ticks);
		for (const Case &each : cases) {
			Node *body = Object::cast_to<Node>(ClassDB::instantiate(each.body));
			root->add_child(body);
			set_node_position(body, each.from);
			// At speed 100, 0.4 seconds cover 40 of the 50, which leaves 10 and no arrival.
			EXPECT_EQ(steer(body, each.to, 0.4, {.speed = 100, .falls = each.falls}), 0) << each.body << ticks;
			EXPECT_NEAR(ai_distance(body, each.to, each.falls), 10, 0.01) << each.body << ticks;
			// The last 10 take 0.1 of the 0.6 seconds, so it stands for half a second. At 60 ticks
			// that is 30 frames, of which two may be lost to rounding.
			EXPECT_GE(steer(body, each.to, 0.6, {.speed = 100, .falls = each.falls}), ticks / 2 - 2)
					<< each.body << ticks;
			EXPECT_NEAR(ai_distance(body, each.ends_at, each.falls), 0, 0.001) << each.body << ticks;
			if (!is_2d_node(body)) {
				EXPECT_EQ(to_vector3(node_position(body)).y, 5) << each.body;
			}
			memdelete(body);
		}
	}
}

TEST_F(SteeringTest, ACharacterThatFallsIsThereWhenItIsLevelWithThePlace) {
	// The floor's top is at y 10, just where the hero's lower edge is, so he stands from the
	// start.
	solid<StaticBody2D>("Floor", Vector2(0, 20), rectangle(400, 20));
	CharacterBody2D *body = solid<CharacterBody2D>("Hero", Vector2(), rectangle(20, 20));
	// After 40 of the 50 to the left he is still 10 away, more than the 5 allowed. The 300 upward
	// don't count for a body that falls, or the next call could never arrive.
	EXPECT_EQ(steer(body, Vector2(-50, -300), 0.4, {.speed = 100, .falls = true, .turns = true}, 5), 0);
	EXPECT_TRUE(body->is_on_floor());
	// A falling body turns by a note of the side it faces, and its rotation stays 0.
	EXPECT_EQ(body->get_meta("tallowmere_faces_left"), Variant(true));
	EXPECT_EQ(body->get_rotation(), 0);
	EXPECT_GT(steer(body, Vector2(-50, -300), 0.4, {.speed = 100, .falls = true}, 5), 0);
	EXPECT_EQ(body->get_velocity().x, 0);
	// Stopped in the air, it falls on.
	body->set_position(Vector2(0, -200));
	steer(body, Vector2(0, 500), 0.1, {.speed = 100, .falls = true}, 5);
	EXPECT_GT(body->get_velocity().y, 50);
}

TEST_F(SteeringTest, TurnsToWhereItGoesOnceAndForAll) {
	// A picture that was mirrored from above looks at its goal as it is drawn, and stays so.
	for (const Vector2 &scale : {Vector2(1, 1), Vector2(1, -1), Vector2(-1, 1)}) {
		Node2D *body = add<Node2D>("Fish");
		body->set_scale(scale);
		// Steering again must not flip a mirrored body back, so its front is checked after each of
		// three rounds.
		for (int i = 0; i < 3; i++) {
			steer(body, Vector2(0, 1000), 0.05, {.speed = 10, .turns = true, .turn = 1});
			// The global x axis has the mirroring in it, so this is the front as it is drawn.
			const Vector2 front = body->get_global_transform()[0].normalized();
			EXPECT_LT((front - Vector2(0, 1)).length(), 0.001f) << scale.x << scale.y;
		}
		memdelete(body);
	}
	Node3D *deep = add<Node3D>("Bird");
	steer(deep, Vector3(10, 90, 0), 0.1, {.speed = 1, .turns = true, .turn = 0.5});
	// The front of a 3D node is its negative z axis. The goal is 90 higher, yet the bird turns on
	// the level only and isn't tilted.
	EXPECT_LT((-deep->get_global_basis().get_column(2) - Vector3(1, 0, 0)).length(), 0.05f);
	EXPECT_NEAR(deep->get_rotation().x, 0, 0.001);
}

TEST_F(SteeringTest, WhatIsNoNumberOrNoPlaceLosesNobody) {
	const double none = std::numeric_limits<double>::quiet_NaN();
	for (Node *body : {(Node *)add<Node2D>("Plain"), (Node *)add<CharacterBody2D>("Body")}) {
		// Not a number as the speed, then within the place, then no place at all: a single such
		// value taken into the position would stay there for good.
		steer(body, Vector2(10, 0), 0.1, {.speed = none});
		steer(body, Vector2((float)none, 0), 0.1, {.speed = 10});
		steer(body, Variant(), 0.1, {.speed = 10});
		EXPECT_EQ(node_position(body), Variant(Vector2()));
	}
	Control *label = add<Control>("Label");
	// A Control is neither a Node2D nor a Node3D. It has not arrived even though it already stands
	// at the place asked for, and a plain node has no place to compare.
	EXPECT_EQ(steer(label, Vector2(), 0.1, {.speed = 10}, 5), 0);
	EXPECT_EQ(steer(add("Nothing"), Vector2(), 0.1, {.speed = 10}, 5), 0);
}

// ---- With a navigation agent ----

TEST_F(SteeringTest, AnAgentLeadsRoundTheHoleInTheGround) {
	// A U of three squares, open at the top.
	Ref<NavigationPolygon> ground;
	ground.instantiate();
	// Neighbouring squares name the same two vertices, which joins them along that edge. The gap
	// lies between x 100 and 200, above y 100.
	ground->set_vertices({Vector2(), Vector2(100, 0), Vector2(100, 100), Vector2(0, 100), Vector2(0, 200),
			Vector2(100, 200), Vector2(200, 200), Vector2(200, 100), Vector2(300, 100), Vector2(300, 200),
			Vector2(300, 0), Vector2(200, 0)});
	ground->add_polygon({0, 1, 2, 3});
	ground->add_polygon({3, 2, 5, 4});
	ground->add_polygon({2, 7, 6, 5});
	ground->add_polygon({7, 8, 9, 6});
	ground->add_polygon({11, 10, 8, 7});
	add<NavigationRegion2D>("Ground")->set_navigation_polygon(ground);
	// The navigation map takes in the new region during a physics frame.
	physics();
	CharacterBody2D *body = add<CharacterBody2D>("Body");
	add<NavigationAgent2D>("Agent", body);
	body->set_position(Vector2(50, 20));
	float lowest = 0;
	// Three seconds at 200 reach 600 units, about twice the way round the gap.
	for (int i = 0; i < 30; i++) {
		steer(body, Vector2(250, 20), 0.1, {.speed = 200}, 5);
		// In 2D y grows downward, so the lowest point is the greatest y. The straight way would
		// stay at 20.
		lowest = std::max(lowest, body->get_position().y);
	}
	EXPECT_GT(lowest, 95);
	EXPECT_LT((body->get_position() - Vector2(250, 20)).length(), 5.1f);
}

TEST_F(SteeringTest, AnAgentIsSentAgainOnlyWhenThePlaceHasReallyMoved) {
	Node2D *body = add<Node2D>("Body");
	NavigationAgent2D *agent = add<NavigationAgent2D>("Agent", body);
	agent->set_path_desired_distance(20);
	const auto sent_to = [&](float x) {
		aim_agent(agent, Vector2(x, 0));
		return agent->get_target_position().x;
	};
	EXPECT_EQ(sent_to(100), 100);
	physics();
	// 105 is 5 from where the agent was sent and isn't worth a new path. 106 is only 1 further,
	// but 6 from the 100 that counts.
	EXPECT_EQ(sent_to(105), 100);
	physics();
	// Counted from where it was sent.
	EXPECT_EQ(sent_to(106), 106);
	// One of these two frames passes without any aiming. After such a break even a step of 1 is
	// sent.
	physics();
	physics();
	EXPECT_EQ(sent_to(107), 107);
	// A copy has the first one's notes, but was sent nowhere.
	NavigationAgent2D *copy = Object::cast_to<NavigationAgent2D>(agent->duplicate());
	copy->set_target_position(Vector2());
	body->add_child(copy);
	aim_agent(copy, Vector2(107, 0));
	EXPECT_EQ(copy->get_target_position().x, 107);
	// The last argument sends the agent at once, however little the place has moved.
	aim_agent(copy, Vector2(108, 0), true);
	EXPECT_EQ(copy->get_target_position().x, 108);
}

TEST_F(SteeringTest, AnAgentGoesAsHighAboveTheMeshAsItsBody) {
	Ref<NavigationMesh> ground;
	ground.instantiate();
	ground->set_vertices({Vector3(), Vector3(10, 0, 0), Vector3(10, 0, 10), Vector3(0, 0, 10)});
	ground->add_polygon({0, 1, 2, 3});
	add<NavigationRegion3D>("Ground")->set_navigation_mesh(ground);
	Node3D *body = add<Node3D>("Body");
	body->set_position(Vector3(1, 0.9f, 1));
	NavigationAgent3D *agent = add<NavigationAgent3D>("Agent", body);
	aim_agent(agent, Vector3(5, 0.9f, 5));
	EXPECT_EQ(agent->get_target_position(), Vector3(5, 0.9f, 5)) << "the map isn't built yet";
	physics();
	aim_agent(agent, Vector3(8, 0, 8));
	// The engine subtracts this offset from the path's heights, so -0.9 lifts the path from the
	// mesh at 0 to the body's 0.9. The target is lifted with it.
	EXPECT_NEAR(agent->get_path_height_offset(), -0.9, 1e-4);
	EXPECT_NEAR(agent->get_target_position().y, 0.9, 1e-4);

	NavigationAgent3D *by_hand = add<NavigationAgent3D>("ByHand", body);
	// An offset that somebody has set is kept, and then the target isn't lifted either.
	by_hand->set_path_height_offset(0.5);
	aim_agent(by_hand, Vector3(8, 0, 8));
	EXPECT_EQ(by_hand->get_path_height_offset(), 0.5);
	EXPECT_EQ(by_hand->get_target_position().y, 0);
}

} // namespace
