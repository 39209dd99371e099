// A random generator as an object. It starts at an unforeseeable place until it is given a seed.
#include <godot_cpp/classes/random_number_generator.hpp>

#include "core/engine_class.hpp"
#include "core/math/random.hpp"

// Wraps one engine::Random, which each object owns alone, so that two generators don't disturb
// each other's sequence. All draws, the weighted one included, come from it.
ENGINE_CLASS(RandomNumberGenerator)

namespace godot {

RandomNumberGenerator::RandomNumberGenerator() : generator(std::make_unique<engine::Random>()) {}
// Destroying the unique_ptr needs the full engine::Random type, so the destructor is defined here,
// where its header is included.
RandomNumberGenerator::~RandomNumberGenerator() = default;

void RandomNumberGenerator::set_seed(uint64_t p_seed) { generator->seed(p_seed); }
uint64_t RandomNumberGenerator::get_seed() { return generator->get_seed(); }
void RandomNumberGenerator::set_state(uint64_t p_state) { generator->set_state(p_state); }
uint64_t RandomNumberGenerator::get_state() const { return generator->get_state(); }
uint32_t RandomNumberGenerator::randi() { return generator->next(); }
float RandomNumberGenerator::randf() { return generator->real(); }
float RandomNumberGenerator::randfn(float p_mean, float p_deviation) {
	return (float)generator->around(p_mean, p_deviation);
}
float RandomNumberGenerator::randf_range(float p_from, float p_to) { return generator->between(p_from, p_to); }
int32_t RandomNumberGenerator::randi_range(int32_t p_from, int32_t p_to) {
	return (int32_t)generator->between(p_from, p_to);
}
void RandomNumberGenerator::randomize() { generator->randomize(); }

// Picks an index with a chance in proportion to its weight, by laying the weights end to end and
// finding the one that a random point falls in. With weights 1 and 3 and a draw of 0.5, the point
// is 2: the first weight leaves 1, the second leaves -2, so the answer is 1.
int64_t RandomNumberGenerator::rand_weighted(const PackedFloat32Array &p_weights) {
	ERR_FAIL_COND_V_MSG(p_weights.is_empty(), -1, "Weights array is empty.");
	float sum = 0;
	for (const float weight : p_weights) {
		sum += weight;
	}
	float left = randf() * sum;
	int64_t last = -1; // Rounding may leave a little when the weights are used up.
	for (int64_t i = 0; i < p_weights.size(); i++) {
		left -= p_weights[i];
		// Strictly below zero, so that a weight of 0 isn't picked when the point is exactly 0.
		if (left < 0) {
			return i;
		}
		// Remembers only weights above zero, so the fallback can't name an entry that has no
		// chance. If all weights are zero, it stays -1.
		last = p_weights[i] > 0 ? i : last;
	}
	return last;
}

void RandomNumberGenerator::_bind_methods() {
	using R = RandomNumberGenerator;
	ClassDB::bind_method(D_METHOD("set_seed", "seed"), &R::set_seed);
	ClassDB::bind_method(D_METHOD("get_seed"), &R::get_seed);
	ClassDB::bind_method(D_METHOD("set_state", "state"), &R::set_state);
	ClassDB::bind_method(D_METHOD("get_state"), &R::get_state);
	ClassDB::bind_method(D_METHOD("randi"), &R::randi);
	ClassDB::bind_method(D_METHOD("randf"), &R::randf);
	ClassDB::bind_method(D_METHOD("randfn", "mean", "deviation"), &R::randfn, DEFVAL(0.0), DEFVAL(1.0));
	ClassDB::bind_method(D_METHOD("randf_range", "from", "to"), &R::randf_range);
	ClassDB::bind_method(D_METHOD("randi_range", "from", "to"), &R::randi_range);
	ClassDB::bind_method(D_METHOD("rand_weighted", "weights"), &R::rand_weighted);
	ClassDB::bind_method(D_METHOD("randomize"), &R::randomize);
	ADD_PROPERTY(PropertyInfo(Variant::INT, "seed"), "set_seed", "get_seed");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "state"), "set_state", "get_state");
}

} // namespace godot
