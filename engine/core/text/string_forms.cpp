// Text in a certain form: names in another case, paths, escaped text, and the checks of such forms.
#include "core/text/digest.hpp"
#include "core/text/letters.hpp"
#include "core/text/text_access.hpp"

#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>
#include <initializer_list>
#include <vector>

using namespace godot;
using engine::is_digit;
using engine::is_lower;
using engine::is_upper;
using engine::text;
using engine::TextAccess;
using engine::TextView;
using engine::view;

// Names in another case.

/// "Texture3DFolder" becomes "texture_3d_folder": a new word starts at a capital, at a number and behind one.
static String words_apart(const String &p_name) {
	const TextView name = view(p_name);
	std::u32string made;
	for (size_t i = 0; i < name.size(); i++) {
		const char32_t now = name[i];
		const char32_t before = i ? name[i - 1] : 0;
		const bool lower_follows = i + 1 < name.size() && is_lower(name[i + 1]);
		// A capital opens a word behind a small letter, or as the last of a run of capitals or
		// digits when a small letter follows. In "Texture3DFolder" the 3 splits off behind "e", D
		// stays with it because F follows, and F splits because "o" follows. A small letter behind
		// a digit splits only if another comes after it, so "3d" stays whole while "2nd" becomes
		// "2_nd".
		const bool new_word = is_upper(now)
				? is_lower(before) || ((is_upper(before) || is_digit(before)) && lower_follows)
				: is_lower(now) ? is_digit(before) && lower_follows
								: is_digit(now) && (is_upper(before) || is_lower(before));
		if (i && new_word) {
			made += U'_';
		}
		made += engine::to_lower(now);
	}
	return text(TextView(made));
}

// Splits the name into words, then raises the first letter of each: "move_local_x" becomes "Move
// Local X".
String String::capitalize() const {
	std::u32string made;
	bool start = true;
	const String words = words_apart(*this).replace_char('_', ' ').strip_edges();
	for (const char32_t c : view(words)) {
		if (c != ' ') {
			made += start ? engine::to_upper(c) : c;
		} else if (!start) {
			// A blank is kept only behind a character that is none, so a run of blanks shrinks to
			// one.
			made += c;
		}
		start = c == ' ';
	}
	return text(TextView(made));
}

String String::to_pascal_case() const { return capitalize().remove_char(' '); }
// Takes "MoveLocalX" from the pascal form and lowers its first character. The check keeps made[0]
// from being used on an empty text.
String String::to_camel_case() const {
	String made = to_pascal_case();
	if (!made.is_empty()) {
		made[0] = engine::to_lower(made[0]);
	}
	return made;
}
// Unlike capitalize(), this does not shorten runs: two blanks become two underscores.
String String::to_snake_case() const { return words_apart(*this).replace_char(' ', '_').strip_edges(); }
String String::to_kebab_case() const { return to_snake_case().replace_char('_', '-'); }

// Paths.

static constexpr TextView SLASHES = U"/\\";

/// The place of the last slash of either kind, or -1.
static int64_t last_slash(const String &p_path) {
	const size_t place = view(p_path).find_last_of(SLASHES);
	return place == TextView::npos ? -1 : (int64_t)place;
}
static bool is_network_path(const String &p_path) { return p_path.begins_with("//") || p_path.begins_with("\\\\"); }

/// The dot before a file's extension, or -1. A dot in a folder's name is none.
static int64_t extension_dot(const String &p_path) {
	const int64_t dot = p_path.rfind(".");
	// In "a.b/c" the dot at 1 lies before the slash at 3, so the file has no extension. With
	// neither dot nor slash both places are -1, and -1 comes back.
	return dot < last_slash(p_path) ? -1 : dot;
}

String String::get_extension() const {
	const int64_t dot = extension_dot(*this);
	return dot < 0 ? String() : substr(dot + 1);
}
String String::get_basename() const {
	const int64_t dot = extension_dot(*this);
	return dot < 0 ? *this : substr(0, dot);
}
// Without a slash the place is -1, so the cut starts at 0 and the whole text is the file.
String String::get_file() const { return substr(last_slash(*this) + 1); }

