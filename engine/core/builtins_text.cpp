// What scripts can do with text, names and node paths.
#include "core/builtin.hpp"

using namespace godot;

namespace engine {

/// Text and names have the same methods.
template <typename T>
static void bind_text_methods() {
	// Runs for String and for StringName, so a method listed here must exist in both; one that
	// only String has belongs in the text block below. The second pair of braces holds defaults
	// for the last parameters: in count they are for from and to, and what must always be given.
	BuiltinBinder<T> b;
	// The comparisons give -1, 0 or 1. The natural ones read runs of digits as numbers, so "a2"
	// comes before "a10".
	b.template method<&T::casecmp_to>("casecmp_to", {"to"});
	b.template method<&T::nocasecmp_to>("nocasecmp_to", {"to"});
	b.template method<&T::naturalcasecmp_to>("naturalcasecmp_to", {"to"});
	b.template method<&T::naturalnocasecmp_to>("naturalnocasecmp_to", {"to"});
	b.template method<&T::filecasecmp_to>("filecasecmp_to", {"to"});
	b.template method<&T::filenocasecmp_to>("filenocasecmp_to", {"to"});
	b.template method<&T::length>("length");
	// A length of -1 takes all that follows: substr(1) of "abc" is "bc".
	b.template method<&T::substr>("substr", {"from", "len"}, {-1});
	// Slices are counted from 0: slice 1 of "a.b.c" at "." is "b".
	b.template method<&T::get_slice>("get_slice", {"delimiter", "slice"});
	// Takes the delimiter as a character code, not as text.
	b.template method<&T::get_slicec>("get_slicec", {"delimiter", "slice"});
	b.template method<&T::get_slice_count>("get_slice_count", {"delimiter"});
	b.template method<&T::find>("find", {"what", "from"}, {0});
	// The variants with an added n ignore case: findn finds "B" in "abc", find does not.
	b.template method<&T::findn>("findn", {"what", "from"}, {0});
	// An end of 0 stands for the end of the text, so the defaults count over all of it.
	b.template method<&T::count>("count", {"what", "from", "to"}, {0, 0});
	b.template method<&T::countn>("countn", {"what", "from", "to"}, {0, 0});
	// A start of -1 searches backwards from the end.
	b.template method<&T::rfind>("rfind", {"what", "from"}, {-1});
	b.template method<&T::rfindn>("rfindn", {"what", "from"}, {-1});
	b.template method<&T::match>("match", {"expr"});
	b.template method<&T::matchn>("matchn", {"expr"});
	b.template method<&T::begins_with>("begins_with", {"text"});
	b.template method<&T::ends_with>("ends_with", {"text"});
	b.template method<&T::is_subsequence_of>("is_subsequence_of", {"text"});
	b.template method<&T::is_subsequence_ofn>("is_subsequence_ofn", {"text"});
	b.template method<&T::bigrams>("bigrams");
	b.template method<&T::similarity>("similarity", {"text"});
	// The underscore in the placeholder stands for the key, so by default a value under the key
	// "name" replaces "{name}".
	b.template method<&T::format>("format", {"values", "placeholder"}, {"{_}"});
	b.template method<&T::replace>("replace", {"what", "forwhat"});
	b.template method<&T::replacen>("replacen", {"what", "forwhat"});
	// The singular forms here take characters as codes. The plural forms take a text in which each
	// character counts by itself.
	b.template method<&T::replace_char>("replace_char", {"key", "with"});
	b.template method<&T::replace_chars>("replace_chars", {"keys", "with"});
	b.template method<&T::remove_char>("remove_char", {"what"});
	b.template method<&T::remove_chars>("remove_chars", {"chars"});
	b.template method<&T::repeat>("repeat", {"count"});
	b.template method<&T::reverse>("reverse");
	b.template method<&T::insert>("insert", {"position", "what"});
	b.template method<&T::erase>("erase", {"position", "chars"}, {1});
	b.template method<&T::capitalize>("capitalize");
	b.template method<&T::to_camel_case>("to_camel_case");
	b.template method<&T::to_pascal_case>("to_pascal_case");
	b.template method<&T::to_snake_case>("to_snake_case");
	b.template method<&T::to_kebab_case>("to_kebab_case");
	// A maxsplit of 0 sets no limit. With a limit of 1, split cuts "a,b,c" at the first comma into
	// "a" and "b,c", and rsplit at the last into "a,b" and "c".
	b.template method<&T::split>("split", {"delimiter", "allow_empty", "maxsplit"}, {"", true, 0});
	b.template method<&T::rsplit>("rsplit", {"delimiter", "allow_empty", "maxsplit"}, {"", true, 0});
	// One default for two parameters: it belongs to allow_empty, so the delimiter must be given.
	b.template method<&T::split_floats>("split_floats", {"delimiter", "allow_empty"}, {true});
	// The text itself is the glue: ", " joins "a" and "b" into "a, b".
	b.template method<&T::join>("join", {"parts"});
	b.template method<&T::to_upper>("to_upper");
	b.template method<&T::to_lower>("to_lower");
	// A negative length counts from the other end: left(-1) of "abc" is "ab".
	b.template method<&T::left>("left", {"length"});
	b.template method<&T::right>("right", {"length"});
	b.template method<&T::strip_edges>("strip_edges", {"left", "right"}, {true, true});
	b.template method<&T::strip_escapes>("strip_escapes");
	// The characters are a set, not a word: lstrip("ab") turns "baab1" into "1". To take off one
	// whole prefix there is trim_prefix.
	b.template method<&T::lstrip>("lstrip", {"chars"});
	b.template method<&T::rstrip>("rstrip", {"chars"});
	b.template method<&T::get_extension>("get_extension");
	b.template method<&T::get_basename>("get_basename");
	b.template method<&T::path_join>("path_join", {"path"});
	b.template method<&T::unicode_at>("unicode_at", {"at"});
	b.template method<&T::indent>("indent", {"prefix"});
	b.template method<&T::dedent>("dedent");
	// The hash has 32 bits, so different texts can share one; equal hashes do not prove equal
	// text.
	b.template method<&T::hash>("hash");
	// The _text forms give the digest as hex digits and the _buffer forms as raw bytes: for MD5,
	// 32 characters or 16 bytes.
	b.template method<&T::md5_text>("md5_text");
	b.template method<&T::sha1_text>("sha1_text");
	b.template method<&T::sha256_text>("sha256_text");
	b.template method<&T::md5_buffer>("md5_buffer");
	b.template method<&T::sha1_buffer>("sha1_buffer");
	b.template method<&T::sha256_buffer>("sha256_buffer");
	b.template method<&T::is_empty>("is_empty");
	b.template method<&T::contains>("contains", {"what"});
	b.template method<&T::containsn>("containsn", {"what"});
	b.template method<&T::is_absolute_path>("is_absolute_path");
	b.template method<&T::is_relative_path>("is_relative_path");
	b.template method<&T::simplify_path>("simplify_path");
	b.template method<&T::get_base_dir>("get_base_dir");
	b.template method<&T::get_file>("get_file");
	b.template method<&T::xml_escape>("xml_escape", {"escape_quotes"}, {false});
	b.template method<&T::xml_unescape>("xml_unescape");
	b.template method<&T::uri_encode>("uri_encode");
	b.template method<&T::uri_decode>("uri_decode");
	b.template method<&T::uri_file_decode>("uri_file_decode");
	b.template method<&T::c_escape>("c_escape");
	b.template method<&T::c_unescape>("c_unescape");
	b.template method<&T::json_escape>("json_escape");
	b.template method<&T::validate_node_name>("validate_node_name");
	b.template method<&T::validate_filename>("validate_filename");
	b.template method<&T::is_valid_ascii_identifier>("is_valid_ascii_identifier");
	b.template method<&T::is_valid_unicode_identifier>("is_valid_unicode_identifier");
	b.template method<&T::is_valid_identifier>("is_valid_identifier");
	b.template method<&T::is_valid_int>("is_valid_int");
	b.template method<&T::is_valid_float>("is_valid_float");
	// By default "ff" passes and "0xff" does not; with_prefix turns that around.
	b.template method<&T::is_valid_hex_number>("is_valid_hex_number", {"with_prefix"}, {false});
	b.template method<&T::is_valid_html_color>("is_valid_html_color");
	b.template method<&T::is_valid_ip_address>("is_valid_ip_address");
	b.template method<&T::is_valid_filename>("is_valid_filename");
	b.template method<&T::to_int>("to_int");
	b.template method<&T::to_float>("to_float");
	b.template method<&T::hex_to_int>("hex_to_int");
	b.template method<&T::bin_to_int>("bin_to_int");
	// The length is a minimum and nothing is cut off: "7" padded to 3 with "0" gives "007", and a
	// longer text stays as it is.
	b.template method<&T::lpad>("lpad", {"min_length", "character"}, {" "});
	b.template method<&T::rpad>("rpad", {"min_length", "character"}, {" "});
	// This one fills up behind the point and pad_zeros in front of it: with 3 digits, "3.1"
	// becomes "3.100" or "003.1".
	b.template method<&T::pad_decimals>("pad_decimals", {"digits"});
	b.template method<&T::pad_zeros>("pad_zeros", {"digits"});
	b.template method<&T::trim_prefix>("trim_prefix", {"prefix"});
	b.template method<&T::trim_suffix>("trim_suffix", {"suffix"});
	b.template method<&T::to_ascii_buffer>("to_ascii_buffer");
	b.template method<&T::to_utf8_buffer>("to_utf8_buffer");
	b.template method<&T::to_utf16_buffer>("to_utf16_buffer");
	b.template method<&T::to_utf32_buffer>("to_utf32_buffer");
	// wchar_t has 2 bytes on Windows and 4 on Linux and macOS, so the layout of this buffer
	// depends on the platform.
	b.template method<&T::to_wchar_buffer>("to_wchar_buffer");
	// Undoes the hex_encode of PackedByteArray: two digits make a byte, so "0aff" gives 10 and
	// 255.
	b.template method<&T::hex_decode>("hex_decode");
}

ENGINE_BUILTINS(text) {
	bind_text_methods<String>();
	bind_text_methods<StringName>();

	// These make text out of a number and need no text to start from, so they are static and bound
	// for String alone.
	BuiltinBinder<String> b;
	b.static_method<&String::num>("num", {"number", "decimals"}, {-1});
	b.static_method<&String::num_scientific>("num_scientific", {"number"});
	// Base 10 unless told otherwise: 255 in base 16 gives "ff", or "FF" with capitalize_hex.
	b.static_method<&String::num_int64>("num_int64", {"number", "base", "capitalize_hex"}, {10, false});
	b.static_method<&String::num_uint64>("num_uint64", {"number", "base", "capitalize_hex"}, {10, false});
	b.static_method<&String::chr>("chr", {"code"});
	b.static_method<&String::humanize_size>("humanize_size", {"size"});
}

ENGINE_BUILTINS(node_path) {
	// Names are the parts between slashes and subnames the parts after colons:
	// "Door/Panel:position:x" has two of each.
	BuiltinBinder<NodePath> b;
	b.method<&NodePath::is_absolute>("is_absolute");
	b.method<&NodePath::get_name_count>("get_name_count");
	b.method<&NodePath::get_name>("get_name", {"idx"});
	b.method<&NodePath::get_subname_count>("get_subname_count");
	b.method<&NodePath::get_subname>("get_subname", {"idx"});
	b.method<&NodePath::hash>("hash");
	b.method<&NodePath::get_concatenated_names>("get_concatenated_names");
	b.method<&NodePath::get_concatenated_subnames>("get_concatenated_subnames");
	// Counts names and subnames as one run, names first. The default end lies beyond the last of
	// them, so slice(1) drops just the first part.
	b.method<&NodePath::slice>("slice", {"begin", "end"}, {2147483647});
	b.method<&NodePath::get_as_property_path>("get_as_property_path");
	b.method<&NodePath::is_empty>("is_empty");
}

} // namespace engine
