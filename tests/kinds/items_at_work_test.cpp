// Items that are worn, used up, set off, shown, offered and given.
#include "items_stage.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/circle_shape2d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/placeholder_texture2d.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/texture_rect.hpp>

#include <set>

using namespace stage;

// Runs the item actions on a hero who has a pack of two slots and a worn inventory with the slots
// Weapon and Head. be_ready_to() gives the hero a waiting machine, again() makes it act once and
// returns the events it sent, and held() writes down both inventories. Most tests compare these
// with a number on a machine, such as damage, to see that items and their changes move together.
// Every new play replaces the shared machine, so a test that needs an earlier one keeps its
// pointer first.
class ItemsAtWorkTest : public ItemsStage<KindStage> {
protected:
	static constexpr const char *EQUIP = "SCEquipItemAction", *UNEQUIP = "SCUnequipItemAction",
								*USE = "SCUseItemAction", *SHOW = "SCShowItemAction", *PICK = "SCPickItemAction",
								*OFFER = "SCOfferItemAction", *GIVE = "SCGiveItemAction", *NEW_RUN = "SCNewRunAction";
	Ref<Resource> sword, axe, bread, potion, horn;
	Node2D *hero = nullptr;
	Node *pack = nullptr, *worn = nullptr;

	void SetUp() override {
		ItemsStage::SetUp();
		sword = item("Sword", {{"equips_to", "Weapon"}, {"changes", list({change_of("damage", 2)})}});
		axe = item("Axe", {{"equips_to", "Weapon"}, {"changes", list({change_of("damage", 5)})}});
		bread = item("Bread");
		potion = item("Potion", {{"used_up", true}, {"when_used", list({change_of("health", 20)})}});
		horn = item("Horn", {{"active", true}, {"charge", 3}, {"use_event", "blow"}});
		hero = add<Node2D>("Hero");
		pack = inventory("Pack", hero, {{"slots", 2}});
		worn = inventory("Worn", hero, {{"slot_names", list({"Weapon", "Head"})}});
	}
	void TearDown() override {
		// The fixture lets go of its items before the base class tears down the stage.
		for (Ref<Resource> *each : {&sword, &axe, &bread, &potion, &horn}) {
			each->unref();
		}
		ItemsStage::TearDown();
	}

	/// A machine on the hero that goes through its state again whenever it is sent "again".
	void be_ready_to(const Ref<Resource> &p_action, const Settings &p_variables = {}) {
		// It begins in Rest, so nothing happens until the first "again" and a test can fill the
		// inventories before or after. Doing leads back to itself, so each further "again" enters
		// it anew and runs the action once more.
		play_states(Array::make(state("Rest", Array(), Array::make(transition("again", "Doing"))),
							state("Doing", Array::make(p_action), Array::make(transition("again", "Doing")))),
				p_variables, hero);
	}
	/// What it then sends.
	Words again() {
		machine->call("send_event", "again");
		Words words = heard();
		// The first word heard is "again" itself. What is left is what the action sent, and it is
		// empty when the action was silent.
		words.erase(words.begin());
		return words;
	}
	/// The same with another item in the variable `thing`.
	Words again_with(const Ref<Resource> &p_thing) {
		set_value("thing", p_thing);
		return again();
	}
	// What is worn stands before the slash and what is carried after it, so " / 1 Sword" means
	// that nothing is worn.
	std::string held() const { return (held_by(worn) + " / " + held_by(pack)).utf8().get_data(); }
};

