// The arc of a jump, as Move Character shapes it. A Jump moves the body, too: in each tick the first of the two does.
#pragma once

#include "common/by_object.h"
#include "kinds/physics/move_character.h"
#include "world/bodies.h"

#include <cmath>

struct SCJumpArc {
	/// The share of gravity that pulls around the top, and the one on the way down.
	double at_the_top = 1, on_the_way_down = 1;
	/// 0 for any speed.
	double fastest_fall = 0;

	template <typename Body>
	double gravity_for(const Body *body, double gravity) const {
		if (Math::is_equal_approx(on_the_way_down, 1.0) && Math::is_equal_approx(at_the_top, 1.0)) {
			return gravity;
		}
		const double rise = body->get_velocity().dot(body->get_up_direction());
		const bool is_at_the_top = std::abs(rise) < SCMoveCharacterAction::TOP_LASTS * scaled_gravity(body, gravity);
		return gravity_or_default(body, gravity) * (rise > 0 ? 1.0 : on_the_way_down) *
				(is_at_the_top ? at_the_top : 1.0);
	}
};

/// By the bodies that were walked.
inline SCByObject<SCJumpArc> walked_arcs;
