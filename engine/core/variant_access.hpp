// Direct ways to what a Variant holds, for the engine's own code.
#pragma once

#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/callable_custom.hpp>

#include <new>

namespace engine {

using namespace godot;

/// A packed array inside a Variant: copies of the Variant share it, as scripts expect.
template <typename T>
struct PackedHolder {
	std::atomic<int> handles = 1;
	T list;
};

/// The type of a Variant that holds a T.
template <typename T>
constexpr Variant::Type TYPE_OF = (Variant::Type)GetTypeInfo<T>::VARIANT_TYPE;

struct VariantAccess {
	static Variant::Type &type(Variant &p_value) { return p_value.type; }
	static Variant::Data &data(Variant &p_value) { return p_value.data; }
	static const Variant::Data &data(const Variant &p_value) { return p_value.data; }

	static constexpr bool on_heap(Variant::Type p_type) {
		return p_type == Variant::TRANSFORM2D || p_type == Variant::AABB || p_type == Variant::BASIS ||
				p_type == Variant::TRANSFORM3D || p_type == Variant::PROJECTION;
	}
	static constexpr bool packed(Variant::Type p_type) { return p_type >= Variant::PACKED_BYTE_ARRAY; }

	/// The value itself. The Variant must hold exactly this type.
	template <typename T>
	static T &get(Variant &p_value) {
		constexpr Variant::Type type = TYPE_OF<T>;
		if constexpr (packed(type)) {
			return static_cast<PackedHolder<T> *>(p_value.data.pointer)->list;
		} else if constexpr (on_heap(type)) {
			return *static_cast<T *>(p_value.data.pointer);
		} else {
			return *std::launder(static_cast<T *>(static_cast<void *>(&p_value.data)));
		}
	}
	template <typename T>
	static const T &get(const Variant &p_value) {
		return get<T>(const_cast<Variant &>(p_value));
	}

	static struct DictionaryData *table(const Dictionary &p_table) { return p_table.table; }
	static struct ArrayData *list(const Array &p_list) { return p_list.list; }
	static uint64_t object_id(const Variant &p_value) { return p_value.data.object.id; }

	template <typename T>
	static const void *identity(const T &p_handle) {
		static_assert(!std::is_same_v<T, Variant>, "A Variant begins with its type.");
		return *reinterpret_cast<void *const *>(&p_handle);
	}
	static CallableCustom *custom(const Callable &p_callable) {
		return p_callable.method.is_empty() ? p_callable.custom : nullptr;
	}
	/// What `str` and `print` make of them.
	static String text_of(const Callable &p_callable);
	static String text_of(const Signal &p_signal);
};

} // namespace engine
