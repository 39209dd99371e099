// The kinds that find something by its name: a kind of node to make or to look for, a method to call, a signal to send.
#include "kind_stage.h"
#include "script_stage.hpp"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/timer.hpp>

using namespace stage;

namespace {

/// A node that only the editor has.
class GizmoNode : public Node {
	GDCLASS(GizmoNode, Node)

protected:
	// Godot's binding wants a registered class to declare this, even with nothing to bind.
	static void _bind_methods() {}
};

// Helpers for kinds that take names as plain text. A test usually builds nodes, plays a machine
// with one action under one of them, and then reads a machine variable or the warnings that were
// gathered. The node given to play() becomes the machine's parent, which is what the actions call
// Self.
class KnownByNameTest : public KindStage {
protected:
	void SetUp() override {
		KindStage::SetUp();
		// SetUp() runs before each test, but a class can be registered just once in a process.
		if (!ClassDB::class_exists("GizmoNode")) {
			// Classes that come this late count as the editor's.
			ClassDB::register_class<GizmoNode>();
		}
	}
	// The script is compiled from the text given here, so a test can show the exact functions and
	// signals it relies on. The node's name matters: paths and autoload names find it by that.
	Node *scripted(const char *p_name, const char *p_code) {
		Node *node = add(p_name);
		node->set_script(compiled(p_code));
		return node;
	}
	// The new node ends up in the variable "made", which is how the tests get hold of it. Settings
	// in p_more are applied last and so win over the two set here.
	static Ref<Resource> add_node(const char *p_type, const Settings &p_more = {}) {
		const Ref<Resource> action = make("SCAddNodeAction", {{"type", p_type}, {"store_in", "made"}});
		for (const auto &[name, setting] : p_more) {
			action->set(name, setting);
		}
		return action;
	}
	// Lets a Check action put the condition to a machine under p_target and returns what it
	// stored.
	bool asked(const Ref<Resource> &p_condition, Node *p_target) {
		const Ref<Resource> check = make("SCCheckAction", {{"condition", p_condition}, {"store_in", "answer"}});
		play(Array::make(check), {}, p_target);
		// Read before the machine is deleted, since the variable goes with it. Deleting the
		// machine leaves p_target with the children it had, ready for the next question.
		const bool yes = value("answer");
		memdelete(machine);
		return yes;
	}
};

} // namespace

// ---- What the editor shows ----

TEST_F(KnownByNameTest, SayWhatTheyDo) {
	// No node called Door is made in this test. The texts come from the settings, and a path is
	// shown by its last name.
	const NodePath door("../Door");
	expect_summaries({
			{"SCAddNodeAction", {}, "Pick a kind of node to add under Self"},
			{"SCAddNodeAction", {{"type", "Timer"}, {"parent_path", door}}, "Add a new Timer under Door"},
			{"SCAddNodeAction", {{"type", "Timer"}, {"node_name", " Clock "}, {"store_in", "clock"}},
					"clock = a new Timer under Self, called Clock"},
			{"SCCallMethodAction", {}, "Pick something to call"},
			{"SCCallMethodAction", {{"method", "open"}}, "Call open"},
			{"SCCallStaticMethodAction", {{"method_name", "get_name"}}, "Pick a class and a method to call"},
			{"SCCallStaticMethodAction",
					{{"class_or_singleton", "OS"}, {"method_name", "get_name"}, {"store_result_in", "os_name"}},
					"os_name = OS.get_name"},
			{"SCEmitSignalAction", {{"node_path", door}}, "Pick a signal for Door to emit"},
			{"SCEmitSignalAction", {{"signal_name", "opened"}, {"argument_count", 2}, {"argument_2", 5}},
					"Self emits opened with nothing, 5"},
			{"SCHasChildOfTypeCondition", {}, "Self has a (pick one) under it"},
			{"SCHasChildOfTypeCondition", {{"type", " Timer "}, {"recursive", false}},
					"Self has a Timer straight under it"},
	});
	// Arguments appear in the inspector up to Argument Count: none for a new Call Method,
	// argument_1 for a count of 1, and argument_1 and argument_2 for a count of 2.
	expect_shown({
			{"SCCallMethodAction", {}, "node_path method argument_count store_result_in"},
			{"SCCallStaticMethodAction", {{"argument_count", 1}},
					"class_or_singleton method_name argument_count argument_1 store_result_in"},
			{"SCEmitSignalAction", {{"argument_count", 2}},
					"node_path signal_name argument_count argument_1 argument_2"},
	});
}

