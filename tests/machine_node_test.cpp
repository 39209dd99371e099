// The machine node: coming to life, leaving the tree and coming back, and what the machines of a game share.
#include "inspected.h"
#include "machine_stage.h"

#include "common/addon_script.h"
#include "common/words.h"
#include "sc_machine.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_agent3d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/script.hpp>

using namespace stage;

namespace {

// Checks a state machine node against a running scene tree: when it starts, what survives leaving
// the tree, which values win, and what machines share. A test builds its states or template, puts
// a machine under a node through the stage's helpers, then sends events, lets time run and reads
// back state and values. The machine played last is the one that the machine member and the value
// helpers refer to, so tests with several keep their own pointers. Nodes are added, moved and
// freed in a deliberate order, since that order is what is being tested.
class MachineNodeTest : public MachineStage {
protected:
	static Array one_state() { return Array::make(state("Only", Array())); }
	/// Goes on to its second state when it hears "go".
	static Array two_states() {
		return Array::make(state("First", Array(), Array::make(transition("go", "Second"))), state("Second", Array()));
	}
	static bool runs(Node *p_machine) { return p_machine->call("is_running"); }
	// Turned into a std::string so that a failed comparison prints the state's name.
	static std::string state_of(Node *p_machine) {
		return p_machine->get("current_state").stringify().utf8().get_data();
	}
	/// How often the machine told of a new state.
	std::shared_ptr<int> count_changes(Node *p_machine) {
		// The connected function may be called after this helper has returned, so it shares the
		// counter with the caller instead of pointing at a local variable.
		const auto changes = std::make_shared<int>(0);
		p_machine->connect("state_changed", answering([changes](const Variant **, int) {
			++*changes;
			return Variant();
		}));
		return changes;
	}
};

} // namespace

// ---- Starting ----

TEST_F(MachineNodeTest, WaitsWhileItIsSwitchedOff) {
	Node *room = add("Room");
	// Nodes below inherit this mode, so a machine added under the room finds itself switched off
	// when it enters the tree.
	room->set_process_mode(Node::PROCESS_MODE_DISABLED);
	Node *waiting = play_states(one_state(), {}, add("Waiting", room));
	Node *manual = new_machine({{"states", one_state()}, {"autostart", false}});
	add("Manual", room)->add_child(manual);
	EXPECT_FALSE(runs(waiting));
	// Who is started by hand meanwhile doesn't begin anew.
	Node *by_hand =
			play_states(Array::make(state("One", Array(), Array::make(transition("go", "Two"))), state("Two", Array())),
					{}, add("ByHand", room));
	// An explicit start works even in a switched-off room. The event then moves the machine on to
	// "Two", so a second start on switching the room on would show as "One".
	by_hand->call("start");
	by_hand->call("send_event", "go");

	room->set_process_mode(Node::PROCESS_MODE_INHERIT);
	EXPECT_TRUE(runs(waiting));
	EXPECT_FALSE(runs(manual));
	EXPECT_EQ(state_of(by_hand), "Two");
}

TEST_F(MachineNodeTest, RunsBesideAScriptOfTheGameMakersOwn) {
	// The wait of 0.1 seconds ends well within the first run of 0.3, so FINISHED must have led to
	// "Resting" by then, provided that the script's method hasn't taken the place of the machine's
	// own.
	const Array states = Array::make(state("Waiting", Array::make(make("SCWaitAction", {{"seconds", 0.1}})),
											 Array::make(transition("FINISHED", "Resting"))),
			state("Resting", Array()));
	for (const std::string method :
			{"_ready()", "_process(_delta)", "_physics_process(_delta)", "_enter_tree()", "_exit_tree()"}) {
		// Each round overrides a single engine callback and counts its calls, so that a failure
		// points at the one callback that got in the machine's way.
		const std::string code = "extends SCMachine\nvar calls := 0\nfunc " + method + ":\n\tcalls += 1\n";
		machine = Object::cast_to<Node>(scripted(code.c_str()));
		machine->set("states", states);
		machine->set("initial_state", states[0]);
		root->add_child(machine);
		EXPECT_EQ(state_of(machine), "Waiting") << method;
		run(0.3);
		EXPECT_EQ(state_of(machine), "Resting") << method;

		const int64_t before = machine->get("calls");
		run(0.5);
		const int64_t more = (int64_t)machine->get("calls") - before;
		// Half a second is 30 frames at 60 a second, so both process methods must be called
		// exactly 30 times more. The other three are called only on entering or leaving the tree,
		// which doesn't happen in this span.
		EXPECT_EQ(more, method.find("process") == std::string::npos ? 0 : 30) << method;
		root->remove_child(machine);
		EXPECT_FALSE(runs(machine)) << method;
		root->add_child(machine);
		// Coming back resumes the state that was left. A fresh start would show "Waiting" here.
		EXPECT_EQ(state_of(machine), "Resting") << method;
		// Written as an implication: for the other four methods the first half is true and the
		// count isn't looked at.
		EXPECT_TRUE(method != "_ready()" || machine->get("calls") == Variant(1)) << "ready once";
		memdelete(machine);
	}
}

