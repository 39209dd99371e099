// The actions that direct a machine by what is true and by what a variable holds, and those that walk step by step.
#include "inspected.h"
#include "kind_stage.h"

#include "kinds/logic/logic.h"
#include "sc_machine.h"

using namespace stage;

namespace {

// Runs logic actions inside a small staged machine and checks what they show in the editor, which
// events they send and what they leave in the machine's variables. A test builds an action with
// make and hands it to play or play_states, or assembles a whole machine with new_machine when the
// warnings are to be read before anything runs. It then moves things along by setting variables,
// restarting the state or letting frames pass, and reads the outcome through heard, value or
// errors. What heard returns covers only the time since it was last asked, so the order of the
// reads matters. The machine member always means the one built last, which is why loops over cases
// delete it before they build the next.
class LogicActionsTest : public KindStage {
protected:
	/// What each visit of a state with this action sends, one after the other.
	Words visits(int p_times, const char *p_kind, const Settings &p_settings, const Settings &p_variables = {}) {
		// Playing is the first visit, so the loop below starts at 1: four visits are one play and
		// three restarts. The machine stays in place afterwards, which lets a test look at its
		// variables or restart it once more.
		play(Array::make(make(p_kind, p_settings)), p_variables);
		for (int i = 1; i < p_times; i++) {
			machine->call("restart_state", machine->get("current_state"));
		}
		return heard();
	}
};

} // namespace

// ---- In the editor ----

TEST_F(LogicActionsTest, SayWhatTheyDo) {
	// One event against the two cases of the switch further down, so that its second case has to
	// show a question mark in place of an event.
	const TypedArray<StringName> one_event = {StringName("Critical")};
	// Each row holds a kind, the settings that differ from its defaults and the summary expected.
	// An operand that isn't set reads as false, which is where the "xor false" comes from, and a
	// variable's name takes the place of the fixed value, as with shots and the default of 3
	// times.
	expect_summaries({
			{"SCBoolOperatorAction",
					{{"first_variable", "has_key"}, {"second_variable", "unlocked"}, {"store_in", "can_open"}},
					"can_open = has_key and unlocked"},
			{"SCBoolOperatorAction", {{"operation", 3}, {"first", true}, {"store_in", "odd"}}, "odd = true xor false"},
			{"SCBoolOperatorAction", {{"operation", 2}, {"first_variable", "safe"}, {"store_in", "danger"}},
					"danger = not safe"},
			{"SCSwitchAction", {}, "Switch on (pick one): no cases yet"},
			{"SCSwitchAction",
					{{"variable_name", "health"}, {"test", 1}, {"cases", Array::make("25", "50")},
							{"events", one_event}, {"otherwise_event", "Fine"}},
					"Switch on health: below 25 → Critical, below 50 → ?, else → Fine"},
			{"SCAssertAction", {{"condition", Variant()}}, "Make sure nothing yet, or pause the game"},
			{"SCAssertAction", {{"condition", make("SCCompareCondition", {{"invert", true}})}, {"when_false", 2}},
					"Make sure Not: 0 > 0, or say so"},
			{"SCForEachAction", {}, "Next of list into item"},
			{"SCRepeatAction", {}, "Repeat 3 times"},
			{"SCRepeatAction", {{"times_variable", "shots"}}, "Repeat shots times"},
			{"SCSequenceAction", {{"events", one_event}}, "Next of 1 events in turn"},
	});
}

TEST_F(LogicActionsTest, ShowOnlyTheSettingsThatMatter) {
	// Operation 2 is NOT, which has a single operand, so both settings of the second one have to
	// go. The switch offers only_when_it_changes just when it runs in every frame.
	expect_shown({
			{"SCBoolOperatorAction", {}, "operation first first_variable second second_variable store_in"},
			{"SCBoolOperatorAction", {{"operation", 2}}, "operation first first_variable store_in"},
			{"SCSwitchAction", {}, "variable_name test cases events otherwise_event"},
			{"SCSwitchAction", {{"run_mode", EVERY_FRAME}},
					"variable_name test cases events otherwise_event only_when_it_changes"},
	});
	const Ref<Resource> assertion = make("SCAssertAction");
	EXPECT_TRUE(is_shown(assertion.ptr(), "message"));
	EXPECT_TRUE(is_shown(assertion.ptr(), "condition")) << "nowhere else to pick the question";
	EXPECT_FALSE(is_shown(assertion.ptr(), "true_event")) << "a Check sends events, an Assert doesn't";
	EXPECT_FALSE(is_shown(assertion.ptr(), "only_when_it_changes"));
}

