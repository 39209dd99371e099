// Data records: the add-on's scripts that hold them, and the actions that read and change them and find rows.
#include "inspected.h"
#include "kind_stage.h"
#include "script_stage.hpp"

#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_saver.hpp>

#include <cstdio>
#include <set>

using namespace stage;

namespace {

/// A table of three weapons, as a game maker's script would fill it.
constexpr const char *WEAPONS = R"(
static func weapons() -> SCDataTable:
	var table := SCDataTable.new()
	table.definition = SCDataDefinition.new()
	var starts := {"Damage": 1, "Weight": 1.5, "Rarity": "Common", "Runes": []}
	for name: String in starts:
		var field := SCDataField.new()
		field.name = name
		field.starts_as = starts[name]
		table.definition.fields.append(field)
	for weapon in [["Knife", 5], ["Axe", 9], ["Sword", 9]]:
		var row := SCData.new()
		row.resource_name = weapon[0]
		row.values = {"Damage": weapon[1]}
		table.rows.append(row)
	table.rows[2].values["Rarity"] = "Rare"
	return table
)";

class DataRecordsTest : public KindStage {
protected:
	// The numbers go straight into the "from" setting, so the order has to match the add-on's own;
	// ShowOnlyTheSettingsThatMatter checks those numbers against the inspector's hint.
	enum From { A_DATA_FILE, A_VARIABLE, DATA_ON_A_NODE };

	Ref<Resource> table;

	void SetUp() override {
		KindStage::SetUp();
		// The rows are Knife with Damage 5, Axe with 9 and Sword with 9. Only Damage, and the
		// Sword's Rarity, are stored in a row; every other field is read from the definition's
		// starts_as.
		table = compiled(WEAPONS)->call("weapons");
		ASSERT_TRUE(table.is_valid());
	}

	// Counts from 0, unlike Find Row's place setting, which counts from 1: row(1) is the Axe.
	Ref<Resource> row(int p_place) { return Array(table->get("rows"))[p_place]; }
	// Takes a Variant because a Data node answers get_field as well as a record does. The result
	// of get_validated_object is used unchecked, so pass only a live object.
	Variant field(const Variant &p_record, const char *p_field) {
		return p_record.get_validated_object()->call("get_field", p_field);
	}
	/// A Data node with this record.
	Node *add_data(Node *p_parent, const Ref<Resource> &p_record) {
		Node *node = add("Data", p_parent);
		// The script comes before the record, because "data" is a property the node gets from
		// SCDataNode.
		node->set_script(compiled("extends SCDataNode\n"));
		node->set("data", p_record);
		return node;
	}
};

} // namespace

TEST_F(DataRecordsTest, ATableIsKeptInAFile) {
	ASSERT_EQ(ResourceSaver::get_singleton()->save(table, "user://weapons.tres"), OK);
	// CACHE_MODE_IGNORE has the loader read the file again instead of handing back a resource
	// already in memory.
	const Ref<Resource> loaded =
			ResourceLoader::get_singleton()->load("user://weapons.tres", "", ResourceLoader::CACHE_MODE_IGNORE);
	ASSERT_TRUE(loaded.is_valid());
	const Variant sword = loaded->call("row_named", "Sword");
	EXPECT_EQ(field(sword, "Damage"), Variant(9));
	// The Sword stores no Weight, so 1.5 can only come from the definition, which therefore has to
	// be saved along with the rows.
	EXPECT_EQ(field(sword, "Weight"), Variant(1.5));
}

TEST_F(DataRecordsTest, RowsHaveTheFieldsOfTheirTable) {
	EXPECT_TRUE((bool)row(0)->call("has_field", "Damage"));
	// The row itself is untouched here. Its answer changes because it looks up its fields in the
	// definition its table has now, and this one has none.
	table->set("definition", ran("return SCDataDefinition.new()"));
	EXPECT_FALSE((bool)row(0)->call("has_field", "Damage")) << "another definition was picked";
}

