// A row or a column.
#include <godot_cpp/classes/box_container.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(BoxContainer)

namespace godot {

void BoxContainer::_bind_methods() {}

} // namespace godot