TEST_F(LogicActionsTest, SayWhatTheyLack) {
	// A row may end with the variables that the machine starts with. In the third switch row word
	// is b, which matches the second case, but there is just one event. That has to be complained
	// about even though otherwise_event is set, since a case did match.
	expect_complaints({
			{"SCBoolOperatorAction", {}, "Bool Operator on Machine: no variable is picked"},
			{"SCSwitchAction", {}, "Switch on Machine has no variable picked"},
			{"SCSwitchAction",
					{{"variable_name", "word"}, {"cases", Array::make("a", "b")}, {"events", Array::make("A")},
							{"otherwise_event", "Other"}},
					"Switch on Machine: word holds b, which matches case b, but that case has no event",
					{{"word", "b"}}},
			{"SCAssertAction", {{"condition", Variant()}}, "Assert on Machine has no question to ask"},
			{"SCForEachAction", {},
					"For Each on Machine: this machine has no variable called list, so there was nothing to walk "
					"through and it sent Done."},
			{"SCForEachAction", {}, "For Each on Machine: list holds 5, which is not a list", {{"list", 5}}},
			{"SCSequenceAction", {}, "Sequence on Machine has no events in its list"},
	});
}

TEST_F(LogicActionsTest, SwitchTellsWhatIsWrongWithItsCases) {
	// While the test is still equality, x is a fair case, so only the uneven counts are named.
	// Once test is 1, Is Below, the same x draws a second complaint, and the two come in this
	// order.
	const Ref<Resource> choose =
			make("SCSwitchAction", {{"cases", Array::make("10", "x")}, {"events", Array::make("A")}});
	const String uneven = "it has 2 cases and 1 events, so give each case its event";
	EXPECT_EQ(choose->call("case_problems"), Variant(PackedStringArray({uneven})));
	choose->set("test", 1);
	EXPECT_EQ(choose->call("case_problems"),
			Variant(PackedStringArray({uneven, "x is not a number, and Is Below compares numbers"})));
	// Four events for four cases silence the complaint about counts, which leaves the order alone
	// to be judged.
	choose->set("events", Array::make("A", "B", "C", "D"));
	// Anything below 5 is also below the 10 that stands before it, so 5 can't be picked. The
	// repeated 10 isn't named, 20 is still reached by values from 10 up, and the spaces round 5
	// are gone from the message.
	choose->set("cases", Array::make("10", "10", " 5 ", "20"));
	EXPECT_EQ(choose->call("case_problems"),
			Variant(PackedStringArray({"its cases are not from lowest to highest, so 5 is never reached"})));
}

// ---- Bool Operator ----

TEST_F(LogicActionsTest, BoolOperatorAnswers) {
	using enum SCBoolOperatorAction::Operation;
	Node *door = add("Door");
	Node *gone = memnew(Node);
	// The Variant has to be made while the node still lives. After memdelete it holds a reference
	// to an object that is gone, which the operator must read as false and not touch.
	const Variant freed = gone;
	memdelete(gone);
	struct Case {
		int operation;
		Variant first;
		bool second;
		bool answer;
	};
	// The first operand may be of any type and is read as true or false: a living node and 0.5 are
	// true, while 0, an empty text and a freed node are false. In the last row operation 7 with
	// true and false still has to answer true, which neither AND nor NOT would give.
	const Case cases[] = {{AND, true, false, false}, {AND, door, true, true}, {OR, 0, true, true},
			{OR, freed, false, false}, {NOT, true, true, false}, {NOT, "", true, true}, {XOR, true, true, false},
			{XOR, 0.5, false, true}, {7, true, false, true}};
	for (const Case &each : cases) {
		const Settings settings = {{"operation", each.operation}, {"first_variable", "it"}, {"second", each.second},
				{"store_in", "answer"}};
		// The variable starts at 0 and gets the value of the case only after the first run, so the
		// answer read below comes from the restart.
		play(Array::make(make("SCBoolOperatorAction", settings)), {{"it", 0}});
		set_value("it", each.first);
		machine->call("restart_state", machine->get("current_state"));
		expect_same(value("answer"), each.answer, std::to_string(each.operation));
		memdelete(machine);
	}
}

