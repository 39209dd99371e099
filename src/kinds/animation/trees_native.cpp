// How Set Tree Parameter and Travel To work while a machine runs.
//
// A tree follows what it is told only in its own next frame, which may come after several ticks of a machine. So whoever
// waits for it first has to see that it took the order.
#include "kinds/animation/trees.h"
#include "kinds/shapes.h"
#include "world/animation_trees.h"
#include "world/found_node.h"
#include "world/frames_since.h"

#include <godot_cpp/classes/animation_node_state_machine.hpp>
#include <godot_cpp/classes/animation_root_node.hpp>

#include <algorithm>

namespace {

AnimationTree *tree_for(SCMachineBase *machine, Object *action, int index) {
	return picked_or_found<AnimationTree>(machine, SC_SETTING(action, tree_path), machine->slot(index));
}

// ---- Set Tree Parameter ----

struct SetTreeParameter final : SCNativeAction {
	using K = SCSetTreeParameterAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		AnimationTree *tree = tree_for(machine, action, index);
		const StringName parameter = SC_SETTING(action, parameter);
		const StringName property = tree_property(parameter);
		const bool is_missing = tree && (parameter.is_empty() || tree->get(property).get_type() == Variant::NIL);
		if (!tree || is_missing) {
			machine->slot(index)[SC_NAME("missing")] = is_missing;
			action->call(
					SC_NAME("_warn_tree"), machine, index, (int)(tree ? K::NO_PARAMETER : K::NO_TREE), tree, Variant());
			machine->finish(index);
			return;
		}
		if ((int)SC_SETTING(action, kind) == K::ONE_SHOT) {
			const int request = SC_SETTING(action, request);
			ERR_FAIL_INDEX(request, 3);
			// The engine counts from 1, since 0 asks for nothing.
			tree->set(property, request + 1);
			if (request != K::FIRE || !(bool)SC_SETTING(action, wait_for_end)) {
				machine->finish(index);
			}
			return;
		}
		const bool every_frame = runs_every_frame(action);
		const bool eases = every_frame && (double)SC_SETTING(action, smoothing) > 0;
		if (!eases || (int)SC_SETTING(action, kind) == K::BOOL) {
			write(machine, action, index, tree, 0);
		}
		if (!every_frame) {
			machine->finish(index);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if (machine->slot(index).get(SC_NAME("missing"), false)) {
			return;
		}
		AnimationTree *tree = tree_for(machine, action, index);
		if ((int)SC_SETTING(action, kind) == K::ONE_SHOT) {
			if (!tree || is_over(tree, SC_SETTING(action, parameter), machine->slot(index))) {
				machine->finish(index);
			}
		} else if (!runs_every_frame(action)) {
			machine->finish(index);
		} else if (tree) {
			write(machine, action, index, tree, delta);
		}
	}

private:
	/// Whether a OneShot has played, or doesn't begin.
	static bool is_over(const AnimationTree *tree, const StringName &parameter, Dictionary memory) {
		constexpr int64_t LONGEST_WAIT = 4;
		if (tree->get(activity_of_one_shot(parameter)).booleanize()) {
			memory[SC_NAME("started")] = true;
			return false;
		}
		const int64_t waited = (int64_t)memory.get(SC_NAME("waited"), 0) + 1;
		memory[SC_NAME("waited")] = waited;
		return memory.has(SC_NAME("started")) || waited >= LONGEST_WAIT;
	}

	/// Sets what isn't a OneShot, or takes it as near to its new value as it gets in this time.
	static void write(SCMachineBase *machine, Object *action, int index, AnimationTree *tree, double delta) {
		const StringName property = tree_property(SC_SETTING(action, parameter));
		const Variant held = tree->get(property);
		const double smoothing = SC_SETTING(action, smoothing);
		const bool eases = smoothing > 0 && delta > 0;
		const int kind = SC_SETTING(action, kind);
		if (kind == K::BOOL) {
			if (held.get_type() != Variant::BOOL) {
				warn_kind(machine, action, index, K::NOT_A_BOOL, held);
				return;
			}
			tree->set(property, SC_SETTING(action, condition));
		} else if (kind == K::VECTOR2) {
			if (held.get_type() != Variant::VECTOR2) {
				warn_kind(machine, action, index, K::NOT_A_VECTOR, held);
				return;
			}
			const Vector2 now = held;
			const Vector2 goal = to_vector2(
					value_or_variable(machine, SC_SETTING(action, direction), SC_SETTING(action, direction_variable)));
			tree->set(property, eases ? now.move_toward(goal, (float)(delta * smoothing)) : goal);
		} else {
			if (!is_number(held)) {
				warn_kind(machine, action, index, K::NOT_A_NUMBER, held);
				return;
			}
			const double goal =
					number_or_variable(machine, SC_SETTING(action, value), SC_SETTING(action, value_variable));
			tree->set(property, eases ? Math::move_toward((double)held, goal, delta * smoothing) : goal);
		}
	}

