// Run Template: a second machine beside this one, on the same target, for as long as the state runs.
//
// Variables are handed over as copies when the inner machine starts, and what it has changed is taken back once: when its
// work is done, or when the state is left before. Others may have changed the same variable meanwhile. A number then changes
// by as much as it did in there, so that two templates that add to one score both count. Boosts go along with their number.
//
// Its work is done when it reaches an end state or sends the done event. The action hears of that at the end of the frame,
// when the inner machine has carried out what the same moment brought.
#include "common/callable.h"
#include "common/ids.h"
#include "common/kept_memory.h"
#include "design/lists.h"
#include "design/transition.h"
#include "kinds/action_shapes.h"
#include "kinds/boosts.h"
#include "kinds/machine/run_template.h"
#include "sc_machine.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/core/object.hpp>

#include <vector>

namespace {

/// Copies of those of the variables that the machine has.
Dictionary values_of(SCMachineBase *machine, const Array &names) {
	Dictionary values;
	for (int64_t i = 0; i < names.size(); i++) {
		if (machine->has_value(names[i])) {
			values[names[i]] = own_copy(machine->get_value(names[i]));
		}
	}
	return values;
}

/// The one that the action's memory keeps; null when it is gone.
SCMachine *inner_machine(const Dictionary &memory) {
	return Object::cast_to<SCMachine>(live_object(memory.get(SC_NAME("inner"), Variant())));
}

/// Under which name the memory keeps what the inner machine began with. Each value lies there by itself, since a saved game
/// leaves out those that no file can hold.
StringName handed(const StringName &variable) { return "handed " + String(variable); }

Variant take_out(Dictionary memory, const StringName &key) {
	const Variant value = memory.get(key, Variant());
	memory.erase(key);
	return value;
}

void hand_over_variables(SCMachineBase *machine, SCMachine *inner, Dictionary memory, const Array &shared) {
	const Array changes = stats_script().call(SC_NAME("record_names"), shared);
	inner->set_handed_values(values_of(machine, shared + changes));
	for (const StringName name : shared + changes) {
		// One that comes back goes on with the values that it had, and so with what it began with then.
		if (machine->has_value(name) && !memory.has(handed(name))) {
			memory[handed(name)] = own_copy(value_beneath_changes(machine, name));
		}
	}
	memory[SC_NAME("shared")] = shared;
	memory[SC_NAME("changes")] = changes;
}

/// A variable of both machines, with what it held as the inner one began and what it holds now.
struct Shared {
	StringName name;
	bool is_changed;
	Variant was, now;
	/// The boosts that it began with.
	Dictionary boosts;
};

void take_back(SCMachineBase *machine, const Shared &shared) {
	const Variant held = value_beneath_changes(machine, shared.name);
	const bool adds_up =
			is_number(shared.was) && is_number(shared.now) && is_number(held) && !values_equal(held, shared.was);
	const double sum = adds_up ? (double)held + (double)shared.now - (double)shared.was : 0;
	set_beneath_changes(machine, shared.name, adds_up ? number_for_variable(machine, shared.name, sum) : shared.now);
}

void take_back_variables(SCMachineBase *machine, Dictionary memory) {
	SCMachine *inner = inner_machine(memory);
	if (!inner || memory.has(SC_NAME("done"))) {
		return;
	}
	memory[SC_NAME("done")] = true;
	const SCMachine *outer = Object::cast_to<SCMachine>(machine);
	const Array names = memory[SC_NAME("shared")], changes = memory[SC_NAME("changes")];
	// All are read before the first is written, since whoever watches it may free the inner machine.
	std::vector<Shared> all;
	for (int64_t i = 0; i < names.size(); i++) {
		const StringName name = names[i];
		const bool was_handed = memory.has(handed(name));
		const Variant was = take_out(memory, handed(name)), boosts = take_out(memory, handed(changes[i]));
		const bool is_one_for_both = outer && outer->is_global_value(name) && inner->is_global_value(name);
		if (inner->has_value(name) && !is_one_for_both) {
			const Variant now = own_copy(value_beneath_changes(inner, name));
			all.push_back({name, !was_handed || !values_equal(was, now), was, now, boosts});
		}
	}
	for (const Shared &each : all) {
		if (each.is_changed) {
			take_back(machine, each);
		}
		if (SCMachine *alive = inner_machine(memory)) {
			stats_script().call(SC_NAME("take_over"), machine, each.name, alive, each.boosts);
		}
	}
}

/// Loops say the same at their end as templates do.
bool goes_on_by(SCMachine *inner, const StringName &event) {
	const Array states = inner->active_states();
	for (const SCMachineState *state : live_in<SCMachineState>(states)) {
		for (const SCMachineTransition *way_out : live_in<SCMachineTransition>(state->transitions)) {
			const Ref<SCMachineState> next =
					way_out->event == event ? inner->find_state(way_out->to_state) : Ref<Resource>();
			if (next.is_valid() && !next->transitions.is_empty()) {
				return true;
			}
		}
	}
	return false;
}

/// Calls done, which ends the action, once the inner machine has come to an end state or sent the action's Done Event.
void listen_to_inner(SCMachine *inner, const Object *action, const Callable &done) {
	inner->connect(SC_NAME("state_changed"),
			when_called(action, "Run Template: state changed", [done](Object *, const SCCalledWith &told) {
				const SCMachineState *entered = Object::cast_to<SCMachineState>(live_object(told[1]));
				if (entered && entered->is_end_state) {
					done.call_deferred();
				}
			}));
	inner->connect(SC_NAME("event_sent"),
			when_called(action, "Run Template: event sent",
					[done, id = inner->get_instance_id()](Object *heard, const Variant &told) {
						SCMachine *sender = node_of<SCMachine>(id);
						const StringName event = told;
						if (sender && !event.is_empty() && event == StringName(SC_SETTING(heard, done_event)) &&
								!goes_on_by(sender, event)) {
							done.call_deferred();
						}
					}));
}

/// RunningOpenDoor for open_door.tres, and RunningOpenDoor2 for a second one beside it.
String name_for(const Ref<SCMachineTemplate> &design, const Node *holder) {
	const String path = design->get_path();
	const String first =
			"Running" + (path.is_empty() ? String("Template") : path.get_file().get_basename().to_pascal_case());
	String name = first;
	for (int i = 2; holder->has_node(NodePath(name)); i++) {
		name = first + String::num_int64(i);
	}
	return name;
}

/// A template that calls everybody as it begins may call back into the state that runs it. The loop guard ends that for one
/// machine, but a hundred of them would go on for minutes, so all machines together begin so many in a frame.
bool are_too_many_begun() {
	constexpr int MOST_IN_A_FRAME = 20000;
	static uint64_t frame = UINT64_MAX;
	static int begun = 0;
	if (const uint64_t now = Engine::get_singleton()->get_process_frames(); now != frame) {
		frame = now;
		begun = 0;
	}
	return ++begun > MOST_IN_A_FRAME;
}

struct RunTemplate final : SCNativeAction {
	using enum SCRunTemplateAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const Ref<SCMachineTemplate> design = SC_SETTING(action, template);
		if (design.is_null()) {
			return carry_on(machine, action, index, NO_TEMPLATE);
		}
		Node *target = machine_target(machine);
		if (!target || target->is_inside_tree() != machine->is_inside_tree()) {
			return carry_on(machine, action, index, NO_TARGET);
		}
		// Around an inner machine: each Run Template that led to it, with the template that it runs.
		const StringName &runs_inside = SC_NAME("tallowmere_runs_inside");
		Dictionary around = ((Dictionary)machine->get_meta(runs_inside, Dictionary())).duplicate();
		if (around.get(action, Variant()) == Variant(design)) {
			return carry_on(machine, action, index, INSIDE_ITSELF);
		}
		if (are_too_many_begun()) {
			action->call(SC_NAME("_warn_run_template"), machine, index, (int)AGAIN_AND_AGAIN);
			machine->stop();
			return;
		}
		Node *holder = machine->get_parent();
		ERR_FAIL_NULL(holder);

