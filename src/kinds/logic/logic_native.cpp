// What the logic actions do while a machine runs: ask a question, work out a true or false, choose an event by a value.
#include "common/own_memory.h"
#include "common/thresholds.h"
#include "design/lists.h"
#include "design/state.h"
#include "kinds/action_shapes.h"
#include "kinds/cases.h"
#include "kinds/conditions/distance.h"
#include "kinds/conditions/input.h"
#include "kinds/conditions/navigation.h"
#include "kinds/conditions/nodes.h"
#include "kinds/conditions/playing.h"
#include "kinds/conditions/states.h"
#include "kinds/conditions/touching.h"
#include "kinds/flow/flow.h"
#include "kinds/logic/logic.h"
#include "sc_fast_lane.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>
#include <optional>
#include <utility>

namespace {

// ---- Check ----

struct LastAnswer {
	std::optional<bool> answer;
	/// The physics frame from which it leads on; 0 once that has come. A saved game has other frames.
	uint64_t leads_on_from = 0;
	/// Who leads the machine on with an answer, once that was looked into.
	std::optional<SCLedBy> led_by;
	static constexpr bool OUTLASTS_RESTART = true, OUTLASTS_SCENE = true;
	static void each(auto &&field) { field(SC_NAME("check_last"), &LastAnswer::answer); }
};

struct Check final : SCAskingAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const Object *condition = live_object(SC_SETTING(action, condition));
		const bool waits =
				runs_every_frame(action) && machine->previous_state().is_valid() && is_about_what_was_done(condition);
		machine->memory<LastAnswer>(index).leads_on_from =
				waits ? Engine::get_singleton()->get_physics_frames() + STEPS_TO_MOVE : 0;
		// Who is near is noted at once, for those who aim at him, and who is inside for those who ask the variable.
		const auto *touch = Object::cast_to<SCTouchingCondition>(condition);
		if (!waits || Object::cast_to<SCDistanceCondition>(condition) ||
				(touch && touch->get_test() == SCTouchingCondition::TOUCHING)) {
			SCAskingAction::enter(machine, action, index);
		}
		if (!waits && runs_every_frame(action)) {
			try_fast_lane(machine, action, index);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		uint64_t &leads_on_from = machine->memory<LastAnswer>(index).leads_on_from;
		if (leads_on_from > 0 && Engine::get_singleton()->get_physics_frames() < leads_on_from) {
			return;
		}
		const bool is_first = std::exchange(leads_on_from, 0) > 0;
		SCAskingAction::update(machine, action, index, delta);
		if (is_first) {
			try_fast_lane(machine, action, index);
		}
	}

	void ask(SCMachineBase *machine, Object *action, Object *condition, int index) override {
		if (!condition) {
			action->call(SC_NAME("_warn_no_question"), machine, index);
			return;
		}
		const bool only_changes = runs_every_frame(action) && (bool)SC_SETTING(action, only_when_it_changes);
		send_answer(machine, action, condition, index, only_changes);
		// Whoever heard of the answer may have given the action another condition.
		if (only_changes && (Object *)SC_SETTING(action, condition) == condition &&
				(bool)SC_SETTING(condition, can_rest)) {
			rest_if_false(machine, condition, index);
		}
	}

private:
	/// What a body met, how far it got and where a clip is are still from the state before as a state is entered. The wall that
	/// led into it would lead out of it again.
	static bool is_about_what_was_done(const Object *condition) {
		const auto *way = Object::cast_to<SCNavigationReachableCondition>(condition);
		return way
				? way->it_has_arrived
				: Object::cast_to<SCTouchingCondition>(condition) || Object::cast_to<SCDistanceCondition>(condition) ||
						Object::cast_to<SCPlayingCondition>(condition);
	}

	static void send_answer(SCMachineBase *machine, Object *action, Object *condition, int index, bool only_changes) {
		const bool answer = machine->ask(condition, index);
		if (const StringName store_in = SC_SETTING(action, store_in); !store_in.is_empty()) {
			machine->set_value(store_in, answer);
			if (!machine->still_here()) {
				return;
			}
		}
		if (machine->memory<LastAnswer>(index).leads_on_from > 0) {
			return;
		}
		const std::optional<bool> last = std::exchange(machine->memory<LastAnswer>(index).answer, answer);
		if (only_changes && last == answer) {
			return;
		}
		SCLedBy by = SCLedBy::SENDER;
		if (machine->needs_way_back() && runs_every_frame(action)) {
			std::optional<SCLedBy> &known = machine->memory<LastAnswer>(index).led_by;
			known = known ? known : led_by(machine, action, condition);
			// What the variables say as the state begins is no finding.
			const auto *own = Object::cast_to<SCMachineCondition>(condition);
			by = !last && own && own->depends_only_on_variables() ? SCLedBy::ITS_END : *known;
		}
		const StringName event = answer ? SC_SETTING(action, true_event) : SC_SETTING(action, false_event);
		// Other answers, such as what a variable says, may come from the very press that would count again.
		const auto *input = Object::cast_to<SCInputCondition>(condition);
		if (input || Object::cast_to<SCTimeoutCondition>(condition) || is_about_what_was_done(condition)) {
			machine->let_unheard_presses_wait(event, input ? input->get_input_action() : StringName());
		}
		machine->send_event_led_by(by, event);
	}

