// Tween Property and the condition Property: any property of any node, eased and asked about.
#include "kind_stage.h"
#include "script_stage.hpp"

#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/animatable_body3d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

using namespace stage;

namespace {

// Holders give a property that can be of whatever type a test wants, and asked() turns a condition
// into a plain yes or no.
class PropertiesTest : public KindStage {
protected:
	/// A node with a property for each type, which is a script's so that any value can stand in it.
	Node *holder(const Variant &p_value) {
		Node *node = add("Holder");
		// An untyped it takes a value of whatever type. The others tell three cases apart: nothing
		// is there but null, act is a method rather than a property, and a name that isn't in the
		// script is missing.
		node->set_script(compiled("extends Node\nvar it\nvar nothing = null\nsignal done\nfunc act(): pass\n"));
		node->set("it", p_value);
		return node;
	}
	// A condition has no result of its own to read here, so a Check action plays it on the node
	// and stores the answer in a variable. The value is copied out before the machine is freed,
	// and freeing it lets the next question start afresh on the same node.
	bool asked(Node *p_node, const Settings &p_settings) {
		const Ref<Resource> check =
				make("SCCheckAction", {{"condition", make("SCPropertyCondition", p_settings)}, {"store_in", "answer"}});
		play(Array::make(check), {}, p_node);
		const bool yes = value("answer");
		memdelete(machine);
		return yes;
	}
};

} // namespace

TEST_F(PropertiesTest, SayWhatTheyDo) {
	const NodePath door("../Door");
	// Without a property named, easing goes for position over 1 s. A duration of 0 drops the
	// "over" part, relative turns "to" into "by", and a subpath such as modulate:a is read out as
	// "Modulate A". The numbers for test are 1 for not equals and 3 for less.
	expect_summaries({
			{"SCTweenPropertyAction", {{"property", ""}}, "Pick a property to ease"},
			{"SCTweenPropertyAction", {{"to", 5}}, "Ease Position to 5 over 1 s"},
			{"SCTweenPropertyAction",
					{{"to", 5}, {"node_path", door}, {"property", "modulate:a"}, {"relative", true}, {"duration", 0.0}},
					"Ease Door's Modulate A by 5"},
			{"SCPropertyCondition", {{"property", "visible"}}, "visible is true"},
			{"SCPropertyCondition", {{"property", "health"}, {"test", 3}, {"value", 10}}, "health less 10"},
			{"SCPropertyCondition", {{"property", "health"}, {"test", 1}, {"value", 10}}, "health not equals 10"},
	});
	holder(5);
	const Variant there = NodePath("../../Holder");
	// Three ways to fail, each with its own wording: no node, a node without the property, and a
	// property whose type can't take the value.
	expect_complaints({
			{"SCTweenPropertyAction", {{"node_path", NodePath("../Nobody")}},
					"Tween Property on Machine: there is no node at Node to ease."},
			{"SCTweenPropertyAction", {{"node_path", there}, {"property", "glow"}, {"to", 5}},
					"Tween Property cannot ease glow on Holder to 5: it has no such property."},
			{"SCTweenPropertyAction", {{"node_path", there}, {"property", "it"}, {"to", "high"}},
					"Tween Property cannot ease it on Holder to high: it holds int."},
	});
	// A duration of 0 counts as instant as long as no variable is named for it, since the variable
	// may hold something longer.
	EXPECT_TRUE(make("SCTweenPropertyAction", {{"duration", 0.0}})->call("finishes_as_it_starts"));
	EXPECT_FALSE(make("SCTweenPropertyAction", {{"duration", 0.0}, {"duration_variable", "time"}})
						 ->call("finishes_as_it_starts"));
}

