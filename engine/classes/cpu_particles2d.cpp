// Particles in the 2D world, moved by the processor.
#include <godot_cpp/classes/cpu_particles2d.hpp>

#include "core/particle_source.inl"

ENGINE_CLASS(CPUParticles2D)

namespace godot {

template class ParticleSource<Node2D>;

void CPUParticles2D::_bind_methods() { bind_particles<CPUParticles2D>(); }

} // namespace godot
