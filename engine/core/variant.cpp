// What a Variant holds and turns into: copies, conversions, text, hashes.
#include "core/containers.hpp"

#include <godot_cpp/classes/ref_counted.hpp>

#include <cmath>

using namespace godot;
using engine::PackedHolder;
using engine::VariantAccess;

namespace {

/// Calls back with the C++ type of each kind of packed array.
template <typename F>
bool with_packed(Variant::Type p_type, F &&p_call) {
	// The null pointer carries nothing but its type: a caller's `[&]<typename T>(T *)` deduces T
	// from it and must not follow it. The body is compiled for each of the ten array types, so it
	// has to make sense for all of them. Any other type runs nothing and gives false, which lets
	// callers use this as the last resort of a switch.
	switch (p_type) {
		case Variant::PACKED_BYTE_ARRAY: p_call((PackedByteArray *)nullptr); return true;
		case Variant::PACKED_INT32_ARRAY: p_call((PackedInt32Array *)nullptr); return true;
		case Variant::PACKED_INT64_ARRAY: p_call((PackedInt64Array *)nullptr); return true;
		case Variant::PACKED_FLOAT32_ARRAY: p_call((PackedFloat32Array *)nullptr); return true;
		case Variant::PACKED_FLOAT64_ARRAY: p_call((PackedFloat64Array *)nullptr); return true;
		case Variant::PACKED_STRING_ARRAY: p_call((PackedStringArray *)nullptr); return true;
		case Variant::PACKED_VECTOR2_ARRAY: p_call((PackedVector2Array *)nullptr); return true;
		case Variant::PACKED_VECTOR3_ARRAY: p_call((PackedVector3Array *)nullptr); return true;
		case Variant::PACKED_COLOR_ARRAY: p_call((PackedColorArray *)nullptr); return true;
		case Variant::PACKED_VECTOR4_ARRAY: p_call((PackedVector4Array *)nullptr); return true;
		default: return false;
	}
}

// Gives up one Variant's share of a packed array. fetch_sub returns the count from before, so
// whoever sees 1 held the last share and deletes the holder.
template <typename T>
void drop_holder(void *p_pointer) {
	PackedHolder<T> *holder = static_cast<PackedHolder<T> *>(p_pointer);
	if (holder->handles.fetch_sub(1) == 1) {
		delete holder;
	}
}

/// The whole number in a float, kept in range; not-a-number is 0.
int64_t whole(double p_value) {
	// Casting not-a-number to an integer is undefined in C++, so it is caught before the cast
	// below.
	if (std::isnan(p_value)) {
		return 0;
	}
	// As a double this limit rounds up to 2^63, one more than int64_t can hold, so the comparison
	// must include equality. The next smaller double is 2^63 - 1024, which casts without trouble.
	if (p_value >= 9223372036854775807.0) {
		return INT64_MAX;
	}
	// The cast cuts towards zero: 2.7 becomes 2 and -2.7 becomes -2.
	return p_value <= -9223372036854775808.0 ? INT64_MIN : (int64_t)p_value;
}

// Folds one more value into a running hash. The result depends on the order of the calls, so [1,
// 2] and [2, 1] come out different.
uint32_t mix(uint32_t p_hash, uint64_t p_value) {
	uint64_t h = (p_hash ^ p_value) * 0x9E3779B97F4A7C15ull;
	h ^= h >> 32;
	// The shift binds tighter than the xor: this is the product xor (h >> 16), of which the lower
	// 32 bits are kept.
	return (uint32_t)(h * 0xD6E8FEB8u ^ h >> 16);
}

// Numbers that count as the same key must hash alike. 0.0 and -0.0 compare equal but differ in
// their bits, and not-a-number has many bit patterns, so these all go in as zero bits. That 0 and
// not-a-number then share a hash is only a collision, which hash_compare resolves.
uint32_t hash_real(double p_value) {
	uint64_t bits = 0;
	if (p_value != 0 && !std::isnan(p_value)) {
		std::memcpy(&bits, &p_value, sizeof(bits));
	}
	return mix(3, bits);
}

// Reads a value as a plain row of 32-bit floats, so T may hold nothing else and no padding: a
// Vector2 gives two rounds, a Transform3D twelve. Each part goes through hash_real, which makes
// Vector2(0, -0.0) hash like Vector2(0, 0).
template <typename T>
uint32_t hash_reals(const T &p_value) {
	const float *part = reinterpret_cast<const float *>(&p_value);
	uint32_t hash = 7;
	for (size_t i = 0; i < sizeof(T) / sizeof(float); i++) {
		hash = mix(hash, hash_real(part[i]));
	}
	return hash;
}

// The same for types made of 32-bit integers. It starts from another number than hash_reals, so
// that Vector2(0, 0) and Vector2i(0, 0) don't begin alike.
template <typename T>
uint32_t hash_whole(const T &p_value) {
	const int32_t *part = reinterpret_cast<const int32_t *>(&p_value);
	uint32_t hash = 11;
	for (size_t i = 0; i < sizeof(T) / sizeof(int32_t); i++) {
		// The cast to uint32_t keeps a negative part from being sign-extended when mix widens it:
		// -1 goes in as 0xFFFFFFFF.
		hash = mix(hash, (uint32_t)part[i]);
	}
	return hash;
}

} // namespace

// Life of what is held.

