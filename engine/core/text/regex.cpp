// A backtracking matcher. The pattern is read into a tree, the tree is written as a small program, and the program runs
// with a stack of its own: where a choice was made, the other ways are put on the stack and taken up after a failure.
// What a failed way has written into the groups is put back from the same stack. Only look-around and atomic groups run
// the matcher inside itself, as deep as they are nested in the pattern, so that no text can exhaust the call stack.
#include "core/text/regex.hpp"
#include "core/text/letters.hpp"

#include <algorithm>
#include <memory>

namespace engine {

// Compiles a pattern and searches text with it. `compile` has the Parser build a tree of Nodes,
// and the RegexCompiler then writes that tree as instructions, sets and slot numbers into the
// Regex; a Fault thrown on the way leaves an empty program and a message. `search` runs the
// program with one Matcher from one start after another until a run succeeds or the budget is
// spent. Places caught by groups and loops live in `slots`, while `choices` holds both the ways
// still open and the old slot values.
static constexpr uint32_t ENDLESS = UINT32_MAX;
static constexpr uint32_t MOST_REPEATS = 65535;
// Counted repeats are written out turn by turn, so a short pattern can grow large:
// `(?:abcd){65535}` would need 262140 instructions and is refused.
static constexpr size_t LONGEST_PROGRAM = 200000;
// Counts calls of `choice` inside each other. The whole pattern is the first, which leaves 249 for
// brackets. This bounds the recursion of the parser, of `width`, of `write` and of the matcher's
// inner runs.
static constexpr int DEEPEST_NESTING = 250;
// Shared by all starting places of one search, not granted to each.
static constexpr int64_t MOST_STEPS = 10000000;
static constexpr size_t MOST_CHOICES = 4000000;

// Ranges include both ends. `parts` are whole sets inside brackets, such as `\W` in `[\W_]`, each
// with a negation of its own.
bool CharacterSet::lists(char32_t p_character) const {
	for (const auto &[first, last] : ranges) {
		if (p_character >= first && p_character <= last) {
			return true;
		}
	}
	return std::any_of(parts.begin(), parts.end(), [&](const CharacterSet &part) { return part.has(p_character); });
}

// Stores the finished answers, with case and negation already applied, so it must run after the
// last change to the set.
void CharacterSet::prepare() {
	for (char32_t c = 0; c < 128; c++) {
		ascii[c] = looks_up(c);
	}
	ready = true;
}

bool CharacterSet::looks_up(char32_t p_character) const {
	// Case is tried before the negation, so that `[^a]` without regard to case refuses "A" too:
	// its lower form is listed, `found` is true and equals `negated`.
	const bool found =
			lists(p_character) || (any_case && (lists(to_lower(p_character)) || lists(to_upper(p_character))));
	return found != negated;
}

// The tree.

namespace {

// Thrown by the parser and the compiler, caught in `Regex::compile`. `text` isn't owned and points
// to string literals.
struct Fault {
	const char *text;
	size_t place;
};

// One struct serves all kinds, and `kind` tells which fields count. A REPEAT, GROUP, LOOK or
// ATOMIC has exactly one child, which the compiler takes without asking.
struct Node {
	enum Kind { SEQUENCE, CHOICE, CHARACTER, SET, GROUP, REPEAT, LOOK, ATOMIC, BACK_REFERENCE, PLACE } kind;
	std::vector<std::unique_ptr<Node>> children;
	CharacterSet set;
	uint32_t value = 0; // a character or a group's number
	bool any_case = false;
	bool negated = false;
	bool behind = false;
	uint32_t least = 0;
	uint32_t most = 0;
	Regex::Greed greed = Regex::GREEDY;
	Regex::Step place_test = Regex::START;
	size_t place = 0;
};
using NodePointer = std::unique_ptr<Node>;

struct Width {
	uint64_t least;
	uint64_t most;
};

/// How many characters a part of the pattern can cover.
Width width(const Node &p_node) {
	const auto capped = [](uint64_t p_value) { return std::min<uint64_t>(p_value, ENDLESS); };
	Width all = {0, 0};
	switch (p_node.kind) {
		case Node::CHARACTER:
		case Node::SET: return {1, 1};
		case Node::LOOK:
		case Node::PLACE: return {0, 0};
		case Node::BACK_REFERENCE: return {0, ENDLESS};
		case Node::CHOICE:
			all = width(*p_node.children[0]);
			for (const NodePointer &child : p_node.children) {
				const Width one = width(*child);
				all = {std::min(all.least, one.least), std::max(all.most, one.most)};
			}
			return all;
		default: break;
	}
	for (const NodePointer &child : p_node.children) {
		const Width one = width(*child);
		all = {capped(all.least + one.least), capped(all.most + one.most)};
	}
	if (p_node.kind == Node::REPEAT) {
		// Repeating something without width stays without width, so `(?:\b)*` gives 0 and not
		// ENDLESS. For `(?:ab|c){2,3}` the child is 1 to 2 wide, which makes 2 to 6.
		const bool endless = p_node.most == ENDLESS && all.most;
		all = {capped(all.least * p_node.least), endless ? ENDLESS : capped(all.most * p_node.most)};
	}
	return all;
}

CharacterSet ranges(std::initializer_list<std::pair<char32_t, char32_t>> p_ranges, bool p_negated = false) {
	CharacterSet set;
	set.ranges = p_ranges;
	set.negated = p_negated;
	return set;
}

/// The sets that have a letter: `\d`, `\w`, `\s`, `\h` and, as capitals, everything else.
bool letter_set(char32_t p_letter, CharacterSet &r_set) {
	const bool negated = is_ascii_upper_case(p_letter);
	switch (to_lower(p_letter)) {
		case 'd': r_set = ranges({{'0', '9'}}, negated); return true;
		case 'w': r_set = ranges({{'0', '9'}, {'A', 'Z'}, {'a', 'z'}, {'_', '_'}}, negated); return true;
		case 's': r_set = ranges({{9, 13}, {' ', ' '}}, negated); return true;
		case 'h':
			r_set = ranges(
					{{9, 9}, {' ', ' '}, {0xA0, 0xA0}, {0x2000, 0x200A}, {0x202F, 0x202F}, {0x3000, 0x3000}}, negated);
			return true;
		case 'v': r_set = ranges({{10, 13}, {0x85, 0x85}, {0x2028, 0x2029}}, negated); return true;
		// Only the capital is a set here. For `\n` the false return sends the caller on to the
		// line break in `escaped_character`.
		case 'n': r_set = ranges({{'\n', '\n'}}, true); return negated;
		default: return false;
	}
}

/// The sets that have a word: `[[:alpha:]]`.
bool word_set(TextView p_name, CharacterSet &r_set) {
	static const std::pair<TextView, CharacterSet> WORDS[] = {{U"alpha", ranges({{'A', 'Z'}, {'a', 'z'}})},
			{U"digit", ranges({{'0', '9'}})}, {U"alnum", ranges({{'0', '9'}, {'A', 'Z'}, {'a', 'z'}})},
			{U"upper", ranges({{'A', 'Z'}})}, {U"lower", ranges({{'a', 'z'}})},
			{U"space", ranges({{9, 13}, {' ', ' '}})}, {U"blank", ranges({{9, 9}, {' ', ' '}})},
			{U"punct", ranges({{33, 47}, {58, 64}, {91, 96}, {123, 126}})},
			{U"xdigit", ranges({{'0', '9'}, {'A', 'F'}, {'a', 'f'}})},
			{U"word", ranges({{'0', '9'}, {'A', 'Z'}, {'a', 'z'}, {'_', '_'}})},
			{U"cntrl", ranges({{0, 31}, {127, 127}})}, {U"print", ranges({{32, 126}})},
			{U"graph", ranges({{33, 126}})}};
	const bool negated = p_name.starts_with(U'^');
	for (const auto &[name, set] : WORDS) {
		if (name == p_name.substr(negated)) {
			r_set = set;
			r_set.negated = negated;
			return true;
		}
	}
	return false;
}

// Reads the pattern by recursive descent: `choice` calls `atom` for each item and `repeated` for
// what follows it, and `atom` comes back to `choice` for brackets. `at` is the next character to
// read. Group numbers and names go straight into the Regex while reading.
class Parser {
	TextView pattern;
	size_t at = 0;
	int depth = 0;
	Regex &regex;

