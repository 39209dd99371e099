// An Array that knows the type of its elements.
#pragma once

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/type_info.hpp>
#include <godot_cpp/variant/array.hpp>

namespace godot {

// Sets T as the element type on construction, then shares an incoming array of the same type or
// has assign fill this one from an array of another type.
template <typename T>
class TypedArray : public Array {
	static void give_type(Array &p_array) {
		if constexpr (std::is_base_of_v<Wrapped, T>) {
			p_array.set_typed(Variant::OBJECT, T::get_class_static(), Variant());
		} else {
			p_array.set_typed(GetTypeInfo<T>::VARIANT_TYPE, StringName(), Variant());
		}
	}

public:
	TypedArray() { give_type(*this); }
	TypedArray(std::initializer_list<Variant> p_init) : TypedArray() {
		for (const Variant &value : p_init) {
			push_back(value);
		}
	}
	TypedArray(const Variant &p_variant) : TypedArray(Array(p_variant)) {}
	TypedArray(const Array &p_array) : TypedArray() {
		if (is_same_typed(p_array)) {
			// Shares the storage, so a change through either array shows in both.
			_ref(p_array);
		} else {
			assign(p_array);
		}
	}
	void operator=(const Array &p_array) {
		// Assignment does not convert: on a mismatch it reports and returns, and this array keeps
		// its contents.
		ERR_FAIL_COND_MSG(!is_same_typed(p_array), "Cannot assign an array with a different element type.");
		_ref(p_array);
	}
	TypedArray(const TypedArray &) = default;
	TypedArray &operator=(const TypedArray &) = default;
};

} // namespace godot
