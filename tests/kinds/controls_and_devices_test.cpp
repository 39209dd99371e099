// Combos, keys that players choose, gamepads that buzz, and phones that are tilted and turned.
#include "full_disk.h"
#include "kind_stage.h"
#include "kinds/input/devices_script.h"
#include "pressing.h"
#include "world/input.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/json.hpp>
#include <godot_cpp/classes/project_settings.hpp>

using namespace stage;

namespace {

class ControlsAndDevicesTest : public KindStage {
protected:
	static constexpr const char *STRENGTH = "SCGetActionStrengthAction", *COMBO = "SCInputComboAction",
								*REBIND = "SCRebindInputAction", *LAST = "SCLastDeviceAction",
								*PADS = "SCJoypadConnectedAction", *VIBRATE = "SCVibrateAction",
								*MOTION = "SCDeviceMotionAction", *ORIENTATION = "SCScreenOrientationAction";
	// These go as plain numbers into the settings change and which_inputs, and Kind also into the
	// script's key_name, so their order has to match what the actions and the script take them
	// for.
	enum Change { WAIT, SHOW, PUT_BACK };
	enum Kind { EITHER, KEYBOARD_AND_MOUSE, GAMEPAD };

	void SetUp() override {
		KindStage::SetUp();
		InputMap::get_singleton()->add_action("jump");
		put_jump_on(KEY_SPACE);
	}
	void TearDown() override {
		input_script()->call("put_back_defaults");
		KindStage::TearDown();
	}

	static Array combo(const Array &p_inputs, const Settings &p_more = {}) {
		const Ref<Resource> made = make(COMBO, {{"inputs", p_inputs}, {"event_name", "done"}});
		for (const auto &[name, value] : p_more) {
			made->set(name, value);
		}
		return Array::make(made);
	}
	static void tap(Key p_key) {
		key(p_key, true);
		key(p_key, false);
	}
	/// The engine's word that a gamepad came or went; it still finds none.
	static void plug(int p_pad, bool p_connected) {
		Input::get_singleton()->emit_signal("joy_connection_changed", p_pad, p_connected);
	}
	static void click() {
		for (const bool down : {true, false}) {
			const auto event = new_event<InputEventMouseButton>();
			event->set_button_index(MOUSE_BUTTON_LEFT);
			event->set_pressed(down);
			happens(event);
		}
	}

	/// Waits for a new key for jump, tells of its events, and says on which key jump was.
	void choose_key(const Settings &p_settings = {}) {
		const Ref<Resource> rebind = make(REBIND,
				{{"input_action", "jump"}, {"store_key_name_in", "key"}, {"bound_event", "bound"},
						{"cancelled_event", "gave up"}});
		for (const auto &[name, value] : p_settings) {
			rebind->set(name, value);
		}
		// Asking leads to Menu once the action has finished, so the state tells whether it still
		// waits. The time run at the end lets the action begin to listen before a test presses
		// something.
		play_states(Array::make(state("Asking", Array::make(rebind), Array::make(transition("FINISHED", "Menu"))),
				state("Menu", Array())));
		run(0.1);
	}
	/// And on a gamepad button.
	static void put_jump_on(Key p_key) {
		InputMap::get_singleton()->action_erase_events("jump");
		const auto event = new_event<InputEventKey>(-1);
		event->set_physical_keycode(p_key);
		const auto bottom = new_event<InputEventJoypadButton>(-1);
		bottom->set_button_index(JOY_BUTTON_A);
		InputMap::get_singleton()->action_add_event("jump", event);
		InputMap::get_singleton()->action_add_event("jump", bottom);
	}
	/// As if the player had closed the game: jump is where the game puts it until the choices are read.
	static void start_anew(Key p_key = KEY_SPACE) {
		put_jump_on(p_key);
		read_choices_again();
	}
	/// As the project's settings hold one that is on this key.
	static Dictionary project_control(Key p_key) {
		const auto event = new_event<InputEventKey>(-1);
		event->set_keycode(p_key);
		Dictionary control;
		control["deadzone"] = 0.2;
		control["events"] = Array::make(event);
		return control;
	}
	static String jump_key(Kind p_kind = KEYBOARD_AND_MOUSE) {
		return input_script()->call("key_name", StringName("jump"), (int)p_kind);
	}
};
// Both tests on this fixture are about what comes once in a game: the first machine that puts
// controls on their keys, and warnings that aren't repeated.
class FreshControlsAndDevicesTest : public ControlsAndDevicesTest {};

} // namespace

/// The first machine of a game puts the controls on their keys.
TEST_F(FreshControlsAndDevicesTest, AScriptThatAsksTheEngineHearsTheChosenKeyInTheNextGame) {
	// The unnamed file object is gone at the end of the statement, which closes the file, so the
	// text is written before start_anew reads it. As start_anew puts jump on Space first, F can
	// come from nowhere but the file.
	FileAccess::open("user://tallowmere_controls.json", FileAccess::WRITE)->store_string(R"({"jump": ["Key: F"]})");
	start_anew();
	play(Array());
	key(KEY_F, true);
	run(0.1);
	EXPECT_TRUE(Input::get_singleton()->is_action_pressed("jump"));
	key(KEY_F, false);
}

