// Distance questions and chases for 10,000 machines: in the fast lane, and by an action in each machine. All figures are
// for one question or one step of one chase.
#include "bench.h"

#include "crowd.h"
#include "sc_fast_lane.h"

using namespace godot;

namespace {

// Gives the same 10,000 distances or chases once to an SCFastLane and once, for the distances, to
// a Check in each machine. The plain loops are methods of the local Crowd, so the scenarios
// measure against the same work.
constexpr int COUNT = 10'000;
constexpr double FRAME = 1.0 / 60;

struct Crowd : bench::Crowd<> {
	explicit Crowd(const Array &p_actions) :
			bench::Crowd<>(COUNT, p_actions, [](int i) { return Vector2((float)i, 1000); }) {}

	void ask_plainly() const {
		int near = 0;
		const Vector2 place = player->get_global_position();
		for (const Node2D *body : bodies) {
			// A comparison adds 0 or 1. The bodies start at least 1,000 away from the player, so
			// the count stays 0.
			near += body->get_global_position().distance_to(place) <= 10;
		}
		bench::keep(near);
	}
	void chase_plainly() const {
		const Vector2 place = player->get_global_position();
		for (Node2D *body : bodies) {
			const Vector2 from = body->get_global_position();
			const Vector2 way = place - from;
			const float length = way.length();
			if (length > 1) {
				// 0.01 a frame is the lane's speed of 0.6 at 60 frames a second. The smaller of
				// step and length is taken so as not to overshoot.
				body->set_global_position(from + way / length * std::min<float>(0.01f, length));
			}
		}
	}
};

} // namespace

BENCH("Asking for a distance in the fast lane") {
	// Without the extra parentheses this would declare a function.
	const Crowd crowd((Array()));
	SCFastLane *lane = memnew(SCFastLane);
	crowd.tree->get_root()->add_child(lane);
	for (int i = 0; i < COUNT; i++) {
		lane->add_distance_check(
				false, crowd.machines[i], crowd.bodies[i], "player", nullptr, 10, false, "near", "far", 0);
	}
	// Calling _process() directly times the lane alone, without the rest of a frame.
	bench::compare(
			20, [&] { lane->_process(FRAME); }, [&] { crowd.ask_plainly(); }, COUNT);
}

BENCH("Asking for a distance with a Check each") {
	// An interval keeps the question out of the fast lane.
	const Crowd crowd(Array::make(bench::make("SCCheckAction",
			{{"condition", bench::make("SCDistanceCondition", {{"distance", 10.0}})}, {"run_mode", 1},
					{"update_interval", 0.0001}})));
	bench::compare(
			5, [&] { engine::run_idle_frame(FRAME); }, [&] { crowd.ask_plainly(); }, COUNT);
}

BENCH("Chasing in the fast lane") {
	const Crowd crowd((Array()));
	SCFastLane *lane = memnew(SCFastLane);
	crowd.tree->get_root()->add_child(lane);
	for (int i = 0; i < COUNT; i++) {
		lane->add_chase(false, crowd.machines[i], crowd.bodies[i], "target", 0.6f, 1, "", false);
	}
	bench::compare(
			20, [&] { lane->_process(FRAME); }, [&] { crowd.chase_plainly(); }, COUNT);
}
