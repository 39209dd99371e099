// The kinds for Data records; see the header.
#include "kinds/data/records.h"

#include "kinds/data/record_settings.h"

// ---- Which record ----

template <typename K>
static String record_in_words(const K &p_kind, const String &p_no_data, const String &p_no_variable) {
	switch (p_kind.from) {
		case SCDataFrom::A_DATA_FILE: return p_kind.data.is_valid() ? Variant(p_kind.data).stringify() : p_no_data;
		case SCDataFrom::A_VARIABLE:
			return p_kind.data_variable.is_empty() ? p_no_variable : String(p_kind.data_variable);
		default: return vformat("Data on %s", name_in_line(p_kind.node_path));
	}
}

static String or_question_mark(const String &p_name) { return p_name.is_empty() ? String("?") : p_name; }

// ---- Get Data ----

void SCGetDataAction::_bind_methods() {
	using K = SCGetDataAction;
	about<K>("Read one field of a Data record into a variable, such as the Damage of the sword the player holds, the "
			 "Speed of the enemy type Find Row picked, or this enemy's own Health from its Data node. Set Data changes "
			 "a field, and the Data check asks about one.");
	setting<&K::from>(record_places(), "Where the record is.");
	record_settings<K>("The variable holding the record, for A Variable, such as the row Find Row found.",
			"The node whose Data node it reads, for Data On A Node. Leave empty for Self, the node this Machine works "
			"on.",
			"The field to read, by name.");
	setting<&K::store_in>("The variable it goes into.");
	ClassDB::bind_method(D_METHOD("_warn_no_store", "m", "index"), &K::_warn_no_store);
}

String SCGetDataAction::_summary() const {
	return vformat("%s = %s of %s", or_question_mark(store_in), or_question_mark(field),
			record_in_words(*this, "no Data", "a variable"));
}

void SCGetDataAction::_warn_no_store(SCMachineBase *m, int index) {
	complain(m, index, " has no variable to put the field in. Pick one beside Store In.");
}

// ---- Set Data ----

void SCSetDataAction::_bind_methods() {
	using K = SCSetDataAction;
	about<K>("Change one field of a Data record while the game runs, such as this enemy's own Health on its Data node, "
			 "or the sword's Damage once it is sharpened. Add adds to the number already there. A Data file changed "
			 "this way is changed for everything using it until the game stops. It is not saved into the file. To "
			 "change one thing's own, give it a Data node and change that.");
	setting<&K::from>(record_places(), "Where the record is.");
	record_settings<K>("The variable holding the record, for A Variable.",
			"The node whose Data node it changes, for Data On A Node. Leave empty for Self, the node this Machine "
			"works on.",
			"The field to change, by name.");
	setting<&K::operation>(choices<K::Operation>({{"SET", "Set"}, {"ADD", "Add"}}), "Set it, or add to it.");
	setting<&K::value>(anything(Variant::FLOAT), "What it becomes, or what is added.");
	ClassDB::bind_method(D_METHOD("_warn_not_a_number", "m", "index", "now"), &K::_warn_not_a_number);
	ClassDB::bind_method(D_METHOD("_warn_not_changed", "m", "index", "wrong"), &K::_warn_not_changed);
}

String SCSetDataAction::_summary() const {
	return vformat("%s of %s %s %s", or_question_mark(field), record_in_words(*this, "", ""),
			operation == ADD ? "+" : "=", said(value));
}

void SCSetDataAction::_warn_not_a_number(SCMachineBase *m, int index, const Variant &now) {
	complain(m, index, " adds to %s, which holds %s, not a number. Use Set for a field that is not a number.", field,
			now);
}

void SCSetDataAction::_warn_not_changed(SCMachineBase *m, int index, const String &wrong) {
	complain(m, index, " did not change %s: %s.", field, wrong);
}

// ---- Find Row ----

