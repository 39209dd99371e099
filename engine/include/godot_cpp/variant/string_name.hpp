// A name: text kept once for the whole process, so that equal names are one pointer.
#pragma once

#include <godot_cpp/variant/string.hpp>

#include <functional>

namespace engine {
/// Never freed, so a name may be copied freely and kept anywhere.
struct NameEntry {
	// Links entries into a singly linked chain. A link cannot go stale, since no entry is freed.
	NameEntry *next;
	// Kept beside the text so that hash() is one read, not a walk over the characters. It is
	// widened from 32 unsigned bits, so the int64_t that hash() returns is not negative.
	uint32_t hash;
	// The one copy that equal names read through their pointers. Changing it after names exist
	// would change all of them at once and leave the stored hash wrong.
	godot::String text;
};
} // namespace engine

namespace godot {

// Holds one pointer to a shared NameEntry, or null for the empty name. Building a name from text
// has to find or make its entry; copying, comparing and hashing names afterwards touch only the
// pointer or the stored hash. Questions about the characters go through text() to the String in
// the entry, and the methods that change text return a new String and leave the name alone. Code
// that compares often should keep the StringName instead of building it each time.
class StringName {
	// Null stands for the empty name, and is_empty(), length() and hash() depend on that. A
	// constructor given empty text must leave it null, or the result would compare unequal to a
	// default name.
	const engine::NameEntry *entry = nullptr;
	friend struct engine::TextAccess;

	// Returns a reference, so for an empty name it needs a String that outlives the call. The
	// forwarding methods below call it without testing entry first, so null has to be handled
	// inside it.
	const String &text() const;

public:
	// Gives the address of the entry field, not of the entry, so the caller gets a pointer to a
	// pointer. The cast drops the const that a const method puts on the field, which would
	// otherwise not convert to void *. Writing through the result changes which entry this name
	// refers to.
	void *_native_ptr() const { return const_cast<const engine::NameEntry **>(&entry); }

	StringName() = default;
	// Copies the pointer alone. There is no count to raise here and none to lower at destruction,
	// as entries outlive the names.
	StringName(const StringName &p_from) = default;
	// Not explicit, so a String passed where a StringName is wanted becomes a name unasked, at the
	// cost of finding its entry.
	StringName(const String &p_from);
	StringName(const char *p_from, bool p_static = false);
	// The wide forms become a String first and then use the constructor above, so the same
	// characters reach the same entry whichever width they came in.
	StringName(const wchar_t *p_from) : StringName(String(p_from)) {}
	StringName(const char16_t *p_from) : StringName(String(p_from)) {}
	StringName(const char32_t *p_from) : StringName(String(p_from)) {}
	StringName &operator=(const StringName &p_other) = default;

