// RegEx and RegExMatch: the engine's face of the regular-expression matcher.
#include <godot_cpp/classes/reg_ex.hpp>

#include "core/engine_class.hpp"
#include "core/text/letters.hpp"
#include "core/text/regex.hpp"

#include <godot_cpp/classes/reg_ex_match.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/core/error_macros.hpp>

using namespace godot;
using engine::TextAccess;
using engine::TextView;
using engine::view;

// Compiles a pattern into a shared engine::Regex and runs it over texts. RegEx::search is the one
// way to a match: it copies the subject and the group places into a RegExMatch, which then answers
// without the pattern. search_all and sub call search repeatedly, moving the offset past each
// match. Without a compiled pattern, searching reports an error and finds nothing.
ENGINE_CLASS(RegEx)
ENGINE_CLASS(RegExMatch)

// The match.

const std::pair<int64_t, int64_t> *RegExMatch::find_place(const Variant &p_name) const {
	// Text is looked up as a group name and anything else is turned into a number, so the string
	// "1" means a group named 1. Unknown names become -1 and, like numbers out of range, give
	// null.
	const bool by_name = p_name.get_type() == Variant::STRING || p_name.get_type() == Variant::STRING_NAME;
	const int64_t group =
			by_name ? names.get(p_name.operator String(), -1).operator int64_t() : p_name.operator int64_t();
	return group >= 0 && group < (int64_t)places.size() ? &places[group] : nullptr;
}

String RegExMatch::get_string(const Variant &p_name) const {
	const auto *place = find_place(p_name);
	// A group that took no part in the match has a negative start and reads as empty text. A place
	// of 2 to 5 gives three letters from 2.
	return place && place->first >= 0 ? subject.substr(place->first, place->second - place->first) : String();
}
// A negative answer can mean an unknown group or one that took no part.
int32_t RegExMatch::get_start(const Variant &p_name) const {
	const auto *place = find_place(p_name);
	return place ? (int32_t)place->first : -1;
}
int32_t RegExMatch::get_end(const Variant &p_name) const {
	const auto *place = find_place(p_name);
	return place ? (int32_t)place->second : -1;
}
PackedStringArray RegExMatch::get_strings() const {
	PackedStringArray strings;
	for (size_t i = 0; i < places.size(); i++) {
		// Groups without a match add an empty string, so that an index in the list stays equal to
		// the group number.
		strings.push_back(get_string((int64_t)i));
	}
	return strings;
}

void RegExMatch::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_subject"), &RegExMatch::get_subject);
	ClassDB::bind_method(D_METHOD("get_group_count"), &RegExMatch::get_group_count);
	ClassDB::bind_method(D_METHOD("get_names"), &RegExMatch::get_names);
	ClassDB::bind_method(D_METHOD("get_strings"), &RegExMatch::get_strings);
	ClassDB::bind_method(D_METHOD("get_string", "name"), &RegExMatch::get_string, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("get_start", "name"), &RegExMatch::get_start, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("get_end", "name"), &RegExMatch::get_end, DEFVAL(0));
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "subject"), "", "get_subject");
	ADD_PROPERTY(PropertyInfo(Variant::DICTIONARY, "names"), "", "get_names");
	ADD_PROPERTY(PropertyInfo(Variant::PACKED_STRING_ARRAY, "strings"), "", "get_strings");
}

// The pattern.

Ref<RegEx> RegEx::create_from_string(const String &p_pattern, bool p_show_error) {
	// The object is returned even if the pattern fails to compile; is_valid tells the difference.
	Ref<RegEx> made;
	made.instantiate();
	made->compile(p_pattern, p_show_error);
	return made;
}

void RegEx::clear() { regex.reset(); }

Error RegEx::compile(const String &p_pattern, bool p_show_error) {
	pattern = p_pattern;
	// Compiles into a new object, so a half-compiled one is never used for searching. After a
	// failure the previous pattern is dropped too, while the new text stays in `pattern`.
	const std::shared_ptr<engine::Regex> made = std::make_shared<engine::Regex>();
	if (made->compile(p_pattern)) {
		regex = made;
		return OK;
	}
	regex.reset();
	if (p_show_error) {
		ERR_PRINT(String::num_int64(made->error_place) + ": " + made->error);
	}
	return FAILED;
}

