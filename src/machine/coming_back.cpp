// A machine whose scene comes back: it was left or saved, and goes on from there.
//
// What is over isn't done again. An action is over when it has finished, no update will come any more, and nothing of it ends
// with its state. Its kind tells the machine what does: see goes_on_with_state.
//
// A machine that is to go on somewhere else than in its first state enters none before. As its scene starts, it only
// does what its first state does outside of the scene: nothing else would end the music of the cave in the village.
#include "common/helper_of.h"
#include "common/ids.h"
#include "common/kept_memory.h"
#include "common/names.h"
#include "common/values.h"
#include "machine/hold.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"
#include "world/passing.h"

#include <algorithm>
#include <string>
#include <utility>

// ---- What is over ----

/// An action may have another machine save the game, which is done once. Whoever saves the scene itself is told that it has worked.
static bool is_done_just_now(const SCRun::Action &p_action, const SCActionFacts &p_facts) {
	const SCMachineAction *action = p_facts.action;
	return p_action.entered && action && action->finishes_as_it_starts() && !action->_saves_the_scene() &&
			!action->_loads_the_scene();
}

bool SCRun::is_over(uint32_t p_index) const {
	const Action &action = actions[p_index];
	const SCActionFacts &facts = list->actions[p_index];
	if (facts.is_outside_of_scene) {
		return false;
	}
	if (action.was_over || !(action.finished || is_done_just_now(action, facts)) || facts.is_off()) {
		return action.was_over;
	}
	const auto is_about_it = [p_index](const auto &p_each) { return p_each.index == p_index; };
	const bool is_updated = facts.ticks && facts.works_after_finishing && !facts.begins_once;
	const bool changes_something = std::any_of(passing.begin(), passing.end(),
			[&](const Passing &p_each) { return is_about_it(p_each) && is_on(p_each.change); });
	const bool watches = facts.works_after_finishing &&
			std::any_of(list->watched.begin(), list->watched.end(), [&](const SCActionList::Watched &p_each) {
				return std::find(p_each.actions.begin(), p_each.actions.end(), p_index) != p_each.actions.end();
			});
	return !is_updated && !changes_something && !watches && !action.goes_on &&
			std::none_of(tweens.begin(), tweens.end(), is_about_it);
}

void SCMachineBase::goes_on_with_state(int p_index, bool p_on) {
	if (calling && calling->has_action(p_index)) {
		calling->actions[(size_t)p_index].goes_on = p_on;
	}
}

// What has become of each action of a state, a letter for each.
static constexpr char NOT_BEGUN = SCKeptState::NOT_BEGUN, BEGUN = 'b', FINISHED = 'f', OVER = SCKeptState::OVER;

/// Games saved by earlier versions don't say it. What finishes as it starts and has nothing to end is over.
static char likely_letter(const SCRun *p_run, uint32_t p_index) {
	const SCActionFacts &facts = p_run->list->actions[p_index];
	if (facts.waits() && !p_run->turn_has_come(p_index)) {
		return NOT_BEGUN;
	}
	const bool goes_on = facts.has_exit || facts.is_outside_of_scene || (facts.ticks && facts.works_after_finishing);
	return !goes_on && facts.action && facts.action->finishes_as_it_starts() ? OVER : BEGUN;
}

/// Crops that grow for a day aren't to begin anew with each visit.
static Dictionary waits_of(const SCRun *p_run) {
	Dictionary left;
	for (const SCRun::Timer &timer : p_run->timers) {
		if (!p_run->actions[timer.index].finished) {
			double gone = 0;
			timer.with_clock([&gone](auto &r_clock) { gone = r_clock.get_total_elapsed_time(); });
			left[(int64_t)timer.index] = std::max(timer.seconds - gone, 0.0);
		}
	}
	for (const SCRun::KeptTween &kept : p_run->tweens) {
		if (kept.duration > 0 && !p_run->actions[kept.index].finished) {
			double gone = 0;
			kept.with_clock([&gone](const Tween &p_tween) { gone = p_tween.get_total_elapsed_time(); });
			left[(int64_t)kept.index] = kept.seconds * std::max(1 - gone / kept.duration, 0.0);
		}
	}
	return left;
}

