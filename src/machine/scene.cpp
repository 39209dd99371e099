// The machines of the scene, and what they share: global variables and events.
#include "common/addon_script.h"
#include "common/ids.h"
#include "common/names.h"
#include "common/values.h"
#include "design/lists.h"
#include "machine/shared.h"
#include "sc_machine.h"
#include "sc_native_actions.h"
#include "world/first_frames.h"
#include "world/new_nodes.h"
#include "world/origins.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

#include <algorithm>

static SCAddonScript quests_script("quests.gd"), scene_arrival("tallowmere_scene_arrival.gd"),
		stats_script("tallowmere_stats.gd");

// Joining and leaving.

void SCMachine::join() {
	if (std::exchange(is_in_scene, true)) {
		return;
	}
	before = std::exchange(last, this);
	(before ? before->after : first) = this;
	many++;
}

void SCMachine::leave() {
	if (!std::exchange(is_in_scene, false)) {
		return;
	}
	(before ? before->after : first) = after;
	(after ? after->before : last) = before;
	before = after = nullptr;
	many--;
}

void SCMachine::_join_the_scene() {
	join();
	_register_globals();
}

void SCMachine::_leave_the_scene() {
	leave();
	_forget_globals();
}

/// A machine that was started outside of the tree has joined in as well, and one may be freed while it is moved.
SCMachine::~SCMachine() { _leave_the_scene(); }

static bool is_gone(const Variant &p_value) { return p_value.get_type() == Variant::OBJECT && !live_object(p_value); }

/// Such as an empty list.
static bool holds_no_node(const Variant &p_value) {
	const Array list = p_value.get_type() == Variant::ARRAY ? (Array)p_value : Array::make(p_value);
	return std::all_of(begin(list), end(list), is_null_or_freed);
}

static bool is_list_of_gone(const Variant &p_value) {
	const Array list = p_value.get_type() == Variant::ARRAY ? (Array)p_value : Array();
	return std::any_of(begin(list), end(list), is_gone) && holds_no_node(list);
}

/// Lists of nodes of the last scene begin anew in the next one. Who has died in this one still counts.
static void note_lists_left_over() {
	SCMachineShared &shared = SCMachineShared::get();
	shared.left_over.clear();
	for (const Variant &name : shared.global_values.keys()) {
		if (is_list_of_gone(shared.global_values[name])) {
			shared.left_over[name] = true;
		}
	}
}

/// The value that the variable has for the whole game, which the first machine with it gives it. What is gone
/// counts as none. The answer tells whether the value is new, so that the other machines still have to hear of it.
bool SCMachine::settle_global(const SCMachineVariable *p_variable, Variant &r_value) {
	SCMachineShared &shared = SCMachineShared::get();
	Dictionary &global_values = shared.global_values;
	r_value = global_values.get(p_variable->name, Variant());
	// What play has emptied stays so only until the next scene, which has nodes of its own.
	const bool picks_anew = p_variable->picks_nodes() && !std::exchange(shared.picked_here[p_variable->name], true) &&
			holds_no_node(r_value);
	const bool is_left_over = shared.left_over.erase(p_variable->name) && is_list_of_gone(r_value);
	if (global_values.has(p_variable->name) && !picks_anew && !is_left_over && !is_gone(r_value)) {
		return false;
	}
	r_value = p_variable->starting_value_for(this);
	global_values[p_variable->name] = r_value;
	return true;
}

/// Away from the tree the machine heard of no change.
void SCMachine::catch_up_with_globals() {
	for (const SCMachineVariable *variable : live_in<SCMachineVariable>(variables)) {
		Variant value;
		if (!shares.has(variable->name) || !has_value(variable->name)) {
			continue;
		}
		if (settle_global(variable, value)) {
			set_value(variable->name, value);
		} else {
			_write(variable->name, value);
		}
	}
}

void SCMachine::_register_globals(const Array &p_design) {
	_forget_globals();
	Array all = p_design;
	if (all.is_empty()) {
		all = design.is_valid() ? Array(design->all_states()) : all_states();
	}
	_core_register_globals(all, design.is_valid() ? Array(design->global_event_names()) : Array());
	Dictionary &sharing = SCMachineShared::get().sharing;
	const Array own = design.is_valid() ? Array(design->variables) : Array(variables);
	for (const SCMachineVariable *variable : live_in<SCMachineVariable>(own)) {
		if (!variable->is_global || shares.has(variable->name)) {
			continue;
		}
		shares[variable->name] = true;
		Array machines = sharing.get(variable->name, Array());
		machines.push_back(this);
		sharing[variable->name] = machines;
	}
}

void SCMachine::_forget_globals() {
	_core_forget_globals();
	if (shares.is_empty()) {
		return;
	}
	Dictionary &sharing = SCMachineShared::get().sharing;
	for (const Variant &name : shares.keys()) {
		Array machines = sharing.get(name, Array());
		machines.erase(this);
		if (machines.is_empty()) {
			sharing.erase(name);
		}
	}
	shares.clear();
}

