// What the random data actions do while a machine runs. All chance in a game comes from the engine's one generator, so
// that a seed fixes every choice, in the order in which they are made.
#include "kinds/action_shapes.h"
#include "kinds/data/random.h"
#include "kinds/seeds.h"

#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <cmath>

namespace {

// ---- Random Number ----

struct RandomNumber final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty()) {
			action->call(SC_NAME("_warn_no_store"), machine, index);
		} else {
			store(machine, store_in, draw(machine, action, store_in));
		}
		machine->finish(index);
	}

private:
	static Variant draw(SCMachineBase *machine, Object *action, const StringName &store_in) {
		const double minimum = SC_SETTING(action, minimum);
		const double maximum = SC_SETTING(action, maximum);
		if ((bool)SC_SETTING(action, whole_numbers) || (bool)machine->call(SC_NAME("holds_whole"), store_in)) {
			return draw_whole(minimum, maximum);
		}
		return UtilityFunctions::randf_range(minimum, maximum);
	}

	static int64_t draw_whole(double minimum, double maximum) {
		const int64_t low = whole_number(std::ceil(std::min(minimum, maximum)));
		const int64_t high = whole_number(std::floor(std::max(minimum, maximum)));
		if (low > high) {
			return nearest_whole(minimum);
		}
		if (low >= INT32_MIN && high <= INT32_MAX) {
			return UtilityFunctions::randi_range(low, high);
		}
		// The engine draws whole numbers of 32 bits only.
		const double drawn = UtilityFunctions::randf_range((double)low, (double)high + 1);
		return std::min(whole_number(std::floor(drawn)), high);
	}
};

// ---- Random Seed ----

struct RandomSeed final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		int64_t seed = SC_SETTING(action, use_seed);
		if ((int64_t)SC_SETTING(action, pick) == SCRandomSeedAction::A_NEW_ONE) {
			UtilityFunctions::randomize();
			seed = new_seed();
		}
		UtilityFunctions::seed(seed);
		store(machine, SC_SETTING(action, store_in), seed);
		machine->finish(index);
	}
};

} // namespace

SC_NATIVES(data_random) {
	register_native_action<RandomNumber>("random_number");
	register_native_action<RandomSeed>("random_seed");
}
