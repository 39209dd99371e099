// Machines in company: those of one scene as it begins, several on one character, states that lead back to one another.
#include "kind_stage.h"

#include "sc_machine.h"

#include <godot_cpp/classes/node2d.hpp>

using namespace stage;

namespace {

// Plays small scenes through machines built in code and checks where each one ends and what its
// variables hold. Most tests assemble a branch of loose nodes, hang machines on it and only then
// add it to the root, since entering the tree is what sets the machines off. The outcome is mostly
// read right after that call, without running a frame, so whatever the machines tell one another
// as they begin has to be settled by then. Tests that repeat a scene clear it away first, because
// absolute paths such as /root/Hero need the name to be free again.
class CompanyTest : public KindStage {
protected:
	// ADD fills an action's "direction", the other three its "reach", so the two equal numbers
	// never meet.
	static constexpr int ADD = 2, A_GROUP = 1, EVERY_MACHINE = 2, A_NODE = 3;

	// The node stays outside of the tree and belongs to the caller until it is given a parent.
	static Node *loose(const char *p_name) {
		Node *made = memnew(Node);
		made->set_name(p_name);
		return made;
	}
	SCMachine *machine_on(Node *p_owner, const Array &p_states, const Array &p_variables = Array()) {
		SCMachine *made = Object::cast_to<SCMachine>(new_machine({{"template", design(p_states, p_variables)}}));
		// The true asks for a readable name, so a second machine on the same owner becomes
		// "Machine2". The forwarding paths in the event test rely on that.
		p_owner->add_child(made, true);
		return made;
	}
	// Gives an empty string when the machine is in no state, which is what a stopped machine is
	// expected to show.
	static std::string state_of(SCMachineBase *p_machine) {
		const Ref<Resource> now = p_machine->get_current_state();
		return now.is_valid() ? now->get("state_name").stringify().utf8().get_data() : "";
	}
	static Ref<Resource> count(const char *p_variable) {
		return make("SCSetVariableAction", {{"variable_name", p_variable}, {"operation", 1}, {"value", 1}});
	}
	/// It counts how often it hears the event.
	SCMachine *listener_on(Node *p_owner, const char *p_event, const Array &p_actions = Array()) {
		// Both states lead to "Heard", which also leads back to itself, so a second delivery would
		// enter it again and show as 2.
		const Array again = Array::make(transition(p_event, "Heard"));
		// A Godot Array shares its contents when copied. Without the duplicate, the count would
		// land in the actions of "Waiting" too, and "heard" would be 1 before any event came.
		Array counting = p_actions.duplicate();
		counting.push_back(count("heard"));
		return machine_on(p_owner, Array::make(state("Waiting", p_actions, again), state("Heard", counting, again)),
				Array::make(variable("heard", 0)));
	}
};

} // namespace

TEST_F(CompanyTest, AFirstStateReachesItsWholeScene) {
	// Whichever of the two enters the tree first, the director has to find the guard ready to be
	// changed and told.
	for (const bool comes_first : {true, false}) {
		Node *level = loose("Level"), *guard = loose("Guard"), *director = loose("Director");
		guard->add_to_group("guards");
		SCMachine *hears = machine_on(guard,
				Array::make(state("Asleep", Array::make(count("lives")), Array::make(transition("go", "Awake"))),
						state("Awake", Array())),
				Array::make(variable("lives", 1)));
		// The action's "node_path" is taken from the variable "made", so the property is set on
		// the node that the action before it has just added.
		Dictionary from;
		from["node_path"] = "made";
		SCMachine *tells = machine_on(director,
				Array::make(state("Begin",
						Array::make(make("SCMachineVariableAction",
											{{"machine_path", NodePath("../../Guard")}, {"their_variable", "lives"},
													{"direction", ADD}, {"amount", 5.0}}),
								make("SCSendEventAction",
										{{"event_name", "go"}, {"reach", A_GROUP}, {"to_group", "guards"}}),
								make("SCAddNodeAction", {{"type", "Node2D"}, {"store_in", "made"}}),
								make("SCSetPropertyAction",
										{{"property", "visible"}, {"value", false}, {"from_variables", from}})))),
				Array::make(variable("made", Variant())));
		level->add_child(comes_first ? director : guard);
		level->add_child(comes_first ? guard : director);
		root->add_child(level);
		EXPECT_EQ(state_of(hears), "Awake") << comes_first;
		// 1 to start with, 1 from the guard's own "Asleep" and 5 from the director make 7. A 6
		// would mean that "go" led the guard on before "Asleep" had acted.
		EXPECT_EQ(hears->get_value("lives"), Variant(7)) << comes_first;
		const Node *made = Object::cast_to<Node>(tells->get_value("made"));
		ASSERT_TRUE(made);
		EXPECT_TRUE(made->is_inside_tree());
		EXPECT_EQ(made->get("visible"), Variant(false));
		EXPECT_EQ(warnings, Words{});
		memdelete(level);
	}
}

