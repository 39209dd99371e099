// Items that go in and out of inventories, are counted, moved, sorted, dropped and found again, and numbers changed for a time.
#include "items_stage.h"
#include "packing.h"

#include <godot_cpp/classes/box_shape3d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>
#include <godot_cpp/classes/node3d.hpp>

#include <set>

using namespace stage;

// Tests the actions that handle inventories, loot and timed stat changes, by playing them on real
// nodes and reading back what came of it. SetUp gives a test two items, a hero with a two-slot
// pack and a chest with one slot. A test makes actions by kind name with a list of settings and
// plays them in a machine, most often on the hero. It then checks the events heard, the machine's
// variables, the stacks held or the loot lying under the root. `machine` and `warnings` are shared
// with the stage, so a test that plays several times reads its values before it deletes or
// replaces the machine.
class CarriedItemsTest : public ItemsStage<KindStage> {
protected:
	static constexpr const char *ADD = "SCAddItemAction", *REMOVE = "SCRemoveItemAction", *COUNT = "SCCountItemAction",
								*MOVE = "SCMoveItemAction", *SORT = "SCSortInventoryAction", *DROP = "SCDropItemAction",
								*LOOT = "SCDropLootAction", *STAT = "SCModifyStatAction",
								*HAS = "SCInventoryHasCondition";
	Ref<Resource> arrow, bread;
	Node2D *hero = nullptr;
	Node *pack = nullptr, *chest = nullptr;

	void SetUp() override {
		ItemsStage::SetUp();
		arrow = item("Arrow", {{"stack_size", 10}});
		bread = item("Bread");
		hero = add<Node2D>("Hero");
		// With arrows in stacks of 10, two slots cap the pack at 20 arrows, and the chest's one
		// slot caps it at 10. Many of the numbers expected below follow from these limits.
		pack = inventory("Pack", hero, {{"slots", 2}});
		chest = inventory("Chest", root, {{"slots", 1}});
	}
	void TearDown() override {
		// The fixture lets go of its own references before the base class tears down the stage.
		arrow.unref();
		bread.unref();
		ItemsStage::TearDown();
	}
	/// What the action sends, played on the hero.
	Words sent(const char *p_kind, const Settings &p_settings, const Settings &p_variables = {}) {
		play(Array::make(make(p_kind, p_settings)), p_variables, hero);
		return heard();
	}
	static Ref<PackedScene> pickup(const Settings &p_settings = {}) {
		// The settings go to the inventory inside the scene, so a test can limit the pickup's
		// slots or have some already taken.
		Node2D *top = memnew(Node2D);
		top->set_name("Pickup");
		inventory("Inside", top, p_settings);
		return packed(top);
	}
	// The place is the middle of the box, which reaches half its size to each side: a height of 1
	// at y -0.5 puts the top at 0.
	Node3D *block(const Vector3 &p_place, const Vector3 &p_size) {
		StaticBody3D *body = add<StaticBody3D>("Block");
		CollisionShape3D *shape = memnew(CollisionShape3D);
		Ref<BoxShape3D> box;
		box.instantiate();
		box->set_size(p_size);
		shape->set_shape(box);
		body->add_child(shape);
		body->set_position(p_place);
		return body;
	}
	std::vector<Node *> loot() {
		std::vector<Node *> all;
		for (const Variant &child : Array(root->get_children())) {
			// Loot is known by having a `gold_variable` property, since asking another node for it
			// gives null. Only direct children of the root are looked at, in tree order, so
			// `front()` is the first still lying there.
			if (child.get("gold_variable").get_type() != Variant::NIL) {
				all.push_back(Object::cast_to<Node>(child));
			}
		}
		return all;
	}
};

TEST_F(CarriedItemsTest, SayWhatTheyDo) {
	// Each row is a kind, its settings and the sentence expected. Some rows fix how odd numbers
	// read: a count of 0 is told as "every" when moving or dropping, a chance of 37.9 as 37%, and
	// an `at_least` of -3 as 1.
	expect_summaries({{ADD, {}, "Put 1 nothing in the inventory"},
			{ADD, {{"item", bread}, {"how_many_variable", "loaves"}, {"bag_path", NodePath("../Chest")}},
					"Put loaves Bread in Chest"},
			{REMOVE, {{"item_variable", "key"}, {"how_many", 3}}, "Take 3 key out of the inventory"},
			{COUNT, {{"item", arrow}}, "Count the Arrow in the inventory into how many"},
			{COUNT, {{"counts", 1}}, "Count the slots the inventory has in use into how many"},
			{COUNT, {{"counts", 2}, {"store_in", "room"}}, "Count the slots the inventory has free into room"},
			{MOVE, {}, "Move everything to the other inventory"},
			{MOVE, {{"item", bread}, {"how_many", 0}, {"to_path", NodePath("../Chest")}}, "Move every Bread to Chest"},
			{SORT, {{"order", 2}}, "Order the inventory with the rarest first"},
			{SORT, {{"order", 1}}, "Order the inventory by what things are"}, {DROP, {}, "Drop 1 nothing"},
			{DROP, {{"item", arrow}, {"how_many", 0}}, "Drop every Arrow"}, {LOOT, {}, "Drop what it carries"},
			{LOOT, {{"drops_what_it_carries", false}}, "Drop nothing yet"},
			{LOOT, {{"items", Array::make(arrow, bread)}, {"item_chance", 37.9}, {"gold_least", 5}, {"gold_most", 20}},
					"Drop 37% an item from 2 and 5 to 20 gold and what it carries"},
			{STAT, {{"variable_name", "speed"}, {"amount", -2}, {"source", "mud"}, {"for_seconds", 3}},
					"speed - 2 (mud) for 3 s"},
			{STAT, {{"variable_name", "speed"}, {"change", 1}, {"amount", 1.5}}, "speed × 1.5"},
			{STAT, {{"change", 2}}, "Take away the unnamed change from (pick one)"},
			{HAS, {{"at_least", -3}}, "The inventory has 1 nothing"}, {HAS, {{"test", 1}}, "The inventory is full"},
			{HAS, {{"test", 2}, {"bag_path", NodePath("../Chest")}}, "Chest is empty"}});
	// Settings that have no bearing on the choice made stay hidden. Counting slots needs no item,
	// and taking a change away needs neither amount nor time.
	expect_shown({{COUNT, {{"counts", 1}}, "bag_path counts store_in"},
			{MOVE, {}, "from_path to_path item item_variable store_moved_in moved_event no_room_event"},
			{STAT, {{"change", 2}}, "variable_name change source"}, {HAS, {{"test", 1}}, "bag_path test"}});
}

