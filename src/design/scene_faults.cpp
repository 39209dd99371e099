// Files that need each other. The engine loads no file that needs itself, however long the way round, and finds out only when
// it is too late: in the session in which a title gets its level and the level its title, both are loaded already.
//
// So the files that an action holds are followed through all that they need, as it was last saved. The triangle asks often,
// so what each file needs is kept until some file changes.
#include "design/faults.h"

#include "common/files.h"
#include "common/name_map.h"
#include "common/names.h"
#include "design/inspector.h"
#include "design/lists.h"
#include "sc_action.h"

#include <godot_cpp/classes/resource_loader.hpp>

#include <algorithm>
#include <array>

namespace {

struct File {
	std::vector<File *> needs;
	bool is_known = false;
	uint64_t last_search = 0;
};

} // namespace

static SCNameTable<File> &files() {
	static auto *const all = new SCNameTable<File>;
	return *all;
}

/// By what identifies the kind, its settings that may hold something out of a file.
static std::unordered_map<uint64_t, std::vector<StringName>> &holding_settings() {
	static auto *const settings = new std::unordered_map<uint64_t, std::vector<StringName>>;
	return *settings;
}

void forget_files() {
	files().clear();
	// Scripts are files, too.
	holding_settings().clear();
}

// ---- What needs what ----

/// Scripts that load a scene aren't in its way, and pictures and sounds need nothing.
static bool may_hold_files(const String &p_path) {
	const String ending = p_path.get_extension().to_lower();
	return ending == "tscn" || ending == "scn" || ending == "tres" || ending == "res";
}

/// The engine writes "uid://name::type::path" for one that has a name that stays, else the path alone.
static String needed_path(const String &p_dependency) {
	const String path = resource_path(p_dependency.get_slice("::", 0));
	return path.begins_with("uid://") ? p_dependency.get_slice("::", 2) : path;
}

static File &file_at(const StringName &p_path) {
	File &file = files()[p_path];
	ResourceLoader *loader = ResourceLoader::get_singleton();
	if (!std::exchange(file.is_known, true) && loader->exists(p_path)) {
		for (const String &dependency : loader->get_dependencies(p_path)) {
			if (const String path = needed_path(dependency); may_hold_files(path)) {
				file.needs.push_back(&file_at(path));
			}
		}
	}
	return file;
}

static bool needs(File &p_file, const File &p_wanted, uint64_t p_search) {
	if (&p_file == &p_wanted) {
		return true;
	}
	return std::exchange(p_file.last_search, p_search) != p_search &&
			std::any_of(p_file.needs.begin(), p_file.needs.end(),
					[&](File *p_needed) { return needs(*p_needed, p_wanted, p_search); });
}

static bool needs(const String &p_path, const String &p_wanted) {
	static uint64_t searches = 0;
	return needs(file_at(p_path), file_at(p_wanted), ++searches);
}

// ---- What actions hold ----

static const std::vector<StringName> &holding_settings_of(const SCMachineAction *p_action) {
	const auto [known, is_new] = holding_settings().try_emplace(kind_key(SCMachineAction::kind_of(p_action)));
	const TypedArray<Dictionary> properties = is_new ? p_action->get_property_list() : TypedArray<Dictionary>();
	for (int64_t i = 0; i < properties.size(); i++) {
		const Dictionary property = properties[i];
		const int64_t type = property["type"];
		const StringName name = property["name"];
		if ((type == Variant::OBJECT || type == Variant::ARRAY) &&
				(int64_t)property["usage"] & PROPERTY_USAGE_STORAGE && name != SC_NAME("script")) {
			known->second.push_back(name);
		}
	}
	return known->second;
}

/// Of a setting's value, which may be a list.
static PackedStringArray held_files(const Variant &p_value) {
	PackedStringArray paths;
	for (const Variant &each : p_value.get_type() == Variant::ARRAY ? Array(p_value) : Array::make(p_value)) {
		const Resource *held = Object::cast_to<Resource>(live_object(each));
		if (held && !held->is_built_in() && may_hold_files(held->get_path())) {
			paths.push_back(held->get_path());
		}
	}
	return paths;
}

/// p_home: the file that the action lies in, which the held one needs or is.
static String words_for_circle(const SCMachineState *p_state, const SCMachineAction *p_action, const String &p_setting,
		const String &p_held, const String &p_home, bool p_is_scene) {
	const String home = p_is_scene ? String("this scene") : p_home.get_file(), held = p_held.get_file();
	const String circle = p_held == p_home
			? vformat("%s itself. Once it is saved and closed, it never opens again.", home)
			: vformat("%s, which leads back to %s. Once both are saved and closed, neither opens again.", held, home);
	const String path_setting = p_setting + String("_path");
	const bool takes_path = p_action->get(path_setting).get_type() == Variant::STRING;
	return vformat("%s: %s holds %s Clear its %s, and %s.", p_state->state_name, title_of(p_action), circle,
			p_setting.capitalize(),
			takes_path ? vformat("pick it under %s", path_setting.capitalize())
					   : vformat("have %s lead back by a Scene Path", held));
}

static String file_of(const Resource *p_resource) {
	return p_resource ? p_resource->get_path().get_slice("::", 0) : String();
}

void add_scene_faults(
		const Array &p_all_states, const String &p_scene, const Resource *p_template, PackedStringArray &r_faults) {
	for (const SCMachineState *state : live_in<SCMachineState>(p_all_states)) {
		for (const SCMachineAction *action : live_in<SCMachineAction>(state->actions)) {
			const std::array<String, 3> lies_in = {p_scene, file_of(p_template), file_of(action)};
			for (const StringName &setting : holding_settings_of(action)) {
				for (const String &held : held_files(action->get(setting))) {
					const auto back_to = std::find_if(lies_in.begin(), lies_in.end(),
							[&](const String &p_file) { return !p_file.is_empty() && needs(held, p_file); });
					if (back_to != lies_in.end()) {
						r_faults.push_back(
								words_for_circle(state, action, setting, held, *back_to, *back_to == p_scene));
					}
				}
			}
		}
	}
}
