// How a C++ type looks to the engine: its type, its class, its enum; and values read out of a Variant.
#pragma once

#include <godot_cpp/classes/wrapped.hpp>

#include <type_traits>

namespace godot {

// Maps C++ types to the engine's at compile time, in both directions that a bound method needs.
// GetTypeInfo gives the type number and the PropertyInfo that describes an argument or result, and
// VariantCaster turns an incoming Variant into the C++ value. Element supplies the texts with
// which typed lists and tables describe their contents. Enums must first get a name through the
// macros at the end, as their description asks EnumName for it.
class Object;
template <typename T>
class Ref;
template <typename T>
class TypedArray;
template <typename K, typename V>
class TypedDictionary;
// Flags of the enum T combined in one integer. It is a type of its own so that GetTypeInfo can
// tell a set of flags from a single enum value.
template <typename T>
class BitField {
	int64_t value = 0;

public:
	// Converts implicitly from and to an integer, so that flags combined with | , whose result is
	// no longer a T, can be passed directly.
	BitField(int64_t p_value = 0) : value(p_value) {}
	operator int64_t() const { return value; }
	// One shared bit is enough: with value 4, a flag of 6 gives true, since 4 & 6 is 4. A flag of
	// 0 gives false.
	bool has_flag(T p_flag) const { return value & (int64_t)p_flag; }
};

namespace internal {
/// The name of an enum. Only VARIANT_ENUM_CAST gives it one, and without it nothing that takes the enum can be bound.
template <typename T>
struct EnumName;
StringName enum_class_name(const char *p_qualified);

PropertyInfo value_info(Variant::Type p_type);
PropertyInfo enum_info(const StringName &p_enum, bool p_is_bitfield);
} // namespace internal

// Declared without a body, so binding a method with a type that has no specialization stops at
// compile time. The second parameter only leaves room for enable_if conditions. The method tables
// strip references and const by std::decay_t before they ask, so const String & finds the entry
// for String.
template <typename T, typename = void>
struct GetTypeInfo;

#define _MAKE_TYPE_INFO(m_type, m_variant_type)                                                                        \
	template <>                                                                                                        \
	struct GetTypeInfo<m_type> {                                                                                       \
		static constexpr GDExtensionVariantType VARIANT_TYPE = (GDExtensionVariantType)m_variant_type;                 \
		static PropertyInfo get_class_info() { return internal::value_info(m_variant_type); }                          \
	};

// All integer widths are described as the same INT and both float precisions as FLOAT, so the
// engine isn't told about a narrower C++ type.
_MAKE_TYPE_INFO(bool, Variant::BOOL)
_MAKE_TYPE_INFO(uint8_t, Variant::INT)
_MAKE_TYPE_INFO(int8_t, Variant::INT)
_MAKE_TYPE_INFO(uint16_t, Variant::INT)
_MAKE_TYPE_INFO(int16_t, Variant::INT)
_MAKE_TYPE_INFO(uint32_t, Variant::INT)
_MAKE_TYPE_INFO(int32_t, Variant::INT)
_MAKE_TYPE_INFO(uint64_t, Variant::INT)
_MAKE_TYPE_INFO(int64_t, Variant::INT)
_MAKE_TYPE_INFO(float, Variant::FLOAT)
_MAKE_TYPE_INFO(double, Variant::FLOAT)
_MAKE_TYPE_INFO(String, Variant::STRING)
_MAKE_TYPE_INFO(Vector2, Variant::VECTOR2)
_MAKE_TYPE_INFO(Vector2i, Variant::VECTOR2I)
_MAKE_TYPE_INFO(Rect2, Variant::RECT2)
_MAKE_TYPE_INFO(Rect2i, Variant::RECT2I)
_MAKE_TYPE_INFO(Vector3, Variant::VECTOR3)
_MAKE_TYPE_INFO(Vector3i, Variant::VECTOR3I)
_MAKE_TYPE_INFO(Transform2D, Variant::TRANSFORM2D)
_MAKE_TYPE_INFO(Vector4, Variant::VECTOR4)
_MAKE_TYPE_INFO(Vector4i, Variant::VECTOR4I)
_MAKE_TYPE_INFO(Plane, Variant::PLANE)
_MAKE_TYPE_INFO(Quaternion, Variant::QUATERNION)
_MAKE_TYPE_INFO(AABB, Variant::AABB)
_MAKE_TYPE_INFO(Basis, Variant::BASIS)
_MAKE_TYPE_INFO(Transform3D, Variant::TRANSFORM3D)
_MAKE_TYPE_INFO(Projection, Variant::PROJECTION)
_MAKE_TYPE_INFO(Color, Variant::COLOR)
_MAKE_TYPE_INFO(StringName, Variant::STRING_NAME)
_MAKE_TYPE_INFO(NodePath, Variant::NODE_PATH)
_MAKE_TYPE_INFO(RID, Variant::RID)
_MAKE_TYPE_INFO(ObjectID, Variant::INT)
_MAKE_TYPE_INFO(Callable, Variant::CALLABLE)
_MAKE_TYPE_INFO(Signal, Variant::SIGNAL)
_MAKE_TYPE_INFO(Dictionary, Variant::DICTIONARY)
_MAKE_TYPE_INFO(Array, Variant::ARRAY)
_MAKE_TYPE_INFO(PackedByteArray, Variant::PACKED_BYTE_ARRAY)
_MAKE_TYPE_INFO(PackedInt32Array, Variant::PACKED_INT32_ARRAY)
_MAKE_TYPE_INFO(PackedInt64Array, Variant::PACKED_INT64_ARRAY)
_MAKE_TYPE_INFO(PackedFloat32Array, Variant::PACKED_FLOAT32_ARRAY)
_MAKE_TYPE_INFO(PackedFloat64Array, Variant::PACKED_FLOAT64_ARRAY)
_MAKE_TYPE_INFO(PackedStringArray, Variant::PACKED_STRING_ARRAY)
_MAKE_TYPE_INFO(PackedVector2Array, Variant::PACKED_VECTOR2_ARRAY)
_MAKE_TYPE_INFO(PackedVector3Array, Variant::PACKED_VECTOR3_ARRAY)
_MAKE_TYPE_INFO(PackedColorArray, Variant::PACKED_COLOR_ARRAY)
_MAKE_TYPE_INFO(PackedVector4Array, Variant::PACKED_VECTOR4_ARRAY)

#undef _MAKE_TYPE_INFO

template <>
struct GetTypeInfo<Variant> {
	static constexpr GDExtensionVariantType VARIANT_TYPE = GDEXTENSION_VARIANT_TYPE_NIL;
	static PropertyInfo get_class_info() {
		// NIL alone would read as no value; the extra usage flag says that a value of any type is
		// meant.
		return PropertyInfo(Variant::NIL, StringName(), PROPERTY_HINT_NONE, "",
				PROPERTY_USAGE_DEFAULT | PROPERTY_USAGE_NIL_IS_VARIANT);
	}
};

// Enums travel as integers, and only the description carries the enum's name.
template <typename T>
struct GetTypeInfo<T, std::enable_if_t<std::is_enum_v<T>>> {
	static constexpr GDExtensionVariantType VARIANT_TYPE = GDEXTENSION_VARIANT_TYPE_INT;
	static PropertyInfo get_class_info() {
		return internal::enum_info(internal::EnumName<T>::get(), internal::EnumName<T>::is_bitfield);
	}
};

template <typename T>
struct GetTypeInfo<BitField<T>> {
	static constexpr GDExtensionVariantType VARIANT_TYPE = GDEXTENSION_VARIANT_TYPE_INT;
	// Always described as a bitfield, whichever of the two macros named the enum; a bare T follows
	// its is_bitfield instead.
	static PropertyInfo get_class_info() { return internal::enum_info(internal::EnumName<T>::get(), true); }
};

// T may itself be const, as in const Node *, and the const is removed before the class is asked
// for its name. Pointers to anything not derived from Wrapped don't match.
template <typename T>
struct GetTypeInfo<T *, std::enable_if_t<std::is_base_of_v<Wrapped, std::remove_const_t<T>>>> {
	static constexpr GDExtensionVariantType VARIANT_TYPE = GDEXTENSION_VARIANT_TYPE_OBJECT;
	static PropertyInfo get_class_info() {
		return PropertyInfo(Variant::OBJECT, StringName(), PROPERTY_HINT_NONE, String(), PROPERTY_USAGE_DEFAULT,
				std::remove_const_t<T>::get_class_static());
	}
};

template <typename T>
struct GetTypeInfo<Ref<T>> {
	static constexpr GDExtensionVariantType VARIANT_TYPE = GDEXTENSION_VARIANT_TYPE_OBJECT;
	static PropertyInfo get_class_info() {
		// Unlike the plain pointer above, the class name goes into the hint string here, together
		// with the resource hint.
		return PropertyInfo(Variant::OBJECT, StringName(), PROPERTY_HINT_RESOURCE_TYPE, T::get_class_static());
	}
};

namespace internal {
/// What a list or a table holds: values of a type or, with a class, objects.
template <typename T>
struct Element {
	static constexpr Variant::Type TYPE = (Variant::Type)GetTypeInfo<T>::VARIANT_TYPE;
	static StringName class_name() { return StringName(); }
	static String shown() { return Variant::get_type_name(TYPE); }
};
// Shared by bare classes and Ref, so that TypedArray<T> and TypedArray<Ref<T>> describe the same
// element.
template <typename T>
struct ObjectElement {
	static constexpr Variant::Type TYPE = Variant::OBJECT;
	static StringName class_name() { return T::get_class_static(); }
	static String shown() { return T::get_class_static(); }
};
// For a class derived from Wrapped the constraint makes this more specialized than the general
// Element, which would look for a GetTypeInfo<T> that exists only for T * and Ref<T>.
template <typename T>
requires std::is_base_of_v<Wrapped, T>
struct Element<T> : ObjectElement<T> {
};
template <typename T>
struct Element<Ref<T>> : ObjectElement<T> {};
// TYPE would be NIL in the general form, too; what differs is the text, which has to say Variant
// and not the name of the NIL type.
template <>
struct Element<Variant> {
	static constexpr Variant::Type TYPE = Variant::NIL;
	static StringName class_name() { return StringName(); }
	static String shown() { return "Variant"; }
};
} // namespace internal

template <typename T>
struct GetTypeInfo<TypedArray<T>> {
	static constexpr GDExtensionVariantType VARIANT_TYPE = GDEXTENSION_VARIANT_TYPE_ARRAY;
	static PropertyInfo get_class_info() {
		return PropertyInfo(Variant::ARRAY, StringName(), PROPERTY_HINT_ARRAY_TYPE, internal::Element<T>::shown());
	}
};

template <typename K, typename V>
struct GetTypeInfo<TypedDictionary<K, V>> {
	static constexpr GDExtensionVariantType VARIANT_TYPE = GDEXTENSION_VARIANT_TYPE_DICTIONARY;
	static PropertyInfo get_class_info() {
		// Key and value are joined by a semicolon: String and int64_t give "String;int".
		return PropertyInfo(Variant::DICTIONARY, StringName(), PROPERTY_HINT_DICTIONARY_TYPE,
				internal::Element<K>::shown() + String(";") + internal::Element<V>::shown());
	}
};

/// Reads a C++ value out of a Variant, converting as the engine does.
template <typename T, typename = void>
struct VariantCaster {
	static T cast(const Variant &p_variant) {
		// if constexpr drops the branches that don't apply, so T needs a conversion operator in
		// Variant only when it is neither a Variant nor an enum. Enums go through int64_t, and no
		// check is made that the number names a member.
		if constexpr (std::is_same_v<T, Variant>) {
			return p_variant;
		} else if constexpr (std::is_enum_v<T>) {
			return static_cast<T>(p_variant.operator int64_t());
		} else {
			return p_variant.operator T();
		}
	}
};

template <typename T>
struct VariantCaster<T *, std::enable_if_t<std::is_base_of_v<Wrapped, std::remove_const_t<T>>>> {
	static T *cast(const Variant &p_variant) {
		// A const T is cast as the plain class, and the result converts back to a const pointer on
		// return. An object of another class becomes null, so bound methods have to expect null.
		return T::template cast_to<std::remove_const_t<T>>(p_variant.operator Object *());
	}
};
template <typename T>
struct VariantCaster<Ref<T>> {
	static Ref<T> cast(const Variant &p_variant) { return Ref<T>(p_variant); }
};
template <typename T>
struct VariantCaster<BitField<T>> {
	static BitField<T> cast(const Variant &p_variant) { return BitField<T>(p_variant.operator int64_t()); }
};
template <typename T>
struct VariantCaster<TypedArray<T>> {
	static TypedArray<T> cast(const Variant &p_variant) { return TypedArray<T>(p_variant); }
};
template <typename K, typename V>
struct VariantCaster<TypedDictionary<K, V>> {
	static TypedDictionary<K, V> cast(const Variant &p_variant) { return TypedDictionary<K, V>(p_variant); }
};

} // namespace godot

// Opens godot::internal itself, so it must stand outside every namespace, with the enum's name
// fully qualified; that spelling is also the text given to enum_class_name. It has to come before
// the first use of the enum in a binding, since a specialization can't follow its own
// instantiation.
#define _VARIANT_ENUM_NAME(m_enum, m_is_bitfield)                                                                      \
	namespace godot::internal {                                                                                        \
	template <>                                                                                                        \
	struct EnumName<m_enum> {                                                                                          \
		static StringName get() { return enum_class_name(#m_enum); }                                                   \
		static constexpr bool is_bitfield = m_is_bitfield;                                                             \
	};                                                                                                                 \
	}

#define VARIANT_ENUM_CAST(m_enum) _VARIANT_ENUM_NAME(m_enum, false)
// For enums whose values are combined as flags; it differs from the macro above only in
// is_bitfield.
#define VARIANT_BITFIELD_CAST(m_enum) _VARIANT_ENUM_NAME(m_enum, true)

// The enums that belong to no class.
VARIANT_ENUM_CAST(godot::Variant::Type)
VARIANT_ENUM_CAST(godot::Variant::Operator)
#include <godot_cpp/classes/global_constants_names.inc>
