// The screen: fades over it, places on it and back in the world, what shows on it, and what its pointer is over.
#include "bodies_stage.h"
#include "kind_stage.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/color_rect.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/static_body3d.hpp>
#include <godot_cpp/classes/tween.hpp>

#include "sc_action.h"
#include "sc_native_actions.h"

using namespace stage;

// Plays fades, conversions between world and screen, and conditions on a small machine, then
// checks the cover, the variables, the events and the warnings they leave. Helpers build an
// action, playing it makes the current machine, and run() lets time pass before the result is
// read. The cover hangs under root and not under the machine, so it outlasts the machine that
// faded it, and a later fade in the same test starts from what it shows. The conversion tests feed
// a point from the screen back in and expect the first place again.
class ScreenTest : public WithBodies<KindStage> {
protected:
	static constexpr const char *FADE = "SCFadeScreenAction", *TO_SCREEN = "SCWorldToScreenAction",
								*TO_WORLD = "SCScreenToWorldAction", *SHOWS = "SCOnScreenCondition",
								*OVER_UI = "SCPointerOverUiCondition";
	// The values go to the action as plain numbers, so the order counts: OUT is 0 and IN is 1.
	enum Fade { OUT, IN };
	enum Where { A_NODE, A_PLACE };
	enum Depth { Z_DEPTH, GROUND, INTERSECT_RAY };
	// The size of the window in pixels. Expected points are worked out from it, such as its middle
	// at (576, 324).
	const Vector2 size = Vector2(1152, 648);

	// ---- Fades ----

	/// Fades and then sends "done".
	void fade(Fade p_fade, double p_seconds, const Color &p_colour = Color(0, 0, 0)) {
		// The second state is entered when the first has finished, so hearing "done" proves that
		// the fade told its state it was over.
		play_states(Array::make(state("Fading", Array::make(faded(p_fade, p_seconds, p_colour)),
										Array::make(transition("FINISHED", "Done"))),
				state("Done", Array::make(make("SCSendEventAction", {{"event_name", "done"}})))));
	}
	static Ref<Resource> faded(Fade p_fade, double p_seconds, const Color &p_colour = Color(0, 0, 0)) {
		return make(FADE, {{"fade", p_fade}, {"fade_seconds", p_seconds}, {"fade_colour", p_colour}});
	}
	// Gives null as long as no fade has made the layer. It is looked up by name right under root,
	// whichever machine made it.
	CanvasLayer *layer() const {
		return Object::cast_to<CanvasLayer>(root->get_node_or_null(NodePath("TallowMereScreenFade")));
	}
	// The alpha tells how far the screen is covered: 0 is clear and 1 is fully covered. The layer
	// isn't checked for null, so a fade has to come first.
	Color cover() const { return Object::cast_to<ColorRect>(layer()->get_child(0))->get_color(); }
	// Compares the whole list, so a "done" that was sent twice fails as well.
	bool is_done() { return heard() == Words{"done"}; }

	// ---- Conditions ----

	bool asked(const char *p_condition, const Settings &p_settings = {}) {
		// The answer starts as false, so a true can come only from the condition. A false alone
		// doesn't prove that something was stored.
		return after("SCCheckAction", {{"condition", make(p_condition, p_settings)}, {"store_in", "answer"}},
				{{"answer", false}}, "answer");
	}
	bool shows(const char *p_path, double p_margin = 0) {
		return asked(SHOWS, {{"node_path", NodePath(p_path)}, {"margin", p_margin}});
	}
	// Sends a real mouse motion through root, because the viewport works out which control is
	// hovered from its input.
	void point_at(const Vector2 &p_place) {
		Ref<InputEventMouseMotion> motion;
		motion.instantiate();
		motion->set_position(p_place);
		root->push_input(motion);
	}

	// The pitch is in degrees: a positive one looks up and a negative one looks down.
	Camera3D *camera_at(const Vector3 &p_place, double p_pitch = 0) {
		Camera3D *camera = add<Camera3D>("Eye");
		camera->set_position(p_place);
		camera->set_rotation(Vector3((float)Math::deg_to_rad(p_pitch), 0, 0));
		return camera;
	}
};

