// The actions that lead a machine on, with time, by name, by chance or a frame later, and those that tell what happened.
#include "kind_stage.h"

#include <godot_cpp/classes/node2d.hpp>

#include <cmath>
#include <functional>

using namespace stage;

namespace {
// Builds small state machines around the actions under test, lets frames or events go by, and
// compares the variables, the current state and the collected events and messages with what is
// expected. play() takes a bare list of actions, play_states() whole states with transitions. The
// fixture keeps the machine in machine, which where() and value() ask, so loops that play one per
// case mostly delete it before the next. heard() gives out the events since its last call, so
// reading it also empties it. The tests at the end ask actions for their complaints, their
// summaries and the names they write and send.
enum Test { LESS = 4 };

class FlowActionsTest : public KindStage {
protected:
	// Gives the state as text to compare with a plain name. Within sub-states it is the inner one,
	// as GoToStateLeadsToTheNamedStateOnly expects Inner and not Outer.
	String where() { return machine->get("current_state").stringify(); }
};
} // namespace

// ---- Timer ----

TEST_F(FlowActionsTest, TimerCountsItsVariable) {
	struct Case {
		const char *what;
		Settings settings;
		// Its type matters as much as its value: 3 makes the timer show whole seconds, while 3.0
		// lets it show fractions.
		Variant before;
		double seconds;
		Variant after;
		Words heard;
	};
	const Settings up = {{"count_up", true}};
	const Settings on = {{"restart_each_time", false}};
	const Settings up_to_5 = {{"count_up", true}, {"seconds", 5.0}};
	// Counting up, zero seconds means no end, whereas a countdown from zero is over at once.
	const Settings up_for_good = {{"count_up", true}, {"seconds", 0.0}};
	const Settings up_and_on = {{"count_up", true}, {"restart_each_time", false}, {"seconds", 5.0}};
	const Words over = {"TimeUp"};
	// The timer's own seconds are 10 unless set. Counting down, 9.5 left shows as 10, since a
	// begun second counts whole; counting up, 2.5 shows as 2. A hair is forgiven both ways:
	// 9.00005 left shows as 9, and 2.99995 gone shows as 3. The last case starts at 7.0, past its
	// end, and is brought back to 5.0 with a TimeUp.
	const Case cases[] = {
			{"down from its seconds", {}, 3.0, 0.5, 9.5, {}},
			{"down to nothing", {}, 3.0, 11, 0.0, over},
			{"down from nothing", {{"seconds", 0.0}}, 3.0, 0.5, 0.0, over},
			{"whole seconds that have begun", {}, 3, 0.5, 10, {}},
			{"a hair over a whole second", {}, 3, 0.99995, 9, {}},
			{"up", up, 3.0, 2.5, 2.5, {}},
			{"whole seconds that are over", up, 3, 2.5, 2, {}},
			{"a hair less than a whole second", up, 3, 2.99995, 3, {}},
			{"up to its seconds", up_to_5, 3.0, 6, 5.0, over},
			{"up without end", up_for_good, 3.0, 1000, 1000.0, {}},
			{"on from what is left", on, 4.5, 1, 3.5, {}},
			{"afresh when nothing is left", on, 0.0, 1, 9.0, {}},
			{"on from what was counted", up_and_on, 7.0, 1, 5.0, over},
	};
	for (const Case &each : cases) {
		Settings settings = each.settings;
		settings.emplace_back("variable_name", "time");
		play(Array::make(make("SCTimerAction", settings)), {{"time", each.before}});
		idle(each.seconds);
		// One more frame in which no time passes: the clock must stand still, and a second TimeUp
		// would show in heard() below.
		idle(0);
		expect_same(value("time"), each.after, each.what);
		EXPECT_EQ(heard(), each.heard) << each.what;
		memdelete(machine);
	}
}

TEST_F(FlowActionsTest, TimerGoesOnFromWhatOthersWrite) {
	play(Array::make(make("SCTimerAction")));
	idle(1);
	// Two seconds off its own 10 would leave 8.0, so 29.0 shows that the timer went on from here.
	set_value("time left", 30);
	idle(1);
	expect_same(value("time left"), 29.0, "written by somebody else");
}

