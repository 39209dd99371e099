// How a setting is declared: one line gives its accessors, its property, its text in the editor, whether it takes a value
// of any type, and when the inspector shows it. kinds/kind.h shows how such lines look.
#pragma once

#include "common/setting_reader.h"
#include "design/fields.h"
#include "design/inspector.h"

#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <algorithm>
#include <array>
#include <climits>
#include <functional>
#include <string_view>
#include <type_traits>
#include <vector>

using namespace godot;

// ---- How a setting is shown ----

struct SCChoice {
	const char *constant;
	const char *caption;
	/// One more than the choice before it, unless stated.
	int value = INT_MIN;
};

/// What the inspector and scripts are told about a setting, beyond the type of its field.
struct SCHint {
	/// The field's own type, unless stated.
	Variant::Type type = Variant::VARIANT_MAX;
	PropertyHint hint = PROPERTY_HINT_NONE;
	String text = {};
	bool any_type = false;
	SCTakes takes = SCTakes::NOTHING_ELSE;
	/// For an enum: its name and constants. One that belongs to a script has its whole name and no constants here.
	String enum_name = {};
	std::vector<SCChoice> choices = {};
};

/// The name of an enum that lies in a class, as the compiler spells it.
template <typename E>
constexpr std::string_view sc_enum_name() {
	std::string_view text = __PRETTY_FUNCTION__;
	text = text.substr(text.find("E = ") + 4);
	text = text.substr(0, text.find_first_of(";]"));
	return text.substr(text.rfind(':') + 1);
}

/// The name of a field, as the compiler spells it.
template <auto F>
constexpr std::string_view sc_spelled_field() {
	std::string_view text = __PRETTY_FUNCTION__;
	text = text.substr(text.find("F = ") + 4);
	text = text.substr(0, text.find_first_of(";])"));
	return text.substr(text.rfind(':') + 1);
}
/// The same with a zero behind it, as the engine wants its texts.
template <auto F>
constexpr auto sc_field_name = [] {
	std::array<char, sc_spelled_field<F>().size() + 1> text = {};
	std::copy_n(sc_spelled_field<F>().data(), text.size() - 1, text.data());
	return text;
}();

inline namespace SC {

inline SCHint hinted(PropertyHint p_hint, const char *p_text = "") {
	return {.hint = p_hint, .text = String::utf8(p_text)};
}
inline SCHint range(const char *p_range) { return hinted(PROPERTY_HINT_RANGE, p_range); }
inline SCHint seconds() { return range("0,10,0.001,or_greater,suffix:s,hide_slider"); }
inline SCHint distance() { return range("0,100,0.01,or_greater,hide_slider"); }
inline SCHint multiline() { return hinted(PROPERTY_HINT_MULTILINE_TEXT); }
inline SCHint layers_3d() { return hinted(PROPERTY_HINT_LAYERS_3D_PHYSICS); }
inline SCHint resource(const char *p_class) { return hinted(PROPERTY_HINT_RESOURCE_TYPE, p_class); }
SCHint list_of(Variant::Type p_elements);
SCHint list_of(const char *p_class);
/// A value of any type. Scripts see the type given here; without one, they see that it can be anything. What is seen as a
/// vector is a place, a direction or a size in either world, and takes nothing else from a variable, unless stated.
inline SCHint anything(Variant::Type p_seen_as, SCTakes p_takes) {
	return {.type = p_seen_as, .any_type = true, .takes = p_takes};
}
inline SCHint anything(Variant::Type p_seen_as = Variant::NIL) {
	const bool is_vector = p_seen_as == Variant::VECTOR2 || p_seen_as == Variant::VECTOR3;
	return anything(p_seen_as, is_vector ? SCTakes::VECTORS : SCTakes::ANYTHING);
}

template <typename E>
SCHint choices(std::initializer_list<SCChoice> p_choices) {
	constexpr std::string_view name = sc_enum_name<E>();
	return {.hint = PROPERTY_HINT_ENUM,
			.enum_name = String::utf8(name.data(), (int64_t)name.size()),
			.choices = p_choices};
}
/// An enum of one of the add-on's scripts: choices_of("SCQuests.Status", "Not Started:0,Active:1").
inline SCHint choices_of(const char *p_script_enum, const char *p_choices) {
	return {.hint = PROPERTY_HINT_ENUM, .text = p_choices, .enum_name = p_script_enum};
}

} // namespace SC

// ---- Registering a setting ----

/// For a setting whose accessors or their argument go by other names.
struct SCAccessorNames {
	const char *setter = nullptr;
	const char *getter = nullptr;
	const char *argument = "value";
};

using SCShownRule = std::function<bool(const Object *)>;

/// One setting's names, worked out once for the three registrations that need them.
struct SCSettingNames {
	StringName setting;
	StringName setter;
	StringName getter;
	const char *argument;
	SCSettingNames(const char *p_setting, const SCAccessorNames &p_accessors);
};

void add_setting(const StringName &p_class, PropertyInfo p_info, const SCSettingNames &p_names,
		const SCReader &p_reader, const SCHint &p_hint, const char *p_text);
