// The operators of scripts over any two values.
//
// Numbers come first, since nearly all script arithmetic is on them. Every other pair goes through one template that
// asks the C++ types themselves what they can do.
#include "core/text/format.hpp"
#include "core/variant_access.hpp"

#include <cmath>

using namespace godot;
using engine::VariantAccess;

namespace {

using Op = Variant::Operator;

// Works out one script operator on two values. Variant::evaluate takes pairs of whole numbers
// first, then the logical, membership and one-sided operators, and then picks a helper by the
// types of the pair. A helper writes its answer to r and returns whether the operator applies,
// which evaluate hands on as r_valid. For mixed engine types, on_others unpacks the left value,
// with_second the right one, and combine does the work. The comparison operators of Variant at the
// end call evaluate in turn, but only for values of the same type.
bool is_number(Variant::Type p_type) { return p_type == Variant::INT || p_type == Variant::FLOAT; }
bool is_text(Variant::Type p_type) { return p_type == Variant::STRING || p_type == Variant::STRING_NAME; }

// Squares the base once per bit of the exponent and multiplies in the squares whose bit is set.
// For 3 to the power 5, bits 101, the result goes 3, then 3 * 81 = 243. An exponent of 0 gives 1.
// The exponent must not be negative, since the cast would make it huge; on_whole sees to that.
int64_t whole_power(int64_t p_base, int64_t p_exponent) {
	uint64_t result = 1;
	uint64_t base = (uint64_t)p_base;
	for (uint64_t left = (uint64_t)p_exponent; left; left >>= 1, base *= base) {
		if (left & 1) {
			result *= base;
		}
	}
	return (int64_t)result;
}

// False comes in two kinds: a division by zero or a bad shift leaves a message in r, while an
// operator that isn't listed leaves r untouched.
bool on_whole(Op p_op, int64_t a, int64_t b, Variant &r) {
	// Overflow wraps round, as in the engine.
	const uint64_t ua = (uint64_t)a;
	const uint64_t ub = (uint64_t)b;
	switch (p_op) {
		case Variant::OP_EQUAL: r = a == b; return true;
		case Variant::OP_NOT_EQUAL: r = a != b; return true;
		case Variant::OP_LESS: r = a < b; return true;
		case Variant::OP_LESS_EQUAL: r = a <= b; return true;
		case Variant::OP_GREATER: r = a > b; return true;
		case Variant::OP_GREATER_EQUAL: r = a >= b; return true;
		// Signed overflow is undefined in C++, so these three work on the unsigned copies. The
		// highest number plus 1 comes back as the lowest.
		case Variant::OP_ADD: r = (int64_t)(ua + ub); return true;
		case Variant::OP_SUBTRACT: r = (int64_t)(ua - ub); return true;
		case Variant::OP_MULTIPLY: r = (int64_t)(ua * ub); return true;
		case Variant::OP_DIVIDE:
			if (b == 0) {
				r = "Division by zero error";
				return false;
			}
			// The lowest number has no positive counterpart in 64 bits, so dividing it by -1 can't
			// go through the plain division. Subtracting from zero wraps it back to itself. Other
			// quotients are cut towards zero: -7 / 2 is -3.
			r = b == -1 ? (int64_t)(0 - ua) : a / b;
			return true;
		case Variant::OP_MODULE:
			if (b == 0) {
				r = "Modulo by zero error";
				return false;
			}
			// Any number divides by -1 without a rest, so 0 is given without asking the machine.
			// Otherwise the rest takes the sign of a: -7 % 2 is -1.
			r = b == -1 ? 0 : a % b;
			return true;
		// A negative exponent goes through real numbers and loses its fraction: 2 to the power -1
		// is 0.5 and becomes 0.
		case Variant::OP_POWER: r = b < 0 ? (int64_t)std::pow((double)a, (double)b) : whole_power(a, b); return true;
		case Variant::OP_SHIFT_LEFT:
		case Variant::OP_SHIFT_RIGHT:
			// C++ leaves shifts by 64 or more undefined, so 63 is the most. Zero is allowed on
			// both sides. A left shift may still reach the sign bit: 1 << 63 is the lowest number.
			if (a < 0 || b < 0 || b > 63) {
				r = "Invalid operands for bit shifting. Only positive operands are supported.";
				return false;
			}
			r = p_op == Variant::OP_SHIFT_LEFT ? (int64_t)(ua << b) : a >> b;
			return true;
		case Variant::OP_BIT_AND: r = a & b; return true;
		case Variant::OP_BIT_OR: r = a | b; return true;
		case Variant::OP_BIT_XOR: r = a ^ b; return true;
		default: return false;
	}
}

// Dividing by zero is no fault here, unlike in on_whole: it gives infinity or NaN. Modulo, shifts
// and bit operators don't apply to real numbers and end in false.
bool on_real(Op p_op, double a, double b, Variant &r) {
	switch (p_op) {
		case Variant::OP_EQUAL: r = a == b; return true;
		case Variant::OP_NOT_EQUAL: r = a != b; return true;
		case Variant::OP_LESS: r = a < b; return true;
		case Variant::OP_LESS_EQUAL: r = a <= b; return true;
		case Variant::OP_GREATER: r = a > b; return true;
		case Variant::OP_GREATER_EQUAL: r = a >= b; return true;
		case Variant::OP_ADD: r = a + b; return true;
		case Variant::OP_SUBTRACT: r = a - b; return true;
		case Variant::OP_MULTIPLY: r = a * b; return true;
		case Variant::OP_DIVIDE: r = a / b; return true;
		case Variant::OP_POWER: r = std::pow(a, b); return true;
		default: return false;
	}
}

// Each requires asks whether the expression compiles for A and B. If it doesn't, if constexpr
// drops the branch, so a pair without the operator still builds and returns false with r
// untouched.
template <typename A, typename B>
bool combine(Op p_op, const A &a, const B &b, Variant &r) {
	switch (p_op) {
		case Variant::OP_EQUAL:
			if constexpr (requires { bool(a == b); }) {
				r = bool(a == b);
				return true;
			}
			return false;
		case Variant::OP_NOT_EQUAL:
			// Built from == alone, so the two can't contradict each other and a type needs no !=
			// of its own.
			if constexpr (requires { bool(a == b); }) {
				r = !bool(a == b);
				return true;
			}
			return false;
		case Variant::OP_LESS:
		case Variant::OP_GREATER:
			// Order is only defined between values of one type. Both directions use <, with the
			// sides swapped for the greater one.
			if constexpr (std::is_same_v<A, B> && requires { bool(a < b); }) {
				r = p_op == Variant::OP_LESS ? bool(a < b) : bool(b < a);
				return true;
			}
			return false;
		case Variant::OP_LESS_EQUAL:
		case Variant::OP_GREATER_EQUAL:
			if constexpr (std::is_same_v<A, B> && requires { bool(a < b); }) {
				// a <= b is taken as "b is not less than a", so < is again all that a type has to
				// offer.
				r = p_op == Variant::OP_LESS_EQUAL ? !bool(b < a) : !bool(a < b);
				return true;
			}
			return false;
		case Variant::OP_ADD:
			if constexpr (requires { Variant(a + b); }) {
				r = Variant(a + b);
				return true;
			}
			return false;
		case Variant::OP_SUBTRACT:
			if constexpr (requires { Variant(a - b); }) {
				r = Variant(a - b);
				return true;
			}
			return false;
		case Variant::OP_MULTIPLY:
			// The order of these tries matters. A product of the types' own comes first. Failing
			// that, a transform on the left moves b forwards, and a transform on the right applies
			// its inverse to a.
			if constexpr (requires { Variant(a * b); }) {
				r = Variant(a * b);
				return true;
			} else if constexpr (requires { Variant(a.xform(b)); }) {
				r = Variant(a.xform(b));
				return true;
			} else if constexpr (requires { Variant(b.xform_inv(a)); }) {
				r = Variant(b.xform_inv(a));
				return true;
			}
			return false;
		case Variant::OP_DIVIDE:
			if constexpr (requires { Variant(a / b); }) {
				r = Variant(a / b);
				return true;
			}
			return false;
		case Variant::OP_MODULE:
			if constexpr (requires { Variant(a % b); }) {
				r = Variant(a % b);
				return true;
			}
			return false;
		default: return false;
	}
}

// Finds the type of B that p_b really holds and hands both values to combine. When p_b holds none
// of the listed types, the answer is false, so the list at each call is the full set of right
// sides allowed.
template <typename A, typename... B>
bool with_second(Op p_op, const A &a, const Variant &p_b, Variant &r) {
	bool valid = false;
	// The type is checked before the value is read as B. The "true" after the attempt ends the
	// search at the first match, even when combine refuses the operator.
	const auto attempt = [&]<typename T>(const T &b) { valid = combine(p_op, a, b, r); };
	(void)((p_b.get_type() == engine::TYPE_OF<B> && (attempt(VariantAccess::get<B>(p_b)), true)) || ...);
	return valid;
}

/// A vector of whole numbers with another or with a number. The machine itself traps divisions by zero and of the lowest
/// number by -1, so they go part by part.
template <typename V>
bool with_whole_vector(Op p_op, const V &a, const Variant &p_b, Variant &r) {
	const bool by_number = p_b.get_type() == Variant::INT;
	const bool divides = p_op == Variant::OP_DIVIDE || p_op == Variant::OP_MODULE;
	// Everything but a division goes the common way. So does a division by some other type, which
	// with_second then turns down because it isn't in the list.
	if (!divides || !(by_number || p_b.get_type() == engine::TYPE_OF<V>)) {
		return with_second<V, V, int64_t>(p_op, a, p_b, r);
	}
	V result;
	for (int i = 0; i < V::AXIS_COUNT; i++) {
		Variant part;
		if (!on_whole(p_op, a[i], by_number ? (int32_t)(int64_t)p_b : VariantAccess::get<V>(p_b)[i], part)) {
			// The first part that fails ends the whole division, and its message becomes the
			// result: Vector2i(4, 6) / Vector2i(2, 0) gives the text about division by zero.
			r = part;
			return false;
		}
		// on_whole reckons in 64 bits, so -2147483648 / -1 is 2147483648 there, and the cut to 32
		// bits wraps it back to -2147483648.
		result[i] = (int32_t)(int64_t)part;
	}
	r = result;
	return true;
}

// Both values must hold a T, as neither is checked here; on_others compares the types first.
// Adding joins the arrays, and there is no order between them.
template <typename T>
bool with_packed(Op p_op, const Variant &p_a, const Variant &p_b, Variant &r) {
	const T &a = VariantAccess::get<T>(p_a);
	const T &b = VariantAccess::get<T>(p_b);
	switch (p_op) {
		case Variant::OP_EQUAL: r = a == b; return true;
		case Variant::OP_NOT_EQUAL: r = a != b; return true;
		case Variant::OP_ADD: r = a + b; return true;
		default: return false;
	}
}

/// A vector of whole numbers as one of real numbers; null for everything else.
Variant whole_to_real(const Variant &p_value) {
	switch (p_value.get_type()) {
		case Variant::VECTOR2I: return p_value.operator Vector2();
		case Variant::VECTOR3I: return p_value.operator Vector3();
		case Variant::VECTOR4I: return p_value.operator Vector4();
		default: return Variant();
	}
}

// The switch goes by the left type; in each call the first type is that of a and the rest are
// those b may have. Pairs of numbers or texts and pairs with null never get here from evaluate.
bool on_others(Op p_op, const Variant &a, const Variant &b, Variant &r) {
	// A real number makes a vector of whole ones real too: Vector2i(1, 3) * 0.5 is Vector2(0.5, 1.5).
	if (a.get_type() == Variant::FLOAT || b.get_type() == Variant::FLOAT) {
		const Variant real = whole_to_real(a.get_type() == Variant::FLOAT ? b : a);
		if (real.get_type() != Variant::NIL) {
			// Calls itself with the sides kept in place, which matters for subtraction and
			// division. It goes only one level deep, since the vector is real by then and
			// whole_to_real gives null for it.
			return a.get_type() == Variant::FLOAT ? on_others(p_op, a, real, r) : on_others(p_op, real, b, r);
		}
	}
	switch (a.get_type()) {
		case Variant::BOOL:
			// Two truth values can only be compared, as 0 and 1, so false < true. The limit works
			// because the comparisons come first among the operators.
			return b.get_type() == Variant::BOOL && p_op <= Variant::OP_GREATER_EQUAL &&
					on_whole(p_op, a.operator int64_t(), b.operator int64_t(), r);
		case Variant::INT:
			return with_second<int64_t, Vector2, Vector2i, Vector3, Vector3i, Vector4, Vector4i, Quaternion, Color>(
					p_op, a.operator int64_t(), b, r);
		case Variant::FLOAT:
			// No vectors of whole numbers are listed, since the step at the top has already made
			// them real.
			return with_second<double, Vector2, Vector3, Vector4, Quaternion, Color>(p_op, a.operator double(), b, r);
		case Variant::VECTOR2:
			return with_second<Vector2, Vector2, double, int64_t, Transform2D>(
					p_op, VariantAccess::get<Vector2>(a), b, r);
		case Variant::VECTOR2I: return with_whole_vector(p_op, VariantAccess::get<Vector2i>(a), b, r);
		case Variant::RECT2: return with_second<Rect2, Rect2, Transform2D>(p_op, VariantAccess::get<Rect2>(a), b, r);
		case Variant::RECT2I: return with_second<Rect2i, Rect2i>(p_op, VariantAccess::get<Rect2i>(a), b, r);
		case Variant::VECTOR3:
			return with_second<Vector3, Vector3, double, int64_t, Basis, Quaternion, Transform3D>(
					p_op, VariantAccess::get<Vector3>(a), b, r);
		case Variant::VECTOR3I: return with_whole_vector(p_op, VariantAccess::get<Vector3i>(a), b, r);
		case Variant::TRANSFORM2D:
			return with_second<Transform2D, Transform2D, Vector2, Rect2, PackedVector2Array, double, int64_t>(
					p_op, VariantAccess::get<Transform2D>(a), b, r);
		case Variant::VECTOR4:
			return with_second<Vector4, Vector4, double, int64_t>(p_op, VariantAccess::get<Vector4>(a), b, r);
		case Variant::VECTOR4I: return with_whole_vector(p_op, VariantAccess::get<Vector4i>(a), b, r);
		case Variant::PLANE: return with_second<Plane, Plane>(p_op, VariantAccess::get<Plane>(a), b, r);
		case Variant::QUATERNION:
			return with_second<Quaternion, Quaternion, Vector3, double, int64_t>(
					p_op, VariantAccess::get<Quaternion>(a), b, r);
		case Variant::AABB: return with_second<AABB, AABB>(p_op, VariantAccess::get<AABB>(a), b, r);
		case Variant::BASIS:
			return with_second<Basis, Basis, Vector3, double, int64_t>(p_op, VariantAccess::get<Basis>(a), b, r);
		case Variant::TRANSFORM3D:
			return with_second<Transform3D, Transform3D, Vector3, AABB, Plane, PackedVector3Array, double, int64_t>(
					p_op, VariantAccess::get<Transform3D>(a), b, r);
		case Variant::PROJECTION:
			return with_second<Projection, Projection, Vector4>(p_op, VariantAccess::get<Projection>(a), b, r);
		case Variant::COLOR:
			return with_second<Color, Color, double, int64_t>(p_op, VariantAccess::get<Color>(a), b, r);
		case Variant::NODE_PATH: return with_second<NodePath, NodePath>(p_op, VariantAccess::get<NodePath>(a), b, r);
		case Variant::RID: return with_second<RID, RID>(p_op, VariantAccess::get<RID>(a), b, r);
		case Variant::CALLABLE: return with_second<Callable, Callable>(p_op, VariantAccess::get<Callable>(a), b, r);
		case Variant::SIGNAL: return with_second<Signal, Signal>(p_op, VariantAccess::get<Signal>(a), b, r);
		case Variant::DICTIONARY:
			return with_second<Dictionary, Dictionary>(p_op, VariantAccess::get<Dictionary>(a), b, r);
		case Variant::ARRAY: return with_second<Array, Array>(p_op, VariantAccess::get<Array>(a), b, r);
		default: break;
	}
	// The two packed arrays that a transform can move must come before the check for equal types,
	// which would turn them away. The product ends in xform_inv.
	if (a.get_type() == Variant::PACKED_VECTOR2_ARRAY && b.get_type() == Variant::TRANSFORM2D) {
		return with_second<PackedVector2Array, Transform2D>(p_op, VariantAccess::get<PackedVector2Array>(a), b, r);
	}
	if (a.get_type() == Variant::PACKED_VECTOR3_ARRAY && b.get_type() == Variant::TRANSFORM3D) {
		return with_second<PackedVector3Array, Transform3D>(p_op, VariantAccess::get<PackedVector3Array>(a), b, r);
	}
	// Guards the calls below, as with_packed reads both sides as the type of a. A text beside
	// something that isn't one also ends here.
	if (a.get_type() != b.get_type()) {
		return false;
	}
	switch (a.get_type()) {
		case Variant::PACKED_BYTE_ARRAY: return with_packed<PackedByteArray>(p_op, a, b, r);
		case Variant::PACKED_INT32_ARRAY: return with_packed<PackedInt32Array>(p_op, a, b, r);
		case Variant::PACKED_INT64_ARRAY: return with_packed<PackedInt64Array>(p_op, a, b, r);
		case Variant::PACKED_FLOAT32_ARRAY: return with_packed<PackedFloat32Array>(p_op, a, b, r);
		case Variant::PACKED_FLOAT64_ARRAY: return with_packed<PackedFloat64Array>(p_op, a, b, r);
		case Variant::PACKED_STRING_ARRAY: return with_packed<PackedStringArray>(p_op, a, b, r);
		case Variant::PACKED_VECTOR2_ARRAY: return with_packed<PackedVector2Array>(p_op, a, b, r);
		case Variant::PACKED_VECTOR3_ARRAY: return with_packed<PackedVector3Array>(p_op, a, b, r);
		case Variant::PACKED_COLOR_ARRAY: return with_packed<PackedColorArray>(p_op, a, b, r);
		case Variant::PACKED_VECTOR4_ARRAY: return with_packed<PackedVector4Array>(p_op, a, b, r);
		default: return false;
	}
}

// Two names are tested for equality as names, without making strings. Everything else, such as a
// name with a string or any ordering, goes by the letters.
bool on_texts(Op p_op, const Variant &a, const Variant &b, Variant &r) {
	const bool names = a.get_type() == Variant::STRING_NAME && b.get_type() == Variant::STRING_NAME;
	if (names && p_op <= Variant::OP_NOT_EQUAL) {
		// The outer comparison turns the answer round for the unequal operator: equal names give
		// true == false, which is false.
		r = (VariantAccess::get<StringName>(a) == VariantAccess::get<StringName>(b)) == (p_op == Variant::OP_EQUAL);
		return true;
	}
	return combine(p_op, String(a), String(b), r);
}

bool on_objects(Op p_op, const Variant &a, const Variant &b, Variant &r) {
	if (p_op != Variant::OP_EQUAL && p_op != Variant::OP_NOT_EQUAL) {
		return false;
	}
	const bool nothing = a.get_type() == Variant::NIL || b.get_type() == Variant::NIL;
	// With null on one side the validated pointers are compared, so an object that has been freed
	// equals null. Two objects are compared by id.
	const bool equal = nothing ? a.get_validated_object() == b.get_validated_object()
							   : VariantAccess::object_id(a) == VariantAccess::object_id(b);
	r = equal == (p_op == Variant::OP_EQUAL);
	return true;
}

bool negate(const Variant &a, Variant &r) {
	switch (a.get_type()) {
		// Subtracting from zero without a sign keeps the lowest number as it is, where a plain
		// minus would overflow.
		case Variant::INT: r = (int64_t)(0 - (uint64_t)a.operator int64_t()); return true;
		case Variant::FLOAT: r = -a.operator double(); return true;
		case Variant::VECTOR2: r = -a.operator Vector2(); return true;
		case Variant::VECTOR2I: r = -a.operator Vector2i(); return true;
		case Variant::VECTOR3: r = -a.operator Vector3(); return true;
		case Variant::VECTOR3I: r = -a.operator Vector3i(); return true;
		case Variant::VECTOR4: r = -a.operator Vector4(); return true;
		case Variant::VECTOR4I: r = -a.operator Vector4i(); return true;
		case Variant::PLANE: r = -a.operator Plane(); return true;
		case Variant::QUATERNION: r = -a.operator Quaternion(); return true;
		case Variant::COLOR: r = -a.operator Color(); return true;
		default: return false;
	}
}

} // namespace