TEST_F(MachineNodeTest, OneThatIsWokenAsItLeavesTicksAgainWhenItIsBack) {
	// Adds one to n at each tick while its state is active, which makes n a tick counter.
	const Ref<Resource> counting =
			make("SCSetVariableAction", {{"variable_name", "n"}, {"operation", 1}, {"value", 1}, {"run_mode", 1}});
	Node *hero = add("Hero");
	play_states(Array::make(state("Resting", Array(), Array::make(transition("go", "Counting"))),
						state("Counting", Array::make(counting))),
			{{"n", 0}}, hero);
	// The signal comes while the machine is on its way out, so it is started and moved to
	// "Counting" in the middle of leaving. The pointer is copied into the function, which thus
	// doesn't depend on the stage's member.
	hero->connect("child_exiting_tree", doing([leaving = machine] {
		leaving->call("start");
		leaving->call("send_event", "go");
	}));
	hero->remove_child(machine);
	// Entering "Counting" may already have counted, so the later checks are made relative to this
	// value and not to zero.
	const int64_t once = value("n");
	run(0.5);
	EXPECT_EQ(value("n"), Variant(once)) << "nobody ticks outside of the tree";
	hero->add_child(machine);
	run(0.5);
	// Back in the tree it ticks again, once per frame: 30 in half a second, neither none nor twice
	// as many.
	EXPECT_EQ(value("n"), Variant(once + 30));
}

TEST_F(MachineNodeTest, SaysThatItHasNoStateToStartIn) {
	// The template is given states but no initial state, so there is nothing to enter: the machine
	// stays stopped and warns exactly once.
	play_template(make("SCMachineTemplate", {{"states", one_state()}}), add("Door"));
	EXPECT_FALSE(runs(machine));
	EXPECT_EQ(warnings, Words{"Machine on Machine has no state to start in."});
}

TEST_F(MachineNodeTest, ItsStatesAreKnownBeforeItStarts) {
	const Array states = two_states();
	new_machine({{"template", design(states)}});
	EXPECT_EQ(Array(machine->call("all_states")).size(), states.size());
	EXPECT_EQ(machine->call("find_state", Ref<Resource>(states[1])->get("state_name")), states[1]);
	// No parent holds this machine that would free it along with itself.
	memdelete(machine);
}

