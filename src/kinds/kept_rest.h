// What is left over when a variable for whole numbers changes by the second: 10 a second is a sixth in a frame, and all of
// these sixths together are to be 10.
//
// Each action keeps its own rest, so that five mines bring five times as much as one into the same variable.
#pragma once

#include "common/own_memory.h"
#include "common/values.h"

#include <cmath>

using namespace godot;

struct SCKeptRest {
	double rest = 0;

	static void each(auto &&field) { field(SC_NAME("rest"), &SCKeptRest::rest); }

	/// What to write for the exact number, which has the last rest in it.
	Variant take_whole(bool is_for_whole, double exact) {
		if (!is_for_whole) {
			return exact;
		}
		const int64_t whole = nearest_whole(exact);
		rest = std::isfinite(exact) ? exact - (double)whole : 0;
		return whole;
	}
};
