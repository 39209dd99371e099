// What Interaction does while a machine runs.
#include "common/ids.h"
#include "kinds/action_shapes.h"
#include "kinds/ai/interaction.h"
#include "kinds/ai/prompt.h"
#include "sc_machine.h"
#include "world/in_the_game.h"
#include "world/input.h"
#include "world/users.h"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

#include <limits>

namespace {

// ---- What can be used ----

/// Whether a state that one of the character's machines is in has a way out on the event.
bool waits_for(Node *character, const StringName &event) {
	Array states;
	for (const uint64_t id : SCMachine::machines_of_character(character)) {
		if (SCMachine *machine = node_of<SCMachine>(id)) {
			states.append_array(machine->active_states());
		}
	}
	for (int64_t i = 0; i < states.size(); i++) {
		const Object *state = live_object(states[i]);
		const Array ways_out = state ? state->get(SC_NAME("transitions")) : Variant();
		for (int64_t j = 0; j < ways_out.size(); j++) {
			const Object *way = live_object(ways_out[j]);
			if (way && StringName(way->get(SC_NAME("event"))) == event) {
				return true;
			}
		}
	}
	return false;
}

Node *nearest_usable(SCMachineBase *machine, Object *action, Node *body, const StringName &event) {
	if (!machine->is_inside_tree() || !body->is_inside_tree()) {
		return nullptr;
	}
	const double reach = SC_SETTING(action, reach);
	const Array things = machine->get_tree()->get_nodes_in_group(SC_SETTING(action, usable_group));
	Node *nearest = nullptr;
	double shortest = std::numeric_limits<double>::infinity();
	for (int64_t i = 0; i < things.size(); i++) {
		Node *thing = live_node(things[i]);
		const double distance = node_distance(body, thing);
		if (!thing || !(distance <= reach) || distance >= shortest || !has_place(thing) || !is_visible(thing) ||
				is_at_or_under(thing, body) || thing->is_ancestor_of(body)) {
			continue;
		}
		if (!SCMachine::machine_of_or_above(thing)) {
			action->call(SC_NAME("_warn_no_machine"), machine, thing);
		} else if (!event.is_empty() && waits_for(thing, event)) {
			nearest = thing;
			shortest = distance;
		}
	}
	return nearest;
}

// ---- The action ----

struct Interaction final : SCNativeAction {
	using enum SCInteractionAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->slot(index).erase(SC_NAME("near"));
		// While a scene is put back, a talk may be about to hold the player still, and the prompt would lie over its words.
		if (!machine->begins_again(index)) {
			look_and_use(machine, action, index);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if (!runs_every_frame(action)) {
			machine->finish(index);
		}
		if (machine->still_here()) {
			look_and_use(machine, action, index);
		}
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		Dictionary memory = machine->slot(index);
		clear_prompt(memory);
		memory.erase(SC_NAME("near"));
	}

private:
	static void warn(SCMachineBase *machine, Object *action, int index, int problem, Node *body = nullptr) {
		warn_action_once(machine, action, index, SC_NAME("_warn_interaction"), problem, body);
	}

	static void look_and_use(SCMachineBase *machine, Object *action, int index) {
		Node *body = machine_target(machine);
		if (!Object::cast_to<Node2D>(body) && !Object::cast_to<Node3D>(body)) {
			return warn(machine, action, index, NO_BODY, body);
		}
		if (((StringName)SC_SETTING(action, usable_group)).is_empty()) {
			return warn(machine, action, index, NO_GROUP);
		}
		const StringName event = SC_SETTING(action, used_event);
		const SCPrompt prompt = {
				SC_SETTING(action, prompt_path), SC_SETTING(action, prompt), SC_SETTING(action, input_action)};
		const uint64_t user = id_of(body);
		Node *thing = nearest_usable(machine, action, body, event);
		Dictionary memory = machine->slot(index);
		// Whoever had nothing to use a moment ago has pressed for something else, such as to shut the chest.
		const bool is_for_others = memory.has(SC_NAME("near")) && !memory[SC_NAME("near")].booleanize();
		if (!remember(machine, memory, SC_SETTING(action, store_in), thing) || !node_of(user)) {
			return;
		}
		if (!show_prompt(machine, memory, prompt, thing)) {
			warn(machine, action, index, NO_LABEL);
		}
		if (thing && !is_for_others && take_press(machine, prompt.input)) {
			use_thing(thing, body, event);
			// A talk may hold the player still now, and then nobody looks around again until it ends.
			if (machine->still_here() && !machine->can_process()) {
				show_prompt(machine, memory, prompt, nullptr);
			}
		}
	}

	/// Stores another thing than the last one. False when whoever watches the variable has ended the state, or the thing.
	static bool remember(SCMachineBase *machine, Dictionary &memory, const StringName &variable, Node *thing) {
		const uint64_t last = memory.get(SC_NAME("near"), 0), now = id_of(thing);
		memory[SC_NAME("near")] = now;
		if (now == last) {
			return true;
		}
		store(machine, variable, thing ? Variant(thing) : Variant());
		return machine->still_here() && node_of(now) == thing;
	}
};

} // namespace

SC_NATIVES(interaction) { register_native_action<Interaction>("interaction"); }
