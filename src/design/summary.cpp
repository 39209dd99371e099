// The line that the editor shows for an action or a condition: its summary, with the variables that its settings are
// read from in square brackets, and "(pick one)" where an empty setting left a gap.
//
// A kind words its summary from its settings and knows nothing of variables. So the line is found from outside: a
// recognisable marker goes into a setting, the summary is asked for again, and where the marker shows is where the
// variable's name belongs. A setting that the summary words in its own way is found by comparing the lines; one that
// can't be found is named behind the line. Every setting is put back before the line is returned.
//
// Number settings are marked with 99NNC: NN is the setting's number, C the part of a vector from 1 to 3.
#include "common/names.h"
#include "common/words.h"
#include "sc_action.h"

#include <godot_cpp/classes/reg_ex.hpp>
#include <godot_cpp/classes/reg_ex_match.hpp>
#include <godot_cpp/variant/typed_dictionary.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <vector>

// ---- Markers ----

static String gap_marker() { return String::utf8("¤gap¤"); }
static String text_marker(int p_number) { return vformat(String::utf8("¤marked%d¤"), p_number); }
static String marker_digits(int p_number) { return vformat("99%02d", p_number % 100); }

static Ref<RegEx> pattern(const String &p_text) { return RegEx::create_from_string(p_text); }

static Ref<RegEx> any_marker() { return pattern("-?99\\d\\d[123](\\.\\d+)?"); }

Variant SCMachineAction::_marker_for(const Variant &like, int number) {
	const int base = 99000 + 10 * (number % 100);
	switch (like.get_type()) {
		case Variant::BOOL: return !like.booleanize();
		case Variant::INT: return base + 1;
		case Variant::FLOAT: return base + 1.0;
		case Variant::STRING:
		case Variant::STRING_NAME: return text_marker(number);
		case Variant::VECTOR2: return Vector2(base + 1, base + 2);
		case Variant::VECTOR3: return Vector3(base + 1, base + 2, base + 3);
		case Variant::COLOR: return Color(0.123456, 0.654321, 0.111111, 0.987654);
		case Variant::NODE_PATH: return NodePath(text_marker(number));
		default: return Variant();
	}
}

String SCMachineAction::_marker_named(const String &line, int number, const String &name) {
	if (line.contains(text_marker(number))) {
		return line.replace(text_marker(number), name);
	}
	const String digits = marker_digits(number);
	if (!line.contains(digits)) {
		return line;
	}
	const Ref<RegEx> vector = pattern(vformat("\\(-?%s1(\\.\\d+)?, -?%s2[^()]*\\)", digits, digits));
	const String literal = name.replace("$", "$$");
	if (vector->search(line).is_valid()) {
		return vector->sub(line, literal, true);
	}
	return pattern(vformat("(?<![\\d.])-?%s1(\\.0+)?(?![\\d.])", digits))->sub(line, literal, true);
}

// ---- Comparing lines ----

/// A piece of a line and what goes in its place.
static Array span(int64_t p_start, int64_t p_length, const String &p_text) {
	return Array::make(p_start, p_length, p_text);
}

static bool are_yes_and_no(const String &p_a, const String &p_b) {
	static constexpr const char *pairs[][2] = {{"true", "false"}, {"yes", "no"}, {"on", "off"}};
	for (const auto &[yes, no] : pairs) {
		if ((p_a == yes && p_b == no) || (p_a == no && p_b == yes)) {
			return true;
		}
	}
	return false;
}

Array SCMachineAction::_yes_or_no_that_changed(const String &said, const String &marked, const String &name) {
	const PackedStringArray words = said.split(" ");
	const PackedStringArray marked_words = marked.split(" ");
	if (words.size() != marked_words.size()) {
		return Array();
	}
	Array changed;
	int64_t start = 0;
	for (int64_t i = 0; i < words.size(); i++) {
		if (words[i] != marked_words[i]) {
			if (!changed.is_empty() || !are_yes_and_no(words[i], marked_words[i])) {
				return Array();
			}
			changed = span(start, words[i].length(), name);
		}
		start += words[i].length() + 1;
	}
	return changed;
}

static bool belongs_to_number(char32_t p_letter) {
	return (p_letter >= '0' && p_letter <= '9') || p_letter == '-' || p_letter == '.';
}

