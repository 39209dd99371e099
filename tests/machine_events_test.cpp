// The road of an event: who is offered it and in which order, what a paused machine does with it, and single steps.
#include "actor_stage.h"

using namespace stage;

namespace {

// Most tests here send events and compare the log of actors entering and leaving. Reading that log
// with told() or heard() also empties it, so a bare call before a step drops what came earlier.
class MachineEventsTest : public ActorStage {
protected:
	/// A state that starts over on the event, so that its actor's exit shows that it took it.
	Ref<Resource> hearing(const char *p_name, const char *p_event) {
		return state(p_name, Array::make(actor(p_name)), Array::make(transition(p_event, p_name)));
	}
	// Starts a further machine and hands over its states for global events. Only with p_global
	// does it declare "alarm" as global; the others merely listen for it.
	SCMachineBase *another(const Array &p_states, bool p_global) {
		SCMachineBase *made = start(p_states);
		made->_core_register_globals(p_states, p_global ? Array::make(StringName("alarm")) : Array());
		return made;
	}
};

} // namespace

TEST_F(MachineEventsTest, TheInnermostStateThatListensTakesIt) {
	// Both states listen for "go", but the inner one is asked first, so at first only In starts
	// over. Once In has no transitions, the event goes on to Out, which takes In along: the inner
	// state exits first and enters last.
	const Ref<Resource> in = hearing("In", "go");
	const Ref<Resource> out = with(hearing("Out", "go"), "sub_states", Array::make(in));
	start(Array::make(out));
	told();
	m->send_event("go");
	EXPECT_EQ(told(), (Log{"In exit", "In enter"}));
	in->set("transitions", Array());
	m->send_event("go");
	EXPECT_EQ(told(), (Log{"In exit", "Out exit", "Out enter", "In enter"}));
	// An event that no state takes changes nothing, but it is still reported as heard.
	m->send_event("come");
	m->send_event("");
	EXPECT_EQ(told(), Log{});
	EXPECT_EQ(heard(), (Words{"go", "go", "come"}));
}

TEST_F(MachineEventsTest, DataGoesWithTheTransition) {
	// store_data_in writes what the event carries into a variable as the transition is taken, so
	// damage goes from 1 to 5.
	start(Array::make(state("A", Array(), Array::make(with(transition("hit", "B"), "store_data_in", "damage"))),
				  state("B", Array(), Array::make(transition("hit", "A")))),
			{{"damage", 1}});
	Node *sender = add("Sender");
	// The sender is noted under the event's name before the event is sent.
	SCMachineBase::note_sender("hit", sender);
	m->send_event("hit", 5);
	EXPECT_EQ(value("damage"), Variant(5));
	EXPECT_EQ(m->event_data("hit"), Variant(5));
	EXPECT_EQ(m->event_data("other"), Variant());
	EXPECT_EQ(m->last_event_sender(), sender);
	// A sender that has been freed is answered with null instead of a dangling pointer.
	memdelete(sender);
	EXPECT_EQ(m->last_event_sender(), nullptr);
	// A change that no event caused drops the data of the event before it.
	m->go_to("A");
	EXPECT_EQ(m->event_data("hit"), Variant());
}

TEST_F(MachineEventsTest, FinishedBelongsToTheRunThatSendsIt) {
	const auto make_region = [&](const char *p_name, const Ref<Actor> &p_actor) {
		// The only state of each region leads back to itself on FINISHED, so an exit in the log
		// shows which region took the event.
		return make("SCMachineParallelState",
				{{"states",
						Array::make(
								state(p_name, Array::make(p_actor), Array::make(transition("FINISHED", p_name))))}});
	};
	const Ref<Actor> a = actor("A");
	start(Array::make(with(state("Both", Array()), "parallel_states",
			Array::make(make_region("A", a), make_region("B", actor("B"))))));
	told();
	a->on_update = [&](SCMachineBase *m, int) {
		// Cleared first, so that the actor sends FINISHED only once.
		a->on_update = {};
		m->send_event("FINISHED");
	};
	idle();
	EXPECT_EQ(told("exit"), Log{"A exit"});
	// Sent from outside any action, FINISHED belongs to no single region, and both take it.
	m->send_event("FINISHED");
	EXPECT_EQ(told("exit"), (Log{"A exit", "B exit"}));
}

