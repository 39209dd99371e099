// What Rebind Input does while a machine runs: a node below the machine waits for the player's press.
#include "kinds/action_shapes.h"
#include "kinds/input/controls.h"
#include "world/input.h"

namespace {

/// press: nothing, when the player has given up.
void take_key(
		SCMachineBase *machine, Object *action, const StringName &control, const Variant &press, bool keep_the_old) {
	const bool is_bound = live_object(press);
	const StringName event = is_bound ? SC_SETTING(action, bound_event) : SC_SETTING(action, cancelled_event);
	if (Script *inputs = is_bound ? input_script() : nullptr) {
		const StringName store_in = SC_SETTING(action, store_key_name_in);
		inputs->call(SC_NAME("bind"), control, press, keep_the_old);
		store(machine, store_in, inputs->call(SC_NAME("name_of"), press));
	}
	pass_on(machine, StringName(), event, Variant());
}

struct RebindInput final : SCListeningAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Script *inputs = input_script();
		const int change = SC_SETTING(action, change);
		if (inputs && change == SCRebindInputAction::PUT_BACK_EVERY_DEFAULT) {
			inputs->call(SC_NAME("put_back_defaults"));
		} else if (inputs && is_control(machine, action, index)) {
			if (change == SCRebindInputAction::ONLY_SHOW_THE_KEY) {
				show_key(machine, action, inputs);
			} else if (wait_for_key(machine, action, index, inputs)) {
				return;
			}
		}
		machine->finish(index);
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		SCListeningAction::exit(machine, action, index);
		if (Node *catcher = live_node(machine->slot(index).get(SC_NAME("catcher"), Variant()))) {
			catcher->queue_free();
		}
	}

private:
	static bool is_control(SCMachineBase *machine, Object *action, int index) {
		const StringName control = SC_SETTING(action, input_action);
		if (!input_action_for(control).is_empty()) {
			return true;
		}
		action->call(SC_NAME("_warn_rebind"), machine, index,
				(int)(control.is_empty() ? SCRebindInputAction::NOT_PICKED : SCRebindInputAction::NO_INPUT));
		return false;
	}

	static void show_key(SCMachineBase *machine, Object *action, Script *inputs) {
		store(machine, SC_SETTING(action, store_key_name_in),
				inputs->call(SC_NAME("key_name"), SC_SETTING(action, input_action), SC_SETTING(action, which_inputs)));
	}

	/// False when nobody can be asked.
	static bool wait_for_key(SCMachineBase *machine, Object *action, int index, Script *inputs) {
		const Ref<Script> script = SCRebindInputAction::key_catcher();
		Node *catcher =
				machine->is_inside_tree() && script.is_valid() ? live_node(script->call(SC_NAME("new"))) : nullptr;
		if (!catcher) {
			return false;
		}
		catcher->set(SC_NAME("kind"), SC_SETTING(action, which_inputs));
		catcher->set(
				SC_NAME("sticks_allowed"), inputs->call(SC_NAME("takes_a_stick"), SC_SETTING(action, input_action)));
		const StringName control = SC_SETTING(action, input_action);
		const bool keep_the_old = SC_SETTING(action, keep_the_old_keys);
		const Callable answered = when_heard(machine, action, "Rebind Input: answered",
				[=, finish = machine->finisher(index)](SCMachineBase *hearing, Object *heard, const Variant &press) {
					take_key(hearing, heard, control, press, keep_the_old);
					finish.call();
				});
		for (const char *answer : {"caught", "gave_up"}) {
			listen(machine, index, catcher, answer, answered);
		}
		// Whoever has answered isn't asked again.
		machine->goes_on_with_state(index, false);
		machine->slot(index)[SC_NAME("catcher")] = catcher;
		add_child_later(machine, catcher);
		// Last, since whoever watches the variable may leave the state.
		show_key(machine, action, inputs);
		return true;
	}
};

} // namespace

SC_NATIVES(controls) { register_native_action<RebindInput>("rebind_control"); }
