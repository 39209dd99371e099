// A line through points in 2D, bent by their handles.
#pragma once

#include <godot_cpp/core/bent_line.hpp>

namespace godot {

class Curve2D : public BentLine<Vector2, PackedVector2Array> {
	GDCLASS(Curve2D, Resource)

public:
	Curve2D();

	/// For files.
	void _set_data(const Dictionary &p_data);
	Dictionary _get_data() const;

protected:
	static void _bind_methods();
};

} // namespace godot