TEST_F(DataRecordsTest, AFieldHoldsItsOwnKindAndItsOwnList) {
	// A Dictionary shares its contents when copied, so this writes into the row itself and goes
	// around set_field. The int 2 stays in the values, and reading has to turn it into a float,
	// the kind Weight starts as.
	Dictionary(row(0)->get("values"))["Weight"] = 2;
	expect_same(field(row(0), "Weight"), 2.0, "an int typed into the inspector");
	// Row 0 has no Runes of its own yet. Were the definition's starting list handed out directly,
	// "Fire" would turn up in row 1 too.
	Array(field(row(0), "Runes")).push_back("Fire");
	EXPECT_EQ(field(row(1), "Runes"), Variant(Array())) << "what all start with stays as it is";
}

// ---- Get Data and Set Data ----

TEST_F(DataRecordsTest, GetDataReadsTheRecordWhereverItIs) {
	Node *knight = add("Knight");
	// A child without data comes first, so the search under Knight has to go past it to reach the
	// Data node.
	add("Sprite", knight);
	Node *data = add_data(knight, row(1));
	const Variant weapon = row(1);
	// The first case leaves "from" out, since Get Data starts on a data file. The last two show
	// that a path may lead to the parent of a Data node or to the Data node itself.
	const Settings cases[] = {
			{{"data", weapon}},
			{{"from", A_VARIABLE}, {"data_variable", "weapon"}},
			{{"from", DATA_ON_A_NODE}, {"node_path", knight->get_path()}},
			{{"from", DATA_ON_A_NODE}, {"node_path", data->get_path()}},
	};
	// Taken by value, because the settings common to all cases are appended to it.
	for (Settings settings : cases) {
		settings.insert(settings.end(), {{"field", "Damage"}, {"store_in", "damage"}});
		expect_same(after("SCGetDataAction", settings, {{"weapon", weapon}}, "damage"), 9, "Damage");
	}
	const Settings runes = {{"data", weapon}, {"field", "Runes"}, {"store_in", "runes"}};
	Array(after("SCGetDataAction", runes, {}, "runes")).push_back("Fire");
	EXPECT_EQ(field(weapon, "Runes"), Variant(Array())) << "the variable has a list of its own";
}

TEST_F(DataRecordsTest, SetDataSetsAndAddsInTheKindOfTheField) {
	// The numbers of the "operation" setting; later tests write 1 for adding.
	enum { SET, ADD };
	struct Case {
		const char *field;
		int operation;
		Variant value;
		Variant after;
	};
	// The cases build on each other in one row, so their order matters. For an int field the
	// amount is cut to an int before it is added: 7 + 2.75 gives 7 + 2 = 9, then 9 - 2.75 gives 9
	// - 2 = 7. Cutting the sum instead would give 6 in the second step. Weight begins at its
	// starting 1.5, so adding "2" makes 3.5.
	const Case cases[] = {
			{"Damage", SET, 7.0, 7},
			{"Damage", ADD, 2.75, 9},
			{"Damage", ADD, -2.75, 7},
			{"Weight", ADD, "2", 3.5},
			{"Weight", SET, 2, 2.0},
			{"Rarity", SET, 3, "3"},
	};
	for (const Case &each : cases) {
		play(Array::make(make("SCSetDataAction",
				{{"from", A_DATA_FILE}, {"data", row(0)}, {"field", each.field}, {"operation", each.operation},
						{"value", each.value}})));
		expect_same(field(row(0), each.field), each.after, each.field);
		memdelete(machine);
	}
}

