// A row: its children stand side by side.
#include <godot_cpp/classes/h_box_container.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(HBoxContainer)

namespace godot {

void HBoxContainer::_bind_methods() {}

} // namespace godot