void show_setting_if(const StringName &p_class, const StringName &p_setting, const SCShownRule &p_rule);
/// Whether the rules of the object's class and of its parents let the inspector show the setting.
bool is_setting_shown(const Object *p_object, StringName p_class, const StringName &p_setting);
/// Adds a text to the editor's documentation; an empty setting stands for the class.
void add_doc(const StringName &p_class, const StringName &p_setting, const char *p_text);

template <typename K>
struct SCSettingLine {
	StringName name;

	/// p_rule: a function or a member function that takes the kind and answers whether the inspector shows the setting.
	template <typename R>
	void shown_if(R p_rule) const {
		show_setting_if(K::get_class_static(), name,
				[p_rule](const Object *p_object) { return std::invoke(p_rule, *static_cast<const K *>(p_object)); });
	}
	/// Shown while another setting holds one of these: .shown_for<&K::operation>({GET, SIZE}).
	template <auto F>
	void shown_for(std::initializer_list<typename SCField<F>::Type> p_values) const {
		shown_if([values = std::vector<typename SCField<F>::Type>(p_values)](
						 const K &k) { return std::find(values.begin(), values.end(), k.*F) != values.end(); });
	}
};

/// The list that a bound method gives for some of a kind's choices.
template <typename E>
TypedArray<int64_t> list_of_choices(std::initializer_list<E> p_choices) {
	TypedArray<int64_t> list;
	for (const E each : p_choices) {
		list.push_back((int64_t)each);
	}
	return list;
}

/// The name of an enum's choice in words: "Pick Random" for PICK_RANDOM. Empty when no choice has the value.
String choice_in_words(const StringName &p_class, const StringName &p_enum, int64_t p_value);

/// The names that are filled in, for the questions about variables and events.
PackedStringArray filled_in(std::initializer_list<StringName> p_names);

template <typename K>
void about(const char *p_text) {
	add_doc(K::get_class_static(), "", p_text);
}
/// A text for something that the editor asks about and that is no property.
template <typename K>
void documented(const char *p_name, const char *p_text) {
	add_doc(K::get_class_static(), p_name, p_text);
}

template <auto G>
Variant read_with(const Object *p_object) {
	const auto *kind = static_cast<const typename SCField<G>::Class *>(p_object);
	return static_cast<typename SCField<G>::Given>(std::invoke(G, *kind));
}
template <auto F>
const void *field_with(const Object *p_object) {
	const auto &field = static_cast<const typename SCField<F>::Class *>(p_object)->*F;
	if constexpr (SCReference<typename SCField<F>::Type>) {
		return static_cast<const Object *>(field.ptr());
	} else {
		return &field;
	}
}
/// How compiled code reads a setting without asking the engine; G is a field or a getter.
template <auto G>
SCReader reader_with() {
	using Given = typename SCField<G>::Given;
	if constexpr (std::is_member_object_pointer_v<decltype(G)> && SCPlain<Given>) {
		return {&read_with<G>, &field_with<G>, (Variant::Type)GetTypeInfo<Given>::VARIANT_TYPE};
	} else {
		return {&read_with<G>};
	}
}

/// Apart from setting(), so that it is compiled once for all settings of a type that a class has.
template <typename S, typename G>
void bind_accessors(const SCSettingNames &p_names, S p_setter, G p_getter) {
	ClassDB::bind_method(D_METHOD(p_names.setter, p_names.argument), p_setter);
	ClassDB::bind_method(D_METHOD(p_names.getter), p_getter);
}

/// Set and Get: the accessors. G: what compiled code reads, which is the getter or the field behind it.
template <auto Set, auto Get, auto G = Get>
SCSettingLine<typename SCField<Get>::Class> setting(
		const char *p_name, const SCHint &p_hint, const char *p_text, const SCAccessorNames &p_accessors = {}) {
	const SCSettingNames names(p_name, p_accessors);
	bind_accessors(names, Set, Get);
	add_setting(SCField<Get>::Class::get_class_static(), GetTypeInfo<typename SCField<Get>::Given>::get_class_info(),
			names, reader_with<G>(), p_hint, p_text);
	return {names.setting};
}
template <auto Set, auto Get>
auto setting(const char *p_name, const char *p_text, const SCAccessorNames &p_accessors = {}) {
	return setting<Set, Get>(p_name, SCHint(), p_text, p_accessors);
}

/// A setting is called like its field, unless C++ can't spell its name.
template <auto F>
auto setting(const char *p_name, const SCHint &p_hint, const char *p_text, const SCAccessorNames &p_accessors = {}) {
	using K = typename SCField<F>::Class;
	return setting<&K::template set_field<F>, &K::template get_field<F>, F>(p_name, p_hint, p_text, p_accessors);
}
template <auto F>
auto setting(const SCHint &p_hint, const char *p_text, const SCAccessorNames &p_accessors = {}) {
	return setting<F>(sc_field_name<F>.data(), p_hint, p_text, p_accessors);
}
template <auto F>
auto setting(const char *p_text, const SCAccessorNames &p_accessors = {}) {
	return setting<F>(SCHint(), p_text, p_accessors);
}

/// A setting of one of the classes that every machine is made of: its text stands in design/docs.cpp, and its setter's
/// argument is called like it.
template <auto F>
void core_setting(const SCHint &p_hint = {}) {
	setting<F>(p_hint, nullptr, {.argument = sc_field_name<F>.data()});
}