// A quiz against the clock: each answer leads to the next question.
TEST_F(FlowActionsTest, AClockGoesOnHoweverOftenItsStateIsLeft) {
	const struct {
		const char *what;
		bool count_up;
		Variant before, after;
	} cases[] = {{"down in whole seconds", false, 30, 27}, {"down", false, 30.0, 27.0},
			{"up in whole seconds", true, 0, 3}, {"up", true, 0.0, 3.0}};
	for (const auto &[what, count_up, before, after] : cases) {
		// One round's 0.3 s is too little to show in whole seconds: 29.7 still reads 30, and 0.3
		// still reads 0. With nothing but the variable to go on from, those cases would stay where
		// they began, so the part of a second has to outlast leaving the state.
		const Ref<Resource> timer = make("SCTimerAction",
				{{"variable_name", "time"}, {"seconds", 30.0}, {"restart_each_time", false}, {"count_up", count_up}});
		play_states(Array::make(state("Question", Array::make(timer), Array::make(transition("answer", "Right"))),
							state("Right", Array(), Array::make(transition("next", "Question")))),
				{{"time", before}});
		for (int answers = 0; answers < 10; answers++) {
			idle(0.3);
			// Leaves Question and comes back with no frame in between, so ten rounds of 0.3 s make
			// 3 s on the clock.
			for (const char *event : {"answer", "next"}) {
				machine->call("send_event", event);
			}
		}
		expect_same(value("time"), after, what);
		memdelete(machine);
	}
}

// What was left of a second is gone once somebody sets the clock, be it to what it shows, or the machine begins again.
TEST_F(FlowActionsTest, AClockThatIsSetAnewCountsWholeSeconds) {
	// The functions look up machine when they are called, not when they are made, so they reach
	// the one played in the current round.
	const struct {
		const char *what;
		std::function<void()> set;
	} cases[] = {{"by somebody else", [this] { set_value("time", 3); }},
			{"by beginning again", [this] { machine->call("start"); }}};
	for (const auto &[what, set] : cases) {
		const Ref<Resource> timer =
				make("SCTimerAction", {{"variable_name", "time"}, {"seconds", 3.0}, {"restart_each_time", false}});
		play_states(Array::make(state("Tick", Array::make(timer), Array::make(transition("pause", "Paused"))),
							state("Paused", Array(), Array::make(transition("go on", "Tick")))),
				{{"time", 3}});
		// Leaves 2.2 s, which reads 3. Writing a 3 now changes nothing that can be seen, yet it
		// must drop the 0.8 s already used.
		idle(0.8);
		machine->call("send_event", "pause");
		set();
		machine->call("send_event", "go on");
		// From a fresh 3 this leaves 2.2, which reads 3; with the old remainder it would be 1.4
		// and read 2.
		idle(0.8);
		expect_same(value("time"), 3, what);
		memdelete(machine);
	}
}

TEST_F(FlowActionsTest, TimersWithoutAVariableDoNotDisturbEachOther) {
	const auto timer = [](double p_seconds, const char *p_event) {
		return make("SCTimerAction", {{"variable_name", ""}, {"seconds", p_seconds}, {"finished_event", p_event}});
	};
	play(Array::make(timer(2, "short"), timer(4, "long")));
	// The checks fall at 1.5, 2.5, 3.5 and 4.5 s, half a second clear of the ends at 2 and 4.
	idle(1.5);
	EXPECT_EQ(heard(), Words{});
	idle(1);
	EXPECT_EQ(heard(), Words{"short"});
	idle(1);
	EXPECT_EQ(heard(), Words{});
	idle(1);
	EXPECT_EQ(heard(), Words{"long"});
}