void Variant::release() {
	// Ends the life of what is held but leaves `type` and `data` as they were, so the caller must
	// overwrite them or be done with the Variant; a second call would free twice. Types without a
	// case, such as numbers, vectors, STRING_NAME and SIGNAL, reach the default, where with_packed
	// does nothing for them. A type that gains something to free needs a case here and in
	// copy_from.
	switch (type) {
		case STRING: VariantAccess::get<String>(*this).~String(); break;
		case NODE_PATH: VariantAccess::get<NodePath>(*this).~NodePath(); break;
		case CALLABLE: VariantAccess::get<Callable>(*this).~Callable(); break;
		case DICTIONARY: VariantAccess::get<Dictionary>(*this).~Dictionary(); break;
		case ARRAY: VariantAccess::get<Array>(*this).~Array(); break;
		case TRANSFORM2D: delete static_cast<Transform2D *>(data.pointer); break;
		case AABB: delete static_cast<godot::AABB *>(data.pointer); break;
		case BASIS: delete static_cast<Basis *>(data.pointer); break;
		case TRANSFORM3D: delete static_cast<Transform3D *>(data.pointer); break;
		case PROJECTION: delete static_cast<Projection *>(data.pointer); break;
		case OBJECT:
			// The id tells whether the object is counted, so the pointer isn't followed for a
			// plain object, which may have been freed long ago. A Variant doesn't own plain
			// objects; of a counted one it holds a reference, and the last to let go deletes it.
			if (ObjectID(data.object.id).is_ref_counted()) {
				RefCounted *counted = static_cast<RefCounted *>(data.object.pointer);
				if (counted->unreference()) {
					memdelete(counted);
				}
			}
			break;
		default: with_packed(type, [&]<typename T>(T *) { drop_holder<T>(data.pointer); }); break;
	}
}

void Variant::copy_from(const Variant &p_other) {
	// The switch looks at this Variant's own `type`, and the object and packed cases at its own
	// `data`. Both must therefore have been taken over from p_other before the call; what happens
	// here is the part that a copy of the raw bytes can't do. Types without a case need no more
	// than those bytes.
	switch (type) {
		case STRING: new (data.bytes) String(VariantAccess::get<String>(p_other)); break;
		case NODE_PATH: new (data.bytes) NodePath(VariantAccess::get<NodePath>(p_other)); break;
		case CALLABLE: new (data.bytes) Callable(VariantAccess::get<Callable>(p_other)); break;
		case DICTIONARY: new (data.bytes) Dictionary(VariantAccess::get<Dictionary>(p_other)); break;
		case ARRAY: new (data.bytes) Array(VariantAccess::get<Array>(p_other)); break;
		// Values on the heap get an allocation for each Variant, because release deletes them
		// without asking whether anyone else points there.
		case TRANSFORM2D: data.pointer = new Transform2D(VariantAccess::get<Transform2D>(p_other)); break;
		case AABB: data.pointer = new godot::AABB(VariantAccess::get<godot::AABB>(p_other)); break;
		case BASIS: data.pointer = new Basis(VariantAccess::get<Basis>(p_other)); break;
		case TRANSFORM3D: data.pointer = new Transform3D(VariantAccess::get<Transform3D>(p_other)); break;
		case PROJECTION: data.pointer = new Projection(VariantAccess::get<Projection>(p_other)); break;
		case OBJECT:
			// Takes the reference that release gives back. A plain object or a null, whose id is
			// 0, has nothing to count.
			if (ObjectID(data.object.id).is_ref_counted()) {
				static_cast<RefCounted *>(data.object.pointer)->reference();
			}
			break;
		default:
			// Packed arrays are shared rather than copied: both Variants now point to one holder,
			// and only the count goes up. Variant::duplicate is the way to a holder of one's own.
			with_packed(type, [&]<typename T>(T *) { static_cast<PackedHolder<T> *>(data.pointer)->handles++; });
			break;
	}
}

// Made from a value.

#define MADE_INLINE(m_type, m_tag)                                                                                     \
	Variant::Variant(const m_type &p_value) : type(m_tag) {                                                            \
		static_assert(sizeof(m_type) <= 16);                                                                           \
		new (data.bytes) m_type(p_value);                                                                              \
	}
// For types of more than 16 bytes, which don't fit into the Variant: a Transform2D is six floats,
// 24 bytes. Each type made this way needs its `delete` in release and its `new` in copy_from.
#define MADE_ON_HEAP(m_type, m_tag)                                                                                    \
	Variant::Variant(const m_type &p_value) : type(m_tag) { data.pointer = new m_type(p_value); }
// Puts the array into a new holder, so two Variants made from the same array don't share one; only
// copies of a Variant do.
#define MADE_PACKED(m_type, m_tag)                                                                                     \
	Variant::Variant(const m_type &p_value) : type(m_tag) {                                                            \
		PackedHolder<m_type> *holder = new PackedHolder<m_type>;                                                       \
		holder->list = p_value;                                                                                        \
		data.pointer = holder;                                                                                         \
	}