// Typed arrays, typed dictionaries and packed arrays refuse plain ones in GDScript, so the values
// have to be converted on the way in, both for Set Property and for the arguments of Call Method.
TEST_F(PropertiesTest, ListsGetIntoAScriptThatTellsWhatTheyHold) {
	Node *bag = add("Bag");
	bag->set_script(
			compiled("extends Node\nvar n: Array[int]\nvar nodes: Array[Node2D]\nvar table: Dictionary[String, int]\n"
					 "var places: PackedVector2Array\nenum Side { LEFT, RIGHT }\nvar sides\n"
					 "func place(who: Dictionary[Side, Node2D], of: Array[Side]) -> void:\n\tsides = [who, of]\n"
					 "func keep(numbers: Array[int], of: Array[Node2D]) -> void:\n\tn = numbers\n\tnodes = of\n"));
	Node *const lamp = add<Node2D>("Lamp");
	Dictionary table;
	// Neither key nor value has the declared type: a StringName has to become a String, and 2.0 an
	// int.
	table[StringName("a")] = 2.0;
	// Reading the property back shows what has really arrived: the converted value, or the earlier
	// one where setting it was refused.
	const auto set = [&](const char *p_property, const Variant &p_value) {
		play(Array::make(make("SCSetPropertyAction", {{"property", p_property}, {"value", p_value}})), {}, bag);
		return bag->get(p_property);
	};
	EXPECT_EQ(set("n", Array::make(3, 4.0)).stringify(), "[3, 4]");
	EXPECT_EQ(set("nodes", Array::make(lamp)), Variant(Array::make(lamp)));
	EXPECT_EQ(set("table", table).stringify(), "{ \"a\": 2 }");
	// A packed array takes elements of one type, so the Vector2i has to become a Vector2 too.
	EXPECT_EQ(set("places", Array::make(Vector2(1, 2), Vector2i(3, 4))).stringify(), "[(1.0, 2.0), (3.0, 4.0)]");
	EXPECT_TRUE(warnings.empty());
	// A list that can't be converted is refused as a whole, and the [3, 4] from before stays.
	EXPECT_EQ(set("n", Array::make("three")).stringify(), "[3, 4]");
	Dictionary wrong;
	wrong["a"] = "b";
	set("table", wrong);
	set("places", Array::make("here"));
	// One warning for each refused value, in the order they were set. They name the full declared
	// type, as "Array" alone wouldn't tell what is wrong with an Array.
	const Words expected{"Set Property could not set n on Bag to [\"three\"]: it holds Array[int], not Array.",
			"Set Property could not set table on Bag to { \"a\": \"b\" }: it holds Dictionary[String, int], not "
			"Dictionary.",
			"Set Property could not set places on Bag to [\"here\"]: it holds PackedVector2Array, not Array."};
	EXPECT_EQ(warnings, expected);
	warnings.clear();

	// Two arguments go to a method of the bag, by default to keep(), which stores them where the
	// test can look.
	const auto call = [&](const Variant &p_first, const Variant &p_second, const char *p_method = "keep") {
		play(Array::make(make("SCCallMethodAction",
					 {{"method", p_method}, {"argument_count", 2}, {"argument_1", p_first}, {"argument_2", p_second}})),
				{}, bag);
	};
	// An empty plain Array has to be converted as well, or a parameter declared Array[Node2D]
	// would refuse it.
	call(Array::make(7.0), Array());
	EXPECT_EQ(bag->get("n").stringify(), "[7]");
	EXPECT_TRUE(Array(bag->get("nodes")).is_empty());
	call(Array::make(8), Array::make(lamp));
	EXPECT_EQ(bag->get("nodes"), Variant(Array::make(lamp)));
	EXPECT_TRUE(warnings.empty());
	// One bad argument and the method isn't called at all, so n still holds the 8 from the call
	// before, and there is a single warning.
	call(Array::make("eight"), Array());
	EXPECT_EQ(bag->get("n").stringify(), "[8]");
	EXPECT_EQ(warnings.size(), 1u);
	warnings.clear();
	Dictionary who;
	// A script's enum is an int underneath: the key 1.0 becomes 1, and 0.0 in the second argument
	// becomes 0.
	who[1.0] = lamp;
	call(who, Array::make(0.0), "place");
	EXPECT_EQ(bag->get("sides").stringify(), "[{ 1: " + Variant(lamp).stringify() + " }, [0]]");
	EXPECT_TRUE(warnings.empty());
}

