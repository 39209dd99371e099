// Games that are kept between one run and the next: variables, slots, and whole scenes.
#include "full_disk.h"
#include "media.h"
#include "saves_stage.h"
#include "script_stage.hpp"

#include "sc_machine.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/animation.hpp>
#include <godot_cpp/classes/animation_library.hpp>
#include <godot_cpp/classes/animation_player.hpp>
#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/audio_stream_player.hpp>
#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/cpu_particles2d.hpp>
#include <godot_cpp/classes/curve2d.hpp>
#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/path2d.hpp>
#include <godot_cpp/classes/point_light2d.hpp>
#include <godot_cpp/classes/rectangle_shape2d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_uid.hpp>
#include <godot_cpp/classes/sprite_frames.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/texture2d.hpp>

#include <filesystem>

using namespace stage;

namespace {

// Saves and loads games in real files and checks what is written, what comes back, and which
// events and warnings are given. The first part works with variables: act plays one action on a
// new machine, returns its events, and value then reads from that machine. The second part works
// with scenes: they are put together, stored as files and entered, then saved, changed and loaded,
// either at once or after a simulated next day. Global values belong to the SCMachine class and
// outlast machines and scenes, so tests that leave a node or an item in one clear it again.
// Warnings gather in one list, which has to be emptied before a later check can count afresh.
class SavingTest : public WithSaves<KindStage> {
protected:
	/// A machine with these variables that does it; gives the events that came.
	Words act(int p_what, const Settings &p_variables = {}, const Settings &p_more = {}) {
		// Each call makes a new machine and leaves it as the current one, so a value that is read
		// after a load comes from the machine that loaded.
		play(Array::make(make(SAVING, doing(p_what, p_more))), p_variables);
		return heard();
	}
	static Variant global(const char *p_name) {
		// Goes through ClassDB by name, the way by which a script reaches the static methods.
		return ClassDB::class_call_static("SCMachine", "global_value", p_name);
	}
	static void set_global(const char *p_name, const Variant &p_value) {
		ClassDB::class_call_static("SCMachine", "set_global_value", p_name, p_value);
	}
};

/// Numbers as places, so that all can be compared.
Vector2 to_vector(const Variant &value) {
	// A plain number becomes a vector along x, so the length of a difference works for angles as
	// it does for places.
	return value.get_type() == Variant::VECTOR2 ? (Vector2)value : Vector2((float)(double)value, 0);
}

// Both are complete lists. A comparison with them also fails if a second event came, such as
// worked followed by failed.
const std::vector<std::string> DONE = {"worked"}, REFUSED = {"failed"};

using FreshSavingTest = FreshScenesStage;

} // namespace

TEST_F(FreshSavingTest, TheFirstSaveHoldsUpNobody) { EXPECT_TRUE(is_changer_loaded_for(SAVING)); }

TEST_F(SavingTest, SaysWhatItKeeps) {
	const Array names = Array::make("score", "level");
	expect_summaries({
			{SAVING, {}, "Save every variable to save"},
			{SAVING, {{"what", LOAD}, {"variables", names}, {"slot", "slot2"}}, "Load score, level from slot2"},
			{SAVING, {{"what", DELETE}, {"slot_variable", "picked"}}, "Delete save"},
			{SAVING, {{"what", EXISTS}}, "Is there a save?"},
			{SAVING, {{"what", SAVE_THE_SCENE}}, "Save the scene to save"},
			{SAVING, {{"what", LOAD_THE_SCENE}}, "Load the scene from save"},
	});
	// A question whether there is a save has no use for a list of variables, so that setting is
	// hidden for it.
	expect_shown({
			{SAVING, {{"what", LOAD}}, "what slot slot_variable variables store_worked_in worked_event failed_event"},
			{SAVING, {{"what", EXISTS}}, "what slot slot_variable store_worked_in worked_event failed_event"},
	});
	// Saving reads the variables it lists; loading writes them and reads none.
	EXPECT_EQ(make(SAVING, {{"variables", names}})->call("variables_read"), Variant(PackedStringArray(names)));
	EXPECT_EQ(
			make(SAVING, {{"what", LOAD}, {"variables", names}})->call("variables_read"), Variant(PackedStringArray()));
}

TEST_F(SavingTest, ReadableAndTheSameValuesAgain) {
	// Nodes aren't saved, so a node in each global that other tests have left keeps it out of the
	// file. Otherwise the comparison with the exact text below would depend on which tests ran
	// before.
	for (const Variant &name : Array(ClassDB::class_call_static("SCMachine", "global_names"))) {
		set_global(String(name).utf8().get_data(), add("Nobody"));
	}
	EXPECT_EQ(act(SAVE, {{"score", 7}, {"name", "Ann"}, {"friend", add("Friend")}}), DONE);
	// A letter before each value keeps its type: s for text, i for whole numbers. The friend is a
	// node and is left out, and tallowmere_whole is true because no variables were listed.
	EXPECT_EQ(saved(), "{\n\t\"name\": \"s:Ann\",\n\t\"score\": \"i:7\",\n\t\"tallowmere_whole\": true\n}");
	EXPECT_EQ(act(LOAD, {{"score", 0}, {"name", ""}}), DONE);
	expect_same(value("score"), 7, "score");
	expect_same(value("name"), "Ann", "name");

	// Mixes types that plain JSON has no form for: a vector, a StringName beside a String, and
	// below a dictionary with a vector as its key.
	const Array list = Array::make(1, 2.5, Vector3(1, 2, 3), Array::make("x", StringName("y")));
	Dictionary table;
	table[Vector2i(1, 2)] = Color(1, 0, 0);
	act(SAVE, {{"list", list}, {"table", table}, {"share", 0.1}});
	// The loading machine starts with empty values of the same types, so what is found afterwards
	// can come from the file alone.
	act(LOAD, {{"list", Array()}, {"table", Dictionary()}, {"share", 0.0}});
	EXPECT_EQ(value("list"), Variant(list));
	EXPECT_EQ(value("table"), Variant(table));
	EXPECT_EQ(value("share"), Variant(0.1));
}

TEST_F(SavingTest, TakesFilesWrittenByHand) {
	struct Case {
		const char *text;
		Variant before;
		Variant after;
	};
	// What the variable held before decides the type: 12.9 read over the integer 3 gives 12, and
	// 12 read over 0.5 gives 12.0. Text such as "many" can't become a number and leaves the 3
	// alone. A variable that holds nothing takes the value as it comes.
	for (const Case &each : std::vector<Case>{
				 {"{\"score\": 12}", 3, 12},
				 {"{\"score\": 12.9}", 3, 12},
				 {"{\"score\": 12}", 0.5, 12.0},
				 {"{\"score\": \"many\"}", 3, 3},
				 {"{\"score\": \"i:12\"}", 3, 12},
				 {"{\"score\": \"i:12\"}", 0.5, 12.0},
				 {"{\"score\": \"s:x\"}", StringName("y"), StringName("x")},
				 {"{\"score\": null}", 3, 3},
				 {"{\"score\": \"s:x\"}", Variant(), "x"},
				 // One plain value makes a plain file.
				 {"{\"score\": \"s:x\", \"other\": 1}", "y", "s:x"},
				 {"{\"score\": {\"type\": \"Vector2\", \"args\": [1, 2]}, \"other\": 1}", Vector2(), Vector2(1, 2)},
		 }) {
		write(each.text);
		EXPECT_EQ(act(LOAD, {{"score", each.before}}), DONE) << each.text;
		expect_same(value("score"), each.after, each.text);
		// A name in the file that the machine doesn't have makes no new variable there.
		EXPECT_FALSE(machine->call("has_value", "other"));
	}
	// A list, a text cut short and an empty file hold no saved game, so the load fails as a whole
	// and the value stays.
	for (const char *text : {"[1]", "{\"score\": ", ""}) {
		write(text);
		EXPECT_EQ(act(LOAD, {{"score", 3}}), REFUSED) << text;
		EXPECT_EQ(value("score"), Variant(3));
	}
}

TEST_F(SavingTest, DamagedRecordsOfChangesAreNone) {
	// The record describes a speed of 5 with boots that multiply by 1 and mud that adds 0. Both
	// leave the number as it is, so 5 is right with the record and without it.
	const char *const whole = R"({"speed": "i:5", "tallowmere_stat speed": {"type": "Dictionary", "args": [
			"s:start", "f:5", "s:shown", "i:5", "s:multiplied", {"type": "Dictionary", "args": ["s:boots", "f:1"]},
			"s:added", {"type": "Dictionary", "args": ["s:mud", "f:0"]}]}})";
	// Takes out one piece at a time, so a record that is broken at any of these places has to be
	// dropped rather than half used.
	for (const char *lost : {R"("s:start")", R"("s:shown")", R"("s:added")", R"("s:mud")", R"("f:5")", R"("f:1")"}) {
		write(String(whole).replace(lost, "null"));
		play(Array::make(make(SAVING, doing(LOAD)),
					 make("SCModifyStatAction", {{"variable_name", "speed"}, {"amount", 3}})),
				{{"speed", 0}});
		// 5 from the file and 3 from the action that follows make 8. The action must not stumble
		// over what the load has left.
		expect_same(value("speed"), 8, lost);
	}
}

TEST_F(SavingTest, NoNodeIsSavedOrReplaced) {
	Node *wolf = add("Wolf");
	Array ring;
	// The list contains itself. The search for objects has to come to an end, and such a list is
	// treated as one that can't be saved.
	ring.push_back(ring);
	Dictionary table;
	table["who"] = Array::make(wolf);
	EXPECT_EQ(ClassDB::class_call_static(SAVING, "_holds_an_object", ring), Variant(true));
	// A list that holds itself would never be freed, as its own reference keeps it alive.
	ring.clear();
	// One node stands alone and the other lies in a list in a dictionary. Both variables are left
	// out whole, while the number beside them is saved.
	act(SAVE, {{"a", wolf}, {"b", table}, {"d", 1}});
	EXPECT_TRUE(saved().contains("\"d\""));
	EXPECT_FALSE(saved().contains("\"a\"") || saved().contains("\"b\""));
	set_global("saved_target", wolf);
	write("{\"a\": \"i:1\", \"global:saved_target\": \"i:1\"}");
	// The file has numbers for two names that now hold a node. Neither the machine's own variable
	// nor the global one may lose its node to them.
	act(LOAD, {{"a", wolf}});
	EXPECT_EQ(value("a"), Variant(wolf));
	EXPECT_EQ(global("saved_target"), Variant(wolf));
	// The global outlasts this test, and the node in it won't.
	set_global("saved_target", Variant());
}

TEST_F(SavingTest, GlobalsStandOnceAndComeBackToWhoeverHasThem) {
	const auto with = [&](const char *p_global) {
		return design(Array::make(state("Idle", Array())), Array::make(variable(p_global, 1, {{"is_global", true}})));
	};
	Node *purse = play_template(with("saved_coins"));
	purse->call("set_value", "saved_coins", 30);
	// This machine has no variables at all, yet the global one is in its save, marked with
	// "global:" since no machine of its own stands for it.
	act(SAVE);
	EXPECT_TRUE(saved().contains("\"global:saved_coins\": \"i:30\""));
	purse->call("set_value", "saved_coins", 0);
	act(LOAD);
	EXPECT_EQ(purse->call("get_value", "saved_coins"), Variant(30));
	EXPECT_EQ(global("saved_coins"), Variant(30));

	// Calls the parts by hand as a script does: ask for the path first, then save and load with
	// it.
	const Variant path = make(SAVING)->call("_path", purse);
	EXPECT_EQ(path, Variant(FILE_PATH));
	EXPECT_EQ(make(SAVING)->call("_save", purse, path), Variant(true));
	// The purse has the variable itself, so it stands under its own name. It must not be there a
	// second time with the prefix, or the two could differ on loading.
	EXPECT_TRUE(saved().contains("\"saved_coins\": \"i:30\""));
	EXPECT_FALSE(saved().contains("global:saved_coins"));
	purse->call("set_value", "saved_coins", 0);
	EXPECT_EQ(make(SAVING)->call("_load", purse, path), Variant(true));
	EXPECT_EQ(global("saved_coins"), Variant(30));
	// Neither written nor read when the variables are listed.
	act(SAVE, {{"score", 1}}, {{"variables", Array::make("score")}, {"slot", "listed"}});
	EXPECT_EQ(saved("user://tallowmere/listed.json"), "{\n\t\"score\": \"i:1\",\n\t\"tallowmere_whole\": false\n}");
}

TEST_F(SavingTest, AllValuesStandBeforeAnybodyHearsOfOne) {
	// Health comes before what limits it, and somebody looks at both as soon as it changes.
	const Ref<Resource> healthy =
			make("SCCompareCondition", {{"first_variable", "health"}, {"second_variable", "fit"}});
	const Ref<Resource> look =
			make("SCCheckAction", {{"condition", healthy}, {"run_mode", EVERY_FRAME}, {"true_event", "fit"}});
	// Health may not exceed max_health, which starts at 100 and comes later in the list. Set one
	// by one, a saved health of 150 would be cut to 100 before the new limit arrived.
	const Ref<Resource> hero = design(Array::make(state("Idle", Array::make(look))),
			Array::make(variable("fit", 110), variable("health", 100, {{"never_above", "max_health"}}),
					variable("max_health", 100)));
	write("{\"health\": \"i:150\", \"max_health\": \"i:150\"}");
	play_template(hero);
	Variant seen;
	// The event is sent as soon as the look finds the health high enough. Reading the other
	// variable at that moment shows whether the load was already complete.
	machine->connect("event_sent", answering([&](const Variant **, int) {
		seen = value("max_health");
		return Variant();
	}));
	const Ref<Resource> load = make(SAVING, {{"what", LOAD}});
	EXPECT_EQ(load->call("_load", machine, FILE_PATH), Variant(true));
	EXPECT_EQ(value("health"), Variant(150));
	// Still 100 here would mean that somebody was told between two values.
	EXPECT_EQ(seen, Variant(150));
	// The limit itself is still in force: 500 with a limit of 120 gives 120.
	write("{\"health\": \"i:500\", \"max_health\": \"i:120\"}");
	load->call("_load", machine, FILE_PATH);
	EXPECT_EQ(value("health"), Variant(120));
}

TEST_F(SavingTest, AFullDiskCostsNoSave) {
	// Longer than the largest room tried below, 2000, so the save can't fit in any of the three
	// cases.
	const String text = String("x").repeat(3000);
	ASSERT_EQ(act(SAVE, {{"score", 7}}), DONE);
	for (const int left : {0, 10, 2000}) {
		Words events;
		{
			// The disk is full for as long as this object lives. The inner block ends it before
			// the load below.
			const FullDisk full(left);
			events = act(SAVE, {{"score", 8}, {"text", text}}, {{"store_worked_in", "worked"}});
		}
		EXPECT_EQ(events, REFUSED) << left;
		EXPECT_EQ(value("worked"), Variant(false));
		// The older save still reads 7, so the file can't have been cut or overwritten before the
		// new one was complete.
		EXPECT_EQ(act(LOAD, {{"score", 0}}), DONE);
		EXPECT_EQ(value("score"), Variant(7));
	}
}

TEST_F(SavingTest, SlotsAreFilesOfTheirOwn) {
	// In an empty folder there is nothing to find, delete or load, and the three say so by their
	// event without a warning.
	EXPECT_EQ(act(EXISTS), REFUSED);
	EXPECT_EQ(act(DELETE), REFUSED);
	EXPECT_EQ(act(LOAD), REFUSED);
	// The slot's name is taken from the variable, here the number 2, which makes 2.json.
	act(SAVE, {{"slot_number", 2}}, {{"slot_variable", "slot_number"}});
	// The named variable doesn't exist, so the slot setting counts. Its slash and colon must not
	// lead into another folder, and the count of two files below shows that they don't.
	act(SAVE, {}, {{"slot", "my/slot:1"}, {"slot_variable", "nothing"}});
	const PackedStringArray files = DirAccess::get_files_at("user://tallowmere");
	EXPECT_EQ(files.size(), 2);
	EXPECT_TRUE(files.has("2.json"));
	EXPECT_EQ(act(EXISTS, {}, {{"slot", "2"}}), DONE);
	// The scene's file alone is a save, too.
	std::filesystem::rename(user_folder / "tallowmere/2.json", user_folder / "tallowmere/2.scene.json");
	EXPECT_EQ(act(EXISTS, {}, {{"slot", "2"}}), DONE);
	// One file is left of this slot and deleting it is enough for success. The question after it
	// must find nothing of either kind.
	EXPECT_EQ(act(DELETE, {}, {{"slot", "2"}}), DONE);
	EXPECT_EQ(act(EXISTS, {}, {{"slot", "2"}}), REFUSED);
	EXPECT_EQ(warnings, Words());
	// As a menu's choice is, once a new game was loaded.
	act(SAVE, {{"picked", ""}}, {{"slot_variable", "picked"}});
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_NE(warnings[0].find("the slot has no name"), std::string::npos) << warnings[0];
}

