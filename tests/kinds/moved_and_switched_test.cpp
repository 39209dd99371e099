// Nodes that are moved to another parent, switched off and on, and kept running through a pause.
#include "bodies_stage.h"
#include "kind_stage.h"
#include "pressing.h"

#include "common/ids.h"
#include "common/nodes.h"
#include "kinds/physics/touches.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/csg_box3d.hpp>
#include <godot_cpp/classes/grid_map.hpp>
#include <godot_cpp/classes/pin_joint2d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>

#include <functional>

using namespace stage;

namespace {

// Runs one action on one node per call, on top of a stage that supplies the scene, physics bodies
// and machines. The tests below build a small scene, let act() or a longer-lived machine change
// it, let some frames pass and then check where nodes stand, what still runs and which events
// arrived. The stage's `machine` member is replaced whenever a machine is made, and act() also
// frees the one it made, so a test that still needs an earlier machine has to keep the pointer
// that play() returned.
class MovedAndSwitchedTest : public WithBodies<KindStage> {
protected:
	/// A node that isn't in the tree yet.
	template <typename T = Node>
	static T *put(const char *p_name, Node *p_parent = nullptr) {
		// Without p_parent nothing owns the node yet. The caller has to add it to a tree or free
		// it.
		T *node = memnew(T);
		node->set_name(p_name);
		if (p_parent) {
			p_parent->add_child(node);
		}
		return node;
	}
	/// One action that works on a node, done by a machine of its own.
	void act(const char *p_kind, const Node *p_node, Settings p_more = {}) {
		// p_more is a copy, so adding to it leaves the caller's settings alone. The path is
		// absolute, so it doesn't depend on where the new machine stands.
		p_more.insert(p_more.begin(), {"node_path", NodePath(p_node->get_path())});
		play(Array::make(make(p_kind, p_more)));
		// No frame is run here, so what the tests check after act() has to be done within play()
		// or has to outlive the machine. `machine` isn't reset and mustn't be used until another
		// one has been made.
		memdelete(machine);
	}
	// For `what`, 1 switches on and 2 switches to the other state. Left out, it switches off,
	// which is what disable() relies on.
	void enable(const Node *p_node) { act("SCEnableNodeAction", p_node, {{"what", 1}}); }
	void disable(const Node *p_node) { act("SCEnableNodeAction", p_node); }
	static double time_of(Node *p_machine) { return p_machine->call("state_time"); }
};

} // namespace

// ---- What the editor shows ----

TEST_F(MovedAndSwitchedTest, SayWhatTheyDo) {
	const NodePath sword("../Sword");
	// Rows with empty settings pin down the defaults: Self goes under the scene, Enable Node
	// disables, and the process mode is Always. A process mode of 7 is outside the engine's range
	// of 0 to 4, and its summary is expected to be empty.
	expect_summaries({
			{"SCReparentAction", {}, "Move Self under the scene"},
			{"SCReparentAction", {{"node_path", sword}, {"new_parent_path", "Hand"}, {"keep_global_transform", false}},
					"Move Sword under Hand, in the same place relative to it"},
			{"SCEnableNodeAction", {}, "Disable Self"},
			{"SCEnableNodeAction", {{"node_path", sword}, {"what", 1}}, "Enable Sword"},
			{"SCEnableNodeAction", {{"what", 2}}, "Enable or disable Self"},
			{"SCSetProcessModeAction", {}, "Set Self's Process Mode to Always"},
			{"SCSetProcessModeAction", {{"node_path", sword}, {"process_mode", 2}},
					"Set Sword's Process Mode to When Paused"},
			{"SCSetProcessModeAction", {{"process_mode", 7}}, ""},
	});
}

TEST_F(MovedAndSwitchedTest, SayWhatTheyLack) {
	const NodePath nobody("../Nobody");
	Node *box = add("Box");
	// Lid lies inside Box, so moving Box under Lid would close a circle. That is a different
	// complaint from moving Box under itself.
	const NodePath lid = add("Lid", box)->get_path();
	const NodePath top = root->get_path();
	expect_complaints({
			{"SCReparentAction", {{"node_path", nobody}}, "Reparent on Machine: there is no node here to move."},
			{"SCReparentAction", {{"node_path", lid}, {"new_parent_path", nobody}},
					"Reparent on Machine: New Parent points at nothing, so Lid stays where it is."},
			{"SCReparentAction", {{"node_path", top}, {"new_parent_path", lid}},
					"Reparent on Machine: root is the top of the scene"},
			{"SCReparentAction", {{"node_path", box->get_path()}, {"new_parent_path", box->get_path()}},
					"Reparent on Machine: Box cannot go under Box, which is itself."},
			{"SCReparentAction", {{"node_path", box->get_path()}, {"new_parent_path", lid}},
					"Reparent on Machine: Box cannot go under Lid, which is inside it."},
			{"SCEnableNodeAction", {{"node_path", nobody}}, "Enable Node on Machine: there is no node here to switch."},
			{"SCSetProcessModeAction", {{"node_path", nobody}},
					"Set Process Mode on Machine: there is no node here to set."},
	});
}

// ---- Reparent ----

TEST_F(MovedAndSwitchedTest, ReparentKeepsThePlaceInTheWorldOrUnderTheParent) {
	Node2D *hand = add<Node2D>("Hand");
	hand->set_position(Vector2(100, 0));
	for (const bool keeps : {true, false}) {
		Node2D *sword = add<Node2D>("Sword");
		sword->set_position(Vector2(5, 5));
		act("SCReparentAction", sword, {{"new_parent_path", hand->get_path()}, {"keep_global_transform", keeps}});
		EXPECT_EQ(sword->get_parent(), hand);
		// Hand stands at (100, 0) and the sword at (5, 5). Keeping the global place leaves it at
		// (5, 5), and keeping the local one gives (100 + 5, 0 + 5) = (105, 5).
		EXPECT_EQ(sword->get_global_position(), keeps ? Vector2(5, 5) : Vector2(105, 5));
		memdelete(sword);
	}
}

