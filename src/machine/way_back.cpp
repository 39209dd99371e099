// Where a machine comes back to that leads out of its scene, or has paused the game.
//
// Its last state is the door that it went through. Coming back into that would lead out again, and beginning anew would
// lock the door whose key is used up. So it comes back to the state from which others last led it on: the player, a
// touch, another machine, or what a Check found. Whatever followed by itself, such as a door that creaks before the
// screen fades, is still to come then. If others never led it on, it begins anew; so it does when its time was up,
// which would be up again at once. And after a death it stays as it is.
//
// No machine comes back into a pause or an open menu, nor into a state that asks the player something.
//
// The way on FINISHED behind a state that leads out says where the machine is found else. It is taken at once, unless
// it leads back to where the machine has come through: a page that adds up the results does that when the player comes
// back to it, and not twice on this visit. When he won't come back, the way is taken before the scene goes.
//
// The machine that saves the game doesn't come back like this: it goes on behind the save. But when the way on from
// there ends the game, the saved game is to do that no more than a scene that was left. So each run knows the game that
// was saved on the way to it, until others lead it on or the player has made a choice: then a story goes on that may be
// told again. In a scene without a player, the machine also comes back into a talk or a choice.
//
// Each place in the tree of runs remembers what stood in it, as far as no state comes twice: a machine that enters a
// state again is back where it was.
#include "common/helper_of.h"
#include "common/ids.h"
#include "common/names.h"
#include "design/lists.h"
#include "machine/doorways.h"
#include "machine/hold.h"
#include "sc_action.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"
#include "world/arrivals.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <algorithm>
#include <utility>

/// Looks for the states that a machine comes back to.
class SCMachineBase::WaySearch : public SCWayBack {
	SCMachineBase &machine;
	/// The states that have opened what is shut then.
	const Array menus;

	void note_way_there(const SCFormerState &p_former);
	bool find_way_on(const SCRun *p_run, const std::vector<SCFormerState> &p_former);

public:
	explicit WaySearch(SCMachineBase *p_machine, const Array &p_menus = Array()) :
			machine(*p_machine), menus(p_menus) {}

	bool keep_if_fit(SCRun *p_run);
	bool find(SCRun *p_run, const std::vector<SCFormerState> &p_former);
	void keep_back_to(const SCMachineState *p_state, SCRun *p_run, const std::vector<SCFormerState> &p_former);
};

// ---- The way here ----

void SCMachineBase::send_event_led_by(SCLedBy p_by, const StringName &p_event_name, const Variant &p_data) {
	const Hold hold(this);
	const SCLedBy before = std::exchange(sent_by, p_by);
	send_event(p_event_name, p_data);
	sent_by = before;
}

/// A talk, or a choice.
static bool asks_the_player(const SCActionFacts &p_action) {
	return p_action.is_passed_over && !p_action.is_off() && !p_action.action->finishes_as_it_starts();
}

/// A question that isn't over yet was answered by the player just now, or it is too late for that.
static void note_question(const SCRun &p_run, SCWayHere &r_way_here) {
	for (size_t i = 0; i < p_run.actions.size() && r_way_here.save_number; i++) {
		if (p_run.actions[i].entered && asks_the_player(p_run.list->actions[i])) {
			r_way_here.save_number = p_run.actions[i].finished ? r_way_here.save_number : 0;
		}
	}
}

/// As from the script of a hero who begins anew elsewhere, and may die once more.
bool SCMachineBase::hears_of_anothers_death() {
	const std::vector<SCRun *> live = runs.live();
	return std::any_of(live.begin(), live.end(), [this](const SCRun *p_run) {
		return std::any_of(
				p_run->list->actions.begin(), p_run->list->actions.end(), [this](const SCActionFacts &p_each) {
					return p_each.action && !p_each.is_off() && p_each.action->_tells_of_anothers_death(this);
				});
	});
}