TEST_F(ScreenTest, TheirLines) {
	// A fade of 0 s leaves out its time, the alpha of a colour is not told, and a margin as small
	// as 0.000001 reads like none.
	expect_summaries({
			{FADE, {}, "Fade the screen out to black over 1 s"},
			{FADE, {{"fade", IN}, {"fade_seconds", 0}}, "Fade the screen in"},
			{FADE, {{"fade_colour", Color(1, 1, 1)}, {"fade_seconds", 0}}, "Fade the screen out to white"},
			{FADE, {{"fade_colour", Color(1, 0, 0)}, {"fade_seconds", 0}}, "Fade the screen out to #ff0000"},
			{FADE, {{"fade_colour", Color(0, 0, 0, 0.5)}, {"fade_seconds", 0}}, "Fade the screen out to #000000"},
			{TO_SCREEN, {}, "point = where Self is on the screen"},
			{TO_SCREEN, {{"where", A_PLACE}, {"place", Vector2(1, 2)}}, "point = where (1, 2) is on the screen"},
			{TO_WORLD, {{"screen_point", Vector2(3, 4)}}, "place = the world under (3, 4) on the screen"},
			{SHOWS, {}, "Self is on the screen"},
			{SHOWS, {{"margin", 0.000001}}, "Self is on the screen"},
			{SHOWS, {{"margin", -0.25}, {"node_path", NodePath("../Foe")}}, "Foe is on the screen, give or take -0.25"},
			{OVER_UI, {}, "The pointer is over UI"},
	});
	// Each line lists the settings that are shown for the given choice. With no depth chosen
	// ground_height is among them, and a ray shows it too, because the ground is what it falls
	// back on.
	expect_shown({
			{TO_SCREEN, {}, "where node_path store_in store_in_front_in store_inside_screen_in"},
			{TO_SCREEN, {{"where", A_PLACE}}, "where place store_in store_in_front_in store_inside_screen_in"},
			{TO_WORLD, {}, "screen_point store_in depth ground_height"},
			{TO_WORLD, {{"depth", Z_DEPTH}}, "screen_point store_in depth z_depth"},
			{TO_WORLD, {{"depth", INTERSECT_RAY}}, "screen_point store_in depth ground_height layers"},
	});
	// In 2D there is no depth to choose. The switch is static and would outlast this test, so it
	// is set to -1 again below.
	SCMachineAction::set_shown_on_2d(1);
	expect_shown({{TO_WORLD, {}, "screen_point store_in"}});
	SCMachineAction::set_shown_on_2d(-1);
}

TEST_F(ScreenTest, WhatTheyComplainAbout) {
	// Plain is a bare Node with no position. Hill has one, but its complaint needs a world without
	// a camera, so the camera is added only after this batch.
	add("Plain");
	add<Node3D>("Hill");
	const Variant plain = NodePath("/root/Plain"), hill = NodePath("/root/Hill");
	expect_complaints({
			{FADE, {{"fade_seconds", -2}}, "Fade Screen on Machine has Fade Seconds set to -2."},
			{TO_SCREEN, {{"node_path", NodePath("Nowhere")}, {"run_mode", 0}},
					"World To Screen on Machine: there is no node to find on the screen."},
			{TO_SCREEN, {{"node_path", plain}, {"run_mode", 0}},
					"World To Screen on Machine: Plain is a Node, which has no place in the world."},
			{TO_SCREEN, {{"node_path", hill}, {"run_mode", 0}},
					"World To Screen on Machine: there is no Camera3D showing the game"},
			{TO_SCREEN, {{"where", A_PLACE}, {"run_mode", 0}, {"store_in", "number"}},
					"World To Screen on Machine: number holds a float, and this gives a Vector2, so it was not "
					"changed. Store it in a variable that holds a Vector2.",
					{{"number", 1.5}}},
			{TO_WORLD, {{"store_in", ""}, {"run_mode", 0}},
					"Screen To World on Machine has no variable to put the place in."},
	});
	// The camera stands at height 2 and looks up by 45 degrees. The line through the middle of the
	// screen climbs from there and never comes down to 0.5.
	camera_at(Vector3(0, 2, 0), 45);
	expect_complaints({{TO_WORLD, {{"screen_point", size / 2}, {"ground_height", 0.5}, {"run_mode", 0}},
			"Screen To World on Machine: the line from the camera through (576, 324) never meets the flat ground at "
			"height 0.5, because the camera looks away from it, so place is left as it was."}});

	// Every frame, and said once.
	warnings.clear();
	play(Array::make(make(TO_SCREEN, {{"node_path", plain}}), make(TO_WORLD, {{"screen_point", size / 2}})));
	run(0.2);
	// One from each of the two actions, however many frames have failed by now.
	EXPECT_EQ(warnings.size(), 2u);
}

