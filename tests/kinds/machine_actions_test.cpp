// The machine actions: events called off and handed on, looking back and going back, reaching another machine, and
// running a template inside a state.
#include "kind_stage.h"

#include "common/nodes.h"
#include "sc_machine_base.h"

#include <array>
#include <random>

using namespace stage;

namespace {

// Checks the actions with which a machine acts on machines: on its own events and history, on
// other machines, and on a template run inside a state. The tests build states out of small
// resources, start them, send events, and read the current state, the variables and the events
// heard. The play functions leave the machine they start in `machine`, which now() and value()
// read by default, so another machine is started first and kept by its returned pointer.
// heard_by() hands over what a machine has heard since it was last asked, so a call without a
// check empties the list.
class MachineActionsTest : public KindStage {
protected:
	/// The state that a machine is in; the one that was started last, unless given.
	std::string now(const Node *p_machine = nullptr) const {
		const Variant state = (p_machine ? p_machine : machine)->get("current_state");
		return live_object(state) ? state.stringify().utf8().get_data() : "";
	}
	static void send(Node *p_machine, const char *p_event, const Variant &p_data = Variant()) {
		p_machine->call("send_event", p_event, p_data);
	}
	/// A state with transitions: {event, state to go to}.
	static Ref<Resource> hearing(const char *p_name, const Settings &p_ways, const Array &p_actions = Array()) {
		Array transitions;
		for (const auto &[event, to_state] : p_ways) {
			transitions.push_back(transition(event, String(to_state).utf8().get_data()));
		}
		return state(p_name, p_actions, transitions);
	}
	static Ref<Resource> with(const Ref<Resource> &p_resource, const char *p_setting, const Variant &p_value) {
		// Changes the resource that was passed in and hands it back, so that a call can stand
		// inside a list; no copy is made.
		p_resource->set(p_setting, p_value);
		return p_resource;
	}
	/// A node with a machine, which stays `machine`, and a node in it.
	Node *play_beside(const char *p_name, const Array &p_states, const Settings &p_variables = {}) {
		Node *body = add(p_name);
		play_states(p_states, p_variables, body);
		// Part lies beside the machine in the same body. Tests point at it to show that a path to
		// some node of a character leads to the character's machine.
		add("Part", body);
		return machine;
	}
	static NodePath part_of(Node *p_machine) { return NodePath(String(p_machine->get_parent()->get_path()) + "/Part"); }
};

} // namespace

// ---- What the editor shows ----

TEST_F(MachineActionsTest, SayWhatTheyDo) {
	const NodePath car("../Car");
	const Variant two = Array::make("HIT", "", "FIRE");
	const Ref<Resource> door = make("SCMachineTemplate");
	// No file is read for this path; it merely gives a template without a display name something
	// to be called by, here open_door.
	door->set_path("res://doors/open_door.tres");
	expect_summaries({
			{"SCCancelDelayedEventsAction", {}, "Cancel every event still waiting to be sent"},
			{"SCCancelDelayedEventsAction", {{"which", 1}, {"event_name", "BOOM"}},
					"Cancel BOOM if it is still waiting to be sent"},
			{"SCEnableMachineAction", {{"machine_path", car}, {"what", 2}}, "Restart Car"},
			{"SCForwardEventsAction", {}, "Pick the machine that gets the events"},
			{"SCForwardEventsAction", {{"machine_path", car}, {"set_as_handled", true}},
					"Forward every event to Car, not acting on them here"},
			{"SCForwardEventsAction", {{"machine_path", car}, {"which", 1}}, "Pick the events to forward to Car"},
			{"SCForwardEventsAction", {{"machine_path", car}, {"which", 1}, {"events", two}},
					"Forward HIT, FIRE to Car"},
			{"SCForwardEventsAction", {{"machine_path", car}, {"which", 2}, {"events", two}},
					"Forward every event but HIT, FIRE to Car"},
			{"SCForwardEventsAction", {{"machine_path", car}, {"which", 2}}, "Forward every event to Car"},
			{"SCGetLastEventAction", {}, "event = the event that led to this state"},
			{"SCGetPreviousStateAction", {}, "previous = the state the machine came from"},
			{"SCGetStateAction", {{"store_in", "doing"}}, "doing = this machine's state"},
			{"SCGoToPreviousStateAction", {}, "Go back to the state the machine came from"},
			{"SCMachineVariableAction", {{"my_variable", "keys"}}, "keys = their (pick one)"},
			{"SCMachineVariableAction", {{"direction", 1}, {"their_variable", "alarm"}}, "their alarm = (pick one)"},
			{"SCMachineVariableAction", {{"direction", 2}, {"their_variable", "health"}}, "Add -1 to their health"},
			{"SCRunTemplateAction", {}, "Pick a template to run"},
			{"SCRunTemplateAction", {{"template", door}}, "Run open_door"},
			{"SCRunTemplateAction", {{"template", make("SCMachineTemplate", {{"display_name", "Open Door"}})}},
					"Run Open Door"},
	});
}

TEST_F(MachineActionsTest, ShowOnlyTheSettingsThatMatter) {
	expect_shown({
			{"SCCancelDelayedEventsAction", {}, "which"},
			{"SCCancelDelayedEventsAction", {{"which", 1}}, "which event_name"},
			{"SCForwardEventsAction", {}, "machine_path which set_as_handled"},
			{"SCForwardEventsAction", {{"which", 2}}, "machine_path which events set_as_handled"},
			{"SCMachineVariableAction", {}, "machine_path direction their_variable my_variable"},
			{"SCMachineVariableAction", {{"direction", 2}}, "machine_path direction their_variable amount"},
	});
}