	// Orders by the characters, as a sorted list shown to people needs; operator< below orders by
	// address.
	int64_t casecmp_to(const String &p_to) const { return text().casecmp_to(p_to); }
	int64_t nocasecmp_to(const String &p_to) const { return text().nocasecmp_to(p_to); }
	int64_t naturalcasecmp_to(const String &p_to) const { return text().naturalcasecmp_to(p_to); }
	int64_t naturalnocasecmp_to(const String &p_to) const { return text().naturalnocasecmp_to(p_to); }
	int64_t filecasecmp_to(const String &p_to) const { return text().filecasecmp_to(p_to); }
	int64_t filenocasecmp_to(const String &p_to) const { return text().filenocasecmp_to(p_to); }
	// Tests entry itself and so answers 0 for an empty name without going through text().
	int64_t length() const { return entry ? entry->text.length() : 0; }
	String substr(int64_t p_from, int64_t p_len = -1) const { return text().substr(p_from, p_len); }
	String get_slice(const String &p_delimiter, int64_t p_slice) const {
		return text().get_slice(p_delimiter, p_slice);
	}
	String get_slicec(int64_t p_delimiter, int64_t p_slice) const { return text().get_slicec(p_delimiter, p_slice); }
	int64_t get_slice_count(const String &p_delimiter) const { return text().get_slice_count(p_delimiter); }
	int64_t find(const String &p_what, int64_t p_from = 0) const { return text().find(p_what, p_from); }
	int64_t findn(const String &p_what, int64_t p_from = 0) const { return text().findn(p_what, p_from); }
	// The defaults are passed on explicitly, so those written here win over the ones in String.
	// Keep the two the same, or one call would act differently on a name and on its text.
	int64_t count(const String &p_what, int64_t p_from = 0, int64_t p_to = 0) const {
		return text().count(p_what, p_from, p_to);
	}
	int64_t countn(const String &p_what, int64_t p_from = 0, int64_t p_to = 0) const {
		return text().countn(p_what, p_from, p_to);
	}
	int64_t rfind(const String &p_what, int64_t p_from = -1) const { return text().rfind(p_what, p_from); }
	int64_t rfindn(const String &p_what, int64_t p_from = -1) const { return text().rfindn(p_what, p_from); }
	bool match(const String &p_expr) const { return text().match(p_expr); }
	bool matchn(const String &p_expr) const { return text().matchn(p_expr); }
	bool begins_with(const String &p_text) const { return text().begins_with(p_text); }
	bool ends_with(const String &p_text) const { return text().ends_with(p_text); }
	bool is_subsequence_of(const String &p_text) const { return text().is_subsequence_of(p_text); }
	bool is_subsequence_ofn(const String &p_text) const { return text().is_subsequence_ofn(p_text); }
	// Has no body here, unlike its neighbours: calling a function that returns a packed array by
	// value needs that type to be complete.
	PackedStringArray bigrams() const;
	double similarity(const String &p_text) const { return text().similarity(p_text); }
	String format(const Variant &p_values, const String &p_placeholder = "{_}") const {
		return text().format(p_values, p_placeholder);
	}
	String replace(const String &p_what, const String &p_forwhat) const { return text().replace(p_what, p_forwhat); }
	String replacen(const String &p_what, const String &p_forwhat) const { return text().replacen(p_what, p_forwhat); }
	String replace_char(int64_t p_key, int64_t p_with) const { return text().replace_char(p_key, p_with); }
	String replace_chars(const String &p_keys, int64_t p_with) const { return text().replace_chars(p_keys, p_with); }
	String remove_char(int64_t p_what) const { return text().remove_char(p_what); }
	String remove_chars(const String &p_chars) const { return text().remove_chars(p_chars); }
	String repeat(int64_t p_count) const { return text().repeat(p_count); }
	String reverse() const { return text().reverse(); }
	String insert(int64_t p_position, const String &p_what) const { return text().insert(p_position, p_what); }
	String erase(int64_t p_position, int64_t p_chars = 1) const { return text().erase(p_position, p_chars); }
	String capitalize() const { return text().capitalize(); }
	String to_camel_case() const { return text().to_camel_case(); }
	String to_pascal_case() const { return text().to_pascal_case(); }
	String to_snake_case() const { return text().to_snake_case(); }
	String to_kebab_case() const { return text().to_kebab_case(); }
	PackedStringArray split(
			const String &p_delimiter = String(), bool p_allow_empty = true, int64_t p_maxsplit = 0) const;
	PackedStringArray rsplit(
			const String &p_delimiter = String(), bool p_allow_empty = true, int64_t p_maxsplit = 0) const;
	PackedFloat64Array split_floats(const String &p_delimiter, bool p_allow_empty = true) const;
	String join(const PackedStringArray &p_parts) const { return text().join(p_parts); }
	String to_upper() const { return text().to_upper(); }
	String to_lower() const { return text().to_lower(); }
	String left(int64_t p_length) const { return text().left(p_length); }
	String right(int64_t p_length) const { return text().right(p_length); }
	String strip_edges(bool p_left = true, bool p_right = true) const { return text().strip_edges(p_left, p_right); }
	String strip_escapes() const { return text().strip_escapes(); }
	String lstrip(const String &p_chars) const { return text().lstrip(p_chars); }
	String rstrip(const String &p_chars) const { return text().rstrip(p_chars); }
	String get_extension() const { return text().get_extension(); }
	String get_basename() const { return text().get_basename(); }
	String path_join(const String &p_path) const { return text().path_join(p_path); }
	int64_t unicode_at(int64_t p_at) const { return text().unicode_at(p_at); }
	String indent(const String &p_prefix) const { return text().indent(p_prefix); }
	String dedent() const { return text().dedent(); }
	String md5_text() const { return text().md5_text(); }
	String sha1_text() const { return text().sha1_text(); }
	String sha256_text() const { return text().sha256_text(); }
	PackedByteArray md5_buffer() const;
	PackedByteArray sha1_buffer() const;
	PackedByteArray sha256_buffer() const;
	// No entry means no characters, so one pointer test is enough.
	bool is_empty() const { return !entry; }
	bool contains(const String &p_what) const { return text().contains(p_what); }
	bool containsn(const String &p_what) const { return text().containsn(p_what); }
	bool is_absolute_path() const { return text().is_absolute_path(); }
	bool is_relative_path() const { return text().is_relative_path(); }
	String simplify_path() const { return text().simplify_path(); }
	String get_base_dir() const { return text().get_base_dir(); }
	String get_file() const { return text().get_file(); }
	String xml_escape(bool p_escape_quotes = false) const { return text().xml_escape(p_escape_quotes); }
	String xml_unescape() const { return text().xml_unescape(); }
	String uri_encode() const { return text().uri_encode(); }
	String uri_decode() const { return text().uri_decode(); }
	String uri_file_decode() const { return text().uri_file_decode(); }
	String c_escape() const { return text().c_escape(); }
	String c_unescape() const { return text().c_unescape(); }
	String json_escape() const { return text().json_escape(); }
	String validate_node_name() const { return text().validate_node_name(); }
	String validate_filename() const { return text().validate_filename(); }
	bool is_valid_ascii_identifier() const { return text().is_valid_ascii_identifier(); }
	bool is_valid_unicode_identifier() const { return text().is_valid_unicode_identifier(); }
	bool is_valid_identifier() const { return text().is_valid_identifier(); }
	bool is_valid_int() const { return text().is_valid_int(); }
	bool is_valid_float() const { return text().is_valid_float(); }
	bool is_valid_hex_number(bool p_with_prefix = false) const { return text().is_valid_hex_number(p_with_prefix); }
	bool is_valid_html_color() const { return text().is_valid_html_color(); }
	bool is_valid_ip_address() const { return text().is_valid_ip_address(); }
	bool is_valid_filename() const { return text().is_valid_filename(); }
	int64_t to_int() const { return text().to_int(); }
	double to_float() const { return text().to_float(); }
	int64_t hex_to_int() const { return text().hex_to_int(); }
	int64_t bin_to_int() const { return text().bin_to_int(); }
	String lpad(int64_t p_min_length, const String &p_character = " ") const {
		return text().lpad(p_min_length, p_character);
	}
	String rpad(int64_t p_min_length, const String &p_character = " ") const {
		return text().rpad(p_min_length, p_character);
	}
	String pad_decimals(int64_t p_digits) const { return text().pad_decimals(p_digits); }
	String pad_zeros(int64_t p_digits) const { return text().pad_zeros(p_digits); }
	String trim_prefix(const String &p_prefix) const { return text().trim_prefix(p_prefix); }
	String trim_suffix(const String &p_suffix) const { return text().trim_suffix(p_suffix); }
	PackedByteArray to_ascii_buffer() const;
	PackedByteArray to_utf8_buffer() const;
	PackedByteArray to_utf16_buffer() const;
	PackedByteArray to_utf32_buffer() const;
	PackedByteArray to_wchar_buffer() const;
	PackedByteArray hex_decode() const;
	// An empty name has no entry to read, so it answers the fixed 5381. Equal names share an entry
	// and therefore a hash.
	int64_t hash() const { return entry ? entry->hash : 5381; }