TEST_F(CompanyTest, AScriptsReadyComesBeforeTheFirstStates) {
	const struct {
		const char *what;
		std::function<void(SCMachine *)> in_ready;
		const char *state;
		int read;
	} cases[] = {
			{"nothing", [](SCMachine *) {}, "First", 5},
			{"an event", [](SCMachine *m) { m->send_event("go"); }, "Next", 5},
			{"an event and a question",
					[](SCMachine *m) {
						// Asking for the state right after the event already has to give the state
						// it led to, even though the scene is still getting ready.
						m->send_event("go");
						EXPECT_EQ(state_of(m), "Next");
					},
					"Next", 5},
			{"a value", [](SCMachine *m) { m->set_value("hp", 9); }, "First", 9},
			{"a stop", [](SCMachine *m) { m->stop(); }, "", 0},
			{"a visit outside of the tree",
					[](SCMachine *m) {
						// An event sent while the machine is out of the tree is not kept: once
						// back, it begins in "First" as if nothing had been said.
						Node *parent = m->get_parent();
						parent->remove_child(m);
						m->send_event("go");
						EXPECT_FALSE(m->is_running());
						parent->add_child(m);
					},
					"First", 5},
	};
	for (const auto &each : cases) {
		Node *level = loose("Level"), *hero = loose("Hero");
		level->add_child(hero);
		Dictionary from;
		from["value"] = "hp";
		// "First" copies "hp" into "read", which shows when it acted: 5 is the designed value, 9
		// means the value set in ready came before it, and 0 means it never acted.
		SCMachine *own = machine_on(hero,
				Array::make(state("First",
									Array::make(make("SCSetVariableAction",
											{{"variable_name", "read"}, {"from_variables", from}})),
									Array::make(transition("go", "Next"))),
						state("Next", Array())),
				Array::make(variable("hp", 5), variable("read", 0)));
		// Godot emits a parent's ready after its children are ready, so this runs once the machine
		// is in place. It fires inside the add_child below, while the captured references still
		// live.
		level->connect("ready", doing([&] { each.in_ready(own); }));
		root->add_child(level);
		EXPECT_EQ(state_of(own), each.state) << each.what;
		EXPECT_EQ((int)own->get_value("read"), each.read) << each.what;
		// Two more frames must not change the state, as a late start or an event delivered twice
		// would.
		run(2 * FRAME);
		EXPECT_EQ(state_of(own), each.state) << each.what;
		memdelete(level);
	}
}

TEST_F(CompanyTest, AnEventReachesEachMachineOfACharacterOnce) {
	const struct {
		const char *way;
		Ref<Resource> sends;
	} cases[] = {
			{"a group",
					make("SCSendEventAction", {{"event_name", "hurt"}, {"reach", A_GROUP}, {"to_group", "heroes"}})},
			{"a node",
					make("SCSendEventAction",
							{{"event_name", "hurt"}, {"reach", A_NODE}, {"to_node_path", NodePath("/root/Hero")}})},
			{"everybody", make("SCSendEventAction", {{"event_name", "hurt"}, {"reach", EVERY_MACHINE}})},
			{"allies",
					make("SCAlertAlliesAction", {{"event_name", "hurt"}, {"ally_group", "heroes"}, {"within", 0.0}})},
	};
	for (const auto &each : cases) {
		// Which of the two machines forwards everything to the other one.
		for (const int forwards : {-1, 0, 1}) {
			// Two machines share this node, and the group and the path both name the node and not
			// a machine, so one sending has to find both.
			Node *hero = add<Node2D>("Hero");
			hero->add_to_group("heroes");
			std::vector<SCMachine *> both;
			for (const int i : {0, 1}) {
				Array forwarding;
				if (forwards == i) {
					// The forwarder passes on "hurt" to a machine that is also reached directly;
					// it still has to count 1 and not 2.
					forwarding.push_back(make("SCForwardEventsAction",
							{{"machine_path", NodePath(i == 0 ? "../Machine2" : "../Machine")}}));
				}
				both.push_back(listener_on(hero, "hurt", forwarding));
			}
			play(Array::make(each.sends), {}, add<Node2D>("Boss"));
			run(FRAME);
			for (SCMachine *machine : both) {
				EXPECT_EQ(machine->get_value("heard"), Variant(1)) << each.way << ", forwards " << forwards;
			}
			memdelete(hero);
			// Out of the loop above, this name means the fixture's own machine again, the one that
			// sent the event.
			memdelete(machine->get_parent());
		}
	}
}

TEST_F(CompanyTest, ABlowInTheMiddleOfAStunEndsWhereTheFirstOneFell) {
	play_states(Array::make(state("Chasing", Array(), Array::make(transition("hit", "Stunned"))),
			state("Stunned",
					Array::make(make("SCWaitAction", {{"seconds", 0.2}}),
							make("SCGoToPreviousStateAction", {{"wait_for_previous", true}})),
					Array::make(transition("hit", "Stunned")))));
	// The blows fall at 0, 0.1 and 0.2 seconds, the later ones while the 0.2 seconds of waiting
	// still run. Each enters "Stunned" anew from "Stunned", yet the state to go back to has to
	// remain "Chasing".
	for (int blow = 0; blow < 3; blow++) {
		Object::cast_to<SCMachine>(machine)->send_event("hit");
		run(0.1);
	}
	// This brings the time since the last blow to 0.3 seconds, longer than the wait.
	run(0.2);
	EXPECT_EQ(state_of(Object::cast_to<SCMachine>(machine)), "Chasing");
}