TEST_F(FlowActionsTest, TimersThatShareSomethingAreNamed) {
	const auto timer = [](const Settings &p_settings) { return Array::make(make("SCTimerAction", p_settings)); };
	struct Case {
		const char *what;
		Settings level, power_up;
		// The name the warning must give, or null for no warning. In the first case the two share
		// both variable and event, and the variable is what gets named.
		const char *shared;
	};
	// The stopwatch has the same TimeUp as the other timer, yet brings no warning: with zero
	// seconds it has no end at which to send it.
	const Case cases[] = {
			{"as they come", {}, {{"seconds", 2.0}}, "time left"},
			{"one event", {{"variable_name", "level"}}, {{"seconds", 2.0}}, "TimeUp"},
			{"a stopwatch that sends nothing", {{"variable_name", "level"}, {"count_up", true}, {"seconds", 0.0}},
					{{"seconds", 2.0}}, nullptr},
			{"names of their own", {{"variable_name", "level"}, {"finished_event", "LevelUp"}}, {{"seconds", 2.0}},
					nullptr},
	};
	for (const Case &each : cases) {
		for (const bool in_regions : {false, true}) {
			warnings.clear();
			const Ref<Resource> inner = state("Strong", timer(each.power_up));
			// With regions the level timer sits in the state Clock instead, so the outer state
			// gets none, or a third timer would join in.
			const Ref<Resource> outer = state("Level", in_regions ? Array() : timer(each.level));
			if (in_regions) {
				outer->set("parallel_states",
						Array::make(make("SCMachineParallelState",
											{{"states", Array::make(state("Clock", timer(each.level)))}}),
								make("SCMachineParallelState", {{"states", Array::make(inner)}})));
			} else {
				outer->set("sub_states", Array::make(inner));
			}
			play_states(Array::make(outer), {}, add("Hero"));
			run(0.1);
			const Words expected = each.shared
					? Words{"Timer on Machine: another Timer runs at the same time and has " +
							  std::string(each.shared) +
							  ", too, so one ends the other. Give each a Variable Name and a Finished Event of its "
							  "own."}
					: Words{};
			EXPECT_EQ(warnings, expected) << each.what << in_regions;
			// Frees Hero and with it the machine, its child; deleting the machine alone would
			// leave a Hero behind after each round.
			memdelete(machine->get_parent());
		}
	}
}

// ---- Go To State ----

TEST_F(FlowActionsTest, GoToStateLeadsToTheNamedStateOnly) {
	// Other is the one name that moves the machine. An empty name, the state it is in and the
	// state around that one leave it in Inner with one warning.
	struct Case {
		const char *name;
		const char *leads_to;
		size_t warnings;
	};
	// There is a state without a name, which nobody can mean.
	for (const Case &each :
			{Case{"Other", "Other", 0}, {"", "Inner", 1}, {"Inner", "Inner", 1}, {"Outer", "Inner", 1}}) {
		warnings.clear();
		const Ref<Resource> inner = state("Inner", Array::make(make("SCGoToStateAction", {{"state_name", each.name}})));
		const Ref<Resource> outer = state("Outer", Array());
		outer->set("sub_states", Array::make(inner));
		play_states(Array::make(outer, state("Other", Array()), state("", Array())));
		EXPECT_EQ(where(), each.leads_to) << each.name;
		EXPECT_EQ(warnings.size(), each.warnings) << each.name;
		memdelete(machine);
	}
}

// ---- Set Variable ----

TEST_F(FlowActionsTest, AWholeNumberStaysWholeWhenAFileHasLeftOutItsOne) {
	// As it comes back: the file says nothing of a 1, since it equals the 1.0 that the setting begins with.
	const Ref<Resource> set = make("SCSetVariableAction", {{"variable_name", "n"}, {"value", 1.0}});
	// The same action serves both: the kind of number the variable already holds decides, so 0
	// becomes 1 and 0.0 becomes 1.0.
	for (const auto &[before, after] : {std::pair<Variant, Variant>{0, 1}, {0.0, 1.0}}) {
		play(Array::make(set), {{"n", before}});
		expect_same(value("n"), after, "one");
		memdelete(machine);
	}
}

// ---- Next Frame Event ----

TEST_F(FlowActionsTest, NextFrameEventWaitsForTheNextFrameOfItsKind) {
	const Ref<Resource> next = make("SCNextFrameEventAction");
	play_states(Array::make(
			state("Passing", Array::make(next), Array::make(transition("FINISHED", "Done"))), state("Done", Array())));
	// The first idle frame after entering must not send the event yet; it comes with the second,
	// and the physics frame in between doesn't count.
	idle();
	EXPECT_EQ(where(), "Passing");
	physics();
	EXPECT_EQ(where(), "Passing");
	idle();
	EXPECT_EQ(where(), "Done");
	EXPECT_EQ(heard(), Words{"FINISHED"});
}

