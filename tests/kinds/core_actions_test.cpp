// The core actions on a running machine: waiting, events, variables, arithmetic, questions, properties and signals.
#include "kinds/data/math.h"
#include "kind_stage.h"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

#include <cmath>

using namespace stage;

namespace {
// Runs single actions, or a few together, on a live machine and checks what comes of it. A test
// builds its actions with make, starts them with play or play_states, moves time on with run or
// idle, and then reads a variable, the events heard, the warnings or the node itself. heard()
// empties as it reads, so a bare call throws away what came before. machine is the one started
// last; loops over cases free it, or the node it was played on, before the next round.
class CoreActionsTest : public KindStage {};
} // namespace

// ---- Wait and Send Event ----

TEST_F(CoreActionsTest, WaitFinishesAfterItsTime) {
	const Ref<Resource> wait = make("SCWaitAction", {{"seconds", 0.5}});
	play_states(Array::make(
			state("Waiting", Array::make(wait), Array::make(transition("FINISHED", "Done"))), state("Done", Array())));
	// 0.4 s is short of the 0.5 and 0.4 + 0.2 = 0.6 is past it, so a frame more or less on either
	// side doesn't decide the test.
	run(0.4);
	EXPECT_EQ(machine->get("current_state").stringify(), "Waiting");
	run(0.2);
	EXPECT_EQ(machine->get("current_state").stringify(), "Done");
}

TEST_F(CoreActionsTest, SendEventSendsWhatTheMomentHolds) {
	const Ref<Resource> send =
			make("SCSendEventAction", {{"event_name", "hit"}, {"data_variable", "damage"}, {"delay", 0.5}});
	play(Array::make(send), {{"damage", 1}});
	run(0.4);
	// The variable changes from 1 to 5 while the delay is still running. Hearing "hit: 5" shows
	// that the data is read when the event goes out, not when the state is entered.
	set_value("damage", 5);
	EXPECT_EQ(heard(), Words{});
	run(0.2);
	EXPECT_EQ(heard(), Words{"hit: 5"});
	// A whole second more, twice the delay, must stay silent: without EVERY_FRAME the event goes
	// out once and the delay doesn't start over.
	run(1);
	EXPECT_EQ(heard(), Words{});
}

TEST_F(CoreActionsTest, SendEventEveryFrameBeginsAfterItsDelay) {
	play(Array::make(make("SCSendEventAction", {{"event_name", "tick"}, {"delay", 0.5}, {"run_mode", EVERY_FRAME}})));
	run(0.45);
	EXPECT_EQ(heard().size(), 0u);
	// That makes 1 s in all, of which 0.5 s lies after the delay. At 60 frames a second this gives
	// 30 events, with two either way for the frame in which the delay ends.
	run(0.55);
	EXPECT_NEAR(heard().size(), 30, 2);
}

TEST_F(CoreActionsTest, SendEventReachesOtherMachines) {
	Node *enemy = add("Enemy");
	enemy->add_to_group("foes");
	const NodePath hurtbox = add("Hurtbox", enemy)->get_path();
	const NodePath speaker = add("Speaker")->get_path();
	// Every machine means every one that has a transition on the event.
	const auto play_hearing = [this](const Array &p_actions, Node *p_target) {
		return play_states(
				Array::make(state("Hearing", p_actions, Array::make(transition("hello", "")))), {}, p_target);
	};
	// This machine lives through all the cases, while the speaker gets a new one each round. It
	// has to be kept by name, since machine will point at the speaker's from then on.
	Node *listener = play_hearing(Array(), enemy);
	const Words hello{"hello: 5"};
	const Words nothing;
	struct Case {
		const char *what;
		int reach;
		NodePath to_node;
		Words own;
		Words others;
	};
	// Reach 3 looks upward from the node it is given: Hurtbox has no machine, so the one on its
	// parent Enemy hears. An empty path means the action's own target, but a path that leads
	// nowhere must not fall back to it, so there nobody hears.
	const Case cases[] = {
			{"itself", 0, NodePath(), hello, nothing},
			{"a group", 1, NodePath(), nothing, hello},
			{"every machine", 2, NodePath(), hello, hello},
			{"the machine above a node", 3, hurtbox, nothing, hello},
			{"its own target", 3, NodePath(), hello, nothing},
			{"no node there", 3, NodePath("/root/Nobody"), nothing, nothing},
	};
	for (const Case &each : cases) {
		// The group and the path are filled in whatever the reach is. The first case has the group
		// "foes" set and still must not be heard by Enemy, so a setting that the reach doesn't use
		// has to be ignored.
		const Ref<Resource> send = make("SCSendEventAction",
				{{"event_name", "hello"}, {"reach", each.reach}, {"to_group", "foes"}, {"to_node_path", each.to_node},
						{"data", 5}});
		play_hearing(Array::make(send), root->get_node<Node>(speaker));
		EXPECT_EQ(heard(), each.own) << each.what;
		EXPECT_EQ(heard_by(listener), each.others) << each.what;
		memdelete(machine);
	}
}

