// From state to state: which runs survive a switch, which are left and which are made.
//
// States form a tree, and so do the runs. A switch keeps the runs on the way to the new state, leaves the one that
// stands where another is wanted, innermost first, and makes the rest down to the innermost states. Other regions of a
// parallel state go on undisturbed. Then the new actions are entered, outermost first, and whatever has finished with
// that leads on, innermost first. While states are being left, no switch begins.
#include "common/names.h"
#include "common/values.h"
#include "common/warnings.h"
#include "common/words.h"
#include "design/faults.h"
#include "design/lists.h"
#include "machine/hold.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/engine_debugger.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>

// ---- Taking the design in ----

void SCMachineBase::_core_begin(
		const Array &p_design, bool p_physics_tick, bool p_debug_log, int p_loop_limit, Dictionary p_values) {
	physics_tick = p_physics_tick;
	debug_log = p_debug_log;
	loop_guard.set_limit(p_loop_limit);
	value_table = p_values;
	compile_values(p_values);
	paused = false;
	taken_event = {};
	way.clear();
	former.clear();
	knows_way_back.reset();

	states_by_name.clear();
	owners.clear();
	for (int64_t i = 0; i < p_design.size(); i++) {
		const Ref<SCMachineState> state = p_design[i];
		if (state.is_null()) {
			continue;
		}
		const StringName name = state->state_name;
		if (!states_by_name.find(name)) {
			states_by_name.add(name, state);
		}
		const auto own = [&](const Array &p_inner) {
			for (const SCMachineState *inner : live_in<SCMachineState>(p_inner)) {
				owners[inner->get_instance_id()] = state;
			}
		};
		own(state->sub_states);
		for (const SCMachineParallelState *region : live_in<SCMachineParallelState>(state->parallel_states)) {
			own(region->states);
		}
	}

	_core_count_game_time();
	note_debugger_active();
	begun = true;
}

void SCMachineBase::_core_setting(const StringName &p_name, const Variant &p_value) {
	if (p_name == SC_NAME("physics_tick")) {
		physics_tick = p_value;
		if (begun) {
			refresh_ticking();
		}
	} else if (p_name == SC_NAME("debug_log")) {
		debug_log = p_value;
	} else if (p_name == SC_NAME("values")) {
		value_table = as_new(p_value);
		if (values_compiled) {
			compile_values(value_table);
			_tell_every_watcher();
		}
	}
}

// ---- Asking for a switch ----

Ref<Resource> SCMachineBase::get_current_state() {
	arrive();
	return current_state;
}
void SCMachineBase::set_current_state(const Ref<Resource> &p_state) {
	given_state = p_state;
	current_state = given_state.ptr();
}

SCMachineState *SCMachineBase::named_state(const StringName &p_state_name) const {
	const Ref<SCMachineState> *found = states_by_name.find(p_state_name);
	return found ? found->ptr() : nullptr;
}

Ref<Resource> SCMachineBase::find_state(const StringName &p_state_name) {
	if (!states_by_name.is_empty()) {
		return Ref<Resource>(named_state(p_state_name));
	}
	// The machine hasn't started yet, so the node is asked.
	const Array states = call(SC_NAME("all_states"));
	for (int64_t i = 0; i < states.size(); i++) {
		Object *state = states[i].get_validated_object();
		if (state && (StringName)state->get(SC_NAME("state_name")) == p_state_name) {
			return Object::cast_to<Resource>(state);
		}
	}
	return Ref<Resource>();
}

void SCMachineBase::go_to_state(const Ref<Resource> &p_state) { go(p_state, false); }
void SCMachineBase::go_back_to(const Ref<Resource> &p_state) { go(p_state, true); }

void SCMachineBase::go(const Ref<Resource> &p_state, bool p_back) {
	const Hold hold(this);
	arrive();
	// A reference of its own, since the given one may go while the old states are left.
	const Ref<SCMachineState> target = p_state;
	if (target.is_null() || target == current_state || !may_switch()) {
		return;
	}
	if (must_wait()) {
		wait_for_room(nullptr, [this, target, p_back](SCRun *) { go(target, p_back); });
		return;
	}
	const Move move(this);
	if (check_loop_limit(target.ptr())) {
		taken_event = {};
		move.switch_to(target.ptr(), led_by(StringName()), p_back);
	}
}

