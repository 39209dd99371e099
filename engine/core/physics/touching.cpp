// The touching side of two shapes: what of the one's side lies over the other's.
//
// This runs for every two things that touch in every step, so the lists here are kept from one call to the next.
#include "core/physics/touching.hpp"

#include <algorithm>

namespace engine {

namespace {

/// A flat side of a shape: a line in the flat world, a polygon in the other; or an edge or a corner where no side looks
/// that way.
struct Side {
	Point outwards;
	/// How straight it looks that way; below `LOOKS_THERE` it is no side.
	double straight = 0.0;
	std::vector<Point> corners;
};
/// A side that is turned away further than this touches with an edge.
constexpr double LOOKS_THERE = 0.9;

double farthest(const Convex &p_shape, const Point &p_way) {
	double most = -std::numeric_limits<double>::infinity();
	for (const Point &point : p_shape.points) {
		most = std::max(most, point.dot(p_way));
	}
	return most;
}

/// Around the side, one after the other.
void sort_around(Side &r_side) {
	Point middle;
	for (const Point &corner : r_side.corners) {
		middle += corner * (1.0 / (double)r_side.corners.size());
	}
	const Point right = (r_side.corners[0] - middle).normalized(), up = r_side.outwards.cross(right);
	const auto angle = [&](const Point &p_corner) {
		const Point arm = p_corner - middle;
		return std::atan2(arm.dot(up), arm.dot(right));
	};
	std::sort(r_side.corners.begin(), r_side.corners.end(),
			[&](const Point &p_a, const Point &p_b) { return angle(p_a) < angle(p_b); });
}

/// The side that looks most nearly in a way.
void find_side(const Convex &p_shape, const Point &p_way, bool p_flat, Side &r_side) {
	const size_t fewest_corners = p_flat ? 2 : 3;
	const double hair = 1e-4 * (p_shape.box.high - p_shape.box.low).length();
	r_side.straight = 0.0;
	static std::vector<Point> corners;
	for (const Point &face : p_shape.faces) {
		const double straight = face.dot(p_way);
		if (std::abs(straight) <= std::max(LOOKS_THERE, r_side.straight)) {
			continue;
		}
		const Point outwards = straight > 0.0 ? face : -face;
		const double height = farthest(p_shape, outwards);
		corners.clear();
		std::copy_if(p_shape.points.begin(), p_shape.points.end(), std::back_inserter(corners),
				[&](const Point &p_point) { return p_point.dot(outwards) > height - hair; });
		if (corners.size() >= fewest_corners) {
			r_side.straight = std::abs(straight);
			r_side.outwards = outwards;
			r_side.corners.swap(corners);
		}
	}
	if (r_side.straight > 0.0) {
		if (r_side.corners.size() > 2) {
			sort_around(r_side);
		}
		return;
	}
	// An edge, if there is a second corner that is nearly as far.
	constexpr double LEVEL = 0.05;
	const Point &corner = *std::max_element(p_shape.points.begin(), p_shape.points.end(),
			[&](const Point &p_a, const Point &p_b) { return p_a.dot(p_way) < p_b.dot(p_way); });
	r_side.corners.assign(1, corner);
	double least = LEVEL;
	for (const Point &other : p_shape.points) {
		const Point edge = corner - other;
		const double slope = edge.dot(p_way) / edge.length();
		if (slope < least) {
			least = slope;
			r_side.corners.resize(1);
			r_side.corners.push_back(other);
		}
	}
}

/// Keeps what lies on the near side of a plane.
void cut(std::vector<Point> &r_corners, const Point &p_outwards, double p_height) {
	static std::vector<Point> kept;
	kept.clear();
	const size_t count = r_corners.size();
	for (size_t i = 0; i < count; i++) {
		const Point &corner = r_corners[i], &next = r_corners[(i + 1) % count];
		const double beyond = corner.dot(p_outwards) - p_height, next_beyond = next.dot(p_outwards) - p_height;
		if (beyond <= 0.0) {
			kept.push_back(corner);
		}
		const bool closed = count > 2 || i == 0;
		if (closed && (beyond > 0.0) != (next_beyond > 0.0)) {
			kept.push_back(corner + (next - corner) * (beyond / (beyond - next_beyond)));
		}
	}
	r_corners.swap(kept);
}

/// Cuts off what lies beyond the borders of a side, or hardly within.
void cut_to(const Side &p_side, double p_hair, std::vector<Point> &r_corners) {
	const std::vector<Point> &border = p_side.corners;
	for (size_t i = 0; i < border.size() && !r_corners.empty(); i++) {
		const Point along = border[(i + 1) % border.size()] - border[i];
		const Point outwards = (border.size() == 2 ? -along : along.cross(p_side.outwards)).normalized();
		cut(r_corners, outwards, border[i].dot(outwards) - p_hair);
	}
}

/// Leaves the four that hold best: the nearest, the farthest from it, and the farthest to both sides of their line.
void keep_best(const Point &p_normal, std::vector<TouchingPoint> &r_points) {
	const auto bring_up = [&](size_t p_place, auto p_worth) {
		std::iter_swap(r_points.begin() + p_place,
				std::max_element(r_points.begin() + p_place, r_points.end(),
						[&](const TouchingPoint &p_a, const TouchingPoint &p_b) {
							return p_worth(p_a) < p_worth(p_b);
						}));
	};
	bring_up(0, [](const TouchingPoint &p_point) { return -p_point.gap; });
	const Point start = r_points[0].place;
	bring_up(1, [&](const TouchingPoint &p_point) { return (p_point.place - start).length(); });
	const Point beside = (r_points[1].place - start).cross(p_normal);
	bring_up(2, [&](const TouchingPoint &p_point) { return (p_point.place - start).dot(beside); });
	bring_up(3, [&](const TouchingPoint &p_point) { return -(p_point.place - start).dot(beside); });
	r_points.resize(TouchingSide::MOST);
}

} // namespace

TouchingSide touching_side(const Convex &p_first, const Point &p_offset, const Convex &p_second, const Gap &p_gap,
		bool p_flat, double p_hair) {
	TouchingSide touching;
	touching.normal = p_gap.normal;
	touching.points[0] = {p_gap.place, p_gap.distance};
	touching.count = 1;
	touching.is_flush = p_first.faces.empty() && p_second.faces.empty();
	if (touching.is_flush) {
		return touching;
	}
	static Side sides[2];
	find_side(p_first, -p_gap.normal, p_flat, sides[0]);
	find_side(p_second, p_gap.normal, p_flat, sides[1]);
	for (Point &corner : sides[0].corners) {
		corner += p_offset;
	}
	// The straighter side is the ground that the other lies on. A hair decides for the second, or they would take turns.
	const bool first_is_ground = sides[0].straight > sides[1].straight + 1e-3;
	const Side &ground = sides[!first_is_ground];
	std::vector<Point> &lying = sides[first_is_ground].corners;
	constexpr double STRAIGHT = 0.98;
	if (ground.straight < STRAIGHT) {
		return touching;
	}
	cut_to(ground, p_hair, lying);
	if (lying.empty()) {
		return touching;
	}
	touching.is_flush = true;
	touching.normal = first_is_ground ? -ground.outwards : ground.outwards;
	const double height = ground.corners[0].dot(ground.outwards) + p_first.radius + p_second.radius;
	static std::vector<TouchingPoint> points;
	points.clear();
	for (const Point &corner : lying) {
		const double gap = corner.dot(ground.outwards) - height;
		const Point onto_second =
				first_is_ground ? -ground.outwards * p_second.radius : -ground.outwards * (gap + p_first.radius);
		points.push_back({corner + onto_second, gap});
	}
	if (points.size() > TouchingSide::MOST) {
		keep_best(touching.normal, points);
	}
	touching.count = (int)points.size();
	std::copy(points.begin(), points.end(), touching.points);
	return touching;
}

} // namespace engine
