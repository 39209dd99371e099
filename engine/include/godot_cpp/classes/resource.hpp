// Data that is shared by reference and may be saved in a file of its own.
#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

namespace godot {

// Adds a path, a name and scene data to a counted object. The path also decides what is_built_in
// answers, so the methods that write it change that answer too.
class Resource : public RefCounted {
	GDCLASS(Resource, RefCounted)

	String path;
	String name;
	String scene_unique_id;
	bool local_to_scene = false;

public:
	Resource() {}
	~Resource() override;

	void set_path(const String &p_path);
	void take_over_path(const String &p_path);
	String get_path() const { return path; }
	bool is_built_in() const { return path.is_empty() || path.contains("::"); }
	// A bare assignment: nothing else is told of the new path.
	void set_path_cache(const String &p_path) { path = p_path; }
	void set_name(const String &p_name);
	String get_name() const { return name; }
	RID get_rid() const;
	void set_local_to_scene(bool p_enable) { local_to_scene = p_enable; }
	bool is_local_to_scene() const { return local_to_scene; }
	void set_scene_unique_id(const String &p_id) { scene_unique_id = p_id; }
	String get_scene_unique_id() const { return scene_unique_id; }
	static String generate_scene_unique_id();
	void emit_changed();
	Ref<Resource> duplicate(bool p_subresources = false) const;

	virtual RID _get_rid() const { return RID(); }

protected:
	static void _bind_methods();
};

} // namespace godot
