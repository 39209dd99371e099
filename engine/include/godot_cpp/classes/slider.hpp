// The base of controls that pick a number with a knob.
#pragma once

#include <godot_cpp/classes/range.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class Slider : public Range {
	GDCLASS(Slider, Range)

	ENGINE_FLAG(editable, true)
	ENGINE_FLAG(scrollable, true)

public:
	Slider();

protected:
	static void _bind_methods();
};

} // namespace godot