TEST_F(SavingTest, OthersKeepWhatTheyListInTheSameSlot) {
	// Saves or loads one listed variable on a machine of its own and gives the value that the
	// machine holds afterwards, so the same helper serves both ways.
	const auto keep = [&](const char *p_name, const Variant &p_value, int p_what = SAVE) {
		act(p_what, {{p_name, p_value}}, {{"variables", Array::make(p_name)}});
		return value(p_name);
	};
	// One was written by hand.
	write("{\"best\": 7}");
	// Saves with a list change their own entry and leave the others in the file: volume, health
	// and the hand-written best end up side by side.
	keep("volume", 0.5);
	keep("health", 3);
	keep("health", 4);
	EXPECT_EQ(keep("best", 0, LOAD), Variant(7));
	// The machine starts with 1.0, so 0.5 can only come from the file.
	EXPECT_EQ(keep("volume", 1.0, LOAD), Variant(0.5));
	EXPECT_EQ(keep("health", 0, LOAD), Variant(4));
	// There is nothing to save of a node, nor is what was there before.
	keep("health", add("Friend"));
	// The old 4 has to go as well. Left in the file it would come back on the next load as if it
	// still held.
	EXPECT_FALSE(saved().contains("health"));
	EXPECT_TRUE(warnings.empty());

	// Saves everything twice. The first removes what others had listed and says so; the second
	// finds nothing of theirs any more, so there is one warning in the end.
	for (int i = 0; i < 2; i++) {
		act(SAVE, {{"gold", 1}});
		EXPECT_FALSE(saved().contains("best") || saved().contains("volume"));
	}
	EXPECT_EQ(warnings,
			Words{"save.json also held best, volume, which another Save had kept there and which is gone now. "
				  "Give each its own Slot."});
	warnings.clear();
	// What its own actions are still to make was its own before, too.
	write("{\"for each step\": 2, \"foe\": 1, \"foes\": [], \"heard\": 3}");
	play(Array::make(make(SAVING, doing(SAVE)), make("SCArrayAction", {{"list_variable", "foes"}}),
			make("SCForEachAction", {{"list_variable", "foes"}, {"store_item_in", "foe"}})));
	// The list, the item and the step belong to actions in this very machine, which just haven't
	// written them yet. Of the four names in the file, heard alone is somebody else's.
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_EQ(warnings[0].find("save.json also held heard, which"), 0u) << warnings[0];
}

TEST_F(SavingTest, AKeeperAndAMenuMaySaveTheWholeGameInOneSlot) {
	// The second machine lacks prompt and best, so both vanish from the file. The first saved the
	// whole game too and asked for nothing in particular, so nobody is warned.
	act(SAVE, {{"prompt", "Buy?"}, {"best", 7}});
	act(SAVE, {{"gold", 1}});
	EXPECT_EQ(warnings, Words());
	// But what somebody lists is missed.
	act(SAVE, {{"best", 7}}, {{"variables", Array::make("best")}});
	// Now best was saved by name, which tells that somebody counts on it.
	act(SAVE, {{"gold", 1}});
	EXPECT_EQ(warnings,
			Words{"save.json also held best, which another Save had kept there and which is gone now. Give each its "
				  "own "
				  "Slot."});
}

TEST_F(SavingTest, SaysWhichItemsItLeavesOut) {
	// The item is made by a script and belongs to no file, so a save of variables has no way to
	// name it.
	const Ref<Resource> axe = compiled("static func item() -> SCItem:\n\treturn SCItem.new()\n")->call("item");
	Dictionary by_item;
	by_item[axe] = 1;
	const auto save = [&](const Settings &p_more, const Settings &p_variables) {
		// The scene is saved after the variables in the same state, into the slot "level". A
		// warning therefore depends on whether the first action uses that slot as well.
		play(Array::make(make(SAVING, doing(SAVE, p_more)), make(SAVING, doing(SAVE_THE_SCENE, {{"slot", "level"}}))),
				p_variables);
		// Hands out the warnings and leaves the list empty for the next call.
		return std::exchange(warnings, {});
	};
	// The item is found directly, in a list within a list, and as the key of a dictionary. The
	// friend is a node, which is left out without a word.
	EXPECT_EQ(save({},
					  {{"axe", axe}, {"bag", Array::make(Array::make(axe))}, {"friend", add("Friend")},
							  {"price", by_item}}),
			(Words{"Save Game on Machine: the variable axe holds an item or another resource, so it isn't saved. Also "
				   "use "
				   "Save The Scene with the same Slot, which keeps it.",
					"Save Game on Machine: the variable bag holds an item or another resource, so it isn't saved. Also "
					"use Save The Scene with the same Slot, which keeps it.",
					"Save Game on Machine: the variable price holds an item or another resource, so it isn't saved. "
					"Also "
					"use Save The Scene with the same Slot, which keeps it."}));
	// Both go into one slot here, so the scene's file keeps the axe and there is nothing to warn
	// of.
	EXPECT_EQ(save({{"slot", "level"}}, {{"axe", axe}}), Words{});
	// Nothing else keeps global ones.
	set_global("saved_axe", axe);
	const Words told = save({{"slot", "level"}}, {});
	// Cleared before the checks, since a failed ASSERT leaves the test at once and the axe would
	// stay in the global.
	set_global("saved_axe", Variant());
	ASSERT_EQ(told.size(), 1u);
	EXPECT_NE(told[0].find("the variable saved_axe holds an item"), std::string::npos) << told[0];
}

TEST_F(SavingTest, AListedGlobalIsNewForThoseWithoutIt) {
	Node *purse = play_template(design(
			Array::make(state("Idle", Array())), Array::make(variable("saved_coins", 1, {{"is_global", true}}))));
	// Puts the coins down as 1 under their global name.
	act(SAVE);
	purse->call("set_value", "saved_coins", 30);
	// The purse saves its coins by name. The entry for those without the variable has to follow,
	// or the load below, by a machine that doesn't have it, would bring back 1 instead of 30.
	make(SAVING, {{"variables", Array::make("saved_coins")}})->call("_save", purse, FILE_PATH);
	purse->call("set_value", "saved_coins", 0);
	act(LOAD);
	EXPECT_EQ(global("saved_coins"), Variant(30));
}

TEST_F(SavingTest, AWholeGameIsWhatItWasThenAndAListChangesOnlyWhatIsInIt) {
	const auto idle = [&](const std::vector<Ref<Resource>> &p_variables) {
		Array all;
		for (const Ref<Resource> &each : p_variables) {
			all.push_back(each);
		}
		return play_template(design(Array::make(state("Idle", Array())), all));
	};
	const auto shared = [&](const char *p_name) { return variable(p_name, 1, {{"is_global", true}}); };
	// The hero shares coins and volume but keeps keys for himself, starting at 5. The level
	// further down shares a variable that is also called saved_keys.
	Node *hero = idle({shared("saved_coins"), shared("saved_volume"), variable("saved_keys", 5)});
	// Five values in a fixed order: the globals coins, volume, keys and dragon, then the hero's
	// own keys. The expected lists below are to be read like this.
	const auto all = [&] {
		Array values;
		for (const char *name : {"saved_coins", "saved_volume", "saved_keys", "saved_dragon"}) {
			values.push_back(global(name));
		}
		values.push_back(hero->call("get_value", "saved_keys"));
		return Variant(values);
	};
	const auto save = [&](int p_what, Node *p_machine, const char *p_path, const Array &p_names = Array()) {
		return make(SAVING, {{"variables", p_names}})->call(p_what == SAVE ? "_save" : "_load", p_machine, p_path);
	};
	const char *const options = "user://tallowmere/options.json";
	hero->call("set_value", "saved_coins", 20);
	// The whole game as of now: 20 coins, volume 1 and the hero's own 5 keys. Dragon and the
	// shared keys aren't known yet.
	save(SAVE, hero, FILE_PATH);

	// A level that comes later has a global variable with the name of one that the hero has for himself.
	Node *level = idle({shared("saved_keys"), shared("saved_dragon")});
	for (const char *name : {"saved_coins", "saved_volume", "saved_keys", "saved_dragon"}) {
		set_global(name, 7);
	}
	set_global("tallowmere_quest Hunt", "1 0 1");
	hero->call("set_value", "saved_keys", 8);
	// A file that holds the volume alone, with 7. Whoever loads it changes nothing else, quests
	// included.
	save(SAVE, hero, options, Array::make("saved_volume"));
	Node *menu = idle({variable("picked", 1)});
	const Variant now = all();
	save(LOAD, menu, options);
	EXPECT_EQ(all(), now);
	EXPECT_EQ(global("tallowmere_quest Hunt"), Variant("1 0 1")) << "quests go on";

	save(LOAD, menu, FILE_PATH);
	// Coins and volume come from the file. Shared keys and dragon weren't there when it was saved,
	// so they go back to the 1 they start with, and the hero's own 8 stays because the menu did
	// the loading.
	EXPECT_EQ(all(), Variant(Array::make(20, 1, 1, 1, 8))) << "by a menu that has none of them";
	EXPECT_FALSE(menu->call("has_value", "saved_coins"));
	// The quest began after the save, so a whole game takes it back.
	EXPECT_EQ(global("tallowmere_quest Hunt"), Variant());
	save(LOAD, menu, options);
	save(LOAD, hero, FILE_PATH, Array::make("saved_keys"));
	// The options bring the volume back to 7, and the hero loads his keys by name and gets 5. The
	// other three stay.
	EXPECT_EQ(all(), Variant(Array::make(20, 7, 1, 1, 5)));

	// With the level goes the last machine that has a dragon, so the next whole load removes the
	// value instead of resetting it.
	memdelete(level);
	save(LOAD, menu, FILE_PATH);
	EXPECT_EQ(global("saved_dragon"), Variant()) << "nobody has it any more";
}

TEST_F(SavingTest, BoostsOfTheGameRunOutWhoeverLoadsThem) {
	Node *hero = play_template(design(Array::make(state("Drinking",
											  Array::make(make("SCModifyStatAction",
													  {{"variable_name", "saved_speed"}, {"source", "potion"},
															  {"amount", 5.0}, {"for_seconds", 1.0}})))),
			Array::make(variable("saved_speed", 10, {{"is_global", true}}))));
	// The potion adds 5 for one second. After 0.6 of it the save is made, with 0.4 left.
	run(0.6);
	act(SAVE);
	memdelete(hero);
	// Longer than the rest of it, as if the program had started anew.
	run(0.6);
	act(LOAD, {{"picked", 1}});
	// The hero who drank it is freed, yet the boost is back at 10 + 5. The machine that loads has
	// nothing but a variable of its own.
	EXPECT_EQ(global("saved_speed"), Variant(15));
	// 0.5 is more than the remaining 0.4 but less than a full second, so a boost that started anew
	// would still show 15.
	run(0.5);
	EXPECT_EQ(global("saved_speed"), Variant(10));
}

TEST_F(SavingTest, ResourcesAreFoundInOtherFolders) {
	ResourceUID *names = ResourceUID::get_singleton();
	const int64_t id = names->create_id();
	// The engine knows the file by this number as well as by its path. Giving the number another
	// path below stands for moving the file to another folder.
	names->add_id(id, "res://cave.tres");
	set_global("tallowmere_quest res://cave.tres", "1 0 1");
	const String own = names->id_to_text(id), text = "See res://nowhere \"now\"";
	// Four kinds of text: a path, a path with a part behind "::", the number written as text, and
	// a sentence that merely contains a path. The first two have to follow the file and the others
	// must stay as they are.
	act(SAVE, {{"path", "res://cave.tres"}, {"part", "res://cave.tres::5"}, {"own", own}, {"text", text}});
	names->set_id(id, "res://levels/cave.tres");
	act(LOAD, {{"path", ""}, {"part", ""}, {"own", ""}, {"text", ""}});
	EXPECT_EQ(value("path"), Variant("res://levels/cave.tres"));
	EXPECT_EQ(value("part"), Variant("res://levels/cave.tres::5"));
	EXPECT_EQ(value("own"), Variant(own));
	EXPECT_EQ(value("text"), Variant(text));
	// The path is part of this global's name, so here the name has to change and not the value.
	EXPECT_EQ(global("tallowmere_quest res://levels/cave.tres"), Variant("1 0 1"));
	// A file that was made again has another name then.
	names->remove_id(id);
	act(LOAD, {{"path", ""}});
	// The number leads nowhere now, so the path that was saved beside it is used.
	EXPECT_EQ(value("path"), Variant("res://cave.tres"));
}

TEST_F(SavingTest, HelpersSayWhatTheyWereNotGiven) {
	const auto ask = [](const char *p_name, const Array &p_arguments) {
		return ClassDB::class_call_static("SCMachineBase", "native_helper", p_name, p_arguments);
	};
	EXPECT_EQ(ask("save_game_save", Array()), Variant(false));
	EXPECT_EQ(ask("save_game_load", Array::make(make(SAVING), Variant(), FILE_PATH)), Variant(false));
	EXPECT_EQ(ask("save_game_path", Array::make(Variant(), Variant())), Variant(""));
	EXPECT_EQ(ask("save_game_holds_an_object", Array()), Variant(false));
	// One error for each of the four questions. The answers are still false or empty, so a caller
	// goes on with something usable.
	EXPECT_EQ(take_errors(), 4u);
}

// ---- Scenes ----

TEST_F(SavingScenesTest, NobodyBeginsInTheMidstOfALoad) {
	// A title that looks how many coins there are stands below the machine that loads them.
	write("{\"coins\": \"i:500\", \"lives\": \"i:12\", \"tallowmere_global\": [\"s:coins\", \"s:lives\"], "
		  "\"tallowmere_whole\": true}");
	const auto shared = [&](const char *p_name) { return variable(p_name, 0, {{"is_global", true}}); };
	const auto beginning_with = [&](const Ref<Resource> &p_action, const Array &p_variables) {
		return design(Array::make(state("Beginning", Array::make(p_action))), p_variables);
	};
	// Operation 1 adds, so the menu's first state makes coins + lives.
	const Ref<Resource> reward =
			make("SCSetVariableAction", {{"variable_name", "coins"}, {"operation", 1}, {"value_variable", "lives"}});
	Node *top = put("Start");
	// The loader stands above the menu, so it loads before the menu's machine has begun.
	put("Loader", top, Vector2(), beginning_with(make(SAVING, {{"what", LOAD}}), Array::make(variable("other", 1))));
	put("Menu", top, Vector2(), beginning_with(reward, Array::make(shared("coins"), shared("lives"))));
	file("res://start.tscn", top);
	change("res://start.tscn");
	// 500 + 12 from the file. Had the menu begun first, it would have added two values that the
	// load then replaced, and 500 would stand here.
	EXPECT_EQ(held("Menu", "coins"), Variant(512));
}

