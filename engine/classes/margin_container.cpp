// Keeps room around its children.
#include <godot_cpp/classes/margin_container.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(MarginContainer)

namespace godot {

void MarginContainer::_bind_methods() {}

} // namespace godot
