// 500 cars whose engines sound higher the faster they go. The figures are for one of them in one frame. The engines are
// silent, so that only the work of those who set the pitch is measured.
#include "bench.h"
#include "crowd.h"

#include <godot_cpp/classes/audio_stream_player2d.hpp>

using namespace godot;

namespace {

constexpr int COUNT = 500;
constexpr double FRAME = 1.0 / 60.0;

/// Its sound player hangs below other parts.
class Car : public Node2D {
	GDCLASS(Car, Node2D)

public:
	AudioStreamPlayer2D *motor = memnew(AudioStreamPlayer2D);

	Car() {
		for (int i = 0; i < 4; i++) {
			add_child(memnew(Node2D));
		}
		get_child(3)->add_child(motor);
	}

protected:
	static void _bind_methods() {}
};

} // namespace

BENCH("An engine's pitch follows its speed") {
	[[maybe_unused]] static const bool known = (ClassDB::register_class<Car>(), true);
	const bench::Crowd<Car> all(COUNT, Array::make(bench::make("SCSetPitchAction", {{"run_mode", 1}})),
			[](int i) { return Vector2((float)i * 10, 0); });
	bench::compare(
			20, [] { engine::run_idle_frame(FRAME); },
			[&] {
				for (const Car *car : all.bodies) {
					car->motor->set_pitch_scale(1);
				}
			},
			COUNT);
}