	struct Options {
		bool any_case = false;
		bool dot_takes_breaks = false;
		bool lines = false;
		bool spaced = false;
	} options;

	bool ended() const { return at >= pattern.size(); }
	bool take(TextView p_text) {
		const bool found = pattern.substr(std::min(at, pattern.size())).starts_with(p_text);
		at += found ? p_text.size() : 0;
		return found;
	}
	char32_t next(const char *p_missing) {
		if (ended()) {
			throw Fault{p_missing, at};
		}
		return pattern[at++];
	}
	NodePointer make(Node::Kind p_kind) const {
		NodePointer node = std::make_unique<Node>();
		node->kind = p_kind;
		node->any_case = options.any_case;
		node->place = at;
		return node;
	}
	NodePointer character(char32_t p_character) const {
		NodePointer node = make(Node::CHARACTER);
		node->value = p_character;
		return node;
	}
	NodePointer place(Regex::Step p_test) const {
		NodePointer node = make(Node::PLACE);
		node->place_test = p_test;
		return node;
	}
	NodePointer set_node(CharacterSet p_set) const {
		NodePointer node = make(Node::SET);
		node->set = std::move(p_set);
		node->set.any_case = options.any_case;
		return node;
	}

	uint32_t number(uint32_t p_most, const char *p_too_big) {
		uint32_t value = 0;
		while (!ended() && is_digit(pattern[at])) {
			value = value * 10 + (pattern[at++] - '0');
			// Checked after every digit, so the value can't overflow. With no digit at all the
			// result is 0.
			if (value > p_most) {
				throw Fault{p_too_big, at};
			}
		}
		return value;
	}