bool SCMachineBase::go_to(const StringName &p_state_name) {
	const Ref<Resource> state = find_state(p_state_name);
	if (state.is_null()) {
		return false;
	}
	go_to_state(state);
	return true;
}

void SCMachineBase::restart_state(const Ref<Resource> &p_state) {
	const Hold hold(this);
	arrive();
	const Ref<SCMachineState> target = p_state;
	if (target.is_null() || !may_switch()) {
		return;
	}
	if (must_wait()) {
		wait_for_room(nullptr, [this, target](SCRun *) { restart_state(target); });
		return;
	}
	SCRun *run = runs.find_state(target.ptr());
	if (!run) {
		go_to_state(target);
		return;
	}
	const Move move(this);
	if (check_loop_limit(target.ptr())) {
		taken_event = {};
		move.restart(run, led_by(StringName()));
	}
}

// ---- The switch ----

/// The state itself isn't on the way any more then.
static void take_back_to(std::vector<Ref<SCMachineState>> &r_way, const SCMachineState *p_state) {
	bool is_there = false;
	while (!r_way.empty() && !is_there) {
		is_there = r_way.back() == p_state;
		r_way.pop_back();
	}
}

void SCMachineBase::Move::switch_to(SCMachineState *p_target, const SCWayHere &p_way_here, bool p_back) const {
	SCMachineState *entered = p_target;
	Spot spot{nullptr, 0, machine.runs.root()};
	if (!machine.owners.empty() && !machine.find_spot(entered, spot)) {
		return;
	}
	Hold hold(&machine);
	ScratchLists &lists = hold.scratch();
	SCMachineState *previous = nullptr;
	machine.note_way_back(spot, entered, p_way_here.by);
	if (!machine.leave_spot(spot, previous)) {
		return;
	}
	lists.targets.push_back(p_target);
	Ref<SCMachineState> came_from(previous ? previous : machine.current_state);
	if (machine.make_run(entered, spot.parent, spot.slot, lists.targets, lists.runs)->is_on_first_chain()) {
		if (p_back) {
			take_back_to(machine.way, p_target);
		} else {
			machine.extend_way(machine.current_state);
		}
		came_from = machine.end_of_way();
	}
	for (SCRun *run : lists.runs) {
		run->way_here = p_way_here;
	}
	machine.begin_runs(previous, lists.runs, came_from);
}

void SCMachineBase::extend_way(SCMachineState *p_by) {
	constexpr size_t STEPS_KEPT = 32;
	if (!p_by) {
		return;
	}
	// Half at a time, which is cheaper than one with each step.
	if (way.size() == 2 * STEPS_KEPT) {
		way.erase(way.begin(), way.begin() + STEPS_KEPT);
	}
	way.emplace_back(p_by);
}

Ref<SCMachineState> SCMachineBase::end_of_way() const { return way.empty() ? Ref<SCMachineState>() : way.back(); }

/// Finds where the way to a state branches off from the states that the machine is in, and which state is entered there:
/// the outermost one that isn't active yet. False when there is none, or the design has no place for it.
bool SCMachineBase::find_spot(SCMachineState *&r_entered, Spot &r_spot) {
	if (runs.find_state(r_entered)) {
		return false;
	}
	// A faulty design can have states that lie in one another, so the way up isn't walked for ever.
	for (size_t steps = 0; steps <= owners.size(); steps++) {
		SCMachineState *owner = owner_of(r_entered);
		if (!owner) {
			return true;
		}
		if (SCRun *around = runs.find_state(owner)) {
			const int64_t slot = owner->inner_slot_of(r_entered);
			if (slot < 0 || slot >= (int64_t)around->get_children().size()) {
				return false;
			}
			r_spot = {around, (uint32_t)slot, around->get_children()[(size_t)slot]};
			return true;
		}
		r_entered = owner;
	}
	return true;
}