/// p_event: empty when the next state was named without one. p_run: where the event is heard. p_data: what it carries, such
/// as who was touched. Whether the player or the game was it is told elsewhere, by the design: see tallowmere_led_by.gd.
SCWayHere SCMachineBase::led_by(const StringName &p_event, const SCRun *p_run, const Variant &p_data) {
	const SCLedBy said = std::exchange(sent_by, SCLedBy::SENDER);
	const SCRun *teller = Telling::now && &Telling::now->machine != this ? Telling::now->machine.calling : nullptr;
	const bool is_answer = teller && teller->way_here.asked_by == get_instance_id();
	SCWayHere way_here;
	if (said == SCLedBy::ITS_END || said == SCLedBy::USED_UP || p_event == SC_NAME("FINISHED") || is_answer ||
			(said == SCLedBy::SENDER && calling)) {
		if (const SCRun *before = calling && calling->is_alive() ? calling : p_run) {
			way_here = before->way_here;
			note_question(*before, way_here);
			way_here.is_by_arrival &= !is_answer || teller->way_here.is_by_arrival;
			const bool has_waited = before->place_in_time != way_here.since;
			way_here.is_late |= way_here.is_by_arrival &&
					how_it_leads_on(before->state.ptr(), p_event, has_waited) != SCLeadsOn::AT_ONCE;
		}
		way_here.by = said == SCLedBy::USED_UP ? said : SCLedBy::ITS_END;
	} else {
		if (teller) {
			way_here = {SCLedBy::OTHERS, teller->way_here.save_number, Telling::now->machine.get_instance_id(),
					teller->way_here.since};
			way_here.is_by_arrival = teller->way_here.is_by_arrival;
			way_here.is_late = teller->way_here.is_late;
		}
		way_here.is_by_arrival |= is_touch_of_arrival(this, p_data);
		const SCMachineState *from = p_run ? p_run->state.ptr() : current_state;
		way_here.from = from ? (uint64_t)from->get_instance_id() : 0;
		way_here.since = SCMachineShared::get().runs_made + 1;
	}
	if (p_event == SC_NAME("DIED") && !hears_of_anothers_death()) {
		way_here.by = SCLedBy::DEATH;
		way_here.is_by_arrival = false;
	}
	return way_here;
}

/// Most machines neither lead out of a scene nor save it or pause the game.
bool SCMachineBase::needs_way_back() {
	if (!knows_way_back) {
		knows_way_back = std::any_of(states_by_name.begin(), states_by_name.end(), [](const auto &p_entry) {
			const Array &actions = p_entry.value->actions;
			return std::any_of(begin(actions), end(actions), [](const Variant &p_each) {
				const auto *action = Object::cast_to<SCMachineAction>(live_object(p_each));
				return action &&
						(action->_is_passed_over() || action->_saves_the_scene() || action->_loads_the_scene());
			});
		});
	}
	return *knows_way_back;
}

static auto find_former(auto &r_former, uint32_t p_slot, const SCMachineState *p_state) {
	return std::find_if(r_former.begin(), r_former.end(), [&](const SCFormerState &p_each) {
		return p_each.slot == p_slot && p_each.states.front().state.ptr() == p_state;
	});
}

/// A machine that enters a state again is back where it was. False when it hasn't been there.
static bool forget_since(std::vector<SCFormerState> &r_former, uint32_t p_slot, const SCMachineState *p_state) {
	const auto same = find_former(r_former, p_slot, p_state);
	const bool is_back = same != r_former.end();
	r_former.erase(
			std::remove_if(same, r_former.end(), [&](const SCFormerState &p_each) { return p_each.slot == p_slot; }),
			r_former.end());
	return is_back;
}

/// A run with a question is kept as it is now, but for the question. Of all others only the state is known.
static SCKeptState kept_to_ask_again(SCRun *p_run) {
	const std::vector<SCActionFacts> &facts = p_run->list->actions;
	SCKeptState kept;
	if (std::any_of(facts.begin(), facts.end(), asks_the_player)) {
		kept = p_run->kept();
		for (size_t i = 0; i < facts.size(); i++) {
			kept.actions[i] = asks_the_player(facts[i]) ? SCKeptState::NOT_BEGUN : kept.actions[i];
		}
	}
	kept.state = p_run->state;
	return kept;
}

