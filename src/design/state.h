// A state of a machine, and the regions that run side by side inside one.
//
// A state runs its actions while it is active. It may hold states of its own, of which one is active at a time, or
// regions, which are all active at once, each in one of its states. Regions go first: a state with regions leaves its
// sub-states aside.
#pragma once

#include "design/fields.h"

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <utility>

using namespace godot;

struct SCStateKnowledge;

class SCMachineState : public Resource {
	GDCLASS(SCMachineState, Resource)
	SC_FIELD_ACCESSORS

public:
	/// Transitions name their target by it.
	StringName state_name = "State";
	Array actions;
	Array transitions;
	Array sub_states;
	Array parallel_states;
	/// The nested state that is entered first; null for the first in the list.
	Ref<SCMachineState> start_sub_state;
	/// Arriving here ends the work of the state around it.
	bool is_end_state = false;
	/// The machine holds on arriving here, while the game runs from the editor.
	bool pause_here = false;
	Vector2 graph_position;
	Color graph_color = Color(0, 0, 0, 0);
	/// For the editor's tools; never saved.
	Ref<RefCounted> run_facts;
	/// What running machines have learnt about the state; it goes with it.
	SCStateKnowledge *knowledge = nullptr;

	SCMachineState();
	~SCMachineState() override;

	/// Whether the other state is this one or lies anywhere inside it.
	bool contains(const SCMachineState *state) const;
	/// The states that are entered together with this one: one for each region, null for a region without states.
	TypedArray<SCMachineState> inner_starts() const;
	/// The place in inner_starts under which the other state lies, or -1.
	int inner_slot_of(const SCMachineState *state) const;
	Ref<SCMachineState> first_sub_state() const;
	/// Whether it is left when all its actions have finished.
	bool waits_for_finish() const;

	/// A design may nest a state in itself, and no search may go round in circles: each has a number, by which a state
	/// knows whether it was met before.
	static uint64_t new_search();
	bool is_new_to(uint64_t p_search) const { return std::exchange(last_search, p_search) != p_search; }

protected:
	static void _bind_methods();
	void _validate_property(PropertyInfo &p_property) const;
	String _to_string() const { return state_name; }

private:
	mutable uint64_t last_search = 0;

	bool leads_to(const SCMachineState *p_wanted, uint64_t p_search) const;
	static bool any_leads_to(const Array &p_states, const SCMachineState *p_wanted, uint64_t p_search);
	friend class SCMachineParallelState;
};

class SCMachineParallelState : public Resource {
	GDCLASS(SCMachineParallelState, Resource)
	SC_FIELD_ACCESSORS

public:
	StringName parallel_name = "Parallel";
	Array states;
	/// Null for the first in the list.
	Ref<SCMachineState> start_state;

	SCMachineParallelState();

	Ref<SCMachineState> first_state() const;
	bool contains(const SCMachineState *state) const;

protected:
	static void _bind_methods();
	void _validate_property(PropertyInfo &p_property) const;
	String _to_string() const { return parallel_name; }
};
