// Crates that are turned and moved while they fall, and those that sleep on what is moved or goes.
#include "bodies_stage.h"
#include "kind_stage.h"

#include "common/ids.h"

#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/animatable_body3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/csg_box3d.hpp>
#include <godot_cpp/classes/grid_map.hpp>
#include <godot_cpp/classes/mesh_library.hpp>
#include <godot_cpp/classes/physics_server2d.hpp>
#include <godot_cpp/classes/physics_server3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>

using namespace stage;

namespace {

// Makes crates in 2D and 3D and measures both as Vector3. Mind the axes and units: in 2D down is
// +y and a crate is 20 wide, in 3D down is -y and it is 1 wide. With the engine's default gravity
// of 980 and 9.8, one second of free fall from rest is about 490 or 4.9, and many limits in the
// tests rest on that.
class CratesTest : public WithBodies<KindStage> {
protected:
	RigidBody2D *crate_2d(const Vector2 &p_place = Vector2()) {
		return solid<RigidBody2D>("Crate", p_place, rectangle(20, 20));
	}
	RigidBody3D *crate_3d(const Vector3 &p_place = Vector3()) {
		return solid<RigidBody3D>("Crate", p_place, box({1, 1, 1}));
	}

	/// Where the physics has it.
	static Vector3 place_of(const RigidBody2D *p_crate) {
		// The node's own position may differ from what the physics server holds, so the server is
		// asked. z is 0, which lets a 2D crate share the distance code with a 3D one.
		const Transform2D place = PhysicsServer2D::get_singleton()->body_get_state(
				p_crate->get_rid(), PhysicsServer2D::BODY_STATE_TRANSFORM);
		return Vector3(place.get_origin().x, place.get_origin().y, 0);
	}
	static Vector3 place_of(const RigidBody3D *p_crate) {
		const Transform3D place = PhysicsServer3D::get_singleton()->body_get_state(
				p_crate->get_rid(), PhysicsServer3D::BODY_STATE_TRANSFORM);
		return place.origin;
	}
	/// How far the crate has moved by itself after so long, from when it slept.
	template <typename Crate, typename F>
	double moved(Crate *p_crate, double p_seconds, F &&p_do) {
		// Three seconds let the crate settle and doze off. Its sleep is checked because a crate
		// that was still awake could move anyway, and would prove nothing about being woken.
		run(3);
		EXPECT_TRUE(p_crate->is_sleeping());
		const Vector3 before = place_of(p_crate);
		p_do();
		run(p_seconds);
		// A plain distance tells how far the crate went, but not which way.
		return place_of(p_crate).distance_to(before);
	}
	// Plays a single action on the node and leaves the run to the caller, so several nodes can be
	// started before any time passes.
	void act(const char *p_kind, Node *p_node, const Settings &p_settings = {}) {
		play(Array::make(make(p_kind, p_settings)), {}, p_node);
	}
};

} // namespace

TEST_F(CratesTest, TheyFallOnWhileTheyAreTurnedOrMoved) {
	const struct {
		const char *kind;
		Settings settings;
	} cases[] = {{"SCRotateAction", {{"degrees_per_second", 90}, {"turn_per_second", 90}}},
			{"SCRotateToAction", {{"angle", 90}, {"turn", 90}, {"duration", 1.5}}},
			{"SCLookAtAction", {{"face", 2}, {"place", Vector3(900, 0, 900)}, {"turn_speed", 45}}},
			{"SCPunchAction", {{"what", 1}, {"amount", 30}, {"duration", 2}}},
			{"SCSetPropertyAction", {{"property", "position:x"}, {"value", 7}, {"run_mode", EVERY_FRAME}}}};
	for (const auto &[kind, settings] : cases) {
		RigidBody2D *flat = crate_2d();
		RigidBody3D *deep = crate_3d();
		// With REPLACE the crate's own damping, 0 by default, takes the place of the world's.
		// Otherwise the drag would shorten the fall that is measured below.
		flat->set_linear_damp_mode(RigidBody2D::DAMP_MODE_REPLACE);
		deep->set_linear_damp_mode(RigidBody3D::DAMP_MODE_REPLACE);
		act(kind, flat, settings);
		act(kind, deep, settings);
		run(0.25);
		// First makes sure that the action does something, or the fall would prove nothing. The
		// last case doesn't turn the crate but holds x at 7, hence the second half.
		EXPECT_TRUE(flat->get_rotation() != 0 || flat->get_position().x == 7) << kind;
		EXPECT_TRUE(deep->get_rotation() != Vector3() || deep->get_position().x == 7) << kind;
		run(0.75);
		// After 0.25 + 0.75 = 1 s the fall must be that of a free crate: 980 / 2 = 490 down, and
		// 9.8 / 2 = 4.9 in 3D. The margin leaves room for the physics' steps. An action that wrote
		// the whole place or reset the speed would leave the crate far above this.
		EXPECT_NEAR(place_of(flat).y, 490, 18) << kind;
		EXPECT_NEAR(place_of(deep).y, -4.9, 0.18) << kind;
		memdelete(flat);
		memdelete(deep);
	}
}

