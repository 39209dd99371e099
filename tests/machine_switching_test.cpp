// From state to state: what survives a switch, what is left and in which order, and what happens when an action stops,
// starts, frees or switches its own machine in the middle of it.
#include "actor_stage.h"

#include "sc_machine.h"

using namespace stage;

namespace {

// Each test builds a small design whose actors write their calls to the log, plays it, sends
// events and compares what was written. Since told hands out the log and empties it, a bare call
// of told drops what came before, and each comparison covers only the steps since the last one.
class MachineSwitchingTest : public ActorStage {
protected:
	/// A state whose one actor is called like it.
	Ref<Resource> acting(
			const char *p_name, const Array &p_transitions = Array(), const Array &p_sub_states = Array()) {
		return with(state(p_name, Array::make(actor(p_name)), p_transitions), "sub_states", p_sub_states);
	}
	static Ref<Resource> region(const Array &p_states) {
		return make("SCMachineParallelState", {{"states", p_states}});
	}
	// Needs a state whose first action is an Actor, as acting makes them.
	static Ref<Actor> actor_of(const Ref<Resource> &p_state) { return ((Array)p_state->get("actions"))[0]; }
	/// What state_changed says, as "A>B".
	void hear_changes() {
		m->connect("state_changed", answering([this](const Variant **p_states, int) {
			// Goes into the same log as the calls of the actors, so a test also proves where
			// between exit and enter the change is told.
			log.push_back(text(*p_states[0]) + ">" + text(*p_states[1]) + " changed");
			return Variant();
		}));
	}
};

} // namespace

TEST_F(MachineSwitchingTest, ASwitchKeepsWhatLiesOnTheWay) {
	const Ref<Resource> run_state = acting("Run");
	const Ref<Resource> walk = acting("Walk", Array::make(transition("go", "Run")));
	// The first state of a list is where it begins, so Ground starts in Walk although Run could be
	// meant as well.
	const Ref<Resource> ground =
			acting("Ground", Array::make(transition("jump", "Fall")), Array::make(walk, run_state));
	const Ref<Resource> air = acting("Air", Array(), Array::make(acting("Rise"), acting("Fall")));
	start(Array::make(ground, air));
	EXPECT_EQ(told(), (Log{"Ground enter", "Walk enter"}));
	hear_changes();

	// Walk and Run share Ground, so only Walk is left and Ground hears nothing.
	m->send_event("go");
	EXPECT_EQ(states(), "Ground Run");
	EXPECT_EQ(told(), (Log{"Walk exit", "Walk>Run changed", "Run enter"}));
	EXPECT_EQ(m->last_event(), StringName("go"));
	EXPECT_EQ(text(m->previous_state()), "Walk");

	// Run has no transition for this, so the one of Ground around it counts. Fall is entered
	// directly: Air doesn't pass through Rise, its first state.
	m->send_event("jump");
	EXPECT_EQ(states(), "Air Fall");
	EXPECT_EQ(told(), (Log{"Run exit", "Ground exit", "Run>Fall changed", "Air enter", "Fall enter"}));

	// None of these may touch the log. Going to the state that is current already does nothing,
	// yet go_to answers true for it; it answers false only for the name that doesn't exist.
	m->go_to_state(m->get_current_state());
	EXPECT_FALSE(m->go_to("Nowhere"));
	EXPECT_TRUE(m->go_to("Fall"));
	EXPECT_EQ(told(), Log{});
}

