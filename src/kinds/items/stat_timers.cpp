// Changes of stats that run out: the static methods of SCModifyStatAction.
//
// The timers belong to the tree, so they outlast the state and the machine. One that was replaced or forgotten meanwhile
// goes on running and does nothing when it ends: each change knows the number of its latest timer.
//
// Changes of a global number belong to nobody, as it has one value for all: made again by another machine, the same change
// begins its time anew.
#include "common/callable.h"
#include "common/ids.h"
#include "common/names.h"
#include "kinds/boosts.h"
#include "kinds/items/modify_stat.h"
#include "sc_machine.h"
#include "sc_native_actions.h"
#include "world/passing.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>

#include <algorithm>
#include <unordered_map>
#include <vector>

namespace {

struct RunningOut {
	StringName stat;
	String source;
	/// Who has made it, or 0 when a saved game has brought it back.
	uint64_t machine;
	uint64_t serial;
	uint64_t timer;
};

/// By the machine whose number it is, in the order in which the changes were first made.
using ChangesByOwner = std::unordered_map<uint64_t, std::vector<RunningOut>>;
constexpr uint64_t NOBODY = 0;
ChangesByOwner &all_changes() {
	// Never freed: it holds the engine's texts, and the engine goes first.
	static ChangesByOwner &changes = *new ChangesByOwner;
	return changes;
}
uint64_t last_serial = 0;

uint64_t owner_of(const SCMachineBase *machine, const StringName &stat) {
	const SCMachine *node = Object::cast_to<SCMachine>(machine);
	return !machine || (node && node->is_global_value(stat)) ? NOBODY : machine->get_instance_id();
}

template <typename F>
void forget_if(uint64_t owner, F &&is_it) {
	const auto found = all_changes().find(owner);
	if (found != all_changes().end() && std::erase_if(found->second, is_it) && found->second.empty()) {
		all_changes().erase(found);
	}
}

void forget(uint64_t owner, const StringName &stat, const String &source) {
	forget_if(owner, [&](const RunningOut &each) { return each.stat == stat && each.source == source; });
}

template <typename F>
void add_rows(TypedArray<Array> &rows, uint64_t owner, F &&is_wanted) {
	const auto found = all_changes().find(owner);
	if (found == all_changes().end()) {
		return;
	}
	for (const RunningOut &each : found->second) {
		const SceneTreeTimer *timer = Object::cast_to<SceneTreeTimer>(ObjectDB::get_instance(each.timer));
		if (timer && timer->get_time_left() > 0 && is_wanted(each)) {
			rows.push_back(Array::make(each.stat, each.source, timer->get_time_left()));
		}
	}
}

/// By the game maker, and not only by the pause that is on, in which the player drinks his potion.
bool is_made_for_pause(const Node *node) {
	int64_t mode = Node::PROCESS_MODE_INHERIT;
	for (; node && mode == Node::PROCESS_MODE_INHERIT; node = node->get_parent()) {
		mode = at_rest(node, SC_NAME("process_mode"));
	}
	return mode == Node::PROCESS_MODE_ALWAYS || mode == Node::PROCESS_MODE_WHEN_PAUSED;
}

void run_out(uint64_t owner, uint64_t serial) {
	RunningOut ended = {};
	forget_if(owner, [&](const RunningOut &each) {
		if (each.serial != serial) {
			return false;
		}
		ended = each;
		return true;
	});
	SCMachineBase *changed = node_of<SCMachineBase>(ended.machine);
	if (ended.serial && (owner == NOBODY || changed)) {
		stats_script().call(SC_NAME("take_away"), changed, ended.stat, ended.source);
	}
}

/// Without a machine it is a global number.
void run_out_in(
		SceneTree *tree, const SCMachineBase *machine, const StringName &stat, const String &source, double seconds) {
	const uint64_t owner = owner_of(machine, stat);
	std::vector<RunningOut> &changes = all_changes()[owner];
	auto found = std::find_if(changes.begin(), changes.end(),
			[&](const RunningOut &each) { return each.stat == stat && each.source == source; });
	if (found == changes.end()) {
		found = changes.insert(found, {stat, source, 0, 0, 0});
	}
	const Ref<SceneTreeTimer> timer = tree->create_timer(seconds, is_made_for_pause(machine));
	found->machine = machine ? machine->get_instance_id() : 0;
	found->serial = ++last_serial;
	found->timer = timer->get_instance_id();
	timer->connect(SC_NAME("timeout"),
			when_called(timer.ptr(), "Modify Stat: run out",
					[owner, serial = found->serial](SceneTreeTimer *) { run_out(owner, serial); }));
}

// For the script that changes numbers.

/// (stat, source, seconds)
Variant global_run_out_helper(const Array &arguments) {
	SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
	ERR_FAIL_COND_V(arguments.size() != 3 || !tree, Variant());
	run_out_in(tree, nullptr, arguments[0], arguments[1], arguments[2]);
	return Variant();
}
/// (stat, source)
Variant global_forget_helper(const Array &arguments) {
	ERR_FAIL_COND_V(arguments.size() != 2, Variant());
	forget(NOBODY, arguments[0], arguments[1]);
	return Variant();
}
Variant global_rows_helper(const Array &) {
	TypedArray<Array> rows;
	add_rows(rows, NOBODY, [](const RunningOut &) { return true; });
	return rows;
}

} // namespace

SC_NATIVES(stat_timers) {
	register_native_helper("global_stat_run_out_later", &global_run_out_helper);
	register_native_helper("global_stat_forget_time", &global_forget_helper);
	register_native_helper("global_stats_running_out", &global_rows_helper);
}

void SCModifyStatAction::run_out_later(SCMachineBase *m, const StringName &stat, const String &named, double seconds) {
	ERR_FAIL_NULL(m);
	SceneTree *tree = m->is_inside_tree() ? m->get_tree() : nullptr;
	if (!tree) {
		forget_time(m, stat, named);
	}
	ERR_FAIL_NULL(tree);
	run_out_in(tree, m, stat, named, seconds);
}

void SCModifyStatAction::forget_time(SCMachineBase *m, const StringName &stat, const String &named) {
	ERR_FAIL_NULL(m);
	forget(owner_of(m, stat), stat, named);
}

TypedArray<Array> SCModifyStatAction::running_out(SCMachineBase *m) {
	TypedArray<Array> rows;
	ERR_FAIL_NULL_V(m, rows);
	const uint64_t id = m->get_instance_id();
	for (const uint64_t owner : {id, NOBODY}) {
		add_rows(rows, owner, [id](const RunningOut &each) { return each.machine == id; });
	}
	return rows;
}

void SCModifyStatAction::forget_timers(SCMachineBase *m) {
	ERR_FAIL_NULL(m);
	const uint64_t id = m->get_instance_id();
	for (const uint64_t owner : {id, NOBODY}) {
		forget_if(owner, [id](const RunningOut &each) { return each.machine == id; });
	}
}
