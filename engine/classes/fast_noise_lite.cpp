// Noise from a seed: a random slope at each corner of a grid, blended in between.
#include <godot_cpp/classes/fast_noise_lite.hpp>

#include "core/engine_class.hpp"

#include <cmath>

ENGINE_CLASS(FastNoiseLite)

namespace godot {

/// What the corner's slope adds at this distance from it.
static double pull_of(int32_t p_seed, double p_corner_x, double p_corner_y, double p_x, double p_y) {
	uint64_t mixed = uint64_t(uint32_t(p_seed)) * 0x9E3779B97F4A7C15ull;
	for (const double part : {p_corner_x, p_corner_y}) {
		mixed = (mixed ^ uint64_t(int64_t(part))) * 0xBF58476D1CE4E5B9ull;
		mixed ^= mixed >> 29;
	}
	const double angle = double(mixed >> 11) / double(1ull << 53) * Math_TAU;
	return std::cos(angle) * (p_x - p_corner_x) + std::sin(angle) * (p_y - p_corner_y);
}

float FastNoiseLite::get_noise_2d(float p_x, float p_y) const {
	const double x = double(p_x) * frequency, y = double(p_y) * frequency;
	const double left = std::floor(x), top = std::floor(y);
	const auto eased = [](double t) { return t * t * t * (t * (t * 6 - 15) + 10); };
	const auto row = [&](double p_row) {
		return Math::lerp(pull_of(seed, left, p_row, x, y), pull_of(seed, left + 1, p_row, x, y), eased(x - left));
	};
	return float(Math::lerp(row(top), row(top + 1), eased(y - top)) * Math_SQRT2);
}

void FastNoiseLite::_bind_methods() {
	BIND_VALUE(seed);
	BIND_VALUE(frequency);
}

} // namespace godot
