// Particles in the 2D world, moved by the processor.
#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/core/particle_source.hpp>

namespace godot {

class CPUParticles2D : public ParticleSource<Node2D> {
	GDCLASS(CPUParticles2D, Node2D)

protected:
	static void _bind_methods();
};

} // namespace godot
