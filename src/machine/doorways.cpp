// Doorways: whoever arrives in one from another scene isn't sent back through it at once.
//
// He has to step out of it first. So a machine that would lead him on doesn't hear of him as he arrives.
#include "machine/doorways.h"

#include "common/addon_script.h"
#include "common/files.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/thresholds.h"
#include "design/lists.h"
#include "design/state.h"
#include "design/transition.h"
#include "sc_action.h"
#include "sc_machine.h"
#include "world/arrivals.h"

#include <algorithm>
#include <vector>

/// In seconds: the longest creak of a door that takes now longer and now shorter, and that he can step out of meanwhile. Grass is like
/// that. Any other door may creak for all of his first moments.
static constexpr double LONGEST_UNEVEN_CREAK = 0.9;

/// Whether chance says if it sends the event, or what the state does next.
static bool rolls_dice(const SCMachineAction *p_action, const StringName &p_event) {
	const Object *condition = p_action->is_class("SCCheckAction") ? live_object(p_action->get("condition")) : nullptr;
	return p_action->is_class("SCRandomNumberAction") ||
			((p_action->is_class("SCRandomEventAction") || (condition && condition->is_class("SCChanceCondition"))) &&
					p_action->events_sent().has(p_event));
}

/// All but those that are switched off.
static std::vector<const SCMachineAction *> working_actions(const SCMachineState *p_state) {
	std::vector<const SCMachineAction *> working;
	for (const SCMachineAction *action : live_in<SCMachineAction>(p_state->actions)) {
		if (!action->disabled) {
			working.push_back(action);
		}
	}
	return working;
}

static bool is_wait(const SCMachineAction *p_action) { return p_action->is_class("SCWaitAction"); }

/// As a robber does who calls out "Halt!". Whoever flees from him would be held again and again.
static bool holds_somebody(const SCMachineState *p_state) {
	for (const SCMachineAction *action : working_actions(p_state)) {
		if (action->is_class("SCEnableMachineAction") || action->is_class("SCPauseGameAction")) {
			return true;
		}
	}
	return false;
}

static bool can_be_left(const SCMachineState *p_state) {
	if (holds_somebody(p_state)) {
		return false;
	}
	for (const SCMachineTransition *way : live_in<SCMachineTransition>(p_state->transitions)) {
		if (way->event != SC_NAME("FINISHED")) {
			return true;
		}
	}
	return false;
}

SCLeadsOn how_it_leads_on(const SCMachineState *p_state, const StringName &p_event, bool p_has_waited) {
	SCLeadsOn how = SCLeadsOn::AT_ONCE;
	bool waits = false;
	for (const SCMachineAction *action : working_actions(p_state)) {
		waits |= is_wait(action);
		const bool is_late = p_has_waited || (waits && action->get_wait_for_previous());
		if (is_wait(action) && p_event == SC_NAME("FINISHED")) {
			const double extra = action->get("random_extra");
			const double creak = extra > 0 && can_be_left(p_state) ? LONGEST_UNEVEN_CREAK : FIRST_MOMENTS;
			if (extra + (double)action->get("seconds") > creak) {
				how = std::max(how, extra > 0 ? SCLeadsOn::BY_CHANCE : SCLeadsOn::AFTER_A_WHILE);
			}
		} else if (is_late && rolls_dice(action, p_event)) {
			how = SCLeadsOn::BY_CHANCE;
		}
	}
	return how;
}

static bool names_a_spot(const SCMachineAction *p_change_scene) {
	return !StringName(p_change_scene->get("arrive_at")).is_empty() ||
			!StringName(p_change_scene->get("arrive_at_variable")).is_empty();
}

static bool leads_where_he_came_from(const SCMachineAction *p_change_scene) {
	static SCAddonScript story_script("tallowmere_story.gd");
	Script *script = story_script.get();
	const Object *story = script ? live_object(script->get("now")) : nullptr;
	const Ref<Resource> scene = p_change_scene->get("scene");
	const String path = scene.is_valid() ? scene->get_path() : resource_path(p_change_scene->get("scene_path"));
	return story && path == String(story->get("came_from"));
}