TEST_F(MachineSwitchingTest, RegionsSwitchApartAndFinishTogether) {
	const Ref<Resource> end_1 = with(state("End1", Array()), "is_end_state", true);
	const Ref<Resource> end_2 = with(state("End2", Array()), "is_end_state", true);
	// Both has a way out on "go" too, which must give way to the regions. A2 has two ways on "go",
	// and the first one wins.
	const Ref<Resource> both = with(
			acting("Both", Array::make(transition("FINISHED", "Done"), transition("go", "Done"))), "parallel_states",
			Array::make(region(Array::make(acting("A1", Array::make(transition("go", "End1"))), end_1)),
					region(Array::make(acting("A2", Array::make(transition("go", "B2"), transition("go", "End1"))),
							acting("B2", Array::make(transition("on", "End2"))), end_2))));
	start(Array::make(both, state("Done", Array())));
	EXPECT_EQ(states(), "Both A1 A2");
	hear_changes();
	told();
	m->send_event("go");
	// Each region takes it, so the state around them doesn't.
	EXPECT_EQ(states(), "Both End1 B2");
	// The regions switch one after the other, each with its exit, change and enter. End1 has no
	// actor and so no line of its own.
	EXPECT_EQ(told(), (Log{"A1 exit", "A1>End1 changed", "A2 exit", "A2>B2 changed", "B2 enter"}));
	EXPECT_EQ(now(), "End1");
	// The first region stands in its end state by now, but the second doesn't, so Both isn't
	// finished yet.
	m->finish(0);
	EXPECT_EQ(states(), "Both End1 B2");
	// Now B2 goes to End2, both regions are at their end, and the FINISHED of Both leads to Done.
	m->send_event("on");
	EXPECT_EQ(now(), "Done");
}

TEST_F(MachineSwitchingTest, AStateThatFinishesWhileAnotherIsLeftMovesOnAfterwards) {
	const Ref<Resource> left = acting("A1", Array::make(transition("go", "B1")));
	const Ref<Resource> watching = acting("A2", Array::make(transition("FINISHED", "B2")));
	// Leaving A1 changes the variable that A2 watches, so A2 finishes while the first region is
	// between two states. Neither switch may be lost, whichever is carried out first.
	actor_of(left)->on_exit = [](SCMachineBase *m, int) { m->set_value("done", true); };
	actor_of(watching)->watched = PackedStringArray({"done"});
	actor_of(watching)->on_update = [](SCMachineBase *m, int index) { m->finish(index); };
	start(Array::make(with(state("Both", Array()), "parallel_states",
				  Array::make(region(Array::make(left, acting("B1"))), region(Array::make(watching, acting("B2")))))),
			{{"done", false}});
	m->send_event("go");
	EXPECT_EQ(states(), "Both B1 B2");
}

TEST_F(MachineSwitchingTest, AStateThatIsActiveElsewhereIsNoTarget) {
	// Out is running around In, so the first transition can't be taken. It must not swallow the
	// event either: the second one on "go" leads to Next.
	start(Array::make(acting("Out", Array(),
			Array::make(
					acting("In", Array::make(transition("go", "Out"), transition("go", "Next"))), acting("Next")))));
	m->send_event("go");
	EXPECT_EQ(states(), "Out Next");
}

TEST_F(MachineSwitchingTest, ARestartKeepsOnlyTheLastChecks) {
	const Ref<Resource> one = acting("One", Array::make(transition("again", "One")));
	start(Array::make(one));
	// Of the two entries in the slot only check_last may outlive the restart; other has to be gone
	// when One is entered again.
	m->slot(0)["check_last"] = true;
	m->slot(0)["other"] = 1;
	told();
	m->send_event("again");
	EXPECT_EQ(told(), (Log{"One exit", "One enter"}));
	EXPECT_EQ(m->slot(0), Dictionary(m->slot(0)));
	EXPECT_EQ(m->slot(0).size(), 1);
	EXPECT_TRUE(m->slot(0).has("check_last"));
	// The same exit and enter without an event or a transition.
	m->restart_state(one);
	EXPECT_EQ(told(), (Log{"One exit", "One enter"}));
}

TEST_F(MachineSwitchingTest, WhatAStateHoldsMayChangeWhileItIsActive) {
	const Ref<Resource> one = acting("One", Array::make(transition("again", "One")));
	start(Array::make(one, acting("Two")));
	told();
	// A Godot array is a handle to shared storage, so the changes below reach the list of the
	// state without setting it again.
	Array actions = one->get("actions");
	// Leaves One and enters it again. The exits show which actions were entered last time, the
	// enters show the list as it is now.
	const auto next_visit = [&] {
		m->send_event("again");
		return told();
	};
	actions.push_back(actor("added"));
	// The new action waits for the next entry, and since it was never entered there is no exit for
	// it.
	EXPECT_EQ(next_visit(), (Log{"One exit", "One enter", "added enter"}));
	actions[0] = actor("other");
	// The replaced actor still gets its exit although it is no longer in the list; its successor
	// gets only an enter.
	EXPECT_EQ(next_visit(), (Log{"One exit", "added exit", "other enter", "added enter"}));
	actions.remove_at(1);
	EXPECT_EQ(next_visit(), (Log{"other exit", "added exit", "other enter"}));
	one->set("actions", Array::make(actor("new")));
	EXPECT_EQ(next_visit(), (Log{"other exit", "new enter"}));

	// The ways out count at once.
	Array transitions = one->get("transitions");
	// One is active with its old transitions at this moment, and the very next event already
	// follows the new one.
	transitions[0] = transition("again", "Two");
	EXPECT_EQ(next_visit(), (Log{"new exit", "Two enter"}));
}

