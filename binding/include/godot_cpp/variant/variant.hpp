// A value of any of the engine's types, in 24 bytes that are the engine's own.
//
// Only numbers and vectors are read and written here, since that is most of what is done with values: the type stands in
// front, the number behind it. `start_values` makes sure that the engine sees it so. All else is the engine's work.
#pragma once

#include <godot_cpp/core/defs.hpp>
#include <godot_cpp/core/object_id.hpp>

#include <godot_cpp/variant/aabb.hpp>
#include <godot_cpp/variant/basis.hpp>
#include <godot_cpp/variant/color.hpp>
#include <godot_cpp/variant/node_path.hpp>
#include <godot_cpp/variant/plane.hpp>
#include <godot_cpp/variant/projection.hpp>
#include <godot_cpp/variant/quaternion.hpp>
#include <godot_cpp/variant/rect2.hpp>
#include <godot_cpp/variant/rect2i.hpp>
#include <godot_cpp/variant/rid.hpp>
#include <godot_cpp/variant/string.hpp>
#include <godot_cpp/variant/string_name.hpp>
#include <godot_cpp/variant/transform2d.hpp>
#include <godot_cpp/variant/transform3d.hpp>
#include <godot_cpp/variant/vector2.hpp>
#include <godot_cpp/variant/vector2i.hpp>
#include <godot_cpp/variant/vector3.hpp>
#include <godot_cpp/variant/vector3i.hpp>
#include <godot_cpp/variant/vector4.hpp>
#include <godot_cpp/variant/vector4i.hpp>

#include <bit>
#include <concepts>
#include <type_traits>
#include <utility>

namespace godot {

class Object;
class Callable;
class Signal;
class Dictionary;
class Array;
class PackedByteArray;
class PackedInt32Array;
class PackedInt64Array;
class PackedFloat32Array;
class PackedFloat64Array;
class PackedStringArray;
class PackedVector2Array;
class PackedVector3Array;
class PackedColorArray;
class PackedVector4Array;

namespace internal {
union Lent;
}

class Variant {
public:
	enum Type {
		NIL,
		BOOL,
		INT,
		FLOAT,
		STRING,
		VECTOR2,
		VECTOR2I,
		RECT2,
		RECT2I,
		VECTOR3,
		VECTOR3I,
		TRANSFORM2D,
		VECTOR4,
		VECTOR4I,
		PLANE,
		QUATERNION,
		AABB,
		BASIS,
		TRANSFORM3D,
		PROJECTION,
		COLOR,
		STRING_NAME,
		NODE_PATH,
		RID,
		OBJECT,
		CALLABLE,
		SIGNAL,
		DICTIONARY,
		ARRAY,
		PACKED_BYTE_ARRAY,
		PACKED_INT32_ARRAY,
		PACKED_INT64_ARRAY,
		PACKED_FLOAT32_ARRAY,
		PACKED_FLOAT64_ARRAY,
		PACKED_STRING_ARRAY,
		PACKED_VECTOR2_ARRAY,
		PACKED_VECTOR3_ARRAY,
		PACKED_COLOR_ARRAY,
		PACKED_VECTOR4_ARRAY,
		VARIANT_MAX
	};

	enum Operator {
		OP_EQUAL,
		OP_NOT_EQUAL,
		OP_LESS,
		OP_LESS_EQUAL,
		OP_GREATER,
		OP_GREATER_EQUAL,
		OP_ADD,
		OP_SUBTRACT,
		OP_MULTIPLY,
		OP_DIVIDE,
		OP_NEGATE,
		OP_POSITIVE,
		OP_MODULE,
		OP_POWER,
		OP_SHIFT_LEFT,
		OP_SHIFT_RIGHT,
		OP_BIT_AND,
		OP_BIT_OR,
		OP_BIT_XOR,
		OP_BIT_NEGATE,
		OP_AND,
		OP_OR,
		OP_XOR,
		OP_NOT,
		OP_IN,
		OP_MAX
	};