/// As a ship that wraps around the screen. A ball waits in its launcher.
TEST_F(CratesTest, TheyFallOnWhileTheirPlaceIsReadAndPutBackUnlessTheyAreHeld) {
	const auto put = [&](const Variant &p_place) {
		return make("SCSetPropertyAction", {{"property", "position"}, {"value", p_place}, {"run_mode", EVERY_FRAME}});
	};
	const Ref<Resource> read =
			make("SCGetPropertyAction", {{"property", "position"}, {"store_in", "here"}, {"run_mode", EVERY_FRAME}});
	// The empty value is only a start; from_variables fills it from "here".
	const Ref<Resource> put_back = put(Variant());
	Dictionary from;
	from["value"] = "here";
	put_back->set("from_variables", from);
	for (Node *crate : {(Node *)crate_2d(), (Node *)crate_3d()}) {
		const Variant start = crate->get("position");
		// The order matters: read stores the place first, and put_back then writes that same
		// place. Writing what was just read must not stop the fall.
		play(Array::make(read, put_back), {{"here", start}}, crate);
		run(0.5);
		// Both crates start at the origin, so the length is the way fallen. Half a second gives
		// about 122 in 2D but only about 1.2 in 3D, which is why the limit is 1.
		EXPECT_GT(to_vector3(crate->get("position")).length(), 1);
		// The first machine has to go, or it would go on writing the place beside the second.
		memdelete(machine);
		play(Array::make(put(start)), {}, crate);
		for (int frame = 0; frame < 30; frame++) {
			run(FRAME);
			// Here a fixed place is written instead, so gravity may not show on any frame, not
			// even the first after the long fall.
			ASSERT_EQ(crate->get("position"), start) << frame;
		}
	}
}

TEST_F(CratesTest, TheyAreWhereTheyWerePut) {
	const auto ways = [](const Variant &p_place) {
		return std::vector<std::pair<const char *, Settings>>{{"SCMoveToAction", {{"to", p_place}, {"duration", 0.1}}},
				{"SCSetPropertyAction", {{"property", "position"}, {"value", p_place}}},
				{"SCTweenPropertyAction", {{"property", "position"}, {"to", p_place}, {"duration", 0.1}}}};
	};
	for (const bool sleeps : {false, true}) {
		// The count must match the rows that ways returns. Both crates use the same index, so the
		// kind taken from the 2D row also fits the 3D one.
		for (size_t way = 0; way < 3; way++) {
			SCOPED_TRACE(testing::Message() << "way " << way << (sleeps ? ", asleep" : ", awake"));
			RigidBody2D *flat = crate_2d(Vector2(300, 200));
			RigidBody3D *deep = crate_3d(Vector3(0, 9, 0));
			// Without gravity nothing moves a crate once it is put down, so its place can be
			// compared exactly.
			flat->set_gravity_scale(0);
			deep->set_gravity_scale(0);
			run(0.1);
			flat->set_sleeping(sleeps);
			deep->set_sleeping(sleeps);
			run(0.1);
			const auto [kind, to_flat] = ways(Vector2(5, 6))[way];
			act(kind, flat, to_flat);
			act(kind, deep, ways(Vector3(5, 6, 7))[way].second);
			run(0.3);
			EXPECT_EQ(flat->get_position(), Vector2(5, 6));
			// Both the node and the physics must have the new place. If only the node had it, the
			// body would still collide at the old one.
			EXPECT_EQ(place_of(flat), Vector3(5, 6, 0));
			EXPECT_EQ(place_of(deep), Vector3(5, 6, 7));
			memdelete(flat);
			memdelete(deep);
		}
	}
}

