// Text: its buffer, its encodings, and the methods that compare, search, cut and put together.
//
// Nearly all methods work on views of the characters, so that nothing is copied before the result is made. Texts never
// hold a character 0: a reader stops there.
#include "core/text/letters.hpp"
#include "core/text/text_access.hpp"

#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>
#include <cstdlib>
#include <new>

using namespace godot;
using engine::TextAccess;
using engine::TextBuffer;
using engine::TextView;
using engine::view;

// Builds, compares, searches and edits texts of 32-bit characters, kept in counted heap buffers
// that several String objects can share. Most results start with TextAccess::blank, which hands
// out a buffer to fill; where the final length is not known beforehand, TextAccess::shorten cuts
// it afterwards. Before existing characters are written to, ptrw and append look at the handle
// count and move to a new buffer if others hold the old one. Blank and shorten give an empty text
// no buffer at all, so null pointers are normal there. The public methods are mostly thin: they
// pass views and a case flag to the static helpers beside them.
const char32_t String::NOTHING[1] = {0};

static constexpr char32_t REPLACEMENT = 0xFFFD;

// The buffer.

static TextBuffer *new_buffer(size_t p_length, size_t p_capacity) {
	// The extra character is room for the closing 0, which the capacity does not count. Header and
	// characters share one malloc block, so the header is built in place.
	void *memory = std::malloc(sizeof(TextBuffer) + (p_capacity + 1) * sizeof(char32_t));
	if (!memory) {
		throw std::bad_alloc();
	}
	TextBuffer *buffer = new (memory) TextBuffer{{1}, (uint32_t)p_length, (uint32_t)p_capacity};
	buffer->text()[p_length] = 0;
	return buffer;
}

// Ends the buffer by hand because it came from malloc and placement new; delete would not fit. The
// handle count is not looked at here, so the caller must have given up the last handle.
void String::release() {
	buffer->~TextBuffer();
	std::free(buffer);
}

// The characters are left unset apart from the closing 0, and the caller must fill in all of them
// or shorten the text. For length 0 no buffer is made and the pointer stays null, so callers must
// not write then.
String TextAccess::blank(size_t p_length, char32_t *&r_characters) {
	String made;
	r_characters = nullptr;
	if (p_length) {
		made.buffer = new_buffer(p_length, p_length);
		r_characters = made.buffer->text();
	}
	return made;
}

// Adds in place if this is the sole handle and the room suffices, otherwise moves to a larger
// buffer. The in-place copy also works for a view of this very text, since it writes behind the
// old end.
void TextAccess::append(String &r_text, TextView p_more) {
	if (p_more.empty()) {
		return;
	}
	const size_t before = r_text.length();
	const size_t after = before + p_more.size();
	TextBuffer *buffer = r_text.buffer;
	if (buffer && buffer->handles.load(std::memory_order_acquire) == 1 && buffer->capacity >= after) {
		std::copy(p_more.begin(), p_more.end(), buffer->text() + before);
		buffer->text()[after] = 0;
		buffer->length = (uint32_t)after;
		return;
	}
	// The text to add may be part of this one, so the old buffer lives until both are copied.
	TextBuffer *larger = new_buffer(after, after + before);
	// The new buffer has spare room equal to the old length: 10 characters plus 5 give length 15
	// and capacity 25, so the next 10 fit without another allocation. This keeps building a text
	// piece by piece from copying everything each time.
	std::copy_n(r_text.ptr(), before, larger->text());
	std::copy(p_more.begin(), p_more.end(), larger->text() + before);
	r_text.drop();
	r_text.buffer = larger;
}

// Writes straight into the buffer without checking for other handles, so it is meant for a text
// that was just made and is not yet shared. Length 0 lets the buffer go, and a length not below
// the present one changes nothing.
void TextAccess::shorten(String &r_text, size_t p_length) {
	if (!p_length) {
		r_text = String();
	} else if (p_length < (size_t)r_text.length()) {
		r_text.buffer->length = (uint32_t)p_length;
		r_text.buffer->text()[p_length] = 0;
	}
}

