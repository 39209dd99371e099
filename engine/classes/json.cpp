// JSON: the engine's face of the JSON reader and writer.
#include <godot_cpp/classes/json.hpp>

#include "core/engine_class.hpp"
#include "core/text/json_text.hpp"

#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/core/error_macros.hpp>

using namespace godot;

// Passes text and values between scripts and the engine's JSON functions and turns their fault
// record into Godot errors. An empty fault message stands for success. The static calls keep
// nothing, while parse leaves its result, text and error in the object for the bound getters to
// read later.
ENGINE_CLASS(JSON)

String JSON::stringify(const Variant &p_data, const String &p_indent, bool p_sort_keys, bool p_full_precision) {
	return engine::to_json(p_data, p_indent, p_sort_keys, p_full_precision);
}

// Bad text is reported with its line and gives null. The JSON text null also reads as null, so a
// caller that must tell the two apart needs parse and its error code.
Variant JSON::parse_string(const String &p_json_string) {
	engine::JsonFault fault;
	const Variant read = engine::from_json(p_json_string, fault);
	ERR_FAIL_COND_V_MSG(!fault.message.is_empty(), Variant(),
			"Parse JSON failed. Error at line " + String::num_int64(fault.line) + ": " + fault.message);
	return read;
}

// Overwrites all four stored results on each call, so nothing of an earlier parse lingers: without
// p_keep_text the stored text becomes empty, and on success the error line goes back to 0.
Error JSON::parse(const String &p_json_text, bool p_keep_text) {
	engine::JsonFault fault;
	data = engine::from_json(p_json_text, fault);
	parsed_text = p_keep_text ? p_json_text : String();
	error_message = fault.message;
	error_line = error_message.is_empty() ? 0 : (int32_t)fault.line;
	return error_message.is_empty() ? OK : ERR_PARSE_ERROR;
}

// Asking for full objects gives an error and null before any conversion starts; to_native refuses
// in the same way.
Variant JSON::from_native(const Variant &p_variant, bool p_full_objects) {
	ERR_FAIL_COND_V_MSG(p_full_objects, Variant(), "Objects can't be written as JSON here.");
	return engine::to_typed_json(p_variant);
}

Variant JSON::to_native(const Variant &p_json, bool p_allow_objects) {
	ERR_FAIL_COND_V_MSG(p_allow_objects, Variant(), "Objects can't be read from JSON here.");
	return engine::from_typed_json(p_json);
}

void JSON::_bind_methods() {
	ClassDB::bind_static_method("JSON", D_METHOD("stringify", "data", "indent", "sort_keys", "full_precision"),
			&JSON::stringify, DEFVAL(""), DEFVAL(true), DEFVAL(false));
	ClassDB::bind_static_method("JSON", D_METHOD("parse_string", "json_string"), &JSON::parse_string);
	ClassDB::bind_static_method(
			"JSON", D_METHOD("from_native", "variant", "full_objects"), &JSON::from_native, DEFVAL(false));
	ClassDB::bind_static_method(
			"JSON", D_METHOD("to_native", "json", "allow_objects"), &JSON::to_native, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("parse", "json_text", "keep_text"), &JSON::parse, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_data"), &JSON::get_data);
	ClassDB::bind_method(D_METHOD("set_data", "data"), &JSON::set_data);
	ClassDB::bind_method(D_METHOD("get_parsed_text"), &JSON::get_parsed_text);
	ClassDB::bind_method(D_METHOD("get_error_line"), &JSON::get_error_line);
	ClassDB::bind_method(D_METHOD("get_error_message"), &JSON::get_error_message);
	ADD_PROPERTY(PropertyInfo(Variant::NIL, "data", PROPERTY_HINT_NONE, "",
						 PROPERTY_USAGE_DEFAULT | PROPERTY_USAGE_NIL_IS_VARIANT),
			"set_data", "get_data");
}
