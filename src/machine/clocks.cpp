// The small services beside the graph of states: time that passes while a machine sleeps, who sent which event, and how
// long machines take.
//
// One scene tree at a time drives the clocks; see clock.h. The same tree counts its changes, for code that keeps a node
// which it has found there.
#include "common/helper_of.h"
#include "common/ids.h"
#include "common/known_node.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/timed_work.h"
#include "common/unloading.h"
#include "machine/hold.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"
#include "world/changed_parents.h"
#include "world/drawn.h"
#include "world/focus_owner.h"
#include "world/frames_since.h"
#include "world/given.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/engine_debugger.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <algorithm>

static bool debugger_active = false;

// ---- Frame clocks ----

SCFrame SCFrame::current() {
	const Engine *engine = Engine::get_singleton();
	const bool physics = engine->is_in_physics_frame();
	return {physics ? engine->get_physics_frames() : engine->get_process_frames(), physics};
}

static void advance_clocks(bool p_physics) {
	const SceneTree *tree = Object::cast_to<SceneTree>(ObjectDB::get_instance(SCCountedTree::id));
	if (!tree) {
		return;
	}
	const Window *root = tree->get_root();
	const double delta = p_physics ? root->get_physics_process_delta_time() : root->get_process_delta_time();
	SCMachineClock::note_frame(p_physics, delta, tree->is_paused());
	if (tree->is_paused()) {
		show_cameras_moved_in_pause(root, p_physics);
		if (p_physics) {
			keep_given_in_pause();
		}
	}
}

void note_debugger_active() { debugger_active = EngineDebugger::get_singleton()->is_active(); }

static void on_idle_frame() {
	last_idle_frame = Engine::get_singleton()->get_process_frames();
	note_debugger_active();
	advance_clocks(false);
	let_placed_bodies_catch_up();
	SCMachineBase::look_for_ended_nodes();
	SCTimedWork::go_on_without_tween();
	give_focus_back_when_free();
}

static void on_physics_frame() {
	last_told_frame = Engine::get_singleton()->get_physics_frames();
	tell_who_has_left();
	advance_clocks(true);
}

static void on_tree_changed() {
	SCCountedTree::changes++;
	SCMachineBase::let_newcomers_arrive(false);
}

static void unhook_frame_clocks() {
	if (Object *tree = ObjectDB::get_instance(SCCountedTree::id)) {
		tree->disconnect(SC_NAME("tree_changed"), callable_mp_static(&on_tree_changed));
		tree->disconnect(SC_NAME("process_frame"), callable_mp_static(&on_idle_frame));
		tree->disconnect(SC_NAME("physics_frame"), callable_mp_static(&on_physics_frame));
	}
	SCCountedTree::id = 0;
	SCCountedTree::changes++;
}

void SCMachineBase::hook_frame_clocks_if_needed(SceneTree *p_tree) {
	if (!p_tree || p_tree->get_instance_id() == SCCountedTree::id || Engine::get_singleton()->is_editor_hint()) {
		return;
	}
	unhook_frame_clocks();
	SCCountedTree::id = p_tree->get_instance_id();
	p_tree->connect(SC_NAME("tree_changed"), callable_mp_static(&on_tree_changed));
	p_tree->connect(SC_NAME("process_frame"), callable_mp_static(&on_idle_frame));
	p_tree->connect(SC_NAME("physics_frame"), callable_mp_static(&on_physics_frame));
}

bool SCMachineBase::_core_count_game_time() {
	if (!is_inside_tree()) {
		return false;
	}
	hook_frame_clocks_if_needed(get_tree());
	return true;
}

bool SCMachineBase::is_debugger_active() { return debugger_active; }

SC_NATIVES(clocks) { register_native_helper("played_seconds", &helper_of<&SCMachineClock::played_seconds>); }

// ---- Shutdown ----

void SCMachineShared::release() {
	// Letting its things go can ask for knowledge about states that go along, so it is out of reach first.
	delete std::exchange(made, nullptr);
}

SC_AT_UNLOADING(machine_runtime) {
	unhook_frame_clocks();
	SCMachineShared::release();
}

// ---- Senders ----

void SCMachineBase::note_sender(const StringName &p_sent, Object *p_from) {
	if (p_from && !p_sent.is_empty()) {
		SCMachineShared::get().senders[p_sent] = p_from->get_instance_id();
	}
}

Object *SCMachineBase::sender_of(const StringName &p_sent) {
	const auto &senders = SCMachineShared::get().senders;
	const auto found = senders.find(p_sent);
	return found == senders.end() ? nullptr : ObjectDB::get_instance(found->second);
}

Node *SCMachineBase::last_event_sender() const { return node_of(taken_event.sender); }

Variant SCMachineBase::event_data(const StringName &p_event_name) const {
	return p_event_name == taken_event.name ? taken_event.data : Variant();
}

void SCMachineBase::set_quest_events(const Array &p_events) {
	auto &quest_events = SCMachineShared::get().quest_events;
	quest_events.clear();
	for (int64_t i = 0; i < p_events.size(); i++) {
		quest_events[p_events[i]] = true;
	}
}

// ---- Measuring ----

void SCMachineBase::set_measuring(bool p_on) { measured_time.on = p_on; }
bool SCMachineBase::get_measuring() { return measured_time.on; }
int64_t SCMachineBase::get_measured_usec() { return measured_time.usec; }
void SCMachineBase::set_measured_usec(int64_t p_usec) { measured_time.usec = p_usec; }
int64_t SCMachineBase::get_measured_physics_usec() { return measured_time.physics_usec; }
void SCMachineBase::set_measured_physics_usec(int64_t p_usec) { measured_time.physics_usec = p_usec; }
