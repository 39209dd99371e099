// What the inspector shows of an action or a condition, and which settings can be read from a machine's variable.
//
// Beside each readable setting the inspector lists a twin: a property called after it with "_variable" behind, which
// holds the variable's name and is never saved itself (the name lies in `from_variables`). Actions and conditions share
// these rules; SCMachineAction offers them to scripts.
#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/typed_array.hpp>

/// A kind's key in the tables kept about kinds: the identity of its class's name, or the instance id of its script, so
/// that no table keeps a script alive.
uint64_t kind_key(const godot::Variant &p_kind);

/// p_kind: a script or a class name; see SCMachineAction::kind_of.
godot::TypedArray<godot::StringName> readable_settings(const godot::Variant &p_kind);
/// The setting whose twin the property is, or an empty name.
godot::StringName setting_behind_kind(const godot::Variant &p_kind, const godot::StringName &p_property);
/// Whether a name ends like a twin's. Fast, and safe on any thread: the engine asks it for every property.
bool is_setting_variable_name(const godot::StringName &p_name);

/// Reads and writes the twins of an object through its `from_variables`. False for every other property. A setting that
/// lets its variable go gets back what was typed in.
bool get_twin(const godot::Object *p_object, const godot::Dictionary &p_from_variables, const godot::StringName &p_name,
		godot::Variant &r_value);
bool set_twin(godot::Resource *p_object, godot::Dictionary p_from_variables, godot::Dictionary p_typed_in,
		const godot::StringName &p_name, const godot::StringName &p_variable);
void list_twins(const godot::Object *p_object, godot::List<godot::PropertyInfo> *p_list);

/// The engine asks `_set` before it changes any setting, and `_set` says so here: inspectors list an object's settings
/// again when the change has brought up others.
void before_setting_changes(godot::Object *p_object);
/// For a setter that knows that its change does so.
void list_settings_anew(godot::Object *p_object);

/// Lists a property that gets an object in whatever is made in the editor's inspector, and in nothing else.
void list_made_in_inspector(godot::List<godot::PropertyInfo> *p_list);

/// Some actions begin with a resource of their own, such as a curve. The engine would make one, take that for the usual
/// value of all, and leave it out of files. This has it know of none.
void keep_own_resources_unusual();

/// What a setting takes from a variable, beside what can be turned into the type of its own value. Each takes what the one
/// before it takes. VECTORS: places and directions of either world as they are.
enum class SCTakes { NOTHING_ELSE, VECTORS, NUMBERS, ANYTHING };

/// Notes that a setting of a class may hold a value of any type.
void add_any_type_setting(const godot::StringName &p_class, const godot::StringName &p_setting, SCTakes p_takes);
/// NOTHING_ELSE for a setting of one type.
SCTakes takes_from_variable(const godot::Object *p_object, const godot::StringName &p_setting);
/// Answers only in the editor: nobody else shows settings.
bool holds_any_type_on(const godot::Object *p_object, const godot::StringName &p_property);

/// A hidden property is still saved.
inline void hide_from_inspector(godot::PropertyInfo &r_property) {
	r_property.usage &= ~(uint32_t)godot::PROPERTY_USAGE_EDITOR;
}
inline void show_any_type(godot::PropertyInfo &r_property) {
	r_property.type = godot::Variant::NIL;
	r_property.usage |= godot::PROPERTY_USAGE_NIL_IS_VARIANT;
}

/// Applies a class's rules to a property given as a Dictionary.
template <typename F>
void validate_as_dictionary(godot::Dictionary p_property, F &&p_rules) {
	godot::PropertyInfo info =
			godot::PropertyInfo((godot::Variant::Type)(int64_t)p_property.get("type", 0), p_property.get("name", ""),
					(godot::PropertyHint)(int64_t)p_property.get("hint", 0), p_property.get("hint_string", ""),
					p_property.get("usage", godot::PROPERTY_USAGE_DEFAULT), p_property.get("class_name", ""));
	p_rules(info);
	p_property["type"] = (int64_t)info.type;
	p_property["hint"] = info.hint;
	p_property["hint_string"] = info.hint_string;
	p_property["usage"] = info.usage;
}
