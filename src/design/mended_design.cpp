// See the header.
#include "design/mended_design.h"

#include "common/by_object.h"
#include "common/names.h"
#include "design/event.h"
#include "design/lists.h"
#include "design/shown_design.h"
#include "design/state.h"
#include "design/template.h"
#include "design/transition.h"
#include "design/variable.h"
#include "sc_action.h"

#include <godot_cpp/classes/editor_interface.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/scene_state.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <map>
#include <utility>
#include <vector>

// ---- Whose a thing is ----
//
// The editor has states, actions and all that lies in them shared in many ways: Paste puts the very same one into a list once
// more, what is pasted as unique or made unique shares all that lies in it, and a node that is pasted into another scene shares
// its lists with the first one. A change to one would then change both. So a thing belongs to the design that had it first,
// and any other gets a copy of its own. Within a design, it stays where it is; where it comes up once more, there is a copy.
//
// What lies in a file of its own is meant to be shared, and machines that were duplicated share their states, too, as all nodes
// do in the engine.

namespace {

/// What is known of a thing: of a state, an action, or whatever else is made in the inspector.
struct Known {
	/// The template, or the machine that has its states itself.
	uint64_t design = 0;
	/// What it lies in, and in which setting.
	uint64_t holder = 0;
	StringName setting;
	/// What it holds by itself: a state has only one setting for that, and so has whatever else may lie in a design.
	uint64_t held = 0;
	/// What was put there, though it belongs elsewhere, and the copy that took its place.
	uint64_t pasted = 0, copy = 0;
	/// The one that it was a copy of when it became the first state in its place. It has got a name of its own since.
	uint64_t twin = 0;
};

/// A design that is looked through, and what it gets meanwhile.
struct Visit {
	Object *const design;
	/// Whether it was known before: then, whatever wasn't there has been made or pasted since.
	const bool was_known;
	/// The scene that it lies in, if that is open but isn't being edited.
	const Node *const hidden_scene;
	const uint64_t search = SCMachineState::new_search();
	const Array states = {}, variables = {};
};

} // namespace

/// By id. Designs are here too.
static SCByObject<Known> &known_things() {
	static auto *const all = new SCByObject<Known>;
	return *all;
}

static const Node *scene_of(const Node *p_node) {
	while (const Node *owner = p_node->get_owner()) {
		p_node = owner;
	}
	return p_node;
}

/// Whether the node is of the scene that the file holds, by itself, in an instance or in a scene that inherits it.
static bool comes_out_of(const Node *p_node, const String &p_file) {
	for (const Node *each = p_node; each && !p_file.is_empty(); each = each->get_owner()) {
		String path = each->get_scene_file_path();
		while (!path.is_empty() && path != p_file) {
			const Ref<PackedScene> scene = ResourceLoader::get_singleton()->load(path);
			const Ref<PackedScene> inherited = scene.is_valid() ? scene->get_state()->get_node_instance(0) : scene;
			path = inherited.is_valid() ? inherited->get_path() : String();
		}
		if (!path.is_empty()) {
			return true;
		}
	}
	return false;
}

/// Whether two machines may have the same state.
static bool may_share(const Object *p_first, const Object *p_other, const Resource *p_thing) {
	const Node *first = Object::cast_to<Node>(p_first), *other = Object::cast_to<Node>(p_other);
	return first && other &&
			(scene_of(first) == scene_of(other) || comes_out_of(other, p_thing->get_path().get_slice("::", 0)) ||
					!EditorInterface::get_singleton()->get_open_scene_roots().has(scene_of(first)));
}

static bool is_held_in(const Variant &p_value, const Object *p_thing) {
	return p_value.get_type() == Variant::ARRAY ? holds(p_value, p_thing) : live_object(p_value) == p_thing;
}

/// Whether the holder should have a copy of the thing instead.
static bool belongs_elsewhere(
		const Resource *p_thing, const Object *p_holder, const StringName &p_setting, const Visit &p_visit) {
	const Known *known = known_things().find(p_thing->get_instance_id());
	const Object *design = known ? ObjectDB::get_instance(known->design) : nullptr;
	if (!design) {
		return false;
	}
	if (design != p_visit.design && !may_share(design, p_visit.design, p_thing)) {
		return true;
	}
	const Object *holder = ObjectDB::get_instance(known->holder);
	// A state may be the first one and in the list.
	const bool is_there = holder == p_holder || (Object::cast_to<Node>(holder) && Object::cast_to<Node>(p_holder));
	return holder && !is_there && is_held_in(holder->get(known->setting), p_thing);
}

/// The engine gives such a path to a new one whose owner isn't saved yet. It then takes it for another scene's, and complains
/// after the next save that two resources have the same path.
static void clear_path_in_no_file(Resource *p_resource) {
	if (p_resource->get_path().begins_with("::")) {
		p_resource->set_path("");
	}
}

