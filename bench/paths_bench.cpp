// 500 ghosts on their round along a drawn path, beside a plain loop that moves and turns them alike. The figures are for one
// of them in one frame.
#include "bench.h"
#include "crowd.h"

#include <godot_cpp/classes/curve2d.hpp>
#include <godot_cpp/classes/path2d.hpp>

using namespace godot;

BENCH("A ghost follows its path") {
	constexpr int COUNT = 500;
	constexpr double SPEED = 96, FRAME = 1.0 / 60;
	Ref<Curve2D> curve;
	curve.instantiate();
	for (const Vector2 &corner : {Vector2(), Vector2(800, 0), Vector2(800, 600), Vector2(0, 600), Vector2()}) {
		curve->add_point(corner, Vector2(-50, -50), Vector2(50, 50));
	}
	Path2D *path = memnew(Path2D);
	path->set_name("Round");
	path->set_curve(curve);
	const Array round = Array::make(bench::make(
			"SCFollowPathAction", {{"path_path", NodePath("/root/Round")}, {"speed", SPEED}, {"going", 1}}));
	const bench::Crowd<> crowd(
			COUNT, round, [](int i) { return Vector2((float)i, 0); }, path);

	std::vector<double> along(COUNT);
	const auto go_plainly = [&] {
		for (int i = 0; i < COUNT; i++) {
			Node2D *ghost = crowd.bodies[i];
			along[i] = std::fmod(along[i] + SPEED * FRAME, curve->get_baked_length());
			const Vector2 before = ghost->get_global_position();
			const Vector2 place = path->get_global_transform().xform(curve->sample_baked((float)along[i], true));
			ghost->set_global_position(place);
			ghost->set_global_rotation((place - before).angle());
		}
	};
	bench::compare(
			20, [] { engine::run_idle_frame(FRAME); }, go_plainly, COUNT);
}
