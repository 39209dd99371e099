// Regular expressions over whole characters: the pattern language of the engine's RegEx class.
#pragma once

#include "core/text/text_access.hpp"

#include <bitset>
#include <utility>
#include <vector>

namespace engine {

/// One character, or one of a set of them.
struct CharacterSet {
	std::vector<std::pair<char32_t, char32_t>> ranges;
	std::vector<CharacterSet> parts; // "\W" inside of "[...]" is a set of its own
	bool negated = false;
	bool any_case = false;

	bool has(char32_t p_character) const {
		return p_character < 128 && ready ? ascii[p_character] : looks_up(p_character);
	}
	/// Works out the answers for ASCII once, when the set is complete.
	void prepare();

private:
	std::bitset<128> ascii;
	bool ready = false;

	bool looks_up(char32_t p_character) const;
	bool lists(char32_t p_character) const;
};

class Regex {
public:
	enum Outcome { NO_MATCH, MATCH, GAVE_UP };
	/// Where a group begins and ends; -1 for one that took no part.
	struct Span {
		int64_t start = -1;
		int64_t end = -1;
	};
	enum Step : uint8_t {
		CHARACTER,
		SET,
		REPEAT_SET,
		START,
		START_OF_LINE,
		END,
		END_OF_LINE,
		END_OR_LAST_BREAK,
		WORD_EDGE,
		NO_WORD_EDGE,
		SPLIT,
		JUMP,
		SAVE,
		AGAIN_IF_MOVED,
		SAME_AS_GROUP,
		LOOK_AHEAD,
		LOOK_BEHIND,
		ATOMIC,
		DONE,
	};
	enum Greed : uint8_t { GREEDY, LAZY, POSSESSIVE };
	struct Instruction {
		Step step;
		Greed greed = GREEDY;
		bool negated = false;
		bool any_case = false;
		uint32_t value = 0; // a character, or the number of a set, a slot or a group
		uint32_t to = 0; // where to go on
		uint32_t least = 0;
		uint32_t most = 0;
	};

	/// False when the pattern has a fault, which `error` and `error_place` then tell.
	bool compile(const String &p_pattern);
	bool is_valid() const { return !program.empty(); }

	/// Looks for the first match from a place on. It gives up after so many steps that it would never end.
	Outcome search(TextView p_text, int64_t p_from, std::vector<Span> &r_groups) const;

	String error;
	int64_t error_place = 0;
	/// Groups with brackets, the whole match not counted.
	int group_count = 0;
	/// In the order in which they stand in the pattern.
	std::vector<std::pair<String, int>> names;

private:
	friend struct RegexCompiler;
	std::vector<Instruction> program;
	std::vector<CharacterSet> sets;
	uint32_t slot_count = 0;
};

} // namespace engine
