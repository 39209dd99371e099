// The engine's random numbers: a PCG32 generator, of which one is global.
#pragma once

#include <cstdint>

namespace engine {

class Random {
	uint64_t first_seed = 0;
	uint64_t place = 0;
	uint64_t stream = 0;

public:
	/// Starts at an unforeseeable place.
	Random() { randomize(); }
	explicit Random(uint64_t p_seed) { seed(p_seed); }

	void seed(uint64_t p_seed);
	uint64_t get_seed() const { return first_seed; }
	void randomize();
	/// How far the generator has come; setting it brings it back to that place.
	uint64_t get_state() const { return place; }
	void set_state(uint64_t p_state) { place = p_state; }

	/// Any 32 bits.
	uint32_t next();
	/// Below a bound, every number equally likely.
	uint32_t below(uint32_t p_bound);
	/// From 0 to 1, in single and in double precision.
	float real();
	double fine_real();
	/// Both ends included, in either order.
	int64_t between(int32_t p_from, int32_t p_to);
	float between(float p_from, float p_to) { return real() * (p_to - p_from) + p_from; }
	double between(double p_from, double p_to) { return fine_real() * (p_to - p_from) + p_from; }
	/// Normally distributed.
	double around(double p_mean, double p_deviation);
};

/// The generator behind `randf()`, `Array.shuffle()` and their kin.
Random &global_random();

} // namespace engine
