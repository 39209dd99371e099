// The life of an action inside a run: entered, updated, exited, each by the shortest road that the action offers.
//
// The shortest is its compiled implementation. An action with a script of its own is asked through its class, which lets
// the script answer. Anything else that stands in the list is called by name.
#include "common/names.h"
#include "machine/hold.h"
#include "sc_action.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"
#include "world/passing.h"

/// Brings the settings that are read from variables up to date. A script can do that in its own way, so the answer tells
/// whether the run is still alive.
static bool read_settings(SCMachineBase *p_machine, const SCRun *p_run, const SCActionFacts &p_facts) {
	if (p_facts.reads_variables()) {
		p_facts.action->read_variables(p_machine);
	}
	return p_run->is_alive();
}

void SCMachineBase::enter_action(SCRun *p_run, uint32_t p_index) {
	const SCActionFacts &facts = p_run->list->actions[p_index];
	// A step made from inside an earlier action may have entered this one already.
	if (!read_settings(this, p_run, facts) || p_run->actions[p_index].entered) {
		return;
	}
	p_run->actions[p_index].entered = true;
	if (facts.native) {
		facts.native->enter(this, facts.object, (int)p_index);
		return;
	}
	if (facts.action) {
		facts.action->enter(this, (int)p_index);
	} else {
		facts.object->call(SC_NAME("enter"), this, p_index);
	}
	// Only a kind of ours tells what its exit is for.
	p_run->actions[p_index].goes_on |= facts.has_exit && p_run->actions[p_index].finished;
}

void SCMachineBase::update_action(SCRun *p_run, uint32_t p_index, double p_delta) {
	const SCActionFacts &facts = p_run->list->actions[p_index];
	if (!read_settings(this, p_run, facts)) {
		return;
	}
	if (facts.native) {
		if (facts.native->has_update) {
			facts.native->update(this, facts.object, (int)p_index, p_delta);
		}
	} else if (facts.action) {
		facts.action->update(this, (int)p_index, p_delta);
	} else {
		facts.object->call(SC_NAME("update"), this, p_index, p_delta);
	}
}

void SCMachineBase::translate_actions() {
	Hold hold(this);
	for (SCRun *run : hold.live_runs()) {
		const Calling translating(this, run);
		for (uint32_t i = 0; i < run->actions.size() && run->is_alive(); i++) {
			const SCActionFacts &facts = run->list->actions[i];
			if (run->actions[i].entered && facts.native && read_settings(this, run, facts)) {
				facts.native->translate(this, facts.object, (int)i);
			}
		}
	}
}

static void exit_action(SCMachineBase *p_machine, SCRun *p_run, uint32_t p_index) {
	const SCActionFacts &facts = p_run->list->actions[p_index];
	read_settings(p_machine, p_run, facts);
	if (facts.native) {
		if (facts.native->has_exit) {
			facts.native->exit(p_machine, facts.object, (int)p_index);
		}
	} else if (facts.action) {
		facts.action->exit(p_machine, (int)p_index);
	} else {
		facts.object->call(SC_NAME("exit"), p_machine, p_index);
	}
}

void SCMachineBase::enter_run_actions(SCRun *p_run, uint32_t p_from) {
	const Calling entering(this, p_run);
	for (uint32_t i = p_from; i < p_run->actions.size() && p_run->is_alive(); i++) {
		if (!waiting.empty() && !catch_up()) {
			// Something was sent that may well lead out of this state.
			wait_for_room(p_run, [this, i](SCRun *run) { enter_run_actions(run, i); });
			return;
		}
		const SCActionFacts &facts = p_run->list->actions[i];
		if (facts.is_off()) {
			p_run->actions[i].finished = true;
			continue;
		}
		if (p_run->actions[i].entered) {
			continue;
		}
		if (i > 0 && facts.waits() && !p_run->turn_has_come(i)) {
			continue;
		}
		enter_action(p_run, i);
	}
}

void SCMachineBase::start_waiting_actions(SCRun *p_run, uint32_t p_index, bool p_physics) {
	for (uint32_t i = p_index + 1; i < p_run->actions.size(); i++) {
		const SCActionFacts &facts = p_run->list->actions[i];
		if (facts.is_off()) {
			continue;
		}
		if (p_run->actions[i].entered || !facts.waits() || !p_run->turn_has_come(i)) {
			return;
		}
		// One that belongs to the other kind of frame is entered by the next step of that kind.
		if ((facts.wants_physics || physics_tick) != p_physics) {
			return;
		}
		enter_action(p_run, i);
		if (!p_run->is_alive() || !p_run->actions[i].finished || !waiting.empty()) {
			return;
		}
	}
}

void SCMachineBase::leave_run(SCRun *p_run) {
	leaving++;
	for (SCRun *child : p_run->get_children()) {
		if (child && child->is_alive()) {
			leave_run(child);
		}
	}
	// From here on nothing reaches the run but the exits of its own actions.
	runs.end(p_run);
	if (!p_run->timers.empty() || !p_run->tweens.empty()) {
		let_go_of_tweens(p_run);
	}
	while (!p_run->resting.empty()) {
		stop_resting(p_run, p_run->resting.back().index);
	}

	const Calling exiting(this, p_run);
	for (const uint32_t i : p_run->list->with_exit) {
		if (p_run->actions[i].entered && !p_run->actions[i].was_over && !p_run->list->actions[i].is_off()) {
			exit_action(this, p_run, i);
		}
	}
	p_run->settle_memories();
	// An exit still finds what its action has changed.
	while (!p_run->passing.empty()) {
		const uint64_t change = p_run->passing.back().change;
		p_run->passing.pop_back();
		take_off(change);
	}
	leaving--;
}

void SCMachineBase::end_with_state(int p_index, uint64_t p_change) {
	SCRun *run = asked_run();
	if (!run || !run->is_alive() || !run->has_action(p_index)) {
		take_off(p_change);
		return;
	}
	std::erase_if(run->passing, [](const SCRun::Passing &p_each) { return !is_on(p_each.change); });
	run->passing.push_back({(uint32_t)p_index, p_change});
}

// ---- Compiled code ----

void SCMachineBase::native_action(
		const StringName &p_name, int p_what, Object *p_action, Object *p_machine, int p_index, double p_delta) {
	SCMachineBase *machine = Object::cast_to<SCMachineBase>(p_machine);
	SCNativeAction *native = machine && p_action ? find_native_action(p_name) : nullptr;
	if (!native) {
		return;
	}
	switch (p_what) {
		case 0: native->enter(machine, p_action, p_index); break;
		case 1:
			if (native->has_update) {
				native->update(machine, p_action, p_index, p_delta);
			}
			break;
		case 2:
			if (native->has_exit) {
				native->exit(machine, p_action, p_index);
			}
			break;
		default:
			if (native->has_run_later) {
				native->run_later(machine, p_action, p_index, p_what);
			}
			break;
	}
}

Variant SCMachineBase::native_helper(const StringName &p_name, const Array &p_arguments) {
	return sc_native_helper(p_name, p_arguments);
}

bool SCMachineBase::warn_once(const Object *p_object, int p_tag) {
	// A condition that a check asks tells of one problem, as it may be asked in each frame, in a ring of states, too.
	const int tag = condition_action >= 0 ? 0 : p_tag;
	return warned.insert((uint64_t)(int64_t)tag + 31 * (p_object ? p_object->get_instance_id() : 0)).second;
}