// What ends a state before its turn doesn't end the next one, too.
TEST_F(MachineEventsTest, FinishedIsForTheStateThatBegins) {
	// A state without actions finishes as it begins. This actor keeps A, B and C from doing so, so
	// that only the FINISHED that is sent can end them.
	const Ref<Actor> stays = actor("stays");
	const auto waits = [&](const char *p_name) {
		return state(p_name, Array::make(stays), Array::make(transition("go", "C"), transition("FINISHED", "D")));
	};
	start(Array::make(waits("A"), waits("B"), waits("C"), state("D", Array())));
	// The events are sent while the change to B is still being told. FINISHED alone ends B and
	// leads to D. With "go" before it, B has already given way to C, and the FINISHED meant for B
	// must not carry C on to D.
	for (const auto &[sent, end] : {std::pair(Words{"FINISHED"}, "D"), {Words{"go", "FINISHED"}, "C"}}) {
		m->connect("state_changed", doing([&] {
			for (const std::string &event : sent) {
				m->send_event(event.c_str());
			}
		}),
				Object::CONNECT_ONE_SHOT);
		m->go_to("B");
		EXPECT_EQ(now(), end);
	}
}

TEST_F(MachineEventsTest, ForwardersComeFirst) {
	start(Array::make(hearing("S", "go")));
	bool takes = true;
	Words passed;
	// What a forwarder returns decides: true takes the event away from the states, false lets it
	// go on to them.
	const Callable forwarder = answering([&](const Variant **p_event, int) {
		passed.push_back(text(*p_event[0]) + text(*p_event[1]));
		return Variant(takes);
	});
	m->add_forwarder(forwarder);
	told();
	m->send_event("go", 1);
	EXPECT_EQ(told(), Log{});
	takes = false;
	m->send_event("go");
	// FINISHED isn't offered to forwarders, so it is absent from the list below.
	m->send_event("FINISHED");
	EXPECT_EQ(told(), (Log{"S exit", "S enter"}));
	m->remove_forwarder(forwarder);
	m->send_event("go", 2);
	EXPECT_EQ(passed, (Words{"go1", "go"}));
}

TEST_F(MachineEventsTest, AGlobalEventReachesWhoeverListens) {
	// Only this machine declares "alarm" as global; First and Third hear it because their states
	// have a transition for it.
	SCMachineBase *sender = another(Array::make(state("Sender", Array())), true);
	SCMachineBase *first = another(Array::make(hearing("First", "alarm")), false);
	another(Array::make(hearing("Second", "other")), false);
	SCMachineBase *third = another(Array::make(hearing("Third", "alarm")), false);
	told();
	sender->send_event("alarm");
	EXPECT_EQ(told("exit"), (Log{"First exit", "Third exit"}));

	// One that hears it frees the next.
	first->connect("event_sent", doing([&] { memdelete(third); }), Object::CONNECT_ONE_SHOT);
	sender->send_event("alarm");
	EXPECT_EQ(told("exit"), (Log{"Third exit", "First exit"}));

	// Or takes it out of the scene.
	SCMachineBase *last = another(Array::make(hearing("Last", "alarm")), false);
	heard();
	first->connect("event_sent", doing([&] { root->remove_child(last); }), Object::CONNECT_ONE_SHOT);
	sender->send_event("alarm");
	// Last was still to come when it left the tree, so the alarm must pass it by. Being outside
	// the tree, it is freed by the test.
	EXPECT_EQ(heard_by(last), Words{});
	memdelete(last);

	EXPECT_TRUE(SCMachineBase::core_is_global_event("alarm"));
	// The name stays global only as long as the machine that declared it exists.
	memdelete(sender);
	EXPECT_FALSE(SCMachineBase::core_is_global_event("alarm"));
}

// ---- Pausing ----

TEST_F(MachineEventsTest, APausedMachineKeepsWhatReachesIt) {
	const Ref<Actor> watching = actor("watching");
	// Without ticks, an update of this actor can only come from a change of fuel.
	watching->ticks = false;
	watching->watched = PackedStringArray({"fuel"});
	start(Array::make(state("A", Array::make(watching), Array::make(transition("one", "B"))),
				  state("B", Array(), Array::make(transition("two", "C"))), state("C", Array())),
			{{"fuel", 1}});
	told();
	m->set_paused(true);
	m->send_event("two");
	m->send_event("one");
	m->send_event("two");
	m->set_value("fuel", 2);
	idle();
	EXPECT_EQ(now(), "A");
	EXPECT_EQ(told(), Log{});
	// What was kept is played back in the order it came: the first "two" finds A, which doesn't
	// listen, "one" leads to B, and the last "two" leads from B to C.
	m->set_paused(false);
	EXPECT_EQ(now(), "C");

	const Ref<Actor> called_back = actor("called_back");
	start(Array::make(
			state("A", Array::make(called_back), Array::make(transition("FINISHED", "B"))), state("B", Array())));
	m->set_paused(true);
	// A finish that is reported during the pause is kept just like an event, and takes effect on
	// resuming.
	m->finish(0);
	EXPECT_EQ(now(), "A");
	m->set_paused(false);
	EXPECT_EQ(now(), "B");

	start(Array::make(state("A", Array::make(watching))), {{"fuel", 1}});
	told();
	m->set_paused(true);
	m->set_value("fuel", 2);
	// A single step also hands over the kept change of fuel, once, and leaves the machine paused.
	m->step_once();
	EXPECT_EQ(told(), Log{"watching update"});
	EXPECT_TRUE(m->is_paused());
}

