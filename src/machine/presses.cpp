// Which press leads which machine on, and where to.
//
// A press leads on once: a state that is entered after somebody has used it doesn't hear it any more. But of several presses
// in one frame each one counts. The first leads the machine on, and the others wait for the next state, from one to the next
// until each has had its turn. So does a press that comes before a jump has begun, and one that comes in the frame in which a
// held key or the time leads on: whoever holds fire and taps another key gets both. Only one that would have led to the same
// state has had its turn by that, and so has one that came first and that nobody waited for, such as a step to the right before
// the key that opens a book.
//
// Presses that count only together, such as a double tap, may lead on one by one, too. So the machine itself keeps how far the
// player has come with them, until he does something else.
#include "common/names.h"
#include "common/values.h"
#include "machine/hold.h"
#include "sc_machine_base.h"
#include "world/frames_since.h"
#include "world/input.h"

#include <godot_cpp/classes/engine.hpp>

#include <algorithm>
#include <iterator>

// ---- Awake ----

void SCMachineBase::note_waking() {
	woken_in = frames_to_see();
	awake_since = (uint64_t)woken_in.x;
}

bool SCMachineBase::was_awake() const { return !is_one_of_them(woken_in); }

bool SCMachineBase::has_slept_since(uint64_t p_idle_frame) const { return awake_since >= p_idle_frame; }

void SCMachineBase::input_swallowed() { mark_input_swallowed(); }

// ---- Used once ----

/// For the states of all machines that are entered from now on.
static void hide_press(const StringName &p_named) {
	SCMachineShared &shared = SCMachineShared::get();
	std::erase_if(shared.used_presses, [](const SCUsedPress &p_press) { return !can_still_see(p_press.new_in); });
	shared.used_presses.push_back({p_named, frames_to_see(), shared.runs_made});
}

void SCMachineBase::use_press(const StringName &p_named) {
	hide_press(p_named);
	const uint64_t now = Engine::get_singleton()->get_process_frames();
	presses[p_named] = now;
	std::vector<StringName> others = actions_pressed_beside(p_named);
	std::erase_if(others, [&](const StringName &p_action) {
		return was_pressed_before(p_action, p_named) && !is_press_awaited(p_action);
	});
	let_presses_wait(others);
	std::erase_if(waiting_presses, [&](const StringName &p_action) { return !has_press_left(p_action, now); });
}

bool SCMachineBase::press_already_used(const StringName &p_named) {
	const SCRun *run = asked_run();
	if (!run) {
		return false;
	}
	// A state that was there before the press was used has the same right to it.
	const std::vector<SCUsedPress> &used = SCMachineShared::get().used_presses;
	return std::any_of(used.begin(), used.end(), [&](const SCUsedPress &p_press) {
		return run->place_in_time > p_press.runs_made && is_one_of_them(p_press.new_in) &&
				is_same_press(p_named, p_press.named);
	});
}

bool SCMachineBase::has_press_left(const StringName &p_named, uint64_t p_from_frame) const {
	return p_from_frame > awake_since && std::none_of(presses.begin(), presses.end(), [&](const auto &p_used) {
		return p_used.second >= p_from_frame && is_same_press(p_named, p_used.first);
	});
}

// ---- Several in one frame ----

/// For its answer, in idle frames.
static constexpr uint64_t LONGEST_WAIT = 3;

static bool has(const std::vector<StringName> &p_actions, const StringName &p_action) {
	return std::find(p_actions.begin(), p_actions.end(), p_action) != p_actions.end();
}

void SCMachineBase::let_presses_wait(const std::vector<StringName> &p_actions) {
	if (!can_still_see(waiting_until)) {
		waiting_presses.clear();
	}
	if (waiting_presses.empty()) {
		waiting_since = Engine::get_singleton()->get_process_frames();
	}
	waiting_until = frames_to_come();
	std::copy_if(p_actions.begin(), p_actions.end(), std::back_inserter(waiting_presses),
			[&](const StringName &p_action) { return !p_action.is_empty() && !has(waiting_presses, p_action); });
}

static void each_awaited_press(SCRunTree &p_runs, const auto &p_do) {
	for (const SCRun *run : p_runs.live()) {
		for (uint32_t i = 0; i < run->actions.size(); i++) {
			const SCMachineAction *action = run->list->actions[i].action;
			const SCAwaitedPress press = action && run->wants_tick(i) ? action->_awaited_press() : SCAwaitedPress();
			if (!press.input.is_empty()) {
				p_do(press);
			}
		}
	}
}