// The rows also fix which fault is told first. Adding with a count of 0 and no bag complains of
// the count, with a usable count it complains of the missing Inventory, and only with a bag in
// place does it ask for the item. A count of 0.7 from a variable is cut to 0, and a Source of one
// blank counts as none.
TEST_F(CarriedItemsTest, SayWhatIsMissing) {
	// The first path names the hero, not the pack below it, while the second names the chest's
	// Inventory itself. Both have to work as a bag.
	const NodePath bag("../../Hero"), elsewhere("../../Chest");
	const Ref<PackedScene> bare = packed(memnew(Node2D));
	// The path gives the scene a file name for the warning to quote.
	bare->set_path("res://bare.tscn");
	expect_complaints({{ADD, {{"how_many", 0}}, "Add Item on Machine: how many is 0, so"},
			{ADD, {{"how_many_variable", "few"}}, "Add Item on Machine: how many is 0 (from few), so", {{"few", 0.7}}},
			{ADD, {},
					"Add Item on Machine: there is no Inventory to put anything in. Add an Inventory node under Self"},
			{ADD, {{"bag_path", bag}}, "Add Item on Machine: no item is picked, so"},
			{REMOVE, {}, "Remove Item on Machine: there is no Inventory to take"},
			{REMOVE, {{"bag_path", bag}, {"item_variable", "key"}},
					"Remove Item on Machine: key holds no item, so there is nothing to take out.",
					{{"key", Variant()}}},
			{COUNT, {}, "Count Item on Machine: there is no Inventory to count in."},
			{COUNT, {{"bag_path", bag}}, "Count Item on Machine: no item is picked, so there is nothing to count."},
			{MOVE, {}, "Move Item on Machine: it needs an Inventory at both ends, and From is missing."},
			{MOVE, {{"from_path", bag}},
					"Move Item on Machine: it needs an Inventory at both ends, and To is missing."},
			{MOVE, {{"from_path", bag}, {"to_path", elsewhere}, {"item_variable", "key"}},
					"Move Item on Machine: key holds no item, so nothing is moved.", {{"key", Variant()}}},
			{SORT, {}, "Sort Inventory on Machine: there is no Inventory to put in order."},
			{DROP, {}, "Drop Item on Machine: there is no Inventory to take anything out of."},
			{DROP, {{"bag_path", bag}}, "Drop Item on Machine: no item is picked, so there is nothing to put down."},
			{DROP, {{"bag_path", bag}, {"item", bread}},
					"Drop Item on Machine: no Pickup Scene is set, so there is "
					"nowhere for Bread to go."},
			{LOOT, {}, "Drop Loot on Machine drops loot onto the floor where "},
			{STAT, {}, "Modify Stat on Machine has no stat picked"},
			{STAT, {{"variable_name", "speed"}, {"source", " "}}, "Modify Stat on Machine has no Source",
					{{"speed", 1}}}});
	pack->call("add", bread, 1);
	expect_complaints({{DROP, {{"bag_path", bag}, {"item", bread}, {"pickup_scene", bare}},
			"Drop Item on Machine: bare.tscn has no Inventory on it"}});
	// The drop failed for want of an Inventory in the pickup, so the bread has to be in the pack
	// still.
	EXPECT_EQ(held_by(pack), "1 Bread");
}

TEST_F(CarriedItemsTest, GoInAndOutWholeOrSaySo) {
	const Settings events = {{"item", arrow}, {"added_event", "in"}, {"no_room_event", "full"},
			{"removed_event", "out"}, {"not_enough_event", "short"}};
	// One list of events serves both kinds: a setting is passed on only if a fresh action of that
	// kind answers for it. The item is let through by name, because an item not yet picked can
	// read as null just like a setting that does not exist.
	const auto with = [&](const char *p_kind, int p_how_many) {
		Settings settings;
		const Ref<Resource> kind = make(p_kind);
		for (const auto &[name, value] : events) {
			if (kind->get(name).get_type() != Variant::NIL || StringName(name) == StringName("item")) {
				settings.push_back({name, value});
			}
		}
		settings.push_back({"how_many", p_how_many});
		return sent(p_kind, settings);
	};
	EXPECT_EQ(with(ADD, 12), Words{"in"});
	// Adding is done as far as there is room. The first 12 leave space for 8, so the second 12
	// fill the pack to 20 and still report "full".
	EXPECT_EQ(with(ADD, 12), Words{"full"});
	EXPECT_EQ(held_by(pack), "10 Arrow, 10 Arrow");
	// Removing is whole or not at all. 21 of 20 takes nothing, which shows in the next step: 20
	// less 15 leaves 5.
	EXPECT_EQ(with(REMOVE, 21), Words{"short"});
	EXPECT_EQ(with(REMOVE, 15), Words{"out"});
	EXPECT_EQ(held_by(pack), "5 Arrow");
}

