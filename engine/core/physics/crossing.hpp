// Where a straight way leads into a shape: for rays, and for shapes that are swept along.
#pragma once

#include "core/physics/convex.hpp"

namespace engine {

struct Ray {
	Convex start;
	Point motion;

	Ray(const Point &p_from, const Point &p_to);
};

/// Where a ray enters a shape: the share of its way up to there, and the surface's direction outwards.
struct Entry {
	double share = 0.0;
	Point normal;
};
/// False when it passes by, only touches or starts inside.
bool enters(const Ray &p_ray, const Convex &p_shape, Entry &r_entry);

/// The share of the motion after which the first shape is as close to the second as the gap, which is below 0 for one
/// that lies inside. Negative when that never happens.
double share_until(const Convex &p_first, const Point &p_motion, const Convex &p_second, double p_gap);

} // namespace engine