		SCMachine *inner = memnew(SCMachine);
		// When the scene comes back, it is known by that.
		Dictionary memory = kept_memory(machine, index);
		const StringName &name = SC_NAME("name");
		if (!memory.has(name) || holder->has_node(NodePath(String(memory[name])))) {
			memory[name] = name_for(design, holder);
		}
		inner->set_name(memory[name]);
		inner->set_template(design);
		inner->set_autostart(false);
		inner->set_target_path(NodePath("../" + String(holder->get_path_to(target))));
		around[action] = design;
		inner->set_meta(runs_inside, around);

		hand_over_variables(machine, inner, memory, SC_SETTING(action, shared_variables));
		memory.erase(SC_NAME("done"));
		memory[SC_NAME("inner")] = inner;

		// With what the inner machine has worked out.
		const auto end = [memory, finish = machine->finisher(index)](SCMachineBase *outer) {
			if (inner_machine(memory)) {
				take_back_variables(outer, memory);
				finish.call();
			}
		};
		listen_to_inner(inner, action, when_called(machine, "Run Template: done", end));
		inner->connect(SC_NAME("ready"), Callable(inner, SC_NAME("start")), Object::CONNECT_ONE_SHOT);
		if (machine->begins_again(index)) {
			// It goes on where it was, too.
			inner->_core_wait_for_record();
		}
		const uint64_t holder_id = holder->get_instance_id();
		machine->take_along(inner);
		add_child_when_free(node_of(holder_id), inner);
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		const Dictionary memory = machine->slot(index);
		SCMachine *inner = inner_machine(memory);
		if (!inner) {
			return;
		}
		// One that isn't ready yet must not start any more.
		const Callable start(inner, SC_NAME("start"));
		if (inner->is_connected(SC_NAME("ready"), start)) {
			inner->disconnect(SC_NAME("ready"), start);
		}
		// First, since it may run a template itself, and then gets that one's variables as it stops.
		inner->stop();
		take_back_variables(machine, memory);
		// Whoever heard of that may have freed it.
		if (SCMachine *stopped = inner_machine(memory)) {
			stopped->queue_free();
			// One that begins in the same frame gets the name, by which others reach it.
			stopped->set_name("Stopped");
		}
	}

private:
	static void carry_on(SCMachineBase *machine, Object *action, int index, int which) {
		action->call(SC_NAME("_warn_run_template"), machine, index, which);
		machine->finish(index);
	}
};

} // namespace

SC_NATIVES(run_template) { register_native_action<RunTemplate>("run_template"); }
