// What a player owns: inventories that lose and double nothing, numbers that items change and give back, and loot.
#include "in_french.h"
#include "items_stage.h"
#include "media.h"
#include "scenes_stage.h"

#include <godot_cpp/classes/character_body2d.hpp>

#include <random>
#include <set>

using namespace stage;

// Holds the helpers for checks on single inventories, items and machines that are built by hand.
// No scenes are changed here.
class InventoryTest : public ItemsStage<KindStage> {
protected:
	// The place in the array is the rarity that the weight belongs to: weights(0, 0, 1, 0) lets an
	// item with rarity 2 through and nothing else.
	static PackedFloat32Array weights(float p_common, float p_uncommon, float p_rare, float p_legendary) {
		PackedFloat32Array all;
		for (const float weight : {p_common, p_uncommon, p_rare, p_legendary}) {
			all.push_back(weight);
		}
		return all;
	}
	// Adds up each item over all the given inventories. The sums come in the order of p_items, so
	// they can be compared with another vector that is indexed the same way. Each pointer must be
	// of a living node.
	static std::vector<int64_t> held_in_all(
			const std::vector<Node *> &p_inventories, const std::vector<Ref<Resource>> &p_items) {
		std::vector<int64_t> counts;
		for (const Ref<Resource> &each : p_items) {
			int64_t count = 0;
			for (Node *inventory : p_inventories) {
				count += (int64_t)inventory->call("count", each);
			}
			counts.push_back(count);
		}
		return counts;
	}
};

// Works with whole scenes that are left and entered again, so what is checked here is what lasts
// beyond the life of a node.
class OwnedTest : public ItemsStage<ScenesStage> {
protected:
	/// The heroes of the village and the cave start with this in their packs.
	void add_inventories(const Array &p_starts_with) {
		// What was there before is forgotten.
		change(TITLE);
		// Each scene is loaded, given its inventories, packed again and put in the place of the
		// old one, so that a later change() to that path finds them. The heroes also get one
		// weapon slot, and each scene a chest of its own beside the hero.
		for (const char *path : {VILLAGE, CAVE}) {
			const Ref<PackedScene> before = ResourceLoader::get_singleton()->load(path);
			Node *scene = before->instantiate();
			inventory("Worn", scene->get_node<Node>("Hero"), {{"slot_names", list({"Weapon"})}});
			inventory("Pack", scene->get_node<Node>("Hero"), {{"starts_with", p_starts_with}});
			inventory("Chest", scene, {{"starts_with", p_starts_with}});
			// Godot's cache of resources doesn't keep them alive. Without a reference in files the
			// new scene would be freed, and the next load would read the old one from disk.
			files.push_back(packed(scene));
			// The old scene still holds this path through the variable before, so set_path would
			// be refused. Taking the path over replaces it in the cache.
			files.back()->take_over_path(path);
		}
		change(VILLAGE);
	}
};

// Calls answer with the number that really went in or came out, which may be less than was asked
// for. The whole sequence runs on two slots with stacks of ten arrows.
TEST_F(InventoryTest, HoldsWhatFitsAndSaysHowMuchThatWas) {
	const Ref<Resource> arrow = item("Arrow", {{"stack_size", 10}}), bread = item("Bread");
	Node *pack = inventory("Pack", root, {{"slots", 2}});
	EXPECT_EQ(pack->call("add", arrow, 4), Variant(4));
	EXPECT_EQ(pack->call("add", arrow, 7), Variant(7));
	// 4 + 7 = 11 arrows fill the first slot up to 10 before 1 goes into the second.
	EXPECT_EQ(held_by(pack), "10 Arrow, 1 Arrow");
	// Full means that no slot is free. The second stack can still grow from 1 to 10, hence the
	// room for 9 more.
	EXPECT_EQ(pack->call("is_full"), Variant(true));
	EXPECT_EQ(pack->call("room_for", arrow), Variant(9));
	EXPECT_EQ(pack->call("add", arrow, 20), Variant(9));
	EXPECT_EQ(pack->call("add", bread, 1), Variant(0));
	EXPECT_EQ(pack->call("take", arrow, 15), Variant(15));
	// 20 were held and 15 are taken, so one stack is used up wholly and the other is left with 5.
	EXPECT_EQ(held_by(pack), "5 Arrow");
	EXPECT_EQ(pack->call("take", arrow, 15), Variant(5));
	EXPECT_EQ(pack->call("stacks"), Variant(0));
	// Without a stack size any number goes into one slot.
	EXPECT_EQ(pack->call("add", bread, 1000), Variant(1000));
	EXPECT_EQ(pack->call("has", bread, 1000), Variant(true));
	EXPECT_EQ(pack->call("has", bread, 1001), Variant(false));
	// What came out goes back in, whatever the slots say.
	for (const char *name : {"Axe", "Bow", "Cup"}) {
		pack->call("put_back", item(name), 1);
	}
	// The bread and the three things put back make four stacks in two slots. Room is then 0 and
	// doesn't go below it.
	EXPECT_EQ(pack->call("stacks"), Variant(4));
	EXPECT_EQ(pack->call("room_for", arrow), Variant(0));
	// Bad calls change nothing.
	for (const Variant &odd : {Variant(), Variant(5), Variant(make("Resource"))}) {
		EXPECT_EQ(pack->call("add", odd, 1), Variant(0));
		EXPECT_EQ(pack->call("take", odd, 1), Variant(0));
		EXPECT_EQ(pack->call("has", odd), Variant(false));
	}
	// A number below zero adds nothing, and takes nothing away either: the 1000 breads are still
	// there.
	EXPECT_EQ(pack->call("add", bread, -5), Variant(0));
	EXPECT_EQ(pack->call("count", bread), Variant(1000));
}

// An inventory with slot names takes one item for each slot, and only where the item's equips_to
// names that slot. An item without equips_to, such as the bread, has no room in it at all.
TEST_F(InventoryTest, WhatIsWornTakesOneItemIntoItsOwnSlot) {
	const Ref<Resource> sword = item("Sword", {{"equips_to", "Weapon"}}), axe = item("Axe", {{"equips_to", "Weapon"}});
	Node *hero = add("Hero");
	Node *worn = inventory("Worn", hero, {{"slot_names", list({"Weapon", "Head"})}});
	Node *pack = inventory("Pack", hero);
	EXPECT_EQ(worn->call("add", sword, 3), Variant(1));
	EXPECT_EQ(worn->call("room_for", axe), Variant(0));
	EXPECT_EQ(worn->call("room_for", item("Bread")), Variant(0));
	EXPECT_EQ(worn->call("worn", "Weapon"), Variant(sword));
	// No name, a slot with nothing in it and a slot that doesn't exist all give null.
	for (const char *slot : {"", "Head", "Tail"}) {
		EXPECT_EQ(worn->call("worn", slot), Variant()) << slot;
	}
	// Which inventory a node has, by what it is wanted for.
	const Ref<Script> bag = script("bag.gd");
	// The number says what is wanted: 0 takes either kind but prefers the pack, though Worn was
	// added first; 1 wants one without slot names; 2 wants one with them. A node that is an
	// inventory answers for itself or gives null. The root gets null because its inventories are
	// under Hero and not directly under it.
	const std::vector<std::tuple<Node *, int, Node *>> cases = {{hero, 0, pack}, {hero, 1, pack}, {hero, 2, worn},
			{worn, 0, worn}, {worn, 1, nullptr}, {worn, 2, worn}, {pack, 2, nullptr}, {root, 0, nullptr}};
	for (const auto &[node, which, expected] : cases) {
		EXPECT_EQ(bag->call("on", node, which).operator Object *(), expected)
				<< String(node->get_name()).utf8().get_data() << which;
	}
}

// The starting stacks are laid in once, either by the first call or by joining the tree, whichever
// comes first.
TEST_F(InventoryTest, StartsOnceWithCopiesOfItsStacks) {
	const Ref<Resource> arrow = item("Arrow");
	const Ref<Resource> given = stack(arrow, 20);
	// It has no parent yet, so it is outside the tree. The empty entry in starts_with must be
	// passed over.
	Node *pack = inventory("Pack", nullptr, {{"starts_with", list({given, Variant()})}});
	// A pickup is looked into before it joins the scene.
	EXPECT_EQ(pack->call("take", arrow, 5), Variant(5));
	root->add_child(pack);
	root->remove_child(pack);
	root->add_child(pack);
	// 20 - 5 = 15. Filling it again on joining the tree would give more.
	EXPECT_EQ(held_by(pack), "15 Arrow");
	// The stack that was handed in is a resource that others may share, so taking from the pack
	// must not lower its number.
	EXPECT_EQ(given->get("how_many"), Variant(20));
}