// Which macro a type uses has to agree with release and copy_from: the first builds the value
// inside `data.bytes`, the others store a pointer in `data.pointer`. Moving a type from one to
// another means changing its cases there as well.
MADE_INLINE(String, STRING)
MADE_INLINE(Vector2, VECTOR2)
MADE_INLINE(Vector2i, VECTOR2I)
MADE_INLINE(Rect2, RECT2)
MADE_INLINE(Rect2i, RECT2I)
MADE_INLINE(Vector3, VECTOR3)
MADE_INLINE(Vector3i, VECTOR3I)
MADE_ON_HEAP(Transform2D, TRANSFORM2D)
MADE_INLINE(Vector4, VECTOR4)
MADE_INLINE(Vector4i, VECTOR4I)
MADE_INLINE(Plane, PLANE)
MADE_INLINE(Quaternion, QUATERNION)
MADE_ON_HEAP(godot::AABB, AABB)
MADE_ON_HEAP(Basis, BASIS)
MADE_ON_HEAP(Transform3D, TRANSFORM3D)
MADE_ON_HEAP(Projection, PROJECTION)
MADE_INLINE(Color, COLOR)
MADE_INLINE(StringName, STRING_NAME)
MADE_INLINE(NodePath, NODE_PATH)
MADE_INLINE(godot::RID, RID)
MADE_INLINE(Callable, CALLABLE)
MADE_INLINE(Signal, SIGNAL)
MADE_INLINE(Dictionary, DICTIONARY)
MADE_INLINE(Array, ARRAY)
MADE_PACKED(PackedByteArray, PACKED_BYTE_ARRAY)
MADE_PACKED(PackedInt32Array, PACKED_INT32_ARRAY)
MADE_PACKED(PackedInt64Array, PACKED_INT64_ARRAY)
MADE_PACKED(PackedFloat32Array, PACKED_FLOAT32_ARRAY)
MADE_PACKED(PackedFloat64Array, PACKED_FLOAT64_ARRAY)
MADE_PACKED(PackedStringArray, PACKED_STRING_ARRAY)
MADE_PACKED(PackedVector2Array, PACKED_VECTOR2_ARRAY)
MADE_PACKED(PackedVector3Array, PACKED_VECTOR3_ARRAY)
MADE_PACKED(PackedColorArray, PACKED_COLOR_ARRAY)
MADE_PACKED(PackedVector4Array, PACKED_VECTOR4_ARRAY)

Variant::Variant(const char *const p_value) : Variant(String::utf8(p_value)) {}
Variant::Variant(const char32_t *p_value) : Variant(String(p_value)) {}
// An id is kept as an INT, not as an OBJECT. The casts keep its bits, and the ObjectID operator
// below reads it back from the number.
Variant::Variant(const ObjectID &p_value) : Variant((int64_t)(uint64_t)p_value) {}

// Notes the object's id next to its pointer, since the id can still be asked about once the object
// is gone.
Variant::Variant(const Object *p_value) : type(OBJECT) {
	Object *object = const_cast<Object *>(p_value);
	data.object = {object, object ? object->get_instance_id() : 0};
	// A counted object has to grant a reference before it may be held. If it refuses, the Variant
	// becomes a null OBJECT with id 0, so that release won't give back a reference that was never
	// taken.
	if (ObjectID(data.object.id).is_ref_counted() && !static_cast<RefCounted *>(object)->init_ref()) {
		data.object = {nullptr, 0};
	}
}

Object *Variant::get_validated_object() const {
	// Looks the object up by its id and never follows the stored pointer, which may dangle. Null
	// comes back for other types, for a null object and for one that has been freed.
	return type == OBJECT && data.object.id ? ObjectDB::get_instance(data.object.id) : nullptr;
}

// Turned into a value of another type.

Variant::operator bool() const { return booleanize(); }

// Floats go through whole, so they are cut towards zero and kept in range; texts are parsed. What
// has no number in it, such as a vector or an object, gives 0 without an error.
Variant::operator int64_t() const {
	switch (type) {
		case BOOL: return data.boolean;
		case INT: return data.integer;
		case FLOAT: return whole(data.real);
		case STRING: return VariantAccess::get<String>(*this).to_int();
		case STRING_NAME: return String(VariantAccess::get<StringName>(*this)).to_int();
		default: return 0;
	}
}
// The narrower integers take the lower bits of the 64-bit result and don't clamp: 300 becomes 44
// as uint8_t, and -1 becomes 4294967295 as uint32_t.
Variant::operator int32_t() const { return (int32_t) operator int64_t(); }
Variant::operator int16_t() const { return (int16_t) operator int64_t(); }
Variant::operator int8_t() const { return (int8_t) operator int64_t(); }
Variant::operator uint64_t() const { return (uint64_t) operator int64_t(); }
Variant::operator uint32_t() const { return (uint32_t) operator int64_t(); }
Variant::operator uint16_t() const { return (uint16_t) operator int64_t(); }
Variant::operator uint8_t() const { return (uint8_t) operator int64_t(); }

// An integer beyond 2^53 may be rounded here, as a double can't hold each of them.
Variant::operator double() const {
	switch (type) {
		case BOOL: return data.boolean;
		case INT: return (double)data.integer;
		case FLOAT: return data.real;
		case STRING: return VariantAccess::get<String>(*this).to_float();
		case STRING_NAME: return String(VariantAccess::get<StringName>(*this)).to_float();
		default: return 0;
	}
}
Variant::operator float() const { return (float)operator double(); }

Variant::operator String() const { return stringify(); }

// Only the two kinds of text turn into a name; a number gives an empty one, not its digits. Use
// stringify for those.
Variant::operator StringName() const {
	switch (type) {
		case STRING_NAME: return VariantAccess::get<StringName>(*this);
		case STRING: return VariantAccess::get<String>(*this);
		default: return StringName();
	}
}

Variant::operator NodePath() const {
	switch (type) {
		case NODE_PATH: return VariantAccess::get<NodePath>(*this);
		case STRING: return NodePath(VariantAccess::get<String>(*this));
		case STRING_NAME: return NodePath(String(VariantAccess::get<StringName>(*this)));
		default: return NodePath();
	}
}

