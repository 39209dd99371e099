// The box that holds answers in a pause of the game: dialogues and choices.
#pragma once

#include "sc_machine_base.h"

using namespace godot;

/// Warns when nobody can answer, because the machine goes on through the pause and the box doesn't. At the end of the frame,
/// since what pauses the game may come after this action in its state.
void warn_of_paused_box(SCMachineBase *machine, const Object *action, int index, const Node *box);
