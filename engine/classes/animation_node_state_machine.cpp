// States that play one at a time, with ways between them.
//
// In each frame of its tree it follows what the playback was told, lets the state go on that it is in, and then takes
// every way that is open: one it travels along, or an automatic one whose condition holds.
#include <godot_cpp/classes/animation_node_state_machine.hpp>

#include "core/animation/tree_part.hpp"
#include "core/engine_class.hpp"

#include <godot_cpp/classes/animation_node_state_machine_playback.hpp>
#include <godot_cpp/classes/animation_node_state_machine_transition.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>
#include <map>
#include <utility>

// Keeps the named states and the ways between them, and runs them for a tree. What changes while
// playing lives in the TreePart and in the playback that set_up() puts there, so the running
// methods are const. run() calls follow_order() first, since it may move the current state, then
// run_current() for the time that is left, and then next_way() until no way is open. Conditions
// and inner parts are found by index, so their order in set_up() must match that of ways and
// states.
ENGINE_CLASS(AnimationNodeStateMachine)

namespace godot {

using Transition = AnimationNodeStateMachineTransition;

static const StringName START = "Start";
static const StringName END = "End";

AnimationNodeStateMachine::AnimationNodeStateMachine() : states(new engine::NamedNodes("states/")) {
	// Both are fixed points without a node. run_current() gives 0 for them, so a way out of Start
	// never waits for an end.
	states->all = {{START, {}, Vector2(200, 100)}, {END, {}, Vector2(900, 100)}};
}
AnimationNodeStateMachine::~AnimationNodeStateMachine() {}

void AnimationNodeStateMachine::add_node(
		const StringName &p_name, const Ref<AnimationNode> &p_node, const Vector2 &p_position) {
	if (states->add(p_name, p_node, p_position)) {
		watch(p_node);
		tell_changed();
	}
}
Ref<AnimationNode> AnimationNodeStateMachine::get_node(const StringName &p_name) const { return states->node(p_name); }
bool AnimationNodeStateMachine::has_node(const StringName &p_name) const { return states->find(p_name); }

void AnimationNodeStateMachine::add_transition(
		const StringName &p_from, const StringName &p_to, const Ref<Transition> &p_transition) {
	// Nothing leads out of End or into Start, and both states must exist before a way can join
	// them.
	ERR_FAIL_COND(p_from == p_to || p_from == END || p_to == START || !has_node(p_from) || !has_node(p_to));
	ERR_FAIL_COND(p_transition.is_null());
	ways.push_back({p_from, p_to, p_transition});
	tell_changed();
}

// Running.

void AnimationNodeStateMachine::set_up(engine::TreePart &r_part) const {
	// The playback is added before the conditions, so that it becomes parameter 0, where run()
	// looks for it.
	Ref<Playback> playback;
	playback.instantiate();
	// It belongs to this tree alone and begins anew with it.
	r_part.add_parameter("playback", playback, PROPERTY_USAGE_EDITOR);
	// Gives one entry for each way, at the same index as in ways, and -1 for a way that has no
	// condition.
	for (const Way &way : ways) {
		const String condition = way.transition->get_advance_condition();
		r_part.conditions.push_back(condition.is_empty() ? -1 : r_part.add_parameter("conditions/" + condition, false));
	}
	// States without a node get a place too, because run_current() uses the index of a state in
	// states->all for the parts inside.
	for (const engine::NamedNode &state : states->all) {
		r_part.add_inside(state.name, state.node);
	}
}

/// The fewest steps, without the place where they begin. Empty when there is no way.
std::vector<StringName> AnimationNodeStateMachine::path_between(
		const StringName &p_from, const StringName &p_to) const {
	// A breadth-first search: reached is the queue, and came_from holds the state before each one
	// found. It starts with p_from so that no way leads back there.
	std::map<StringName, StringName> came_from = {{p_from, StringName()}};
	std::vector<StringName> reached = {p_from};
	for (size_t i = 0; i < reached.size() && !came_from.count(p_to); i++) {
		for (const Way &way : ways) {
			const bool open = way.transition->get_advance_mode() != Transition::ADVANCE_MODE_DISABLED;
			// insert() succeeds only for a state not seen before, so the first and shortest way to
			// it is kept. Ways are tried in the order they were added, which settles ties.
			if (way.from == reached[i] && open && came_from.insert({way.to, way.from}).second) {
				reached.push_back(way.to);
			}
		}
	}
	std::vector<StringName> path;
	// Walks back from the goal. For A to C by way of B, it puts in C, then B before it, and gives
	// B, C. If the goal was never reached, or is where the search began, the path stays empty.
	for (StringName step = p_to; came_from.count(step) && step != p_from; step = came_from[step]) {
		path.insert(path.begin(), step);
	}
	return path;
}

void AnimationNodeStateMachine::follow_order(Playback &r_playback, bool &r_afresh) const {
	using Order = Playback::Order;
	// Taken out as it is read, so that an order is followed in one frame only.
	const Order order = std::exchange(r_playback.order, Order::NONE);
	if (order == Order::STOP) {
		r_playback.playing = false;
		r_playback.stopped = true;
		r_playback.path.clear();
		return;
	}
	// A playback that was never told anything begins by itself. One that was stopped or came to
	// End has stopped set, and waits for an order or a fresh start from outside.
	const bool begins = !r_playback.playing && !r_playback.stopped;
	if (begins || r_afresh) {
		r_playback.playing = true;
		r_playback.current = START;
		r_playback.path.clear();
	}
	if (order == Order::NONE) {
		return;
	}
	ERR_FAIL_COND_MSG(!has_node(r_playback.goal), "No such node: '" + String(r_playback.goal) + "'.");
	// Read after the block above, so a journey ordered before the first frame counts as playing
	// and sets out from Start.
	const bool was_playing = std::exchange(r_playback.playing, true);
	r_playback.stopped = false;
	r_playback.path.clear();
	if (order == Order::TRAVEL && was_playing) {
		// An empty path means either that the goal is the current state, which then just goes on,
		// or that no way leads there. In that case the code below jumps straight to it.
		r_playback.path = path_between(r_playback.current, r_playback.goal);
		if (!r_playback.path.empty() || r_playback.current == r_playback.goal) {
			return;
		}
	}
	r_playback.current = r_playback.goal;
	// The |= keeps a fresh start that the caller asked for, even if the order doesn't want one.
	r_afresh |= r_playback.goal_afresh;
}

/// The one to take from here: along the path, else the first automatic one whose condition holds.
const AnimationNodeStateMachine::Way *AnimationNodeStateMachine::next_way(
		const engine::TreePart &p_part, const Playback &p_playback) const {
	const Way *next = nullptr;
	for (size_t i = 0; i < ways.size(); i++) {
		const Way &way = ways[i];
		if (way.from != p_playback.current) {
			continue;
		}
		// While there is a path, only a way to its next state counts, and conditions and
		// priorities are not looked at.
		if (!p_playback.path.empty()) {
			if (way.to == p_playback.path.front()) {
				return &way;
			}
			continue;
		}
		const int condition = p_part.conditions[i];
		const bool open = way.transition->get_advance_mode() == Transition::ADVANCE_MODE_AUTO &&
				(condition < 0 || p_part.parameters[condition].value.booleanize());
		// The smallest priority number wins. As the comparison is strict, the way that was added
		// first is kept among equals.
		if (open && (!next || way.transition->get_priority() < next->transition->get_priority())) {
			next = &way;
		}
	}
	return next;
}

double AnimationNodeStateMachine::run_current(
		engine::TreePart &r_part, const Playback &p_playback, double p_seconds, bool p_afresh) const {
	const engine::NamedNode *state = states->find(p_playback.current);
	if (!state || state->node.is_null()) {
		return 0.0;
	}
	// find() gives a pointer into states->all, so the difference is the index of the state, and of
	// its part.
	return r_part.inside[state - states->all.data()]->run(p_seconds, p_afresh);
}

double AnimationNodeStateMachine::run(engine::TreePart &r_part, double p_seconds, bool p_afresh) const {
	constexpr double HAIR = 1e-5;
	const Ref<Playback> playback = r_part.parameters[0].value;
	bool afresh = p_afresh;
	follow_order(*playback.ptr(), afresh);
	if (!playback->playing) {
		return 0.0;
	}
	// A fresh start gets no time, so that the state shows its very beginning in this frame.
	double left = run_current(r_part, *playback.ptr(), afresh ? 0.0 : p_seconds, afresh);
	// Ways that lead in a circle come to an end.
	for (size_t steps = 0; steps < states->all.size(); steps++) {
		const Way *way = next_way(r_part, *playback.ptr());
		// A way that switches at the end opens as early as its fade is long: with an xfade_time of
		// 0.2, it is taken once 0.2 seconds or less are left.
		const bool waits = way && way->transition->get_switch_mode() == Transition::SWITCH_MODE_AT_END &&
				left > way->transition->get_xfade_time() + HAIR;
		if (!way || waits) {
			break;
		}
		if (!playback->path.empty()) {
			// next_way() only gave a way to the first state of the path, so that is the one to
			// strike off.
			playback->path.erase(playback->path.begin());
		}
		playback->current = way->to;
		if (way->to == END) {
			playback->playing = false;
			// Without stopped, follow_order() would begin again at Start in the next frame.
			playback->stopped = true;
			return 0.0;
		}
		// The new state runs at once with no time, so left now speaks of it. A state that is over
		// immediately can be left again in the same frame.
		left = run_current(r_part, *playback.ptr(), 0.0, true);
	}
	// A machine that still plays can't tell when it will be over. It gives 0 when it is stopped or
	// reaches End.
	return engine::TreePart::ENDLESS;
}

// As files hold it.

static const StringName TRANSITIONS = "transitions";

bool AnimationNodeStateMachine::_set(const StringName &p_name, const Variant &p_value) {
	if (p_name == TRANSITIONS) {
		const Array all = p_value;
		// Each way takes three entries: from, to and the transition. The check comes first, so
		// that a broken array leaves the old ways in place.
		ERR_FAIL_COND_V(all.size() % 3 != 0, false);
		ways.clear();
		for (int64_t i = 0; i < all.size(); i += 3) {
			// add_transition() refuses states it doesn't know, so the states have to be set before
			// the ways.
			add_transition(all[i], all[i + 1], all[i + 2]);
		}
		return true;
	}
	if (!states->set(p_name, p_value)) {
		return false;
	}
	watch(p_value);
	tell_changed();
	return true;
}
bool AnimationNodeStateMachine::_get(const StringName &p_name, Variant &r_ret) const {
	if (p_name != TRANSITIONS) {
		return states->get(p_name, r_ret);
	}
	Array all;
	for (const Way &way : ways) {
		all.append_array(Array::make(way.from, way.to, way.transition));
	}
	r_ret = all;
	return true;
}
void AnimationNodeStateMachine::_get_property_list(List<PropertyInfo> *p_list) const {
	states->list(p_list);
	// Last, since they name the states.
	p_list->push_back(PropertyInfo(Variant::ARRAY, TRANSITIONS, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NO_EDITOR));
}

void AnimationNodeStateMachine::_bind_methods() {
	ClassDB::bind_method(
			D_METHOD("add_node", "name", "node", "position"), &AnimationNodeStateMachine::add_node, DEFVAL(Vector2()));
	BIND_METHOD(get_node, "name");
	BIND_METHOD(has_node, "name");
	BIND_METHOD(add_transition, "from", "to", "transition");
	BIND_METHOD(get_transition_count);
}

} // namespace godot