// A later version of the game shares what was the loader's own, so others are asked for it as they are about to begin.
TEST_F(SavingScenesTest, NobodyBeginsInTheMidstOfALoadedScene) {
	const auto shared = [&](const char *p_name) { return variable(p_name, 0, {{"is_global", true}}); };
	// Operation 0 sets the sum and 1 adds to it, so the two actions together make coins + lives.
	const auto reckon = [&](int p_operation, const char *p_with) {
		return make("SCSetVariableAction",
				{{"variable_name", "sum"}, {"operation", p_operation}, {"value_variable", p_with}});
	};
	// The two variables are kept at hand because they are changed further down, after the scene
	// was saved.
	const Ref<Resource> coins = variable("coins", 500), lives = variable("lives", 12);
	Node *top = put("Start");
	put("Loader", top, Vector2(),
			design(Array::make(state("Loading", Array::make(make(SAVING, {{"what", LOAD_THE_SCENE}})))),
					Array::make(coins, lives)));
	put("Menu", top, Vector2(),
			design(Array::make(state("Adding", Array::make(reckon(0, "coins"), reckon(1, "lives")))),
					Array::make(shared("coins"), shared("lives"), shared("sum"))));
	file("res://start.tscn", top);
	change("res://start.tscn");
	ASSERT_EQ(held("Menu", "sum"), Variant(3));
	// The machine that did the saving is freed, so it isn't around for what follows.
	memdelete(act(SAVING, {{"what", SAVE_THE_SCENE}}));
	give("Menu", "sum", 0);
	// The scene's design refers to these same resources, so the change reaches the scene that is
	// entered next. The saved 500 and 12 are still the loader's own in the file.
	coins->set("is_global", true);
	lives->set("is_global", true);
	change(TITLE);
	change("res://start.tscn");
	EXPECT_EQ(held("Menu", "lives"), Variant(12));
	// The save has the menu already in its state. It takes that up without running the actions
	// again, so the sum stays at the saved 0 although the lives arrive.
	EXPECT_EQ(held("Menu", "sum"), Variant(0)) << "it had begun before";
}

TEST_F(SavingScenesTest, WhoeverWasBeatenSinceThenIsThereInALoadedGame) {
	// Variables alone are saved here, without a record of the scene.
	act(SAVING, {});
	memdelete(in_scene("Grey"));
	change(CAVE);
	change(VILLAGE);
	// Going away and coming back remembers who was beaten. This is the memory that the load has to
	// clear.
	ASSERT_EQ(in_scene("Grey"), nullptr);
	change(CAVE);
	// The load happens in the cave, so the village isn't touched until it is entered again.
	act(SAVING, {{"what", LOAD}});
	change(VILLAGE);
	EXPECT_NE(in_scene("Grey"), nullptr);
}

TEST_F(SavingScenesTest, WhatTheSavedSceneKeepsIsNotLost) {
	act(SAVING, {}, {{"prompt", "Rest?"}});
	act(SAVING, {{"what", SAVE_THE_SCENE}});
	// Neither prompt nor the first save's other values are in this machine, but the scene's file
	// in the same slot has them, so nothing counts as lost.
	act(SAVING, {}, {{"picked", 1}});
	EXPECT_EQ(warnings, Words{});
}

// "Continue" in a title, and "Try again" in a level.
class LoadingElsewhereTest : public SavingScenesTest {
protected:
	static constexpr const char *MILL = "res://mill.tscn";

	/// The game is saved in a mill, whose miller has greeted the hero.
	void SetUp() override {
		SavingScenesTest::SetUp();
		Node *mill = put("Mill");
		put("Hero", mill, Vector2(1, 1), hero_design);
		put("Miller", mill, Vector2(),
				design(Array::make(state("Greeting",
										   Array::make(make("SCSetVariableAction",
												   {{"variable_name", "greeted"}, {"operation", 1}, {"value", 1}})),
										   Array::make(transition("FINISHED", "Grinding"))),
							   state("Grinding", Array())),
						Array::make(variable("greeted", 0, {{"is_global", true}}))));
		file(MILL, mill);
		// The value outlasts the scene, and an earlier test may have left it at 1. It has to be 0
		// before the miller greets.
		SCMachine::set_global_value("greeted", 0);
		change(MILL);
		// Differs from the place and health that the scene begins with, so a scene that was merely
		// entered can't pass for a loaded one.
		in_scene("Hero")->set("position", Vector2(70, 7));
		give("Hero", "health", 4);
		memdelete(act(SAVING, doing(SAVE_THE_SCENE)));
	}
	static Ref<Resource> loading(const Settings &p_settings = {}) {
		Settings all = p_settings;
		all.push_back({"what", LOAD_THE_SCENE});
		return make(SAVING, all);
	}
	/// A machine that does it on "load".
	void load(const Array &p_actions, Node *p_parent) {
		// Waits in its first state, so the loading state is entered by an event, as it is after a
		// click in a menu.
		play_states(Array::make(state("Playing", Array(), Array::make(transition("load", "Loading"))),
							state("Loading", p_actions, Array::make(transition("FINISHED", "Playing")))),
				{}, p_parent);
		machine->set_name("Loader");
		// One of the cases pauses the game before it loads, and the machine has to go on in that
		// pause.
		machine->set("process_mode", Node::PROCESS_MODE_ALWAYS);
		run(0.1);
		machine->call("send_event", "load");
	}
	void expect_the_mill(const std::string &p_how) {
		ASSERT_EQ(running(), "Mill") << p_how;
		EXPECT_EQ(place_of("Hero"), Vector2(70, 7)) << p_how;
		EXPECT_EQ(held("Hero", "health"), Variant(4)) << p_how;
		EXPECT_EQ(state_of("Miller"), "Grinding") << p_how;
		// The miller adds 1 in his first state. A load that let him begin again would make it 2.
		EXPECT_EQ(SCMachine::global_value("greeted"), Variant(1)) << p_how;
		EXPECT_FALSE(tree->is_paused()) << p_how;
	}
};

TEST_F(LoadingElsewhereTest, TheGameGoesToTheSceneThatWasSaved) {
	const auto going_to = [&](const char *p_path) {
		// The arrival names the miller, who stands at (0, 0). If it still counted after a load,
		// the hero would be there instead of at (70, 7).
		return make(CHANGE, {{"scene_path", p_path}, {"fade_seconds", 0.1}, {"arrive_at", "Miller"}});
	};
	const struct {
		const char *how;
		Array actions;
	} cases[] = {
			{"plainly", Array::make(loading())},
			{"with a fade", Array::make(loading(), going_to(MILL))},
			{"on the way there", Array::make(going_to(MILL), loading())},
			{"with the fade of another way", Array::make(going_to(VILLAGE), loading())},
			{"with the fade of another way behind it", Array::make(loading(), going_to(VILLAGE))},
			{"from a pause menu", Array::make(make("SCPauseGameAction"), loading())},
	};
	// Six ways from two scenes. The scene that is left takes the loading machine with it, so a new
	// one is made in each round.
	for (const char *from : {TITLE, CAVE}) {
		for (const auto &each : cases) {
			change(from);
			load(each.actions, scene());
			run(0.4);
			expect_the_mill(std::string(each.how) + " from " + from);
		}
	}
	change(CAVE);
	// This machine hangs below the root and outlasts the change of scenes, so it can also show
	// that its state finishes and leads back to Playing.
	load(Array::make(loading()), tree->get_root());
	run(0.1);
	expect_the_mill("outside of the scenes");
	EXPECT_EQ(machine->get("current_state").stringify(), "Playing");
	// No scene frees this one.
	memdelete(machine);
	EXPECT_EQ(warnings, Words());
}

// The way there isn't needed any more, and would begin the level anew.
TEST_F(LoadingElsewhereTest, AGameThatIsLoadedWhereItWasSavedStaysThere) {
	in_scene("Hero")->set("position", Vector2());
	load(Array::make(loading(), make(CHANGE, {{"scene_path", MILL}, {"fade_seconds", 0.1}})), scene());
	Node *before = scene();
	run(0.4);
	expect_the_mill("in the mill");
	// The same node as before, so the scene was changed in place and not made again.
	EXPECT_EQ(scene(), before);
}

TEST_F(LoadingElsewhereTest, ALevelThatOnlyLooksIsntLeft) {
	change(CAVE);
	// No event leads to this load as it does in the helper, so a save that lies in another scene
	// is refused and the cave stays.
	act(SAVING, doing(LOAD_THE_SCENE));
	EXPECT_EQ(heard(), REFUSED);
	// Who dies as he arrives means it.
	Node *pit = put("Pit");
	put("Hero", pit, Vector2(),
			design(Array::make(state("Falling", Array(), Array::make(transition("hit", "Dead"))),
					state("Dead", Array::make(loading()), Array::make(transition("FINISHED", "Falling"))))))
			->add_to_group("player", true);
	file("res://pit.tscn", pit);
	act(CHANGE, {{"scene_path", "res://pit.tscn"}});
	// The change of scenes takes a while, so this waits until the pit is the running scene before
	// it sends anything.
	while (running() != "Pit") {
		run(0.01);
	}
	send("Hero", "hit");
	run(0.2);
	expect_the_mill("from the pit");
	EXPECT_EQ(warnings, Words());
}

// The record tells nothing of the machines in an open menu.
TEST_F(LoadingElsewhereTest, APageOfSlotsLooksWhatIsInThem) {
	const char *const path = "res://shop.tscn";
	// 0 shows the page and 1 hides it.
	const auto shows = [](int what) {
		return make("SCSetVisibleAction", {{"node_path", NodePath("../../Page")}, {"what", what}});
	};
	Node *shop = put("Shop");
	put("Hero", shop, Vector2(), hero_design);
	put("Menu", shop, Vector2(),
			design(Array::make(state("Shut", Array::make(shows(1)), Array::make(transition("open", "Open"))),
					state("Open", Array::make(shows(0), make("SCPauseGameAction")),
							Array::make(transition("save", "Saving"))),
					state("Saving", Array::make(make(SAVING, doing(SAVE_THE_SCENE)))))));
	Control *page = memnew(Control);
	page->set_name("Page");
	shop->add_child(page);
	put("Slot", page, Vector2(),
			design(Array::make(state("Looking", Array::make(make(SAVING, doing(EXISTS))),
									   Array::make(transition("worked", "Full"), transition("failed", "Empty"))),
					state("Full", Array()), state("Empty", Array()))));
	file(path, shop);
	change(path);
	send("Menu", "open");
	send("Menu", "save");
	// The menu has paused the game and is left without being closed, so the pause is ended by
	// hand.
	tree->set_pause(false);
	change(CAVE);
	load(Array::make(loading()), scene());
	run(0.2);
	ASSERT_EQ(running(), "Shop");
	// The slot's machine has to look again after the load and come to a result, rather than stay
	// in the state that asks.
	EXPECT_EQ(state_of("Page/Slot"), "Full");
}

// Such as stars that were won: the next page of results would save them as few as they were.
TEST_F(LoadingElsewhereTest, ALoadedSceneStartedAgainKeepsWhatHasASlotOfItsOwn) {
	// The first pair keeps the stars in a slot of their own and the second puts them into the same
	// slot as the game, which makes the difference in what a restart brings back.
	for (const auto &[slot, kept] : {std::pair("stars", 7), std::pair("save", 3)}) {
		// The slot is copied by an explicit capture, as a lambda couldn't capture a structured
		// binding before C++20.
		const auto stars = [&, slot = slot](int p_what) {
			return make(SAVING, {{"what", p_what}, {"slot", slot}, {"variables", Array::make("lives")}});
		};
		change(VILLAGE);
		give("Hero", "coins", 50);
		give("Hero", "lives", 3);
		// The visit to the cave begins with 50 coins and 3 lives. That is what a restart goes back
		// to.
		change(CAVE);
		give("Hero", "coins", 55);
		act(SAVING, doing(SAVE));
		act(SAVING, doing(SAVE_THE_SCENE));
		// Won after the scene was saved, so the scene's record still says 3 and the listed save
		// says 7.
		give("Hero", "lives", 7);
		stars(SAVE)->call("_save", machine_in(in_scene("Hero")), vformat("user://tallowmere/%s.json", slot));
		for (const char *from : {TITLE, CAVE}) {
			change(from);
			load(Array::make(make(SAVING, {{"what", LOAD}}), stars(LOAD), loading()), scene());
			run(0.1);
			// As loaded: 55 coins from the saved game and 7 lives from the listed save, whose load
			// comes after that of the variables.
			EXPECT_EQ(held("Hero", "coins"), Variant(55)) << from;
			EXPECT_EQ(held("Hero", "lives"), Variant(7)) << from;
			restart();
			EXPECT_EQ(held("Hero", "coins"), Variant(50)) << slot << from;
			// 7 from a slot of its own, since a restart must not take such a thing back, and 3
			// from the game's own slot, where the lives belong to the visit like the coins.
			EXPECT_EQ(held("Hero", "lives"), Variant(kept)) << slot << from;
		}
	}
}

TEST_F(LoadingElsewhereTest, OnlyScenesOfTheProjectAreGoneTo) {
	const char *const path = "user://tallowmere/save.scene.json";
	const String whole = saved(path);
	change(CAVE);
	// A scene that doesn't exist, one outside of the project's files, and one whose path leads
	// upwards. The name of the scene comes from a file that anybody can edit.
	for (const char *const other : {"res://gone.tscn", "user://mill.tscn", "res://../mill.tscn"}) {
		write(whole.replace(MILL, other), path);
		// With a failed event set, the game has its own way to go on, so there is no warning.
		load(Array::make(loading({{"failed_event", "failed"}})), scene());
		EXPECT_EQ(warnings, Words()) << "the game sees to it";
		memdelete(machine);
		load(Array::make(loading()), scene());
		run(0.1);
		EXPECT_EQ(running(), "Cave") << other;
		ASSERT_EQ(warnings.size(), 1u) << other;
		// Takes the warning out as it compares it, so the next path starts with an empty list.
		EXPECT_EQ(std::exchange(warnings, {})[0],
				std::string("Save Game on Loader: The saved game is in ") + other +
						", which is no scene of the project any more, so the game stays where it is. Failed Event can "
						"lead to a new game.");
		memdelete(machine);
	}
}

TEST_F(SavingScenesTest, BackFromABattleOneIsWhereOneWas) {
	constexpr const char *FIELD = "res://field.tscn";
	Node *field = put("Field");
	put("Hero", field, Vector2(), hero_design)->add_to_group("player", true);
	put("Dog", field, Vector2(20, 0), hero_design);
	put("Back", field, Vector2(-900, 0));
	file(FIELD, field);
	change(FIELD);
	// The second round saves in the cave and begins a new run there. The field was left before, so
	// what is known of it has to be in the save as well.
	for (const bool is_saved : {false, true, false}) {
		// 300 and 100 further in each round, so a place remembered from the round before can't
		// pass.
		const Vector2 place = place_of("Hero") + Vector2(300, 100);
		for (const char *name : {"Hero", "Dog", "Back"}) {
			in_scene(name)->set("position", place);
		}
		change(CAVE);
		if (is_saved) {
			act(SAVING, doing(SAVE_THE_SCENE));
			load_the_next_day(CAVE);
		}
		change(FIELD, {{"arrive_at", "Back"}});
		EXPECT_EQ(place_of("Hero"), place);
		// All three were put on one spot. On arrival the hero gets the marker's place, and the dog
		// stands 20 beside him, the same distance as in the scene as it was built.
		EXPECT_EQ(place_of("Dog"), place + Vector2(20, 0));
	}
}

TEST_F(SavingScenesTest, WhoeverWasSavedInADoorwayStaysInTheScene) {
	constexpr const char *HALL = "res://hall.tscn";
	// Without shapes the bodies never touch, and the door hears of nobody.
	const auto with_shape = [](Node *p_body) {
		CollisionShape2D *shape = memnew(CollisionShape2D);
		Ref<RectangleShape2D> box;
		box.instantiate();
		shape->set_shape(box);
		p_body->add_child(shape);
		return p_body;
	};
	Node *hall = put("Hall");
	Node *door = with_shape(add<Area2D>("Door", hall)), *hero = with_shape(add<CharacterBody2D>("Hero", hall));
	hero->add_to_group("player", true);
	Node *own = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
	own->set("template",
			design(Array::make(state("Shut", Array(), Array::make(transition("body_entered", "Open"))),
					state("Open", Array::make(make(CHANGE, {{"scene_path", CAVE}}))))));
	door->add_child(own);
	file(HALL, hall);
	change(HALL, {{"arrive_at", "Door"}});
	// Saved while he stands in the door he arrived through, which hasn't let him out so far.
	act(SAVING, doing(SAVE_THE_SCENE));
	in_scene("Hero")->set("position", Vector2(500, 0));
	run(0.1);
	// The load puts him back from 500 into the door. The engine reports that as somebody coming
	// in, and it must not count as wanting to leave.
	act(SAVING, doing(LOAD_THE_SCENE));
	run(0.2);
	// A step within the door changes nothing either.
	in_scene("Hero")->set("position", Vector2(1, 0));
	run(0.2);
	ASSERT_EQ(running(), "Hall");
	// He has to be out of the door for a moment before coming in counts again.
	in_scene("Hero")->set("position", Vector2(500, 0));
	run(0.1);
	in_scene("Hero")->set("position", Vector2());
	run(0.2);
	EXPECT_EQ(running(), "Cave") << "the door leads on";
}

