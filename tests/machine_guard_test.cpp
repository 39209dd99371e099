// No design hangs or ends the game: circles end, and what is long but no circle comes to its end, however deep it lies.
#include "actor_stage.h"

#include <algorithm>
#include <chrono>
#include <cmath>

using namespace stage;

namespace {

// Builds designs that feed themselves and checks two sides: a real circle stops the machine with
// one error, and long work that is no circle reaches its end. Without a limit in the design, a
// machine is stopped at 50 states, which is why many counts here are 60, just above it.
class MachineGuardTest : public ActorStage {
protected:
	/// Enters by sending an event, which leads on from there.
	static Ref<Resource> sending(
			const char *p_name, const char *p_event, const char *p_next, const Settings &p_more = {}) {
		// The action sends the event as the state is entered, and the state's own transition takes
		// that event on to p_next. Two such states that name each other make an endless circle.
		// p_more sets further properties of the action, such as its reach.
		const Ref<Resource> action = make("SCSendEventAction", {{"event_name", p_event}});
		for (const auto &[name, value] : p_more) {
			action->set(name, value);
		}
		return state(p_name, Array::make(action), Array::make(transition(p_event, p_next)));
	}
	// Replaces the number of states after which the machine counts as going in a circle.
	static Ref<Resource> limited(const Ref<Resource> &p_design, int64_t p_limit) {
		return with(p_design, "loop_increment_limit", p_limit);
	}
	// Makes one state with a parallel region for each entry; an entry is the list of that region's
	// states.
	static Ref<Resource> beside(const Array &p_regions) {
		Array regions;
		for (const Variant &states : p_regions) {
			regions.push_back(make("SCMachineParallelState", {{"states", states}}));
		}
		return with(state("All", Array()), "parallel_states", regions);
	}
};

} // namespace

// ---- Circles ----

TEST_F(MachineGuardTest, StatesThatLeadInACircleStopTheMachine) {
	// Neither state has an action, so each finishes as it begins and leads to the other without
	// any event from outside.
	start(Array::make(state("A", Array(), Array::make(transition("FINISHED", "B"))),
			state("B", Array(), Array::make(transition("FINISHED", "A")))));
	EXPECT_FALSE(m->is_running());
	EXPECT_EQ(now(), "");
	// An assertion, as the lines below read the first error.
	ASSERT_EQ(errors.size(), 1u);
	EXPECT_NE(errors[0].find("Machine on Machine entered 50 states in one frame"), std::string::npos) << errors[0];
	EXPECT_NE(errors[0].find("The last was A."), std::string::npos) << errors[0];
	take_errors();
}

TEST_F(MachineGuardTest, ALongWayThroughStatesFitsOnTheStack) {
	// The inner state is an end state, so entering it finishes the outer one, which leads on. Each
	// move thus goes through two levels.
	const auto around = [&](const char *p_name, const char *p_inner, const char *p_next) {
		return with(state(p_name, Array(), Array::make(transition("FINISHED", p_next))), "sub_states",
				Array::make(with(state(p_inner, Array()), "is_end_state", true)));
	};
	const Ref<Resource> circle = design(Array::make(around("A", "In A", "B"), around("B", "In B", "A")));
	play_template(limited(circle, 20000));
	ASSERT_EQ(errors.size(), 1u);
	// The message names the full limit, which shows that 20000 states were entered without the
	// stack giving way first.
	EXPECT_NE(errors[0].find("entered 20000 states"), std::string::npos) << errors[0];
	take_errors();
}

TEST_F(MachineGuardTest, EventsThatLeadInACircleStopTheMachineWhateverTheLimitIs) {
	// The limit of a million isn't what ends this one: events that follow from events are bounded
	// apart from it.
	const Ref<Resource> circle = design(Array::make(sending("A", "go", "B"), sending("B", "back", "A")));
	play_template(limited(circle, 1000000));
	EXPECT_FALSE(machine->call("is_running").booleanize());
	EXPECT_EQ(take_errors(), 1u);
}

