// What all nodes that throw out particles have in common. They stand in different worlds, so they can't share a base that the
// engine knows: each puts this between itself and its parent. core/particle_source.inl defines it.
//
// Nobody sees the particles here. But a burst takes its time, ends by itself and says so.
#pragma once

#include <godot_cpp/core/stored_values.hpp>

namespace godot {

template <typename Parent>
class ParticleSource : public Parent {
public:
	void set_emitting(bool p_emitting);
	bool is_emitting() const { return emitting; }
	/// With a burst, it ends once it has thrown out all of them.
	void set_one_shot(bool p_enable);
	bool get_one_shot() const { return one_shot; }
	void restart(bool p_keep_seed = false);

	ENGINE_VALUE(int32_t, amount, 8)
	/// How long each particle lives, and how long a burst takes to throw them out.
	ENGINE_VALUE(double, lifetime, 1.0)
	ENGINE_VALUE(double, speed_scale, 1.0)
	/// 0 to throw them out one after the other, 1 for all at once.
	ENGINE_VALUE_AS(float, explosiveness, set_explosiveness_ratio, get_explosiveness_ratio, 0.0f)

protected:
	void _notification(int p_what);

private:
	bool emitting = true;
	bool one_shot = false;
	/// Since the burst began.
	double seconds = 0;
};

} // namespace godot
