// How things differ from fresh ones; see the header.
//
// Lists of properties are dear, so they are kept by class. What only some objects of a class have, such as the materials of a
// mesh's surfaces, is asked for each time.
#include "world/differences.h"

#include "common/helper_of.h"
#include "common/name_map.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/values.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"
#include "world/own_copies.h"
#include "world/passing.h"

#include <godot_cpp/classes/animation_tree.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/grid_map.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/core/class_db.hpp>

#include <algorithm>
#include <vector>

using namespace godot;

namespace {

constexpr const char *METADATA = "metadata/";

// ---- Which properties count ----

struct Stored {
	StringName name;
	/// For a resource: the classes that it may be of, with commas.
	String classes;
};
using StoredList = std::vector<Stored>;

/// Which camera is the current one and which picture is shown are noted beside, and code isn't.
bool is_noted_apart(const StringName &type, const String &name) {
	const bool is_animated = type == SC_NAME("AnimatedSprite2D") || type == SC_NAME("AnimatedSprite3D");
	return name == "script" || name == "current" || name.begins_with(METADATA) ||
			(is_animated && (name == "animation" || name == "frame" || name == "frame_progress"));
}

StoredList stored_among(const StringName &type, const TypedArray<Dictionary> &list) {
	StoredList stored;
	for (int64_t i = 0; i < list.size(); i++) {
		const Dictionary property = list[i];
		const int64_t usage = property["usage"];
		const String name = property["name"];
		if ((usage & PROPERTY_USAGE_STORAGE) && !(usage & PROPERTY_USAGE_SCRIPT_VARIABLE) &&
				!is_noted_apart(type, name)) {
			const bool is_resource = (int64_t)property["hint"] == PROPERTY_HINT_RESOURCE_TYPE;
			stored.push_back({name, is_resource ? (String)property["hint_string"] : String()});
		}
	}
	return stored;
}

const StoredList &stored_by(const StringName &type) {
	static auto *const known = new SCNameTable<StoredList>;
	const auto found = known->find(type);
	return found != known->end()
			? found->second
			: known->emplace(type, stored_among(type, ClassDB::class_get_property_list(type))).first->second;
}

bool has_properties_of_its_own(const Object *object) {
	return Object::cast_to<AnimationTree>(object) || Object::cast_to<Control>(object) ||
			Object::cast_to<Resource>(object);
}

/// Whoever runs a menu shows it anew.
bool is_in_menu(const Object *object) {
	const Node *node = Object::cast_to<Control>(object);
	while (node && !Object::cast_to<CanvasLayer>(node)) {
		node = node->get_parent();
	}
	return node != nullptr;
}

const StringName &set_variables() { return SC_NAME("tallowmere_set_variables"); }

/// What the add-on notes on things for the running game, or for somebody who remembers it apart.
bool is_only_for_now(const String &metadata) {
	static constexpr const char *names[] = {"tallowmere_at_rest", "tallowmere_carried", "tallowmere_home",
			"tallowmere_kept_memories", "tallowmere_arrived_record", "tallowmere_made_for", "tallowmere_made_of",
			"tallowmere_touching"};
	return metadata.begins_with("_") || metadata.begins_with("tallowmere_own") ||
			std::any_of(std::begin(names), std::end(names), [&](const char *name) { return metadata == name; });
}

Array array_in(const Variant &value) { return value.get_type() == Variant::ARRAY ? (Array)value : Array(); }

/// Calls it for each property that either of the two may have.
template <typename F>
void for_each_property(const Object *object, const Object *fresh, const Dictionary &noted, F &&visit) {
	const auto visit_all = [&](const StoredList &list) {
		for (const Stored &each : list) {
			visit(each);
		}
	};
	if (is_in_menu(object)) {
		visit({SC_NAME("process_mode"), String()});
		return;
	}
	if (Object::cast_to<SCMachineBase>(object)) {
		// What it does and knows is noted apart.
		visit_all(stored_by(Node::get_class_static()));
	} else if (has_properties_of_its_own(object)) {
		visit_all(stored_among(object->get_class(), object->get_property_list()));
	} else {
		visit_all(stored_by(object->get_class()));
	}
	if (const MeshInstance3D *mesh = Object::cast_to<MeshInstance3D>(object)) {
		for (int i = 0; i < mesh->get_surface_override_material_count(); i++) {
			visit({vformat("surface_material_override/%d", i), "Material"});
		}
	} else if (Object::cast_to<GridMap>(object)) {
		visit({SC_NAME("data"), String()});
	}
	if (object->get_meta_list().is_empty() && fresh->get_meta_list().is_empty() && noted.is_empty()) {
		return;
	}
	// A fresh node doesn't know yet which of its script's variables were set.
	Array others = array_in(object->get_meta(set_variables(), Array())).duplicate();
	others.append_array(array_in(noted.get(METADATA + String(set_variables()), Variant())));
	others.erase(SC_NAME("script"));
	const auto add_metadata = [&](const Array &names) {
		for (const Variant &name : names) {
			if (const StringName property = METADATA + String(name); !is_only_for_now(name) && !others.has(property)) {
				others.push_back(property);
			}
		}
	};
	add_metadata(object->get_meta_list());
	add_metadata(fresh->get_meta_list());
	for (const Variant &name : noted.keys()) {
		if (String(name).begins_with(METADATA) && !is_only_for_now(String(name).trim_prefix(METADATA)) &&
				!others.has(name)) {
			others.push_back(name);
		}
	}
	for (const Variant &name : others) {
		visit({name, String()});
	}
}

// ---- Reading ----

Variant read(const Object *object, const StringName &name) {
	if (const String text = name; text.begins_with(METADATA)) {
		const StringName name_there = text.trim_prefix(METADATA);
		return object->has_meta(name_there) ? object->get_meta(name_there) : Variant();
	}
	return object->get(name);
}

/// A 3D node stores place, turn and size in one.
Variant whole_pose(const Node3D *node, const Dictionary &at_rest) {
	Transform3D pose = node->get_transform();
	if (at_rest.has(SC_NAME("position"))) {
		pose.origin = at_rest[SC_NAME("position")];
	}
	if (at_rest.has(SC_NAME("rotation")) || at_rest.has(SC_NAME("scale"))) {
		const Vector3 turn = at_rest.get(SC_NAME("rotation"), node->get_rotation());
		const Vector3 size = at_rest.get(SC_NAME("scale"), node->get_scale());
		pose.basis = Basis::from_euler(turn, node->get_rotation_order()) * Basis::from_scale(size);
	}
	return pose;
}

/// While it lives, what the module adds to how the thing stands is off it.
struct AtRest {
	const Object *object;
	const SCHeldOff added = hold_off_own(object);
	const Dictionary properties = all_at_rest(object);

