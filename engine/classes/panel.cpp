// A plain background for other controls.
#include <godot_cpp/classes/panel.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(Panel)

namespace godot {

void Panel::_bind_methods() {}

} // namespace godot