TEST_F(KnownByNameTest, SayWhatTheyLack) {
	// Each function has a different shape to get wrong: open takes 1 or 2 values, paint 3, rest
	// exactly 1, and turn one of a fixed type.
	scripted("Door",
			"extends Node\nsignal opened(by)\nfunc open(by, loudly = false): pass\n"
			"func paint(r, g, b): pass\nfunc rest(a): pass\nfunc turn(to: Vector2): pass\n");
	const Variant door = NodePath("../../Door");
	const Variant nobody = NodePath("../Nobody");
	// Call Method brings Argument Count into the range 0 to 2 before it compares: 5 is reported as
	// handing over 2, and -1 as 0. The other two kinds complain about the number itself, as with 3
	// for Call Static Method and -1 for Emit Signal.
	expect_complaints({
			{"SCAddNodeAction", {{"type", " "}}, "Add Node on Machine has no kind of node picked"},
			{"SCAddNodeAction", {{"type", "Timer"}, {"parent_path", nobody}},
					"Add Node on Machine: Parent points at nothing, so there is nowhere to add the Timer."},
			{"SCAddNodeAction", {{"type", "Tiemr"}}, "Add Node on Machine: there is no kind of node called Tiemr"},
			{"SCAddNodeAction", {{"type", "Resource"}},
					"Add Node on Machine: Resource cannot be added as a node of its own. It is not a kind of node. "
					"Pick"},
			{"SCAddNodeAction", {{"type", "physics body 2d"}},
					"Add Node on Machine: physics body 2d cannot be added as a node of its own. It is only a base the "
					"other kinds are built on. Pick one of those, such as "},
			{"SCAddNodeAction", {{"type", "GizmoNode"}},
					"Add Node on Machine: GizmoNode cannot be added as a node of its own. It is part of Godot's "
					"editor"},
			{"SCCallMethodAction", {{"node_path", nobody}}, "Call Method on Machine: Nobody points at nothing"},
			{"SCCallMethodAction", {}, "Call Method on Machine has no method picked"},
			{"SCCallMethodAction", {{"node_path", door}, {"method", "close"}},
					"Call Method on Machine: Door can do nothing called \"close\", so nothing happens."},
			{"SCCallMethodAction", {{"node_path", door}, {"method", "open"}},
					"Call Method on Machine: Door's open takes 1 or 2 values, and Argument Count hands it 0, so "
					"nothing "
					"is called. Set Argument Count to 1 or 2."},
			{"SCCallMethodAction", {{"node_path", door}, {"method", "paint"}, {"argument_count", 5}},
					"Call Method on Machine: Door's paint takes 3 values, and Argument Count hands it 2"},
			{"SCCallMethodAction", {{"node_path", door}, {"method", "rest"}, {"argument_count", -1}},
					"Call Method on Machine: Door's rest takes 1 value, and Argument Count hands it 0"},
			{"SCCallMethodAction",
					{{"node_path", door}, {"method", "turn"}, {"argument_count", 1}, {"argument_1", "left"}},
					"Call Method on Machine: Door's turn takes a Vector2 as Argument 1, so nothing is called."},
			{"SCCallStaticMethodAction", {}, "Call Static Method on Machine has no class picked"},
			{"SCCallStaticMethodAction", {{"class_or_singleton", "OS"}},
					"Call Static Method on Machine has no method picked"},
			{"SCCallStaticMethodAction",
					{{"class_or_singleton", "OS"}, {"method_name", "get_name"}, {"argument_count", 3}},
					"Call Static Method on Machine: Argument Count is 3"},
			{"SCCallStaticMethodAction", {{"class_or_singleton", "Vault"}, {"method_name", "open"}},
					"Call Static Method on Machine: Vault's open is not a static func"},
			{"SCCallStaticMethodAction", {{"class_or_singleton", "Vault"}, {"method_name", "close"}},
					"Call Static Method on Machine: Vault can do nothing called \"close\""},
			{"SCCallStaticMethodAction", {{"class_or_singleton", "Vault"}, {"method_name", "count"}},
					"Call Static Method on Machine: Vault.count takes 2 to 4 values, and Argument Count hands it 0"},
			{"SCCallStaticMethodAction",
					{{"class_or_singleton", "Vault"}, {"method_name", "count"}, {"argument_count", 2},
							{"argument_1", "many"}},
					"Call Static Method on Machine: Vault.count takes an int as Argument 1, so nothing is called."},
			{"SCCallStaticMethodAction", {{"class_or_singleton", "FileAccess"}, {"method_name", "close"}},
					"Call Static Method on Machine: FileAccess has no static method called \"close\""},
			{"SCCallStaticMethodAction", {{"class_or_singleton", "fileaccess"}, {"method_name", "open"}},
					"Call Static Method on Machine: there is no class, singleton or autoload called fileaccess"},
			{"SCEmitSignalAction", {{"node_path", nobody}}, "Emit Signal on Machine: there is no node here"},
			{"SCEmitSignalAction", {}, "Emit Signal on Machine has no signal picked"},
			{"SCEmitSignalAction", {{"node_path", door}, {"signal_name", "closed"}},
					"Emit Signal on Machine: Door has no signal called closed"},
			{"SCEmitSignalAction", {{"signal_name", "ready"}, {"argument_count", -1}},
					"Emit Signal on Machine: Argument Count is -1"},
			{"SCEmitSignalAction", {{"node_path", door}, {"signal_name", "opened"}, {"argument_count", 2}},
					"Emit Signal on Machine: Door's opened hands over 1 value, and Argument Count is 2, so nothing is "
					"sent. Set Argument Count to 1."},
	});
}