TEST_F(CoreActionsTest, SendEventGivesItsListAway) {
	const Ref<Resource> send =
			make("SCSendEventAction", {{"event_name", "dealt"}, {"data", Array::make(Array::make(1))}});
	const Ref<Resource> take = transition("dealt", "Playing");
	// The transition puts the event's data into the variable, which is how the receiver gets hold
	// of the list.
	take->set("store_data_in", "hand");
	play_states(Array::make(state("Dealing", Array::make(send), Array::make(take)), state("Playing", Array())));
	// A Godot Array shares its contents when it is assigned, so this push reaches the very list
	// that the receiver holds. The list is nested because copying just the outer one would leave
	// the inner one shared, and the setting would then read [[1, 2]].
	Array(Array(value("hand"))[0]).push_back(2);
	EXPECT_EQ(send->get("data"), Variant(Array::make(Array::make(1))));
}

// ---- Set Variable ----

TEST_F(CoreActionsTest, SetVariableWorksOnWhatTheVariableHolds) {
	// These stand for the action's operation numbers 0 to 4, so their order matters: moving one
	// would make the cases below test a different operation.
	enum { SET, ADD, MULTIPLY, TOGGLE, SUBTRACT };
	struct Case {
		Variant before;
		int operation;
		Variant value;
		Variant after;
	};
	// An int variable stays an int where it can: 100.0 becomes 100, and 5 times 0.5 is 2.5, which
	// rounds to 3, but a plain 0.5 is kept as it is. Text that reads as a number counts as one,
	// empty counts as 0, and "Ann", lists and dictionaries are left alone. Between vectors a
	// missing z adds nothing, and a surplus z is dropped. A number scales a colour's red, green
	// and blue but not its alpha, while adding two colours adds the alphas too: 0.5 + 0.25 = 0.75.
	const Case cases[] = {
			{1, SET, "text", "text"},
			{1, SET, 100.0, 100},
			{1, SET, 0.5, 0.5},
			{1.0, SET, 100.0, 100.0},
			{1, ADD, 2, 3},
			{1.5, ADD, 2, 3.5},
			{5, MULTIPLY, 0.5, 3},
			{"7", ADD, 1, 8.0},
			{"", ADD, 1, 1.0},
			{Variant(), ADD, 1, 1.0},
			{"Ann", ADD, 1, "Ann"},
			{Array::make(1), MULTIPLY, 2, Array::make(1)},
			{PackedStringArray({"a"}), ADD, 2, PackedStringArray({"a"})},
			{Dictionary(), SUBTRACT, 2, Dictionary()},
			{true, TOGGLE, 0, false},
			{0, TOGGLE, 0, true},
			{Vector2i(3, 4), SUBTRACT, 2, Vector2(1, 2)},
			{Vector3(1, 2, 3), ADD, Vector2(1, 1), Vector3(2, 3, 3)},
			{Vector2(1, 2), MULTIPLY, Vector3(2, 3, 4), Vector2(2, 6)},
			{Color(1, 0.5, 0, 0.75), MULTIPLY, 0.5, Color(0.5, 0.25, 0, 0.75)},
			{Color(0, 0, 0, 0.5), ADD, Color(0.25, 0, 0, 0.25), Color(0.25, 0, 0, 0.75)},
	};
	for (const Case &each : cases) {
		play(Array::make(make("SCSetVariableAction",
					 {{"variable_name", "it"}, {"operation", each.operation}, {"value", each.value}})),
				{{"it", each.before}});
		const Variant after = value("it");
		EXPECT_EQ(after, each.after);
		// The type is part of the result: 1 set to 100.0 must still be an int, while "7" plus 1
		// must come out as a float. The message names the value before, to tell the cases apart.
		EXPECT_EQ(after.get_type(), each.after.get_type()) << each.before.stringify().utf8().get_data();
		memdelete(machine);
	}
}

TEST_F(CoreActionsTest, SetVariableGivesItsListAway) {
	const Ref<Resource> set =
			make("SCSetVariableAction", {{"variable_name", "list"}, {"value", Array::make(Array::make(1))}});
	play(Array::make(set));
	// Changes the list inside the variable. The action is a resource that can run again, so its
	// own value must still be [[1]] the next time.
	Array(Array(value("list"))[0]).push_back(2);
	EXPECT_EQ(set->get("value"), Variant(Array::make(Array::make(1))));
}

