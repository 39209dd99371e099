// A rectangle of one colour.
#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class ColorRect : public Control {
	GDCLASS(ColorRect, Control)

public:
	ENGINE_VALUE(Color, color, Color(1, 1, 1, 1))

protected:
	static void _bind_methods();
};

} // namespace godot
