// Rectangles, boxes and planes.
//
// The rectangles and the box are one idea in three vector types, so what they share is written once: a shape has a
// `position` and a `size`, and each axis is looked at by itself.
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/aabb.hpp>
#include <godot_cpp/variant/plane.hpp>
#include <godot_cpp/variant/rect2.hpp>
#include <godot_cpp/variant/rect2i.hpp>
#include <godot_cpp/variant/string.hpp>
#include <godot_cpp/variant/transform2d.hpp>
#include <godot_cpp/variant/variant.hpp>

using namespace godot;

// Answers how rectangles, boxes and planes lie to each other and to points and lines. The
// templates do the work for Rect2, Rect2i and AABB, looping over as many axes as the type of
// `position` has; the class methods mostly pass themselves on to them. Many methods first report a
// negative size, but this is a message and no more: the calculation still runs on the values as
// they are. Planes share none of this and rest on one equation, by which a point lies on the plane
// when its dot product with `normal` equals `d`.
template <typename Box>
static constexpr int AXES = std::decay_t<decltype(Box::position)>::AXIS_COUNT;

/// Whether two boxes have something in common on every axis; a common edge counts only when asked.
template <typename Box>
static bool overlap(const Box &p_a, const Box &p_b, bool p_edges_count) {
	for (int i = 0; i < AXES<Box>; i++) {
		const auto end_a = p_a.position[i] + p_a.size[i];
		const auto end_b = p_b.position[i] + p_b.size[i];
		// Being apart on a single axis is enough to be apart. Spans 0 to 2 and 2 to 5 get past
		// this test, since they share the edge at 2; the next test turns them away unless edges
		// count.
		if (p_a.position[i] > end_b || end_a < p_b.position[i]) {
			return false;
		}
		if (!p_edges_count && (p_a.position[i] == end_b || end_a == p_b.position[i])) {
			return false;
		}
	}
	return true;
}

// Common edges are allowed: a span of 5 to 10 is held by one of 0 to 10, and a box holds itself.
template <typename Box>
static bool holds(const Box &p_outer, const Box &p_inner) {
	for (int i = 0; i < AXES<Box>; i++) {
		if (p_inner.position[i] < p_outer.position[i] ||
				p_inner.position[i] + p_inner.size[i] > p_outer.position[i] + p_outer.size[i]) {
			return false;
		}
	}
	return true;
}

template <typename Box>
static Box common_part(const Box &p_a, const Box &p_b, bool p_edges_count) {
	// Without this test boxes that are apart would get a negative size: 0 to 2 and 5 to 6 would
	// begin at 5 and end at 2. They give an empty box at the origin instead. When edges count,
	// touching boxes give a part whose size is 0 along that axis.
	if (!overlap(p_a, p_b, p_edges_count)) {
		return Box();
	}
	const auto begin = p_a.position.max(p_b.position);
	return Box(begin, p_a.get_end().min(p_b.get_end()) - begin);
}

// Gaps between the two are covered as well: 0 to 2 and 5 to 6 give 0 to 6.
template <typename Box>
static Box around_both(const Box &p_a, const Box &p_b) {
	const auto begin = p_a.position.min(p_b.position);
	return Box(begin, p_a.get_end().max(p_b.get_end()) - begin);
}

// Both ends are worked out before the box is written, because `get_end` depends on the old
// position and size. A point inside changes nothing; the point 5 stretches a span of 0 to 2 to 0
// to 5.
template <typename Box, typename Point>
static void reach(Box &r_box, const Point &p_point) {
	const Point begin = r_box.position.min(p_point);
	const Point end = r_box.get_end().max(p_point);
	r_box = Box(begin, end - begin);
}

// Where the size is negative, the position moves back by it, so the same area is covered: position
// 5 with size -3 becomes position 2 with size 3. Axes with a positive size add 0.
template <typename Box>
static Box upright(const Box &p_box) {
	return Box(p_box.position + p_box.size.min(decltype(p_box.size)()), p_box.size.abs());
}

// Axes are chosen independently, and a direction of 0 keeps the low side. With size (2, 4) and
// direction (1, -1) the corner is the position plus (2, 0).
template <typename Box, typename Point>
static Point farthest_corner(const Box &p_box, const Point &p_direction) {
	Point corner = p_box.position;
	for (int i = 0; i < AXES<Box>; i++) {
		corner[i] += p_direction[i] > 0 ? p_box.size[i] : 0;
	}
	return corner;
}

