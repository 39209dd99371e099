// What Drive does while a machine runs.
//
// The car itself remembers how fast it drives and which way it travels, so that another state can take over without a
// jolt. When somebody else has changed its velocity since the last tick, it goes on from there.
#include "common/by_object.h"
#include "common/callable.h"
#include "common/own_memory.h"
#include "common/twins.h"
#include "kinds/action_shapes.h"
#include "kinds/physics/car_looks.h"
#include "kinds/physics/drive.h"
#include "kinds/physics/driving.h"
#include "kinds/stride.h"
#include "world/body_notes.h"
#include "world/characters.h"
#include "world/frames_since.h"
#include "world/input.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/kinematic_collision2d.hpp>
#include <godot_cpp/classes/kinematic_collision3d.hpp>
#include <godot_cpp/classes/vehicle_body3d.hpp>
#include <godot_cpp/classes/vehicle_wheel3d.hpp>

#include <cmath>
#include <utility>

namespace {

/// What the driver does in this tick.
struct Driver {
	double throttle;
	double steer;
	double handbrake;
	double delta;
};
Driver driver_of(Object *action, double delta) {
	const double throttle =
			input_strength(SC_SETTING(action, accelerate_input)) - input_strength(SC_SETTING(action, reverse_input));
	const double steer = input_strength(SC_SETTING(action, right_input)) -
			input_strength(SC_SETTING(action, left_input)) + finite_or_zero(SC_SETTING(action, pull));
	return {throttle, std::clamp(steer, -1.0, 1.0), input_strength(SC_SETTING(action, handbrake_input)), delta};
}

/// What came of it.
struct Ride {
	double speed = 0;
	/// The speed as the tick began.
	double speed_before = 0;
	/// How much of its speed a hit took away.
	double lost = 0;
	/// From 0, going straight, to 1, fully sideways.
	double slide = 0;
};

double positive(const Variant &setting) { return std::max(finite_or_zero(setting), 0.0); }
/// The strength with the sign of the speed.
double along(double strength, double speed) { return speed < 0 ? -strength : strength; }

// ---- Arcade cars ----

Vector2 ahead_of(const CharacterBody2D *car) { return Vector2(1, 0).rotated(car->get_global_rotation()); }
Vector3 ahead_of(const Node3D *car) {
	const Vector3 back = car->get_global_basis().get_column(2);
	return Vector3(-back.x, 0, -back.z).normalized();
}

const StringName &travel_key() { return SC_NAME("tallowmere_driving_travel"); }
const StringName &velocity_key() { return SC_NAME("tallowmere_driving_left_moving"); }

void travel_along(CharacterBody2D *, const Vector2 &) {}
void travel_along(CharacterBody3D *car, const Vector3 &way) { car->set_meta(travel_key(), way); }

/// How a car rises or falls is no part of its drive.
Vector2 along_ground(const Vector2 &velocity) { return velocity; }
Vector3 along_ground(const Vector3 &velocity) { return Vector3(velocity.x, 0, velocity.z); }

/// Whether nobody else has changed its velocity since it was driven. One that never was has stood until now.
template <typename Body>
bool moves_as_left(const Body *car) {
	const auto velocity = along_ground(car->get_velocity());
	return velocity.is_equal_approx((decltype(velocity))car->get_meta(velocity_key(), decltype(velocity)()));
}

/// How fast the car drives as the tick begins.
template <typename Body>
double speed_of(Body *car) {
	const auto velocity = along_ground(car->get_velocity());
	if (moves_as_left(car)) {
		return finite_or_zero(car->get_meta(SCDriveAction::speed(), 0.0));
	}
	const double speed = along(finite_or_zero(velocity.length()), velocity.dot(ahead_of(car)));
	if (speed != 0) {
		travel_along(car, velocity / (float)speed);
	}
	return speed;
}

double next_speed(Object *action, const Driver &driver, double speed) {
	constexpr double STILL = 0.00001;
	const double top_speed = SC_SETTING(action, top_speed), acceleration = SC_SETTING(action, acceleration);
	const double wanted = driver.handbrake > 0 ? 0 : driver.throttle * top_speed * (driver.throttle < 0 ? 0.5 : 1);
	const bool brakes = std::abs(wanted) >= STILL && std::abs(speed) >= STILL && (wanted < 0) != (speed < 0);
	const double rate = acceleration * (brakes ? positive(SC_SETTING(action, brake_strength)) : 1);
	return finite_or_zero(Math::move_toward(speed, wanted, rate * driver.delta));
}

/// By how much the car turns to the right. Standing it doesn't turn, and backwards it turns the other way.
double turn_of(Object *action, const Driver &driver, double speed) {
	constexpr double FULL_FROM = 0.3;
	const double top_speed = SC_SETTING(action, top_speed), fast = std::abs(speed);
	const double slow_turn = std::min(fast / std::max(FULL_FROM * top_speed, 0.001), 1.0);
	const double beyond =
			std::clamp((fast - FULL_FROM * top_speed) / std::max((1 - FULL_FROM) * top_speed, 0.001), 0.0, 1.0);
	const double at_top_speed = std::clamp((double)SC_SETTING(action, turn_at_top_speed), 0.0, 1.0);
	const double share = along(slow_turn * (1 + beyond * (at_top_speed - 1)), speed);
	const double more = 1 + positive(SC_SETTING(action, handbrake_turn)) * driver.handbrake;
	return finite_or_zero(
			Math::deg_to_rad((double)SC_SETTING(action, turn_speed)) * driver.steer * share * more * driver.delta);
}

/// What a car can run into, by what it touches; zero for the ground.
Vector2 wall_of(const Vector2 &normal) { return normal; }
Vector3 wall_of(const Vector3 &normal) {
	constexpr float GROUND = 0.7f;
	return normal.y >= GROUND ? Vector3() : Vector3(normal.x, 0, normal.z).normalized();
}

/// Takes from the ride what the walls that the car just met took, and keeps what the car remembers.
template <typename Body, typename V>
void finish_ride(Body *car, const V &way, Ride &r_ride) {
	V left = way * (float)r_ride.speed;
	bool has_hit = false;
	for (int i = 0; i < car->get_slide_collision_count(); i++) {
		for_each_touch(*car->get_slide_collision(i).ptr(), [&](const auto &hit, auto... which) {
			const V wall = wall_of(hit.get_normal(which...));
			if (left.dot(wall) < 0) {
				left = left.slide(wall);
				has_hit = true;
			}
		});
	}
	const double fast = std::abs(r_ride.speed), after = left.length();
	if (has_hit && after < fast) {
		if (after > 0.1) {
			travel_along(car, left.normalized() * (float)along(1, r_ride.speed));
		}
		r_ride.lost = fast - after;
		r_ride.speed = along(after, r_ride.speed);
	}
	car->set_meta(SCDriveAction::speed(), r_ride.speed);
	car->set_meta(velocity_key(), along_ground(car->get_velocity()));
}

Ride drive(SCMachineBase *machine, Object *action, CharacterBody2D *car, const Driver &driver) {
	const double speed_before = speed_of(car);
	Ride ride = {.speed = next_speed(action, driver, speed_before), .speed_before = speed_before};
	car->set_rotation(car->get_rotation() + turn_of(action, driver, ride.speed));
	car->set_velocity(ahead_of(car) * (float)ride.speed);
	machine->move_character(car, false, 0.0, driver.delta);
	finish_ride(car, ahead_of(car), ride);
	return ride;
}

/// The car travels where it points only as far as its tyres hold.
Vector3 gripped_travel(Object *action, CharacterBody3D *car, const Driver &driver) {
	const Vector3 ahead = ahead_of(car);
	const Vector3 kept = car->get_meta(travel_key(), ahead);
	const Vector3 travel = kept.is_zero_approx() || !kept.is_finite() ? ahead : kept;
	const double grip = driver.handbrake > 0 ? SC_SETTING(action, handbrake_grip) : SC_SETTING(action, grip);
	const double share = std::clamp(finite_or_zero(grip * driver.delta), 0.0, 1.0);
	return (travel + (ahead - travel) * (float)share).normalized();
}

Ride drive(SCMachineBase *machine, Object *action, CharacterBody3D *car, const Driver &driver) {
	const double speed_before = speed_of(car);
	Ride ride = {.speed = next_speed(action, driver, speed_before), .speed_before = speed_before};
	const double turned = turn_of(action, driver, ride.speed);
	car->rotate_y(-turned);
	const Vector3 travel = gripped_travel(action, car, driver);
	travel_along(car, travel);
	ride.slide = std::clamp(1.0 - travel.dot(ahead_of(car)), 0.0, 1.0);
	const double scrubbed = positive(SC_SETTING(action, sideways_scrub)) * std::abs(ride.speed) * ride.slide;
	ride.speed = Math::move_toward(ride.speed, 0.0, scrubbed * driver.delta);
	car->set_velocity(travel * (float)ride.speed + Vector3(0, car->get_velocity().y, 0));
	machine->move_character(car, true, 0.0, driver.delta);
	finish_ride(car, Vector3(travel.x, 0, travel.z), ride);
	turn_wheels(action, car, ride.speed, driver.steer, driver.delta);
	lean_model(machine, action, car, speed_before, ride.speed, turned, driver.delta);
	return ride;
}

/// A hit of a car with Step Up counts only in the next tick, for the speedometer as well: the speed that a kerb took is back
/// by then.
struct Hit {
	double lost = 0;
	double speed_left = 0;

