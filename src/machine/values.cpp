// The machine's variables: reading, writing within limits, sharing, and waking the actions that watch them.
//
// Until the design is taken in, the values lie in the node's own table; from then on in a map keyed by interned names.
// One write can set off others: variables limited by the written one are clamped again, and actions that watch it are
// updated and write in turn. Both are bounded in depth.
//
// A global variable has one value for the whole game. The table keeps it as the writer's limits left it, and each machine
// that shares the variable has it within its own limits. A write first gives the value to all of them and then tells
// those who watch it, so whoever hears of it finds the same value everywhere, and what a watcher corrects stays so.
#include "common/ids.h"
#include "common/names.h"
#include "common/values.h"
#include "machine/hold.h"
#include "sc_machine_base.h"

#include <godot_cpp/core/math.hpp>
#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/typed_dictionary.hpp>

#include <algorithm>

static bool same_value(const Variant &p_a, const Variant &p_b) {
	return p_a.get_type() == p_b.get_type() && p_a == p_b;
}

// ---- Where the values lie ----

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

void SCMachineBase::let_go_of_compiled_values() {
	values_compiled = false;
	values.clear();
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
	if (!ValuesOnly::many) {
		arrive();
	}
	if (!values_compiled) {
		learn_values();
	}
	return held_value(p_variable_name, p_fallback);
}

Variant SCMachineBase::held_value(const StringName &p_variable_name, const Variant &p_fallback) const {
	if (values_compiled) {
		const Variant *held = values.find(p_variable_name);
		return held ? *held : p_fallback;
	}
	return value_table.get(p_variable_name, p_fallback);
}

bool SCMachineBase::has_value(const StringName &p_variable_name) {
	if (values_compiled) {
		return values.find(p_variable_name) != nullptr;
	}
	learn_values();
	return value_table.has(p_variable_name);
}

// ---- Limits ----

Variant SCMachineBase::_limit_value(const Variant &p_bound) {
	if (p_bound.get_type() == Variant::NIL || p_bound.get_type() == Variant::FLOAT) {
		return p_bound;
	}
	const Variant held = held_value(p_bound);
	return is_number(held) ? Variant((double)held) : Variant();
}

Array SCMachineBase::limits_of(const StringName &p_variable_name) {
	const Array bounds = limits.get(p_variable_name, Variant());
	return bounds.size() < 2 ? Array::make(Variant(), Variant())
							 : Array::make(_limit_value(bounds[0]), _limit_value(bounds[1]));
}

Variant SCMachineBase::_within_limits(const StringName &p_variable_name, const Variant &p_value) {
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
	arrive_unless_scenes_come();
	if (!values_compiled) {
		learn_values();
	}
	set_within_limits(p_variable_name, limits.is_empty() ? p_value : _within_limits(p_variable_name, p_value), true);
}

void SCMachineBase::set_within_limits(const StringName &p_variable_name, const Variant &p_value, bool p_tells) {
	const Hold hold(this);
	const Cause cause;
	Variant known = p_value;
	const bool is_news = store(p_variable_name, known) && p_tells;
	if (shares.is_empty() || !shares.has(p_variable_name)) {
		follow_write(p_variable_name, is_news);
		return;
	}
	if (is_news) {
		note_unheard(p_variable_name, known);
	}
	pass_on(p_variable_name, p_value, this);
}

void SCMachineBase::_write(const StringName &p_variable_name, const Variant &p_value, bool p_limited) {
	const Hold hold(this);
	Variant known = p_limited || limits.is_empty() ? p_value : _within_limits(p_variable_name, p_value);
	const bool is_news = store(p_variable_name, known);
	follow_write(p_variable_name, is_news);
}

/// The first half of a write, which runs nobody else's code. It answers whether this is news for those who watch the
/// variable, and gives the old value, which the caller lets go of in the end: an object may go with it.
bool SCMachineBase::store(const StringName &p_name, Variant &r_value) {
	const bool is_watched = _core_watches(p_name);
	const Variant value = is_watched ? r_value : Variant();
	const bool is_new = !exchange_value(p_name, r_value);
	if (!values_changed) {
		values_changed = true;
		// A machine that steps reports after its step.
		if (is_debugger_active() && !is_processing() && !is_physics_processing()) {
			call_deferred(SC_NAME("_send_changed_values"));
		}
	}
	const bool is_news = is_watched && (is_new || !same_value(r_value, value));
	if (is_news && value.get_type() == Variant::OBJECT) {
		await_end_of(value);
	}
	return is_news;
}

