// A number with arrows beside it.
#pragma once

#include <godot_cpp/classes/range.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class SpinBox : public Range {
	GDCLASS(SpinBox, Range)

public:
	ENGINE_VALUE(String, prefix)
	ENGINE_VALUE(String, suffix)
	ENGINE_FLAG(editable, true)

protected:
	static void _bind_methods();
};

} // namespace godot
