// The machine's heartbeat: one step for each idle and physics frame in which an action wants a tick.
//
// A step walks over a copy of the live runs and, in each, over a copy of its tick list: whatever an action does to the
// machine, the walk stays on firm ground. What it did shows afterwards: no current state means that the machine
// stopped, a run that isn't alive was left. Runs made on the way have their first tick in the next step.
#include "common/callable.h"
#include "common/elapsed.h"
#include "machine/hold.h"
#include "sc_machine_base.h"
#include "world/frames_since.h"

#include <godot_cpp/classes/engine.hpp>

#include <algorithm>

void SCMachineBase::tick_idle(double p_delta) {
	const Measurement measurement;
	ticked_in = last_idle_frame;
	tick(p_delta, false);
}

void SCMachineBase::catch_up_with_frame() {
	const auto is_passed_over = [](const SCMachineBase *p_machine) {
		return p_machine->ticked_in != last_idle_frame && !is_between_frames() && p_machine->is_processing() &&
				p_machine->can_process();
	};
	if (is_passed_over(this) && !Engine::get_singleton()->is_in_physics_frame()) {
		when_called(this, "Machine: catch up", [=](SCMachineBase *p_machine) {
			if (is_passed_over(p_machine)) {
				p_machine->tick_idle(p_machine->get_process_delta_time());
			}
		}).call_deferred();
	}
}

void SCMachineBase::tick_physics(double p_delta) {
	const Measurement measurement(true);
	tick(p_delta, true);
}

void SCMachineBase::tick(double p_delta, bool p_physics) {
	if (!current_state || paused) {
		return;
	}
	const Hold hold(this);
	if (p_physics != physics_tick) {
		advance_runs(p_delta, p_physics);
		return;
	}
	clock.go_on_with_frame(p_physics, p_delta);
	advance_runs(p_delta, p_physics);
	report_values_if_changed();
}

void SCMachineBase::advance_runs(double p_delta, bool p_physics) {
	Hold hold(this);
	std::vector<uint32_t> &indices = hold.scratch().indices;
	bool changed = false;
	for (SCRun *run : hold.live_runs()) {
		if (!run->is_alive()) {
			continue;
		}
		refresh_ticking_if_stale();
		const SCTicks &ticks = p_physics ? run->physics_ticks : run->idle_ticks;
		indices.assign(ticks.begin(), ticks.end());
		if (!advance_run(run, indices, p_delta, p_physics, changed)) {
			return;
		}
	}
	if (changed && begun) {
		refresh_ticking();
	}
}

bool SCMachineBase::advance_run(
		SCRun *p_run, std::vector<uint32_t> &r_indices, double p_delta, bool p_physics, bool &r_changed) {
	for (const uint32_t i : r_indices) {
		const SCActionFacts &facts = p_run->list->actions[i];
		SCRun::Action &action = p_run->actions[i];
		const uint32_t finishes_before = p_run->finishes;
		calling = p_run;

		if (!action.entered) {
			r_changed = true;
			enter_action(p_run, i);
		} else {
			if ((action.finished && !facts.works_after_finishing) || (!p_run->resting.empty() && p_run->rests(i))) {
				continue;
			}
			double elapsed = p_delta;
			if (const double interval = facts.update_interval(); interval > 0.0) {
				action.gathered += p_delta;
				if (!have_gone_by(action.gathered, interval)) {
					continue;
				}
				// Nor may what takes ten intervals be a hair short of its end after the tenth.
				constexpr double A_HAIR_MORE = 1.000000000001;
				elapsed = std::max(std::exchange(action.gathered, 0.0), interval * A_HAIR_MORE);
			}
			action.has_ticked = true;
			update_action(p_run, i, elapsed);
		}

		if (p_run->is_alive() && p_run->finishes != finishes_before) {
			r_changed = true;
			follow_finish(p_run, i, p_physics);
		}
		if (!current_state) {
			return false;
		}
		if (!p_run->is_alive()) {
			return true;
		}
	}
	return true;
}

/// The action may have finished others than itself. What waits for those starts with the next step.
void SCMachineBase::follow_finish(SCRun *p_run, uint32_t p_index, bool p_physics) {
	calling = p_run;
	start_waiting_actions(p_run, p_index, p_physics);
	if (p_run->is_alive()) {
		check_run_finished(p_run);
	}
}
