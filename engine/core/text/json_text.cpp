// The writer follows the value, the reader follows the text; both stop at a depth that no honest file has.
#include "core/text/json_text.hpp"
#include "core/containers.hpp"
#include "core/text/letters.hpp"
#include "core/text/number_rows.hpp"
#include "core/text/text_access.hpp"

#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>
#include <cmath>
#include <vector>

using namespace godot;

namespace engine {

// Turns values into JSON text and back, and into a second form of plain JSON values that keeps the
// types. All four directions recurse with a depth that starts at 0, so 100 still passes and 101
// doesn't. What happens then differs: the writer puts in a marker and goes on, the reader gives up
// the whole text with a fault, and the typed forms print an error and leave null in that place.
static constexpr int DEEPEST = 100;

// Written.

namespace {

struct JsonWriter {
	// A reference, so the text given to to_json must outlive the writer.
	const String &indent;
	const bool sort_keys;
	const bool full_precision;
	String made;

	void new_line(int p_depth) {
		// An empty indent keeps everything on one line; list ends and items call this alike.
		if (!indent.is_empty()) {
			made += U'\n';
			made += indent.repeat(p_depth);
		}
	}

	void write_text(const String &p_text) {
		made += U'"';
		made += p_text.json_escape();
		made += U'"';
	}

	void write_real(double p_number) {
		// JSON has neither of these; a number beyond all floats reads back as an infinite one.
		if (std::isnan(p_number)) {
			made += "null";
		} else if (std::isinf(p_number)) {
			made += p_number < 0 ? "-1e99999" : "1e99999";
		} else {
			// These count significant digits, so the decimals shrink as the number grows: 1234.5
			// has a power of 3, which leaves 14 - 3 = 11 decimals. At least one decimal is asked
			// for, however large the number.
			const int digits = full_precision ? 17 : 14;
			// Zero is set apart because its logarithm is minus infinity, which doesn't fit an int.
			const int before_point = p_number == 0 ? 0 : (int)std::floor(std::log10(std::abs(p_number)));
			String number = String::num(std::abs(p_number), std::max(1, digits - before_point));
			made += p_number < 0 ? "-" : "";
			// Marks the number as a real one, so 3 becomes 3.0.
			made += number.contains(".") ? number : number + ".0";
		}
	}

	void write_list(const Array &p_list, int p_depth) {
		// Keeps an empty list as [] even with an indent, instead of spreading it over lines.
		if (p_list.is_empty()) {
			made += "[]";
			return;
		}
		const Walk walk(VariantAccess::identity(p_list), this);
		// Checked before the bracket is written, so the marker replaces the whole list and the
		// text stays well formed.
		if (walk.goes_round) {
			return write_too_deep();
		}
		made += U'[';
		for (int64_t i = 0; i < p_list.size(); i++) {
			made += i ? "," : "";
			new_line(p_depth + 1);
			write(p_list[i], p_depth + 1);
		}
		new_line(p_depth);
		made += U']';
	}

	void write_table(const Dictionary &p_table, int p_depth) {
		if (p_table.is_empty()) {
			made += "{}";
			return;
		}
		const Walk walk(VariantAccess::identity(p_table), this);
		if (walk.goes_round) {
			return write_too_deep();
		}
		// Keys become text here, so sorting compares text, and "10" comes before "9". The sort is
		// stable: keys that turn into the same text, such as 1 and "1", are both written, in the
		// table's order.
		std::vector<std::pair<String, Variant>> rows;
		for (const Variant &key : p_table.keys()) {
			rows.push_back({key, p_table[key]});
		}
		if (sort_keys) {
			std::stable_sort(rows.begin(), rows.end(), [](const auto &a, const auto &b) { return a.first < b.first; });
		}
		made += U'{';
		for (size_t i = 0; i < rows.size(); i++) {
			made += i ? "," : "";
			new_line(p_depth + 1);
			write_text(rows[i].first);
			made += indent.is_empty() ? ":" : ": ";
			write(rows[i].second, p_depth + 1);
		}
		new_line(p_depth);
		made += U'}';
	}

