// See the header.
#include "design/faults.h"

#include "common/names.h"
#include "common/values.h"
#include "common/words.h"
#include "design/lists.h"
#include "design/neighbours.h"
#include "design/transition.h"
#include "design/variable.h"
#include "sc_action.h"
#include "sc_condition.h"

#include <algorithm>
#include <array>
#include <map>

// ---- Transitions ----

static String never_taken(const SCMachineState *p_state, const String &p_transition, const String &p_why) {
	return vformat("%s: the transition \"%s\" is never taken, as %s.", p_state->state_name, p_transition, p_why);
}

String words_for_no_target(const SCMachineState *p_state, const StringName &p_event, const StringName &p_to_state) {
	return never_taken(p_state, SCMachineTransition::in_words(p_event, p_to_state),
			p_to_state.is_empty() ? "its To State is empty" : "no state has that name");
}

bool leads_to(const SCMachineState *p_from, const StringName &p_to, const StringName &p_event) {
	const Array transitions = p_from->transitions;
	return std::any_of(begin(transitions), end(transitions), [&](const Variant &p_transition) {
		const auto *transition = Object::cast_to<SCMachineTransition>(live_object(p_transition));
		return transition && transition->to_state == p_to && (p_event.is_empty() || transition->event == p_event);
	});
}

/// Where a state around begins, on the way to this one: the first state that doesn't run while this one does.
static const SCMachineState *first_state_in(const SCMachineState *p_around, const SCMachineState *p_state) {
	std::vector<const SCMachineState *> passed;
	const SCMachineState *first = p_around;
	for (int slot = first->inner_slot_of(p_state); slot >= 0; slot = first->inner_slot_of(p_state)) {
		// A design may nest a state in itself.
		if (std::find(passed.begin(), passed.end(), first) != passed.end()) {
			break;
		}
		passed.push_back(first);
		first = Object::cast_to<SCMachineState>(live_object(first->inner_starts()[slot]));
	}
	return first;
}

String words_for_state_around(
		const SCMachineState *p_state, const StringName &p_event, const SCMachineState *p_target) {
	if (p_target == p_state || p_target->inner_slot_of(p_state) < 0 ||
			leads_to(p_target, p_target->state_name, p_event)) {
		return String();
	}
	// It was meant for the end of the work, and that comes.
	if (p_event == SCMachineTransition::finished_event() && p_state->is_end_state && p_target->waits_for_finish()) {
		return String();
	}
	const String around = p_target->state_name;
	return never_taken(p_state, SCMachineTransition::in_words(p_event, around),
				   vformat("%s is inside of %s, which runs already", p_state->state_name, around)) +
			vformat(" Lead to %s instead. To begin all of %s anew, lead to a state beside it whose FINISHED leads "
					"back.",
					first_state_in(p_target, p_state)->state_name, around);
}

// ---- What never ends ----

bool never_finishes(const SCMachineAction *p_action) { return !p_action->holds_its_state().is_empty(); }

static Array inner_states_of(const SCMachineState *p_state) {
	if (p_state->parallel_states.is_empty()) {
		return p_state->sub_states;
	}
	Array inner;
	for (const SCMachineParallelState *region : live_in<SCMachineParallelState>(p_state->parallel_states)) {
		inner.append_array(region->states);
	}
	return inner;
}

static bool leads_into(const SCMachineState *p_from, const Array &p_states, const StringName &p_event = StringName()) {
	return std::any_of(begin(p_states), end(p_states), [&](const Variant &p_each) {
		const auto *state = Object::cast_to<SCMachineState>(live_object(p_each));
		return state && leads_to(p_from, state->state_name, p_event);
	});
}

/// Why states that run one after the other never end the work around them, and what to do; empty when one does.
static String why_without_end(const Array &p_states, const String &p_in_words) {
	bool go_round = !p_states.is_empty();
	for (const SCMachineState *state : live_in<SCMachineState>(p_states)) {
		// Its own FINISHED comes first, and may lead on among them.
		if (state->is_end_state && !leads_into(state, p_states, SCMachineTransition::finished_event())) {
			return String();
		}
		go_round = go_round && leads_into(state, p_states);
	}
	return go_round
			? vformat("%s go round. Let a state inside lead out, or for a time limit, take Check with a Timeout "
					  "condition",
					  p_in_words)
			: vformat("none of %s is an end state. Tick Is End State for the last one", p_in_words);
}