/// Income that comes every minute comes, too, when the player never stays for one.
static Dictionary gathered_by(const SCRun *p_run) {
	Dictionary gathered;
	for (size_t i = 0; i < p_run->actions.size(); i++) {
		if (p_run->actions[i].gathered > 0) {
			gathered[(int64_t)i] = p_run->actions[i].gathered;
		}
	}
	return gathered;
}

/// A machine that was told that the hero is rich isn't to hear it once more. Null when the actions have told nothing.
static Variant answers_of(SCRun *p_run) {
	Dictionary answers;
	for (size_t i = 0; i < p_run->actions.size(); i++) {
		SCRun::Action &action = p_run->actions[i];
		if (action.remembers && action.own_memory->outlasts_scene()) {
			if (action.memory.get_type() != Variant::DICTIONARY) {
				action.memory = Dictionary();
			}
			action.settle_memory();
			answers[(int64_t)i] = memory_to_save(action.memory);
		}
	}
	return answers.is_empty() ? Variant() : Variant(answers);
}

SCKeptState SCRun::kept() {
	SCKeptState now{state, std::string(), 0, !has_live_child(), false, this, answers_of(this)};
	for (uint32_t i = 0; i < actions.size(); i++) {
		const SCRun::Action &action = actions[i];
		now.actions += is_over(i) ? OVER : !action.entered ? NOT_BEGUN : action.finished ? FINISHED : BEGUN;
		if (list->actions[i].is_outside_of_scene) {
			now.outside_since = place_in_time;
		}
	}
	return now;
}

static void go_on_answering(SCRun *p_run, const Dictionary &p_answers) {
	for (const Variant &index : p_answers.keys()) {
		if (index.get_type() == Variant::INT && p_run->has_action(index) &&
				p_answers[index].get_type() == Variant::DICTIONARY) {
			p_run->actions[(size_t)(int64_t)index].memory = own_copy(p_answers[index]);
		}
	}
}

static void go_on_waiting(SCRun *p_run, const Dictionary &p_left, double p_time) {
	p_run->enter_time -= p_time;
	p_run->is_timed = p_time > 0;
	for (const Variant &index : p_left.keys()) {
		if (index.get_type() == Variant::INT && p_run->has_action(index)) {
			p_run->actions[(size_t)(int64_t)index].most_to_wait = finite_or_zero(p_left[index]);
		}
	}
}

static void go_on_gathering(SCRun *p_run, const Dictionary &p_gathered) {
	for (const Variant &index : p_gathered.keys()) {
		if (index.get_type() == Variant::INT && p_run->has_action(index)) {
			p_run->actions[(size_t)(int64_t)index].gathered = finite_or_zero(p_gathered[index]);
		}
	}
}

/// The scene's record says how that was, or the player has it as he wants it.
static bool is_known(const SCActionFacts &p_outside) {
	return SCMachineShared::get().known_outside.has(String(p_outside.action->_outside_part()));
}

/// p_done_outside: the states whose part outside of the scene has been done just now.
static void take_up_actions(SCRun *p_run, const Dictionary &p_actions, const Array &p_done_outside) {
	const String letters = p_actions.get(p_run->state->state_name, String());
	const bool is_done_outside = p_done_outside.has(p_run->state);
	for (uint32_t i = 0; i < p_run->actions.size(); i++) {
		const SCActionFacts &facts = p_run->list->actions[i];
		if (facts.is_off()) {
			continue;
		}
		SCRun::Action &action = p_run->actions[i];
		const char32_t letter = (int64_t)i < letters.length() ? letters[i] : likely_letter(p_run, i);
		action.begins_again = letter == BEGUN || letter == FINISHED;
		if (letter == OVER ||
				(letter == FINISHED && facts.is_outside_of_scene && (is_done_outside || is_known(facts)))) {
			action.entered = action.finished = action.was_over = true;
		}
	}
}

