// Numbers written as text and read from it.
#include "core/text/letters.hpp"
#include "core/text/numbers.hpp"
#include "core/text/text_access.hpp"

#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <limits>

using namespace godot;
using engine::is_digit;
using engine::text;
using engine::TextView;
using engine::view;

// Written.

/// The words for numbers without digits, or null.
static const char *word_for(double p_number) {
	if (std::isnan(p_number)) {
		return "nan";
	}
	// A null result means that the number has digits, so callers can test and use the word in one
	// `if`.
	return !std::isinf(p_number) ? nullptr : p_number < 0 ? "-inf" : "inf";
}

/// Decimals that are worth showing when this many digits are known for numbers below 10.
static int64_t decimals_left(double p_number, int p_digits) {
	// From 100 on, each further digit before the point costs a decimal: 1234.5 with 14 digits has
	// a logarithm of about 3.09, which leaves 11. The result can fall below zero. Callers turn
	// infinity and NaN away first, since their logarithm doesn't fit the cast.
	const double size = std::abs(p_number);
	return size > 10 ? p_digits - (int64_t)std::floor(std::log10(size)) : p_digits;
}

String String::num(double p_number, int64_t p_decimals) {
	if (const char *word = word_for(p_number)) {
		return word;
	}
	static constexpr int64_t MOST_DECIMALS = 32;
	if (p_decimals < 0) {
		p_decimals = decimals_left(p_number, 14);
	}
	// A number such as 1e16 still has -2 decimals here. It gets six, whose zeros are trimmed
	// below.
	const int decimals = p_decimals < 0 ? 6 : (int)std::min(p_decimals, MOST_DECIMALS);
	// The largest double has 309 digits; with sign, point, 32 decimals and the closing zero that
	// makes 344.
	char digits[400];
	std::string_view made(digits, std::snprintf(digits, sizeof(digits), "%.*f", decimals, p_number));
	// Without a point the zeros belong to the number: "100" would become "1". With one, "3.000"
	// becomes "3." and then "3".
	if (made.find('.') != made.npos) {
		made = made.substr(0, made.find_last_not_of('0') + 1);
		made = made.substr(0, made.find_last_not_of('.') + 1);
	}
	return text(made);
}

static String number_with_point(double p_number, bool p_trailing, int p_digits) {
	// Two to the power of 63, the first double that the cast to int64_t can't hold. Infinity and
	// NaN fail the comparison as well and go on to `num`, which has words for them.
	static constexpr double FIRST_TOO_LARGE = 9223372036854775808.0;
	if (std::abs(p_number) < FIRST_TOO_LARGE && p_number == std::trunc(p_number)) {
		String whole = String::num_int64((int64_t)p_number);
		return p_trailing ? whole + ".0" : whole;
	}
	// Below zero decimals there is nothing but a whole number to show, which `num` then writes out.
	const int64_t decimals = word_for(p_number) ? 0 : decimals_left(p_number, p_digits);
	return String::num(p_number, decimals);
}

String String::num_real(double p_num, bool p_trailing) { return number_with_point(p_num, p_trailing, 14); }
// Six digits hide what widening a float to double brings to light: 0.1f is about 0.1000000015 as a
// double and still comes out as "0.1".
String String::num_real(float p_num, bool p_trailing) { return number_with_point(p_num, p_trailing, 6); }

String String::num_uint64(int64_t p_number, int64_t p_base, bool p_capitalize_hex) {
	ERR_FAIL_COND_V_MSG(p_base < 2 || p_base > 36, String(), "The base must be between 2 and 36.");
	char digits[64];
	// The cast keeps the bits, so -1 is written as 18446744073709551615. Base 2 needs the most
	// room, 64 digits, and to_chars adds no closing zero.
	char *const end = std::to_chars(digits, digits + sizeof(digits), (uint64_t)p_number, (int)p_base).ptr;
	const String made = text(std::string_view(digits, end - digits));
	return p_capitalize_hex ? made.to_upper() : made;
}

String String::num_int64(int64_t p_number, int64_t p_base, bool p_capitalize_hex) {
	if (p_number >= 0) {
		return num_uint64(p_number, p_base, p_capitalize_hex);
	}
	// Negating as unsigned also works for the smallest number, whose bits stay the same and are
	// then read as 9223372036854775808.
	return "-" + num_uint64((int64_t)(0 - (uint64_t)p_number), p_base, p_capitalize_hex);
}

