// Bringing a machine to life.
//
// A machine may be told to start at any moment: while its states are being left, outside of the tree, or under a node
// that is switched off. Then the start waits. A machine that leaves the tree keeps the states it was in and goes on in them
// when it comes back.
#include "sc_machine.h"

#include "common/addon_script.h"
#include "common/ids.h"
#include "common/kept_memory.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/values.h"
#include "common/warnings.h"
#include "common/words.h"
#include "design/lists.h"
#include "machine/first_places.h"
#include "machine/shared.h"
#include "world/facing.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/engine_debugger.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <unordered_set>

static SCAddonScript warm_up_script("warm_up.gd");
static SCAddonScript devices_script("tallowmere_devices.gd");
static SCAddonScript carry_over_script("tallowmere_carry_over.gd");
static SCAddonScript story_script("tallowmere_story.gd");
static SCAddonScript movers_script("tallowmere_movers.gd");

/// Reads a name that a run-time script settles, once the script is there.
static const StringName &read_once(StringName &r_name, SCAddonScript &p_script, const StringName &p_constant) {
	Script *script = r_name.is_empty() ? p_script.get() : nullptr;
	if (script) {
		r_name = script->get_script_constant_map().get(p_constant, StringName());
	}
	return r_name;
}

// What a designer sets.

void SCMachine::set_template(const Ref<Resource> &p_template) {
	design = p_template;
	if (Engine::get_singleton()->is_editor_hint()) {
		notify_property_list_changed();
	}
}
void SCMachine::set_physics_tick(bool p_on) { _core_setting(SC_NAME("physics_tick"), p_on); }
void SCMachine::set_debug_log(bool p_on) { _core_setting(SC_NAME("debug_log"), p_on); }
Node *SCMachine::get_target() const { return static_cast<Node *>(ObjectDB::get_instance(target)); }

void SCMachine::set_handed_values(const Dictionary &p_values) { handed_values = as_new(Values(p_values)); }
void SCMachine::set_starting_values(const Dictionary &p_values) { starting_values = as_new(Values(p_values)); }

void SCMachine::set_values(const Dictionary &p_table) {
	// The table of another running machine can only be read; this one has to write into its own.
	_core_setting(SC_NAME("values"), Values(p_table.is_read_only() ? p_table.duplicate() : p_table));
}

// Ready.

void SCMachine::find_target() { set_target(target_path.is_empty() ? get_parent() : get_node_or_null(target_path)); }

void SCMachine::warm_up_template() {
	static auto *const warmed = new std::unordered_set<uint64_t>;
	if (design.is_valid() && warmed->insert(design->get_instance_id()).second) {
		warm_up_script.call(SC_NAME("warm_up"), this, design);
	}
}

/// Asks for the devices node until it stands below the root window.
void SCMachine::set_up_devices() {
	static uint64_t devices = 0;
	SceneTree *tree = get_tree();
	if (!tree || node_of(devices) || Engine::get_singleton()->is_editor_hint()) {
		return;
	}
	devices_script.call(SC_NAME("last_used"), tree);
	const StringName &name = read_once(SCMachineShared::get().devices_name, devices_script, SC_NAME("NAME"));
	devices = name.is_empty() ? 0 : id_of(tree->get_root()->get_node_or_null(NodePath(String(name))));
}

/// Whoever looks at once whom a blast reaches would be told nothing.
static void warn_of_physics_on_a_thread() {
	static bool has_looked = false;
	if (std::exchange(has_looked, true)) {
		return;
	}
	for (const char *world : {"2d", "3d"}) {
		if (ProjectSettings::get_singleton()->get_setting(vformat("physics/%s/run_on_separate_thread", world))) {
			say_warning(vformat("The project's physics runs on a separate thread, so rays miss and blasts hit nobody. "
								"Turn off Physics > %s > Run On Separate Thread in the Project Settings.",
					String(world).to_upper()));
		}
	}
}