TEST_F(MachineNodeTest, ValuesOfItsOwnComeOverTheTemplates) {
	Node *door = add("Door");
	const Array list = Array::make(1, 2);
	// Each entry is a case of its own: 3 replaces the number 1.5, 7 is refused for the text
	// "Guard", the path becomes the node it leads to, "nobody" is dropped as undeclared, and the
	// global keeps the template's 5.
	Dictionary own;
	own["speed"] = 3;
	own["title"] = 7;
	own["door"] = NodePath("../Door");
	own["list"] = list;
	own["nobody"] = 1;
	own["machine_node_gold"] = 9;
	// Unlike the starting values, handed values arrive even if the template declares no such
	// variable.
	Dictionary handed;
	handed["extra"] = 4;
	new_machine({{"template",
						 design(one_state(),
								 Array::make(variable("speed", 1.5), variable("title", "Guard"),
										 variable("door", Variant()), variable("list", Array()),
										 variable("machine_node_gold", 5, {{"is_global", true}})))},
			{"starting_values", own}, {"handed_values", handed}});
	root->add_child(machine);

	const std::pair<const char *, Variant> expected[] = {{"speed", 3}, {"title", "Guard"}, {"door", door},
			{"list", list}, {"nobody", Variant()}, {"machine_node_gold", 5}, {"extra", 4}};
	for (const auto &[name, held] : expected) {
		EXPECT_EQ(value(name), held) << name;
	}
	// The list is the machine's own.
	Array(value("list")).push_back(3);
	// Pushing to the machine's list must leave this one at two entries; a shared array would have
	// three.
	EXPECT_EQ(list.size(), 2);
}

TEST_F(MachineNodeTest, WhatAScriptWritesBeforeTheFirstStartCounts) {
	const Ref<Resource> enemy = design(one_state(),
			Array::make(variable("hp", 5, {{"never_above", "8"}}),
					variable("fuel", 5, {{"never_above", "8"}, {"starts", SCMachineVariable::FULL}}),
					variable("title", "Orc"), variable("worth", 1)));
	Dictionary typed_in;
	typed_in["worth"] = 10;
	new_machine({{"template", enemy}, {"starting_values", typed_in}});
	// Written before the machine is in the tree: 9 is cut to the limit of 8, fuel's 2 beats its
	// full start, 7 is refused for a text, the typed-in 10 beats the written 3, and the undeclared
	// name is dropped.
	const std::pair<const char *, Variant> written[] = {
			{"hp", 9}, {"fuel", 2}, {"title", 7}, {"worth", 3}, {"nobody", 1}};
	for (const auto &[name, given] : written) {
		set_value(name, given);
	}
	root->add_child(machine);
	const std::pair<const char *, Variant> expected[] = {
			{"hp", 8}, {"fuel", 2}, {"title", "Orc"}, {"worth", 10}, {"nobody", Variant()}};
	for (const auto &[name, held] : expected) {
		EXPECT_EQ(value(name), held) << name;
	}
	// What was written counts for the first start only. The second goes back to the template: hp
	// to its 5, and fuel, which starts full, to its limit of 8.
	machine->call("start");
	EXPECT_EQ(value("hp"), Variant(5));
	EXPECT_EQ(value("fuel"), Variant(8));
}

TEST_F(MachineNodeTest, ANewStartBeginsAfresh) {
	play_template(design(two_states(), Array::make(variable("score", 1))));
	// Both the value and the state are moved off their beginnings, so that the new start has
	// something to undo in each.
	set_value("score", 8);
	machine->call("send_event", "go");
	ASSERT_EQ(state_of(machine), "Second");
	machine->call("start");
	EXPECT_EQ(state_of(machine), "First");
	EXPECT_EQ(value("score"), Variant(1));
}

TEST_F(MachineNodeTest, StartsOutsideTheTreeOnceItsTargetCanBeFound) {
	Node *door = add("Door");
	new_machine({{"states", one_state()}, {"initial_state", one_state()[0]}, {"autostart", false},
			{"target_path", NodePath("/root/Door")}});
	// Outside the tree the path can't be followed yet. The request is remembered, and entering the
	// tree carries it out although autostart is off.
	machine->call("start");
	EXPECT_FALSE(runs(machine));
	root->add_child(machine);
	EXPECT_TRUE(runs(machine));
	EXPECT_EQ(machine->get("target"), Variant(door));
}

