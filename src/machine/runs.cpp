// Runs: making them, answering for them, and knowing which of their actions want a tick.
//
// What a state's settings say is learnt when it is first entered, once for all machines, and looked at again only when
// the state's list of actions or transitions changes. After every change that matters the tick lists are made anew; a
// machine whose lists are all empty switches its frame callbacks off and takes its time from the frame clocks.
#include "common/engine_bridge.h"
#include "common/names.h"
#include "common/nodes.h"
#include "design/faults.h"
#include "machine/hold.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/classes/script.hpp>

#include <algorithm>

// ---- The record of a run ----

bool SCRun::has_live_child() const {
	return std::any_of(children.begin(), children.end(), [](const SCRun *child) { return child && child->alive; });
}

bool SCRun::has_only_endless_left() const {
	bool is_endless_above = false;
	for (size_t i = 0; i < actions.size(); i++) {
		const SCActionFacts &facts = list->actions[i];
		if (!facts.is_off()) {
			const bool waits_in_vain = is_endless_above && !actions[i].entered && facts.waits();
			is_endless_above = !actions[i].finished;
			if (is_endless_above && !facts.never_finishes && !waits_in_vain) {
				return false;
			}
		}
	}
	return true;
}

bool SCRun::is_within(const SCRun *p_other) const {
	const SCRun *run = this;
	while (run && run != p_other) {
		run = run->parent;
	}
	return run != nullptr;
}

SCMachineState *SCRun::innermost_state() const {
	const SCRun *run = this;
	while (!run->children.empty() && run->children[0] && run->children[0]->alive) {
		run = run->children[0];
	}
	return run->state.ptr();
}

bool SCRun::is_on_first_chain() const {
	for (const SCRun *run = this; run; run = run->parent) {
		if (run->parent_slot != 0) {
			return false;
		}
	}
	return true;
}

bool SCRun::turn_has_come(uint32_t p_index) const {
	for (uint32_t i = p_index; i-- > 0;) {
		if (!list->actions[i].is_off()) {
			return actions[i].finished;
		}
	}
	return true;
}

bool SCRun::wants_tick(uint32_t p_index) const {
	const SCActionFacts &facts = list->actions[p_index];
	const Action &action = actions[p_index];
	const bool wants = action.entered
			? facts.ticks && (!action.finished || facts.works_after_finishing) && !rests(p_index)
			: p_index > 0 && turn_has_come(p_index);
	return wants && !facts.is_off();
}

void SCRun::reset() {
	idle_ticks.clear();
	physics_ticks.clear();
	finishes = 0;
	inner_finished = false;
	finish_told = false;
	is_timed = false;
	awaits_turn = false;
	kept_events.clear();
	for (Action &action : actions) {
		action.memory.clear();
		if (action.remembers) {
			action.own_memory->begin_anew();
		}
		action.remembers = false;
		action.is_shown = false;
		action.gathered = 0.0;
		action.entered = false;
		action.has_ticked = false;
		action.finished = false;
		action.goes_on = false;
		action.was_over = false;
		action.begins_again = false;
		action.most_to_wait = INFINITY;
	}
	timers.clear();
	tweens.clear();
	resting.clear();
	passing.clear();
	former.clear();
	way_here = SCWayHere();
	turns_back = may_ask_again = false;
}

// ---- Knowledge about states ----

/// Whether the object's script has its own word on a method that a script below it declares.
static bool script_overrides(Object *p_object, const StringName &p_method) {
	const Ref<Script> script = p_object->get_script();
	if (script.is_null()) {
		return false;
	}
	auto &known = SCMachineShared::get().script_methods;
	auto found = known.find(script->get_instance_id());
	if (found == known.end()) {
		SCNameTable<int> times;
		const Array methods = script->get_script_method_list();
		for (int64_t i = 0; i < methods.size(); i++) {
			times[(StringName)((Dictionary)methods[i])["name"]]++;
		}
		found = known.emplace(script->get_instance_id(), std::move(times)).first;
	}
	const auto times = found->second.find(p_method);
	return times != found->second.end() && times->second >= 2;
}

