// The data actions that work with text: pieces of it, variables in it, numbers read from it, times written as it.
#include "kinds/data/text.h"
#include "kind_stage.h"

#include <cmath>
#include <limits>

using namespace stage;

namespace {
using enum SCStringAction::Operation;
using enum SCFormatTimeAction::Style;

// Plays the text actions in a machine and compares what they leave behind: the variable they store
// in, the events they send and the warnings they give. Most tests go through after(), which plays
// one action over some starting variables and hands back one of them; the others keep the action
// or the machine, to change something and look again. Reading heard() also empties it, so each
// reading covers only the events since the last one, while warnings pile up through a test.
class TextActionsTest : public KindStage {};
} // namespace

// ---- String ----

TEST_F(TextActionsTest, StringAnswers) {
	struct Case {
		int operation;
		const char *text;
		Settings settings;
		Variant answer;
	};
	// Length counts characters, so three here and not the seven bytes of the UTF-8 text. A
	// negative length for Left or Right leaves that many off the other end: 6 - 2 = 4 characters.
	// Substr takes a start before the text as 0 and gives nothing for one past its end, and there
	// a length of -1 means all the rest. An operation that does not exist hands the text back.
	const Case cases[] = {
			{LENGTH, "a\u00e9\U0001F600", {}, 3},
			{LEFT, "abcdef", {}, "abc"},
			{LEFT, "abcdef", {{"length", -2}}, "abcd"},
			{RIGHT, "abcdef", {{"length", -2}}, "cdef"},
			{SUBSTR, "abcdef", {{"from", -5}, {"length", 2}}, "ab"},
			{SUBSTR, "abcdef", {{"from", 2}, {"length", -1}}, "cdef"},
			{SUBSTR, "abcdef", {{"from", 9}}, ""},
			{REPLACE, "Banana", {{"what", "A"}, {"for_what", "o"}}, "Banana"},
			{REPLACE, "Banana", {{"what", "AN"}, {"for_what", "o"}, {"ignore_case", true}}, "Booa"},
			{SPLIT, "a,,b", {}, Array::make("a", "", "b")},
			{SPLIT, "a,,b", {{"allow_empty", false}}, Array::make("a", "b")},
			{SPLIT, "abc", {{"delimiter", ""}}, Array::make("a", "b", "c")},
			{TO_UPPER, "Ada", {}, "ADA"},
			{TO_LOWER, "Ada", {}, "ada"},
			{STRIP_EDGES, " \tA b\n", {}, "A b"},
			{FIND, "abcb", {{"what", "b"}, {"from", 2}}, 3},
			{FIND, "abcb", {{"what", "B"}, {"from", -2}}, -1},
			{FIND, "abcb", {{"what", "B"}, {"ignore_case", true}}, 1},
			{99, "as it was", {}, "as it was"},
	};
	for (const Case &each : cases) {
		Settings settings = each.settings;
		// The text goes in as UTF-8, since a plain char pointer would not keep the accented letter
		// and the emoji.
		settings.insert(settings.end(),
				{{"operation", each.operation}, {"string", String::utf8(each.text)}, {"store_in", "answer"}});
		expect_same(after("SCStringAction", settings, {}, "answer"), each.answer,
				std::to_string(each.operation) + " of " + each.text);
	}
	EXPECT_TRUE(warnings.empty());
}

TEST_F(TextActionsTest, StringJoinsWhatAListHolds) {
	const Settings join = {{"operation", JOIN}, {"array_variable", "list"}, {"delimiter", "; "}, {"store_in", "line"}};
	// The variable starts as "before", so an answer that was never stored can be told from an
	// empty one.
	const auto joined = [&](const Variant &p_list) {
		return after("SCStringAction", join, {{"list", p_list}, {"line", "before"}}, "line");
	};
	EXPECT_EQ(joined(Array::make(1, "x", true, 2.5)), Variant("1; x; true; 2.5"));
	// An empty list is still a list: its answer, the empty text, replaces "before".
	EXPECT_EQ(joined(Array()), Variant(""));
	EXPECT_TRUE(warnings.empty());
	// Only a plain Array will do. A packed array gives a warning and leaves the variable alone.
	EXPECT_EQ(joined(PackedStringArray({"a", "b"})), Variant("before"));
	EXPECT_EQ(warnings.size(), 1u);
}

