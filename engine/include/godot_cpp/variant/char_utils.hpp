// What a character is. A module's own functions need other names than these.
#pragma once

namespace godot {

// Sorts characters into classes by code point. The constexpr tests are plain range checks that
// build on one another: identifier characters rest on letters and digits, and punctuation on
// identifier characters. The ASCII tests answer false for letters such as 'é', for which there are
// the is_unicode_ functions.
constexpr bool is_digit(char32_t p_char) { return p_char >= '0' && p_char <= '9'; }
constexpr bool is_binary_digit(char32_t p_char) { return p_char == '0' || p_char == '1'; }
constexpr bool is_hex_digit(char32_t p_char) {
	return is_digit(p_char) || (p_char >= 'a' && p_char <= 'f') || (p_char >= 'A' && p_char <= 'F');
}

constexpr bool is_ascii_upper_case(char32_t p_char) { return p_char >= 'A' && p_char <= 'Z'; }
constexpr bool is_ascii_lower_case(char32_t p_char) { return p_char >= 'a' && p_char <= 'z'; }
constexpr bool is_ascii_alphabet_char(char32_t p_char) {
	return is_ascii_upper_case(p_char) || is_ascii_lower_case(p_char);
}
constexpr bool is_ascii_alphanumeric_char(char32_t p_char) {
	return is_ascii_alphabet_char(p_char) || is_digit(p_char);
}
// Digits pass as well, so this holds for places inside an identifier and doesn't tell whether one
// may start here.
constexpr bool is_ascii_identifier_char(char32_t p_char) { return is_ascii_alphanumeric_char(p_char) || p_char == '_'; }

bool is_unicode_upper_case(char32_t p_char);
bool is_unicode_lower_case(char32_t p_char);
bool is_unicode_letter(char32_t p_char);
bool is_unicode_identifier_start(char32_t p_char);
bool is_unicode_identifier_continue(char32_t p_char);

constexpr bool is_underscore(char32_t p_char) { return p_char == '_'; }
// Tab and the line breaks from 10 to 13 count as control here and as whitespace below, so the
// classes overlap.
constexpr bool is_control(char32_t p_char) { return p_char < 32 || (p_char >= 127 && p_char < 160); }
constexpr bool is_linebreak(char32_t p_char) {
	// The range from '\n' to '\r' is 10 to 13, so vertical tab and form feed count as line breaks
	// too.
	return (p_char >= '\n' && p_char <= '\r') || p_char == 0x85 || p_char == 0x2028 || p_char == 0x2029;
}
constexpr bool is_whitespace(char32_t p_char) {
	// The range ends at 0x200a, so the zero-width space 0x200b isn't whitespace here.
	return p_char == ' ' || p_char == 0xa0 || p_char == 0x1680 || (p_char >= 0x2000 && p_char <= 0x200a) ||
			p_char == 0x202f || p_char == 0x205f || p_char == 0x3000 || p_char == '\t' || is_linebreak(p_char);
}
/// What ASCII has beside words, space and control.
constexpr bool is_punct(char32_t p_char) { return p_char > ' ' && p_char < 127 && !is_ascii_identifier_char(p_char); }
/// Where one word ends and the next begins.
constexpr bool is_symbol(char32_t p_char) { return p_char == ' ' || p_char == '\t' || is_punct(p_char); }

} // namespace godot
