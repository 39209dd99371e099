// The machine's variables: reading, writing within limits, sharing, and waking the actions that watch them.
//
// Until the design is taken in, the values lie in the node's own table; from then on in a map keyed by interned names.
// One write can set off others: variables limited by the written one are clamped again, and actions that watch it are
// updated and write in turn. Both are bounded in depth.
//
// A global variable has one value for the whole game. The table keeps it as the writer's limits left it, and each
// machine that shares the variable has it within its own limits. A write first gives the value to all of them and then
// tells the actions that watch it, so each finds the same value everywhere, and what a watcher corrects stays so.
#include "common/ids.h"
#include "common/names.h"
#include "common/values.h"
#include "machine/hold.h"
#include "sc_machine_base.h"

#include <godot_cpp/core/math.hpp>
#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/typed_dictionary.hpp>

#include <algorithm>
#include <cmath>
#include <utility>

static bool same_value(const Variant &p_a, const Variant &p_b) {
	return p_a.get_type() == p_b.get_type() && p_a == p_b;
}

/// One variable of a machine.
class SCMachineBase::Variable {
	SCMachineBase &machine;
	const StringName &name;

	void clamp_dependents() const;

public:
	Variable(SCMachineBase *p_machine, const StringName &p_name) : machine(*p_machine), name(p_name) {}

	/// As it is, without a first state's say.
	Variant held(const Variant &p_fallback = Variant()) const {
		if (machine.values_compiled) {
			const Variant *value = machine.values.find(name);
			return value ? *value : p_fallback;
		}
		return machine.value_table.get(name, p_fallback);
	}
	/// Puts the value in the place of the one that the variable has. False when the machine lacks the variable, which it then
	/// gets.
	bool exchange(Variant &r_value) const {
		if (!machine.values_compiled) {
			const bool existed = machine.value_table.has(name);
			const Variant old = machine.value_table.get(name, Variant());
			machine.value_table[name] = r_value;
			r_value = old;
			return existed;
		}
		if (Variant *value = machine.values.find(name)) {
			std::swap(*value, r_value);
			return true;
		}
		machine.values.add(name, r_value);
		r_value = Variant();
		return false;
	}
	bool store(Variant &r_value) const;
	void forget_count(const Variant &p_written) const;
	void note_unheard(const Variant &p_known) const;
	bool take_unheard() const;
	void follow_write(bool p_is_news) const;
};

// ---- Where the values lie ----

