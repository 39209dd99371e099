// Games that throw out what the module has just made, free what it is about to use, end in the middle of something or
// calculate wrong numbers. The module goes on.
#include "items_stage.h"
#include "packing.h"

#include "common/nodes.h"
#include "common/warnings.h"
#include "sc_machine.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/v_box_container.hpp>

#include <cmath>
#include <limits>

using namespace stage;

namespace {

class RoughGamesTest : public ItemsStage<KindStage> {
protected:
	static constexpr int64_t LARGEST = std::numeric_limits<int64_t>::max();

	std::string now() const { return machine->get("current_state").stringify().utf8().get_data(); }
	void send(const char *p_event) { machine->call("send_event", p_event); }
	/// Two states; the second one, with the actions, begins with "go".
	static Array after_go(const Array &p_actions, const Array &p_transitions = Array()) {
		return Array::make(state("Waiting", Array(), Array::make(transition("go", "Acting"))),
				state("Acting", p_actions, p_transitions));
	}
	/// From now on the node lets go of every child that it gets, as soon as the engine allows it.
	static void throws_out_children(Node *p_node) {
		p_node->connect("child_entered_tree", answering([](const Variant **p_child, int) {
			live_node(*p_child[0])->queue_free();
			return Variant();
		}));
	}
};

} // namespace

// ---- Moves ----

TEST_F(RoughGamesTest, AMachineThatIsMovedOutOfTheTreeIsNoLongerInTheScene) {
	for (const bool leaves_meanwhile : {false, true}) {
		SCOPED_TRACE(leaves_meanwhile ? "the new place leaves during the move" : "the new place has never been there");
		Node *other = play(Array());
		Node *thing = add("Thing"), *place = memnew(Node);
		play_states(after_go(Array()), {}, thing);
		send("go");
		if (leaves_meanwhile) {
			root->add_child(place);
			thing->connect("tree_exited", doing([&] { root->remove_child(place); }), Object::CONNECT_ONE_SHOT);
		}
		SCMachine::move_node(thing, place);
		ASSERT_FALSE(thing->is_inside_tree());
		EXPECT_EQ(Array(SCMachine::machines_in_the_scene()), Array::make(other));
		root->add_child(place);
		EXPECT_EQ(now(), "Acting") << "it goes on where it was";
		EXPECT_EQ(SCMachine::machines_in_the_scene().size(), 2);
		root->remove_child(place);
		memdelete(place);
		EXPECT_EQ(Array(SCMachine::machines_in_the_scene()), Array::make(other));
		memdelete(other);
	}
	// Freed in the middle of its move.
	Node *thing = add("Thing"), *place = add("Place");
	play(Array(), {}, thing);
	thing->connect("tree_exited", doing([&] { memdelete(machine); }), Object::CONNECT_ONE_SHOT);
	SCMachine::move_node(thing, place);
	EXPECT_TRUE(SCMachine::machines_in_the_scene().is_empty());
}

// ---- Farewells ----

TEST_F(RoughGamesTest, WhatIsPutOffAsTheGameEndsFindsNoGame) {
	Node *platform = add<RigidBody2D>("Platform"), *hero = add("Hero");
	play_states(after_go(Array::make(make("SCEnableNodeAction", {{"node_path", NodePath("/root/Platform")}}))), {},
			platform);
	machine->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	std::string last_state;
	hero->connect("tree_exiting", doing([&] {
		send("go");
		last_state = now();
	}));
	tree->quit();
	run(FRAME);
	EXPECT_EQ(last_state, "Acting");
}

TEST_F(RoughGamesTest, ABlowWithoutAHitBoxHitsNobody) {
	Node2D *hero = add<Node2D>("Hero");
	throws_out_children(hero);
	const Array states = after_go(Array::make(make("SCAttackAction")), Array::make(transition("FINISHED", "Waiting")));
	root->add_child(
			new_machine({{"states", states}, {"initial_state", states[0]}, {"target_path", NodePath("/root/Hero")}}));
	send("go");
	EXPECT_EQ(now(), "Acting");
	run(1);
	EXPECT_EQ(now(), "Waiting");
	EXPECT_EQ(hero->get_child_count(true), 0);
}

TEST_F(RoughGamesTest, NewAnswersShowWhateverGoesWithTheOldOnes) {
	VBoxContainer *box = add<VBoxContainer>("Box");
	Button *old = add<Button>("Old", box), *beside = add<Button>("Beside", box);
	old->connect("tree_exited", doing([&] { beside->queue_free(); }));
	play(Array::make(
			make("SCShowChoicesAction", {{"box_path", NodePath("/root/Box")}, {"choices", Array::make("Yes", "No")}})));
	idle();
	ASSERT_EQ(box->get_child_count(), 2);
	EXPECT_EQ(box->get_child(0)->get("text"), Variant("Yes"));

	// One that throws out every answer, and one that leaves the state as the first comes.
	throws_out_children(box);
	play(Array::make(
			make("SCShowChoicesAction", {{"box_path", NodePath("/root/Box")}, {"choices", Array::make("Yes", "No")}})));
	idle();
	EXPECT_EQ(box->get_child_count(), 0);
	VBoxContainer *other = add<VBoxContainer>("Other");
	other->connect("child_entered_tree", answering([this](const Variant **, int) {
		send("stop");
		return Variant();
	}));
	play_states(Array::make(
			state("Asking",
					Array::make(make("SCShowChoicesAction",
							{{"box_path", NodePath("/root/Other")}, {"choices", Array::make("Yes", "No")}})),
					Array::make(transition("stop", "Silent"))),
			state("Silent", Array())));
	idle();
	EXPECT_EQ(now(), "Silent");
	EXPECT_EQ(other->get_child_count(), 0);
}

