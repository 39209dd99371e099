// States that play one at a time, with ways between them.
#pragma once

#include <godot_cpp/classes/animation_root_node.hpp>

#include <memory>
#include <vector>

namespace engine {
// Keeps named states and the ways between them, and runs the state that a playback object says is
// current. Orders given to the playback wait there until run; follow_order takes them up, with
// path_between for finding a route over the ways. next_way looks for a transition to take, and
// run_current plays the state. The machine is const while running, so its position lives in the
// playback, not here.
class NamedNodes;
}

namespace godot {

class AnimationNodeStateMachinePlayback;
class AnimationNodeStateMachineTransition;

class AnimationNodeStateMachine : public AnimationRootNode {
	GDCLASS(AnimationNodeStateMachine, AnimationRootNode)

public:
	AnimationNodeStateMachine();
	~AnimationNodeStateMachine() override;

	void add_node(const StringName &p_name, const Ref<AnimationNode> &p_node, const Vector2 &p_position = Vector2());
	Ref<AnimationNode> get_node(const StringName &p_name) const;
	/// Every machine has a "Start" and an "End".
	bool has_node(const StringName &p_name) const;
	void add_transition(const StringName &p_from, const StringName &p_to,
			const Ref<AnimationNodeStateMachineTransition> &p_transition);
	int32_t get_transition_count() const { return (int32_t)ways.size(); }

protected:
	static void _bind_methods();
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_ret) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;
	void set_up(engine::TreePart &r_part) const override;
	double run(engine::TreePart &r_part, double p_seconds, bool p_afresh) const override;

private:
	using Playback = AnimationNodeStateMachinePlayback;
	// One direction only: going back from `to` to `from` is a way of its own.
	struct Way {
		StringName from;
		StringName to;
		Ref<AnimationNodeStateMachineTransition> transition;
	};
	const std::unique_ptr<engine::NamedNodes> states;
	std::vector<Way> ways;

	std::vector<StringName> path_between(const StringName &p_from, const StringName &p_to) const;
	// Changes the playback, not the machine. Through r_afresh it can also tell the caller that the
	// state has to begin anew.
	void follow_order(Playback &r_playback, bool &r_afresh) const;
	// Gives a pointer, not a copy: one into `ways` is good only until the vector changes, as
	// add_transition may move its storage.
	const Way *next_way(const engine::TreePart &p_part, const Playback &p_playback) const;
	// Takes the playback as const, so the current state must be settled before this call.
	double run_current(engine::TreePart &r_part, const Playback &p_playback, double p_seconds, bool p_afresh) const;
};

} // namespace godot