	/// A character written as `\n`, `\x41` or `\x{1F600}`; `at` stands behind the letter.
	char32_t escaped_character(char32_t p_letter) {
		switch (p_letter) {
			case 'n': return '\n';
			case 't': return '\t';
			case 'r': return '\r';
			case 'f': return '\f';
			case 'a': return '\a';
			case 'e': return 27;
			case '0': {
				char32_t value = 0;
				for (int i = 0; i < 2 && !ended() && pattern[at] >= '0' && pattern[at] <= '7'; i++) {
					value = value * 8 + (pattern[at++] - '0');
				}
				return value;
			}
			case 'x': {
				const bool braces = take(U"{");
				char32_t value = 0;
				// Eight hexadecimal digits just fill 32 bits; a ninth is left unread, and the
				// closing brace is then not found.
				for (int i = 0; i < (braces ? 8 : 2) && !ended() && hex_value(pattern[at]) >= 0; i++) {
					value = value * 16 + hex_value(pattern[at++]);
				}
				if (braces && (!take(U"}") || value > 0x10FFFF)) {
					throw Fault{"character code point value in \\x{} or \\o{} is too large", at};
				}
				return value;
			}
			default: break;
		}
		if (is_ascii_alphabet_char(p_letter) || is_digit(p_letter)) {
			throw Fault{"unrecognized character follows \\", at};
		}
		return p_letter;
	}

	NodePointer bracket_set() {
		static constexpr const char *OPEN = "missing terminating ] for character class";
		CharacterSet set;
		set.negated = take(U"^");
		// A `]` in first place, also after `^`, is an ordinary character: `[]a]` takes "]" or "a".
		for (bool first = true;; first = false) {
			char32_t c = next(OPEN);
			if (c == ']' && !first) {
				return set_node(set);
			}
			CharacterSet part;
			if (c == '[' && take(U":")) {
				const size_t end = pattern.find(U":]", at);
				if (end == TextView::npos || !word_set(pattern.substr(at, end - at), part)) {
					throw Fault{"unknown POSIX class name", at};
				}
				at = end + 2;
				set.parts.push_back(part);
				continue;
			}
			if (c == '\\') {
				c = next(OPEN);
				if (letter_set(c, part) && c != 'N') {
					set.parts.push_back(part);
					continue;
				}
				c = c == 'b' ? '\b' : escaped_character(c);
			}
			char32_t last = c;
			// A hyphen right before the `]` is itself a character. After a set such as `\w` it is
			// too, because that branch has gone on to the next turn.
			if (at + 1 < pattern.size() && pattern[at] == '-' && pattern[at + 1] != ']') {
				at++;
				last = next(OPEN);
				if (last == '\\') {
					last = next(OPEN);
					if (letter_set(last, part)) {
						throw Fault{"invalid range in character class", at};
					}
					last = escaped_character(last);
				}
				if (last < c) {
					throw Fault{"range out of order in character class", at};
				}
			}
			set.ranges.push_back({c, last});
		}
	}

	NodePointer reference(uint32_t p_group) {
		NodePointer node = make(Node::BACK_REFERENCE);
		node->value = p_group;
		return node;
	}

	String name_until(char32_t p_end) {
		const size_t end = pattern.find(p_end, at);
		if (end == TextView::npos) {
			throw Fault{"syntax error in subpattern name (missing terminator?)", pattern.size()};
		}
		const String name = text(pattern.substr(at, end - at));
		if (!name.is_valid_ascii_identifier()) {
			throw Fault{"subpattern name expected", at};
		}
		at = end + 1;
		return name;
	}

	// Only names already read are known, so a named reference can't point forward, though it may
	// stand inside its own group. Numbered ones are checked later, by the compiler.
	NodePointer reference_by_name(char32_t p_end) {
		const String name = name_until(p_end);
		for (const auto &[known, group] : regex.names) {
			if (known == name) {
				return reference(group);
			}
		}
		throw Fault{"reference to non-existent subpattern", at};
	}

	NodePointer escape() {
		const char32_t c = next("\\ at end of pattern");
		CharacterSet set;
		if (letter_set(c, set)) {
			return set_node(set);
		}
		switch (c) {
			case 'b': return place(Regex::WORD_EDGE);
			case 'B': return place(Regex::NO_WORD_EDGE);
			case 'A': return place(Regex::START);
			case 'z': return place(Regex::END);
			case 'Z': return place(Regex::END_OR_LAST_BREAK);
			case 'k':
				if (take(U"{")) {
					return reference_by_name('}');
				}
				if (take(U"<")) {
					return reference_by_name('>');
				}
				throw Fault{"\\k is not followed by a braced, angle-bracketed, or quoted name", at};
			default: break;
		}
		if (c == 'g' || (c >= '1' && c <= '9')) {
			const bool braces = c == 'g' && take(U"{");
			// Steps back onto the digit so that `number` reads all of it: `\12` is group 12.
			at -= c != 'g';
			const uint32_t group = number(MOST_REPEATS, "reference to non-existent subpattern");
			if (!group || (braces && !take(U"}"))) {
				throw Fault{"a numbered reference must not be zero", at};
			}
			return reference(group);
		}
		return character(escaped_character(c));
	}