TEST_F(MovedAndSwitchedTest, WhatWasMovedIsFoundWhereItStoodAndFindsTheOthersFromThere) {
	Node2D *hand = add<Node2D>("Hand"), *lantern = add<Node2D>("Lantern"), *door = add<Node2D>("Door");
	Node *on_lantern = play(Array(), {}, lantern), *on_door = play(Array(), {}, door);
	act("SCReparentAction", lantern, {{"new_parent_path", hand->get_path()}});
	// The machine is a child of Lantern, so "../.." now leads to Hand, which has no Door. The path
	// has to be read from where Lantern stood before it was moved.
	EXPECT_EQ(on_lantern->call("node_at", NodePath("../../Door")), Variant(door));
	EXPECT_EQ(on_door->call("node_at", NodePath("../../Lantern")), Variant(lantern));
	// A name that nobody has had there gives nothing, so the search for moved nodes doesn't hand
	// out just any node.
	EXPECT_EQ(live_node(on_door->call("node_at", NodePath("../../Lamp"))), nullptr);
	// Somebody else who stands there now is meant.
	Node2D *second = add<Node2D>("Lantern");
	EXPECT_EQ(on_door->call("node_at", NodePath("../../Lantern")), Variant(second));
	act("SCReparentAction", second, {{"new_parent_path", hand->get_path()}});
	// Both lanterns are in the hand now and the place at the root is empty again. The path then
	// means the first one, not the one that left last.
	EXPECT_EQ(on_door->call("node_at", NodePath("../../Lantern")), Variant(lantern));
	memdelete(second);
	memdelete(lantern);
	// With both freed, remembering who stood there must not bring back a dead node.
	EXPECT_EQ(live_node(on_door->call("node_at", NodePath("../../Lantern"))), nullptr);
}

TEST_F(MovedAndSwitchedTest, PickedNodesStayThePickedOnes) {
	// Hero gets into a bus with a sign of its own, Anna gets out, and in the end there is no bus any more.
	Node *sign = add("Sign"), *hero = add("Hero"), *bus = add("Bus"), *anna = add("Anna", bus);
	// This sign is a decoy. Once Hero is in the bus, a plain reading of "../../Sign" would end at
	// this one instead of the sign in the scene.
	add("Sign", bus);
	Node *on_sign = play(Array(), {}, sign), *on_hero = play(Array(), {}, hero), *on_anna = play(Array(), {}, anna);
	// The three paths were right at the start and are checked again after the moves, and once more
	// when the bus is gone. By then "../../Bus/Anna" names a parent that no longer exists, and
	// Anna has to be found all the same.
	const auto expect_found = [&](const char *p_when) {
		EXPECT_EQ(on_hero->call("node_at", NodePath("../../Sign")), Variant(sign)) << p_when;
		EXPECT_EQ(on_anna->call("node_at", NodePath("../../../Sign")), Variant(sign)) << p_when;
		EXPECT_EQ(on_sign->call("node_at", NodePath("../../Bus/Anna")), Variant(anna)) << p_when;
	};
	act("SCReparentAction", hero, {{"new_parent_path", bus->get_path()}});
	act("SCReparentAction", anna, {{"new_parent_path", root->get_path()}});
	expect_found("on the way");
	// What a variable holds is no picked node.
	Dictionary from_variables;
	from_variables["node_path"] = "ride";
	// node_path comes from the variable `ride` here, which holds the bus itself. The text written
	// to editor_description shows which node the action has really worked on.
	play(Array::make(make("SCSetPropertyAction",
				 {{"property", "editor_description"}, {"value", "full"}, {"from_variables", from_variables}})),
			{{"ride", bus}}, hero);
	EXPECT_EQ(bus->get("editor_description"), Variant("full"));
	// Hero has to be out before the bus is freed, since freeing a node frees its children too.
	// Anna got out earlier.
	act("SCReparentAction", hero, {{"new_parent_path", root->get_path()}});
	memdelete(bus);
	expect_found("the bus is gone");
}

TEST_F(MovedAndSwitchedTest, WhoeverHasASwordNowFindsItUnderItsName) {
	Node *anna = add("Anna"), *bert = add("Bert");
	Node *annas = add("Sword", anna), *berts = add("Sword", bert);
	Node *on_anna = play(Array(), {}, anna), *on_bert = play(Array(), {}, bert);
	const auto move = [this](Node *p_sword, Node *p_to) {
		act("SCReparentAction", p_sword, {{"new_parent_path", p_to->get_path()}});
	};
	// Of two in one hand, the one that is thrown is still meant by whoever has thrown it.
	move(berts, anna);
	// Anna holds both swords at this moment. Godot keeps the names of siblings unique, so Bert's
	// can't be called Sword next to hers, and the name alone doesn't tell which one is meant once
	// hers is gone.
	move(annas, root);
	EXPECT_EQ(on_anna->call("node_at", NodePath("../Sword")), Variant(annas));
	move(berts, bert);
	EXPECT_EQ(on_bert->call("node_at", NodePath("../Sword")), Variant(berts));
	// Both lie on the ground before they are swapped.
	move(berts, root);
	move(annas, bert);
	// Now each sword is under the other owner. A memory of who first stood at "../Sword" would
	// give the wrong one on both sides, so the sword that is in the hand now has to win over the
	// one that was there at the start.
	move(berts, anna);
	EXPECT_EQ(on_anna->call("node_at", NodePath("../Sword")), Variant(berts));
	EXPECT_EQ(on_bert->call("node_at", NodePath("../Sword")), Variant(annas));
}

TEST_F(MovedAndSwitchedTest, WhatLeadsUpMeansWhoIsAboveNow) {
	Node *deck = add("Deck"), *hand = add("Hand"), *seat = add("Seat", hand), *card = add("Card", deck);
	const NodePath picked("../..");
	// The condition and the move both use "../..", which was Deck when the machine started.
	// node_at() follows the card to its present parent, while these two settings go on meaning
	// Deck.
	const Ref<Resource> asks = make("SCCheckAction",
								{{"condition", make("SCIsChildOfCondition", {{"parent_path", picked}})},
										{"false_event", "elsewhere"}}),
						gives_back = make("SCReparentAction", {{"new_parent_path", picked}});
	Node *on_card =
			play_states(Array::make(state("Lying", Array(), Array::make(transition("ask", "Asking"))),
								state("Asking", Array::make(asks), Array::make(transition("elsewhere", "Going Back"))),
								state("Going Back", Array::make(gives_back))),
					{}, card);
	const auto above = [&](const char *p_path) { return live_node(on_card->call("node_at", NodePath(p_path))); };
	// The path has to lead to Deck before anything is moved, or the checks after the moves would
	// prove nothing.
	ASSERT_EQ(above("../.."), deck);
	act("SCReparentAction", card, {{"new_parent_path", hand->get_path()}});
	EXPECT_EQ(above("../.."), hand);
	EXPECT_EQ(above("../../.."), root);
	act("SCReparentAction", card, {{"new_parent_path", seat->get_path()}});
	EXPECT_EQ(above("../../.."), hand);
	// It can be asked for the one it has left, and go back there.
	on_card->call("send_event", "ask");
	run(0.1);
	// The card is in Seat when "ask" comes. Read as Deck, the condition is false, "elsewhere"
	// leads to Going Back, and the card returns to Deck. Read as Seat, it would be true and the
	// card would stay in Asking.
	EXPECT_EQ(card->get_parent(), deck);
}

