// How the ready-made conditions are answered while a machine runs.
//
// A check gives the raw answer; the machine turns it round where the designer asked for that. It keeps nothing itself:
// what it must remember until the next question of the same visit lives in the condition's memory on the machine.
#include "kinds/conditions.h"
#include "sc_addon_script.h"
#include "sc_input.h"
#include "sc_machine.h"
#include "sc_native_actions.h"
#include "sc_values.h"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <limits>

using namespace godot;

/// Lets the kind word a problem, the first time that this condition meets one in a visit.
static void warn_condition_once(
		SCMachineBase *machine, Object *condition, const StringName &method, int which, Object *node) {
	// The problem number goes to warn_once together with the condition, so a missing machine (0)
	// and an unknown state (1) are asked about separately.
	if (machine->warn_once(condition, which)) {
		condition->call(method, machine, which, node);
	}
}

// ---- Numbers and variables ----

static bool check_compare(SCMachineBase *machine, Object *condition) {
	using enum SCCompareCondition::Test;
	// Each side is settled on its own, so a fixed number can be compared with a variable, or two
	// variables with each other.
	const double a = number_or_variable(machine, SC_SETTING(condition, first), SC_SETTING(condition, first_variable));
	const double b = number_or_variable(machine, SC_SETTING(condition, second), SC_SETTING(condition, second_variable));
	switch ((int64_t)SC_SETTING(condition, test)) {
		// Equality allows for rounding, while the order tests below are exact: 0.1 + 0.2 against
		// 0.3 counts as equal and also as greater.
		case EQUALS: return Math::is_equal_approx(a, b);
		case NOT_EQUALS: return !Math::is_equal_approx(a, b);
		case GREATER: return a > b;
		case GREATER_OR_EQUAL: return a >= b;
		case LESS: return a < b;
		default: return a <= b;
	}
}

static bool check_variable(SCMachineBase *machine, Object *condition) {
	using enum SCVariableCondition::Test;
	// The fallback is null, not 0, so the helpers below decide what a variable without a value
	// equals, counts as or is worth.
	const Variant current = machine->get_value(SC_SETTING(condition, variable_name), Variant());
	const Variant value = SC_SETTING(condition, value);
	switch ((int64_t)SC_SETTING(condition, test)) {
		case EQUALS: return values_equal(current, value);
		case NOT_EQUALS: return !values_equal(current, value);
		// The order tests turn both sides into numbers first; the equality tests above compare the
		// values as they are.
		case GREATER: return as_number(current) > as_number(value);
		case GREATER_OR_EQUAL: return as_number(current) >= as_number(value);
		case LESS: return as_number(current) < as_number(value);
		case LESS_OR_EQUAL: return as_number(current) <= as_number(value);
		case IS_TRUE: return is_truthy(current);
		default: return !is_truthy(current);
	}
}

// Compares the variable with what it was at the previous question of the visit. Asked while it
// holds 3, 3, 5, 5, the answers are no, no, yes, no: a change is reported once.
static bool check_variable_changed(SCMachineBase *machine, Object *condition) {
	Variant current = machine->get_value(SC_SETTING(condition, variable_name), Variant());
	// A copy, so that a change inside the list is seen next time.
	if (current.get_type() == Variant::ARRAY) {
		// The copy is deep because lists inside the list are shared by reference too, and would
		// otherwise change in the remembered value as well.
		current = Array(current).duplicate(true);
	} else if (current.get_type() == Variant::DICTIONARY) {
		current = Dictionary(current).duplicate(true);
	}
	// A Dictionary is a shared reference, so what is written to it here is still there at the next
	// question.
	Dictionary memory = machine->condition_slot();
	// The first question of a visit has nothing to compare with and answers no. The key must be
	// looked for before it is read, since reading a missing key with [] gives null, which would
	// pass for an old value.
	const bool has_changed = memory.has(SC_NAME("last")) && !values_equal(current, memory[SC_NAME("last")]);
	memory[SC_NAME("last")] = current;
	return has_changed;
}

static bool check_text(SCMachineBase *machine, Object *condition) {
	using enum SCStringCompareCondition::Test;
	const StringName variable = SC_SETTING(condition, variable_name);
	if (variable.is_empty()) {
		// This only warns; the test still goes on with whatever the machine gives for the empty
		// name.
		warn_condition_once(machine, condition, SC_NAME("_warn_text"), 0, nullptr);
	}
	const Variant value = machine->get_value(variable, "");
	// Null would be written out as "<null>" and no longer count as empty, so it becomes an empty
	// text here. Other values are compared as text: the number 10 starts with "1".
	String text = is_null_or_freed(value) ? String() : value.stringify();
	String other = SC_SETTING(condition, text);
	if ((bool)SC_SETTING(condition, ignore_case)) {
		text = text.to_lower();
		other = other.to_lower();
	}
	switch ((int64_t)SC_SETTING(condition, test)) {
		case EQUALS: return text == other;
		case NOT_EQUALS: return text != other;
		case CONTAINS: return text.contains(other);
		case STARTS_WITH: return text.begins_with(other);
		case ENDS_WITH: return text.ends_with(other);
		// The test for emptiness looks at the variable only; the text to compare with plays no
		// part.
		default: return text.is_empty();
	}
}