	explicit AtRest(const Object *p_object) : object(p_object) {}
	Variant get(const StringName &name) const {
		if (properties.is_empty()) {
			return read(object, name);
		}
		if (const Node3D *node = name == SC_NAME("transform") ? Object::cast_to<Node3D>(object) : nullptr) {
			return whole_pose(node, properties);
		}
		return properties.has(name) ? properties[name] : read(object, name);
	}
};

// ---- Resources ----

Resource *resource_in(const Variant &value) { return Object::cast_to<Resource>(live_object(value)); }

/// Players may have changed a saved game, so nothing comes from anywhere else.
bool lies_in_project(const String &path) {
	return path.begins_with("res://") && !path.contains("..") && !path.contains("::");
}

/// Of a resource that belongs to a thing alone, only these few are noted: no code lies in them.
bool can_note_within(const StringName &type) {
	static constexpr const char *types[] = {"Material", "Environment", "PhysicsMaterial"};
	return ClassDB::class_exists(type) && ClassDB::can_instantiate(type) &&
			std::any_of(std::begin(types), std::end(types),
					[&](const char *each) { return ClassDB::is_parent_class(type, each); });
}

Ref<Resource> fresh_resource(const StringName &type) {
	return can_note_within(type) ? Ref<Resource>(resource_in(ClassDB::instantiate(type))) : Ref<Resource>();
}

// ---- One property ----

constexpr const char *GROUPS = "groups", *PROPERTIES = "properties", *FILES = "files", *WITHIN = "within",
					 *MADE = "made";

void note(Dictionary &r_differences, const char *part, const StringName &name, const Variant &value) {
	if (!r_differences.has(part)) {
		r_differences[part] = Dictionary();
	}
	Dictionary noted = r_differences[part];
	noted[name] = value;
}

void note_resource(Dictionary &r_differences, const StringName &name, const Resource *now, const Resource *then) {
	const String path = now->get_path();
	if (then && !path.is_empty() && path == then->get_path()) {
		return;
	}
	if (lies_in_project(path)) {
		note(r_differences, FILES, name, path);
		return;
	}
	const StringName type = now->get_class();
	if (!can_note_within(type)) {
		return;
	}
	if (then && StringName(then->get_class()) == type) {
		if (const Dictionary within = differences(now, then); !within.is_empty()) {
			note(r_differences, WITHIN, name, within);
		}
		return;
	}
	Dictionary within = differences(now, fresh_resource(type).ptr());
	within[MADE] = type;
	note(r_differences, WITHIN, name, within);
}

/// Notes nothing when both are alike, or when nobody could find it again.
void note_difference(Dictionary &r_differences, const StringName &name, const Variant &now, const Variant &then) {
	if (now.get_type() == then.get_type() && now == then) {
		return;
	}
	if (const Resource *resource = resource_in(now)) {
		note_resource(r_differences, name, resource, resource_in(then));
	} else if (!holds_an_object(now) || is_null_or_freed(now)) {
		if (!is_null_or_freed(now) || !is_null_or_freed(then)) {
			note(r_differences, PROPERTIES, name, is_null_or_freed(now) ? Variant() : now);
		}
	}
}

// ---- Putting back ----

bool may_hold(const Stored &property, const Resource *resource) {
	const PackedStringArray classes = property.classes.split(",", false);
	return resource && std::any_of(classes.ptr(), classes.ptr() + classes.size(), [&](const String &type) {
		return resource->is_class(type);
	});
}

/// The resource of the thing's own that was noted; null for a damaged note.
Ref<Resource> made_again(const Variant &noted, const Resource *then) {
	const Dictionary within = noted.get_type() == Variant::DICTIONARY ? (Dictionary)noted : Dictionary();
	const Ref<Resource> fresh =
			within.has(MADE) ? fresh_resource(within[MADE]) : Ref<Resource>(const_cast<Resource *>(then));
	if (fresh.is_null() || !can_note_within(fresh->get_class())) {
		return Ref<Resource>();
	}
	const Ref<Resource> own = clean_copy_of(fresh.ptr());
	make_differ(own.ptr(), fresh.ptr(), within);
	return own;
}

Dictionary part_of(const Dictionary &differences, const char *part) {
	const Variant held = differences.get(part, Variant());
	return held.get_type() == Variant::DICTIONARY ? (Dictionary)held : Dictionary();
}

// ---- Groups ----

/// The engine has some for itself, and some nodes join theirs as they begin.
bool is_joined_by_itself(const StringName &group) {
	return String(group).begins_with("_") || group == SC_NAME("tallowmere_worn") ||
			group == SC_NAME("tallowmere_hearing");
}

void note_groups(Dictionary &r_differences, const Node *node, const Node *fresh) {
	const auto note_others = [&](const Node *in, const Node *other, bool joined) {
		const TypedArray<StringName> groups = in->get_groups();
		for (const Variant &group : groups) {
			if (!other->is_in_group(group) && !is_joined_by_itself(group)) {
				note(r_differences, GROUPS, group, joined);
			}
		}
	};
	note_others(node, fresh, true);
	note_others(fresh, node, false);
}

void join(Node *node, const Node *fresh, const Dictionary &noted) {
	Dictionary changed;
	note_groups(changed, node, fresh);
	Dictionary wanted = part_of(changed, GROUPS);
	for (const Variant &group : wanted.keys()) {
		wanted[group] = !(bool)wanted[group];
	}
	wanted.merge(noted, true);
	for (const Variant &group : wanted.keys()) {
		if (is_truthy(wanted[group])) {
			node->add_to_group(group, true);
		} else if (node->is_in_group(group)) {
			node->remove_from_group(group);
		}
	}
}

} // namespace

