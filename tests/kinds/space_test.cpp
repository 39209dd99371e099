// What kinds ask the physics world, and velocities and directions in a node's own axes.
#include "bodies_stage.h"
#include "kind_stage.h"

#include "kinds/action_shapes.h"
#include "world/physics_queries.h"
#include "world/velocity.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>

using namespace stage;

// Puts physics bodies on the usual stage. Tests that ask for floors or contacts have to let
// physics steps pass first, since a new body is not known there at once.
class SpaceTest : public WithBodies<KindStage> {};

TEST_F(SpaceTest, AShapeTouchesEachNodeOnceAndWakesWhatSleeps) {
	RigidBody2D *crate = solid<RigidBody2D>("Crate", Vector2(10, 0), rectangle(10, 10));
	// A second shape on the same body, also within reach. The physics world answers for each
	// shape, so the crate would be listed twice if its nodes weren't gathered.
	CollisionShape2D *handle = memnew(CollisionShape2D);
	handle->set_shape(circle(5));
	crate->add_child(handle);
	crate->set_sleeping(true);
	StaticBody2D *floor = solid<StaticBody2D>("Floor", Vector2(0, 10), rectangle(100, 10));
	solid<RigidBody2D>("Far", Vector2(500, 0), circle(5))->set_sleeping(true);

	const auto query = shape_query<SCFlat>(ball<SCFlat>(12), Transform2D());
	const Array all = colliders_in(space_around(floor)->intersect_shape(query));
	EXPECT_EQ(all.size(), 2);
	EXPECT_TRUE(all.has(crate) && all.has(floor));
	query->set_exclude(itself(floor));
	EXPECT_EQ(colliders_in(space_around(floor)->intersect_shape(query)), Array::make(crate));
	// The list also holds the floor, a static body that can't sleep and has to be passed over.
	wake_sleepers(all);
	EXPECT_FALSE(crate->is_sleeping());

	RigidBody3D *loose = memnew(RigidBody3D);
	// A body outside the tree is in no physics world, so there is no space to ask.
	EXPECT_FALSE(space_around(loose));
	memdelete(loose);
}

TEST_F(SpaceTest, ContactsAreKnownTwoStepsAfterTheyAreRecorded) {
	solid<StaticBody3D>("Floor", Vector3(0, -1, 0), box(Vector3(10, 1, 10)));
	RigidBody3D *ball = solid<RigidBody3D>("Ball", Vector3(), box(Vector3(1, 1, 1)));
	run(2);
	ASSERT_TRUE(ball->is_sleeping());
	// Asleep, it has nothing to wait for. Once woken with recording newly switched on, it needs
	// two physics steps before its list can be relied on.
	EXPECT_TRUE(knows_contacts(ball));
	// The answer tells whether something had to be changed: yes at first, no when asked again, yes
	// once the number was lowered to 2, and no for a node that is no rigid body.
	EXPECT_TRUE(record_contacts(ball));
	ball->set_sleeping(false);
	EXPECT_EQ(ball->get_max_contacts_reported(), 32);
	EXPECT_FALSE(record_contacts(ball));
	EXPECT_FALSE(knows_contacts(ball));
	physics();
	EXPECT_FALSE(knows_contacts(ball));
	physics();
	EXPECT_TRUE(knows_contacts(ball));
	EXPECT_EQ(ball->get_colliding_bodies().size(), 1);
	// The number can be too low on a body that somebody else watches.
	ball->set_max_contacts_reported(2);
	EXPECT_TRUE(record_contacts(ball));
	EXPECT_EQ(ball->get_max_contacts_reported(), 32);
	EXPECT_FALSE(record_contacts(root));
}

TEST_F(SpaceTest, DirectionsFollowTurnedScaledAndMirroredNodes) {
	struct Flat {
		const char *what;
		double degrees;
		Vector2 scale;
		/// Of (1, 2): as a push and as a way.
		Vector2 push, way;
	};
	// A push only takes the turn, which is read from the x axis. Mirrored sideways, that axis
	// points left, which reads as half a turn, so (1, 2) becomes (-1, -2). A way follows the
	// mirrored axes themselves and gives (-1, 2). Neither grows with the scale.
	for (const Flat &each : {
				 Flat{"as it stands", 0, Vector2(1, 1), Vector2(1, 2), Vector2(1, 2)},
				 Flat{"turned and big", 90, Vector2(2, 2), Vector2(-2, 1), Vector2(-2, 1)},
				 // Its feet are still below it. A push is only turned, as its picture is.
				 Flat{"facing left", 0, Vector2(-1, 1), Vector2(-1, -2), Vector2(-1, 2)},
				 Flat{"upside down", 0, Vector2(1, -1), Vector2(1, 2), Vector2(1, -2)},
		 }) {
		SCOPED_TRACE(each.what);
		Node2D *holder = add<Node2D>("Holder");
		holder->set_scale(each.scale);
		Node2D *node = add<Node2D>("Node", holder);
		node->set_rotation_degrees(each.degrees);
		EXPECT_LT(push_from(node, Vector2(1, 2)).distance_to(each.push), 1e-4);
		EXPECT_LT(way_from(node, Vector2(1, 2)).distance_to(each.way), 1e-4);
		// Undoes the push, not the way, so a speed that was given in the node's own axes reads
		// back the same.
		EXPECT_LT(speed_seen_from(node, each.push).distance_to(Vector2(1, 2)), 1e-4);
		memdelete(holder);
	}
	Node3D *node = add<Node3D>("Node");
	node->set_rotation_degrees(Vector3(0, -90, 0));
	node->set_scale(Vector3(2, 2, 2));
	const Vector3 ahead(0, 0, -8);
	// In 3D a push does grow with the scale: 8 ahead becomes 16, turned from -z to x. A way keeps
	// its length of 8, and here the speed seen from the node undoes the way.
	EXPECT_LT(push_from(node, ahead).distance_to(Vector3(16, 0, 0)), 1e-4);
	EXPECT_LT(way_from(node, ahead).distance_to(Vector3(8, 0, 0)), 1e-4);
	EXPECT_LT(speed_seen_from(node, Vector3(8, 0, 0)).distance_to(ahead), 1e-4);
}

