// PCG32 (XSH-RR): a 64-bit step whose upper bits are mixed and turned into 32. Real numbers take the power of two from
// one draw and the digits from the next, so that those near 0 are as fine as a float can be.
#include "core/math/random.hpp"

#include <godot_cpp/core/math.hpp>

#include <algorithm>
#include <bit>
#include <chrono>
#include <random>

using godot::Math::TAU;

namespace engine {

/// Which of PCG's many sequences the engine draws from.
static constexpr uint64_t STREAM = 1442695040888963407ULL;

void Random::seed(uint64_t p_seed) {
	first_seed = p_seed;
	place = 0;
	stream = STREAM << 1 | 1;
	next();
	place += p_seed;
	next();
}

void Random::randomize() {
	const uint64_t now = (uint64_t)std::chrono::system_clock::now().time_since_epoch().count();
	seed(now * (place | 1) + std::random_device()());
}

uint32_t Random::next() {
	const uint64_t old = place;
	place = old * 6364136223846793005ULL + stream;
	return std::rotr((uint32_t)(((old >> 18) ^ old) >> 27), (int)(old >> 59));
}

uint32_t Random::below(uint32_t p_bound) {
	// The first few numbers would come up once more often than the rest, so they are drawn again.
	const uint32_t refused = (0 - p_bound) % p_bound;
	uint32_t drawn = next();
	while (drawn < refused) {
		drawn = next();
	}
	return drawn % p_bound;
}

float Random::real() {
	const uint32_t power = next();
	return power == 0 ? 0 : std::ldexp((float)(next() | 0x80000001U), -32 - std::countl_zero(power));
}

double Random::fine_real() {
	const uint32_t power = next();
	if (power == 0) {
		return 0;
	}
	const uint64_t upper = next();
	const uint64_t digits = upper << 32 | next() | 0x8000000000000001ULL;
	return std::ldexp((double)digits, -64 - std::countl_zero(power));
}

int64_t Random::between(int32_t p_from, int32_t p_to) {
	if (p_from == p_to) {
		return p_from;
	}
	const int64_t low = std::min(p_from, p_to);
	const uint32_t range = (uint32_t)(std::max(p_from, p_to) - low);
	return low + (range == UINT32_MAX ? next() : below(range + 1));
}

double Random::around(double p_mean, double p_deviation) {
	double length = fine_real();
	if (length < CMP_EPSILON) {
		length += CMP_EPSILON; // The logarithm of 0 would end in not-a-number.
	}
	return p_mean + p_deviation * (std::cos(TAU * fine_real()) * std::sqrt(-2.0 * std::log(length)));
}

Random &global_random() {
	static Random random;
	return random;
}

} // namespace engine
