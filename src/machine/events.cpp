// The road of an event: from whoever sends it to the transition that takes it.
//
// An event is told to listeners and the editor, then delivered: first to forwarders, which may take it, then to the
// states, innermost first, a state only when none inside it took the event, every region of a parallel state. FINISHED
// is different: it belongs to the state whose action sends it. A paused machine keeps its events for later; a machine
// that stands still or is leaving states drops them.
#include "common/names.h"
#include "common/words.h"
#include "design/lists.h"
#include "design/transition.h"
#include "machine/hold.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/engine_debugger.hpp>
#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>

// ---- Sending ----

/// A step of a quest may wait for the event, whoever it is for.
static void tell_quests(SCMachineBase *p_machine, const StringName &p_event_name) {
	const auto &quest_events = SCMachineShared::get().quest_events;
	if (!quest_events.empty() && quest_events.count(p_event_name)) {
		p_machine->call(SC_NAME("_core_quest_heard"), p_event_name);
	}
}

void SCMachineBase::send_event(const StringName &p_event_name, const Variant &p_data) {
	if (p_event_name.is_empty()) {
		return;
	}
	const Measurement measurement;
	const Hold hold(this);
	tell_quests(this, p_event_name);
	if (core_is_global_event(p_event_name)) {
		global_broadcast(p_event_name, p_data);
	} else {
		dispatch_event(p_event_name, p_data, false);
	}
}

void SCMachineBase::send_event_from_signal(const StringName &p_event_name, const Variant &p_data) {
	if (Engine::get_singleton()->is_in_physics_frame()) {
		call_deferred(SC_NAME("send_event"), p_event_name, p_data);
		return;
	}
	const Hold hold(this);
	const Calling outside(this, nullptr);
	send_event(p_event_name, p_data);
}

void SCMachineBase::_core_system_event(const StringName &p_event_name, const Variant &p_data) {
	if (Engine::get_singleton()->is_in_physics_frame()) {
		call_deferred(SC_NAME("_core_take_event_deferred"), p_event_name, p_data);
		return;
	}
	const Hold hold(this);
	const Calling outside(this, nullptr);
	dispatch_event(p_event_name, p_data, false);
}

void SCMachineBase::_core_take_event_deferred(const StringName &p_event_name, const Variant &p_data) {
	const Hold hold(this);
	dispatch_event(p_event_name, p_data, false);
}

void SCMachineBase::broadcast_everywhere(const StringName &p_event_name, const Variant &p_data) {
	if (!p_event_name.is_empty()) {
		const Hold hold(this);
		tell_quests(this, p_event_name);
		global_broadcast(p_event_name, p_data);
	}
}

bool SCMachineShared::is_broadcast_to(uint64_t p_machine, const StringName &p_event) const {
	return std::any_of(
			broadcasts.begin(), broadcasts.begin() + (ptrdiff_t)broadcast_depth, [&](const auto &p_broadcast) {
				const std::vector<uint64_t> &machines = p_broadcast->machines;
				return p_broadcast->event == p_event &&
						std::find(machines.begin(), machines.end(), p_machine) != machines.end();
			});
}

void SCMachineBase::global_broadcast(const StringName &p_event_name, const Variant &p_data) {
	SCMachineShared &shared = SCMachineShared::get();
	const auto found = shared.listeners.find(p_event_name);
	if (found == shared.listeners.end()) {
		return;
	}
	// A copy, since the machines that hear it may come and go. One that was freed isn't found by its id, and one that
	// left the tree hears nothing any more.
	if (shared.broadcast_depth == shared.broadcasts.size()) {
		shared.broadcasts.push_back(std::make_unique<SCBroadcast>());
	}
	SCBroadcast &broadcast = *shared.broadcasts[shared.broadcast_depth++];
	broadcast.event = p_event_name;
	std::vector<uint64_t> &machines = broadcast.machines;
	machines = found->second;
	for (const uint64_t id : machines) {
		SCMachineBase *machine = static_cast<SCMachineBase *>(ObjectDB::get_instance(id));
		if (machine && machine->hears(p_event_name)) {
			const Hold hold(machine);
			machine->dispatch_event(p_event_name, p_data, true);
		}
	}
	shared.broadcast_depth--;
}