/// The second half: what the variable limits is brought back within its limits, and those who watch it hear of it.
void SCMachineBase::follow_write(const StringName &p_name, bool p_is_news) {
	if (!limited_by.is_empty()) {
		clamp_dependents(p_name);
	}
	if (p_is_news) {
		hear_of(p_name);
	}
}

void SCMachineBase::note_unheard(const StringName &p_name, const Variant &p_known) {
	for (const Unheard &each : unheard) {
		if (each.variable == p_name) {
			return;
		}
	}
	unheard.push_back({p_name, p_known});
}

/// Whether the variable has another value now than when its watchers last heard of it.
bool SCMachineBase::take_unheard(const StringName &p_name) {
	const auto found =
			std::find_if(unheard.begin(), unheard.end(), [&](const Unheard &each) { return each.variable == p_name; });
	if (found == unheard.end()) {
		return false;
	}
	const Unheard taken = std::move(*found);
	unheard.erase(found);
	return !same_value(taken.known, held_value(p_name));
}

/// Keeps the variables whose limits name the written one within them.
void SCMachineBase::clamp_dependents(const StringName &p_variable_name) {
	constexpr int DEEPEST = 8;
	if (clamp_depth >= DEEPEST || !limited_by.has(p_variable_name)) {
		return;
	}
	clamp_depth++;
	const bool limits_all = shares.has(p_variable_name);
	const Array dependents = limited_by[p_variable_name];
	for (int64_t i = 0; i < dependents.size(); i++) {
		const StringName dependent = dependents[i];
		if (!has_value(dependent)) {
			continue;
		}
		const Variant held = held_value(dependent);
		const Variant within = _within_limits(dependent, held);
		if (same_value(held, within)) {
			// A bar that follows the variable shows its limits too.
			if (_core_watches(dependent)) {
				hear_of(dependent);
			}
			continue;
		}
		// What all machines are limited by limits a global variable for all, also for those that start later.
		if (limits_all && shares.has(dependent)) {
			set_within_limits(dependent, within, true);
		} else {
			_write(dependent, within);
		}
	}
	clamp_depth--;
}

/// Puts the value in the place of the one that the variable has. False when the machine lacks the variable, which it then
/// gets.
bool SCMachineBase::exchange_value(const StringName &p_name, Variant &r_value) {
	if (!values_compiled) {
		const bool existed = value_table.has(p_name);
		const Variant old = value_table.get(p_name, Variant());
		value_table[p_name] = r_value;
		r_value = old;
		return existed;
	}
	if (Variant *held = values.find(p_name)) {
		std::swap(*held, r_value);
		return true;
	}
	values.add(p_name, r_value);
	r_value = Variant();
	return false;
}

void SCMachineBase::plain_store(const StringName &p_name, const Variant &p_value) {
	Variant value = p_value;
	exchange_value(p_name, value);
}

void SCMachineBase::_core_bind_globals(const Dictionary &p_global_values, const Dictionary &p_sharing) {
	SCMachineShared &shared = SCMachineShared::get();
	shared.global_values = p_global_values;
	shared.sharing = p_sharing;
}

void SCMachineBase::_share(const StringName &p_variable_name, const Variant &p_value) {
	const Hold hold(this);
	pass_on(p_variable_name, p_value, this);
}

void SCMachineBase::pass_on(const StringName &p_variable_name, const Variant &p_value, SCMachineBase *p_writer) {
	const Cause cause;
	SCMachineShared &shared = SCMachineShared::get();
	const StringName name = p_variable_name;
	const Variant value = p_value;
	// They are told by id, since whoever hears of it may free others.
	std::vector<uint64_t> followers;
	const auto note_follower = [&](SCMachineBase *p_machine) {
		const bool limits_others = !p_machine->limited_by.is_empty() && p_machine->limited_by.has(name);
		if (limits_others || !p_machine->unheard.empty()) {
			followers.push_back(p_machine->get_instance_id());
		}
	};
	shared.global_values[name] = value;
	if (p_writer) {
		note_follower(p_writer);
	}
	const Array machines = shared.sharing.get(name, Array());
	for (int64_t i = 0; i < machines.size(); i++) {
		SCMachineBase *machine = Object::cast_to<SCMachineBase>(machines[i].get_validated_object());
		if (machine && machine != p_writer) {
			const Hold hold(machine);
			Variant known = machine->_within_limits(name, value);
			if (machine->store(name, known)) {
				machine->note_unheard(name, known);
			}
			note_follower(machine);
		}
	}
	for (const uint64_t id : followers) {
		if (SCMachineBase *machine = node_of<SCMachineBase>(id)) {
			const Hold hold(machine);
			machine->follow_write(name, machine->take_unheard(name));
		}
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
