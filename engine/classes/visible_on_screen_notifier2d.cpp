// Tells when a part of the 2D world comes onto the screen.
#include <godot_cpp/classes/visible_on_screen_notifier2d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(VisibleOnScreenNotifier2D)

namespace godot {

void VisibleOnScreenNotifier2D::_bind_methods() {
	BIND_VALUE(rect);
	ADD_SIGNAL(MethodInfo("screen_entered"));
	ADD_SIGNAL(MethodInfo("screen_exited"));
}

} // namespace godot
