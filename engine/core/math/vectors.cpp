// The vectors, in whole and in real numbers.
//
// What works on each component by itself is written once for every size; what is left belongs to the plane or to space.
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/basis.hpp>
#include <godot_cpp/variant/string.hpp>
#include <godot_cpp/variant/vector2.hpp>
#include <godot_cpp/variant/vector2i.hpp>
#include <godot_cpp/variant/vector3.hpp>
#include <godot_cpp/variant/vector3i.hpp>
#include <godot_cpp/variant/vector4.hpp>
#include <godot_cpp/variant/vector4i.hpp>

using namespace godot;

// Every size.

/// A vector of a function's answers for the components.
template <typename V, typename F, typename... Others>
static V each(F &&p_function, const V &p_first, const Others &...p_others) {
	// Every argument is indexed with the same i, so component i of the result depends on component
	// i of the inputs alone. The function receives the values in the order in which the vectors
	// were passed, which callers must match in their parameter lists.
	V result;
	for (int i = 0; i < V::AXIS_COUNT; i++) {
		result[i] = p_function(p_first[i], p_others[i]...);
	}
	return result;
}

template <typename V>
static void make_unit(V &r_vector) {
	const real_t length_squared = r_vector.length_squared();
	// Guards the division. A vector so small that its square underflows also ends here and becomes
	// exactly zero: in single precision a component of 1e-30 squares to 0.
	if (length_squared == 0) {
		r_vector = V();
	} else {
		r_vector /= Math::sqrt(length_squared);
	}
}

template <typename V>
static V with_length_up_to(const V &p_vector, real_t p_length) {
	const real_t length = p_vector.length();
	// A vector that is short enough is returned untouched, without the rounding of a division and
	// a multiplication. The test for length above zero keeps a zero vector from being divided by
	// its own length when p_length is negative.
	return length > 0 && p_length < length ? p_vector / length * p_length : p_vector;
}

template <typename V>
static V stepped_toward(const V &p_from, const V &p_to, real_t p_delta) {
	const V way = p_to - p_from;
	const real_t length = way.length();
	// Returning p_to itself when the rest of the way fits in one step prevents overshooting and
	// lets repeated calls arrive exactly. The epsilon test avoids dividing by a length near zero.
	// From (0, 0) toward (3, 4) with a delta of 2 the length is 5, so the result is (1.2, 1.6).
	return length <= p_delta || length < (real_t)CMP_EPSILON ? p_to : p_from + way / length * p_delta;
}

// The two overloads let words serve real and whole vectors alike: the component type picks the
// formatting.
static String number(real_t p_number) { return String::num_real(p_number, true); }
static String number(int32_t p_number) { return itos(p_number); }

template <typename V>
static String words(const V &p_vector) {
	// The first component stands outside the loop so that a comma comes only between components.
	String text = "(" + number(p_vector[0]);
	for (int i = 1; i < V::AXIS_COUNT; i++) {
		text += ", " + number(p_vector[i]);
	}
	return text + ")";
}

/// The smallest component; of equal ones the last.
template <typename V>
static typename V::Axis smallest(const V &p_vector) {
	int axis = 0;
	for (int i = 1; i < V::AXIS_COUNT; i++) {
		// The comparison includes equality, so a later equal component takes over: (2, 1, 1, 3)
		// gives index 2. The strict comparison in largest does the opposite, and (1, 3, 3, 2)
		// gives index 1.
		axis = p_vector[i] <= p_vector[axis] ? i : axis;
	}
	return (typename V::Axis)axis;
}

/// The largest component; of equal ones the first.
template <typename V>
static typename V::Axis largest(const V &p_vector) {
	int axis = 0;
	for (int i = 1; i < V::AXIS_COUNT; i++) {
		axis = p_vector[i] > p_vector[axis] ? i : axis;
	}
	return (typename V::Axis)axis;
}