// ---- Words ----

TEST_F(ControlsAndDevicesTest, TheirLines) {
	expect_summaries({
			{STRENGTH, {}, "strength = Pad: Right Trigger, 0 to 1"},
			{COMBO, {}, "Pick the keys or buttons of the combo"},
			{COMBO, {{"inputs", Array::make("Key: S", "Pad: Start", "Mouse: Left Button", "ui_up")}},
					"S then Start then Left Button then ui_up sends (pick one)"},
			{REBIND, {}, "Wait for a new key or button for "},
			{REBIND, {{"which_inputs", KEYBOARD_AND_MOUSE}, {"input_action", "jump"}}, "Wait for a new key for jump"},
			{REBIND, {{"which_inputs", GAMEPAD}, {"input_action", "jump"}}, "Wait for a new gamepad button for jump"},
			{REBIND, {{"change", SHOW}, {"input_action", "jump"}, {"store_key_name_in", "k"}}, "k = the key for jump"},
			{REBIND, {{"change", PUT_BACK}}, "Put every control back"},
			{LAST, {}, "device = the device used last"},
			{LAST, {{"changed_event", "new"}}, "device = the device used last, and a change sends new"},
			{PADS, {}, "gamepads = the number of gamepads connected"},
			{PADS, {{"connected_event", "come"}, {"disconnected_event", "gone"}},
					"A gamepad connected sends come, disconnected sends gone"},
			{VIBRATE, {}, "Buzz the pad used last for 0.3 s"},
			{VIBRATE, {{"pad", 2}, {"change", 1}}, "Stop pad 2 buzzing"},
			{MOTION, {{"store_accelerometer_in", "shake"}}, "gravity = the gravity, shake = the accelerometer"},
			{MOTION, {{"store_gravity_in", ""}}, "Read the phone's motion sensors (pick a variable)"},
			{ORIENTATION, {{"changed_event", "turned"}}, "orientation = portrait or landscape, turning sends turned"},
			{ORIENTATION, {{"store_in", ""}}, "Read which way the screen is held (pick a variable)"},
			{ORIENTATION, {{"mode", 1}, {"orientation", 6}}, "Turn the screen to whichever way it is held"},
			{ORIENTATION, {{"mode", 1}, {"orientation", 9}}, ""},
	});
}

TEST_F(ControlsAndDevicesTest, TheInspectorShowsWhatApplies) {
	expect_shown({
			{REBIND, {},
					"change input_action which_inputs store_key_name_in bound_event cancelled_event keep_the_old_keys"},
			{REBIND, {{"change", SHOW}}, "change input_action which_inputs store_key_name_in"},
			{REBIND, {{"change", PUT_BACK}}, "change"},
			{VIBRATE, {{"change", 1}}, "change pad"},
			{ORIENTATION, {}, "mode store_in changed_event"},
			{ORIENTATION, {{"mode", 1}}, "mode orientation"},
	});
}

TEST_F(FreshControlsAndDevicesTest, SaysWhatIsMissing) {
	expect_complaints({
			{REBIND, {}, "Rebind Input on Machine has no control picked, so there is nothing to change."},
			{REBIND, {{"change", SHOW}, {"input_action", "Key: Nonsense"}},
					"Rebind Input on Machine: Key: Nonsense is not a key, a button or an input action in Project "
					"Settings, so there is nothing to show."},
			{VIBRATE, {}, "Vibrate on Machine: no gamepad is plugged in, so nothing buzzes."},
			{ORIENTATION, {},
					"Screen Orientation on Machine: orientation holds an int, and this gives the word landscape, so it "
					"was not changed. Store it in a String variable.",
					{{"orientation", 5}}},
			{ORIENTATION, {{"mode", 1}}, "Screen Orientation on Machine: this computer's screen cannot be turned"},
			{MOTION, {{"run_mode", 0}}, "Device Motion on Machine: this computer has no motion sensors"},
	});
	// The rows above have already brought the warnings about turning the screen and about motion
	// sensors, so using both once more has to stay silent. Played before those rows, these two
	// calls would warn.
	warnings.clear();
	after(ORIENTATION, {{"mode", 1}}, {}, "x");
	after(MOTION, {}, {}, "x");
	EXPECT_EQ(warnings.size(), 0u) << "what the computer can't do is said once in a game";
}

// ---- Combos and strengths ----

