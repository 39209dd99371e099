// What an action takes for known from tick to tick: its nodes, its settings, its memory. And what it has to learn anew.
#include "kind_stage.h"
#include "script_stage.hpp"

#include "sc_machine.h"

#include <godot_cpp/classes/curve2d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/path2d.hpp>

using namespace stage;

namespace {

// Most of these tests start an action, change something behind its back, and look at what the next
// tick does. Whatever an action keeps between ticks to save time must not show in the results.
class EveryTickTest : public KindStage {
protected:
	/// Turns the node at the path on every frame.
	static Ref<Resource> turning(const NodePath &p_path, const Settings &p_more = {}) {
		const Ref<Resource> made = make("SCSetPropertyAction",
				{{"node_path", p_path}, {"property", "rotation"}, {"value", 0.5}, {"run_mode", EVERY_FRAME}});
		for (const auto &[name, value] : p_more) {
			made->set(name, value);
		}
		return made;
	}
	/// Whether the next frame turns it.
	bool turns(Node2D *p_node) {
		// The rotation is put back to 0 first, so a turn left over from an earlier frame can't
		// pass for a new one.
		p_node->set_rotation(0);
		idle();
		return p_node->get_rotation() != 0;
	}
	SCMachine *own() { return Object::cast_to<SCMachine>(machine); }
};

} // namespace

TEST_F(EveryTickTest, WhoeverHasTheNameIsMeant) {
	Node2D *first = add<Node2D>("Lamp");
	play(Array::make(turning("../Lamp")));
	EXPECT_TRUE(turns(first));
	first->set_name("Old");
	Node2D *second = add<Node2D>("Lamp");
	// This asks before a frame has passed, so the renaming itself must be enough to make the path
	// lead to the second lamp.
	EXPECT_EQ(own()->node_at("../Lamp"), second);
	EXPECT_TRUE(turns(second));
	EXPECT_FALSE(turns(first));
}

TEST_F(EveryTickTest, ALampIsStillKnownWhenTheRoomAroundItChanges) {
	Node *room = add("Room"), *house = add("House");
	Node2D *lamp = add<Node2D>("Lamp", room);
	play(Array::make(turning("../Room/Lamp")));
	EXPECT_TRUE(turns(lamp));
	// The path "../Room/Lamp" leads nowhere now, but nobody else has taken it over, so the lamp
	// that was found keeps turning. That also holds when reparenting takes the room out of the
	// tree and puts it back.
	room->set_name("Cellar");
	EXPECT_TRUE(turns(lamp));
	room->reparent(house);
	EXPECT_TRUE(turns(lamp));
}

TEST_F(EveryTickTest, WhatLeavesTheTreeCanBeAskedForAllTheWay) {
	enum { NOTHING, FREES_IT, TAKES_IT_OUT };
	for (const int what : {NOTHING, FREES_IT, TAKES_IT_OUT}) {
		Node *room = add("Room");
		Node2D *lamp = add<Node2D>("Lamp", room);
		const uint64_t id = lamp->get_instance_id();
		play(Array::make(turning("../Room/Lamp")));
		idle();
		const auto ask = [&] {
			// While the room is leaving, the path may give the lamp or nothing. The id is compared
			// because another node, or a lamp that is gone, would be wrong.
			Node *found = own()->node_at("../Room/Lamp");
			EXPECT_TRUE(!found || found->get_instance_id() == id);
		};
		lamp->connect("tree_exiting", doing(ask));
		lamp->connect("tree_exited", doing([&] {
			ask();
			if (what == FREES_IT) {
				lamp->queue_free();
			} else if (what == TAKES_IT_OUT) {
				room->remove_child(lamp);
			}
			ask();
		}));
		room->connect("tree_exited", doing(ask));
		// This one call sets off the signals above, so ask() runs in the middle of the removal,
		// before and after the lamp is freed or taken out.
		root->remove_child(room);
		EXPECT_EQ(own()->node_at("../Room/Lamp"), nullptr) << what;
		// A frame lets queue_free() do its work, so that the lamp's id is unknown afterwards if it
		// was to be freed.
		idle();
		// The engine itself has a word on who touches a room that is leaving.
		take_errors();
		// The id is looked up before the lamp is touched, as the pointer may be dead. A lamp that
		// still has a parent goes with the room, and only one without a parent has to be deleted
		// by itself.
		const bool is_left = what == TAKES_IT_OUT && ObjectDB::get_instance(id) && !lamp->get_parent();
		if (is_left) {
			memdelete(lamp);
		}
		memdelete(room);
		memdelete(machine);
		warnings.clear();
	}
}