TEST_F(MachineEventsTest, ManyKeptEventsAreNoCircle) {
	start(Array::make(hearing("S", "go")));
	m->set_paused(true);
	// Sixty is more than the 50 states at which a circle is stopped by default. Kept events don't
	// follow from one another, so each of them must still restart the state.
	for (int i = 0; i < 60; i++) {
		m->send_event("go");
	}
	told();
	m->set_paused(false);
	EXPECT_EQ(told("exit").size(), 60u);
}

TEST_F(MachineEventsTest, AStepIsOnePhysicsTick) {
	const Ref<Actor> idling = actor("idling");
	const Ref<Actor> moving = actor("moving");
	// A step is worth 1/60 s. Three make 0.05 s, short of 0.06, and the fourth makes about 0.067,
	// so the action is unfinished before each of the four steps and finished after the last.
	const Ref<Actor> waiting = actor("waiting", [](SCMachineBase *m, int index) { m->finish_after(index, 0.06); });
	moving->physics = true;
	waiting->ticks = false;
	start(Array::make(state("S", Array::make(idling, moving, waiting))));
	m->set_paused(true);
	told();
	for (int i = 0; i < 4; i++) {
		EXPECT_FALSE(m->is_finished(2));
		m->step_once();
		EXPECT_EQ(told(), (Log{"idling update", "moving update"}));
		// Real time passes between the steps, but it must count neither for the wait nor for
		// state_time.
		run(0.1);
	}
	EXPECT_TRUE(m->is_finished(2));
	EXPECT_NEAR(m->state_time(), 4.0 / 60.0, 1e-9);
	EXPECT_EQ(told(), Log{});
}

// ---- What the editor and the log are told ----

TEST_F(MachineEventsTest, TheLogTellsStatesAndEvents) {
	add("Door");
	machine = nullptr;
	// Open's transition leads to its own inner state. As Ajar already runs when the event comes
	// again, Open isn't restarted, and the log says why.
	const Ref<Resource> open = state("Open", Array(), Array::make(transition("open", "Ajar")));
	open->set("sub_states", Array::make(state("Ajar", Array())));
	play_states(Array::make(state("Closed", Array(), Array::make(transition("open", "Open"))), open), {},
			root->get_node<Node>(NodePath("Door")));
	machine->set("debug_log", true);
	// The log was switched on only after the machine had been made, so it is started again to have
	// the start told, too.
	machine->call("start");
	machine->call("send_event", "open");
	EXPECT_EQ(printed,
			(std::vector<std::string>{"[Machine] Door: starts in Closed", "[Machine] Door: event open",
					"[Machine] Door: Closed -> Ajar"}));
	printed.clear();
	machine->call("send_event", "open");
	EXPECT_EQ(printed,
			(Log{"[Machine] Door: event open",
					"[Machine] Door: open doesn't lead from Open to Ajar, which runs already",
					"[Machine] Door: nothing leads on from Ajar with open"}));
	printed.clear();
	// Data that is a node is logged by its name.
	machine->call("send_event", "body_entered", add("Floor"));
	EXPECT_EQ(printed,
			(Log{"[Machine] Door: event body_entered", "[Machine] Door: body_entered carries Floor",
					"[Machine] Door: nothing leads on from Ajar with body_entered"}));
}

TEST_F(MachineEventsTest, TheLogTellsWhoRunsOnAsHeLeadsWhatRunsBesideHim) {
	const auto beside = [](const Ref<Resource> &p_first, const char *p_second) {
		return make("SCMachineParallelState", {{"states", Array::make(p_first, state(p_second, Array()))}});
	};
	const Ref<Resource> shoot =
			state("Shoot", Array(), Array::make(transition("shot", "Idle"), transition("rest", "Ready")));
	// Idle lies in the first region and Shoot in the second. "shot" therefore moves the first
	// region from Jump to Idle while Shoot runs on, whereas "rest" stays within Shoot's own region
	// and ends it.
	const Array both = Array::make(beside(state("Jump", Array()), "Idle"), beside(shoot, "Ready"));
	play_states(Array::make(with(state("Alive", Array()), "parallel_states", both)), {}, add("Hero"));
	machine->set("debug_log", true);
	machine->call("send_event", "shot");
	machine->call("send_event", "rest");
	EXPECT_EQ(printed,
			(Log{"[Machine] Hero: event shot", "[Machine] Hero: Jump -> Idle",
					"[Machine] Hero: Shoot runs on, as Idle is in another parallel state", "[Machine] Hero: event rest",
					"[Machine] Hero: Shoot -> Ready"}));
}
