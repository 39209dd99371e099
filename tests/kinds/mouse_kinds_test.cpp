// What the mouse does in a game: it points, picks, drags, and sends a hero across the level.
#include "bodies_stage.h"
#include "kind_stage.h"
#include "pressing.h"
#include "world/mouse_place.h"
#include "world/passing.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_mesh.hpp>
#include <godot_cpp/classes/navigation_polygon.hpp>
#include <godot_cpp/classes/navigation_region2d.hpp>
#include <godot_cpp/classes/navigation_region3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>
#include <godot_cpp/classes/sub_viewport.hpp>
#include <godot_cpp/classes/sub_viewport_container.hpp>
#include <godot_cpp/classes/texture_rect.hpp>
#include <godot_cpp/classes/touch_screen_button.hpp>

using namespace stage;

namespace {

// Sends made-up mouse and finger input to root, as a player's would arrive, and lets frames run so
// that the actions see it. KindStage and the bodies it is joined with give the machines, values,
// events and solid things. heard() hands out the events since it was last asked, so each check
// covers just what came after the one before.
class MouseKindsTest : public WithBodies<KindStage> {
protected:
	static constexpr const char *POSITION = "SCMousePositionAction", *MOTION = "SCMouseMotionAction",
								*PICK = "SCMousePickAction", *WARP = "SCWarpMouseAction", *DRAG = "SCDragAction",
								*CLICK = "SCClickToMoveAction";