TEST_F(CoreActionsTest, SetVariablePerSecondDoesNotDependOnTheFrames) {
	play(Array::make(make("SCSetVariableAction",
				 {{"variable_name", "heat"}, {"operation", 1}, {"value", 5.0}, {"per_second", true},
						 {"run_mode", EVERY_FRAME}})),
			{{"heat", 0.0}});
	// Entering the state adds nothing yet; a rate needs time to have passed.
	EXPECT_EQ(value("heat"), Variant(0.0));
	// Four uneven frames that make exactly 1 s: 2.5 + 1.25 + 0.625 + 0.625 = 5. They are powers of
	// two, so no rounding creeps in and the sum can be compared as a plain double.
	for (const double seconds : {0.5, 0.25, 0.125, 0.125}) {
		idle(seconds);
	}
	EXPECT_DOUBLE_EQ(value("heat"), 5);
}

// ---- Math ----

TEST_F(CoreActionsTest, MathAnswers) {
	using enum SCMathAction::Operation;
	struct Case {
		int operation;
		double first;
		double second;
		double amount;
		double answer;
	};
	// The edges: a divisor as small as -0.000005 counts as zero, and dividing or wrapping by zero
	// gives 0, as does the root of -4. Halves round away from zero, so -2.5 gives -3. MODULO of -1
	// by 3 is 2, and WRAP of 1 by -3 lands between -3 and 0, at -2. LERP may overshoot: amount 2
	// from 0 to 10 gives 20. MOVE_TOWARD ignores the sign of its step and stops at the goal. From
	// 350 to 10 degrees is 20 the short way. An unknown operation, 99, hands back the first
	// number.
	const Case cases[] = {{SUBTRACT, 1, 3, 0, -2}, {DIVIDE, 7, 2, 0, 3.5}, {DIVIDE, 7, -0.000005, 0, 0},
			{MAX, 1, 3, 0, 3}, {POW, 2, 10, 0, 1024}, {ROUND, -2.5, 0, 0, -3}, {MODULO, -1, 3, 0, 2},
			{WRAP, 1, -3, 0, -2}, {MODULO, 6, 3, 0, 0}, {WRAP, 7, 0, 0, 0}, {SQRT, -4, 0, 0, 0}, {SIGN, -0.5, 0, 0, -1},
			{LERP, 0, 10, 2, 20}, {MOVE_TOWARD, 0, 10, -3, 3}, {MOVE_TOWARD, 9, 10, 3, 10},
			{ANGLE_DIFFERENCE, 350, 10, 0, 20}, {ANGLE_DIFFERENCE, 10, 190, 0, -180}, {SINE, 30, 0, 0, 0.5},
			{ANGLE_OF_DIRECTION, -1, 0, 0, 180}, {99, 4, 0, 0, 4}};
	for (const Case &each : cases) {
		play(Array::make(make("SCMathAction",
				{{"operation", each.operation}, {"first", each.first}, {"second", each.second}, {"amount", each.amount},
						{"store_in", "answer"}})));
		EXPECT_NEAR(value("answer"), each.answer, 1e-9)
				<< each.operation << " of " << each.first << ", " << each.second;
		memdelete(machine);
	}
}

TEST_F(CoreActionsTest, WholeNumbersGrowByTheSecond) {
	// Set Variable and Math number their operations differently: 1 adds here but subtracts in the
	// builder below, where 0 adds.
	const auto mine = [](int p_rate, int p_operation) {
		return make("SCSetVariableAction",
				{{"variable_name", "gold"}, {"operation", p_operation}, {"value", p_rate}, {"per_second", true},
						{"run_mode", 1}});
	};
	const auto sum = [](int p_rate, int p_operation) {
		return make("SCMathAction",
				{{"first_variable", "gold"}, {"second", p_rate}, {"store_in", "gold"}, {"operation", p_operation},
						{"per_second", true}, {"run_mode", 1}});
	};
	// From 100 at 10 a second for two seconds: 100 + 20 = 120, or 80 when taken away. Math at 90 a
	// second gives 100 - 180 = -80. Three actions on the same variable add up to 100 + 3 * 20 =
	// 160, so none may overwrite what another has added.
	const struct {
		Array actions;
		int after_two_seconds;
	} cases[] = {{Array::make(mine(10, 1)), 120}, {Array::make(mine(10, 4)), 80}, {Array::make(sum(10, 0)), 120},
			{Array::make(sum(90, 1)), -80}, {Array::make(mine(10, 1), mine(10, 1), sum(10, 0)), 160}};
	for (const auto &each : cases) {
		play(each.actions, {{"gold", 100}});
		// At 60 frames a second, 10 per second is about 0.17 a frame. Rounding that into an int
		// every frame would add 0 for ever, so the fractions have to be carried from frame to
		// frame.
		run(2 + FRAME);
		EXPECT_NEAR((double)value("gold"), each.after_two_seconds, 3);
		EXPECT_EQ(value("gold").get_type(), Variant::INT);
		memdelete(machine);
	}
	EXPECT_EQ(warnings, Words());
}