Array SCMachineAction::_part_that_changed(const String &said, const String &marked, const String &name) {
	constexpr int64_t LONGEST_INSERTED = 60;
	constexpr int64_t LONGEST_CHANGED = 40;
	if (said == marked) {
		return Array();
	}
	// What the two lines begin and end with alike.
	int64_t start = 0;
	while (start < said.length() && start < marked.length() && said[start] == marked[start]) {
		start++;
	}
	const int64_t most = std::min(said.length(), marked.length()) - start;
	int64_t end = 0;
	while (end < most && said[said.length() - 1 - end] == marked[marked.length() - 1 - end]) {
		end++;
	}

	// The marker may have made words appear that the line didn't have.
	if (start + end == said.length()) {
		const String inserted = marked.substr(start, marked.length() - end - start);
		if (inserted.length() <= LONGEST_INSERTED) {
			if (any_marker()->search(inserted).is_valid()) {
				return span(start, 0, any_marker()->sub(inserted, name.replace("$", "$$"), true));
			}
			if (inserted.contains(text_marker(0))) {
				return span(start, 0, inserted.replace(text_marker(0), name));
			}
		}
	}

	// Two numbers may share digits: take each number whole, and a vector with its brackets.
	while (start > 0 && belongs_to_number(said[start - 1])) {
		start--;
	}
	while (end > 0 && belongs_to_number(said[said.length() - end])) {
		end--;
	}
	if (start > 0 && end > 0 && said[start - 1] == '(' && said[said.length() - end] == ')') {
		start--;
		end--;
	}
	const int64_t length = said.length() - start - end;
	return length >= 1 && length <= LONGEST_CHANGED ? span(start, length, name) : Array();
}

static String replace_span(const String &p_line, const Array &p_span) {
	const int64_t start = p_span[0];
	const int64_t length = p_span[1];
	return p_line.substr(0, start) + String(p_span[2]) + p_line.substr(start + length);
}

String SCMachineAction::_swap_the_part_that_changed(const String &said, const String &marked, const String &name) {
	const Array part = _part_that_changed(said, marked, name);
	return part.is_empty() ? said : replace_span(said, part);
}

// ---- What the settings are ----

static String summary_of(Object *p_object) { return p_object->call(SC_NAME("summary")); }

/// The first property of that name, or an empty table.
static Dictionary property_called(const Object *p_object, const StringName &p_name) {
	const TypedArray<Dictionary> properties = p_object->get_property_list();
	for (int64_t i = 0; i < properties.size(); i++) {
		const Dictionary property = properties[i];
		if (StringName(property["name"]) == p_name) {
			return property;
		}
	}
	return Dictionary();
}

bool SCMachineAction::_has_setting(const Object *object, const StringName &setting) {
	ERR_FAIL_NULL_V(object, false);
	return !property_called(object, setting).is_empty();
}

Dictionary SCMachineAction::variables_behind(const Object *object) {
	Dictionary behind = TypedDictionary<StringName, StringName>();
	if (!object) {
		return behind;
	}
	const TypedArray<StringName> naming_variables_to_read = naming_settings(object)[0];
	for (const StringName name : naming_variables_to_read) {
		const StringName variable = object->get(name), setting = name.trim_suffix("_variable");
		if (!variable.is_empty() && setting != name && _has_setting(object, setting)) {
			behind[setting] = variable;
		}
	}
	return behind;
}

PackedInt64Array SCMachineAction::_choices_of(const Object *object, const StringName &setting) {
	PackedInt64Array choices;
	ERR_FAIL_NULL_V(object, choices);
	const Dictionary property = property_called(object, setting);
	if (property.is_empty() || (int64_t)property["type"] != Variant::INT ||
			(int64_t)property["hint"] != PROPERTY_HINT_ENUM) {
		return choices;
	}
	int64_t next = 0;
	for (const String &item : String(property["hint_string"]).split(",")) {
		const int64_t value = item.contains(":") ? item.get_slice(":", 1).to_int() : next;
		choices.push_back(value);
		next = value + 1;
	}
	return choices;
}

// ---- Marking one setting ----