String String::get_base_dir() const {
	// What a path begins with stays, even when nothing else is left: "res://", "C:/", "/", "//server/".
	int64_t root = 0;
	if (const int64_t scheme = find("://"); scheme >= 0) {
		root = scheme + 3;
	} else if (const int64_t drive = std::max(find(":/"), find(":\\")); drive >= 0) {
		root = drive + 2;
	} else if (is_network_path(*this)) {
		const size_t server = view(*this).find_first_of(SLASHES, 2);
		const size_t share = server == TextView::npos ? server : view(*this).find_first_of(SLASHES, server + 1);
		// For "//server/share/file" the slashes behind server and share are at 8 and 14, so root
		// is 15 and "//server/share/" stays.
		root = share == TextView::npos ? 1 : (int64_t)share + 1;
	} else if (begins_with("/")) {
		root = 1;
	}
	return substr(0, std::max(root, last_slash(*this)));
}

// An empty base returns the other path unchanged, since a slash put in front would make a relative
// path absolute. Otherwise one is added only if neither side brings its own.
String String::path_join(const String &p_path) const {
	if (is_empty()) {
		return p_path;
	}
	return ends_with("/") || p_path.begins_with("/") ? *this + p_path : *this + String("/") + p_path;
}

bool String::is_absolute_path() const {
	return begins_with("/") || begins_with("\\") || contains(":/") || contains(":\\");
}
bool String::is_relative_path() const { return !is_absolute_path(); }

/// The part at the front of a path that simplifying leaves alone.
static int64_t drive_length(const String &p_path) {
	const TextView path = view(p_path);
	const int64_t scheme = p_path.find("://");
	const auto plain = [](char32_t c) { return engine::is_ascii_alphabet_char(c) || is_digit(c); };
	if (scheme > 0 && std::all_of(path.begin(), path.begin() + scheme, plain)) {
		return scheme + 3;
	}
	// This must come before the test for a single slash: with a length of 1 the second slash would
	// be lost, as simplify_path() drops empty folders.
	if (is_network_path(p_path)) {
		return 2;
	}
	if (path.find_first_of(SLASHES) == 0) {
		return 1;
	}
	const size_t drive = path.find(U':');
	// A drive's colon stands directly before the first slash: in "C:/a" they are at 1 and 2, which
	// gives 3.
	return drive != path.npos && drive + 1 == path.find_first_of(SLASHES) ? (int64_t)drive + 2 : 0;
}

String String::simplify_path() const {
	const int64_t drive = drive_length(*this);
	// These are views into this string's own characters, so the result is built in a separate
	// string.
	std::vector<TextView> folders;
	TextView rest = view(*this).substr(drive);
	while (!rest.empty()) {
		const size_t end = std::min(rest.find_first_of(SLASHES), rest.size());
		const TextView folder = rest.substr(0, end);
		// The last folder has no slash behind it, so the step is held to what is left.
		rest.remove_prefix(std::min(end + 1, rest.size()));
		if (folder.empty() || folder == U".") {
			continue;
		}
		if (folder != U"..") {
			folders.push_back(folder);
		} else if (!folders.empty() && folders.back() != U"..") {
			// A ".." takes back the folder before it, but never another "..". With nothing to take
			// back it is kept in a relative path and dropped in an absolute one: "a/../../b"
			// becomes "../b", and "/../a" becomes "/a".
			folders.pop_back();
		} else if (!is_absolute_path()) {
			folders.push_back(folder);
		}
	}
	String made = substr(0, drive);
	for (size_t i = 0; i < folders.size(); i++) {
		if (i) {
			made += U'/';
		}
		TextAccess::append(made, folders[i]);
	}
	return made;
}

// Escaped text.

namespace {

struct Escape {
	char32_t character;
	const char *written;
};

// Goes over the source once, so backslashes or ampersands that it writes are not escaped again.
// The stretch from "from" up to the current character is still to be copied. A character may stand
// in the table only once: a second hit would find "from" already past i, and i - from would wrap
// around.
String escaped(const String &p_text, std::initializer_list<Escape> p_escapes) {
	String made;
	size_t from = 0;
	const TextView source = view(p_text);
	for (size_t i = 0; i < source.size(); i++) {
		for (const Escape &escape : p_escapes) {
			if (escape.character == source[i]) {
				TextAccess::append(made, source.substr(from, i - from));
				made += escape.written;
				from = i + 1;
			}
		}
	}
	// A hit at place 0 already sets "from" to 1, so 0 means that nothing was replaced.
	if (from == 0) {
		return p_text;
	}
	TextAccess::append(made, source.substr(from));
	return made;
}

} // namespace

