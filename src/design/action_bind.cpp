// What the engine, scripts and the inspector know of the action base: its properties, methods and constants.
#include "common/engine_bridge.h"
#include "common/nodes.h"
#include "common/values.h"
#include "common/words.h"
#include "design/settings.h"
#include "sc_action.h"
#include "sc_condition.h"
#include "sc_machine_base.h"

#include <godot_cpp/core/class_db.hpp>

void SCMachineAction::_bind_methods() {
	using K = SCMachineAction;
	const String named = "StringName;StringName";
	ClassDB::bind_method(D_METHOD("set_run_mode", "mode"), &K::set_run_mode);
	ClassDB::bind_method(D_METHOD("get_run_mode"), &K::get_run_mode);
	ADD_PROPERTY(PropertyInfo(Variant::INT, "run_mode", PROPERTY_HINT_ENUM, "Once,Every Frame"), "set_run_mode",
			"get_run_mode");
	ClassDB::bind_method(D_METHOD("set_update_interval", "seconds"), &K::set_update_interval);
	ClassDB::bind_method(D_METHOD("get_update_interval"), &K::get_update_interval);
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "update_interval", PROPERTY_HINT_RANGE,
						 "0,10,0.001,or_greater,suffix:s,hide_slider"),
			"set_update_interval", "get_update_interval");
	ClassDB::bind_method(D_METHOD("set_wait_for_previous", "wait"), &K::set_wait_for_previous);
	ClassDB::bind_method(D_METHOD("get_wait_for_previous"), &K::get_wait_for_previous);
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "wait_for_previous"), "set_wait_for_previous", "get_wait_for_previous");
	ClassDB::bind_method(D_METHOD("set_disabled", "disabled"), &K::set_disabled);
	ClassDB::bind_method(D_METHOD("get_disabled"), &K::get_disabled);
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "disabled"), "set_disabled", "get_disabled");
	ClassDB::bind_method(D_METHOD("set_display_name", "name"), &K::set_display_name);
	ClassDB::bind_method(D_METHOD("get_display_name"), &K::get_display_name);
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "display_name"), "set_display_name", "get_display_name");
	ClassDB::bind_method(D_METHOD("set_from_variables", "named"), &K::set_from_variables);
	ClassDB::bind_method(D_METHOD("get_from_variables"), &K::get_from_variables);
	ADD_PROPERTY(PropertyInfo(Variant::DICTIONARY, "from_variables", PROPERTY_HINT_DICTIONARY_TYPE, named),
			"set_from_variables", "get_from_variables");
	ClassDB::bind_method(D_METHOD("get_typed_in"), &K::get_typed_in);
	ADD_PROPERTY(PropertyInfo(Variant::DICTIONARY, "_typed_in", PROPERTY_HINT_DICTIONARY_TYPE, "StringName;Variant",
						 PROPERTY_USAGE_NONE),
			"", "get_typed_in");
	const StringName owner = get_class_static();
	add_reader(owner, "run_mode", reader_with<&K::run_mode>());
	add_reader(owner, "update_interval", reader_with<&K::update_interval>());
	add_reader(owner, "from_variables", reader_with<&K::from_variables>());
	BIND_ENUM_CONSTANT(ONCE);
	BIND_ENUM_CONSTANT(EVERY_FRAME);

	ClassDB::bind_method(D_METHOD("validate_setting", "property"), &K::validate_setting);
	ClassDB::bind_method(D_METHOD("is_typed_in", "setting"), &K::is_typed_in);
	ClassDB::bind_method(D_METHOD("shown_summary"), &K::shown_summary);
	ClassDB::bind_method(D_METHOD("variables_used"), &K::variables_used);
	bind_questions();
	bind_script_methods();
	bind_statics();
}

