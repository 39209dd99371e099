// Which way nodes look, and how they turn: mirrored, on things that are turned, mirrored or without any size.
#include "stage.h"

#include "sc_machine.h"
#include "world/facing.h"

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/gd_script.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/sprite2d.hpp>

#include <cmath>

using namespace stage;

// Turns nodes to given directions and checks where they then look, whatever mirroring or scale
// they or their parents have. Angles are compared through apart, which takes the short way round
// the circle, so that half a turn left equals half a turn right. The first tests read and set
// angles, the next cover cases in which nothing may turn or only the side may change, and the last
// checks a throw by a character whose script mirrors its picture.
class FacingTest : public Stage {
protected:
	static double apart(double p_a, double p_b) { return std::abs(Math::angle_difference(p_a, p_b)); }
};

TEST_F(FacingTest, AMirroredNodeStillLooksAhead) {
	struct Case {
		double rotation;
		Vector2 scale;
		// Where the node looks if mirroring its x axis doesn't count as turning round. With a
		// scale of (-1, 1) it still looks to 0, though its x axis points to half a turn.
		double ahead;
		double x_axis;
	};
	// Mirroring y is the same as mirroring x and turning by half, which is why a scale of (1, -1)
	// at 0.5 looks to 0.5 - PI.
	const Case cases[] = {{0, Vector2(1, 1), 0, 0}, {1.5, Vector2(2, 1), 1.5, 1.5}, {0, Vector2(-1, 1), 0, Math::PI},
			{0.5, Vector2(1, -1), 0.5 - Math::PI, 0.5}, {0.5, Vector2(-1, -1), 0.5 - Math::PI, 0.5 - Math::PI}};
	for (const Case &each : cases) {
		Node2D *node = add<Node2D>("Node");
		node->set_rotation(each.rotation);
		node->set_scale(each.scale);
		EXPECT_LT(apart(facing_angle_2d(node), each.ahead), 1e-5) << testing::PrintToString(each.scale);
		EXPECT_LT(apart(facing_angle_2d(node, SCFront::X_AXIS), each.x_axis), 1e-5)
				<< testing::PrintToString(each.scale);
		// The mark for facing left adds half a turn to whatever the scale gives.
		set_faces_left(node, true);
		EXPECT_LT(apart(marked_facing_angle_2d(node), each.ahead + Math::PI), 1e-5)
				<< testing::PrintToString(each.scale);
		memdelete(node);
	}
}

TEST_F(FacingTest, NodesTurnToWhereTheyShallLook) {
	Node2D *ground = add<Node2D>("Ground");
	Node2D *node = add<Node2D>("Node", ground);
	for (const Vector2 ground_scale : {Vector2(1, 1), Vector2(-2, 1), Vector2(1, -1)}) {
		ground->set_scale(ground_scale);
		ground->set_rotation(0.7);
		for (const Vector2 scale : {Vector2(1, 1), Vector2(-1, 2), Vector2(1, -1), Vector2(-1, -1)}) {
			node->set_scale(scale);
			for (const SCFront front : {SCFront::AHEAD, SCFront::X_AXIS}) {
				for (const double angle : {0.0, 1.0, 3.0, -3.0}) {
					SCOPED_TRACE(testing::PrintToString(std::tuple(ground_scale, scale, (int)front, angle)));
					const double before = node->get_rotation();
					const double rotation = rotation_to_face_2d(node, angle, front);
					// The new rotation is the one closest to the old, never more than half a turn
					// away, so a node doesn't spin round needlessly.
					EXPECT_LE(std::abs(rotation - before), Math::PI + 1e-5);
					node->set_rotation(rotation);
					EXPECT_LT(apart(facing_angle_2d(node, front), angle), 1e-4);

					// A little on each tick arrives as well, and never goes past.
					const Vector2 away = Vector2(1, 0).rotated(angle + 2);
					// The node has just been set to face angle, so it starts 2 radians away from
					// its new goal.
					double left = 2;
					for (int tick = 0; tick < 60; tick++) {
						turn_toward(node, away, 1.0 / 6, front);
						const double now = apart(facing_angle_2d(node, front), angle + 2);
						// Each tick has to take off at least a tenth. After 60 ticks that leaves 2
						// * 0.9^60, about 0.004, which is under the limit below.
						EXPECT_LE(now, left * 0.9 + 1e-4);
						left = now;
					}
					EXPECT_LT(left, 0.01);
				}
			}
		}
	}
}