TEST_F(RoughGamesTest, ARunningTemplateMayBeFreedAsItEnds) {
	Node *hero = add("Hero");
	play_states(after_go(Array::make(make(
								 "SCRunTemplateAction", {{"template", design(Array::make(state("Inside", Array())))}})),
						Array::make(transition("stop", "Waiting"))),
			{}, hero);
	send("go");
	Node *inner = hero->get_node_or_null("RunningTemplate");
	ASSERT_TRUE(inner);
	inner->connect("renamed", doing([inner] { inner->queue_free(); }));
	send("stop");
	idle();
	EXPECT_EQ(now(), "Waiting");
	EXPECT_EQ(hero->get_child_count(), 1);
	memdelete(hero);
}

// ---- Circles ----

TEST_F(RoughGamesTest, ATemplateThatIsRunInACircleLeavesNoRowBehind) {
	Node *hero = add("Hero");
	inventory("Worn", hero, {{"slot_names", list({"Head"})}});
	int most_children = 0;
	hero->connect("child_order_changed", doing([&] { most_children = MAX(most_children, hero->get_child_count()); }));
	const Ref<Resource> inner = design(Array::make(state("Inside", Array())));
	play_states(after_go(Array::make(make("SCRunTemplateAction", {{"template", inner}})),
						Array::make(transition("child_order_changed", "Acting"))),
			{}, hero);
	// Begun in a physics frame, each round comes as from outside.
	tree->connect("physics_frame", doing([this] { send("go"); }), Object::CONNECT_ONE_SHOT);
	physics();
	ASSERT_EQ(errors.size(), 1u);
	EXPECT_TRUE(errors[0].starts_with("Machine on Machine entered 5000 states in one frame")) << errors[0];
	take_errors();
	EXPECT_LE(most_children, 20);
	memdelete(hero);
}

// ---- Wrong numbers ----

TEST_F(RoughGamesTest, NumbersAtTheirLimitsAreSaidAndCutShort) {
	expect_complaints({{"SCSetBusEffectAction", {{"effect", LARGEST}},
			"Set Bus Effect on Machine: the Master bus has no effects, so there is no effect 9223372036854775807 to "
			"switch."}});

	// A million stacks take more time and memory than a test is worth, so it looks at the room for them.
	Node *pack = inventory("Pack", root);
	EXPECT_EQ(pack->call("room_for", item("Sword", {{"stack_size", 1}})), Variant(1000000));
	EXPECT_EQ(pack->call("room_for", item("Arrow", {{"stack_size", LARGEST}})), Variant(int64_t(1) << 52));

	const Ref<PackedScene> room = packed(memnew(Node2D));
	Node *floor = add("Floor");
	Dictionary from_variables;
	from_variables["fight_room_count"] = "rooms";
	play(Array::make(make("SCBuildDungeonAction",
				 {{"start_room", room}, {"fight_rooms", Array::make(room)}, {"parent_path", NodePath("/root/Floor")},
						 {"from_variables", from_variables}})),
			{{"rooms", INFINITY}});
	idle();
	EXPECT_EQ(floor->get_child_count(), 1 + 1000);
}

/// The add-on's scripts and a game's own may call them with a machine or a node that has gone.
TEST_F(RoughGamesTest, EveryMethodTakesNothingForAnObject) {
	constexpr int MOST_WHICH = 12;
	int methods = 0;
	for (const String &type : ClassDB::get_class_list()) {
		if (!type.begins_with("SC")) {
			continue;
		}
		for (const Variant &entry : Array(ClassDB::class_get_method_list(type, true))) {
			const Dictionary method = entry;
			const Array parameters = method["args"];
			const auto takes = [&](Variant::Type p_type) {
				for (const Variant &parameter : parameters) {
					if (Dictionary(parameter)["type"] == Variant(p_type)) {
						return true;
					}
				}
				return false;
			};
			if (!takes(Variant::OBJECT)) {
				continue;
			}
			methods++;
			const std::string name = String(type + String(".") + String(method["name"])).utf8().get_data();
			SCOPED_TRACE(name);
			for (int which = 0; which < (takes(Variant::INT) ? MOST_WHICH : 1); which++) {
				Array arguments;
				for (const Variant &parameter : parameters) {
					const int64_t wanted = Dictionary(parameter)["type"];
					// The last one lies outside of every list.
					const int number = which + 1 == MOST_WHICH ? std::numeric_limits<int>::max() : which;
					arguments.push_back(wanted == Variant::INT ? Variant(number)
															   : UtilityFunctions::type_convert(Variant(), wanted));
				}
				const Variant object = ClassDB::instantiate(type);
				if (Object *made = live_object(object)) {
					made->callv(method["name"], arguments);
				}
				if (Node *node = live_node(object)) {
					memdelete(node);
				}
			}
		}
	}
	EXPECT_GT(methods, 300);
	take_errors();
	// Each warning is shown once in a game, and other tests have some to show without a machine, too.
	warnings_script()->set("_shown", Dictionary());
}