TEST_F(PropertiesTest, TweenPropertyEndsAsThePropertyHolds) {
	const Transform2D turned(1, Vector2(3, 4));
	// What the property holds at first, what it is eased to (or by, if relative), and what it must
	// hold in the end.
	struct Case {
		Variant before;
		Variant to;
		Variant expected;
		bool relative = false;
	};
	// The property keeps its own type. An int rounds halves away from zero, so 2.5 ends as 3 and
	// -2.5 as -3. A Vector2 drops z, a Vector3 is filled up with 0, and a Color given a Vector3
	// keeps its alpha of 0.5. Relative values are added, so 5 by 2 is 7, but transforms are
	// multiplied.
	const Case cases[] = {{1, 2.5, 3}, {1, -2.5, -3}, {1.5, true, 1.0},
			{Vector2(9, 9), Vector3(1, 2, 3), Vector2(1, 2)}, {Vector3(9, 9, 9), Vector2i(1, 2), Vector3(1, 2, 0)},
			{Color(0, 0, 0, 0.5), Vector3(1, 0, 0), Color(1, 0, 0, 0.5)},
			{Color(0, 0.25, 0, 0.5), Vector3(1, 0, 0), Color(1, 0.25, 0, 0.5), true},
			{Vector3(1, 1, 1), Vector3(0, 1, 0), Vector3(1, 2, 1), true}, {5, 2, 7, true},
			{turned, turned, turned * turned, true}};
	for (const Case &each : cases) {
		// Setting at once and easing have to end alike. The run of 0.2 s leaves the longer one
		// time to finish.
		for (const double duration : {0.0, 0.1}) {
			Node *node = holder(each.before);
			play(Array::make(make("SCTweenPropertyAction",
						 {{"property", "it"}, {"to", each.to}, {"relative", each.relative}, {"duration", duration}})),
					{}, node);
			run(0.2);
			expect_same(node->get("it"), each.expected, each.to.stringify().utf8().get_data());
			memdelete(node);
		}
	}
	// Relative is dropped for a type without addition: the rectangle ends at the value given, not
	// at (3, 3, 3, 3).
	Node *node = holder(Rect2(1, 1, 1, 1));
	play(Array::make(make("SCTweenPropertyAction",
				 {{"property", "it"}, {"to", Rect2(2, 2, 2, 2)}, {"relative", true}, {"duration", 0.0}})),
			{}, node);
	EXPECT_EQ(node->get("it"), Variant(Rect2(2, 2, 2, 2))) << "there is no adding to a rectangle";
}

// The same easing with and without waiting. FINISHED leads to Open, and STOP has a transition in
// Opening but none in Open.
TEST_F(PropertiesTest, TweenPropertyWaitsOrPlaysOn) {
	for (const bool waits : {true, false}) {
		Node2D *door = add<Node2D>("Door");
		// A curve of -1 eases evenly, so half of the default second brings the door half of the
		// way, to 5 of 10.
		const Ref<Resource> open = make("SCTweenPropertyAction",
				{{"node_path", door->get_path()}, {"property", "position:x"}, {"to", 10}, {"curve", -1},
						{"wait_for_end", waits}});
		play_states(Array::make(state("Opening", Array::make(open),
										Array::make(transition("FINISHED", "Open"), transition("STOP", "Stuck"))),
				state("Open", Array()), state("Stuck", Array())));
		run(0.5);
		EXPECT_NEAR(door->get_position().x, 5, 0.2);
		EXPECT_EQ(machine->get("current_state").stringify(), waits ? "Opening" : "Open");
		// While it waits, STOP leaves the state and the door stays at 5. If it doesn't wait, the
		// state has moved on to Open already, the event changes nothing, and the door gets to 10.
		machine->call("send_event", "STOP");
		run(1);
		EXPECT_NEAR(door->get_position().x, waits ? 5 : 10, 0.2)
				<< "a state that is left lets go of what it waited for";
		memdelete(door);
	}
}

