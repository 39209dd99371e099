// Pauses that nobody can end.
//
// Pause Game stops everything but its own machine and what is picked under Keep Running. A button that stands still can't be
// pressed, so it never leads that machine on. And where nobody lets the game go on again, it stays frozen.
//
// A machine may only be a part of the game, such as a player whose death pauses it. So whatever could end the pause counts, also
// what the scene brings along, and a machine that tells others, or waits for others, who aren't in this scene, is taken at its
// word.
#include "common/names.h"
#include "common/nodes.h"
#include "common/words.h"
#include "design/faults.h"
#include "design/lists.h"
#include "design/neighbours.h"
#include "design/shown_design.h"
#include "design/template.h"
#include "design/transition.h"
#include "design/variable.h"
#include "sc_action.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/base_button.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/scene_state.hpp>

#include <algorithm>
#include <unordered_set>

namespace {

/// As Pause Game has them under What.
enum { PAUSE, RESUME };

bool does(const SCMachineAction *p_action, const char *p_kind) {
	return !p_action->disabled && p_action->is_class(p_kind);
}

bool pauses(const SCMachineAction *p_action) {
	return does(p_action, "SCPauseGameAction") && p_action->get(SC_NAME("what")) != Variant(RESUME);
}

bool lets_go_on(const SCMachineAction *p_action) {
	return does(p_action, "SCPauseGameAction") &&
			(p_action->get(SC_NAME("what")) != Variant(PAUSE) || p_action->from_variables.has(SC_NAME("what")));
}

template <typename F>
bool any_action(const Array &p_states, const F &p_is_so) {
	for (const SCMachineState *state : live_in<SCMachineState>(p_states)) {
		for (const SCMachineAction *action : live_in<SCMachineAction>(state->actions)) {
			if (p_is_so(action)) {
				return true;
			}
		}
	}
	return false;
}

// ---- Buttons that stand still ----

bool leads_to(const SCMachineState *p_from, const SCMachineState *p_to, const StringName &p_event = StringName()) {
	const Array transitions = p_from->transitions;
	return std::any_of(begin(transitions), end(transitions), [&](const Variant &p_transition) {
		const auto *transition = Object::cast_to<SCMachineTransition>(live_object(p_transition));
		return transition && transition->to_state == p_to->state_name &&
				(p_event.is_empty() || transition->event == p_event);
	});
}

/// The state that pauses the game and those that it goes on to by itself, but not back to where the pause begins, nor to where it
/// ends.
Array states_in_pause(const Array &p_all_states, const SCMachineState *p_pausing) {
	Array states = Array::make(p_pausing);
	for (int64_t i = 0; i < states.size(); i++) {
		const SCMachineState *state = Object::cast_to<SCMachineState>(live_object(states[i]));
		const Array starts = state->inner_starts();
		for (const SCMachineState *next : live_in<SCMachineState>(p_all_states)) {
			const bool goes_on = holds(starts, next) || leads_to(state, next, SCMachineTransition::finished_event());
			if (goes_on && !holds(states, next) && !leads_to(next, p_pausing) &&
					!any_action(Array::make(next), &lets_go_on)) {
				states.push_back(next);
			}
		}
	}
	return states;
}

PackedStringArray awaited_in(const Array &p_states) {
	PackedStringArray awaited;
	for (const SCMachineState *state : live_in<SCMachineState>(p_states)) {
		for (const SCMachineTransition *transition : live_in<SCMachineTransition>(state->transitions)) {
			awaited.push_back(transition->event);
		}
	}
	return awaited;
}

bool has_any(const PackedStringArray &p_names, const PackedStringArray &p_wanted) {
	return std::any_of(begin(p_wanted), end(p_wanted), [&](const String &p_name) { return p_names.has(p_name); });
}

/// Whether some action of the scene has the button run on in a pause, or may do so.
bool is_kept_running(Node *p_button, const Array &p_machines) {
	for (SCMachineBase *machine : live_in<SCMachineBase>(p_machines)) {
		const auto keeps = [&](const SCMachineAction *p_action) {
			const StringName setting = does(p_action, "SCPauseGameAction") ? SC_NAME("keep_running_path")
					: does(p_action, "SCSetProcessModeAction")			   ? SC_NAME("node_path")
																		   : StringName();
			if (setting.is_empty()) {
				return false;
			}
			const NodePath path = p_action->get(setting);
			const Node *kept = path.is_empty() ? nullptr : machine->get_node_or_null(path);
			return p_action->from_variables.has(setting) || (kept && is_at_or_under(p_button, kept));
		};
		if (any_action(states_of(design_of(machine)), keeps)) {
			return true;
		}
	}
	for (const Node *above = p_button; above; above = above->get_parent()) {
		if (is_in_script("process_mode", above->get_script())) {
			return true;
		}
	}
	return false;
}

/// A button whose press is to lead the machine on in its pause, and that stands still by then. p_paused: the states that the
/// machine is in meanwhile.
const Node *dead_button(const Node *p_machine, const Array &p_paused, Node *p_scene) {
	const PackedStringArray awaited = awaited_in(p_paused);
	const Array machines = machines_in(p_scene);
	const auto is_dead = [&](BaseButton *p_button, const PackedStringArray &p_sent) {
		return has_any(awaited, p_sent) && !runs_through_pause(p_button) && !p_machine->is_ancestor_of(p_button) &&
				!is_kept_running(p_button, machines);
	};
	for (SCMachineBase *other : live_in<SCMachineBase>(machines)) {
		BaseButton *button = Object::cast_to<BaseButton>(edited_target(other));
		if (button &&
				is_dead(button,
						other == p_machine ? PackedStringArray({"pressed"})
										   : events_sent_in(states_of(design_of(other))))) {
			return button;
		}
	}
	for (const SCMachineState *state : live_in<SCMachineState>(p_paused)) {
		for (const SCMachineAction *action : live_in<SCMachineAction>(state->actions)) {
			if (!does(action, "SCEventOnSignalAction") ||
					action->get(SC_NAME("signal_name")) != Variant(SC_NAME("pressed"))) {
				continue;
			}
			const NodePath path = action->get(SC_NAME("node_path"));
			Node *node = path.is_empty() ? edited_target(p_machine) : p_machine->get_node_or_null(path);
			BaseButton *button = Object::cast_to<BaseButton>(node);
			if (button && is_dead(button, {String(action->get(SC_NAME("event_name")))})) {
				return button;
			}
		}
	}
	return nullptr;
}

// ---- Games that stay frozen ----

/// Looks for whatever may end a pause, also in the scenes and templates that are brought along.
class PauseEnd {
	std::unordered_set<uint64_t> known;