TEST_F(CoreActionsTest, ATenthOfASecondIsSixFrames) {
	const Ref<Resource> wait = make("SCWaitAction", {{"seconds", 0.1}});
	const Ref<Resource> count =
			make("SCSetVariableAction", {{"variable_name", "times"}, {"operation", 1}, {"value", 1}});
	// Two states take turns, and each counts once as it is entered, so the variable tells how many
	// waits fit into the run.
	play_states(Array::make(state("On", Array::make(count, wait), Array::make(transition("FINISHED", "Off"))),
						state("Off", Array::make(count, wait), Array::make(transition("FINISHED", "On")))),
			{{"times", 0}});
	run(5);
	// 5 s are 300 frames, and six frames a wait give 50 visits. If each wait lasted one frame too
	// long, 300 / 7 would give about 43, far outside the tolerance of 1.
	EXPECT_NEAR((double)value("times"), 50, 1);
}

TEST_F(CoreActionsTest, WhoeverHoldsOrEndsAllTweensDoesntChangeThePace) {
	Node3D *coin = add<Node3D>("Coin");
	play(Array::make(make("SCRotateAction", {{"turn_per_second", 30.0}})), {}, coin);
	run(0.1);
	const auto each_tween = [&](const char *p_does) {
		// Reaches the tweens of the whole tree by method name, as a game's own script could do, so
		// whatever the machines run on tweens is hit as well.
		for (const Variant &tween : tree->get_processed_tweens()) {
			Object::cast_to<Object>(tween)->call(p_does);
		}
	};
	const auto degrees_in_a_second = [&] {
		const double before = coin->get_rotation_degrees().y;
		run(1);
		return coin->get_rotation_degrees().y - before;
	};
	// The second machine starts while the tweens stand paused, so the pause must not upset how it
	// joins in. Once they play again, the coin has to turn at its old pace.
	each_tween("pause");
	play(Array::make(make("SCWaitAction")));
	run(0.1);
	each_tween("play");
	EXPECT_NEAR(degrees_in_a_second(), 30, 1);
	// Godot can't resume a killed tween, so the turning must find another way to go on, without a
	// gap or a double step: still 30 degrees in the next second.
	each_tween("kill");
	EXPECT_NEAR(degrees_in_a_second(), 30, 1);
}

TEST_F(CoreActionsTest, MathKeepsWholeNumbersWhole) {
	struct Case {
		const char *what;
		int operation;
		const char *store_in;
		Variant answer;
	};
	// Here operation 0 adds and 3 divides. 7 + 2 stays an int in a new variable, but 7 / 2 = 3.5
	// makes that a float. A variable that is there already keeps its own type: the float gets 9.0,
	// and the int gets 3.5 rounded to 4.
	const Case cases[] = {{"two ints into a new variable", 0, "new", 9}, {"a division isn't whole", 3, "new", 3.5},
			{"a float stays one", 0, "real", 9.0}, {"an int gets it rounded", 3, "whole", 4}};
	for (const Case &each : cases) {
		play(Array::make(make("SCMathAction",
					 {{"operation", each.operation}, {"first_variable", "seven"}, {"second_variable", "two"},
							 {"store_in", each.store_in}})),
				{{"seven", 7}, {"two", 2}, {"real", 0.0}, {"whole", 0}});
		EXPECT_EQ(value(each.store_in).get_type(), each.answer.get_type()) << each.what;
		EXPECT_EQ(value(each.store_in), each.answer) << each.what;
		memdelete(machine);
	}
	// 2 to the power of 100 is about 1.27e30, while a 64-bit int ends near 9.2e18. Although both
	// operands are ints, the answer must stay a float rather than overflow.
	const Settings power = {
			{"operation", 6}, {"first_variable", "two"}, {"second_variable", "hundred"}, {"store_in", "new"}};
	expect_same(after("SCMathAction", power, {{"two", 2}, {"hundred", 100}}, "new"), std::pow(2.0, 100),
			"more than an int can hold");
}

