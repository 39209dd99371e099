// What Move To Bin, Choose Folder and Run Program do while a machine runs.
#include "common/files.h"
#include "common/ids.h"
#include "kinds/action_shapes.h"
#include "kinds/files/file_names.h"
#include "kinds/files/folders.h"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/file_dialog.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

namespace {

// ---- Move To Bin ----

String without_last_slashes(String path) {
	while (path.length() > 1 && (path.ends_with("/") || path.ends_with("\\"))) {
		path = path.left(path.length() - 1);
	}
	return path;
}

/// As the computer names it, without a slash at the end.
String system_path(const String &named) {
	const String path = named.strip_edges();
	const bool is_engines = path.begins_with("res://") || path.begins_with("user://");
	return without_last_slashes(is_engines ? ProjectSettings::get_singleton()->globalize_path(path) : path);
}

/// Whether the last part of the path is left to variables, and they name nothing in the folder before it: an empty slot in
/// user://saves/{slot} would stand for all the saves, and ".." for everything that the game has written.
bool names_nothing(SCMachineBase *machine, const String &written, const String &path) {
	const String whole = written.strip_edges().simplify_path();
	const String folder = system_path(filled_name(machine, whole.get_base_dir()));
	return whole.get_file().contains("{") && !folder.is_empty() && lies_in(folder, path);
}

/// Whether it is, or holds, a place with far more than one thing, however it is written.
bool is_protected(const String &path) {
	const OS *os = OS::get_singleton();
	const bool is_drive = path.length() <= 3 && path.contains(":");
	const String home = os->get_environment(os->has_environment("HOME") ? "HOME" : "USERPROFILE");
	const String places[] = {home, os->get_system_dir(OS::SYSTEM_DIR_DOCUMENTS),
			ProjectSettings::get_singleton()->globalize_path("res://"), os->get_executable_path().get_base_dir()};
	return is_drive || path == "/" || std::any_of(std::begin(places), std::end(places), [&](const String &place) {
		return !place.is_empty() && lies_in(place, path);
	});
}

/// The program that works inside the folder; empty when none does, or when the computer can't tell.
String program_inside(const String &folder) {
	const String system = OS::get_singleton()->get_name();
	if (!(system == "macOS" || system == "Linux") || !DirAccess::dir_exists_absolute(folder)) {
		return "";
	}
	// Of each process "c", its program, and "n", the folder it works in.
	const Array output;
	const int32_t result = OS::get_singleton()->execute("lsof", {"-a", "-d", "cwd", "-Fcn"}, output, true, false);
	String program = "another program";
	for (const String &line :
			result == -1 || output.is_empty() ? PackedStringArray() : String(output[0]).split("\n", false)) {
		if (line.begins_with("c")) {
			program = line.substr(1);
		} else if (line.begins_with("n") && lies_in(line.substr(1), folder)) {
			return program;
		}
	}
	return "";
}

struct MoveToBin final : SCNativeAction {
	using K = SCMoveToBinAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const StringName failed_event = SC_SETTING(action, failed_event), done_event = SC_SETTING(action, done_event);
		String about;
		const int problem = move(machine, SC_SETTING(action, path), about);
		if (!problem) {
			send_and_finish(machine, index, done_event);
			return;
		}
		const String words = K::_problem_words(problem, about);
		action->call(SC_NAME("_warn_bin"), machine, index, words);
		store(machine, SC_SETTING(action, store_problem_in), words);
		if (machine->still_here()) {
			send_and_finish(machine, index, failed_event);
		}
	}

private:
	static int move(SCMachineBase *machine, const String &written, String &r_about) {
		const String named = filled_name(machine, written);
		r_about = system_path(named);
		if (r_about.is_empty() || names_nothing(machine, written, r_about)) {
			return K::NOT_NAMED;
		}
		if (leaves_user_folder(named.strip_edges())) {
			return K::PROTECTED;
		}
		if (!FileAccess::file_exists(r_about) && !DirAccess::dir_exists_absolute(r_about)) {
			return K::NOTHING_THERE;
		}
		if (is_protected(r_about)) {
			return K::PROTECTED;
		}
		if (const String program = program_inside(r_about); !program.is_empty()) {
			r_about += "\n" + program;
			return K::IN_USE;
		}
		return OS::get_singleton()->move_to_trash(r_about) == OK ? 0 : (int)K::REFUSED;
	}
};

// ---- Choose Folder ----

/// The player has chosen a folder, or closed the window.
void take_folder(SCMachineBase *machine, Object *action, const String &path) {
	if (path.is_empty()) {
		pass_on(machine, StringName(), SC_SETTING(action, cancelled_event), Variant());
	} else {
		const StringName event = SC_SETTING(action, chosen_event);
		store(machine, SC_SETTING(action, store_in), path);
		pass_on(machine, StringName(), event, Variant());
	}
}