TEST_F(ItemsAtWorkTest, SayWhatTheyDo) {
	const NodePath there("../../Hero");
	// Left empty, an action still has to give a whole sentence, such as "(pick one)". An item
	// taken from a variable is called by the variable's name, as it is not known before the game
	// runs.
	expect_summaries({{EQUIP, {}, "Wear nothing"}, {EQUIP, {{"item", sword}}, "Wear Sword"},
			{UNEQUIP, {}, "Take off nothing yet"}, {UNEQUIP, {{"item_variable", "chosen"}}, "Take off chosen"},
			{UNEQUIP, {{"item", sword}, {"slot", "Weapon"}}, "Take off what is worn in Weapon"},
			{USE, {}, "Use (pick one)"}, {USE, {{"item", horn}}, "Use Horn when charge is full"},
			{USE, {{"item", potion}}, "Use Potion from the inventory"},
			{USE, {{"item_variable", "active"}, {"charge_variable", ""}, {"bag_path", there}}, "Use active from Hero"},
			{SHOW, {}, "Show (pick one)"}, {SHOW, {{"item", bread}, {"name_path", there}}, "Show Bread's name"},
			{SHOW, {{"item_variable", "it"}, {"picture_path", there}, {"name_path", there}, {"line_path", there}},
					"Show it's picture, name, line"},
			{PICK, {}, "item = an item from 0 not seen yet"},
			{PICK, {{"items", Array::make(sword, axe)}, {"not_seen_this_run", false}}, "item = an item from 2"},
			{OFFER, {{"store_in", ""}}, "(pick one) = an item offered from 0 not taken yet"},
			{GIVE, {}, "Give (pick one) to this machine"},
			{GIVE, {{"what", 1}, {"item", sword}, {"machine_path", there}}, "Take Sword back from Hero"},
			{NEW_RUN, {}, "Start a new run of items"}});
	// Which settings are offered depends on the item: a potion that is used up has no charge, and
	// a horn that is charged leaves no bag. With no item picked both sets are shown.
	expect_shown({{USE, {}, "item_variable item charge_variable not_ready_event bag_path none_left_event on_path"},
			{USE, {{"item", potion}}, "item_variable item bag_path none_left_event on_path"},
			{USE, {{"item", horn}}, "item_variable item charge_variable not_ready_event on_path"},
			{GIVE, {{"what", 1}}, "what item item_variable machine_path"}});
}

TEST_F(ItemsAtWorkTest, SayWhatIsMissing) {
	const NodePath there("../../Hero"), nobody("../Nobody");
	// Used up but without any When Used changes, which is a complaint of its own.
	const Ref<Resource> dust = item("Dust", {{"used_up", true}});
	// One item in each inventory, so that the last line can tell whether an action that complained
	// moved something all the same.
	pack->call("add", sword, 1);
	pack->call("add", dust, 1);
	worn->call("add", axe, 1);
	add("Bare");
	// Puts the usual paths in front of the row's own settings, so a row that names on_path again
	// has the last word, as the one with Nobody does.
	const auto on_hero = [&](Settings p_more) {
		p_more.insert(p_more.begin(), {{"worn_path", there}, {"on_path", NodePath("")}});
		return p_more;
	};
	// Each row mostly supplies what the row before it lacked, so it gets past that check and meets
	// the next one.
	expect_complaints({{EQUIP, {},
							   "Equip Item on Machine: it needs two Inventories, one with Slot Names for what is worn "
							   "and an ordinary one for what is carried, and the worn Inventory is missing."},
			{EQUIP, {{"worn_path", there}},
					"Equip Item on Machine: it needs two Inventories, one with Slot Names for what is worn and an "
					"ordinary one for what is carried, and the carried Inventory is missing."},
			{EQUIP, on_hero({{"from_path", there}}),
					"Equip Item on Machine: no item is picked, so there is nothing to wear."},
			{EQUIP, on_hero({{"from_path", there}, {"item", bread}}),
					"Equip Item on Machine: Bread goes in no slot Worn has."},
			{EQUIP, on_hero({{"from_path", there}, {"item", sword}, {"on_path", nobody}}),
					"Equip Item on Machine: the node named in On, Nobody, was not found, so there is nobody for Sword "
					"to change and it is not put on."},
			{UNEQUIP, {{"worn_path", there}},
					"Unequip Item on Machine: it needs two Inventories, one with Slot Names for what is worn and an "
					"ordinary one to put it back in, and the carried Inventory is missing."},
			{UNEQUIP, on_hero({{"to_path", there}}),
					"Unequip Item on Machine: no Slot is named and no item is picked, so it cannot tell"},
			{UNEQUIP, on_hero({{"to_path", there}, {"item", bread}}),
					"Unequip Item on Machine: no Slot is named and the item's Equips To is empty, so"},
			{UNEQUIP, on_hero({{"to_path", there}, {"slot", "Tail"}}),
					"Unequip Item on Machine: Worn has no slot called Tail, so nothing can be taken off it. Its Slot "
					"Names are Weapon, Head."},
			{UNEQUIP, on_hero({{"to_path", there}, {"slot", "Weapon"}, {"on_path", NodePath("../../Bare")}}),
					"Unequip Item on Machine: Bare has no Machine on it, so there is nobody whose changes to undo"},
			{USE, {}, "Use Item on Machine: no item is picked, so nothing is used."},
			{USE, {{"item", potion}},
					"Use Item on Machine: Potion is used up when used, but there is no Inventory to take it out of. "
					"Add an Inventory node under Self"},
			{USE, {{"item", dust}, {"bag_path", there}},
					"Use Item on Machine: Dust is used up when used, but it has no When Used changes"},
			{SHOW, {{"item", bread}, {"picture_path", there}},
					"Show Item on Machine: Hero is a Node2D, so no picture is shown."},
			{SHOW, {{"item", bread}, {"name_path", nobody}},
					"Show Item on Machine: the node named in Name, Nobody, was not found, so the item's name is not "
					"shown. Name wants a Label"},
			{SHOW, {{"line_path", there}, {"run_mode", 0}},
					"Show Item on Machine: Hero is a Node2D, so the item's line is not shown. Line wants a Label"},
			{PICK, {{"store_in", ""}}, "Pick Item on Machine has no Store In, so the item it picked was lost."},
			{OFFER, {{"store_in", ""}}, "Offer Item on Machine has no Store In"},
			{GIVE, {}, "Give Item on Machine: no item is picked, so nothing is given."},
			{GIVE, {{"what", 1}, {"item_variable", "it"}},
					"Give Item on Machine: it holds no item, so nothing is taken back.", {{"it", Variant()}}},
			{GIVE, {{"item", sword}, {"machine_path", nobody}},
					"Give Item on Machine: the node named in Machine was not found, so there is nobody to give it to"},
			{GIVE, {{"item", sword}, {"machine_path", NodePath("../../Bare")}},
					"Give Item on Machine: Bare has no Machine on it or above it, so"}});
	EXPECT_EQ(held(), "1 Axe / 1 Sword");
}

