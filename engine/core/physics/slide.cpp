// Moving and sliding.
//
// First out of whatever the body is stuck in. Then along the motion to the first thing in the way, and with what is left
// of the motion along its surface, a few times over. Surfaces count as floor, ceiling or wall by their angle to the up
// direction. A body that stood on the floor is finally held to it, so that it walks down stairs and slopes. It rides along
// with a floor that moves, and takes its speed with it when it jumps off.
#include "core/physics/slide.hpp"

#include <algorithm>

namespace engine {

namespace {

/// Angles just beside the limit count as within it.
constexpr double ANGLE_HAIR = 0.01;

Touch touch_of(const Meeting &p_meeting, const Point &p_travel, const Point &p_remainder) {
	return {p_meeting.with->node->get_instance_id(), p_meeting.normal, p_meeting.place, p_travel, p_remainder,
			p_meeting.depth};
}

double angle_between(const Point &p_a, const Point &p_b) { return std::acos(std::clamp(p_a.dot(p_b), -1.0, 1.0)); }

enum class Surface { FLOOR, CEILING, WALL };

void stand_on(const Touch &p_touch, SlideState &r_state) {
	r_state.on_floor = true;
	r_state.floor_normal = p_touch.normal;
	r_state.floor = p_touch.collider;
}

/// Notes what kind of surface was touched.
Surface classify(const SlideRules &p_rules, const Touch &p_touch, SlideState &r_state) {
	if (p_rules.grounded && angle_between(p_touch.normal, p_rules.up) <= p_rules.floor_angle + ANGLE_HAIR) {
		stand_on(p_touch, r_state);
		return Surface::FLOOR;
	}
	if (p_rules.grounded && angle_between(p_touch.normal, -p_rules.up) <= p_rules.floor_angle + ANGLE_HAIR) {
		r_state.on_ceiling = true;
		return Surface::CEILING;
	}
	r_state.on_wall = true;
	r_state.wall_normal = p_touch.normal;
	return Surface::WALL;
}

/// Pushes the body out of what it is stuck in.
void free_body(Solid &p_body, const SlideRules &p_rules, Point &r_offset, SlideState &r_state) {
	constexpr int MOST_PUSHES = 4;
	Space &space = Space::of(p_body.flat);
	Meeting meeting;
	for (int i = 0; i < MOST_PUSHES && space.find_nearest(p_body, r_offset, p_rules.gap * 0.5, meeting); i++) {
		const Point push = meeting.normal * (meeting.depth + p_rules.gap * 0.5);
		r_offset += push;
		r_state.touches.push_back(touch_of(meeting, push, Point()));
		classify(p_rules, r_state.touches.back(), r_state);
	}
}

void hold_to_floor(Solid &p_body, const SlideRules &p_rules, Point &r_offset, SlideState &r_state) {
	const Point down = -p_rules.up * std::max(p_rules.snap_length, p_rules.gap);
	Point offset = r_offset;
	Touch touch;
	if (!move_until_met(p_body, offset, down, p_rules.gap, touch) ||
			angle_between(touch.normal, p_rules.up) > p_rules.floor_angle + ANGLE_HAIR) {
		return;
	}
	stand_on(touch, r_state);
	// Straight down, not sideways along the slope.
	r_offset += p_rules.up * (offset - r_offset).dot(p_rules.up);
}

Point speed_of_floor(const Solid &p_body, const SlideState &p_state) {
	const Solid *floor = p_state.on_floor ? Space::of(p_body.flat).solid_of(p_state.floor) : nullptr;
	return floor && floor->body ? floor->body->carries().at(Point(p_body.place().origin - floor->place().origin))
								: Point();
}

} // namespace

bool move_until_met(Solid &p_body, Point &r_offset, const Point &p_motion, double p_gap, Touch &r_touch) {
	Meeting meeting;
	if (!Space::of(p_body.flat).find_meeting(p_body, r_offset, p_motion, p_gap, meeting)) {
		r_offset += p_motion;
		return false;
	}
	const Point travel = p_motion * meeting.fraction + meeting.normal * meeting.depth;
	r_offset += travel;
	r_touch = touch_of(meeting, travel, p_motion * (1.0 - meeting.fraction));
	return true;
}

Point slide(Solid &p_body, const SlideRules &p_rules, double p_delta, SlideState &r_state) {
	const bool was_on_floor = r_state.on_floor;
	const bool rises = r_state.velocity.dot(p_rules.up) > 0.0;
	const Point ride = speed_of_floor(p_body, r_state);
	r_state.on_floor = r_state.on_wall = r_state.on_ceiling = false;
	r_state.touches.clear();

	Point offset;
	free_body(p_body, p_rules, offset, r_state);
	// A floor that rises has lifted the body already.
	const Point carried = (ride - p_rules.up * std::max(0.0, ride.dot(p_rules.up))) * p_delta;
	if (Touch touch; carried.dot(carried) > 0.0 && move_until_met(p_body, offset, carried, p_rules.gap, touch)) {
		r_state.touches.push_back(touch);
		classify(p_rules, touch, r_state);
	}
	Point left = r_state.velocity * p_delta;
	for (int i = 0; i < p_rules.most_slides && left.dot(left) > 0.0; i++) {
		const Point before = offset;
		Touch touch;
		if (!move_until_met(p_body, offset, left, p_rules.gap, touch)) {
			break;
		}
		r_state.touches.push_back(touch);
		const bool was_on_ceiling = r_state.on_ceiling;
		const Surface kind = classify(p_rules, touch, r_state);
		const bool is_floor = kind == Surface::FLOOR;

		// A body that only falls stays where it lands, even on a slope.
		const bool only_falls = r_state.velocity.along(p_rules.up).length() <= 0.01 * r_state.velocity.length();
		if (is_floor && p_rules.stops_on_slope && only_falls && !rises) {
			offset = before + p_rules.up * (offset - before).dot(p_rules.up);
			r_state.velocity = Point();
			break;
		}
		if (r_state.on_ceiling && !was_on_ceiling && !p_rules.slides_on_ceiling) {
			r_state.velocity = r_state.velocity.along(p_rules.up);
			left = touch.remainder.along(p_rules.up);
			continue;
		}
		// To who walks on the floor, a wall that leans or ends in an edge is as good as upright.
		const bool blocks =
				p_rules.blocks_on_wall && p_rules.grounded && kind == Surface::WALL && was_on_floor && !rises;
		const Point surface = blocks ? touch.normal.along(p_rules.up).normalized() : touch.normal;
		left = touch.remainder.along(surface);
		if (!is_floor) {
			r_state.velocity = r_state.velocity.along(surface);
		}
	}

	if (p_rules.grounded && was_on_floor && !r_state.on_floor && !rises) {
		hold_to_floor(p_body, p_rules, offset, r_state);
	}
	if (!r_state.on_floor && !r_state.on_wall) {
		r_state.velocity += ride;
	}
	// What stands doesn't gather speed downwards.
	if (r_state.on_floor && !rises) {
		r_state.velocity = r_state.velocity.along(p_rules.up);
	}
	return r_state.motion = offset;
}

} // namespace engine
