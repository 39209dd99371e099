// Shows text.
#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/core/shown_part.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

// Keeps the text and how much of it shows. The limit is held in one ShownPart, from which both
// visible getters read.
class Label : public Control {
	GDCLASS(Label, Control)

public:
	Label();

	void set_text(const String &p_text);
	String get_text() const { return text; }
	int32_t get_total_character_count() const;
	void set_visible_characters(int32_t p_amount);
	int32_t get_visible_characters() const { return shown.letters; }
	void set_visible_ratio(float p_ratio);
	float get_visible_ratio() const { return shown.share; }

	ENGINE_VALUE(HorizontalAlignment, horizontal_alignment, HORIZONTAL_ALIGNMENT_LEFT)
	ENGINE_VALUE(VerticalAlignment, vertical_alignment, VERTICAL_ALIGNMENT_TOP)
	ENGINE_FLAG(uppercase, false)

protected:
	static void _bind_methods();

private:
	String text;
	// letters and share express the same limit in two units, so a change to one has to keep the
	// other in step.
	internal::ShownPart shown;
};

} // namespace godot