TEST_F(DataRecordsTest, EveryFrameTheyWorkOnAndOn) {
	const Settings change = {{"from", A_VARIABLE}, {"data_variable", "weapon"}, {"field", "Damage"}};
	const Ref<Resource> add_one = make("SCSetDataAction", change), read = make("SCGetDataAction", change);
	add_one->set("operation", 1);
	add_one->set("value", 1);
	read->set("store_in", "damage");
	for (const Ref<Resource> &action : {add_one, read}) {
		action->set("run_mode", EVERY_FRAME);
	}
	// The adding action stands first, so the read in the same frame sees the new value. Damage
	// goes from 5 to 6 on play, then to 7 and 8 in the two idle frames; read first, it would end
	// at 7.
	play(Array::make(add_one, read), {{"weapon", row(0)}});
	idle();
	idle();
	EXPECT_EQ(value("damage"), Variant(8));
}

TEST_F(DataRecordsTest, ADataNodeKeepsItsChangesToItself) {
	Node *first = add("First"), *second = add("Second");
	// Both nodes are given the very same record, so a change written through to it would show in
	// the other node and in the table.
	const Variant one = add_data(first, row(0)), other = add_data(second, row(0));
	// Neither action says where its data is: Set Data starts on the node that owns the machine,
	// here First, and finds the Data node under it.
	play(Array::make(make("SCSetDataAction", {{"field", "Damage"}, {"value", 1}}),
				 make("SCSetDataAction", {{"field", "Runes"}, {"value", Array::make("Fire")}})),
			{}, first);
	EXPECT_EQ(field(one, "Damage"), Variant(1));
	EXPECT_EQ(field(other, "Damage"), Variant(5));
	EXPECT_EQ(field(row(0), "Damage"), Variant(5));
	EXPECT_EQ(field(row(0), "Runes"), Variant(Array()));
}

// ---- The Data check ----

