// The logic kinds; see the header.
#include "kinds/logic/logic.h"

#include "design/state.h"
#include "kinds/cases.h"
#include "kinds/conditions/input.h"

#include <godot_cpp/variant/utility_functions.hpp>

#include <cmath>

/// For good: a variable may say otherwise while the game runs.
template <typename K>
static bool sends_only_changes(const K &p_kind) {
	return p_kind.only_when_it_changes && p_kind.is_typed_in("only_when_it_changes");
}

// ---- Check ----

void SCCheckAction::_bind_methods() {
	using K = SCCheckAction;
	about<K>("Ask one of TallowMere's questions here in the state, and do something with the answer. It can keep it in "
			 "a variable and send one event when it is true and another when it is false, for the state's transitions "
			 "to lead on with. Any condition fits, such as is a variable above a number, is something within reach, is "
			 "the player touching me, is a property set. A new one asks once, as its state begins. To wait for a yes, "
			 "pick Every Frame under Run Mode. It then leads on as soon as a variable changes: what another action "
			 "works out from that one on Every Frame, such as a best score, belongs into the next state. What stands "
			 "below the action that changes the variable isn't done any more, so change it last.");
	setting<&K::condition>(resource("SCMachineCondition"),
			"The question to ask. Pick any condition and its own settings appear underneath it.");
	setting<&K::store_in>("The variable the answer goes into, as true or false. Empty stores nothing.");
	setting<&K::true_event>("Event sent when the answer is true. Empty sends nothing.");
	setting<&K::false_event>("Event sent when the answer is false. Empty sends nothing.");
	setting<&K::only_when_it_changes>("While this is asked every frame, send an event only when the answer changes.")
			.shown_if(&K::repeats);
	ClassDB::bind_method(D_METHOD("_warn_no_question", "m", "index"), &K::_warn_no_question);
}

String SCCheckAction::question() const {
	return condition.is_valid() ? condition->shown_summary() : String("nothing yet");
}

String SCCheckAction::_summary() const {
	if (!true_event.is_empty() && !false_event.is_empty()) {
		return vformat(U"%s → %s, else %s", question(), true_event, false_event);
	}
	if (!true_event.is_empty()) {
		return vformat(U"%s → %s", question(), true_event);
	}
	if (!false_event.is_empty()) {
		return vformat(U"%s → no: %s", question(), false_event);
	}
	return store_in.is_empty() ? vformat("Check %s", question()) : vformat("%s = %s", store_in, question());
}

bool SCCheckAction::_wants_physics() const { return condition.is_valid() && condition->wants_physics(); }