TEST_F(CarriedItemsTest, AreCounted) {
	pack->call("add", arrow, 12);
	// No count gives -5, so a count that is never stored cannot pass for a right one.
	const Settings variables = {{"how many", -5}};
	EXPECT_EQ(after(COUNT, {{"item", arrow}, {"bag_path", NodePath("../Hero")}}, variables, "how many"), Variant(12));
	EXPECT_EQ(after(COUNT, {{"counts", 1}, {"bag_path", NodePath("../Hero")}}, variables, "how many"), Variant(2));
	EXPECT_EQ(after(COUNT, {{"counts", 2}, {"bag_path", NodePath("../Hero")}}, variables, "how many"), Variant(0));
	// `put_back` takes things in even when the slots are used up. The pack then has more stacks
	// than slots, and the free slots must read 0, not a number below it.
	pack->call("put_back", bread, 1);
	EXPECT_EQ(after(COUNT, {{"counts", 2}, {"bag_path", NodePath("../Hero")}}, variables, "how many"), Variant(0));
	// With `slots` at 0 there is no limit, which the count of free slots tells as -1.
	pack->set("slots", 0);
	EXPECT_EQ(after(COUNT, {{"counts", 2}, {"bag_path", NodePath("../Hero")}}, variables, "how many"), Variant(-1));
}

TEST_F(CarriedItemsTest, MoveAsFarAsThereIsRoom) {
	// Adds the target and events shared by the moves, then answers with the first event heard and
	// the number stored, such as "some 7". It needs at least one event, as it reads `words[0]`
	// unchecked. The variable starts at -1 to show up a move that stores nothing.
	const auto move = [&](Settings p_settings) {
		for (const auto &[name, value] : Settings{{"to_path", NodePath("../../Chest")}, {"store_moved_in", "moved"},
					 {"moved_event", "all"}, {"no_room_event", "some"}}) {
			p_settings.push_back({name, value});
		}
		const Words words = sent(MOVE, p_settings, {{"moved", -1}});
		return words[0] + " " + value("moved").stringify().utf8().get_data();
	};
	pack->call("add", arrow, 15);
	EXPECT_EQ(move({{"item", arrow}, {"how_many", 3}}), "all 3");
	// A count of 0 asks for every arrow. After the first 3, the pack has 12 and the chest room for
	// 7, so 7 go over and 5 stay behind.
	EXPECT_EQ(move({{"item", arrow}, {"how_many", 0}}), "some 7");
	EXPECT_EQ(held_by(chest), "10 Arrow");
	EXPECT_EQ(move({{"item", bread}, {"how_many", 0}}), "some 0");
	chest->set("slots", 5);
	pack->call("put_back", bread, 2);
	pack->call("put_back", arrow, 20);
	// With no item picked, everything goes: the 5 arrows left, 2 loaves and 20 more arrows make
	// 27. The 35 arrows in the chest then need four slots and the bread one, which just fills its
	// five.
	EXPECT_EQ(move({}), "all 27");
	// Moving everything out of an empty pack counts as done, while asking for bread that is not
	// there was told as "some 0" above.
	EXPECT_EQ(move({}), "all 0");
	// Here the chest is both ends of the move, so nothing may change places or be counted twice.
	EXPECT_EQ(move({{"from_path", NodePath("../../Chest")}}), "some 0");
	EXPECT_EQ(chest->call("count", arrow), Variant(35));
}

TEST_F(CarriedItemsTest, AreAskedAbout) {
	pack->call("add", arrow, 3);
	// A condition cannot be played alone, so a check action asks it and stores the answer. The
	// variable starts as the number 5, which equals neither true nor false, and is read before the
	// machine that holds it is deleted.
	const auto answer = [&](const Settings &p_settings, const Settings &p_variables = {}) {
		Settings variables = p_variables;
		variables.push_back({"answer", 5});
		play(Array::make(make("SCCheckAction", {{"condition", make(HAS, p_settings)}, {"store_in", "answer"}})),
				variables, hero);
		const Variant answer = value("answer");
		memdelete(machine);
		return answer;
	};
	EXPECT_EQ(answer({{"item", arrow}, {"at_least", 3}}), Variant(true));
	EXPECT_EQ(answer({{"item", arrow}, {"at_least", 4}}), Variant(false));
	// An `at_least` of 0 is treated as 1. Otherwise the hero would be said to have bread without a
	// single loaf.
	EXPECT_EQ(answer({{"item", bread}, {"at_least", 0}}), Variant(false));
	EXPECT_EQ(answer({{"test", 1}}), Variant(false));
	EXPECT_EQ(answer({{"test", 2}}), Variant(false));
	EXPECT_EQ(answer({{"item_variable", "wanted"}}, {{"wanted", arrow}}), Variant(true));
	// A plain no is not worth a warning. Only the two questions below that cannot be asked
	// properly, for want of an item or of an Inventory, add one each.
	EXPECT_TRUE(warnings.empty());
	EXPECT_EQ(answer({{"item_variable", "wanted"}}, {{"wanted", 5}}), Variant(false));
	EXPECT_EQ(answer({{"bag_path", NodePath("..")}, {"item", arrow}}), Variant(true));
	EXPECT_EQ(answer({{"bag_path", NodePath("Nobody")}}), Variant(false));
	EXPECT_EQ(warnings,
			Words({"Inventory Has on Machine: wanted holds no item, so the answer is no.",
					"Inventory Has on Machine: there is no Inventory to ask about, so the answer is no. Add an "
					"Inventory "
					"node under Nobody, or point Bag at one."}));
}

// ---- Dropped ----