TEST_F(MachineActionsTest, SayWhatTheyLack) {
	Node *other = play_beside("Guard", Array::make(state("Idle", Array())), {{"name", "Bob"}});
	const NodePath guard = part_of(other);
	const NodePath nobody = add("Nobody")->get_path();
	expect_complaints({
			{"SCCancelDelayedEventsAction", {{"which", 1}},
					"Cancel Delayed Events on Machine has no event to call off"},
			{"SCEnableMachineAction", {{"what", 3}},
					"Enable Machine on Machine: Machine points at no machine, so there is nothing to pause."},
			{"SCForwardEventsAction", {}, "Forward Events on Machine has no machine to pass events on to"},
			{"SCGetLastEventAction", {{"store_in", ""}},
					"Get Last Event on Machine has no variable to put the event's name in."},
			{"SCGetLastEventAction", {},
					"Get Last Event on Machine: event holds an int, and an event's name is a String, so it was not",
					{{"event", 5}}},
			{"SCGetPreviousStateAction", {{"store_in", ""}},
					"Get Previous State on Machine has no variable to put the state's name in."},
			{"SCGetStateAction", {{"machine_path", nobody}}, "Get State on Machine has no variable"},
			{"SCGetStateAction", {{"machine_path", nobody}, {"store_in", "state"}},
					"Get State on Machine: Machine points at no machine"},
			{"SCGoToPreviousStateAction", {},
					"Go To Previous State on Machine: Trying is the state the machine started in"},
			{"SCMachineVariableAction", {{"machine_path", nobody}, {"their_variable", "name"}},
					"Machine Variable on Machine: Machine points at no machine"},
			{"SCMachineVariableAction", {{"machine_path", guard}},
					"Machine Variable on Machine has no Their Variable picked, so nothing is read or written. Pick the "
					"variable on Guard."},
			{"SCMachineVariableAction", {{"machine_path", guard}, {"their_variable", "keys"}, {"direction", 2}},
					"Machine Variable on Machine: Guard has no variable called keys, so there is nothing to add to."},
			{"SCMachineVariableAction", {{"machine_path", guard}, {"their_variable", "name"}, {"direction", 2}},
					"Machine Variable on Machine: Guard's name holds a String, not a number, so nothing was added"},
			{"SCMachineVariableAction", {{"machine_path", guard}, {"their_variable", "name"}},
					"Machine Variable on Machine has no My Variable picked, so their name has nowhere to go."},
			{"SCMachineVariableAction", {{"machine_path", guard}, {"their_variable", "name"}, {"direction", 1}},
					"Machine Variable on Machine has no My Variable picked, so there is nothing to put in their name."},
			{"SCMachineVariableAction",
					{{"machine_path", guard}, {"their_variable", "keys"}, {"my_variable", "x"}, {"direction", 1}},
					"Machine Variable on Machine: Guard has no variable called keys, so nothing was written."},
			{"SCRunTemplateAction", {}, "Run Template on Machine has no Template picked"},
	});
	EXPECT_EQ(other->call("get_value", "name"), Variant("Bob"));
}

// ---- Cancel Delayed Events ----

TEST_F(MachineActionsTest, CancelDelayedEventsReachesEveryState) {
	enum { ALL, ONE_EVENT };
	struct Case {
		int which;
		const char *event;
		Words sent;
	};
	const auto send_later = [](const char *p_event) {
		return make("SCSendEventAction", {{"event_name", p_event}, {"delay", 0.5}});
	};
	for (const Case &each : {Case{ALL, "TICK", {}}, Case{ONE_EVENT, "BOOM", {"TICK"}}}) {
		// The cut sits in the inner state, while BOOM was sent off by the state around it, so it
		// has to reach further than its own state. TICK comes from the action just before it.
		const Ref<Resource> cut =
				make("SCCancelDelayedEventsAction", {{"which", each.which}, {"event_name", each.event}});
		const Ref<Resource> armed = state("Armed", Array::make(send_later("BOOM"), make("SCWaitAction")),
				Array::make(transition("FINISHED", "Over")));
		armed->set("sub_states",
				Array::make(with(state("Ticking", Array::make(send_later("TICK"), cut)), "is_end_state", true)));
		play_states(Array::make(armed, state("Over", Array())));
		run(0.7);
		EXPECT_EQ(heard(), each.sent);
		EXPECT_EQ(now(), "Ticking") << "a Wait isn't called off";
		// 1.2 seconds have gone by in all, so the Wait is over. FINISHED still needs the other
		// actions of Armed to be done, and the send that was called off must count as done.
		run(0.5);
		EXPECT_EQ(now(), "Over") << "what was called off has finished";
		memdelete(machine);
	}
}

// ---- Forward Events ----

TEST_F(MachineActionsTest, ForwardEventsPassesOnWhatIsWanted) {
	enum { EVERY_EVENT, ONLY_THESE, ALL_BUT_THESE };
	struct Case {
		int which;
		Array listed;
		bool handled;
		const char *event;
		const char *own;
		const char *others;
	};
	// `own` is the state of the machine that passes events on and `others` that of the car.
	// FINISHED stays with its own machine even when every event is to be passed on and handled. An
	// empty list passes on nothing for ONLY_THESE and everything for ALL_BUT_THESE, and an event
	// that isn't passed on is acted on here despite `handled`.
	const Case cases[] = {
			{EVERY_EVENT, Array(), false, "HIT", "Hurt", "Hurt"},
			{EVERY_EVENT, Array(), true, "HIT", "Calm", "Hurt"},
			{EVERY_EVENT, Array(), true, "FINISHED", "Hurt", "Calm"},
			{ONLY_THESE, Array::make("HIT"), true, "HIT", "Calm", "Hurt"},
			{ONLY_THESE, Array::make("HIT"), true, "FIRE", "Hurt", "Calm"},
			{ONLY_THESE, Array(), true, "HIT", "Hurt", "Calm"},
			{ALL_BUT_THESE, Array::make("HIT"), true, "HIT", "Hurt", "Calm"},
			{ALL_BUT_THESE, Array(), true, "HIT", "Calm", "Hurt"},
	};
	for (const Case &each : cases) {
		const auto calm = [](const Array &p_actions) {
			return Array::make(hearing("Calm", {{"HIT", "Hurt"}, {"FIRE", "Hurt"}, {"FINISHED", "Hurt"}}, p_actions),
					state("Hurt", Array()));
		};
		// Without a Wait the car's state would finish at once, and FINISHED would lead to Hurt
		// before anything was sent.
		const Ref<Resource> wait = make("SCWaitAction");
		Node *car = play_beside("Car", calm(Array::make(wait)));
		const Ref<Resource> forward = make("SCForwardEventsAction",
				{{"machine_path", part_of(car)}, {"which", each.which}, {"events", each.listed},
						{"set_as_handled", each.handled}});
		play_states(calm(Array::make(forward, wait)));
		send(machine, each.event, 5);
		EXPECT_EQ(now(), each.own) << each.event << " " << each.which;
		EXPECT_EQ(now(car), each.others) << each.event << " " << each.which;
		// The 5 that was sent along has to arrive with the event.
		EXPECT_EQ(heard_by(car), each.others == std::string("Hurt") ? Words{std::string(each.event) + ": 5"} : Words{});
		if (now() == "Hurt") {
			heard_by(car);
			send(machine, "HIT");
			EXPECT_EQ(heard_by(car), Words{}) << "the state that passes them on was left";
		}
		memdelete(machine);
		memdelete(car->get_parent());
	}
}

TEST_F(MachineActionsTest, ForwardEventsToEachOtherStops) {
	Node *first = play_beside("First", Array::make(state("Idle", Array())));
	Node *second = play_beside("Second", Array::make(state("Idle", Array())));
	for (const bool handled : {false, true}) {
		const auto play_forwarding = [&](Node *p_from, Node *p_to) {
			p_from->set("states",
					Array::make(hearing("On", {{"HIT", "On"}},
							Array::make(make("SCForwardEventsAction",
									{{"machine_path", part_of(p_to)}, {"set_as_handled", handled}})))));
			p_from->set("initial_state", Array(p_from->get("states"))[0]);
			p_from->call("start");
		};
		play_forwarding(first, second);
		play_forwarding(second, first);
		heard_by(first);
		heard_by(second);
		send(first, "HIT");
		// `first` hears its own HIT and the one that `second` sends back, and there the circle
		// must end; without a stop the two would pass it to and fro for ever.
		EXPECT_EQ(heard_by(first), (Words{"HIT", "HIT"}));
		EXPECT_EQ(heard_by(second), Words{"HIT"});
	}
}