void SCMachine::enter_game() {
	if (is_part_of_edited_scene()) {
		return;
	}
	SCMachineShared &shared = SCMachineShared::get();
	find_target();
	note_pictures_at_first(get_target());
	warm_up_template();
	if (get_physics_process_priority() == 0 && get_process_priority() != 0) {
		set_physics_process_priority(get_process_priority());
	}
	wants_to_start = wants_to_start || (autostart && !let_go && !is_running());
	const bool starts = wants_to_start && !is_switched_off();
	if (starts) {
		// Starting registers the globals.
		join();
	} else {
		_join_the_scene();
	}
	_listen_for_the_editor();
	if (!shared.watched_path.is_empty() && EngineDebugger::get_singleton()->is_active()) {
		watched = is_at(shared.watched_path);
	}
	if (is_inside_tree()) {
		hook_frame_clocks_if_needed(get_tree());
	}
	set_up_devices();
	warn_of_physics_on_a_thread();

	if (let_go) {
		come_back();
	} else if (is_running()) {
		_connect_system_events();
	} else if (starts) {
		begin(is_scene_coming());
	}
}

void SCMachine::_start_if_it_can() {
	if (wants_to_start && is_inside_tree() && !is_switched_off()) {
		begin(true);
	}
}

void SCMachine::_forget_that_it_began() {
	stop();
	let_go_of_compiled_values();
	value_table.clear();
	wants_to_start = true;
	knows_values = false;
}

/// Back in the tree after it had left it.
void SCMachine::come_back() {
	let_go = false;
	catch_up_with_globals();
	if (_core_has_resume_states()) {
		// Those that are being left come first.
		if (!_core_leaving()) {
			arrive_later(resume_states);
		}
	} else if (is_running()) {
		_connect_system_events();
	} else {
		// It may have been told to start while it was away.
		_start_if_it_can();
	}
}

void SCMachine::_notification(int p_what) {
	switch (p_what) {
		case NOTIFICATION_ENTER_TREE: expect_first_scene(); break;
		case NOTIFICATION_READY: enter_game(); break;
		case NOTIFICATION_POST_ENTER_TREE:
			// Asking the engine to make it ready anew would call a script's own `_ready` each time that it comes back.
			if (let_go && is_node_ready()) {
				enter_game();
			}
			break;
		case NOTIFICATION_EXIT_TREE: leave_tree(); break;
		case NOTIFICATION_ENABLED: _start_if_it_can(); break;
		case NOTIFICATION_TRANSLATION_CHANGED:
			if (is_running()) {
				// What shows values in words has other ones now.
				_tell_every_watcher();
				translate_actions();
			}
			break;
		default: break;
	}
}

void SCMachine::_let_go() {
	let_go = true;
	found_nodes.clear();
	_core_let_go();
}

void SCMachine::leave_tree() {
	if (moving) {
		found_nodes.clear();
		return;
	}
	leaves_tree = true;
	leave();
	_let_go();
	// Its exits may still write global variables. When they are under way already, stopping ends that.
	if (!_core_leaving()) {
		_forget_globals();
	}
}

// Start.

void SCMachine::start() { begin(is_scene_coming()); }

void SCMachine::begin(bool p_later) {
	wants_to_start = false;
	if (_core_leaving()) {
		_core_want_start();
		return;
	}
	if (is_running()) {
		stop();
		if (is_running()) {
			return;
		}
	}
	_core_clear_resume_states();
	keep_memories(this, Dictionary());
	if (!get_target()) {
		if (!is_inside_tree() && target_path.is_absolute()) {
			wants_to_start = true;
			return;
		}
		find_target();
	}
	const Array all = knows_values ? all_states() : take_values();
	knows_values = false;
	if (initial_state.is_null()) {
		UtilityFunctions::push_warning(vformat("Machine on %s has no state to start in.", name_of(this)));
		return;
	}
	_core_begin(all, get_physics_tick(), get_debug_log(), loop_limit, value_table);
	_report_values();
	_connect_system_events();
	if (_core_waits_for_record()) {
		begin_outside_of_scene(initial_state.ptr());
	} else if (p_later) {
		arrive_later(Array::make(initial_state));
	} else {
		go_to_state(initial_state);
	}
}

void SCMachine::_core_leave_for_record() {
	if (!is_running()) {
		_core_wait_for_record();
		start();
		return;
	}
	stop();
	if (!is_running() && initial_state.is_valid()) {
		begin_outside_of_scene(initial_state.ptr());
	}
}

