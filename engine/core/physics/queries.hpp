// Questions to space: what lies on a line, what a shape overlaps, and how far it may go.
//
// Shapes that only touch don't overlap. Places come in single precision, so there is a hair between the two.
#pragma once

#include "core/physics/space.hpp"

#include <godot_cpp/core/space_question.hpp>

namespace engine {

struct Found {
	const Solid *solid = nullptr;
	/// The number of its shape.
	int shape = 0;
	/// On its surface, outwards.
	Point place;
	Point normal;
};

bool concerns(const SpaceQuestion &p_question, const Solid &p_solid);

/// The first shape that a line enters. The solid is null when the way is free.
Found find_on_line(Space &p_space, const SpaceQuestion &p_question, const Point &p_from, const Point &p_to);

/// Everything that a shape overlaps, in the order of arrival; places and normals stay empty.
std::vector<Found> find_overlapping(
		Space &p_space, const SpaceQuestion &p_question, const Convex &p_shape, int p_most_results);
/// What the shape is deepest in. The solid is null when it is free.
Found find_deepest(Space &p_space, const SpaceQuestion &p_question, const Convex &p_shape);

struct FreeShare {
	/// The shape touches something here,
	double safe = 1.0;
	/// and overlaps it here.
	double unsafe = 1.0;
};
/// How much of a motion is free. What the shape overlaps already is not in the way.
FreeShare find_free_share(
		Space &p_space, const SpaceQuestion &p_question, const Convex &p_shape, const Point &p_motion);

} // namespace engine