// ---- Dispatching ----

void SCMachineBase::tell_of_event(const StringName &p_event_name, const Variant &p_data) {
	if (!has_connections(SC_NAME("event_sent"))) {
		return;
	}
	const Cause cause;
	// Only who hears of an event and sends the next one through this machine can go round in a circle.
	if ((sending_depth > 0 || Cause::is_too_deep()) && !may_set_off_more()) {
		do_later([this, event = p_event_name, data = p_data] { tell_of_event(event, data); });
		return;
	}
	const Calling outside(this, nullptr);
	sending_depth++;
	emit_signal(SC_NAME("event_sent"), p_event_name, p_data);
	sending_depth--;
}

void SCMachineBase::dispatch_event(const StringName &p_event_name, const Variant &p_data, bool p_global) {
	arrive_unless_scenes_come();
	tell_of_event(p_event_name, p_data);
	if (is_debugger_active()) {
		const String data = p_data.get_type() == Variant::NIL ? String() : p_data.stringify();
		EngineDebugger::get_singleton()->send_message(
				"tallowmere:events", Array::make(path_text(), String(p_event_name), data, p_global));
	}
	if (debug_log) {
		UtilityFunctions::print(
				vformat("[Machine] %s: event %s%s", owner_name(), p_event_name, p_global ? " (global)" : ""));
		if (p_data.get_type() != Variant::NIL) {
			UtilityFunctions::print(
					vformat("[Machine] %s: %s carries %s", owner_name(), p_event_name, text_of(p_data)));
		}
	}

	if ((!begun && !is_arriving) || leaving > 0) {
		return;
	}
	if (is_arriving || _core_holding_writes()) {
		const uint64_t from_others = Telling::now && Telling::now->is_news ? HeldEvent::NEWS : 0;
		held_events.push_back({p_event_name, p_data, calling ? calling->get_serial() : from_others});
		return;
	}
	if (must_wait()) {
		wait_for_room(
				nullptr, [this, event = HeldEvent{p_event_name, p_data, calling ? calling->get_serial() : 0}](SCRun *) {
					if (begun) {
						held_events.push_back(event);
						replay_held_events();
					}
				});
		return;
	}
	deliver_event(p_event_name, p_data);
}

// ---- Delivering ----

void SCMachineBase::deliver_event(const StringName &p_event_name, const Variant &p_data) {
	if (!runs.root() || !runs.root()->is_alive()) {
		return;
	}
	if (p_event_name == SC_NAME("FINISHED")) {
		deliver_finished(p_data);
	} else if ((forwarders.empty() || !offer_to_forwarders(p_event_name, p_data)) && runs.root() &&
			!deliver_innermost_first(runs.root(), p_event_name, p_data) && debug_log && current_state) {
		UtilityFunctions::print(
				vformat("[Machine] %s: nothing leads on from %s with %s", owner_name(), current_state, p_event_name));
	}
}

void SCMachineBase::deliver_finished(const Variant &p_data) {
	const StringName &finished = SC_NAME("FINISHED");
	if (calling) {
		if (calling->is_alive()) {
			take_transition(calling, finished, p_data);
		}
		return;
	}
	Hold hold(this);
	for (SCRun *run : hold.live_runs()) {
		if (run->is_alive() && !run->has_live_child()) {
			take_transition(run, finished, p_data);
		}
	}
}

