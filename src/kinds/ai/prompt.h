// The words that tell a player what can be used, such as "E to open": on a label of the designer's, or over the thing.
#pragma once

#include "sc_machine_base.h"

using namespace godot;

/// What an action's settings say of its prompt.
struct SCPrompt {
	NodePath label;
	String words;
	StringName input;
};

/// Shows the prompt for the thing, which may be null for none. False when there is no label where the designer picked one.
bool show_prompt(SCMachineBase *machine, Dictionary memory, const SCPrompt &prompt, Node *thing);
/// Takes the prompt back.
void clear_prompt(Dictionary memory);
