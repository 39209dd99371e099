// The kinds that find nodes, count them, sort them into groups and ask where they stand.
#include "kind_stage.h"

#include "common/nodes.h"

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

using namespace stage;

namespace {

// Shortens two chores: putting a question to a condition and spelling out which nodes a variable
// holds. Both read the machine of the latest play, so named() must be called before that machine
// is deleted, while asked() deletes its own.
class FoundAndSortedTest : public KindStage {
protected:
	// These go into the change setting as plain numbers, from ADD as 0 to REMOVE_CHILDREN as 5, so
	// their order matters. A Group action without the setting counts, which is 2.
	enum Change { ADD, REMOVE, COUNT, LIST, ADD_CHILDREN, REMOVE_CHILDREN };

	// A condition can't be played alone, so it is put into a check that stores its answer in a
	// variable. The machine runs on p_target, which is therefore Self to the condition.
	bool asked(const char *p_condition, const Settings &p_settings, Node *p_target, const Settings &p_variables = {}) {
		const Ref<Resource> check =
				make("SCCheckAction", {{"condition", make(p_condition, p_settings)}, {"store_in", "answer"}});
		play(Array::make(check), p_variables, p_target);
		// Read before the machine goes, since the variable goes with it. Deleting the machine also
		// leaves the target without a leftover child when it is asked again.
		const bool yes = value("answer");
		memdelete(machine);
		return yes;
	}
	/// Names of what the variable holds: "Coin Crate".
	std::string named(const char *p_variable) {
		PackedStringArray names;
		const Variant held = value(p_variable);
		// A single value is wrapped in a list so that one loop serves both. An empty list
		// therefore gives an empty text, but an empty variable gives "nothing".
		for (const Variant &each : held.get_type() == Variant::ARRAY ? Array(held) : Array::make(held)) {
			const Node *node = live_node(each);
			names.push_back(node ? String(node->get_name()) : String("nothing"));
		}
		return String(" ").join(names).utf8().get_data();
	}
};

} // namespace

// ---- What the editor shows ----

TEST_F(FoundAndSortedTest, SayWhatTheyDo) {
	// Of this path only the last name, Hall, appears in the expected lines.
	const NodePath room("../Rooms/Hall");
	// The spaces around wall are kept in the summary, which is why the expected line has two of
	// them before the word and two after it.
	const Variant two = Array::make("enemy", " wall ");
	// Each row holds a kind, its settings and the line it should give. With two groups and one
	// event, the group without a partner gets a question mark.
	expect_summaries({
			{"SCFindChildAction", {{"store_in", "boss"}}, "boss = the node called (pick one)"},
			{"SCFindChildAction", {{"store_in", "boss"}, {"node_name", "Enemy*"}}, "boss = the node called Enemy*"},
			{"SCGetParentAction", {{"store_in", "owner"}}, "owner = the parent of Self"},
			{"SCGetChildrenAction", {}, "Get the children of Self (pick one)"},
			{"SCGetChildrenAction",
					{{"node_path", room}, {"store_in", "all"}, {"store_child_in", "one"}, {"index", -1},
							{"store_count_in", "left"}},
					"all = the children of Hall, one = child -1 of Hall, left = how many children Hall has"},
			{"SCGroupAction", {{"store_count_in", "left"}}, "left = how many in (pick one)"},
			{"SCGroupAction",
					{{"change", LIST}, {"group", "coin"}, {"store_list_in", "coins"}, {"only_under_path", room}},
					"coins = everyone in coin inside Hall"},
			{"SCGroupAction", {{"change", ADD}, {"group", "coin"}}, "Put in coin"},
			{"SCGroupAction", {{"change", REMOVE_CHILDREN}, {"group", "coin"}},
					"Take the children of Self out of coin"},
			{"SCGroupSwitchAction", {}, "Switch on the groups of Self: no groups yet"},
			{"SCGroupSwitchAction", {{"groups", two}, {"events", Array::make("HIT")}, {"otherwise_event", "MISSED"}},
					"Switch on the groups of Self: enemy → HIT,  wall  → ?, else → MISSED"},
			{"SCNodeCondition", {}, "Self still exists"},
			{"SCNodeCondition", {{"node_variable", "target"}, {"test", 2}}, "target is visible"},
			{"SCIsChildOfCondition", {}, "Self is under (pick one)"},
			{"SCIsChildOfCondition", {{"parent_path", room}, {"recursive", false}}, "Self is straight under Hall"},
	});
	// The names are the settings on show, in order. The index is absent while store_child_in is
	// empty, and a Group action swaps its boxes with the change: counting shows the count and the
	// empty event, listing shows the list, and the children changes show the node instead.
	expect_shown({
			{"SCGetChildrenAction", {}, "node_path store_in store_child_in store_count_in"},
			{"SCGroupAction", {}, "change group only_under_path store_count_in empty_event"},
			{"SCGroupAction", {{"change", LIST}}, "change group only_under_path store_list_in"},
			{"SCGroupAction", {{"change", ADD_CHILDREN}}, "change group node_path"},
			{"SCGroupSwitchAction", {}, "node_path groups events otherwise_event"},
			{"SCNodeCondition", {}, "node_path node_variable test"},
	});
	// Holds three faults at once: four groups against three events, a group of one space that
	// counts as empty, and a second "a" at index 2.
	const Ref<Resource> with_faults = make("SCGroupSwitchAction",
			{{"groups", Array::make("a", " ", "a", "b")}, {"events", Array::make("A", "B", "C")}});
	// The lists are compared as a whole, so the order counts too: first the lengths, then the
	// empty group, then the repeated one.
	EXPECT_EQ(with_faults->call("case_problems"),
			Variant(PackedStringArray({"it has 4 groups and 3 events, so give each group its event",
					"one of its groups is empty, so it never matches",
					"a is listed twice, so the second one is never reached"})));
}