// ---- Switch ----

TEST_F(LogicActionsTest, SwitchPicksTheFirstCaseThatMatches) {
	// These stand for the numbers 0 and 1 of the test setting. The table also tries 9, which is
	// neither.
	enum { IS_EQUAL_TO, IS_BELOW };
	struct Case {
		Variant held;
		int test;
		const char *event;
	};
	// Under Is Equal To a number matches with a little tolerance, so 2.000001 is 2 but 2.001
	// isn't, while texts must match exactly, so "02" isn't "2" and fire isn't Fire. Under Is
	// Below, 1 isn't below 1 but is below 2, which gives second. 5 passes 1, 2 and the wordy Fire
	// and stops at 10, which has no event, so nothing is sent, not even other. A text such as "0"
	// is below nothing.
	const Case cases[] = {
			{2, IS_EQUAL_TO, "second"},
			{2.000001, IS_EQUAL_TO, "second"},
			{2.001, IS_EQUAL_TO, "other"},
			{"2", IS_EQUAL_TO, "second"},
			{"02", IS_EQUAL_TO, "other"},
			{true, IS_EQUAL_TO, "first"},
			{"Fire", IS_EQUAL_TO, "third"},
			{StringName("fire"), IS_EQUAL_TO, "other"},
			{Variant(), IS_EQUAL_TO, "other"},
			{0.5, IS_BELOW, "first"},
			{1, IS_BELOW, "second"},
			{5, IS_BELOW, ""},
			{10, IS_BELOW, "other"},
			{"0", IS_BELOW, "other"},
			{1, 9, "other"},
	};
	// The spaces round 2 are part of the test, since a case is trimmed before it is compared.
	// There are four cases and three events, so 10 is a case without an event.
	const Ref<Resource> choose = make("SCSwitchAction",
			{{"variable_name", "it"}, {"cases", Array::make("1", " 2 ", "Fire", "10")},
					{"events", Array::make("first", "second", "third")}, {"otherwise_event", "other"}});
	for (const Case &each : cases) {
		choose->set("test", each.test);
		const std::string what = each.held.stringify().utf8().get_data();
		// The answer is asked for directly and then again through a running machine, so the two
		// ways can't drift apart.
		EXPECT_EQ(String(choose->call("event_for", each.held)), String(each.event)) << what;
		play(Array::make(choose), {{"it", each.held}});
		EXPECT_EQ(heard(), *each.event ? Words{each.event} : Words{}) << what;
		memdelete(machine);
	}
	// Here the helper gets the action but no value to test. It has to answer with an empty text
	// and report one error.
	EXPECT_EQ(String(SCMachineBase::native_helper("switch_event_for", Array::make(choose))), "");
	EXPECT_EQ(take_errors(), 1u);
}

TEST_F(LogicActionsTest, SwitchSendsOnlyChangesUnlessToldOtherwise) {
	const Ref<Resource> choose = make("SCSwitchAction",
			{{"variable_name", "health"}, {"test", 1}, {"cases", Array::make("25", "50")},
					{"events", Array::make("Critical", "Hurt")}, {"run_mode", EVERY_FRAME}});
	play(Array::make(choose), {{"health", 40}});
	EXPECT_EQ(heard(), Words{"Hurt"});
	EXPECT_FALSE(machine->is_processing()) << "its variable wakes it";
	// 40 has already sent Hurt. 30 is Hurt again and stays silent, 10 sends Critical, 5 is the
	// same, 100 and 120 match no case and there is no otherwise_event, and 45 sends Hurt.
	for (const int health : {30, 10, 5, 100, 120, 45}) {
		set_value("health", health);
	}
	EXPECT_EQ(heard(), (Words{"Critical", "Hurt"})) << "sending nothing at 100 is a change as well";
	memdelete(machine);

	// The same action now repeats itself: one Hurt on entry and one for each of the two idle
	// frames, though health stays at 40.
	choose->set("only_when_it_changes", false);
	play(Array::make(choose), {{"health", 40}});
	idle();
	idle();
	EXPECT_EQ(heard(), (Words{"Hurt", "Hurt", "Hurt"}));
}