// ---- Worn ----

TEST_F(ItemsAtWorkTest, ASwordIsSwappedForAnother) {
	pack->call("add", sword, 1);
	pack->call("add", axe, 1);
	be_ready_to(make(EQUIP, {{"item_variable", "thing"}, {"equipped_event", "on"}, {"cannot_event", "no"}}),
			{{"damage", 10}, {"thing", Variant()}});
	// The sword adds 2 to the 10 on the machine, which makes 12.
	EXPECT_EQ(again_with(sword), Words{"on: Sword"});
	EXPECT_EQ(value("damage"), Variant(12));
	pack->call("add", bread, 1);
	// The pack is full, but the axe leaves its place to the sword.
	EXPECT_EQ(again_with(axe), Words{"on: Axe"});
	// The sword's 2 are taken off before the axe's 5 are added: 12 - 2 + 5 = 15.
	EXPECT_EQ(value("damage"), Variant(15));
	EXPECT_EQ(held(), "1 Axe / 1 Bread, 1 Sword");
	// The axe is already worn and the pack holds no other, so there is nothing to put on and
	// nothing changes.
	EXPECT_EQ(again_with(axe), Words{"no"});

	// One of two swords leaves no place.
	pack->call("add", sword, 1);
	// Taking one of the two swords still leaves a sword in its slot beside the bread, so the axe
	// coming off would find both slots taken. The swap is refused as a whole and the damage stays
	// at 15.
	EXPECT_EQ(again_with(sword), Words{"no"});
	EXPECT_EQ(value("damage"), Variant(15));
	EXPECT_EQ(held(), "1 Axe / 1 Bread, 2 Sword");
	// What is over its slots refuses even what came out of it.
	pack->set("slots", 1);
	EXPECT_EQ(again_with(sword), Words{"no"});
	EXPECT_EQ(held(), "1 Axe / 1 Bread, 2 Sword");
	// A refused swap is part of the game: it is told by the event and not by a warning.
	EXPECT_TRUE(warnings.empty());
}

TEST_F(ItemsAtWorkTest, WhatIsPickedFromAPackHasAName) {
	Label *label = add<Label>("Words");
	be_ready_to(make("SCSetTextAction", {{"node_path", label->get_path()}, {"text", "You take {thing}."}}),
			{{"thing", Variant()}});
	// A stack of two has to read like the single item, without its count.
	for (const Ref<Resource> &each : {sword, stack(sword, 2)}) {
		again_with(each);
		EXPECT_EQ(label->get_text(), "You take Sword.");
	}
}