TEST_F(FoundAndSortedTest, SayWhatTheyLack) {
	Node *shelf = add("Shelf");
	add("Book", shelf);
	shelf->add_to_group("wood");
	// Goes up from the machine to its node and from there to the root, where Shelf hangs. The path
	// in nobody goes up only one step and finds nothing there.
	const Variant there = NodePath("../../Shelf");
	const Variant nobody = NodePath("../Nobody");
	// A fourth entry in a row gives the variables to start with. Shelf has only Book, so index 1
	// is just past the end, and it is in wood, the second group, while the events stop after the
	// first.
	expect_complaints({
			{"SCFindChildAction", {{"node_name", " "}}, "Find Child on Machine has no name to look for"},
			{"SCGetParentAction", {}, "Get Parent on Machine has no variable to put the parent in."},
			{"SCGetParentAction", {{"store_in", "it"}, {"node_path", nobody}},
					"Get Parent on Machine: there is no node here to find the parent of."},
			{"SCGetParentAction", {{"store_in", "it"}},
					"Get Parent on Machine: it holds an int, and a parent is a Node", {{"it", 5}}},
			{"SCGetChildrenAction", {}, "Get Children on Machine has no variable to put anything in."},
			{"SCGetChildrenAction", {{"store_in", "it"}, {"node_path", nobody}},
					"Get Children on Machine: there is no node here to look under."},
			{"SCGetChildrenAction", {{"store_child_in", "it"}, {"node_path", there}, {"index", 1}},
					"Get Children on Machine: Shelf has 1 children, counted from 0, so there is no child 1. it is "
					"emptied."},
			{"SCGetChildrenAction", {{"store_count_in", "it"}},
					"Get Children on Machine: it holds a Vector2, and this is an int, so it was not changed.",
					{{"it", Vector2()}}},
			{"SCGroupAction", {}, "Group on Machine has no group named"},
			{"SCGroupAction", {{"group", "coin"}, {"change", ADD}, {"node_path", nobody}},
					"Group on Machine: there is no node here to put in coin."},
			{"SCGroupAction", {{"group", "coin"}, {"change", REMOVE_CHILDREN}, {"node_path", nobody}},
					"Group on Machine: there is no node here whose children to take out of coin."},
			{"SCGroupAction", {{"group", "coin"}, {"only_under_path", nobody}},
					"Group on Machine: the node named in Only Under was not found, so there is nowhere to count in"},
			{"SCGroupAction", {{"group", "coin"}, {"change", LIST}, {"only_under_path", nobody}},
					"Group on Machine: the node named in Only Under was not found, so there is nowhere to look"},
			{"SCGroupSwitchAction", {}, "Group Switch on Machine has no groups to look for"},
			{"SCGroupSwitchAction", {{"groups", Array::make("a")}, {"node_path", nobody}},
					"Group Switch on Machine: there is no node here to look at"},
			{"SCGroupSwitchAction",
					{{"groups", Array::make("a", "wood")}, {"events", Array::make("A")}, {"node_path", there}},
					"Group Switch on Machine: Shelf is in wood, which has no event beside it"},
	});
}

