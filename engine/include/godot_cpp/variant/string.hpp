// Text: a shared UTF-32 buffer that is copied when one of its owners writes to it.
#pragma once

#include <godot_cpp/variant/char_string.hpp>
#include <godot_cpp/variant/char_utils.hpp>

#include <atomic>
#include <cstdint>
#include <utility>

namespace engine {
// Stores text as one memory block, a small header with the UTF-32 characters right behind it.
// Copying a String only raises the count in the header, and the last handle to let go calls
// release(). A String without a buffer is the empty text. Other encodings come in through
// constructors and the static utf8 and utf16, and go out as the CharString types. Text changes in
// place only through assignment, +=, ptrw() and the writable operator[]; the searching and
// converting methods are const and return their results.
struct TextAccess;

/// What all copies of a text share. The characters follow it in memory, with a zero behind the last.
struct TextBuffer {
	std::atomic<uint32_t> handles;
	// Leaves out the closing zero, as String::length() returns this number unchanged.
	uint32_t length;
	uint32_t capacity;

	// this + 1 is the first byte behind the header. A TextBuffer therefore has to sit at the start
	// of a larger allocation, with room for the characters and the zero; one made by plain new or
	// on the stack would have nothing there to point to.
	char32_t *text() { return reinterpret_cast<char32_t *>(this + 1); }
};
} // namespace engine

namespace godot {

// Declarations are enough here, since a function may be declared with incomplete argument and
// result types. Code that calls one of these functions needs the full class.
class NodePath;
class PackedByteArray;
class PackedFloat64Array;
class PackedStringArray;
class StringName;
class Variant;

class String {
	engine::TextBuffer *buffer = nullptr;
	friend struct engine::TextAccess;

	static const char32_t NOTHING[1];
	void release();
	void drop() {
		// The count from before the subtraction is 1 for the last owner. The acquire and release
		// order makes what other owners did with the buffer visible before release() runs. As the
		// pointer isn't cleared, nothing may use it after drop().
		if (buffer && buffer->handles.fetch_sub(1, std::memory_order_acq_rel) == 1) {
			release();
		}
	}

public:
	// Gives the address of the field and not the buffer, so it is valid and not null for an empty
	// text as well.
	void *_native_ptr() const { return const_cast<engine::TextBuffer **>(&buffer); }

	String() {}
	String(const String &p_from) : buffer(p_from.buffer) {
		if (buffer) {
			// Relaxed order is enough: p_from holds the buffer already, so the count can't fall to
			// zero meanwhile.
			buffer->handles.fetch_add(1, std::memory_order_relaxed);
		}
	}
	// The source is left as an empty text that can be used again, and the count stays the same.
	String(String &&p_other) noexcept : buffer(p_other.buffer) { p_other.buffer = nullptr; }
	String(const StringName &p_from);
	String(const NodePath &p_from);
	/// Reads one character from each byte; `String::utf8` reads UTF-8.
	String(const char *p_from);
	// The width of wchar_t depends on the platform: 16 bits on Windows, 32 on Linux and macOS.
	String(const wchar_t *p_from);
	String(const char16_t *p_from);
	String(const char32_t *p_from);
	~String() { drop(); }

