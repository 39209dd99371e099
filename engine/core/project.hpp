// The project that is played: its folder, its settings and the classes that its scripts name.
#pragma once

#include <godot_cpp/variant/typed_array.hpp>

namespace engine {

/// Makes the folder res:// and reads its project.godot. False when there is none.
bool load_project(const godot::String &p_folder);
/// The records that `ProjectSettings.get_global_class_list` answers: "class", "base", "path", "language", "icon".
void set_global_classes(const godot::TypedArray<godot::Dictionary> &p_classes);
/// Back to the engine's own defaults.
void reset_project_settings();

} // namespace engine
