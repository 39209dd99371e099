// The data kinds that work with text; see the header.
#include "kinds/data/text.h"

#include <cmath>

/// A text that was typed in stands in quotation marks. In place of any other the line shows its variable.
static String quoted_if_typed_in(const SCMachineAction *p_action, const char *p_setting, const String &p_text) {
	return p_action->is_typed_in(p_setting) ? vformat("\"%s\"", p_text) : p_text;
}

// ---- String ----

void SCStringAction::_bind_methods() {
	using K = SCStringAction;
	about<K>("Work with text. Count its letters, take the first or last few, cut a piece out, swap one word for "
			 "another, split it into a list at every comma, join a list back into one line, make it all capitals or "
			 "all small letters, trim the spaces off its ends, or find where a word is in it. A player's name shown in "
			 "capitals, a code typed in and checked without its stray spaces, a line of \"sword,shield,potion\" turned "
			 "into a list of three, a name cut short to fit a label. The text can be typed in or, with Var, read from "
			 "a variable. The answer goes into another variable, or back into the same one.");
	setting<&K::string>(
			"The text to work on. Use String Variable to read it from a variable, such as the name the player typed.")
			.shown_if([](const K &k) { return k.operation != JOIN; });
	setting<&K::operation>(
			choices<K::Operation>({{"LENGTH", "Length"}, {"LEFT", "Left"}, {"RIGHT", "Right"}, {"SUBSTR", "Substr"},
					{"REPLACE", "Replace"}, {"SPLIT", "Split"}, {"JOIN", "Join"}, {"TO_UPPER", "To Upper"},
					{"TO_LOWER", "To Lower"}, {"STRIP_EDGES", "Strip Edges"}, {"FIND", "Find"}}),
			"What to do with it.");
	setting<&K::array_variable>("For Join, the variable holding the list (an Array) to put together.")
			.shown_for<&K::operation>({JOIN});
	setting<&K::length>(
			"How many characters. For Left and Right, how many to take. A negative number takes all but that many from "
			"the other end. For Substr, how long the piece is. -1 runs to the end.")
			.shown_for<&K::operation>({LEFT, RIGHT, SUBSTR});
	setting<&K::from>(range("0,100,1,or_greater,hide_slider"),
			"For Substr, where the piece starts, counting from 0, so 0 is the first character. For Find, where to "
			"start looking.")
			.shown_for<&K::operation>({SUBSTR, FIND});
	setting<&K::what>("For Replace and Find, the text looked for.").shown_for<&K::operation>({REPLACE, FIND});
	setting<&K::for_what>("For Replace, what goes in its place. Empty takes it out.")
			.shown_for<&K::operation>({REPLACE});
	setting<&K::ignore_case>("For Replace and Find, A and a count as the same letter.")
			.shown_for<&K::operation>({REPLACE, FIND});
	setting<&K::delimiter>(multiline(),
			"For Split and Join, the text that separates the items, such as a comma. For Split, empty cuts between "
			"every character.")
			.shown_for<&K::operation>({SPLIT, JOIN});
	setting<&K::allow_empty>(
			"For Split, keep the empty items between two delimiters side by side, so \"a,,b\" gives three items. Off "
			"gives two.")
			.shown_for<&K::operation>({SPLIT});
	setting<&K::store_in>(
			"The variable the answer goes into. It gets text, or a whole number for Length and Find, or a list for "
			"Split. It may be the same variable the text came from, to change it where it is.");
	setting<&K::not_found_event>("For Find, sent when What is not in the text. Empty sends nothing.")
			.shown_for<&K::operation>({FIND});

	ClassDB::bind_method(D_METHOD("_warn_no_answer_store", "m", "index"), &K::_warn_no_answer_store);
	ClassDB::bind_method(D_METHOD("_warn_join_no_list", "m", "index", "held"), &K::_warn_join_no_list);
	ClassDB::bind_method(D_METHOD("_warn_nothing_to_look_for", "m", "index"), &K::_warn_nothing_to_look_for);
}

