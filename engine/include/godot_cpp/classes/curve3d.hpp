// A line through points in 3D, bent by their handles.
#pragma once

#include <godot_cpp/core/bent_line.hpp>

namespace godot {

class Curve3D : public BentLine<Vector3, PackedVector3Array> {
	GDCLASS(Curve3D, Resource)

public:
	Curve3D();

	/// For files.
	void _set_data(const Dictionary &p_data);
	Dictionary _get_data() const;

protected:
	static void _bind_methods();

private:
	/// How far the line leans at each point. It is only kept for the file.
	PackedFloat32Array tilts;
};

} // namespace godot