TEST_F(SpaceTest, TheFloorEndsWhereABodyWouldFall) {
	struct Case {
		const char *what;
		/// On the ceiling instead of on the floor.
		bool hangs;
		/// Of the body's middle above its feet, in 3D.
		float height;
	};
	for (const Case &each : {Case{"standing", false, 0}, Case{"hanging", true, 0}, Case{"a tall one", false, 2}}) {
		SCOPED_TRACE(each.what);
		// In 2D, y points down, so up is -1 for a body that stands. The 3D half uses the same
		// number with its sign turned.
		const float up = each.hangs ? 1 : -1;
		StaticBody2D *floor = solid<StaticBody2D>("Floor", Vector2(0, -up * 30), rectangle(200, 20));
		// The floor reaches to x = 100 and the body's middle is at 95, so one step to the right
		// leaves it. The targets at 96 and 94 show that only the side counts, not the distance.
		CharacterBody2D *body = solid<CharacterBody2D>("Body", Vector2(95, 0), rectangle(20, 40));
		body->set_up_direction(Vector2(0, up));
		// Moves it against the floor, because a character only knows that it stands on one after
		// move_and_slide has met it.
		body->set_velocity(Vector2(0, -up * 60));
		physics();
		body->move_and_slide();
		ASSERT_TRUE(body->is_on_floor());
		EXPECT_TRUE(floor_ends_toward(body, Vector2(96, 0)));
		EXPECT_FALSE(floor_ends_toward(body, Vector2(94, 0)));
		// Straight below is no direction along the floor, so there is no edge to look for.
		EXPECT_FALSE(floor_ends_toward(body, Vector2(95, 500)));
		root->remove_child(body);
		EXPECT_FALSE(floor_ends_toward(body, Vector2(96, 0)));
		memdelete(body);
		memdelete(floor);

		StaticBody3D *ground =
				solid<StaticBody3D>("Ground", Vector3(0, each.hangs ? 3 : -1, 0), box(Vector3(10, 2, 10)));
		CharacterBody3D *walker =
				solid<CharacterBody3D>("Walker", Vector3(4.8f, each.height, 0), box(Vector3(1, 2, 1)));
		// Moves the shape against the origin, so that it fills 0 to 2 in height in each case. The
		// tall one has its origin at 2 and its shape at -1, with its feet still at 0.
		Object::cast_to<Node3D>(walker->get_child(0))->set_position(Vector3(0, 1 - each.height, 0));
		walker->set_up_direction(Vector3(0, -up, 0));
		walker->set_velocity(Vector3(0, up * 2, 0));
		physics();
		walker->move_and_slide();
		ASSERT_TRUE(walker->is_on_floor());
		// The ground ends at x = 5 and the walker is at 4.8. The target's height of 7 has no say,
		// and a target straight above gives no direction at all.
		EXPECT_TRUE(floor_ends_toward(walker, Vector3(9, 7, 0)));
		EXPECT_FALSE(floor_ends_toward(walker, Vector3(-9, 7, 0)));
		EXPECT_FALSE(floor_ends_toward(walker, Vector3(4.8f, 7, 0)));
		memdelete(walker);
		memdelete(ground);
	}
	EXPECT_FALSE(floor_ends_toward(root, Vector2(1, 0)));
	EXPECT_FALSE(floor_ends_toward(nullptr, Vector2(1, 0)));
}

TEST_F(SpaceTest, OnlyBodiesHaveAVelocity) {
	CharacterBody2D *hero = add<CharacterBody2D>("Hero");
	RigidBody3D *ball = add<RigidBody3D>("Ball");
	// The two kinds keep their speed under different names in the engine. The answer tells whether
	// the node had one to set, so a plain node gives false.
	EXPECT_TRUE(set_velocity_of(hero, Vector2(1, 2)));
	EXPECT_TRUE(set_velocity_of(ball, Vector3(1, 2, 3)));
	EXPECT_FALSE(set_velocity_of(root, Vector2(1, 2)));
	expect_same(velocity_of(hero), Vector2(1, 2), "a character");
	expect_same(velocity_of(ball), Vector3(1, 2, 3), "a rigid body");
	expect_same(velocity_of(nullptr), Variant(), "nothing");
}