// Each order is applied to the outcome of the one before, so the result must not hang on how the
// stacks lay.
TEST_F(InventoryTest, SortsByNameTypeAndRarity) {
	Node *pack = inventory("Pack", root);
	pack->call("add", item("bread", {{"type", "Food"}, {"rarity", 0}}));
	pack->call("add", item("Crown", {{"type", "Clothes"}, {"rarity", 3}}));
	pack->call("add", item("Arrow 10", {{"type", "Weapon"}, {"rarity", 1}}));
	pack->call("add", item("Arrow 9", {{"type", "Weapon"}, {"rarity", 1}}));
	// By name, upper and lower case count the same and 9 comes before 10. By type it is Clothes,
	// Food, Weapon. By rarity the highest comes first: 3, 1, 1, 0. Equal types or rarities fall
	// back to the name, as the two arrows show.
	const char *orders[] = {"1 Arrow 9, 1 Arrow 10, 1 bread, 1 Crown", "1 Crown, 1 bread, 1 Arrow 9, 1 Arrow 10",
			"1 Crown, 1 Arrow 9, 1 Arrow 10, 1 bread"};
	for (int order = 0; order < 3; order++) {
		pack->call("sort_by", order);
		EXPECT_EQ(held_by(pack), orders[order]);
	}
}

// Two swords with other numbers are two swords, in an inventory and in every record.
TEST_F(InventoryTest, TellsCopiesWithOtherNumbersApart) {
	// The original has damage 10. Its path, set next, is what the copies name as their origin.
	const Ref<Resource> sword = item("Sword", {{"damage", 10}});
	sword->set_path("res://sword.tres");
	// Makes a new object at every call, with the path of the original in its metadata. Two copies
	// with the same damage are therefore equal by origin and numbers, never by being one object.
	const auto copy = [&](double p_damage) {
		const Ref<Resource> made = sword->duplicate(true);
		made->set_meta("tallowmere_varied_from", sword->get_path());
		made->set("damage", p_damage);
		return made;
	};
	Node *pack = inventory("Pack", root);
	for (const Ref<Resource> &each : {sword, copy(12), copy(8), copy(12)}) {
		pack->call("add", each, 1);
	}
	EXPECT_EQ(pack->call("stacks"), Variant(3));
	// Asked with a third object of damage 12, the pack counts the two that it holds. They share
	// one stack, which is why four swords make three stacks.
	EXPECT_EQ(pack->call("count", copy(12)), Variant(2));

	// The one that was picked stands for them all, and comes first itself.
	EXPECT_EQ(pack->call("count", sword), Variant(4));
	EXPECT_EQ(pack->call("found", sword), Variant(sword));
	// Asking for the original takes the one with damage 10 first, so both copies with 12 are still
	// there and 8, 12 and 12 remain.
	EXPECT_EQ(pack->call("take", sword, 1), Variant(1));
	EXPECT_EQ(pack->call("count", copy(12)), Variant(2));
	// Writes a stack of two as two entries, so the result doesn't depend on how the swords are
	// spread over stacks or in which order they lie.
	const auto damages_in = [](Node *p_inventory) {
		std::multiset<double> all;
		for (const Variant &each : Array(p_inventory->get("held"))) {
			for (int i = 0; i < (int)each.get("how_many"); i++) {
				all.insert(each.get("item").get("damage"));
			}
		}
		return all;
	};
	const std::multiset<double> three = {8, 12, 12};
	EXPECT_EQ(damages_in(pack), three);
	Node *chest = inventory("Chest", root, {{"slots", 1}});
	// One slot holds either the single sword with 8 or the pair with 12, depending on which is
	// moved first. The number is therefore taken from the answer, and both sides must agree with
	// it.
	const int64_t fitting = pack->call("move_to", chest, sword, 3);
	EXPECT_EQ(chest->call("count", sword), Variant(fitting)) << "there is one slot";
	EXPECT_EQ(pack->call("count", sword), Variant(3 - fitting));
	chest->set("slots", 2);
	// The second slot takes the other kind, so the rest moves over and all three swords arrive
	// with their own numbers.
	EXPECT_EQ(pack->call("move_to", chest, sword, 3), Variant(3 - fitting));
	EXPECT_EQ(damages_in(chest), three);
}

// ---- The balance ----

TEST_F(InventoryTest, NothingIsLostOrDoubledInARandomStorm) {
	// A fixed seed gives the same run every time, so a failure can be repeated.
	std::mt19937 random(7);
	// Gives 0 to p_most - 1, and p_most must be above 0. The plain remainder gives the same
	// numbers everywhere, while the standard library's distributions may differ between platforms.
	const auto below = [&](int p_most) { return (int)(random() % (unsigned)p_most); };
	std::vector<Ref<Resource>> items;
	// The stack sizes run 0, 1, 2, 3, 0, 1, and the slots alternate between Head and Weapon, so
	// three kinds compete for each named slot.
	for (int i = 0; i < 6; i++) {
		items.push_back(item(("Item " + std::to_string(i)).c_str(),
				{{"stack_size", i % 4}, {"equips_to", i % 2 ? "Weapon" : "Head"}}));
	}
	std::vector<Node *> all;
	// Places 0 to 3 are packs with one to four slots, and place 4 has two named slots. A place
	// that is made anew gets the same settings as before.
	const auto fresh = [&](int p_place) {
		Settings settings = {{"slots", p_place + 1}};
		if (p_place == 4) {
			settings = {{"slot_names", list({"Weapon", "Head"})}};
		}
		return inventory("Pack", root, settings);
	};
	for (int i = 0; i < 5; i++) {
		all.push_back(fresh(i));
	}
	std::vector<int64_t> balance(items.size());
	for (int step = 0; step < 100'000; step++) {
		// This is a reference into the vector, so that the last case can put a new inventory in
		// its place. The other may be the very same inventory.
		Node *&one = all[(size_t)below(5)];
		Node *other = all[(size_t)below(5)];
		const size_t which = (size_t)below((int)items.size());
		const Ref<Resource> &thing = items[which];
		// Runs from -1 to 5, so negative and empty requests are part of the storm.
		const int count = below(7) - 1;
		switch (below(6)) {
			// The balance follows what each call says that it did, not what was asked. A wrong
			// answer therefore shows up as a difference just like a lost item.
			case 0: balance[which] += (int64_t)one->call("add", thing, count); break;
			case 1: balance[which] -= (int64_t)one->call("take", thing, count); break;
			case 2: one->call("sort_by", below(3)); break;
			case 3: {
				// The declarations are evaluated from left to right, so the count is read before
				// anything moves. Moving into itself must leave the count as it was.
				const int64_t had = one->call("count", thing), moved = one->call("move_to", other, thing, count);
				ASSERT_EQ((int64_t)one->call("count", thing), one == other ? had : had - moved);
				break;
			}
			case 4: {
				// What was taken must go back somewhere even if the other has no room, so put_back
				// may go beyond its slots. The sum stays the same and the balance needs no change.
				const int64_t taken = one->call("take", thing, count);
				other->call("put_back", thing, taken);
				break;
			}
			default:
				// Reached once in about 1200 steps: one in six for the case and one in 200 here.
				if (below(200) == 0) {
					// What an inventory holds goes with it, so it leaves the balance while the
					// node can still be asked.
					for (size_t i = 0; i < items.size(); i++) {
						balance[i] -= (int64_t)one->call("count", items[i]);
					}
					// The place decides the settings of the successor, and it must be found while
					// the pointer in the vector is still that of a living node.
					const size_t place = (size_t)(std::find(all.begin(), all.end(), one) - all.begin());
					memdelete(one);
					one = fresh((int)place);
				}
		}
		// Counting everything at each step would be slow. A failure here lies within the last 1000
		// steps, and the count after the loop covers the steps after 99,000.
		if (step % 1000 == 0) {
			ASSERT_EQ(held_in_all(all, items), balance) << step;
		}
	}
	EXPECT_EQ(held_in_all(all, items), balance);
}