static bool has_a_question(const SCFormerState &p_former) {
	return p_former.left != SCFormerState::BY_OTHERS && p_former.left != SCFormerState::IN_PAUSE &&
			std::any_of(p_former.states.begin(), p_former.states.end(),
					[](const SCKeptState &p_each) { return !p_each.actions.empty(); });
}

/// The run that stands there is about to be left.
void SCMachineBase::note_way_back(const Spot &p_spot, const SCMachineState *p_to, SCLedBy p_by) {
	SCRun *run = p_spot.run;
	if (!run || !needs_way_back()) {
		return;
	}
	std::vector<SCFormerState> &known = p_spot.parent ? p_spot.parent->former : former;
	if (forget_since(known, p_spot.slot, p_to) || run->state.ptr() == p_to) {
		return;
	}
	WaySearch kept(this);
	SCFormerState::Left how = SCFormerState::BY_ITSELF;
	if (is_inside_tree() && get_tree()->is_paused()) {
		how = SCFormerState::IN_PAUSE;
	} else if (p_by == SCLedBy::DEATH) {
		how = SCFormerState::BY_DEATH;
	} else if (p_by == SCLedBy::USED_UP) {
		how = SCFormerState::USED_UP;
	} else if (p_by == SCLedBy::OTHERS && kept.keep_if_fit(run)) {
		how = SCFormerState::BY_OTHERS;
	}
	if (how != SCFormerState::BY_OTHERS) {
		kept.states.clear();
		for (SCRun *each : runs.live()) {
			if (each->is_within(run)) {
				kept.states.push_back(kept_to_ask_again(each));
			}
		}
	}
	for (SCKeptState &each : kept.states) {
		each.run = nullptr;
	}
	known.push_back({p_spot.slot, how, std::move(kept.states)});
}

// ---- The way back ----

static bool is_passed_over(const SCRun *p_run) {
	const std::vector<SCActionFacts> &facts = p_run->list->actions;
	return p_run->turns_back || std::any_of(facts.begin(), facts.end(), [](const SCActionFacts &p_each) {
		return p_each.is_passed_over && !p_each.is_off();
	});
}

/// Adds the run with all inside, unless the machine isn't to come back to it.
bool SCMachineBase::WaySearch::keep_if_fit(SCRun *p_run) {
	if (is_passed_over(p_run) || menus.has(p_run->state)) {
		return false;
	}
	const size_t kept_before = states.size();
	states.push_back(p_run->kept());
	for (SCRun *child : p_run->get_children()) {
		const size_t kept_beside = states.size();
		if (!child || !child->is_alive() || find(child, p_run->former)) {
			continue;
		}
		if (p_run->get_children().size() == 1) {
			states.resize(kept_before);
			return false;
		}
		// Its region begins anew, but what runs beside it doesn't.
		states.resize(kept_beside);
	}
	return true;
}

void SCMachineBase::WaySearch::note_way_there(const SCFormerState &p_former) {
	for (const SCKeptState &each : p_former.states) {
		led_there.push_back(each.state);
	}
}

