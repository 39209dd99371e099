// What a player sees of creatures: they look where they are drawn to look or where they go, sight and blows meet bodies and
// not origins, and their ways keep to the ground.
#include "creature_stage.h"

#include "world/body_notes.h"
#include "world/facing.h"

#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_agent3d.hpp>
#include <godot_cpp/classes/navigation_mesh.hpp>
#include <godot_cpp/classes/navigation_region3d.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/sprite_frames.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>
#include <godot_cpp/classes/texture2d.hpp>

#include <sstream>

using namespace stage;

namespace {

class CreaturesTest : public CreatureStage {
protected:
	/// A picture for each animation: "run left, stand".
	static Ref<SpriteFrames> drawn(const std::string &p_animations) {
		const Ref<SpriteFrames> frames = make("SpriteFrames");
		std::istringstream names(p_animations);
		// std::ws eats the blank after each comma, so "run left, stand" gives "run left" and
		// "stand". Without it the second animation would be called " stand" and could not be found
		// by its name. Blanks inside a name stay, since getline splits at commas alone.
		for (std::string name; std::getline(names >> std::ws, name, ',');) {
			frames->add_animation(name.c_str());
			// A frame without a texture is enough, because the tests read the name of the
			// animation and its flip, not the pixels.
			frames->add_frame(name.c_str(), Ref<Texture2D>());
		}
		return frames;
	}
	AnimatedSprite2D *show(Node *p_hero, const std::string &p_animations) {
		AnimatedSprite2D *sprite = add<AnimatedSprite2D>("Sprite", p_hero);
		sprite->set_sprite_frames(drawn(p_animations));
		return sprite;
	}
	static Vector2 looks(Node *p_creature) { return looks_along(p_creature); }
	static std::string text(const Variant &p_value) { return p_value.stringify().utf8().get_data(); }

	/// A body of that size in metres, whose origin lies so far above its feet.
	CharacterBody3D *person(
			const Vector3 &p_feet, const Vector3 &p_size, float p_origin = 0, const char *p_name = "Hero") {
		CharacterBody3D *body = solid<CharacterBody3D>(p_name, p_feet + Vector3(0, p_origin, 0), box(p_size));
		// The shape has to be child 0 here. Its middle goes half a height above the feet, measured
		// from the origin: a height of 1.8 with an origin of 0.9 gives a shift of 0, with an
		// origin of 0 it gives 0.9. So the body fills the same room wherever its origin lies.
		Object::cast_to<Node3D>(body->get_child(0))->set_position(Vector3(0, p_size.y / 2 - p_origin, 0));
		return body;
	}
	CharacterBody2D *flat_person(const Vector2 &p_feet, const Vector2 &p_size, const char *p_name = "Hero") {
		CharacterBody2D *body = solid<CharacterBody2D>(p_name, p_feet, rectangle(p_size.x, p_size.y));
		// In 2D y grows downwards, so the shape moves up by half its height and the origin stays
		// at the feet.
		Object::cast_to<Node2D>(body->get_child(0))->set_position(Vector2(0, -p_size.y / 2));
		return body;
	}
};

// ---- Where they look ----

TEST_F(CreaturesTest, WhatNothingTurnsLooksWhereItGoes) {
	// One manner of moving: by the body's own slide, by a velocity that the physics carries out,
	// or by a new place. `go` is called before each frame and says nothing about looking, so the
	// look has to follow from the motion. A zero way means that the body stands.
	struct Mover {
		const char *what;
		std::function<void(Node *, const Vector2 &)> go;
	};
	const Mover movers[] = {
			{"CharacterBody2D",
					[](Node *p_body, const Vector2 &p_way) {
						CharacterBody2D *body = Object::cast_to<CharacterBody2D>(p_body);
						body->set_velocity(p_way * 100);
						body->move_and_slide();
					}},
			{"RigidBody2D",
					[](Node *p_body, const Vector2 &p_way) {
						Object::cast_to<RigidBody2D>(p_body)->set_linear_velocity(p_way * 100);
					}},
			{"Node2D",
					[](Node *p_body, const Vector2 &p_way) {
						// A bare Node2D has no velocity to ask for. A change of place, 0.4 pixels
						// a call, is the one trace it leaves.
						set_node_position(p_body, (Vector2)node_position(p_body) + p_way * 0.4f);
					}},
	};
	for (const Mover &mover : movers) {
		SCOPED_TRACE(mover.what);
		Node *hero = creature(mover.what, Vector2());
		// This concerns the rigid body; the other two have no such property. Gravity would pull it
		// down between two calls of `go` and bend a way to the right downwards, and it would go on
		// falling when it is meant to stand.
		hero->set("gravity_scale", 0.0);
		EXPECT_EQ(looks(hero), Vector2(1, 0));
		AnimatedSprite2D *sprite = show(hero, "walk right, walk down, walk left, walk up");
		// The action is given the bare word "walk", which is no animation of this sprite. The side
		// has to be added from where he looks, which makes it "walk left" and so on.
		play(Array::make(make("SCPlaySpriteAnimationAction", {{"animation_name", "walk"}, {"when_moving", "walk"}})),
				{}, hero);
		// The first side is also the look he starts with, and each later one is a quarter turn
		// further. Twenty frames leave time for a turn that does not happen at once.
		for (const auto &[side, way] : {std::pair("right", Vector2(1, 0)), {"down", Vector2(0, 1)},
					 {"left", Vector2(-1, 0)}, {"up", Vector2(0, -1)}}) {
			for (int frame = 0; frame < 20; frame++) {
				mover.go(hero, way);
				run(FRAME);
			}
			EXPECT_EQ(String(sprite->get_animation()), String("walk ") + side);
			EXPECT_LT(looks(hero).distance_to(way), 0.05f) << side;
			// A zero way has no direction of its own. The look must stay as it was and not fall
			// back to (1, 0), which is what a creature has before it has gone anywhere.
			mover.go(hero, Vector2());
			run(FRAME);
			EXPECT_LT(looks(hero).distance_to(way), 0.05f) << side << ", and stands";
		}
		// Only the last of a way counts.
		for (const Vector2 &way : {Vector2(1, 0), Vector2(0, 1), Vector2()}) {
			for (int frame = 0; frame < 20; frame++) {
				mover.go(hero, way);
				run(FRAME);
			}
		}
		EXPECT_LT(looks(hero).distance_to(Vector2(0, 1)), 0.05f) << "stops behind a corner";
		memdelete(hero);
	}
}

TEST_F(CreaturesTest, WhomAMachineLedRoundACornerLooksTheWayItLedHimLast) {
	Node *hero = creature("CharacterBody2D", Vector2());
	EXPECT_EQ(looks(hero), Vector2(1, 0));
	play(Array::make(
				 make("SCMoveCharacterAction", {{"direction_variable", "way"}, {"speed", 100.0}, {"falls", false}})),
			{{"way", Vector2()}}, hero);
	for (const Vector2 &way : {Vector2(1, 0), Vector2(0, 1), Vector2()}) {
		set_value("way", way);
		live(0.5);
	}
	// The machine goes while he stands, so the look has to outlive the action that led him. The
	// zero way came last, yet it is the (0, 1) before it that counts.
	memdelete(machine);
	live(0.5);
	EXPECT_LT(looks(hero).distance_to(Vector2(0, 1)), 0.05f);
}

TEST_F(CreaturesTest, AFerryTurnsNobodyWhoStandsOnIt) {
	Node *ferry = solid<AnimatableBody2D>("Ferry", Vector2(0, 20), rectangle(2000, 10));
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(), rectangle(20, 30));
	for (int frame = 0; frame < 40; frame++) {
		// For 20 frames he walks to the right on a ferry that lies still, then he stands and the
		// ferry goes 3 pixels a frame to the left, from 0 in frame 20 to -57 in frame 39. A look
		// taken from his change of place alone would turn him to the left.
		const bool walks = frame < 20;
		set_node_position(ferry, Vector2(walks ? 0 : (float)(20 - frame) * 3, 20));
		// The 10 downwards keeps him pressed to the ferry. move_and_slide carries a body along
		// with the floor it stands on, so without that touch he would be left behind.
		hero->set_velocity(Vector2(walks ? 100 : 0, 10));
		hero->move_and_slide();
		physics();
		EXPECT_EQ(looks(hero), Vector2(1, 0)) << frame;
	}
	// He himself goes to the right or not at all, so a place left of 0 shows that the ferry did
	// carry him. Otherwise the checks in the loop would prove nothing.
	EXPECT_LT(hero->get_position().x, 0);
}

