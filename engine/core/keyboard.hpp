// What tests say about the player's keyboard.
#pragma once

#include <godot_cpp/classes/global_constants.hpp>

#include <map>

namespace engine {

/// What keys say, by the places that they have on an English keyboard. Others say the same as there.
void set_keyboard(const std::map<godot::Key, godot::Key> &p_keys);

} // namespace engine