TEST_F(MachineActionsTest, ForwardEventsLeavesGlobalEventsAlone) {
	const auto all = [](const Array &p_actions) {
		const Ref<Resource> made = design(Array::make(hearing("On", {{"ALARM", "On"}}, p_actions)));
		made->set("events", Array::make(make("SCMachineEvent", {{"event_name", "ALARM"}, {"is_global", true}})));
		return made;
	};
	Node *car = play_template(all(Array()), add("Car"));
	Node *bystander = play_template(all(Array()), add("Bystander"));
	Node *driver = play_template(
			all(Array::make(make("SCForwardEventsAction", {{"machine_path", car->get_path()}}))), add("Driver"));
	// ALARM is global, so the two others hear it anyway. Passing it on to the car as well would
	// make the car hear it twice.
	send(driver, "ALARM");
	for (Node *each : {car, bystander, driver}) {
		EXPECT_EQ(heard_by(each), Words{"ALARM"});
	}
}

TEST_F(MachineActionsTest, ForwardEventsReadsItsOwnVariables) {
	// Two drivers share one template, whose action has held the settings of the second since that one started.
	const Ref<Resource> forward = make("SCForwardEventsAction", {{"machine_path_variable", "car"}});
	const Array driving = Array::make(state("Driving", Array::make(forward)));
	Node *cars[2];
	Node *drivers[2];
	for (int i = 0; i < 2; i++) {
		cars[i] = play_beside(i ? "Lorry" : "Taxi", Array::make(state("Idle", Array())));
		drivers[i] = play_states(driving, {{"car", cars[i]}});
	}
	// The first driver has to read its variable again when the event comes. With the settings left
	// in the shared action, HIT would go to the Lorry.
	send(drivers[0], "HIT");
	EXPECT_EQ(heard_by(cars[0]), Words{"HIT"});
	EXPECT_EQ(heard_by(cars[1]), Words{});
}

TEST_F(MachineActionsTest, ForwardEventsSaysOnceThatNobodyIsThere) {
	const std::pair<const char *, const char *> cases[] = {
			{"../Nobody", "Machine points at no machine, so HIT was not passed on."},
			{".", "Machine is this machine itself, so there is nowhere to pass HIT on to."}};
	for (const auto &[path, complaint] : cases) {
		warnings.clear();
		play(Array::make(make("SCForwardEventsAction", {{"machine_path", NodePath(path)}, {"set_as_handled", true}})));
		send(machine, "HIT");
		send(machine, "FIRE");
		// Two events, one warning: it names HIT, the first that couldn't be passed on, and nothing
		// is said about FIRE.
		ASSERT_EQ(warnings.size(), 1u);
		EXPECT_NE(warnings[0].find(complaint), std::string::npos) << warnings[0];
	}
}

// ---- Looking back and going back ----

TEST_F(MachineActionsTest, KnowWhatLedHere) {
	const Array look = Array::make(make("SCGetLastEventAction"), make("SCGetPreviousStateAction"));
	const auto expect_led = [this](const char *p_event, const char *p_previous) {
		expect_same(value("event"), p_event, now());
		expect_same(value("previous"), StringName(p_previous), now());
	};
	const Ref<Resource> outer = hearing("Outside", {{"HIT", "Hurt"}}, Array::make(make("SCWaitAction")));
	outer->set("sub_states", Array::make(state("Inside", Array())));
	play_states(Array::make(hearing("First", {{"FINISHED", "Second"}}, look),
						hearing("Second", {{"GO", "Outside"}}, look), outer, state("Hurt", look)),
			{{"previous", StringName("?")}});
	expect_led("FINISHED", "First");
	send(machine, "GO");
	send(machine, "HIT");
	// The previous state is the innermost one, Inside, though the transition belongs to Outside
	// around it.
	expect_led("HIT", "Inside");
	machine->call("go_to", "First");
	// go_to() brings no event along, but First finishes at once again, and these are the values
	// written by Second.
	expect_led("FINISHED", "First");
	memdelete(machine);

	play(look, {{"event", Variant()}, {"previous", StringName("?")}});
	// A machine that has just started came from nowhere; the empty name has to replace the
	// question mark, or an old answer would stand.
	expect_led("", "");
}

TEST_F(MachineActionsTest, GetStateAsksAnyMachine) {
	const Ref<Resource> combat = state("Combat", Array());
	combat->set("sub_states", Array::make(hearing("Aiming", {{"GO", "Firing"}}), state("Firing", Array())));
	Node *guard = play_beside("Guard", Array::make(combat));
	const Ref<Resource> ask = make(
			"SCGetStateAction", {{"machine_path", part_of(guard)}, {"store_in", "doing"}, {"run_mode", EVERY_FRAME}});
	play_states(Array::make(hearing("Asking", {{"FINISHED", "Done"}}, Array::make(ask)),
			state("Done", Array::make(make("SCGetStateAction", {{"store_in", "own"}})))));
	// The answer is the innermost state, Aiming, and not Combat around it.
	expect_same(value("doing"), "Aiming", "as it is entered");
	send(guard, "GO");
	idle();
	expect_same(value("doing"), "Firing", "a frame later");
	guard->call("stop");
	idle();
	expect_same(value("doing"), "", "a stopped machine is in no state");

	ask->set("run_mode", 0);
	idle();
	EXPECT_EQ(now(), "Done") << "nothing repeats any more";
	EXPECT_EQ(value("own"), Variant("Done"));
}

TEST_F(MachineActionsTest, GoToPreviousStateGoesBack) {
	const Array go_back = Array::make(make("SCGoToPreviousStateAction"));
	const Ref<Resource> post = hearing("Post", {{"HIT", "Stunned"}});
	post->set("sub_states", Array::make(hearing("Patrolling", {{"SEEN", "Chasing"}}), state("Chasing", Array())));
	play_states(Array::make(post, state("Stunned", go_back)));
	// SEEN moves on from Patrolling, the state that Post begins with. Going back must lead to
	// Chasing, where Stunned was entered from, and not start Post over.
	send(machine, "SEEN");
	send(machine, "HIT");
	EXPECT_EQ(now(), "Chasing");
	EXPECT_EQ(Array(machine->call("active_states")).size(), 2) << "with the state around it";
	EXPECT_EQ(warnings, Words{});
	memdelete(machine);

	play_states(Array::make(hearing("Round", {{"AGAIN", "Round"}}, go_back)));
	// Starting in Round has already brought a warning, as there is nothing to go back to at the
	// start.
	warnings.clear();
	send(machine, "AGAIN");
	EXPECT_EQ(warnings,
			Words{"Go To Previous State on Machine: Round came from itself, so going back leaves it where it is."});
}