// Its machine can't know the level that it was added to.
TEST_F(MovedAndSwitchedTest, ACardWithASceneOfItsOwnIsDealtFromHandToHand) {
	Node *card = add("Card");
	play(Array(), {}, card);
	// In a scene of its own the card is the root and owns the machine. Setting the owner by hand
	// gives the machine that same view, in which the level doesn't appear.
	Object::cast_to<Node>(machine)->set_owner(card);
	// act() replaces and frees `machine`, so this one is kept under another name before the first
	// move.
	Node *const on_card = Object::cast_to<Node>(machine);
	for (Node *hand : {add("Mine"), add("Yours")}) {
		// Both hands are made before the loop begins, and each gets its Counter just before the
		// card arrives. In the second round a Counter also exists in the first hand, so the check
		// shows that the present hand is searched.
		const Node *counter = add("Counter", hand);
		act("SCReparentAction", card, {{"new_parent_path", hand->get_path()}});
		EXPECT_EQ(live_node(on_card->call("node_at", NodePath("../.."))), hand);
		EXPECT_EQ(live_node(on_card->call("node_at", NodePath("../../Counter"))), counter);
	}
}

// He is taken home before the flag's own machine can take it out of his hand.
TEST_F(MovedAndSwitchedTest, AFlagThatIsDroppedStaysWhereItsCarrierWasCaught) {
	Node2D *carrier = add<Node2D>("Carrier"), *flag = add<Node2D>("Flag");
	flag->reparent(carrier);
	flag->set_position(Vector2(10, 0));
	play(Array::make(make("SCReparentAction", {{"new_parent_path", root->get_path()}})), {}, flag);
	// The move is asked for while the carrier is at (0, 0), and the carrier is taken away before a
	// frame has run. The flag goes along with him until its move is done.
	carrier->set_position(Vector2(300, 0));
	run(0.1);
	EXPECT_EQ(flag->get_parent(), root);
	// The flag was at (10, 0) in the world when the move was asked for. Reading its place only
	// when the move is carried out would give (310, 0).
	EXPECT_EQ(flag->get_global_position(), Vector2(10, 0));
}

TEST_F(MovedAndSwitchedTest, AFlagStaysWithNobodyWhoIsCaughtAsHeTakesIt) {
	Node *thief = add("Thief"), *flag = add("Flag");
	const auto give_to = [&](const Node *p_parent) {
		return Array::make(make("SCReparentAction", {{"new_parent_path", p_parent->get_path()}}));
	};
	play_states(Array::make(state("Lies", Array(), Array::make(transition("taken", "Held"))),
						state("Held", give_to(thief), Array::make(transition("dropped", "Dropped"))),
						state("Dropped", give_to(root))),
			{}, flag);
	machine->call("send_event", "taken");
	// Both events come before a frame has run, so two moves are asked for one right after the
	// other. The later one, back to the root, has to decide where the flag ends up.
	machine->call("send_event", "dropped");
	run(0.1);
	EXPECT_EQ(flag->get_parent(), root);
}

TEST_F(MovedAndSwitchedTest, WhatComesAfterReparentFindsTheNodeMoved) {
	Node2D *saddle = add<Node2D>("Saddle");
	saddle->set_position(Vector2(300, 50));
	const Ref<Resource> mount = make("SCReparentAction", {{"new_parent_path", saddle->get_path()}});
	const auto sit = [](bool p_waits) {
		return make("SCSetPropertyAction",
				{{"property", "position"}, {"value", Vector2(0, -5)}, {"wait_for_previous", p_waits}});
	};
	// The same two steps, put together in two ways: in one state, where the second action waits
	// for the first, and in two states, where FINISHED leads from one to the other. In both the
	// position has to be set after the move.
	const std::pair<const char *, Array> cases[] = {
			{"in one state", Array::make(state("Mounting", Array::make(mount, sit(true))))},
			{"in the next",
					Array::make(state("Mounting", Array::make(mount), Array::make(transition("FINISHED", "Sitting"))),
							state("Sitting", Array::make(sit(false))))},
	};
	for (const auto &[where, states] : cases) {
		Node2D *hero = add<Node2D>("Hero");
		play_states(states, {}, hero);
		run(0.1);
		EXPECT_EQ(hero->get_parent(), saddle) << where;
		// Set under Saddle, (0, -5) becomes (300, 50 - 5) = (300, 45) in the world. Set before the
		// move, it would be kept as the world position (0, -5).
		EXPECT_EQ(hero->get_global_position(), Vector2(300, 45)) << where;
		memdelete(hero);
	}
}

// A machine can't leave the tree in its own step, and so its node moves as the frame ends.
TEST_F(MovedAndSwitchedTest, AFlagThatGoesHomeFromSomebodysHandIsntTakenOnTheWay) {
	Node *thief = solid<CharacterBody2D>("Thief", Vector2(), circle(20));
	Node2D *flag = solid<Area2D>("Flag", Vector2(), circle(5));
	flag->reparent(thief);
	// The flag lies on the thief until `home` has put it at (300, 0), and Home listens for touches
	// from its first moment. A touch left over from the old place would lead straight back to
	// Held.
	const Ref<Resource> taken = make("SCEventOnCollisionAction", {{"event_name", "taken"}}),
						home = make("SCSetPropertyAction",
								{{"property", "position"}, {"value", Vector2(300, 0)}, {"wait_for_previous", true}});
	play_states(Array::make(state("Held", Array(), Array::make(transition("tagged", "GoesHome"))),
						state("GoesHome",
								Array::make(make("SCReparentAction", {{"new_parent_path", root->get_path()}}), home),
								Array::make(transition("FINISHED", "Home"))),
						state("Home", Array::make(taken), Array::make(transition("taken", "Held")))),
			{}, flag);
	run(0.1);
	// The engine emits physics_frame at the start of a physics step, so the state changes inside a
	// step and not between two frames. One shot, because a second "tagged" isn't wanted.
	tree->connect("physics_frame", Callable(machine, "send_event").bind("tagged"), Object::CONNECT_ONE_SHOT);
	run(0.2);
	EXPECT_EQ(machine->get("current_state").stringify(), "Home");
	EXPECT_EQ(flag->get_global_position(), Vector2(300, 0));
}