// ---- Chance and time ----

static bool check_chance(SCMachineBase *machine, Object *condition) {
	const double chance = SC_SETTING(condition, chance);
	if (!(bool)SC_SETTING(condition, once_per_visit)) {
		// The comparison is strict, so a chance of 0 never comes true, even on a roll of exactly
		// 0. A chance of 0.25 comes true on about a quarter of the rolls.
		return chance > UtilityFunctions::randf();
	}
	Dictionary memory = machine->condition_slot();
	// The first roll of the visit is kept, also when it is a no. Rolled anew at each of 60
	// questions, a chance of 0.1 would come true at least once in about 99.8 percent of visits.
	if (!memory.has(SC_NAME("rolled"))) {
		memory[SC_NAME("rolled")] = chance > UtilityFunctions::randf();
	}
	return memory[SC_NAME("rolled")];
}

static bool check_timeout(SCMachineBase *machine, Object *condition) {
	Dictionary memory = machine->condition_slot();
	// The extra time is drawn once and kept, so that the limit stands still during a visit. With
	// seconds 2, random_extra 1 and a roll of 0.5, the answer turns to yes at a state time of 2.5.
	if (!memory.has(SC_NAME("extra"))) {
		memory[SC_NAME("extra")] = UtilityFunctions::randf() * (double)SC_SETTING(condition, random_extra);
	}
	return machine->state_time() >= (double)SC_SETTING(condition, seconds) + (double)memory[SC_NAME("extra")];
}

// ---- States ----

/// The state of that name, also in a machine that isn't running, so that a wrong name is reported early.
static Ref<Resource> state_named(SCMachineBase *other, const StringName &name) {
	// No name gives no state, which check_in_state reports in the same way as a name that isn't
	// found.
	if (name.is_empty()) {
		return {};
	}
	if (other->is_running()) {
		return other->find_state(name);
	}
	// A machine that isn't running is asked for its list of states instead: through its template
	// if that is a live object, otherwise directly. The first state with the name is taken.
	Object *asked = other->get(SC_NAME("template")).get_validated_object();
	const Array states = (asked ? asked : other)->call(SC_NAME("all_states"));
	for (int64_t i = 0; i < states.size(); i++) {
		const Ref<Resource> state = states[i];
		if (state.is_valid() && StringName(state->get(SC_NAME("state_name"))) == name) {
			return state;
		}
	}
	return {};
}

static bool check_in_state(SCMachineBase *machine, Object *condition) {
	const NodePath path = SC_SETTING(condition, machine_path);
	// An empty path means the asking machine itself; otherwise the machine may sit on the node at
	// the path or above it.
	SCMachineBase *other = path.is_empty() ? machine : SCMachine::machine_of_or_above(machine_node_at(machine, path));
	if (!other) {
		warn_condition_once(machine, condition, SC_NAME("_warn_in_state"), 0, nullptr);
		return false;
	}
	const Ref<Resource> state = state_named(other, SC_SETTING(condition, state_name));
	if (state.is_null()) {
		warn_condition_once(machine, condition, SC_NAME("_warn_in_state"), 1, other);
		return false;
	}
	// The name was looked up in a stopped machine only to report mistakes; the answer for such a
	// machine is still no.
	return other->is_running() && other->is_in_state(state);
}

/// The action of the running state that asks this condition: the one whose memory the condition uses. -1 for none.
static int asking_action(SCMachineBase *machine) {
	const Ref<Resource> state = machine->running_state();
	if (state.is_null()) {
		return -1;
	}
	const Variant memory = machine->condition_slot();
	const int count = (int)Array(state->get(SC_NAME("actions"))).size();
	for (int i = 0; i < count; i++) {
		// The test is for the same dictionary, not for equal contents: the memories of two actions
		// may both be empty, and would then be equal.
		if (UtilityFunctions::is_same(machine->slot(i), memory)) {
			return i;
		}
	}
	return -1;
}

static bool check_sub_state_finished(SCMachineBase *machine, Object *condition) {
	// The asking action is left out of the count, because it is itself unfinished while it asks
	// and would otherwise hold back its own yes. An answer of -1 matches no action, so then
	// nothing is left out.
	return machine->sub_state_finished() &&
			(!(bool)SC_SETTING(condition, require_own_actions) || machine->actions_done_except(asking_action(machine)));
}

// ---- Input ----

