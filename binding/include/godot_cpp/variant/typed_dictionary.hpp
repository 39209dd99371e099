// A Dictionary that knows the types of its keys and values.
#pragma once

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/type_info.hpp>
#include <godot_cpp/variant/dictionary.hpp>

namespace godot {

template <typename K, typename V>
class TypedDictionary : public Dictionary {
	typedef internal::Element<K> Key;
	typedef internal::Element<V> Value;

	static bool fits(const Dictionary &p_table) {
		static const TypedDictionary *const such = new TypedDictionary;
		return p_table.is_same_typed(*such);
	}
	static Dictionary typed(const Dictionary &p_table) {
		return Dictionary(
				p_table, Key::TYPE, Key::class_name(), Variant(), Value::TYPE, Value::class_name(), Variant());
	}

	TypedDictionary(Dictionary &&p_table, bool) : Dictionary(std::move(p_table)) {}

public:
	TypedDictionary() {
		set_typed(Key::TYPE, Key::class_name(), Variant(), Value::TYPE, Value::class_name(), Variant());
	}
	TypedDictionary(const Variant &p_variant) : TypedDictionary(Dictionary(p_variant)) {}
	/// A table of other types is copied into one of the right types.
	TypedDictionary(const Dictionary &p_table) : Dictionary(fits(p_table) ? p_table : typed(p_table)) {}
	void operator=(const Dictionary &p_table) {
		ERR_FAIL_COND_MSG(!fits(p_table), "Cannot assign a dictionary with a different element type.");
		Dictionary::operator=(p_table);
	}
	/// What the engine says to be of these types.
	static TypedDictionary _as_told(Dictionary &&p_table) { return TypedDictionary(std::move(p_table), true); }
	TypedDictionary(const TypedDictionary &) = default;
	TypedDictionary &operator=(const TypedDictionary &) = default;
};

} // namespace godot
