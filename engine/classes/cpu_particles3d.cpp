// Particles in the 3D world, moved by the processor.
#include <godot_cpp/classes/cpu_particles3d.hpp>

#include "core/particle_source.inl"

ENGINE_CLASS(CPUParticles3D)

namespace godot {

template class ParticleSource<GeometryInstance3D>;

void CPUParticles3D::_bind_methods() { bind_particles<CPUParticles3D>(); }

} // namespace godot
