// What the input actions send.
#pragma once

#include "kinds/action_shapes.h"

/// As the last step of an action, unless what was stored before has led out of its state. It is the player who leads the machine
/// on then; see machine/way_back.cpp.
inline void send_for_player(SCMachineBase *machine, const StringName &event, const Variant &data = Variant()) {
	if (!event.is_empty() && machine->still_here()) {
		machine->send_event_led_by(SCLedBy::OTHERS, event, data);
	}
}
