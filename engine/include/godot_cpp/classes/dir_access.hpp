// Lists, makes, copies and removes files and folders.
#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

namespace godot {

// Works on files and folders in two ways: the static functions take a whole path, while an object
// from open() holds one folder and offers members for the same kinds of work. Success is told by
// an Error or a bool, so a caller has to look at the result.
class DirAccess : public RefCounted {
	GDCLASS(DirAccess, RefCounted)

	String folder;
	// Belongs to this object alone; the static listings take no such switch.
	bool include_hidden = false;

	String at(const String &p_path) const;

public:
	// The result is only a Ref, so the reason for a failure has to be asked for with
	// get_open_error(). That one is static because there may be no object to ask.
	static Ref<DirAccess> open(const String &p_path);
	static Error get_open_error();
	static PackedStringArray get_files_at(const String &p_path);
	static PackedStringArray get_directories_at(const String &p_path);
	static bool dir_exists_absolute(const String &p_path);
	static Error make_dir_absolute(const String &p_path);
	static Error make_dir_recursive_absolute(const String &p_path);
	static Error copy_absolute(const String &p_from, const String &p_to, int32_t p_chmod_flags = -1);
	static Error rename_absolute(const String &p_from, const String &p_to);
	static Error remove_absolute(const String &p_path);

	PackedStringArray get_files();
	PackedStringArray get_directories();
	String get_current_dir() const { return folder; }
	bool file_exists(const String &p_path);
	bool dir_exists(const String &p_path);
	Error make_dir(const String &p_path);
	Error make_dir_recursive(const String &p_path);
	Error copy(const String &p_from, const String &p_to, int32_t p_chmod_flags = -1);
	Error rename(const String &p_from, const String &p_to);
	Error remove(const String &p_path);
	void set_include_hidden(bool p_enable) { include_hidden = p_enable; }
	bool get_include_hidden() const { return include_hidden; }

protected:
	static void _bind_methods();
};

} // namespace godot