TEST_F(DataRecordsTest, ACheckAsksAboutAField) {
	// In the order of the "test" setting, which is given as a number.
	enum { EQUALS, NOT_EQUALS, GREATER, GREATER_OR_EQUAL, LESS, LESS_OR_EQUAL, IS_TRUE, IS_FALSE };
	Node *knight = add("Knight");
	add("Sprite", knight);
	add_data(knight, row(1));
	// The Data node sits under Shield, two levels below Squire. Only direct children count, so a
	// check on Squire finds none and warns.
	add_data(add("Shield", add("Squire")), row(0));
	const Settings on_knight = {{"node_path", knight->get_path()}},
				   on_squire = {{"node_path", NodePath("/root/Squire")}};
	const Settings in_file = {{"from", A_DATA_FILE}, {"data", row(2)}};
	const Settings in_variable = {{"from", A_VARIABLE}, {"data_variable", "weapon"}};
	struct Case {
		Settings where;
		const char *field;
		int test;
		Variant value;
		bool answer;
		/// How the warning begins.
		const char *warning = "";
	};
	// Numbers compare by value across kinds: 9 equals 9.0, and the text "9" is read as a number.
	// An empty list counts as off. The cases that warn nearly all ask IS_FALSE, which would come
	// out true if missing data were taken for off; a check that can't read its field has to answer
	// false instead.
	const Case cases[] = {
			{on_knight, "Damage", EQUALS, 9.0, true},
			{on_knight, "Damage", GREATER, 9, false},
			{on_knight, "Damage", GREATER_OR_EQUAL, "9", true},
			{in_file, "Rarity", EQUALS, StringName("Rare"), true},
			{in_file, "Rarity", NOT_EQUALS, "Rare", false},
			{in_variable, "Damage", LESS, 6, true},
			{in_variable, "Damage", IS_TRUE, Variant(), true},
			{in_variable, "Runes", IS_TRUE, Variant(), false},
			{on_squire, "Damage", IS_FALSE, Variant(), false,
					"Data check on Machine: Squire has no Data node under it"},
			{{{"from", A_DATA_FILE}}, "Damage", IS_FALSE, 1, false, "Data check on Machine has no Data picked"},
			{{{"from", A_VARIABLE}}, "Damage", IS_FALSE, 1, false,
					"Data check on Machine reads its Data from a variable"},
			{{{"from", A_VARIABLE}, {"data_variable", "none"}}, "Damage", IS_FALSE, 1, false,
					"Data check on Machine: the variable none holds nothing yet, not a Data record"},
			{in_file, "", IS_FALSE, 1, false, "Data check on Machine has no field picked."},
			{in_file, "Speed", IS_FALSE, 1, false,
					"Data check on Machine: Sword has no field called Speed, but it has Damage, Weight, Rarity, "
					"Runes."},
	};
	for (const Case &each : cases) {
		Settings settings = each.where;
		settings.insert(settings.end(), {{"field", each.field}, {"test", each.test}, {"value", each.value}});
		warnings.clear();
		const Ref<Resource> check = make("SCCheckAction",
				{{"condition", make("SCDataCondition", settings)}, {"store_in", "answer"}, {"run_mode", EVERY_FRAME}});
		play(Array::make(check), {{"weapon", row(0)}});
		// One more frame for a check that runs in each of them: the count below then shows that it
		// warns once and not again every frame.
		idle();
		EXPECT_EQ(value("answer"), Variant(each.answer)) << each.field << each.test;
		// An empty warning text starts with its closing zero character, so such a case expects no
		// warnings at all.
		EXPECT_EQ(warnings.size(), *each.warning ? 1u : 0u) << each.warning;
		// The message after << is evaluated only on failure, and that can't happen with an empty
		// list, so warnings[0] exists when it is read.
		EXPECT_TRUE(warnings.empty() || warnings[0].starts_with(each.warning)) << warnings[0];
		// The check runs every frame, so its machine goes before the next case clears and counts
		// the warnings.
		memdelete(machine);
	}
	expect_summaries({
			{"SCDataCondition", {}, "? == 0"},
			{"SCDataCondition", {{"field", "Health"}, {"test", LESS}, {"value", 1}}, "Health < 1"},
			{"SCDataCondition", {{"field", "Unlocked"}, {"test", IS_TRUE}}, "Unlocked is on"},
	});
	expect_shown({
			{"SCDataCondition", {}, "from node_path field test value"},
			{"SCDataCondition", {{"from", A_VARIABLE}, {"test", IS_FALSE}}, "from data_variable field test"},
	});
}

// ---- Find Row ----