/// Each question, and the class's own answer to it for scripts that answer it themselves.
void SCMachineAction::bind_questions() {
	using K = SCMachineAction;
#define BIND_QUESTION(m_name, ...)                                                                                     \
	ClassDB::bind_method(D_METHOD(#m_name, ##__VA_ARGS__), &K::m_name);                                                \
	ClassDB::bind_method(D_METHOD(#m_name "_default", ##__VA_ARGS__), &K::_##m_name)
	BIND_QUESTION(enter, "m", "index");
	BIND_QUESTION(update, "m", "index", "delta");
	BIND_QUESTION(exit, "m", "index");
	BIND_QUESTION(summary);
	BIND_QUESTION(wants_physics);
	BIND_QUESTION(uses_run_mode);
	BIND_QUESTION(finishes_as_it_starts);
	BIND_QUESTION(works_after_finishing);
	BIND_QUESTION(needs_every_tick);
	BIND_QUESTION(holds_its_state);
	BIND_QUESTION(repeats);
	BIND_QUESTION(variables_to_watch);
	BIND_QUESTION(variables_read);
	BIND_QUESTION(variables_written);
	BIND_QUESTION(events_sent);
	BIND_QUESTION(optional_names);
	BIND_QUESTION(suit_2d);
	BIND_QUESTION(read_variables, "m");
	BIND_QUESTION(live_words, "m");
#undef BIND_QUESTION
	ClassDB::bind_method(D_METHOD("has_enter"), &K::has_enter);
	ClassDB::bind_method(D_METHOD("has_update"), &K::has_update);
	ClassDB::bind_method(D_METHOD("has_exit"), &K::has_exit);
}

/// What a script may define.
void SCMachineAction::bind_script_methods() {
	const PropertyInfo nothing;
	const PropertyInfo yes_or_no(Variant::BOOL, "");
	const PropertyInfo text(Variant::STRING, "");
	const PropertyInfo names(Variant::PACKED_STRING_ARRAY, "");
	const PropertyInfo name_list(Variant::ARRAY, "", PROPERTY_HINT_ARRAY_TYPE, "StringName");
	const PropertyInfo machine(Variant::OBJECT, "m", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_DEFAULT, "SCMachine");
	const PropertyInfo index(Variant::INT, "index");
	const PropertyInfo delta(Variant::FLOAT, "delta");

	const StringName owner = get_class_static();
	add_script_method(owner, "_enter", nothing, {machine, index});
	add_script_method(owner, "_update", nothing, {machine, index, delta});
	add_script_method(owner, "_exit", nothing, {machine, index});
	const auto add_question = [&owner](const char *p_name, const PropertyInfo &p_answer) {
		add_script_method(owner, p_name, p_answer, {}, true);
	};
	add_question("_summary", text);
	add_question("_wants_physics", yes_or_no);
	add_question("_uses_run_mode", yes_or_no);
	add_question("_finishes_as_it_starts", yes_or_no);
	add_question("_works_after_finishing", yes_or_no);
	add_question("_needs_every_tick", yes_or_no);
	add_question("_holds_its_state", text);
	add_question("_repeats", yes_or_no);
	add_question("_variables_to_watch", names);
	add_question("_variables_read", names);
	add_question("_variables_written", names);
	add_question("_events_sent", names);
	add_question("_optional_names", name_list);
	add_script_method(owner, "_suit_2d", nothing);
	add_script_method(owner, "_read_variables", nothing, {machine});
	add_script_method(owner, "_live_words", text, {machine}, true);
}

/// The toolbox of kinds and of game makers' own actions.
void SCMachineAction::bind_statics() {
	using K = SCMachineAction;
	const StringName owner = get_class_static();
#define BIND_STATIC(m_name, ...) ClassDB::bind_static_method(owner, D_METHOD(#m_name, ##__VA_ARGS__), &K::m_name)
	const auto bind_shared = [&owner](const MethodDefinition &p_method, auto *p_function) {
		ClassDB::bind_static_method(owner, p_method, p_function);
	};
	ClassDB::bind_static_method(owner, D_METHOD("doc_of", "class_name", "setting"), &K::doc_of, DEFVAL(StringName()));
	BIND_STATIC(kind_of, "object");
	BIND_STATIC(kind_name, "object");
	BIND_STATIC(pixels_per_metre);
	BIND_STATIC(position_of, "node");
	bind_shared(
			D_METHOD("has_a_place", "node"), +[](const Node *p_node) { return has_place(p_node); });
	BIND_STATIC(no_place_words, "node", "setting");
	bind_shared(D_METHOD("set_position_of", "node", "place"), &::set_node_position);
	bind_shared(D_METHOD("is_2d", "node"), &::is_2d_node);
	BIND_STATIC(as_vector3, "value");
	BIND_STATIC(as_vector2, "value");
	bind_shared(D_METHOD("distance_between", "a", "b"), &::node_distance);
	BIND_STATIC(is_list, "value");
	BIND_STATIC(names_held_in, "object", "settings");
	BIND_STATIC(node_of, "m", "path");
	bind_shared(D_METHOD("as_number", "value"), &::as_number);
	bind_shared(D_METHOD("as_truth", "value"), &::is_truthy);
	bind_shared(D_METHOD("same_value", "a", "b"), &::values_equal);
	BIND_STATIC(names_in, "words");
	BIND_STATIC(property_in_line, "property");

	BIND_STATIC(no_node);
	BIND_STATIC(read_variables_into, "object", "named", "typed_in", "m");
	BIND_STATIC(path_to, "m", "held");
	BIND_STATIC(can_fit, "typed_in", "held");
	BIND_STATIC(_say_it_cannot_fit, "object", "setting", "variable", "held", "typed_in", "m");
	BIND_STATIC(kind_in_words, "value");
	BIND_STATIC(fitted_to, "typed_in", "held");
	BIND_STATIC(naming_settings, "object");
	BIND_STATIC(keep_whole, "m", "variable", "answer");
	BIND_STATIC(number_of, "m", "literal", "variable");
	BIND_STATIC(value_of, "m", "literal", "variable");
	BIND_STATIC(_no_such_variable, "m", "variable");
	BIND_STATIC(number, "value");
	ClassDB::bind_static_method(
			owner, D_METHOD("fill_in", "line", "m", "target", "also"), &K::fill_in, DEFVAL(Dictionary()));
	BIND_STATIC(shown_as, "value", "how");
	BIND_STATIC(item_in, "m", "variable");
	BIND_STATIC(text_of, "value");
	ClassDB::bind_static_method(owner, D_METHOD("name_in_line", "path", "otherwise"), &K::name_in_line, DEFVAL("Self"));
	BIND_STATIC(said, "value");

	BIND_STATIC(not_picked);
	BIND_STATIC(is_plumbing, "property");
	BIND_STATIC(the_machines_own);
	BIND_STATIC(_starting_run_mode, "kind");
	BIND_STATIC(hide_from_panels, "property");
	BIND_STATIC(shown_on_2d, "object");
	BIND_STATIC(can_be_read_from_a_variable, "script");
	BIND_STATIC(can_be_read_from_a_variable_of, "object");
	BIND_STATIC(_is_a_base, "script");
	BIND_STATIC(twin_settings, "script");
	BIND_STATIC(twin_settings_of, "object");
	BIND_STATIC(setting_behind, "script", "property");
	BIND_STATIC(setting_behind_of, "object", "property");
	BIND_STATIC(holds_any_type, "script", "setting");
	BIND_STATIC(show_as_any_type, "property");
	BIND_STATIC(shown_settings, "object", "settings");

	BIND_STATIC(starts_in_2d);
	BIND_STATIC(suit_settings_2d, "object");
	BIND_STATIC(set_shown_on_2d, "state");
	BIND_STATIC(get_shown_on_2d);
	BIND_STATIC(shown_on_2d_known);

	BIND_STATIC(shown_line, "object");
	BIND_STATIC(has_a_hole, "line");
	BIND_STATIC(summary_with_variables, "object", "said");
	BIND_STATIC(_line_marked, "object", "setting", "number");
	BIND_STATIC(_yes_or_no_that_changed, "said", "marked", "name");
	BIND_STATIC(_choices_of, "object", "setting");
	BIND_STATIC(_marker_named, "line", "number", "name");
	BIND_STATIC(variables_behind, "object");
	BIND_STATIC(_has_setting, "object", "setting");
	BIND_STATIC(_marker_for, "like", "number");
	BIND_STATIC(_swap_the_part_that_changed, "said", "marked", "name");
	BIND_STATIC(_part_that_changed, "said", "marked", "name");
#undef BIND_STATIC
}