// ---- Random Event ----

TEST_F(FlowActionsTest, RandomEventPicksByWeight) {
	struct Case {
		const char *what;
		Array weights;
		double share;
	};
	// A missing weight counts as 1, so 3 against 1 gives 0.75, and a surplus one is ignored, so 1
	// against 4 gives 0.2. Weights below zero and NaN count as nothing. An endless weight wins
	// outright, and where nothing weighs or both are endless, the chances are even.
	const Case cases[] = {
			{"no weights", Array(), 0.5},
			{"one for the first", Array::make(3.0), 0.75},
			{"one too many", Array::make(1.0, 4.0, 100.0), 0.2},
			{"nothing weighs", Array::make(0.0, 0.0), 0.5},
			{"below nothing", Array::make(-1.0, 1.0), 0},
			{"no number", Array::make(std::nan(""), 1.0), 0},
			{"without end", Array::make(1.0, INFINITY), 0},
			{"both without end", Array::make(INFINITY, INFINITY), 0.5},
	};
	constexpr int TRIES = 400;
	for (const Case &each : cases) {
		const Ref<Resource> random =
				make("SCRandomEventAction", {{"events", Array::make("a", "b")}, {"weights", each.weights}});
		play_states(Array::make(state("Rolling", Array::make(random), Array::make(transition("again", "Rolling")))));
		// Throws away the pick made on first entering Rolling, which would make one more than
		// TRIES.
		heard();
		for (int i = 0; i < TRIES; i++) {
			machine->call("send_event", "again");
		}
		const Words all = heard();
		const auto count = [&](const char *p_event) { return std::count(all.begin(), all.end(), p_event); };
		// A share of 0 must hold exactly. Elsewhere chance gets 0.08 of room: over 400 tries the
		// standard deviation is at most 0.025.
		EXPECT_NEAR(count("a") / (double)TRIES, each.share, each.share == std::round(each.share) ? 0 : 0.08)
				<< each.what;
		EXPECT_EQ(count("a") + count("b"), TRIES) << each.what;
		memdelete(machine);
	}
}

// ---- Get Event Data ----

TEST_F(FlowActionsTest, GetEventDataReadsWhatTheEventCarried) {
	Node *gone = memnew(Node);
	// Taken while the node lives, so that the Variant still refers to it once it is freed.
	const Variant freed = gone;
	memdelete(gone);
	struct Case {
		const char *what;
		const char *event;
		Variant carried;
		Variant stored;
		Words heard;
	};
	// An empty event name reads whichever event led into the state. heard() shows carried data
	// behind the name, as in hit: 5. Where there is nothing to read, -1 is stored and none is
	// sent.
	const Case cases[] = {
			{"whatever came", "", 5, 5, {"hit: 5"}},
			{"the event by name", "hit", "hard", "hard", {"hit: hard"}},
			{"another event", "miss", 5, -1, {"hit: 5", "none"}},
			{"an event that carried nothing", "", Variant(), -1, {"hit", "none"}},
			{"a node that was freed", "", freed, -1,
					{"hit: " + std::string(freed.stringify().utf8().get_data()), "none"}},
	};
	for (const Case &each : cases) {
		const Ref<Resource> get = make("SCGetEventDataAction",
				{{"event_name", each.event}, {"store_in", "damage"}, {"if_it_carried_nothing", -1},
						{"nothing_event", "none"}});
		play_states(Array::make(state("Waiting", Array(), Array::make(transition("hit", "Reading"))),
							state("Reading", Array::make(get))),
				{{"damage", 0}});
		machine->call("send_event", "hit", each.carried);
		expect_same(value("damage"), each.stored, each.what);
		EXPECT_EQ(heard(), each.heard) << each.what;
		memdelete(machine);
	}
}

TEST_F(FlowActionsTest, GetEventDataKeepsItsOwnList) {
	const Ref<Resource> get =
			make("SCGetEventDataAction", {{"store_in", "list"}, {"if_it_carried_nothing", Array::make(1)}});
	play(Array::make(get));
	// Godot's arrays are shared by reference, so this changes the very list in the variable. Had
	// the action stored its setting without copying, the 2 would turn up there too.
	Array(value("list")).push_back(2);
	EXPECT_EQ(get->get("if_it_carried_nothing"), Variant(Array::make(1)));
}

