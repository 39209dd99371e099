// The road of an event: from whoever sends it to the transition that takes it.
//
// An event is told to listeners and the editor, then delivered: first to forwarders, which may take it, then to the
// states, innermost first, a state only when none inside it took the event, every region of a parallel state. FINISHED
// is different: it belongs to the state whose action sends it. A paused machine keeps its events for later; a machine
// that stands still or is leaving states drops them.
#include "common/addon_script.h"
#include "common/names.h"
#include "common/words.h"
#include "design/lists.h"
#include "design/transition.h"
#include "machine/hold.h"
#include "sc_machine_base.h"
#include "world/input.h"
#include "world/known_touches.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/engine_debugger.hpp>
#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <utility>

static SCAddonScript hurt_box_script("hurt_box.gd");

/// An event on its road through a machine.
class SCMachineBase::Event {
	SCMachineBase &machine;
	const StringName &name;
	const Variant &data;

	void tell_listeners() const;
	void deliver_finished() const;
	bool offer_to_forwarders() const;

public:
	Event(SCMachineBase *p_machine, const StringName &p_name, const Variant &p_data) :
			machine(*p_machine), name(p_name), data(p_data) {}

	void send_to_all() const;
	void dispatch(bool p_global = false) const;
	void deliver() const;
	bool deliver_innermost_first(SCRun *p_run) const;
};

// ---- Sending ----

/// A step of a quest may wait for the event, whichever machine it is for.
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
	const Event event(this, p_event_name, p_data);
	if (core_is_global_event(p_event_name)) {
		event.send_to_all();
	} else {
		event.dispatch();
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
	use_press_of_control(this, machine_target(this), p_event_name);
	Event(this, p_event_name, p_data).dispatch();
}

void SCMachineBase::_core_take_event_deferred(const StringName &p_event_name, const Variant &p_data) {
	const Hold hold(this);
	Event(this, p_event_name, p_data).dispatch();
}

