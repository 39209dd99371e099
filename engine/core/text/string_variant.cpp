// The text methods that take or give variants and lists.
#include "core/text/digest.hpp"
#include "core/text/letters.hpp"
#include "core/text/text_access.hpp"

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <algorithm>
#include <cstring>

using namespace godot;
using engine::text;
using engine::TextAccess;
using engine::TextView;
using engine::view;

// Pieces.

PackedStringArray String::split(const String &p_delimiter, bool p_allow_empty, int64_t p_maxsplit) const {
	PackedStringArray pieces;
	// An empty text is settled before the loop, whatever the delimiter: it gives one empty piece
	// or none.
	if (is_empty()) {
		if (p_allow_empty) {
			pieces.push_back(String());
		}
		return pieces;
	}
	for (int64_t from = 0;;) {
		// Without a delimiter every character is a piece.
		int64_t end = p_delimiter.is_empty() ? from + 1 : find(p_delimiter, from);
		end = end < 0 ? length() : end;
		if (p_allow_empty || end > from) {
			// The limit counts cuts, so there can be one piece more: "a,b,c" with a limit of 1
			// gives "a" and "b,c". Empty pieces that are left out don't count towards it.
			if (p_maxsplit > 0 && pieces.size() == p_maxsplit) {
				pieces.push_back(substr(from));
				return pieces;
			}
			pieces.push_back(substr(from, end - from));
		}
		// A delimiter that was found begins before the end of the text, so reaching the end means
		// that this was the last piece. For "a," the search runs once more behind the comma and
		// gives the empty piece there.
		if (end == length()) {
			return pieces;
		}
		from = end + p_delimiter.length();
	}
}

PackedStringArray String::rsplit(const String &p_delimiter, bool p_allow_empty, int64_t p_maxsplit) const {
	PackedStringArray pieces;
	for (int64_t end = length();;) {
		// The text is cut from the back, and `end` is where the uncut rest stops. Once the limit
		// is reached or no delimiter fits any more, the rest becomes one piece: "a,b,c" with a
		// limit of 1 gives "a,b" and "c".
		const bool last = end < p_delimiter.length() || (p_maxsplit > 0 && pieces.size() == p_maxsplit);
		int64_t place = -1;
		if (!last && p_delimiter.is_empty()) {
			place = end > 1 ? end - 1 : -1;
		} else if (!last) {
			// The search starts at the last place where the delimiter still fits whole before
			// `end`, so it can't overlap the one cut before.
			place = rfind(p_delimiter, end - p_delimiter.length());
		}
		const int64_t from = place < 0 ? 0 : place + p_delimiter.length();
		if (p_allow_empty || from < end) {
			pieces.push_back(substr(from, end - from));
		}
		if (place < 0) {
			break;
		}
		end = place;
	}
	// The pieces were found last to first.
	pieces.reverse();
	return pieces;
}

PackedFloat64Array String::split_floats(const String &p_delimiter, bool p_allow_empty) const {
	PackedFloat64Array numbers;
	for (const String &piece : split(p_delimiter, p_allow_empty)) {
		// A piece without a number gives 0, so with empty pieces allowed "1,,3" keeps its places:
		// 1, 0, 3.
		numbers.push_back(piece.to_float());
	}
	return numbers;
}

String String::join(const PackedStringArray &p_parts) const {
	String made;
	for (int64_t i = 0; i < p_parts.size(); i++) {
		// This text is the separator; it goes before each part but the first.
		if (i) {
			made += *this;
		}
		made += p_parts[i];
	}
	return made;
}

PackedStringArray String::bigrams() const {
	PackedStringArray pairs;
	// Neighbouring pairs overlap: "abcd" gives "ab", "bc" and "cd". A text of fewer than two
	// characters gives none.
	for (int64_t i = 0; i + 1 < length(); i++) {
		pairs.push_back(substr(i, 2));
	}
	return pairs;
}

// Filled in by name.

static String with_first_replaced(const String &p_text, const String &p_what, const String &p_with) {
	const int64_t place = p_text.find(p_what);
	return place < 0 ? p_text : p_text.substr(0, place) + p_with + p_text.substr(place + p_what.length());
}

/// The placeholder's "_" stands for the key; one without it is filled in order.
String String::format(const Variant &p_values, const String &p_placeholder) const {
	String made = *this;
	const auto fill = [&](const String &p_key, const Variant &p_value) {
		// Each value goes into the text that the earlier ones have already changed. A value that
		// contains a later key's placeholder is therefore filled in as well, and the order of the
		// values matters.
		made = made.replace(p_placeholder.replace("_", p_key), p_value);
	};
	switch (p_values.get_type()) {
		case Variant::ARRAY: {
			const Array values = p_values;
			for (int64_t i = 0; i < values.size(); i++) {
				// An element that is an Array is taken as a key and its value; others have their
				// index as the key. A list can thus be filled in as a value only when it is
				// wrapped in such a pair.
				if (values[i].get_type() != Variant::ARRAY) {
					if (p_placeholder.contains("_")) {
						fill(num_int64(i), values[i]);
					} else {
						made = with_first_replaced(made, p_placeholder, values[i]);
					}
					continue;
				}
				const Array pair = values[i];
				ERR_CONTINUE_MSG(pair.size() != 2,
						"Invalid format: the inner Array at index " + num_int64(i) +
								" needs to contain only 2 elements, as a key-value pair.");
				fill(pair[0], pair[1]);
			}
			break;
		}
		case Variant::DICTIONARY: {
			const Dictionary values = p_values;
			for (const Variant &key : values.keys()) {
				fill(key, values[key]);
			}
			break;
		}
		case Variant::OBJECT: {
			Object *object = p_values.get_validated_object();
			// An object that has been freed gives null here, and the text is returned unfilled.
			ERR_FAIL_NULL_V(object, made);
			for (const Variant &property : object->get_property_list()) {
				const Dictionary row = property;
				const StringName name = row["name"];
				// Each listed property is read, whether or not the text mentions it, so getters
				// run for all of them.
				fill(name, object->get(name));
			}
			break;
		}
		default: ERR_PRINT("Invalid type: use Array, Dictionary or Object."); break;
	}
	return made;
}

