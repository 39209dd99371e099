// Set Environment: fog takes the sky along, and gives it back.
#include "kind_stage.h"

#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/world_environment.hpp>

using namespace stage;

// Each test changes the density through play_fog() and then reads fog and sky from air(), which
// asks the world afresh because the first change replaces its environment.
class EnvironmentTest : public KindStage {
protected:
	WorldEnvironment *world = nullptr;

	void SetUp() override {
		KindStage::SetUp();
		Ref<Environment> designed;
		designed.instantiate();
		// This is not the engine's default of 1, so the action has to bring back the designed
		// value and not a standard one.
		designed->set_fog_sky_affect(0.8f);
		world = add<WorldEnvironment>("World");
		world->set_environment(designed);
	}
	/// The first change gives the world an environment of its own.
	Ref<Environment> air() const { return world->get_environment(); }
	void play_fog(double p_density, double p_seconds) {
		play(Array::make(make(
				"SCSetEnvironmentAction", {{"property", 0}, {"fog_density", p_density}, {"duration", p_seconds}})));
	}
};

TEST_F(EnvironmentTest, FogHidesTheSkyAsItComesAndGivesItBack) {
	play_fog(0.1, 1);
	run(0.5);
	// Half of the second is over, so the sky is at half of 0.8; the 0.02 leaves room for a frame.
	EXPECT_NEAR(air()->get_fog_sky_affect(), 0.4, 0.02);
	run(0.6);
	EXPECT_FLOAT_EQ(air()->get_fog_sky_affect(), 0.8f);
	EXPECT_FLOAT_EQ(air()->get_fog_density(), 0.1f);
	play_fog(0, 1);
	run(0.5);
	EXPECT_NEAR(air()->get_fog_sky_affect(), 0.4, 0.02);
	run(0.6);
	EXPECT_EQ(air()->get_fog_sky_affect(), 0);
	EXPECT_EQ(air()->get_fog_density(), 0);
	// Without a duration nothing runs between play and check, and the 0.8 must survive the visit
	// to 0.
	for (const double density : {0.1, 0.0, 0.1}) {
		play_fog(density, 0);
		EXPECT_FLOAT_EQ(air()->get_fog_sky_affect(), density > 0 ? 0.8f : 0) << "at once";
	}
}
