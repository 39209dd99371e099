// What the actions for Data records do while a machine runs.
//
// Records, tables and their definitions are resources of the add-on's scripts. How a record keeps its fields is its own
// matter: it is asked by name, and the script tallowmere_data.gd finds it and says what is missing.
#include "common/addon_script.h"
#include "common/engine_bridge.h"
#include "kinds/action_shapes.h"
#include "kinds/data/records.h"

#include <godot_cpp/variant/utility_functions.hpp>

namespace {

// ---- Get Data and Set Data ----

SCAddonScript data_script("tallowmere_data.gd");

/// A field of a record, with what it holds now.
struct Field {
	Variant record;
	String name;
	Variant value;
	bool exists = false;
};

/// The field that the action's settings name.
void find_field(SCMachineBase *machine, Object *action, int index, const StringName &action_title, Field &r_field) {
	const Ref<Script> reach = data_script.get();
	ERR_FAIL_COND(reach.is_null());
	r_field.record = reach->call(SC_NAME("record"), machine, index, action_title, SC_SETTING(action, from),
			SC_SETTING(action, data), SC_SETTING(action, data_variable), SC_SETTING(action, node_path));
	r_field.name = SC_SETTING(action, field);
	r_field.value = reach->call(SC_NAME("read"), machine, index, action_title, r_field.record, r_field.name);
	Object *record = live_object(r_field.record);
	r_field.exists = record && !r_field.name.is_empty() && (bool)record->call(SC_NAME("has_field"), r_field.name);
}

struct GetData final : SCRepeatingAction {
	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty()) {
			action->call(SC_NAME("_warn_no_store"), machine, index);
			return;
		}
		Field field;
		find_field(machine, action, index, SC_NAME("Get Data"), field);
		if (field.exists) {
			store(machine, store_in, own_copy(field.value));
		}
	}
};

struct SetData final : SCRepeatingAction {
	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		Field field;
		find_field(machine, action, index, SC_NAME("Set Data"), field);
		if (!field.exists) {
			return;
		}
		Variant value = own_copy(SC_SETTING(action, value));
		if ((int64_t)SC_SETTING(action, operation) == SCSetDataAction::ADD) {
			if (!is_number(field.value)) {
				action->call(SC_NAME("_warn_not_a_number"), machine, index, field.value);
				return;
			}
			value = sum(field.value, as_number(value));
		}
		const String wrong = live_object(field.record)->call(SC_NAME("set_field"), field.name, value);
		if (!wrong.is_empty()) {
			action->call(SC_NAME("_warn_not_changed"), machine, index, wrong);
		}
	}

private:
	/// A whole number stays one. A sum that is too large for it wraps around, as in the engine.
	static Variant sum(const Variant &now, double added) {
		if (now.get_type() == Variant::INT) {
			return (int64_t)((uint64_t)now + (uint64_t)whole_number(added));
		}
		return (double)now + added;
	}
};

// ---- Find Row ----

struct FindRow final : SCRepeatingAction {
	using enum SCFindRowAction::How;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const Variant held = SC_SETTING(action, table);
		Object *table = live_object(held);
		if (!table) {
			action->call(SC_NAME("_warn_no_table"), machine, index);
			return;
		}
		const Array rows = table->get(SC_NAME("rows"));
		const Variant row =
				can_pick(machine, action, index, table, rows) ? pick(machine, action, table, rows) : Variant();
		if (!live_object(row)) {
			warn_of_another_kind(machine, action, index, rows);
			machine->send_event(SC_SETTING(action, not_found_event));
			return;
		}
		store(machine, SC_SETTING(action, store_in), row);
		machine->send_event(SC_SETTING(action, found_event), row);
	}

	/// The row that the settings pick now, or nil.
	static Variant pick(SCMachineBase *machine, Object *action, Object *table, const Array &all_rows) {
		Array rows;
		for (const Variant &row : all_rows) {
			if (live_object(row)) {
				rows.push_back(row);
			}
		}
		if (rows.is_empty()) {
			return Variant();
		}
		switch ((int64_t)SC_SETTING(action, how)) {
			case NAMED: {
				const Variant name =
						value_or_variable(machine, SC_SETTING(action, row_name), SC_SETTING(action, row_name_variable));
				return table->call(SC_NAME("row_named"), name.stringify());
			}
			case AT_PLACE: {
				const int64_t place = whole_number(
						number_or_variable(machine, SC_SETTING(action, place), SC_SETTING(action, place_variable)));
				return place >= 1 && place <= rows.size() ? rows[place - 1] : Variant();
			}
			case RANDOM: return rows[UtilityFunctions::randi() % rows.size()];
			case WHERE_FIELD_IS: return first_that_holds(rows, machine, action);
			case HIGHEST: return first_with_most(rows, action, 1);
			default: return first_with_most(rows, action, -1);
		}
	}

