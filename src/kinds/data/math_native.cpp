// What the data actions do while a machine runs: arithmetic on numbers.
#include "kinds/action_shapes.h"
#include "kinds/data/math.h"
#include "kinds/kept_rest.h"

#include <godot_cpp/core/math.hpp>

#include <algorithm>
#include <cmath>

namespace {

struct Math_ final : SCRepeatingAction {
	using enum SCMathAction::Operation;
	static constexpr double radians = FULL_TURN / 360;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (StringName(SC_SETTING(action, store_in)).is_empty()) {
			action->call(SC_NAME("_warn_nowhere_to_store"), machine, index);
		}
		SCRepeatingAction::enter(machine, action, index);
	}

	bool works_per_second(Object *action) const override {
		if (!(bool)SC_SETTING(action, per_second)) {
			return false;
		}
		const int64_t operation = SC_SETTING(action, operation);
		return operation == ADD || operation == SUBTRACT || operation == LERP || operation == MOVE_TOWARD;
	}

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty()) {
			return;
		}
		const int64_t operation = SC_SETTING(action, operation);
		const StringName first_variable = SC_SETTING(action, first_variable),
						 second_variable = SC_SETTING(action, second_variable);
		Number first = read(machine, SC_SETTING(action, first), first_variable);
		const Number second = read(machine, SC_SETTING(action, second), second_variable);
		const bool grows = works_per_second(action) && first_variable == store_in;
		if (grows) {
			first.value += machine->memory<SCKeptRest>(index).rest;
		}
		const bool divides = operation == DIVIDE || operation == MODULO || operation == WRAP;
		const double result = divides && !(std::abs(second.value) >= 0.00001)
				? (double)action->call(SC_NAME("_by_zero"), machine, first.value)
				: answer(operation, first.value, second.value, SC_SETTING(action, amount), scale);

		if (grows) {
			machine->set_value(store_in, machine->memory<SCKeptRest>(index).take_whole(first.was_int, result));
			return;
		}
		const bool is_new = !machine->has_value(store_in);
		const bool may_be_int = is_new && first.was_int && second.was_int && keeps_whole(operation);
		const Variant stored = may_be_int ? int_if_whole(result) : number_for_variable(machine, store_in, result);
		const bool changes_itself = first_variable == store_in || second_variable == store_in;
		changes_itself ? machine->set_value(store_in, stored) : store(machine, store_in, stored);
	}

private:
	struct Number {
		double value;
		bool was_int = false;
	};

	static Number read(SCMachineBase *machine, const Variant &typed_in, const StringName &variable) {
		if (variable.is_empty()) {
			return {typed_in};
		}
		const bool holds_int = machine->get_value(variable, Variant()).get_type() == Variant::INT;
		return {number_from_variable(machine, typed_in, variable), holds_int};
	}

	/// Whether two whole numbers give a whole number that a new variable should hold as one.
	static bool keeps_whole(int64_t operation) {
		switch (operation) {
			case DIVIDE:
			case SQRT:
			case LERP:
			case SINE:
			case COSINE:
			case TANGENT:
			case ANGLE_OF_DIRECTION: return false;
			default: return true;
		}
	}

	static double answer(int64_t operation, double a, double b, double amount, double scale) {
		switch (operation) {
			case ADD: return a + b * scale;
			case SUBTRACT: return a - b * scale;
			case MULTIPLY: return a * b;
			case DIVIDE: return a / b;
			case MIN: return std::min(a, b);
			case MAX: return std::max(a, b);
			case POW: return std::pow(a, b);
			case ABS: return std::abs(a);
			case ROUND: return std::round(a);
			case FLOOR: return std::floor(a);
			case CEIL: return std::ceil(a);
			case MODULO:
			case WRAP: {
				const double rest = std::fmod(a, b);
				return rest != 0 && (rest < 0) != (b < 0) ? rest + b : rest;
			}
			case SQRT: return std::sqrt(std::max(a, 0.0));
			case SIGN: return (a > 0) - (a < 0);
			case LERP: return a + share_of_gap(amount, scale) * (b - a);
			case MOVE_TOWARD: {
				const double step = std::abs(amount) * scale;
				return std::abs(b - a) <= step ? b : a + (b > a ? step : -step);
			}
			case ANGLE_DIFFERENCE: {
				const double turn = b - a;
				const double shortest = turn - std::floor((turn + 180) / 360) * 360;
				return Math::is_equal_approx(shortest, 180.0) ? -180 : shortest;
			}
			case SINE: return std::sin(a * radians);
			case COSINE: return std::cos(a * radians);
			case TANGENT: return std::tan(a * radians);
			case ANGLE_OF_DIRECTION: return std::atan2(b, a) / radians;
			default: return a;
		}
	}
};

} // namespace

SC_NATIVES(data) { register_native_action<Math_>("math"); }