// The engine takes a character to a new place within a step, and shoots off what is in his way.
TEST_F(CratesTest, TheyStayWhereSomebodyStoodWhoIsPutHome) {
	const auto ways = [](const Variant &p_home) {
		return std::vector<std::pair<const char *, Settings>>{{"SCMoveToAction", {{"to", p_home}, {"duration", 0}}},
				{"SCSetPropertyAction", {{"property", "position"}, {"value", p_home}}},
				{"SCSetPropertyAction", {{"property", "position"}, {"value", p_home}, {"run_mode", EVERY_FRAME}}}};
	};
	for (size_t way = 0; way < 3; way++) {
		RigidBody2D *flat = crate_2d(Vector2(0, 300));
		RigidBody3D *deep = crate_3d(Vector3(0, 9, 0));
		flat->set_gravity_scale(0);
		deep->set_gravity_scale(0);
		// The two overlap the origin, where the crates are about to be put: the hero by 14 of 20,
		// the heroine by 0.7 of 1. Their way home, to +x, leads right across the crates.
		CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(-6, 0), rectangle(20, 20));
		CharacterBody3D *heroine = solid<CharacterBody3D>("Heroine", Vector3(-0.3f, 0, 0), box({1, 1, 1}));
		run(0.1);
		// No time passes between putting the crates down and sending the characters home, so both
		// fall into the same stretch of physics.
		act("SCSetPropertyAction", flat, {{"property", "position"}, {"value", Vector2()}});
		act("SCSetPropertyAction", deep, {{"property", "position"}, {"value", Vector3()}});
		const auto [kind, home] = ways(Vector2(150, 0))[way];
		act(kind, hero, home);
		act(kind, heroine, ways(Vector3(5, 0, 0))[way].second);
		run(0.3);
		// There is no gravity to hide a push, so a crate that was shot off would be far away after
		// 0.3 s.
		EXPECT_LT(place_of(flat).length(), 0.1) << way;
		EXPECT_LT(place_of(deep).length(), 0.01) << way;
		for (Node *each : {(Node *)flat, (Node *)deep, (Node *)hero, (Node *)heroine}) {
			memdelete(each);
		}
	}
}

TEST_F(CratesTest, APaddleThatIsPutABitFurtherOnEachFrameKnocksThemAway) {
	RigidBody2D *crate = crate_2d(Vector2(60, 0));
	crate->set_gravity_scale(0);
	Node *paddle = solid<CharacterBody2D>("Paddle", Vector2(), rectangle(20, 60));
	const Ref<Resource> follow = make("SCSetPropertyAction", {{"property", "position"}, {"run_mode", EVERY_FRAME}});
	Dictionary from;
	from["value"] = "mouse";
	follow->set("from_variables", from);
	play(Array::make(follow), {{"mouse", Vector2()}}, paddle);
	// The paddle's edge starts at 10 and the crate's at 50, so at 3 a frame they meet after about
	// 14 of the 20 steps. Unlike a jump home, such small steps have to count as motion that
	// pushes.
	for (int x = 0; x < 60; x += 3) {
		machine->call("set_value", "mouse", Vector2(x, 0));
		run(FRAME);
	}
	EXPECT_GT(crate->get_linear_velocity().x, 100);
}

