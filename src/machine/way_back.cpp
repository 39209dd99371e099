// Where a machine comes back to that has led out of its scene itself.
//
// Its last state is the door that it went through. Coming back into that would lead out again, and beginning anew would lock
// the door whose key is used up. So it comes back to where it last waited until something from outside led it on: the player,
// a touch, another machine. On the way there it passes over states that ask the player something or lead away, those that it
// went through in a pause, and those that were only on the way, such as a door that creaks before the screen fades.
//
// But when it has left a state by a choice of its own, after waiting there, nothing further back is worth coming back to: the
// time that is up would be up again at once. Then it begins anew.
//
// Each place in the tree of runs remembers what stood in it, as far as no state comes twice: whoever enters a state again is
// back where he was.
#include "common/names.h"
#include "design/lists.h"
#include "machine/hold.h"
#include "sc_action.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/scene_tree.hpp>

#include <algorithm>
#include <utility>

/// Whoever leaves a state sooner hasn't waited there.
static constexpr double MOMENT = 0.1;

// ---- The way here ----

void SCMachineBase::send_event_led_by(SCLedBy p_by, const StringName &p_event_name, const Variant &p_data) {
	const Hold hold(this);
	const SCLedBy before = std::exchange(sent_by, p_by);
	send_event(p_event_name, p_data);
	sent_by = before;
}

/// p_event: empty when somebody has named the next state himself.
SCLedBy SCMachineBase::led_by(const StringName &p_event) {
	const SCLedBy said = std::exchange(sent_by, SCLedBy::SENDER);
	if (p_event == SC_NAME("FINISHED")) {
		return SCLedBy::ITS_END;
	}
	return said != SCLedBy::SENDER ? said : calling ? SCLedBy::OWN_CHOICE : SCLedBy::OUTSIDE;
}

/// Most machines neither lead out of a scene nor save it or pause the game.
bool SCMachineBase::needs_way_back() {
	if (!knows_way_back) {
		knows_way_back = std::any_of(states_by_name.begin(), states_by_name.end(), [](const auto &p_entry) {
			const Array &actions = p_entry.value->actions;
			return std::any_of(begin(actions), end(actions), [](const Variant &p_each) {
				const auto *action = Object::cast_to<SCMachineAction>(live_object(p_each));
				return action && (action->_is_passed_over() || action->_saves_the_scene());
			});
		});
	}
	return *knows_way_back;
}

/// Whoever enters a state again is back where he was.
static void forget_since(std::vector<SCFormerState> &r_former, uint32_t p_slot, const SCMachineState *p_state) {
	const auto same = std::find_if(r_former.begin(), r_former.end(), [&](const SCFormerState &p_each) {
		return p_each.slot == p_slot && p_each.states.front().state.ptr() == p_state;
	});
	r_former.erase(
			std::remove_if(same, r_former.end(), [&](const SCFormerState &p_each) { return p_each.slot == p_slot; }),
			r_former.end());
}

/// The run that stands there is about to be left.
void SCMachineBase::note_way_back(const Spot &p_spot, const SCMachineState *p_to, SCLedBy p_by) {
	SCRun *run = p_spot.run;
	if (!run || !needs_way_back()) {
		return;
	}
	std::vector<SCFormerState> &known = p_spot.parent ? p_spot.parent->former : former;
	forget_since(known, p_spot.slot, p_to);
	if (run->state.ptr() == p_to) {
		return;
	}
	SCFormerState left{p_spot.slot, SCFormerState::PASSED_OVER, {}};
	SCWayBack kept;
	const Found found = keep_if_fit(run, Array(), kept);
	const bool has_waited = machine_time() - run->enter_time >= MOMENT;
	if (is_inside_tree() && get_tree()->is_paused()) {
		left.worth = SCFormerState::LEFT_IN_PAUSE;
	} else if (found == Found::NOWHERE || (found == Found::HERE && p_by == SCLedBy::OWN_CHOICE && has_waited)) {
		left.worth = SCFormerState::NO_WAY_BACK;
	} else if (found == Found::HERE && p_by == SCLedBy::OUTSIDE) {
		left.worth = SCFormerState::REST;
	}
	left.states = std::move(kept.states);
	if (left.states.empty()) {
		left.states.emplace_back().state = run->state;
	}
	for (SCKeptState &each : left.states) {
		each.run = nullptr;
	}
	known.push_back(std::move(left));
}

// ---- The way back ----

static bool is_passed_over(const SCRun *p_run) {
	const std::vector<SCActionFacts> &facts = p_run->list->actions;
	return std::any_of(facts.begin(), facts.end(),
			[](const SCActionFacts &p_each) { return p_each.is_passed_over && !p_each.is_off(); });
}

/// Adds the run with all inside, unless nobody is to come back to it.
SCMachineBase::Found SCMachineBase::keep_if_fit(SCRun *p_run, const Array &p_menus, SCWayBack &r_back) {
	if (is_passed_over(p_run) || p_menus.has(p_run->state)) {
		return Found::FURTHER_BACK;
	}
	const size_t kept_before = r_back.states.size();
	r_back.states.push_back(p_run->kept());
	for (SCRun *child : p_run->children) {
		if (!child || !child->alive) {
			continue;
		}
		const size_t kept_beside = r_back.states.size();
		if (const Found found = find_way_back(child, p_run->former, p_menus, r_back); found != Found::HERE) {
			// A region that saves the game by itself, once a minute, begins anew, but what runs beside it doesn't.
			if (p_run->children.size() > 1 && calling && calling->is_within(child) && p_menus.has(calling->state)) {
				r_back.states.resize(kept_beside);
				continue;
			}
			r_back.states.resize(kept_before);
			return found;
		}
	}
	return Found::HERE;
}

