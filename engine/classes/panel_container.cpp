// A background behind its children, which takes clicks as anything that is seen does.
#include <godot_cpp/classes/panel_container.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(PanelContainer)

namespace godot {

PanelContainer::PanelContainer() { set_mouse_filter(MOUSE_FILTER_STOP); }

void PanelContainer::_bind_methods() {}

} // namespace godot