namespace engine {

// Widens each unit to one character without decoding. The cast to unsigned matters where char is
// signed: byte 0xE9 would otherwise become 0xFFFFFFE9 instead of 0xE9.
template <typename C>
static String from_units(std::basic_string_view<C> p_view) {
	char32_t *to;
	String made = TextAccess::blank(p_view.size(), to);
	for (const C unit : p_view) {
		*to++ = (std::make_unsigned_t<C>)unit;
	}
	return made;
}

String text(TextView p_view) {
	char32_t *to;
	String made = TextAccess::blank(p_view.size(), to);
	std::copy(p_view.begin(), p_view.end(), to);
	return made;
}

String text(std::string_view p_bytes) { return from_units(p_bytes); }

// Multiplies by 33 and adds each character, wrapping at 32 bits. The text "a" gives 5381 * 33 + 97
// = 177670, and an empty text gives 5381.
uint32_t text_hash(TextView p_view) {
	uint32_t hash = 5381;
	for (const char32_t c : p_view) {
		hash = hash * 33 + c;
	}
	return hash;
}

// Tests plain equality first, which spares the letter lookup for characters that already agree.
// Views of different lengths are unequal, as std::equal gets both ends.
bool same_letters(TextView p_a, TextView p_b) {
	return std::equal(p_a.begin(), p_a.end(), p_b.begin(), p_b.end(),
			[](char32_t a, char32_t b) { return a == b || to_lower(a) == to_lower(b); });
}

} // namespace engine

using engine::text;

// Encodings.

String::String(const char *p_from) {
	// Each byte becomes one character, so UTF-8 beyond ASCII has to go through String::utf8
	// instead. A null pointer gives an empty text.
	if (p_from) {
		*this = text(std::string_view(p_from));
	}
}
String::String(const wchar_t *p_from) {
	// The cast below reads wchar_t units as whole characters, which works only where both are 4
	// bytes wide. On a platform with 2-byte wchar_t this stops the build; wide_string relies on
	// the same condition.
	static_assert(sizeof(wchar_t) == sizeof(char32_t));
	if (p_from) {
		*this = text(TextView(reinterpret_cast<const char32_t *>(p_from)));
	}
}
String::String(const char16_t *p_from) : String(utf16(p_from)) {}
String::String(const char32_t *p_from) {
	if (p_from) {
		*this = text(TextView(p_from));
	}
}

/// Reads one character and moves on; a byte that fits nowhere gives the replacement character and is passed over.
static char32_t next_utf8(const uint8_t *&r_at, const uint8_t *p_end, bool &r_broken) {
	// The first byte tells how many more belong to the character, and the mask keeps its payload
	// bits. For E2 82 AC, more is 2 and the mask 0x0F, so the value grows from 0x2 to 0x82 to
	// 0x20AC.
	const uint8_t first = *r_at++;
	if (first < 0x80) {
		return first;
	}
	const int more = first >= 0xF0 && first < 0xF8 ? 3
			: first >= 0xE0 && first < 0xF0		   ? 2
			: first >= 0xC0 && first < 0xE0		   ? 1
												   : 0;
	// Checked before the loop so that a character cut off by the end of the input is not read past
	// that end.
	bool whole = more && p_end - r_at >= more;
	char32_t character = first & (0x3F >> more);
	for (int i = 0; i < more && whole; i++) {
		whole = (r_at[i] & 0xC0) == 0x80;
		character = character << 6 | (r_at[i] & 0x3F);
	}
	// The smallest value that needs each number of further bytes. It rejects overlong forms: C0 80
	// decodes to 0, which is below 0x80, and so cannot bring a 0 into the text.
	static constexpr char32_t SMALLEST[4] = {0, 0x80, 0x800, 0x10000};
	const bool surrogate = character >= 0xD800 && character < 0xE000;
	if (!whole || character < SMALLEST[more] || character > 0x10FFFF || surrogate) {
		// The position has moved by one byte only, so reading resumes at the very next byte and a
		// good character after a broken start is kept.
		r_broken = true;
		return REPLACEMENT;
	}
	r_at += more;
	return character;
}

String String::utf8(const char *p_from, int64_t p_len) {
	if (!p_from) {
		return String();
	}
	// Stops at the first 0 byte even when a length is given, so p_len is an upper limit. A
	// negative length means the input must end in 0.
	const size_t length = p_len < 0 ? std::strlen(p_from) : strnlen(p_from, (size_t)p_len);
	const uint8_t *at = reinterpret_cast<const uint8_t *>(p_from);
	const uint8_t *end = at + length;
	if (length >= 3 && at[0] == 0xEF && at[1] == 0xBB && at[2] == 0xBF) {
		at += 3; // A byte order mark is no part of the text.
	}
	char32_t *to;
	// Each character uses up at least one byte, so a buffer with one place per byte is large
	// enough for the result. It is cut to the number really written afterwards.
	String made = TextAccess::blank(end - at, to);
	char32_t *const start = to;
	bool broken = false;
	while (at < end) {
		*to++ = next_utf8(at, end, broken);
	}
	TextAccess::shorten(made, to - start);
	if (broken) {
		ERR_PRINT("Unicode parsing error: this is not valid UTF-8, some characters were replaced.");
	}
	return made;
}

