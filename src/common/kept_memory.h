// What an action has to know again when its machine comes back to the state that it was in.
//
// A machine enters its states anew when it comes back into the tree, when its scene does, and when a game is loaded. Most
// actions may simply begin again. But a gate that was raised by 3 m isn't to go up by another 3 then.
#pragma once

#include <godot_cpp/variant/dictionary.hpp>

using namespace godot;

class SCMachineBase;

/// To be called as the action is entered: its memory, which is empty unless the action goes on.
Dictionary kept_memory(SCMachineBase *machine, int index);

/// For an action that toggles: on or off, whichever it isn't now. One that goes on keeps what it chose.
bool toggled(SCMachineBase *machine, int index, bool is_on);

// ---- For the machine ----

/// All of them, empty when no action has kept one.
Dictionary kept_memories(const SCMachineBase *machine);
/// The same for a file, which can't hold what is only of this moment: nodes, and tweens that move them.
Dictionary kept_memories_to_save(const SCMachineBase *machine);
/// One of them, or what else an action remembers.
Dictionary memory_to_save(const Dictionary &memory);
/// In place of those it has. One that starts afresh gets none.
void keep_memories(SCMachineBase *machine, const Dictionary &memories);
/// What an action that waits for its turn had kept the last time.
void forget_memory(const SCMachineBase *machine, const StringName &state, int index);
/// Null when the action has kept none.
Variant memory_among(const Dictionary &memories, const StringName &state, int index);
