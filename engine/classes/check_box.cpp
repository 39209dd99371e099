// A button that stays pressed, drawn as a box with a tick.
#include <godot_cpp/classes/check_box.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(CheckBox)

namespace godot {

CheckBox::CheckBox() { set_toggle_mode(true); }

void CheckBox::_bind_methods() {}

} // namespace godot
