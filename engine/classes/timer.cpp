// A timer node. It processes internally only while it runs.
#include <godot_cpp/classes/timer.hpp>

#include "core/engine_class.hpp"
#include "core/engine_state.hpp"

#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

// Counts time_left down by each frame's time and emits timeout once it falls below zero. start()
// fills time_left from wait_time and turns on one of two internal notifications, chosen by
// process_callback; both lead to count_down(), which stops a one-shot timer and refills a
// repeating one. time_left is also the state: stop() sets it to -1, and is_stopped() takes zero or
// less as stopped. Whatever changes the pause, the callback or the running state must go through
// switch_processing(), or the notifications no longer match.
ENGINE_CLASS(Timer)

namespace godot {

void Timer::_notification(int p_what) {
	switch (p_what) {
		case NOTIFICATION_READY:
			// Autostart waits until here because start() refuses to run outside the tree. The flag
			// is then cleared, so a later ready notification does not restart the timer.
			if (autostart) {
				start();
				autostart = false;
			}
			break;
		case NOTIFICATION_INTERNAL_PROCESS:
			count_down(ignore_time_scale ? engine::state().process_step : get_process_delta_time());
			break;
		case NOTIFICATION_INTERNAL_PHYSICS_PROCESS:
			count_down(ignore_time_scale ? 1.0 / engine::state().physics_ticks_per_second
										 : get_physics_process_delta_time());
			break;
		default: break;
	}
}

/// A repeating timer carries what is left over into the next round, so that it keeps its pace.
void Timer::count_down(double p_delta) {
	static const StringName timeout("timeout");
	time_left -= p_delta;
	if (time_left >= 0.0) {
		return;
	}
	// The state is settled before the signal goes out, so a handler that calls start() on a
	// one-shot timer is not undone by stop(). With wait_time 1.0, time_left 0.01 and a delta of
	// 0.03, a repeating timer reaches -0.02 and goes on with 0.98. One call emits timeout once at
	// most.
	if (one_shot) {
		stop();
	} else {
		time_left += wait_time;
	}
	emit_signal(timeout);
}

void Timer::switch_processing(bool p_on) {
	set_process_internal(p_on && process_callback == TIMER_PROCESS_IDLE);
	set_physics_process_internal(p_on && process_callback == TIMER_PROCESS_PHYSICS);
}

void Timer::start(double p_time_sec) {
	ERR_FAIL_COND_MSG(!is_inside_tree(),
			"Unable to start the timer because it's not inside the scene tree. Either add it or set autostart to "
			"true.");
	// A positive argument replaces wait_time for later rounds too; zero or less keeps the old one.
	if (p_time_sec > 0.0) {
		set_wait_time(p_time_sec);
	}
	time_left = wait_time;
	// A paused timer gets its full time but does not count until set_paused(false).
	switch_processing(!paused);
}
void Timer::stop() {
	time_left = -1.0;
	// A stop() before the node is ready also cancels the pending autostart.
	autostart = false;
	switch_processing(false);
}
void Timer::set_paused(bool p_paused) {
	paused = p_paused;
	switch_processing(!paused && !is_stopped());
}
bool Timer::is_paused() const { return paused; }
bool Timer::is_stopped() const { return time_left <= 0.0; }
double Timer::get_time_left() const { return std::max(time_left, 0.0); }
void Timer::set_wait_time(double p_time_sec) {
	// A rejected value leaves wait_time as it was. A round under way keeps its time_left; the new
	// length counts from the next refill.
	ERR_FAIL_COND_MSG(p_time_sec <= 0.0, "Time should be greater than zero.");
	wait_time = p_time_sec;
}
double Timer::get_wait_time() const { return wait_time; }
void Timer::set_timer_process_callback(Timer::TimerProcessCallback p_callback) {
	process_callback = p_callback;
	switch_processing(!paused && !is_stopped());
}
Timer::TimerProcessCallback Timer::get_timer_process_callback() const { return process_callback; }
void Timer::set_one_shot(bool p_enable) { one_shot = p_enable; }
bool Timer::is_one_shot() const { return one_shot; }
void Timer::set_autostart(bool p_enable) { autostart = p_enable; }
bool Timer::has_autostart() const { return autostart; }
void Timer::set_ignore_time_scale(bool p_ignore) { ignore_time_scale = p_ignore; }
bool Timer::is_ignoring_time_scale() { return ignore_time_scale; }

void Timer::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_wait_time", "time_sec"), &Timer::set_wait_time);
	ClassDB::bind_method(D_METHOD("get_wait_time"), &Timer::get_wait_time);
	ClassDB::bind_method(D_METHOD("set_one_shot", "enable"), &Timer::set_one_shot);
	ClassDB::bind_method(D_METHOD("is_one_shot"), &Timer::is_one_shot);
	ClassDB::bind_method(D_METHOD("set_autostart", "enable"), &Timer::set_autostart);
	ClassDB::bind_method(D_METHOD("has_autostart"), &Timer::has_autostart);
	// The default of -1 is not positive, so start() without an argument uses wait_time.
	ClassDB::bind_method(D_METHOD("start", "time_sec"), &Timer::start, DEFVAL(-1));
	ClassDB::bind_method(D_METHOD("stop"), &Timer::stop);
	ClassDB::bind_method(D_METHOD("set_paused", "paused"), &Timer::set_paused);
	ClassDB::bind_method(D_METHOD("is_paused"), &Timer::is_paused);
	ClassDB::bind_method(D_METHOD("set_ignore_time_scale", "ignore"), &Timer::set_ignore_time_scale);
	ClassDB::bind_method(D_METHOD("is_ignoring_time_scale"), &Timer::is_ignoring_time_scale);
	ClassDB::bind_method(D_METHOD("is_stopped"), &Timer::is_stopped);
	ClassDB::bind_method(D_METHOD("get_time_left"), &Timer::get_time_left);
	ClassDB::bind_method(D_METHOD("set_timer_process_callback", "callback"), &Timer::set_timer_process_callback);
	ClassDB::bind_method(D_METHOD("get_timer_process_callback"), &Timer::get_timer_process_callback);

	ADD_PROPERTY(PropertyInfo(Variant::INT, "process_callback", PROPERTY_HINT_ENUM, "Physics,Idle"),
			"set_timer_process_callback", "get_timer_process_callback");
	ADD_PROPERTY(
			PropertyInfo(Variant::FLOAT, "wait_time", PROPERTY_HINT_RANGE, "0.001,4096,0.001,or_greater,exp,suffix:s"),
			"set_wait_time", "get_wait_time");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "one_shot"), "set_one_shot", "is_one_shot");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "autostart"), "set_autostart", "has_autostart");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "paused", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE), "set_paused",
			"is_paused");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "ignore_time_scale"), "set_ignore_time_scale", "is_ignoring_time_scale");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "time_left", PROPERTY_HINT_NONE, "suffix:s", PROPERTY_USAGE_NONE), "",
			"get_time_left");
	ADD_SIGNAL(MethodInfo("timeout"));

	BIND_ENUM_CONSTANT(TIMER_PROCESS_PHYSICS);
	BIND_ENUM_CONSTANT(TIMER_PROCESS_IDLE);
}

} // namespace godot