TEST_F(MachineNodeTest, AStartAskedForWhileAwayWaitsUntilItIsSwitchedOn) {
	Node *room = add("Room");
	play_states(one_state(), {}, room);
	Node *door = add("Door");
	machine->set("target_path", NodePath("/root/Door"));
	machine->call("stop");
	// Clears the target found at the first start, so that the door below can only come from
	// following target_path anew.
	machine->set("target", Variant());
	room->remove_child(machine);
	machine->call("start");
	EXPECT_FALSE(runs(machine));
	// Two hindrances are lifted one after the other: first the machine is back in the tree but
	// switched off, and only when the room is switched on may the remembered start go through.
	room->set_process_mode(Node::PROCESS_MODE_DISABLED);
	room->add_child(machine);
	EXPECT_FALSE(runs(machine));
	room->set_process_mode(Node::PROCESS_MODE_INHERIT);
	EXPECT_TRUE(runs(machine));
	EXPECT_EQ(machine->get("target"), Variant(door));
}

TEST_F(MachineNodeTest, TakesItsValuesIntoTheNextScene) {
	const Ref<Resource> hero = design(one_state(),
			Array::make(variable("health", 10, {{"never_above", "20"}, {"starts", SCMachineVariable::FULL}}),
					variable("gold", 0), variable("enemy", Variant()), variable("friends", Array::make("Ann"))));
	hero->set("carries_over", true);
	play_template(hero);
	// Nodes stay behind with their scene.
	Node *wolf = add("Wolf");
	// Both a node and an array with a node in it are tried, as neither may be carried along.
	set_value("enemy", wolf);
	set_value("friends", Array::make(wolf));
	EXPECT_EQ(value("health"), Variant(20));
	set_value("health", 7);
	set_value("gold", 3);
	const Ref<Script> story =
			ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/tallowmere_story.gd");
	// Must come before the machine is freed, while its values can still be read.
	story->call("lead_on", machine->get_parent());
	memdelete(machine);
	memdelete(wolf);

	// A template that doesn't carry over begins with its own gold of 1, and mustn't use up what is
	// kept for the hero.
	play_template(design(one_state(), Array::make(variable("gold", 1))));
	EXPECT_EQ(value("gold"), Variant(1));
	play_template(hero);
	EXPECT_EQ(value("health"), Variant(7));
	EXPECT_EQ(value("gold"), Variant(3));
	EXPECT_EQ(value("enemy"), Variant());
	// The list held the wolf, so it falls back to the template's "Ann" instead of coming along
	// with a dead node in it.
	EXPECT_EQ(value("friends"), Variant(Array::make("Ann")));
	// Brought along once, and not for ever.
	play_template(hero);
	// The carried 7 was used up by the play before, so health starts full again at 20.
	EXPECT_EQ(value("health"), Variant(20));
}

// ---- In the tree ----

TEST_F(MachineNodeTest, RunsOnWhenItIsMovedWithItsTarget) {
	Node *here = add("Here");
	Node *there = add("There");
	Node *cart = add<Node2D>("Cart", here);
	Node *own = play_states(two_states(), {{"load", 1}}, cart);
	// Sits in the cart like the other machine but has "Here" as its target, which doesn't move
	// along.
	Node *foreign = new_machine(
			{{"states", two_states()}, {"initial_state", two_states()[0]}, {"target_path", NodePath("/root/Here")}});
	foreign->set_name("Foreign");
	cart->add_child(foreign);
	own->call("send_event", "go");
	own->call("set_value", "load", 5);
	const auto own_changes = count_changes(own);
	const auto foreign_changes = count_changes(foreign);

	// The cart's own machine must not notice the move: no state change, still in "Second", load
	// still 5. Removing and adding by hand, as further down, does stop it in between.
	SCMachine::move_node(cart, there);
	EXPECT_EQ(cart->get_parent(), there);
	EXPECT_EQ(*own_changes, 0);
	EXPECT_EQ(state_of(own), "Second");
	EXPECT_EQ(own->call("get_value", "load", 0), Variant(5));
	// The other one works on something that stayed behind: it left, and has come back to its state.
	EXPECT_GE(*foreign_changes, 1);
	EXPECT_TRUE(runs(foreign));
	EXPECT_TRUE(SCMachine::machines_in_the_scene().has(own));

	cart->get_parent()->remove_child(cart);
	EXPECT_FALSE(runs(own));
	EXPECT_FALSE(SCMachine::machines_in_the_scene().has(own));
	here->add_child(cart);
	EXPECT_EQ(state_of(own), "Second");
}

