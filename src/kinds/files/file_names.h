// The names of files and folders as designers write them, with {name} for what a variable holds.
#pragma once

#include "common/files.h"
#include "common/words.h"
#include "sc_machine_base.h"

using namespace godot;

inline String filled_name(SCMachineBase *p_machine, const String &p_text) {
	return fill_in(p_text, p_machine, machine_target(p_machine), Dictionary());
}
/// Where a file of this name is: a plain name stands for one in the game's save folder, an id for one of the project's.
inline String file_where(const String &p_named) {
	const String name = resource_path(p_named.strip_edges());
	return name.is_empty() || name.contains("://") || name.is_absolute_path() ? name : "user://" + name;
}
