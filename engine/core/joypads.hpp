// What tests say about a gamepad beyond its being there.
#pragma once

#include <godot_cpp/variant/string.hpp>

namespace engine {

/// The gamepad is plugged in from now on, without a word to anybody, and has this name.
void name_joypad(int p_device, const godot::String &p_name);

} // namespace engine
