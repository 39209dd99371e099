// The project's settings: the engine's defaults, what project.godot says, and what the game changes while it runs.
#include <godot_cpp/classes/project_settings.hpp>

#include "core/engine_class.hpp"
#include "core/project.hpp"
#include "core/testing.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <fstream>
#include <string>

// Keeps all settings in one process-wide Settings object, which the engine functions and the
// ProjectSettings methods both read and write. It starts with the engine's defaults; load_project
// lays the values of project.godot over them and passes the results on to Engine and InputMap.
// Later changes go through set_setting, which also queues one signal for the whole batch. The two
// path methods lean on the folder that load_project stores, so they need it to have run first.
ENGINE_SINGLETON(ProjectSettings)

namespace engine {

namespace {

struct Settings {
	/// In the order in which they came.
	Dictionary values;
	// What reset_project_settings brings back. set_initial_value writes here and leaves the
	// current value alone.
	Dictionary defaults;
	TypedArray<Dictionary> global_classes;
	// True from the first change until the deferred tell_changed runs, so that a second call isn't
	// queued meanwhile.
	bool change_noted = false;
};

// The literals also fix each setting's type: 60 is stored as an integer and 980.0 as a float, and
// _get_property_list reports these types.
void set_engine_defaults(Dictionary &r_values) {
	r_values["application/config/name"] = "";
	r_values["application/run/main_scene"] = "";
	r_values["display/window/size/viewport_width"] = 1152;
	r_values["display/window/size/viewport_height"] = 648;
	r_values["rendering/environment/defaults/default_clear_color"] = Color(0.3f, 0.3f, 0.3f);
	r_values["physics/common/physics_ticks_per_second"] = 60;
	r_values["physics/common/physics_interpolation"] = false;
	r_values["physics/2d/default_gravity"] = 980.0;
	r_values["physics/2d/default_gravity_vector"] = Vector2(0, 1);
	r_values["physics/2d/default_linear_damp"] = 0.1;
	r_values["physics/2d/default_angular_damp"] = 1.0;
	r_values["physics/3d/default_gravity"] = 9.8;
	r_values["physics/3d/default_gravity_vector"] = Vector3(0, -1, 0);
	r_values["physics/3d/default_linear_damp"] = 0.1;
	r_values["physics/3d/default_angular_damp"] = 0.1;
	for (const char *sensor : {"accelerometer", "gravity", "gyroscope", "magnetometer"}) {
		r_values[String("input_devices/sensors/enable_") + sensor] = false;
	}
}

// Built at the first call, whichever file makes it, and never deleted, so it doesn't depend on the
// order in which statics are made or destroyed.
Settings &settings() {
	static Settings *the_settings = [] {
		Settings *fresh = new Settings;
		set_engine_defaults(fresh->values);
		// A Dictionary is a shared handle. Without the copy, both fields would be one table, and
		// each change would alter the defaults too.
		fresh->defaults = fresh->values.duplicate();
		return fresh;
	}();
	return *the_settings;
}

/// Whether a value's brackets and quotes are closed, so that it doesn't go on in the next line.
bool is_whole(const std::string &p_text) {
	// All three kinds of bracket share one count, and those inside quotes don't count. After
	// `{"a": [1,` the depth is 2, so the value goes on; `"("` is whole at once.
	int depth = 0;
	bool quoted = false;
	for (size_t i = 0; i < p_text.size(); i++) {
		const char letter = p_text[i];
		if (quoted) {
			// Steps over the letter after a backslash, so that an escaped quote doesn't end the
			// string.
			i += letter == '\\';
			quoted = letter != '"';
		} else if (letter == '"') {
			quoted = true;
		} else {
			depth += letter == '(' || letter == '[' || letter == '{';
			depth -= letter == ')' || letter == ']' || letter == '}';
		}
	}
	// A surplus closing bracket takes the depth below zero and still counts as whole; otherwise
	// the value would swallow the lines that follow.
	return !quoted && depth <= 0;
}

} // namespace

// Returns whether the file could be opened. Without it the current values are still handed to
// Engine and InputMap. Values are written straight into the table, so loading sends no
// settings_changed.
bool load_project(const String &p_folder) {
	platform().project_folder = p_folder.trim_suffix("/");
	std::ifstream file((platform().project_folder + "/project.godot").utf8().get_data());
	const bool found = file.is_open();
	std::string section, line;
	while (std::getline(file, line)) {
		if (line.empty() || line[0] == ';') {
			continue;
		}
		if (line[0] == '[') {
			// `[display]` has its bracket at 8, so seven letters are taken from 1 and the section
			// becomes "display/".
			section = line.substr(1, line.find(']') - 1) + "/";
			continue;
		}
		const size_t equals = line.find('=');
		if (equals == std::string::npos) {
			continue;
		}
		// The name is taken before the loop below, which reads further lines into the same
		// variable. Keys above the first section, or under an empty `[]`, get no prefix.
		const std::string name = (section == "/" ? "" : section) + line.substr(0, equals);
		std::string text = line.substr(equals + 1);
		// getline drops the line break, so it is put back. If the file ends first, the text is
		// parsed as far as it came.
		while (!is_whole(text) && std::getline(file, line)) {
			text += "\n" + line;
		}
		settings().values[String::utf8(name.c_str())] = UtilityFunctions::str_to_var(String::utf8(text.c_str()));
	}
	// Comes after the reading, so that the project's own values win over the defaults.
	Engine::get_singleton()->set_physics_ticks_per_second(settings().values["physics/common/physics_ticks_per_second"]);
	InputMap::get_singleton()->load_from_project_settings();
	return found;
}

void set_global_classes(const TypedArray<Dictionary> &p_classes) { settings().global_classes = p_classes; }

void reset_project_settings() {
	// Copies again, so that the defaults stay untouched for the next reset. What project.godot had
	// set is gone as well.
	settings().values = settings().defaults.duplicate();
	settings().global_classes = TypedArray<Dictionary>();
}

} // namespace engine