	void write_too_deep() {
		// A quoted text is a value of its own, so what surrounds it still parses.
		made += "\"...\"";
		ERR_PRINT("JSON structure is too deep. Bailing.");
	}

	void write(const Variant &p_value, int p_depth) {
		if (p_depth > DEEPEST) {
			return write_too_deep();
		}
		switch (p_value.get_type()) {
			case Variant::NIL: made += "null"; break;
			case Variant::BOOL: made += p_value.operator bool() ? "true" : "false"; break;
			case Variant::INT: made += String::num_int64(p_value); break;
			case Variant::FLOAT: write_real(p_value); break;
			case Variant::DICTIONARY: write_table(p_value, p_depth); break;
			case Variant::ARRAY:
			case Variant::PACKED_BYTE_ARRAY:
			case Variant::PACKED_INT32_ARRAY:
			case Variant::PACKED_INT64_ARRAY:
			case Variant::PACKED_FLOAT32_ARRAY:
			case Variant::PACKED_FLOAT64_ARRAY:
			// Packed arrays are turned into plain ones by the call, so they share the list's path.
			case Variant::PACKED_STRING_ARRAY: write_list(p_value, p_depth); break;
			// Other types, such as vectors and names, are written as their text in quotes, and
			// their type is lost.
			default: write_text(p_value); break;
		}
	}
};

} // namespace

String to_json(const Variant &p_value, const String &p_indent, bool p_sort_keys, bool p_full_precision) {
	JsonWriter writer{p_indent, p_sort_keys, p_full_precision, String()};
	writer.write(p_value, 0);
	return writer.made;
}

// Read.

namespace {

// Descends through the text with one position, `at`, that is shared by all its methods and never
// moves back. A method that fails has set the fault and returns false, which its callers pass
// straight up. The reader holds a view, so the text must outlive it.
class JsonReader {
	const TextView text;
	size_t at = 0;
	JsonFault &fault;

	bool fail(const String &p_message) {
		fault.message = p_message;
		return false;
	}

	/// The character at which the next thing begins, or 0 at the end.
	char32_t next() {
		// Skips everything up to the blank's code, control characters included. Asking again at
		// the same place moves nothing, so no line is counted twice.
		for (; at < text.size() && text[at] <= ' '; at++) {
			fault.line += text[at] == '\n';
		}
		return at < text.size() ? text[at] : 0;
	}

	// Skips blanks even when the mark isn't there, but steps past the mark only when it is.
	bool take(char32_t p_mark) {
		const bool found = next() == p_mark;
		at += found;
		return found;
	}

	String next_as_text() {
		const char32_t c = next();
		return c ? "'" + String::chr(c) + "'" : String("'EOF'");
	}

	// Needs exactly four digits: 00E9 gives 233. On a fault the position stays at the character
	// that is no digit.
	bool read_code(char32_t &r_code) {
		r_code = 0;
		for (int i = 0; i < 4; i++, at++) {
			const int digit = at < text.size() ? hex_value(text[at]) : -1;
			if (digit < 0) {
				return fail("Malformed hex constant in string");
			}
			r_code = r_code * 16 + digit;
		}
		return true;
	}