// ---- Find Child ----

TEST_F(FoundAndSortedTest, FindChildTakesTheFirstThatStays) {
	// Deep is added before Enemy2, so going down each branch in turn meets Enemy1 first, although
	// Enemy2 lies nearer to the top.
	Node *hall = add("Enemy Hall");
	Node *first = add("Enemy1", add("Deep", hall));
	add("Enemy2", hall);
	tree->set_current_scene(hall);
	enum { THE_WHOLE_SCENE, UNDER_SELF };
	// Plays one search on the hall and returns the name found together with the last event heard.
	// Both are read before the machine is deleted, and back() needs a search that sent something,
	// be it FOUND or MISSING.
	const auto find = [&](const char *p_name, int p_where = THE_WHOLE_SCENE) {
		play(Array::make(make("SCFindChildAction",
					 {{"node_name", p_name}, {"where", p_where}, {"store_in", "it"}, {"found_event", "FOUND"},
							 {"not_found_event", "MISSING"}})),
				{{"it", 5}}, hall);
		const std::string found = named("it") + " " + heard().back();
		memdelete(machine);
		return found;
	};
	// The spaces around the pattern don't count. Enemy Hall fits the pattern as well, yet Enemy1
	// is the answer: the scene itself is only found by its whole name.
	EXPECT_EQ(find(" Enemy* "), "Enemy1 FOUND");
	EXPECT_EQ(find("Enemy Hall"), "Enemy Hall FOUND") << "the scene itself, by its whole name";
	// Self is the hall here, and a search under Self leaves Self out.
	EXPECT_EQ(find("Enemy Hall", UNDER_SELF), "nothing MISSING");
	EXPECT_EQ(find("Boss"), "nothing MISSING");
	// Until the frame ends Enemy1 is still in the tree, so the search has to pass over nodes that
	// are queued for deletion and go on to Enemy2.
	first->queue_free();
	EXPECT_EQ(find("Enemy*", UNDER_SELF), "Enemy2 FOUND") << "the first one goes at the end of the frame";
	// Takes back what set_current_scene did above, so that the tree doesn't go on treating this
	// hall as its scene.
	tree->set_current_scene(nullptr);
}

// ---- Get Parent and Get Children ----

TEST_F(FoundAndSortedTest, GetParentSuitsTheVariable) {
	Node3D *hand = add<Node3D>("Hand");
	hand->set_position(Vector3(1, 2, 3));
	Node *sword = add<Node3D>("Sword", hand);
	// What the variable holds beforehand decides what is stored: the node itself, its position, or
	// nothing at all where neither suits.
	const auto parent_of = [&](Node *p_node, const Variant &p_before) {
		return after(
				"SCGetParentAction", {{"node_path", p_node->get_path()}, {"store_in", "it"}}, {{"it", p_before}}, "it");
	};
	expect_same(parent_of(sword, Variant()), hand, "an empty variable");
	expect_same(parent_of(sword, make("SCMachineEvent")), hand, "one with any object");
	expect_same(parent_of(sword, Vector3()), Vector3(1, 2, 3), "one for places");
	// An int variable draws a warning when there is a parent that can't be put in it. The root has
	// none, so the 5 stays and nobody is warned, as the last line checks.
	expect_same(parent_of(root, 5), 5, "nothing is no number");
	// The variable starts with the sword, so the missing parent must have emptied it.
	EXPECT_FALSE(live_node(parent_of(root, sword))) << "the root has no parent";
	EXPECT_TRUE(warnings.empty());
}

