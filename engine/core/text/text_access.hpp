// The engine's own door into String, StringName and NodePath: views without copies, text from views.
#pragma once

#include <godot_cpp/variant/node_path.hpp>

#include <string_view>

namespace engine {

using godot::NodePath;
using godot::String;
using godot::StringName;
using TextView = std::u32string_view;

struct TextAccess {
	/// A text of this length that nobody shares yet; the caller fills in the characters.
	static String blank(size_t p_length, char32_t *&r_characters);
	static void append(String &r_text, TextView p_more);
	/// Cuts a text that nobody shares.
	static void shorten(String &r_text, size_t p_length);
	static const NameEntry *entry(const StringName &p_name) { return p_name.entry; }
};

inline TextView view(const String &p_text) { return TextView(p_text.ptr(), (size_t)p_text.length()); }
inline TextView view(const StringName &p_name) {
	const NameEntry *entry = TextAccess::entry(p_name);
	return entry ? view(entry->text) : TextView();
}
String text(TextView p_view);
/// Reads bytes as characters of the same number.
String text(std::string_view p_bytes);
uint32_t text_hash(TextView p_view);
/// Both texts are equal when letters are compared without their case.
bool same_letters(TextView p_a, TextView p_b);

/// The alphabet's order, for lists of names that people read.
struct NameOrder {
	bool operator()(const StringName &p_a, const StringName &p_b) const { return view(p_a) < view(p_b); }
};

/// Text as it stands between quotes in `.tres` and `.tscn` files, where line breaks stay as they are.
String escape_quotes(const String &p_text);

} // namespace engine