TEST_F(LogicActionsTest, AVariableMaySayThatTheSameIsSentAgain) {
	// Both actions give the same answer all the time. The switch has no cases and always falls to
	// otherwise_event, and the untouched compare condition asks whether 0 > 0, which is false.
	const std::pair<const char *, Settings> repeating[] = {
			{"SCSwitchAction", {{"variable_name", "quiet"}, {"otherwise_event", "same"}}},
			{"SCCheckAction", {{"condition", make("SCCompareCondition")}, {"false_event", "same"}}}};
	for (const auto &[kind, settings] : repeating) {
		const Ref<Resource> action = make(kind, settings);
		action->set("run_mode", EVERY_FRAME);
		// The variable decides in place of the action's own only_when_it_changes, which is left as
		// it is. While quiet is false the event comes on entry and in the next frame, and once it
		// is true the repeats stop.
		action->set("only_when_it_changes_variable", "quiet");
		play(Array::make(action), {{"quiet", false}});
		idle();
		EXPECT_EQ(heard(), (Words{"same", "same"})) << kind;
		set_value("quiet", true);
		idle();
		EXPECT_EQ(heard(), Words{}) << kind;
		memdelete(machine);
	}
}

// ---- Assert ----

TEST_F(LogicActionsTest, AssertReportsEachTimeThatItTurnsWrong) {
	const Ref<Resource> alive = make("SCVariableCondition", {{"variable_name", "health"}, {"test", 2}, {"value", 0}});
	// With when_false at 2 a failure is only reported, so the game runs on and the assert can fail
	// a second time.
	const Ref<Resource> assertion = make("SCAssertAction", {{"condition", alive}, {"when_false", 2}});
	play(Array::make(assertion), {{"health", 5}});
	idle();
	EXPECT_EQ(errors.size(), 0u);
	// 0 turns the answer wrong and is reported, -5 is still wrong and adds nothing, 5 makes it
	// right again, and the last 0 is a new failure. That makes two errors for three wrong values.
	for (const int health : {0, -5, 5, 0}) {
		set_value("health", health);
	}
	// An ASSERT and not an EXPECT, because the next line reads errors[0], which mustn't happen on
	// an empty list.
	ASSERT_EQ(errors.size(), 2u);
	EXPECT_EQ(errors[0], "Assert failed on Machine, in Playing: health > 0 is not true.");
	take_errors();
}

TEST_F(LogicActionsTest, AssertStopsTheGameWhereItWentWrong) {
	// when_false is left at its default, which pauses the game. The compare condition asks whether
	// 0 > 0 and so fails at the first run, and the message takes the place of the condition's own
	// text.
	const Ref<Resource> assertion = make("SCAssertAction",
			{{"condition", make("SCCompareCondition")}, {"message", "Health stays above zero."}, {"run_mode", 0}});
	play(Array::make(assertion));
	EXPECT_TRUE(tree->is_paused());
	ASSERT_EQ(errors.size(), 1u);
	EXPECT_EQ(errors[0],
			"Assert failed on Machine, in Playing: Health stays above zero. The game is paused where it went wrong. "
			"Look round it, then stop it from the editor.");
	// The tree outlives the machine, so the pause has to be lifted by hand. Otherwise the check
	// below, that quitting doesn't pause, would find the pause of the first half.
	tree->set_pause(false);
	memdelete(machine);

	assertion->set("when_false", 1);
	play(Array::make(assertion));
	EXPECT_FALSE(tree->is_paused());
	// A true from the idle frame means that the tree wants to end. The two errors counted after it
	// are one from the pause and one from the quit, as none were taken in between.
	EXPECT_TRUE(engine::run_idle_frame(FRAME)) << "it quits";
	EXPECT_EQ(take_errors(), 2u);
}

