// What characters see: the script that the module asks.
#include "bodies_stage.h"
#include "machine_stage.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>

using namespace stage;

namespace {

// Sets up small physics scenes and asks senses.gd what can be seen in them. The tests go in at two
// levels: some call line_is_clear or eyes_of straight on the script resource, without an instance,
// and others give the script to a node, call look_now and then read can_see_target and target.
// Those nodes find whom to look for through the group "player".
class SensesTest : public WithBodies<MachineStage> {
protected:
	const Ref<Script> senses = ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/senses.gd");

	/// Between two nodes' places.
	bool is_clear(Node2D *p_viewer, Node2D *p_other, int p_mask = 1) {
		return senses->call("line_is_clear", p_viewer, p_viewer->get_global_position(), p_other->get_global_position(),
				p_other, p_mask);
	}
	// Script and angle are set before the eyes enter the tree, so whatever the script does on
	// entering already finds the full 360 degrees.
	Node *eyes_of_a_guard() {
		Node *eyes = memnew(Node);
		eyes->set_script(senses);
		eyes->set("view_angle", 360);
		solid<CharacterBody2D>("Guard", Vector2(), circle(10))->add_child(eyes);
		return eyes;
	}
	// The place counts from the parent: (10, 0) below a crate at (100, 0) is (110, 0) in the
	// world.
	Node2D *marker(Node *p_parent, const Vector2 &p_place) {
		Node2D *made = add<Node2D>("Marker", p_parent);
		made->set_position(p_place);
		return made;
	}
};

TEST_F(SensesTest, WallsBlockTheLineAndTheTwoBodiesDoNot) {
	CharacterBody2D *guard = solid<CharacterBody2D>("Guard", Vector2(), circle(10));
	CharacterBody2D *thief = solid<CharacterBody2D>("Thief", Vector2(100, 0), circle(10));
	EXPECT_TRUE(is_clear(guard, thief));
	// This circle reaches from y 0 to y 10, so it lies wholly within the thief's circle of radius
	// 10. The line to it runs into a body that is neither of its two ends.
	Area2D *hurt_box = solid<Area2D>("HurtBox", Vector2(100, 5), circle(5));
	EXPECT_TRUE(is_clear(guard, hurt_box)) << "it is inside the thief";
	EXPECT_TRUE(is_clear(hurt_box, guard));

	StaticBody2D *wall = solid<StaticBody2D>("Wall", Vector2(50, 0), rectangle(10, 100));
	EXPECT_FALSE(is_clear(guard, thief));
	EXPECT_FALSE(is_clear(guard, hurt_box));
	EXPECT_TRUE(is_clear(guard, thief, 2)) << "on another layer";
	// The optional last argument takes the RIDs of bodies to look through. The wall still stands
	// there on the mask's layer, and leaving it out is what opens the line.
	const Array ignored = Array::make(wall->get_rid());
	EXPECT_TRUE(senses->call("line_is_clear", guard, Vector2(), Vector2(100, 0), thief, 1, ignored));
	EXPECT_FALSE(senses->call("line_is_clear", guard, Vector2(), Vector2(100, 0), Variant(), 1));
}

TEST_F(SensesTest, NobodyHidesBehindOthers) {
	CharacterBody2D *guard = solid<CharacterBody2D>("Guard", Vector2(), circle(10));
	CharacterBody2D *thief = solid<CharacterBody2D>("Thief", Vector2(100, 0), circle(10));
	// The friends cover x 15 to 35 and 40 to 60, right across the line, and touch neither each
	// other nor the two at its ends. The wall that comes later covers 70 to 80, so it has to be
	// found behind both of them.
	for (const float x : {25.0f, 50.0f}) {
		solid<CharacterBody2D>("Friend", Vector2(x, 0), circle(10));
	}
	EXPECT_TRUE(is_clear(guard, thief));
	solid<StaticBody2D>("Wall", Vector2(75, 0), rectangle(10, 100));
	EXPECT_FALSE(is_clear(guard, thief));
}

TEST_F(SensesTest, EyesAreInTheHeadWhereverTheOriginIs) {
	for (const float origin : {0.0f, 1.0f}) {
		CharacterBody3D *guard = solid<CharacterBody3D>("Guard", Vector3(0, origin, 0), box(Vector3(1, 2, 1)));
		// The shape moves against the origin: the box has its middle at 1 and reaches from 0 to 2
		// in the world, whether the origin is at the feet or in the middle.
		Object::cast_to<Node3D>(guard->get_child(0))->set_position(Vector3(0, 1 - origin, 0));
		// A height of 1.6 fits into the body and is taken as it is. One of 3.0 would be above the
		// top at 2, and the eyes stay at 1.8.
		for (const auto &[height, eyes] : {std::pair(1.6, 1.6f), {3.0, 1.8f}}) {
			EXPECT_NEAR(Vector3(senses->call("eyes_of", guard, height)).y, eyes, 0.001) << origin;
		}
		memdelete(guard);
	}
}

TEST_F(SensesTest, CratesHideWhatIsBehindThemAndNotWhatIsInside) {
	CharacterBody2D *guard = solid<CharacterBody2D>("Guard", Vector2(), circle(10));
	StaticBody2D *crate = solid<StaticBody2D>("Crate", Vector2(100, 0), rectangle(40, 40));
	// The crate covers x 80 to 120, so the markers stand at 110, within it, and at 130, past its
	// far side. Both are children of the crate: being one doesn't open the line, being inside
	// does.
	Node2D *inside = marker(crate, Vector2(10, 0)), *behind = marker(crate, Vector2(30, 0));
	EXPECT_TRUE(is_clear(inside, guard));
	EXPECT_TRUE(is_clear(guard, inside));
	EXPECT_FALSE(is_clear(behind, guard));
	EXPECT_FALSE(is_clear(guard, behind));
	solid<StaticBody2D>("Fence", Vector2(50, 0), rectangle(2, 40));
	EXPECT_FALSE(is_clear(inside, guard));
	EXPECT_FALSE(is_clear(guard, inside));
}

TEST_F(SensesTest, LinesRunInTheWorldOfTheirEnds) {
	StaticBody3D *wall = solid<StaticBody3D>("Wall", Vector3(0, 0, -5), box(Vector3(10, 10, 1)));
	// Hides the fixture's method of the same name, as this one takes bare points in 2D or 3D, with
	// the root as the viewer.
	const auto is_clear = [&](const Variant &p_from, const Variant &p_to) -> bool {
		return senses->call("line_is_clear", root, p_from, p_to, Variant(), 1);
	};
	EXPECT_FALSE(is_clear(Vector3(), Vector3(0, 0, -10)));
	EXPECT_TRUE(is_clear(Vector3(), Vector3(0, 0, 10)));
	// Ends of different kinds share no world, so nothing can be in the way.
	EXPECT_TRUE(is_clear(Vector3(), Vector2(0, -10)));
	// Out of the tree the viewer has no world to ask, and the line counts as clear. The wall then
	// belongs to the test, which has to free it.
	root->remove_child(wall);
	EXPECT_TRUE(senses->call("line_is_clear", wall, Vector3(), Vector3(0, 0, -10), Variant(), 1));
	memdelete(wall);
}

TEST_F(SensesTest, EyesAllAroundSeeWhatIsExactlyBehind) {
	CharacterBody2D *thief = solid<CharacterBody2D>("Thief", Vector2(-100, 0), circle(10));
	thief->add_to_group("player");
	Node *eyes = eyes_of_a_guard();
	// The guard looks along +x and the thief is 180 degrees from that. An angle of 350 reaches 175
	// to each side and misses him, 360 reaches just that far.
	for (const double angle : {350.0, 360.0}) {
		eyes->set("view_angle", angle);
		eyes->call("look_now");
		EXPECT_EQ((bool)eyes->get("can_see_target"), angle == 360) << angle;
	}
}

TEST_F(SensesTest, ACameraOnAWallLooksFromWhereItHangs) {
	// A wall of height 0 means none. The ceiling's underside is at 3, above the camera at 2.6,
	// while a wall of 3 covers that camera. From the floor, even a line to the thief's top at 2
	// would pass the low wall at about 0.5, below its edge at 1, so the last viewer has to look
	// from above its own origin.
	const struct {
		const char *what;
		float height, wall;
		bool has_ceiling, sees;
	} cases[] = {
			{"a camera below the ceiling", 2.6f, 0, true, true},
			{"a camera behind a wall", 2.6f, 3, false, false},
			{"a guard without a body behind a low wall", 0, 1, false, true},
	};
	solid<StaticBody3D>("Floor", Vector3(0, -0.5, 0), box(Vector3(30, 1, 30)));
	solid<CharacterBody3D>("Thief", Vector3(0, 1, -8), box(Vector3(1, 2, 1)))->add_to_group("player");
	for (const auto &[what, height, wall, has_ceiling, sees] : cases) {
		// Whatever belongs to one case goes below the level and is freed with it. The floor and
		// the thief serve all cases.
		Node3D *level = add<Node3D>("Level"), *viewer = add<Node3D>("Viewer", level);
		viewer->set_position(Vector3(0, height, 0));
		if (has_ceiling) {
			solid<StaticBody3D>("Ceiling", Vector3(0, 3.5, 0), box(Vector3(30, 1, 30)))->reparent(level);
		}
		if (wall > 0) {
			solid<StaticBody3D>("Wall", Vector3(0, wall / 2, -2), box(Vector3(30, wall, 0.3f)))->reparent(level);
		}
		Node *eyes = add("Eyes", viewer);
		eyes->set_script(senses);
		eyes->call("look_now");
		EXPECT_EQ((bool)eyes->get("can_see_target"), sees) << what;
		memdelete(level);
	}
}

TEST_F(SensesTest, WhoHasFallenIsSeenWhileHeIsShown) {
	const struct {
		const char *what;
		int health;
		bool is_shown, is_room_shown;
		const char *seen;
	} cases[] = {
			{"a player", 3, true, true, "Near"},
			{"his body", 0, true, true, "Near"},
			{"laid aside", 0, false, true, "Far"},
			{"with his room", 0, true, false, "Far"},
			{"in a car", 3, false, true, "Near"},
	};
	Node2D *room = add<Node2D>("Room");
	CharacterBody2D *near = solid<CharacterBody2D>("Near", Vector2(50, 0), circle(10));
	// Hiding the room hides him too, while his own visible flag stays true.
	near->reparent(room);
	add<Area2D>("HurtBox", near)
			->set_script(ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/hurt_box.gd"));
	play(Array(), {{"health", 3}}, near);
	CharacterBody2D *far = solid<CharacterBody2D>("Far", Vector2(-100, 0), circle(10));
	near->add_to_group("player");
	far->add_to_group("player");
	Node *eyes = eyes_of_a_guard();
	for (const auto &[what, health, is_shown, is_room_shown, seen] : cases) {
		// A look may have moved the target to Far, so each case starts from Near again.
		eyes->set("target", near);
		set_value("health", health);
		near->set_visible(is_shown);
		room->set_visible(is_room_shown);
		eyes->call("look_now");
		EXPECT_EQ(Object::cast_to<Node>(eyes->get("target"))->get_name(), StringName(seen)) << what;
		EXPECT_TRUE((bool)eyes->get("can_see_target")) << what;
	}
	// Without Far there is nobody to turn to. Near is still hidden from the last case above, so
	// health alone decides: with 3 he is kept, with 0 he is dropped.
	far->remove_from_group("player");
	for (const int health : {3, 0}) {
		set_value("health", health);
		eyes->set("target", near);
		eyes->call("look_now");
		EXPECT_EQ((bool)eyes->call("has_a_target"), health > 0) << "nobody hunts the dead";
		EXPECT_EQ((bool)eyes->call("has_lost_it", 0.5), health == 0) << "and a chase ends with that";
	}
}

} // namespace