String String::utf16(const char16_t *p_from, int64_t p_len) {
	String made;
	if (!p_from) {
		return made;
	}
	const auto is_high = [](char32_t c) { return (c & 0xFFFFFC00) == 0xD800; };
	const auto is_low = [](char32_t c) { return (c & 0xFFFFFC00) == 0xDC00; };
	// A negative length reads up to the closing 0. Looking one unit ahead is fine then, because
	// that 0 is not a low surrogate and ends the loop on the next round.
	for (int64_t i = 0; (p_len < 0 || i < p_len) && p_from[i]; i++) {
		const char32_t unit = p_from[i];
		if (i == 0 && unit == 0xFEFF) {
			continue;
		}
		if (is_high(unit) && (p_len < 0 || i + 1 < p_len) && is_low(p_from[i + 1])) {
			// Joins a pair and skips its second half through the increment. D83D DE00 gives
			// 0x10000 + (0x3D << 10) + 0x200 = 0x1F600. A surrogate without its partner becomes
			// the replacement character below.
			made += char32_t(0x10000 + ((unit - 0xD800) << 10) + (p_from[++i] - 0xDC00));
		} else {
			made += is_high(unit) || is_low(unit) ? REPLACEMENT : unit;
		}
	}
	return made;
}

CharString String::utf8() const {
	CharString bytes;
	// The text's length is a lower bound for the bytes needed; characters from 0x80 on take two to
	// four, and the buffer then grows as it must.
	bytes.text.reserve(length());
	for (const char32_t c : view(*this)) {
		if (c < 0x80) {
			bytes.text += (char)c;
		} else if (c < 0x800) {
			bytes.text += {(char)(0xC0 | c >> 6), (char)(0x80 | (c & 0x3F))};
		} else if (c < 0x10000) {
			bytes.text += {(char)(0xE0 | c >> 12), (char)(0x80 | (c >> 6 & 0x3F)), (char)(0x80 | (c & 0x3F))};
		} else if (c < 0x110000) {
			bytes.text += {(char)(0xF0 | c >> 18), (char)(0x80 | (c >> 12 & 0x3F)), (char)(0x80 | (c >> 6 & 0x3F)),
					(char)(0x80 | (c & 0x3F))};
		} else {
			bytes.text += "\xEF\xBF\xBD";
		}
	}
	return bytes;
}

// Puts one space in place of each character beyond ASCII, so the result has as many bytes as the
// text has characters and positions still agree.
CharString String::ascii() const {
	CharString bytes;
	for (const char32_t c : view(*this)) {
		bytes.text += c < 0x80 ? (char)c : ' ';
	}
	return bytes;
}

Char16String String::utf16() const {
	Char16String units;
	for (const char32_t c : view(*this)) {
		if (c < 0x10000) {
			units.text += (char16_t)c;
		} else {
			// The lower half needs no subtraction, since 0x10000 leaves the low ten bits
			// untouched. 0x1F600 gives D800 + 0x3D = D83D and DC00 + 0x200 = DE00.
			units.text += {(char16_t)(0xD800 + ((c - 0x10000) >> 10)), (char16_t)(0xDC00 + (c & 0x3FF))};
		}
	}
	return units;
}

Char32String String::utf32() const { return Char32String(ptr()); }
CharWideString String::wide_string() const { return CharWideString(reinterpret_cast<const wchar_t *>(ptr())); }

// Characters.

const char32_t &String::operator[](int64_t p_index) const {
	// The index may equal the length here, which reads the closing 0. The writing version below
	// refuses that place, because the closing 0 must stay.
	const bool inside = p_index >= 0 && p_index <= length();
	CRASH_COND(!inside);
	return ptr()[p_index];
}

char32_t &String::operator[](int64_t p_index) {
	const bool inside = p_index >= 0 && p_index < length();
	CRASH_COND(!inside);
	return ptrw()[p_index];
}

// Gives this text a buffer of its own before anyone writes, so other handles keep their
// characters. The pointer is null for a text without a buffer, and it should not be kept across
// changes to the text, which may replace the buffer.
char32_t *String::ptrw() {
	if (buffer && buffer->handles.load(std::memory_order_acquire) > 1) {
		*this = text(view(*this));
	}
	return buffer ? buffer->text() : nullptr;
}

// Unlike operator[], which crashes on a bad index, this reports an error and gives 0.
int64_t String::unicode_at(int64_t p_at) const {
	ERR_FAIL_INDEX_V(p_at, length(), 0);
	return ptr()[p_at];
}

// Character 0 gives an empty text, since a text cannot hold it. Negative numbers and those above
// 0x10FFFF give the replacement character.
String String::chr(int64_t p_char) {
	if (p_char == 0) {
		return String();
	}
	const char32_t character = p_char > 0 && p_char <= 0x10FFFF ? (char32_t)p_char : REPLACEMENT;
	return text(TextView(&character, 1));
}

// Comparisons.