	int64_t casecmp_to(const String &p_to) const;
	int64_t nocasecmp_to(const String &p_to) const;
	int64_t naturalcasecmp_to(const String &p_to) const;
	int64_t naturalnocasecmp_to(const String &p_to) const;
	int64_t filecasecmp_to(const String &p_to) const;
	int64_t filenocasecmp_to(const String &p_to) const;
	// Counts code points and not bytes or visible signs: an 'e' followed by a combining accent is
	// 2.
	int64_t length() const { return buffer ? buffer->length : 0; }
	String substr(int64_t p_from, int64_t p_len = -1) const;
	String get_slice(const String &p_delimiter, int64_t p_slice) const;
	String get_slicec(int64_t p_delimiter, int64_t p_slice) const;
	int64_t get_slice_count(const String &p_delimiter) const;
	int64_t find(const String &p_what, int64_t p_from = 0) const;
	int64_t findn(const String &p_what, int64_t p_from = 0) const;
	// p_to left at 0 means up to the end of the text, not an empty range.
	int64_t count(const String &p_what, int64_t p_from = 0, int64_t p_to = 0) const;
	int64_t countn(const String &p_what, int64_t p_from = 0, int64_t p_to = 0) const;
	int64_t rfind(const String &p_what, int64_t p_from = -1) const;
	int64_t rfindn(const String &p_what, int64_t p_from = -1) const;
	bool match(const String &p_expr) const;
	bool matchn(const String &p_expr) const;
	bool begins_with(const String &p_text) const;
	bool ends_with(const String &p_text) const;
	bool is_subsequence_of(const String &p_text) const;
	bool is_subsequence_ofn(const String &p_text) const;
	PackedStringArray bigrams() const;
	double similarity(const String &p_text) const;
	String format(const Variant &p_values, const String &p_placeholder = "{_}") const;
	String replace(const String &p_what, const String &p_forwhat) const;
	String replacen(const String &p_what, const String &p_forwhat) const;
	String replace_char(int64_t p_key, int64_t p_with) const;
	String replace_chars(const String &p_keys, int64_t p_with) const;
	String remove_char(int64_t p_what) const;
	String remove_chars(const String &p_chars) const;
	String repeat(int64_t p_count) const;
	String reverse() const;
	String insert(int64_t p_position, const String &p_what) const;
	String erase(int64_t p_position, int64_t p_chars = 1) const;
	String capitalize() const;
	String to_camel_case() const;
	String to_pascal_case() const;
	String to_snake_case() const;
	String to_kebab_case() const;
	// A p_maxsplit of 0 sets no limit. With a limit it matters from which side the cuts are made:
	// "a,b,c" with 1 gives "a" and "b,c" here, but "a,b" and "c" from rsplit.
	PackedStringArray split(
			const String &p_delimiter = String(), bool p_allow_empty = true, int64_t p_maxsplit = 0) const;
	PackedStringArray rsplit(
			const String &p_delimiter = String(), bool p_allow_empty = true, int64_t p_maxsplit = 0) const;
	PackedFloat64Array split_floats(const String &p_delimiter, bool p_allow_empty = true) const;
	// This text is the separator and the argument holds the parts: String(", ").join(parts).
	String join(const PackedStringArray &p_parts) const;
	String to_upper() const;
	String to_lower() const;
	// A negative length leaves out that many characters at the other end: left(-1) of "abcd" is
	// "abc".
	String left(int64_t p_length) const;
	String right(int64_t p_length) const;
	String strip_edges(bool p_left = true, bool p_right = true) const;
	String strip_escapes() const;
	String lstrip(const String &p_chars) const;
	String rstrip(const String &p_chars) const;
	String get_extension() const;
	String get_basename() const;
	String path_join(const String &p_path) const;
	int64_t unicode_at(int64_t p_at) const;
	String indent(const String &p_prefix) const;
	String dedent() const;
	int64_t hash() const;
	String md5_text() const;
	String sha1_text() const;
	String sha256_text() const;
	PackedByteArray md5_buffer() const;
	PackedByteArray sha1_buffer() const;
	PackedByteArray sha256_buffer() const;
	bool is_empty() const { return length() == 0; }
	bool contains(const String &p_what) const;
	bool containsn(const String &p_what) const;
	bool is_absolute_path() const;
	bool is_relative_path() const;
	String simplify_path() const;
	String get_base_dir() const;
	String get_file() const;
	String xml_escape(bool p_escape_quotes = false) const;
	String xml_unescape() const;
	String uri_encode() const;
	String uri_decode() const;
	String uri_file_decode() const;
	String c_escape() const;
	String c_unescape() const;
	String json_escape() const;
	String validate_node_name() const;
	String validate_filename() const;
	bool is_valid_ascii_identifier() const;
	bool is_valid_unicode_identifier() const;
	bool is_valid_identifier() const;
	bool is_valid_int() const;
	bool is_valid_float() const;
	bool is_valid_hex_number(bool p_with_prefix = false) const;
	bool is_valid_html_color() const;
	bool is_valid_ip_address() const;
	bool is_valid_filename() const;
	int64_t to_int() const;
	double to_float() const;
	int64_t hex_to_int() const;
	int64_t bin_to_int() const;
	String lpad(int64_t p_min_length, const String &p_character = " ") const;
	String rpad(int64_t p_min_length, const String &p_character = " ") const;
	String pad_decimals(int64_t p_digits) const;
	String pad_zeros(int64_t p_digits) const;
	String trim_prefix(const String &p_prefix) const;
	String trim_suffix(const String &p_suffix) const;
	PackedByteArray to_ascii_buffer() const;
	PackedByteArray to_utf8_buffer() const;
	PackedByteArray to_utf16_buffer() const;
	PackedByteArray to_utf32_buffer() const;
	PackedByteArray to_wchar_buffer() const;
	PackedByteArray hex_decode() const;