	/// A Check that asks on and on finds what the machine waits for, unless it asks how far its own state has come: how long that
	/// lasts, or what another action there is changing.
	static SCLedBy led_by(SCMachineBase *machine, Object *action, Object *condition) {
		SCMachineCondition *own = Object::cast_to<SCMachineCondition>(condition);
		const Ref<SCMachineState> state = machine->running_state();
		if (!own || state.is_null() || own->wait_for_actions || Object::cast_to<SCTimeoutCondition>(own) ||
				Object::cast_to<SCSubStateFinishedCondition>(own)) {
			return SCLedBy::ITS_END;
		}
		const PackedStringArray read = own->variables_read();
		const bool is_about_a_node =
				Object::cast_to<SCPropertyCondition>(own) || Object::cast_to<SCPlayingCondition>(own);
		bool counts = false, sets = false;
		for (SCMachineAction *other : live_in<SCMachineAction>(state->actions)) {
			if (other == action || other->disabled) {
				continue;
			}
			const bool goes_on = !other->finishes_as_it_starts();
			if (goes_on && is_about_a_node && works_on(other, own->get(SC_NAME("node_path")))) {
				return SCLedBy::ITS_END;
			}
			const PackedStringArray written = other->variables_written();
			if (std::any_of(begin(written), end(written), [&](const String &name) { return read.has(name); })) {
				counts |= goes_on;
				// Others than Set Variable begin anew by themselves.
				sets |= !goes_on || !Object::cast_to<SCSetVariableAction>(other);
			}
		}
		return !counts ? SCLedBy::OTHERS : sets ? SCLedBy::ITS_END : SCLedBy::USED_UP;
	}

	static bool works_on(const SCMachineAction *action, const Variant &path) {
		return action->get(SC_NAME("node_path")) == path || action->get(SC_NAME("player_path")) == path ||
				action->get(SC_NAME("sprite_path")) == path;
	}

	/// After a no, there is nothing to ask until one of the condition's signals fires.
	static void rest_if_false(SCMachineBase *machine, Object *condition, int index) {
		if ((bool)SC_SETTING(condition, wait_for_actions) || !machine->still_here()) {
			return;
		}
		if (machine->memory<LastAnswer>(index).answer.value_or(true)) {
			return;
		}
		SCMachineCondition *own = Object::cast_to<SCMachineCondition>(condition);
		const Array wakers = own ? own->rest_signals(machine, index)
								 : (Array)condition->call(SC_NAME("rest_signals"), machine, index);
		if (!wakers.is_empty()) {
			machine->rest_until(index, wakers);
		}
	}

	/// A plain question about a distance is asked by the fast lane, for all machines together.
	static void try_fast_lane(SCMachineBase *machine, Object *action, int index) {
		const Variant held = SC_SETTING(action, condition);
		Object *condition = held.get_validated_object();
		if (!condition || !is_plain_distance_question(action, condition) || !machine->still_here()) {
			return;
		}
		Node *body = machine_target(machine);
		const bool is_2d = Object::cast_to<Node2D>(body) != nullptr;
		if (!is_2d && !Object::cast_to<Node3D>(body)) {
			return;
		}
		const NodePath to_path = SC_SETTING(condition, to_node_path);
		Node *to_node = to_path.is_empty() ? nullptr : node_for_path(machine, to_path);
		if (!to_path.is_empty() && (!to_node || is_2d != (Object::cast_to<Node2D>(to_node) != nullptr))) {
			return;
		}
		Object *lane = fast_lane_for(machine);
		if (!lane) {
			return;
		}
		const bool physics = (bool)action->call(SC_NAME("wants_physics")) || machine->get_physics_tick();
		const std::optional<bool> last = machine->memory<LastAnswer>(index).answer;
		// The lane knows near and far, and nothing of a question that is turned round.
		const bool inverted = SC_SETTING(condition, invert);
		const Variant yes = SC_SETTING(action, true_event);
		const Variant no = SC_SETTING(action, false_event);
		const int64_t job =
				lane->call(SC_NAME("add_distance_check"), physics, machine, body, SC_SETTING(condition, group), to_node,
						SC_SETTING(condition, distance), SC_SETTING(condition, ignore_height), inverted ? no : yes,
						inverted ? yes : no, last ? (int)(*last != inverted) : -1);
		if (SCFastLane *own = Object::cast_to<SCFastLane>(lane); own && job >= 0) {
			own->answer_for_check(job, to_path, machine->slot(index), inverted);
		}
		machine->rest_in_lane(index, lane, job);
	}