	NodePointer closed(NodePointer p_node) {
		if (!take(U")")) {
			throw Fault{"missing closing parenthesis", at};
		}
		return p_node;
	}

	/// Something in brackets, behind the opening one.
	NodePointer group() {
		const Options outside = options;
		NodePointer node;
		const auto wrapped = [&](Node::Kind p_kind) {
			node = make(p_kind);
			node->children.push_back(closed(choice()));
		};
		const auto look = [&](bool p_behind, bool p_negated) {
			wrapped(Node::LOOK);
			node->behind = p_behind;
			node->negated = p_negated;
		};
		const auto capture = [&](const String &p_name) {
			// Numbered before the contents are read, so numbers follow the opening brackets: in
			// `((a)b)` the outer group is 1 and the inner one 2.
			const int number = ++regex.group_count;
			if (!p_name.is_empty()) {
				regex.names.push_back({p_name, number});
			}
			wrapped(Node::GROUP);
			node->value = number;
		};
		if (!take(U"?")) {
			capture(String());
		} else if (take(U":")) {
			node = closed(choice());
		} else if (take(U"=")) {
			look(false, false);
		} else if (take(U"!")) {
			look(false, true);
		} else if (take(U"<=")) {
			look(true, false);
		} else if (take(U"<!")) {
			look(true, true);
		} else if (take(U">")) {
			wrapped(Node::ATOMIC);
		} else if (take(U"P<") || take(U"<")) {
			capture(name_until('>'));
		} else if (take(U"'")) {
			capture(name_until('\''));
		} else if (take(U"P=")) {
			node = reference_by_name(')');
		} else if (take(U"#")) {
			at = std::min(pattern.find(U')', at), pattern.size());
			node = closed(make(Node::SEQUENCE));
		} else {
			// Returns past the restoring below, because `(?i)` must go on holding after its
			// bracket.
			return option_letters(outside);
		}
		// Ends whatever `(?i)` has changed inside the brackets.
		options = outside;
		return node;
	}

	/// `(?i)` holds to the end of the group it stands in, `(?i:...)` inside its own.
	NodePointer option_letters(const Options &p_outside) {
		// A minus turns off the letters after it: `(?i-s)` sets one switch and clears the other.
		// After `)` the new options also hold for later alternatives of the same group, since
		// `choice` doesn't reset them.
		for (bool on = true;;) {
			const char32_t c = next("missing closing parenthesis");
			switch (c) {
				case 'i': options.any_case = on; break;
				case 's': options.dot_takes_breaks = on; break;
				case 'm': options.lines = on; break;
				case 'x': options.spaced = on; break;
				case '-': on = false; break;
				case ')': return make(Node::SEQUENCE);
				case ':': {
					NodePointer node = closed(choice());
					options = p_outside;
					return node;
				}
				default: throw Fault{"unrecognized character after (? or (?-", at - 1};
			}
		}
	}

	NodePointer atom() {
		// `choice` calls this only with a character left that is neither `|` nor `)`.
		const char32_t c = pattern[at++];
		switch (c) {
			case '(': return group();
			case '[': return bracket_set();
			case '\\': return escape();
			case '.': return set_node(options.dot_takes_breaks ? ranges({}, true) : ranges({{'\n', '\n'}}, true));
			case '^': return place(options.lines ? Regex::START_OF_LINE : Regex::START);
			case '$': return place(options.lines ? Regex::END_OF_LINE : Regex::END_OR_LAST_BREAK);
			case '*':
			case '+':
			case '?': throw Fault{"quantifier does not follow a repeatable item", at - 1};
			default: return character(c);
		}
	}

	/// Reads `{2}`, `{2,}` or `{2,5}`. Braces that say something else are ordinary characters.
	bool take_braces(uint32_t &r_least, uint32_t &r_most) {
		// On failure `at` returns to the brace, which `atom` then reads as a character, as in
		// `a{,5}`.
		const size_t start = at;
		static constexpr const char *TOO_BIG = "number too big in {} quantifier";
		if (!take(U"{") || ended() || !is_digit(pattern[at])) {
			at = start;
			return false;
		}
		r_least = r_most = number(MOST_REPEATS, TOO_BIG);
		if (take(U",")) {
			r_most = !ended() && is_digit(pattern[at]) ? number(MOST_REPEATS, TOO_BIG) : ENDLESS;
		}
		if (!take(U"}")) {
			at = start;
			return false;
		}
		if (r_most < r_least) {
			throw Fault{"numbers out of order in {} quantifier", at};
		}
		return true;
	}

