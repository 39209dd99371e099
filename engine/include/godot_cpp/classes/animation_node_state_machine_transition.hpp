// A way from one state of an animation's state machine to another.
#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class AnimationNodeStateMachineTransition : public Resource {
	GDCLASS(AnimationNodeStateMachineTransition, Resource)

public:
	enum SwitchMode {
		SWITCH_MODE_IMMEDIATE = 0,
		SWITCH_MODE_SYNC = 1,
		SWITCH_MODE_AT_END = 2,
	};
	enum AdvanceMode {
		ADVANCE_MODE_DISABLED = 0,
		ADVANCE_MODE_ENABLED = 1,
		ADVANCE_MODE_AUTO = 2,
	};

	ENGINE_VALUE(SwitchMode, switch_mode, SWITCH_MODE_IMMEDIATE)
	/// Only an automatic one is taken without being asked for, and only while its condition holds.
	ENGINE_VALUE(AdvanceMode, advance_mode, ADVANCE_MODE_ENABLED)
	ENGINE_VALUE(StringName, advance_condition)
	ENGINE_VALUE(float, xfade_time, 0.0f)
	ENGINE_VALUE(int32_t, priority, 1)

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(AnimationNodeStateMachineTransition::SwitchMode);
VARIANT_ENUM_CAST(AnimationNodeStateMachineTransition::AdvanceMode);
