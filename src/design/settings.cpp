// What a setting's line sets off; see the header.
#include "design/settings.h"

#include "common/name_map.h"

#include <algorithm>

SCHint SC::list_of(Variant::Type p_elements) {
	return {.hint = PROPERTY_HINT_TYPE_STRING, .text = vformat("%d:", (int64_t)p_elements)};
}
SCHint SC::list_of(const char *p_class) {
	return {.hint = PROPERTY_HINT_TYPE_STRING,
			.text = vformat("%d/%d:%s", (int64_t)Variant::OBJECT, (int64_t)PROPERTY_HINT_RESOURCE_TYPE, p_class)};
}

SCSettingNames::SCSettingNames(const char *p_setting, const SCAccessorNames &p_accessors) :
		setting(p_setting), setter(p_accessors.setter ? String(p_accessors.setter) : vformat("set_%s", p_setting)),
		getter(p_accessors.getter ? String(p_accessors.getter) : vformat("get_%s", p_setting)),
		argument(p_accessors.argument) {}

/// Gives each choice its value and returns the text that the inspector makes its list from.
static String take_choices(const StringName &p_class, const StringName &p_enum, std::vector<SCChoice> p_choices) {
	PackedStringArray captions;
	int next = 0;
	for (SCChoice &choice : p_choices) {
		choice.value = choice.value == INT_MIN ? next : choice.value;
		next = choice.value + 1;
		captions.push_back(vformat("%s:%d", choice.caption, choice.value));
	}
	// Two settings may share an enum, whose constants are bound once, in the alphabet's order.
	static auto &bound_enums = *new SCNameTable<bool>();
	if (bound_enums.try_emplace(vformat("%s.%s", p_class, p_enum), true).second) {
		std::sort(p_choices.begin(), p_choices.end(), [](const SCChoice &a, const SCChoice &b) {
			return std::string_view(a.constant) < std::string_view(b.constant);
		});
		for (const SCChoice &choice : p_choices) {
			ClassDB::bind_integer_constant(p_class, p_enum, choice.constant, choice.value);
		}
	}
	return String(",").join(captions);
}

void add_setting(const StringName &p_class, PropertyInfo p_info, const SCSettingNames &p_names,
		const SCReader &p_reader, const SCHint &p_hint, const char *p_text) {
	p_info.name = p_names.setting;
	if (p_hint.hint != PROPERTY_HINT_NONE) {
		p_info.hint = p_hint.hint;
		p_info.hint_string = p_hint.text;
	}
	if (p_hint.hint == PROPERTY_HINT_RESOURCE_TYPE) {
		p_info.class_name = p_hint.text;
	}
	if (!p_hint.enum_name.is_empty()) {
		p_info.class_name = p_hint.enum_name;
		p_info.usage |= PROPERTY_USAGE_CLASS_IS_ENUM;
	}
	if (!p_hint.choices.empty()) {
		p_info.hint_string = take_choices(p_class, p_hint.enum_name, p_hint.choices);
		p_info.class_name = vformat("%s.%s", p_class, p_hint.enum_name);
	}
	if (p_hint.any_type) {
		// The editor's rules turn it into an editor for any value; see add_any_type_setting.
		p_info.type = p_hint.type;
		p_info.usage = PROPERTY_USAGE_DEFAULT;
		add_any_type_setting(p_class, p_names.setting, p_hint.takes);
	}
	ClassDB::add_property(p_class, p_info, p_names.setter, p_names.getter);
	add_reader(p_class, p_names.setting, p_reader);
	if (p_text) {
		add_doc(p_class, p_names.setting, p_text);
	}
}

String choice_in_words(const StringName &p_class, const StringName &p_enum, int64_t p_value) {
	for (const String &constant : ClassDB::class_get_enum_constants(p_class, p_enum)) {
		if (ClassDB::class_get_integer_constant(p_class, constant) == p_value) {
			return constant.capitalize();
		}
	}
	return String();
}

PackedStringArray filled_in(std::initializer_list<StringName> p_names) {
	PackedStringArray filled;
	for (const StringName &name : p_names) {
		if (!name.is_empty()) {
			filled.push_back(name);
		}
	}
	return filled;
}

// ---- When a setting is shown ----

static SCNameTable<SCNameTable<SCShownRule>> &shown_rules() {
	static auto &rules = *new SCNameTable<SCNameTable<SCShownRule>>();
	return rules;
}

void show_setting_if(const StringName &p_class, const StringName &p_setting, const SCShownRule &p_rule) {
	shown_rules()[p_class][p_setting] = p_rule;
}

bool is_setting_shown(const Object *p_object, StringName p_class, const StringName &p_setting) {
	for (; !p_class.is_empty(); p_class = ClassDB::get_parent_class(p_class)) {
		const auto of_class = shown_rules().find(p_class);
		if (of_class == shown_rules().end()) {
			continue;
		}
		const auto rule = of_class->second.find(p_setting);
		if (rule != of_class->second.end() && !rule->second(p_object)) {
			return false;
		}
	}
	return true;
}
