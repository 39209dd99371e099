// The kinds of node that a designer can name; see the header.
#include "kinds/node_classes.h"

#include "common/name_map.h"
#include "common/names.h"
#include "common/nodes.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/gd_extension_manager.hpp>
#include <godot_cpp/classes/ip.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_uid.hpp>
#include <godot_cpp/classes/time.hpp>
#include <godot_cpp/core/class_db.hpp>

/// What the project knows of the script with this `class_name`: its "class", "base" and "path". Empty without one.
static Dictionary global_class_record(const String &p_name) {
	const TypedArray<Dictionary> records = ProjectSettings::get_singleton()->get_global_class_list();
	for (int64_t i = 0; i < records.size(); i++) {
		const Dictionary record = records[i];
		if (String(record["class"]) == p_name) {
			return record;
		}
	}
	return Dictionary();
}

static bool is_class(const String &p_name) {
	return ClassDB::class_exists(p_name) || !global_class_record(p_name).is_empty();
}

/// The one that differs from the text in capitals at most. The project's own classes come first.
static StringName class_whatever_its_capitals(const String &p_text) {
	const String wanted = p_text.to_lower();
	StringName found;
	for (const String &each : ClassDB::get_inheriters_from_class("Node")) {
		if (each.to_lower() == wanted) {
			found = each;
		}
	}
	const TypedArray<Dictionary> records = ProjectSettings::get_singleton()->get_global_class_list();
	for (int64_t i = 0; i < records.size(); i++) {
		const String each = Dictionary(records[i])["class"];
		if (each.to_lower() == wanted || each.to_lower() == "sc" + wanted) {
			found = each;
		}
	}
	return found;
}

static StringName find_node_class(const String &p_text) {
	const String in_one = p_text.replace(" ", "");
	if (in_one.is_empty()) {
		return StringName();
	}
	for (const String &candidate : {p_text, in_one, "SC" + in_one}) {
		if (is_class(candidate)) {
			return candidate;
		}
	}
	return class_whatever_its_capitals(in_one);
}

StringName node_class_named(const StringName &p_typed) {
	// What names no class is kept too, since conditions ask on every frame.
	static auto &known = *new SCNameTable<StringName>();
	const auto [place, is_new] = known.try_emplace(p_typed);
	if (is_new) {
		place->second = find_node_class(String(p_typed).strip_edges());
	}
	return place->second;
}

bool is_node_class(const StringName &p_class) {
	// A script can extend another one. A circle of them has no end.
	constexpr int MOST_BASES = 33;
	StringName base = p_class;
	for (int i = 0; i <= MOST_BASES && !base.is_empty(); i++) {
		if (ClassDB::class_exists(base)) {
			return ClassDB::is_parent_class(base, "Node");
		}
		base = global_class_record(base).get("base", StringName());
	}
	return false;
}

bool is_in_games(const StringName &p_class) {
	if (!ClassDB::class_exists(p_class)) {
		return false;
	}
	const int origin = (int)ClassDB::class_get_api_type(p_class);
	return origin == (int)ClassDB::API_CORE || origin == (int)ClassDB::API_EXTENSION;
}

bool can_make_node(const StringName &p_class) {
	if (!is_node_class(p_class)) {
		return false;
	}
	if (ClassDB::class_exists(p_class)) {
		return ClassDB::can_instantiate(p_class) && is_in_games(p_class);
	}
	const Ref<Script> script = global_script_named(p_class);
	return script.is_valid() && script->can_instantiate();
}

Node *new_node(const StringName &p_class) {
	if (ClassDB::class_exists(p_class)) {
		return live_node(ClassDB::instantiate(p_class));
	}
	const Ref<Script> script = global_script_named(p_class);
	return script.is_valid() ? live_node(script->call(SC_NAME("new"))) : nullptr;
}

Object *singleton_named(const String &p_name) {
	// Asked for by name only, these outlive the module, and the game crashes as it ends. Once their classes have asked for
	// them, they are let go of in time.
	Time::get_singleton();
	IP::get_singleton();
	ResourceUID::get_singleton();
	GDExtensionManager::get_singleton();
	Engine *engine = Engine::get_singleton();
	return engine->has_singleton(p_name) ? engine->get_singleton(p_name) : nullptr;
}

Ref<Script> global_script_named(const String &p_name) {
	const String path = global_class_record(p_name).get("path", String());
	if (path.is_empty()) {
		return {};
	}
	return ResourceLoader::get_singleton()->load(path, "", ResourceLoader::CACHE_MODE_REUSE);
}
