// Shows a view among the controls. Nobody makes one here.
#pragma once

#include <godot_cpp/classes/container.hpp>

namespace godot {

class SubViewportContainer : public Container {
	GDCLASS(SubViewportContainer, Container)

protected:
	static void _bind_methods() {}
};

} // namespace godot
