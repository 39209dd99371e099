// The names under which scripts and the add-on reach a running machine, and its life as an object.
//
// Some of them have no caller in here. Scripts elsewhere do ask for those in tests/contract.inc, so they stay.
#include "common/ids.h"
#include "machine/hold.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/variant/typed_dictionary.hpp>

SCMachineBase::SCMachineBase() :
		value_table(TypedDictionary<StringName, Variant>()), limits(TypedDictionary<StringName, Array>()),
		limited_by(TypedDictionary<StringName, Array>()), shares(TypedDictionary<StringName, bool>()) {}

SCMachineBase::~SCMachineBase() {
	_core_forget_globals();
	stop_awaiting_ends();
}

void SCMachineBase::_notification(int p_what) {
	switch (p_what) {
		// The engine would call a `_process` of a script on the node in place of one of this class; notifications reach both.
		case NOTIFICATION_PROCESS: tick_idle(get_process_delta_time()); break;
		case NOTIFICATION_PHYSICS_PROCESS: tick_physics(get_physics_process_delta_time()); break;
		case NOTIFICATION_ENTER_TREE:
			leaves_tree = false;
			if (!moving) {
				awake_since = Engine::get_singleton()->get_process_frames();
			}
			if (!holds) {
				refresh_ticking_if_stale();
			}
			break;
		case NOTIFICATION_EXIT_TREE: leaves_tree = true; break;
		case NOTIFICATION_PAUSED:
			// The machine that runs this one may go on in a pause by now, which neither was told of until it mattered.
			if (SCMachineBase *outer = node_of<SCMachineBase>(outer_machine)) {
				outer->pass_on_process_mode();
			}
			process_mode_changed();
			break;
		case NOTIFICATION_ENABLED:
		case NOTIFICATION_UNPAUSED: note_waking(); [[fallthrough]];
		case NOTIFICATION_DISABLED: process_mode_changed(); break;
		case NOTIFICATION_PREDELETE:
			_core_forget_globals();
			if (holds > 0) {
				// The machine is freed from inside one of its own calls. It stops, and goes once the call is over.
				cancel_free();
				free_when_let_go = true;
				if (begun) {
					stop();
				}
			}
			break;
		default: break;
	}
}