bool String::operator==(const String &p_other) const {
	// Comparing the buffers first settles copies of one text at once, and also two texts without a
	// buffer.
	return buffer == p_other.buffer || view(*this) == view(p_other);
}
bool String::operator==(const StringName &p_other) const { return view(*this) == view(p_other); }
// Compares byte by byte without building a String, reading each byte as one character. A null
// pointer equals the empty text. The closing 0 is met before reading too far, and the last check
// makes "ab" differ from "abc".
bool String::operator==(const char *p_str) const {
	const char32_t *mine = ptr();
	const int64_t count = length();
	for (int64_t i = 0; i < count; i++) {
		if (!p_str || !p_str[i] || mine[i] != (uint8_t)p_str[i]) {
			return false;
		}
	}
	return !p_str || !p_str[count];
}
bool String::operator<(const String &p_other) const { return view(*this) < view(p_other); }

namespace {

int order(char32_t p_a, char32_t p_b) { return p_a < p_b ? -1 : p_a > p_b; }

/// The next character of a text, or 0 behind its end.
char32_t front(TextView p_view) { return p_view.empty() ? 0 : p_view.front(); }

// With case ignored, letters are compared in their upper form, which also places the signs between
// the two alphabets: "_" (95) comes after "B" (66). If one text begins the other, the shorter
// comes first.
int compare(TextView p_a, TextView p_b, bool p_case) {
	for (size_t i = 0; i < p_a.size() && i < p_b.size(); i++) {
		const int found = p_case ? order(p_a[i], p_b[i]) : order(engine::to_upper(p_a[i]), engine::to_upper(p_b[i]));
		if (found) {
			return found;
		}
	}
	return p_a.size() < p_b.size() ? -1 : p_a.size() > p_b.size();
}

/// Cuts the number off the front of a text, without its leading zeros.
TextView take_number(TextView &r_text) {
	size_t end = 0;
	while (end < r_text.size() && engine::is_digit(r_text[end])) {
		end++;
	}
	TextView number = r_text.substr(0, end);
	r_text.remove_prefix(end);
	// The search finds nothing in a number made of zeros alone, so the minimum limits the cut to
	// its size. "007" becomes "7" and "000" becomes empty, which compares as the smallest number.
	number.remove_prefix(std::min(number.find_first_not_of(U'0'), number.size()));
	return number;
}

/// Numbers inside the texts compare as numbers: "a2" comes before "a10".
int compare_naturally(TextView p_a, TextView p_b, bool p_case) {
	while (!p_a.empty()) {
		if (p_b.empty()) {
			return 1;
		}
		const bool number = engine::is_digit(p_a.front());
		// Where just one side has a digit, that side comes first, whatever the other character is.
		if (number != engine::is_digit(p_b.front())) {
			return number ? -1 : 1;
		}
		int found;
		if (number) {
			const TextView a = take_number(p_a);
			const TextView b = take_number(p_b);
			// Without leading zeros, the number with more digits is the larger one, and equal
			// lengths can be compared digit by digit. No value is computed, so numbers of any
			// length work. "a01" and "a1" come out equal.
			found = a.size() != b.size() ? (a.size() < b.size() ? -1 : 1) : compare(a, b, true);
		} else {
			found = compare(p_a.substr(0, 1), p_b.substr(0, 1), p_case);
			p_a.remove_prefix(1);
			p_b.remove_prefix(1);
		}
		if (found) {
			return found;
		}
	}
	return p_b.empty() ? 0 : -1;
}

/// As file lists are sorted: a leading underscore comes before everything but a dot.
int compare_files(TextView p_a, TextView p_b, bool p_case) {
	while (!p_a.empty() && !p_b.empty() && (front(p_a) == '_' || front(p_b) == '_')) {
		// Underscores on both sides are taken off in pairs. Once only one side has one, the answer
		// is settled: ".x" comes before "_x", and "_x" before "x".
		if (front(p_a) != '_') {
			return front(p_a) == '.' ? -1 : 1;
		}
		if (front(p_b) != '_') {
			return front(p_b) == '.' ? 1 : -1;
		}
		p_a.remove_prefix(1);
		p_b.remove_prefix(1);
	}
	return compare_naturally(p_a, p_b, p_case);
}

} // namespace

int64_t String::casecmp_to(const String &p_to) const { return compare(view(*this), view(p_to), true); }
int64_t String::nocasecmp_to(const String &p_to) const { return compare(view(*this), view(p_to), false); }
int64_t String::naturalcasecmp_to(const String &p_to) const { return compare_naturally(view(*this), view(p_to), true); }
int64_t String::naturalnocasecmp_to(const String &p_to) const {
	return compare_naturally(view(*this), view(p_to), false);
}
int64_t String::filecasecmp_to(const String &p_to) const { return compare_files(view(*this), view(p_to), true); }
int64_t String::filenocasecmp_to(const String &p_to) const { return compare_files(view(*this), view(p_to), false); }