TEST_F(TextActionsTest, StringTellsWhenItFindsNothing) {
	const Ref<Resource> find = make("SCStringAction",
			{{"operation", FIND}, {"string", "abc"}, {"what", "z"}, {"store_in", "place"},
					{"not_found_event", "missing"}});
	play(Array::make(find));
	EXPECT_EQ(heard(), Words{"missing"});
	// The -1 is stored as well as the event being sent, so a machine can use either.
	EXPECT_EQ(value("place"), Variant(-1));
	// The same action is played again with a text that is there, at 2, and must stay quiet.
	find->set("what", "c");
	play(Array::make(find));
	EXPECT_EQ(heard(), Words{});
}

TEST_F(TextActionsTest, StringChangesAVariableInPlace) {
	// No operation is set, so this also pins capitals as the default. Reading and writing the same
	// variable must work.
	const Ref<Resource> capitals = make("SCStringAction", {{"store_in", "name"}});
	capitals->set("string_variable", "name");
	play(Array::make(capitals), {{"name", "Ada"}});
	EXPECT_EQ(value("name"), Variant("ADA"));
}

// ---- Format String ----

TEST_F(TextActionsTest, FormatStringKeepsItsTextUpToDate) {
	// {most:000} pads 50 to three digits. Double braces are no escape: the inner pair is replaced
	// and the outer pair stays, which gives {12}. A name that nobody holds and a brace that never
	// closes stay as they were typed.
	const Ref<Resource> format = make("SCFormatStringAction",
			{{"text", "{target}: {score} of {most:000}, {{score}} {nobody} {"}, {"run_mode", EVERY_FRAME}});
	play(Array::make(format), {{"score", 12}, {"most", 50}}, add("Ada"));
	EXPECT_EQ(value("text"), Variant("Ada: 12 of 050, {12} {nobody} {"));
	set_value("score", 13);
	// One frame is enough for the new score to show, because the action runs every frame.
	idle();
	EXPECT_EQ(value("text"), Variant("Ada: 13 of 050, {13} {nobody} {"));
}

// ---- String To Number ----

TEST_F(TextActionsTest, StringToNumberReadsTheFirstNumber) {
	// The number may stand anywhere in the text and ends at the first character that cannot belong
	// to it, such as the comma in "1,234" or the second point in "v1.2.3". An exponent without
	// digits is dropped, so "1e" is 1. Only a sign directly before the number counts: "+-3" is -3,
	// "-+4" is 4, and the space in "- 6" makes it 6.
	const std::pair<const char *, double> cases[] = {
			{"12 coins", 12},
			{"Level 3", 3},
			{" 7.25\n", 7.25},
			{"-.5e2x", -50},
			{"1,234", 1},
			{"v1.2.3", 1.2},
			{"1e", 1},
			{"2e+", 2},
			{"3.e2", 300},
			{"+-3", -3},
			{"-+4", 4},
			{"...5", 0.5},
			{"- 6", 6},
	};
	for (const auto &[text, number] : cases) {
		expect_same(after("SCStringToNumberAction", {{"text", text}}, {}, "number"), number, text);
	}
	EXPECT_TRUE(warnings.empty());
}

TEST_F(TextActionsTest, StringToNumberCutsWhatGoesIntoAnInt) {
	// The int already in the variable decides the type. Cutting goes towards zero, so -3.9 gives
	// -3 and not -4. What is too big for 64 bits stops at the nearest end, even -1e999, which is
	// minus infinity as a double.
	const std::pair<const char *, int64_t> cases[] = {
			{"7.9", 7}, {"-3.9", -3}, {"1e30", INT64_MAX}, {"-1e999", INT64_MIN}};
	for (const auto &[text, number] : cases) {
		expect_same(after("SCStringToNumberAction", {{"text", text}}, {{"number", 5}}, "number"), number, text);
	}
}

TEST_F(TextActionsTest, StringToNumberSaysOnceThatThereIsNone) {
	const Ref<Resource> read =
			make("SCStringToNumberAction", {{"not_a_number_event", "what?"}, {"run_mode", EVERY_FRAME}});
	read->set("text_variable", "typed");
	play(Array::make(read), {{"typed", "lots"}, {"number", 5}});
	// A second look at the same bad text must not send the event again.
	idle();
	EXPECT_EQ(heard(), Words{"what?"});
	EXPECT_EQ(value("number"), Variant(5));
	// The 7 is a good reading, after which the next bad text is news again. The three bad ones
	// that follow share one event, and the number stays 7. The words nan and inf do not count as
	// numbers.
	for (const char *typed : {"7", "nan", "inf", "-"}) {
		set_value("typed", typed);
		idle();
	}
	EXPECT_EQ(heard(), Words{"what?"});
	EXPECT_EQ(value("number"), Variant(7));
}