	/// Moves the pointer, and lets the game take that in.
	void point(const Vector2 &p_place) {
		mouse_to(root, p_place);
		run(FRAME);
	}
	// Takes a frame for itself, so that pressing and letting go are seen apart. Tests that want
	// both within one frame call mouse_button() directly.
	void press(bool p_down = true) {
		mouse_button(root, p_down);
		run(FRAME);
	}
	void click(const Vector2 &p_place) {
		point(p_place);
		press();
		press(false);
	}
	/// A state with that action, whose events lead to one that counts and leads straight back.
	static Array counting(const Ref<Resource> &p_action, const Words &p_events) {
		// Operation 1 adds, so each visit to Ticks raises the variable by 1. FINISHED then leads
		// straight back, and Looks is entered anew while the pointer and the button are still as
		// they were. An action that forgot what it had already reported would therefore run the
		// count up at once.
		const Ref<Resource> count =
				make("SCSetVariableAction", {{"variable_name", "ticks"}, {"operation", 1}, {"value", 1}});
		Array ways;
		for (const std::string &event : p_events) {
			ways.push_back(transition(event.c_str(), "Ticks"));
		}
		return Array::make(state("Looks", Array::make(p_action), ways),
				state("Ticks", Array::make(count), Array::make(transition("FINISHED", "Looks"))));
	}
	Vector2 middle() const { return root->get_visible_rect().size / 2; }
	/// Looks straight down from above the origin.
	Camera3D *camera_above(float p_height) {
		Camera3D *camera = add<Camera3D>("Camera");
		camera->set_position(Vector3(0, p_height, 0));
		// A camera looks along -Z by default, and a quarter turn about X points it down. To the
		// right on the screen is then +X, and downwards is +Z.
		camera->set_rotation(Vector3(-Math::PI / 2, 0, 0));
		return camera;
	}
	// Makes the value of "from_variables", which lets an action read that setting from a variable
	// of the machine instead of having it fixed.
	static Dictionary read_from(const char *p_setting, const char *p_variable) {
		Dictionary variables;
		variables[p_setting] = p_variable;
		return variables;
	}
	Node *card(const char *p_name, const Vector2 &p_place) {
		// The place is the middle of the shape, so a card at (100, 100) reaches from 80 to 120
		// across and from 70 to 130 down. The offsets in the dragging tests rest on that.
		return solid<StaticBody2D>(p_name, p_place, rectangle(40, 60));
	}
};

TEST_F(MouseKindsTest, TheirLines) {
	// A sensitivity of 1.000001 is as good as 1 and isn't mentioned, while 0.5 is. For Click To
	// Move, the line ends with the event that a click on a thing leads to: IN_REACH for targets,
	// USED when there are no targets but things to use.
	expect_summaries({{POSITION, {}, "pointer = where the mouse points"},
			{MOTION, {{"sensitivity", 1.000001}}, "motion = how far the mouse moved"},
			{MOTION, {{"sensitivity", 0.5}}, "motion = how far the mouse moved times 0.5"},
			{PICK, {}, "picked = what is under the mouse"}, {WARP, {}, "Move the mouse pointer onto Self"},
			{WARP, {{"where", 1}, {"position", Vector2(3, 4)}}, "Move the mouse pointer to (3, 4)"},
			{WARP, {{"where", 2}}, "Move the mouse pointer to the middle of the screen"},
			{DRAG, {}, "Drag with Mouse: Left Button"},
			{CLICK, {},
					"way = the way to where Mouse: Left Button is clicked, clicking something walks up to it "
					"(IN_REACH)"},
			{CLICK, {{"targets", 0}, {"uses", 8}},
					"way = the way to where Mouse: Left Button is clicked, clicking something to use walks up and uses "
					"it "
					"(USED)"}});
	expect_shown({{WARP, {}, "where node_path"}, {WARP, {{"where", 1}}, "where position"},
			{WARP, {{"where", 2}}, "where"},
			{CLICK, {},
					"button store_in targets store_target_in reach in_reach_event uses stop_within arrived_event"}});
}

TEST_F(MouseKindsTest, WhatTheyLack) {
	add<Node>("Plain");
	add<Node2D>("Flat");
	add<Node3D>("Deep");
	const NodePath flat("/root/Flat"), plain("/root/Plain"), deep("/root/Deep"), nowhere("/root/Nowhere");
	expect_complaints({{MOTION, {{"run_mode", 0}},
							   "Mouse Motion on Machine: motion holds a float, and this gives a Vector2",
							   {{"motion", 1.5}}},
			{PICK, {{"run_mode", 0}, {"camera_path", nowhere}},
					"Mouse Pick on Machine: Camera names /root/Nowhere, which is not there"},
			{PICK, {{"run_mode", 0}, {"camera_path", deep}},
					"Mouse Pick on Machine: Camera names /root/Deep, which is a Node3D"},
			{PICK, {{"run_mode", 0}, {"from_variables", read_from("camera_path", "view")}},
					"Mouse Pick on Machine: Camera names an empty node variable, which is not there",
					{{"view", Variant()}}},
			{WARP, {{"node_path", nowhere}}, "Warp Mouse on Machine: there is no node here"},
			{WARP, {{"node_path", plain}}, "Warp Mouse on Machine: Plain is a Node, which has no place"},
			{WARP, {{"node_path", deep}}, "Warp Mouse on Machine: there is no Camera3D showing the game, so Deep"},
			{DRAG, {{"node_path", nowhere}}, "Drag on Machine: there is no node at /root/Nowhere to drag"},
			{DRAG, {{"node_path", plain}}, "Drag on Machine: Plain is a Node, which has no place"},
			{DRAG, {{"node_path", flat}, {"input_action", ""}}, "Drag on Machine has no button picked"},
			{DRAG, {{"node_path", flat}}, "Drag on Machine: Flat has no collision shape, picture or box"},
			{CLICK, {{"run_mode", 0}}, "Click To Move on Machine needs a 2D or 3D character to walk, and "}});

	warnings.clear();
	play(Array::make(make(DRAG, {{"node_path", deep}, {"from_anywhere", true}}), make(CLICK)), {},
			root->get_node_or_null(plain));
	// Pressing twice would repeat a complaint that is made per press, yet there are two warnings
	// in all, one from each action.
	press();
	press(false);
	press();
	ASSERT_EQ(warnings.size(), 2u);
	EXPECT_TRUE(warnings[0].starts_with("Click To Move on Machine"));
	EXPECT_TRUE(warnings[1].starts_with("Drag on Machine: there is no Camera3D showing the game, so the mouse"));
}

// ---- Reading the mouse ----

TEST_F(MouseKindsTest, WhereItPoints) {
	const Array everything = Array::make(
			make(POSITION, {{"store_on_screen_in", "screen"}, {"store_wheel_in", "wheel"}, {"ground_height", 1}}));
	// The canvas is drawn at twice its size and 100 pixels to the right, so the point (300, 40) on
	// the screen is (100, 20) in the game: 300 less 100, halved, and 40 halved.
	root->set_canvas_transform(Transform2D(0, Vector2(2, 2), 0, Vector2(100, 0)));
	play(everything, {}, add<Node2D>("Flat"));
	point(Vector2(300, 40));
	EXPECT_EQ(value("pointer"), Variant(Vector2(100, 20)));
	EXPECT_EQ(value("screen"), Variant(Vector2(300, 40)));
	// The wheel sends a press and a release for each notch, and all three come within one frame.
	// They are added up to 3, and the next frame starts from 0 again.
	for (int clicks = 0; clicks < 3; clicks++) {
		mouse_button(root, true, MOUSE_BUTTON_WHEEL_UP);
		mouse_button(root, false, MOUSE_BUTTON_WHEEL_UP);
	}
	run(FRAME);
	EXPECT_EQ(value("wheel"), Variant(3.0));
	run(FRAME);
	EXPECT_EQ(value("wheel"), Variant(0.0));

	// The variable starts with a value of its own, to show that it is left alone when no place can
	// be worked out. The place on the screen needs no camera and is stored all the same.
	play(everything, {{"pointer", "kept"}}, add<Node3D>("Deep"));
	run(FRAME);
	EXPECT_EQ(value("pointer"), Variant("kept")) << "there is no camera yet";
	EXPECT_EQ(value("screen"), Variant(Vector2(300, 40)));
	// The ray through the middle of the screen goes straight down and meets the ground height of 1
	// at (0, 1, 0).
	camera_above(10);
	point(middle());
	EXPECT_LT(Vector3(value("pointer")).distance_to(Vector3(0, 1, 0)), 0.01f);
}

TEST_F(MouseKindsTest, HowFarItMoved) {
	// The kind of value the variable holds beforehand decides the kind it gets. An empty one
	// becomes a Vector2, a Vector3 gets 0 as its third part, and text stays text. With a
	// sensitivity of 0.5 and up and down exchanged, (10, -4) becomes (5, 2, 0).
	const struct {
		Settings settings;
		Variant before;
		Variant after;
	} cases[] = {{{}, Variant(), Vector2(10, -4)}, {{{"sensitivity", 0.5}}, Vector2(), Vector2(5, -2)},
			{{{"sensitivity", 0.5}, {"invert_up_and_down", true}}, Vector3(), Vector3(5, 2, 0)}, {{}, "", "(10, -4)"}};
	for (const auto &[settings, before, after] : cases) {
		play(Array::make(make(MOTION, settings)), {{"motion", before}});
		run(FRAME);
		mouse_to(root, root->get_mouse_position() + Vector2(10, -4));
		run(FRAME);
		expect_same(value("motion"), after, "moved");
		run(FRAME);
		EXPECT_NE(value("motion"), after) << "it rests";
		// Each case has a machine of its own, and the last one must not go on measuring beside it.
		memdelete(machine);
	}
}

TEST_F(MouseKindsTest, WhatLiesUnderIt) {
	Node *ace = card("Ace", Vector2(100, 100)), *king = card("King", Vector2(200, 100));
	play(Array::make(make(PICK, {{"hit_event", "over"}, {"store_point_in", "point"}, {"only_while_held", "Key: Q"}})),
			{}, add<Node2D>("Player"));
	point(Vector2(100, 110));
	EXPECT_EQ(value("picked"), Variant()) << "the key is up";
	key(KEY_Q, true);
	run(0.1);
	EXPECT_EQ(value("picked"), Variant(ace));
	EXPECT_EQ(value("point"), Variant(Vector2(100, 110)));
	point(Vector2(200, 110));
	EXPECT_EQ(value("picked"), Variant(king));
	point(Vector2(300, 110));
	// Over empty ground the picked node is cleared, but the point keeps the last place that was
	// hit.
	EXPECT_EQ(value("picked"), Variant());
	EXPECT_EQ(value("point"), Variant(Vector2(200, 110)));
	point(Vector2(200, 110));
	key(KEY_Q, false);
	point(Vector2(300, 110));
	key(KEY_Q, true);
	point(Vector2(200, 110));
	EXPECT_EQ(heard(), (Words{"over", "over", "over"}));
	// The variable still names the card that is freed here, so the next frame has to cope with a
	// node that is gone without raising an error.
	memdelete(king);
	run(FRAME);
	EXPECT_TRUE(errors.empty());

	StaticBody3D *crate = solid<StaticBody3D>("Crate", Vector3(0, 0, 0), box(Vector3(2, 2, 2)));
	camera_above(12);
	point(middle());
	// The crate's top is at height 1, 11 below the camera. A ray of 10 ends just above it, and one
	// of 20 hits it at (0, 1, 0).
	for (const auto &[distance, found] : {std::pair(10.0, Variant()), {20.0, Variant(crate)}}) {
		play(Array::make(make(PICK, {{"distance", distance}, {"store_point_in", "point"}})), {}, crate);
		EXPECT_EQ(value("picked"), found) << distance;
	}
	EXPECT_LT(Vector3(value("point")).distance_to(Vector3(0, 1, 0)), 0.01f);
}

/// On a split screen, and beside a small view with a panel around it.
TEST_F(MouseKindsTest, WhatAViewDoesntShowIsntClickedBesideIt) {
	SubViewportContainer *half = add<SubViewportContainer>("Half");
	half->set_stretch(true);
	// The view takes the container's size, so it shows 400 pixels across. Beyond stands at 600,
	// which is in the same world but outside the view, on a part of the window where something
	// else could be.
	half->set_size(Vector2(400, 600));
	SubViewport *view = add<SubViewport>("View", half);
	Area2D *seen = solid<Area2D>("Seen", Vector2(300, 300), rectangle(40, 40));
	Area2D *beyond = solid<Area2D>("Beyond", Vector2(600, 300), rectangle(40, 40));
	for (Node *each : {seen, beyond}) {
		each->reparent(view);
	}
	play(Array::make(make(PICK, {{"run_mode", EVERY_FRAME}})), {}, seen);
	for (Area2D *each : {seen, beyond}) {
		// The container stands at the window's corner and isn't scaled, so a place in the view is
		// the same place on the screen.
		point(each->get_position());
		run(0.1);
		EXPECT_EQ(value("picked"), each == seen ? Variant(seen) : Variant());
		EXPECT_EQ(is_mouse_over(each), each == seen);
		EXPECT_EQ(is_node_at(each, each->get_position()), each == seen);
	}
}

TEST_F(MouseKindsTest, AThingThatIsComeToTicksOnce) {
	solid<Area2D>("Thing", Vector2(100, 100), rectangle(40, 40));
	Node2D *table = add<Node2D>("Table");
	// Over the thing, the event leads to Ticks and straight back while the pointer rests. Half a
	// second would be enough for many rounds, so a count of 1 per visit shows that coming back to
	// the state doesn't count as coming to the thing.
	play_states(counting(make(PICK, {{"hit_event", "over"}}), {"over"}), {{"ticks", 0}}, table);
	for (int times = 1; times <= 2; times++) {
		point(Vector2(100, 100));
		run(0.5);
		EXPECT_EQ(value("ticks"), Variant(times));
		point(Vector2(300, 100));
	}
	memdelete(machine);
	// With a button to hold, each press is a new visit, even though the pointer has not moved
	// since the last one.
	play_states(counting(make(PICK, {{"hit_event", "over"}, {"only_while_held", "Mouse: Left Button"}}), {"over"}),
			{{"ticks", 0}}, table);
	point(Vector2(100, 100));
	for (int times = 1; times <= 3; times++) {
		press();
		run(0.5);
		press(false);
		EXPECT_EQ(value("ticks"), Variant(times)) << "clicked again and again";
	}
	// No frame runs between pressing and letting go here, so at the next frame the button is up
	// again. The press must be noticed all the same.
	mouse_button(root, true);
	press(false);
	run(0.5);
	EXPECT_EQ(value("ticks"), Variant(4)) << "within a frame";
}

// ---- Moving the pointer ----

/// Only a screen has a pointer that can be moved.
class ShownMouseKindsTest : public MouseKindsTest {};

// The engine gives the pointer on the whole screen, so the window's place is taken away before it
// is compared. The turned button shows that its real middle is used: (40, 10) from its corner
// becomes (-10, 40) after a quarter turn, which leads from (200, 100) to (190, 140).
TEST_F(ShownMouseKindsTest, ItIsMovedOntoThings) {
	Control *button = add<Control>("Button");
	button->set_position(Vector2(200, 100));
	button->set_size(Vector2(80, 20));
	button->set_rotation(Math::PI / 2);
	add<Node2D>("Enemy")->set_position(Vector2(30, 40));
	add<Node3D>("Tower");
	camera_above(10);
	const auto pointer = [this] {
		return Vector2(DisplayServer::get_singleton()->mouse_get_position() - root->get_position());
	};
	const struct {
		Settings settings;
		Vector2 place;
	} cases[] = {{{{"node_path", "/root/Button"}}, Vector2(190, 140)},
			{{{"node_path", "/root/Enemy"}}, Vector2(30, 40)}, {{{"node_path", "/root/Tower"}}, middle()},
			{{{"where", 1}, {"position", Vector2(5, 6)}}, Vector2(5, 6)}, {{{"where", 2}}, middle()}};
	for (const auto &[settings, place] : cases) {
		const Ref<Resource> warp = make(WARP, settings);
		play(Array::make(warp));
		// On whole pixels.
		EXPECT_LE(pointer().distance_to(place), 1) << place.x;
		EXPECT_LT(Vector2(warp->call("place_on_screen", machine, 0)).distance_to(place), 0.1f);
	}
	// The camera is at height 10 and looks down, so this node at 20 is behind it and has no place
	// on the screen. The answer is then empty rather than a mirrored point.
	add<Node3D>("Bird")->set_position(Vector3(0, 20, 0));
	const Ref<Resource> warp = make(WARP, {{"node_path", "/root/Bird"}});
	EXPECT_EQ(warp->call("place_on_screen", machine, 0), Variant());
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_TRUE(warnings[0].ends_with("Bird is behind the camera, so the pointer stayed where it was."));
}

TEST_F(MouseKindsTest, WithoutAPointerToMoveOneWarningIsEnough) {
	// Each round makes an action and a machine of its own, so the memory of having warned must
	// outlast them both.
	for (int times = 0; times < 2; times++) {
		play(Array::make(make(WARP, {{"where", 1}})));
	}
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_TRUE(warnings[0].find("the pointer cannot be moved here") != std::string::npos);
}

// ---- Dragging ----

TEST_F(MouseKindsTest, ACardIsDraggedAcrossOthers) {
	Node2D *ace = Object::cast_to<Node2D>(card("Ace", Vector2(100, 100)));
	Node2D *king = Object::cast_to<Node2D>(card("King", Vector2(200, 100)));
	// One machine drags whatever the mouse is over, and another one only the king.
	play(Array::make(make(PICK),
				 make(DRAG,
						 {{"from_variables", read_from("node_path", "picked")}, {"picked_up_event", "up"},
								 {"dropped_event", "down"}})),
			{}, add<Node2D>("Table"));
	EXPECT_EQ(warnings, Words()) << "the mouse is over nothing yet";
	// play() puts the new machine into the member, so the table's has to be kept aside before the
	// king gets one.
	Node *table = machine;
	play(Array::make(make(DRAG, {{"picked_up_event", "up"}})), {}, king);
	// This is 10 to the right of the ace's middle and 10 above it. The card keeps that offset, so
	// it stays put on the press and lies at (250, 90) when the pointer is at (260, 80).
	point(Vector2(110, 90));
	press();
	run(FRAME);
	EXPECT_EQ(ace->get_position(), Vector2(100, 100)) << "it doesn't jump to the pointer";
	// On its way the pointer passes over the king, and Mouse Pick then names that card. The drag
	// must hold on to the ace that it began with instead of following the variable.
	point(Vector2(210, 90));
	point(Vector2(260, 80));
	EXPECT_EQ(ace->get_position(), Vector2(250, 90));
	EXPECT_EQ(king->get_position(), Vector2(200, 100));
	press(false);
	point(Vector2(400, 400));
	EXPECT_EQ(ace->get_position(), Vector2(250, 90));
	EXPECT_EQ(heard_by(table), (Words{"up", "down"}));
	EXPECT_EQ(heard(), Words());

	// A finger drags, too, and a card that is played meanwhile is gone.
	finger(0, Vector2(190, 120), true);
	run(2 * FRAME);
	// The finger took the king 10 left of its middle and 20 below, so at (90, 120) the card lies
	// at (100, 100).
	finger_to(0, Vector2(90, 120));
	run(FRAME);
	EXPECT_EQ(king->get_position(), Vector2(100, 100));
	memdelete(king);
	run(FRAME);
	finger(0, Vector2(90, 120), false);
	run(FRAME);
	// The card was freed in the middle of the drag, so there is nothing to drop, and no "down"
	// follows when the finger is lifted.
	EXPECT_EQ(heard_by(table), Words{"up"});
}

TEST_F(MouseKindsTest, TheTopOneOfTwoCardsIsDragged) {
	Node2D *lower = Object::cast_to<Node2D>(card("Lower", Vector2(300, 300)));
	Node2D *upper = Object::cast_to<Node2D>(card("Upper", Vector2(320, 300)));
	// Both cards cover x from 300 to 320, and the press at 310 falls on both. The machines are
	// started with the upper card first, the reverse of how the cards were added.
	for (Node2D *each : {upper, lower}) {
		play(Array::make(make(DRAG)), {}, each);
	}
	for (const int z : {0, 1}) {
		// At the same z index the card that was added later lies on top and is moved by 100 to
		// 420. With 1 the lower one comes to the top and goes to 400, while the other stays.
		lower->set_z_index(z);
		lower->set_position(Vector2(300, 300));
		upper->set_position(Vector2(320, 300));
		point(Vector2(310, 300));
		press();
		run(FRAME);
		point(Vector2(410, 300));
		press(false);
		EXPECT_EQ(lower->get_position().x, z ? 400 : 300);
		EXPECT_EQ(upper->get_position().x, z ? 320 : 420);
	}
}

TEST_F(MouseKindsTest, ACardIsCarriedOnInTheNextState) {
	Node2D *ace = Object::cast_to<Node2D>(card("Ace", Vector2(300, 300)));
	play_states(Array::make(state("Lying", Array::make(make(DRAG, {{"picked_up_event", "up"}})),
									Array::make(transition("up", "Held"))),
						state("Held", Array::make(make(DRAG, {{"dropped_event", "down"}})),
								Array::make(transition("down", "Lying")))),
			{}, ace);
	point(Vector2(310, 300));
	// The press leads from Lying to Held, whose own Drag begins with the button already down. It
	// has to take over the card and its offset of 10 without waiting for another press.
	press();
	run(FRAME);
	EXPECT_EQ(machine->get("current_state").stringify(), "Held");
	point(Vector2(410, 300));
	EXPECT_EQ(ace->get_position(), Vector2(400, 300));
	press(false);
	EXPECT_EQ(machine->get("current_state").stringify(), "Lying");
	point(Vector2(500, 300));
	EXPECT_EQ(ace->get_position(), Vector2(400, 300));

	// One that is only tapped comes down, too.
	click(Vector2(410, 300));
	run(FRAME);
	EXPECT_EQ(machine->get("current_state").stringify(), "Lying");
	EXPECT_EQ(heard(), (Words{"up", "down", "up", "down"}));
}

TEST_F(MouseKindsTest, ACardInALayerAboveTheGameIsDragged) {
	CanvasLayer *layer = add<CanvasLayer>("Layer");
	// The camera shifts the game by thousands of pixels, but a layer isn't moved by it. The card
	// must therefore be looked for where the layer shows it, not where the world would have it.
	add<Camera2D>("Camera")->set_position(Vector2(3000, 0));
	Area2D *ace = solid<Area2D>("Ace", Vector2(200, 200), rectangle(60, 90));
	// Without keeping its global place the card stays at (200, 200) in the layer's own
	// coordinates, which is also where it is on the screen.
	ace->reparent(layer, false);
	play(Array::make(make(DRAG, {{"picked_up_event", "up"}, {"dropped_event", "down"}})), {}, ace);
	run(0.1);
	point(Vector2(210, 210));
	press();
	run(FRAME);
	point(Vector2(260, 180));
	press(false);
	EXPECT_EQ(ace->get_position(), Vector2(250, 170));
	EXPECT_EQ(heard(), (Words{"up", "down"}));
	// Flicked, and let go in the same frame.
	press();
	run(FRAME);
	// No frame runs between this movement and letting go, so the last stretch has to be made up at
	// the release. The card was held at (10, 10) from its middle and ends at (350, 270).
	mouse_to(root, Vector2(360, 280));
	press(false);
	EXPECT_EQ(ace->get_position(), Vector2(350, 270));
}

TEST_F(MouseKindsTest, ACardThatIsLetGoInAPauseStaysWhereItWas) {
	Node2D *ace = Object::cast_to<Node2D>(card("Ace", Vector2(100, 100)));
	play(Array::make(make(DRAG)), {}, ace);
	const Ref<Resource> listens =
			make("SCEventOnInputAction", {{"input_action", "ui_cancel"}, {"event_name", "escape"}});
	// It has its turn after the card.
	play_states(Array::make(state("Playing", Array::make(listens), Array::make(transition("escape", "Paused"))),
			state("Paused", Array::make(make("SCPauseGameAction"), listens),
					Array::make(transition("escape", "Going On"))),
			state("Going On", Array::make(make("SCPauseGameAction", {{"what", 1}})),
					Array::make(transition("FINISHED", "Playing")))));
	const auto escape = [this] {
		key(KEY_ESCAPE, true);
		run(FRAME);
		key(KEY_ESCAPE, false);
		run(FRAME);
	};
	// In the pause the pointer goes on to (400, 300) while the card waits at (200, 100). If the
	// button was let go meanwhile, the drag is over and the card stays. If it is still held when
	// the game goes on, the card catches up with the pointer.
	for (const bool let_go : {true, false}) {
		ace->set_position(Vector2(100, 100));
		point(Vector2(100, 100));
		press();
		run(FRAME);
		point(Vector2(200, 100));
		escape();
		point(Vector2(400, 300));
		if (let_go) {
			press(false);
		}
		EXPECT_EQ(ace->get_position(), Vector2(200, 100));
		escape();
		EXPECT_EQ(ace->get_position(), let_go ? Vector2(200, 100) : Vector2(400, 300));
		// Ends the drag of the second round; in the first the button is up already.
		press(false);
	}
}

TEST_F(MouseKindsTest, OnlyWhatIsPressedIsPickedUp) {
	Node2D *ace = Object::cast_to<Node2D>(card("Ace", Vector2(100, 100)));
	for (const bool from_anywhere : {false, true}) {
		// The machine from the first round is still there in the second, but it moves nothing, as
		// the press is far from the card. The 10 pixels come from the new drag alone, which moves
		// the card by as much as the pointer moves and doesn't bring it under the pointer.
		play(Array::make(make(DRAG, {{"from_anywhere", from_anywhere}})), {}, ace);
		point(Vector2(300, 300));
		press();
		run(FRAME);
		point(Vector2(310, 300));
		EXPECT_EQ(ace->get_position(), Vector2(from_anywhere ? 110 : 100, 100));
		press(false);
	}
}

TEST_F(MouseKindsTest, ACrateFallsWhenItIsLetGo) {
	camera_above(20);
	RigidBody3D *crate = solid<RigidBody3D>("Crate", Vector3(0, 2, 0), box(Vector3(2, 2, 2)));
	crate->set_freeze_enabled(true);
	const Array drag = Array::make(make(DRAG, {{"dropped_event", "down"}}));
	// Two machines will carry the same crate. This one can be told to leave its state in the
	// middle of the drag, while the other drags until the button is let go.
	play_states(Array::make(state("Carrying", drag, Array::make(transition("Enough", "Done"))), state("Done", Array())),
			{}, crate);
	Node *first = machine;
	play(drag, {}, crate);
	point(middle());
	crate->set_freeze_enabled(false);
	press();
	// A body that physics still moved would fall out of the hand, so it is frozen while it is
	// carried.
	EXPECT_TRUE(crate->is_freeze_enabled());
	EXPECT_EQ(at_rest(crate, "freeze"), Variant(false))
			<< "so copies of it fall, and so does it when a saved game is loaded";
	point(middle() + Vector2(100, 0));
	// The crate follows the mouse to the right but keeps the height of 2 at which it was taken,
	// instead of being pulled down to the ground under the pointer.
	const Vector3 place = crate->get_position();
	EXPECT_GT(place.x, 1);
	EXPECT_NEAR(place.y, 2, 0.01);

	// Two carry it. The first to let go gives it back as it was before both.
	first->call("send_event", "Enough");
	EXPECT_EQ(heard_by(first), Words{"Enough"}) << "leaving the state drops it without a word";
	EXPECT_FALSE(crate->is_freeze_enabled());
	// One of the two found the crate already frozen by the other. If it gave that back as the
	// state from before, the crate would hang in the air, so this second release must leave it
	// falling.
	press(false);
	EXPECT_EQ(heard(), Words{"down"});
	EXPECT_FALSE(crate->is_freeze_enabled());
	run(0.5);
	EXPECT_LT(crate->get_position().y, 1.5f);
}

// ---- Clicking to move ----

class ClickToMoveTest : public MouseKindsTest {
protected:
	// Set by play_hero() or by the test itself, and needed by walk() and is_near(). Tests with a
	// body use Move Character instead and leave this null.
	Node2D *hero = nullptr;