int32_t RegEx::get_group_count() const {
	ERR_FAIL_COND_V_MSG(!is_valid(), 0, "This RegEx has no valid pattern.");
	return regex->group_count;
}

PackedStringArray RegEx::get_names() const {
	PackedStringArray names;
	ERR_FAIL_COND_V_MSG(!is_valid(), names, "This RegEx has no valid pattern.");
	for (const auto &[name, group] : regex->names) {
		// Several groups may share a name, which is listed once.
		if (!names.has(name)) {
			names.push_back(name);
		}
	}
	return names;
}

/// The part of a text up to `p_end`; the rest is as if it weren't there.
static TextView up_to(const String &p_subject, int32_t p_end) {
	// A negative end stands for the whole text. An end past the text does no harm, as substr stops
	// at the last letter.
	return p_end < 0 ? view(p_subject) : view(p_subject).substr(0, p_end);
}

Ref<RegExMatch> RegEx::search(const String &p_subject, int32_t p_offset, int32_t p_end) const {
	ERR_FAIL_COND_V_MSG(!is_valid(), nullptr, "This RegEx has no valid pattern.");
	ERR_FAIL_COND_V_MSG(p_offset < 0, nullptr, "RegEx search offset must be >= 0");
	std::vector<engine::Regex::Span> groups;
	// The offset is passed along rather than cut off the front, so that places count from the
	// start of the whole subject.
	const engine::Regex::Outcome outcome = regex->search(up_to(p_subject, p_end), p_offset, groups);
	// Giving up also returns null, as a miss does, but prints an error.
	ERR_FAIL_COND_V_MSG(outcome == engine::Regex::GAVE_UP, nullptr,
			"The pattern \"" + pattern + "\" needs too many steps on this text.");
	if (outcome == engine::Regex::NO_MATCH) {
		return nullptr;
	}
	Ref<RegExMatch> match;
	match.instantiate();
	match->subject = p_subject;
	for (const engine::Regex::Span &group : groups) {
		// Keeps the order of the groups; place 0 is the whole match, which the getters use by
		// default.
		match->places.push_back({group.start, group.end});
	}
	for (const auto &[name, group] : regex->names) {
		// Only groups that took part get a name entry. If several of them share a name, the last
		// one visited stays.
		if (groups[group].start >= 0) {
			match->names[name] = group;
		}
	}
	return match;
}

TypedArray<RegExMatch> RegEx::search_all(const String &p_subject, int32_t p_offset, int32_t p_end) const {
	TypedArray<RegExMatch> matches;
	// Matches don't overlap: `aa` in "aaaa" is found at 0 and at 2. Any null from search ends the
	// list, and what was found before is kept.
	for (Ref<RegExMatch> match = search(p_subject, p_offset, p_end); match.is_valid();) {
		matches.push_back(match);
		const int32_t end = match->get_end();
		// An empty match would be found again and again.
		match = search(p_subject, match->get_start() == end ? end + 1 : end, p_end);
	}
	return matches;
}