TEST_F(MachineGuardTest, EachEventFromOutsideIsAChainOfItsOwn) {
	start(Array::make(state("A", Array(), Array::make(transition("go", "B"))),
			state("B", Array(), Array::make(transition("go", "A")))));
	// Sixty events pass the default of 50, as each one sent from outside begins a new chain. No
	// frame goes by before the next 5000, and so many in one frame do stop the machine.
	for (int i = 0; i < 60; i++) {
		m->send_event("go");
	}
	EXPECT_TRUE(m->is_running());
	for (int i = 0; i < 5000; i++) {
		m->send_event("go");
	}
	EXPECT_FALSE(m->is_running());
	EXPECT_EQ(take_errors(), 1u);
}

TEST_F(MachineGuardTest, MovesThatDoNotFollowFromEachOtherAreNoCircle) {
	constexpr int MANY = 60;
	const Array finished = Array::make(transition("FINISHED", "End"));
	// Builds one state with 60 regions side by side. Each has a first state from p_first and an
	// end state, and the first leads to the end both on FINISHED and on "go".
	const auto regions = [&](const std::function<Ref<Resource>(int)> &p_first) {
		Array all;
		for (int i = 0; i < MANY; i++) {
			const Ref<Resource> first = p_first(i);
			// The number keeps the names apart, so that each region leads to its own end and not
			// to that of a neighbour.
			const std::string end = "End" + std::to_string(i);
			first->set("transitions", Array::make(transition("FINISHED", end.c_str()), transition("go", end.c_str())));
			all.push_back(Array::make(first, with(state(end.c_str(), Array::make(actor(""))), "is_end_state", true)));
		}
		return Array::make(beside(all));
	};
	// Counts the regions that have arrived, by the beginning of the active states' names.
	const auto ended = [&] {
		int64_t count = 0;
		for (const Variant &each : m->active_states()) {
			count += text(each).starts_with("End");
		}
		return count;
	};

	// Without actions the first states finish at once, so all 60 moves happen within the start.
	start(regions([&](int) { return state("At once", Array()); }));
	EXPECT_EQ(ended(), MANY) << "regions that finish as they begin";

	start(regions([&](int) {
		const Ref<Actor> one = actor("");
		one->on_update = [](SCMachineBase *m, int index) { m->finish(index); };
		return state("In a tick", Array::make(one));
	}));
	// Nothing may have ended yet; the actors finish only in their first update.
	EXPECT_EQ(ended(), 0);
	idle();
	EXPECT_EQ(ended(), MANY) << "regions that finish in one tick";

	// The actor doesn't finish by itself, so these states wait for the event.
	start(regions([&](int) { return state("By an event", Array::make(actor(""))); }));
	m->send_event("go");
	EXPECT_EQ(ended(), MANY) << "regions that one event leads on";

	start(Array::make(state("A", Array()), state("B", Array())));
	for (int i = 0; i < MANY; i++) {
		// Sixty calls in one frame exceed the limit of 50, but a script makes each of them, and
		// none follows from the one before.
		m->go_to(i % 2 ? "A" : "B");
	}
	EXPECT_TRUE(m->is_running()) << "a script that leads the machine about";

	// Sixty who are called answer one by one.
	const Ref<Resource> called =
			state("Called", Array::make(make("SCSendEventAction", {{"event_name", "here"}, {"reach", 2}})));
	// These sixty machines wait for "call". Each then enters Called, which sends "here" back to
	// all.
	const Ref<Resource> waiting = state("Waiting", Array(), Array::make(transition("call", "Called")));
	for (int i = 0; i < MANY; i++) {
		start(Array::make(waiting, called));
	}
	const Ref<Actor> counting = actor("counted");
	// "begin" enters Counting, which sends the call. The first "here" leads to Counted, and each
	// later one enters Counted again: one entry for Counting and 60 for the answers, 61 in all.
	start(Array::make(state("Calling", Array(), Array::make(transition("begin", "Counting"))),
			state("Counting", Array::make(counting, make("SCSendEventAction", {{"event_name", "call"}, {"reach", 2}})),
					Array::make(transition("here", "Counted"))),
			state("Counted", Array::make(counting), Array::make(transition("here", "Counted")))));
	told();
	m->send_event("begin");
	EXPECT_EQ(told("enter").size(), 1u + MANY) << "answers to one call";
}