TEST_F(ControlsAndDevicesTest, ACombo) {
	struct Press {
		Key key;
		double seconds_before = 0.1;
	};
	struct Case {
		const char *what;
		std::vector<Key> combo;
		std::vector<Press> presses;
		size_t events;
	};
	// The longest gap allowed lies between 0.3 and 0.6 s. For the combo S S E with the presses S S
	// S S E, the third S comes where E is due, breaks the try and counts as the first S of the
	// next. The fourth S and the E complete that one, which makes one event.
	const Case cases[] = {
			{"soon enough", {KEY_S, KEY_E}, {{KEY_S}, {KEY_E, 0.3}}, 1},
			{"too late", {KEY_S, KEY_E}, {{KEY_S}, {KEY_E, 0.6}}, 0},
			{"something else between", {KEY_S, KEY_E}, {{KEY_S}, {KEY_Q}, {KEY_E}}, 0},
			{"what breaks it begins the next", {KEY_S, KEY_S, KEY_E}, {{KEY_S}, {KEY_S}, {KEY_S}, {KEY_S}, {KEY_E}}, 1},
			{"two in one frame", {KEY_S, KEY_E, KEY_Q}, {{KEY_S}, {KEY_E, 0}, {KEY_Q}}, 1},
			{"one press is only one of them", {KEY_S, KEY_S, KEY_E}, {{KEY_S}, {KEY_E}}, 0},
			{"every press of a single key", {KEY_S}, std::vector<Press>(10, {KEY_S}), 10},
			{"no keys", {}, {{KEY_S}}, 0},
	};
	// 0 stands for a machine that works by frames, the others for physics ticks. At 20 ticks each
	// lasts 0.05 s, so a tap can begin and end between two of them and must still be heard.
	for (const int ticks : {0, 20, 60, 240}) {
		Engine::get_singleton()->set_physics_ticks_per_second(std::max(ticks, 20));
		for (const Case &each : cases) {
			Array inputs;
			for (const Key key : each.combo) {
				inputs.push_back(String("Key: ") + String::chr(key));
			}
			play(combo(inputs));
			machine->set("physics_tick", ticks > 0);
			for (const Press &press : each.presses) {
				run(press.seconds_before);
				tap(press.key);
			}
			run(0.1);
			EXPECT_EQ(heard().size(), each.events) << each.what << " at " << ticks;
			memdelete(machine);
		}
	}
}

TEST_F(ControlsAndDevicesTest, HeldKeysAndSticksDontBreakACombo) {
	InputMap::get_singleton()->add_action("down", 0.2);
	const auto push = new_event<InputEventJoypadMotion>(-1);
	push->set_axis(JOY_AXIS_LEFT_Y);
	push->set_axis_value(1);
	InputMap::get_singleton()->action_add_event("down", push);
	play(combo(Array::make("down", "Key: S", "Key: E")));
	run(0.1);
	// It is pressed before the stick passes half way.
	for (const float tilt : {0.3f, 0.45f, 0.7f, 1.0f}) {
		// With a dead zone of 0.2, the first tilt of 0.3 already presses the action. The later
		// ones are more motion of a stick that is held, and must not count as another input.
		stick(JOY_AXIS_LEFT_Y, tilt);
		run(FRAME);
	}
	key(KEY_S, true);
	// S is sent again as a held key does, and the other axis drifts up to 0.4. Neither is a new
	// press, so E still completes the combo.
	for (int i = 0; i < 5; i++) {
		run(FRAME);
		key(KEY_S, true, true);
		stick(JOY_AXIS_LEFT_X, 0.1f * i);
	}
	tap(KEY_E);
	run(0.1);
	EXPECT_EQ(heard(), Words{"done"});
}

TEST_F(ControlsAndDevicesTest, OnlyThePlayersOwnGamepadBreaksACombo) {
	Array inputs;
	for (const JoyButton button : {JOY_BUTTON_A, JOY_BUTTON_X}) {
		const StringName name = vformat("first player's %d", button);
		const auto event = new_event<InputEventJoypadButton>(0);
		event->set_button_index(button);
		InputMap::get_singleton()->add_action(name);
		InputMap::get_singleton()->action_add_event(name, event);
		inputs.push_back(name);
	}
	play(combo(inputs));
	// B is pressed between A and X, on the pad of this round. On pad 0 it breaks the combo of the
	// player who holds that pad; on pad 1 it is somebody else's press. So the number of events
	// equals the number of the pad.
	for (const int pad : {0, 1}) {
		for (const auto &[button, on] : {std::pair(JOY_BUTTON_A, 0), {JOY_BUTTON_B, pad}, {JOY_BUTTON_X, 0}}) {
			run(0.1);
			pad_button(button, true, on);
			pad_button(button, false, on);
		}
		run(0.1);
		EXPECT_EQ(heard().size(), (size_t)pad);
	}
}

TEST_F(ControlsAndDevicesTest, HowFarATriggerIsPulled) {
	play(Array::make(make(STRENGTH), make(STRENGTH, {{"run_mode", 0}, {"store_in", "first"}})));
	stick(JOY_AXIS_TRIGGER_RIGHT, 0.5);
	run(FRAME);
	EXPECT_NEAR(value("strength"), 0.5, 0.03);
	EXPECT_EQ(value("first"), Variant(0.0));
}

