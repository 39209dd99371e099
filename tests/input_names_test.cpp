// From the names that designers use for inputs to what the player does, through the add-on's input script.
#include "inspected.h"
#include "machine_stage.h"
#include "pressing.h"
#include "world/input.h"

#include <godot_cpp/classes/input_map.hpp>

#include <functional>

using namespace stage;

namespace {

// Sends keys, pad buttons, sticks and fingers into the engine and asks by name what the player is
// doing, first through the input functions and then through machines whose actions and conditions
// listen to the same names. A press or a release is new for one frame, so the order of key(),
// question and idle() or run() is what most of these tests are about. The input script keeps its
// state from one test to the next, as the engine does with its keys and input map. SetUp and
// TearDown clear a part of that, and tests that bind keys put the defaults back themselves.
class InputNamesTest : public MachineStage {
protected:
	// A Dictionary is a reference, so clear() on this temporary empties the script's own.
	void SetUp() override {
		MachineStage::SetUp();
		// The tests' frames are counted from 0 each time; the script remembers those of the test before.
		Dictionary(input_script()->get("_held_since_made")).clear();
	}
	// The engine's Input is one singleton for the whole run, so a key left down here would still
	// be held when the next test begins.
	void TearDown() override {
		for (const Key each : {KEY_W, KEY_E, KEY_Q}) {
			key(each, false);
		}
		stick(JOY_AXIS_LEFT_X, 0);
		MachineStage::TearDown();
	}
};
// Adds nothing but a suite name, by which these tests can be picked and run apart. They depend on
// what has happened before in the program: the first one needs an input that nobody has asked for
// yet.
class FreshInputNamesTest : public InputNamesTest {};

} // namespace

TEST_F(InputNamesTest, AKeyIsPressedHeldAndLetGo) {
	// Asking once while the key is up makes the name known, so the press that follows is seen as a
	// change.
	EXPECT_FALSE(input_is_held("Key: W"));
	idle();
	key(KEY_W, true);
	EXPECT_TRUE(input_is_held("Key: W"));
	EXPECT_TRUE(input_just_pressed(tree, "Key: W"));
	EXPECT_DOUBLE_EQ(input_strength("Key: W"), 1);
	idle();
	EXPECT_TRUE(input_is_held("Key: W"));
	EXPECT_FALSE(input_just_pressed(tree, "Key: W"));
	key(KEY_W, false);
	EXPECT_TRUE(input_just_released(tree, "Key: W"));
	EXPECT_FALSE(input_is_held("Key: W"));
}

// The name is first asked for two frames after the key went down, so the press is old news,
// although the key counts as held. Only after a release does the next press count.
TEST_F(InputNamesTest, AKeyThatWasDownBeforeAnybodyAskedIsNoPress) {
	key(KEY_Q, true);
	idle();
	idle();
	EXPECT_FALSE(input_just_pressed(tree, "Key: Q"));
	EXPECT_TRUE(input_is_held("Key: Q"));
	idle();
	EXPECT_FALSE(input_just_pressed(tree, "Key: Q"));
	key(KEY_Q, false);
	idle();
	idle();
	key(KEY_Q, true);
	EXPECT_TRUE(input_just_pressed(tree, "Key: Q"));
}

TEST_F(InputNamesTest, ANewPressIsOneForWhoeverAsksFirst) {
	// Somebody listens to presses already.
	input_just_pressed(tree, "Any Key or Button");
	key(KEY_Q, true);
	// Nobody has asked for this pair before, yet the press belongs to this very frame and so it
	// counts. F9 and F10 are never pressed; they only make names that are new to the script.
	EXPECT_TRUE(input_just_pressed(tree, "Key: Q or Key: F9"));
	idle();
	EXPECT_FALSE(input_just_pressed(tree, "Key: Q or Key: F9"));
	key(KEY_E, true);
	// Q is down and something was pressed in this frame, but that was E. A first question must
	// look at which key is new, not only at whether one is.
	EXPECT_FALSE(input_just_pressed(tree, "Key: Q or Key: F10")) << "the new one is another";
}