TEST_F(MachineSwitchingTest, AStateThatLiesInItselfIsEnteredOnce) {
	const Ref<Resource> in = acting("In");
	const Ref<Resource> out = acting("Out", Array(), Array::make(in));
	// Closes a circle: Out holds In, which holds Out.
	in->set("sub_states", Array::make(out));
	start(Array::make(out));
	// Entering stops where the circle closes, with one run for Out and one for In.
	EXPECT_EQ(m->_core_live_runs(), 2);
	m->go_to("Out");
	m->go_to("In");
	// Opens the circle again, as two resources that refer to each other would never be freed.
	in->set("sub_states", Array());
}

// ---- In the middle of a call ----

TEST_F(MachineSwitchingTest, ActionsMayTurnTheirOwnMachineUpsideDown) {
	using Act = std::function<void(SCMachineBase *)>;
	// One way for an action to upset its machine. A null then_in means that the machine must be
	// gone afterwards, an empty one that it stands in no state. The calls are indexed by phase: 0
	// acts in enter, 1 in update, 2 in exit.
	struct Case {
		const char *what;
		Act act;
		const char *then_in;
		/// The calls of the actors A (which acts) and B, which stands below it.
		Log calls[3];
	};
	const Case cases[] = {
			{"stop", [](SCMachineBase *m) { m->stop(); }, "",
					{{"A enter", "A exit"}, {"A update", "A exit", "B exit"}, {"A exit", "B exit"}}},
			{"go", [](SCMachineBase *m) { m->go_to("T"); }, "T",
					{{"A enter", "A exit"}, {"A update", "A exit", "B exit"}, {"A exit", "B exit"}}},
			{"free", [](SCMachineBase *m) { memdelete(m); }, nullptr,
					{{"A enter", "A exit"}, {"A update", "A exit", "B exit"}, {"A exit", "B exit"}}},
			{"free its parent", [](SCMachineBase *m) { memdelete(m->get_parent()); }, nullptr,
					{{"A enter", "A exit"}, {"A update", "A exit", "B exit"}, {"A exit", "B exit"}}},
	};
	for (const Case &each : cases) {
		for (int phase = 0; phase < 3; phase++) {
			SCOPED_TRACE(testing::Message() << each.what << " in phase " << phase);
			const Ref<Actor> a = actor("A");
			bool done = false;
			const Actor::Reaction react = [&](SCMachineBase *m, int) {
				// Acts only once. The act itself brings on the exit of A, and a second round would
				// stop or free what is already being taken apart.
				if (!std::exchange(done, true)) {
					each.act(m);
				}
			};
			(phase == 0 ? a->on_enter : phase == 1 ? a->on_update : a->on_exit) = react;
			// A parent of its own for each round, so that freeing the parent takes only this
			// machine along.
			Node *owner = add("Owner");
			const uint64_t owner_id = owner->get_instance_id();
			// Starts in Idle, so that S is entered by an event the test sends and not during the
			// start.
			play_states(Array::make(state("Idle", Array(), Array::make(transition("go", "S"))),
								state("S", Array::make(a, actor("B")), Array::make(transition("leave", "T"))),
								state("T", Array())),
					{}, owner);
			// Taken while the machine surely exists; after the act the pointers to it may dangle
			// and only the id may be asked.
			const uint64_t id = machine->get_instance_id();
			m = Object::cast_to<SCMachineBase>(machine);
			m->send_event("go");
			// In phase 0 the act has happened by now and its log is still wanted, so nothing is
			// dropped. B is never entered then, as A ended the visit before its turn.
			if (phase > 0) {
				told();
				if (phase == 1) {
					idle();
				} else {
					m->send_event("leave");
				}
			}
			EXPECT_EQ(told(), each.calls[phase]);
			// Two more frames in which nobody may be called: no update or exit may trail behind.
			idle();
			idle();
			EXPECT_EQ(told(), Log{});
			Object *left = ObjectDB::get_instance(id);
			EXPECT_EQ(left != nullptr, each.then_in != nullptr);
			if (left && each.then_in) {
				EXPECT_EQ(now(), each.then_in);
			}
			// The owner is gone already in the rounds where its machine freed it.
			if (Object *still = ObjectDB::get_instance(owner_id)) {
				memdelete(still);
			}
		}
	}
}

