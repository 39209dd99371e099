// Shows how far something has come.
#pragma once

#include <godot_cpp/classes/range.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class ProgressBar : public Range {
	GDCLASS(ProgressBar, Range)

	ENGINE_VALUE_AS(bool, show_percentage, set_show_percentage, is_percentage_shown, true)

protected:
	static void _bind_methods();
};

} // namespace godot