/// Where a line enters a box, as a part of the way, by cutting the line axis by axis. -1 when it misses; `r_axis` is
/// the face that was met, or -1 when the line starts inside.
template <typename Box, typename Point>
static real_t entry(const Box &p_box, const Point &p_from, const Point &p_way, real_t p_longest, int &r_axis) {
	// What lies between `begin` and `end` is the part of the line that is inside on the axes seen
	// so far. It starts as the whole line and can only shrink.
	real_t begin = 0;
	real_t end = p_longest;
	r_axis = -1;
	for (int i = 0; i < AXES<Box>; i++) {
		const real_t low = p_box.position[i];
		const real_t high = low + p_box.size[i];
		// A line that runs along this axis's faces never crosses them, and dividing by 0 would
		// spoil the numbers. It is inside for its whole length or not at all; lying on a face
		// counts as inside.
		if (p_way[i] == 0) {
			if (p_from[i] < low || p_from[i] > high) {
				return -1;
			}
			continue;
		}
		// The face met first depends on the direction. From 0 with a way of 10, a span of 2 to 4
		// is entered at 0.2 and left at 0.4; from 10 with a way of -10 it is entered through its
		// high face at 0.6.
		const real_t near = ((p_way[i] > 0 ? low : high) - p_from[i]) / p_way[i];
		const real_t far = ((p_way[i] > 0 ? high : low) - p_from[i]) / p_way[i];
		// A face behind the start, or one the start lies on, doesn't count as met, so the axis
		// stays -1 there. When a corner is hit exactly, the lower axis keeps the hit.
		if (near > begin) {
			begin = near;
			r_axis = i;
		}
		end = MIN(end, far);
		// The line left on one axis before it entered on another, or the box lies behind the
		// start. Equal values still count, so grazing a corner is a hit.
		if (end < begin) {
			return -1;
		}
	}
	return begin;
}

// Both results are optional and are written on a hit only, so after a miss they hold what they
// held before.
template <typename Box, typename Point>
static bool meets(
		const Box &p_box, const Point &p_from, const Point &p_way, real_t p_longest, Point *r_point, Point *r_normal) {
	int axis = -1;
	const real_t place = entry(p_box, p_from, p_way, p_longest, axis);
	if (place < 0) {
		return false;
	}
	if (r_normal) {
		*r_normal = Point();
		// The normal points against the line's way on the axis that was met. A line that starts
		// inside met no face: its normal stays zero and its point is the start itself.
		if (axis >= 0) {
			(*r_normal)[axis] = p_way[axis] > 0 ? -1.0f : 1.0f;
		}
	}
	if (r_point) {
		*r_point = p_from + p_way * place;
	}
	return true;
}

template <typename Box>
static String words(const Box &p_box) {
	return "[P: " + (String)p_box.position + ", S: " + (String)p_box.size + "]";
}

/// A negative size is a mistake of the caller that the answers would hide.
#define WARN_OF_NEGATIVE_SIZE(m_is_negative, m_type)                                                                   \
	if (unlikely(m_is_negative)) {                                                                                     \
		ERR_PRINT(#m_type " size is negative, this is not supported. Use " #m_type ".abs() to get a " #m_type          \
						  " with a positive size.");                                                                   \
	}
// One negative axis is enough. A size of 0 is no mistake, so empty boxes are not reported.
static bool negative(const Vector2 &p_size) { return p_size.x < 0 || p_size.y < 0; }
static bool negative(const Vector2i &p_size) { return p_size.x < 0 || p_size.y < 0; }
static bool negative(const Vector3 &p_size) { return p_size.x < 0 || p_size.y < 0 || p_size.z < 0; }

// Rect2.

