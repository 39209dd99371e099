// Random numbers of one's own, apart from the global ones.
#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

#include <memory>

namespace engine {
class Random;
}

namespace godot {

class RandomNumberGenerator : public RefCounted {
	GDCLASS(RandomNumberGenerator, RefCounted)

	std::unique_ptr<engine::Random> generator;

public:
	RandomNumberGenerator();
	~RandomNumberGenerator();

	void set_seed(uint64_t p_seed);
	uint64_t get_seed();
	void set_state(uint64_t p_state);
	uint64_t get_state() const;
	uint32_t randi();
	float randf();
	float randfn(float p_mean = 0.0, float p_deviation = 1.0);
	float randf_range(float p_from, float p_to);
	int32_t randi_range(int32_t p_from, int32_t p_to);
	/// An index, drawn as often as its weight says; -1 when there is none.
	int64_t rand_weighted(const PackedFloat32Array &p_weights);
	void randomize();

protected:
	static void _bind_methods();
};

} // namespace godot
