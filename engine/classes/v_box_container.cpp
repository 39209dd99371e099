// A column: its children stand one below the other.
#include <godot_cpp/classes/v_box_container.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(VBoxContainer)

namespace godot {

void VBoxContainer::_bind_methods() {}

} // namespace godot
