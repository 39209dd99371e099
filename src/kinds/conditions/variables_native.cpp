// How the conditions about values and chance are answered while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/conditions/variables.h"
#include "sc_machine.h"

#include <godot_cpp/variant/utility_functions.hpp>

namespace {

bool check_compare(SCMachineBase *machine, Object *condition) {
	using enum SCCompareCondition::Test;
	const double a = number_or_variable(machine, SC_SETTING(condition, first), SC_SETTING(condition, first_variable));
	const double b = number_or_variable(machine, SC_SETTING(condition, second), SC_SETTING(condition, second_variable));
	switch ((int64_t)SC_SETTING(condition, test)) {
		case EQUALS: return Math::is_equal_approx(a, b);
		case NOT_EQUALS: return !Math::is_equal_approx(a, b);
		case GREATER: return a > b;
		case GREATER_OR_EQUAL: return a >= b;
		case LESS: return a < b;
		default: return a <= b;
	}
}

bool check_variable(SCMachineBase *machine, Object *condition) {
	const Variant current = machine->get_value(*SCPeek<StringName>(SC_SETTING(condition, variable_name)));
	return SCComparison::passes(current, SC_SETTING(condition, test), *SCPeek<Variant>(SC_SETTING(condition, value)));
}

bool check_variable_changed(SCMachineBase *machine, Object *condition) {
	Variant current = machine->get_value(SC_SETTING(condition, variable_name), Variant());
	// A copy, so that a change inside the list is seen next time.
	if (current.get_type() == Variant::ARRAY) {
		current = Array(current).duplicate(true);
	} else if (current.get_type() == Variant::DICTIONARY) {
		current = Dictionary(current).duplicate(true);
	}
	Dictionary memory = machine->condition_slot();
	const bool has_changed = memory.has(SC_NAME("last")) && !values_equal(current, memory[SC_NAME("last")]);
	memory[SC_NAME("last")] = current;
	return has_changed;
}

bool check_text(SCMachineBase *machine, Object *condition) {
	using enum SCStringCompareCondition::Test;
	const StringName variable = SC_SETTING(condition, variable_name);
	if (variable.is_empty()) {
		warn_condition_once(
				machine, condition, SC_NAME("_warn_text"), SCStringCompareCondition::NO_VARIABLE, Variant());
	}
	const Variant value = machine->get_value(variable, "");
	String text = is_null_or_freed(value) ? String() : value.stringify();
	String other = SC_SETTING(condition, text);
	if ((bool)SC_SETTING(condition, ignore_case)) {
		text = text.to_lower();
		other = other.to_lower();
	}
	switch ((int64_t)SC_SETTING(condition, test)) {
		case EQUALS: return text == other;
		case NOT_EQUALS: return text != other;
		case CONTAINS: return text.contains(other);
		case STARTS_WITH: return text.begins_with(other);
		case ENDS_WITH: return text.ends_with(other);
		default: return text.is_empty();
	}
}

bool check_chance(SCMachineBase *machine, Object *condition) {
	const double chance = SC_SETTING(condition, chance);
	if (!(bool)SC_SETTING(condition, once_per_visit)) {
		return chance > UtilityFunctions::randf();
	}
	Dictionary memory = machine->condition_slot();
	if (!memory.has(SC_NAME("rolled"))) {
		memory[SC_NAME("rolled")] = chance > UtilityFunctions::randf();
	}
	return memory[SC_NAME("rolled")];
}

} // namespace

SC_NATIVES(variables) {
	register_native_condition("SCCompareCondition", &check_compare);
	register_native_condition("SCVariableCondition", &check_variable);
	register_native_condition("SCVariableChangedCondition", &check_variable_changed);
	register_native_condition("SCStringCompareCondition", &check_text);
	register_native_condition("SCChanceCondition", &check_chance);
}
