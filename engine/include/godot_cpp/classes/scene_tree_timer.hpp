// A one-shot timer that the scene tree runs, without a node.
#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

namespace engine {
struct TreeAccess;
}

namespace godot {

class SceneTreeTimer : public RefCounted {
	GDCLASS(SceneTreeTimer, RefCounted)

	friend struct engine::TreeAccess;
	friend class SceneTree;
	double time_left = 0.0;
	bool process_always = true;
	bool process_in_physics = false;
	bool ignore_time_scale = false;

public:
	void set_time_left(double p_time);
	double get_time_left() const;

protected:
	static void _bind_methods();
};

} // namespace godot
