// What Assert does while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/flow/assert.h"

#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

namespace {

struct Assert final : SCAskingAction {
	using enum SCAssertAction::WhenFalse;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (runs_every_frame(action)) {
			// It goes on asking and never holds its state up.
			machine->finish(index);
		}
		SCAskingAction::enter(machine, action, index);
	}

	void ask(SCMachineBase *machine, Object *action, Object *condition, int index) override {
		if ((bool)SC_SETTING(action, debug_only) && !OS::get_singleton()->is_debug_build()) {
			return;
		}
		if (!condition) {
			action->call(SC_NAME("_warn_nothing_to_ask"), machine, index);
			return;
		}
		Dictionary memory = machine->slot(index);
		const bool is_wrong = !machine->ask(condition, index, memory);
		const bool was_wrong = memory.get(SC_NAME("assert_wrong"), false);
		memory[SC_NAME("assert_wrong")] = is_wrong;
		if (is_wrong && !was_wrong) {
			action->call(SC_NAME("_say_failed"), machine);
			stop_game(machine, SC_SETTING(action, when_false));
		}
	}

private:
	static void stop_game(SCMachineBase *machine, int64_t how) {
		SceneTree *tree = machine->is_inside_tree() ? machine->get_tree() : nullptr;
		if (tree && how == PAUSE) {
			tree->set_pause(true);
		} else if (tree && how == QUIT) {
			tree->quit(1);
		}
	}
};

} // namespace

SC_NATIVES(assert) { register_native_action<Assert>("assert"); }