TEST_F(CreaturesTest, WhoBacksOffStillLooksAtHisFoe) {
	Node *guard = creature("CharacterBody2D", Vector2());
	Node *player = creature("Node2D", Vector2(32, 0), "Player");
	player->add_to_group("player");
	Node *senses = add_senses(guard, {{"watch_group", "player"}});
	// Counts each loss of the target, also one that is made good a moment later, which
	// can_see_target at the end would not show. Backing off leads away from the player, so a look
	// that followed the motion would lose him.
	int lost = 0;
	senses->connect("lost", doing([&] { lost++; }));
	play(Array::make(suited(worlds[1], "SCKeepDistanceAction")), {}, guard);
	live(3);
	EXPECT_GT(apart(worlds[1], guard, player), 1.9);
	EXPECT_TRUE(senses->get("can_see_target"));
	EXPECT_EQ(lost, 0);
}

TEST_F(CreaturesTest, ABatThatNeverTurnsSeesWhereItFlies) {
	for (const char *body : {"CharacterBody2D", "Node2D"}) {
		for (const bool in_lane : {true, false}) {
			SCOPED_TRACE(testing::Message() << body << in_lane);
			Node *bat = creature(body, Vector2()), *cave = creature("Node2D", Vector2(-5000, 0), "Cave");
			Node *senses = add_senses(bat);
			// With turn_to_face off, the rotation of the bat tells nothing about its flight. The
			// cave is 5000 pixels off and the speed 60 a second, so the bat does not arrive within
			// the test, whether or not the action would finish on arrival.
			play(Array::make(make("SCChaseAction",
						 {{"target_variable", "home"}, {"turn_to_face", false}, {"falls", false}, {"speed", 60.0},
								 {"finish_on_arrival", !in_lane}})),
					{{"home", cave}}, bat);
			live(0.1);
			// Of the four cases just the Node2D whose chase does not finish on arrival rests here.
			// It is under way all the same, so a resting lane must not be taken for a creature
			// that stands.
			EXPECT_EQ(machine->call("is_resting", 0), Variant(in_lane && body == std::string("Node2D")));
			Node *prey = creature("Node2D", Vector2(100, 0), "Prey");
			prey->add_to_group("prey");
			senses->set("watch_group", "prey");
			live(0.5);
			EXPECT_EQ(senses->get("target"), Variant()) << "behind";
			// The bat flies to the left. At 100 the prey was behind it, at -200 it is ahead.
			set_node_position(prey, Vector2(-200, 0));
			live(0.5);
			EXPECT_EQ(senses->get("target"), Variant(prey));
			memdelete(machine);
			EXPECT_EQ(looks(bat), Vector2(-1, 0)) << "it has stopped";
			for (Node *node : {bat, cave, prey}) {
				memdelete(node);
			}
		}
	}
}

TEST_F(CreaturesTest, APlatformHerosPictureLooksWhereHeWent) {
	solid<StaticBody2D>("Floor", Vector2(0, 30), rectangle(4000, 20));
	for (const char *animations : {"run left, stand left", "run right, stand right", "run left, stand",
				 "run right, stand", "run left, run right, stand left, stand right"}) {
		for (const bool turns : {true, false}) {
			CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(), rectangle(20, 40));
			const AnimatedSprite2D *sprite = show(hero, animations);
			play(Array::make(make("SCMoveCharacterAction",
									 {{"direction_variable", "way"}, {"speed", 100.0}, {"turn_to_face", turns}}),
						 make("SCPlaySpriteAnimationAction", {{"animation_name", "stand"}, {"when_moving", "run"}})),
					{{"way", Vector2()}}, hero);
			// The first step leads to the left, against the look he starts with. A way of 0
			// expects the side of the step before it, since he stands as he last went.
			for (const auto &[way, left] : {std::pair(-1, true), {0, true}, {1, false}, {0, false}, {-1, true}}) {
				set_value("way", Vector2((float)way, 0));
				run(0.3);
				const String shown = sprite->get_animation();
				EXPECT_EQ(shown.begins_with("run"), way != 0);
				// A name that ends in "left" is drawn to the left, any other name counts as drawn
				// to the right, and the flip turns that round. "run left" without a flip looks
				// left, and so do "run right" and "stand" with one. If both are true, the picture
				// was mirrored once too often and looks right.
				EXPECT_EQ(shown.ends_with("left") != sprite->is_flipped_h(), left)
						<< animations << ", turns " << turns << ", way " << way << ", shows " << text(shown);
			}
			memdelete(hero);
		}
	}
	// What only sounds like a side is mirrored, too.
	Node *climber = creature("CharacterBody2D", Vector2());
	AnimatedSprite2D *climbing = show(climber, "stand up, run left");
	climbing->set_animation("stand up");
	set_faces_left(climber, true);
	EXPECT_TRUE(climbing->is_flipped_h());
	// The flip from before has to go again: this picture is drawn to the left already, and a flip
	// left over would make him look right.
	climbing->set_animation("run left");
	set_faces_left(climber, true);
	EXPECT_FALSE(climbing->is_flipped_h());
	// One who is moved by a script of the game runs off to the left and then drops.
	CharacterBody2D *hero = creature<CharacterBody2D>("CharacterBody2D", Vector2(0, -5000));
	const AnimatedSprite2D *sprite = show(hero, "run right");
	play(Array::make(make("SCPlaySpriteAnimationAction", {{"animation_name", "run"}, {"when_moving", "run"}})), {},
			hero);
	// The test sets the velocity and does not slide, so the velocity alone tells where he goes.
	// The drop has no sideways part and must leave the picture flipped.
	for (const Vector2 &speed : {Vector2(-100, 0), Vector2(0, 300)}) {
		hero->set_velocity(speed);
		run(0.5);
		EXPECT_TRUE(sprite->is_flipped_h()) << speed.y;
	}
}

TEST_F(CreaturesTest, AMirroredHeroIsDrawnSeesAndDashesTheWayHeWalks) {
	for (const Vector2 &scale : {Vector2(1, 1), Vector2(-1, 1), Vector2(1, -1), Vector2(-1, -1)}) {
		for (const Vector2 &way : {Vector2(1, 0), Vector2(-1, 0), Vector2(0, 1)}) {
			SCOPED_TRACE(text(scale) + text(way));
			CharacterBody2D *hero = creature<CharacterBody2D>("CharacterBody2D", Vector2());
			hero->set_scale(scale);
			// Walk comes first and is where the machine begins. The dash waits for its event, and
			// Rest has no actions, so he stays where the dash has left him until he is measured.
			play_states(Array::make(state("Walk",
											Array::make(make("SCMoveCharacterAction",
													{{"direction", way}, {"falls", false}, {"turn_to_face", true}})),
											Array::make(transition("dash", "Dash"))),
								state("Dash", Array::make(make("SCDashAction", {{"way", 1}, {"distance", 100.0}})),
										Array::make(transition("FINISHED", "Rest"))),
								state("Rest", Array())),
					{}, hero);
			live(1.5);
			// Where he is drawn looking is the global x axis, brought to length 1. The rotation
			// alone would not tell, because a mirrored scale such as (-1, 1) turns that axis round
			// by itself.
			EXPECT_LT(hero->get_global_transform()[0].normalized().distance_to(way), 0.01f);
			EXPECT_LT(looks(hero).distance_to(way), 0.01f);
			const Vector2 from = hero->get_position();
			machine->call("send_event", "dash");
			live(1);
			// Whole vectors are compared, not lengths: a dash of 100 to the wrong side would be
			// 200 off, far beyond the 7 pixels of slack.
			EXPECT_LT((hero->get_position() - from).distance_to(way * 100), 7);
			memdelete(hero);
		}
	}
}