TEST_F(SavingScenesTest, ASceneComesBackAsItWasSaved) {
	const auto doing_it = [&](int p_what) {
		act(SAVING, doing(p_what));
		return heard();
	};
	// Comes into the scene while it runs, so the record has to say from which file to make it
	// again.
	Node *cub = Object::cast_to<Node>(files[0]->instantiate());
	scene()->add_child(cub);
	cub->set("position", Vector2(8, 8));
	memdelete(in_scene("Grey"));
	in_scene("Hero")->set("position", Vector2(70, 7));
	give("Hero", "health", 4);
	send("Hero", "hide");
	// By now the record holds one wolf that was added, one that is gone, one that woke up, and a
	// hero with another place, health and state.
	send("White", "noise");
	ASSERT_EQ(doing_it(SAVE_THE_SCENE), DONE);

	// Everything goes on, and then the save is loaded into it.
	memdelete(in_scene("Wolf"));
	memdelete(in_scene("White"));
	// Another wolf under the same name at its first place. The load has to end with one at (8, 8),
	// whether it is this one or not.
	scene()->add_child(Object::cast_to<Node>(files[0]->instantiate()));
	Node *late = Object::cast_to<Node>(files[0]->instantiate());
	late->set_name("Late");
	scene()->add_child(late);
	in_scene("Hero")->set("position", Vector2());
	give("Hero", "health", 1);
	send("Hero", "stand");
	const auto expect_the_save = [&] {
		EXPECT_EQ(place_of("Hero"), Vector2(70, 7));
		EXPECT_EQ(held("Hero", "health"), Variant(4));
		EXPECT_EQ(state_of("Hero"), "Hiding");
		EXPECT_EQ(in_scene("Grey"), nullptr);
		EXPECT_EQ(in_scene("Late"), nullptr);
		ASSERT_NE(in_scene("White"), nullptr);
		EXPECT_EQ(state_of("White"), "Awake");
		ASSERT_NE(in_scene("Wolf"), nullptr);
		EXPECT_EQ(place_of("Wolf"), Vector2(8, 8));
	};
	ASSERT_EQ(doing_it(LOAD_THE_SCENE), DONE);
	expect_the_save();

	// The next day: the scene is new, and its first state loads the save.
	change(TITLE);
	change(VILLAGE);
	// The title cleared what was remembered of the village, so this is the scene as it was built
	// and the load starts from nothing.
	EXPECT_EQ(place_of("Hero"), Vector2(1, 1));
	ASSERT_EQ(doing_it(LOAD_THE_SCENE), DONE);
	expect_the_save();
}

TEST_F(SavingScenesTest, AFileThatIsNoRecordOfTheSceneChangesNothing) {
	const char *const path = "user://tallowmere/save.scene.json";
	act(SAVING, doing(SAVE_THE_SCENE));
	ASSERT_EQ(heard(), DONE);
	const String whole = saved(path);
	give("Hero", "health", 3);
	// Each pair replaces a piece of a good record by one of the wrong kind: the name of a
	// variable, a state, a path, and the key of the scene.
	for (const auto &[text, instead] : std::vector<std::pair<const char *, const char *>>{
				 {"\"sn:health\"", "[]"},
				 {"\"sn:health\"", "null"},
				 {"\"sn:Standing\"", "\"i:5\""},
				 {"\"s:Hero/Machine\"", "\"i:5\""},
				 {"\"s:scene\"", "\"s:other\""},
		 }) {
		// Makes sure that the piece occurs in the file. Otherwise the replacement would change
		// nothing and the case would test a good record.
		ASSERT_TRUE(whole.contains(text)) << text;
		write(whole.replace(text, instead), path);
		act(SAVING, doing(LOAD_THE_SCENE));
		EXPECT_EQ(heard(), REFUSED) << text;
		// 3 was set after the save. The record has to be checked as a whole before the first value
		// is applied.
		EXPECT_EQ(held("Hero", "health"), Variant(3));
	}
	write(whole.left(whole.length() / 2), path);
	act(SAVING, doing(LOAD_THE_SCENE));
	EXPECT_EQ(heard(), REFUSED);
}

