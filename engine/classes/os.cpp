// The operating system as the game sees it. Names and features are settable; programs really run, but nothing is opened
// on the player's screen.
#include <godot_cpp/classes/os.hpp>

#include "core/engine_class.hpp"
#include "core/key_names.hpp"
#include "core/testing.hpp"

#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

// Answers a game's questions about its system and starts programs. Many answers come from the
// shared Platform settings; environment lookups try those first and the real process environment
// second, and the folder methods build on these lookups. execute() and create_process() share
// start_program(), which finds out whether the program really began. execute() then collects the
// output and waits for the end, while create_process() returns the process id at once.
ENGINE_SINGLETON(OS)

namespace engine {

// Made on first use and not deleted, so it can still be read while other static objects are
// destroyed at exit.
Platform &platform() {
	static Platform *the_platform = new Platform;
	return *the_platform;
}

} // namespace engine

namespace godot {

using engine::platform;

String OS::get_name() const { return platform().name; }
bool OS::has_feature(const String &p_tag_name) const { return platform().features.count(p_tag_name) > 0; }
bool OS::is_debug_build() const { return platform().debug_build; }
String OS::get_executable_path() const {
	std::error_code error;
	// If the link can't be read, the path comes back empty and so does the string.
	return String::utf8(std::filesystem::read_symlink("/proc/self/exe", error).c_str());
}
int32_t OS::get_process_id() const { return getpid(); }
int32_t OS::get_processor_count() const { return (int32_t)std::thread::hardware_concurrency(); }

// Programs.

/// Starts a program whose output goes to `p_output`, or to this program's own when it is below 0.
static pid_t start_program(
		const String &p_path, const PackedStringArray &p_arguments, int p_output, bool p_errors_too) {
	std::vector<std::string> words = {p_path.utf8().get_data()};
	for (int64_t i = 0; i < p_arguments.size(); i++) {
		words.push_back(p_arguments[i].utf8().get_data());
	}
	// Pointers are taken once words is complete, since a growing vector moves its strings.
	// execvp() needs writable pointers and a null at the end.
	std::vector<char *> pointers;
	for (std::string &word : words) {
		pointers.push_back(word.data());
	}
	pointers.push_back(nullptr);
	// The other end of this pipe closes when the program starts and gets a letter when it can't.
	int failed[2];
	if (pipe2(failed, O_CLOEXEC) != 0) {
		return -1;
	}
	const pid_t child = fork();
	if (child == 0) {
		if (p_output >= 0) {
			// The copies made by dup2() stay open across exec, unlike pipe ends opened with
			// O_CLOEXEC.
			dup2(p_output, STDOUT_FILENO);
			if (p_errors_too) {
				dup2(p_output, STDERR_FILENO);
			}
		}
		execvp(pointers[0], pointers.data());
		[[maybe_unused]] const ssize_t told = write(failed[1], "x", 1);
		// Reached only when execvp() has failed. _exit() leaves without running the parent's exit
		// handlers or flushing its buffered output a second time.
		_exit(127);
	}
	// This copy must go before the read, which would otherwise wait for ever on a pipe that the
	// parent itself holds open. After that, reading 0 bytes means that exec went through.
	close(failed[1]);
	char letter;
	const bool started = child > 0 && read(failed[0], &letter, 1) == 0;
	close(failed[0]);
	if (child > 0 && !started) {
		// Collects the failed child, so it does not stay behind as a zombie.
		waitpid(child, nullptr, 0);
	}
	return started ? child : -1;
}

int32_t OS::execute(const String &p_path, const PackedStringArray &p_arguments, const Array &p_output,
		bool p_read_stderr, bool p_open_console) {
	int ends[2];
	if (pipe2(ends, O_CLOEXEC) != 0) {
		return -1;
	}
	const pid_t child = start_program(p_path, p_arguments, ends[1], p_read_stderr);
	// With this end still open here, the reading loop would never meet the end of the output.
	close(ends[1]);
	std::string text;
	char part[4096];
	ssize_t count;
	// Output is read to its end before waiting: a program that fills the pipe would block, and
	// waitpid() with it.
	while (child > 0 && (count = read(ends[0], part, sizeof(part))) > 0) {
		text.append(part, count);
	}
	close(ends[0]);
	if (child <= 0) {
		return -1;
	}
	int status = 0;
	waitpid(child, &status, 0);
	// Copies of an Array share their contents, so this adds the whole output as one string to the
	// caller's array.
	Array(p_output).push_back(String::utf8(text.c_str()));
	// A program that exits with 3 gives 3; one killed by a signal gives -1, like one that could
	// not start.
	return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

int32_t OS::create_process(const String &p_path, const PackedStringArray &p_arguments, bool p_open_console) {
	return start_program(p_path, p_arguments, -1, false);
}

Error OS::shell_open(const String &p_uri) {
	platform().opened.push_back(p_uri);
	return OK;
}

Error OS::move_to_trash(const String &p_path) const {
	namespace fs = std::filesystem;
	// A trailing slash would leave filename() empty further down.
	const fs::path from = ProjectSettings::get_singleton()->globalize_path(p_path).trim_suffix("/").utf8().get_data();
	std::error_code error;
	// symlink_status() does not follow links, so a dangling link counts as present and the link
	// itself gets moved.
	if (!fs::exists(fs::symlink_status(from, error))) {
		return FAILED;
	}
	const fs::path bin = fs::path(get_environment("HOME").utf8().get_data()) / ".local/share/Trash";
	fs::create_directories(bin / "files", error);
	fs::create_directories(bin / "info", error);
	fs::path to = bin / "files" / from.filename();
	// Looks for a free name: with save.txt and save.txt.2 in the bin, a further save.txt becomes
	// save.txt.3. The name is built from the original each time, so endings don't pile up.
	for (int copy = 2; fs::exists(fs::symlink_status(to, error)); copy++) {
		to.replace_filename(from.filename().string() + "." + std::to_string(copy));
	}
	// A rename can't cross file systems; in that case the item stays where it was and FAILED is
	// returned.
	fs::rename(from, to, error);
	if (error) {
		return FAILED;
	}
	std::ofstream(bin / "info" / (to.filename().string() + ".trashinfo"))
			<< "[Trash Info]\nPath=" << fs::absolute(from).string() << "\n";
	return OK;
}

// Environment and folders.

bool OS::has_environment(const String &p_variable) const {
	return platform().environment.count(p_variable) || std::getenv(p_variable.utf8().get_data());
}
String OS::get_environment(const String &p_variable) const {
	const auto set = platform().environment.find(p_variable);
	if (set != platform().environment.end()) {
		return set->second;
	}
	const char *value = std::getenv(p_variable.utf8().get_data());
	return value ? String::utf8(value) : String();
}
void OS::set_environment(const String &p_variable, const String &p_value) const {
	// Kept in the settings alone, where get_environment() looks first; the process's own
	// environment does not change.
	platform().environment[p_variable] = p_value;
}
PackedStringArray OS::get_cmdline_args() { return platform().arguments; }
PackedStringArray OS::get_cmdline_user_args() { return platform().user_arguments; }
String OS::get_locale() const { return platform().locale; }
// A locale of de_DE gives de, and one without an underscore is returned whole.
String OS::get_locale_language() const { return platform().locale.get_slice("_", 0); }
String OS::get_system_dir(OS::SystemDir p_dir, bool p_shared_storage) const {
	// Indexed by SystemDir, so the order must follow that enum; DCIM shares Pictures and ringtones
	// share Music.
	static const char *const folders[] = {
			"Desktop", "Pictures", "Documents", "Downloads", "Videos", "Music", "Pictures", "Music"};
	ERR_FAIL_INDEX_V((int)p_dir, 8, String());
	return get_environment("HOME").path_join(folders[p_dir]);
}
String OS::get_user_data_dir() const {
	if (!platform().user_folder.is_empty()) {
		return platform().user_folder;
	}
	const String data = has_environment("XDG_DATA_HOME") ? get_environment("XDG_DATA_HOME")
														 : get_environment("HOME").path_join(".local/share");
	const String name = ProjectSettings::get_singleton()->get_setting("application/config/name", "");
	return data.path_join("godot/app_userdata")
			.path_join(name.is_empty() ? String("[unnamed project]") : name.validate_filename());
}

String OS::get_keycode_string(Key p_code) const { return engine::key_name(p_code); }
Key OS::find_keycode_from_string(const String &p_string) const { return engine::key_named(p_string); }

void OS::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_name"), &OS::get_name);
	ClassDB::bind_method(D_METHOD("has_feature", "tag_name"), &OS::has_feature);
	ClassDB::bind_method(D_METHOD("is_debug_build"), &OS::is_debug_build);
	ClassDB::bind_method(D_METHOD("get_executable_path"), &OS::get_executable_path);
	ClassDB::bind_method(D_METHOD("execute", "path", "arguments", "output", "read_stderr", "open_console"),
			&OS::execute, DEFVAL(Array()), DEFVAL(false), DEFVAL(false));
	ClassDB::bind_method(
			D_METHOD("create_process", "path", "arguments", "open_console"), &OS::create_process, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("shell_open", "uri"), &OS::shell_open);
	ClassDB::bind_method(D_METHOD("move_to_trash", "path"), &OS::move_to_trash);
	ClassDB::bind_method(D_METHOD("get_process_id"), &OS::get_process_id);
	ClassDB::bind_method(D_METHOD("has_environment", "variable"), &OS::has_environment);
	ClassDB::bind_method(D_METHOD("get_environment", "variable"), &OS::get_environment);
	ClassDB::bind_method(D_METHOD("set_environment", "variable", "value"), &OS::set_environment);
	ClassDB::bind_method(D_METHOD("get_cmdline_args"), &OS::get_cmdline_args);
	ClassDB::bind_method(D_METHOD("get_cmdline_user_args"), &OS::get_cmdline_user_args);
	ClassDB::bind_method(D_METHOD("get_locale"), &OS::get_locale);
	ClassDB::bind_method(D_METHOD("get_locale_language"), &OS::get_locale_language);
	ClassDB::bind_method(D_METHOD("get_system_dir", "dir", "shared_storage"), &OS::get_system_dir, DEFVAL(true));
	ClassDB::bind_method(D_METHOD("get_user_data_dir"), &OS::get_user_data_dir);
	ClassDB::bind_method(D_METHOD("get_processor_count"), &OS::get_processor_count);
	ClassDB::bind_method(D_METHOD("get_keycode_string", "code"), &OS::get_keycode_string);
	ClassDB::bind_method(D_METHOD("find_keycode_from_string", "string"), &OS::find_keycode_from_string);
	BIND_ENUM_CONSTANT(SYSTEM_DIR_DESKTOP);
	BIND_ENUM_CONSTANT(SYSTEM_DIR_DCIM);
	BIND_ENUM_CONSTANT(SYSTEM_DIR_DOCUMENTS);
	BIND_ENUM_CONSTANT(SYSTEM_DIR_DOWNLOADS);
	BIND_ENUM_CONSTANT(SYSTEM_DIR_MOVIES);
	BIND_ENUM_CONSTANT(SYSTEM_DIR_MUSIC);
	BIND_ENUM_CONSTANT(SYSTEM_DIR_PICTURES);
	BIND_ENUM_CONSTANT(SYSTEM_DIR_RINGTONES);
}

} // namespace godot
