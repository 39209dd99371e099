// The machine that a designer puts into a scene: it gets a template, acts on a target node, and runs while the game does.
//
// The runtime (SCMachineBase) runs the states. This class brings it to life and ties it to its surroundings:
//
//   sc_machine                becoming ready, starting, leaving the tree and coming back, nodes by path
//   machine/system_events     signals of the target and the window that become events of the machine
//   machine/scene             the machines of the scene, global variables and events
//   machine/doorways          who has just arrived isn't sent back through the door in which he stands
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

using namespace godot;

class SCMachine : public SCMachineBase {
	GDCLASS(SCMachine, SCMachineBase)

public:
	/// How many states one chain of events may enter, unless the template says so.
	static constexpr int LOOP_INCREMENT_LIMIT = 50;

	using States = TypedArray<SCMachineState>;
	using Variables = TypedArray<SCMachineVariable>;
	using Values = TypedDictionary<StringName, Variant>;
	using Names = TypedArray<StringName>;

	~SCMachine() override;

	// ---- What a designer sets ----

	void set_template(const Ref<Resource> &p_template);
	Ref<SCMachineTemplate> get_template() const { return design; }
	void set_target_path(const NodePath &p_path) { target_path = p_path; }
	NodePath get_target_path() const { return target_path; }
	void set_autostart(bool p_on) { autostart = p_on; }
	bool get_autostart() const { return autostart; }
	void set_physics_tick(bool p_on);
	void set_debug_log(bool p_on);
	void set_states(const Array &p_states) {
		if (!has_placeholders(p_states)) {
			states = States(p_states);
		}
	}
	Array get_states() const { return states; }
	void set_initial_state(const Ref<Resource> &p_state) { initial_state = p_state; }
	Ref<SCMachineState> get_initial_state() const { return initial_state; }
	void set_variables(const Array &p_variables) {
		if (!has_placeholders(p_variables)) {
			variables = Variables(p_variables);
		}
	}
	Array get_variables() const { return variables; }
	void set_handed_values(const Dictionary &p_values);
	Dictionary get_handed_values() const { return handed_values; }
	void set_starting_values(const Dictionary &p_values);
	Dictionary get_starting_values() const { return starting_values; }
	void set_target(Node *p_target) { target = p_target ? p_target->get_instance_id() : 0; }
	Node *get_target() const;
	void set_values(const Dictionary &p_table);
	Dictionary get_values() const { return has_compiled_values() ? values_snapshot() : value_table; }
	Array _get_system_connections() const { return system_connections; }
	Dictionary _get_limits() const { return limits; }
	Dictionary _get_limited_by() const { return limited_by; }
	Dictionary _get_shares() const { return shares; }

	// ---- sc_machine ----

	void start();
	/// Leaves its states, to go on where its record says.
	void _core_leave_for_record();
	Array all_states() const;
	/// Remembers where it found a node, for as long as the node keeps its parent and its name.
	Node *node_at(const NodePath &p_path);
	bool means_new_place(const NodePath &p_path);
	/// The machine starts as soon as it is in the tree and switched on.
	bool _is_still_to_begin() const { return wants_to_start; }
	void _start_if_it_can();
	/// A traveller's machine may be switched off, as in a shop. It has its values all the same, as soon as it is asked
	/// for one.
	void learn_values() override;
	bool _knows_values() const { return has_compiled_values() || knows_values; }
	/// Code that asks for anything else that a character has, such as its pack, says so here.
	static void ask_about(Node *p_node);
	/// For a scene that comes back as it was before that.
	void _forget_that_it_began();
	void _let_go();
	void _resume() { _core_resume_now(); }
	void _core_after_step(double p_step);
	void _core_on_stopped() override;

	// ---- machine/system_events ----