TEST_F(SavingScenesTest, WhoRunsAfterSomebodyDoesSoAgain) {
	// A record with one field, Health, which starts as 10. It hangs at a node of its own below the
	// runner.
	const Ref<Resource> has_health = compiled(R"(
static func record() -> SCData:
	var field := SCDataField.new()
	field.name = "Health"
	field.starts_as = 10
	var record := SCData.new()
	record.definition = SCDataDefinition.new()
	record.definition.fields.append(field)
	return record
)")
											 ->call("record");
	Node *runner = add<CharacterBody2D>("Runner", scene()), *data = add("Data", runner);
	data->set_script(ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/data_node.gd"));
	data->set("data", has_health);
	Node *mind = play(Array(), {{"prey", Variant()}, {"all", Variant()}}, runner);
	mind->set_name("Machine");
	// One variable points to a node that is freed later, and the other to the scene itself, which
	// stays.
	mind->call("set_value", "prey", in_scene("White"));
	mind->call("set_value", "all", scene());
	runner->set("velocity", Vector2(30, -5));
	act(SAVING, doing(SAVE_THE_SCENE));
	ASSERT_EQ(heard(), DONE);

	// White isn't the same node any more.
	memdelete(in_scene("White"));
	// Changed after the save, as is the velocity, so both have to come from the file.
	data->call("set_field", "Health", 1);
	runner->set("velocity", Vector2(0, 400));
	act(SAVING, doing(LOAD_THE_SCENE));
	ASSERT_EQ(heard(), DONE);
	ASSERT_NE(in_scene("White"), nullptr);
	// The load has made another White, and the variable has to point to that one and not to the
	// node it held when it was saved.
	EXPECT_EQ(held("Runner", "prey"), Variant(in_scene("White")));
	EXPECT_EQ(held("Runner", "all"), Variant(scene()));
	EXPECT_EQ(data->call("get_field", "Health"), Variant(10));
	EXPECT_EQ(runner->get("velocity"), Variant(Vector2(30, -5)));
}

TEST_F(SavingScenesTest, WhoCameSinceIsKnownAgainAndDrawnInTheSameOrder) {
	// The engine makes up names for all but the first.
	std::vector<Node *> wolves;
	for (int i = 0; i < 4; i++) {
		wolves.push_back(Object::cast_to<Node>(files[0]->instantiate()));
		scene()->add_child(wolves.back());
	}
	// Takes the direct children that are drawn, in their order in the tree, which is the order of
	// drawing. The last argument lets in nodes without an owner, such as those added here.
	const auto drawn = [&] {
		Words names;
		for (const Variant &child : scene()->find_children("*", "Node2D", false, false)) {
			names.push_back(String(Object::cast_to<Node>(child)->get_name()).utf8().get_data());
		}
		return names;
	};
	Node *mind = play(Array(), {{"gone", Variant()}, {"there", Variant()}}, in_scene("Hill"));
	mind->set_name("Machine");
	// The second wolf will be freed and the third stays, so one reference has to find a new node
	// and the other the old one.
	mind->call("set_value", "gone", wolves[1]);
	mind->call("set_value", "there", wolves[2]);
	act(SAVING, doing(SAVE_THE_SCENE));
	ASSERT_EQ(heard(), DONE);
	const Words order = drawn();
	const String name = wolves[1]->get_name();

	memdelete(wolves[1]);
	// These come from the scene's own file, unlike the wolves. They have to be put back between
	// the others and not at the end.
	for (const char *own : {"Hero", "Hill/CaveDoor", "Grey"}) {
		memdelete(in_scene(own));
	}
	mind->call("set_value", "there", wolves[3]);
	act(SAVING, doing(LOAD_THE_SCENE));
	ASSERT_EQ(heard(), DONE);
	EXPECT_EQ(drawn(), order);
	// The name was made up by the engine. The wolf that is made again has to take the same one,
	// since references and order hang on it.
	ASSERT_NE(in_scene(name.utf8().get_data()), nullptr);
	EXPECT_EQ(held("Hill", "gone"), Variant(in_scene(name.utf8().get_data())));
	// It pointed to the fourth wolf just before the load. The third was never freed, so this is
	// the same node as at the start.
	EXPECT_EQ(held("Hill", "there"), Variant(wolves[2]));
}

TEST_F(SavingScenesTest, NobodyDiesOfPoisonTwice) {
	const char *const path = "res://swamp.tscn";
	Node *swamp = put("Swamp");
	put("Hero", swamp, Vector2(), hero_design);
	// The frog is bitten once as the state begins, and the long wait then keeps it there.
	const Array bites = Array::make(make("SCHurtAction"), make("SCWaitAction", {{"seconds", 60.0}}));
	Node *frog = put("Frog", swamp, Vector2(),
			design(Array::make(state("Ill", bites, Array::make(transition("DIED", "Dead"))), state("Dead", Array())),
					Array::make(variable("health", 2))));
	Node *hurt_box = memnew(Node);
	hurt_box->set_script(ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/hurt_box.gd"));
	// Without a time of safety after a hit, a second bite would count at once.
	hurt_box->set("invincibility_time", 0.0);
	frog->add_child(hurt_box);
	file(path, swamp);
	change(path);
	ASSERT_EQ(held("Frog", "health"), Variant(1));
	act(SAVING, doing(SAVE_THE_SCENE));
	act(SAVING, doing(LOAD_THE_SCENE));
	EXPECT_EQ(state_of("Frog"), "Ill");
	// 2 - 1. If the load ran the state's first action again, the frog would be at 0 and dead.
	EXPECT_EQ(held("Frog", "health"), Variant(1));
}

TEST_F(SavingScenesTest, WhoCountsTheOthersFindsThemThere) {
	const char *const path = "res://arena.tscn";
	// Looks five times a second how many are left in the group, and sends "over" when there is
	// nobody.
	const Ref<Resource> counts = make("SCGroupAction",
			{{"change", 2}, {"group", "foes"}, {"empty_event", "over"}, {"run_mode", 1}, {"update_interval", 0.2}});
	Node *arena = put("Arena");
	put("Hero", arena, Vector2(), hero_design);
	put("Judge", arena, Vector2(),
			design(Array::make(state("Fighting", Array::make(counts), Array::make(transition("over", "Won"))),
					state("Won", Array()))));
	file(path, arena);
	change(path);
	Node *foe = put("Foe");
	// Stored with the scene, so whoever is made from the file is in the group from the start.
	foe->add_to_group("foes", true);
	foe = Object::cast_to<Node>(file("res://foe.tscn", foe)->instantiate());
	scene()->add_child(foe);
	// The judge began while the arena was still empty and may have seen it as won. He starts again
	// now that there is a foe.
	machine_in(in_scene("Judge"))->call("stop");
	machine_in(in_scene("Judge"))->call("start");
	ASSERT_EQ(state_of("Judge"), "Fighting");
	act(SAVING, doing(SAVE_THE_SCENE));

	memdelete(foe);
	run(0.3);
	ASSERT_EQ(state_of("Judge"), "Won");
	act(SAVING, doing(LOAD_THE_SCENE));
	run(0.3);
	// The foe has to be back before the judge looks for the first time, or he would declare the
	// fight over once more.
	EXPECT_EQ(state_of("Judge"), "Fighting");
}

// They would hang there for ever.
TEST_F(SavingScenesTest, BulletsInTheAirAreNotSaved) {
	file("res://bullet.tscn", put("Bullet"));
	const auto fire = [&] {
		// A minute of life, so the bullets can't have run out by themselves before the check.
		act("SCBulletPatternAction", {{"scene", files.back()}, {"count", 3}, {"lifetime", 60.0}});
		run(0.1);
	};
	fire();
	ASSERT_NE(in_scene("Bullet"), nullptr);
	act(SAVING, doing(SAVE_THE_SCENE));
	fire();
	act(SAVING, doing(LOAD_THE_SCENE));
	run(0.1);
	// Neither those that flew at the time of the save nor those fired since are left.
	EXPECT_EQ(scene()->find_children("*Bullet*", "Node2D", true, false).size(), 0);
}

// Else what was taken there since would be lost for good, and what was taken before would be there twice.
TEST_F(SavingScenesTest, OtherScenesAreAsTheyWereWhenTheGameWasSaved) {
	memdelete(in_scene("Grey"));
	// The village is left with one wolf beaten and one awake. This is what the save in the cave
	// has to know of it.
	send("White", "noise");
	change(CAVE);
	act(SAVING, doing(SAVE_THE_SCENE));
	const auto expect_the_village_as_it_was = [&](const char *p_when) {
		change(VILLAGE);
		EXPECT_EQ(in_scene("Grey"), nullptr) << p_when;
		ASSERT_NE(in_scene("White"), nullptr) << p_when;
		EXPECT_EQ(state_of("White"), "Awake") << p_when;
	};
	change(VILLAGE);
	// Done after the save, so it must not show in the village after the load.
	memdelete(in_scene("White"));
	change(CAVE);
	act(SAVING, doing(LOAD_THE_SCENE));
	expect_the_village_as_it_was("in the same run");

	// In a new run nothing is remembered, so the village can come from the save alone.
	load_the_next_day(CAVE);
	expect_the_village_as_it_was("in the next run");

	// The visit that goes on with a loaded game began as it did when that was saved.
	act(SAVING, doing(SAVE_THE_SCENE));
	act(SAVING, doing(LOAD_THE_SCENE));
	// A restart goes back to how the visit began, and Grey was already beaten then.
	restart();
	EXPECT_EQ(in_scene("Grey"), nullptr);
}

// Such as the best time, from a slot that also holds an old game.
TEST_F(SavingScenesTest, ALoadedVariableLeavesAloneWhatElseTheVisitBeganWith) {
	give("Hero", "health", 2);
	// The save holds 50 coins, an old game as seen from the one that begins below.
	give("Hero", "coins", 50);
	change(CAVE);
	act(SAVING, doing(SAVE));
	act(SAVING, doing(SAVE_THE_SCENE));
	change(TITLE);
	// The new game starts with no coins. This has to survive a load that concerns the lives alone.
	ClassDB::class_call_static("SCMachine", "set_global_value", "coins", 0);
	change(VILLAGE);
	const Variant hero = machine_in(in_scene("Hero"));
	const Ref<Script> stats =
			ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/tallowmere_stats.gd");
	// Adds 5 to a health of 10, and the next line lets that end after half a second.
	stats->call("add", hero, "health", "potion", 5.0);
	ClassDB::class_call_static("SCModifyStatAction", "run_out_later", hero, "health", "potion", 0.5);
	change(CAVE);
	run(0.6);
	// The potion has run out during the visit, which began with 15.
	ASSERT_EQ(held("Hero", "health"), Variant(10));
	// Loads the lives and nothing else. The start of the visit, to which a restart returns, may
	// change in the lives but not in the coins or the health.
	make(SAVING, {{"variables", Array::make("lives")}})->call("_load", machine_in(in_scene("Hero")), FILE_PATH);
	restart();
	EXPECT_EQ(held("Hero", "coins"), Variant(0));
	// 10 + 5, as on entering. The half second starts over with it, which the last check waits for.
	EXPECT_EQ(held("Hero", "health"), Variant(15));
	run(0.6);
	EXPECT_EQ(held("Hero", "health"), Variant(10)) << "the potion runs out again";
}

TEST_F(SavingScenesTest, AMachineKnowsItsItemsAgainAndNothingFromLater) {
	const Ref<Resource> axe = compiled("static func item() -> SCItem:\n\treturn SCItem.new()\n")->call("item");
	const Ref<Resource> bow = axe->duplicate();
	// With a path of its own an item can be named in the file and found again as the same
	// resource.
	axe->take_over_path("res://axe.tres");
	bow->take_over_path("res://bow.tres");
	Node *mind = play(Array(), {{"weapon", axe}}, in_scene("Hero"));
	mind->set_name("Mind");
	mind->call("set_value", "rounds", 1);
	act(SAVING, doing(SAVE_THE_SCENE));
	ASSERT_EQ(heard(), DONE);

	mind->call("set_value", "weapon", bow);
	mind->call("set_value", "rounds", 2);
	// The save knows no such variable, as the machine got it later. After the load it has to be
	// gone, or a patrol would go on from the middle.
	mind->call("set_value", "patrol point", 3);
	act(SAVING, doing(LOAD_THE_SCENE));
	ASSERT_EQ(heard(), DONE);
	EXPECT_EQ(mind->call("get_value", "weapon"), Variant(axe));
	EXPECT_EQ(mind->call("get_value", "rounds"), Variant(1));
	EXPECT_EQ(mind->call("get_value", "patrol point"), Variant());
}

TEST_F(SavingScenesTest, WhatWasMovedBySoMuchIsNotMovedTwice) {
	const Vector2 up(0, -30);
	// Moves, turns and scalings by so much. Doing one of them twice would end at 60 instead of 30,
	// at 180 degrees, or at four times the size.
	const struct {
		const char *kind;
		Settings settings;
		const char *property;
		Variant goal;
	} cases[] = {{"SCMoveToAction", {{"to", up}}, "position", up},
			{"SCMoveToAction", {{"to", up}, {"wait_for_previous", true}}, "position", up},
			{"SCMoveToAction", {{"to", up}, {"duration", 0}}, "position", up},
			{"SCMoveToAction", {{"to", up}, {"update_interval", 0.1}}, "position", up},
			{"SCTweenPropertyAction", {{"property", "position"}, {"to", up}}, "position", up},
			{"SCRotateToAction", {{"angle", 90}}, "rotation_degrees", 90.0},
			{"SCScaleToAction", {{"to", Vector2(2, 2)}}, "scale", Vector2(2, 2)}};
	for (const auto &each : cases) {
		// The wait takes 0.2, so a save after 0.5 falls into those movements that take time, while
		// after 1.5 there has been time for them to end.
		for (const double after : {0.5, 1.5}) {
			SCOPED_TRACE(std::string(each.kind) + " after " + std::to_string(after));
			Node *gate = put("Gate", scene());
			const Ref<Resource> moves = make(each.kind, each.settings);
			moves->set("relative", true);
			play(Array::make(make("SCWaitAction", {{"seconds", 0.2}}), moves), {}, gate);
			const auto expect_goal = [&](const char *p_when) {
				run(1.5);
				const Variant now = gate->get(each.property);
				EXPECT_LT((to_vector(now) - to_vector(each.goal)).length(), 0.01f) << p_when;
			};
			run(after);
			// The saving machine is freed so that the gate's own is the one that goes on.
			memdelete(act(SAVING, doing(SAVE_THE_SCENE)));
			run(0.3);
			memdelete(act(SAVING, doing(LOAD_THE_SCENE)));
			expect_goal("loaded");
			// Leaving the tree and coming back must not start the machine's state over either.
			scene()->remove_child(gate);
			scene()->add_child(gate);
			expect_goal("back in the tree");
			// But a machine that starts afresh does all of it.
			gate->get_child(0)->call("start");
			run(1.5);
			// Starting afresh runs the actions from the beginning, so the gate ends up away from
			// the first goal.
			EXPECT_GT((to_vector(gate->get(each.property)) - to_vector(each.goal)).length(), 1.0f);
			memdelete(gate);
		}
	}
}

TEST_F(SavingScenesTest, APlatformGoesOnAlongItsPath) {
	Node *lift = put("Lift", scene(), Vector2(10, 0));
	// The path hangs below the lift that it leads, so it would move along. The action has to keep
	// the line where it was at first, also through a load.
	Path2D *shaft = add<Path2D>("Shaft", lift);
	const Ref<Curve2D> line = memnew(Curve2D);
	line->add_point(Vector2());
	line->add_point(Vector2(0, 100));
	shaft->set_curve(line);
	play(Array::make(make("SCFollowPathAction",
				 {{"path_path", shaft->get_path()}, {"speed", 20}, {"going", 2}, {"turn_to_face", false}})),
			{}, lift);
	// At 20 a second this is 160: 100 to the end and 60 back, which leaves 40.
	run(8);
	const double height = place_of("Lift").y;
	EXPECT_NEAR(height, 40, 1) << "on its way back";
	act(SAVING, doing(SAVE_THE_SCENE));
	run(3);
	act(SAVING, doing(LOAD_THE_SCENE));
	EXPECT_NEAR(place_of("Lift").y, height, 1);
	run(1);
	// One second further in the same direction, so the way back was saved as well as the place.
	// Going the other way would give height + 20.
	EXPECT_NEAR(place_of("Lift").y, height - 20, 1);
	EXPECT_EQ(place_of("Lift").x, 10);
}

TEST_F(SavingScenesTest, WhoSavedTheSceneDoesntSaveItAgain) {
	const char *const path = "res://inn.tscn";
	// The event that reports the save leads on to the title. If the load took up this state and
	// its event came again, the game would leave the inn at once.
	const Ref<Resource> saves = make(SAVING, {{"what", SAVE_THE_SCENE}, {"worked_event", "saved"}});
	const Ref<Resource> leaves = make(CHANGE, {{"scene_path", TITLE}});
	Node *inn = put("Inn");
	put("Menu", inn, Vector2(),
			design(Array::make(state("Shut", Array(), Array::make(transition("leave", "Saving"))),
					state("Saving", Array::make(saves), Array::make(transition("saved", "Leaving"))),
					state("Leaving", Array::make(leaves)))));
	file(path, inn);
	change(path);
	send("Menu", "leave");
	run(0.1);
	ASSERT_EQ(running(), "Title");
	load_the_next_day(path);
	run(0.1);
	EXPECT_EQ(heard(), DONE);
	ASSERT_EQ(running(), "Inn");
	// The machine is recorded as it stood before the save was asked for, so the player can use the
	// menu again.
	EXPECT_EQ(state_of("Menu"), "Shut");
}

TEST_F(SavingScenesTest, ACheckpointSavesNothingWhileItIsLoaded) {
	// The state saves the scene and then the variables, so a load that ran it again would write
	// both files.
	const Ref<Resource> checkpoint =
			design(Array::make(state("Waiting", Array(), Array::make(transition("hero", "Reached"))),
					state("Reached", Array::make(make(SAVING, doing(SAVE_THE_SCENE)), make(SAVING, doing(SAVE))))));
	Node *way = put("Way");
	put("First", way, Vector2(), checkpoint);
	put("Second", way, Vector2(), checkpoint);
	put("Wolf", way, Vector2(10, 0));
	file("res://way.tscn", way);
	change("res://way.tscn");
	send("First", "hero");
	in_scene("Wolf")->set("position", Vector2(20, 0));
	send("Second", "hero");
	const String later = "What others have saved since";
	// Stands in for newer variables in the slot. Were a checkpoint to save during the load, this
	// text would be overwritten.
	write(later);
	// Twice, since the first load must not have changed the record that the second one reads.
	for (const char *time : {"first", "second"}) {
		load_the_next_day("res://way.tscn");
		run(0.05);
		EXPECT_EQ(state_of("First"), "Reached") << time;
		EXPECT_EQ(place_of("Wolf"), Vector2(20, 0)) << time;
	}
	EXPECT_EQ(saved(), later);
}

TEST_F(SavingScenesTest, WhatAStateMakesIsThereOnce) {
	const Ref<AudioStreamWAV> crackle = sound_of(1);
	// A sound that ends would take its player away, and the count of players would then say
	// nothing.
	crackle->set_loop_mode(AudioStreamWAV::LOOP_FORWARD);
	// Each of the three makes a node as the state begins: a sound, a sprite that is kept in a
	// variable, and a second log.
	const Array burns = Array::make(make("SCPlaySoundAtPositionAction", {{"stream", crackle}}),
			make("SCAddNodeAction", {{"type", "Sprite2D"}, {"node_name", "Glow"}, {"store_in", "glow"}}),
			make("SCDuplicateAction", {{"node_path", NodePath("../../Log")}}));
	Node *camp = put("Camp");
	put("Hero", camp, Vector2(), hero_design);
	put("Log", camp);
	put("Fire", camp, Vector2(),
			design(Array::make(state("Burning", burns)), Array::make(variable("glow", Variant()))));
	file("res://camp.tscn", camp);
	const auto expect_once = [&](const char *how) {
		EXPECT_EQ(scene()->find_children("*", "AudioStreamPlayer2D", true, false).size(), 1) << how;
		EXPECT_EQ(in_scene("Fire")->find_children("*", "Sprite2D", true, false).size(), 1) << how;
		// The variable has to point to the glow that is in the scene now, not to one that was made
		// and dropped.
		EXPECT_EQ(held("Fire", "glow"), Variant(in_scene("Fire/Glow"))) << how;
		// The hero, two logs, the fire and its sound.
		EXPECT_EQ(scene()->get_child_count(), 5) << how;
	};
	change("res://camp.tscn");
	expect_once("at first");
	act(SAVING, doing(SAVE_THE_SCENE));
	// The helper's machine is a child of the scene and would be counted with the others.
	memdelete(machine);
	act(SAVING, doing(LOAD_THE_SCENE));
	memdelete(machine);
	run(0.1);
	expect_once("loaded");
	change(VILLAGE);
	change("res://camp.tscn");
	expect_once("left and entered again");
}

TEST_F(SavingScenesTest, AFirstStateLoadsTheScene) {
	const char *const path = "res://camp.tscn";
	const Ref<Resource> guide = design(
			Array::make(state("Loading",
								Array::make(make(SAVING, {{"what", LOAD_THE_SCENE}, {"store_worked_in", "worked"}}))),
					state("Guiding", Array())),
			Array::make(variable("worked", false)));
	Node *camp = put("Camp");
	put("Hero", camp, Vector2(), hero_design);
	put("Guide", camp, Vector2(), guide);
	put("Fire", camp, Vector2(), wolf_design);
	file(path, camp);
	change(path);
	// The save will know how this visit ended, too.
	change(CAVE);
	change(path);
	// There is no save at this point, so the load in the first state fails and says so in its
	// variable.
	EXPECT_EQ(held("Guide", "worked"), Variant(false));
	memdelete(in_scene("Fire"));
	in_scene("Guide")->set("position", Vector2(4, 4));
	act(SAVING, doing(SAVE_THE_SCENE));
	ASSERT_EQ(heard(), DONE);
	// The scene is remembered like this, too, but the save counts.
	in_scene("Guide")->set("position", Vector2(9, 9));
	change(path);
	// Worked is false in the saved scene itself. The load's own result has to be written after the
	// values from the file.
	EXPECT_EQ(held("Guide", "worked"), Variant(true));
	EXPECT_EQ(state_of("Guide"), "Loading");
	// The scene's own memory says (9, 9) and the save (4, 4). The first state asks for the save,
	// so that one has the last word.
	EXPECT_EQ(place_of("Guide"), Vector2(4, 4));
	EXPECT_EQ(in_scene("Fire"), nullptr);
}

TEST_F(SavingScenesTest, AFirstStateSavesTheSceneAsItIsInTheEnd) {
	const char *const path = "res://camp.tscn";
	const Ref<Resource> saves = make(SAVING, doing(SAVE_THE_SCENE));
	Node *camp = put("Camp");
	// The guide comes first and saves before the hero and the fire have begun. The file has to
	// wait until the scene has settled.
	put("Guide", camp, Vector2(),
			design(Array::make(state("Saving", Array::make(saves), Array::make(transition("FINISHED", "Guiding"))),
					state("Guiding", Array()))));
	put("Hero", camp, Vector2(), hero_design);
	put("Fire", camp, Vector2(), wolf_design);
	file(path, camp);
	// The game begins here. Who comes back later saves nothing.
	tree->change_scene_to_file(path);
	run(0.1);
	for (const char *time : {"first", "second"}) {
		send("Fire", "noise");
		act(SAVING, doing(LOAD_THE_SCENE));
		// The save from the beginning knows the fire asleep. If coming back saved the scene again,
		// the second round would find it awake.
		EXPECT_EQ(state_of("Fire"), "Asleep") << time;
		send("Fire", "noise");
		change(CAVE);
		change(path);
	}
}

TEST_F(SavingScenesTest, WhatIsPaidWhileTheSceneComesIsSavedWithIt) {
	const char *const path = "res://camp.tscn";
	// Adds 5 to the coins in the state after the one that saves.
	const Ref<Resource> pays =
			make("SCSetVariableAction", {{"variable_name", "coins"}, {"operation", 1}, {"value", 5}});
	Node *camp = put("Camp");
	put("Guide", camp, Vector2(),
			design(Array::make(
						   state("Saving", Array::make(make(SAVING, doing(SAVE)), make(SAVING, doing(SAVE_THE_SCENE))),
								   Array::make(transition("FINISHED", "Paying"))),
						   state("Paying", Array::make(pays))),
					Array::make(variable("coins", 0, {{"is_global", true}}))));
	put("Hero", camp, Vector2(), hero_design);
	file(path, camp);
	change(path);
	for (const int what : {LOAD, LOAD_THE_SCENE}) {
		act(SAVING, doing(what));
	}
	run(0.1);
	// The variables were saved before the payment and the scene after it. Loading both must give
	// 5: with 0 the payment would be lost, as its state is already over, and with 10 it would be
	// made twice.
	EXPECT_EQ(held("Guide", "coins"), Variant(5));
}

// The level begins anew each time, and takes it again.
TEST_F(SavingScenesTest, AFeeIsntSavedByALevelThatSavesOnlyVariables) {
	const char *const path = "res://camp.tscn";
	const Ref<Resource> pays =
			make("SCSetVariableAction", {{"variable_name", "coins"}, {"operation", 1}, {"value", -5}});
	const Array coins = Array::make(variable("coins", 0, {{"is_global", true}}));
	Node *camp = put("Camp");
	put("Guide", camp, Vector2(), design(Array::make(state("Saving", Array::make(make(SAVING, doing(SAVE))))), coins));
	// The gate takes its fee after the guide has saved, in the same moment in which the level
	// comes.
	put("Gate", camp, Vector2(), design(Array::make(state("Paying", Array::make(pays))), coins));
	file(path, camp);
	give("Hero", "coins", 20);
	// In the slot lies a scene from before.
	act(SAVING, doing(SAVE_THE_SCENE));
	for (int i = 0; i < 3; i++) {
		change(path);
		// 20 - 5 each time. If the fee got into the saved variables, the next rounds would show 10
		// and then 5.
		EXPECT_EQ(held("Guide", "coins"), Variant(15)) << i;
		change(TITLE);
		act(SAVING, doing(LOAD));
	}
}

// He would lie there for ever.
TEST_F(SavingScenesTest, WhileThePlayerDiesTheOlderSaveStays) {
	const char *const scene_path = "user://tallowmere/save.scene.json";
	Node *box = Object::cast_to<Node>(ClassDB::instantiate("Node"));
	box->set_script(ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/hurt_box.gd"));
	// The hurt box makes the hero somebody who can be beaten. With it, a health of 0 counts as
	// dying.
	in_scene("Hero")->add_child(box);
	const auto save = [&] {
		play(Array::make(make(SAVING, doing(SAVE)), make(SAVING, doing(SAVE_THE_SCENE))), {}, scene());
		return heard();
	};
	give("Hero", "health", 0);
	// The variables report success first, and the scene is refused after that. The save of the
	// variables has to be taken back then, which the two empty files below show.
	EXPECT_EQ(save(), (Words{"worked", "failed"}));
	EXPECT_EQ(saved() + saved(scene_path), String());
	give("Hero", "health", 10);
	EXPECT_EQ(save(), (Words{"worked", "worked"}));
	const String variables = saved(), whole_scene = saved(scene_path);
	give("Hero", "coins", 7);
	give("Hero", "health", 0);
	save();
	// The 7 coins must not get into the older game, whose scene knows nothing of them.
	EXPECT_EQ(saved(), variables);
	EXPECT_EQ(saved(scene_path), whole_scene);
	// This one lists its variable, by a StringName instead of a String, and shares a state with a
	// save of everything.
	const Ref<Resource> saves_coins = make(SAVING, doing(SAVE, {{"variables", Array::make(StringName("coins"))}})),
						saves_scene = make(SAVING, doing(SAVE_THE_SCENE)), saves_all = make(SAVING, doing(SAVE));
	// Two saves of variables come before the refusal. Going back one step would leave the coins of
	// the first in the file.
	play(Array::make(saves_coins, saves_all, saves_scene), {{"coins", 8}}, scene());
	EXPECT_EQ(saved(), variables) << "saved twice";
	// Here the scene is refused before the variables are saved, so they have to be held back by
	// what is already known.
	play(Array::make(saves_scene, saves_coins, saves_all), {{"coins", 8}}, scene());
	run(0.05);
	EXPECT_EQ(saved(), variables) << "the scene first";
	play(Array::make(saves_scene), {}, scene());
	// Another machine saves the coins on its own account and has no scene to go with them, so this
	// save stands.
	play(Array::make(saves_coins), {{"coins", 8}}, scene());
	run(0.05);
	EXPECT_NE(saved(), variables) << "somebody else saves the coins alone";
}

// Or whoever has saved with his last heart beside an enemy dies with every loading.
TEST_F(SavingScenesTest, ALoadedPlayerIsSafeForAsLongAsAfterAHit) {
	const char *const path = "res://yard.tscn";
	Node *yard = put("Yard");
	for (const char *name : {"Hero", "Wolf"}) {
		Node *box = Object::cast_to<Node>(ClassDB::instantiate("Node"));
		box->set_name("HurtBox");
		box->set_script(ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/hurt_box.gd"));
		box->set("invincibility_time", 1.0);
		put(name, yard, Vector2(), hero_design)->add_child(box);
	}
	// The hero alone is marked as a player, although the wolf has the same design and the same
	// hurt box.
	yard->get_node<Node>("Hero")->add_to_group("player", true);
	put("Menu", yard)->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	file(path, yard);
	change(path);
	for (const char *box : {"Hero/HurtBox", "Wolf/HurtBox"}) {
		in_scene(box)->call("take_hit", 9);
	}
	// 0.8 of the one second of safety is over when the game is saved, so 0.2 are left to both.
	run(0.8);
	act(SAVING, doing(SAVE_THE_SCENE));
	for (const bool is_paused : {false, true}) {
		SCOPED_TRACE(is_paused ? "in a pause" : "in the game");
		tree->set_pause(is_paused);
		play(Array::make(make(SAVING, doing(LOAD_THE_SCENE))), {}, in_scene("Menu"));
		// Two seconds of pause are longer than the time of safety. They must not use it up, as the
		// player can't move away in them.
		run(is_paused ? 2 : 0);
		tree->set_pause(false);
		run(0.5);
		// After half a second the hero is still safe, since his second began anew with the load.
		// The wolf had 0.2 left and can be hit.
		EXPECT_TRUE(in_scene("Hero/HurtBox")->call("is_safe"));
		EXPECT_FALSE(in_scene("Wolf/HurtBox")->call("is_safe"));
	}
}

// New variables with the older scene are a dead end: the coins are paid, and the door is still shut.
TEST_F(SavingScenesTest, AfterAKillBetweenTheTwoFilesTheOlderGameIsBack) {
	const std::filesystem::path slots = user_folder / "tallowmere", left = user_folder / "left";
	enum Moment { PAID, RECORDING, NEVER } killed = NEVER;
	// Copies the slots at the chosen moment, and once. The copy is what would lie on the disk if
	// the program ended right there.
	const auto reach = [&](Moment p_moment) {
		if (p_moment == killed && !std::filesystem::exists(left)) {
			std::filesystem::copy(slots, left);
		}
	};
	// The scene is asked while it is recorded.
	const Ref<GDScript> tells = compiled("extends Node2D\nvar ask := Callable()\nfunc _get(_property):\n"
										 "\tif ask: ask.call()\n\treturn null");
	in_scene("Grey")->set_script(tells);
	in_scene("Grey")->set("ask", stage::doing([&] { reach(RECORDING); }));
	const auto save = [&](const std::vector<Array> &p_machines, int p_coins) {
		// The same number goes into a variable and into the place of a node, so both files change
		// with each save.
		give("Hero", "coins", p_coins);
		in_scene("White")->set("position", Vector2((float)p_coins, 0));
		for (const Array &actions : p_machines) {
			new_machine({{"template", design(Array::make(state("Saving", actions)))}});
			// The first event comes when the variables are written and the scene isn't yet.
			machine->connect("event_sent", answering([&](const Variant **, int) {
				reach(PAID);
				return Variant();
			}));
			scene()->add_child(machine);
		}
		run(0.05);
	};
	const Variant variables = make(SAVING, doing(SAVE)), whole_scene = make(SAVING, {{"what", SAVE_THE_SCENE}});
	// Both actions in one state, the variables alone, or each action in a machine of its own.
	const std::vector<Array> nothing, both{Array::make(variables, whole_scene)}, only_variables{Array::make(variables)},
			by_two{Array::make(variables), Array::make(whole_scene)};
	// The first three go back to the older game, the last four keep the new variables: either no
	// scene was to follow, or what lies aside is of no use or belongs to another scene.
	const struct {
		const char *name;
		std::vector<Array> before, now;
		Moment killed;
		/// What a player has made of the file that lies aside.
		const char *aside;
		bool is_older;
	} cases[] = {
			{"one state", both, both, PAID, "", true},
			{"the first saved game", nothing, both, PAID, "", true},
			{"two machines", both, by_two, RECORDING, "", true},
			{"only variables", both, only_variables, PAID, "", false},
			{"no JSON", both, both, PAID, "{\"scene\": ", false},
			{"no saved game", both, both, PAID, R"({"scene": "", "variables": "[]"})", false},
			{"another scene", both, both, PAID, R"({"scene": "", "variables": "{}"})", false},
	};
	for (const auto &each : cases) {
		killed = NEVER;
		// The first save always runs to its end. For the case with nothing before, it writes no
		// file, and older is empty.
		save(each.before, 10);
		const String older = saved();
		killed = each.killed;
		save(each.now, 5);
		// The second save also ends as usual, so saved() is the new text. What a kill would have
		// left lies in the copy.
		const String expected = each.is_older ? older : saved();
		EXPECT_NE(older, saved());
		// The older game has to come back whichever way the slot is touched first, by asking for
		// it or by a script that loads.
		for (const bool by_script : {false, true}) {
			SCOPED_TRACE(std::string(each.name) + (by_script ? ", loaded by a script" : ""));
			// Puts the copied files in the place of the finished ones, as the next start of the
			// program would find them.
			std::filesystem::remove_all(slots);
			std::filesystem::copy(left, slots);
			if (*each.aside) {
				write(each.aside, "user://tallowmere/save.json.before");
			}
			warnings.clear();
			if (!by_script) {
				act(SAVING, doing(EXISTS));
			}
			const bool is_there = by_script ? (bool)make(SAVING)->call("_load", machine, FILE_PATH) : heard() == DONE;
			// Where no game was saved before, going back means that there is none.
			EXPECT_EQ(is_there, !expected.is_empty());
			EXPECT_EQ(saved(), expected);
			// The two cases whose names begin with "no " have a file aside that can't be read as a
			// saved game, and that is worth a warning.
			EXPECT_EQ(warnings.size(), String(each.name).begins_with("no ") ? 1u : 0u);
			// What lay aside is used or dropped at the first touch. If it stayed, it could replace
			// a newer game later.
			EXPECT_FALSE(DirAccess::get_files_at("user://tallowmere").has("save.json.before"));
		}
		std::filesystem::remove_all(slots);
		std::filesystem::remove_all(left);
	}
	// The callable refers to variables of this test, which are gone when it returns.
	in_scene("Grey")->set("ask", Callable());
}

TEST_F(SavingScenesTest, ASceneThatTheDiskHasNoRoomForLeavesTheOlderGame) {
	const auto save = [&](int p_coins) {
		give("Hero", "coins", p_coins);
		play(Array::make(make(SAVING, doing(SAVE)), make(SAVING, doing(SAVE_THE_SCENE))), {}, scene());
		return heard();
	};
	EXPECT_EQ(save(10), (Words{"worked", "worked"}));
	const String variables = saved();
	// Room for the variables but not for the scene, so the second of the two saves is the one that
	// fails.
	const FullDisk full(variables.length() * 2);
	EXPECT_EQ(save(5), (Words{"worked", "failed"}));
	// The first had already reported success. Its new coins are taken back so that both files
	// belong to the same game.
	EXPECT_EQ(saved(), variables);
}

TEST_F(SavingScenesTest, ThePlayersDecideWhetherAllAreBeaten) {
	// While jumping, the design doesn't listen to DIED. Somebody can be beaten and still be in the
	// air, to die on landing.
	const Ref<Resource> jumper =
			design(Array::make(state("Jumping", Array(), Array::make(transition("land", "Walking"))),
						   state("Walking", Array(), Array::make(transition("DIED", "Dead"))), state("Dead", Array())),
					Array::make(variable("health", 10)));
	jumper->set("carries_over", true);
	const struct {
		const char *ann, *ben;
		bool can_save;
	} cases[] = {{"player", "player", true}, {"player beaten", "player", true}, {"player", "beaten", true},
			{"player beaten", "", false}, {"beaten", "", true}, {"player beaten", "player beaten", false},
			{"player without a box", "beaten", true}, {"beaten", "beaten", false}, {"player beaten gone", "", false},
			{"player beaten gone", "player", true}, {"player gone", "beaten", true},
			{"beaten gone", "beaten gone", false}, {"beaten gone", "gone", true}};
	const char *const path = "res://camp.tscn";
	Node *camp = put("Camp");
	put("Ann", camp, Vector2(), jumper);
	put("Ben", camp, Vector2(), jumper);
	file(path, camp);
	for (const auto &[ann, ben, can_save] : cases) {
		SCOPED_TRACE(std::string(ann) + ", " + ben);
		change(TITLE);
		change(path);
		for (const auto &[name, about] : {std::pair("Ann", std::string(ann)), std::pair("Ben", std::string(ben))}) {
			const auto is = [&about](const char *p_word) { return about.find(p_word) != std::string::npos; };
			if (is("player")) {
				in_scene(name)->add_to_group("player", true);
			}
			// Leaves out the box, and with it the hit, for somebody who can't be hurt at all.
			if (is("without")) {
				continue;
			}
			Node *box = Object::cast_to<Node>(ClassDB::instantiate("Node"));
			box->set_script(ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/hurt_box.gd"));
			in_scene(name)->add_child(box);
			if (is("beaten")) {
				box->call("take_hit", 99.0);
			}
			if (is("gone")) {
				// Freed after the hit, so it has to be remembered that the one who is gone was
				// beaten.
				memdelete(in_scene(name));
			}
		}
		act(SAVING, doing(SAVE_THE_SCENE));
		EXPECT_EQ(heard(), Words{can_save ? "worked" : "failed"});
		// True for one case, in which Ann was beaten in the air and Ben kept the game going.
		if (can_save && std::string(ann) == "player beaten") {
			send("Ann", "land");
			act(SAVING, doing(LOAD_THE_SCENE));
			EXPECT_EQ(state_of("Ann"), "Jumping");
			send("Ann", "land");
			send("Ben", "land");
			// The load puts her back into the jump. On landing she has to be told again that she
			// is beaten, as the event itself came before the save.
			EXPECT_EQ(state_of("Ann"), "Dead") << "also when the game is saved before she lands";
			EXPECT_EQ(state_of("Ben"), "Walking");
		}
	}
}

TEST_F(SavingScenesTest, WhereAnUpdateHasAnotherStateOnlyThatPartOfAMachineBeginsAnew) {
	const char *const path = "res://track.tscn";
	const auto first = [](const char *p_name, const char *p_next) {
		return state(p_name, Array(), Array::make(transition("go", p_next)));
	};
	const Ref<Resource> gear = state("Gear", Array()), racing = state("Racing", Array()),
						wheels = state("Wheels", Array());
	// Wheels has states of its own, Slow and Gear, and is itself one of two states in the first of
	// two parallel parts.
	wheels->set("sub_states", Array::make(first("Slow", "Gear"), gear));
	racing->set("parallel_states",
			Array::make(make("SCMachineParallelState", {{"states", Array::make(first("Still", "Wheels"), wheels)}}),
					make("SCMachineParallelState",
							{{"states", Array::make(first("Lap1", "Lap2"), state("Lap2", Array()))}})));
	Node *track = put("Track");
	put("Hero", track, Vector2(), hero_design);
	put("Car", track, Vector2(), design(Array::make(first("Grid", "Racing"), racing)));
	file(path, track);
	const auto doing_now = [&] {
		std::string names;
		const Array states = machine_in(in_scene("Car"))->call("active_states");
		for (const Variant &each : states) {
			names += std::string(names.empty() ? "" : " ") + each.stringify().utf8().get_data();
		}
		return names;
	};
	change(path);
	// The first "go" leads from Grid to Racing, the second to Wheels and Lap2 at the same time,
	// and the third from Slow to Gear.
	for (int i = 0; i < 3; i++) {
		send("Car", "go");
	}
	EXPECT_EQ(doing_now(), "Racing Wheels Gear Lap2");
	act(SAVING, doing(SAVE_THE_SCENE));
	// The design now lacks the state that the save names, as after an update of the game.
	gear->set("state_name", "Second Gear");
	load_the_next_day(path);
	// Wheels is known and starts again with its first state, Slow. Lap2 in the other part isn't
	// affected.
	EXPECT_EQ(doing_now(), "Racing Wheels Slow Lap2");
}

TEST_F(SavingScenesTest, AGameThatIsContinuedHasSeenTheFilmAtTheStart) {
	const char *const path = "res://camp.tscn";
	const Ref<Resource> film = design(Array::make(state("Showing", Array::make(make(CHANGE, {{"scene_path", CAVE}})),
														  Array::make(transition("FINISHED", "Seen"))),
			state("Seen", Array())));
	// The 3 lives at the start don't meet this condition and the 9 set further down do, so the
	// number decides whether the boot machine loads.
	const Ref<Resource> is_continued =
			make("SCVariableCondition", {{"variable_name", "lives"}, {"test", 2}, {"value", 5}});
	const Ref<Resource> loads = make("SCCheckAction", {{"condition", is_continued}, {"true_event", "load"}});
	const struct {
		const char *how;
		// The film's place among its siblings. As the first it asks to leave for the cave before
		// the boot machine has loaded, as the last it asks after that.
		int place;
		bool is_asked_early = false;
	} games[] = {{"first", 0}, {"last", 2}, {"behind a script's question", 0, true}};
	for (const auto &[how, place, is_asked_early] : games) {
		Node *camp = put("Camp");
		put("Hero", camp, Vector2(), hero_design);
		put("Film", camp, Vector2(), film);
		put("Boot", camp, Vector2(),
				design(Array::make(state("Beginning", Array::make(loads), Array::make(transition("load", "Loading"))),
							   state("Loading", Array::make(make(SAVING, {{"what", LOAD_THE_SCENE}})))),
						Array::make(variable("lives", 3, {{"is_global", true}}))));
		camp->move_child(camp->get_node<Node>("Film"), place);
		if (is_asked_early) {
			// A script that asks for the current state in _ready makes the machine answer before
			// its turn has come.
			put("Hint", camp)
					->set_script(
							compiled("extends Node2D\nfunc _ready():\n\t$'../Boot/Machine'.get_current_state()\n"));
		}
		file(path, camp);
		change(path);
		ASSERT_EQ(running(), "Cave") << how;
		// The film was seen on the first visit, and the scene remembers it. It must not send the
		// player away a second time.
		change(path);
		ASSERT_EQ(running(), "Camp") << how << ": nobody could ever come back";
		act(SAVING, doing(SAVE_THE_SCENE));
		change(TITLE);
		ClassDB::class_call_static("SCMachine", "set_global_value", "lives", 9);
		change(path);
		run(0.1);
		// The title has cleared that memory, so the film would begin again. The save has it as
		// seen, and its wish to change scenes has to be dropped.
		EXPECT_EQ(running(), "Camp") << how;
		ClassDB::class_call_static("SCMachine", "set_global_value", "lives", 3);
		change(TITLE);
		// The next round stores another camp under the same path.
		files.pop_back();
	}
}

// Else a second door that was touched stays open on nothing, and a game saved on the way out leads out again.
TEST_F(SavingScenesTest, WhoeverAskedToLeaveAsksAnewOnlyWhenUsed) {
	const char *const path = "res://barn.tscn";
	// The way out fades for 0.1, which leaves time to touch the second door and to save before the
	// scene is gone.
	const Ref<Resource> door = design(Array::make(state("Shut", Array(), Array::make(transition("use", "Through"))),
			state("Through", Array::make(make(CHANGE, {{"scene_path", CAVE}, {"fade_seconds", 0.1}})))));
	Node *barn = put("Barn");
	put("Hero", barn, Vector2(), hero_design);
	put("Front", barn, Vector2(), door);
	put("Back", barn, Vector2(), door);
	file(path, barn);
	const auto expect_both_shut = [&](const char *how) {
		ASSERT_EQ(running(), "Barn") << how;
		EXPECT_EQ(state_of("Front"), "Shut") << how;
		EXPECT_EQ(state_of("Back"), "Shut") << how;
	};
	change(path);
	send("Front", "use");
	send("Back", "use");
	run(0.03);
	// Saved 0.03 into the fade, when both doors are in the state that leads out.
	act(SAVING, doing(SAVE_THE_SCENE));
	run(0.5);
	ASSERT_EQ(running(), "Cave");
	change(path);
	// A door that stayed in Through would have done its work and never lead anywhere again.
	expect_both_shut("found again");
	act(SAVING, doing(LOAD_THE_SCENE));
	// Longer than the fade, so a door that led out after the load would have done so by now.
	run(0.5);
	expect_both_shut("loaded");
}

TEST_F(SavingScenesTest, WhatWasToldOnceIsntHeardAgain) {
	const char *const path = "res://hut.tscn";
	// Tells the lamp to switch as the lever goes down. A second telling would put it out again,
	// which makes a repeat visible.
	const Ref<Resource> switches = make(
			"SCSendEventAction", {{"event_name", "switch"}, {"reach", 3}, {"to_node_path", NodePath("../../Lamp")}});
	const Ref<Resource> lamp = design(Array::make(state("Dark", Array(), Array::make(transition("switch", "Lit"))),
			state("Lit", Array(), Array::make(transition("switch", "Dark")))));
	Node *hut = put("Hut");
	put("Hero", hut, Vector2(), hero_design);
	put("Lamp", hut, Vector2(), lamp);
	put("Lever", hut, Vector2(),
			design(Array::make(state("Up", Array(), Array::make(transition("pull", "Down"))),
					state("Down", Array::make(switches)))));
	file(path, hut);
	change(path);
	send("Lever", "pull");
	ASSERT_EQ(state_of("Lamp"), "Lit");
	act(SAVING, doing(SAVE_THE_SCENE));
	change(CAVE);
	change(path);
	EXPECT_EQ(state_of("Lamp"), "Lit") << "left and found again";
	act(SAVING, doing(LOAD_THE_SCENE));
	EXPECT_EQ(state_of("Lamp"), "Lit") << "saved and loaded";
	send("Lamp", "switch");
	// The lamp still answers events after the load, so it wasn't just cut off from them.
	EXPECT_EQ(state_of("Lamp"), "Dark");
}

// Else somebody who was hurt as the game was saved would be so for ever.
TEST_F(SavingScenesTest, WhoWantsBackToTheStateBeforeFindsIt) {
	const char *const path = "res://pond.tscn";
	const auto hurt_in = [&](const char *calm, const char *hurt) {
		const Ref<Resource> back = make("SCGoToPreviousStateAction", {{"wait_for_previous", true}});
		const Ref<Resource> region = make("SCMachineParallelState");
		// The first state differs from the calm one, so going back to the beginning and going back
		// to the state before give different names.
		region->set("states",
				Array::make(
						state((std::string(calm) + " first").c_str(), Array(), Array::make(transition("begin", calm))),
						state(calm, Array(), Array::make(transition("hurt", hurt))),
						state(hurt, Array::make(make("SCWaitAction", {{"seconds", 0.2}}), back))));
		return region;
	};
	const Ref<Resource> life = state("Life", Array());
	life->set("parallel_states", Array::make(hurt_in("Walks", "Limps"), hurt_in("Sings", "Cries")));
	Node *pond = put("Pond");
	put("Hero", pond, Vector2(), hero_design);
	put("Duck", pond, Vector2(), design(Array::make(life)));
	file(path, pond);
	const auto states = [&] { return machine_in(in_scene("Duck"))->call("active_states").stringify(); };
	const auto expect_it_recovers = [&](const char *how) {
		EXPECT_EQ(states(), "[Life, Limps, Cries]") << how;
		// The hurt state waits 0.2 and then goes back. Each of the two parts has to remember its
		// own state before, as they differ.
		run(0.3);
		EXPECT_EQ(states(), "[Life, Walks, Sings]") << how;
	};
	change(path);
	send("Duck", "begin");
	send("Duck", "hurt");
	act(SAVING, doing(SAVE_THE_SCENE));
	change(CAVE);
	change(path);
	expect_it_recovers("left and found again");
	act(SAVING, doing(LOAD_THE_SCENE));
	expect_it_recovers("saved and loaded");
}

TEST_F(SavingScenesTest, AMenuLeadsBackAsFarAsBefore) {
	const char *const path = "res://menu.tscn";
	const auto page = [](const char *name, const char *next) {
		return state(name, Array(), Array::make(transition("next", next)));
	};
	Node *title = put("Title");
	put("Hero", title, Vector2(), hero_design);
	put("Menu", title, Vector2(),
			design(Array::make(
					page("Main", "Options"), page("Options", "Sound"), page("Sound", "Mixer"), page("Mixer", "Main"))));
	file(path, title);
	change(path);
	for (int i = 0; i < 3; i++) {
		send("Menu", "next");
	}
	act(SAVING, doing(SAVE_THE_SCENE));
	// The first round goes back without a load, to show what is expected. The second loads the
	// save and has to lead back through the same pages.
	for (const int how : {SAVE_THE_SCENE, LOAD_THE_SCENE}) {
		if (how == LOAD_THE_SCENE) {
			act(SAVING, doing(how));
		}
		for (const char *expected : {"Mixer", "Sound", "Options", "Main"}) {
			EXPECT_EQ(state_of("Menu"), expected) << how;
			SCMachineBase *menu = Object::cast_to<SCMachineBase>(machine_in(in_scene("Menu")));
			// Asks for the last state that isn't the current one, so each step needs one more
			// entry of the saved history.
			menu->go_back_to(menu->last_other_state());
		}
	}
}

TEST_F(SavingScenesTest, WhoHuntedSomebodyGoesOnAndLosesThem) {
	const char *const path = "res://yard.tscn";
	const auto looking = [&](const char *name, const char *event, const char *next) {
		return state(name, Array::make(make("SCLookForTargetAction")), Array::make(transition(event, next)));
	};
	Node *yard = put("Yard");
	put("Hero", yard, Vector2(5000, 0), hero_design)->add_to_group("player", true);
	Node *guard = put("Guard", yard, Vector2(100, 0),
			design(Array::make(looking("Watching", "Spotted", "Hunting"), looking("Hunting", "Lost", "Searching"),
						   state("Searching", Array())),
					Array::make(variable("target", Variant()))));
	// Its machine comes first, and asks as soon as it goes on.
	Node *senses = memnew(Node);
	senses->set_name("Perception");
	senses->set_script(ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/senses.gd"));
	senses->set("view_angle", 360.0);
	// Half a second after losing sight the target is forgotten, so the 0.7 that the check runs is
	// enough.
	senses->set("remember_for", 0.5);
	guard->add_child(senses);
	file(path, yard);
	const auto knowledge = [&](const char *what) { return in_scene("Guard/Perception")->get(what); };
	const auto expect_a_lost_hunt = [&](const char *how) {
		EXPECT_EQ(state_of("Guard"), "Hunting") << how;
		EXPECT_EQ(held("Guard", "target"), Variant(in_scene("Hero"))) << how;
		run(0.7);
		EXPECT_EQ(state_of("Guard"), "Searching") << how;
		// Where the hero was last seen, not where he is, which is 5000 away.
		EXPECT_EQ(knowledge("last_lost_position"), Variant(Vector2(0, 0))) << how;
	};
	change(path);
	// A second slot from before the hunt, used at the end to go back to a guard who knows nothing.
	act(SAVING, doing(SAVE_THE_SCENE, {{"slot", "calm"}}));
	in_scene("Hero")->set("position", Vector2(0, 0));
	run(0.3);
	ASSERT_EQ(state_of("Guard"), "Hunting");

	// He is out of sight as the game is saved, but the guard hasn't noticed yet, so the hunt has
	// to go on from what he remembers.
	in_scene("Hero")->set("position", Vector2(5000, 0));
	act(SAVING, doing(SAVE_THE_SCENE));
	change(CAVE);
	change(path);
	expect_a_lost_hunt("left and found again");

	load_the_next_day(path);
	expect_a_lost_hunt("saved and loaded");

	act(SAVING, doing(SAVE_THE_SCENE));
	change(CAVE);
	change(path);
	// A reference to a node, which has to lead to the hero of the scene that was entered now.
	EXPECT_EQ(knowledge("last_lost"), Variant(in_scene("Hero")));

	in_scene("Hero")->set("position", Vector2(0, 0));
	run(0.3);
	act(SAVING, doing(LOAD_THE_SCENE, {{"slot", "calm"}}));
	EXPECT_EQ(state_of("Guard"), "Watching");
	// The later hunt must not leave anything behind. A place known from then would send the guard
	// after somebody he hasn't seen.
	EXPECT_EQ(knowledge("last_known_position"), Variant());
}

TEST_F(SavingScenesTest, WhoeverWasMovedIsThereOnceWhereTheyWere) {
	const auto move = [&](const char *path, Node *above) {
		ClassDB::class_call_static("SCMachine", "move_node", in_scene(path), above);
	};
	const auto expect_them = [&](const char *hero, const char *how) {
		ASSERT_NE(in_scene(hero), nullptr) << how;
		// The star also finds a copy that the engine has given a number, so a second hero can't
		// hide behind another name.
		EXPECT_EQ(scene()->find_children("Hero*", "", true, false).size(), 1) << how;
		EXPECT_EQ(in_scene(hero)->get_node_or_null(NodePath("Hat")), nullptr) << how;
		EXPECT_EQ(place_of(hero), Vector2(3, 4)) << how;
		EXPECT_EQ(held(hero, "health"), Variant(7)) << how;
	};
	Node *town = put("Town");
	put("Hat", put("Hero", town, Vector2(1, 1), hero_design));
	put("Car", town, Vector2(100, 0));
	file("res://town.tscn", town);
	// Once he is saved below the car and once at his own place. The move in between goes the other
	// way each time.
	for (const bool rides : {true, false}) {
		const char *const place = rides ? "Car/Hero" : "Hero";
		change("res://town.tscn");
		if (rides) {
			move("Hero", in_scene("Car"));
		}
		// The hat belongs to the scene's own file and is gone at the save, so it must not come
		// back when the hero is made again or moved.
		memdelete(in_scene(place)->get_node_or_null(NodePath("Hat")));
		in_scene(place)->set("position", Vector2(3, 4));
		give(place, "health", 7);
		act(SAVING, doing(SAVE_THE_SCENE));
		ASSERT_EQ(heard(), DONE);

		act(SAVING, doing(LOAD_THE_SCENE));
		expect_them(place, "at once");
		// Now he is somewhere else than in the record, and the load has to bring this hero back
		// instead of making another.
		move(place, rides ? scene() : in_scene("Car"));
		give(rides ? "Hero" : "Car/Hero", "health", 1);
		act(SAVING, doing(LOAD_THE_SCENE));
		expect_them(place, "after another move");

		load_the_next_day("res://town.tscn");
		expect_them(place, "the next day");
	}
}

TEST_F(SavingScenesTest, WhoIsGettingOutOfWhatVanishesIsSavedBesideIt) {
	constexpr int A_GROUP = 1;
	const auto two_states = [](const char *first, const char *event, const char *second, const Array &actions) {
		return design(
				Array::make(state(first, Array(), Array::make(transition(event, second))), state(second, actions)));
	};
	const Ref<Resource> tells =
			make("SCSendEventAction", {{"event_name", "out"}, {"reach", A_GROUP}, {"to_group", "riders"}});
	const Ref<Resource> saves = make(SAVING, doing(SAVE_THE_SCENE)), vanishes = make("SCQueueFreeAction");
	// The save is asked for after the car vanishes in the first order and before it in the second.
	// The rider leaves the car in the same moment, and the record must not take him down with it.
	for (const Array &actions : {Array::make(tells, vanishes, saves), Array::make(tells, saves, vanishes)}) {
		Node *town = put("Town"), *car = put("Car", town, Vector2(), two_states("Drives", "burn", "Burns", actions));
		put("Rider", car, Vector2(), two_states("Sits", "out", "GetsOut", Array::make(make("SCReparentAction"))))
				->add_to_group("riders", true);
		enter(town);
		send("Car", "burn");
		run(0.1);
		load_the_next_day(LEVEL);
		run(0.1);
		// He has to stand in the scene by himself. Recorded below the car, he would have vanished
		// with it.
		EXPECT_TRUE(in_scene("Rider"));
		EXPECT_FALSE(in_scene("Car"));
	}
}

TEST_F(SavingScenesTest, WhoeverCameInTheirPlaceIsSomebodyElse) {
	// Grey leaves its place for the hill, and the newcomer takes both the place and the name in
	// the scene. The path alone no longer tells who is who.
	ClassDB::class_call_static("SCMachine", "move_node", in_scene("Grey"), in_scene("Hill"));
	in_scene("Hill/Grey")->set("position", Vector2(1, 2));
	Node *newcomer = Object::cast_to<Node>(files[0]->instantiate());
	newcomer->set_name("Grey");
	newcomer->set("position", Vector2(3, 4));
	scene()->add_child(newcomer);
	const auto expect_both = [&](const char *how) {
		Array places;
		for (const Variant &each : scene()->find_children("Grey*", "Node2D", true, false)) {
			places.push_back(Object::cast_to<Node>(each)->get("position"));
		}
		// The one on the hill comes first, as the newcomer was added at the end. Swapped places
		// would mean that one was taken for the other.
		EXPECT_EQ(Variant(places), Variant(Array::make(Vector2(1, 2), Vector2(3, 4)))) << how;
	};
	act(SAVING, doing(SAVE_THE_SCENE));
	act(SAVING, doing(LOAD_THE_SCENE));
	expect_both("at once");
	load_the_next_day(VILLAGE);
	expect_both("the next day");
}

TEST_F(SavingScenesTest, WhatBelongsToAPartOfTheSceneComesBackWithIt) {
	Node *pack = put("Pack"), *den = put("Den");
	// Three scenes within each other: the wolf's own, a pack that holds it, and a den that holds
	// the pack.
	pack->add_child(files[0]->instantiate());
	file("res://pack.tscn", pack);
	den->add_child(files.back()->instantiate());
	file("res://den.tscn", den);
	change("res://den.tscn");
	act(SAVING, doing(SAVE_THE_SCENE));
	memdelete(in_scene("Pack/Wolf"));
	act(SAVING, doing(LOAD_THE_SCENE));
	// The wolf is neither the den's own nor added later but part of the pack, so it has to be
	// fetched from there.
	EXPECT_NE(in_scene("Pack/Wolf"), nullptr);
}

TEST_F(SavingScenesTest, WhatIsCarriedIsInTheHandAgain) {
	// Whoever picked it up does something else since.
	const auto pick_up = [&] {
		act("SCCarryAction", {{"node_path", NodePath("../Grey")}, {"carried_by_path", NodePath("../Hero")}})
				->call("stop");
	};
	const auto expect_it = [&](const char *how, const char *where) {
		ASSERT_NE(in_scene(where), nullptr) << how;
		EXPECT_EQ(scene()->find_children("Grey*", "", true, false).size(), 1) << how;
		EXPECT_EQ(in_scene(where)->get("global_position"), Variant(Vector2(70, 7))) << how;
		// The mark has to go with the place: set while it is in the hand, and gone once it stands
		// in the scene again.
		EXPECT_EQ(in_scene(where)->has_meta("tallowmere_carried"), String(where) != "Grey") << how;
		ASSERT_NE(machine_in(in_scene(where)), nullptr) << how;
		EXPECT_EQ(state_of(where), "Awake") << how;
	};
	in_scene("Hero")->set("position", Vector2(70, 7));
	send("Grey", "noise");
	pick_up();
	ASSERT_NE(in_scene("Hero/Grey"), nullptr);
	act(SAVING, doing(SAVE_THE_SCENE));
	ASSERT_EQ(heard(), DONE);
	EXPECT_NE(in_scene("Hero/Grey"), nullptr) << "he goes on with it";

	// Moves the hero together with what he carries, so both have to go back to (70, 7).
	in_scene("Hero")->set("position", Vector2(500, 7));
	act(SAVING, doing(LOAD_THE_SCENE));
	expect_it("at once", "Hero/Grey");
	load_the_next_day(VILLAGE);
	expect_it("the next day", "Hero/Grey");

	// Whoever goes on to another scene begins there anew, with empty hands.
	change(CAVE);
	change(VILLAGE);
	// It lies where the hero stood when he left, and stands below the scene again.
	expect_it("left behind", "Grey");
}

TEST_F(SavingScenesTest, WhatWasChangedForGoodIsSoAgain) {
	const char *const path = "res://hall.tscn";
	Node *hall = put("Hall");
	put("Hero", hall, Vector2(), hero_design);
	put("Gun", hall);
	Node *gate = add<StaticBody2D>("Gate", hall);
	add<PointLight2D>("Lamp", hall);
	add<PointLight2D>("Sun", hall);
	add<CPUParticles2D>("Rain", hall)->set("emitting", false);
	add<Camera2D>("Near", hall);
	add<Camera2D>("Far", hall);
	add<CollisionShape2D>("Shape", gate);
	file(path, hall);
	const auto set_all = [&](bool off) {
		// Most of the numbers are made from the flag: visible takes 0 to show and 1 to hide, and
		// collision takes them the other way round.
		act("SCSetVisibleAction", {{"node_path", NodePath("../Gun")}, {"what", (int)off}});
		act("SCSetCollisionAction", {{"node_path", NodePath("../Gate")}, {"change", (int)!off}});
		// Takes half a second and the helper runs 0.05, so the save comes while the lamp is still
		// fading. What has to be kept is the end and not the moment.
		act("SCSetLightAction", {{"light_path", NodePath("../Lamp")}, {"enabled", (int)off}, {"duration", 0.5}});
		act("SCSetLightAction", {{"light_path", NodePath("../Sun")}, {"property", 2}, {"energy", off ? 0.5 : 1.0}});
		act("SCEmitParticlesAction", {{"particles_path", NodePath("../Rain")}, {"emitting", off}});
		act("SCSetPropertyAction",
				{{"node_path", NodePath("../Gun")}, {"property", "modulate:r"}, {"value", off ? 0.5 : 1.0}});
		act("SCGroupAction", {{"node_path", NodePath("../Gun")}, {"group", "broken"}, {"change", (int)!off}});
		act("SCSetProcessModeAction", {{"node_path", NodePath("../Gate")}, {"process_mode", off ? 4 : 0}});
		act("SCSwitchCameraAction", {{"camera_path", NodePath(off ? "../Far" : "../Near")}});
		run(0.05);
	};
	const auto expect_all = [&](bool off, const char *how) {
		// Long enough for a fade that is still going on to end. A value that a left-over fade
		// changed afterwards would show here.
		run(1);
		EXPECT_EQ(in_scene("Gun")->get("visible"), Variant(!off)) << how;
		EXPECT_EQ(in_scene("Gate/Shape")->get("disabled"), Variant(off)) << how;
		EXPECT_EQ(in_scene("Lamp")->get("enabled"), Variant(!off)) << how;
		EXPECT_EQ(in_scene("Sun")->get("energy"), Variant(off ? 0.5 : 1.0)) << how;
		EXPECT_EQ(in_scene("Rain")->get("emitting"), Variant(off)) << how;
		EXPECT_EQ(in_scene("Far")->call("is_current"), Variant(off)) << how;
		EXPECT_EQ(in_scene("Gun")->get("modulate"), Variant(Color(off ? 0.5f : 1, 1, 1))) << how;
		EXPECT_EQ(in_scene("Gun")->is_in_group("broken"), off) << how;
		EXPECT_EQ(in_scene("Gate")->can_process(), !off) << how;
	};
	change(path);
	act(SAVING, doing(SAVE_THE_SCENE, {{"slot", "before"}}));
	set_all(true);
	// Now and then it can't be seen.
	act("SCSetVisibleAction", {{"node_path", NodePath("../Hero")}, {"what", 0}});
	act("SCSetVisibleAction", {{"node_path", NodePath("../Hero")}, {"what", 1}, {"blink_every", 10.0}});
	// The hero is at that moment invisible through blinking, which is no lasting change.
	ASSERT_EQ(in_scene("Hero")->get("visible"), Variant(false));
	act(SAVING, doing(SAVE_THE_SCENE));

	// This record was made before the changes and says nothing of them. Loading it still has to
	// undo each one.
	act(SAVING, doing(LOAD_THE_SCENE, {{"slot", "before"}}));
	expect_all(false, "as before all changes");
	// Both states are made by the same actions, so the next load has to overcome changes and not
	// just a fresh scene.
	set_all(false);
	act(SAVING, doing(LOAD_THE_SCENE));
	expect_all(true, "as saved");
	change(VILLAGE);
	change(path);
	expect_all(true, "left and entered again");
	change(TITLE);
	change(path);
	// Coming from the title nothing is remembered, so the hall is as it was built.
	expect_all(false, "new");
	act(SAVING, doing(LOAD_THE_SCENE));
	expect_all(true, "the next day");
	EXPECT_EQ(in_scene("Hero")->get("visible"), Variant(true)) << "the blinking is over";
}

TEST_F(SavingScenesTest, ThingsKeepTheirColour) {
	const auto tint = [&](const char *who, const Color &color, double seconds = 0) {
		act("SCSetModulateAction",
				{{"node_path", NodePath(String("../") + who)}, {"color", color}, {"duration", seconds},
						{"wait_for_end", false}});
	};
	const auto expect_colours = [&](const Color &white, const Color &grey, const char *how) {
		run(1);
		EXPECT_EQ(in_scene("White")->get("modulate"), Variant(white)) << how;
		EXPECT_EQ(in_scene("Grey")->get("modulate"), Variant(grey)) << how;
	};
	act(SAVING, doing(SAVE_THE_SCENE, {{"slot", "before"}}));
	// One has been hurt and is dimmed for a moment, and the other is on its way to its colour.
	Node *hurt_box = add("HurtBox", in_scene("White"));
	hurt_box->set_script(ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/hurt_box.gd"));
	// A hit makes the wolf paler for a moment. This lowers the alpha, which the colour set below
	// must keep apart from its own.
	hurt_box->call("_dim");
	ASSERT_LT(((Color)in_scene("White")->get("modulate")).a, 1);
	act("SCSetModulateAction", {{"node_path", NodePath("../White")}, {"color", red}, {"change", 1}});
	tint("Grey", blue, 0.5);
	// Grey has had 0.1 of its 0.5 and is somewhere between white and blue when the game is saved.
	run(0.1);
	act(SAVING, doing(SAVE_THE_SCENE));
	// Takes the hurt box out before the loads, so it can't dim or restore anything later.
	memdelete(hurt_box);

	act(SAVING, doing(LOAD_THE_SCENE, {{"slot", "before"}}));
	expect_colours(Color(1, 1, 1), Color(1, 1, 1), "as before all changes");
	act(SAVING, doing(LOAD_THE_SCENE));
	// Full red without the paleness, and the blue that Grey was on its way to.
	expect_colours(red, blue, "as saved");
	change(CAVE);
	change(VILLAGE);
	expect_colours(red, blue, "left and entered again");
}

TEST_F(SavingScenesTest, APauseMenuThatWasNotThereTakesThePauseAlong) {
	// What comes out of one of the project's scenes.
	file("res://menu.tscn",
			put("Menu", nullptr, Vector2(),
					design(Array::make(state("Open", Array::make(make("SCPauseGameAction")))))));
	// The helpers play their machines in this scene, and they have to go on while the game is
	// paused.
	scene()->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	act(SAVING, doing(SAVE_THE_SCENE));
	scene()->add_child(Object::cast_to<Node>(files.back()->instantiate()));
	// The menu pauses the game as soon as it comes. The save from before knows no menu, so the
	// load frees it and has to end the pause that it alone had asked for.
	ASSERT_TRUE(tree->is_paused());
	act(SAVING, doing(LOAD_THE_SCENE));
	EXPECT_EQ(in_scene("Menu"), nullptr);
	EXPECT_FALSE(tree->is_paused());
}

TEST_F(SavingScenesTest, AMenuThatWasSavedOpenIsPausedByTheNextPause) {
	scene()->set_process_mode(Node::PROCESS_MODE_PAUSABLE);
	// White is kept running through the pause, which is done for the time of this pause and has to
	// end with it.
	play(Array::make(make("SCPauseGameAction", {{"keep_running_path", in_scene("White")->get_path()}})));
	ASSERT_TRUE(in_scene("White")->can_process());
	act(SAVING, doing(SAVE_THE_SCENE));
	// Ends the pause before the load, so the scene in the file and the game disagree about whether
	// one is on.
	play(Array::make(make("SCPauseGameAction", {{"what", 1}})));
	act(SAVING, doing(LOAD_THE_SCENE));
	tree->set_pause(true);
	// The exception was in force when the game was saved. Kept as it was, White would run on
	// through later pauses.
	EXPECT_FALSE(in_scene("White")->can_process());
	tree->set_pause(false);
}

TEST_F(SavingScenesTest, ARadioIsOnOrOffAsItWasBehindThePauseMenu) {
	constexpr const char *BAR = "res://bar.tscn";
	Node *bar = put("Bar");
	AudioStreamPlayer *new_radio = memnew(AudioStreamPlayer);
	new_radio->set_name("Radio");
	new_radio->set_stream(sound_of(100));
	new_radio->set_autoplay(true);
	bar->add_child(new_radio);
	file(BAR, bar);
	change(BAR);
	const auto turn = [&](bool p_off) {
		// Mode 0 turns the radio off and 1 turns it on.
		memdelete(act("SCMuteAction", {{"what", 1}, {"player_path", NodePath("../Radio")}, {"mode", p_off ? 0 : 1}}));
	};
	const auto pause = [&](bool p_on) {
		tree->set_pause(p_on);
		run(0.05);
	};
	for (const bool is_off : {true, false}) {
		turn(is_off);
		pause(true);
		// Saved in a pause, when every player is silent. The record has to tell a radio that is
		// off from one that is merely paused.
		act(SAVING, doing(SAVE_THE_SCENE));
		pause(false);
		// The opposite of what was saved, so the load has something to put right.
		turn(!is_off);
		act(SAVING, doing(LOAD_THE_SCENE));
		run(0.05);
		EXPECT_EQ(in_scene("Radio")->get("stream_paused"), Variant(is_off));
		pause(true);
		pause(false);
		// Ending a pause must not start a radio that was off, nor leave one silent that was on.
		EXPECT_EQ(in_scene("Radio")->get("stream_paused"), Variant(is_off)) << "after the next pause";
	}
}

TEST_F(SavingScenesTest, ABlowThatWasSavedHalfWayStrikesOnce) {
	constexpr const char *ARENA = "res://arena.tscn";
	Ref<SpriteFrames> frames;
	frames.instantiate();
	frames->add_animation("strike");
	frames->set_animation_loop("strike", false);
	frames->set_animation_speed("strike", 10);
	for (int i = 0; i < 10; i++) {
		// Ten empty pictures at ten a second make a strike of one second; nothing has to be seen
		// of it.
		frames->add_frame("strike", Ref<Texture2D>());
	}
	const Ref<Resource> fighter = design(Array::make(
			state("Standing", Array(), Array::make(transition("strike", "Striking"))),
			state("Striking",
					Array::make(make("SCPlaySpriteAnimationAction", {{"animation_name", "strike"}}),
							make("SCAnimationEventAction", {{"measured_in", 1}, {"at", 2}, {"event_name", "hit"}})),
					Array::make(transition("FINISHED", "Standing")))));
	Node *arena = put("Arena");
	AnimatedSprite2D *new_hero = memnew(AnimatedSprite2D);
	new_hero->set_name("Hero");
	new_hero->set_sprite_frames(frames);
	arena->add_child(new_hero);
	Node *own = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
	own->set_name("Machine");
	own->set("template", fighter);
	new_hero->add_child(own);
	file(ARENA, arena);
	change(ARENA);
	send("Hero", "strike");
	run(0.6);
	act(SAVING, doing(SAVE_THE_SCENE));
	run(1);
	ASSERT_EQ(state_of("Hero"), "Standing");
	int hits = 0;
	// Connected after the first strike is over, so what is counted can come from the load alone.
	machine_in(in_scene("Hero"))->connect("event_sent", answering([&](const Variant **p_event, int) {
		hits += *p_event[0] == Variant("hit");
		return Variant();
	}));
	act(SAVING, doing(LOAD_THE_SCENE));
	EXPECT_EQ(state_of("Hero"), "Striking");
	run(0.6);
	// The strike had 0.4 left, so 0.6 is enough. From its beginning it would need a whole second
	// and strike again.
	EXPECT_EQ(state_of("Hero"), "Standing") << "goes on where it was";
	EXPECT_EQ(hits, 0);
}

TEST_F(SavingScenesTest, ALiftThatWasStoppedGoesOnAsFastAsBefore) {
	constexpr const char *TOWER = "res://tower.tscn";
	Ref<Animation> rise;
	rise.instantiate();
	rise->set_length(1);
	Ref<AnimationLibrary> clips;
	clips.instantiate();
	clips->add_animation("rise", rise);
	Node *tower = put("Tower");
	Node *new_lift = put("Lift", tower, Vector2(),
			design(Array::make(state("Down", Array(), Array::make(transition("rise", "Rising"))),
					state("Rising", Array::make(make("SCPlayAnimationAction", {{"animation_name", "rise"}})),
							Array::make(transition("FINISHED", "Up"))),
					state("Up", Array()))));
	AnimationPlayer *player = memnew(AnimationPlayer);
	player->set_name("Clips");
	player->add_animation_library("", clips);
	// The clip lasts a second and plays twice as fast, so the lift is up after half a second.
	player->set_speed_scale(2);
	new_lift->add_child(player);
	file(TOWER, tower);
	change(TOWER);
	const auto hold = [&](bool p_on) {
		memdelete(act("SCStopAnimationAction", {{"player_path", NodePath("../Lift/Clips")}, {"mode", p_on ? 1 : 2}}));
	};
	send("Lift", "rise");
	run(0.2);
	for (const bool was_held : {false, true}) {
		// In the second round the clip is stopped when the game is saved, and its speed has to be
		// known nevertheless.
		if (was_held) {
			hold(true);
		}
		act(SAVING, doing(SAVE_THE_SCENE));
		// Lets it go in both rounds, so that it can reach the top before the load.
		hold(false);
		run(1);
		ASSERT_EQ(state_of("Lift"), "Up");
		act(SAVING, doing(LOAD_THE_SCENE));
		if (was_held) {
			// Held, it stays where it is for a whole second and goes on when it is let go.
			run(1);
			hold(false);
		}
		run(0.2);
		EXPECT_EQ(state_of("Lift"), "Rising") << was_held;
		// 0.3 seconds are left at double speed, so it is still rising after 0.2 and up after 0.35.
		// At single speed it would need 0.6.
		run(0.15);
		EXPECT_EQ(state_of("Lift"), "Up") << was_held;
		// Puts the lift back to the middle of its way for the second round.
		act(SAVING, doing(LOAD_THE_SCENE));
	}
}

TEST_F(SavingScenesTest, KicksAreNotSaved) {
	act("SCPunchAction", {{"node_path", NodePath("../White")}, {"duration", 1.0}, {"wait_for_end", false}});
	run(0.05);
	// The punch is under way, so the save falls into a moment when the size isn't the wolf's own.
	ASSERT_NE(in_scene("White")->get("scale"), Variant(Vector2(1, 1)));
	act(SAVING, doing(SAVE_THE_SCENE));
	load_the_next_day(VILLAGE);
	// The size before the punch, as nothing would bring it back from a half-way value in the next
	// run.
	EXPECT_EQ(in_scene("White")->get("scale"), Variant(Vector2(1, 1)));
}
