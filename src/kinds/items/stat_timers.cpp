// Changes of stats that run out: the static methods of SCModifyStatAction.
//
// The timers belong to the tree, so they outlast the state and the machine. One that was replaced or forgotten meanwhile
// goes on running and does nothing when it ends: each change knows the number of its latest timer.
#include "common/callable.h"
#include "common/ids.h"
#include "common/names.h"
#include "kinds/boosts.h"
#include "kinds/items/modify_stat.h"
#include "sc_machine.h"
#include "world/passing.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>

#include <algorithm>
#include <unordered_map>
#include <vector>

namespace {

struct RunningOut {
	StringName stat;
	String source;
	/// Whether the number is a global one, which outlasts the machine.
	bool is_shared;
	uint64_t serial;
	uint64_t timer;
};

/// By machine, in the order in which the changes were first made.
using ChangesByMachine = std::unordered_map<uint64_t, std::vector<RunningOut>>;
ChangesByMachine &all_changes() {
	// Never freed: it holds the engine's texts, and the engine goes first.
	static ChangesByMachine &changes = *new ChangesByMachine;
	return changes;
}
uint64_t last_serial = 0;

template <typename F>
void forget_if(uint64_t machine, F &&is_it) {
	const auto found = all_changes().find(machine);
	if (found != all_changes().end() && std::erase_if(found->second, is_it) && found->second.empty()) {
		all_changes().erase(found);
	}
}

/// Whether another machine has made the same change of a global number since, so that its time has started again.
bool is_made_again(const RunningOut &ended) {
	return std::any_of(all_changes().begin(), all_changes().end(), [&](const auto &changes) {
		return std::any_of(changes.second.begin(), changes.second.end(), [&](const RunningOut &each) {
			return each.is_shared && each.serial > ended.serial && each.stat == ended.stat &&
					each.source == ended.source;
		});
	});
}

/// By the game maker, and not only by the pause that is on, in which the player drinks his potion.
bool is_made_for_pause(const Node *node) {
	int64_t mode = Node::PROCESS_MODE_INHERIT;
	for (; node && mode == Node::PROCESS_MODE_INHERIT; node = node->get_parent()) {
		mode = at_rest(node, SC_NAME("process_mode"));
	}
	return mode == Node::PROCESS_MODE_ALWAYS || mode == Node::PROCESS_MODE_WHEN_PAUSED;
}

void run_out(uint64_t machine, uint64_t serial) {
	RunningOut ended = {};
	forget_if(machine, [&](const RunningOut &each) {
		if (each.serial != serial) {
			return false;
		}
		ended = each;
		return true;
	});
	SCMachineBase *changed = node_of<SCMachineBase>(machine);
	if (ended.serial && (ended.is_shared ? !is_made_again(ended) : changed != nullptr)) {
		stats_script().call(SC_NAME("take_away"), changed, ended.stat, ended.source);
	}
}

} // namespace

void SCModifyStatAction::run_out_later(SCMachineBase *m, const StringName &stat, const String &named, double seconds) {
	ERR_FAIL_NULL(m);
	SceneTree *tree = m->is_inside_tree() ? m->get_tree() : nullptr;
	if (!tree) {
		forget_time(m, stat, named);
	}
	ERR_FAIL_NULL(tree);
	const uint64_t id = m->get_instance_id();
	std::vector<RunningOut> &changes = all_changes()[id];
	auto found = std::find_if(changes.begin(), changes.end(),
			[&](const RunningOut &each) { return each.stat == stat && each.source == named; });
	if (found == changes.end()) {
		found = changes.insert(found, {stat, named, false, 0, 0});
	}
	const SCMachine *node = Object::cast_to<SCMachine>(m);
	found->is_shared = node && node->is_global_value(stat);
	const Ref<SceneTreeTimer> timer = tree->create_timer(seconds, is_made_for_pause(m));
	found->serial = ++last_serial;
	found->timer = timer->get_instance_id();
	timer->connect(SC_NAME("timeout"),
			when_called(timer.ptr(), "Modify Stat: run out",
					[id, serial = found->serial](SceneTreeTimer *) { run_out(id, serial); }));
}

void SCModifyStatAction::forget_time(SCMachineBase *m, const StringName &stat, const String &named) {
	ERR_FAIL_NULL(m);
	forget_if(m->get_instance_id(), [&](const RunningOut &each) { return each.stat == stat && each.source == named; });
}

TypedArray<Array> SCModifyStatAction::running_out(SCMachineBase *m) {
	TypedArray<Array> rows;
	ERR_FAIL_NULL_V(m, rows);
	const auto found = all_changes().find(m->get_instance_id());
	if (found == all_changes().end()) {
		return rows;
	}
	for (const RunningOut &each : found->second) {
		const SceneTreeTimer *timer = Object::cast_to<SceneTreeTimer>(ObjectDB::get_instance(each.timer));
		if (timer && timer->get_time_left() > 0) {
			rows.push_back(Array::make(each.stat, each.source, timer->get_time_left()));
		}
	}
	return rows;
}

void SCModifyStatAction::forget_timers(SCMachineBase *m) {
	ERR_FAIL_NULL(m);
	all_changes().erase(m->get_instance_id());
}
