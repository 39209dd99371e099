// See the header.
//
// The inspector calls a resource by its resource_name, and asks for the properties of an object again and again. So names
// are gathered here, once for each change. If they were gathered whenever a property is listed, each typed letter would
// change the list, and the field would lose its focus.
#include "design/shown_design.h"

#include "common/addon_script.h"
#include "common/by_object.h"
#include "common/names.h"
#include "design/event.h"
#include "design/lists.h"
#include "design/naming.h"
#include "design/neighbours.h"
#include "design/node_events.h"
#include "design/template.h"
#include "design/transition.h"
#include "design/variable.h"
#include "sc_action.h"

#include <godot_cpp/classes/project_settings.hpp>

#include <map>
#include <utility>

// ---- Names to pick from ----

namespace {

/// Each as the inspector wants its choices.
struct OfferedNames {
	String states, events, variables;
	/// The events, and those that come by themselves.
	String heard;
};

} // namespace

static OfferedNames &offered() {
	static auto *const names = new OfferedNames;
	return *names;
}

static void add_name(PackedStringArray &r_names, const String &p_name) {
	if (!p_name.is_empty() && !p_name.contains(",") && !r_names.has(p_name)) {
		r_names.push_back(p_name);
	}
}

/// p_shared: the variables that the machine can have from others of its scene.
static void gather_names(
		Object *p_design, const Array &p_states, const Node *p_target, const PackedStringArray &p_shared) {
	PackedStringArray states, events, variables;
	add_name(events, SCMachineTransition::finished_event());
	const Array declared_events = p_design->get(SC_NAME("events")), declared = p_design->get(SC_NAME("variables"));
	for (const SCMachineEvent *event : live_in<SCMachineEvent>(declared_events)) {
		add_name(events, event->event_name);
	}
	for (const SCMachineVariable *variable : live_in<SCMachineVariable>(declared)) {
		add_name(variables, variable->name);
	}
	for (const SCMachineState *state : live_in<SCMachineState>(p_states)) {
		add_name(states, state->state_name);
		for (const SCMachineAction *action : live_in<SCMachineAction>(state->actions)) {
			for (const String &event : action->events_sent()) {
				add_name(events, event);
			}
			for (const String &variable : action->variables_written()) {
				add_name(variables, variable);
			}
		}
	}
	for (const String &variable : p_shared) {
		add_name(variables, variable);
	}
	PackedStringArray heard = events;
	for (const String &event : events_of_node(p_target)) {
		add_name(heard, event);
	}
	const String comma = ",";
	offered() = {comma.join(states), comma.join(events), comma.join(variables), comma.join(heard)};
}

/// Long to gather, and asked for by few actions after each change, which empties it.
static String &offered_inputs() {
	static auto *const names = new String;
	return *names;
}

/// The project's own input actions, the engine's that are for players, which have one word, and keys and buttons.
static String gather_inputs() {
	static SCAddonScript script("tallowmere_input_names.gd");
	PackedStringArray own, built_in;
	const TypedArray<Dictionary> settings = ProjectSettings::get_singleton()->get_property_list();
	for (const Variant &each : settings) {
		const String setting = Dictionary(each)["name"], name = setting.trim_prefix("input/");
		if (setting == name) {
			continue;
		}
		if (!name.begins_with("ui_")) {
			add_name(own, name);
		} else if (name.count("_") == 1) {
			add_name(built_in, name);
		}
	}
	own.append_array(built_in);
	own.append_array(script.call(SC_NAME("names_to_pick")));
	own.push_back("Any Key or Button");
	return String(",").join(own);
}

void offer_names(PropertyInfo &r_property) {
	if (r_property.type != Variant::STRING_NAME || r_property.hint != PROPERTY_HINT_NONE ||
			offered().events.is_empty()) {
		return;
	}
	const StringName &name = r_property.name;
	if (names_input_action(name)) {
		if (offered_inputs().is_empty()) {
			offered_inputs() = gather_inputs();
		}
		r_property.hint = PROPERTY_HINT_ENUM_SUGGESTION;
		r_property.hint_string = offered_inputs();
		return;
	}
	const String *names = names_state(name) ? &offered().states
			: names_heard_event(name)		? &offered().heard
			: names_event(name)				? &offered().events
			: names_variable(name)			? &offered().variables
											: nullptr;
	// Even without any name yet: a plain field says each letter that is typed, and what an action writes is a name here.
	if (names) {
		r_property.hint = PROPERTY_HINT_ENUM_SUGGESTION;
		r_property.hint_string = *names;
	}
}

// ---- Names that a node has ----

static uint64_t shown_machine = 0;

Node *edited_target(const Node *p_machine) {
	const NodePath path = p_machine->get(SC_NAME("target_path"));
	return path.is_empty() ? p_machine->get_parent() : p_machine->get_node_or_null(path);
}

/// The node that an action or a condition is about, on the machine that is selected.
static Node *node_behind(const Object *p_object) {
	const Node *machine = Object::cast_to<Node>(ObjectDB::get_instance(shown_machine));
	if (!machine || !machine->is_inside_tree()) {
		return nullptr;
	}
	for (const StringName &setting : {SC_NAME("node_path"), SC_NAME("player_path"), SC_NAME("sprite_path")}) {
		if (const NodePath path = p_object->get(setting); !path.is_empty()) {
			return machine->get_node_or_null(path);
		}
	}
	return edited_target(machine);
}