// Searches.

static int64_t found_at(size_t p_place) { return p_place == TextView::npos ? -1 : (int64_t)p_place; }

int64_t String::find(const String &p_what, int64_t p_from) const {
	// A text view would find an empty text at any place inside, so that case is answered here with
	// -1. As a result contains("") is false, while begins_with("") is true.
	if (p_from < 0 || p_what.is_empty()) {
		return -1;
	}
	return found_at(view(*this).find(view(p_what), (size_t)p_from));
}

int64_t String::findn(const String &p_what, int64_t p_from) const {
	if (p_from < 0 || p_what.is_empty()) {
		return -1;
	}
	// Negative if the text sought is longer than this one, and then the loop does not run.
	const int64_t last = length() - p_what.length();
	for (int64_t i = p_from; i <= last; i++) {
		if (engine::same_letters(view(*this).substr(i, p_what.length()), view(p_what))) {
			return i;
		}
	}
	return -1;
}

int64_t String::rfind(const String &p_what, int64_t p_from) const {
	if (p_what.is_empty() || p_what.length() > length()) {
		return -1;
	}
	// The place is the highest at which a match may start, not where it must end. A negative one
	// searches from the end.
	return found_at(view(*this).rfind(view(p_what), p_from < 0 ? TextView::npos : (size_t)p_from));
}

int64_t String::rfindn(const String &p_what, int64_t p_from) const {
	const int64_t last = length() - p_what.length();
	if (p_what.is_empty()) {
		return -1;
	}
	for (int64_t i = p_from < 0 ? last : std::min(p_from, last); i >= 0; i--) {
		if (engine::same_letters(view(*this).substr(i, p_what.length()), view(p_what))) {
			return i;
		}
	}
	return -1;
}

static int64_t count_of(const String &p_text, const String &p_what, int64_t p_from, int64_t p_to, bool p_case) {
	if (p_what.is_empty() || p_from < 0 || p_to < 0) {
		return 0;
	}
	// An end of 0 means up to the end of the text, for which substr takes -1. Cutting first means
	// a match has to lie wholly inside the range.
	const String part = p_text.substr(p_from, p_to == 0 ? -1 : p_to - p_from);
	int64_t times = 0;
	// Goes on behind each match, so matches do not overlap: "aa" is found twice in "aaaa", at 0
	// and 2. An empty text to count was turned away above, as it would not move the search on.
	for (int64_t at = 0; (at = p_case ? part.find(p_what, at) : part.findn(p_what, at)) >= 0; at += p_what.length()) {
		times++;
	}
	return times;
}

int64_t String::count(const String &p_what, int64_t p_from, int64_t p_to) const {
	return count_of(*this, p_what, p_from, p_to, true);
}
int64_t String::countn(const String &p_what, int64_t p_from, int64_t p_to) const {
	return count_of(*this, p_what, p_from, p_to, false);
}

bool String::contains(const String &p_what) const { return find(p_what) >= 0; }
bool String::containsn(const String &p_what) const { return findn(p_what) >= 0; }
bool String::begins_with(const String &p_text) const { return view(*this).starts_with(view(p_text)); }
bool String::ends_with(const String &p_text) const { return view(*this).ends_with(view(p_text)); }

/// `*` stands for any text, `?` for any character but a dot. After a miss it goes back to the last star only, which is
/// enough and keeps the time in bounds.
static bool matches(TextView p_text, TextView p_pattern, bool p_case) {
	// An empty text matches no pattern here, not even a lone star.
	if (p_text.empty() || p_pattern.empty()) {
		return false;
	}
	size_t at = 0, in_pattern = 0, after_star = TextView::npos, retry = 0;
	while (at < p_text.size()) {
		// Behind the pattern's end the wanted character is 0, which matches nothing, so leftover
		// text falls back to the last star or fails.
		const char32_t want = in_pattern < p_pattern.size() ? p_pattern[in_pattern] : 0;
		if (want == '*') {
			after_star = ++in_pattern;
			retry = at;
		} else if (want &&
				((want == '?' && p_text[at] != '.') || want == p_text[at] ||
						(!p_case && engine::to_upper(want) == engine::to_upper(p_text[at])))) {
			in_pattern++;
			at++;
		} else if (after_star != TextView::npos) {
			// Lets the star take one more character and tries the rest again. For "abcbd" and
			// "a*bd", the first "b" fits but "c" is not "d"; the retry moves to "c", then to the
			// second "b", from where the rest fits.
			in_pattern = after_star;
			at = ++retry;
		} else {
			return false;
		}
	}
	// The text is used up, so what is left of the pattern must be stars, which can stand for
	// nothing.
	return p_pattern.find_first_not_of(U'*', in_pattern) == TextView::npos;
}