	bool is_in_scene(const Ref<SceneState> &p_scene) {
		for (int node = 0; node < p_scene->get_node_count(); node++) {
			if (is_in(p_scene->get_node_instance(node))) {
				return true;
			}
			for (int i = 0; i < p_scene->get_node_property_count(node); i++) {
				if (is_in(p_scene->get_node_property_value(node, i))) {
					return true;
				}
			}
		}
		return false;
	}

public:
	bool is_in_file(const String &p_path) {
		ResourceLoader *loader = ResourceLoader::get_singleton();
		return !p_path.is_empty() && loader->exists(p_path) && is_in(loader->load(p_path));
	}

	bool is_in_states(const Array &p_states) {
		return any_action(p_states, [this](const SCMachineAction *p_action) {
			return lets_go_on(p_action) || does(p_action, "SCChangeSceneAction") ||
					does(p_action, "SCQuitGameAction") || p_action->_loads_the_scene() ||
					is_in_script("paus", p_action->get_script()) || is_in(p_action->get(SC_NAME("scene"))) ||
					is_in(p_action->get(SC_NAME("template"))) || is_in_file(p_action->get(SC_NAME("scene_path")));
		});
	}

	/// In a scene, a template or a script; nothing else can.
	bool is_in(const Variant &p_held) {
		Object *held = live_object(p_held);
		if (!held || !known.insert(held->get_instance_id()).second) {
			return false;
		}
		if (const PackedScene *scene = Object::cast_to<PackedScene>(held)) {
			return is_in_scene(scene->get_state());
		}
		Script *script = Object::cast_to<Script>(held);
		return script ? is_in_script("paus", script)
					  : Object::cast_to<SCMachineTemplate>(held) && is_in_states(states_of(held));
	}
};

bool is_ended_by_autoload(PauseEnd &r_end) {
	const TypedArray<Dictionary> settings = ProjectSettings::get_singleton()->get_property_list();
	return std::any_of(begin(settings), end(settings), [&](const Variant &p_setting) {
		const String name = Dictionary(p_setting)["name"];
		return name.begins_with("autoload/") &&
				r_end.is_in_file(String(ProjectSettings::get_singleton()->get_setting(name)).trim_prefix("*"));
	});
}

bool is_ended_in(Node *p_scene) {
	PauseEnd end;
	const Array machines = machines_in(p_scene);
	for (SCMachineBase *machine : live_in<SCMachineBase>(machines)) {
		if (end.is_in_states(states_of(design_of(machine)))) {
			return true;
		}
	}
	Array nodes = p_scene->find_children("*");
	nodes.push_back(p_scene);
	return std::any_of(begin(nodes), ::end(nodes), [](const Variant &p_node) {
		return is_in_script("paus", live_object(p_node)->get_script());
	}) || is_ended_by_autoload(end);
}

/// Whether the design shares a variable, or sends an event, that nobody else in the scene knows.
bool tells_others_elsewhere(const Array &p_all_states, const Object *p_design, Node *p_scene) {
	PackedStringArray shared, heard;
	const Array machines = machines_in(p_scene);
	for (SCMachineBase *machine : live_in<SCMachineBase>(machines)) {
		const Object *design = design_of(machine);
		const Array variables = design != p_design ? Array(design->get(SC_NAME("variables"))) : Array();
		for (const SCMachineVariable *variable : live_in<SCMachineVariable>(variables)) {
			shared.push_back(variable->name);
		}
		heard.append_array(awaited_in(states_of(design)));
	}
	const PackedStringArray sent = events_sent_in(p_all_states);
	const Array variables = p_design->get(SC_NAME("variables"));
	return std::any_of(begin(sent), end(sent), [&](const String &p_event) { return !heard.has(p_event); }) ||
			std::any_of(begin(variables), end(variables), [&](const Variant &p_variable) {
				const auto *variable = Object::cast_to<SCMachineVariable>(live_object(p_variable));
				return variable && variable->is_global && !shared.has(variable->name);
			});
}

/// Characters and other things with a body have scenes of their own, and stand in a level.
bool is_part_of_level(const Node *p_scene) {
	return p_scene->is_class("CollisionObject2D") || p_scene->is_class("CollisionObject3D");
}

/// Whether the pause waits for an event that nobody in the scene sends. Whoever does may also end it.
bool is_led_on_from_elsewhere(Node *p_target, const Array &p_paused, Node *p_scene) {
	PackedStringArray sent = {SCMachineTransition::finished_event()};
	const Array machines = machines_in(p_scene);
	for (SCMachineBase *machine : live_in<SCMachineBase>(machines)) {
		sent.append_array(events_sent_in(states_of(design_of(machine))));
	}
	const PackedStringArray awaited = awaited_in(p_paused);
	return std::any_of(begin(awaited), end(awaited),
			[&](const String &p_event) { return !sent.has(p_event) && !(p_target && p_target->has_signal(p_event)); });
}

} // namespace

bool pauses_game(const Array &p_all_states) { return any_action(p_all_states, &pauses); }

void add_pause_faults(const Node *p_machine, const Array &p_all_states, const Object *p_design, Node *p_scene,
		PackedStringArray &r_faults) {
	for (const SCMachineState *state : live_in<SCMachineState>(p_all_states)) {
		if (!p_scene || !pauses_game(Array::make(state))) {
			continue;
		}
		const Array paused = states_in_pause(p_all_states, state);
		if (const Node *button = dead_button(p_machine, paused, p_scene)) {
			r_faults.push_back(vformat("%s: Pause Game stops %s as well, so nobody can press it. Pick it, or the menu "
									   "that it is in, under Keep Running Path.",
					state->state_name, name_of(button)));
		}
		if (!is_part_of_level(p_scene) && !is_ended_in(p_scene) &&
				!tells_others_elsewhere(p_all_states, p_design, p_scene) &&
				!is_led_on_from_elsewhere(edited_target(p_machine), paused, p_scene)) {
			r_faults.push_back(vformat("%s: Pause Game stops the game, and nothing in this scene lets it go on. Add "
									   "another Pause Game where the pause ends, and pick Resume under its What.",
					state->state_name));
		}
	}
}
