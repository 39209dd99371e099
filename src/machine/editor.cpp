// The editor looks on: values, states and events go out as debugger messages, and it may watch, pause and step machines.
#include "common/engine_bridge.h"
#include "common/names.h"
#include "common/ids.h"
#include "common/unloading.h"
#include "common/warnings.h"
#include "design/faults.h"
#include "design/lists.h"
#include "design/neighbours.h"
#include "machine/shared.h"
#include "sc_machine.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/engine_debugger.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/timer.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <utility>

/// Designers set them, but what the machine's class tells of itself leaves that out. The inspector takes the name
/// "Variant" there for a class of resources, and would have no number typed in.
void SCMachine::_validate_property(PropertyInfo &p_property) const {
	if (p_property.name == SC_NAME("starting_values") && Engine::get_singleton()->is_editor_hint()) {
		p_property.usage |= PROPERTY_USAGE_EDITOR;
		p_property.hint = PROPERTY_HINT_TYPE_STRING;
		p_property.hint_string = vformat("%d:;%d:", Variant::STRING_NAME, Variant::NIL);
	}
	// As the machine starts, its template's take their places.
	if (design.is_valid() &&
			(p_property.name == SC_NAME("states") || p_property.name == SC_NAME("initial_state") ||
					p_property.name == SC_NAME("variables"))) {
		p_property.usage &= ~(uint32_t)PROPERTY_USAGE_EDITOR;
	}
}

PackedStringArray SCMachine::_get_configuration_warnings() const {
	const SCMachineTemplate *own = design.ptr();
	const Array listed = own ? own->states : Array(states), declared = own ? own->variables : Array(variables);
	SCMachineState *first = own ? own->initial_state.ptr() : initial_state.ptr();
	const Array all = SCMachineTemplate::states_to_run(listed, first);
	if (own && all.is_empty() && !states.is_empty()) {
		return {"This machine does nothing, as its template has no states. Those that were made on the machine itself "
				"are still there. Clear Template, and they are back."};
	}
	PackedStringArray faults = faults_in(all, first, declared);
	add_first_state_faults(listed, first, faults);
	Node *scene = edited_scene_with(this);
	const Object *whose = own ? (const Object *)own : this;
	add_unshared_faults(all, declared, whose, scene, faults);
	PackedStringArray others = variables_filled_in(all);
	others.append_array(names_shared_in(scene));
	add_unknown_faults(all, declared, others, faults);
	add_question_faults(all, declared, whose, scene, faults);
	add_pause_faults(this, all, scene, faults);
	add_scene_faults(all, scene ? scene->get_scene_file_path() : String(), own, faults);
	return faults;
}

bool SCMachine::is_at(const String &p_path) const { return is_inside_tree() && path_text() == p_path; }

static SCMachine *machine_at(const String &p_path) {
	const Array machines = SCMachine::machines_in_the_scene();
	for (SCMachine *machine : live_in<SCMachine>(machines)) {
		if (machine->is_at(p_path)) {
			return machine;
		}
	}
	return nullptr;
}

static const char *const EDITOR_CAPTURE = "tallowmere_control";
static bool hears_the_editor = false;

void SCMachine::_listen_for_the_editor() {
	if (hears_the_editor || !EngineDebugger::get_singleton()->is_active()) {
		return;
	}
	hears_the_editor = true;
	EngineDebugger::get_singleton()->register_message_capture(
			EDITOR_CAPTURE, callable_mp_static(&SCMachine::_on_editor_message));
}

SC_AT_UNLOADING(editor_capture) {
	if (std::exchange(hears_the_editor, false)) {
		EngineDebugger::get_singleton()->unregister_message_capture(EDITOR_CAPTURE);
	}
}

/// The editor's debugger shows a paused machine until the designer lets it go on.
static void show_in_debugger(uint64_t p_machine) {
	SCMachine *machine = node_of<SCMachine>(p_machine);
	if (!machine || !machine->is_paused()) {
		return;
	}
	if (Script *script = warnings_script()) {
		script->call(SC_NAME("show_paused"), machine, machine->get_current_state(), machine->get_values());
	}
	if (SCMachine *still = node_of<SCMachine>(p_machine)) {
		still->set_paused(false);
	}
}

bool SCMachine::_on_editor_message(const String &p_message, const Array &p_data) {
	if (p_data.is_empty()) {
		return false;
	}
	const String path = p_data[0];
	if (p_message == "watch") {
		SCMachineShared::get().watched_path = path;
		const Array machines = machines_in_the_scene();
		for (SCMachine *machine : live_in<SCMachine>(machines)) {
			const bool was_watched = machine->watched;
			machine->watched = machine->is_at(path);
			if (machine->watched && !was_watched) {
				machine->_report_values();
			}
		}
		_start_reporting();
		return true;
	}
	SCMachine *machine = machine_at(path);
	if (!machine) {
		return false;
	}
	if (p_message == "pause") {
		machine->set_paused(p_data.size() < 2 || p_data[1].booleanize());
	} else if (p_message == "step") {
		machine->step_once();
	} else if (p_message == "show") {
		// Later, since another machine may pause meanwhile. Of two breaks inside each other, the debugger ends only one.
		callable_mp_static(&show_in_debugger).call_deferred(machine->get_instance_id());
	}
	return true;
}

/// One timer tells of the watched machine, also while the game is paused.
void SCMachine::_start_reporting() {
	static uint64_t reporter = 0;
	SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
	if (ObjectDB::get_instance(reporter) || !tree) {
		return;
	}
	Timer *timer = memnew(Timer);
	reporter = timer->get_instance_id();
	timer->set_wait_time(0.2);
	timer->set_process_mode(PROCESS_MODE_ALWAYS);
	timer->set_autostart(true);
	timer->connect(SC_NAME("timeout"), callable_mp_static(&SCMachine::_report_watched));
	tree->get_root()->call_deferred(SC_NAME("add_child"), timer);
}

void SCMachine::_report_watched() {
	const String &path = SCMachineShared::get().watched_path;
	if (path.is_empty() || !EngineDebugger::get_singleton()->is_active()) {
		return;
	}
	if (SCMachine *machine = machine_at(path)) {
		machine->_report_actions();
	}
}

void SCMachine::_report_actions() {
	EngineDebugger::get_singleton()->send_message("tallowmere:actions", Array::make(path_text(), live_rows()));
}

/// While one machine is watched the others keep their values to themselves.
void SCMachine::_report_values() {
	if (!EngineDebugger::get_singleton()->is_active() ||
			(!SCMachineShared::get().watched_path.is_empty() && !watched)) {
		return;
	}
	const Dictionary held = get_values();
	TypedDictionary<String, String> texts;
	for (const Variant &name : held.keys()) {
		texts[String(name)] = UtilityFunctions::str(held[name]);
	}
	EngineDebugger::get_singleton()->send_message("tallowmere:values", Array::make(path_text(), texts));
}
