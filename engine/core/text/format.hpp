// Texts with holes: what `"%s has %d coins" % [name, count]` does.
#pragma once

#include <godot_cpp/variant/variant.hpp>

namespace engine {

/// Fills the format's holes with the values. On a fault `r_error` is set, and the answer says what is wrong.
godot::String format_text(
		const godot::String &p_format, const godot::Variant *p_values, int64_t p_count, bool &r_error);
godot::String format_text(const godot::String &p_format, const godot::Array &p_values, bool &r_error);
/// One value that is no list fills one hole.
godot::String format_text(const godot::String &p_format, const godot::Variant &p_value, bool &r_error);

} // namespace engine
