// Where an animation's state machine is, and where it was told to go.
#pragma once

#include <godot_cpp/classes/resource.hpp>

#include <vector>

namespace godot {

class AnimationNodeStateMachinePlayback : public Resource {
	GDCLASS(AnimationNodeStateMachinePlayback, Resource)

public:
	/// Takes the transitions from here to there, or jumps when there is no way.
	void travel(const StringName &p_to_node, bool p_reset_on_teleport = true);
	void start(const StringName &p_node, bool p_reset = true);
	void stop();
	bool is_playing() const { return playing; }
	StringName get_current_node() const { return current; }
	/// The states that are still to come.
	TypedArray<StringName> get_travel_path() const;

protected:
	static void _bind_methods();

private:
	friend class AnimationNodeStateMachine;
	enum class Order { NONE, TRAVEL, START, STOP };
	/// What it was told last, until the tree's next frame.
	Order order = Order::NONE;
	StringName goal;
	bool goal_afresh = true;

	StringName current;
	std::vector<StringName> path;
	bool playing = false;
	bool stopped = false;
};

} // namespace godot
