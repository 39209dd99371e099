// What scripts can do with vectors, boxes, turns, places and colours.
//
// The vectors share most of their methods, so these are listed once for every size; the global functions on numbers
// are listed beside their own source.
#include "core/builtin.hpp"
#include "core/math/named_colors.hpp"

#include <limits>

using namespace godot;

namespace engine {

// Registers the constructors, constants, members and methods that scripts see on the built-in math
// types and on Color. Each ENGINE_BUILTINS block makes one binder per type, passes it through the
// shared templates and then adds what is particular to that type. The vector templates build on
// one another, from what every size has, through whole or real numbers, to directions. Because a
// constructor has no address, this helper wraps one in a plain function that can be a template
// argument; the listed part types choose the overload.
template <typename T, typename... Parts>
static T make(const Parts &...p_parts) {
	return T(p_parts...);
}

/// A member that is read and written through functions.
template <auto Get, auto Set, typename T>
static void property(BuiltinBinder<T> &b, const char *p_name) {
	using Value = std::decay_t<decltype(Get(std::declval<const T &>()))>;
	// Get and Set are template arguments, so the two lambdas capture nothing. The script type of
	// the member follows from what Get returns.
	b.member(
			p_name, engine::TYPE_OF<Value>,
			[](const Variant &p_self) { return Variant(Get(VariantAccess::get<T>(p_self))); },
			[](Variant &r_self, const Variant &p_value) {
				// The new value is converted to the member's type, but r_self is accessed directly
				// as a T, so it must already hold one. The change is made in place.
				Set(VariantAccess::get<T>(r_self), VariantCaster<Value>::cast(p_value));
			});
}

/// A member that stands in a list, such as a vector's components.
template <int I, typename T>
static void element(BuiltinBinder<T> &b, const char *p_name) {
	using Value = std::decay_t<decltype(std::declval<T &>()[I])>;
	property<[](const T &p_self) { return p_self[I]; }, [](T &r_self, const Value &p_value) { r_self[I] = p_value; }>(
			b, p_name);
}

/// Constants with a component on one axis only.
template <typename T>
static void along_axes(BuiltinBinder<T> &b, std::initializer_list<std::tuple<const char *, int, int>> p_constants) {
	// Relies on a default vector being zero, as only one component is written. For example, axis 2
	// with length -1 gives (0, 0, -1) for a Vector3. The axis must be below the vector's size.
	for (const auto &[name, axis, length] : p_constants) {
		T value;
		value[axis] = length;
		b.constant(name, value);
	}
}

// Fills each component with the same number, so 1 gives (1, 1, 1) for a Vector3. T must be named
// by the caller, while Number is deduced.
template <typename T, typename Number>
static T with_all(Number p_number) {
	T value;
	for (int i = 0; i < T::AXIS_COUNT; i++) {
		value[i] = p_number;
	}
	return value;
}

// Vectors.

template <typename T>
static void bind_any_vector(BuiltinBinder<T> &b) {
	// Holds names for the largest size; the loop stops at AXIS_COUNT, so Vector2 gets only AXIS_X
	// as 0 and AXIS_Y as 1. These constants are integers, unlike ZERO and ONE, which are vectors.
	static constexpr const char *AXES[] = {"AXIS_X", "AXIS_Y", "AXIS_Z", "AXIS_W"};
	for (int i = 0; i < T::AXIS_COUNT; i++) {
		b.constant(AXES[i], i);
	}
	b.constant("ZERO", T());
	b.constant("ONE", with_all<T>(1));
	element<0>(b, "x");
	element<1>(b, "y");
	// The test is made at compile time, so the code for a missing component is never instantiated.
	// Vector2 skips both branches, Vector3 gets z, and Vector4 gets z and w.
	if constexpr (T::AXIS_COUNT > 2) {
		element<2>(b, "z");
	}
	if constexpr (T::AXIS_COUNT > 3) {
		element<3>(b, "w");
	}
	// From here on, each name must exist on all six vector types with a single overload, or its
	// address cannot be taken. A method found on only some of them belongs in a narrower template
	// or in the type's own block.
	b.template method<&T::min_axis_index>("min_axis_index");
	b.template method<&T::max_axis_index>("max_axis_index");
	b.template method<&T::distance_to>("distance_to", {"to"});
	b.template method<&T::distance_squared_to>("distance_squared_to", {"to"});
	b.template method<&T::length>("length");
	b.template method<&T::length_squared>("length_squared");
	b.template method<&T::sign>("sign");
	b.template method<&T::abs>("abs");
	// The strings in braces are the argument names in call order, so they have to follow the order
	// of the C++ parameters.
	b.template method<&T::clamp>("clamp", {"min", "max"});
	b.template method<&T::snapped>("snapped", {"step"});
	b.template method<&T::min>("min", {"with"});
	b.template method<&T::max>("max", {"with"});
}

template <typename T>
static void bind_whole_vector(BuiltinBinder<T> &b) {
	bind_any_vector(b);
	// The limits are those of int32_t, the component type of the whole vectors, so MIN holds
	// -2147483648 in each component.
	b.constant("MIN", with_all<T>(std::numeric_limits<int32_t>::min()));
	b.constant("MAX", with_all<T>(std::numeric_limits<int32_t>::max()));
	// The forms ending in i take plain integers applied to each component, where clamp, snapped,
	// min and max take vectors.
	b.template method<&T::clampi>("clampi", {"min", "max"});
	b.template method<&T::snappedi>("snappedi", {"step"});
	b.template method<&T::mini>("mini", {"with"});
	b.template method<&T::maxi>("maxi", {"with"});
}

template <typename T>
static void bind_real_vector(BuiltinBinder<T> &b) {
	bind_any_vector(b);
	// Math::INF is a double, and the cast brings it to real_t, whichever width the build uses for
	// that.
	b.constant("INF", with_all<T>((real_t)Math::INF));
	b.template method<&T::direction_to>("direction_to", {"to"});
	b.template method<&T::normalized>("normalized");
	b.template method<&T::is_normalized>("is_normalized");
	b.template method<&T::is_equal_approx>("is_equal_approx", {"to"});
	b.template method<&T::is_zero_approx>("is_zero_approx");
	b.template method<&T::is_finite>("is_finite");
	// Takes one divisor for the whole vector, while posmodv takes one per component. The result
	// follows the divisor's sign: (-1, 4) with 3 gives (2, 1).
	b.template method<&T::posmod>("posmod", {"mod"});
	b.template method<&T::posmodv>("posmodv", {"modv"});
	b.template method<&T::lerp>("lerp", {"to", "weight"});
	// The curve runs from the vector itself to b, and pre_a and post_b are the neighbouring points
	// that shape it. The end point comes before the neighbours in the argument list.
	b.template method<&T::cubic_interpolate>("cubic_interpolate", {"b", "pre_a", "post_b", "weight"});
	b.template method<&T::cubic_interpolate_in_time>(
			"cubic_interpolate_in_time", {"b", "pre_a", "post_b", "weight", "b_t", "pre_a_t", "post_b_t"});
	b.template method<&T::dot>("dot", {"with"});
	b.template method<&T::floor>("floor");
	b.template method<&T::ceil>("ceil");
	b.template method<&T::round>("round");
	b.template method<&T::clampf>("clampf", {"min", "max"});
	b.template method<&T::snappedf>("snappedf", {"step"});
	b.template method<&T::minf>("minf", {"with"});
	b.template method<&T::maxf>("maxf", {"with"});
}

/// The plane and space: vectors that stand for directions.
template <typename T>
static void bind_direction(BuiltinBinder<T> &b) {
	// Used for Vector2 and Vector3 only; Vector4 stops at bind_real_vector and so has none of the
	// methods below.
	bind_real_vector(b);
	b.template method<&T::angle_to>("angle_to", {"to"});
	// The second list holds default values for the last parameters, so calling this without an
	// argument limits the length to 1.
	b.template method<&T::limit_length>("limit_length", {"length"}, {1.0});
	b.template method<&T::slerp>("slerp", {"to", "weight"});
	b.template method<&T::bezier_interpolate>("bezier_interpolate", {"control_1", "control_2", "end", "t"});
	b.template method<&T::bezier_derivative>("bezier_derivative", {"control_1", "control_2", "end", "t"});
	b.template method<&T::move_toward>("move_toward", {"to", "delta"});
	// One listing serves both sizes although the results differ: a number for Vector2 and a vector
	// for Vector3.
	b.template method<&T::cross>("cross", {"with"});
	b.template method<&T::slide>("slide", {"n"});
	b.template method<&T::bounce>("bounce", {"n"});
	b.template method<&T::reflect>("reflect", {"n"});
	b.template method<&T::project>("project", {"b"});
}

ENGINE_BUILTINS(vectors) {
	BuiltinBinder<Vector2> v2;
	bind_direction(v2);
	v2.constructor<make<Vector2, real_t, real_t>>({"x", "y"});
	// In the plane y grows downwards, so UP is (0, -1) and DOWN is (0, 1). This is the reverse of
	// the three-dimensional constants.
	along_axes(v2, {{"LEFT", 0, -1}, {"RIGHT", 0, 1}, {"UP", 1, -1}, {"DOWN", 1, 1}});
	v2.method<&Vector2::angle>("angle");
	v2.method<&Vector2::angle_to_point>("angle_to_point", {"to"});
	v2.method<&Vector2::aspect>("aspect");
	v2.method<&Vector2::orthogonal>("orthogonal");
	v2.method<&Vector2::rotated>("rotated", {"angle"});
	// Static because it makes a vector from a number and needs no existing one; angle reads the
	// value back.
	v2.static_method<&Vector2::from_angle>("from_angle", {"angle"});

	BuiltinBinder<Vector2i> v2i;
	bind_whole_vector(v2i);
	v2i.constructor<make<Vector2i, int32_t, int32_t>>({"x", "y"});
	// The same directions as for Vector2, repeated because the constants must be of the type they
	// are registered on.
	along_axes(v2i, {{"LEFT", 0, -1}, {"RIGHT", 0, 1}, {"UP", 1, -1}, {"DOWN", 1, 1}});
	v2i.method<&Vector2i::aspect>("aspect");

	BuiltinBinder<Vector3> v3;
	bind_direction(v3);
	v3.constructor<make<Vector3, real_t, real_t, real_t>>({"x", "y", "z"});
	// In space y grows upwards and forward is along negative z, so UP is (0, 1, 0) and FORWARD is
	// (0, 0, -1).
	along_axes(
			v3, {{"LEFT", 0, -1}, {"RIGHT", 0, 1}, {"UP", 1, 1}, {"DOWN", 1, -1}, {"FORWARD", 2, -1}, {"BACK", 2, 1}});
	// These name the sides of a model that faces positive z. Compared with the directions above, x
	// and z change sign and y does not, which is a half turn about the y axis: MODEL_FRONT is (0,
	// 0, 1) where FORWARD is (0, 0, -1).
	along_axes(v3,
			{{"MODEL_LEFT", 0, 1}, {"MODEL_RIGHT", 0, -1}, {"MODEL_TOP", 1, 1}, {"MODEL_BOTTOM", 1, -1},
					{"MODEL_FRONT", 2, 1}, {"MODEL_REAR", 2, -1}});
	// The axis does not change the size of the angle, only its sign, which an unsigned angle_to
	// cannot give.
	v3.method<&Vector3::signed_angle_to>("signed_angle_to", {"to", "axis"});
	v3.method<&Vector3::inverse>("inverse");
	v3.method<&Vector3::rotated>("rotated", {"axis", "angle"});
	v3.method<&Vector3::outer>("outer", {"with"});
	// Packs a direction into a Vector2, and octahedron_decode below turns it back. Decoding is
	// static as it starts from the packed value alone.
	v3.method<&Vector3::octahedron_encode>("octahedron_encode");
	v3.static_method<&Vector3::octahedron_decode>("octahedron_decode", {"uv"});

	BuiltinBinder<Vector3i> v3i;
	bind_whole_vector(v3i);
	v3i.constructor<make<Vector3i, int32_t, int32_t, int32_t>>({"x", "y", "z"});
	along_axes(
			v3i, {{"LEFT", 0, -1}, {"RIGHT", 0, 1}, {"UP", 1, 1}, {"DOWN", 1, -1}, {"FORWARD", 2, -1}, {"BACK", 2, 1}});

	BuiltinBinder<Vector4> v4;
	// Starts one layer lower than Vector2 and Vector3, as methods such as cross and slide are not
	// shared by this size.
	bind_real_vector(v4);
	v4.constructor<make<Vector4, real_t, real_t, real_t, real_t>>({"x", "y", "z", "w"});
	v4.method<&Vector4::inverse>("inverse");

	BuiltinBinder<Vector4i> v4i;
	bind_whole_vector(v4i);
	v4i.constructor<make<Vector4i, int32_t, int32_t, int32_t, int32_t>>({"x", "y", "z", "w"});
}

// Boxes and planes.

/// What rectangles and boxes have in common.
template <typename T>
static void bind_box(BuiltinBinder<T> &b) {
	using Point = decltype(T::position);
	// The second part is a size and not the opposite corner: (1, 1) and (3, 4) describe a box that
	// ends at (4, 5).
	b.template constructor<make<T, Point, Point>>({"position", "size"});
	b.template member<&T::position>("position");
	b.template member<&T::size>("size");
	// The end is not stored but computed from position and size. Writing it keeps the position and
	// changes the size: with position (1, 1), an end of (4, 5) sets the size to (3, 4).
	property<[](const T &p_self) { return p_self.get_end(); },
			[](T &r_self, const Point &p_end) { r_self.set_end(p_end); }>(b, "end");
	// The methods from here on must exist on Rect2, Rect2i and AABB alike, since the three share
	// this template.
	b.template method<&T::get_center>("get_center");
	b.template method<&T::has_point>("has_point", {"point"});
	b.template method<&T::encloses>("encloses", {"with"});
	b.template method<&T::intersection>("intersection", {"with"});
	b.template method<&T::merge>("merge", {"with"});
	b.template method<&T::expand>("expand", {"to"});
	b.template method<&T::grow>("grow", {"by"});
	b.template method<&T::abs>("abs");
}

// Number cannot be deduced from the binder, so callers name both types: real_t for Rect2 and
// int32_t for Rect2i.
template <typename T, typename Number>
static void bind_rectangle(BuiltinBinder<T> &b) {
	bind_box(b);
	b.template constructor<make<T, Number, Number, Number, Number>>({"x", "y", "width", "height"});
	b.template method<&T::get_area>("get_area");
	b.template method<&T::has_area>("has_area");
	b.template method<&T::grow_side>("grow_side", {"side", "amount"});
	b.template method<&T::grow_individual>("grow_individual", {"left", "top", "right", "bottom"});
}

ENGINE_BUILTINS(boxes) {
	BuiltinBinder<Rect2> rect;
	bind_rectangle<Rect2, real_t>(rect);
	// Registered per type because the signatures differ: only Rect2 has include_borders, which is
	// false unless given.
	rect.method<&Rect2::intersects>("intersects", {"b", "include_borders"}, {false});
	rect.method<&Rect2::get_support>("get_support", {"direction"});
	rect.method<&Rect2::is_equal_approx>("is_equal_approx", {"rect"});
	rect.method<&Rect2::is_finite>("is_finite");

	BuiltinBinder<Rect2i> recti;
	bind_rectangle<Rect2i, int32_t>(recti);
	recti.method<&Rect2i::intersects>("intersects", {"b"});

	BuiltinBinder<AABB> box;
	// Takes only the part common to boxes, because the area and four-number forms of
	// bind_rectangle are for flat shapes.
	bind_box(box);
	box.method<&AABB::intersects>("intersects", {"with"});
	box.method<&AABB::intersects_plane>("intersects_plane", {"plane"});
	// The _bind forms return a Variant, which can hold either the point that was hit or nothing at
	// all; scripts see them without the suffix.
	box.method<&AABB::intersects_segment_bind>("intersects_segment", {"from", "to"});
	box.method<&AABB::intersects_ray_bind>("intersects_ray", {"from", "dir"});
	box.method<&AABB::get_volume>("get_volume");
	box.method<&AABB::has_volume>("has_volume");
	box.method<&AABB::has_surface>("has_surface");
	box.method<&AABB::get_support>("get_support", {"direction"});
	// The three longest-axis methods describe one choice in different forms. For a size of (2, 5,
	// 3) they give the vector (0, 1, 0), the index 1 and the length 5.
	box.method<&AABB::get_longest_axis>("get_longest_axis");
	box.method<&AABB::get_longest_axis_index>("get_longest_axis_index");
	box.method<&AABB::get_longest_axis_size>("get_longest_axis_size");
	box.method<&AABB::get_shortest_axis>("get_shortest_axis");
	box.method<&AABB::get_shortest_axis_index>("get_shortest_axis_index");
	box.method<&AABB::get_shortest_axis_size>("get_shortest_axis_size");
	box.method<&AABB::get_endpoint>("get_endpoint", {"idx"});
	box.method<&AABB::is_equal_approx>("is_equal_approx", {"aabb"});
	box.method<&AABB::is_finite>("is_finite");

	BuiltinBinder<Plane> plane;
	// With only a normal, the distance is 0 and the plane passes through the origin.
	plane.constructor<make<Plane, Vector3>>({"normal"});
	plane.constructor<make<Plane, Vector3, real_t>>({"normal", "d"});
	// Has as many arguments as the form above, so the type of the second decides: a number is a
	// distance, a vector is a point on the plane.
	plane.constructor<make<Plane, Vector3, Vector3>>({"normal", "point"});
	// The order of the points matters, as it decides which way the normal faces.
	plane.constructor<make<Plane, Vector3, Vector3, Vector3>>({"point1", "point2", "point3"});
	plane.constructor<make<Plane, real_t, real_t, real_t, real_t>>({"a", "b", "c", "d"});
	// Each plane is named after the axes it contains, so its normal is the remaining one: PLANE_YZ
	// has the normal (1, 0, 0).
	plane.constant("PLANE_YZ", Plane(1, 0, 0, 0));
	plane.constant("PLANE_XZ", Plane(0, 1, 0, 0));
	plane.constant("PLANE_XY", Plane(0, 0, 1, 0));
	// The components lie inside normal, out of reach of a plain member pointer, so they go through
	// functions. Writing one does not rescale the others, and the normal can stop being of unit
	// length until normalized is called.
	property<[](const Plane &p) { return p.normal.x; }, [](Plane &r, real_t x) { r.normal.x = x; }>(plane, "x");
	property<[](const Plane &p) { return p.normal.y; }, [](Plane &r, real_t y) { r.normal.y = y; }>(plane, "y");
	property<[](const Plane &p) { return p.normal.z; }, [](Plane &r, real_t z) { r.normal.z = z; }>(plane, "z");
	plane.member<&Plane::d>("d");
	plane.member<&Plane::normal>("normal");
	plane.method<&Plane::normalized>("normalized");
	plane.method<&Plane::get_center>("get_center");
	plane.method<&Plane::is_equal_approx>("is_equal_approx", {"to_plane"});
	plane.method<&Plane::is_finite>("is_finite");
	plane.method<&Plane::is_point_over>("is_point_over", {"point"});
	plane.method<&Plane::distance_to>("distance_to", {"point"});
	// The tolerance defaults to CMP_EPSILON because a computed point rarely lies on the plane
	// exactly.
	plane.method<&Plane::has_point>("has_point", {"point", "tolerance"}, {CMP_EPSILON});
	plane.method<&Plane::project>("project", {"point"});
	// Returns a Variant, as three planes need not share a single point, for instance when two are
	// parallel.
	plane.method<&Plane::intersect_3_bind>("intersect_3", {"b", "c"});
	plane.method<&Plane::intersects_ray_bind>("intersects_ray", {"from", "dir"});
	plane.method<&Plane::intersects_segment_bind>("intersects_segment", {"from", "to"});
}

// Turns.

template <int I>
static void basis_axis(BuiltinBinder<Basis> &b, const char *p_name) {
	// The axes of a Basis are its columns, while its index operator gives rows. Using element here
	// would therefore expose the transposed values, which differ as soon as there is a rotation.
	property<[](const Basis &p) { return p.get_column(I); },
			[](Basis &r, const Vector3 &p_axis) { r.set_column(I, p_axis); }>(b, p_name);
}

ENGINE_BUILTINS(turns) {
	BuiltinBinder<Quaternion> turn;
	turn.constructor<make<Quaternion, Basis>>({"from"});
	// This form and the next both begin with a vector; a number after it is an angle about that
	// axis, and a second vector is the direction to turn towards.
	turn.constructor<make<Quaternion, Vector3, real_t>>({"axis", "angle"});
	turn.constructor<make<Quaternion, Vector3, Vector3>>({"arc_from", "arc_to"});
	turn.constructor<make<Quaternion, real_t, real_t, real_t, real_t>>({"x", "y", "z", "w"});
	// The default quaternion is (0, 0, 0, 1), the turn that changes nothing, and not all zeros.
	turn.constant("IDENTITY", Quaternion());
	element<0>(turn, "x");
	element<1>(turn, "y");
	element<2>(turn, "z");
	element<3>(turn, "w");
	turn.method<&Quaternion::length>("length");
	turn.method<&Quaternion::length_squared>("length_squared");
	turn.method<&Quaternion::normalized>("normalized");
	turn.method<&Quaternion::is_normalized>("is_normalized");
	turn.method<&Quaternion::is_equal_approx>("is_equal_approx", {"to"});
	turn.method<&Quaternion::is_finite>("is_finite");
	turn.method<&Quaternion::inverse>("inverse");
	turn.method<&Quaternion::log>("log");
	turn.method<&Quaternion::exp>("exp");
	turn.method<&Quaternion::angle_to>("angle_to", {"to"});
	turn.method<&Quaternion::dot>("dot", {"with"});
	turn.method<&Quaternion::slerp>("slerp", {"to", "weight"});
	// Differs from slerp in not choosing the shorter way round, so it can take the long arc
	// between two turns.
	turn.method<&Quaternion::slerpni>("slerpni", {"to", "weight"});
	turn.method<&Quaternion::spherical_cubic_interpolate>(
			"spherical_cubic_interpolate", {"b", "pre_a", "post_b", "weight"});
	turn.method<&Quaternion::spherical_cubic_interpolate_in_time>(
			"spherical_cubic_interpolate_in_time", {"b", "pre_a", "post_b", "weight", "b_t", "pre_a_t", "post_b_t"});
	// The order defaults to YXZ, as for Basis below, so that angles read from either type agree
	// when no order is given.
	turn.method<&Quaternion::get_euler>("get_euler", {"order"}, {EULER_ORDER_YXZ});
	turn.static_method<&Quaternion::from_euler>("from_euler", {"euler"});
	turn.method<&Quaternion::get_axis>("get_axis");
	turn.method<&Quaternion::get_angle>("get_angle");

	BuiltinBinder<Basis> basis;
	basis.constructor<make<Basis, Quaternion>>({"from"});
	basis.constructor<make<Basis, Vector3, real_t>>({"axis", "angle"});
	// The three vectors become the columns, matching the members x, y and z registered below.
	basis.constructor<make<Basis, Vector3, Vector3, Vector3>>({"x_axis", "y_axis", "z_axis"});
	basis.constant("IDENTITY", Basis());
	// A scale of -1 on one axis mirrors the space, so the determinant of these three constants is
	// -1 and they are not rotations.
	basis.constant("FLIP_X", Basis::from_scale(Vector3(-1, 1, 1)));
	basis.constant("FLIP_Y", Basis::from_scale(Vector3(1, -1, 1)));
	basis.constant("FLIP_Z", Basis::from_scale(Vector3(1, 1, -1)));
	basis_axis<0>(basis, "x");
	basis_axis<1>(basis, "y");
	basis_axis<2>(basis, "z");
	basis.method<&Basis::inverse>("inverse");
	basis.method<&Basis::transposed>("transposed");
	basis.method<&Basis::orthonormalized>("orthonormalized");
	basis.method<&Basis::determinant>("determinant");
	// The method is overloaded, so its address alone is ambiguous. The cast picks the form with an
	// axis and an angle.
	basis.method<static_cast<Basis (Basis::*)(const Vector3 &, real_t) const>(&Basis::rotated)>(
			"rotated", {"axis", "angle"});
	basis.method<&Basis::scaled>("scaled", {"scale"});
	basis.method<&Basis::scaled_local>("scaled_local", {"scale"});
	basis.method<&Basis::get_scale>("get_scale");
	// Scripts get the normalized variant under the plain name, so scale in the basis does not
	// distort the angles.
	basis.method<&Basis::get_euler_normalized>("get_euler", {"order"}, {EULER_ORDER_YXZ});
	// The three methods give the dot product of a vector with one column each, which together
	// equals multiplying by the transposed basis.
	basis.method<&Basis::tdotx>("tdotx", {"with"});
	basis.method<&Basis::tdoty>("tdoty", {"with"});
	basis.method<&Basis::tdotz>("tdotz", {"with"});
	basis.method<&Basis::slerp>("slerp", {"to", "weight"});
	basis.method<&Basis::is_conformal>("is_conformal");
	basis.method<&Basis::is_equal_approx>("is_equal_approx", {"b"});
	basis.method<&Basis::is_finite>("is_finite");
	basis.method<&Basis::get_rotation_quaternion>("get_rotation_quaternion");
	// Two defaults for three parameters: they fill the last ones, so target stays required, up is
	// (0, 1, 0) and use_model_front is false.
	basis.static_method<&Basis::looking_at>(
			"looking_at", {"target", "up", "use_model_front"}, {Vector3(0, 1, 0), false});
	basis.static_method<&Basis::from_scale>("from_scale", {"scale"});
	basis.static_method<&Basis::from_euler>("from_euler", {"euler", "order"}, {EULER_ORDER_YXZ});
}

// Places.

template <typename T>
static void bind_place(BuiltinBinder<T> &b) {
	// Shared by Transform2D and Transform3D; the vector arguments take the size that belongs to T.
	b.constant("IDENTITY", T());
	// Valid only for a basis without scale or skew, where transposing is enough. For other
	// transforms use affine_inverse.
	b.template method<&T::inverse>("inverse");
	b.template method<&T::affine_inverse>("affine_inverse");
	b.template method<&T::orthonormalized>("orthonormalized");
	// Scales in the parent's space, so the origin moves too: an origin of (2, 0) scaled by (3, 3)
	// becomes (6, 0). With scaled_local the origin stays at (2, 0) and only the axes grow.
	b.template method<&T::scaled>("scaled", {"scale"});
	b.template method<&T::scaled_local>("scaled_local", {"scale"});
	b.template method<&T::translated>("translated", {"offset"});
	// The offset is first taken through the transform's own axes. If those are scaled by 2, an
	// offset of (1, 0) moves the origin by (2, 0), where translated moves it by (1, 0).
	b.template method<&T::translated_local>("translated_local", {"offset"});
	b.template method<&T::interpolate_with>("interpolate_with", {"xform", "weight"});
	b.template method<&T::is_equal_approx>("is_equal_approx", {"xform"});
	b.template method<&T::is_finite>("is_finite");
}

ENGINE_BUILTINS(places) {
	BuiltinBinder<Transform2D> flat;
	bind_place(flat);
	flat.constructor<make<Transform2D, real_t, Vector2>>({"rotation", "position"});
	flat.constructor<make<Transform2D, real_t, Vector2, real_t, Vector2>>({"rotation", "scale", "skew", "position"});
	flat.constructor<make<Transform2D, Vector2, Vector2, Vector2>>({"x_axis", "y_axis", "origin"});
	// The six numbers are the x axis, the y axis and the origin in pairs, so this is (-1, 0), (0,
	// 1) and (0, 0).
	flat.constant("FLIP_X", Transform2D(-1, 0, 0, 1, 0, 0));
	flat.constant("FLIP_Y", Transform2D(1, 0, 0, -1, 0, 0));
	element<0>(flat, "x");
	element<1>(flat, "y");
	// The origin is the third column of the flat transform, which is why it can be reached by
	// index like the two axes.
	element<2>(flat, "origin");
	flat.method<&Transform2D::get_rotation>("get_rotation");
	flat.method<&Transform2D::get_origin>("get_origin");
	flat.method<&Transform2D::get_scale>("get_scale");
	flat.method<&Transform2D::get_skew>("get_skew");
	flat.method<&Transform2D::rotated>("rotated", {"angle"});
	flat.method<&Transform2D::rotated_local>("rotated_local", {"angle"});
	flat.method<&Transform2D::determinant>("determinant");
	// Applies the axes but not the origin, which suits directions and sizes rather than points.
	flat.method<&Transform2D::basis_xform>("basis_xform", {"v"});
	flat.method<&Transform2D::basis_xform_inv>("basis_xform_inv", {"v"});
	flat.method<&Transform2D::is_conformal>("is_conformal");
	// Without an argument the target is (0, 0).
	flat.method<&Transform2D::looking_at>("looking_at", {"target"}, {Vector2()});

	BuiltinBinder<Transform3D> place;
	bind_place(place);
	place.constructor<make<Transform3D, Basis, Vector3>>({"basis", "origin"});
	place.constructor<make<Transform3D, Vector3, Vector3, Vector3, Vector3>>({"x_axis", "y_axis", "z_axis", "origin"});
	place.constructor<make<Transform3D, Projection>>({"from"});
	// Only the basis is given, so the origin stays at zero and the mirror passes through it.
	place.constant("FLIP_X", Transform3D(Basis::from_scale(Vector3(-1, 1, 1))));
	place.constant("FLIP_Y", Transform3D(Basis::from_scale(Vector3(1, -1, 1))));
	place.constant("FLIP_Z", Transform3D(Basis::from_scale(Vector3(1, 1, -1))));
	// Unlike in the flat transform, basis and origin are separate fields here, so both are
	// registered directly.
	place.member<&Transform3D::basis>("basis");
	place.member<&Transform3D::origin>("origin");
	place.method<&Transform3D::rotated>("rotated", {"axis", "angle"});
	place.method<&Transform3D::rotated_local>("rotated_local", {"axis", "angle"});
	// A method and not static as on Basis, because the direction depends on the transform's own
	// origin.
	place.method<&Transform3D::looking_at>(
			"looking_at", {"target", "up", "use_model_front"}, {Vector3(0, 1, 0), false});
}

ENGINE_BUILTINS(projection) {
	using P = Projection;
	BuiltinBinder<P> b;
	b.constructor<make<P, Transform3D>>({"from"});
	b.constructor<make<P, Vector4, Vector4, Vector4, Vector4>>({"x_axis", "y_axis", "z_axis", "w_axis"});
	// The position in this list is the value of the constant: PLANE_NEAR is 0 and PLANE_BOTTOM is
	// 5. These are the numbers that get_projection_plane takes, so the order must not change.
	static constexpr const char *PLANES[] = {
			"PLANE_NEAR", "PLANE_FAR", "PLANE_LEFT", "PLANE_TOP", "PLANE_RIGHT", "PLANE_BOTTOM"};
	for (int i = 0; i < (int)std::size(PLANES); i++) {
		b.constant(PLANES[i], i);
	}
	b.constant("IDENTITY", P());
	// The four empty columns have to be spelled out, as a default Projection is the identity.
	b.constant("ZERO", P(Vector4(), Vector4(), Vector4(), Vector4()));
	element<0>(b, "x");
	element<1>(b, "y");
	element<2>(b, "z");
	element<3>(b, "w");
	b.static_method<&P::create_depth_correction>("create_depth_correction", {"flip_y"});
	b.static_method<&P::create_light_atlas_rect>("create_light_atlas_rect", {"rect"});
	b.static_method<&P::create_perspective>(
			"create_perspective", {"fovy", "aspect", "z_near", "z_far", "flip_fov"}, {false});
	// Here flip_fov is followed by further required parameters, so it cannot have the default it
	// has in create_perspective.
	b.static_method<&P::create_perspective_hmd>("create_perspective_hmd",
			{"fovy", "aspect", "z_near", "z_far", "flip_fov", "eye", "intraocular_dist", "convergence_dist"});
	b.static_method<&P::create_for_hmd>("create_for_hmd",
			{"eye", "aspect", "intraocular_dist", "display_width", "display_to_lens", "oversample", "z_near", "z_far"});
	b.static_method<&P::create_orthogonal>("create_orthogonal", {"left", "right", "bottom", "top", "z_near", "z_far"});
	b.static_method<&P::create_orthogonal_aspect>(
			"create_orthogonal_aspect", {"size", "aspect", "z_near", "z_far", "flip_fov"}, {false});
	b.static_method<&P::create_frustum>("create_frustum", {"left", "right", "bottom", "top", "z_near", "z_far"});
	b.static_method<&P::create_frustum_aspect>(
			"create_frustum_aspect", {"size", "aspect", "offset", "z_near", "z_far", "flip_fov"}, {false});
	b.static_method<&P::create_fit_aabb>("create_fit_aabb", {"aabb"});
	b.static_method<&P::get_fovy>("get_fovy", {"fovx", "aspect"});
	b.method<&P::determinant>("determinant");
	b.method<&P::perspective_znear_adjusted>("perspective_znear_adjusted", {"new_znear"});
	b.method<&P::get_projection_plane>("get_projection_plane", {"plane"});
	b.method<&P::flipped_y>("flipped_y");
	b.method<&P::jitter_offseted>("jitter_offseted", {"offset"});
	b.method<&P::get_z_far>("get_z_far");
	b.method<&P::get_z_near>("get_z_near");
	b.method<&P::get_aspect>("get_aspect");
	b.method<&P::get_fov>("get_fov");
	b.method<&P::is_orthogonal>("is_orthogonal");
	b.method<&P::get_viewport_half_extents>("get_viewport_half_extents");
	b.method<&P::get_far_plane_half_extents>("get_far_plane_half_extents");
	b.method<&P::inverse>("inverse");
	b.method<&P::get_pixels_per_meter>("get_pixels_per_meter", {"for_pixel_width"});
	b.method<&P::get_lod_multiplier>("get_lod_multiplier");
}

// Colours.

/// A reading of a colour that can also be written, such as its hue.
template <auto Get, auto Set>
static void color_part(BuiltinBinder<Color> &b, const char *p_name) {
	using Value = decltype((std::declval<const Color &>().*Get)());
	// Turns a pair of member functions into the plain functions that property expects. The value
	// type comes from the getter, so a script value is converted to it before the setter runs.
	property<[](const Color &p) { return (p.*Get)(); }, [](Color &r, Value p_value) { (r.*Set)(p_value); }>(b, p_name);
}

ENGINE_BUILTINS(color) {
	using C = Color;
	BuiltinBinder<C> b;
	// Copies a colour but replaces its alpha.
	b.constructor<make<Color, Color, float>>({"from", "alpha"});
	b.constructor<make<Color, float, float, float>>({"r", "g", "b"});
	b.constructor<make<Color, float, float, float, float>>({"r", "g", "b", "a"});
	b.constructor<make<Color, String>>({"code"});
	b.constructor<make<Color, String, float>>({"code", "alpha"});
	for (const NamedColor &color : NAMED_COLORS) {
		// The table keeps each colour as one packed number with red in the highest byte and alpha
		// in the lowest, so 0xff0000ff is opaque red.
		b.constant(color.name, Color::hex(color.rgba));
	}
	element<0>(b, "r");
	element<1>(b, "g");
	element<2>(b, "b");
	element<3>(b, "a");
	// The 8-bit views run from 0 to 255 over the same stored floats, so 255 stands for 1.0. No
	// second copy exists that could fall out of step.
	color_part<&C::get_r8, &C::set_r8>(b, "r8");
	color_part<&C::get_g8, &C::set_g8>(b, "g8");
	color_part<&C::get_b8, &C::set_b8>(b, "b8");
	color_part<&C::get_a8, &C::set_a8>(b, "a8");
	// Hue, saturation and value are worked out from red, green and blue on reading, and writing
	// one rebuilds those three.
	color_part<&C::get_h, &C::set_h>(b, "h");
	color_part<&C::get_s, &C::set_s>(b, "s");
	color_part<&C::get_v, &C::set_v>(b, "v");
	color_part<&C::get_ok_hsl_h, &C::set_ok_hsl_h>(b, "ok_hsl_h");
	color_part<&C::get_ok_hsl_s, &C::set_ok_hsl_s>(b, "ok_hsl_s");
	color_part<&C::get_ok_hsl_l, &C::set_ok_hsl_l>(b, "ok_hsl_l");
	// The letters name the channels from the highest bits to the lowest: opaque red is 0xffff0000
	// here and 0xff0000ff from to_rgba32.
	b.method<&C::to_argb32>("to_argb32");
	b.method<&C::to_abgr32>("to_abgr32");
	b.method<&C::to_rgba32>("to_rgba32");
	// The 64-bit forms keep the same channel orders but give each channel 16 bits.
	b.method<&C::to_argb64>("to_argb64");
	b.method<&C::to_abgr64>("to_abgr64");
	b.method<&C::to_rgba64>("to_rgba64");
	// Gives eight digits by default and six when with_alpha is false.
	b.method<&C::to_html>("to_html", {"with_alpha"}, {true});
	// Without arguments every channel, alpha included, is held between 0 and 1.
	b.method<&C::clamp>("clamp", {"min", "max"}, {Color(0, 0, 0, 0), Color(1, 1, 1, 1)});
	b.method<&C::inverted>("inverted");
	b.method<&C::lerp>("lerp", {"to", "weight"});
	b.method<&C::lightened>("lightened", {"amount"});
	b.method<&C::darkened>("darkened", {"amount"});
	b.method<&C::blend>("blend", {"over"});
	b.method<&C::get_luminance>("get_luminance");
	b.method<&C::srgb_to_linear>("srgb_to_linear");
	b.method<&C::linear_to_srgb>("linear_to_srgb");
	b.method<&C::is_equal_approx>("is_equal_approx", {"to"});
	// Reads the layout that to_rgba32 writes, and hex64 reads that of to_rgba64. The two widths
	// are not interchangeable.
	b.static_method<&C::hex>("hex", {"hex"});
	b.static_method<&C::hex64>("hex64", {"hex"});
	b.static_method<&C::html>("html", {"rgba"});
	b.static_method<&C::html_is_valid>("html_is_valid", {"color"});
	// The default here is the colour returned when the text cannot be read, and the caller has to
	// supply it.
	b.static_method<&C::from_string>("from_string", {"str", "default"});
	b.static_method<&C::from_hsv>("from_hsv", {"h", "s", "v", "alpha"}, {1.0});
	b.static_method<&C::from_ok_hsl>("from_ok_hsl", {"h", "s", "l", "alpha"}, {1.0});
	b.static_method<&C::from_rgbe9995>("from_rgbe9995", {"rgbe"});
	// Channels are integers from 0 to 255, so the opaque default is 255 where the float forms
	// above use 1.0.
	b.static_method<&C::from_rgba8>("from_rgba8", {"r8", "g8", "b8", "a8"}, {255});
}

} // namespace engine
