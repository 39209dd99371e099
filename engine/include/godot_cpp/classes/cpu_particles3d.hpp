// Particles in the 3D world, moved by the processor.
#pragma once

#include <godot_cpp/classes/geometry_instance3d.hpp>
#include <godot_cpp/core/particle_source.hpp>

namespace godot {

class CPUParticles3D : public ParticleSource<GeometryInstance3D> {
	GDCLASS(CPUParticles3D, GeometryInstance3D)

protected:
	static void _bind_methods();
};

} // namespace godot
