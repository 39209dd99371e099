// Pausing a machine, letting it go on, and running it one tick at a time.
//
// A paused machine takes no ticks, its timers and tweens stand still, and what reaches it is kept: events in their
// order, and the names of watched variables that were written.
#include "common/ids.h"
#include "common/names.h"
#include "common/nodes.h"
#include "machine/hold.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/core/object.hpp>

#include <algorithm>

/// Calls the function for each tween that a live run keeps or times an action with.
template <typename F>
static void for_each_tween(const std::vector<SCRun *> &p_runs, F &&p_function) {
	const auto all_of = [&](const auto &p_list) {
		for (const auto &each : p_list) {
			if (each.tween.is_valid() && each.tween->is_valid()) {
				p_function(each.tween);
			}
		}
	};
	for (const SCRun *run : p_runs) {
		all_of(run->timers);
		all_of(run->tweens);
	}
}

/// A copy of the list, since machines may come and go.
template <typename F>
static void for_each_machine(const std::vector<uint64_t> p_machines, F &&p_function) {
	for (const uint64_t id : p_machines) {
		if (SCMachineBase *inner = node_of<SCMachineBase>(id)) {
			p_function(inner);
		}
	}
}

/// Takes inner machines out of the tree once the state that they ran in was left. They go at the end of the frame
/// anyway, but until then a state that is entered over and over would pile them up, and each round would take longer
/// than the one before.
static void take_out_stopped(std::vector<uint64_t> &r_machines) {
	std::vector<uint64_t> stopped;
	std::erase_if(r_machines, [&stopped](uint64_t p_id) {
		const bool is_stopped = node_of(p_id)->is_queued_for_deletion();
		if (is_stopped) {
			stopped.push_back(p_id);
		}
		return is_stopped;
	});
	for (const uint64_t id : stopped) {
		if (Node *machine = node_of(id)) {
			take_out(machine);
		}
	}
}

void SCMachineBase::take_along(SCMachineBase *p_inner) {
	constexpr size_t MANY = 10;
	std::erase_if(inner_machines, [](uint64_t p_id) { return !ObjectDB::get_instance(p_id); });
	if (inner_machines.size() > MANY) {
		take_out_stopped(inner_machines);
	}
	inner_machines.push_back(p_inner->get_instance_id());
	p_inner->outer_machine = get_instance_id();
	p_inner->set_process_mode(get_process_mode());
}

void SCMachineBase::pass_on_process_mode() {
	for_each_machine(inner_machines, [this](SCMachineBase *p_inner) {
		p_inner->set_process_mode(get_process_mode());
		p_inner->process_mode_changed();
	});
}

void SCMachineBase::set_paused(bool p_on) {
	if (paused != p_on) {
		set_paused_now(p_on);
	}
}

void SCMachineBase::set_paused_now(bool p_on) {
	const Hold hold(this);
	paused = p_on;
	for_each_tween(runs.live(), [p_on](const Ref<Tween> &p_tween) {
		if (p_on) {
			p_tween->pause();
		} else {
			p_tween->play();
		}
	});
	refresh_ticking();
	for_each_machine(inner_machines, [p_on](SCMachineBase *p_inner) { p_inner->set_paused(p_on); });
	if (!p_on) {
		note_waking();
		replay_held_events();
		check_waiting_runs();
		held_writes.clear();
		_tell_every_watcher();
	}
}

void SCMachineBase::step_once() {
	if (!begun) {
		return;
	}
	const Hold hold(this);
	const bool stepped_before = std::exchange(stepping, true);
	const double step = 1.0 / std::max(Engine::get_singleton()->get_physics_ticks_per_second(), 1);
	// Held here, since what happens below can let go of them.
	const std::vector<std::shared_ptr<SCTimedWork>> timed_work = SCTimedWork::all_of(this);
	std::vector<Ref<Tween>> tweens;
	for_each_tween(runs.live(), [&](const Ref<Tween> &p_tween) { tweens.push_back(p_tween); });
	replay_held_events();
	check_waiting_runs();
	_tell_pending_watchers();

	for (const std::shared_ptr<SCTimedWork> &work : timed_work) {
		work->custom_step(step);
	}
	for (const Ref<Tween> &tween : tweens) {
		if (tween->is_valid()) {
			tween->custom_step(step);
		}
	}
	if (current_state) {
		clock.go_on(step);
		advance_runs(step, physics_tick);
		if (!physics_tick && current_state) {
			advance_runs(step, true);
		}
		call(SC_NAME("_core_after_step"), step);
	}
	stepping = stepped_before;
	refresh_ticking();
}
