// Shows text with markup. Tags that the engine knows are taken out, anything else in brackets is text.
#include <godot_cpp/classes/rich_text_label.hpp>

#include "core/engine_class.hpp"

#include <algorithm>
#include <iterator>

// Keeps the text as given and a plain form of it without markup. set_text() derives the plain
// form, then tells the counter of shown letters the new length and asks for a new size if the
// label fits its content. Switching markup on or off goes through set_text() again.
ENGINE_CLASS(RichTextLabel)

namespace godot {

/// Tags that change how something looks and not what it says.
static bool is_look(const String &p_tag) {
	// Names are compared whole and with their case, so "[B]" stays in the text.
	static const char *const looks[] = {"b", "i", "u", "s", "code", "p", "center", "left", "right", "fill", "indent",
			"url", "hint", "color", "bgcolor", "fgcolor", "outline_size", "outline_color", "font", "font_size",
			"opentype_features", "otf", "lang", "table", "cell", "ul", "ol", "dropcap", "wave", "shake", "tornado",
			"rainbow", "fade", "pulse"};
	return std::any_of(std::begin(looks), std::end(looks), [&](const char *p_look) { return p_tag == p_look; });
}

static String without_markup(const String &p_text) {
	String plain;
	// Everything before this position has been dealt with.
	int64_t at = 0;
	for (int64_t open = p_text.find("["); open >= 0; open = p_text.find("[", at)) {
		plain += p_text.substr(at, open - at);
		const int64_t close = p_text.find("]", open);
		const String inside = close < 0 ? String() : p_text.substr(open + 1, close - open - 1);
		// "/color", "color=red" and "color x=1" all give "color".
		const String tag = inside.trim_prefix("/").get_slice(" ", 0).get_slice("=", 0);
		// Without a closing bracket this is 0 for a moment; the tag is empty then, and the last
		// branch moves on past the open bracket.
		at = close + 1;
		if (tag == "br") {
			plain += "\n";
		} else if (tag == "lb" || tag == "rb") {
			plain += tag == "lb" ? "[" : "]";
		} else if (tag == "img") {
			// What stands between the tags is the picture's file.
			const int64_t end = p_text.find("[/img]", at);
			// 6 is the length of "[/img]". Without an end tag the rest of the text is dropped.
			at = end < 0 ? p_text.length() : end + 6;
		} else if (!is_look(tag)) {
			// Only the bracket is copied, so tags behind it are still found: "[x[b]y" gives "[xy".
			plain += "[";
			at = open + 1;
		}
	}
	return plain + p_text.substr(at);
}

void RichTextLabel::set_text(const String &p_text) {
	text = p_text;
	plain = uses_markup ? without_markup(text) : text;
	shown.set_length(get_total_character_count());
	if (fits_content) {
		update_minimum_size();
	}
}
void RichTextLabel::set_fit_content(bool p_enabled) {
	fits_content = p_enabled;
	update_minimum_size();
}
Vector2 RichTextLabel::_get_minimum_size() const {
	constexpr real_t LINE = 23;
	// Counts line breaks only, not wrapped lines: "a\nb" needs a height of 46. The width is left
	// open.
	return fits_content ? Vector2(0, LINE * (real_t)plain.split("\n").size()) : Vector2();
}
void RichTextLabel::set_use_bbcode(bool p_enable) {
	uses_markup = p_enable;
	set_text(text);
}
void RichTextLabel::set_visible_characters(int32_t p_amount) {
	shown.set_letters(p_amount, get_total_character_count());
}
void RichTextLabel::set_visible_ratio(float p_ratio) { shown.set_share(p_ratio, get_total_character_count()); }

void RichTextLabel::_bind_methods() {
	BIND_PROPERTY(bbcode_enabled, set_use_bbcode, is_using_bbcode);
	BIND_VALUE(text, PROPERTY_HINT_MULTILINE_TEXT);
	BIND_PROPERTY(fit_content, set_fit_content, is_fit_content_enabled);
	BIND_VALUE(visible_characters);
	BIND_VALUE(visible_ratio, PROPERTY_HINT_RANGE, "0,1,0.001");
	BIND_METHOD(get_parsed_text);
	BIND_METHOD(get_total_character_count);
}

} // namespace godot