/// True when the event is used up: something took it, or the run went meanwhile.
bool SCMachineBase::deliver_innermost_first(SCRun *p_run, const StringName &p_event_name, const Variant &p_data) {
	SCRun *run = p_run;
	while (run->get_children().size() == 1 && run->get_children()[0] && run->get_children()[0]->is_alive()) {
		run = run->get_children()[0];
	}
	bool taken = false;
	if (run->get_children().size() > 1) {
		Hold hold(this);
		std::vector<SCRun *> &regions = hold.scratch().runs;
		regions = run->get_children();
		for (SCRun *region : regions) {
			if (!run->is_alive()) {
				return true;
			}
			if (region && region->is_alive()) {
				taken |= deliver_innermost_first(region, p_event_name, p_data);
			}
		}
	}
	while (!taken && run->is_alive() && !take_transition(run, p_event_name, p_data)) {
		if (run == p_run) {
			return false;
		}
		run = run->get_parent();
	}
	return true;
}

bool SCMachineBase::offer_to_forwarders(const StringName &p_event_name, const Variant &p_data) {
	const std::vector<Callable> heard_by = forwarders;
	bool taken = false;
	for (const Callable &forwarder : heard_by) {
		if (forwarder.is_valid()) {
			taken |= forwarder.call(p_event_name, p_data).booleanize();
		}
	}
	return taken;
}

/// Delivers what came while the machine was paused. It was announced when it came.
void SCMachineBase::replay_held_events() {
	const Hold hold(this);
	while (!held_events.empty() && !_core_holding_writes() && begun) {
		const HeldEvent event = std::move(held_events.front());
		held_events.erase(held_events.begin());
		const Calling sending(this, runs.find((int64_t)event.serial));
		deliver_event(event.name, event.data);
	}
}

// ---- Who hears what ----

void SCMachineBase::_core_register_globals(const Array &p_design, const Array &p_global_names) {
	_core_forget_globals();
	for (const SCMachineState *state : live_in<SCMachineState>(p_design)) {
		for (const Object *transition : live_in<Object>(state->transitions)) {
			const SCMachineTransition *own = Object::cast_to<SCMachineTransition>(transition);
			const StringName event = own ? own->event : (StringName)transition->get(SC_NAME("event"));
			if (!event.is_empty() && !hears(event)) {
				heard_events.push_back(event);
			}
		}
	}
	SCMachineShared &shared = SCMachineShared::get();
	for (const StringName &event : heard_events) {
		shared.listeners[event].push_back(get_instance_id());
	}
	for (int64_t i = 0; i < p_global_names.size(); i++) {
		global_names.push_back(p_global_names[i]);
		shared.global_events[global_names.back()]++;
	}
}

void SCMachineBase::_core_forget_globals() {
	SCMachineShared &shared = SCMachineShared::get();
	for (const StringName &name : global_names) {
		const auto found = shared.global_events.find(name);
		if (found != shared.global_events.end() && --found->second <= 0) {
			shared.global_events.erase(found);
		}
	}
	for (const StringName &event : heard_events) {
		const auto found = shared.listeners.find(event);
		if (found == shared.listeners.end()) {
			continue;
		}
		// Machines mostly go in the reverse of the order in which they came.
		std::vector<uint64_t> &machines = found->second;
		const auto place = std::find(machines.rbegin(), machines.rend(), get_instance_id());
		if (place != machines.rend()) {
			machines.erase(std::next(place).base());
		}
		if (machines.empty()) {
			shared.listeners.erase(found);
		}
	}
	global_names.clear();
	heard_events.clear();
}

bool SCMachineBase::hears(const StringName &p_event_name) const {
	return std::find(heard_events.begin(), heard_events.end(), p_event_name) != heard_events.end();
}

Array SCMachineBase::_core_listening_for() const {
	Array names;
	for (const StringName &event : heard_events) {
		names.push_back(event);
	}
	return names;
}

bool SCMachineBase::core_is_global_event(const StringName &p_event_name) {
	const auto &global_events = SCMachineShared::get().global_events;
	return !global_events.empty() && global_events.count(p_event_name);
}