// ---- Fade Screen ----

TEST_F(ScreenTest, TheScreenFadesOutAndInAgainInRealSeconds) {
	for (const bool slowed : {false, true}) {
		// A pause menu, or slow motion; neither holds a fade up.
		fade(OUT, 1);
		// The first round pauses the tree at normal speed, the second runs unpaused at a tenth of
		// the speed.
		tree->set_pause(!slowed);
		Engine::get_singleton()->set_time_scale(slowed ? 0.1 : 1);
		run(0.5);
		// Half of the 1 s has passed in real time. Had the fade followed the slowed time, the
		// alpha would be near 0.05.
		EXPECT_NEAR(cover().a, 0.5, 0.03);
		EXPECT_FALSE(is_done());
		// Together with the 0.5 s before, this is 1.05 s, just past the end.
		run(0.55);
		EXPECT_EQ(cover(), Color(0, 0, 0, 1));
		tree->set_pause(false);
		run(0.05);
		EXPECT_TRUE(is_done());
		// The next scene begins.
		memdelete(machine);
		run(0.1);
		EXPECT_TRUE(layer()->is_visible());
		EXPECT_EQ(cover(), Color(0, 0, 0, 1));

		// The red is there to be ignored: the screen is still covered in black, and a fade in only
		// takes the cover away.
		fade(IN, 0.5, Color(1, 0, 0));
		run(0.25);
		EXPECT_NEAR(cover().a, 0.5, 0.05);
		EXPECT_EQ(cover().r, 0) << "a covered screen keeps its colour";
		run(0.35);
		EXPECT_TRUE(is_done());
		EXPECT_FALSE(layer()->is_visible());
		// What a fade notes on the layer while it runs has to be gone when it is over.
		EXPECT_TRUE(layer()->get_meta_list().is_empty());
		memdelete(machine);
	}
}

// Who dies may be switched off, and is still to lead to his game over.
TEST_F(ScreenTest, WhoeverIsHeldHearsThatItIsOver) {
	for (const bool is_paused : {false, true}) {
		fade(OUT, 0.2);
		run(0.1);
		tree->set_pause(is_paused);
		// One round holds the machine through the paused tree, the other disables the machine
		// itself while the tree runs on.
		machine->set("process_mode", is_paused ? Node::PROCESS_MODE_INHERIT : Node::PROCESS_MODE_DISABLED);
		EXPECT_FALSE(is_done()) << is_paused;
		// That makes 0.4 s for a fade of 0.2 s, and the machine is still held when it has to hear
		// of the end.
		run(0.3);
		EXPECT_TRUE(is_done()) << is_paused;
		tree->set_pause(false);
		// Clears the cover at once, so that the next round fades out from a clear screen again.
		fade(IN, 0);
	}
}

TEST_F(ScreenTest, AFadeInOfAClearScreenBeginsCoveredAndLetsClicksThrough) {
	fade(IN, 1, Color(1, 1, 1));
	idle();
	// There was no cover to keep its colour, so the colour of the action is used, and the alpha
	// starts at full instead of jumping from clear.
	EXPECT_EQ(cover().r, 1);
	EXPECT_GT(cover().a, 0.95);
	EXPECT_EQ(Object::cast_to<Control>(layer()->get_child(0))->get_size(), size);
	Button *button = add<Button>("Button");
	button->set_size(Vector2(50, 50));
	point_at(Vector2(20, 20));
	// The cover spans the whole window at this moment, so the button is hovered only if the cover
	// lets the mouse through.
	EXPECT_EQ(root->gui_get_hovered_control(), button);
}

