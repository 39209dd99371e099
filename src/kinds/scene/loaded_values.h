// Puts saved values into a running game, all at once.
//
// One by one they would meet half of the old game: a health of 150 would be cut down to a highest health of 100 that is
// only about to become 150, and whoever watches a variable would act on a mixture of both. So all values stand first, then
// each is brought within its limits, and only then do those who watch them hear of it.
#pragma once

#include <godot_cpp/variant/dictionary.hpp>

using namespace godot;

class SCMachineBase;

/// Both go by name. Variables that the machine shares are global ones, wherever they stand.
void put_loaded_values(SCMachineBase *p_machine, const Dictionary &p_own, const Dictionary &p_global);