bool Rect2::intersects(const Rect2 &p_rect, const bool p_include_borders) const {
	WARN_OF_NEGATIVE_SIZE(negative(size) || negative(p_rect.size), Rect2)
	return overlap(*this, p_rect, p_include_borders);
}
bool Rect2::encloses(const Rect2 &p_rect) const {
	WARN_OF_NEGATIVE_SIZE(negative(size) || negative(p_rect.size), Rect2)
	return holds(*this, p_rect);
}
// Rectangles that merely touch have no area in common and give the empty rectangle at the origin.
Rect2 Rect2::intersection(const Rect2 &p_rect) const { return common_part(*this, p_rect, false); }
Rect2 Rect2::merge(const Rect2 &p_rect) const {
	WARN_OF_NEGATIVE_SIZE(negative(size) || negative(p_rect.size), Rect2)
	return around_both(*this, p_rect);
}
real_t Rect2::distance_to(const Vector2 &p_point) const {
	// Clamping finds the nearest point of the rectangle, which for a point inside is the point
	// itself, at distance 0. From (13, 14) to a rectangle of 0 to 10 on both axes the nearest is
	// (10, 10), so the distance is about 5.
	return p_point.distance_to(p_point.clamp(position, get_end()));
}

bool Rect2::intersects_segment(const Point2 &p_from, const Point2 &p_to, Point2 *r_pos, Point2 *r_normal) const {
	// With the whole way as direction, parts from 0 to 1 lie on the segment, hence the limit of 1.
	return meets(*this, p_from, p_to - p_from, 1.0f, r_pos, r_normal);
}

/// Two boxes are apart exactly when they are apart along one of their four sides.
bool Rect2::intersects_transformed(const Transform2D &p_xform, const Rect2 &p_rect) const {
	const auto corners = [](const Rect2 &p_from, const Transform2D &p_place, Vector2 *r_corners) {
		for (int i = 0; i < 4; i++) {
			// The low bit of the index chooses the side in x and the next one the side in y, so
			// corner 2 is low in x and high in y.
			r_corners[i] = p_place.xform(p_from.position + p_from.size * Vector2((real_t)(i & 1), (real_t)(i >> 1)));
		}
	};
	Vector2 mine[4];
	Vector2 theirs[4];
	corners(*this, Transform2D(), mine);
	corners(p_rect, p_xform, theirs);
	// The first two are this rectangle's own directions, the others those of the transformed one.
	// They needn't have length 1, because both sets of corners are measured along the same axis
	// and stretch alike.
	const Vector2 axes[4] = {Vector2(1, 0), Vector2(0, 1), p_xform[0], p_xform[1]};
	for (const Vector2 &axis : axes) {
		real_t mine_low = axis.dot(mine[0]), mine_high = mine_low;
		real_t theirs_low = axis.dot(theirs[0]), theirs_high = theirs_low;
		for (int i = 1; i < 4; i++) {
			mine_low = MIN(mine_low, axis.dot(mine[i]));
			mine_high = MAX(mine_high, axis.dot(mine[i]));
			theirs_low = MIN(theirs_low, axis.dot(theirs[i]));
			theirs_high = MAX(theirs_high, axis.dot(theirs[i]));
		}
		// The shadows of both shapes on this axis have a gap between them. Shadows that just touch
		// have none, so touching counts as intersecting here.
		if (mine_low > theirs_high || theirs_low > mine_high) {
			return false;
		}
	}
	return true;
}

Rect2 Rect2::grow(real_t p_amount) const { return grow_individual(p_amount, p_amount, p_amount, p_amount); }
Rect2 Rect2::grow_side(Side p_side, real_t p_amount) const {
	// Hands the amount to the chosen side and 0 to the others.
	const auto on = [=](Side p_this) { return p_side == p_this ? p_amount : 0; };
	return grow_individual(on(SIDE_LEFT), on(SIDE_TOP), on(SIDE_RIGHT), on(SIDE_BOTTOM));
}
Rect2 Rect2::grow_individual(real_t p_left, real_t p_top, real_t p_right, real_t p_bottom) const {
	// Moving the left and top sides out shifts the position, and the size has to make up for it or
	// the right and bottom sides would move too. Growing a width of 10 at 5 by 2 gives position 3
	// and width 14. Negative amounts shrink.
	return Rect2(position - Vector2(p_left, p_top), size + Vector2(p_left + p_right, p_top + p_bottom));
}
Rect2 Rect2::expand(const Vector2 &p_vector) const {
	Rect2 grown = *this;
	grown.expand_to(p_vector);
	return grown;
}
void Rect2::expand_to(const Vector2 &p_vector) {
	WARN_OF_NEGATIVE_SIZE(negative(size), Rect2)
	reach(*this, p_vector);
}
Rect2 Rect2::abs() const { return upright(*this); }
Vector2 Rect2::get_support(const Vector2 &p_direction) const { return farthest_corner(*this, p_direction); }
Rect2::operator String() const { return words(*this); }
// Position and size lose their fractions separately, so the end can shift: position 1.5 with size
// 1.5 ends at 3, but becomes 1 and 1, which ends at 2.
Rect2::operator Rect2i() const { return Rect2i(position, size); }

