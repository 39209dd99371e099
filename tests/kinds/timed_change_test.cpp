// Changes with a duration: their curve, who plays them, and what happens when several meet on one property.
#include "inspected.h"
#include "kind_stage.h"

#include "kinds/timed_change.h"

#include <godot_cpp/classes/node2d.hpp>

using namespace stage;

/// Turns a node, or sets another property of it.
class SampleTurnAction : public SCMachineAction {
	SC_KIND(SampleTurnAction, SCMachineAction, .uses_run_mode = false)

public:
	NodePath node_path;
	double to = 0;
	StringName property = "rotation";
	double duration = 0;
	int64_t curve = 0;
	int64_t easing = 0;
	bool wait_for_end = true;

	// Passes the settings to the shared helper, so that the answer given before the action starts
	// agrees with what change_over_time does in _enter.
	bool _finishes_as_it_starts() const override { return finishes_before_its_change(*this); }
	void _enter(SCMachineBase *m, int index) override {
		Node *node = node_for_path(m, node_path);
		// The node is looked up on each entry, and the change is then handed over whole: how it is
		// played and when the state finishes is decided there, not in this class.
		change_over_time(m, this, index, {{.object = node, .property = property, .to = to}});
	}
};

void SampleTurnAction::_bind_methods() {
	using K = SampleTurnAction;
	setting<&K::node_path>("What turns.");
	setting<&K::to>("How far.");
	setting<&K::property>("What is set.");
	// The condition tells for which settings a gradual change is possible. With any property but
	// rotation, duration and easing are hidden, as the last test checks.
	timed_change_settings<K>([](const K &k) { return k.property == StringName("rotation"); });
}

// A global object, so it is set up before any test asks for the class by its name.
const KnownClass<SampleTurnAction> action_is_known;

class TimedChangeTest : public KindStage {
protected:
	Node2D *hand = nullptr;

	void SetUp() override {
		KindStage::SetUp();
		hand = add<Node2D>("Hand");
	}

	static Ref<Resource> turn(double p_to, double p_duration, const Settings &p_more = {}) {
		const Ref<Resource> action = make("SampleTurnAction", {{"to", p_to}, {"duration", p_duration}});
		// Applied last, so p_more can also replace the angle or the duration.
		for (const auto &[name, value] : p_more) {
			action->set(name, value);
		}
		return action;
	}
	/// A machine on the hand with one state for each action, one after another.
	Node *turning(const std::vector<Ref<Resource>> &p_actions, const char *p_afterwards = "Done") {
		Array states;
		for (size_t i = 0; i < p_actions.size(); i++) {
			// Two actions give 0, 1 and then p_afterwards. With "0" as p_afterwards the machine
			// goes round for ever and never reaches "Done".
			const String next = i + 1 < p_actions.size() ? String::num_int64(i + 1) : String(p_afterwards);
			states.push_back(state(String::num_int64(i).utf8().get_data(), Array::make(p_actions[i]),
					Array::make(transition("FINISHED", next.utf8().get_data()))));
		}
		states.push_back(state("Done", Array()));
		return play_states(states, {}, hand);
	}
	static String in_state(const Node *p_machine) { return p_machine->get("current_state").stringify(); }
	void expect_turned(double p_angle) { EXPECT_NEAR(hand->get_rotation(), p_angle, 0.001); }
};

TEST_F(TimedChangeTest, ItFollowsItsCurveAndPicksTheNearestChoice) {
	struct Case {
		int64_t curve;
		int64_t easing;
		Tween::TransitionType transition;
		Tween::EaseType ease;
	};
	// The last two cases lie outside the lists: 12 and 7 are to give the same as the last choices,
	// -3 and -1 the same as 0 and 0.
	const Case cases[] = {{0, 0, Tween::TRANS_LINEAR, Tween::EASE_OUT}, {2, 1, Tween::TRANS_QUAD, Tween::EASE_IN},
			{12, 7, Tween::TRANS_BOUNCE, Tween::EASE_OUT_IN}, {-3, -1, Tween::TRANS_LINEAR, Tween::EASE_OUT}};
	for (const Case &each : cases) {
		hand->set_rotation(1);
		turning({turn(3, 1, {{"curve", each.curve}, {"easing", each.easing}})});
		run(0.25);
		// The arguments are start, distance, time passed and duration, so 2.0 is the way from 1 to
		// 3. After a quarter of the time the linear curve is at 1.5 and the quadratic one at 1 + 2
		// × 0.0625 = 1.125.
		expect_turned(Tween::interpolate_value(1.0, 2.0, 0.25, 1.0, each.transition, each.ease));
		EXPECT_EQ(in_state(machine), "0");
		run(0.8);
		expect_turned(3);
		EXPECT_EQ(in_state(machine), "Done");
		memdelete(machine);
	}
	turning({turn(2, 0)});
	expect_turned(2);
	EXPECT_EQ(in_state(machine), "Done");
}