// Else two states that go back lead to each other for ever.
TEST_F(MachineActionsTest, GoingBackTwiceLeadsTwoStepsBack) {
	const auto back_after = [](double p_seconds) {
		return Array::make(make("SCWaitAction", {{"seconds", p_seconds}}),
				make("SCGoToPreviousStateAction", {{"wait_for_previous", true}}));
	};
	// hit and ice lead from Patrol over Stunned to Frozen. After 0.5 seconds Frozen goes back to
	// Stunned, and 0.5 seconds later Stunned has to go back to Patrol, although the machine last
	// came from Frozen. Both fit into the 1.1 seconds of the run.
	play_states(Array::make(hearing("Patrol", {{"hit", "Stunned"}}),
			hearing("Stunned", {{"ice", "Frozen"}}, back_after(0.5)), state("Frozen", back_after(0.5))));
	for (int times = 0; times < 2; times++) {
		send(machine, "hit");
		run(0.2);
		send(machine, "ice");
		run(1.1);
		EXPECT_EQ(now(), "Patrol") << times;
	}
	memdelete(machine);

	// In inner states, and over a state that was begun anew on the way.
	const Ref<Resource> options = hearing("Options", {{"anew", "Options"}});
	options->set(
			"sub_states", Array::make(hearing("Sound", {{"next", "Mixer"}}), hearing("Mixer", {{"next", "Sound"}})));
	play_states(Array::make(hearing("Main", {{"options", "Options"}}), options));
	// The way is Main, Sound, Mixer, then Sound once more as anew restarts Options, and Mixer.
	// Going back gives Sound and then Main: the round trip in between is dropped, or Sound would
	// lead to Mixer again.
	for (const char *event : {"options", "next", "anew", "next"}) {
		send(machine, event);
	}
	EXPECT_EQ(now(), "Mixer");
	for (const char *page : {"Sound", "Main"}) {
		SCMachineBase *menu = Object::cast_to<SCMachineBase>(machine);
		menu->go_back_to(menu->last_other_state());
		EXPECT_EQ(now(), page);
	}
	// At the start of the way there is nothing left to go back to, and null says so.
	EXPECT_TRUE(Object::cast_to<SCMachineBase>(machine)->last_other_state().is_null());
}

// ---- Enable Machine ----

TEST_F(MachineActionsTest, EnableMachineSwitchesOthers) {
	enum { START, STOP, RESTART, PAUSE, RESUME };
	const Array tell = Array::make(make("SCSendEventAction", {{"event_name", "READY"}}));
	Node *other = play_beside("Trap", Array::make(hearing("Set", {{"GO", "Sprung"}}, tell), state("Sprung", Array())));
	// Trap is moved off its first state, so that the state shows whether a restart has taken
	// place.
	send(other, "GO");
	heard_by(other);
	struct Case {
		int what;
		const char *state;
		bool paused;
		Words sent;
	};
	// The steps build on each other, so their order counts. START leaves a running machine alone,
	// RESTART also starts a stopped one, and 99, which is none of the five choices, changes
	// nothing.
	const Case steps[] = {
			{START, "Sprung", false, {}},
			{PAUSE, "Sprung", true, {}},
			{RESUME, "Sprung", false, {}},
			{RESTART, "Set", false, {"READY"}},
			{STOP, "", false, {}},
			{RESTART, "Set", false, {"READY"}},
			{STOP, "", false, {}},
			{START, "Set", false, {"READY"}},
			{99, "Set", false, {}},
	};
	for (const Case &step : steps) {
		play(Array::make(make(
				"SCEnableMachineAction", {{"machine_path", other->get_parent()->get_path()}, {"what", step.what}})));
		EXPECT_EQ(now(other), step.state) << step.what;
		EXPECT_EQ((bool)other->call("is_paused"), step.paused) << step.what;
		EXPECT_EQ(heard_by(other), step.sent) << step.what;
		memdelete(machine);
	}
}

TEST_F(MachineActionsTest, AllMachinesOfACharacterAreReached) {
	enum { PAUSE = 3, RESUME = 4 };
	const Array states = Array::make(hearing("Still", {{"GO", "Gone"}}), state("Gone", Array()));
	Node *legs = play_beside("Hero", states), *hero = legs->get_parent();
	Node *arms = play_states(states, {}, hero);
	for (const bool one : {false, true}) {
		// The path to the body stands for all the machines in it, a path to a machine for that one
		// alone.
		const NodePath whom = one ? arms->get_path() : hero->get_path();
		for (const int what : {PAUSE, RESUME}) {
			play(Array::make(make("SCEnableMachineAction", {{"machine_path", whom}, {"what", what}})));
			EXPECT_EQ((bool)arms->call("is_paused"), what == PAUSE) << one;
			EXPECT_EQ((bool)legs->call("is_paused"), what == PAUSE && !one) << one;
			memdelete(machine);
		}
	}
	play(Array::make(make("SCForwardEventsAction", {{"machine_path", hero->get_path()}})));
	send(machine, "GO");
	EXPECT_EQ(now(legs), "Gone");
	EXPECT_EQ(now(arms), "Gone");
}

TEST_F(MachineActionsTest, AMachineHoldsTheRestOfItsOwnCharacter) {
	enum { START, STOP, RESTART, PAUSE, RESUME };
	const auto enable = [](int p_what) {
		// The path starts from the acting machine, so .. is Hero, which holds that machine as well
		// as legs.
		return make("SCEnableMachineAction", {{"machine_path", NodePath("..")}, {"what", p_what}});
	};
	const Ref<Resource> wait = make("SCWaitAction", {{"seconds", 0.3}});
	for (const auto &[off, on] : {std::pair{PAUSE, RESUME}, {STOP, START}, {RESTART, RESUME}}) {
		SCOPED_TRACE(off);
		Node *legs = play_beside("Hero", Array::make(state("Run", Array()))), *hero = legs->get_parent();
		// The acting machine has to leave itself out. If it paused or stopped itself along with
		// legs, it would hang in Film or be in no state, and nothing would undo the switch.
		play_states(Array::make(hearing("Film", {{"FINISHED", "On"}}, Array::make(enable(off), wait)),
							hearing("On", {{"FINISHED", "Over"}}, Array::make(enable(on))), state("Over", Array())),
				{}, hero);
		run(0.1);
		EXPECT_EQ((bool)legs->call("is_paused"), off == PAUSE);
		EXPECT_EQ(now(legs), off == STOP ? "" : "Run");
		run(0.4);
		EXPECT_EQ(now(), "Over");
		EXPECT_FALSE((bool)legs->call("is_paused"));
		EXPECT_EQ(now(legs), "Run");
		memdelete(hero);
	}
}

