// What a running machine does with the actions of a state: entering, waiting, ticks, finishing, timers and time.
#include "actor_stage.h"

using namespace stage;

namespace {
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
	second->wait_for_previous = third->wait_for_previous = true;
	start(Array::make(state("S", Array::make(first, Variant(), off, second, third, beside))));
	EXPECT_EQ(told(), (Log{"first enter", "beside enter"}));
	first->on_update = [](SCMachineBase *m, int index) { m->finish(index); };
	idle();
	EXPECT_EQ(told(), (Log{"first update", "second enter", "third enter", "beside update"}));
	EXPECT_TRUE(m->is_finished(3));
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
	idle();
	EXPECT_EQ(told(), Log{});
	physics();
	EXPECT_EQ(told(), Log{"first update"});
	idle();
	EXPECT_EQ(told(), Log{"second enter"});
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
		const Ref<Actor> one = each.finishes ? quick_actor("one") : actor("one");
		one->ticks = each.ticks;
		one->goes_on = each.goes_on;
		start(Array::make(state("S", Array::make(one))));
		for (int i = 0; i < 3; i++) {
			idle();
			physics();
		}
		EXPECT_EQ(told("update").size(), each.updates) << each.what;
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
	EXPECT_FALSE(m->is_processing());
	EXPECT_NEAR(m->state_time(), 1.0, 0.05);
	m->set_paused(true);
	run(1.0);
	EXPECT_NEAR(m->state_time(), 1.0, 0.05);
	m->set_paused(false);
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
		Dictionary memory = m->slot(index);
		memory["calls"] = (int)memory.get("calls", 0) + 1;
		calls = memory["calls"];
	};
	start(Array::make(state("S", Array::make(one), Array::make(transition("again", "S")))));
	idle();
	idle();
	EXPECT_EQ(calls, 3);
	m->send_event("again");
	EXPECT_EQ(calls, 1);
	EXPECT_TRUE(m->slot(5).is_empty());
}

// ---- Finishing ----

TEST_F(MachineStepTest, FinishedActionsFinishTheStateOnce) {
	const Ref<Actor> one = actor("one");
	start(Array::make(state("S", Array::make(one, quick_actor("two")), Array::make(transition("FINISHED", "T"))),
			state("T", Array())));
	m->connect("state_finished", answering([&](const Variant **p_state, int) {
		log.push_back(text(*p_state[0]) + " finished");
		return Variant();
	}));
	EXPECT_EQ(now(), "S");
	m->finish(0);
	EXPECT_EQ(now(), "T");
	m->finish(0);
	idle();
	EXPECT_EQ(told("finished"), (Log{"S finished", "T finished"}));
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
		if (each.finished_by > 0.0) {
			run(0.2);
			EXPECT_EQ(now(), "S") << each.what;
			if (each.pause) {
				m->set_paused(true);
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