/// Asks the action everything once. Returns the variables that it watches.
static PackedStringArray learn_about(SCActionFacts &r_facts) {
	Object *object = r_facts.object;
	if (SCMachineAction *action = r_facts.action) {
		r_facts.wants_physics = action->wants_physics();
		r_facts.ticks = action->has_update() && action->needs_every_tick();
		r_facts.works_after_finishing = action->works_after_finishing();
		r_facts.has_exit = action->has_exit();
		r_facts.is_outside_of_scene = action->_is_outside_of_scene();
		r_facts.begins_once = action->answers().begins_once;
		r_facts.is_passed_over = action->_is_passed_over();
		r_facts.never_finishes = never_finishes(action);
		r_facts.counts_presses = action->_counts_presses();
		return action->variables_to_watch();
	}
	r_facts.wants_physics = object->get(SC_NAME("wants_physics"));
	r_facts.ticks = script_overrides(object, SC_NAME("update")) && (bool)object->get(SC_NAME("needs_every_tick"));
	r_facts.works_after_finishing = object->get(SC_NAME("works_after_finishing"));
	r_facts.has_exit = script_overrides(object, SC_NAME("exit"));
	return object->get(SC_NAME("variables_to_watch"));
}

static std::unique_ptr<SCActionList> learn_actions(const Array &p_actions) {
	std::unique_ptr<SCActionList> list(new SCActionList{SCSeenList(p_actions), p_actions.duplicate(), {}, {}, {}, {}});
	list->actions.resize((size_t)list->kept.size());
	for (uint32_t i = 0; i < list->actions.size(); i++) {
		SCActionFacts &facts = list->actions[i];
		// Only counted objects can be kept alive.
		facts.object = Object::cast_to<RefCounted>(list->kept[i].get_validated_object());
		if (!facts.object) {
			continue;
		}
		facts.action = Object::cast_to<SCMachineAction>(facts.object);
		facts.native = native_action_for(facts.object);
		for (const String &variable : learn_about(facts)) {
			const StringName name = variable;
			auto watched = std::find_if(list->watched.begin(), list->watched.end(),
					[&](const SCActionList::Watched &each) { return each.variable == name; });
			if (watched == list->watched.end()) {
				watched = list->watched.insert(watched, SCActionList::Watched{name, {}});
			}
			watched->actions.push_back(i);
		}
		if (facts.has_exit) {
			list->with_exit.push_back(i);
		}
	}
	if (std::any_of(list->actions.begin(), list->actions.end(),
				[](const auto &p_facts) { return p_facts.counts_presses; })) {
		for (const SCActionFacts &facts : list->actions) {
			const PackedStringArray events = facts.action ? facts.action->events_sent() : PackedStringArray();
			list->events.emplace_back(events.ptr(), events.ptr() + events.size());
		}
	}
	return list;
}

static SCStateKnowledge &knowledge_of(SCMachineState *p_state) {
	if (!p_state->knowledge) {
		p_state->knowledge = new SCStateKnowledge;
	}
	return *p_state->knowledge;
}

/// Puts what was just learnt in the place of what was known before.
template <typename T>
static T *replace(std::unique_ptr<T> &r_known, std::unique_ptr<T> &&p_learnt, std::vector<std::unique_ptr<T>> &r_old) {
	if (r_known) {
		r_old.push_back(std::move(r_known));
	}
	r_known = std::move(p_learnt);
	return r_known.get();
}

static SCActionList *action_list_of(SCMachineState *p_state) {
	SCStateKnowledge &known = knowledge_of(p_state);
	if (known.actions && known.actions->seen.is_still(p_state->actions)) {
		return known.actions.get();
	}
	// The questions can run scripts, which may enter the same state somewhere.
	std::unique_ptr<SCActionList> learnt = learn_actions(p_state->actions);
	return replace(known.actions, std::move(learnt), known.old_actions);
}

static std::unique_ptr<SCStateFacts> learn_state(SCMachineState *p_state) {
	const Array transitions = p_state->transitions;
	std::unique_ptr<SCStateFacts> facts(new SCStateFacts{SCSeenList(transitions), {}});
	for (const Variant &each : transitions) {
		SCStateFacts::Transition &learnt = facts->transitions.emplace_back();
		// By name, since a script's resource with these properties leads on as well.
		if (const Object *transition = each.get_validated_object()) {
			learnt.event = transition->get(SC_NAME("event"));
			learnt.to_state = transition->get(SC_NAME("to_state"));
			learnt.store_data_in = transition->get(SC_NAME("store_data_in"));
			facts->hears_finished |= learnt.event == SC_NAME("FINISHED");
		}
	}
	facts->has_inner_states = !p_state->sub_states.is_empty() || !p_state->parallel_states.is_empty();
	facts->is_end_state = p_state->is_end_state;
	return facts;
}

