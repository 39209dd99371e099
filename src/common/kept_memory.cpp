// Memories that outlast a run; see the header.
//
// They lie on the machine, by the action's state and index. Only a machine that comes back is in a state without having
// been in another one before; one that starts has forgotten them.
#include "common/kept_memory.h"

#include "common/callable.h"
#include "common/names.h"
#include "sc_machine_base.h"

using namespace godot;

/// Also known to tallowmere_own_state.gd, which puts them into the record of a scene.
static const StringName &key() { return SC_NAME("tallowmere_kept_memories"); }

void forget_kept_memories(SCMachineBase *machine) {
	if (machine->has_meta(key())) {
		machine->remove_meta(key());
	}
}

Dictionary kept_memory(SCMachineBase *machine, int index) {
	Dictionary memory = machine->slot(index);
	const Ref<Resource> state = machine->running_state();
	if (state.is_null()) {
		return memory;
	}
	if (!machine->has_meta(key())) {
		machine->set_meta(key(), Dictionary());
	}
	Dictionary all = machine->get_meta(key());
	const String name = vformat("%s/%d", state->get(SC_NAME("state_name")), index);
	const Variant before = all.get(name, Variant());
	if (machine->previous_state().is_null() && before.get_type() == Variant::DICTIONARY) {
		memory.merge(before, true);
	}
	all[name] = memory;
	return memory;
}

Variant goal_by_amount(SCMachineBase *machine, int index, const Variant &from, const Variant &goal) {
	Dictionary memory = kept_memory(machine, index);
	const Variant kept = memory.get(SC_NAME("goal_by_amount"), Variant());
	const Variant now = kept.get_type() != goal.get_type() ? goal : memory.has(SC_NAME("is_over")) ? from : kept;
	memory[SC_NAME("goal_by_amount")] = now;
	return now;
}

namespace {

class EndsChange final : public SCCallable {
	mutable Dictionary memory;

	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		memory[SC_NAME("is_over")] = true;
	}

public:
	EndsChange(const Object *machine, const Dictionary &memory) :
			SCCallable(machine, "end of a change"), memory(memory) {}
};

} // namespace

Callable ends_change_by_amount(SCMachineBase *machine, int index) {
	return Callable(memnew(EndsChange(machine, machine->slot(index))));
}