// Asks type_problem() and call_problem() directly, with no machine playing. An empty text means
// that there is nothing to report.
TEST_F(KnownByNameTest, TheEditorHearsOfProblemsBeforeTheGameRuns) {
	// This alone makes Music a known name; no node called Music is added, and the call to its play
	// has to pass without a complaint.
	ProjectSettings::get_singleton()->set_setting("autoload/Music", "*res://music.gd");
	const Ref<Resource> adds = make("SCAddNodeAction");
	const std::pair<const char *, const char *> types[] = {{"timer", ""}, {"Safe", ""},
			{" Tmier ", "there is no kind of node called Tmier"},
			{"Resource", "Resource cannot be added as a node of its own: it is not a kind of node"},
			{"GizmoNode",
					"GizmoNode cannot be added as a node of its own: it is part of Godot's editor, which a game does "
					"not "
					"have"}};
	for (const auto &[type, problem] : types) {
		EXPECT_EQ(adds->call("type_problem", type), Variant(problem)) << type;
	}
	// One static call as it would be set up in the inspector, and the problem it should report. A
	// method left empty is not a problem here, though a running machine complains about it.
	struct Case {
		const char *named;
		const char *method;
		int count;
		const char *problem;
	};
	const Case calls[] = {{"OS", "", 0, ""}, {"OS", "get_name", 0, ""}, {"Music", "play", 2, ""},
			{"OS", "fly", 0, "OS can do nothing called fly"},
			{"OS", "get_name", 1, "OS.get_name takes 0, and Argument Count is 1"}, {"Safe", "count", 2, ""},
			{"Safe", "count", 0, "Safe.count takes 1 to 2, and Argument Count is 0"},
			{"Safe", "fly", 0, "Safe has nothing called fly"},
			{"Safe", "open", 0,
					"Safe's open is not a static func, so it needs a node to be called on. Use Call Method on that "
					"node"},
			{"Sfae", "open", 0, "there is no class, singleton or autoload called Sfae"},
			{"FileAccess", "close", 0,
					"FileAccess has no static method called close. Call Method calls the others on a node"},
			{"FileAccess", "file_exists", 1, ""}};
	for (const Case &each : calls) {
		// A new action for each case, so no setting carries over from the one before.
		EXPECT_EQ(make("SCCallStaticMethodAction",
						  {{"class_or_singleton", each.named}, {"method_name", each.method},
								  {"argument_count", each.count}})
						  ->call("call_problem"),
				Variant(each.problem))
				<< each.named << "." << each.method;
	}
	// Setting it to null removes the entry. Project settings are shared by the whole process, and
	// later tests would otherwise still find an autoload called Music.
	ProjectSettings::get_singleton()->set_setting("autoload/Music", Variant());
}