	static bool is_plain_distance_question(Object *action, Object *condition) {
		return String(condition->get_class()) == "SCDistanceCondition" && !live_object(condition->get_script()) &&
				(bool)SC_SETTING(action, only_when_it_changes) && is_empty(action, SC_NAME("store_in")) &&
				(double)SC_SETTING(action, update_interval) <= 0 && !reads_variables(action) &&
				is_empty(condition, SC_NAME("store_in")) && !(bool)SC_SETTING(condition, wait_for_actions) &&
				!(bool)SC_SETTING(condition, can_rest) && !reads_variables(condition);
	}

	static bool is_empty(Object *object, const StringName &name_setting) {
		return StringName(read_setting_cached(object, name_setting)).is_empty();
	}
};

// ---- Bool Operator ----

struct BoolOperator final : SCRepeatingAction {
	using enum SCBoolOperatorAction::Operation;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty()) {
			action->call(SC_NAME("_warn_nowhere_to_store"), machine, index);
			return;
		}
		const bool a =
				is_truthy(value_or_variable(machine, SC_SETTING(action, first), SC_SETTING(action, first_variable)));
		const bool b =
				is_truthy(value_or_variable(machine, SC_SETTING(action, second), SC_SETTING(action, second_variable)));
		machine->set_value(store_in, answer(SC_SETTING(action, operation), a, b));
	}

private:
	static bool answer(int64_t operation, bool a, bool b) {
		switch (operation) {
			case AND: return a && b;
			case OR: return a || b;
			case NOT: return !a;
			case XOR: return a != b;
			default: return a;
		}
	}
};

// ---- Switch ----

struct Switch final : SCChoosingAction {
	using enum SCSwitchAction::Test;
	using enum SCSwitchAction::Problem;

	StringName choose(SCMachineBase *machine, Object *action, int index) override {
		const StringName name = SC_SETTING(action, variable_name);
		if (name.is_empty()) {
			action->call(SC_NAME("_warn_switch"), machine, index, NO_VARIABLE, Variant(), -1);
			return StringName();
		}
		const Variant held = machine->get_value(name);
		const int64_t matched = matching_case(action, held);
		if (matched >= Array(SC_SETTING(action, events)).size()) {
			action->call(SC_NAME("_warn_switch"), machine, index, NO_EVENT, held, matched);
		}
		return event_of(action, matched);
	}

	/// The helper for scripts: the event for a value, given the action and the value.
	static Variant event_for(const Array &arguments) {
		ERR_FAIL_COND_V(arguments.size() != 2, StringName());
		Object *action = arguments[0].get_validated_object();
		ERR_FAIL_NULL_V(action, StringName());
		return event_of(action, matching_case(action, arguments[1]));
	}

private:
	/// The place of the first case that the value matches, or -1.
	static int64_t matching_case(Object *action, const Variant &held) {
		const int64_t test = SC_SETTING(action, test);
		const Array cases = SC_SETTING(action, cases);
		for (int64_t i = 0; i < cases.size(); i++) {
			if (matches(test, held, String(cases[i]).strip_edges())) {
				return i;
			}
		}
		return -1;
	}

	static bool matches(int64_t test, const Variant &held, const String &wanted) {
		if (!is_number_or_bool(held) || !wanted.is_valid_float()) {
			return test == IS_EQUAL_TO && text_of(held) == wanted;
		}
		const double number = as_number(held);
		const double limit = wanted.to_float();
		return test == IS_BELOW ? number < limit : test == IS_EQUAL_TO && Math::is_equal_approx(number, limit);
	}
};

} // namespace

SC_NATIVES(logic) {
	register_native_action<Check>("check");
	register_native_action<BoolOperator>("bool_operator");
	register_native_action<Switch>("switch");
	register_native_helper("switch_event_for", &Switch::event_for);
}