TEST_F(FreshInputNamesTest, AnyKeyIsPressedAndLetGo) {
	const StringName any = "Any Key or Button";
	key(KEY_Q, true);
	EXPECT_FALSE(input_just_pressed(tree, any)) << "it was down before anybody asked";
	idle();
	key(KEY_Q, false);
	EXPECT_TRUE(input_just_released(tree, any));
	idle();
	EXPECT_FALSE(input_just_released(tree, any));
	idle();
	key(KEY_E, true);
	EXPECT_TRUE(input_just_pressed(tree, any));
	EXPECT_TRUE(input_is_held(any));
	idle();
	EXPECT_FALSE(input_just_pressed(tree, any));
}

TEST_F(InputNamesTest, EachKeyIsAPressAndTheLastLetGoARelease) {
	const StringName any = "Any Key or Button";
	// The rows are one story, and each starts with whatever the rows before left down. A further
	// key is a press of its own, but a release needs the last one to go up: K let go beside a held
	// W is none, and W let go after it is one. Key repeats, mouse moves and a tilted stick are
	// neither.
	const struct {
		const char *what;
		std::function<void()> happens;
		bool pressed;
		bool released;
	} cases[] = {
			{"W", [] { key(KEY_W, true); }, true, false},
			{"W repeats", [] { key(KEY_W, true, true); }, false, false},
			{"K beside it", [] { key(KEY_K, true); }, true, false},
			{"K is let go", [] { key(KEY_K, false); }, false, false},
			{"the mouse moves", [this] { mouse_to(root, Vector2(5, 5)); }, false, false},
			{"W is let go", [] { key(KEY_W, false); }, false, true},
			{"the mouse moves", [this] { mouse_to(root, Vector2(9, 9)); }, false, false},
			{"a finger", [] { finger(0, Vector2(), true); }, true, false},
			{"the finger lifts", [] { finger(0, Vector2(), false); }, false, true},
			{"a thumb on a stick", [] { stick(JOY_AXIS_RIGHT_X, 1); }, false, false},
			{"a button", [] { pad_button(JOY_BUTTON_X, true, 1); }, true, false},
			{"E beside it", [] { key(KEY_E, true); }, true, false},
			{"the button is let go", [] { pad_button(JOY_BUTTON_X, false, 1); }, false, false},
			{"E is let go", [] { key(KEY_E, false); }, false, true},
	};
	// Asked before the first row, or W would be taken for a key that was down before anybody
	// asked.
	input_just_pressed(tree, any);
	idle();
	for (const auto &[what, happens, pressed, released] : cases) {
		happens();
		EXPECT_EQ(input_just_pressed(tree, any), pressed) << what;
		EXPECT_EQ(input_just_released(tree, any), released) << what;
		// Without a new event both answers must be gone one frame later, even while keys are still
		// down.
		idle();
		EXPECT_FALSE(input_just_pressed(tree, any)) << what;
		EXPECT_FALSE(input_just_released(tree, any)) << what;
	}
}

TEST_F(InputNamesTest, AStickHasItsOwnDeadZone) {
	const StringName right = "Pad: Left Stick Right";
	EXPECT_DOUBLE_EQ(input_strength(right), 0);
	stick(JOY_AXIS_LEFT_X, 0.6f);
	// What lies beyond the dead zone is stretched to 0..1. These numbers fit a dead zone of 0.2:
	// (0.6 - 0.2) / (1 - 0.2) = 0.5, and a tilt of 0.15 gives nothing.
	EXPECT_NEAR(input_strength(right), 0.5, 1e-6);
	EXPECT_TRUE(input_is_held(right)) << "pressed from half way";
	stick(JOY_AXIS_LEFT_X, 0.15f);
	EXPECT_DOUBLE_EQ(input_strength(right), 0);
	EXPECT_TRUE(input_is_stick_push(right));
	EXPECT_FALSE(input_is_stick_push("Key: W"));
}

