// How Set Tree Parameter and Travel To work while a machine runs.
//
// A tree follows what it is told only in its own next frame, which may come after several ticks of a machine. So whoever
// waits for it first has to see that it took the order.
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/animation/trees.h"
#include "world/animation_trees.h"
#include "world/found_node.h"
#include "world/frames_since.h"

#include <godot_cpp/classes/animation_node_state_machine.hpp>
#include <godot_cpp/classes/animation_root_node.hpp>

#include <algorithm>
#include <optional>
#include <utility>

namespace {

/// r_found: what the action remembers of its search.
AnimationTree *tree_for(SCMachineBase *machine, Object *action, Variant &r_found) {
	return picked_or_found<AnimationTree>(machine, SC_SETTING(action, tree_path), r_found);
}

// ---- Set Tree Parameter ----

struct Told {
	Variant tree;
	/// The tree has no such parameter.
	bool missing = false;
	/// Whether the OneShot has begun, and how many ticks it has had for that.
	bool started = false;
	int64_t waited = 0;
	/// The frames in which it was told to.
	Vector2i told_in;
	/// The parameter that was last told to hold something else.
	std::optional<StringName> kind_warned;

	static void each(auto &&field) {
		field(SC_NAME("found_AnimationTree"), &Told::tree);
		field(SC_NAME("missing"), &Told::missing);
		field(SC_NAME("started"), &Told::started);
		field(SC_NAME("waited"), &Told::waited);
		field(SC_NAME("told_in"), &Told::told_in);
		field(SC_NAME("kind_warned"), &Told::kind_warned);
	}
};

struct SetTreeParameter final : SCNativeAction {
	using K = SCSetTreeParameterAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Told &memory = machine->memory<Told>(index);
		AnimationTree *tree = tree_for(machine, action, memory.tree);
		const StringName parameter = SC_SETTING(action, parameter);
		const StringName property = tree_property(parameter);
		const bool is_missing = tree && (parameter.is_empty() || tree->get(property).get_type() == Variant::NIL);
		if (!tree || is_missing) {
			memory.missing = is_missing;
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
			machine->memory<Told>(index).told_in = frames_now();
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
		Told &memory = machine->memory<Told>(index);
		if (memory.missing) {
			return;
		}
		AnimationTree *tree = tree_for(machine, action, memory.tree);
		if ((int)SC_SETTING(action, kind) == K::ONE_SHOT) {
			if (!tree || is_over(tree, SC_SETTING(action, parameter), memory)) {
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
	static bool is_over(const AnimationTree *tree, const StringName &parameter, Told &memory) {
		constexpr int64_t LONGEST_WAIT = 4;
		if (tree->get(activity_of_one_shot(parameter)).booleanize()) {
			memory.started = true;
			return false;
		}
		return memory.started || (++memory.waited >= LONGEST_WAIT && both_frames_passed_since(memory.told_in));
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
		const StringName parameter = SC_SETTING(action, parameter);
		if (std::exchange(machine->memory<Told>(index).kind_warned, parameter) != parameter) {
			action->call(SC_NAME("_warn_tree"), machine, index, which, Variant(), held);
		}
	}
};

// ---- Travel To ----

/// What can't be asked, such as a root that isn't a state machine, counts as having every state.
bool has_state(const AnimationTree *tree, const StringName &state_machine, const StringName &state) {
	const Ref<AnimationRootNode> root = tree->get_tree_root();
	Ref<AnimationNode> inside = root;
	for (const String &name : String(state_machine).split("/", false)) {
		const bool goes_on = inside.is_valid() && inside->has_method(SC_NAME("has_node")) &&
				inside->call(SC_NAME("has_node"), name).booleanize();
		inside = goes_on ? Ref<AnimationNode>(inside->call(SC_NAME("get_node"), name)) : Ref<AnimationNode>();
	}
	const AnimationNodeStateMachine *states = Object::cast_to<AnimationNodeStateMachine>(inside.ptr());
	states = states ? states : Object::cast_to<AnimationNodeStateMachine>(root.ptr());
	return !states || states->has_node(state);
}

struct Journey {
	Variant tree;
	/// The frames in which it was told to set out.
	Vector2i told_in;

	static void each(auto &&field) {
		field(SC_NAME("found_AnimationTree"), &Journey::tree);
		field(SC_NAME("told_in"), &Journey::told_in);
	}
};

struct TravelTo final : SCNativeAction {
	using enum SCTravelToAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const auto warn = [&](int which, Node *node = nullptr) {
			action->call(SC_NAME("_warn_travel"), machine, index, which, node);
			machine->finish(index);
		};
		Journey &journey = machine->memory<Journey>(index);
		AnimationTree *tree = tree_for(machine, action, journey.tree);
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
			journey.told_in = frames_now();
			if (!(bool)SC_SETTING(action, wait_for_arrival)) {
				machine->finish(index);
			}
		}
	}

	/// It is over on arrival, and when nothing of the way is left: the tree passed the state, was led elsewhere or is off.
	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Journey &journey = machine->memory<Journey>(index);
		const Ref<AnimationNodeStateMachinePlayback> playback =
				travel_playback_of(tree_for(machine, action, journey.tree), SC_SETTING(action, state_machine));
		if (playback.is_null() || playback->get_current_node() == (StringName)SC_SETTING(action, animation_state) ||
				(both_frames_passed_since(journey.told_in) && playback->get_travel_path().is_empty())) {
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
