// Settings that are read from the machine's variables while the game runs.
//
// Before an action is entered or a condition asked, each setting that names a variable gets the variable's value. What
// was typed in beside it is kept, says which type the setting needs, and comes back when the variable can't be used.
// Actions and conditions are shared by all machines, so the values are read again each time.
#include "common/engine_bridge.h"
#include "common/name_map.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/setting_reader.h"
#include "common/values.h"
#include "common/warnings.h"
#include "common/words.h"
#include "design/followed_variables.h"
#include "design/inspector.h"
#include "design/naming.h"
#include "sc_action.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <cmath>
#include <set>
#include <tuple>

// ---- What fits what ----

/// Something of that type, where nothing but the type counts.
static Variant any_of(int64_t p_type) { return UtilityFunctions::type_convert(Variant(), p_type); }

static bool all_fit(int64_t p_type, const Array &p_held) {
	if (p_type == Variant::NIL || p_type == Variant::OBJECT) {
		return true;
	}
	const Variant one = any_of(p_type);
	for (const Variant &each : p_held) {
		if (!SCMachineAction::can_fit(one, each)) {
			return false;
		}
	}
	return true;
}

static bool elements_fit(const Variant &p_typed, const Variant &p_held) {
	if (p_typed.get_type() == Variant::ARRAY) {
		const Array typed = p_typed, held = p_held;
		return typed.is_same_typed(held) || all_fit(typed.get_typed_builtin(), held);
	}
	if (p_typed.get_type() == Variant::DICTIONARY) {
		const Dictionary typed = p_typed, held = p_held;
		return typed.is_same_typed(held) ||
				(all_fit(typed.get_typed_key_builtin(), held.keys()) &&
						all_fit(typed.get_typed_value_builtin(), held.values()));
	}
	return true;
}

bool SCMachineAction::can_fit(const Variant &typed_in, const Variant &held) {
	if (is_null_or_freed(typed_in) || is_null_or_freed(held)) {
		return true;
	}
	if (typed_in.get_type() == held.get_type()) {
		return elements_fit(typed_in, held);
	}
	switch (typed_in.get_type()) {
		case Variant::BOOL:
		case Variant::INT:
		case Variant::FLOAT: return is_number_or_bool(held);
		case Variant::STRING:
		case Variant::STRING_NAME: return true;
		case Variant::VECTOR2:
		case Variant::VECTOR3:
		case Variant::VECTOR2I:
		case Variant::VECTOR3I: return is_vector(held) || live_node(held);
		default: return is_list(typed_in) && is_list(held);
	}
}

/// Objects stay as they are, and the list itself sees to their class.
static Variant as_element(int64_t p_type, const Variant &p_held) {
	return p_type == Variant::NIL || p_type == Variant::OBJECT
			? p_held
			: UtilityFunctions::type_convert(SCMachineAction::fitted_to(any_of(p_type), p_held), p_type);
}

/// A script's `Array[int]` takes no list that isn't of that type, though each number in it would do. Variables hold such lists.
static Variant with_the_elements_of(const Variant &p_typed, const Variant &p_held) {
	if (p_typed.get_type() == Variant::ARRAY) {
		const Array typed = p_typed, held = p_held;
		if (!typed.is_typed() || typed.is_same_typed(held)) {
			return p_held;
		}
		Array turned;
		for (const Variant &each : held) {
			turned.push_back(as_element(typed.get_typed_builtin(), each));
		}
		return Array(turned, typed.get_typed_builtin(), typed.get_typed_class_name(), typed.get_typed_script());
	}
	if (p_typed.get_type() == Variant::DICTIONARY) {
		const Dictionary typed = p_typed, held = p_held;
		if (!typed.is_typed() || typed.is_same_typed(held)) {
			return p_held;
		}
		Dictionary turned;
		for (const Variant &key : held.keys()) {
			turned[as_element(typed.get_typed_key_builtin(), key)] =
					as_element(typed.get_typed_value_builtin(), held[key]);
		}
		return Dictionary(turned, typed.get_typed_key_builtin(), typed.get_typed_key_class_name(),
				typed.get_typed_key_script(), typed.get_typed_value_builtin(), typed.get_typed_value_class_name(),
				typed.get_typed_value_script());
	}
	return p_held;
}