	Variant() {}
	Variant(std::nullptr_t) {}
	Variant(const Variant &p_other) {
		if (is_plain(p_other.type)) {
			type = p_other.type;
			std::memcpy(data, p_other.data, sizeof(data));
		} else {
			internal::variant_new_copy(this, &p_other);
		}
	}
	Variant(Variant &&p_other) noexcept { swap(p_other); }
	Variant(bool p_value) : type(BOOL), data{p_value, 0} {}
	Variant(int64_t p_value) : type(INT), data{(uint64_t)p_value, 0} {}
	Variant(int32_t p_value) : Variant(static_cast<int64_t>(p_value)) {}
	Variant(int16_t p_value) : Variant(static_cast<int64_t>(p_value)) {}
	Variant(int8_t p_value) : Variant(static_cast<int64_t>(p_value)) {}
	Variant(uint64_t p_value) : Variant(static_cast<int64_t>(p_value)) {}
	Variant(uint32_t p_value) : Variant(static_cast<int64_t>(p_value)) {}
	Variant(uint16_t p_value) : Variant(static_cast<int64_t>(p_value)) {}
	Variant(uint8_t p_value) : Variant(static_cast<int64_t>(p_value)) {}
	Variant(double p_value) : type(FLOAT), data{std::bit_cast<uint64_t>(p_value), 0} {}
	Variant(float p_value) : Variant(static_cast<double>(p_value)) {}
	template <typename T, std::enable_if_t<std::is_enum_v<T>, int> = 0>
	Variant(T p_value) : Variant(static_cast<int64_t>(p_value)) {}
	Variant(const String &p_value);
	Variant(const char *const p_value);
	Variant(const char32_t *p_value);
	Variant(const Vector2 &p_value) : type(VECTOR2) { std::memcpy(data, &p_value, sizeof(p_value)); }
	Variant(const Vector2i &p_value) : type(VECTOR2I) { std::memcpy(data, &p_value, sizeof(p_value)); }
	Variant(const Rect2 &p_value);
	Variant(const Rect2i &p_value);
	Variant(const Vector3 &p_value) : type(VECTOR3) { std::memcpy(data, &p_value, sizeof(p_value)); }
	Variant(const Vector3i &p_value) : type(VECTOR3I) { std::memcpy(data, &p_value, sizeof(p_value)); }
	Variant(const Transform2D &p_value);
	Variant(const Vector4 &p_value) : type(VECTOR4) { std::memcpy(data, &p_value, sizeof(p_value)); }
	Variant(const Vector4i &p_value) : type(VECTOR4I) { std::memcpy(data, &p_value, sizeof(p_value)); }
	Variant(const Plane &p_value);
	Variant(const Quaternion &p_value);
	Variant(const godot::AABB &p_value);
	Variant(const Basis &p_value);
	Variant(const Transform3D &p_value);
	Variant(const Projection &p_value);
	Variant(const Color &p_value) : type(COLOR) { std::memcpy(data, &p_value, sizeof(p_value)); }
	Variant(const StringName &p_value);
	Variant(const NodePath &p_value);
	Variant(const godot::RID &p_value);
	Variant(const ObjectID &p_value);
	Variant(const Object *p_value);
	/// No other pointer is a value. Through one to a class that is only named here, the engine would read garbage.
	template <typename T, std::enable_if_t<!std::is_convertible_v<T *, const Object *>, int> = 0>
	Variant(T *p_value) = delete;
	Variant(const Callable &p_value);
	Variant(const Signal &p_value);
	Variant(const Dictionary &p_value);
	Variant(const Array &p_value);
	Variant(const PackedByteArray &p_value);
	Variant(const PackedInt32Array &p_value);
	Variant(const PackedInt64Array &p_value);
	Variant(const PackedFloat32Array &p_value);
	Variant(const PackedFloat64Array &p_value);
	Variant(const PackedStringArray &p_value);
	Variant(const PackedVector2Array &p_value);
	Variant(const PackedVector3Array &p_value);
	Variant(const PackedColorArray &p_value);
	Variant(const PackedVector4Array &p_value);
	~Variant() {
		if (!is_plain(type)) {
			internal::variant_destroy(this);
		}
	}

