// The flow kinds; see the header.
#include "flow.h"

#include <algorithm>

SC_KIND_CLASS(SCWaitAction);
SC_KIND_CLASS(SCSendEventAction);
SC_KIND_CLASS(SCSetVariableAction);
SC_KIND_CLASS(SCTimerAction);
SC_KIND_CLASS(SCGoToStateAction);
SC_KIND_CLASS(SCNextFrameEventAction);
SC_KIND_CLASS(SCRandomEventAction);
SC_KIND_CLASS(SCGetEventDataAction);
SC_KIND_CLASS(SCPrintAction);

// ---- Wait ----

void SCWaitAction::_bind_methods() {
	using K = SCWaitAction;
	about<K>("Wait a number of seconds, then finish. With no other action in the state, a transition on FINISHED makes "
			 "a simple delay.");
	setting<&K::seconds>("seconds", SC::seconds(), "How long to wait before finishing, in seconds.");
	setting<&K::random_extra>(
			"random_extra", SC::seconds(), "Up to this many extra seconds, picked at random each time.");
	setting<&K::real_time>("real_time",
			"Count real seconds, whatever speed the game runs at. Tick it for a hit stop. With Set Time Scale at 0 the "
			"game is frozen, and a wait counting the game's own time would never end.");
}

String SCWaitAction::_summary() const {
	const char *clock = real_time ? " of real time" : "";
	return random_extra > 0 ? vformat("Wait %s to %s s%s", number(seconds), number(seconds + random_extra), clock)
							: vformat("Wait %s s%s", number(seconds), clock);
}

bool SCWaitAction::_finishes_as_it_starts() const {
	// A variable may hold more than what is typed in.
	return seconds <= 0 && random_extra <= 0 && is_typed_in("seconds") && is_typed_in("random_extra");
}

// ---- Send Event ----

void SCSendEventAction::_bind_methods() {
	using K = SCSendEventAction;
	about<K>("Send a named event to this machine, to every machine in a group, or to every machine in the game. A "
			 "transition with the same name in its Event field takes it.");
	setting<&K::event_name>("event_name", "The event name, for example \"Opened\" or \"PlayerSpotted\".");
	setting<&K::reach>("reach",
			choices<K::Reach>({{"THIS_MACHINE", "This Machine"}, {"A_GROUP", "A Group"},
					{"EVERY_MACHINE", "Every Machine"}, {"A_NODE", "A Node"}}),
			"Who hears it. An event the template declares global always goes everywhere, whatever this says.");
	setting<&K::to_group>("to_group",
			"Who hears it, when the setting above says A Group. Pick them in the scene, such as every copy of the "
			"guard.")
			.shown_for<&K::reach>({A_GROUP});
	setting<&K::to_node_path>("to_node_path",
			"The node whose machine hears it, when the setting above says A Node. Leave empty for Self, the node this "
			"Machine works on. A machine on the node itself, or on one of the nodes it sits under, such as a hurtbox "
			"inside an enemy, hears it.")
			.shown_for<&K::reach>({A_NODE});
	setting<&K::data>("data", anything(),
			"Value carried with the event. A transition waiting for an event that carries a value can put it in a "
			"variable. Get Event Data reads it too.");
	setting<&K::data_variable>("data_variable", "Read the value to carry from this variable instead.");
	setting<&K::delay>("delay", seconds(),
			"Seconds to wait before sending, zero for at once. The action is not finished until the event has gone, so "
			"its state waits for it before sending FINISHED, and leaving the state first means it is never sent. "
			"Cancel Delayed Events can call it off while the state still runs.");
	setting<&K::delay_variable>("delay_variable", "Read the delay from this variable instead.");

	ClassDB::bind_static_method("SCSendEventAction", D_METHOD("note_sender", "sent", "from"), &K::note_sender);
	ClassDB::bind_static_method("SCSendEventAction", D_METHOD("sender_of", "sent"), &K::sender_of);
	ClassDB::bind_method(D_METHOD("_send_later", "m", "index"), &K::_send_later);
	ClassDB::bind_method(D_METHOD("_warn_send", "m", "index", "which", "node"), &K::_warn_send);
}

void SCSendEventAction::note_sender(const StringName &p_sent, Node *p_from) {
	SCMachineBase::note_sender(p_sent, p_from);
}

Node *SCSendEventAction::sender_of(const StringName &p_sent) {
	return Object::cast_to<Node>(SCMachineBase::sender_of(p_sent));
}

void SCSendEventAction::_send_later(SCMachineBase *m, int index) {
	SCMachineBase::native_action("send_event", 3, this, m, index, 0);
}

