// Where an animation's state machine is, and where it was told to go. Orders wait for the tree's next frame.
#include <godot_cpp/classes/animation_node_state_machine_playback.hpp>

#include "core/engine_class.hpp"

// Holds one pending order at a time: travel, start and stop each overwrite `order`, so of several
// calls before it is read, the last one wins. No state changes in these calls.
ENGINE_CLASS(AnimationNodeStateMachinePlayback)

namespace godot {

void AnimationNodeStateMachinePlayback::travel(const StringName &p_to_node, bool p_reset_on_teleport) {
	order = Order::TRAVEL;
	goal = p_to_node;
	goal_afresh = p_reset_on_teleport;
}
void AnimationNodeStateMachinePlayback::start(const StringName &p_node, bool p_reset) {
	order = Order::START;
	goal = p_node;
	goal_afresh = p_reset;
}
// Leaves `goal` and `goal_afresh` as the last travel or start set them; only `order` tells that
// they no longer count.
void AnimationNodeStateMachinePlayback::stop() { order = Order::STOP; }

// Builds a new array on each call, so a script that alters the result leaves `path` as it is.
TypedArray<StringName> AnimationNodeStateMachinePlayback::get_travel_path() const {
	TypedArray<StringName> states;
	for (const StringName &state : path) {
		states.push_back(state);
	}
	return states;
}

void AnimationNodeStateMachinePlayback::_bind_methods() {
	ClassDB::bind_method(D_METHOD("travel", "to_node", "reset_on_teleport"), &AnimationNodeStateMachinePlayback::travel,
			DEFVAL(true));
	ClassDB::bind_method(D_METHOD("start", "node", "reset"), &AnimationNodeStateMachinePlayback::start, DEFVAL(true));
	BIND_METHOD(stop);
	BIND_METHOD(is_playing);
	BIND_METHOD(get_current_node);
	BIND_METHOD(get_travel_path);
}

} // namespace godot