/// Adds the run, or what stood in its place before. False when that begins anew.
bool SCMachineBase::WaySearch::find(SCRun *p_run, const std::vector<SCFormerState> &p_former) {
	if (find_way_on(p_run, p_former)) {
		return true;
	}
	std::vector<const SCFormerState *> here;
	bool is_in_menu = false;
	for (const SCFormerState &each : p_former) {
		if (each.slot == p_run->get_parent_slot()) {
			// Whatever came after that was done in the menu.
			is_in_menu |= std::any_of(each.states.begin(), each.states.end(),
					[&](const SCKeptState &p_state) { return menus.has(p_state.state); });
			if (is_in_menu) {
				break;
			}
			here.push_back(&each);
		}
	}
	const auto note_all = [&] {
		for (const SCFormerState *each : here) {
			note_way_there(*each);
		}
	};
	if (!is_in_menu && (here.empty() || here.back()->left != SCFormerState::IN_PAUSE) && keep_if_fit(p_run)) {
		note_all();
		return true;
	}
	for (; !here.empty(); here.pop_back()) {
		const SCFormerState &before = *here.back();
		if (before.left == SCFormerState::BY_OTHERS || (p_run->may_ask_again && has_a_question(before))) {
			note_all();
			states.insert(states.end(), before.states.begin(), before.states.end());
			return true;
		}
		if (before.left == SCFormerState::USED_UP) {
			return false;
		}
		if (before.left == SCFormerState::BY_DEATH) {
			note_all();
			for (SCRun *run : machine.runs.live()) {
				if (run->is_within(p_run)) {
					states.push_back(run->kept());
					if (run->turns_back) {
						// What was to come would end the game again.
						states.back().actions.assign(run->actions.size(), SCKeptState::OVER);
						states.back().is_done = true;
					}
				}
			}
			return true;
		}
	}
	// Most machines note no ways, but for the last step.
	auto *from = Object::cast_to<SCMachineState>(ObjectDB::get_instance(p_run->way_here.from));
	if (machine.needs_way_back() || !from ||
			(p_run->get_parent() && p_run->get_parent()->state->inner_slot_of(from) != (int)p_run->get_parent_slot())) {
		return false;
	}
	states.emplace_back().state = Ref<SCMachineState>(from);
	return true;
}