Variant SCMachineAction::fitted_to(const Variant &typed_in, const Variant &held) {
	if (is_null_or_freed(typed_in)) {
		return held;
	}
	if (typed_in.get_type() == held.get_type()) {
		return with_the_elements_of(typed_in, held);
	}
	switch (typed_in.get_type()) {
		case Variant::BOOL: return is_number_or_bool(held) ? Variant(held.booleanize()) : held;
		case Variant::INT: return is_number_or_bool(held) ? Variant(nearest_whole(as_number(held))) : held;
		case Variant::FLOAT: return is_number_or_bool(held) ? Variant(as_number(held)) : held;
		case Variant::STRING: return ::text_of(held);
		case Variant::STRING_NAME: return StringName(::text_of(held));
		case Variant::VECTOR2: return is_vector(held) || live_node(held) ? Variant(to_vector2(held)) : held;
		case Variant::VECTOR3: return is_vector(held) || live_node(held) ? Variant(to_vector3(held)) : held;
		case Variant::VECTOR2I:
			return is_vector(held) || live_node(held) ? Variant(Vector2i(to_vector2(held).round())) : held;
		case Variant::VECTOR3I:
			return is_vector(held) || live_node(held) ? Variant(Vector3i(to_vector3(held).round())) : held;
		default:
			return is_list(typed_in) && is_list(held)
					? with_the_elements_of(typed_in, UtilityFunctions::type_convert(held, typed_in.get_type()))
					: held;
	}
}

// ---- Reading the settings ----

/// The engine would leave such a setting as it is, with what another machine read into it.
static bool is_never_empty(const Variant &p_typed) {
	return is_number_or_bool(p_typed) || is_vector(p_typed) || p_typed.get_type() == Variant::COLOR;
}

/// Whether turning the value into the typed one's kind of number would change what it says: true isn't 1, 55 isn't true, and
/// neither 2.5 nor a very long number survives a change of kind.
static bool is_lost_in(const Variant &p_typed, const Variant &p_held) {
	if (p_typed.get_type() == p_held.get_type() || !is_number_or_bool(p_typed) || !is_number_or_bool(p_held)) {
		return false;
	}
	if (!is_number(p_typed) || !is_number(p_held)) {
		return true;
	}
	const bool is_whole = p_held.get_type() == Variant::INT;
	return is_whole ? whole_number(as_number(p_held)) != (int64_t)p_held
					: (double)nearest_whole(p_held) != (double)p_held;
}

/// Whether the variable holds three numbers, in itself or as a node's place, and the typed-in value has only two.
static bool is_cut_short(const Variant &p_typed, const Variant &p_held) {
	return p_typed.get_type() == Variant::VECTOR2 &&
			(p_held.get_type() == Variant::VECTOR3 || p_held.get_type() == Variant::VECTOR3I ||
					Object::cast_to<Node3D>(live_object(p_held)));
}

/// What 0 / 0 in a formula gives is no number, and one such place, turn or colour would spoil a node for good. A single number
/// may be without end, since a wait may last for ever.
static bool is_no_number(const Variant &p_value) {
	switch (p_value.get_type()) {
		case Variant::FLOAT: return std::isnan((double)p_value);
		case Variant::VECTOR2: return !((Vector2)p_value).is_finite();
		case Variant::VECTOR3: return !((Vector3)p_value).is_finite();
		case Variant::COLOR: {
			const Color color = p_value;
			return !std::isfinite(color.r + color.g + color.b + color.a);
		}
		default: return false;
	}
}

