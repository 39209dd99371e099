// Objects with a script: their variables, their overrides of the engine's virtual methods, and their notifications.
#include "script/instance.hpp"

#include "core/object_access.hpp"
#include "script/function_state.hpp"
#include "script/script_data.hpp"

#include <godot_cpp/core/error_macros.hpp>

namespace engine::script {

// Joins an object to the code of its script and answers the engine's requests from both. `attach`
// makes the Instance, hooks it to the object, fills the variables from the furthest base down and
// then runs `_init`. Later requests by name arrive through `get`, `set` and `callp`, which look in
// the class held by InstanceData and run functions on a Callee, the owner together with that data.
// The constructor sizes the members before any script code runs and raises the count that
// `Script::reload` checks.
Instance::Instance(Object *p_owner, const Ref<GDScript> &p_script, const std::shared_ptr<ClassCode> &p_code) :
		owner(p_owner), script(p_script), data(std::make_shared<InstanceData>()) {
	data->code = p_code;
	data->members.resize(p_code->member_count);
	ScriptData::of(*script.ptr()).instances++;
}

/// There is one script language, so every instance is one of these.
Instance *Instance::of(const Object *p_object) {
	return static_cast<Instance *>(ObjectAccess::script_instance(p_object));
}

Instance::~Instance() {
	GDScriptFunctionState::let_go_of_values(*data);
	// Has to match the increment in the constructor, or `Script::reload` would go on answering
	// ERR_ALREADY_IN_USE.
	ScriptData::of(*script.ptr()).instances--;
}

// Bases go first, so an initial value may use inherited variables that are already set. If C
// extends B and B extends A, the order is A, B, C.
static void set_initial_values_of(const ClassCode &p_class, const Callee &p_on) {
	if (p_class.base) {
		set_initial_values_of(*p_class.base, p_on);
	}
	GDExtensionCallError error = {};
	call_function(*p_class.set_initial_values, p_on, nullptr, 0, error);
}

static void set_ready_values_of(const ClassCode &p_class, const Callee &p_on) {
	if (p_class.base) {
		set_ready_values_of(*p_class.base, p_on);
	}
	// Not every class has values that wait for `_ready`, and this flag is also what `has_method`
	// goes by, so the two must agree.
	if (p_class.has_ready_values) {
		GDExtensionCallError error = {};
		call_function(*p_class.set_ready_values, p_on, nullptr, 0, error);
	}
}

// A missing function gives nil, which `get_property_list` relies on for `_get_property_list`. Call
// errors end here: callers see only the result.
Variant Instance::call_own(const StringName &p_method, const Variant **p_args, int p_count) const {
	const Function *function = data->code->function(p_method);
	GDExtensionCallError error = {};
	return function ? call_function(*function, callee(), p_args, p_count, error) : Variant();
}

void attach(Object *p_object, const Ref<GDScript> &p_script, const Variant **p_args, int p_count,
		GDExtensionCallError &r_error) {
	static const StringName init("_init");
	r_error = {GDEXTENSION_CALL_OK, 0, 0};
	// A copy of the pointer, not a reference: if `_init` reloads the script, the class being run
	// must stay alive.
	const std::shared_ptr<ClassCode> code = ScriptData::of(*p_script.ptr()).code;
	Instance *instance = new Instance(p_object, p_script, code);
	// The instance is hooked up before any script code runs, so initial values and `_init` already
	// find the object with its script.
	ObjectAccess::set_script_instance(p_object, instance, p_script);
	const Callee on = instance->callee();
	set_initial_values_of(*code, on);
	if (const Function *function = code->function(init)) {
		call_function(*function, on, p_args, p_count, r_error);
	} else if (p_count) {
		// Without an `_init` there is nobody to take arguments, so `new(1)` is an error that
		// expects 0. The instance stays attached, and cleaning up is left to the caller.
		r_error = {GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS, 0, 0};
	}
}

// Looks up what needs no instance. Constants are searched level by level, so the nearest class
// wins, and they come before static variables, which are looked up in the table of `p_class`
// alone.
bool get_fixed(const ClassCode &p_class, const StringName &p_name, Variant &r_value) {
	for (const ClassCode *level = &p_class; level; level = level->base.get()) {
		auto constant = level->own_constants.find(p_name);
		if (constant != level->own_constants.end()) {
			r_value = constant->second.value;
			return true;
		}
	}
	auto shared = p_class.statics.find(p_name);
	if (shared == p_class.statics.end()) {
		return false;
	}
	const StaticVariable &variable = *shared->second;
	const Function *getter = variable.getter.is_empty() ? nullptr : p_class.function(variable.getter);
	GDExtensionCallError error = {};
	// The empty Callee stands for a call without an object, as the getter of a static variable has
	// none.
	r_value = getter ? call_function(*getter, {}, nullptr, 0, error) : variable.value;
	return true;
}

// False means either that there is no such static variable or that the value doesn't fit its type.
// What gets stored or passed to the setter is the fitted copy, not `p_value`.
bool set_static(const ClassCode &p_class, const StringName &p_name, const Variant &p_value) {
	auto shared = p_class.statics.find(p_name);
	Variant value = p_value;
	if (shared == p_class.statics.end() || !shared->second->type.fit(value, ValueType::FROM_OUTSIDE)) {
		return false;
	}
	StaticVariable &variable = *shared->second;
	if (variable.setter.is_empty()) {
		variable.value = value;
		return true;
	}
	const Variant *argument = &value;
	GDExtensionCallError error = {};
	call_function(*p_class.function(variable.setter), {}, &argument, 1, error);
	return true;
}

// Tries the member variables, then the static ones, and only then the script's own `_set`, which
// is therefore never asked about a declared variable. True means that the name was dealt with, not
// that the value was stored.
bool Instance::set(const StringName &p_name, const Variant &p_value) {
	const ClassCode &code = *data->code;
	auto member = code.members.find(p_name);
	if (member != code.members.end()) {
		const MemberVariable &variable = member->second;
		Variant value = p_value;
		if (!variable.type.fit(value, ValueType::FROM_OUTSIDE)) {
			report_script_error("Trying to assign value of type '" + shown_type(p_value) + "' to variable '" +
							String(p_name) + "' of type '" + variable.type.shown() + "'.",
					p_name, code.path, code.set_initial_values->line);
			// The variable exists and the error has been reported, so the request counts as
			// handled; the old value stays.
			return true;
		}
		if (variable.setter.is_empty()) {
			data->members[variable.index] = value;
		} else {
			const Variant *argument = &value;
			call_own(variable.setter, &argument, 1);
		}
		return true;
	}
	if (code.statics.count(p_name)) {
		return set_static(code, p_name, p_value);
	}
	static const StringName own_set("_set");
	if (!code.function(own_set)) {
		return false;
	}
	const Variant name = p_name;
	const Variant *arguments[] = {&name, &p_value};
	// The script's answer decides: `_set` has to return something true to claim the name, and
	// without a return value it gives nil, which counts as false.
	return call_own(own_set, arguments, 2).booleanize();
}

bool Instance::get(const StringName &p_name, Variant &r_value) const {
	const ClassCode &code = *data->code;
	auto member = code.members.find(p_name);
	if (member != code.members.end()) {
		const MemberVariable &variable = member->second;
		r_value = variable.getter.is_empty() ? data->members[variable.index] : call_own(variable.getter, nullptr, 0);
		return true;
	}
	// From here on only names that aren't member variables are left: constants and static
	// variables, then signals, then the script's `_get`.
	if (get_fixed(code, p_name, r_value)) {
		return true;
	}
	if (code.has_signal(p_name)) {
		r_value = Signal(owner, p_name);
		return true;
	}
	static const StringName own_get("_get");
	if (!code.function(own_get)) {
		return false;
	}
	const Variant name = p_name;
	const Variant *argument = &name;
	r_value = call_own(own_get, &argument, 1);
	// A nil from `_get` counts as "no such property", so a script can't report a property whose
	// value is null this way.
	return r_value.get_type() != Variant::NIL;
}

void Instance::get_property_list(List<PropertyInfo> *p_list) const {
	static const StringName own_check("_validate_property");
	for (const ClassCode *level = data->code.get(); level; level = level->base.get()) {
		for (const PropertyInfo &property : level->own_properties) {
			// The check is looked up in the instance's own class, not in `level`, so a derived
			// script also gets to judge inherited properties.
			if (!data->code->function(own_check)) {
				p_list->push_back(property);
				continue;
			}
			// The script may change what the inspector is told.
			const Variant described = Dictionary(property);
			const Variant *argument = &described;
			// Dictionaries are shared, not copied, so what the script changes in its argument is
			// seen in `described` afterwards. The function's result isn't used.
			call_own(own_check, &argument, 1);
			p_list->push_back(PropertyInfo::from_dict(described));
		}
	}
	static const StringName own_list("_get_property_list");
	const Variant listed = call_own(own_list, nullptr, 0);
	if (listed.get_type() != Variant::ARRAY) {
		return;
	}
	for (const Variant &entry : VariantAccess::get<Array>(listed)) {
		p_list->push_back(PropertyInfo::from_dict(entry));
	}
}

void Instance::get_method_list(List<MethodInfo> *p_list) const {
	for (const ClassCode *level = data->code.get(); level; level = level->base.get()) {
		for (const auto &function : level->own_functions) {
			if (!String(function->name).begins_with("@")) {
				p_list->push_back(function->described());
			}
		}
	}
}

bool Instance::has_method(const StringName &p_method) const {
	static const StringName ready("_ready");
	if (data->code->function(p_method)) {
		return true;
	}
	// Variables that wait for `_ready` need the call, whether the script has that function or not.
	for (const ClassCode *level = data->code.get(); level && p_method == ready; level = level->base.get()) {
		if (level->has_ready_values) {
			return true;
		}
	}
	return false;
}

Variant Instance::callp(
		const StringName &p_method, const Variant **p_args, int p_count, GDExtensionCallError &r_error) {
	static const StringName ready("_ready");
	const Callee on = callee();
	const Function *function = on.data->code->function(p_method);
	// These values have to be there before the body of `_ready` runs, because the body may use
	// them.
	if (p_method == ready) {
		set_ready_values_of(*on.data->code, on);
	}
	if (!function) {
		// When the script has no `_ready` but does have waiting values, setting them was the whole
		// job, so the call succeeds. Any other missing name is an invalid method.
		r_error.error =
				p_method == ready && has_method(ready) ? GDEXTENSION_CALL_OK : GDEXTENSION_CALL_ERROR_INVALID_METHOD;
		return Variant();
	}
	return call_function(*function, on, p_args, p_count, r_error);
}

// Runs each class's own `_notification` along the chain. With B extending A, the order is A, B,
// and with `p_reversed` it is B, A.
static void notify(const ClassCode *p_class, const Callee &p_on, const Variant **p_what, bool p_reversed) {
	static const StringName notification("_notification");
	if (!p_class) {
		return;
	}
	if (!p_reversed) {
		notify(p_class->base.get(), p_on, p_what, p_reversed);
	}
	const Function *function = p_class->function(notification);
	// The lookup can return an inherited function. Without the owner check, a B that has no
	// `_notification` would run A's once for itself and once more for A.
	if (function && function->owner == p_class) {
		GDExtensionCallError error = {};
		call_function(*function, p_on, p_what, 1, error);
	}
	if (p_reversed) {
		notify(p_class->base.get(), p_on, p_what, p_reversed);
	}
}

void Instance::notification(int p_what, bool p_reversed) {
	static const StringName own_notification("_notification");
	const Callee on = callee();
	if (!on.data->code->function(own_notification)) {
		return;
	}
	const Variant what = p_what;
	const Variant *argument = &what;
	notify(on.data->code.get(), on, &argument, p_reversed);
}

// `r_valid` says whether the script has `_to_string` at all, so an empty text with `r_valid` true
// is a real answer.
String Instance::to_string(bool &r_valid) {
	static const StringName own_text("_to_string");
	r_valid = data->code->function(own_text) != nullptr;
	return r_valid ? String(call_own(own_text, nullptr, 0)) : String();
}

} // namespace engine::script

void engine::attach_script(Object *p_object, const Ref<Script> &p_script) {
	const StringName native = p_script->get_instance_base_type();
	if (!p_script->can_instantiate()) {
		// The object keeps the script, so that it is saved with it, but nothing of it runs.
		ObjectAccess::set_script_instance(p_object, nullptr, p_script);
		return;
	}
	// Nothing is attached when the types don't match: a script that extends Node2D is refused for
	// a plain Node.
	ERR_FAIL_COND_MSG(!script::is_of_class(p_object, native),
			"Script inherits from native type '" + String(native) +
					"', so it can't be assigned to an object of type: '" + p_object->get_class() + "'.");
	GDExtensionCallError error;
	// No arguments are given, so an `_init` that requires some fails. That is only printed; the
	// script stays attached with its initial values set.
	script::attach(p_object, p_script, nullptr, 0, error);
	if (error.error != GDEXTENSION_CALL_OK) {
		ERR_PRINT(script::call_error_text(
				error, "function '_init' in base '" + script::shown_type(p_object) + "'", nullptr));
	}
}
