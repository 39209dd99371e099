// Several states that play on one figure: a hero's legs stand or run, while his arms strike.
//
// A blow, which ends, goes first. A loop, such as standing or running, waits for it, and has the figure again once the blow and
// its state are over.
#pragma once

#include "sc_machine_base.h"

using namespace godot;

/// The action begins a blow on the AnimationPlayer or animated sprite.
void begin_blow(SCMachineBase *machine, Node *player);
/// The action begins a loop, which is on the figure as long as its state lasts. play: has it play again after a blow. Answers
/// whether it may be seen at once.
bool begin_loop(SCMachineBase *machine, Node *player, const Callable &play);
/// Whether another state's blow is still to be seen. One further in than that has the figure at once.
bool waits_for_blow(SCMachineBase *machine, Node *player);
