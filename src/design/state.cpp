// See the header.
#include "design/state.h"

#include "design/lists.h"
#include "design/transition.h"
#include "design/settings.h"
#include "design/shown_design.h"
#include "sc_machine_base.h"

// ---- States ----

SCMachineState::SCMachineState() :
		actions(list_for("SCMachineAction")), transitions(list_for("SCMachineTransition")),
		sub_states(list_for("SCMachineState")), parallel_states(list_for("SCMachineParallelState")) {}

SCMachineState::~SCMachineState() { SCMachineBase::forget_state(std::exchange(knowledge, nullptr)); }

Ref<SCMachineState> SCMachineState::first_sub_state() const {
	return this_or_first_in(sub_states, start_sub_state.ptr());
}

TypedArray<SCMachineState> SCMachineState::inner_starts() const {
	TypedArray<SCMachineState> starts;
	for (const SCMachineParallelState *region : live_in<SCMachineParallelState>(parallel_states)) {
		starts.push_back(region->first_state());
	}
	const Ref<SCMachineState> first = parallel_states.is_empty() ? first_sub_state() : Ref<SCMachineState>();
	if (first.is_valid()) {
		starts.push_back(first);
	}
	return starts;
}

// ---- What lies inside what ----

uint64_t SCMachineState::new_search() {
	static uint64_t searches = 0;
	return ++searches;
}

bool SCMachineState::any_leads_to(const Array &p_states, const SCMachineState *p_wanted, uint64_t p_search) {
	for (const SCMachineState *state : live_in<SCMachineState>(p_states)) {
		if (state->leads_to(p_wanted, p_search)) {
			return true;
		}
	}
	return false;
}

bool SCMachineState::leads_to(const SCMachineState *p_wanted, uint64_t p_search) const {
	if (this == p_wanted) {
		return true;
	}
	if (!is_new_to(p_search)) {
		return false;
	}
	if (any_leads_to(sub_states, p_wanted, p_search)) {
		return true;
	}
	for (const SCMachineParallelState *region : live_in<SCMachineParallelState>(parallel_states)) {
		if (any_leads_to(region->states, p_wanted, p_search)) {
			return true;
		}
	}
	return false;
}

bool SCMachineState::contains(const SCMachineState *state) const { return state && leads_to(state, new_search()); }

int SCMachineState::inner_slot_of(const SCMachineState *state) const {
	if (!state) {
		return -1;
	}
	if (parallel_states.is_empty()) {
		return any_leads_to(sub_states, state, new_search()) ? 0 : -1;
	}
	int slot = 0;
	for (const SCMachineParallelState *region : live_in<SCMachineParallelState>(parallel_states)) {
		if (region->contains(state)) {
			return slot;
		}
		slot++;
	}
	return -1;
}

bool SCMachineState::waits_for_finish() const {
	for (const SCMachineTransition *transition : live_in<SCMachineTransition>(transitions)) {
		if (transition->event == SCMachineTransition::finished_event()) {
			return true;
		}
	}
	return false;
}

void SCMachineState::_validate_property(PropertyInfo &p_property) const {
	// They are for a graph, and the inspector has none.
	if (p_property.name == SC_NAME("graph_position") || p_property.name == SC_NAME("graph_color")) {
		hide_from_inspector(p_property);
	}
	leave_out_given_name(this, p_property);
}

void SCMachineState::_bind_methods() {
	using K = SCMachineState;
	core_setting<&K::state_name>();
	core_setting<&K::actions>(list_of("SCMachineAction"));
	core_setting<&K::transitions>(list_of("SCMachineTransition"));
	core_setting<&K::sub_states>(list_of("SCMachineState"));
	core_setting<&K::parallel_states>(list_of("SCMachineParallelState"));
	core_setting<&K::start_sub_state>(SC::resource("SCMachineState"));
	core_setting<&K::is_end_state>();
	core_setting<&K::pause_here>();
	core_setting<&K::graph_position>();
	core_setting<&K::graph_color>();
	ClassDB::bind_method(D_METHOD("set_run_facts", "run_facts"), &K::set_field<&K::run_facts>);
	ClassDB::bind_method(D_METHOD("get_run_facts"), &K::get_field<&K::run_facts>);
	ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "run_facts", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE, "RefCounted"),
			"set_run_facts", "get_run_facts");

	ClassDB::bind_method(D_METHOD("contains", "state"), &K::contains);
	ClassDB::bind_method(D_METHOD("inner_starts"), &K::inner_starts);
	ClassDB::bind_method(D_METHOD("inner_slot_of", "state"), &K::inner_slot_of);
	ClassDB::bind_method(D_METHOD("first_sub_state"), &K::first_sub_state);
}

// ---- Regions ----

SCMachineParallelState::SCMachineParallelState() : states(list_for("SCMachineState")) {}

Ref<SCMachineState> SCMachineParallelState::first_state() const { return this_or_first_in(states, start_state.ptr()); }

bool SCMachineParallelState::contains(const SCMachineState *state) const {
	return state && SCMachineState::any_leads_to(states, state, SCMachineState::new_search());
}

void SCMachineParallelState::_validate_property(PropertyInfo &p_property) const {
	leave_out_given_name(this, p_property);
}

void SCMachineParallelState::_bind_methods() {
	using K = SCMachineParallelState;
	core_setting<&K::parallel_name>();
	core_setting<&K::states>(list_of("SCMachineState"));
	core_setting<&K::start_state>(SC::resource("SCMachineState"));
	ClassDB::bind_method(D_METHOD("first_state"), &K::first_state);
	ClassDB::bind_method(D_METHOD("contains", "state"), &K::contains);
}
