// A flat machine for scripts: names of states, events that lead from one to another, and nothing else.
//
// The design is read once into a table, so that an event costs one lookup. There are no actions, nothing runs per frame,
// and the machine knows nothing of SCMachineBase.
#pragma once

#include "common/name_map.h"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/resource.hpp>

using namespace godot;

class SCMachineCore : public Node {
	GDCLASS(SCMachineCore, Node)

public:
	/// Any resource with the properties states and initial_state will do.
	void set_design(const Ref<Resource> &p_design);
	Ref<Resource> get_design() const { return design; }
	void send_event(const StringName &p_event);
	/// To every machine in the tree whose design knows the event.
	void broadcast_everywhere(const StringName &p_event);
	StringName get_current_state() const;
	int64_t get_changes() const { return changes; }

	/// Average nanoseconds of one read or call.
	static double time_gets(Object *p_object, const StringName &p_property, int64_t p_times);
	static double time_calls(Object *p_object, const StringName &p_method, int64_t p_times);

protected:
	static void _bind_methods();
	void _notification(int p_what);

private:
	struct State {
		StringName name;
		/// Event to the place of the state that it leads to.
		SCNameTable<int> transitions;
	};

	Ref<Resource> design;
	std::vector<State> states;
	/// Places in states, -1 for none.
	int current = -1;
	int initial = -1;
	int64_t changes = 0;
	std::vector<StringName> heard_events;

	void compile();
	void listen();
	void stop_listening();
};