// Longer vectors lose their further parts: Vector3(1, 2, 3) gives (1, 2).
Variant::operator Vector2() const {
	switch (type) {
		case VECTOR2: return VariantAccess::get<Vector2>(*this);
		case VECTOR2I: return Vector2(VariantAccess::get<Vector2i>(*this));
		case VECTOR3: {
			const Vector3 &v = VariantAccess::get<Vector3>(*this);
			return Vector2(v.x, v.y);
		}
		case VECTOR3I: {
			const Vector3i &v = VariantAccess::get<Vector3i>(*this);
			return Vector2(v.x, v.y);
		}
		case VECTOR4: {
			const Vector4 &v = VariantAccess::get<Vector4>(*this);
			return Vector2(v.x, v.y);
		}
		default: return Vector2();
	}
}
Variant::operator Vector2i() const {
	if (type == VECTOR2I) {
		return VariantAccess::get<Vector2i>(*this);
	}
	// Other types first become a Vector2 by the operator above, then each part is cut towards
	// zero: Vector2(2.9, -2.9) gives (2, -2).
	const Vector2 v = *this;
	return Vector2i(whole(v.x), whole(v.y));
}
Variant::operator Rect2() const {
	if (type == RECT2) {
		return VariantAccess::get<Rect2>(*this);
	}
	return type == RECT2I ? Rect2(VariantAccess::get<Rect2i>(*this)) : Rect2();
}
Variant::operator Rect2i() const {
	if (type == RECT2I) {
		return VariantAccess::get<Rect2i>(*this);
	}
	return type == RECT2 ? Rect2i(VariantAccess::get<Rect2>(*this)) : Rect2i();
}
// The counterpart of the Vector2 operator: a missing z is 0 and a fourth part is dropped.
Variant::operator Vector3() const {
	switch (type) {
		case VECTOR3: return VariantAccess::get<Vector3>(*this);
		case VECTOR3I: return Vector3(VariantAccess::get<Vector3i>(*this));
		case VECTOR2: {
			const Vector2 &v = VariantAccess::get<Vector2>(*this);
			return Vector3(v.x, v.y, 0);
		}
		case VECTOR2I: {
			const Vector2i &v = VariantAccess::get<Vector2i>(*this);
			return Vector3(v.x, v.y, 0);
		}
		case VECTOR4: {
			const Vector4 &v = VariantAccess::get<Vector4>(*this);
			return Vector3(v.x, v.y, v.z);
		}
		default: return Vector3();
	}
}
Variant::operator Vector3i() const {
	if (type == VECTOR3I) {
		return VariantAccess::get<Vector3i>(*this);
	}
	const Vector3 v = *this;
	return Vector3i(whole(v.x), whole(v.y), whole(v.z));
}
Variant::operator Vector4() const {
	if (type == VECTOR4) {
		return VariantAccess::get<Vector4>(*this);
	}
	if (type == VECTOR4I) {
		return Vector4(VariantAccess::get<Vector4i>(*this));
	}
	// Shorter vectors take the way through Vector3, which fills in z, and get 0 for w: Vector2(1,
	// 2) gives (1, 2, 0, 0).
	const Vector3 v = *this;
	return Vector4(v.x, v.y, v.z, 0);
}
Variant::operator Vector4i() const {
	if (type == VECTOR4I) {
		return VariantAccess::get<Vector4i>(*this);
	}
	const Vector4 v = *this;
	return Vector4i(whole(v.x), whole(v.y), whole(v.z), whole(v.w));
}
Variant::operator Plane() const { return type == PLANE ? VariantAccess::get<Plane>(*this) : Plane(); }
Variant::operator godot::AABB() const { return type == AABB ? VariantAccess::get<godot::AABB>(*this) : godot::AABB(); }
// Only the turning survives: the origin of a Transform3D is dropped. get_quaternion expects a
// basis that is a pure rotation.
Variant::operator Quaternion() const {
	switch (type) {
		case QUATERNION: return VariantAccess::get<Quaternion>(*this);
		case BASIS: return VariantAccess::get<Basis>(*this).get_quaternion();
		case TRANSFORM3D: return VariantAccess::get<Transform3D>(*this).basis.get_quaternion();
		default: return Quaternion();
	}
}
Variant::operator Basis() const {
	switch (type) {
		case BASIS: return VariantAccess::get<Basis>(*this);
		case QUATERNION: return Basis(VariantAccess::get<Quaternion>(*this));
		case TRANSFORM3D: return VariantAccess::get<Transform3D>(*this).basis;
		default: return Basis();
	}
}
// A rotation alone becomes a transform at the origin. Types that don't fit give the default, which
// is the identity and not a transform of zeros.
Variant::operator Transform3D() const {
	switch (type) {
		case TRANSFORM3D: return VariantAccess::get<Transform3D>(*this);
		case BASIS: return Transform3D(VariantAccess::get<Basis>(*this), Vector3());
		case QUATERNION: return Transform3D(Basis(VariantAccess::get<Quaternion>(*this)), Vector3());
		default: return Transform3D();
	}
}
Variant::operator Transform2D() const {
	return type == TRANSFORM2D ? VariantAccess::get<Transform2D>(*this) : Transform2D();
}
Variant::operator Projection() const {
	return type == PROJECTION ? VariantAccess::get<Projection>(*this) : Projection();
}
Variant::operator Color() const {
	switch (type) {
		case COLOR: return VariantAccess::get<Color>(*this);
		case STRING: return Color(VariantAccess::get<String>(*this));
		// The lower 32 bits are read as red, green, blue and alpha, from the highest byte down:
		// 0xFF0000FF is opaque red.
		case INT: return Color::hex((uint32_t)data.integer);
		default: return Color();
	}
}
Variant::operator godot::RID() const {
	if (type == RID) {
		return VariantAccess::get<godot::RID>(*this);
	}
	// An object can stand for its RID if it has a `get_rid` method. The lookup by id comes first,
	// so a freed object gives an empty RID and isn't called.
	Object *object = get_validated_object();
	return object && object->has_method("get_rid") ? object->call("get_rid").operator godot::RID() : godot::RID();
}
Variant::operator ObjectID() const {
	// The id is handed out without a check, so it is still there for a freed object. From other
	// types the number is taken, which undoes the constructor from an ObjectID.
	return type == OBJECT ? ObjectID(data.object.id) : ObjectID((int64_t) operator int64_t());
}
// The binding library hands out the address of a freed object as well, and the game crashes on it.
Variant::operator Object *() const {
	Object *object = get_validated_object();
	// A null object has id 0 and comes back as null in silence, and so does any other type. Only
	// an object that was there once and has been freed is reported.
	ERR_FAIL_COND_V_MSG(!object && type == OBJECT && data.object.id, nullptr,
			"A freed object was taken out of a Variant without get_validated_object().");
	return object;
}
Variant::operator Callable() const { return type == CALLABLE ? VariantAccess::get<Callable>(*this) : Callable(); }
Variant::operator Signal() const { return type == SIGNAL ? VariantAccess::get<Signal>(*this) : Signal(); }
Variant::operator Dictionary() const {
	return type == DICTIONARY ? VariantAccess::get<Dictionary>(*this) : Dictionary();
}

