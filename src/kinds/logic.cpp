// The logic kinds; see the header.
#include "logic.h"

using namespace godot;

SC_KIND_CLASS(SCCheckAction);

// ---- Check ----

void SCCheckAction::_bind_methods() {
	using K = SCCheckAction;
	about<K>(
			"Ask one of TallowMere's questions here in the state instead of on a transition, and do something with the "
			"answer. It can keep it in a variable and send one event when it is true and another when it is false. Any "
			"condition fits, such as is a variable above a number, is something within reach, is the player touching "
			"me, is a property set. Put the question in Condition below and it is asked the same way a transition asks "
			"it.");
	// The add-on's editor draws the question itself, with its own settings underneath.
	setting<&K::condition>("condition", resource("SCMachineCondition"),
			"The question to ask. Pick any condition and its own settings appear underneath it.")
			.shown_if([](const K &) { return false; });
	setting<&K::store_in>("store_in", "The variable the answer goes into, as true or false. Empty stores nothing.");
	setting<&K::true_event>("true_event", "Event sent when the answer is true. Empty sends nothing.");
	setting<&K::false_event>("false_event", "Event sent when the answer is false. Empty sends nothing.");
	setting<&K::only_when_it_changes>(
			"only_when_it_changes", "While this is asked every frame, send an event only when the answer changes.")
			.shown_if([](const K &k) { return k.repeats(); });
	ClassDB::bind_method(D_METHOD("_warn_no_question", "m", "index"), &K::_warn_no_question);
}

String SCCheckAction::_summary() const {
	const String question = condition.is_valid() ? condition->shown_summary() : String("nothing yet");
	if (!true_event.is_empty() && !false_event.is_empty()) {
		return vformat(U"%s → %s, else %s", question, true_event, false_event);
	}
	if (!true_event.is_empty()) {
		return vformat(U"%s → %s", question, true_event);
	}
	if (!false_event.is_empty()) {
		return vformat(U"%s → no: %s", question, false_event);
	}
	return store_in.is_empty() ? vformat("Check %s", question) : vformat("%s = %s", store_in, question);
}

bool SCCheckAction::_wants_physics() const { return condition.is_valid() && condition->wants_physics(); }

bool SCCheckAction::_needs_every_tick() const {
	// An answer that only variables can change is asked for when one of them does.
	return !(repeats() && only_when_it_changes && condition.is_valid() && condition->depends_only_on_variables() &&
			!condition->wait_for_actions);
}

PackedStringArray SCCheckAction::_variables_to_watch() const {
	// A script may answer the first question in its own way, with no condition to ask.
	return SCCheckAction::_needs_every_tick() ? PackedStringArray() : condition->variables_read();
}

static PackedStringArray with_others(PackedStringArray p_names, const PackedStringArray &p_others) {
	for (const String &name : p_others) {
		if (!p_names.has(name)) {
			p_names.push_back(name);
		}
	}
	return p_names;
}

PackedStringArray SCCheckAction::_variables_read() const {
	const PackedStringArray own = SCMachineAction::_variables_read();
	return condition.is_valid() ? with_others(own, condition->variables_read()) : own;
}

PackedStringArray SCCheckAction::_variables_written() const {
	const PackedStringArray own = SCMachineAction::_variables_written();
	return condition.is_valid() ? with_others(own, condition->variables_written()) : own;
}

TypedArray<StringName> SCCheckAction::_optional_names() const {
	return Array::make(SC_NAME("true_event"), SC_NAME("false_event"), SC_NAME("store_in"));
}

void SCCheckAction::_suit_2d() {
	suit_settings_2d(this);
	if (condition.is_valid()) {
		suit_settings_2d(condition.ptr());
	}
}

void SCCheckAction::_warn_no_question(SCMachineBase *m, int index) {
	warn_once(m, index,
			vformat("Check on %s has no question picked, so it has nothing to ask and sends nothing. Pick one beside "
					"Condition.",
					name_of(m)));
}