// Loot has numbers of its own, and designers pick what it was made from.
TEST_F(ItemsAtWorkTest, ASwordFromTheLootIsWornWithItsOwnNumbers) {
	// The sword gets a path before the copy is made, so that there is something by which the copy
	// can be matched with it later.
	sword->set_path("res://sword.tres");
	Dictionary numbers;
	// One number for the sword's one change: 3 in place of 2, so wearing the copy gives 13 and not
	// 12.
	numbers["changes"] = Array::make(3);
	const Ref<Resource> found = ClassDB::class_call_static("SCDropLootAction", "with_numbers", sword, numbers);
	pack->call("add", found, 1);
	be_ready_to(make(EQUIP, {{"item", sword}, {"equipped_event", "on"}, {"cannot_event", "no"}}), {{"damage", 10}});
	EXPECT_EQ(again(), Words{"on: Sword"});
	EXPECT_EQ(value("damage"), Variant(13));
	// The action was given the plain sword, but the very copy from the pack is what ends up in the
	// slot.
	EXPECT_EQ(worn->call("worn", "Weapon"), Variant(found));
	// The next call makes a second machine on the hero. The damage stays with the first one, so
	// its pointer is kept and its path goes into on_path.
	Node *strong = machine;
	be_ready_to(make(UNEQUIP,
			{{"item", sword}, {"on_path", strong->get_path()}, {"taken_off_event", "off"}, {"cannot_event", "no"}}));
	EXPECT_EQ(again(), Words{"off: Sword"});
	// The copy's own 3 are taken back, which leads from 13 to 10. Taking back the plain sword's 2
	// would leave 11.
	EXPECT_EQ(strong->call("get_value", "damage"), Variant(10));
	EXPECT_EQ(held(), " / 1 Sword");
}

TEST_F(ItemsAtWorkTest, WhatTheLootGaveIsTakenBackByWhatItWasMadeFrom) {
	sword->set_path("res://sword.tres");
	Dictionary numbers;
	numbers["changes"] = Array::make(3);
	const Variant found = ClassDB::class_call_static("SCDropLootAction", "with_numbers", sword, numbers);
	be_ready_to(make(GIVE, {{"item_variable", "thing"}}), {{"damage", 10}, {"thing", Variant()}});
	// Copy, sword and copy again add 3, 2 and 3 to the 10, so the damage stands at 18 before
	// anything is taken back.
	for (const Variant &each : {found, Variant(sword), found}) {
		again_with(each);
	}
	Node *taker = machine;
	be_ready_to(make(GIVE, {{"what", 1}, {"item", sword}, {"machine_path", taker->get_path()}}));
	// First what is just so.
	for (const int left : {16, 13, 10, 10}) {
		again();
		EXPECT_EQ(taker->call("get_value", "damage"), Variant(left));
	}
}

TEST_F(ItemsAtWorkTest, AMachineBesideTheOneWithTheNumbersPutsThingsOn) {
	pack->call("add", sword, 1);
	// This machine only holds the damage and waits. The one that equips has no such variable, so
	// the change has to find its way to the other machine.
	be_ready_to(make("SCWaitAction"), {{"damage", 10}});
	Object *fighting = machine;
	be_ready_to(make(EQUIP, {{"item", sword}}));
	again();
	EXPECT_EQ(fighting->call("get_value", "damage"), Variant(12));
	// Looked at again a little later, because the change must not be added a second time once the
	// machines have run on.
	run(0.05);
	EXPECT_EQ(fighting->call("get_value", "damage"), Variant(12));
	EXPECT_TRUE(warnings.empty());
	// Taken straight out of the inventory with no unequip action involved. The change has to end
	// by itself within the next frames.
	worn->call("take", sword, 1);
	run(0.05);
	EXPECT_EQ(fighting->call("get_value", "damage"), Variant(10));
}