TEST_F(MachineActionsTest, EnableMachineWorksOnItsOwnMachine) {
	enum { START, STOP, RESTART, PAUSE, RESUME };
	const auto enable = [](int p_what) {
		return make("SCEnableMachineAction", {{"machine_path", NodePath(".")}, {"what", p_what}});
	};
	const Ref<Resource> wait = make("SCWaitAction", {{"seconds", 10.0}});
	for (const auto &[what, after] : {std::pair{STOP, ""}, {RESTART, "First"}, {PAUSE, "Second"}}) {
		// Both states lead to Wrong on FINISHED, and the Wait is far longer than the run. Reaching
		// Wrong would mean that the machine finished a state although it had just been stopped,
		// restarted or paused.
		play_states(Array::make(hearing("First", {{"GO", "Second"}, {"FINISHED", "Wrong"}}, Array::make(wait)),
				hearing("Second", {{"FINISHED", "Wrong"}}, Array::make(enable(what), wait)), state("Wrong", Array())));
		send(machine, "GO");
		run(0.1);
		EXPECT_EQ(now(), after) << what;
		memdelete(machine);
	}

	// The restart enters the same state, which restarts the machine again. The machine has to
	// break this off by stopping with one error.
	play(Array::make(enable(RESTART)));
	EXPECT_EQ(now(), "");
	EXPECT_EQ(take_errors(), 1u) << "a machine that starts itself for ever is stopped";
}

// ---- Machine Variable ----

TEST_F(MachineActionsTest, MachineVariableCarriesValues) {
	enum { GET, SET, ADD };
	struct Case {
		const char *what;
		int direction;
		Variant theirs;
		Variant mine;
		double amount;
		Variant theirs_after;
		Variant mine_after;
	};
	// Between numbers, what is written takes on the type of their variable: 3 becomes 3.0 in a
	// float. An int stays an int when half is added, and 5.5 is rounded to 6. Null counts as 0 and
	// ends up as the float 3.0, while a bool isn't taken for a number and stays true. Otherwise
	// the type goes along with the value, as when "key" replaces an int.
	const Case cases[] = {
			{"get", GET, "key", 1, 0, "key", "key"},
			{"set", SET, "key", 1, 0, 1, 1},
			{"set a float to a whole number", SET, 2.5, 3, 0, 3.0, 3},
			{"add to an int", ADD, 5, 1, -1, 4, 1},
			{"add half to an int", ADD, 5, 1, 0.5, 6, 1},
			{"add to a float", ADD, 2.5, 1, -1, 1.5, 1},
			{"add to nothing", ADD, Variant(), 1, 3, 3.0, 1},
			{"add to a bool", ADD, true, 1, 3, true, 1},
	};
	for (const Case &each : cases) {
		Node *other = play_beside("Enemy", Array::make(state("Idle", Array())), {{"theirs", each.theirs}});
		play(Array::make(make("SCMachineVariableAction",
					 {{"machine_path", part_of(other)}, {"direction", each.direction}, {"their_variable", "theirs"},
							 {"my_variable", "mine"}, {"amount", each.amount}})),
				{{"mine", each.mine}});
		expect_same(other->call("get_value", "theirs"), each.theirs_after, each.what);
		expect_same(value("mine"), each.mine_after, each.what);
		memdelete(machine);
		memdelete(other->get_parent());
	}
}

TEST_F(MachineActionsTest, MachineVariableSharesNoList) {
	Node *other = play_beside("Enemy", Array::make(state("Idle", Array())), {{"list", Array::make(Array())}});
	play(Array::make(make("SCMachineVariableAction",
			{{"machine_path", part_of(other)}, {"their_variable", "list"}, {"my_variable", "list"},
					{"run_mode", EVERY_FRAME}})));
	// An Array shares its contents when it is copied, so this changes the list inside of the one
	// that `machine` holds. Theirs stays empty only if the value was copied to its full depth.
	Array(Array(value("list"))[0]).push_back(1);
	EXPECT_EQ(other->call("get_value", "list"), Variant(Array::make(Array())));
	idle();
	EXPECT_EQ(value("list"), Variant(Array::make(Array()))) << "and it is read again each frame";
}

// ---- Run Template ----

namespace {

// Adds what the tests of Run Template have in common: templates that work until told to end, and a
// machine that runs one in its state Busy. The running template is a machine of its own, which
// lies beside the outer one under the same parent and is found there by name.
class RunTemplateTest : public MachineActionsTest {
protected:
	/// What an inner machine does shows as the priority of the node that it works on.
	static Ref<Resource> mark(int p_number) {
		// The priority starts at 0, so a 7 on a node proves that the inner machine ran its action
		// on that very node.
		return make("SCSetPropertyAction", {{"property", "process_priority"}, {"value", p_number}});
	}
	static Ref<Resource> running(const Ref<Resource> &p_template, const Settings &p_settings = {}) {
		const Ref<Resource> action = make("SCRunTemplateAction", p_settings);
		action->set("template", p_template);
		return action;
	}
	/// Two states: the machine works in the first, and END leads on from it to an end state.
	static Ref<Resource> working(const Array &p_actions = Array(), const Array &p_variables = Array()) {
		// Ended is an end state, and coming to it is what finishes the template; Working by itself
		// lasts until END.
		return design(Array::make(hearing("Working", {{"END", "Ended"}}, p_actions),
							  with(state("Ended", Array()), "is_end_state", true)),
				p_variables);
	}
	/// Runs the action in a state that FINISHED and LEAVE lead on from.
	Node *play_running(const Ref<Resource> &p_action, const Settings &p_variables = {}, Node *p_target = nullptr) {
		return play_states(
				Array::make(hearing("Busy", {{"FINISHED", "Done"}, {"LEAVE", "Left"}}, Array::make(p_action)),
						state("Done", Array()), state("Left", Array())),
				p_variables, p_target);
	}
	Node *inner(const char *p_name = "RunningTemplate") const {
		return machine->get_parent()->get_node_or_null(NodePath(p_name));
	}
};

} // namespace

TEST_F(RunTemplateTest, WorksUntilItIsDone) {
	struct Case {
		const char *done_event;
		const char *sent;
		const char *state;
	};
	// The template is done when it comes to its end state or when done_event is sent to it, though
	// no transition hears Done. With an empty done_event or another event it works on.
	for (const Case &each : {Case{"Done", "END", "Done"}, Case{"Done", "Done", "Done"}, Case{"", "Done", "Busy"},
				 Case{"Done", "HELLO", "Busy"}}) {
		Node *npc = add("Npc");
		play_running(running(working(Array::make(mark(7))), {{"done_event", each.done_event}}), {}, npc);
		EXPECT_EQ(npc->get_process_priority(), 7) << "it starts at once, on the same node";
		run(0.1);
		EXPECT_EQ(now(), "Busy");
		send(inner(), each.sent);
		// The end isn't passed on inside of send(): the outer state changes a little later, when
		// the inner machine is through with the event.
		EXPECT_EQ(now(), "Busy") << "what the inner machine is doing comes first";
		run(0.05);
		EXPECT_EQ(now(), each.state) << each.sent;
		EXPECT_EQ(inner() != nullptr, now() == "Busy") << "it goes with its state";
		memdelete(npc);
	}
}