TEST_F(FlowActionsTest, GetEventDataKnowsTheSender) {
	Node *soldier = add("Soldier");
	Node *other = add("Other");
	Node *target = add("Target");
	// Plays a machine under p_from that sends the event to the target. The sender to be stored is
	// p_from, not that machine.
	const auto shoot = [&](Node *p_from, const char *p_event) {
		play(Array::make(make("SCSendEventAction",
					 {{"event_name", p_event}, {"reach", 3}, {"to_node_path", target->get_path()}})),
				{}, p_from);
	};
	const auto get = [](const char *p_event, const char *p_store_in) {
		return make("SCGetEventDataAction",
				{{"event_name", p_event}, {"store_sender_in", p_store_in}, {"wait_for_previous", true}});
	};
	// The wait lets all three shots arrive before anything is read. The hit that led here must
	// then be told from the later one by Other, and the near miss, which led nowhere, must still
	// be known by its sender.
	const Array reading = Array::make(make("SCWaitAction", {{"seconds", 0.1}}), get("", "by"), get("hit", "hit_by"),
			get("near miss", "missed_by"), get("unheard of", "nobody"));
	// Kept in hurt, because shoot() plays further machines and held() has to ask this one.
	Node *hurt = play_states(Array::make(state("Waiting", Array(), Array::make(transition("hit", "Reading"))),
									 state("Reading", reading)),
			{{"nobody", 1}}, target);
	shoot(soldier, "near miss");
	shoot(soldier, "hit");
	// This one comes too late to have led anywhere.
	shoot(other, "hit");
	run(0.2);
	const auto held = [&](const char *p_variable) { return Variant(hurt->call("get_value", p_variable)); };
	EXPECT_EQ(held("by"), Variant(soldier));
	EXPECT_EQ(held("hit_by"), Variant(soldier));
	EXPECT_EQ(held("missed_by"), Variant(soldier));
	// It began at 1, so a false value shows that it was written over although its event had not
	// come.
	EXPECT_FALSE(held("nobody").booleanize());
}

TEST_F(FlowActionsTest, GetEventDataKnowsItsEventWhateverItsFirstWritingLeadsTo) {
	// A node isn't a number, so it counts as 0.
	const Ref<Resource> somebody =
			make("SCCompareCondition", {{"first_variable", "by"}, {"test", LESS}, {"second", 1.0}});
	// by begins at 1, which isn't less than 1, so flee is sent once the sender is written there
	// and counts as 0.
	const Ref<Resource> check =
			make("SCCheckAction", {{"condition", somebody}, {"true_event", "flee"}, {"run_mode", EVERY_FRAME}});
	const Ref<Resource> get = make("SCGetEventDataAction", {{"store_in", "damage"}, {"store_sender_in", "by"}});
	const Ref<Resource> hit = make("SCSendEventAction", {{"event_name", "hit"}, {"data", 5}});
	// No frame is run here: starting the machine alone must lead through hit to Reading and
	// through flee to Fleeing.
	play_states(Array::make(state("Waiting", Array::make(hit), Array::make(transition("hit", "Reading"))),
						state("Reading", Array::make(check, get), Array::make(transition("flee", "Fleeing"))),
						state("Fleeing", Array())),
			{{"by", 1}, {"damage", 0}});
	EXPECT_EQ(where(), "Fleeing");
	// Although flee has come since and Reading was left, the 5 that hit carried must be what is
	// stored.
	expect_same(value("damage"), 5, "damage");
}

// ---- Print ----

