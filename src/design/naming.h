// What a setting's own name says about the names that it holds.
#pragma once

#include "common/names.h"

inline bool names_variable_to_read(const StringName &p_setting) {
	return p_setting.ends_with("_variable") || p_setting == SC_NAME("variable_name");
}
inline bool names_variable_to_write(const StringName &p_setting) {
	return p_setting.begins_with("store_") || p_setting == SC_NAME("progress_variable");
}
inline bool names_variable(const StringName &p_setting) {
	return names_variable_to_read(p_setting) || names_variable_to_write(p_setting);
}
/// A transition's.
inline bool names_heard_event(const StringName &p_setting) { return p_setting == SC_NAME("event"); }
inline bool names_event(const StringName &p_setting) {
	return names_heard_event(p_setting) || p_setting == SC_NAME("event_name") || p_setting.ends_with("_event");
}
inline bool names_state(const StringName &p_setting) {
	return p_setting == SC_NAME("to_state") || p_setting == SC_NAME("state_name");
}
inline bool names_input_action(const StringName &p_setting) {
	return p_setting.ends_with("_action") || p_setting.ends_with("_input") || p_setting.ends_with("_while_held") ||
			p_setting == SC_NAME("button") || p_setting == SC_NAME("inputs");
}
