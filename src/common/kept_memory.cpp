// Memories that outlast a run; see the header.
//
// They lie on the machine, by the action's state and index.
#include "common/kept_memory.h"

#include "common/names.h"
#include "common/values.h"
#include "sc_machine_base.h"

static const StringName &key() { return SC_NAME("_tallowmere_kept_memories"); }
static String name_of(const StringName &state, int index) { return vformat("%s/%d", state, index); }

Dictionary kept_memory(SCMachineBase *machine, int index) {
	Dictionary memory = machine->slot_to_keep(index);
	const Ref<Resource> state = machine->running_state();
	if (state.is_valid()) {
		if (!machine->has_meta(key())) {
			machine->set_meta(key(), Dictionary());
		}
		Dictionary all = machine->get_meta(key());
		all[name_of(state->get(SC_NAME("state_name")), index)] = memory;
	}
	return memory;
}

Dictionary kept_memories(const SCMachineBase *machine) { return machine->get_meta(key(), Dictionary()); }

Dictionary kept_memories_to_save(const SCMachineBase *machine) {
	Dictionary to_save;
	const Dictionary all = kept_memories(machine);
	for (const Variant &name : all.keys()) {
		to_save[name] = memory_to_save(all[name]);
	}
	return to_save;
}

Dictionary memory_to_save(const Dictionary &memory) {
	Dictionary plain;
	for (const Variant &key : memory.keys()) {
		if (!holds_an_object(memory[key])) {
			plain[key] = own_copy(memory[key]);
		}
	}
	return plain;
}

void keep_memories(SCMachineBase *machine, const Dictionary &memories) {
	if (!memories.is_empty()) {
		machine->set_meta(key(), memories.duplicate(true));
	} else if (machine->has_meta(key())) {
		machine->remove_meta(key());
	}
}

void forget_memory(const SCMachineBase *machine, const StringName &state, int index) {
	kept_memories(machine).erase(name_of(state, index));
}

Variant memory_among(const Dictionary &memories, const StringName &state, int index) {
	const Variant memory = memories.get(name_of(state, index), Variant());
	return memory.get_type() == Variant::DICTIONARY ? memory : Variant();
}

bool toggled(SCMachineBase *machine, int index, bool is_on) {
	Dictionary memory = kept_memory(machine, index);
	const StringName &chosen = SC_NAME("toggled_to");
	if (!memory.has(chosen)) {
		memory[chosen] = !is_on;
	}
	return memory[chosen];
}