	// Compares characters, so the cost can grow with the text. For repeated tests against the same
	// text, make a StringName once and use the overload that takes one.
	bool operator==(const String &p_other) const { return text() == p_other; }
	bool operator!=(const String &p_other) const { return !(*this == p_other); }
	// One entry for each text makes equal pointers mean equal names, and no characters are read.
	// Two empty names match because both pointers are null.
	bool operator==(const StringName &p_other) const { return entry == p_other.entry; }
	bool operator!=(const StringName &p_other) const { return entry != p_other.entry; }
	/// A quick order that holds while the process lives, not the alphabet's.
	bool operator<(const StringName &p_other) const { return std::less<>()(entry, p_other.entry); }
	// Built from operator< by swapping the sides and negating, so the four comparisons agree. That
	// operator uses std::less because the built-in < on pointers to separate objects promises no
	// consistent order.
	bool operator<=(const StringName &p_other) const { return !(p_other < *this); }
	bool operator>(const StringName &p_other) const { return p_other < *this; }
	bool operator>=(const StringName &p_other) const { return !(*this < p_other); }

	String operator+(const String &p_other) const { return text() + p_other; }
	String operator+(const StringName &p_other) const { return text() + p_other.text(); }
	String operator%(const Variant &p_other) const { return text() % p_other; }
};

// A member operator needs the name on its left, so a literal there needs this free function.
// "pos_" + name runs as String("pos_") + name.
inline String operator+(const char *p_chr, const StringName &p_name) { return String(p_chr) + p_name; }

// Both classes must stay exactly one pointer wide, the shape that _native_ptr() hands out. A
// second field or a virtual method in StringName would stop the build here.
static_assert(sizeof(String) == sizeof(void *) && sizeof(StringName) == sizeof(void *));

} // namespace godot
