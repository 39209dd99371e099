// What the `Engine` singleton answers, for the main loop and the tests that set it.
#pragma once

#include <godot_cpp/classes/main_loop.hpp>

namespace engine {

struct EngineState {
	godot::MainLoop *main_loop = nullptr;
	uint64_t physics_frames = 0;
	uint64_t process_frames = 0;
	int physics_ticks_per_second = 60;
	int max_physics_steps_per_frame = 8;
	int max_fps = 0;
	double time_scale = 1.0;
	double physics_jitter_fix = 0.5;
	/// The last idle frame's length before the time scale.
	double process_step = 0.0;
	bool in_physics_frame = false;
	bool editor_hint = false;
	bool embedded_in_editor = false;
	bool print_error_messages = true;
	bool print_to_stdout = true;
};

EngineState &state();

} // namespace engine