TEST_F(InputNamesTest, KnowsEveryWayToNameAnInput) {
	const StringName either = "Key: E or Pad: Top Button (Y / Triangle)";
	EXPECT_FALSE(input_is_held(either));
	key(KEY_E, true);
	EXPECT_TRUE(input_is_held(either));
	EXPECT_TRUE(input_is_held("Any Key or Button"));
	EXPECT_EQ(input_action_for("ui_accept"), StringName("ui_accept"));
	// Names that nothing has give an empty action and count as not held, so a caller need not
	// check the name first.
	for (const char *unknown : {"", "Key: Nonsense", "Pad: Nothing", "whatever"}) {
		EXPECT_EQ(input_action_for(unknown), StringName()) << unknown;
		EXPECT_FALSE(input_is_held(unknown)) << unknown;
	}
}

TEST_F(InputNamesTest, NothingIsHeldWhileInputIsSwallowed) {
	key(KEY_W, true);
	Script *script = input_script();
	ASSERT_TRUE(script);
	EXPECT_TRUE(input_is_held("Key: W"));
	// The flag is set by hand here, so the functions under test have to be told of the change as
	// well. W stays down throughout and is held again without a new press.
	script->set("_swallowed", true);
	mark_input_swallowed();
	EXPECT_FALSE(input_is_held("Key: W"));
	script->call("give_back_input");
	EXPECT_TRUE(input_is_held("Key: W"));
}

TEST_F(InputNamesTest, APressIsRememberedUntilItIsTaken) {
	Script *script = input_script();
	ASSERT_TRUE(script);
	script->call("remember_presses_of", StringName("Key: W"));
	run(0.1);
	key(KEY_W, true);
	run(0.1);
	// The press is about 0.1 seconds old: recent enough for 0.5, too old for 0.05. Taking it then
	// makes even the wide window come up empty.
	EXPECT_TRUE((bool)script->call("pressed_lately", StringName("Key: W"), 0.5));
	EXPECT_FALSE((bool)script->call("pressed_lately", StringName("Key: W"), 0.05));
	script->call("take_press", StringName("Key: W"));
	EXPECT_FALSE((bool)script->call("pressed_lately", StringName("Key: W"), 0.5));
}

TEST_F(InputNamesTest, PlayersChangeTheirKeys) {
	Script *script = input_script();
	// The number picks whose label is wanted: 1 for the keyboard, 2 for the gamepad, 0 for
	// whichever of them was chosen last.
	const auto name = [&](int p_whose) { return String(script->call("key_name", StringName("jump"), p_whose)); };
	InputMap::get_singleton()->add_action("jump");
	Ref<InputEventKey> space;
	space.instantiate();
	space->set_physical_keycode(KEY_SPACE);
	Ref<InputEventJoypadButton> bottom;
	bottom.instantiate();
	bottom->set_button_index(JOY_BUTTON_A);
	InputMap::get_singleton()->action_add_event("jump", space);
	InputMap::get_singleton()->action_add_event("jump", bottom);
	EXPECT_EQ(name(1), String("Space"));
	EXPECT_EQ(name(2), String("Pad A"));

	Ref<InputEventKey> e;
	e.instantiate();
	e->set_keycode(KEY_E);
	// A new choice replaces only the events of its own kind of device, so E pushes out Space and
	// leaves the pad's button alone.
	script->call("bind", StringName("jump"), e, false);
	EXPECT_EQ(name(1), String("E"));
	EXPECT_EQ(name(2), String("Pad A")) << "the gamepad keeps its button";
	script->call("bind", StringName("jump"), bottom, false);
	EXPECT_EQ(name(0), String("Pad A")) << "a label for both goes by the last choice";
	script->call("bind", StringName("jump"), e, false);
	EXPECT_EQ(name(0), String("E"));
	key(KEY_E, true);
	EXPECT_TRUE(input_is_held("jump"));
	EXPECT_FALSE((bool)script->call("takes_a_stick", StringName("jump")));

	// The next game begins with the project's own keys.
	InputMap::get_singleton()->action_erase_events("jump");
	// The events were just erased from the input map, so E and Pad A can only come back from the
	// choices that bind() has kept.
	read_choices_again();
	EXPECT_EQ(name(0), String("E"));
	EXPECT_EQ(name(2), String("Pad A"));
	// Kept choices outlive the test, so they have to be dropped before another one asks for this
	// action.
	script->call("put_back_defaults");
}