TEST_F(CreaturesTest, SeenFromTheSideAMirroredHeroIsDrawnAndFiresTheWayHeWalks) {
	solid<StaticBody2D>("Floor", Vector2(0, 30), rectangle(4000, 20));
	for (const auto &[level, own] : {std::pair(1, 1), {1, -1}, {-1, 1}, {-1, -1}}) {
		for (const bool turns : {true, false}) {
			CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(), rectangle(20, 40));
			// A parent that may be mirrored as well. What shows is the product of both scales: -1
			// above and -1 on the hero cancel out. Reparenting with false keeps his own transform
			// as it is, so the mirror above him really acts on him.
			Node2D *above = memnew(Node2D);
			hero->get_parent()->add_child(above);
			above->set_scale(Vector2((float)level, 1));
			hero->reparent(above, false);
			hero->set_scale(Vector2((float)own, 1));
			Sprite2D *picture = memnew(Sprite2D);
			hero->add_child(picture);
			Array actions = Array::make(make("SCMoveCharacterAction",
					{{"direction_variable", "way"}, {"speed", 100.0}, {"turn_to_face", turns}}));
			// Exactly one of the two turns him: the walk turns the body, or the flip action turns
			// the picture.
			if (!turns) {
				actions.push_back(make("SCFlipSpriteAction"));
			}
			play(actions, {{"way", Vector2()}}, hero);
			for (const float way : {1.0f, -1.0f, 1.0f}) {
				SCOPED_TRACE(testing::Message() << level << own << turns << way);
				set_value("way", Vector2(way, 0));
				run(0.3);
				// The sign of the global x axis is multiplied by that of the flip. With -1 above,
				// 1 on him and no flip the picture is drawn to the left, and so it is with 1, 1
				// and a flip.
				const float drawn = picture->get_global_transform()[0].x * (picture->is_flipped_h() ? -1 : 1);
				EXPECT_EQ(drawn, way);
				EXPECT_EQ(looks(hero), Vector2(way, 0));
				for (const Node2D *from : {(Node2D *)hero, (Node2D *)picture}) {
					// Forward turns with him, down does not: (1, 1) becomes (-1, 1) when he looks
					// left. Half a turn would make it (-1, -1), which leads up.
					EXPECT_LT(way_as_it_looks(from, Vector2(1, 1)).distance_to(Vector2(way, 1)), 0.001f);
					const Vector2 look = look_of_picture(from);
					// A zero look means that the picture has nothing to say, and then the marked
					// angle decides. The cosine is 1 for right and -1 for left, and it does not
					// matter whether left comes as half a turn one way or the other.
					const double angle = look == Vector2() ? marked_facing_angle_2d(from) : look.angle();
					EXPECT_NEAR(std::cos(angle), way, 0.001);
				}
			}
			// The hero and his picture hang below this node and go with it.
			memdelete(above);
		}
	}
}

TEST_F(CreaturesTest, WhereOnlyHisPictureLooksHeShootsAndABombOfHisStaysUpright) {
	Node2D *loose = memnew(Node2D);
	const Ref<PackedScene> scene = make("PackedScene");
	// The scene keeps what it needs of the node, so the node can go at once. It is in no tree that
	// would free it later.
	scene->pack(loose);
	memdelete(loose);
	constexpr int FACE_THE_WAY_IT_MOVES = 0, FLIPPED = 2;
	const std::pair<bool, int> heroes[] = {
			{true, FACE_THE_WAY_IT_MOVES}, {false, FACE_THE_WAY_IT_MOVES}, {false, FLIPPED}};
	for (const auto &[from_above, how] : heroes) {
		CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(), rectangle(20, 20));
		show(hero, from_above ? "walk left, walk right, walk up, walk down" : "walk");
		// Seen from above, the four animations with a side turn the picture and a wait stands in
		// the place of the flip. Seen from the side there is one animation, and a flip has to
		// mirror it.
		play(Array::make(make("SCMoveCharacterAction",
								 {{"direction_variable", "way"}, {"speed", 10.0}, {"falls", !from_above}}),
					 make("SCPlaySpriteAnimationAction", {{"animation_name", "walk"}}),
					 from_above ? make("SCWaitAction") : make("SCFlipSpriteAction", {{"how", how}})),
				{{"way", Vector2()}}, hero);
		// Each later call of play leaves another machine in `machine`. The one that makes him walk
		// is kept, because the next way has to be given to it.
		Node *walking = machine;
		for (const Vector2 &way : {Vector2(-1, 0), Vector2(0, -1), Vector2(1, 0), Vector2(0, 1)}) {
			// From the side a picture can look left or right, so the ways up and down are for the
			// view from above.
			if (!from_above && way.x == 0) {
				continue;
			}
			SCOPED_TRACE(testing::Message() << from_above << how << text(way));
			walking->call("set_value", "way", way);
			run(0.2);
			EXPECT_LT(look_of_picture(hero).distance_to(way), 0.001f);
			play(Array::make(make(
						 "SCInstantiateAction", {{"scene", scene}, {"offset", Vector2(20, 0)}, {"store_in", "made"}})),
					{{"made", Variant()}}, hero);
			Node2D *made = Object::cast_to<Node2D>(machine->call("get_value", "made"));
			ASSERT_TRUE(made);
			EXPECT_LT((made->get_position() - hero->get_position()).distance_to(way * 20), 0.1f);
			// The offset of 20 has been laid towards where the picture looks, but the new node
			// itself is not turned: a bomb should stand upright.
			EXPECT_EQ(made->get_rotation(), 0) << "a bomb";
			const Vector2 from = made->get_position();
			// As soon as it moves along its own forward it takes over the look of the one who made
			// it. In 0.2 seconds at 100 a second it can go 20 pixels, of which more than 15 must
			// lead his way, and its x axis turns with it.
			play(Array::make(make("SCTranslateAction", {{"speed", 100.0}})), {}, made);
			run(0.2);
			EXPECT_GT((made->get_position() - from).dot(way), 15) << "an arrow";
			EXPECT_LT(made->get_transform()[0].distance_to(way), 0.001f);
			memdelete(made);
		}
		memdelete(hero);
	}
}

TEST_F(CreaturesTest, WhoStandsTurnsRoundWithHisPicture) {
	constexpr int FACE_A_DIRECTION = 1, TOGGLE = 4;
	const struct {
		const char *what;
		std::function<void(CharacterBody2D *, Sprite2D *)> begin;
		const char *sprite;
		// The sides expected after the first and after the second toggle, 1 for right and -1 for
		// left. Who stands turns round twice and ends as he began: built looking left, he gives 1
		// and then -1. Where both are 1 the toggle must not turn him, because his walk decides or
		// because the picture is not his own.
		float looks, then;
	} cases[] = {
			{"he has stood there for ever", [](auto *, auto *) {}, "", -1, 1},
			{"he was built looking left", [](auto *, Sprite2D *p_picture) { p_picture->set_flip_h(true); }, "", 1, -1},
			{"he came from the right", [](auto *p_hero, auto *) { note_way(p_hero, Vector2(-1, 0)); }, "", 1, -1},
			{"his machine turns him",
					[](auto *p_hero, auto *) {
						note_seen_from_the_side(p_hero);
						set_faces_left(p_hero, true);
					},
					"", 1, -1},
			{"he walks", [](auto *p_hero, auto *) { p_hero->set_velocity(Vector2(100, 0)); }, "", 1, 1},
			{"it is the picture of his lever", [](auto *, auto *) {}, "../Lever", 1, 1},
	};
	for (const auto &[what, begin, sprite, at_once, then] : cases) {
		CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(), rectangle(20, 40));
		Sprite2D *picture = add<Sprite2D>("Picture", hero);
		add<Sprite2D>("Lever", hero);
		begin(hero, picture);
		// Both toggles act on the same hero, so the second starts from what the first has left on
		// him.
		for (const float side : {at_once, then}) {
			play(Array::make(make("SCFlipSpriteAction", {{"how", TOGGLE}, {"sprite_path", NodePath(sprite)}})), {},
					hero);
			EXPECT_EQ(looks(hero), Vector2(side, 0)) << what;
		}
		memdelete(hero);
	}
	// A sentry has no body and no velocity. Here the direction is given and not toggled, and left
	// comes first because right could pass for the look he starts with.
	Node *sentry = add<Node2D>("Sentry");
	add<Sprite2D>("Picture", sentry);
	for (const float side : {-1.0f, 1.0f}) {
		play(Array::make(make("SCFlipSpriteAction", {{"how", FACE_A_DIRECTION}, {"direction_variable", "way"}})),
				{{"way", Vector2(side, 0)}}, sentry);
		EXPECT_EQ(looks(sentry), Vector2(side, 0));
	}
}

