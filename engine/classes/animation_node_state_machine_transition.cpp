// A way from one state of an animation's state machine to another.
#include <godot_cpp/classes/animation_node_state_machine_transition.hpp>

#include "core/engine_class.hpp"

// Registers the settings and enum constants of a transition, and nothing else happens here.
ENGINE_CLASS(AnimationNodeStateMachineTransition)

namespace godot {

void AnimationNodeStateMachineTransition::_bind_methods() {
	BIND_VALUE(xfade_time, PROPERTY_HINT_RANGE, "0,240,0.01,suffix:s");
	BIND_VALUE(priority, PROPERTY_HINT_RANGE, "0,32,1");
	// Enum hints without explicit numbers count from 0, so the names must stand in the order of
	// the SWITCH_MODE values; the same holds for `advance_mode`.
	BIND_VALUE(switch_mode, PROPERTY_HINT_ENUM, "Immediate,Sync,At End");
	BIND_VALUE(advance_mode, PROPERTY_HINT_ENUM, "Disabled,Enabled,Auto");
	BIND_VALUE(advance_condition);
	BIND_ENUM_CONSTANT(SWITCH_MODE_IMMEDIATE);
	BIND_ENUM_CONSTANT(SWITCH_MODE_SYNC);
	BIND_ENUM_CONSTANT(SWITCH_MODE_AT_END);
	BIND_ENUM_CONSTANT(ADVANCE_MODE_DISABLED);
	BIND_ENUM_CONSTANT(ADVANCE_MODE_ENABLED);
	BIND_ENUM_CONSTANT(ADVANCE_MODE_AUTO);
}

} // namespace godot
