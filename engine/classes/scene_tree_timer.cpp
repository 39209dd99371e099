// One-shot timers; the scene tree counts them down.
#include <godot_cpp/classes/scene_tree_timer.hpp>

#include "core/engine_class.hpp"

#include <algorithm>

// Keeps the remaining seconds as they are set and never reports less than zero: after
// set_time_left(-0.2) the field still holds -0.2, while get_time_left gives 0. Scripts see the
// same floored value through the time_left property.
ENGINE_CLASS(SceneTreeTimer)

namespace godot {

void SceneTreeTimer::set_time_left(double p_time) { time_left = p_time; }

double SceneTreeTimer::get_time_left() const { return std::max(time_left, 0.0); }

void SceneTreeTimer::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_time_left", "time"), &SceneTreeTimer::set_time_left);
	ClassDB::bind_method(D_METHOD("get_time_left"), &SceneTreeTimer::get_time_left);
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "time_left", PROPERTY_HINT_NONE, "suffix:s"), "set_time_left",
			"get_time_left");
	ADD_SIGNAL(MethodInfo("timeout"));
}

} // namespace godot