// ---- Keys that players choose ----

TEST_F(ControlsAndDevicesTest, JumpIsPutOnF) {
	choose_key();
	EXPECT_EQ(value("key"), Variant("Space"));
	Node *chooser = machine;
	play(Array::make(
			make("SCEventOnInputAction", {{"input_action", "jump"}, {"event_name", "jumped"}, {"run_mode", 1}})));
	// The listener works at 20 ticks per second and may look at the key only after the chooser has
	// put jump on it. The press of F that made the choice must not reach it as a jump.
	machine->set("physics_tick", true);
	Engine::get_singleton()->set_physics_ticks_per_second(20);
	run(0.2);
	tap(KEY_F);
	run(0.3);
	EXPECT_EQ(heard_by(chooser), Words{"bound"});
	EXPECT_EQ(chooser->call("get_value", "key", Variant()), Variant("F"));
	EXPECT_EQ(chooser->get("current_state").stringify(), "Menu");
	EXPECT_EQ(heard(), Words{}) << "the press that chose the key is none";

	// The result is the same in this game and in one begun anew: F and the untouched gamepad
	// button jump, while Space, which F has replaced, does nothing. Three presses therefore give
	// two events.
	for (const bool restarted : {false, true}) {
		if (restarted) {
			start_anew();
		}
		EXPECT_EQ(jump_key(), "F");
		EXPECT_EQ(jump_key(GAMEPAD), "Pad A");
		tap(KEY_F);
		run(0.1);
		pad_button(JOY_BUTTON_A, true);
		pad_button(JOY_BUTTON_A, false);
		run(0.1);
		tap(KEY_SPACE);
		run(0.1);
		EXPECT_EQ(heard(), (Words{"jumped", "jumped"})) << restarted;
	}
}

/// Only a screen has a keyboard.
class ShownControlsAndDevicesTest : public ControlsAndDevicesTest {
protected:
	/// "de" has Y and Z the other way round.
	void set_keyboard(const char *p_country) {
		// The layout is changed for the whole display, not just for this program, which is why
		// TearDown sets us again.
		ASSERT_EQ(OS::get_singleton()->execute("setxkbmap", PackedStringArray({p_country})), 0);
		run(0.1);
	}
	void TearDown() override {
		set_keyboard("us");
		ControlsAndDevicesTest::TearDown();
	}
};

TEST_F(ShownControlsAndDevicesTest, AKeyIsWhatItSaysOnThePlayersKeyboard) {
	set_keyboard("de");
	const auto press_the_one_that_says_y = [] {
		// On this layout the key in the place of Z says Y, hence the two different codes. Copies
		// are sent, so that setting pressed to false for the release doesn't alter the press that
		// was handed over before.
		const auto event = new_event<InputEventKey>();
		event->set_keycode(KEY_Y);
		event->set_physical_keycode(KEY_Z);
		for (const bool down : {true, false}) {
			event->set_pressed(down);
			happens(Ref<InputEvent>(event->duplicate()));
		}
	};
	InputMap *map = InputMap::get_singleton();
	map->action_erase_events("jump");
	const auto place = new_event<InputEventKey>(-1);
	// Jump is bound to a place here, not to a letter. That place says Z on this keyboard, so Z is
	// the name shown until the player chooses.
	place->set_physical_keycode(KEY_Y);
	map->action_add_event("jump", place);
	EXPECT_EQ(jump_key(), "Z");
	choose_key();
	press_the_one_that_says_y();
	run(0.1);
	for (const bool restarted : {false, true}) {
		if (restarted) {
			start_anew();
		}
		EXPECT_EQ(jump_key(), "Y") << restarted;
		press_the_one_that_says_y();
		EXPECT_TRUE(input_just_pressed(tree, "jump")) << restarted;
		run(0.1);
	}
	input_script()->call("put_back_defaults");
	EXPECT_EQ(jump_key(), "Z");
}

TEST_F(ControlsAndDevicesTest, AKeyIsLetGoWhileAScriptLoadsTheControlsAnew) {
	EXPECT_FALSE(input_is_held("Key: Q"));
	key(KEY_Q, true);
	EXPECT_TRUE(input_is_held("Key: Q"));
	// This empties the engine's input map and fills it from the project's settings, so an action
	// that was made while the game ran is gone just while Q is down. The release has to be noticed
	// all the same.
	InputMap::get_singleton()->load_from_project_settings();
	key(KEY_Q, false);
	EXPECT_FALSE(input_is_held("Key: Q"));
}