TEST_F(RunTemplateTest, SharesVariables) {
	const Ref<Resource> action =
			running(working(Array(), Array::make(variable("score", 1), variable("list", Array()), variable("own", 1))),
					{{"shared_variables", Array::make("score", "list", "missing", "own")}});
	// END finishes the template by itself, while LEAVE takes the outer machine out of the state
	// and the template with it. Both ways have to bring the variables back.
	for (const char *way_out : {"END", "LEAVE"}) {
		const Array list = Array::make(Array());
		play_running(action, {{"score", 5}, {"list", list}});
		EXPECT_EQ(inner()->call("get_value", "score"), Variant(5));
		EXPECT_EQ(inner()->call("get_value", "list"), Variant(list));
		EXPECT_EQ(inner()->call("has_value", "missing"), Variant(false));
		Array(Array(inner()->call("get_value", "list"))[0]).push_back(1);
		EXPECT_EQ(value("list"), Variant(Array::make(Array()))) << "a copy of its own";
		inner()->call("set_value", "score", 9);

		send(*way_out == 'E' ? inner() : machine, way_out);
		run(0.02);
		EXPECT_EQ(value("score"), Variant(9)) << way_out;
		EXPECT_EQ(value("list"), Variant(Array::make(Array::make(1)))) << way_out;
		EXPECT_EQ(value("own"), Variant(1)) << way_out;
		memdelete(machine);
	}
}

TEST_F(RunTemplateTest, KeepsWhatOthersChangeMeanwhile) {
	const Ref<Resource> count =
			make("SCSetVariableAction", {{"variable_name", "score"}, {"operation", 1}, {"value", 1}});
	const Ref<Resource> counting = working(
			Array::make(count), Array::make(variable("score", 0), variable("health", 0), variable("foe", Variant())));
	const Array shared = Array::make("score", "health", "foe");
	// Two templates share the same variables at once. Both start from 5 and reach 6, so what comes
	// back has to be the difference: 5 + 1 + 1 = 7, where writing back the value would give 6.
	play_states(Array::make(hearing("Busy", {{"LEAVE", "Left"}},
									Array::make(running(counting, {{"shared_variables", shared}}),
											running(counting, {{"shared_variables", shared}}))),
						state("Left", Array())),
			{{"score", 5}, {"health", 100}, {"foe", Variant()}});
	// health and foe change outside while the templates hold 100 and null. Neither template
	// touched them, so their old values must not be written over the new ones.
	set_value("health", 70);
	set_value("foe", root);
	send(machine, "LEAVE");
	EXPECT_EQ(value("score"), Variant(7)) << "both count";
	EXPECT_EQ(value("health"), Variant(70));
	EXPECT_EQ(value("foe"), Variant(root));
}

TEST_F(RunTemplateTest, BringsVariablesOutOfTemplatesInsideOfOthers) {
	const Settings sharing = {{"shared_variables", Array::make("score")}};
	const Array score = Array::make(variable("score", 0));
	const Ref<Resource> count =
			make("SCSetVariableAction", {{"variable_name", "score"}, {"operation", 1}, {"value", 5}});
	// The score goes in as 1 through both templates, becomes 6 in the innermost, and has to come
	// out of that one before the middle hands on its own; the other order would bring out 1.
	const Ref<Resource> middle = working(Array::make(running(working(Array::make(count), score), sharing)), score);
	for (const bool stops : {false, true}) {
		play_running(running(middle, sharing), {{"score", 1}});
		if (stops) {
			machine->call("stop");
		} else {
			send(machine, "LEAVE");
		}
		EXPECT_EQ(value("score"), Variant(6)) << (stops ? "stopped" : "left");
		memdelete(machine);
	}
}

// The potion is drunk inside of the template, and lasts longer than that.
TEST_F(RunTemplateTest, HandsBoostsOverAndBack) {
	const auto boost = [](double p_factor, double p_seconds) {
		return make("SCModifyStatAction",
				{{"variable_name", "speed"}, {"change", 1}, {"amount", p_factor},
						{"source", vformat("times %f", p_factor)}, {"for_seconds", p_seconds}});
	};
	const Ref<Resource> walk = make("SCSetVariableAction", {{"variable_name", "speed"}, {"value", 100.0}});
	play_running(running(working(Array::make(walk, boost(3, 1)), Array::make(variable("speed", 0.0))),
						 {{"shared_variables", Array::make("speed")}}),
			{{"speed", 100.0}});
	// Entered by hand on the outer machine after the template has begun. It doubles the outer
	// speed for 0.3 seconds and is over by the check below, while the inner speed stays at 100
	// times 3.
	boost(2, 0.3)->call("enter", machine, 0);
	run(0.5);
	EXPECT_EQ(inner()->call("get_value", "speed"), Variant(300.0));
	EXPECT_EQ(value("speed"), Variant(100.0));
	// The inner boost has run for 0.5 of its 1 second. It comes out with its remaining half
	// second, so after 0.6 more the speed is back at 100.
	send(machine, "LEAVE");
	EXPECT_EQ(value("speed"), Variant(300.0));
	run(0.6);
	EXPECT_EQ(value("speed"), Variant(100.0));
}

TEST_F(RunTemplateTest, HearsWhatItsCharacterIsTold) {
	Node *door = add("Door");
	play_running(running(working()), {}, door);
	// enable() plays further machines, which take the place of `machine`, so the one on the door
	// is kept here and the inner one is looked up through the door.
	Node *const outer = machine;
	const auto inside = [&] { return door->get_node_or_null(NodePath("RunningTemplate")); };
	const auto state_inside = [&] { return inside() ? now(inside()) : "none"; };
	const auto enable = [&](int p_what) {
		play(Array::make(make("SCEnableMachineAction", {{"machine_path", door->get_path()}, {"what", p_what}})));
		run(0.02);
	};
	// Told to the door and not to a machine, END has to reach the inner one too; the outer has no
	// transition for it.
	ClassDB::class_call_static("SCMachine", "tell", door, "END");
	EXPECT_EQ(state_inside(), "Ended");
	run(0.05);
	EXPECT_EQ(now(outer), "Done");

	// Who switches the character switches the whole of it, as before.
	enum { START, STOP, RESTART, PAUSE, RESUME };
	enable(RESTART);
	EXPECT_EQ(state_inside(), "Working");
	// The restart enters Busy anew and brings one new inner machine, with none left over from
	// before.
	EXPECT_EQ(door->get_child_count(), 2);
	enable(PAUSE);
	EXPECT_TRUE(inside()->call("is_paused"));
	enable(RESUME);
	EXPECT_FALSE(inside()->call("is_paused"));
	enable(STOP);
	EXPECT_EQ(state_inside(), "none");
}

TEST_F(RunTemplateTest, ACopyOfItsCharacterRunsItsOwn) {
	Node *npc = add("Npc");
	play_running(running(working()), {}, npc);
	play(Array::make(make("SCDuplicateAction", {{"node_path", npc->get_path()}, {"store_in", "copy"}})),
			{{"copy", Variant()}});
	const Node *copy = live_node(value("copy"));
	ASSERT_NE(copy, nullptr);
	// The copy is made while the template runs. It has to end up with its machine and one inner
	// machine; the inner one copied along, plus a second one started by Busy, would make three
	// children.
	EXPECT_EQ(copy->get_child_count(), 2);
	EXPECT_EQ(now(copy->get_node_or_null(NodePath("RunningTemplate"))), "Working");
}

