// See the header.
#include "sc_condition.h"

#include "common/engine_bridge.h"
#include "common/nodes.h"
#include "common/values.h"
#include "common/words.h"
#include "design/inspector.h"
#include "design/settings.h"
#include "design/shown_design.h"
#include "sc_action.h"
#include "sc_machine_base.h"

#include <godot_cpp/variant/callable_method_pointer.hpp>
#include <godot_cpp/variant/typed_dictionary.hpp>

SCMachineCondition::SCMachineCondition() { set_from_variables(Dictionary()); }

void SCMachineCondition::set_from_variables(const Dictionary &named) {
	// A copy of this one is handed the same table, and each writes into its own.
	from_variables = as_new(TypedDictionary<StringName, StringName>(named).duplicate());
}

// ---- The class's own answers ----

const SCConditionAnswers &SCMachineCondition::_answers() const {
	static constexpr SCConditionAnswers answers;
	return answers;
}

bool SCMachineCondition::_check(SCMachineBase *m, int slot) { return m && m->ask_compiled(this, slot); }

String SCMachineCondition::_summary() const { return const_cast<SCMachineCondition *>(this)->to_string(); }

bool SCMachineCondition::_wants_physics() const { return _answers().physics; }

Array SCMachineCondition::_rest_signals(SCMachineBase *m, int slot) { return Array(); }

bool SCMachineCondition::_depends_only_on_variables() const { return _answers().depends_only_on_variables; }

PackedStringArray SCMachineCondition::_variables_read() const {
	const Array reading = SCMachineAction::naming_settings(this)[0];
	return SCMachineAction::names_held_in(this, SCMachineAction::shown_settings(this, reading));
}

PackedStringArray SCMachineCondition::_variables_written() const {
	return SCMachineAction::names_held_in(this, SCMachineAction::naming_settings(this)[1]);
}

// ---- The questions ----

bool SCMachineCondition::check(SCMachineBase *m, int slot) {
	return answer_of(
			this, SC_NAME("_check"), [&] { return _check(m, slot); }, m, slot);
}
String SCMachineCondition::summary() const {
	return answer_of(this, SC_NAME("_summary"), [&] { return _summary(); });
}
bool SCMachineCondition::wants_physics() const {
	return answer_of(this, SC_NAME("_wants_physics"), [&] { return _wants_physics(); });
}
Array SCMachineCondition::rest_signals(SCMachineBase *m, int slot) {
	return answer_of(
			this, SC_NAME("_rest_signals"), [&] { return _rest_signals(m, slot); }, m, slot);
}
bool SCMachineCondition::depends_only_on_variables() const {
	return answer_of(this, SC_NAME("_depends_only_on_variables"), [&] { return _depends_only_on_variables(); });
}
PackedStringArray SCMachineCondition::variables_read() const {
	return answer_of(this, SC_NAME("_variables_read"), [&] { return _variables_read(); });
}
PackedStringArray SCMachineCondition::variables_written() const {
	return answer_of(this, SC_NAME("_variables_written"), [&] { return _variables_written(); });
}

String SCMachineCondition::shown_summary() const {
	const String line = SCMachineAction::shown_line(const_cast<SCMachineCondition *>(this));
	return invert ? vformat("Not: %s", line) : line;
}

void SCMachineCondition::read_variables(SCMachineBase *m) {
	followed_variables.read(this, from_variables, _typed_in, m);
}

SCNativeCheck SCMachineCondition::compiled_check() {
	if (!knows_check) {
		const Callable forget = callable_mp(this, &SCMachineCondition::forget_check);
		if (!is_connected(SC_NAME("script_changed"), forget)) {
			connect(SC_NAME("script_changed"), forget);
		}
		known_check = native_check_for(this);
		knows_check = true;
	}
	return known_check;
}

bool SCMachineCondition::evaluate(SCMachineBase *m, int slot) {
	read_variables(m);
	return check(m, slot) != invert;
}

// ---- Properties ----

bool SCMachineCondition::_get(const StringName &p_name, Variant &r_value) const {
	return is_setting_variable_name(p_name) && get_twin(this, from_variables, p_name, r_value);
}

bool SCMachineCondition::_set(const StringName &p_name, const Variant &p_value) {
	before_setting_changes(this);
	if (p_name == SC_NAME("made_in_inspector")) {
		if (SCMachineAction::shown_on_2d(this)) {
			SCMachineAction::suit_settings_2d(this);
		}
		return true;
	}
	if (!is_setting_variable_name(p_name)) {
		return false;
	}
	const bool is_nil = p_value.get_type() == Variant::NIL;
	followed_variables.learn_anew();
	return set_twin(this, from_variables, _typed_in, p_name, is_nil ? StringName() : StringName(p_value.stringify()));
}

void SCMachineCondition::_get_property_list(List<PropertyInfo> *p_list) const {
	list_twins(this, _kind_class(), p_list);
	list_made_in_inspector(p_list);
}

void SCMachineCondition::_validate_property(PropertyInfo &p_property) const {
	const StringName &name = p_property.name;
	if (SCMachineAction::is_plumbing(name) || name == SC_NAME("display_name") || name == SC_NAME("from_variables") ||
			!is_setting_shown(this, _kind_class(), name)) {
		hide_from_inspector(p_property);
	} else if (holds_any_type_on(this, name)) {
		show_any_type(p_property);
	}
	offer_names(p_property);
	offer_names_of_node(this, p_property);
}

