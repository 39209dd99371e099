// Particles in the 2D world, moved by the graphics card.
#include <godot_cpp/classes/gpu_particles2d.hpp>

#include "core/particle_source.inl"

ENGINE_CLASS(GPUParticles2D)

namespace godot {

void GPUParticles2D::_bind_methods() { bind_particles<GPUParticles2D>(); }

} // namespace godot