TEST_F(PropertiesTest, PropertyCompares) {
	// The order is that of the numbers the condition takes as test, so it has to change along with
	// them.
	enum { EQUALS, NOT_EQUALS, GREATER, LESS, IS_TRUE, IS_FALSE };
	Node2D *ball = add<Node2D>("Ball");
	ball->set_position(Vector2(3, 120));
	struct Case {
		const char *property;
		int test;
		Variant value;
		bool answer;
	};
	// Text is read as a number for greater, so 120 beats "100", but equals is strict and "120" is
	// not 120. An int and a float can be equal, and so can a name and a String. The missing script
	// is null: it equals null and counts as false.
	const Case cases[] = {{"position:y", GREATER, 100.0, true}, {"position:y", GREATER, 120, false},
			{"position:y", GREATER, "100", true}, {"position:y", LESS, 121, true}, {"position:y", EQUALS, "120", false},
			{"position:y", EQUALS, 120.0, true}, {"name", EQUALS, "Ball", true}, {"name", NOT_EQUALS, "Ball", false},
			{"visible", IS_TRUE, Variant(), true}, {"visible", IS_FALSE, Variant(), false},
			{"script", EQUALS, Variant(), true}, {"script", IS_FALSE, Variant(), true}};
	for (const Case &each : cases) {
		EXPECT_EQ(asked(ball, {{"property", each.property}, {"test", each.test}, {"value", each.value}}), each.answer)
				<< each.property << " test " << each.test << " " << each.value.stringify().utf8().get_data();
	}
	// Without a test named, the condition asks whether the property is true. Null answers no
	// without a warning, unlike a property that doesn't exist.
	EXPECT_FALSE(asked(holder(Variant()), {{"property", "nothing"}})) << "it is there, and holds nothing";
	EXPECT_TRUE(warnings.empty());
}

/// Else a log that drifts away and begins again at the other bank would be sent back over and over.
TEST_F(PropertiesTest, APlatformIsWhereItWasOnlyJustPut) {
	// The casts give the list one element type. Both bodies follow the physics step by default, so
	// what is set on them shows in their own properties a step late.
	for (Node *log : {(Node *)add<AnimatableBody2D>("Log"), (Node *)add<AnimatableBody3D>("Log 3D")}) {
		for (const char *property : {"position:x", "global_position:x", "scale:x"}) {
			const Settings is_there = {{"property", property}, {"test", 0}, {"value", 5}};
			// Set, Check and Get run one after another before a physics step, so the last two must
			// learn of the new value from somewhere other than the body.
			play(Array::make(make("SCSetPropertyAction", {{"property", property}, {"value", 5}}),
						 make("SCCheckAction",
								 {{"condition", make("SCPropertyCondition", is_there)}, {"store_in", "answer"}}),
						 make("SCGetPropertyAction", {{"property", property}, {"store_in", "held"}})),
					{}, log);
			EXPECT_EQ(value("answer"), Variant(true)) << property;
			EXPECT_EQ(value("held"), Variant(5.0)) << property;
			EXPECT_NE(log->get_indexed(NodePath(property)), Variant(5.0)) << "the body itself tells so a step later";
			// Now the body catches up, before the next property is tried on it.
			physics();
		}
	}
}

TEST_F(PropertiesTest, PropertySaysWhatIsMissing) {
	Node *node = holder(1);
	const Ref<Resource> condition = make("SCPropertyCondition", {{"property", "act"}});
	// Plays a state that checks in each frame and sends itself back to its own start after 0.02 s,
	// so 0.1 s holds several visits. Among all of these there may be one warning, and the answer
	// must be no.
	const auto asks_in_vain = [&](const char *p_complaint) {
		warnings.clear();
		// It says so once, however often it comes back to the state.
		play_states(Array::make(state("Asking",
							Array::make(make("SCCheckAction",
												{{"condition", condition}, {"store_in", "answer"},
														{"run_mode", EVERY_FRAME}}),
									make("SCSendEventAction", {{"event_name", "again"}, {"delay", 0.02}})),
							Array::make(transition("again", "Asking")))),
				{}, node);
		run(0.1);
		EXPECT_EQ(value("answer"), Variant(false));
		ASSERT_EQ(warnings.size(), 1u) << p_complaint;
		EXPECT_NE(warnings[0].find(p_complaint), std::string::npos) << warnings[0];
	};
	asks_in_vain("asks about \"act\", which is something Holder does rather than something it has");
	// The machine from the call before is still running, so the condition must notice that its
	// property has changed. It holds 1, which counts as true.
	condition->set("property", "it");
	idle();
	EXPECT_EQ(value("answer"), Variant(true)) << "another property, while it runs";
	condition->set("property", "glow:r");
	asks_in_vain("asks about \"glow:r\", but Holder has no property called that.");
	// No name at all is treated like a name the node doesn't have.
	condition->set("property", "");
	asks_in_vain("Holder has no property called that.");
	condition->set("node_path", NodePath("../Nobody"));
	asks_in_vain("Nobody points at nothing, so the answer is no.");
}