template <typename T>
static String shortest_text(T p_number) {
	if (const char *word = word_for(p_number)) {
		return word;
	}
	if (p_number == 0) {
		return std::signbit(p_number) ? "-0" : "0";
	}
	char made[32];
	// Without a precision, to_chars gives the fewest digits that read back as the same T. That is
	// why float has an instance of its own: widened to double, 0.1f would need many more.
	const std::string_view parts(
			made, std::to_chars(made, made + sizeof(made), p_number, std::chars_format::scientific).ptr - made);
	const size_t e = parts.find('e');
	int exponent = 0;
	// from_chars accepts a minus sign but no plus, so the plus is stepped over.
	std::from_chars(parts.data() + e + (parts[e + 1] == '+' ? 2 : 1), parts.data() + parts.size(), exponent);
	// Very large and very small numbers stay as they are: "1.5e+20".
	if (exponent < -4 || exponent >= std::numeric_limits<T>::digits10) {
		// digits10 is 15 for double and 6 for float, so 123456.0f is written out and a million as
		// float stays "1e+06".
		return text(parts);
	}
	std::string digits(parts.substr(0, e));
	const std::string sign(digits[0] == '-' ? "-" : "");
	std::erase_if(digits, [](char c) { return c == '-' || c == '.'; });
	if (exponent < 0) {
		// 1.5e-03 has the digits "15" and gets two zeros after the point: "0.0015".
		return text(std::string_view(sign + "0." + std::string(-exponent - 1, '0') + digits));
	}
	// The digits that belong before the point: 1.5e+02 is filled up to "150", while 1.2345e+02 is
	// cut into "123.45".
	const size_t whole = (size_t)exponent + 1;
	if (digits.size() <= whole) {
		return text(std::string_view(sign + digits + std::string(whole - digits.size(), '0')));
	}
	return text(std::string_view(sign + digits.substr(0, whole) + "." + digits.substr(whole)));
}

String engine::shortest(double p_number) { return shortest_text(p_number); }
String engine::shortest(float p_number) { return shortest_text(p_number); }

String String::num_scientific(double p_number) { return shortest_text(p_number); }

String String::humanize_size(int64_t p_size) {
	static constexpr const char *UNITS[] = {" B", " KiB", " MiB", " GiB", " TiB", " PiB", " EiB"};
	const uint64_t size = (uint64_t)p_size;
	uint64_t unit_size = 1;
	int unit = 0;
	// The comparison is strict, so 1024 stays "1024 B" and 1025 is the first size in KiB. Stopping
	// at the sixth unit keeps the product from overflowing.
	while (unit < 6 && size > unit_size * 1024) {
		unit_size *= 1024;
		unit++;
	}
	if (unit == 0) {
		return num_uint64(p_size) + UNITS[0];
	}
	const uint64_t whole = size / unit_size;
	// 1536 is 1.5 KiB and is shown as "1.50 KiB". `whole` reaches 1024 where the strict comparison
	// above stopped, and then no decimals are shown.
	const int decimals = whole < 100 ? 2 : whole < 1024 ? 1 : 0;
	return num((double)size / (double)unit_size).pad_decimals(decimals) + UNITS[unit];
}

namespace godot {
String itos(int64_t p_val) { return String::num_int64(p_val); }
String uitos(uint64_t p_val) { return String::num_uint64((int64_t)p_val); }
String rtos(double p_val) { return String::num(p_val); }
String rtoss(double p_val) { return String::num_scientific(p_val); }
} // namespace godot

String String::pad_decimals(int64_t p_digits) const {
	const int64_t point = find(".");
	if (p_digits <= 0) {
		return point < 0 ? *this : substr(0, point);
	}
	const int64_t decimals = point < 0 ? 0 : length() - point - 1;
	if (decimals >= p_digits) {
		// Decimals are cut, not rounded: "1.999" with two digits becomes "1.99".
		return substr(0, point + 1 + p_digits);
	}
	return (point < 0 ? *this + String(".") : *this) + String("0").repeat(p_digits - decimals);
}

String String::pad_zeros(int64_t p_digits) const {
	const int64_t point = find(".");
	const int64_t end = point < 0 ? length() : point;
	int64_t begin = 0;
	// Steps over a sign, so that the zeros land behind it: "-7.5" with three digits becomes
	// "-007.5".
	while (begin < end && !is_digit(ptr()[begin])) {
		begin++;
	}
	const int64_t missing = p_digits - (end - begin);
	return end == 0 || missing <= 0 ? *this : insert(begin, String("0").repeat(missing));
}

// Read.

/// Adds up digits; a number that doesn't fit stops at the largest or smallest one and is reported.
static int64_t add_up(const String &p_text, TextView p_digits, int p_base, bool p_negative) {
	uint64_t number = 0;
	// Below zero there is room for one more, since the smallest number is -9223372036854775808.
	const uint64_t most = (uint64_t)INT64_MAX + p_negative;
	for (const char32_t c : p_digits) {
		const uint64_t digit = engine::hex_value(c);
		// Asked before multiplying, so that nothing can wrap around. In base 10,
		// 922337203685477580 may still take a 7 but not an 8, unless the number is negative.
		// Callers must pass nothing but digits of the base, as they aren't checked here.
		if (number > (most - digit) / p_base) {
			ERR_PRINT("Cannot represent " + p_text + " as a 64-bit signed integer, since the value is " +
					(p_negative ? "too small." : "too large."));
			return p_negative ? INT64_MIN : INT64_MAX;
		}
		number = number * p_base + digit;
	}
	return (int64_t)(p_negative ? 0 - number : number);
}