// r_valid starts as true because several branches return without setting it. When it ends as
// false, r_ret may hold a message, a leftover value or whatever it held before, so look at r_valid
// first.
void Variant::evaluate(const Operator &p_op, const Variant &a, const Variant &b, Variant &r_ret, bool &r_valid) {
	r_valid = true;
	// The range runs from the comparisons to the bit operators. The two signs lie within it but
	// take one operand, so they are left for the switch below.
	if (a.type == INT && b.type == INT && p_op <= OP_BIT_XOR && p_op != OP_NEGATE && p_op != OP_POSITIVE) {
		r_valid = on_whole(p_op, a.data.integer, b.data.integer, r_ret);
		return;
	}
	switch (p_op) {
		// The logical operators take values of any type by their truth, so they are settled before
		// types are looked at.
		case OP_AND: r_ret = a.booleanize() && b.booleanize(); return;
		case OP_OR: r_ret = a.booleanize() || b.booleanize(); return;
		case OP_XOR: r_ret = a.booleanize() != b.booleanize(); return;
		case OP_NOT: r_ret = !a.booleanize(); return;
		// The sides swap: b is what is searched, and a is what is looked for.
		case OP_IN: r_ret = b.in(a, &r_valid); return;
		case OP_NEGATE: r_valid = negate(a, r_ret); return;
		case OP_POSITIVE: r_ret = a; return;
		case OP_BIT_NEGATE:
			// The result is written even for other types, so only r_valid tells that it doesn't
			// count. ~5 is -6.
			r_valid = a.type == INT;
			r_ret = ~a.operator int64_t();
			return;
		default: break;
	}
	if (is_number(a.type) && is_number(b.type)) {
		// At least one side is real here, and a whole one is turned into a double. Beyond 2 to the
		// power 53 neighbouring whole numbers can become the same.
		r_valid = on_real(p_op, a, b, r_ret);
	} else if (is_text(a.type) && p_op == OP_MODULE) {
		// On a fault the result says what is wrong.
		bool fault;
		// This stands before the branches for texts and null, so either may be the value to put
		// in: "%s" % "x" is formatting.
		r_ret = engine::format_text(String(a), b, fault);
		r_valid = !fault;
	} else if (is_text(a.type) && is_text(b.type)) {
		r_valid = on_texts(p_op, a, b, r_ret);
	} else if ((a.type == OBJECT || a.type == NIL) && (b.type == OBJECT || b.type == NIL)) {
		r_valid = on_objects(p_op, a, b, r_ret);
	} else if (a.type == NIL || b.type == NIL) {
		// Nothing can be compared with everything.
		r_valid = p_op == OP_EQUAL || p_op == OP_NOT_EQUAL;
		// Null is unequal to any number, text or vector. Other operators also write false here,
		// but as invalid.
		r_ret = p_op == OP_NOT_EQUAL;
	} else {
		r_valid = on_others(p_op, a, b, r_ret);
	}
}

// Stricter than the operator in evaluate: 1 and 1.0 differ here because their types do, while
// evaluate calls them equal.
bool Variant::operator==(const Variant &p_other) const {
	if (type != p_other.type) {
		return false;
	}
	Variant result;
	bool valid = false;
	evaluate(OP_EQUAL, *this, p_other, result, valid);
	return valid && result.operator bool();
}
bool Variant::operator!=(const Variant &p_other) const { return !(*this == p_other); }

// Values of different types are ordered by type number, so whole 5 comes before real 1.0. Within a
// type that has no order, neither of two values is less than the other.
bool Variant::operator<(const Variant &p_other) const {
	if (type != p_other.type) {
		return type < p_other.type;
	}
	Variant result;
	bool valid = false;
	evaluate(OP_LESS, *this, p_other, result, valid);
	return valid && result.operator bool();
}