	bool read_escape(String &r_text) {
		// The two lists go in step: the letter's place in the first is the place of its meaning in
		// the second.
		static constexpr TextView LETTERS = U"btnfr\"\\/";
		static constexpr TextView MEANT = U"\b\t\n\f\r\"\\/";
		// At the end of the text the letter is 0, which is not looked up and ends as an invalid
		// escape.
		const char32_t letter = at < text.size() ? text[at++] : 0;
		const size_t known = letter ? LETTERS.find(letter) : TextView::npos;
		if (known != TextView::npos) {
			r_text += MEANT[known];
			return true;
		}
		if (letter != 'u') {
			return fail("Invalid escape sequence");
		}
		char32_t code, second;
		if (!read_code(code)) {
			return false;
		}
		// The mask matches 0xD800 to 0xDFFF, the halves of pairs; anything else is a whole
		// character.
		if ((code & 0xFFFFF800) != 0xD800) {
			r_text += code;
			return true;
		}
		// A character beyond the first 65,536 comes in two halves.
		const bool first_half = code < 0xDC00 && text.substr(at).starts_with(U"\\u");
		at += first_half ? 2 : 0;
		if (!first_half || !read_code(second) || (second & 0xFFFFFC00) != 0xDC00) {
			return fail("Invalid UTF-16 sequence in string, unpaired surrogate");
		}
		// Each half carries ten bits. D83D and DE00 give 0x10000 + 0xF400 + 0x200 = 0x1F600.
		r_text += char32_t(0x10000 + ((code - 0xD800) << 10) + (second - 0xDC00));
		return true;
	}

	bool read_text(String &r_text) {
		// Expects the position at the opening quote, which both callers have checked.
		at++;
		while (true) {
			// Copies whole stretches up to the next quote or backslash. Line breaks inside a text
			// are accepted, so they have to be counted here as well, since next() doesn't see
			// them.
			const size_t stop = text.find_first_of(U"\"\\", at);
			if (stop == TextView::npos) {
				return fail("Unterminated string");
			}
			const TextView part = text.substr(at, stop - at);
			fault.line += std::count(part.begin(), part.end(), U'\n');
			TextAccess::append(r_text, part);
			at = stop + 1;
			if (text[stop] == '"') {
				return true;
			}
			if (!read_escape(r_text)) {
				return false;
			}
		}
	}

	bool read_word(Variant &r_value) {
		const size_t start = at;
		while (at < text.size() && is_ascii_alphabet_char(text[at])) {
			at++;
		}
		const TextView word = text.substr(start, at - start);
		if (word == U"true" || word == U"false") {
			r_value = word == U"true";
			return true;
		}
		// For null the value is left alone; it is already null, as the callers pass a new one.
		return word == U"null" || fail("Expected 'true', 'false', or 'null', got '" + engine::text(word) + "'");
	}

	bool read_list(Variant &r_value, int p_depth) {
		Array list;
		at++;
		while (!take(']')) {
			Variant item;
			// Tested before reading an item, so that a text that breaks off reports the missing
			// bracket and not a missing value.
			if (!next()) {
				return fail("Expected ']'");
			}
			if (!read(item, p_depth + 1)) {
				return false;
			}
			list.push_back(item);
			// After a comma the loop looks for the closing bracket again, so [1,] is accepted,
			// while [1 2] fails for want of a comma.
			if (!take(',') && next() != ']') {
				return fail(next() ? "Expected ','" : "Expected ']'");
			}
		}
		r_value = list;
		return true;
	}

	bool read_table(Variant &r_value, int p_depth) {
		Dictionary table;
		at++;
		while (!take('}')) {
			String key;
			Variant held;
			if (next() != '"') {
				return fail(next() ? "Expected key" : "Expected '}'");
			}
			if (!read_text(key)) {
				return false;
			}
			if (!take(':')) {
				return fail("Expected ':'");
			}
			if (!read(held, p_depth + 1)) {
				return false;
			}
			// When a key comes twice, the later value replaces the earlier one.
			table[key] = held;
			if (!take(',') && next() != '}') {
				return fail("Expected '}' or ','");
			}
		}
		r_value = table;
		return true;
	}

	void read_number(Variant &r_value) {
		// Takes the whole run of characters that can occur in a number, without checking their
		// order. At the end of the text nothing is found, and the minimum turns that into the
		// text's size.
		const size_t end = std::min(text.find_first_not_of(U"+-.0123456789eE", at), text.size());
		// Numbers become reals without exception, so 3 is read as 3.0; the typed form is there to
		// keep whole numbers.
		r_value = engine::text(text.substr(at, end - at)).to_float();
		at = end;
	}

public:
	JsonReader(const String &p_text, JsonFault &r_fault) : text(view(p_text)), fault(r_fault) {}