bool SCCheckAction::_needs_every_tick() const {
	// An answer that only variables can change is asked for when one of them does.
	return !(repeats() && sends_only_changes(*this) && condition.is_valid() && condition->depends_only_on_variables() &&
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

SCAwaitedPress SCCheckAction::_awaited_press() const {
	const auto *input = Object::cast_to<SCInputCondition>(condition.ptr());
	return input && input->get_when() == SCInputCondition::JUST_PRESSED
			? SCAwaitedPress{input->get_input_action(), true_event}
			: SCAwaitedPress();
}

void SCCheckAction::_suit_2d() {
	suit_settings_2d(this);
	if (condition.is_valid()) {
		suit_settings_2d(condition.ptr());
	}
}

void SCCheckAction::_warn_no_question(SCMachineBase *m, int index) {
	complain(m, index,
			" has no question picked, so it has nothing to ask and sends nothing. Pick one beside Condition.");
}

// ---- Bool Operator ----

void SCBoolOperatorAction::_bind_methods() {
	using K = SCBoolOperatorAction;
	about<K>("True-or-false sums into a variable, such as \"both of these\", \"either of these\", \"not this\" or "
			 "\"one of these but not both\". Work an answer out once and keep it, and each Check asks one "
			 "question, not the same three everywhere. For example, \"has key AND door is unlocked\" goes into "
			 "`can_open`, and every door asks `can_open`.");
	setting<&K::operation>(
			choices<K::Operation>({{"AND", "And"}, {"OR", "Or"}, {"NOT", "Not"}, {"XOR", "Xor"}}), "What to work out.");
	setting<&K::first>("The value on the left. Tick it, or name a variable below to read it while the game runs.");
	setting<&K::first_variable>("Read the left-hand value from this variable instead.");
	setting<&K::second>("The value on the right. Ignored by Not.").shown_if(&K::takes_second);
	setting<&K::second_variable>("Read the right-hand value from this variable instead.").shown_if(&K::takes_second);
	setting<&K::store_in>("The variable the answer goes into.");
	ClassDB::bind_method(D_METHOD("_warn_nowhere_to_store", "m", "index"), &K::_warn_nowhere_to_store);
}

String SCBoolOperatorAction::_summary() const {
	const String a = first_variable.is_empty() ? text_of(first) : String(first_variable);
	const String b = second_variable.is_empty() ? text_of(second) : String(second_variable);
	switch (operation) {
		case AND: return vformat("%s = %s and %s", store_in, a, b);
		case OR: return vformat("%s = %s or %s", store_in, a, b);
		case NOT: return vformat("%s = not %s", store_in, a);
		case XOR: return vformat("%s = %s xor %s", store_in, a, b);
		default: return String();
	}
}

void SCBoolOperatorAction::_warn_nowhere_to_store(SCMachineBase *m, int index) {
	complain(m, index,
			"no variable is picked to put the answer in, so it was lost. Pick a bool variable beside Store In.");
}

// ---- Switch ----

void SCSwitchAction::_bind_methods() {
	using K = SCSwitchAction;
	about<K>(
			"Send one of several events, picked by what a variable holds. A weapon number can choose its firing state, "
			"a health can choose Critical, Hurt or Fine, and a word can choose where a door leads. One action in place "
			"of a Check for every case. The first case that matches sends its event. When none does, Otherwise is "
			"sent.");
	setting<&K::variable_name>("The variable to look at, which can be a Number, a Whole number or Text.");
	setting<&K::test>(
			choices<K::Test>({{"IS_EQUAL_TO", "Is Equal To"}, {"IS_BELOW", "Is Below"}}), "How a case matches.");
	setting<&K::cases>(list_of(Variant::STRING),
			"The values to match, one per case, in order, as numbers or as words for a String variable.");
	setting<&K::events>(list_of(Variant::STRING_NAME), "The event each case sends, in the same order as the cases.");
	setting<&K::otherwise_event>("Sent when no case matches. Empty sends nothing.");
	setting<&K::only_when_it_changes>(
			"While it runs every frame, send an event only when the case that matches changes, not every frame it "
			"stays the same. Cases with the same event count as one.")
			.shown_if(&K::repeats);
	ClassDB::bind_method(D_METHOD("event_for", "held"), &K::event_for);
	ClassDB::bind_method(D_METHOD("case_problems"), &K::case_problems);
	ClassDB::bind_method(D_METHOD("_warn_switch", "m", "index", "which", "held", "matched"), &K::_warn_switch);
}

String SCSwitchAction::_summary() const {
	const String line = cases_in_line(cases, events, otherwise_event, test == IS_BELOW ? "below " : "");
	return vformat(
			"Switch on %s: %s", name_or_pick_one(variable_name), line.is_empty() ? String("no cases yet") : line);
}

bool SCSwitchAction::_needs_every_tick() const { return repeats() && !sends_only_changes(*this); }

PackedStringArray SCSwitchAction::_variables_to_watch() const {
	return needs_every_tick() ? PackedStringArray() : filled_in({variable_name});
}

PackedStringArray SCSwitchAction::_variables_read() const { return filled_in({variable_name}); }

StringName SCSwitchAction::event_for(const Variant &held) {
	return SCMachineBase::native_helper("switch_event_for", Array::make(this, held));
}

PackedStringArray SCSwitchAction::case_problems() const {
	PackedStringArray problems;
	add_count_problem(problems, cases, events, "case");
	if (test != IS_BELOW) {
		return problems;
	}
	double highest = -INFINITY;
	for (int64_t i = 0; i < cases.size(); i++) {
		const String text = String(cases[i]).strip_edges();
		if (!text.is_valid_float()) {
			problems.push_back(vformat("%s is not a number, and Is Below compares numbers", text));
		} else if (text.to_float() < highest) {
			problems.push_back(vformat("its cases are not from lowest to highest, so %s is never reached", text));
		} else {
			highest = text.to_float();
		}
	}
	return problems;
}

void SCSwitchAction::_warn_switch(SCMachineBase *m, int index, int which, const Variant &held, int matched) {
	if (which == NO_VARIABLE) {
		complain(m, index, " has no variable picked to look at, so it sends nothing. Pick one beside Variable Name.");
	} else if (matched >= 0 && matched < cases.size()) {
		complain(m, index,
				"%s holds %s, which matches case %s, but that case has no event beside it, so nothing was sent. Give "
				"each case its event.",
				variable_name, text_of(held), cases[matched]);
	}
}
