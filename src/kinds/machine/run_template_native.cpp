// Run Template: a second machine beside this one, on the same target, for as long as the state runs.
//
// Variables are handed over as copies when the inner machine starts, and taken back once: when its work is done, or when
// the state is left before. Its work is done when it reaches an end state or sends the done event. The action hears of
// that at the end of the frame, when the inner machine has carried out what the same moment brought.
#include "common/callable.h"
#include "common/ids.h"
#include "design/lists.h"
#include "design/transition.h"
#include "kinds/machine/run_template.h"
#include "kinds/shapes.h"
#include "sc_machine.h"

#include <godot_cpp/core/object.hpp>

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

void take_back_variables(SCMachineBase *machine, Dictionary memory) {
	SCMachine *inner = inner_machine(memory);
	if (!inner || memory.has(SC_NAME("done"))) {
		return;
	}
	memory[SC_NAME("done")] = true;
	// All are read before the first is written, since whoever watches it may free the inner machine.
	const Dictionary values = values_of(inner, memory[SC_NAME("shared")]);
	for (const Variant &name : values.keys()) {
		machine->set_value(name, values[name]);
	}
}

/// Ends the action, with what its inner machine has worked out.
class InnerDone final : public SCCallable {
	const Dictionary memory;
	const Callable finisher;

	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		if (inner_machine(memory)) {
			take_back_variables(static_cast<SCMachineBase *>(owner), memory);
			finisher.call();
		}
	}

public:
	InnerDone(SCMachineBase *p_machine, int p_index) :
			SCCallable(p_machine, "Run Template: done"), memory(p_machine->slot(p_index)),
			finisher(p_machine->finisher(p_index)) {}
};

/// Listens to what the inner machine does until its work is done.
class InnerHeard final : public SCCallable {
public:
	enum Signal { STATE_CHANGED, EVENT_SENT };

	InnerHeard(const Object *p_action, const SCMachine *p_inner, Signal p_signal, const Callable &p_done) :
			SCCallable(p_action, p_signal == EVENT_SENT ? "Run Template: event sent" : "Run Template: state changed"),
			inner(id_of(p_inner)), signal(p_signal), done(p_done) {}

private:
	const uint64_t inner;
	const Signal signal;
	const Callable done;

	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		if (argument_count >= 2 &&
				(signal == EVENT_SENT ? is_done_event(owner, *arguments[0]) : is_end(*arguments[1]))) {
			done.call_deferred();
		}
	}

	bool is_done_event(Object *action, const StringName &event) const {
		SCMachine *machine = node_of<SCMachine>(inner);
		return machine && !event.is_empty() && event == StringName(SC_SETTING(action, done_event)) &&
				!goes_on_by(machine, event);
	}
	/// Loops say the same at their end as templates do.
	static bool goes_on_by(SCMachine *machine, const StringName &event) {
		const Array states = machine->active_states();
		for (const SCMachineState *state : live_in<SCMachineState>(states)) {
			for (const SCMachineTransition *way_out : live_in<SCMachineTransition>(state->transitions)) {
				const Ref<SCMachineState> next =
						way_out->event == event ? machine->find_state(way_out->to_state) : Ref<Resource>();
				if (next.is_valid() && !next->transitions.is_empty()) {
					return true;
				}
			}
		}
		return false;
	}
	static bool is_end(const Variant &state) {
		const SCMachineState *entered = Object::cast_to<SCMachineState>(live_object(state));
		return entered && entered->is_end_state;
	}
};

/// RunningOpenDoor for open_door.tres.
String name_for(const Ref<SCMachineTemplate> &design) {
	const String path = design->get_path();
	return "Running" + (path.is_empty() ? String("Template") : path.get_file().get_basename().to_pascal_case());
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
		Node *holder = machine->get_parent();
		ERR_FAIL_NULL(holder);

		SCMachine *inner = memnew(SCMachine);
		inner->set_name(name_for(design));
		inner->set_template(design);
		inner->set_autostart(false);
		inner->set_target_path(NodePath("../" + String(holder->get_path_to(target))));
		around[action] = design;
		inner->set_meta(runs_inside, around);

		const Array shared = SC_SETTING(action, shared_variables);
		inner->set_handed_values(values_of(machine, shared));
		Dictionary memory = machine->slot(index);
		memory[SC_NAME("inner")] = inner;
		memory[SC_NAME("shared")] = shared;

		const Callable done(memnew(InnerDone(machine, index)));
		inner->connect(
				SC_NAME("state_changed"), Callable(memnew(InnerHeard(action, inner, InnerHeard::STATE_CHANGED, done))));
		inner->connect(
				SC_NAME("event_sent"), Callable(memnew(InnerHeard(action, inner, InnerHeard::EVENT_SENT, done))));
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
		take_back_variables(machine, memory);
		SCMachine *inner = inner_machine(memory);
		if (!inner) {
			return;
		}
		// One that isn't ready yet must not start any more.
		const Callable start(inner, SC_NAME("start"));
		if (inner->is_connected(SC_NAME("ready"), start)) {
			inner->disconnect(SC_NAME("ready"), start);
		}
		inner->stop();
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