	NodePointer repeated(NodePointer p_node) {
		uint32_t least = 0, most = ENDLESS;
		if (take(U"+")) {
			least = 1;
		} else if (take(U"?")) {
			most = 1;
		} else if (!take(U"*") && !take_braces(least, most)) {
			return p_node;
		}
		NodePointer node = make(Node::REPEAT);
		node->least = least;
		node->most = most;
		node->greed = take(U"?") ? Regex::LAZY : take(U"+") ? Regex::POSSESSIVE : Regex::GREEDY;
		node->children.push_back(std::move(p_node));
		return node;
	}

	void skip_spaces() {
		while (options.spaced && !ended() && (pattern[at] <= ' ' || pattern[at] == '#')) {
			at = pattern[at] == '#' ? std::min(pattern.find(U'\n', at), pattern.size()) : at + 1;
		}
	}

public:
	Parser(const String &p_pattern, Regex &r_regex) : pattern(view(p_pattern)), regex(r_regex) {}

	// Reads alternatives up to a `)` or the end and leaves the bracket to the caller. An empty
	// alternative, as in `a|`, becomes an empty sequence, which matches without taking anything. A
	// single alternative is handed back without a CHOICE around it.
	NodePointer choice() {
		if (++depth > DEEPEST_NESTING) {
			throw Fault{"parentheses are too deeply nested", at};
		}
		NodePointer ways = make(Node::CHOICE);
		do {
			NodePointer sequence = make(Node::SEQUENCE);
			for (skip_spaces(); !ended() && pattern[at] != '|' && pattern[at] != ')'; skip_spaces()) {
				NodePointer item = atom();
				skip_spaces();
				sequence->children.push_back(repeated(std::move(item)));
			}
			ways->children.push_back(std::move(sequence));
		} while (take(U"|"));
		depth--;
		return ways->children.size() == 1 ? std::move(ways->children[0]) : std::move(ways);
	}

	NodePointer whole() {
		NodePointer node = choice();
		if (!ended()) {
			throw Fault{"unmatched closing parenthesis", at};
		}
		return node;
	}
};

} // namespace

// The program.

struct RegexCompiler {
	Regex &regex;

	uint32_t here() const { return (uint32_t)regex.program.size(); }
	uint32_t add(Regex::Instruction p_instruction) {
		if (regex.program.size() >= LONGEST_PROGRAM) {
			throw Fault{"regular expression is too large", 0};
		}
		regex.program.push_back(p_instruction);
		return here() - 1;
	}
	uint32_t add(Regex::Step p_step, uint32_t p_value = 0) {
		return add(Regex::Instruction{.step = p_step, .value = p_value});
	}
	uint32_t add_set(const CharacterSet &p_set) {
		regex.sets.push_back(p_set);
		regex.sets.back().prepare();
		return (uint32_t)regex.sets.size() - 1;
	}

	/// A part that the matcher runs inside itself, up to its DONE.
	void write_inner(Regex::Instruction p_instruction, const Node &p_node) {
		const uint32_t start = add(p_instruction);
		write(p_node);
		add(Regex::DONE);
		regex.program[start].to = here();
	}

	/// `to` is the way that waits on the stack; a lazy choice swaps both.
	uint32_t add_split(bool p_lazy) {
		return add(Regex::Instruction{.step = Regex::SPLIT, .greed = p_lazy ? Regex::LAZY : Regex::GREEDY});
	}

	static bool one_character(const Node &p_node) { return p_node.kind == Node::SET || p_node.kind == Node::CHARACTER; }

	void write_repeat(const Node &p_node) {
		const Node &part = *p_node.children[0];
		// One instruction for a single repeated character keeps all its ways in one stack entry,
		// where a loop would push several per turn.
		if (one_character(part)) {
			CharacterSet set = part.set;
			if (part.kind == Node::CHARACTER) {
				set = ranges({{part.value, part.value}});
				set.any_case = part.any_case;
			}
			add(Regex::Instruction{.step = Regex::REPEAT_SET,
					.greed = p_node.greed,
					.value = add_set(set),
					.least = p_node.least,
					.most = p_node.most});
			return;
		}
		const bool lazy = p_node.greed == Regex::LAZY;
		for (uint32_t i = 0; i < p_node.least; i++) {
			write(part);
		}
		if (p_node.most != ENDLESS) {
			// `(?:ab){2,4}` becomes a b a b, SPLIT, a b, SPLIT, a b. Both splits lead to the same
			// end, since giving up one optional turn gives up those after it.
			std::vector<uint32_t> ways_out;
			for (uint32_t i = p_node.least; i < p_node.most; i++) {
				ways_out.push_back(add_split(lazy));
				write(part);
			}
			for (const uint32_t way : ways_out) {
				regex.program[way].to = here();
			}
			return;
		}
		// A turn that took no character ends the loop, else it would never end.
		const uint32_t slot = regex.slot_count++;
		// `(?:ab)*` becomes 0 SPLIT to 5, 1 SAVE, 2 a, 3 b, 4 AGAIN_IF_MOVED to 0. The loop's slot
		// keeps where the turn began.
		const uint32_t start = add_split(lazy);
		add(Regex::SAVE, slot);
		write(part);
		add(Regex::Instruction{.step = Regex::AGAIN_IF_MOVED, .value = slot, .to = start});
		regex.program[start].to = here();
	}