// Bytes.

static PackedByteArray bytes_of(const void *p_from, size_t p_size) {
	PackedByteArray bytes;
	bytes.resize((int64_t)p_size);
	// An empty source may have no address, and memcpy must not be given a null pointer even for
	// zero bytes.
	if (p_size) {
		std::memcpy(bytes.ptrw(), p_from, p_size);
	}
	return bytes;
}
static PackedByteArray bytes_of(const engine::Digest &p_digest) { return bytes_of(p_digest.data(), p_digest.size()); }
template <typename T>
static PackedByteArray bytes_of(const CharStringT<T> &p_text) {
	// The length counts units, not bytes: a UTF-16 text of three units gives six bytes, in the
	// byte order of the machine.
	return bytes_of(p_text.get_data(), (size_t)p_text.length() * sizeof(T));
}

// The digest is taken of the UTF-8 form. The temporary that holds it lives until the end of the
// full expression, which is long enough for the call.
PackedByteArray String::md5_buffer() const { return bytes_of(engine::md5(utf8().get_data())); }
PackedByteArray String::sha1_buffer() const { return bytes_of(engine::sha1(utf8().get_data())); }
PackedByteArray String::sha256_buffer() const { return bytes_of(engine::sha256(utf8().get_data())); }
PackedByteArray String::to_ascii_buffer() const { return bytes_of(ascii()); }
PackedByteArray String::to_utf8_buffer() const { return bytes_of(utf8()); }
PackedByteArray String::to_utf16_buffer() const { return bytes_of(utf16()); }
PackedByteArray String::to_utf32_buffer() const { return bytes_of(utf32()); }
// The size of wchar_t depends on the platform: two bytes on Windows, four on Linux and macOS.
PackedByteArray String::to_wchar_buffer() const { return bytes_of(wide_string()); }

PackedByteArray String::hex_decode() const {
	ERR_FAIL_COND_V_MSG(length() % 2 != 0, PackedByteArray(), "Hexadecimal string of uneven length.");
	PackedByteArray bytes;
	bytes.resize(length() / 2);
	for (int64_t i = 0; i < bytes.size(); i++) {
		const int high = engine::hex_value(ptr()[i * 2]);
		const int low = engine::hex_value(ptr()[i * 2 + 1]);
		// One wrong character drops the whole result, so an empty array stands for a failure as
		// well as for an empty text.
		ERR_FAIL_COND_V_MSG(high < 0 || low < 0, PackedByteArray(), "Invalid hexadecimal character in the text.");
		// The first character of a pair is the upper half: "1F" is 1 * 16 + 15, or 31.
		bytes.ptrw()[i] = (uint8_t)(high * 16 + low);
	}
	return bytes;
}

// The same for names.

PackedStringArray StringName::bigrams() const { return text().bigrams(); }
// Inside the class, `text()` is the member that gives the name's String; it hides `engine::text`
// from the top of the file.
PackedStringArray StringName::split(const String &p_delimiter, bool p_allow_empty, int64_t p_maxsplit) const {
	return text().split(p_delimiter, p_allow_empty, p_maxsplit);
}
PackedStringArray StringName::rsplit(const String &p_delimiter, bool p_allow_empty, int64_t p_maxsplit) const {
	return text().rsplit(p_delimiter, p_allow_empty, p_maxsplit);
}
PackedFloat64Array StringName::split_floats(const String &p_delimiter, bool p_allow_empty) const {
	return text().split_floats(p_delimiter, p_allow_empty);
}
PackedByteArray StringName::md5_buffer() const { return text().md5_buffer(); }
PackedByteArray StringName::sha1_buffer() const { return text().sha1_buffer(); }
PackedByteArray StringName::sha256_buffer() const { return text().sha256_buffer(); }
PackedByteArray StringName::to_ascii_buffer() const { return text().to_ascii_buffer(); }
PackedByteArray StringName::to_utf8_buffer() const { return text().to_utf8_buffer(); }
PackedByteArray StringName::to_utf16_buffer() const { return text().to_utf16_buffer(); }
PackedByteArray StringName::to_utf32_buffer() const { return text().to_utf32_buffer(); }
PackedByteArray StringName::to_wchar_buffer() const { return text().to_wchar_buffer(); }
PackedByteArray StringName::hex_decode() const { return text().hex_decode(); }
