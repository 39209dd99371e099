// See the header.
#include "design/neighbours.h"

#include "common/names.h"
#include "design/faults.h"
#include "design/lists.h"
#include "design/template.h"
#include "design/variable.h"
#include "sc_action.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/core/object.hpp>

#include <algorithm>
#include <optional>
#include <unordered_map>

Node *edited_scene_with(const Node *p_machine) {
	return p_machine && p_machine->is_inside_tree() ? p_machine->get_tree()->get_edited_scene_root() : nullptr;
}

Array machines_in(Node *p_scene) {
	Array machines = p_scene ? Array(p_scene->find_children("*", "SCMachine")) : Array();
	machines.push_front(p_scene);
	return machines;
}

Object *design_of(Object *p_machine) {
	Object *design = p_machine ? live_object(p_machine->get(SC_NAME("template"))) : nullptr;
	return design ? design : p_machine;
}

namespace {

/// The variables that the states of a design fill, and the events that they send. Looked up when somebody asks.
struct Deeds {
	std::optional<PackedStringArray> filled = {}, sent = {};
};

/// When a scene is opened, all its machines ask in the same frame.
struct Scene {
	uint64_t id = 0, frame = 0;
	PackedStringArray shared = {};
	std::unordered_map<uint64_t, Deeds> designs = {};
	std::optional<std::vector<SceneButton>> buttons = {};
};

} // namespace

static Scene &known_scene() {
	static auto *const scene = new Scene;
	return *scene;
}

void forget_neighbours() { known_scene() = Scene(); }

static Scene &look_through(Node *p_scene) {
	Scene &known = known_scene();
	const uint64_t id = p_scene ? p_scene->get_instance_id() : 0, frame = Engine::get_singleton()->get_process_frames();
	if (known.id == id && known.frame == frame) {
		return known;
	}
	known = {id, frame};
	const Array machines = machines_in(p_scene);
	for (SCMachineBase *machine : live_in<SCMachineBase>(machines)) {
		const Object *design = design_of(machine);
		if (!known.designs.try_emplace(design->get_instance_id()).second) {
			continue;
		}
		const Array variables = design->get(SC_NAME("variables"));
		for (const SCMachineVariable *variable : live_in<SCMachineVariable>(variables)) {
			if (variable->is_global && !known.shared.has(variable->name)) {
				known.shared.push_back(variable->name);
			}
		}
	}
	return known;
}

const PackedStringArray &names_shared_in(Node *p_scene) { return look_through(p_scene).shared; }

const std::vector<SceneButton> &buttons_in(Node *p_scene) {
	std::optional<std::vector<SceneButton>> &buttons = look_through(p_scene).buttons;
	if (!buttons) {
		buttons = p_scene ? find_buttons(p_scene) : std::vector<SceneButton>();
	}
	return *buttons;
}

Array states_of(const Object *p_design) {
	return SCMachineTemplate::states_to_run(p_design->get(SC_NAME("states")),
			Object::cast_to<SCMachineState>(live_object(p_design->get(SC_NAME("initial_state")))));
}

/// Whether the states of another design do something by that name. p_deeds: where that is kept; p_gather finds it out.
template <typename F>
static bool is_done_by_others(const StringName &p_name, Node *p_scene, const Object *p_design,
		std::optional<PackedStringArray> Deeds::*p_deeds, const F &p_gather) {
	auto &designs = look_through(p_scene).designs;
	return std::any_of(designs.begin(), designs.end(), [&](auto &p_other) {
		const Object *design = ObjectDB::get_instance(p_other.first);
		if (!design || design == p_design) {
			return false;
		}
		std::optional<PackedStringArray> &deeds = p_other.second.*p_deeds;
		if (!deeds) {
			deeds = p_gather(states_of(design));
		}
		return deeds->has(p_name);
	});
}

bool is_filled_by_others(const StringName &p_variable, Node *p_scene, const Object *p_design) {
	return names_shared_in(p_scene).has(p_variable) &&
			is_done_by_others(p_variable, p_scene, p_design, &Deeds::filled, &variables_filled_in);
}

/// Those of the add-on don't count: a Hurt Box names the health of its own character, which says nothing of a label's.
bool is_in_script(const String &p_text, const Ref<Script> &p_script) {
	for (Ref<Script> script = p_script; script.is_valid(); script = script->get_base_script()) {
		if (!script->get_path().begins_with("res://addons/tallowmere/") && script->get_source_code().contains(p_text)) {
			return true;
		}
	}
	return false;
}

bool has_script_with(const Object *p_object, const String &p_name) {
	const Ref<Script> script = p_object->get_script();
	return is_in_script("\"" + p_name + "\"", script) || is_in_script("'" + p_name + "'", script);
}

bool may_be_set_from_outside(const StringName &p_variable, Node *p_scene, const Object *p_design) {
	const Array machines = machines_in(p_scene);
	for (SCMachineBase *machine : live_in<SCMachineBase>(machines)) {
		const Object *design = design_of(machine);
		if (design == p_design && Dictionary(machine->get(SC_NAME("starting_values"))).has(p_variable)) {
			return true;
		}
		const Array all = states_of(design);
		for (const SCMachineState *state : live_in<SCMachineState>(all)) {
			for (const SCMachineAction *action : live_in<SCMachineAction>(state->actions)) {
				if (action->get(SC_NAME("their_variable")) == Variant(p_variable) ||
						has_script_with(action, p_variable)) {
					return true;
				}
			}
		}
	}
	const Array nodes = p_scene->find_children("*");
	return has_script_with(p_scene, p_variable) || std::any_of(begin(nodes), end(nodes), [&](const Variant &p_node) {
		return has_script_with(p_node, p_variable);
	});
}

PackedStringArray events_sent_in(const Array &p_all_states) {
	PackedStringArray sent;
	for (const SCMachineState *state : live_in<SCMachineState>(p_all_states)) {
		for (const SCMachineAction *action : live_in<SCMachineAction>(state->actions)) {
			if (!live_object(action->get(SC_NAME("condition")))) {
				sent.append_array(action->events_sent());
			}
		}
	}
	return sent;
}

bool is_sent_by_others(const StringName &p_event, Node *p_scene, const Object *p_design) {
	return is_done_by_others(p_event, p_scene, p_design, &Deeds::sent, &events_sent_in);
}