/// Digits count wherever they stand before the first dot: "1xy3" is 13.
int64_t String::to_int() const {
	std::u32string digits;
	bool negative = false;
	for (const char32_t c : view(*this).substr(0, view(*this).find(U'.'))) {
		if (is_digit(c)) {
			// Leading zeros are dropped, which leaves `digits` empty, so a minus behind them still
			// counts: "0-5" is -5.
			if (c != '0' || !digits.empty()) {
				digits += c;
			}
		} else if (c == '-' && digits.empty()) {
			negative = !negative;
		}
	}
	return add_up(*this, digits, 10, negative);
}

static int64_t read_based(const String &p_text, char32_t p_mark, int p_base, const char *p_kind) {
	TextView rest = view(p_text);
	const bool negative = rest.starts_with(U'-');
	rest.remove_prefix(negative);
	// A prefix is skipped if it has the mark of this notation. In "0b1" the hexadecimal reader
	// finds no "x" and takes all three as digits, which makes 177.
	if (rest.size() > 1 && rest[0] == '0' && engine::to_lower(rest[1]) == p_mark) {
		rest.remove_prefix(2);
	}
	for (const char32_t c : rest) {
		const int digit = engine::hex_value(c);
		ERR_FAIL_COND_V_MSG(digit < 0 || digit >= p_base, 0,
				String("Invalid ") + p_kind + " notation character \"" + String::chr(c) + "\" in string \"" + p_text +
						"\".");
	}
	return add_up(p_text, rest, p_base, negative);
}

int64_t String::hex_to_int() const { return read_based(*this, 'x', 16, "hexadecimal"); }
int64_t String::bin_to_int() const { return read_based(*this, 'b', 2, "binary"); }

/// Reads the number at the front: sign, digits with a dot, exponent. What follows is left alone.
double String::to_float() const {
	TextView rest = view(*this);
	while (!rest.empty() && (rest[0] == ' ' || (rest[0] >= 9 && rest[0] <= 13))) {
		rest.remove_prefix(1);
	}
	// The number is copied in the form from_chars takes: plain bytes without a leading plus.
	std::string number;
	if (rest.starts_with(U'-')) {
		number = "-";
	}
	rest.remove_prefix(rest.starts_with(U'-') || rest.starts_with(U'+'));
	size_t at = 0;
	bool digits = false, point = false;
	for (; at < rest.size() && (is_digit(rest[at]) || (rest[at] == '.' && !point)); at++) {
		digits |= is_digit(rest[at]);
		point |= rest[at] == '.';
		number += (char)rest[at];
	}
	if (!digits) {
		return 0;
	}
	if (at < rest.size() && (rest[at] == 'e' || rest[at] == 'E')) {
		const bool signed_exponent = at + 1 < rest.size() && (rest[at + 1] == '-' || rest[at + 1] == '+');
		size_t first = at + 1 + signed_exponent;
		// An "e" without digits behind it isn't an exponent: "2em" reads as 2.
		if (first < rest.size() && is_digit(rest[first])) {
			number += signed_exponent && rest[at + 1] == '-' ? "e-" : "e";
			for (; first < rest.size() && is_digit(rest[first]); first++) {
				number += (char)rest[first];
			}
		}
	}
	double value = 0;
	const std::from_chars_result read = std::from_chars(number.data(), number.data() + number.size(), value);
	if (read.ec == std::errc::result_out_of_range) {
		const bool tiny = number.find("e-") != number.npos;
		value = tiny ? 0 : number[0] == '-' ? -INFINITY : INFINITY;
	}
	return value;
}

// Checked.

static TextView without_sign(const String &p_text) {
	TextView rest = view(p_text);
	// A lone sign is kept, so that the checks below turn it down instead of seeing an empty text.
	if (rest.size() > 1 && (rest[0] == '+' || rest[0] == '-')) {
		rest.remove_prefix(1);
	}
	return rest;
}

bool String::is_valid_int() const {
	const TextView rest = without_sign(*this);
	// The size isn't looked at: a number beyond 64 bits is valid here, and `to_int` stops at the
	// limit.
	return !rest.empty() && std::all_of(rest.begin(), rest.end(), is_digit);
}

bool String::is_valid_hex_number(bool p_with_prefix) const {
	TextView rest = without_sign(*this);
	if (p_with_prefix) {
		// The sign comes before the prefix, as in "-0x1F", and the "x" has to be a small letter.
		if (!rest.starts_with(U"0x")) {
			return false;
		}
		rest.remove_prefix(2);
	}
	return !rest.empty() && std::all_of(rest.begin(), rest.end(), [](char32_t c) { return engine::hex_value(c) >= 0; });
}

bool String::is_valid_float() const {
	bool digits = false, point = false, exponent = false, exponent_digits = false, exponent_sign = false;
	for (const char32_t c : without_sign(*this)) {
		if (is_digit(c)) {
			(exponent ? exponent_digits : digits) = true;
		} else if (digits && !exponent && (c == 'e' || c == 'E')) {
			exponent = true;
		} else if (!point && !exponent && c == '.') {
			point = true;
		} else if (exponent && !exponent_digits && !exponent_sign && (c == '-' || c == '+')) {
			exponent_sign = true;
		} else {
			return false;
		}
	}
	// Digits on one side of the point are enough: "5." and ".5" pass, "." doesn't.
	return digits;
}
