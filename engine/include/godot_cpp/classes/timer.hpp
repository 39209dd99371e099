// A node that counts down and says when the time is up.
#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// Keeps the settings and the remaining seconds of a countdown in a node. The public methods change
// that state, while the private count_down takes the passed time and _notification receives the
// node's events.
class Timer : public Node {
	GDCLASS(Timer, Node)

	double wait_time = 1.0;
	double time_left = -1.0;
	bool one_shot = false;
	bool autostart = false;
	bool paused = false;
	bool ignore_time_scale = false;

public:
	enum TimerProcessCallback {
		TIMER_PROCESS_PHYSICS = 0,
		TIMER_PROCESS_IDLE = 1,
	};

	void set_wait_time(double p_time_sec);
	double get_wait_time() const;
	void set_one_shot(bool p_enable);
	bool is_one_shot() const;
	void set_autostart(bool p_enable);
	bool has_autostart() const;
	// The default of -1 is no possible duration, so a bare start() can be told from one that names
	// a time.
	void start(double p_time_sec = -1);
	void stop();
	void set_paused(bool p_paused);
	bool is_paused() const;
	void set_ignore_time_scale(bool p_ignore);
	bool is_ignoring_time_scale();
	bool is_stopped() const;
	double get_time_left() const;
	void set_timer_process_callback(Timer::TimerProcessCallback p_callback);
	Timer::TimerProcessCallback get_timer_process_callback() const;

protected:
	static void _bind_methods();
	void _notification(int p_what);

private:
	// Stands apart from the other fields because its type has to be declared first.
	TimerProcessCallback process_callback = TIMER_PROCESS_IDLE;

	void switch_processing(bool p_on);
	void count_down(double p_delta);
};

} // namespace godot

VARIANT_ENUM_CAST(Timer::TimerProcessCallback);