	// `a|b|c` becomes 0 SPLIT to 3, 1 a, 2 JUMP to 7, 3 SPLIT to 6, 4 b, 5 JUMP to 7, 6 c. The
	// jumps are filled in last, when 7 is known.
	void write_choice(const Node &p_node) {
		std::vector<uint32_t> ends;
		for (size_t i = 0; i < p_node.children.size(); i++) {
			const bool last = i + 1 == p_node.children.size();
			const uint32_t split = last ? 0 : add_split(false);
			write(*p_node.children[i]);
			if (!last) {
				ends.push_back(add(Regex::JUMP));
				regex.program[split].to = here();
			}
		}
		for (const uint32_t end : ends) {
			regex.program[end].to = here();
		}
	}

	void write(const Node &p_node) {
		switch (p_node.kind) {
			case Node::SEQUENCE:
				for (const NodePointer &child : p_node.children) {
					write(*child);
				}
				break;
			case Node::CHOICE: write_choice(p_node); break;
			case Node::CHARACTER:
				add(Regex::Instruction{.step = Regex::CHARACTER,
						.any_case = p_node.any_case,
						.value = p_node.any_case ? to_lower(p_node.value) : p_node.value});
				break;
			case Node::SET: add(Regex::SET, add_set(p_node.set)); break;
			case Node::GROUP:
				add(Regex::SAVE, p_node.value * 2);
				write(*p_node.children[0]);
				add(Regex::SAVE, p_node.value * 2 + 1);
				break;
			case Node::REPEAT:
				// Writes the repeat itself between ATOMIC and DONE. `write_inner` would call
				// `write` with the same node and come back here without end. Single characters
				// need no such frame, as `repeat_set` leaves no choice behind for a possessive
				// one.
				if (p_node.greed == Regex::POSSESSIVE && !one_character(*p_node.children[0])) {
					const uint32_t start = add(Regex::ATOMIC);
					write_repeat(p_node);
					add(Regex::DONE);
					regex.program[start].to = here();
				} else {
					write_repeat(p_node);
				}
				break;
			case Node::ATOMIC: write_inner({.step = Regex::ATOMIC}, *p_node.children[0]); break;
			case Node::LOOK: {
				Regex::Instruction look = {.step = Regex::LOOK_AHEAD, .negated = p_node.negated};
				if (p_node.behind) {
					// The matcher tries each possible length in turn, so it needs bounds:
					// `(?<=ab?)` gives 1 and 2.
					const Width reach = width(*p_node.children[0]);
					if (reach.most > 255) {
						throw Fault{"length of lookbehind assertion is not limited", p_node.place};
					}
					look.step = Regex::LOOK_BEHIND;
					look.least = (uint32_t)reach.least;
					look.most = (uint32_t)reach.most;
				}
				write_inner(look, *p_node.children[0]);
				break;
			}
			case Node::BACK_REFERENCE:
				// Checked only now, when all groups are counted, so `\2(a)(b)` is accepted.
				if ((int)p_node.value > regex.group_count) {
					throw Fault{"reference to non-existent subpattern", p_node.place};
				}
				add(Regex::Instruction{
						.step = Regex::SAME_AS_GROUP, .any_case = p_node.any_case, .value = p_node.value});
				break;
			case Node::PLACE: add(p_node.place_test); break;
		}
	}
};

// Whatever the outcome, the old program is gone. After a failure `error` and `error_place` are set
// and the program is empty, so `search` finds nothing.
bool Regex::compile(const String &p_pattern) {
	*this = Regex();
	try {
		const NodePointer tree = Parser(p_pattern, *this).whole();
		// Two slots for each group, with group 0 for the whole match. This must come before
		// writing, because loops add their slots behind these.
		slot_count = (uint32_t)(group_count + 1) * 2;
		RegexCompiler compiler{*this};
		compiler.write(*tree);
		compiler.add(DONE);
		return true;
	} catch (const Fault &fault) {
		*this = Regex();
		error = fault.text;
		error_place = (int64_t)fault.place;
		return false;
	}
}

// The match.

namespace {

// The state of one search. It refers to the Regex's program and sets, which must stay unchanged
// meanwhile. A group's slot of -1 has caught nothing.
struct Matcher {
	const std::vector<Regex::Instruction> &program;
	const std::vector<CharacterSet> &sets;
	TextView text;
	std::vector<int64_t> slots;
	int64_t steps = 0;
	bool gave_up = false;

	/// Another way to go on: at `place`, and when it is a repeated set also at every place up to `last`, one by one.
	/// Or, with `slot` set, a slot's value from before.
	struct Choice {
		int64_t place;
		int64_t last;
		uint32_t to;
		uint32_t slot;
	};
	static constexpr uint32_t NO_SLOT = UINT32_MAX;
	std::vector<Choice> choices;