TEST_F(CoreActionsTest, MathEasesTheSameAtAnyFrameRate) {
	// x eases toward 10 and covers half of what is left in every second. In two frames of 0.5 s
	// the gap goes 10, 7.07, 5, so x ends at 5. Multiplying the amount by the frame time would
	// leave 10, 7.5, 5.625 instead, and the result would depend on the frame rate.
	const Ref<Resource> ease = make("SCMathAction",
			{{"operation", 14}, {"first_variable", "x"}, {"second", 10.0}, {"amount", 0.5}, {"store_in", "x"},
					{"per_second", true}, {"run_mode", EVERY_FRAME}});
	for (const int frames : {1, 2, 60}) {
		play(Array::make(ease), {{"x", 0.0}});
		for (int i = 0; i < frames; i++) {
			idle(1.0 / frames);
		}
		EXPECT_NEAR(value("x"), 5, 0.001) << frames;
		memdelete(machine);
	}
}

// ---- Check ----

TEST_F(CoreActionsTest, CheckSaysOnlyWhatChanges) {
	// Test 4 asks for less than, so the answer turns true once health is below 30.
	const Ref<Resource> low = make("SCCompareCondition", {{"first_variable", "health"}, {"test", 4}, {"second", 30.0}});
	const Ref<Resource> check = make("SCCheckAction",
			{{"condition", low}, {"true_event", "low"}, {"false_event", "fine"}, {"store_in", "is_low"},
					{"run_mode", EVERY_FRAME}});
	play(Array::make(check), {{"health", 100}});
	// Several frames pass, yet "fine" is heard once. The first answer counts as a change, the same
	// answer again doesn't.
	run(0.1);
	EXPECT_EQ(heard(), Words{"fine"});
	set_value("health", 10);
	run(0.1);
	EXPECT_EQ(heard(), Words{"low"});
	EXPECT_EQ(value("is_low"), Variant(true));
	// 20 is another value but still below 30. What has to change is the answer, not the number
	// behind it.
	set_value("health", 20);
	run(0.1);
	EXPECT_EQ(heard(), Words{});

	check->set("only_when_it_changes", false);
	play(Array::make(check), {{"health", 100}});
	// Drops the event sent on entering, so that the two frames below account for exactly two.
	heard();
	idle();
	idle();
	EXPECT_EQ(heard(), (Words{"fine", "fine"}));
}

TEST_F(CoreActionsTest, CheckWaitsForTheOtherActions) {
	// The comparison holds from the start; wait_for_actions alone keeps it back, until the Wait
	// beside it has run its 0.5 s.
	const Ref<Resource> always = make("SCCompareCondition", {{"first", 1.0}, {"wait_for_actions", true}});
	play(Array::make(make("SCCheckAction", {{"condition", always}, {"true_event", "done"}}),
			make("SCWaitAction", {{"seconds", 0.5}})));
	run(0.4);
	EXPECT_EQ(heard(), Words{});
	run(0.2);
	EXPECT_EQ(heard(), Words{"done"});
}

// ---- What is missing ----

TEST_F(CoreActionsTest, SayWhatTheyLack) {
	const Variant nobody = add("Speaker")->get_path();
	// One row for each way of leaving a setting out or pointing it at nothing. The row on dividing
	// breaks off in the middle of a sentence, so a row need not give the whole warning.
	expect_complaints({
			{"SCSendEventAction", {}, "Send Event on Machine has no Event Name"},
			{"SCSendEventAction", {{"event_name", "hi"}, {"reach", 1}},
					"Send Event on Machine: Reach is A Group, but no group is picked, so nobody hears hi."},
			{"SCSendEventAction", {{"event_name", "hi"}, {"reach", 3}, {"to_node_path", NodePath("/root/Gone")}},
					"Send Event on Machine: To Node points at no node, so nobody hears hi."},
			{"SCSendEventAction", {{"event_name", "hi"}, {"reach", 3}, {"to_node_path", nobody}},
					"Send Event on Machine: Speaker has no machine"},
			{"SCSetVariableAction", {}, "Set Variable on Machine has no variable picked"},
			{"SCMathAction", {}, "Math on Machine: no variable is picked"},
			{"SCMathAction", {{"operation", 3}, {"first", 7.0}, {"second", 0.0}, {"store_in", "share"}},
					"Math on Machine divided 7 by Second, which is zero, so share was set to 0. Type a number other"},
			{"SCCheckAction", {}, "Check on Machine has no question picked"},
	});
}

// ---- Set Property ----

namespace {

/// Has a property whose own name holds a slash.
class Painted : public Node2D {
	GDCLASS(Painted, Node2D)

public:
	Color color;
	Vector2i cells;

