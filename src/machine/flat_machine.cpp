// The flat machine; see the header.
//
// Machines in the tree are listed by event for broadcasts, by their ids: a machine that a listener frees in the middle
// of a broadcast isn't found any more and is skipped.
#include "machine/flat_machine.h"

#include "common/names.h"
#include "common/unloading.h"
#include "common/words.h"

#include <godot_cpp/classes/time.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/core/object.hpp>

#include <algorithm>

using Listeners = SCNameTable<std::vector<uint64_t>>;
static Listeners *listeners = nullptr;

SC_AT_UNLOADING(flat_machines) { delete std::exchange(listeners, nullptr); }

// ---- The design ----

void SCMachineCore::set_design(const Ref<Resource> &p_design) {
	stop_listening();
	design = p_design;
	compile();
	if (is_inside_tree()) {
		listen();
	}
}

static StringName name_of(const Object *p_state) {
	return p_state ? (StringName)p_state->get(SC_NAME("state_name")) : StringName();
}

void SCMachineCore::compile() {
	states.clear();
	heard_events.clear();
	current = -1;
	initial = -1;
	if (design.is_null()) {
		return;
	}
	const Array designed = design->get(SC_NAME("states"));
	SCNameTable<int> places;
	states.resize((size_t)designed.size());
	for (size_t i = 0; i < states.size(); i++) {
		states[i].name = name_of(designed[(int64_t)i].get_validated_object());
		places[states[i].name] = (int)i;
	}
	for (size_t i = 0; i < states.size(); i++) {
		const Object *state = designed[(int64_t)i].get_validated_object();
		const Array transitions = state ? (Array)state->get(SC_NAME("transitions")) : Array();
		for (int64_t j = 0; j < transitions.size(); j++) {
			const Object *transition = transitions[j].get_validated_object();
			if (!transition) {
				continue;
			}
			const StringName event = transition->get(SC_NAME("event"));
			const auto target = places.find(transition->get(SC_NAME("to_state")));
			// The first transition on an event counts.
			if (target == places.end() || !states[i].transitions.emplace(event, target->second).second) {
				continue;
			}
			if (std::find(heard_events.begin(), heard_events.end(), event) == heard_events.end()) {
				heard_events.push_back(event);
			}
		}
	}
	if (!states.empty()) {
		const Object *first = design->get(SC_NAME("initial_state")).get_validated_object();
		const auto place = first ? places.find(name_of(first)) : places.end();
		initial = place == places.end() ? 0 : place->second;
	}
}

// ---- Events ----

void SCMachineCore::listen() {
	if (!listeners) {
		listeners = new Listeners;
	}
	for (const StringName &event : heard_events) {
		std::vector<uint64_t> &machines = (*listeners)[event];
		if (std::find(machines.begin(), machines.end(), get_instance_id()) == machines.end()) {
			machines.push_back(get_instance_id());
		}
	}
}

void SCMachineCore::stop_listening() {
	if (!listeners) {
		return;
	}
	for (const StringName &event : heard_events) {
		if (const auto found = listeners->find(event); found != listeners->end()) {
			std::erase(found->second, get_instance_id());
		}
	}
}

void SCMachineCore::_notification(int p_what) {
	switch (p_what) {
		case NOTIFICATION_ENTER_TREE:
			current = initial;
			listen();
			break;
		case NOTIFICATION_EXIT_TREE:
		case NOTIFICATION_PREDELETE: stop_listening(); break;
		default: break;
	}
}

void SCMachineCore::send_event(const StringName &p_event) {
	if (current < 0) {
		return;
	}
	const State &from = states[(size_t)current];
	const auto taken = from.transitions.find(p_event);
	if (taken == from.transitions.end()) {
		return;
	}
	changes++;
	current = taken->second;
	if (has_connections(SC_NAME("state_changed"))) {
		const StringName left = from.name;
		emit_signal(SC_NAME("state_changed"), left, states[(size_t)current].name);
	}
}

void SCMachineCore::broadcast_everywhere(const StringName &p_event) {
	const auto found = listeners ? listeners->find(p_event) : Listeners::iterator();
	if (!listeners || found == listeners->end()) {
		return;
	}
	const StringName event = p_event;
	const std::vector<uint64_t> machines = found->second;
	for (const uint64_t id : machines) {
		if (Object *machine = ObjectDB::get_instance(id)) {
			static_cast<SCMachineCore *>(machine)->send_event(event);
		}
	}
}

StringName SCMachineCore::get_current_state() const {
	return current < 0 ? StringName() : states[(size_t)current].name;
}

// ---- What a read and a call cost ----

template <typename F>
static double time_each(int64_t p_times, F &&p_work) {
	const uint64_t begun_at = Time::get_singleton()->get_ticks_usec();
	Variant result;
	for (int64_t i = 0; i < p_times; i++) {
		result = p_work();
	}
	return (double)(Time::get_singleton()->get_ticks_usec() - begun_at) * 1000.0 / (double)p_times;
}

double SCMachineCore::time_gets(Object *p_object, const StringName &p_property, int64_t p_times) {
	ERR_FAIL_NULL_V(p_object, 0.0);
	return time_each(p_times, [&] { return p_object->get(p_property); });
}

double SCMachineCore::time_calls(Object *p_object, const StringName &p_method, int64_t p_times) {
	ERR_FAIL_NULL_V(p_object, 0.0);
	return time_each(p_times, [&] { return p_object->call(p_method); });
}

// ---- The names that scripts see ----

void SCMachineCore::_bind_methods() {
	using M = SCMachineCore;
	ClassDB::bind_method(D_METHOD("set_design", "design"), &M::set_design);
	ClassDB::bind_method(D_METHOD("get_design"), &M::get_design);
	ClassDB::bind_method(D_METHOD("send_event", "event"), &M::send_event);
	ClassDB::bind_method(D_METHOD("broadcast_everywhere", "event"), &M::broadcast_everywhere);
	ClassDB::bind_method(D_METHOD("get_current_state"), &M::get_current_state);
	ClassDB::bind_method(D_METHOD("get_changes"), &M::get_changes);
	ClassDB::bind_static_method(
			get_class_static(), D_METHOD("time_gets", "object", "property", "times"), &M::time_gets);
	ClassDB::bind_static_method(
			get_class_static(), D_METHOD("time_calls", "object", "method", "times"), &M::time_calls);
	ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "design", PROPERTY_HINT_RESOURCE_TYPE, "Resource"), "set_design",
			"get_design");
	ADD_SIGNAL(MethodInfo(
			"state_changed", PropertyInfo(Variant::STRING_NAME, "from"), PropertyInfo(Variant::STRING_NAME, "to")));
}
