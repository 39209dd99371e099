// The times that actions wait for. All machines' times are counted in one pass a frame, at the moment in which the engine
// steps its tweens: a tween for each would cost a machine more than all else that it does as it starts.
//
// A wait has the words of a tween for what a machine does with both: `pause`, `play`, `kill`, `custom_step`.
#pragma once

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/variant/callable.hpp>

#include <memory>

class SCMachineBase;

class SCWait {
	const uint64_t machine;
	/// The run and its action that hear of the end.
	const int64_t serial;
	const int index;
	const double seconds;
	const godot::Callable then;

	double gone = 0;
	bool runs = true;
	bool is_over = false;

	struct Clock;
	void step(SCMachineBase *p_machine, double p_delta);

public:
	SCWait(const SCMachineBase *p_machine, int64_t p_serial, int p_index, double p_seconds,
			const godot::Callable &p_then);
	/// From now on the time goes by, in physics frames or in idle ones, while the machine can run.
	static void start(const std::shared_ptr<SCWait> &p_wait, const SCMachineBase *p_machine);
	static void let_go_of_all();

	void pause() { runs = false; }
	void play() { runs = true; }
	void kill() { is_over = true; }
	bool is_valid() const { return !is_over; }
	void custom_step(double p_delta);
	double get_total_elapsed_time() const { return gone; }
};
