// The names by which scripts, scene files and the inspector know a machine.
#include "sc_machine.h"

#include <godot_cpp/core/class_db.hpp>

/// A list whose elements are objects of one class.
static PropertyInfo list_of_class(const char *p_name, const char *p_class) {
	return PropertyInfo(Variant::ARRAY, p_name, PROPERTY_HINT_TYPE_STRING,
			vformat("%d/%d:%s", Variant::OBJECT, PROPERTY_HINT_RESOURCE_TYPE, p_class));
}
static PropertyInfo table(const char *p_name, const char *p_types, uint32_t p_usage) {
	return PropertyInfo(Variant::DICTIONARY, p_name, PROPERTY_HINT_DICTIONARY_TYPE, p_types, p_usage);
}

void SCMachine::_bind_methods() {
	using M = SCMachine;
	ClassDB::bind_method(D_METHOD("set_template", "template"), &M::set_template);
	ClassDB::bind_method(D_METHOD("get_template"), &M::get_template);
	ClassDB::bind_method(D_METHOD("set_target_path", "target_path"), &M::set_target_path);
	ClassDB::bind_method(D_METHOD("get_target_path"), &M::get_target_path);
	ClassDB::bind_method(D_METHOD("set_autostart", "autostart"), &M::set_autostart);
	ClassDB::bind_method(D_METHOD("get_autostart"), &M::get_autostart);
	ClassDB::bind_method(D_METHOD("set_physics_tick", "on"), &M::set_physics_tick);
	ClassDB::bind_method(D_METHOD("get_physics_tick"), &M::get_physics_tick);
	ClassDB::bind_method(D_METHOD("set_debug_log", "on"), &M::set_debug_log);
	ClassDB::bind_method(D_METHOD("get_debug_log"), &M::get_debug_log);
	ClassDB::bind_method(D_METHOD("set_states", "states"), &M::set_states);
	ClassDB::bind_method(D_METHOD("get_states"), &M::get_states);
	ClassDB::bind_method(D_METHOD("set_initial_state", "state"), &M::set_initial_state);
	ClassDB::bind_method(D_METHOD("get_initial_state"), &M::get_initial_state);
	ClassDB::bind_method(D_METHOD("set_variables", "variables"), &M::set_variables);
	ClassDB::bind_method(D_METHOD("get_variables"), &M::get_variables);
	ClassDB::bind_method(D_METHOD("set_handed_values", "values"), &M::set_handed_values);
	ClassDB::bind_method(D_METHOD("get_handed_values"), &M::get_handed_values);
	ClassDB::bind_method(D_METHOD("set_starting_values", "values"), &M::set_starting_values);
	ClassDB::bind_method(D_METHOD("get_starting_values"), &M::get_starting_values);
	ClassDB::bind_method(D_METHOD("set_target", "target"), &M::set_target);
	ClassDB::bind_method(D_METHOD("get_target"), &M::get_target);
	ClassDB::bind_method(D_METHOD("set_values", "table"), &M::set_values);
	ClassDB::bind_method(D_METHOD("get_values"), &M::get_values);
	ClassDB::bind_method(D_METHOD("_get_system_connections"), &M::_get_system_connections);
	ClassDB::bind_method(D_METHOD("_get_limits"), &M::_get_limits);
	ClassDB::bind_method(D_METHOD("_get_limited_by"), &M::_get_limited_by);
	ClassDB::bind_method(D_METHOD("_get_shares"), &M::_get_shares);

	const auto resource = [](const char *p_name, const char *p_class) {
		return PropertyInfo(Variant::OBJECT, p_name, PROPERTY_HINT_RESOURCE_TYPE, p_class);
	};
	ADD_PROPERTY(resource("template", "SCMachineTemplate"), "set_template", "get_template");
	ADD_PROPERTY(PropertyInfo(Variant::NODE_PATH, "target_path"), "set_target_path", "get_target_path");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "autostart"), "set_autostart", "get_autostart");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "physics_tick"), "set_physics_tick", "get_physics_tick");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "debug_log"), "set_debug_log", "get_debug_log");
	ADD_PROPERTY(list_of_class("states", "SCMachineState"), "set_states", "get_states");
	ADD_PROPERTY(resource("initial_state", "SCMachineState"), "set_initial_state", "get_initial_state");
	ADD_PROPERTY(list_of_class("variables", "SCMachineVariable"), "set_variables", "get_variables");
	const char *const any_value = "StringName;Variant";
	ADD_PROPERTY(table("handed_values", any_value, PROPERTY_USAGE_NONE), "set_handed_values", "get_handed_values");
	ADD_PROPERTY(
			table("starting_values", any_value, PROPERTY_USAGE_STORAGE), "set_starting_values", "get_starting_values");
	ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "target", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE, "Node"),
			"set_target", "get_target");
	ADD_PROPERTY(table("values", any_value, PROPERTY_USAGE_NONE), "set_values", "get_values");
	ADD_PROPERTY(
			PropertyInfo(Variant::ARRAY, "_system_connections", PROPERTY_HINT_ARRAY_TYPE, "Array", PROPERTY_USAGE_NONE),
			"", "_get_system_connections");
	ADD_PROPERTY(table("_limits", "StringName;Array", PROPERTY_USAGE_NONE), "", "_get_limits");
	ADD_PROPERTY(table("_limited_by", "StringName;Array", PROPERTY_USAGE_NONE), "", "_get_limited_by");
	ADD_PROPERTY(table("_shares", "StringName;bool", PROPERTY_USAGE_NONE), "", "_get_shares");

	BIND_CONSTANT(LOOP_INCREMENT_LIMIT);
	const auto state = [&](const char *p_name) { return resource(p_name, "SCMachineState"); };
	ADD_SIGNAL(MethodInfo("state_changed", state("previous"), state("current")));
	ADD_SIGNAL(MethodInfo("event_sent", PropertyInfo(Variant::STRING_NAME, "event_name"),
			PropertyInfo(Variant::NIL, "data", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NIL_IS_VARIANT)));
	ADD_SIGNAL(MethodInfo("state_finished", state("state")));

	const StringName own = get_class_static();
	ClassDB::bind_method(D_METHOD("_is_still_to_begin"), &M::_is_still_to_begin);
	ClassDB::bind_method(D_METHOD("_knows_values"), &M::_knows_values);
	ClassDB::bind_static_method(own, D_METHOD("_ask_about", "node"), &M::ask_about);
	ClassDB::bind_method(D_METHOD("_start_if_it_can"), &M::_start_if_it_can);
	ClassDB::bind_method(D_METHOD("_forget_that_it_began"), &M::_forget_that_it_began);
	ClassDB::bind_static_method(
			own, D_METHOD("move_node", "node", "parent", "keep_global_transform"), &M::move_node, DEFVAL(true));
	ClassDB::bind_method(D_METHOD("_let_go"), &M::_let_go);
	ClassDB::bind_method(D_METHOD("_resume"), &M::_resume);
	ClassDB::bind_method(D_METHOD("node_at", "path"), &M::node_at);
	ClassDB::bind_method(D_METHOD("_join_the_scene"), &M::_join_the_scene);
	ClassDB::bind_method(D_METHOD("_leave_the_scene"), &M::_leave_the_scene);
	ClassDB::bind_method(D_METHOD("_register_globals", "design"), &M::_register_globals, DEFVAL(Array()));
	ClassDB::bind_method(D_METHOD("_forget_globals"), &M::_forget_globals);
	ClassDB::bind_static_method(own, D_METHOD("is_global_event", "event_name"), &M::is_global_event);
	ClassDB::bind_static_method(own, D_METHOD("machines_in_the_scene"), &M::machines_in_the_scene);
	ClassDB::bind_static_method(own, D_METHOD("machines_running"), &M::machines_running);
	ClassDB::bind_static_method(own, D_METHOD("machine_of", "node"), &M::machine_of);
	ClassDB::bind_static_method(own, D_METHOD("machine_of_or_above", "node"), &M::machine_of_or_above);
	ClassDB::bind_static_method(own, D_METHOD("tell", "node", "event_name", "data"), &M::tell, DEFVAL(Variant()));
	ClassDB::bind_static_method(own, D_METHOD("machine_with", "node", "variable"), &M::machine_with);
	ClassDB::bind_static_method(own, D_METHOD("_listen_for_the_editor"), &M::_listen_for_the_editor);
	ClassDB::bind_static_method(own, D_METHOD("_on_editor_message", "message", "data"), &M::_on_editor_message);
	ClassDB::bind_static_method(own, D_METHOD("_start_reporting"), &M::_start_reporting);
	ClassDB::bind_static_method(own, D_METHOD("_report_watched"), &M::_report_watched);
	ClassDB::bind_method(D_METHOD("_report_actions"), &M::_report_actions);
	ClassDB::bind_method(D_METHOD("_report_values"), &M::_report_values);
	ClassDB::bind_method(D_METHOD("start"), &M::start);
	ClassDB::bind_method(D_METHOD("_core_leave_for_record"), &M::_core_leave_for_record);
	ClassDB::bind_method(D_METHOD("all_states"), &M::all_states);
	ClassDB::bind_static_method(own, D_METHOD("_fit_to", "now", "data"), &M::_fit_to);
	ClassDB::bind_method(D_METHOD("_ask_the_agent", "agent", "body"), &M::_ask_the_agent);
	ClassDB::bind_method(D_METHOD("_on_velocity_computed", "safe", "body", "agent"), &M::_on_velocity_computed);
	ClassDB::bind_method(D_METHOD("_connect_system_events"), &M::_connect_system_events);
	ClassDB::bind_method(D_METHOD("_disconnect_system_events"), &M::_disconnect_system_events);
	ClassDB::bind_method(D_METHOD("_hear", "source", "signal_name", "handler"), &M::_hear);
	ClassDB::bind_method(D_METHOD("_listen_to_system_event", "wanted"), &M::_listen_to_system_event);
	ClassDB::bind_method(D_METHOD("_pickable", "node"), &M::_pickable);
	ClassDB::bind_method(D_METHOD("_on_visibility_changed", "wanted"), &M::_on_visibility_changed);
	ClassDB::bind_method(D_METHOD("_on_mouse_button", "event", "wanted"), &M::_on_mouse_button);
	ClassDB::bind_method(D_METHOD("_system_event", "event_name", "data"), &M::_system_event);
	ClassDB::bind_method(
			D_METHOD("broadcast_event", "group", "event_name", "data"), &M::broadcast_event, DEFVAL(Variant()));
	ClassDB::bind_method(D_METHOD("holds_whole", "variable_name"), &M::holds_whole);
	ClassDB::bind_static_method(own, D_METHOD("same_kind", "value", "was"), &M::same_kind);
	ClassDB::bind_static_method(own, D_METHOD("_holds_node_in", "in_variables", "named"), &M::_holds_node_in);
	ClassDB::bind_static_method(own, D_METHOD("_is_global_in", "list", "variable_name"), &M::_is_global_in);
	ClassDB::bind_method(D_METHOD("is_global_value", "variable_name"), &M::is_global_value);
	ClassDB::bind_static_method(
			own, D_METHOD("global_value", "variable_name", "fallback"), &M::global_value, DEFVAL(Variant()));
	ClassDB::bind_method(D_METHOD("_note_scene_start"), &M::_note_scene_start);
	ClassDB::bind_static_method(own, D_METHOD("put_globals_back", "keep"), &M::put_globals_back, DEFVAL(M::Names()));
	ClassDB::bind_static_method(own, D_METHOD("global_names"), &M::global_names);
	ClassDB::bind_static_method(own, D_METHOD("set_global_value", "variable_name", "value"), &M::set_global_value);
	ClassDB::bind_static_method(own, D_METHOD("_core_global_values"), &M::_core_global_values);
	ClassDB::bind_method(D_METHOD("_learn_limits"), &M::_learn_limits);
	ClassDB::bind_method(D_METHOD("_start_attributes"), &M::_start_attributes);
	ClassDB::bind_static_method(own, D_METHOD("_bound_of", "typed"), &M::_bound_of);
	ClassDB::bind_method(D_METHOD("_core_store_event_data", "stored", "data"), &M::_core_store_event_data);
	ClassDB::bind_method(D_METHOD("_core_after_step", "step"), &M::_core_after_step);
	ClassDB::bind_method(D_METHOD("_core_quest_heard", "event_name"), &M::_core_quest_heard);
	ClassDB::bind_method(D_METHOD("_core_on_stopped"), &M::_core_on_stopped);
}
