// Scripts as objects that are asked things: what they extend, declare and can do, and to make an instance.
#include "core/class_info.hpp"
#include "core/engine_class.hpp"
#include "script/instance.hpp"
#include "script/script_data.hpp"

#include <godot_cpp/core/class_db.hpp>

// Answers questions about a script from the ClassCode that its ScriptData holds, and makes
// instances of it. `data->code` is null until something has been compiled, so the queries that
// read it check for that and give an empty answer. The lists start at the class itself and follow
// `base`, so a class's own entries come before inherited ones. `reload` hands the stored source to
// the compiler, which replaces the code. GDScript adds `new` and lets the script object itself
// serve constants, static variables and static functions.
ENGINE_ABSTRACT_CLASS(Script)
ENGINE_CLASS(GDScript)

namespace godot {

using engine::script::ClassCode;
using engine::script::Function;
using engine::script::ScriptData;

Script::Script() : data(std::make_unique<ScriptData>()) {}
Script::~Script() {}

// The whole chain has to be compiled: one base at another stage makes the answer false. For null
// the loop doesn't run, and the last line turns that into false as well.
static bool is_compiled(const ClassCode *p_code) {
	for (const ClassCode *code = p_code; code; code = code->base.get()) {
		if (code->stage != ClassCode::COMPILED) {
			return false;
		}
	}
	return p_code != nullptr;
}

/// An abstract class can't be instantiated, and neither can one that leaves an abstract function open.
static bool is_open(const ClassCode &p_code) {
	if (p_code.is_abstract) {
		return true;
	}
	for (const auto &[name, function] : p_code.functions) {
		if (function->is_abstract) {
			return true;
		}
	}
	return false;
}

// The order matters: `is_compiled` turns a null `code` away before `is_open` dereferences it.
bool Script::can_instantiate() const { return is_compiled(data->code.get()) && !is_open(*data->code); }

bool Script::instance_has(Object *p_base_object) const {
	const engine::script::Instance *instance = p_base_object ? engine::script::Instance::of(p_base_object) : nullptr;
	return instance && instance->code().extends(get_instance_id());
}

bool Script::has_source_code() const { return !data->source.is_empty(); }
String Script::get_source_code() const { return data->source; }
void Script::set_source_code(const String &p_source) { data->source = p_source; }

// Live instances, counted by the Instance constructor and destructor, block a reload unless
// `p_keep_state` is set. With one instance and the bound default of false, the answer is
// ERR_ALREADY_IN_USE and nothing is compiled. An instance shares ownership of the ClassCode it was
// made with, so replacing `data->code` doesn't free that class under it.
Error Script::reload(bool p_keep_state) {
	if (data->instances > 0 && !p_keep_state) {
		return ERR_ALREADY_IN_USE;
	}
	GDScript *script = cast_to<GDScript>(this);
	return script ? engine::script::compile_script(*script, get_path()) : ERR_UNAVAILABLE;
}

// Null has two meanings here: nothing is compiled yet, or the class has no script as its base.
Ref<Script> Script::get_base_script() const {
	const ClassCode *code = data->code.get();
	return code && code->base ? Ref<Script>(code->base->script) : Ref<Script>();
}

StringName Script::get_instance_base_type() const { return data->code ? data->code->native : StringName(); }
// Inner classes answer with an empty name too, because `make_class` gives a global name only to
// the outermost class of a file.
StringName Script::get_global_name() const { return data->code ? data->code->global_name : StringName(); }
bool Script::has_script_signal(const StringName &p_signal_name) const {
	return data->code && data->code->has_signal(p_signal_name);
}

TypedArray<Dictionary> Script::get_script_property_list() {
	TypedArray<Dictionary> list;
	for (const ClassCode *code = data->code.get(); code; code = code->base.get()) {
		for (const PropertyInfo &property : code->own_properties) {
			list.push_back(Dictionary(property));
		}
	}
	return list;
}

TypedArray<Dictionary> Script::get_script_method_list() {
	TypedArray<Dictionary> list;
	for (const ClassCode *code = data->code.get(); code; code = code->base.get()) {
		for (const auto &function : code->own_functions) {
			// Names that start with "@" stay out of the list. An override and the function it
			// overrides are both listed, since the levels aren't compared.
			if (!String(function->name).begins_with("@")) {
				list.push_back(Dictionary(function->described()));
			}
		}
	}
	return list;
}

TypedArray<Dictionary> Script::get_script_signal_list() {
	TypedArray<Dictionary> list;
	for (const ClassCode *code = data->code.get(); code; code = code->base.get()) {
		for (const MethodInfo &signal : code->own_signals) {
			list.push_back(Dictionary(signal));
		}
	}
	return list;
}

Dictionary Script::get_script_constant_map() {
	Dictionary map;
	for (const ClassCode *code = data->code.get(); code; code = code->base.get()) {
		// `constant_order` gives the order of declaration, `own_constants` the values. The two can
		// differ, because `drop_constants` empties only the table, hence the check against
		// `end()`. With `map.has`, the class nearest to the script wins when a base has a constant
		// of the same name.
		for (const StringName &name : code->constant_order) {
			auto constant = code->own_constants.find(name);
			if (constant != code->own_constants.end() && !map.has(name)) {
				map[name] = constant->second.value;
			}
		}
	}
	return map;
}

Variant Script::get_property_default_value(const StringName &p_property) {
	if (!data->code) {
		return Variant();
	}
	auto member = data->code->members.find(p_property);
	return member == data->code->members.end() ? Variant() : member->second.default_value;
}

bool Script::is_tool() const { return data->code && data->code->is_tool; }
// This is also true for a class that isn't marked abstract itself but has an abstract function
// left open.
bool Script::is_abstract() const { return data->code && is_open(*data->code); }

void Script::_bind_methods() {
	ClassDB::bind_method(D_METHOD("can_instantiate"), &Script::can_instantiate);
	ClassDB::bind_method(D_METHOD("instance_has", "base_object"), &Script::instance_has);
	ClassDB::bind_method(D_METHOD("has_source_code"), &Script::has_source_code);
	ClassDB::bind_method(D_METHOD("get_source_code"), &Script::get_source_code);
	ClassDB::bind_method(D_METHOD("set_source_code", "source"), &Script::set_source_code);
	ClassDB::bind_method(D_METHOD("reload", "keep_state"), &Script::reload, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_base_script"), &Script::get_base_script);
	ClassDB::bind_method(D_METHOD("get_instance_base_type"), &Script::get_instance_base_type);
	ClassDB::bind_method(D_METHOD("get_global_name"), &Script::get_global_name);
	ClassDB::bind_method(D_METHOD("has_script_signal", "signal_name"), &Script::has_script_signal);
	ClassDB::bind_method(D_METHOD("get_script_property_list"), &Script::get_script_property_list);
	ClassDB::bind_method(D_METHOD("get_script_method_list"), &Script::get_script_method_list);
	ClassDB::bind_method(D_METHOD("get_script_signal_list"), &Script::get_script_signal_list);
	ClassDB::bind_method(D_METHOD("get_script_constant_map"), &Script::get_script_constant_map);
	ClassDB::bind_method(D_METHOD("get_property_default_value", "property"), &Script::get_property_default_value);
	ClassDB::bind_method(D_METHOD("is_tool"), &Script::is_tool);
	ClassDB::bind_method(D_METHOD("is_abstract"), &Script::is_abstract);
	// PROPERTY_USAGE_NONE keeps the source out of the inspector and out of saved files, while it
	// can still be read and set by name.
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "source_code", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_source_code", "get_source_code");
}

// GDScript.

void GDScript::_bind_methods() {
	ClassDB::bind_vararg_method(METHOD_FLAG_DEFAULT, "new", &GDScript::make, MethodInfo("new"));
}

// Makes the native object first and then attaches the script to it, passing the arguments on to
// `_init`. Failure is told through `r_error`, with nil as the result if there is no object to
// return.
Variant GDScript::make(const Variant **p_args, GDExtensionInt p_count, GDExtensionCallError &r_error) {
	r_error.error = GDEXTENSION_CALL_OK;
	if (!can_instantiate()) {
		r_error.error = GDEXTENSION_CALL_ERROR_INVALID_METHOD;
		return Variant();
	}
	const engine::ClassInfo *native = engine::known_class(get_instance_base_type());
	// The Variant has to exist before `attach`: it holds a reference to a RefCounted object, which
	// could otherwise be freed when a temporary reference made during `_init` goes away.
	const Variant made = native && native->create ? static_cast<const Object *>(native->create()) : nullptr;
	Object *object = made.get_validated_object();
	if (!object) {
		r_error.error = GDEXTENSION_CALL_ERROR_INVALID_METHOD;
		return Variant();
	}
	engine::script::attach(object, Ref<GDScript>(this), p_args, (int)p_count, r_error);
	// Nothing else frees a plain Object, so it is deleted here when `_init` fails. A RefCounted
	// object must not be deleted by hand; it is returned with the error still set and lives as
	// long as its references.
	if (r_error.error != GDEXTENSION_CALL_OK && !cast_to<RefCounted>(object)) {
		memdelete(object);
		return Variant();
	}
	return made;
}

bool GDScript::_get(const StringName &p_name, Variant &r_value) const {
	const ClassCode *code = engine::script::code_of(this);
	if (!code) {
		return false;
	}
	// Constants and static variables come before functions, so a static function is only looked
	// for when neither has the name.
	if (engine::script::get_fixed(*code, p_name, r_value)) {
		return true;
	}
	const Function *function = code->function(p_name);
	if (function && function->is_static) {
		r_value = Callable(const_cast<GDScript *>(this), p_name);
		return true;
	}
	return false;
}

bool GDScript::_set(const StringName &p_name, const Variant &p_value) {
	const ClassCode *code = engine::script::code_of(this);
	return code && engine::script::set_static(*code, p_name, p_value);
}

// Has to agree with `_call_own`: only static functions count, since a script object has no member
// variables for other functions to work on.
bool GDScript::_has_own_method(const StringName &p_method) const {
	const ClassCode *code = engine::script::code_of(this);
	const Function *function = code ? code->function(p_method) : nullptr;
	return function && function->is_static;
}

bool GDScript::_call_own(const StringName &p_method, const Variant **p_args, int p_count, Variant &r_result,
		GDExtensionCallError &r_error) {
	const ClassCode *code = engine::script::code_of(this);
	const Function *function = code ? code->function(p_method) : nullptr;
	if (!function || !function->is_static) {
		return false;
	}
	// The function may drop the last other reference to this script, so this one keeps the script
	// alive until the call is over.
	const Ref<GDScript> held(this);
	r_result = engine::script::call_function(*function, {}, p_args, p_count, r_error);
	// True means that the function was found, even if the call failed; the failure itself is in
	// `r_error`.
	return true;
}

} // namespace godot