/// All that it has before it enters a state. Gives the states of its template.
Array SCMachine::take_values() {
	knows_values = true;
	_note_scene_start();
	take_template();
	const Array all = all_states();
	_register_globals(all);
	// What scripts wrote before its first start counts as typed in.
	const Dictionary own = has_compiled_values() ? Dictionary(starting_values) : starting_values.merged(value_table);
	let_go_of_compiled_values();
	value_table.clear();
	const Names begun = fill_values();
	take_own_values(own);
	value_table.merge(handed_values, true);
	const Dictionary record = claim_carried_over();
	_learn_limits();
	start_attributes(own, record.get("values", Dictionary()), begun);
	if (!record.is_empty()) {
		carry_over_script.call(SC_NAME("start_timers"), this, record);
	}
	for (const Variant &name : begun) {
		_share(name, value_table[name]);
	}
	return all;
}

void SCMachine::learn_values() {
	if (wants_to_start && !knows_values && design.is_valid() && design->carries_over && is_inside_tree() &&
			is_switched_off()) {
		take_values();
	}
}

void SCMachine::ask_about(Node *p_node) {
	// Some ask on every frame, and hardly anybody is switched off.
	if (!p_node || !p_node->is_inside_tree() || p_node->can_process()) {
		return;
	}
	if (SCMachine *machine = machine_of_or_above(p_node)) {
		machine->learn_values();
	}
}

void SCMachine::take_template() {
	loop_limit = LOOP_INCREMENT_LIMIT;
	if (design.is_null()) {
		return;
	}
	loop_limit = (int)CLAMP(design->loop_increment_limit, (int64_t)INT32_MIN, (int64_t)INT32_MAX);
	initial_state = design->initial_state;
	states = only_of<SCMachineState>(design->states);
	variables = only_of<SCMachineVariable>(design->variables);
}

Array SCMachine::all_states() const {
	// Until it first starts, it has none of its own.
	return design.is_valid() && states.is_empty()
			? SCMachineTemplate::states_to_run(design->states, design->initial_state.ptr())
			: SCMachineTemplate::states_to_run(states, initial_state.ptr());
}

/// Gives the global variables that begin with this machine, so that the others still have to hear of their value: those
/// that nobody has had yet, and the health of a player who was beaten. Nobody else gets up: a boss stays dead.
SCMachine::Names SCMachine::fill_values() {
	Names begun;
	for (const SCMachineVariable *variable : live_in<SCMachineVariable>(variables)) {
		Variant value;
		if (!variable->is_global) {
			value = variable->starting_value_for(this);
		} else if (settle_global(variable, value)) {
			begun.push_back(variable->name);
		}
		value_table[variable->name] = value;
		if (variable->is_global && is_number(value) && (double)value <= 0 && is_health_of_player(variable->name)) {
			value_table[variable->name] = first_health(variable);
			begun.push_back(variable->name);
		}
	}
	return begun;
}

/// As it is typed in here, or else in another machine, such as an autoload that keeps it.
Variant SCMachine::first_health(const SCMachineVariable *p_variable) {
	const Variant own = first_value(p_variable);
	for (SCMachine *each = first; each && (double)own <= 0; each = each->after) {
		const SCMachineVariable *theirs = each->is_global_value(p_variable->name)
				? SCMachineVariable::find_in(each->variables, p_variable->name)
				: nullptr;
		const Variant start = theirs ? each->first_value(theirs) : Variant();
		if (is_number(start) && (double)start > 0) {
			return start;
		}
	}
	return own;
}

/// Of one who begins. A template that he runs as he dies doesn't count, and the record of a scene that comes back knows
/// whether he was beaten there.
bool SCMachine::is_health_of_player(const StringName &p_variable) {
	const bool travels = design.is_valid() && design->carries_over;
	Node *character = get_target();
	return character && (travels || character->is_in_group(SC_NAME("player"))) && !_core_waits_for_record() &&
			machine_with(character, p_variable) == this &&
			carry_over_script.call(SC_NAME("healths_of"), this).operator Array().has(p_variable);
}

