// What fingers do on a touch screen: they are counted, tap, swipe, pinch and steer.
#include "bodies_stage.h"
#include "kind_stage.h"
#include "pressing.h"

#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/touch_screen_button.hpp>

#include <functional>

using namespace stage;

namespace {

// Plays small state machines against made-up fingers and checks what they leave behind. A test
// builds actions with make(), starts them with play() or play_states(), moves fingers with
// finger() and finger_to(), and lets time pass with run(). Only then does it read variables with
// value() and sent events with heard(). heard() hands over what was sent since it was last asked,
// so a check that skips it leaves its events for the next one.
class TouchKindsTest : public WithBodies<KindStage> {
protected:
	static constexpr const char *COUNT = "SCTouchCountAction", *PINCH = "SCPinchAction",
								*GESTURE = "SCTouchGestureAction", *STICK = "SCVirtualJoystickAction",
								*LOOK = "SCMouseMotionAction";
	// The events are short words, so that the lists compared with heard() can be read as a story.
	// Tests that need fewer gestures build the action themselves and leave the other events unset.
	const Settings every_gesture = {{"tap_event", "tap"}, {"double_tap_event", "double"}, {"long_press_event", "long"},
			{"swipe_left_event", "left"}, {"swipe_right_event", "right"}, {"swipe_up_event", "up"},
			{"swipe_down_event", "down"}};