	void _connect_system_events();
	void _disconnect_system_events();
	bool _hear(Object *p_source, const StringName &p_signal_name, const Callable &p_handler);
	/// False when nothing here sends that event.
	bool _listen_to_system_event(const StringName &p_wanted);
	bool _pickable(Node *p_node);
	void _on_visibility_changed(const StringName &p_wanted);
	void _on_mouse_button(const Ref<InputEvent> &p_event, const StringName &p_wanted);
	void _system_event(const StringName &p_event_name, const Variant &p_data);
	/// Whether the player has just arrived from another scene, in a doorway, and the machine would lead him to one by itself
	/// once it hears that event of him, or of the door if it is his own. The door there would do so, too, for ever. So it
	/// doesn't even creak. When others do a part of it, Change Scene asks _core_turn_back_at_door. p_event: empty for a
	/// condition, which finds him for as long as he stands there; then any state of the machine counts.
	static bool would_send_back(
			SCMachineBase *p_machine, const Variant &p_who, const StringName &p_event = StringName());

	// ---- machine/scene ----

	void _join_the_scene();
	void _leave_the_scene();
	void _register_globals(const Array &p_design = Array());
	void _forget_globals();
	static bool is_global_event(const StringName &p_event_name) { return core_is_global_event(p_event_name); }
	static TypedArray<SCMachine> machines_in_the_scene();
	static int64_t machines_running();
	/// Those that act on the node.
	static std::vector<uint64_t> machines_on(const Node *p_target);
	/// The machine that a node is or has, and the same with the nodes above it.
	static SCMachine *machine_of(Node *p_node);
	static SCMachine *machine_of_or_above(Node *p_node);
	/// The same, or another machine beside it that has the variable when it lacks that itself: a character may have several.
	/// A machine stands for itself.
	static SCMachine *machine_with(Node *p_node, const StringName &p_variable);
	/// The machine that machine_of_or_above finds, and all others right beside it. A machine stands for itself.
	static std::vector<uint64_t> machines_of_character(Node *p_node);
	static void tell(Node *p_node, const StringName &p_event_name, const Variant &p_data = Variant());
	void broadcast_event(const StringName &p_group, const StringName &p_event_name, const Variant &p_data = Variant());
	static bool _is_global_in(const Array &p_list, const StringName &p_variable_name);
	bool is_global_value(const StringName &p_variable_name) const {
		return !shares.is_empty() && shares.has(p_variable_name);
	}
	static void let_sharers_arrive(const StringName &p_variable_name);
	static Variant global_value(const StringName &p_variable_name, const Variant &p_fallback = Variant());
	static void set_global_value(const StringName &p_variable_name, const Variant &p_value);
	static Names global_names();
	static Dictionary _core_global_values();
	void expect_first_scene();
	void _note_scene_start();
	/// As they were when the scene started, but for those to keep.
	static void put_globals_back(const Names &p_keep = Names());
	void _core_quest_heard(const StringName &p_event_name);

	// ---- machine/editor ----

	/// Whether it stands at that path in the tree.
	bool is_at(const String &p_path) const;
	PackedStringArray _get_configuration_warnings() const override;
	static void _listen_for_the_editor();
	static bool _on_editor_message(const String &p_message, const Array &p_data);
	static void _start_reporting();
	static void _report_watched();
	void _report_actions();
	void _report_values();

	// ---- machine/starting_values ----

	static Variant _fit_to(const Variant &p_now, const Variant &p_data);
	bool holds_whole(const StringName &p_variable_name) const;
	static bool same_kind(const Variant &p_value, const Variant &p_was);
	static bool _holds_node_in(const Array &p_in_variables, const StringName &p_named);
	void _learn_limits();
	/// What the variable is as the machine begins. For numbers that start full, the machine has to know its limits.
	Variant first_value(const SCMachineVariable *p_variable) {
		return filled_up(p_variable, p_variable->starting_value_for(this));
	}
	/// A number that starts full, or at a share of the way up to its limit, is so. All else is as it was typed in.
	Variant filled_up(const SCMachineVariable *p_variable, const Variant &p_typed_in);
	void _start_attributes() { start_attributes(starting_values, Dictionary(), Names()); }
	static Variant _bound_of(const String &p_typed);
	/// Whether the variable's value changed.
	bool _core_store_event_data(const StringName &p_stored, const Variant &p_data);

	// ---- machine/moved_nodes ----