Dictionary SCMachineBase::_core_doing_on_return(const Array &p_menus) {
	arrive();
	WaySearch back(this, p_menus);
	if (!runs.root() || !back.find(runs.root(), former)) {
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
	return doing;
}

// ---- The way on behind a state that leads out ----

void SCMachineBase::_core_lead_out() {
	for (SCRun *run = calling; run; run = run->get_parent()) {
		run->way_here.leads_out = true;
	}
}

void SCMachineBase::_core_take_way_on() {
	const Hold hold(this);
	for (SCRun *run : runs.live()) {
		has_waiting_checks |= std::exchange(run->way_here.leads_out, false);
	}
	check_waiting_runs();
}

/// Called as Change Scene leads whoever has just arrived back to where he came from. A machine that does so by itself has never
/// heard of him: see would_send_back in doorways.cpp. But no design tells what several do together, such as a mat that tells
/// a door. So each way knows whether it began with his touch.
bool SCMachineBase::_core_turn_back_at_door(bool p_also_late) {
	if (!calling || !calling->way_here.is_by_arrival || (calling->way_here.is_late && !p_also_late)) {
		return false;
	}
	// Its state does the rest first, such as forgetting where the door leads.
	callable_mp(this, &SCMachineBase::turn_back_at_door).call_deferred((int64_t)calling->get_serial());
	return true;
}

void SCMachineBase::turn_back_at_door(int64_t p_serial) {
	const Hold hold(this);
	SCRun *run = runs.find(p_serial);
	SCMachineState *way_on = nullptr;
	if (run && find_transition(run, SC_NAME("FINISHED"), way_on) < 0) {
		const Calling turning(this, run);
		go_back_to(Ref<SCMachineState>(Object::cast_to<SCMachineState>(ObjectDB::get_instance(run->way_here.from))));
	}
	forget_arrival();
}

void SCMachineBase::forget_arrival() {
	for (SCRun *run : runs.live()) {
		run->way_here.is_by_arrival = false;
	}
}

void SCMachineBase::forget_save() {
	for (SCRun *run : runs.live()) {
		run->way_here.save_number = 0;
	}
}

SCMachineBase::WayOn SCMachineBase::way_on_return(SCRun *p_run) {
	SCMachineState *to = nullptr;
	if (!p_run->way_here.leads_out || find_transition(p_run, SC_NAME("FINISHED"), to) < 0) {
		return {};
	}
	SCMachineState *outermost = to;
	Spot spot{nullptr, 0, runs.root()};
	if (!owners.empty() && !find_spot(outermost, spot)) {
		return {};
	}
	const std::vector<SCFormerState> &known = spot.parent ? spot.parent->former : former;
	const auto before = find_former(known, spot.slot, outermost);
	if (before == known.end() || before->left == SCFormerState::IN_PAUSE) {
		return {};
	}
	return {to, spot.run, &*before};
}

/// Adds the state that is found in the place of the run because the way behind it, or behind one inside, leads back there.
bool SCMachineBase::WaySearch::find_way_on(const SCRun *p_run, const std::vector<SCFormerState> &p_former) {
	for (SCRun *run : machine.runs.live()) {
		if (!run->is_within(p_run) || !(is_passed_over(run) || run->is_at_its_end())) {
			continue;
		}
		const WayOn way_on = machine.way_on_return(run);
		if (!way_on.to || way_on.from != p_run) {
			continue;
		}
		for (const SCFormerState *each = p_former.data(); each != way_on.before; each++) {
			if (each->slot == p_run->get_parent_slot()) {
				note_way_there(*each);
			}
		}
		states.emplace_back().state = Ref<SCMachineState>(way_on.to);
		return true;
	}
	return false;
}

// ---- Menus that another machine has asked for ----

SCWayHere SCMachineBase::running_way_here() {
	const SCRun *run = asked_run();
	return run ? run->way_here : SCWayHere();
}

Node *SCMachineBase::_core_asked_by() { return node_of(running_way_here().asked_by); }

SCMachineBase *SCMachineBase::setting_up() {
	SCMachineBase *machine = Move::moving;
	if (!machine || !machine->calling) {
		return nullptr;
	}
	// A way that began in no state is the first one.
	const SCWayHere &way_here = machine->calling->way_here;
	const auto *asker = node_of<SCMachineBase>(way_here.asked_by);
	const bool is_asked_at_first = asker && asker->calling && !asker->calling->way_here.from;
	return !way_here.from || is_asked_at_first ? machine : nullptr;
}

Array SCMachineBase::_core_states_since(int64_t p_way_here) {
	Array states;
	for (const SCRun *run : runs.live()) {
		if (p_way_here != 0 && run->way_here.since == (uint64_t)p_way_here) {
			states.push_back(run->state);
		}
	}
	return states;
}

/// Adds the run with all inside. Where the state stands, or has stood, that one begins anew.
void SCMachineBase::WaySearch::keep_back_to(
		const SCMachineState *p_state, SCRun *p_run, const std::vector<SCFormerState> &p_former) {
	for (const SCFormerState &each : p_former) {
		if (each.slot == p_run->get_parent_slot() && each.states.front().state.ptr() == p_state) {
			states.emplace_back().state = each.states.front().state;
			return;
		}
	}
	states.push_back(p_run->kept());
	if (p_run->state.ptr() == p_state) {
		states.back().actions.clear();
		states.back().is_innermost = true;
		return;
	}
	for (SCRun *child : p_run->get_children()) {
		if (child && child->is_alive()) {
			keep_back_to(p_state, child, p_run->former);
		}
	}
}

Dictionary SCMachineBase::_core_doing_anew_in(const Ref<Resource> &p_state) {
	arrive();
	WaySearch back(this);
	if (runs.root()) {
		back.keep_back_to(Object::cast_to<SCMachineState>(p_state.ptr()), runs.root(), former);
	}
	return doing_in(back);
}

// ---- Games that are saved on the way out ----

/// The machine that has asked for the save may end the game while the one that saves goes on, so each has a save number
/// of its own.
void SCMachineBase::note_save(SCRun *p_run, Array &r_games) {
	SCWayHere &way_here = p_run->way_here;
	if (r_games.has(way_here.save_number)) {
		return;
	}
	if (!way_here.save_number) {
		way_here.save_number = SCWayHere::new_save_number();
	}
	r_games.push_back(way_here.save_number);
	// The machine may also have another one end the game.
	knows_way_back = true;
	SCMachineBase *asking = node_of<SCMachineBase>(way_here.asked_by);
	if (asking && asking->calling) {
		asking->note_save(asking->calling, r_games);
	} else if (asking) {
		for (SCRun *run : asking->runs.live()) {
			if (!run->has_live_child()) {
				asking->note_save(run, r_games);
			}
		}
	}
}

bool SCMachineBase::_core_has_saved_on(int64_t p_way_here, const Array &p_save_numbers) {
	const std::vector<SCRun *> &live = runs.live();
	return p_way_here != 0 && std::any_of(live.begin(), live.end(), [&](const SCRun *p_run) {
		return p_run->way_here.since == (uint64_t)p_way_here && p_save_numbers.has(p_run->way_here.save_number);
	});
}

Array SCMachineBase::_core_note_save() {
	Array games;
	if (calling) {
		note_save(calling, games);
	}
	return games;
}

int64_t SCMachineBase::_core_save_number() const { return calling ? calling->way_here.save_number : 0; }

Array SCMachineBase::_core_save_numbers() {
	Array games;
	for (const SCRun *run : runs.live()) {
		if (run->way_here.save_number && needs_way_back()) {
			games.push_back(run->way_here.save_number);
		}
	}
	return games;
}

bool SCMachineBase::_core_turn_back_from(const Array &p_save_numbers, bool p_asks_again) {
	bool turns_back = false;
	for (SCRun *run : runs.live()) {
		run->turns_back =
				run->way_here.save_number && p_save_numbers.has(run->way_here.save_number) && needs_way_back();
		run->may_ask_again = run->turns_back && p_asks_again;
		turns_back |= run->turns_back;
	}
	return turns_back;
}

Array SCMachineBase::_core_ways_to(const Array &p_save_numbers) {
	Array ways;
	for (const SCRun *run : runs.live()) {
		if (run->way_here.save_number && p_save_numbers.has(run->way_here.save_number)) {
			ways.push_back(run->way_here.since);
		}
	}
	return ways;
}

bool SCMachineBase::_core_turn_back_on(const Array &p_ways) {
	bool turns_back = false;
	for (SCRun *run : runs.live()) {
		run->turns_back |= run->way_here.asked_since && p_ways.has(run->way_here.asked_since);
		turns_back |= run->turns_back;
	}
	return turns_back;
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
				states.push_back(Array::make(
						state.state->state_name, String(state.actions.c_str()), state.is_innermost, state.answers));
			}
			rows.push_back(Array::make(each.slot, (int)each.left, states));
		}
		if (!rows.is_empty()) {
			ways[p_around] = rows;
		}
	};
	note(StringName(), former);
	for (const SCRun *run : runs.live()) {
		note(run->state->state_name, run->former);
	}
	return ways;
}