	static void each(auto &&field) {
		field(SC_NAME("lost"), &Hit::lost);
		field(SC_NAME("speed_left"), &Hit::speed_left);
	}
};
void count_hit_later(SCMachineBase *machine, int index, const Node *car, Ride &r_ride) {
	if (!car->has_meta(SC_NAME("tallowmere_steps_up"))) {
		return;
	}
	const Hit now = {.lost = r_ride.lost, .speed_left = std::abs(r_ride.speed)};
	const Hit before = std::exchange(machine->memory<Hit>(index), now);
	r_ride.lost = before.lost - std::max(std::abs(r_ride.speed_before) - before.speed_left, 0.0);
	if (before.lost == 0) {
		r_ride.speed += along(now.lost, r_ride.speed_before);
	}
}

// ---- Without a driver ----

template <typename Body>
void stand_still(Body *car) {
	car->set_velocity({});
	car->set_meta(velocity_key(), along_ground(car->get_velocity()));
	car->set_meta(SCDriveAction::speed(), 0.0);
}

/// In seconds. A car that no machine moves for so long stands.
constexpr double TAKES_OVER_WITHIN = 0.2;

/// Where drivers left their cars, and when a machine had moved them last.
struct LeftAt {
	Variant place;
	int64_t frame = 0;
};
SCByObject<LeftAt> &places_left() {
	static auto *const places = new SCByObject<LeftAt>;
	return *places;
}

/// Another state can take over at once. But a car that nobody drives any more stands, and isn't to shoot off with the next
/// driver.
template <typename Body>
void park_unless_driven(Body *left) {
	const int64_t left_in = last_driven_frame(left);
	const auto park = [left_in](Body *car) {
		if (last_driven_frame(car) == left_in && moves_as_left(car)) {
			stand_still(car);
		}
	};
	places_left().of(left->get_instance_id()) = {node_position(left), left_in};
	call_after(left, TAKES_OVER_WITHIN, when_called(left, "Drive: park", park));
}

/// Whether a machine has moved it on until now, as by a hop, and it is no further than it went so.
template <typename Body>
bool has_gone_on(const Body *car, const LeftAt &left) {
	const double ticks = Engine::get_singleton()->get_physics_ticks_per_second();
	const int64_t now = physics_frame_now(), moved_in = last_driven_frame(car);
	const double furthest =
			car->get_velocity().length() * (double)(now - left.frame) / ticks + LONGER_THAN_A_STEP * metre_for(car);
	return moved_in != left.frame && (double)(now - moved_in) <= TAKES_OVER_WITHIN * ticks &&
			car->get_global_position().distance_to(left.place) <= furthest;
}

/// One that was put elsewhere meanwhile, such as back onto the road, stands there. Its scene's record says itself how fast it is.
template <typename Body>
void take_over(Body *car, bool is_from_record) {
	const LeftAt *left = places_left().find(car->get_instance_id());
	if (left && !is_from_record && left->place != Variant(node_position(car)) && !has_gone_on(car, *left) &&
			moves_as_left(car)) {
		stand_still(car);
	}
	places_left().forget(car->get_instance_id());
}

// ---- Cars with an engine ----

/// The handbrake takes their grip from the wheels behind the middle.
void grip_road(Object *action, const VehicleBody3D *car, double handbrake) {
	const StringName &key = SC_NAME("tallowmere_driving_wheel_grip");
	const double share = 0.1 * finite_or_zero(SC_SETTING(action, handbrake_grip));
	for (int i = 0; i < car->get_child_count(); i++) {
		VehicleWheel3D *wheel = Object::cast_to<VehicleWheel3D>(car->get_child(i));
		if (!wheel) {
			continue;
		}
		if (!wheel->has_meta(key)) {
			wheel->set_meta(key, wheel->get_friction_slip());
		}
		const double grip = wheel->get_meta(key);
		const bool slips = handbrake > 0 && wheel->get_position().z > 0;
		wheel->set_friction_slip((float)(slips ? std::max(share * grip, 0.05) : grip));
	}
}

/// Forward is the way of a negative force.
void work_engine(Object *action, VehicleBody3D *car, const Driver &driver, double speed) {
	constexpr double ROLLING = 0.5;
	const double force = finite_or_zero(SC_SETTING(action, engine_force)), top_speed = SC_SETTING(action, top_speed);
	const double strength = positive(SC_SETTING(action, brake_strength)) * force;
	double brake = 0, pull = -driver.throttle * force;
	if (driver.throttle < 0 && speed > ROLLING) {
		brake = strength * 0.01 * -driver.throttle;
		pull = 0;
	} else if (driver.throttle < 0) {
		pull = speed < 0 && -speed >= 0.5 * top_speed ? 0 : pull * 0.5;
	} else if (speed > 0 && speed >= top_speed) {
		pull = 0;
	}
	if (driver.handbrake > 0) {
		brake = std::max(brake, strength * 0.025 * driver.handbrake);
		pull = 0;
	}
	car->set_brake((float)brake);
	car->set_engine_force((float)pull);
}

double slide_of(const VehicleBody3D *car) {
	const Vector3 velocity = car->get_linear_velocity(), flat(velocity.x, 0, velocity.z);
	const Vector3 ahead = ahead_of(car);
	return flat.length() > 0.5f && ahead != Vector3() ? std::max(1.0 - std::abs(flat.normalized().dot(ahead)), 0.0) : 0;
}

/// Where cars with an engine were in the last tick.
SCByObject<Vector3> &last_places() {
	static auto *const places = new SCByObject<Vector3>;
	return *places;
}

/// Such as back onto the road: farther than it can have driven since the last tick. What it lost there is no crash.
bool was_put_elsewhere(const VehicleBody3D *car, double driven) {
	constexpr double JOLT = 0.5;
	const Vector3 here = car->get_global_position();
	const Vector3 *last = last_places().find(car->get_instance_id());
	const Vector3 before = last ? *last : here;
	last_places().of(car->get_instance_id()) = here;
	return here.distance_to(before) > driven * 2 + JOLT;
}

Ride drive(SCMachineBase *, Object *action, VehicleBody3D *car, const Driver &driver) {
	const Vector3 velocity = car->get_linear_velocity();
	const double speed = -velocity.dot(car->get_global_basis().get_column(2));
	work_engine(action, car, driver, speed);
	const double most = finite_or_zero(SC_SETTING(action, steering_degrees));
	car->set_steering((float)eased_steering(car->get_steering(), driver.steer, most, driver.delta));
	grip_road(action, car, driver.handbrake);

	const double fast = Vector2(velocity.x, velocity.z).length();
	const double before = car->get_meta(SCDriveAction::last_speed(), fast);
	car->set_meta(SCDriveAction::last_speed(), fast);
	const double lost = was_put_elsewhere(car, std::max(before, fast) * driver.delta) ? 0 : before - fast;
	return {.speed = speed, .lost = lost, .slide = slide_of(car)};
}

// ---- The action ----

struct Drive final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *body = node_for_path(machine, SC_SETTING(action, body_path));
		with_twin<CharacterBody2D, CharacterBody3D>(
				body, [&](auto *car) { take_over(car, machine->begins_again(index)); });
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Node *body = node_for_path(machine, SC_SETTING(action, body_path));
		if (!body || !body->is_inside_tree()) {
			return warn(machine, action, index, SCDriveAction::NO_BODY, nullptr);
		}
		const auto ride = [&](auto *car) {
			SCMachineBase::core_smooth_moved_in_physics(car);
			const StringName speed_variable = SC_SETTING(action, store_speed_in),
							 slide_variable = SC_SETTING(action, store_slide_in);
			Ride ride = drive(machine, action, car, driver_of(action, delta));
			count_hit_later(machine, index, car, ride);
			store(machine, speed_variable, ride.speed);
			if (machine->still_here()) {
				store(machine, slide_variable, ride.slide);
			}
			// Last of all: it may lead out of the state, and nobody would tell the speedometer that the car stands.
			if (machine->still_here()) {
				report_crash(machine, action, ride.lost);
			}
		};
		if (VehicleBody3D *vehicle = Object::cast_to<VehicleBody3D>(body)) {
			ride(vehicle);
		} else if (!with_twin<CharacterBody2D, CharacterBody3D>(body, ride)) {
			warn(machine, action, index, SCDriveAction::NOT_A_VEHICLE, body);
		}
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		Node *body = node_for_path(machine, SC_SETTING(action, body_path));
		if (body && body->has_meta(SCDriveAction::last_speed())) {
			body->remove_meta(SCDriveAction::last_speed());
		}
		// Without a driver it rolls out.
		if (VehicleBody3D *vehicle = Object::cast_to<VehicleBody3D>(body)) {
			last_places().forget(vehicle->get_instance_id());
			vehicle->set_engine_force(0);
			grip_road(action, vehicle, 0);
		}
		with_twin<CharacterBody2D, CharacterBody3D>(body, [](auto *car) { park_unless_driven(car); });
	}

private:
	static void warn(SCMachineBase *machine, Object *action, int index, int problem, Node *body) {
		warn_action_once(machine, action, index, SC_NAME("_warn_drive"), problem, body);
	}
};

} // namespace

SC_NATIVES(drive) { register_native_action<Drive>("drive"); }
