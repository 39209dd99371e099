// The few places where the module needs more of the engine than its classes offer. What differs between versions of the
// binding library differs here only.
#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/binder_common.hpp>
#include <godot_cpp/core/property_info.hpp>

#include <vector>

using namespace godot;

/// Fetches what the functions below need, once, when the module is loaded. False for an engine that is too old.
bool find_engine_functions(GDExtensionInterfaceGetProcAddress p_get_proc_address);
/// Whether a script on the object defines the method; the class's own methods don't count.
bool has_script_method(const Object *p_object, const StringName &p_method);
/// Calls a script's method. False when the call reports an error, such as a wrong number of arguments.
bool call_script_method(
		const Object *p_object, const StringName &p_method, const Variant **p_args, int p_count, Variant &r_result);

/// Hands texts about classes to the editor, written as in the engine's class reference.
void add_editor_help(const char *p_xml);

/// Tells the engine and its editor of a method that scripts may define. The arguments carry their names.
void add_script_method(const StringName &p_class, const char *p_name, const PropertyInfo &p_result,
		const std::vector<PropertyInfo> &p_arguments = {}, bool p_is_const = false);

/// The answer of the object's script when it defines the method and the call works, else that of the class.
template <typename F, typename... A>
auto answer_of(const Object *p_object, const StringName &p_method, F &&p_own, const A &...p_args) {
	using R = decltype(p_own());
	if (has_script_method(p_object, p_method)) {
		const Variant values[sizeof...(A) + 1] = {Variant(p_args)...};
		const Variant *args[sizeof...(A) + 1];
		for (size_t i = 0; i < sizeof...(A); i++) {
			args[i] = &values[i];
		}
		Variant result;
		if (call_script_method(p_object, p_method, args, (int)sizeof...(A), result)) {
			if constexpr (std::is_void_v<R>) {
				return;
			} else {
				return VariantCaster<R>::cast(result);
			}
		}
	}
	return p_own();
}
