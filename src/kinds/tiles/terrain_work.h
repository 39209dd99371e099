// Terrain work that is too slow for scripts: where trees and boulders stand, what draws them, and what collides with them.
// The add-on's scripts call it by name, from any thread.
//
// Ground is a square grid of heights around the origin, side by side samples step metres apart, row after row along z.
// A place is six floats: x, height, z, scale, turn in radians, and a random number for the caller's own choices.
#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/class_db.hpp>

using namespace godot;

class SCTerrainWork : public Object {
	GDCLASS(SCTerrainWork, Object)

public:
	/// Picks so many places per square metre where the ground is high and flat enough; steepest is rise over run. keep is
	/// the radius that stays clear around the middle. The same arguments give the same places.
	static PackedFloat32Array place_things(const PackedFloat32Array &ground, int64_t side, double step, double per_m2,
			int64_t seed, double keep, double lowest, double steepest, bool clustered);
	/// A MultiMesh buffer with transforms and colours for each square chunk of so many metres. Things are tinted between
	/// dimmest and dimmest + spread; with a dimmest below 0 they take colours of the palette, if there is one.
	static Dictionary pack_things(const PackedFloat32Array &places, double scale_by, double sink, const Color &colour,
			double dimmest, double spread, const PackedColorArray &palette, double piece);
	/// The triangles of a trunk at each place, or with a trunk_radius of 0 of a boulder.
	static PackedVector3Array solid_faces(
			const PackedFloat32Array &places, double trunk_radius, double trunk_height, double boulder_size);

protected:
	static void _bind_methods();
};
