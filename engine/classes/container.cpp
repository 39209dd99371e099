// The base of what arranges its children: rows, columns and panels do, the others leave them where they are.
#include <godot_cpp/classes/container.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(Container)

namespace godot {

Container::Container() { set_mouse_filter(MOUSE_FILTER_PASS); }

void Container::_bind_methods() {}

} // namespace godot
