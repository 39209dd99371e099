// 200 arcade cars, beside a plain loop that sets a speed and slides. The figures are for one of them in one physics frame.
#include "bench.h"
#include "crowd.h"

#include <godot_cpp/classes/character_body2d.hpp>

using namespace godot;

BENCH("A car drives") {
	constexpr int COUNT = 200;
	constexpr float SPEED = 0.1f;
	const Array drive = Array::make(bench::make("SCDriveAction", {{"top_speed", SPEED}}));
	const bench::Crowd<CharacterBody2D> crowd(COUNT, drive, [](int i) { return Vector2((float)i * 4, 100); });
	const auto drive_plainly = [&] {
		for (CharacterBody2D *car : crowd.bodies) {
			car->set_velocity(Vector2(SPEED, 0).rotated(car->get_global_rotation()));
			car->move_and_slide();
		}
	};
	bench::compare(
			20, [] { engine::run_physics_frame(); }, drive_plainly, COUNT);
}
