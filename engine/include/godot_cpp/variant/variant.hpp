// A value of any of the engine's types: a type tag and sixteen bytes, larger values shared or kept on the heap.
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

#include <gdextension_interface.h>

#include <array>
#include <type_traits>
#include <utility>

namespace engine {
// Lets one C++ type carry any engine value, so that code can copy, convert, call, index and
// compare values whose type is known only at run time. The tag says how the bytes are to be read,
// and holds_more turns it into the decision made at each copy, clear and destruction: plain bytes
// are enough, or copy_from and release must run. Moving and assigning pass the bytes between
// holders, so an owned value is not released twice. call and vformat pack their C++ arguments into
// arrays of Variant and hand these to callp and vformat_values with a count.
struct VariantAccess;
}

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

// The tag decides which member of data may be read, so the two must change together. A tag set
// without its matching bytes would make release work on a pointer that is not there.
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
		// Left out of COUNTED_TYPES: a name is one pointer to an entry that is never freed, so
		// copying the bytes is a full copy.
		STRING_NAME,
		NODE_PATH,
		RID,
		OBJECT,
		CALLABLE,
		SIGNAL,
		DICTIONARY,
		ARRAY,
		// The packed arrays must stay together and last. COUNTED_TYPES marks them as one range,
		// bit 39 (VARIANT_MAX) minus bit 29 (this type), which sets bits 29 to 38. A type placed
		// among them is treated as needing copy_from and release.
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
		// The number of types, not a type. It is used as a shift on a 64-bit mask, so it must stay
		// below 64.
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
	// Copies the bytes whatever the type, then has copy_from give this value its own share where
	// bytes are not enough. Without that step, two values would release the same thing.
	Variant(const Variant &p_other) : type(p_other.type), data(p_other.data) {
		if (holds_more(type)) {
			copy_from(p_other);
		}
	}
	// Takes over the bytes and tags the source NIL, so that its destructor releases nothing.
	Variant(Variant &&p_other) noexcept : type(p_other.type), data(p_other.data) { p_other.type = NIL; }
	Variant(bool p_value) : type(BOOL) { data.boolean = p_value; }
	Variant(int64_t p_value) : type(INT) { data.integer = p_value; }
	Variant(int32_t p_value) : Variant(static_cast<int64_t>(p_value)) {}
	Variant(int16_t p_value) : Variant(static_cast<int64_t>(p_value)) {}
	Variant(int8_t p_value) : Variant(static_cast<int64_t>(p_value)) {}
	// Values above the int64_t range wrap round: the largest uint64_t is stored as -1.
	Variant(uint64_t p_value) : Variant(static_cast<int64_t>(p_value)) {}
	Variant(uint32_t p_value) : Variant(static_cast<int64_t>(p_value)) {}
	Variant(uint16_t p_value) : Variant(static_cast<int64_t>(p_value)) {}
	Variant(uint8_t p_value) : Variant(static_cast<int64_t>(p_value)) {}
	Variant(double p_value) : type(FLOAT) { data.real = p_value; }
	Variant(float p_value) : Variant(static_cast<double>(p_value)) {}
	template <typename T, std::enable_if_t<std::is_enum_v<T>, int> = 0>
	Variant(T p_value) : Variant(static_cast<int64_t>(p_value)) {}
	Variant(const String &p_value);
	Variant(const char *const p_value);
	Variant(const char32_t *p_value);
	Variant(const Vector2 &p_value);
	Variant(const Vector2i &p_value);
	Variant(const Rect2 &p_value);
	Variant(const Rect2i &p_value);
	Variant(const Vector3 &p_value);
	Variant(const Vector3i &p_value);
	Variant(const Transform2D &p_value);
	Variant(const Vector4 &p_value);
	Variant(const Vector4i &p_value);
	Variant(const Plane &p_value);
	Variant(const Quaternion &p_value);
	// Inside this class, plain AABB means the enumerator in Type, so the class has to be written
	// godot::AABB. The same holds for RID.
	Variant(const godot::AABB &p_value);
	Variant(const Basis &p_value);
	Variant(const Transform3D &p_value);
	Variant(const Projection &p_value);
	Variant(const Color &p_value);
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
		if (holds_more(type)) {
			release();
		}
	}

	operator bool() const;
	operator int64_t() const;
	operator int32_t() const;
	operator int16_t() const;
	operator int8_t() const;
	operator uint64_t() const;
	operator uint32_t() const;
	operator uint16_t() const;
	operator uint8_t() const;
	operator double() const;
	operator float() const;
	operator String() const;
	operator Vector2() const;
	operator Vector2i() const;
	operator Rect2() const;
	operator Rect2i() const;
	operator Vector3() const;
	operator Vector3i() const;
	operator Transform2D() const;
	operator Vector4() const;
	operator Vector4i() const;
	operator Plane() const;
	operator Quaternion() const;
	operator godot::AABB() const;
	operator Basis() const;
	operator Transform3D() const;
	operator Projection() const;
	operator Color() const;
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
			// The copy is made before the old value is let go, which matters when p_other lives
			// inside that old value, such as an element of the array held here. After the swap,
			// copy holds the old value and releases it at the end of the block.
			Variant copy(p_other);
			swap(copy);
		}
		return *this;
	}
	Variant &operator=(Variant &&p_other) noexcept {
		// The old value moves into p_other and is released when that one is destroyed or cleared,
		// not here. Call clear() on the source if the release must happen at once.
		swap(p_other);
		return *this;
	}
	bool operator==(const Variant &p_other) const;
	bool operator!=(const Variant &p_other) const;
	bool operator<(const Variant &p_other) const;

	template <typename... Args>
	Variant call(const StringName &p_method, const Args &...p_args) {
		// Owns the converted arguments for the length of the call, since callp receives only
		// pointers to them.
		std::array<Variant, sizeof...(p_args)> values = {Variant(p_args)...};
		// The extra slot keeps the array from being empty when there are no arguments, and it
		// stays null. With two arguments it holds two addresses and a null, and the count passed
		// is 2.
		std::array<const Variant *, sizeof...(p_args) + 1> pointers = {};
		for (size_t i = 0; i < values.size(); i++) {
			pointers[i] = &values[i];
		}
		Variant result;
		GDExtensionCallError error;
		// The error stays in this method, and the caller sees only the result. Use callp directly
		// where a failed call must be noticed.
		callp(p_method, pointers.data(), (int)values.size(), result, error);
		return result;
	}
	void callp(const StringName &p_method, const Variant **p_args, int p_argcount, Variant &r_ret,
			GDExtensionCallError &r_error);
	static void callp_static(Variant::Type p_type, const StringName &p_method, const Variant **p_args, int p_argcount,
			Variant &r_ret, GDExtensionCallError &r_error);
	static void evaluate(const Operator &p_op, const Variant &p_a, const Variant &p_b, Variant &r_ret, bool &r_valid);

	// r_valid may be left out here, while set_named, set_indexed and set_keyed take it by
	// reference and so need a variable.
	void set(const Variant &p_key, const Variant &p_value, bool *r_valid = nullptr);
	void set_named(const StringName &p_name, const Variant &p_value, bool &r_valid);
	void set_indexed(int64_t p_index, const Variant &p_value, bool &r_valid, bool &r_oob);
	void set_keyed(const Variant &p_key, const Variant &p_value, bool &r_valid);
	Variant get(const Variant &p_key, bool *r_valid = nullptr) const;
	Variant get_named(const StringName &p_name, bool &r_valid) const;
	Variant get_indexed(int64_t p_index, bool &r_valid, bool &r_oob) const;
	Variant get_keyed(const Variant &p_key, bool &r_valid) const;
	bool in(const Variant &p_index, bool *r_valid = nullptr) const;

	// Starts a walk whose position is kept in r_iter, not in this const value. Pass the same
	// r_iter to iter_next to move on and to iter_get to read the element.
	bool iter_init(Variant &r_iter, bool &r_valid) const;
	bool iter_next(Variant &r_iter, bool &r_valid) const;
	Variant iter_get(const Variant &p_iter, bool &r_valid) const;

	Type get_type() const { return type; }
	bool has_method(const StringName &p_method) const;
	bool has_key(const Variant &p_key, bool *r_valid = nullptr) const;
	static bool has_member(Variant::Type p_type, const StringName &p_member);

	// Starts the depth count at zero; code already inside a nested hash should call recursive_hash
	// with its own count.
	uint32_t hash() const { return recursive_hash(0); }
	uint32_t recursive_hash(int p_recursion_count) const;
	bool hash_compare(const Variant &p_variant) const;
	bool booleanize() const;
	String stringify() const;
	Variant duplicate(bool p_deep = false) const;

	static String get_type_name(Variant::Type p_type);
	static bool can_convert(Variant::Type p_from, Variant::Type p_to);
	static bool can_convert_strict(Variant::Type p_from, Variant::Type p_to);

	void clear() {
		if (holds_more(type)) {
			release();
		}
		// Must follow release(), or the destructor would release the same value again. The old
		// bytes stay in data, but a NIL tag means that they are not read.
		type = NIL;
	}