TypedArray<SCMachine> SCMachine::machines_in_the_scene() {
	TypedArray<SCMachine> machines;
	for (SCMachine *each = first; each; each = each->after) {
		machines.push_back(each);
	}
	return machines;
}
int64_t SCMachine::machines_running() { return many; }

std::vector<uint64_t> SCMachine::machines_on(const Node *p_target) {
	const uint64_t wanted = p_target->get_instance_id();
	std::vector<uint64_t> machines;
	for (const SCMachine *each = first; each; each = each->after) {
		if (each->target == wanted) {
			machines.push_back(each->get_instance_id());
		}
	}
	return machines;
}

// The machine of a node.

static SCMachine *first_child_machine(const Node *p_node) {
	for (int i = 0; i < p_node->get_child_count(); i++) {
		if (SCMachine *machine = Object::cast_to<SCMachine>(p_node->get_child(i))) {
			return machine;
		}
	}
	return nullptr;
}

SCMachine *SCMachine::machine_of(Node *p_node) {
	if (!p_node) {
		return nullptr;
	}
	static const NodePath *const usual_name = new NodePath("Machine");
	if (SCMachine *machine = Object::cast_to<SCMachine>(p_node)) {
		return machine;
	}
	SCMachine *named = Object::cast_to<SCMachine>(p_node->get_node_or_null(*usual_name));
	return named ? named : first_child_machine(p_node);
}

SCMachine *SCMachine::machine_of_or_above(Node *p_node) {
	for (Node *node = p_node; node; node = node->get_parent()) {
		if (node != p_node && node->is_class("Window")) {
			return nullptr;
		}
		if (SCMachine *machine = machine_of(node)) {
			return machine;
		}
	}
	return nullptr;
}

SCMachine *SCMachine::machine_with(Node *p_node, const StringName &p_variable) {
	SCMachine *usual = machine_of_or_above(p_node);
	if (!usual || usual == p_node || usual->has_value(p_variable)) {
		return usual;
	}
	const Node *character = usual->get_parent();
	for (int i = 0; character && i < character->get_child_count(); i++) {
		SCMachine *other = Object::cast_to<SCMachine>(character->get_child(i));
		if (other && other->has_value(p_variable)) {
			return other;
		}
	}
	return usual;
}

// Global variables. Values outlive the machines that share them, and with them every change of scene.

bool SCMachine::_is_global_in(const Array &p_list, const StringName &p_variable_name) {
	const SCMachineVariable *variable = SCMachineVariable::find_in(p_list, p_variable_name);
	return variable && variable->is_global;
}

/// A machine's first state may still have its say about the variable.
void SCMachine::let_sharers_arrive(const StringName &p_variable_name) {
	if (ValuesOnly::many || !are_machines_arriving()) {
		return;
	}
	const Array machines = Array(SCMachineShared::get().sharing.get(p_variable_name, Array())).duplicate();
	for (const Variant &each : machines) {
		if (SCMachine *machine = Object::cast_to<SCMachine>(each.get_validated_object())) {
			machine->arrive();
		}
	}
}

Variant SCMachine::global_value(const StringName &p_variable_name, const Variant &p_fallback) {
	let_sharers_arrive(p_variable_name);
	const Variant held = SCMachineShared::get().global_values.get(p_variable_name, p_fallback);
	// A freed node counts as no value.
	return is_gone(held) ? p_fallback : held;
}

void SCMachine::set_global_value(const StringName &p_variable_name, const Variant &p_value) {
	pass_on(p_variable_name, p_value, nullptr);
}

SCMachine::Names SCMachine::global_names() { return SCMachineShared::get().global_values.keys(); }
Dictionary SCMachine::_core_global_values() { return SCMachineShared::get().global_values; }

/// Nobody else hears of the game's first scene in time: what stands above its first machine is ready before that.
void SCMachine::expect_first_scene() {
	static bool is_expected = false;
	if (is_expected || is_part_of_edited_scene()) {
		return;
	}
	Node *scene = get_tree()->get_current_scene();
	if (scene && !scene->is_node_ready() && (scene == this || scene->is_ancestor_of(this))) {
		is_expected = true;
		scene_arrival.call(SC_NAME("expect_first"), scene);
	}
}

void SCMachine::_note_scene_start() {
	static uint64_t noted = 0;
	const Node *scene = is_inside_tree() ? get_tree()->get_current_scene() : nullptr;
	if (!scene || scene->is_queued_for_deletion()) {
		// A script may tell the engine of the next one only when that is there.
		scene = scene_with(this);
	}
	if (!scene || scene->get_instance_id() == noted) {
		return;
	}
	noted = scene->get_instance_id();
	SCMachineShared::get().picked_here.clear();
	note_lists_left_over();
	note_scene_begins();
	note_where_all_come(scene->get_tree());
	scene_arrival.call(SC_NAME("follow"), scene);
	stats_script.call(SC_NAME("note_times"), Variant());
	SCMachineShared::get().scene_start_values = as_new(SCMachineShared::get().global_values.duplicate(true));
}