	operator bool() const { return booleanize(); }
	operator int64_t() const { return type == INT ? (int64_t)data[0] : converted<int64_t>(INT); }
	operator int32_t() const { return (int32_t) operator int64_t(); }
	operator int16_t() const { return (int16_t) operator int64_t(); }
	operator int8_t() const { return (int8_t) operator int64_t(); }
	operator uint64_t() const { return (uint64_t) operator int64_t(); }
	operator uint32_t() const { return (uint32_t) operator int64_t(); }
	operator uint16_t() const { return (uint16_t) operator int64_t(); }
	operator uint8_t() const { return (uint8_t) operator int64_t(); }
	operator double() const { return type == FLOAT ? std::bit_cast<double>(data[0]) : converted<double>(FLOAT); }
	operator float() const { return (float)operator double(); }
	operator String() const;
	operator Vector2() const { return type == VECTOR2 ? plain<Vector2>() : converted<Vector2>(VECTOR2); }
	operator Vector2i() const { return type == VECTOR2I ? plain<Vector2i>() : converted<Vector2i>(VECTOR2I); }
	operator Rect2() const;
	operator Rect2i() const;
	operator Vector3() const { return type == VECTOR3 ? plain<Vector3>() : converted<Vector3>(VECTOR3); }
	operator Vector3i() const { return type == VECTOR3I ? plain<Vector3i>() : converted<Vector3i>(VECTOR3I); }
	operator Transform2D() const;
	operator Vector4() const { return type == VECTOR4 ? plain<Vector4>() : converted<Vector4>(VECTOR4); }
	operator Vector4i() const { return type == VECTOR4I ? plain<Vector4i>() : converted<Vector4i>(VECTOR4I); }
	operator Plane() const;
	operator Quaternion() const;
	operator godot::AABB() const;
	operator Basis() const;
	operator Transform3D() const;
	operator Projection() const;
	operator Color() const { return type == COLOR ? plain<Color>() : converted<Color>(COLOR); }
	operator StringName() const;
	operator NodePath() const;
	operator godot::RID() const;
	operator ObjectID() const;
	operator Object *() const;
	operator Callable() const;
	operator Signal() const;
	operator Dictionary() const;
	operator Array() const;
	operator PackedByteArray() const;
	operator PackedInt32Array() const;
	operator PackedInt64Array() const;
	operator PackedFloat32Array() const;
	operator PackedFloat64Array() const;
	operator PackedStringArray() const;
	operator PackedVector2Array() const;
	operator PackedVector3Array() const;
	operator PackedColorArray() const;
	operator PackedVector4Array() const;

	/// The live object that this value holds, or null; a freed one is never handed out.
	Object *get_validated_object() const;

	Variant &operator=(const Variant &p_other) {
		if (this != &p_other) {
			Variant copy(p_other);
			swap(copy);
		}
		return *this;
	}
	Variant &operator=(Variant &&p_other) noexcept {
		swap(p_other);
		return *this;
	}
	bool operator==(const Variant &p_other) const;
	bool operator!=(const Variant &p_other) const;
	bool operator<(const Variant &p_other) const;

	template <typename... Args>
	Variant call(const StringName &p_method, const Args &...p_args);
	Variant call_with(const StringName &p_method, const Variant *const *p_args, int p_count);
	void callp(const StringName &p_method, const Variant **p_args, int p_argcount, Variant &r_ret,
			GDExtensionCallError &r_error);
	static void evaluate(const Operator &p_op, const Variant &p_a, const Variant &p_b, Variant &r_ret, bool &r_valid);

	Variant get(const Variant &p_key, bool *r_valid = nullptr) const;
	void set(const Variant &p_key, const Variant &p_value, bool *r_valid = nullptr);
	Variant get_named(const StringName &p_name, bool &r_valid) const;
	void set_named(const StringName &p_name, const Variant &p_value, bool &r_valid);

	Type get_type() const { return (Type)type; }
	bool has_method(const StringName &p_method) const;
	uint32_t hash() const;
	bool hash_compare(const Variant &p_variant) const;
	bool booleanize() const {
		// Of a truth value, only the first byte is written.
		return type == BOOL ? (uint8_t)data[0] : type == INT ? data[0] != 0 : internal::variant_booleanize(this);
	}
	String stringify() const;
	Variant duplicate(bool p_deep = false) const;