TEST_F(LogicActionsTest, AssertHoldsItsStateOnlyWhileItWaits) {
	// The question is always answered with no, but it is put off until the other actions of the
	// state are done, here a wait of 0.5 seconds.
	const Ref<Resource> wrong = make("SCCompareCondition", {{"wait_for_actions", true}});
	for (const int mode : {0, EVERY_FRAME}) {
		const Ref<Resource> assertion =
				make("SCAssertAction", {{"condition", wrong}, {"when_false", 2}, {"run_mode", mode}});
		const Array actions = Array::make(assertion, make("SCWaitAction", {{"seconds", 0.5}}));
		play_states(Array::make(
				state("Doing", actions, Array::make(transition("FINISHED", "Done"))), state("Done", Array())));
		// At 0.4 seconds the wait still runs, so nothing may be reported yet. At 0.6 it is over,
		// and the state must have moved on by FINISHED although the assert never came true.
		run(0.4);
		EXPECT_EQ(errors.size(), 0u);
		run(0.2);
		EXPECT_EQ(machine->get("current_state").stringify(), "Done");
		// The state is over before an assert that repeats gets to ask once more.
		EXPECT_EQ(take_errors(), mode == 0 ? 1u : 0u);
		memdelete(machine);
	}
}

TEST_F(LogicActionsTest, ANewAssertAsksAboutAVariableInEveryFrame) {
	const Ref<Resource> assertion = make("SCAssertAction");
	EXPECT_EQ((int64_t)assertion->get("run_mode"), EVERY_FRAME);
	EXPECT_EQ(Ref<Resource>(assertion->get("condition"))->get_class(), "SCVariableCondition");
	// Each new assert needs a condition object of its own. If they shared one, picking a variable
	// in one assert would change the others too.
	EXPECT_NE(assertion->get("condition"), make("SCAssertAction")->get("condition"));
	EXPECT_TRUE(Ref<Resource>(make("SCCheckAction")->get("condition")).is_null());
}

// ---- Loops ----

TEST_F(LogicActionsTest, ForEachHandsOutOneItemAVisit) {
	const Array list = Array::make("a", "b");
	// With two items the visits give a, b, Done and then a again, so item and place end up at the
	// first entry, "a" and 0.
	EXPECT_EQ(visits(4, "SCForEachAction", {{"store_index_in", "place"}}, {{"list", list}}),
			(Words{"Next", "Next", "Done", "Next"}));
	EXPECT_EQ(value("item"), Variant("a"));
	EXPECT_EQ(value("place"), Variant(0));

	EXPECT_EQ(visits(4, "SCForEachAction", {{"start_again_when_done", false}}, {{"list", list}}),
			(Words{"Next", "Next", "Done", "Done"}));
	// An Array copy shares its contents with the one it came from, so this push reaches the list
	// that the machine holds. The walk had stopped behind b, and c now stands at that very place.
	Array(value("list")).push_back("c");
	machine->call("restart_state", machine->get("current_state"));
	EXPECT_EQ(heard(), Words{"Next"}) << "an item that came later is handed out as well";
	EXPECT_EQ(value("item"), Variant("c"));

	Node *const freed = add<Node>("Freed"), *const falls = add<Node>("Falls"), *const stands = add<Node>("Stands");
	// The list is filled before the first node is deleted, so it keeps a reference to something
	// that is gone. falls is only marked by queue_free, and the second entry is empty from the
	// start. Two of the four entries have to be passed over, and Done leaves item at the last one
	// handed out.
	const Array fighters = Array::make(freed, Variant(), falls, stands);
	memdelete(freed);
	falls->queue_free();
	EXPECT_EQ(visits(3, "SCForEachAction", {}, {{"list", fighters}}), (Words{"Next", "Next", "Done"}));
	EXPECT_EQ(value("item"), Variant(stands));
}