TEST_F(FacingTest, OnSomethingWithoutSizeNothingTurns) {
	Node2D *panel = add<Node2D>("Panel");
	// With both axes zero, no rotation of the child changes where it looks, and the parent's
	// transform can't be inverted.
	panel->set_transform(Transform2D(Vector2(), Vector2(), Vector2()));
	Node2D *node = add<Node2D>("Node", panel);
	node->set_rotation(0.5);
	turn_toward(node, Vector2(0, 1), 1);
	EXPECT_FLOAT_EQ(node->get_rotation(), 0.5f);
	panel->set_transform(Transform2D());
	// On a normal parent the full weight of 1 arrives in a single call.
	turn_toward(node, Vector2(0, 1), 1);
	EXPECT_FLOAT_EQ(node->get_rotation(), Math::PI / 2);
}

TEST_F(FacingTest, SeenFromTheSideNodesOnlyTurnRound) {
	Node2D *hero = add<Node2D>("Hero");
	hero->set_meta("tallowmere_side_on", true);
	// The steps build on each other: 0.0005 is too little to turn the hero back from the left, and
	// -0.0005 too little to turn him from the right.
	for (const auto &[x, left] : {std::pair(-1.0f, true), {0.0005f, true}, {0.5f, false}, {-0.0005f, false}}) {
		turn_toward(hero, Vector2(x, 3), 0.1);
		EXPECT_EQ(faces_left(hero), left) << x;
	}
	EXPECT_EQ(hero->get_rotation(), 0);

	Node3D *deep = add<Node3D>("Deep");
	deep->set_rotation(Vector3(0.2f, 0, 0));
	// The height of 9 doesn't count. Looking along -z at first, the node has a quarter turn to go
	// to -x and makes half of it, while its tilt of 0.2 stays.
	turn_toward(deep, Vector3(-2, 9, 0), 0.5);
	EXPECT_LT((deep->get_rotation() - Vector3(0.2f, Math::PI / 4, 0)).length(), 1e-5f);
	// Straight up gives no direction on the ground, so nothing changes.
	turn_toward(deep, Vector3(0, 1, 0), 1);
	EXPECT_LT((deep->get_rotation() - Vector3(0.2f, Math::PI / 4, 0)).length(), 1e-5f);
	// The root is neither a 2D nor a 3D node; the call just has to leave it alone.
	turn_toward(root, Vector2(1, 1), 1);
}

TEST_F(FacingTest, WhoseScriptTurnsHisPictureThrowsWhereItLooks) {
	Ref<GDScript> script;
	script.instantiate();
	script->set_source_code("extends CharacterBody2D");
	ASSERT_EQ(script->reload(), OK);
	const Vector2 right(1, -2), left(-1, -2);
	// A script may flip the sprite, mirror its scale, or mirror the scale of a node that carries
	// it.
	enum Way { FLIPPED, BY_WIDTH, WITH_WHAT_BEARS_IT };
	for (const Way way : {FLIPPED, BY_WIDTH, WITH_WHAT_BEARS_IT}) {
		for (const bool is_drawn_left : {false, true}) {
			SCOPED_TRACE(testing::PrintToString(std::pair((int)way, is_drawn_left)));
			CharacterBody2D *hero = memnew(CharacterBody2D);
			hero->set_script(script);
			Node2D *shadow = memnew(Sprite2D), *hand = memnew(Node2D), *hand_in_picture = memnew(Node2D);
			// The part is what gets scaled: the picture itself, except where another node bears
			// it.
			Node2D *picture = memnew(AnimatedSprite2D), *part = way == WITH_WHAT_BEARS_IT ? memnew(Node2D) : picture;
			if (part != picture) {
				part->add_child(picture);
			}
			part->add_child(hand_in_picture);
			// The shadow comes before the picture and is a sprite too, but it never turns, so it
			// must not be taken for the one to go by.
			for (Node *each : {(Node *)shadow, (Node *)part, (Node *)hand, (Node *)memnew(SCMachine)}) {
				hero->add_child(each);
			}
			const auto mirror = [&](bool p_mirrored) {
				way == FLIPPED ? picture->set("flip_h", p_mirrored) : part->set_scale(Vector2(p_mirrored ? -1 : 1, 1));
			};
			// The pose on entering the tree counts as unmirrored, whichever side the picture was
			// drawn for.
			mirror(is_drawn_left);
			root->add_child(hero);
			EXPECT_EQ(way_as_it_looks(hand, right), right);
			mirror(!is_drawn_left);
			EXPECT_EQ(way_as_it_looks(hand, right), left);
			// A way that already points to where he looks is not mirrored again.
			EXPECT_EQ(way_as_it_looks(hand, left), left);
			if (!is_drawn_left) {
				EXPECT_TRUE(way_as_it_looks(hand_in_picture, right).is_equal_approx(left));
			}
			// In another level he is as he was.
			root->remove_child(hero);
			root->add_child(hero);
			// If entering again took the present pose as the unmirrored one, this would give
			// right.
			EXPECT_EQ(way_as_it_looks(hand, right), left);
			mirror(is_drawn_left);
			EXPECT_EQ(way_as_it_looks(hand, right), right);
			memdelete(hero);
		}
	}
}