static Variant with_zeros_for_no_numbers(const Variant &p_value) {
	if (p_value.get_type() == Variant::FLOAT) {
		return 0.0;
	}
	if (p_value.get_type() == Variant::COLOR) {
		const Color color = p_value;
		return Color((float)finite_or_zero(color.r), (float)finite_or_zero(color.g), (float)finite_or_zero(color.b),
				(float)finite_or_zero(color.a));
	}
	const Vector3 parts = to_vector3(p_value);
	const Vector3 finite(finite_or_zero(parts.x), finite_or_zero(parts.y), finite_or_zero(parts.z));
	return p_value.get_type() == Variant::VECTOR2 ? Variant(Vector2(finite.x, finite.y)) : Variant(finite);
}

/// The value for a setting whose variable exists, or what was typed in when the two don't go together.
static Variant value_for(const Object *p_object, const StringName &p_setting, const StringName &p_variable,
		const Variant &p_held, const Variant &p_typed, SCMachineBase *p_machine) {
	if (p_typed.get_type() == Variant::NODE_PATH) {
		return SCMachineAction::path_to(p_machine, p_held);
	}
	if (is_no_number(p_held) && takes_from_variable(p_object, p_setting) != SCTakes::ANYTHING) {
		return value_for(p_object, p_setting, p_variable, with_zeros_for_no_numbers(p_held), p_typed, p_machine);
	}
	if (is_cut_short(p_typed, p_held) && takes_from_variable(p_object, p_setting) != SCTakes::NOTHING_ELSE) {
		return to_vector3(p_held);
	}
	const bool is_empty = is_null_or_freed(p_held);
	const bool is_lost = is_lost_in(p_typed, p_held);
	if (!is_lost && SCMachineAction::can_fit(p_typed, p_held) && !(is_empty && is_never_empty(p_typed))) {
		return SCMachineAction::fitted_to(p_typed, p_held);
	}
	const SCTakes takes = takes_from_variable(p_object, p_setting);
	if (takes == SCTakes::ANYTHING || (takes == SCTakes::NUMBERS && is_number(p_held))) {
		return p_held;
	}
	if (is_lost) {
		return SCMachineAction::fitted_to(p_typed, p_held);
	}
	if (is_empty) {
		return p_typed;
	}
	SCMachineAction::_say_it_cannot_fit(p_object, p_setting, p_variable, p_held, p_typed, p_machine);
	return p_typed;
}

static void read_variable_into(Object *p_object, const StringName &p_setting, const StringName &p_variable,
		Dictionary p_typed_in, SCMachineBase *p_machine) {
	if (!p_typed_in.has(p_setting)) {
		p_typed_in[p_setting] = p_object->get(p_setting);
	}
	const Variant typed = p_typed_in[p_setting];
	const Variant held = p_variable.is_empty() ? Variant() : p_machine->get_value(p_variable);
	if (!is_null_or_freed(held) || (!p_variable.is_empty() && p_machine->has_value(p_variable))) {
		p_object->set(p_setting, value_for(p_object, p_setting, p_variable, held, typed, p_machine));
	} else if (typed.get_type() == Variant::NODE_PATH && !p_variable.is_empty()) {
		p_object->set(p_setting, no_node());
	} else {
		p_object->set(p_setting, typed);
	}
}

void SCMachineAction::read_variables_into(
		Object *p_object, const Dictionary &named, Dictionary typed_in, SCMachineBase *p_machine) {
	if (named.is_empty()) {
		return;
	}
	ERR_FAIL_NULL(p_object);
	ERR_FAIL_NULL(p_machine);
	const Array settings = named.keys();
	for (int64_t i = 0; i < settings.size(); i++) {
		read_variable_into(p_object, settings[i], named[settings[i]], typed_in, p_machine);
	}
}

