// Defines godot_cpp/core/particle_source.hpp. Each node that throws out particles takes this in.
#include "core/engine_class.hpp"

#include <godot_cpp/core/particle_source.hpp>

namespace godot {

template <typename Parent>
void ParticleSource<Parent>::set_emitting(bool p_emitting) {
	if (p_emitting && !emitting) {
		seconds = 0;
	}
	emitting = p_emitting;
	if (emitting && one_shot) {
		this->set_process_internal(true);
	}
}
template <typename Parent>
void ParticleSource<Parent>::set_one_shot(bool p_enable) {
	one_shot = p_enable;
	this->set_process_internal(one_shot && emitting);
}
template <typename Parent>
void ParticleSource<Parent>::restart(bool p_keep_seed) {
	emitting = false;
	set_emitting(true);
}

template <typename Parent>
void ParticleSource<Parent>::_notification(int p_what) {
	if (p_what != Parent::NOTIFICATION_INTERNAL_PROCESS) {
		return;
	}
	seconds += this->get_process_delta_time() * speed_scale;
	emitting = emitting && seconds < lifetime;
	// The last particle outlives the burst.
	if (seconds >= lifetime * (2 - explosiveness)) {
		this->set_process_internal(false);
		static const StringName finished("finished");
		this->emit_signal(finished);
	}
}

/// To be called in the node's `_bind_methods`.
template <typename Particles>
void bind_particles() {
	using self_type = Particles;
	constexpr auto get_class_static = &Particles::get_class_static;
	BIND_FLAG(emitting);
	BIND_VALUE(amount, PROPERTY_HINT_RANGE, "1,1000000,1,exp");
	BIND_VALUE(lifetime, PROPERTY_HINT_RANGE, "0.01,600,0.01,or_greater");
	BIND_VALUE(one_shot);
	BIND_VALUE(speed_scale, PROPERTY_HINT_RANGE, "0,64,0.01");
	BIND_PROPERTY(explosiveness, set_explosiveness_ratio, get_explosiveness_ratio, PROPERTY_HINT_RANGE, "0,1,0.01");
	ClassDB::bind_method(D_METHOD("restart", "keep_seed"), &Particles::restart, DEFVAL(false));
	ClassDB::add_signal(get_class_static(), MethodInfo("finished"));
}

} // namespace godot
