// Actions that watch variables: they are updated when one of them changes, in place of being asked in every frame.
//
// They answer what they would answer if they were asked. So they don't hear of anything while the machine can't run, but
// afterwards; and the end of a node counts as a change of the variable that holds it. Nothing tells of that end when the
// node is outside of the tree, so the nodes are looked up once a frame, each once however many machines watch it.
#include "common/ids.h"
#include "common/nodes.h"
#include "machine/hold.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/core/object.hpp>

#include <algorithm>

// ---- Telling them ----

bool SCMachineBase::_core_watches(const StringName &p_variable) const {
	return std::any_of(watched_variables.begin(), watched_variables.end(),
			[wanted = name_identity(p_variable)](const StringName &name) { return name_identity(name) == wanted; });
}

void SCMachineBase::_core_hold_write(const StringName &p_variable) {
	if (std::find(held_writes.begin(), held_writes.end(), p_variable) == held_writes.end()) {
		held_writes.push_back(p_variable);
	}
}

/// At the end of the frame they hear of the last value only.
void SCMachineBase::tell_later(const StringName &p_variable) {
	if (std::find(told_later.begin(), told_later.end(), p_variable) != told_later.end()) {
		return;
	}
	told_later.push_back(p_variable);
	const bool is_first = told_later.size() == 1;
	const auto tell = [this] {
		for (const StringName &variable : std::exchange(told_later, {})) {
			hear_of(variable);
		}
	};
	if (is_first && !do_later(tell)) {
		told_later.clear();
	}
}

void SCMachineBase::tell_watchers_of(const StringName &p_variable, int64_t p_newest) {
	constexpr int DEEPEST = 50;
	const Cause cause;
	if (telling_depth >= DEEPEST || !may_set_off_more()) {
		tell_later(p_variable);
		return;
	}
	// The actions that watch it hold the name, so its identity stays good whatever becomes of the caller's.
	const void *const variable = name_identity(p_variable);
	Hold hold(this);
	telling_depth++;
	bool any_finished = false;
	for (SCRun *run : hold.live_runs()) {
		// A run made after the write already read the new value when it was entered.
		if (!run->is_alive() || (p_newest >= 0 && run->get_serial() > (uint64_t)p_newest)) {
			continue;
		}
		const std::vector<SCActionList::Watched> &watched = run->list->watched;
		const auto watchers = std::find_if(watched.begin(), watched.end(),
				[&](const SCActionList::Watched &each) { return name_identity(each.variable) == variable; });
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
			if (run->is_alive() && begun && run->finishes != finishes_before) {
				any_finished = true;
				follow_finish(run, i, Engine::get_singleton()->is_in_physics_frame());
			}
			if (!run->is_alive() || !begun) {
				break;
			}
		}
	}
	telling_depth--;
	if (any_finished && begun) {
		refresh_ticking();
	}
}

void SCMachineBase::hear_of(const StringName &p_variable, int64_t p_newest) {
	if (watchers_wait()) {
		_core_hold_write(p_variable);
	} else {
		tell_watchers_of(p_variable, p_newest);
	}
}

void SCMachineBase::_tell_watchers(const StringName &p_variable) { tell_watchers_of(p_variable, -1); }

void SCMachineBase::_tell_every_watcher() {
	const Hold hold(this);
	const std::vector<StringName> names = watched_variables;
	for (size_t i = 0; i < names.size() && goes_on(); i++) {
		await_end_of(get_value(names[i]));
		hear_of(names[i]);
	}
}

void SCMachineBase::_tell_pending_watchers() {
	const Hold hold(this);
	const std::vector<StringName> names = std::exchange(held_writes, {});
	for (size_t i = 0; i < names.size() && goes_on(); i++) {
		hear_of(names[i]);
	}
}

/// Whether the machine can't run now, so that its actions wouldn't be asked, or still stores what belongs together.
bool SCMachineBase::watchers_wait() const {
	return stores_together > 0 || (!stepping && (paused || (is_inside_tree() && !can_process())));
}

SCMachineBase::StoringTogether::StoringTogether(SCMachineBase *p_machine) : machine(*p_machine) {
	machine.stores_together++;
}

SCMachineBase::StoringTogether::~StoringTogether() {
	machine.stores_together--;
	if (!machine.held_writes.empty() && !machine.watchers_wait()) {
		machine._tell_pending_watchers();
	}
}

// ---- The end of a node ----

void SCMachineBase::await_end_of(const Variant &p_value) {
	const Node *node = live_node(p_value);
	if (node && SCMachineShared::get().watched_nodes[node->get_instance_id()].insert(get_instance_id()).second) {
		awaited_nodes.push_back(node->get_instance_id());
	}
}

void SCMachineBase::stop_awaiting_ends() {
	auto &watched = SCMachineShared::get().watched_nodes;
	for (const uint64_t node : awaited_nodes) {
		const auto found = watched.find(node);
		if (found != watched.end() && found->second.erase(get_instance_id()) && found->second.empty()) {
			watched.erase(found);
		}
	}
}

void SCMachineBase::look_for_ended_nodes() {
	auto &watched = SCMachineShared::get().watched_nodes;
	std::vector<uint64_t> concerned;
	std::erase_if(watched, [&](const auto &p_watched) {
		if (ObjectDB::get_instance(p_watched.first)) {
			return false;
		}
		concerned.insert(concerned.end(), p_watched.second.begin(), p_watched.second.end());
		return true;
	});
	for (const uint64_t id : concerned) {
		if (SCMachineBase *machine = node_of<SCMachineBase>(id)) {
			machine->hear_of_ended_nodes();
		}
	}
}

void SCMachineBase::hear_of_ended_nodes() {
	const Hold hold(this);
	std::erase_if(awaited_nodes, [](uint64_t p_node) { return !ObjectDB::get_instance(p_node); });
	const std::vector<StringName> names = watched_variables;
	for (const StringName &name : names) {
		const Variant held = get_value(name);
		if (held.get_type() == Variant::OBJECT && !live_object(held)) {
			hear_of(name);
		}
	}
}