	/// Machines that act on the moved node, or on one below it, go on running. The parents mustn't be busy with their
	/// children: see is_busy_with_children.
	static void move_node(Node *p_node, Node *p_parent, bool p_keep_global_transform = true);
	/// The same as the frame ends, from where the node is in the world now.
	static void move_node_later(Node *p_node, Node *p_parent, bool p_keep_global_transform);
	/// The same, also below a parent that is going.
	static void move_node_now(Node *p_node, Node *p_parent, bool p_keep_global_transform);
	/// Code that gives a node another process mode says so here, for the machines that are the node or below it. Their
	/// clocks stand still while they are switched off.
	static void process_mode_changed_under(Node *p_node, const SCMachineBase *p_except = nullptr);

	// ---- machine/moving ----

	void _ask_the_agent(Node *p_agent, Node *p_body);
	/// With the push that the body has for so many frames.
	void ask_the_agent(Node *p_agent, Node *p_body, const Variant &p_push, double p_frames);
	void _on_velocity_computed(const Variant &p_safe, Node *p_body, Node *p_agent);

protected:
	static void _bind_methods();
	void _notification(int p_what);
	void _validate_property(PropertyInfo &p_property) const;

private:
	struct FoundNode {
		SCKnownNode known;
		uint64_t parent;
		StringName name;
	};
	struct PathHash {
		size_t operator()(const NodePath &p_path) const { return (size_t)p_path.hash(); }
	};

	Ref<SCMachineTemplate> design;
	NodePath target_path;
	bool autostart = true;
	/// The machines in the scene, in the order in which they joined: each knows its neighbours.
	static inline SCMachine *first = nullptr, *last = nullptr;
	static inline int64_t many = 0;
	SCMachine *before = nullptr, *after = nullptr;
	bool is_in_scene = false;
	States states;
	Ref<SCMachineState> initial_state;
	Variables variables;
	Values handed_values;
	Values starting_values;
	uint64_t target = 0;
	TypedArray<Array> system_connections;
	int loop_limit = LOOP_INCREMENT_LIMIT;
	bool let_go = false;
	/// It should begin, but is outside of the tree or switched off.
	bool wants_to_start = false;
	/// It has taken its values, and hasn't begun.
	bool knows_values = false;
	/// The editor looks at this machine.
	bool watched = false;
	std::unordered_map<NodePath, FoundNode, PathHash> found_nodes;
	/// How many there may be until those that are gone are looked for.
	size_t many_found = 0;
	/// Mouse buttons that went down over the target and are not up yet.
	std::unordered_map<int, bool> held_buttons;
	/// Whether the target was seen when it last changed, for the transitions that wait for "hidden" and for "shown".
	bool last_visible[2] = {};
	/// A step that waits for its agent's answer: the velocity that the body asked for, and its push for so many frames.
	struct AskedAgent {
		uint64_t agent;
		Variant wanted;
		Variant push;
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
	/// p_later: it enters its first state when its scene is whole.
	void begin(bool p_later);
	void warm_up_template();
	void set_up_devices();
	Array take_values();
	void take_template();
	Names fill_values();
	Variant first_health(const SCMachineVariable *p_variable);
	bool is_health_of_player(const StringName &p_variable);
	void start_attributes(const Dictionary &p_own, const Dictionary &p_brought, const Names &p_begun);
	bool settle_global(const SCMachineVariable *p_variable, Variant &r_value);
	void catch_up_with_globals();
	void take_own_values(const Dictionary &p_own);
	Dictionary claim_carried_over();
	bool is_moved_with(Node *p_node) const;
};

/// One event on its way to several machines: each hears it once, and so do quests, also when one of them forwards it.
class SCTelling {
	const StringName event;
	std::vector<uint64_t> told;
	const int64_t loads = SCMachineBase::_core_loads();
	/// The telling that this one began in the middle of.
	SCTelling *const around;
	static inline SCTelling *innermost = nullptr;

	bool has_told(const SCMachineBase *p_machine) const;

public:
	explicit SCTelling(const StringName &p_event) : event(p_event), around(innermost) { innermost = this; }
	SCTelling(const SCTelling &) = delete;
	void operator=(const SCTelling &) = delete;
	~SCTelling() { innermost = around; }

	/// Tells all machines of the character that the node is or belongs to; see machines_of_character. False when there is none.
	bool tell(Node *p_node, const Variant &p_data);
	void tell_machine(SCMachineBase *p_machine, const Variant &p_data);
	/// For a machine that forwards what it hears.
	static void hand_on(SCMachineBase *p_to, const StringName &p_event, const Variant &p_data);
};