// Defines the members that treat components alike whatever the size. Normalizing goes through
// make_unit, and is_normalized compares the squared length with 1, which saves a root. In the
// cubic functions the order handed to each is start, end, the point before, the point after,
// matching the lambda's from, to, pre and post; swapping two would still compile and bend the
// curve wrongly. The lambdas may capture by reference because they run before the call returns.
#define VECTOR_OF_REALS(m_vector)                                                                                      \
	void m_vector::normalize() { make_unit(*this); }                                                                   \
	m_vector m_vector::normalized() const {                                                                            \
		m_vector unit = *this;                                                                                         \
		unit.normalize();                                                                                              \
		return unit;                                                                                                   \
	}                                                                                                                  \
	bool m_vector::is_normalized() const {                                                                             \
		return Math::is_equal_approx(length_squared(), (real_t)1, (real_t)UNIT_EPSILON);                               \
	}                                                                                                                  \
	m_vector m_vector::posmodv(const m_vector &p_modv) const {                                                         \
		return each([](real_t v, real_t mod) { return Math::fposmod(v, mod); }, *this, p_modv);                        \
	}                                                                                                                  \
	m_vector m_vector::snapped(const m_vector &p_step) const {                                                         \
		return each([](real_t v, real_t step) { return (real_t)Math::snapped(v, step); }, *this, p_step);              \
	}                                                                                                                  \
	m_vector m_vector::clamp(const m_vector &p_min, const m_vector &p_max) const {                                     \
		return each([](real_t v, real_t low, real_t high) { return CLAMP(v, low, high); }, *this, p_min, p_max);       \
	}                                                                                                                  \
	m_vector m_vector::cubic_interpolate(                                                                              \
			const m_vector &p_b, const m_vector &p_pre_a, const m_vector &p_post_b, const real_t p_weight) const {     \
		return each([=](real_t from, real_t to, real_t pre,                                                            \
							real_t post) { return Math::cubic_interpolate(from, to, pre, post, p_weight); },           \
				*this, p_b, p_pre_a, p_post_b);                                                                        \
	}                                                                                                                  \
	m_vector m_vector::cubic_interpolate_in_time(const m_vector &p_b, const m_vector &p_pre_a,                         \
			const m_vector &p_post_b, const real_t p_weight, const real_t &p_b_t, const real_t &p_pre_a_t,             \
			const real_t &p_post_b_t) const {                                                                          \
		return each(                                                                                                   \
				[&](real_t from, real_t to, real_t pre, real_t post) {                                                 \
					return Math::cubic_interpolate_in_time(                                                            \
							from, to, pre, post, p_weight, p_b_t, p_pre_a_t, p_post_b_t);                              \
				},                                                                                                     \
				*this, p_b, p_pre_a, p_post_b);                                                                        \
	}                                                                                                                  \
	m_vector::operator String() const { return words(*this); }

// A change to the macro reaches all three types, and whatever is added to it has to compile for
// each. Vector4 takes part here but not in the next set, which covers lengths, steps, normals and
// Bezier curves for two and three components.
VECTOR_OF_REALS(Vector2)
VECTOR_OF_REALS(Vector3)
VECTOR_OF_REALS(Vector4)
#undef VECTOR_OF_REALS