String String::c_escape() const {
	return escaped(*this,
			{{'\\', "\\\\"}, {'\a', "\\a"}, {'\b', "\\b"}, {'\f', "\\f"}, {'\n', "\\n"}, {'\r', "\\r"}, {'\t', "\\t"},
					{'\v', "\\v"}, {'\'', "\\'"}, {'"', "\\\""}});
}
String String::json_escape() const {
	return escaped(*this,
			{{'\\', "\\\\"}, {'\b', "\\b"}, {'\f', "\\f"}, {'\n', "\\n"}, {'\r', "\\r"}, {'\t', "\\t"}, {'\v', "\\v"},
					{'"', "\\\""}});
}
String engine::escape_quotes(const String &p_text) { return escaped(p_text, {{'\\', "\\\\"}, {'"', "\\\""}}); }

String String::c_unescape() const {
	// The two texts run in parallel and must keep the same order and length: "n" is at 3 in
	// LETTERS, and the line feed is at 3 in MEANT.
	static constexpr TextView LETTERS = U"abfnrtv'\"\\?";
	static constexpr TextView MEANT = U"\a\b\f\n\r\t\v'\"\\?";
	std::u32string made;
	const TextView source = view(*this);
	for (size_t i = 0; i < source.size(); i++) {
		// A backslash at the end or before an unlisted letter is no escape and is copied as it is.
		const size_t known = source[i] == '\\' && i + 1 < source.size() ? LETTERS.find(source[i + 1]) : TextView::npos;
		made += known == TextView::npos ? source[i] : MEANT[known];
		// Skipping the letter keeps the second of two backslashes from starting an escape of its
		// own.
		i += known != TextView::npos;
	}
	return text(TextView(made));
}

String String::xml_escape(bool p_escape_quotes) const {
	if (p_escape_quotes) {
		return escaped(*this, {{'&', "&amp;"}, {'<', "&lt;"}, {'>', "&gt;"}, {'\'', "&apos;"}, {'"', "&quot;"}});
	}
	return escaped(*this, {{'&', "&amp;"}, {'<', "&lt;"}, {'>', "&gt;"}});
}

/// The character that an entity such as "lt" or "#x41" stands for, or 0.
static char32_t entity(TextView p_name) {
	static constexpr std::pair<TextView, char32_t> NAMED[] = {
			{U"amp", '&'}, {U"lt", '<'}, {U"gt", '>'}, {U"quot", '"'}, {U"apos", '\''}};
	for (const auto &[name, character] : NAMED) {
		if (name == p_name) {
			return character;
		}
	}
	// The limit of nine characters leaves at most eight digits, far from overflowing the number.
	if (!p_name.starts_with(U'#') || p_name.size() < 2 || p_name.size() > 9) {
		return 0;
	}
	const bool hex = p_name[1] == 'x';
	const String digits = text(p_name.substr(hex ? 2 : 1));
	const int64_t number = hex && digits.is_valid_hex_number() ? digits.hex_to_int()
			: digits.is_valid_int()							   ? digits.to_int()
															   : 0;
	// 0 already means "no entity", and 0x10FFFF is the last Unicode code point.
	return number > 0 && number <= 0x10FFFF ? (char32_t)number : 0;
}

String String::xml_unescape() const {
	String made;
	TextView rest = view(*this);
	while (!rest.empty()) {
		const size_t start = std::min(rest.find(U'&'), rest.size());
		TextAccess::append(made, rest.substr(0, start));
		rest.remove_prefix(start);
		const size_t end = rest.find(U';');
		// The rest begins with the ampersand here, so the name lies between it and the semicolon.
		const char32_t meant = end == TextView::npos ? 0 : entity(rest.substr(1, end - 1));
		if (meant) {
			made += meant;
			rest.remove_prefix(end + 1);
		} else if (!rest.empty()) {
			// Only the ampersand is passed over, so the text behind it is searched again: in "a &
			// b &lt; c" the first one stays and "&lt;" is still found. Decoded characters are not
			// looked at again, so "&amp;lt;" becomes "&lt;".
			made += rest.front();
			rest.remove_prefix(1);
		}
	}
	return made;
}

String String::uri_encode() const {
	static constexpr char HEX[] = "0123456789ABCDEF";
	std::string made;
	const CharString bytes = utf8();
	for (const char byte : std::string_view(bytes.get_data())) {
		// Going through uint8_t keeps bytes above 127 from turning negative, so c >> 4 stays
		// within HEX. "é" is the bytes C3 A9 and becomes "%C3%A9".
		const char32_t c = (uint8_t)byte;
		if (engine::is_ascii_alphabet_char(c) || is_digit(c) || c == '-' || c == '_' || c == '~' || c == '.') {
			made += byte;
		} else {
			made += {'%', HEX[c >> 4], HEX[c & 15]};
		}
	}
	return text(std::string_view(made));
}

