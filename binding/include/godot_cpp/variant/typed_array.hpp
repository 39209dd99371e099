// An Array that knows the type of its elements.
#pragma once

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/type_info.hpp>
#include <godot_cpp/variant/array.hpp>

namespace godot {

template <typename T>
class TypedArray : public Array {
	typedef internal::Element<T> Held;

	static bool fits(const Array &p_array) {
		static const TypedArray *const such = new TypedArray;
		return p_array.is_same_typed(*such);
	}

	TypedArray(Array &&p_array, bool) : Array(std::move(p_array)) {}

public:
	TypedArray() { set_typed(Held::TYPE, Held::class_name(), Variant()); }
	TypedArray(std::initializer_list<Variant> p_init) : TypedArray() {
		for (const Variant &value : p_init) {
			push_back(value);
		}
	}
	TypedArray(const Variant &p_variant) : TypedArray(Array(p_variant)) {}
	/// A list of another type is copied into one of the right type.
	TypedArray(const Array &p_array) :
			Array(fits(p_array) ? p_array : Array(p_array, Held::TYPE, Held::class_name(), Variant())) {}
	void operator=(const Array &p_array) {
		ERR_FAIL_COND_MSG(!fits(p_array), "Cannot assign an array with a different element type.");
		Array::operator=(p_array);
	}
	/// What the engine says to be of this type.
	static TypedArray _as_told(Array &&p_array) { return TypedArray(std::move(p_array), true); }
	TypedArray(const TypedArray &) = default;
	TypedArray &operator=(const TypedArray &) = default;
};

} // namespace godot