TEST_F(ControlsAndDevicesTest, AControlThatAScriptMakesLaterIsOnTheChosenKey) {
	// Two sorts of controls are needed: duck is in the project's settings and comes back when they
	// are loaded, while dig is made by code and is missing after a reload until make_dig is called
	// again.
	ProjectSettings::get_singleton()->set_setting("input/duck", project_control(KEY_C));
	InputMap *map = InputMap::get_singleton();
	map->load_from_project_settings();
	const auto make_dig = [&] {
		map->add_action("dig");
		const auto event = new_event<InputEventKey>(-1);
		event->set_keycode(KEY_D);
		map->action_add_event("dig", event);
	};
	const auto digs = [&](Key p_key) {
		key(p_key, true);
		const bool yes = Input::get_singleton()->is_action_pressed("dig");
		key(p_key, false);
		return yes;
	};
	const auto choose = [&](const char *p_control, Key p_key) {
		choose_key({{"input_action", p_control}});
		tap(p_key);
		run(0.1);
	};
	make_dig();
	choose("dig", KEY_F);
	EXPECT_TRUE(digs(KEY_F) && !digs(KEY_D));

	// The next game.
	map->load_from_project_settings();
	read_choices_again();
	play(Array());
	run(0.1);
	// Another choice is made and saved while dig doesn't exist. The F that was chosen for dig must
	// survive this, and be in place after the two calls of idle that follow make_dig.
	choose("duck", KEY_G);
	make_dig();
	idle();
	idle();
	EXPECT_TRUE(digs(KEY_F) && !digs(KEY_D));

	// A script has taken the project's control away, too.
	map->erase_action("duck");
	play(Array::make(make(REBIND, {{"change", PUT_BACK}})));
	EXPECT_TRUE(digs(KEY_D) && !digs(KEY_F));
	EXPECT_EQ(input_script()->call("key_name", "duck"), Variant("C"));
	ProjectSettings::get_singleton()->set_setting("input/duck", Variant());
}

TEST_F(ControlsAndDevicesTest, AMenuShowsTheChosenKeyOfAControlThatWasJustMade) {
	FileAccess::open("user://tallowmere_controls.json", FileAccess::WRITE)->store_string(R"({"dig": ["Key: F"]})");
	start_anew();
	EXPECT_EQ(jump_key(), "Space");
	const auto event = new_event<InputEventKey>(-1);
	event->set_physical_keycode(KEY_D);
	// The file was read before dig existed, and no time passes after it is made with D. The menu
	// has to show the chosen F at once all the same.
	InputMap::get_singleton()->add_action("dig");
	InputMap::get_singleton()->action_add_event("dig", event);
	EXPECT_EQ(after(REBIND, {{"change", SHOW}, {"input_action", "dig"}, {"store_key_name_in", "key"}}, {}, "key"),
			Variant("F"));
}

TEST_F(ControlsAndDevicesTest, ChoicesOfAnEarlierVersionWork) {
	const String path = "user://tallowmere_controls.json";
	FileAccess::open(path, FileAccess::WRITE)
			->store_string(R"({"jump":["Mouse: Right Button","Key: Space"],"fly":["Key: F"]})");
	start_anew();
	EXPECT_EQ(jump_key(), "Mouse Right Button");
	tap(KEY_SPACE);
	EXPECT_TRUE(input_just_pressed(tree, "jump"));
	choose_key({{"which_inputs", GAMEPAD}});
	pad_button(JOY_BUTTON_B, true);
	pad_button(JOY_BUTTON_B, false);
	run(0.1);
	// The newly chosen button goes to the front, and the older inputs of jump keep their order
	// behind it. fly is no control of this game, yet saving writes it back as it was.
	const Dictionary saved = JSON::parse_string(FileAccess::get_file_as_string(path));
	EXPECT_EQ(saved["fly"], Variant(Array::make("Key: F"))) << "the game no longer has it";
	EXPECT_EQ(
			saved["jump"], Variant(Array::make("Pad: Right Button (B / Circle)", "Mouse: Right Button", "Key: Space")));
}

TEST_F(ControlsAndDevicesTest, AGamepadButtonLeavesTheKeysToAMenuOfTheGamesOwn) {
	const auto choose_button = [&](JoyButton p_button) {
		choose_key({{"which_inputs", GAMEPAD}});
		pad_button(p_button, true);
		pad_button(p_button, false);
		run(0.1);
	};
	choose_key();
	tap(KEY_F);
	run(0.1);
	choose_button(JOY_BUTTON_B);
	start_anew();
	EXPECT_EQ(jump_key(), "F") << "both were chosen";
	EXPECT_EQ(jump_key(GAMEPAD), "Pad B");

	// There, the player puts it on Q.
	put_jump_on(KEY_Q);
	// This choice is about the gamepad, but the game's own menu has moved jump to Q since F was
	// chosen, so F must not come back with it. In the games after that, the key is the one the
	// game itself sets, Q or E, while X comes from the saved choice.
	choose_button(JOY_BUTTON_X);
	EXPECT_EQ(jump_key(), "Q");
	for (const Key chosen_there : {KEY_Q, KEY_E}) {
		start_anew(chosen_there);
		EXPECT_EQ(jump_key(), String::chr(chosen_there));
		EXPECT_EQ(jump_key(GAMEPAD), "Pad X");
	}
}

