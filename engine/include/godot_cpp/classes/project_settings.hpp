// The settings of the project, by name.
#pragma once

#include <godot_cpp/classes/object.hpp>

namespace godot {

// Keeps settings behind one singleton and offers two ways to them: the named methods, and the
// _set, _get and _get_property_list hooks, by which settings appear as properties of the object.
class ProjectSettings : public Object {
	GDCLASS(ProjectSettings, Object)

public:
	static ProjectSettings *get_singleton();

	bool has_setting(const String &p_name) const;
	void set_setting(const String &p_name, const Variant &p_value);
	Variant get_setting(const String &p_name, const Variant &p_default_value = Variant()) const;
	Variant get_setting_with_override(const StringName &p_name) const;
	TypedArray<Dictionary> get_global_class_list();
	void set_initial_value(const String &p_name, const Variant &p_value);
	void add_property_info(const Dictionary &p_hint);
	void clear(const String &p_name);
	String localize_path(const String &p_path) const;
	String globalize_path(const String &p_path) const;

protected:
	static void _bind_methods();
	bool _set(const StringName &p_name, const Variant &p_value);
	// The bool says whether the name was known and r_ret carries the value, so a null value
	// differs from an unknown name.
	bool _get(const StringName &p_name, Variant &r_ret) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;

private:
	void tell_changed();
};

} // namespace godot
