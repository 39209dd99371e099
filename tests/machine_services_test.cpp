// What actions and scripts ask of a running machine besides its states: presses, senders, timers, lanes, questions about
// its runs, and transitions that are plain resources of a script.
#include "actor_stage.h"

#include <godot_cpp/classes/gd_script.hpp>

using namespace stage;

namespace {

// Plays a machine through ActorStage and calls its services from inside actions or straight from
// the test. A test builds states of actors, starts them, moves time on with idle() or run(), and
// compares what the log, the machine and its resources then say. The helpers here add a region of
// one state, a resource made from script source, and a log line about the "jump" press. The log
// gathers lines until told() takes them, so a test calls told() first to drop what the start
// wrote.
class MachineServicesTest : public ActorStage {
protected:
	static Ref<Resource> region(const char *p_name, const Ref<Actor> &p_actor) {
		return make("SCMachineParallelState", {{"states", Array::make(state(p_name, Array::make(p_actor)))}});
	}
	/// A resource without a class of ours behind it.
	static Ref<Resource> scripted(const char *p_source) {
		Ref<GDScript> script;
		script.instantiate();
		script->set_source_code(p_source);
		// The source has to be compiled before the script is put on the resource; without it the
		// machine would find neither properties nor methods there.
		EXPECT_EQ(script->reload(), OK);
		Ref<Resource> made;
		made.instantiate();
		made->set_script(script);
		return made;
	}
	// Only asks and never uses up the press, so several actors can look at the same one in a frame
	// without changing each other's answer.
	void heard_press(const char *p_who, SCMachineBase *p_machine) {
		log.push_back(std::string(p_who) + (p_machine->press_already_used("jump") ? " used" : " fresh"));
	}
};

} // namespace

// ---- Presses and senders ----

TEST_F(MachineServicesTest, APressLeadsThroughOneStateOnly) {
	const auto look = [this](const char *p_who) {
		return [this, p_who](SCMachineBase *machine, int) { heard_press(p_who, machine); };
	};
	const Ref<Actor> first = actor("first");
	// With the actors' own lines switched off, the log holds nothing but what heard_press writes.
	first->log = nullptr;
	first->on_update = [&](SCMachineBase *machine, int) {
		heard_press("first", machine);
		machine->use_press("jump");
		// This moves the region from A to B in the middle of the update, so "second" is entered in
		// the very frame in which the press was used.
		machine->send_event("jumped");
	};
	const Ref<Actor> second = actor("second", look("second"));
	second->log = nullptr;
	second->on_update = look("second");
	const Ref<Actor> beside = actor("beside");
	beside->log = nullptr;
	beside->on_update = look("beside");
	const Ref<Resource> inner = make("SCMachineParallelState",
			{{"states",
					Array::make(state("A", Array::make(first), Array::make(transition("jumped", "B"))),
							state("B", Array::make(second)))}});
	// The order of the regions matters: the one that uses the press comes first, and the one
	// beside it must still find it fresh.
	start(Array::make(with(state("Both", Array()), "parallel_states", Array::make(inner, region("Side", beside)))));
	told();
	idle();
	EXPECT_EQ(told(), (Log{"first fresh", "second used", "beside fresh"}));
	// In the next frame the use is forgotten, and "second" gets its first update; in the frame of
	// its entry it was only entered.
	idle();
	EXPECT_EQ(told(), (Log{"second fresh", "beside fresh"}));
}

TEST_F(MachineServicesTest, TheLastSenderCounts) {
	Node *one = add("One");
	Node *two = add("Two");
	start(Array::make(state("A", Array(), Array::make(transition("hit", "B"))),
			state("B", Array(), Array::make(transition("hit", "A")))));
	SCMachineBase::note_sender("hit", one);
	// A null sender doesn't replace the one that was noted before, as the check of
	// last_event_sender() below shows.
	SCMachineBase::note_sender("hit", nullptr);
	SCMachineBase::note_sender("", two);
	m->send_event("hit", 5);
	SCMachineBase::note_sender("hit", two);
	EXPECT_EQ(SCMachineBase::sender_of("hit"), two);
	// The sender is the one known when the event was sent. Noting "two" afterwards changes
	// sender_of(), but not what this machine remembers.
	EXPECT_EQ(m->last_event_sender(), one);
	EXPECT_EQ(m->event_data("hit"), Variant(5));
	EXPECT_EQ(m->event_data("jump"), Variant());
	// The sender may be gone before somebody asks for it; the answer is then null and not a
	// dangling pointer.
	memdelete(one);
	EXPECT_EQ(m->last_event_sender(), nullptr);
	// B was entered by "hit" and had its data. A is entered without an event, so the data must not
	// linger.
	m->go_to("A");
	EXPECT_EQ(m->event_data("hit"), Variant());
}