/// Keeps what the last checks answered, which conditions compare with; everything else begins afresh.
static void keep_last_checks(SCRun *p_from, SCRun *p_to) {
	const StringName &check_last = SC_NAME("check_last");
	for (size_t i = 0; i < std::min(p_from->actions.size(), p_to->actions.size()); i++) {
		SCRun::Action &before = p_from->actions[i], &now = p_to->actions[i];
		if (before.memory.get_type() == Variant::DICTIONARY && ((Dictionary)before.memory).has(check_last)) {
			Dictionary kept;
			kept[check_last] = ((Dictionary)before.memory)[check_last];
			now.memory = kept;
		}
		if (before.remembers && before.own_memory->outlasts_restart()) {
			std::swap(before.own_memory, now.own_memory);
			std::swap(before.made_by, now.made_by);
			std::swap(before.remembers, now.remembers);
		}
	}
}

void SCMachineBase::Move::restart(SCRun *p_run, const SCWayHere &p_way_here) const {
	Hold hold(&machine);
	ScratchLists &lists = hold.scratch();
	const Spot spot{p_run->get_parent(), p_run->get_parent_slot(), p_run};
	SCMachineState *previous = nullptr;
	machine.note_way_back(spot, p_run->state.ptr(), p_way_here.by);
	if (!machine.leave_spot(spot, previous)) {
		return;
	}
	if (p_run->is_on_first_chain()) {
		// What went on inside is over.
		take_back_to(machine.way, p_run->came_from.ptr());
		machine.extend_way(p_run->came_from.ptr());
	}
	keep_last_checks(p_run, machine.make_run(p_run->state.ptr(), spot.parent, spot.slot, lists.targets, lists.runs));
	lists.runs.front()->way_here = p_way_here;
	machine.begin_runs(previous, lists.runs, p_run->came_from.is_valid() ? p_run->came_from : p_run->state);
}

/// Leaves the run that stands where another is wanted. False when the machine stopped or started anew instead.
bool SCMachineBase::leave_spot(const Spot &p_spot, SCMachineState *&r_previous) {
	if (!p_spot.run) {
		return true;
	}
	if (!p_spot.run->is_on_first_chain()) {
		r_previous = p_spot.run->innermost_state();
	}
	leave_run(p_spot.run);
	runs.take_out(p_spot.run);
	if (leaving > 0 || when_left == NOTHING) {
		return true;
	}
	apply_deferred_stop();
	return false;
}

/// p_previous: the state that was left, null for the one that the machine was in.
void SCMachineBase::begin_runs(
		SCMachineState *p_previous, const std::vector<SCRun *> &p_made, const Ref<SCMachineState> &p_came_from) {
	SCMachineState *const before = current_state;
	SCMachineState *const previous = p_previous ? p_previous : before;
	for (SCRun *run : p_made) {
		if (run->previous.ptr() != previous) {
			run->previous = Ref<SCMachineState>(previous);
		}
		run->came_from = p_came_from;
		run->entering_event = taken_event.name;
		run->awaits_turn = true;
	}
	current_state = runs.root()->innermost_state();
	if (is_debugger_active() || debug_log || has_connections(SC_NAME("state_changed"))) {
		announce_state_change(Ref<SCMachineState>(before), p_made.front());
	}

	for (SCRun *run : p_made) {
		if (run->is_alive()) {
			run->awaits_turn = false;
			enter_run_actions(run);
		}
		if (run->is_alive() && !run->kept_events.empty()) {
			take_kept_events(run);
		}
	}
	if (!death_missed_in.empty()) {
		hear_of_death(p_made.front());
	}
	check_runs_finished(p_made);
	refresh_ticking();
	check_waiting_runs();
}

void SCMachineBase::announce_state_change(const Ref<SCMachineState> &p_before, const SCRun *p_first) {
	const Ref<SCMachineState> previous = p_first->previous;
	const Ref<SCMachineState> announced = p_first->is_on_first_chain() ? current_state : p_first->innermost_state();
	{
		const Calling outside(this, nullptr);
		emit_signal(SC_NAME("state_changed"), previous, announced);
	}
	if (is_debugger_active()) {
		const auto name_of = [](const SCMachineState *p_state) {
			return p_state ? String(p_state->state_name) : String();
		};
		EngineDebugger *debugger = EngineDebugger::get_singleton();
		debugger->send_message(
				"tallowmere:state", Array::make(path_text(), name_of(current_state), name_of(p_before.ptr())));
		if (!paused && announced->pause_here) {
			set_paused_now(true);
			debugger->send_message("tallowmere:paused", Array::make(path_text(), name_of(announced.ptr())));
		}
		call(SC_NAME("_report_values"));
	}
	if (debug_log) {
		UtilityFunctions::print(previous.is_valid()
						? vformat("[Machine] %s: %s -> %s", owner_name(), previous, announced)
						: vformat("[Machine] %s: starts in %s", owner_name(), announced));
	}
}