// ---- Add Node ----

TEST_F(KnownByNameTest, AddNodeForgivesHowAKindIsWritten) {
	// Spaces, capitals and the prefix SC may all be left out or differ. The right-hand side is
	// compared with get_class(), which gives the engine's class and not the name of a script on
	// the node.
	const std::pair<const char *, const char *> cases[] = {{" timer ", "Timer"}, {"Machine", "SCMachine"},
			{"collision shape 2d", "CollisionShape2D"}, {"Node", "Node"}, {"Character Body 2D", "CharacterBody2D"},
			{"lantern", "Node"}, {"collision shape 3d", "Node"}};
	for (const auto &[typed, expected] : cases) {
		play(Array::make(add_node(typed)), {{"made", Variant()}}, add("Self"));
		// A parent that is busy gets its new child later, so the parent is checked after a frame
		// has passed.
		idle();
		Node *made = Object::cast_to<Node>(value("made").get_validated_object());
		ASSERT_TRUE(made) << typed;
		EXPECT_EQ(made->get_class(), String(expected)) << typed;
		// With no parent path set, the new node goes beside the machine, under the node that the
		// machine belongs to.
		EXPECT_EQ(made->get_parent(), machine->get_parent());
	}
	// The warnings of all the cases are gathered by now. The one expected comes from the new
	// SCMachine, which is empty; the other kinds have to be made without any.
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_TRUE(warnings[0].ends_with("/SCMachine has no state to start in.")) << warnings[0];
}

TEST_F(KnownByNameTest, AddNodeNamesItReadably) {
	Node *self = add("Self");
	// Takes the name first, so that the new Timer has to get another one.
	add("Clock", self);
	const Ref<Resource> clock = add_node("Timer", {{"node_name", " Clock "}});
	play(Array::make(clock), {{"made", Variant()}}, self);
	Node *made = Object::cast_to<Node>(value("made").get_validated_object());
	ASSERT_TRUE(made);
	idle();
	// The spaces are trimmed and the clash is solved by a number at the end. This is checked after
	// the frame, because a name is made unique when the node joins its parent.
	EXPECT_EQ(String(made->get_name()), "Clock2");
}

TEST_F(KnownByNameTest, AddNodeWaitsForABusyParent) {
	// In the first state of a scene the parents are still setting up their children.
	Node *scene = memnew(Node);
	new_machine({{"states", Array::make(state("Start", Array::make(add_node("Timer"))))},
			{"variables", Array::make(variable("made", Variant()))}});
	// The state is taken from the machine's own list, so that it starts in one that belongs to it.
	machine->set("initial_state", Array(machine->get("states"))[0]);
	// The machine goes in before the scene enters the tree. It then starts while the scene is
	// still adding its children, which is the moment this test needs.
	scene->add_child(machine);
	root->add_child(scene);
	// The variable holds the new node at once, even while it waits for its parent. The id is kept
	// instead of a pointer, because asking ObjectDB for it stays valid after the node is gone.
	const uint64_t made = value("made").get_validated_object()->get_instance_id();
	idle();
	EXPECT_EQ(Object::cast_to<Node>(ObjectDB::get_instance(made))->get_parent(), scene);

	// What waits for a parent that goes, goes too.
	Node *other = memnew(Node);
	machine->get_parent()->remove_child(machine);
	other->add_child(machine);
	root->add_child(other);
	// Runs the action again under the new parent, which makes a second Timer; the check below
	// makes sure it isn't the first one.
	machine->call("restart_state", Array(machine->get("states"))[0]);
	const uint64_t second = value("made").get_validated_object()->get_instance_id();
	EXPECT_NE(second, made);
	// Deleting the parent takes the machine along, before the frame in which a waiting node would
	// be added. Without a parent, nothing else would free that Timer, so the check below guards
	// against a leak.
	memdelete(other);
	idle();
	EXPECT_FALSE(ObjectDB::get_instance(second));
	// Still ours to delete: the machine was moved out of it above, so it didn't go with the other
	// node.
	memdelete(scene);
}