TEST_F(TimedChangeTest, WhoeverWaitsPlaysIt) {
	turning({turn(1, 1)});
	run(0.5);
	// This state waits for its change, so leaving it halfway stops the hand at 0.5 for good.
	machine->call("go_to", "Done");
	run(1);
	expect_turned(0.5);
	memdelete(machine);

	turning({turn(1.5, 1, {{"wait_for_end", false}})});
	EXPECT_EQ(in_state(machine), "Done");
	run(0.5);
	// Nobody waits for this change, so it must outlive the machine that began it and go on from
	// 1.0 to 1.5.
	memdelete(machine);
	run(0.6);
	expect_turned(1.5);

	// A machine that never pauses lets its changes go on as well.
	for (const bool always : {false, true}) {
		hand->set_rotation(0);
		const Array states = Array::make(state("Turning", Array::make(turn(1, 1, {{"wait_for_end", false}}))));
		new_machine({{"states", states}, {"initial_state", states[0]}});
		// Set before the machine enters the tree and starts, so the change begins under the right
		// mode.
		machine->set_process_mode(always ? Node::PROCESS_MODE_ALWAYS : Node::PROCESS_MODE_INHERIT);
		hand->add_child(machine);
		tree->set_pause(true);
		run(1.1);
		// The bool serves as the angle: 1 if the change ran during the pause, 0 if it stood still.
		expect_turned(always);
		tree->set_pause(false);
		// Lets a change that was held up by the pause finish now, so that it doesn't turn the hand
		// in the next round.
		run(1.1);
		memdelete(machine);
	}
}

TEST_F(TimedChangeTest, TheLastToComeChangesItAlone) {
	Node *first = turning({turn(1, 1), turn(2, 1)});
	run(0.5);
	// Ends the first turn, and with it begins the second, which is in its place from then on.
	Node *second = turning({turn(-5, 1)});
	EXPECT_EQ(in_state(first), "1");
	// The second machine has already lost the hand, but isn't told within the same call. It moves
	// on in the frames that follow.
	EXPECT_EQ(in_state(second), "0");
	idle();
	idle();
	EXPECT_EQ(in_state(second), "Done");
	run(0.5);
	// The turn to 2 started from 0.5, so halfway it is near 1.25. A turn to -5 still at work would
	// pull it below 1.
	EXPECT_GT(hand->get_rotation(), 1);
	run(0.6);
	expect_turned(2);

	// What happens at once ends a change as well.
	Node *third = turning({turn(1, 1)});
	run(0.5);
	turning({turn(9, 0)});
	EXPECT_EQ(in_state(third), "Done");
	run(1);
	expect_turned(9);
}

TEST_F(TimedChangeTest, MachinesThatTakeItFromEachOtherLeaveTheFrameAnEnd) {
	// Each new turn ends the other machine's, which then begins its next one and ends this one in
	// return. If all that were answered at once, run() would never come back.
	Node *first = turning({turn(1, 5), turn(2, 5)}, "0");
	Node *second = turning({turn(3, 5), turn(4, 5)}, "0");
	run(0.2);
	EXPECT_NE(in_state(first), "Done");
	EXPECT_NE(in_state(second), "Done");
}

TEST_F(TimedChangeTest, WhoeverIsToldMayFreeEverything) {
	for (const double duration : {0.0, 1.0}) {
		for (const bool frees_node : {false, true}) {
			Node *first = turning({turn(1, 1)});
			const Array calm_transitions = Array::make(transition("go", "Turning"));
			Node *second = play_states(Array::make(state("Calm", Array(), calm_transitions),
											   state("Turning", Array::make(turn(2, duration)))),
					{}, hand);
			run(0.1);
			// Called while the second machine is still starting its turn, since that is what ends
			// the first one's change. Freeing the hand takes both machines with it, as they are
			// its children.
			first->connect("state_changed", doing([&] { memdelete(frees_node ? (Node *)hand : second); }));
			second->call("send_event", "go");
			run(0.1);
			if (frees_node) {
				hand = add<Node2D>("Hand");
			} else {
				memdelete(first);
			}
		}
	}
}

TEST_F(TimedChangeTest, ACopyOfTheNodeChangesByItself) {
	turning({turn(1, 1, {{"wait_for_end", false}})});
	run(0.5);
	memdelete(machine);
	// Copied in mid-turn. duplicate() takes properties and metadata along, yet the copy's turn
	// must neither end the hand's nor be ended by it.
	Node2D *copy = Object::cast_to<Node2D>(hand->duplicate());
	root->add_child(copy);
	play(Array::make(turn(-1, 0.2)), {}, copy);
	run(0.6);
	EXPECT_FLOAT_EQ(copy->get_rotation(), -1);
	expect_turned(1);
}

TEST_F(TimedChangeTest, WhatCannotChangeHoldsNobodyUp) {
	turning({turn(1, 1, {{"property", "visible"}})});
	run(0.1);
	// A bool has no values in between, so one error is expected, the property stays as it was, and
	// the waiting state still finishes.
	EXPECT_EQ(take_errors(), 1u);
	EXPECT_EQ(in_state(machine), "Done");
	EXPECT_TRUE(hand->is_visible());
}

TEST_F(TimedChangeTest, TheInspectorShowsWhatMatters) {
	const Ref<Resource> lasting = turn(0, 1);
	const Ref<Resource> at_once = turn(0, 0);
	const Ref<Resource> never_lasting = turn(0, 1, {{"property", "visible"}});
	EXPECT_TRUE(is_shown(lasting.ptr(), "duration") && is_shown(lasting.ptr(), "curve"));
	// A duration of 0 must stay visible, or nobody could raise it, but there is no end to wait
	// for.
	EXPECT_TRUE(is_shown(at_once.ptr(), "duration") && !is_shown(at_once.ptr(), "wait_for_end"));
	EXPECT_FALSE(is_shown(never_lasting.ptr(), "duration") || is_shown(never_lasting.ptr(), "easing"));
}