/// One that doesn't fit its variable is left out.
void SCMachine::take_own_values(const Dictionary &p_own) {
	for (const Variant &key : p_own.keys()) {
		const SCMachineVariable *variable = SCMachineVariable::find_in(variables, key);
		if (!variable || variable->is_global) {
			continue;
		}
		const Variant given = p_own[key];
		if (given.get_type() == Variant::NODE_PATH && variable->holds_node()) {
			value_table[key] = get_node_or_null(given);
		} else if (same_kind(given, value_table[key])) {
			value_table[key] = variable->own_value(this, given);
		}
	}
}

/// What the machine with this template brought along from the last scene; empty when it brought nothing.
Dictionary SCMachine::claim_carried_over() {
	// Only a template that carries over can have left something. The others still have the script look after the frame's
	// first one, since quests may have come with the scene.
	static uint64_t asked_in_frame = UINT64_MAX;
	const uint64_t frame = Engine::get_singleton()->get_process_frames();
	const bool asked = std::exchange(asked_in_frame, frame) == frame;
	if (asked && !(design.is_valid() && design->carries_over)) {
		return Dictionary();
	}
	return story_script.call(SC_NAME("arrive"), this);
}

// Called back by the runtime.

void SCMachine::_core_on_stopped() {
	wants_to_start = false;
	_disconnect_system_events();
}

void SCMachine::_core_after_step(double p_step) { movers_script.call(SC_NAME("step_machine"), this, p_step); }

// Nodes by path.

/// From a machine that was moved, a path may lead to a namesake in its new surroundings, and it goes on to mean the node that was
/// picked: a passenger's own things, and not those of the bus. But who was handed on has left those surroundings, and a torch lights
/// the face of whoever has it. And one that only leads up means who is above the machine now.
bool SCMachine::means_new_place(const NodePath &p_path) {
	Node *const above = node_that_was_at(this, way_up_in(p_path));
	return leads_up(p_path) || (above && !above->is_ancestor_of(this));
}

Node *SCMachine::node_at(const NodePath &p_path) {
	const auto found = found_nodes.find(p_path);
	if (found != found_nodes.end()) {
		auto &[known, parent, name] = found->second;
		Node *node = known.node();
		if (node && known.is_unmoved()) {
			return node;
		}
		if (node && node->is_inside_tree() && node->get_name() == name && id_of(node->get_parent()) == parent) {
			known.see(node);
			return node;
		}
	}
	Node *const there = get_node_or_null(p_path), *const first = node_that_was_at(this, p_path);
	Node *const node = !first || (there && means_new_place(p_path)) ? there : first;
	if (!node || !node->is_inside_tree()) {
		found_nodes.erase(p_path);
		return node;
	}
	if (found_nodes.size() >= many_found) {
		constexpr size_t FEW = 32;
		std::erase_if(found_nodes, [](const auto &each) { return !each.second.known.node(); });
		many_found = std::max(FEW, found_nodes.size() * 2);
	}
	// Another node may come to where one that was moved has been, so that one counts only until the tree changes.
	found_nodes[p_path] = {SCKnownNode(node), node == there ? id_of(node->get_parent()) : 0, node->get_name()};
	return node;
}

Node *machine_node_at(Object *p_machine, const NodePath &p_path) {
	// Actions ask this in every frame, and a call by name costs more than the look-up.
	if (SCMachine *machine = Object::cast_to<SCMachine>(p_machine)) {
		return machine->node_at(p_path);
	}
	ERR_FAIL_NULL_V(p_machine, nullptr);
	return live_node(p_machine->call(SC_NAME("node_at"), p_path));
}

Node *machine_parent_at(SCMachineBase *p_machine, const NodePath &p_path) {
	Node *first = leads_up(p_path) ? node_that_was_at(p_machine, p_path) : nullptr;
	return first ? first : machine_node_at(p_machine, p_path);
}

Node *machine_target(Object *p_machine) {
	if (const SCMachine *machine = Object::cast_to<SCMachine>(p_machine)) {
		return machine->get_target();
	}
	ERR_FAIL_NULL_V(p_machine, nullptr);
	return live_node(p_machine->get(SC_NAME("target")));
}

Node *node_for_path(Object *p_machine, const NodePath &p_path) {
	return p_path.is_empty() ? machine_target(p_machine) : machine_node_at(p_machine, p_path);
}