static void note_place(
		const Resource *p_thing, const Object *p_holder, const StringName &p_setting, const Visit &p_visit) {
	Known &known = known_things().of(p_thing->get_instance_id());
	known.design = p_visit.design->get_instance_id();
	known.holder = p_holder->get_instance_id();
	known.setting = p_setting;
}

/// Makes a list's rows its own. r_new gets those that the design didn't have.
static Array own_rows(Object *p_of, const StringName &p_list, const Visit &p_visit, Array r_new = Array()) {
	Array list = p_of->get(p_list);
	for (int64_t i = 0; i < list.size() && !list.is_read_only(); i++) {
		Ref<Resource> each = list[i];
		if (each.is_null() || !each->is_built_in()) {
			continue;
		}
		const Known *known = known_things().find(each->get_instance_id());
		if (belongs_elsewhere(each.ptr(), p_of, p_list, p_visit) || list.find(each) < i) {
			const Object *first = ObjectDB::get_instance(known->holder);
			if (first && first != p_of && UtilityFunctions::is_same(first->get(p_list), list)) {
				list = list.duplicate();
				p_of->set(p_list, list);
			}
			// A state may have been pasted into itself.
			list.remove_at(i);
			each = each->duplicate(true);
			list.insert(i, each);
			r_new.push_back(each);
		} else if (p_visit.was_known && !known && !r_new.has(each)) {
			r_new.push_back(each);
		}
		clear_path_in_no_file(each.ptr());
		note_place(each.ptr(), p_of, p_list, p_visit);
	}
	return list;
}

static bool says_the_same(const Variant &p_one, const Variant &p_other) {
	if (p_one.get_type() != p_other.get_type()) {
		return false;
	}
	if (p_one.get_type() == Variant::ARRAY) {
		const Array one = p_one, other = p_other;
		return one.size() == other.size() && std::equal(begin(one), end(one), begin(other), says_the_same);
	}
	const Resource *one = Object::cast_to<Resource>(live_object(p_one)),
				   *other = Object::cast_to<Resource>(live_object(p_other));
	if (one == other || !one || !other || !one->is_built_in() || one->get_class() != other->get_class() ||
			typed_name(one) != typed_name(other)) {
		return p_one == p_other;
	}
	const TypedArray<Dictionary> properties = one->get_property_list();
	return std::all_of(begin(properties), end(properties), [&](const Dictionary &p_property) {
		const StringName name = p_property["name"];
		return name == SC_NAME("resource_name") || !((int64_t)p_property["usage"] & PROPERTY_USAGE_STORAGE) ||
				says_the_same(one->get(name), other->get(name));
	});
}

/// When nodes are pasted into another scene, the engine gives the copy of what a setting holds by itself to the first one. Nobody
/// else changes a scene that isn't being edited, but for who loads it anew.
static bool was_slipped_in(const Resource *p_value, const Visit &p_visit) {
	if (!p_visit.hidden_scene) {
		return false;
	}
	const String file = p_visit.hidden_scene->get_scene_file_path();
	return file.is_empty() || p_value->get_path().get_slice("::", 0) != file;
}

static Ref<Resource> living(uint64_t p_id) { return Object::cast_to<Resource>(ObjectDB::get_instance(p_id)); }

/// The copy of something pasted that a setting holds by itself. When that step is undone and done again, it is the same one.
static Ref<Resource> copy_for(
		Object *p_of, const StringName &p_setting, const Ref<Resource> &p_pasted, Known &r_holder) {
	Ref<Resource> copy = living(r_holder.copy);
	if (r_holder.pasted != p_pasted->get_instance_id() || copy.is_null() || r_holder.copy == r_holder.held) {
		// A state may have been pasted into itself.
		p_of->set(p_setting, Variant());
		copy = p_pasted->duplicate(true);
		r_holder.pasted = p_pasted->get_instance_id();
		r_holder.copy = copy->get_instance_id();
	}
	return copy;
}

static bool are_twins(const Object *p_one, const Object *p_other) {
	const auto is_twin_of = [](const Object *p_copy, const Object *p_first) {
		const Known *known = known_things().find(p_copy->get_instance_id());
		return known && known->twin == p_first->get_instance_id();
	};
	return p_one && (is_twin_of(p_one, p_other) || is_twin_of(p_other, p_one));
}

