// The questions that an action answers, its own properties and its name; see the header.
#include "sc_action.h"

#include "common/engine_bridge.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/values.h"
#include "common/warnings.h"
#include "common/words.h"
#include "design/inspector.h"
#include "design/settings.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>
#include <godot_cpp/variant/typed_dictionary.hpp>

#include <algorithm>

SCMachineAction::SCMachineAction() { set_from_variables(Dictionary()); }

void SCMachineAction::set_from_variables(const Dictionary &named) {
	// A copy of this one is handed the same table, and each writes into its own.
	from_variables = as_new(TypedDictionary<StringName, StringName>(named).duplicate());
}

// ---- The class's own answers ----

const SCActionAnswers &SCMachineAction::_answers() const {
	static constexpr SCActionAnswers answers;
	return answers;
}

bool SCMachineAction::holds(SCWhen p_when) const {
	switch (p_when) {
		case SCWhen::NEVER: return false;
		case SCWhen::REPEATING: return repeats();
		case SCWhen::NOT_REPEATING: return !repeats();
		default: return true;
	}
}

SCNativeAction *SCMachineAction::compiled() const { return native_action_of_class(_kind_class()); }

void SCMachineAction::_enter(SCMachineBase *m, int index) {
	if (SCNativeAction *native = compiled(); native && m) {
		native->enter(m, this, index);
	}
}

void SCMachineAction::_update(SCMachineBase *m, int index, double delta) {
	if (SCNativeAction *native = compiled(); native && native->has_update && m) {
		native->update(m, this, index, delta);
	}
}

void SCMachineAction::_exit(SCMachineBase *m, int index) {
	if (SCNativeAction *native = compiled(); native && native->has_exit && m) {
		native->exit(m, this, index);
	}
}

bool SCMachineAction::_has_enter() const { return compiled(); }

bool SCMachineAction::_has_update() const {
	const SCNativeAction *native = compiled();
	return native && native->has_update;
}

bool SCMachineAction::_has_exit() const {
	const SCNativeAction *native = compiled();
	return _answers().is_taken_off || (_answers().has_exit && native && native->has_exit);
}

String SCMachineAction::_summary() const { return const_cast<SCMachineAction *>(this)->to_string(); }

bool SCMachineAction::_wants_physics() const { return _answers().physics; }

bool SCMachineAction::_uses_run_mode() const { return _answers().uses_run_mode; }

bool SCMachineAction::_finishes_as_it_starts() const { return holds(_answers().finishes_as_it_starts); }

bool SCMachineAction::_works_after_finishing() const {
	const SCWhen when = _answers().works_after_finishing;
	return when == SCWhen::BASE ? !uses_run_mode() || repeats() : holds(when);
}

bool SCMachineAction::_needs_every_tick() const { return holds(_answers().needs_every_tick); }

String SCMachineAction::_holds_its_state() const {
	return repeats() ? "Set its Run Mode to Once, or leave the state on another event" : "";
}

bool SCMachineAction::_repeats() const { return run_mode == EVERY_FRAME && uses_run_mode(); }

PackedStringArray SCMachineAction::_variables_to_watch() const { return PackedStringArray(); }

TypedArray<StringName> SCMachineAction::_optional_names() const { return TypedArray<StringName>(); }

void SCMachineAction::_suit_2d() { suit_settings_2d(this); }

void SCMachineAction::_read_variables(SCMachineBase *m) { followed_variables.read(this, from_variables, _typed_in, m); }

String SCMachineAction::_live_words(SCMachineBase *m) const {
	constexpr int MOST = 3;
	if (!m) {
		return String();
	}
	PackedStringArray lines;
	const TypedArray<StringName> names = const_cast<SCMachineAction *>(this)->variables_used();
	for (int64_t i = 0; i < names.size() && lines.size() < MOST; i++) {
		const StringName name = names[i];
		if (m->has_value(name)) {
			lines.push_back(vformat("%s = %s", name, said(m->get_value(name))));
		}
	}
	return String(", ").join(lines);
}

// ---- The questions ----

