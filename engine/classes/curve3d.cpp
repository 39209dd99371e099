// A line through points in 3D, bent by their handles.
#include <godot_cpp/classes/curve3d.hpp>

#include "core/bent_line.inl"

ENGINE_CLASS(Curve3D)

namespace godot {

template class BentLine<Vector3, PackedVector3Array>;

Curve3D::Curve3D() : BentLine(0.2f) {}

void Curve3D::_set_data(const Dictionary &p_data) {
	set_points_data(p_data["points"]);
	tilts = p_data.get("tilts", PackedFloat32Array());
}
Dictionary Curve3D::_get_data() const {
	Dictionary data;
	data["points"] = get_points_data();
	// One for each point, also for those that came since.
	PackedFloat32Array all = tilts;
	all.resize(get_point_count());
	data["tilts"] = all;
	return data;
}

void Curve3D::_bind_methods() { bind_line<Curve3D, Vector3>(); }

} // namespace godot