TEST_F(CarriedItemsTest, DropInAPickupThatKeepsTheirNumber) {
	hero->set_position(Vector2(100, 50));
	pack->call("add", arrow, 17);
	// The third entry has to stay the pickup scene, because later steps replace it as
	// `settings[2]`.
	Settings settings = {{"item", arrow}, {"how_many", 0}, {"pickup_scene", pickup()}, {"offset", Vector3(0, -16, 0)},
			{"store_pickup_in", "pickup"}, {"dropped_event", "down"}, {"cannot_event", "no"}};
	EXPECT_EQ(sent(DROP, settings, {{"pickup", Variant()}}), Words{"down: Arrow"});
	const Node2D *dropped = Object::cast_to<Node2D>(value("pickup").operator Object *());
	ASSERT_NE(dropped, nullptr);
	// In 2D the offset's x and y are used: (100, 50) with (0, -16) added gives (100, 34).
	EXPECT_EQ(dropped->get_global_position(), Vector2(100, 34));
	EXPECT_EQ(held_by(dropped->get_node<Node>("Inside")), "10 Arrow, 7 Arrow");
	EXPECT_EQ(pack->call("stacks"), Variant(0));
	EXPECT_EQ(sent(DROP, settings), Words{"no"});

	// What the pickup has no room for stays where it was.
	pack->call("add", arrow, 17);
	// One slot takes 10 of the 17 arrows. The 7 others remain in the pack, and the drop still
	// counts as done.
	settings[2].second = pickup({{"slots", 1}});
	EXPECT_EQ(sent(DROP, settings, {{"pickup", Variant()}}), Words{"down: Arrow"});
	EXPECT_EQ(held_by(pack), "7 Arrow");
	// Now bread has the pickup's only slot, so not one arrow fits. That is told as a failure and
	// the pack keeps its 7.
	settings[2].second = pickup({{"slots", 1}, {"starts_with", list({stack(bread, 1)})}});
	EXPECT_EQ(sent(DROP, settings), Words{"no"});
	EXPECT_EQ(held_by(pack), "7 Arrow");
}

// While a scene starts it takes no children.
TEST_F(CarriedItemsTest, DropIntoASceneThatIsStillBusy) {
	Node2D *scene = memnew(Node2D);
	scene->set_position(Vector2(1000, 0));
	Node2D *enemy = memnew(Node2D);
	enemy->set_position(Vector2(5, 5));
	scene->add_child(enemy);
	inventory("Pack", enemy, {{"starts_with", list({stack(bread, 3), stack(arrow, 2)})}});
	// The machine is set up before the scene joins the tree, so that its actions run while the
	// scene is still being added. Playing it after `add_child` would miss the case under test.
	play(Array::make(make(DROP, {{"item", bread}, {"pickup_scene", pickup()}}), make(LOOT)), {}, enemy);
	root->add_child(scene);
	run(0.05);
	const Array pickups = scene->find_children("Pickup", "", true, false);
	ASSERT_EQ(pickups.size(), 1);
	// The scene stands at 1000 and the enemy at 5 within it, so the pickup belongs at 1005 in the
	// world, even though it could not be added at once.
	EXPECT_EQ(Object::cast_to<Node2D>(pickups[0])->get_global_position(), Vector2(1005, 5));
	// Beside the enemy lie two kinds of things.
	ASSERT_EQ(scene->get_child_count(), 3);
	EXPECT_NEAR(Object::cast_to<Node2D>(scene->get_child(2))->get_global_position().x, 1005, 56);
}

TEST_F(CarriedItemsTest, DropOnceWhateverHearsOfIt) {
	pack->call("add", arrow, 12);
	// A second drop while the first is told of, and something new in the pack.
	const Ref<Resource> action = make(LOOT, {{"dropped_event", "dropped"}});
	// The first drop's event leads straight into the second state, which adds bread and plays the
	// very same action again. The first drop may still be at work then, with 12 arrows lying in
	// two stacks, and must not put down again what the second took.
	play_states(Array::make(state("Beaten", Array::make(action), Array::make(transition("dropped", "Again"))),
						state("Again", Array::make(make(ADD, {{"item", bread}}), action))),
			{}, hero);
	// The count of loaves starts with those still in the pack. Whether the second drop lets the
	// bread fall is left open, as long as there is exactly one loaf in the end.
	int64_t arrows = 0, loaves = pack->call("count", bread);
	for (const Node *each : loot()) {
		(each->get("item") == Variant(arrow) ? arrows : loaves) += (int64_t)each->get("how_many");
	}
	EXPECT_EQ(arrows, 12);
	EXPECT_EQ(loaves, 1);
	EXPECT_EQ(pack->call("count", arrow), Variant(0));
}

TEST_F(CarriedItemsTest, DropByChanceWithNumbersOfTheirOwn) {
	const Ref<Resource> shared = change_of("damage", 5);
	shared->set_path("res://stronger.tres");
	const Ref<Resource> sword = item("Sword", {{"damage", 10}, {"changes", list({shared, change_of("speed", 1.5)})}});
	sword->set_path("res://sword.tres");
	const Ref<Resource> action = make(LOOT, {{"items", Array::make(sword)}, {"item_chance", 100}, {"varies_by", 20}});
	std::set<double> damages;
	// Each round drops one sword, and the loot stays under the root when its machine is deleted.
	// With 200 finds, it is next to certain that each of the five possible damages turns up.
	for (int i = 0; i < 200; i++) {
		play(Array::make(action), {}, hero);
		memdelete(machine);
	}
	for (const Node *each : loot()) {
		Variant found = each->get("item");
		damages.insert(found.get("damage"));
		const Array changes = found.get("changes");
		// The finds vary by up to 20 percent: 5 may become 4 to 6, and 1.5 may become 1.2 to 1.8.
		EXPECT_NEAR((double)changes[0].get("amount"), 5, 1);
		EXPECT_NEAR((double)changes[1].get("amount"), 1.5, 0.3);
		const Vector2 offset = each->get("position");
		EXPECT_LE(std::abs(offset.x), 56);
		EXPECT_LE(std::abs(offset.y), 28);
	}
	// A damage of 10 may land between 8 and 12, and only on whole numbers. The sword and the
	// change it shares with others must keep their own numbers, or each drop would alter the next.
	EXPECT_EQ(damages, (std::set<double>{8, 9, 10, 11, 12}));
	EXPECT_EQ(sword->get("damage"), Variant(10.0));
	EXPECT_EQ(shared->get("amount"), Variant(5.0));

	// A script keeps the numbers of a find and makes the same find again.
	Variant found = loot().front()->get("item");
	// `numbers_of` takes down what is special about a find, and `with_numbers` applies it to the
	// plain sword. An equal key means that the two count as the same item, and the shared change
	// must come through this unaltered as well.
	Variant again = ClassDB::class_call_static(
			LOOT, "with_numbers", sword, ClassDB::class_call_static(LOOT, "numbers_of", found));
	EXPECT_EQ(again.call("key"), found.call("key"));
	EXPECT_EQ(shared->get("amount"), Variant(5.0));
}