// The machine goes after 0.2 s of a 0.5 s fade. A fade that depended on it would leave the screen
// half covered for good.
TEST_F(ScreenTest, AFadeGoesToItsEndAfterItsMachineIsGone) {
	fade(IN, 0.5);
	run(0.2);
	memdelete(machine);
	run(0.4);
	EXPECT_EQ(cover().a, 0);
	EXPECT_FALSE(layer()->is_visible());
}

TEST_F(ScreenTest, WithoutATimeTheScreenChangesAtOnce) {
	// Each way comes with whether the screen is covered at the end. The flag also serves as the
	// expected alpha, 1 or 0, so the 0.3 of the colour must have no effect.
	for (const auto &[way, covered] : {std::pair(OUT, true), {IN, false}}) {
		fade(way, 0, Color(1, 0, 0, 0.3));
		// Asked before a frame has run: with no time to wait for, the machine goes through both
		// states while it starts.
		EXPECT_TRUE(is_done());
		idle();
		EXPECT_EQ(cover(), Color(1, 0, 0, covered));
		EXPECT_EQ(layer()->is_visible(), covered);
		memdelete(machine);
	}
	// These actions are never played, so the answer comes from their settings alone.
	EXPECT_TRUE(faded(OUT, 0)->call("finishes_as_it_starts"));
	EXPECT_FALSE(faded(OUT, 1)->call("finishes_as_it_starts"));
}

TEST_F(ScreenTest, ANewerFadeTakesOverFromTheColourThatShows) {
	fade(OUT, 1);
	run(0.5);
	Node *const older = machine;
	fade(OUT, 1, Color(1, 1, 1));
	// The older machine is let go as soon as it is replaced. Without that it would wait for a fade
	// that never comes to its end.
	EXPECT_EQ(heard_by(older), Words{"done"});
	idle();
	// The older tween has to be gone, or two would write to the same colour.
	EXPECT_EQ(tree->get_processed_tweens().size(), 1);
	// The new fade starts from what shows, black at about half, and not from a clear screen or
	// from white.
	EXPECT_NEAR(cover().a, 0.5, 0.05);
	EXPECT_LT(cover().r, 0.05);
	run(1);
	EXPECT_EQ(cover(), Color(1, 1, 1, 1));
	EXPECT_TRUE(is_done());

	// A covered one turns from colour to colour.
	fade(OUT, 1);
	run(0.5);
	// The alpha stays at 1 while the red goes from 1 to 0, so halfway it is 0.5 and the game never
	// shows through.
	EXPECT_EQ(cover().a, 1);
	EXPECT_NEAR(cover().r, 0.5, 0.05);
}

TEST_F(ScreenTest, OfTwoFadesInOneStateTheSecondCounts) {
	play_states(Array::make(state("Fading", Array::make(faded(OUT, 0.1), faded(OUT, 0.5, Color(1, 1, 1))),
									Array::make(transition("FINISHED", "Done"))),
			state("Done", Array::make(make("SCSendEventAction", {{"event_name", "done"}})))));
	// The first fade would have been over at 0.1 s. Still not being done at 0.4 s shows that the
	// state waits for the second, which ends at 0.5 s.
	run(0.4);
	EXPECT_FALSE(is_done());
	run(0.2);
	EXPECT_TRUE(is_done());
	EXPECT_EQ(cover(), Color(1, 1, 1));
}