void SCFindRowAction::_bind_methods() {
	using K = SCFindRowAction;
	about<K>("Pick a row of a Data Table and keep it in a variable, for Get Data, Set Data and the Data check to read. "
			 "Pick the weapon called Axe, the third level, a random enemy type, the first row whose Rarity is Rare, or "
			 "the one with the most Damage. Found sends Found Event, carrying the row. Nothing found sends Not Found "
			 "Event.");
	setting<&K::table>(resource("SCDataTable"), "The table to look in.");
	setting<&K::how>(choices<K::How>({{"NAMED", "Named"}, {"AT_PLACE", "At Place"}, {"RANDOM", "Random"},
							 {"WHERE_FIELD_IS", "Where Field Is"}, {"HIGHEST", "Highest"}, {"LOWEST", "Lowest"}}),
			"How to pick the row.");
	setting<&K::row_name>("The row's name, for Named.").shown_for<&K::how>({NAMED});
	setting<&K::row_name_variable>("Read the row's name from this variable instead.").shown_for<&K::how>({NAMED});
	setting<&K::place>(range("1,100,1,or_greater,hide_slider"), "Its place, counting from 1, for At Place.")
			.shown_for<&K::how>({AT_PLACE});
	setting<&K::place_variable>("Read the place from this variable instead.").shown_for<&K::how>({AT_PLACE});
	setting<&K::field>("The field looked at, for Where Field Is, Highest and Lowest.")
			.shown_for<&K::how>({WHERE_FIELD_IS, HIGHEST, LOWEST});
	setting<&K::equals>(anything(Variant::STRING), "What the field holds, for Where Field Is.")
			.shown_for<&K::how>({WHERE_FIELD_IS});
	setting<&K::equals_variable>("Read what the field holds from this variable instead.")
			.shown_for<&K::how>({WHERE_FIELD_IS});
	setting<&K::store_in>("The Data variable the row goes into.");
	setting<&K::found_event>("Sent when a row is found, carrying it.");
	setting<&K::not_found_event>("Sent when no row is found.");

	ClassDB::bind_method(D_METHOD("pick", "m"), &K::pick);
	ClassDB::bind_method(D_METHOD("_warn_no_table", "m", "index"), &K::_warn_no_table);
	ClassDB::bind_method(D_METHOD("_warn_no_rows", "m", "index"), &K::_warn_no_rows);
	ClassDB::bind_method(D_METHOD("_warn_no_field", "m", "index"), &K::_warn_no_field);
	ClassDB::bind_method(D_METHOD("_warn_another_kind", "m", "index", "held", "wanted"), &K::_warn_another_kind);
}

Ref<Resource> SCFindRowAction::pick(SCMachineBase *m) {
	return sc_native_helper(SC_NAME("find_row_pick"), Array::make(this, m));
}

String SCFindRowAction::_summary() const {
	const String file = table.is_valid() ? table->get_path().get_file().get_basename() : String();
	return vformat("%s = %s in %s", or_question_mark(store_in), pick_in_words(), file.is_empty() ? "a table" : file);
}

String SCFindRowAction::pick_in_words() const {
	switch (how) {
		case AT_PLACE: return vformat("row %s", place_variable.is_empty() ? Variant(place) : Variant(place_variable));
		case RANDOM: return "a random row";
		case WHERE_FIELD_IS:
			return vformat(
					"where %s is %s", field, equals_variable.is_empty() ? said(equals) : String(equals_variable));
		case HIGHEST: return vformat("highest %s", field);
		case LOWEST: return vformat("lowest %s", field);
		default: return row_name_variable.is_empty() ? or_question_mark(row_name) : String(row_name_variable);
	}
}

TypedArray<StringName> SCFindRowAction::_optional_names() const {
	return Array::make(SC_NAME("found_event"), SC_NAME("not_found_event"));
}

void SCFindRowAction::_warn_no_table(SCMachineBase *m, int index) {
	complain(m, index,
			" has no table picked. Pick a Data Table beside Table, or make one with Create New > Resource > "
			"SCDataTable.");
}

void SCFindRowAction::_warn_no_rows(SCMachineBase *m, int index) {
	const String file = table.is_valid() ? table->get_path().get_file() : String();
	complain(m, index, "%s has no rows yet, so there is nothing to find. Open it and press Add Row.",
			file.is_empty() ? "the table" : file);
}

void SCFindRowAction::_warn_no_field(SCMachineBase *m, int index) {
	String fields = "The table has no Data Definition picked yet.";
	const Variant definition = table.is_valid() ? table->get("definition") : Variant();
	if (live_object(definition)) {
		const PackedStringArray names = live_object(definition)->call("field_names");
		fields = vformat("The table's rows have %s.", String(", ").join(names));
	}
	complain(m, index, "pick the field it looks at beside Field. %s", fields);
}

void SCFindRowAction::_warn_another_kind(SCMachineBase *m, int index, const Variant &held, const Variant &wanted) {
	complain(m, index,
			"%s holds %s, and Equals is %s, so no row can match. Pick the kind of value with the pencil beside Equals, "
			"or read it from a variable that holds %s.",
			field, kind_in_words(held), kind_in_words(wanted), kind_in_words(held));
}