// The engine passes over a node that was moved before its turn in a frame.
TEST_F(MovedAndSwitchedTest, AParrotHearsTheKeyByWhichItsBearerGetsIntoTheBoat) {
	const Ref<Resource> hears_key =
			make("SCEventOnInputAction", {{"input_action", "Key: E"}, {"event_name", "pressed"}});
	const auto listen = [&](Node *p_who, const Array &p_done) {
		play_states(Array::make(state("Waits", Array::make(hears_key), Array::make(transition("pressed", "Moves"))),
							state("Moves", p_done)),
				{}, p_who);
	};
	Node *boat = add("Boat"), *hero = add("Hero");
	listen(hero, Array::make(make("SCReparentAction", {{"new_parent_path", boat->get_path()}})));
	// The parrot is set up last, so `machine` at the end of the test is the parrot's. It sits
	// inside Hero and therefore leaves the tree and comes back with him while the same key press
	// is being handed out.
	listen(add("Parrot", hero), Array());
	run(0.1);
	key(KEY_E, true);
	run(0.1);
	key(KEY_E, false);
	EXPECT_EQ(hero->get_parent(), boat);
	// The key is pressed once, so the parrot has no second chance: if the move made it miss the
	// press, it would still be in Waits.
	EXPECT_EQ(machine->get("current_state").stringify(), "Moves");
}

TEST_F(MovedAndSwitchedTest, ReparentEndsThoughTheNodeIsGone) {
	Node *leaving = add("Leaving"), *sword = add("Sword"), *hand = add("Hand");
	const Ref<Resource> hear = make("SCEventOnSignalAction",
			{{"node_path", leaving->get_path()}, {"signal_name", "tree_exiting"}, {"event_name", "take"}});
	const Ref<Resource> take =
			make("SCReparentAction", {{"node_path", sword->get_path()}, {"new_parent_path", hand->get_path()}});
	play_states(Array::make(state("Waiting", Array::make(hear), Array::make(transition("take", "Taking"))),
			state("Taking", Array::make(take), Array::make(transition("FINISHED", "Done"))), state("Done", Array())));
	// Parents are busy now, so the move has to wait.
	memdelete(leaving);
	// Being in Taking and not yet in Done shows that the move is still outstanding. Otherwise
	// freeing the sword next would test nothing.
	ASSERT_EQ(machine->get("current_state").stringify(), "Taking");
	memdelete(sword);
	run(0.1);
	// The action has to end even though its node is gone, or FINISHED would not come and the
	// machine would hang in Taking.
	EXPECT_EQ(machine->get("current_state").stringify(), "Done");
}

TEST_F(MovedAndSwitchedTest, NobodyIsFeltWhereTheyNeverWere) {
	// Where a frog would stand if its old place were one on the log.
	Node2D *log = add<Node2D>("Log");
	log->set_position(Vector2(300, 0));
	// The frog ends its hop at (0, 300). Read as a place on the log, which stands at (300, 0),
	// that would be (300, 300), just where the car is. One step in that wrong place is enough to
	// be felt.
	Area2D *car = solid<Area2D>("Car", Vector2(300, 300), circle(20));
	int run_over = 0;
	// A character is reported by body_entered and an area by area_entered, so both count.
	for (const char *signal : {"body_entered", "area_entered"}) {
		car->connect(signal, answering([&](const Variant **, int) {
			run_over++;
			return Variant();
		}));
	}
	const Ref<Resource> hop = make("SCMoveToAction", {{"to", Vector3(0, 300, 0)}, {"duration", 0.1}}),
						ride = make("SCReparentAction", {{"new_parent_path", log->get_path()}});
	const auto cross = [&](const char *p_what, Node *p_frog) {
		run_over = 0;
		play_states(Array::make(state("Hopping", Array::make(hop), Array::make(transition("FINISHED", "Riding"))),
							state("Riding", Array::make(ride))),
				{}, p_frog);
		run(0.5);
		EXPECT_EQ(p_frog->get_parent(), log) << p_what;
		EXPECT_EQ(run_over, 0) << p_what;
		memdelete(p_frog);
	};
	cross("an area", solid<Area2D>("Frog", Vector2(0, 200), circle(5)));
	cross("a character", solid<CharacterBody2D>("Frog", Vector2(0, 200), circle(5)));
	Node2D *frog = add<Node2D>("Frog");
	frog->set_position(Vector2(0, 200));
	// Here the moved node has no shape of its own and the area is its child. The child must not be
	// felt in the wrong place either.
	solid<Area2D>("Body", Vector2(0, 200), circle(5))->reparent(frog);
	cross("what an area lies below", frog);
}

TEST_F(MovedAndSwitchedTest, AFerryTakesAlongWhoStepsOnItUntilTheyLeave) {
	Node2D *ferry = add<Node2D>("Ferry");
	Area2D *deck = solid<Area2D>("Deck", Vector2(), rectangle(100, 100));
	deck->reparent(ferry);
	Node2D *anna = solid<CharacterBody2D>("Anna", Vector2(200, 0), circle(5));
	const auto when = [](const char *p_event, const char *p_to) {
		const Ref<Resource> way = transition(p_event, p_to);
		// The body that the event brings goes into `who`, from where take() gets the node to move.
		// Without it the ferry wouldn't know whom to take.
		way->set("store_data_in", "who");
		return way;
	};
	const auto take = [](const char *p_name, const Node *p_parent) {
		Dictionary from_variables;
		from_variables["node_path"] = "who";
		return state(p_name,
				Array::make(make("SCReparentAction",
						{{"new_parent_path", p_parent->get_path()}, {"from_variables", from_variables}})),
				Array::make(transition("FINISHED", "Watching")));
	};
	play_states(Array::make(state("Watching", Array(),
									Array::make(when("body_entered", "Taking"), when("body_exited", "Letting Off"))),
						take("Taking", ferry), take("Letting Off", root)),
			{{"who", Variant()}}, deck);
	run(0.1);
	// Anna steps on at 0, off at 200 and on again at 20. The deck is 100 wide around 0, so 200 is
	// well outside.
	for (const float x : {0.0f, 200.0f, 20.0f}) {
		anna->set_global_position(Vector2(x, 0));
		run(0.2);
		EXPECT_EQ(anna->get_parent(), x < 100 ? (Node *)ferry : root) << x;
	}
	// Three steps, three touches. Taking Anna out of the tree and putting her back under the ferry
	// mustn't count as leaving and entering, or the machine would let her off and take her again
	// without end.
	const Words each_once = {"body_entered", "body_exited", "body_entered"};
	Words touches;
	for (const std::string &event : heard()) {
		if (event.starts_with("body")) {
			touches.push_back(event.substr(0, event.find(':')));
		}
	}
	EXPECT_EQ(touches, each_once);
	memdelete(machine);
}

