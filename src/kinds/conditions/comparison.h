// How the conditions about a variable and about a field of a Data record compare what they find there.
#pragma once

#include "kinds/kind.h"

struct SCComparison {
	enum Test : int { EQUALS, NOT_EQUALS, GREATER, GREATER_OR_EQUAL, LESS, LESS_OR_EQUAL, IS_TRUE, IS_FALSE };

	static SCHint tests() {
		return choices<Test>({{"EQUALS", "Equals"}, {"NOT_EQUALS", "Not Equals"}, {"GREATER", "Greater"},
				{"GREATER_OR_EQUAL", "Greater Or Equal"}, {"LESS", "Less"}, {"LESS_OR_EQUAL", "Less Or Equal"},
				{"IS_TRUE", "Is True"}, {"IS_FALSE", "Is False"}});
	}

	/// Any other number asks like IS_FALSE.
	static bool passes(const Variant &held, int64_t test, const Variant &value) {
		switch (test) {
			case EQUALS: return values_equal(held, value);
			case NOT_EQUALS: return !values_equal(held, value);
			case GREATER: return as_number(held) > as_number(value);
			case GREATER_OR_EQUAL: return as_number(held) >= as_number(value);
			case LESS: return as_number(held) < as_number(value);
			case LESS_OR_EQUAL: return as_number(held) <= as_number(value);
			case IS_TRUE: return is_truthy(held);
			default: return !is_truthy(held);
		}
	}
};
