// What the inspector shows of an action or a condition, and which settings can be read from a machine's variable.
//
// Beside each readable setting the inspector lists a twin: a property called after it with "_variable" behind, which
// holds the variable's name and is never saved itself (the name lies in `from_variables`). Actions and conditions share
// these rules; SCMachineAction offers them to scripts.
#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <unordered_map>

using namespace godot;

/// A kind's key in the tables kept about kinds: the identity of its class's name, or the instance id of its script, so
/// that no table keeps a script alive.
uint64_t kind_key(const Variant &p_kind);
/// By that key, what SCMachineAction::naming_settings has found.
std::unordered_map<uint64_t, Array> &known_naming_settings();
/// To be called when scripts may have got other settings than before.
void forget_kinds();

/// p_kind: a script or a class name; see SCMachineAction::kind_of.
TypedArray<StringName> readable_settings(const Variant &p_kind);
/// The setting whose twin the property is, or an empty name.
StringName setting_behind_kind(const Variant &p_kind, const StringName &p_property);
/// Whether a name ends like a twin's. Fast, and safe on any thread: the engine asks it for every property.
bool is_setting_variable_name(const StringName &p_name);

/// Reads and writes the twins of an object through its `from_variables`. False for every other property. A setting that
/// lets its variable go gets back what was typed in.
bool get_twin(const Object *p_object, const Dictionary &p_from_variables, const StringName &p_name, Variant &r_value);
bool set_twin(Resource *p_object, Dictionary p_from_variables, Dictionary p_typed_in, const StringName &p_name,
		const StringName &p_variable);
void list_twins(const Object *p_object, const StringName &p_class, List<PropertyInfo> *p_list);

/// The engine asks `_set` before it changes any setting, and `_set` says so here: inspectors list an object's settings
/// again when the change has brought up others.
void before_setting_changes(Object *p_object);
/// For a setter that knows that its change does so.
void list_settings_anew(Object *p_object);

/// Lists a property that gets an object in whatever is made in the editor's inspector, and in nothing else.
void list_made_in_inspector(List<PropertyInfo> *p_list);

/// Some actions begin with a resource of their own, such as a curve. The engine would make one, take that for the usual
/// value of all, and leave it out of files. This has it know of none.
void keep_own_resources_unusual();

/// What a setting takes from a variable, beside what can be turned into the type of its own value. Each takes what the one
/// before it takes. VECTORS: places and directions of either world as they are.
enum class SCTakes { NOTHING_ELSE, VECTORS, NUMBERS, ANYTHING };

/// Notes that a setting of a class may hold a value of any type.
void add_any_type_setting(const StringName &p_class, const StringName &p_setting, SCTakes p_takes);
/// NOTHING_ELSE for a setting of one type.
SCTakes takes_from_variable(const Object *p_object, const StringName &p_setting);
/// Answers only in the editor: nobody else shows settings.
bool holds_any_type_on(const Object *p_object, const StringName &p_property);

/// A hidden property is still saved.
inline void hide_from_inspector(PropertyInfo &r_property) { r_property.usage &= ~(uint32_t)PROPERTY_USAGE_EDITOR; }
inline void show_any_type(PropertyInfo &r_property) {
	r_property.type = Variant::NIL;
	r_property.usage |= PROPERTY_USAGE_NIL_IS_VARIANT;
}

/// Applies a class's rules to a property given as a Dictionary.
template <typename F>
void validate_as_dictionary(Dictionary p_property, F &&p_rules) {
	PropertyInfo info = PropertyInfo((Variant::Type)(int64_t)p_property.get("type", 0), p_property.get("name", ""),
			(PropertyHint)(int64_t)p_property.get("hint", 0), p_property.get("hint_string", ""),
			p_property.get("usage", PROPERTY_USAGE_DEFAULT), p_property.get("class_name", ""));
	p_rules(info);
	p_property["type"] = (int64_t)info.type;
	p_property["hint"] = info.hint;
	p_property["hint_string"] = info.hint_string;
	p_property["usage"] = info.usage;
}
