// From state to state: which runs survive a switch, which are left and which are made; and starting, stopping and
// resuming, which are switches from or to nothing.
//
// States form a tree, and so do the runs. A switch keeps the runs on the way to the new state, leaves the one that
// stands where another is wanted, innermost first, and makes the rest down to the innermost states. Other regions of a
// parallel state go on undisturbed. While states are being left, no switch begins, and a stop or start that somebody
// asks for waits until they have been left.
#include "common/names.h"
#include "common/words.h"
#include "design/lists.h"
#include "machine/hold.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/engine_debugger.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>

using namespace godot;

// ---- Taking the design in ----

void SCMachineBase::_core_begin(
		const Array &p_design, bool p_physics_tick, bool p_debug_log, int p_loop_limit, const Dictionary &p_values) {
	physics_tick = p_physics_tick;
	debug_log = p_debug_log;
	loop_limit = p_loop_limit;
	value_table = p_values;
	compile_values(p_values);
	paused = false;
	last_event_name = StringName();
	last_data = Variant();
	last_sender = 0;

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
		value_table = p_value;
		if (values_compiled) {
			compile_values(value_table);
		}
	}
}

// ---- Asking for a switch ----

Ref<Resource> SCMachineBase::get_current_state() const { return current_state; }
void SCMachineBase::set_current_state(const Ref<Resource> &p_state) { current_state = p_state; }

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

/// Whether a switch may begin now; the loop guard counts it.
bool SCMachineBase::may_enter(SCMachineState *p_state) { return begun && leaving <= 0 && check_loop_limit(p_state); }