TEST_F(CreaturesTest, AGrenadeRisesToWhicheverSideHeLooks) {
	constexpr int FACE_A_DIRECTION = 1;
	RigidBody2D *loose = memnew(RigidBody2D);
	const Ref<PackedScene> grenade = make("PackedScene");
	grenade->pack(loose);
	memdelete(loose);
	Node2D *hero = add<Node2D>("Hero");
	hero->add_child(memnew(Sprite2D));
	// Up is negative in 2D, so this leads ahead and upwards.
	const Vector2 up_ahead(100, -100);
	// All four cases share one hero. Those in which just his picture is turned come first, so that
	// set_faces_left has not touched him by then.
	const std::pair<bool, float> heroes[] = {{false, -1}, {false, 1}, {true, -1}, {true, 1}};
	for (const auto &[is_turned_himself, side] : heroes) {
		if (is_turned_himself) {
			set_faces_left(hero, side < 0);
		}
		for (const Ref<Resource> &throws : {make("SCApplyForceAction", {{"force", up_ahead}}),
					 make("SCSetVelocityAction", {{"velocity", up_ahead}})}) {
			play(Array::make(make("SCFlipSpriteAction", {{"how", FACE_A_DIRECTION}, {"direction_variable", "way"}})),
					{{"way", Vector2(side, 0)}}, hero);
			run(0.05);
			play(Array::make(make("SCInstantiateAction", {{"scene", grenade}, {"store_in", "made"}})),
					{{"made", Variant()}}, hero);
			RigidBody2D *made = Object::cast_to<RigidBody2D>(machine->call("get_value", "made"));
			ASSERT_TRUE(made);
			// The speed is measured after 0.05 seconds with a slack of 2. Gravity would have added
			// to its downward part by then.
			made->set_gravity_scale(0);
			// In local space the throw follows the look of the grenade. To the left, (100, -100)
			// has to become (-100, -100), which is mirrored. Half a turn would make it (-100, 100)
			// and throw the grenade down.
			throws->set("local_space", true);
			play(Array::make(throws), {}, made);
			run(0.05);
			EXPECT_LT(made->get_linear_velocity().distance_to(Vector2(100 * side, -100)), 2)
					<< is_turned_himself << text(made->get_linear_velocity());
			memdelete(made);
		}
	}
}

TEST_F(CreaturesTest, ASlimeThatLooksLeftBringsOthersThatStandUpright) {
	solid<StaticBody2D>("Floor", Vector2(0, 30), rectangle(4000, 20));
	CharacterBody2D *slime = solid<CharacterBody2D>("Slime", Vector2(), rectangle(20, 40));
	set_faces_left(slime, true);
	CharacterBody2D *small = memnew(CharacterBody2D);
	const Ref<PackedScene> scene = make("PackedScene");
	scene->pack(small);
	memdelete(small);
	play(Array::make(make("SCInstantiateAction", {{"scene", scene}, {"store_in", "small"}})), {{"small", Variant()}},
			slime);
	small = Object::cast_to<CharacterBody2D>(machine->call("get_value", "small"));
	ASSERT_TRUE(small);
	// Without regard to the sign, since half a turn may come as plus or minus pi.
	EXPECT_NEAR(std::abs(small->get_rotation()), Math::PI, 0.001) << "an arrow flies to the left";
	play(Array::make(make("SCMoveCharacterAction")), {}, small);
	run(0.1);
	// The walk shows that this is somebody with feet and not an arrow. Left with half a turn he
	// would stand on his head.
	EXPECT_NEAR(small->get_rotation(), 0, 0.001);
	memdelete(small);
}

TEST_F(CreaturesTest, SeenFromTheSideInSpaceADashKeepsToItsPlane) {
	solid<StaticBody3D>("Floor", Vector3(0, -0.5f, 0), box(Vector3(100, 1, 10)));
	for (const int frames : {0, 2, 5, 9}) {
		constexpr int SIDE_ON = 3;
		CharacterBody3D *hero = person(Vector3(0, 0.01f, 0), Vector3(0.6f, 1.8f, 0.6f));
		play_states(Array::make(state("Walk",
										Array::make(make("SCMoveCharacterAction",
												{{"direction_variable", "way"}, {"space", SIDE_ON}, {"speed", 3.0}})),
										Array::make(transition("dash", "Dash"))),
							state("Dash", Array::make(make("SCDashAction", {{"way", 1}, {"distance", 4.0}})),
									Array::make(transition("FINISHED", "Rest"))),
							state("Rest", Array())),
				{{"way", Vector2(1, 0)}}, hero);
		live(1);
		set_value("way", Vector2(-1, 0));
		// In space he turns round through half a circle. These steps let the event reach him at
		// different moments of that turn, when his front may point along z, out of the plane.
		for (int frame = 0; frame < frames; frame++) {
			physics();
		}
		const Vector3 from = hero->get_position();
		machine->call("send_event", "dash");
		live(1);
		const Vector3 way = hero->get_position() - from;
		// Either side will do, as the dash may catch him before or after the middle of his turn.
		// Its length and z = 0 have to hold in both cases.
		EXPECT_NEAR(std::abs(way.x), 4, 0.1) << frames;
		EXPECT_LT(std::abs(way.z), 0.01f) << frames;
		memdelete(hero);
	}
}

TEST_F(CreaturesTest, WhoHasClimbedALadderDashesWhereHeLooks) {
	solid<StaticBody3D>("Floor", Vector3(0, -0.5f, 0), box(Vector3(100, 1, 100)));
	CharacterBody3D *hero = person(Vector3(0, 0.01f, 0), Vector3(0.6f, 1.8f, 0.6f));
	// The same (0, -1) leads up on the ladder, in the view from the side, and along -z in the walk
	// that follows. If the view noted by the climb outlived it, the dash would be held in the
	// plane and could not go the 4 metres into the depth that are expected below.
	const Settings up = {{"direction", Vector2(0, -1)}, {"space", 3}, {"falls", false}};
	const Settings on = {{"direction", Vector2(0, -1)}, {"turn_to_face", true}};
	play_states(Array::make(state("Climb", Array::make(make("SCMoveCharacterAction", up)),
									Array::make(transition("top", "Walk"))),
						state("Walk", Array::make(make("SCMoveCharacterAction", on)),
								Array::make(transition("dash", "Dash"))),
						state("Dash", Array::make(make("SCDashAction", {{"way", 1}, {"distance", 4.0}})))),
			{}, hero);
	live(0.2);
	machine->call("send_event", "top");
	live(0.5);
	const Vector3 from = hero->get_position();
	machine->call("send_event", "dash");
	live(0.5);
	EXPECT_NEAR(hero->get_position().z - from.z, -4, 0.1);
}