TEST_F(DataRecordsTest, FindRowPicksARow) {
	// In the order of the "how" setting; further down the tests give the same choices as bare
	// numbers, such as 3 for WHERE_FIELD_IS.
	enum { NAMED, AT_PLACE, RANDOM, WHERE_FIELD_IS, HIGHEST, LOWEST };
	struct Case {
		const char *found;
		Settings settings;
	};
	// A variable, when picked, wins over the value typed beside it. Places count from 1 and start
	// at 1, a fraction is cut off (2.9 picks row 2, the Axe), and 0 and 4 lie outside the three
	// rows. Equals matches 9.0 with the int 9 but not the text "9". On a tie the first row wins:
	// Axe before Sword at Damage 9, and Knife when all weigh 1.5.
	const Case cases[] = {
			{"Axe", {{"row_name", "Axe"}}},
			{"Sword", {{"row_name", "Axe"}, {"row_name_variable", "name"}}},
			{"", {{"row_name", "Spoon"}}},
			{"Knife", {{"how", AT_PLACE}}},
			{"Axe", {{"how", AT_PLACE}, {"place_variable", "place"}}},
			{"", {{"how", AT_PLACE}, {"place", 0}}},
			{"", {{"how", AT_PLACE}, {"place", 4}}},
			{"Sword", {{"how", WHERE_FIELD_IS}, {"field", "Rarity"}, {"equals", "Rare"}}},
			{"Axe", {{"how", WHERE_FIELD_IS}, {"field", "Damage"}, {"equals_variable", "nine"}}},
			{"", {{"how", WHERE_FIELD_IS}, {"field", "Damage"}, {"equals", "9"}}},
			{"Axe", {{"how", HIGHEST}, {"field", "Damage"}}},
			{"Knife", {{"how", LOWEST}, {"field", "Damage"}}},
			{"Knife", {{"how", LOWEST}, {"field", "Weight"}}},
	};
	for (const Case &each : cases) {
		const Ref<Resource> find =
				make("SCFindRowAction", {{"table", table}, {"found_event", "found"}, {"not_found_event", "nothing"}});
		for (const auto &[name, value] : each.settings) {
			find->set(name, value);
		}
		// "row" is where the action stores its find by default. It begins as "old" so that a
		// search without a result can be seen to leave it alone.
		play(Array::make(find), {{"name", "Sword"}, {"place", 2.9}, {"nine", 9.0}, {"row", "old"}});
		const std::string found = each.found;
		EXPECT_EQ(heard(), Words{found.empty() ? "nothing" : "found: " + found});
		EXPECT_EQ(value("row").stringify(), String(found.empty() ? "old" : each.found));
		// Asks the action directly, without events or storing. It needs the machine for the
		// variables, so it has to run before the machine is deleted.
		const Ref<Resource> picked = find->call("pick", machine);
		EXPECT_EQ(picked.is_valid() ? as_text(picked) : "", found);
		memdelete(machine);
	}
	std::set<std::string> random;
	// If the three rows are equally likely, the chance that 50 draws miss one of them is about 5
	// in a billion.
	for (int i = 0; i < 50; i++) {
		random.insert(as_text(after("SCFindRowAction", {{"table", table}, {"how", RANDOM}}, {}, "row")));
	}
	EXPECT_EQ(random, (std::set<std::string>{"Axe", "Knife", "Sword"}));
}

TEST_F(DataRecordsTest, ARowGoesByItsNameInATextWhateverFileItIsIn) {
	ASSERT_EQ(ResourceSaver::get_singleton()->save(table, "user://weapons.tres"), OK);
	const Ref<Resource> loaded =
			ResourceLoader::get_singleton()->load("user://weapons.tres", "", ResourceLoader::CACHE_MODE_IGNORE);
	// The loaded row has a path inside the saved file and the one built by the script has none;
	// the text has to read the same for both.
	for (const Ref<Resource> &from : {table, loaded}) {
		expect_same(after("SCFormatStringAction", {{"text", "You got the {row}."}, {"store_in", "words"}},
							{{"row", Array(from->get("rows"))[1]}}, "words"),
				"You got the Axe.", "");
	}
}

TEST_F(DataRecordsTest, FindRowSaysThatThereIsNothingButNotWithoutATable) {
	const Variant empty = compiled("static func run():\n\treturn SCDataTable.new()")->call("run");
	// No table is a mistake in the setup, so no event is sent; a table without rows is a search
	// that found nothing, so the event is.
	const std::pair<Variant, Words> cases[] = {{Variant(), {}}, {empty, {"nothing"}}};
	for (const auto &[searched, events] : cases) {
		play(Array::make(make("SCFindRowAction", {{"table", searched}, {"not_found_event", "nothing"}})));
		EXPECT_EQ(heard(), events);
	}
}

TEST_F(DataRecordsTest, AChangedFileStaysSoWhileNobodyHoldsIt) {
	const char *path = "user://weapons.tres";
	ASSERT_EQ(ResourceSaver::get_singleton()->save(table, path), OK);
	// The table's reference ends with the lambda and the row's with the statement that uses it, so
	// the test itself holds nothing between two loads. The load uses the default cache mode,
	// unlike the tests above.
	const auto first_row = [&] {
		const Ref<Resource> weapons = ResourceLoader::get_singleton()->load(path);
		return Ref<Resource>(Array(weapons->get("rows"))[0]);
	};
	EXPECT_EQ(field(first_row(), "Damage"), Variant(5));
	first_row()->call("set_field", "Damage", 8);
	// Nothing was saved after set_field and the file still says 5, so 8 shows that the changed
	// table was kept in memory.
	EXPECT_EQ(field(first_row(), "Damage"), Variant(8));
}