TEST_F(ControlsAndDevicesTest, EachOfTwoPlayersKeepsAGamepad) {
	constexpr int SECOND = 1;
	const Ref<InputEvent> bottom = InputMap::get_singleton()->action_get_events("jump")[1];
	for (const bool restarted : {false, true}) {
		InputMap::get_singleton()->action_erase_events("jump");
		bottom->set_device(SECOND);
		InputMap::get_singleton()->action_add_event("jump", bottom);
		if (restarted) {
			read_choices_again();
		} else {
			choose_key({{"which_inputs", GAMEPAD}});
			pad_button(JOY_BUTTON_B, true);
			pad_button(JOY_BUTTON_B, false);
			run(0.2);
		}
		EXPECT_EQ(jump_key(GAMEPAD), "Pad B");
		const TypedArray<InputEvent> inputs = InputMap::get_singleton()->action_get_events("jump");
		// One input is left, as B has taken the place of the bottom button. It has to take over
		// that button's device as well, or the second player's control would no longer be bound to
		// the second gamepad.
		ASSERT_EQ(inputs.size(), 1);
		EXPECT_EQ(Ref<InputEvent>(inputs[0])->get_device(), SECOND) << restarted;
	}
}

TEST_F(ControlsAndDevicesTest, TheMenuHearsNothingOfTheChoice) {
	Button *button = add<Button>("Change");
	int pressed = 0;
	button->connect("pressed", doing([&] { pressed++; }));
	button->grab_focus();
	add<Probe>("Menu");
	// Enter and Escape are also the keys of ui_accept and ui_cancel, so a press that leaked
	// through would push the focused button or show up as held. The second round is given up, so
	// jump stays on Enter.
	for (const auto &[chosen, event] : {std::pair(KEY_ENTER, "bound"), std::pair(KEY_ESCAPE, "gave up")}) {
		choose_key();
		told();
		key(chosen, true);
		run(0.1);
		EXPECT_TRUE(input_is_held("ui_accept") == false && input_is_held("ui_cancel") == false);
		key(chosen, false);
		run(0.1);
		EXPECT_EQ(heard(), Words{event});
		EXPECT_EQ(pressed, 0);
		EXPECT_EQ(jump_key(), "Enter");
		memdelete(machine);
	}
	tap(KEY_ENTER);
	EXPECT_EQ(pressed, 1) << "afterwards it hears again";
	key(KEY_ESCAPE, true);
	EXPECT_TRUE(input_is_held("ui_cancel"));
	key(KEY_ESCAPE, false);
}

TEST_F(ControlsAndDevicesTest, NobodyWalksWhileAKeyIsChosen) {
	play(Array::make(make("SCGetInputVectorAction")));
	Node *walker = machine;
	const auto direction = [&] { return Vector2(walker->call("get_value", "move", Variant())); };
	// The key stays down through the whole test. The direction drops to zero just while the other
	// machine waits for a key, and returns without a new press. In the round with 0 s, that
	// waiting has not begun and the walker never stops.
	key(KEY_LEFT, true);
	run(0.1);
	EXPECT_EQ(direction(), Vector2(-1, 0));
	// The state is left while it waits, and even before it has begun to.
	for (const double seconds : {0.1, 0.0}) {
		play_states(Array::make(state("Asking", Array::make(make(REBIND, {{"input_action", "jump"}})),
										Array::make(transition("leave", "Menu"))),
				state("Menu", Array())));
		run(seconds);
		EXPECT_EQ(direction(), Vector2(seconds > 0 ? 0 : -1, 0));
		machine->call("send_event", "leave");
		run(0.1);
		EXPECT_EQ(direction(), Vector2(-1, 0));
		EXPECT_EQ(machine->get_child_count(), 0);
		EXPECT_EQ(heard(), Words{"leave"});
	}
	key(KEY_LEFT, false);
}

