// Buttons that the pause stops which they are to end.
//
// Pause Game stops everything but its own machine and what is picked under Keep Running Path. A button that stands still can't be
// pressed, so it never leads that machine on. Nobody misses it where another one leads there: behind a pause menu, the button
// that has opened it rests.
#include "common/names.h"
#include "common/nodes.h"
#include "common/words.h"
#include "design/faults.h"
#include "design/lists.h"
#include "design/neighbours.h"
#include "design/shown_design.h"
#include "design/transition.h"
#include "sc_action.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/base_button.hpp>
#include <godot_cpp/core/object.hpp>

#include <algorithm>

namespace {

/// As Pause Game has them under What.
enum { PAUSE, RESUME };

/// Those of a kind that aren't switched off.
std::vector<const SCMachineAction *> actions_in(const Array &p_states, const char *p_kind) {
	std::vector<const SCMachineAction *> actions;
	for (const SCMachineState *state : live_in<SCMachineState>(p_states)) {
		for (const SCMachineAction *action : live_in<SCMachineAction>(state->actions)) {
			if (!action->disabled && action->is_class(p_kind)) {
				actions.push_back(action);
			}
		}
	}
	return actions;
}

bool lets_go_on(const SCMachineState *p_state) {
	const auto actions = actions_in(Array::make(p_state), "SCPauseGameAction");
	return std::any_of(actions.begin(), actions.end(), [](const SCMachineAction *p_action) {
		return p_action->get(SC_NAME("what")) != Variant(PAUSE) || p_action->from_variables.has(SC_NAME("what"));
	});
}

/// The state that pauses the game and those that it goes on to by itself, but not back to where the pause begins, nor to where it
/// ends.
Array states_in_pause(const Array &p_all_states, const SCMachineState *p_pausing) {
	Array states = Array::make(p_pausing);
	for (int64_t i = 0; i < states.size(); i++) {
		const SCMachineState *state = Object::cast_to<SCMachineState>(live_object(states[i]));
		const Array starts = state->inner_starts();
		for (const SCMachineState *next : live_in<SCMachineState>(p_all_states)) {
			const bool goes_on =
					holds(starts, next) || leads_to(state, next->state_name, SCMachineTransition::finished_event());
			if (goes_on && !holds(states, next) && !leads_to(next, p_pausing->state_name) && !lets_go_on(next)) {
				states.push_back(next);
			}
		}
	}
	return states;
}

/// The states that these events lead to from there.
PackedStringArray ways_on(const Array &p_states, const PackedStringArray &p_events) {
	PackedStringArray ways;
	for (const SCMachineState *state : live_in<SCMachineState>(p_states)) {
		for (const SCMachineTransition *transition : live_in<SCMachineTransition>(state->transitions)) {
			if (p_events.has(transition->event)) {
				ways.push_back(transition->to_state);
			}
		}
	}
	return ways;
}

/// What the machine hears in these states when the button is pressed.
PackedStringArray heard_from(const SceneButton &p_button, const Node *p_machine, const Array &p_states) {
	PackedStringArray heard;
	for (const auto &[machine, sent] : p_button.sent) {
		heard.append_array(machine == p_machine->get_instance_id() ? PackedStringArray({"pressed"}) : sent);
	}
	for (const SCMachineAction *action : actions_in(p_states, "SCEventOnSignalAction")) {
		const NodePath path = action->get(SC_NAME("node_path"));
		const Node *node = path.is_empty() ? edited_target(p_machine) : p_machine->get_node_or_null(path);
		if (node && node->get_instance_id() == p_button.id &&
				action->get(SC_NAME("signal_name")) == Variant(SC_NAME("pressed"))) {
			heard.push_back(action->get(SC_NAME("event_name")));
		}
	}
	return heard;
}

/// A button whose press is to lead the machine on in its pause, as no other one does, and that stands still by then. p_paused:
/// the states that the machine is in meanwhile.
const Node *dead_button(const Node *p_machine, const Array &p_paused, Node *p_scene) {
	std::vector<std::pair<const Node *, PackedStringArray>> dead;
	PackedStringArray open_ways;
	for (const SceneButton &button : buttons_in(p_scene)) {
		Node *node = Object::cast_to<Node>(ObjectDB::get_instance(button.id));
		const PackedStringArray ways = ways_on(p_paused, heard_from(button, p_machine, p_paused));
		if (node && (button.runs_in_pause || p_machine->is_ancestor_of(node))) {
			open_ways.append_array(ways);
		} else if (node) {
			dead.emplace_back(node, ways);
		}
	}
	const auto found = std::find_if(dead.begin(), dead.end(), [&](const auto &p_dead) {
		const PackedStringArray &ways = p_dead.second;
		return std::any_of(begin(ways), end(ways), [&](const String &p_way) { return !open_ways.has(p_way); });
	});
	return found == dead.end() ? nullptr : found->first;
}

/// What actions have run on in a pause. For one that a variable names, that is the whole scene.
Array kept_running_by(const Array &p_machines, Node *p_scene) {
	Array kept;
	for (SCMachineBase *machine : live_in<SCMachineBase>(p_machines)) {
		const auto keep = [&](const char *p_kind, const StringName &p_setting) {
			for (const SCMachineAction *action : actions_in(states_of(design_of(machine)), p_kind)) {
				const NodePath path = action->get(p_setting);
				if (action->from_variables.has(p_setting)) {
					kept.push_back(p_scene);
				} else if (!path.is_empty()) {
					kept.push_back(machine->get_node_or_null(path));
				}
			}
		};
		keep("SCPauseGameAction", SC_NAME("keep_running_path"));
		keep("SCSetProcessModeAction", SC_NAME("node_path"));
	}
	return kept;
}

bool runs_in_pause(Node *p_button, const Array &p_kept) {
	if (runs_through_pause(p_button)) {
		return true;
	}
	for (const Node *kept : live_in<Node>(p_kept)) {
		if (is_at_or_under(p_button, kept)) {
			return true;
		}
	}
	for (const Node *above = p_button; above; above = above->get_parent()) {
		if (is_in_script("process_mode", above->get_script())) {
			return true;
		}
	}
	return false;
}

} // namespace

