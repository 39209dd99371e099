// Whether the stage does what the other tests rely on.
#include "stage.h"

#include <godot_cpp/classes/time.hpp>

using namespace stage;

namespace {

// Measures the stage's own steps against the engine's frame counters and clock, at several tick
// rates and time scales. Other tests count on these numbers when they turn seconds into frames.
class StageTest : public Stage {
protected:
	struct Count {
		int64_t idle_frames, physics_frames;
	};
	static Count frames() {
		const Engine *engine = Engine::get_singleton();
		return {(int64_t)engine->get_process_frames(), (int64_t)engine->get_physics_frames()};
	}
	/// How many frames of each kind the step took.
	static Count during(const std::function<void()> &p_step) {
		// The counters run on through the whole process, so only differences tell anything.
		const Count before = frames();
		p_step();
		const Count after = frames();
		return {after.idle_frames - before.idle_frames, after.physics_frames - before.physics_frames};
	}
};

} // namespace

TEST_F(StageTest, AStepIsWhatItSays) {
	for (const int ticks : {7, 20, 60, 240}) {
		SCOPED_TRACE(ticks);
		Engine::get_singleton()->set_physics_ticks_per_second(ticks);
		EXPECT_EQ(during([&] { physics(); }).physics_frames, 1);

		const uint64_t before = Time::get_singleton()->get_ticks_usec();
		const Count half_a_second = during([&] { run(0.5); });
		EXPECT_EQ(half_a_second.idle_frames, 30 + 1) << "and the one that waited behind the physics frame";
		// Half ticks are dropped: at 7 a second, 3.5 gives 3.
		EXPECT_EQ(half_a_second.physics_frames, ticks / 2);
		// The clock follows the stepped time and not the real one, to within 30 microseconds.
		EXPECT_NEAR((double)(Time::get_singleton()->get_ticks_usec() - before), 0.5e6, 30);

		EXPECT_EQ(during([&] { physics(); }).physics_frames, 1);
		EXPECT_EQ(during([&] { physics(); }).physics_frames, 1);
		EXPECT_EQ(during([&] { idle(); }).physics_frames, 0);
	}
}

TEST_F(StageTest, AnIdleFrameIsAsLongAsItSaysWhateverTheGamesPace) {
	for (const double scale : {0.0, 0.5, 1.0, 3.0}) {
		SCOPED_TRACE(scale);
		Engine::get_singleton()->set_time_scale(scale);
		for (const double seconds : {0.001, 1.0 / 60, 2.0}) {
			idle(seconds);
			// The step is given before scaling: 2 seconds at a scale of 3 arrive as 6, and at 0 as
			// nothing.
			EXPECT_NEAR(root->get_process_delta_time(), seconds * scale, 1e-10);
			EXPECT_EQ(Engine::get_singleton()->get_time_scale(), scale);
		}
	}
}