// Two machines fade out and in without end and keep taking the screen from each other. A fade that
// is replaced has to finish its action, or its machine would be stuck in that state.
TEST_F(ScreenTest, MachinesThatOnlyFadeNeitherStopNorWait) {
	const auto start = [this] {
		play_states(Array::make(state("Out", Array::make(faded(OUT, 0.5)), Array::make(transition("FINISHED", "In"))),
				state("In", Array::make(faded(IN, 0.3)), Array::make(transition("FINISHED", "Out")))));
		return machine;
	};
	// How many frames the second machine starts after the first, so that the takeovers fall at
	// different moments of a fade.
	for (const int frames_apart : {0, 1, 7, 29, 30, 31, 48, 100}) {
		// The comma lets the frames pass between the two starts: a braced list is worked out from
		// left to right, so the first machine already runs by then.
		Node *const machines[] = {start(), (run(frames_apart * FRAME), start())};
		run(0.5);
		int changes[2] = {};
		String before[2];
		for (int frame = 0; frame < 120; frame++) {
			run(FRAME);
			// Looked at in each frame, so neither a gap without a fade nor two fades at once can
			// slip through.
			ASSERT_EQ(tree->get_processed_tweens().size(), 1) << frames_apart;
			for (int i = 0; i < 2; i++) {
				const String now = machines[i]->get("current_state").stringify();
				// The exchange keeps the new state and gives back the old one. The text before the
				// first frame is empty, so that frame counts as a change too, and more than 2
				// means at least two real ones.
				changes[i] += now != std::exchange(before[i], now);
			}
		}
		EXPECT_GT(changes[0], 2) << frames_apart;
		EXPECT_GT(changes[1], 2) << frames_apart;
		memdelete(machines[0]);
		memdelete(machines[1]);
	}
	EXPECT_TRUE(warnings.empty()) << warnings[0];
	// All the machines above have to share one layer instead of adding one each.
	int layers = 0;
	for (const Variant &child : Array(root->get_children())) {
		layers += Object::cast_to<CanvasLayer>(child) != nullptr;
	}
	EXPECT_EQ(layers, 1);
}

// ---- World To Screen, Screen To World ----

TEST_F(ScreenTest, APlaceGoesToTheScreenAndBackIn2D) {
	Node2D *hero = add<Node2D>("Hero");
	hero->set_position(Vector2(200, -50));
	Camera2D *camera = add<Camera2D>("Camera");
	camera->set_position(Vector2(100, 50));
	// A Camera2D ignores its rotation unless told otherwise, and then the turn of 0.6 would not be
	// tested.
	camera->set_ignore_rotation(false);
	camera->set_rotation(0.6);
	camera->set_zoom(Vector2(1.5, 1.5));
	// The camera needs a frame to pass its place, turn and zoom on to the viewport.
	idle();
	play(Array::make(make(TO_SCREEN, {{"store_in_front_in", "in_front"}, {"store_inside_screen_in", "inside"}}),
				 make(TO_SCREEN, {{"where", A_PLACE}, {"place", hero->get_position()}, {"store_in", "same"}})),
			{{"point", Vector2()}, {"in_front", 0}, {"inside", "?"}}, hero);
	const Vector2 seen = value("point");
	// Hero is (100, -100) from the camera, which the zoom makes (150, -150). The world turns
	// against the camera, by -0.6, and the middle of the screen is added: about (615, 116).
	EXPECT_TRUE(seen.is_equal_approx(size / 2 + (Vector2(100, -100) * 1.5).rotated(-0.6))) << seen.x << " " << seen.y;
	EXPECT_TRUE(seen.is_equal_approx(value("same")));
	// The same yes is stored as what each variable holds, 1 in a number and "true" in a text.
	expect_same(value("in_front"), 1, "a yes in an int");
	expect_same(value("inside"), "true", "a yes in a text");
	play(Array::make(make(TO_WORLD, {{"screen_point", seen}})), {{"place", Vector3(9, 9, 9)}}, hero);
	const Vector3 back = value("place");
	// The variable started at (9, 9, 9), so the 0 in z has been written and not just left there.
	EXPECT_LT(back.distance_to(Vector3(200, -50, 0)), 0.01);
}