void SCMachine::put_globals_back(const Names &p_keep) {
	SCMachineShared &shared = SCMachineShared::get();
	for (const Variant &name : shared.scene_start_values.keys()) {
		if (const Variant value = shared.scene_start_values[name]; is_gone(value) || is_list_of_gone(value)) {
			shared.scene_start_values.erase(name);
		}
	}
	for (const Variant &name : shared.global_values.keys()) {
		// The collection of items that a player has ever found outlasts every game over.
		if (p_keep.has(name) || StringName(name) == SC_NAME("tallowmere_items_found")) {
			continue;
		}
		if (!shared.scene_start_values.has(name)) {
			shared.global_values.erase(name);
			continue;
		}
		shared.global_values[name] = own_copy(shared.scene_start_values[name]);
	}
	// A loaded game may have taken some away.
	for (const Variant &name : shared.scene_start_values.keys()) {
		if (!p_keep.has(name) && !shared.global_values.has(name)) {
			shared.global_values[name] = own_copy(shared.scene_start_values[name]);
		}
	}
	// What had still changed a number for a while does so for as long again.
	Names put_back = global_names();
	for (const Variant &name : p_keep) {
		put_back.erase(name);
	}
	stats_script.call(SC_NAME("let_run_out"), Variant(), put_back);
}

SC_NATIVES(scene_start) {
	register_native_helper(
			"scene_start_values", [](const Array &) -> Variant { return SCMachineShared::get().scene_start_values; });
	register_native_helper("has_picked_here",
			[](const Array &p_with) -> Variant { return SCMachineShared::get().picked_here.contains(p_with[0]); });
}

// Events.

std::vector<uint64_t> SCMachine::machines_of_character(Node *p_node) {
	const SCMachine *usual = machine_of_or_above(p_node);
	if (!usual) {
		return {};
	}
	std::vector<uint64_t> machines = {usual->get_instance_id()};
	const Node *character = usual == p_node ? nullptr : usual->get_parent();
	for (int i = 0; character && i < character->get_child_count(); i++) {
		const SCMachine *other = Object::cast_to<SCMachine>(character->get_child(i));
		if (other && other != usual) {
			machines.push_back(other->get_instance_id());
		}
	}
	return machines;
}

void SCMachine::tell(Node *p_node, const StringName &p_event_name, const Variant &p_data) {
	SCTelling(p_event_name).tell(p_node, p_data);
}

bool SCTelling::has_told(const SCMachineBase *p_machine) const {
	return std::find(told.begin(), told.end(), p_machine->get_instance_id()) != told.end();
}

bool SCTelling::tell(Node *p_node, const Variant &p_data) {
	const std::vector<uint64_t> machines = SCMachine::machines_of_character(p_node);
	for (const uint64_t id : machines) {
		if (SCMachine *machine = node_of<SCMachine>(id)) {
			tell_machine(machine, p_data);
		}
	}
	return !machines.empty();
}

void SCTelling::tell_machine(SCMachineBase *p_machine, const Variant &p_data) {
	if (has_told(p_machine) || p_machine->is_from_later_load(loads)) {
		return;
	}
	const bool is_first = told.empty();
	told.push_back(p_machine->get_instance_id());
	if (is_first) {
		// This tells quests, too, and all machines when the event is global.
		p_machine->send_event(event, p_data);
	} else if (!SCMachine::is_global_event(event)) {
		p_machine->_core_take_event_deferred(event, p_data);
	}
}

void SCTelling::hand_on(SCMachineBase *p_to, const StringName &p_event, const Variant &p_data) {
	if (SCMachineShared::get().is_broadcast_to(p_to->get_instance_id(), p_event)) {
		return;
	}
	SCTelling *telling = innermost;
	while (telling && telling->event != p_event) {
		telling = telling->around;
	}
	if (telling && telling->has_told(p_to)) {
		return;
	}
	if (telling) {
		telling->told.push_back(p_to->get_instance_id());
	}
	p_to->_core_take_event_deferred(p_event, p_data);
}

void SCMachine::broadcast_event(const StringName &p_group, const StringName &p_event_name, const Variant &p_data) {
	if (p_event_name.is_empty()) {
		return;
	}
	if (is_global_event(p_event_name)) {
		broadcast_everywhere(p_event_name, p_data);
		return;
	}
	if (!is_inside_tree()) {
		return;
	}
	SCTelling telling(p_event_name);
	const Array nodes = get_tree()->get_nodes_in_group(p_group);
	for (const Variant &entry : nodes) {
		Node *node = Object::cast_to<Node>(entry.get_validated_object());
		if (machine_of(node)) {
			telling.tell(node, p_data);
		}
	}
}

void SCMachine::_core_quest_heard(const StringName &p_event_name) {
	quests_script.call(SC_NAME("heard"), p_event_name, is_inside_tree() ? get_tree() : nullptr);
}