String SCMachineBase::owner_name() const { return get_parent() ? get_parent()->get_name() : get_name(); }
String SCMachineBase::path_text() const { return is_inside_tree() ? String(get_path()) : String(); }

// ---- Transitions ----

int SCMachineBase::find_transition(SCRun *p_run, const StringName &p_event, SCMachineState *&r_target) {
	SCMachineState *own = p_run->state.ptr();
	p_run->facts = facts_of(own);
	if (!p_run->facts->hears_finished && p_event == SC_NAME("FINISHED")) {
		return -1;
	}
	std::vector<SCStateFacts::Transition> &transitions = p_run->facts->transitions;
	for (size_t i = 0; i < transitions.size(); i++) {
		if (transitions[i].event != p_event) {
			continue;
		}
		r_target = named_state(transitions[i].to_state);
		// A state that is active elsewhere, in another region or around this one, can't be gone to.
		const SCRun *active = r_target && r_target != own ? runs.find_state(r_target) : nullptr;
		if (r_target && !active) {
			return (int)i;
		}
		tell_passed_over(p_run, i, active);
	}
	return -1;
}

void SCMachineBase::tell_passed_over(const SCRun *p_run, size_t p_place, const SCRun *p_active) const {
	const SCMachineState *own = p_run->state.ptr();
	SCStateFacts::Transition &way_on = p_run->facts->transitions[p_place];
	if (p_active && debug_log) {
		UtilityFunctions::print(vformat("[Machine] %s: %s doesn't lead from %s to %s, which runs already", owner_name(),
				way_on.event, own, p_active->state));
	}
	if (std::exchange(way_on.is_reported, true)) {
		return;
	}
	const String words = p_active
			? words_for_state_around(own, way_on.event, p_active->state.ptr())
			: words_for_no_target(own, way_on.event, way_on.to_state) + " Pick one under To State.";
	if (!words.is_empty()) {
		say_warning(vformat("%s: %s", name_of(this), words));
	}
}

bool SCMachineBase::take_transition(SCRun *p_run, const StringName &p_event, const Variant &p_data) {
	const StringName event = p_event;
	SCMachineState *target = nullptr;
	const int place = find_transition(p_run, event, target);
	if (p_run->awaits_turn) {
		// Of what the states around it ask themselves, the first answer counts. Others are heard in full, and the states to which the
		// first event leads may know one that this state doesn't.
		if (p_run->kept_events.empty() ? place >= 0 : Calling::acting != this) {
			p_run->kept_events.push_back({event, p_data});
		}
		return place >= 0;
	}
	if (place < 0) {
		return false;
	}
	const SCStateFacts::Transition *taken = &p_run->facts->transitions[(size_t)place];

	const SCWayHere way_here = led_by(event, p_run, p_data);
	taken_event.name = event;
	taken_event.data = p_data;
	const auto &senders = SCMachineShared::get().senders;
	const auto sender = senders.find(event);
	taken_event.sender = sender == senders.end() ? 0 : sender->second;

	if (taken->store_data_in.is_empty() || p_data.get_type() == Variant::NIL) {
		follow_transition(p_run, target, way_here);
		return true;
	}
	// Storing can lead anywhere, and away with the design.
	const StringName store_in = taken->store_data_in;
	const Ref<SCMachineState> kept = target;
	const bool stored_new = call(SC_NAME("_core_store_event_data"), store_in, p_data);
	const uint64_t newest_before = runs.newest_serial();
	follow_transition(p_run, target, way_here);
	if (stored_new && _core_is_watching()) {
		hear_of(store_in, (int64_t)newest_before);
	}
	return true;
}