	/// A hero who walks 300 pixels a second by the keys and by clicks.
	void play_hero(const Settings &p_settings = {}) {
		hero = add<Node2D>("Hero");
		const Ref<Resource> click = make(CLICK, {{"stop_within", 4}, {"reach", 40}, {"arrived_event", "arrived"}});
		for (const auto &[name, value] : p_settings) {
			click->set(name, value);
		}
		// The keys come first in the state and write "way" on each frame, also when none is
		// pressed. Click To Move shares the variable and has its turn after them, so it can put
		// its own direction there while the keys are idle and give way when they are not.
		const Ref<Resource> keys = make("SCGetInputVectorAction",
				{{"left_action", "Key: A"}, {"right_action", "Key: D"}, {"up_action", "Key: W"},
						{"down_action", "Key: S"}, {"store_in", "way"}});
		play(Array::make(keys, click), {{"way", Vector2()}}, hero);
	}
	void walk(double p_seconds) {
		// Counts frame by frame and stops at half a frame, so that rounding errors in the many
		// subtractions don't add or drop a step. Each step moves the hero by hand, without
		// physics: 0.1 s in a direction of length 1 is 30 pixels.
		for (double left = p_seconds; left > FRAME / 2; left -= FRAME) {
			run(FRAME);
			hero->set_position(hero->get_position() + Vector2(value("way")) * (float)(300 * FRAME));
		}
	}
	bool is_near(const Vector2 &p_place, float p_distance = 5) const {
		return hero->get_position().distance_to(p_place) <= p_distance;
	}

