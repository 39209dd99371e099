// The flow kinds; see the header.
#include "kinds/flow/flow.h"

// ---- Wait ----

void SCWaitAction::_bind_methods() {
	using K = SCWaitAction;
	about<K>("Wait a number of seconds, then finish. With no other action in the state, a transition on FINISHED makes "
			 "a simple delay. Each one ends with a frame, so a row of them falls behind a beat. For music, take a "
			 "Timer node, and Event On Signal with its timeout.");
	setting<&K::seconds>(SC::seconds(), "How long to wait before finishing, in seconds.");
	setting<&K::random_extra>(SC::seconds(), "Up to this many extra seconds, picked at random each time.");
	setting<&K::real_time>(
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
			 "transition with the same name in its Event field takes it. Whoever hears it may answer at once, as a "
			 "computer player does who needs no time for its move. The answer then comes to this state, which needs a "
			 "transition for it, too.");
	setting<&K::event_name>("The event name, for example \"Opened\" or \"PlayerSpotted\".");
	setting<&K::reach>(choices<K::Reach>({{"THIS_MACHINE", "This Machine"}, {"A_GROUP", "A Group"},
							   {"EVERY_MACHINE", "Every Machine"}, {"A_NODE", "A Node"}}),
			"Who hears it. An event the template declares global always goes everywhere, whatever this says.");
	setting<&K::to_group>(
			"The group of those who hear it, such as the guards, when the setting above says A Group." SC_JOIN_GROUP)
			.shown_for<&K::reach>({A_GROUP});
	setting<&K::to_node_path>(
			"The node whose machine hears it, when the setting above says A Node. Leave empty for Self, the node this "
			"Machine works on. A machine on the node itself, or on one of the nodes it sits under, such as a hurtbox "
			"inside an enemy, hears it.")
			.shown_for<&K::reach>({A_NODE});
	setting<&K::data>(anything(),
			"Value carried with the event. A transition waiting for an event that carries a value can put it in a "
			"variable. Get Event Data reads it too.");
	setting<&K::data_variable>("Read the value to carry from this variable instead.");
	setting<&K::delay>(seconds(),
			"Seconds to wait before sending, zero for at once. The action is not finished until the event has gone, so "
			"its state waits for it before sending FINISHED, and leaving the state first means it is never sent. "
			"Cancel Delayed Events can call it off while the state still runs.");
	setting<&K::delay_variable>("Read the delay from this variable instead.");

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
	if (which == NO_EVENT) {
		complain(m, index, " has no Event Name, so nothing is sent. Type or pick the event to send.");
	} else if (which == NO_GROUP) {
		complain(m, index,
				"Reach is A Group, but no group is picked, so nobody hears %s. Pick the group under To Group.",
				event_name);
	} else if (which == NO_NODE) {
		complain(m, index, "To Node points at no node, so nobody hears %s. Pick the node whose machine should hear it.",
				event_name);
	} else if (which == NO_MACHINE && node) {
		complain(m, index,
				"%s has no machine, on it or on anything it sits in, so nobody hears %s. Pick a node with a Machine.",
				node->get_name(), event_name);
	} else {
		return;
	}
}

// ---- Set Variable ----

void SCSetVariableAction::_bind_methods() {
	using K = SCSetVariableAction;
	about<K>("Set, add to, take away from, multiply or toggle one of the machine's variables. Value can come from "
			 "another variable, so \"health take away damage\" is one Subtract with Value read from damage. Never "
			 "Below and Never Above on the variable still hold.");
	setting<&K::variable_name>("The variable to change. When a Check on Every Frame leads on because of it, what "
							   "stands below isn't done any more, so change it last.");
	setting<&K::operation>(choices<K::Operation>({{"SET", "Set"}, {"ADD", "Add"}, {"MULTIPLY", "Multiply"},
								   {"TOGGLE", "Toggle"}, {"SUBTRACT", "Subtract"}}),
			"What to do to it. Add, Subtract and Multiply work on numbers, places and colours. Toggle flips true and "
			"false.");
	setting<&K::value>(anything(Variant::FLOAT), "The value used by Set, Add, Subtract and Multiply.")
			.shown_if([](const K &k) { return k.operation != TOGGLE; });
	setting<&K::per_second>(
			"On Every Frame, add or take away this much each second. 90 adds ninety a second on any computer, however "
			"fast it draws. Add and Subtract only." SC_INT_IS_ROUNDED)
			.shown_if([](const K &k) { return k.adds_or_subtracts() && k.repeats(); });
	ClassDB::bind_method(D_METHOD("_warn_nothing_picked", "m", "index"), &K::_warn_nothing_picked);
	ClassDB::bind_method(D_METHOD("_warn_no_number", "m", "index", "held"), &K::_warn_no_number);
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
	complain(m, index, " has no variable picked to change, so nothing changed. Pick one beside Variable Name.");
}

void SCSetVariableAction::_warn_no_number(SCMachineBase *m, int index, const Variant &held) {
	const char *kind = is_text(held) ? "a text" : held.get_type() == Variant::DICTIONARY ? "a table" : "a list";
	complain(m, index,
			"%s holds %s, which cannot be added to or multiplied, so it was left as it was. The Array action adds to a "
			"list, Dictionary to a table, and Format String puts text together.",
			variable_name, kind);
}

// ---- Print ----

void SCPrintAction::_bind_methods() {
	using K = SCPrintAction;
	about<K>("Print a line to the Output panel. The quickest way to see a state was reached, and the place to shout "
			 "when something is wrong.");
	setting<&K::text>(
			"The text. {target} becomes the node's name, {state} the state's name, and {variable} the value of a "
			"variable of that name.");
	setting<&K::level>(choices<K::Level>({{"MESSAGE", "Message"}, {"WARNING", "Warning"}, {"ERROR", "Error"}}),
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
