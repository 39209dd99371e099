// A button that stays pressed, drawn as a switch.
#include <godot_cpp/classes/check_button.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(CheckButton)

namespace godot {

CheckButton::CheckButton() { set_toggle_mode(true); }

void CheckButton::_bind_methods() {}

} // namespace godot