// ---- Numbers ----

TEST_F(InventoryTest, NumbersTakeChangesAndGiveThemBackInAnyOrder) {
	play(Array(), {{"damage", 10}, {"speed", 4.0}});
	const Ref<Script> stats = script("tallowmere_stats.gd");
	// The first argument is the name of the script's method, add or multiply. The answer is the
	// machine's value right afterwards.
	const auto change = [&](const char *p_how, const char *p_stat, const char *p_source, double p_amount,
								bool p_stack = false) {
		stats->call(p_how, machine, p_stat, p_source, p_amount, p_stack);
		return value(p_stat);
	};
	// An empty stat stands for every number that the source has changed. There is no single value
	// to read then, so damage is given back.
	const auto take_away = [&](const char *p_stat, const char *p_source) {
		stats->call("take_away", machine, p_stat, p_source);
		return value(*p_stat ? p_stat : "damage");
	};
	EXPECT_EQ(change("add", "damage", "sword", 2), Variant(12));
	EXPECT_EQ(change("multiply", "damage", "rage", 1.5), Variant(18));
	// The same source replaces its earlier change: (10 + 5) * 1.5 = 22.5, and damage is a whole
	// number, so it shows 23.
	EXPECT_EQ(change("add", "damage", "sword", 5), Variant(23)); // 22.5
	// With p_stack the amount joins what the source gave before: (10 + 5 + 1) * 1.5 = 24. Had the
	// rounded 23 been built upon, this would not come out.
	EXPECT_EQ(change("add", "damage", "sword", 1, true), Variant(24));
	EXPECT_EQ(take_away("damage", "nobody"), Variant(24));
	// The sword's 6 go as a whole and the rage stays: 10 * 1.5 = 15.
	EXPECT_EQ(take_away("damage", "sword"), Variant(15));
	// A level gained meanwhile is there to stay.
	set_value("damage", 30);
	// The 30 was set while rage multiplied by 1.5, so 20 is what lies beneath it.
	EXPECT_EQ(take_away("damage", "rage"), Variant(20));
	// Nothing can be divided back out of zero, so the 4.0 has to be remembered elsewhere to return
	// below.
	change("multiply", "speed", "curse", 0);
	change("add", "damage", "curse", -5);
	EXPECT_EQ(value("speed"), Variant(0.0));
	// Both changes of the curse go at once: damage returns from 15 to 20, and speed to 4.0.
	EXPECT_EQ(take_away("", "curse"), Variant(20));
	EXPECT_EQ(value("speed"), Variant(4.0));
	// A number that the machine doesn't have is warned about once for two equal calls, and it
	// isn't created by them.
	warnings.clear();
	change("add", "luck", "charm", 1);
	change("add", "luck", "charm", 1);
	EXPECT_EQ(warnings.size(), 1u);
	EXPECT_FALSE((bool)machine->call("has_value", "luck"));
}

// A change counts with what it really gave. 90 + 20 stops at 100, so the potion gave 10, and
// taking it away from 70 leaves 60 and not 50.
TEST_F(InventoryTest, ALimitDoesNotMakeAChangeLast) {
	play_template(design(
			Array::make(state("Playing", Array())), Array::make(variable("health", 90, {{"never_above", "100"}}))));
	const Ref<Script> stats = script("tallowmere_stats.gd");
	stats->call("add", machine, "health", "potion", 20);
	EXPECT_EQ(value("health"), Variant(100));
	set_value("health", 70);
	stats->call("take_away", machine, "health", "potion");
	EXPECT_EQ(value("health"), Variant(60));
}

// Whoever hears of a number's new value may change it again.
TEST_F(InventoryTest, AChangeMadeWhileAnotherIsMadeCounts) {
	// This action sends an event once the damage meets its condition. That gives the listener
	// below a moment to step in.
	const Ref<Resource> watch = make("SCCheckAction",
			{{"condition", make("SCVariableCondition", {{"variable_name", "damage"}, {"test", 2}, {"value", 11}})},
					{"run_mode", 1}, {"true_event", "strong"}});
	play(Array::make(watch), {{"damage", 10}});
	const Ref<Script> stats = script("tallowmere_stats.gd");
	int times = 0;
	// The listener's own change may cause another event. The counter lets it act on the first one
	// alone, so pride is added once.
	machine->connect("event_sent", doing([&] {
		if (times++ == 0) {
			stats->call("add", machine, "damage", "pride", 1);
		}
	}));
	stats->call("add", machine, "damage", "sword", 2);
	run(0.05);
	// Both changes count, 10 + 2 + 1 = 13, and each can then be taken away by itself: 11, then 10.
	EXPECT_EQ(value("damage"), Variant(13));
	stats->call("take_away", machine, "damage", "sword");
	EXPECT_EQ(value("damage"), Variant(11));
	stats->call("take_away", machine, "damage", "pride");
	EXPECT_EQ(value("damage"), Variant(10));
}

// The source of a change has to be saved with the value. With the number 15 alone, a later
// take_away would find nothing to undo.
TEST_F(InventoryTest, AChangeThatWasSavedCanBeTakenAwayInAFreshGame) {
	// These are passed on as the action's "what", so their order matters.
	enum What { SAVE, LOAD };
	const Ref<Script> stats = script("tallowmere_stats.gd");
	const auto saving = [](int p_what) { return Array::make(make("SCSaveGameAction", {{"what", p_what}})); };
	play_states(Array::make(state("Playing", Array(), Array::make(transition("save", "Saving"))),
						state("Saving", saving(SAVE))),
			{{"damage", 10}});
	stats->call("multiply", machine, "damage", "rage", 1.5);
	machine->call("send_event", "save");
	// A new machine begins with damage 10 and loads in its first state, so the 15 can come from
	// nowhere but the file.
	play(saving(LOAD), {{"damage", 10}});
	EXPECT_EQ(value("damage"), Variant(15));
	stats->call("take_away", machine, "damage", "rage");
	EXPECT_EQ(value("damage"), Variant(10));
}

// Drawn, drunk or worn since: loading an old game ends it, and what the game had then lasts as long as it did then.
TEST_F(InventoryTest, ASavedGameBringsBackTheChangesOfItsTime) {
	const Ref<Script> stats = script("tallowmere_stats.gd");
	const char *const path = "user://tallowmere/changes.json";
	// Once with no variables named and once with damage alone, as the changes must come along
	// either way.
	for (const Array &variables : {Array(), Array::make("damage")}) {
		const Ref<Resource> saving = make("SCSaveGameAction", {{"variables", variables}});
		play(Array(), {{"damage", 10}, {"name", "Ann"}});
		ASSERT_TRUE(saving->call("_save", machine, path));
		stats->call("add", machine, "damage", "rage", 5);
		ClassDB::class_call_static("SCModifyStatAction", "run_out_later", machine, "damage", "rage", 10);
		ASSERT_TRUE(saving->call("_load", machine, path));
		EXPECT_EQ(value("damage"), Variant(10));
		// Rage began after the save, so loading has ended it. A record of it left behind would
		// take off 5 here.
		stats->call("take_away", machine, "damage", "rage");
		EXPECT_EQ(value("damage"), Variant(10));

		stats->call("add", machine, "damage", "rage", 5);
		ClassDB::class_call_static("SCModifyStatAction", "run_out_later", machine, "damage", "rage", 10);
		// 4 of the 10 seconds pass before the save, which leaves 6. After loading, 5.5 seconds are
		// too few and 0.6 more are enough.
		run(4);
		ASSERT_TRUE(saving->call("_save", machine, path));
		play(Array(), {{"damage", 10}, {"name", "Ann"}});
		ASSERT_TRUE(saving->call("_load", machine, path));
		run(5.5);
		EXPECT_EQ(value("damage"), Variant(15));
		run(0.6);
		EXPECT_EQ(value("damage"), Variant(10));
	}
}