// ---- Time ----

TEST_F(MachineServicesTest, TimersFollowTheirOwnClock) {
	struct Case {
		const char *what;
		bool real_time, physics_tick;
		/// Whether it has run out after half a second of play at half speed, and after so long in idle frames only.
		bool done_at_half_speed, done_in_idle_frames;
	};
	const Case cases[] = {
			{"game time", false, false, false, true},
			// Idle frames alone take next to none of it here.
			{"real time", true, false, true, false},
			{"physics", false, true, false, false},
	};
	for (const Case &each : cases) {
		// The timer takes 0.4 seconds. Half a second at half speed is 0.25 seconds of game or
		// physics time, too little, but 0.5 seconds of real time, which is enough.
		const Ref<Actor> one = actor("one", [&](SCMachineBase *machine, int index) {
			machine->finish_after(index, 0.4, Callable(), each.real_time);
		});
		const auto begin = [&] {
			new_machine({{"states", Array::make(state("S", Array::make(one)))}, {"physics_tick", each.physics_tick}});
			// The initial state must be one of the machine's own states, so it is read back from
			// the list. It has to be set before the machine enters the tree, since that starts it.
			machine->set("initial_state", ((Array)machine->get("states"))[0]);
			root->add_child(machine);
			m = Object::cast_to<SCMachineBase>(machine);
		};
		begin();
		Engine::get_singleton()->set_time_scale(0.5);
		run(0.5);
		// The time scale belongs to the whole engine, so it goes back to normal before anything
		// else is played.
		Engine::get_singleton()->set_time_scale(1.0);
		EXPECT_EQ(m->is_finished(0), each.done_at_half_speed) << each.what;
		memdelete(machine);

		begin();
		// Thirty idle frames of a sixtieth make 0.5 seconds of game time, while the physics clock
		// doesn't move.
		for (int i = 0; i < 30; i++) {
			idle();
		}
		EXPECT_EQ(m->is_finished(0), each.done_in_idle_frames) << each.what;
		memdelete(machine);
	}
}

TEST_F(MachineServicesTest, TimeoutsCanBeCutShort) {
	int called = 0;
	const auto wait = [&](SCMachineBase *machine, int index) {
		machine->finish_after(index, 5.0, doing([&] { called++; }));
	};
	const Ref<Actor> first = actor("first", wait);
	const Ref<Actor> second = actor("second", wait);
	start(Array::make(state("S", Array::make(first, second, actor("third")), Array::make(transition("FINISHED", "T"))),
			state("T", Array())));
	const Callable all = answering([](const Variant **, int) { return true; });
	// The filter is handed the action that a timer belongs to, and the answer is the number of
	// timers cut short. Here only that of "first" matches.
	EXPECT_EQ(m->cancel_timeouts(
					  answering([&](const Variant **p_action, int) { return *p_action[0] == Variant(first); })),
			1);
	EXPECT_TRUE(m->is_finished(0));
	EXPECT_FALSE(m->is_finished(1));
	// Only the timer of "second" is left. "third" never had one and isn't counted, so it keeps the
	// state from finishing until finish(2).
	EXPECT_EQ(m->cancel_timeouts(all), 1);
	EXPECT_EQ(m->cancel_timeouts(all), 0);
	EXPECT_EQ(now(), "S");
	m->finish(2);
	EXPECT_EQ(now(), "T");
	// A timer that is cut short finishes its action but doesn't make the call that was meant for
	// its end.
	EXPECT_EQ(called, 0);
}

TEST_F(MachineServicesTest, AnActionRestsWhileALaneWorksForIt) {
	const Ref<Resource> lane =
			scripted("extends Resource\nvar removed = []\nfunc remove(job):\n\tremoved.append(job)\n");
	const Ref<Actor> one = actor("one", [&](SCMachineBase *machine, int index) {
		// A negative job means that the lane took nothing, so the action goes on without resting.
		machine->rest_in_lane(index, lane.ptr(), -1);
		EXPECT_FALSE(machine->is_resting(index));
		machine->rest_in_lane(index, lane.ptr(), 7);
		// The action rests for job 7 already, so job 8 isn't noted: stopping takes only 7 out of
		// the lane.
		machine->rest_in_lane(index, lane.ptr(), 8);
	});
	start(Array::make(state("S", Array::make(one))));
	idle();
	EXPECT_EQ(told("update"), Log{});
	EXPECT_FALSE(m->is_processing());
	m->stop();
	EXPECT_EQ(lane->get("removed"), Variant(Array::make(7)));
}