TEST_F(MachineGuardTest, AFinishThatIsToldLaterInTheFrameStillBelongsToTheCircle) {
	// The finish is deferred, so it arrives after the entering is over but still in the same
	// frame. It must count on from there instead of beginning a new chain; with 50 as the limit
	// the state is entered 50 times, the start included.
	const Ref<Actor> later = actor("later", [](SCMachineBase *m, int index) { m->finisher(index).call_deferred(); });
	start(Array::make(state("A", Array::make(later), Array::make(transition("FINISHED", "A")))));
	idle();
	EXPECT_FALSE(m->is_running());
	EXPECT_EQ(told("enter").size(), 50u);
	EXPECT_EQ(take_errors(), 1u);
}

// ---- Many machines on one stack ----

TEST_F(MachineGuardTest, ARowOfMachinesIsNoCircleAndARingIsOne) {
	struct Case {
		const char *what;
		int machines;
		int64_t limit;
		bool is_ring;
		/// How many errors there are, and what the first one counts.
		size_t stopped;
		const char *entered;
	};
	// In both rings the machines together get a hundred times the limit of one: 50 gives 5000 and
	// 1000 gives 100000. The row enters 5000 states as well, but each machine only one, and it
	// must run through without an error.
	const Case cases[] = {
			{"a row of dominoes", 5000, 50, false, 0, ""},
			{"a ring", 100, 50, true, 1, "entered 5000 states"},
			{"a small ring that may go round for long", 5, 1000, true, 1, "entered 100000 states"},
	};
	for (const Case &each : cases) {
		SCOPED_TRACE(each.what);
		std::vector<SCMachineBase *> row;
		// All machines share one design, so the action finds out by the machine that calls it
		// which place in the row it has.
		std::map<const SCMachineBase *, size_t> places;
		const Ref<Actor> pushing = actor("", [&](SCMachineBase *m, int index) {
			m->finish(index);
			const size_t next = places[m] + 1;
			// The last machine of a row pushes nobody; in a ring the remainder leads back to the
			// first.
			if (next < row.size() || each.is_ring) {
				row[next % row.size()]->send_event("push");
			}
		});
		// Thousands of entries would only fill the log.
		pushing->log = nullptr;
		const Ref<Resource> stone =
				limited(design(Array::make(state("Stands", Array(), Array::make(transition("push", "Lies"))),
								state("Lies", Array::make(pushing), Array::make(transition("push", "Lies"))))),
						each.limit);
		for (int i = 0; i < each.machines; i++) {
			row.push_back(Object::cast_to<SCMachineBase>(play_template(stone)));
			places[row.back()] = (size_t)i;
		}
		row[0]->send_event("push");
		idle();
		const auto lies = [](SCMachineBase *m) { return text(m->get_current_state()) == "Lies"; };
		// A machine that was stopped has no state any more, so a ring has one fewer that lies.
		EXPECT_EQ((size_t)std::count_if(row.begin(), row.end(), lies), row.size() - each.stopped);
		ASSERT_EQ(errors.size(), each.stopped);
		if (each.stopped) {
			EXPECT_NE(errors[0].find(each.entered), std::string::npos) << errors[0];
		}
		take_errors();
		// The action refers to row and places, which end with this round, so the machines must go
		// before them.
		for (SCMachineBase *one : row) {
			memdelete(one);
		}
	}
}

TEST_F(MachineGuardTest, GuardsWhoAllRaiseTheAlarmStop) {
	const Settings to_all{{"reach", 2}};
	// Whoever is alarmed alarms everybody, himself included, and each alarm enters the state
	// again. All hundred must stop, each with its own error.
	const Ref<Resource> guard =
			design(Array::make(state("Patrols", Array(), Array::make(transition("alarm", "Alarmed"))),
					sending("Alarmed", "alarm", "Alarmed", to_all)));
	for (int i = 0; i < 100; i++) {
		play_template(guard);
	}
	machine->call("send_event", "alarm");
	idle();
	EXPECT_EQ(take_errors(), 100u);
}