// What has no numbers to vary is the same thing when it was dropped, and can be drunk.
TEST_F(CarriedItemsTest, DropPotionsThatAreStillThosePotions) {
	// The 20 health sits in `when_used`, not in `changes`, so the drop has nothing to vary despite
	// `varies_by`. The find then answers to the original brew when counted and used, and 50 health
	// becomes exactly 70.
	const Ref<Resource> brew = item("Brew", {{"used_up", true}, {"when_used", list({change_of("health", 20)})}});
	brew->set_path("res://brew.tres");
	sent(LOOT, {{"items", Array::make(brew)}, {"item_chance", 100}, {"varies_by", 20}});
	ASSERT_EQ(loot().size(), 1u);
	pack->call("add", loot().front()->get("item"), 1);
	EXPECT_EQ(pack->call("count", brew), Variant(1));
	sent("SCUseItemAction", {{"item", brew}}, {{"health", 50}});
	EXPECT_EQ(value("health"), Variant(70));
	EXPECT_EQ(held_by(pack), "");
}

TEST_F(CarriedItemsTest, DropGoldAndTellOfItOnlyWhenNothingElseFell) {
	const Settings gold = {
			{"gold_least", 10}, {"gold_most", 5}, {"gold_goes_into", "coins"}, {"dropped_event", "fell"}};
	const Words words = sent(LOOT, gold);
	ASSERT_EQ(loot().size(), 1u);
	const int64_t amount = loot()[0]->get("gold");
	EXPECT_TRUE(amount >= 5 && amount <= 10) << amount;
	EXPECT_EQ(words, Words{"fell: " + std::to_string(amount)});
	EXPECT_EQ(loot()[0]->get("gold_variable"), Variant(StringName("coins")));
	pack->call("add", bread, 1);
	// When an item falls too, the event names the item and leaves the gold unsaid. The gold is
	// still dropped, so with the coin from before three things lie there.
	EXPECT_EQ(sent(LOOT, gold), Words{"fell: Bread"});
	EXPECT_EQ(loot().size(), 3u);
}

// ---- The balance ----