TEST_F(InputNamesTest, AnInputActionAmongSeveralBringsItsOwn) {
	Script *script = input_script();
	const StringName name = "hop or Pad: Start";
	InputMap *map = InputMap::get_singleton();
	map->add_action("hop", 0.2f);
	Ref<InputEventKey> q;
	q.instantiate();
	q->set_physical_keycode(KEY_Q);
	map->action_add_event("hop", q);
	// Presses W, E and Q in turn and returns the letters of those that count as the input; the key
	// codes of letters are their characters, so chr() can write them. On the way it checks that
	// nothing stays held and that Start, the other half of the name, goes on working through each
	// change of keys.
	const auto heard_keys = [&] {
		String heard;
		for (const Key each : {KEY_W, KEY_E, KEY_Q}) {
			key(each, true);
			heard += input_is_held(name) ? String::chr(each) : String();
			key(each, false);
			EXPECT_FALSE(input_is_held(name));
		}
		pad_button(JOY_BUTTON_START, true);
		EXPECT_TRUE(input_is_held(name));
		pad_button(JOY_BUTTON_START, false);
		return heard;
	};
	const auto bind = [&](const Ref<InputEvent> &p_event) { script->call("bind", StringName("hop"), p_event, false); };
	EXPECT_EQ(heard_keys(), String("Q"));
	EXPECT_EQ(String(script->call("key_name", name, 1)), String("Q"));

	const auto e = new_event<InputEventKey>();
	e->set_keycode(KEY_E);
	bind(e);
	EXPECT_EQ(heard_keys(), String("E"));
	key(KEY_E, true);
	// E is still down while its action goes back to Q. The combined name must let go at once,
	// without waiting for the key to go up.
	bind(q);
	EXPECT_FALSE(input_is_held(name)) << "the key that was held is another's now";
	key(KEY_E, false);
	EXPECT_EQ(heard_keys(), String("Q"));

	const auto tilt = new_event<InputEventJoypadMotion>();
	tilt->set_axis(JOY_AXIS_LEFT_X);
	tilt->set_axis_value(1);
	bind(tilt);
	// The action was added with a dead zone of 0.2, so 0.3 holds it and 0.1 doesn't. A stick named
	// directly is held only from a strength of one half.
	for (const float share : {0.1f, 0.3f}) {
		stick(JOY_AXIS_LEFT_X, share);
		EXPECT_EQ(input_is_held(name), share > 0.2f) << "as far as the action itself says";
	}
	script->call("put_back_defaults");
	stick(JOY_AXIS_LEFT_X, 0);
	EXPECT_EQ(heard_keys(), String("Q"));
	map->erase_action("hop");
}

