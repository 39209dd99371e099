// What the input actions send.
#pragma once

#include "kinds/action_shapes.h"
#include "world/frames_since.h"

#include <optional>

/// As the last step of an action, unless what was stored before has led out of its state. It is the player who leads the machine
/// on then; see machine/way_back.cpp.
inline void send_for_player(SCMachineBase *machine, const StringName &event, const Variant &data = Variant()) {
	if (!event.is_empty() && machine->still_here()) {
		machine->send_event_led_by(SCLedBy::OTHERS, event, data);
	}
}

/// What a machine has told of in these frames. In a state to which that has led straight back it is no news, or they would go on
/// like that for ever.
class SCToldNow {
	Vector2i frames;
	uint64_t machine = 0, thing = 0;

public:
	/// p_thing: an id; 0 for no thing, but a place.
	void note(const SCMachineBase *p_machine, uint64_t p_thing) {
		frames = frames_now();
		machine = p_machine->get_instance_id();
		thing = p_thing;
	}
	std::optional<uint64_t> by(const SCMachineBase *p_machine) const {
		const bool is_now = machine == p_machine->get_instance_id() && frames == frames_now();
		return is_now ? std::optional(thing) : std::nullopt;
	}
};