String SCSendEventAction::_summary() const {
	String line = vformat("Send %s", event_name);
	if (reach == A_GROUP) {
		line += vformat(" to %s", to_group);
	} else if (reach == EVERY_MACHINE) {
		line += " to every machine";
	} else if (reach == A_NODE) {
		line += vformat(" to %s", name_in_line(to_node_path, "Self"));
	}
	line += carried_words(data, data_variable);
	if (!delay_variable.is_empty()) {
		line += vformat(" after %s s", delay_variable);
	} else if (delay > 0) {
		line += vformat(" after %s s", number(delay));
	}
	return line;
}

bool SCSendEventAction::_finishes_as_it_starts() const {
	return !repeats() && delay <= 0 && delay_variable.is_empty() && is_typed_in("delay");
}

PackedStringArray SCSendEventAction::_events_sent() const { return filled_in({event_name}); }

void SCSendEventAction::_warn_send(SCMachineBase *m, int index, int which, Node *node) {
	const String on = name_of(m);
	String text;
	if (which == 0) {
		text = vformat("Send Event on %s has no Event Name, so nothing is sent. Type or pick the event to send.", on);
	} else if (which == 1) {
		text = vformat("Send Event on %s: Reach is A Group, but no group is picked, so nobody hears %s. Pick the group "
					   "under To Group.",
				on, event_name);
	} else if (which == 2) {
		text = vformat("Send Event on %s: To Node points at no node, so nobody hears %s. Pick the node whose machine "
					   "should hear it.",
				on, event_name);
	} else if (which == 3 && node) {
		text = vformat(
				"Send Event on %s: %s has no machine, on it or on anything it sits in, so nobody hears %s. Pick a node "
				"with a Machine.",
				on, node->get_name(), event_name);
	} else {
		return;
	}
	warn_once(m, index, text);
}

// ---- Set Variable ----

void SCSetVariableAction::_bind_methods() {
	using K = SCSetVariableAction;
	about<K>("Set, add to, take away from, multiply or toggle one of the machine's variables. Value can come from "
			 "another variable, so \"health take away damage\" is one Subtract with Value read from damage. Min and "
			 "Max on the variable still hold.");
	setting<&K::variable_name>("variable_name", "The variable to change.");
	setting<&K::operation>("operation",
			choices<K::Operation>({{"SET", "Set"}, {"ADD", "Add"}, {"MULTIPLY", "Multiply"}, {"TOGGLE", "Toggle"},
					{"SUBTRACT", "Subtract"}}),
			"What to do to it. Add, Subtract and Multiply work on numbers, places and colours. Toggle flips true and "
			"false.");
	setting<&K::value>("value", anything(Variant::FLOAT), "The value used by Set, Add, Subtract and Multiply.")
			.shown_if([](const K &k) { return k.operation != TOGGLE; });
	setting<&K::per_second>("per_second",
			"On Every Frame, add or take away this much each second. 90 adds ninety a second on any computer, however "
			"fast it draws. Add and Subtract only.")
			.shown_if([](const K &k) { return k.adds_or_subtracts() && k.repeats(); });
	ClassDB::bind_method(D_METHOD("_warn_nothing_picked", "m", "index"), &K::_warn_nothing_picked);
}

String SCSetVariableAction::_summary() const {
	const String each_second = per_second && adds_or_subtracts() && repeats() ? " per second" : "";
	switch (operation) {
		case TOGGLE: return vformat("Toggle %s", variable_name);
		case MULTIPLY: return vformat("%s *= %s", variable_name, said(value));
		case SUBTRACT: return vformat("%s -= %s%s", variable_name, said(value), each_second);
		case ADD: {
			if (is_number(value) && (double)value < 0 && is_typed_in("value")) {
				const Variant taken =
						value.get_type() == Variant::INT ? Variant(-(int64_t)value) : Variant(-(double)value);
				return vformat("%s -= %s%s", variable_name, said(taken), each_second);
			}
			return vformat("%s += %s%s", variable_name, said(value), each_second);
		}
		default: return vformat("%s = %s", variable_name, said(value));
	}
}

PackedStringArray SCSetVariableAction::_variables_read() const { return {}; }

PackedStringArray SCSetVariableAction::_variables_written() const { return filled_in({variable_name}); }

void SCSetVariableAction::_warn_nothing_picked(SCMachineBase *m, int index) {
	warn_once(m, index,
			vformat("Set Variable on %s has no variable picked to change, so nothing changed. Pick one beside Variable "
					"Name.",
					name_of(m)));
}

// ---- Timer ----

