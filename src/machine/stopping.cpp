// Stopping a machine, and resuming it in the states that it was in.
//
// An action that is left may ask its machine to stop, to start anew or to resume. While states are being left that
// waits: the code that leaves them looks here afterwards.
#include "common/kept_memory.h"
#include "common/names.h"
#include "machine/hold.h"
#include "sc_machine_base.h"

#include <algorithm>
#include <utility>

// ---- Stopping ----

void SCMachineBase::stop() {
	if (leaving < 1) {
		stop_now();
	} else {
		when_left = STOP;
		_core_clear_resume_states();
	}
}

void SCMachineBase::_core_set_resume_when_left(bool p_on) {
	if (!p_on) {
		_core_clear_resume_states();
	} else if (when_left == NOTHING) {
		when_left = STOP;
	}
}

void SCMachineBase::stop_now() {
	const Hold hold(this);
	_core_on_stopped();
	_core_clear_resume_states();
	held_events.clear();
	held_writes.clear();
	waiting.clear();
	if (SCRun *stopped = runs.root()) {
		leave_run(stopped);
		runs.take_out(stopped);
	}
	_core_clear_resume_states();
	const WhenLeft wanted = std::exchange(when_left, NOTHING);
	has_waiting_checks = false;
	current_state = nullptr;
	given_state.unref();
	begun = waits_for_record = false;
	refresh_ticking();
	if (!is_inside_tree()) {
		// The machine left the tree while its own actions were exited.
		call(SC_NAME("_forget_globals"));
	}
	if (wanted == START) {
		call(SC_NAME("start"));
	}
}

/// Carries out what was asked for while states were being left.
void SCMachineBase::apply_deferred_stop() {
	const WhenLeft wanted = std::exchange(when_left, NOTHING);
	const Array kept = resume_states;
	stop_now();
	resume_states = kept;
	if (wanted == START) {
		call(SC_NAME("start"));
	} else if (is_inside_tree() && _core_has_resume_states()) {
		_core_resume_now();
	}
}

static void collect_innermost(const SCRun *p_run, Array &r_states) {
	bool any = false;
	for (const SCRun *child : p_run->get_children()) {
		if (child) {
			any = true;
			collect_innermost(child, r_states);
		}
	}
	if (!any) {
		r_states.push_back(p_run->state);
	}
}

// ---- Resuming ----

Array SCMachineBase::_core_let_go() {
	Array states;
	if (is_arriving) {
		states = resume_states;
	} else if (begun && runs.root()) {
		forget_earlier_rounds();
		collect_innermost(runs.root(), states);
	} else {
		return states;
	}
	stop();
	resume_states = states;
	return states;
}

void SCMachineBase::_core_resume_now() { _core_resume(std::exchange(resume_states, Array())); }

void SCMachineBase::_core_resume(const Array &p_leaves) { resume_in(p_leaves, nullptr); }

/// A lift that waits before it goes up by 3 m has yet to do so, though it was there before.
void SCMachineBase::forget_earlier_rounds() {
	if (kept_memories(this).is_empty()) {
		return;
	}
	for (const SCRun *run : runs.live()) {
		for (uint32_t i = 0; i < run->actions.size(); i++) {
			if (!run->actions[i].entered && !run->is_over(i)) {
				forget_memory(this, run->state->state_name, (int)i);
			}
		}
	}
}

void SCMachineBase::take_up_memories(SCRun *p_run, const Dictionary &p_kept) {
	for (size_t i = 0; i < p_run->actions.size(); i++) {
		p_run->actions[i].memory = memory_among(p_kept, p_run->state->state_name, (int)i);
	}
}

void SCMachineBase::resume_in(
		const Array &p_leaves, const std::function<void(const std::vector<SCRun *> &)> &p_take_up) {
	const Array leaves = p_leaves;
	if (leaving > 0) {
		resume_states = leaves;
		_core_set_resume_when_left(true);
		return;
	}
	Hold hold(this);
	_core_clear_resume_states();
	begun = true;
	call(SC_NAME("_connect_system_events"));
	const Ref<SCMachineState> first = leaves.is_empty() ? Ref<SCMachineState>() : Ref<SCMachineState>(leaves[0]);
	const Move move(this);
	SCMachineState *previous = nullptr;
	if (first.is_null() || !check_loop_limit(first.ptr()) || !leave_spot({nullptr, 0, runs.root()}, previous)) {
		return;
	}
	ScratchLists &lists = hold.scratch();
	for (int64_t i = 0; i < leaves.size(); i++) {
		if (SCMachineState *leaf = Object::cast_to<SCMachineState>(leaves[i].get_validated_object())) {
			lists.targets.push_back(leaf);
		}
	}
	SCMachineState *outermost = child_toward(nullptr, first.ptr());
	make_run(outermost, nullptr, 0, lists.targets, lists.runs);
	if (const Dictionary kept = kept_memories(this); !kept.is_empty()) {
		for (SCRun *run : lists.runs) {
			take_up_memories(run, kept);
		}
	}
	if (p_take_up) {
		p_take_up(lists.runs);
	}
	// Where each region came from, only a record knows.
	begin_runs(nullptr, lists.runs, leaves.size() == 1 ? end_of_way() : Ref<SCMachineState>());
}