/// Whether the value may go into the setting without another look. What is no number may not, since it would spoil a node.
static bool fits_as_it_is(Variant::Type p_typed, const Variant &p_value) {
	if (p_value.get_type() != p_typed) {
		return false;
	}
	switch (p_typed) {
		case Variant::FLOAT:
		case Variant::VECTOR2:
		case Variant::VECTOR3: return !is_no_number(p_value);
		case Variant::BOOL:
		case Variant::INT:
		case Variant::STRING:
		case Variant::STRING_NAME:
		case Variant::COLOR: return true;
		default: return false;
	}
}

void SCFollowedVariables::read(
		Object *p_object, const Dictionary &p_named, Dictionary p_typed_in, SCMachineBase *p_machine) {
	// A script's own _set wants to hear of each value.
	if (!p_machine || has_script_method(p_object, SC_NAME("_set"))) {
		SCMachineAction::read_variables_into(p_object, p_named, p_typed_in, p_machine);
		return;
	}
	if (const int64_t names = p_named.hash(); names != learnt_from) {
		SCMachineAction::read_variables_into(p_object, p_named, p_typed_in, p_machine);
		learnt_from = names;
		all.clear();
		const Array settings = p_named.keys();
		for (int64_t i = 0; i < settings.size(); i++) {
			const Variant typed = p_typed_in.get(settings[i], Variant());
			all.push_back({settings[i], p_named[settings[i]], typed.get_type()});
		}
		return;
	}
	for (size_t i = 0; i < all.size(); i++) {
		const Variant *held = p_machine->find_value(all[i].variable);
		if (held && fits_as_it_is(all[i].type, *held) &&
				read_setting_cached(p_object, all[i].setting).take_as_it_is(*held)) {
			continue;
		}
		// A script that hears of this may ask for the same settings.
		const Followed each = all[i];
		read_variable_into(p_object, each.setting, each.variable, p_typed_in, p_machine);
	}
}

void SCMachineAction::_say_it_cannot_fit(const Object *p_object, const StringName &setting, const StringName &variable,
		const Variant &held, const Variant &typed_in, SCMachineBase *p_machine) {
	ERR_FAIL_NULL(p_object);
	ERR_FAIL_NULL(p_machine);
	using Said = std::tuple<uint64_t, const void *, uint64_t>;
	static std::set<Said> said_already;
	if (!said_already.emplace(p_object->get_instance_id(), name_identity(setting), p_machine->get_instance_id())
					.second) {
		return;
	}
	const String setting_words = String(setting).capitalize();
	const Array typed_list = typed_in.get_type() == Variant::ARRAY ? Array(typed_in) : Array();
	const String needed = typed_list.is_typed()
			? "an Array of " + Variant::get_type_name((Variant::Type)typed_list.get_typed_builtin())
			: ::kind_in_words(typed_in);
	say_warning(
			vformat("%s on %s cannot use %s for %s, because %s holds %s, and %s needs %s. It used the value typed in "
					"instead. Pick a variable of the right kind for it, or change what %s holds.",
					title_of(p_object), name_of(p_machine), variable, setting_words, variable, ::kind_in_words(held),
					setting_words, needed, variable));
}

// ---- Reading one value ----

void SCMachineAction::_no_such_variable(SCMachineBase *p_machine, const StringName &variable) {
	ERR_FAIL_NULL(p_machine);
	warn_no_such_variable(p_machine, variable);
}

double SCMachineAction::number_of(SCMachineBase *p_machine, double literal, const StringName &variable) {
	if (variable.is_empty()) {
		return literal;
	}
	ERR_FAIL_NULL_V(p_machine, literal);
	return number_from_variable(p_machine, literal, variable);
}

Variant SCMachineAction::value_of(SCMachineBase *p_machine, const Variant &literal, const StringName &variable) {
	if (variable.is_empty()) {
		return literal;
	}
	ERR_FAIL_NULL_V(p_machine, literal);
	return value_or_variable(p_machine, literal, variable);
}