	/// From one place to another in so many seconds, and one frame for the game to notice.
	void swipe(const Vector2 &p_from, const Vector2 &p_to, double p_seconds, int p_finger = 0) {
		// The finger rests at p_from for the full time and jumps to p_to just before it lifts,
		// with no frame in between. The game therefore gets the move and the lift together, and
		// p_seconds is the length of the press.
		finger(p_finger, p_from, true);
		run(p_seconds);
		finger_to(p_finger, p_to);
		finger(p_finger, p_to, false);
		// The lift is handled in a frame, so heard() would miss its event without this one.
		run(FRAME);
	}
	// A swipe of no length: pressed for 0.1 s, plus the frame that follows the lift. Two calls in
	// a row are thus close enough in time for a double tap.
	void tap(const Vector2 &p_place) { swipe(p_place, p_place, 0.1); }
	// Sets p_more after the events of every_gesture, so a name that is in both takes the value
	// from p_more.
	Ref<Resource> gesture(const Settings &p_more = {}) const {
		const Ref<Resource> made = make(GESTURE, every_gesture);
		for (const auto &[name, value] : p_more) {
			made->set(name, value);
		}
		return made;
	}
};

TEST_F(TouchKindsTest, TheirLines) {
	// A row holds a class, the settings that differ from its defaults, and the line it should
	// show. Area 0 is the default and stands for the left half, 2 for the whole screen. 3 is past
	// the last area and gives an empty line rather than a wrong one.
	expect_summaries({{COUNT, {}, "fingers = the number of fingers on the screen"},
			{COUNT, {{"store_in", ""}}, "Count the fingers on the screen (pick a variable)"},
			{PINCH, {}, "Pinch to zoom"},
			{PINCH, {{"zoom_the_camera", false}, {"store_zoom_in", "zoom"}}, "zoom = the pinch"},
			{GESTURE, {}, "Pick the gestures to send events for"},
			{GESTURE, every_gesture, "Watch for tap, double tap, long press, swipe"},
			{STICK, {}, "move = the touch stick (left half)"},
			{STICK, {{"area", 2}}, "move = the touch stick (whole screen)"}, {STICK, {{"area", 3}}, ""}});
	// Two separate sticks give the same view, so it is shared and not built for each action.
	EXPECT_EQ(make(STICK)->call("stick_view"), make(STICK)->call("stick_view"));
}

TEST_F(TouchKindsTest, WhatTheyLack) {
	// Gives camera_path something to find that is no camera, which has to be told apart from a
	// path that leads nowhere.
	add<Node2D>("Flat");
	// The expected texts break off in mid-sentence where the advice begins. The second row needs a
	// variable of the wrong type, so it brings its own list of variables as a fourth entry.
	expect_complaints({{COUNT, {{"run_mode", 0}, {"store_in", ""}}, "Touch Count on Machine has no variable"},
			{COUNT, {{"run_mode", 0}}, "Touch Count on Machine: fingers holds a String, and the number",
					{{"fingers", "two"}}},
			{PINCH, {{"camera_path", "/root/Nowhere"}}, "Pinch on Machine: there is no node at /root/Nowhere, so"},
			{PINCH, {{"camera_path", "/root/Flat"}}, "Pinch on Machine: Flat is a Node2D, not a camera, so"}});
}

// ---- Counting ----

TEST_F(TouchKindsTest, FingersAreCounted) {
	// Two counters run side by side, one with the mouse and one without. on_screen starts at 0.5,
	// so the first check also shows that a count of zero is written and that the variable remains
	// a float.
	play(Array::make(make(COUNT), make(COUNT, {{"store_in", "on_screen"}, {"mouse_counts", false}})),
			{{"fingers", 0}, {"on_screen", 0.5}});
	// A frame passes before the look, as the counts are brought up to date in frames. The cast
	// keeps the comparison strict about type: int for fingers, double for on_screen.
	const auto expect = [&](int p_fingers, int p_on_screen) {
		run(FRAME);
		expect_same(value("fingers"), p_fingers, "with the mouse");
		expect_same(value("on_screen"), (double)p_on_screen, "without");
	};
	expect(0, 0);
	finger(0, Vector2(), true);
	expect(1, 1);
	finger(1, Vector2(), true);
	expect(2, 2);
	// The lower finger goes first while finger 1 stays. A count taken from the highest index would
	// still say 2 here.
	finger(0, Vector2(), false);
	expect(1, 1);
	finger(1, Vector2(), false);
	// With both fingers up, the held left button stands in for one finger, but only where the
	// mouse counts: 1 against 0.
	mouse_button(root, true);
	expect(1, 0);
	mouse_button(root, false);
	expect(0, 0);
}

TEST_F(TouchKindsTest, AFingerCountsThatWasThereBefore) {
	// The first state has no actions, so nobody in this machine asks about fingers when the touch
	// arrives. The counter runs once, on entering the second state, and gets no later chance to
	// put its number right.
	play_template(design(Array::make(state("Waits", Array(), Array::make(transition("touched", "Counts"))),
			state("Counts", Array::make(make(COUNT, {{"run_mode", 0}}))))));
	finger(0, Vector2(), true);
	run(FRAME);
	machine->call("send_event", "touched");
	run(FRAME);
	expect_same(value("fingers"), 1, "the first touch of the game");
	finger(0, Vector2(), false);
}

TEST_F(TouchKindsTest, ACountLeavesTheBoostsOfItsVariable) {
	// The boost of 3 lies on top of the variable's own value: 0 + 3 is read as 3 before there is
	// any touch.
	play(Array::make(make("SCModifyStatAction", {{"variable_name", "fingers"}, {"amount", 3}}), make(COUNT)),
			{{"fingers", 0}});
	run(FRAME);
	EXPECT_EQ(value("fingers"), Variant(3));
	finger(0, Vector2(), true);
	run(2 * FRAME);
	// The count replaces the value under the boost, 0 by 1, and the boost is added again: 1 + 3 =
	// 4. Writing over what is read would give 1.
	EXPECT_EQ(value("fingers"), Variant(4));
	finger(0, Vector2(), false);
}

// ---- Gestures ----

TEST_F(TouchKindsTest, EachGestureHasItsEvent) {
	play(Array::make(gesture()));
	const Vector2 here(300, 300);
	// Ten pixels still make a tap, 17 make neither tap nor swipe. The longer axis names a swipe,
	// and at 90 against 90 the sideways one wins. Up is negative y. With 20 across, 80 along the
	// main axis is enough, while 79 is too short.
	const struct {
		Vector2 way;
		double seconds;
		Words events;
	} cases[] = {{Vector2(10, 0), 0.1, {"tap"}}, {Vector2(17, 0), 0.1, {}}, {Vector2(0, 0), 0.6, {"long"}},
			{Vector2(90, -90), 0.3, {"right"}}, {Vector2(-90, 80), 0.3, {"left"}}, {Vector2(20, -80), 0.3, {"up"}},
			{Vector2(-30, 90), 0.3, {"down"}}, {Vector2(79, 0), 0.3, {}}};
	for (const auto &[way, seconds, events] : cases) {
		swipe(here, here + way, seconds);
		EXPECT_EQ(heard(), events) << way.x << ", " << way.y;
		// Keeps the cases apart. Without the pause, a tap could pair up with one from the next
		// case and add a double.
		run(0.5);
	}

	// Two fingers that come down together are two presses.
	finger(0, here, true);
	finger(1, here, true);
	// Long enough for a long press (0.6 s also gave one in the table), and both fingers are still
	// down, so the events come from holding and not from lifting.
	run(0.6);
	EXPECT_EQ(heard(), (Words{"long", "long"}));
	// These lifts must stay silent, as both presses have had their event. The last check of this
	// test would hear a tap from them.
	finger(0, here, false);
	finger(1, here, false);

	// A slow drag is no swipe, though it isn't long either once it has moved.
	finger(0, here, true);
	// 120 pixels are more than the 90 that made a swipe above, so it is the 0.9 s that rules the
	// swipe out. The move comes at once, before a long press could be told.
	finger_to(0, here + Vector2(120, 0));
	run(0.9);
	finger(0, here + Vector2(120, 0), false);
	run(FRAME);
	EXPECT_EQ(heard(), Words());
}

TEST_F(TouchKindsTest, TwoTapsThatBelongTogether) {
	play(Array::make(gesture()));
	// The pair must be near in place and in time: 40 pixels apart is a double, 50 is not, and
	// neither are two taps on one spot with 0.4 s between them. The second tap is sent as a tap of
	// its own before the double.
	const struct {
		double apart;
		double seconds;
		Words events;
	} cases[] = {{40, 0.1, {"tap", "tap", "double"}}, {50, 0.1, {"tap", "tap"}}, {0, 0.4, {"tap", "tap"}}};
	for (const auto &[apart, seconds, events] : cases) {
		tap(Vector2(100, 100));
		run(seconds);
		tap(Vector2(100 + (float)apart, 100));
		EXPECT_EQ(heard(), events) << apart;
		run(0.5);
	}
	// Four quick taps are two pairs. The third starts afresh, or it would make a second double
	// together with the tap before it.
	for (int taps = 0; taps < 4; taps++) {
		tap(Vector2(100, 100));
	}
	EXPECT_EQ(heard(), (Words{"tap", "tap", "double", "tap", "tap", "double"}));

	// Where a tap leads to a state of its own, as does the pair.
	const auto moment = [](const char *p_name) {
		// Has no actions, so it is finished as soon as it begins and leads straight back to Waits.
		return state(p_name, Array(), Array::make(transition("FINISHED", "Waits")));
	};
	play_states(Array::make(state("Waits", Array::make(gesture()),
									Array::make(transition("tap", "Tapped"), transition("double", "Tapped Twice"))),
			moment("Tapped"), moment("Tapped Twice")));
	// The first tap leaves Waits and comes back before the second lands, so the memory of it has
	// to outlive the state. The second is told as double alone, for a tap sent first would lead
	// away and the pair would get lost.
	for (int taps = 0; taps < 4; taps++) {
		tap(Vector2(100, 100));
	}
	EXPECT_EQ(heard(), (Words{"tap", "double", "tap", "double"}));
}

TEST_F(TouchKindsTest, TenTapsAreTenEventsAtEveryFrameRate) {
	for (const bool physics_tick : {false, true}) {
		// Frames and ticks per second, with either one the faster. At 20 ticks and 60 frames,
		// several frames pass without a tick; at 60 ticks and 20 frames, several ticks share one
		// frame.
		for (const auto &[frames, ticks] : {std::pair(20, 60), {60, 20}, {240, 60}, {60, 240}}) {
			Engine::get_singleton()->set_physics_ticks_per_second(ticks);
			play(Array::make(make(GESTURE, {{"tap_event", "tap"}})));
			// play() has started the machine already, so it is stopped while the kind of tick is
			// changed and then started anew.
			machine->call("stop");
			machine->set("physics_tick", physics_tick);
			machine->call("start");
			engine::iterate(0.1);
			for (int frame = 0; frame < frames; frame++) {
				// Ten taps spread over one second: with 20 frames one in every second frame, with
				// 240 one in every 24th.
				if (frame % (frames / 10) == 0) {
					finger(0, Vector2(), true);
					// Down and up in the same frame, so whoever merely looks whether a finger is
					// down when its turn comes would miss the tap.
					finger(0, Vector2(), false);
				}
				engine::iterate(1.0 / frames);
			}
			// Leaves time for the last tap to reach a tick; at 20 ticks per second the next one
			// can be 0.05 s away.
			engine::iterate(0.1);
			EXPECT_EQ(heard(), Words(10, "tap")) << frames << " frames, " << ticks << " ticks";
			memdelete(machine);
		}
	}
}

TEST_F(TouchKindsTest, WhatATouchBeginsOnAndWhereThatIs) {
	// The view is doubled and shifted by 100. The enemy at (100, 50) is therefore seen at (100 * 2
	// + 100, 50 * 2) = (300, 100), and its radius of 20 covers 40 pixels of the screen.
	root->set_canvas_transform(Transform2D(0, Vector2(2, 2), 0, Vector2(100, 0)));
	StaticBody2D *enemy = solid<StaticBody2D>("Enemy", Vector2(100, 50), circle(20));
	play(Array::make(gesture({{"must_start_on_it", true}, {"store_place_in", "place"}, {"mouse_counts", false}})), {},
			enemy);
	// Begins at x = 200, which is 100 pixels from the enemy's middle, and ends at 310, which is on
	// it. The way is long enough for a swipe, so the silence comes from the place of the start.
	swipe(Vector2(200, 100), Vector2(310, 100), 0.1);
	EXPECT_EQ(heard(), Words()) << "it only ended there";
	tap(Vector2(310, 100));
	EXPECT_EQ(heard(), Words{"tap"});
	// The place is kept in the coordinates of the world and not of the screen: (310 - 100) / 2 =
	// 105 and 100 / 2 = 50.
	EXPECT_EQ(value("place"), Variant(Vector2(105, 50)));
	// The same spot again, but clicked. With mouse_counts off, this must not pass for a finger.
	mouse_to(root, Vector2(310, 100));
	mouse_button(root, true);
	mouse_button(root, false);
	run(FRAME);
	EXPECT_EQ(heard(), Words());
}

TEST_F(TouchKindsTest, ThePressThatBuildsATowerIsNotOnIt) {
	const Vector2 place(200, 100);
	const Array listens = Array::make(gesture({{"must_start_on_it", true}}));
	// A first machine listens to gestures before the finger comes down, so touches are already
	// being followed when the tower appears.
	play(listens);
	for (const double seconds : {0.1, 0.6}) {
		// The order matters: the finger is down before the tower exists under it. Both the tap
		// after 0.1 s and the long press after 0.6 s have to stay away.
		finger(0, place, true);
		Node *tower = solid<StaticBody2D>("Tower", place, circle(20));
		play_states(Array::make(state("Watches", listens, Array::make(transition("enemy", "Shoots"))),
							state("Shoots", listens)),
				{}, tower);
		run(seconds);
		finger(0, place, false);
		run(FRAME);
		EXPECT_EQ(heard(), Words()) << seconds;

		// The next one is, whatever the tower does meanwhile.
		finger(0, place, true);
		run(0.1);
		// Leads to another state between press and lift. Both states hold the same gesture action,
		// and the touch that began on the tower in Watches still becomes a tap in Shoots.
		machine->call("send_event", "enemy");
		run(FRAME);
		finger(0, place, false);
		run(FRAME);
		EXPECT_EQ(heard(), (Words{"enemy", "tap"}));
		// Takes the machine beneath it along, so the next round starts without an older tower on
		// the same spot.
		memdelete(tower);
	}
}

TEST_F(TouchKindsTest, WhatRunsOnIsPressedWhereItWas) {
	const Vector2 here(100, 100), way(200, 0);
	StaticBody2D *rat = solid<StaticBody2D>("Rat", here, circle(20));
	play(Array::make(gesture({{"must_start_on_it", true}})), {}, rat);
	run(0.1);
	// One frame passes between the press and the move, so that the game has settled what lies
	// under the finger. The pause after reading the events keeps two taps from joining into a
	// double.
	const auto press_while = [&](const std::function<void()> &p_moves, double p_seconds) {
		finger(0, here, true);
		run(FRAME);
		p_moves();
		run(p_seconds);
		finger(0, here, false);
		run(FRAME);
		const Words events = heard();
		run(0.5);
		return events;
	};
	// Two ways to get the same picture: the rat runs 200 to the right, or the view shifts by as
	// much. In both it leaves the finger at (100, 100) and is seen at (300, 100).
	const std::function<void(const Vector2 &)> moves[] = {[&](const Vector2 &p_by) { rat->set_position(here + p_by); },
			[&](const Vector2 &p_by) { root->set_canvas_transform(Transform2D(0, p_by)); }};
	for (const auto &move : moves) {
		for (const auto &[seconds, event] : {std::pair(0.1, "tap"), {0.6, "long"}}) {
			// The two presses belong together. The first finds the rat under the finger and sends
			// it away; the second begins on empty ground and brings it back under the finger,
			// which makes no press on it.
			EXPECT_EQ(press_while([&] { move(way); }, seconds), Words{event});
			EXPECT_EQ(press_while([&] { move(Vector2()); }, seconds), Words()) << "it only came there";
		}
	}
}

TEST_F(TouchKindsTest, AGestureLeadsOnOnce) {
	// A lift from before the state counts no more, and a finger that was there before can still press long.
	const Array on_tap = Array::make(transition("tap", "Second"));
	play_states(Array::make(state("First", Array::make(gesture()), on_tap), state("Second", Array::make(gesture()))));
	// Rests through the whole first part. After the tap and 0.2 s it has been down for little more
	// than 0.3 s, and after another 0.5 s it has become a long press, told by the second state.
	finger(1, Vector2(500, 100), true);
	tap(Vector2(100, 100));
	run(0.2);
	EXPECT_EQ(heard(), Words{"tap"});
	run(0.5);
	EXPECT_EQ(heard(), Words{"long"});
	EXPECT_EQ(machine->get("current_state").stringify(), "Second");
	finger(1, Vector2(500, 100), false);
	memdelete(machine);

	// Back in its first state, the finger that led away is still down.
	play_states(Array::make(state("Waits", Array::make(gesture()), Array::make(transition("long", "Works"))),
			state("Works", Array::make(make("SCWaitAction", {{"seconds", 0.1}})),
					Array::make(transition("FINISHED", "Waits")))));
	// 1.5 s leave room for the long press, the 0.1 s of Works and a further long press after the
	// return. One finger may still tell it just once, and the second round shows that a new press
	// counts again.
	for (int presses = 0; presses < 2; presses++) {
		finger(0, Vector2(100, 100), true);
		run(1.5);
		finger(0, Vector2(100, 100), false);
		run(FRAME);
		const Words events = heard();
		// Only the longs are counted, whatever else the lift may add to the list.
		EXPECT_EQ(std::count(events.begin(), events.end(), "long"), 1) << testing::PrintToString(events);
	}
}

// ---- Pinching ----

TEST_F(TouchKindsTest, TwoFingersZoom) {
	Camera2D *camera = add<Camera2D>("Camera");
	camera->set_zoom(Vector2(2, 2));
	play(Array::make(make(PINCH, {{"store_zoom_in", "zoom"}})), {}, camera);
	run(FRAME);
	finger(0, Vector2(100, 100), true);
	finger(1, Vector2(200, 100), true);
	run(FRAME);
	// The first frame with two fingers merely takes the measure of 100 pixels. Zoom follows from
	// how this distance changes, so nothing may move yet.
	EXPECT_EQ(camera->get_zoom(), Vector2(2, 2));
	// 100 pixels become 150, so the zoom goes from 2 to 3. At 300 the distance is 200, and 3 * 200
	// / 150 = 4. The third finger that comes and goes in between has no say in it.
	finger_to(1, Vector2(250, 100));
	run(FRAME);
	finger(2, Vector2(400, 400), true);
	run(FRAME);
	finger_to(1, Vector2(300, 100));
	run(FRAME);
	finger(2, Vector2(400, 400), false);
	run(FRAME);
	EXPECT_EQ(camera->get_zoom(), Vector2(4, 4));
	// The variable holds the factor since the start, 1.5 * 4 / 3 = 2, and not the zoom of the
	// camera.
	EXPECT_EQ(value("zoom"), Variant(2.0));
	finger(2, Vector2(900, 100), true);
	run(FRAME);
	// Leaves the fingers at 300 and 900, which are 600 apart instead of 200. The new pair has to
	// be measured afresh, or the zoom would leap to three times its value.
	finger(0, Vector2(100, 100), false);
	run(FRAME);
	EXPECT_EQ(camera->get_zoom(), Vector2(4, 4)) << "the other two are farther apart";
	finger(2, Vector2(900, 100), false);
	finger(0, Vector2(100, 100), true);
	run(FRAME);
	// From 200 to 800 pixels would be 4 * 4 = 16, but the limit for zooming in holds it at 6.
	finger_to(1, Vector2(900, 100));
	run(FRAME);
	EXPECT_EQ(camera->get_zoom(), Vector2(6, 6)) << "no further";
	finger(0, Vector2(), false);
	finger(1, Vector2(), false);

	// The next state goes on from there, and the wheel counts in it.
	memdelete(machine);
	play(Array::make(make(PINCH)), {}, camera);
	run(FRAME);
	// Three notches without a frame between them count one by one. Each is a factor of 1.1, so 6 /
	// 1.1 / 1.1 / 1.1 = 6 / 1.331, about 4.51.
	for (int notches = 0; notches < 3; notches++) {
		mouse_button(root, true, MOUSE_BUTTON_WHEEL_DOWN);
		mouse_button(root, false, MOUSE_BUTTON_WHEEL_DOWN);
	}
	run(0.1);
	EXPECT_NEAR(camera->get_zoom().x, 6 / 1.331, 0.001);

	// A button leads back to the whole map.
	camera->set_zoom(Vector2(2, 2));
	mouse_button(root, true, MOUSE_BUTTON_WHEEL_UP);
	mouse_button(root, false, MOUSE_BUTTON_WHEEL_UP);
	run(0.1);
	// 2 * 1.1 = 2.2. Going on from the zoom this action reached last, 4.51, would give about 4.96.
	EXPECT_NEAR(camera->get_zoom().x, 2.2, 0.001) << "it goes on from what is seen";
}

TEST_F(TouchKindsTest, FingersThatZoomMakeNoGestures) {
	play(Array::make(gesture({{"long_press_seconds", 0.6}}), make(PINCH)), {}, add<Camera2D>("Camera"));
	const Vector2 here(300, 300), there(400, 300), further(500, 300);
	// Either finger may be the one that rests, so the result can't hang on the lower index.
	for (const int resting : {0, 1}) {
		finger(resting, here, true);
		run(0.1);
		finger(1 - resting, there, true);
		run(0.1);
		// 100 pixels in a short time would be a swipe to the right, and the resting finger is down
		// for 0.4 s, less than the 0.6 s set here for a long press. Alone, the two would give a
		// swipe and a tap.
		finger_to(1 - resting, further);
		run(0.1);
		finger(1 - resting, further, false);
		run(0.1);
		finger(resting, here, false);
		run(0.5);
		EXPECT_EQ(heard(), Words()) << resting;
	}
	// Two that only tap at the same time are two.
	finger(0, here, true);
	finger(1, there, true);
	run(0.1);
	// Three pixels are the trembling of a tap and no pinch. The taps are about 100 pixels apart,
	// too far to make a double.
	finger_to(1, there + Vector2(3, 0));
	run(0.1);
	finger(0, here, false);
	finger(1, there, false);
	run(FRAME);
	EXPECT_EQ(heard(), (Words{"tap", "tap"}));
}

TEST_F(TouchKindsTest, ThumbsThatSteerPinchNothing) {
	const auto stick = [](int p_area) { return make(STICK, {{"area", p_area}, {"show_the_stick", false}}); };
	// The fingers go from 600 to 800 pixels apart, so a pinch gives 4 / 3 and no pinch leaves 1.
	// With a single stick the time decides: two that land together pinch, while a thumb that came
	// 0.5 s earlier is steering and doesn't.
	const struct {
		Array sticks;
		double seconds_between;
		float zoom;
	} cases[] = {{Array::make(stick(0), stick(1)), 0, 1}, {Array::make(stick(0)), 0, 4 / 3.0f}, {Array(), 0, 4 / 3.0f},
			{Array::make(stick(0)), 0.5, 1}, {Array(), 0.5, 4 / 3.0f},
			// The other one looks around.
			{Array::make(stick(0), make(LOOK)), 0, 1}, {Array::make(stick(1), make(LOOK)), 0.5, 1},
			{Array::make(make(LOOK)), 0, 4 / 3.0f}};
	for (const auto &[sticks, seconds_between, zoom] : cases) {
		Camera2D *camera = add<Camera2D>("Camera");
		// The pinch stands ahead of the sticks in the list, and has to give way to them all the
		// same.
		Array actions = Array::make(make(PINCH));
		actions.append_array(sticks);
		play(actions, {{"move", Vector2()}}, camera);
		finger(0, Vector2(100, 100), true);
		run(seconds_between);
		finger(1, Vector2(700, 100), true);
		run(0.1);
		finger_to(1, Vector2(900, 100));
		run(0.1);
		EXPECT_NEAR(camera->get_zoom().x, zoom, 0.001) << sticks.size() << " sticks, " << seconds_between << " s";
		finger(0, Vector2(), false);
		finger(1, Vector2(), false);
		memdelete(camera);
	}
}

TEST_F(TouchKindsTest, TheNotchThatLedHereZoomsNothing) {
	const Ref<Resource> notch =
			make("SCEventOnInputAction", {{"input_action", "Mouse: Wheel Up"}, {"event_name", "look"}});
	// This pinch alone stores its factor. The one in Walking keeps nothing, so a changed zoom
	// could only come from the state that the notch led to.
	const Ref<Resource> pinch = make(PINCH, {{"zoom_the_camera", false}, {"store_zoom_in", "zoom"}});
	play_states(Array::make(state("Walking", Array::make(notch, make(PINCH, {{"zoom_the_camera", false}})),
									Array::make(transition("look", "Looking"))),
						state("Looking", Array::make(pinch))),
			{{"zoom", 1.0}});
	run(0.1);
	mouse_button(root, true, MOUSE_BUTTON_WHEEL_UP);
	mouse_button(root, false, MOUSE_BUTTON_WHEEL_UP);
	run(0.1);
	EXPECT_EQ(machine->get("current_state").stringify(), "Looking");
	// The notch is used up by the change of state. Counted again in Looking, it would make this
	// 1.1.
	EXPECT_EQ(value("zoom"), Variant(1.0));
}

TEST_F(TouchKindsTest, FingersThatMeetDoNotStickThere) {
	Camera3D *camera = add<Camera3D>("Camera");
	// The limits are set so wide that they don't step in, and the distance of zero reaches the
	// calculation as it is.
	play(Array::make(make(PINCH, {{"most_zoomed_out", 0.0}, {"most_zoomed_in", 100000.0}})), {}, camera);
	finger(0, Vector2(100, 100), true);
	finger(1, Vector2(200, 100), true);
	run(FRAME);
	finger_to(1, Vector2(100, 100));
	run(FRAME);
	// 179 degrees is the widest view a Camera3D takes.
	EXPECT_FLOAT_EQ(camera->get_fov(), 179);
	// The fingers part again to 2 pixels and then to 40002. Had the zoom become a true zero, no
	// factor could bring it back, and the view would stay at 179.
	finger_to(1, Vector2(102, 100));
	run(FRAME);
	finger_to(1, Vector2(102 + 40000, 100));
	run(FRAME);
	EXPECT_LT(camera->get_fov(), 179);
}

// ---- Steering ----

TEST_F(TouchKindsTest, AThumbSteers) {
	play(Array::make(make(STICK)), {{"move", Vector2()}});
	const float middle = root->get_visible_rect().size.x / 2;
	const auto push = [&](const Vector2 &p_place) {
		finger_to(0, p_place);
		run(FRAME);
		return value("move");
	};
	finger(0, Vector2(100, 300), true);
	// 45 pixels give a half, so the full reach is 90. The 300 pixels of the next push are cut to a
	// length of 1.
	EXPECT_EQ(push(Vector2(145, 300)), Variant(Vector2(0.5, 0)));
	EXPECT_EQ(push(Vector2(100, 600)), Variant(Vector2(0, 1)));
	EXPECT_EQ(push(Vector2(middle + 100, 300)), Variant(Vector2(1, 0))) << "it came down on the left";
	// The stick is drawn in a layer that is the machine's first child. It stays where the thumb
	// came down, at (100, 300), while the thumb itself is elsewhere by now.
	Node *layer = machine->get_child(0);
	ASSERT_TRUE(Object::cast_to<CanvasLayer>(layer));
	Node2D *shown = Object::cast_to<Node2D>(layer->get_child(0));
	ASSERT_TRUE(shown && shown->is_visible());
	EXPECT_EQ(shown->get_position(), Vector2(100, 300));

	// It comes down elsewhere before the game has noticed that it was lifted.
	finger(0, Vector2(100, 300), false);
	// The same finger number lands exactly on the middle, which belongs to the right half. Going
	// by the number alone, the stick would take it for the old thumb and steer on.
	finger(0, Vector2(middle, 300), true);
	run(FRAME);
	EXPECT_EQ(value("move"), Variant(Vector2()));
	EXPECT_FALSE(shown->is_visible());
	// After the lift, the zero is written once. Writing it in each frame would wipe out what other
	// actions or keys put there.
	set_value("move", Vector2(1, 1));
	run(FRAME);
	EXPECT_EQ(value("move"), Variant(Vector2(1, 1))) << "without a thumb the keys steer";
	machine->call("stop");
	run(FRAME);
	EXPECT_EQ(machine->get_child_count(), 0);

	play(Array::make(make(STICK, {{"reach", NAN}})), {{"move", Vector2()}});
	// Finger 0 still rests on the right half, so another one steers here. Half a pixel of a reach
	// of one gives 0.5.
	finger(1, Vector2(100, 300), true);
	finger_to(1, Vector2(100, 300.5));
	run(FRAME);
	EXPECT_EQ(value("move"), Variant(Vector2(0, 0.5))) << "no reach counts as a pixel";
}

TEST_F(TouchKindsTest, AThumbSteersOnInTheNextState) {
	const Ref<Resource> stick = make(STICK);
	// The same stick is first in the list of Walk and second in that of Jump, so it can't be
	// recognised by its position. Aim has a stick of its own, with another variable.
	play_states(Array::make(state("Walk", Array::make(stick), Array::make(transition("jump", "Jump"))),
						state("Jump", Array::make(make(COUNT), stick), Array::make(transition("aim", "Aim"))),
						state("Aim", Array::make(make(STICK, {{"store_in", "aim"}})))),
			{{"move", Vector2()}, {"aim", Vector2()}});
	finger(0, Vector2(100, 300), true);
	finger_to(0, Vector2(190, 300));
	run(FRAME);
	EXPECT_EQ(value("move"), Variant(Vector2(1, 0)));
	machine->call("send_event", "jump");
	// Read before a frame has passed. A zero written on leaving Walk and put right a frame later
	// would show here.
	EXPECT_EQ(value("move"), Variant(Vector2(1, 0))) << "without a stumble";
	run(2 * FRAME);
	EXPECT_EQ(value("move"), Variant(Vector2(1, 0))) << "it stands elsewhere in the list";
	machine->call("send_event", "aim");
	run(2 * FRAME);
	EXPECT_EQ(value("aim"), Variant(Vector2())) << "another stick";
}

TEST_F(TouchKindsTest, AThumbSteersOnInTheNextLife) {
	// The thumb is down before there is a machine at all; every new one has to pick it up as it
	// is, 90 pixels from where it landed.
	finger(0, Vector2(100, 300), true);
	finger_to(0, Vector2(190, 300));
	const auto begin = [&](const char *p_after) {
		play(Array::make(make(STICK)), {{"move", Vector2()}});
		run(2 * FRAME);
		EXPECT_EQ(value("move"), Variant(Vector2(1, 0))) << p_after;
	};
	begin("the first");
	memdelete(machine);
	begin("a new scene");
	Node *const kept = machine;
	// The old machine lives on outside of the tree and must not hold on to the thumb. play() sets
	// machine anew, which is why the old one is kept by name and deleted by hand.
	root->remove_child(kept);
	begin("a scene that is kept for a visit");
	memdelete(kept);
	finger(0, Vector2(), false);
}

TEST_F(TouchKindsTest, WhatAThumbPushedComesBackAtRest) {
	const auto begin = [&] { play(Array::make(make(STICK)), {{"move", Vector2()}}); };
	begin();
	finger(0, Vector2(100, 300), true);
	finger_to(0, Vector2(190, 300));
	run(2 * FRAME);
	// A deep copy, as the machine is deleted before the values are used.
	const Dictionary noted = Dictionary(machine->get("values")).duplicate(true);
	EXPECT_EQ(noted["move"], Variant(Vector2(1, 0)));
	finger(0, Vector2(190, 300), false);
	memdelete(machine);

	begin();
	// Gives back whatever was noted, not just move, as a loaded game would. The direction was (1,
	// 0) then, but no thumb is down now, so it has to come to rest by itself.
	for (const Variant &name : noted.keys()) {
		machine->call("set_value", name, noted[name]);
	}
	run(2 * FRAME);
	EXPECT_EQ(value("move"), Variant(Vector2()));
	// What the keys say stays.
	machine->call("set_value", "move", Vector2(0, 1));
	run(2 * FRAME);
	EXPECT_EQ(value("move"), Variant(Vector2(0, 1)));
}

TEST_F(TouchKindsTest, TheDirectionStaysUntilTheThumbLifts) {
	for (const bool leaves : {false, true}) {
		play_states(Array::make(state("Walk", Array::make(make(STICK)), Array::make(transition("dash", "Dash"))),
							state("Dash", Array())),
				{{"move", Vector2()}});
		finger(0, Vector2(100, 300), true);
		run(FRAME);
		finger_to(0, Vector2(100, 100));
		run(FRAME);
		if (leaves) {
			// Out of the tree, the machine won't hear the lift. The direction is therefore cleared
			// on leaving, while the thumb is still down.
			root->remove_child(machine);
		} else {
			machine->call("send_event", "dash");
			run(0.1);
			EXPECT_EQ(value("move"), Variant(Vector2(0, -1)));
			// No frame runs between this lift and the check below, so the direction is cleared as
			// the lift arrives, even though the state with the stick has ended.
			finger(0, Vector2(100, 100), false);
		}
		EXPECT_EQ(value("move"), Variant(Vector2())) << leaves;
		finger(0, Vector2(100, 100), false);
		memdelete(machine);
	}
}

TEST_F(TouchKindsTest, OneThumbWalksAndTheOtherLooks) {
	play(Array::make(make(STICK), make(PINCH, {{"zoom_the_camera", false}}), make(LOOK)),
			{{"move", Vector2()}, {"motion", Vector2()}});
	const float right = root->get_visible_rect().size.x;
	const Vector2 way(20, 10);
	// Moves the given fingers on by the same step from where they were last, then reads the motion
	// of that one frame. The order in the list is the order in which the moves arrive.
	const auto seen = [&](std::initializer_list<int> p_fingers) {
		for (const int each : p_fingers) {
			finger_to(each, finger_places[each] + way);
		}
		run(FRAME);
		return value("motion");
	};
	finger(0, Vector2(100, 300), true);
	run(FRAME);
	EXPECT_EQ(seen({0}), Variant(Vector2())) << "it steers";
	finger(1, Vector2(right - 300, 300), true);
	EXPECT_EQ(seen({0, 1}), Variant(way));
	finger(0, Vector2(), false);
	EXPECT_EQ(seen({1}), Variant(way)) << "the first has gone";
	finger(2, Vector2(right - 200, 300), true);
	// Two fingers side by side move alike, and the view follows one. Their sum would be (40, 20).
	EXPECT_EQ(seen({2, 1}), Variant(way)) << "one of them is enough";
	// Finger 1 has come to right - 240 and finger 2 to right - 180. This takes the second to right
	// - 100, so their distance grows from about 60 to 140, and from then on they pinch.
	finger_to(2, Vector2(right - 100, 300));
	run(FRAME);
	EXPECT_EQ(seen({1, 2}), Variant(Vector2())) << "they pinch";
	finger(1, Vector2(), false);
	EXPECT_EQ(seen({2}), Variant(way)) << "not any more";
	finger(2, Vector2(), false);
}

TEST_F(TouchKindsTest, OneThumbHoldsAButtonAndTheOtherLooks) {
	TouchScreenButton *fire = add<TouchScreenButton>("Fire");
	fire->set_position(Vector2(300, 300));
	fire->set_shape(rectangle(100, 100));
	play(Array::make(make(PINCH, {{"zoom_the_camera", false}, {"store_zoom_in", "zoom"}}), make(LOOK)),
			{{"motion", Vector2()}, {"zoom", 1.0}});
	const Vector2 on_fire(350, 350), beside(700, 350), way(50, 0);
	// Finger 0 comes down first in both rounds. So once the looking finger is the earlier one, and
	// once the finger on the button is.
	for (const int looking : {0, 1}) {
		finger(0, looking == 0 ? beside : on_fire, true);
		run(0.1);
		finger(1, looking == 1 ? beside : on_fire, true);
		run(0.1);
		for (int moves = 1; moves <= 2; moves++) {
			finger_to(looking, beside + way * (float)moves);
			run(FRAME);
			EXPECT_EQ(value("motion"), Variant(way)) << looking << ", move " << moves;
		}
		finger(looking, beside, false);
		// The looking finger is gone, so this one may take over the view once it slides off.
		finger_to(1 - looking, on_fire + way);
		run(FRAME);
		EXPECT_EQ(value("motion"), Variant(way)) << "it slides off the button";
		finger(1 - looking, on_fire, false);
		run(FRAME);
	}
	// The fingers moved from 350 to 450 pixels apart, but one of them held a button, so this was
	// no pinch.
	EXPECT_EQ(value("zoom"), Variant(1.0));
}

TEST_F(TouchKindsTest, AThumbThatSteersMakesNoGestures) {
	// With the whole screen to steer in, there is nowhere else to swipe.
	for (const int area : {0, 2}) {
		play(Array::make(make(STICK, {{"area", area}}), make("SCTouchGestureAction", {{"swipe_up_event", "swiped"}})),
				{{"move", Vector2()}});
		finger(0, Vector2(100, 300), true);
		run(FRAME);
		finger_to(0, Vector2(100, 100));
		run(FRAME);
		finger(0, Vector2(100, 100), false);
		run(0.1);
		// The 200 pixels upward are a swipe in both rounds. It is kept from the gestures where
		// only the left half steers, and let through where the stick covers the whole screen.
		EXPECT_EQ(heard(), area == 0 ? Words() : Words{"swiped"});
		memdelete(machine);
	}
}

TEST_F(TouchKindsTest, AThumbThatSteersIsNoShot) {
	const auto on_mouse = [](int p_when, const char *p_event) {
		return make("SCEventOnInputAction",
				{{"input_action", "Mouse: Left Button"}, {"when", p_when}, {"event_name", p_event}});
	};
	for (const bool physics_tick : {false, true}) {
		// The stick is last in the list, so both mouse actions come before it and still have to
		// know that this finger steers.
		play(Array::make(on_mouse(0, "shot"), on_mouse(1, "let go"), make(STICK)), {{"move", Vector2()}});
		machine->set("physics_tick", physics_tick);
		const float right = root->get_visible_rect().size.x - 10;
		// x = 10 is in the left half, where the stick takes the finger. The other place is 10
		// pixels from the right edge, where the mouse press made from the touch counts as usual.
		for (const auto &[place, events] : {std::pair(10.0f, Words()), {right, Words{"shot", "let go"}}}) {
			finger(0, Vector2(place, 300), true);
			run(0.1);
			finger(0, Vector2(place, 300), false);
			run(0.1);
			EXPECT_EQ(heard(), events) << place << physics_tick;
		}
		memdelete(machine);
	}
}

TEST_F(TouchKindsTest, WhatATouchButtonTakesIsNoTapAndSteersNothing) {
	TouchScreenButton *jump = add<TouchScreenButton>("Jump");
	jump->set_position(Vector2(300, 300));
	jump->set_shape(rectangle(100, 100));
	play_states(Array::make(state("Free", Array(), Array::make(transition("pressed", "Held"))), state("Held", Array())),
			{}, jump);
	// The next play() sets machine anew, and the button's own machine is asked at the end.
	Node *const below = machine;
	play(Array::make(make(GESTURE, {{"tap_event", "tap"}}), make(STICK, {{"area", 2}})), {{"move", Vector2()}});
	for (const int which : {0, 1}) {
		for (const auto &[x, events] : {std::pair(350.0f, Words()), {600.0f, Words{"tap"}}}) {
			finger(which, Vector2(x, 350), true);
			// Nine pixels do for both questions: they push the stick by 9 / 90 = 0.1, and they are
			// few enough for a tap.
			finger_to(which, Vector2(x + 9, 350));
			run(0.1);
			EXPECT_EQ(Vector2(value("move")).x > 0, !events.empty());
			finger(which, Vector2(x + 9, 350), false);
			run(0.1);
			EXPECT_EQ(heard(), events) << which << " at " << x;
		}
	}
	EXPECT_EQ(below->get("current_state").stringify(), "Held") << "its own machine hears of it";
}

// The engine presses the mouse for it as well.
TEST_F(TouchKindsTest, AFingerOnATouchButtonIsOnePress) {
	TouchScreenButton *button = add<TouchScreenButton>("Button");
	button->set_shape(rectangle(100, 100));
	button->set_action("ui_up");
	const auto hears = [](const char *p_input) {
		return make("SCEventOnInputAction", {{"input_action", p_input}, {"event_name", p_input}});
	};
	const char *inputs[] = {"ui_up", "Mouse: Left Button"};
	// Both orders of the list are tried. What stands first hears the press and leads to Acts,
	// which is finished at once. Back in Waits, the other half of the same press must not lead
	// away again.
	for (const int first : {0, 1}) {
		const Array heard_by_it = Array::make(hears(inputs[first]), hears(inputs[1 - first]));
		play_states(Array::make(
				state("Waits", heard_by_it, Array::make(transition(inputs[0], "Acts"), transition(inputs[1], "Acts"))),
				state("Acts", Array(), Array::make(transition("FINISHED", "Waits")))));
		run(0.1);
		tap(Vector2());
		run(0.1);
		EXPECT_EQ(heard(), Words{inputs[first]});
		memdelete(machine);
	}
}

TEST_F(TouchKindsTest, AFingerMovesOneStick) {
	// Two regions, whose actions have the same index.
	const auto stick = [](const char *p_variable) {
		const Array actions =
				Array::make(make(STICK, {{"area", 2}, {"store_in", p_variable}, {"show_the_stick", false}}));
		return make("SCMachineParallelState", {{"states", Array::make(state(p_variable, actions))}});
	};
	const Ref<Resource> both = state("Both", Array());
	// Two regions run at once and each has its stick as its first action. Both cover the whole
	// screen, so both could claim the first finger. The first region gets it, and the second waits
	// for the next finger.
	both->set("parallel_states", Array::make(stick("walk"), stick("aim")));
	play_states(Array::make(both), {{"walk", Vector2()}, {"aim", Vector2()}});
	finger(0, Vector2(100, 100), true);
	finger_to(0, Vector2(190, 100));
	run(2 * FRAME);
	EXPECT_EQ(value("walk"), Variant(Vector2(1, 0)));
	EXPECT_EQ(value("aim"), Variant(Vector2()));
	finger(1, Vector2(300, 100), true);
	finger_to(1, Vector2(300, 190));
	run(2 * FRAME);
	EXPECT_EQ(value("walk"), Variant(Vector2(1, 0)));
	EXPECT_EQ(value("aim"), Variant(Vector2(0, 1)));
}

TEST_F(TouchKindsTest, OutsideOfTheTreeTheyWait) {
	new_machine({{"states",
			Array::make(state("Playing",
					Array::make(make(COUNT), make(PINCH, {{"zoom_the_camera", false}}), gesture(), make(STICK))))}});
	machine->set("initial_state", Array(machine->get("states"))[0]);
	// Started before it is in the tree, with a finger that comes down before it is added. The
	// actions must bear this and catch up once they are inside.
	machine->call("start");
	finger(0, Vector2(), true);
	root->add_child(machine);
	run(FRAME);
	finger_to(0, Vector2(5, 0));
	run(FRAME);
	EXPECT_EQ(value("fingers"), Variant(1)) << "it was there before anybody asked";
	finger(0, Vector2(), false);
}

} // namespace