Variant::operator Array() const {
	if (type == ARRAY) {
		return VariantAccess::get<Array>(*this);
	}
	// A packed array is spread out into a new Array, one Variant for each item. For other types
	// with_packed does nothing and the list stays empty.
	Array list;
	with_packed(type, [&]<typename T>(T *) { list = Array(VariantAccess::get<T>(*this)); });
	return list;
}

// An array of the right type is handed out directly. Anything else goes by way of an Array, so a
// PackedInt32Array can become a PackedFloat32Array item by item, while a value that is no list at
// all gives an empty array.
#define TO_PACKED(m_type)                                                                                              \
	Variant::operator m_type() const {                                                                                 \
		if (type == engine::TYPE_OF<m_type>) {                                                                         \
			return VariantAccess::get<m_type>(*this);                                                                  \
		}                                                                                                              \
		return m_type(operator Array());                                                                               \
	}
TO_PACKED(PackedByteArray)
TO_PACKED(PackedInt32Array)
TO_PACKED(PackedInt64Array)
TO_PACKED(PackedFloat32Array)
TO_PACKED(PackedFloat64Array)
TO_PACKED(PackedStringArray)
TO_PACKED(PackedVector2Array)
TO_PACKED(PackedVector3Array)
TO_PACKED(PackedColorArray)
TO_PACKED(PackedVector4Array)

// Truth, text, hash, copies.

bool Variant::booleanize() const {
	// Numbers are true unless they are 0, and things with a length unless they are empty, so the
	// text "false" is true. The mathematical types are compared with their default value, which
	// isn't always made of zeros: an identity Transform3D is false, and so is opaque black, while
	// Color(0, 0, 0, 0) is true.
	switch (type) {
		case NIL: return false;
		case BOOL: return data.boolean;
		case INT: return data.integer != 0;
		case FLOAT: return data.real != 0;
		case STRING: return !VariantAccess::get<String>(*this).is_empty();
		case STRING_NAME: return !VariantAccess::get<StringName>(*this).is_empty();
		case NODE_PATH: return !VariantAccess::get<NodePath>(*this).is_empty();
		case VECTOR2: return VariantAccess::get<Vector2>(*this) != Vector2();
		case VECTOR2I: return VariantAccess::get<Vector2i>(*this) != Vector2i();
		case RECT2: return VariantAccess::get<Rect2>(*this) != Rect2();
		case RECT2I: return VariantAccess::get<Rect2i>(*this) != Rect2i();
		case VECTOR3: return VariantAccess::get<Vector3>(*this) != Vector3();
		case VECTOR3I: return VariantAccess::get<Vector3i>(*this) != Vector3i();
		case VECTOR4: return VariantAccess::get<Vector4>(*this) != Vector4();
		case VECTOR4I: return VariantAccess::get<Vector4i>(*this) != Vector4i();
		case PLANE: return VariantAccess::get<Plane>(*this) != Plane();
		case QUATERNION: return VariantAccess::get<Quaternion>(*this) != Quaternion();
		case TRANSFORM2D: return VariantAccess::get<Transform2D>(*this) != Transform2D();
		case AABB: return VariantAccess::get<godot::AABB>(*this) != godot::AABB();
		case BASIS: return VariantAccess::get<Basis>(*this) != Basis();
		case TRANSFORM3D: return VariantAccess::get<Transform3D>(*this) != Transform3D();
		case PROJECTION: return VariantAccess::get<Projection>(*this) != Projection();
		case COLOR: return VariantAccess::get<Color>(*this) != Color();
		case RID: return VariantAccess::get<godot::RID>(*this).is_valid();
		// A freed object counts as false, just like null.
		case OBJECT: return get_validated_object() != nullptr;
		case CALLABLE: return !VariantAccess::get<Callable>(*this).is_null();
		case SIGNAL: return !VariantAccess::get<Signal>(*this).is_null();
		case DICTIONARY: return !VariantAccess::get<Dictionary>(*this).is_empty();
		case ARRAY: return !VariantAccess::get<Array>(*this).is_empty();
		default: break;
	}
	// What is left are the packed arrays, which are true when they have items.
	bool full = false;
	with_packed(type, [&]<typename T>(T *) { full = !VariantAccess::get<T>(*this).is_empty(); });
	return full;
}