TEST_F(ScreenTest, APlaceGoesToTheScreenAndBackIn3D) {
	Camera3D *camera = camera_at(Vector3(1, 5, 8), -30);
	Node3D *hero = add<Node3D>("Hero");
	const auto see = [&](const Vector3 &p_place) {
		hero->set_position(p_place);
		play(Array::make(make(TO_SCREEN,
					 {{"run_mode", 0}, {"store_in_front_in", "in_front"}, {"store_inside_screen_in", "inside"}})),
				{{"point", Vector2()}, {"in_front", false}, {"inside", false}}, hero);
	};
	// Takes the point from the machine that see() played. It then plays a new one that has only
	// "place", so see() has to come again before each call.
	const auto under = [&](Depth p_depth, const Settings &p_more = {}) -> Vector3 {
		const Ref<Resource> action = make(TO_WORLD, {{"screen_point", value("point")}, {"depth", p_depth}});
		for (const auto &[name, value] : p_more) {
			action->set(name, value);
		}
		play(Array::make(action), {{"place", Variant()}}, hero);
		return value("place");
	};
	const Vector3 place(2, 1, 3);
	see(place);
	EXPECT_EQ(value("in_front"), Variant(true));
	EXPECT_EQ(value("inside"), Variant(true));
	const Variant point = value("point");
	// The depth is measured along the way the camera looks, here about 6.33, and not along the
	// slanted line to the place, which is about 6.48 long.
	const double depth = -camera->get_camera_transform().xform_inv(place).z;
	EXPECT_LT(under(Z_DEPTH, {{"z_depth", depth}}).distance_to(place), 0.01);
	see(place);
	EXPECT_LT(under(GROUND, {{"ground_height", 1}}).distance_to(place), 0.01);

	// The line meets a crate before the ground, and without the crate's layer it doesn't.
	solid<StaticBody3D>("Crate", place, box(Vector3(1, 1, 1)));
	// The crate has to be known to the physics world before a ray can hit it.
	physics();
	see(place);
	const Vector3 hit = under(INTERSECT_RAY);
	// The crate is centred on the place and 1 wide, so its surface lies between 0.5 and about 0.87
	// from there. The limits leave a little room on both sides.
	EXPECT_GT(hit.distance_to(place), 0.4);
	EXPECT_LT(hit.distance_to(place), 0.9);
	see(place);
	// The ray misses the crate, which is not on that layer, and the ground at height 1 gives the
	// place instead.
	EXPECT_LT(under(INTERSECT_RAY, {{"layers", 2}, {"ground_height", 1}}).distance_to(place), 0.01);

	// Behind the camera it has a point all the same.
	see(Vector3(1, 5, 8) + (Vector3(1, 5, 8) - place));
	EXPECT_EQ(value("in_front"), Variant(false));
	EXPECT_EQ(value("inside"), Variant(false));
	EXPECT_LT(((Vector2)value("point")).distance_to(point), 0.1);
}

// ---- On Screen ----

TEST_F(ScreenTest, WhatIsOnTheScreenIn2D) {
	Node2D *thing = add<Node2D>("Thing");
	Control *panel = add<Control>("Panel");
	panel->set_size(Vector2(40, 20));
	struct Case {
		Vector2 place;
		double margin;
		bool shows;
	};
	// The left and top edges count as on the screen, the right and bottom ones don't. A margin of
	// 5 moves the left edge to -5, which takes in x = -5; one of -10 moves it to 10, which leaves
	// out x = 5.
	const Case cases[] = {{Vector2(), 0, true}, {Vector2(size.x, 5), 0, false}, {Vector2(5, size.y), 0, false},
			{Vector2(-5, 5), 0, false}, {Vector2(-5, 5), 5, true}, {Vector2(5, 50), -10, false},
			{Vector2(50, 50), -10, true}};
	for (const Case &each : cases) {
		thing->set_position(each.place);
		// A Control is judged by its middle, so the panel is moved back by half its size to have
		// its middle at the place.
		panel->set_position(each.place - panel->get_size() / 2);
		EXPECT_EQ(shows("/root/Thing", each.margin), each.shows) << "case " << &each - cases;
		EXPECT_EQ(shows("/root/Panel", each.margin), each.shows) << "case " << &each - cases;
	}
	Camera2D *camera = add<Camera2D>("Camera");
	camera->set_position(Vector2(5000, 0));
	// From here the screen shows about x = 4424 to 5576, so the thing at (50, 50) is out of sight.
	idle();
	EXPECT_FALSE(shows("/root/Thing"));
	thing->set_position(Vector2(5000, 0));
	EXPECT_TRUE(shows("/root/Thing"));
	thing->hide();
	EXPECT_FALSE(shows("/root/Thing"));
	EXPECT_TRUE(warnings.empty());
}