// ---- Call Method and Call Static Method ----

TEST_F(KnownByNameTest, CallMethodHandsOverWhatWasChecked) {
	scripted("Log",
			"extends Node\nfunc none(): return \"none\"\nfunc any(a = \"-\", b = \"-\"): return [a, b]\n"
			"func nothing(): pass\n");
	struct Case {
		const char *method;
		int count;
		Variant result;
	};
	// The count is brought into the range 0 to 2: -1 calls none() with nothing, and 7 hands any()
	// both values. With a count of 1, any() gets the 1 and keeps its own default for b, which
	// gives [1, "-"].
	const Case cases[] = {{"none", 0, "none"}, {"none", -1, "none"}, {"any", 0, Array::make("-", "-")},
			{"any", 1, Array::make(1, "-")}, {"any", 2, Array::make(1, 2)}, {"any", 7, Array::make(1, 2)},
			{"nothing", 0, Variant()}};
	for (const Case &each : cases) {
		// The variable starts as "before", so a call that returns nothing and stores null can be
		// told from one that didn't happen.
		expect_same(after("SCCallMethodAction",
							{{"node_path", NodePath("../Log")}, {"method", each.method}, {"argument_count", each.count},
									{"argument_1", 1}, {"argument_2", 2}, {"store_result_in", "it"}},
							{{"it", "before"}}, "it"),
				each.result, each.method + std::to_string(each.count));
	}
	EXPECT_TRUE(warnings.empty());
}

TEST_F(KnownByNameTest, CallMethodEveryFrameNoticesAnotherScript) {
	Node *bell = scripted("Bell", "extends Node\nvar rung = 0\nfunc ring(): rung += 1\n");
	const Ref<Resource> ring = make("SCCallMethodAction", {{"method", "ring"}, {"run_mode", EVERY_FRAME}});
	play(Array::make(ring), {}, bell);
	idle();
	idle();
	// Once as the state starts and once in each of the two frames.
	EXPECT_EQ(bell->get("rung"), Variant(3));
	// The new script starts rung at 0 again, and its ring() now needs a value while Argument Count
	// is still 0. What was checked for the old script must not be reused.
	bell->set_script(compiled("extends Node\nvar rung = 0\nfunc ring(loudly): rung += 1\n"));
	idle();
	idle();
	EXPECT_EQ(bell->get("rung"), Variant(0));
	// Two frames went by, but the same problem is reported a single time.
	EXPECT_EQ(warnings.size(), 1u);
	// A setting changed while the machine runs counts from the next frame on, so the call works
	// again without a restart.
	ring->set("argument_count", 1);
	idle();
	EXPECT_EQ(bell->get("rung"), Variant(1));
}

TEST_F(KnownByNameTest, AListThatWasTypedInStaysAsItWas) {
	// Godot passes arrays by reference. If the setting itself were handed over, clear() would
	// empty what was typed into the inspector, so the called code has to get a copy.
	scripted("Taker", "extends Node\nfunc take(list): list.clear()\n");
	const Ref<Resource> take = make("SCCallMethodAction",
			{{"node_path", NodePath("../Taker")}, {"method", "take"}, {"argument_count", 1},
					{"argument_1", Array::make(1, 2)}});
	play(Array::make(take));
	EXPECT_EQ(take->get("argument_1"), Variant(Array::make(1, 2)));
}