void SCMachineCondition::validate_setting(const Dictionary &property) const {
	validate_as_dictionary(property, [this](PropertyInfo &r_info) { _validate_property(r_info); });
}

String SCMachineCondition::_to_string() const {
	if (!display_name.is_empty()) {
		return display_name;
	}
	const Script *script = Object::cast_to<Script>(live_object(get_script()));
	const String kind = SCMachineAction::kind_name(this);
	if (kind != "SCMachineCondition" && kind.begins_with("SC") && kind.ends_with("Condition")) {
		return kind.trim_prefix("SC").trim_suffix("Condition").capitalize().replace(" Ui", " UI");
	}
	const String file = script ? script->get_path().get_file().get_basename() : String("condition");
	return file.trim_prefix("condition_").capitalize();
}

// ---- For conditions written as scripts ----

Variant SCMachineCondition::value_of(SCMachineBase *p_machine, const Variant &literal, const StringName &variable) {
	return p_machine && !variable.is_empty() ? p_machine->get_value(variable, literal) : literal;
}

Node *SCMachineCondition::node_of(SCMachineBase *p_machine, const NodePath &path) {
	return p_machine ? SCMachineAction::node_of(p_machine, path) : nullptr;
}

String SCMachineCondition::number(double value) {
	const String text = String::num(value, 2);
	return text.contains(".") ? text.rstrip("0").trim_suffix(".") : text;
}

// ---- What the engine knows of it ----

void SCMachineCondition::_bind_methods() {
	using K = SCMachineCondition;
	ClassDB::bind_method(D_METHOD("validate_setting", "property"), &K::validate_setting);
	core_setting<&K::invert>();
	core_setting<&K::wait_for_actions>();
	core_setting<&K::display_name>();
	setting<&K::set_from_variables, &K::get_from_variables>("from_variables",
			hinted(PROPERTY_HINT_DICTIONARY_TYPE, "StringName;StringName"), nullptr, {.argument = "from_variables"});
	ClassDB::bind_method(D_METHOD("set_can_rest", "can_rest"), &K::set_field<&K::can_rest>);
	ClassDB::bind_method(D_METHOD("get_can_rest"), &K::get_field<&K::can_rest>);
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "can_rest", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE), "set_can_rest",
			"get_can_rest");
	add_reader(get_class_static(), "can_rest", reader_with<&K::can_rest>());
	bind_questions();
	bind_statics();
}

void SCMachineCondition::bind_questions() {
	using K = SCMachineCondition;
	ClassDB::bind_method(D_METHOD("check", "m", "slot"), &K::check);
	ClassDB::bind_method(D_METHOD("summary"), &K::summary);
	ClassDB::bind_method(D_METHOD("wants_physics"), &K::wants_physics);
	ClassDB::bind_method(D_METHOD("rest_signals", "m", "slot"), &K::rest_signals);
	ClassDB::bind_method(D_METHOD("depends_only_on_variables"), &K::depends_only_on_variables);
	ClassDB::bind_method(D_METHOD("variables_read"), &K::variables_read);
	ClassDB::bind_method(D_METHOD("variables_written"), &K::variables_written);
	ClassDB::bind_method(D_METHOD("shown_summary"), &K::shown_summary);
	ClassDB::bind_method(D_METHOD("read_variables", "m"), &K::read_variables);
	ClassDB::bind_method(D_METHOD("evaluate", "m", "slot"), &K::evaluate);

	const PropertyInfo yes_or_no(Variant::BOOL, "");
	const PropertyInfo names(Variant::PACKED_STRING_ARRAY, "");
	const PropertyInfo machine(Variant::OBJECT, "m", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_DEFAULT, "SCMachine");
	const PropertyInfo index(Variant::INT, "index");
	const StringName owner = get_class_static();
	add_script_method(owner, "_check", yes_or_no, {machine, index});
	add_script_method(owner, "_summary", PropertyInfo(Variant::STRING, ""), {}, true);
	add_script_method(owner, "_wants_physics", yes_or_no, {}, true);
	add_script_method(owner, "_rest_signals", PropertyInfo(Variant::ARRAY, ""), {machine, index});
	add_script_method(owner, "_depends_only_on_variables", yes_or_no, {}, true);
	add_script_method(owner, "_variables_read", names, {}, true);
	add_script_method(owner, "_variables_written", names, {}, true);
}

void SCMachineCondition::bind_statics() {
	const auto bind = [](const MethodDefinition &p_method, auto *p_function) {
		ClassDB::bind_static_method(get_class_static(), p_method, p_function);
	};
	bind(D_METHOD("position_of", "node"), &SCMachineAction::position_of);
	bind(D_METHOD("is_2d", "node"), &::is_2d_node);
	bind(D_METHOD("distance_between", "a", "b"), &::node_distance);
	bind(D_METHOD("as_vector3", "value"), &SCMachineAction::as_vector3);
	bind(D_METHOD("as_vector2", "value"), &SCMachineAction::as_vector2);
	bind(D_METHOD("number_of", "m", "literal", "variable"), &SCMachineAction::number_of);
	bind(D_METHOD("value_of", "m", "literal", "variable"), &value_of);
	bind(D_METHOD("node_of", "m", "path"), &node_of);
	bind(D_METHOD("as_number", "value"), &::as_number);
	bind(D_METHOD("as_truth", "value"), &::is_truthy);
	bind(D_METHOD("same_value", "a", "b"), &::values_equal);
	bind(D_METHOD("number", "value"), &number);
}