TEST_F(MachineSwitchingTest, AStartAskedForWhileLeavingComesAfterwards) {
	const Ref<Resource> one = acting("One", Array::make(transition("go", "Two")));
	bool done = false;
	// The start is asked for in the middle of the switch to Two. The machine still counts as
	// running, finishes leaving One and then starts anew, so Two is never entered.
	actor_of(one)->on_exit = [&](SCMachineBase *m, int) {
		// Only the first exit asks, or a later exit of One would start the machine again.
		if (!std::exchange(done, true)) {
			m->call("start");
			EXPECT_TRUE(m->is_running());
		}
	};
	start(Array::make(one, acting("Two")));
	told();
	m->send_event("go");
	EXPECT_EQ(now(), "One");
	EXPECT_EQ(told(), (Log{"One exit", "One enter"}));
}

TEST_F(MachineSwitchingTest, AnExitMayTakeItsMachineOutAndPutItBack) {
	// Once the machine just comes back, once it is also stopped after that. Coming back leads to
	// One, the state it was leaving, and not to Two; the stop must hold through the next frame
	// too.
	for (const bool stops : {false, true}) {
		const Ref<Resource> one = acting("One", Array::make(transition("go", "Two")));
		bool done = false;
		actor_of(one)->on_exit = [&](SCMachineBase *machine, int) {
			if (!std::exchange(done, true)) {
				root->remove_child(machine);
				root->add_child(machine);
				if (stops) {
					machine->stop();
				}
			}
		};
		start(Array::make(one, acting("Two")));
		m->send_event("go");
		EXPECT_EQ(m->is_running(), !stops);
		idle();
		EXPECT_EQ(m->is_running(), !stops);
		EXPECT_EQ(now(), stops ? "" : "One");
		// The second round starts a machine of its own.
		memdelete(m);
	}
}

TEST_F(MachineSwitchingTest, AMachineThatLeavesTheTreeComesBackToItsStates) {
	const Ref<Resource> both = with(acting("Both"), "parallel_states",
			Array::make(region(Array::make(acting("A1", Array::make(transition("go", "B1"))), acting("B1"))),
					region(Array::make(acting("A2"), acting("B2")))));
	start(Array::make(both));
	m->send_event("go");
	told();
	// Out of the tree the states are exited from the inside out, the regions in their order and
	// Both last.
	root->remove_child(m);
	EXPECT_FALSE(m->is_running());
	EXPECT_EQ(told(), (Log{"B1 exit", "A2 exit", "Both exit"}));
	root->add_child(m);
	// The first region returns to B1, where it was, and not to A1, where a fresh start would
	// begin.
	EXPECT_EQ(states(), "Both B1 A2");
}