// With for_seconds a change is lent and taken back when its time is over. Without it, the change
// is there for good.
TEST_F(InventoryTest, PotionsHealForGoodOrForATime) {
	play(Array(), {{"health", 100}});
	const Ref<Script> items = script("tallowmere_items.gd");
	items->call(
			"use_up", machine, item("Tonic", {{"when_used", list({change_of("health", 20, {{"for_seconds", 10}})})}}));
	EXPECT_EQ(value("health"), Variant(120));
	run(5);
	set_value("health", 90);
	run(4.9);
	// 9.9 seconds have passed. At 10.1 the 20 are taken from whatever the health is by then, 90 -
	// 20 = 70, and the 120 of the start plays no part.
	EXPECT_EQ(value("health"), Variant(90));
	run(0.2);
	EXPECT_EQ(value("health"), Variant(70));
	// Two potions of one kind both count, 70 + 20 + 20 = 110, since neither replaces the other.
	const Ref<Resource> potion = item("Potion", {{"when_used", list({change_of("health", 20)})}});
	items->call("use_up", machine, potion);
	items->call("use_up", machine, potion);
	EXPECT_EQ(value("health"), Variant(110));
}

// Wearing and giving are recorded apart, so undoing one leaves the other. Both changes of the ring
// concern damage and add up to 3.
TEST_F(InventoryTest, WhatIsGivenTwiceCountsTwiceAndWhatIsWornOnce) {
	play(Array(), {{"damage", 10}});
	const Ref<Script> items = script("tallowmere_items.gd");
	const Ref<Resource> ring = item("Ring", {{"changes", list({change_of("damage", 2), change_of("damage", 1)})}});
	// Worn twice still gives 13, while each gift adds 3, up to 19. Undoing the worn one leaves 16,
	// the two gifts go one by one, and a third take_away finds nothing.
	const std::pair<const char *, int> steps[] = {{"apply_changes", 13}, {"apply_changes", 13}, {"give", 16},
			{"give", 19}, {"undo_changes", 16}, {"take_away", 13}, {"take_away", 10}, {"take_away", 10}};
	for (const auto &[what, damage] : steps) {
		items->call(what, machine, ring);
		EXPECT_EQ(value("damage"), Variant(damage)) << what;
	}
}

// A machine that begins has fresh values, whether it stands before or after the inventory.
TEST_F(InventoryTest, WhatIsWornChangesItsMachineFromTheStart) {
	const Ref<Resource> sword = item("Sword", {{"equips_to", "Weapon"}, {"changes", list({change_of("damage", 2)})}});
	const Settings worn = {{"slot_names", list({"Weapon"})}, {"starts_with", list({stack(sword, 1)})}};
	for (const bool is_first : {false, true}) {
		// The hero stays outside the tree until both children are in place. They then become ready
		// in their order, which is what the two rounds swap.
		Node *hero = memnew(Node);
		if (is_first) {
			inventory("Worn", hero, worn);
		}
		play(Array(), {{"damage", 10}}, hero);
		if (!is_first) {
			inventory("Worn", hero, worn);
		}
		root->add_child(hero);
		EXPECT_EQ(value("damage"), Variant(12));
		// Starting anew throws the 50 away and begins from 10. The sword must then be put on top
		// again, once: 12.
		set_value("damage", 50);
		machine->call("start");
		EXPECT_EQ(value("damage"), Variant(12));
		// Leaving and joining the tree must not count the sword a second time, which would give
		// 14.
		root->remove_child(hero);
		root->add_child(hero);
		EXPECT_EQ(value("damage"), Variant(12));
		script("tallowmere_items.gd")->call("undo_changes", machine, sword);
		EXPECT_EQ(value("damage"), Variant(10));
	}
}

// Nobody has to call undo_changes: after idle() the numbers fit what the inventory holds,
// whichever way an item left it.
TEST_F(InventoryTest, WhatIsTakenOffChangesNothingWhoeverTakesIt) {
	const Ref<Resource> sword = item("Sword", {{"equips_to", "Weapon"}, {"changes", list({change_of("damage", 2)})}});
	sword->set_path("res://stolen_sword.tres");
	Node *hero = add("Hero");
	Node *worn = inventory("Worn", hero, {{"slot_names", list({"Weapon"})}, {"starts_with", list({stack(sword, 1)})}});
	play(Array(), {{"damage", 10}}, hero);
	ASSERT_EQ(value("damage"), Variant(12));
	// Swapped for another one of its kind, which goes by the same name.
	Dictionary numbers;
	// The copy's one change gets the amount 4 in place of 2.
	numbers["changes"] = Array::make(4);
	const Variant better = ClassDB::class_call_static("SCDropLootAction", "with_numbers", sword, numbers);
	worn->call("take", sword, 1);
	worn->call("add", better, 1);
	// The copy counts as the same source as the original, so its change takes the place of the old
	// one: 10 + 4 = 14, and not 16.
	script("tallowmere_items.gd")->call("apply_changes", machine, better);
	idle();
	EXPECT_EQ(value("damage"), Variant(14));
	// The sword is carried off by a plain move between inventories, and its 4 must go all the
	// same.
	worn->call("move_to", inventory("Loot", root), better, 1);
	idle();
	EXPECT_EQ(value("damage"), Variant(10));
}

// What is worn need not be under the node whose numbers it changes. The party's inventory holds
// the weapon, and the hero gets the damage.
TEST_F(InventoryTest, ASwordOfThePartyStaysInTheHerosHand) {
	const Ref<Resource> sword = item("Sword", {{"equips_to", "Weapon"}, {"changes", list({change_of("damage", 2)})}}),
						cap = item("Cap", {{"equips_to", "Head"}, {"changes", list({change_of("speed", 1)})}});
	sword->set_path("res://party_sword.tres");
	cap->set_path("res://party_cap.tres");
	const Settings variables = {{"damage", 10}, {"speed", 4}};
	Node *party = add("Party"), *hero = add("Hero"), *orc = add("Orc");
	Node *weapons = inventory("Weapons", party, {{"slot_names", list({"Weapon"})}});
	inventory("Pack", party, {{"starts_with", list({stack(sword, 1)})}});
	inventory("Clothes", hero, {{"slot_names", list({"Head"})}});
	inventory("Pack", hero, {{"starts_with", list({stack(cap, 1)})}});
	inventory("Arms", orc, {{"slot_names", list({"Weapon"})}, {"starts_with", list({stack(sword, 1)})}});
	play(Array(), variables, orc);
	Node *self = play(Array(), variables, hero);
	// Plays the action in a machine of its own. The item is worn and taken from p_from, while the
	// changes go to the hero.
	const auto equip = [&](const Ref<Resource> &p_item, const char *p_from) {
		play(Array::make(make("SCEquipItemAction",
				{{"item", p_item}, {"worn_path", NodePath(p_from)}, {"from_path", NodePath(p_from)},
						{"on_path", hero->get_path()}})));
		// play() has put the new machine into the variable. The exchange sets it back to the
		// hero's machine and hands over the short-lived one to be deleted.
		memdelete(std::exchange(machine, self));
		idle();
	};
	equip(sword, "/root/Party");
	EXPECT_EQ(value("damage"), Variant(12));
	// The hero now wears something of his own, and his numbers are fitted again. The sword isn't
	// among his inventories and must not be dropped for that.
	equip(cap, "/root/Hero");
	EXPECT_EQ(value("damage"), Variant(12));
	EXPECT_EQ(value("speed"), Variant(5));
	machine->call("start");
	idle();
	EXPECT_EQ(value("damage"), Variant(12)) << "begun anew";
	const Ref<Resource> saving = make("SCSaveGameAction", {});
	const char *const path = "user://tallowmere/party.json";
	ASSERT_TRUE(saving->call("_save", machine, path));
	ASSERT_TRUE(saving->call("_load", machine, path));
	idle();
	EXPECT_EQ(value("damage"), Variant(12)) << "loaded";
	// The orc still wears a sword with the same path. It must not pass for the one that the hero
	// lost.
	weapons->call("take", sword, 1);
	idle();
	EXPECT_EQ(value("damage"), Variant(10)) << "stolen, though an orc has one of its kind";

	// Who wears what changes a number that nobody has.
	Node *stand = add("ArmourStand");
	// This machine has no damage at all. An item that is merely worn stays silent about that,
	// where a direct call to add warns.
	play(Array(), {}, stand);
	inventory("Worn", stand, {{"slot_names", list({"Weapon"})}, {"starts_with", list({stack(sword, 1)})}});
	idle();
	EXPECT_TRUE(warnings.empty());
}