	void set_color(const Color &p_color) { color = p_color; }
	Color get_color() const { return color; }
	void set_cells(const Vector2i &p_cells) { cells = p_cells; }
	Vector2i get_cells() const { return cells; }

protected:
	static void _bind_methods() {
		ClassDB::bind_method(D_METHOD("set_color", "color"), &Painted::set_color);
		ClassDB::bind_method(D_METHOD("get_color"), &Painted::get_color);
		ClassDB::bind_method(D_METHOD("set_cells", "cells"), &Painted::set_cells);
		ClassDB::bind_method(D_METHOD("get_cells"), &Painted::get_cells);
		// With a slash in the name, "paint/color" can't simply be split at its slashes. The whole
		// name has to be tried as a property before its last piece is taken for a part of the
		// value.
		ADD_PROPERTY(PropertyInfo(Variant::COLOR, "paint/color"), "set_color", "get_color");
		ADD_PROPERTY(PropertyInfo(Variant::VECTOR2I, "cells"), "set_cells", "get_cells");
	}
};

} // namespace

TEST_F(CoreActionsTest, SetPropertyReachesWhatIsNamed) {
	// Godot takes a class just once in a process. The static keeps a repeated run of this test
	// from registering it again.
	[[maybe_unused]] static const bool known = (ClassDB::register_class<Painted>(), true);
	struct Case {
		const char *property;
		Variant value;
		const char *read;
		Variant expected;
	};
	// A part is set without touching the rest: "position:y" leaves x at 0, and "paint/color/a"
	// turns the default black into (0, 0, 0, 0.5). A single number fills a whole vector, so scale
	// 2 becomes (2, 2), and for whole-number vectors it is rounded, -2.5 to -3.
	const Case cases[] = {
			{"position", Vector2(1, 2), "position", Vector2(1, 2)},
			{"position:y", 5, "position", Vector2(0, 5)},
			{"scale", 2, "scale", Vector2(2, 2)},
			{"modulate:a", 0.5, "modulate", Color(1, 1, 1, 0.5)},
			{"visible", false, "visible", false},
			{"paint/color", Color(1, 0, 0), "paint/color", Color(1, 0, 0)},
			{"paint/color/a", 0.5, "paint/color", Color(0, 0, 0, 0.5)},
			{"cells", -2.5, "cells", Vector2i(-3, -3)},
	};
	for (const Case &each : cases) {
		Node2D *node = add<Painted>("Node");
		play(Array::make(make("SCSetPropertyAction", {{"property", each.property}, {"value", each.value}})), {}, node);
		EXPECT_EQ(node->get(each.read), each.expected) << each.property;
		// Every case needs a new node, since the expected values count on defaults in the parts
		// that aren't set.
		memdelete(node);
	}
	EXPECT_EQ(warnings.size(), 0u);
}

TEST_F(CoreActionsTest, SetPropertySaysOnceWhatItCouldNotSet) {
	struct Case {
		const char *node;
		const char *property;
		Variant value;
		const char *warning;
	};
	const Case cases[] = {
			{"/root/Nobody", "visible", true, "Nobody points at nothing"},
			{"/root/Node", "", true, "has no property picked"},
			{"/root/Node", "modulate", 1, "left Modulate as it was. It is a colour"},
			{"/root/Node", "wobble/speed", 5, "could not set wobble/speed on Node to 5: it has no such property."},
			{"/root/Node", "position", "up", "could not set position on Node to up: it holds Vector2, not String."},
	};
	Node2D *node = add<Node2D>("Node");
	for (const Case &each : cases) {
		warnings.clear();
		play(Array::make(make("SCSetPropertyAction",
				{{"node_path", NodePath(each.node)}, {"property", each.property}, {"value", each.value},
						{"run_mode", EVERY_FRAME}})));
		// The action tries again on each of some six frames, but the designer must be told once
		// and not be flooded.
		run(0.1);
		ASSERT_EQ(warnings.size(), 1u) << each.warning;
		EXPECT_NE(warnings[0].find(each.warning), std::string::npos) << warnings[0];
		memdelete(machine);
	}
	// The 1 that was refused for modulate must not have reached the node in part, so the colour is
	// still plain white.
	EXPECT_EQ(node->get_modulate(), Color(1, 1, 1, 1));

	warnings.clear();
	Label *label = add<Label>("Label");
	play(Array::make(make("SCSetPropertyAction", {{"property", "text"}, {"value", 12}})), {}, label);
	EXPECT_EQ(label->get_text(), "12");
	EXPECT_EQ(warnings.size(), 0u) << "a number in words";
}

// ---- Event On Signal ----

