// A slider that stands.
#include <godot_cpp/classes/v_slider.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(VSlider)

namespace godot {

void VSlider::_bind_methods() {}

} // namespace godot
