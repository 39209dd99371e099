// Which properties a scene remembers; see the header.
//
// Lists of properties are dear, so they are kept by class. What only some things of a class have, such as the materials of a
// mesh's surfaces, is asked for each time.
#include "world/stored_properties.h"

#include "common/name_map.h"
#include "common/names.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/animation_tree.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/grid_map.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/core/class_db.hpp>

#include <algorithm>

using namespace godot;

namespace {

using StoredList = std::vector<SCStoredProperty>;

// ---- Of a class ----

/// Which camera is the current one and which picture is shown are noted beside, and code isn't.
bool is_noted_apart(const StringName &type, const String &name) {
	const bool is_animated = type == SC_NAME("AnimatedSprite2D") || type == SC_NAME("AnimatedSprite3D");
	return name == "script" || name == "current" || name.begins_with(SC_METADATA) ||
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

// ---- Of one thing ----

void add_own(const Object *object, StoredList &r_list) {
	if (const MeshInstance3D *mesh = Object::cast_to<MeshInstance3D>(object)) {
		for (int i = 0; i < mesh->get_surface_override_material_count(); i++) {
			r_list.push_back({vformat("surface_material_override/%d", i), "Material"});
		}
	} else if (Object::cast_to<GridMap>(object)) {
		r_list.push_back({SC_NAME("data"), String()});
	}
}

const StringName &set_variables() { return SC_NAME("tallowmere_set_variables"); }

/// What the add-on notes on things for the running game, or for somebody who remembers it apart. A rope that was cut can be
/// tied again later, and a body that floats can be given its weight back.
bool is_only_for_now(const String &metadata) {
	if (metadata == "_sc_joint_let_go" || metadata == "_tallowmere_gravity") {
		return false;
	}
	static constexpr const char *names[] = {"tallowmere_at_rest", "tallowmere_carried", "tallowmere_home",
			"tallowmere_kept_memories", "tallowmere_arrived_record", "tallowmere_made_for", "tallowmere_made_of",
			"tallowmere_touching", "tallowmere_fade", "tallowmere_fade_from"};
	return metadata.begins_with("_") || metadata.begins_with("tallowmere_own") ||
			std::any_of(std::begin(names), std::end(names), [&](const char *name) { return metadata == name; });
}

Array array_in(const Variant &value) { return value.get_type() == Variant::ARRAY ? (Array)value : Array(); }

void add_noted(const Object *object, const Object *fresh, const Dictionary &noted, StoredList &r_list) {
	// A fresh node doesn't know yet which of its script's variables were set.
	Array names = array_in(object->get_meta(set_variables(), Array())).duplicate();
	names.append_array(array_in(noted.get(SC_METADATA + String(set_variables()), Variant())));
	const auto add_metadata = [&](const Array &metadata) {
		for (const Variant &name : metadata) {
			const StringName property = SC_METADATA + String(name);
			if (!is_only_for_now(name) && !names.has(property)) {
				names.push_back(property);
			}
		}
	};
	add_metadata(object->get_meta_list());
	add_metadata(fresh->get_meta_list());
	for (const Variant &name : noted.keys()) {
		if (const String property = name; property.begins_with(SC_METADATA)) {
			add_metadata(Array::make(property.trim_prefix(SC_METADATA)));
		}
	}
	for (const String name : names) {
		// Players may have changed what was noted. With a colon, it would be a part of some other property.
		if (name != "script" && !name.contains(":")) {
			r_list.push_back({name, String()});
		}
	}
}

} // namespace

bool is_in_menu(const Object *p_object) {
	const Node *node = Object::cast_to<Control>(p_object);
	while (node && !Object::cast_to<CanvasLayer>(node)) {
		node = node->get_parent();
	}
	return node != nullptr;
}

SCStoredProperties stored_properties(const Object *p_object, const Object *p_fresh, const Dictionary &p_noted) {
	static auto *const none = new StoredList;
	if (is_in_menu(p_object)) {
		return {*none, {{SC_NAME("process_mode"), String()}}};
	}
	const bool has_list_of_its_own = Object::cast_to<AnimationTree>(p_object) || Object::cast_to<Control>(p_object) ||
			Object::cast_to<Resource>(p_object);
	// What a machine does and knows is noted apart.
	const StringName type =
			Object::cast_to<SCMachineBase>(p_object) ? Node::get_class_static() : StringName(p_object->get_class());
	SCStoredProperties stored{has_list_of_its_own ? *none : stored_by(type), {}};
	if (has_list_of_its_own) {
		stored.others = stored_among(type, p_object->get_property_list());
	}
	add_own(p_object, stored.others);
	if (!p_object->get_meta_list().is_empty() || !p_fresh->get_meta_list().is_empty() || !p_noted.is_empty()) {
		add_noted(p_object, p_fresh, p_noted, stored.others);
	}
	return stored;
}

void note_set_variable(Node *p_node, const StringName &p_variable) {
	if (((Variant)p_node->get_script()).get_type() != Variant::OBJECT) {
		return;
	}
	const StoredList &of_class = stored_by(p_node->get_class());
	const bool is_of_class = std::any_of(
			of_class.begin(), of_class.end(), [&](const SCStoredProperty &each) { return each.name == p_variable; });
	Array variables = p_node->get_meta(set_variables(), Array());
	if (!is_of_class && !variables.has(p_variable)) {
		variables.push_back(p_variable);
		p_node->set_meta(set_variables(), variables);
	}
}
