// A background whose parts move at different speeds. Only that it belongs to the world matters here.
#pragma once

#include <godot_cpp/classes/canvas_layer.hpp>

namespace godot {

class ParallaxBackground : public CanvasLayer {
	GDCLASS(ParallaxBackground, CanvasLayer)

protected:
	static void _bind_methods() {}
};

} // namespace godot
