// A Dictionary that knows the types of its keys and values.
#pragma once

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/type_info.hpp>
#include <godot_cpp/variant/dictionary.hpp>

namespace godot {

// Sets the key and value types on construction, then shares an incoming dictionary of the same
// types or has assign fill this one from a dictionary of other types.
template <typename K, typename V>
class TypedDictionary : public Dictionary {
	template <typename T>
	static StringName class_of() {
		// Engine classes all have the OBJECT tag, so the class name is what tells them apart;
		// other types leave it empty.
		if constexpr (std::is_base_of_v<Wrapped, T>) {
			return T::get_class_static();
		} else {
			return StringName();
		}
	}
	template <typename T>
	static constexpr uint32_t type_of() {
		if constexpr (std::is_base_of_v<Wrapped, T>) {
			return Variant::OBJECT;
		} else {
			return GetTypeInfo<T>::VARIANT_TYPE;
		}
	}

public:
	TypedDictionary() { set_typed(type_of<K>(), class_of<K>(), Variant(), type_of<V>(), class_of<V>(), Variant()); }
	TypedDictionary(const Variant &p_variant) : TypedDictionary(Dictionary(p_variant)) {}
	TypedDictionary(const Dictionary &p_dictionary) : TypedDictionary() {
		if (is_same_typed(p_dictionary)) {
			Dictionary::operator=(p_dictionary);
		} else {
			assign(p_dictionary);
		}
	}
	void operator=(const Dictionary &p_dictionary) {
		// Assignment takes only a matching dictionary; otherwise it reports, returns and leaves
		// this one as it was.
		ERR_FAIL_COND_MSG(!is_same_typed(p_dictionary), "Cannot assign a dictionary with a different element type.");
		Dictionary::operator=(p_dictionary);
	}
	TypedDictionary(const TypedDictionary &) = default;
	TypedDictionary &operator=(const TypedDictionary &) = default;
};

} // namespace godot
