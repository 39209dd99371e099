// The operating system: its name, folders, environment and programs.
#pragma once

#include <godot_cpp/classes/object.hpp>

namespace godot {

// Gives access to the system the program runs on through one shared object, got from
// get_singleton(). It starts programs, reads and sets environment variables, finds folders and
// turns key codes into text and back.
class OS : public Object {
	GDCLASS(OS, Object)

public:
	enum SystemDir {
		SYSTEM_DIR_DESKTOP = 0,
		SYSTEM_DIR_DCIM = 1,
		SYSTEM_DIR_DOCUMENTS = 2,
		SYSTEM_DIR_DOWNLOADS = 3,
		SYSTEM_DIR_MOVIES = 4,
		SYSTEM_DIR_MUSIC = 5,
		SYSTEM_DIR_PICTURES = 6,
		SYSTEM_DIR_RINGTONES = 7,
	};

	static OS *get_singleton();

	String get_name() const;
	bool has_feature(const String &p_tag_name) const;
	bool is_debug_build() const;
	String get_executable_path() const;
	// Waits until the program ends, unlike create_process(), which returns at once with a process
	// id. p_output can be filled although it is const, because an Array refers to shared contents;
	// with the default, the text is lost to the caller.
	int32_t execute(const String &p_path, const PackedStringArray &p_arguments, const Array &p_output = Array(),
			bool p_read_stderr = false, bool p_open_console = false);
	int32_t create_process(const String &p_path, const PackedStringArray &p_arguments, bool p_open_console = false);
	Error shell_open(const String &p_uri);
	Error move_to_trash(const String &p_path) const;
	int32_t get_process_id() const;
	bool has_environment(const String &p_variable) const;
	String get_environment(const String &p_variable) const;
	void set_environment(const String &p_variable, const String &p_value) const;
	PackedStringArray get_cmdline_args();
	PackedStringArray get_cmdline_user_args();
	String get_locale() const;
	String get_locale_language() const;
	String get_system_dir(OS::SystemDir p_dir, bool p_shared_storage = true) const;
	String get_user_data_dir() const;
	int32_t get_processor_count() const;
	String get_keycode_string(Key p_code) const;
	Key find_keycode_from_string(const String &p_string) const;

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(OS::SystemDir);
