// Pausing and closing the game; see the header.
#include "kinds/scene/stopping.h"

#include "common/ids.h"
#include "common/loops.h"
#include "common/nodes.h"
#include "common/unloading.h"
#include "sc_machine.h"
#include "world/focus_owner.h"
#include "world/mouse_owner.h"
#include "world/passing.h"

#include <godot_cpp/classes/sub_viewport_container.hpp>

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

// ---- Pause Game ----

void SCPauseGameAction::_bind_methods() {
	using K = SCPauseGameAction;
	about<K>("Freeze the game, or let it run again. To let it go on, lead to a state with another Pause Game, and "
			 "pick Resume under its What. Change Scene lets it go on, too. Everything stops except the nodes told to "
			 "carry on, so a pause menu keeps working while the world behind it holds still. The machine running this "
			 "is set to carry on by itself while the game is paused, so the state that unpauses can still be reached. "
			 "Without that, pausing would freeze the very machine that has to unfreeze the game. When the game runs "
			 "again, that machine goes back to how it was set, so a later pause freezes it like everything else. For a "
			 "cut scene, a Camera2D can be moved meanwhile, but not with its Position Smoothing ticked.");
	setting<&K::what>(choices<What>({{"PAUSE", "Pause"}, {"RESUME", "Resume"}, {"TOGGLE", "Toggle"}}),
			"Freeze it, let it go, or flip whichever it is now.");
	setting<&K::free_the_mouse>(
			"Also show the mouse cursor while paused, and put it back the way the game had it on resuming. Tick it for "
			"a pause menu. Where a script of yours shows it with the same key, as many do on Esc, take that out: the "
			"game "
			"would have it so behind the menu, too.");
	setting<&K::keep_running_path>(
			"The pause menu, or anything else that must keep working while the game is paused. Its buttons can still "
			"be pressed, and everything inside it keeps moving. For a shop, pick the whole screen, with the coins that "
			"it shows. Leave empty to keep only this machine running. While "
			"Fade Screen has covered the screen, a menu is only seen on a CanvasLayer with a Layer above 128.")
			.shown_if([](const K &k) { return k.what != RESUME; });

	ClassDB::bind_method(D_METHOD("_warn_pause", "m", "index"), &K::_warn_pause);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("resume", "tree"), &K::resume);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("_put_machines_back"), &K::_put_machines_back);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("_keep_them_running"), &K::_keep_them_running);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("_kept_running"), &K::_kept_running);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("_mouse_before_pause"), &K::_mouse_before_pause);
	ClassDB::bind_static_method(
			get_class_static(), D_METHOD("_set_mouse_before_pause", "mode"), &K::_set_mouse_before_pause);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("_pauses"), &K::_pauses);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("_end_pause_of", "node"), &K::_end_pause_of);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("_forget_who_is_gone", "tree"), &K::_forget_who_is_gone);
}

static std::unique_ptr<Dictionary> kept_running;
SC_AT_UNLOADING(kept_running) { kept_running.reset(); }

Dictionary SCPauseGameAction::_kept_running() {
	if (!kept_running) {
		kept_running = std::make_unique<Dictionary>();
	}
	return *kept_running;
}

/// What the pause has changed on them. A game that is saved meanwhile knows nothing of it.
static std::vector<uint64_t> kept_awake;

/// By itself it would go on with what it is in: a dialogue box in a talk, which is kept going while the player stands.
static bool pauses_for_a_time(const Node *node) {
	return node->get_process_mode() == Node::PROCESS_MODE_PAUSABLE &&
			at_rest(node, SC_NAME("process_mode")) == Variant(Node::PROCESS_MODE_INHERIT);
}

static void keep_in_mode(Node *node, Node::ProcessMode mode) {
	kept_awake.push_back(put_on(node, SC_NAME("process_mode"), becomes((int64_t)mode), COVERS));
}

