// Boosts and worn things add to numbers of a machine for a while. What is stored in such a number goes beneath them.
#pragma once

#include "common/addon_script.h"
#include "sc_machine_base.h"

using namespace godot;

/// Changes of numbers that can be taken back.
SCAddonScript &stats_script();
/// What a variable holds, without what boosts and worn things add to it.
Variant value_beneath_changes(SCMachineBase *p_machine, const StringName &p_variable);
/// Writes a variable that is set to a new value. Boosts and what is worn go on from there.
void set_beneath_changes(SCMachineBase *p_machine, const StringName &p_variable, const Variant &p_value);
/// Keeps what a variable shows in the range, and what it started as as well: a boost that ends leaves the start behind.
void keep_within(SCMachineBase *p_machine, const StringName &p_variable, double p_lowest, double p_highest);