TEST_F(ItemsAtWorkTest, WhatIsWornComesOff) {
	be_ready_to(make(UNEQUIP, {{"item_variable", "thing"}, {"taken_off_event", "off"}, {"cannot_event", "no"}}),
			{{"damage", 10}, {"thing", Variant()}});
	worn->call("add", sword, 1);
	// The sword was put in after the machine had started, so its changes are applied by hand to
	// reach 12.
	script("tallowmere_items.gd")->call("apply_changes", machine, sword);
	// The axe would go in the same slot, but it is not what is worn there, so the sword stays on.
	EXPECT_EQ(again_with(axe), Words{"no"});
	// Bread and potion fill both slots of the pack. The sword then has nowhere to go and must keep
	// both its place and its 2 damage, until the bread is taken out.
	pack->call("put_back", bread, 1);
	pack->call("put_back", potion, 1);
	EXPECT_EQ(again_with(sword), Words{"no"});
	EXPECT_EQ(value("damage"), Variant(12));
	pack->call("take", bread, 1);
	EXPECT_EQ(again_with(sword), Words{"off: Sword"});
	EXPECT_EQ(value("damage"), Variant(10));
	EXPECT_EQ(held(), " / 1 Potion, 1 Sword");
}

// However it comes off, its changes end.
TEST_F(ItemsAtWorkTest, WhatIsTakenFromACharacterChangesItNoLonger) {
	const NodePath from("../Worn");
	for (const Ref<Resource> &taking : {make("SCRemoveItemAction", {{"item", sword}, {"bag_path", from}}),
				 make("SCMoveItemAction", {{"from_path", from}, {"to_path", NodePath("../Pack")}})}) {
		// Worn before the machine starts, so the machine picks the change up as it begins and
		// shows 12 straight away.
		worn->call("add", sword, 1);
		be_ready_to(taking, {{"damage", 10}});
		EXPECT_EQ(value("damage"), Variant(12));
		again();
		run(0.05);
		EXPECT_EQ(value("damage"), Variant(10));
		// The next round starts a new machine at 10. An old one left on the hero would have a
		// damage of its own.
		memdelete(machine);
	}
	// The first round removes its sword for good and the second moves one to the pack, so two
	// swords were worn but one is left.
	EXPECT_EQ(held(), " / 1 Sword");
}

// Whoever hears of a number that changes can do anything. Nothing is lost by it, and no change outlasts its sword.
TEST_F(ItemsAtWorkTest, NothingIsLostWhateverHappensWhileNumbersChange) {
	enum Meddling { FILL_THE_PACK, WEAR_ANOTHER, FREE_THE_PACK, FREE_WHAT_IS_WORN };
	struct Case {
		Meddling meddling;
		int damage;
		const char *held;
	};
	const Ref<Resource> club = item("Club", {{"equips_to", "Weapon"}, {"changes", list({change_of("damage", 1)})}});
	// The damage is 12 with the sword and 10 without it, so a limit of 11 lies between them. The
	// watch speaks up in the middle of the swap, when the sword is off and the axe not yet on.
	const Ref<Resource> watch = make("SCCheckAction",
			{{"condition", make("SCVariableCondition", {{"variable_name", "damage"}, {"test", 4}, {"value", 11}})},
					{"run_mode", EVERY_FRAME}, {"true_event", "weak"}});
	const NodePath there("../../Hero");
	const Ref<Resource> equip = make(EQUIP,
			{{"item", axe}, {"worn_path", there}, {"from_path", there}, {"on_path", there}, {"equipped_event", "on"},
					{"cannot_event", "no"}});
	// Bread in the only slot or a freed pack puts the sword back on, at 12. A club worn meanwhile
	// keeps the slot, at 10 + 1, and sword and axe both go to the pack. With the worn inventory
	// freed both go there too, at 10. The pack may end up over its one slot, since losing an item
	// would be worse.
	for (const Case &each :
			{Case{FILL_THE_PACK, 12, "1 Sword / 1 Bread, 1 Axe"}, Case{WEAR_ANOTHER, 11, "1 Club / 1 Sword, 1 Axe"},
					Case{FREE_THE_PACK, 12, "1 Sword / "}, Case{FREE_WHAT_IS_WORN, 10, " / 1 Sword, 1 Axe"}}) {
		pack->set("slots", 1);
		pack->call("add", axe, 1);
		worn->call("add", sword, 1);
		play(Array::make(watch), {{"damage", 10}}, hero);
		EXPECT_EQ(value("damage"), Variant(12));
		Node *fighter = machine;
		bool is_done = false;
		fighter->connect("event_sent", doing([&] {
			// Meddling can change the damage and so send further events. Only the first one may
			// act, or a freed inventory would be freed again.
			if (std::exchange(is_done, true)) {
				return;
			}
			switch (each.meddling) {
				case FILL_THE_PACK: pack->call("add", bread, 1); break;
				case WEAR_ANOTHER:
					worn->call("add", club, 1);
					script("tallowmere_items.gd")->call("apply_changes", fighter, club);
					break;
				case FREE_THE_PACK: memdelete(pack); break;
				case FREE_WHAT_IS_WORN: memdelete(worn); break;
			}
		}));
		// The swap runs on a node of its own, so machine now means that one. The fighter is
		// reached through its own pointer from here on.
		play(Array::make(equip), {}, add("Hand"));
		EXPECT_EQ(heard()[0], "no") << each.meddling;
		EXPECT_TRUE(is_done);
		EXPECT_EQ(fighter->call("get_value", "damage"), Variant(each.damage)) << each.meddling;
		// The pointer may belong to a freed inventory, so the hero is asked by name and a new one
		// is made where it is gone.
		pack = hero->has_node(NodePath("Pack")) ? pack : inventory("Pack", hero);
		worn = hero->has_node(NodePath("Worn")) ? worn : inventory("Worn", hero, {{"slot_names", list({"Weapon"})}});
		EXPECT_EQ(held(), each.held) << each.meddling;
		// Inventories that lived through this round are used in the next one, so they are emptied
		// and the fighter with its changed damage is freed.
		pack->call("empty");
		worn->call("empty");
		memdelete(fighter);
	}
}

