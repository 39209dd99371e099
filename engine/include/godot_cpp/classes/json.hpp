// Reads and writes JSON.
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

// Offers two ways in: stringify() and parse_string() are static and need no object, while parse()
// works on an instance and leaves its outcome for get_data() and the error getters.
class JSON : public Resource {
	GDCLASS(JSON, Resource)

	Variant data;
	String parsed_text;
	String error_message;
	int32_t error_line = 0;

protected:
	static void _bind_methods();

public:
	static String stringify(const Variant &p_data, const String &p_indent = String(), bool p_sort_keys = true,
			bool p_full_precision = false);
	static Variant parse_string(const String &p_json_string);
	// The source text is kept for get_parsed_text() only when p_keep_text is true.
	Error parse(const String &p_json_text, bool p_keep_text = false);
	Variant get_data() const { return data; }
	// Replaces the data alone; parsed_text and the error fields keep what they held before.
	void set_data(const Variant &p_data) { data = p_data; }
	String get_parsed_text() const { return parsed_text; }
	int32_t get_error_line() const { return error_line; }
	String get_error_message() const { return error_message; }
	static Variant from_native(const Variant &p_variant, bool p_full_objects = false);
	static Variant to_native(const Variant &p_json, bool p_allow_objects = false);
};

} // namespace godot
