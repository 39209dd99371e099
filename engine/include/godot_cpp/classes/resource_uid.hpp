// Names of files that stay when a file gets another path: "uid://…".
#pragma once

#include <godot_cpp/core/class_db.hpp>

#include <map>

namespace godot {

class ResourceUID : public Object {
	GDCLASS(ResourceUID, Object)

	std::map<int64_t, String> paths;

	/// Reads the names out of the project's scenes, resources and .uid files.
	void read_names_in(const String &p_folder);

public:
	static const int64_t INVALID_ID = -1;

	static ResourceUID *get_singleton();

	String id_to_text(int64_t p_id) const;
	int64_t text_to_id(const String &p_text_id) const;
	void add_id(int64_t p_id, const String &p_path) { paths[p_id] = p_path; }
	void set_id(int64_t p_id, const String &p_path) { paths[p_id] = p_path; }
	bool has_id(int64_t p_id) const;
	/// Empty, with an error, when there is none.
	String get_id_path(int64_t p_id) const;
	void remove_id(int64_t p_id) { paths.erase(p_id); }
	static String path_to_uid(const String &p_path) { return p_path; }
	static String ensure_path(const String &p_path_or_uid) { return p_path_or_uid; }

protected:
	static void _bind_methods();
};

} // namespace godot