TEST_F(CreaturesTest, SeenFromTheSideInSpaceNoSwingAndNoHairOfASpeedLeadsOutOfThePlane) {
	creature("Node3D", Vector3(0, 5, 0), "Ring");
	CharacterBody3D *hero = person(Vector3(3, 0, 0), Vector3(0.6f, 1.8f, 0.6f));
	// Set by hand, since no walk that is seen from the side has run here to leave this note.
	hero->set_meta("tallowmere_side_on", true);
	play(Array::make(make("SCSwingAction", {{"point_path", NodePath("/root/Ring")}, {"direction", Vector2(1, 1)}})), {},
			hero);
	live(2);
	EXPECT_EQ(hero->get_position().z, 0);
	memdelete(machine);
	// The first speed leads straight out of the plane and leaves no way within it. The second is
	// so slight that it is no direction at all. Both times the dash has to refuse and leave him
	// exactly where he was.
	for (const Vector3 &speed : {Vector3(0, 0, 1), Vector3(1e-5f, 0, 0)}) {
		const Vector3 here = hero->get_position();
		hero->set_velocity(speed);
		play(Array::make(make("SCDashAction", {{"refused_event", "No"}})), {}, hero);
		live(0.3);
		EXPECT_EQ(heard(), Words({"No"}));
		EXPECT_EQ(hero->get_position(), here);
	}
	warnings.clear();
}

// ---- Where their bodies are ----

TEST_F(CreaturesTest, SightPassesOverTheStepOnWhichSomebodyStands) {
	solid<StaticBody2D>("Floor", Vector2(0, 10), rectangle(4000, 20));
	for (const float height : {3.0f, 16.0f}) {
		Node *guard = flat_person(Vector2(), Vector2(20, 56), "Guard");
		// The step reaches from x = 100 to 500 and ends at the player's feet. A line from origin
		// to origin runs into it: with a height of 16 it is at -10 where the step begins. A look
		// between bodies 56 tall passes over.
		Node *step = solid<StaticBody2D>("Step", Vector2(300, -height / 2), rectangle(400, height));
		Node *player = flat_person(Vector2(160, -height), Vector2(20, 56), "Player");
		player->add_to_group("player");
		Node *senses = add_senses(guard, {{"watch_group", "player"}});
		// The bodies are new, and the physics has to take them in before look_now asks what stands
		// in the way.
		physics();
		senses->call("look_now");
		EXPECT_EQ(senses->get("target"), Variant(player)) << height;
		for (Node *node : {guard, step, player}) {
			memdelete(node);
		}
	}
}

TEST_F(CreaturesTest, ABlowIsAsTallAsTheFighter) {
	const Ref<Script> hurt_box = ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/hurt_box.gd");
	for (const bool is_flat : {false, true}) {
		// `height` is how far the feet of the foe lie above those of the hero, who is 1.8 tall. A
		// foe from 0.4 to 2.2 overlaps with him and is hit, and so is one just 0.3 tall at his
		// feet. One who begins at 2.4 is above his head.
		for (const auto &[height, tall, hit] : {std::tuple(-0.4f, 1.8f, true), {0.0f, 1.8f, true}, {0.4f, 1.8f, true},
					 {0.0f, 0.3f, true}, {2.4f, 1.8f, false}}) {
			// An origin at the feet and one in the middle must give the same result. flat_person
			// takes no origin, so in 2D the two rounds are alike.
			for (const float origin : {0.0f, 0.9f}) {
				SCOPED_TRACE(testing::Message() << is_flat << " " << height << " " << tall << " " << origin);
				const float metre = 32;
				Node *foe = is_flat
						? (Node *)flat_person(Vector2(0.8f, -height) * metre, Vector2(0.5f, tall) * metre, "Foe")
						: person(Vector3(0, height, -0.8f), Vector3(0.5f, tall, 0.5f), origin, "Foe");
				Node *hero = is_flat ? (Node *)flat_person(Vector2(), Vector2(0.6f, 1.8f) * metre)
									 : person(Vector3(), Vector3(0.6f, 1.8f, 0.6f), origin);
				// A null value takes the note away, so the hero in space is free to strike along
				// z, where his foe stands.
				hero->set_meta("tallowmere_side_on", is_flat ? Variant(true) : Variant());
				Node *box = memnew(Node);
				box->set_script(hurt_box);
				foe->add_child(box);
				// Kept because the next play leaves the hero's machine in `machine`, while the
				// health belongs to the foe's.
				Node *life = play(Array(), {{"health", 10}}, foe);
				play(Array::make(make("SCAttackAction", {{"unarmed_reach", is_flat ? 0.8 * metre : 0.8}})), {}, hero);
				live(0.3);
				EXPECT_EQ(life->call("get_value", "health"), Variant(hit ? 9 : 10));
				memdelete(hero);
				memdelete(foe);
			}
		}
	}
}

// Two who walk would never get out of each other again.
TEST_F(CreaturesTest, WhoIsPutWhereSomebodyStandsComesOutBesideHim) {
	for (const World &world : {worlds[0], worlds[1], worlds[2]}) {
		Node *floor = ground(world, -20, 20);
		Node *guard = somebody(world, "Guard", 0), *hero = somebody(world, "Hero", 5);
		// Both run a walk with a zero way: they want to go nowhere, yet the action is at work on
		// each of them while they stand in one another.
		for (Node *each : {guard, hero}) {
			play(Array::make(suited(world, "SCMoveCharacterAction", {{"direction_variable", "way"}})),
					{{"way", Vector2()}}, each);
		}
		live(0.5);
		const Variant there = node_position(guard);
		// A duration of 0 puts him there at once, right into the guard, with no way on which he
		// could be stopped.
		play(Array::make(make("SCMoveToAction", {{"to", there}, {"duration", 0}})), {}, hero);
		live(0.5);
		EXPECT_GT(apart(world, guard, hero), 0.75) << world.name;
		// The newcomer has to give way. The one who stood there first may shift by a twentieth of
		// a metre at most.
		EXPECT_LT(to_vector3(node_position(guard)).distance_to(to_vector3(there)), 0.05 * world.metre) << world.name;
		for (Node *each : {floor, guard, hero}) {
			memdelete(each);
		}
	}
}

// ---- Which way they can go ----

class WaysTest : public CreaturesTest {
protected:
	/// A jetty three metres wide that goes ten metres to the right and then turns towards the player, with its mesh.
	Node *jetty(float p_behind_corner, float p_margin, float p_height = 0) {
		Node3D *jetty = memnew(Node3D);
		jetty->set_position(Vector3(0, p_height, 0));
		root->add_child(jetty);
		// The short arm begins at the front rim of the long one, z = 1.5. With 4 behind the corner
		// it ends at 5.5, so its box lies around 3.5.
		const float end = 1.5f + p_behind_corner;
		solid<StaticBody3D>("Long", Vector3(5, -0.5f, 0), box(Vector3(13, 1, 3)))->reparent(jetty, false);
		solid<StaticBody3D>("Short", Vector3(10, -0.5f, (1.5f + end) / 2), box(Vector3(3, 1, p_behind_corner)))
				->reparent(jetty, false);
		// The mesh keeps p_margin away from each rim. With 0.5 its inner corner lies at x = 9,
		// while the floor of the short arm begins at 8.5. With 0 a path may run exactly over the
		// corner of the floor, with half a body beyond it.
		const float left = -1.5f + p_margin, bend = 8.5f + p_margin, right = 11.5f - p_margin, back = -1.5f + p_margin,
					front = 1.5f - p_margin;
		Ref<NavigationMesh> mesh;
		mesh.instantiate();
		mesh->set_vertices({Vector3(left, 0, back), Vector3(bend, 0, back), Vector3(right, 0, back),
				Vector3(right, 0, front), Vector3(bend, 0, front), Vector3(left, 0, front),
				Vector3(right, 0, end - p_margin), Vector3(bend, 0, end - p_margin)});
		// An L is not convex, so it is cut into three convex pieces. Neighbours share an edge by
		// the same two vertices, 1 and 4, then 3 and 4, and that is where a path can cross.
		mesh->add_polygon({0, 1, 4, 5});
		mesh->add_polygon({1, 2, 3, 4});
		mesh->add_polygon({4, 3, 6, 7});
		add<NavigationRegion3D>("Region", jetty)->set_navigation_mesh(mesh);
		return jetty;
	}
	CharacterBody3D *guard(const Vector3 &p_feet, float p_origin = 0) {
		CharacterBody3D *body = person(p_feet + Vector3(0, 0.01f, 0), Vector3(0.8f, 1.8f, 0.8f), p_origin, "Guard");
		// The agent comes after the shape and so is child 1, by which number some tests fetch it.
		add<NavigationAgent3D>("Agent", body);
		return body;
	}
	std::string state_now() { return text(machine->get("current_state")); }