	static String get_type_name(Variant::Type p_type);
	static bool can_convert(Variant::Type p_from, Variant::Type p_to);
	static bool can_convert_strict(Variant::Type p_from, Variant::Type p_to);

	void clear() { *this = Variant(); }
	void *_native_ptr() const { return const_cast<Variant *>(this); }

private:
	friend union internal::Lent;

	/// Types whose value is no more than the bytes of it.
	static constexpr uint64_t PLAIN_TYPES = uint64_t(1) << NIL | uint64_t(1) << BOOL | uint64_t(1) << INT |
			uint64_t(1) << FLOAT | uint64_t(1) << VECTOR2 | uint64_t(1) << VECTOR2I | uint64_t(1) << VECTOR3 |
			uint64_t(1) << VECTOR3I | uint64_t(1) << VECTOR4 | uint64_t(1) << VECTOR4I | uint64_t(1) << COLOR;
	static constexpr bool is_plain(int32_t p_type) { return (PLAIN_TYPES >> p_type) & 1; }

	int32_t type = NIL;
	alignas(8) uint64_t data[2] = {};

	void swap(Variant &p_other) noexcept {
		std::swap(type, p_other.type);
		std::swap(data, p_other.data);
	}
	template <typename T>
	T plain() const {
		T value;
		std::memcpy(&value, data, sizeof(T));
		return value;
	}
	template <typename T>
	T converted(Type p_type) const {
		internal::Bare<T> bare;
		internal::type_work[p_type].from_variant(&bare, _native_ptr());
		return std::move(bare.value);
	}
};
static_assert(sizeof(Variant) == 24);

namespace internal {

/// A name as a Variant that doesn't own it, for as long as one call takes.
union Lent {
	Variant value;

	explicit Lent(const StringName &p_name) : value() {
		value.type = Variant::STRING_NAME;
		std::memcpy(value.data, p_name._native_ptr(), sizeof(p_name));
	}
	~Lent() {}
};

/// Values of any types as the engine takes them: a list of pointers to Variants.
template <size_t COUNT_>
struct Arguments {
	static constexpr int COUNT = COUNT_;
	const Variant values[COUNT_ + 1];
	const Variant *list[COUNT_ + 1];

	template <typename... A>
	Arguments(const A &...p_values) : values{Variant(p_values)..., Variant()} {
		for (size_t i = 0; i <= COUNT_; i++) {
			list[i] = &values[i];
		}
	}
};
template <typename... A>
Arguments(const A &...) -> Arguments<sizeof...(A)>;

} // namespace internal

template <typename... Args>
Variant Variant::call(const StringName &p_method, const Args &...p_args) {
	const internal::Arguments arguments(p_args...);
	return call_with(p_method, arguments.list, arguments.COUNT);
}

String itos(int64_t p_value);
/// Fills a format text with values, as the engine's `%` operator does.
String vformat_values(const String &p_format, const Variant *p_values, int p_count);

template <typename... VarArgs>
String vformat(const String &p_text, const VarArgs... p_args) {
	const Variant values[sizeof...(p_args) + 1] = {Variant(p_args)..., Variant()};
	return vformat_values(p_text, values, (int)sizeof...(p_args));
}

} // namespace godot

#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/callable.hpp>
#include <godot_cpp/variant/dictionary.hpp>
#include <godot_cpp/variant/packed_byte_array.hpp>
#include <godot_cpp/variant/packed_color_array.hpp>
#include <godot_cpp/variant/packed_float32_array.hpp>
#include <godot_cpp/variant/packed_float64_array.hpp>
#include <godot_cpp/variant/packed_int32_array.hpp>
#include <godot_cpp/variant/packed_int64_array.hpp>
#include <godot_cpp/variant/packed_string_array.hpp>
#include <godot_cpp/variant/packed_vector2_array.hpp>
#include <godot_cpp/variant/packed_vector3_array.hpp>
#include <godot_cpp/variant/packed_vector4_array.hpp>
#include <godot_cpp/variant/signal.hpp>