// Loading brings back the 13 together with the record that the ring gave 3 of it. Without the
// record the last take_away would leave 13.
TEST_F(InventoryTest, ARingThatCameBackWithAGameCanBeTakenBack) {
	play(Array(), {{"damage", 10}});
	const Ref<Script> items = script("tallowmere_items.gd");
	const Ref<Resource> ring = item("Ring", {{"changes", list({change_of("damage", 3)})}});
	const Ref<Resource> saving = make("SCSaveGameAction", {{"variables", Array::make("damage")}});
	const char *const path = "user://tallowmere/ring.json";
	items->call("give", machine, ring);
	ASSERT_TRUE(saving->call("_save", machine, path));
	items->call("take_away", machine, ring);
	ASSERT_TRUE(saving->call("_load", machine, path));
	EXPECT_EQ(value("damage"), Variant(13));
	items->call("take_away", machine, ring);
	EXPECT_EQ(value("damage"), Variant(10));
}

// An item that is changed while it lies in an inventory must still be found by it, or it could be
// neither counted nor taken out.
TEST_F(InventoryTest, ALootedSwordThatASmithImprovesIsStillThere) {
	const Ref<Resource> sword = item("Sword", {{"equips_to", "Weapon"}, {"damage", 10}});
	sword->set_path("res://improved_sword.tres");
	Dictionary numbers;
	numbers["damage"] = 12;
	const Variant found = ClassDB::class_call_static("SCDropLootAction", "with_numbers", sword, numbers);
	Node *pack = inventory("Pack", root);
	pack->call("add", found, 1);
	// Done to the same object that the pack holds, after it was added with damage 12.
	found.get_validated_object()->set("damage", 15);
	EXPECT_EQ(pack->call("count", found), Variant(1));
	EXPECT_EQ(pack->call("move_to", inventory("Worn", root, {{"slot_names", list({"Weapon"})}}), found, 1), Variant(1));
	EXPECT_EQ(pack->call("stacks"), Variant(0));
}

// Put there by hand, worn as an old game is loaded, or made into something else by a smith.
TEST_F(InventoryTest, NumbersFitWhatIsWornWhateverHappens) {
	const auto weapon = [](const char *p_name, int p_more) {
		return item(p_name, {{"equips_to", "Weapon"}, {"changes", list({change_of("damage", p_more)})}});
	};
	const Ref<Resource> sword = weapon("Sword", 2), axe = weapon("Axe", 5);
	sword->set_path("res://fitting_sword.tres");
	axe->set_path("res://fitting_axe.tres");
	Node *hero = add("Hero");
	Node *worn = inventory("Worn", hero, {{"slot_names", list({"Weapon"})}});
	const Ref<Resource> ring = item("Ring", {{"equips_to", "Hand"}, {"changes", list({change_of("speed", 1)})}});
	inventory("Jewels", hero, {{"slot_names", list({"Hand"})}, {"starts_with", list({stack(ring, 1)})}});
	play(Array(), {{"damage", 10}, {"speed", 4}}, hero);
	// Empties the slot and puts the item in by hand, without an equip action or any call to apply
	// its changes. With null the slot stays empty.
	const auto wear = [&](const Ref<Resource> &p_item) {
		worn->call("empty");
		worn->call("add", p_item, 1);
		idle();
		return value("damage");
	};
	EXPECT_EQ(wear(sword), Variant(12));
	EXPECT_EQ(wear(axe), Variant(15));
	const Ref<Resource> saving = make("SCSaveGameAction", {});
	const char *const path = "user://tallowmere/worn.json";
	ASSERT_TRUE(saving->call("_save", machine, path));
	EXPECT_EQ(wear(sword), Variant(12));
	// The file was written with the axe on and damage at 15, but the inventory holds the sword by
	// now. The numbers have to follow what is worn, 10 + 2.
	ASSERT_TRUE(saving->call("_load", machine, path));
	idle();
	EXPECT_EQ(value("damage"), Variant(12));

	// The sword no longer names damage, yet the 2 that it gave must come off. Undoing can't go by
	// the item's present list of changes.
	sword->set("changes", list({change_of("speed", 1)}));
	script("tallowmere_items.gd")->call("undo_changes", machine, sword);
	EXPECT_EQ(value("damage"), Variant(10));
	EXPECT_EQ(wear(Variant()), Variant(10));
	EXPECT_EQ(wear(axe), Variant(15));
	memdelete(worn);
	idle();
	EXPECT_EQ(value("damage"), Variant(10));
	// The ring has been worn all along and still gives its 1 on top of 4. Neither the smith's work
	// nor the deleted inventory may touch that.
	EXPECT_EQ(value("speed"), Variant(5));
}

TEST_F(InventoryTest, WhatIsWornChangesWhicheverMachineHasTheNumber) {
	const Ref<Resource> sword = item("Sword", {{"equips_to", "Weapon"}, {"changes", list({change_of("damage", 2)})}});
	const Settings settings = {{"slot_names", list({"Weapon"})}, {"starts_with", list({stack(sword, 1)})}};
	// In the first round the hero has two machines, and the first of them knows nothing of damage.
	// In the second the machine stands under another node and has the hero as its target.
	for (const bool stands_elsewhere : {false, true}) {
		Node *hero = add("Hero");
		if (!stands_elsewhere) {
			play(Array(), {{"keys", 1}}, hero);
		}
		play(Array(), {{"damage", 10}}, stands_elsewhere ? add("Elsewhere") : hero);
		machine->call("set_target", hero);
		Node *worn = inventory("Worn", hero, settings);
		idle();
		EXPECT_EQ(value("damage"), Variant(12)) << stands_elsewhere;
		machine->call("start");
		EXPECT_EQ(value("damage"), Variant(12)) << stands_elsewhere;
		worn->call("take", sword, 1);
		idle();
		EXPECT_EQ(value("damage"), Variant(10)) << stands_elsewhere;
	}
	// The machine with nothing but keys is passed over without a word.
	EXPECT_TRUE(warnings.empty());
}

// Both machines have a number called damage, so having it can't decide between them. The first
// gets nothing and keeps its 1.
TEST_F(InventoryTest, WhatIsWornChangesTheMainMachineAlsoWhenItBeginsLast) {
	const Ref<Resource> sword = item("Sword", {{"equips_to", "Weapon"}, {"changes", list({change_of("damage", 2)})}});
	Node *hero = memnew(Node);
	inventory("Worn", hero, {{"slot_names", list({"Weapon"})}, {"starts_with", list({stack(sword, 1)})}});
	play(Array(), {{"damage", 1}}, hero);
	// Kept because play() below points the variable to the second machine.
	Node *other = machine;
	other->set_name("Other");
	play(Array(), {{"damage", 10}}, hero);
	root->add_child(hero);
	idle();
	EXPECT_EQ(value("damage"), Variant(12));
	EXPECT_EQ(other->call("get_value", "damage"), Variant(1));
}

// A global number belongs to no node, so changes to it stay when their makers are deleted. Two
// heroes with the same charm and the same clover count once each: (5 + 3) * 2 = 16.
TEST_F(InventoryTest, AGlobalNumberOutlastsWhoeverChangedIt) {
	const Ref<Resource> charm = item("Charm", {{"equips_to", "Neck"}, {"changes", list({change_of("luck", 3)})}});
	const auto luck = [] { return ClassDB::class_call_static("SCMachine", "global_value", "luck"); };
	Node *heroes[2];
	for (Node *&hero : heroes) {
		hero = add("Hero");
		inventory("Worn", hero, {{"slot_names", list({"Neck"})}, {"starts_with", list({stack(charm, 1)})}});
		play_template(
				design(Array::make(state("Playing", Array())), Array::make(variable("luck", 5, {{"is_global", true}}))),
				hero);
		script("tallowmere_stats.gd")->call("multiply", machine, "luck", "clover", 2);
		ClassDB::class_call_static("SCModifyStatAction", "run_out_later", machine, "luck", "clover", 10);
		run(6);
	}
	memdelete(heroes[0]);
	memdelete(heroes[1]);
	// 12 seconds after the first clover it still holds, because the second hero renewed it at 6
	// and it now lasts until 16.
	EXPECT_EQ(luck(), Variant(16));
	// At 17 seconds the clover has run out, though both machines are gone. The charm's 3 are still
	// in: 5 + 3 = 8.
	run(5);
	EXPECT_EQ(luck(), Variant(8));
	// Nobody wears a charm any longer, and this call drops what no wearer stands behind.
	script("bag.gd")->call("fit_global_numbers", tree);
	EXPECT_EQ(luck(), Variant(5));
}

