// Loops that spoil each other's count, or take each other's events.
//
// A loop counts in a variable, one step for each visit of its state. Another one that counts in the same variable meanwhile
// starts it anew each time, so that neither ends: a loop on the other one's round, one inside of its state, or one in a
// region beside it. Loops that follow one another may share a variable.
//
// A round begins with an event that the loop sends, but for the one that ends it, and goes on with what the states on its way
// send themselves. Other events can lead away from it, and say nothing about rounds.
//
// A loop's events come first to the state that begins inside of its own. If that is a loop with the same events, it takes them.
#include "common/names.h"
#include "design/faults.h"
#include "design/lists.h"
#include "design/transition.h"
#include "sc_action.h"

#include <algorithm>
#include <vector>

namespace {

struct Loop {
	const SCMachineState *state;
	StringName counts_in;
	PackedStringArray sent;
	/// Those that begin a round.
	PackedStringArray events;
};

std::vector<Loop> loops_in(const Array &p_all_states) {
	std::vector<Loop> loops;
	for (const SCMachineState *state : live_in<SCMachineState>(p_all_states)) {
		for (const SCMachineAction *action : live_in<SCMachineAction>(state->actions)) {
			const StringName counts_in =
					action->answers().counts_visits ? action->get(SC_NAME("progress_variable")) : Variant();
			if (!counts_in.is_empty() && !action->disabled) {
				const PackedStringArray sent = action->events_sent();
				PackedStringArray events = sent;
				events.erase(action->get(SC_NAME("done_event")));
				loops.push_back({state, counts_in, sent, events});
			}
		}
	}
	return loops;
}

void add_new(const SCMachineState *p_state, std::vector<const SCMachineState *> &r_reached) {
	if (std::find(r_reached.begin(), r_reached.end(), p_state) == r_reached.end()) {
		r_reached.push_back(p_state);
	}
}

/// Adds the states that these events lead to while the machine is in a state.
void follow(const Array &p_all_states, const SCMachineState *p_from, const PackedStringArray &p_events,
		std::vector<const SCMachineState *> &r_reached) {
	for (const SCMachineState *around : live_in<SCMachineState>(p_all_states)) {
		if (!around->contains(p_from)) {
			continue;
		}
		for (const SCMachineTransition *transition : live_in<SCMachineTransition>(around->transitions)) {
			const bool finishes = transition->event == SCMachineTransition::finished_event() &&
					(around == p_from || p_from->is_end_state);
			if (!finishes && !p_events.has(transition->event)) {
				continue;
			}
			for (const SCMachineState *state : live_in<SCMachineState>(p_all_states)) {
				if (state->state_name == transition->to_state) {
					add_new(state, r_reached);
				}
			}
		}
	}
}

bool is_on_round_of(const Array &p_all_states, const Loop &p_loop, const SCMachineState *p_wanted) {
	std::vector<const SCMachineState *> reached;
	follow(p_all_states, p_loop.state, p_loop.events, reached);
	for (size_t i = 0; i < reached.size(); i++) {
		const SCMachineState *state = reached[i];
		if (state == p_wanted) {
			return true;
		}
		if (state == p_loop.state) {
			continue;
		}
		PackedStringArray sent;
		for (const SCMachineAction *action : live_in<SCMachineAction>(state->actions)) {
			sent.append_array(action->disabled ? PackedStringArray() : action->events_sent());
		}
		follow(p_all_states, state, sent, reached);
		const Array starts = state->inner_starts();
		for (const SCMachineState *inner : live_in<SCMachineState>(starts)) {
			add_new(inner, reached);
		}
	}
	return false;
}

void add_taken_event(const Loop &p_outer, const Loop &p_inner, PackedStringArray &r_faults) {
	if (!p_outer.state->inner_starts().has(p_inner.state)) {
		return;
	}
	for (const SCMachineTransition *transition : live_in<SCMachineTransition>(p_inner.state->transitions)) {
		if (p_outer.sent.has(transition->event) && p_inner.sent.has(transition->event)) {
			r_faults.push_back(vformat("%s takes the %s of %s for its own. Give each loop events of its own.",
					p_inner.state->state_name, transition->event, p_outer.state->state_name));
			return;
		}
	}
}

} // namespace

void add_loop_faults(const Array &p_all_states, PackedStringArray &r_faults) {
	const std::vector<Loop> loops = loops_in(p_all_states);
	for (const Loop &outer : loops) {
		for (const Loop &inner : loops) {
			add_taken_event(outer, inner, r_faults);
		}
	}
	for (size_t i = 0; i < loops.size(); i++) {
		for (size_t k = i + 1; k < loops.size(); k++) {
			const Loop *outer = &loops[i], *inner = &loops[k];
			if (outer->state == inner->state || outer->counts_in != inner->counts_in) {
				continue;
			}
			if (is_on_round_of(p_all_states, *inner, outer->state)) {
				std::swap(outer, inner);
			} else if (!is_on_round_of(p_all_states, *outer, inner->state) &&
					!are_active_together(p_all_states, outer->state, inner->state)) {
				continue;
			}
			r_faults.push_back(
					vformat("%s and %s both count in %s, so neither ends. Give each a Progress Variable of its own.",
							outer->state->state_name, inner->state->state_name, outer->counts_in));
		}
	}
}
