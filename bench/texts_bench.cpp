// 1,000 score boards whose scores don't change, beside 1,000 machines with nothing to do. The figures are for one board in
// one frame.
#include "bench.h"
#include "crowd.h"

#include <godot_cpp/classes/label.hpp>

using namespace godot;

BENCH("A score that doesn't change") {
	constexpr int COUNT = 1000;
	const auto place = [](int i) { return Vector2((float)i, 0); };
	const auto cost_of = [&](const Array &p_actions) {
		const bench::Crowd<Label> crowd(COUNT, p_actions, place);
		return bench::time_of(100, [] { engine::run_idle_frame(1.0 / 60); }) / COUNT;
	};
	const double board = cost_of(Array::make(bench::make("SCSetTextAction", {{"text", "Score: {score}"}})));
	bench::print(board, cost_of(Array()), 0);
}
