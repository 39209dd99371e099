// Particles in the 3D world, moved by the graphics card.
#pragma once

#include <godot_cpp/classes/geometry_instance3d.hpp>
#include <godot_cpp/core/particle_source.hpp>

namespace godot {

class GPUParticles3D : public ParticleSource<GeometryInstance3D> {
	GDCLASS(GPUParticles3D, GeometryInstance3D)

protected:
	static void _bind_methods();
};

} // namespace godot
