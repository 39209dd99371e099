// Gravity on the arc of a jump, for whoever moves the body meanwhile.
#pragma once

#include "kinds/physics/move_character.h"
#include "world/bodies.h"

#include <cmath>

/// Around the top, only the share at_the_top of it pulls.
template <typename Body>
double gravity_in_a_jump(const Body *body, double gravity, double at_the_top) {
	const double rise = body->get_velocity().dot(body->get_up_direction());
	const bool is_at_the_top = std::abs(rise) < SCMoveCharacterAction::TOP_LASTS * scaled_gravity(body, gravity);
	return gravity_or_default(body, gravity) * (is_at_the_top ? at_the_top : 1.0);
}