TEST_F(FoundAndSortedTest, GetChildrenCountsWhoIsLeft) {
	Node *wave = add("Wave");
	for (const char *name : {"Ann", "Bob", "Cid"}) {
		add(name, wave);
	}
	// The resource is kept at hand because its index is changed further down while the machine is
	// running.
	const Ref<Resource> look = make("SCGetChildrenAction",
			{{"store_in", "all"}, {"store_child_in", "last"}, {"index", -1}, {"store_count_in", "left"},
					{"run_mode", EVERY_FRAME}});
	// The machine is itself a child of Wave, so Wave has four children and three must be reported.
	// The count starts as 0.0 to show that it is stored as a float, 3.0, and not as an int.
	play(Array::make(look), {{"all", Array()}, {"last", Variant()}, {"left", 0.0}}, wave);
	EXPECT_EQ(named("all"), "Ann Bob Cid") << "the machine isn't one of them";
	EXPECT_EQ(named("last"), "Cid");
	expect_same(value("left"), 3.0, "as the variable has it");

	// The last enemy's death asks for the count while it is still there.
	wave->get_node_or_null(NodePath("Cid"))->queue_free();
	idle();
	EXPECT_EQ(named("all"), "Ann Bob");
	EXPECT_EQ(named("last"), "Bob");
	// Ann and Bob are left, at 0 and 1, so there is no child 2. The variable is emptied instead of
	// keeping Bob, and the one warning of the test comes from here.
	look->set("index", 2);
	idle();
	EXPECT_EQ(value("last"), Variant());
	EXPECT_EQ(warnings.size(), 1u);
}

// ---- Group ----

TEST_F(FoundAndSortedTest, GroupPutsInAndTakesOut) {
	Node *room = add("Room");
	Node *lamp = add("Lamp", room);
	Node *post = add("Post", room);
	// Plays one change and reports whether room, lamp and post are in the group, in that order.
	// Reaching Done shows that the action finished although it was told to run every frame.
	const auto group = [&](Change p_change) {
		play_states(Array::make(state("Sorting",
										Array::make(make("SCGroupAction",
												{{"change", p_change}, {"group", "lit"}, {"run_mode", EVERY_FRAME}})),
										Array::make(transition("FINISHED", "Done"))),
							state("Done", Array())),
				{}, room);
		EXPECT_EQ(machine->get("current_state").stringify(), "Done") << "the run mode means nothing here";
		// The machine hangs under the room next to the lamp and the post, so the changes to the
		// children have to leave it out.
		EXPECT_FALSE(machine->is_in_group("lit"));
		memdelete(machine);
		return std::vector<bool>{room->is_in_group("lit"), lamp->is_in_group("lit"), post->is_in_group("lit")};
	};
	using In = std::vector<bool>;
	// Each line starts from the groups that the line before left behind, so their order matters.
	// Adding the children keeps the room in, removing the room keeps the children in, and the last
	// change clears both children.
	EXPECT_EQ(group(REMOVE), (In{false, false, false}));
	EXPECT_EQ(group(ADD), (In{true, false, false}));
	EXPECT_EQ(group(ADD_CHILDREN), (In{true, true, true}));
	EXPECT_EQ(group(REMOVE), (In{false, true, true}));
	EXPECT_EQ(group(REMOVE_CHILDREN), (In{false, false, false}));
	EXPECT_TRUE(warnings.empty());
}

TEST_F(FoundAndSortedTest, GroupCountsAndListsWhoIsLeft) {
	Node *room = add("Room");
	// Four members: the room, two inside it and Cid outside, so that counting everywhere and
	// counting inside the room give different results.
	Node *members[] = {room, add("Ann", room), add("Bob", room), add("Cid")};
	for (Node *each : members) {
		each->add_to_group("enemy");
	}
	const Variant inside = room->get_path();
	const Ref<Resource> count = make("SCGroupAction",
			{{"group", "enemy"}, {"only_under_path", inside}, {"store_count_in", "left"}, {"empty_event", "CLEARED"},
					{"run_mode", EVERY_FRAME}});
	const auto list = [](const char *p_into, const Variant &p_inside) {
		return make("SCGroupAction",
				{{"change", LIST}, {"group", "enemy"}, {"only_under_path", p_inside}, {"store_list_in", p_into}});
	};
	// Ann is still in the tree and in the group when the actions run, but must no longer be
	// counted. That leaves Bob inside the room and three members in all.
	members[1]->queue_free();
	play(Array::make(count, list("all", NodePath()), list("inside", inside)),
			{{"left", 0}, {"all", Array()}, {"inside", Array()}});
	expect_same(value("left"), 1, "the room isn't inside itself");
	EXPECT_EQ(named("all"), "Room Bob Cid");
	EXPECT_EQ(named("inside"), "Bob");
	// Reading the events also clears them, so the comparison below sees only what comes after Bob
	// has left the group.
	heard();
	members[2]->remove_from_group("enemy");
	// The count is 0 in both frames and the event is sent in each of them, unlike Group Switch,
	// which keeps quiet while its answer stays the same.
	idle();
	idle();
	EXPECT_EQ(heard(), (Words{"CLEARED", "CLEARED"}));
}

