// Shows text with markup: "a [b]bold[/b] word".
#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/core/shown_part.hpp>

namespace godot {

class RichTextLabel : public Control {
	GDCLASS(RichTextLabel, Control)

public:
	void set_text(const String &p_text);
	String get_text() const { return text; }
	void set_use_bbcode(bool p_enable);
	bool is_using_bbcode() const { return uses_markup; }
	String get_parsed_text() const { return plain; }
	int32_t get_total_character_count() const { return (int32_t)plain.length(); }
	/// As high as its text, which it isn't by itself.
	void set_fit_content(bool p_enabled);
	bool is_fit_content_enabled() const { return fits_content; }
	Vector2 _get_minimum_size() const override;
	void set_visible_characters(int32_t p_amount);
	int32_t get_visible_characters() const { return shown.letters; }
	void set_visible_ratio(float p_ratio);
	float get_visible_ratio() const { return shown.share; }

protected:
	static void _bind_methods();

private:
	String text;
	/// The text as it is seen.
	String plain;
	bool uses_markup = false;
	bool fits_content = false;
	internal::ShownPart shown;
};

} // namespace godot
