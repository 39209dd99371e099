// A ball is entered where an equation says so, and a shape with plain sides where the ray is behind all of them. For the
// others the gap tells how far it is safe to go on: along a straight way it never shrinks faster than at first.
#include "core/physics/crossing.hpp"

#include <algorithm>

namespace engine {

// A ray is a single point without rounding, so gap_between and share_until take it like any other
// shape.
Ray::Ray(const Point &p_from, const Point &p_to) : motion(p_to - p_from) {
	start.points = {p_from};
	start.box = {p_from, p_from};
}

// Solves for the share at which the point is one radius from the centre and takes the earlier
// answer. From x = -3 with a motion of 4 towards a ball of radius 1 at 0, inner is 144 - 16 * 8 =
// 16 and the share (12 - 4) / 16 = 0.5.
static bool enters_ball(const Ray &p_ray, const Convex &p_ball, Entry &r_entry) {
	const Point way = p_ray.start.points[0] - p_ball.points[0];
	const double length_squared = p_ray.motion.dot(p_ray.motion);
	const double approach = -p_ray.motion.dot(way);
	const double outside = way.dot(way) - p_ball.radius * p_ball.radius;
	const double inner = approach * approach - length_squared * outside;
	// A ray without motion has no approach and leaves here, before the division by its squared
	// length.
	if (outside < 0.0 || approach <= 0.0 || inner <= 0.0) {
		return false;
	}
	r_entry.share = (approach - std::sqrt(inner)) / length_squared;
	r_entry.normal = (way + p_ray.motion * r_entry.share).normalized();
	return r_entry.share <= 1.0;
}

static bool enters_sides(const Ray &p_ray, const Convex &p_shape, Entry &r_entry) {
	constexpr double FAR = std::numeric_limits<double>::infinity();
	double in = -FAR, out = FAR;
	for (const Point &face : p_shape.faces) {
		double least, most;
		p_shape.reach(face, least, most);
		const double from = p_ray.start.points[0].dot(face), speed = p_ray.motion.dot(face);
		if (speed == 0.0) {
			if (from <= least || from >= most) {
				return false;
			}
			continue;
		}
		const bool forwards = speed > 0.0;
		const double now = ((forwards ? least : most) - from) / speed;
		out = std::min(out, ((forwards ? most : least) - from) / speed);
		// The side that is passed last is the one through which the ray comes in, so its direction
		// is kept.
		if (now > in) {
			in = now;
			r_entry.normal = forwards ? -face : face;
		}
	}
	r_entry.share = in;
	return in >= 0.0 && in <= 1.0 && in <= out;
}

bool enters(const Ray &p_ray, const Convex &p_shape, Entry &r_entry) {
	if (p_shape.points.size() == 1) {
		return enters_ball(p_ray, p_shape, r_entry);
	}
	if (p_shape.radius == 0.0 && p_shape.faces.size() > 1) {
		return enters_sides(p_ray, p_shape, r_entry);
	}
	if (gap_between(p_ray.start, Point(), p_shape).distance < 0.0) {
		return false;
	}
	r_entry.share = share_until(p_ray.start, p_ray.motion, p_shape, 0.0);
	if (r_entry.share < 0.0) {
		return false;
	}
	r_entry.normal = gap_between(p_ray.start, p_ray.motion * r_entry.share, p_shape).normal;
	return r_entry.normal.dot(p_ray.motion) < 0.0;
}

// Goes on by the gap divided by the speed of closing, then measures again. With 3 left and a
// motion of 4 straight at a wall, the first step gives a share of 0.75.
double share_until(const Convex &p_first, const Point &p_motion, const Convex &p_second, double p_gap) {
	constexpr int MOST_STEPS = 32;
	constexpr double NEVER = -1.0;
	const double length = p_motion.length();
	const double close_enough = 1e-9 * (1.0 + length);
	double share = 0.0;
	for (int step = 0; step < MOST_STEPS && share <= 1.0; step++) {
		const Gap gap = gap_between(p_first, p_motion * share, p_second);
		const double left = gap.distance - p_gap;
		if (left <= close_enough) {
			return share;
		}
		const double speed = -p_motion.dot(gap.normal);
		// Also catches a motion of zero, which would divide by zero below.
		if (speed <= 1e-9 * length) {
			return NEVER;
		}
		share += left / speed;
	}
	// When the steps run out, the share reached so far still counts.
	return share <= 1.0 ? share : NEVER;
}

} // namespace engine
