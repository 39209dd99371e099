// How bodies are moved by code: up to what is in the way, or sliding along it.
#pragma once

#include "core/physics/space.hpp"

namespace engine {

/// What a moved body touched, kept after the other body may be gone.
struct Touch {
	uint64_t collider = 0;
	Point normal;
	Point place;
	Point travel;
	Point remainder;
	double depth = 0.0;
};

/// Moves an offset until something is in the way, and tells what. The body itself stays where it is.
bool move_until_met(Solid &p_body, Point &r_offset, const Point &p_motion, double p_gap, Touch &r_touch);

struct SlideRules {
	Point up;
	/// Without it nothing is a floor or a ceiling: a ship, a hero seen from above.
	bool grounded = true;
	bool slides_on_ceiling = true;
	bool stops_on_slope = true;
	/// A wall doesn't lift what runs into it on the floor.
	bool blocks_on_wall = true;
	double floor_angle = 0.0;
	double snap_length = 0.0;
	double gap = 0.0;
	int most_slides = 4;
};

struct SlideState {
	Point velocity;
	bool on_floor = false;
	bool on_wall = false;
	bool on_ceiling = false;
	Point floor_normal;
	/// What it stood on last.
	uint64_t floor = 0;
	Point wall_normal;
	Point motion;
	std::vector<Touch> touches;
};

/// Moves by the velocity, along what is in the way. Answers how far the body is to be moved.
Point slide(Solid &p_body, const SlideRules &p_rules, double p_delta, SlideState &r_state);

} // namespace engine
