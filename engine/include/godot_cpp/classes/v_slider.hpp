// A slider that stands.
#pragma once

#include <godot_cpp/classes/slider.hpp>

namespace godot {

class VSlider : public Slider {
	GDCLASS(VSlider, Slider)

protected:
	static void _bind_methods();
};

} // namespace godot