TEST_F(MachineGuardTest, DeeplyNestedStatesMayGoAsFarAsTheirLimit) {
	Array inner = Array::make(sending("A", "go", "B"), sending("B", "back", "A"));
	// Wraps the circle in 15 outer states. The error must still name the whole limit of 2000, so
	// the depth may not end it early.
	for (int depth = 0; depth < 15; depth++) {
		inner = Array::make(with(state(("Around" + std::to_string(depth)).c_str(), Array()), "sub_states", inner));
	}
	play_template(limited(design(inner), 2000));
	ASSERT_EQ(errors.size(), 1u);
	EXPECT_NE(errors[0].find("entered 2000 states"), std::string::npos) << errors[0];
	take_errors();
}

// ---- Loops ----

TEST_F(MachineGuardTest, ARepeatGoesAsFarAsItShouldAndAnEndlessOneIsACircle) {
	constexpr int TIMES = 5000;
	const Ref<Resource> add_one =
			make("SCSetVariableAction", {{"variable_name", "sum"}, {"operation", 1}, {"value", 1}});
	const Ref<Resource> send_back = make("SCSendEventAction", {{"event_name", "Back"}});
	const Ref<Resource> repeat = make("SCRepeatAction", {{"times_variable", "times"}});
	// What stands below them must never begin, however deep it lies.
	const Ref<Actor> never = actor("never");
	// Next lets the repeat action choose: "Again" goes through Work and comes back, "Done" leads
	// to End. An action sends these events, so the actions after it in the same list must not
	// begin once the state has been left; the actor that stands there shows it.
	const auto play_ring = [&](const Variant &p_times, const Array &p_work) {
		play_states(Array::make(state("Next", Array::make(repeat, never),
										Array::make(transition("Again", "Work"), transition("Done", "End"))),
							state("Work", p_work, Array::make(transition("Back", "Next"))), state("End", Array())),
				{{"times", p_times}, {"sum", 0}});
	};
	// Each round adds one to sum, so 5000 rounds give 5000. That is far above the limit of 50, but
	// a repeat with an end is no circle.
	play_ring(TIMES, Array::make(add_one, send_back, never));
	EXPECT_EQ(value("sum"), Variant(TIMES)) << "events both ways";
	EXPECT_EQ(text(machine->get("current_state")), "End");
	EXPECT_EQ(told(), Log{});

	play_ring(INFINITY, Array::make(add_one, send_back));
	EXPECT_EQ(take_errors(), 1u) << "without an end";
	EXPECT_FALSE(machine->get("current_state").booleanize());

	// The way back waits for the next frame here. The circle rests between its rounds, so it may
	// go on without end, and two seconds are enough for over 100 rounds.
	play_ring(INFINITY, Array::make(add_one, make("SCNextFrameEventAction", {{"event_name", "Back"}})));
	run(2.0);
	EXPECT_GT((int64_t)value("sum"), 100) << "without an end, but with a rest";
}

// ---- Circles without states ----

TEST_F(MachineGuardTest, EventsThatAreSentBecauseOneWasSentComeToAnEnd) {
	// The action answers event_sent with an event, which itself emits event_sent. Two of them
	// answer each other's echoes as well as their own.
	const Ref<Resource> echo = make("SCEventOnSignalAction",
			{{"node_path", NodePath(".")}, {"signal_name", "event_sent"}, {"event_name", "echo"}});
	start(Array::make(state("S", Array::make(echo, echo->duplicate()))));
	m->send_event("call");
	const size_t echoes = heard().size();
	EXPECT_GT(echoes, 2u);
	// The next one is answered as well.
	m->send_event("call");
	// The same number again shows that the bound holds for each call and isn't used up by the
	// first.
	EXPECT_EQ(heard().size(), echoes);
}