static bool check_input(SCMachineBase *machine, Object *condition) {
	using enum SCInputCondition::When;
	const StringName name = SC_SETTING(condition, input_action);
	switch ((int64_t)SC_SETTING(condition, when)) {
		case PRESSED: return input_is_held(name);
		case JUST_PRESSED: {
			const bool pressed_now = input_just_pressed(machine->get_tree(), name);
			const double remembered_for = SC_SETTING(condition, remembered_for);
			// The script is needed only for remembered presses. With a time of 0, or without the
			// script, just the press of this moment counts.
			Script *script = remembered_for > 0 ? input_script() : nullptr;
			if (!script) {
				// take_press changes what is left of the press, so the order matters: it is
				// reached only when there is a press to take.
				return pressed_now && take_press(machine, name);
			}
			// This must be asked before the script's take_press below, which uses up the
			// remembered press.
			const bool pressed_lately = script->call(SC_NAME("pressed_lately"), name, remembered_for);
			if (!pressed_now && !pressed_lately) {
				return false;
			}
			script->call(SC_NAME("take_press"), name);
			// A press of this moment must still be granted to this machine by take_press, and may
			// be refused. An earlier one is noted with use_press and answers yes directly.
			if (pressed_now) {
				return take_press(machine, name);
			}
			machine->use_press(name);
			return true;
		}
		case JUST_RELEASED:
			// The release is taken under a key of its own, so that it isn't mixed up with the
			// press of the same input.
			return input_just_released(machine->get_tree(), name) && take_press(machine, release_key(name));
		default: return false;
	}
}

// ---- Senses ----

static SCAddonScript senses("senses.gd");

/// The child through which a character sees and hears, or null.
static Node *perception_of(Node *body) {
	// Without a body or without the script the count is 0, and the result is null. Only direct
	// children are looked at, and the first match wins.
	const int count = body && senses.get() ? body->get_child_count() : 0;
	for (int i = 0; i < count; i++) {
		if (Node *child = body->get_child(i); senses.is_script_of(child)) {
			return child;
		}
	}
	return nullptr;
}

static Node *node_in(const Variant &value) { return Object::cast_to<Node>(live_object(value)); }

static bool check_can_see(SCMachineBase *machine, Object *condition) {
	Node *body = node_for_path(machine, SC_SETTING(condition, body_path));
	Node *perception = perception_of(body);
	if (!perception) {
		warn_condition_once(machine, condition, SC_NAME("_warn_can_see"), 0, body);
		return false;
	}
	Node *target = node_in(perception->get(SC_NAME("target")));
	// There can be a target that is out of sight at the moment, so having one isn't enough.
	if (!target || !(bool)perception->get(SC_NAME("can_see_target"))) {
		return false;
	}
	const StringName group = SC_SETTING(condition, group);
	if (!group.is_empty() && !target->is_in_group(group)) {
		return false;
	}
	// The variable is written only on a yes; after a no it keeps what was seen before.
	if (const StringName store_in = SC_SETTING(condition, store_seen_in); !store_in.is_empty()) {
		machine->set_value(store_in, target);
	}
	return true;
}

static bool check_target_lost(SCMachineBase *machine, Object *condition) {
	Node *body = node_for_path(machine, SC_SETTING(condition, body_path));
	Node *perception = perception_of(body);
	if (!perception) {
		warn_condition_once(machine, condition, SC_NAME("_warn_target_lost"), 0, body);
		return false;
	}
	if ((bool)SC_SETTING(condition, only_when_forgotten)) {
		if ((bool)perception->call(SC_NAME("has_a_target"))) {
			return false;
		}
		const Variant last_lost = perception->get(SC_NAME("last_lost_position"));
		const Variant last_heard = perception->get(SC_NAME("last_heard_position"));
		// Forgotten means that there is no target now but a place where one was lost. If that
		// place equals the last heard position, the answer is no.
		return last_lost.get_type() != Variant::NIL && last_heard != last_lost;
	}
	const double out_of_sight_for = SC_SETTING(condition, out_of_sight_for);
	const double remember_for = perception->get(SC_NAME("remember_for"));
	// With a remember_for of 3 and an out_of_sight_for of 5 the kind is told of problem 1; the
	// question below is asked all the same.
	if (remember_for > 0 && out_of_sight_for >= remember_for) {
		condition->call(SC_NAME("_warn_target_lost"), machine, 1, perception);
	}
	return perception->call(SC_NAME("has_lost_it"), out_of_sight_for);
}

// ---- Distances ----

