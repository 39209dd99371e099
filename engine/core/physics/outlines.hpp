// Makes convex shapes of corners: what polygons and clouds of points collide as.
#pragma once

#include "core/physics/convex.hpp"

#include <godot_cpp/variant/packed_vector2_array.hpp>

namespace engine {

/// Cuts a polygon into few convex ones, whichever way round it goes. Empty when it has no area or its sides cross.
std::vector<godot::PackedVector2Array> convex_parts(const godot::PackedVector2Array &p_polygon);

/// The outline of a convex polygon. Fewer than three corners collide with nothing.
Convex outline_of_polygon(const godot::PackedVector2Array &p_corners);
/// The smallest convex shape around some points; empty when they all lie in one plane.
Convex hull_of(const std::vector<Point> &p_points);

} // namespace engine