/// Adds the run, or what stood in its place before.
SCMachineBase::Found SCMachineBase::find_way_back(
		SCRun *p_run, const std::vector<SCFormerState> &p_former, const Array &p_menus, SCWayBack &r_back) {
	std::vector<const SCFormerState *> here;
	bool is_in_menu = false;
	for (const SCFormerState &each : p_former) {
		if (each.slot == p_run->parent_slot) {
			// Whatever came after that was done in the menu.
			is_in_menu |= std::any_of(each.states.begin(), each.states.end(),
					[&](const SCKeptState &p_state) { return p_menus.has(p_state.state); });
			if (is_in_menu) {
				break;
			}
			here.push_back(&each);
		}
	}
	const auto note_way_there = [&] {
		for (const SCFormerState *each : here) {
			for (const SCKeptState &state : each->states) {
				r_back.led_there.push_back(state.state);
			}
		}
	};
	if (!is_in_menu && (here.empty() || here.back()->worth != SCFormerState::LEFT_IN_PAUSE)) {
		if (const Found found = keep_if_fit(p_run, p_menus, r_back); found != Found::FURTHER_BACK) {
			note_way_there();
			return found;
		}
	}
	for (; !here.empty(); here.pop_back()) {
		const SCFormerState &before = *here.back();
		if (before.worth == SCFormerState::REST) {
			note_way_there();
			r_back.states.insert(r_back.states.end(), before.states.begin(), before.states.end());
			return Found::HERE;
		}
		if (before.worth == SCFormerState::NO_WAY_BACK) {
			return Found::NOWHERE;
		}
	}
	return Found::FURTHER_BACK;
}

/// Whether the end of what the run is just doing leads on from its state.
static bool goes_on_when_done(const SCRun *p_run) {
	PackedStringArray sent;
	for (size_t i = 0; i < p_run->actions.size(); i++) {
		const SCMachineAction *action = p_run->list->actions[i].action;
		if (action && p_run->actions[i].entered && !p_run->actions[i].finished) {
			sent.append_array(action->events_sent());
		}
	}
	const std::vector<SCStateFacts::Transition> &ways = p_run->facts->transitions;
	return p_run->facts->hears_finished ||
			std::any_of(ways.begin(), ways.end(), [&](const auto &p_way) { return sent.has(p_way.event); });
}

Dictionary SCMachineBase::_core_doing_on_return(const Array &p_menus) {
	arrive();
	SCWayBack back;
	Array passed_over = p_menus;
	// It saves the game here and then leaves, or goes on: it did so then, and whoever loads that game isn't to see it again.
	if (calling && goes_on_when_done(calling)) {
		passed_over = p_menus.duplicate();
		passed_over.push_back(calling->state);
	}
	if (!root || find_way_back(root, former, passed_over, back) != Found::HERE) {
		return Dictionary();
	}
	Dictionary doing = doing_in(back);
	Array led_there;
	for (const Ref<SCMachineState> &state : back.led_there) {
		led_there.push_back(state->state_name);
	}
	for (const SCKeptState &each : back.states) {
		led_there.push_back(each.state->state_name);
	}
	doing["led_there"] = led_there;
	Dictionary actions = doing.get("actions", Dictionary());
	if (calling && !actions.has(calling->state->state_name)) {
		// A region that begins with the saving isn't to wait for its end.
		actions[calling->state->state_name] = String("-").repeat((int)calling->actions.size());
		doing["actions"] = actions;
	}
	return doing;
}

// ---- For the record of a scene ----

/// By the state that they lie in, an empty name for the outermost.
Dictionary SCMachineBase::noted_ways() {
	Dictionary ways;
	const auto note = [&ways](const StringName &p_around, const std::vector<SCFormerState> &p_former) {
		Array rows;
		for (const SCFormerState &each : p_former) {
			Array states;
			for (const SCKeptState &state : each.states) {
				states.push_back(
						Array::make(state.state->state_name, String(state.actions.c_str()), state.is_innermost));
			}
			rows.push_back(Array::make(each.slot, (int)each.worth, states));
		}
		if (!rows.is_empty()) {
			ways[p_around] = rows;
		}
	};
	note(StringName(), former);
	for (const SCRun *run : live_runs()) {
		note(run->state->state_name, run->former);
	}
	return ways;
}

/// Players may have changed the file, and the game may have other states by now.
void SCMachineBase::go_on_knowing_ways(const Dictionary &p_ways) {
	const auto take = [&](const StringName &p_around, std::vector<SCFormerState> &r_former) {
		r_former.clear();
		for (const Variant &row : Array(p_ways.get(p_around, Array()))) {
			const Array parts = row;
			if (parts.size() != 3) {
				continue;
			}
			SCFormerState each{(uint32_t)(int64_t)parts[0], (SCFormerState::Worth)(int)parts[1], {}};
			const Array states = parts[2];
			bool is_known = !states.is_empty();
			for (const Variant &state : states) {
				const Array about = state;
				const Ref<SCMachineState> known(about.size() == 3 ? named_state(about[0]) : nullptr);
				is_known &= known.is_valid();
				if (is_known) {
					each.states.push_back({known, String(about[1]).utf8().get_data(), 0, about[2], nullptr});
				}
			}
			if (is_known) {
				r_former.push_back(std::move(each));
			}
		}
	};
	take(StringName(), former);
	for (SCRun *run : live_runs()) {
		take(run->state->state_name, run->former);
		forget_since(run->parent ? run->parent->former : former, run->parent_slot, run->state.ptr());
	}
}