SCStateFacts *facts_of(SCMachineState *p_state) {
	SCStateKnowledge &known = knowledge_of(p_state);
	if (known.facts && known.facts->seen.is_still(p_state->transitions)) {
		return known.facts.get();
	}
	return replace(known.facts, learn_state(p_state), known.old_facts);
}

void SCMachineBase::forget_state(SCStateKnowledge *p_knowledge) { delete p_knowledge; }

// ---- Making runs ----

SCMachineState *SCMachineBase::owner_of(const SCMachineState *p_state) const {
	if (owners.empty()) {
		return nullptr;
	}
	const auto found = owners.find(p_state->get_instance_id());
	return found == owners.end() ? nullptr : found->second.ptr();
}

/// The state right inside the ancestor, or outermost when there is none, that leads to the given one; the given one itself
/// when it lies elsewhere.
SCMachineState *SCMachineBase::child_toward(SCMachineState *p_ancestor, SCMachineState *p_state) const {
	SCMachineState *state = p_state;
	// A faulty design can have states that lie in one another, so the way up isn't walked for ever.
	for (size_t steps = 0; steps <= owners.size(); steps++) {
		SCMachineState *owner = owner_of(state);
		if (owner == p_ancestor) {
			return state;
		}
		if (!owner) {
			break;
		}
		state = owner;
	}
	return p_state;
}

SCRun *SCMachineBase::make_run(SCMachineState *p_state, SCRun *p_parent, uint32_t p_slot,
		const std::vector<SCMachineState *> &p_targets, std::vector<SCRun *> &r_made) {
	SCActionList *list = action_list_of(p_state);
	SCStateFacts *facts = facts_of(p_state);
	SCRun *run = runs.put_in(p_state, p_parent, p_slot);
	run->list = list;
	run->facts = facts;
	run->actions.resize(list->actions.size());
	run->place_in_time = ++SCMachineShared::get().runs_made;
	run->enter_time = machine_time();
	run->entered_at = loop_guard.here();
	for (const SCActionList::Watched &watched : list->watched) {
		if (!_core_watches(watched.variable)) {
			watched_variables.push_back(watched.variable);
			await_end_of(get_value(watched.variable));
		}
	}
	r_made.push_back(run);
	if (!facts->has_inner_states) {
		return run;
	}

	// Each region starts in the state that leads to where the switch is going, or else in its own first one.
	const Array starts = p_state->inner_starts();
	runs.make_room_inside(run, (size_t)starts.size());
	for (uint32_t slot = 0; slot < run->get_children().size(); slot++) {
		SCMachineState *inner = Object::cast_to<SCMachineState>(starts[slot].get_validated_object());
		for (SCMachineState *wanted : p_targets) {
			if (wanted != p_state && p_state->inner_slot_of(wanted) == (int64_t)slot) {
				inner = child_toward(p_state, wanted);
				break;
			}
		}
		const auto is_around = [inner](const SCRun *p_run) {
			while (p_run && p_run->state.ptr() != inner) {
				p_run = p_run->get_parent();
			}
			return p_run != nullptr;
		};
		// A state that a faulty design nests in itself isn't entered there again.
		if (inner && !is_around(run)) {
			make_run(inner, run, slot, p_targets, r_made);
		}
	}
	return run;
}

SCRun *SCMachineBase::asked_run() {
	if (calling) {
		return calling;
	}
	arrive();
	const std::vector<SCRun *> &live = runs.live();
	return live.empty() ? nullptr : live.back();
}

// ---- What wants a tick ----

void SCMachineBase::refresh_ticking() {
	ticking_is_stale = true;
	if (!holds) {
		refresh_ticking_if_stale();
	}
}

/// Whether the action counts presses, and one before it would lead away with the last of them.
static bool looks_first(const SCRun *p_run, uint32_t p_index) {
	const auto &events = p_run->list->events;
	const auto leads_on = [p_run](const std::vector<StringName> &p_events) {
		return std::any_of(p_events.begin(), p_events.end(),
				[p_run](const StringName &p_event) { return p_run->facts->has_way_on(p_event); });
	};
	return !events.empty() && p_run->list->actions[p_index].counts_presses && leads_on(events[p_index]) &&
			std::any_of(events.begin(), events.begin() + p_index, leads_on);
}