TEST_F(InventoryTest, PicksByRarityAndRemembersTheRun) {
	const Ref<Script> items = script("tallowmere_items.gd");
	const Ref<Resource> common = item("Pebble"), other = item("Stick"), rare = item("Gem", {{"rarity", 2}});
	// The empty entry must never be drawn or break the draw.
	const Array all = Array::make(common, Variant(), other, rare);
	// p_not_seen leaves out what has been noted before, and p_notes says whether this draw is
	// noted itself.
	const auto pick = [&](const PackedFloat32Array &p_weights, bool p_not_seen, bool p_notes = true) {
		const Variant picked = items->call("pick", all, p_weights, p_not_seen, p_notes);
		return std::string(picked.stringify().utf8().get_data());
	};
	const PackedFloat32Array even = weights(1, 1, 1, 1), never = weights(0, 0, 0, 0), only_rare = weights(0, 0, 1, 0);
	EXPECT_EQ(pick(never, false), "<null>");
	std::map<std::string, int> drawn;
	// Nothing is noted in these draws, otherwise the Gem would already be used up for the ones
	// below. Rarities that no item has take no share, so half of the draws are rare and each
	// common item gets a quarter. The tolerances are about five standard deviations wide.
	for (int i = 0; i < 3000; i++) {
		drawn[pick(even, false, false)]++;
	}
	// One of two rarities each time, and one of two common items.
	EXPECT_NEAR(drawn["Gem"], 1500, 150);
	EXPECT_NEAR(drawn["Stick"], 750, 120);
	EXPECT_EQ(pick(only_rare, true), "Gem");
	EXPECT_EQ(pick(only_rare, true), "<null>");
	// The Gem is used up, so these two draws give the two common items in either order, and the
	// next one finds nothing.
	EXPECT_NE(pick(even, true), pick(even, true));
	EXPECT_EQ(pick(even, true), "<null>");
	EXPECT_FALSE((bool)items->call("was_given", common));
	play(Array());
	items->call("give", machine, common);
	EXPECT_TRUE((bool)items->call("was_given", common));
	// A new run forgets what was given but not what was ever found.
	items->call("new_run");
	EXPECT_FALSE((bool)items->call("was_given", common));
	EXPECT_TRUE((bool)items->call("was_found", common));
	ClassDB::class_call_static("SCMachine", "put_globals_back");
	EXPECT_TRUE((bool)items->call("was_found", common));
	EXPECT_EQ(pick(only_rare, true), "Gem");
}

// ---- Loot ----

TEST_F(InventoryTest, LootGivesWhatFitsAndKeepsTheRest) {
	const Ref<Resource> arrow = item("Arrow", {{"stack_size", 10}, {"rarity", 1}});
	CharacterBody2D *hero = add_body("Hero", Vector2(500, 0));
	Node *pack = inventory("Pack", hero, {{"slots", 1}});
	play_template(
			design(Array::make(state("Playing", Array())), Array::make(variable("gold", 5, {{"never_above", "10"}}))),
			hero);
	Node2D *floor = add<Node2D>("Floor");
	floor->set_scale(Vector2(2, 2));
	const Ref<Script> loot = script("ground_loot.gd");
	// Position and offset are both in world units: 100 + 20 = 120, though the floor that it lies
	// on is scaled by two.
	Node2D *arrows = Object::cast_to<Node2D>(loot->call("lay", floor, Vector2(100, 0), arrow, 0, Vector2(20, 4)));
	arrows->set("how_many", 14);
	arrows->call("_show_words");
	EXPECT_EQ(arrows->get_global_position(), Vector2(120, 4));
	arrows->set("picked_up_sound", sound_of(1));
	// The coins will be freed when the last of them is picked up. An id can be looked up
	// afterwards, where a pointer would dangle.
	const uint64_t coins =
			loot->call("lay", floor, Vector2(300, 0), Variant(), 7, Vector2()).operator Object *()->get_instance_id();
	// The wolf touches the arrows but isn't in the group "player", so all 14 stay.
	CharacterBody2D *wolf = add_body("Wolf", Vector2(120, 0));
	run(0.1);
	EXPECT_EQ(arrows->get("how_many"), Variant(14));
	wolf->set_position(Vector2(-500, 0));

	hero->add_to_group("player");
	hero->set_position(Vector2(120, 0));
	run(0.1);
	EXPECT_EQ(held_by(pack), "10 Arrow");
	EXPECT_EQ(arrows->get("how_many"), Variant(4));
	// The search has to include nodes without an owner, as nodes made while the game runs have
	// none.
	const Array sounds = root->find_children("*", "AudioStreamPlayer", true, false);
	ASSERT_EQ(sounds.size(), 1);
	EXPECT_EQ(Object::cast_to<Node>(sounds[0])->get("bus"), Variant(StringName("Effects")));
	// Five of the seven coins reach the limit of 10, and the other two stay on the floor.
	hero->set_position(Vector2(300, 0));
	run(0.1);
	EXPECT_EQ(value("gold"), Variant(10));
	set_value("gold", 1);
	// The hero steps off and on again for the last two coins: 1 + 2 = 3, and then the loot is
	// gone.
	hero->set_position(Vector2(0, 0));
	run(0.1);
	hero->set_position(Vector2(300, 0));
	run(0.1);
	EXPECT_EQ(value("gold"), Variant(3));
	EXPECT_EQ(ObjectDB::get_instance(coins), nullptr);
	// With a second slot the four arrows that were left can follow the ten.
	pack->set("slots", 2);
	hero->set_position(Vector2(120, 0));
	run(0.1);
	EXPECT_EQ(held_by(pack), "10 Arrow, 4 Arrow");
	EXPECT_EQ(floor->get_child_count(), 0);
}

// The words above the loot are made anew when the language changes, with the number kept and the
// name translated.
TEST_F(InventoryTest, LootTellsWhatAPlayerLacksAndSpeaksHisLanguage) {
	InFrench game({{"gold", "pièces d'or"}, {"Arrow", "Flèche"}}, false);
	CharacterBody2D *hero = add_body("Hero", Vector2());
	hero->add_to_group("player");
	const Ref<Script> loot = script("ground_loot.gd");
	Variant arrows = loot->call("lay", root, Vector2(), item("Arrow"), 0, Vector2());
	arrows.set("how_many", 3);
	arrows.call("_show_words");
	Variant gold = loot->call("lay", root, Vector2(), Variant(), 7, Vector2());
	run(0.2);
	// Which loot notices the hero first isn't settled, so the warnings are sorted before they are
	// compared.
	std::sort(warnings.begin(), warnings.end());
	EXPECT_EQ(warnings,
			Words({"Hero has no inventory to carry things in, so Arrow stays on the floor. Add a child node "
				   "SCInventory to "
				   "Hero.",
					"Hero has no machine with a number called gold, so gold stays on the floor. Add gold under "
					"Variables "
					"in its template, or pick a number that it has under Gold Goes Into in Drop Loot."}));
	game.speak("fr");
	run(0.05);
	const auto words_over = [](const Variant &p_loot) {
		const Array labels = Object::cast_to<Node>(p_loot)->find_children("*", "Label", true, false);
		return Object::cast_to<Node>(labels[0])->get("text");
	};
	// String::utf8 is needed because a plain literal is read as Latin-1, which would spoil the
	// accents and the multiplication sign.
	EXPECT_EQ(words_over(arrows), Variant(String::utf8("Flèche × 3")));
	EXPECT_EQ(words_over(gold), Variant(String::utf8("7 pièces d'or")));
}

// Loot that is freed at the end of a frame can still be touched by a second player in that frame.
// Who gets the crown is left open, but the sum must be one.
TEST_F(InventoryTest, TwoPlayersWhoTouchLootInOneFrameGetItOnce) {
	const Ref<Resource> crown = item("Crown");
	Node *packs[2];
	for (Node *&pack : packs) {
		CharacterBody2D *player = add_body("Player", Vector2(50, 0));
		player->add_to_group("player");
		pack = inventory("Pack", player);
	}
	script("ground_loot.gd")->call("lay", root, Vector2(50, 0), crown, 0, Vector2());
	run(0.1);
	EXPECT_EQ((int)packs[0]->call("count", crown) + (int)packs[1]->call("count", crown), 1);
}

