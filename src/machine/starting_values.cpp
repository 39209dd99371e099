// How variables start: their limits, numbers that begin full or at a share of their limit, and data that fits or doesn't.
#include "common/engine_bridge.h"
#include "common/nodes.h"
#include "common/values.h"
#include "common/warnings.h"
#include "common/words.h"
#include "design/lists.h"
#include "sc_machine.h"

#include <godot_cpp/variant/utility_functions.hpp>

// Fitting.

bool SCMachine::same_kind(const Variant &p_value, const Variant &p_was) {
	if (is_null_or_freed(p_was)) {
		return is_null_or_freed(p_value) || p_value.get_type() == Variant::OBJECT;
	}
	return is_number(p_value) ? is_number(p_was) : p_value.get_type() == p_was.get_type();
}

Variant SCMachine::_fit_to(const Variant &p_now, const Variant &p_data) {
	if (p_now.get_type() == p_data.get_type() || is_null_or_freed(p_now)) {
		return p_data;
	}
	if (p_now.get_type() == Variant::INT && p_data.get_type() == Variant::FLOAT) {
		return whole_number(p_data);
	}
	if (p_now.get_type() == Variant::FLOAT &&
			(p_data.get_type() == Variant::BOOL || p_data.get_type() == Variant::INT)) {
		return p_data.operator double();
	}
	if (is_text(p_now) && is_text(p_data)) {
		return p_now.get_type() == Variant::STRING ? Variant(p_data.operator String())
												   : Variant(p_data.operator StringName());
	}
	// The cell of a tile is a place like any other.
	if (is_vector(p_now) && Variant::can_convert_strict(p_data.get_type(), p_now.get_type())) {
		return UtilityFunctions::type_convert(p_data, p_now.get_type());
	}
	return Variant();
}

bool SCMachine::holds_whole(const StringName &p_variable_name) const {
	const SCMachineVariable *variable = SCMachineVariable::find_in(variables, p_variable_name);
	return variable && variable->default_value.get_type() == Variant::INT;
}

bool SCMachine::_holds_node_in(const Array &p_in_variables, const StringName &p_named) {
	const SCMachineVariable *variable = SCMachineVariable::find_in(p_in_variables, p_named);
	return variable && variable->holds_node();
}

// Limits.

Variant SCMachine::_bound_of(const String &p_typed) {
	if (p_typed.is_empty()) {
		return Variant();
	}
	return p_typed.is_valid_float() ? Variant(p_typed.to_float()) : Variant(StringName(p_typed));
}

void SCMachine::_learn_limits() {
	limits.clear();
	limited_by.clear();
	for (const SCMachineVariable *variable : live_in<SCMachineVariable>(variables)) {
		if (!variable->is_number() || (variable->never_below.is_empty() && variable->never_above.is_empty())) {
			continue;
		}
		const Array bounds = Array::make(
				_bound_of(variable->never_below.strip_edges()), _bound_of(variable->never_above.strip_edges()));
		if (bounds[0].get_type() == Variant::NIL && bounds[1].get_type() == Variant::NIL) {
			continue;
		}
		limits[variable->name] = bounds;
		for (const Variant &bound : bounds) {
			if (bound.get_type() == Variant::STRING_NAME) {
				Array names = limited_by.get(bound, Array());
				names.push_back(variable->name);
				limited_by[bound] = names;
			}
		}
	}
	if (limits.is_empty()) {
		return;
	}
	for (const Variant &name : limits.keys()) {
		if (value_table.has(name)) {
			value_table[name] = _within_limits(name, value_table[name]);
		}
	}
}

Variant SCMachine::filled_up(const SCMachineVariable *p_variable, const Variant &p_typed_in) {
	if (p_variable->starts == SCMachineVariable::AT_ITS_STARTING_VALUE || !p_variable->is_number() ||
			!limits.has(p_variable->name)) {
		return p_typed_in;
	}
	const Array bounds = limits_of(p_variable->name);
	if (bounds[1].get_type() == Variant::NIL) {
		return p_typed_in;
	}
	const double low = bounds[0];
	const double high = bounds[1];
	const double share =
			p_variable->starts == SCMachineVariable::FULL ? 1.0 : CLAMP(p_variable->share / 100.0, 0.0, 1.0);
	const double value = low + (high - low) * share;
	return p_typed_in.get_type() == Variant::INT ? Variant(nearest_whole(value)) : Variant(value);
}

/// Fills up numbers, but for those that have a value already. Of the global ones, only those in `p_begun` begin here.
void SCMachine::start_attributes(const Dictionary &p_own, const Dictionary &p_brought, const Names &p_begun) {
	for (const SCMachineVariable *variable : live_in<SCMachineVariable>(variables)) {
		if (variable->starts == SCMachineVariable::AT_ITS_STARTING_VALUE) {
			continue;
		}
		const StringName &name = variable->name;
		const bool begins = variable->is_global ? p_begun.has(name) : !p_own.has(name) && !p_brought.has(name);
		if (begins && !handed_values.has(name) && value_table.has(name)) {
			value_table[name] = filled_up(variable, value_table[name]);
		}
	}
}

// Data that came with an event.

bool SCMachine::_core_store_event_data(const StringName &p_stored, const Variant &p_data) {
	const Variant now = get_value(p_stored);
	Variant fitted = _fit_to(now, p_data);
	if (!limits.is_empty() && !is_null_or_freed(fitted)) {
		fitted = _within_limits(p_stored, fitted);
	}
	if (is_null_or_freed(fitted)) {
		if (!is_null_or_freed(p_data) && warn_once(this, (int)p_stored.hash())) {
			say_warning(vformat(
					"%s: %s holds %s, and the event brings %s, so it was not changed. Give the variable a Default "
					"Value of that kind.",
					name_of(this), p_stored, kind_in_words(now), kind_in_words(p_data)));
		}
		return false;
	}
	const bool changed = !has_value(p_stored) || now != fitted;
	set_within_limits(p_stored, fitted, false);
	return changed;
}
