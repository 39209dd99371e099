// What many kinds share: results that become what a variable holds, and the node that nobody picked.
#include "kind_stage.h"

#include "kinds/action_shapes.h"
#include "world/found_node.h"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/timer.hpp>

using namespace stage;

class ShapesTest : public KindStage {};

TEST_F(ShapesTest, AResultIsStoredAsWhatTheVariableHolds) {
	Node2D *node = add<Node2D>("Node");
	node->set_position(Vector2(3, 4));
	Node *gone = memnew(Node);
	// Taken before the node is deleted, so that it goes on naming an object that no longer exists,
	// which is neither nil nor a usable node.
	const Variant freed = gone;
	memdelete(gone);
	// Only a marker in the last column: no case may really expect this word to be stored, for it
	// would be read as a refusal.
	const Variant refused = "refused";
	struct Case {
		const char *what;
		Variant now;
		Variant result;
		/// What is stored, or refused.
		Variant then;
	};
	const Case cases[] = {
			{"the first value", Variant(), Vector2(1, 2), Vector2(1, 2)},
			{"in place of a freed node", freed, 5, 5},
			{"the same kind", Color(1, 0, 0), Color(0, 1, 0), Color(0, 1, 0)},
			{"a number in a bool", false, 0.5, true},
			{"a bool in an int", 7, true, 1},
			{"rounded away from zero", 7, -2.5, -3},
			{"an int in a float", 1.5, 2, 2.0},
			{"words", "x", 2.5, "2.5"},
			{"a name", StringName("x"), true, StringName("true")},
			{"a place without its depth", Vector2(), Vector3(1, 2, 3), Vector2(1, 2)},
			{"a node's place", Vector3(), node, Vector3(3, 4, 0)},
			{"a list", PackedInt32Array({1}), Array::make(2, 3), PackedInt32Array({2, 3})},
			{"a number is no place", Vector2(1, 1), 2.0, refused},
			{"a text is no number", 3, "4", refused},
			{"a number is no colour", Color(), 1, refused},
			{"nothing is no number", 3, Variant(), 3},
			{"nothing is no place", Vector2(1, 1), freed, Vector2(1, 1)},
			{"nothing in words", "x", Variant(), text_of(Variant())},
	};
	for (const Case &each : cases) {
		play(Array(), {{"it", 0}});
		SCMachineBase *m = Object::cast_to<SCMachineBase>(machine);
		m->set_value("it", each.now);
		// Starts as a word of its own, so that a callback that never came can be told from one
		// that was handed nil.
		Variant told = "nothing";
		store_fitted(m, "it", each.result, [&](const Variant &now) { told = now; });
		// A result of nothing isn't a refusal: with 3 in the variable and nil as the result, 3
		// stays and nobody is told. A text for a number also leaves 3, but the callback gets that
		// 3.
		const bool fits = each.then != refused;
		expect_same(value("it"), fits ? each.then : each.now, each.what);
		expect_same(told, fits ? Variant("nothing") : each.now, each.what);
		memdelete(machine);
	}
	play(Array());
	// Without a name there is nothing to store into: the callback stays silent, and no variable
	// with an empty name comes into being.
	store_fitted(Object::cast_to<SCMachineBase>(machine), StringName(), 1, [](const Variant &) { FAIL(); });
	EXPECT_FALSE((bool)machine->call("has_value", ""));
}

TEST_F(ShapesTest, CountsAndMissingNodesGoIntoAnyVariable) {
	play(Array(), {{"float", 1.5}, {"int", 7}, {"node", Variant()}});
	SCMachineBase *m = Object::cast_to<SCMachineBase>(machine);
	// The variable called new was not declared and is made by the call. The empty name only has to
	// pass without harm.
	for (const char *variable : {"float", "int", "new", ""}) {
		store_count(m, variable, 3);
	}
	expect_same(value("float"), 3.0, "float");
	expect_same(value("int"), 3, "int");
	expect_same(value("new"), 3, "new");

	set_value("node", root);
	store_no_node(m, "node");
	EXPECT_EQ(value("node"), Variant());
	// A node that is gone counts as none, and nobody is told.
	Node *gone = add("Gone");
	set_value("node", gone);
	memdelete(gone);
	store_no_node(m, "node");
	// A freed node still has the type OBJECT, so this tells a variable that was left alone from
	// one that was set to nil.
	EXPECT_EQ(value("node").get_type(), Variant::OBJECT);
	store_no_node(m, "");
}

TEST_F(ShapesTest, WhatWasPutOffComesAfterItsTimeWithoutTheMachine) {
	play(Array());
	int done = 0, done_in_pause = 0;
	call_after(machine, 0.1, doing([&] { done++; }));
	call_after(machine, 0.1, doing([&] { done_in_pause++; }), true);
	memdelete(machine);
	tree->set_pause(true);
	// Twice the delay passes while the tree is paused. Only the call with true as its last
	// argument counts that time; the other needs 0.2 s more after the pause.
	run(0.2);
	EXPECT_EQ(done, 0);
	EXPECT_EQ(done_in_pause, 1);
	tree->set_pause(false);
	run(0.2);
	EXPECT_EQ(done, 1);
}

TEST_F(ShapesTest, ANodeThatNobodyPickedIsFoundOnceAndForgottenWhenItLeaves) {
	Node *hero = add<Node>("Hero");
	Node *arm = add<Node>("Arm", hero);
	Timer *deep = add<Timer>("Deep", arm);
	Dictionary memory;
	EXPECT_EQ(remembered_node_of<Timer>(hero, memory), deep);
	Timer *called_like_it = add<Timer>("Timer", hero);
	// A fresh search from the hero now prefers his direct child, while the search of the scene
	// still meets the deeper timer first. What was remembered must not change with either.
	EXPECT_EQ(first_node_of<Timer>(hero), called_like_it);
	EXPECT_EQ(first_in_scene<Timer>(hero), deep);
	EXPECT_EQ(remembered_node_of<Timer>(hero, memory), deep);
	// The timer is still alive here, only out of the tree. That alone has to make the memory
	// search again.
	arm->remove_child(deep);
	EXPECT_EQ(remembered_node_of<Timer>(hero, memory), called_like_it);
	memdelete(deep);
	EXPECT_EQ(remembered_node_of<Timer>(nullptr, memory), nullptr);
	EXPECT_EQ(first_node_of<Timer>(called_like_it), called_like_it);
}
