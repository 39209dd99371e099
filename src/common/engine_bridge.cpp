// See the header.
#include "common/engine_bridge.h"

#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/godot.hpp>

using namespace godot;

bool has_script_method(const Object *p_object, const StringName &p_method) {
	return internal::gdextension_interface_object_has_script_method(p_object->_owner, p_method._native_ptr());
}

bool call_script_method(
		const Object *p_object, const StringName &p_method, const Variant **p_args, int p_count, Variant &r_result) {
	GDExtensionCallError error = {GDEXTENSION_CALL_OK, 0, 0};
	internal::gdextension_interface_object_call_script_method(p_object->_owner, p_method._native_ptr(),
			reinterpret_cast<const GDExtensionConstVariantPtr *>(p_args), p_count, &r_result, &error);
	return error.error == GDEXTENSION_CALL_OK;
}

/// Some versions of the binding library want a word on the exact number type of each argument.
template <typename M>
static void state_number_types(M &r_method) {
	if constexpr (requires { r_method.arguments_metadata; }) {
		r_method.arguments_metadata.resize(r_method.arguments.size());
	}
}

void add_script_method(const StringName &p_class, const char *p_name, const PropertyInfo &p_result,
		const std::vector<PropertyInfo> &p_arguments, bool p_is_const) {
	MethodInfo method(p_result, p_name);
	method.arguments = p_arguments;
	method.flags = METHOD_FLAG_VIRTUAL | (p_is_const ? METHOD_FLAG_CONST : 0);
	state_number_types(method);
	Vector<StringName> names;
	for (const PropertyInfo &argument : p_arguments) {
		names.push_back(argument.name);
	}
	ClassDB::add_virtual_method(p_class, method, names);
}