TEST_F(ControlsAndDevicesTest, OnlyTheRightKindOfPressCounts) {
	const auto push = [](float p_value) { return [p_value] { stick(JOY_AXIS_LEFT_X, p_value); }; };
	const auto button = [](JoyButton p_button) {
		return [p_button] {
			pad_button(p_button, true);
			pad_button(p_button, false);
		};
	};
	struct Case {
		const char *what;
		Kind kind;
		std::function<void()> press;
		Words events;
	};
	// An empty list means that the press was ignored and the action goes on waiting. Select shows
	// why the kind matters: asked for a gamepad button it gives up, asked for either it is bound.
	const Case cases[] = {
			{"a click", EITHER, &click, {"bound"}},
			{"a click for the gamepad", GAMEPAD, &click, {}},
			{"a button for the keyboard", KEYBOARD_AND_MOUSE, button(JOY_BUTTON_B), {}},
			{"a button", GAMEPAD, button(JOY_BUTTON_B), {"bound"}},
			{"Select gives up", GAMEPAD, button(JOY_BUTTON_BACK), {"gave up"}},
			{"Select is a button, too", EITHER, button(JOY_BUTTON_BACK), {"bound"}},
			{"a button without a name", EITHER, button(JOY_BUTTON_GUIDE), {}},
			{"a stick for a button", EITHER, push(1), {}},
			{"a finger", EITHER,
					[] {
						const auto event = new_event<InputEventMouseButton>(-1);
						event->set_button_index(MOUSE_BUTTON_LEFT);
						event->set_pressed(true);
						happens(event);
					},
					{}},
	};
	input_action_for("Key: Q");
	for (const Case &each : cases) {
		choose_key({{"which_inputs", each.kind}});
		each.press();
		run(0.1);
		EXPECT_EQ(heard(), each.events) << each.what;
		stick(JOY_AXIS_LEFT_X, 0);
		// Where the press was ignored, the machine is freed while it still waits. That must not
		// leave input blocked, which the tap on Q checks.
		memdelete(machine);
		run(0.1);
		tap(KEY_Q);
		EXPECT_TRUE(input_just_pressed(tree, "Key: Q")) << each.what << ": input comes back";
		run(0.1);
	}
	// Walking takes a stick, but not one that is tilted already.
	stick(JOY_AXIS_LEFT_X, 1);
	// The stick is at 1 before the question is asked, so 0.9 is no new push. Once it has been back
	// at 0 it counts again, and -0.6 is far enough.
	choose_key({{"input_action", "ui_page_up"}});
	stick(JOY_AXIS_LEFT_X, 0.9f);
	EXPECT_EQ(heard(), Words{});
	stick(JOY_AXIS_LEFT_X, 0);
	stick(JOY_AXIS_LEFT_X, -0.6f);
	EXPECT_EQ(heard(), Words{"bound"});
	stick(JOY_AXIS_LEFT_X, 0);
	run(0.1);
}

TEST_F(ControlsAndDevicesTest, AFullDiskKeepsTheOldChoices) {
	const auto choose = [&](Key p_key) {
		choose_key();
		tap(p_key);
		run(0.1);
		memdelete(machine);
	};
	choose(KEY_F);
	{
		// While full lives, the choice of G can't be written, and the block ends before the
		// checks. G still holds for the running game, but the file has F, which returns when the
		// choices are read again.
		const FullDisk full(8);
		choose(KEY_G);
	}
	EXPECT_EQ(jump_key(), "G");
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_NE(warnings[0].find("can't be saved"), std::string::npos);
	read_choices_again();
	EXPECT_EQ(jump_key(), "F") << "the next game has what was saved last";
}

TEST_F(ControlsAndDevicesTest, DefaultsComeBackWithWhatTheGameNeeds) {
	const auto accepts_pad = [] {
		const auto bottom = new_event<InputEventJoypadButton>(-1);
		bottom->set_button_index(JOY_BUTTON_A);
		return InputMap::get_singleton()->action_has_event("ui_accept", bottom);
	};
	InputMap::get_singleton()->action_erase_events("ui_accept");
	input_script()->call("let_pads_accept");
	EXPECT_TRUE(accepts_pad());
	// The answer doesn't matter here. The input is asked for once before the defaults are put
	// back, and has to work afterwards.
	input_is_held("Any Key or Button");
	play(Array::make(make(REBIND, {{"change", PUT_BACK}})));
	EXPECT_TRUE(accepts_pad());
	run(0.1);
	tap(KEY_Q);
	EXPECT_TRUE(input_just_pressed(tree, "Any Key or Button"));
}

// ---- Devices ----

TEST_F(ControlsAndDevicesTest, TheDeviceUsedLast) {
	const auto finger = [] {
		// A touch is followed by a mouse press from device -1, as the engine makes one out of a
		// finger. The pair has to be told as touch with a single change, not as touch and then
		// mouse.
		const auto touch = new_event<InputEventScreenTouch>();
		touch->set_pressed(true);
		happens(touch);
		const auto mouse = new_event<InputEventMouseButton>(-1);
		mouse->set_button_index(MOUSE_BUTTON_LEFT);
		mouse->set_pressed(true);
		happens(mouse);
	};
	struct Case {
		std::function<void()> use;
		const char *device;
		size_t events;
	};
	// The rows run in this order on one machine and build on each other. A tilt of 0.2 doesn't
	// count as use, 0.8 does. The button after it brings no event, since the device stays gamepad,
	// and unplugging a pad changes nothing.
	const Case cases[] = {
			{[] {}, "keyboard", 0},
			{[] { stick(JOY_AXIS_LEFT_X, 0.2f); }, "keyboard", 0},
			{[] { stick(JOY_AXIS_LEFT_X, 0.8f); }, "gamepad", 1},
			{[] { pad_button(JOY_BUTTON_A, true, 1); }, "gamepad", 0},
			{finger, "touch", 1},
			{&click, "mouse", 1},
			{[] { tap(KEY_Q); }, "keyboard", 1},
			{[] { plug(1, false); }, "keyboard", 0},
	};
	for (const int run_mode : {0, 1}) {
		// Makes the keyboard the starting device. The release after it ends the press on pad 1
		// that an earlier round left held, and must not count as use, since the first row expects
		// keyboard.
		tap(KEY_Q);
		pad_button(JOY_BUTTON_A, false, 1);
		play_states(Array::make(
				state("Telling",
						Array::make(make(LAST,
								{{"run_mode", run_mode}, {"store_pad_kind_in", "make"}, {"changed_event", "changed"}})),
						Array::make(transition("leave", "Done"))),
				state("Done", Array())));
		for (const Case &each : cases) {
			each.use();
			run(0.1);
			EXPECT_EQ(value("device"), Variant(each.device)) << run_mode;
			EXPECT_EQ(value("make"), Variant("other")) << "none is plugged in";
			EXPECT_EQ(heard().size(), each.events) << run_mode << each.device;
		}
		machine->call("send_event", "leave");
		click();
		EXPECT_EQ(value("device"), Variant("keyboard"));
		memdelete(machine);
		stick(JOY_AXIS_LEFT_X, 0);
	}
}

