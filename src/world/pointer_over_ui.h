// Whether a click belongs to the game's interface, for whatever else a click can do.
#pragma once

#include <godot_cpp/classes/viewport.hpp>

/// Whether something that takes clicks is under the viewport's pointer. Null has none.
bool pointer_over_ui(godot::Viewport *p_view);
