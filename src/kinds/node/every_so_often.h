// What the kinds with a setting every_seconds have in common: they act as their state is entered and, when it is above 0,
// go on acting every so many seconds for as long as the state runs.
#pragma once

#include "common/names.h"
#include "sc_native_actions.h"

using namespace godot;

/// Their answer to _needs_every_tick. A variable may still bring the seconds.
template <typename K>
bool acts_every_so_often(const K &p_kind) {
	return p_kind.every_seconds > 0 || !p_kind.is_typed_in(SC_NAME("every_seconds"));
}

struct SCEverySoOften : SCNativeAction {
	virtual void act(SCMachineBase *machine, Object *action, int index) = 0;

	void enter(SCMachineBase *machine, Object *action, int index) override;
	/// Acts once at most: what a slow frame missed isn't made up.
	void update(SCMachineBase *machine, Object *action, int index, double delta) override;
};