namespace {

// How deep lists and tables may nest in a text or a hash. The outermost is at depth 0, so 101
// levels are walked, and the limit keeps the recursion from exhausting the stack.
constexpr int DEEPEST = 100;
/// Tell the walks of texts and hashes from others.
constexpr char wording = 0;
// Only the addresses of these two are used, so their values carry nothing, but they must stay two
// separate objects.
constexpr char hashing = 0;

// Declared ahead because text_of and the functions for lists and tables call each other.
String text_of(const Variant &p_value, int p_depth);

/// Inside a list or table a text shows its quotation marks, so that it can be told from a number.
String text_inside(const Variant &p_value, int p_depth) {
	// The marks follow the notation of scripts: `"door"` for a text, `&"door"` for a name and
	// `^"door"` for a path. So [1, "1"] shows which item is the number.
	switch (p_value.get_type()) {
		case Variant::STRING: return String("\"") + VariantAccess::get<String>(p_value).c_escape() + "\"";
		case Variant::STRING_NAME: return String("&\"") + String(VariantAccess::get<StringName>(p_value)) + "\"";
		case Variant::NODE_PATH: return String("^\"") + String(VariantAccess::get<NodePath>(p_value)) + "\"";
		default: return text_of(p_value, p_depth);
	}
}

// Serves Array and the packed arrays alike.
template <typename T>
String text_of_list(const T &p_list, int p_depth) {
	// The walk has to stay in scope for the whole loop, since the items are worded inside it. A
	// list that is met again within itself shows as "[...]" instead of recursing without end, and
	// so does one nested too deeply.
	const engine::Walk walk(VariantAccess::identity(p_list), &wording);
	if (p_depth > DEEPEST || walk.goes_round) {
		return "[...]";
	}
	String text = "[";
	for (int64_t i = 0; i < p_list.size(); i++) {
		// Wrapping the item in a Variant lets text_inside see its type, so the texts of a
		// PackedStringArray get their quotation marks too. The comma goes before each item but the
		// first.
		text += (i ? String(", ") : String()) + text_inside(Variant(p_list[i]), p_depth + 1);
	}
	return text + "]";
}

// Built like text_of_list, with each key and value worded one level deeper: a table with one entry
// reads `{ "a": 1 }`.
String text_of_table(const Dictionary &p_table, int p_depth) {
	const engine::Walk walk(VariantAccess::identity(p_table), &wording);
	if (p_depth > DEEPEST || walk.goes_round) {
		return "{ ... }";
	}
	String text = "{ ";
	const Array keys = p_table.keys();
	for (int64_t i = 0; i < keys.size(); i++) {
		text += (i ? String(", ") : String()) + text_inside(keys[i], p_depth + 1) + ": " +
				text_inside(p_table[keys[i]], p_depth + 1);
	}
	return text + " }";
}

String text_of(const Variant &p_value, int p_depth) {
	switch (p_value.get_type()) {
		case Variant::NIL: return "<null>";
		case Variant::BOOL: return p_value.operator bool() ? "true" : "false";
		case Variant::INT: return String::num_int64(p_value);
		// The `true` asks for a trailing ".0", so that 1.0 can be told from the integer 1.
		case Variant::FLOAT: return String::num_real(p_value.operator double(), true);
		// A text on its own comes out bare. Quotation marks are added by text_inside, which
		// handles texts, names and paths itself and sends the rest here.
		case Variant::STRING: return VariantAccess::get<String>(p_value);
		case Variant::VECTOR2: return String(VariantAccess::get<Vector2>(p_value));
		case Variant::VECTOR2I: return String(VariantAccess::get<Vector2i>(p_value));
		case Variant::RECT2: return String(VariantAccess::get<Rect2>(p_value));
		case Variant::RECT2I: return String(VariantAccess::get<Rect2i>(p_value));
		case Variant::VECTOR3: return String(VariantAccess::get<Vector3>(p_value));
		case Variant::VECTOR3I: return String(VariantAccess::get<Vector3i>(p_value));
		case Variant::TRANSFORM2D: return String(VariantAccess::get<Transform2D>(p_value));
		case Variant::VECTOR4: return String(VariantAccess::get<Vector4>(p_value));
		case Variant::VECTOR4I: return String(VariantAccess::get<Vector4i>(p_value));
		case Variant::PLANE: return String(VariantAccess::get<Plane>(p_value));
		case Variant::QUATERNION: return String(VariantAccess::get<Quaternion>(p_value));
		case Variant::AABB: return String(VariantAccess::get<godot::AABB>(p_value));
		case Variant::BASIS: return String(VariantAccess::get<Basis>(p_value));
		case Variant::TRANSFORM3D: return String(VariantAccess::get<Transform3D>(p_value));
		case Variant::PROJECTION: return String(VariantAccess::get<Projection>(p_value));
		case Variant::COLOR: return String(VariantAccess::get<Color>(p_value));
		case Variant::STRING_NAME: return VariantAccess::get<StringName>(p_value);
		case Variant::NODE_PATH: return VariantAccess::get<NodePath>(p_value);
		case Variant::RID: return "RID(" + String::num_int64(VariantAccess::get<RID>(p_value).get_id()) + ")";
		case Variant::CALLABLE: return VariantAccess::text_of(VariantAccess::get<Callable>(p_value));
		case Variant::SIGNAL: return VariantAccess::text_of(VariantAccess::get<Signal>(p_value));
		case Variant::DICTIONARY: return text_of_table(VariantAccess::get<Dictionary>(p_value), p_depth);
		case Variant::ARRAY: return text_of_list(VariantAccess::get<Array>(p_value), p_depth);
		case Variant::OBJECT: {
			// The stored id tells a null, which never had an object, from an object that has been
			// freed. The lookup alone would give null for both.
			if (!VariantAccess::object_id(p_value)) {
				return "<Object#null>";
			}
			Object *object = p_value.get_validated_object();
			return object ? object->to_string() : String("<Freed Object>");
		}
		default: break;
	}
	String text;
	with_packed(
			p_value.get_type(), [&]<typename T>(T *) { text = text_of_list(VariantAccess::get<T>(p_value), p_depth); });
	return text;
}

} // namespace