void SCMachineBase::list_ticking() {
	bool any_idle = false;
	bool any_physics = false;
	watched_variables.clear();
	if (begun) {
		for (SCRun *run : runs.live()) {
			for (const SCActionList::Watched &watched : run->list->watched) {
				if (!_core_watches(watched.variable)) {
					watched_variables.push_back(watched.variable);
				}
			}
			run->idle_ticks.clear();
			run->physics_ticks.clear();
			const std::vector<SCActionFacts> &facts = run->list->actions;
			const auto list_those = [&](bool p_first) {
				for (uint32_t i = 0; i < facts.size(); i++) {
					if (run->wants_tick(i) && looks_first(run, i) == p_first) {
						(facts[i].wants_physics || physics_tick ? run->physics_ticks : run->idle_ticks).push_back(i);
					}
				}
			};
			if (!run->list->events.empty()) {
				list_those(true);
			}
			list_those(false);
			any_idle |= !run->idle_ticks.empty();
			any_physics |= !run->physics_ticks.empty();
		}
	}
	// A script on the node has its own frames, whatever the machine does.
	const bool wants_idle = (any_idle && !paused) || has_script_method(this, SC_NAME("_process"));
	const bool wants_physics = (any_physics && !paused) || has_script_method(this, SC_NAME("_physics_process"));
	switch_frames(wants_idle, wants_physics);

	// The callbacks that drive the machine's time are off now, so a frame clock takes over; or they are on again.
	if (!begun || paused || (physics_tick ? wants_physics : wants_idle)) {
		clock.wake(physics_tick);
	} else if (!clock.is_asleep() && !disabled) {
		clock.fall_asleep(physics_tick, runs_through_pause(this));
	}
}

/// Code that hears of a machine leaving the tree can wake the machine. The engine has it off the lists of those that
/// tick by then, and would put it back there for good; so that waits until the machine comes back.
void SCMachineBase::switch_frames(bool p_idle, bool p_physics) {
	if (leaves_tree && is_inside_tree()) {
		ticking_is_stale = true;
		return;
	}
	if (is_processing() != p_idle) {
		set_process(p_idle);
	}
	if (is_physics_processing() != p_physics) {
		set_physics_process(p_physics);
	}
}

bool SCMachineBase::is_switched_off() const {
	return !Engine::get_singleton()->is_editor_hint() && effective_process_mode(this) == PROCESS_MODE_DISABLED;
}

void SCMachineBase::process_mode_changed() {
	pass_on_process_mode();
	if (!begun) {
		return;
	}
	if (!held_writes.empty() && !watchers_wait()) {
		// What switches the machine on is busy with the nodes around it.
		call_deferred(SC_NAME("_tell_pending_watchers"));
	}
	const bool now_disabled = is_switched_off();
	if (!clock.is_asleep() && disabled == now_disabled) {
		return;
	}
	clock.wake(physics_tick);
	disabled = now_disabled;
	refresh_ticking();
}

// ---- Questions about the runs ----

Array SCMachineBase::new_state_array() {
	return Array(Array(), Variant::OBJECT, SCMachineState::get_class_static(), Variant());
}

Array SCMachineBase::active_chain() {
	arrive();
	Array chain = new_state_array();
	for (const SCRun *run = runs.root(); run; run = run->get_children().empty() ? nullptr : run->get_children()[0]) {
		chain.push_back(run->state);
	}
	return chain;
}

Array SCMachineBase::active_states() {
	arrive();
	Array states = new_state_array();
	for (const SCRun *run : runs.live()) {
		states.push_back(run->state);
	}
	return states;
}

bool SCMachineBase::is_in_state(const Ref<Resource> &p_state) {
	arrive();
	return runs.find_state(p_state.ptr()) != nullptr;
}

int64_t SCMachineBase::_core_live_runs() { return (int64_t)runs.live().size(); }

Array SCMachineBase::live_rows() {
	Hold hold(this);
	Array rows;
	for (const SCRun *run : hold.live_runs()) {
		for (uint32_t i = 0; i < run->actions.size(); i++) {
			const SCActionFacts &facts = run->list->actions[i];
			if (!facts.object) {
				continue;
			}
			const SCRun::Action &action = run->actions[i];
			const char *word = facts.is_off() ? "off"
					: !action.entered		  ? "waiting"
					: action.finished		  ? "done"
											  : "running";
			const Variant live_words = facts.object->call(SC_NAME("live_words"), this);
			rows.push_back(Array::make(String(run->state->state_name), i, word, live_words));
		}
	}
	return rows;
}