namespace {

/// Looks whether a machine leads to another scene by itself, or behind a talk, which nobody wants to hear each time that he
/// arrives. A saved game already knows of the save point in which the player stood.
class WayOut {
	SCMachine *machine;
	const SCHowArrived arrival;
	/// Else only what a state sends at its end counts, and the answers to a talk.
	const bool by_any_event;
	const SCLeadsOn at_most;
	/// States that were looked at, also behind a wait.
	Array passed, passed_late;

	bool is_there(const SCMachineAction *p_action) const {
		if (!p_action->is_class("SCChangeSceneAction")) {
			return arrival == SCHowArrived::BY_LOAD && p_action->_saves_the_scene();
		}
		if (arrival == SCHowArrived::BACK && at_most != SCLeadsOn::AT_ONCE) {
			// In the grass, the next battle may come. But a lift has waited while he looked at his map.
			return names_a_spot(p_action) && !leads_where_he_came_from(p_action);
		}
		switch (at_most) {
			case SCLeadsOn::AT_ONCE: return true;
			case SCLeadsOn::AFTER_A_WHILE: return names_a_spot(p_action) || leads_where_he_came_from(p_action);
			default: return names_a_spot(p_action) && leads_where_he_came_from(p_action);
		}
	}

	bool leads_on(const SCMachineState *p_state, const StringName &p_event, bool p_has_waited) const {
		const SCLeadsOn how = how_it_leads_on(p_state, p_event, p_has_waited);
		// Whoever comes back to a robber who holds him, or to a long wait that he can't leave, would fight again and again.
		return how <= at_most ||
				(arrival == SCHowArrived::BACK &&
						(holds_somebody(p_state) || (how == SCLeadsOn::AFTER_A_WHILE && !can_be_left(p_state))));
	}

public:
	WayOut(SCMachine *p_machine, SCHowArrived p_arrival, bool p_by_any_event, SCLeadsOn p_at_most) :
			machine(p_machine), arrival(p_arrival), by_any_event(p_by_any_event), at_most(p_at_most) {}

	bool lies_behind(const Ref<SCMachineState> &p_state, bool p_has_waited = false) {
		Array &known = p_has_waited ? passed_late : passed;
		if (p_state.is_null() || known.has(p_state)) {
			return false;
		}
		known.push_back(p_state);
		bool waits = false;
		PackedStringArray ends = {SC_NAME("FINISHED")};
		for (const SCMachineAction *action : working_actions(p_state.ptr())) {
			if (is_there(action)) {
				return true;
			}
			if (action->_is_passed_over()) {
				ends.append_array(action->events_sent());
			}
			waits |= is_wait(action);
		}
		for (const SCMachineTransition *way : live_in<SCMachineTransition>(p_state->transitions)) {
			if ((by_any_event || ends.has(way->event)) && leads_on(p_state.ptr(), way->event, p_has_waited) &&
					lies_behind(machine->find_state(way->to_state),
							p_has_waited || (waits && way->event == SC_NAME("FINISHED")))) {
				return true;
			}
		}
		const Array inner = by_any_event ? (Array)p_state->inner_starts() : Array();
		return std::any_of(
				begin(inner), end(inner), [&](const Variant &p_inner) { return lies_behind(p_inner, p_has_waited); });
	}
};

} // namespace

bool SCMachine::would_send_back(SCMachineBase *p_machine, const Variant &p_who, const StringName &p_event) {
	SCMachine *machine = Object::cast_to<SCMachine>(p_machine);
	SCHowArrived arrival = arrival_of(p_who);
	if (arrival == SCHowArrived::NONE) {
		// The player's own machine hears of whatever lies where he arrives.
		arrival = arrival_of(machine);
	}
	if (!machine || arrival == SCHowArrived::NONE) {
		return false;
	}
	const bool is_any = p_event.is_empty();
	const Array states = machine->active_states();
	for (const SCLeadsOn at_most : {SCLeadsOn::AT_ONCE, SCLeadsOn::AFTER_A_WHILE, SCLeadsOn::BY_CHANCE}) {
		WayOut out(machine, arrival, is_any, at_most);
		for (SCMachineState *state : live_in<SCMachineState>(states)) {
			if (is_any && out.lies_behind(state)) {
				return true;
			}
			for (const SCMachineTransition *way : live_in<SCMachineTransition>(state->transitions)) {
				if (way->event == p_event && out.lies_behind(machine->find_state(way->to_state))) {
					return true;
				}
			}
		}
	}
	return false;
}
