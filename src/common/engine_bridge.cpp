// See the header.
#include "common/engine_bridge.h"

#include <godot_cpp/core/class_db.hpp>

#include <utility>

static GDExtensionBool (*engine_has_script_method)(GDExtensionConstObjectPtr, GDExtensionConstStringNamePtr) = nullptr;
static void (*engine_call_script_method)(GDExtensionObjectPtr, GDExtensionConstStringNamePtr,
		const GDExtensionConstVariantPtr *, GDExtensionInt, GDExtensionUninitializedVariantPtr,
		GDExtensionCallError *) = nullptr;
/// Only an engine that has its editor has this one.
static void (*engine_add_editor_help)(const char *) = nullptr;

bool find_engine_functions(GDExtensionInterfaceGetProcAddress p_get_proc_address) {
	const auto find = [&]<typename F>(F &r_function, const char *p_name) {
		r_function = reinterpret_cast<F>(p_get_proc_address(p_name));
		return r_function != nullptr;
	};
	find(engine_add_editor_help, "editor_help_load_xml_from_utf8_chars");
	return find(engine_has_script_method, "object_has_script_method") &&
			find(engine_call_script_method, "object_call_script_method");
}

bool has_script_method(const Object *p_object, const StringName &p_method) {
	return engine_has_script_method(p_object->_owner, p_method._native_ptr());
}

bool call_script_method(
		const Object *p_object, const StringName &p_method, const Variant **p_args, int p_count, Variant &r_result) {
	GDExtensionCallError error = {GDEXTENSION_CALL_OK, 0, 0};
	// The engine builds its answer in place, over whatever was there.
	Variant result;
	engine_call_script_method(p_object->_owner, p_method._native_ptr(),
			reinterpret_cast<const GDExtensionConstVariantPtr *>(p_args), p_count, &result, &error);
	r_result = std::move(result);
	return error.error == GDEXTENSION_CALL_OK;
}

void add_editor_help(const char *p_xml) {
	if (engine_add_editor_help) {
		engine_add_editor_help(p_xml);
	}
}

/// The binding library wants a word on the exact number type of each argument and of the result: there is none.
template <typename M>
static void state_number_types(M &r_method) {
	if constexpr (requires { r_method.return_val_metadata; }) {
		r_method.return_val_metadata = {};
	}
	if constexpr (requires { r_method.arguments_metadata; }) {
		while (r_method.arguments_metadata.size() < r_method.arguments.size()) {
			r_method.arguments_metadata.push_back({});
		}
	}
}

void add_script_method(const StringName &p_class, const char *p_name, const PropertyInfo &p_result,
		const std::vector<PropertyInfo> &p_arguments, bool p_is_const) {
	MethodInfo method(p_result, p_name);
	method.flags = METHOD_FLAG_VIRTUAL;
	if (p_is_const) {
		method.flags |= METHOD_FLAG_CONST;
	}
	Vector<StringName> names;
	for (const PropertyInfo &argument : p_arguments) {
		method.arguments.push_back(argument);
		names.push_back(argument.name);
	}
	state_number_types(method);
	ClassDB::add_virtual_method(p_class, method, names);
}
