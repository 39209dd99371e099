// The random data kinds; see the header.
#include "kinds/data/random.h"

// ---- Random Number ----

void SCRandomNumberAction::_bind_methods() {
	using K = SCRandomNumberAction;
	about<K>("Put a random number into a variable.");
	setting<&K::minimum>("The lowest it can be.");
	setting<&K::maximum>("The highest it can be.");
	setting<&K::whole_numbers>("Pick a whole number, each one from the lowest to the highest as likely as the others.");
	setting<&K::store_in>("The variable it goes into.");
	ClassDB::bind_method(D_METHOD("_warn_no_store", "m", "index"), &K::_warn_no_store);
}

String SCRandomNumberAction::_summary() const {
	return vformat("%s = random %s to %s", store_in, number(minimum), number(maximum));
}

void SCRandomNumberAction::_warn_no_store(SCMachineBase *m, int index) {
	complain(m, index,
			"no variable is picked to put the number in, so it was lost. Pick a float or int variable beside Store "
			"In.");
}

// ---- Random Seed ----

void SCRandomSeedAction::_bind_methods() {
	using K = SCRandomSeedAction;
	about<K>("Set the seed every random choice follows, for dice rolls, chances, random events, loot and floors. The "
			 "same seed makes the same choices in the same order, so a run can be played again exactly. A new seed "
			 "makes a new run.");
	setting<&K::pick>(choices<K::Pick>({{"A_NEW_ONE", "A New One"}, {"THIS_ONE", "This One"}}), "Which seed.");
	setting<&K::use_seed>("The seed to use, for This One.").shown_for<&K::pick>({THIS_ONE});
	setting<&K::store_in>("Store the seed in this variable, to show it on the screen or build a floor from it.");
}

String SCRandomSeedAction::_summary() const {
	const String seed = pick == A_NEW_ONE ? String("a new seed") : vformat("seed %d", use_seed);
	return vformat("Follow %s%s", seed, store_in.is_empty() ? String() : vformat(", stored in %s", store_in));
}