TEST_F(ScreenTest, WhatIsOnTheScreenIn3D) {
	Node3D *thing = add<Node3D>("Thing");
	play(Array::make(make("SCCheckAction",
				 {{"condition", make(SHOWS, {{"node_path", NodePath("/root/Thing")}})}, {"store_in", "answer"},
						 {"run_mode", EVERY_FRAME}})),
			{{"answer", true}});
	run(0.2);
	EXPECT_EQ(value("answer"), Variant(false));
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_TRUE(warnings[0].starts_with("On Screen on Machine: there is no Camera3D showing the game, so Thing is"));
	warnings.clear();
	memdelete(machine);

	Camera3D *camera = camera_at(Vector3());
	camera->set_far(100);
	struct Case {
		Vector3 place;
		double margin;
		bool shows;
	};
	// The camera sees as far as 100, so 101 is too far, until a margin of 2 carries it to 102. At
	// 10 ahead the view reaches less than 8 up, which leaves out 30, and a margin of -20 leaves
	// nothing there.
	const Case cases[] = {{Vector3(0, 0, -10), 0, true}, {Vector3(0, 0, 10), 0, false}, {Vector3(0, 0, -101), 0, false},
			{Vector3(0, 0, -101), 2, true}, {Vector3(0, 30, -10), 0, false}, {Vector3(0, 0, -10), -20, false}};
	for (const Case &each : cases) {
		thing->set_position(each.place);
		EXPECT_EQ(shows("/root/Thing", each.margin), each.shows) << "case " << &each - cases;
	}
	thing->set_position(Vector3(0, 0, -10));
	thing->hide();
	EXPECT_FALSE(shows("/root/Thing"));
	EXPECT_TRUE(warnings.empty());

	// Root is a Window and Nowhere doesn't exist. Both count as not on the screen, with a warning
	// each, in this order.
	EXPECT_FALSE(shows("/root"));
	EXPECT_FALSE(shows("Nowhere"));
	ASSERT_EQ(warnings.size(), 2u);
	EXPECT_TRUE(warnings[0].starts_with("On Screen on Machine: root is not a 2D node, a 3D node or a Control"))
			<< warnings[0];
	EXPECT_TRUE(warnings[1].starts_with("On Screen on Machine: there is no node here to look for.")) << warnings[1];
}

// ---- Pointer Over Ui ----

TEST_F(ScreenTest, WhetherThePointerIsOverSomethingThatTakesClicks) {
	enum { STOP, PASS, IGNORE };
	// Puts one control under the pointer, asks both the condition and the helper for scripts,
	// which have to agree, and removes it so that it doesn't lie over the next.
	const auto over = [this](const char *p_class, int p_filter, Node *p_parent) {
		Control *control = Object::cast_to<Control>(ClassDB::instantiate(p_class));
		control->set_mouse_filter((Control::MouseFilter)p_filter);
		p_parent->add_child(control);
		control->set_size(Vector2(100, 100));
		point_at(Vector2(20, 20));
		const bool yes = asked(OVER_UI);
		const Variant told = sc_native_helper("pointer_over_ui", Array::make(root));
		EXPECT_EQ(told, Variant(yes));
		memdelete(control);
		return yes;
	};
	Control *stops = add<Control>("Stops");
	Control *passes = add<Control>("Passes", stops);
	passes->set_mouse_filter(Control::MOUSE_FILTER_PASS);
	// Stops would take clicks, but neither control has been given a size, so the pointer is over
	// neither of them.
	EXPECT_FALSE(asked(OVER_UI));
	struct Case {
		const char *kind;
		int filter;
		Node *parent;
		bool takes;
	};
	// With PASS it depends on the kind and the parents. A MarginContainer under root takes
	// nothing, a TextureRect does, and the same container inside Passes hands the click up to
	// Stops, which takes it.
	const Case cases[] = {{"Button", STOP, root, true}, {"Label", IGNORE, root, false},
			{"TextureRect", PASS, root, true}, {"MarginContainer", PASS, root, false}, {"Control", PASS, root, false},
			{"MarginContainer", PASS, passes, true}, {"Control", STOP, root, true}};
	for (const Case &each : cases) {
		EXPECT_EQ(over(each.kind, each.filter, each.parent), each.takes) << each.kind << " " << each.filter;
	}
	passes->set_as_top_level(true);
	EXPECT_FALSE(over("MarginContainer", PASS, passes)) << "clicks don't pass on from there";
	// With no viewport to ask, whether nothing or a Control is given, the helper answers no.
	EXPECT_EQ(sc_native_helper("pointer_over_ui", Array()), Variant(false));
	EXPECT_EQ(sc_native_helper("pointer_over_ui", Array::make(stops)), Variant(false));
}