void SCMachineAction::enter(SCMachineBase *m, int index) {
	answer_of(
			this, SC_NAME("_enter"), [&] { _enter(m, index); }, m, index);
}
void SCMachineAction::update(SCMachineBase *m, int index, double delta) {
	answer_of(
			this, SC_NAME("_update"), [&] { _update(m, index, delta); }, m, index, delta);
}
void SCMachineAction::exit(SCMachineBase *m, int index) {
	answer_of(
			this, SC_NAME("_exit"), [&] { _exit(m, index); }, m, index);
}
String SCMachineAction::summary() const {
	return answer_of(this, SC_NAME("_summary"), [&] { return _summary(); });
}
bool SCMachineAction::wants_physics() const {
	return answer_of(this, SC_NAME("_wants_physics"), [&] { return _wants_physics(); });
}
bool SCMachineAction::uses_run_mode() const {
	return answer_of(this, SC_NAME("_uses_run_mode"), [&] { return _uses_run_mode(); });
}
bool SCMachineAction::finishes_as_it_starts() const {
	return answer_of(this, SC_NAME("_finishes_as_it_starts"), [&] { return _finishes_as_it_starts(); });
}
bool SCMachineAction::works_after_finishing() const {
	return answer_of(this, SC_NAME("_works_after_finishing"), [&] { return _works_after_finishing(); });
}
bool SCMachineAction::needs_every_tick() const {
	return answer_of(this, SC_NAME("_needs_every_tick"), [&] { return _needs_every_tick(); });
}
String SCMachineAction::holds_its_state() const {
	return answer_of(this, SC_NAME("_holds_its_state"), [&] { return _holds_its_state(); });
}
bool SCMachineAction::repeats() const {
	return answer_of(this, SC_NAME("_repeats"), [&] { return _repeats(); });
}
PackedStringArray SCMachineAction::variables_to_watch() const {
	return answer_of(this, SC_NAME("_variables_to_watch"), [&] { return _variables_to_watch(); });
}
PackedStringArray SCMachineAction::variables_read() const {
	return answer_of(this, SC_NAME("_variables_read"), [&] { return _variables_read(); });
}
PackedStringArray SCMachineAction::variables_written() const {
	return answer_of(this, SC_NAME("_variables_written"), [&] { return _variables_written(); });
}
PackedStringArray SCMachineAction::events_sent() const {
	return answer_of(this, SC_NAME("_events_sent"), [&] { return _events_sent(); });
}
TypedArray<StringName> SCMachineAction::optional_names() const {
	return answer_of(this, SC_NAME("_optional_names"), [&] { return _optional_names(); });
}
void SCMachineAction::suit_2d() {
	answer_of(this, SC_NAME("_suit_2d"), [&] { _suit_2d(); });
}
void SCMachineAction::read_variables(SCMachineBase *m) {
	answer_of(
			this, SC_NAME("_read_variables"), [&] { _read_variables(m); }, m);
}
String SCMachineAction::live_words(SCMachineBase *m) const {
	return answer_of(
			this, SC_NAME("_live_words"), [&] { return _live_words(m); }, m);
}
bool SCMachineAction::has_enter() const { return has_script_method(this, SC_NAME("_enter")) || _has_enter(); }
bool SCMachineAction::has_update() const { return has_script_method(this, SC_NAME("_update")) || _has_update(); }
bool SCMachineAction::has_exit() const { return has_script_method(this, SC_NAME("_exit")) || _has_exit(); }

bool SCMachineAction::is_typed_in(const StringName &setting) const { return !from_variables.has(setting); }

String SCMachineAction::shown_summary() const { return shown_line(const_cast<SCMachineAction *>(this)); }

/// By how a setting is called, does it hold the name of a variable?
static bool names_a_variable(const StringName &p_setting) {
	return p_setting.ends_with("_variable") || p_setting.begins_with("store") || p_setting == SC_NAME("variable_name");
}