void SCTimerAction::_bind_methods() {
	using K = SCTimerAction;
	about<K>("Count a variable down in game time and send an event when it reaches zero, for a round timer, a fuse, or "
			 "a power-up wearing off. Or count it up from zero, as a stopwatch for how long a level took. It follows "
			 "the game's speed, so a slow-motion moment slows the count too, and a paused game holds it.");
	setting<&K::variable_name>("variable_name",
			"The variable counted down. It starts at Seconds unless it still has time left from before.");
	setting<&K::seconds>(
			"seconds", range("0,600,0.001,or_greater,suffix:s,hide_slider"), "What it starts at, in seconds.");
	setting<&K::restart_each_time>("restart_each_time",
			"Start from Seconds every time the state is entered. Off carries on from the time left over from last "
			"time, and starts from Seconds when there is none.");
	setting<&K::finished_event>(
			"finished_event", "Sent when it reaches zero, or when counting up, when it reaches Seconds.");
	setting<&K::count_up>("count_up",
			"Count up from zero, like a stopwatch, to get the time a level has taken. It stops at Seconds and sends "
			"Finished Event there. 0 counts for as long as the state runs.");
	ClassDB::bind_method(D_METHOD("_warn_no_variable", "m", "index"), &K::_warn_no_variable);
}

String SCTimerAction::_summary() const {
	if (!count_up) {
		return vformat("Count %s down from %s s", variable_name, number(seconds));
	}
	return vformat("Count %s up%s", variable_name, seconds > 0 ? vformat(" to %s s", number(seconds)) : String());
}

PackedStringArray SCTimerAction::_variables_read() const { return {}; }

PackedStringArray SCTimerAction::_variables_written() const { return filled_in({variable_name}); }

void SCTimerAction::_warn_no_variable(SCMachineBase *m, int index) {
	warn_once(m, index,
			vformat("Timer on %s has no Variable Name, so the time is kept nowhere to show or check. It still counts. "
					"Type a name beside Variable Name.",
					name_of(m)));
}

// ---- Go To State ----

void SCGoToStateAction::_bind_methods() {
	using K = SCGoToStateAction;
	about<K>("Jump straight to another state, without waiting for a transition. Useful at the end of a sequence, or "
			 "from a state that has worked out where to go next.");
	setting<&K::state_name>("state_name", "The state to go to.");
	ClassDB::bind_method(D_METHOD("_warn_go_to", "m", "which"), &K::_warn_go_to);
}

String SCGoToStateAction::_summary() const { return vformat("Go to %s", state_name); }

void SCGoToStateAction::_warn_go_to(SCMachineBase *m, int which) {
	if (which == 0) {
		warn_once_for(m, vformat("goto-here:%d", get_instance_id()),
				vformat("Go To State on %s: the machine is already in %s, so it stays as it is. To start %s again from "
						"the top, use a transition from it back to itself.",
						name_of(m), state_name, state_name));
	} else if (which == 1) {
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
	setting<&K::event_name>("event_name", "The event sent next frame.");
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
	setting<&K::events>("events", list_of(Variant::STRING_NAME), "The events to choose between.");
	setting<&K::weights>("weights", list_of(Variant::FLOAT),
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
	if (which == 0) {
		warn_once(m, index,
				vformat("Random Event on %s has no events listed, so nothing is sent. Add the events to choose between "
						"under Events.",
						name_of(m)));
	} else if (which == 1) {
		warn_once(m, index,
				vformat("Random Event on %s picked a row of Events with no name, so nothing was sent. Give every row "
						"an event, or remove the empty one.",
						name_of(m)));
	}
}

// ---- Get Event Data ----

void SCGetEventDataAction::_bind_methods() {
	using K = SCGetEventDataAction;
	about<K>("Read the value an event arrived with. Send Event can carry anything (who touched the door, how much "
			 "damage was dealt, which button was pressed), and the state that catches the event reads it with this. "
			 "Put it in the state the transition leads to. The value is there for the frame the event arrives, so read "
			 "it in the first action of that state.");
	setting<&K::event_name>(
			"event_name", "The event to read. Leave it empty to read whichever event brought the machine here.");
	setting<&K::store_in>("store_in", "The variable the value goes into.");
	setting<&K::store_sender_in>("store_sender_in",
			"Also keep who sent it, meaning the node whose machine sent the event with Send Event, such as the soldier "
			"whose shot hit. Empty keeps nothing.");
	setting<&K::if_it_carried_nothing>("if_it_carried_nothing", anything(),
			"Used when the event carried nothing, so the variable is never left holding the last event's value.");
	setting<&K::nothing_event>("nothing_event",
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

// ---- Print ----

void SCPrintAction::_bind_methods() {
	using K = SCPrintAction;
	about<K>("Print a line to the Output panel. The quickest way to see a state was reached, and the place to shout "
			 "when something is wrong.");
	setting<&K::text>("text",
			"The text. {target} becomes the node's name, {state} the state's name, and {variable} the value of a "
			"variable of that name.");
	setting<&K::level>("level", choices<K::Level>({{"MESSAGE", "Message"}, {"WARNING", "Warning"}, {"ERROR", "Error"}}),
			"A plain message, or a warning or error that also shows in the Debugger.");
}

String SCPrintAction::_summary() const {
	switch (level) {
		case MESSAGE: return vformat("Print \"%s\"", text);
		case WARNING: return vformat("Warning: \"%s\"", text);
		case ERROR: return vformat("Error: \"%s\"", text);
		default: return "";
	}
}
