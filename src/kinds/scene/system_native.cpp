// What System does while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/scene/system.h"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/time.hpp>

namespace {

// ---- Where the game runs ----

String system_in_words() {
	const OS *os = OS::get_singleton();
	if (os->has_feature("web")) {
		return "web";
	}
	static constexpr std::pair<const char *, const char *> systems[] = {
			{"Windows", "windows"}, {"macOS", "mac"}, {"Android", "android"}, {"iOS", "ios"}};
	const String name = os->get_name();
	for (const auto &[called, word] : systems) {
		if (name == called) {
			return word;
		}
	}
	return "linux";
}

/// The folder in which the player sees the game.
String game_folder() {
	if (OS::get_singleton()->has_feature("editor")) {
		return ProjectSettings::get_singleton()->globalize_path("res://").trim_suffix("/");
	}
	const String folder = OS::get_singleton()->get_executable_path().get_base_dir();
	const String inside_app = "/Contents/MacOS";
	return folder.ends_with(".app" + inside_app) ? folder.trim_suffix(inside_app).get_base_dir() : folder;
}

String folder_path(int64_t folder) {
	const OS *os = OS::get_singleton();
	switch (folder) {
		case SCSystemAction::DOCUMENTS: return os->get_system_dir(OS::SYSTEM_DIR_DOCUMENTS);
		case SCSystemAction::DESKTOP: return os->get_system_dir(OS::SYSTEM_DIR_DESKTOP);
		case SCSystemAction::DOWNLOADS: return os->get_system_dir(OS::SYSTEM_DIR_DOWNLOADS);
		case SCSystemAction::USER_DATA: return os->get_user_data_dir();
		default: return game_folder();
	}
}

// ---- The action ----

struct System final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const StringName store_in = SC_SETTING(action, store_in);
		switch ((int64_t)SC_SETTING(action, ask)) {
			case SCSystemAction::OPEN_WEB_PAGE: open_web_page(machine, action, index); break;
			case SCSystemAction::COPY_TEXT:
				DisplayServer::get_singleton()->clipboard_set(filled_text(machine, action));
				break;
			case SCSystemAction::PASTE_TEXT:
				store(machine, store_in, DisplayServer::get_singleton()->clipboard_get());
				break;
			case SCSystemAction::DATE_AND_TIME: store_date_and_time(machine, action, store_in); break;
			case SCSystemAction::OS_NAME: {
				const StringName extra = SC_SETTING(action, store_extra_in);
				store(machine, store_in, system_in_words());
				store(machine, extra, DisplayServer::get_singleton()->is_touchscreen_available());
				break;
			}
			case SCSystemAction::OPEN_A_FILE: open_file(machine, action, index); break;
			case SCSystemAction::WHERE_A_FOLDER_IS:
				store(machine, store_in, folder_path(SC_SETTING(action, folder)));
				break;
			default: break;
		}
		machine->finish(index);
	}

private:
	static String filled_text(SCMachineBase *machine, Object *action) {
		return fill_in(SC_SETTING(action, text), machine, machine_target(machine), Dictionary());
	}

	static void open_web_page(SCMachineBase *machine, Object *action, int index) {
		const String address = filled_text(machine, action).strip_edges();
		if (address.is_empty()) {
			action->call(SC_NAME("_warn_system"), machine, index, SCSystemAction::NO_ADDRESS, "");
			return;
		}
		OS::get_singleton()->shell_open(address.contains("://") ? address : "https://" + address);
	}

	static void open_file(SCMachineBase *machine, Object *action, int index) {
		String path = filled_text(machine, action);
		if (path.begins_with("res://") || path.begins_with("user://")) {
			path = ProjectSettings::get_singleton()->globalize_path(path);
		}
		if (!path.is_empty() && (FileAccess::file_exists(path) || DirAccess::dir_exists_absolute(path))) {
			OS::get_singleton()->shell_open(path);
		} else {
			action->call(SC_NAME("_warn_system"), machine, index, SCSystemAction::NOTHING_TO_OPEN, path);
		}
	}

	static void store_date_and_time(SCMachineBase *machine, Object *action, const StringName &store_in) {
		static const char *const days[] = {
				"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};
		const StringName time = SC_SETTING(action, store_time_in), day = SC_SETTING(action, store_extra_in);
		const Dictionary now = Time::get_singleton()->get_datetime_dict_from_system();
		store(machine, store_in, vformat("%04d-%02d-%02d", now["year"], now["month"], now["day"]));
		store(machine, time, vformat("%02d:%02d", now["hour"], now["minute"]));
		store(machine, day, days[(int64_t)now["weekday"] % 7]);
	}
};

// ---- For scripts ----

Variant runs_on_helper(const Array &arguments) { return system_in_words(); }
Variant folder_path_helper(const Array &arguments) {
	ERR_FAIL_COND_V(arguments.size() != 1, String());
	return folder_path(arguments[0]);
}

} // namespace

SC_NATIVES(system) {
	register_native_action<System>("system");
	register_native_helper("system_runs_on", &runs_on_helper);
	register_native_helper("system_folder_path", &folder_path_helper);
}