TEST_F(MachineNodeTest, ABodyGoesWhereItsAgentSaysUnlessThatStopsIt) {
	play_states(one_state());
	// Plays one round of avoidance: the body wants a velocity, the machine passes it to the agent,
	// and the emitted signal stands in for the navigation server's answer. Returns the velocity
	// the body ends up with.
	const auto moves = [&](Node *p_agent, Node *p_body, const Variant &p_wanted, const Variant &p_safe) {
		p_body->set("velocity", p_wanted);
		machine->call("_ask_the_agent", p_agent, p_body);
		EXPECT_EQ(p_agent->get("velocity"), p_wanted);
		p_agent->emit_signal("velocity_computed", p_safe);
		return p_body->get("velocity");
	};
	Node *body = add<CharacterBody3D>("Body");
	Node *agent = add<NavigationAgent3D>("Agent", body);
	// The answer is all but zero along the ground (0 and 0.005), so the body keeps what it wanted.
	EXPECT_EQ(moves(agent, body, Vector3(2, -3, 0), Vector3(0, -3, 0.005)), Variant(Vector3(2, -3, 0)));
	// Here x and z come from the answer, while the fall of -3 stays the body's own.
	EXPECT_EQ(moves(agent, body, Vector3(2, -3, 0), Vector3(1, 0, 1)), Variant(Vector3(1, -3, 1)));
	// The agent has been asked twice, but must be connected only once, or each answer would be
	// handled repeatedly.
	EXPECT_EQ(agent->get_signal_connection_list("velocity_computed").size(), 1);

	Node *flat_body = add<CharacterBody2D>("FlatBody");
	Node *flat_agent = add<NavigationAgent2D>("Agent", flat_body);
	// A body that wanted to stand still does take the tiny push; the same answer is ignored when
	// it wanted to move at 5.
	EXPECT_EQ(moves(flat_agent, flat_body, Vector2(), Vector2(0.004f, 0)), Variant(Vector2(0.004f, 0)));
	EXPECT_EQ(moves(flat_agent, flat_body, Vector2(5, 0), Vector2(0.004f, 0)), Variant(Vector2(5, 0)));

	machine->call("_ask_the_agent", Variant(), body);
	machine->call("_ask_the_agent", agent, Variant());
	EXPECT_EQ(std::exchange(errors, {}), (Words{"Parameter \"p_agent\" is null.", "Parameter \"p_body\" is null."}));
}

TEST_F(MachineNodeTest, FindsANodeAgainAfterChanges) {
	play_states(one_state());
	SCMachine *own = Object::cast_to<SCMachine>(machine);
	// The same path is asked after every change, so an answer remembered from before a rename, a
	// move or a deletion would show up as the wrong node.
	const NodePath path("../Lamp");
	EXPECT_EQ(own->node_at(path), nullptr);
	Node *first = add("Lamp");
	EXPECT_EQ(own->node_at(path), first);
	first->set_name("Old");
	Node *second = add("Lamp");
	EXPECT_EQ(own->node_at(path), second);
	// The node keeps its name but is now a grandchild, so the path beside the machine leads
	// nowhere.
	second->reparent(first);
	EXPECT_EQ(own->node_at(path), nullptr);
	Node *third = add("Lamp");
	EXPECT_EQ(own->node_at(path), third);
	memdelete(third);
	EXPECT_EQ(own->node_at(path), nullptr);
}

