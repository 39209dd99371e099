// Reads a hole's flags, width and decimals, then writes one value in that form.
#include "core/text/format.hpp"

#include "core/containers.hpp"
#include "core/text/text_access.hpp"

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <algorithm>
#include <cmath>

using namespace godot;

namespace {

/// How the value in a hole is to be written: `%-8s`, `%+.2f`, `%03d`.
struct Hole {
	// In characters; 0 adds no padding, and longer text is not cut.
	int64_t width = 0;
	// Holds when the format has no point. A point sets it to 0 first, so `%.f` writes no decimals.
	int64_t decimals = 6;
	// Set by the point; from then on digits and `*` go to the decimals instead of the width.
	bool in_decimals = false;
	// Has no effect together with `-`, or on text and characters.
	bool zeros = false;
	bool to_the_left = false;
	bool show_plus = false;
	bool as_unsigned = false;
};

// Caps width and decimals, whether from digits or from `*`. It bounds the memory a short format
// can ask for and keeps the digit-by-digit multiplication far from overflow.
constexpr int64_t WIDEST = 1 << 20;

bool is_number(const Variant &p_value) {
	return p_value.get_type() == Variant::INT || p_value.get_type() == Variant::FLOAT;
}

String padded(const String &p_text, const Hole &p_hole) {
	return p_hole.to_the_left ? p_text.rpad(p_hole.width) : p_text.lpad(p_hole.width);
}

/// The sign stands before the zeros that fill up a number, but behind blanks.
String padded_number(const String &p_digits, bool p_negative, const Hole &p_hole, bool p_zeros) {
	const String sign = p_negative ? "-" : p_hole.show_plus ? "+" : "";
	// The sign takes its place out of the width: -42 in `%05d` pads the digits to 4 and gives
	// -0042, while `%5d` gives two blanks and -42.
	if (p_zeros && !p_hole.to_the_left) {
		return sign + p_digits.lpad(p_hole.width - sign.length(), "0");
	}
	return padded(sign + p_digits, p_hole);
}

String written_whole(int64_t p_value, char32_t p_kind, const Hole &p_hole) {
	const int base = p_kind == 'd' ? 10 : p_kind == 'o' ? 8 : 16;
	const bool negative = p_value < 0 && !p_hole.as_unsigned;
	// Negating as unsigned also works for the smallest int64, whose positive counterpart doesn't
	// fit the signed type.
	uint64_t size = negative ? 0 - (uint64_t)p_value : (uint64_t)p_value;
	// A negative number that fits 32 bits is written as 32 bits in hexadecimal: -1 in `%ux` gives
	// ffffffff, not sixteen digits. Smaller numbers and the other bases keep all 64 bits.
	if (p_hole.as_unsigned && base == 16 && p_value < 0 && p_value >= INT32_MIN) {
		size &= 0xFFFFFFFF;
	}
	return padded_number(String::num_uint64((int64_t)size, base, p_kind == 'X'), negative, p_hole, p_hole.zeros);
}

String written_real(double p_value, const Hole &p_hole) {
	const bool finite = std::isfinite(p_value);
	String digits = String::num(std::abs(p_value), p_hole.decimals);
	// Infinite values and NaN get neither decimals nor leading zeros; they are filled up with
	// blanks.
	if (finite) {
		digits = digits.pad_decimals(p_hole.decimals);
	}
	// The sign bit rather than a comparison with 0, so -0.0 keeps its minus.
	return padded_number(digits, std::signbit(p_value), p_hole, p_hole.zeros && finite);
}

// 0 means that the value is no vector, which is how format_text tests for one.
int parts_of_vector(const Variant &p_value) {
	switch (p_value.get_type()) {
		case Variant::VECTOR2:
		case Variant::VECTOR2I: return 2;
		case Variant::VECTOR3:
		case Variant::VECTOR3I: return 3;
		case Variant::VECTOR4:
		case Variant::VECTOR4I: return 4;
		default: return 0;
	}
}

String written_vector(const Variant &p_value, const Hole &p_hole) {
	// The shorter and the whole-number vectors are widened to four reals, so one loop serves all
	// six types; the count of parts keeps the added ones out of the text.
	const Vector4 vector = p_value;
	String made = "(";
	for (int i = 0; i < parts_of_vector(p_value); i++) {
		if (i) {
			made += ", ";
		}
		// Width, sign and decimals apply to each part, not to the whole: Vector2(1, 2) in `%.1v`
		// gives (1.0, 2.0).
		made += written_real(vector[i], p_hole);
	}
	return made + ")";
}

/// The character for `%c`, or what is wrong with the value.
String written_character(const Variant &p_value, bool &r_error) {
	// Assumes a fault, so that the early returns can hand back their message directly; it is
	// cleared just before the two good answers.
	r_error = true;
	if (!is_number(p_value)) {
		const String character = p_value;
		if (p_value.get_type() != Variant::STRING || character.length() != 1) {
			return "%c requires number or single-character string";
		}
		r_error = false;
		return character;
	}
	const int64_t number = p_value;
	if (number < 0) {
		return "unsigned integer is lower than minimum";
	}
	// These codes are halves of UTF-16 pairs and no characters by themselves.
	if (number >= 0xD800 && number <= 0xDFFF) {
		return "unsigned integer is invalid Unicode character";
	}
	if (number > 0x10FFFF) {
		return "unsigned integer is greater than maximum";
	}
	r_error = false;
	return String::chr(number);
}

/// Takes a flag or a digit of the width or the decimals; false when the character is none.
bool read_flag(char32_t p_character, Hole &r_hole) {
	switch (p_character) {
		case '-': r_hole.to_the_left = true; return true;
		case '+': r_hole.show_plus = true; return true;
		case 'u': r_hole.as_unsigned = true; return true;
		default: break;
	}
	if (p_character < '0' || p_character > '9') {
		return false;
	}
	// A zero is a flag only while no width has begun: in `%05d` it asks for zeros, in `%10d` it is
	// the second digit of the width.
	if (p_character == '0' && !r_hole.in_decimals && r_hole.width == 0) {
		r_hole.zeros = true;
		return true;
	}
	int64_t &number = r_hole.in_decimals ? r_hole.decimals : r_hole.width;
	number = std::min(number * 10 + (int64_t)(p_character - '0'), WIDEST);
	return true;
}

} // namespace