TEST_F(MachineSwitchingTest, SaysOnceWhyATransitionIsNeverTaken) {
	// Plays one design and returns the state it ended in together with the warnings it gave.
	const auto play_ready = [this](const Array &p_actions, const char *p_event, const char *p_to_state) {
		play_template(design(Array::make(state("Ready", p_actions, Array::make(transition(p_event, p_to_state))),
									 state("Play", Array())),
				Array::make(variable("n", 0))));
		// The event comes three times, so a warning that is repeated with each try would show up
		// more than once.
		for (int i = 0; i < 3; i++) {
			machine->call("send_event", "go");
			run(0.1);
		}
		const String now = machine->call("get_current_state").stringify();
		memdelete(std::exchange(machine, nullptr));
		// Also empties the warnings, so that the next design starts with none.
		return std::pair(now, std::exchange(warnings, {}));
	};
	// A Set Variable before a Wait of 0.1 seconds. With run mode 0 the first one finishes, with 1
	// it goes on for ever.
	const auto counts = [](int p_run_mode) {
		return Array::make(make("SCSetVariableAction", {{"variable_name", "n"}, {"run_mode", p_run_mode}}),
				make("SCWaitAction", {{"seconds", 0.1}}));
	};
	EXPECT_EQ(play_ready(Array(), "go", "Plai").second,
			Words{"Machine: Ready: the transition \"on go -> Plai\" is never taken, as no state has that name. Pick "
				  "one under To State."});
	EXPECT_EQ(play_ready(counts(1), "FINISHED", "Play").second,
			Words{"Machine: Ready never sends FINISHED, as its action Set Variable never finishes. Set its Run Mode to "
				  "Once, or leave the state on another event."});
	// Both actions finish within the 0.3 seconds played, so FINISHED leads to Play and there is
	// nothing to warn of.
	EXPECT_EQ(play_ready(counts(0), "FINISHED", "Play"), std::pair(String("Play"), Words()));
	// Now the second action depends on the first, which never finishes. The state itself is left
	// by an event, so only the Wait is worth a warning.
	Array waits = counts(1);
	Ref<Resource>(waits[1])->set("wait_for_previous", true);
	EXPECT_EQ(play_ready(waits, "stop", "Play").second,
			Words{"Machine: Ready: Wait never starts, as it waits for Set Variable, which never finishes. Untick Wait "
				  "For "
				  "Previous, or set the Run Mode of Set Variable to Once."});

	// The same wait behind a Check gets other advice, as a Check can lead on by its events.
	waits[0] = make("SCCheckAction", {{"run_mode", 1}, {"condition", make("SCTimeoutCondition")}});
	EXPECT_EQ(play_ready(waits, "stop", "Play").second,
			Words{"Machine: Ready: Wait never starts, as it waits for Check, which never finishes. Let an event of "
				  "Check lead to a state with Wait, or untick Wait For Previous to start it at once."});

	// Each action stands with the number of warnings expected if FINISHED is the only way out: 1
	// if it goes on for ever with these settings, 0 if it ends.
	const std::pair<Ref<Resource>, size_t> cases[] = {{make("SCFlickerAction"), 1}, {make("SCSwingAction"), 1},
			{make("SCFollowPathAction", {{"going", 1}}), 1}, {make("SCFollowPathAction"), 0},
			{make("SCTimerAction", {{"count_up", true}, {"seconds", 0}}), 1}, {make("SCTimerAction"), 0},
			{make("SCSetTextAction", {{"reveal_seconds", 0.5}}), 0},
			{make("SCSetVisibleAction", {{"blink_every", 0.5}}), 1}, {make("SCSetVisibleAction"), 0}};
	for (const auto &[action, faults] : cases) {
		// Leads to itself, so the target exists and only a missing FINISHED can be at fault.
		const Ref<Resource> dying = state("Dying", Array::make(action), Array::make(transition("FINISHED", "Dying")));
		new_machine({{"template", design(Array::make(dying))}});
		EXPECT_EQ(Object::cast_to<SCMachine>(machine)->_get_configuration_warnings().size(), (int64_t)faults)
				<< String(action->get_class()).utf8().get_data();
		memdelete(std::exchange(machine, nullptr));
	}
}

