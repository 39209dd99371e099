// See the header.
//
// The inspector calls a resource by its resource_name, and asks for the properties of an object again and again. So names
// are gathered here, once for each change. If they were gathered whenever a property is listed, each typed letter would
// change the list, and the field would lose its focus.
#include "design/shown_design.h"

#include "common/by_object.h"
#include "common/names.h"
#include "design/event.h"
#include "design/lists.h"
#include "design/naming.h"
#include "design/node_events.h"
#include "design/template.h"
#include "design/transition.h"
#include "design/variable.h"
#include "sc_action.h"

#include <godot_cpp/variant/utility_functions.hpp>

#include <map>
#include <utility>
#include <vector>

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

static void gather_names(Object *p_design, const Array &p_states, const Node *p_target) {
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
	PackedStringArray heard = events;
	for (const String &event : events_of_node(p_target)) {
		add_name(heard, event);
	}
	const String comma = ",";
	offered() = {comma.join(states), comma.join(events), comma.join(variables), comma.join(heard)};
}

void offer_names(PropertyInfo &r_property) {
	if (r_property.type != Variant::STRING_NAME || r_property.hint != PROPERTY_HINT_NONE ||
			offered().events.is_empty()) {
		return;
	}
	const StringName &name = r_property.name;
	if (names_input_action(name)) {
		r_property.hint = PROPERTY_HINT_INPUT_NAME;
		r_property.hint_string = "loose_mode";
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
	// The engine gives such a path to a new one whose owner isn't saved yet. It then takes it for another scene's, and
	// complains after the next save that two resources have the same path.
	if (p_resource->get_path().begins_with("::")) {
		p_resource->set_path("");
	}
	const String now = p_resource->get_name();
	if (now != p_name && (now.is_empty() || has_given_name(p_resource))) {
		given_names().of(p_resource->get_instance_id()) = p_name;
		p_resource->set_name(p_name);
	}
}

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

// ---- What is pasted ----
//
// Paste puts the very same state or action into a list once more, and what is pasted as unique shares all that lies in it with
// the first one. A change to one would then change both. So each belongs where it was seen first, and any other place gets a
// copy of its own. What lies in a file of its own is meant to be shared.

namespace {

struct Place {
	uint64_t holder = 0;
	StringName setting;
};

/// What a design gets while it is looked through.
struct News {
	/// Whether it was shown before: then, whatever wasn't there has been made or pasted since.
	const bool was_known;
	const uint64_t search = SCMachineState::new_search();
	const Array states = {}, variables = {};
};

} // namespace

/// By id. Designs are here too, without a holder.
static SCByObject<Place> &places() {
	static auto *const all = new SCByObject<Place>;
	return *all;
}

static bool is_held_in(const Variant &p_value, const Object *p_thing) {
	return p_value.get_type() == Variant::ARRAY ? holds(p_value, p_thing) : live_object(p_value) == p_thing;
}

/// What the first holder has where it holds the thing; nothing when that is this one, or gone.
static Variant held_elsewhere(const Resource *p_thing, const Object *p_holder, const StringName &p_setting) {
	const Place *place = places().find(p_thing->get_instance_id());
	const Object *first = place ? ObjectDB::get_instance(place->holder) : nullptr;
	// Copies of a node share its resources, as everywhere in the engine.
	const bool are_nodes = Object::cast_to<Node>(first) && Object::cast_to<Node>(p_holder);
	if (!first || are_nodes || (first == p_holder && place->setting == p_setting)) {
		return Variant();
	}
	const Variant held = first->get(place->setting);
	// The state that comes first may be in the list as well.
	const bool is_first_in_list = first == p_holder && held.get_type() == Variant::OBJECT;
	return is_held_in(held, p_thing) && !is_first_in_list ? held : Variant();
}

static void note_place(const Resource *p_thing, const Object *p_holder, const StringName &p_setting) {
	places().of(p_thing->get_instance_id()) = {p_holder->get_instance_id(), p_setting};
}

/// Makes a list's rows its own. r_new gets those that the design didn't have.
static Array own_rows(Object *p_of, const StringName &p_list, const News &p_news, Array r_new = Array()) {
	Array list = p_of->get(p_list);
	for (int64_t i = 0; i < list.size() && !list.is_read_only(); i++) {
		Ref<Resource> each = list[i];
		if (each.is_null() || !each->is_built_in()) {
			continue;
		}
		const Variant elsewhere = held_elsewhere(each.ptr(), p_of, p_list);
		if (elsewhere.get_type() != Variant::NIL || list.find(each) < i) {
			if (UtilityFunctions::is_same(elsewhere, list)) {
				list = list.duplicate();
				p_of->set(p_list, list);
			}
			// A state may have been pasted into itself.
			list.remove_at(i);
			each = each->duplicate(true);
			list.insert(i, each);
			r_new.push_back(each);
		} else if (p_news.was_known && !places().find(each->get_instance_id()) && !r_new.has(each)) {
			r_new.push_back(each);
		}
		note_place(each.ptr(), p_of, p_list);
	}
	return list;
}

/// The same for a setting that holds one thing. Gives what it holds then.
static Object *own_value(Object *p_of, const StringName &p_setting) {
	Ref<Resource> value = Object::cast_to<Resource>(live_object(p_of->get(p_setting)));
	if (value.is_null() || !value->is_built_in()) {
		return value.ptr();
	}
	if (held_elsewhere(value.ptr(), p_of, p_setting).get_type() != Variant::NIL) {
		value = value->duplicate(true);
		p_of->set(p_setting, value);
	}
	note_place(value.ptr(), p_of, p_setting);
	return value.ptr();
}

// ---- Lists ----

/// "Add Element" leaves a gap, and only one class could go there. r_new gets what the design didn't have.
template <typename T>
static Array tidy_rows(Object *p_of, const StringName &p_list, const News &p_news, Array r_new = Array()) {
	Array list = p_of->get(p_list);
	for (int64_t i = 0; i < list.size() && !list.is_read_only(); i++) {
		if (list[i].get_type() == Variant::NIL || !list[i].get_validated_object()) {
			list[i] = Ref<T>(memnew(T));
			r_new.push_back(list[i]);
		}
	}
	return own_rows(p_of, p_list, p_news, r_new);
}

template <typename T, StringName T::*NAME>
static bool is_taken(const StringName &p_name, const Array &p_list) {
	for (const T *each : live_in<T>(p_list)) {
		if (each->*NAME == p_name) {
			return true;
		}
	}
	return false;
}

/// All new states come with one name, and transitions would lead to the first of them. So do all new variables, and copies
/// have the first one's. "Big" is followed by "Big 2"; p_space is what stands between.
template <typename T, StringName T::*NAME>
static void name_apart(const Array &p_new, const Array &p_all, const char *p_space) {
	std::vector<String> usual;
	for (T *each : live_in<T>(p_new)) {
		usual.push_back(std::exchange(each->*NAME, StringName()));
	}
	auto name = usual.begin();
	for (T *each : live_in<T>(p_new)) {
		String bare = name->rstrip("0123456789");
		int64_t number = name->substr(bare.length()).to_int();
		if (!bare.ends_with(p_space) || number == 0) {
			bare = *name + String(p_space);
			number = 1;
		}
		while (!name->is_empty() && is_taken<T, NAME>(*name, p_all)) {
			*name = bare + String::num_int64(++number);
		}
		each->*NAME = *name++;
	}
}

/// Those that were pasted together go on leading to each other.
static void name_states_apart(const Array &p_new, const Array &p_all) {
	const Array states = SCMachineTemplate::states_in(p_new);
	std::map<StringName, StringName> names;
	std::vector<StringName> before;
	for (const SCMachineState *state : live_in<SCMachineState>(states)) {
		before.push_back(state->state_name);
	}
	name_apart<SCMachineState, &SCMachineState::state_name>(states, p_all, " ");
	auto old = before.begin();
	for (const SCMachineState *state : live_in<SCMachineState>(states)) {
		names.emplace(*old++, state->state_name);
	}
	for (const SCMachineState *state : live_in<SCMachineState>(states)) {
		for (SCMachineTransition *transition : live_in<SCMachineTransition>(state->transitions)) {
			if (const auto name = names.find(transition->to_state); name != names.end()) {
				transition->to_state = name->second;
			}
		}
	}
}

/// The engine copies a state twice that is both the first one and in the list.
static SCMachineState *find_first_state_in(const Array &p_list, Object *p_of, const StringName &p_first) {
	SCMachineState *first = Object::cast_to<SCMachineState>(p_of->get(p_first).get_validated_object());
	if (!first || holds(p_list, first)) {
		return first;
	}
	for (SCMachineState *state : live_in<SCMachineState>(p_list)) {
		if (state->state_name == first->state_name) {
			p_of->set(p_first, state);
			return state;
		}
	}
	return Object::cast_to<SCMachineState>(own_value(p_of, p_first));
}

static SCMachineState *tidy_states(
		Object *p_of, const StringName &p_list, const StringName &p_first, const News &p_news);

static void tidy_state(SCMachineState *p_state, const News &p_news) {
	if (!p_state->is_new_to(p_news.search)) {
		return;
	}
	tidy_rows<SCMachineTransition>(p_state, SC_NAME("transitions"), p_news);
	const Array actions = own_rows(p_state, SC_NAME("actions"), p_news);
	for (SCMachineAction *action : live_in<SCMachineAction>(actions)) {
		own_value(action, SC_NAME("condition"));
	}
	tidy_states(p_state, SC_NAME("sub_states"), SC_NAME("start_sub_state"), p_news);
	const Array regions = tidy_rows<SCMachineParallelState>(p_state, SC_NAME("parallel_states"), p_news);
	for (SCMachineParallelState *region : live_in<SCMachineParallelState>(regions)) {
		tidy_states(region, SC_NAME("states"), SC_NAME("start_state"), p_news);
	}
}

/// Gives the state that comes first, which may lie in no list.
static SCMachineState *tidy_states(
		Object *p_of, const StringName &p_list, const StringName &p_first, const News &p_news) {
	const Array states = tidy_rows<SCMachineState>(p_of, p_list, p_news, p_news.states);
	SCMachineState *first = find_first_state_in(states, p_of, p_first);
	for (SCMachineState *state : live_in<SCMachineState>(states)) {
		tidy_state(state, p_news);
	}
	return first;
}

void learn_design(Object *p_design, const Node *p_machine) {
	shown_machine = p_machine ? p_machine->get_instance_id() : 0;
	names_of_nodes().clear();
	const News news = {.was_known = places().find(p_design->get_instance_id()) != nullptr};
	places().of(p_design->get_instance_id());
	SCMachineState *first = tidy_states(p_design, SC_NAME("states"), SC_NAME("initial_state"), news);
	if (first) {
		tidy_state(first, news);
	}
	const Array variables = tidy_rows<SCMachineVariable>(p_design, SC_NAME("variables"), news, news.variables);
	const Array events = tidy_rows<SCMachineEvent>(p_design, SC_NAME("events"), news);
	const Array states = SCMachineTemplate::states_to_run(p_design->get(SC_NAME("states")), first);
	name_states_apart(news.states, states);
	// Formulas take no spaces.
	name_apart<SCMachineVariable, &SCMachineVariable::name>(news.variables, variables, "_");
	gather_names(p_design, states, p_machine ? edited_target(p_machine) : nullptr);

	call_rows<SCMachineVariable>(variables);
	call_rows<SCMachineEvent>(events);
	call_rows<SCMachineState>(states);
	for (const SCMachineState *state : live_in<SCMachineState>(states)) {
		call_rows<SCMachineParallelState>(state->parallel_states);
		call_rows<SCMachineTransition>(state->transitions);
		for (SCMachineAction *action : live_in<SCMachineAction>(state->actions)) {
			call_row(action, action->shown_summary());
		}
	}
}
