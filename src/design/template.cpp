// See the header.
#include "design/template.h"

#include "common/names.h"
#include "design/inspector.h"
#include "design/lists.h"
#include "design/settings.h"
#include "design/transition.h"

SCMachineTemplate::SCMachineTemplate() :
		states(list_for("SCMachineState")), variables(list_for("SCMachineVariable")),
		events(list_for("SCMachineEvent")), notes(list_for("SCMachineNote")) {}

// ---- States ----

/// Adds the state and its insides; p_is_new tells whether a state is still to be added, and notes that it is.
template <typename F>
static void collect(SCMachineState *p_state, Array &r_into, const F &p_is_new) {
	if (!p_state || !p_is_new(p_state)) {
		return;
	}
	r_into.push_back(p_state);
	for (SCMachineState *state : live_in<SCMachineState>(p_state->sub_states)) {
		collect(state, r_into, p_is_new);
	}
	for (const SCMachineParallelState *region : live_in<SCMachineParallelState>(p_state->parallel_states)) {
		for (SCMachineState *state : live_in<SCMachineState>(region->states)) {
			collect(state, r_into, p_is_new);
		}
	}
}

void SCMachineTemplate::_collect_once(SCMachineState *state, Array into, Dictionary seen) {
	collect(state, into, [&seen](SCMachineState *p_state) {
		const bool is_new = !seen.has(p_state);
		seen[p_state] = true;
		return is_new;
	});
}

void SCMachineTemplate::_collect(SCMachineState *state, Array into) {
	const uint64_t search = SCMachineState::new_search();
	for (const SCMachineState *known : live_in<SCMachineState>(into)) {
		known->is_new_to(search);
	}
	collect(state, into, [search](SCMachineState *p_state) { return p_state->is_new_to(search); });
}

TypedArray<SCMachineState> SCMachineTemplate::states_in(const Array &p_states) {
	TypedArray<SCMachineState> all;
	const uint64_t search = SCMachineState::new_search();
	for (SCMachineState *state : live_in<SCMachineState>(p_states)) {
		collect(state, all, [search](SCMachineState *p_state) { return p_state->is_new_to(search); });
	}
	return all;
}

TypedArray<SCMachineState> SCMachineTemplate::states_to_run(const Array &p_states, SCMachineState *p_first) {
	const TypedArray<SCMachineState> all = states_in(p_states);
	_collect(p_first, all);
	return all;
}

Ref<SCMachineState> SCMachineTemplate::parent_of(const SCMachineState *state) const {
	const Array all = all_states();
	for (SCMachineState *parent : live_in<SCMachineState>(all)) {
		if (holds(parent->sub_states, state)) {
			return parent;
		}
		for (const SCMachineParallelState *region : live_in<SCMachineParallelState>(parent->parallel_states)) {
			if (holds(region->states, state)) {
				return parent;
			}
		}
	}
	return {};
}

Ref<SCMachineParallelState> SCMachineTemplate::parallel_state_of(const SCMachineState *state) const {
	const Array all = all_states();
	for (const SCMachineState *parent : live_in<SCMachineState>(all)) {
		for (SCMachineParallelState *region : live_in<SCMachineParallelState>(parent->parallel_states)) {
			if (holds(region->states, state)) {
				return region;
			}
		}
	}
	return {};
}

PackedStringArray SCMachineTemplate::missing_state_names() const {
	const Array all = all_states();
	Dictionary known;
	for (const SCMachineState *state : live_in<SCMachineState>(all)) {
		known[state->state_name] = true;
	}
	PackedStringArray missing;
	for (const SCMachineState *state : live_in<SCMachineState>(all)) {
		for (const SCMachineTransition *transition : live_in<SCMachineTransition>(state->transitions)) {
			if (!transition->to_state.is_empty() && !known.has(transition->to_state)) {
				known[transition->to_state] = false;
				missing.push_back(transition->to_state);
			}
		}
	}
	return missing;
}

// ---- Events ----

TypedArray<StringName> SCMachineTemplate::global_event_names() const {
	TypedArray<StringName> names;
	for (const SCMachineEvent *event : live_in<SCMachineEvent>(events)) {
		if (event->is_global && !event->event_name.is_empty() && !names.has(event->event_name)) {
			names.push_back(event->event_name);
		}
	}
	return names;
}

Ref<SCMachineEvent> SCMachineTemplate::event_named(const StringName &wanted) const {
	for (SCMachineEvent *event : live_in<SCMachineEvent>(events)) {
		if (event->event_name == wanted) {
			return event;
		}
	}
	return {};
}

void SCMachineTemplate::_validate_property(PropertyInfo &p_property) const {
	// They are for a graph, and the inspector has none.
	if (p_property.name == SC_NAME("notes")) {
		hide_from_inspector(p_property);
	}
}

void SCMachineTemplate::_bind_methods() {
	using K = SCMachineTemplate;
	const StringName owner = get_class_static();
	core_setting<&K::display_name>();
	core_setting<&K::description>(multiline());
	core_setting<&K::initial_state>(SC::resource("SCMachineState"));
	core_setting<&K::states>(list_of("SCMachineState"));
	core_setting<&K::variables>(list_of("SCMachineVariable"));
	core_setting<&K::events>(list_of("SCMachineEvent"));
	core_setting<&K::loop_increment_limit>(SC::range("1,1000,1,or_greater"));
	core_setting<&K::notes>(list_of("SCMachineNote"));
	core_setting<&K::carries_over>();

	ClassDB::bind_method(D_METHOD("global_event_names"), &K::global_event_names);
	ClassDB::bind_method(D_METHOD("event_named", "wanted"), &K::event_named);
	ClassDB::bind_method(D_METHOD("all_states"), &K::all_states);
	ClassDB::bind_static_method(owner, D_METHOD("_collect_once", "state", "into", "seen"), &K::_collect_once);
	ClassDB::bind_static_method(owner, D_METHOD("_collect", "state", "into"), &K::_collect);
	ClassDB::bind_method(D_METHOD("parent_of", "state"), &K::parent_of);
	ClassDB::bind_method(D_METHOD("parallel_state_of", "state"), &K::parallel_state_of);
	ClassDB::bind_method(D_METHOD("missing_state_names"), &K::missing_state_names);
}