// Five players give each other things, wear them, use them up, drop them, walk over them and pick them up again. Every event
// leads back to rest, also out of the middle of a drop, and now and then somebody goes with all that they have.
TEST_F(CarriedItemsTest, NothingIsLostOrDoubledAmongPlayers) {
	const auto weapon = [](const char *p_name, int p_damage) {
		return item(p_name,
				{{"equips_to", "Weapon"}, {"stack_size", 1}, {"changes", list({change_of("damage", p_damage)})}});
	};
	const std::vector<Ref<Resource>> things = {arrow, bread, item("Gem", {{"stack_size", 1}}), weapon("Sword", 2),
			weapon("Axe", 5), item("Potion", {{"used_up", true}, {"when_used", list({change_of("health", 1)})}})};
	const auto doing = [&](const char *p_kind, Settings p_more) {
		const Ref<Resource> action = make(p_kind, p_more);
		// Points the action at the player's `thing` and `count` variables where its kind has such
		// settings, so that one shared action can do a different deed at each step.
		for (const auto &[setting, variable] : Settings{{"item_variable", "thing"}, {"how_many_variable", "count"}}) {
			if (action->get(setting).get_type() != Variant::NIL) {
				action->set(setting, variable);
			}
		}
		return action;
	};
	const std::pair<const char *, Ref<Resource>> deeds[] = {
			{"add", doing(ADD, {{"added_event", "rest"}, {"no_room_event", "rest"}})},
			{"remove", doing(REMOVE, {{"removed_event", "rest"}})},
			{"move", doing(MOVE, {{"to_path", NodePath("/root/Player0")}, {"no_room_event", "rest"}})},
			{"drop", doing(DROP, {{"pickup_scene", pickup({{"slots", 2}})}, {"dropped_event", "rest"}})},
			{"spill", doing(LOOT, {{"dropped_event", "rest"}})},
			{"equip", doing("SCEquipItemAction", {{"equipped_event", "rest"}})},
			{"unequip", doing("SCUnequipItemAction", {{"slot", "Weapon"}, {"cannot_event", "rest"}})},
			{"use", doing("SCUseItemAction", {{"none_left_event", "rest"}})}};
	Array ways = Array::make(transition("rest", "Rest"));
	// Event, state and deed share one name, and each state has the full list of ways out. A deed
	// whose outcome sends no event therefore cannot leave a player stuck, since the next deed can
	// start from there.
	for (const auto &[name, action] : deeds) {
		ways.push_back(transition(name, name));
	}
	Array states = Array::make(state("Rest", Array(), ways));
	for (const auto &[name, action] : deeds) {
		states.push_back(state(name, Array::make(action), ways));
	}
	const Ref<Resource> player_design = design(states,
			Array::make(variable("thing", Variant()), variable("count", 0), variable("damage", 10),
					variable("health", 0), variable("charge", 0)));

	std::vector<CharacterBody2D *> players;
	const auto new_player = [&](int p_number) {
		CharacterBody2D *player = add_body(("Player" + std::to_string(p_number)).c_str(), Vector2());
		player->add_to_group("player");
		// Packs grow from one slot to five. The 1 is added because a pack with 0 slots would have
		// no limit and never be full.
		inventory("Pack", player, {{"slots", p_number + 1}});
		inventory("Worn", player, {{"slot_names", list({"Weapon"})}});
		play_template(player_design, player);
		return player;
	};
	for (int i = 0; i < 5; i++) {
		players.push_back(new_player(i));
	}
	// Counts each thing wherever it may be: in inventories, known by their `put_back` method and
	// including those inside pickups, and in loot lying loose. Other nodes add 0. The last
	// argument of `find_children` is false because nodes made in code have no owner and would be
	// skipped.
	const auto total = [&](Node *p_below) {
		std::vector<int64_t> counts(things.size());
		const Array nodes = p_below->find_children("*", "", true, false);
		for (size_t i = 0; i < things.size(); i++) {
			for (const Variant &node : nodes) {
				Node *each = Object::cast_to<Node>(node);
				counts[i] += each->has_method("put_back")		  ? (int64_t)each->call("count", things[i])
						: each->get("item") == Variant(things[i]) ? (int64_t)each->get("how_many")
																  : 0;
			}
		}
		return counts;
	};

	int picked_up = 0, drunk = 0, armed = 0;
	for (int step = 0; step < 2000; step++) {
		const auto below = [](int p_most) { return (int)UtilityFunctions::randi_range(0, p_most - 1); };
		const int who = below(5), what = below((int)std::size(deeds)), which = below((int)things.size()),
				  count = below(6);
		// This is a reference into the list, so that a player who is replaced at the end of the
		// step is replaced there too.
		CharacterBody2D *&player = players[(size_t)who];
		machine = player->get_node<Node>("Machine");
		set_value("thing", things[(size_t)which]);
		set_value("count", count);
		// The totals are taken anew at each step, before the event is sent, so what left with a
		// deleted player is not missed later.
		std::vector<int64_t> expected = total(root);
		Node *pack = player->get_node<Node>("Pack"), *worn = player->get_node<Node>("Worn");
		const int64_t had = pack->call("count", things[(size_t)which]);
		const Variant health = value("health");
		machine->call("send_event", deeds[what].first);
		// Only three deeds may change a total. Adding can be partial, so the pack's own gain is
		// used. Removing takes the full count or nothing. A change of health means that one potion
		// was drunk. After anything else the totals must be the same. The numbers 0 and 1 rely on
		// the order of `deeds`.
		if (what == 0) {
			expected[(size_t)which] += (int64_t)pack->call("count", things[(size_t)which]) - had;
		} else if (what == 1 && had >= count) {
			expected[(size_t)which] -= count;
		} else if (health != value("health")) {
			expected[(size_t)which]--;
			drunk++;
		}
		ASSERT_EQ(total(root), expected) << step << " " << deeds[what].first;
		const Variant weapon = worn->call("worn", "Weapon");
		// What is worn must match the damage: 10 bare-handed, 12 with the sword and 15 with the
		// axe. A change left behind after a drop or a swap would show here. The indexes rely on
		// the order of `things`.
		ASSERT_EQ(value("damage"), Variant(weapon == Variant(things[3]) ? 12 : weapon == Variant(things[4]) ? 15 : 10));
		armed += (int64_t)worn->call("stacks");
		const size_t lying = loot().size();
		// The player lands somewhere within 50 by 25 of the middle, among the loot, and two frames
		// let the pickups notice. Picking up only moves things, so the totals checked before must
		// still hold.
		player->set_position(Vector2((float)below(100) - 50, (float)below(50) - 25));
		run(FRAME * 2);
		picked_up += loot().size() < lying;
		ASSERT_EQ(total(root), expected) << step << " picked up";
		if (below(100) == 0) {
			// Deleted at once and not queued, so that the name is free for the successor. The move
			// deed finds Player0 by that name.
			memdelete(player);
			player = new_player(who);
		}
	}
	// These make sure that chance did reach the interesting cases. Without them, a run in which
	// nobody ever picked up, drank or wore anything would pass too.
	EXPECT_GT(picked_up, 30);
	EXPECT_GT(drunk, 3);
	EXPECT_GT(armed, 100);
	// Random deeds also ask for what cannot be done, such as adding 0 of something, and the
	// warnings from that are no concern of this test.
	warnings.clear();
}

// ---- Where it falls ----

TEST_F(CarriedItemsTest, DropOntoTheFloorAndBeforeWalls) {
	// The floor's top is at y 0. The wall is 10 wide around x 5.5, so its near face stands at 0.5,
	// close beside the bat hovering at height 4.
	block(Vector3(0, -0.5f, 0), Vector3(20, 1, 20));
	block(Vector3(5.5f, 5, 0), Vector3(10, 10, 20));
	Node3D *bat = add<Node3D>("Bat");
	bat->set_position(Vector3(0, 4, 0));
	// New bodies need a physics step before they can be found by it, so time runs before the first
	// drop.
	run(0.1);
	for (int i = 0; i < 30; i++) {
		play(Array::make(make(LOOT, {{"gold_least", 1}, {"gold_most", 1}})), {}, bat);
	}
	ASSERT_EQ(loot().size(), 30u);
	for (Node *coin : loot()) {
		const Vector3 place = Object::cast_to<Node3D>(coin)->get_position();
		// Chance picks the spot, hence 30 tries. Each coin must lie on the floor, not at the bat's
		// height, and on the bat's side of the wall.
		EXPECT_NEAR(place.y, 0, 0.01);
		EXPECT_LT(place.x, 0.5f);
	}
}