TypedArray<StringName> SCMachineAction::variables_used() {
	if (knows_used_variables) {
		return used_variables.duplicate();
	}
	knows_used_variables = true;
	const auto add = [this](const StringName &p_name) {
		if (!p_name.is_empty() && !used_variables.has(p_name)) {
			used_variables.push_back(p_name);
		}
	};
	const Array named = from_variables.values();
	for (int64_t i = 0; i < named.size(); i++) {
		add(named[i]);
	}
	// An action that asks a condition uses what the condition uses.
	for (const Object *object :
			{static_cast<const Object *>(this), (const Object *)live_object(get(SC_NAME("condition")))}) {
		const TypedArray<Dictionary> properties = object ? object->get_property_list() : TypedArray<Dictionary>();
		for (int64_t i = 0; i < properties.size(); i++) {
			const Dictionary property = properties[i];
			const StringName setting = property["name"];
			if ((int64_t)property["type"] == Variant::STRING_NAME &&
					((int64_t)property["usage"] & PROPERTY_USAGE_EDITOR) && names_a_variable(setting)) {
				add(object->get(setting));
			}
		}
	}
	return used_variables.duplicate();
}

// ---- Properties ----

bool SCMachineAction::_get(const StringName &p_name, Variant &r_value) const {
	if (is_setting_variable_name(p_name)) {
		return get_twin(this, from_variables, p_name, r_value);
	}
	if (p_name == SC_NAME("run_mode_saved")) {
		r_value = run_mode;
		return true;
	}
	return false;
}

bool SCMachineAction::_set(const StringName &p_name, const Variant &p_value) {
	before_setting_changes(this);
	if (is_setting_variable_name(p_name)) {
		followed_variables.learn_anew();
		return set_twin(this, from_variables, _typed_in, p_name, is_text(p_value) ? StringName(p_value) : StringName());
	}
	if (p_name == SC_NAME("made_in_inspector")) {
		if (shown_on_2d(this)) {
			suit_2d();
		}
		return true;
	}
	if (p_name != SC_NAME("run_mode_saved")) {
		return false;
	}
	run_mode = (int)std::clamp<int64_t>(p_value, ONCE, EVERY_FRAME);
	if (_kind_class() == SCMachineAction::get_class_static() && !live_object(get_script())) {
		// The script is still to come, and its starting values would write over what was loaded.
		saved_run_mode = run_mode;
		const Callable restore = callable_mp(this, &SCMachineAction::restore_saved_run_mode);
		if (!is_connected(SC_NAME("script_changed"), restore)) {
			connect(SC_NAME("script_changed"), restore, CONNECT_ONE_SHOT);
		}
	}
	return true;
}

void SCMachineAction::restore_saved_run_mode() {
	if (saved_run_mode >= 0) {
		run_mode = saved_run_mode;
		saved_run_mode = -1;
	}
}

String SCMachineAction::_to_string() const {
	if (!display_name.is_empty()) {
		return display_name;
	}
	const Script *script = Object::cast_to<Script>(live_object(get_script()));
	const String file = script ? script->get_path().get_file().get_basename() : String("action");
	return file.trim_prefix("action_").capitalize();
}

// ---- For kinds and scripts ----

Variant SCMachineAction::kind_of(const Object *object) {
	if (!object) {
		return Variant();
	}
	const Variant script = object->get_script();
	return live_object(script) ? script : Variant(StringName(object->get_class()));
}

String SCMachineAction::kind_name(const Object *object) {
	if (!object) {
		return String();
	}
	const Script *script = Object::cast_to<Script>(live_object(object->get_script()));
	return script ? String(script->get_global_name()) : String(object->get_class());
}

String SCMachineAction::no_place_words(const Node *p_node, const String &setting) {
	ERR_FAIL_NULL_V(p_node, String());
	return vformat(
			"%s is a %s, which has no place in the world, so it cannot stand for one. Pick a 2D or 3D node under %s",
			p_node->get_name(), p_node->get_class(), setting);
}

bool SCMachineAction::is_list(const Variant &value) {
	return value.get_type() >= Variant::ARRAY && value.get_type() <= Variant::PACKED_VECTOR4_ARRAY;
}

PackedStringArray SCMachineAction::names_held_in(const Object *p_object, const Array &settings) {
	ERR_FAIL_NULL_V(p_object, PackedStringArray());
	PackedStringArray names;
	for (int64_t i = 0; i < settings.size(); i++) {
		const Variant value = p_object->get(settings[i]);
		const String name = is_null_or_freed(value) ? String() : value.stringify();
		if (!name.is_empty() && !names.has(name)) {
			names.push_back(name);
		}
	}
	return names;
}