/// A game of large pixels may have its menu in a view, and the engine hands keys and clicks on to that only while the container
/// around it runs. All else in there stands still.
static void let_input_reach(const Node *node) {
	Viewport *view = node->is_inside_tree() ? node->get_viewport() : nullptr;
	auto *container = Object::cast_to<SubViewportContainer>(view ? view->get_parent() : nullptr);
	const Node::ProcessMode mode = effective_process_mode(container);
	if (!container || (mode != Node::PROCESS_MODE_INHERIT && mode != Node::PROCESS_MODE_PAUSABLE)) {
		return;
	}
	if (view->get_process_mode() == Node::PROCESS_MODE_INHERIT) {
		keep_in_mode(view, Node::PROCESS_MODE_PAUSABLE);
	}
	keep_in_mode(container, Node::PROCESS_MODE_ALWAYS);
}

/// Pausing twice keeps the mode from before the first pause.
void SCPauseGameAction::keep_running(Node *node) {
	const uint64_t id = node->get_instance_id();
	let_input_reach(node);
	if (!ObjectDB::get_instance(id)) {
		return;
	}
	const Node::ProcessMode before = node->get_process_mode();
	if (before == Node::PROCESS_MODE_ALWAYS) {
		return;
	}
	Dictionary modes = _kept_running();
	if (!modes.has(id)) {
		modes[id] = before;
	}
	keep_in_mode(node, Node::PROCESS_MODE_ALWAYS);
	if (!ObjectDB::get_instance(id)) {
		return;
	}
	SCMachine::process_mode_changed_under(node);
	const TypedArray<Node> inside = node->find_children("*", "", true, false);
	for (const Variant &each : inside) {
		if (Node *child = live_node(each); child && pauses_for_a_time(child)) {
			keep_running(child);
		}
	}
}

void SCPauseGameAction::_keep_them_running() {
	const Array nodes = _kept_running().keys();
	for (const Variant &id : nodes) {
		if (Node *node = ::node_of((uint64_t)id)) {
			keep_running(node);
		}
	}
}

void SCPauseGameAction::_put_machines_back() {
	const Array nodes = _kept_running().keys();
	_kept_running().clear();
	for (const uint64_t change : std::exchange(kept_awake, {})) {
		take_off(change);
	}
	for (const Variant &id : nodes) {
		if (Node *node = ::node_of((uint64_t)id)) {
			SCMachine::process_mode_changed_under(node);
		}
	}
}

int64_t SCPauseGameAction::_mouse_before_pause() { return mouse_behind_menu(); }
void SCPauseGameAction::_set_mouse_before_pause(int64_t mode) { set_mouse_behind_menu(mode); }

/// By one machine, for as long as the game stays paused.
struct SCPause {
	uint64_t machine;
	uint64_t state;
	SCWayHere way_here;

	/// Null for one that is gone, and when somebody else has let the game run again.
	SCMachineBase *machine_there() const {
		SCMachineBase *there = ::node_of<SCMachineBase>(machine);
		return there && there->is_inside_tree() && there->get_tree()->is_paused() ? there : nullptr;
	}
};
static std::vector<SCPause> pauses;

Array SCPauseGameAction::_pauses() {
	Array all;
	for (const SCPause &each : pauses) {
		if (SCMachineBase *machine = each.machine_there()) {
			Dictionary about;
			about["machine"] = machine;
			about["state"] = ObjectDB::get_instance(each.state);
			about["asked_by"] = ::node_of(each.way_here.asked_by);
			about["asked_since"] = each.way_here.asked_since;
			about["since"] = each.way_here.since;
			all.push_back(about);
		}
	}
	return all;
}

static bool is_gone(uint64_t id) {
	const Node *node = ::node_of(id);
	return !node || is_going(node);
}

void SCPauseGameAction::_forget_who_is_gone(SceneTree *tree) {
	const size_t ended = std::erase_if(pauses, [](const SCPause &each) { return is_gone(each.machine); });
	if (ended > 0 && pauses.empty()) {
		resume(tree);
	}
}