// ---- The loop guard ----

TEST_F(MachineServicesTest, AWalkerExcusesItsStepsUpToItsLimit) {
	int passes = 0;
	const Ref<Actor> walker = actor("walker");
	walker->on_enter = [&](SCMachineBase *machine, int index) {
		passes++;
		// Each pass finishes A, which leads back into A at once. The walker excuses 10 of these
		// steps; after 50 more the guard stops the machine with one error.
		machine->progress_made(walker.ptr(), 10);
		machine->finish(index);
	};
	start(Array::make(state("A", Array::make(walker), Array::make(transition("FINISHED", "A")))));
	EXPECT_FALSE(m->is_running());
	EXPECT_EQ(passes, 10 + 50);
	EXPECT_EQ(take_errors(), 1u);
}

// ---- Questions ----

TEST_F(MachineServicesTest, TellsTheEditorWhatEachActionDoes) {
	const Ref<Actor> off = actor("off");
	off->disabled = true;
	const Ref<Actor> waiting = actor("waiting");
	waiting->wait_for_previous = true;
	start(Array::make(state("S", Array::make(quick_actor("done"), off, actor("running"), waiting, Variant())),
			state("S", Array())));
	const Array rows = m->live_rows();
	const char *const words[] = {"done", "off", "running", "waiting"};
	// The empty entry at the end of the actions gets no row, so five entries make four rows.
	ASSERT_EQ(rows.size(), (int64_t)std::size(words));
	for (int64_t i = 0; i < rows.size(); i++) {
		EXPECT_EQ(rows[i], Variant(Array::make("S", i, words[i], "")));
	}

	// Two states of one name are still two states, and the first of them has it.
	const Array all = machine->get("states");
	EXPECT_TRUE(m->is_in_state(all[0]));
	EXPECT_FALSE(m->is_in_state(all[1]));
	EXPECT_EQ(m->find_state("S"), Ref<Resource>(all[0]));
	m->stop();
	EXPECT_TRUE(m->live_rows().is_empty());
	EXPECT_TRUE(m->_core_root_slot(0).is_empty());
}

TEST_F(MachineServicesTest, ACallerWarnsOncePerThingAndOncePerQuestion) {
	start(Array::make(state("S", Array::make(actor("one"), actor("two")))));
	EXPECT_TRUE(m->warn_once(root, 2));
	EXPECT_FALSE(m->warn_once(root, 2));
	// A warning is told apart by the thing and the number together, and null counts as a thing of
	// its own.
	EXPECT_TRUE(m->warn_once(root, 3));
	EXPECT_TRUE(m->warn_once(nullptr, 2));
	const Ref<Resource> asks =
			scripted("extends Resource\nvar invert = true\nvar memory\n"
					 "func check(m, index):\n\tmemory = m.condition_slot(index)\n\treturn index == 1\n");
	// check() is false for index 0 and true for index 1; "invert" turns both answers round.
	EXPECT_TRUE(m->ask(asks.ptr(), 0));
	EXPECT_FALSE(m->ask(asks.ptr(), 1));
	// The script kept the dictionary of the last question, which was for index 1. It is the
	// machine's own and no copy, so what is written here shows up in that slot.
	Dictionary(asks->get("memory"))["kept"] = true;
	EXPECT_TRUE(m->slot(1).has("kept"));
	// ask() says true to the same question, but ask_compiled() doesn't run the check of a script
	// and says false.
	EXPECT_FALSE(m->ask_compiled(asks.ptr(), 0));
}

// ---- Plain resources ----

TEST_F(MachineServicesTest, AResourceOfAScriptLeadsOn) {
	const Ref<Resource> way =
			scripted("extends Resource\nvar event = &'go'\nvar to_state = &'T'\nvar store_data_in = &'told'\n");
	start(Array::make(state("S", Array(), Array::make(way)), state("T", Array())), {{"told", 0}});
	// The event name is read from the script's property, so the machine listens for it as it would
	// for that of a built-in transition.
	EXPECT_EQ(m->_core_listening_for(), Array::make(StringName("go")));
	m->send_event("go", 3);
	EXPECT_EQ(now(), "T");
	EXPECT_EQ(value("told"), Variant(3));
}
