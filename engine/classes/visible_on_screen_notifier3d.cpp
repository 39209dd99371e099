// Tells when a part of the 3D world comes onto the screen.
#include <godot_cpp/classes/visible_on_screen_notifier3d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(VisibleOnScreenNotifier3D)

namespace godot {

void VisibleOnScreenNotifier3D::_bind_methods() {
	BIND_METHOD(set_aabb, "rect");
	ADD_PROPERTY(PropertyInfo(Variant::AABB, "aabb"), "set_aabb", "get_aabb");
	ADD_SIGNAL(MethodInfo("screen_entered"));
	ADD_SIGNAL(MethodInfo("screen_exited"));
}

} // namespace godot