// Goes through the format once, either copying plain text or gathering a hole until its kind
// letter comes. Values are used up in order, and the count must match exactly. The answer is the
// made text or, with r_error still true, the fault.
String engine::format_text(const String &p_format, const Variant *p_values, int64_t p_count, bool &r_error) {
	String made;
	int64_t used = 0;
	Hole hole;
	bool in_hole = false;
	r_error = true;

	for (const char32_t c : view(p_format)) {
		if (!in_hole) {
			if (c == '%') {
				in_hole = true;
				hole = Hole();
			} else {
				made += c;
			}
			continue;
		}
		// Ends the hole without using a value, and drops flags read so far: both `%%` and `%5%`
		// write one percent sign.
		if (c == '%') {
			made += c;
			in_hole = false;
			continue;
		}
		if (read_flag(c, hole)) {
			continue;
		}
		if (c == '.') {
			if (hole.in_decimals) {
				return "too many decimal points in format";
			}
			hole.in_decimals = true;
			hole.decimals = 0;
			continue;
		}
		// Checked before a value is taken, so an unknown letter is reported even when the values
		// have run out.
		if (TextView(U"doxXfvsc*").find(c) == TextView::npos) {
			return "unsupported format character";
		}

		if (used >= p_count) {
			return "not enough arguments for format string";
		}
		const Variant &value = p_values[used++];
		// Takes a value for the width or the decimals and leaves the hole open for its kind
		// letter: `%*d` with 5 and 42 pads 42 to five characters. A negative value counts as 0.
		if (c == '*') {
			if (!is_number(value)) {
				return "* wants number or vector";
			}
			(hole.in_decimals ? hole.decimals : hole.width) = std::clamp<int64_t>(value, 0, WIDEST);
			continue;
		}
		in_hole = false;
		if (c == 's') {
			made += padded(value, hole);
		} else if (c == 'c') {
			bool wrong;
			const String character = written_character(value, wrong);
			if (wrong) {
				return character;
			}
			made += padded(character, hole);
		} else if (c == 'v') {
			if (!parts_of_vector(value)) {
				return "%v requires a vector type (Vector2/3/4/2i/3i/4i)";
			}
			made += written_vector(value, hole);
		} else if (!is_number(value)) {
			return "a number is required";
		} else {
			// The letters left here are d, o, x and X besides f; a real number loses its fraction
			// in them.
			made += c == 'f' ? written_real(value, hole) : written_whole(value, c, hole);
		}
	}

	if (in_hole) {
		return "incomplete format";
	}
	if (used != p_count) {
		return "not all arguments converted during string formatting";
	}
	r_error = false;
	return made;
}

String engine::format_text(const String &p_format, const Array &p_values, bool &r_error) {
	return format_text(p_format, engine::items_of(p_values).data(), p_values.size(), r_error);
}

String engine::format_text(const String &p_format, const Variant &p_value, bool &r_error) {
	// An array is spread over the holes, so to write an array into one hole it has to stand inside
	// another array. Packed arrays are not spread.
	if (p_value.get_type() == Variant::ARRAY) {
		return format_text(p_format, p_value.operator Array(), r_error);
	}
	return format_text(p_format, &p_value, 1, r_error);
}

/// On a fault the answer says what is wrong, as in a script.
String String::operator%(const Variant &p_other) const {
	bool error;
	return engine::format_text(*this, p_other, error);
}

String godot::vformat_values(const String &p_format, const Variant *p_values, int p_count) {
	bool error;
	const String made = engine::format_text(p_format, p_values, p_count, error);
	// Unlike the % operator, this prints the fault and answers with an empty text.
	ERR_FAIL_COND_V_MSG(error, String(), "Formatting error in string \"" + p_format + "\": " + made + ".");
	return made;
}
