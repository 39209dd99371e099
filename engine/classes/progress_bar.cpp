// Shows how far something has come.
#include <godot_cpp/classes/progress_bar.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(ProgressBar)

namespace godot {

void ProgressBar::_bind_methods() { BIND_PROPERTY(show_percentage, set_show_percentage, is_percentage_shown); }

} // namespace godot