TEST_F(ControlsAndDevicesTest, TheMakeOfAGamepad) {
	const std::pair<const char *, const char *> cases[] = {{"Xbox 360 Controller", "xbox"}, {"XInput Gamepad", "xbox"},
			{"PS4 Controller", "playstation"}, {"Sony DualSense Wireless Controller", "playstation"},
			{"Nintendo Switch Pro Controller", "nintendo"}, {"Joy-Con (L)", "nintendo"},
			{"Generic USB Joystick", "other"}};
	Script *devices = devices_script().get();
	ASSERT_TRUE(devices);
	for (const auto &[name, make] : cases) {
		EXPECT_EQ(devices->call("make_of", name), Variant(make)) << name;
	}
	EXPECT_EQ(devices->call("pad_kind", -1), Variant("other"));
}

TEST_F(ControlsAndDevicesTest, GamepadsComeAndGo) {
	play_states(Array::make(
			state("Counting", Array::make(make(PADS, {{"connected_event", "come"}, {"disconnected_event", "gone"}})),
					Array::make(transition("leave", "Done"))),
			state("Done", Array())));
	EXPECT_EQ(value("gamepads"), Variant(0));
	// A wrong number tells counting from adding: plug sends the signal without a real gamepad, so
	// a fresh count gives 0 where adding one would give 8.
	set_value("gamepads", 7);
	plug(1, true);
	EXPECT_EQ(value("gamepads"), Variant(0)) << "it counts those that are there";
	plug(0, false);
	EXPECT_EQ(heard(), (Words{"come", "gone"}));
	machine->call("send_event", "leave");
	heard();
	plug(0, true);
	EXPECT_EQ(heard(), Words{});
}

TEST_F(ControlsAndDevicesTest, TheScreenTurns) {
	root->set_size(Vector2i(1280, 720));
	play_states(Array::make(state("Telling", Array::make(make(ORIENTATION, {{"changed_event", "turned"}})),
									Array::make(transition("leave", "Done"))),
						state("Done", Array())),
			{{"orientation", StringName("?")}});
	expect_same(value("orientation"), StringName("landscape"), "a name stays one");
	// A wider window is still landscape, and a square one is neither, so it leaves the last answer
	// standing and sends nothing.
	root->set_size(Vector2i(1300, 720));
	root->set_size(Vector2i(720, 720));
	EXPECT_EQ(heard(), Words{});
	root->set_size(Vector2i(720, 1280));
	EXPECT_EQ(heard(), Words{"turned"});
	EXPECT_EQ(value("orientation"), Variant(StringName("portrait")));
	machine->call("send_event", "leave");
	heard();
	root->set_size(Vector2i(1280, 720));
	EXPECT_EQ(heard(), Words{});
	EXPECT_EQ(value("orientation"), Variant(StringName("portrait")));
}

TEST_F(ControlsAndDevicesTest, NothingBreaksOutsideTheTree) {
	for (const char *kind : {STRENGTH, COMBO, REBIND, LAST, PADS, MOTION, ORIENTATION}) {
		const Ref<Resource> action = make(kind, {{"run_mode", 0}});
		// This compares addresses, which works because the list holds the very pointer REBIND.
		// Without a control picked, the action would have nothing to wait for.
		if (kind == REBIND) {
			action->set("input_action", "jump");
		}
		new_machine({{"states", Array::make(state("Playing", Array::make(action)))}});
		// The machine is in no tree that could set it going, so its first state is set and start
		// is called by hand.
		machine->set("initial_state", Array(machine->get("states"))[0]);
		machine->call("start");
		tap(KEY_Q);
		click();
		memdelete(machine);
	}
}