/// What a record says about the run's state.
static void take_up(SCRun *p_run, const Dictionary &p_doing, const Array &p_done_outside) {
	const StringName &name = p_run->state->state_name;
	const auto part = [&](const char *p_name) -> Dictionary { return p_doing.get(p_name, Dictionary()); };
	const Dictionary actions = part("actions");
	// A state of which nothing is said there begins anew. Games saved by earlier versions may say nothing of any.
	if (actions.has(name) || !p_doing.has("actions")) {
		take_up_actions(p_run, actions, p_done_outside);
	}
	p_run->finish_told = Array(p_doing.get("done", Array())).has(name);
	if (Array(p_doing.get("behind_save", Array())).has(name)) {
		p_run->way_here.save_number = SCWayHere::new_save_number();
	}
	go_on_answering(p_run, part("answers").get(name, Dictionary()));
	go_on_gathering(p_run, part("gathered").get(name, Dictionary()));
	go_on_waiting(p_run, part("waits").get(name, Dictionary()), finite_or_zero(part("times").get(name, 0.0)));
	p_run->way_here.asked_by =
			id_of(Object::cast_to<SCMachineBase>(live_object(part("asked_by").get(name, Variant()))));
}

// ---- Leaving and going on ----

bool SCMachineBase::begins_again(int p_index) const {
	return calling && calling->has_action(p_index) && calling->actions[(size_t)p_index].begins_again;
}

Dictionary SCMachineBase::_core_doing() {
	arrive();
	SCWayBack now;
	for (SCRun *run : runs.live()) {
		now.states.push_back(run->kept());
	}
	return doing_in(now);
}

static Array names_of(const std::vector<Ref<SCMachineState>> &p_states) {
	Array names;
	for (const Ref<SCMachineState> &state : p_states) {
		names.push_back(state->state_name);
	}
	return names;
}

Dictionary SCMachineBase::doing_in(const SCWayBack &p_back) {
	Dictionary doing, came_from, asked_by, actions, answers, waits, gathered, times;
	Array innermost, around, behind_save, done;
	uint64_t last_outside = 0;
	for (const SCKeptState &each : p_back.states) {
		const StringName &name = each.state->state_name;
		(each.is_innermost ? innermost : around).push_back(name);
		if (!each.actions.empty()) {
			actions[name] = String(each.actions.c_str());
		}
		if (each.is_done) {
			done.push_back(name);
		}
		last_outside = each.outside_since ? each.outside_since : last_outside;
		if (each.answers.get_type() == Variant::DICTIONARY) {
			answers[name] = each.answers;
		}
		SCRun *run = each.run;
		if (!run) {
			continue;
		}
		run->settle_memories();
		if (run->came_from.is_valid()) {
			came_from[name] = run->came_from->state_name;
		}
		if (Node *machine = node_of(run->way_here.asked_by)) {
			asked_by[name] = machine;
		}
		if (const Dictionary left = waits_of(run); !left.is_empty()) {
			waits[name] = left;
		}
		if (const Dictionary by_actions = gathered_by(run); !by_actions.is_empty()) {
			gathered[name] = by_actions;
		}
		if (run->is_timed) {
			times[name] = machine_time() - run->enter_time;
		}
		if (run->way_here.save_number) {
			behind_save.push_back(name);
		}
	}
	doing["states"] = innermost;
	Array names = names_of(way);
	const auto first = std::find_if(
			p_back.states.begin(), p_back.states.end(), [](const SCKeptState &p_each) { return p_each.is_innermost; });
	if (first != p_back.states.end() && !first->run) {
		// The machine has gone on since.
		names.resize(std::max<int64_t>(names.rfind(first->state->state_name), 0));
		came_from[first->state->state_name] = names.is_empty() ? Variant(StringName()) : names.back();
	}
	if (!around.is_empty()) {
		doing["around"] = around;
	}
	if (!names.is_empty()) {
		doing["way"] = names;
	}
	if (last_outside) {
		doing["outside_since"] = last_outside;
	}
	doing["actions"] = actions;
	if (!answers.is_empty()) {
		doing["answers"] = answers;
	}
	if (!came_from.is_empty()) {
		doing["came_from"] = came_from;
	}
	if (!asked_by.is_empty()) {
		doing["asked_by"] = asked_by;
	}
	if (!waits.is_empty()) {
		doing["waits"] = waits;
	}
	if (!gathered.is_empty()) {
		doing["gathered"] = gathered;
	}
	if (!times.is_empty()) {
		doing["times"] = times;
	}
	if (!behind_save.is_empty()) {
		doing["behind_save"] = behind_save;
	}
	if (!done.is_empty()) {
		doing["done"] = done;
	}
	if (!death_missed_in.empty()) {
		doing["death_missed_in"] = names_of(death_missed_in);
	}
	if (const Dictionary ways = noted_ways(); !ways.is_empty()) {
		doing["ways"] = ways;
	}
	forget_earlier_rounds();
	if (const Dictionary kept = kept_memories_to_save(this); !kept.is_empty()) {
		doing["kept"] = kept;
	}
	return doing;
}