void SCMachineBase::_bind_methods() {
	using M = SCMachineBase;
	const auto bind = [](const MethodDefinition &p_definition, auto p_method, const auto &...p_defaults) {
		ClassDB::bind_method(p_definition, p_method, p_defaults...);
	};
	const auto bind_static = [](const MethodDefinition &p_definition, auto p_method, const auto &...p_defaults) {
		ClassDB::bind_static_method(get_class_static(), p_definition, p_method, p_defaults...);
	};

	// Starting and stopping
	bind(D_METHOD("_core_begin", "design", "physics_tick", "debug_log", "loop_limit", "values"), &M::_core_begin);
	bind(D_METHOD("_core_want_start"), &M::_core_want_start);
	bind(D_METHOD("stop"), &M::stop);
	bind(D_METHOD("is_running"), &M::is_running);
	bind(D_METHOD("_is_running_now"), &M::is_running);
	bind(D_METHOD("_core_setting", "name", "value"), &M::_core_setting);
	bind(D_METHOD("_core_let_go"), &M::_core_let_go);
	bind(D_METHOD("_core_resume", "leaves"), &M::_core_resume);
	bind(D_METHOD("_core_leaving"), &M::_core_leaving);
	bind(D_METHOD("_core_has_resume_states"), &M::_core_has_resume_states);
	bind(D_METHOD("_core_clear_resume_states"), &M::_core_clear_resume_states);
	bind(D_METHOD("_core_resume_now"), &M::_core_resume_now);
	bind(D_METHOD("_core_set_resume_when_left", "on"), &M::_core_set_resume_when_left);
	bind(D_METHOD("_core_doing"), &M::_core_doing);
	bind(D_METHOD("_core_doing_on_return", "menus"), &M::_core_doing_on_return);
	bind(D_METHOD("_core_send_at_its_end", "event_name", "data"), &M::_core_send_at_its_end);
	bind(D_METHOD("_core_doing_anew_in", "state"), &M::_core_doing_anew_in);
	bind(D_METHOD("_core_asked_by"), &M::_core_asked_by);
	bind(D_METHOD("_core_states_since", "way_here"), &M::_core_states_since);
	bind(D_METHOD("_core_has_saved_on", "way_here", "save_numbers"), &M::_core_has_saved_on);
	bind(D_METHOD("_core_note_save"), &M::_core_note_save);
	bind(D_METHOD("_core_turn_back_at_door", "also_late"), &M::_core_turn_back_at_door);
	bind(D_METHOD("_core_save_number"), &M::_core_save_number);
	bind(D_METHOD("_core_save_numbers"), &M::_core_save_numbers);
	bind(D_METHOD("_core_turn_back_from", "save_numbers", "asks_again"), &M::_core_turn_back_from);
	bind(D_METHOD("_core_ways_to", "save_numbers"), &M::_core_ways_to);
	bind(D_METHOD("_core_turn_back_on", "ways"), &M::_core_turn_back_on);
	bind(D_METHOD("_core_lead_out"), &M::_core_lead_out);
	bind(D_METHOD("_core_take_way_on"), &M::_core_take_way_on);
	bind(D_METHOD("_core_go_on", "leaves", "doing"), &M::_core_go_on);
	bind(D_METHOD("_core_leave_beside", "leaves"), &M::_core_leave_beside);
	bind(D_METHOD("_core_go_on_beside", "leaves", "doing"), &M::_core_go_on_beside);
	bind(D_METHOD("_core_note_load"), &M::_core_note_load);
	bind_static(D_METHOD("_core_loads"), &M::_core_loads);
	bind(D_METHOD("_core_state_that_loads"), &M::_core_state_that_loads);
	bind(D_METHOD("_core_come_back_later", "leaves"), &M::_core_come_back_later);
	bind(D_METHOD("_core_is_coming_back"), &M::_core_is_coming_back);
	bind(D_METHOD("_core_doing_beside"), &M::_core_doing_beside);
	bind(D_METHOD("_core_come_back_in_region", "doing"), &M::_core_come_back_in_region);
	bind(D_METHOD("_core_forget_held_from_others"), &M::_core_forget_held_from_others);
	bind(D_METHOD("_core_wait_for_record"), &M::_core_wait_for_record);
	bind(D_METHOD("_core_waits_for_record"), &M::_core_waits_for_record);
	bind(D_METHOD("_core_begin_without_record"), &M::_core_begin_without_record);
	bind(D_METHOD("_core_register_globals", "design", "global_names"), &M::_core_register_globals);
	bind(D_METHOD("_core_forget_globals"), &M::_core_forget_globals);
	bind(D_METHOD("_core_listening_for"), &M::_core_listening_for);
	bind(D_METHOD("process_mode_changed"), &M::process_mode_changed);
	bind(D_METHOD("_core_count_game_time"), &M::_core_count_game_time);

	// States
	bind(D_METHOD("get_current_state"), &M::get_current_state);
	bind(D_METHOD("set_current_state", "state"), &M::set_current_state);
	bind(D_METHOD("find_state", "state_name"), &M::find_state);
	bind(D_METHOD("active_chain"), &M::active_chain);
	bind(D_METHOD("active_states"), &M::active_states);
	bind(D_METHOD("is_in_state", "state"), &M::is_in_state);
	bind(D_METHOD("go_to_state", "state"), &M::go_to_state);
	bind(D_METHOD("restart_state", "state"), &M::restart_state);
	bind(D_METHOD("go_to", "state_name"), &M::go_to);
	bind(D_METHOD("running_state"), &M::running_state);
	bind(D_METHOD("previous_state"), &M::previous_state);
	bind(D_METHOD("sub_state_finished"), &M::sub_state_finished);
	bind(D_METHOD("state_time"), &M::state_time);
	bind(D_METHOD("live_rows"), &M::live_rows);
	bind(D_METHOD("_core_live_runs"), &M::_core_live_runs);

	// What actions ask for
	bind(D_METHOD("still_here"), &M::still_here);
	bind(D_METHOD("slot", "index"), &M::slot);
	bind(D_METHOD("condition_slot", "index"), &M::condition_slot);
	bind(D_METHOD("_core_root_slot", "index"), &M::_core_root_slot);
	bind(D_METHOD("ask", "condition", "action_index", "record"), &M::ask, DEFVAL(Variant()));
	bind(D_METHOD("ask_compiled", "condition", "index"), &M::ask_compiled);
	bind(D_METHOD("finish", "index"), &M::finish);
	bind(D_METHOD("finisher", "index"), &M::finisher);
	bind(D_METHOD("finish_after", "index", "seconds", "then", "real_time"), &M::finish_after, DEFVAL(Callable()),
			DEFVAL(false));
	bind(D_METHOD("finish_with_tween", "index", "tween"), &M::finish_with_tween);
	bind(D_METHOD("keep_tween", "index", "tween"), &M::keep_tween);
	bind(D_METHOD("cancel_timeouts", "which"), &M::cancel_timeouts);
	bind(D_METHOD("is_finished", "index"), &M::is_finished);
	bind(D_METHOD("actions_done"), &M::actions_done);
	bind(D_METHOD("actions_done_except", "index"), &M::actions_done_except);
	bind(D_METHOD("rest_until", "index", "wakers"), &M::rest_until);
	bind(D_METHOD("rest_in_lane", "index", "lane", "job"), &M::rest_in_lane);
	bind(D_METHOD("is_resting", "index"), &M::is_resting);
	bind(D_METHOD("press_already_used", "named"), &M::press_already_used);
	bind(D_METHOD("use_press", "named"), &M::use_press);
	bind(D_METHOD("progress_made", "walker", "most"), &M::progress_made);

	// What calls back
	bind(D_METHOD("_core_wake_resting", "serial", "index"), &M::_core_wake_resting);
	bind(D_METHOD("_core_time_up", "serial", "index", "then"), &M::_core_time_up);
	bind(D_METHOD("_core_tween_done", "serial", "index"), &M::_core_tween_done);
	bind(D_METHOD("_core_finish_serial", "serial", "index"), &M::_core_finish_serial);
	bind(D_METHOD("_core_restart_timeouts"), &M::_core_restart_timeouts);

	// Events
	bind(D_METHOD("send_event", "event_name", "data"), &M::send_event, DEFVAL(Variant()));
	bind(D_METHOD("send_event_from_signal", "event_name", "data"), &M::send_event_from_signal, DEFVAL(Variant()));
	bind(D_METHOD("_core_system_event", "event_name", "data"), &M::_core_system_event);
	bind(D_METHOD("_core_take_event_deferred", "event_name", "data"), &M::_core_take_event_deferred);
	bind(D_METHOD("broadcast_everywhere", "event_name", "data"), &M::broadcast_everywhere, DEFVAL(Variant()));
	bind_static(D_METHOD("core_is_global_event", "event_name"), &M::core_is_global_event);
	bind_static(D_METHOD("set_quest_events", "events"), &M::set_quest_events);
	bind_static(D_METHOD("note_sender", "sent", "from"), &M::note_sender);
	bind_static(D_METHOD("sender_of", "sent"), &M::sender_of);
	bind(D_METHOD("last_event_sender"), &M::last_event_sender);
	bind(D_METHOD("event_data", "event_name"), &M::event_data);
	bind(D_METHOD("last_event_data"), &M::last_event_data);
	bind(D_METHOD("_core_last_event_name"), &M::_core_last_event_name);
	bind(D_METHOD("last_event"), &M::last_event);
	bind(D_METHOD("add_forwarder", "forwarder"), &M::add_forwarder);
	bind(D_METHOD("remove_forwarder", "forwarder"), &M::remove_forwarder);

	// Pausing
	bind(D_METHOD("set_paused", "on"), &M::set_paused);
	bind(D_METHOD("is_paused"), &M::is_paused);
	bind(D_METHOD("step_once"), &M::step_once);

	// Variables
	bind(D_METHOD("get_value", "variable_name", "fallback"), &M::get_value, DEFVAL(Variant()));
	bind(D_METHOD("has_value", "variable_name"), &M::has_value);
	bind(D_METHOD("set_value", "variable_name", "value"), &M::set_value);
	bind(D_METHOD("_write", "variable_name", "value", "limited"), &M::_write, DEFVAL(false));
	bind(D_METHOD("_share", "variable_name", "value"), &M::_share);
	bind(D_METHOD("_within_limits", "variable_name", "value"), &M::_within_limits);
	bind(D_METHOD("limits_of", "variable_name"), &M::limits_of);
	bind(D_METHOD("_limit_value", "bound"), &M::_limit_value);
	bind(D_METHOD("_core_watches", "variable"), &M::_core_watches);
	bind(D_METHOD("_core_holding_writes"), &M::_core_holding_writes);
	bind(D_METHOD("_core_hold_write", "variable"), &M::_core_hold_write);
	bind(D_METHOD("_tell_watchers", "variable"), &M::_tell_watchers);
	bind(D_METHOD("_tell_every_watcher"), &M::_tell_every_watcher);
	bind(D_METHOD("_tell_pending_watchers"), &M::_tell_pending_watchers);
	bind(D_METHOD("_send_changed_values"), &M::_send_changed_values);
	bind(D_METHOD("_core_mark_values_changed"), &M::_core_mark_values_changed);
	bind_static(D_METHOD("_core_bind_globals", "global_values", "sharing"), &M::_core_bind_globals);
	bind(D_METHOD("_core_is_watching"), &M::_core_is_watching);

	// Measuring
	bind_static(D_METHOD("set_measuring", "on"), &M::set_measuring);
	bind_static(D_METHOD("get_measuring"), &M::get_measuring);
	bind_static(D_METHOD("get_measured_usec"), &M::get_measured_usec);
	bind_static(D_METHOD("set_measured_usec", "usec"), &M::set_measured_usec);
	bind_static(D_METHOD("get_measured_physics_usec"), &M::get_measured_physics_usec);
	bind_static(D_METHOD("set_measured_physics_usec", "usec"), &M::set_measured_physics_usec);

	// Compiled code
	bind(D_METHOD("move_character", "body", "falls", "gravity", "delta", "fastest_fall"), &M::move_character,
			DEFVAL(0.0));
	bind_static(D_METHOD("core_smooth_moved_in_physics", "node"), &M::core_smooth_moved_in_physics);
	bind_static(D_METHOD("core_smoothing_switched_on"), &M::core_smoothing_switched_on);
	bind_static(D_METHOD("core_note_step", "body", "frame"), &M::core_note_step);
	bind_static(D_METHOD("input_swallowed"), &M::input_swallowed);
	bind_static(D_METHOD("native_helper", "name", "arguments"), &M::native_helper);
	bind_static(D_METHOD("native_action", "name", "what", "action", "machine", "index", "delta"), &M::native_action,
			DEFVAL(0.0));

	const auto property = [](Variant::Type p_type, const char *p_name, const char *p_setter, const char *p_getter,
								  PropertyHint p_hint = PROPERTY_HINT_NONE, const char *p_hint_string = "") {
		ADD_PROPERTY(PropertyInfo(p_type, p_name, p_hint, p_hint_string, PROPERTY_USAGE_NONE), p_setter, p_getter);
	};
	property(Variant::OBJECT, "current_state", "set_current_state", "get_current_state", PROPERTY_HINT_RESOURCE_TYPE,
			"Resource");
	property(Variant::BOOL, "_running", "", "_is_running_now");
	property(Variant::BOOL, "_paused", "", "is_paused");
	property(Variant::BOOL, "_watching", "", "_core_is_watching");
	property(Variant::STRING_NAME, "_last_event", "", "_core_last_event_name");

	BIND_ENUM_CONSTANT(NOTHING);
	BIND_ENUM_CONSTANT(STOP);
	BIND_ENUM_CONSTANT(START);
}
