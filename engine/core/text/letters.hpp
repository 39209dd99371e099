// What a character is: its upper and lower case, whether it is a digit, a letter, part of a word.
#pragma once

#include <godot_cpp/variant/char_utils.hpp>

namespace engine {

using godot::is_ascii_alphabet_char;
using godot::is_ascii_lower_case;
using godot::is_ascii_upper_case;
using godot::is_digit;

bool is_letter_beyond_ascii(char32_t p_char);
char32_t upper_beyond_ascii(char32_t p_char);
char32_t lower_beyond_ascii(char32_t p_char);

inline char32_t to_upper(char32_t p_char) {
	if (p_char < 128) {
		return is_ascii_lower_case(p_char) ? p_char - 32 : p_char;
	}
	return upper_beyond_ascii(p_char);
}
inline char32_t to_lower(char32_t p_char) {
	if (p_char < 128) {
		return is_ascii_upper_case(p_char) ? p_char + 32 : p_char;
	}
	return lower_beyond_ascii(p_char);
}
inline bool is_upper(char32_t p_char) {
	return p_char < 128 ? is_ascii_upper_case(p_char) : lower_beyond_ascii(p_char) != p_char;
}
inline bool is_lower(char32_t p_char) {
	return p_char < 128 ? is_ascii_lower_case(p_char) : upper_beyond_ascii(p_char) != p_char;
}
/// A letter, a digit or an underscore: what identifiers are made of.
inline bool is_word(char32_t p_char) {
	return p_char < 128 ? godot::is_ascii_identifier_char(p_char) : is_letter_beyond_ascii(p_char);
}
/// The value of a hexadecimal digit, or -1.
inline int hex_value(char32_t p_char) {
	if (is_digit(p_char)) {
		return (int)(p_char - '0');
	}
	const char32_t c = p_char | 32;
	return c >= 'a' && c <= 'f' ? (int)(c - 'a') + 10 : -1;
}

} // namespace engine