void SCMachineBase::go_to_state(const Ref<Resource> &p_state) {
	const Hold hold(this, true);
	// A reference of its own, since the given one may go while the old states are left.
	const Ref<SCMachineState> target = p_state;
	if (target.is_valid() && target != current_state && may_enter(target.ptr())) {
		switch_to_state(target.ptr(), false);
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
	const Hold hold(this, true);
	const Ref<SCMachineState> target = p_state;
	if (target.is_null()) {
		return;
	}
	if (!run_of_state(target.ptr())) {
		go_to_state(target);
	} else if (may_enter(target.ptr())) {
		switch_to_state(target.ptr(), true);
	}
}

// ---- The switch ----

/// Leaves the run and takes it out of the tree. False when the machine stopped or started anew instead of going on.
bool SCMachineBase::leave_for_switch(SCRun *p_run) {
	leave_run(p_run);
	(p_run->parent ? p_run->parent->children[p_run->parent_slot] : root) = nullptr;
	left.push_back(p_run);
	return !apply_deferred_stop();
}

/// Keeps what the last checks answered, which conditions compare with; everything else begins afresh.
static void keep_last_checks(const SCRun *p_from, SCRun *p_to) {
	const StringName &check_last = SC_NAME("check_last");
	for (size_t i = 0; i < std::min(p_from->actions.size(), p_to->actions.size()); i++) {
		const Variant &memory = p_from->actions[i].memory;
		if (memory.get_type() == Variant::DICTIONARY && ((Dictionary)memory).has(check_last)) {
			Dictionary kept;
			kept[check_last] = ((Dictionary)memory)[check_last];
			p_to->actions[i].memory = kept;
		}
	}
}

void SCMachineBase::switch_to_state(SCMachineState *p_target, bool p_restart) {
	if (!std::exchange(taking_transition, false)) {
		last_event_name = StringName();
		last_data = Variant();
		last_sender = 0;
	}
	const bool leaves = std::exchange(leaves_checks, false);
	Hold hold(this);
	ScratchLists &lists = hold.scratch();
	std::vector<SCMachineState *> &path = lists.path;

	// Where the new run goes, and the run that stands there now.
	SCMachineState *made_state = p_target;
	SCRun *parent = nullptr;
	uint32_t slot = 0;
	SCRun *in_the_way = root;

	if (p_restart) {
		in_the_way = run_of_state(p_target);
		if (!in_the_way) {
			return;
		}
		parent = in_the_way->parent;
		slot = in_the_way->parent_slot;
	} else {
		for (SCMachineState *state = p_target; state && std::find(path.begin(), path.end(), state) == path.end();
				state = owner_of(state)) {
			path.push_back(state);
		}
		made_state = path.back();
		// Walk down as long as the machine already is where the way leads.
		for (size_t rest = path.size() - 1; in_the_way && in_the_way->state.ptr() == made_state && !owners.empty();) {
			if (rest == 0) {
				return;
			}
			made_state = path[--rest];
			parent = in_the_way;
			const int64_t found = parent->state->inner_slot_of(made_state);
			if (found < 0 || found >= (int64_t)parent->children.size()) {
				return;
			}
			slot = (uint32_t)found;
			in_the_way = parent->children[slot];
		}
		path.assign(1, p_target);
	}

	SCMachineState *previous = nullptr;
	if (in_the_way) {
		if (!in_the_way->is_on_first_chain()) {
			previous = in_the_way->innermost_state();
		}
		if (!leave_for_switch(in_the_way)) {
			return;
		}
	}
	SCRun *made = make_run(made_state, parent, slot, path, lists.runs);
	if (p_restart) {
		keep_last_checks(in_the_way, made);
	}
	announce_state_change(previous, lists.runs, leaves);
	check_waiting_runs();
}

void SCMachineBase::announce_state_change(
		SCMachineState *p_previous, const std::vector<SCRun *> &p_made, bool p_leaves_checks) {
	const Ref<SCMachineState> before = current_state;
	current_state = Ref<SCMachineState>(root->innermost_state());
	const SCRun *first = p_made.front();
	const Ref<SCMachineState> announced =
			first->is_on_first_chain() ? current_state : Ref<SCMachineState>(first->innermost_state());
	const Ref<SCMachineState> previous = p_previous ? Ref<SCMachineState>(p_previous) : before;
	for (SCRun *run : p_made) {
		run->previous = previous;
		run->entering_event = last_event_name;
	}

	if (has_connections(SC_NAME("state_changed"))) {
		const Hold outside(this);
		calling = nullptr;
		emit_signal(SC_NAME("state_changed"), previous, announced);
	}
	if (is_debugger_active()) {
		const auto name_of = [](const Ref<SCMachineState> &p_state) {
			return p_state.is_valid() ? String(p_state->state_name) : String();
		};
		EngineDebugger *debugger = EngineDebugger::get_singleton();
		debugger->send_message("tallowmere:state", Array::make(path_text(), name_of(current_state), name_of(before)));
		if (!paused && announced->pause_here) {
			set_paused_now(true);
			debugger->send_message("tallowmere:paused", Array::make(path_text(), name_of(announced)));
		}
		call(SC_NAME("_report_values"));
	}
	if (debug_log) {
		UtilityFunctions::print(previous.is_valid()
						? vformat("[Machine] %s: %s -> %s", owner_name(), previous, announced)
						: vformat("[Machine] %s: starts in %s", owner_name(), announced));
	}

	// When an event led here from a state that a check was entering, that state is gone and the check goes on from here.
	// Otherwise a walk through a long list, with events one way and FINISHED back, would be deeper than the stack.
	p_leaves_checks |= calling && !calling->alive && calling->entered_by_check;
	const size_t checked_last = to_check.size();
	for (SCRun *run : p_made) {
		if (run->alive) {
			run->entered_by_check = p_leaves_checks && run == p_made.back() && run->has_no_region_beside();
			enter_run_actions(run);
			run->entered_by_check = false;
		}
	}
	if (p_leaves_checks) {
		// What these have led to is looked at before them.
		to_check.insert(to_check.begin() + (ptrdiff_t)checked_last, p_made.begin(), p_made.end());
		return;
	}
	for (size_t i = p_made.size(); i-- > 0;) {
		if (p_made[i]->alive) {
			check_run_finished(p_made[i]);
		}
	}
	if (std::any_of(p_made.begin(), p_made.end(), [](const SCRun *run) { return run->alive; })) {
		refresh_ticking();
	}
}

String SCMachineBase::owner_name() const { return get_parent() ? get_parent()->get_name() : get_name(); }
String SCMachineBase::path_text() const { return is_inside_tree() ? String(get_path()) : String(); }

// ---- Transitions ----

bool SCMachineBase::take_transition(SCRun *p_run, const StringName &p_event, const Variant &p_data) {
	const StringName event = p_event;
	SCMachineState *own = p_run->state.ptr();
	p_run->facts = state_facts_of(own);
	if (!p_run->facts->hears_finished && event == SC_NAME("FINISHED")) {
		return false;
	}
	const SCStateFacts::Transition *taken = nullptr;
	Ref<SCMachineState> target;
	for (const SCStateFacts::Transition &transition : p_run->facts->transitions) {
		if (transition.event != event) {
			continue;
		}
		target = Ref<SCMachineState>(named_state(transition.to_state));
		// A state that is active elsewhere, in another region or around this one, can't be gone to.
		if (target.is_valid() && (target.ptr() == own || !run_of_state(target.ptr()))) {
			taken = &transition;
			break;
		}
	}
	if (!taken) {
		return false;
	}

	const Hold hold(this);
	last_event_name = event;
	last_data = p_data;
	const auto &senders = SCRuntimeShared::get().senders;
	const auto sender = senders.find(event);
	last_sender = sender == senders.end() ? 0 : sender->second;

	const StringName store_in = taken->store_data_in;
	bool stored_new = false;
	if (!store_in.is_empty() && p_data.get_type() != Variant::NIL) {
		stored_new = call(SC_NAME("_core_store_event_data"), store_in, p_data);
	}

	const uint64_t newest_before = last_serial;
	taking_transition = true;
	if (target.ptr() == own) {
		restart_state(target);
	} else if (may_enter(target.ptr())) {
		const Hold dispatching(this, true);
		switch_to_state(target.ptr(), false);
	}
	taking_transition = false;
	if (stored_new && _core_is_watching()) {
		tell_watchers_of(store_in, (int64_t)newest_before);
	}
	return true;
}

/// Whether everything that runs inside the run has come to its end.
static bool inner_states_finished(const SCRun *p_run) {
	return std::all_of(p_run->children.begin(), p_run->children.end(), [](const SCRun *child) {
		return child && child->alive && child->facts->is_end_state && child->all_finished() &&
				(child->children.empty() || child->inner_finished);
	});
}

void SCMachineBase::check_run_finished(SCRun *p_run) {
	const Hold hold(this);
	// States that finish as they are entered lead from one to the next. They do so here, one after the other, since a
	// long way through them would be deeper than the stack if each were checked inside the switch before it.
	const size_t others = to_check.size();
	bool switched = false;
	to_check.push_back(p_run);
	while (to_check.size() > others) {
		SCRun *run = to_check.back();
		to_check.pop_back();
		climb_finished(run);
		switched |= to_check.size() > others;
	}
	if (switched) {
		refresh_ticking();
	}
}

/// Tells that the run finished, and those around it that finish with it, until one of them leads elsewhere.
void SCMachineBase::climb_finished(SCRun *p_run) {
	if (leaving > 0) {
		// No switch can begin now, and a state tells only once that it finished, so that waits for the switch to end.
		has_waiting_checks = true;
		return;
	}
	for (SCRun *run = p_run; run && run->alive; run = run->parent) {
		const bool has_children = !run->children.empty();
		if (has_children) {
			run->inner_finished = inner_states_finished(run);
		}
		if (run->finish_told || (has_children && !run->inner_finished) || !run->all_finished()) {
			continue;
		}
		run->finish_told = true;
		if (has_connections(SC_NAME("state_finished"))) {
			const Hold outside(this);
			calling = nullptr;
			emit_signal(SC_NAME("state_finished"), run->state);
		}
		if (!run->alive) {
			return;
		}
		leaves_checks = true;
		const bool taken = take_transition(run, SC_NAME("FINISHED"), Variant());
		leaves_checks = false;
		if (taken) {
			return;
		}
	}
}

/// States that finished while others were being left.
void SCMachineBase::check_waiting_runs() {
	if (!std::exchange(has_waiting_checks, false)) {
		return;
	}
	Hold hold(this);
	std::vector<SCRun *> &runs = hold.scratch().runs;
	runs = live_runs();
	for (size_t i = runs.size(); i-- > 0;) {
		if (runs[i]->alive) {
			check_run_finished(runs[i]);
		}
	}
}

// ---- Stopping ----

void SCMachineBase::stop() {
	if (leaving < 1) {
		stop_now();
	} else {
		when_left = STOP;
	}
}

void SCMachineBase::stop_now() {
	const Hold hold(this);
	call(SC_NAME("_core_on_stopped"));
	_core_clear_resume_states();
	held_events.clear();
	held_writes.clear();
	if (root) {
		SCRun *stopped = root;
		leave_run(stopped);
		root = nullptr;
		left.push_back(stopped);
	}
	_core_clear_resume_states();
	const WhenLeft wanted = std::exchange(when_left, NOTHING);
	resume_when_left = false;
	has_waiting_checks = false;
	live_is_stale = true;
	current_state.unref();
	begun = false;
	refresh_ticking();
	if (wanted == START) {
		call(SC_NAME("start"));
	}
}

/// Carries out what was asked for while states were being left. True when it did, and the switch is off.
bool SCMachineBase::apply_deferred_stop() {
	if (leaving > 0 || (when_left == NOTHING && !resume_when_left)) {
		return false;
	}
	const WhenLeft wanted = std::exchange(when_left, NOTHING);
	const bool resumes = std::exchange(resume_when_left, false);
	const Array kept = resume_states;
	stop_now();
	resume_states = kept;
	if (wanted == START) {
		call(SC_NAME("start"));
	} else if (resumes && is_inside_tree() && _core_has_resume_states()) {
		_core_resume_now();
	}
	return true;
}

static void collect_innermost(const SCRun *p_run, Array &r_states) {
	bool any = false;
	for (const SCRun *child : p_run->children) {
		if (child) {
			any = true;
			collect_innermost(child, r_states);
		}
	}
	if (!any) {
		r_states.push_back(p_run->state);
	}
}

Array SCMachineBase::_core_let_go() {
	Array states;
	if (!begun || !root) {
		return states;
	}
	collect_innermost(root, states);
	stop();
	resume_states = states;
	return states;
}

void SCMachineBase::_core_resume_now() { _core_resume(std::exchange(resume_states, Array())); }

void SCMachineBase::_core_resume(const Array &p_leaves) {
	const Array leaves = p_leaves;
	if (leaving > 0) {
		resume_states = leaves;
		resume_when_left = true;
		return;
	}
	Hold hold(this);
	resume_states = Array();
	begun = true;
	call(SC_NAME("_connect_system_events"));
	const Ref<SCMachineState> first = leaves.is_empty() ? Ref<SCMachineState>() : Ref<SCMachineState>(leaves[0]);
	if (first.is_null() || !check_loop_limit(first.ptr())) {
		return;
	}
	if (root) {
		SCRun *old = root;
		if (!leave_for_switch(old)) {
			return;
		}
	}
	ScratchLists &lists = hold.scratch();
	for (int64_t i = 0; i < leaves.size(); i++) {
		if (SCMachineState *leaf = Object::cast_to<SCMachineState>(leaves[i].get_validated_object())) {
			lists.path.push_back(leaf);
		}
	}
	SCMachineState *outermost = child_toward(nullptr, first.ptr());
	make_run(outermost, nullptr, 0, lists.path, lists.runs);
	announce_state_change(nullptr, lists.runs, false);
}

// ---- The loop guard ----

bool SCMachineBase::check_loop_limit(SCMachineState *p_state) {
	const uint64_t frame = SCFrame::current().stamp();
	if (frame != guarded_frame) {
		guarded_frame = frame;
		chain_entries = 0;
		frame_entries = 0;
	}
	chain_entries++;
	frame_entries++;
	const bool chain_too_long = chain_entries > loop_limit;
	// An event that leads on from within another one goes two calls deeper, and the stack has an end whatever the limit is.
	constexpr int DEEPEST = 4000;
	const bool too_deep = dispatch_depth > DEEPEST;
	if (!chain_too_long && !too_deep && frame_entries <= 100 * (int64_t)loop_limit) {
		return true;
	}
	const int entered = too_deep ? dispatch_depth / 2 : (chain_too_long ? chain_entries : frame_entries) - 1;
	UtilityFunctions::push_error(vformat(
			"Machine on %s entered %d states in one frame, which means its states lead straight back to one another, "
			"so it has stopped. The last was %s. Look for states whose FINISHED or events lead back round with "
			"nothing to wait for. A Wait or a Next Frame Event in one of them breaks the circle. A template that "
			"really does pass through that many states in one frame can raise Loop Increment Limit on its template.",
			get_name(), entered, p_state->state_name));
	stop();
	return false;
}

void SCMachineBase::progress_made(Object *p_walker, int p_most) {
	const uint64_t frame = SCFrame::current().stamp();
	if (frame != progress_frame) {
		progress_frame = frame;
		progress.clear();
	}
	const uint64_t id = p_walker ? p_walker->get_instance_id() : 0;
	auto walker = std::find_if(progress.begin(), progress.end(), [id](const auto &each) { return each.first == id; });
	if (walker == progress.end()) {
		walker = progress.insert(walker, {id, 0});
	}
	if (++walker->second <= p_most) {
		frame_entries = std::max(0, frame_entries - chain_entries);
		chain_entries = 0;
	}
}