// With the program's first menu, pads are given a button to press the focused one.
TEST_F(FreshInputNamesTest, AnInputThatIsHeldStaysSoAsPadsLearnToAccept) {
	InputMap::get_singleton()->add_action("aim");
	const StringName bow = "aim or Key: W", menu = "ui_accept or Key: Q";
	// Both names must be known before the change, since the test is about what happens to names
	// already in use.
	for (const StringName &each : {bow, menu}) {
		input_is_held(each);
	}
	idle();
	key(KEY_W, true);
	// This gives ui_accept a pad button while W is down. The bow must neither let go nor report a
	// release because of it, and the menu must take up the new button although its name was asked
	// for earlier.
	input_script()->call("let_pads_accept");
	EXPECT_TRUE(input_is_held(bow));
	EXPECT_FALSE(input_just_released(tree, bow));
	EXPECT_FALSE(input_is_held(menu));
	pad_button(JOY_BUTTON_A, true);
	EXPECT_TRUE(input_is_held(menu));
	pad_button(JOY_BUTTON_A, false);
	InputMap::get_singleton()->erase_action("aim");
}

// ---- The actions and the condition that listen to inputs ----

TEST_F(InputNamesTest, EventOnInputHearsTapsAndHolds) {
	// The values go into the action's `when` as plain numbers, so their order must stay in step
	// with the choices there.
	enum { JUST_PRESSED, JUST_RELEASED, PRESSED, DOUBLE_TAPPED, HELD_FOR };
	struct Case {
		const char *what;
		int when;
		/// Seconds between changes of the key, which is up at first.
		std::vector<double> changes;
		size_t events;
	};
	// In the quick pair the key goes down at 0.1 and 0.25 seconds; in the slow one at 0.1 and
	// 0.55, which is too far apart. Of three quick taps the first two are used up as a pair, so
	// the third has no partner. A hold of 1 second counts once and doesn't repeat, and 0.2 seconds
	// is too short where 0.5 is enough.
	const Case cases[] = {
			{"a press", JUST_PRESSED, {0.1, 0.5}, 1},
			{"a release", JUST_RELEASED, {0.1, 0.5}, 1},
			{"two taps soon after one another", DOUBLE_TAPPED, {0.1, 0.05, 0.1, 0.05}, 1},
			{"two slow taps", DOUBLE_TAPPED, {0.1, 0.05, 0.4, 0.05}, 0},
			{"three quick taps are one pair", DOUBLE_TAPPED, {0.1, 0.05, 0.05, 0.05, 0.05, 0.05}, 1},
			{"a hold", HELD_FOR, {0.1, 1}, 1},
			{"two holds", HELD_FOR, {0.1, 0.5, 0.1, 0.5}, 2},
			{"a short press", HELD_FOR, {0.1, 0.2}, 0},
	};
	for (const Case &each : cases) {
		play(Array::make(make("SCEventOnInputAction",
				{{"input_action", "Key: W"}, {"when", each.when}, {"event_name", "it"},
						{"store_held_seconds_in", "held"}})));
		bool down = false;
		for (const double seconds : each.changes) {
			run(seconds);
			// Waits first and then flips the key, so the changes begin with a press, and an even
			// number of them leaves the key up for the next case.
			key(KEY_W, down = !down);
		}
		run(0.1);
		EXPECT_EQ(heard().size(), each.events) << each.what;
		memdelete(machine);
	}
}

TEST_F(InputNamesTest, TellsOnceOfANameThatNothingHas) {
	// The text beside each action is the name complained about and the input suggested instead,
	// parted by a comma and a space, so neither may contain that pair. Of several inputs joined by
	// "or" only the unknown one is named.
	const std::pair<Ref<Resource>, const char *> cases[] = {
			{make("SCEventOnInputAction", {{"input_action", "Tab"}}), "Tab, Key: Tab"},
			{make("SCEventOnInputAction", {{"input_action", "pause the game"}}), "pause the game, Key: Escape"},
			{make("SCGetInputVectorAction", {{"left_action", "Left"}}), "Left, Key: Left"},
			{make("SCEventOnInputAction", {{"input_action", "Key: Entr or Pad: Start"}}), "Key: Entr, Key: Escape"},
			{make("SCEventOnInputAction", {{"input_action", "Key: Escape or Pad: B"}}),
					"Pad: B, Pad: Right Button (B / Circle)"},
			{make("SCEventOnInputAction", {{"input_action", "ui_accept or Pad: Start"}}), ""},
			{make("SCEventOnInputAction", {{"input_action", "Any Key or Button"}}), ""},
			{make("SCGetInputVectorAction", {{"left_action", ""}, {"right_action", ""}}), ""},
	};
	for (const auto &[action, told] : cases) {
		warnings.clear();
		// The second machine plays the very same action and must add no second warning.
		for (int times = 0; times < 2; times++) {
			play(Array::make(action));
			run(0.1);
			memdelete(machine);
		}
		const String name = String(told).get_slice(", ", 0), key = String(told).get_slice(", ", 1);
		const String text = vformat("The machine on %s waits for the input %s, which is no key, no button and no input "
									"action in Project Settings. Write an input like this: %s.",
				root->get_name(), name, key);
		EXPECT_EQ(warnings, *told ? std::vector<std::string>{text.utf8().get_data()} : std::vector<std::string>());
	}
}