// The hero stands 18 pixels from the loot with his first child shrunk to 0.4, so he meets its rim
// and not its middle.
TEST_F(InventoryTest, SmallFeetPickUpLootAtItsEdge) {
	CharacterBody2D *hero = add_body("Hero", Vector2(68, 0));
	hero->add_to_group("player");
	Object::cast_to<Node2D>(hero->get_child(0))->set_scale(Vector2(0.4, 0.4));
	Node *pack = inventory("Pack", hero);
	script("ground_loot.gd")->call("lay", root, Vector2(50, 0), item("Crown"), 0, Vector2());
	run(0.1);
	EXPECT_EQ(held_by(pack), "1 Crown");
}

// Godot reports a body once, when it enters an area. A hero who falls on the loot and rises there
// doesn't enter anew, so his return to health has to be noticed in another way.
TEST_F(InventoryTest, TheFallenTakeBackWhatTheyDroppedOnceTheyStandOnIt) {
	const Ref<Resource> crown = item("Crown");
	for (const bool wakes_at_home : {false, true}) {
		CharacterBody2D *hero = add_body("Hero", Vector2(50, 0));
		hero->add_to_group("player");
		Node *pack = inventory("Pack", hero), *box = add("HurtBox", hero);
		box->set_script(script("hurt_box.gd"));
		play(Array(), {{"health", 0}}, hero);
		// As a game does that lets nobody run into the fallen.
		hero->set_collision_layer(wakes_at_home ? 0 : 1);
		Node *loot =
				Object::cast_to<Node>(script("ground_loot.gd")->call("lay", root, Vector2(50, 0), crown, 0, Vector2()));
		const uint64_t id = loot->get_instance_id();
		// With health at 0 nothing is picked up, however long he lies there.
		run(0.5);
		EXPECT_EQ(held_by(pack), "");
		// He rises far away, and having been on the loot before must not bring it to him.
		if (wakes_at_home) {
			hero->set_position(Vector2(900, 0));
			hero->set_collision_layer(1);
		}
		set_value("health", 3);
		run(0.3);
		EXPECT_EQ(held_by(pack), wakes_at_home ? "" : "1 Crown");
		EXPECT_EQ(ObjectDB::get_instance(id) != nullptr, wakes_at_home);
		memdelete(hero);
	}
}

// The offset is added to the position as in two dimensions: (1, 2, 3) + (1, 0, 0).
TEST_F(InventoryTest, LootLiesInA3DWorldToo) {
	Node *loot = Object::cast_to<Node>(
			script("ground_loot_3d.gd")
					->call("lay", root, Vector3(1, 2, 3), item("Gem", {{"rarity", 3}}), 0, Vector3(1, 0, 0)));
	EXPECT_EQ(loot->get("global_position"), Variant(Vector3(2, 2, 3)));
}

// ---- Behind the next door ----

TEST_F(OwnedTest, TakesInventoriesChangesAndTheirTimeAlong) {
	const auto weapon = [](const char *p_name, int p_more) {
		return item(p_name, {{"equips_to", "Weapon"}, {"changes", list({change_of("health", p_more)})}});
	};
	const Ref<Resource> sword = weapon("Sword", 2), axe = weapon("Axe", 5), bread = item("Bread"),
						tonic = item("Tonic",
								{{"used_up", true},
										{"when_used", list({change_of("health", 20, {{"for_seconds", 10}})})}});
	add_inventories(list({stack(bread, 3), stack(sword, 1), stack(axe, 1), stack(tonic, 1)}));
	const NodePath there("../Hero");
	const auto equip = [&](const Ref<Resource> &p_item) {
		// One path serves as wearer, source and target. The pack and the worn slot are told apart
		// by their kind.
		act("SCEquipItemAction", {{"item", p_item}, {"worn_path", there}, {"from_path", there}, {"on_path", there}});
		return held("Hero", "health");
	};
	const auto held_in = [&](const char *p_path) { return held_by(in_scene(p_path)); };
	EXPECT_EQ(equip(sword), Variant(12));
	EXPECT_EQ(equip(axe), Variant(15));
	// Afterwards the pack has two breads and the sword, since the axe took its slot and the tonic
	// is about to be used up. Health is 10 + 5 + 20 = 35.
	act("SCRemoveItemAction", {{"item", bread}, {"bag_path", there}});
	act("SCUseItemAction", {{"item", tonic}, {"bag_path", there}, {"on_path", there}});
	EXPECT_EQ(held("Hero", "health"), Variant(35));
	run(4);

	change(CAVE);
	EXPECT_EQ(running(), "Cave");
	// The hero of the cave has starting stacks of his own. What was carried along must replace
	// them, not join them.
	EXPECT_EQ(held_in("Hero/Worn"), "1 Axe");
	EXPECT_EQ(held_in("Hero/Pack"), "2 Bread, 1 Sword");
	EXPECT_EQ(held("Hero", "health"), Variant(35));
	// 4 + 5.5 seconds are still within the tonic's 10, and 0.6 more end it. The axe's 5 stay,
	// hence 15.
	run(5.5);
	EXPECT_EQ(held("Hero", "health"), Variant(35));
	run(0.6);
	EXPECT_EQ(held("Hero", "health"), Variant(15));
	EXPECT_EQ(equip(sword), Variant(12));
	act("SCUnequipItemAction", {{"slot", "Weapon"}, {"worn_path", there}, {"to_path", there}, {"on_path", there}});
	EXPECT_EQ(held("Hero", "health"), Variant(10));
	EXPECT_EQ(held_in("Hero/Pack"), "2 Bread, 1 Axe, 1 Sword");
}

// A looted chest stays empty, and a pickup keeps what lies in it: behind the door, and in a saved game.
TEST_F(OwnedTest, ScenesRememberWhatTheirInventoriesHold) {
	const Ref<Resource> bread = item("Bread"), sword = item("Sword", {{"damage", 10}});
	bread->set_path("res://bread.tres");
	sword->set_path("res://sword.tres");
	Dictionary numbers;
	numbers["damage"] = 12;
	const Variant better = ClassDB::class_call_static("SCDropLootAction", "with_numbers", sword, numbers);
	Node *bag = put("Bag");
	inventory("Inside", bag);
	const Ref<PackedScene> pickup = file("res://bag.tscn", bag);
	add_inventories(list({stack(bread, 3)}));

	// The bag joins the village while it runs, so the scene's own file knows nothing of it. It
	// must be brought back along with its contents.
	scene()->add_child(Object::cast_to<Node>(pickup->instantiate()));
	const auto held_at = [&](const char *p_path) { return held_by(in_scene(p_path)); };
	in_scene("Bag/Inside")->call("add", better, 2);
	in_scene("Chest")->call("take", bread, 2);
	in_scene("Hero/Pack")->call("add", better, 1);
	const auto expect_all = [&] {
		EXPECT_EQ(held_at("Chest"), "1 Bread");
		EXPECT_EQ(held_at("Bag/Inside"), "2 Sword");
		// The names would also match for plain swords. Counting with the copy shows that the
		// damage of 12 came through too.
		EXPECT_EQ(in_scene("Bag/Inside")->call("count", better), Variant(2));
		EXPECT_EQ(held_at("Hero/Pack"), "3 Bread, 1 Sword");
	};
	change(CAVE);
	change(VILLAGE);
	expect_all();

	const Ref<Script> saves = script("tallowmere_scene_save.gd");
	const String path = "user://tallowmere/owned.scene.json";
	EXPECT_EQ(saves->call("save", machine_in(in_scene("Hero")), path), Variant(true));
	// Going to the title forgets everything, so the chest is full again. That proves that what
	// follows comes from the file.
	change(TITLE);
	change(VILLAGE);
	EXPECT_EQ(held_at("Chest"), "3 Bread");
	EXPECT_EQ(saves->call("load_into", machine_in(in_scene("Hero")), path), Variant(true));
	expect_all();

	// Saved in another scene, and from there once more, though nobody has gone back in between.
	change(CAVE);
	// The village is known here only from memory, and in the second round from a loaded file. Each
	// save must pass on what it holds of scenes that nobody has entered since.
	for (int day = 0; day < 2; day++) {
		EXPECT_EQ(saves->call("save", machine_in(in_scene("Hero")), path), Variant(true));
		change(TITLE);
		change(CAVE);
		EXPECT_EQ(saves->call("load_into", machine_in(in_scene("Hero")), path), Variant(true));
	}
	change(VILLAGE);
	expect_all();
}