	static String num_scientific(double p_number);
	static String num(double p_number, int64_t p_decimals = -1);
	static String num_int64(int64_t p_number, int64_t p_base = 10, bool p_capitalize_hex = false);
	// Takes a signed type, so an unsigned number of 2^63 or more arrives as a negative one with
	// the same bits; uitos takes a uint64_t.
	static String num_uint64(int64_t p_number, int64_t p_base = 10, bool p_capitalize_hex = false);
	static String num_real(double p_num, bool p_trailing = true);
	// An overload of its own, because a float widened to double shows digits it never had: 0.1f
	// becomes 0.10000000149011612.
	static String num_real(float p_num, bool p_trailing = true);
	static String chr(int64_t p_char);
	static String humanize_size(int64_t p_size);

	// A length of -1 reads up to the closing zero; bytes without one need their length given.
	static String utf8(const char *p_from, int64_t p_len = -1);
	static String utf16(const char16_t *p_from, int64_t p_len = -1);
	// Shares its name with the static reader above: String::utf8(bytes) reads and text.utf8()
	// writes. The result owns its bytes, so a pointer from text.utf8().get_data() dangles after
	// the statement; keep the CharString in a variable for as long as the pointer is used.
	CharString utf8() const;
	CharString ascii() const;
	Char16String utf16() const;
	Char32String utf32() const;
	CharWideString wide_string() const;

	String &operator=(const String &p_other) {
		// The new buffer is held before the old one is let go, which happens when copy ends. In a
		// self-assignment the count goes up by one and down again.
		String copy(p_other);
		std::swap(buffer, copy.buffer);
		return *this;
	}
	String &operator=(String &&p_other) noexcept {
		// The old text passes to p_other and may live on until that one ends.
		std::swap(buffer, p_other.buffer);
		return *this;
	}
	// The temporary selects the move assignment, so the buffer is built once and handed over
	// without touching its count.
	String &operator=(const char *p_str) { return *this = String(p_str); }
	String &operator=(const wchar_t *p_str) { return *this = String(p_str); }
	String &operator=(const char16_t *p_str) { return *this = String(p_str); }
	String &operator=(const char32_t *p_str) { return *this = String(p_str); }