TEST_F(LogicActionsTest, RepeatCountsItsVisits) {
	// The default is 3 times, so the fourth visit sends Done and the fifth begins a new count.
	const Words three{"Again", "Again", "Again", "Done", "Again"};
	EXPECT_EQ(visits(5, "SCRepeatAction", {}), three);
	EXPECT_EQ(visits(4, "SCRepeatAction", {{"times", 1}, {"start_again_when_done", false}}),
			(Words{"Again", "Done", "Done", "Done"}));
	// Zero rounds means Done at the very first visit, without an Again before it.
	EXPECT_EQ(visits(1, "SCRepeatAction", {{"times", 0}}), Words{"Done"});
	// 2.9 is cut down to 2 and not rounded, so Done comes on the third visit.
	EXPECT_EQ(visits(4, "SCRepeatAction", {{"times_variable", "shots"}}, {{"shots", 2.9}}),
			(Words{"Again", "Again", "Done", "Again"}));
}

TEST_F(LogicActionsTest, LoopsThatKeepEachOtherFromEndingAreNamed) {
	// A state that repeats p_times and keeps its count in the variable p_counts_in. Whether two
	// loops get the same name here is what this test is about.
	const auto loop = [](const char *p_name, int p_times, const char *p_counts_in, const Array &p_ways) {
		return state(p_name,
				Array::make(make("SCRepeatAction", {{"times", p_times}, {"progress_variable", p_counts_in}})), p_ways);
	};
	const auto leads = [](const char *p_again, const char *p_done) {
		return Array::make(transition("Again", p_again), transition("Done", p_done));
	};
	// A state that adds 1 to made and moves on, so made tells how often the work was done.
	const auto work = [](const char *p_name, const char *p_next) {
		return state(p_name,
				Array::make(make("SCSetVariableAction", {{"variable_name", "made"}, {"operation", 1}, {"value", 1}})),
				Array::make(transition("FINISHED", p_next)));
	};
	// The first round lets Foes count in the same variable as Waves, the second gives it one of
	// its own. Sharing keeps both from ending: Waves counts to 1, Foes goes on to 2 and 3 or is
	// Done and sets it back to 0, so Waves never gets to its 3.
	for (const char *foes_count_in : {"repeat step", "foe"}) {
		const Ref<Resource> foes = loop("Foes", 2, foes_count_in, leads("Spawn", "Waves"));
		const Ref<Resource> spawn = work("Spawn", "Foes"), end = state("End", Array());
		// The same loop for use inside Wave. Its Done leads to an end state, which finishes Wave
		// and so takes the machine back to Waves.
		const Ref<Resource> inner_foes = loop("Foes", 2, foes_count_in, leads("Spawn", "Over"));
		const Ref<Resource> over = make("SCMachineState", {{"state_name", "Over"}, {"is_end_state", true}});
		const Ref<Resource> wave = state("Wave", Array(), Array::make(transition("FINISHED", "Waves")));
		wave->set("sub_states", Array::make(inner_foes, spawn, over));
		const Ref<Resource> clocks = state("Clocks", Array());
		// Two loops in regions that run side by side share the machine's variables as well. They
		// have no ways out and no work, so made stays at 0.
		clocks->set("parallel_states",
				Array::make(make("SCMachineParallelState",
									{{"states", Array::make(loop("Waves", 3, "repeat step", Array()))}}),
						make("SCMachineParallelState",
								{{"states", Array::make(loop("Foes", 2, foes_count_in, Array()))}})));
		struct Case {
			const char *what;
			Array states;
			bool is_faulty;
			int made;
		};
		const bool share = foes_count_in == std::string("repeat step");
		// Nested loops multiply: 3 waves of 2 foes are 6. One after the other they add up, 3 and 2
		// being 5, and there a shared count does no harm, since Waves is back at 0 when Foes
		// begins and is never visited again.
		const Case cases[] = {
				{"in a ring", Array::make(loop("Waves", 3, "repeat step", leads("Foes", "End")), foes, spawn, end),
						share, 6},
				{"inside of a state", Array::make(loop("Waves", 3, "repeat step", leads("Wave", "End")), wave, end),
						share, 6},
				{"in regions", Array::make(clocks), share, 0},
				{"one after the other",
						Array::make(loop("Waves", 3, "repeat step", leads("Work", "Foes")), work("Work", "Waves"),
								loop("Foes", 2, foes_count_in, leads("Spawn", "End")), spawn, end),
						false, 5},
		};
		for (const Case &each : cases) {
			new_machine({{"states", each.states}, {"initial_state", each.states[0]},
					{"variables", Array::make(variable("made", 0))}});
			// The warnings are read before the machine enters the tree, so a faulty one is judged
			// without ever running.
			const PackedStringArray faults = Object::cast_to<SCMachine>(machine)->_get_configuration_warnings();
			EXPECT_EQ(faults,
					each.is_faulty
							? PackedStringArray({"Waves and Foes both count in repeat step, so neither ends. Give "
												 "each a Progress Variable of its own."})
							: PackedStringArray())
					<< each.what;
			// Only machines whose loops can end are run, and the count in made then proves that
			// the absence of a warning was right.
			if (!each.is_faulty) {
				root->add_child(machine);
				run(0.1);
				EXPECT_EQ(value("made"), Variant(each.made)) << each.what;
			}
			memdelete(machine);
		}
	}
}

