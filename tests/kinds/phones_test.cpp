// What phones do that computers don't: they buzz by themselves, and feel how they are held.
#include "kind_stage.h"

#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/project_settings.hpp>

using namespace stage;

// Tests that need the engine to take itself for a phone start from this stage.
class FreshPhonesTest : public KindStage {
protected:
	void SetUp() override {
		// The stage is built first, then the two tags, split at the comma, count as features of
		// the running engine.
		KindStage::SetUp();
		// Before anybody asks: the engine remembers what it answered.
		ProjectSettings::get_singleton()->set_setting("_custom_features", "android,mobile");
	}
};

TEST_F(FreshPhonesTest, BuzzWithoutAGamepad) {
	// The buzz itself can't be seen from here, so the test settles for an action that runs a frame
	// and complains of nothing.
	play(Array::make(make("SCVibrateAction", {{"heavy", 0.75}, {"seconds", 0.1239}})));
	run(FRAME);
	EXPECT_EQ(warnings, Words());
}

TEST_F(FreshPhonesTest, AreTilted) {
	// Gravity alone is switched on, so the first warning has to name the other three sensors and
	// leave this one out.
	ProjectSettings::get_singleton()->set_setting("input_devices/sensors/enable_gravity", true);
	Input::get_singleton()->set_gravity(Vector3(1, 2, 3));
	// No setting names a variable for gravity, yet its reading turns up in one called gravity.
	play(Array::make(make("SCDeviceMotionAction",
				 {{"store_accelerometer_in", "push"}, {"store_gyroscope_in", "turn"},
						 {"store_magnetometer_in", "north"}})),
			{{"push", Vector2(5, 5)}, {"turn", 7}, {"north", "that way"}});
	EXPECT_EQ(value("gravity"), Variant(Vector3(1, 2, 3)));
	// The action goes on reading after its start. A Vector2 takes x and y of the reading, so (4,
	// 5, 6) becomes (4, 5), while the int and the String keep what they held and are complained
	// about.
	Input::get_singleton()->set_accelerometer(Vector3(4, 5, 6));
	run(0.1);
	EXPECT_EQ(value("push"), Variant(Vector2(4, 5)));
	EXPECT_EQ(value("turn"), Variant(7));
	EXPECT_EQ(value("north"), Variant("that way"));
	// An assertion, because the lines below index into the list.
	ASSERT_EQ(warnings.size(), 3u);
	EXPECT_NE(warnings[0].find(
					  "the accelerometer and gyroscope and magnetometer are switched off in Project Settings, so "
					  "they read (0, 0, 0). Tick Enable Accelerometer, Enable Gyroscope, Enable Magnetometer"),
			std::string::npos);
	EXPECT_NE(warnings[1].find("turn holds an int, and a reading is a Vector3"), std::string::npos);
	EXPECT_NE(warnings[2].find("north holds a String, and a reading is a Vector3"), std::string::npos);
}