	/// Once for each parameter that is tried.
	static void warn_kind(SCMachineBase *machine, Object *action, int index, int which, const Variant &held) {
		Dictionary memory = machine->slot(index);
		const Variant parameter = SC_SETTING(action, parameter);
		if (memory.get(SC_NAME("kind_warned"), Variant()) != parameter) {
			memory[SC_NAME("kind_warned")] = parameter;
			action->call(SC_NAME("_warn_tree"), machine, index, which, Variant(), held);
		}
	}
};

// ---- Travel To ----

/// A root that isn't a state machine can't be asked, and counts as having every state.
bool has_state(const AnimationTree *tree, const StringName &state_machine, const StringName &state) {
	const Ref<AnimationRootNode> root = tree->get_tree_root();
	const AnimationNodeStateMachine *states = Object::cast_to<AnimationNodeStateMachine>(root.ptr());
	if (root.is_valid() && !state_machine.is_empty() && root->has_method(SC_NAME("has_node")) &&
			root->call(SC_NAME("has_node"), state_machine).booleanize()) {
		const Ref<AnimationNodeStateMachine> inside = root->call(SC_NAME("get_node"), state_machine);
		if (inside.is_valid()) {
			return inside->has_node(state);
		}
	}
	return !states || states->has_node(state);
}

struct TravelTo final : SCNativeAction {
	using enum SCTravelToAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const auto warn = [&](int which, Node *node = nullptr) {
			action->call(SC_NAME("_warn_travel"), machine, index, which, node);
			machine->finish(index);
		};
		AnimationTree *tree = tree_for(machine, action, index);
		const StringName state_machine = SC_SETTING(action, state_machine), state = SC_SETTING(action, animation_state);
		const Ref<AnimationNodeStateMachinePlayback> playback = travel_playback_of(tree, state_machine);
		if (!tree) {
			const NodePath path = SC_SETTING(action, tree_path);
			warn(NO_TREE, path.is_empty() ? nullptr : machine_node_at(machine, path));
		} else if (playback.is_null()) {
			warn(NO_STATE_MACHINE, tree);
		} else if (state.is_empty()) {
			warn(NO_STATE_PICKED);
		} else if (!has_state(tree, state_machine, state)) {
			warn(NO_SUCH_STATE);
		} else {
			if ((bool)SC_SETTING(action, restart_if_playing) && playback->get_current_node() == state) {
				playback->start(state);
			} else {
				playback->travel(state);
			}
			machine->slot(index)[SC_NAME("told_in")] = frames_now();
			if (!(bool)SC_SETTING(action, wait_for_arrival)) {
				machine->finish(index);
			}
		}
	}

	/// It is over on arrival, and when nothing of the way is left: the tree passed the state, was led elsewhere or is off.
	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		const Ref<AnimationNodeStateMachinePlayback> playback =
				travel_playback_of(tree_for(machine, action, index), SC_SETTING(action, state_machine));
		if (playback.is_null() || playback->get_current_node() == (StringName)SC_SETTING(action, animation_state) ||
				(both_frames_passed_since(machine->slot(index)[SC_NAME("told_in")]) &&
						playback->get_travel_path().is_empty())) {
			machine->finish(index);
		}
	}
};

Variant playback_for_scripts(const Array &arguments) {
	AnimationTree *tree = arguments.is_empty() ? nullptr : Object::cast_to<AnimationTree>(live_object(arguments[0]));
	return travel_playback_of(tree, arguments.size() > 1 ? (StringName)arguments[1] : StringName());
}

} // namespace

SC_NATIVES(trees) {
	register_native_action<SetTreeParameter>("set_blend");
	register_native_action<TravelTo>("travel_to");
	register_native_helper("travel_playback_of", &playback_for_scripts);
}
