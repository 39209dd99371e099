// Particles in the 3D world, moved by the graphics card.
#include <godot_cpp/classes/gpu_particles3d.hpp>

#include "core/particle_source.inl"

ENGINE_CLASS(GPUParticles3D)

namespace godot {

void GPUParticles3D::_bind_methods() { bind_particles<GPUParticles3D>(); }

} // namespace godot