void SCMachineBase::follow_transition(SCRun *p_run, SCMachineState *p_target, const SCWayHere &p_way_here) {
	if (!may_switch()) {
		return;
	}
	const Move move(this);
	if (!check_loop_limit(p_target)) {
		return;
	}
	// Storing the event's data can have led elsewhere already.
	SCRun *own = p_run->is_alive() ? p_run : runs.find_state(p_run->state.ptr());
	if (own && own->state.ptr() == p_target) {
		move.restart(own, p_way_here);
		return;
	}
	move.switch_to(p_target, p_way_here);
	if (debug_log && p_run->is_alive() && !p_run->state->contains(p_target)) {
		UtilityFunctions::print(vformat(
				"[Machine] %s: %s runs on, as %s is in another parallel state", owner_name(), p_run->state, p_target));
	}
}

/// Whether everything that runs inside the run has come to its end.
static bool inner_states_finished(const SCRun *p_run) {
	return std::all_of(p_run->get_children().begin(), p_run->get_children().end(), [](const SCRun *child) {
		return child && child->is_alive() && child->facts->is_end_state && child->is_at_its_end();
	});
}

void SCMachineBase::check_run_finished(SCRun *p_run) {
	if (leaving > 0 || _core_holding_writes()) {
		// No switch can begin now, and a state tells only once that it finished, so that waits for the switch to end, or
		// for a paused machine to go on.
		has_waiting_checks = true;
		return;
	}
	if (must_wait()) {
		wait_for_room(p_run, [this](SCRun *run) { check_run_finished(run); });
		return;
	}
	const SCLoopGuard::Row row(loop_guard, loop_guard.further_along(p_run->entered_at));
	tell_finished(p_run);
	if (comes_back) {
		come_back_if_done(p_run);
	}
}

/// An inner one comes before those around it.
void SCMachineBase::check_runs_finished(const std::vector<SCRun *> &p_runs) {
	for (size_t i = p_runs.size(); i-- > 0;) {
		if (p_runs[i]->is_alive()) {
			check_run_finished(p_runs[i]);
		}
	}
}

/// Says once for a state what waits there in vain, when nothing else is left to be done.
static void warn_when_endless(const SCMachineBase *p_machine, const SCRun *p_run) {
	const std::vector<SCRun *> &inside = p_run->get_children();
	if (!p_run->has_only_endless_left() || !std::all_of(inside.begin(), inside.end(), [](const SCRun *p_child) {
			return p_child && p_child->is_alive() && p_child->is_at_its_end();
		})) {
		return;
	}
	p_run->facts->is_endless_reported = true;
	const SCRun *around = p_run->get_parent();
	if (const String words = words_for_vain_wait(p_run->state.ptr(), around ? around->state.ptr() : nullptr);
			!words.is_empty()) {
		say_warning(vformat("%s: %s", name_of(p_machine), words));
	}
}

/// Tells that the run finished, and those around it that finish with it, until one of them leads elsewhere.
void SCMachineBase::tell_finished(SCRun *p_run) {
	for (SCRun *run = p_run; run && run->is_alive(); run = run->get_parent()) {
		const bool has_children = !run->get_children().empty();
		if (has_children) {
			run->inner_finished = inner_states_finished(run);
		}
		if (run->finish_told) {
			continue;
		}
		if (!run->is_at_its_end()) {
			if (!run->facts->is_endless_reported) {
				warn_when_endless(this, run);
			}
			continue;
		}
		if (way_on_return(run).to) {
			return;
		}
		run->finish_told = true;
		if (has_connections(SC_NAME("state_finished"))) {
			const Calling outside(this, nullptr);
			emit_signal(SC_NAME("state_finished"), run->state);
		}
		if (!run->is_alive()) {
			return;
		}
		if (take_transition(run, SC_NAME("FINISHED"), Variant())) {
			return;
		}
	}
}

/// States that finished while others were being left, or in a pause.
void SCMachineBase::check_waiting_runs() {
	if (!std::exchange(has_waiting_checks, false)) {
		return;
	}
	Hold hold(this);
	check_runs_finished(hold.live_runs());
}