	// ASCII only, so that `\b` agrees with `\w`, which has no other letters.
	static bool word(char32_t p_character) { return p_character < 128 && is_word(p_character); }
	bool at_word_edge(int64_t p_at) const {
		const bool before = p_at > 0 && word(text[p_at - 1]);
		const bool after = p_at < (int64_t)text.size() && word(text[p_at]);
		return before != after;
	}

	// The end is tested before the character at a place is read, as there is none at the end. In
	// "a\n", END_OR_LAST_BREAK holds at 1 and 2, END only at 2, and START_OF_LINE not at 2, since
	// no line follows the break.
	bool place_holds(Regex::Step p_test, int64_t p_at) const {
		const int64_t end = (int64_t)text.size();
		switch (p_test) {
			case Regex::START: return p_at == 0;
			case Regex::START_OF_LINE: return p_at == 0 || (text[p_at - 1] == '\n' && p_at < end);
			case Regex::END: return p_at == end;
			case Regex::END_OF_LINE: return p_at == end || text[p_at] == '\n';
			case Regex::END_OR_LAST_BREAK: return p_at == end || (p_at == end - 1 && text[p_at] == '\n');
			case Regex::WORD_EDGE: return at_word_edge(p_at);
			default: return !at_word_edge(p_at);
		}
	}

	void save(uint32_t p_slot, int64_t p_value) {
		// The old value goes on the stack first, so that going back past this point restores it.
		choices.push_back({slots[p_slot], 0, 0, p_slot});
		slots[p_slot] = p_value;
	}

	/// Takes back everything since the stack had this height.
	void undo(size_t p_height) {
		while (choices.size() > p_height) {
			if (choices.back().slot != NO_SLOT) {
				slots[choices.back().slot] = choices.back().place;
			}
			choices.pop_back();
		}
	}

	/// Keeps what was found since then, but forgets the other ways.
	void settle(size_t p_height) {
		// Slot entries stay, since a later failure outside must still be able to put the old
		// values back.
		const auto is_way = [](const Choice &choice) { return choice.slot == NO_SLOT; };
		choices.erase(std::remove_if(choices.begin() + (ptrdiff_t)p_height, choices.end(), is_way), choices.end());
	}

	/// Goes back to the last choice with a way left. False when there is none above the height.
	bool go_back(size_t p_height, uint32_t &r_pc, int64_t &r_at) {
		while (choices.size() > p_height) {
			Choice &choice = choices.back();
			if (choice.slot != NO_SLOT) {
				slots[choice.slot] = choice.place;
				choices.pop_back();
				continue;
			}
			r_pc = choice.to;
			r_at = choice.place;
			// A repeated set's entry stays on the stack and yields one place per failure, moving
			// down to `last` when greedy and up when lazy.
			if (choice.place == choice.last) {
				choices.pop_back();
			} else {
				choice.place += choice.place < choice.last ? 1 : -1;
			}
			return true;
		}
		return false;
	}

	// For `a+` on "aaab" from 0, `count` is 3, `fewest` 1 and `farthest` 3. Greedy goes on at 3
	// and leaves 2 down to 1 on the stack; lazy goes on at 1 and leaves 2 up to 3.
	bool repeat_set(const Regex::Instruction &p_repeat, uint32_t p_next, int64_t &r_at) {
		const CharacterSet &set = sets[p_repeat.value];
		const int64_t room = (int64_t)text.size() - r_at;
		const int64_t most = std::min<int64_t>(p_repeat.most, room);
		int64_t count = 0;
		while (count < most && set.has(text[r_at + count])) {
			count++;
		}
		steps += count;
		if (count < p_repeat.least) {
			return false;
		}
		const int64_t fewest = r_at + p_repeat.least;
		const int64_t farthest = r_at + count;
		r_at = p_repeat.greed == Regex::LAZY ? fewest : farthest;
		if (fewest != farthest && p_repeat.greed != Regex::POSSESSIVE) {
			const bool lazy = p_repeat.greed == Regex::LAZY;
			choices.push_back({lazy ? fewest + 1 : farthest - 1, lazy ? farthest : fewest, p_next, NO_SLOT});
		}
		return true;
	}

	bool same_as_group(const Regex::Instruction &p_same, int64_t &r_at) const {
		const int64_t start = slots[p_same.value * 2];
		const int64_t end = slots[p_same.value * 2 + 1];
		// Fails for a group that has caught nothing or is open for the first time, as in `(a\1)`,
		// where the end is -1.
		if (start < 0 || end < start) {
			return false;
		}
		const TextView group = text.substr(start, end - start);
		const TextView here = text.substr(r_at, group.size());
		r_at += (int64_t)group.size();
		return p_same.any_case ? same_letters(group, here) : group == here;
	}

