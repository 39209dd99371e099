// What a running machine does with the actions of a state: entering, waiting, ticks, finishing, timers and time.
#include "actor_stage.h"
#include "script_stage.hpp"

#include "sc_condition.h"

#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/classes/tween.hpp>

using namespace stage;

namespace {
// Plays states of actors frame by frame and checks when the machine enters, ticks, finishes and
// leaves them. An actor's reactions call back into the machine, to finish an action, set a timer
// or rest, and the tests compare the order of the log, the current state and the time in it. Most
// of the tests empty the log with told() before the part that they measure. Where a test plays
// several cases, it deletes the machine after each, so that none is left ticking beside the next.
// One script and one condition class show that the machine also works with types other than the
// actors.
class MachineStepTest : public ActorStage {};
} // namespace

// ---- Order ----

TEST_F(MachineStepTest, ActionsThatWaitStartOneAfterTheOther) {
	const Ref<Actor> first = actor("first");
	const Ref<Actor> off = actor("off");
	off->disabled = true;
	const Ref<Actor> second = quick_actor("second");
	const Ref<Actor> third = actor("third");
	const Ref<Actor> beside = actor("beside");
	// Empty and disabled entries keep their index but hold nobody up: "second" at index 3 waits
	// for "first" at 0. "beside" doesn't wait and starts at once.
	second->wait_for_previous = third->wait_for_previous = true;
	start(Array::make(state("S", Array::make(first, Variant(), off, second, third, beside))));
	EXPECT_EQ(told(), (Log{"first enter", "beside enter"}));
	first->on_update = [](SCMachineBase *m, int index) { m->finish(index); };
	idle();
	// One finish carries the whole chain on in the same frame. "second" finishes as it is entered,
	// which lets "third" in before "beside" gets its update.
	EXPECT_EQ(told(), (Log{"first update", "second enter", "third enter", "beside update"}));
	EXPECT_TRUE(m->is_finished(3));
	// An index outside of the list is simply not finished.
	EXPECT_FALSE(m->is_finished(-1));
	EXPECT_FALSE(m->is_finished(9));
	idle();
	EXPECT_EQ(told(), (Log{"third update", "beside update"}));
}

TEST_F(MachineStepTest, AWaitingActionOfTheOtherKindOfFrameStartsInItsOwn) {
	const Ref<Actor> first = actor("first");
	first->physics = true;
	first->on_update = [](SCMachineBase *m, int index) { m->finish(index); };
	const Ref<Actor> second = actor("second");
	second->wait_for_previous = true;
	start(Array::make(state("S", Array::make(first, second))));
	told();
	// An idle frame alone does nothing here: "first" ticks in physics only, and "second" is still
	// waiting for it.
	idle();
	EXPECT_EQ(told(), Log{});
	// run() plays both kinds of frames, so "first" can finish and "second" can start.
	run(FRAME);
	EXPECT_EQ(told(), (Log{"first update", "second enter"}));
}

// ---- Ticks ----

TEST_F(MachineStepTest, OnlyActionsThatWantATickGetOne) {
	struct Case {
		const char *what;
		bool ticks, finishes, goes_on;
		size_t updates;
	};
	const Case cases[] = {
			{"working", true, false, false, 3},
			{"needs no tick", false, false, false, 0},
			{"finished", true, true, false, 0},
			{"finished and goes on", true, true, true, 3},
	};
	for (const Case &each : cases) {
		// A quick actor finishes as it is entered, so whether it ticks at all depends on goes_on.
		const Ref<Actor> one = each.finishes ? quick_actor("one") : actor("one");
		one->ticks = each.ticks;
		one->goes_on = each.goes_on;
		start(Array::make(state("S", Array::make(one))));
		run(3 * FRAME);
		EXPECT_EQ(told("update").size(), each.updates) << each.what;
		// When no action wants a tick, the machine gives up processing as a whole and costs
		// nothing per frame.
		EXPECT_EQ(m->is_processing(), each.updates > 0) << each.what;
		EXPECT_FALSE(m->is_physics_processing());
		memdelete(machine);
	}
}

TEST_F(MachineStepTest, AnIntervalGathersTimeAndStartsAfresh) {
	const Ref<Actor> seldom = actor("seldom");
	seldom->update_interval = 0.25;
	start(Array::make(state("S", Array::make(seldom))));
	told();
	for (int i = 0; i < 2; i++) {
		// 0.125 is short of the interval of 0.25; with 0.1875 more it makes 0.3125 and the update
		// comes. Were the 0.0625 too much carried over, the second round would see 0.375. These
		// numbers are exact in binary, so the test can compare them with ==.
		idle(0.125);
		EXPECT_EQ(told(), Log{});
		idle(0.1875);
		EXPECT_EQ(told(), Log{"seldom update"});
		// What is over the interval is part of this update and not of the next.
		EXPECT_EQ(seldom->delta, 0.3125);
	}
}