static String why_without_end(const SCMachineState *p_state) {
	for (const SCMachineParallelState *region : live_in<SCMachineParallelState>(p_state->parallel_states)) {
		const String why = why_without_end(region->states, vformat("the states of %s", region->parallel_name));
		if (!why.is_empty()) {
			return why;
		}
	}
	return p_state->parallel_states.is_empty() && !p_state->sub_states.is_empty()
			? why_without_end(p_state->sub_states, "its Sub States")
			: String();
}

static bool is_left_by_check(const SCMachineState *p_state, const StringName &p_to) {
	for (const SCMachineAction *action : live_in<SCMachineAction>(p_state->actions)) {
		const bool checks = !action->disabled && action->is_class("SCCheckAction");
		for (const String &event : checks ? action->events_sent() : PackedStringArray()) {
			if (leads_to(p_state, p_to, event)) {
				return true;
			}
		}
	}
	return false;
}

/// Whether one of them leads there when it finishes, or an end state on any event, and none is without a way on.
static bool is_left_from_inside(const Array &p_inner_states, const StringName &p_to) {
	bool is_left = false;
	for (const SCMachineState *inner : live_in<SCMachineState>(p_inner_states)) {
		if (inner->transitions.is_empty()) {
			return false;
		}
		is_left |= leads_to(inner, p_to, inner->is_end_state ? StringName() : SCMachineTransition::finished_event());
	}
	return is_left;
}

/// Whether the state is left by FINISHED alone. One with others inside may have another way to the same place.
static bool needs_finish(const SCMachineState *p_state) {
	const Array inner_states = inner_states_of(p_state);
	const Array transitions = p_state->transitions;
	return std::any_of(begin(transitions), end(transitions), [&](const Variant &p_each) {
		const auto *transition = Object::cast_to<SCMachineTransition>(live_object(p_each));
		return transition && transition->event == SCMachineTransition::finished_event() &&
				(inner_states.is_empty() ||
						(!is_left_by_check(p_state, transition->to_state) &&
								!is_left_from_inside(inner_states, transition->to_state)));
	});
}

/// For an action that waits for one that never finishes.
static String how_to_start(const SCMachineAction *p_action, const SCMachineAction *p_endless) {
	constexpr int EVENTS = 2;
	if (!p_endless->repeats()) {
		return "Untick Wait For Previous";
	}
	const String endless = title_of(p_endless), waiting = title_of(p_action);
	// Set to Once, what waits for something would be done before that comes.
	return Array(SCMachineAction::naming_settings(p_endless)[EVENTS]).is_empty()
			? vformat("Untick Wait For Previous, or set the Run Mode of %s to Once", endless)
			: vformat("Let an event of %s lead to a state with %s, or untick Wait For Previous to start it at once",
					  endless, waiting);
}

static String words_for_no_start(const SCMachineState *p_state) {
	const SCMachineAction *above = nullptr;
	for (const SCMachineAction *action : live_in<SCMachineAction>(p_state->actions)) {
		if (action->disabled) {
			continue;
		}
		if (above && action->wait_for_previous && never_finishes(above)) {
			return vformat("%s: %s never starts, as it waits for %s, which never finishes. %s.", p_state->state_name,
					title_of(action), title_of(above), how_to_start(action, above));
		}
		above = action;
	}
	return String();
}

static String words_for_no_finish(const SCMachineState *p_state) {
	const SCMachineAction *endless = nullptr;
	for (const SCMachineAction *action : live_in<SCMachineAction>(p_state->actions)) {
		if (action->disabled) {
			continue;
		}
		// Any action can send it as an event.
		if (action->events_sent().has(SCMachineTransition::finished_event())) {
			return String();
		}
		if (!endless && never_finishes(action)) {
			endless = action;
		}
	}
	String why = why_without_end(p_state);
	if (why.is_empty() && endless) {
		why = vformat("its action %s never finishes. %s", title_of(endless),
				inner_states_of(p_state).is_empty()
						? endless->holds_its_state()
						: vformat("Leave %s on an event of Check with a Sub State Finished condition instead",
								  p_state->state_name));
	}
	return why.is_empty() ? why : vformat("%s never sends FINISHED, as %s.", p_state->state_name, why);
}

String words_for_vain_wait(const SCMachineState *p_state, const SCMachineState *p_around) {
	const String no_start = words_for_no_start(p_state);
	if (!no_start.is_empty()) {
		return no_start;
	}
	const bool is_awaited = needs_finish(p_state) || (p_state->is_end_state && p_around && needs_finish(p_around));
	return is_awaited ? words_for_no_finish(p_state) : String();
}