String Variant::stringify() const { return text_of(*this, 0); }

uint32_t Variant::recursive_hash(int p_recursion_count) const {
	// Anything nested deeper adds the same 0. Values that differ only down there share a hash, and
	// it is left to the comparison to tell them apart.
	if (p_recursion_count > DEEPEST) {
		return 0;
	}
	switch (type) {
		case NIL: return 0;
		case BOOL: return data.boolean ? 1 : 2;
		// The first argument sets the types apart: 1 and 1.0 get different hashes, which fits
		// hash_compare, where they are different keys.
		case INT: return mix(1, (uint64_t)data.integer);
		case FLOAT: return hash_real(data.real);
		// A text and a name of the same letters are the same key.
		case STRING: return VariantAccess::get<String>(*this).hash();
		// Returned unmixed, as for STRING, because any type-dependent mixing would part a text
		// from the name that hash_compare calls equal to it.
		case STRING_NAME: return VariantAccess::get<StringName>(*this).hash();
		case NODE_PATH: return (uint32_t)VariantAccess::get<NodePath>(*this).hash();
		case VECTOR2: return hash_reals(VariantAccess::get<Vector2>(*this));
		case VECTOR2I: return hash_whole(VariantAccess::get<Vector2i>(*this));
		case RECT2: return hash_reals(VariantAccess::get<Rect2>(*this));
		case RECT2I: return hash_whole(VariantAccess::get<Rect2i>(*this));
		case VECTOR3: return hash_reals(VariantAccess::get<Vector3>(*this));
		case VECTOR3I: return hash_whole(VariantAccess::get<Vector3i>(*this));
		case TRANSFORM2D: return hash_reals(VariantAccess::get<Transform2D>(*this));
		case VECTOR4: return hash_reals(VariantAccess::get<Vector4>(*this));
		case VECTOR4I: return hash_whole(VariantAccess::get<Vector4i>(*this));
		case PLANE: return hash_reals(VariantAccess::get<Plane>(*this));
		case QUATERNION: return hash_reals(VariantAccess::get<Quaternion>(*this));
		case AABB: return hash_reals(VariantAccess::get<godot::AABB>(*this));
		case BASIS: return hash_reals(VariantAccess::get<Basis>(*this));
		case TRANSFORM3D: return hash_reals(VariantAccess::get<Transform3D>(*this));
		case PROJECTION: return hash_reals(VariantAccess::get<Projection>(*this));
		case COLOR: return hash_reals(VariantAccess::get<Color>(*this));
		case RID: return mix(5, (uint64_t)VariantAccess::get<godot::RID>(*this).get_id());
		// Uses the id and doesn't touch the object, so the hash of a key stays the same after its
		// object is freed.
		case OBJECT: return mix(13, data.object.id);
		case CALLABLE: return (uint32_t)VariantAccess::get<Callable>(*this).hash();
		case SIGNAL: {
			const Signal &signal = VariantAccess::get<Signal>(*this);
			return mix(signal.get_name().hash(), (uint64_t)signal.get_object_id());
		}
		case DICTIONARY: {
			const Dictionary &table = VariantAccess::get<Dictionary>(*this);
			const Array keys = table.keys();
			// Type and size go in first, so an empty Dictionary and an empty Array differ. This is
			// also the whole hash of a table that is met again within itself.
			uint32_t hash = mix(DICTIONARY, (uint64_t)keys.size());
			const engine::Walk walk(VariantAccess::identity(table), &hashing);
			if (walk.goes_round) {
				return hash;
			}
			for (const Variant &key : keys) {
				hash = mix(hash, key.recursive_hash(p_recursion_count + 1));
				hash = mix(hash, table[key].recursive_hash(p_recursion_count + 1));
			}
			return hash;
		}
		case ARRAY: {
			const Array &list = VariantAccess::get<Array>(*this);
			uint32_t hash = mix(ARRAY, (uint64_t)list.size());
			const engine::Walk walk(VariantAccess::identity(list), &hashing);
			if (walk.goes_round) {
				return hash;
			}
			// Each item is hashed one level deeper and folded in by position.
			for (const Variant &item : list) {
				hash = mix(hash, item.recursive_hash(p_recursion_count + 1));
			}
			return hash;
		}
		default: break;
	}
	// The type goes in first, so empty packed arrays of different types don't all hash alike.
	// Items are wrapped in Variants to reuse the cases above.
	uint32_t hash = mix(17, type);
	with_packed(type, [&]<typename T>(T *) {
		for (const auto &item : VariantAccess::get<T>(*this)) {
			hash = mix(hash, Variant(item).hash());
		}
	});
	return hash;
}

