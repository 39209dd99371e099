// The base of controls that pick a number with a knob.
#include <godot_cpp/classes/slider.hpp>

#include "core/engine_class.hpp"

ENGINE_ABSTRACT_CLASS(Slider)

namespace godot {

Slider::Slider() { set_focus_mode(FOCUS_ALL); }

void Slider::_bind_methods() {
	BIND_FLAG(editable);
	BIND_FLAG(scrollable);
	ADD_SIGNAL(MethodInfo("drag_started"));
	ADD_SIGNAL(MethodInfo("drag_ended", PropertyInfo(Variant::BOOL, "value_changed")));
}

} // namespace godot