Array SCMachineAction::_line_marked(Object *object, const StringName &setting, int number) {
	ERR_FAIL_NULL_V(object, Array());
	const Variant current = object->get(setting);
	const PackedInt64Array choices = _choices_of(object, setting);
	const bool is_bool = current.get_type() == Variant::BOOL;
	const bool marks = !is_bool && choices.is_empty();

	std::vector<Variant> candidates;
	if (is_bool) {
		candidates.push_back(!current.booleanize());
	} else if (!marks) {
		for (const int64_t choice : choices) {
			if (choice != (int64_t)current) {
				candidates.push_back(choice);
			}
		}
	} else {
		const Variant marker = _marker_for(current, number);
		if (marker.get_type() == Variant::NIL) {
			return Array();
		}
		candidates.push_back(marker);
		switch (current.get_type()) {
			case Variant::INT:
			case Variant::FLOAT:
			case Variant::VECTOR2:
			case Variant::VECTOR3: {
				// A summary may show the number turned round, as in "3 down" for -3.
				Variant negative;
				bool is_valid = false;
				Variant::evaluate(Variant::OP_MULTIPLY, marker, -1, negative, is_valid);
				candidates.push_back(negative);
				break;
			}
			default: break;
		}
	}

	const String before = summary_of(object);
	String changed = before;
	for (const Variant &candidate : candidates) {
		object->set(setting, candidate);
		const String line = summary_of(object);
		object->set(setting, current);
		if (marks && _marker_named(line, number, "") != line) {
			return Array::make(line, true, candidate, false);
		}
		if (changed == before) {
			changed = line;
		}
	}
	const bool can_compare = is_bool ? !_yes_or_no_that_changed(before, changed, "").is_empty() : marks;
	return Array::make(changed, false, Variant(), can_compare);
}

// ---- The line with its variables ----

namespace {

struct BoundSetting {
	StringName name;
	Variant value;
	/// What stands in the line for it: the variable's name in square brackets.
	String shown;
	int number;
	/// For a marked setting.
	Variant marker;
};

struct BoundSettings {
	std::vector<BoundSetting> marked;
	std::vector<BoundSetting> compared;
	std::vector<BoundSetting> found_by_text;
	/// Those with no place in the line, named behind it.
	PackedStringArray behind_the_line;

	void name_behind(const BoundSetting &p_setting) {
		behind_the_line.push_back(
				vformat("%s: %s", String(p_setting.name).trim_suffix("_path").capitalize(), p_setting.shown));
	}
};

} // namespace

/// Values that can't be marked but that a line shows as text.
static bool is_found_by_text(Variant::Type p_type) {
	switch (p_type) {
		case Variant::VECTOR2I:
		case Variant::RECT2:
		case Variant::RECT2I:
		case Variant::VECTOR3I:
		case Variant::TRANSFORM2D:
		case Variant::VECTOR4:
		case Variant::VECTOR4I:
		case Variant::PLANE:
		case Variant::QUATERNION:
		case Variant::AABB:
		case Variant::BASIS:
		case Variant::TRANSFORM3D:
		case Variant::PROJECTION: return true;
		default: return false;
	}
}

/// Tries each setting by itself and sorts it by how its place in the line can be found.
static BoundSettings sort_settings(Object *p_object, const Dictionary &p_behind, const String &p_said) {
	BoundSettings sorted;
	const Array names = p_behind.keys();
	for (int i = 0; i < (int)names.size(); i++) {
		BoundSetting setting = {names[i], p_object->get(names[i]), vformat("[%s]", p_behind[names[i]]), i, Variant()};
		const Array tried = SCMachineAction::_line_marked(p_object, setting.name, i);
		if (tried.is_empty()) {
			if (is_found_by_text(setting.value.get_type())) {
				sorted.found_by_text.push_back(setting);
			}
			continue;
		}
		if (String(tried[0]) == p_said) {
			continue; // The summary doesn't depend on it.
		}
		if (tried[1].booleanize()) {
			setting.marker = tried[2];
			sorted.marked.push_back(setting);
		} else if (tried[3].booleanize()) {
			sorted.compared.push_back(setting);
		} else {
			sorted.name_behind(setting);
		}
	}
	return sorted;
}

/// Where the setting shows, found by changing it and comparing the lines; empty when that isn't clear.
static Array find_by_comparing(Object *p_object, const BoundSetting &p_setting, const String &p_line) {
	constexpr int64_t LONGEST_TRUSTED = 14;
	if (p_setting.value.get_type() == Variant::COLOR) {
		const String text = said(p_setting.value);
		if (const int64_t at = p_line.find(text); at >= 0) {
			return span(at, text.length(), p_setting.shown);
		}
	}
	p_object->set(p_setting.name, SCMachineAction::_marker_for(p_setting.value, 0));
	const String changed = summary_of(p_object);
	p_object->set(p_setting.name, p_setting.value);
	const Array part = p_setting.value.get_type() == Variant::BOOL
			? SCMachineAction::_yes_or_no_that_changed(p_line, changed, p_setting.shown)
			: SCMachineAction::_part_that_changed(p_line, changed, p_setting.shown);
	return !part.is_empty() && (int64_t)part[1] <= LONGEST_TRUSTED ? part : Array();
}