// The engine leaves sleepers where they are.
TEST_F(CratesTest, TheyGoAlongOnALift) {
	for (const Vector2 &way : {Vector2(100, 0), Vector2(0, 100), Vector2(0, -100)}) {
		AnimatableBody2D *flat = solid<AnimatableBody2D>("Lift", Vector2(), rectangle(200, 20));
		AnimatableBody3D *deep = solid<AnimatableBody3D>("Lift 3D", Vector3(), box({4, 1, 4}));
		// The lift's top is at -10 and the crate reaches 10 below its centre, so at -20 it rests
		// right on it. In 3D the faces meet at 0.5.
		RigidBody2D *flat_crate = crate_2d(Vector2(0, -20));
		RigidBody3D *deep_crate = crate_3d(Vector3(0, 1, 0));
		run(3);
		const Vector3 from_flat = place_of(flat_crate), from_deep = place_of(deep_crate);
		// Turns the 2D way into the 3D one: y changes its sign and 100 becomes 5, so (0, -100)
		// gives (0, 5, 0). The margins below, 4 and 0.2, are both 4% of the way.
		const Vector3 deep_way = Vector3(way.x, -way.y, 0) * 0.05f;
		act("SCMoveToAction", flat, {{"to", way}, {"duration", 2}});
		act("SCMoveToAction", deep, {{"to", deep_way}, {"duration", 2}});
		run(2.5);
		EXPECT_LT((place_of(flat_crate) - from_flat).distance_to(Vector3(way.x, way.y, 0)), 4) << way.x << way.y;
		EXPECT_LT((place_of(deep_crate) - from_deep).distance_to(deep_way), 0.2) << way.x << way.y;
		for (Node *each : {(Node *)flat, (Node *)deep, (Node *)flat_crate, (Node *)deep_crate}) {
			memdelete(each);
		}
	}
}

// Else the walker would be seen to sink into a lift that rises, and the crate to hover over it.
TEST_F(CratesTest, BesideAWalkerTheyAndTheLiftAreDrawnAsSmoothlyAsHe) {
	AnimatableBody2D *lift = solid<AnimatableBody2D>("Lift", Vector2(), rectangle(200, 20));
	RigidBody2D *crate = crate_2d(Vector2(0, -20));
	// The move is relative, so each call lifts by another 20 from where the last one ended.
	const auto rises = [&] {
		act("SCMoveToAction", lift, {{"to", Vector2(0, -20)}, {"relative", true}, {"duration", 0.3}});
		run(0.4);
		return lift->is_physics_interpolated_and_enabled();
	};
	run(0.1);
	EXPECT_FALSE(rises()) << "nobody walks there yet";
	// The first rise has brought the lift to -20 and its top to -30. The walker's feet are at -41
	// + 10 = -31, just above it.
	act("SCMoveCharacterAction", solid<CharacterBody2D>("Walker", Vector2(60, -41), rectangle(20, 20)));
	run(0.2);
	EXPECT_TRUE(rises());
	EXPECT_TRUE(crate->is_physics_interpolated_and_enabled());
}

TEST_F(CratesTest, LightOnesFallIn2dInShortSteps) {
	for (const int ticks : {60, 120, 240}) {
		// Shorter steps add less speed each: 980 * 0.17 is about 167 per second, which is 2.8 a
		// step at 60 ticks but only 0.7 at 240. The crate must still get going, and would fall
		// about 83 in the second.
		Engine::get_singleton()->set_physics_ticks_per_second(ticks);
		StaticBody2D *floor = solid<StaticBody2D>("Floor", Vector2(0, 20), rectangle(200, 20));
		RigidBody2D *crate = crate_2d();
		crate->set_gravity_scale(0.17);
		EXPECT_GT(moved(crate, 1, [&] { act("SCSetCollisionAction", floor); }), 50) << ticks;
		memdelete(crate);
		memdelete(floor);
	}
	// The engine is shared by the tests, so the tick rate is put back for those that follow.
	Engine::get_singleton()->set_physics_ticks_per_second(60);
}

TEST_F(CratesTest, TheyFallWhenAMagnetLetsGo) {
	solid<StaticBody2D>("Magnet", Vector2(0, -20), rectangle(200, 20));
	RigidBody2D *crate = crate_2d();
	// The pull of 2000 beats the weight of a crate of the default mass, 980, and presses it
	// against the magnet's underside.
	const Ref<Resource> pull =
			make("SCApplyForceAction", {{"kind", 0}, {"force", Vector2(0, -2000)}, {"run_mode", EVERY_FRAME}});
	play_states(
			Array::make(state("On", Array::make(pull), Array::make(transition("off", "Off"))), state("Off", Array())),
			{}, crate);
	run(3);
	EXPECT_NEAR(place_of(crate).y, 0, 1);
	machine->call("send_event", "off");
	run(1);
	EXPECT_GT(place_of(crate).y, 300);
	// Whatever the pull did to the crate, it must be free to sleep again afterwards.
	EXPECT_TRUE(crate->is_able_to_sleep());
}

