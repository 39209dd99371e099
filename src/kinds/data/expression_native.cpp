// What the Expression action does while a machine runs, and the reading of formulas as scripts reach it by name.
#include "kinds/action_shapes.h"
#include "kinds/data/formula.h"

#include <functional>

namespace {

struct Calculate final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (!machine->begins_again(index)) {
			work_out(machine, action, index,
					machine->get_physics_tick() ? machine->get_physics_process_delta_time()
												: machine->get_process_delta_time());
		}
		if (!runs_every_frame(action)) {
			machine->finish(index);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if (runs_every_frame(action)) {
			work_out(machine, action, index, delta);
		}
	}

private:
	static void work_out(SCMachineBase *machine, Object *action, int index, double delta) {
		const String formula = SC_SETTING(action, formula);
		if (formula.strip_edges().is_empty()) {
			action->call(SC_NAME("_warn_no_formula"), machine, index);
			return;
		}
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty()) {
			action->call(SC_NAME("_warn_no_store"), machine, index);
			return;
		}
		bool changes_itself = false;
		const auto variable = [&](const StringName &p_name, Variant &r_value) {
			changes_itself |= p_name == store_in;
			r_value = machine->get_value(p_name);
			return r_value.get_type() != Variant::NIL || machine->has_value(p_name);
		};
		const SCFormulaAnswer answer = work_out_formula(formula, std::ref(variable), delta);
		if (answer.outcome == SCFormulaAnswer::CANNOT_READ) {
			action->call(SC_NAME("_warn_cannot_read"), machine, index, answer.error);
			return;
		}
		if (answer.outcome == SCFormulaAnswer::COULD_NOT) {
			action->call(SC_NAME("_warn_could_not"), machine, index, answer.error);
			return;
		}
		// Only now, since the formula may have changed what the variable holds.
		const Variant now = machine->get_value(store_in);
		if (!SCMachineAction::can_fit(now, answer.value)) {
			action->call(SC_NAME("_warn_wrong_kind"), machine, index, answer.value, now);
			return;
		}
		const Variant fitted = SCMachineAction::fitted_to(now, answer.value);
		changes_itself ? machine->set_value(store_in, fitted) : store(machine, store_in, fitted);
	}
};

// ---- For scripts ----

Variant calculate_braced_names_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 1, PackedStringArray());
	return formula_braced_names(p_arguments[0]);
}

Variant calculate_plain_formula_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 1, String());
	return formula_with_placeholders(p_arguments[0]);
}

Variant calculate_names_used_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 1, PackedStringArray());
	return formula_plain_names(p_arguments[0]);
}

Variant calculate_error_in_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 2, String());
	return formula_error(p_arguments[0], p_arguments[1]);
}

Variant calculate_expression_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 2, Variant());
	const Ref<Expression> parsed = parsed_formula(p_arguments[0], p_arguments[1]);
	return parsed.is_valid() ? Variant(parsed) : Variant();
}

Variant calculate_says_delta_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 1, false);
	return formula_says_delta(p_arguments[0]);
}

Variant calculate_helpers_helper(const Array &p_arguments) {
	Object *helpers = formula_helpers();
	return helpers ? Variant(helpers) : Variant();
}

} // namespace

SC_NATIVES(formula) {
	register_native_action<Calculate>("calculate");
	register_native_helper("calculate_braced_names", &calculate_braced_names_helper);
	register_native_helper("calculate_plain_formula", &calculate_plain_formula_helper);
	register_native_helper("calculate_names_used", &calculate_names_used_helper);
	register_native_helper("calculate_error_in", &calculate_error_in_helper);
	register_native_helper("calculate_expression", &calculate_expression_helper);
	register_native_helper("calculate_says_delta", &calculate_says_delta_helper);
	register_native_helper("calculate_helpers", &calculate_helpers_helper);
}