TEST_F(InputNamesTest, APressCountsOnlyInsideItsArea) {
	// Those who stand in this area are its children.
	Node *area =
			Object::cast_to<Node>(scripted("extends Node\nfunc get_overlapping_bodies():\n\treturn get_children()\n"));
	root->add_child(area);
	Node *player = add("Player", area);
	// Presses and lets go of W once with a fresh machine on the given node and returns the number
	// of events. The machine is freed, so the next call's press isn't heard by an old one too.
	const auto events_of_a_press = [&](const NodePath &p_area, Node *p_on = nullptr) {
		play(Array::make(make("SCEventOnInputAction",
					 {{"input_action", "Key: W"}, {"event_name", "open"}, {"only_while_inside", p_area}})),
				{}, p_on);
		run(0.1);
		key(KEY_W, true);
		run(0.1);
		key(KEY_W, false);
		const size_t events = heard().size();
		memdelete(machine);
		return events;
	};
	EXPECT_EQ(events_of_a_press(area->get_path()), 0u);
	EXPECT_EQ(events_of_a_press(area->get_path(), player), 1u) << "he hides there, and has left the group for that";
	// This area reports its own parent as standing in it. For a machine on that parent this must
	// not count, or whoever carries an area would be inside it all the time.
	Node *own_area =
			Object::cast_to<Node>(scripted("extends Node\nfunc get_overlapping_bodies():\n\treturn [get_parent()]\n"));
	player->add_child(own_area);
	EXPECT_EQ(events_of_a_press(own_area->get_path(), player), 0u) << "as a door does";
	player->add_to_group("player");
	// The machine is on neither the area nor the player here, so only somebody in the player group
	// counts. The first call failed for want of that group.
	EXPECT_EQ(events_of_a_press(area->get_path()), 1u);
	EXPECT_EQ(warnings.size(), 0u);

	EXPECT_EQ(events_of_a_press(player->get_path()), 0u);
	EXPECT_EQ(events_of_a_press(NodePath("/root/Nowhere")), 0u);
	ASSERT_EQ(warnings.size(), 2u);
	EXPECT_NE(warnings[0].find("names Player, a Node, which nobody can stand inside"), std::string::npos);
	EXPECT_NE(warnings[1].find("names /root/Nowhere, and there is no node there"), std::string::npos);
}

// Both states listen to the same key. Second is entered by a press while W is still down and must
// not take that press for its own, or one push would run on to Third.
TEST_F(InputNamesTest, APressLeadsOnlyOneStateOn) {
	const Array actions =
			Array::make(make("SCEventOnInputAction", {{"input_action", "Key: W"}, {"event_name", "next"}}));
	play_states(Array::make(state("First", actions, Array::make(transition("next", "Second"))),
			state("Second", actions, Array::make(transition("next", "Third"))), state("Third", Array())));
	run(0.1);
	key(KEY_W, true);
	run(0.1);
	EXPECT_EQ(machine->get("current_state").stringify(), "Second");
	key(KEY_W, false);
	run(0.1);
	key(KEY_W, true);
	run(0.1);
	EXPECT_EQ(machine->get("current_state").stringify(), "Third");
}

