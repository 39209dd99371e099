// The data kinds; see the header.
#include "kinds/data/math.h"

void SCMathAction::_bind_methods() {
	using K = SCMathAction;
	about<K>("Arithmetic on numbers, into a variable. Either side can be typed in or read from a variable, so this one "
			 "action covers add, subtract, multiply, divide, the smaller or larger of two, powers and square roots, "
			 "what is left over from a division, rounding, easing part way or a step toward a number, and the sums "
			 "angles need, always in degrees.");
	setting<&K::operation>(
			choices<K::Operation>({{"ADD", "Add"}, {"SUBTRACT", "Subtract"}, {"MULTIPLY", "Multiply"},
					{"DIVIDE", "Divide"}, {"MIN", "Min"}, {"MAX", "Max"}, {"POW", "Pow"}, {"ABS", "Abs"},
					{"ROUND", "Round"}, {"FLOOR", "Floor"}, {"CEIL", "Ceil"}, {"MODULO", "Modulo"}, {"SQRT", "Sqrt"},
					{"SIGN", "Sign"}, {"LERP", "Lerp"}, {"MOVE_TOWARD", "Move Toward"}, {"WRAP", "Wrap"},
					{"ANGLE_DIFFERENCE", "Angle Difference"}, {"SINE", "Sine"}, {"COSINE", "Cosine"},
					{"TANGENT", "Tangent"}, {"ANGLE_OF_DIRECTION", "Angle Of Direction"}}),
			"What to do.");
	setting<&K::first>(
			"The number on the left of the sum. Type one in, or name a variable below to read it while the game runs.");
	setting<&K::first_variable>("Read the first number from this variable instead.");
	setting<&K::second>(
			"The number on the right of the sum. Ignored by Abs, Round, Floor, Ceil, Sqrt, Sign, Sine, Cosine and "
			"Tangent.")
			.shown_if(&K::takes_second);
	setting<&K::second_variable>("Read the second number from this variable instead.").shown_if(&K::takes_second);
	setting<&K::amount>("How far, for Lerp (0 to 1) and Move Toward (a step).")
			.shown_for<&K::operation>({LERP, MOVE_TOWARD});
	setting<&K::store_in>("The variable the answer goes into.");
	setting<&K::per_second>(
			"On Every Frame, work per second so it runs at the same rate on any computer. Add and Subtract add Second "
			"each second, Move Toward steps Amount each second, and Lerp closes that share of the gap each "
			"second." SC_INT_IS_ROUNDED)
			.shown_if([](const K &k) { return k.may_work_per_second() && k.repeats(); });

	ClassDB::bind_method(D_METHOD("_by_zero", "m", "a"), &K::_by_zero);
	ClassDB::bind_method(D_METHOD("_warn_nowhere_to_store", "m", "index"), &K::_warn_nowhere_to_store);
	ClassDB::bind_static_method("SCMathAction", D_METHOD("one_number"), &K::one_number);
	ClassDB::bind_static_method("SCMathAction", D_METHOD("per_second_operations"), &K::per_second_operations);
}

TypedArray<int64_t> SCMathAction::one_number() {
	return list_of_choices({ABS, ROUND, FLOOR, CEIL, SQRT, SIGN, SINE, COSINE, TANGENT});
}

TypedArray<int64_t> SCMathAction::per_second_operations() {
	return list_of_choices({ADD, SUBTRACT, LERP, MOVE_TOWARD});
}

bool SCMathAction::takes_second() const { return !one_number().has((int64_t)operation); }

bool SCMathAction::may_work_per_second() const { return per_second_operations().has((int64_t)operation); }

String SCMathAction::_summary() const {
	const String a = first_variable.is_empty() ? number(first) : String(first_variable);
	const String b = second_variable.is_empty() ? number(second) : String(second_variable);
	const String each_second = per_second && may_work_per_second() && repeats() ? " per second" : "";
	switch (operation) {
		case ADD: return vformat("%s = %s + %s%s", store_in, a, b, each_second);
		case SUBTRACT: return vformat("%s = %s - %s%s", store_in, a, b, each_second);
		case MULTIPLY: return vformat("%s = %s x %s", store_in, a, b);
		case DIVIDE: return vformat("%s = %s / %s", store_in, a, b);
		case MIN: return vformat("%s = the smaller of %s and %s", store_in, a, b);
		case MAX: return vformat("%s = the larger of %s and %s", store_in, a, b);
		case POW: return vformat("%s = %s to the power of %s", store_in, a, b);
		case ABS: return vformat("%s = %s without its minus sign", store_in, a);
		case ROUND: return vformat("%s = %s rounded", store_in, a);
		case FLOOR: return vformat("%s = %s rounded down", store_in, a);
		case CEIL: return vformat("%s = %s rounded up", store_in, a);
		case MODULO: return vformat("%s = what is left of %s / %s", store_in, a, b);
		case SIGN: return vformat("%s = the sign of %s", store_in, a);
		case LERP: return vformat("%s = %s of the way from %s to %s%s", store_in, number(amount), a, b, each_second);
		case MOVE_TOWARD: return vformat("%s = %s moved %s toward %s%s", store_in, a, number(amount), b, each_second);
		case WRAP: return vformat("%s = %s wrapped into 0 to %s", store_in, a, b);
		case ANGLE_DIFFERENCE: return vformat("%s = the turn from %s to %s", store_in, a, b);
		case SINE: return vformat("%s = sine of %s", store_in, a);
		case COSINE: return vformat("%s = cosine of %s", store_in, a);
		case TANGENT: return vformat("%s = tangent of %s", store_in, a);
		case ANGLE_OF_DIRECTION: return vformat("%s = the angle of (%s, %s)", store_in, a, b);
		default: return vformat("%s = the square root of %s", store_in, a);
	}
}

double SCMathAction::_by_zero(SCMachineBase *m, double a) {
	const String divisor = second_variable.is_empty() ? String("Second") : String(second_variable);
	const String tip = second_variable.is_empty() ? String("Type a number other than 0 beside Second.")
												  : vformat("Check what %s holds before dividing.", second_variable);
	warn_once_for(m, vformat("zero:%d", get_instance_id()),
			vformat("Math on %s divided %s by %s, which is zero, so %s was set to 0. %s", name_of(m), number(a),
					divisor, store_in, tip));
	return 0;
}

void SCMathAction::_warn_nowhere_to_store(SCMachineBase *m, int index) {
	complain(m, index,
			"no variable is picked to put the answer in, so it was lost. Pick a float or int variable beside Store "
			"In.");
}
