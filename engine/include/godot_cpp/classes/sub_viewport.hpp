// A view that is drawn on its own. Nobody makes one here.
#pragma once

#include <godot_cpp/classes/viewport.hpp>

namespace godot {

class SubViewport : public Viewport {
	GDCLASS(SubViewport, Viewport)

protected:
	static void _bind_methods() {}
};

} // namespace godot