TEST_F(LogicActionsTest, ARoundMayGoOnInAnotherState) {
	const auto patrol = [](const char *p_name, const char *p_next) {
		return state(p_name, Array::make(make("SCPatrolAction", {{"reached_event", "There"}})),
				Array::make(transition("There", p_next)));
	};
	// Walk and Run lead to each other in a ring, much like the loops that are named as faulty
	// above. For a patrol this is a fair way to go on, so no warning may come up.
	const Array states = Array::make(patrol("Walk", "Run"), patrol("Run", "Walk"));
	new_machine({{"states", states}, {"initial_state", states[0]}});
	EXPECT_EQ(Object::cast_to<SCMachine>(machine)->_get_configuration_warnings(), PackedStringArray());
}

TEST_F(LogicActionsTest, ALoopThatTakesTheEventsOfTheOneAroundItIsNamed) {
	for (const bool share : {true, false}) {
		const char *again = share ? "Again" : "Foe again", *done = share ? "Done" : "Foes done";
		// Foes counts in foe while Waves keeps its default, so the counters can't clash and only
		// the names of the events make the difference.
		const Ref<Resource> foes = state("Foes",
				Array::make(make("SCRepeatAction",
						{{"times", 2}, {"progress_variable", "foe"}, {"again_event", again}, {"done_event", done}})),
				Array::make(transition(again, "Foe"), transition(done, "Next")));
		const Ref<Resource> foe = state("Foe",
				Array::make(make("SCSetVariableAction", {{"variable_name", "made"}, {"operation", 1}, {"value", 1}})),
				Array::make(transition("FINISHED", "Foes")));
		// This event has the same name as its state, but it is meant for Waves outside, whose
		// transition on Next leads back to itself and so begins the next round.
		const Ref<Resource> next = state("Next", Array::make(make("SCSendEventAction", {{"event_name", "Next"}})));
		const Ref<Resource> waves = state("Waves", Array::make(make("SCRepeatAction", {{"times", 3}})),
				Array::make(transition("Next", "Waves"), transition("Done", "End")));
		waves->set("sub_states", Array::make(foes, foe, next));
		new_machine({{"states", Array::make(waves, state("End", Array()))}, {"initial_state", waves},
				{"variables", Array::make(variable("made", 0))}});
		EXPECT_EQ(Object::cast_to<SCMachine>(machine)->_get_configuration_warnings(),
				share ? PackedStringArray(
								{"Foes takes the Again of Waves for its own. Give each loop events of its own."})
					  : PackedStringArray());
		// Only the version with events of its own is run: 3 waves of 2 foes make 6.
		if (!share) {
			root->add_child(machine);
			run(0.2);
			EXPECT_EQ(value("made"), Variant(6));
		}
		memdelete(machine);
	}
}

TEST_F(LogicActionsTest, SequenceSendsItsEventsInTurn) {
	const Array attacks = Array::make("Bite", "Claw");
	// When looping, the sequence goes from its last event straight to the first, with no Done in
	// between. Without looping it sends Done once it is through and again on each later visit.
	EXPECT_EQ(visits(5, "SCSequenceAction", {{"events", attacks}}), (Words{"Bite", "Claw", "Bite", "Claw", "Bite"}));
	EXPECT_EQ(visits(4, "SCSequenceAction", {{"events", attacks}, {"loop", false}}),
			(Words{"Bite", "Claw", "Done", "Done"}));
}