void SCMachineBase::broadcast_everywhere(const StringName &p_event_name, const Variant &p_data) {
	if (!p_event_name.is_empty()) {
		const Hold hold(this);
		tell_quests(this, p_event_name);
		Event(this, p_event_name, p_data).send_to_all();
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

void SCMachineBase::Event::send_to_all() const {
	SCMachineShared &shared = SCMachineShared::get();
	const auto found = shared.listeners.find(name);
	if (found == shared.listeners.end()) {
		return;
	}
	// A copy, since the machines that hear it may come and go. One that was freed isn't found by its id, and one that
	// left the tree hears nothing any more.
	if (shared.broadcast_depth == shared.broadcasts.size()) {
		shared.broadcasts.push_back(std::make_unique<SCBroadcast>());
	}
	SCBroadcast &broadcast = *shared.broadcasts[shared.broadcast_depth++];
	broadcast.event = name;
	std::vector<uint64_t> &machines = broadcast.machines;
	machines = found->second;
	const int64_t loads = _core_loads();
	for (const uint64_t id : machines) {
		SCMachineBase *listener = static_cast<SCMachineBase *>(ObjectDB::get_instance(id));
		if (listener && listener->hears(name) && !listener->is_from_later_load(loads)) {
			const Hold hold(listener);
			Event(listener, name, data).dispatch(true);
		}
	}
	shared.broadcast_depth--;
}

// ---- Dispatching ----

void SCMachineBase::Event::tell_listeners() const {
	if (!machine.has_connections(SC_NAME("event_sent"))) {
		return;
	}
	const Cause cause;
	// Only a listener that hears of an event and sends the next one through this machine can go round in a circle.
	if ((machine.sending_depth > 0 || Cause::is_too_deep()) && !machine.may_set_off_more()) {
		machine.do_later(
				[&sender = machine, event = name, about = data] { Event(&sender, event, about).tell_listeners(); });
		return;
	}
	const Calling outside(&machine, nullptr);
	machine.sending_depth++;
	machine.emit_signal(SC_NAME("event_sent"), name, data);
	machine.sending_depth--;
}

void SCMachineBase::Event::dispatch(bool p_global) const {
	machine.arrive_unless_scenes_come();
	tell_listeners();
	const bool has_data = data.get_type() != Variant::NIL;
	if (is_debugger_active()) {
		EngineDebugger::get_singleton()->send_message("tallowmere:events",
				Array::make(machine.path_text(), String(name), has_data ? data.stringify() : String(), p_global));
	}
	if (machine.debug_log) {
		const String owner = machine.owner_name();
		UtilityFunctions::print(vformat("[Machine] %s: event %s%s", owner, name, p_global ? " (global)" : ""));
		if (has_data) {
			UtilityFunctions::print(vformat("[Machine] %s: %s carries %s", owner, name, text_of(data)));
		}
	}

	if ((!machine.begun && !machine.is_arriving) || machine.leaving > 0) {
		return;
	}
	const uint64_t sent_by_run = machine.calling ? machine.calling->get_serial() : 0;
	if (machine.is_arriving || machine._core_holding_writes()) {
		const bool is_news = !sent_by_run && Telling::now && Telling::now->is_news;
		machine.held_events.push_back({name, data, is_news ? HeldEvent::NEWS : sent_by_run});
	} else if (machine.must_wait()) {
		machine.wait_for_room(nullptr, [&later = machine, event = HeldEvent{name, data, sent_by_run}](SCRun *) {
			if (later.begun) {
				later.held_events.push_back(event);
				later.replay_held_events();
			}
		});
	} else {
		deliver();
	}
}

// ---- Delivering ----

void SCMachineBase::Event::deliver() const {
	const SCRunTree &runs = machine.runs;
	if (!runs.root() || !runs.root()->is_alive()) {
		return;
	}
	note_delivered(&machine, name, data, runs.newest_serial());
	if (name == SC_NAME("FINISHED")) {
		deliver_finished();
	} else if ((machine.forwarders.empty() || !offer_to_forwarders()) && runs.root()) {
		if (name == SC_NAME("DIED") && machine.hears(name)) {
			machine.death_missed_in.clear();
			machine.death_data = data;
			machine.note_death(runs.root());
		}
		if (!deliver_innermost_first(runs.root()) && machine.debug_log && machine.current_state) {
			UtilityFunctions::print(vformat("[Machine] %s: nothing leads on from %s with %s", machine.owner_name(),
					machine.current_state, name));
		}
	}
}

/// The last blow may come in the one frame of a jump, from where nothing leads on with DIED, and who has no health left
/// isn't hit again. So each part of the machine that has missed it hears of it in its next state that has a way on with
/// it, unless the character was healed.
void SCMachineBase::note_death(const SCRun *p_told) {
	for (const SCRun *run : runs.live()) {
		if (!run->has_live_child() && run->is_within(p_told)) {
			death_missed_in.push_back(run->state);
		}
	}
}

/// p_entered: the outermost run that a switch has made. It stands for the states whose place it takes, unless DIED itself
/// led to it.
void SCMachineBase::hear_of_death(SCRun *p_entered) {
	if (!p_entered->is_alive()) {
		return;
	}
	const SCRun *around = p_entered->get_parent();
	const bool has_heard = p_entered->way_here.by == SCLedBy::DEATH;
	const auto is_replaced = [&](const Ref<SCMachineState> &p_state) {
		return (!around || around->state->inner_slot_of(p_state.ptr()) == (int)p_entered->get_parent_slot()) &&
				(has_heard || !runs.find_state(p_state.ptr()));
	};
	if (std::erase_if(death_missed_in, is_replaced) == 0 || has_heard) {
		return;
	}
	if (!get_parent() || !hurt_box_script.call(SC_NAME("has_fallen"), get_parent()).booleanize()) {
		death_missed_in.clear();
	} else if (!goes_on()) {
		// In a pause, that waits like any other event.
		held_events.push_back({SC_NAME("DIED"), death_data, 0});
	} else {
		const Calling outside(this, nullptr);
		const Variant data = death_data;
		note_death(p_entered);
		// Whoever else hears of events has heard of this one.
		Event(this, SC_NAME("DIED"), data).deliver_innermost_first(p_entered);
	}
}

void SCMachineBase::Event::deliver_finished() const {
	const StringName &finished = SC_NAME("FINISHED");
	if (machine.calling) {
		if (machine.calling->is_alive()) {
			machine.take_transition(machine.calling, finished, data);
		}
		return;
	}
	Hold hold(&machine);
	for (SCRun *run : hold.live_runs()) {
		if (run->is_alive() && !run->has_live_child()) {
			machine.take_transition(run, finished, data);
		}
	}
}

/// True when the event is used up: something took it, or the run went meanwhile.
bool SCMachineBase::Event::deliver_innermost_first(SCRun *p_run) const {
	SCRun *run = p_run;
	while (run->get_children().size() == 1 && run->get_children()[0] && run->get_children()[0]->is_alive()) {
		run = run->get_children()[0];
	}
	bool taken = false;
	if (run->get_children().size() > 1) {
		Hold hold(&machine);
		std::vector<SCRun *> &regions = hold.scratch().runs;
		regions = run->get_children();
		for (SCRun *region : regions) {
			if (!run->is_alive()) {
				return true;
			}
			if (region && region->is_alive()) {
				taken |= deliver_innermost_first(region);
			}
		}
	}
	while (!taken && run->is_alive() && !machine.take_transition(run, name, data)) {
		if (run == p_run) {
			return false;
		}
		run = run->get_parent();
	}
	return true;
}

/// What others have sent before its turn: the first leads on from there, and each further one from whatever stands in its place
/// by then. A FINISHED was meant for this run alone.
void SCMachineBase::take_kept_events(SCRun *p_run) {
	const SCRun *around = p_run->get_parent();
	const uint32_t slot = p_run->get_parent_slot();
	const auto stands_there = [&]() -> SCRun * {
		SCRun *run = around ? nullptr : runs.root();
		if (around && around->is_alive() && slot < around->get_children().size()) {
			run = around->get_children()[slot];
		}
		return run && run->is_alive() ? run : nullptr;
	};
	for (const SCRun::KeptEvent &event : std::exchange(p_run->kept_events, {})) {
		if (p_run->is_alive()) {
			take_transition(p_run, event.name, event.data);
		} else if (SCRun *next = stands_there(); next && event.name != SC_NAME("FINISHED")) {
			Event(this, event.name, event.data).deliver_innermost_first(next);
		}
	}
}

bool SCMachineBase::Event::offer_to_forwarders() const {
	const std::vector<Callable> heard_by = machine.forwarders;
	bool taken = false;
	for (const Callable &forwarder : heard_by) {
		if (forwarder.is_valid()) {
			taken |= forwarder.call(name, data).booleanize();
		}
	}
	return taken;
}

/// Delivers what came while the machine was paused. It was announced when it came.
void SCMachineBase::replay_held_events() {
	const Hold hold(this);
	while (!held_events.empty() && goes_on()) {
		const HeldEvent event = std::move(held_events.front());
		held_events.erase(held_events.begin());
		const Calling sending(this, runs.find((int64_t)event.serial));
		Event(this, event.name, event.data).deliver();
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

bool SCMachineBase::leads_on(const StringName &p_event) const { return calling && calling->facts->has_way_on(p_event); }

bool SCMachineBase::still_waits_for(const StringName &p_event, uint64_t p_newest_run) {
	return std::any_of(runs.live().begin(), runs.live().end(), [&](const SCRun *p_run) {
		return p_run->get_serial() <= p_newest_run && !p_run->has_live_child() && p_run->facts->has_way_on(p_event);
	});
}

bool SCMachineBase::core_is_global_event(const StringName &p_event_name) {
	const auto &global_events = SCMachineShared::get().global_events;
	return !global_events.empty() && global_events.count(p_event_name);
}