std::vector<Object *> SCMachineBase::actions_at_work() {
	std::vector<Object *> at_work;
	for (const SCRun *run : runs.live()) {
		for (uint32_t i = 0; i < run->actions.size(); i++) {
			if (run->actions[i].entered && !run->actions[i].finished) {
				at_work.push_back(run->list->actions[i].object);
			}
		}
	}
	return at_work;
}

Object *SCMachineBase::action_without_time() {
	const SCRun *around = asked_run();
	for (const SCRun *run : runs.live()) {
		for (uint32_t i = 0; i < run->actions.size() && around->state->contains(run->state.ptr()); i++) {
			if (run->waits_for_time(i)) {
				return run->list->actions[i].object;
			}
		}
	}
	return nullptr;
}

Ref<Resource> SCMachineBase::running_state() {
	const SCRun *run = asked_run();
	return run ? Ref<Resource>(run->state) : Ref<Resource>();
}

Ref<Resource> SCMachineBase::previous_state() {
	const SCRun *run = asked_run();
	return run ? Ref<Resource>(run->previous) : Ref<Resource>();
}

Ref<Resource> SCMachineBase::last_other_state() {
	const SCRun *run = asked_run();
	return run ? Ref<Resource>(run->came_from) : Ref<Resource>();
}

StringName SCMachineBase::last_event() {
	const SCRun *run = asked_run();
	return run ? run->entering_event : StringName();
}

double SCMachineBase::state_time() {
	SCRun *run = asked_run();
	if (!run) {
		return 0.0;
	}
	run->is_timed = true;
	return machine_time() - run->enter_time;
}

bool SCMachineBase::sub_state_finished() {
	const SCRun *run = asked_run();
	return run && run->inner_finished;
}

bool SCMachineBase::actions_done() {
	const SCRun *run = asked_run();
	return run && run->all_finished();
}

bool SCMachineBase::actions_done_except(int p_index) {
	const SCRun *run = asked_run();
	if (!run) {
		return false;
	}
	for (size_t i = 0; i < run->actions.size(); i++) {
		if ((int)i != p_index && !run->actions[i].finished) {
			return false;
		}
	}
	return true;
}

bool SCMachineBase::is_finished(int p_index) {
	const SCRun *run = asked_run();
	return run && run->has_action(p_index) && run->actions[(size_t)p_index].finished;
}

bool SCMachineBase::still_here() const { return calling && calling->is_alive() && begun; }

Dictionary SCMachineBase::slot(int p_index) {
	const Dictionary memory = slot_to_keep(p_index);
	if (SCRun *run = asked_run(); run && run->has_action(p_index)) {
		run->actions[(size_t)p_index].is_shown = true;
		run->actions[(size_t)p_index].settle_memory();
	}
	return memory;
}

Dictionary SCMachineBase::slot_to_keep(int p_index) {
	SCRun *run = asked_run();
	if (!run || !run->has_action(p_index)) {
		return Dictionary();
	}
	Variant &memory = run->actions[(size_t)p_index].memory;
	if (memory.get_type() != Variant::DICTIONARY) {
		memory = Dictionary();
	}
	return memory;
}

SCOwnMemory &SCMachineBase::own_memory(int p_index, SCMakeMemory p_make) {
	SCRun *run = asked_run();
	if (!run || !run->has_action(p_index)) {
		// As with slot, nobody keeps what is written here.
		nobodys_memory = p_make();
		return *nobodys_memory;
	}
	SCRun::Action &action = run->actions[(size_t)p_index];
	if (action.made_by != p_make) {
		action.own_memory = p_make();
		action.made_by = p_make;
	}
	if (!action.remembers || action.is_shown) {
		action.remembers = true;
		action.settle_memory();
	}
	return *action.own_memory;
}

Dictionary SCMachineBase::_core_root_slot(int p_index) {
	SCRun *root = runs.root();
	if (!root || !root->has_action(p_index)) {
		return Dictionary();
	}
	root->actions[(size_t)p_index].settle_memory();
	const Variant &memory = root->actions[(size_t)p_index].memory;
	return memory.get_type() == Variant::DICTIONARY ? (Dictionary)memory : Dictionary();
}