// ---- Used ----

TEST_F(ItemsAtWorkTest, PotionsHealWhoeverDrinksThem) {
	pack->call("add", potion, 2);
	be_ready_to(make(USE, {{"item", potion}, {"none_left_event", "none"}}), {{"health", 50}});
	EXPECT_EQ(again(), Words());
	EXPECT_EQ(again(), Words());
	// Two potions of 20 each lead from 50 to 90. The third try finds the pack empty, sends its
	// event and heals nothing.
	EXPECT_EQ(value("health"), Variant(90));
	EXPECT_EQ(again(), Words{"none"});
	EXPECT_EQ(value("health"), Variant(90));

	// Somebody else hands it over; what doesn't leave the bag can be used again.
	Node *drinker = machine;
	// From here on a potion stays in the pack, so a single one can be used twice.
	potion->set("leaves_the_bag", false);
	pack->call("add", potion, 1);
	const Settings settings = {
			{"item", potion}, {"bag_path", NodePath("../../Hero")}, {"on_path", NodePath("../../Hero")}};
	// The same use stands twice in one state. The potion is taken from the hero's pack and works
	// on the hero, 90 + 20 + 20 = 130, while the healer's own health stays at 1.
	play(Array::make(make(USE, settings), make(USE, settings)), {{"health", 1}}, add("Healer"));
	EXPECT_EQ(value("health"), Variant(1));
	EXPECT_EQ(drinker->call("get_value", "health"), Variant(130));
	EXPECT_EQ(pack->call("count", potion), Variant(1));
	// With nobody there it drinks itself.
	play(Array::make(
				 make(USE, {{"item", potion}, {"bag_path", NodePath("../../Hero")}, {"on_path", NodePath("Nobody")}})),
			{{"health", 1}}, add("Alone"));
	// On names a node that doesn't exist, so the potion heals the machine that uses it: 1 + 20 =
	// 21.
	EXPECT_EQ(value("health"), Variant(21));
	EXPECT_EQ(warnings,
			Words{"Use Item on Machine: the node named in On, Nobody, was not found, so the item is used on "
				  "this machine instead."});
}

TEST_F(ItemsAtWorkTest, ActiveItemsGoOffOnceTheyAreCharged) {
	be_ready_to(make(USE, {{"item_variable", "thing"}, {"not_ready_event", "wait"}}),
			{{"thing", Variant()}, {"charge", 2}});
	// The variable holds no item yet, and that counts as not ready. No warning comes of it, as a
	// hero may well carry nothing to set off.
	EXPECT_EQ(again(), Words{"wait"});
	EXPECT_EQ(again_with(horn), Words{"wait"});
	// The horn needs 3 and there are 2, so it waits and what was gathered is kept.
	EXPECT_EQ(value("charge"), Variant(2));
	set_value("charge", 4);
	EXPECT_EQ(again(), Words{"blow: Horn"});
	// 4 is more than the 3 it needs, yet nothing is carried over: the charge falls to 0 and not to
	// 1.
	expect_same(value("charge"), 0, "charge");
	EXPECT_TRUE(warnings.empty());
}

