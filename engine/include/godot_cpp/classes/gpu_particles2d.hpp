// Particles in the 2D world, moved by the graphics card.
#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/core/particle_source.hpp>

namespace godot {

class GPUParticles2D : public ParticleSource<Node2D> {
	GDCLASS(GPUParticles2D, Node2D)

protected:
	static void _bind_methods();
};

} // namespace godot
