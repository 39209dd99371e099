// What scripts ask the table of classes.
#include <godot_cpp/classes/class_db_singleton.hpp>

#include "core/engine_class.hpp"

// Puts the class table within reach of scripts as an object listed under the name "ClassDB".
// Nearly everything is bound straight to a function of ClassDB itself, so those calls run no code
// of this class. The exception is class_call_static, which looks up a method by name at run time
// and hands on whatever arguments follow.
ENGINE_CLASS(ClassDBSingleton)

static const bool listed = (engine::list_singleton("ClassDB",
									[]() -> godot::Object * { return godot::ClassDBSingleton::get_singleton(); }),
		true);

namespace godot {

// The first call makes the object, and later calls return the same one.
ClassDBSingleton *ClassDBSingleton::get_singleton() {
	static ClassDBSingleton *const one = memnew(ClassDBSingleton);
	return one;
}

// The first two arguments name the class and the method, and the rest belong to the method. Four
// arguments therefore pass two on, starting at p_args + 2.
Variant ClassDBSingleton::class_call_static(
		const Variant **p_args, GDExtensionInt p_count, GDExtensionCallError &r_error) {
	r_error = {GDEXTENSION_CALL_OK, 0, 0};
	// Leaves before the two names are read from p_args, and reports 2 as the number expected.
	if (p_count < 2) {
		r_error = {GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS, 0, 2};
		return Variant();
	}
	const MethodBind *method = ClassDB::get_method(*p_args[0], *p_args[1]);
	// An unknown method and one that needs an object get the same error. The null test has to come
	// first, as is_static is asked of the result.
	if (!method || !method->is_static()) {
		r_error.error = GDEXTENSION_CALL_ERROR_INVALID_METHOD;
		return Variant();
	}
	// A static method takes no instance, hence nullptr. Passing r_error along lets a complaint
	// about the method's own arguments reach the caller.
	return method->call(
			nullptr, reinterpret_cast<const GDExtensionConstVariantPtr *>(p_args + 2), p_count - 2, r_error);
}

void ClassDBSingleton::_bind_methods() {
	const StringName own = get_class_static();
	// Registers a ClassDB function under this class's name. The generic parameters let one helper
	// take any signature, along with any default values.
	const auto bind = [&](const MethodDefinition &p_definition, auto p_function, const auto &...p_defaults) {
		ClassDB::bind_static_method(own, p_definition, p_function, p_defaults...);
	};
	using C = ClassDB;
	bind(D_METHOD("get_class_list"), &C::get_class_list);
	bind(D_METHOD("get_inheriters_from_class", "class"), &C::get_inheriters_from_class);
	bind(D_METHOD("get_parent_class", "class"), &C::get_parent_class);
	bind(D_METHOD("class_exists", "class"), &C::class_exists);
	bind(D_METHOD("is_parent_class", "class", "inherits"), &C::is_parent_class);
	bind(D_METHOD("class_get_api_type", "class"), &C::class_get_api_type);
	bind(D_METHOD("can_instantiate", "class"), &C::can_instantiate);
	bind(D_METHOD("instantiate", "class"), &C::instantiate);
	bind(D_METHOD("class_has_signal", "class", "signal"), &C::class_has_signal);
	bind(D_METHOD("class_get_signal", "class", "signal"), &C::class_get_signal);
	// The default fills the last argument, so scripts may leave out no_inheritance.
	bind(D_METHOD("class_get_signal_list", "class", "no_inheritance"), &C::class_get_signal_list, DEFVAL(false));
	bind(D_METHOD("class_get_property_list", "class", "no_inheritance"), &C::class_get_property_list, DEFVAL(false));
	bind(D_METHOD("class_get_property_getter", "class", "property"), &C::class_get_property_getter);
	bind(D_METHOD("class_get_property_setter", "class", "property"), &C::class_get_property_setter);
	// This getter and the setter below take a live object, where their neighbours take a class
	// name.
	bind(D_METHOD("class_get_property", "object", "property"), &C::class_get_property);
	bind(D_METHOD("class_set_property", "object", "property", "value"), &C::class_set_property);
	bind(D_METHOD("class_get_property_default_value", "class", "property"), &C::class_get_property_default_value);
	bind(D_METHOD("class_has_method", "class", "method", "no_inheritance"), &C::class_has_method, DEFVAL(false));
	bind(D_METHOD("class_get_method_argument_count", "class", "method", "no_inheritance"),
			&C::class_get_method_argument_count, DEFVAL(false));
	bind(D_METHOD("class_get_method_list", "class", "no_inheritance"), &C::class_get_method_list, DEFVAL(false));
	bind(D_METHOD("class_get_integer_constant_list", "class", "no_inheritance"), &C::class_get_integer_constant_list,
			DEFVAL(false));
	bind(D_METHOD("class_has_integer_constant", "class", "name"), &C::class_has_integer_constant);
	bind(D_METHOD("class_get_integer_constant", "class", "name"), &C::class_get_integer_constant);
	bind(D_METHOD("class_has_enum", "class", "name", "no_inheritance"), &C::class_has_enum, DEFVAL(false));
	bind(D_METHOD("class_get_enum_list", "class", "no_inheritance"), &C::class_get_enum_list, DEFVAL(false));
	bind(D_METHOD("class_get_enum_constants", "class", "enum", "no_inheritance"), &C::class_get_enum_constants,
			DEFVAL(false));
	bind(D_METHOD("class_get_integer_constant_enum", "class", "name", "no_inheritance"),
			&C::class_get_integer_constant_enum, DEFVAL(false));
	bind(D_METHOD("is_class_enabled", "class"), &C::is_class_enabled);
	// A vararg function's signature says nothing about its arguments, so the two required ones are
	// described by hand.
	ClassDB::bind_vararg_method(METHOD_FLAG_DEFAULT, "class_call_static", &ClassDBSingleton::class_call_static,
			MethodInfo(StringName("class_call_static"), PropertyInfo(Variant::STRING_NAME, "class"),
					PropertyInfo(Variant::STRING_NAME, "method")));
}

} // namespace godot