	/// A floor that is still to be baked, around what lies below it then.
	NavigationRegion2D *add_room(float p_width = 600) {
		Ref<NavigationPolygon> ground;
		ground.instantiate();
		// An outline alone isn't walkable. The test first puts walls and furniture under the room
		// and then bakes it, so that they are cut out of the ground.
		ground->add_outline(
				PackedVector2Array{Vector2(0, 0), Vector2(p_width, 0), Vector2(p_width, 400), Vector2(0, 400)});
		NavigationRegion2D *room = add<NavigationRegion2D>("Room");
		room->set_navigation_polygon(ground);
		return room;
	}
	/// A body that clicks lead to what is to be used.
	CharacterBody2D *play_user(const Vector2 &p_place, double p_reach) {
		CharacterBody2D *walker = solid<CharacterBody2D>("Walker", p_place, rectangle(16, 16));
		// Click To Move writes the direction, and Move Character behind it walks with it in the
		// same state. The 8 matches the collision layer of things to use, and p_reach says from
		// how far they can be used.
		play(Array::make(make(CLICK, {{"uses", 8}, {"reach", p_reach}, {"stop_within", 4}}),
					 make("SCMoveCharacterAction", {{"direction_variable", "way"}, {"speed", 300}, {"falls", false}})),
				{{"way", Vector2()}}, walker);
		return walker;
	}
};

TEST_F(ClickToMoveTest, AHeroWalksWhereTheGroundIsClicked) {
	play_hero();
	click(Vector2(200, 0));
	EXPECT_EQ(value("way"), Variant(Vector2(1, 0)));
	// At 300 pixels a second the 200 are done well within the time, and the rest of it shows that
	// he stops and says "arrived" once.
	walk(1);
	EXPECT_TRUE(is_near(Vector2(200, 0)));
	EXPECT_EQ(value("way"), Variant(Vector2()));
	EXPECT_EQ(heard(), Words{"arrived"});

	// A finger leads him, too. Held on, it takes him along, and says so only when he has walked.
	finger(0, Vector2(200, 60), true);
	walk(1);
	EXPECT_EQ(heard(), Words{"arrived"});
	finger_to(0, Vector2(200, 160));
	// The finger was never lifted, so moving it is enough to set him going again. He arrives a
	// second time, and again says so once, although the finger stays down.
	walk(1);
	EXPECT_TRUE(is_near(Vector2(200, 160)));
	EXPECT_EQ(heard(), Words{"arrived"});
	finger(0, Vector2(200, 160), false);

	// A key takes over at once, and the click is forgotten.
	click(Vector2(500, 160));
	walk(0.1);
	key(KEY_S, true);
	run(FRAME);
	EXPECT_EQ(value("way"), Variant(Vector2(0, 1)));
	key(KEY_S, false);
	run(FRAME);
	// If the click were only set aside for the key, he would turn back towards (500, 160) now. He
	// stands instead, and no "arrived" is sent.
	EXPECT_EQ(value("way"), Variant(Vector2()));
	EXPECT_EQ(heard(), Words());
}

TEST_F(ClickToMoveTest, ABackgroundThatTakesTheClicksIsPointedOut) {
	const Vector2 view = root->get_visible_rect().size;
	CanvasLayer *layer = add<CanvasLayer>("Layer");
	Node2D *room = add<Node2D>("Room");
	const Ref<Resource> opens = make("SCSetVisibleAction", {{"node_path", NodePath("../Floor")}});
	// The warning is for a picture that lies over the whole view in the game itself and takes
	// clicks. A smaller one, one on a layer, one that a machine shows by its path, and one with a
	// button inside are taken for menus, which may well stop clicks.
	const struct {
		const char *what;
		Node *parent;
		Vector2 size;
		Array others;
		Control::MouseFilter filter;
		bool is_told, has_button = false;
	} cases[] = {
			{"the room's", room, view, Array(), Control::MOUSE_FILTER_STOP, true},
			{"one that passes clicks on, and goes beyond the view", room, view * 2, Array(), Control::MOUSE_FILTER_PASS,
					true},
			{"one that ignores them", room, view, Array(), Control::MOUSE_FILTER_IGNORE, false},
			{"a panel", room, view / 3, Array(), Control::MOUSE_FILTER_STOP, false},
			{"a menu's, on the screen", layer, view, Array(), Control::MOUSE_FILTER_STOP, false},
			{"a menu's, which a machine opens", room, view, Array::make(opens), Control::MOUSE_FILTER_STOP, false},
			{"a menu's, beside its button", room, view, Array(), Control::MOUSE_FILTER_STOP, false, true},
	};
	for (const auto &[what, parent, size, others, filter, is_told, has_button] : cases) {
		TextureRect *floor = add<TextureRect>("Floor", parent);
		floor->set_size(size);
		floor->set_mouse_filter(filter);
		if (has_button) {
			add<Button>("Close", floor);
		}
		Node *other = play(others, {}, room);
		play_hero();
		run(0.1);
		click(Vector2(50, 50));
		EXPECT_EQ(warnings,
				is_told ? Words{"Click To Move on Machine: Floor takes the clicks on the ground. If it is the "
								"background, "
								"set its Mouse Filter to Ignore, under Mouse in the inspector."}
						: Words{})
				<< what;
		warnings.clear();
		// Frees what the case has added, the hero with the machine inside him included, so that
		// the next case starts from the same room and layer.
		for (Node *each : {(Node *)floor, other, (Node *)hero}) {
			memdelete(each);
		}
	}
	// "Press to begin".
	Button *begin = add<Button>("Begin", room);
	// A button over the whole view is there to be clicked, so it isn't mistaken for the
	// background.
	begin->set_size(view);
	play_hero();
	run(0.1);
	click(Vector2(50, 50));
	EXPECT_EQ(warnings, Words{});
	memdelete(begin);
	memdelete(hero);
	// A script opens a menu later.
	play_hero();
	click(Vector2(50, 50));
	// The ground has already been clicked with success before this picture covers it, so it can't
	// be the background that was always in the way.
	add<TextureRect>("Menu")->set_size(view);
	run(0.1);
	click(Vector2(60, 50));
	EXPECT_EQ(warnings, Words{});
}

TEST_F(ClickToMoveTest, FingersThatPinchSendNobody) {
	hero = add<Node2D>("Hero");
	// Pinch would move the camera's zoom by default, and then places on the screen and in the game
	// would no longer agree.
	play(Array::make(make(CLICK), make("SCPinchAction", {{"zoom_the_camera", false}})), {{"way", Vector2()}}, hero);
	// With 1 the second finger moves 100 pixels and it is a pinch; with 0 it rests, and the first
	// finger leads him to (300, 0) as usual. The pinch comes first, while he is still at the
	// origin, far from that goal.
	for (const int pinches : {1, 0}) {
		finger(0, Vector2(300, 0), true);
		finger(1, Vector2(400, 0), true);
		walk(0.05);
		finger_to(1, Vector2(400 + 100 * (float)pinches, 0));
		walk(0.05);
		EXPECT_EQ(value("way"), Variant(Vector2(1 - (float)pinches, 0)));
		finger(1, Vector2(), false);
		// The second finger is gone, but the first is still down. After a pinch it must not turn
		// into an order to walk, so he stays away from (300, 0).
		walk(0.1);
		finger(0, Vector2(300, 0), false);
		walk(1);
		EXPECT_EQ(is_near(Vector2(300, 0), 50), pinches == 0);
	}
}

TEST_F(ClickToMoveTest, AClickOnWhatIsThereAlreadyCountsOnce) {
	solid<StaticBody2D>("Enemy", Vector2(30, 0), circle(10))->set_collision_layer(4);
	hero = add<Node2D>("Hero");
	const Ref<Resource> click = make(CLICK, {{"reach", 40}, {"stop_within", 4}, {"arrived_event", "arrived"}});
	// The first place is an enemy 30 away and within the reach of 40, the second the hero's own
	// place. Either is done without a step, so the event comes on the press, leads to Ticks and
	// back, and must not come again while the button is still held.
	for (const Vector2 &place : {Vector2(30, 0), Vector2()}) {
		play_states(counting(click, {"IN_REACH", "arrived"}), {{"ticks", 0}, {"way", Vector2()}}, hero);
		point(place);
		for (int times = 1; times <= 2; times++) {
			press();
			walk(0.2);
			press(false);
			EXPECT_EQ(value("ticks"), Variant(times)) << place.x;
		}
		memdelete(machine);
	}
	// Held on, the button leads him from there, too.
	play_states(counting(click, {"arrived"}), {{"ticks", 0}, {"way", Vector2()}}, hero);
	press();
	// The press at his own place counted once. Dragging the held button away gives him a way to
	// go, and arriving there counts a second time.
	point(Vector2(0, 100));
	walk(1);
	EXPECT_TRUE(is_near(Vector2(0, 100)));
	EXPECT_EQ(value("ticks"), Variant(2));
	press(false);
}

TEST_F(ClickToMoveTest, WhoIsLedAwayOnHisWayStandsAsHeComesBack) {
	hero = add<Node2D>("Hero");
	play_states(Array::make(state("Walks", Array::make(make(CLICK)), Array::make(transition("HURT", "Stunned"))),
						state("Stunned", Array(), Array::make(transition("Up", "Walks")))),
			{{"way", Vector2()}}, hero);
	const auto sets_out = [&] {
		click(hero->get_position() + Vector2(200, 0));
		walk(0.1);
		EXPECT_EQ(value("way"), Variant(Vector2(1, 0)));
	};
	sets_out();
	machine->call("send_event", "HURT");
	// Leaving the state doesn't clear the direction, as the next state may still want it. It is
	// cleared on coming back, since the old click no longer holds and he would otherwise run on
	// without a goal.
	EXPECT_EQ(value("way"), Variant(Vector2(1, 0))) << "a dash may ask for it";
	machine->call("send_event", "Up");
	walk(0.1);
	EXPECT_EQ(value("way"), Variant(Vector2()));
	// So does one who was saved on his way.
	sets_out();
	const Array states = machine->call("active_states");
	const Dictionary doing = machine->call("_core_doing");
	// The states are taken while he walks, he is led out of them, and then they are restored with
	// the old direction in the variable. He must stand afterwards, just as when he comes back by
	// an event.
	machine->call("send_event", "HURT");
	set_value("way", Vector2(1, 0));
	machine->call("_core_go_on", states, doing);
	walk(0.1);
	EXPECT_EQ(value("way"), Variant(Vector2()));
	sets_out();
}

TEST_F(ClickToMoveTest, WhoIsLedAwayWalksNoFurtherThanHeWasSent) {
	const Ref<Resource> alive = state("Alive",
			Array::make(
					make("SCMoveCharacterAction", {{"direction_variable", "way"}, {"speed", 300}, {"falls", false}})));
	// The moving is done in the outer state, which stays active when Walks gives way to Talks. The
	// direction thus goes on having an effect after the state that wrote it has been left.
	alive->set("sub_states",
			Array::make(state("Walks", Array::make(make(CLICK)), Array::make(transition("talk", "Talks"))),
					state("Talks", Array())));
	CharacterBody2D *walker = solid<CharacterBody2D>("Walker", Vector2(), rectangle(20, 20));
	play_states(Array::make(alive), {{"way", Vector2()}}, walker);
	click(Vector2(200, 0));
	run(0.2);
	machine->call("send_event", "talk");
	run(0.1);
	EXPECT_EQ(value("way"), Variant(Vector2(1, 0))) << "he may roll or jump on";
	// Nothing in Talks touches "way", and still he stops at 200, where the click had sent him, and
	// not somewhere beyond. Without that he would walk on for as long as he talks.
	run(2);
	EXPECT_EQ(value("way"), Variant(Vector2()));
	EXPECT_NEAR(walker->get_position().x, 200, 10);
}

TEST_F(ClickToMoveTest, AButtonOfTheInterfaceSendsNobodyBehindIt) {
	play_hero();
	Button *button = add<Button>("Pause");
	button->set_position(Vector2(300, 100));
	button->set_size(Vector2(80, 40));
	// The first round begins at the origin with no click before it. The second begins where a
	// click on the ground has brought him, at (60, 0), so a press on the button must not send him
	// off from there either.
	for (int clicks = 0; clicks < 2; clicks++) {
		point(Vector2(310, 110));
		press();
		walk(0.5);
		EXPECT_EQ(value("way"), Variant(Vector2()));
		EXPECT_TRUE(is_near(clicks ? Vector2(60, 0) : Vector2()));
		press(false);
		click(Vector2(60, 0));
		walk(0.5);
	}
	const auto hold = [&](const Vector2 &p_place) {
		finger(0, p_place, true);
		walk(0.5);
		finger(0, p_place, false);
	};
	hold(Vector2(310, 110));
	EXPECT_TRUE(is_near(Vector2(60, 0)));
	click(Vector2(200, 0));
	// A press on the interface isn't an order, but it doesn't cancel one either: he uses the half
	// second for the 140 pixels that are left.
	hold(Vector2(310, 110));
	EXPECT_TRUE(is_near(Vector2(200, 0))) << "he was on his way";
	click(Vector2(60, 0));
	walk(0.5);

	// The engine presses the mouse for a finger on a touch button, too, and that isn't over any control.
	TouchScreenButton *fire = add<TouchScreenButton>("Fire");
	fire->set_position(Vector2(300, 300));
	fire->set_shape(rectangle(100, 100));
	hold(Vector2(350, 350));
	EXPECT_TRUE(is_near(Vector2(60, 0)));
	click(Vector2(150, 0));
	hold(Vector2(350, 350));
	EXPECT_TRUE(is_near(Vector2(150, 0))) << "he was on his way";
	// One for each of the five clicks on the ground, also for the second one on (60, 0), where he
	// stood already. Neither button adds one.
	EXPECT_EQ(heard(), (Words{"arrived", "arrived", "arrived", "arrived", "arrived"}));
}

TEST_F(ClickToMoveTest, AHeroWalksRoundWalls) {
	// A U of ground round a wall.
	Ref<NavigationPolygon> ground;
	ground.instantiate();
	// Three rows of four points. The piece between x 100 and 200 above y 200 has no polygon, which
	// makes the wall, and the pieces share their corner points so that they join into one way
	// round below it.
	const Vector2 corners[] = {{0, 0}, {100, 0}, {200, 0}, {300, 0}, {0, 200}, {100, 200}, {200, 200}, {300, 200},
			{0, 300}, {100, 300}, {200, 300}, {300, 300}};
	PackedVector2Array vertices;
	for (const Vector2 &corner : corners) {
		vertices.push_back(corner);
	}
	ground->set_vertices(vertices);
	for (const auto &polygon :
			{PackedInt32Array{0, 1, 5, 4}, {4, 5, 9, 8}, {5, 6, 10, 9}, {6, 7, 11, 10}, {2, 3, 7, 6}}) {
		ground->add_polygon(polygon);
	}
	add<NavigationRegion2D>("Ground")->set_navigation_polygon(ground);
	// The map takes in a new region only with a physics step, and before that there would be no
	// way to find.
	physics();
	play_hero();
	hero->set_position(Vector2(50, 50));
	click(Vector2(250, 50));
	bool went_round = false;
	for (int steps = 0; steps < 30; steps++) {
		walk(0.1);
		const Vector2 place = hero->get_position();
		// Looks a little inside the wall's edges, so that cutting a corner by a few pixels isn't
		// counted. Going down past 185 is the proof that he took the way round.
		EXPECT_FALSE(place.x > 110 && place.x < 190 && place.y < 185) << "through the wall";
		went_round |= place.y > 185;
	}
	EXPECT_TRUE(went_round);
	EXPECT_TRUE(is_near(Vector2(250, 50)));
	EXPECT_EQ(heard(), Words{"arrived"});
}

/// As the editor makes walkers and rooms, and there are just as wide as each other at a corner.
TEST_F(ClickToMoveTest, ABoxIsntCaughtAtTheCornersOfATable) {
	NavigationRegion2D *room = add_room();
	// The table has to be under the room before the bake, or the mesh would lead straight through
	// it.
	solid<StaticBody2D>("Table", Vector2(300, 200), rectangle(200, 100))->reparent(room);
	room->bake_navigation_polygon(false);
	run(0.1);
	const auto put_walker = [&](float p_y) {
		CharacterBody2D *walker = solid<CharacterBody2D>("Walker", Vector2(100, p_y), rectangle(20, 20));
		// They pass through each other.
		walker->set_collision_layer(2);
		play(Array::make(make(CLICK, {{"stop_within", 3}}),
					 make("SCMoveCharacterAction", {{"direction_variable", "way"}, {"speed", 150}, {"falls", false}})),
				{{"way", Vector2()}}, walker);
		return walker;
	};
	// Start and goal lie on opposite sides of the table's middle line: with -40 he goes from y 160
	// to 240. He therefore has to pass the corners, where a box as wide as the gap can get stuck.
	for (const float beside : {-40, -20, 0, 20, 40}) {
		CharacterBody2D *walker = put_walker(200 + beside);
		const Vector2 goal(500, 200 - beside);
		click(goal);
		run(5);
		EXPECT_LT(walker->get_position().distance_to(goal), 5) << beside;
		memdelete(walker);
	}

	// Some of these pass a corner by a hair.
	std::vector<const CharacterBody2D *> walkers;
	for (float y = 140; y <= 260; y += 6) {
		walkers.push_back(put_walker(y));
	}
	click(Vector2(500, 240));
	std::vector<Vector2> went(walkers.size());
	int turns_back = 0;
	for (int frame = 0; frame < 150; frame++) {
		run(FRAME);
		for (size_t i = 0; i < walkers.size(); i++) {
			const Vector2 goes = walkers[i]->get_velocity().normalized();
			// Both are directions of length 1, so this counts a turn of more than about 107
			// degrees from one frame to the next. It starts from zero vectors, and a body that
			// stands gives one too, so neither setting out nor stopping counts.
			turns_back += goes.dot(went[i]) < -0.3f;
			went[i] = goes;
		}
	}
	EXPECT_EQ(turns_back, 0) << "on their way";
}

/// The mesh leads through the doorway, as nobody bakes it anew for each door.
TEST_F(ClickToMoveTest, NobodyTremblesBeforeAShutDoor) {
	NavigationRegion2D *house = add_room();
	for (const float y : {75, 325}) {
		solid<StaticBody2D>("Wall", Vector2(300, y), rectangle(16, 150))->reparent(house);
	}
	house->bake_navigation_polygon(false);
	// Made after the bake and outside the house, so the mesh knows nothing of it and still leads
	// through the gap between the walls.
	StaticBody2D *door = solid<StaticBody2D>("Door", Vector2(300, 200), rectangle(10, 100));
	run(0.1);
	const Vector2 goal(500, 100);
	const Ref<Resource> walk =
			make("SCMoveCharacterAction", {{"direction_variable", "way"}, {"speed", 200}, {"falls", false}});
	const Ref<Resource> navigate = make("SCNavigateToAction", {{"to", goal}, {"speed", 200}, {"falls", false}});
	// Both ways of walking have to pass: being led by clicks, and Navigate To, which needs an
	// agent on the walker. The click does nothing for the second.
	for (const bool is_led_by_clicks : {true, false}) {
		CharacterBody2D *walker = solid<CharacterBody2D>("Walker", Vector2(100, 250), rectangle(20, 20));
		if (!is_led_by_clicks) {
			add<NavigationAgent2D>("Agent", walker);
		}
		play(is_led_by_clicks ? Array::make(make(CLICK, {{"stop_within", 4}}), walk) : Array::make(navigate),
				{{"way", Vector2()}}, walker);
		click(goal);
		run(2);
		double trembled = 0;
		for (int frame = 0; frame < 60; frame++) {
			const Vector2 before = walker->get_position();
			run(FRAME);
			// Adds up the length of all steps, whichever way they go. The distance between start
			// and end would hide a walker who shakes back and forth on the spot.
			trembled += before.distance_to(walker->get_position());
		}
		EXPECT_LT(trembled, 10) << is_led_by_clicks;
		// The door's near side is at 295, and half the walker is 10 wide, so he should stand at
		// about 285 and not have given up on the way.
		EXPECT_GT(walker->get_position().x, 270) << is_led_by_clicks;

		// Without a layer the door no longer stops anybody. The walker sets off again by himself,
		// which shows that he was waiting and had not dropped his goal.
		door->set_collision_layer(0);
		run(3);
		EXPECT_LT(walker->get_position().distance_to(goal), 12) << is_led_by_clicks;
		door->set_collision_layer(1);
		memdelete(walker);
	}
}

TEST_F(ClickToMoveTest, WhoIsSentToWhereSomebodyStandsStopsBesideHim) {
	const Vector2 friends_place(300, 200);
	solid<CharacterBody2D>("Friend", friends_place, circle(10));
	for (const bool has_mesh : {false, true}) {
		if (has_mesh) {
			add_room()->bake_navigation_polygon(false);
		}
		// To the last one he gets from the other side.
		for (const float aside : {0, 3, 9}) {
			CharacterBody2D *walker = solid<CharacterBody2D>("Walker", Vector2(100, 130), circle(10));
			// Seen from above, even if somebody has just fallen in another test.
			walker->set_motion_mode(CharacterBody2D::MOTION_MODE_FLOATING);
			walker->set_wall_min_slide_angle(0);
			// Both have a radius of 10, so he can come no nearer than 20 to the friend's middle. A
			// goal 0 or 3 aside stays out of reach, and he must stop all the same. One 9 aside is
			// about 12.7 from the middle, so from the other side he gets within some 7.3, inside
			// the 9.6.
			play(Array::make(make(CLICK, {{"stop_within", 9.6}, {"arrived_event", "arrived"}}),
						 make("SCMoveCharacterAction",
								 {{"direction_variable", "way"}, {"speed", 200}, {"falls", false}})),
					{{"way", Vector2()}}, walker);
			const Vector2 goal = friends_place + Vector2(aside, aside);
			point(goal);
			press();
			run(3);
			EXPECT_EQ(value("way"), Variant(Vector2())) << has_mesh << aside;
			EXPECT_EQ(heard(), Words{"arrived"}) << has_mesh << aside << ": the button is still held";
			EXPECT_LT(walker->get_position().distance_to(goal), aside == 9 ? 9.7f : 25.0f) << has_mesh << aside;
			press(false);
			memdelete(walker);
		}
	}
}

TEST_F(ClickToMoveTest, AHeroWalksUpToThings) {
	play_hero({{"uses", 8}});
	StaticBody2D *enemy = solid<StaticBody2D>("Enemy", Vector2(200, 0), circle(20));
	enemy->set_collision_layer(4);
	Area2D *chest = solid<Area2D>("Chest", Vector2(200, 200), circle(20));
	chest->set_collision_layer(8);
	Node *hero_machine = machine;
	// The chest gets two machines, one that only listens and one that opens, because USED goes to
	// all machines of the thing that is used.
	play(Array(), {}, chest);
	Node *chest_machine = machine;
	const Node *lid = play_states(
			Array::make(state("Shut", Array(), Array::make(transition("USED", "Open"))), state("Open", Array())), {},
			chest);
	// heard(), value() and the like ask the member machine, so it has to point to the hero's
	// again.
	machine = hero_machine;

	click(Vector2(200, 0));
	EXPECT_EQ(value("target"), Variant(enemy));
	// The enemy moves off after the click. He follows it and stops 40 before its new place, which
	// is the reach, instead of walking to the spot that was clicked.
	enemy->set_position(Vector2(300, 0));
	walk(2);
	EXPECT_TRUE(is_near(Vector2(260, 0), 6)) << "it moved";
	EXPECT_EQ(heard(), Words{"IN_REACH"});

	click(Vector2(200, 200));
	walk(2);
	EXPECT_TRUE(is_near(Vector2(200, 200), 40));
	EXPECT_EQ(heard(), Words());
	EXPECT_EQ(value("target"), Variant(enemy)) << "only what can be struck is aimed at";
	const Words used = heard_by(chest_machine);
	ASSERT_EQ(used.size(), 1u);
	EXPECT_TRUE(used[0].starts_with("USED: ")) << "the walker comes with it";
	EXPECT_EQ(lid->get("current_state").stringify(), "Open") << "each machine hears it";

	click(Vector2(300, 0));
	walk(0.1);
	// With the target gone there is nothing left to walk to. He stops, and neither IN_REACH nor
	// "arrived" is sent.
	memdelete(enemy);
	walk(0.1);
	EXPECT_EQ(value("way"), Variant(Vector2()));
	EXPECT_EQ(heard(), Words());
}

TEST_F(ClickToMoveTest, WideThingsAreUsedFromTheirEdge) {
	// With a mesh, the way ends before he touches anything.
	for (const bool has_mesh : {false, true}) {
		StaticBody2D *wardrobe = solid<StaticBody2D>("Wardrobe", Vector2(300, 100), rectangle(200, 80));
		// 9 is 1 and 8 together: the wardrobe is solid to the walker, and it can be used.
		wardrobe->set_collision_layer(9);
		if (has_mesh) {
			NavigationRegion2D *room = add_room();
			wardrobe->reparent(room);
			room->bake_navigation_polygon(false);
			run(0.1);
		}
		play(Array(), {}, wardrobe);
		Node *door = machine;
		// The wardrobe is 80 deep, so its middle is 40 from its edge, and the reach is just 20.
		// Measured to the middle he could not use it from any side.
		CharacterBody2D *walker = play_user(Vector2(300, 300), 20);
		click(Vector2(300, 100));
		run(1.5);
		EXPECT_EQ(heard_by(door).size(), 1u) << has_mesh;
		EXPECT_EQ(value("way"), Variant(Vector2()));

		// He doesn't stop at its end, where he touches it first.
		walker->set_position(Vector2(150, 200));
		// Coming from the left he meets the corner at x 200 first and is near enough there. He
		// goes on past 250, towards the middle of the front, before he uses it.
		click(Vector2(300, 100));
		run(1.5);
		EXPECT_EQ(heard_by(door).size(), 1u) << has_mesh;
		EXPECT_GT(walker->get_position().x, 250) << has_mesh;

		// One who floats keeps a velocity where he runs into it.
		walker->set_motion_mode(CharacterBody2D::MOTION_MODE_FLOATING);
		walker->set_position(Vector2(280, 300));
		click(Vector2(300, 100));
		run(1.5);
		EXPECT_EQ(heard_by(door).size(), 1u) << has_mesh;
		memdelete(walker);
		memdelete(wardrobe);
	}
}

TEST_F(ClickToMoveTest, ThingsOnAWallAreUsedFromBelow) {
	Ref<NavigationPolygon> floor;
	floor.instantiate();
	floor->set_vertices(PackedVector2Array{Vector2(0, 210), Vector2(600, 210), Vector2(600, 400), Vector2(0, 400)});
	floor->add_polygon(PackedInt32Array{0, 1, 2, 3});
	solid<StaticBody2D>("Wall", Vector2(300, 100), rectangle(600, 200));
	for (const bool has_mesh : {false, true}) {
		if (has_mesh) {
			add<NavigationRegion2D>("Floor")->set_navigation_polygon(floor);
			run(0.1);
		}
		CharacterBody2D *walker = play_user(Vector2(300, 300), 40);
		Node *hero_machine = machine;
		for (const bool is_door : {true, false}) {
			// The door reaches down to y 200, where the wall ends and he can stand close to it.
			// The other thing ends at 150, some 50 above that, which is more than the reach of 40
			// leaves him.
			Area2D *thing = solid<Area2D>("Thing", Vector2(300, is_door ? 130 : 80), rectangle(60, 140));
			thing->set_collision_layer(8);
			play(Array(), {}, thing);
			click(thing->get_position());
			run(1);
			EXPECT_EQ(heard_by(machine).size(), is_door ? 1u : 0u) << has_mesh;
			// The advice comes just where a mesh shows that no place on the ground is near enough.
			// Without one he simply fails to use the thing.
			EXPECT_EQ(warnings,
					!is_door && has_mesh
							? Words{"Click To Move on Machine: nobody gets near enough to Thing to use it. Put the "
									"node on the floor, and only its picture and its shape where they are seen, or "
									"raise Reach."}
							: Words{});
			warnings.clear();
			memdelete(thing);
		}
		machine = hero_machine;
		memdelete(walker);
	}
}

TEST_F(ClickToMoveTest, NobodyWalksRoundATableThatHeStandsAt) {
	NavigationRegion2D *room = add_room(800);
	solid<StaticBody2D>("Wall", Vector2(500, 150), rectangle(10, 300))->reparent(room);
	StaticBody2D *table = solid<StaticBody2D>("Table", Vector2(250, 200), rectangle(200, 100));
	StaticBody2D *cupboard = solid<StaticBody2D>("Cupboard", Vector2(530, 100), rectangle(50, 100));
	for (StaticBody2D *thing : {table, cupboard}) {
		thing->reparent(room);
		thing->set_collision_layer(9);
	}
	room->bake_navigation_polygon(false);
	run(0.1);
	CharacterBody2D *walker = play_user(Vector2(), 30);
	const struct {
		StaticBody2D *thing;
		Vector2 from;
		double within;
	} cases[] = {{table, Vector2(250, 135), 10}, {table, Vector2(250, 265), 10}, {table, Vector2(135, 200), 10},
			{table, Vector2(365, 200), 10}, {cupboard, Vector2(480, 100), 1000}};
	for (const auto &[thing, from, within] : cases) {
		Node *hero_machine = machine;
		play(Array(), {}, thing);
		Node *used = machine;
		machine = hero_machine;
		walker->set_position(from);
		click(thing->get_position());
		run(3);
		EXPECT_EQ(heard_by(used).size(), 1u) << from.x << " " << from.y;
		EXPECT_LE(walker->get_position().distance_to(from), within) << from.x << " " << from.y;
		memdelete(used);
	}
	EXPECT_GT(walker->get_position().x, 510) << "not through the wall";
}

TEST_F(ClickToMoveTest, In3DHeightDoesNotCount) {
	camera_above(20);
	Node3D *knight = add<Node3D>("Knight");
	// He stands 1 above the ground that is clicked. A direction that took height into account
	// would point downwards, and a click right under him would leave him 1 short of arriving.
	knight->set_position(Vector3(0, 1, 0));
	play(Array::make(make(CLICK, {{"arrived_event", "arrived"}})), {{"way", Vector3()}}, knight);
	click(middle() + Vector2(100, 0));
	EXPECT_LT(Vector3(value("way")).distance_to(Vector3(1, 0, 0)), 0.001f);
	set_value("way", Vector3());
	click(middle());
	EXPECT_EQ(heard(), Words{"arrived"});
}

/// Clicked to a place in 3D, over a level that the engine itself has baked.
class ClickToMove3DTest : public ClickToMoveTest {
protected:
	void build(const std::vector<std::pair<Vector3, Vector3>> &p_walls) {
		NavigationRegion3D *region = add<NavigationRegion3D>("Region");
		Ref<NavigationMesh> mesh;
		mesh.instantiate();
		// The mesh is made from the bodies' shapes, so what stops the knight is also what it leads
		// round. Floor and walls must be under the region before the bake, and the bake runs
		// without a thread, so the mesh is complete when the call returns.
		mesh->set_parsed_geometry_type(NavigationMesh::PARSED_GEOMETRY_STATIC_COLLIDERS);
		region->set_navigation_mesh(mesh);
		solid<StaticBody3D>("Floor", Vector3(0, -0.5f, 0), box(Vector3(40, 1, 40)))->reparent(region);
		for (const auto &[place, size] : p_walls) {
			solid<StaticBody3D>("Wall", place, box(size))->reparent(region);
		}
		region->bake_navigation_mesh(false);
		camera_above(30);
		run(0.1);
	}
	/// At the origin.
	CharacterBody3D *put_knight(
			double p_speed, double p_within, const Ref<Shape3D> &p_shape = stage::round<SphereShape3D>(0.4f)) {
		CharacterBody3D *knight = add<CharacterBody3D>("Knight");
		CollisionShape3D *shape = memnew(CollisionShape3D);
		shape->set_shape(p_shape);
		// Lifts the sphere by its radius, so that the knight's own origin is at his feet, on the
		// floor.
		shape->set_position(Vector3(0, 0.4f, 0));
		knight->add_child(shape);
		knight->set_collision_layer(2);
		play(Array::make(make(CLICK, {{"stop_within", p_within}, {"arrived_event", "arrived"}, {"targets", 4}}),
					 make("SCMoveCharacterAction", {{"direction_variable", "way"}, {"speed", p_speed}})),
				{{"way", Vector3()}}, knight);
		run(0.1);
		return knight;
	}
	/// Where a hero from the origin is when he says that he has arrived.
	Vector3 walk_to(const Vector3 &p_goal, double p_speed, double p_within,
			const Ref<Shape3D> &p_shape = stage::round<SphereShape3D>(0.4f)) {
		CharacterBody3D *knight = put_knight(p_speed, p_within, p_shape);
		// Clicks happen on the screen, so the place is turned into the pixel that shows it. With
		// the camera high above, that pixel's ray falls on the floor at the goal.
		click(root->get_camera_3d()->unproject_position(p_goal));
		Words all;
		// The time allowed covers 40 m at the given speed, so slow and fast knights get the same
		// distance to walk in.
		for (double left = 40 / p_speed; left > 0 && all.empty(); left -= 0.1) {
			run(0.1);
			all = heard();
		}
		// Another half second shows that he says it once and doesn't set out again. His place is
		// then copied before he is freed, and its height is dropped, as the goals lie at 0.
		run(0.5);
		EXPECT_EQ(all, Words{"arrived"});
		EXPECT_EQ(heard(), Words());
		const Vector3 place = knight->get_position();
		memdelete(knight);
		return Vector3(place.x, 0, place.z);
	}
};

TEST_F(ClickToMove3DTest, AKnightWalksRoundAWall) {
	build({{Vector3(2.5f, 1, 0), Vector3(1, 2, 12)}});
	// At 8 m a second and 60 steps a second he covers about 0.13 in one step, more than the
	// smallest stop_within of 0.1. He must not overshoot and turn back again and again because of
	// that.
	for (const double speed : {1.5, 4.0, 8.0}) {
		for (const double within : {0.1, 0.3, 1.0}) {
			const Vector3 goal(5, 0, 0);
			EXPECT_LT(walk_to(goal, speed, within).distance_to(goal), within + 0.25) << speed << " " << within;
		}
	}
}

/// One is as wide as the mesh has it, the other a little wider.
TEST_F(ClickToMove3DTest, ABoxIsntCaughtAtTheCornersOfATable) {
	build({{Vector3(3, 0.5f, 0.5f), Vector3(3, 1, 2)}});
	for (const float width : {1.0f, 1.4f}) {
		for (const Vector3 &goal : {Vector3(6, 0, 1), Vector3(5.5f, 0, -1), Vector3(5, 0, 3), Vector3(6, 0, 0)}) {
			const Vector3 place = walk_to(goal, 5, 0.3, box(Vector3(width, 0.8f, width)));
			EXPECT_LT(place.distance_to(goal), 0.5f) << width << " " << goal.x;
		}
	}
}

TEST_F(ClickToMove3DTest, WhoHasArrivedWalksAStepFurther) {
	build({});
	const CharacterBody3D *knight = put_knight(3, 0.3);
	// The second goal is only 0.5 further, little more than the 0.3 at which he counts as arrived.
	// If he took himself to be there already, he would stay near 2 and miss 2.5 by more than 0.35.
	for (const float x : {2.0f, 2.5f}) {
		click(root->get_camera_3d()->unproject_position(Vector3(x, 0, 0)));
		for (int frame = 0; frame < 120 && heard().empty(); frame++) {
			run(FRAME);
		}
		EXPECT_NEAR(knight->get_position().x, x, 0.35f);
	}
}

TEST_F(ClickToMove3DTest, TheStoneOnWhichAKnightStandsIsntInHisWay) {
	// There is no mesh here, so he looks for obstacles on the straight line himself. The stone
	// under his feet touches him all the time and must not count as one.
	solid<StaticBody3D>("Stone", Vector3(0, -0.5f, 0), box(Vector3(2, 1, 2)));
	camera_above(30);
	EXPECT_NEAR(walk_to(Vector3(0.8f, 0, 0), 2, 0.1).x, 0.8, 0.15);
}

TEST_F(ClickToMove3DTest, AKnightWalksUpToAClosedRoom) {
	// Four walls close the room round the goal at x 8, and no way leads in. The near wall begins
	// at 5.5, and the mesh keeps about half a metre from it, so his way ends near 5, and he counts
	// as arrived within 0.3 of that.
	build({{Vector3(6, 1, 0), Vector3(1, 2, 6)}, {Vector3(10, 1, 0), Vector3(1, 2, 6)},
			{Vector3(8, 1, 2.5f), Vector3(5, 2, 1)}, {Vector3(8, 1, -2.5f), Vector3(5, 2, 1)}});
	EXPECT_NEAR(walk_to(Vector3(8, 0, 0), 4, 0.3).x, 4.75, 0.1);
}

TEST_F(MouseKindsTest, OutsideOfTheTreeTheyWait) {
	Array all;
	for (const char *kind : {POSITION, MOTION, PICK, WARP, DRAG, CLICK}) {
		all.push_back(make(kind));
	}
	new_machine({{"states", Array::make(state("Playing", all))}});
	machine->set("initial_state", Array(machine->get("states"))[0]);
	// The machine is started before it is in the tree, where there is no viewport, mouse or camera
	// to ask. Nothing is compared: the actions just have to get through this and through the first
	// frame after they are added.
	machine->call("start");
	root->add_child(machine);
	run(FRAME);
}

} // namespace