TEST_F(CompanyTest, ARegionActsBeforeItIsLedOn) {
	const Ref<Resource> tells = make("SCMachineParallelState");
	tells->set(
			"states", Array::make(state("Telling", Array::make(make("SCSendEventAction", {{"event_name", "ready"}})))));
	const Ref<Resource> acts = make("SCMachineParallelState");
	acts->set("states",
			Array::make(state("Acting", Array::make(count("acted")), Array::make(transition("ready", "Done"))),
					state("Done", Array())));
	const Ref<Resource> both = state("Both", Array());
	// The telling region stands first, so "ready" is sent as the state begins. The other region
	// must still count once in "Acting" before the event takes it to "Done".
	both->set("parallel_states", Array::make(tells, acts));
	play_states(Array::make(both), {{"acted", 0}});
	EXPECT_EQ(value("acted"), Variant(1));
	SCMachine *own = Object::cast_to<SCMachine>(machine);
	EXPECT_TRUE(own->is_in_state(own->find_state("Done")));
}

TEST_F(CompanyTest, AStateHearsEachOfThoseWhoAnswerAsItBegins) {
	for (const int foes : {1, 3}) {
		Node *board = loose("Board");
		const Ref<Resource> their_turn = state("Their Turn",
				Array::make(
						make("SCSendEventAction", {{"event_name", "act"}, {"reach", A_GROUP}, {"to_group", "foes"}})));
		// "Counting" has no way out on "done", only on "FINISHED". With three foes answering at
		// once, an answer that comes during the count must wait for "Hearing On", or the total
		// would fall short of 3.
		their_turn->set("sub_states",
				Array::make(state("Listening", Array(), Array::make(transition("done", "Counting"))),
						state("Counting", Array::make(count("done")),
								Array::make(transition("FINISHED", "Hearing On"))),
						state("Hearing On", Array(), Array::make(transition("done", "Counting")))));
		SCMachine *counts = machine_on(board, Array::make(their_turn), Array::make(variable("done", 0)));
		// They are walled in, and say so at once.
		const Ref<Resource> done = make("SCSendEventAction",
				{{"event_name", "done"}, {"reach", A_NODE}, {"to_node_path", NodePath("/root/Board")}});
		for (int i = 0; i < foes; i++) {
			Node *foe = add("Foe");
			foe->add_to_group("foes");
			machine_on(foe,
					Array::make(state("Waiting", Array(), Array::make(transition("act", "Acting"))),
							state("Acting", Array::make(done))));
		}
		// The board comes last, so the foes are already waiting for "act" when its turn begins.
		root->add_child(board);
		EXPECT_EQ(counts->get_value("done"), Variant(foes));
		clear(tree);
	}
}

// A night in which wolves bite and a healer heals, all as it begins. Of what the state asks itself, such as which weapon there is, the
// first answer counts.
TEST_F(CompanyTest, AStateHearsOthersInFullAndItselfOnce) {
	const struct {
		Words told;
		bool by_others;
		const char *end;
	} cases[] = {{{"bite", "heal", "bite"}, true, "Wounded"}, {{"bite", "bite"}, true, "Dead"},
			{{"bite", "bite"}, false, "Wounded"}};
	// Told by others, bite, heal, bite goes from "Fit" to "Wounded", back to "Fit" and to
	// "Wounded", while two bites end in "Dead". Told by the state itself, the second bite does not
	// count, which leaves "Wounded".
	for (const auto &[told, by_others, end] : cases) {
		Node *hero = loose("Hero");
		Array acts;
		for (const std::string &event : told) {
			const Ref<Resource> say = make("SCSendEventAction",
					{{"event_name", event.c_str()}, {"reach", A_NODE}, {"to_node_path", NodePath("/root/Hero")}});
			if (!by_others) {
				acts.push_back(say);
				continue;
			}
			// Each word gets a speaker of its own, added in the order of the words, and that order
			// decides the end.
			Node *other = add("Other");
			other->add_to_group("others");
			machine_on(other,
					Array::make(state("Waiting", Array(), Array::make(transition("act", "Acting"))),
							state("Acting", Array::make(say))));
		}
		if (by_others) {
			acts.push_back(
					make("SCSendEventAction", {{"event_name", "act"}, {"reach", A_GROUP}, {"to_group", "others"}}));
		}
		const Ref<Resource> night = state("Night", acts);
		night->set("sub_states",
				Array::make(state("Fit", Array(), Array::make(transition("bite", "Wounded"))),
						state("Wounded", Array(), Array::make(transition("bite", "Dead"), transition("heal", "Fit"))),
						state("Dead", Array())));
		SCMachine *lives = machine_on(hero, Array::make(night));
		root->add_child(hero);
		EXPECT_TRUE(lives->is_in_state(lives->find_state(end))) << told.size() << by_others;
		clear(tree);
	}
}
