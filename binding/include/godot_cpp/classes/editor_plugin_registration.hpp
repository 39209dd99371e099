// Plug-ins of the editor that are classes of a module. The editor makes them and calls them like those of a project.
#pragma once

#include <godot_cpp/variant/string_name.hpp>

#include <type_traits>

namespace godot {

class EditorPlugin;

class EditorPlugins {
public:
	static void add_plugin_class(const StringName &p_class_name);
	static void remove_plugin_class(const StringName &p_class_name);
	/// Removes those that are left as the editor's level ends.
	static void deinitialize(GDExtensionInitializationLevel p_level);

	template <typename T>
	static void add_by_type() {
		static_assert(std::is_base_of_v<EditorPlugin, T>);
		add_plugin_class(T::get_class_static());
	}
	template <typename T>
	static void remove_by_type() {
		static_assert(std::is_base_of_v<EditorPlugin, T>);
		remove_plugin_class(T::get_class_static());
	}
};

} // namespace godot