// Collects bytes and reads them as UTF-8 only at the end, because one character may be spread over
// several percent codes.
static String percent_decoded(const String &p_text, bool p_plus_is_blank) {
	const CharString bytes = p_text.utf8();
	const std::string_view source(bytes.get_data());
	std::string made;
	for (size_t i = 0; i < source.size(); i++) {
		// Both digits must exist, so a cut-off "%4" at the end stays as written.
		const int high = source[i] == '%' && i + 2 < source.size() ? engine::hex_value((uint8_t)source[i + 1]) : -1;
		const int low = high < 0 ? -1 : engine::hex_value((uint8_t)source[i + 2]);
		if (low >= 0) {
			// "%41" gives 4 * 16 + 1 = 65, the letter A. A plus written as "%2B" stays a plus even
			// when p_plus_is_blank is set.
			made += (char)(high * 16 + low);
			i += 2;
		} else {
			made += p_plus_is_blank && source[i] == '+' ? ' ' : source[i];
		}
	}
	return String::utf8(made.c_str(), (int64_t)made.size());
}

String String::uri_decode() const { return percent_decoded(*this, true); }
String String::uri_file_decode() const { return percent_decoded(*this, false); }

// Names that must hold to rules.

static constexpr const char *NOT_IN_NODE_NAMES = ".:@/\"%";
static constexpr const char *NOT_IN_FILE_NAMES = ":/\\?*\"|%<>";

String String::validate_node_name() const { return replace_chars(NOT_IN_NODE_NAMES, '_'); }
String String::validate_filename() const { return replace_chars(NOT_IN_FILE_NAMES, '_'); }
// A name is valid when neither trimming its edges nor validate_filename() would change it.
bool String::is_valid_filename() const { return !is_empty() && strip_edges() == *this && validate_filename() == *this; }

bool String::is_valid_ascii_identifier() const {
	// The bound of 128 is what sets this apart from the Unicode check.
	const auto plain = [](char32_t c) { return c < 128 && engine::is_word(c); };
	return !is_empty() && !is_digit(ptr()[0]) && std::all_of(ptr(), ptr() + length(), plain);
}
bool String::is_valid_unicode_identifier() const {
	return !is_empty() && !is_digit(ptr()[0]) && std::all_of(ptr(), ptr() + length(), engine::is_word);
}
bool String::is_valid_identifier() const { return is_valid_ascii_identifier(); }

bool String::is_valid_html_color() const {
	const String digits = trim_prefix("#");
	const int64_t count = digits.length();
	// The counts are for RGB and RGBA with one or two digits per channel.
	return (count == 3 || count == 4 || count == 6 || count == 8) &&
			std::all_of(digits.ptr(), digits.ptr() + count, [](char32_t c) { return engine::hex_value(c) >= 0; });
}

static bool is_ip4(const String &p_text) {
	if (p_text.get_slice_count(".") != 4) {
		return false;
	}
	for (int i = 0; i < 4; i++) {
		const String part = p_text.get_slice(".", i);
		// The first character must be a digit, which rules out a sign.
		if (part.length() > 3 || !part.is_valid_int() || !is_digit(part[0]) || part.to_int() > 255) {
			return false;
		}
	}
	return true;
}

bool String::is_valid_ip_address() const {
	if (!contains(":")) {
		return is_ip4(*this);
	}
	const int64_t parts = get_slice_count(":");
	for (int64_t i = 0; i < parts; i++) {
		const String part = get_slice(":", i);
		const bool group = part.length() <= 4 && (part.is_empty() || part.is_valid_hex_number());
		if (!group && !(i == parts - 1 && is_ip4(part))) {
			return false;
		}
	}
	// Fewer than eight parts need a "::" to stand for the rest: "::1" splits into two empty parts
	// and "1".
	return parts <= 8 && (parts == 8 || contains("::"));
}

// Digests.

static String digest_text(const engine::Digest &p_digest) {
	static constexpr char HEX[] = "0123456789abcdef";
	std::string made;
	for (const uint8_t byte : p_digest) {
		// Each byte gives two digits, so 10 is written as "0a" and the length stays fixed.
		made += {HEX[byte >> 4], HEX[byte & 15]};
	}
	return text(std::string_view(made));
}

// The buffer from utf8() lives until the whole expression ends, so the pointer holds while the
// digest is made.
String String::md5_text() const { return digest_text(engine::md5(utf8().get_data())); }
String String::sha1_text() const { return digest_text(engine::sha1(utf8().get_data())); }
String String::sha256_text() const { return digest_text(engine::sha256(utf8().get_data())); }
