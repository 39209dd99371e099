// Folders, through the standard library's file system.
#include <godot_cpp/classes/dir_access.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <filesystem>

// Lists, makes, copies, renames and removes files and folders. The static methods take whole
// paths; the instance methods first join relative paths to the folder that open() stored, then
// hand the work to the static ones. Each path passes through system_path() before the standard
// library sees it, and the library's error codes are turned into Error values.
ENGINE_CLASS(DirAccess)

namespace godot {

namespace files = std::filesystem;

// One for each thread, so an open() on one thread does not change what get_open_error() says on
// another.
static thread_local Error last_error = OK;

static files::path system_path(const String &p_path) {
	return ProjectSettings::get_singleton()->globalize_path(p_path).utf8().get_data();
}

static PackedStringArray names_in(const String &p_folder, bool p_folders, bool p_hidden) {
	PackedStringArray names;
	std::error_code problem;
	// A folder that cannot be opened makes the iterator start at its end, so the list comes back
	// empty.
	for (const files::directory_entry &entry : files::directory_iterator(system_path(p_folder), problem)) {
		const std::string name = entry.path().filename().string();
		std::error_code ignored;
		// Hidden means a leading dot. Whatever is not a folder counts as a file, and a link counts
		// as what it points to.
		if ((p_hidden || name[0] != '.') && entry.is_directory(ignored) == p_folders) {
			names.push_back(String::utf8(name.c_str()));
		}
	}
	// The iterator promises no order; sorting makes the answer the same each time.
	names.sort();
	return names;
}

// Gives null unless the path is an existing folder; get_open_error() then tells why until the next
// open() on this thread.
Ref<DirAccess> DirAccess::open(const String &p_path) {
	last_error = dir_exists_absolute(p_path) ? OK : ERR_INVALID_PARAMETER;
	if (last_error != OK) {
		return nullptr;
	}
	Ref<DirAccess> access;
	access.instantiate();
	access->folder = p_path;
	return access;
}
Error DirAccess::get_open_error() { return last_error; }

String DirAccess::at(const String &p_path) const {
	return p_path.is_absolute_path() ? p_path : folder.path_join(p_path);
}

// The static lists leave hidden names out; those of an opened folder follow include_hidden.
PackedStringArray DirAccess::get_files_at(const String &p_path) { return names_in(p_path, false, false); }
PackedStringArray DirAccess::get_directories_at(const String &p_path) { return names_in(p_path, true, false); }
PackedStringArray DirAccess::get_files() { return names_in(folder, false, include_hidden); }
PackedStringArray DirAccess::get_directories() { return names_in(folder, true, include_hidden); }

bool DirAccess::dir_exists_absolute(const String &p_path) {
	std::error_code ignored;
	return files::is_directory(system_path(p_path), ignored);
}
bool DirAccess::dir_exists(const String &p_path) { return dir_exists_absolute(at(p_path)); }
bool DirAccess::file_exists(const String &p_path) { return FileAccess::file_exists(at(p_path)); }

// Makes a single level, so the parent must exist. A file of that name also counts as already
// existing.
Error DirAccess::make_dir_absolute(const String &p_path) {
	std::error_code problem;
	if (files::exists(system_path(p_path), problem)) {
		return ERR_ALREADY_EXISTS;
	}
	return files::create_directory(system_path(p_path), problem) ? OK : ERR_CANT_CREATE;
}
// Makes missing parents too, and a folder that is already there is a success. The library's return
// value is false in that case, so the error code decides instead.
Error DirAccess::make_dir_recursive_absolute(const String &p_path) {
	std::error_code problem;
	files::create_directories(system_path(p_path), problem);
	return problem ? ERR_CANT_CREATE : OK;
}
// Replaces a file already at the target.
Error DirAccess::copy_absolute(const String &p_from, const String &p_to, int32_t p_chmod_flags) {
	std::error_code problem;
	files::copy_file(system_path(p_from), system_path(p_to), files::copy_options::overwrite_existing, problem);
	return problem ? ERR_FILE_CANT_OPEN : OK;
}
// An existing file at the new name is replaced, as the standard library's rename does.
Error DirAccess::rename_absolute(const String &p_from, const String &p_to) {
	std::error_code problem;
	files::rename(system_path(p_from), system_path(p_to), problem);
	return problem ? FAILED : OK;
}
// Takes a file or an empty folder. A path with nothing there also gives FAILED, because remove()
// then returns false without an error.
Error DirAccess::remove_absolute(const String &p_path) {
	std::error_code problem;
	return files::remove(system_path(p_path), problem) ? OK : FAILED;
}
Error DirAccess::make_dir(const String &p_path) { return make_dir_absolute(at(p_path)); }
Error DirAccess::make_dir_recursive(const String &p_path) { return make_dir_recursive_absolute(at(p_path)); }
Error DirAccess::copy(const String &p_from, const String &p_to, int32_t p_chmod_flags) {
	return copy_absolute(at(p_from), at(p_to), p_chmod_flags);
}
Error DirAccess::rename(const String &p_from, const String &p_to) { return rename_absolute(at(p_from), at(p_to)); }
Error DirAccess::remove(const String &p_path) { return remove_absolute(at(p_path)); }

void DirAccess::_bind_methods() {
	const StringName name = get_class_static();
	// The static methods are bound to the class itself, so scripts can call them without opening a
	// folder.
	ClassDB::bind_static_method(name, D_METHOD("open", "path"), &DirAccess::open);
	ClassDB::bind_static_method(name, D_METHOD("get_open_error"), &DirAccess::get_open_error);
	ClassDB::bind_static_method(name, D_METHOD("get_files_at", "path"), &DirAccess::get_files_at);
	ClassDB::bind_static_method(name, D_METHOD("get_directories_at", "path"), &DirAccess::get_directories_at);
	ClassDB::bind_static_method(name, D_METHOD("dir_exists_absolute", "path"), &DirAccess::dir_exists_absolute);
	ClassDB::bind_static_method(name, D_METHOD("make_dir_absolute", "path"), &DirAccess::make_dir_absolute);
	ClassDB::bind_static_method(
			name, D_METHOD("make_dir_recursive_absolute", "path"), &DirAccess::make_dir_recursive_absolute);
	ClassDB::bind_static_method(
			name, D_METHOD("copy_absolute", "from", "to", "chmod_flags"), &DirAccess::copy_absolute, DEFVAL(-1));
	ClassDB::bind_static_method(name, D_METHOD("rename_absolute", "from", "to"), &DirAccess::rename_absolute);
	ClassDB::bind_static_method(name, D_METHOD("remove_absolute", "path"), &DirAccess::remove_absolute);
	ClassDB::bind_method(D_METHOD("get_files"), &DirAccess::get_files);
	ClassDB::bind_method(D_METHOD("get_directories"), &DirAccess::get_directories);
	ClassDB::bind_method(D_METHOD("get_current_dir"), &DirAccess::get_current_dir);
	ClassDB::bind_method(D_METHOD("file_exists", "path"), &DirAccess::file_exists);
	ClassDB::bind_method(D_METHOD("dir_exists", "path"), &DirAccess::dir_exists);
	ClassDB::bind_method(D_METHOD("make_dir", "path"), &DirAccess::make_dir);
	ClassDB::bind_method(D_METHOD("make_dir_recursive", "path"), &DirAccess::make_dir_recursive);
	ClassDB::bind_method(D_METHOD("copy", "from", "to", "chmod_flags"), &DirAccess::copy, DEFVAL(-1));
	ClassDB::bind_method(D_METHOD("rename", "from", "to"), &DirAccess::rename);
	ClassDB::bind_method(D_METHOD("remove", "path"), &DirAccess::remove);
	ClassDB::bind_method(D_METHOD("set_include_hidden", "enable"), &DirAccess::set_include_hidden);
	ClassDB::bind_method(D_METHOD("get_include_hidden"), &DirAccess::get_include_hidden);
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "include_hidden"), "set_include_hidden", "get_include_hidden");
}

} // namespace godot