String SCStringAction::_summary() const {
	const String text = quoted_if_typed_in(this, "string", string);
	switch (operation) {
		case LENGTH: return vformat("%s = length of %s", store_in, text);
		case LEFT: return vformat("%s = first %d characters of %s", store_in, length, text);
		case RIGHT: return vformat("%s = last %d characters of %s", store_in, length, text);
		case SUBSTR: {
			const String how_many = length < 0 ? String("all the") : String::num_int64(length);
			return vformat("%s = %s characters of %s from %d", store_in, how_many, text, from);
		}
		case REPLACE: return vformat("%s = %s with \"%s\" swapped for \"%s\"", store_in, text, what, for_what);
		case SPLIT: return vformat("%s = %s split at \"%s\"", store_in, text, delimiter);
		case JOIN: return vformat("%s = %s joined with \"%s\"", store_in, name_or_pick_one(array_variable), delimiter);
		case TO_LOWER: return vformat("%s = %s in small letters", store_in, text);
		case STRIP_EDGES: return vformat("%s = %s without spaces round it", store_in, text);
		case FIND: return vformat("%s = where \"%s\" is in %s", store_in, what, text);
		default: return vformat("%s = %s in capitals", store_in, text);
	}
}

void SCStringAction::_warn_no_answer_store(SCMachineBase *m, int index) {
	complain(m, index, "there is nowhere to put the answer, so it was lost. Pick a variable under Store In.");
}

void SCStringAction::_warn_join_no_list(SCMachineBase *m, int index, const Variant &held) {
	const String problem = array_variable.is_empty() ? String("no list is picked")
													 : vformat("%s holds %s", array_variable, kind_in_words(held));
	complain(m, index, "Join puts a list together, and %s. Pick a variable holding an Array under Array Variable.",
			problem);
}

void SCStringAction::_warn_nothing_to_look_for(SCMachineBase *m, int index) {
	const bool replaces = operation == REPLACE;
	complain(m, index, "%s has nothing to look for, so %s. Type the text to look for under What.",
			replaces ? "Replace" : "Find", replaces ? "the text is left as it was" : "it gives -1");
}

// ---- Format String ----

void SCFormatStringAction::_bind_methods() {
	using K = SCFormatStringAction;
	about<K>("Put text together into a variable, for a score line, a name or a message. Any {variable} in the text is "
			 "replaced with that variable's value.");
	setting<&K::text>(multiline(), "The text. Write {name} anywhere to drop a variable's value in.");
	setting<&K::store_in>("The variable the finished text goes into.");
	ClassDB::bind_method(D_METHOD("_warn_no_store", "m", "index"), &K::_warn_no_store);
}

String SCFormatStringAction::_summary() const { return vformat("%s = \"%s\"", store_in, text); }

void SCFormatStringAction::_warn_no_store(SCMachineBase *m, int index) {
	complain(m, index, "there is nowhere to put the text, so it was lost. Pick a variable under Store In.");
}

// ---- String To Number ----

void SCStringToNumberAction::_bind_methods() {
	using K = SCStringToNumberAction;
	about<K>("Read a number out of text into a float or int variable. It can read the amount a player typed into a "
			 "LineEdit, a score kept in a file as words, the 12 in \"12 coins\" or the 3 in \"Level 3\". The first "
			 "number in the text is the one read, so words and spaces round it do not matter. An int variable gets a "
			 "whole number, with anything after the point dropped, as Godot's own to_int does. A float variable gets "
			 "the number as it is. Text with no number in it at all leaves the variable as it was and sends Not A "
			 "Number Event, or says so in the Output panel when there is none.");
	setting<&K::text>("The text to read. Use Text Variable to read it from a variable, such as the words Get Text took "
					  "from a LineEdit.");
	setting<&K::store_in>("The variable the number goes into, an int for a whole number or a float otherwise.");
	setting<&K::not_a_number_event>(
			"Sent when the text holds no number, such as a player typing \"lots\". Empty sends nothing.");

	ClassDB::bind_method(D_METHOD("_warn_no_number_store", "m", "index"), &K::_warn_no_number_store);
	ClassDB::bind_method(D_METHOD("_warn_store_not_a_number", "m", "index", "now"), &K::_warn_store_not_a_number);
	ClassDB::bind_method(D_METHOD("_warn_no_number", "m", "index"), &K::_warn_no_number);
}

String SCStringToNumberAction::_summary() const {
	const String line = vformat("%s = the number in %s", store_in, quoted_if_typed_in(this, "text", text));
	return not_a_number_event.is_empty() ? line : line + vformat(", else send %s", not_a_number_event);
}