void SCPauseGameAction::_end_pause_of(Node *node) {
	const size_t ended = std::erase_if(pauses, [node](const SCPause &each) {
		SCMachineBase *machine = each.machine_there();
		return machine && (machine == node || node->is_ancestor_of(machine));
	});
	if (ended > 0 &&
			std::none_of(pauses.begin(), pauses.end(), [](const SCPause &each) { return each.machine_there(); })) {
		resume(node->get_tree());
	}
}

/// Whether the pause that is on lasts only until the player is back.
static bool ends_with_absence = false;

bool is_paused_by_game(const SceneTree *tree) { return tree->is_paused() && !ends_with_absence; }

void SCPauseGameAction::pause(SceneTree *tree, SCMachineBase *machine) {
	const bool is_first = !is_paused_by_game(tree);
	if (is_first) {
		pauses.clear();
	}
	const uint64_t id = machine->get_instance_id();
	if (std::none_of(pauses.begin(), pauses.end(), [id](const SCPause &each) { return each.machine == id; })) {
		const Ref<Resource> state = machine->running_state();
		pauses.push_back({id, state.is_valid() ? (uint64_t)state->get_instance_id() : 0, machine->running_way_here()});
	}
	ends_with_absence = false;
	tree->set_pause(true);
	keep_focus_for_after_pause(tree, is_first);
}

void SCPauseGameAction::resume(SceneTree *tree) {
	if (!tree) {
		return;
	}
	// First of all, since a machine that wakes may pause the game again.
	give_back_mouse(MouseUse::PAUSE_MENU);
	give_focus_back_after_pause(tree);
	ends_with_absence = false;
	tree->set_pause(false);
	pauses.clear();
	_put_machines_back();
}

void end_pause_of_the_gone(SceneTree *tree) {
	Array all = SCPauseGameAction::_kept_running().keys();
	for (const SCPause &each : pauses) {
		all.push_back(each.machine);
	}
	const bool are_gone = std::all_of(begin(all), end(all), [](uint64_t id) { return is_gone(id); });
	if (tree && !pauses.empty() && are_gone && is_paused_by_game(tree)) {
		SCPauseGameAction::resume(tree);
	}
}

bool is_paused_by_script(const SceneTree *tree) { return tree && pauses.empty() && is_paused_by_game(tree); }

bool end_pause_by_script(SceneTree *tree) {
	const bool is_paused = is_paused_by_script(tree);
	if (is_paused) {
		SCPauseGameAction::resume(tree);
	}
	return is_paused;
}

void pause_while_away(SceneTree *tree) {
	if (!tree->is_paused()) {
		ends_with_absence = true;
		tree->set_pause(true);
	}
}

void end_absence(SceneTree *tree) {
	if (std::exchange(ends_with_absence, false)) {
		tree->set_pause(false);
	}
}

String SCPauseGameAction::_summary() const {
	const String doing = choice_in_words(get_class_static(), "What", what);
	if (doing.is_empty()) {
		return "";
	}
	const String line = vformat("%s the game", doing);
	return what == RESUME || keep_running_path.is_empty()
			? line
			: line + vformat(", keeping %s running", name_in_line(keep_running_path));
}

void SCPauseGameAction::_warn_pause(SCMachineBase *m, int index) {
	complain(m, index,
			"Keep Running points at nothing, so only this machine keeps running while the game is paused. Pick the "
			"pause menu under Keep Running.");
}

// ---- Quit Game ----

void SCQuitGameAction::_bind_methods() {
	using K = SCQuitGameAction;
	about<K>("Close the game. What a Quit button does. In the editor it stops the running game and leaves the editor "
			 "open.");
	setting<&K::after_seconds>(seconds(), "Seconds to wait before closing, so a sound or a fade can finish.");
}

String SCQuitGameAction::_summary() const {
	return after_seconds > 0 ? vformat("Quit after %s s", number(after_seconds)) : "Quit the game";
}