// ---- Shown ----

TEST_F(ItemsAtWorkTest, AreShownAndClearedAgain) {
	const Ref<Texture2D> icon = memnew(PlaceholderTexture2D);
	bread->set("icon", icon);
	bread->set("line", "Fills you up.");
	bread->set("price", 7);
	horn->set("line", "Calls for help.");
	TextureRect *box = add<TextureRect>("Box");
	Button *name = add<Button>("Name");
	Label *line = add<Label>("Line");
	const NodePath to_box("../../Box"), to_name("../../Name"), to_line("../../Line");
	// The action keeps running, so putting another item in the variable is enough to change what
	// is shown.
	play(Array::make(make(SHOW,
				 {{"item_variable", "thing"}, {"picture_path", to_box}, {"name_path", to_name}, {"line_path", to_line},
						 {"store_price_in", "price"}, {"store_charge_in", "charge"}, {"store_active_in", "is_active"},
						 {"run_mode", 1}})),
			{{"thing", bread}, {"price", 0}, {"charge", 0}, {"is_active", false}}, hero);
	// Waits a little so that the action can catch up, then joins both texts and the three stored
	// values into one line to compare.
	const auto shown = [&] {
		run(0.05);
		return vformat("%s|%s|%s|%s|%s", name->get_text(), line->get_text(), value("price"), value("charge"),
				value("is_active"));
	};
	EXPECT_EQ(shown(), String("Bread|Fills you up.|7|0|false"));
	EXPECT_EQ(Variant(box->get_texture()), Variant(icon));
	set_value("thing", horn);
	// The horn has no price and no icon. Both have to be written all the same, or the bread's 7
	// and its picture would stay behind.
	EXPECT_EQ(shown(), String("Horn|Calls for help.|0|3|true"));
	EXPECT_TRUE(box->get_texture().is_null());
	set_value("thing", Variant());
	// An empty variable clears the texts and sets the stored values back to 0 and false.
	EXPECT_EQ(shown(), String("||0|0|false"));
}

// ---- Found ----

TEST_F(ItemsAtWorkTest, WhatIsOfferedIsSpentOnlyWhenItIsTaken) {
	// The gap in the shelf is never offered: after 60 tries only two names have come up.
	const Array shelf = Array::make(sword, Variant(), axe);
	const auto choose = [&](const char *p_kind) {
		// The variable starts at 5, so a null in it shows that the action cleared it and didn't
		// just leave it alone.
		be_ready_to(make(p_kind, {{"items", shelf}, {"none_left_event", "none"}}), {{"item", 5}});
		const Words words = again();
		const std::string chosen = value("item").stringify().utf8().get_data();
		// Frees the machine it made, so machine points to nothing usable after choose() returns.
		// That is why the taker is kept in a variable of its own.
		memdelete(machine);
		return words[0] == "none" ? "none, " + chosen : chosen;
	};
	const auto give = [&](const Ref<Resource> &p_item) {
		// The path leads to the pack, which has no machine, so the item goes to the one on the
		// hero above it.
		play(Array::make(make(
					 GIVE, {{"item", p_item}, {"machine_path", NodePath("../../Hero/Pack")}, {"item_event", "got"}})),
				{}, add("Giver"));
		EXPECT_EQ(heard()[0], std::string("got: ") + String(p_item->call("shown_name")).utf8().get_data());
	};
	std::map<std::string, int> offered;
	for (int i = 0; i < 60; i++) {
		offered[choose(OFFER)]++;
	}
	// Two items with even odds would come up about 30 times each, so more than 10 leaves plenty of
	// room for chance.
	EXPECT_GT(offered["Sword"], 10);
	EXPECT_GT(offered["Axe"], 10);
	EXPECT_EQ(offered.size(), 2u);

	// A machine without actions, there only to hold the damage that given items change.
	play(Array(), {{"damage", 10}}, hero);
	Node *taker = machine;
	const auto damage = [&] { return taker->call("get_value", "damage"); };
	give(sword);
	EXPECT_EQ(damage(), Variant(12));
	// The 60 offers before spent nothing. The sword is out now because it was given, and the axe
	// is all that remains.
	EXPECT_EQ(choose(OFFER), "Axe");
	give(axe);
	EXPECT_EQ(damage(), Variant(17));
	EXPECT_EQ(choose(OFFER), "none, <null>");
	EXPECT_EQ(choose(PICK), "none, <null>");
	// Taking the axe back lowers the damage by its 5, from 17 to 12.
	play(Array::make(make(GIVE, {{"what", 1}, {"item", axe}, {"machine_path", NodePath("../../Hero")}})), {},
			add("Thief"));
	EXPECT_EQ(damage(), Variant(12));

	play(Array::make(make(NEW_RUN)));
	const std::string first = choose(PICK), second = choose(PICK);
	// A picked item is spent by the picking alone: two picks give both items and the third finds
	// none. An offered one is spent only by being given.
	EXPECT_NE(first, second);
	EXPECT_EQ(choose(PICK), "none, <null>");
	// What stood in the shop but wasn't taken can be offered.
	EXPECT_NE(choose(OFFER), "none, <null>");
	// A new run forgets what was seen and taken, but the sword's 2 stay on the one who has it.
	EXPECT_EQ(damage(), Variant(12));
}