void SCMachineBase::know_where_from(SCRun *p_run, const Dictionary &p_doing) {
	const Dictionary came_from = p_doing.get("came_from", Dictionary());
	p_run->came_from = find_state(came_from.get(p_run->state->state_name, StringName()));
	p_run->previous = p_run->came_from;
	know_way_to(p_run, p_doing.get("ways", Dictionary()));
}

void SCMachineBase::_core_go_on(const Array &p_leaves, const Dictionary &p_doing) {
	const Hold hold(this);
	const Array done_outside = std::exchange(waits_for_record, false) ? active_states() : Array();
	for (const Variant &state : done_outside) {
		do_outside_again(runs.find_state(state.get_validated_object()));
	}
	keep_memories(this, p_doing.get("kept", Dictionary()));
	way.clear();
	for (const Variant &name : Array(p_doing.get("way", Array()))) {
		extend_way(named_state(name));
	}
	resume_in(p_leaves, [&](const std::vector<SCRun *> &p_runs) {
		for (SCRun *run : p_runs) {
			take_up(run, p_doing, done_outside);
		}
		// What it does next may be to let the game run again.
		if (const StringName paused_in = p_doing.get("paused_in", StringName()); !paused_in.is_empty()) {
			sc_native_helper(SC_NAME("pause_again"), Array::make(this, named_state(paused_in)));
		}
	});
	for (SCRun *run : runs.live()) {
		know_where_from(run, p_doing);
	}
	for (const Variant &name : Array(p_doing.get("death_missed_in", Array()))) {
		if (SCMachineState *state = named_state(name)) {
			death_missed_in.emplace_back(state);
		}
	}
	// The machine may have been switched on or off with what is around it.
	process_mode_changed();
}

// ---- Beside the state that loads ----

/// The region that leads to the state, when it lies beside the one whose action is being called.
bool SCMachineBase::find_region_beside(SCMachineState *p_state, Spot &r_spot) {
	SCRun *around = calling;
	while (around && around->is_alive() && around->state->inner_slot_of(p_state) < 0) {
		around = around->get_parent();
	}
	if (!around || !around->is_alive()) {
		return false;
	}
	const uint32_t slot = (uint32_t)around->state->inner_slot_of(p_state);
	if (slot >= around->get_children().size() ||
			(around->get_children()[slot] && calling->is_within(around->get_children()[slot]))) {
		return false;
	}
	r_spot = {around, slot, around->get_children()[slot]};
	return true;
}

bool SCMachineBase::_core_leave_beside(const Array &p_leaves) {
	const Hold hold(this);
	bool has_left = false;
	for (const Variant &leaf : p_leaves) {
		Spot spot{nullptr, 0, nullptr};
		SCMachineState *previous = nullptr;
		SCMachineState *state = Object::cast_to<SCMachineState>(leaf.get_validated_object());
		if (may_switch() && find_region_beside(state, spot) && spot.run) {
			has_left = true;
			leave_spot(spot, previous);
		}
	}
	return has_left;
}