/// How far a thing is from the origin of a distance question; what has no place in the world is infinitely far.
static double way_between(Node *origin, Node *other, bool ignore_height) {
	const Node3D *other_3d = Object::cast_to<Node3D>(other);
	if (!other_3d && !Object::cast_to<Node2D>(other)) {
		// Infinity fails the test against any finite distance. Null ends up here too, so callers
		// may pass a group member that is gone.
		return std::numeric_limits<double>::infinity();
	}
	const Node3D *origin_3d = Object::cast_to<Node3D>(origin);
	if (!ignore_height || !origin_3d || !other_3d) {
		return node_distance(origin, other);
	}
	// Only a pair of 3D nodes has a height to leave out. An offset of (3, 10, 4) then counts as 5,
	// the length of (3, 4).
	const Vector3 offset = other_3d->get_global_position() - origin_3d->get_global_position();
	return Vector2(offset.x, offset.z).length();
}

static bool check_distance(SCMachineBase *machine, Object *condition) {
	Node *origin = machine_target(machine);
	if (!origin) {
		return false;
	}
	if (!has_place(origin)) {
		warn_condition_once(machine, condition, SC_NAME("_warn_distance"), 0, origin);
		return false;
	}
	// This starts as the limit and shrinks to the best find. With a limit of 10 and members at 8,
	// 12 and 5, the 8 is taken, 12 fails against 8, and 5 wins. Of two equally near members the
	// later one is kept.
	double nearest = SC_SETTING(condition, distance);
	const bool ignore_height = SC_SETTING(condition, ignore_height);
	const NodePath path = SC_SETTING(condition, to_node_path);
	Node *found = nullptr;
	// A path takes precedence: the group isn't searched when one is set, even if the path leads
	// nowhere.
	if (!path.is_empty()) {
		Node *other = machine_node_at(machine, path);
		found = other && way_between(origin, other, ignore_height) <= nearest ? other : nullptr;
	} else if (machine->is_inside_tree()) {
		const TypedArray<Node> members = machine->get_tree()->get_nodes_in_group(SC_SETTING(condition, group));
		for (int64_t i = 0; i < members.size(); i++) {
			Node *member = Object::cast_to<Node>(members[i].get_validated_object());
			// The character may be in the group itself, and at distance 0 it would be found before
			// all others.
			if (member == origin) {
				continue;
			}
			const double way = way_between(origin, member, ignore_height);
			if (way <= nearest) {
				nearest = way;
				found = member;
			}
		}
	}
	if (!found) {
		return false;
	}
	if (const StringName store_in = SC_SETTING(condition, store_in); !store_in.is_empty()) {
		machine->set_value(store_in, found);
	}
	return true;
}

static bool check_in_range(SCMachineBase *machine, Object *condition) {
	Node *body = node_for_path(machine, SC_SETTING(condition, body_path));
	const StringName variable = SC_SETTING(condition, target_variable);
	Node *target = nullptr;
	if (!variable.is_empty()) {
		// A named variable replaces the senses altogether; if it holds no live node, the target of
		// the senses isn't tried.
		target = node_in(machine->get_value(variable, Variant()));
	} else if (Node *perception = perception_of(body)) {
		// Whether the target can be seen isn't asked here, only whether there is one.
		target = node_in(perception->get(SC_NAME("target")));
	}
	if (!body || !target) {
		return false;
	}
	const double distance = node_distance(body, target);
	if (const StringName store_in = SC_SETTING(condition, store_distance_in); !store_in.is_empty()) {
		// The distance is stored before the range is tested, so the variable is brought up to date
		// on a no as well.
		machine->set_value(store_in, distance);
	}
	const double closer_than = number_or_variable(
			machine, SC_SETTING(condition, closer_than), SC_SETTING(condition, closer_than_variable));
	// Both limits are included, and a closer_than of 0 or less means no upper limit. With
	// closer_than 10 and but_further_than 2, distances of 2 and 10 are a yes and 1.5 is a no.
	return (closer_than <= 0 || distance <= closer_than) && distance >= (double)SC_SETTING(condition, but_further_than);
}

// The checks are tied to their kinds by class name as plain text, so the compiler won't notice
// when a class is renamed and its line here is not.
SC_NATIVES(conditions) {
	register_native_condition("SCCompareCondition", &check_compare);
	register_native_condition("SCVariableCondition", &check_variable);
	register_native_condition("SCVariableChangedCondition", &check_variable_changed);
	register_native_condition("SCStringCompareCondition", &check_text);
	register_native_condition("SCChanceCondition", &check_chance);
	register_native_condition("SCTimeoutCondition", &check_timeout);
	register_native_condition("SCInStateCondition", &check_in_state);
	register_native_condition("SCSubStateFinishedCondition", &check_sub_state_finished);
	register_native_condition("SCInputCondition", &check_input);
	register_native_condition("SCCanSeeCondition", &check_can_see);
	register_native_condition("SCTargetLostCondition", &check_target_lost);
	register_native_condition("SCDistanceCondition", &check_distance);
	register_native_condition("SCInRangeCondition", &check_in_range);
}