static PackedStringArray names_in(const TypedArray<Dictionary> &p_list) {
	PackedStringArray names;
	for (int64_t i = 0; i < p_list.size(); i++) {
		const Dictionary each = p_list[i];
		const String name = each["name"];
		// Properties also list headings.
		if (!name.begins_with("_") && (!each.has("usage") || (int64_t)each["usage"] & PROPERTY_USAGE_EDITOR)) {
			add_name(names, name);
		}
	}
	return names;
}

/// Of the node itself and of all below it, be they players or sprites.
static PackedStringArray animations_at(Node *p_node) {
	PackedStringArray names;
	TypedArray<Node> nodes = p_node->find_children("*", "", true, false);
	nodes.push_front(p_node);
	for (int64_t i = 0; i < nodes.size(); i++) {
		Object *node = nodes[i];
		Object *frames = node->get("sprite_frames");
		const PackedStringArray its = node->has_method("get_animation_list") ? node->call("get_animation_list")
				: frames													 ? frames->call("get_animation_names")
																			 : Variant();
		for (const String &name : its) {
			add_name(names, name);
		}
	}
	return names;
}

/// Long to gather, and asked for by many actions after each change, which empties it. By node and setting.
static std::map<std::pair<uint64_t, StringName>, String> &names_of_nodes() {
	static auto *const names = new std::map<std::pair<uint64_t, StringName>, String>;
	return *names;
}

using Gatherer = PackedStringArray (*)(Node *);

/// What gathers a node's names for the setting; null for one that names nothing of a node.
static Gatherer gatherer_for(const StringName &p_setting) {
	if (p_setting == SC_NAME("signal_name")) {
		return [](Node *p_node) { return names_in(p_node->get_signal_list()); };
	}
	if (p_setting == SC_NAME("method")) {
		return [](Node *p_node) { return names_in(p_node->get_method_list()); };
	}
	if (p_setting == SC_NAME("property")) {
		return [](Node *p_node) { return names_in(p_node->get_property_list()); };
	}
	return p_setting == SC_NAME("animation_name") ? &animations_at : nullptr;
}

void offer_names_of_node(const Object *p_object, PropertyInfo &r_property) {
	const StringName &setting = r_property.name;
	const Gatherer gather = gatherer_for(setting);
	if (!gather || !shown_machine || r_property.type != Variant::STRING_NAME || r_property.hint != PROPERTY_HINT_NONE) {
		return;
	}
	Node *node = node_behind(p_object);
	if (!node) {
		return;
	}
	const auto [names, is_new] = names_of_nodes().try_emplace({node->get_instance_id(), setting});
	if (is_new) {
		names->second = String(",").join(gather(node));
	}
	if (!names->second.is_empty()) {
		r_property.hint = PROPERTY_HINT_ENUM_SUGGESTION;
		r_property.hint_string = names->second;
	}
}

// ---- What rows are called ----

/// By id, what each was called here.
static SCByObject<String> &given_names() {
	static auto *const names = new SCByObject<String>;
	return *names;
}

static bool has_given_name(const Resource *p_resource) {
	const String *given = given_names().find(p_resource->get_instance_id());
	return given && *given == p_resource->get_name();
}

static void call_row(Resource *p_resource, const String &p_name) {
	const String now = p_resource->get_name();
	if (now != p_name && (now.is_empty() || has_given_name(p_resource))) {
		given_names().of(p_resource->get_instance_id()) = p_name;
		p_resource->set_name(p_name);
	}
}

String typed_name(const Resource *p_resource) { return has_given_name(p_resource) ? String() : p_resource->get_name(); }

template <typename T>
static void call_rows(const Array &p_list) {
	for (T *each : live_in<T>(p_list)) {
		call_row(each, each->to_string());
	}
}

void leave_out_given_name(const Resource *p_resource, PropertyInfo &r_property) {
	if (r_property.name == SC_NAME("resource_name") && has_given_name(p_resource)) {
		r_property.usage &= ~(uint32_t)PROPERTY_USAGE_STORAGE;
	}
}

void learn_design(Object *p_design, const Array &p_states, const Node *p_machine) {
	shown_machine = p_machine ? p_machine->get_instance_id() : 0;
	names_of_nodes().clear();
	offered_inputs() = String();
	gather_names(p_design, p_states, p_machine ? edited_target(p_machine) : nullptr,
			names_shared_in(edited_scene_with(p_machine)));

	call_rows<SCMachineVariable>(p_design->get(SC_NAME("variables")));
	call_rows<SCMachineEvent>(p_design->get(SC_NAME("events")));
	call_rows<SCMachineState>(p_states);
	for (const SCMachineState *state : live_in<SCMachineState>(p_states)) {
		call_rows<SCMachineParallelState>(state->parallel_states);
		call_rows<SCMachineTransition>(state->transitions);
		for (SCMachineAction *action : live_in<SCMachineAction>(state->actions)) {
			call_row(action, action->shown_summary());
		}
	}
}