TEST_F(MovedAndSwitchedTest, AWoodHearsOnlyWhoReallyLeavesIt) {
	Node2D *far_off = add<Node2D>("Far Off");
	far_off->set_position(Vector2(500, 0));
	const auto nothing = [](Node *) {};
	const auto frees = [](Node *p_hero) { memdelete(p_hero); };
	const auto walks_off = [](Node *p_hero) { Object::cast_to<Node2D>(p_hero)->set_position(Vector2(200, 0)); };
	const auto gets_off = [this](Node *p_hero) {
		act("SCReparentAction", p_hero, {{"new_parent_path", root->get_path()}});
	};
	const auto pauses = [this](Node *p_hero) {
		p_hero->get_tree()->set_pause(true);
		run(0.1);
		root->get_tree()->set_pause(false);
	};
	// What happens to a hero who stands in the wood after he has been moved under Far Off.
	// `at_once` runs before the next physics step and `a_step_later` after one. `leaves` tells
	// whether the wood and the wardrobe have to hear of it.
	struct Case {
		const char *what;
		bool keeps_place;
		std::function<void(Node *)> at_once, a_step_later;
		bool leaves;
	};
	// Far Off stands at (500, 0). Without his place kept, the hero lands there, outside the wood.
	// When he walks off, (200, 0) is a place under Far Off and so (700, 0) in the world.
	const Case cases[] = {
			{"he gets on a horse", true, nothing, nothing, false},
			{"he gets off at once", true, gets_off, nothing, false},
			{"he gets off a step later", true, nothing, gets_off, false},
			{"the game pauses a step later", true, nothing, pauses, false},
			{"he is put far off", false, nothing, nothing, true},
			{"he is freed at once", true, frees, nothing, true},
			{"he is freed a step later", true, nothing, frees, true},
			{"he walks off a step later", true, nothing, walks_off, true},
	};
	// Both events lead back to the same state, so the machine goes on listening and leaves a trace
	// for each.
	const Ref<Resource> quiet = state(
			"Quiet", Array(), Array::make(transition("body_entered", "Quiet"), transition("body_exited", "Quiet")));
	Area2D *wood = solid<Area2D>("Wood", Vector2(), rectangle(100, 100));
	play_states(Array::make(quiet), {}, wood);
	Node *on_wood = machine;
	// The wardrobe asks through an action instead of a transition. The two ways of hearing about
	// an exit have to agree.
	const Ref<Resource> full = state("Full",
			Array::make(make(
					"SCEventOnCollisionAction", {{"when", SCEventOnCollisionAction::EXITED}, {"event_name", "went"}})),
			Array::make(transition("went", "Full")));
	play_states(Array::make(full), {}, solid<Area2D>("Wardrobe", Vector2(), rectangle(100, 100)));
	Node *on_wardrobe = machine;
	for (const auto &[what, keeps_place, at_once, a_step_later, leaves] : cases) {
		Node2D *hero = solid<CharacterBody2D>("Hero", Vector2(), circle(5));
		run(0.1);
		// Reading also empties the list, so his arrival isn't counted again below.
		EXPECT_EQ(heard_by(on_wood).size(), 1u) << what;
		act("SCReparentAction", hero,
				{{"new_parent_path", far_off->get_path()}, {"keep_global_transform", keeps_place}});
		// The hero may be freed in either step, so he is looked up by his id from here on and the
		// pointer isn't relied upon.
		const uint64_t id = hero->get_instance_id();
		at_once(hero);
		physics();
		if (Node *still_there = node_of(id)) {
			a_step_later(still_there);
		}
		run(0.1);
		const Words told = heard_by(on_wood);
		EXPECT_EQ(told.size(), leaves ? 1u : 0u) << what;
		// EXPECT_EQ doesn't stop the test, so an empty list has to be ruled out before its first
		// entry is read.
		EXPECT_TRUE(!leaves || (!told.empty() && told[0].starts_with("body_exited"))) << what;
		EXPECT_EQ(heard_by(on_wardrobe).size(), leaves ? 1u : 0u) << what;
		if (Node *still_there = node_of(id)) {
			memdelete(still_there);
			// Freeing him here may be heard as an exit too. Both lists are emptied so that it
			// doesn't count for the next case.
			heard_by(on_wood);
			heard_by(on_wardrobe);
		}
	}
}

TEST_F(MovedAndSwitchedTest, AMineGoesOffThatIsPutDownAtSomebodysFeet) {
	Node2D *hero = add<Node2D>("Hero");
	Area2D *mine = solid<Area2D>("Mine", Vector2(), circle(20));
	mine->reparent(hero);
	// The enemy overlaps the mine from the start, while it is still held. No one moves later, so
	// the touch that sets it off has to be told after the mine was put down.
	solid<CharacterBody2D>("Enemy", Vector2(), circle(5));
	play_states(
			Array::make(state("Held", Array(), Array::make(transition("put", "Put"))),
					state("Put", Array::make(make("SCReparentAction", {{"new_parent_path", root->get_path()}})),
							Array::make(transition("FINISHED", "Armed"))),
					state("Armed", Array(), Array::make(transition("body_entered", "Bang"))), state("Bang", Array())),
			{}, mine);
	run(0.1);
	machine->call("send_event", "put");
	run(0.1);
	// Armed listens for body_entered and is reached when the move has finished. Had the touch been
	// used up earlier, or kept quiet because of the move, the mine would stay in Armed.
	EXPECT_EQ(machine->get("current_state").stringify(), "Bang");
}