// Rect2i.

bool Rect2i::intersects(const Rect2i &p_rect) const {
	WARN_OF_NEGATIVE_SIZE(negative(size) || negative(p_rect.size), Rect2i)
	return overlap(*this, p_rect, false);
}
bool Rect2i::encloses(const Rect2i &p_rect) const {
	WARN_OF_NEGATIVE_SIZE(negative(size) || negative(p_rect.size), Rect2i)
	return holds(*this, p_rect);
}
// Touching gives the empty rectangle, as for Rect2.
Rect2i Rect2i::intersection(const Rect2i &p_rect) const { return common_part(*this, p_rect, false); }
Rect2i Rect2i::merge(const Rect2i &p_rect) const {
	WARN_OF_NEGATIVE_SIZE(negative(size) || negative(p_rect.size), Rect2i)
	return around_both(*this, p_rect);
}
Rect2i Rect2i::grow(int32_t p_amount) const { return grow_individual(p_amount, p_amount, p_amount, p_amount); }
Rect2i Rect2i::grow_side(Side p_side, int32_t p_amount) const {
	const auto on = [=](Side p_this) { return p_side == p_this ? p_amount : 0; };
	return grow_individual(on(SIDE_LEFT), on(SIDE_TOP), on(SIDE_RIGHT), on(SIDE_BOTTOM));
}
Rect2i Rect2i::grow_individual(int32_t p_left, int32_t p_top, int32_t p_right, int32_t p_bottom) const {
	return Rect2i(position - Vector2i(p_left, p_top), size + Vector2i(p_left + p_right, p_top + p_bottom));
}
Rect2i Rect2i::expand(const Vector2i &p_vector) const {
	Rect2i grown = *this;
	grown.expand_to(p_vector);
	return grown;
}
void Rect2i::expand_to(const Point2i &p_vector) {
	WARN_OF_NEGATIVE_SIZE(negative(size), Rect2i)
	reach(*this, p_vector);
}
Rect2i Rect2i::abs() const { return upright(*this); }
Rect2i::operator String() const { return words(*this); }
Rect2i::operator Rect2() const { return Rect2(position, size); }

// AABB.

bool AABB::intersects(const AABB &p_aabb) const {
	WARN_OF_NEGATIVE_SIZE(negative(size) || negative(p_aabb.size), AABB)
	return overlap(*this, p_aabb, false);
}
bool AABB::intersects_inclusive(const AABB &p_aabb) const {
	WARN_OF_NEGATIVE_SIZE(negative(size) || negative(p_aabb.size), AABB)
	return overlap(*this, p_aabb, true);
}
bool AABB::encloses(const AABB &p_aabb) const {
	WARN_OF_NEGATIVE_SIZE(negative(size) || negative(p_aabb.size), AABB)
	return holds(*this, p_aabb);
}
AABB AABB::merge(const AABB &p_with) const {
	WARN_OF_NEGATIVE_SIZE(negative(size) || negative(p_with.size), AABB)
	return around_both(*this, p_with);
}
/// Boxes that touch have a face in common, so unlike a rectangle's this one keeps it.
AABB AABB::intersection(const AABB &p_aabb) const { return common_part(*this, p_aabb, true); }

bool AABB::intersects_segment(
		const Vector3 &p_from, const Vector3 &p_to, Vector3 *r_intersection_point, Vector3 *r_normal) const {
	return meets(*this, p_from, p_to - p_from, 1.0f, r_intersection_point, r_normal);
}
bool AABB::find_intersects_ray(
		const Vector3 &p_from, const Vector3 &p_dir, Vector3 *r_intersection_point, Vector3 *r_normal) const {
	// No limit on the length makes this a ray. The direction needn't have length 1, since its
	// length cancels out when the point is worked out.
	return meets(*this, p_from, p_dir, (real_t)Math::INF, r_intersection_point, r_normal);
}
Variant AABB::intersects_segment_bind(const Vector3 &p_from, const Vector3 &p_to) const {
	Vector3 point;
	// Null stands for a miss, because the zero vector can be a real meeting point.
	return intersects_segment(p_from, p_to, &point) ? Variant(point) : Variant();
}
Variant AABB::intersects_ray_bind(const Vector3 &p_from, const Vector3 &p_dir) const {
	Vector3 point;
	return find_intersects_ray(p_from, p_dir, &point) ? Variant(point) : Variant();
}

