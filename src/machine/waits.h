// The time that an action waits for.
#pragma once

#include "common/elapsed.h"
#include "common/timed_work.h"
#include "sc_machine_base.h"

using namespace godot;

class SCWait final : public SCTimedWork {
	/// The run and its action that hear of the end.
	const int64_t serial;
	const int index;
	const double seconds;
	const Callable then;

	double gone = 0;

	void go_on(SCMachineBase *p_machine, double p_delta) override {
		gone += p_delta;
		if (have_gone_by(gone, seconds)) {
			kill();
			p_machine->_core_time_up(serial, index, then);
		}
	}

public:
	SCWait(const SCMachineBase *p_machine, int64_t p_serial, int p_index, double p_seconds, const Callable &p_then) :
			SCTimedWork(p_machine), serial(p_serial), index(p_index), seconds(p_seconds), then(p_then) {}

	double get_total_elapsed_time() const { return gone; }
};