TEST_F(MovedAndSwitchedTest, ReparentWorksWhileTheSceneStarts) {
	// The machine works on Hero, which goes from Boat to the scene. The sword goes into the hand. All of them are busy.
	Node *scene = put("Scene");
	Node *boat = put("Boat", scene);
	Node *hero = put("Hero", boat);
	Node *hand = put("Hand", hero);
	Node *sword = put("Sword", scene);
	// The machine stands at Scene/Boat/Hero, so "../../../Sword" leads up to Scene and down to
	// Sword, and "../Hand" is Hero's own child. The second action has no settings and moves Hero,
	// with the machine inside, under the scene.
	hero->add_child(new_machine({{"states",
			Array::make(state("First",
					Array::make(make("SCReparentAction",
										{{"node_path", NodePath("../../../Sword")},
												{"new_parent_path", NodePath("../Hand")}}),
							make("SCReparentAction"))))}}));
	// The machine is built by hand outside the tree, so its first state has to be set before the
	// scene goes in and starts it.
	machine->set("initial_state", Array(machine->get("states"))[0]);
	root->add_child(scene);
	idle();
	EXPECT_EQ(sword->get_parent(), hand);
	EXPECT_EQ(hero->get_parent(), scene);
	// Moving Hero takes the machine out of the tree and back in. It has to be in its state
	// afterwards.
	EXPECT_EQ(machine->get("current_state").stringify(), "First");
}

TEST_F(MovedAndSwitchedTest, ReparentWorksWhenAMenuIsShown) {
	Node2D *menu = add<Node2D>("Menu");
	Node2D *page = add<Node2D>("Page", menu);
	Node *card = add("Card");
	menu->hide();
	const Ref<Resource> shown = state("Shown",
			Array::make(make(
					"SCReparentAction", {{"node_path", card->get_path()}, {"new_parent_path", menu->get_path()}})));
	play_states(Array::make(state("Hidden", Array(), Array::make(transition("shown", "Shown"))), shown), {}, page);
	// Showing Menu tells Page as well, and Page's machine wants to put Card into Menu while Menu
	// is still going through its children. The move has to wait until that is over.
	menu->show();
	idle();
	EXPECT_EQ(card->get_parent(), menu);
}

TEST_F(MovedAndSwitchedTest, NothingIsLostBetweenParentsThatLetAnotherChildGo) {
	for (const char *kind : {"SCReparentAction", "SCCarryAction"}) {
		for (const bool hand_is_busy : {true, false}) {
			Node2D *table = add<Node2D>("Table"), *hand = add<Node2D>("Hand");
			table->set_position(Vector2(100, 0));
			hand->set_position(Vector2(0, 50));
			Node2D *sword = add<Node2D>("Sword", table);
			// The parent of Leaving is busy while it lets that child go. This picks whether the
			// hand can't take the sword or the table can't give it away.
			Node *leaving = add("Leaving", hand_is_busy ? hand : table);
			// The two kinds name the new parent by different settings. Both are given, so one list
			// serves for either kind.
			const Ref<Resource> take = make(kind,
					{{"node_path", sword->get_path()}, {"new_parent_path", hand->get_path()},
							{"carried_by_path", hand->get_path()}});
			play_states(Array::make(state("Waits", Array(), Array::make(transition("take", "Takes"))),
					state("Takes", Array::make(take))));
			leaving->connect("tree_exiting", doing([&] { machine->call("send_event", "take"); }));
			memdelete(leaving);
			idle();
			// The engine's own: a busy parent takes nothing, or lets nothing go, and then the other can't take it either.
			EXPECT_EQ(take_errors(), hand_is_busy ? 1u : 2u) << kind;
			ASSERT_EQ(sword->get_parent(), hand) << kind << hand_is_busy;
			// A carried sword goes to the hand's place, (0, 50), while a reparented one keeps its
			// own in the world, (100, 0), the place of the table.
			const bool snaps = kind == std::string("SCCarryAction");
			EXPECT_EQ(sword->get_global_position(), snaps ? Vector2(0, 50) : Vector2(100, 0)) << kind << hand_is_busy;
			memdelete(machine);
			memdelete(table);
			memdelete(hand);
		}
	}
}

TEST_F(MovedAndSwitchedTest, ReparentNeverPutsTwoNodesUnderEachOther) {
	Node *scene = put("Scene");
	Node *left = put("Left", scene);
	Node *right = put("Right", scene);
	// Each of the two wants to go under the other as the scene starts. Carrying out both moves
	// would cut them off from the scene in a ring.
	for (const auto &[mover, other] : {std::pair(left, "../../Right"), std::pair(right, "../../Left")}) {
		mover->add_child(new_machine({{"states",
				Array::make(state(
						"First", Array::make(make("SCReparentAction", {{"new_parent_path", NodePath(other)}}))))}}));
		machine->set("initial_state", Array(machine->get("states"))[0]);
	}
	root->add_child(scene);
	idle();
	// Left's move is done. After it Left is inside Right, so Right's move has become impossible
	// and Right stays in the scene.
	EXPECT_EQ(left->get_parent(), right);
	EXPECT_EQ(right->get_parent(), scene);
}

TEST_F(MovedAndSwitchedTest, WhatLeavesASwitchedOffPoolRunsAgain) {
	Node *pool = add("Pool");
	Node *enemy = add("Enemy", pool);
	Node *brain = play(Array(), {}, enemy);
	run(0.5);
	disable(pool);
	run(0.5);
	// A second has passed, half of it with the pool switched off, so the machine counts 0.5.
	EXPECT_NEAR(time_of(brain), 0.5, 0.03);
	act("SCReparentAction", enemy, {{"new_parent_path", root->get_path()}});
	run(0.5);
	// Out of the pool, Enemy no longer inherits its being off, and the next half second counts
	// again: 0.5 + 0.5 = 1.0.
	EXPECT_NEAR(time_of(brain), 1.0, 0.05);
}

// ---- Enable Node ----

