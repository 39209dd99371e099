// The machine that a designer puts into a scene: it gets a template, acts on a target node, and runs while the game does.
//
// The runtime (SCMachineBase) runs the states. This class brings it to life and ties it to its surroundings:
//
//   sc_machine                becoming ready, starting, leaving the tree and coming back, nodes by path
//   machine/system_events     signals of the target and the window that become events of the machine
//   machine/scene             the machines of the scene, global variables and events
//   machine/editor            what the editor is told of a running machine, and what it may ask for
//   machine/starting_values   limits and starting values of variables, data that events bring
//   machine/moved_nodes       nodes that get another parent without stopping their machines
//   machine/node_bind         the names that scripts and scene files know
#pragma once

#include "common/known_node.h"
#include "design/state.h"
#include "design/template.h"
#include "design/variable.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/input_event.hpp>
#include <godot_cpp/variant/typed_dictionary.hpp>

class SCMachine : public SCMachineBase {
	GDCLASS(SCMachine, SCMachineBase)

public:
	/// How many states one chain of events may enter, unless the template says so.
	static constexpr int LOOP_INCREMENT_LIMIT = 50;

	using States = godot::TypedArray<SCMachineState>;
	using Variables = godot::TypedArray<SCMachineVariable>;
	using Values = godot::TypedDictionary<godot::StringName, godot::Variant>;
	using Names = godot::TypedArray<godot::StringName>;

	~SCMachine() override;

	// ---- What a designer sets ----

	void set_template(const godot::Ref<godot::Resource> &p_template);
	godot::Ref<SCMachineTemplate> get_template() const { return design; }
	void set_target_path(const godot::NodePath &p_path) { target_path = p_path; }
	godot::NodePath get_target_path() const { return target_path; }
	void set_autostart(bool p_on) { autostart = p_on; }
	bool get_autostart() const { return autostart; }
	void set_physics_tick(bool p_on);
	void set_debug_log(bool p_on);
	void set_states(const godot::Array &p_states) { states = States(p_states); }
	godot::Array get_states() const { return states; }
	void set_initial_state(const godot::Ref<godot::Resource> &p_state) { initial_state = p_state; }
	godot::Ref<SCMachineState> get_initial_state() const { return initial_state; }
	void set_variables(const godot::Array &p_variables) { variables = Variables(p_variables); }
	godot::Array get_variables() const { return variables; }
	void set_handed_values(const godot::Dictionary &p_values);
	godot::Dictionary get_handed_values() const { return handed_values; }
	void set_starting_values(const godot::Dictionary &p_values);
	godot::Dictionary get_starting_values() const { return starting_values; }
	void set_target(godot::Node *p_target) { target = p_target ? p_target->get_instance_id() : 0; }
	godot::Node *get_target() const;
	void set_values(const godot::Dictionary &p_table);
	godot::Dictionary get_values() const { return has_compiled_values() ? values_snapshot() : value_table; }
	godot::Array _get_system_connections() const { return system_connections; }
	godot::Dictionary _get_limits() const { return limits; }
	godot::Dictionary _get_limited_by() const { return limited_by; }
	godot::Dictionary _get_shares() const { return shares; }

	// ---- sc_machine ----

	void start();
	/// Leaves its states, to go on where its record says.
	void _core_leave_for_record();
	godot::Array all_states() const;
	/// Remembers where it found a node, for as long as the node keeps its parent and its name.
	godot::Node *node_at(const godot::NodePath &p_path);
	bool _switched_off() const;
	void _let_go();
	void _resume() { _core_resume_now(); }
	void _core_after_step(double p_step);
	void _core_on_stopped() override;

	// ---- machine/system_events ----

	void _connect_system_events();
	void _disconnect_system_events();
	bool _hear(godot::Object *p_source, const godot::StringName &p_signal_name, const godot::Callable &p_handler);
	/// False when nothing here sends that event.
	bool _listen_to_system_event(const godot::StringName &p_wanted);
	bool _pickable(godot::Node *p_node);
	void _on_visibility_changed(const godot::StringName &p_wanted);
	void _on_mouse_button(const godot::Ref<godot::InputEvent> &p_event, const godot::StringName &p_wanted);
	void _system_event(const godot::StringName &p_event_name, const godot::Variant &p_data);

	// ---- machine/scene ----

	void _join_the_scene();
	void _leave_the_scene();
	void _register_globals(const godot::Array &p_design = godot::Array());
	void _forget_globals();
	static bool is_global_event(const godot::StringName &p_event_name) { return core_is_global_event(p_event_name); }
	static godot::TypedArray<SCMachine> machines_in_the_scene();
	static int64_t machines_running();
	/// The machine that a node is or has, and the same with the nodes above it.
	static SCMachine *machine_of(godot::Node *p_node);
	static SCMachine *machine_of_or_above(godot::Node *p_node);
	/// The same, or another machine beside it that has the variable when it lacks that itself: a character may have several.
	/// A machine stands for itself.
	static SCMachine *machine_with(godot::Node *p_node, const godot::StringName &p_variable);
	void broadcast_event(const godot::StringName &p_group, const godot::StringName &p_event_name,
			const godot::Variant &p_data = godot::Variant());
	static bool _is_global_in(const godot::Array &p_list, const godot::StringName &p_variable_name);
	bool is_global_value(const godot::StringName &p_variable_name) const { return shares.has(p_variable_name); }
	static godot::Variant global_value(
			const godot::StringName &p_variable_name, const godot::Variant &p_fallback = godot::Variant());
	static void set_global_value(const godot::StringName &p_variable_name, const godot::Variant &p_value);
	static Names global_names();
	static godot::Dictionary _core_global_values();
	void _note_scene_start();
	/// As they were when the scene started, but for those to keep.
	static void put_globals_back(const Names &p_keep = Names());
	void _core_quest_heard(const godot::StringName &p_event_name);

