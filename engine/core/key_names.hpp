// The words for keys, as menus show them and project files write them.
#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/variant/string.hpp>

namespace engine {

/// "Space", "Ctrl+A"; empty for a key without a name.
godot::String key_name(godot::Key p_key);
/// The key of that name in any case, or KEY_NONE.
godot::Key key_named(const godot::String &p_name);

} // namespace engine
