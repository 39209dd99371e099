// The mouse over areas and bodies: what no control and no script has taken reaches them in the next physics frame.
#pragma once

#include <godot_cpp/classes/input_event.hpp>
#include <godot_cpp/classes/viewport.hpp>

namespace engine {

/// A covered pointer is over no object, whatever lies below it.
void pick_later(godot::Viewport *p_viewport, const godot::Ref<godot::InputEvent> &p_event, bool p_covered);

} // namespace engine
