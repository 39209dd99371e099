// A plain background for other controls.
#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

class Panel : public Control {
	GDCLASS(Panel, Control)

protected:
	static void _bind_methods();
};

} // namespace godot