// Each copy begins by copying itself, and calls all the others back to their beginning.
TEST_F(RunTemplateTest, EndsAStormOfCopiesThatCallEachOther) {
	const Ref<Resource> call = make("SCSendEventAction", {{"event_name", "again"}, {"reach", 2}}),
						copy = make("SCDuplicateAction", {{"node_path", NodePath("..")}});
	Node *npc = add("Npc");
	// again restarts First, which copies the node and runs a template that sends again, so the
	// copies and the calls keep feeding each other. Run Template has to break this off with a
	// warning of its own, or it would go on without end.
	play_template(design(Array::make(hearing(
						  "First", {{"again", "First"}}, Array::make(copy, running(working(Array::make(call))))))),
			npc);
	run(0.1);
	const auto blames = [](const std::string &each) { return each.find("Run Template on") == 0; };
	EXPECT_TRUE(std::any_of(warnings.begin(), warnings.end(), blames));
	errors.clear();
}

TEST_F(RunTemplateTest, TakesVariablesBackOnlyOnce) {
	play_running(running(working(), {{"shared_variables", Array::make("score")}}), {{"score", 5}});
	send(inner(), "END");
	// The template has ended, but the outer machine hasn't got round to it yet. LEAVE takes the
	// variables back now, with 5 in score; the end that is still waiting must not take them back
	// again over the 0 set next.
	send(machine, "LEAVE");
	set_value("score", 0);
	run(0.1);
	EXPECT_EQ(value("score"), Variant(0));
	EXPECT_EQ(now(), "Left");
}

TEST_F(RunTemplateTest, BeginsAsSoonAsItsParentIsFree) {
	const Ref<Resource> open = working(Array::make(mark(7)));
	open->set_path("res://open_door.tres");
	const Array states =
			Array::make(hearing("Busy", {{"LEAVE", "Left"}, {"AGAIN", "Busy"}}, Array::make(running(open))),
					state("Left", Array()));
	const auto come_in = [&](Node *p_npc) {
		root->add_child(p_npc);
		run(0.02);
		p_npc->set_process_priority(0);
	};
	struct Case {
		const char *what;
		/// Whether the template has done its work at once, and whether it has when the state is left at once.
		int at_once, when_left;
		std::function<void(Node *)> begin;
		/// The engine complains where it doesn't tell beforehand that the parent is busy.
		size_t errors = 0;
	};
	// Godot refuses add_child() on a parent that is busy with its children, so the inner machine
	// can't always be put in at once. A 7 in the first number means that the work was done all the
	// same, a 0 that it comes later. The second number tells what is there if LEAVE comes right
	// after the beginning.
	const Case cases[] = {
			{"a new parent", 7, 7, [&](Node *p_npc) { root->add_child(p_npc); }},
			{"one that is moved", 7, 7,
					[&](Node *p_npc) {
						come_in(p_npc);
						p_npc->reparent(add("Room"));
					}},
			{"one that is switched on", 0, 7,
					[&](Node *p_npc) {
						p_npc->set_process_mode(Node::PROCESS_MODE_DISABLED);
						come_in(p_npc);
						p_npc->set_process_mode(Node::PROCESS_MODE_INHERIT);
					}},
			{"one that calls all its children", 0, 0,
					[&](Node *p_npc) {
						come_in(p_npc);
						p_npc->propagate_call("send_event", Array::make("AGAIN"));
					},
					1},
	};
	for (const Case &each : cases) {
		for (const bool leaves : {false, true}) {
			Node *npc = memnew(Node);
			npc->add_child(new_machine({{"states", states}, {"initial_state", states[0]}}));
			each.begin(npc);
			EXPECT_EQ(npc->get_process_priority(), each.at_once) << each.what;
			if (leaves) {
				send(machine, "LEAVE");
			}
			// Gives time for what was put off. A template whose state was left in the meantime
			// must not stay behind, so the machine is then the node's one child.
			run(0.1);
			EXPECT_EQ(npc->get_process_priority(), leaves ? each.when_left : 7) << each.what;
			EXPECT_EQ(npc->get_child_count(), leaves ? 1 : 2) << each.what;
			EXPECT_EQ(inner("RunningOpenDoor") == nullptr, leaves) << each.what;
			EXPECT_EQ(take_errors(), each.errors) << each.what;
			memdelete(npc);
		}
	}
}

TEST_F(RunTemplateTest, RunsNoTemplateInsideItself) {
	// One that is used twice, beside itself and inside another, is no circle.
	const Ref<Resource> innermost = working(Array::make(mark(7)));
	const Ref<Resource> around = working(Array::make(running(innermost)));
	Node *npc = add("Npc");
	play(Array::make(running(around), running(innermost)), {}, npc);
	// The machine, the two templates it runs and the one inside `around`: inner machines lie
	// beside each other under the node, however deep they are nested.
	EXPECT_EQ(npc->get_child_count(), 4);
	EXPECT_EQ(warnings, Words{});
	memdelete(machine);

	// Directly, and by way of another template.
	const Ref<Resource> action = make("SCRunTemplateAction");
	const Ref<Resource> circle = working(Array::make(action));
	circle->set("display_name", "Circle");
	for (const Ref<Resource> &inside :
			{circle, with(working(Array::make(running(circle))), "display_name", "Circle")}) {
		// The template has to exist before it can be put into its own action, so the circle is
		// closed here.
		action->set("template", inside);
		warnings.clear();
		play_template(circle, npc);
		run(0.1);
		ASSERT_EQ(warnings.size(), 1u);
		EXPECT_NE(warnings[0].find("would run Circle inside itself again and again"), std::string::npos) << warnings[0];
		memdelete(machine);
	}
	// Template and action hold references to each other, and counted references in a circle are
	// not freed by themselves. Emptying the action lets both go.
	action->set("template", Variant());
}

TEST_F(RunTemplateTest, NeedsANodeToWorkOn) {
	const Array states = Array::make(hearing("Idle", {{"GO", "Busy"}}),
			hearing("Busy", {{"FINISHED", "Done"}}, Array::make(running(working(Array::make(mark(7)))))),
			state("Done", Array()));
	Node *npc = add("Npc");
	const auto play_on_npc = [&] {
		play_states(states);
		machine->call("set_target", npc);
	};
	play_on_npc();
	send(machine, "GO");
	EXPECT_EQ(npc->get_process_priority(), 7) << "it needn't be the parent";
	EXPECT_EQ(now(), "Busy");
	memdelete(machine);

	play_on_npc();
	// npc still exists here but is outside of the tree, which has to end like a freed one: the
	// state finishes, with a warning.
	root->remove_child(npc);
	send(machine, "GO");
	EXPECT_EQ(now(), "Done");
	memdelete(machine);

	play_on_npc();
	memdelete(npc);
	send(machine, "GO");
	EXPECT_EQ(now(), "Done");
	ASSERT_EQ(warnings.size(), 2u);
	EXPECT_TRUE(
			warnings[1].starts_with("Run Template on Machine: this Machine has no node to work on, so the template"))
			<< warnings[1];

	// Nor can there be a machine beside one that lies in nothing.
	new_machine({{"states", states}, {"initial_state", states[1]}});
	npc = memnew(Node);
	machine->call("set_target", npc);
	machine->call("start");
	EXPECT_EQ(std::exchange(errors, {}), Words{"Parameter \"holder\" is null."});
	memdelete(machine);
	memdelete(npc);
}