TEST_F(MovedAndSwitchedTest, EnableNodePutsBackWhatDisableNodeChanged) {
	Node *room = add("Room");
	// Not the default mode, so that switching on has to bring back this one and can't get by with
	// Inherit.
	room->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	Node2D *lamp = add<Node2D>("Lamp", room);
	Node2D *secret = add<Node2D>("Secret", room);
	secret->hide();
	RigidBody2D *crate = solid<RigidBody2D>("Crate", Vector2(), circle(5));
	crate->reparent(lamp);
	// In this mode a switched-off body stays in the world as a solid, static one. Disable Node has
	// to change it to REMOVE for the while and put it back later.
	crate->set_disable_mode(CollisionObject2D::DISABLE_MODE_MAKE_STATIC);
	StaticBody2D *lift = solid<StaticBody2D>("Lift", Vector2(), circle(5));
	lift->reparent(lamp);
	lift->set_disable_mode(CollisionObject2D::DISABLE_MODE_KEEP_ACTIVE);
	// With a mode of its own the lift isn't switched off along with the room, so its disable mode
	// mustn't be touched.
	lift->set_process_mode(Node::PROCESS_MODE_ALWAYS);

	disable(room);
	// Switched off twice on purpose: the second time mustn't record "disabled" and "hidden" as the
	// state to go back to.
	disable(room);
	EXPECT_EQ(room->get_process_mode(), Node::PROCESS_MODE_DISABLED);
	// Room is a plain Node and can't be hidden itself, so the topmost node below it that can be is
	// hidden instead.
	EXPECT_FALSE(lamp->is_visible());
	// Hidden with what is above it.
	EXPECT_TRUE(crate->is_visible());
	EXPECT_EQ(crate->get_disable_mode(), CollisionObject2D::DISABLE_MODE_REMOVE);
	EXPECT_EQ(lift->get_disable_mode(), CollisionObject2D::DISABLE_MODE_KEEP_ACTIVE);

	enable(room);
	EXPECT_EQ(room->get_process_mode(), Node::PROCESS_MODE_ALWAYS);
	EXPECT_TRUE(lamp->is_visible());
	EXPECT_FALSE(secret->is_visible());
	EXPECT_EQ(crate->get_disable_mode(), CollisionObject2D::DISABLE_MODE_MAKE_STATIC);
	// The record goes away with the switching on, so that the next Disable Node writes a fresh
	// one.
	EXPECT_FALSE(room->has_meta("tallowmere_enable_node"));
}

TEST_F(MovedAndSwitchedTest, ALampHangsOnInARoomThatWasSwitchedOff) {
	Node2D *room = add<Node2D>("Room");
	StaticBody2D *hook = solid<StaticBody2D>("Hook", Vector2(), circle(2));
	RigidBody2D *lamp = solid<RigidBody2D>("Lamp", Vector2(0, 30), circle(5));
	hook->reparent(room);
	lamp->reparent(room);
	PinJoint2D *chain = add<PinJoint2D>("Chain", room);
	chain->set_node_a(NodePath("../Hook"));
	chain->set_node_b(NodePath("../Lamp"));
	run(0.2);
	disable(room);
	run(0.1);
	enable(room);
	run(0.5);
	// Switching off takes both bodies out of the physics world, and the pin between them has to
	// hold again afterwards. If it didn't, the lamp would fall away from its height of 30.
	EXPECT_NEAR(lamp->get_position().y, 30, 3);
}

TEST_F(MovedAndSwitchedTest, AChainStaysAsLongInARoomThatWasOnAlready) {
	Node2D *room = add<Node2D>("Room");
	solid<StaticBody2D>("Hook", Vector2(), circle(2))->reparent(room);
	for (const int link : {1, 2}) {
		solid<RigidBody2D>(link == 1 ? "First" : "Second", Vector2(100 * link, 0), circle(5))->reparent(room);
		PinJoint2D *pin = add<PinJoint2D>(link == 1 ? "Pin" : "Other Pin", room);
		// Each pin sits on the upper body of its pair: the first at 0 on Hook, the second at 100
		// on First. Hook, First and Second are 100 apart.
		pin->set_position(Vector2(100 * (link - 1), 0));
		pin->set_node_a(NodePath(link == 1 ? "../Hook" : "../First"));
		pin->set_node_b(NodePath(link == 1 ? "../First" : "../Second"));
	}
	run(0.5);
	// The links have swung down by now while the pins are where they were. Setting the pins up
	// anew at this moment would fix the bodies at other distances, so a room that is already on
	// has to be left alone.
	enable(room);
	run(0.5);
	const Node2D *first = room->get_node<Node2D>("First"), *second = room->get_node<Node2D>("Second");
	EXPECT_NEAR(first->get_position().distance_to(second->get_position()), 100, 5);
}

TEST_F(MovedAndSwitchedTest, EnableNodeTakesWhatTheEditorSwitchedOff) {
	Node2D *door = add<Node2D>("Door");
	// No record at all, or one that holds something else. Whatever is found there, the door has to
	// end up visible and inheriting.
	for (const Variant &record :
			{Variant(), Variant("mine"), Variant(Array::make(0, 1)), Variant(Array::make(1, 2, 3))}) {
		door->hide();
		door->set_process_mode(Node::PROCESS_MODE_DISABLED);
		door->set_meta("tallowmere_enable_node", record);
		// Switching to the other state has to see that the door is off from the node itself, since
		// there is no usable record to tell it.
		act("SCEnableNodeAction", door, {{"what", 2}});
		EXPECT_TRUE(door->is_visible()) << record.stringify().utf8().get_data();
		EXPECT_EQ(door->get_process_mode(), Node::PROCESS_MODE_INHERIT);
	}
	// It was off already, without a record of what it was before.
	door->set_process_mode(Node::PROCESS_MODE_DISABLED);
	// The mode found here is already Disabled. Going back to exactly that would leave the door off
	// after Enable Node, so Inherit is expected.
	disable(door);
	enable(door);
	EXPECT_EQ(door->get_process_mode(), Node::PROCESS_MODE_INHERIT);
}

TEST_F(MovedAndSwitchedTest, ACopyOfASwitchedOffNodeShowsItself) {
	Node *wave = add("Wave");
	Node2D *first = add<Node2D>("First", wave);
	add<Node2D>("Second", wave)->hide();
	disable(wave);
	// The copy takes the record along with the other metadata. What is recorded about the children
	// therefore has to lead to the copy's own First and not to the original's.
	Node *copy = wave->duplicate();
	root->add_child(copy);
	enable(copy);
	EXPECT_FALSE(first->is_visible());
	EXPECT_EQ(wave->get_process_mode(), Node::PROCESS_MODE_DISABLED);
	EXPECT_EQ(copy->get_process_mode(), Node::PROCESS_MODE_INHERIT);
	EXPECT_EQ(copy->get_node_or_null("First")->get("visible"), Variant(true));
	// Second was hidden before the wave was switched off, and it stays so in the copy.
	EXPECT_EQ(copy->get_node_or_null("Second")->get("visible"), Variant(false));
}