namespace godot {

using engine::platform;
using engine::settings;

bool ProjectSettings::has_setting(const String &p_name) const { return settings().values.has(p_name); }

// Null removes the setting, even one that the engine set by default; get_setting then answers with
// the caller's default value.
void ProjectSettings::set_setting(const String &p_name, const Variant &p_value) {
	if (p_value.get_type() == Variant::NIL) {
		settings().values.erase(p_name);
	} else {
		settings().values[p_name] = p_value;
	}
	// However many settings change, the game is told once, at the end of the frame.
	if (!settings().change_noted) {
		settings().change_noted = true;
		callable_mp(this, &ProjectSettings::tell_changed).call_deferred();
	}
}

void ProjectSettings::tell_changed() {
	// Cleared before the signal, so that a handler that changes a setting queues a new call.
	settings().change_noted = false;
	emit_signal("settings_changed");
}

Variant ProjectSettings::get_setting(const String &p_name, const Variant &p_default_value) const {
	return settings().values.get(p_name, p_default_value);
}
Variant ProjectSettings::get_setting_with_override(const StringName &p_name) const { return get_setting(p_name); }
TypedArray<Dictionary> ProjectSettings::get_global_class_list() { return settings().global_classes; }
void ProjectSettings::set_initial_value(const String &p_name, const Variant &p_value) {
	ERR_FAIL_COND_MSG(!has_setting(p_name), "Request for nonexistent project setting: " + p_name + ".");
	settings().defaults[p_name] = p_value;
}
void ProjectSettings::add_property_info(const Dictionary &p_hint) {
	ERR_FAIL_COND(!p_hint.has("name") || !p_hint.has("type"));
}
void ProjectSettings::clear(const String &p_name) {
	ERR_FAIL_COND_MSG(!has_setting(p_name), "Request for nonexistent project setting: " + p_name + ".");
	// Removal by way of null, so it is announced like any other change.
	set_setting(p_name, Variant());
}

String ProjectSettings::globalize_path(const String &p_path) const {
	if (p_path.begins_with("res://")) {
		return platform().project_folder.path_join(p_path.trim_prefix("res://"));
	}
	if (p_path.begins_with("user://")) {
		return OS::get_singleton()->get_user_data_dir().path_join(p_path.trim_prefix("user://"));
	}
	return p_path;
}

String ProjectSettings::localize_path(const String &p_path) const {
	if (p_path.begins_with("res://") || p_path.begins_with("user://")) {
		return p_path.simplify_path();
	}
	const String path = p_path.replace("\\", "/").simplify_path();
	if (path.is_relative_path()) {
		return "res://" + path;
	}
	// The closing slash keeps "/games/x2/a.png" from passing as a file inside "/games/x". Absolute
	// paths outside the project stay absolute.
	const String folder = platform().project_folder + "/";
	return path.begins_with(folder) ? "res://" + path.trim_prefix(folder) : path;
}

// Takes any name, so assigning an unknown property creates a setting.
bool ProjectSettings::_set(const StringName &p_name, const Variant &p_value) {
	set_setting(p_name, p_value);
	return true;
}
bool ProjectSettings::_get(const StringName &p_name, Variant &r_ret) const {
	if (!has_setting(p_name)) {
		return false;
	}
	r_ret = get_setting(p_name);
	return true;
}
void ProjectSettings::_get_property_list(List<PropertyInfo> *p_list) const {
	const Array names = settings().values.keys();
	for (const Variant &name : names) {
		p_list->push_back(PropertyInfo(settings().values[name].get_type(), name));
	}
}

void ProjectSettings::_bind_methods() {
	ClassDB::bind_method(D_METHOD("has_setting", "name"), &ProjectSettings::has_setting);
	ClassDB::bind_method(D_METHOD("set_setting", "name", "value"), &ProjectSettings::set_setting);
	ClassDB::bind_method(
			D_METHOD("get_setting", "name", "default_value"), &ProjectSettings::get_setting, DEFVAL(Variant()));
	ClassDB::bind_method(D_METHOD("get_setting_with_override", "name"), &ProjectSettings::get_setting_with_override);
	ClassDB::bind_method(D_METHOD("get_global_class_list"), &ProjectSettings::get_global_class_list);
	ClassDB::bind_method(D_METHOD("set_initial_value", "name", "value"), &ProjectSettings::set_initial_value);
	ClassDB::bind_method(D_METHOD("add_property_info", "hint"), &ProjectSettings::add_property_info);
	ClassDB::bind_method(D_METHOD("clear", "name"), &ProjectSettings::clear);
	ClassDB::bind_method(D_METHOD("localize_path", "path"), &ProjectSettings::localize_path);
	ClassDB::bind_method(D_METHOD("globalize_path", "path"), &ProjectSettings::globalize_path);
	ADD_SIGNAL(MethodInfo("settings_changed"));
}

} // namespace godot