TEST_F(EveryTickTest, MachinesThatShareAnActionFollowTheirOwnVariables) {
	const Ref<Resource> shared = design(
			Array::make(state("Turning",
					Array::make(turning(NodePath(), {{"from_variables", Dictionary()}, {"value_variable", "turn"}})))),
			Array::make(variable("turn", 0.25)));
	// Both machines play the same action object, so a value read for one must not stay in it for
	// the other. The variable begins at 0.25 in both, and then each is changed alone.
	Node2D *left = add<Node2D>("Left"), *right = add<Node2D>("Right");
	Node *of_left = play_template(shared, left), *of_right = play_template(shared, right);
	of_right->call("set_value", "turn", 0.75);
	const auto turned = [&] {
		idle();
		return Vector2(left->get_rotation(), right->get_rotation());
	};
	EXPECT_EQ(turned(), Vector2(0.25, 0.75));
	of_left->call("set_value", "turn", 0.125);
	EXPECT_EQ(turned(), Vector2(0.125, 0.75));
}

TEST_F(EveryTickTest, ANameThatAScriptWritesIntoTheDictionaryCounts) {
	const Ref<Resource> wait = make("SCWaitAction", {{"seconds", 1.0}, {"seconds_variable", "short"}});
	play(Array(), {{"short", 2.0}, {"long", 9.0}});
	const auto read = [&] {
		wait->call("read_variables", machine);
		return wait->get("seconds");
	};
	EXPECT_EQ(read(), Variant(2.0));
	EXPECT_EQ(read(), Variant(2.0));
	// A Dictionary is shared and not copied, so writing into it changes the action's names without
	// any setter being called. The action has to notice this at its next read.
	Dictionary names = wait->get("from_variables");
	names["seconds"] = StringName("long");
	EXPECT_EQ(read(), Variant(9.0));
	// NAN reads as 0, text that is no number leaves the typed 1.0, and a whole 4 becomes 4.0.
	set_value("long", NAN);
	EXPECT_EQ(read(), Variant(0.0));
	// What doesn't fit leaves what was typed in, and the designer is told once.
	set_value("long", "for ever");
	EXPECT_EQ(read(), Variant(1.0));
	EXPECT_EQ(read(), Variant(1.0));
	EXPECT_EQ(std::exchange(warnings, {}).size(), 1u);
	set_value("long", 4);
	EXPECT_EQ(read(), Variant(4.0));
	// With the name gone, the typed setting counts again.
	names.erase("seconds");
	wait->set("seconds", 3.0);
	EXPECT_EQ(read(), Variant(3.0));
}

TEST_F(EveryTickTest, AScriptsOwnSetHearsOfEachValue) {
	const Ref<Resource> wait = make("SCWaitAction", {{"seconds_variable", "time"}});
	// The value is 2.0 at each of the three reads, and _set must still hear all three, so an
	// unchanged value may not be skipped here. It returns false, which lets the value go on into
	// the real property.
	wait->set_script(compiled("extends SCWaitAction\nvar heard = []\n"
							  "func _set(setting, value):\n\theard.append([setting, value])\n\treturn false\n"));
	play(Array(), {{"time", 2.0}});
	for (int i = 0; i < 3; i++) {
		wait->call("read_variables", machine);
	}
	EXPECT_EQ(((Array)wait->get("heard")).size(), 3);
	EXPECT_EQ(wait->get("seconds"), Variant(2.0));
}

TEST_F(EveryTickTest, AConditionAnswersThroughTheScriptThatItHas) {
	const Ref<Resource> is_visible = make("SCPropertyCondition", {{"property", "visible"}});
	// It writes the answer on every frame even if it is the same, so "answer" shows what the
	// condition said in the latest one.
	const Ref<Resource> check = make("SCCheckAction",
			{{"condition", is_visible}, {"run_mode", EVERY_FRAME}, {"store_in", "answer"},
					{"only_when_it_changes", false}});
	play(Array::make(check), {{"answer", false}}, add<Node2D>("Door"));
	const auto answer = [&] {
		idle();
		return (bool)value("answer");
	};
	EXPECT_TRUE(answer());
	// The script changes while the machine runs, so the condition must not go on with the way of
	// answering that it had at the start.
	is_visible->set_script(compiled("extends SCPropertyCondition\nfunc _check(_machine, _index):\n\treturn false\n"));
	EXPECT_FALSE(answer());
	is_visible->set_script(Variant());
	EXPECT_TRUE(answer());
}

// ---- What an action remembers ----