TEST_F(LogicActionsTest, AnythingMayStandWhereTheCountIs) {
	struct Case {
		const char *kind;
		Variant count;
		const char *event;
		Variant count_after;
	};
	const Array list = Array::make("a", "b", "c");
	// For Each and Sequence take a count below zero as the start, whereas Repeat counts on from
	// it, -2 to -1. Fractions are cut, so 1.9 hands out the item at 1 and leaves 2, and a text "2"
	// is read as 2. Past its end For Each is Done and goes back to 0, but Sequence starts over: 5
	// with three events gives a, not the c that a remainder would give.
	const Case cases[] = {
			{"SCForEachAction", -2, "Next", 1},
			{"SCForEachAction", 1.9, "Next", 2},
			{"SCForEachAction", 1e300, "Done", 0},
			{"SCRepeatAction", -2, "Again", -1},
			{"SCRepeatAction", "2", "Again", 3},
			{"SCSequenceAction", INT64_MIN, "a", 1},
			{"SCSequenceAction", 5, "a", 1},
			{"SCSequenceAction", NAN, "a", 1},
	};
	for (const Case &each : cases) {
		const Ref<Resource> action = make(each.kind, {{"progress_variable", "count"}});
		// For Each finds the list in a variable, while Sequence needs it as its own setting.
		if (String(each.kind) == "SCSequenceAction") {
			action->set("events", list);
		}
		const std::string what = each.kind + std::string(" at ") + each.count.stringify().utf8().get_data();
		play(Array::make(action), {{"list", list}, {"count", each.count}});
		EXPECT_EQ(heard(), Words{each.event}) << what;
		EXPECT_EQ(value("count"), each.count_after) << what;
		memdelete(machine);
	}
}

TEST_F(LogicActionsTest, AWalkOverManyItemsFitsIntoOneFrame) {
	constexpr int ITEMS = 20000;
	Array list;
	for (int i = 0; i < ITEMS; i++) {
		list.push_back(i);
	}
	// For Each normally sends Next, so its event is renamed to let both kinds use the same
	// transitions below.
	const std::pair<const char *, Settings> loops[] = {
			{"SCForEachAction", {{"next_event", "Again"}}}, {"SCRepeatAction", {{"times", ITEMS}}}};
	for (const auto &[kind, settings] : loops) {
		const Ref<Resource> add_one =
				make("SCSetVariableAction", {{"variable_name", "sum"}, {"operation", 1}, {"value", 1}});
		// Each item takes two changes of state, to Work and back, so about 40000 happen before the
		// checks. No run follows, so a loop that waited for a frame anywhere would leave sum short
		// and the machine outside of End.
		play_states(Array::make(state("Next", Array::make(make(kind, settings)),
										Array::make(transition("Again", "Work"), transition("Done", "End"))),
							state("Work", Array::make(add_one), Array::make(transition("FINISHED", "Next"))),
							state("End", Array())),
				{{"list", list}, {"sum", 0}});
		EXPECT_EQ(value("sum"), Variant(ITEMS)) << kind;
		EXPECT_EQ(machine->get("current_state").stringify(), "End") << kind;
	}
}

TEST_F(LogicActionsTest, AWalkInsideAStateIsOverBeforeTheState) {
	const Ref<Resource> work = state("Work", Array(), Array::make(transition("FINISHED", "Next")));
	// Work is an end state and yet has a way on by FINISHED. That transition has to win, or Around
	// would be over after the first round.
	work->set("is_end_state", true);
	const Ref<Resource> next =
			state("Next", Array::make(make("SCRepeatAction")), Array::make(transition("Again", "Work")));
	// The two ways out tell what happened: Early means that Around finished too soon, End that the
	// loop sent its Done. Next has no transition for Done, so the event passes out to Around.
	const Ref<Resource> around =
			state("Around", Array(), Array::make(transition("FINISHED", "Early"), transition("Done", "End")));
	around->set("sub_states", Array::make(next, work));
	play_states(Array::make(state("Start", Array(), Array::make(transition("FINISHED", "Around"))), around,
			state("Early", Array()), state("End", Array())));
	EXPECT_EQ(machine->get("current_state").stringify(), "End");
}