bool String::match(const String &p_expr) const { return matches(view(*this), view(p_expr), true); }
bool String::matchn(const String &p_expr) const { return matches(view(*this), view(p_expr), false); }

// Takes each wanted character at its first chance, which is enough, since an earlier place leaves
// more text for the rest. An empty part is found in any text.
static bool all_found_in_order(TextView p_part, TextView p_whole, bool p_case) {
	for (const char32_t c : p_whole) {
		if (p_part.empty()) {
			break;
		}
		if (c == p_part.front() || (!p_case && engine::to_lower(c) == engine::to_lower(p_part.front()))) {
			p_part.remove_prefix(1);
		}
	}
	return p_part.empty();
}

bool String::is_subsequence_of(const String &p_text) const {
	return all_found_in_order(view(*this), view(p_text), true);
}
bool String::is_subsequence_ofn(const String &p_text) const {
	return all_found_in_order(view(*this), view(p_text), false);
}

double String::similarity(const String &p_text) const {
	if (*this == p_text) {
		return 1;
	}
	if (length() < 2 || p_text.length() < 2) {
		return 0;
	}
	int shared = 0;
	for (int64_t i = 0; i + 1 < length(); i++) {
		// Looks up each pair of neighbouring characters in the other text. "night" and "nacht"
		// share just "ht", which gives 2 * 1 / (5 + 5 - 2) = 0.25.
		shared += view(p_text).find(view(*this).substr(i, 2)) != TextView::npos;
	}
	return (2.0f * (float)shared) / (float)(length() + p_text.length() - 2);
}

int64_t String::hash() const { return engine::text_hash(view(*this)); }

// Pieces.

String String::substr(int64_t p_from, int64_t p_len) const {
	const int64_t rest = length() - p_from;
	// Only -1 stands for the rest of the text; other negative lengths give an empty text, and too
	// large ones are cut to what is there.
	const int64_t count = p_len == -1 ? rest : std::min(p_len, rest);
	if (p_from < 0 || count <= 0) {
		return String();
	}
	// If the count is the full length, the start must be 0, and the text itself is handed back
	// without copying its characters.
	return count == length() ? *this : text(view(*this).substr(p_from, count));
}

String String::left(int64_t p_length) const {
	// A negative length leaves off that many characters at the far end: left(-2) of "hello" is
	// "hel", and right(-2) is "llo".
	const int64_t count = p_length < 0 ? length() + p_length : p_length;
	return count <= 0 ? String() : substr(0, count);
}

String String::right(int64_t p_length) const {
	const int64_t count = std::min(p_length < 0 ? length() + p_length : p_length, length());
	return count <= 0 ? String() : substr(length() - count);
}

/// Piece number `p_slice` between the delimiters. Without any delimiter the whole text answers for every number.
String String::get_slice(const String &p_delimiter, int64_t p_slice) const {
	if (is_empty() || p_delimiter.is_empty() || p_slice < 0) {
		return String();
	}
	int64_t from = 0;
	int64_t end = find(p_delimiter);
	if (end < 0) {
		return *this;
	}
	// Each round steps over one delimiter. In "a,b", piece 1 starts at 2 and has no delimiter
	// behind it, so it runs to the end; asking for piece 2 finds that missing delimiter and gives
	// an empty text.
	for (; p_slice > 0; p_slice--) {
		if (end < 0) {
			return String();
		}
		from = end + p_delimiter.length();
		end = find(p_delimiter, from);
	}
	return end < 0 ? substr(from) : substr(from, end - from);
}

String String::get_slicec(int64_t p_delimiter, int64_t p_slice) const {
	if (p_slice < 0) {
		return String();
	}
	const String delimiter = chr(p_delimiter);
	// The count is checked first, so unlike get_slice this gives an empty text when the delimiter
	// does not occur and a piece above 0 is asked for.
	return p_slice >= get_slice_count(delimiter) ? String() : get_slice(delimiter, p_slice);
}

int64_t String::get_slice_count(const String &p_delimiter) const {
	return is_empty() || p_delimiter.is_empty() ? 0 : count(p_delimiter) + 1;
}

/// Cuts characters off both ends as long as the test holds for them.
template <typename F>
static String stripped(const String &p_text, bool p_left, bool p_right, F &&p_test) {
	// The left side goes first and the right side stops where it ended, so a text made up of such
	// characters alone comes out empty.
	int64_t from = 0;
	int64_t end = p_text.length();
	while (p_left && from < end && p_test(p_text.ptr()[from])) {
		from++;
	}
	while (p_right && end > from && p_test(p_text.ptr()[end - 1])) {
		end--;
	}
	return p_text.substr(from, end - from);
}

