// Text, names and node paths: the engine's known answers.
#include "core/text/text_access.hpp"
#include "stage.h"

#include <cmath>
#include <thread>

using namespace godot;

namespace {

std::string plain(const String &p_text) { return p_text.utf8().get_data(); }

TEST(TextTest, WritesNumbers) {
	static const struct {
		double number;
		// Null in the first two columns skips them. They keep 14 decimals, so 0.1 + 0.2 reads 0.3,
		// while the scientific form writes as many digits as the number needs to be read back the
		// same.
		const char *real, *num, *scientific;
	} CASES[] = {
			{0, "0.0", "0", "0"},
			{1, "1.0", "1", "1"},
			{-2.5, "-2.5", "-2.5", "-2.5"},
			{0.1, "0.1", "0.1", "0.1"},
			{1.0 / 3, "0.33333333333333", "0.33333333333333", "0.3333333333333333"},
			{123.456, "123.456", "123.456", "123.456"},
			{0.1 + 0.2, "0.3", "0.3", "0.30000000000000004"},
			{1e-5, "0.00001", "0.00001", "1e-05"},
			{123456789.123, "123456789.123", "123456789.123", "123456789.123"},
			{1e15, "1000000000000000.0", "1000000000000000", "1e+15"},
			{1.5e300, nullptr, nullptr, "1.5e+300"},
			{INFINITY, "inf", "inf", "inf"},
			{-INFINITY, "-inf", "-inf", "-inf"},
			{NAN, "nan", "nan", "nan"},
	};
	for (const auto &one : CASES) {
		if (one.real) {
			EXPECT_EQ(plain(String::num_real(one.number)), one.real);
			EXPECT_EQ(plain(String::num(one.number)), one.num);
		}
		EXPECT_EQ(plain(String::num_scientific(one.number)), one.scientific);
	}
	EXPECT_EQ(String::num_real(0.1f), "0.1");
	EXPECT_EQ(String::num_real(2.0, false), "2");
	EXPECT_EQ(String::num(123.456, 2), "123.46");
	EXPECT_EQ(String::num(3.14159, 0), "3");
	// The smallest number has no positive twin, so a plain change of sign would overflow.
	EXPECT_EQ(String::num_int64(INT64_MIN), "-9223372036854775808");
	EXPECT_EQ(String::num_int64(-255, 16, true), "-FF");
	EXPECT_EQ(String::num_uint64(-1, 16), "ffffffffffffffff");
	// 133790307 / 1048576 is 127.59; the decimal is cut, not rounded.
	EXPECT_EQ(String::humanize_size(133790307), "127.5 MiB");
}

// Reading is lenient, validity is strict: to_int stops at a point but skips other foreign
// characters, so "1e3" reads 13 and "1xy3" too, while to_float stops at the first one it cannot
// use. "  7" reads as 7 but is not valid.
TEST(TextTest, ReadsNumbers) {
	static const struct {
		const char *text;
		int64_t whole;
		double real;
		bool valid_int, valid_float;
	} CASES[] = {
			{"12", 12, 12, true, true},
			{"+5", 5, 5, true, true},
			{"-12.75", -12, -12.75, false, true},
			{"1xy3", 13, 1, false, false},
			{"12 coins", 12, 12, false, false},
			{"  7", 7, 7, false, false},
			{"1e3", 13, 1000, false, true},
			{"1e", 1, 1, false, true},
			{".5", 0, 0.5, false, true},
			{"5.", 5, 5, false, true},
			{"-", 0, 0, false, false},
			{"", 0, 0, false, false},
			{"nan", 0, 0, false, false},
			{"0.1", 0, 0.1, false, true},
			{"1e999", 1999, INFINITY, false, true},
	};
	for (const auto &one : CASES) {
		const String text = one.text;
		EXPECT_EQ(text.to_int(), one.whole) << one.text;
		EXPECT_EQ(text.to_float(), one.real) << one.text;
		EXPECT_EQ(text.is_valid_int(), one.valid_int) << one.text;
		EXPECT_EQ(text.is_valid_float(), one.valid_float) << one.text;
	}
	EXPECT_EQ(String("9223372036854775807").to_int(), INT64_MAX);
	EXPECT_EQ(String("-0xff").hex_to_int(), -255);
	EXPECT_EQ(String("0b101").bin_to_int(), 5);
}

TEST(TextTest, PadsNumbers) {
	EXPECT_EQ(String("-1.5").pad_zeros(3), "-001.5");
	// Decimals are cut here, whereas num rounds 123.456 to 123.46.
	EXPECT_EQ(String("1.255").pad_decimals(2), "1.25");
	EXPECT_EQ(String("2").pad_decimals(2), "2.00");
	EXPECT_EQ(String("2.5").pad_decimals(0), "2");
	EXPECT_EQ(String("7").lpad(3, "0"), "007");
	EXPECT_EQ(String("7").rpad(3) + "|", "7  |");
}

// Words part at underscores, blanks, from small to capital letters and around digits, but a
// capital right after a digit stays with it: "Texture3DAssetFolder" gives
// "texture_3d_asset_folder", while "2nd" falls into "2" and "nd".
TEST(TextTest, ChangesTheCaseOfNames) {
	static const struct {
		const char *name, *words, *snake, *pascal, *camel;
	} CASES[] = {
			{"move_local_x", "Move Local X", "move_local_x", "MoveLocalX", "moveLocalX"},
			{"sceneFile_path", "Scene File Path", "scene_file_path", "SceneFilePath", "sceneFilePath"},
			{"LINEAR_DAMP", "Linear Damp", "linear_damp", "LinearDamp", "linearDamp"},
			{"2D, FPS, PNG", "2d, Fps, Png", "2d,_fps,_png", "2d,Fps,Png", "2d,Fps,Png"},
			{"Node2D", "Node 2d", "node_2d", "Node2d", "node2d"},
			{"2nd place", "2 Nd Place", "2_nd_place", "2NdPlace", "2NdPlace"},
			{"Texture3DAssetFolder", "Texture 3d Asset Folder", "texture_3d_asset_folder", "Texture3dAssetFolder",
					"texture3dAssetFolder"},
			{"", "", "", "", ""},
	};
	for (const auto &one : CASES) {
		EXPECT_EQ(String(one.name).capitalize(), one.words);
		EXPECT_EQ(String(one.name).to_snake_case(), one.snake);
		EXPECT_EQ(String(one.name).to_pascal_case(), one.pascal);
		EXPECT_EQ(String(one.name).to_camel_case(), one.camel);
	}
	EXPECT_EQ(String::utf8("\xC3\xA9t\xC3\xA9").to_upper(), String::utf8("\xC3\x89T\xC3\x89"));
}

TEST(TextTest, TakesPathsApart) {
	// Only simplify_path resolves dots and double slashes; the others just cut the text. A leading
	// ".." stays in a relative path, but above an absolute root there is nothing, so "/../a"
	// becomes "/a". The dot in "a.b/c" belongs to the directory and makes no extension.
	static const struct {
		const char *path, *base_dir, *file, *extension, *simple;
		bool absolute;
	} CASES[] = {
			{"res://a/b.tscn", "res://a", "b.tscn", "tscn", "res://a/b.tscn", true},
			{"res://b.tar.gz", "res://", "b.tar.gz", "gz", "res://b.tar.gz", true},
			{"C:/Games/../a.txt", "C:/Games/..", "a.txt", "txt", "C:/a.txt", true},
			{"/home//me/./x/", "/home//me/./x", "", "", "/home/me/x", true},
			{"/../a", "/..", "a", "", "/a", true},
			{"a.b/c", "a.b", "c", "", "a.b/c", false},
			{"../x/../y", "../x/..", "y", "", "../y", false},
			{"plain", "", "plain", "", "plain", false},
			{"\\\\pc\\share\\f.txt", "\\\\pc\\share\\", "f.txt", "txt", "\\\\pc/share/f.txt", true},
			{"", "", "", "", "", false},
	};
	for (const auto &one : CASES) {
		const String path = one.path;
		EXPECT_EQ(path.get_base_dir(), one.base_dir) << one.path;
		EXPECT_EQ(path.get_file(), one.file) << one.path;
		EXPECT_EQ(path.get_extension(), one.extension) << one.path;
		EXPECT_EQ(path.simplify_path(), one.simple) << one.path;
		EXPECT_EQ(path.is_absolute_path(), one.absolute) << one.path;
	}
	EXPECT_EQ(String("a/").path_join("b"), "a/b");
	EXPECT_EQ(String("a").path_join("/b"), "a/b");
	EXPECT_EQ(String("").path_join("b"), "b");
	EXPECT_EQ(String("a.b/c.d").get_basename(), "a.b/c");
}

TEST(TextTest, SearchesAndCuts) {
	const String text = "one,two,,three";
	EXPECT_EQ(text.find("t"), 4);
	EXPECT_EQ(text.rfind("t"), 9);
	EXPECT_EQ(text.rfind("t", 8), 4);
	EXPECT_EQ(text.findn("TWO"), 4);
	EXPECT_EQ(text.find(""), -1);
	EXPECT_EQ(text.find("e", 100), -1);
	EXPECT_EQ(text.count(","), 3);
	EXPECT_EQ(text.get_slice(",", 1), "two");
	EXPECT_EQ(text.get_slice(",", 2), "");
	EXPECT_EQ(text.get_slice(",", 9), "");
	EXPECT_EQ(text.get_slice(";", 0), text);
	EXPECT_EQ(text.get_slicec(',', 3), "three");
	// Negative lengths count what to leave out: 14 - 6 = 8 characters from the left, and 14 - 4 =
	// 10 from the right below.
	EXPECT_EQ(text.left(-6), "one,two,");
	EXPECT_EQ(text.right(5), "three");
	EXPECT_EQ(text.right(-4), "two,,three");
	EXPECT_EQ(text.left(99), text);
	EXPECT_EQ(text.substr(4, 3), "two");
	EXPECT_EQ(text.substr(99), "");
	EXPECT_EQ(text.replace(",", ", "), "one, two, , three");
	EXPECT_EQ(String("aXa").replacen("x", ""), "aa");
	EXPECT_EQ(String(" \t a b\n").strip_edges(), "a b");
	EXPECT_EQ(String("sand").trim_prefix("s").trim_suffix("x"), "and");
	EXPECT_EQ(String("abc").insert(1, "--").erase(0, 1), "--bc");
	EXPECT_TRUE(String("icon.png").match("*.p?g"));
	EXPECT_FALSE(String("a.b").match("a?b"));
	EXPECT_TRUE(String("AbCab").matchn("a*AB"));
	// No "b" is in the text, so trying every way to share 5000 letters among 2000 stars would
	// practically never end.
	EXPECT_FALSE(String(String("a").repeat(5000)).match(String("*a").repeat(2000) + "b"));
	// One shared pair of letters, "ht", of four in each word: 2 * 1 / (4 + 4).
	EXPECT_NEAR(String("night").similarity("nacht"), 0.25, 1e-6);
}

TEST(TextTest, OrdersTexts) {
	// Natural order takes digits as a number, 2 before 10; the next line compares them one by one,
	// "2" after "1".
	EXPECT_LT(String("a2").naturalnocasecmp_to("A10"), 0);
	EXPECT_GT(String("a2").nocasecmp_to("A10"), 0);
	EXPECT_LT(String("a002b").naturalcasecmp_to("a2c"), 0);
	EXPECT_EQ(String("file 3").naturalcasecmp_to("file 03"), 0);
	EXPECT_TRUE(String("Z") < String("a"));
	EXPECT_TRUE(String("a") < String("ab"));
	EXPECT_LT(String("_a").filenocasecmp_to("a"), 0);
}

TEST(TextTest, EscapesAndDigests) {
	EXPECT_EQ(String("a\n\"b\"\\").c_escape(), "a\\n\\\"b\\\"\\\\");
	// Read once from left to right: the first pair becomes a backslash and its "n" stays a letter;
	// the unknown "\q" is left as it is.
	EXPECT_EQ(String("\\\\n\\n\\q").c_unescape(), "\\n\n\\q");
	EXPECT_EQ(String::utf8("a b/\xC3\xA9").uri_encode(), "a%20b%2F%C3%A9");
	EXPECT_EQ(String("a%20b%2F%C3%A9+%").uri_decode(), String::utf8("a b/\xC3\xA9 %"));
	EXPECT_EQ(String("<a & 'b'>").xml_escape(true), "&lt;a &amp; &apos;b&apos;&gt;");
	// Decoded once only: "&amp;lt;" becomes "&lt;" and not "<"; an "&" without an end stays.
	EXPECT_EQ(String("&lt;&#x41;&amp;lt; &x").xml_unescape(), "<A&lt; &x");
	EXPECT_EQ(String("shot:1").validate_filename(), "shot_1");
	EXPECT_EQ(String("a\n\tb").indent("  "), "  a\n  \tb");
	EXPECT_EQ(String("\t\ta\n\t\t\tb\n\n\tc").dedent(), "a\n\tb\n\nc");
	EXPECT_EQ(String("hello").hash(), 261238937);
	EXPECT_EQ(String("").md5_text(), "d41d8cd98f00b204e9800998ecf8427e");
	EXPECT_EQ(String("hello").md5_text(), "5d41402abc4b2a76b9719d911017c592");
	EXPECT_EQ(String("abc").sha1_text(), "a9993e364706816aba3e25717850c26c9cd0d89d");
	EXPECT_EQ(String("abc").sha256_text(), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
	EXPECT_EQ(String("a").repeat(119).md5_text().length(), 32) << "The length no longer fits into the last block";
	EXPECT_TRUE(String("::1").is_valid_ip_address());
	EXPECT_FALSE(String("1.2.3.256").is_valid_ip_address());
}

TEST(TextTest, SurvivesBrokenEncodings) {
	static const struct {
		// Literals are split after the last escape, as a hex escape would swallow the "a" after
		// it. Each byte that cannot be read becomes EF BF BD, the replacement character, so the
		// overlong C0 AF gives two; a byte order mark in front vanishes.
		const char *bytes, *read;
	} CASES[] = {
			{"\xEF\xBB\xBF"
			 "a",
					"a"},
			{"\xFF"
			 "a",
					"\xEF\xBF\xBD"
					"a"},
			{"a\xC3", "a\xEF\xBF\xBD"},
			{"\xC0\xAF", "\xEF\xBF\xBD\xEF\xBF\xBD"},
			{"\xF0\x9F\x98\x80", "\xF0\x9F\x98\x80"},
	};
	for (const auto &one : CASES) {
		EXPECT_EQ(plain(String::utf8(one.bytes)), one.read);
	}
	EXPECT_EQ(String::utf8("abc", 2), "ab");
	EXPECT_EQ(String("\xE9"), String::utf8("\xC3\xA9")) << "Plain literals are one byte a character";
	const String face = String::utf8("\xF0\x9F\x98\x80");
	// One character here, but two units in UTF-16, which the way back must join again.
	EXPECT_EQ(face.length(), 1);
	EXPECT_EQ(String::utf16(face.utf16().get_data()), face);
}

TEST(TextTest, CopiesAreIndependent) {
	String a = "text";
	String b = a;
	b[0] = 'n';
	// Source and target are the same buffer, which may move while it grows.
	b += b;
	EXPECT_EQ(a, "text");
	EXPECT_EQ(b, "nextnext");
	for (int i = 0; i < 1000; i++) {
		b += U'x';
	}
	EXPECT_EQ(b.length(), 1008);
}

TEST(TextTest, EqualNamesAreOnePointer) {
	const StringName name = "one_name";
	// A name holds one pointer to a shared entry, so these compare the entries and not the places
	// of the two objects; the second name is built from pieces to make a new text.
	EXPECT_EQ(*(void **)name._native_ptr(), *(void **)StringName(String("one") + "_name")._native_ptr());
	EXPECT_TRUE(name == String("one_name") && name != StringName("other"));
	EXPECT_EQ(name.hash(), String("one_name").hash());
	EXPECT_TRUE(StringName().is_empty() && StringName("") == StringName());
	EXPECT_EQ(StringName().hash(), String().hash());

	// Each thread fills its own vector; what they share is the table of names, where all four race
	// to enter the same 5000.
	std::vector<StringName> made[4];
	std::vector<std::thread> threads;
	for (std::vector<StringName> &names : made) {
		threads.emplace_back([&names] {
			for (int i = 0; i < 5000; i++) {
				names.push_back("thread " + String::num_int64(i));
			}
		});
	}
	for (std::thread &thread : threads) {
		thread.join();
	}
	// Names are compared by pointer, so one text entered twice would show here.
	EXPECT_TRUE(made[0] == made[1] && made[1] == made[2] && made[2] == made[3]);
}

// Slashes part names, colons part subnames. A text without a leading colon starts with a name, so
// "position:y" has a node "position"; empty names are dropped.
TEST(NodePathTest, ReadsItsParts) {
	static const struct {
		const char *text;
		int names, subnames;
		bool absolute;
		const char *written;
	} CASES[] = {
			{"", 0, 0, false, ""},
			{"../Door", 2, 0, false, "../Door"},
			{"/root/Main:position:y", 2, 2, true, "/root/Main:position:y"},
			{"position:y", 1, 1, false, "position:y"},
			{":modulate", 0, 1, false, ":modulate"},
			{"a//b/", 2, 0, false, "a/b"},
			{"/", 0, 0, true, "/"},
	};
	for (const auto &one : CASES) {
		const NodePath path = one.text;
		EXPECT_EQ(path.get_name_count(), one.names) << one.text;
		EXPECT_EQ(path.get_subname_count(), one.subnames) << one.text;
		EXPECT_EQ(path.is_absolute(), one.absolute) << one.text;
		EXPECT_EQ(String(path), one.written);
		// What was written must read back as an equal path, and equal paths need equal hashes to
		// serve as keys.
		EXPECT_TRUE(path == NodePath(one.written) && path.hash() == NodePath(one.written).hash());
	}
	const NodePath path = "/root/Main:position:y";
	EXPECT_EQ(String(path.get_name(1)), "Main");
	EXPECT_EQ(String(path.get_concatenated_subnames()), "position:y");
	// Names and subnames count as one row: root, Main, position, y. From 1 up to but without the
	// last leaves two, and the leading slash goes with the first name.
	EXPECT_EQ(String(path.slice(1, -1)), "Main:position");
	EXPECT_EQ(String(path.slice(0, 1)), "/root");
	EXPECT_EQ(String(path.get_as_property_path()), ":root/Main:position:y");
	EXPECT_FALSE(NodePath("a") == NodePath("/a") || NodePath("a:b") == NodePath("a/b"));
}

} // namespace
