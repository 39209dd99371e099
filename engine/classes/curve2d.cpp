// A line through points in 2D, bent by their handles.
#include <godot_cpp/classes/curve2d.hpp>

#include "core/bent_line.inl"

ENGINE_CLASS(Curve2D)

namespace godot {

template class BentLine<Vector2, PackedVector2Array>;

Curve2D::Curve2D() : BentLine(5) {}

void Curve2D::_set_data(const Dictionary &p_data) { set_points_data(p_data["points"]); }
Dictionary Curve2D::_get_data() const {
	Dictionary data;
	data["points"] = get_points_data();
	return data;
}

void Curve2D::_bind_methods() { bind_line<Curve2D, Vector2>(); }

} // namespace godot