	/// Looks around without moving. What a positive look has caught stays caught.
	bool look(uint32_t p_pc, int64_t p_at) {
		const Regex::Instruction &look = program[p_pc];
		const size_t height = choices.size();
		bool found = false;
		if (look.step == Regex::LOOK_AHEAD) {
			int64_t end = p_at;
			found = run(p_pc + 1, end, -1);
		} else {
			// Starts `back` characters earlier and must end exactly at `p_at`. With bounds of 1
			// and 2 at place 5 it tries 4, then 3; `back <= p_at` keeps it from starting before
			// the text.
			for (int64_t back = look.least; !found && back <= look.most && back <= p_at; back++) {
				int64_t end = p_at - back;
				found = run(p_pc + 1, end, p_at);
			}
		}
		// After a negative look nothing caught inside may remain, even though a way was found.
		if (look.negated) {
			undo(height);
		} else {
			settle(height);
		}
		return found != look.negated;
	}

	/// Runs from an instruction to its DONE. With `p_must_end` only a match that ends there counts.
	bool run(uint32_t p_pc, int64_t &r_at, int64_t p_must_end) {
		// Choices below this height belong to the outer run and are never taken up here. On
		// success the entries above it stay for the caller; on failure they are gone.
		const size_t height = choices.size();
		const int64_t end = (int64_t)text.size();
		uint32_t pc = p_pc;
		int64_t at = r_at;
		while (true) {
			// `gave_up` is never reset, so a limit hit in an inner run also stops the outer ones
			// at their next step, even where a negative look turned the failure into success.
			gave_up |= ++steps > MOST_STEPS || choices.size() > MOST_CHOICES;
			if (gave_up) {
				undo(height);
				return false;
			}
			const Regex::Instruction &now = program[pc++];
			bool holds = true;
			switch (now.step) {
				case Regex::CHARACTER:
					holds = at < end && (now.any_case ? to_lower(text[at]) : text[at]) == now.value;
					at++;
					break;
				case Regex::SET:
					holds = at < end && sets[now.value].has(text[at]);
					at++;
					break;
				case Regex::REPEAT_SET: holds = repeat_set(now, pc, at); break;
				case Regex::SPLIT:
					if (now.greed == Regex::LAZY) {
						choices.push_back({at, at, pc, NO_SLOT});
						pc = now.to;
					} else {
						choices.push_back({at, at, now.to, NO_SLOT});
					}
					break;
				case Regex::JUMP: pc = now.to; break;
				case Regex::SAVE: save(now.value, at); break;
				// An equal place means the turn took nothing, so execution falls out of the loop.
				case Regex::AGAIN_IF_MOVED: pc = slots[now.value] == at ? pc : now.to; break;
				case Regex::SAME_AS_GROUP: holds = same_as_group(now, at); break;
				case Regex::LOOK_AHEAD:
				case Regex::LOOK_BEHIND:
					holds = look(pc - 1, at);
					pc = now.to;
					break;
				case Regex::ATOMIC: {
					const size_t inner = choices.size();
					holds = run(pc, at, -1);
					settle(inner);
					pc = now.to;
					break;
				}
				case Regex::DONE:
					if (p_must_end < 0 || at == p_must_end) {
						r_at = at;
						return true;
					}
					// Another way may still end at the right place: for `(?<=a|ab)` at 2 in "ab",
					// `a` from 0 ends at 1, so the run goes back and tries `ab`.
					holds = false;
					break;
				default: holds = place_holds(now.step, at); break;
			}
			if (!holds && !go_back(height, pc, at)) {
				return false;
			}
		}
	}
};

} // namespace

// `p_from` moves only the first start: `^` without line mode still means place 0, and looks behind
// and word edges see the text before it. `r_groups` is written only on a match.
Regex::Outcome Regex::search(TextView p_text, int64_t p_from, std::vector<Span> &r_groups) const {
	if (program.empty() || p_from < 0) {
		return NO_MATCH;
	}
	Matcher matcher{program, sets, p_text, std::vector<int64_t>(slot_count, -1), 0, false, {}};
	// Such a program can match only where its first character stands, so `find` jumps there. With
	// `any_case` the stored letter is lower case and would miss capitals.
	const bool known_start = program[0].step == CHARACTER && !program[0].any_case;
	// The end counts as a start too, for patterns that match empty text. A failed run has put the
	// slots back to -1, so the same matcher can be used again.
	for (int64_t start = p_from; start <= (int64_t)p_text.size(); start++) {
		if (known_start) {
			const size_t place = p_text.find(program[0].value, start);
			if (place == TextView::npos) {
				return NO_MATCH;
			}
			start = (int64_t)place;
		}
		int64_t end = start;
		if (matcher.run(0, end, -1)) {
			matcher.slots[0] = start;
			matcher.slots[1] = end;
			r_groups.resize(group_count + 1);
			for (size_t i = 0; i < r_groups.size(); i++) {
				const bool caught = matcher.slots[i * 2 + 1] >= 0;
				r_groups[i] = caught ? Span{matcher.slots[i * 2], matcher.slots[i * 2 + 1]} : Span();
			}
			return MATCH;
		}
		// Kept apart from NO_MATCH, since a match further on can't be ruled out.
		if (matcher.gave_up) {
			return GAVE_UP;
		}
	}
	return NO_MATCH;
}

} // namespace engine