TEST_F(KnownByNameTest, CallStaticMethodFindsWhoIsMeant) {
	// FileAccess is now the name of an engine class and of an autoload, though no node stands for
	// the autoload yet.
	ProjectSettings::get_singleton()->set_setting("autoload/FileAccess", "*res://files.gd");
	// The comparison yields 0 or 1 and so serves as the count: no value given means no argument.
	// The variable starts as "nothing" to show whether a result was stored.
	const auto call = [this](const char *p_named, const char *p_method, const Variant &p_value = Variant()) {
		return after("SCCallStaticMethodAction",
				{{"class_or_singleton", p_named}, {"method_name", p_method},
						{"argument_count", p_value.get_type() != Variant::NIL}, {"argument_1", p_value},
						{"store_result_in", "it"}},
				{{"it", "nothing"}}, "it");
	};
	expect_same(call("OS", "get_name"), "Linux", "a singleton");
	expect_same(call("Maths", "twice", 4), 8, "a script");
	expect_same(
			call(" FileAccess ", "file_exists", "res://project.godot"), true, "a class, while no autoload is there");
	// With this node in place the same name means the autoload. Its file_exists() returns the path
	// it was given, so "here" as the result shows which of the two was called.
	scripted("FileAccess", "extends Node\nfunc file_exists(path): return path\n");
	expect_same(call("FileAccess", "file_exists", "here"), "here", "an autoload goes before a class");
	EXPECT_TRUE(warnings.empty());
	ProjectSettings::get_singleton()->set_setting("autoload/FileAccess", Variant());
}

TEST_F(KnownByNameTest, CallStaticMethodLooksAgainWhenItsTargetIsGone) {
	ProjectSettings::get_singleton()->set_setting("autoload/Score", "*res://score.gd");
	const char *code = "extends Node\nvar points = 0\nfunc add(): points += 1\n";
	Node *score = scripted("Score", code);
	play(Array::make(make("SCCallStaticMethodAction",
			{{"class_or_singleton", "Score"}, {"method_name", "add"}, {"run_mode", EVERY_FRAME}})));
	// One point came as the state started, the second comes with this frame.
	idle();
	EXPECT_EQ(score->get("points"), Variant(2));
	memdelete(score);
	// The old node is already gone, so the new one gets the very same name. It starts from 0, and
	// the 1 below shows that the running action found it by name again and did not hold on to the
	// deleted one.
	score = scripted("Score", code);
	idle();
	EXPECT_EQ(score->get("points"), Variant(1));
	ProjectSettings::get_singleton()->set_setting("autoload/Score", Variant());
}

// ---- Emit Signal ----

TEST_F(KnownByNameTest, EmitSignalReachesWhoeverListens) {
	Node *door = scripted("Door", "extends Node\nsignal opened(by, how)\nsignal shut\n");
	std::vector<std::string> heard_values;
	const auto hear = [&](const Variant **p_values, int p_count) {
		for (int i = 0; i < p_count; i++) {
			heard_values.push_back(as_text(*p_values[i]));
		}
		return Variant();
	};
	// Connected before the machine plays, because the first signal is sent as the state starts.
	door->connect("opened", answering(hear));
	play(Array::make(make("SCEmitSignalAction",
				 {{"signal_name", "opened"}, {"argument_count", 2}, {"argument_2", "softly"},
						 {"run_mode", EVERY_FRAME}})),
			{}, door);
	idle();
	// Two emissions of two values, one at the start and one in the frame. Argument 1 was left
	// unset and still goes out as null, so that "softly" stays in second place.
	EXPECT_EQ(heard_values, (std::vector<std::string>{"<null>", "softly", "<null>", "softly"}));

	const Ref<Resource> action = make("SCEmitSignalAction");
	// The number of values the signal declares, or -1 if the node has no such signal.
	EXPECT_EQ(action->call("values_of", door, "opened"), Variant(2));
	EXPECT_EQ(action->call("values_of", door, "closed"), Variant(-1));
}

