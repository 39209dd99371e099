// Acts every so many seconds; see the header.
#include "kinds/node/every_so_often.h"

#include "common/setting_reader.h"
#include "sc_action.h"
#include "sc_machine_base.h"

#include <algorithm>

using namespace godot;

void SCEverySoOften::enter(SCMachineBase *machine, Object *action, int index) {
	machine->slot(index)[SC_NAME("next")] = machine->state_time() + (double)SC_SETTING(action, every_seconds);
	if (!machine->begins_again(index)) {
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
