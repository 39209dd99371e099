// Values as JSON and back.
#pragma once

#include <godot_cpp/variant/variant.hpp>

namespace engine {

/// With an indent every item has its own line. Full precision writes floats so that they read back exactly.
godot::String to_json(const godot::Variant &p_value, const godot::String &p_indent = "", bool p_sort_keys = true,
		bool p_full_precision = false);

struct JsonFault {
	godot::String message;
	int64_t line = 0; // The first line is 0.
};
/// Nothing after a fault; its message is then set.
godot::Variant from_json(const godot::String &p_text, JsonFault &r_fault);

/// JSON knows few types. This form keeps the others apart: "i:5", "sn:door", {"type": "Vector2", "args": [1, 2]}.
/// Objects can't be kept so and become nothing.
godot::Variant to_typed_json(const godot::Variant &p_value);
godot::Variant from_typed_json(const godot::Variant &p_json);

} // namespace engine
