// Polygons lose one ear after the other, which are triangles; then what still is convex together is joined again.
// The hull of points is found by looking along each line from one to another.
#include "core/physics/outlines.hpp"

#include <algorithm>
#include <optional>

namespace engine {

using godot::PackedVector2Array;
using godot::Vector2;

namespace {

using Corners = std::vector<Vector2>;

/// Above 0 when the way from the first to the last turns left in the middle, so to say.
double turn(const Vector2 &p_first, const Vector2 &p_middle, const Vector2 &p_last) {
	const Point in(p_middle - p_first), out(p_last - p_middle);
	return in.cross(out).z;
}

double area(const Corners &p_corners) {
	double twice = 0.0;
	for (size_t i = 2; i < p_corners.size(); i++) {
		twice += turn(p_corners[0], p_corners[i - 1], p_corners[i]);
	}
	return twice * 0.5;
}

/// The same polygon without corners that lie on each other, turning left.
Corners tidy(const PackedVector2Array &p_polygon) {
	Corners corners;
	for (const Vector2 &corner : p_polygon) {
		if (corners.empty() || corner != corners.back()) {
			corners.push_back(corner);
		}
	}
	while (corners.size() > 1 && corners.front() == corners.back()) {
		corners.pop_back();
	}
	if (area(corners) < 0.0) {
		std::reverse(corners.begin(), corners.end());
	}
	return corners;
}

bool is_convex(const Corners &p_corners) {
	const size_t count = p_corners.size();
	for (size_t i = 0; i < count; i++) {
		if (turn(p_corners[i], p_corners[(i + 1) % count], p_corners[(i + 2) % count]) < 0.0) {
			return false;
		}
	}
	return true;
}

/// Whether the triangle around a corner can be cut off.
bool is_ear(const Corners &p_corners, size_t p_corner) {
	const size_t count = p_corners.size();
	const Vector2 &a = p_corners[(p_corner + count - 1) % count], &b = p_corners[p_corner];
	const Vector2 &c = p_corners[(p_corner + 1) % count];
	return turn(a, b, c) > 0.0 && std::none_of(p_corners.begin(), p_corners.end(), [&](const Vector2 &p_other) {
		return p_other != a && p_other != b && p_other != c && turn(a, b, p_other) >= 0.0 &&
				turn(b, c, p_other) >= 0.0 && turn(c, a, p_other) >= 0.0;
	});
}

/// Empty when the polygon's sides cross.
std::vector<Corners> triangles_of(Corners p_corners) {
	std::vector<Corners> triangles;
	while (p_corners.size() > 2) {
		const size_t count = p_corners.size();
		size_t ear = 0;
		while (ear < count && !is_ear(p_corners, ear)) {
			ear++;
		}
		if (ear < count) {
			triangles.push_back({p_corners[(ear + count - 1) % count], p_corners[ear], p_corners[(ear + 1) % count]});
		} else {
			// What is left may be flat, or have corners in the middle of a side.
			ear = 0;
			while (ear < count &&
					turn(p_corners[(ear + count - 1) % count], p_corners[ear], p_corners[(ear + 1) % count]) != 0.0) {
				ear++;
			}
			if (ear == count) {
				return {};
			}
		}
		p_corners.erase(p_corners.begin() + (ptrdiff_t)ear);
	}
	return triangles;
}

/// Two polygons as one, if they share a side and are convex together.
std::optional<Corners> joined(const Corners &p_a, const Corners &p_b) {
	for (size_t i = 0; i < p_a.size(); i++) {
		const auto start = std::find(p_b.begin(), p_b.end(), p_a[(i + 1) % p_a.size()]);
		if (start == p_b.end() || (start + 1 == p_b.end() ? p_b.front() : *(start + 1)) != p_a[i]) {
			continue;
		}
		// Round the first from one end of the shared side to the other, then on round the second.
		Corners both;
		for (size_t j = 1; j <= p_a.size(); j++) {
			both.push_back(p_a[(i + j) % p_a.size()]);
		}
		const size_t from = (size_t)(start - p_b.begin());
		for (size_t j = 2; j < p_b.size(); j++) {
			both.push_back(p_b[(from + j) % p_b.size()]);
		}
		if (is_convex(both)) {
			return both;
		}
	}
	return std::nullopt;
}

constexpr double ROUNDING = 1e-5;

/// Seen along an edge of their hull, all points lie within less than half a turn. The outermost ones to both sides lie on
/// the two faces that meet there.
bool is_edge(const std::vector<Point> &p_points, const Point &p_start, const Point &p_way, double p_size,
		Point &r_right, Point &r_left) {
	const auto turn_to = [&](const Point &p_from, const Point &p_to) { return p_way.dot(p_from.cross(p_to)); };
	for (const Point &point : p_points) {
		Point aside = (point - p_start).along(p_way);
		if (aside.length() <= ROUNDING * p_size) {
			continue;
		}
		aside = aside.normalized();
		const double beyond_left = turn_to(r_left, aside), beyond_right = -turn_to(r_right, aside);
		if (beyond_left >= -ROUNDING && beyond_right >= -ROUNDING && aside.dot(r_left + r_right) < 0.0) {
			return false;
		}
		const bool is_first = r_left.dot(r_left) == 0.0;
		r_left = is_first || beyond_left > 0.0 ? aside : r_left;
		r_right = is_first || beyond_right > 0.0 ? aside : r_right;
	}
	return turn_to(r_right, r_left) > ROUNDING;
}

/// Keeps one for each pair of opposite ways.
void add_way(std::vector<Point> &r_ways, const Point &p_way) {
	const Point way = p_way.normalized();
	if (way.dot(way) > 0.0 && std::none_of(r_ways.begin(), r_ways.end(), [&](const Point &p_known) {
			const Point apart = p_known.cross(way);
			return apart.dot(apart) < 1e-10;
		})) {
		r_ways.push_back(way);
	}
}

} // namespace

std::vector<PackedVector2Array> convex_parts(const PackedVector2Array &p_polygon) {
	const Corners corners = tidy(p_polygon);
	std::vector<Corners> parts;
	if (corners.size() > 2 && is_convex(corners) && area(corners) > 0.0) {
		parts = {corners};
	} else {
		parts = triangles_of(corners);
	}
	for (size_t i = 0; i < parts.size(); i++) {
		for (size_t j = i + 1; j < parts.size(); j++) {
			if (const std::optional<Corners> both = joined(parts[i], parts[j])) {
				parts[i] = *both;
				parts.erase(parts.begin() + (ptrdiff_t)j);
				j = i;
			}
		}
	}
	std::vector<PackedVector2Array> polygons;
	for (const Corners &part : parts) {
		PackedVector2Array polygon;
		for (const Vector2 &corner : part) {
			polygon.push_back(corner);
		}
		polygons.push_back(polygon);
	}
	return polygons;
}

Convex outline_of_polygon(const PackedVector2Array &p_corners) {
	Convex outline;
	if (p_corners.size() < 3) {
		return outline;
	}
	Vector2 before = p_corners[p_corners.size() - 1];
	for (const Vector2 &corner : p_corners) {
		const Vector2 side = corner - before;
		outline.points.push_back(Point(corner));
		add_way(outline.faces, Point(side.y, -side.x, 0));
		before = corner;
	}
	return outline;
}

Convex hull_of(const std::vector<Point> &p_points) {
	Convex hull;
	double size = 0.0;
	for (const Point &point : p_points) {
		size = std::max(size, (point - p_points[0]).length());
	}
	for (const Point &start : p_points) {
		bool is_corner = false;
		for (const Point &end : p_points) {
			const Point edge = end - start;
			Point right, left;
			if (edge.length() > ROUNDING * size && is_edge(p_points, start, edge.normalized(), size, right, left)) {
				is_corner = true;
				add_way(hull.edges, edge);
				add_way(hull.faces, edge.cross(right));
				add_way(hull.faces, edge.cross(left));
			}
		}
		if (is_corner) {
			hull.points.push_back(start);
		}
	}
	return hull;
}

} // namespace engine
