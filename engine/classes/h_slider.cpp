// A slider that lies.
#include <godot_cpp/classes/h_slider.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(HSlider)

namespace godot {

void HSlider::_bind_methods() {}

} // namespace godot