TEST_F(MachineStepTest, AMachineSetToPhysicsTicksThereOnly) {
	start(Array::make(state("S", Array::make(actor("one")))));
	// The switch is made while the machine is running and has to take effect at once.
	machine->set("physics_tick", true);
	told();
	idle();
	EXPECT_EQ(told(), Log{});
	physics();
	EXPECT_EQ(told(), Log{"one update"});
}

TEST_F(MachineStepTest, TimeGoesOnWhileNothingTicks) {
	const Ref<Actor> one = actor("one");
	one->on_update = [](SCMachineBase *m, int index) { m->finish(index); };
	start(Array::make(state("S", Array::make(one))));
	run(1.0);
	// The action has finished and no frame reaches the machine, so the time in the state can't be
	// a sum of ticks.
	EXPECT_FALSE(m->is_processing());
	EXPECT_NEAR(m->state_time(), 1.0, 0.05);
	m->set_paused(true);
	run(1.0);
	EXPECT_NEAR(m->state_time(), 1.0, 0.05);
	m->set_paused(false);
	// The pause of the tree has to hold the clock just as the machine's own pause did, though the
	// machine isn't told to pause.
	tree->set_pause(true);
	run(1.0);
	EXPECT_NEAR(m->state_time(), 1.0, 0.05);
	tree->set_pause(false);
	run(1.0);
	EXPECT_NEAR(m->state_time(), 2.0, 0.1);
}

TEST_F(MachineStepTest, MemoryLastsAsLongAsTheRun) {
	const Ref<Actor> one = actor("one");
	int calls = 0;
	one->on_enter = one->on_update = [&](SCMachineBase *m, int index) {
		// A Dictionary shares its content when it is copied, so writing to this one changes the
		// machine's memory for the action.
		Dictionary memory = m->slot(index);
		memory["calls"] = (int)memory.get("calls", 0) + 1;
		calls = memory["calls"];
	};
	start(Array::make(state("S", Array::make(one), Array::make(transition("again", "S")))));
	idle();
	idle();
	// One call from entering and two from the updates. Entering the state again starts with an
	// empty slot, so the count falls back to 1.
	EXPECT_EQ(calls, 3);
	m->send_event("again");
	EXPECT_EQ(calls, 1);
	EXPECT_TRUE(m->slot(5).is_empty());
}

// ---- Finishing ----

TEST_F(MachineStepTest, FinishedActionsFinishTheStateOnce) {
	const Ref<Actor> one = actor("one");
	// "two" is finished on entering, so only "one" keeps S open.
	start(Array::make(state("S", Array::make(one, quick_actor("two")), Array::make(transition("FINISHED", "T"))),
			state("T", Array())));
	m->connect("state_finished", answering([&](const Variant **p_state, int) {
		log.push_back(text(*p_state[0]) + " finished");
		return Variant();
	}));
	EXPECT_EQ(now(), "S");
	m->finish(0);
	EXPECT_EQ(now(), "T");
	// T has no action 0. A finish that comes after the change of state must neither fail nor
	// finish T a second time.
	m->finish(0);
	idle();
	// T has no actions to wait for, so it is finished as soon as it is entered.
	EXPECT_EQ(told("finished"), (Log{"S finished", "T finished"}));
}

TEST_F(MachineStepTest, AnActionMayFinishAnother) {
	using Act = std::function<void(const Ref<Actor> &)>;
	// Finishing "first" lets "second" in, which finishes at once. With "helper" finished already,
	// that completes the state in one go.
	const Actor::Reaction finish_first = [](SCMachineBase *m, int) { m->finish(0); };
	// The cases reach for m only when they run, after start(), so each works on the machine of its
	// own round.
	const std::pair<const char *, Act> cases[] = {
			{"in a step", [&](const Ref<Actor> &helper) { helper->on_update = finish_first; }},
			{"when a variable changes",
					[&](const Ref<Actor> &helper) {
						helper->on_update = finish_first;
						m->set_value("fuel", 2);
					}},
			{"when its time is up",
					[&](const Ref<Actor> &) { m->finish_after(2, 0.01, doing([&] { m->finish(0); })); }},
	};
	for (const auto &[what, act] : cases) {
		const Ref<Actor> first = actor("first");
		const Ref<Actor> second = quick_actor("second");
		const Ref<Actor> helper = quick_actor("helper");
		second->wait_for_previous = true;
		first->ticks = false;
		// "helper" has finished on entering and doesn't hold the state open, but it still gets
		// updates and can finish "first" from there.
		helper->goes_on = true;
		helper->watched = PackedStringArray({"fuel"});
		start(Array::make(state("S", Array::make(first, second, helper), Array::make(transition("FINISHED", "T"))),
					  state("T", Array())),
				{{"fuel", 1}});
		act(helper);
		run(0.1);
		EXPECT_EQ(now(), "T") << what;
		memdelete(machine);
	}
}