	// The actions find the goal by this path, so each goal has to be called "Lamp". It must be
	// freed before another is made, as Godot renames a second child of the same name.
	const NodePath at_lamp = NodePath("/root/Lamp");
	// Each kind learns of the lamp in its own way: by path, by the variable "lamp" or, for the
	// search, by the last_lost_position of the senses. For the wanderer the tiny radius and the
	// pauses of 0 turn his home into a goal. He has no event that tells of his arrival.
	const std::vector<std::pair<const char *, Settings>> ways_to_lamp = {
			{"SCPatrolAction", {{"points", Array::make(at_lamp)}, {"reached_event", "There"}}},
			{"SCWanderAction", {{"home_path", at_lamp}, {"radius", 0.1}, {"pause_for", 0}, {"random_extra_pause", 0}}},
			{"SCChaseAction", {{"target_variable", "lamp"}, {"reached_event", "There"}}},
			{"SCSearchLastKnownAction", {{"arrived_event", "There"}}},
			{"SCNavigateToAction", {{"to_node_path", at_lamp}, {"arrived_event", "There"}, {"no_path_event", "No"}}}};
};

TEST_F(WaysTest, WithAnAgentTheyGetRoundTheCornerOfAJetty) {
	for (const float behind : {4.0f, 30.0f}) {
		for (const float margin : {0.0f, 0.5f}) {
			for (const auto &[kind, settings] : ways_to_lamp) {
				SCOPED_TRACE(testing::Message() << kind << " " << behind << " " << margin);
				Node *level = jetty(behind, margin), *lamp = creature("Node3D", Vector3(10, 0, behind), "Lamp");
				CharacterBody3D *body = guard(Vector3());
				add_senses(body)->set("last_lost_position", node_position(lamp));
				const Ref<Resource> action = make(kind, settings);
				action->set("speed", 4.0);
				play(Array::make(action), {{"lamp", lamp}}, body);
				double nearest = 100;
				// At most 20 seconds, which at a speed of 4 is some 80 metres, while the longest
				// way is about 40. It ends as soon as he is within 1.6.
				for (int i = 0; i < 200 && nearest > 1.6; i++) {
					live(0.1);
					nearest = std::min(nearest, node_distance(body, lamp));
					// The top of the jetty is at 0, so anything below -0.2 means that he cut the
					// corner.
					ASSERT_GT(body->get_position().y, -0.2) << "it fell into the water";
					// Nobody may report an arrival, or that there is no path, before he is near.
					ASSERT_TRUE(nearest < 1.6 || heard().empty()) << nearest;
				}
				EXPECT_LT(nearest, 1.6);
				for (Node *node : {level, lamp, (Node *)body}) {
					memdelete(node);
				}
			}
		}
	}
}

/// A hall whose stairs lead from its far end up to a gallery above its beginning.
TEST_F(WaysTest, WhoIsWantedUpstairsTakesTheStairs) {
	solid<StaticBody3D>("Hall", Vector3(8, -0.5f, 3), box(Vector3(20, 1, 10)));
	solid<StaticBody3D>("Gallery", Vector3(2.5f, 2.75f, 3), box(Vector3(7, 0.5f, 8)));
	const float degrees = (float)Math::rad_to_deg(std::atan(0.5));
	// The stairs rise 3 over a length of 6, from (12, 0) to (6, 3), with their middle at (9, 1.5).
	// The box is 0.2 thick and its upper side should lie on that line, so its centre goes 0.1 down
	// at a right angle to the slope: 0.045 in x and 0.09 in y.
	solid<StaticBody3D>("Stairs", Vector3(9 - 0.045f, 1.5f - 0.09f, 4.5f), box(Vector3(6.75f, 0.2f, 3)), -degrees);
	Ref<NavigationMesh> mesh;
	mesh.instantiate();
	mesh->set_vertices({Vector3(0, 0, 0), Vector3(12, 0, 0), Vector3(12, 0, 2), Vector3(0, 0, 2), Vector3(15, 0, 0),
			Vector3(15, 0, 5), Vector3(12, 0, 5), Vector3(12, 0, 4), Vector3(6, 3, 5), Vector3(6, 3, 4),
			Vector3(0, 3, 0), Vector3(5.5f, 3, 0), Vector3(0, 3, 5)});
	mesh->add_polygon({0, 1, 2, 3});
	// Vertices 7 and 6 are the foot of the stairs, and 8 and 9 are their head on the gallery. By
	// these shared edges hall, stairs and gallery hang together. Without them the gallery would be
	// an island.
	mesh->add_polygon({1, 4, 5, 6, 7, 2});
	mesh->add_polygon({7, 6, 8, 9});
	mesh->add_polygon({10, 11, 9, 8, 12});
	add<NavigationRegion3D>("Region")->set_navigation_mesh(mesh);
	Node *lamp = creature("Node3D", Vector3(2, 3, 1), "Lamp");
	lamp->add_to_group("cover");
	physics();
	for (const auto &[kind, settings] : ways_to_lamp) {
		SCOPED_TRACE(kind);
		CharacterBody3D *body = guard(Vector3(2, 0, 1));
		add_senses(body)->set("last_lost_position", node_position(lamp));
		const Ref<Resource> action = make(kind, settings);
		action->set("speed", 5.0);
		play(Array::make(action), {{"lamp", lamp}}, body);
		// He starts right below the lamp: 0 away along the ground and 3 in height. If the distance
		// were measured flat, he would report his arrival within this second.
		live(1);
		EXPECT_EQ(heard(), Words()) << "right below it";
		live(9);
		EXPECT_LT(body->get_position().distance_to(Vector3(2, 3, 1)), 1.7f);
		memdelete(body);
	}
}

/// The mesh ends at its rim.
TEST_F(WaysTest, WhoSeesSomebodyBelowHisBalconyGetsDownToHim) {
	solid<StaticBody3D>("Yard", Vector3(0, -0.5f, 0), box(Vector3(20, 1, 20)));
	solid<StaticBody3D>("Balcony", Vector3(4, 1, 0), box(Vector3(6, 2, 6)));
	Ref<NavigationMesh> mesh;
	mesh.instantiate();
	mesh->set_vertices({Vector3(-9, 0, -9), Vector3(0.5f, 0, -9), Vector3(0.5f, 0, 9), Vector3(-9, 0, 9),
			Vector3(1.5f, 2, -2.5f), Vector3(6.5f, 2, -2.5f), Vector3(6.5f, 2, 2.5f), Vector3(1.5f, 2, 2.5f)});
	// The two pieces have no edge in common: the yard ends at x = 0.5, the balcony begins at 1.5
	// and two metres higher. No path leads across, so he has to leave the mesh to get down.
	mesh->add_polygon({0, 1, 2, 3});
	mesh->add_polygon({4, 5, 6, 7});
	add<NavigationRegion3D>("Region")->set_navigation_mesh(mesh);
	physics();
	for (const float way_off : {0.6f, 2.0f}) {
		CharacterBody3D *troll = guard(Vector3(4, 2, 0)),
						*hero = person(Vector3(1 - way_off, 0.01f, 0), Vector3(0.8f, 1.8f, 0.8f), 0, "Hero");
		// Nothing else moves the hero. This one slide lets him find the floor, so that he counts
		// as standing on it.
		hero->set_velocity(Vector3(0, -1, 0));
		hero->move_and_slide();
		play(Array::make(make("SCChaseAction", {{"target_variable", "prey"}})), {{"prey", hero}}, troll);
		live(4);
		EXPECT_LT(troll->get_position().y, 0.1f) << way_off;
		EXPECT_EQ(heard().size(), 1u) << way_off;
		memdelete(troll);
		memdelete(hero);
	}
}

