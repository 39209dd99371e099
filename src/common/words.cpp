// Values, nodes and settings in words; see the header.
#include "common/words.h"

#include "common/addon_script.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/values.h"
#include "sc_machine_base.h"

#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <cmath>
#include <vector>

// ---- Items ----

static bool is_item(const Object *p_object) {
	static SCAddonScript item_script("item.gd");
	return item_script.is_script_of(p_object);
}

Object *item_held_in(const Variant &p_value) {
	static SCAddonScript stack_script("item_stack.gd");
	Object *object = live_object(p_value);
	Object *item = stack_script.is_script_of(object) ? live_object(object->get(SC_NAME("item"))) : object;
	return is_item(item) ? item : nullptr;
}

// ---- Values ----

static String hex_digits(const Color &p_color, bool p_with_alpha) {
	String digits;
	for (int i = 0; i < (p_with_alpha ? 4 : 3); i++) {
		digits += vformat("%02x", std::clamp<int64_t>(nearest_whole(p_color[i] * 255.0), 0, 255));
	}
	return "#" + digits;
}

static String object_text(const Variant &p_value) {
	Object *object = live_object(p_value);
	if (!object) {
		return String();
	}
	if (const Node *node = Object::cast_to<Node>(object)) {
		return node->get_name();
	}
	if (Object *item = item_held_in(p_value)) {
		return item->call(SC_NAME("shown_name"));
	}
	if (const Resource *resource = Object::cast_to<Resource>(object)) {
		// One that lies within another file doesn't go by that file's name.
		const String path = resource->get_path();
		return path.is_empty() || path.contains("::") ? resource->get_name() : path.get_file();
	}
	return p_value.stringify();
}

/// The parts of a vector, each worded by p_word, in brackets. Empty for anything else.
template <typename F>
static String vector_text(const Variant &p_value, F &&p_word) {
	if (p_value.get_type() == Variant::VECTOR2) {
		const Vector2 value = p_value;
		return vformat("(%s, %s)", p_word(value.x), p_word(value.y));
	}
	if (p_value.get_type() == Variant::VECTOR3) {
		const Vector3 value = p_value;
		return vformat("(%s, %s, %s)", p_word(value.x), p_word(value.y), p_word(value.z));
	}
	return String();
}

String text_of(const Variant &p_value) {
	switch (p_value.get_type()) {
		case Variant::NIL: return String();
		case Variant::FLOAT: return format_number(p_value);
		case Variant::VECTOR2:
		case Variant::VECTOR3: return vector_text(p_value, [](double p_part) { return format_number(p_part); });
		case Variant::COLOR: {
			const Color color = p_value;
			return hex_digits(color, color.a < 1);
		}
		case Variant::OBJECT: return object_text(p_value);
		default: return p_value.stringify();
	}
}

String said(const Variant &p_value) {
	if (p_value.get_type() != Variant::COLOR) {
		return text_of(p_value);
	}
	const Color color = p_value;
	const String digits = hex_digits(color, false);
	return color.a < 1 ? vformat("%s at %d%% opacity", digits, nearest_whole(color.a * 100.0)) : digits;
}

static String minutes_and_seconds(int64_t p_seconds) { return vformat("%d:%02d", p_seconds / 60, p_seconds % 60); }

/// A form made of zeros: as many decimals as stand behind the point, or a whole number of at least so many digits.
static String number_like(double p_number, const String &p_zeros) {
	if (p_zeros.contains(".")) {
		const int64_t decimals = p_zeros.length() - p_zeros.find(".") - 1;
		return unsigned_nothing(String::num(p_number, decimals).pad_decimals(decimals));
	}
	const int64_t whole = nearest_whole(p_number);
	const String digits = String::num_int64(whole).trim_prefix("-").lpad(p_zeros.length(), "0");
	return whole < 0 ? "-" + digits : digits;
}