// ---- What they say ----

TEST_F(DataRecordsTest, SayWhatTheyLack) {
	const Variant axe = row(1);
	// A record outside any table has neither a name nor a definition, which gives the "a Data
	// record" and "it has none" wordings below.
	const Variant bare = compiled("static func run():\n\treturn SCData.new()")->call("run");
	Node *freed = memnew(Node);
	// The Variant is made while the node lives and outlasts it. A variable holding such a freed
	// object has to be reported like an empty one.
	const Variant gone = freed;
	memdelete(freed);
	// Where a fourth entry is given, it holds the machine's variables. Set Data looks on a node
	// unless told otherwise, so the cases about its values name a data file first.
	expect_complaints({
			{"SCSetDataAction", {{"field", "Damage"}}, "Set Data on Machine: Self has no Data node under it"},
			{"SCGetDataAction", {{"data", axe}, {"field", "Damage"}},
					"Get Data on Machine has no variable to put the field in."},
			{"SCGetDataAction", {{"store_in", "it"}}, "Get Data on Machine has no Data picked"},
			{"SCGetDataAction", {{"store_in", "it"}, {"from", A_VARIABLE}},
					"Get Data on Machine reads its Data from a variable, and none is picked."},
			{"SCGetDataAction", {{"store_in", "it"}, {"from", A_VARIABLE}, {"data_variable", "weapon"}},
					"Get Data on Machine: the variable weapon holds 5, not a Data record", {{"weapon", 5}}},
			{"SCGetDataAction", {{"store_in", "it"}, {"from", A_VARIABLE}, {"data_variable", "weapon"}},
					"Get Data on Machine: the variable weapon holds nothing yet", {{"weapon", gone}}},
			{"SCSetDataAction", {{"field", "Damage"}, {"node_path", NodePath("/root/Nobody")}},
					"Set Data on Machine: the node picked has no Data node under it"},
			{"SCGetDataAction", {{"store_in", "it"}, {"data", axe}}, "Get Data on Machine has no field picked."},
			{"SCGetDataAction", {{"store_in", "it"}, {"data", axe}, {"field", "Speed"}},
					"Get Data on Machine: Axe has no field called Speed, but it has Damage, Weight, Rarity, Runes."},
			{"SCGetDataAction", {{"store_in", "it"}, {"data", bare}, {"field", "Speed"}},
					"Get Data on Machine: a Data record has no field called Speed, but it has none (pick its Data"},
			{"SCSetDataAction", {{"from", A_DATA_FILE}, {"data", axe}, {"field", "Rarity"}, {"operation", 1}},
					"Set Data on Machine adds to Rarity, which holds Common, not a number."},
			{"SCSetDataAction", {{"from", A_DATA_FILE}, {"data", axe}, {"field", "Damage"}, {"value", "sharp"}},
					"Set Data on Machine did not change Damage: it takes an int, not a String."},
			{"SCFindRowAction", {}, "Find Row on Machine has no table picked."},
			{"SCFindRowAction", {{"table", table}, {"how", 3}, {"field", "Damage"}, {"equals", "9"}},
					"Find Row on Machine: Damage holds an int, and Equals is a String, so no row can match."},
			{"SCFindRowAction", {{"table", table}, {"how", 4}, {"field", "Speed"}},
					"Find Row on Machine: pick the field it looks at beside Field. The table's rows have Damage, "
					"Weight, Rarity, Runes."},
	});
	// Both refused changes, adding to a text and setting an int to "sharp", must leave the record
	// as it was.
	EXPECT_EQ(field(axe, "Rarity"), Variant("Common"));
	EXPECT_EQ(field(axe, "Damage"), Variant(9));
	// Comes last because the complaints above list the fields of this definition.
	table->set("definition", Variant());
	expect_complaints({{"SCFindRowAction", {{"table", table}, {"how", 4}, {"field", "Damage"}},
			"Find Row on Machine: pick the field it looks at beside Field. The table has no Data Definition picked"}});
}