void SCMachineBase::_core_go_on_beside(const Array &p_leaves, const Dictionary &p_doing) {
	Hold hold(this);
	ScratchLists &lists = hold.scratch();
	for (const Variant &leaf : p_leaves) {
		lists.targets.push_back(Object::cast_to<SCMachineState>(leaf.get_validated_object()));
	}
	const Move move(this);
	for (SCMachineState *leaf : lists.targets) {
		Spot spot{nullptr, 0, nullptr};
		if (may_switch() && find_region_beside(leaf, spot) && !spot.run) {
			make_run(child_toward(spot.parent->state.ptr(), leaf), spot.parent, spot.slot, lists.targets, lists.runs);
		}
	}
	if (lists.runs.empty()) {
		return;
	}
	const Dictionary kept = p_doing.get("kept", Dictionary());
	for (SCRun *run : lists.runs) {
		take_up_memories(run, kept);
		take_up(run, p_doing, Array());
	}
	begin_runs(nullptr, lists.runs, Ref<SCMachineState>());
	for (SCRun *run : lists.runs) {
		if (run->is_alive()) {
			know_where_from(run, p_doing);
		}
	}
}

void SCMachineBase::_core_forget_held_from_others() {
	put_back_by = loads;
	std::erase_if(held_events, [](const HeldEvent &p_event) { return p_event.serial == 0; });
}

// ---- Until its record is there ----

void SCMachineBase::begin_outside_of_scene(SCMachineState *p_first) {
	Hold hold(this);
	ScratchLists &lists = hold.scratch();
	waits_for_record = begun = paused = true;
	lists.targets.push_back(p_first);
	make_run(child_toward(nullptr, p_first), nullptr, 0, lists.targets, lists.runs);
	current_state = runs.root()->innermost_state();
	for (SCRun *run : lists.runs) {
		const Calling entering(this, run);
		for (uint32_t i = 0; i < run->actions.size() && run->is_alive(); i++) {
			const SCActionFacts &facts = run->list->actions[i];
			if (facts.is_outside_of_scene && !facts.is_off() && !is_known(facts)) {
				enter_action(run, i);
			}
		}
		// A colour arrives, also when the machine goes on somewhere else.
		for (const SCRun::KeptTween &kept : run->tweens) {
			kept.tween->play();
		}
		run->tweens.clear();
	}
	refresh_ticking();
}

/// By now the machine knows what the player has set since.
void SCMachineBase::do_outside_again(SCRun *p_run) {
	for (uint32_t i = 0; p_run && p_run->is_alive() && i < p_run->actions.size(); i++) {
		const SCActionFacts &facts = p_run->list->actions[i];
		if (p_run->actions[i].entered && !facts.action->variables_used().is_empty()) {
			const Calling entering(this, p_run);
			p_run->actions[i].entered = p_run->actions[i].finished = false;
			enter_action(p_run, i);
		}
	}
}

void SCMachineBase::_core_begin_without_record() {
	if (!std::exchange(waits_for_record, false) || !begun) {
		return;
	}
	paused = false;
	Hold hold(this);
	// The machine was stopped when it left the states that it began in.
	call(SC_NAME("_connect_system_events"));
	const std::vector<SCRun *> &entered = hold.live_runs();
	for (SCRun *run : entered) {
		if (run->is_alive()) {
			enter_run_actions(run);
		}
	}
	check_runs_finished(entered);
	// Now it hears what other machines have sent meanwhile.
	set_paused_now(false);
}

// ---- For the add-on's scripts ----

static void set_known_outside(const Array &p_parts) { SCMachineShared::get().known_outside = p_parts; }

static String outside_part_of(Object *p_action) {
	const auto *action = Object::cast_to<SCMachineAction>(p_action);
	return action && !action->disabled ? action->_outside_part() : "";
}

SC_NATIVES(coming_back) {
	register_native_helper("set_known_outside", &helper_of<&set_known_outside>);
	register_native_helper("outside_part", &helper_of<&outside_part_of>);
}