TEST_F(MachineNodeTest, ForgetsThePathsOfNodesThatAreGone) {
	play_states(one_state());
	SCMachine *own = Object::cast_to<SCMachine>(machine);
	// Looks up 5000 nodes whose names differ within and between rounds, freeing each right away,
	// and returns the memory in use afterwards.
	const auto spawn = [&](int p_round) {
		for (int i = 0; i < 5000; i++) {
			const String name = vformat("Enemy%d_%d", p_round, i);
			Node *enemy = add(name.utf8().get_data());
			EXPECT_EQ(own->node_at(NodePath(String("../") + name)), enemy);
			memdelete(enemy);
		}
		// Calls that wait for the frame's end need room, too.
		idle();
		return (int64_t)OS::get_singleton()->get_static_memory_usage();
	};
	// The first round warms up whatever grows once; only the growth after it is judged. The
	// smaller of the two must stay under 20,000 bytes, so even 4 bytes kept per path would fail.
	const int64_t first = spawn(0), second = spawn(1), third = spawn(2);
	// A table of the engine's may just be full in one of them.
	EXPECT_LT(std::min(second - first, third - second), 20'000);
}

TEST_F(MachineNodeTest, BelongsToTheNodeThatItIsPutUnder) {
	Node *house = add("House");
	Node *room = add("Room", house);
	// A plain node with the usual name, which must not be mistaken for a machine.
	add("Machine", room);
	add("Chair", room);
	Node *first = play_states(one_state(), {}, room);
	Node *second = play_states(one_state(), {}, room);
	Node *chair = room->get_node_or_null(NodePath("Chair"));
	EXPECT_EQ(SCMachine::machine_of(first), first);
	EXPECT_EQ(SCMachine::machine_of(room), first);
	EXPECT_EQ(SCMachine::machine_of(chair), nullptr);
	// The chair has no machine of its own, so the search goes on to the room above it.
	EXPECT_EQ(SCMachine::machine_of_or_above(chair), first);
	EXPECT_EQ(SCMachine::machine_of(nullptr), nullptr);

	// The usual name comes before the order.
	memdelete(room->get_node_or_null(NodePath("Machine")));
	// The plain node had to go first, as siblings can't share a name. Now the second machine wins
	// although the first comes earlier among the children.
	second->set_name("Machine");
	EXPECT_EQ(SCMachine::machine_of(room), second);

	// The window's own machine belongs to nobody in it.
	play_states(one_state());
	EXPECT_EQ(SCMachine::machine_of_or_above(house), nullptr);
}

// ---- Shared by the whole game ----

TEST_F(MachineNodeTest, GlobalValuesOutliveTheirMachines) {
	const auto with_hp = [](int p_value) {
		return design(one_state(), Array::make(variable("outliving_hp", p_value, {{"is_global", true}})));
	};
	Node *first = play_template(with_hp(10));
	play_template(with_hp(50));
	// The first template to declare a global sets it; the 50 of the second is ignored.
	EXPECT_EQ(value("outliving_hp"), Variant(10));
	SCMachine::set_global_value("outliving_hp", 4);
	EXPECT_EQ(value("outliving_hp"), Variant(4));
	memdelete(first);
	memdelete(machine);
	// With both machines gone the value still stands, and it also beats the 50 of the template
	// played next.
	EXPECT_EQ(SCMachine::global_value("outliving_hp"), Variant(4));
	play_template(with_hp(50));
	EXPECT_EQ(value("outliving_hp"), Variant(4));
}

TEST_F(MachineNodeTest, ASceneThatIsLoadedAgainFindsTheGlobalsOfItsStart) {
	SCMachine::set_global_value("back_level", 5);
	SCMachine::set_global_value("back_gold", 5);
	SCMachine::set_global_value("back_list", Array::make(1));
	// What the globals hold when the scene's first machine begins to play is what must come back
	// later: 5, and not the 9 set afterwards.
	Node *scene = add("Scene");
	tree->set_current_scene(scene);
	play_states(one_state(), {}, scene);
	SCMachine::set_global_value("back_level", 9);
	SCMachine::set_global_value("back_gold", 9);
	SCMachine::set_global_value("back_new", 9);
	// Changes the list in place, without setting the global, so notes that merely shared the array
	// would change with it.
	Array(SCMachine::global_value("back_list")).push_back(2);
	// The same scene's second machine takes no new notes.
	play_states(one_state(), {}, scene);

	for (int again = 0; again < 2; again++) {
		// The names handed over are left alone: back_gold stays at 9, back_level returns to 5, and
		// back_new, unknown at the start, is removed.
		SCMachine::put_globals_back(Array::make(StringName("back_gold")));
		EXPECT_EQ(SCMachine::global_value("back_level"), Variant(5));
		EXPECT_EQ(SCMachine::global_value("back_gold"), Variant(9));
		EXPECT_EQ(SCMachine::global_value("back_new", "gone"), Variant("gone"));
		EXPECT_EQ(SCMachine::global_value("back_list"), Variant(Array::make(1)));
		// Alters the list that was just put back. The second round shows that the notes themselves
		// weren't touched by it.
		Array(SCMachine::global_value("back_list")).push_back(3);
	}
}

TEST_F(MachineNodeTest, BroadcastsReachAGroupOrWhoeverKnowsTheEvent) {
	const Ref<Resource> knows = design(two_states());
	knows->set("events", Array::make(make("SCMachineEvent", {{"event_name", "go"}, {"is_global", true}})));
	Node *in_group = add("Guard");
	in_group->add_to_group("guards");
	Node *guard = play_states(one_state(), {}, in_group);
	Node *other = play_states(one_state(), {}, add("Other"));
	SCMachine *sender = Object::cast_to<SCMachine>(other);

	// No playing machine declares "go" as global yet, so the broadcast goes by group and reaches
	// only the guard.
	sender->broadcast_event("guards", "go", 3);
	EXPECT_EQ(heard_by(guard), Words{"go: 3"});
	EXPECT_EQ(heard_by(other), Words{});

	Node *knowing = play_template(knows, add("Knowing"));
	// Once a playing machine declares the event as global, it goes to whoever knows it and the
	// group no longer matters: the guard hears nothing.
	sender->broadcast_event("guards", "go");
	EXPECT_EQ(state_of(knowing), "Second");
	EXPECT_EQ(heard_by(guard), Words{});
	memdelete(knowing);
	// The event is global only as long as a machine that declares it exists.
	EXPECT_FALSE(SCMachine::is_global_event("go"));
}

// ---- The editor ----

TEST_F(MachineNodeTest, ObeysTheEditor) {
	play_states(two_states(), {}, add("Door"));
	const String path = machine->get_path();
	const auto tell = [](const char *p_message, const Array &p_data) {
		return SCMachine::_on_editor_message(p_message, p_data);
	};
	EXPECT_TRUE(tell("pause", Array::make(path)));
	EXPECT_TRUE(machine->call("is_paused"));
	// A step lets the machine go on without ending the pause.
	EXPECT_TRUE(tell("step", Array::make(path)));
	EXPECT_TRUE(machine->call("is_paused"));
	// The second entry says whether to pause; left out, as above, it means yes.
	EXPECT_TRUE(tell("pause", Array::make(path, false)));
	EXPECT_FALSE(machine->call("is_paused"));
	// An unknown path and an empty message are both answered with false instead of an error.
	EXPECT_FALSE(tell("pause", Array::make("/root/Nobody")));
	EXPECT_FALSE(tell("step", Array()));
}

TEST_F(MachineNodeTest, PassesOverWhatIsNoStateOfItsTemplate) {
	const Ref<Resource> open = state("Open", Array());
	const Ref<Resource> plan = design(Array::make(open));
	// Swapped in after the design was built from a proper state: a resource of another kind and an
	// empty entry, both of which the machine must skip while keeping "Open".
	plan->set("states", Array::make(make("Resource"), open, Variant()));
	plan->set("variables", Array::make(make("Resource"), variable("score", 3)));
	play_template(plan);
	EXPECT_EQ(Array(machine->get("states")).size(), 1);
	EXPECT_EQ(value("score"), Variant(3));
}

TEST_F(MachineNodeTest, IsNamedWithTheNodeAboveItUnlessItHasANameOfItsOwn) {
	Node *door = add("Door");
	// Usual names, with or without a number behind them, say too little and get the parent's name
	// in front. "Lock" was chosen by someone and stands alone.
	for (const auto &[name, words] : {std::pair("SCMachine", "Door/SCMachine"), std::pair("Machine", "Door/Machine"),
				 std::pair("Machine2", "Door/Machine2"), std::pair("Lock", "Lock")}) {
		EXPECT_EQ(name_of(add(name, door)), String(words));
	}
}
