// Acts every so many seconds; see the header.
#include "kinds/node/every_so_often.h"

#include "common/own_memory.h"
#include "common/setting_reader.h"
#include "sc_action.h"
#include "sc_machine_base.h"

#include <algorithm>
#include <cmath>

namespace {
struct NextTime {
	/// In seconds of the state.
	double next = 0;
	static void each(auto &&field) { field(SC_NAME("next"), &NextTime::next); }
};
} // namespace

void SCEverySoOften::enter(SCMachineBase *machine, Object *action, int index) {
	const double now = machine->state_time(), every = SC_SETTING(action, every_seconds);
	const bool goes_on = machine->begins_again(index);
	machine->memory<NextTime>(index).next = now + every - (goes_on && every > 0 ? std::fmod(now, every) : 0);
	if (!goes_on) {
		act(machine, action, index);
	}
	machine->finish(index);
}

void SCEverySoOften::update(SCMachineBase *machine, Object *action, int index, double delta) {
	if ((double)SC_SETTING(action, every_seconds) <= 0) {
		return;
	}
	double &next = machine->memory<NextTime>(index).next;
	if (next > machine->state_time()) {
		return;
	}
	act(machine, action, index);
	if (machine->still_here()) {
		refresh_settings(machine, action);
		next = std::max(next + (double)SC_SETTING(action, every_seconds), machine->state_time());
	}
}