TEST_F(InputNamesTest, TheDirectionHeldGoesIntoAVariable) {
	const Ref<Resource> read = make("SCGetInputVectorAction",
			{{"left_action", "Pad: Left Stick Left"}, {"right_action", "Pad: Left Stick Right"}, {"up_action", ""},
					{"store_strength_in", "strength"}, {"keep_last_direction", true}});
	// The action names no variable for the direction, so it is looked for in "move".
	play(Array::make(read));
	EXPECT_EQ(value("move"), Variant(Vector2()));
	stick(JOY_AXIS_LEFT_X, -0.6f);
	idle();
	EXPECT_TRUE(Vector2(value("move")).is_equal_approx(Vector2(-0.5, 0)));
	EXPECT_NEAR(value("strength"), 0.5, 1e-5);
	// A tilt of 0.1 is inside the dead zone: the strength falls to 0, but the direction stays at
	// the last one, as keep_last_direction asks.
	stick(JOY_AXIS_LEFT_X, 0.1f);
	idle();
	EXPECT_TRUE(Vector2(value("move")).is_equal_approx(Vector2(-0.5, 0))) << "the aim stays";
	EXPECT_NEAR(value("strength"), 0, 1e-5);
	EXPECT_EQ(warnings.size(), 0u);
}

TEST_F(InputNamesTest, APressBeforeTheStateStillCounts) {
	const Ref<Resource> condition = make("SCInputCondition", {{"input_action", "Key: W"}, {"remembered_for", 0.2}});
	const Ref<Resource> check =
			make("SCCheckAction", {{"condition", condition}, {"true_event", "jump"}, {"false_event", "no"}});
	play_states(Array::make(state("Air", Array(), Array::make(transition("land", "Ground"))),
			state("Ground", Array::make(check), Array::make(transition("fall", "Air")))));
	run(0.1);
	key(KEY_W, true);
	run(0.1);
	// heard() hands over the events since it was last called, which is why the call after "fall"
	// drops its result.
	const auto lands = [&] {
		machine->call("send_event", "land");
		return heard();
	};
	EXPECT_EQ(lands(), (Words{"land", "jump"}));
	machine->call("send_event", "fall");
	heard();
	// No time has run since the first landing, so the press is still within its 0.2 seconds; only
	// its having been taken explains the "no".
	EXPECT_EQ(lands(), (Words{"land", "no"})) << "it was taken";

	key(KEY_W, false);
	key(KEY_W, true);
	run(0.1);
	// This press is also only 0.1 seconds old and nobody has taken it, but the machine starts
	// after it, and a new machine doesn't inherit earlier presses.
	play(Array::make(check));
	EXPECT_EQ(heard(), Words{"no"}) << "it was for somebody before him";
}

TEST_F(InputNamesTest, AnyPressCountsOnceHoweverManyTicksThereAre) {
	// With few ticks a key can go down and up between two of them, and with many one press could
	// be seen by several. Each run(0.1) holds 2 ticks at 20 and 24 at 240, and the five presses
	// must give five events either way.
	for (const int ticks : {20, 60, 240}) {
		Engine::get_singleton()->set_physics_ticks_per_second(ticks);
		play(Array::make(make("SCEventOnInputAction",
				{{"input_action", "Any Key or Button"}, {"event_name", "pressed"}, {"run_mode", 1}})));
		machine->set("physics_tick", true);
		run(0.1);
		heard();
		for (int press = 0; press < 5; press++) {
			// Down and up again before the next frame.
			key(KEY_E, true);
			key(KEY_E, false);
			run(0.1);
		}
		EXPECT_EQ(heard().size(), 5u) << ticks;
		memdelete(machine);
	}
}
