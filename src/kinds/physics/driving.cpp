// Crashes; see the header.
#include "kinds/physics/driving.h"

#include <cmath>

void report_crash(SCMachineBase *machine, Object *action, double lost_speed) {
	const double least =
			std::max((double)SC_SETTING(action, crash_share), 0.0) * std::abs((double)SC_SETTING(action, top_speed));
	if (!(lost_speed > 0) || lost_speed < least) {
		return;
	}
	const StringName event = SC_SETTING(action, crash_event);
	store(machine, SC_SETTING(action, store_crash_in), lost_speed);
	if (machine->still_here()) {
		machine->send_event(event);
	}
}