private:
	/// Whether there is anything to look at; says so when there isn't.
	static bool can_pick(SCMachineBase *machine, Object *action, int index, Object *table, const Array &rows) {
		if (rows.is_empty()) {
			action->call(SC_NAME("_warn_no_rows"), machine, index);
			return false;
		}
		const int64_t how = SC_SETTING(action, how);
		if ((how == WHERE_FIELD_IS || how == HIGHEST || how == LOWEST) && !has_field(table, field_of(action))) {
			action->call(SC_NAME("_warn_no_field"), machine, index);
			return false;
		}
		return true;
	}

	static String field_of(Object *action) { return SC_SETTING(action, field); }

	static bool has_field(Object *table, const String &field) {
		const Variant definition = table->get(SC_NAME("definition"));
		return !field.is_empty() && live_object(definition) &&
				live_object(live_object(definition)->call(SC_NAME("field_named"), field));
	}

	static Variant held_by(const Variant &row, const String &field) {
		Object *record = live_object(row);
		return record ? record->call(SC_NAME("get_field"), field) : Variant();
	}

	static Variant wanted_value(SCMachineBase *machine, Object *action) {
		return value_or_variable(machine, SC_SETTING(action, equals), SC_SETTING(action, equals_variable));
	}

	/// A 3 that was typed in as text is no number.
	static void warn_of_another_kind(SCMachineBase *machine, Object *action, int index, const Array &rows) {
		if ((int64_t)SC_SETTING(action, how) != WHERE_FIELD_IS || rows.is_empty() || !live_object(rows[0])) {
			return;
		}
		const Variant held = held_by(rows[0], field_of(action)), wanted = wanted_value(machine, action);
		if (is_text(held) != is_text(wanted) && (is_number_or_bool(held) || is_number_or_bool(wanted)) &&
				is_new_problem(machine, index, 0)) {
			action->call(SC_NAME("_warn_another_kind"), machine, index, held, wanted);
		}
	}

	static Variant first_that_holds(const Array &rows, SCMachineBase *machine, Object *action) {
		const String field = field_of(action);
		const Variant wanted = wanted_value(machine, action);
		for (const Variant &row : rows) {
			if (values_equal(held_by(row, field), wanted)) {
				return row;
			}
		}
		return Variant();
	}

	/// The row whose field, times the sign, is the greatest number.
	static Variant first_with_most(const Array &rows, Object *action, int sign) {
		const String field = field_of(action);
		Variant best;
		double most = 0;
		for (const Variant &row : rows) {
			const double number = sign * as_number(held_by(row, field));
			if (best.get_type() == Variant::NIL || number > most) {
				best = row;
				most = number;
			}
		}
		return best;
	}
};

Variant find_row_pick(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 2, Variant());
	Object *action = live_object(p_arguments[0]);
	SCMachineBase *machine = Object::cast_to<SCMachineBase>(live_object(p_arguments[1]));
	ERR_FAIL_COND_V(!action || !machine, Variant());
	const Variant held = SC_SETTING(action, table);
	Object *table = live_object(held);
	ERR_FAIL_NULL_V(table, Variant());
	return FindRow::pick(machine, action, table, table->get(SC_NAME("rows")));
}

} // namespace

SC_NATIVES(data_records) {
	register_native_action<GetData>("get_data");
	register_native_action<SetData>("set_data");
	register_native_action<FindRow>("find_row");
	register_native_helper("find_row_pick", &find_row_pick);
}
