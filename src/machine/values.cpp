// The machine's variables: reading, writing within limits, sharing, and waking the actions that watch them.
//
// Until the design is taken in, the values lie in the node's own table; from then on in a map keyed by interned names.
// One write can set off others: variables limited by the written one are clamped again, and actions that watch it are
// updated and write in turn. Both are bounded in depth.
#include "common/names.h"
#include "common/values.h"
#include "machine/hold.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>

using namespace godot;

static bool same_value(const Variant &p_a, const Variant &p_b) {
	return p_a.get_type() == p_b.get_type() && p_a == p_b;
}

// ---- Where the values lie ----

void SCMachineBase::fetch_value_tables() {
	if (has_tables) {
		return;
	}
	has_tables = true;
	value_table = get(SC_NAME("values"));
	limits = get(SC_NAME("_limits"));
	limited_by = get(SC_NAME("_limited_by"));
	shares = get(SC_NAME("_shares"));
}

void SCMachineBase::compile_values(const Dictionary &p_values) {
	values.clear();
	const Array names = p_values.keys();
	for (int64_t i = 0; i < names.size(); i++) {
		const StringName name = names[i];
		if (Variant *held = values.find(name)) {
			*held = p_values[names[i]];
		} else {
			values.add(name, p_values[names[i]]);
		}
	}
	values_compiled = true;
}

void SCMachineBase::take_value_table(const Dictionary &p_table) {
	values_compiled = false;
	values.clear();
	value_table = p_table;
}

Dictionary SCMachineBase::values_snapshot() const {
	TypedDictionary<StringName, Variant> snapshot;
	for (const auto &entry : values) {
		snapshot[entry.name] = entry.value;
	}
	snapshot.make_read_only();
	return snapshot;
}

// ---- Reading ----

Variant SCMachineBase::get_value(const StringName &p_variable_name, const Variant &p_fallback) {
	if (values_compiled) {
		const Variant *held = values.find(p_variable_name);
		return held ? *held : p_fallback;
	}
	fetch_value_tables();
	return value_table.get(p_variable_name, p_fallback);
}

bool SCMachineBase::has_value(const StringName &p_variable_name) {
	if (values_compiled) {
		return values.find(p_variable_name) != nullptr;
	}
	fetch_value_tables();
	return value_table.has(p_variable_name);
}

// ---- Limits ----

Variant SCMachineBase::_limit_value(const Variant &p_bound) {
	if (p_bound.get_type() == Variant::NIL || p_bound.get_type() == Variant::FLOAT) {
		return p_bound;
	}
	const Variant held = get_value(p_bound, Variant());
	return is_number(held) ? Variant((double)held) : Variant();
}

Array SCMachineBase::limits_of(const StringName &p_variable_name) {
	fetch_value_tables();
	const Array bounds = limits.get(p_variable_name, Variant());
	return bounds.size() < 2 ? Array::make(Variant(), Variant())
							 : Array::make(_limit_value(bounds[0]), _limit_value(bounds[1]));
}

Variant SCMachineBase::_within_limits(const StringName &p_variable_name, const Variant &p_value) {
	fetch_value_tables();
	if (!is_number(p_value) || !limits.has(p_variable_name)) {
		return p_value;
	}
	const Array bounds = limits[p_variable_name];
	if (bounds.size() < 2) {
		return p_value;
	}
	const double number = p_value;
	double within = number;
	if (const Variant low = _limit_value(bounds[0]); low.get_type() != Variant::NIL) {
		within = std::max(within, (double)low);
	}
	if (const Variant high = _limit_value(bounds[1]); high.get_type() != Variant::NIL) {
		within = std::min(within, (double)high);
	}
	// A value that is only a hair outside stays what it was.
	if (Math::is_equal_approx(within, number)) {
		return p_value;
	}
	return p_value.get_type() == Variant::INT ? Variant(nearest_whole(within)) : Variant(within);
}

// ---- Writing ----

void SCMachineBase::set_value(const StringName &p_variable_name, const Variant &p_value) {
	const Hold hold(this);
	const Write write;
	fetch_value_tables();
	const Variant value = limits.is_empty() ? p_value : _within_limits(p_variable_name, p_value);
	_write(p_variable_name, value, true);
	if (!shares.is_empty() && shares.has(p_variable_name)) {
		_share(p_variable_name, value);
	}
}

void SCMachineBase::_write(const StringName &p_variable_name, const Variant &p_value, bool p_limited) {
	const Hold hold(this);
	fetch_value_tables();
	const Variant value = p_limited || limits.is_empty() ? p_value : _within_limits(p_variable_name, p_value);

	// The old value is let go of at the very end, since an object that goes with it may run code of its own.
	Variant old = value;
	bool is_new = false;
	if (!values_compiled) {
		is_new = !value_table.has(p_variable_name);
		old = value_table.get(p_variable_name, Variant());
		value_table[p_variable_name] = value;
	} else if (Variant *held = values.find(p_variable_name)) {
		std::swap(*held, old);
	} else {
		is_new = true;
		values.add(p_variable_name, value);
	}

	if (!values_changed) {
		values_changed = true;
		// A machine that steps reports after its step.
		if (is_debugger_active() && !is_processing() && !is_physics_processing()) {
			call_deferred(SC_NAME("_send_changed_values"));
		}
	}
	if (_core_watches(p_variable_name) && (is_new || !same_value(old, value))) {
		if (_core_holding_writes()) {
			_core_hold_write(p_variable_name);
		} else {
			tell_watchers_of(p_variable_name, -1);
		}
	}
	if (!limited_by.is_empty()) {
		clamp_dependents(p_variable_name);
	}
}