TEST_F(EveryTickTest, ScriptsReadAndWriteWhatAnActionRemembers) {
	Node2D *wolf = add<Node2D>("Wolf"), *sheep = add<Node2D>("Sheep");
	play(Array::make(make("SCChaseAction",
				 {{"target_variable", "prey"}, {"finish_on_arrival", false}, {"falls", false},
						 {"speed_variable", "pace"}})),
			{{"prey", Variant()}, {"pace", 1.0}}, wolf);
	machine->call("set_value", "prey", sheep);
	// Wolf and sheep stand on the same spot, so arrival is told as soon as there is prey. It is
	// told once; heard() empties the list, so a second call counts only what is new.
	const auto events = [&] {
		physics();
		physics();
		return heard().size();
	};
	EXPECT_EQ(events(), 1u);
	Dictionary memory = machine->call("slot", 0);
	// "there" remembers that arrival has been told. A script that sets it to false makes the
	// action tell it again, so the action must read this memory back and not just write it.
	EXPECT_EQ(memory["there"], Variant(true));
	EXPECT_EQ(events(), 0u);
	((Dictionary)machine->call("slot", 0))["there"] = false;
	EXPECT_EQ(events(), 1u);
	// Also through a Dictionary that the script has had all the time.
	EXPECT_EQ(events(), 0u);
	memory["there"] = false;
	EXPECT_EQ(events(), 1u);
}

TEST_F(EveryTickTest, ScriptsFindItUnderItsNames) {
	// Scripts may rely on these keys, so renaming one breaks them even if the action itself still
	// works.
	const struct {
		const char *kind;
		Settings settings;
		std::vector<const char *> names;
	} cases[] = {
			{"SCTimerAction", {{"variable_name", "left"}}, {"time", "whole", "wrote"}},
			{"SCStaminaAction", {{"variable_name", "left"}}, {"rested", "whole", "exact", "wrote"}},
			{"SCEaseVariableAction", {{"variable_name", "left"}, {"to", 9.0}}, {"from", "goal", "whole", "time"}},
			{"SCClampAction", {{"variable_name", "left"}, {"run_mode", EVERY_FRAME}}, {"end"}},
			{"SCFlickerAction", {}, {"node", "time", "seed", "next"}},
	};
	for (const auto &each : cases) {
		play(Array::make(make(each.kind, each.settings)), {{"left", 5.0}}, add<Node2D>("Lamp"));
		physics();
		idle();
		const Dictionary memory = machine->call("slot", 0);
		for (const char *name : each.names) {
			EXPECT_TRUE(memory.has(StringName(name))) << each.kind << " " << name;
		}
		memdelete(machine);
	}
}

TEST_F(EveryTickTest, AMemoryBeginsAnewWithEachVisit) {
	Node2D *wolf = add<Node2D>("Wolf"), *sheep = add<Node2D>("Sheep");
	const Ref<Resource> chase = make("SCChaseAction", {{"target_variable", "prey"}, {"falls", false}});
	play_states(Array::make(state("Chasing", Array::make(chase), Array::make(transition("rest", "Resting"))),
						state("Resting", Array(), Array::make(transition("hunt", "Chasing")))),
			{{"prey", Variant()}}, wolf);
	machine->call("set_value", "prey", sheep);
	for (int visit = 0; visit < 3; visit++) {
		physics();
		physics();
		// Without a fresh memory the second visit would still know "there" and tell nothing.
		EXPECT_EQ(heard().size(), 1u) << visit;
		machine->call("send_event", "rest", Variant());
		machine->call("send_event", "hunt", Variant());
		// This drops what was heard of the change of states, so the next visit counts from
		// nothing.
		heard();
	}
}

TEST_F(EveryTickTest, APlatformGoesOnWhereItWas) {
	Path2D *path = add<Path2D>("Path");
	Ref<Curve2D> curve;
	curve.instantiate();
	curve->add_point(Vector2());
	curve->add_point(Vector2(1000, 0));
	path->set_curve(curve);
	Node2D *platform = add<Node2D>("Platform");
	// The path is seen from the machine, which is a child of the platform, so it takes two steps
	// up to reach its neighbour.
	play(Array::make(make("SCFollowPathAction", {{"path_path", NodePath("../../Path")}, {"speed", 60}})), {}, platform);
	run(1);
	const float there = platform->get_position().x;
	EXPECT_NEAR(there, 60, 2);
	// Its machine takes all its states up again.
	root->remove_child(platform);
	// The platform was at about 60 after one second. Half a second more has to bring 30 on top,
	// not begin again from 0.
	root->add_child(platform);
	run(0.5);
	EXPECT_NEAR(platform->get_position().x, there + 30, 3);
	const Dictionary doing = machine->call("_core_doing");
	const Array kept = Dictionary(doing["kept"]).values();
	ASSERT_EQ(kept.size(), 1);
	// The path is a straight line from 0 along x, so the distance kept in "along" is the same
	// number as the platform's x.
	EXPECT_NEAR((double)Dictionary(kept[0])["along"], platform->get_position().x, 0.01);
}
