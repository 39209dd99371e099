// A whole machine as a file: its states, where it starts, its variables, events and notes.
//
// Any number of machines run the same template, and none of them changes it. Inside a design, states are held as
// objects; transitions, events and variables know each other by name.
#pragma once

#include "design/event.h"
#include "design/state.h"

using namespace godot;

class SCMachineTemplate : public Resource {
	GDCLASS(SCMachineTemplate, Resource)
	SC_FIELD_ACCESSORS

public:
	String display_name;
	String description;
	Ref<SCMachineState> initial_state;
	/// The top-level states; the others belong to the state that they lie in.
	Array states;
	Array variables;
	Array events;
	/// How many states one chain of moves may enter before the machine takes it for a loop.
	int64_t loop_increment_limit = 50;
	Array notes;
	/// Its machines take their values on into the next scene.
	bool carries_over = false;

	SCMachineTemplate();

	TypedArray<StringName> global_event_names() const;
	Ref<SCMachineEvent> event_named(const StringName &wanted) const;
	/// Every state, each once: a state, its sub-states with their insides, then those of its regions.
	TypedArray<SCMachineState> all_states() const { return states_in(states); }
	/// The same for the states of any list.
	static TypedArray<SCMachineState> states_in(const Array &p_states);
	/// All that a machine runs: the state that it starts in needn't be in the list.
	static TypedArray<SCMachineState> states_to_run(const Array &p_states, SCMachineState *p_first);
	/// Adds a state and its insides to a list, in the same order, but for those in `seen`, which grows with it.
	static void _collect_once(SCMachineState *state, Array into, Dictionary seen);
	/// The same, but for those that the list holds already.
	static void _collect(SCMachineState *state, Array into);
	Ref<SCMachineState> parent_of(const SCMachineState *state) const;
	/// The region that holds the state itself.
	Ref<SCMachineParallelState> parallel_state_of(const SCMachineState *state) const;
	/// The names that transitions lead to and no state has.
	PackedStringArray missing_state_names() const;

protected:
	static void _bind_methods();
	void _validate_property(PropertyInfo &p_property) const;
	String _to_string() const { return display_name.is_empty() ? String("MachineTemplate") : display_name; }
};
