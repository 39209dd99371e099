// 1,000 controls that have nothing new to show or to tell, beside as many whose machines have nothing to do. The figures are
// for one of them in one frame.
#include "bench.h"
#include "crowd.h"

#include <godot_cpp/classes/h_slider.hpp>
#include <godot_cpp/classes/label.hpp>

using namespace godot;

template <typename C>
static void compare_with_idle(const Ref<Resource> &p_action) {
	constexpr int COUNT = 1000;
	const auto cost_of = [&](const Array &p_actions) {
		const bench::Crowd<C> crowd(COUNT, p_actions, [](int i) { return Vector2((float)i, 0); });
		return bench::time_of(100, [] { engine::run_idle_frame(1.0 / 60); }) / COUNT;
	};
	const double busy = cost_of(Array::make(p_action));
	bench::print(busy, cost_of(Array()), 0);
}

BENCH("A score that doesn't change") {
	compare_with_idle<Label>(bench::make("SCSetTextAction", {{"text", "Score: {score}"}}));
}

BENCH("A slider that is listened to") {
	compare_with_idle<HSlider>(
			bench::make("SCGetValueAction", {{"store_in", "volume"}, {"value_changed_event", "moved"}}));
}