	// ---- machine/editor ----

	/// Whether it stands at that path in the tree.
	bool is_at(const godot::String &p_path) const;
	static void _listen_for_the_editor();
	static bool _on_editor_message(const godot::String &p_message, const godot::Array &p_data);
	static void _start_reporting();
	static void _report_watched();
	void _report_actions();
	void _report_values();

	// ---- machine/starting_values ----

	static godot::Variant _fit_to(const godot::Variant &p_now, const godot::Variant &p_data);
	bool holds_whole(const godot::StringName &p_variable_name) const;
	static bool same_kind(const godot::Variant &p_value, const godot::Variant &p_was);
	static bool _holds_node_in(const godot::Array &p_in_variables, const godot::StringName &p_named);
	void _learn_limits();
	void _start_attributes();
	static godot::Variant _bound_of(const godot::String &p_typed);
	/// Whether the variable's value changed.
	bool _core_store_event_data(const godot::StringName &p_stored, const godot::Variant &p_data);

	// ---- machine/moved_nodes ----

	/// Machines that act on the moved node, or on one below it, go on running. The parents mustn't be busy with their
	/// children: see is_busy_with_children.
	static void move_node(godot::Node *p_node, godot::Node *p_parent, bool p_keep_global_transform = true);
	/// The same, also below a parent that is going.
	static void move_node_now(godot::Node *p_node, godot::Node *p_parent, bool p_keep_global_transform);
	/// Whoever gives a node another process mode says so here, for the machines that are the node or below it. Their
	/// clocks stand still while they are switched off.
	static void process_mode_changed_under(godot::Node *p_node, const SCMachineBase *p_except = nullptr);

	// ---- machine/moving ----

	void _ask_the_agent(godot::Node *p_agent, godot::Node *p_body);
	/// With the push that the body has for so many frames.
	void ask_the_agent(godot::Node *p_agent, godot::Node *p_body, const godot::Variant &p_push, double p_frames);
	void _on_velocity_computed(const godot::Variant &p_safe, godot::Node *p_body, godot::Node *p_agent);

protected:
	static void _bind_methods();
	void _notification(int p_what);
	void _validate_property(godot::PropertyInfo &p_property) const;

private:
	struct FoundNode {
		SCKnownNode known;
		uint64_t parent;
		godot::StringName name;
	};
	struct PathHash {
		size_t operator()(const godot::NodePath &p_path) const { return (size_t)p_path.hash(); }
	};

	godot::Ref<SCMachineTemplate> design;
	godot::NodePath target_path;
	bool autostart = true;
	/// Its neighbours among the machines in the scene; see SCMachineShared.
	SCMachine *before = nullptr, *after = nullptr;
	bool is_in_scene = false;
	States states;
	godot::Ref<SCMachineState> initial_state;
	Variables variables;
	Values handed_values;
	Values starting_values;
	uint64_t target = 0;
	godot::TypedArray<godot::Array> system_connections;
	int loop_limit = LOOP_INCREMENT_LIMIT;
	bool let_go = false;
	/// It is being moved with the node that it acts on.
	bool moving = false;
	bool start_pending = false;
	bool waits_for_enable = false;
	/// The editor looks at this machine.
	bool watched = false;
	std::unordered_map<godot::NodePath, FoundNode, PathHash> found_nodes;
	/// How many there may be until those that are gone are looked for.
	size_t many_found = 0;
	/// Mouse buttons that went down over the target and are not up yet.
	std::unordered_map<int, bool> held_buttons;
	/// Whether the target was seen when it last changed, for those who wait for "hidden" and for "shown".
	bool last_visible[2] = {};
	/// A step that waits for its agent's answer: the velocity that the body asked for, and its push for so many frames.
	struct AskedAgent {
		uint64_t agent;
		godot::Variant wanted;
		godot::Variant push;
		double frames;
	};
	std::vector<AskedAgent> asked_agents;

	bool is_target_visible() const;
	void join();
	void leave();
	void enter_game();
	void leave_tree();
	void find_target();
	void come_back();
	void warm_up_template();
	void set_up_devices();
	void take_template();
	Names fill_values();
	bool settle_global(const SCMachineVariable *p_variable, godot::Variant &r_value);
	void catch_up_with_globals();
	void take_starting_values();
	godot::Dictionary claim_carried_over();
	bool is_moved_with(godot::Node *p_node) const;
};
