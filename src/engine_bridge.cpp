// See the header.
#include "engine_bridge.h"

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