bool are_active_together(const Array &p_all_states, const SCMachineState *p_a, const SCMachineState *p_b) {
	if (p_a->contains(p_b) || p_b->contains(p_a)) {
		return true;
	}
	for (const SCMachineState *around : live_in<SCMachineState>(p_all_states)) {
		const int a = around->inner_slot_of(p_a), b = around->inner_slot_of(p_b);
		if (a != b && a >= 0 && b >= 0) {
			return true;
		}
	}
	return false;
}

// ---- Variables ----

PackedStringArray variables_filled_in(const Array &p_all_states) {
	PackedStringArray names;
	for (const SCMachineState *state : live_in<SCMachineState>(p_all_states)) {
		for (const SCMachineAction *action : live_in<SCMachineAction>(state->actions)) {
			names.append_array(action->variables_written());
			// Lists and tables are made by the actions that work on them.
			names.append_array(SCMachineAction::names_held_in(
					action, Array::make(SC_NAME("list_variable"), SC_NAME("table_variable"))));
			// Run Template takes them back from the other one.
			names.append_array(action->get(SC_NAME("shared_variables")));
		}
		for (const SCMachineTransition *transition : live_in<SCMachineTransition>(state->transitions)) {
			names.push_back(transition->store_data_in);
		}
	}
	return names;
}

/// Whoever adds a shared variable and forgets Is Global gets one that is empty and stays so. One that is meant to be the
/// machine's own starts with something, or somebody fills it.
static bool stays_empty(
		const SCMachineVariable *p_variable, const Array &p_all_states, const Object *p_design, Node *p_scene) {
	const bool starts_empty = !is_truthy(p_variable->default_value) && p_variable->starting_node.is_empty() &&
			p_variable->starts == SCMachineVariable::AT_ITS_STARTING_VALUE;
	return starts_empty && !variables_filled_in(p_all_states).has(p_variable->name) &&
			!may_be_set_from_outside(p_variable->name, p_scene, p_design);
}

void add_unshared_faults(const Array &p_all_states, const Array &p_variables, const Object *p_design, Node *p_scene,
		PackedStringArray &r_faults) {
	PackedStringArray wanted;
	for (const String &name : names_shared_in(p_scene)) {
		const SCMachineVariable *own = SCMachineVariable::find_in(p_variables, name);
		if (!own || (!own->is_global && stays_empty(own, p_all_states, p_design, p_scene))) {
			wanted.push_back(name);
		}
	}
	if (wanted.is_empty()) {
		return;
	}
	for (const SCMachineState *state : live_in<SCMachineState>(p_all_states)) {
		for (const SCMachineAction *action : live_in<SCMachineAction>(state->actions)) {
			PackedStringArray used = action->variables_written();
			used.append_array(action->variables_read());
			// A whole text out of a variable takes the place of the typed one.
			if (StringName(action->get(SC_NAME("text_variable"))).is_empty()) {
				used.append_array(SCMachineAction::names_in(action->get(SC_NAME("text"))));
			}
			for (const String &name : used) {
				if (wanted.erase(name)) {
					const String why = SCMachineVariable::find_in(p_variables, name)
							? String("Is Global isn't ticked for it. Tick that in its Variables.")
							: vformat("its Variables don't name it. Add %s to them, and tick Is Global.", name);
					r_faults.push_back(vformat("%s: %s uses %s, which other machines of this scene share. This one has "
											   "a %s of its own, as %s",
							state->state_name, title_of(action), name, name, why));
				}
			}
		}
	}
}

void add_unknown_faults(const Array &p_all_states, const Array &p_variables, const PackedStringArray &p_others,
		PackedStringArray &r_faults) {
	for (const SCMachineState *state : live_in<SCMachineState>(p_all_states)) {
		for (const SCMachineAction *action : live_in<SCMachineAction>(state->actions)) {
			const SCMachineCondition *condition =
					Object::cast_to<SCMachineCondition>(live_object(action->get(SC_NAME("condition"))));
			const bool asks = condition && !action->disabled;
			for (const String &name : asks ? condition->variables_read() : PackedStringArray()) {
				if (!SCMachineVariable::find_in(p_variables, name) && !p_others.has(name)) {
					r_faults.push_back(
							vformat("%s: %s asks for %s, which this machine neither declares nor writes. %s, or pick "
									"another variable.",
									state->state_name, title_of(action), name, how_to_declare(name)));
				}
			}
		}
	}
}

// ---- The first state ----

