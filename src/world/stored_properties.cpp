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
#include <godot_cpp/classes/container.hpp>
#include <godot_cpp/classes/gpu_particles3d.hpp>
#include <godot_cpp/classes/grid_map.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/core/class_db.hpp>

#include <algorithm>

namespace {

using StoredList = std::vector<SCStoredProperty>;

// ---- Of a class ----

/// Which camera is the current one, which picture is shown and which sound is held are noted beside. Code isn't noted, nor what
/// the editor alone asks for: where a control is, its anchors say without its preset.
bool is_left_out(const StringName &type, const String &name) {
	static constexpr const char *names[] = {
			"script", "current", "stream_paused", "editor_description", "layout_mode", "anchors_preset"};
	const bool is_animated = type == SC_NAME("AnimatedSprite2D") || type == SC_NAME("AnimatedSprite3D");
	return name.begins_with(SC_METADATA) ||
			(is_animated && (name == "animation" || name == "frame" || name == "frame_progress")) ||
			std::any_of(std::begin(names), std::end(names), [&](const char *each) { return name == each; });
}

/// entries: how the properties of entries begin. The engine stores them only where they aren't as in a new entry, but a file
/// may not have the entry at all. So it is with what overrides a theme.
StoredList stored_among(const StringName &type, const TypedArray<Dictionary> &list, const String &entries = String()) {
	StoredList stored;
	for (int64_t i = 0; i < list.size(); i++) {
		const Dictionary property = list[i];
		const int64_t usage = property["usage"];
		const String name = property["name"];
		const bool is_stored = (usage & PROPERTY_USAGE_STORAGE) || name.begins_with(SC_THEME_OVERRIDE) ||
				(!entries.is_empty() && name.begins_with(entries));
		if (is_stored && !(usage & PROPERTY_USAGE_SCRIPT_VARIABLE) && !is_left_out(type, name)) {
			const bool is_resource = (int64_t)property["hint"] == PROPERTY_HINT_RESOURCE_TYPE;
			stored.push_back({name, is_resource ? (String)property["hint_string"] : String(),
					name.begins_with("anchor_") || name.begins_with("offset_")});
		}
	}
	return stored;
}

struct ClassProperties {
	StoredList stored;
	/// Of lists and tabs: what counts their entries, and how the properties of those begin. Where each child has a tab, nothing
	/// counts them.
	StringName entry_count;
	String entries;
};

ClassProperties asked_of_engine(const StringName &type) {
	const TypedArray<Dictionary> list = ClassDB::class_get_property_list(type);
	ClassProperties properties{stored_among(type, list), {}, type == SC_NAME("TabContainer") ? "tab_" : ""};
	for (int64_t i = 0; i < list.size(); i++) {
		const Dictionary property = list[i];
		const String name = property["name"];
		if (name == "item_count" || name == "tab_count") {
			properties.entry_count = name;
			// As in "Items,popup/item_".
			properties.entries = String(property["class_name"]).get_slice(",", 1);
		}
	}
	return properties;
}

const ClassProperties &properties_of(const StringName &type) {
	static auto *const known = new SCNameTable<ClassProperties>;
	const auto found = known->find(type);
	return found != known->end() ? found->second : known->emplace(type, asked_of_engine(type)).first->second;
}

/// With what overrides its theme. Only a control's own list tells of that.
const StoredList &themed_properties_of(const Control *control) {
	static auto *const known = new SCNameTable<StoredList>;
	const StringName type = control->get_class();
	const auto found = known->find(type);
	if (found != known->end()) {
		return found->second;
	}
	StoredList all = properties_of(type).stored;
	for (const SCStoredProperty &each : stored_among(type, control->get_property_list())) {
		if (String(each.name).begins_with(SC_THEME_OVERRIDE)) {
			all.push_back(each);
		}
	}
	return known->emplace(type, all).first->second;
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

/// What the add-on notes on things for the running game, or for somebody who remembers it apart, begins with "_", but for a few
/// old names. A rope that was cut can be tied again later, and a body that floats can be given its weight back.
bool is_only_for_now(const String &metadata) {
	if (metadata == "_sc_joint_let_go" || metadata == "_tallowmere_gravity" || metadata == "_tallowmere_own_name") {
		return false;
	}
	static constexpr const char *names[] = {"tallowmere_carried", "tallowmere_touching", "tallowmere_fade",
			"tallowmere_fade_from", "tallowmere_followed"};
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
			const bool is_metadata = name.begins_with(SC_METADATA);
			r_list.push_back({name, is_metadata ? String("Resource") : String(), false, is_metadata});
		}
	}
}

} // namespace

bool lies_in_layer(const Node *p_node) {
	while (p_node && !Object::cast_to<CanvasLayer>(p_node)) {
		p_node = p_node->get_parent();
	}
	return p_node != nullptr;
}

StringName entry_count_of(const Object *p_object) { return properties_of(p_object->get_class()).entry_count; }

SCStoredProperties stored_properties(const Object *p_object, const Object *p_fresh, const Dictionary &p_noted) {
	static auto *const none = new StoredList;
	// What a machine does and knows is noted apart.
	const StringName type =
			Object::cast_to<SCMachineBase>(p_object) ? Node::get_class_static() : StringName(p_object->get_class());
	const ClassProperties &of_class = properties_of(type);
	const Control *control = Object::cast_to<Control>(p_object);
	const bool has_list_of_its_own = !of_class.entries.is_empty() || Object::cast_to<AnimationTree>(p_object) ||
			Object::cast_to<GPUParticles3D>(p_object) || Object::cast_to<Resource>(p_object);
	// Goals and menus are many, and seldom change theirs.
	const bool is_themed = control && !lies_in_layer(control);
	SCStoredProperties stored{has_list_of_its_own ? *none
					: is_themed					  ? themed_properties_of(control)
												  : of_class.stored,
			{}, control && Object::cast_to<Container>(control->get_parent())};
	if (has_list_of_its_own) {
		stored.others = stored_among(type, p_object->get_property_list(), of_class.entries);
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
	const StoredList &of_class = properties_of(p_node->get_class()).stored;
	const bool is_of_class = std::any_of(
			of_class.begin(), of_class.end(), [&](const SCStoredProperty &each) { return each.name == p_variable; });
	Array variables = p_node->get_meta(set_variables(), Array());
	if (!is_of_class && !variables.has(p_variable)) {
		variables.push_back(p_variable);
		p_node->set_meta(set_variables(), variables);
	}
}