Dictionary differences(const Object *p_object, const Object *p_fresh) {
	Dictionary found;
	const AtRest now(p_object);
	for_each_property(p_object, p_fresh, Dictionary(), [&](const Stored &property) {
		note_difference(found, property.name, now.get(property.name), read(p_fresh, property.name));
	});
	if (const Node *node = Object::cast_to<Node>(p_object), *fresh = Object::cast_to<Node>(p_fresh); node && fresh) {
		note_groups(found, node, fresh);
	}
	return found;
}

void make_differ(Object *p_object, const Object *p_fresh, const Dictionary &p_differences) {
	const uint64_t id = p_object->get_instance_id();
	const Dictionary properties = part_of(p_differences, PROPERTIES), files = part_of(p_differences, FILES),
					 within = part_of(p_differences, WITHIN);
	StoredList all;
	for_each_property(p_object, p_fresh, properties, [&](const Stored &property) { all.push_back(property); });
	if (Node *node = Object::cast_to<Node>(p_object)) {
		join(node, Object::cast_to<Node>(p_fresh), part_of(p_differences, GROUPS));
	}
	const SCHeldOff added = hold_off_own(p_object);
	for (const Stored &property : all) {
		// Setting a property can run the game's own code.
		if (!ObjectDB::get_instance(id)) {
			return;
		}
		const StringName &name = property.name;
		const Variant now = at_rest(p_object, name), then = read(p_fresh, name);
		Variant wanted = then;
		if (properties.has(name)) {
			wanted = properties[name];
			const Variant::Type type = is_null_or_freed(then) ? now.get_type() : then.get_type();
			const bool fits = wanted.get_type() == type || String(name).begins_with(METADATA) || type == Variant::NIL ||
					(type == Variant::OBJECT && wanted.get_type() == Variant::NIL);
			if (!fits || holds_an_object(wanted)) {
				continue;
			}
		} else if (files.has(name)) {
			const String path = files[name];
			const Ref<Resource> found = lies_in_project(path) && ResourceLoader::get_singleton()->exists(path)
					? ResourceLoader::get_singleton()->load(path)
					: Ref<Resource>();
			if (!may_hold(property, found.ptr())) {
				continue;
			}
			wanted = found;
		} else if (within.has(name)) {
			const Ref<Resource> own = made_again(within[name], resource_in(then));
			if (!may_hold(property, own.ptr())) {
				continue;
			}
			wanted = own;
		} else {
			Dictionary changed;
			note_difference(changed, name, now, then);
			const bool is_unknown = then.get_type() == Variant::NIL && now.get_type() != Variant::OBJECT;
			if (changed.is_empty() || (is_unknown && !String(name).begins_with(METADATA))) {
				continue;
			}
		}
		if (wanted.get_type() == now.get_type() && wanted == now) {
			continue;
		}
		if (name == SC_NAME("transform")) {
			p_object->set(name, wanted);
		} else {
			set_for_good(p_object, name, wanted);
		}
	}
}

void note_set_variable(Node *p_node, const StringName &p_variable) {
	if (((Variant)p_node->get_script()).get_type() != Variant::OBJECT) {
		return;
	}
	const StoredList &of_class = stored_by(p_node->get_class());
	const bool is_of_class =
			std::any_of(of_class.begin(), of_class.end(), [&](const Stored &each) { return each.name == p_variable; });
	Array variables = p_node->get_meta(set_variables(), Array());
	if (!is_of_class && !variables.has(p_variable)) {
		variables.push_back(p_variable);
		p_node->set_meta(set_variables(), variables);
	}
}

// ---- For scripts ----

static Dictionary differences_for_script(const Object *p_object, const Object *p_fresh) {
	return p_object && p_fresh ? differences(p_object, p_fresh) : Dictionary();
}
static void make_differ_for_script(Object *p_object, const Object *p_fresh, const Dictionary &p_differences) {
	if (p_object && p_fresh) {
		make_differ(p_object, p_fresh, p_differences);
	}
}

SC_NATIVES(differences) {
	register_native_helper("differences", &helper_of<&differences_for_script>);
	register_native_helper("make_differ", &helper_of<&make_differ_for_script>);
}