/// A plane cuts the box when there are corners on both sides of it.
bool AABB::intersects_plane(const Plane &p_plane) const {
	// The two supports are the corners farthest to either side of the plane. Exactly touching is
	// decided by side: for a plane at height 0 facing up, a box from 0 to 2 is cut and one from -2
	// to 0 is not.
	return p_plane.distance_to(get_support(p_plane.normal)) > 0 &&
			p_plane.distance_to(get_support(-p_plane.normal)) <= 0;
}

Vector3 AABB::get_support(const Vector3 &p_direction) const { return farthest_corner(*this, p_direction); }

static Vector3 unit_axis(int p_axis) {
	Vector3 axis;
	axis[p_axis] = 1;
	return axis;
}
int AABB::get_longest_axis_index() const {
	// Strict comparisons let the lower axis win a tie, so a cube gives 0 and a size of (1, 3, 3)
	// gives 1. The shortest axis breaks ties in the same way.
	const int axis = size.y > size.x ? 1 : 0;
	return size.z > size[axis] ? 2 : axis;
}
int AABB::get_shortest_axis_index() const {
	const int axis = size.y < size.x ? 1 : 0;
	return size.z < size[axis] ? 2 : axis;
}
Vector3 AABB::get_longest_axis() const { return unit_axis(get_longest_axis_index()); }
Vector3 AABB::get_shortest_axis() const { return unit_axis(get_shortest_axis_index()); }

AABB AABB::grow(real_t p_by) const {
	const Vector3 by(p_by, p_by, p_by);
	// The size grows by twice the amount, once for the side that the position moved and once for
	// the opposite one.
	return AABB(position - by, size + by * 2.0f);
}

/// Corners are counted with z changing fastest, then y, then x.
Vector3 AABB::get_endpoint(int p_point) const {
	ERR_FAIL_INDEX_V(p_point, 8, Vector3());
	// The three bits of the index are x, y and z from the top: corner 5 is 101 in binary, so high
	// in x, low in y and high in z.
	return position + size * Vector3((real_t)(p_point >> 2), (real_t)(p_point >> 1 & 1), (real_t)(p_point & 1));
}

/// Each edge joins two corners; the four at the bottom come first, then those at the top, then the upright ones.
void AABB::get_edge(int p_edge, Vector3 &r_from, Vector3 &r_to) const {
	ERR_FAIL_INDEX(p_edge, 12);
	// The two numbers of a pair are corners for `get_endpoint` and differ in one bit, which is the
	// axis the edge runs along: 5 and 4 differ in z. A bad index leaves both results untouched.
	static constexpr int ENDS[12][2] = {
			{4, 0}, {5, 4}, {1, 5}, {0, 1}, {2, 6}, {6, 7}, {7, 3}, {3, 2}, {0, 2}, {1, 3}, {4, 6}, {5, 7}};
	r_from = get_endpoint(ENDS[p_edge][0]);
	r_to = get_endpoint(ENDS[p_edge][1]);
}

AABB AABB::expand(const Vector3 &p_vector) const {
	AABB grown = *this;
	grown.expand_to(p_vector);
	return grown;
}
void AABB::expand_to(const Vector3 &p_vector) {
	WARN_OF_NEGATIVE_SIZE(negative(size), AABB)
	reach(*this, p_vector);
}

void AABB::project_range_in_plane(const Plane &p_plane, real_t &r_min, real_t &r_max) const {
	const Vector3 half = size * 0.5f;
	// How far the box reaches from its centre along the normal. Absolute values pick the farthest
	// corner whatever the normal's signs. A box of 0 to 2 on all axes and a plane at height 0
	// facing up give a centre distance of 1 and a reach of 1, so a range of 0 to 2.
	const real_t length = p_plane.normal.abs().dot(half);
	const real_t distance = p_plane.distance_to(position + half);
	r_min = distance - length;
	r_max = distance + length;
}

AABB AABB::abs() const { return upright(*this); }
AABB::operator String() const { return words(*this); }

// Plane.

