// How two shapes lie against each other. A crate stands on a whole side; with one touching point it would rock for ever.
#pragma once

#include "core/physics/convex.hpp"

namespace engine {

struct TouchingPoint {
	/// On the second shape.
	Point place;
	double gap = 0.0;
};

struct TouchingSide {
	static constexpr int MOST = 4;
	/// The way in which the first is pushed off the second.
	Point normal;
	TouchingPoint points[MOST];
	int count = 0;
	/// They lie against each other, unlike two corners that may as well pass each other by.
	bool is_flush = false;
};

/// The corners of the touching side of two shapes, the first of them moved by an offset. It starts from the gap between
/// them. What overlaps by less than a hair at the border doesn't count.
TouchingSide touching_side(const Convex &p_first, const Point &p_offset, const Convex &p_second, const Gap &p_gap,
		bool p_flat, double p_hair);

} // namespace engine