String String::strip_edges(bool p_left, bool p_right) const {
	return stripped(*this, p_left, p_right, [](char32_t c) { return c <= 32; });
}
String String::lstrip(const String &p_chars) const {
	return stripped(*this, true, false, [&](char32_t c) { return view(p_chars).find(c) != TextView::npos; });
}
String String::rstrip(const String &p_chars) const {
	return stripped(*this, false, true, [&](char32_t c) { return view(p_chars).find(c) != TextView::npos; });
}
String String::trim_prefix(const String &p_prefix) const {
	return begins_with(p_prefix) ? substr(p_prefix.length()) : *this;
}
String String::trim_suffix(const String &p_suffix) const {
	return ends_with(p_suffix) ? substr(0, length() - p_suffix.length()) : *this;
}

/// Keeps the characters for which the test holds.
template <typename F>
static String only(const String &p_text, F &&p_test) {
	// Reserves room for the case that everything is kept, then cuts the result to what was
	// written.
	char32_t *to;
	String made = TextAccess::blank(p_text.length(), to);
	char32_t *const start = to;
	for (const char32_t c : view(p_text)) {
		if (p_test(c)) {
			*to++ = c;
		}
	}
	TextAccess::shorten(made, to - start);
	return made;
}

String String::strip_escapes() const {
	return only(*this, [](char32_t c) { return c >= 32; });
}
String String::remove_char(int64_t p_what) const {
	return only(*this, [&](char32_t c) { return c != (char32_t)p_what; });
}
String String::remove_chars(const String &p_chars) const {
	return only(*this, [&](char32_t c) { return view(p_chars).find(c) == TextView::npos; });
}

// Changes.

template <typename F>
static String each(const String &p_text, F &&p_change) {
	// Turns one character into exactly one, so the result has the length of the source and a
	// change of case cannot make a text longer.
	char32_t *to;
	String made = TextAccess::blank(p_text.length(), to);
	for (const char32_t c : view(p_text)) {
		*to++ = p_change(c);
	}
	return made;
}

String String::to_upper() const {
	return each(*this, [](char32_t c) { return engine::to_upper(c); });
}
String String::to_lower() const {
	return each(*this, [](char32_t c) { return engine::to_lower(c); });
}

String String::replace_char(int64_t p_key, int64_t p_with) const {
	// A 0 inside the text would end it early for readers that stop there, so the text is returned
	// unchanged with an error.
	ERR_FAIL_COND_V_MSG(p_with == 0, *this, "`with` must not be the NUL character.");
	return each(*this, [&](char32_t c) { return c == (char32_t)p_key ? (char32_t)p_with : c; });
}
String String::replace_chars(const String &p_keys, int64_t p_with) const {
	ERR_FAIL_COND_V_MSG(p_with == 0, *this, "`with` must not be the NUL character.");
	return each(*this, [&](char32_t c) { return view(p_keys).find(c) != TextView::npos ? (char32_t)p_with : c; });
}

static String replaced(const String &p_text, const String &p_what, const String &p_with, bool p_case) {
	int64_t from = 0;
	int64_t place = p_case ? p_text.find(p_what) : p_text.findn(p_what);
	// Returns the same text if there is nothing to replace. An empty text to replace ends here
	// too, because both searches answer -1 for it.
	if (place < 0) {
		return p_text;
	}
	String made;
	while (place >= 0) {
		TextAccess::append(made, view(p_text).substr(from, place - from));
		made += p_with;
		// The search goes on in the source behind the match, not in the result, so inserted text
		// is not searched again. Replacing "a" with "aa" therefore comes to an end.
		from = place + p_what.length();
		place = p_case ? p_text.find(p_what, from) : p_text.findn(p_what, from);
	}
	TextAccess::append(made, view(p_text).substr(from));
	return made;
}

String String::replace(const String &p_what, const String &p_forwhat) const {
	return replaced(*this, p_what, p_forwhat, true);
}
String String::replacen(const String &p_what, const String &p_forwhat) const {
	return replaced(*this, p_what, p_forwhat, false);
}

String String::repeat(int64_t p_count) const {
	ERR_FAIL_COND_V_MSG(p_count < 0, String(), "Parameter count should be a positive number.");
	if (p_count == 0 || is_empty()) {
		return String();
	}
	// Divides instead of multiplying, so the check itself cannot overflow; the empty text returned
	// above, so the divisor is not 0. With 3 characters, up to 715827882 repeats pass.
	ERR_FAIL_COND_V_MSG(p_count > INT32_MAX / length(), String(), "The repeated text would be too long.");
	char32_t *to;
	String made = TextAccess::blank(length() * p_count, to);
	for (; p_count > 0; p_count--) {
		to = std::copy_n(ptr(), length(), to);
	}
	return made;
}