void add_first_state_faults(const Array &p_listed, const SCMachineState *p_first, PackedStringArray &r_faults) {
	const bool is_blank = p_first && p_first->actions.is_empty() && p_first->transitions.is_empty() &&
			p_first->inner_starts().is_empty();
	const bool is_listed = std::any_of(begin(p_listed), end(p_listed), [p_first](const Variant &p_each) {
		const SCMachineState *state = Object::cast_to<SCMachineState>(live_object(p_each));
		return state && state->contains(p_first);
	});
	if (is_blank && !is_listed) {
		r_faults.push_back(
				vformat("This machine starts in %s, which does nothing and leads nowhere. %s from the list onto "
						"Initial State.",
						p_first->state_name,
						p_listed.is_empty() ? "Make its states under States, and drag the first one"
											: "Drag the state that it should start in"));
	}
}

// ---- All together ----

static bool leads_to_no_scene(const SCMachineAction *p_action) {
	constexpr int ANOTHER_SCENE = 0;
	if (p_action->disabled || !p_action->is_class("SCChangeSceneAction") ||
			p_action->get(SC_NAME("go_to")) != Variant(ANOTHER_SCENE)) {
		return false;
	}
	const std::array<StringName, 3> settings = {SC_NAME("scene"), SC_NAME("scene_path"), SC_NAME("path_variable")};
	return std::none_of(settings.begin(), settings.end(), [p_action](const StringName &p_setting) {
		return is_truthy(p_action->get(p_setting)) || p_action->from_variables.has(p_setting);
	});
}

PackedStringArray faults_in(const Array &p_all_states, const SCMachineState *p_first, const Array &p_variables) {
	PackedStringArray faults;
	std::map<StringName, int> variables;
	for (const SCMachineVariable *variable : live_in<SCMachineVariable>(p_variables)) {
		if (++variables[variable->name] == 2) {
			faults.push_back(
					vformat("Several variables are called %s, and the machine has one value for them all. Give "
							"each a name of its own.",
							variable->name));
		}
	}
	std::map<StringName, std::vector<const SCMachineState *>> called;
	std::map<const SCMachineState *, const SCMachineState *> around;
	for (const SCMachineState *state : live_in<SCMachineState>(p_all_states)) {
		const Array inner_states = inner_states_of(state);
		for (const SCMachineState *inner : live_in<SCMachineState>(inner_states)) {
			around.emplace(inner, state);
		}
		called[state->state_name].push_back(state);
		if (called[state->state_name].size() == 2) {
			faults.push_back(vformat("Several states are called %s, and transitions lead to the first of them. Give "
									 "each a name of its own.",
					state->state_name));
		}
	}
	if (called.empty()) {
		faults.push_back("This machine has no states, so it does nothing. Make a template under Template, and add "
						 "elements to its States.");
	} else if (!p_first) {
		faults.push_back("This machine has no Initial State, so it does nothing. Drag the state it starts in from the "
						 "list onto Initial State.");
	}
	for (const SCMachineState *state : live_in<SCMachineState>(p_all_states)) {
		if (!state->sub_states.is_empty() && !state->parallel_states.is_empty()) {
			faults.push_back(
					vformat("%s: its Sub States never run, since it has Parallel States. Put them into one more "
							"parallel state.",
							state->state_name));
		}
		for (const SCMachineTransition *transition : live_in<SCMachineTransition>(state->transitions)) {
			if (transition->event.is_empty()) {
				faults.push_back(never_taken(state,
						SCMachineTransition::in_words(transition->event, transition->to_state), "its Event is empty"));
			} else if (!called.contains(transition->to_state) || transition->to_state.is_empty()) {
				faults.push_back(words_for_no_target(state, transition->event, transition->to_state));
			} else if (const String words =
							   words_for_state_around(state, transition->event, called[transition->to_state].front());
					   !words.is_empty()) {
				faults.push_back(words);
			}
		}
		for (const SCMachineAction *action : live_in<SCMachineAction>(state->actions)) {
			if (action->get_class() == SC_NAME("SCMachineAction") && !live_object(action->get_script())) {
				faults.push_back(vformat("%s: an SCMachineAction by itself does nothing and never finishes. Put one of "
										 "the actions below it in the list in its place, or delete it.",
						state->state_name));
			}
			if (leads_to_no_scene(action)) {
				faults.push_back(vformat("%s: %s has no scene to go to. Pick one under Scene Path.", state->state_name,
						title_of(action)));
			}
		}
		if (const String words = words_for_vain_wait(state, around[state]); !words.is_empty()) {
			faults.push_back(words);
		}
	}
	add_loop_faults(p_all_states, faults);
	return faults;
}