struct ChooseFolder final : SCListeningAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (!machine->is_inside_tree()) {
			// Nobody can be asked, which is as if the window were closed at once.
			send_and_finish(machine, index, SC_SETTING(action, cancelled_event));
			return;
		}
		FileDialog *dialog = memnew(FileDialog);
		dialog->set_file_mode(FileDialog::FILE_MODE_OPEN_DIR);
		dialog->set_access(FileDialog::ACCESS_FILESYSTEM);
		dialog->set_use_native_dialog(true);
		dialog->set_process_mode(Node::PROCESS_MODE_ALWAYS);
		dialog->set_title(SC_SETTING(action, title));
		const String start_in = system_path(filled_name(machine, SC_SETTING(action, start_in)));
		if (!start_in.is_empty() && DirAccess::dir_exists_absolute(start_in)) {
			dialog->set_current_dir(start_in);
		}
		const Callable finish = machine->finisher(index);
		const Callable answered = when_heard(machine, action, "Choose Folder: answered",
				[window = id_of(dialog), finish](SCMachineBase *hearing, Object *heard, const Variant &path) {
					if (Node *closed = node_of(window)) {
						closed->queue_free();
					}
					take_folder(hearing, heard, is_text(path) ? (String)path : String());
					finish.call();
				});
		for (const char *answer : {"dir_selected", "canceled"}) {
			listen(machine, index, dialog, answer, answered);
		}
		// Whoever has answered isn't asked again.
		machine->goes_on_with_state(index, false);
		machine->slot(index)[SC_NAME("window")] = dialog;
		Window *root = machine->get_tree()->get_root();
		const bool must_wait = is_busy_with_children(root);
		dialog = Object::cast_to<FileDialog>(add_child_when_free(root, dialog));
		constexpr double SHARE_OF_SCREEN = 0.6;
		if (!dialog) {
			// The game has thrown it out, which is as if the player had closed it.
			send_at_last(machine, SC_SETTING(action, cancelled_event));
			finish.call();
		} else if (must_wait) {
			dialog->call_deferred(SC_NAME("popup_centered_ratio"), SHARE_OF_SCREEN);
		} else {
			dialog->popup_centered_ratio(SHARE_OF_SCREEN);
		}
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		SCListeningAction::exit(machine, action, index);
		if (Node *dialog = live_node(machine->slot(index).get(SC_NAME("window"), Variant()))) {
			dialog->queue_free();
		}
	}
};

// ---- Run Program ----

/// A Mac's app is a folder, with the program inside.
String program_at(const String &path) {
	if (!path.ends_with(".app") || !DirAccess::dir_exists_absolute(path)) {
		return path;
	}
	const String folder = path.path_join("Contents/MacOS");
	const PackedStringArray files = DirAccess::get_files_at(folder);
	return files.is_empty() ? String() : folder.path_join(files[0]);
}
String bundle_of(const String &path) {
	const int64_t inside = path.find(".app/Contents/MacOS/");
	return inside < 0 ? String() : path.left(inside + 4);
}

struct RunProgram final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const StringName failed_event = SC_SETTING(action, failed_event);
		const StringName started_event = SC_SETTING(action, started_event);
		const String program = program_at(filled_name(machine, SC_SETTING(action, program)));
		const Array listed = SC_SETTING(action, arguments);
		PackedStringArray arguments;
		for (const Variant &argument : listed) {
			arguments.push_back(filled_name(machine, argument));
		}
		const bool has_started = can_start(program) && start(program, arguments) > 0;
		if (!has_started) {
			action->call(SC_NAME("_warn_run"), machine, index, program);
		}
		send_and_finish(machine, index, has_started ? started_event : failed_event);
	}

private:
	static bool can_start(const String &program) {
		const OS *os = OS::get_singleton();
		return !program.is_empty() && FileAccess::file_exists(program) && !os->has_feature("web") &&
				!os->has_feature("mobile");
	}

	/// Answers the process number; 0 or less when the computer refused.
	static int64_t start(String program, PackedStringArray arguments) {
		const String bundle = bundle_of(program);
		if (!bundle.is_empty() && OS::get_singleton()->get_name() == "macOS") {
			PackedStringArray opening = {"-n", "-a", bundle};
			if (!arguments.is_empty()) {
				opening.push_back("--args");
				opening.append_array(arguments);
			}
			program = "/usr/bin/open";
			arguments = opening;
		}
		const Callable instead = SCRunProgramAction::get_start_process();
		return instead.is_valid() ? (int64_t)instead.call(program, arguments)
								  : OS::get_singleton()->create_process(program, arguments);
	}
};

// ---- For scripts ----

Variant program_at_helper(const Array &arguments) {
	ERR_FAIL_COND_V(arguments.size() != 1, String());
	return program_at(arguments[0]);
}
Variant bundle_of_helper(const Array &arguments) {
	ERR_FAIL_COND_V(arguments.size() != 1, String());
	return bundle_of(arguments[0]);
}

} // namespace

SC_NATIVES(folders) {
	register_native_action<MoveToBin>("move_to_bin");
	register_native_action<ChooseFolder>("choose_folder");
	register_native_action<RunProgram>("run_program");
	register_native_helper("program_at", &program_at_helper);
	register_native_helper("bundle_of", &bundle_of_helper);
}