void SCMachineBase::compile_values(const Dictionary &p_values) {
	counts.clear();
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
	return Variable(this, p_variable_name).held(p_fallback);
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
	const Variant held = Variable(this, p_bound).held();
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

void SCMachineBase::show_count(const StringName &p_variable_name, const Variant &p_shown, double p_exact) {
	counts[p_variable_name] = {p_exact, true};
	set_value(p_variable_name, p_shown);
}

std::optional<double> SCMachineBase::count_behind(const StringName &p_variable_name) const {
	const auto count = counts.find(p_variable_name);
	return count == counts.end() ? std::nullopt : std::optional(count->second.exact);
}

/// Not as the clock itself writes it, unless a limit has made another number of it.
void SCMachineBase::Variable::forget_count(const Variant &p_written) const {
	const auto count = machine.counts.find(name);
	if (count == machine.counts.end()) {
		return;
	}
	const bool is_by_clock = std::exchange(count->second.is_being_shown, false);
	if (!is_by_clock || std::abs((double)p_written - count->second.exact) >= 1) {
		machine.counts.erase(count);
	}
}

void SCMachineBase::set_within_limits(const StringName &p_variable_name, const Variant &p_value, bool p_tells) {
	const Hold hold(this);
	const Cause cause;
	const Variable variable(this, p_variable_name);
	Variant known = p_value;
	const bool is_news = variable.store(known) && p_tells;
	if (shares.is_empty() || !shares.has(p_variable_name)) {
		variable.follow_write(is_news);
		return;
	}
	if (is_news) {
		variable.note_unheard(known);
	}
	pass_on(p_variable_name, p_value, this);
}

void SCMachineBase::_write(const StringName &p_variable_name, const Variant &p_value, bool p_limited) {
	const Hold hold(this);
	const Variable variable(this, p_variable_name);
	Variant known = p_limited || limits.is_empty() ? p_value : _within_limits(p_variable_name, p_value);
	variable.follow_write(variable.store(known));
}

/// The first half of a write, which runs nobody else's code. It answers whether this is news for the actions that watch
/// the variable, and gives the old value, which the caller lets go of in the end: an object may go with it.
bool SCMachineBase::Variable::store(Variant &r_value) const {
	const bool is_watched = machine._core_watches(name);
	const Variant value = is_watched ? r_value : Variant();
	if (!machine.counts.empty()) {
		forget_count(r_value);
	}
	const bool is_new = !exchange(r_value);
	if (!machine.values_changed) {
		machine.values_changed = true;
		// A machine that steps reports after its step.
		if (is_debugger_active() && !machine.is_processing() && !machine.is_physics_processing()) {
			machine.call_deferred(SC_NAME("_send_changed_values"));
		}
	}
	const bool is_news = is_watched && (is_new || !same_value(r_value, value));
	if (is_news && value.get_type() == Variant::OBJECT) {
		machine.await_end_of(value);
	}
	return is_news;
}

/// The second half: what the variable limits is brought back within its limits, and its watchers hear of it.
void SCMachineBase::Variable::follow_write(bool p_is_news) const {
	if (!machine.limited_by.is_empty()) {
		clamp_dependents();
	}
	if (p_is_news) {
		machine.hear_of(name);
	}
}

void SCMachineBase::Variable::note_unheard(const Variant &p_known) const {
	for (const Unheard &each : machine.unheard) {
		if (each.variable == name) {
			return;
		}
	}
	machine.unheard.push_back({name, p_known});
}

/// Whether the variable has another value now than when its watchers last heard of it.
bool SCMachineBase::Variable::take_unheard() const {
	const auto found = std::find_if(machine.unheard.begin(), machine.unheard.end(),
			[this](const Unheard &each) { return each.variable == name; });
	if (found == machine.unheard.end()) {
		return false;
	}
	const Unheard taken = std::move(*found);
	machine.unheard.erase(found);
	return !same_value(taken.known, held());
}

/// Keeps the variables whose limits name the written one within them.
void SCMachineBase::Variable::clamp_dependents() const {
	constexpr int DEEPEST = 8;
	if (machine.clamp_depth >= DEEPEST || !machine.limited_by.has(name)) {
		return;
	}
	machine.clamp_depth++;
	const bool limits_all = machine.shares.has(name);
	const Array dependents = machine.limited_by[name];
	for (int64_t i = 0; i < dependents.size(); i++) {
		const StringName dependent = dependents[i];
		if (!machine.has_value(dependent)) {
			continue;
		}
		const Variant value = Variable(&machine, dependent).held();
		const Variant within = machine._within_limits(dependent, value);
		if (same_value(value, within)) {
			// A bar that follows the variable shows its limits too.
			if (machine._core_watches(dependent)) {
				machine.hear_of(dependent);
			}
			continue;
		}
		// What all machines are limited by limits a global variable for all, also for those that start later.
		if (limits_all && machine.shares.has(dependent)) {
			machine.set_within_limits(dependent, within, true);
		} else {
			machine._write(dependent, within);
		}
	}
	machine.clamp_depth--;
}

void SCMachineBase::plain_store(const StringName &p_name, const Variant &p_value) {
	Variant value = p_value;
	Variable(this, p_name).exchange(value);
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
	// The machines are told by id, since one that hears of it may free others.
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
			const Variable variable(machine, name);
			Variant known = machine->_within_limits(name, value);
			if (variable.store(known)) {
				variable.note_unheard(known);
			}
			note_follower(machine);
		}
	}
	for (const uint64_t id : followers) {
		if (SCMachineBase *machine = node_of<SCMachineBase>(id)) {
			const Hold hold(machine);
			const Variable variable(machine, name);
			variable.follow_write(variable.take_unheard());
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