/// Adds the replacement with its `$1`, `${1}`, `$name` and `${name}` filled in; `$$` is a dollar sign. False when it
/// names a group that the pattern doesn't have.
static bool add_replacement(
		String &r_text, const String &p_replacement, const RegExMatch &p_match, const PackedStringArray &p_names) {
	// `rest` is eaten from the front: plain text up to a dollar sign, then the reference behind
	// it.
	TextView rest = view(p_replacement);
	while (!rest.empty()) {
		// Without a dollar sign, find gives npos, and the minimum turns that into the whole
		// remainder.
		const size_t dollar = std::min(rest.find(U'$'), rest.size());
		TextAccess::append(r_text, rest.substr(0, dollar));
		rest.remove_prefix(dollar);
		if (rest.starts_with(U"$$")) {
			r_text += U'$';
			rest.remove_prefix(2);
			continue;
		}
		if (rest.empty()) {
			break;
		}
		const bool braces = rest.starts_with(U"${");
		rest.remove_prefix(braces ? 2 : 1);
		size_t length = 0;
		// The first letter decides how far the name reaches. A digit takes digits only, so `$1a`
		// is group 1 followed by an "a"; otherwise all word letters belong to the name.
		const bool number = !rest.empty() && engine::is_digit(rest[0]);
		while (length < rest.size() && (number ? engine::is_digit(rest[length]) : engine::is_word(rest[length]))) {
			length++;
		}
		const String group = engine::text(rest.substr(0, length));
		rest.remove_prefix(length);
		const bool closed = !braces || rest.starts_with(U'}');
		// Names are checked against the pattern, not the match, so a known group that took no part
		// fills in empty text. A dollar sign with no name behind it has an empty name and fails
		// unless the pattern knows one.
		const bool known = number ? group.to_int() <= p_match.get_group_count() : p_names.has(group);
		if (!closed || !known) {
			return false;
		}
		// Drops the closing brace: true counts as 1, false as 0.
		rest.remove_prefix(braces);
		r_text += number ? p_match.get_string(group.to_int()) : p_match.get_string(group);
	}
	return true;
}

String RegEx::sub(
		const String &p_subject, const String &p_replacement, bool p_all, int32_t p_offset, int32_t p_end) const {
	ERR_FAIL_COND_V_MSG(!is_valid(), String(), "This RegEx has no valid pattern.");
	String made;
	// `kept` is how far the subject has been copied, `from` is where the next search starts. They
	// part after an empty match: the search skips a letter, but that letter is still copied.
	// Replacing every `b` in "abcb" with "x" adds "a", "x", "c", "x".
	int32_t kept = 0;
	int32_t from = p_offset;
	do {
		const Ref<RegExMatch> match = search(p_subject, from, p_end);
		if (match.is_null()) {
			break;
		}
		const int32_t start = match->get_start();
		const int32_t end = match->get_end();
		TextAccess::append(made, view(p_subject).substr(kept, start - kept));
		// One bad reference throws away the whole result, including earlier replacements.
		ERR_FAIL_COND_V_MSG(!add_replacement(made, p_replacement, **match, get_names()), String(),
				"The replacement \"" + p_replacement + "\" names a group that the pattern doesn't have.");
		kept = end;
		from = start == end ? end + 1 : end;
	} while (p_all);
	// Adds everything after the last match, also what lies beyond p_end. With no match this is the
	// whole subject.
	TextAccess::append(made, view(p_subject).substr(kept));
	return made;
}

void RegEx::_bind_methods() {
	ClassDB::bind_static_method(
			"RegEx", D_METHOD("create_from_string", "pattern", "show_error"), &RegEx::create_from_string, DEFVAL(true));
	ClassDB::bind_method(D_METHOD("clear"), &RegEx::clear);
	ClassDB::bind_method(D_METHOD("compile", "pattern", "show_error"), &RegEx::compile, DEFVAL(true));
	ClassDB::bind_method(D_METHOD("search", "subject", "offset", "end"), &RegEx::search, DEFVAL(0), DEFVAL(-1));
	ClassDB::bind_method(D_METHOD("search_all", "subject", "offset", "end"), &RegEx::search_all, DEFVAL(0), DEFVAL(-1));
	ClassDB::bind_method(D_METHOD("sub", "subject", "replacement", "all", "offset", "end"), &RegEx::sub, DEFVAL(false),
			DEFVAL(0), DEFVAL(-1));
	ClassDB::bind_method(D_METHOD("is_valid"), &RegEx::is_valid);
	ClassDB::bind_method(D_METHOD("get_pattern"), &RegEx::get_pattern);
	ClassDB::bind_method(D_METHOD("get_group_count"), &RegEx::get_group_count);
	ClassDB::bind_method(D_METHOD("get_names"), &RegEx::get_names);
}
