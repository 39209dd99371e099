// Noise from a seed. The numbers are this engine's own: alike in kind, not in value.
#pragma once

#include <godot_cpp/classes/noise.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class FastNoiseLite : public Noise {
	GDCLASS(FastNoiseLite, Noise)

public:
	ENGINE_VALUE(int32_t, seed, 0)
	/// How many hills lie along one unit.
	ENGINE_VALUE(float, frequency, 0.01f)

	float get_noise_2d(float p_x, float p_y) const override;

protected:
	static void _bind_methods();
};

} // namespace godot