// Turns round single characters, so a combining mark ends up before the letter it followed.
String String::reverse() const {
	char32_t *to;
	String made = TextAccess::blank(length(), to);
	std::reverse_copy(ptr(), ptr() + length(), to);
	return made;
}

String String::insert(int64_t p_position, const String &p_what) const {
	// A negative place has to stop here, because substr would take the length -1 as the whole
	// text. A place behind the end simply appends.
	if (p_position < 0 || p_what.is_empty()) {
		return *this;
	}
	return substr(0, p_position) + p_what + substr(p_position);
}

String String::erase(int64_t p_position, int64_t p_chars) const {
	ERR_FAIL_COND_V_MSG(p_position < 0, String(), "The position to erase from is negative.");
	ERR_FAIL_COND_V_MSG(p_chars < 0, String(), "The number of characters to erase is negative.");
	// Joins what lies before and behind the gap: erase(1, 2) on "hello" gives "h" + "lo". Places
	// behind the end are cut by substr, so nothing is removed there.
	return substr(0, p_position) + substr(p_position + p_chars);
}

String String::lpad(int64_t p_min_length, const String &p_character) const {
	return p_min_length > length() ? p_character.repeat(p_min_length - length()) + *this : *this;
}
String String::rpad(int64_t p_min_length, const String &p_character) const {
	return p_min_length > length() ? *this + p_character.repeat(p_min_length - length()) : *this;
}

static String joined(TextView p_a, TextView p_b) {
	char32_t *to;
	String made = TextAccess::blank(p_a.size() + p_b.size(), to);
	std::copy(p_b.begin(), p_b.end(), std::copy(p_a.begin(), p_a.end(), to));
	return made;
}

String String::operator+(const String &p_other) const {
	if (p_other.is_empty()) {
		return *this;
	}
	return is_empty() ? p_other : joined(view(*this), view(p_other));
}
String String::operator+(const StringName &p_other) const { return joined(view(*this), view(p_other)); }
String String::operator+(const char *p_str) { return *this + String(p_str); }
String String::operator+(char32_t p_char) { return joined(view(*this), TextView(&p_char, p_char ? 1 : 0)); }

String &String::operator+=(const String &p_other) {
	if (is_empty()) {
		// An empty text takes the other one as a whole. Should they share a buffer from then on,
		// the next append sees the second handle and copies before writing.
		return *this = p_other;
	}
	TextAccess::append(*this, view(p_other));
	return *this;
}
String &String::operator+=(const char *p_str) { return *this += String(p_str); }
String &String::operator+=(char32_t p_char) {
	// Character 0 is passed as an empty view and adds nothing, which keeps it out of the text.
	TextAccess::append(*this, TextView(&p_char, p_char ? 1 : 0));
	return *this;
}

String String::indent(const String &p_prefix) const {
	String made;
	for (size_t from = 0; from < (size_t)length();) {
		// The limit is applied before adding 1: with no break left, find gives the largest size_t,
		// and adding 1 to that would wrap to 0 and start over. In "a\nb" the lines end at 2 and 3.
		const size_t end = std::min(view(*this).find(U'\n', from), (size_t)length() - 1) + 1;
		const TextView line = view(*this).substr(from, end - from);
		// Each line still includes its break, so a line that is just a break gets no prefix, while
		// one holding spaces does.
		if (line != U"\n") {
			made += p_prefix;
		}
		TextAccess::append(made, line);
		from = end;
	}
	return made;
}

/// Takes the first written line's indentation off every line, as far as each has it.
String String::dedent() const {
	String made;
	TextView margin;
	bool has_margin = false;
	for (size_t from = 0; from < (size_t)length();) {
		const size_t end = std::min(view(*this).find(U'\n', from), (size_t)length());
		TextView line = view(*this).substr(from, end - from);
		size_t first = 0;
		while (first < line.size() && line[first] <= 32) {
			first++;
		}
		// Lines with nothing but blanks do not set the margin, and their blanks are dropped; just
		// the line break is kept.
		if (first < line.size()) {
			if (!has_margin) {
				margin = line.substr(0, first);
				has_margin = true;
			}
			size_t shared = 0;
			// Compares the blanks one by one, so a tab does not count as a space. With a margin of
			// two tabs, a line with one tab loses that one, and a line with three keeps the third.
			while (shared < first && shared < margin.size() && line[shared] == margin[shared]) {
				shared++;
			}
			TextAccess::append(made, line.substr(shared));
		}
		// Adds a break only where the source had one, so a last line without a break stays that
		// way.
		if (end < (size_t)length()) {
			made += U'\n';
		}
		from = end + 1;
	}
	return made;
}
