// Sounds that have only just begun. A click is to be heard to its end although it pauses the game or leads to another scene,
// which would silence its player at once.
#pragma once

#include "sc_machine_base.h"

using namespace godot;

/// The machine begins a sound on that player now.
void note_sound_begins(SCMachineBase *p_machine, const Node *p_player);
/// The players of sounds that machines of the same node have begun in the last seconds, and that still play.
Array sounds_begun_beside(SCMachineBase *p_machine, double p_seconds);