Variant SCMachineAction::keep_whole(SCMachineBase *p_machine, const StringName &variable, double answer) {
	ERR_FAIL_NULL_V(p_machine, answer);
	return number_for_variable(p_machine, variable, answer);
}

Ref<Resource> SCMachineAction::item_in(SCMachineBase *p_machine, const StringName &variable) {
	ERR_FAIL_NULL_V(p_machine, Ref<Resource>());
	const Variant held = p_machine->get_value(variable);
	if (is_null_or_freed(held)) {
		return Ref<Resource>();
	}
	if (Object *item = item_held_in(held)) {
		return Object::cast_to<Resource>(item);
	}
	warn_once_for(p_machine, vformat("not an item:%s", variable),
			vformat("%s on %s holds %s, not an item, so the item actions reading it have no item to work with. Put an "
					"item in it, with Pick Item or Set Variable.",
					variable, name_of(p_machine), ::kind_in_words(held)));
	return Ref<Resource>();
}

NodePath SCMachineAction::no_node() { return ::no_node(); }

NodePath SCMachineAction::path_to(SCMachineBase *m, const Variant &held) {
	Node *node = live_node(held);
	// From the top: a way up from a machine that was moved would be taken for one that was picked before.
	return node && m && node->is_inside_tree() && m->is_inside_tree() ? node->get_path() : no_node();
}

// ---- Which settings name variables and events ----

enum NamingList { VARIABLES_READ, VARIABLES_WRITTEN, EVENTS, EVENT_LISTS };

static Array find_naming_settings(const Object *p_object) {
	TypedArray<StringName> read;
	TypedArray<StringName> written;
	TypedArray<StringName> events;
	TypedArray<StringName> event_lists;
	const TypedArray<Dictionary> properties = p_object->get_property_list();
	for (int64_t i = 0; i < properties.size(); i++) {
		const Dictionary property = properties[i];
		const StringName name = property["name"];
		const int64_t type = property["type"];
		if (type == Variant::ARRAY && name == SC_NAME("events")) {
			event_lists.push_back(name);
		}
		if (type != Variant::STRING_NAME) {
			continue;
		}
		if (names_variable_to_read(name)) {
			read.push_back(name);
		}
		if (names_variable_to_write(name)) {
			written.push_back(name);
		}
		if (names_event(name)) {
			events.push_back(name);
		}
	}
	return Array::make(read, written, events, event_lists);
}

std::unordered_map<uint64_t, Array> &known_naming_settings() {
	static auto *const known = new std::unordered_map<uint64_t, Array>;
	return *known;
}

Array SCMachineAction::naming_settings(const Object *p_object) {
	ERR_FAIL_NULL_V(p_object, Array());
	std::unordered_map<uint64_t, Array> &known = known_naming_settings();
	const uint64_t key = kind_key(kind_of(p_object));
	const auto found = known.find(key);
	return (found != known.end() ? found->second : known[key] = find_naming_settings(p_object)).duplicate(true);
}

PackedStringArray SCMachineAction::_variables_read() const {
	return names_held_in(this, shown_settings(this, naming_settings(this)[VARIABLES_READ]));
}

PackedStringArray SCMachineAction::_variables_written() const {
	return names_held_in(this, naming_settings(this)[VARIABLES_WRITTEN]);
}

PackedStringArray SCMachineAction::_events_sent() const {
	const Array naming = naming_settings(this);
	PackedStringArray events = names_held_in(this, shown_settings(this, naming[EVENTS]));
	const Array lists = naming[EVENT_LISTS];
	for (int64_t i = 0; i < lists.size(); i++) {
		const Array list = get(lists[i]);
		for (int64_t j = 0; j < list.size(); j++) {
			const String event = list[j].stringify();
			if (!event.is_empty() && !events.has(event)) {
				events.push_back(event);
			}
		}
	}
	return events;
}
