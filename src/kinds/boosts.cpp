// Numbers beneath what boosts and worn things add to them; see the header.
#include "kinds/boosts.h"

#include "common/name_map.h"
#include "common/names.h"
#include "common/values.h"
#include "sc_machine.h"

#include <algorithm>

SCAddonScript &stats_script() {
	static SCAddonScript script("tallowmere_stats.gd");
	return script;
}

/// Under which name the add-on keeps the changes of a number.
static const StringName &record_of(const StringName &p_number) {
	static SCNameTable<StringName> &known = *new SCNameTable<StringName>();
	StringName &record = known[p_number];
	if (record.is_empty()) {
		record = "tallowmere_stat " + String(p_number);
	}
	return record;
}

static bool has_changes(SCMachineBase *p_machine, const StringName &p_number) {
	const StringName &record = record_of(p_number);
	const SCMachine *machine = Object::cast_to<SCMachine>(p_machine);
	const bool is_global = machine && machine->is_global_value(p_number);
	return !is_null_or_freed(is_global ? SCMachine::global_value(record) : p_machine->get_value(record));
}

/// Whether it is a number that shows more or less than it started as.
static bool is_changed_number(SCMachineBase *p_machine, const StringName &p_variable) {
	return has_changes(p_machine, p_variable) && is_number(p_machine->get_value(p_variable));
}

Variant value_beneath_changes(SCMachineBase *p_machine, const StringName &p_variable) {
	return is_changed_number(p_machine, p_variable) ? stats_script().call(SC_NAME("start_of"), p_machine, p_variable)
													: p_machine->get_value(p_variable);
}

void set_beneath_changes(SCMachineBase *p_machine, const StringName &p_variable, const Variant &p_value) {
	if (is_number(p_value) && is_changed_number(p_machine, p_variable)) {
		stats_script().call(SC_NAME("set_start"), p_machine, p_variable, p_value);
	} else {
		p_machine->set_value(p_variable, p_value);
	}
}

void keep_within(SCMachineBase *p_machine, const StringName &p_variable, double p_lowest, double p_highest) {
	const auto within = [&](double number) { return std::min(p_highest, std::max(p_lowest, number)); };
	const Variant held = p_machine->get_value(p_variable);
	const double number = as_number(held);
	if (is_changed_number(p_machine, p_variable)) {
		const double start = value_beneath_changes(p_machine, p_variable);
		if (within(number) != number || within(start) != start) {
			stats_script().call(SC_NAME("keep_within"), p_machine, p_variable, p_lowest, p_highest);
		}
		return;
	}
	// A number in range stays as it is, since a very large int would lose digits on the way.
	if (within(number) != number || !is_number(held)) {
		p_machine->set_value(p_variable, number_for_variable(p_machine, p_variable, within(number)));
	}
}