/// Equality of dictionary keys: of one type, or a text and a name with the same letters; not-a-number equals itself.
bool Variant::hash_compare(const Variant &p_variant) const {
	// Must stay in step with recursive_hash: whatever is equal here has to hash alike, or a lookup
	// would miss its key. Types aren't converted, so 1 and 1.0 are two keys.
	if (type != p_variant.type) {
		const bool texts =
				(type == STRING && p_variant.type == STRING_NAME) || (type == STRING_NAME && p_variant.type == STRING);
		return texts && operator String() == p_variant.operator String();
	}
	if (type == STRING_NAME) {
		return VariantAccess::get<StringName>(*this) == VariantAccess::get<StringName>(p_variant);
	}
	if (type == FLOAT) {
		// By the usual rule not-a-number equals nothing, so such a key could be stored but not
		// found again.
		return data.real == p_variant.data.real || (std::isnan(data.real) && std::isnan(p_variant.data.real));
	}
	return *this == p_variant;
}

Variant Variant::duplicate(bool p_deep) const {
	switch (type) {
		case DICTIONARY: return VariantAccess::get<Dictionary>(*this).duplicate(p_deep);
		case ARRAY: return VariantAccess::get<Array>(*this).duplicate(p_deep);
		default: break;
	}
	Variant copy = *this;
	// The plain copy above still shares the holder of a packed array. Making a Variant from the
	// array itself gives the copy a holder of its own. For an object the copy refers to the same
	// object, whatever p_deep says.
	with_packed(type, [&]<typename T>(T *) { copy = Variant(VariantAccess::get<T>(*this)); });
	return copy;
}

// Types.

String Variant::get_type_name(Variant::Type p_type) {
	// Indexed by the type's number, so the order must be that of the Type enum.
	static const char *names[VARIANT_MAX] = {"Nil", "bool", "int", "float", "String", "Vector2", "Vector2i", "Rect2",
			"Rect2i", "Vector3", "Vector3i", "Transform2D", "Vector4", "Vector4i", "Plane", "Quaternion", "AABB",
			"Basis", "Transform3D", "Projection", "Color", "StringName", "NodePath", "RID", "Object", "Callable",
			"Signal", "Dictionary", "Array", "PackedByteArray", "PackedInt32Array", "PackedInt64Array",
			"PackedFloat32Array", "PackedFloat64Array", "PackedStringArray", "PackedVector2Array", "PackedVector3Array",
			"PackedColorArray", "PackedVector4Array"};
	// A number outside the enum gives an empty name instead of reading past the table.
	return p_type >= 0 && p_type < VARIANT_MAX ? names[p_type] : "";
}

bool Variant::can_convert_strict(Variant::Type p_from, Variant::Type p_to) {
	// Anything may go where NIL is asked for. The other way round, below, NIL fits only an OBJECT,
	// as a null.
	if (p_from == p_to || p_to == NIL) {
		return true;
	}
	if (p_from == NIL) {
		return p_to == OBJECT;
	}
	// Tells whether the source type is in the list given for a target. The switch is thus read by
	// target: each case names the types that it accepts besides itself.
	const auto among = [p_from](std::initializer_list<Type> p_types) {
		for (Type type : p_types) {
			if (type == p_from) {
				return true;
			}
		}
		return false;
	};
	switch (p_to) {
		case BOOL: return among({INT, FLOAT});
		case INT: return among({BOOL, FLOAT});
		case FLOAT: return among({BOOL, INT});
		case STRING: return among({NODE_PATH, STRING_NAME});
		case VECTOR2: return among({VECTOR2I});
		case VECTOR2I: return among({VECTOR2});
		case RECT2: return among({RECT2I});
		case RECT2I: return among({RECT2});
		case VECTOR3: return among({VECTOR3I});
		case VECTOR3I: return among({VECTOR3});
		case VECTOR4: return among({VECTOR4I});
		case VECTOR4I: return among({VECTOR4});
		case QUATERNION: return among({BASIS});
		case BASIS: return among({QUATERNION});
		case TRANSFORM3D: return among({QUATERNION, BASIS});
		case COLOR: return among({STRING, INT});
		case RID: return among({OBJECT});
		case STRING_NAME: return among({STRING});
		case NODE_PATH: return among({STRING});
		// Relies on the packed arrays being the last types in the enum, so that a single
		// comparison covers them.
		case ARRAY: return p_from >= PACKED_BYTE_ARRAY;
		// A packed array accepts an Array but no other packed array, although the conversion
		// operators would manage that by way of an Array. Targets without a case, such as PLANE or
		// CALLABLE, accept only themselves.
		default: return p_to >= PACKED_BYTE_ARRAY && p_from == ARRAY;
	}
}

bool Variant::can_convert(Variant::Type p_from, Variant::Type p_to) {
	// Everything strict is allowed here too; the switch below only adds looser conversions.
	if (can_convert_strict(p_from, p_to)) {
		return true;
	}
	const auto vector = [](Type p_type) {
		return p_type == VECTOR2 || p_type == VECTOR2I || p_type == VECTOR3 || p_type == VECTOR3I ||
				p_type == VECTOR4 || p_type == VECTOR4I;
	};
	switch (p_to) {
		case BOOL:
		case INT:
		// Allows a text to be parsed as a number, or as a bool through its text, which the strict
		// rules refuse.
		case FLOAT: return p_from == STRING;
		// Nearly everything can be worded. Null and objects are kept out, although stringify has a
		// text for them as well.
		case STRING: return p_from != OBJECT && p_from != NIL;
		default: return vector(p_from) && vector(p_to);
	}
}