// ---- Format Time ----

TEST_F(TextActionsTest, FormatTimeWritesWhatAClockShows) {
	constexpr double INFINITE = std::numeric_limits<double>::infinity();
	struct Case {
		Variant seconds;
		int style;
		bool with_sign;
		const char *text;
	};
	// Digits are cut and not rounded, so a clock never runs ahead: 59.999 is still 0:59. Yet 1.15
	// is stored as slightly less than that and must not become 1.14. A minus is written with or
	// without with_sign, which only adds the plus. Not-a-number counts as 0, and times too big
	// stop at INT64_MAX hundredths, which is where the digits ending in 58.07 come from.
	const Case cases[] = {
			{63.45, MINUTES_TENTHS, false, "1:03.4"},
			{90, MINUTES_TENTHS, false, "1:30.0"},
			{-1.5, MINUTES_TENTHS, false, "-0:01.5"},
			{-1.5, MINUTES_TENTHS, true, "-0:01.5"},
			{0, MINUTES_TENTHS, true, "+0:00.0"},
			{58.9, MINUTES_HUNDREDTHS, false, "0:58.90"},
			{59.999, MINUTES_SECONDS, false, "0:59"},
			{240000, MINUTES_SECONDS, false, "4000:00"},
			{0.6, SECONDS_TENTHS, true, "+0.6"},
			{1.999, SECONDS_TENTHS, false, "1.9"},
			{2.3, SECONDS_HUNDREDTHS, false, "2.30"},
			{1.15, SECONDS_HUNDREDTHS, false, "1.15"},
			{3725, HOURS_MINUTES_SECONDS, false, "1:02:05"},
			{2.5, 99, true, "2.5"},
			{std::nan(""), MINUTES_TENTHS, false, "0:00.0"},
			{-INFINITE, SECONDS_HUNDREDTHS, false, "-92233720368547758.07"},
			{1e300, SECONDS_HUNDREDTHS, false, "92233720368547758.07"},
	};
	for (const Case &each : cases) {
		const Settings settings = {{"style", each.style}, {"with_sign", each.with_sign}};
		expect_same(after("SCFormatTimeAction", settings, {{"time", each.seconds}}, "clock"), each.text, each.text);
	}
	EXPECT_EQ(ClassDB::class_call_static("SCFormatTimeAction", "written", 75.25, SECONDS_HUNDREDTHS, false),
			Variant("75.25"));
	// The same writing reached by name, as 75.25 cut to tenths; rounding would give 75.3.
	EXPECT_EQ(SCMachineBase::native_helper("format_time_written", Array::make(75.25, SECONDS_TENTHS, true)),
			Variant("+75.2"));
	// Two arguments are missing, which has to end in one error.
	SCMachineBase::native_helper("format_time_written", Array::make(75.25));
	EXPECT_EQ(take_errors(), 1u);
}

TEST_F(TextActionsTest, FormatTimeFollowsTheTimeByItself) {
	// No run mode is set: following the variable every frame is the default here, as is minutes
	// with tenths.
	play(Array::make(make("SCFormatTimeAction")), {{"time", 1.0}});
	set_value("time", 2.0);
	idle();
	EXPECT_EQ(value("clock"), Variant("0:02.0"));
}

// ---- What they say ----