TEST_F(MachineStepTest, TimersFinishAfterTheirTime) {
	int called = 0;
	struct Case {
		const char *what;
		double seconds;
		double finished_by;
		bool pause;
	};
	const Case cases[] = {
			{"at once", 0.0, 0.0, false},
			{"negative", -1.0, 0.0, false},
			{"later", 0.5, 0.55, false},
			{"paused for a while", 0.5, 0.8, true},
	};
	for (const Case &each : cases) {
		called = 0;
		const Ref<Actor> one = actor("one",
				[&](SCMachineBase *m, int index) { m->finish_after(index, each.seconds, doing([&] { called++; })); });
		start(Array::make(state("S", Array::make(one), Array::make(transition("FINISHED", "T"))), state("T", Array())));
		// With no time to wait, or less than none, the action finishes while it is entered, and
		// the machine must be in T without a single frame.
		if (each.finished_by > 0.0) {
			run(0.2);
			EXPECT_EQ(now(), "S") << each.what;
			if (each.pause) {
				m->set_paused(true);
				// The timer stands still meanwhile: 0.65 seconds have gone by after the next run,
				// but only 0.4 of the 0.5 count. The last 0.4 seconds then take it past its end.
				run(0.25);
				m->set_paused(false);
				run(0.2);
				EXPECT_EQ(now(), "S") << each.what;
			}
			run(0.4);
		}
		EXPECT_EQ(now(), "T") << each.what;
		EXPECT_EQ(called, 1) << each.what;
		memdelete(machine);
	}
}

TEST_F(MachineStepTest, ATimerSetOutsideOfTheTreeBeginsInsideIt) {
	const Ref<Actor> one = actor("one", [](SCMachineBase *m, int index) { m->finish_after(index, 0.5); });
	one->ticks = false;
	const Ref<Resource> only = state("S", Array::make(one), Array::make(transition("FINISHED", "T")));
	// Made by hand, since start() of the stage would put the machine into the tree. Here it has to
	// run before it gets there.
	m = Object::cast_to<SCMachineBase>((Object *)ClassDB::instantiate("SCMachine"));
	m->set("states", Array::make(only, state("T", Array())));
	m->set("initial_state", only);
	m->call("start");
	ASSERT_TRUE(m->is_running());
	run(1.0);
	// The time outside of the tree is left out of the measurement; only what passes from here on
	// has to agree.
	const double before = m->state_time();
	root->add_child(m);
	EXPECT_FALSE(m->is_processing());
	// The second outside of the tree used up none of the timer: after 0.4 seconds it is still
	// waiting, and after 0.6 it is done.
	run(0.4);
	EXPECT_EQ(now(), "S");
	EXPECT_NEAR(m->state_time() - before, 0.4, 0.05);
	run(0.2);
	EXPECT_EQ(now(), "T");
}

TEST_F(MachineStepTest, WhatCallsBackTooLateFindsNothing) {
	Callable finisher;
	Ref<Tween> finishing;
	Ref<Tween> kept;
	const Ref<Actor> one = actor("one", [&](SCMachineBase *m, int index) {
		finisher = m->finisher(index);
		kept = m->create_tween();
		kept->tween_interval(5.0);
		// A tween that is merely kept doesn't decide when the action is finished: T is reached
		// while these 5 seconds are far from over.
		m->keep_tween(index, kept);
		finishing = m->create_tween();
		finishing->tween_interval(0.25);
		m->finish_with_tween(index, finishing);
	});
	start(Array::make(state("S", Array::make(one), Array::make(transition("again", "S"), transition("FINISHED", "T"))),
			state("T", Array())));
	// Entering S again overwrites both variables, so those of the first run are put aside to be
	// tried after it.
	const Callable old_finisher = finisher;
	const Ref<Tween> old_tween = finishing;
	run(0.2);
	m->send_event("again");
	EXPECT_FALSE(old_tween->is_valid());
	// The action has the same index in the new run, but this callable belongs to the old one and
	// must not finish it.
	old_finisher.call();
	// Now 0.4 seconds have passed since the first tween began, but only 0.2 since the second.
	// Still being in S shows that the old one has no say; 0.1 more completes the new 0.25.
	run(0.2);
	EXPECT_EQ(now(), "S");
	run(0.1);
	EXPECT_EQ(now(), "T");
	finisher.call();
	memdelete(m);
	// The callable doesn't keep the machine alive and can tell that it is gone.
	EXPECT_FALSE(finisher.is_valid());
}