TEST_F(CarriedItemsTest, WhatAChestDropsLiesInReach) {
	block(Vector3(0, -0.5f, 0), Vector3(20, 1, 20));
	// The wall's front face is at z -0.5, since it is 10 deep around -5.5.
	block(Vector3(0, 5, -5.5f), Vector3(20, 10, 10));
	// One as the engine makes a box, and a large one, both with their backs to the wall.
	for (const Vector3 &size : {Vector3(1, 1, 1), Vector3(3, 1, 2)}) {
		// The back of either chest touches the wall at -0.5. The large one is 2 deep, so its
		// middle is at 0.5 and its front at 1.5.
		Node3D *chest = block(Vector3(0, size.y / 2, size.z / 2 - 0.5f), size);
		run(0.1);
		for (int i = 0; i < 30; i++) {
			play(Array::make(make(LOOT, {{"gold_least", 1}, {"gold_most", 1}})), {}, chest);
		}
		ASSERT_EQ(loot().size(), 30u);
		for (Node *coin : loot()) {
			const Vector3 place = Object::cast_to<Node3D>(coin)->get_position();
			EXPECT_NEAR(place.y, 0, 0.01);
			EXPECT_GT(place.z, -0.5f);
			// A coin has to lie beyond the chest's sides or before its front, since one under or
			// inside the chest could not be reached.
			EXPECT_TRUE(std::abs(place.x) > size.x / 2 || place.z > size.z - 0.5f) << place.x << " " << place.z;
			// The coins are cleared away so that the next chest's count starts from none.
			memdelete(coin);
		}
		memdelete(chest);
	}
}

// ---- For a time ----

TEST_F(CarriedItemsTest, GiveBackOnlyWhatTheyGave) {
	// The ring lifts the limit before the health it limits. The other way round, health could not
	// rise above 100.
	const auto ring = [&](const char *p_stat) {
		return make(STAT, {{"variable_name", p_stat}, {"amount", 100.0}, {"source", "ring"}, {"for_seconds", 0.5}});
	};
	for (const int hit : {0, 30, 70}) {
		play_template(design(Array::make(state("On", Array::make(ring("max_health"), ring("health")))),
							  Array::make(variable("max_health", 100),
									  variable("health", 100, {{"never_above", "max_health"}}))),
				hero);
		ASSERT_EQ(value("health"), Variant(200));
		// With a hit of 30, health shows 170 and must end at 70 when the ring's 100 goes. If the
		// limit fell back first and cut 170 to 100, taking the 100 away would leave nothing.
		machine->call("set_value", "health", 200 - hit);
		run(1);
		EXPECT_EQ(value("health"), Variant(100 - hit));
	}
}

// States set the speed, and somebody drinks a draught meanwhile.
TEST_F(CarriedItemsTest, ChangeWhateverNumberIsSet) {
	// Three ways for a state to set the speed to 100 or 200: as a plain value, by a formula, and
	// by a sum that is then clamped. The last two work it out from `walk`, which is 100.
	const std::function<Array(int)> ways[] = {
			[](int p_speed) {
				return Array::make(make("SCSetVariableAction", {{"variable_name", "speed"}, {"value", p_speed}}));
			},
			[](int p_speed) {
				return Array::make(make("SCExpressionAction",
						{{"formula", vformat("walk * %d", p_speed / 100)}, {"store_in", "speed"}}));
			},
			[](int p_speed) {
				const Ref<Resource> doubles = make("SCMathAction",
						{{"operation", 2}, {"first_variable", "walk"}, {"second", p_speed / 100},
								{"store_in", "speed"}});
				return Array::make(doubles, make("SCClampAction", {{"variable_name", "speed"}, {"maximum", 500}}));
			},
	};
	// A change of 0 adds and 1 multiplies. Speeds of 100 and 200 become 150 and 250 with 50 added,
	// or 50 and 100 when halved.
	const struct {
		int change;
		double amount;
		int walking, running;
	} cases[] = {{0, 50, 150, 250}, {1, 2, 200, 400}, {1, 0.5, 50, 100}};
	for (int round = 0; round < 6; round++) {
		// The six rounds go through each way twice, first with speed as the machine's own variable
		// and then as a global one.
		const bool is_global = round % 2 == 1;
		const auto &sets = ways[round / 2];
		for (const auto &each : cases) {
			play_template(
					design(Array::make(state("Walk", sets(100), Array::make(transition("go", "Run"))),
								   state("Run", sets(200), Array::make(transition("go", "Walk")))),
							Array::make(variable("speed", 100, {{"is_global", is_global}}), variable("walk", 100))),
					hero);
			Node *const legs = machine;
			const Ref<Resource> drink = make(STAT,
					{{"variable_name", "speed"}, {"change", each.change}, {"amount", each.amount},
							{"source", "draught"}, {"for_seconds", 1}});
			// The draught is entered straight on the machine and belongs to no state, so changing
			// states does not take it along.
			drink->call("enter", legs, 0);
			std::vector<int64_t> speeds;
			for (int i = 0; i < 3; i++) {
				speeds.push_back(legs->call("get_value", "speed"));
				legs->call("send_event", "go");
			}
			EXPECT_EQ(speeds, (std::vector<int64_t>{each.walking, each.running, each.walking}))
					<< each.amount << " in round " << round;
			run(1.1);
			// The loop sends "go" three times, so the machine ends in Run, and 200 is what that
			// state set without the draught.
			EXPECT_EQ(legs->call("get_value", "speed"), Variant(200));
			memdelete(legs);
		}
	}
	// The odd rounds left a global speed behind, which is set to null here so that it does not
	// carry over.
	ClassDB::class_call_static("SCMachine", "set_global_value", "speed", Variant());
}

