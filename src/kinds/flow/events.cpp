// What leads a machine on; see the header.
#include "kinds/flow/events.h"

#include <algorithm>

// ---- Go To State ----

void SCGoToStateAction::_bind_methods() {
	using K = SCGoToStateAction;
	about<K>("Jump straight to another state, without waiting for a transition. Useful at the end of a sequence, or "
			 "from a state that has worked out where to go next.");
	setting<&K::state_name>("The state to go to.");
	ClassDB::bind_method(D_METHOD("_warn_go_to", "m", "which"), &K::_warn_go_to);
}

String SCGoToStateAction::_summary() const { return vformat("Go to %s", state_name); }

void SCGoToStateAction::_warn_go_to(SCMachineBase *m, int which) {
	if (which == ALREADY_THERE) {
		warn_once_for(m, vformat("goto-here:%d", get_instance_id()),
				vformat("Go To State on %s: the machine is already in %s, so it stays as it is. To start %s again from "
						"the top, use a transition from it back to itself.",
						name_of(m), state_name, state_name));
	} else if (which == NO_SUCH_STATE) {
		warn_once_for(m, vformat("goto:%d", get_instance_id()),
				vformat("Go To State on %s: there is no state called %s, so the machine stays where it is. Pick the "
						"state from the list.",
						name_of(m), state_name.is_empty() ? String("(none picked)") : String(state_name)));
	}
}

// ---- Next Frame Event ----

void SCNextFrameEventAction::_bind_methods() {
	using K = SCNextFrameEventAction;
	about<K>("Send an event on the next frame. Useful to let everything else settle before moving on, or to make a "
			 "state that passes straight through.");
	setting<&K::event_name>("The event sent next frame.");
	ClassDB::bind_method(D_METHOD("_warn_next_frame", "m", "index"), &K::_warn_next_frame);
}

String SCNextFrameEventAction::_summary() const { return vformat("Next frame, send %s", event_name); }

void SCNextFrameEventAction::_warn_next_frame(SCMachineBase *m, int index) {
	warn_once(m, index,
			vformat("Next Frame on %s has no Event Name, so nothing is sent. Type or pick the event to send.",
					name_of(m)));
}

// ---- Random Event ----

void SCRandomEventAction::_bind_methods() {
	using K = SCRandomEventAction;
	about<K>("Send one of several events at random, so a state can branch differently each time, such as an enemy that "
			 "sometimes dodges or a machine that picks a room.");
	setting<&K::events>(list_of(Variant::STRING_NAME), "The events to choose between.");
	setting<&K::weights>(list_of(Variant::FLOAT),
			"How likely each one is, in the same order. Leave it empty for an even chance. A short list is filled out "
			"with 1s and a long one is cut, so a weight always lines up with its event.");
	ClassDB::bind_method(D_METHOD("_warn_random", "m", "index", "which"), &K::_warn_random);
}

std::vector<double> SCRandomEventAction::chances(int64_t event_count, const Array &weights) {
	if (weights.is_empty()) {
		return {};
	}
	// However much some weigh, their sum stays a number.
	constexpr double HEAVIEST = 1e300;
	std::vector<double> chances;
	double sum = 0;
	for (int64_t i = 0; i < event_count; i++) {
		const Variant given = i < weights.size() ? weights[i] : Variant(1.0);
		const double weight = is_number(given) ? (double)given : 0;
		chances.push_back(weight > 0 ? std::min(weight, HEAVIEST) : 0);
		sum += chances.back();
	}
	if (sum <= 0) {
		return {};
	}
	for (double &chance : chances) {
		chance /= sum;
	}
	return chances;
}

String SCRandomEventAction::_summary() const {
	if (events.is_empty()) {
		return "Pick the events to send at random";
	}
	const std::vector<double> chance_of = chances(events.size(), weights);
	PackedStringArray parts;
	for (int64_t i = 0; i < events.size(); i++) {
		const String name = name_or_pick_one(events[i]);
		parts.push_back(chance_of.empty() ? name : vformat("%s (%d%%)", name, nearest_whole(chance_of[i] * 100)));
	}
	const String last = parts[parts.size() - 1];
	parts.resize(parts.size() - 1);
	return parts.is_empty() ? vformat("Send %s", last)
							: vformat("Send %s or %s at random", String(", ").join(parts), last);
}

void SCRandomEventAction::_warn_random(SCMachineBase *m, int index, int which) {
	if (which == NO_EVENTS) {
		complain(m, index, " has no events listed, so nothing is sent. Add the events to choose between under Events.");
	} else if (which == NO_NAME) {
		complain(m, index,
				" picked a row of Events with no name, so nothing was sent. Give every row an event, or remove the "
				"empty one.");
	}
}

// ---- Get Event Data ----

void SCGetEventDataAction::_bind_methods() {
	using K = SCGetEventDataAction;
	about<K>("Read the value an event arrived with. Send Event can carry anything (who touched the door, how much "
			 "damage was dealt, which button was pressed), and the state that catches the event reads it with this. "
			 "Put it in the state the transition leads to. The value is there for the frame the event arrives, so read "
			 "it in the first action of that state.");
	setting<&K::event_name>("The event to read. Leave it empty to read whichever event brought the machine here.");
	setting<&K::store_in>("The variable the value goes into.");
	setting<&K::store_sender_in>(
			"Also keep who sent it, meaning the node whose machine sent the event with Send Event, such as the soldier "
			"whose shot hit. Empty keeps nothing.");
	setting<&K::if_it_carried_nothing>(anything(),
			"Used when the event carried nothing, so the variable is never left holding the last event's value.");
	setting<&K::nothing_event>(
			"Event sent when there was nothing to read, because the event carried no value or it was not waiting this "
			"frame.");
}

String SCGetEventDataAction::_summary() const {
	const String event = event_name.is_empty() ? String("the event") : String(event_name);
	if (store_in.is_empty() && !store_sender_in.is_empty()) {
		return vformat("%s = who sent %s", store_sender_in, event);
	}
	const String line = vformat("%s = what %s carried", store_in, event);
	return store_sender_in.is_empty() ? line : line + vformat(", %s = who sent it", store_sender_in);
}

PackedStringArray SCGetEventDataAction::_events_sent() const { return filled_in({nothing_event}); }