TEST_F(MachineStepTest, ARestingActionIsLeftAloneUntilItIsWoken) {
	Node *bell = add("Bell");
	bell->add_user_signal("rung");
	bell->add_user_signal("fell");
	const Ref<Actor> one = actor("one", [&](SCMachineBase *m, int index) {
		// Whichever signal comes first wakes the action.
		m->rest_until(index, Array::make(Array::make(bell, "rung"), Array::make(bell, "fell")));
		EXPECT_TRUE(m->is_resting(index));
	});
	start(Array::make(state("S", Array::make(one), Array::make(transition("again", "S")))));
	told();
	idle();
	EXPECT_EQ(told(), Log{});
	EXPECT_FALSE(m->is_processing());
	bell->emit_signal("fell");
	// Waking drops the connections to the other signals too; a later "rung" would otherwise reach
	// an action that no longer rests.
	EXPECT_FALSE(bell->has_connections("rung"));
	idle();
	EXPECT_EQ(told(), Log{"one update"});
	m->send_event("again");
	// The new run rests anew and so has connected again. Stopping must clear these connections as
	// well, though no signal came.
	EXPECT_TRUE(bell->has_connections("rung"));
	m->stop();
	EXPECT_FALSE(bell->has_connections("rung"));
}

// ---- Scripts that are no actions ----

TEST_F(MachineStepTest, AnyScriptWithTheSameMethodsWillDo) {
	// The methods note their calls, and "unexpected" would give away a call that shouldn't come.
	// Working replaces update and exit with its own; Base is there to show that its plain versions
	// are left alone.
	const Ref<GDScript> script = compiled(R"(
class Base extends Resource:
	var disabled := false
	var wait_for_previous := false
	var update_interval := 0.0
	var wants_physics := false
	var needs_every_tick := true
	var works_after_finishing := false
	var variables_to_watch := PackedStringArray()
	var calls := PackedStringArray()
	func enter(_machine, _index): calls.append("enter")
	func update(_machine, _index, _delta): calls.append("unexpected")
	func exit(_machine, _index): calls.append("unexpected")
class Working extends Base:
	func update(machine, index, _delta):
		calls.append("update")
		machine.finish(index)
	func exit(_machine, _index): calls.append("exit")
static func make():
	var waiting = Working.new()
	waiting.wait_for_previous = true
	return [Working.new(), waiting, Base.new()]
)");
	const Array actions = script->call("make");
	start(Array::make(state("S", actions)));
	const auto calls_of = [&](int p_index) { return text(actions[p_index].get_validated_object()->get("calls")); };
	idle();
	// The first action finishes in its update, and the one that waits for it is entered in the
	// same frame but not updated yet.
	EXPECT_EQ(calls_of(0), R"(["enter", "update"])");
	EXPECT_EQ(calls_of(1), R"(["enter"])");
	idle();
	idle();
	// Finished actions are left too when the machine stops, so "exit" follows although the update
	// was the last thing that happened.
	m->stop();
	EXPECT_EQ(calls_of(1), R"(["enter", "update", "exit"])");
	// It has nothing of its own to do later.
	EXPECT_EQ(calls_of(2), R"(["enter"])");
}

// ---- Conditions ----

namespace {

/// Counts how often it was asked, in the memory that the machine gives it, and asks another one.
class Counter : public SCMachineCondition {
	GDCLASS(Counter, SCMachineCondition)

public:
	Ref<Counter> other;

	// True from the second time on. The memory is fetched again for the answer, because the
	// question to the other one has its own in between and the machine has to bring this one back.
	bool _check(SCMachineBase *p_machine, int p_slot) override {
		Dictionary memory = p_machine->condition_slot();
		memory["asked"] = (int)memory.get("asked", 0) + 1;
		if (other.is_valid()) {
			p_machine->ask(other.ptr(), p_slot, Dictionary());
		}
		return (int)p_machine->condition_slot()["asked"] >= 2;
	}

protected:
	static void _bind_methods() {}
};

} // namespace