bool pauses_game(const Array &p_states) {
	const auto actions = actions_in(p_states, "SCPauseGameAction");
	return std::any_of(actions.begin(), actions.end(),
			[](const SCMachineAction *p_action) { return p_action->get(SC_NAME("what")) != Variant(RESUME); });
}

std::vector<SceneButton> find_buttons(Node *p_scene) {
	std::vector<SceneButton> buttons;
	Array nodes = p_scene->find_children("*", "BaseButton");
	nodes.push_front(p_scene);
	const Array machines = machines_in(p_scene), kept = kept_running_by(machines, p_scene);
	for (BaseButton *button : live_in<BaseButton>(nodes)) {
		buttons.push_back({button->get_instance_id(), runs_in_pause(button, kept), {}});
	}
	for (SCMachineBase *machine : live_in<SCMachineBase>(machines)) {
		const Node *target = edited_target(machine);
		for (SceneButton &button : buttons) {
			if (target && target->get_instance_id() == button.id) {
				button.sent[machine->get_instance_id()] = events_sent_in(states_of(design_of(machine)));
			}
		}
	}
	return buttons;
}

void add_pause_faults(const Node *p_machine, const Array &p_all_states, Node *p_scene, PackedStringArray &r_faults) {
	for (const SCMachineState *state : live_in<SCMachineState>(p_all_states)) {
		if (!p_scene || !pauses_game(Array::make(state))) {
			continue;
		}
		if (const Node *button = dead_button(p_machine, states_in_pause(p_all_states, state), p_scene)) {
			r_faults.push_back(vformat("%s: Pause Game stops %s as well, so nobody can press it. Pick it, or the menu "
									   "that it is in, under Keep Running Path.",
					state->state_name, name_of(button)));
		}
	}
}