// ---- Code that does anything ----

TEST_F(KnownByNameTest, TheCalledCodeMayEndEverything) {
	const char *ends[] = {"free", "queue_free", "leave"};
	for (const char *end : ends) {
		for (const int run_mode : {0, EVERY_FRAME}) {
			Node *door = scripted("Door", "extends Node\nsignal hit\nfunc leave(): get_node(\"Machine\").stop()\n");
			// Storing the result is a step that comes after the call, when the machine may be
			// gone, and the Wait gives the state something left to do.
			play(Array::make(make("SCCallMethodAction",
									 {{"method", end}, {"store_result_in", "it"}, {"run_mode", run_mode}}),
						 make("SCWaitAction")),
					{{"it", 1}}, door);
			run(0.05);
			// After free and queue_free the door no longer exists, and deleting it again would
			// crash. Just "leave", which stops the machine, leaves it to be cleaned up here.
			if (end == std::string("leave")) {
				memdelete(door);
			}
		}
	}
	Node *door = scripted("Door", "extends Node\nsignal hit\n");
	// The same for a signal: the listener asks for the emitter to be freed while the signal is
	// still being sent.
	door->connect("hit", doing([&] { door->queue_free(); }));
	play(Array::make(make("SCEmitSignalAction", {{"signal_name", "hit"}}), make("SCWaitAction")), {}, door);
	run(0.05);
	// A new node whose first act is to free the one that it was put under.
	play(Array::make(add_node("Bomb"), make("SCWaitAction")), {{"made", Variant()}}, add("Room"));
	run(0.05);
}

// ---- Has Child Of Type ----

TEST_F(KnownByNameTest, HasChildOfTypeLooksForTheKindAndWhatIsBuiltOnIt) {
	Node *room = add("Room");
	Node *shelf = add("Shelf", room);
	// Two levels below the room, so it is found when the search goes deeper and missed when it
	// stays with the direct children. It also is a PhysicsBody2D by inheritance, and the base name
	// has to match it.
	add<CharacterBody2D>("Guard", shelf);
	Node *coin = add("Coin", room);
	// This one is a plain Node to the engine; its kind comes from its script.
	coin->set_script(ResourceLoader::get_singleton()->load("res://loot.gd"));
	Node *timer = add<Timer>("Clock", room);
	const auto has = [&](const char *p_type, bool p_recursive = true) {
		return asked(make("SCHasChildOfTypeCondition", {{"type", p_type}, {"recursive", p_recursive}}), room);
	};
	EXPECT_TRUE(has("Physics Body 2D"));
	EXPECT_FALSE(has("PhysicsBody2D", false));
	EXPECT_TRUE(has("loot", false));
	EXPECT_TRUE(has("timer"));
	EXPECT_FALSE(has("hurt box"));
	// Adds the missing kind under the shelf, so the same question that was just answered with no
	// now has to give yes.
	play(Array::make(add_node("hurt box")), {{"made", Variant()}}, shelf);
	memdelete(machine);
	EXPECT_TRUE(has("Hurt Box")) << "one of the add-on's own";
	// The node stays in the tree until the frame ends, but one that is about to go must not count
	// any more.
	timer->queue_free();
	EXPECT_FALSE(has("timer")) << "it goes at the end of the frame";
	EXPECT_TRUE(warnings.empty());

	const std::pair<const char *, const char *> wrong[] = {{"", "has no kind of node picked"},
			{"Resource", "there is no kind of node called Resource"}, {"Tmier2", "no kind of node called Tmier2"}};
	for (const auto &[type, complaint] : wrong) {
		// Cleared for each case, so that the count of 1 below refers to this name alone. An
		// unknown kind answers no and also says why.
		warnings.clear();
		EXPECT_FALSE(has(type));
		ASSERT_EQ(warnings.size(), 1u);
		EXPECT_NE(warnings[0].find(complaint), std::string::npos) << warnings[0];
	}
}
