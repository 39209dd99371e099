// A whole machine as a file: its states, where it starts, its variables, events and notes.
//
// Any number of machines run the same template, and none of them changes it. Inside a design, states are held as
// objects; transitions, events and variables know each other by name.
#pragma once

#include "design/event.h"
#include "design/state.h"

class SCMachineTemplate : public godot::Resource {
	GDCLASS(SCMachineTemplate, godot::Resource)
	SC_FIELD_ACCESSORS

public:
	godot::String display_name;
	godot::String description;
	godot::Ref<SCMachineState> initial_state;
	/// The top-level states; the others belong to the state that they lie in.
	godot::Array states;
	godot::Array variables;
	godot::Array events;
	/// How many states one chain of moves may enter before the machine takes it for a loop.
	int64_t loop_increment_limit = 50;
	godot::Array notes;
	/// Its machines take their values on into the next scene.
	bool carries_over = false;

	SCMachineTemplate();

	godot::TypedArray<godot::StringName> global_event_names() const;
	godot::Ref<SCMachineEvent> event_named(const godot::StringName &wanted) const;
	/// Every state, each once: a state, its sub-states with their insides, then those of its regions.
	godot::TypedArray<SCMachineState> all_states() const { return states_in(states); }
	/// The same for the states of any list.
	static godot::TypedArray<SCMachineState> states_in(const godot::Array &p_states);
	/// Adds a state and its insides to a list, in the same order, but for those in `seen`, which grows with it.
	static void _collect_once(SCMachineState *state, godot::Array into, godot::Dictionary seen);
	/// The same, but for those that the list holds already.
	static void _collect(SCMachineState *state, godot::Array into);
	godot::Ref<SCMachineState> parent_of(const SCMachineState *state) const;
	/// The region that holds the state itself.
	godot::Ref<SCMachineParallelState> parallel_state_of(const SCMachineState *state) const;
	/// The names that transitions lead to and no state has.
	godot::PackedStringArray missing_state_names() const;

protected:
	static void _bind_methods();
	godot::String _to_string() const {
		return display_name.is_empty() ? godot::String("MachineTemplate") : display_name;
	}
};