	bool operator==(const String &p_other) const;
	bool operator!=(const String &p_other) const { return !(*this == p_other); }
	bool operator==(const StringName &p_other) const;
	bool operator!=(const StringName &p_other) const { return !(*this == p_other); }
	bool operator==(const char *p_str) const;
	bool operator!=(const char *p_str) const { return !(*this == p_str); }
	// Builds a whole String for each comparison, which counts in a loop.
	bool operator==(const wchar_t *p_str) const { return *this == String(p_str); }
	bool operator!=(const wchar_t *p_str) const { return !(*this == p_str); }
	bool operator==(const char16_t *p_str) const { return *this == String(p_str); }
	bool operator!=(const char16_t *p_str) const { return !(*this == p_str); }
	bool operator==(const char32_t *p_str) const { return *this == String(p_str); }
	bool operator!=(const char32_t *p_str) const { return !(*this == p_str); }
	bool operator<(const String &p_other) const;
	// All orderings are derived from <, so they can't disagree: a <= b is true unless b < a.
	bool operator<=(const String &p_other) const { return !(p_other < *this); }
	bool operator>(const String &p_other) const { return p_other < *this; }
	bool operator>=(const String &p_other) const { return !(*this < p_other); }

	String operator+(const String &p_other) const;
	String operator+(const StringName &p_other) const;
	// These aren't const in the binding library either: a constant String wants a String added.
	String operator+(const char *p_str);
	// Wrapping p_str selects the overload for const String &; adding the bare pointer would call
	// this same function without end.
	String operator+(const wchar_t *p_str) { return *this + String(p_str); }
	String operator+(const char16_t *p_str) { return *this + String(p_str); }
	String operator+(const char32_t *p_str) { return *this + String(p_str); }
	String operator+(char32_t p_char);
	String &operator+=(const String &p_other);
	String &operator+=(const char *p_str);
	String &operator+=(const wchar_t *p_str) { return *this += String(p_str); }
	String &operator+=(const char32_t *p_str) { return *this += String(p_str); }
	String &operator+=(char32_t p_char);
	/// Fills `%s`, `%d` and their kin with a value or an Array of values.
	String operator%(const Variant &p_other) const;

	const char32_t &operator[](int64_t p_index) const;
	// Gives a place to write to, so a shared buffer has to be copied first. The compiler picks
	// this overload for any String that isn't const, even for a read; ptr() or a const reference
	// leaves the buffer shared.
	char32_t &operator[](int64_t p_index);
	// Not null even without a buffer, so callers needn't test for it. The pointer doesn't count as
	// an owner: it goes stale when this String changes or ends while no other shares the buffer.
	const char32_t *ptr() const { return buffer ? buffer->text() : NOTHING; }
	char32_t *ptrw();
};

// These take the plain text on the left and swap the sides, so that the members of String do the
// comparing.
inline bool operator==(const char *p_chr, const String &p_str) { return p_str == p_chr; }
inline bool operator==(const wchar_t *p_chr, const String &p_str) { return p_str == p_chr; }
inline bool operator==(const char16_t *p_chr, const String &p_str) { return p_str == p_chr; }
inline bool operator==(const char32_t *p_chr, const String &p_str) { return p_str == p_chr; }
inline bool operator!=(const char *p_chr, const String &p_str) { return !(p_str == p_chr); }
// The left side has to become a String first, as C++ can't add two pointers or call a member on
// one.
inline String operator+(const char *p_chr, const String &p_str) { return String(p_chr) + p_str; }
inline String operator+(const wchar_t *p_chr, const String &p_str) { return String(p_chr) + p_str; }
inline String operator+(const char16_t *p_chr, const String &p_str) { return String(p_chr) + p_str; }
inline String operator+(const char32_t *p_chr, const String &p_str) { return String(p_chr) + p_str; }
// An integer on the left converts to char32_t as well, so 65 + text begins with "A" and not with
// "65"; itos gives the digits.
inline String operator+(char32_t p_char, const String &p_str) { return String::chr(p_char) + p_str; }

String itos(int64_t p_val);
// Needed for numbers of 2^63 or more, which itos would receive as negative.
String uitos(uint64_t p_val);
String rtos(double p_val);
String rtoss(double p_val);

} // namespace godot