TEST_F(CoreActionsTest, EventOnSignalListensWhileItsStateRuns) {
	Node *button = add("Button");
	button->add_user_signal("pressed");
	button->add_user_signal("moved");
	// Arguments are counted from 1, so 2 picks "two" out of (1, "two"). It goes out as the event's
	// data and into the variable.
	const Ref<Resource> listen = make("SCEventOnSignalAction",
			{{"node_path", button->get_path()}, {"signal_name", "pressed"}, {"event_name", "go"}, {"argument", 2},
					{"store_argument_in", "what"}});
	play_states(Array::make(
			state("Listening", Array::make(listen), Array::make(transition("leave", "Deaf"))), state("Deaf", Array())));
	button->emit_signal("pressed", 1, StringName("two"));
	EXPECT_EQ(heard(), Words{"go: two"});
	expect_same(value("what"), "two", "a name is text");
	button->emit_signal("pressed", 1);
	EXPECT_EQ(heard(), Words{"go"}) << "the signal handed over less than was asked for";

	// Leaving lets go of the signal that was listened to, whatever the setting names by now.
	listen->set("signal_name", "moved");
	machine->call("send_event", "leave");
	heard();
	button->emit_signal("pressed", 1, 2);
	EXPECT_EQ(heard(), Words{});
	EXPECT_FALSE(button->has_connections("pressed"));
}

TEST_F(CoreActionsTest, EventOnSignalHearsWhatAScriptPutsBack) {
	Node *battle = add("Battle"), *around = battle->get_parent();
	const NodePath path = battle->get_path();
	battle->add_user_signal("won");
	// The node leaves the tree before the machine starts, so its path leads nowhere on entering.
	// That earns a warning, but the action must go on waiting for it.
	around->remove_child(battle);
	play_states(Array::make(state("Listening",
									Array::make(make("SCEventOnSignalAction",
											{{"node_path", path}, {"signal_name", "won"}, {"event_name", "pay"}})),
									Array::make(transition("leave", "Deaf"))),
			state("Deaf", Array())));
	EXPECT_EQ(warnings.size(), 1u) << "it may be a mistake";
	// Each time that it is put back, it is heard once.
	for (int fight = 0; fight < 2; fight++) {
		// Another node enters the tree first and must not be taken for Battle.
		add("Map");
		around->add_child(battle);
		battle->emit_signal("won");
		// Exactly one "pay" in the second round as well: connecting anew on each return, while the
		// old connection still stood, would give two.
		EXPECT_EQ(heard(), Words{"pay"}) << fight;
		around->remove_child(battle);
	}
	machine->call("send_event", "leave");
	heard();
	// Coming back after the state was left must not connect again.
	around->add_child(battle);
	EXPECT_FALSE(battle->has_connections("won"));
}

// ---- Set Visible ----

TEST_F(CoreActionsTest, AFadeTurnsRoundInTheMiddle) {
	enum { SHOW, HIDE, TOGGLE };
	Node2D *lamp = add<Node2D>("Lamp");
	// It starts at 0.75 and not at 1, so that giving back the old alpha can be told from merely
	// making the node opaque.
	lamp->set_modulate(Color(1, 1, 1, 0.75));
	// Each call plays a new action on the same lamp, so what an earlier fade has begun must be
	// found by one that didn't begin it.
	const auto fade = [&](int p_what, double p_seconds) {
		play(Array::make(make("SCSetVisibleAction", {{"what", p_what}, {"fade_seconds", p_seconds}})), {}, lamp);
	};
	fade(HIDE, 1);
	run(0.5);
	EXPECT_TRUE(lamp->is_visible());
	// Halfway through, 0.75 has come down to 0.375. One frame moves it by 0.0125, so the tolerance
	// allows about two frames.
	EXPECT_NEAR(lamp->get_modulate().a, 0.375, 0.03);

	// The lamp is still visible here but half faded. The toggle must show it again, up to the 0.75
	// from before the first fade and not to the 0.375 it stands at.
	fade(TOGGLE, 1);
	run(1.1);
	EXPECT_TRUE(lamp->is_visible()) << "a node on its way out counts as hidden";
	EXPECT_FLOAT_EQ(lamp->get_modulate().a, 0.75);

	fade(HIDE, 1);
	run(0.5);
	fade(HIDE, 0);
	EXPECT_FALSE(lamp->is_visible());
	EXPECT_FLOAT_EQ(lamp->get_modulate().a, 0.75) << "the next show must not find it transparent";
	// Nothing that was noted on the node for the fade may stay behind.
	EXPECT_TRUE(lamp->get_meta_list().is_empty());
}

