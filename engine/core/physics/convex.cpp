// The gap between two convex shapes.
//
// All differences between a point of one and a point of the other form a convex body themselves, and its distance from
// the origin is the gap. We walk towards the origin with a simplex of at most four of its corners: find the simplex's
// point nearest to the origin, add the body's corner that lies farthest that way, drop what no longer matters. When the
// origin is inside, the shapes overlap, and the shortest way out is across a face or across a pair of edges.
#include "core/physics/convex.hpp"

#include <algorithm>
#include <limits>

namespace engine {

using godot::Basis;
using godot::Transform2D;
using godot::Transform3D;
using godot::Vector2;
using godot::Vector3;

Transform3D upright(const Transform2D &p_flat) {
	const Vector2 x = p_flat.columns[0], y = p_flat.columns[1], origin = p_flat.columns[2];
	return Transform3D(
			Basis(Vector3(x.x, x.y, 0), Vector3(y.x, y.y, 0), Vector3(0, 0, 1)), Vector3(origin.x, origin.y, 0));
}
Transform2D flattened(const Transform3D &p_upright) {
	const Vector3 x = p_upright.basis.get_column(0), y = p_upright.basis.get_column(1), origin = p_upright.origin;
	return Transform2D(Vector2(x.x, x.y), Vector2(y.x, y.y), Vector2(origin.x, origin.y));
}

static Point lower(const Point &p_a, const Point &p_b) {
	return {std::min(p_a.x, p_b.x), std::min(p_a.y, p_b.y), std::min(p_a.z, p_b.z)};
}
static Point higher(const Point &p_a, const Point &p_b) {
	return {std::max(p_a.x, p_b.x), std::max(p_a.y, p_b.y), std::max(p_a.z, p_b.z)};
}
Box Box::with(const Box &p_other) const { return {lower(low, p_other.low), higher(high, p_other.high)}; }
Box Box::grown(double p_by) const {
	const Point by(p_by, p_by, p_by);
	return {low - by, high + by};
}
bool Box::is_sound() const {
	return low.x <= high.x && low.y <= high.y && low.z <= high.z && std::isfinite((high - low).length());
}

Convex Convex::placed(const Transform3D &p_place) const {
	Convex there;
	place(p_place, there);
	return there;
}
void Convex::place(const Transform3D &p_place, Convex &r_there) const {
	const Point x(p_place.basis.get_column(0)), y(p_place.basis.get_column(1)), z(p_place.basis.get_column(2));
	const Point origin(p_place.origin);
	const auto turned = [&](const Point &p_way) { return x * p_way.x + y * p_way.y + z * p_way.z; };
	// Stretching tilts a slope the other way than what runs along it.
	const Point across_x = y.cross(z), across_y = z.cross(x), across_z = x.cross(y);

	r_there.radius = radius * std::max(x.length(), y.length());
	r_there.points.clear();
	r_there.faces.clear();
	r_there.edges.clear();
	r_there.box = Box();
	if (x.dot(across_x) == 0.0) {
		return;
	}
	for (const Point &point : points) {
		const Point now = turned(point) + origin;
		r_there.points.push_back(now);
		r_there.box = r_there.box.with({now, now});
	}
	r_there.box = r_there.box.grown(r_there.radius);
	for (const Point &face : faces) {
		r_there.faces.push_back((across_x * face.x + across_y * face.y + across_z * face.z).normalized());
	}
	for (const Point &edge : edges) {
		r_there.edges.push_back(turned(edge).normalized());
	}
}

void Convex::reach(const Point &p_way, double &r_least, double &r_most) const {
	r_least = std::numeric_limits<double>::infinity();
	r_most = -r_least;
	for (const Point &point : points) {
		const double far = point.dot(p_way);
		r_least = std::min(r_least, far);
		r_most = std::max(r_most, far);
	}
	r_least -= radius;
	r_most += radius;
}

namespace {

/// A corner of the body of differences, and the point of the second shape that it comes from.
struct Corner {
	Point difference;
	Point on_second;
};

struct Simplex {
	Corner corners[4];
	int count = 0;
	/// The point nearest to the origin.
	Corner nearest;
};

const Point &farthest(const Convex &p_shape, const Point &p_way) {
	return *std::max_element(p_shape.points.begin(), p_shape.points.end(),
			[&](const Point &p_a, const Point &p_b) { return p_a.dot(p_way) < p_b.dot(p_way); });
}

/// Solves up to three equations. False when they say the same twice.
bool solve(double (&r_rows)[3][4], int p_count) {
	const double least_pivot = 1e-12 * std::max({r_rows[0][0], r_rows[1][1], r_rows[2][2]});
	for (int column = 0; column < p_count; column++) {
		int best = column;
		for (int row = column + 1; row < p_count; row++) {
			best = std::abs(r_rows[row][column]) > std::abs(r_rows[best][column]) ? row : best;
		}
		std::swap(r_rows[column], r_rows[best]);
		const double pivot = r_rows[column][column];
		if (std::abs(pivot) <= least_pivot) {
			return false;
		}
		for (int row = 0; row < p_count; row++) {
			const double factor = row == column ? 0.0 : r_rows[row][column] / pivot;
			for (int i = column; i < 4; i++) {
				r_rows[row][i] -= factor * r_rows[column][i];
			}
		}
	}
	for (int row = 0; row < p_count; row++) {
		r_rows[row][3] /= r_rows[row][row];
	}
	return true;
}

/// The point nearest to the origin on the plane, line or corner through some corners, if it lies between them.
bool nearest_between(const Corner *const *p_corners, int p_count, Corner &r_nearest) {
	const Point &base = p_corners[0]->difference;
	Point sides[3];
	double rows[3][4] = {};
	for (int i = 0; i < p_count - 1; i++) {
		sides[i] = p_corners[i + 1]->difference - base;
	}
	for (int i = 0; i < p_count - 1; i++) {
		for (int j = 0; j < p_count - 1; j++) {
			rows[i][j] = sides[i].dot(sides[j]);
		}
		rows[i][3] = -sides[i].dot(base);
	}
	if (!solve(rows, p_count - 1)) {
		return false;
	}
	r_nearest = *p_corners[0];
	double share_of_base = 1.0;
	for (int i = 0; i < p_count - 1; i++) {
		const double share = rows[i][3];
		if (share < 0.0) {
			return false;
		}
		share_of_base -= share;
		r_nearest.difference += sides[i] * share;
		r_nearest.on_second += (p_corners[i + 1]->on_second - p_corners[0]->on_second) * share;
	}
	return share_of_base >= 0.0;
}

/// Finds the nearest point of the whole simplex and keeps only the corners that hold it.
void shrink(Simplex &r_simplex) {
	double least = std::numeric_limits<double>::infinity();
	Corner kept[4];
	int kept_count = 0;
	for (int chosen = 1; chosen < 1 << r_simplex.count; chosen++) {
		const Corner *corners[4];
		int count = 0;
		for (int i = 0; i < r_simplex.count; i++) {
			if (chosen >> i & 1) {
				corners[count++] = &r_simplex.corners[i];
			}
		}
		Corner nearest;
		if (!nearest_between(corners, count, nearest)) {
			continue;
		}
		const double distance = nearest.difference.dot(nearest.difference);
		if (distance < least) {
			least = distance;
			r_simplex.nearest = nearest;
			kept_count = count;
			std::transform(corners, corners + count, kept, [](const Corner *p_corner) { return *p_corner; });
		}
	}
	std::copy_n(kept, kept_count, r_simplex.corners);
	r_simplex.count = kept_count;
}

/// The shortest way to push the first out of the second.
Gap way_out(const Convex &p_first, const Point &p_offset, const Convex &p_second) {
	Gap gap;
	double least = std::numeric_limits<double>::infinity();
	const auto consider = [&](const Point &p_way) {
		double first_least, first_most, second_least, second_most;
		p_first.reach(p_way, first_least, first_most);
		p_second.reach(p_way, second_least, second_most);
		const double shift = p_offset.dot(p_way);
		const double forwards = second_most - first_least - shift;
		const double backwards = first_most + shift - second_least;
		if (std::min(forwards, backwards) < least) {
			least = std::min(forwards, backwards);
			gap.normal = forwards < backwards ? p_way : -p_way;
		}
	};
	for (const Convex *shape : {&p_first, &p_second}) {
		std::for_each(shape->faces.begin(), shape->faces.end(), consider);
	}
	for (const Point &edge : p_first.edges) {
		for (const Point &other : p_second.edges) {
			const Point across = edge.cross(other);
			if (across.dot(across) > 1e-8) {
				consider(across.normalized());
			}
		}
	}
	if (std::isinf(least)) {
		// Two round shapes about one centre: every way out is as good.
		consider(Point(0, 1, 0));
	}
	gap.distance = -least;
	gap.place = farthest(p_first, -gap.normal) + p_offset - gap.normal * p_first.radius;
	return gap;
}

} // namespace

Gap gap_between(const Convex &p_first, const Point &p_offset, const Convex &p_second) {
	constexpr int MOST_STEPS = 32;
	constexpr double NOTHING = 1e-12;
	const auto corner_towards = [&](const Point &p_way) -> Corner {
		const Point &on_second = farthest(p_second, -p_way);
		return {farthest(p_first, p_way) + p_offset - on_second, on_second};
	};
	Simplex simplex;
	simplex.corners[0] = simplex.nearest = corner_towards(Point(1, 0, 0));
	simplex.count = 1;
	double distance = simplex.nearest.difference.dot(simplex.nearest.difference);
	for (int step = 0; step < MOST_STEPS && distance > NOTHING; step++) {
		const Point &way = simplex.nearest.difference;
		const Corner next = corner_towards(-way);
		if (distance - way.dot(next.difference) <= 1e-10 * distance) {
			break;
		}
		simplex.corners[simplex.count++] = next;
		shrink(simplex);
		if (simplex.count == 4) {
			// The origin lies between all four.
			return way_out(p_first, p_offset, p_second);
		}
		const double now = simplex.nearest.difference.dot(simplex.nearest.difference);
		if (now >= distance) {
			break;
		}
		distance = now;
	}
	if (distance <= NOTHING) {
		return way_out(p_first, p_offset, p_second);
	}
	Gap gap;
	const double between_points = std::sqrt(distance);
	gap.normal = simplex.nearest.difference * (1.0 / between_points);
	gap.distance = between_points - p_first.radius - p_second.radius;
	gap.place = simplex.nearest.on_second + gap.normal * p_second.radius;
	return gap;
}

} // namespace engine