TEST_F(MovedAndSwitchedTest, EnableNodeTellsWhoKeepsTheNodeOff) {
	Node *room = add("Room");
	Node *shelf = add("Shelf", room);
	Node *cup = add("Cup", shelf);
	disable(room);
	// A mode of its own on the way up ends the inheritance, so Cup runs in spite of Room and no
	// warning is due.
	shelf->set_process_mode(Node::PROCESS_MODE_PAUSABLE);
	enable(cup);
	shelf->set_process_mode(Node::PROCESS_MODE_INHERIT);
	// The same, with the mode on Cup itself.
	cup->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	enable(cup);
	EXPECT_EQ(warnings, Words());
	cup->set_process_mode(Node::PROCESS_MODE_INHERIT);
	enable(cup);
	// Now Cup and Shelf both inherit, and the first one above that is off is Room. The warning has
	// to name Room and not Shelf, which is merely in between.
	EXPECT_EQ(warnings,
			Words{"Enable Node on Machine: Cup is switched on, but Room above it is switched off, so it still does "
				  "nothing. Switch Room on as well."});
}

TEST_F(MovedAndSwitchedTest, CoinsFallWhenTheirFloorIsSwitchedOff) {
	StaticBody2D *floor = solid<StaticBody2D>("Floor", Vector2(), rectangle(400, 10));
	std::vector<RigidBody2D *> coins;
	for (int i = 0; i < 5; i++) {
		coins.push_back(solid<RigidBody2D>("Coin", Vector2((float)i * 40 - 80, -10), rectangle(10, 10)));
	}
	const auto sleepers = [&] {
		return std::count_if(coins.begin(), coins.end(), [](RigidBody2D *each) { return each->is_sleeping(); });
	};
	run(2);
	// The coins have to be asleep first, since a sleeping body doesn't notice by itself that its
	// floor is gone.
	ASSERT_EQ(sleepers(), 5);
	// Switching off a node without any body gives no reason to wake anybody.
	disable(add("Thought"));
	run(0.1);
	EXPECT_EQ(sleepers(), 5);
	// Switched off, a coin stays where it is.
	disable(coins[0]);
	const float height = coins[0]->get_position().y;
	disable(floor);
	run(0.5);
	// The first coin is out of the world when the floor goes, so it keeps exactly its height while
	// the others fall.
	EXPECT_EQ(coins[0]->get_position().y, height);
	EXPECT_EQ(sleepers(), 0);
	EXPECT_GT(coins[4]->get_position().y, 50);
}

// The engine takes only bodies and areas out of the world.
TEST_F(MovedAndSwitchedTest, WallsAreOpenWhileTheyAreSwitchedOff) {
	Node *house = add("House"), *room = add("Room", house);
	TileMapLayer *tiles = add<TileMapLayer>("Tiles", room);
	CSGBox3D *block = add<CSGBox3D>("Block", room);
	GridMap *grid = add<GridMap>("Grid", room);
	block->set_use_collision(true);
	// A value other than the default 1, so that bringing back the default wouldn't pass for
	// bringing back what was there.
	grid->set_collision_layer(5);
	// Goes by the order of the children, tiles, block and grid, so it works for the copy of the
	// room as well. The grid has no switch for its collision, so layer 0 stands for open.
	const auto are_solid = [](const Node *p_room) {
		return std::vector<Variant>{p_room->get_child(0)->get("collision_enabled"),
				p_room->get_child(1)->get("use_collision"), p_room->get_child(2)->get("collision_layer")};
	};
	const std::vector<Variant> solid = {true, true, 5}, open = {false, false, 0};
	disable(room);
	disable(room);
	EXPECT_EQ(are_solid(room), open);
	Node *copy = room->duplicate();
	house->add_child(copy);
	enable(copy);
	EXPECT_EQ(are_solid(copy), solid);
	// The copy has its own record. Using it up mustn't close the walls of the original.
	EXPECT_EQ(are_solid(room), open);

	// Room is off on its own and House is off above it. Switching on Room alone isn't enough, and
	// its walls close when House follows.
	disable(house);
	enable(room);
	EXPECT_EQ(are_solid(room), open) << "the house is still off";
	enable(house);
	EXPECT_EQ(are_solid(room), solid);
	disable(house);
	// The tiles leave the house that is off and have to be solid again at once, while the block
	// that stays behind remains open.
	act("SCReparentAction", tiles, {{"new_parent_path", root->get_path()}});
	EXPECT_TRUE(tiles->is_collision_enabled());
	EXPECT_FALSE(block->is_using_collision());
}

TEST_F(MovedAndSwitchedTest, TheGameMayFreeWhatIsBeingSwitched) {
	for (const char *kind : {"SCEnableNodeAction", "SCSetProcessModeAction"}) {
		Probe *ghost = add<Probe>("Ghost");
		// The node frees itself from within the engine's own notice that it was disabled, which
		// comes in the middle of the action. The action mustn't touch it after that.
		ghost->reaction = [ghost](const std::string &what) {
			if (what == "disabled") {
				memdelete(ghost);
			}
		};
		const uint64_t id = ghost->get_instance_id();
		// For Set Process Mode 4 is Disabled, and Enable Node switches off by default, so both
		// kinds cause the same notice.
		act(kind, ghost, {{"process_mode", 4}});
		EXPECT_FALSE(ObjectDB::get_instance(id)) << kind;
	}
}

// ---- Set Process Mode ----

TEST_F(MovedAndSwitchedTest, MachinesUnderANodeFollowItsProcessMode) {
	Node *clock = add("Clock");
	// play() returns the machine, so `hand` is the machine below the node of that name, and its
	// time shows whether it runs.
	Node *hand = play(Array(), {}, add("Hand", clock));
	// Sets the mode on Clock, two levels above the machine, and returns how much the machine's
	// time has grown in half a second: about 0.5 if it runs and about 0 if not.
	const auto passes = [&](int mode) {
		act("SCSetProcessModeAction", clock, {{"process_mode", mode}});
		const double before = time_of(hand);
		run(0.5);
		return time_of(hand) - before;
	};
	EXPECT_NEAR(passes(Node::PROCESS_MODE_DISABLED), 0, 0.02);
	EXPECT_NEAR(passes(Node::PROCESS_MODE_INHERIT), 0.5, 0.02);
	// From here on the tree is paused, which turns the outcome round: Pausable stands still and
	// When Paused runs. act() has to work during the pause as well.
	tree->set_pause(true);
	EXPECT_NEAR(passes(Node::PROCESS_MODE_PAUSABLE), 0, 0.02);
	EXPECT_NEAR(passes(Node::PROCESS_MODE_WHEN_PAUSED), 0.5, 0.02);
}