Node *SCMachineAction::node_of(SCMachineBase *p_machine, const NodePath &path) {
	ERR_FAIL_NULL_V(p_machine, nullptr);
	if (path.is_empty()) {
		return machine_target(p_machine);
	}
	return Engine::get_singleton()->is_editor_hint() ? p_machine->get_node_or_null(path)
													 : machine_node_at(p_machine, path);
}

PackedStringArray SCMachineAction::names_in(const String &words) {
	PackedStringArray names;
	int64_t read = 0;
	for (int64_t close = words.find("}"); close >= 0; close = words.find("}", read)) {
		const int64_t open = words.rfind("{", close);
		const String name = open < read ? String() : words.substr(open + 1, close - open - 1).get_slice(":", 0);
		if (!name.is_empty() && name != "target" && !names.has(name)) {
			names.push_back(name);
		}
		read = close + 1;
	}
	return names;
}

void SCMachineAction::_complain(SCMachineBase *m, int index, const String &said) const {
	const String start = vformat("%s on %s", title_of(this), name_of(m));
	warn_once(m, index, with_what_is_held(start + (said.begins_with(" ") ? said : ": " + said), this, m));
}
String SCMachineAction::not_picked() { return ::not_picked(); }
String SCMachineAction::property_in_line(const StringName &property) { return ::property_in_line(property); }
String SCMachineAction::name_in_line(const NodePath &path, const String &otherwise) {
	return ::name_in_line(path, otherwise);
}
String SCMachineAction::kind_in_words(const Variant &value) { return ::kind_in_words(value); }
String SCMachineAction::text_of(const Variant &value) { return ::text_of(value); }
String SCMachineAction::said(const Variant &value) { return ::said(value); }
String SCMachineAction::number(double value) { return format_number(value); }
String SCMachineAction::shown_as(const Variant &value, const String &how) { return ::shown_as(value, how); }
String SCMachineAction::fill_in(const String &line, SCMachineBase *m, Node *target, const Dictionary &also) {
	return ::fill_in(line, m, target, also);
}

// ---- For actions and conditions of every origin ----

String title_of(const Object *p_object) {
	const String kind = SCMachineAction::kind_name(p_object);
	const bool has_name = !kind.is_empty() && kind != "SCMachineAction" && kind != "SCMachineCondition";
	return has_name ? kind.trim_prefix("SC").trim_suffix("Action").trim_suffix("Condition").capitalize()
					: String("An action");
}

bool runs_every_frame(Object *p_action) {
	if (const SCMachineAction *action = Object::cast_to<SCMachineAction>(p_action)) {
		return action->get_run_mode() == SCMachineAction::EVERY_FRAME;
	}
	return p_action && (int64_t)read_setting_cached(p_action, SC_NAME("run_mode")) == SCMachineAction::EVERY_FRAME;
}

bool reads_variables(Object *p_object) { return !Dictionary(SC_SETTING(p_object, from_variables)).is_empty(); }

void refresh_settings(SCMachineBase *p_machine, Object *p_object) {
	if (reads_variables(p_object)) {
		p_object->call(SC_NAME("read_variables"), p_machine);
	}
}

String with_what_is_held(const String &p_warning, const Object *p_object, SCMachineBase *p_machine) {
	const String empty = name_in_line(no_node());
	const String warning = p_warning.replace(String(no_node()), empty);
	if (!p_machine || !warning.contains(empty)) {
		return warning;
	}
	const Dictionary named = p_object->get(SC_NAME("from_variables"));
	const Array settings = named.keys();
	for (const Variant &setting : settings) {
		const Variant held = p_machine->get_value(named[setting]);
		if (p_object->get(setting) == Variant(no_node()) && !is_null_or_freed(held) && !live_node(held)) {
			return warning.replace(
					empty, vformat("%s (which holds %s, not a node)", named[setting], kind_in_words(held)));
		}
	}
	return warning;
}