/// Makes what a setting holds by itself the holder's own. p_list: where it may lie as well.
static void own_value(Object *p_of, const StringName &p_setting, const Visit &p_visit, const Array &p_list = Array()) {
	const Ref<Resource> value = p_of->get(p_setting);
	Known &holder = known_things().of(p_of->get_instance_id());
	if (value.is_null() || !value->is_built_in() || holds(p_list, value.ptr())) {
		holder.held = value.is_valid() ? value->get_instance_id() : 0;
		return;
	}
	const Known *known = known_things().find(value->get_instance_id());
	const bool was_here = known && known->holder == p_of->get_instance_id() && known->setting == p_setting;
	const auto twin = std::find_if(begin(p_list), end(p_list), [&](const Variant &p_each) {
		return !was_here && (are_twins(live_object(p_each), value.ptr()) || says_the_same(p_each, value));
	});
	const Ref<Resource> before = living(holder.held);
	Ref<Resource> own = value;
	if (before.is_valid() && before != value &&
			(was_slipped_in(value.ptr(), p_visit) || (!known && says_the_same(before, value)))) {
		own = before;
	} else if (twin != end(p_list)) {
		// The engine copies a state twice that is both the first one and in the list.
		own = *twin;
		known_things().of(own->get_instance_id()).twin = value->get_instance_id();
	} else if (belongs_elsewhere(value.ptr(), p_of, p_setting, p_visit)) {
		own = copy_for(p_of, p_setting, value, holder);
	}
	if (own != value) {
		p_of->set(p_setting, own);
	}
	clear_path_in_no_file(own.ptr());
	holder.held = own->get_instance_id();
	if (!holds(p_list, own.ptr())) {
		// Nothing but states gets a name out of these.
		if (p_visit.was_known && !known_things().find(holder.held)) {
			Array(p_visit.states).push_back(own);
		}
		note_place(own.ptr(), p_of, p_setting, p_visit);
	}
}

// ---- Lists ----

/// "Add Element" leaves a gap, and only one class could go there. r_new gets what the design didn't have.
template <typename T>
static Array tidy_rows(Object *p_of, const StringName &p_list, const Visit &p_visit, Array r_new = Array()) {
	Array list = p_of->get(p_list);
	for (int64_t i = 0; i < list.size() && !list.is_read_only(); i++) {
		if (list[i].get_type() == Variant::NIL || !list[i].get_validated_object()) {
			list[i] = Ref<T>(memnew(T));
			r_new.push_back(list[i]);
		}
	}
	return own_rows(p_of, p_list, p_visit, r_new);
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

static void tidy_states(Object *p_of, const StringName &p_list, const StringName &p_first, const Visit &p_visit);

static void tidy_state(SCMachineState *p_state, const Visit &p_visit) {
	if (!p_state->is_new_to(p_visit.search)) {
		return;
	}
	tidy_rows<SCMachineTransition>(p_state, SC_NAME("transitions"), p_visit);
	const Array actions = own_rows(p_state, SC_NAME("actions"), p_visit);
	for (SCMachineAction *action : live_in<SCMachineAction>(actions)) {
		own_value(action, SC_NAME("condition"), p_visit);
	}
	tidy_states(p_state, SC_NAME("sub_states"), SC_NAME("start_sub_state"), p_visit);
	const Array regions = tidy_rows<SCMachineParallelState>(p_state, SC_NAME("parallel_states"), p_visit);
	for (SCMachineParallelState *region : live_in<SCMachineParallelState>(regions)) {
		tidy_states(region, SC_NAME("states"), SC_NAME("start_state"), p_visit);
	}
}

/// The first one may lie in no list.
static void tidy_states(Object *p_of, const StringName &p_list, const StringName &p_first, const Visit &p_visit) {
	const Array states = tidy_rows<SCMachineState>(p_of, p_list, p_visit, p_visit.states);
	for (SCMachineState *state : live_in<SCMachineState>(states)) {
		tidy_state(state, p_visit);
	}
	own_value(p_of, p_first, p_visit, states);
	if (SCMachineState *first = Object::cast_to<SCMachineState>(live_object(p_of->get(p_first)))) {
		tidy_state(first, p_visit);
	}
}

/// Null for a template in a file of its own, which no scene has alone.
static const Node *hidden_scene_of(const Object *p_design, const Node *p_machine) {
	const Node *edited = EditorInterface::get_singleton()->get_edited_scene_root();
	const Resource *design = Object::cast_to<Resource>(p_design);
	if (!edited || !p_machine || (design && !design->is_built_in())) {
		return nullptr;
	}
	const Node *scene = scene_of(p_machine);
	return scene == edited ? nullptr : scene;
}

Array mend_design(Object *p_design, const Node *p_machine) {
	const Visit visit = {p_design, known_things().find(p_design->get_instance_id()) != nullptr,
			hidden_scene_of(p_design, p_machine)};
	known_things().of(p_design->get_instance_id());
	tidy_states(p_design, SC_NAME("states"), SC_NAME("initial_state"), visit);
	const Array variables = tidy_rows<SCMachineVariable>(p_design, SC_NAME("variables"), visit, visit.variables);
	tidy_rows<SCMachineEvent>(p_design, SC_NAME("events"), visit);
	const Array states = SCMachineTemplate::states_to_run(p_design->get(SC_NAME("states")),
			Object::cast_to<SCMachineState>(live_object(p_design->get(SC_NAME("initial_state")))));
	name_states_apart(visit.states, states);
	// Formulas take no spaces.
	name_apart<SCMachineVariable, &SCMachineVariable::name>(visit.variables, variables, "_");
	return states;
}