TEST_F(WaysTest, WhoSetsOffAsHisLevelBeginsArrives) {
	for (const float height : {0.0f, 10.0f}) {
		for (const float reach : {0.5f, 1.0f}) {
			CharacterBody3D *body = guard(Vector3(0, height, 0), 0.9f);
			Object::cast_to<NavigationAgent3D>(body->get_child(1))->set_path_desired_distance(reach);
			Node *level = nullptr;
			// The machine starts before there is any floor or mesh. He must take that neither for
			// a missing path nor for an arrival, and has to ask again once the jetty is there.
			play(Array::make(make("SCNavigateToAction",
						 {{"to", Vector3(10, height, 4)}, {"speed", 4.0}, {"arrived_event", "There"},
								 {"no_path_event", "No"}})),
					{}, body);
			level = jetty(4, 0.5f, height);
			live(5);
			EXPECT_EQ(heard(), Words({"There"})) << height << " " << reach;
			// The goal lies on the ground, but the origin of this body is 0.9 above its feet.
			EXPECT_LT(body->get_position().distance_to(Vector3(10, height + 0.9f, 4)), 1.2f) << height << " " << reach;
			memdelete(body);
			memdelete(level);
		}
	}
}

TEST_F(WaysTest, AGoalIsReachedWhereItsGroundIs) {
	jetty(4, 0.5f);
	physics();
	// The ground below the player is at 0. Up to 2 above it he still counts as being there, as
	// somebody whose origin lies higher than his feet. At 6 he is out of reach. The walk and the
	// condition have to agree on this, so both get the same settings.
	for (const auto &[height, is_there] : {std::pair(0.2f, true), {1.2f, true}, {2.0f, true}, {6.0f, false}}) {
		for (const float near_enough : {0.5f, 1.0f}) {
			SCOPED_TRACE(testing::Message() << height << " " << near_enough);
			CharacterBody3D *body = guard(Vector3());
			Object::cast_to<NavigationAgent3D>(body->get_child(1))->set_target_desired_distance(near_enough);
			Node *player = creature("Node3D", Vector3(10, height, 4), "Player");
			const Settings to_player = {{"to_node_path", NodePath("/root/Player")}};
			const Ref<Resource> walk = make("SCNavigateToAction", to_player);
			walk->set("no_path_event", "No");
			walk->set("speed", 4.0);
			play(Array::make(walk,
						 make("SCCheckAction",
								 {{"condition", make("SCNavigationReachableCondition", to_player)},
										 {"store_in", "is_there"}})),
					{{"is_there", Variant()}}, body);
			live(1);
			EXPECT_EQ(value("is_there"), Variant(is_there));
			// One second at a speed of 4 does not bring him to the far end, so no event means that
			// he is on his way and has not been refused.
			EXPECT_EQ(heard(), is_there ? Words() : Words({"No"}));
			memdelete(body);
			memdelete(player);
		}
	}
}

TEST_F(WaysTest, ASlopeIsNoEdgeAndHalfABodyOverOneIs) {
	for (const float origin : {0.0f, 0.9f}) {
		for (const double degrees : {-42.0, 20.0, 42.0}) {
			SCOPED_TRACE(testing::Message() << degrees << " " << origin);
			// The box is 1 thick and turned, so straight above its centre the surface is 0.5 / cos
			// away: 0.67 at 42 degrees. There on_slope(5) lies at a height of 4.50 + 0.67 = 5.17.
			const float steep = (float)std::tan(degrees / 180 * Math::PI),
						lift = 0.5f / (float)std::cos(degrees / 180 * Math::PI);
			Node *slope = solid<StaticBody3D>("Slope", Vector3(), box(Vector3(30, 1, 6)), degrees);
			const auto on_slope = [&](float p_x) { return Vector3(p_x, p_x * steep + lift, 0); };
			CharacterBody3D *body = solid<CharacterBody3D>(
					"Guard", on_slope(-5) + Vector3(0, 0.2f + origin, 0), round<CapsuleShape3D>(0.3f, 1.8f));
			Object::cast_to<Node3D>(body->get_child(0))->set_position(Vector3(0, 0.9f - origin, 0));
			Node *end = creature("Node3D", on_slope(5), "End");
			// The long wait at the one point makes him report his arrival once and not set out
			// again, so exactly one event is expected.
			play(Array::make(make("SCPatrolAction",
						 {{"points", Array::make(NodePath("/root/End"))}, {"speed", 4.0}, {"reached_event", "There"},
								 {"wait_at_each", 100.0}})),
					{}, body);
			live(5);
			EXPECT_NEAR(body->get_position().x, 5, 1.05);
			EXPECT_EQ(heard().size(), 1u);
			for (Node *node : {slope, end, (Node *)body}) {
				memdelete(node);
			}
		}
		// A hero half over the edge, with a valley below.
		Node *cliff = solid<StaticBody3D>("Cliff", Vector3(0, -0.5f, 0), box(Vector3(10, 1, 10)));
		Node *valley = solid<StaticBody3D>("Valley", Vector3(0, -5.5f, 0), box(Vector3(40, 1, 10)));
		// The cliff ends at x = 5 and he reaches from 4.8 to 5.4: his middle is over the edge
		// already, yet he still stands. The turn by -90 degrees below makes him look along +x, out
		// over the valley, whose floor is 5 metres down.
		CharacterBody3D *hero = person(Vector3(5.1f, 0.01f, 0), Vector3(0.6f, 1.8f, 0.6f), origin);
		hero->set_rotation_degrees(Vector3(0, -90, 0));
		constexpr int AT_A_LEDGE = 4;
		play(Array::make(make("SCMoveCharacterAction"),
					 make("SCCheckAction",
							 {{"condition", make("SCTouchingCondition", {{"test", AT_A_LEDGE}})}, {"store_in", "edge"},
									 {"run_mode", EVERY_FRAME}})),
				{{"edge", Variant()}}, hero);
		live(0.2);
		EXPECT_EQ(value("edge"), Variant(true)) << origin;
		for (Node *node : {cliff, valley, (Node *)hero}) {
			memdelete(node);
		}
	}
}

TEST_F(WaysTest, WhoRunsFromSomebodyStopsAtACliffAndAtNothingElse) {
	struct Case {
		const char *what;
		/// Where the next ground begins, and how high it lies. The first one ends at 3.
		double from, height;
		bool flees_on, backs_off_on;
	};
	// The wolf is 4 metres off, far closer than 20, so the deer backs off for the whole time, much
	// as one who flees.
	const Settings back_off = {{"no_closer_than", 20}, {"no_further_than", 30}, {"spread", 0}};
	for (const World &world : {worlds[0], worlds[2]}) {
		// The deer starts at 0 with the wolf at -4 and so is driven to the right, towards the end
		// of the ground at 3. The balcony parts the two actions: who flees jumps down 3 metres,
		// who just keeps his distance stays up.
		for (const Case &each :
				{Case{"a canyon", 3, -20, false, false}, {"a gap", 6, 0, false, false}, {"a crack", 3.1, 0, true, true},
						{"a step down", 3, -1, true, true}, {"an archer's balcony", 3, -3, true, false}}) {
			for (const auto &[kind, settings] :
					{std::pair("SCFleeAction", Settings()), {"SCKeepDistanceAction", back_off}}) {
				SCOPED_TRACE(testing::Message() << world.name << " " << kind << " " << each.what);
				Node *first = ground(world, -10, 3), *next = ground(world, each.from, 40, each.height);
				Node *deer = somebody(world, "Deer", 0), *wolf = somebody(world, "Wolf", -4);
				const Ref<Resource> action = suited(world, kind, settings);
				action->set("target_variable", "wolf");
				play(Array::make(action), {{"wolf", wolf}}, deer);
				live(3);
				const double right = to_vector3(node_position(deer)).x / world.metre;
				// Past 4 he has left the first ground. Settings are empty for the flight alone,
				// which picks the column that applies.
				EXPECT_EQ(right > 4, settings.empty() ? each.flees_on : each.backs_off_on) << right;
				EXPECT_LT(std::abs(to_vector3(node_position(deer)).y) / world.metre, 4);
				for (Node *node : {first, next, deer, wolf}) {
					memdelete(node);
				}
			}
		}
	}
}