	bool read(Variant &r_value, int p_depth) {
		if (p_depth > DEEPEST) {
			return fail("JSON structure is too deep. Bailing.");
		}
		const char32_t c = next();
		if (c == '{') {
			return read_table(r_value, p_depth);
		}
		if (c == '[') {
			return read_list(r_value, p_depth);
		}
		if (c == '"') {
			String read;
			const bool whole = read_text(read);
			r_value = read;
			return whole;
		}
		// A minus must have a digit right behind it, otherwise it is no value.
		if (is_digit(c) || (c == '-' && at + 1 < text.size() && is_digit(text[at + 1]))) {
			read_number(r_value);
			return true;
		}
		return is_ascii_alphabet_char(c) ? read_word(r_value) : fail("Expected value, got " + next_as_text() + ".");
	}

	// After the value nothing but blanks may follow.
	bool read_whole(Variant &r_value) { return read(r_value, 0) && (!next() || fail("Expected 'EOF'")); }
};

} // namespace

Variant from_json(const String &p_text, JsonFault &r_fault) {
	Variant value;
	r_fault = JsonFault();
	// A half-read value is dropped. Since the text "null" gives null too, the fault is what tells
	// the two apart.
	return JsonReader(p_text, r_fault).read_whole(value) ? value : Variant();
}

// The form that keeps types.

static constexpr const char *TYPE = "type";
static constexpr const char *ARGUMENTS = "args";

// Null and bools stay as they are, numbers and texts become strings with a tag, and arrays stay
// arrays of converted items. The rest becomes a table with its type's name and its arguments.
static Variant to_typed_json(const Variant &p_value, int p_depth) {
	ERR_FAIL_COND_V_MSG(p_depth > DEEPEST, Variant(), "Value is nested too deeply for JSON.");
	const Variant::Type type = p_value.get_type();
	static constexpr char typed = 0;
	const Walk walk(
			type == Variant::ARRAY || type == Variant::DICTIONARY ? VariantAccess::data(p_value).pointer : &p_value,
			&typed);
	ERR_FAIL_COND_V_MSG(walk.goes_round, Variant(), "Value is nested too deeply for JSON.");
	// The whole number 5 becomes "i:5". Texts are tagged as well, so the text "i:5" becomes
	// "s:i:5" and can't be taken for a number.
	const auto tagged = [&](const char *p_tag) { return Variant(p_tag + p_value.operator String()); };
	const auto with_arguments = [&](const Array &p_arguments) {
		Dictionary made;
		made[TYPE] = Variant::get_type_name(type);
		made[ARGUMENTS] = p_arguments;
		return Variant(made);
	};
	const auto items = [&](const Array &p_list) {
		Array made;
		for (const Variant &item : p_list) {
			made.push_back(to_typed_json(item, p_depth + 1));
		}
		return made;
	};
	switch (type) {
		case Variant::NIL:
		case Variant::BOOL: return p_value;
		case Variant::INT: return tagged("i:");
		case Variant::FLOAT: return tagged("f:");
		case Variant::STRING: return tagged("s:");
		case Variant::STRING_NAME: return tagged("sn:");
		case Variant::NODE_PATH: return tagged("np:");
		case Variant::ARRAY: return items(p_value);
		// Its texts go in without tags, and from_typed_json takes them back in the same way.
		case Variant::PACKED_STRING_ARRAY: return with_arguments(p_value);
		case Variant::DICTIONARY: {
			// Keys and values take turns in one list, since JSON's own keys can be nothing but
			// text: {"a": 1} gets the arguments ["s:a", "i:1"]. That way keys keep their types.
			Array pairs;
			const Dictionary table = p_value;
			for (const Variant &key : table.keys()) {
				pairs.push_back(key);
				pairs.push_back(table[key]);
			}
			return with_arguments(items(pairs));
		}
		case Variant::OBJECT:
			// An object that is null or already freed becomes null without an error; a living one
			// is refused.
			ERR_FAIL_COND_V_MSG(p_value.get_validated_object(), Variant(), "Objects can't be written as JSON.");
			return Variant();
		default: return with_arguments(numbers_of(p_value));
	}
}

Variant to_typed_json(const Variant &p_value) { return to_typed_json(p_value, 0); }

static Variant from_tagged_text(const String &p_text) {
	// Cuts at the first colon, so further ones stay in the text: "s:a:b" gives "a:b". A tag as
	// long as the whole text means that there was no colon.
	const String tag = p_text.get_slice(":", 0);
	const String rest = p_text.substr(tag.length() + 1);
	if (tag.length() == p_text.length()) {
		ERR_FAIL_V_MSG(Variant(), "Invalid string, the type prefix is not recognized.");
	}
	if (tag == "i") {
		return rest.to_int();
	}
	if (tag == "f") {
		return rest == "inf" ? INFINITY : rest == "-inf" ? -INFINITY : rest == "nan" ? NAN : rest.to_float();
	}
	if (tag == "s") {
		return rest;
	}
	if (tag == "sn") {
		return StringName(rest);
	}
	if (tag == "np") {
		return NodePath(rest);
	}
	ERR_FAIL_V_MSG(Variant(), "Invalid string, the type prefix is not recognized.");
}

static Variant from_typed_json(const Variant &p_json, int p_depth) {
	ERR_FAIL_COND_V_MSG(p_depth > DEEPEST, Variant(), "JSON structure is too deep. Bailing.");
	const auto items = [&](const Array &p_list) {
		Array made;
		for (const Variant &item : p_list) {
			made.push_back(from_typed_json(item, p_depth + 1));
		}
		return made;
	};
	if (p_json.get_type() == Variant::STRING) {
		return from_tagged_text(p_json);
	}
	if (p_json.get_type() == Variant::ARRAY) {
		return items(p_json);
	}
	if (p_json.get_type() != Variant::DICTIONARY) {
		// Null, bools and untagged numbers pass through unchanged.
		return p_json;
	}

	const Dictionary json = p_json;
	const String type_name = json.get(TYPE, "");
	const Array arguments = json.get(ARGUMENTS, Array());
	int type = Variant::BOOL;
	// Begins behind Nil, so that name is never matched. A missing or unknown name runs on to
	// VARIANT_MAX and falls through the switch to from_numbers.
	while (type < Variant::VARIANT_MAX && Variant::get_type_name((Variant::Type)type) != type_name) {
		type++;
	}
	switch (type) {
		case Variant::DICTIONARY: {
			const Array pairs = items(arguments);
			Dictionary table;
			// Takes two items at a time; a last key without a value is left out.
			for (int64_t i = 0; i + 1 < pairs.size(); i += 2) {
				table[pairs[i]] = pairs[i + 1];
			}
			return table;
		}
		case Variant::ARRAY: return items(arguments);
		case Variant::PACKED_STRING_ARRAY: return PackedStringArray(arguments);
		// These three come back empty, whatever their arguments say.
		case Variant::RID: return RID();
		case Variant::CALLABLE: return Callable();
		case Variant::SIGNAL: return Signal();
		default: break;
	}
	String wrong;
	const Variant made = from_numbers((Variant::Type)type, arguments, wrong);
	// Null is taken as failure here, and `wrong` adds the reason to the message.
	ERR_FAIL_COND_V_MSG(made.get_type() == Variant::NIL, Variant(),
			"Can't read a value of type \"" + type_name + "\" from JSON. " + wrong);
	return made;
}

Variant from_typed_json(const Variant &p_json) { return from_typed_json(p_json, 0); }

} // namespace engine