// ---- Group Switch ----

TEST_F(FoundAndSortedTest, GroupSwitchSendsTheFirstGroupsEvent) {
	Node *self = add("Self");
	self->add_to_group("wall");
	self->add_to_group("enemy");
	// Self joined wall first, but the order of this list decides, so HIT_ENEMY wins. The empty
	// name matches nothing and only takes up the place beside A, and the spaces around enemy are
	// dropped.
	const Ref<Resource> choose = make("SCGroupSwitchAction",
			{{"groups", Array::make("", " enemy ", "wall")}, {"events", Array::make("A", "HIT_ENEMY", "HIT_WALL")},
					{"otherwise_event", "MISSED"}, {"run_mode", EVERY_FRAME}});
	play(Array::make(choose), {}, self);
	idle();
	EXPECT_EQ(heard(), Words{"HIT_ENEMY"}) << "not again while it stays";
	// Without enemy the next match is wall, and without wall none is left, so two frames give
	// HIT_WALL and then MISSED.
	self->remove_from_group("enemy");
	idle();
	self->remove_from_group("wall");
	idle();
	EXPECT_EQ(heard(), (Words{"HIT_WALL", "MISSED"}));
	// The answer is still MISSED, so only this setting lets the event be sent once more.
	choose->set("only_when_it_changes", false);
	idle();
	EXPECT_EQ(heard(), Words{"MISSED"});
	// A path to a missing node counts as no match, so the event for everything else is still sent,
	// along with a single warning.
	choose->set("node_path", NodePath("../Nobody"));
	idle();
	EXPECT_EQ(heard(), Words{"MISSED"});
	EXPECT_EQ(warnings.size(), 1u);

	// Nothing was hit yet.
	Dictionary from_variables;
	// Maps a setting to the variable that fills it. The variable is empty, which counts as no
	// match but isn't an error: the number of warnings stays at 1.
	from_variables["node_path"] = "hit";
	choose->set("from_variables", from_variables);
	play(Array::make(choose), {{"hit", Variant()}}, self);
	EXPECT_EQ(heard(), Words{"MISSED"});
	EXPECT_EQ(warnings.size(), 1u);
}

// ---- The conditions ----

TEST_F(FoundAndSortedTest, NodeAsksAboutTheNodeInAVariable) {
	// These are the numbers of the test setting. IS_VISIBLE is the 2 that other tests write out.
	enum { EXISTS, IN_GROUP, IS_VISIBLE };
	Node *self = add("Self");
	self->add_to_group("hero");
	Node *enemy = add("Enemy");
	// The group is filled in for each question but only matters to IN_GROUP: the enemy isn't a
	// hero and still exists.
	const auto asks = [&](int p_test, const Variant &p_held) {
		return asked("SCNodeCondition", {{"node_variable", "it"}, {"test", p_test}, {"group", "hero"}}, self,
				{{"it", p_held}});
	};
	EXPECT_TRUE(asks(EXISTS, enemy));
	EXPECT_FALSE(asks(IN_GROUP, enemy));
	EXPECT_TRUE(asks(IN_GROUP, self));
	EXPECT_FALSE(asks(EXISTS, 5));
	EXPECT_FALSE(asks(EXISTS, Variant())) << "the variable decides, not Self";
	play(Array::make(make("SCCheckAction",
				 {{"condition", make("SCNodeCondition", {{"node_variable", "it"}})}, {"store_in", "answer"},
						 {"run_mode", EVERY_FRAME}})),
			{{"it", enemy}}, self);
	// Deleted at once while the variable still refers to it. The next frame must answer no,
	// without a warning and without touching the freed node.
	memdelete(enemy);
	idle();
	EXPECT_EQ(value("answer"), Variant(false));
	EXPECT_TRUE(warnings.empty());
}

