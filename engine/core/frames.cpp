// One turn of the engine after the other. The order of what happens in a frame is the engine's own.
#include "core/frames.hpp"

#include "core/engine_state.hpp"
#include "core/message_queue.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/core/gdvirtual.gen.inc>

#include <chrono>
#include <cmath>

namespace engine {

namespace {

// Drives the main loop through its life: start, frames, end. A call to iterate moves the clock,
// runs the physics frames that have come due, then one idle frame, while the single-frame
// functions skip the count of due physics time. Within a frame, the loop's own method runs before
// the scene tree's, and calls registered through add_to_frames run at their fixed moments. The
// clock and the engine state are shared by all of these steps, and a true result asks the caller
// to stop.
struct Clock {
	double simulated_usec = 0.0;
	bool real = false;
	/// Seconds that no physics frame has used up yet.
	double waiting_for_physics = 0.0;
};

Clock &the_clock() {
	static Clock clock;
	return clock;
}

// The lists are created on first use, so calls can be registered even while other static objects
// are being set up.
std::vector<void (*)(double)> &calls_at(Moment p_moment) {
	static std::vector<void (*)(double)> calls[(int)Moment::COUNT];
	return calls[(int)p_moment];
}

void do_what_is_due(Moment p_moment, double p_delta) {
	// Calls run in the order they were added. A call must not add another to the same moment, as
	// growing the list would invalidate this loop.
	for (void (*call)(double) : calls_at(p_moment)) {
		call(p_delta);
	}
}

/// A script's answer counts in place of the C++ one.
bool run_own_frame(MainLoop *p_loop, Frame p_frame, double p_delta) {
	// Indexed by the value of Frame, so the order here must match that enum.
	static const StringName methods[] = {"_process", "_physics_process"};
	const Variant delta = p_delta;
	Variant wants_to_end;
	if (godot::internal::call_script_method(p_loop, methods[(int)p_frame], &delta, 1, wants_to_end)) {
		return wants_to_end.booleanize();
	}
	return p_frame == Frame::IDLE ? p_loop->_process(p_delta) : p_loop->_physics_process(p_delta);
}

bool run_loop_frame(Frame p_frame, double p_delta) {
	MainLoop *loop = state().main_loop;
	// Without a main loop the answer is true, which ends the run.
	ERR_FAIL_NULL_V(loop, true);
	const bool wants_to_end = run_own_frame(loop, p_frame, p_delta);
	SceneTree *tree = Object::cast_to<SceneTree>(loop);
	if (!tree) {
		return wants_to_end;
	}
	if (wants_to_end) {
		// The request is stored in the tree, so it outlasts this frame. The tree still gets its
		// frame below, and quitting is read only afterwards.
		TreeAccess::of(tree).quitting = true;
	}
	p_frame == Frame::IDLE ? TreeAccess::idle_frame(tree, p_delta) : TreeAccess::physics_frame(tree, p_delta);
	return TreeAccess::of(tree).quitting;
}

double physics_step() { return 1.0 / state().physics_ticks_per_second; }

bool physics_frame() {
	// Time scale changes the length of a tick, not the number of ticks: at 60 ticks and a scale of
	// 0.5, each tick passes 1/120 of a second.
	const double delta = physics_step() * state().time_scale;
	state().in_physics_frame = true;
	state().physics_frames++;
	do_what_is_due(Moment::TELL_TOUCHES, delta);
	do_what_is_due(Moment::PICK, delta);
	const bool wants_to_end = run_loop_frame(Frame::PHYSICS, delta);
	if (!wants_to_end) {
		do_what_is_due(Moment::NAVIGATE, delta);
		do_what_is_due(Moment::MOVE_BODIES, delta);
		flush_deferred_calls();
	}
	state().in_physics_frame = false;
	return wants_to_end;
}

bool idle_frame(double p_seconds) {
	state().process_step = p_seconds;
	const bool wants_to_end = run_loop_frame(Frame::IDLE, p_seconds * state().time_scale);
	// Deferred calls run before the sounds, and again after them, so that what either step put off
	// is done before drawing.
	flush_deferred_calls();
	// Sounds and drawing get the unscaled time, unlike the loop.
	do_what_is_due(Moment::PLAY_SOUNDS, p_seconds);
	flush_deferred_calls();
	do_what_is_due(Moment::DRAW, p_seconds);
	state().process_frames++;
	return wants_to_end;
}

void advance_clock(double p_seconds) {
	the_clock().simulated_usec += p_seconds * 1e6;
	Input::get_singleton()->flush_buffered_events();
}

} // namespace

// The loop must come from memnew, since end_main_loop deletes it.
void start_main_loop(MainLoop *p_loop) {
	state().main_loop = p_loop;
	the_clock().waiting_for_physics = 0.0;
	Variant nothing;
	if (!godot::internal::call_script_method(p_loop, "_initialize", nullptr, 0, nothing)) {
		p_loop->_initialize();
	}
	if (SceneTree *tree = Object::cast_to<SceneTree>(p_loop)) {
		TreeAccess::initialize(tree);
	}
}

void end_main_loop() {
	MainLoop *loop = state().main_loop;
	if (!loop) {
		return;
	}
	// What was to happen at the end of the last frame may hand over nodes that nobody else owns.
	flush_deferred_calls();
	if (SceneTree *tree = Object::cast_to<SceneTree>(loop)) {
		TreeAccess::finalize(tree);
	}
	Variant nothing;
	if (!godot::internal::call_script_method(loop, "_finalize", nullptr, 0, nothing)) {
		loop->_finalize();
	}
	flush_deferred_calls();
	// Cleared before the delete, so that nothing reached from the destructor finds a
	// half-destroyed loop here.
	state().main_loop = nullptr;
	memdelete(loop);
}

bool iterate(double p_seconds) {
	advance_clock(p_seconds);
	// A hair more than is due counts as due, so that 60 frames of a sixtieth are 60 ticks whatever the rounding.
	constexpr double HAIR = 1e-9;
	double &waiting = the_clock().waiting_for_physics;
	waiting += p_seconds;
	// At 60 ticks, 0.04 seconds are 2.4 steps: two run now and about 0.0067 seconds wait for the
	// next call. The hair can leave the remainder a tiny bit below zero, which the next call evens
	// out.
	const int steps = (int)std::floor(waiting / physics_step() + HAIR);
	waiting -= steps * physics_step();
	for (int i = 0; i < steps; i++) {
		if (physics_frame()) {
			// Ending in a physics frame skips the remaining steps and the idle frame.
			return true;
		}
	}
	return idle_frame(p_seconds);
}

bool run_idle_frame(double p_seconds) {
	advance_clock(p_seconds);
	return idle_frame(p_seconds);
}

bool run_physics_frame() {
	advance_clock(physics_step());
	return physics_frame();
}

int exit_code() {
	const SceneTree *tree = Object::cast_to<SceneTree>(state().main_loop);
	return tree ? TreeAccess::of(tree).exit_code : 0;
}

void add_to_frames(Moment p_moment, void (*p_call)(double p_delta)) { calls_at(p_moment).push_back(p_call); }

uint64_t clock_usec() {
	if (!the_clock().real) {
		return (uint64_t)std::llround(the_clock().simulated_usec);
	}
	// Real time counts from the first reading, not from the start of the program.
	static const auto start = std::chrono::steady_clock::now();
	const auto since = std::chrono::steady_clock::now() - start;
	return std::chrono::duration_cast<std::chrono::microseconds>(since).count();
}

void set_clock_usec(uint64_t p_usec) { the_clock().simulated_usec = (double)p_usec; }

void use_real_clock(bool p_real) { the_clock().real = p_real; }

} // namespace engine