static String number_shown_as(const Variant &p_value, const String &p_how) {
	const double number = p_value;
	const double time = std::max(number, 0.0);
	if (p_how == "mm:ss" || p_how == "m:ss") {
		return minutes_and_seconds(whole_number(time));
	}
	if (p_how == "mm:ss left" || p_how == "m:ss left") {
		// A countdown shows its last second until it is over.
		return minutes_and_seconds(std::max<int64_t>(whole_number(std::ceil(time - 0.0001)), 0));
	}
	if (p_how == "%") {
		return vformat("%d%%", nearest_whole(number * 100));
	}
	if (p_how == "h:mm:ss" || p_how == "hh:mm:ss") {
		const int64_t seconds = whole_number(time);
		return vformat("%d:%02d:%02d", seconds / 3600, seconds / 60 % 60, seconds % 60);
	}
	if (p_how.is_valid_float() && p_how.replace("0", "").replace(".", "").is_empty()) {
		return number_like(number, p_how);
	}
	return text_of(p_value);
}

namespace {

/// How a value is worded for the player.
struct Wording {
	const String how;
	/// Who shows it in the player's language. Null for words that the game itself compares.
	const Node *shown_by = nullptr;
	/// The lists and tables that the value lies in. One that holds itself is worded once.
	std::vector<Variant> around = {};

	String of(const Variant &p_value);
	String of_all_in(const Variant &p_value);
	String translated(const String &p_name) const { return shown_by ? shown_by->atr(p_name) : p_name; }
};

} // namespace

String Wording::of_all_in(const Variant &p_value) {
	for (const Variant &each : around) {
		if (UtilityFunctions::is_same(each, p_value)) {
			return "...";
		}
	}
	around.push_back(p_value);
	PackedStringArray parts;
	if (p_value.get_type() == Variant::ARRAY) {
		const Array list = p_value;
		for (int64_t i = 0; i < list.size(); i++) {
			parts.push_back(of(list[i]));
		}
	} else {
		const Dictionary table = p_value;
		const Array keys = table.keys();
		for (int64_t i = 0; i < keys.size(); i++) {
			parts.push_back(translated(text_of(keys[i])) + ": " + of(table[keys[i]]));
		}
	}
	around.pop_back();
	return String(", ").join(parts);
}

String Wording::of(const Variant &p_value) {
	switch (p_value.get_type()) {
		case Variant::ARRAY:
		case Variant::DICTIONARY: return of_all_in(p_value);
		case Variant::VECTOR2:
		case Variant::VECTOR3:
			return how.is_empty() ? text_of(p_value) : vector_text(p_value, [&](double p_part) { return of(p_part); });
		case Variant::INT:
		case Variant::FLOAT: return how.is_empty() ? text_of(p_value) : number_shown_as(p_value, how);
		default: return translated(text_of(p_value));
	}
}

String shown_as(const Variant &p_value, const String &p_how) { return Wording{p_how}.of(p_value); }

/// What stands for {name} or {name:how}.
static String placeholder_text(const String &p_placeholder, SCMachineBase *p_machine, const Node *p_target,
		const Dictionary &p_also, const Node *p_shown_by) {
	const String inside = p_placeholder.substr(1, p_placeholder.length() - 2);
	const int64_t colon = inside.find(":");
	const String name = colon < 0 ? inside : inside.substr(0, colon);
	Wording wording{colon < 0 ? String() : inside.substr(colon + 1), p_shown_by};
	if (name == "target") {
		return p_target ? wording.translated(p_target->get_name()) : String("?");
	}
	if (p_also.has(name)) {
		return p_also[name].stringify();
	}
	if (p_machine && p_machine->has_value(name)) {
		return wording.of(p_machine->get_value(name));
	}
	return p_placeholder;
}

static String filled_in(const String &p_line, SCMachineBase *p_machine, const Node *p_target, const Dictionary &p_also,
		const Node *p_shown_by) {
	String filled;
	int64_t read = 0;
	while (read < p_line.length()) {
		const int64_t open = p_line.find("{", read);
		const int64_t close = open < 0 ? -1 : p_line.find("}", open);
		if (close < 0) {
			break;
		}
		// Of "{a {b}" only "{b}" is a placeholder.
		const int64_t start = p_line.rfind("{", close);
		filled += p_line.substr(read, start - read);
		filled += placeholder_text(p_line.substr(start, close + 1 - start), p_machine, p_target, p_also, p_shown_by);
		read = close + 1;
	}
	return filled + p_line.substr(read);
}