TEST_F(TextActionsTest, SayWhatTheyLack) {
	// Each row has a kind, its settings, words the warning must have, and, where needed, the
	// variables to start with. Find and Replace still give an answer with nothing to look for, but
	// they say so.
	expect_complaints({
			{"SCStringAction", {}, "String on Machine: there is nowhere to put the answer"},
			{"SCStringAction", {{"store_in", "it"}, {"operation", JOIN}},
					"String on Machine: Join puts a list together, and no list is picked."},
			{"SCStringAction", {{"store_in", "it"}, {"operation", JOIN}, {"array_variable", "name"}},
					"String on Machine: Join puts a list together, and name holds a String.", {{"name", "Ada"}}},
			{"SCStringAction", {{"store_in", "it"}, {"operation", REPLACE}},
					"String on Machine: Replace has nothing to look for, so the text is left as it was."},
			{"SCStringAction", {{"store_in", "it"}, {"operation", FIND}},
					"String on Machine: Find has nothing to look for, so it gives -1."},
			{"SCFormatStringAction", {{"store_in", ""}}, "Format String on Machine: there is nowhere to put the text"},
			{"SCStringToNumberAction", {{"store_in", ""}}, "String To Number on Machine has no variable"},
			{"SCStringToNumberAction", {{"text", "7"}},
					"String To Number on Machine: number holds a bool, and a number goes into", {{"number", true}}},
			{"SCStringToNumberAction", {{"text", "lots"}},
					"String To Number on Machine: \"lots\" holds no number, so number was left as it was."},
			{"SCFormatTimeAction", {{"store_in", ""}, {"run_mode", 0}},
					"Format Time on Machine: there is nowhere to put the time"},
			{"SCFormatTimeAction", {{"run_mode", 0}}, "Format Time: 'time' does not hold a number", {{"time", "now"}}},
	});
}

TEST_F(TextActionsTest, SayWhatTheyDo) {
	// Every operation gets the same settings, so a line that mentioned one its operation does not
	// use would show up.
	const auto string = [](int p_operation, const char *p_line) {
		return Summary{"SCStringAction",
				{{"operation", p_operation}, {"string", "Ada"}, {"what", "d"}, {"for_what", "n"}, {"store_in", "it"}},
				p_line};
	};
	// Settings left out show their defaults: 3 characters, from 0, split at a comma. The list for
	// Join was never picked, hence "(pick one)".
	expect_summaries({
			string(LENGTH, "it = length of \"Ada\""),
			string(LEFT, "it = first 3 characters of \"Ada\""),
			string(RIGHT, "it = last 3 characters of \"Ada\""),
			string(SUBSTR, "it = 3 characters of \"Ada\" from 0"),
			string(REPLACE, "it = \"Ada\" with \"d\" swapped for \"n\""),
			string(SPLIT, "it = \"Ada\" split at \",\""),
			string(JOIN, "it = (pick one) joined with \",\""),
			string(TO_UPPER, "it = \"Ada\" in capitals"),
			string(TO_LOWER, "it = \"Ada\" in small letters"),
			string(STRIP_EDGES, "it = \"Ada\" without spaces round it"),
			string(FIND, "it = where \"d\" is in \"Ada\""),
			{"SCStringAction", {{"operation", SUBSTR}, {"string", "Ada"}, {"length", -1}, {"store_in", "it"}},
					"it = all the characters of \"Ada\" from 0"},
			{"SCFormatStringAction", {}, "text = \"Score: {score}\""},
			{"SCStringToNumberAction", {{"text", "12 coins"}}, "number = the number in \"12 coins\""},
			{"SCStringToNumberAction", {{"not_a_number_event", "what?"}},
					"number = the number in \"\", else send what?"},
			{"SCFormatTimeAction", {}, "clock = time as a clock"},
	});
	const Ref<Resource> read = make("SCStringToNumberAction");
	// A picked variable takes the place of the typed text, and the brackets mark it as a variable.
	read->set("text_variable", "typed");
	EXPECT_EQ(String(read->call("shown_summary")), "number = the number in [typed]");
}

TEST_F(TextActionsTest, StringShowsOnlyTheSettingsThatMatter) {
	// The names come in the order they are shown. Join works on a list, so it is the one operation
	// without "string", and only Find can send an event for nothing found.
	expect_shown({
			{"SCStringAction", {}, "string operation store_in"},
			{"SCStringAction", {{"operation", LEFT}}, "string operation length store_in"},
			{"SCStringAction", {{"operation", SUBSTR}}, "string operation length from store_in"},
			{"SCStringAction", {{"operation", REPLACE}}, "string operation what for_what ignore_case store_in"},
			{"SCStringAction", {{"operation", SPLIT}}, "string operation delimiter allow_empty store_in"},
			{"SCStringAction", {{"operation", JOIN}}, "operation array_variable delimiter store_in"},
			{"SCStringAction", {{"operation", FIND}},
					"string operation from what ignore_case store_in not_found_event"},
	});
}