bool SCMachineBase::is_press_awaited(const StringName &p_action) {
	bool is_awaited = false;
	each_awaited_press(runs, [&](const SCAwaitedPress &p_press) {
		// The next state may know the key by another of its actions.
		is_awaited = is_awaited || (input_just_pressed(this, p_press.input) && is_same_press(p_press.input, p_action));
	});
	return is_awaited;
}

/// Where the event leads to from the state or from one around it. Empty when it has no way on there.
static StringName goal_of(const SCRun *p_run, const StringName &p_event) {
	for (; p_run; p_run = p_run->get_parent()) {
		for (const SCStateFacts::Transition &way : p_run->facts->transitions) {
			if (way.event == p_event) {
				return way.to_state;
			}
		}
	}
	return StringName();
}

void SCMachineBase::let_unheard_presses_wait(const StringName &p_event, const StringName &p_held) {
	const StringName goal = goal_of(asked_run(), p_event);
	if (goal.is_empty()) {
		return;
	}
	const uint64_t now = Engine::get_singleton()->get_process_frames();
	// Where two states take turns in each frame, it would come late, once the held key is let go.
	const bool may_wait_on = now <= waiting_since + LONGEST_WAIT;
	const auto is_unheard = [&](const StringName &p_input) {
		return (input_just_pressed(this, p_input) || (may_wait_on && has_press_waiting(p_input))) &&
				has_press_left(p_input, now) && !press_already_used(p_input) && !is_same_press(p_input, p_held);
	};
	std::vector<StringName> unheard;
	each_awaited_press(runs, [&](const SCAwaitedPress &p_press) {
		if (!is_unheard(p_press.input)) {
			return;
		}
		// Whoever presses Enter as a line ends by itself wants to read the next one, not to miss it.
		if (goal_of(asked_run(), p_press.event) == goal) {
			hide_press(p_press.input);
		} else {
			unheard.push_back(input_action_for(p_press.input));
		}
	});
	if (!unheard.empty()) {
		let_presses_wait(unheard);
	}
}

bool SCMachineBase::has_press_waiting(const StringName &p_named) const {
	return !waiting_presses.empty() && is_one_of_them(waiting_until) && has(waiting_presses, input_action_for(p_named));
}

bool SCMachineBase::must_press_wait(const StringName &p_named) {
	const StringName action = is_about_to_leap() ? input_action_for(p_named) : StringName();
	if (action.is_empty()) {
		return false;
	}
	let_presses_wait({action});
	return true;
}

/// A jump is lost when its state is left before its first physics frame, which can be several idle frames away.
bool SCMachineBase::is_about_to_leap() {
	return std::any_of(runs.live().begin(), runs.live().end(), [](const SCRun *p_run) {
		for (size_t i = 0; i < p_run->actions.size(); i++) {
			const SCRun::Action &action = p_run->actions[i];
			const SCActionFacts &facts = p_run->list->actions[i];
			if (facts.begins_once && facts.wants_physics && action.entered && !action.has_ticked && !action.finished) {
				return true;
			}
		}
		return false;
	});
}

// ---- Several that count together ----

Variant SCMachineBase::presses_so_far(const StringName &p_event, const Variant &p_inputs) const {
	const Array begun = begun_presses.get(Array::make(p_event, p_inputs), Array());
	const uint64_t last = begun.is_empty() ? 0 : (uint64_t)(int64_t)begun[0];
	if (begun.is_empty() || has_slept_since(last)) {
		return Variant();
	}
	// A press in a state that doesn't count them was meant for that one, as in a talk. The last one that was counted may have
	// waited for its answer.
	const uint64_t now = Engine::get_singleton()->get_process_frames();
	const bool is_in_a_row = p_inputs.get_type() == Variant::ARRAY;
	const bool is_over = std::any_of(presses.begin(), presses.end(), [&](const auto &p_used) {
		return p_used.second > last + LONGEST_WAIT && p_used.second < now && !is_release(p_used.first) &&
				(is_in_a_row || is_same_press(p_inputs, p_used.first));
	});
	return is_over ? Variant() : begun[1];
}

void SCMachineBase::keep_presses_so_far(const StringName &p_event, const Variant &p_inputs, const Variant &p_so_far) {
	const int64_t now = (int64_t)Engine::get_singleton()->get_process_frames();
	begun_presses[Array::make(p_event, p_inputs)] = Array::make(now, p_so_far);
}
