// Plays an animation once over another: a shot while running.
#pragma once

#include <godot_cpp/classes/animation_node_sync.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

// Lays a shot over another animation when asked to, with times for fading in and out. Those times
// are settings of the shared node; since set_up and run are const, how far a shot has come belongs
// in the TreePart.
class AnimationNodeOneShot : public AnimationNodeSync {
	GDCLASS(AnimationNodeOneShot, AnimationNodeSync)

public:
	enum OneShotRequest {
		// Zero, so a request value that starts out as zero asks for nothing.
		ONE_SHOT_REQUEST_NONE = 0,
		ONE_SHOT_REQUEST_FIRE = 1,
		ONE_SHOT_REQUEST_ABORT = 2,
		ONE_SHOT_REQUEST_FADE_OUT = 3,
	};

	ENGINE_VALUE(double, fadein_time, 0.0)
	ENGINE_VALUE(double, fadeout_time, 0.0)

protected:
	static void _bind_methods();
	void set_up(engine::TreePart &r_part) const override;
	double run(engine::TreePart &r_part, double p_seconds, bool p_afresh) const override;
};

} // namespace godot

VARIANT_ENUM_CAST(AnimationNodeOneShot::OneShotRequest);