TEST_F(FoundAndSortedTest, NodeSeesWhatIsHidden) {
	CanvasLayer *menu = add<CanvasLayer>("Menu");
	Node2D *item = add<Node2D>("Item", menu);
	Node3D *house = add<Node3D>("House");
	Node3D *lamp = add<Node3D>("Lamp", house);
	// With no variable named, the question is about Self, the node that the machine runs on.
	const auto is_visible = [this](Node *p_node) { return asked("SCNodeCondition", {{"test", 2}}, p_node); };
	// Plain is a bare Node, which can't be hidden, and so counts as visible.
	for (Node *each : {(Node *)menu, (Node *)item, (Node *)lamp, add("Plain")}) {
		EXPECT_TRUE(is_visible(each)) << String(each->get_name()).utf8().get_data();
	}
	// Only the two parents are hidden. Item and Lamp keep their own visible setting, so the answer
	// must take account of what is above them.
	menu->hide();
	house->hide();
	for (Node *each : {(Node *)menu, (Node *)item, (Node *)lamp}) {
		EXPECT_FALSE(is_visible(each)) << String(each->get_name()).utf8().get_data();
	}
}

TEST_F(FoundAndSortedTest, IsChildOfCountsSteps) {
	Node *lift = add("Lift");
	Node *crate = add("Crate", lift);
	Node *coin = add("Coin", crate);
	// With p_recursive off only the direct parent counts: the coin is two steps below the lift, so
	// it is under it only when steps are allowed. A node is not under itself.
	const auto is_under = [&](Node *p_node, Node *p_parent, bool p_recursive) {
		return asked(
				"SCIsChildOfCondition", {{"parent_path", p_parent->get_path()}, {"recursive", p_recursive}}, p_node);
	};
	EXPECT_TRUE(is_under(coin, lift, true));
	EXPECT_FALSE(is_under(coin, lift, false));
	EXPECT_TRUE(is_under(coin, crate, false));
	EXPECT_FALSE(is_under(lift, lift, true));
	EXPECT_TRUE(warnings.empty());

	const Variant nobody = NodePath("/root/Nobody");
	// Each row gives exactly one complaint, so the order of the checks shows: a parent that isn't
	// picked comes before a missing node, and a missing node before a missing parent.
	const std::pair<Settings, const char *> wrong[] = {{{{"node_path", nobody}}, "has no Parent picked"},
			{{{"node_path", nobody}, {"parent_path", nobody}}, "Node points at nothing"},
			{{{"parent_path", nobody}}, "Parent points at nothing"}};
	for (const auto &[settings, complaint] : wrong) {
		warnings.clear();
		EXPECT_FALSE(asked("SCIsChildOfCondition", settings, coin));
		// Stops the test here if there is no warning, since the next line reads the first one.
		ASSERT_EQ(warnings.size(), 1u);
		EXPECT_NE(warnings[0].find(complaint), std::string::npos) << warnings[0];
	}
}

// ---- Code that does anything ----

TEST_F(FoundAndSortedTest, TheEventMayFreeEverything) {
	for (const char *kind : {"SCGroupAction", "SCFindChildAction", "SCGroupSwitchAction"}) {
		Node *room = add("Room");
		const Ref<Resource> action = make(kind, {{"run_mode", EVERY_FRAME}});
		// The three kinds use different settings, and all of them are set on each kind. Godot's
		// set() passes over names that an object doesn't have.
		for (const char *event : {"empty_event", "not_found_event", "otherwise_event"}) {
			action->set(event, "GO");
		}
		action->set("group", "nobody");
		action->set("node_name", "Nobody");
		action->set("groups", Array::make("nobody"));
		// A second action stands behind the first, so the state still has work to do when the
		// event takes the room away.
		const Ref<Resource> looking = state("Looking", Array::make(action, make("SCWaitAction")));
		new_machine({{"states", Array::make(looking)}, {"initial_state", looking}});
		// Connected before the machine enters the tree, so that even an event sent on entering is
		// caught. One shot, because a second call would use a room that is already out of the tree
		// or freed.
		machine->connect("event_sent", doing([&] {
			// Nobody can free a machine while it tells of an event, but take it out of the game.
			root->remove_child(room);
			room->queue_free();
		}),
				Object::CONNECT_ONE_SHOT);
		// The pointer is no use once the room is freed, but the id can still be looked up and then
		// gives null.
		const uint64_t id = room->get_instance_id();
		room->add_child(machine);
		run(0.05);
		EXPECT_FALSE(ObjectDB::get_instance(id)) << kind;
	}
}