TEST_F(ItemsAtWorkTest, TheShelvesOfAShopOfferDifferentThings) {
	for (int shop = 0; shop < 10; shop++) {
		std::set<std::string> offered;
		for (int shelf = 0; shelf < 3; shelf++) {
			play(Array::make(make(OFFER, {{"items", Array::make(sword, axe, bread)}})), {{"item", Variant()}}, hero);
			offered.insert(value("item").stringify().utf8().get_data());
			// Each shelf is a new machine and nothing is taken from it, so what the other shelves
			// show has to be remembered outside of the machines.
			memdelete(machine);
		}
		// Three shelves and three items: one repeat would leave the set too small.
		EXPECT_EQ(offered, (std::set<std::string>{"Axe", "Bread", "Sword"}));
		// Ends this shop's turn. The next one has the same three items to offer and needs all of
		// them again.
		idle();
	}
}

TEST_F(ItemsAtWorkTest, AWeaponIsSeenInFrontOfABodyWhateverItsSize) {
	sword->set("icon", memnew(PlaceholderTexture2D));
	sword->set("damage", 1);
	// A small body, a large one and a small one whose shape is raised by 30. Only the large one
	// pushes the weapon outwards, by 64.
	const struct { float radius, feet, seen_from; } cases[] = {{10, 0, 0}, {80, 0, 64}, {10, 30, 0}};
	for (const auto &[radius, feet, seen_from] : cases) {
		CharacterBody2D *body = add<CharacterBody2D>("Boss");
		CollisionShape2D *shape = memnew(CollisionShape2D);
		const Ref<CircleShape2D> round = memnew(CircleShape2D);
		round->set_radius(radius);
		shape->set_shape(round);
		// Up is negative in 2D, so the shape moves above the body's origin and the weapon is
		// expected to rise by half as much.
		shape->set_position(Vector2(0, -feet));
		body->add_child(shape);
		inventory("Belt", body, {{"slot_names", list({"Weapon"})}})->call("add", sword, 1);
		play(Array::make(make("SCAttackAction")), {}, body);
		// Internal children are counted too, so nodes that the attack adds out of sight are found
		// here.
		const Array all = body->get_children(true);
		for (int64_t i = 0; i < all.size(); i++) {
			if (const Sprite2D *picture = Object::cast_to<Sprite2D>(live_node(all[i]))) {
				const float reach = 0.6f * 32;
				// The reach of 19.2 at an angle of 1 gives about 10.4 to the side and 16.2 up. The
				// large body therefore has its weapon at about 74.4, and the raised one at -15 -
				// 16.2 = -31.2.
				EXPECT_NEAR(picture->get_position().x, seen_from + reach * std::cos(1.0f), 0.1) << radius;
				EXPECT_NEAR(picture->get_position().y, -feet / 2 - reach * std::sin(1.0f), 0.1) << feet;
				EXPECT_TRUE(picture->is_visible());
			}
		}
		// The loop above checks nothing when there is no picture, so the count makes sure that the
		// weapon is among the children.
		EXPECT_EQ(all.size(), 5) << "shape, belt, machine, hit box and weapon";
		memdelete(body);
	}
}