TEST_F(FlowActionsTest, PrintFillsInAndShouts) {
	// Nothing is called what, so that name stays in its braces while the others are filled in.
	const Settings line = {{"text", "{target} is in {state} with {score} {what}"}};
	const Words filled = {"Hero is in Playing with 3 {what}"};
	Node *hero = add("Hero");
	for (int level = 0; level < 4; level++) {
		printed.clear();
		warnings.clear();
		errors.clear();
		Settings settings = line;
		settings.emplace_back("level", level);
		play(Array::make(make("SCPrintAction", settings)), {{"score", 3}}, hero);
		run(0.1);
		const Words nothing;
		EXPECT_EQ(printed, level == 0 || level == 3 ? filled : nothing) << level;
		EXPECT_EQ(warnings, level == 1 ? filled : nothing) << level;
		// Empties errors while reading them, so the error asked for here isn't left over.
		EXPECT_EQ(std::exchange(errors, {}), level == 2 ? filled : nothing) << level;
	}
	printed.clear();
	play(Array::make(make("SCPrintAction", {{"run_mode", EVERY_FRAME}})));
	idle();
	idle();
	// Once on entering the state and once for each of the two frames.
	EXPECT_EQ(printed, (Words{"Hello", "Hello", "Hello"}));
}

// ---- In the editor ----

TEST_F(FlowActionsTest, SayWhatTheyLack) {
	expect_complaints({
			{"SCTimerAction", {{"variable_name", ""}, {"seconds", 0.01}}, "Timer on Machine has no Variable Name"},
			{"SCGoToStateAction", {}, "Go To State on Machine: there is no state called (none picked), so"},
			{"SCGoToStateAction", {{"state_name", "Nowhere"}},
					"Go To State on Machine: there is no state called Nowhere"},
			{"SCGoToStateAction", {{"state_name", "Trying"}},
					"Go To State on Machine: the machine is already in Trying"},
			{"SCNextFrameEventAction", {{"event_name", ""}}, "Next Frame on Machine has no Event Name"},
			{"SCRandomEventAction", {}, "Random Event on Machine has no events listed"},
			{"SCRandomEventAction", {{"events", Array::make("")}}, "Random Event on Machine picked a row of Events"},
	});
}

TEST_F(FlowActionsTest, SayWhatTheyDo) {
	const Variant events = Array::make("a", "", "c");
	// The third event has no weight and counts as 1. Of 8 in all, 3, 4 and 1 make 37.5, 50 and
	// 12.5 percent, shown as 38, 50 and 13, so the figures can add up to 101.
	expect_summaries({
			{"SCTimerAction", {}, "Count time left down from 10 s"},
			{"SCTimerAction", {{"count_up", true}}, "Count time left up to 10 s"},
			{"SCTimerAction", {{"count_up", true}, {"seconds", 0.0}}, "Count time left up"},
			{"SCGoToStateAction", {{"state_name", "Open"}}, "Go to Open"},
			{"SCNextFrameEventAction", {}, "Next frame, send FINISHED"},
			{"SCRandomEventAction", {}, "Pick the events to send at random"},
			{"SCRandomEventAction", {{"events", Array::make("a")}}, "Send a"},
			{"SCRandomEventAction", {{"events", events}}, "Send a, (pick one) or c at random"},
			{"SCRandomEventAction", {{"events", events}, {"weights", Array::make(3.0, 4.0)}},
					"Send a (38%), (pick one) (50%) or c (13%) at random"},
			{"SCGetEventDataAction", {{"store_in", "damage"}}, "damage = what the event carried"},
			{"SCGetEventDataAction", {{"store_in", "damage"}, {"event_name", "hit"}, {"store_sender_in", "by"}},
					"damage = what hit carried, by = who sent it"},
			{"SCGetEventDataAction", {{"store_sender_in", "by"}}, "by = who sent the event"},
			{"SCPrintAction", {}, "Print \"Hello\""},
			{"SCPrintAction", {{"level", 2}}, "Error: \"Hello\""},
	});
}

TEST_F(FlowActionsTest, SayWhatTheyWriteAndSend) {
	const Ref<Resource> timer = make("SCTimerAction");
	EXPECT_EQ(timer->call("variables_written"), Variant(PackedStringArray({"time left"})));
	EXPECT_EQ(timer->call("variables_read"), Variant(PackedStringArray()));
	const Ref<Resource> get = make("SCGetEventDataAction",
			{{"event_name", "hit"}, {"store_in", "damage"}, {"store_sender_in", "by"}, {"nothing_event", "none"}});
	EXPECT_EQ(get->call("variables_written"), Variant(PackedStringArray({"damage", "by"})));
	EXPECT_EQ(get->call("events_sent"), Variant(PackedStringArray({"none"}))) << "the event it reads isn't sent";
}
