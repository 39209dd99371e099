// Acts every so many seconds; see the header.
#include "kinds/node/every_so_often.h"

#include "common/setting_reader.h"
#include "sc_action.h"
#include "sc_machine_base.h"

#include <algorithm>
#include <cmath>

using namespace godot;

void SCEverySoOften::enter(SCMachineBase *machine, Object *action, int index) {
	const double now = machine->state_time(), every = SC_SETTING(action, every_seconds);
	const bool goes_on = machine->begins_again(index);
	machine->slot(index)[SC_NAME("next")] = now + every - (goes_on && every > 0 ? std::fmod(now, every) : 0);
	if (!goes_on) {
		act(machine, action, index);
	}
	machine->finish(index);
}

void SCEverySoOften::update(SCMachineBase *machine, Object *action, int index, double delta) {
	if ((double)SC_SETTING(action, every_seconds) <= 0) {
		return;
	}
	Dictionary memory = machine->slot(index);
	const double next = memory.get(SC_NAME("next"), 0.0);
	if (next > machine->state_time()) {
		return;
	}
	act(machine, action, index);
	if (machine->still_here()) {
		refresh_settings(machine, action);
		memory[SC_NAME("next")] = std::max(next + (double)SC_SETTING(action, every_seconds), machine->state_time());
	}
}