TEST_F(MachineGuardTest, WatchersThatCannotAgreeGiveUp) {
	// With run_mode 1 the action goes on watching hp and clamps it again after each write.
	const auto clamp = [](const Variant &p_minimum, const Variant &p_maximum) {
		return make("SCClampAction",
				{{"variable_name", "hp"}, {"minimum", p_minimum}, {"maximum", p_maximum}, {"run_mode", 1}});
	};
	const auto turn_round = [] {
		// The answer to a question about hp is stored in hp itself, so every answer changes the
		// question.
		const Ref<Resource> is_off = make("SCVariableCondition", {{"variable_name", "hp"}, {"value", 0}});
		return make("SCCheckAction", {{"condition", is_off}, {"store_in", "hp"}, {"run_mode", 1}});
	};
	const std::pair<const char *, Array> cases[] = {
			{"three ranges that have nothing in common", Array::make(clamp(0, 1), clamp(2, 3), clamp(4, 5))},
			{"ends that are no numbers", Array::make(clamp(0, NAN), clamp(1, NAN))},
			{"checks that turn it round", Array::make(turn_round(), turn_round())},
	};
	for (const auto &[what, watchers] : cases) {
		play_states(Array::make(state("S", watchers)), {{"hp", 10.0}});
		const auto begin = std::chrono::steady_clock::now();
		set_value("hp", 20.0);
		// Neither the final value nor the number of errors is laid down, only that the write
		// returns in time.
		EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(1)) << what;
	}
	take_errors();
}

// ---- Rows without states ----

TEST_F(MachineGuardTest, ManyWritesAndLongRowsEndInTheRightAnswer) {
	// Puts together an action that keeps checking a variable: p_test completes the condition, and
	// p_then says what follows, an event to send or a variable to store the answer in.
	const auto asks = [](const char *p_variable, const Settings &p_test, const Settings &p_then) {
		Settings condition = {{"variable_name", p_variable}};
		condition.insert(condition.end(), p_test.begin(), p_test.end());
		Settings check = {{"condition", make("SCVariableCondition", condition)}, {"run_mode", 1}};
		check.insert(check.end(), p_then.begin(), p_then.end());
		return make("SCCheckAction", check);
	};
	const Settings is_true = {{"test", 6}};

	const Ref<Actor> counts = actor("counts");
	// All 2000 writes happen while the state is being entered. The check stands before this actor
	// and so watches already; it must see the final 2000, however many writes lie between.
	counts->on_enter = [&](SCMachineBase *, int) {
		for (int i = 1; i <= 2000; i++) {
			set_value("count", i);
		}
	};
	play_states(Array::make(state("Waits", Array::make(asks("go", is_true, {{"true_event", "go"}})),
									Array::make(transition("go", "Counts"))),
						state("Counts",
								Array::make(asks("count", {{"test", 3}, {"value", 2000}}, {{"true_event", "full"}}),
										counts),
								Array::make(transition("full", "Full"))),
						state("Full", Array())),
			{{"go", false}, {"count", 0}});
	set_value("go", true);
	idle();
	EXPECT_EQ(text(machine->get("current_state")), "Full") << "the last of many writes";

	// Machine i watches "lamp i" and stores the answer in "lamp i+1". The variables are global, so
	// the next machine sees it: lighting lamp 0 must reach lamp 700 through all the machines.
	constexpr int MACHINES = 700;
	std::vector<Node *> row;
	for (int i = 0; i < MACHINES; i++) {
		const std::string here = "lamp " + std::to_string(i), next = "lamp " + std::to_string(i + 1);
		const Settings global = {{"is_global", true}};
		row.push_back(play_template(
				design(Array::make(state("S", Array::make(asks(here.c_str(), is_true, {{"store_in", next.c_str()}})))),
						Array::make(variable(here.c_str(), false, global), variable(next.c_str(), false, global)))));
	}
	row[0]->call("set_value", "lamp 0", true);
	idle();
	EXPECT_TRUE(row.back()->call("get_value", ("lamp " + std::to_string(MACHINES)).c_str())) << "each lights the next";

	int told = 0;
	for (int i = 0; i < MACHINES; i++) {
		// Nothing in the states listens for "pass"; the signal alone hands it on, so the row runs
		// without a state being entered.
		row[i]->connect("event_sent", doing([&, i] {
			told++;
			if (i + 1 < MACHINES) {
				row[i + 1]->call("send_event", "pass");
			}
		}));
	}
	row[0]->call("send_event", "pass");
	idle();
	EXPECT_EQ(told, MACHINES) << "each passes the event on";
}