// Machines come back to the states that they were left in. What they gave then isn't given at every visit, but who waited for
// something that has happened since goes on.
TEST_F(OwnedTest, AnOpenChestHasGivenAndAPromiseIsKept) {
	const Ref<Resource> bread = item("Bread");
	add_inventories(Array());
	const NodePath to("../../Hero");
	// Adds 10 coins, 5 health and one bread. Three kinds of gift are used because each could be
	// repeated in its own way.
	const Array gives =
			Array::make(make("SCSetVariableAction", {{"variable_name", "coins"}, {"operation", 1}, {"value", 10}}),
					make("SCMachineVariableAction",
							{{"machine_path", to}, {"direction", 2}, {"their_variable", "health"}, {"amount", 5.0}}),
					make("SCAddItemAction", {{"item", bread}, {"bag_path", to}}));
	const Array knows =
			Array::make(variable("coins", 0, {{"is_global", true}}), variable("lives", 3, {{"is_global", true}}));
	// Looks at lives in every frame, so it also notices a change that came about while the scene
	// was away.
	const Ref<Resource> hears = make("SCCheckAction",
			{{"condition", make("SCVariableCondition", {{"variable_name", "lives"}, {"test", 3}, {"value", 9}})},
					{"true_event", "enough"}, {"run_mode", EVERY_FRAME}});
	Node *vault = put("Vault");
	inventory("Pack", put("Hero", vault, Vector2(), hero_design));
	put("Chest", vault, Vector2(),
			design(Array::make(state("Shut", Array(), Array::make(transition("open", "Open"))), state("Open", gives)),
					knows));
	put("Guard", vault, Vector2(),
			design(Array::make(state("Idle", Array(), Array::make(transition("ask", "Waiting"))),
						   state("Waiting", Array::make(hears), Array::make(transition("enough", "Paid"))),
						   state("Paid", gives)),
					knows));
	const char *const path = "res://vault.tscn";
	file(path, vault);
	change(path);
	// The chest gives at once. The guard goes to Waiting and gives nothing yet.
	send("Chest", "open");
	send("Guard", "ask");
	const auto expect_given = [&](int p_times) {
		EXPECT_EQ(held("Hero", "coins"), Variant(10 * p_times));
		EXPECT_EQ(held("Hero", "health"), Variant(10 + 5 * p_times));
		EXPECT_EQ(in_scene("Hero/Pack")->call("count", bread), Variant(p_times));
	};
	expect_given(1);
	// The first return changes nothing. Before the second, lives becomes 9 in the village, so the
	// guard goes on to Paid and gives once. On the third he is back in Paid and must not give
	// again.
	for (int visit = 0; visit < 3; visit++) {
		change(VILLAGE);
		if (visit == 1) {
			give("Hero", "lives", 9);
		}
		change(path);
		expect_given(visit < 1 ? 1 : 2);
		EXPECT_EQ(state_of("Guard"), visit < 1 ? "Waiting" : "Paid");
	}
}

// Loading has to drop the ring's record along with its 2 hunger. Both rounds then go from 1 to 3,
// where a gift that stayed would show in the second.
TEST_F(OwnedTest, WhatWasGivenAfterTheSaveCanBeGivenAgain) {
	const Ref<Resource> ring = item("Ring", {{"changes", list({change_of("hunger", 2)})}});
	const Ref<Script> saves = script("tallowmere_scene_save.gd"), items = script("tallowmere_items.gd");
	const String path = "user://tallowmere/owned.scene.json";
	saves->call("save", machine_in(in_scene("Hero")), path);
	for (int day = 0; day < 2; day++) {
		EXPECT_EQ(held("Grey", "hunger"), Variant(1));
		items->call("give", machine_in(in_scene("Grey")), ring);
		EXPECT_EQ(held("Grey", "hunger"), Variant(3));
		saves->call("load_into", machine_in(in_scene("Hero")), path);
	}
}

// Time stands still for a scene that has been left: 4 seconds pass before, the 20 in the cave
// don't count, and 6 remain after the return.
TEST_F(OwnedTest, ScenesRememberHowLongAChangeLasts) {
	Node *wolf = machine_in(in_scene("Grey"));
	script("tallowmere_stats.gd")->call("multiply", wolf, "hunger", "feast", 4);
	ClassDB::class_call_static("SCModifyStatAction", "run_out_later", wolf, "hunger", "feast", 10);
	run(4);
	change(CAVE);
	run(20);
	change(VILLAGE);
	EXPECT_EQ(held("Grey", "hunger"), Variant(4));
	run(6.1);
	EXPECT_EQ(held("Grey", "hunger"), Variant(1));
}

// A machine that comes back to the state in which it dropped things drops them once more. They aren't there twice.
TEST_F(OwnedTest, ScenesRememberWhatLiesOnTheFloor) {
	const Ref<Resource> crown = item("Crown"), chime = make("AudioStreamWAV");
	crown->set_path("res://crown.tres");
	chime->set_path("res://chime.tres");
	// The least and the most are equal, so the amount of gold is not left to chance.
	const Ref<Resource> drop = make("SCDropLootAction",
			{{"gold_least", 7}, {"gold_most", 7}, {"gold_goes_into", "purse"}, {"item_sound", chime}});
	const Ref<Resource> boss_design =
			design(Array::make(state("Alive", Array(), Array::make(transition("die", "Dead"))),
						   state("Dead", Array::make(drop))),
					Array());
	Node *den = put("Den");
	// Far from the boss, so that the hero doesn't pick up the loot that is to be counted.
	put("Hero", den, Vector2(500, 500), hero_design);
	inventory("Hoard", put("Boss", den, Vector2(), boss_design), {{"starts_with", list({stack(crown, 2)})}});
	const char *const DEN = "res://den.tscn";
	file(DEN, den);
	// Gives the words of all loot in the scene, in the order of the tree.
	const auto on_the_floor = [&] {
		std::vector<std::string> lying;
		for (const Variant &each : scene()->find_children("*", "Area2D", true, false)) {
			const Node *loot = Object::cast_to<Node>(each);
			// A node that is queued for deletion stays in the tree until the frame ends, and would
			// be counted though it is already gone for the game.
			if (!loot->is_queued_for_deletion()) {
				lying.push_back(script("tallowmere_loot.gd")->call("words_of", loot).stringify().utf8().get_data());
			}
		}
		return lying;
	};
	const std::vector<std::string> all = {"Crown × 2", "7 gold"};

	change(DEN);
	send("Boss", "die");
	EXPECT_EQ(on_the_floor(), all);
	const Ref<Script> saves = script("tallowmere_scene_save.gd");
	const String path = "user://tallowmere/den.scene.json";
	ASSERT_TRUE(saves->call("save", machine_in(in_scene("Hero")), path));
	// The boss comes back in the state Dead, whose action drops loot. With what was remembered as
	// well, everything could lie there twice.
	change(CAVE);
	change(DEN);
	EXPECT_EQ(on_the_floor(), all);
	Node *again = Object::cast_to<Node>(scene()->find_children("*", "Area2D", true, false)[0]);
	EXPECT_EQ(again->get("picked_up_sound"), Variant(chime));
	EXPECT_EQ(again->get("gold_variable"), Variant(StringName("purse")));

	// Stands for loot that was taken. The list is an array made beforehand, so deleting nodes
	// while going through it is no problem.
	for (const Variant &loot : scene()->find_children("*", "Area2D", true, false)) {
		memdelete(Object::cast_to<Node>(loot));
	}
	change(CAVE);
	change(DEN);
	EXPECT_EQ(on_the_floor(), std::vector<std::string>());
	// The file was written while both still lay there, so they return, though the scene itself
	// remembers an empty floor by now.
	ASSERT_TRUE(saves->call("load_into", machine_in(in_scene("Hero")), path));
	EXPECT_EQ(on_the_floor(), all);
}
