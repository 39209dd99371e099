// From the names that designers use for inputs to what the player does, through the add-on's input script.
#include "machine_stage.h"
#include "sc_input.h"

#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_joypad_motion.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_map.hpp>

using namespace stage;

namespace {

class InputNamesTest : public MachineStage {
protected:
	static void key(Key p_key, bool p_down) {
		Ref<InputEventKey> event;
		event.instantiate();
		event->set_keycode(p_key);
		event->set_physical_keycode(p_key);
		event->set_pressed(p_down);
		Input::get_singleton()->parse_input_event(event);
		Input::get_singleton()->flush_buffered_events();
	}
	static void stick(JoyAxis p_axis, float p_value) {
		Ref<InputEventJoypadMotion> event;
		event.instantiate();
		event->set_axis(p_axis);
		event->set_axis_value(p_value);
		Input::get_singleton()->parse_input_event(event);
		Input::get_singleton()->flush_buffered_events();
	}
	void TearDown() override {
		for (const Key each : {KEY_W, KEY_E, KEY_Q}) {
			key(each, false);
		}
		stick(JOY_AXIS_LEFT_X, 0);
		MachineStage::TearDown();
	}
};

} // namespace

TEST_F(InputNamesTest, AKeyIsPressedHeldAndLetGo) {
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

TEST_F(InputNamesTest, AStickHasItsOwnDeadZone) {
	const StringName right = "Pad: Left Stick Right";
	EXPECT_DOUBLE_EQ(input_strength(right), 0);
	stick(JOY_AXIS_LEFT_X, 0.6f);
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
	EXPECT_TRUE((bool)script->call("pressed_lately", StringName("Key: W"), 0.5));
	EXPECT_FALSE((bool)script->call("pressed_lately", StringName("Key: W"), 0.05));
	script->call("take_press", StringName("Key: W"));
	EXPECT_FALSE((bool)script->call("pressed_lately", StringName("Key: W"), 0.5));
}
