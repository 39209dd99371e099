// A machine that has loaded a saved game into the scene that it is in itself.
//
// The state that loads does the rest first, such as a fade, and may lead on by itself. Then its machine is back where it was saved,
// like all others. If the state lies in a region, only that comes back: those beside it do so at once, see coming_back.cpp.
#include "common/addon_script.h"
#include "common/names.h"
#include "design/lists.h"
#include "machine/hold.h"
#include "sc_machine_base.h"

static SCAddonScript scene_return_script("tallowmere_scene_return.gd");

void SCMachineBase::_core_note_load() {
	const SCRun *run = asked_run();
	loading_run = run ? (int64_t)run->get_serial() : 0;
	put_back_by = ++loads;
	comes_back = false;
}

Ref<Resource> SCMachineBase::_core_state_that_loads() {
	const SCRun *run = runs.find(loading_run);
	return run ? Ref<Resource>(run->state) : Ref<Resource>();
}

void SCMachineBase::_core_come_back_later(const Array &p_leaves) {
	const Hold hold(this);
	comes_back = true;
	comes_back_to = p_leaves;
	// A scene that was only coming was loaded later than the action has asked for it.
	if (SCRun *run = runs.find(loading_run); run && run != calling) {
		check_run_finished(run);
	}
}

bool SCMachineBase::_core_is_coming_back() { return comes_back && runs.find(loading_run); }

void SCMachineBase::come_back_if_done(const SCRun *p_run) {
	if (p_run->is_alive() && (int64_t)p_run->get_serial() == loading_run && !p_run->way_here.leads_out &&
			p_run->has_only_endless_left()) {
		comes_back = false;
		scene_return_script.call(SC_NAME("bring_back"), this);
	}
}

/// Null for all of the machine.
SCRun *SCMachineBase::region_that_comes_back() {
	for (SCRun *run = runs.find(loading_run); run && run->get_parent(); run = run->get_parent()) {
		const SCRun *around = run->get_parent();
		for (const SCMachineState *leaf : live_in<SCMachineState>(comes_back_to)) {
			if (around->get_children().size() > 1 &&
					around->state->inner_slot_of(leaf) == (int)run->get_parent_slot()) {
				return run;
			}
		}
	}
	return nullptr;
}

Dictionary SCMachineBase::_core_doing_beside() {
	const SCRun *region = region_that_comes_back();
	if (!region) {
		return Dictionary();
	}
	SCWayBack beside;
	for (SCRun *run : runs.live()) {
		if (!run->is_within(region)) {
			beside.states.push_back(run->kept());
		}
	}
	return doing_in(beside);
}

bool SCMachineBase::_core_come_back_in_region(const Dictionary &p_doing) {
	const Hold hold(this);
	SCRun *region = region_that_comes_back();
	if (!region) {
		return false;
	}
	SCRun *around = region->get_parent();
	SCMachineState *previous = nullptr;
	if (leave_spot({around, region->get_parent_slot(), region}, previous)) {
		const Calling inside(this, around);
		_core_go_on_beside(comes_back_to, p_doing);
	}
	return true;
}