/// Keeps the variables whose limits name the written one within them.
void SCMachineBase::clamp_dependents(const StringName &p_variable_name) {
	constexpr int DEEPEST = 8;
	if (clamp_depth >= DEEPEST || !limited_by.has(p_variable_name)) {
		return;
	}
	clamp_depth++;
	const Array dependents = limited_by[p_variable_name];
	for (int64_t i = 0; i < dependents.size(); i++) {
		const StringName dependent = dependents[i];
		if (!has_value(dependent)) {
			continue;
		}
		const Variant held = get_value(dependent, Variant());
		const Variant within = _within_limits(dependent, held);
		if (!same_value(held, within)) {
			_write(dependent, within, false);
		}
	}
	clamp_depth--;
}

void SCMachineBase::plain_store(const StringName &p_name, const Variant &p_value) {
	if (!values_compiled) {
		fetch_value_tables();
		value_table[p_name] = p_value;
		return;
	}
	if (Variant *held = values.find(p_name)) {
		Variant old = p_value;
		std::swap(*held, old);
	} else {
		values.add(p_name, p_value);
	}
}

void SCMachineBase::_core_bind_globals(const Dictionary &p_global_values, const Dictionary &p_sharing) {
	SCRuntimeShared &shared = SCRuntimeShared::get();
	shared.global_values = p_global_values;
	shared.sharing = p_sharing;
	shared.has_globals = true;
}

void SCMachineBase::_share(const StringName &p_variable_name, const Variant &p_value) {
	SCRuntimeShared &shared = SCRuntimeShared::get();
	if (!shared.has_globals) {
		return;
	}
	const Hold hold(this);
	const Variant value = p_value;
	shared.global_values[p_variable_name] = value;
	const Array machines = ((Array)shared.sharing.get(p_variable_name, Variant())).duplicate();
	for (int64_t i = 0; i < machines.size(); i++) {
		SCMachineBase *machine = Object::cast_to<SCMachineBase>(machines[i].get_validated_object());
		if (machine && machine != this) {
			machine->_write(p_variable_name, value, false);
		}
	}
}

// ---- Watchers ----

bool SCMachineBase::_core_watches(const StringName &p_variable) const {
	return std::any_of(watched_variables.begin(), watched_variables.end(),
			[wanted = name_identity(p_variable)](const StringName &name) { return name_identity(name) == wanted; });
}

void SCMachineBase::_core_hold_write(const StringName &p_variable) {
	if (std::find(held_writes.begin(), held_writes.end(), p_variable) == held_writes.end()) {
		held_writes.push_back(p_variable);
	}
}

void SCMachineBase::tell_watchers_of(const StringName &p_variable, int64_t p_newest) {
	const Write write;
	if (!may_tell_watchers()) {
		return;
	}
	const StringName variable = p_variable;
	Hold hold(this);
	ScratchLists &lists = hold.scratch();
	lists.runs = live_runs();
	telling_depth++;
	bool any_finished = false;
	for (SCRun *run : lists.runs) {
		// A run made after the write already read the new value when it was entered.
		if (!run->alive || (p_newest >= 0 && run->serial > (uint64_t)p_newest)) {
			continue;
		}
		const std::vector<SCActionList::Watched> &watched = run->list->watched;
		const auto watchers = std::find_if(watched.begin(), watched.end(),
				[&](const SCActionList::Watched &each) { return each.variable == variable; });
		if (watchers == watched.end()) {
			continue;
		}
		// The list of a state's watchers is never changed, only replaced, and the old one is kept.
		for (const uint32_t i : watchers->actions) {
			if (!run->actions[i].entered || run->list->actions[i].is_off()) {
				continue;
			}
			const uint32_t finishes_before = run->finishes;
			calling = run;
			update_action(run, i, 0.0);
			if (run->alive && begun && run->finishes != finishes_before) {
				any_finished = true;
				follow_finish(run, i, Engine::get_singleton()->is_in_physics_frame());
			}
			if (!run->alive || !begun) {
				break;
			}
		}
	}
	telling_depth--;
	if (any_finished && begun) {
		refresh_ticking();
	}
}

void SCMachineBase::_tell_watchers(const StringName &p_variable) { tell_watchers_of(p_variable, -1); }

void SCMachineBase::_tell_every_watcher() {
	const Hold hold(this);
	const std::vector<StringName> names = watched_variables;
	for (size_t i = 0; i < names.size() && begun && !_core_holding_writes(); i++) {
		tell_watchers_of(names[i], -1);
	}
}

void SCMachineBase::_tell_pending_watchers() {
	const Hold hold(this);
	const std::vector<StringName> names = std::exchange(held_writes, {});
	for (size_t i = 0; i < names.size() && begun && !_core_holding_writes(); i++) {
		tell_watchers_of(names[i], -1);
	}
}

// ---- Telling the editor ----

void SCMachineBase::_send_changed_values() {
	if (std::exchange(values_changed, false)) {
		call(SC_NAME("_report_values"));
	}
}

void SCMachineBase::report_values_if_changed() {
	if (std::exchange(values_changed, false) && is_debugger_active()) {
		call(SC_NAME("_report_values"));
	}
}