TEST_F(CoreActionsTest, AHiddenControlGetsItsInputBackFromAnybody) {
	Control *menu = add<Control>("Menu");
	menu->set_mouse_filter(Control::MOUSE_FILTER_PASS);
	const Ref<Resource> hide = make("SCSetVisibleAction", {{"what", 1}});
	// Hiding twice is the catch: the second action finds the filter at IGNORE already. If it
	// remembered that as the old value, PASS would be lost for good.
	play(Array::make(hide, hide), {}, menu);
	EXPECT_EQ(menu->get_mouse_filter(), Control::MOUSE_FILTER_IGNORE);
	EXPECT_EQ(menu->get_focus_behavior_recursive(), Control::FOCUS_BEHAVIOR_DISABLED);
	// A plain set_visible, not an action, shows the menu, so the input settings have to come back
	// by way of the node's own signal. The connection must be gone afterwards.
	menu->set_visible(true);
	EXPECT_EQ(menu->get_mouse_filter(), Control::MOUSE_FILTER_PASS);
	EXPECT_EQ(menu->get_focus_behavior_recursive(), Control::FOCUS_BEHAVIOR_INHERITED);
	EXPECT_FALSE(menu->has_connections("visibility_changed"));
}

TEST_F(CoreActionsTest, BlinkingEndsAsItBegan) {
	Node3D *lamp = add<Node3D>("Lamp");
	play(Array::make(make("SCSetVisibleAction", {{"what", 1}, {"blink_every", 0.5}})), {}, lamp);
	EXPECT_FALSE(lamp->is_visible());
	idle(0.5);
	EXPECT_TRUE(lamp->is_visible());
	// The clock goes from 0.5 to 1.75 s in one frame, past the flips at 1.0 and 1.5. Both must
	// count, which leaves the lamp visible; the flip at 2.0 then hides it.
	idle(1.25);
	EXPECT_TRUE(lamp->is_visible()) << "two flips in one long frame";
	idle(0.25);
	EXPECT_FALSE(lamp->is_visible());
	// The lamp is hidden at this moment, so stopping has to put back the visibility from before
	// the blinking.
	machine->call("stop");
	EXPECT_TRUE(lamp->is_visible());
}

TEST_F(CoreActionsTest, SetPropertyGivesAwayNoListOfTheDesign) {
	const Ref<Resource> action =
			make("SCSetPropertyAction", {{"property", "metadata/loot"}, {"value", Array::make("gold")}});
	Node *chest = add("Chest");
	play(Array::make(action), {}, chest);
	Array(chest->get_meta("loot")).clear();
	EXPECT_EQ(action->get("value"), Variant(Array::make("gold")));
}

TEST_F(CoreActionsTest, ASettingForAnyValueTakesWhatItsVariableHolds) {
	const auto from = [](const char *p_kind, Settings p_settings) {
		p_settings.push_back({"value_variable", "given"});
		return make(p_kind, p_settings);
	};
	Node2D *hero = add<Node2D>("Hero");
	// 55.5 isn't whole on purpose, as a whole float would turn into an int in a variable that
	// begins as 0. 9007199254740993 is 2^53 + 1, which a double can't hold, so it comes through
	// unchanged only if it never passes through a float.
	for (const Variant &given : {Variant("text"), Variant(Vector2(1, 2)), Variant(Array::make(1)), Variant(55.5),
				 Variant(true), Variant(9007199254740993)}) {
		play(Array::make(from("SCSetVariableAction", {{"variable_name", "taken"}}),
					 from("SCSetPropertyAction", {{"property", "metadata/given"}})),
				{{"given", given}, {"taken", 0}}, hero);
		EXPECT_EQ(value("taken"), given);
		EXPECT_EQ(hero->get_meta("given", "nothing"), given);
		memdelete(machine);
	}
	play(Array::make(from("SCSetPropertyAction", {{"property", "metadata/given"}}),
				 make("SCTweenPropertyAction",
						 {{"property", "modulate:a"}, {"to_variable", "given"}, {"duration", 0.0}})),
			{{"given", 0.25}}, hero);
	EXPECT_EQ(hero->get_modulate().a, 0.25f) << "what eases any property takes more than places";
	// Where a place is wanted, a text is refused and the designer told.
	play(Array::make(make("SCRandomVectorAction", {{"center_variable", "given"}, {"store_in", "place"}})),
			{{"given", "text"}, {"place", Vector2()}});
	// Exactly one warning also means that nothing above has complained.
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_NE(warnings[0].find("cannot use given for Center"), std::string::npos) << warnings[0];
}

TEST_F(CoreActionsTest, AnEmptyVariableGivesBackWhatWasTypedIn) {
	const Ref<Resource> wait = make("SCWaitAction", {{"seconds", 0.5}, {"seconds_variable", "pause"}});
	// The same action resource runs on two machines in turn. Its setting shows the value in use,
	// so the first machine's 30 stands in it when the second one starts.
	play(Array::make(wait), {{"pause", 30}});
	EXPECT_EQ(wait->get("seconds"), Variant(30.0));
	play(Array::make(wait), {{"pause", Variant()}});
	EXPECT_EQ(wait->get("seconds"), Variant(0.5)) << "and not the other machine's 30";
}