TEST_F(DataRecordsTest, SayWhatTheyDo) {
	table->set_path("res://weapons.tres");
	// A duplicate keeps the name Knife, so the names are emptied below to make the summary fall
	// back on the path.
	const Ref<Resource> club = row(0)->duplicate(), nameless = row(0)->duplicate();
	club->set_name("");
	club->set_path("res://club.tres");
	nameless->set_name("");
	// The "::" marks a resource built into a scene. Its path names the scene and not the record,
	// so the summary says "a Data record", while club.tres gives "club".
	nameless->set_path("res://cave.tscn::1");
	// A "?" stands for a setting not filled in yet. A picked variable is shown by its name in
	// place of the typed value, as "wanted" is for Equals.
	expect_summaries({
			{"SCGetDataAction", {}, "? = ? of no Data"},
			{"SCGetDataAction", {{"store_in", "hit"}, {"field", "Damage"}, {"data", row(1)}}, "hit = Damage of Axe"},
			{"SCGetDataAction", {{"data", club}}, "? = ? of club"},
			{"SCGetDataAction", {{"data", nameless}}, "? = ? of a Data record"},
			{"SCGetDataAction", {{"from", A_VARIABLE}}, "? = ? of a variable"},
			{"SCSetDataAction", {}, "? of Data on Self = 0"},
			{"SCSetDataAction",
					{{"field", "Health"}, {"from", A_VARIABLE}, {"data_variable", "foe"}, {"operation", 1},
							{"value", 5}},
					"Health of foe + 5"},
			{"SCFindRowAction", {}, "row = ? in a table"},
			{"SCFindRowAction", {{"table", table}, {"row_name", "Axe"}}, "row = Axe in weapons"},
			{"SCFindRowAction", {{"how", 1}, {"place", 3}}, "row = row 3 in a table"},
			{"SCFindRowAction", {{"how", 3}, {"field", "Rarity"}, {"equals_variable", "wanted"}},
					"row = where Rarity is wanted in a table"},
			{"SCFindRowAction", {{"how", 5}, {"field", "Damage"}}, "row = lowest Damage in a table"},
	});
}

TEST_F(DataRecordsTest, ShowOnlyTheSettingsThatMatter) {
	// Scenes store the choice as a number, so this text pins which number each choice has, the
	// same ones as in From.
	const Dictionary from = property_of(make("SCGetDataAction").ptr(), "from");
	EXPECT_EQ(from["hint_string"], Variant("A Data File:0,A Variable:1,Data On A Node:2"));
	EXPECT_EQ(from["class_name"], Variant(StringName("SCDataReach.From")));
	// Lists the settings in the order shown. A setting the current choice doesn't use has to be
	// hidden: highest (4) needs a field but nothing to compare it with, so both Equals settings
	// go.
	expect_shown({
			{"SCGetDataAction", {}, "from data field store_in"},
			{"SCGetDataAction", {{"from", A_VARIABLE}}, "from data_variable field store_in"},
			{"SCSetDataAction", {}, "from node_path field operation value"},
			{"SCFindRowAction", {}, "table how row_name row_name_variable store_in found_event not_found_event"},
			{"SCFindRowAction", {{"how", 1}}, "table how place place_variable store_in found_event not_found_event"},
			{"SCFindRowAction", {{"how", 3}},
					"table how field equals equals_variable store_in found_event not_found_event"},
			{"SCFindRowAction", {{"how", 4}}, "table how field store_in found_event not_found_event"},
	});
}
