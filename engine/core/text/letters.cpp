// Letters outside ASCII. The system's Unicode tables answer, whatever locale the process runs in.
#include "core/text/letters.hpp"

#include <clocale>
#include <cwctype>
#include <locale.h>

namespace engine {

// Answers letter and case questions for characters beyond ASCII through one C.UTF-8 locale, made
// at the first call and never freed, and builds godot's character tests on the engine's own.
static locale_t unicode() {
	static const locale_t all_letters = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
	return all_letters;
}

// If the locale can't be made, nothing beyond ASCII counts as a letter, and the case changes below
// return the character as it came.
bool is_letter_beyond_ascii(char32_t p_char) { return unicode() && iswalnum_l(p_char, unicode()); }
char32_t upper_beyond_ascii(char32_t p_char) { return unicode() ? towupper_l(p_char, unicode()) : p_char; }
char32_t lower_beyond_ascii(char32_t p_char) { return unicode() ? towlower_l(p_char, unicode()) : p_char; }

} // namespace engine

namespace godot {

bool is_unicode_upper_case(char32_t p_char) { return engine::is_upper(p_char); }
bool is_unicode_lower_case(char32_t p_char) { return engine::is_lower(p_char); }
bool is_unicode_letter(char32_t p_char) { return is_unicode_identifier_start(p_char) && p_char != '_'; }
bool is_unicode_identifier_start(char32_t p_char) { return engine::is_word(p_char) && !is_digit(p_char); }
bool is_unicode_identifier_continue(char32_t p_char) { return engine::is_word(p_char); }

} // namespace godot