private:
	friend struct engine::VariantAccess;

	// The id is kept beside the pointer because a pointer alone cannot show whether its object has
	// been freed.
	struct ObjectData {
		Object *pointer;
		uint64_t id;
	};

	union Data {
		bool boolean;
		int64_t integer;
		double real;
		void *pointer;
		ObjectData object;
		alignas(8) uint8_t bytes[16];
	};

	/// Types whose value is more than its sixteen bytes: a counted or an owned thing behind a pointer.
	static constexpr uint64_t COUNTED_TYPES = uint64_t(1) << STRING | uint64_t(1) << TRANSFORM2D | uint64_t(1) << AABB |
			uint64_t(1) << BASIS | uint64_t(1) << TRANSFORM3D | uint64_t(1) << PROJECTION | uint64_t(1) << NODE_PATH |
			uint64_t(1) << OBJECT | uint64_t(1) << CALLABLE | uint64_t(1) << DICTIONARY | uint64_t(1) << ARRAY |
			((uint64_t(1) << VARIANT_MAX) - (uint64_t(1) << PACKED_BYTE_ARRAY));
	// Shifts the bit for the type down to the lowest place and tests it. STRING is 4 and bit 4 is
	// set, so it needs copy_from and release; INT is 2 and bit 2 is clear, so its bytes are the
	// whole value.
	static constexpr bool holds_more(Type p_type) { return (COUNTED_TYPES >> p_type) & 1; }

	Type type = NIL;
	// Zeroes all sixteen bytes through the widest member. A constructor that then sets only a
	// smaller one, such as boolean, starts from known bytes.
	Data data = {.bytes = {}};

	// Exchanges tag and bytes without copy_from or release: each value still has one holder
	// afterwards.
	void swap(Variant &p_other) noexcept {
		std::swap(type, p_other.type);
		std::swap(data, p_other.data);
	}
	// Callers test holds_more first and then retag or discard this value, so it must not run twice
	// for one value.
	void release();
	void copy_from(const Variant &p_other);
};

/// Fills a format text with values, as the engine's `%` operator does.
String vformat_values(const String &p_format, const Variant *p_values, int p_count);

template <typename... VarArgs>
String vformat(const String &p_text, const VarArgs... p_args) {
	// The extra NIL at the end keeps the array from being empty when no values are given, and the
	// count leaves it out. vformat("%d/%d", 3, 10) makes {3, 10, NIL} and passes 2.
	const Variant values[sizeof...(p_args) + 1] = {Variant(p_args)..., Variant()};
	return vformat_values(p_text, values, (int)sizeof...(p_args));
}

} // namespace godot

#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/callable.hpp>
#include <godot_cpp/variant/dictionary.hpp>
#include <godot_cpp/variant/packed_arrays.hpp>
#include <godot_cpp/variant/signal.hpp>