/// In space, there is room to both sides. A wall may stand beside the floor.
TEST_F(WaysTest, WhoFleesRunsAlongTheRim) {
	const World &world = worlds[2];
	ground(world, -10, 3);
	for (const bool has_wall : {false, true}) {
		if (has_wall) {
			block<StaticBody2D, StaticBody3D>(world, "Wall", 3.5, -1, Vector2(1, 4), 60);
		}
		Node *deer = somebody(world, "Deer", 0), *wolf = somebody(world, "Wolf", -4);
		play(Array::make(make("SCFleeAction", {{"target_variable", "wolf"}, {"turn_to_face", false}})),
				{{"wolf", wolf}}, deer);
		live(4);
		// From the wolf at -4 to the rim at 3 it is 7 metres, so a distance of more than 10 means
		// that he ran along the rim.
		EXPECT_GT(apart(world, deer, wolf), 10) << has_wall;
		EXPECT_GT(to_vector3(node_position(deer)).y, 0.5) << has_wall;

		// In a game seen from the side, there is none.
		note_seen_from_the_side(wolf);
		set_node_position(deer, Vector3(0, 0.9f, 0));
		live(2);
		// Held in the plane, he has just the way to the rim and stops about 0.4 before it. He was
		// put back to the start because he had run far along it.
		EXPECT_LT(to_vector3(node_position(deer)).distance_to(Vector3(2.6f, 0.9f, 0)), 0.2f) << has_wall;
		memdelete(deer);
		memdelete(wolf);
	}
}

/// Where two ways are as good, he takes one. Right on the rim he would slip off.
TEST_F(WaysTest, WhoFleesAlongTheRimNeitherTremblesNorGetsRightOntoIt) {
	const World &world = worlds[2];
	ground(world, -10, 3);
	struct Case {
		const char *what;
		Vector2 deer, wolf;
		double wolf_speed;
	};
	for (const Case &each : {Case{"the wolf stands inland", Vector2(2.5f, -15), Vector2(0.5f, -15), 0},
				 {"he is driven into a corner between two rims", Vector2(0, 27), Vector2(-3, 24), 3},
				 {"he is held in that corner", Vector2(2, 29), Vector2(-1, 25), 3.5}}) {
		SCOPED_TRACE(each.what);
		Node *deer = somebody(world, "Deer", 0), *wolf = somebody(world, "Wolf", -4);
		set_node_position(deer, Vector3(each.deer.x, 0.9f, each.deer.y));
		set_node_position(wolf, Vector3(each.wolf.x, 0.9f, each.wolf.y));
		play(Array::make(make("SCFleeAction", {{"target_variable", "wolf"}, {"speed", 4}, {"safe_distance", 30}})),
				{{"wolf", wolf}}, deer);
		int turns_back = 0;
		float furthest = 0;
		Vector3 went;
		for (int frame = 0; frame < 600; frame++) {
			const Vector3 from = node_position(deer), wolf_at = node_position(wolf);
			if (apart(world, deer, wolf) > 1.5) {
				// The wolf is moved by hand, by its speed for a sixtieth of a second, and stops
				// 1.5 metres short so that it does not end up inside the deer.
				set_node_position(wolf, wolf_at.move_toward(from, (float)each.wolf_speed / 60));
			}
			physics();
			const Vector3 here = node_position(deer), goes = here - from;
			// A step against the last real one counts as a turn back. `went` is kept over steps of
			// a centimetre or less, so a short stop between two ways does not hide a turn. A full
			// step at a speed of 4 is about 7 centimetres. The first step meets a zero `went` and
			// does not count.
			turns_back += goes.dot(went) < 0;
			went = goes.length() > 0.01f ? goes : went;
			furthest = std::max(furthest, here.x);
		}
		EXPECT_LE(turns_back, 6);
		// The ground ends at 3, so his middle has to stay at least 8 centimetres inside.
		EXPECT_LT(furthest, 2.92f);
		memdelete(deer);
		memdelete(wolf);
	}
}

/// He is too far off by less than he can move.
TEST_F(WaysTest, WhoIsAHairTooFarOffStandsStill) {
	jetty(30, 0.5f);
	CharacterBody3D *body = guard(Vector3(10, 0, 20));
	Node *friend_ahead = creature("Node3D", Vector3(10.9f, 0, 21.2f), "Friend");
	play(Array::make(make("SCChaseAction", {{"target_variable", "friend"}})), {{"friend", friend_ahead}}, body);
	live(1);
	const Vector3 here = body->get_position();
	double turned = 0;
	for (int hair = 0; hair < 200; hair++) {
		// (0.9, 1.2) is 1.5 long, and each round adds a ten-millionth of it. After 200 rounds the
		// friend is some 0.03 millimetres further off, which is not worth a step or a turn.
		set_node_position(friend_ahead, here + Vector3(0.9f, 0, 1.2f) * (1 + (float)hair * 1e-7f));
		const double before = body->get_rotation().y;
		physics();
		// Amounts are summed, so that turning to and fro adds up and does not cancel out. The wrap
		// keeps a change from 3.1 to -3.1 small: it is 0.08 and not 6.2.
		turned += std::abs(Math::wrapf(body->get_rotation().y - before, -Math::PI, Math::PI));
	}
	EXPECT_LT(turned, 0.1);
}

TEST_F(WaysTest, AnAgentThatAvoidsOthersLeavesJumpsAndPushesAlone) {
	solid<StaticBody2D>("Floor", Vector2(0, 10), rectangle(4000, 20));
	solid<StaticBody3D>("Ground", Vector3(0, -0.5f, 0), box(Vector3(100, 1, 100)));
	for (const World &world : {worlds[0], worlds[2]}) {
		for (const bool avoids : {false, true}) {
			for (const char *kind : {"SCMoveCharacterAction", "SCNavigateToAction"}) {
				SCOPED_TRACE(testing::Message() << world.name << " " << avoids << " " << kind);
				const double metre = world.metre;
				Node *hero = metre > 1 ? (Node *)flat_person(Vector2(0, -0.1f), Vector2(20, 56))
									   : person(Vector3(0, 0.01f, 0), Vector3(0.6f, 1.8f, 0.6f));
				Node *agent = metre > 1 ? (Node *)add<NavigationAgent2D>("Agent", hero)
										: add<NavigationAgent3D>("Agent", hero);
				agent->set("avoidance_enabled", avoids);
				// One set of settings serves both kinds: the goal is for the navigation, the zero
				// direction for the walk.
				const Ref<Resource> walk = make(kind, {{"to", Vector3(1000, 0, 0)}, {"direction", Vector2()}});
				// The same walk runs on beside the jump and the push. Whatever it or the avoidance
				// of the agent does to the velocity must leave the height of the one and the
				// distance of the other as they are.
				play_states(Array::make(state("Walk", Array::make(walk),
												Array::make(transition("jump", "Jump"), transition("push", "Push"))),
									state("Jump", Array::make(walk, make("SCJumpAction", {{"height", 2 * metre}})),
											Array::make(transition("push", "Push"))),
									state("Push",
											Array::make(make("SCApplyForceAction",
																{{"force", Vector3(10 * (float)metre, 0, 0)}}),
													walk))),
						{}, hero);
				live(0.2);
				machine->call("send_event", "jump");
				double highest = 0;
				for (int frame = 0; frame < 120; frame++) {
					physics();
					const Vector3 place = to_vector3(node_position(hero));
					// Up is negative in 2D and positive in space, hence the amount. Divided by the
					// metre, both worlds are held to the same numbers.
					highest = std::max<double>(highest, std::abs(place.y) / metre);
				}
				EXPECT_NEAR(highest, 2.05, 0.15);
				const double from = to_vector3(node_position(hero)).x;
				machine->call("send_event", "push");
				live(1);
				EXPECT_NEAR((to_vector3(node_position(hero)).x - from) / metre, 2.5, 0.1);
				memdelete(hero);
			}
		}
	}
}

} // namespace