#define VECTOR_WITH_DIRECTION(m_vector)                                                                                \
	m_vector m_vector::limit_length(const real_t p_len) const { return with_length_up_to(*this, p_len); }              \
	m_vector m_vector::move_toward(const m_vector &p_to, const real_t p_delta) const {                                 \
		return stepped_toward(*this, p_to, p_delta);                                                                   \
	}                                                                                                                  \
	m_vector m_vector::posmod(const real_t p_mod) const {                                                              \
		return each([=](real_t v) { return Math::fposmod(v, p_mod); }, *this);                                         \
	}                                                                                                                  \
	m_vector m_vector::project(const m_vector &p_to) const { return p_to * (dot(p_to) / p_to.length_squared()); }      \
	m_vector m_vector::slide(const m_vector &p_normal) const {                                                         \
		ERR_FAIL_COND_V_MSG(!p_normal.is_normalized(), m_vector(),                                                     \
				"The normal " #m_vector " " + (String)p_normal + " must be normalized.");                              \
		return *this - p_normal * dot(p_normal);                                                                       \
	}                                                                                                                  \
	m_vector m_vector::bounce(const m_vector &p_normal) const { return -reflect(p_normal); }                           \
	m_vector m_vector::reflect(const m_vector &p_normal) const {                                                       \
		ERR_FAIL_COND_V_MSG(!p_normal.is_normalized(), m_vector(),                                                     \
				"The normal " #m_vector " " + (String)p_normal + " must be normalized.");                              \
		return 2.0f * p_normal * dot(p_normal) - *this;                                                                \
	}                                                                                                                  \
	m_vector m_vector::bezier_interpolate(                                                                             \
			const m_vector &p_control_1, const m_vector &p_control_2, const m_vector &p_end, const real_t p_t) const { \
		return each([=](real_t a, real_t b, real_t c, real_t d) { return Math::bezier_interpolate(a, b, c, d, p_t); }, \
				*this, p_control_1, p_control_2, p_end);                                                               \
	}                                                                                                                  \
	m_vector m_vector::bezier_derivative(                                                                              \
			const m_vector &p_control_1, const m_vector &p_control_2, const m_vector &p_end, const real_t p_t) const { \
		return each([=](real_t a, real_t b, real_t c, real_t d) { return Math::bezier_derivative(a, b, c, d, p_t); },  \
				*this, p_control_1, p_control_2, p_end);                                                               \
	}

VECTOR_WITH_DIRECTION(Vector2)
VECTOR_WITH_DIRECTION(Vector3)
#undef VECTOR_WITH_DIRECTION

#define VECTOR_OF_INTEGERS(m_vector)                                                                                   \
	m_vector m_vector::snapped(const m_vector &p_step) const {                                                         \
		return each([](int32_t v, int32_t step) { return (int32_t)Math::snapped((double)v, (double)step); }, *this,    \
				p_step);                                                                                               \
	}                                                                                                                  \
	m_vector::operator String() const { return words(*this); }

VECTOR_OF_INTEGERS(Vector2i)
VECTOR_OF_INTEGERS(Vector3i)
VECTOR_OF_INTEGERS(Vector4i)
#undef VECTOR_OF_INTEGERS

Vector2::operator Vector2i() const { return Vector2i((int32_t)x, (int32_t)y); }
// Whole numbers beyond the precision of real_t are rounded: in single precision 16777217 becomes
// 16777216. A trip to reals and back can therefore change large values.
Vector2i::operator Vector2() const { return Vector2((real_t)x, (real_t)y); }
// These casts cut toward zero and do not round or floor: 1.7 becomes 1 and -1.7 becomes -1. Code
// that maps positions to grid cells has to floor first if negative positions matter.
Vector3::operator Vector3i() const { return Vector3i((int32_t)x, (int32_t)y, (int32_t)z); }
Vector3i::operator Vector3() const { return Vector3((real_t)x, (real_t)y, (real_t)z); }
Vector4::operator Vector4i() const { return Vector4i((int32_t)x, (int32_t)y, (int32_t)z, (int32_t)w); }
Vector4i::operator Vector4() const { return Vector4((real_t)x, (real_t)y, (real_t)z, (real_t)w); }

// The plane.

Vector2 Vector2::plane_project(const real_t p_d, const Vector2 &p_vec) const {
	// The vector itself acts as the line's normal and has to be of unit length; p_d is the line's
	// distance from zero along it. The bracket is how far p_vec lies beyond the line. With normal
	// (0, 1), p_d 2 and p_vec (3, 5) that is 3, and the result is (3, 2).
	return p_vec - *this * (dot(p_vec) - p_d);
}

Vector2 Vector2::rotated(const real_t p_by) const {
	// Both values are computed once and used for both components. A quarter turn has sine 1 and
	// cosine 0, so (1, 0) goes to (0, 1), from the x axis toward the y axis.
	const real_t sine = Math::sin(p_by);
	const real_t cosine = Math::cos(p_by);
	return Vector2(x * cosine - y * sine, x * sine + y * cosine);
}

Vector2 Vector2::slerp(const Vector2 &p_to, const real_t p_weight) const {
	const real_t start_length_squared = length_squared();
	const real_t end_length_squared = p_to.length_squared();
	if (start_length_squared == 0 || end_length_squared == 0) {
		return lerp(p_to, p_weight); // A vector without length has no direction to turn from or to.
	}
	const real_t start_length = Math::sqrt(start_length_squared);
	// Length and direction are blended separately, so the inputs need not be of unit length.
	const real_t length = Math::lerp(start_length, Math::sqrt(end_length_squared), p_weight);
	// Turning keeps the starting length, so the ratio brings it to the blended one. The zero test
	// above also protects this division. From (1, 0) to (0, 3) at weight 0.5 the length is 2 and
	// the turn 45 degrees, giving about (1.41, 1.41).
	return rotated(angle_to(p_to) * p_weight) * (length / start_length);
}

// Space.

Vector3 Vector3::rotated(const Vector3 &p_axis, const real_t p_angle) const {
	// The axis has to be of unit length, because the basis is built from it as a pure rotation.
	return Basis(p_axis, p_angle).xform(*this);
}

Vector3 Vector3::slerp(const Vector3 &p_to, const real_t p_weight) const {
	const real_t start_length_squared = length_squared();
	const real_t end_length_squared = p_to.length_squared();
	if (start_length_squared == 0 || end_length_squared == 0) {
		return lerp(p_to, p_weight); // A vector without length has no direction to turn from or to.
	}
	// The cross product stands perpendicular to both vectors and points so that a positive turn
	// about it leads from this one toward p_to. That is why the unsigned angle_to is enough
	// further down.
	Vector3 axis = cross(p_to);
	const real_t axis_length_squared = axis.length_squared();
	if (axis_length_squared == 0) {
		return lerp(p_to, p_weight); // On one line there is no axis to turn about.
	}
	// Brought to unit length only after the test for zero, since rotated needs a unit axis and the
	// division needs a length.
	axis /= Math::sqrt(axis_length_squared);
	const real_t start_length = Math::sqrt(start_length_squared);
	const real_t length = Math::lerp(start_length, Math::sqrt(end_length_squared), p_weight);
	return rotated(axis, angle_to(p_to) * p_weight) * (length / start_length);
}

// The cross product's length grows with the sine and the dot product with the cosine, both by the
// same factor, so neither vector has to be normalized. The result lies between 0 and pi. Unlike an
// arc cosine, this stays accurate for nearly parallel vectors and cannot leave its domain through
// rounding.
real_t Vector3::angle_to(const Vector3 &p_to) const { return Math::atan2(cross(p_to).length(), dot(p_to)); }

real_t Vector3::signed_angle_to(const Vector3 &p_to, const Vector3 &p_axis) const {
	const Vector3 normal = cross(p_to);
	const real_t angle = Math::atan2(normal.length(), dot(p_to));
	// The axis decides only the sign, so its length does not matter. When it is perpendicular to
	// the normal, or the vectors lie on one line, the dot product is 0 and the angle stays
	// positive.
	return normal.dot(p_axis) < 0 ? -angle : angle;
}

Basis Vector3::outer(const Vector3 &p_with) const {
	// The three arguments are columns: row i, column j holds component i of this vector times
	// component j of p_with. Exchanging the two vectors transposes the result.
	return Basis(*this * p_with.x, *this * p_with.y, *this * p_with.z);
}

Vector3 Vector3::get_any_perpendicular() const {
	ERR_FAIL_COND_V_MSG(is_zero_approx(), Vector3(), "The Vector3 must not be zero.");
	// Crossing with a parallel axis would give zero. If x is the smallest in size, the vector
	// cannot lie along the x axis; if it is not, x is not zero and the vector cannot lie along the
	// y axis. For (0, 0, 5) the x axis is chosen, and the cross product (0, 5, 0) becomes (0, 1,
	// 0).
	const bool x_is_smallest = Math::abs(x) <= Math::abs(y) && Math::abs(x) <= Math::abs(z);
	return cross(x_is_smallest ? Vector3(1, 0, 0) : Vector3(0, 1, 0)).normalized();
}

Vector2 Vector3::octahedron_encode() const {
	// Dividing by the sum of the sizes puts the vector on an octahedron, where the three sizes add
	// up to 1. That makes z recoverable from x and y except for its sign. The vector must not be
	// zero.
	const Vector3 n = *this / (Math::abs(x) + Math::abs(y) + Math::abs(z));
	Vector2 folded(n.x, n.y);
	// The lower half is folded outward over the diagonals into the corners of the square, which
	// keeps the two halves apart. Zero counts as positive in the sign choice, so that a component
	// of 0 still gets a side: (0, 0, -1) folds to (1, 1), while (0, 0, 1) stays at (0, 0).
	if (n.z < 0) {
		folded.x = (1.0f - Math::abs(n.y)) * (n.x >= 0 ? 1.0f : -1.0f);
		folded.y = (1.0f - Math::abs(n.x)) * (n.y >= 0 ? 1.0f : -1.0f);
	}
	// Moves the range from -1 to 1 into 0 to 1.
	return folded * 0.5f + Vector2(0.5f, 0.5f);
}

Vector3 Vector3::octahedron_decode(const Vector2 &p_oct) {
	const Vector2 f = p_oct * 2.0f - Vector2(1, 1);
	// On the octahedron the sizes add up to 1, so z follows from the other two; it comes out
	// negative exactly where encoding had folded the lower half.
	Vector3 n(f.x, f.y, 1.0f - Math::abs(f.x) - Math::abs(f.y));
	// Zero for the upper half, so the next two lines change nothing there. For the stored point
	// (1, 1), f is (1, 1) and z is -1; the fold of 1 takes x and y back to 0, which gives (0, 0,
	// -1).
	const real_t fold = CLAMP(-n.z, 0.0f, 1.0f);
	n.x += n.x >= 0 ? -fold : fold;
	n.y += n.y >= 0 ? -fold : fold;
	return n.normalized();
}

Vector2 Vector3::octahedron_tangent_encode(const float p_sign) const {
	static constexpr real_t BIAS = 1.0f / 32767.0f; // Keeps the sign readable at the square's edge.
	Vector2 encoded = octahedron_encode();
	// Squeezes y into the upper half of the range, leaving the lower half free for the other sign.
	// Without the lower bound, a y of 0 would land on 0.5, which mirrors onto itself, and a
	// negative sign would be read back as positive.
	encoded.y = MAX(encoded.y, BIAS) * 0.5f + 0.5f;
	// A negative sign is stored by mirroring about 0.5: a y of 0.5 becomes 0.75 with a positive
	// sign and 0.25 with a negative one.
	encoded.y = p_sign >= 0 ? encoded.y : 1 - encoded.y;
	return encoded;
}

Vector3 Vector3::octahedron_tangent_decode(const Vector2 &p_oct, float *r_sign) {
	// Undoes the squeeze: 0.75 gives 0.5 and 0.25 gives -0.5. The sign of this value is the stored
	// sign and its size is the original y, which is why the absolute value goes on to
	// octahedron_decode. The caller must supply a valid r_sign, as it is written without a test.
	const real_t y = p_oct.y * 2 - 1;
	*r_sign = y >= 0 ? 1.0f : -1.0f;
	return octahedron_decode(Vector2(p_oct.x, Math::abs(y)));
}

// Four numbers.

Vector4::Axis Vector4::min_axis_index() const { return smallest(*this); }
Vector4::Axis Vector4::max_axis_index() const { return largest(*this); }
Vector4i::Axis Vector4i::min_axis_index() const { return smallest(*this); }
Vector4i::Axis Vector4i::max_axis_index() const { return largest(*this); }

// Each component is compared by itself, so one that differs is enough to fail however close the
// others are.
bool Vector4::is_equal_approx(const Vector4 &p_v) const {
	return Math::is_equal_approx(x, p_v.x) && Math::is_equal_approx(y, p_v.y) && Math::is_equal_approx(z, p_v.z) &&
			Math::is_equal_approx(w, p_v.w);
}
bool Vector4::is_zero_approx() const {
	return Math::is_zero_approx(x) && Math::is_zero_approx(y) && Math::is_zero_approx(z) && Math::is_zero_approx(w);
}
bool Vector4::is_finite() const {
	return Math::is_finite(x) && Math::is_finite(y) && Math::is_finite(z) && Math::is_finite(w);
}