// ---- All of them together ----

// Machines that run shared templates full of machine actions, while nodes and machines come and go. Under the
// sanitizers it shows whatever would be touched after it went.
TEST_F(RunTemplateTest, MachinesDoAnythingToEachOther) {
	// Seeded with the number of the round further down, so the same build draws the same numbers
	// again when a round fails.
	std::mt19937 random;
	const auto below = [&](int p_limit) { return (int)(random() % (unsigned)p_limit); };
	const auto some_event = [&] { return std::array{"A", "B", "C", "FINISHED", "Done"}[(size_t)below(5)]; };
	const auto some_state = [&] { return std::array{"S0", "S1", "S2", "S3"}[(size_t)below(4)]; };
	std::vector<Node *> nodes;
	Array templates;

	const auto some_action = [&] {
		// Seven times in eight the path leads from a machine up to its node and over to one of N0
		// to N3, which may be its own node again or outside of the tree by now; else it is the
		// machine itself. Inner machines lie at the same depth, so the path fits them too.
		const Variant path = below(8) ? NodePath(vformat("../../N%d", below(4))) : NodePath(".");
		const Variant shared = Array::make("x", "y");
		const std::vector<std::pair<const char *, Settings>> kinds = {
				{"SCCancelDelayedEventsAction", {}},
				{"SCEnableMachineAction", {{"machine_path", path}, {"what", below(5)}}},
				{"SCForwardEventsAction", {{"machine_path", path}, {"set_as_handled", below(2) == 0}}},
				{"SCGetPreviousStateAction", {{"store_in", "y"}}},
				{"SCGetStateAction", {{"machine_path", path}, {"store_in", "y"}, {"run_mode", below(2)}}},
				{"SCGoToPreviousStateAction", {}},
				{"SCMachineVariableAction",
						{{"machine_path", path}, {"direction", below(3)}, {"their_variable", "x"}, {"my_variable", "x"},
								{"run_mode", below(2)}}},
				{"SCRunTemplateAction",
						{{"template", templates[below(3)]}, {"shared_variables", shared},
								{"done_event", some_event()}}},
				{"SCSendEventAction",
						{{"event_name", some_event()}, {"reach", 3}, {"to_node_path", path},
								{"delay", below(2) * 0.02}}},
				{"SCWaitAction", {{"seconds", 0.03}}},
		};
		const auto &[kind, settings] = kinds[(size_t)below((int)kinds.size())];
		return with(make(kind, settings), "wait_for_previous", below(3) == 0);
	};
	const auto free_or_stop_one = [&] {
		Node *node = nodes[(size_t)below(4)];
		Node *one = node->get_child_count() ? node->get_child(0) : nullptr;
		if (one && below(2)) {
			memdelete(one);
		} else if (one) {
			one->call("stop");
		}
	};

	for (unsigned round = 0; round < 40; round++) {
		random.seed(round);
		nodes = {add("N0"), add("N1"), add("N2"), add("N3")};
		// All three exist before one is filled, because an action may run one of the others or the
		// template that it lies in.
		templates = Array::make(make("SCMachineTemplate"), make("SCMachineTemplate"), make("SCMachineTemplate"));
		for (int64_t i = 0; i < templates.size(); i++) {
			Array states;
			for (const char *name : {"S0", "S1", "S2", "S3"}) {
				states.push_back(with(hearing(name, {{some_event(), some_state()}, {some_event(), some_state()}},
											  Array::make(some_action(), some_action(), some_action())),
						"is_end_state", below(4) == 0));
			}
			const Ref<Resource> made = templates[i];
			made->set("states", states);
			made->set("initial_state", states[0]);
			made->set("variables", Array::make(variable("x", 1), variable("y", "")));
		}
		for (Node *node : nodes) {
			// About one change of state in 40 frees or stops a machine from inside of the signal,
			// and it may be the very machine that is changing.
			play_template(templates[below(3)], node)->connect("state_changed", doing([&] {
				if (below(40) == 0) {
					free_or_stop_one();
				}
			}));
		}
		for (int frame = 0; frame < 60; frame++) {
			Node *node = nodes[(size_t)below(4)];
			// A node that was taken out comes back as soon as it is drawn again; one in the tree
			// is taken out one time in ten, and else one of its machines gets an event.
			if (!node->get_parent()) {
				root->add_child(node);
			} else if (below(10) == 0) {
				root->remove_child(node);
			} else if (node->get_child_count()) {
				send(node->get_child(below(node->get_child_count())), some_event());
			}
			idle();
		}

		// They may start each other again for a while.
		for (int i = 0; i < 100; i++) {
			if (Node *node = nodes[(size_t)i % 4]; node->get_child_count()) {
				node->get_child(0)->call("stop");
			}
		}
		idle();
		for (Node *node : nodes) {
			// Once its machine has stopped, the inner ones must be gone. A node has no child left
			// if its machine was freed.
			EXPECT_LE(node->get_child_count(), 1) << "an inner machine is left in round " << round;
			memdelete(node);
		}
		// Some of the designs lead round in circles.
		std::erase_if(
				errors, [](const std::string &p_error) { return p_error.find("in one frame") != std::string::npos; });
		ASSERT_EQ(errors, Words{}) << round;
		for (int64_t i = 0; i < templates.size(); i++) {
			// Templates that run each other hold references in a circle; emptying them lets all of
			// them go.
			Ref<Resource>(templates[i])->set("states", Array());
			Ref<Resource>(templates[i])->set("initial_state", Variant());
		}
	}
}

TEST_F(RunTemplateTest, PausesAndGoesOnWithItsMachine) {
	const Ref<Resource> counting =
			working(Array::make(make("SCSetVariableAction",
							{{"variable_name", "ticks"}, {"operation", 1}, {"value", 1}, {"run_mode", EVERY_FRAME}})),
					Array::make(variable("ticks", 0)));
	play_running(running(counting));
	const auto ticks_in = [&](double p_seconds) {
		const int before = inner()->call("get_value", "ticks");
		run(p_seconds);
		return (int)inner()->call("get_value", "ticks") - before;
	};
	run(0.1);
	machine->call("set_paused", true);
	// Pausing the outer machine has to hold the inner one too, which lies beside it and not under
	// it.
	EXPECT_EQ(ticks_in(0.5), 0);
	machine->call("set_paused", false);
	EXPECT_GT(ticks_in(0.5), 25);
	// The inner machine is a sibling and doesn't inherit this mode, so it has to be given it on
	// purpose to run on while the tree is paused.
	machine->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	tree->set_pause(true);
	EXPECT_GT(ticks_in(0.5), 25) << "the game is paused, and its machine runs on";
}