/// From the right, so that what is still to come stays in its place. Of two that overlap, the right one is taken.
static String replace_spans(String p_line, std::vector<Array> p_spans) {
	std::stable_sort(p_spans.begin(), p_spans.end(),
			[](const Array &a, const Array &b) { return (int64_t)a[0] > (int64_t)b[0]; });
	int64_t limit = p_line.length() + 1;
	for (const Array &each : p_spans) {
		if ((int64_t)each[0] + (int64_t)each[1] <= limit) {
			p_line = replace_span(p_line, each);
			limit = each[0];
		}
	}
	return p_line;
}

String SCMachineAction::summary_with_variables(Object *object, const String &said) {
	if (!object || said.is_empty() || !object->has_method(SC_NAME("summary"))) {
		return said;
	}
	const Dictionary behind = variables_behind(object);
	if (behind.is_empty()) {
		return said;
	}
	BoundSettings settings = sort_settings(object, behind, said);

	// All markers at once: one summary shows the places of all marked settings.
	for (const BoundSetting &each : settings.marked) {
		object->set(each.name, each.marker);
	}
	String line = summary_of(object);
	std::vector<Array> spans;
	for (const BoundSetting &each : settings.compared) {
		const Array found = find_by_comparing(object, each, line);
		if (found.is_empty()) {
			settings.name_behind(each);
		} else {
			spans.push_back(found);
		}
	}
	for (const BoundSetting &each : settings.found_by_text) {
		const String text = ::said(each.value);
		const int64_t at = text.is_empty() ? -1 : line.find(text);
		if (at < 0) {
			settings.name_behind(each);
		} else {
			spans.push_back(span(at, text.length(), each.shown));
		}
	}
	for (const BoundSetting &each : settings.marked) {
		object->set(each.name, each.value);
	}

	line = replace_spans(line, std::move(spans));
	for (const BoundSetting &each : settings.marked) {
		line = _marker_named(line, each.number, each.shown);
	}
	if (!settings.behind_the_line.is_empty()) {
		line += vformat(" (%s)", String(", ").join(settings.behind_the_line));
	}
	return line;
}

// ---- The whole line ----

bool SCMachineAction::has_a_hole(const String &line) {
	return line.contains("  ") || line.contains(" ,") || line.begins_with(" ") || line.ends_with(" ") ||
			pattern("\\s(sends|to|at|of|by|in|on|their|=)$")->search(line).is_valid();
}

/// The empty names and files that may have left a gap in the summary.
static std::vector<StringName> find_holes(Object *p_object) {
	Array optional;
	if (p_object->has_method(SC_NAME("optional_names"))) {
		optional = p_object->call(SC_NAME("optional_names"));
	}
	std::vector<StringName> holes;
	const TypedArray<Dictionary> properties = p_object->get_property_list();
	for (int64_t i = 0; i < properties.size(); i++) {
		const Dictionary property = properties[i];
		const StringName name = property["name"];
		const int64_t type = property["type"];
		const bool is_named = type == Variant::STRING_NAME ||
				(type == Variant::STRING && (int64_t)property["hint"] == PROPERTY_HINT_FILE);
		if (is_named && ((int64_t)property["usage"] & PROPERTY_USAGE_EDITOR) && name != SC_NAME("display_name") &&
				!name.ends_with("_variable") && !optional.has(name) && p_object->get(name).stringify().is_empty()) {
			holes.push_back(name);
		}
	}
	return holes;
}

static void fill_holes(Object *p_object, const std::vector<StringName> &p_holes, const String &p_text) {
	for (const StringName &hole : p_holes) {
		const bool is_name = p_object->get(hole).get_type() == Variant::STRING_NAME;
		p_object->set(hole, is_name ? Variant(StringName(p_text)) : Variant(p_text));
	}
}

String SCMachineAction::shown_line(Object *object) {
	if (!object) {
		return String();
	}
	const String line = summary_with_variables(object, summary_of(object));
	if (!has_a_hole(line)) {
		return line;
	}
	const std::vector<StringName> holes = find_holes(object);
	fill_holes(object, holes, gap_marker());
	const String gapped = summary_with_variables(object, summary_of(object));
	fill_holes(object, holes, String());
	return gapped.contains(gap_marker()) ? gapped.replace(gap_marker(), not_picked()) : line;
}