TEST_F(CarriedItemsTest, LeaveTheStartToANumberThatIsKeptInARange) {
	const Ref<Resource> drink =
			make(STAT, {{"variable_name", "speed"}, {"amount", 7}, {"source", "draught"}, {"for_seconds", 0.5}});
	const Ref<Resource> clamp = make("SCClampAction", {{"variable_name", "speed"}, {"maximum", 10}});
	play(Array::make(clamp, drink), {{"speed", 5.0}}, hero);
	run(0.1);
	// 5 and 7 make 12, which the clamp holds at 10. It may limit only what is shown: had it
	// written 10 back as the start, the speed could not return to 5.
	EXPECT_EQ(value("speed"), Variant(10.0));
	run(0.5);
	EXPECT_EQ(value("speed"), Variant(5.0));

	// A start that is set beyond the variable's own limit was never there.
	play_template(design(Array::make(state("On", Array::make(drink))),
						  Array::make(variable("speed", 50.0, {{"never_above", "100"}}))),
			hero);
	run(0.6);
	// 150 is above the variable's limit of 100 and must leave no trace. The start that counts is
	// the 80 set afterwards, and 80 with 7 added gives 87.
	make("SCSetVariableAction", {{"variable_name", "speed"}, {"value", 150.0}})->call("enter", machine, 0);
	machine->call("set_value", "speed", 80.0);
	drink->call("enter", machine, 0);
	EXPECT_EQ(value("speed"), Variant(87.0));
}

// A formula that reads the variable itself changes what it shows.
TEST_F(CarriedItemsTest, ChangeANumberThatGrowsByItself) {
	const Ref<Resource> drink =
			make(STAT, {{"variable_name", "speed"}, {"amount", 50}, {"source", "draught"}, {"for_seconds", 0.5}});
	const Ref<Resource> grow = make("SCExpressionAction", {{"formula", "speed + 1"}, {"store_in", "speed"}});
	play(Array::make(drink, grow), {{"speed", 100.0}}, hero);
	// The formula reads the changed 150 and stores 151. The 50 on top is not its own, so the start
	// beneath becomes 101, and that remains when the draught ends.
	EXPECT_EQ(value("speed"), Variant(151.0));
	run(0.6);
	EXPECT_EQ(value("speed"), Variant(101.0));
}

TEST_F(CarriedItemsTest, ChangeANumberThatIsOnItsWay) {
	for (const char *kind : {"SCEaseVariableAction", "SCEaseAlongCurveAction"}) {
		const Ref<Resource> speed_up = make(kind, {{"variable_name", "speed"}, {"to", 200}, {"seconds", 1}});
		play_states(Array::make(state("Rest", Array(), Array::make(transition("go", "Run"))),
							state("Run", Array::make(speed_up))),
				{{"speed", 100.0}}, hero);
		// The draught is drunk before the speed starts moving, so the easing has to begin from the
		// true 100 and not from the 200 that is shown.
		make(STAT,
				{{"variable_name", "speed"}, {"change", 1}, {"amount", 2}, {"source", "draught"}, {"for_seconds", 1.5}})
				->call("enter", machine, 0);
		machine->call("send_event", "go");
		run(0.5);
		// Halfway from 100 to 200 is 150, shown doubled as 300. At 1.1 seconds the easing has
		// arrived and shows 400, and at 1.7 the draught is over and 200 is left.
		EXPECT_NEAR(value("speed"), 300, 10) << kind;
		run(0.6);
		EXPECT_EQ(value("speed"), Variant(400.0)) << kind;
		run(0.6);
		EXPECT_EQ(value("speed"), Variant(200.0)) << kind;
	}
}

TEST_F(CarriedItemsTest, ChangeNumbersForATimeThatBeginsAnew) {
	const auto add = [&](double p_amount, double p_seconds) {
		return make(STAT,
				{{"variable_name", "speed"}, {"amount", p_amount}, {"source", "tonic"}, {"for_seconds", p_seconds}});
	};
	const Array states = Array::make(state("First", Array::make(add(2, 1)), Array::make(transition("go", "Second"))),
			state("Second", Array::make(add(3, 1)), Array::make(transition("go", "Third"))),
			state("Third", Array::make(add(4, 0))));
	play_states(states, {{"speed", 10}});
	EXPECT_EQ(value("speed"), Variant(12));
	run(0.8);
	// The second tonic has the same source, so its 3 takes the place of the 2 instead of adding to
	// it, and its second starts afresh. After 1.6 seconds in all, the first would have run out,
	// yet 13 still shows.
	machine->call("send_event", "go");
	run(0.8);
	EXPECT_EQ(value("speed"), Variant(13));
	const Array left = ClassDB::class_call_static(STAT, "running_out", machine);
	ASSERT_EQ(left.size(), 1);
	// The third entry of each change running out is the time it has left, here 1 less the 0.8 that
	// went by.
	EXPECT_NEAR((double)Array(left[0])[2], 0.2, 0.03);
	run(0.3);
	EXPECT_EQ(value("speed"), Variant(10));
	machine->call("start");
	machine->call("send_event", "go");
	machine->call("send_event", "go");
	// A time of 0 means no end. The third tonic must also do away with the second's clock, or its
	// 4 would be gone after a second instead of still making 14.
	run(1.5);
	EXPECT_EQ(value("speed"), Variant(14));
}