TEST_F(MachineStepTest, EachQuestionHasItsMemory) {
	// A class can be registered only once per process; the static keeps a repeated run of the test
	// from doing it again.
	[[maybe_unused]] static const bool known = (ClassDB::register_class<Counter>(), true);
	Ref<Counter> asked;
	asked.instantiate();
	asked->other.instantiate();
	start(Array::make(state("S", Array::make(actor("one")))));
	EXPECT_FALSE(m->ask(asked.ptr(), 0));
	EXPECT_TRUE(m->ask(asked.ptr(), 0));
	asked->invert = true;
	// The third time the count is 3 and the check is true, which invert turns into false.
	EXPECT_FALSE(m->ask(asked.ptr(), 0));
	// Without a dictionary the count goes into the slot of the action. The inner counter was asked
	// each time too, and had it shared this memory, the count would be higher.
	EXPECT_EQ(m->slot(0)["asked"], Variant(3));
	// A fresh dictionary begins at 1, so the check is false and the inverted answer true.
	EXPECT_TRUE(m->ask(asked.ptr(), 0, Dictionary()));
	EXPECT_TRUE(m->condition_slot().is_empty());
	EXPECT_FALSE(m->ask(nullptr, 0));
}

TEST_F(MachineStepTest, IntervalsFallOnTheFramesThatTheyName) {
	for (const auto &[interval, frames] : {std::pair(0.1, 6), std::pair(0.25, 15), std::pair(0.5, 30)}) {
		const Ref<Actor> seldom = actor("seldom");
		seldom->update_interval = interval;
		start(Array::make(state("S", Array::make(seldom))));
		told();
		int waited = 0;
		// told() is asked before each frame, so the count stops at the frame that brought the
		// update. The limit of 60 ends the loop should none come.
		for (; waited < 60 && told().empty(); waited++) {
			idle();
		}
		// 0.1 seconds are 6 frames of a sixtieth. The sum of such fractions may end a hair below
		// the interval, and that must not cost a seventh frame.
		EXPECT_EQ(waited, frames) << interval;
		memdelete(machine);
	}
}

TEST_F(MachineStepTest, WhatTakesTenIntervalsIsOverWithTheTenth) {
	for (const double interval : {0.1, 0.3, 0.5, 1.0 / 3}) {
		const Ref<Actor> seldom = actor("seldom");
		seldom->update_interval = interval;
		double gone = 0;
		int updates = 0;
		seldom->on_update = [&](SCMachineBase *, int) {
			// Adds up the deltas as an action does that measures its own time.
			gone += seldom->delta;
			updates++;
		};
		start(Array::make(state("S", Array::make(seldom))));
		while (updates < 10) {
			idle();
		}
		// A sum even slightly below ten intervals would make such an action wait for an eleventh,
		// so rounding may only err upwards, and by next to nothing.
		EXPECT_GE(gone, interval * 10);
		EXPECT_NEAR(gone, interval * 10, 1e-9);
		memdelete(machine);
	}
}

TEST_F(MachineStepTest, TimeStandsStillWhereTheMachineIsSwitchedOff) {
	const Ref<Actor> one = actor("one");
	one->on_update = [](SCMachineBase *m, int index) { m->finish(index); };
	Node *room = add("Room");
	start(Array::make(state("S", Array::make(one))));
	machine->reparent(room);
	run(1.0);
	// The case of interest is a machine without ticks: it has to notice that its room was switched
	// off although no frame reaches it.
	ASSERT_FALSE(m->is_processing());
	const double before = m->state_time();
	room->set_process_mode(Node::PROCESS_MODE_DISABLED);
	run(1.0);
	EXPECT_NEAR(m->state_time(), before, 0.001);
	room->set_process_mode(Node::PROCESS_MODE_INHERIT);
	run(1.0);
	// The second spent switched off must not be made up for afterwards.
	EXPECT_NEAR(m->state_time(), before + 1, 0.001);
}

TEST_F(MachineStepTest, WhoIsWokenByAFrameCountsItOnce) {
	const Ref<Actor> light = actor("light");
	// Resting again in each update makes the signal of the frame wake the action time after time.
	light->on_enter = light->on_update = [this](SCMachineBase *m, int index) {
		m->rest_until(index, Array::make(Array::make(tree, "process_frame")));
	};
	start(Array::make(state("S", Array::make(light))));
	run(1.0);
	// The machine is woken by the frame's signal and may then be processed in that same frame.
	// Were both counted, the time would come out near 2 seconds.
	EXPECT_NEAR(m->state_time(), 1.0, 1.5 * FRAME);
}