Plane::Plane(const Vector3 &p_point1, const Vector3 &p_point2, const Vector3 &p_point3, ClockDirection p_dir) :
		normal((p_dir == CLOCKWISE ? (p_point1 - p_point3).cross(p_point1 - p_point2)
								   : (p_point1 - p_point2).cross(p_point1 - p_point3))
						.normalized()),
		d(normal.dot(p_point1)) {}

// `d` has to shrink along with the normal or the plane would move: normal (0, 2, 0) with `d` 6
// becomes (0, 1, 0) with 3. A normal of length 0 has no direction and gives the default plane.
void Plane::normalize() {
	const real_t length = normal.length();
	*this = length == 0 ? Plane() : Plane(normal / length, d / length);
}
Plane Plane::normalized() const {
	Plane unit = *this;
	unit.normalize();
	return unit;
}

Vector3 Plane::get_any_perpendicular_normal() const {
	// Starting from an axis almost parallel to the normal would leave next to nothing after the
	// subtraction below, too little to normalize well. Taking away the part along the normal this
	// way needs a normal of length 1.
	const Vector3 other = Math::abs(normal.x) > 0.99f ? Vector3(0, 1, 0) : Vector3(1, 0, 0);
	return (other - normal * normal.dot(other)).normalized();
}

bool Plane::intersect_3(const Plane &p_plane1, const Plane &p_plane2, Vector3 *r_result) const {
	const Vector3 &a = normal;
	const Vector3 &b = p_plane1.normal;
	const Vector3 &c = p_plane2.normal;
	// This is the determinant of the three normals. Near 0 the planes have no single common point,
	// as when two are parallel. Otherwise Cramer's rule gives the point: planes at x 1, y 2 and z
	// 3 have volume 1 and meet in (1, 2, 3).
	const real_t volume = a.cross(b).dot(c);
	if (Math::is_zero_approx(volume)) {
		return false;
	}
	if (r_result) {
		*r_result = (b.cross(c) * d + c.cross(a) * p_plane1.d + a.cross(b) * p_plane2.d) / volume;
	}
	return true;
}

bool Plane::intersects_ray(const Vector3 &p_from, const Vector3 &p_dir, Vector3 *p_intersection) const {
	// How much the distance to the plane changes over one whole direction. Near 0 the ray runs
	// along the plane, and even one lying in it counts as a miss. The place for the result is
	// written on a hit only and must be there.
	const real_t slope = normal.dot(p_dir);
	if (Math::is_zero_approx(slope)) {
		return false;
	}
	const real_t place = (d - normal.dot(p_from)) / slope;
	// Rounding can put a ray that starts on the plane slightly behind it, so a small margin keeps
	// that a hit.
	if (place < -(real_t)CMP_EPSILON) {
		return false; // Behind the ray's start.
	}
	*p_intersection = p_from + p_dir * place;
	return true;
}

bool Plane::intersects_segment(const Vector3 &p_begin, const Vector3 &p_end, Vector3 *p_intersection) const {
	const Vector3 way = p_end - p_begin;
	const real_t slope = normal.dot(way);
	if (Math::is_zero_approx(slope)) {
		return false;
	}
	// The part of the way at which the plane is met: from height 1 to 9, a plane at height 5 is
	// met at 4 / 8, or 0.5. The margin below applies at both ends of the segment.
	const real_t place = (d - normal.dot(p_begin)) / slope;
	if (place < -(real_t)CMP_EPSILON || place > 1.0f + (real_t)CMP_EPSILON) {
		return false;
	}
	*p_intersection = p_begin + way * place;
	return true;
}

Variant Plane::intersect_3_bind(const Plane &p_plane1, const Plane &p_plane2) const {
	Vector3 point;
	return intersect_3(p_plane1, p_plane2, &point) ? Variant(point) : Variant();
}
Variant Plane::intersects_ray_bind(const Vector3 &p_from, const Vector3 &p_dir) const {
	Vector3 point;
	return intersects_ray(p_from, p_dir, &point) ? Variant(point) : Variant();
}
Variant Plane::intersects_segment_bind(const Vector3 &p_begin, const Vector3 &p_end) const {
	Vector3 point;
	return intersects_segment(p_begin, p_end, &point) ? Variant(point) : Variant();
}

Plane::operator String() const { return "[N: " + (String)normal + ", D: " + String::num_real(d, true) + "]"; }