TEST_F(CratesTest, TheyGoOnWithABeltThatWasStopped) {
	StaticBody2D *belt = solid<StaticBody2D>("Belt", Vector2(0, 20), rectangle(900, 20));
	// The belt itself never changes place; only its surface speed does, and that has to wake the
	// crate. At 80 per second it could go 80 at most, and 40 leaves time for friction to bring it
	// up to speed.
	EXPECT_GT(moved(crate_2d(), 1,
					  [&] {
						  act("SCSetPropertyAction", belt,
								  {{"property", "constant_linear_velocity"}, {"value", Vector2(80, 0)}});
					  }),
			40);
}

TEST_F(CratesTest, TheyFallWhenTheirFloorGoes) {
	const auto on = [this](Node *p_floor, const char *p_kind, const Settings &p_settings, double p_gravity = 1) {
		// The floors have their top at 2, so the crate starts 0.01 above them. x and z of 1 put it
		// over the middle of the GridMap's cell below, which spans 0 to 2 by default.
		RigidBody3D *crate = crate_3d(Vector3(1, 2.51f, 1));
		crate->set_gravity_scale(p_gravity);
		// The action may free the floor, so its id is kept and looked up afterwards; the pointer
		// could dangle by then.
		const uint64_t id = p_floor->get_instance_id();
		const double fallen = moved(crate, 1, [&] { act(p_kind, p_floor, p_settings); });
		memdelete(crate);
		if (Node *floor = node_of(id)) {
			memdelete(floor);
		}
		return fallen;
	};
	const auto slab = [this] {
		CSGBox3D *floor = add<CSGBox3D>("Slab");
		floor->set_size(Vector3(6, 4, 6));
		floor->set_use_collision(true);
		return floor;
	};
	EXPECT_GT(on(slab(), "SCQueueFreeAction", {}), 3);
	EXPECT_GT(on(slab(), "SCEnableNodeAction", {}), 3);
	// A fifth of the gravity gives a fall of about 0.98 in the second, hence the lower limit.
	EXPECT_GT(on(slab(), "SCQueueFreeAction", {}, 0.2), 0.6) << "a light one";
	Engine::get_singleton()->set_physics_ticks_per_second(240);
	EXPECT_GT(on(slab(), "SCQueueFreeAction", {}), 3) << "in short steps";
	Engine::get_singleton()->set_physics_ticks_per_second(60);

	// A door in the floor: it is no body itself, but holds one.
	Node3D *door = add<Node3D>("Door");
	StaticBody3D *leaf = solid<StaticBody3D>("Leaf", Vector3(), box({6, 4, 6}));
	leaf->reparent(door);
	// The action moves only the door, and the leaf goes along as its child. At z = 50 it is well
	// clear of the crate.
	EXPECT_GT(on(door, "SCMoveToAction", {{"to", Vector3(0, 0, 50)}, {"duration", 0.2}}), 3);

	// Another crate.
	solid<StaticBody3D>("Ground", Vector3(0, -2.5f, 0), box({20, 1, 20}));
	// The ground's top at -2 carries the lower crate. Once that has gone to z = 8, the upper one
	// can drop from 2.51 to -1.5, about 4, so the limit of 3 still holds.
	EXPECT_GT(on(solid<RigidBody3D>("Below", Vector3(), box({4, 4, 4})), "SCMoveToAction",
					  {{"to", Vector3(0, 0, 8)}, {"duration", 0.2}}),
			3);

	GridMap *grid = add<GridMap>("Blocks");
	Ref<MeshLibrary> blocks;
	blocks.instantiate();
	blocks->create_item(0);
	// The array goes in pairs, a shape and then its transform. A box of 2 fills a cell of the
	// default size.
	blocks->set_item_shapes(0, Array::make(box({2, 2, 2}), Transform3D()));
	grid->set_mesh_library(blocks);
	grid->set_cell_item(Vector3i(), 0);
	// The grid node itself stays and only its one cell changes, so the crate must wake without its
	// floor's node being moved or freed.
	EXPECT_GT(on(grid, "SCGridMapCellAction", {{"change", 1}}), 3);
}
