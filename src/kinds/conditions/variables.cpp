// The conditions about numbers, variables and texts, and about chance; see the header.
#include "kinds/conditions/variables.h"

#include <godot_cpp/classes/engine.hpp>

// ---- Compare ----

void SCCompareCondition::_bind_methods() {
	using K = SCCompareCondition;
	about<K>("Compare two numbers, either of them a variable. Try health below 30, score at least 10, or the distance "
			 "stored by a raycast under 2.");
	setting<&K::first>("The number on the left of the comparison. Type one in, or name a variable below.");
	setting<&K::first_variable>("Read the first number from this variable instead.");
	setting<&K::test>(
			choices<K::Test>({{"EQUALS", "Equals"}, {"NOT_EQUALS", "Not Equals"}, {"GREATER", "Greater"},
					{"GREATER_OR_EQUAL", "Greater Or Equal"}, {"LESS", "Less"}, {"LESS_OR_EQUAL", "Less Or Equal"}}),
			"How to compare them.");
	setting<&K::second>("The number compared against. Type one in, or name a variable below.");
	setting<&K::second_variable>("Read the second number from this variable instead.");
}

String SCCompareCondition::_summary() const {
	static constexpr const char *symbols[] = {"==", "!=", ">", ">=", "<", "<="};
	const String a = first_variable.is_empty() ? number(first) : String(first_variable);
	const String b = second_variable.is_empty() ? number(second) : String(second_variable);
	return vformat("%s %s %s", a, test >= EQUALS && test <= LESS_OR_EQUAL ? symbols[test] : "", b);
}

// ---- Variable ----

void SCVariableCondition::_bind_methods() {
	using K = SCVariableCondition;
	about<K>("Compare one of the machine's variables with a value.");
	setting<&K::variable_name>("The variable to test.");
	setting<&K::test>(SCComparison::tests(), "How to compare it.");
	setting<&K::value>(anything(Variant::FLOAT), "What to compare it with. Ignored by Is True and Is False.");
}

String SCVariableCondition::_summary() const {
	if (is_text(value) && String(value).is_empty() && (test == EQUALS || test == NOT_EQUALS)) {
		return vformat(test == EQUALS ? "%s is empty" : "%s is not empty", variable_name);
	}
	switch (test) {
		case NOT_EQUALS: return vformat("%s != %s", variable_name, said(value));
		case GREATER: return vformat("%s > %s", variable_name, said(value));
		case GREATER_OR_EQUAL: return vformat("%s >= %s", variable_name, said(value));
		case LESS: return vformat("%s < %s", variable_name, said(value));
		case LESS_OR_EQUAL: return vformat("%s <= %s", variable_name, said(value));
		case IS_TRUE: return vformat("%s is true", variable_name);
		case IS_FALSE: return vformat("%s is false", variable_name);
		default: return vformat("%s == %s", variable_name, said(value));
	}
}

// ---- Variable Changed ----

void SCVariableChangedCondition::_bind_methods() {
	using K = SCVariableChangedCondition;
	about<K>(
			"True on the first check after a variable's value changes, such as a score going up, a target being "
			"replaced, or a flag being set by another machine. It watches only while its state is running. Coming into "
			"the state it takes the value as it is then, so a change made while the machine was in another state is "
			"not seen. To catch every change, ask it in a state that stays running, such as a parent state holding the "
			"others. Ask it every frame, with its Check on Every Frame. Asked once, it has nothing to compare with "
			"yet, and the answer is always no.");
	setting<&K::variable_name>("The variable to watch.");
}

String SCVariableChangedCondition::_summary() const { return vformat("%s changed in this state", variable_name); }

// ---- String Compare ----

void SCStringCompareCondition::_bind_methods() {
	using K = SCStringCompareCondition;
	about<K>("Compare a variable's text with something, such as a name, a password or a state reported by another "
			 "system.");
	setting<&K::variable_name>("The variable holding the text.");
	setting<&K::test>(choices<K::Test>({{"EQUALS", "Equals"}, {"NOT_EQUALS", "Not Equals"}, {"CONTAINS", "Contains"},
							  {"STARTS_WITH", "Starts With"}, {"ENDS_WITH", "Ends With"}, {"IS_EMPTY", "Is Empty"}}),
			"How to compare it.");
	setting<&K::text>("The text compared with. Ignored by Is Empty.");
	setting<&K::ignore_case>("Ignore capital letters.");
	ClassDB::bind_method(D_METHOD("_warn_text", "m", "_which", "_node"), &K::_warn_text);
}

String SCStringCompareCondition::_summary() const {
	static constexpr const char *words[] = {"equals", "not equals", "contains", "starts with", "ends with"};
	if (test == IS_EMPTY) {
		return vformat("%s is empty", variable_name);
	}
	return vformat("%s %s \"%s\"", variable_name, test >= EQUALS && test < IS_EMPTY ? words[test] : "", text);
}

void SCStringCompareCondition::_warn_text(SCMachineBase *m, int which, Node *node) {
	say_warning(
			vformat("String Compare on %s has no variable picked, so it compares empty text. Pick the variable holding "
					"the text under Variable Name.",
					name_of(m)));
}

// ---- Chance ----

void SCChanceCondition::_bind_methods() {
	using K = SCChanceCondition;
	about<K>("A roll of the dice that is true on a percentage of the times it is asked. Give it an interval so it is "
			 "asked at a sensible pace, or it rolls every frame.");
	setting<&K::chance>(range("0.0,1.0,0.01"), "How likely it is, from 0 for never to 1 for always.");
	setting<&K::once_per_visit>("Only roll once per visit to the state. After that the answer stays the same.");
}

String SCChanceCondition::_summary() const { return vformat("%d%% chance", nearest_whole(chance * 100)); }
