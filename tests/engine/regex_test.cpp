// Regular expressions: what matches, what the groups hold, which patterns are refused, and that no pattern hangs.
#include "core/text/regex.hpp"

#include <gtest/gtest.h>

using namespace godot;
using engine::Regex;

namespace {

/// The match and its groups as one text: "abc|b|-", where "-" is a group that took no part.
std::string found(const char *p_pattern, const char *p_text, int64_t p_from = 0) {
	Regex regex;
	if (!regex.compile(String::utf8(p_pattern))) {
		// A refusal comes back as text like a match does, so one string comparison covers both,
		// for example "refused at 3: missing closing parenthesis" for "a(b".
		return "refused at " + std::to_string(regex.error_place) + ": " + regex.error.utf8().get_data();
	}
	const String text = String::utf8(p_text);
	std::vector<Regex::Span> groups;
	// The start is passed on instead of cutting the text, because lookbehind and ^ depend on what
	// stands before it.
	const Regex::Outcome outcome = regex.search(engine::view(text), p_from, groups);
	if (outcome != Regex::MATCH) {
		return outcome == Regex::GAVE_UP ? "(gave up)" : "(none)";
	}
	std::string answer;
	for (const Regex::Span &group : groups) {
		// The first span is known by its address, so the loop must go by reference; a copy would
		// never be equal to &groups[0]. That span is the whole match and gets no bar before it.
		answer += &group == &groups[0] ? "" : "|";
		// A group that matched nothing gives an empty text, while one that took no part gives "-":
		// "(a*)*b" on "aab" ends in "|", but "(a)|(b)" on "b" gives "b|-|b".
		answer += group.start < 0 ? "-" : text.substr(group.start, group.end - group.start).utf8().get_data();
	}
	return answer;
}

TEST(RegexTest, FindsTheFirstMatchWithItsGroups) {
	// Alternatives are tried from left to right and the first that leads to a match wins, not the
	// longest. With "(a|ab)(c|bcd)(d*)" on "abcd" the first group takes "a", "c" fails at the "b",
	// "bcd" fits, and nothing is left for the last group: "abcd|a|bcd|".
	static const struct {
		const char *pattern, *text, *expected;
	} CASES[] = {
			{"b+", "aabbbc", "bbb"},
			{"", "abc", ""},
			{"x", "abc", "(none)"},
			{"a|ab|abc", "abc", "a"},
			{"(a|ab)(c|bcd)(d*)", "abcd", "abcd|a|bcd|"},
			{"(\\w+)\\s(\\d+)", "x: coins 12", "coins 12|coins|12"},
			{"(a)|(b)", "b", "b|-|b"},
			{"(?:ab)+c", "xababc", "ababc"},
			{"[^\\s,;]+", " ,;hey,", "hey"},
			{"[]a]+", "x]a]", "]a]"},
			{"[a\\-z]+", "b-za", "-za"},
			{"[\\W]+", "ab--c", "--"},
			{"[[:upper:]][[:^digit:]]", "aB1Cd", "Cd"},
			{"a{2,3}", "aaaa", "aaa"},
			{"a{2,3}?", "aaaa", "aa"},
			{"a{,3}", "aa{,3}", "a{,3}"},
			{"<.+?>", "<a><b>", "<a>"},
			{"<.+>", "<a><b>", "<a><b>"},
			{"\"(?:[^\"\\\\]|\\\\.)*\"", "say \"a\\\"b\" now", "\"a\\\"b\""},
			{"(\\w)\\1", "hello", "ll|l"},
			{"(?<q>['\"]).*?\\k<q>", "a 'b\"c' d", "'b\"c'|'"},
			{"(?P<n>a)(?P=n)", "baa", "aa|a"},
			{"\\x41\\x{e9}\\t", "A\xC3\xA9\t", "A\xC3\xA9\t"},
			{"(a*)*b", "aab", "aab|"},
			{"(a|b)*", "abab", "abab|b"},
			{"(?:a?)+?b", "ab", "ab"},
			{"\\.\\*", "a.*", ".*"},
			{"a.c", "a\nc", "(none)"},
	};
	for (const auto &one : CASES) {
		EXPECT_EQ(found(one.pattern, one.text), one.expected) << one.pattern;
	}
}

TEST(RegexTest, LooksAroundAndAtPlaces) {
	// A lookahead isn't entered again once it has held. "(?=(a+))a*b\1" on "baaabac" captures
	// "aaa" at 1 and "aa" at 2, and neither follows the "b" again; at 3 it captures "a" and finds
	// "aba".
	static const struct {
		const char *pattern, *text, *expected;
	} CASES[] = {
			{"\\w+(?=!)", "hey you!", "you"},
			{"\\b(?!no)\\w+", "no yes", "yes"},
			{"(?<=\\$)\\d+", "12 $34", "34"},
			{"(?<![\\w.])\\d+", "a1 .2 3", "3"},
			{"(?<=a|bcd)x", "cdx bcdx", "x"},
			{"(?=(a+))a*b\\1", "baaabac", "aba|a"},
			{"(?<!\\w)and(?!\\w)", "sand and andy", "and"},
			{"^b", "a\nb", "(none)"},
			{"(?m)^b$", "a\nb\nc", "b"},
			{"a$", "ba\n", "a"},
			{"a\\z", "ba\n", "(none)"},
			{"\\bcat\\b", "concat cat", "cat"},
			{"\\Bcat", "cat concat", "cat"},
			{"(?i)HeLLo \xC3\x84", "hello \xC3\xA4", "hello \xC3\xA4"},
			{"a(?i)b(?-i)c", "aBC aBc", "aBc"},
			{"(?i:a)b", "AB Ab", "Ab"},
			{"(?i)[a-c]+", "xABCd", "ABC"},
			{"(?i)[^a]", "Ab", "b"},
			{"(?s)a.c", "a\nc", "a\nc"},
			{"(?x) a b # both\n c", "abc", "abc"},
			{"a++b", "aaab", "aaab"},
			{"a++ab", "aaab", "(none)"},
			{"(?>a|ab)c", "abc", "(none)"},
			{"(?:ab)*+ab", "abab", "(none)"},
	};
	for (const auto &one : CASES) {
		EXPECT_EQ(found(one.pattern, one.text), one.expected) << one.pattern;
	}
	EXPECT_EQ(found("(?<=a)b", "ab", 1), "b") << "What stands before the start can still be looked at";
	// ^ stands for the start of the text, not for the place where the search starts.
	EXPECT_EQ(found("^b", "ab", 1), "(none)");
}

TEST(RegexTest, RefusesFaultyPatterns) {
	// The place is an offset into the pattern. It isn't always the end of the faulty part:
	// "a{3,2}" is refused behind the quantifier at 6, "(?<=a*)b" at 4, where the content of the
	// lookbehind begins. The last row would unroll to 900 * 900 * 900 = 729,000,000 repetitions.
	static const struct {
		const char *pattern, *expected;
	} CASES[] = {
			{"a(b", "refused at 3: missing closing parenthesis"},
			{"a)b", "refused at 1: unmatched closing parenthesis"},
			{"[ab", "refused at 3: missing terminating ] for character class"},
			{"*a", "refused at 0: quantifier does not follow a repeatable item"},
			{"a{3,2}", "refused at 6: numbers out of order in {} quantifier"},
			{"[z-a]", "refused at 4: range out of order in character class"},
			{"a\\", "refused at 2: \\ at end of pattern"},
			{"(a)\\2", "refused at 5: reference to non-existent subpattern"},
			{"(?<=a*)b", "refused at 4: length of lookbehind assertion is not limited"},
			{"((a{900}){900}){900}", "refused at 0: regular expression is too large"},
	};
	for (const auto &one : CASES) {
		EXPECT_EQ(found(one.pattern, "aaab"), one.expected);
	}
	// Just the first ten characters are compared, which are "refused at", so place and reason stay
	// open. What counts is that such deep nesting comes back as a refusal.
	EXPECT_EQ(found(std::string(100000, '(').c_str(), "").substr(0, 10), "refused at");
}

TEST(RegexTest, EndsOnHostilePatterns) {
	const std::string many(100000, 'a');
	// The "b" at the end makes $ fail for all ways to share out the letters between the two loops,
	// and their number doubles with each letter. The search has to stop with GAVE_UP.
	EXPECT_EQ(found("(a+)+$", (many + "b").c_str()), "(gave up)");
	EXPECT_EQ(found("(?:a|aa)*c", many.c_str()), "(gave up)");
	EXPECT_EQ(found("(?:a|b)*", many.c_str()).size(), many.size()) << "A long text needs no deep call stack";
	// Loops whose body can match nothing must end although they get no further in the text.
	EXPECT_EQ(found("(?:)*(?:a*)*b", "aab"), "aab");
}

} // namespace