void SCStringToNumberAction::_warn_no_number_store(SCMachineBase *m, int index) {
	complain(m, index, " has no variable to put the number in. Pick one under Store In.");
}

void SCStringToNumberAction::_warn_store_not_a_number(SCMachineBase *m, int index, const Variant &now) {
	complain(m, index,
			"%s holds %s, and a number goes into a float or an int, so it was not changed. Store it in a float or int "
			"variable.",
			store_in, kind_in_words(now));
}

void SCStringToNumberAction::_warn_no_number(SCMachineBase *m, int index) {
	complain(m, index,
			"\"%s\" holds no number, so %s was left as it was. Give Not A Number Event an event to act on it.", text,
			store_in);
}

// ---- Format Time ----

void SCFormatTimeAction::_bind_methods() {
	using K = SCFormatTimeAction;
	about<K>("Write a number of seconds the way a clock shows it, into a String variable, such as 1:03.4 for a stage "
			 "time, 0:58.90 for a lap, 12:05 for a round timer or +0.6 for a gap. Set Text then puts that variable on "
			 "screen. Runs every tick by default, so a clock that is counting stays right.");
	setting<&K::seconds_variable>(
			"The variable holding the seconds. It can be a stopwatch or countdown from Timer, or any number.");
	setting<&K::style>(
			choices<K::Style>({{"MINUTES_SECONDS", "Minutes Seconds"}, {"MINUTES_TENTHS", "Minutes Tenths"},
					{"MINUTES_HUNDREDTHS", "Minutes Hundredths"}, {"SECONDS_TENTHS", "Seconds Tenths"},
					{"SECONDS_HUNDREDTHS", "Seconds Hundredths"}, {"HOURS_MINUTES_SECONDS", "Hours Minutes Seconds"}}),
			"How the time is written.");
	setting<&K::with_sign>(
			"Put + or - in front, for a gap to a rival's time or a split against the best. Off writes the time plain.");
	setting<&K::store_in>("The variable the text goes into.");

	ClassDB::bind_method(D_METHOD("_warn_no_store", "m", "index"), &K::_warn_no_store);
	ClassDB::bind_method(D_METHOD("_warn_not_a_number", "m", "index"), &K::_warn_not_a_number);
	ClassDB::bind_static_method("SCFormatTimeAction", D_METHOD("written", "seconds", "how", "signed"), &K::written);
}

String SCFormatTimeAction::written(double p_seconds, Style p_how, bool p_signed) {
	// Cut and never rounded up, but 2.3 s, which a float keeps as a hair less, are 230 hundredths.
	constexpr double HAIR = 0.001;
	const int64_t hundredths = whole_number(std::abs(p_seconds) * 100 + HAIR);
	const int64_t seconds = hundredths / 100;
	const int64_t minutes = seconds / 60;
	const char *sign = p_seconds < 0 ? "-" : p_signed ? "+" : "";
	switch (p_how) {
		case MINUTES_SECONDS: return vformat("%s%d:%02d", sign, minutes, seconds % 60);
		case MINUTES_TENTHS: return vformat("%s%d:%02d.%d", sign, minutes, seconds % 60, hundredths / 10 % 10);
		case MINUTES_HUNDREDTHS: return vformat("%s%d:%02d.%02d", sign, minutes, seconds % 60, hundredths % 100);
		case SECONDS_TENTHS: return vformat("%s%d.%d", sign, seconds, hundredths / 10 % 10);
		case SECONDS_HUNDREDTHS: return vformat("%s%d.%02d", sign, seconds, hundredths % 100);
		case HOURS_MINUTES_SECONDS: return vformat("%s%d:%02d:%02d", sign, minutes / 60, minutes % 60, seconds % 60);
		default: return Variant(p_seconds).stringify();
	}
}

String SCFormatTimeAction::_summary() const { return vformat("%s = %s as a clock", store_in, seconds_variable); }

void SCFormatTimeAction::_warn_no_store(SCMachineBase *m, int index) {
	complain(m, index, "there is nowhere to put the time, so it was lost. Pick a variable under Store In.");
}

void SCFormatTimeAction::_warn_not_a_number(SCMachineBase *m, int index) {
	warn_once(m, index,
			vformat("Format Time: '%s' does not hold a number, so there is no time to write.", seconds_variable));
}