String fill_in(const String &p_line, SCMachineBase *p_machine, const Node *p_target, const Dictionary &p_also) {
	return filled_in(p_line, p_machine, p_target, p_also, nullptr);
}

String fill_in_translated(
		const String &p_line, SCMachineBase *p_machine, const Node *p_target, const Node *p_shown_by) {
	const String translated = p_shown_by->atr(p_line);
	// The engine translates a name that stands alone.
	const bool is_mere_value = translated.begins_with("{") && translated.find("}") == translated.length() - 1;
	const String filled =
			filled_in(translated, p_machine, p_target, Dictionary(), is_mere_value ? nullptr : p_shown_by);
	return filled == translated && !p_line.contains("{") ? p_line : filled;
}

String kind_in_words(const Variant &p_value) {
	const bool is_object = p_value.get_type() == Variant::OBJECT;
	return is_object ? String(live_node(p_value) ? "a Node" : "a Resource") : type_in_words(p_value.get_type());
}

String type_in_words(Variant::Type p_type) {
	switch (p_type) {
		case Variant::NIL: return "nothing";
		case Variant::BOOL: return "a bool";
		case Variant::INT: return "an int";
		case Variant::FLOAT: return "a float";
		case Variant::STRING:
		case Variant::STRING_NAME: return "a String";
		case Variant::VECTOR2:
		case Variant::VECTOR2I: return "a Vector2";
		case Variant::VECTOR3:
		case Variant::VECTOR3I: return "a Vector3";
		case Variant::OBJECT: return "an Object";
		case Variant::ARRAY: return "an Array";
		default: return "a " + Variant::get_type_name(p_type);
	}
}

// ---- Parts of a summary ----

String name_of(const Node *p_node) {
	const String name = p_node ? String(p_node->get_name()) : String();
	// Most machines keep the name that the editor gives them all, or are simply called "Machine".
	const Node *parent = name.trim_prefix("SC").begins_with("Machine") ? p_node->get_parent() : nullptr;
	return parent ? vformat("%s/%s", parent->get_name(), name) : name;
}

String name_in_line(const NodePath &p_path, const String &p_otherwise) {
	if (p_path.is_empty()) {
		return p_otherwise;
	}
	if (p_path == no_node()) {
		return "an empty node variable";
	}
	const int64_t names = p_path.get_name_count();
	const StringName last = names > 0 ? p_path.get_name(names - 1) : StringName();
	if (last != SC_NAME("..")) {
		return last;
	}
	int64_t steps = 0;
	for (int64_t i = 0; i < names; i++) {
		steps += p_path.get_name(i) == SC_NAME("..");
	}
	// Paths start at the machine, whose parent is what it works on.
	switch (steps) {
		case 1: return "Self";
		case 2: return "Parent";
		case 3: return "Parent's parent";
		default: return vformat("the node %d up", steps - 1);
	}
}

String property_in_line(const StringName &p_property) {
	PackedStringArray parts = p_property.split(":");
	for (int64_t i = 0; i < parts.size(); i++) {
		parts[i] = parts[i].capitalize();
	}
	return String(" ").join(parts);
}

String name_or_pick_one(const StringName &p_name) { return p_name.is_empty() ? not_picked() : String(p_name); }

String carried_words(const Variant &p_value, const StringName &p_variable) {
	if (!p_variable.is_empty()) {
		return vformat(" carrying %s", p_variable);
	}
	return is_null_or_freed(p_value) ? String() : vformat(" carrying %s", said(p_value));
}

String how_to_declare(const StringName &p_variable) {
	return vformat("Add %s to its Variables, and tick Is Global if another machine counts it", p_variable);
}
