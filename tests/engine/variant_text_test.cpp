// Values as text: formats, the text of scene and resource files, JSON, and the RegEx class on top of the matcher.
#include "core/engine_class.hpp"
#include "core/text/format.hpp"
#include "core/text/json_text.hpp"
#include "core/text/variant_text.hpp"

#include <godot_cpp/classes/gd_script.hpp>
#include <godot_cpp/classes/reg_ex.hpp>
#include <godot_cpp/classes/reg_ex_match.hpp>

#include <gtest/gtest.h>

#include <cmath>

using namespace godot;
using engine::JsonFault;
using engine::TextReader;

namespace {

// Writes values as text, reads text back as values, and compares both with tables of expected
// results. Most tests loop over such a table, and where results and faults share a column, a
// leading exclamation mark stands for a fault. Formats and splitting come first, then the text of
// scenes and resources, then JSON, and last regular expressions. Strings pass through plain on
// their way to std::string, which the test library can compare and print. The tests that need
// scripts or engine classes start the engine themselves.
std::string plain(const String &p_text) { return p_text.utf8().get_data(); }

TEST(FormatTest, FillsHoles) {
	// Rounding goes by the exact stored number, with ties to the even digit: 2.5 gives 2 and -2.25
	// gives -2.2, while 2.345 is stored slightly above itself and gives 2.35.
	const struct {
		const char *format;
		Array values;
		const char *expected;
	} CASES[] = {
			{"%s has %d of %%", {"Ann", 3}, "Ann has 3 of %"},
			{"%d", {3.9}, "3"},
			{"[%5s|%-5s|%2s]", {"ab", "ab", "abc"}, "[   ab|ab   |abc]"},
			{"%02d:%02d", {5, 30}, "05:30"},
			{"%+d %+d %05d %-5d|", {5, -5, -42, -42}, "+5 -5 -0042 -42  |"},
			{"%f %.2f %.0f %8.3f|", {1.5, 2.345, 2.5, -3.14159}, "1.500000 2.35 2   -3.142|"},
			{"%x %X %o %ux", {255, 255, 8, -1}, "ff FF 10 ffffffff"},
			{"%c%c", {65, "b"}, "Ab"},
			{"%.1v", {Vector2(1, -2.25)}, "(1.0, -2.2)"},
			{"%*d", {4, 7}, "   7"},
			{"%s %s", {StringName("name"), Variant()}, "name <null>"},
			{"%s", {}, "!not enough arguments for format string"},
			{"%s", {1, 2}, "!not all arguments converted during string formatting"},
			{"%d", {"x"}, "!a number is required"},
			{"%q", {1}, "!unsupported format character"},
			{"%", {}, "!incomplete format"},
			{"%.1.2f", {1}, "!too many decimal points in format"},
	};
	for (const auto &one : CASES) {
		bool error = false;
		const String made = engine::format_text(one.format, one.values, error);
		// When the format fails, the returned text is the message. The mark in front keeps a
		// message from passing for a result, and the other way round.
		EXPECT_EQ((error ? "!" : "") + plain(made), one.expected) << one.format;
	}
	EXPECT_EQ(String("%d%%") % Variant(7), "7%");
	EXPECT_EQ(vformat("%s: %d", "a", 1), "a: 1");
	Variant result;
	bool valid = true;
	Variant::evaluate(Variant::OP_MODULE, "%d", "x", result, valid);
	// The operator reports the failure through valid and leaves the message in the result.
	EXPECT_TRUE(!valid && result.stringify() == "a number is required");
}

TEST(FormatTest, FillsNames) {
	Dictionary values;
	values["who"] = "Ann";
	values["n"] = 2;
	// A hole whose name is not among the values stays as it is.
	EXPECT_EQ(String("{who} x{n} {who}{?}").format(values), "Ann x2 Ann{?}");
	EXPECT_EQ(String("{0}{1}").format(Array{"a", "b"}), "ab");
	// A list of pairs works like a dictionary. In the placeholder the underscore stands for the
	// key, so this one looks for keys between angle brackets.
	EXPECT_EQ(String("<a>").format(Array::make(Array::make("a", 1)), "<_>"), "1");
}

TEST(SplitTest, CutsAndJoins) {
	// The last argument limits the cuts, not the pieces: one cut of a,b,c gives a and b,c from the
	// left, or a,b and c from the right. An empty text is one empty piece, or no piece at all if
	// empty ones are dropped.
	const struct {
		PackedStringArray pieces;
		PackedStringArray expected;
	} CASES[] = {
			{String("a,,b").split(","), {"a", "", "b"}},
			{String("a,,b").split(",", false), {"a", "b"}},
			{String("a,b,c").split(",", true, 1), {"a", "b,c"}},
			{String("a,b,c").rsplit(",", true, 1), {"a,b", "c"}},
			{String("abc").split(""), {"a", "b", "c"}},
			{String("abc").rsplit(""), {"a", "b", "c"}},
			{String("").split(","), {""}},
			{String("").split(",", false), {}},
			{String(",").rsplit(","), {"", ""}},
	};
	for (const auto &one : CASES) {
		EXPECT_TRUE(one.pieces == one.expected) << plain(String("|").join(one.pieces));
	}
	// A piece that isn't a number counts as 0 and keeps its place.
	EXPECT_TRUE(String("1.5;x;2").split_floats(";") == PackedFloat64Array({1.5, 0, 2}));
	EXPECT_EQ(String(", ").join(PackedStringArray({"a", "b"})), "a, b");
}

TEST(VariantTextTest, WritesAndReadsBack) {
	Dictionary table;
	table["a"] = 1;
	table[StringName("b")] = Array{true, Variant()};
	Array whole_numbers;
	// The type is set while the list is still empty, as a filled one can't be given a type.
	whole_numbers.set_typed(Variant::INT, StringName(), Variant());
	whole_numbers.push_back(4);
	// Each case is checked in both directions. A line break stays as it is in a lone string but is
	// escaped inside a packed list, and a negative zero is written as 0, which still compares
	// equal.
	const struct {
		Variant value;
		const char *text;
	} CASES[] = {
			{Variant(), "null"},
			{-7, "-7"},
			{1.0, "1.0"},
			{0.1, "0.1"},
			{1e-7, "1e-07"},
			{-INFINITY, "inf_neg"},
			{"say \"hi\"\n\\", "\"say \\\"hi\\\"\n\\\\\""},
			{StringName("door"), "&\"door\""},
			{NodePath("../A:b"), "NodePath(\"../A:b\")"},
			{Vector2(1, 2.5), "Vector2(1, 2.5)"},
			{Vector2(0.1f, -0.0f), "Vector2(0.1, 0)"},
			{Vector3i(1, -2, 3), "Vector3i(1, -2, 3)"},
			{Rect2(1, 2, 3, 4), "Rect2(1, 2, 3, 4)"},
			{Color(1, 0.5, 0, 1), "Color(1, 0.5, 0, 1)"},
			{Transform2D(), "Transform2D(1, 0, 0, 1, 0, 0)"},
			{Transform3D(), "Transform3D(1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0)"},
			{PackedStringArray({"a", "b\n"}), "PackedStringArray(\"a\", \"b\\n\")"},
			{PackedVector2Array({Vector2(1, 2), Vector2(3, 4)}), "PackedVector2Array(1, 2, 3, 4)"},
			{PackedByteArray({1, 255}), "PackedByteArray(1, 255)"},
			{PackedInt64Array(), "PackedInt64Array()"},
			{Array{1, "x"}, "[1, \"x\"]"},
			{whole_numbers, "Array[int]([4])"},
			{table, "{\n\"a\": 1,\n&\"b\": [true, null]\n}"},
			{Dictionary(), "{}"},
	};
	for (const auto &one : CASES) {
		EXPECT_EQ(plain(engine::variant_to_text(one.value)), one.text);
		String error;
		const Variant read = engine::text_to_variant(one.text, &error);
		// Equality alone is too weak, since 1 equals 1.0 and a String equals a StringName of the
		// same text. So the type is compared as well.
		EXPECT_TRUE(read.get_type() == one.value.get_type() && read == one.value) << one.text << ": " << plain(error);
	}
	EXPECT_TRUE(Array(engine::text_to_variant("Array[int]([4])")).is_same_typed(whole_numbers));
	// Packed bytes may also be given as Base64 text, where four characters make three bytes.
	EXPECT_EQ(plain(engine::text_to_variant("PackedByteArray(\"AQL/\")").stringify()), "[1, 2, 255]");
	// The small u takes four hex digits and the capital U six, which is enough for characters
	// beyond the first 65536.
	EXPECT_EQ(engine::text_to_variant("\"\\u00e9\\U01F600\"").operator String(),
			String::utf8("\xC3\xA9\xF0\x9F\x98\x80"));
}

TEST(VariantTextTest, TellsFaults) {
	static const struct {
		const char *text, *error;
	} CASES[] = {
			{"", "Unexpected end of the text"},
			{"[1 2]", "Expected ']'"},
			{"{1: }", "Expected value, got '}'"},
			{"Vector2(1)", "Expected 2 arguments for constructor"},
			{"Vector2(1, \"a\")", "Expected number in constructor"},
			{"\"abc", "Unterminated string"},
			{"Dagger", "Unexpected identifier 'Dagger'"},
			{"SubResource(\"3\")", "Can't find SubResource \"3\""},
	};
	for (const auto &one : CASES) {
		String error;
		// A faulty text gives null, and so does the valid text null, so only the message tells the
		// two apart.
		EXPECT_EQ(engine::text_to_variant(one.text, &error).get_type(), Variant::NIL);
		EXPECT_EQ(plain(error), one.error) << one.text;
	}
	String error;
	// A reader that goes one call deeper for each bracket would use up the stack here, so it has
	// to stop at a limit.
	engine::text_to_variant(String("[").repeat(100000), &error);
	EXPECT_EQ(plain(error), "Value is nested too deeply");
}

TEST(VariantTextTest, ReadsListsTypedByAScript) {
	engine::start_engine();
	const auto loader = engine::load_resource_for_text;
	engine::load_resource_for_text = [](const String &p_path) {
		Ref<GDScript> script;
		if (p_path == "res://item.gd") {
			script.instantiate();
			script->set_source_code("extends Resource");
			script->reload();
		}
		return Variant(script);
	};
	const Array list = engine::text_to_variant("Array[Resource(\"uid://x\", \"res://item.gd\")]([])");
	engine::load_resource_for_text = loader;
	EXPECT_TRUE(list.is_empty());
	// The class name is that of the built-in class the script extends; the script itself is held
	// apart from it.
	EXPECT_EQ(String(list.get_typed_class_name()), "Resource");
	EXPECT_TRUE(Object::cast_to<GDScript>(list.get_typed_script()));
}

TEST(VariantTextTest, ReadsFilesOfTagsAndAssignments) {
	const char *FILE = "[gd_scene load_steps=2 format=3]\n"
					   "; a remark\n"
					   "[node name=\"A\" type=\"Node\" groups=[\"x\"]]\n"
					   "script = ExtResource(\"1_a\")\n"
					   "metadata/note = \"two\n"
					   "lines\"\n"
					   "broken = Vector2(1\n";
	// The reader leaves references to its caller. This one makes them into text, so that kind and
	// argument can be checked; true says that the reference was resolved.
	TextReader reader(FILE, [](const String &p_kind, const Array &p_arguments, Variant &r_value) {
		r_value = p_kind + String(":") + p_arguments[0].stringify();
		return true;
	});
	ASSERT_EQ(reader.next(), TextReader::TAG);
	EXPECT_EQ(reader.name, "gd_scene");
	EXPECT_EQ(reader.fields["format"].operator int64_t(), 3);
	// The remark between the two tags is passed over without a token of its own.
	ASSERT_EQ(reader.next(), TextReader::TAG);
	EXPECT_EQ(reader.fields["name"].stringify(), "A");
	EXPECT_EQ(reader.fields["groups"].stringify(), "[\"x\"]");
	ASSERT_EQ(reader.next(), TextReader::ASSIGNMENT);
	EXPECT_EQ(reader.value.stringify(), "ExtResource:1_a");
	ASSERT_EQ(reader.next(), TextReader::ASSIGNMENT);
	EXPECT_EQ(reader.name, "metadata/note");
	ASSERT_EQ(reader.next(), TextReader::FAULT);
	EXPECT_EQ(reader.name, "broken");
	EXPECT_EQ(reader.line, 8);
}

TEST(JsonTest, WritesInTheLayoutOfTheEngine) {
	Dictionary table;
	table["b"] = Array{1, 2.5, Array()};
	table["a"] = "x\n";
	table["c"] = Dictionary();
	// Keys are sorted unless the third argument says otherwise. With false, as below, they keep
	// the order in which they were added: b, a, c.
	EXPECT_EQ(plain(engine::to_json(table)), "{\"a\":\"x\\n\",\"b\":[1,2.5,[]],\"c\":{}}");
	EXPECT_EQ(plain(engine::to_json(table, "\t", false)),
			"{\n\t\"b\": [\n\t\t1,\n\t\t2.5,\n\t\t[]\n\t],\n\t\"a\": \"x\\n\",\n\t\"c\": {}\n}");
	static const struct {
		double number;
		// The short form keeps 15 significant digits, the full one more. JSON has no infinity, so
		// a number too large for a double stands for it.
		const char *short_form, *full;
	} NUMBERS[] = {
			{0, "0.0", "0.0"},
			{-1000.1234567890123, "-1000.12345678901", "-1000.12345678901227"},
			{1.0 / 3, "0.333333333333333", "0.333333333333333315"},
			{9007199254740992, "9007199254740992.0", "9007199254740992.0"},
			{1.0, "1.0", "1.0"},
			{INFINITY, "1e99999", "1e99999"},
	};
	for (const auto &one : NUMBERS) {
		EXPECT_EQ(plain(engine::to_json(one.number)), one.short_form);
		EXPECT_EQ(plain(engine::to_json(one.number, "", true, true)), one.full);
	}
	// JSON has no vectors either, so one becomes a string here, and its type is lost. The typed
	// form further down keeps it.
	EXPECT_EQ(plain(engine::to_json(Vector2(1, 2))), "\"(1.0, 2.0)\"");
}

TEST(JsonTest, ReadsAndTellsFaults) {
	static const struct {
		const char *json, *value;
		// Counted from 0, unlike the lines of the reader above. It stays 0 when nothing is wrong.
		int line;
	} CASES[] = {
			{" {\"b\": [1, true, null,], \"a\": \"\\u00e9\\ud83d\\ude00\"} ",
					"{ \"b\": [1.0, true, <null>], \"a\": \"\xC3\xA9\xF0\x9F\x98\x80\" }", 0},
			{"-1.5e2", "-150.0", 0},
			{"", "!Expected value, got 'EOF'.", 0},
			{"{\n\"a\" 1}", "!Expected ':'", 1},
			{"[1\n,\n2 3]", "!Expected ','", 2},
			{"{a: 1}", "!Expected key", 0},
			{"[1", "!Expected ']'", 0},
			{"1 2", "!Expected 'EOF'", 0},
			{"yes", "!Expected 'true', 'false', or 'null', got 'yes'", 0},
			{"\"\\q\"", "!Invalid escape sequence", 0},
	};
	// The first case shows what is tolerated and what changes: a comma after the last element is
	// accepted, whole numbers come back as floats, and two escaped surrogates make one character.
	for (const auto &one : CASES) {
		JsonFault fault;
		const String text = engine::from_json(String::utf8(one.json), fault).stringify();
		EXPECT_EQ(fault.message.is_empty() ? plain(text) : "!" + plain(fault.message), one.value) << one.json;
		EXPECT_EQ(fault.line, one.line);
	}
	JsonFault fault;
	engine::from_json(String("[").repeat(100000), fault);
	EXPECT_EQ(plain(fault.message), "JSON structure is too deep. Bailing.");
}

TEST(JsonTest, KeepsTypes) {
	Dictionary table;
	// A key that is a number, while JSON knows only strings as keys.
	table[5] = StringName("x");
	// The integer 7 must come back as an integer, 1.5 as a float, and the string i:7 as the string
	// it was.
	const Array values = {Variant(), true, 7, 1.5, "i:7", StringName("n"), NodePath("a/b"), Vector2(1, 2),
			Color(1, 0, 0, 1), PackedStringArray({"s"}), PackedVector2Array({Vector2(3, 4)}), Transform3D(), table,
			Array{1, 2.0}};
	const String json = engine::to_json(engine::to_typed_json(values));
	JsonFault fault;
	const Variant read = engine::from_typed_json(engine::from_json(json, fault));
	// Compared as text because that shows the types too: a StringName has its ampersand, and a
	// float its decimal point.
	EXPECT_EQ(plain(engine::variant_to_text(read)), plain(engine::variant_to_text(values))) << plain(json);
	EXPECT_EQ(plain(engine::to_json(engine::to_typed_json(Vector2i(1, 2)))), "{\"args\":[1,2],\"type\":\"Vector2i\"}");
}

TEST(RegExTest, SearchesAndReplaces) {
	engine::start_engine();
	const Ref<RegEx> regex = RegEx::create_from_string("(?<word>\\w)(\\d)?");
	ASSERT_TRUE(regex->is_valid());
	// The named group counts like the other and takes the number 1, so the digit is group 2.
	EXPECT_EQ(regex->get_group_count(), 2);
	const Ref<RegExMatch> match = regex->search("-a1", 0);
	EXPECT_EQ(match->get_string(), "a1");
	EXPECT_EQ(match->get_string("word"), "a");
	EXPECT_EQ(match->get_start(2), 2);
	EXPECT_TRUE(regex->search("--", 0).is_null());
	EXPECT_EQ(regex->search_all("a1 b").size(), 2);
	// For a1 the digit, the word and a dollar sign give 1a$. The b has no digit, so its group 2
	// adds nothing.
	EXPECT_EQ(regex->sub("a1 b", "<$2${word}$$>", true), "<1a$> <b$>");
	// Without the last argument only the first match is replaced.
	EXPECT_EQ(regex->sub("a1 b", "x"), "x b");
	// The pattern matches nothing at every place, so there is a replacement before each letter and
	// one at the end. The search must step on after an empty match or it would never finish.
	EXPECT_EQ(RegEx::create_from_string("x*")->sub("abc", "-", true), "-a-b-c-");
}

} // namespace