/// What stood in the place of a run that has come back. Players may have changed the file, and the game may have other states
/// by now.
void SCMachineBase::know_way_to(const SCRun *p_run, const Dictionary &p_ways) {
	std::vector<SCFormerState> &known = p_run->get_parent() ? p_run->get_parent()->former : former;
	std::erase_if(known, [&](const SCFormerState &p_each) { return p_each.slot == p_run->get_parent_slot(); });
	const StringName around = p_run->get_parent() ? p_run->get_parent()->state->state_name : StringName();
	for (const Variant &row : Array(p_ways.get(around, Array()))) {
		const Array parts = row;
		if (parts.size() != 3 || (uint32_t)(int64_t)parts[0] != p_run->get_parent_slot()) {
			continue;
		}
		SCFormerState each{p_run->get_parent_slot(), (SCFormerState::Left)(int)parts[1], {}};
		const Array states = parts[2];
		bool is_known = !states.is_empty();
		for (const Variant &state : states) {
			const Array about = state;
			const Ref<SCMachineState> found(about.size() >= 3 ? named_state(about[0]) : nullptr);
			is_known &= found.is_valid();
			if (is_known) {
				each.states.push_back({found, String(about[1]).utf8().get_data(), 0, about[2], false, nullptr,
						about.size() > 3 ? about[3] : Variant()});
			}
		}
		if (is_known) {
			known.push_back(std::move(each));
		}
	}
	forget_since(known, p_run->get_parent_slot(), p_run->state.ptr());
}

// ---- For the add-on's scripts ----

/// By a touch, a blow, a key or another machine, and not only by how it began.
static bool is_led_on_by_others(SCMachineBase *p_machine) {
	return p_machine && p_machine->running_way_here().from != 0;
}

SC_NATIVES(way_back) {
	register_native_helper("is_led_on_by_others", &helper_of<&is_led_on_by_others>);
	register_native_helper("setting_up", &helper_of<&SCMachineBase::setting_up>);
}
