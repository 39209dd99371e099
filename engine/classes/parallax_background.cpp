// A background whose parts move at different speeds.
#include <godot_cpp/classes/parallax_background.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(ParallaxBackground)