TEST_F(MachineSwitchingTest, SaysWhatNestedStatesWaitForInVain) {
	// Makes the second state inside Round, with one way out and, if wanted, marked as an end
	// state.
	const auto asking = [](const char *p_event, const char *p_to_state, bool p_ends = false) {
		return with(state("Ask", Array(), Array::make(transition(p_event, p_to_state))), "is_end_state", p_ends);
	};
	const auto counts = [] { return make("SCSetVariableAction", {{"variable_name", "n"}, {"run_mode", 1}}); };
	const auto done = [&](const Array &p_actions) { return with(state("Ask", p_actions), "is_end_state", true); };
	// way_on is the transition of Round, ask its second state and actions what Round does itself.
	// now is the state expected after "go", fault the one warning expected, or empty for none.
	const struct {
		Ref<Resource> way_on, ask;
		const char *now, *fault;
		Array actions = Array();
	} cases[] = {
			{transition("stop", "Next"), asking("go", "Round"), "Ask",
					"Ask: the transition \"on go -> Round\" is never taken, as Ask is inside of Round, which runs "
					"already. Lead to First instead. To begin all of Round anew, lead to a state beside it whose "
					"FINISHED leads back."},
			{transition("go", "Round"), asking("go", "Round"), "Ask", ""},
			{transition("go", "Ask"), asking("stop", "Next"), "Ask", ""},
			{transition("FINISHED", "Next"), state("Ask", Array()), "Ask",
					"Round never sends FINISHED, as none of its Sub States is an end state. Tick Is End State for the "
					"last one."},
			{transition("FINISHED", "Next"), asking("stop", "Next", true), "Next", ""},
			{transition("FINISHED", "Next"), asking("FINISHED", "Round", true), "Next", ""},
			{transition("FINISHED", "Next"), asking("FINISHED", "Next"), "Next", ""},
			{transition("FINISHED", "Next"), done(Array::make(counts())), "Ask",
					"Ask never sends FINISHED, as its action Set Variable never finishes. Set its Run Mode to Once, or "
					"leave the state on another event."},
			{transition("FINISHED", "Next"), with(asking("go", "Next", true), "actions", Array::make(counts())), "Next",
					""},
			{transition("FINISHED", "Next"), done(Array()), "Ask",
					"Round never sends FINISHED, as its action Set Variable never finishes. Leave Round on an event of "
					"Check with a Sub State Finished condition instead.",
					Array::make(counts())},
	};
	for (const auto &[way_on, ask, now, fault, actions] : cases) {
		// Has no actions and so finishes at once, which brings Round to Ask without an event.
		const Ref<Resource> first = state("First", Array(), Array::make(transition("FINISHED", "Ask")));
		const Ref<Resource> round =
				with(state("Round", actions, Array::make(way_on)), "sub_states", Array::make(first, ask));
		play_template(design(Array::make(round, state("Next", Array())), Array::make(variable("n", 0))));
		// Asked before the machine has run, so this shows what the editor can tell from the design
		// alone.
		const PackedStringArray triangle = Object::cast_to<SCMachine>(machine)->_get_configuration_warnings();
		// Time to get from First to Ask, and on to Next where Round finishes by itself, before
		// "go" is sent.
		run(0.1);
		machine->call("send_event", "go");
		EXPECT_EQ(machine->call("get_current_state").stringify(), now);
		run(0.1);
		EXPECT_EQ(triangle, *fault ? PackedStringArray({fault}) : PackedStringArray());
		// While playing, the same words must come exactly once, with the name of the machine in
		// front.
		EXPECT_EQ(std::exchange(warnings, {}), *fault ? Words{std::string("Machine: ") + fault} : Words());
		memdelete(std::exchange(machine, nullptr));
	}
}

TEST_F(MachineSwitchingTest, TheEditorTellsThatStatesGoRoundForEver) {
	const auto tells = [this](const char *p_night_event, bool p_ends) {
		// Green and Red do nothing and lead to each other on FINISHED, so Day would circle between
		// them without end.
		const Array lights = Array::make(state("Green", Array(), Array::make(transition("FINISHED", "Red"))),
				with(state("Red", Array(), Array::make(transition("FINISHED", "Green"))), "is_end_state", p_ends));
		// The Check sends "dusk" when its condition holds. If the second transition of Day listens
		// to that event there is a way out and no warning; with "stop" nothing in the design sends
		// it.
		const Ref<Resource> dusk = make("SCCheckAction", {{"true_event", "dusk"}, {"run_mode", 1}});
		const Ref<Resource> day = state("Day", Array::make(dusk),
				Array::make(transition("FINISHED", "Night"), transition(p_night_event, "Night")));
		new_machine({{"template", design(Array::make(with(day, "sub_states", lights), state("Night", Array())))}});
		const PackedStringArray told = Object::cast_to<SCMachine>(machine)->_get_configuration_warnings();
		memdelete(std::exchange(machine, nullptr));
		return told;
	};
	const PackedStringArray fault = {"Day never sends FINISHED, as its Sub States go round. Let a state inside lead "
									 "out, or for a time limit, take Check with a Timeout condition."};
	EXPECT_EQ(tells("stop", false), fault);
	EXPECT_EQ(tells("stop", true), fault) << "its own FINISHED comes first";
	EXPECT_EQ(tells("dusk", false), PackedStringArray()) << "Check leads there as well";
}
