// What driving a car means whatever body it has: how its wheels turn and when a hit is a crash.
#pragma once

#include "kinds/action_shapes.h"

/// The angle of the front wheels on their way to where the driver steers, from -1 (left) to 1 (right). Both in radians;
/// from the middle to the end takes them a quarter of a second.
inline double eased_steering(double now, double steer, double most_degrees, double delta) {
	constexpr double PER_SECOND = 4;
	const double most = Math::deg_to_rad(most_degrees);
	return Math::move_toward(now, -steer * most, PER_SECOND * most * delta);
}

/// Tells the machine that a hit took away this much speed, if that was enough for a crash. The event may end the state, so
/// everything that the car remembers must be written by then.
void report_crash(SCMachineBase *machine, Object *action, double lost_speed);
